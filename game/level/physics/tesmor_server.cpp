// What the server tells of its physics objects, and how often each client hears of them.
#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/physics/bodies.h"
#include "engine/physics/pushing.h"
#include "engine/physics/shapes.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/characters/player.h"
#include "game/core/messages/sending.h"
#include "game/level/messages.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/network_game.h"
#include "game/weapons/items.h"
#include "game/weapons/vehicles/vehicle.h"

// Size of the array that SendState has filled and of the list that SendGroup gathers. The count
// that comes back from the engine is cut to it before it is used.
constexpr u32 HINGED = 64;  // most objects of a group

// ---- an observer ----

void s_GNT_TesmorObserver::Init(const s_GNT_SrvClient* observer, const c_GNT_TesmorObj* object) {
  // The observer keeps the id and not the pointer, and looks the client up when it is needed. That
  // is why the methods below handle a client that is no longer found.
  client = observer->id;
  // A vehicle that sleeps already is taken as one whose rest has still to be told to this client.
  if (object->HasRunningVehicle() && COM_Tesmor_IsSleeping(object->current)) sleep = VEHICLE_REST_DUE;
}

// How much this client should hear of the object, as a weight that Tick turns into credit. It is
// worked out anew every 0.2 s and kept in between. A client that is gone or has no camera gets the
// low fixed rate.
float s_GNT_TesmorObserver::ObjectRate(float dt, const c_GNT_TesmorObj* object) {
  constexpr float PAUSE = 0.2f, UNSEEN = 0.1f;
  if ((rate_timer -= dt) > 0) return rate;
  rate_timer = PAUSE;
  s_GNT_SrvClient* const c = GNT_main.server->FindClient(client);
  c_Vector3 eye, view, way;
  if (!c || !GNT_main.server->GetCamera(c, &eye, &view)) return rate = UNSEEN;
  const float distance = object->GetDistance(eye, &way);
  // Maps the cosine between view and direction to 0..1, for a view of length one: straight ahead
  // gives 1, sideways 0.5, behind 0. At distance 0 there is no direction to divide, and it counts
  // as ahead.
  const float ahead = distance > 0 ? (way.Dot(view) / distance + 1) / 2 : 1;
  // Distance is measured in units of three object sizes, so large things matter from farther away:
  // at 12 metres, an object of size 2 counts as 2 units away.
  return rate = GNT_ObserverWeight(distance / (3 * object->size), ahead);
}

// The first state of a movement starts the client's clock for it, the last one stops the object there: both must
// arrive.
void s_GNT_TesmorObserver::Tick(float dt, c_GNT_TesmorObj* object) {
  constexpr float PRICE = 0.2f;  // of a state
  if (!(object->flags & TESMOR_DYNAMIC)) {
    // The resting state goes out once, and only when the countdown set by OnSleep has run out in
    // the physics steps.
    if (rest_sent || object->rest_countdown) return;
    if (force) frame = 0;  // it was over before the client heard of it
    SendState(GNT_DELIVERY_ORDERED, object);
    rest_sent = true;
    return;
  }
  // Credit grows by rate times time and a state costs 0.2. A rate of 1 gives a state about every
  // 0.2 s, a rate of 0.1 about every 2 s.
  credit += ObjectRate(dt, object) * dt;
  // Frame 0 must be set before sending, because it is what makes the client start its clock anew.
  if (force) {
    frame = 0;
    ticks = 0;
    force = 0;
    SendState(GNT_DELIVERY_ORDERED, object);
  } else if (credit > PRICE && !object->HasRunningVehicle()) {
    // Credit is cleared and not reduced by the price, so a large amount from RequestSendTo buys
    // one state and not a series. Running vehicles are left out here, as VehicleStep sends theirs.
    credit = 0;
    SendState(GNT_DELIVERY_UNRELIABLE, object);
  }
}

static bool IsCrewWatchedBy(const s_GNT_SrvClient* client, const c_GM_vehicle* vehicle) {
  return std::any_of(vehicle->seats.begin(), vehicle->seats.end(), [client](const s_GM_veh_seat& seat) {
    return seat.occupant && GNT_main.server->IsWatchedBy(client, seat.GetOccupantId());
  });
}

