// What a computer-controlled character believes about its enemies, and the eyes and ears that tell it.
#pragma once

#include "base/box.h"
#include "base/math.h"
#include "game/ai/table.h"

class c_GM_pl_ai;
class c_GM_player;
class c_GNT_player;
class c_SNDEXT_SectorPtr;
struct s_GM_pl_hit;

constexpr u32 AI_TABLE_SIZE = 16;
using t_GM_AiPoints = t_GM_AiTable<c_Vector3, AI_TABLE_SIZE>;

struct s_GM_pl_ai_knownenemy {
  c_GM_player* player = nullptr;
  c_Vector3 pos;     // where he was last seen, heard or reported
  float memory = 0;  // seconds until he is forgotten
  u32 stamp = 0;     // the pass that last wrote the entry
  float dist2 = 0;
  u32 seen = 0;            // with its own eyes, and not yet told to the group
  float dead_confirm = 0;  // how much it has seen of his dead body
  float reaction = 0;      // passes since it first fired
};

struct s_GM_pl_ai_glimpse {  // half seen
  c_GM_player* player = nullptr;
  c_Vector3 pos;
  float level = 0;  // known at 1
  u32 stamp = 0;
};

constexpr u32 AI_SUSPECT_HEARD = 1;

struct s_GM_pl_ai_suspect {
  u32 kind = 0;
  c_GM_player* player = nullptr;
  c_Vector3 pos;
  float lifetime = 0;
  float promotion = 0;  // known above 1
  float age = 0;        // since he was last heard
  float alarm = 0;      // counts down
  u32 stamp = 0;
  float dist2 = 0;
  float lifetime_full = 0;

  bool IsAlarm() const { return alarm < 0; }
};

struct s_GM_pl_ai_lookpoint {
  c_Vector3 pos;
  float lifetime = 0, delay = 0;
  float yaw_offset = 0;
};

enum e_GM_pl_ai_reportkind : u32 { AI_REPORT_SIGHTING = 0, AI_REPORT_LOSS = 1 };

struct s_GM_pl_ai_report {  // from the group; it takes a moment to arrive
  c_GM_player* player = nullptr;
  c_Vector3 pos;
  float delay = 0;
  u32 kind = AI_REPORT_SIGHTING;
};

constexpr u32 AI_NEW_SIGHTING = 1;  // c_GM_pl_ai_situation::flags: there is something to tell the group

class c_GM_pl_ai_situation {
 public:
  u32 pass_count = 1;
  u32 flags = 0;
  c_GM_pl_ai* owner = nullptr;
  float pass_elapsed = 0;
  float pass_need = 0;  // at 1 it queues for a pass
  u32 pass_ticket = 0;
  u32 pass_index = 0;
  float class_time[4] = {};  // that the distance classes 1 to 3 have not been looked for
  t_GM_AiTable<s_GM_pl_ai_knownenemy, AI_TABLE_SIZE> known;  // nearest first
  t_GM_AiTable<s_GM_pl_ai_glimpse, AI_TABLE_SIZE> glimpses;
  t_GM_AiTable<s_GM_pl_ai_suspect, AI_TABLE_SIZE> suspects;  // nearest first
  t_GM_AiTable<s_GM_pl_ai_lookpoint, AI_TABLE_SIZE> look_points;
  t_GM_AiTable<s_GM_pl_ai_report, AI_TABLE_SIZE> reports;
  float suppression = 0;  // from shots passing close by
  float resort_timer = 0;
  bool fire_started = false;  // set by its weapon
  float fire_start_timer = 0;
  bool reaction_pending = false;  // the character fired before it had really reacted

  // --- situation.cpp ---
  void Init(c_GM_pl_ai* ai);
  void DoTick(float dt);
  void ForgetPlayer(const c_GM_player* gone);

  s_GM_pl_ai_knownenemy* FindEntry(const c_GM_player* enemy);
  s_GM_pl_ai_suspect* FindSuspect(const c_GM_player* enemy);
  s_GM_pl_ai_glimpse* FindGlimpse(const c_GM_player* enemy);
  // Null without any, and `distance` stays. Measured from the character unless `from` is given.
  s_GM_pl_ai_knownenemy* NearestKnown(float* distance = nullptr, const c_Vector3* from = nullptr);
  s_GM_pl_ai_suspect* NearestSuspect(float* distance = nullptr, const c_Vector3* from = nullptr);
  u32 CountEnemies() const { return known.count + suspects.count; }
  u32 CountAlarms() const;
  t_GM_AiPoints GetDangerPoints(bool with_alarms) const;  // the known enemies, then the alarming suspects
  float GetSuppression() const;
  bool IsReactionPending(const c_GM_player* target);

  void UpdateEntry(c_GM_player* enemy, const c_Vector3& pos, bool heard);  // of one who is not known yet
  void RefreshKnown(s_GM_pl_ai_knownenemy* entry, const c_Vector3& pos);
  void Notice(c_GM_player* enemy, const c_Vector3& pos);  // seen, whether known or not
  void Suspect(u32 kind, c_GM_player* enemy, const c_Vector3& pos);
  void AddLookPoint(const c_Vector3& pos, float delay, float lifetime);
  bool GetActiveLookPoint(c_Vector3* pos, float* yaw_offset) const;
  void TakeGroupSightings(const c_GM_pl_ai_situation& giver);
  void AddLossReport(c_GM_player* victim);

  // These serve script functions.
  u32 Forget(u32 tables);                         // 1 known enemies, 2 suspects, 4 glimpses, 8 reports
  u32 KnowsAbout(const c_GNT_player* who) const;  // 1 to 4: the first of these tables that has him
  c_GNT_player* GetNearest(u32 table, float range, float* distance) const;
  void UpdateEnemy(c_GNT_player* enemy);  // where he is now

  // --- hearing.cpp: each heeds only what comes from an enemy ---
  void OnNoise(const s_sphere& noise, c_GM_player* maker, c_SNDEXT_SectorPtr* sector);
  void OnShotLine(const c_Vector3& start, const c_Vector3& delta, c_GM_player* shooter);
  void OnPlayerHit(c_GM_player* victim, const c_Vector3& at, c_GM_player* attacker, const c_Vector3& from);
  void OnDamaged(const s_GM_pl_hit& hit);

  // --- sight.cpp ---
  float GetSightRange() const;
  float GetViewCone(float distance, float* sharpness = nullptr, float* factor = nullptr) const;  // its full angle
  bool CanSeePlayer(c_GNT_player* other, float range, bool view_cone) const;

 private:
  void MeasureKnown();
  s_GM_pl_ai_suspect* AddSuspect(u32 kind, c_GM_player* enemy, const c_Vector3& pos);
  void AnnounceEnemy(const c_GM_player* enemy) const;
  void DoTick_Reaction(float dt);
  void DoTick_Suspects(float dt);
  void DoTick_Reports(float dt);
  void DoTick_LookPoints(float dt);

  // --- sight.cpp ---
  void DoTick_Sight(float dt);
  float GetPassRate() const;
  void MakePass();
  void SeeKnownEnemy(const float times[4]);
  void LookAt(c_GM_player* target, const c_Vector3& eye, float attention);
  float GetConspicuity(const c_GM_player& target);
  void Upkeep();
};
