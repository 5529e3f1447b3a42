// The server's record of one player of a client.
#pragma once

#include <memory>
#include <optional>

#include "game/net/core/replication.h"
#include "game/net/trust/witness.h"
#include "game/players/player_info.h"
#include "game/players/score.h"
#include "game/weapons/shot.h"

class c_GM_vehicle;
class c_GNT_GsRankRequest;
struct s_GNT_PlayerSnapshot;

// A shot that nothing explains yet: what he did before it may still be on its way.
struct s_GNT_WaitingShot {
  s_GM_shot shot;
  float left = 0;      // seconds
  bool paced = false;  // the weapon was ready for this shot
};

struct s_GNT_SrvPlayer {
  u32 id = 0;
  u32 state = 0;  // e_GNT_PlayerState
  s_GNT_PlayerInfo info;
  u32 equipment = 0;                               // weapon of each of the slots 1 to 4, a byte each
  std::unique_ptr<s_GNT_Replication> replication;  // while in play
  float last_time = -1;                            // of the owner's last state in the life before
  c_GNT_Witness witness;                           // of his present life
  std::vector<s_GNT_WaitingShot> waiting_shots;
  std::vector<u32> handed;  // weapons that he may take up: the server has given him their items
  s_GNT_Score score;
  i32 total_score = 0;  // never reset
  u32 respawn_group = 0;

  struct {  // taken over at the next respawn
    bool wanted = false;
    u32 class_index = 0, equipment = 0;
  } change;
  struct {
    float seconds = 0;  // left, 0 = none
    u32 ends_coma = 0;
  } heal;
  struct s_Entry {
    s_GM_MP_RespPoint point;
    u32 vehicle = 0, seat = 0;  // its entity; 0: on foot
  };
  std::optional<s_Entry> next_life;  // given to him at the news of his death, before everybody has heard of that
  bool has_just_entered = false;     // one life a frame: other machines have to keep up with them
  bool waits = false;                // to enter
  bool has_died = false;             // since he has entered, or he has left the fight
  bool has_left = false;             // the mode doesn't count him among the dead: he may press fire to enter
  float autobalance_delay = 0;       // seconds, 0 = none runs
  float invulnerable = 0;            // seconds left
  float second = 0;                  // since the last of the checks that run once a second

  struct {  // for the online statistics
    float alive = 0, rank_timer = 0;
    i32 rank_counter = 0;
    std::unique_ptr<c_GNT_GsRankRequest> request;
    i32 rank_points = 0;
    u32 rank = 0;
    s_GNT_Score reported;  // up to here, with the account that he had
  } stats;

  s_GNT_SrvPlayer();
  ~s_GNT_SrvPlayer();
  s_GNT_SrvPlayer(const s_GNT_SrvPlayer&) = delete;
  s_GNT_SrvPlayer& operator=(const s_GNT_SrvPlayer&) = delete;

  bool Init(const s_GNT_PlayerInfo& source, s_GNT_SrvClient* owner);
  void Release(s_GNT_SrvClient* owner);
  void KeepRank(const s_GNT_SrvClient& owner) const;  // among the server's records
  void DoTick(float dt, s_GNT_SrvClient* owner);
  bool IsInPlay() const { return replication != nullptr; }
  bool HasToldOfThisLife() const;  // what comes before that he has meant for the last one

  void Respawn(const s_GM_MP_RespPoint& point, s_GNT_SrvClient* owner);
  void RespawnInVehicle(c_GM_vehicle* vehicle, u32 seat, s_GNT_SrvClient* owner);
  void BeginNextLife(s_GNT_SrvClient* owner);
  void Derespawn();
  void ApplyPendingChange(s_GNT_SrvClient* owner);
  void AutobalanceBeforeEntry();
  void AutobalanceAfterKill();
  void SetSideClass(u32 side, u32 class_index, u32 new_equipment, bool ready);  // and tells everybody
  void ApplyStatus(const s_GNT_PlayerSnapshot& now, s_GNT_SrvClient* owner);

  void AddScore(i32 points);
  void AddPointFloat(float points);
  void AddKills(i32 n);
  void AddDeaths(i32 n);
  void SendStats();
  void CancelHeal() { heal.seconds = 0; }

  void AddTeamDamage(float amount, float cap);  // shares of full health; an enemy's are negative
  void StatTeamKill(u32 count);
  void StatForgivenTeamKill(u32 count);
  void ReportEndStats();
  void StatsTick(float dt);

 private:
  bool MustWait(const s_GNT_SrvClient& owner) const;
  bool IsDying() const;
  bool PutsOffEntry(const s_GNT_SrvClient& owner);
  void EnterPlay(const s_GM_MP_RespPoint& point, s_GNT_SrvClient* owner);
  void TickHeal(float dt);
  void TickRankRequest();
};