// Number of physics steps between two states of a vehicle. Clients that watch someone of its crew,
// or are near, get the shortest interval wherever they look.
u32 s_GNT_TesmorObserver::VehicleInterval(const c_GNT_TesmorObj* object) const {
  constexpr u32 SHORTEST = 5, UNSEEN = 100;
  constexpr float NEARBY = 15;
  s_GNT_SrvClient* const c = GNT_main.server->FindClient(client);
  if (!c) return UNSEEN;
  if (IsCrewWatchedBy(c, object->vehicle)) return SHORTEST;
  c_Vector3 eye, view, way;
  if (!GNT_main.server->GetCamera(c, &eye, &view)) return UNSEEN;
  const float distance = object->GetDistance(eye, &way);
  if (distance <= NEARBY) return SHORTEST;
  // The distance is above NEARBY here, so the division is sound.
  const float ahead = way.Dot(view) / distance;
  const float factor = ahead < -0.3f ? 3.f : ahead < 0.2f ? 2.f : 1.f;
  // At 60 metres the 45 beyond NEARBY give 5 + 15 = 20 steps straight ahead, 5 + 30 = 35 to the
  // side and 5 + 45 = 50 behind. There is no upper limit, so a very distant vehicle can wait
  // longer than an unseen one.
  return SHORTEST + static_cast<u32>((distance - NEARBY) * factor / 3);
}

// Runs once per physics step. It counts the frame for any object, since that number is what the
// client's clock follows, and sends states only for running vehicles that are not animating.
void s_GNT_TesmorObserver::VehicleStep(c_GNT_TesmorObj* object) {
  constexpr i32 RECHECK_STEPS = 10;
  frame++;
  if (!object->HasRunningVehicle() || object->vehicle->IsAnimating()) return;
  ticks++;
  bool sent = false;
  // Zero means that no resend is wanted. Otherwise the state goes out in the step in which the
  // countdown reaches zero.
  if (resend_countdown && !--resend_countdown) sent = true;
  if (sleep == VEHICLE_REST_DUE && !--sleep_countdown) sent = true;
  if (sent) SendState(GNT_DELIVERY_ORDERED, object);
  // Must follow SendState, which asks for the full state as long as the rest is not marked as
  // sent. The resting state itself therefore still goes out in full.
  if (sleep == VEHICLE_REST_DUE && !sleep_countdown) sleep = VEHICLE_REST_SENT;
  if (--recheck <= 0) {
    recheck = RECHECK_STEPS;
    interval = VehicleInterval(object);
  }
  if (ticks < interval) return;
  // A forced state begins a new movement for the client, so its frame number is 0.
  if (force) {
    force = 0;
    frame = 0;
  }
  ticks = 0;
  // If an ordered state has gone out in this step, a second one would tell nothing new. The
  // interval starts again in either case.
  if (!sent) SendState(GNT_DELIVERY_UNRELIABLE, object);
}

// Chooses the form in which the object travels: with its hinged group, relative to the support it
// rides on, or by itself. If no state can be written, nothing is sent.
void s_GNT_TesmorObserver::SendState(e_GNT_Delivery delivery, c_GNT_TesmorObj* object) {
  s_NOD* group[HINGED];
  u32 count = HINGED;
  if (COM_Tesmor_EnumAllHingeGroupObjectsByOneOfThem(object->current, group, &count) && count > 1)
    return SendGroup(delivery, group, std::min(count, HINGED));
  const s_GNT_SrvClient* const c = GNT_main.server->FindClient(client);
  // Wheels are added only for a client that watches someone of the crew.
  const bool watched = c && object->vehicle && IsCrewWatchedBy(c, object->vehicle);
  s_GNT_TesmorObjState state;
  if (!object->WriteState(&state, frame, sleep != VEHICLE_REST_SENT, watched)) return;
  if (s_GNT_TesmorRide ride{.state = state}; object->WriteRide(&ride))
    GNT_SendToClients(s_GNT_To::Client(client), SRV_TESMOROBJRIDES, ride, delivery);
  else
    GNT_SendToClients(s_GNT_To::Client(client), SRV_TESMOROBJSTATUS, state, delivery);
}

