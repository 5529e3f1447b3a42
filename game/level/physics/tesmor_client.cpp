// How a client follows the server's physics objects: received states wait in a short buffer and are played back some
// steps late, so that their uneven arrival does not show.
#include <algorithm>
#include <utility>

#include "base/format.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/paths.h"
#include "engine/physics/bodies.h"
#include "engine/physics/shapes.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/characters/hud/notices.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/messages.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/tesmor.h"
#include "game/net/records/system.h"
#include "game/scene/entity_list.h"
#include "game/scene/scenes.h"
#include "game/weapons/items.h"
#include "game/weapons/vehicles/vehicle.h"

// ---- what an object is ----

void c_GNT_TesmorObj::AdoptItem(const s_GNT_TesmorObjEntry& entry, u32 local_item) {
  // A nonzero `local_item` is the temporary id under which this client made the item itself. That
  // item is taken over, so it is not created a second time.
  s_GM_item* found = local_item ? GM_items.FindByTempId(local_item) : nullptr;
  if (!found) found = GM_items.Create(c_GM_items::ReadState(entry.item), false);
  Init(entry.id, found ? found->body : nullptr, found);
  if (found) {
    found->net_object = this;
    found->hidden = entry.item.hidden;
  }
}

void c_GNT_TesmorObj::ReadEntry(const s_GNT_TesmorObjEntry& entry, u32 local_item) {
  if (entry.is_item)
    AdoptItem(entry, local_item);
  else
    Init(entry.id, ED_ent_list.GetSubEntity(entry.nod.entity, entry.nod.id), nullptr);
  GNT_Named(base);  // what this level lacks keeps its id, without a node
  // The stage is sent only where it differs from the node the object began with. Otherwise the
  // node that Init left is kept, and an object without one gets TESMOR_NO_STAGE.
  const u64 now = entry.stage_differs ? entry.stage : current ? current->id : TESMOR_NO_STAGE;
  SetStage(false, &now);
  if (!item) SetDynamic(false);
  if (c_GM_vehicle* const found = base ? GM_vehicles.FindByNod(base) : nullptr) SetVehicle(found);
}

// ---- its states ----

void c_GNT_TesmorObj::Buffer(const s_GNT_TesmorStateSlot& slot) {
  // A full buffer starts again at its beginning. Only the first `buffered` slots count, so this
  // drops the waiting states together, not just the oldest.
  if (buffered == slots.size()) buffered = 0;
  slots[buffered++] = slot;
  last_frame = slot.frame;
}

// Forgets all but this state, which is played when the clock that starts at `frame` gets there.
void c_GNT_TesmorObj::RestartAt(const s_GNT_TesmorStateSlot& slot, i32 frame) {
  buffered = 0;
  Buffer(slot);
  play_frame = frame;
  late = long_past = 0;
}

