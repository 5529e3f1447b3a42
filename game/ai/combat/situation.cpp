// The tables of what a character knows, suspects and has been told.
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/groups.h"
#include "game/characters/player.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/weapons/weapon.h"

namespace {
constexpr float GUN_RECHECK = 0.1f;  // a new enemy: is a mounted gun of use?

// Returns a pointer into the table itself, or null. It must not be kept across an insertion or
// removal, which can move entries.
template <class Table>
auto* FindIn(Table& table, const c_GM_player* player) {
  auto* const found = std::ranges::find_if(table, [&](const auto& entry) { return entry.player == player; });
  return found == table.end() ? nullptr : found;
}

// Compares the positions themselves rather than the stored dist2, so it works for any `from`, for
// a table whose order is out of date and for entries without dist2.
template <class Table>
auto* NearestIn(Table& table, const c_Vector3& from, float* distance) {
  if (!table.count) return decltype(table.begin()){};
  auto* const nearest = std::ranges::min_element(table, {}, [&](const auto& entry) { return entry.pos.Dist2(from); });
  if (distance) *distance = nearest->pos.Dist(from);
  return nearest;
}

// Refreshes the distances but leaves the order alone; the caller sorts if it needs to.
template <class Table>
void Measure(Table* table, const c_Vector3& from) {
  for (auto& entry : *table) entry.dist2 = entry.pos.Dist2(from);
}

// Inserts the entry before the first one that is farther. Null: the table is full of nearer ones.
template <class Table, class Entry>
Entry* InsertByDistance(Table* table, const Entry& entry) {
  // Expects the table in order of dist2, measured from the same place as the new entry. Equals
  // stay ahead of the newcomer: into 4, 9, 25 a new 9 goes at index 2.
  const Entry* const farther = std::ranges::find_if(*table, [&](const Entry& e) { return e.dist2 > entry.dist2; });
  return table->Insert(static_cast<u32>(farther - table->begin()), entry);
}

constexpr auto ByDistance = [](const auto& entry) { return entry.dist2; };

// The first shots at such a player, the human as a rule, are harmless: he gets a chance to react.
bool GetsWarning(const c_GM_player& target) {
  return target.gnt_player && target.gnt_player->info.flags & GNT_INFO_WATCHED;
}
}  // namespace

void c_GM_pl_ai_situation::Init(c_GM_pl_ai* ai) {
  *this = c_GM_pl_ai_situation();
  // Has to come after the reset, which clears the owner too.
  owner = ai;
}

void c_GM_pl_ai_situation::DoTick(float dt) {
  DoTick_Reaction(dt);
  DoTick_Sight(dt);
  // Halves with each second, whatever the frame rate: 0.8 is down to 0.2 after two seconds.
  suppression *= std::exp2(-dt);
  DoTick_Suspects(dt);
  DoTick_Reports(dt);
  // The timer runs only while somebody is known. Both sides move and RefreshKnown leaves dist2 as
  // it is, so the distances must be measured anew before sorting by them.
  if (known.count && (resort_timer -= dt) < 0) {
    MeasureKnown();
    known.SortBy(ByDistance);
  }
  DoTick_LookPoints(dt);
}

void c_GM_pl_ai_situation::DoTick_Reaction(float dt) {
  // The timer advances only after fire_started is set, because the first test cuts the second
  // short.
  if (!fire_started || (fire_start_timer += dt) <= 0.2f) return;
  fire_started = false;
  fire_start_timer = 0;
  // The tiny value starts the count in Upkeep, which skips zeros. Entries already counting, or
  // created past the limit, are left alone.
  for (s_GM_pl_ai_knownenemy& enemy : known)
    if (enemy.reaction == 0) enemy.reaction = 0.01f;
}

void c_GM_pl_ai_situation::DoTick_Suspects(float dt) {
  for (u32 i = 0; i < suspects.count;) {
    s_GM_pl_ai_suspect& suspect = suspects[i];
    suspect.alarm -= dt;
    if (suspect.promotion > 1) {
      // Copied first, since Remove invalidates the reference. The index stays put, because the
      // next suspect has moved into this slot.
      const s_GM_pl_ai_suspect promoted = suspect;
      suspects.Remove(&suspect);
      // Notice files him as seen, so a suspect known by ear alone is also passed on to the group.
      Notice(promoted.player, promoted.pos);
      continue;
    }
    suspect.age += dt;
    // Suspicion cools slowly: 0.5 takes ten seconds to reach 0.
    suspect.promotion = std::max(suspect.promotion - 0.05f * dt, 0.0f);
    i++;
  }
}

