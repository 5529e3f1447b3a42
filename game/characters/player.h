// A character: the body of one participant of a level. Its network player owns it and ticks it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/body/face.h"
#include "game/characters/body/model.h"
#include "game/characters/commands/busy.h"
#include "game/characters/commands/radio_call.h"
#include "game/characters/commands/script_tasks.h"
#include "game/characters/commands/team_commands.h"
#include "game/characters/damage/collected_hits.h"
#include "game/characters/damage/health.h"
#include "game/characters/equipment/aim.h"
#include "game/characters/equipment/equipment.h"
#include "game/characters/equipment/gun_block.h"
#include "game/characters/equipment/inventory.h"
#include "game/characters/moving/collision.h"
#include "game/characters/moving/contacts.h"
#include "game/characters/moving/fallen.h"
#include "game/characters/moving/footing.h"
#include "game/characters/moving/gait.h"
#include "game/characters/moving/link.h"
#include "game/characters/moving/lying.h"
#include "game/characters/moving/nav_obstacles.h"
#include "game/characters/moving/physics_body.h"
#include "game/characters/moving/special_moves.h"
#include "game/characters/moving/stamina.h"
#include "game/characters/moving/stance.h"
#include "game/characters/moving/walkers.h"
#include "game/characters/player_kinds.h"
#include "game/characters/record/move_properties.h"
#include "game/characters/speech/own_speech.h"
#include "game/characters/view/view.h"

class c_GM_AiGroup;
class c_GM_pl_ai;
class c_GNT_player;
class c_weap;
struct I3D_CameraProp;
struct c_BARANIM;
struct s_COM_IFB;
struct s_GM_AiFakeDanger;
struct s_GM_explosion;
struct s_GM_pl_ai_cornerref;
struct s_GM_pl_hit;
struct s_GM_pl_init;
struct s_GM_pl_input;
struct s_GM_pl_prompt;
struct s_GM_pl_spawn;
struct s_GNT_RemoteState;
struct s_GNT_SrvClient;
struct s_ISKE_LineQuery;
struct s_MSG_StartStatus;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_PC_Control;
struct s_SC_P_status;
struct s_SNEAK2_ColInfo;

enum e_GM_pl_flag : u32 {  // c_GM_player::pl_flags
  PL_FIRE_LATCH = 1,       // the fire key counts again once it was released
  PL_AIM_LATCH = 2,        // the aim key
  PL_IN_AI_GROUP = 4,
  PL_NO_BLEEDING = 8,  // in coma nothing hurts any more
  PL_COMA_ALLOWED = 0x10,
  PL_COMA_ACTION_USED = 0x20,
  PL_WEIGHT_COUNTS = 0x40,
  PL_HELD = 0x80,       // a cutscene holds the body
  PL_SEARCHED = 0x100,  // the dead body
  PL_LOOK_LOCKED = 0x200,
};
enum e_GM_pl_state : u32 {  // c_GM_player::state_flags
  PL_ON_GROUND = 1,
  PL_ON_SLOPE = 2,  // too steep to walk
  PL_MOVING = 4,    // by its own power
  PL_GROUND_NEAR = 8,
  PL_CONTACT = 0x10,  // its last move met another character
  PL_AIM_RISING = 0x20,
  PL_SPRINTING = 0x40,
  PL_NO_HIT_TESTS = 0x80,
  PL_FALLEN = 0x100,  // out of the world, or so fast that it is over
  PL_SWIMMING = 0x200,
  PL_HEAD_CAMERA = 0x400,
  PL_EYES_CLOSED = 0x800,
  PL_NO_COLLISIONS = 0x1000,  // a script has switched them off

  PL_OF_STANCE =
      PL_ON_GROUND | PL_ON_SLOPE | PL_MOVING | PL_GROUND_NEAR | PL_CONTACT | PL_AIM_RISING | PL_SPRINTING | PL_SWIMMING,
};
enum e_GM_pl_standflag : u32 {  // c_GM_player::CanStandAt
  PL_STAND_CHARACTERS = 1,      // they count as well
  PL_STAND_BODIES = 2,
};