// Objects joined by hinges travel together, under the frame number of the one that moves the shortest.
void s_GNT_TesmorObserver::SendGroup(e_GNT_Delivery delivery, s_NOD* const* nodes, u32 count) const {
  struct s_Member {
    c_GNT_TesmorObj* object;
    s_GNT_TesmorObserver* observer;
  };
  // Counts the messages of all groups to all clients together.
  static u32 number = 0;
  const u32 receiver = client;
  c_GNT_FixedList<s_Member, HINGED> members;
  i32 first_frame = 0x0FFFFFFF;
  for (u32 i = 0; i < count; i++) {
    c_GNT_TesmorObj* const object = GNT_tesmor.FindActiveByNod(nodes[i]);
    s_GNT_TesmorObserver* const observer = object ? object->FindObserver(receiver) : nullptr;
    // Members that are not active, or not observed by this client, are left out of the group.
    if (!observer) continue;
    members.push_back({object, observer});
    // With members at frames 12, 3 and 40 the whole group is sent as frame 3, so that the client
    // plays them in the same step.
    first_frame = std::min(first_frame, observer->frame);
  }
  for (const s_Member* m = members.begin(); m != members.end();) {
    s_MSG_GroupStates group;
    for (; m != members.end() && group.states.size() < TESMOR_GROUP; m++) {
      s_GNT_TesmorObjState state;
      if (!m->object->WriteState(&state, first_frame, false, false)) continue;
      group.states.push_back(state);
      // The member has now been told of. Clearing its force and credit keeps its own Tick from
      // sending the whole group once more straight away.
      m->observer->force = 0;
      m->observer->credit = 0;
      m->observer->rest_sent = m->object->IsAtRest();
    }
    group.number = ++number;
    // A piece whose states could not be written is not sent, though it has used up a number.
    if (!group.states.empty()) GNT_SendToClients(s_GNT_To::Client(receiver), SRV_TESMOROBJLISTSTATUS, group, delivery);
  }
}

// ---- an object ----

void c_GNT_TesmorObj::AddObserver(const s_GNT_SrvClient* client) {
  if (client->local || FindObserver(client->id)) return;  // the server's own client sees the same scene
  observers.emplace_back().Init(client, this);
}

s_GNT_TesmorObserver* c_GNT_TesmorObj::FindObserver(u32 client) {
  for (s_GNT_TesmorObserver& o : observers)
    if (o.client == client) return &o;
  return nullptr;
}

// Has the state sent once more to each observer after so many steps, which VehicleStep counts
// down. A new call replaces a countdown that still runs, and 0 cancels it.
void c_GNT_TesmorObj::SetVehicleResend(u32 steps) {
  for (s_GNT_TesmorObserver& o : observers) o.resend_countdown = steps;
}

void c_GNT_TesmorObj::Tick(float dt) {
  // Without a node there is nothing left to tell, so the object stops being dynamic and forgets
  // its observers.
  if (!current) {
    flags &= ~u32{TESMOR_DYNAMIC};
    rest_countdown = 0;
    return observers.clear();
  }
  for (s_GNT_TesmorObserver& o : observers) o.Tick(dt, this);
  // Comes after the observers' ticks, because they may just have sent the resting state that was
  // still owed.
  if (IsAtRest()) observers.clear();
}

void c_GNT_TesmorObj::Step() {
  if (rest_countdown > 0) rest_countdown--;
  if (!current) return;
  for (s_GNT_TesmorObserver& o : observers) o.VehicleStep(this);
}

