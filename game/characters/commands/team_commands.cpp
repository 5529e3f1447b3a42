/*
 * Turns the local player's command key into orders for the AI members of his group. DoTick runs
 * the frame: TickKey notes presses, a key held long enough puts the weapon away through FreeHand,
 * and PickTarget looks along the view. Fire or aim then picks the order by the kind of target,
 * while a double tap goes straight to FOLLOW. Both end in _Cmd, which asks the squad and the
 * level's script, checks for a way and has GiveTasks send each member to cover or a free spot.
 * hold_time, gesture_time, overlay_time and stored_weapon carry the state between frames, and
 * RestoreWeapon winds it down.
 */
#include "game/characters/commands/team_commands.h"

#include <algorithm>
#include <functional>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/core/messages.h"
#include "engine/physics/level_faces.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/ai/hideout.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/speech.h"
#include "game/level/level.h"
#include "game/level/level_script.h"
#include "game/level/physics/line_collide.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/weapon.h"

namespace {

constexpr float DOUBLE_TAP = 0.5f;  // seconds between two presses
constexpr float POINTING_REACH = 50;
// A hideout must pass both: the radius is measured in a straight line, the way as one walks. So a
// place close behind a wall drops out when the way round to it is too long.
constexpr float COVER_RADIUS = 7, COVER_WAY = 8;
constexpr size_t COVER_PLACES = 16;
constexpr u32 SPEECH_ANSWER = 150;  // three groups
constexpr u32 HAND_FREE = 7;        // place of a weapon that leaves one hand for a gesture
// Kept in marker_kind. RenderGesture puts marker_kind and target_kind into one variable, so these
// must stay equal to TEAMTARGET_PLACE and TEAMTARGET_ENEMY.
constexpr u32 MARK_MOVE = 1, MARK_ATTACK = 2;

// Indexed by the command's type, so the rows must keep the order of e_GM_teamcmd. A null gesture
// leaves the hands alone, and needs_way makes _Cmd give up when no member can get there.
constexpr struct {
  const char* gesture;
  u32 speech;
  bool needs_way;
} COMMANDS[] = {
    {nullptr, 146, false},
    {"g\\anims\\fpvspec\\cmd_follow.stg", 144, false},
    {"g\\anims\\fpvspec\\cmd_move.stg", 140, true},
    {"g\\anims\\fpvspec\\cmd_sprint.stg", 145, true},
    {"g\\anims\\fpvspec\\cmd_coverfire.stg", 137, false},
    {"g\\anims\\fpvspec\\cmd_charge.stg", 140, true},
};

c_Vector3 GetBodyPos(const c_GM_player& player) {
  c_Vector3 at;
  player.GetBodyPos(&at);
  return at;
}

// A seat is too high above the ground for any way to begin there.
c_Vector3 GetStartOfWalk(const c_GM_player& member) {
  c_Vector3 at = GetBodyPos(member);
  if (const s_GM_veh_seat* const seat = member.link.GetSeat()) seat->GetExitNodePos(&at);
  return at;
}

// Needs a member with an AI. It is also true for mode NONE, so it means something only for lists
// from GetSquad, which leaves those out.
bool HasJoined(const c_GM_player* member) { return member->ai->team_cmd.mode != AI_TEAM_ASKS; }

// Walkable ground below the line, from its end back towards the eye.
bool FindWalkingPlace(const c_Vector3& eye, const c_Vector3& hit, c_Vector3* out) {
  if (!AIGA_StaticArray) return false;
  c_Vector3 back = eye - hit;
  // Goes back 2 m at most in steps of 0.45, so up to five probes: 0, 0.45, 0.9, 1.35 and 1.8. When
  // the look ends on a wall or a ledge, one of the later probes can still find the floor before
  // it.
  const float length = std::min(back.Length(), 2.0f);
  back.Normalize();
  for (float t = 0; t < length; t += 0.45f) {
    // Each probe reaches from 1 m above the line to 2.5 m below it.
    const c_Vector3 top = hit + back * t + c_Vector3{0, 0, 1};
    if (AIGA_StaticArray->IntersectSegment(top, top - c_Vector3{0, 0, 3.5f}, out)) return true;
  }
  return false;
}

// Far away a look passes an enemy by a hair: up to `reach`, the one whom it passes most closely is meant.
c_GM_player* FindEnemyBeside(const c_GM_player& player, const c_Vector3& eye, const c_Vector3& way, float reach,
                             c_Vector3* chest) {
  constexpr float NEAR2 = 3 * 3, ASIDE = 0.02f;  // metres; the sine of the angle
  c_GM_player* near[32];
  const u32 filter = GNT_FilterSide(player.GetSide()) | GNT_F_ENEMIES | GNT_F_IN_PLAY;
  const u32 count = GNT_players->GetPlayersNearLine(near, std::size(near), filter, &eye, &way, NEAR2);
  c_GM_player* nearest = nullptr;
  float least = ASIDE;
  for (c_GM_player* const enemy : std::span(near, count)) {
    c_Vector3 at;
    enemy->GetSightPos(&at);
    const c_Vector3 to = at - eye;
    // The cross product divided by both lengths is the sine of the angle between look and enemy.
    // The limit of 0.02 allows about 20 cm aside at 10 m and 1 m at 50 m.
    const float aside = Ratio(to.Cross(way).Length(), to.Length() * way.Length(), 1);
    // The sine is just as small for somebody straight behind, hence the test of the dot product.
    // The line of sight comes last, so it is traced only for those who beat the best so far.
    // `chest` is written only for an accepted enemy; otherwise the caller's point stays.
    if (aside >= least || to.Dot(way) <= 0 || to.Length() > reach || !COM_COL_IsAnyVisible(&eye, &at, 1)) continue;
    nearest = enemy;
    least = aside;
    *chest = at;
  }
  return nearest;
}

// Nearest first: those that are free or held by the squad, and only a few steps from the centre.
std::vector<c_GM_Hideout*> FindCover(const c_Vector3& centre, std::vector<c_GM_player*> squad) {
  // The list is a copy, so the caller keeps his undecided members. Here they are dropped, and a
  // hideout that one of them occupies counts as taken by a stranger.
  std::erase_if(squad, std::not_fn(HasJoined));
  c_GM_Hideout* near[64];
  u32 count = std::size(near);
  GM_entities.GetHideouts({centre, COVER_RADIUS}, near, &count, nullptr, nullptr, 1.5f);
  // Only the first 16 members count as holders of a hideout, as many as there can be places in the
  // result.
  const auto squad_end = squad.begin() + static_cast<ptrdiff_t>(std::min(squad.size(), COVER_PLACES));
  std::vector<c_GM_Hideout*> places;
  for (c_GM_Hideout* hideout : std::span(near, count)) {
    if (hideout->occupant && std::find(squad.begin(), squad_end, hideout->occupant) == squad_end) continue;
    c_Vector3 at;
    hideout->GetNearestPos(centre, &at);
    if (!GM_AIGA_GetWayLength(centre, at, COVER_WAY, nullptr, nullptr, true)) continue;
    hideout->sort_dist2 = at.Dist2(centre);
    // Keeps the list sorted while it grows: the new place goes before the first one that is as far
    // or farther. Once there are more than COVER_PLACES, the farthest falls off the end.
    const auto no_nearer = [&](const c_GM_Hideout* kept) { return kept->sort_dist2 >= hideout->sort_dist2; };
    places.insert(std::find_if(places.begin(), places.end(), no_nearer), hideout);
    if (places.size() > COVER_PLACES) places.pop_back();
  }
  return places;
}

c_GM_Hideout* TakeCover(std::vector<c_GM_Hideout*>* places, const c_GM_player* member) {
  // Takes the nearest place that is empty or already the member's own, and removes it so that
  // nobody else is sent there. If B holds the nearest place and A is served first, A gets the next
  // free one and B's stays in the list for him.
  const auto found = std::find_if(places->begin(), places->end(),
                                  [&](const c_GM_Hideout* h) { return !h->occupant || h->occupant == member; });
  if (found == places->end()) return nullptr;
  c_GM_Hideout* const place = *found;
  places->erase(found);
  return place;
}

// Where the next one stands who finds no cover: at the spot, or a step beside those who were sent there before him.
c_Vector3 FindRoom(const c_Vector3& spot, const std::vector<c_Vector3>& taken) {
  // Ring 1 has 6 places at 1.8 m, ring 2 has 12 at 3.6 m and ring 3 has 18 at 5.4 m. That leaves
  // nearly 1.9 m between neighbours on a ring, above the 1.44 m that NEAR demands.
  constexpr float APART = 1.8f, NEAR = 0.8f * APART;
  constexpr int RINGS = 3, PLACES = 6;  // in the first ring
  // The first one gets the spot itself.
  if (taken.empty() || !AIGA_StaticArray) return spot;
  for (int ring = 1; ring <= RINGS; ring++)
    for (int i = 0; i < ring * PLACES; i++) {
      const float angle = TWO_PI * static_cast<float>(i) / static_cast<float>(ring * PLACES);
      const c_Vector3 top = spot + c_Vector3{std::sin(angle), std::cos(angle), 0} * (APART * static_cast<float>(ring)) +
                            c_Vector3{0, 0, 1};
      c_Vector3 at;
      // The floor has to lie within 1 m above or below the spot's height.
      if (!AIGA_StaticArray->IntersectSegment(top, top - c_Vector3{0, 0, 2}, &at)) continue;
      if (std::ranges::any_of(taken, [&](const c_Vector3& other) { return other.Dist(at) < NEAR; })) continue;
      // A way more than twice as long as the straight line leads round some obstacle, so that
      // place isn't beside the others. If all 36 places fail, the member shares the spot.
      if (GM_AIGA_GetWayLength(spot, at, 2 * spot.Dist(at), nullptr, nullptr, true)) return at;
    }
  return spot;
}

void Announce(c_GM_player_pc_teamcmd* orders, u32 type) {
  c_GM_player* const player = orders->owner;
  // The order isn't spoken over a line that the player is still saying, but it is given all the
  // same.
  if (GM_Speech.GetTalkTime(player) <= 0) GM_GenSpeech.Play(COMMANDS[type].speech, player, nullptr, true);
  const c_weap* const weapon = player->GetCurWeapon();
  if (!COMMANDS[type].gesture || (weapon && weapon->IsBusy())) return;
  // While this time runs, RestoreWeapon leaves the hands alone and TickKey takes no double tap.
  orders->gesture_time = GM_fpv.PlayUserStream(player, COMMANDS[type].gesture);
  if (type == TEAMCMD_FOLLOW && weapon && weapon->type->fpv_equipment[HAND_FREE])
    GM_fpv.SetAttachOverride(HAND_FREE, orders->gesture_time + 0.2f);
}

void GiveTasks(c_GM_player_pc_teamcmd* orders, u32 type, const c_Vector3& place, c_GM_player* target,
               const std::vector<c_GM_player*>& squad) {
  const bool follows = type <= TEAMCMD_FOLLOW;
  std::vector<c_GM_Hideout*> cover;
  if (!follows) cover = FindCover(type < TEAMCMD_COVER_FIRE ? place : orders->hit_point, squad);
  // All members get the same number for one command, and the next command has another.
  orders->serial++;
  std::vector<c_Vector3> taken;
  for (c_GM_player* member : squad) {
    c_Vector3 to = place;
    // For HOLD and FOLLOW the list is empty, so this gives null and no place is reserved.
    c_GM_Hideout* const hideout = TakeCover(&cover, member);
    if (hideout)
      hideout->GetRndPos(&to);
    else if (type == TEAMCMD_MOVE || type == TEAMCMD_SPRINT)
      to = FindRoom(place, taken);
    taken.push_back(to);
    member->ai->team_cmd.SetTask(type, follows ? nullptr : &to, target, orders->serial, hideout);
    // The random delay and the choice among the groups 150 to 152 keep the members from answering
    // in chorus.
    member->speech.delay = 0.6f + 0.4f * GAM_FRand();
    member->speech.delayed_group = SPEECH_ANSWER + u32(crt_rand() % 3);
  }
}

void TickKey(c_GM_player_pc_teamcmd* orders, float dt, const s_GM_pl_input& input) {
  if (!input.team_cmd_pressed) {
    // Without a new press only the squad display runs down; it fades once, in the frame in which
    // the time reaches 0.
    if (!(orders->overlay_time > 0)) return;
    orders->overlay_time = std::max(orders->overlay_time - dt, 0.0f);
    if (orders->overlay_time == 0) GM_hud.squad.SetFade(false, 0.2f);
    return;
  }
  if (orders->overlay_time > 0) GM_hud.squad.SetFade(false, 1);
  // Has to come before _Cmd, which starts this time anew for the order it gives.
  orders->overlay_time = 0;
  // since_press still holds the time since the previous press here, so it must be tested before it
  // is started again below.
  if (orders->gesture_time <= 0 && orders->since_press > 0.01f && orders->since_press < DOUBLE_TAP)
    orders->_Cmd(TEAMCMD_FOLLOW, nullptr, orders->owner);
  if (input.cmd_aim) orders->cmd_aim_guard = true;
  orders->since_press = dt;
  // Any value above 0 starts the count in DoTick. It is set after _Cmd because that ends in
  // RestoreWeapon, which clears it; so the second tap can go on into pointing.
  orders->hold_time = 0.001f;
}

void FreeHand(c_GM_player_pc_teamcmd* orders) {
  // Called in every frame of pointing; the stored id keeps the weapon from being put away twice.
  if (orders->stored_weapon) return;
  if (const c_weap* const weapon = orders->owner->inventory.GetChosen()) {
    orders->stored_weapon = weapon->type->id;
    orders->owner->inventory.HolsterWeapon(false, false);
  }
  GM_hud.squad.SetFade(true, 0.2f);
}

}  // namespace

