// Types of weapons: the numbers of the weapon definitions, and the models, animations and scripts that all weapons of a
// type share. Numbers stand from the start of the program; the rest is loaded when somebody first needs it.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"

class c_weap;
struct c_ske_stream;
struct s_EQP_File;
struct s_NOD;

constexpr u32 WEAP_MAGAZINES = 2;
constexpr u32 WEAP_FPV_SLOTS = 78;      // first-person animations; from 60 on those that scripts define
constexpr u32 WEAP_FPV_SET_SLOTS = 60;  // of an alternative set
constexpr u32 WEAP_FPV_NAMED = 43;
constexpr u32 WEAP_3PV_SLOTS = 24;
constexpr u32 WEAP_3PV_NAMED = 22;
constexpr u32 WEAP_3PV_USER = 32;
constexpr u32 WEAP_FPV_EQUIPMENT = 8;  // places in the hands: the usual one and seven others

enum e_GM_WeapTypeFlag : u32 {
  WTF_DEFINED = 1,
  WTF_NOT_UNDER_WATER = 2,
  WTF_LOUD = 4,          // a shot ends the stealth of the shooter's AI group
  WTF_RELOAD_EMPTY = 8,  // only an empty magazine is changed
  WTF_MP1 = 0x100,
  WTF_MP2 = 0x200,
  WTF_MP3 = 0x400,
};
enum e_GM_BatchFlag : u32 {
  WBF_AUTOMATIC = 1,
  WBF_HEARDIST_3 = 2,
  WBF_LOUD = 4,         // heard in the level's areas for loud shots
  WBF_STANCE_ANIM = 8,  // others see an animation chosen by stance and aim
};

enum e_GM_Weap3pvSlot : u32 {  // third-person animations; the last digit counts stances: standing, crouching, lying
  W3PV_RELOAD = 0,
  W3PV_STAND_AIM_SHOOT = 3,
  W3PV_STAND_SHOOT = 4,
  W3PV_CROUCH_AIM_SHOOT = 5,
  W3PV_CROUCH_SHOOT = 6,
  W3PV_PRONE_AIM_SHOOT = 7,
  W3PV_BAYONET = 8,
  W3PV_BAYONET_TAKE = 10,  // standing, back again, then the same for the other stances
  W3PV_DROP = 16,
  W3PV_HIT = 19,
};

struct s_GM_Magazine {
  static constexpr u32 STEPS = 8;
  u32 capacity = 0;  // 0: the weapon fires from the reserve
  u32 ammo = 0;
  float reload_time = 0;
  u32 step_count = 0;
  float step_time[STEPS] = {};  // seconds since the reload began
  u8 step_rounds[STEPS] = {};
};

struct s_GM_BatchAccuracy {  // radians
  float least = 0, most = 0;
  float angle = 0, value = 0;
};

struct s_GM_WeapSounds {
  u32 normal = 0, near = 0, far = 0;      // sound ids
  u32 Choose(const c_Vector3& at) const;  // for the listener where the camera is
};

struct s_GM_CamShock {
  c_Vector3 base, random;
  float rise = 0, fall = 0;  // seconds
};

struct s_GM_RecoilForce {
  struct s_Axis {  // radians; a kick falls into the positive range in `percent` of the cases
    float negative = 0, positive = 0;
    float negative_range = 0, positive_range = 0;
    i32 percent = 0;
  };
  s_Axis pitch, yaw;
  float rate = 0;  // per second
};
float GAM_WEAP_DrawKick(const s_GM_RecoilForce::s_Axis& axis);

enum e_GM_Recoil : u32 {  // + 1 when aiming
  RECOIL_STAND = 0,
  RECOIL_CROUCH = 2,
  RECOIL_PRONE = 4,
  RECOIL_MOVE = 6,
  RECOIL_KINDS = 8,
};

struct s_GM_ShotEvent {  // a missile that leaves at some point of the fire cycle
  float time = 0;        // share of the cycle, below 1
  u32 missile = 0;
  float spread = 0;  // radians
  s_GM_WeapSounds sounds;
  float flash_time = 0;
  c_Vector3 light_colour;
  struct s_Range {
    float base = 0, random = 0;
  };
  s_Range light_radius, light_const, light_linear, light_time;  // no light with a radius of 0
  s_GM_RecoilForce recoil[RECOIL_KINDS];

  u32 ChooseSound(const c_Vector3& at) const { return sounds.Choose(at); }
};

struct s_GM_AiUse {         // how the AI fires in a mode
  float near = 0, far = 0;  // metres; both 0: cover fire, both negative: cover fire at any distance
  float aim_time = 0, fire_time = 0, pause = 0;
  i32 bursts = 0;
};

struct s_GM_WeapBatch {  // a fire mode, a thrust or a stroke
  u32 flags = 0;         // e_GM_BatchFlag
  u32 name_text = 0;
  float rate = 0;                // cycles per second
  u16 magazine = 0, rounds = 0;  // rounds for one cycle
  s_GM_WeapSounds sounds;
  float hear_distance = 0;  // of the AI
  s_GM_BatchAccuracy run, walk;
  s_GM_BatchAccuracy still[3];  // by stance
  s_GM_BatchAccuracy aim_move;
  s_GM_BatchAccuracy aim_still[3];
  float shot_spread = 0;    // added by each shot, radians
  float spread_change = 0;  // per second
  std::vector<s_GM_ShotEvent> shots;
  std::vector<s_GM_AiUse> ai_use;
  i32 tracers = 0;             // percent of the shots
  s_GM_CamShock cam_shock[2];  // not aiming, aiming

  float GetRate() const { return rate > 0 ? rate : 1; }
  u32 ChooseSound(const c_Vector3& at) const { return sounds.Choose(at); }
};

