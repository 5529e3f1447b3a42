// The server's part of replication: takes the states of owners in and passes them on.
#include "game/net/core/replication.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "engine/scene/barriers.h"
#include "engine/scene/ladders.h"
#include "game/characters/barrier_types.h"
#include "game/characters/player.h"
#include "game/core/view.h"
#include "game/level/ladders.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/trust/passage.h"
#include "game/players/messages.h"
#include "game/players/who_plays.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/vehicles/vehicle.h"

constexpr float SEND_INTERVAL = 0.09f;  // at full weight
constexpr float JUMP = 0.35f;           // seconds that the owner's time may move on between two states
constexpr float REST = 0.5f;            // seconds after which somebody who tells nothing new stands still

static c_GM_player* FindCharacter(const s_GNT_SrvPlayer* player) { return GNT_players->FindGMPlayer(player->id); }

// ---- states from the owner ----

static void SendCorrection(const s_GNT_SrvClient* owner, u32 player, const c_Vector3& position) {
  GNT_main.server->Send(s_GNT_To::Client(owner->id), SRV_PLIMPROVEPOS, s_MSG_Position{player, position});
}

// Works on a copy, because IsInReach and Move put parts of it right, and stores it only once
// nothing has refused it. A state without news is stored too, but then no observer is marked.
bool s_GNT_Replication::Apply(const s_GNT_PlayerSnapshot& received, s_GNT_SrvClient* owner) {
  s_GNT_PlayerSnapshot now = received;
  c_GM_player* const character = FindCharacter(player);
  if (!character || character->GetPhase() == e_GM_pl_phase::dead) return false;
  // Tested before the witness hears of the state, so that one which came too late leaves no trace
  // there.
  if (GNT_IsOvertaken(now.time, state.time) || life.IsOfOldLife(now.time)) return false;
  if (!now.IsPossible(character)) return false;  // the owner doesn't know yet that he sits there no more
  player->witness.OnHeard();
  // The states of a local owner skip the witness and also the limits that IsInReach sets. HasHeard
  // stands first: if it refuses, IsInReach does not run.
  if (!owner->local && !(player->witness.HasHeard(now) && IsInReach(&now, *character))) {
    if (player->witness.MayBeSetBack()) SendCorrection(owner, player->id, player->witness.GetPlace());
    return false;
  }
  if (character->IsRemote() && !Move(&now, character, owner)) return false;
  // Both are worked out before state and news_time are overwritten. With the last news at 10.0, a
  // state of 10.5 jumps, since 0.5 is more than 0.35.
  const bool is_news = state.IsNews(now), jumps = std::abs(now.time - news_time) > JUMP;
  state = now;
  c_Vector3 eye, view;
  if (GetViewPoint(&eye, &view)) player->witness.OnView(view);
  if (!is_news) return true;
  news_time = now.time;
  quiet = 0;
  for (s_GNT_Observer& o : observers) {
    o.changed = true;
    if (jumps) o.time_jump = now.time;
  }
  return true;
}

// Who lies may go on lying there.
void s_GNT_Replication::SendThere(const c_Vector3& position) {
  SetPosition(position);
  if (state.mode != PL_MODE_PRONE) state.mode = PL_MODE_FOOT;
  for (s_GNT_Observer& o : observers) {
    o.changed = true;
    // A jump above 0 makes SendToObservers send even when the observer lacks no part of the state.
    o.time_jump = state.time;
  }
}

// Without a gun the angles stay as they are. A gun whose yaw wraps is limited in pitch alone.
static void KeepWithinLimits(s_GNT_Angles* angles, const c_GM_mwp* gun) {
  if (!gun) return;
  if (!(gun->flags & MWP_YAW_WRAPS)) angles->yaw = std::max(gun->yaw_min, std::min(angles->yaw, gun->yaw_max));
  angles->pitch = std::max(gun->pitch_min, std::min(angles->pitch, gun->pitch_max));
}