// All that lasts only as long as a character goes on foot, lies, swims, climbs, serves a gun or sits: it is made anew
// in c_GM_player::Settle, and nowhere else.
struct s_GM_pl_of_stance {
  c_Vector3 vel;
  c_Vector3 move_dir;
  s_GM_pl_stance stance;
  s_GM_pl_gait gait;
  s_GM_pl_footing footing;
  s_GM_pl_water water;
  s_GM_pl_lying lying;
  s_GM_pl_aim aim;
  s_GM_pl_binoculars binoculars;
  s_GM_pl_idlesway sway;  // of the binoculars
  s_GM_pl_hideout hideout;
  s_GM_pl_link link;  // to a gun or a seat
  s_GM_pl_ladder ladder;
  s_GM_pl_barmove bar_move;
  s_GM_pl_specmove spec_move;
};

// All that lasts only as long as a life: it is made anew whenever the character comes to life, also out of a coma.
struct s_GM_pl_of_life {
  s_GM_pl_view view;
  c_GM_pl_hits hits;
  c_GM_player* last_attacker = nullptr;
  c_GM_pl_busy busy;
  s_GM_pl_stun stun;
  s_GM_pl_breath breath;
  s_GM_pl_fallen fallen;
  s_GM_pl_recoil recoil;
  c_GM_pl_gunblock gun_block;
  c_GM_pl_pickups pickups;
  c_GM_pl_contacts contacts;
  c_GM_player_pc_teamcmd team_cmd;
  s_GM_pl_radiocall radio_call;
  s_GM_pl_pcmaintask main_task;
  bool use_held = false;
};

// What concerns one part of a character alone is asked of that part; what concerns all of him stands here.
class c_GM_player : public s_GM_pl_of_stance, public s_GM_pl_of_life {
 public:
  // --- who it is ---
  std::string name;
  i32 ref_count = 0;
  i32 engine_refs = 0;                 // held by sounds
  c_GNT_player* gnt_player = nullptr;  // null = not in play
  e_GM_pl_control control = e_GM_pl_control::none;
  std::unique_ptr<c_GM_pl_ai> ai;         // only for local_ai
  s_GNT_SrvClient* srv_client = nullptr;  // on a multiplayer server: who owns the player

  u32 pl_flags = 0;
  u32 state_flags = 0;
  u32 life = 0;    // another number with each life and each time between two, see record/one_life.h
  u32 struck = 0;  // blows that are being dealt to it at this very moment

  // --- where it is and how it moves ---
  c_Vector3 pos;  // of the feet; a climber's stays where he got on
  c_GM_pl_moveprops move_props;
  s_GM_pl_netstate net_state;

  // --- how it is ---
  c_GM_pl_health health;
  c_GM_pl_stamina stamina;

  // --- what it carries and how it holds it ---
  s_GM_pl_inventory inventory{this};
  s_GM_pl_worn worn{this};

  // --- what others meet, see and hear of it ---
  s_GM_pl_collision collision{this};
  s_GM_pl_physbody phys_body;
  s_GM_pl_model model;
  s_GM_pl_walkers walkers{this};
  c_GM_pl_anims anims;
  s_GM_pl_face face;
  s_GM_pl_genspeech speech;

  // --- orders, calls, what scripts have it do ---
  s_GM_pl_interaction interaction;

  // --- what the AI knows of it ---
  std::unique_ptr<s_GM_pl_blocker> blocker;
  s_GM_pl_fireline fire_line;
  s_GM_AiFakeDanger* fake_danger = nullptr;

  c_GM_player();
  ~c_GM_player();
  c_GM_player(const c_GM_player&) = delete;
  c_GM_player& operator=(const c_GM_player&) = delete;

  // --- who it is ---
  bool IsHuman() const { return GM_IsHuman(control); }
  bool IsLocalHuman() const { return control == e_GM_pl_control::local_human; }
  bool IsLocalPlayer() const;
  bool IsRemote() const { return control != e_GM_pl_control::none && !GM_IsLocal(control); }
  u32 GetNetID() const;
  u32 GetSide() const;
  u32 GetGroup() const;
  u32 GetMember() const;
  const char* GetName() const;
  const char16_t* GetNameW() const;
  bool IsEnemy(const c_GM_player* other) const;
  c_GM_AiGroup* GetAIGroup() const;