struct s_GM_Bayonet {
  float mount_time = 0, unmount_time = 0;
  float mounted_delay = 0, removed_delay = 0;  // until others see the change
  s_GM_WeapBatch thrust;
};

class c_tweap {
 public:
  c_tweap() = default;
  c_tweap(const c_tweap&) = delete;
  c_tweap& operator=(const c_tweap&) = delete;

  enum e_Level : u32 { NOTHING = 0, THIRD_PERSON = 1, FIRST_PERSON = 2 };

  // ---- resources ----
  void Preload(bool first_person, bool mounted = false);
  void Load(bool first_person);
  void LoadMountedScript();
  void LoadHudIcon();
  void PreloadSounds() const;
  void ReleaseScripts();
  void DropScripts();  // without a word to them
  bool HasChangedScript() const;
  void Release();

  // ---- questions ----
  const char16_t* GetUserName() const;
  const char16_t* GetDescription() const;
  std::string GetHudIconName(std::string* file = nullptr) const;  // without extension; `file` gets the last one tried
  c_ske_stream* GetFpvStream(u32 slot, u32 set) const;            // null: none; set 0 is the usual one
  float GetFpvLength(u32 slot, u32 set) const;                    // seconds, 0 without the animation
  float GetAnimTime(u32 set) const;                               // of putting the weapon away
  const s_GM_WeapBatch* GetBatch(u32 index) const { return index < batches.size() ? &batches[index] : nullptr; }
  const s_GM_ShotEvent* FindShotEvent(u32 missile, bool has_sound) const;
  // kind 1: for that distance, 2: cover fire, 3: cover fire at any distance. A random one of those that fit, or null.
  const s_GM_AiUse* PickFireEntry(u32 kind, float distance) const;
  bool FindBatchEntry(const s_GM_AiUse* entry, u32* batch, u32* index) const;
  const s_GM_AiUse* GetBatchEntry(u32 batch, u32 index) const;

  // ---- animations that scripts add ----
  void SetUserFpvAnim(u32 number, const char* normal, const char* prone, const char* wall);  // 1 to 6
  void InitFpvSet(u32 number, const char* suffix);                                           // 1 or 2
  void SetUser3pvAnim(u32 number, const char* file);                                         // below 32

  // ---- scripts of the type: weapon_scripts.cpp ----
  void SCR_Init();
  void SCR_Release();
  void SCR_Shot(c_weap* weapon);
  void SCR_DoTick(float dt, c_weap* weapon, int first_person);
  void ScrWeap_InitWeapType();
  void ScrWeap_Release();
  void Script3pv_SetBayonet(s_NOD* model, u32 mounted);

  u32 level = NOTHING, mounted_level = NOTHING;  // e_Level
  u32 id = 0;
  u32 name_text = 0, description_text = 0;
  std::string model;            // folder and files below g\weapons
  u32 anim_group = 0;           // 0 to 11
  u32 flags = 0;                // e_GM_WeapTypeFlag
  c_Vector3 aim_turn{1, 1, 1};  // look speed when aiming, by stance
  float aim_zoom = 1;
  float hands_zoom = 1, hands_aim_zoom = 1;
  float obstacle = 0.7f;  // length that has to be free
  float stamina = 0;      // what carrying it costs
  u32 slot = 0;           // of the inventory
  s_GM_Magazine magazines[WEAP_MAGAZINES];
  std::vector<s_GM_WeapBatch> batches;
  float swing[3] = {}, swing_period[3] = {};  // of the sight, by stance: radians, seconds
  float aim_hold_limit = 0;                   // seconds until the arms are tired
  struct s_Hud {
    u32 reserve_icon = 0;   // 255 and more: none
    u32 magazine_icon = 1;  // the same
    u32 crosshair = 1, in_magazines = 1;
  };
  s_Hud hud[WEAP_MAGAZINES];
  i32 pick_info[3] = {};
  float flash_turn = DEGREE;  // steps of the muzzle flash's rotation
  float reload_signal = 0, signal_time = 0;
  std::unique_ptr<s_GM_Bayonet> bayonet;  // null: none
  std::unique_ptr<s_GM_WeapBatch> butt_hit;
  float ai_weight = 0, ai_near = 0, ai_far = 0;
  i32 gen_speech[4] = {};
  float move_speed[2] = {1, 1};

  s_NOD* fpv_model = nullptr;
  s_NOD* fpv_display = nullptr;  // its copy that is drawn, with the flashes
  s_EQP_File* fpv_equipment[WEAP_FPV_EQUIPMENT] = {};
  s_NOD* model_3pv = nullptr;
  s_EQP_File* equipment_3pv = nullptr;
  s_NOD* cartridge = nullptr;
  u32 fpv_script = 0, script_3pv = 0, weap_script = 0, mwp_script = 0;
  c_ske_stream* fpv_anims[WEAP_FPV_SLOTS] = {};
  std::unique_ptr<std::array<c_ske_stream*, WEAP_FPV_SET_SLOTS>> fpv_sets[2];  // by number - 1
  c_ske_stream* anims_3pv[WEAP_3PV_SLOTS] = {};
  c_ske_stream* user_3pv[WEAP_3PV_USER] = {};
  u32 hud_icon = 0;  // texture

 private:
  std::string File(const char* format) const;  // "%s" twice: the model's name
  u32 LoadScript(const char* format, const char* label) const;
  void LoadFirstPerson();
  void LoadFpvAnims();
  void Load3pvAnims();
  c_ske_stream* LoadFpvStream(u32 slot, const char* suffix) const;
  void ReleaseModels();
  void ReleaseAnims();
};