void c_GNT_TesmorObj::WriteEntry(s_GNT_TesmorObjEntry* out) const {
  out->id = id;
  out->is_item = item != nullptr;
  if (item) {
    item->WriteState(&out->item);
  } else {
    const s_NOD* const entity = BES_GetParentEntity(base);
    out->nod = {entity ? entity->entity : 0, base->id};
  }
  // The counterpart of ReadEntry, which uses the stage only if it differs from the node the object
  // began with.
  out->stage_differs = current != base;
  out->stage = current ? current->id : TESMOR_NO_STAGE;
}

// Returns false if there is no state to send. An object without a node does give one, with
// `has_nod` not set here, and the client passes over such a state. `full` and `with_wheels` matter
// only to a running vehicle.
bool c_GNT_TesmorObj::WriteState(s_GNT_TesmorObjState* out, i32 frame, bool full, bool with_wheels) {
  out->id = id;
  out->slot.frame = frame;
  if (!current) return true;
  // If the vehicle does not write its own state, the plain pose below is used.
  if (HasRunningVehicle() && vehicle->WriteNetState(&out->slot, full, with_wheels)) {
    out->has_nod = 1;
    return true;
  }
  s_Tesmor_obj_state now;
  if (!COM_Tesmor_GetState(current, &now)) return false;
  out->has_nod = out->slot.has_pose = 1;
  s_GNT_TesmorPose& pose = out->slot.pose;
  pose.position = now.pos;
  std::copy_n(now.rot, 4, pose.rotation);
  // A vehicle stays among those that move while it is parked.
  pose.moving = HasRunningVehicle() ? !COM_Tesmor_IsSleeping(current) : (flags & TESMOR_DYNAMIC) != 0;
  pose.linear = now.lin_vel;
  pose.angular = now.ang_vel;
  return true;
}

// Expects `state` to be filled by WriteState already. For a moving object that lies on another
// listed one, it replaces place and rotation with those relative to the support. The velocities
// stay as they are.
bool c_GNT_TesmorObj::WriteRide(s_GNT_TesmorRide* out) const {
  if (vehicle || !out->state.slot.pose.moving) return false;
  s_NOD* const support = COM_Tesmor_GetSupport(current);
  const c_GNT_TesmorObj* const below = support ? GNT_tesmor.FindByCurrentNod(support) : nullptr;
  if (!below) return false;
  s_Tesmor_Placement place;
  COM_Tesmor_GetRelativePlacement(support, current, &place);
  out->support = below->id;
  out->state.slot.pose.position = place.pos;
  std::copy_n(place.rot, 4, out->state.slot.pose.rotation);
  return true;
}

// ---- the list ----

void c_GNT_Tesmor::MarkChanged(s_NOD* nod) {
  // The node may be the present stage or the one the object began with, and the present one is
  // tried first.
  c_GNT_TesmorObj* object = FindByCurrentNod(nod);
  if (!object) object = FindByNod(nod);
  if (!object) return;
  if (object->HasRunningVehicle()) {
    // This also stops a rest countdown that is still running. The observers stay, and with them
    // their frame numbers.
    for (s_GNT_TesmorObserver& o : object->observers) o.sleep = VEHICLE_AWAKE;
    return object->vehicle->SetPhysicsSync();
  }
  object->flags |= TESMOR_DYNAMIC;
  // Observers are made anew, so that each ready client hears of this as a new movement. What was
  // left of an earlier one, such as a resting state already sent, no longer counts.
  object->observers.clear();
  for (const auto& client : GNT_main.server->clients)
    if (client->IsReady()) object->AddObserver(client.get());
  Activate(object);
}

void c_GNT_Tesmor::OnSleep(s_NOD* nod) {
  constexpr u32 STEPS_TO_REST = 5;
  c_GNT_TesmorObj* const object = FindActiveByNod(nod);
  if (!object) return;
  if (object->HasRunningVehicle()) {
    for (s_GNT_TesmorObserver& o : object->observers) {
      o.sleep = VEHICLE_REST_DUE;
      o.sleep_countdown = STEPS_TO_REST;
    }
    return object->vehicle->ClearPhysicsSync();
  }
  object->flags &= ~u32{TESMOR_DYNAMIC};
  // Objects wait four physics steps before the resting state may go out in Tick, vehicles five, so
  // that what settles has time to do so. If MarkChanged comes in between, the object is dynamic
  // again and the countdown is not looked at.
  object->rest_countdown = STEPS_TO_REST - 1;
}