// What he tells of can be over while only the end of it got lost on the way: then he is on foot again.
bool s_GNT_Replication::IsInReach(s_GNT_PlayerSnapshot* now, const c_GM_player& character) {
  now->lean = std::clamp(now->lean, -1.0f, 1.0f);
  if (now->mode == PL_MODE_SEAT) {
    if (const s_GM_veh_seat* const seat = character.link.GetSeat()) KeepWithinLimits(&now->seat, seat->gun);
    // Who sits is where the server has him, whatever the owner said, so the test of his movement
    // is not needed.
    now->position = character.pos;
    return true;
  }
  const bool climbs = now->mode == PL_MODE_LADDER || now->mode == PL_MODE_BARRIER;
  // The mode is changed first and the movement judged afterwards, so a climb that doesn't exist
  // has to pass as a walk.
  if (climbs && !c_GNT_Passage(*now).Exists()) now->mode = PL_MODE_FOOT;
  if (now->mode == PL_MODE_GUN && character.link.type != PL_LINK_GUN) now->mode = PL_MODE_FOOT;
  if (now->mode == PL_MODE_SPECIAL) now->mode = PL_MODE_FOOT;  // nobody orders a player's own character about
  // The link is a gun by now: two lines above, the mode would have been turned into PL_MODE_FOOT
  // otherwise.
  if (now->mode == PL_MODE_GUN) KeepWithinLimits(&now->gun, character.link.gun);
  if (player->witness.CanMove(state, *now, character)) return true;
  if (!player->witness.WasCutOff()) GNT_DropMessage();
  return false;
}

// The server's character keeps to what its owner tells, unless something is in the way.
bool s_GNT_Replication::Move(s_GNT_PlayerSnapshot* now, c_GM_player* character, s_GNT_SrvClient* owner) {
  constexpr float ROOM = 0.7f;  // metres: what stands in his way here may stand a little aside there
  if (now->mode == PL_MODE_BARRIER) {
    // A crossing is told in many states. Only the first one, or one with another target, is tested
    // for room; the rest just pass.
    const bool begins = state.mode != PL_MODE_BARRIER || state.barrier.target.Dist2(now->barrier.target) > 0;
    if (begins && !CrossBarrier(*now, character, owner)) return false;
    // The next walk is measured from followed, so it has to begin at the far side of the barrier.
    followed = now->barrier.end;
    return true;
  }
  if (now->mode == PL_MODE_SEAT) return true;
  if (character->GetPhase() == e_GM_pl_phase::coma) {  // thrown there, over others
    followed = now->position;
    return true;
  }
  if (now->mode == PL_MODE_FOOT && !character->ladder.ladder) {
    // The body walks from where it got to last time, not from the last state, and followed
    // receives the place that it reaches now.
    character->CanMoveTo(followed, now->position, 0.1f, &followed);
    // A body that stops 0.5 metres short is let be: the state keeps the owner's place. At 0.8
    // metres the owner is corrected, and the state, which is still accepted, takes the body's
    // place.
    if (followed.Dist2(now->position) > ROOM * ROOM) {
      SendCorrection(owner, player->id, followed);
      now->position = followed;
    }
    character->phys_body.Update(&now->position, now->stance);
    return true;
  }
  // On a ladder, at a gun or lying down no path is walked here; the place has already passed
  // IsInReach or comes from a local owner.
  if (now->mode == PL_MODE_PRONE) character->phys_body.Update(&now->position, PL_PRONE, now);
  followed = now->position;
  return true;
}

bool s_GNT_Replication::CrossBarrier(const s_GNT_PlayerSnapshot& now, c_GM_player* character, s_GNT_SrvClient* owner) {
  const s_sphere reach{now.position, 2};
  const c_BARANIM* const barrier = COM_BARANIM_Get(&reach, now.barrier.barrier);
  if (!GNT_Named(barrier)) return false;
  const s_GM_BarAnimType& type = GM_BarAnimTypes.Get(barrier->point[now.barrier.point].type);
  // The number comes from the client, so it is compared with the list before it is used as an
  // index.
  if (now.barrier.variant >= type.variants.size()) {
    GNT_DropMessage();
    return false;
  }
  const u32 stance = type.variants[now.barrier.variant].end_stance;
  // The shape is tried at the end of the crossing, in the stance that the crossing ends in. If
  // something is in the way, the owner is sent back to the last accepted place.
  character->collision.MoveColBody(now.barrier.end, stance);
  if (character->collision.shape &&
      COM_COL_SphDO_CollideStatic(character->collision.shape, COL_MASK_STATIC | COL_MASK_BODIES)) {
    character->collision.UpdateColObject();
    SendCorrection(owner, player->id, state.position);
    return false;
  }
  character->phys_body.Update(&now.barrier.end, stance);
  return true;
}

