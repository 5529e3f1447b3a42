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
class c_tweap;
class c_weap;
struct I3D_CameraProp;
struct c_BARANIM;
struct c_SPO_Walker;
struct s_COM_IFB;
struct s_GM_AiFakeDanger;
struct s_GM_RecoilForce;
struct s_GM_explosion;
struct s_GM_item;
struct s_GM_item_state;
struct s_GM_pl_ai_cornerref;
struct s_GM_pl_hit;
struct s_GM_pl_init;
struct s_GM_pl_input;
struct s_GM_pl_prompt;
struct s_GM_pl_spawn;
struct s_GNT_CrawlState;
struct s_GNT_LadderState;
struct s_GNT_PlayerSnapshot;
struct s_GNT_RemoteState;
struct s_GNT_SpecialMove;
struct s_GNT_SrvClient;
struct s_ISKE_LineQuery;
struct s_MSG_StartStatus;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_PC_Control;
struct s_SC_P_Interaction;
struct s_SC_P_PC_MainTask;
struct s_SC_P_ScriptProps;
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
  PL_HELD = 0x80,       // a cutscene holds the body; every bit from here up does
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
  PL_STAND_KEEP_BODY = 1,       // the crawl body made for the test
  PL_STAND_CHARACTERS = 2,      // they count as well
  PL_STAND_BODIES = 4,
  PL_STAND_ANY_GROUP = 8,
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

class c_GM_player : public s_GM_pl_of_stance, public s_GM_pl_of_life {
 public:
  // --- who it is ---
  std::string name;
  i32 ref_count = 0;
  i32 engine_refs = 0;                 // held by sounds
  c_GNT_player* gnt_player = nullptr;  // null = not in play
  e_GM_pl_control control = e_GM_pl_control::none;
  c_GM_pl_ai* ai = nullptr;               // owned; only for local_ai
  s_GNT_SrvClient* srv_client = nullptr;  // on a multiplayer server: who owns the player

  u32 pl_flags = 0;
  u32 state_flags = 0;

  // --- where it is and how it moves ---
  c_Vector3 pos;  // of the feet; a climber's stays where he got on
  c_GM_pl_moveprops move_props;
  s_GM_pl_netstate net_state;

  // --- how it is ---
  c_GM_pl_health health;
  c_GM_pl_stamina stamina;

  // --- what it carries and how it holds it ---
  s_GM_pl_inventory inventory;
  s_GM_pl_worn worn;

  // --- what others meet, see and hear of it ---
  s_GM_pl_collision collision;
  s_GM_pl_physbody phys_body;
  s_GM_pl_model model;
  s_GM_pl_walkers walkers;
  c_GM_pl_anims anims;
  s_GM_pl_face face;
  s_GM_pl_genspeech speech;

  // --- orders, calls, what scripts have it do ---
  s_GM_pl_interaction interaction;

  // --- what the AI knows of it ---
  s_GM_pl_blocker* blocker = nullptr;  // owned
  s_GM_pl_fireline fire_line;
  s_GM_AiFakeDanger* fake_danger = nullptr;

  c_GM_player() = default;
  c_GM_player(const c_GM_player&) = delete;
  c_GM_player& operator=(const c_GM_player&) = delete;

  // --- life: record/life.cpp, record/tick.cpp, record/save.cpp ---
  bool Init(const s_GM_pl_init* record);
  void Respawn(const s_GM_pl_spawn* request);
  c_Vector3 FindPlaceBeside(const c_Vector3& place, u32 in_stance);  // the place itself when nobody is there
  void ReleaseAlive(bool keep_body, bool in_coma);
  void AddRef() { ref_count++; }
  void Release();
  enum : u32 { NO_CONTROLS = 1, NO_AI_INPUT = 2 };  // flags of the ticks
  void DoTick(float dt, u32 flags);
  bool DoTick_Coma(float dt);  // true = woke up
  void DoTick_Dead(float dt, u32 flags);
  void DoTick_Remote(s_GNT_RemoteState* state, float dt);
  void Save(const s_SAV_Writer& out) const;
  bool Load(const s_SAV_Reader& in);  // false = broken