  // --- how it is ---
  e_GM_pl_phase GetPhase() const;
  int GetStatus(s_SC_P_status* out) const;  // for scripts; 0 = not in play
  bool IsFreeToMove() const;                // no gun, seat, ladder or ordered move holds it
  bool IsAIOnWayObject() const;
  bool IsLimp() const;  // physics moves its bones
  bool CanBeHealed() const;
  c_weap* GetCurWeapon() const;
  bool HasMedicSupplies(bool idle_only) const;  // for others
  bool HasAmmoSupplies(bool idle_only) const;

  // --- where it is. The bones answer false when it has none. ---
  c_Vector3 GetPos() const;  // for everybody who asks
  void GetBodyPos(c_Vector3* out) const { *out = GetPos(); }
  bool GetWorldBonePos(u32 bone, c_Vector3* out) const;
  bool GetWorldHipsPos(c_Vector3* out) const;
  bool GetWorldNeckPos(c_Vector3* out) const;
  bool GetWorldHeadPos(c_Vector3* out) const;
  void GetSightPos(c_Vector3* out) const;

  // --- where it looks ---
  // The eye; angles: pitch, 0, heading. Null when they don't matter.
  void GetWorldViewPos(c_Vector3* eye, c_Vector3* angles = nullptr, bool blend = false);
  void GetEyePos(c_Vector3* out, const c_Vector3& base, u32 in_stance, float aim, float lean, float heading, float move,
                 float sprint, c_Vector3* angles);
  void GetViewDir(c_Vector3* out);
  static void GetDirFromAngles(const c_Vector3& angles, c_Vector3* out);
  void GetAimSwayOffset(c_Vector3* out) const;
  bool CanSeePoint(const c_Vector3& point, float range, u32 flags);
  void GetViewCamera(I3D_CameraProp* camera, bool weapon_sight);
  float GetViewZoom() const;

  // --- how well others see it, and what hits it ---
  float GetVisibility(const c_Vector3& from, c_Vector3* seen, const c_Vector3* at, u32 in_stance, bool first_only);
  bool IsVisibleFromPoint(const c_Vector3& from, const s_GM_pl_ai_cornerref* place, bool pre_test);
  bool IsVisibleFromPointEx(const c_Vector3& from, const c_Vector3& at, u32 in_stance, bool pre_test);
  bool LineCollide(s_ISKE_LineQuery* query);
  bool IsHitTestOff();

  // --- what hurts and heals it ---
  void ApplyDamage(const s_GM_pl_hit* hit, u32 kind);  // e_GM_pl_damage
  void ApplyExplosion(const s_GM_explosion* explosion);
  // A death that nothing can prevent or divide away; also tells all machines.
  void Kill(c_GM_player* attacker, u32 weapon, float damage);
  void RequestHealth(float value);  // by a script, from the next tick on
  bool Heal(bool from_coma);        // false = not possible

  // --- where others put it, and what they have it do ---
  // Ends whatever carries him and leaves him on his own feet where `pos` is. Each change between foot, gun, seat,
  // ladder, barrier, ordered move, coma and death begins with it.
  void Settle();
  void SetPos_FromScript(const c_Vector3* to, const u32* new_stance, const float* heading, bool keep_ai_move);
  void LieOn(const s_NOD* support, c_Vector3 at, float heading);  // a fallen one, as seen from there
  void SetPosKeepBody(const c_Vector3& to, bool place_body);
  bool CanStandAt(const c_Vector3& at, float heading, u32 in_stance, u32 flags);  // e_GM_pl_standflag
  c_Vector3 FindPlaceBeside(const c_Vector3& place, u32 in_stance);  // the place itself when nobody is there
  void AttachLadder(c_BES_Ladder* to, bool at_top);
  // `copy`: the move of another machine, else null.
  bool StartBarMove(c_BARANIM* barrier, u32 point, const c_Vector3& target, const s_GM_pl_barcopy* copy);
  bool StartSpecialMove(u32 anim_class, u32 number, float heading, const c_Vector3& target, u32 end_stance,
                        const c_Vector3& offset);
  void AddShotKick();                                // its weapon has fired
  void KillRemark(c_GM_player* victim, u32 weapon);  // speech/remarks.cpp
  void RequestMedic();                               // equipment/supplies.cpp