void s_GNT_SrvPlayer::ApplyStatus(const s_GNT_PlayerSnapshot& now, s_GNT_SrvClient* owner) {
  if (!replication) return;  // the state was on its way when the player left the game
  replication->Apply(now, owner);
  replication->SampleMovement(0.1f);
}

// ---- states to everybody else ----

void s_GNT_Replication::AddObserver(u32 client) {
  // Removing first keeps one entry for each client. The new one has been told nothing and its
  // timer is 0, so it gets its state at the next turn of SendToObservers.
  RemoveObserver(client);
  observers.push_back({});
  observers.back().client = client;
  observers.back().changed = true;
}

void s_GNT_Replication::RemoveObserver(u32 client) {
  std::erase_if(observers, [&](const s_GNT_Observer& o) { return o.client == client; });
}

s_GNT_BitStream s_GNT_Replication::Pack(u32 mask, float time_jump) const {
  // The mask is set in a copy; the state that is held stays as it is.
  s_MSG_Status status{player->id, state, time_jump};
  status.state.mask = mask;
  return GNT_Pack(SRV_PLSTATUS, status);
}

void s_GNT_Line::Tick(u32 lost_packets, float dt) {
  constexpr float MEMORY = 30;  // seconds
  constexpr float MOST = 32;  // who move close to him and are told of at the full rate: more than that fill a home line
  // The total is compared with that of the last frame. A new loss starts the 30 seconds afresh;
  // otherwise they run down to 0.
  wary = std::exchange(lost, lost_packets) == lost_packets ? std::max(wary - dt, 0.f) : MEMORY;
  // The crowd was gathered by Share since the last tick and begins again at 0. A crowd of 64 gives
  // each a share of 32 / 64 = 0.5, while one of 10 leaves it at 1.
  share = MOST / std::max(std::exchange(crowd, 0), MOST);
}

void s_GNT_Replication::SendToObservers(float dt) {
  life.Tick(dt);
  quiet += dt;
  // While he rides, the vehicle moves him on the server, so his place is taken from there in each
  // frame.
  if (const c_GM_player* const rider = state.mode == PL_MODE_SEAT ? FindCharacter(player) : nullptr)
    state.position = rider->pos;
  c_Vector3 place, direction;
  const bool placed = GetViewPoint(&place, &direction);
  s_GNT_BitStream message;
  std::pair<u32, float> packed{};  // changes and jump in it: most observers lack the same
  for (s_GNT_Observer& o : observers) {
    s_GNT_SrvClient* const client = GNT_main.server->FindClient(o.client);
    if (!client) continue;
    const float weight = placed ? client->GetWeight(place) : 1;
    // Only those who moved lately are counted in the crowd and share the line. Who stands still
    // gets the full turn of his weight.
    o.timer -= dt * (quiet < REST ? client->line.Share(weight) : weight);
    // News goes out once the timer is below 0. Without news, what is not yet settled is repeated
    // one interval later: at full weight that is 0.18 seconds after the last sending instead of
    // 0.09.
    if (o.changed ? o.timer >= 0 : o.timer >= -SEND_INTERVAL || o.told.IsSettled()) continue;  // news go first
    o.changed = false;
    o.timer = SEND_INTERVAL;
    if (!o.told.Update(state, client->line.LosesMessages()) && !(o.time_jump > 0)) continue;
    // The jump is cleared as it goes into the message, so each observer is told of it once.
    const std::pair lacks{o.told.sent.mask, std::exchange(o.time_jump, 0)};
    // The message is packed again only if this observer lacks something else than the one before
    // him.
    if (std::exchange(packed, lacks) != lacks) message = Pack(lacks.first, lacks.second);
    GNT_main.server->Send(s_GNT_To::Client(o.client), message, GNT_DELIVERY_UNRELIABLE);
  }
}