void c_GM_player_pc_teamcmd::Reset(c_GM_player* player) {
  *this = {};
  // The line above clears the owner too, so he is set afterwards. It also puts since_press back to
  // 10, so the first press can't pass for a double tap.
  owner = player;
}

// Goes through the members by index and reads the size each time, as Join may shorten the list
// meanwhile. Without `confirm` the undecided are counted too; with it, those who still haven't
// joined after being asked are left out. A null `out` only counts.
u32 c_GM_player_pc_teamcmd::GetSquad(bool confirm, std::vector<c_GM_player*>* out) {
  const c_GM_AiGroup* const group = owner->GetAIGroup();
  if (!group) return 0;
  // All scripts answer before anybody is listed: they may take members away.
  for (size_t i = 0; confirm && i < group->members.size(); i++) c_GM_pl_ai_teamcmd::Join(group->members[i]);
  u32 count = 0;
  for (const c_GNT_player* const member : group->members) {
    const c_GM_pl_ai* const ai = GM_AiOf(member);
    if (!ai || ai->team_cmd.mode == AI_TEAM_NONE || (confirm && ai->team_cmd.mode == AI_TEAM_ASKS)) continue;
    if (out) out->push_back(member->character);
    count++;
  }
  return count;
}

void c_GM_player_pc_teamcmd::PickTarget() {
  target_kind = TEAMTARGET_NONE;
  c_Vector3 eye, way;
  owner->GetWorldViewPos(&eye);
  owner->GetViewDir(&way);
  // The direction becomes the whole segment of 50 m, so a hit's factor is a share of it: 0.3 means
  // 15 m.
  way *= POINTING_REACH;
  s_COM_COL_info_col hits[16];
  s_GAM_COL_LineCollide line;
  line.flags = COLF_GEOMETRY | COLF_PLAYERS | COLF_PHYSICS | COLF_PHYSICS_SYNC;
  line.start = &eye;
  line.segment = &way;
  line.ignore = owner;
  line.capacity = std::size(hits);
  line.results = hits;
  GAM_COL_GetLineCollide(&line);
  s_COM_COL_info_col* const end = hits + line.count;
  // Friends in the line of sight are passed over, so the player can point past his own men.
  const s_COM_COL_info_col* const hit = std::find_if(hits, end, [&](const s_COM_COL_info_col& h) {
    return h.kind != GAM_COL_HIT_PLAYER || owner->IsEnemy(static_cast<c_GM_player*>(h.player));
  });
  c_GM_player* enemy = nullptr;
  float reach = POINTING_REACH;
  if (hit != end) {
    hit_point = eye + way * hit->factor;
    // One metre more than the surface, so an enemy right at it still counts, but none far behind
    // it.
    reach = hit_point.Dist(eye) + 1;
    if (hit->kind == GAM_COL_HIT_PLAYER) enemy = static_cast<c_GM_player*>(hit->player);
  }
  if (!enemy) enemy = FindEnemyBeside(*owner, eye, way, reach, &hit_point);
  if (enemy) {
    target_kind = TEAMTARGET_ENEMY;
    target_char = enemy;
    return;
  }
  if (hit == end) return;
  // Kept when no floor is found: DoTick sends a move order for an unreachable target too and
  // leaves the search for a way to _Cmd. A place less than 0.8 m from the player himself is also
  // marked unreachable.
  move_point = hit_point;
  const bool walkable =
      FindWalkingPlace(eye, hit_point, &move_point) && move_point.Dist2(GetBodyPos(*owner)) >= 0.8f * 0.8f;
  target_kind = walkable ? TEAMTARGET_PLACE : TEAMTARGET_UNREACHABLE;
}