void c_GNT_Tesmor::RequestSendTo(s_NOD* nod, u32 client) {
  constexpr float AT_ONCE = 1000;
  c_GNT_TesmorObj* const object = FindActiveByNod(nod);
  s_GNT_TesmorObserver* const observer = object ? object->FindObserver(client) : nullptr;
  // More than any price, so the next Tick sends a state. Running vehicles do not spend credit and
  // are not hurried by this.
  if (observer) observer->credit = AT_ONCE;
}

void c_GNT_Tesmor::AddObserver(const s_GNT_SrvClient* client) {
  for (c_GNT_TesmorObj* o : active) o->AddObserver(client);
}
void c_GNT_Tesmor::RemoveObserver(u32 client) {
  // Goes through all objects, not just the active ones, so that no observer of the client is left
  // behind.
  for (const auto& o : objects)
    std::erase_if(o->observers, [client](const auto& seen) { return seen.client == client; });
}

static void TellPlace(c_GNT_TesmorObj* object, e_GNT_Delivery delivery) {
  s_GNT_TesmorObjState state;
  // The number grows with each place, since the client drops places that are not newer than its
  // last. That way an overtaken unreliable message cannot move the object back.
  if (!object->WriteState(&state, ++object->placed.number, true, true)) return;
  for (const auto& client : GNT_main.server->clients)
    if (!client->local && client->IsReady())
      GNT_SendToClients(s_GNT_To::Client(client->id), SRV_TESMOROBJSTATUS, state, delivery);
  object->placed.news = false;
  object->placed.unsure = delivery == GNT_DELIVERY_UNRELIABLE;
}

// A script may place an object in every frame, as a lift. No line should wait for all of its places: only the first and
// the last one must arrive.
void c_GNT_Tesmor::SendPlaced(c_GNT_TesmorObj* object) {
  constexpr float RESTS = 0.2f;
  // An object that is already in the list only notes the news, and TickPlaced sends it. One that
  // is new there is told at once, in order.
  const bool moves = std::find(placed.begin(), placed.end(), object) != placed.end();
  object->placed.news = true;
  object->placed.rest = RESTS;
  if (moves) return;
  placed.push_back(object);
  TellPlace(object, GNT_DELIVERY_ORDERED);
}

void c_GNT_Tesmor::TickPlaced(float dt) {
  constexpr float PAUSE = 0.04f;
  placed_time += dt;
  if (placed_time < PAUSE) return;
  // The whole time since the last round, which may be longer than PAUSE, so that `rest` runs by
  // real time.
  const float since = std::exchange(placed_time, 0.0f);
  std::erase_if(placed, [since](c_GNT_TesmorObj* o) {
    if (o->placed.news) {
      TellPlace(o, GNT_DELIVERY_UNRELIABLE);
      return false;
    }
    // While the object is being placed, `rest` is set back to 0.2 s again and again. Once that
    // time has passed without news, the last place is repeated in order if it had gone out
    // unreliably, and the object leaves the list.
    if ((o->placed.rest -= since) > 0) return false;
    if (o->placed.unsure) TellPlace(o, GNT_DELIVERY_ORDERED);
    return true;
  });
}

void c_GNT_Tesmor::ServerTick(float dt) {
  TickPlaced(dt);
  for (size_t i = 0; i < active.size(); i++) active[i]->Tick(dt);
  std::erase_if(active, [](c_GNT_TesmorObj* o) {
    if (o->IsAtRest()) o->flags &= ~u32{TESMOR_ACTIVE};
    return o->IsAtRest();
  });
}

void c_GNT_Tesmor::ServerPhysicsStep() {
  for (size_t i = 0; i < active.size(); i++) active[i]->Step();
}