// Sorts a received state in by its frame number and returns whether it was accepted, in which case
// ReadStates makes the object active. ApplyState later plays the slot whose frame equals
// `play_frame`, so the branches here either buffer the state or move that clock to where the state
// can still be reached.
bool c_GNT_TesmorObj::ReadState(const s_GNT_TesmorObjState& state) {
  constexpr i32 MOST_AHEAD = 10, MOST_LATE = 5, REST_DELAY = 2;
  const s_GNT_TesmorStateSlot& slot = state.slot;
  if (!state.has_nod) return false;
  if (item && item->temp_id) return false;  // this client simulates it
  // What has no mass goes there at once: a script may move it in every frame, and each wait would begin anew.
  if (!stage_countdown && current && current->phs && current->phs->mass == 0) {
    // Frame 0 is accepted here whatever came before. Any other number must be higher than the last
    // one, so a repeated or overtaken place is dropped. The clock is then set to the state's own
    // frame, which makes it due in the next step.
    if (slot.frame != 0 && slot.frame <= last_frame) return false;
    RestartAt(slot, slot.frame);
    return true;
  }
  // The clock starts below zero and rises by one with each ApplyState that gets as far as playing,
  // so state 0 is due when it has counted up from -TESMOR_DELAY. That head start is the reserve
  // for states that come late.
  if (slot.frame == 0 || slot.frame == 1) {  // a new movement
    RestartAt(slot, -TESMOR_DELAY);
    return true;
  }
  if (slot.frame < last_frame) {
    // One late state may have been overtaken. But a straggler from the map before, whose objects have the same numbers,
    // would make all that is told of this one look old.
    if (last_frame - slot.frame <= MOST_AHEAD || ++long_past < 2) return false;
    // With `last_frame` at 50, a state 45 is dropped as overtaken. A state 12 is dropped the first
    // time, and a second one so old, with no newer state in between, restarts the clock at 12 -
    // TESMOR_DELAY.
    RestartAt(slot, slot.frame - TESMOR_DELAY);
    return true;
  }
  long_past = 0;
  // The state is not older than the last one received, but the clock has already passed its frame,
  // so it would never come due as things stand. A state of rest is too important to lose: it
  // replaces the buffer and is played after a short wait.
  if (slot.frame < play_frame) {
    if (!slot.pose.moving) {
      RestartAt(slot, slot.frame - REST_DELAY);
      return true;
    }
    // Four late states in a row are dropped. The fifth shows that the clock runs too far ahead, so
    // it is set back and this state is buffered. A state that comes in time resets the count.
    if (++late < MOST_LATE) return false;
    play_frame = slot.frame - TESMOR_DELAY;
  } else if (slot.frame > play_frame + MOST_AHEAD) {
    // The state lies more than MOST_AHEAD frames in front of the clock, and waiting for it would
    // show the object far behind. With the clock at 20, a state 31 moves it to 31 - TESMOR_DELAY,
    // while a state 30 is simply buffered.
    play_frame = slot.frame - TESMOR_DELAY;
    // The newest waiting state would now lie behind the clock, so it is renumbered to be played
    // almost at once. With a full buffer this is needless, since Buffer is about to drop those
    // states.
    if (buffered && buffered < slots.size()) slots[buffered - 1].frame = play_frame + 1;
  }
  late = 0;
  Buffer(slot);
  return true;
}

// Decides whether an object without mass is led to its new place over a short time by ClientTick.
// On false, ApplySlot puts it there at once. Objects with mass are left to their velocities.
bool c_GNT_TesmorObj::StartGliding(const s_GNT_TesmorPose& end) {
  constexpr double SHORTEST = 0.08, LONGEST = 0.2;  // seconds
  constexpr float FARTHEST = 2;                     // metres; what goes on from there was put there
  s_Tesmor_obj_state now;
  if (!current->phs || current->phs->mass != 0 || !COM_Tesmor_GetState(current, &now)) return false;
  // The glide lasts about as long as the pause since the last place was told, within the two
  // limits: places 0.04 s apart give 0.08 s, a pause of one second gives 0.2 s. `told` is renewed
  // also when there is no glide.
  const double pause = GNT_tesmor.clock - std::exchange(glide.told, GNT_tesmor.clock);
  if (flags & TESMOR_FRESH || now.pos.Dist2(end.position) > FARTHEST * FARTHEST) {
    glide.left = 0;
    return false;
  }
  // A glide that still runs is already in the list. It just gets a new end and a new duration.
  if (!(glide.left > 0)) GNT_tesmor.gliding.push_back(this);
  glide.left = static_cast<float>(std::clamp(pause, SHORTEST, LONGEST));
  glide.end = end;
  return true;
}

// Leads the gliding objects on between the physics steps and drops those that have arrived, or
// whose node or state is gone. Velocities are written back as they were read.
void c_GNT_Tesmor::ClientTick(float dt) {
  clock += dt;
  std::erase_if(gliding, [dt](c_GNT_TesmorObj* o) {
    s_Tesmor_obj_state state;
    if (!(o->glide.left > 0) || !o->current || !COM_Tesmor_GetState(o->current, &state)) {
      o->glide.left = 0;
      return true;
    }
    s_Tesmor_Placement now{state.pos, {}}, end{o->glide.end.position, {}}, next;
    std::copy_n(state.rot, 4, now.rot);
    std::copy_n(o->glide.end.rotation, 4, end.rot);
    // The share is taken of the way that is left, which gives an even speed: with 0.08 s left and
    // ticks of 0.02 s it is 1/4, 1/3, 1/2 and then 1. The limit of 1 keeps a long tick from going
    // past the end.
    COM_Tesmor_InterpolatePlacements(&now, &end, std::min(dt / o->glide.left, 1.0f), &next);
    state.pos = next.pos;
    std::copy_n(next.rot, 4, state.rot);
    COM_Tesmor_SetState(o->current, &state, true);
    o->glide.left -= dt;
    return !(o->glide.left > 0);
  });
}