void c_GM_player_pc_teamcmd::_Cmd(u32 type, const c_Vector3* pos, c_GM_player* target) {
  if (type > TEAMCMD_CHARGE) return;
  const bool attacks = type >= TEAMCMD_COVER_FIRE;
  // An attack needs a target that isn't null. Without a position the place is the player's own, as
  // for FOLLOW after a double tap.
  c_Vector3 place = attacks ? GetBodyPos(*target) : pos ? *pos : GetBodyPos(*owner);
  if (attacks) target_char = target;  // forgotten there when a script takes it away
  if (!GetSquad(true, nullptr)) return;
  overlay_time = 1;
  GM_hud.squad.SetFade(true, 0.1f);
  owner->pl_flags |= PL_FIRE_LATCH | PL_AIM_LATCH;
  if (!GM_level_script.AskTeamCommand(type, place)) return;
  std::vector<c_GM_player*> squad;
  GetSquad(false, &squad);  // as the level's script has left it
  // The second list contains undecided members as well, so at least one who has joined is
  // required. An attack also ends here when the script has removed its target.
  if ((attacks && !target_char) || std::ranges::none_of(squad, HasJoined)) return;
  // One who swims, and can go nowhere, doesn't keep the others from it.
  const auto can_go = [&place](c_GM_player* member) {
    return HasJoined(member) && GM_AIGA_FindNearestReachable(GetStartOfWalk(*member), place, member, &place);
  };
  // can_go writes the reachable place back into `place`, and none_of stops at the first member who
  // succeeds. The squad is then sent to the place found for him.
  if (COMMANDS[type].needs_way && std::ranges::none_of(squad, can_go))
    return COM_message("c_GM_player_pc_teamcmd::_Cmd()\nCannot find way");
  Announce(this, type);
  GiveTasks(this, type, place, target, squad);
  if (type > TEAMCMD_FOLLOW) {
    marker_kind = attacks ? MARK_ATTACK : MARK_MOVE;
    // The mark of a move shows the corrected place, that of an attack stays at hit_point.
    if (!attacks) move_point = place;
    marker_time = 0;
  }
  RestoreWeapon();
}