  // --- identity ---
  bool IsHuman() const { return GM_IsHuman(control); }
  bool IsLocalHuman() const { return control == e_GM_pl_control::local_human; }
  bool IsLocalPlayer() const;
  bool IsRemote() const { return control != e_GM_pl_control::none && !GM_IsLocal(control); }
  c_Vector3 GetPos() const;  // where it is, for everybody who asks
  u32 GetNetID() const;
  u32 GetSide() const;
  u32 GetGroup() const;
  u32 GetMember() const;
  const char* GetName() const;
  const char16_t* GetNameW() const;
  void FormatLabel(char* out, u32 size) const;
  void SetScriptProps(const s_SC_P_ScriptProps* record);
  void GetScriptProps(s_SC_P_ScriptProps* out) const;
  int GetStatus(s_SC_P_status* out) const;
  bool IsEnemy(const c_GM_player* other) const;
  c_GM_AiGroup* GetAIGroup() const;
  bool IsAIOnWayObject() const;
  // Whatever this character remembers of one that goes away.
  void ForgetCharacter(const c_GM_player* other);
  void ForgetObject(const s_GM_AiFakeDanger* object);
  u32 GetHeadIcon();

  // --- health: damage/ ---
  e_GM_pl_phase GetPhase() const;
  void ApplyDamage(const s_GM_pl_hit* hit, u32 kind);  // e_GM_pl_damage
  // A death that nothing can prevent or divide away; also tells all machines.
  void Kill(c_GM_player* attacker, u32 weapon, float damage);
  void SetHealthPending();
  void RequestHealth(float value);
  float GetHealableHealth() const { return health.Healable(); }
  void RestoreHealth();
  bool Heal(bool from_coma);  // false = not possible
  void WakeFromComa();
  void Die(const s_GM_pl_hit* hit, bool from_coma);
  void TakeRemoteHit(float new_health, u32 part, u32 zone, const c_Vector3& push, u32 attacker, u32 weapon);
  void AccumulateHit(float new_health, float damage, const s_GM_pl_hit& hit, bool was_alive, bool phase_changed);
  void PlayHitReaction(u32 zone, const c_Vector3& dir);
  void PainReaction(float damage, const c_Vector3& push);
  void ApplyExplosion(const s_GM_explosion* explosion);
  void StartFallingBody(const c_Vector3& dir, float strength);
  void LieDown(bool sinks);  // without a ragdoll; to the ground below, when it was struck in the air
  void ReportKill(u32 killer, u32 weapon, bool no_teamkill, bool headshot, i32 score);
  void KillRemark(c_GM_player* victim, u32 weapon);
  bool CanBeHealed() const;
  float GetHitDamage(const s_GM_pl_hit* hit) const;

  // --- places of the body ---
  bool IsLimp() const;  // physics moves its bones
  bool GetWorldBonePos(u32 bone, c_Vector3* out) const;
  bool GetWorldHipsPos(c_Vector3* out) const;
  bool GetWorldNeckPos(c_Vector3* out) const;
  bool GetWorldHeadPos(c_Vector3* out) const;
  bool GetWorldLClaviclePos(c_Vector3* out) const;
  bool GetWorldRClaviclePos(c_Vector3* out) const;
  void GetBodyPos(c_Vector3* out) const { *out = GetPos(); }
  void GetSightPos(c_Vector3* out) const;
  // The eye; angles: pitch, 0, heading. Null when they don't matter.
  void GetWorldViewPos(c_Vector3* eye, c_Vector3* angles = nullptr, bool blend = false);
  void GetEyePos(c_Vector3* out, const c_Vector3& base, u32 in_stance, float aim, float lean, float heading, float move,
                 float sprint, c_Vector3* angles);
  static void GetDirFromAngles(const c_Vector3& angles, c_Vector3* out);
  void GetViewDir(c_Vector3* out);
  bool CanSeePoint(const c_Vector3& point, float range, u32 flags);
  bool IsPointSeenByWalker(const c_Vector3& point) const;

  // --- how well others see it ---
  u32 GetVisibilityPointsShort(c_Vector3* out) const;
  float GetVisibility(const c_Vector3& from, c_Vector3* seen, const c_Vector3* at, u32 in_stance, bool first_only);
  bool IsVisibleFromPoint(const c_Vector3& from, const s_GM_pl_ai_cornerref* place, bool pre_test);
  bool IsVisibleFromPointEx(const c_Vector3& from, const c_Vector3& at, u32 in_stance, bool pre_test);

  // --- cameras ---
  void GetViewCamera(I3D_CameraProp* camera, bool weapon_sight);
  float GetViewZoom() const;
  float GetHandsViewFactor() const;
  void GetAimSwayOffset(c_Vector3* out) const;

