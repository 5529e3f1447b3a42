// One weapon that exists: in a character's inventory, or the gun of a mounted weapon.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "game/weapons/weapon_type.h"

class c_GM_mwp;
class c_GM_player;
struct s_GM_pl_input;
struct s_GM_pl_prompt;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_Fpvscr_info;
struct s_SC_Weapscr_info;

enum e_GM_WeapFlag : u32 {  // c_weap::flags, written by the weapon's script
  WF_NO_FIRE = 1,
  WF_NO_MODE_CHANGE = 2,
  WF_NO_AIM = 8,
  WF_NO_RELOAD = 0x10,
  WF_NO_DROP = 0x20,
  WF_ONLY_AIMED = 0x40,  // fires only when fully aimed; no cross-hair on foot
};
enum e_GM_WeapKey : u32 { WKEY_PRESSED = 1, WKEY_HELD = 2 };
enum e_GM_WeapReady : u32 { WEAP_CANNOT = 0, WEAP_WAITS = 1, WEAP_READY = 2 };

// What a weapon keeps while it lies in the world: six bytes in the data of items.
struct s_GM_item_state {
  u16 rounds[WEAP_MAGAZINES] = {};
  u8 bayonet = 0;
  u8 batch = 0;
};
template <class IO>
void Layout(IO& io, s_GM_item_state& s) {
  io.Bits(s.rounds[0], 12);
  io.Bits(s.rounds[1], 12);
  io.Bits(s.bayonet, 1);
  io.Bits(s.batch, 2);
}

class c_GM_WeapFlash {
 public:
  static constexpr u32 OBJECTS = 3;
  enum e_View : u32 { FIRST_PERSON = 0, THIRD_PERSON = 1 };
  struct s_View {
    u32 on = 0, count = 0;
    s_NOD* objects[OBJECTS] = {};
    u32 chosen = 0;
  };

  void Start(float seconds, float turn_step);
  void Tick(float dt);
  void Show(u32 view);  // brings the objects of a view up to date

  s_View views[2];
  u32 starts = 0;  // the first frame of a flash
  float size = 1, time = 0, length = 0, fade = 1, jitter = 1, rotation = 0;
};
// Takes every node whose name begins with "flash", up to three.
void GAM_WEAP_BES_AddFlash(s_NOD* model, c_GM_WeapFlash::s_View* view);

class c_weap {
 public:
  c_weap() = default;
  c_weap(const c_weap&) = delete;
  c_weap& operator=(const c_weap&) = delete;

  // `state`: of a weapon that was picked up; null: a new one with full magazines.
  void Init(c_GM_player* new_owner, c_GM_mwp* gun, c_tweap* new_type, const s_GM_item_state* state, u32 script_flag);
  void Release();  // frees it, once its own operations have returned

  // ---- each frame ----
  void DoTick(float dt, bool in_hand, const s_GM_pl_input* input);

  // ---- what its user does: `local` actions are told to the server, others replay what a remote player did ----
  void Fire(u32 keys);  // e_GM_WeapKey
  void Reload(bool by_key, bool send);
  void SwitchBatch(u32 keys);
  void ToggleBayonet(bool local);
  void BayonetAttack(bool local);
  void ButtStroke(bool local);
  // A shot that a remote player made. False: the type has no such event.
  bool ApplyShotEvent(u32 missile, c_GM_player* shooter, const c_Vector3& start, bool has_sound);
  int StartReload3pv();  // the answer of the third-person script
  void SetReleaseTimer(float seconds) {
    put_away = seconds;
    put_away_hold = false;
  }

  // ---- questions ----
  u32 CanShoot() const;  // e_GM_WeapReady
  bool IsBusy() const;
  const s_GM_WeapBatch* GetCurBatch() const { return type->GetBatch(batch); }  // null: there is none
  u32 GetCurBatchMagazineId() const;
  u32 GetHudMagazineId() const;
  void GetDropState(s_GM_item_state* out) const;
  c_ske_stream* GetFpvAnimSlot(u32 slot) const { return type->GetFpvStream(slot, anim_set); }
  float GetFpvAnimLength(u32 slot) const { return type->GetFpvLength(slot, anim_set); }
  void GetCamShock(c_Vector3* out) const;
  c_GM_player* GetUser() const;  // the owner, or whoever is at the mounted gun

  void SetExtData(const void* data, u32 size);
  bool GetExtData(void* out, u32* size) const;  // size: room in, length out