// Keeps the list of riders in step with `ride.support`: an object enters when it gets a support
// and leaves when it has none. Going from one support to another changes no membership. With a
// support, the pose is relative to it.
void c_GNT_TesmorObj::StartRiding(const s_GNT_TesmorStateSlot& slot) {
  if (slot.support && !ride.support) GNT_tesmor.riding.push_back(this);
  if (!slot.support && ride.support) std::erase(GNT_tesmor.riding, this);
  ride.support = slot.support;
  ride.pose = slot.pose;
}

// Gives the ride as last told, which may still wait in the buffer, and not necessarily the one
// being shown. Returns false when the object rides on nothing.
bool c_GNT_TesmorObj::RepeatRide(s_GNT_TesmorRide* out) const {
  const s_GNT_TesmorStateSlot* const told = buffered ? &slots[buffered - 1] : nullptr;
  out->support = told ? told->support : ride.support;
  out->state = {.id = id, .has_nod = 1};
  out->state.slot.has_pose = 1;
  out->state.slot.pose = told ? told->pose : ride.pose;
  return out->support != 0;
}

// Behind all that has been told for this step: they lie where their support is now.
void c_GNT_Tesmor::TakeRidersAlong() {
  for (const c_GNT_TesmorObj* o : riding) {
    // A rider whose support or node is missing stays where it is but remains in the list, so it is
    // taken along again once both are there.
    const c_GNT_TesmorObj* const support = FindById(o->ride.support);
    if (!support || !support->current || !o->current) continue;
    s_Tesmor_Placement place{o->ride.pose.position, {}};
    std::copy_n(o->ride.pose.rotation, 4, place.rot);
    COM_Tesmor_SetRelativePlacement(support->current, o->current, &place);
  }
}

bool c_GNT_TesmorObj::ApplySlot(const s_GNT_TesmorStateSlot& slot) {
  // StartGliding reads TESMOR_FRESH, so it must be asked before the flag is cleared.
  const bool glides = slot.has_pose && !slot.support && StartGliding(slot.pose);
  flags &= ~u32{TESMOR_FRESH};
  if (slot.has_pose) StartRiding(slot);
  // A moving state makes the object dynamic before its velocities are set. A resting one ends that
  // further down, after its last pose has been written.
  if (slot.pose.moving) SetDynamic(true);
  s_Tesmor_obj_state now;
  if (slot.has_pose && !glides && COM_Tesmor_GetState(current, &now)) {
    // On a support the pose is relative and must not be used as a place in the world.
    // TakeRidersAlong sets the place at the end of the step, and only the velocities are taken
    // here.
    if (!slot.support) {
      now.pos = slot.pose.position;
      std::copy_n(slot.pose.rotation, 4, now.rot);
    }
    now.lin_vel = slot.pose.linear;
    now.ang_vel = slot.pose.angular;
    COM_Tesmor_SetState(current, &now, true);
  }
  if (!slot.pose.moving) SetDynamic(false);
  // A leaf that was put there at once has woken nobody who would look how far it is open.
  if (!slot.pose.moving && current->gflags & NG_DOOR) GNT_doors.OnResting(current);
  if (vehicle) vehicle->ReadNetState(slot);
  return slot.pose.moving != 0;
}

