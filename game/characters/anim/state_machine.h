// Which animations a character's body shows, and how strongly.
#pragma once

#include <string>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"
#include "engine/skeleton/skeleton.h"
#include "game/characters/anim/animation_numbers.h"
#include "game/characters/anim/database.h"

class c_GM_mwp;
class c_GM_player;
struct s_MSG_StartStatus;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_P_Play3pvAnim;

enum e_GM_pl_animkind : u32 {
  PL_ANIM_NONE = 0,
  PL_ANIM_DATABASE = 1,  // a = class, b = number
  PL_ANIM_BARRIER = 2,   // a = type, b = variant
  PL_ANIM_GUN = 3,       // a = 0 base, 1 up, 2 down; b = entity and id of the gun's node
  PL_ANIM_SEAT = 4,      // a = link animation of the seat
  PL_ANIM_INDEX = 5,     // a = class x 1000 + number
};
struct s_GM_pl_animref {
  u32 kind = PL_ANIM_NONE;
  u32 a = 0, b = 0;
  u64 id = 0;
  std::string name;
};

enum e_GM_pl_animflag : u32 {
  PL_ITEM_POS = 1,  // the item carries its own placement
  PL_ITEM_ROT = 2,
  PL_ITEM_TIME = 4,      // the wanted phase is a time and is taken over each frame
  PL_ITEM_POSED = 8,     // the wanted phase is a share of the play length
  PL_ITEM_WALK = 0x10,   // a walking cycle: keeps step with the one it replaces
  PL_ITEM_ONCE = 0x20,   // stops at its last frame
  PL_ITEM_WHOLE = 0x40,  // takes the whole body: nothing is played on top
};
struct s_GM_pl_animitem {
  u32 flags = 0;
  c_ske_stream* stream = nullptr;
  float prev_phase = 0, phase = 0;
  float weight = 0;  // inside its state
  c_Vector3 place_pos, place_rot;
  s_GM_pl_animref ref;
};

constexpr u32 PL_STATE_ITEMS = 3;
struct s_GM_pl_animstate {
  u32 count = 0;
  s_GM_pl_animitem items[PL_STATE_ITEMS];
  float blend = 0;        // over the older states
  float blend_speed = 5;  // per second

  bool Equals(const s_GM_pl_animstate& other) const;  // the same animations, whatever their phases
};
using c_GM_pl_animstate = s_GM_pl_animstate;

// What the body does in this frame.
struct s_GM_pl_animinput {
  u32 stance = 0;
  u32 stance_change = 0;  // from | to << 16; 0 = none
  float stance_progress = 0;
  float aim = 0;
  bool aiming = false;  // the weapon is being raised
  float lean = 0;       // -1 left .. 1 right
  u32 move_keys = 0;    // e_GM_pl_key
  bool sprint = false;
  bool airborne = false;
};

// Played on top of the states: gestures, animations of scripts and cutscenes.
struct s_GM_pl_overlay {
  c_ske_stream* stream = nullptr;  // owned when `name` is set
  float prev_time = 0, time = 0;
  float end = 0;
  float speed = 1;
  float fade_in = 0, fade_out = 0;
  float hold = 0;  // seconds at `end`
  std::string name;
  u32 loop = 0;         // not 0: an id; plays on until it is removed by it
  u32 flags = 0;        // e_GM_pl_overlayflag
  u32 event_value = 0;  // told to the character's script `lead_time` before the end
  float lead_time = 0;
};
enum e_GM_pl_overlayflag : u32 { PL_OVERLAY_BODY = 1, PL_OVERLAY_MOVE_ENDS = 2 };

// Upper-body action of a weapon, as reloading: the group that holds the body's present animation is shown.
struct s_GM_pl_animaction {
  static constexpr u32 GROUPS = 6;
  static constexpr u32 NONE = 255;
  struct s_Group {
    c_ske_stream* stream = nullptr;  // null ends the groups
    u32 numbers[12] = {ANIM_NUMBERS, ANIM_NUMBERS, ANIM_NUMBERS, ANIM_NUMBERS, ANIM_NUMBERS, ANIM_NUMBERS,
                       ANIM_NUMBERS, ANIM_NUMBERS, ANIM_NUMBERS, ANIM_NUMBERS, ANIM_NUMBERS, ANIM_NUMBERS};
  };
  s_Group groups[GROUPS];  // a number of 1000 and more ends a group's list
  float fade_in = 0, fade_out = 0;
  float time = 0, length = 0;
  float progress = 0;  // of the fade-in
  u32 group = NONE, prev_group = NONE;
  float weight = 0, prev_weight = 0;