void c_GM_player_pc_teamcmd::RestoreWeapon() {
  // Comes before the wait for the gesture: pointing ends at once, even if the weapon returns only
  // later. DoTick calls this in each frame with the key up, so the rest is made up for then.
  hold_time = 0;
  if (gesture_time > 0) return;
  s_GM_pl_weapsel place;
  if (stored_weapon && owner->inventory.FindWeaponSlot(stored_weapon, &place.slot, &place.index))
    owner->inventory.ChangeWeapon(&place, false, false, 0);
  else if (stored_weapon)
    owner->inventory.FillEmptyHands();  // that one has been taken away
  stored_weapon = 0;
  // While an order's display still runs, TickKey fades it instead.
  if (overlay_time == 0) GM_hud.squad.SetFade(false, 0.2f);
}

void c_GM_player_pc_teamcmd::DoTick(float dt, const s_GM_pl_input& input) {
  TickKey(this, dt, input);
  gesture_time -= dt;
  if (!input.team_cmd_held) {
    RestoreWeapon();
  } else if (hold_time > 0) {
    // With nobody left to command, the count is cleared and stays at 0 until the next press.
    if (!GetSquad(false, nullptr)) {
      hold_time = since_press = 0;
      target_kind = TEAMTARGET_NONE;
      return;
    }
    hold_time += dt;
  }
  since_press += dt;
  // Cleared in each frame, so that fire and aim give orders only while the player really points.
  target_kind = TEAMTARGET_NONE;
  if (IsHoldingCommand()) {
    FreeHand(this);
    PickTarget();
  }
  if (!input.cmd_aim) cmd_aim_guard = false;
  // Aim counts for as long as it is held, not just when pressed. It still gives one order, since
  // _Cmd clears hold_time on success and the next frame has no target. If fire is pressed too,
  // fire decides.
  const bool hurries = input.cmd_aim && !cmd_aim_guard;
  if (input.fire_pressed || hurries) {
    if (target_kind == TEAMTARGET_PLACE || target_kind == TEAMTARGET_UNREACHABLE)
      _Cmd(input.fire_pressed ? TEAMCMD_MOVE : TEAMCMD_SPRINT, &move_point, nullptr);
    else if (target_kind == TEAMTARGET_ENEMY)
      _Cmd(input.fire_pressed ? TEAMCMD_COVER_FIRE : TEAMCMD_CHARGE, nullptr, target_char);
  }
  AdvanceGesture(dt);
}