// Plays the state that is due, if there is one, and moves the clock on by one step. Returns
// whether the object stays active: on false, ClientPhysicsStep takes it off the list.
bool c_GNT_TesmorObj::ApplyState() {
  if (item && item->temp_id) return false;
  if (!current) {
    // States cannot be played without a node, so a stage change that is still waiting is carried
    // out early. The zero countdown lets ClientPhysicsStep drop it from `stages`.
    if (stage_countdown > 0) {
      stage_countdown = 0;
      SetStage(true, nullptr);
    }
    if (!current) return true;
  }
  // An animation leads the vehicle, so the waiting states are forgotten and the clock stands still
  // until it ends.
  if (vehicle && vehicle->IsAnimating()) {
    buffered = 0;
    flags &= ~u32{TESMOR_FRESH};
    return true;
  }
  bool moves = true;
  const auto end = slots.begin() + buffered;
  const auto due = std::find_if(slots.begin(), end, [this](const auto& s) { return s.frame == play_frame; });
  if (due != end) {
    const s_GNT_TesmorStateSlot slot = *due;
    moves = ApplySlot(slot);
    // States that the clock has passed go along with the one just played. At frame 7, of the
    // states 5, 7 and 9 only 9 remains, and 5 is never shown.
    buffered = static_cast<u32>(
        std::remove_if(slots.begin(), end, [this](const auto& s) { return s.frame <= play_frame; }) - slots.begin());
  }
  play_frame++;
  // Without a due state `moves` is still true, so an object waits on through gaps until a resting
  // state is played. Vehicles stay active even then.
  return vehicle || moves;
}

// ---- the list. Beside a server all of this is known ----

void c_GNT_Tesmor::ClientPhysicsStep() {
  // Stage changes come before the states, so that a state due in the same step already finds the
  // new node.
  for (size_t i = 0; i < stages.size(); i++)
    if (stages[i]->stage_countdown > 0 && !--stages[i]->stage_countdown) stages[i]->SetStage(true, nullptr);
  std::erase_if(stages, [](const c_GNT_TesmorObj* o) { return o->stage_countdown <= 0; });
  for (size_t i = 0; i < active.size();) {  // scripts that hear of a stage may remove others
    c_GNT_TesmorObj* const o = active[i];
    if (o->ApplyState()) {
      i++;
      continue;
    }
    o->flags &= ~u32{TESMOR_ACTIVE};
    // Removed by value and not by index, because ApplyState may have shifted the list. `i` stays,
    // as the next object moves into this position.
    std::erase(active, o);
  }
  TakeRidersAlong();
}

// The server sends the list in pieces. With ids up to 40 known, a piece that begins at 41 is
// appended, while one that begins at 1 replaces everything. An empty piece clears the list.
void c_GNT_Tesmor::ReceiveList(const s_MSG_Objects& m) {
  if (GNT_game.IsServer()) return;
  // Ids grow: what begins behind all that is known goes on with the list.
  if (objects.empty() || m.entries.empty() || m.entries.front().id <= objects.back()->id) ReleaseAll();
  if (!HasRoom(m.entries.size())) return GNT_DropMessage();
  for (const s_GNT_TesmorObjEntry& entry : m.entries) {
    objects.push_back(std::make_unique<c_GNT_TesmorObj>());
    objects.back()->ReadEntry(entry, 0);
  }
}

// Reads the states up to the first object that is not known.
bool c_GNT_Tesmor::ReadStates(std::span<const s_GNT_TesmorObjState> states) {
  if (GNT_game.IsServer()) return true;
  for (const s_GNT_TesmorObjState& state : states) {
    c_GNT_TesmorObj* const moving = FindActiveById(state.id);
    c_GNT_TesmorObj* const object = moving ? moving : GNT_Named(FindById(state.id));
    if (!object) return false;
    if (object->ReadState(state)) Activate(object);
  }
  return true;
}

void c_GNT_Tesmor::ReceiveStatus(const s_MSG_ObjectStates& m) { ReadStates(m.states); }
void c_GNT_Tesmor::ReceiveObjStatus(const s_GNT_TesmorObjState& m) { ReadStates({&m, 1}); }
// A ride is an ordinary state with a support added. If the support is not known here, the relative
// pose has no meaning and the ride is ignored.
void c_GNT_Tesmor::ReceiveRide(const s_GNT_TesmorRide& m) {
  s_GNT_TesmorObjState state = m.state;
  state.slot.support = m.support;
  if (GNT_Named(FindById(m.support))) ReadStates({&state, 1});
}