  // --- controls of the local player ---
  // Alone what turns the view. False: it can't turn, or not without the body.
  bool ReadLook(s_GM_pl_input* input) const;
  void SetMainTask(const s_SC_P_PC_MainTask* record);
  void SetBusyAction(u32 kind, float seconds);

  // --- use actions: commands/use_actions.cpp ---
  bool FindUseActions(u32* icon, s_GM_pl_prompt* prompt);  // false = nothing to offer
  void SetInteraction(const s_SC_P_Interaction* record);

  // --- looking, aiming, leaning ---
  float Turn(const s_GM_pl_input& input);  // answers by how much to the right
  void TurnOnTheSpot(float dt, float angle);
  static u32 GetDirectionCode(const c_Vector3& dir, float heading, bool strict);  // e_GM_pl_key bits
  const s_GM_pl_netstate& GetMoveInfo() const { return net_state; }
  u32 GetBodyStateCode() const;  // e_GM_pl_movemode
  bool PackProneNormals(s_GNT_CrawlState* out) const;
  bool PackReplicatedNormals(s_GNT_CrawlState* out) const;
  void UnpackProneNormals(const s_GNT_PlayerSnapshot& a, const s_GNT_PlayerSnapshot& b, float weight_a, float weight_b);
  void CopyNetWords(s_GNT_SpecialMove* out) const;
  void StartWeaponKick(const s_GM_RecoilForce* kick);
  void AddShotKick();
  float GetSpread() const;
  void AddSpread(float value) { recoil.spread += value; }
  void DrawScreenFlash();
  float GetLadderWeight() const;
  float GetWeaponPoseWeight() const;
  bool GetLeanBoneAngles(c_Vector3* spine, c_Vector3* neck) const;  // false = the stance has no lean
  static void AddBoneAngles(c_Vector3* bone, const c_Vector3& angles, float amount);

  // --- moving: walking.cpp, stance.cpp, water.cpp, crawling.cpp and remote_move.cpp in moving/ ---
  // Ends whatever carries him and leaves him on his own feet where `pos` is. Each change between foot, gun, seat,
  // ladder, barrier, ordered move, coma and death begins with it.
  void Settle();
  void SetPos_FromScript(const c_Vector3* to, const u32* new_stance, const float* heading, bool keep_ai_move);
  void FollowOwnerInComa(const s_GNT_RemoteState& state, float dt);
  bool SetPosKeepBody(const c_Vector3& to, bool place_body);
  bool IsFreeToMove() const;
  bool CanStandAt(const c_Vector3& at, float heading, u32 in_stance, u32 flags);  // e_GM_pl_standflag
  bool CanMoveTo(const c_Vector3& from, const c_Vector3& to, float dt, float tolerance, c_Vector3* out);
  void QueuePush(const c_Vector3& push);
  void MergeHeavyPush(c_GM_player* responsible);
  void AddTouchedNode(s_NOD* node);
  void ReportTouchedNodes();
  void DrainStamina(float damage);
  bool UseJumpStamina();

  // --- ladders, barriers, ordered moves: ladder.cpp, barrier_move.cpp and special_move.cpp in moving/ ---
  void AttachLadder(c_BES_Ladder* to, bool at_top);
  bool TryLadderExit();
  void SetLadderPhaseDuration();
  void GetLadderRecord(s_GNT_LadderState* out) const;
  void FillLadderAnimState(s_GM_pl_animstate* out) const;
  // `copy`: the move of another machine, else null.
  bool StartBarMove(c_BARANIM* barrier, u32 point, const c_Vector3& target, const s_GM_pl_barcopy* copy);
  bool FillBarrierAnimState(s_GM_pl_animstate* out) const;  // false = crosses none
  c_ske_stream* GetLinkAnim(const s_GM_pl_animref& ref) const;
  bool StartSpecialMove(u32 anim_class, u32 number, float heading, const c_Vector3& target, u32 end_stance,
                        const c_Vector3& offset);
  void SetSpecialMovePos();
  bool DoTick_SpecialMove(float dt);

