/*
 * Runs a group of one side: its members, who of them may set out first on a shared main task, what
 * they tell each other about enemies, and the all-clear after a kill. Move orders are made on
 * demand in CanStartMove, live for a short time, and are all thrown away when somebody joins or
 * leaves. DoTick drives the timers behind orders, sharing and speech. Saving and loading share one
 * Layout, which leaves out the members.
 */
#include "game/ai/groups.h"

#include "engine/core/utf8.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/level/mind_fields.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/speech.h"
#include "game/core/retire.h"
#include "game/level/level.h"
#include "game/players/objects.h"
#include "game/players/player.h"

static bool IsAlive(const c_GM_player* character) { return character && character->GetPhase() == e_GM_pl_phase::alive; }

// ---- members ----

bool c_GM_Level::AIGroup_AddPlayer(c_GNT_player* player) {
  c_GM_AiGroup* const group = GetAIGroup(player->info.side, player->info.group);
  return group && group->AddMember(player);
}

bool c_GM_Level::AIGroup_RemovePlayer(c_GNT_player* player) {
  c_GM_AiGroup* const group = player ? GetAIGroup(player->info.side, player->info.group) : nullptr;
  return group && group->RemoveMember(player);
}

// Joining twice does not enter a player twice, though the move orders are dropped even then.
bool c_GM_AiGroup::AddMember(c_GNT_player* player) {
  if (!std::ranges::count(members, player)) members.push_back(player);
  ClearMoveOrders();
  return true;
}

bool c_GM_AiGroup::RemoveMember(const c_GNT_player* player) {
  ClearMoveOrders();
  const auto found = std::ranges::find(members, player);
  if (found == members.end()) return false;
  *found = members.back();
  // The last member has taken the gap, so removal changes the order of the members, and no index
  // may be kept across it.
  members.pop_back();
  // The places that he was checking go back to the group.
  for (const auto& danger : fake_dangers)
    if (player->character) player->character->ForgetObject(danger.get());
  return true;
}

c_GNT_player* c_GM_AiGroup::FindMember(u32 member) const {
  const auto found =
      std::ranges::find_if(members, [member](const c_GNT_player* p) { return p->info.member == member; });
  return found == members.end() ? nullptr : *found;
}

c_GM_player* c_GM_AiGroup::GetLocalPlayer() const {
  const c_GNT_player* const human = GM_LocalPlayer();
  return human && human->info.side == side && human->info.group == index ? GM_CharacterInPlay(human) : nullptr;
}

template <class Test>
static c_GM_player* FindNearest(const std::vector<c_GNT_player*>& members, const s_sphere& sphere, Test qualifies) {
  c_GM_player* nearest = nullptr;
  // Starting from the squared radius makes the sphere the first limit: with radius 10 `best` is
  // 100, a member at 6 lowers it to 36, and one at 8 then fails with 64. Somebody exactly on the
  // rim is not found, and of two equally near the earlier one stays.
  float best = AI_Square(sphere.radius);
  for (const c_GNT_player* const member : members) {
    c_GM_player* const character = GM_CharacterInPlay(member);
    if (!IsAlive(character) || !qualifies(character)) continue;
    const float distance2 = character->GetPos().Dist2(sphere.center);
    if (distance2 < best) {
      nearest = character;
      best = distance2;
    }
  }
  return nearest;
}

c_GM_player* c_GM_AiGroup::FindNearestMemberInSphere(const s_sphere& sphere, const c_GM_player* without) {
  return FindNearest(members, sphere, [without](const c_GM_player* character) { return character != without; });
}

c_GM_player* c_GM_AiGroup::FindNearestMember(const s_sphere& sphere, c_GM_player* const* skip, u32 skip_count,
                                             const u8* voices, u32 voice_count) const {
  return FindNearest(members, sphere, [&](c_GM_player* character) {
    // Requiring `ai` leaves out characters without a mind of their own, and the two times leave
    // out those who are still talking.
    return character->ai && character->speech.busy_time <= 0 && !std::count(skip, skip + skip_count, character) &&
           (!voice_count || std::count(voices, voices + voice_count, character->speech.voice)) &&
           GM_Speech.GetTalkTime(character) <= 0;
  });
}

bool c_GM_AiGroup::HasMainTask(u32 id) const {
  return std::ranges::any_of(members,
                             [id](const c_GNT_player* p) { return GM_AiOf(p) && GM_AiOf(p)->main_task.id == id; });
}

// ---- the hindmost move first ----

bool c_GM_Level::AIGroup_CanStartMove(c_GM_player* character) {
  c_GM_AiGroup* const group = character->GetAIGroup();
  return !group || group->CanStartMove(character);
}