  // ---- saved games ----
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);

  // ---- scripts of this weapon: weapon_scripts.cpp ----
  bool SCR_ValidateAnim(u32 slot, float* length, float frame_rate);  // true: the script gives the time of the animation
  bool SCR_GetAnimTime(u32 slot, float* time, float frame_rate);     // false: it has none
  void Scr3pv_Init();
  void Scr3pv_Shot();
  int Scr3pv_Reload();
  void Scr3pv_SetBayonet();
  void Scr3pv_Tick(float dt);
  void Scr3pv_Taken();  // in hand from now on
  void ScrWeap_Init(u32 flag);
  void ScrWeap_Release();
  void ScrWeap_DoTick(float dt, bool in_hand, const s_GM_pl_input* input, bool blocked);
  bool ScrWeap_CanSelect();
  bool ScrWeap_CanUnselect();
  void ScrWeap_MpChange(u32 value);
  bool ScrWeap_GetInfo_UseMenu(s_GM_pl_prompt* menu);  // false: it offers nothing
  const char16_t* ScrWeap_GetInfo_Use();               // null: none
  u32 ScrWeap_UsePressed(u32 key);
  void ScrWeap_DefaultShoot();
  bool ScrWeap_GetItemToDrop(u32* item_type);  // true: the script names one
  void ScrWeap_AmmoPickCallback(u32 pickup, u32 value);
  bool ScrWeap_Msg(u32 message, void* data, u32 size);  // the script may read and write the data

  u32 flags = 0;  // e_GM_WeapFlag
  c_tweap* type = nullptr;
  c_GM_player* owner = nullptr;  // null for the gun of a mounted weapon
  c_GM_mwp* mwp = nullptr;       // null in a character's hands
  s_NOD* model = nullptr;        // what others see, with the flashes
  u32 script_3pv = 0, weap_script = 0, mwp_script = 0;
  float readiness = 1;   // 0 after a shot, 1 = ready
  u32 batch = 0;         // in use
  u32 wanted_batch = 0;  // taken by the next press of the trigger
  u32 rounds[WEAP_MAGAZINES] = {};
  float reload_left = 0, reload_time = 0, reload_signal = 0;
  bool reload_asked = false;  // the player's key came during a shot
  float switch_time = 0;
  c_GM_WeapFlash flash;
  struct {
    float x = 0, y = 0, vx = 0, vy = 0, target_x = 0, target_y = 0, timer = 0;
  } sway;
  float put_away = 0;
  bool put_away_hold = false;  // it stays put away and is not removed
  u32 bayonet = 0;
  float thrust_time = 0, toggle_time = 0, bayonet_signal = 0;
  float aim_hold = 0;
  u32 script_value = 0;
  u32 anim_set = 0;  // alternative first-person animations
  std::vector<u8> ext_data;
  float stroke_time = 0;
  struct {
    enum e_State : u32 { IDLE = 0, RISES = 1, FALLS = 2 };
    u32 state = IDLE;
    float time = 0;
    c_Vector3 random;
    const s_GM_CamShock* record = nullptr;
  } shock;
  float hud_next_shot = 99;
  struct {  // what the HUD shows in place of the owner's reserve
    u32 on = 0;
    u32 random = 0;  // no number at all
    i32 value = 0;
  } hud_reserve;

 private:
  struct s_Aim {  // of the first shot event of a frame; the others use it as well
    bool known = false;
    c_Vector3 start, direction;
  };
  ~c_weap() = default;
  void MakeInstances(u32 script_flag);
  bool IsOwnerChanging() const;  // another weapon is on its way into the hands
  bool IsAnimating() const { return thrust_time > 0 || stroke_time > 0 || toggle_time > 0; }
  bool IsInOwnView() const;  // in the hands that the local player sees
  bool IsOwnersAimUnclear() const;
  void CancelReload();

  void TickCamShock(float dt);
  void TickScripts(float dt, bool in_hand, const s_GM_pl_input* input);
  bool TickPutAway(float dt);  // true: nothing else happens in this frame
  void TickSway(float dt);
  void TickAutoReload(bool in_hand);
  bool TickReload(float dt, bool in_hand);  // true: it runs
  void TickBayonet(float dt);
  void TickAimHold(float dt, const c_GM_player* shooter);
  const s_GM_WeapBatch* ChooseFireBatch(float dt, const c_GM_player* shooter, bool* special);
  void TickFireCycle(float dt, const s_GM_WeapBatch& fired, bool special);

  void FireEvent(const s_GM_ShotEvent& event, const s_GM_WeapBatch& fired, bool special, s_Aim* aim);
  bool Aim(const c_GM_player* shooter, s_Aim* aim);  // false: from here nothing can be fired
  bool AimByLink(s_Aim* aim) const;
  void PlayShotSound(const s_GM_ShotEvent& event, c_GM_player* shooter, const c_Vector3& at) const;
  void ApplyRecoil(const s_GM_ShotEvent& event, const s_GM_WeapBatch& fired);
  bool IsBurstHeard(c_GM_player* shooter) const;
  void PlayBurst(c_GM_player* shooter, bool remote);
  void AddMuzzleLight(const s_GM_ShotEvent& event, const c_Vector3& start, const c_Vector3* direction) const;
  void Play3pvShotAnim();

  void FireFromMagazine(const s_GM_WeapBatch& fired, u32 keys);
  void FireFromReserve(const s_GM_WeapBatch& fired);
  void Shoot(bool remote);
  void StartCamShock(const s_GM_WeapBatch& fired);
  bool StartStrike(bool local, const s_GM_WeapBatch& strike, float* timer, u32 hands_action);  // true: to be told
  void FillMagazine(u32 magazine, u32 count, bool from_reserve);

  void FillFpvInfo(s_SC_Fpvscr_info* out) const;
  int Run3pv(u32 code, const char* name, float dt = 0);
  bool RunWeap(u32 code, s_SC_Weapscr_info* info, const char* name);  // false: it has no script
  friend class c_tweap;

  float burst_time = 0;  // like the AI's, for those who have none
};