  // --- collision bodies ---
  void CreateColData();
  void UpdateColObject();
  void MoveColBody(const c_Vector3& to, u32 in_stance);
  void LoadColSpheres(u32 in_stance);  // into colObj; a lying body keeps the last ones
  void EndCollisions();                // for a body that an animation moves
  void RestorePhysBody(const c_Vector3* at);
  void ReleaseExtraColObject();
  bool LineHitsBody(const c_Vector3& a, const c_Vector3& b) const;
  int BodySpheresChanged(s_sphere before[3], s_sphere now[3]) const;
  bool LineCollide(s_ISKE_LineQuery* query);
  bool IsHitTestOff();

  // --- sectors ---
  void UpdateSpoWalker(bool teleport);
  c_SPO_Walker* ReleaseWalker();  // taken out of all nodes; the caller frees it
  void TeleportWalker(const c_Vector3& to, u32 in_stance);
  void RestoreWalker();
  void TickVisibilityWeight(float dt);

  // --- guns and vehicles ---
  void StoreVehicleCamera(s_NOD* node);

  // --- weapons ---
  // Null = no room, unknown type.
  c_weap* AddWeapon(u32 type, const s_GM_item_state* state = nullptr, u32 script_flag = 1);
  bool RemoveWeapon(u32 type);
  void RemoveAllWeapons();
  bool HasWeapon(u32 type) const;
  c_weap* GetWeapon(u32 type) const;
  c_weap* GetCurWeapon() const;
  bool FindWeaponSlot(u32 type, u8* slot, u8* index) const;
  u32 ListWeaponIds(u32* out, u32 max) const;
  u32 ListSelectableWeaponIds(u32* out, u32 max) const;
  c_weap* GiveWeapon(u32 type, bool take);
  void GiveStartWeapons();
  void GiveRespawnKit();
  void PreloadWeapons();
  void StartWeaponTake(s_GM_pl_weapsel place);
  u32 SelectWeapon(u32 type);
  bool SelectWeaponOfType(u32 type, bool at_once);
  void SelectBestWeapon(bool no_animation, bool only_idle);
  void SelectLastWeapon(bool no_animation = false, bool only_idle = true);
  void NextWeaponInSlot(u32 slot);
  void TellWeapon(u32 type) const;  // in his hand, or soon: others see only what they are told
  void HolsterWeapon(bool no_animation, bool only_idle);
  // Null place: puts the weapon away; `release` is the type that goes, 0 = the one in hand.
  void ChangeWeapon(const s_GM_pl_weapsel* place, bool only_idle, bool animate, u32 release);
  void ApplyWeaponEvent(u32 missile, const c_Vector3& start, bool has_sound, bool first);
  s_NOD* GetWeaponModelPos(u32 type) const;
  bool HideHeldWeapon() const;
  bool DropWeapon(u32 type);  // 0 = the one in hand; answers true when it goes
  void DropWeaponsOnDeath(bool in_coma);
  void WriteWeaponState(s_MSG_StartStatus* out) const;
  void ReadNetInventory(const s_MSG_StartStatus& m);

  // --- ammunition and items ---
  u32 GetAmmo(u32 type) const;  // 0 for unknown types
  // `take`: a weapon that comes with the ammunition goes into the hands.
  bool SetAmmo(u32 type, i32 count, bool take);
  bool AddAmmo(u32 type, i32 amount, bool take);
  bool TakeAmmo(u32 type, i32 amount, bool report);
  void AddAllAmmo(bool only_for_carried);  // weapons; else of every kind
  void RefillAmmo();
  bool CouldAmmoBeRefilled() const;
  float GetMissingAmmo() const;
  bool CarriesAmmoUser(u32 type) const;
  void SendAmmoCount(u32 type);
  bool CanPickupWeapon(u32 type, u32* swap) const;
  bool CanPickupAmmo(u32 type, u32 count, u32* swap) const;
  u32 CanUseItem(s_GM_item* item, u32* swap);  // e_GM_pl_itemuse
  void ApplyItem(s_GM_item* item, u32 use, bool request_list);
  void PickupItem(u32 item, u32 use, bool request_list);  // its network id
  void RequestItem(s_GM_item* item, u32 use, bool request_list);
  bool HasMedicSupplies(bool idle_only) const;
  bool HasAmmoSupplies(bool idle_only) const;
  void CallMedic();
  void RequestMedic();
  void AskNearestForAmmo();

  // --- equipment ---
  void AddEquipmentList(const char* list, const char* head, bool preload_only);
  bool SetEquipment(u32 slot, u32 model, const char* eqp);
  void RemoveEquipment(u32 slot);
  void ReleaseEquipment();
  bool GetEquipmentWorldPos(u32 slot, c_Vector3* out, c_Vector3* angles) const;