// Sends at once and in order, where SendToObservers sends unreliably, and marks the observer as
// served, so that the next tick doesn't repeat it as news.
void s_GNT_Replication::SendComplete(u32 client) {
  for (s_GNT_Observer& o : observers) {
    if (o.client != client) continue;
    o.changed = false;
    o.timer = SEND_INTERVAL;
    o.told.UpdateAll(state);
    GNT_main.server->Send(s_GNT_To::Client(client), Pack(o.told.sent.mask, std::exchange(o.time_jump, 0)),
                          GNT_DELIVERY_ORDERED);
  }
}

void c_GNT_srvmain::SendFullStates(u32 client) {
  ForEachPlayer([&](s_GNT_SrvClient*, s_GNT_SrvPlayer* player) {
    if (player->replication) player->replication->SendComplete(client);
  });
}

void c_GNT_srvmain::AddObserver(s_GNT_SrvClient* client) {
  ForEachPlayer([&](s_GNT_SrvClient* owner_of_it, s_GNT_SrvPlayer* player) {
    // A client is no observer of its own players: their states come from it.
    if (player->replication && owner_of_it != client) player->replication->AddObserver(client->id);
  });
}

void c_GNT_srvmain::Msg_PlStatus(u32 client, const s_MSG_OwnStatus& m) {
  s_GNT_SrvClient* const sender = FindClient(client);
  // The player is looked for among those of the sender, so a client can't tell states for somebody
  // else's.
  if (s_GNT_SrvPlayer* const player = GNT_Named(sender->FindPlayer(m.player))) player->ApplyStatus(m.state, sender);
}

// ---- who sees what ----

static c_Vector3 Direction(float pitch, float heading) {
  // Heading 0 looks along +y and a quarter turn along +x; a positive pitch looks down.
  return {std::sin(heading) * std::cos(pitch), std::cos(heading) * std::cos(pitch), -std::sin(pitch)};
}

bool s_GNT_Replication::GetViewPoint(c_Vector3* position, c_Vector3* direction) const {
  // A stance above 2 counts as 2, which keeps the index inside these three.
  constexpr float EYES[] = {1.6f, 0.7f, 0.2f};  // by stance
  const c_Vector3 up(0, 0, 1);
  switch (state.mode) {
    case PL_MODE_GUN:
      *position = state.position + up * 0.8f;
      *direction = Direction(state.gun.pitch, state.gun.yaw);
      return true;
    case PL_MODE_SEAT: {
      const c_GM_player* const character = FindCharacter(player);
      const s_GM_veh_seat* const seat = character ? character->link.GetSeat() : nullptr;
      // Without a seat nothing is written to the results, and callers have to go by the false.
      if (!seat) return false;
      c_Vector3 angles;
      seat->GetEyePos(position, &angles);
      *direction = Direction(angles.x, angles.z);
      return true;
    }
    // The eye moves along the ladder's own axis, which may lean: on rung 3 it is 3 * 1.2 + 2.5 =
    // 6.1 from the bottom.
    case PL_MODE_LADDER: {
      const c_BES_Ladder* const l = GNT_ladders.Find(state.ladder.ladder);
      if (!l) return false;
      c_Vector3 axis = l->step;
      axis.Normalize();
      *position = l->bottom + axis * (static_cast<float>(state.ladder.rung) * 1.2f + 2.5f);
      *direction = Direction(state.ladder.pitch, l->heading + state.ladder.yaw + PI);
      return true;
    }
    case PL_MODE_PRONE:
      *position = state.position + up * 0.2f;
      *direction = Direction(state.pitch, state.yaw + state.prone_yaw);
      return true;
  }
  *position = state.position + up * EYES[std::min(state.stance, 2u)];
  *direction = Direction(state.pitch, state.yaw);
  return true;
}