  bool Start(i32 number);
  u32 FindGroup(i32 number) const;  // NONE when it is in no group
};

// Small variations of AI characters that stand.
struct s_GM_pl_animidle {
  u32 variant = 0;
  u32 word = 0;
  float variant_time = 0;
  u32 gesture = 0;  // its number; 0 = none
  float gesture_timer = 0, gesture_time = 0;
  float pause = 0;

  void DoTick(c_GM_player* player, float dt);
  void Restart();
  void Reset();
  u32 GetStandId(const c_GM_player* player, u32 number) const;
};

struct s_GM_pl_walkvariant {
  u32 variant = 0;  // 0 to 2
  float time = 0;
  float word = 0;
  float special_time = 0;     // above 0: until the next special cycle; below: one plays for that long
  u32 special = 0, base = 0;  // its number and the one it replaces
};

class c_GM_pl_anims {
 public:
  static constexpr u32 STACK = 6;
  static constexpr u32 OVERLAYS = 3;
  static constexpr u32 SYSTEM_ANIMS = 15;
  static constexpr u32 ACTIONS = 3;
  struct s_SystemAnim {  // replaces animations of the database for this character
    u32 anim_class = 0;  // ANIM_ANY_CLASS for all
    u32 number = 0;
    std::string file;
    c_ske_stream* stream = nullptr;  // owned
  };

  c_GM_player* owner = nullptr;
  s_GM_pl_animstate cur_state;
  u32 stack_count = 0;
  s_GM_pl_animstate blend_stack[STACK];  // newest first
  u32 overlay_count = 0;
  s_GM_pl_overlay overlays[OVERLAYS];
  u32 sys_anim_count = 0;
  s_SystemAnim sys_anims[SYSTEM_ANIMS];
  s_GM_pl_animinput anim_input;
  s_GM_pl_walkvariant walk_variant;
  s_GM_pl_animidle idle;
  float overlay_weight = 0;  // how much overlays and actions hold the upper body
  u32 anim_flags = 0;        // e_Flag
  u32 death_anim = 0;        // 0 = not chosen, 1 = a ragdoll
  u32 coma_state = 0;
  float coma_time = 0;
  u32 coma_anim = 0;
  u32 death_at_end = 0;  // the dead already lie
  u32 action_count = 0;
  s_GM_pl_animaction actions[ACTIONS];
  float shot_time = 0;  // left of the moment in which the weapon stays up after a shot
  float shot_aim = 0;   // how far it is up for that

  enum e_Flag : u32 { NO_IDLE_VARIATIONS = 1, NO_WALK_VARIATIONS = 2 };

  // Frame by frame.
  void Init(c_GM_player* player);
  void DoTick(float dt, const s_GM_pl_animinput* input, float speed);
  void ResetState();  // the next state is shown at once
  bool _FillCurNewState(s_GM_pl_animstate* out, const s_GM_pl_animinput& input);
  void ResetIdleTimers();        // after an action: the body keeps still for a while
  void ShowShot();               // who shoots from the hip raises his weapon all the same, as others see it
  i32 GetCurrentAnimId() const;  // number of the database animation shown; -1 for others
  bool FallsIntoComa() const;

  // Looking up animations; a character's own ones come first.
  c_ske_stream* GetAnim(u32 anim_class, u32 number) const;
  bool HasAnim(u32* anim_class, u32 number) const;  // falls back to more general classes and hands back the one found
  u32 GetWeaponAnimClass() const;
  c_ske_stream* FindAnim(u32 number) const;                        // for the weapon in hand; null: there is none
  s_GAM_AnimDBEntry* FindEntry(u32 anim_class, u32 number) const;  // of the database, with the same fallback; or null