// A client that joins hears of moving objects long before it has the list.
void c_GNT_Tesmor::ReceiveObjListStatus(const s_MSG_GroupStates& m) {
  if (!ReadStates(m.states) && !objects.empty()) COM_message("c_GNT_Tesmor::ReceiveObjListStatus() failed");
}

void c_GNT_Tesmor::ReceiveCreated(const s_MSG_ObjectCreated& m) {
  if (GNT_game.IsServer()) return;
  if (!HasRoom(1)) return GNT_DropMessage();
  auto created = std::make_unique<c_GNT_TesmorObj>();
  // A temporary id means something only to the client that gave it out. The others pass 0 and
  // create the item from the entry.
  created->ReadEntry(m.entry, m.client == GNT_game.client_id ? m.temp_id : 0);
  created->ReadState(m.state);
  created->flags |= TESMOR_FRESH;
  c_GNT_TesmorObj& object = *created;
  objects.push_back(std::move(created));
  if (!object.current || !object.current->phs || object.current->phs->mass != 0 || !object.buffered) return;
  // What has no mass is put in place now, without waiting for a physics step. The clock is set to
  // the frame of its state so that ApplyState finds it due, and TESMOR_FRESH keeps it from gliding
  // there.
  object.play_frame = object.slots[0].frame;
  object.ApplyState();
}

void c_GNT_Tesmor::ReceiveChangeNod(const s_MSG_Stage& m) {
  c_GNT_TesmorObj* const object = GNT_game.IsServer() ? nullptr : GNT_Named(FindById(m.object));
  if (!object) return;
  if (m.stage != TESMOR_NO_STAGE && !(object->base && BES_GetSubEntity(object->base, m.stage)))
    return GNT_DropMessage();
  if (object->vehicle) object->ResetFrames();
  // An earlier change that still waits is carried out now, before `stage` is overwritten. The
  // object is then already in `stages` and must not be added twice.
  if (object->stage_countdown > 0)
    object->SetStage(true, nullptr);
  else
    stages.push_back(object);
  // The same delay as for the states, so that the change shows together with the movement it
  // belongs to.
  object->stage_countdown = TESMOR_DELAY;
  object->stage = m.stage;
}

void c_GNT_Tesmor::ReceiveReleased(const s_MSG_Number& m) {
  const c_GNT_TesmorObj* const object = GNT_game.IsServer() ? nullptr : GNT_Named(FindById(m.number));
  if (object && object->item) GM_items.Remove(object->item, false);
}

// ---- the developers' test: do vehicles stand where the server has them? ----

namespace {

constexpr float JOINED = 15;  // seconds: by then a client has heard of everything

struct s_VehicleTest {
  u32 number = 0;
  c_GNT_TesmorObj* object = nullptr;  // that failed
  u32 id = 0;

