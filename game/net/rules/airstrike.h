// Air strikes that players call by radio: a countdown, then bombs around the target.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "base/math.h"
#include "game/core/messages/records.h"
#include "game/core/spans.h"

class c_GM_player;
class c_MANM_Animation;
struct s_GNT_SrvClient;
struct s_NOD;

constexpr u32 AIRSTRIKE_KINDS = 8;  // of a side
constexpr u32 AIRSTRIKE_RUNS = 64;
constexpr u32 AIRSTRIKE_IMPACTS = 16;

struct s_GM_MP_AirstrikeKind {
  u32 radio_weapon = 0;  // must be in the caller's hands
  std::u16string title;
  float drop_time = 0;  // from the call to the first bomb
  float explosion[3] = {};
  u32 explosion_value = 0;
  u32 bombs = 0;
  float spread = 0;  // half the side of the square in which they fall
  float interval = 0, interval_range = 0;
  u32 explosion_sound = 0, fall_sound = 0;
  float fall_height = 0;
  u32 weapon = 53;  // that the damage counts for
  u32 approach_sound = 0;
  float approach_time = 0, approach_height = 0;
  u32 hud_icon = 0;
  std::vector<u32> dialog;  // what the caller says
};

struct s_GM_MP_AirstrikeImpact {
  float delay = 0;
  c_Vector3 position;
};

struct s_GM_MP_AirstrikeRun {
  u32 player = 0, side = 0, kind = 0;
  c_Vector3 target;
  float time_left = 0;      // to the first bomb
  bool approaches = false;  // and is heard
  u32 bombs_left = 0;
  float bomb_timer = 0;
  std::vector<s_GM_MP_AirstrikeImpact> impacts;
  u32 mark = 0;        // on the radar
  u32 mark_state = 0;  // 0 own, 1 own and near, 2 enemy
  std::string map_icon;
};

struct s_GM_MP_AirstrikeCall {  // what the command menu shows of it
  bool present = false, enabled = false;
  u32 seconds = 0;  // until the caller's running one has dropped
};

struct s_GM_MP_Airstrikes {  // that run
  std::vector<s_GM_MP_AirstrikeRun> runs;
  u32 hud_icon = 0;  // countdown shown, 0 = none
  float timer_update = 0;
};

class c_GM_MP_Airstrike : public GM_OfLevel<s_GM_MP_Airstrikes, GM_NotSaved<"of many players">> {
 public:
  void LoadKinds(const char* path);
  void ReleaseKinds();
  void LoadModels();
  void ReleaseModels();

  bool CanCall(const c_GM_player* caller, s_GM_MP_AirstrikeCall* out) const;
  // Kinds that the weapon in hand can call: place and title. False: none for this character.
  bool FillMenu(const c_GM_player* caller, std::vector<std::pair<u32, const char16_t*>>* out) const;
  const s_GM_MP_AirstrikeKind* GetKind(const c_GM_player* caller, u32 index) const;
  void Request(u32 player, u32 side, u32 kind, const c_Vector3& target);

  // A given client asks for it, on the server; null: the server has announced it.
  void Start(u32 player, u32 side, u32 kind, const c_Vector3& target, const s_GNT_SrvClient* client, float time);
  s_GM_MP_AirstrikeRun* FindRun(u32 player);
  void RemoveRun(u32 player);
  void HearApproach(s_GM_MP_AirstrikeRun* run) const;
  void AddImpact(s_GM_MP_AirstrikeRun* run, const c_Vector3& position, float delay);
  void SendAll(u32 client) const;
  void ServerTick(float dt);
  void ClientTick(float dt);
  // To the player here, while he is on that side. Where everybody fights for himself, only the caller knows of it.
  static bool IsShown(const s_GM_MP_AirstrikeRun& run, u32 side);
  void UpdateHud();
  void ClearActive();  // while the level goes on

  void OnStart(const s_MSG_AirstrikeStart& m);
  void OnBomb(const s_MSG_AirstrikeBomb& m);
  void OnEnd(const s_MSG_AirstrikeEnd& m);
  void OnTimer(const s_MSG_AirstrikeTimer& m);

  std::vector<s_GM_MP_AirstrikeKind> kinds[2];
  s_NOD* hud_model = nullptr;
  std::array<c_MANM_Animation*, 2> hud_animation{};  // shown, selected

 private:
  const s_GM_MP_AirstrikeKind& KindOf(const s_GM_MP_AirstrikeRun& run) const { return kinds[run.side][run.kind]; }
  void RemoveMark(s_GM_MP_AirstrikeRun* run);
  void PlaySound(u32 sound, const c_Vector3& position, float height) const;
  void DropBomb(s_GM_MP_AirstrikeRun* run);
  void Explode(const s_GM_MP_AirstrikeRun& run, const s_GM_MP_AirstrikeImpact& impact);
  void TickImpacts(s_GM_MP_AirstrikeRun* run, float dt);
};