  // --- the local player's view and use key ---
  // Alone what turns the view. False: it can't turn, or not without the body.
  bool ReadLook(s_GM_pl_input* input) const;
  float Turn(const s_GM_pl_input& input);                  // answers by how much to the right
  bool FindUseActions(u32* icon, s_GM_pl_prompt* prompt);  // false = nothing to offer

  // --- what machines tell each other of it ---
  u32 GetBodyStateCode() const;  // e_GM_pl_movemode
  bool CanMoveTo(const c_Vector3& from, const c_Vector3& to, float tolerance, c_Vector3* out);
  void WriteWeaponState(s_MSG_StartStatus* out) const;
  void ReadNetInventory(const s_MSG_StartStatus& m);
  void ApplyWeaponEvent(u32 missile, const c_Vector3& start, bool has_sound, bool first);
  void TakeRemoteHit(float new_health, u32 part, u32 zone, const c_Vector3& push, u32 attacker, u32 weapon);
  void ReportKill(u32 killer, u32 weapon, bool no_teamkill, bool headshot, i32 score);  // hud/kill_report.cpp
  void WakeFromComa();
  void LieDown(bool sinks);  // without a ragdoll; to the ground below, when it was struck in the air
  void FollowOwnerInComa(const s_GNT_RemoteState& state, float dt);

  // --- its life, which its network player leads ---
  bool Init(const s_GM_pl_init* record);
  bool Respawn(const s_GM_pl_spawn* request);  // false: a script has ended this life already
  void ReleaseAlive(bool keep_body, bool in_coma);
  void AddRef() { ref_count++; }
  void Release();
  enum : u32 { NO_CONTROLS = 1, NO_AI_INPUT = 2 };  // flags of the ticks
  void DoTick(float dt, u32 flags);
  bool DoTick_Coma(float dt);  // true = woke up
  void DoTick_Dead(float dt, u32 flags);
  void DoTick_Remote(s_GNT_RemoteState* state, float dt);
  void SetHealthPending();  // what a script has requested
  void UpdateSkeleton();
  void Render(bool always, bool buffered);
  void RenderShadow();
  void FollowBody();  // takes `pos` along with his seat or his limp body
  void Save(const s_SAV_Writer& out) const;
  bool Load(const s_SAV_Reader& in);  // false = broken
  // Whatever this character remembers of one that goes away.
  void ForgetCharacter(const c_GM_player* other);
  void ForgetObject(const s_GM_AiFakeDanger* object);

 private:
  struct s_Tick;  // the steps of its frame
  struct s_Blow;  // what hurts it

  // --- life: life.cpp, tick.cpp, save.cpp, character_file.cpp in record/ ---
  void DoTick_Timers(float dt);
  void LeaveStance(bool keep_body);
  void RestoreBody(bool in_world);
  void FinishLoad();
  bool ReadProperties(const s_COM_IFB* ini);

  // --- health: damage/ ---
  void PainReaction(float damage, const c_Vector3& push);
  void PlayHitReaction(u32 zone, const c_Vector3& dir);
  void Die(const s_GM_pl_hit* hit, bool from_coma);
  void FlushPendingHit(bool excused);
  void ApplyImpactDamage(float scale, const c_Vector3& change);  // velocity before minus velocity after
  void TwitchInComa(float dt);
  void DoTick_FlyAway(float dt);
  bool CheckFatalFall();  // moving/contacts.cpp

  // --- controls of the local player: record/input.cpp, and commands/command_keys.cpp for menu, orders and calls ---
  void FillInputFromControls(s_GM_pl_input* input);
  void ApplyPcControl(s_GM_pl_input* input, const s_SC_PC_Control* switches);
  void FilterInput(s_GM_pl_input* input);
  void ResetIdleKick(const s_GM_pl_input* input);  // game/net/core/steered_elsewhere.cpp
  void UpdateBinoculars(float dt, s_GM_pl_input* input);
  void DoTick_CommandMenu(s_GM_pl_input* input);
  void ChooseCommand(u32 choice);
  void DoTick_MedicRequest(const s_GM_pl_input& input);
  void DoTick_IdleRemark(float dt, const s_GM_pl_input& input);  // speech/remarks.cpp
  void DoTick_RadioCall(float dt, s_GM_pl_input* input);         // game/net/rules/radio_call.cpp
  void UpdateWatchedTarget();                                    // view/sight.cpp