  void Answer(u32 failed, const std::string& text) const;
  void WriteLog(const std::string& text) const;
  void SendLog() const;
  std::string GetLogPath() const { return FMT_Text("dev\\logs\\vehcln\\%d.txt", number); }
};

void s_VehicleTest::Answer(u32 failed, const std::string& text) const {
  GNT_SendToServer(CLN_DBG_VEHTEST_ANSWER,
                   s_MSG_VehicleTestAnswer{.failure = failed, .test = number, .object = id, .text = text});
}

// Writes the fault and, if the object is known, its clock, its waiting states and what the physics
// has for it. This shows whether states are missing or were not played.
void s_VehicleTest::WriteLog(const std::string& text) const {
  const std::string path = GetLogPath();
  COM_AddToLogFile(path.c_str(), "Error test %d [%d] %s", number, id, text);
  if (!object) return;
  COM_AddToLogFile(path.c_str(), "obj_frame: %d last_rcv:%d  olds:%d  states: %d", object->play_frame,
                   object->last_frame, object->late, object->buffered);
  for (u32 i = 0; i < object->buffered; i++) {
    const s_GNT_TesmorStateSlot& s = object->slots[i];
    const c_Vector3& p = s.pose.position;
    COM_AddToLogFile(path.c_str(), "   st %d) fr:%d sim:%d [%2.3f %2.3f %2.3f]", i, s.frame, s.pose.moving, p.x, p.y,
                     p.z);
  }
  s_Tesmor_obj_state s;
  if (!object->current || !COM_Tesmor_GetState(object->current, &s))
    return COM_AddToLogFile(path.c_str(), "   state failed");
  COM_AddToLogFile(path.c_str(), "   state pos[%2.3f %2.3f %2.3f] linvel[%2.3f %2.3f %2.3f] angvel[%2.3f %2.3f %2.3f]",
                   s.pos.x, s.pos.y, s.pos.z, s.lin_vel.x, s.lin_vel.y, s.lin_vel.z, s.ang_vel.x, s.ang_vel.y,
                   s.ang_vel.z);
}

// A long log loses its middle.
void s_VehicleTest::SendLog() const {
  constexpr size_t MOST = 30000, BEGINNING = 2000;
  std::vector<u8> log;
  if (!FS_ReadAll(GetLogPath().c_str(), &log)) return;
  // A log of 50000 bytes keeps its first 2000 and its last 28000, which makes 30000.
  if (log.size() > MOST) log.erase(log.begin() + BEGINNING, log.end() - static_cast<std::ptrdiff_t>(MOST - BEGINNING));
  GNT_SendToServer(CLN_DBG_VEHTEST_ANSWER,
                   s_MSG_VehicleTestAnswer{.is_log = 1, .test = number, .object = id, .log = log});
}

std::string ListVehicles() {
  std::string list;
  for (u32 i = 0; i < GM_vehicles.Count(); i++) {
    const c_GM_vehicle& v = *GM_vehicles.Get(i);
    list +=
        FMT_Text("\n%d %s %s mpid:%d)", i, v.script_nod ? v.script_nod->dev_name : "null", v.GetName(), v.net_object);
  }
  return list;
}

const char* GetName(const s_NOD* nod) { return nod ? nod->dev_name : "null"; }

// Returns an empty text if the vehicle is where the server has it. The checks build on one
// another: object, vehicle, sleep, state and then place. One that still moves counts as a fault,
// since its place could not be compared.
std::string FindFault(const c_GNT_TesmorObj* o, u32 id, const c_Vector3& at_server) {
  constexpr float TOLERANCE = 0.5f;
  if (!o) return "GetObj";
  if (!o->vehicle) return FMT_Text("GetVehicle failed, id[%d], obj: %s", id, GetName(o->base)) + ListVehicles();
  if (!COM_Tesmor_IsSleeping(o->current)) return "Is Not Sleeping";
  s_Tesmor_obj_state s;
  if (!COM_Tesmor_GetState(o->current, &s))
    return FMT_Text("GetState failed, id[%d], nod: %s  orig_nod: %s", id, GetName(o->current), GetName(o->base));
  // Squares are compared, so the limit is 0.25: being 0.3 off on two axes gives 0.18 and passes.
  if (s.pos.Dist2(at_server) <= TOLERANCE * TOLERANCE) return {};
  return FMT_Text("srvpos[%2.2f %2.2f %2.2f] clnpos[%2.2f %2.2f %2.2f]", at_server.x, at_server.y, at_server.z, s.pos.x,
                  s.pos.y, s.pos.z);
}

}  // namespace

// Stops at the first fault, so one test reports at most one vehicle. A client that has just joined
// answers without a failure, as it may not have the objects yet.
void c_GNT_Tesmor::TestVehicles(const s_MSG_VehicleTest& m) {
  if (GAM_SceneClock < JOINED) return s_VehicleTest{m.test}.Answer(0, "just joined");
  for (const s_MSG_VehicleTest::s_Vehicle& vehicle : m.vehicles) {
    const s_VehicleTest test{m.test, GNT_Named(FindById(vehicle.id)), vehicle.id};
    const std::string fault = FindFault(test.object, test.id, vehicle.position);
    if (fault.empty()) continue;
    // The log is written first, so that the file SendLog reads already holds this fault.
    test.WriteLog(fault);
    test.Answer(1, fault);
    GM_notices.AddMessage(1, u"Vehicle respawn tester: sending log to server", 3, 0xFFFFFFFF);
    return test.SendLog();
  }
  s_VehicleTest{m.test}.Answer(0, "ok");
}
