// Places that a group checks before it moves on, and who checks which.
#include <utility>

#include "base/numbers.h"
#include "base/placement.h"
#include "engine/physics/geometry.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/groups.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/player.h"
#include "game/level/level.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/scene/special_objects.h"

// ---- one of them ----

// Returns where that part of the marker is, or the marker itself when it lacks the part.
static c_Matrix GetPlacement(s_NOD* marker, const std::string& part_name) {
  const s_NOD* part = BES_GetNod(marker, part_name.c_str());
  if (!part) part = marker;
  c_Matrix world;
  return part->pos ? *part->pos->GetWorldMatrixPtr() : *GAM_MAT_Identity(&world);
}

static s_GM_area MakeArea(s_NOD* marker, const std::string& purpose, bool is_box) {
  const c_Matrix world = GetPlacement(marker, purpose + (is_box ? "_box" : "_sphere"));
  const c_Vector3 x = world.Row(0), y = world.Row(1), z = world.Row(2), centre = world.Row(3);
  if (is_box) return {{}, {{centre, AI_Unit(x), AI_Unit(y), AI_Unit(z), x.Length(), y.Length(), z.Length()}}};
  return {{{centre, 0.5f * std::max({x.Length(), y.Length(), z.Length()})}}, {}};
}

// The ground hides the foot of a marker that stands on it: there the chest of who may come is watched.
static c_Vector3 GetWatchedPoint(const c_Vector3& foot) {
  constexpr float ABOVE = 0.05f, BELOW = 0.2f, CHEST = 1.3f;
  const c_Vector3 start = AI_Raised(foot, ABOVE), down{0, 0, -ABOVE - BELOW};
  return COL_GetLineFirstCollision(&start, &down, nullptr, nullptr) ? AI_Raised(foot, CHEST) : foot;
}

void s_GM_AiFakeDanger::Init(s_NOD* nod, float check_time, u32 new_id) {
  enum : u32 { ACTIVATION_BOX = 1, DEACTIVATION_BOX = 4 };
  const s_ED_SpecialObjData* const marker = ED_SpecialObj_GetOwn(nod, ED_SOT_EXPECT_DANGER);
  const u32 shapes = marker ? marker->shape_flags : 0;
  id = new_id;
  name = nod->dev_name;
  check_left = total_time = IsFinite(check_time) ? check_time : 0;
  pos = GetWatchedPoint(GetPlacement(nod, "Icon").Row(3));
  activation = MakeArea(nod, "Activation", shapes & ACTIVATION_BOX);
  deactivation = MakeArea(nod, "Deactivation", shapes & DEACTIVATION_BOX);
}

void s_GM_AiFakeDanger::Activate() {
  state = check_left > 0 ? FAKE_DANGER_CHECKING : FAKE_DANGER_DONE;
  if (IsChecking()) time_out = check_left * 2 + 10;
}

bool s_GM_AiFakeDanger::CountDown(float dt) {
  if ((check_left -= dt) > 0) return false;
  state = FAKE_DANGER_DONE;
  return true;
}

float s_GM_AiFakeDanger::GetProgress() const {
  return IsChecking() ? std::clamp(1 - Ratio(check_left, total_time, 0), 0.0f, 1.0f) : IsDone();
}

// ---- those of a group ----

static void MakeAllForget(const s_GM_AiFakeDanger* gone) {
  GNT_players->ForEachGMPlayer([gone](c_GM_player* character) { character->ForgetObject(gone); });
}

u32 c_GM_AiGroup::FakeDanger_Add(s_NOD* nod, float check_time) {
  fake_dangers.emplace_back(std::make_unique<s_GM_AiFakeDanger>())->Init(nod, check_time, ++fake_danger_id);
  return fake_danger_id;
}

bool c_GM_AiGroup::FakeDanger_Remove(u32 id) {
  const auto found = std::ranges::find_if(fake_dangers, [id](const auto& danger) { return danger->id == id; });
  if (found == fake_dangers.end()) return false;
  MakeAllForget(found->get());
  std::swap(*found, fake_dangers.back());
  fake_dangers.pop_back();
  return true;
}

void c_GM_AiGroup::FakeDanger_ReleaseAll() {
  for (const auto& danger : fake_dangers) MakeAllForget(danger.get());
  fake_dangers.clear();
}

s_GM_AiFakeDanger* c_GM_AiGroup::FindFakeDanger(std::string_view name) const {
  const auto found = std::ranges::find_if(
      fake_dangers, [wanted = NOD_ToName(name)](const auto& danger) { return danger->name == wanted; });
  return found == fake_dangers.end() ? nullptr : found->get();
}

u32 c_GM_AiGroup::GetFakeDangersInSphere(std::span<s_GM_AiFakeDanger*> out, const s_sphere& sphere,
                                         bool only_open) const {
  u32 count = 0;
  for (const auto& danger : fake_dangers)
    if (count < out.size() && !(only_open && danger->IsDone()) && danger->activation.IntersectsSphere(sphere))
      out[count++] = danger.get();
  return count;
}

