// What the server has seen of a player's character lately. What his client tells of him has to fit to it, with room for
// the delay of a bad line; one function for each kind of claim.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "game/net/trust/budget.h"
#include "game/net/trust/rounds.h"
#include "game/net/trust/way_by_foot.h"

class c_GM_player;
struct s_GM_itemcreate;
struct s_GM_shot;
struct s_GNT_PlayerSnapshot;

constexpr float GNT_LATE = 1.5f;  // seconds by which honest messages may lag behind, and arrive in one heap

// Where a character was in the last seconds, as others may still see him.
class c_GNT_Trail {
 public:
  void Restart(const c_Vector3& place) { places.fill(place); }
  void Tick(float dt, const c_Vector3& place);
  float GetDistance(const c_Vector3& point) const;

 private:
  std::array<c_Vector3, 48> places;
  size_t next = 0;
  float pause = 0;
};

class c_GNT_Witness {
 public:
  void Restart(const c_Vector3& place);  // a new life
  void Tick(float dt, const c_GM_player& character);
  void OnView(const c_Vector3& direction);       // as he has told it
  void OnPushed(const c_Vector3& push, u32 by);  // the player flies for a while
  void OnPut(const c_Vector3& place);            // by the server
  void OnSentThere();                            // and his own machine has to do it too
  void OnSetDown(u32 weapon);                    // the weapon may come back with a full magazine
  void OnHeard();                                // a state of his has arrived
  // True when his line was dead a moment ago: what does not fit to the last that was heard is no offence.
  bool WasCutOff() const { return settling > 0; }
  bool MayBeSetBack();                                               // now; or he is on his way there
  const c_Vector3& GetPlace() const { return at_put ? put : told; }  // where he was last, as far as anybody knows

  bool HasHeard(const s_GNT_PlayerSnapshot& now);  // that he has been sent elsewhere. False: he has said it before
  bool CanMove(const s_GNT_PlayerSnapshot& before, const s_GNT_PlayerSnapshot& now, const c_GM_player& character);
  bool CanFire(const s_GM_shot& shot, const c_GM_player& shooter);  // does his weapon shoot that fast?
  bool CanHit(const s_GM_shot& shot, const c_GM_player& shooter, const c_Vector3& eye) const;
  bool CanBlast(u32 weapon, const c_GM_player& thrower);                     // goes off once for each that he had
  bool CanLeave(const s_GM_itemcreate& item, const c_GM_player& character);  // thrown, or only put there
  bool CanHeal();
  bool CanBlame(u32 player, float damage, const c_GM_player& victim) const;  // for a vehicle that has thrown him
  bool HasCarried(u32 weapon, const c_GM_player& character) const;           // or still does
  bool IsNear(const c_Vector3& place, float reach) const { return trail.GetDistance(place) < reach; }
  bool HasWayTo(const c_Vector3& place) const;              // past the walls
  bool IsNew() const { return age < GNT_LATE; }             // what does not fit may be of his last life
  bool CanAct() const { return out_of_action < GNT_LATE; }  // who has died may not know it yet

  c_GNT_Rounds rounds;

 private:
  struct s_Arm {
    u32 weapon = 0;
    float gone = 0;  // seconds since he last had it
  };
  void SeeArms(float dt, const c_GM_player& character);
  bool IsAimed(const c_Vector3& way, const c_GM_player& shooter) const;
  bool FindRounds(u32 missile, const c_GM_player& shooter, s_GNT_Cost* cost) const;  // false: he has none left for it
  bool Has(const s_GNT_Cost& cost, c_GNT_Rounds::e_Use use, const c_GM_player& character) const;
  void Spend(const s_GNT_Cost& cost, c_GNT_Rounds::e_Use use, const c_GM_player& character);
  bool HasBefore(const s_GNT_Cost& cost, c_GNT_Rounds::e_Use use, const c_GM_player& character) const;
  bool IsHeld(const s_GNT_PlayerSnapshot& now, const c_GM_player& character);  // or falls
  bool Throw(float speed, const c_GM_player& character);
  bool Use(const c_tweap& thrown, c_GNT_Rounds::e_Use use, const c_GM_player& character);

  float age = 0;  // seconds of this life
  c_GNT_Trail trail;
  c_Vector3 told, put;               // where he was by his own word and by the server's
  float put_time = GNT_LATE;         // seconds since then
  bool at_put = false;               // nothing that fits has been heard since then
  bool sent_there = false;           // and he has not yet told that he is there
  float silence = 0;                 // seconds since any state of his
  float settling = 0, set_back = 0;  // seconds
  float height = GNT_LOW_HEIGHT;     // above his feet, what is followed past the walls
  float floor = 0, air_time = 0;     // where he stood last, and seconds since then
  float thrown = 0;                  // m/s
  struct s_Blow {
    u32 by = 0;
    float speed = 0, age = 0;  // m/s, seconds
  } blow;                      // the hardest of late
  c_Vector3 views[2];          // told before the last one, and the last one
  std::vector<s_Arm> arms;
  s_Arm gun{0, GNT_LATE};                          // that he serves: it never runs out
  std::optional<c_GNT_Rounds> rounds_before;       // left of his last life
  float arms_time = 0;                             // since the last look at them
  float out_of_action = 0;                         // seconds
  s_GNT_Budget walking, firing, loading, healing;  // seconds that he needs for what he says he does
};