// The list goes in pieces that always fit into a message. One is sent also when there are no objects.
void c_GNT_Tesmor::SendList(u32 client) {
  size_t i = 0;
  do {
    s_MSG_Objects list;
    for (; i < objects.size() && list.entries.size() < list.MOST; i++)
      objects[i]->WriteEntry(&list.entries.emplace_back());
    GNT_SendToClients(s_GNT_To::Client(client), SRV_TESMORLIST, list);
  } while (i < objects.size());
}

// Sends every state as frame 0, which starts the clocks of the client anew. States that cannot be
// written are left out.
void c_GNT_Tesmor::SendStatus(u32 client) {
  for (size_t i = 0; i < objects.size();) {
    s_MSG_ObjectStates all;
    for (; i < objects.size() && all.states.size() < all.MOST; i++) {
      s_GNT_TesmorObjState state;
      if (!objects[i]->WriteState(&state, 0, true, true)) continue;
      all.states.push_back(state);
      if (s_GNT_TesmorObserver* const observer = objects[i]->FindObserver(client)) {
        // The client counts from this state, so its observer must do the same. Clearing `force`
        // keeps the start from being sent again.
        observer->force = 0;
        observer->frame = 0;
      }
    }
    GNT_SendToClients(s_GNT_To::Client(client), SRV_TESMORSTATUS, all);
  }
}

void c_GNT_Tesmor::SendStatusOf(u32 client, c_GNT_TesmorObj* object) {
  s_MSG_ObjectStates one;
  if (object->WriteState(&one.states.emplace_back(), 0, true, true))
    GNT_SendToClients(s_GNT_To::Client(client), SRV_TESMORSTATUS, one);
}

// ---- pushes ----

// Nearest distance of a place to a box.
static float GetDistance(const c_Vector3& p, const s_bound& box) {
  // How far a value lies outside a range, and 0 within it: for 0 to 2, the value 5 gives 3 and -1
  // gives 1.
  const auto outside = [](float v, float least, float most) { return std::max({least - v, v - most, 0.f}); };
  return c_Vector3(outside(p.x, box.min_x, box.max_x), outside(p.y, box.min_y, box.max_y),
                   outside(p.z, box.min_z, box.max_z))
      .Length();
}

// A character pushes what it touches, and not harder than characters can.
void c_GNT_Tesmor::ReceiveImpulse(u32 client, const s_MSG_Impulse& m) {
  constexpr float PACKED = 1.05f, BESIDE = 1, REACH = 4, FASTEST = 8;
  c_GNT_TesmorObj* const object = GNT_Named(FindById(m.object));
  const s_GNT_SrvPlayer* const pusher = GNT_main.server->FindClient(client)->GetMainPlayer();
  s_bound box;
  if (!object || !object->current || !object->current->phs || !pusher || !pusher->replication) return;
  if (!COM_Tesmor_GetObjectWorldSpaceBBox(object->current, &box)) return;
  const float mass = object->current->phs->mass;
  // Written as "not within" so that a value that is not a number is refused too. The impulse may
  // exceed the most that is possible for this mass by 5 percent, and the point must lie within 1
  // of the box.
  if (!(m.impulse.Length() <= COL_GetMostImpact(mass) * PACKED) || !(GetDistance(m.point, box) <= BESIDE)) return;
  // The place is the one the server has for the player, not one that came with the message.
  if (!(GetDistance(pusher->replication->state.position, box) <= REACH)) return;
  s_Tesmor_obj_state state;
  if (!COM_Tesmor_GetState(object->current, &state)) return;
  // Compares the speed along the push with FASTEST: moving at 10 in that direction refuses the
  // push, moving at 10 across it gives 0 and allows it.
  if (state.lin_vel.Dot(m.impulse) > FASTEST * m.impulse.Length()) return;  // nobody could keep up with it
  // The impulse is scaled by the mass, so that the change of speed does not depend on it: 0.5 on a
  // mass of 10 becomes 20.
  const c_Vector3 impulse = m.impulse * (4 * mass);
  COM_Tesmor_ApplyExternalImpulse(object->current, &impulse, &m.point);
}