s_GM_AiFakeDanger* c_GM_AiGroup::FindFakeDangerOnWay(const c_Vector3& from, const c_Vector3& to, c_GM_player* character,
                                                     bool allow_static) const {
  constexpr float DONE_PENALTY = 100000;
  s_GM_AiFakeDanger *near[16], *nearest = nullptr;
  const std::span candidates(near, GetFakeDangersInSphere(near, {(from + to) * 0.5f, from.Dist(to) / 2}, false));
  c_Vector3 way[128];
  u32 count = 0;
  if (candidates.empty() || !GM_AIGA_FindWayPoints(from, to, way, &count, std::size(way), character, allow_static, 0))
    return nullptr;
  float best = FLT_MAX;
  for (u32 i = 1; i < count; i++) {
    const c_Vector3 stretch = way[i] - way[i - 1];
    for (s_GM_AiFakeDanger* const danger : candidates) {
      if (!danger->activation.IntersectsSegment(way[i - 1], stretch)) continue;
      c_Vector3 passing;
      CALC_NearestPointLineSegment(&danger->pos, &way[i - 1], &stretch, &passing);
      const float score = passing.Dist2(danger->pos) + (danger->IsDone() ? DONE_PENALTY : 0);
      if (score < best) {
        best = score;
        nearest = danger;
      }
    }
  }
  return nearest;
}

void c_GM_AiGroup::DoTick_FakeDangers(float dt) {
  const bool looks = (area_timer -= dt) <= 0;
  if (looks) area_timer = AI_About(1.4f, 0.2f);
  for (const auto& danger : fake_dangers) {
    const auto is_there = [&](const c_GNT_player* p) {
      return p->character && danger->deactivation.IsInside(p->character->GetPos());
    };
    if ((looks && std::ranges::any_of(members, is_there)) || (danger->IsChecking() && (danger->time_out -= dt) < 0))
      danger->state = FAKE_DANGER_DONE;
  }
}

// ---- sharing them out ----

namespace {
struct s_Member {
  c_GM_player* character = nullptr;
  c_Vector3 pos;  // where he is going
  s_GM_AiFakeDanger* before = nullptr;
};
struct s_Post {  // a danger and who could watch it, the nearest first
  s_GM_AiFakeDanger* danger = nullptr;
  std::vector<const s_Member*> candidates;
  bool offers = false;

  float Distance2() const { return candidates.front()->pos.Dist2(danger->pos); }
};

s_Post MakePost(s_GM_AiFakeDanger* danger, const std::vector<s_Member>& members) {
  s_Post post{danger, {}};
  for (const s_Member& member : members)
    if (danger->activation.IsInside(member.pos)) post.candidates.push_back(&member);
  std::ranges::stable_sort(post.candidates, {},
                           [danger](const s_Member* member) { return member->pos.Dist2(danger->pos); });
  return post;
}

// Each post gets one member; one who is first at several takes the nearest. False: nobody was left.
bool AssignRound(std::vector<s_Post>* posts) {
  bool any = false;
  for (s_Post& post : *posts) post.offers = true;
  for (auto post = posts->begin(); post != posts->end(); post++) {
    while (post->offers && !post->candidates.empty()) {
      const s_Member* const member = post->candidates.front();
      auto chosen = post;
      for (auto other = post + 1; other != posts->end(); other++)
        if (other->offers && !other->candidates.empty() && other->candidates.front() == member &&
            other->Distance2() < chosen->Distance2())
          chosen = other;
      member->character->fake_danger = chosen->danger;
      chosen->offers = false;
      for (s_Post& each : *posts) std::erase(each.candidates, member);
      any = true;
    }
  }
  return any;
}
}  // namespace

bool c_GM_Level::AIGroup_AssignFakeDangers(c_GM_player* character, const c_Vector3& point) {
  c_GM_AiGroup* const group = character->GetAIGroup();
  return !group || group->AssignFakeDangers(character, point);
}

bool c_GM_AiGroup::AssignFakeDangers(c_GM_player* character, const c_Vector3& point) {
  constexpr size_t MOST_MEMBERS = 128;
  const auto checks = [](const c_GM_player* one) { return one->fake_danger && one->fake_danger->IsChecking(); };
  if (fake_dangers.empty()) return true;
  if (checks(character)) return false;
  if (members.size() > MOST_MEMBERS) return true;

  std::vector<s_Member> all;
  for (const c_GNT_player* const member : members) {
    c_GM_player* const one = member->character;
    if (!one) continue;
    const c_Vector3 pos = one == character                            ? point
                          : one->ai && one->ai->move.IsFollowingWay() ? one->ai->move.way_target
                                                                      : one->pos;
    all.push_back({one, pos, std::exchange(one->fake_danger, nullptr)});
  }
  std::vector<s_Post> posts;
  for (const auto& danger : fake_dangers) {
    danger->deactivated =
        std::ranges::any_of(all, [&](const s_Member& m) { return danger->deactivation.IsInside(m.pos); });
    if (danger->deactivated)
      danger->state = FAKE_DANGER_DONE;
    else
      posts.push_back(MakePost(danger.get(), all));
  }
  while (AssignRound(&posts)) continue;

  s_GM_AiFakeDanger* const own = character->fake_danger;
  if (!own || own->IsDone()) return true;
  if (std::ranges::any_of(all, checks, &s_Member::character)) {
    for (const s_Member& member : all) member.character->fake_danger = member.before;
    return false;
  }
  if (own->total_time <= 0) own->state = FAKE_DANGER_DONE;
  return true;
}