// Null: there is no order; `may_start` says whether none is needed, or none could be made.
s_GM_AiMoveOrder* c_GM_AiGroup::AddMoveOrder(c_GM_player* member, bool* may_start) {
  const c_GM_pl_ai& ai = *member->ai;
  std::vector<std::pair<float, const c_GM_player*>> walkers;
  for (const c_GNT_player* const other : members) {
    const c_GM_pl_ai* const mind = GM_AiOf(other);
    // Who serves a gun, or whom a script leads, would keep the others waiting.
    if (mind && mind->main_task.id == ai.main_task.id && !(mind->main_task.flags & AI_MAIN_DONE) &&
        !mind->IsScriptMode() && other->character->link.type == PL_LINK_NONE)
      walkers.push_back({0, other->character});
  }
  *may_start = walkers.size() < 2;
  // With fewer than two walkers there is nobody to let go first, so the answer is to start at
  // once.
  if (*may_start) return nullptr;
  c_Vector3 way[1024];
  u32 count = 0;
  // Without a usable way `may_start` stays false: the member waits, and the next call tries again.
  if (!GM_AIGA_FindWayPoints(member->pos, ai.main_task.pos, way, &count, std::size(way), member, true, 0) || count < 2)
    return nullptr;

  // All are measured along the way found for `member`, so that their lengths can be compared.
  for (auto& [left, walker] : walkers) left = GM_AIGA_RemainingWayLength(walker->pos, way, count);
  std::ranges::stable_sort(walkers, {}, [](const auto& walker) { return walker.first; });
  s_GM_AiMoveOrder& order = move_orders.emplace_back(s_GM_AiMoveOrder{ai.main_task.id, AI_About(2, 0.5f), {}});
  for (const auto& walker : walkers) order.members.push_back(walker.second->GetNetID());
  return &order;
}

// Uses the order kept for this main task or makes one, and lets those at the back of it start
// first. The others follow as the task's `percent` rises.
bool c_GM_AiGroup::CanStartMove(c_GM_player* member) {
  const c_GM_pl_ai& ai = *member->ai;
  const u32 id = member->GetNetID();
  const auto kept = std::ranges::find(move_orders, ai.main_task.id, &s_GM_AiMoveOrder::task);
  const s_GM_AiMoveOrder* order = kept == move_orders.end() ? nullptr : &*kept;
  // An order without this member is out of date. The pointer is cleared along with the list, since
  // it points into it, and a new order is made below.
  if (order && !std::ranges::count(order->members, id)) {
    order = nullptr;
    ClearMoveOrders();
  }
  bool may_start = false;
  if (!order && !(order = AddMoveOrder(member, &may_start))) return may_start;

  const auto is_checking = [](u32 other) {
    const c_GM_pl_ai* const mind = GM_AiOf(GM_PlayerById(other));
    return mind && mind->danger.watched && mind->danger.watched->IsChecking();
  };
  // One member who is still checking a place holds back everybody in the order.
  if (ai.main_task.flags & AI_MAIN_WAIT_FOR_CHECKS && std::ranges::any_of(order->members, is_checking)) return false;
  const float place = static_cast<float>(std::ranges::find(order->members, id) - order->members.begin() + 1);
  // The order begins with the foremost. Of four members with `percent` at 40 the limit is 60:
  // places 1 and 2 give 25 and 50 and wait, places 3 and 4 give 75 and 100 and may go. At 0 only
  // the last may start, at 100 all of them.
  return 100 - ai.main_task.percent <= place * 100 / static_cast<float>(order->members.size());
}

// ---- the frame ----

void c_GM_AiGroup::DoTick(float dt) {
  DoTick_Perils(dt);
  DoTick_MoveOrders(dt);
  ShareEnemyInfo(dt);
  DoTick_FakeDangers(dt);
  DoTick_Speech(dt);
}

void c_GM_AiGroup::DoTick_MoveOrders(float dt) {
  for (s_GM_AiMoveOrder& order : move_orders) order.timer -= dt;
  // An expired order is made anew by the next CanStartMove, from where the members are by then.
  std::erase_if(move_orders, [](const s_GM_AiMoveOrder& order) { return order.timer <= 0; });
}

void c_GM_AiGroup::ShareEnemyInfo(float dt) {
  if ((share_timer -= dt) > 0) return;
  share_timer = AI_About(1.3f, 0.5f);
  if (props.flags & AI_GROUP_NO_SHARE) return;
  for (const c_GNT_player* const member : members) {
    c_GM_pl_ai* const giver = GM_AiOf(member);
    if (!giver || !(giver->situation.flags & AI_NEW_SIGHTING) || giver->props.flags & AI_PROP_NO_SHARE) continue;
    for (const c_GNT_player* const other : members) {
      c_GM_pl_ai* const taker = GM_AiOf(other);
      if (!taker || taker == giver || taker->props.flags & AI_PROP_NO_RECEIVE) continue;
      // A `shareDist` of 0.1 or less means that distance doesn't matter.
      if (props.shareDist <= 0.1f || taker->player->pos.Dist(giver->player->pos) < props.shareDist)
        taker->situation.TakeGroupSightings(giver->situation);
    }
    // Cleared only after all the takers have had their turn; inside the inner loop it would be too
    // early. A member who was out of range gets nothing later from this sighting alone.
    giver->situation.flags &= ~AI_NEW_SIGHTING;
    for (s_GM_pl_ai_knownenemy& enemy : giver->situation.known) enemy.seen = 0;
  }
}