  // --- use actions: commands/use_prompt.cpp ---
  void DoTick_UsePrompt(bool pressed, bool held);
  void DoUse(const s_GM_pl_prompt& prompt, i32 choice);

  // --- looking, aiming, leaning: view/looking.cpp and moving/heading.cpp; what others are shown: body/net_pose.cpp ---
  void TurnOnTheSpot(float dt, float angle);
  void TickLook(float dt, const s_GM_pl_input& input);
  void TickAimAndLean(float dt, const s_GM_pl_input& input);
  void TickSprintWeights(float dt, bool moving, bool sprinting);
  void FollowViewYaw(float dt, bool moving);
  void UpdateLean(float dt, u32 keys);
  void ClampPitch(float new_pitch);  // sets it within the limits of the stance
  void SetAnimRequest(const s_GM_pl_input& input);
  void FillNetAnimState(s_GM_pl_animinput* out) const;
  void FillAnimInput(s_GM_pl_animinput* out, const s_GNT_RemoteState& state, float dt);
  void UpdateMoveInfo(const s_GNT_RemoteState& state, u32 direction);
  void DoTickUpforce(float dt);
  void TickSpread(float dt);
  void StartLookShock(float strength);
  void TickLookShock(float dt);

  // --- moving: moving.cpp, walking.cpp, stance.cpp, water.cpp, lying.cpp, contacts.cpp ... in moving/ ---
  void DoTick_Walk(float dt, const s_GM_pl_input& input);
  void DoTick_RemoteMove(s_GNT_RemoteState* state, float dt);
  void CatchUpWithOwner();
  void DoTick_StanceInput(float dt, s_GM_pl_input* input);
  void ChangeStance(float dt, u32 wanted, bool forced);
  void LimitLean();
  bool DoTick_Water(float dt, bool remote);
  bool IsHeadInWater(float dt);
  void DoTick_Crawl(float dt, const s_GM_pl_input& input, c_Vector3* velocity);
  void Swim(float dt, const s_GM_pl_input& input);
  void MoveColObject(float dt, float* contact, bool swimming);
  void FollowGround();
  void CheckGround(float dt);
  void TickWading(float dt);
  void TickBreath(float dt);
  void TickPushes(float dt);
  void PushApart(const c_Vector3& from, const c_Vector3& dir, float dt);
  void ReceivePush(c_GM_player* pusher, const c_Vector3& point, const c_Vector3& push);
  void HandlePhysicsContacts(float dt, const s_COL_past_info& contacts);
  void UpdateLoad();
  void TickStamina(float dt);

  // --- ladders, barriers, ordered moves: ladder.cpp, barrier_move.cpp and special_move.cpp in moving/ ---
  bool DoTick_SpecialMove(float dt);
  void SetSpecialMovePos();
  bool TryLadderExit();
  void AttachLadderAt(c_BES_Ladder* to, float rung);
  void DoTick_LadderEnter(const s_GM_pl_input& input, const c_Vector3& before);
  bool DoTick_Ladder(float dt, const s_GM_pl_input* input);
  void LeaveLadderAt(const c_Vector3& point, const c_Vector3* velocity);
  bool DoTick_BarMove(float dt, const s_GM_pl_input* input);

  // --- collision bodies: lying.cpp and contacts.cpp in moving/ ---
  bool CreateCrawlBody(const c_Vector3& at, float heading, bool keep_pitch);  // false without room
  void ReleaseCrawlBody(bool keep_pitch);
  void SettlePhysicsSkeleton();

  // --- guns and vehicles: view/looking.cpp ---
  void DriveMountedWeapon(c_GM_mwp* gun, float dt, const s_GM_pl_input& input);
  void DriveVehicleGun(float dt, const s_GM_pl_input& input);

  // --- weapons: equipment/weapon_change.cpp ---
  void ApplyWeaponKeys(const s_GM_pl_input& input);

  // --- ammunition and items: equipment/supplies.cpp ---
  void AskNearestForAmmo();
  void CallMedic();
  void CallForAmmo();

  // --- hideouts: moving/taken_hideout.cpp ---
  void UpdateHideoutOccupation(float dt);
};

// The engine takes (1) and gives back (0) references.
void GAM_PlayerAddRefRelease(c_GM_player* player, bool take);