void c_GM_pl_ai_situation::DoTick_Reports(float dt) {
  for (u32 i = 0; i < reports.count;) {
    s_GM_pl_ai_report& report = reports[i];
    if ((report.delay -= dt) >= 0) {
      i++;
      continue;
    }
    const s_GM_pl_ai_knownenemy* const entry = FindEntry(report.player);
    // A loss takes effect only on an enemy known at that moment, and a sighting only on one still
    // unknown, so a late report never overwrites the character's own knowledge.
    if (report.kind == AI_REPORT_LOSS && entry) known.Remove(entry);
    // Filed as heard, which leaves `seen` at 0. TakeGroupSightings skips such entries, so a report
    // does not circle within the group.
    if (report.kind == AI_REPORT_SIGHTING && !entry) UpdateEntry(report.player, report.pos, true);
    reports.RemoveUnordered(&report);
  }
}

void c_GM_pl_ai_situation::DoTick_LookPoints(float dt) {
  for (u32 i = 0; i < look_points.count;) {
    // Lifetime runs during the delay as well: a point with delay 3 and lifetime 2 is gone before
    // it becomes active. The index advances only when the point stays.
    if ((look_points[i].lifetime -= dt) < 0)
      look_points.RemoveUnordered(&look_points[i]);
    else
      look_points[i++].delay -= dt;
  }
}

void c_GM_pl_ai_situation::ForgetPlayer(const c_GM_player* gone) {
  // The tables hold plain pointers that Upkeep and others follow, so this has to run before the
  // character is destroyed.
  const auto is_gone = [gone](const auto& entry) { return entry.player == gone; };
  known.RemoveIf(is_gone);
  suspects.RemoveIf(is_gone);
  glimpses.RemoveIf(is_gone);
  reports.RemoveIf(is_gone);
}

// ---- questions ----

s_GM_pl_ai_knownenemy* c_GM_pl_ai_situation::FindEntry(const c_GM_player* enemy) { return FindIn(known, enemy); }
s_GM_pl_ai_suspect* c_GM_pl_ai_situation::FindSuspect(const c_GM_player* enemy) { return FindIn(suspects, enemy); }
s_GM_pl_ai_glimpse* c_GM_pl_ai_situation::FindGlimpse(const c_GM_player* enemy) { return FindIn(glimpses, enemy); }

s_GM_pl_ai_knownenemy* c_GM_pl_ai_situation::NearestKnown(float* distance, const c_Vector3* from) {
  return NearestIn(known, from ? *from : owner->player->pos, distance);
}

s_GM_pl_ai_suspect* c_GM_pl_ai_situation::NearestSuspect(float* distance, const c_Vector3* from) {
  return NearestIn(suspects, from ? *from : owner->player->pos, distance);
}

u32 c_GM_pl_ai_situation::CountAlarms() const {
  return static_cast<u32>(std::ranges::count_if(suspects, &s_GM_pl_ai_suspect::IsAlarm));
}

t_GM_AiPoints c_GM_pl_ai_situation::GetDangerPoints(bool with_alarms) const {
  t_GM_AiPoints points;
  for (const s_GM_pl_ai_knownenemy& enemy : known) points.Add(enemy.pos);
  for (const s_GM_pl_ai_suspect& suspect : suspects)
    if (with_alarms && suspect.IsAlarm()) points.Add(suspect.pos);
  return points;
}

float c_GM_pl_ai_situation::GetSuppression() const {
  // Halved for the reader only; the stored value keeps fading as usual.
  return owner->team_cmd.GivesCoverFire() ? suppression / 2 : suppression;
}

bool c_GM_pl_ai_situation::IsReactionPending(const c_GM_player* target) {
  const s_GM_pl_ai_knownenemy* const entry = FindEntry(target);
  // With reactionPasses at 2, he is still spared at 0, 0.01 and 1.01, and no longer at 2.01. An
  // unknown target is never pending.
  return entry && GetsWarning(*target) && owner->props.reactionPasses > entry->reaction;
}

bool c_GM_pl_ai_situation::GetActiveLookPoint(c_Vector3* pos, float* yaw_offset) const {
  // Takes the first active point in table order, not the nearest. Without one, the outputs stay
  // untouched.
  for (const s_GM_pl_ai_lookpoint& point : look_points)
    if (point.delay <= 0) {
      *pos = point.pos;
      *yaw_offset = point.yaw_offset;
      return true;
    }
  return false;
}

// ---- learning ----

void c_GM_pl_ai_situation::MeasureKnown() {
  Measure(&known, owner->player->pos);
  // The random span keeps characters from settling into sorting on the same tick.
  resort_timer = AI_Between(4, 6);
}