void c_GM_AiGroup::OnMemberKill(c_GM_player* victim) {
  // Each kill starts the wait again, so the all-clear comes some time after the last one.
  speech_timer = AI_About(3.5f, 0.5f);
  for (const c_GNT_player* const member : members)
    if (c_GM_pl_ai* const ai = GM_AiOf(member)) ai->situation.AddLossReport(victim);
}

// Somebody says so when the last enemy has fallen.
void c_GM_AiGroup::DoTick_Speech(float dt) {
  // At 0 or below the timer is idle, so the code below is reached once per countdown, in the tick
  // in which it runs out. If an enemy is still known then, nothing is said until another kill
  // starts it again.
  if (speech_timer <= 0 || (speech_timer -= dt) > 0 || members.empty()) return;
  if (std::ranges::any_of(members,
                          [](const c_GNT_player* p) { return GM_AiOf(p) && GM_AiOf(p)->situation.known.count; }))
    return;
  // A random start, then once around: with four members and a start at 2 they are asked in the
  // order 2, 3, 0, 1, and the first who is alive and not the local human speaks.
  const size_t first = AI_Pick(static_cast<u32>(members.size()));
  for (size_t i = 0; i < members.size(); i++) {
    c_GM_player* const speaker = members[(first + i) % members.size()]->character;
    if (!IsAlive(speaker) || speaker->IsLocalHuman()) continue;
    GM_GenSpeech.Play(AI_SAY_ALL_CLEAR, speaker);
    return;
  }
}

// ---- saved games: the members join again when they are restored ----

template <class IO>
static void Layout(const IO& io, c_GM_AiGroup& group) {
  // The order of these calls is the format of the saved game, for writing and reading alike, so a
  // change here affects both.
  io(NAMED(group.side, group.index));
  io.Each(NAMED(group.move_orders),
          [&](s_GM_AiMoveOrder& order) { io(NAMED(order.task, order.timer, order.members)); });
  io(NAMED(group.fake_danger_id));
  io.Each(NAMED(group.fake_dangers), [&](std::unique_ptr<s_GM_AiFakeDanger>& d) {
    // When reading, the slot is still empty and needs an object before its fields can be filled.
    if (IO::reading) d = std::make_unique<s_GM_AiFakeDanger>();
    io(NAMED(d->id, d->deactivated, d->reserved, d->name, d->check_left, d->total_time, d->time_out, d->state, d->pos));
    if (IO::reading) d->name = TXT_AsUtf8(d->name);  // older ones have it as the scene's file had
    io.Area(NAMED(d->activation));
    io.Area(NAMED(d->deactivation));
  });
  io(NAMED(group.peril_id));
  io.CountAhead();
  io(NAMED(group.peril_version));
  io.Each(NAMED(group.perils), [&](s_GM_AiPeril& peril) {
    io(NAMED(peril.id));
    if (AI_LayoutPresence(io, "has_point", peril.point)) io(NAMED(*peril.point));
    io(NAMED(peril.radius2));
    if (AI_LayoutPresence(io, "has_area", peril.area)) io.Area(NAMED(*peril.area));
    io(NAMED(peril.time));
  });
  io(NAMED(group.props.flags, group.props.shareDist, group.share_timer, group.area_timer, group.stealth_mode,
           group.speech_timer));
}

// Layout takes a group that can be changed because it also reads; its own assignments are made
// only when reading.
void c_GM_AiGroup::Save(const s_SAV_Writer& out) const { Layout(s_GM_AiWriter{out}, const_cast<c_GM_AiGroup&>(*this)); }

void c_GM_AiGroup::Load(const s_SAV_Reader& in) {
  // The present fake dangers are released before reading replaces the list that owns them.
  FakeDanger_ReleaseAll();
  Layout(s_GM_AiReader{in}, *this);
}

void s_GM_AiSide::Release() {
  for (auto& group : groups) {
    group->FakeDanger_ReleaseAll();
    // Hands the group over instead of destroying it here, which is why the list can be cleared
    // right after.
    GM_Retire(&group);  // somebody's script may ask for this while he thinks about his group
  }
  groups.clear();
}

void s_GM_AiSide::Save(const s_SAV_Writer& out) const {
  out(NAMED(id, hostile_to));
  out.Each(NAMED(groups), [&](const auto& group) { group->Save(out); });
}

void s_GM_AiSide::Load(const s_SAV_Reader& in) {
  // The old groups go first; then each saved one is created empty and reads itself, in the same
  // order in which Save wrote them.
  Release();
  in(NAMED(id));
  in.CountAhead();
  in(NAMED(hostile_to));
  in.Each(NAMED(groups), [&](auto& group) { (group = std::make_unique<c_GM_AiGroup>())->Load(in); });
}