  // --- talking and face ---
  u32 GetVoiceSet() const { return speech.voice; }
  float GetSpeechBusyTime() const { return speech.busy_time; }
  void SetSpeechBusyTime(float seconds) { speech.busy_time = seconds; }
  u32 GetGenSpeechMask() const { return speech.mask; }
  void SetGenSpeechMask(u32 mask) { speech.mask = mask; }
  void LoadFaceXtl(int number);
  void LoadFaceXtl(const char* file);
  void ResetFaceXtl();
  bool SetExpression(const char* expression, float hold, float seconds);

  // --- drawing ---
  void UpdateSkeleton();
  void Render(bool always, bool buffered);
  void RenderShadow();
  bool CreateCorpseBody(const c_Vector3& at, float heading);

 private:
  struct s_Tick;  // the steps of its frame

  // --- life: record/life.cpp, record/tick.cpp, record/save.cpp ---
  void DoTick_Timers(float dt);
  void FinishLoad();
  bool ReadProperties(const s_COM_IFB* ini);

  // --- health: damage/ ---
  void AddKeptDamage(float value);
  void FlushPendingHit(bool excused);
  void ApplyImpactDamage(float scale, const c_Vector3& change);  // velocity before minus velocity after
  void TwitchInComa(float dt);
  void DoTick_FlyAway(float dt);
  bool CheckFatalFall();

  // --- places of the body ---
  void GetSoundPos(c_Vector3* out) const;

  // --- how well others see it ---
  u32 GetVisibilityPoints(c_Vector3* out) const;
  u32 GetVisibilityPoints2(c_Vector3* out, const c_Vector3& from, const c_Vector3* at, u32 in_stance);
  u32 GetLinkVisibilityPoints(c_Vector3* out, u32 max) const;

  // --- cameras ---
  void GetHeadCamera(I3D_CameraProp* camera) const;
  bool GetBarrierCamera(I3D_CameraProp* camera) const;  // false = not in that state
  bool GetLadderCamera(I3D_CameraProp* camera) const;
  bool GetSpecialMoveCamera(I3D_CameraProp* camera) const;

  // --- controls of the local player ---
  void FillInputFromControls(s_GM_pl_input* input);
  void ApplyPcControl(s_GM_pl_input* input, const s_SC_PC_Control* switches);
  void FilterInput(s_GM_pl_input* input);
  void ResetIdleKick(const s_GM_pl_input* input);
  void UpdateBinoculars(float dt, s_GM_pl_input* input);
  void DoTick_CommandMenu(s_GM_pl_input* input);
  void DoTick_MedicRequest(const s_GM_pl_input& input);
  void DoTick_IdleRemark(float dt, const s_GM_pl_input& input);
  void DoTick_PcMainTask(float dt);
  void DoTick_RadioCall(float dt, s_GM_pl_input* input);
  void UpdateWatchedTarget();
  void RequestGunnerAI();

  // --- use actions: commands/use_actions.cpp ---
  void DoTick_UsePrompt(bool pressed, bool held);
  void DoUse(const s_GM_pl_prompt& prompt, i32 choice);

  // --- looking, aiming, leaning ---
  void TickLook(float dt, const s_GM_pl_input& input);
  void TickAimAndLean(float dt, const s_GM_pl_input& input);
  void TickSprintWeights(float dt, bool moving, bool sprinting);
  void FollowViewYaw(float dt, bool moving);
  void UpdateLean(float dt, u32 keys);
  void LimitLean();
  void ClampPitch(float new_pitch);  // sets it within the limits of the stance
  void SetAnimRequest(const s_GM_pl_input& input);
  void FillNetAnimState(s_GM_pl_animinput* out) const;
  void FillAnimInput(s_GM_pl_animinput* out, const s_GNT_RemoteState& state, float dt);
  void UpdateMoveInfo(const s_GNT_RemoteState& state, u32 direction);
  void DoTickUpforce(float dt);
  void TickSpread(float dt);
  void StartLookShock(float strength);
  void TickLookShock(float dt);