  // The pose. Pairs: how strongly each bending of the upper body applies.
  struct s_UpDownWeight {
    const s_GAM_AnimUpDown* record = nullptr;
    float weight = 0;
  };
  void ComposeBlend(c_ISKE* skeleton, s_UpDownWeight* pairs, u32* pair_count);
  u32 GetDeathAnim();
  u32 ChooseDeathAnim(float* heading);  // 1 = a ragdoll
  u32 TestDeathPose(u32 number, s_sphere out[2], const c_Vector3& pos, float heading);

  // Overlays. The length in seconds is answered, 0.1 when nothing plays.
  float PlayUserAnim(c_ske_stream* stream, float fade_in, float fade_out, float speed, float hold, const char* name,
                     u32 loop, u32 flags, float end);
  float PlayUserAnimExt(const s_SC_P_Play3pvAnim* record);
  void StopOverlayLoop(const c_ske_stream* stream);  // looping or not, it ends at once
  void RemoveOverlay(u32 loop);
  void RemoveOverlayExt(u32 event_value);
  void RemoveAllOverlays();
  bool HasBlockingOverlay() const;
  void DoTick_Overlays(float dt, const s_GM_pl_animinput* input);

  // Actions of weapons.
  void AddAction(const s_GM_pl_animaction& action);
  void TickVariations(float dt, i32 number);
  static bool TickVariation(s_GM_pl_animaction* action, float dt, i32 number);          // false = ended
  static void AddVariationStreams(const s_GM_pl_animaction& action, c_ISKE* skeleton);  // to the end of the blend list

  // The character's own animations.
  void SetSystemAnim(char class_letter, u32 number, const char* file);  // null file: the database's again
  void WriteSystemAnims(s_MSG_StartStatus* out) const;
  void ReadSystemAnims(const s_MSG_StartStatus& m);
  void ReleaseSystemAnims();

  void FillMwpLinkState(s_GM_pl_animstate* out, c_GM_mwp* gun);
  void FireEvents();
  void AdvanceLoops(float dt);

  // Life and saves.
  void ReleaseAlive();
  void SaveAnimBlock(const s_SAV_Writer& out) const;
  bool LoadAnimBlock(const s_SAV_Reader& in);  // false = broken
  bool LoadAnimState(s_GM_pl_animstate* out, const s_SAV_Reader& in);
  void LoadStateItem(s_GM_pl_animitem* out, const s_SAV_Reader& in);

  // The database.
  static void LoadAnimDatabase(const char* folder);
  static void ReloadAnimParams();
  static void ReleaseAnimDatabase();
  static void CopyDefaultStreams();
  static void PreloadEventSounds();
  static bool NormaliseLinkState(u32* anim_class);  // to the more general class; false: it is the most general one
  // A class's motion lists, or those of a more general class when it has none; `used` may be null.
  static const s_GAM_AnimMotionList* GetClassTable(const s_GAM_AnimMotionList* lists, u32 anim_class, u32* used);

 private:
  void FillTail(s_GM_pl_animstate* out, u32 anim_class, u32 number);
  bool FillMoveState(s_GM_pl_animstate* out, const s_GM_pl_animinput& input);
  void FillStandState(s_GM_pl_animstate* out, const s_GM_pl_animinput& input);
  void FillSpecialMoveState(s_GM_pl_animstate* out) const;
  void FillLadderAnimState(s_GM_pl_animstate* out) const;
  bool FillBarrierAnimState(s_GM_pl_animstate* out) const;  // false = crosses none
  void FillSeatState(s_GM_pl_animstate* out) const;
  c_ske_stream* GetLinkAnim(const s_GM_pl_animref& ref) const;
  u32 GetWalkVariant(u32 number) const;
  void DoTick_WalkVariation(float dt);
  u32 GetComaAnim();
  void DoTick_Coma(float dt);
  void RaiseAfterShot(float dt);
  void Continue(const s_GM_pl_animstate& wanted, float dt, float speed);
  void Change(s_GM_pl_animstate&& wanted, float dt);
};

// Largest free way of the spheres one metre down, 0.1 to 1.
float GAM_ANIM_DropFraction(const s_sphere* spheres, u32 count);
