// The hands that the local player sees before him, with the weapon they hold.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"

class c_GM_player;
class c_weap;
struct c_ISKE;
struct c_ske_stream;
struct s_NOD;

enum e_GM_fpv_action : u32 {
  FPV_NONE = 0,
  FPV_RELOAD = 1,
  FPV_HIDE = 2,
  FPV_TAKE = 3,
  FPV_SHOOT = 4,
  FPV_MODE1 = 5,
  FPV_MODE2 = 6,
  FPV_BAYONET_TAKE = 7,
  FPV_BAYONET_HIDE = 8,
  FPV_BAYONET_STAB = 9,
  FPV_HIT = 10,
  FPV_DROP = 11,
  FPV_USER = 20,  // to 25: the weapon's own animations
  FPV_STREAM = 26,
};
enum e_GM_fpv_flag : u32 { FPV_HOLD_END = 1, FPV_ANYBODY = 2 };  // of an action

enum e_GM_fpv_slot : u32 {  // first-person animations of a weapon type; + 1 lying, + 2 at a wall
  FPV_ANIM_STAND = 0,
  FPV_ANIM_RUN = 1,
  FPV_ANIM_SPRINT = 2,
  FPV_ANIM_STAND_AIM = 3,
  FPV_ANIM_WALK_AIM = 4,
  FPV_ANIM_PRONE = 5,
  FPV_ANIM_CRAWL = 6,
  FPV_ANIM_CRAWL_BACK = 7,
  FPV_ANIM_CRAWL_LEFT = 8,
  FPV_ANIM_CRAWL_RIGHT = 9,
  FPV_ANIM_CRAWL_SPRINT = 10,
  FPV_ANIM_WALL = 11,
  FPV_ANIM_SHOOT = 12,
  FPV_ANIM_SHOOT_AIM = 13,
  FPV_ANIM_SHOOT_RUN = 14,
  FPV_ANIM_SHOOT_SPRINT = 15,
  FPV_ANIM_TAKE = 16,
  FPV_ANIM_HIDE = 19,
  FPV_ANIM_RELOAD = 22,
  FPV_ANIM_BAYONET_TAKE = 25,
  FPV_ANIM_BAYONET_HIDE = 28,
  FPV_ANIM_BAYONET_STAB = 31,
  FPV_ANIM_GRENADE = 32,
  FPV_ANIM_HIT = 33,
  FPV_ANIM_MODE1 = 34,
  FPV_ANIM_MODE2 = 37,
  FPV_ANIM_DROP = 40,
  FPV_ANIM_USER = 60,
  FPV_ANIM_STREAM = 99,
};

// What the hands of one character do; it ends with whose hands they are.
struct s_GM_fpv_shown {
  struct s_Entry {
    u32 flags = 0;  // e_EntryFlag
    c_ske_stream* stream = nullptr;
    u32 slot = 0;  // e_GM_fpv_slot
    float time = 0, weight = 0;
  };
  enum e_EntryFlag : u32 { LOOP = 1, GIVEN_TIME = 2 };
  struct s_State {
    static constexpr u32 ENTRIES = 5;
    u32 count = 0;
    s_Entry entries[ENTRIES];
    float blend = 0, blend_speed = 0;  // over the older states; per second
    void Add(u32 slot, float weight);
    bool Shows(const s_State& other) const;  // the same animations
  };
  struct s_FreeStream {
    void operator()(c_ske_stream* stream) const;
  };

  c_GM_player* character = nullptr;  // whose hands they are
  u32 weapon_type = 0;
  std::unique_ptr<c_ske_stream, s_FreeStream> user_stream;
  s_State current;
  std::vector<s_State> history;  // newest first, blending out
  u32 action = FPV_NONE;
  float action_time = 0, action_length = 0;  // left; in all
  u32 time_is_given = 0, action_flags = 0;
  float attach_time = 0;
  u32 attach_override = 0;
  bool shot = false;  // the next state is shown anew even if it is the same
};

class c_GM_fpv : public s_GM_fpv_shown {
 public:
  struct s_Hands {
    std::string model, texture;  // the third-person texture of the same hands
    s_NOD* nod = nullptr;        // once loaded
    c_ISKE* skeleton = nullptr;
  };
  struct s_ScriptInfo {
    i32 slot = -1;  // -1 = nothing is shown
    float time = 0, frame_rate = 0;
  };
  static constexpr u32 HISTORY = 8, PHASES = 16;

  void Init();
  void Release();                            // every loaded model
  u32 FindHands(const char* texture) const;  // 0 when there are none like that
  void DetachWalkers();
  // Seconds that the action takes. `given_time` becomes 1 when the weapon's script decides the time.
  float SetAction(c_GM_player* player, u32 new_action, u32* given_time, u32 flags);
  u32 GetAction(const c_GM_player* player) const { return player && player == character ? action : 0; }
  void SetAttachOverride(u32 attach, float seconds) {
    attach_override = attach;
    attach_time = seconds;
  }
  float PlayUserStream(c_GM_player* player, const char* file);
  void GetScriptInfo(s_ScriptInfo* out) const;
  void ForgetCharacter(const c_GM_player* player);
  void ForgetWeapon(const c_weap* weapon);  // its animations go with it
  void ForgetAnimations();                  // whatever is shown or fades out
  void DoTick(float dt);
  void Render();
  bool IsVisible() const;

  std::vector<s_Hands> hands;

 private:
  void ShowHandsOf(c_GM_player* whose);  // anew
  void DropUserStream();
  bool FollowWeapon(const c_weap& weapon);
  void Animate(float dt, c_weap* weapon);
  void CountActionDown(float dt);
  static void FillGivenTime(s_State* out, c_weap* weapon);
  void FillActionState(s_State* out, const c_weap* weapon) const;
  void FillShootState(s_State* out) const;
  void FillMoveState(s_State* out) const;
  void FillStreams(s_State* out, const c_weap* weapon) const;
  void Show(const s_State& state, float dt);
  void _FillIskePhases(c_ISKE* skeleton) const;
  void PlaceHands(c_ISKE* skeleton) const;
  s_NOD* AttachWeapon(c_ISKE* skeleton) const;  // null: nothing is held
  void Draw(s_Hands* set) const;
};
extern c_GM_fpv GM_fpv;
extern u32 GM_fpv_debug_texts;  // the times of what the hands do are shown

void GAM_FPV_Init();
void GAM_FPV_Release();