void c_GM_pl_ai_situation::UpdateEntry(c_GM_player* enemy, const c_Vector3& pos, bool heard) {
  const s_SC_P_AI_props& props = owner->props;
  MeasureKnown();
  // A player who gets a warning starts at 0, as not yet reacted to. Others start one above the
  // limit, so IsReactionPending is false for them from the outset.
  const s_GM_pl_ai_knownenemy entry{
      .player = enemy,
      .pos = pos,
      .memory = props.memoryTime,
      .stamp = pass_count,
      .dist2 = pos.Dist2(owner->player->pos),
      .seen = !heard,
      .reaction = GetsWarning(*enemy) && props.reactionPasses > 0 ? 0 : props.reactionPasses + 1,
  };
  // Without room for him nothing else happens: no flag, no speech, and any suspicion stays.
  if (!InsertByDistance(&known, entry)) return;
  owner->gunner.gun_timer = GUN_RECHECK;
  if (!heard) flags |= AI_NEW_SIGHTING;
  if (const s_GM_pl_ai_suspect* const suspect = FindSuspect(enemy)) suspects.Remove(suspect);
  AnnounceEnemy(enemy);
}

void c_GM_pl_ai_situation::AnnounceEnemy(const c_GM_player* enemy) const {
  // Relies on the enemy being in the table already, so a count of 1 means that he is the first.
  const bool first = known.count == 1;
  const c_GM_AiGroup* const group = owner->player->GetAIGroup();
  if (first) owner->player->face.SetExpression(PL_FACE_SURPRISE, 0.5f, 0.1f);
  // With three in the group, this takes seven known enemies. It replaces the remark about the
  // enemy's weapon.
  if (!first && group && known.count > 2 * group->members.size()) return owner->Say(AI_SAY_OUTNUMBERED);
  const c_weap* const weapon = enemy->GetCurWeapon();
  // A weapon has one line for the first enemy and one for later ones; 0 means none, and the
  // general line is used.
  const u32 of_weapon = weapon ? static_cast<u32>(weapon->type->gen_speech[first ? 0 : 1]) : 0;
  owner->Say(of_weapon ? of_weapon : first ? AI_SAY_FIRST_ENEMY : AI_SAY_ANOTHER_ENEMY);
}

void c_GM_pl_ai_situation::RefreshKnown(s_GM_pl_ai_knownenemy* entry, const c_Vector3& pos) {
  entry->pos = pos;
  entry->memory = owner->props.memoryTime;
  entry->stamp = pass_count;
  // Marks him as news for the group again. The reaction count is kept, so seeing him anew grants
  // no second grace.
  entry->seen = 1;
  flags |= AI_NEW_SIGHTING;
}

void c_GM_pl_ai_situation::Notice(c_GM_player* enemy, const c_Vector3& pos) {
  // UpdateEntry does not look for an existing entry, so this check is what prevents a duplicate.
  if (s_GM_pl_ai_knownenemy* const entry = FindEntry(enemy))
    RefreshKnown(entry, pos);
  else
    UpdateEntry(enemy, pos, false);
}

s_GM_pl_ai_suspect* c_GM_pl_ai_situation::AddSuspect(u32 kind, c_GM_player* enemy, const c_Vector3& pos) {
  const s_SC_P_AI_props& props = owner->props;
  Measure(&suspects, owner->player->pos);
  // InsertByDistance needs the order to match the fresh distances. The age of 1 below lets the
  // very first noise count in full.
  suspects.SortBy(ByDistance);
  const s_GM_pl_ai_suspect entry{.kind = kind,
                                 .player = enemy,
                                 .pos = pos,
                                 .age = 1,
                                 .alarm = AI_About(3, 1),
                                 .dist2 = pos.Dist2(owner->player->pos)};
  s_GM_pl_ai_suspect* const added = InsertByDistance(&suspects, entry);
  if (!added) return nullptr;
  const float time = AI_About(2, 1) * props.watchTime, delay = AI_Between(props.watchDelayMin, props.watchDelayMax);
  owner->watch_places.Add(enemy, pos, delay, time, 0);
  owner->gunner.gun_timer = GUN_RECHECK;
  return added;
}