float GNT_ObserverWeight(float distance, float ahead) {
  if (distance < 10) return 1;
  if (distance < 30) return ((30 - distance) * 0.05f * 0.8f + 0.2f) * (ahead + 1) / 2;
  if (distance < 100) {
    const float t = ((distance - 30) / 70 + 1) * 0.1f;
    return t * (ahead < 0.2f ? 0.2f : ahead);
  }
  return ahead < 0.2f ? 0.02f : ahead * 0.1f;
}

float s_GNT_SrvClient::GetWeight(const c_Vector3& place) const {
  if (local) return 1;
  if (!view.known) return 0.2f;
  c_Vector3 way = place - view.position;
  const float distance = way.Length();
  // The cosine from -1 to 1 becomes 0 to 1: what is exactly to the side gets 0.5. This holds only
  // for a direction of length 1, which Msg_CurCamera sees to for a free camera.
  return GNT_ObserverWeight(distance, (1 + Ratio(way.Dot(view.direction), distance, 1)) / 2);
}

// Called once a frame, since many ask where a client looks from.
void s_GNT_SrvClient::UpdateView() {
  view.known = camera.mode == GNT_CAM_FREE;
  view.position = camera.position;
  view.direction = camera.direction;
  if (camera.mode != GNT_CAM_FOLLOW) return;
  const s_GNT_SrvPlayer* const followed = GNT_main.server->FindSrvPlayer(camera.player);
  // Looking through somebody else's eyes works only while he has a place; if not, GetWeight falls
  // back to its fixed 0.2.
  view.known =
      followed && followed->replication && followed->replication->GetViewPoint(&view.position, &view.direction);
}

bool c_GNT_srvmain::GetCamera(s_GNT_SrvClient* client, c_Vector3* position, c_Vector3* direction) {
  *position = client->view.position;
  *direction = client->view.direction;
  return client->view.known;
}

bool c_GNT_srvmain::IsWatchedBy(const s_GNT_SrvClient* client, u32 player) const {
  return client->camera.mode == GNT_CAM_FOLLOW && client->camera.player == player;
}

void c_GNT_srvmain::Msg_CurCamera(u32 client, const s_GNT_Camera& m) {
  s_GNT_SrvClient* const c = FindClient(client);
  // Who wants to follow a player that isn't there gets an empty camera, with mode GNT_CAM_NONE.
  c->camera = m.mode != GNT_CAM_FOLLOW || GNT_Named(FindSrvPlayer(m.player)) ? m : s_GNT_Camera{};
  c->camera.direction.Normalize();
  c->UpdateView();
}

// Nearest place of the path to `from`; the ends of a segment belong to its neighbours.
static float GetPathDistance2(const c_Vector3& from, const c_Vector3& a, const c_Vector3& b) {
  const c_Vector3 way = b - a;
  const float t = Ratio((from - a).Dot(way), way.Length2(), 0);
  // Beyond either end the distance to a is taken. The end b is the a of the next segment, and
  // PathRelevance pairs the last point with itself.
  return t > 0.001f && t < 0.999f ? from.Dist2(a + way * t) : from.Dist2(a);
}

u32 c_GNT_srvmain::PathRelevance(s_GNT_SrvClient* client, const c_Vector3* points, u32 count) {
  constexpr u32 MOST_POINTS = 10;
  constexpr float NEARBY = 10;
  c_Vector3 eye, direction;
  // When it isn't known where the client looks, the path counts as near.
  if (client->local || !GetCamera(client, &eye, &direction) || !count) return GNT_PATH_NEAR;
  count = std::min(count, MOST_POINTS);
  float nearest_point = points[0].Dist2(eye), nearest = nearest_point;
  bool in_front = false;
  for (u32 i = 0; i < count; i++) {
    nearest_point = std::min(nearest_point, points[i].Dist2(eye));
    nearest = std::min(nearest, GetPathDistance2(eye, points[i], points[std::min(i + 1, count - 1)]));
    in_front |= (points[i] - eye).Dot(direction) > 0;
  }
  const float limit = GAM_GetViewLimit();
  // Too far comes first: such a path is GNT_PATH_FAR even if it lies in front.
  if (nearest_point > limit * limit) return GNT_PATH_FAR;
  return nearest < NEARBY * NEARBY || in_front ? GNT_PATH_NEAR : GNT_PATH_BEHIND;
}