  // --- moving: walking.cpp, stance.cpp, water.cpp, crawling.cpp and remote_move.cpp in moving/ ---
  void DoTick_Walk(float dt, const s_GM_pl_input& input);
  void DoTick_RemoteMove(s_GNT_RemoteState* state, float dt);
  void CatchUpWithOwner();
  void DoTick_StanceInput(float dt, s_GM_pl_input* input);
  void ChangeStance(float dt, u32 wanted, bool forced);
  static float _PhaseChangeGetTime(u32 change);
  float _Get_CurPhaseFloat() const;
  bool DoTick_Water(float dt, bool remote);
  bool IsHeadInWater(float dt);
  void DoTick_Crawl(float dt, const s_GM_pl_input& input, c_Vector3* velocity);
  void Swim(float dt, const s_GM_pl_input& input);
  void FollowBody();  // takes `pos` along with his seat or his limp body
  void MoveColObject(float dt, float* contact, bool swimming);
  void FollowGround();
  void CheckGround(float dt);
  void TickWading(float dt);
  void TickBreath(float dt);
  void TickPushes(float dt);
  void PushApart(const c_Vector3& from, const c_Vector3& dir);
  void ReceivePush(c_GM_player* pusher, const c_Vector3& point, const c_Vector3& push);
  u32 HandlePhysicsContacts(float dt, const s_COL_past_info& contacts);
  void UpdateLoad();
  void TickStamina(float dt);
  bool CanCarry(const c_tweap* type) const;

  // --- ladders, barriers, ordered moves: ladder.cpp, barrier_move.cpp and special_move.cpp in moving/ ---
  void AttachLadderAt(c_BES_Ladder* to, float rung);
  void DoTick_LadderEnter(const s_GM_pl_input& input, const c_Vector3& before);
  bool DoTick_Ladder(float dt, const s_GM_pl_input* input);
  void LeaveLadderAt(const c_Vector3& point, const c_Vector3* velocity);
  u32 GetLadderAnimId() const;
  void GetLadderPose(c_Vector3* out, c_Vector3* angles) const;
  bool DoTick_BarMove(float dt, const s_GM_pl_input* input);
  void SaveBarrierAnim(const s_SAV_Writer& out) const;
  void LoadBarrierAnim(const s_SAV_Reader& in);

  // --- collision bodies ---
  void ReleaseColObject();
  void CreateCrawlBody(const c_Vector3& at, float heading, bool keep_pitch);
  void ReleaseCrawlBody(bool keep_pitch);
  float GetPronePitch() const;
  void SmoothGroundNormal(float dt, const s_SNEAK2_ColInfo& contacts);
  void SettlePhysicsSkeleton();
  bool GetBodySphere(u32 index, s_sphere* out) const;
  void CacheBodySpheres();

  // --- sectors ---
  void UpdateSoundWalker(bool teleport);

  // --- guns and vehicles ---
  void DriveMountedWeapon(c_GM_mwp* gun, float dt, const s_GM_pl_input& input);
  void DriveVehicleGun(float dt, const s_GM_pl_input& input);
  void ToggleSeatView();

  // --- weapons ---
  void DoTick_WeaponKeys(float dt, s_GM_pl_input* input);
  void ApplyWeaponKeys(const s_GM_pl_input& input);
  void TickWeapons(float dt, const s_GM_pl_input* input);
  void DoTick_GunBlock(float dt);
  void AttachWeaponModel(bool none);
  bool HideWeaponModel() const;
  void DropInventory(c_weap* weapon);

  // --- ammunition and items ---
  void CheckPickups(float dt);
  bool AddPendingItem(s_GM_item* item, u32 type);
  void RemovePendingItem(const s_GM_item* item);
  u32 GetPendingAmmo(u32 type) const;
  void CallForAmmo();

  // --- equipment ---
  void WearEquipment(bool preload_only);  // what its network player names
  void AddEquipmentFile(const std::string& entry, const char* head, bool preload_only);
  void AddHeadGear(const std::string& model, const char* head, bool preload_only);
  void AddEquipmentIni(const std::string& path, const char* head, bool preload_only);
  void UpdateBeltModels();

  // --- talking and face ---
  void TickDelayedSpeech(float dt);

  // --- drawing ---
  bool SelectFarModel(s_NOD** out);

  // --- hideouts ---
  void UpdateHideoutOccupation(float dt);
  void LoadHideout(const s_SAV_Reader& in);
};

// The engine takes (1) and gives back (0) references.
void GAM_PlayerAddRefRelease(c_GM_player* player, bool take);