void c_GM_pl_ai_situation::Suspect(u32 kind, c_GM_player* enemy, const c_Vector3& pos) {
  const s_SC_P_AI_props& props = owner->props;
  const c_Vector3 own = owner->player->pos;
  s_GM_pl_ai_suspect* suspect = FindSuspect(enemy);
  if (!suspect || suspect->kind != kind) suspect = AddSuspect(kind, enemy, pos);
  if (!suspect) return;
  suspect->pos = pos;
  suspect->stamp = pass_count;
  suspect->dist2 = pos.Dist2(own);
  if (kind == AI_SUSPECT_HEARD) suspect->lifetime = props.suspectTime;
  suspect->lifetime_full = suspect->lifetime;

  // Noises that follow each other at once count as one.
  const float distance = pos.Dist(own);
  // The gain falls with distance and with haste: hearGain 2 at distance 10 gives 0.2, but only 0.1
  // if the last noise was half a second ago. The floor of 0.1 prevents a division by zero, and a
  // hearGainHeight of 0 means no height limit. Above 1, DoTick_Suspects makes him known.
  if (distance < props.hearGainRange && (props.hearGainHeight == 0 || std::fabs(pos.z - own.z) < props.hearGainHeight))
    suspect->promotion += props.hearGain / std::max(distance, 0.1f) * std::min(suspect->age, 1.0f);
  // Reset only after the gain above has used it.
  suspect->age = 0;
}

void c_GM_pl_ai_situation::AddLookPoint(const c_Vector3& pos, float delay, float lifetime) {
  look_points.Add({pos, lifetime, delay, GAM_FRandSym(0.3f)});
}

void c_GM_pl_ai_situation::TakeGroupSightings(const c_GM_pl_ai_situation& giver) {
  for (const s_GM_pl_ai_knownenemy& enemy : giver.known) {
    // Only what the giver saw itself is passed on, and only what this character does not know yet.
    if (!enemy.seen || FindEntry(enemy.player)) continue;
    // One report per enemy. A pending sighting gets the newer place but keeps its delay, so
    // repeated calls cannot put it off; a pending loss is left to stand.
    s_GM_pl_ai_report* const report = FindIn(reports, enemy.player);
    if (!report)
      reports.Add({enemy.player, enemy.pos, AI_About(2, 1), AI_REPORT_SIGHTING});
    else if (report->kind == AI_REPORT_SIGHTING)
      report->pos = enemy.pos;
  }
}

void c_GM_pl_ai_situation::AddLossReport(c_GM_player* victim) {
  const s_GM_pl_ai_report loss{victim, victim->pos, AI_About(2, 0.5f), AI_REPORT_LOSS};
  // A loss overrides a sighting still on its way, which would otherwise bring the dead man back as
  // a known enemy.
  if (s_GM_pl_ai_report* const report = FindIn(reports, victim))
    *report = loss;
  else
    reports.Add(loss);
}

// ---- for scripts ----

u32 c_GM_pl_ai_situation::Forget(u32 tables) {
  // Bits can be combined: 5 empties the known enemies and the glimpses. Look points are not
  // affected.
  if (tables & 1) known.count = 0;
  if (tables & 2) suspects.count = 0;
  if (tables & 4) glimpses.count = 0;
  if (tables & 8) reports.count = 0;
  return tables & 0xFF;
}

u32 c_GM_pl_ai_situation::KnowsAbout(const c_GNT_player* who) const {
  const c_GM_player* const enemy = GM_CharacterOf(who);
  // These are table numbers, as in GetNearest, not the bits of Forget: glimpses are 3 here and 4
  // there.
  return FindIn(known, enemy)      ? 1
         : FindIn(suspects, enemy) ? 2
         : FindIn(glimpses, enemy) ? 3
         : FindIn(reports, enemy)  ? 4
                                   : 0;
}

c_GNT_player* c_GM_pl_ai_situation::GetNearest(u32 table, float range, float* distance) const {
  const auto from = [&](const auto& entries) -> c_GNT_player* {
    float apart = 0;
    const auto* const nearest = NearestIn(entries, owner->player->pos, &apart);
    // The range is exclusive, and `distance` is written only on success.
    if (!nearest || !(apart < range)) return nullptr;
    if (distance) *distance = apart;
    return nearest->player->gnt_player;
  };
  return table == 1   ? from(known)
         : table == 2 ? from(suspects)
         : table == 3 ? from(glimpses)
         : table == 4 ? from(reports)
                      : nullptr;
}

void c_GM_pl_ai_situation::UpdateEnemy(c_GNT_player* enemy) {
  c_GM_player* const character = GM_CharacterOf(enemy);
  if (!character) return;
  c_Vector3 pos;
  character->GetSightPos(&pos);
  // For a known enemy just the place changes; memory, stamp and `seen` stay. An unknown one
  // becomes a full entry that counts as seen, with announcement.
  if (s_GM_pl_ai_knownenemy* const entry = FindEntry(character))
    entry->pos = pos;
  else
    UpdateEntry(character, pos, false);
}
