// How a client follows the server's physics objects: received states wait in a short buffer and are played back some
// steps late, so that their uneven arrival does not show.
#include <algorithm>

#include "base/format.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/physics/bodies.h"
#include "engine/physics/shapes.h"
#include "engine/scene/node.h"
#include "game/characters/hud/hud.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/events/tesmor.h"
#include "game/scene/entity_list.h"
#include "game/scene/scenes.h"
#include "game/weapons/items.h"
#include "game/weapons/vehicles/vehicle.h"

// ---- what an object is ----

int c_GNT_TesmorObj::ReadNod(s_GNT_BitStream* stream, u32 local_item) {
  // After the id, one bit tells the two forms apart: 0 for an object of the scene, named by entity
  // and sub id, 1 for an item whose creation record follows.
  const u32 new_id = stream->ReadBits(TESMOR_ID_BITS);
  if (!stream->ReadBits(1)) {
    const u32 entity = stream->ReadBits(32);
    u64 sub = 0;
    stream->ReadData(&sub, 64);
    Init(new_id, stream->failed ? nullptr : ED_ent_list.GetSubEntity(entity, sub), nullptr);
    return !stream->failed;
  }
  s_GM_itemcreate record;
  u32 hidden = 0;
  if (!c_GM_items::ReadState(stream, &record, &hidden) || stream->failed) return 0;
  // `local_item` is the temporary id of an item this client has already made. That one is taken
  // over, so that it doesn't stand in the world twice.
  s_GM_item* found = local_item ? GM_items.FindByTempId(local_item) : nullptr;
  if (!found) found = GM_items.Create(record, 0);
  // An item that couldn't be created still gives a bound object and success: its record has been
  // read in full, so the stream is right for what follows.
  Init(new_id, found ? found->body : nullptr, found);
  // The item keeps a plain pointer to this object, which therefore must not move in memory. The
  // list holds its objects by unique_ptr for that.
  if (found) found->net_object = this, found->hidden = hidden;
  return 1;
}

int c_GNT_TesmorObj::ReadEntry(s_GNT_BitStream* stream, u32 local_item) {
  if (!ReadNod(stream, local_item)) return 0;
  // The stage stays what Init left it at unless the next bit announces another id.
  u64 now = current ? current->id : TESMOR_NO_STAGE;
  if (stream->ReadBits(1)) stream->ReadData(&now, 64);
  if (stream->failed) return 0;
  SetStage(0, &now);
  if (!item) SetDynamic(0);
  if (c_GM_vehicle* const found = base ? GM_vehicles.FindByNod(base) : nullptr) SetVehicle(found);
  return 1;
}

// ---- its states ----

int c_GNT_TesmorObj::ReadSlot(s_GNT_BitStream* stream, s_GNT_TesmorStateSlot* slot) const {
  constexpr i32 last_frame_number = 0x0FFFFFFF;
  stream->ReadData(&slot->frame, 32);
  // The limit leaves room in an i32 for the sums and differences that ReadState forms with frame
  // numbers.
  stream->failed |= slot->frame < 0 || slot->frame > last_frame_number;
  // Peeks through a copy, because ReadNetState has to find the stream still standing before this
  // bit. For other objects the bit is skipped below. Only a vehicle's state may come without a
  // pose.
  s_GNT_BitStream ahead = *stream;
  slot->has_pose = 1;
  if (ahead.ReadBits(1)) {
    auto drive = std::make_shared<s_GM_veh_netstate>();
    if (!c_GM_vehicle::ReadNetState(stream, drive.get())) return 0;
    slot->vehicle = std::move(drive);
    slot->has_pose = stream->ReadBits(1);
  } else {
    stream->ReadBits(1);
  }
  return slot->has_pose ? GNT_Read(stream, &slot->pose) : !stream->failed;
}

void c_GNT_TesmorObj::Buffer(const s_GNT_TesmorStateSlot& slot) {
  // A full buffer isn't shifted but begun anew: only slots below `buffered` count, so all older
  // states are forgotten at once.
  if (buffered == slots.size()) buffered = 0;
  slots[buffered++] = slot;
  last_frame = slot.frame;
}

// Nothing but this state, to be played when the clock that starts at `frame` gets there.
void c_GNT_TesmorObj::RestartAt(const s_GNT_TesmorStateSlot& slot, i32 frame) {
  buffered = 0;
  Buffer(slot);
  play_frame = frame, late = 0;
}

int c_GNT_TesmorObj::ReadState(s_GNT_BitStream* stream) {
  constexpr i32 most_ahead = 10, most_late = 5, rest_delay = 2;
  if (!stream->ReadBits(1)) return 0;
  s_GNT_TesmorStateSlot slot;
  // Read in full before any reason to ignore it is looked at, so that the stream stands at the
  // next object when a message holds several.
  if (!ReadSlot(stream, &slot)) return 0;
  if (item && item->temp_id) return 0;                                               // this client simulates it
  // The clock starts below zero to give the delay: were TESMOR_DELAY 6, it would run from -6 and
  // reach frame 0 after six steps.
  if (slot.frame == 0 || slot.frame == 1) return RestartAt(slot, -TESMOR_DELAY), 1;  // a new movement
  if (slot.frame < last_frame) return 0;
  if (slot.frame < play_frame) {
    // A resting state may be the last to come, so it is never given up as late. The clock goes
    // back to just before it: for frame 50 it restarts at 48.
    if (!slot.pose.moving) return RestartAt(slot, slot.frame - rest_delay), 1;
    // Four late states in a row are ignored, and the fifth sets the clock back. Any state that is
    // buffered starts the count again.
    if (++late < most_late) return 0;
    play_frame = slot.frame - TESMOR_DELAY;
  } else if (slot.frame > play_frame + most_ahead) {
    play_frame = slot.frame - TESMOR_DELAY;
    // The jump would pass over what is buffered, so the newest of it is made due one step after
    // the new clock. With the clock at 100, a state for 120 and a delay of 6, the clock goes to
    // 114 and the old state to 115. A full buffer is skipped, since Buffer() is about to empty it.
    if (buffered && buffered < slots.size()) slots[buffered - 1].frame = play_frame + 1;
  }
  late = 0;
  Buffer(slot);
  return 1;
}

int c_GNT_TesmorObj::ApplySlot(const s_GNT_TesmorStateSlot& slot) {
  flags &= ~u32{TESMOR_FRESH};
  // The object is made dynamic before its velocities are set, and held still only after its last
  // pose is in place.
  if (slot.pose.moving) SetDynamic(1);
  s_Tesmor_obj_state now;
  // The present state is read first, so that fields the slot doesn't carry keep their values.
  if (slot.has_pose && COM_Tesmor_GetState(current, &now, 1)) {
    now.pos = slot.pose.position;
    std::copy_n(slot.pose.rotation, 4, now.rot);
    now.linVel = slot.pose.linear, now.angVel = slot.pose.angular;
    COM_Tesmor_SetState(current, &now, 1);
  }
  if (!slot.pose.moving) SetDynamic(0);
  if (vehicle) vehicle->SetReplayRecord(slot.vehicle.get());
  return slot.pose.moving != 0;
}

// Returning 0 lets ClientPhysicsStep take the object off the active list. With no node, or while
// the vehicle is animating, it stays on the list but its clock stands still.
int c_GNT_TesmorObj::ApplyState() {
  if (item && item->temp_id) return 0;
  if (!current) {
    // Without a current node there is nothing to wait for, so a pending stage is set now instead
    // of when its countdown ends.
    if (stage_countdown > 0) stage_countdown = 0, SetStage(1, nullptr);
    if (!current) return 1;
  }
  if (vehicle && vehicle->IsAnimating()) {
    buffered = 0;
    flags &= ~u32{TESMOR_FRESH};
    return 1;
  }
  int moves = 1;
  const auto end = slots.begin() + buffered;
  // Only an exact match is played. On steps without one nothing is set, and the object goes on by
  // its own physics.
  const auto due = std::find_if(slots.begin(), end, [this](const auto& s) { return s.frame == play_frame; });
  if (due != end) {
    const s_GNT_TesmorStateSlot slot = *due;
    moves = ApplySlot(slot);
    // States whose step has passed go together with the one just played: at step 20, of the frames
    // 18, 20 and 23 only 23 remains.
    buffered = static_cast<u32>(
        std::remove_if(slots.begin(), end, [this](const auto& s) { return s.frame <= play_frame; }) - slots.begin());
  }
  play_frame++;
  return vehicle ? 1 : moves;
}

// ---- the list. Beside a server all of this is known ----

void c_GNT_Tesmor::ClientPhysicsStep() {
  for (size_t i = 0; i < stages.size(); i++)
    if (stages[i]->stage_countdown > 0 && !--stages[i]->stage_countdown) stages[i]->SetStage(1, nullptr);
  // This also clears out objects whose stage was set early by ApplyState, which leaves their
  // countdown at 0.
  std::erase_if(stages, [](const c_GNT_TesmorObj* o) { return o->stage_countdown <= 0; });
  for (size_t i = 0; i < active.size();) {  // scripts that hear of a stage may remove others
    c_GNT_TesmorObj* const o = active[i];
    if (o->ApplyState()) {
      i++;
      continue;
    }
    o->flags &= ~u32{TESMOR_ACTIVE};
    // Erased by value, because scripts may have shifted the list while ApplyState ran. The index
    // stays, as the next object moves up to it.
    std::erase(active, o);
  }
}

void c_GNT_Tesmor::ReceiveList(s_GNT_BitStream* m) {
  constexpr u32 least_bits = 26;  // of an entry
  if (GNT_main.server) return;
  const u32 count = m->ReadBits(32);
  // Refuses a count that the message can't hold before the old list is released: with 2600 bits
  // left, 100 entries may fit and 101 can't.
  m->failed |= count > m->BitsLeft() / least_bits;
  if (m->failed) return;
  ReleaseAll();
  for (u32 i = 0; i < count; i++) {
    objects.push_back(std::make_unique<c_GNT_TesmorObj>());
    if (!objects.back()->ReadEntry(m, 0)) {
      objects.pop_back();
      m->failed = true;
      return;
    }
    if (objects.back()->current) COM_Tesmor_SetObjectGravitySwapState(objects.back()->current, 0);
  }
}

void c_GNT_Tesmor::ReadStateOf(c_GNT_TesmorObj* object, s_GNT_BitStream* m) {
  if (object->ReadState(m)) Activate(object);
}

void c_GNT_Tesmor::ReceiveStatus(s_GNT_BitStream* m) {
  if (GNT_main.server) return;
  for (u32 left = m->ReadBits(32); left && !m->failed; left--) {
    c_GNT_TesmorObj* const object = FindById(m->ReadBits(TESMOR_ID_BITS));
    // The state behind an unknown id is not read, so where the next id begins isn't known and the
    // rest has to be left.
    if (!object) return;
    ReadStateOf(object, m);
  }
}

void c_GNT_Tesmor::ReceiveObjStatus(s_GNT_BitStream* m) {
  if (GNT_main.server) return;
  const u32 id = m->ReadBits(TESMOR_ID_BITS);
  c_GNT_TesmorObj* object = FindActiveById(id);
  if (!object) object = FindById(id);
  if (object) ReadStateOf(object, m);
}

void c_GNT_Tesmor::ReceiveObjListStatus(s_GNT_BitStream* m) {
  if (GNT_main.server || objects.empty()) return;
  m->ReadBits(32);
  for (u32 left = m->ReadBits(6); left && !m->failed; left--) {
    c_GNT_TesmorObj* const object = FindById(m->ReadBits(TESMOR_ID_BITS));
    if (!object) return COM_message("c_GNT_Tesmor::ReceiveObjListStatus() failed");
    ReadStateOf(object, m);
  }
}

void c_GNT_Tesmor::ReceiveCreated(s_GNT_BitStream* m) {
  if (GNT_main.server) return;
  u32 local_item = m->ReadBits(32);
  // A temporary id means something only on the client that gave it. From another client it is set
  // to 0, or it could match an unrelated item here.
  if (local_item && m->ReadBits(32) != GNT_main.client->client_id) local_item = 0;
  auto created = std::make_unique<c_GNT_TesmorObj>();
  if (m->failed || !created->ReadEntry(m, local_item)) return void(m->failed = true);
  created->ReadState(m);
  created->flags |= TESMOR_FRESH;
  c_GNT_TesmorObj& object = *created;
  objects.push_back(std::move(created));
  // An object with mass 0 doesn't wait out the delay: the clock is put on its first state, which
  // is applied at once.
  if (!object.current || !object.current->phs || object.current->phs->mass != 0 || !object.buffered) return;
  object.play_frame = object.slots[0].frame;
  object.ApplyState();
}

void c_GNT_Tesmor::ReceiveChangeNod(s_GNT_BitStream* m) {
  const u32 id = m->ReadBits(TESMOR_ID_BITS);
  u64 stage = TESMOR_NO_STAGE;
  m->ReadData(&stage, 64);
  c_GNT_TesmorObj* const object = GNT_main.server || !GNT_IsWhole(m) ? nullptr : FindById(id);
  if (!object) return;
  if (object->vehicle) object->ResetFrames();
  // A change that is still waiting is carried out now, so that no stage is skipped. The object is
  // in `stages` already and must not be added again.
  if (object->stage_countdown > 0)
    object->SetStage(1, nullptr);
  else
    stages.push_back(object);
  // The same delay as for states, so that the new stage comes in step with the movement played
  // back.
  object->stage_countdown = TESMOR_DELAY;
  object->stage = stage;
}

void c_GNT_Tesmor::ReceiveReleased(const s_MSG_Number& m) {
  const c_GNT_TesmorObj* const object = GNT_main.server ? nullptr : FindById(m.number);
  if (object && object->item) GM_items.Remove(object->item, 0);
}

// ---- the developers' test: do vehicles stand where the server has them? ----

namespace {

constexpr float JOINED = 15;  // seconds: by then a client has heard of everything

struct s_VehicleTest {
  u32 number = 0;
  c_GNT_TesmorObj* object = nullptr;  // that failed
  u32 id = 0;

  void Answer(int failed, const std::string& text) const;
  void WriteLog(const std::string& text) const;
  void SendLog() const;
  std::string GetLogPath() const { return FMT_Text("dev\\logs\\vehcln\\%d.txt", number); }
};

void s_VehicleTest::Answer(int failed, const std::string& text) const {
  s_GNT_Message<2048> message(CLN_DBG_VEHTEST_ANSWER);
  // The leading 0 marks an answer in words. SendLog uses the same message number with a 1,
  // followed by the log's bytes.
  message.WriteBits(0, 32), message.WriteBits(static_cast<u32>(failed), 32);
  message.WriteBits(number, 32), message.WriteBits(id, 32);
  message.WriteString(text.c_str());
  GNT_main.client->Send(message);
}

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
  if (!object->current || !COM_Tesmor_GetState(object->current, &s, 1))
    return COM_AddToLogFile(path.c_str(), "   state failed");
  COM_AddToLogFile(path.c_str(), "   state pos[%2.3f %2.3f %2.3f] linvel[%2.3f %2.3f %2.3f] angvel[%2.3f %2.3f %2.3f]",
                   s.pos.x, s.pos.y, s.pos.z, s.linVel.x, s.linVel.y, s.linVel.z, s.angVel.x, s.angVel.y, s.angVel.z);
}

// A long one loses its middle.
void s_VehicleTest::SendLog() const {
  constexpr size_t most = 30000, beginning = 2000;
  std::vector<u8> log;
  if (!FS_ReadAll(GetLogPath().c_str(), &log)) return;
  // Keeps the first 2000 and the last 28000 bytes, so a log of 50000 loses 20000 in between.
  if (log.size() > most) log.erase(log.begin() + beginning, log.end() - static_cast<std::ptrdiff_t>(most - beginning));
  // The 32 extra bytes leave room for the header, which takes 17: one for the message number and
  // four for each of four numbers.
  static u8 buffer[most + 32];
  s_GNT_BitStream message(buffer, sizeof buffer);
  message.WriteBits(CLN_DBG_VEHTEST_ANSWER, 8);
  message.WriteBits(1, 32), message.WriteBits(number, 32), message.WriteBits(id, 32);
  message.WriteBits(static_cast<u32>(log.size()), 32);
  message.WriteData(log.data(), static_cast<u32>(log.size()) * 8);
  GNT_main.client->Send(message);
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

// An empty result means no fault. Position comes last, since it can be compared only for a vehicle
// that is found and has come to rest.
std::string FindFault(const c_GNT_TesmorObj* o, u32 id, const c_Vector3& at_server) {
  constexpr float tolerance = 0.5f;
  if (!o) return "GetObj";
  if (!o->vehicle) return FMT_Text("GetVehicle failed, id[%d], obj: %s", id, GetName(o->base)) + ListVehicles();
  if (!COM_Tesmor_IsSleeping(o->current)) return "Is Not Sleeping";
  s_Tesmor_obj_state s;
  if (!COM_Tesmor_GetState(o->current, &s, 1))
    return FMT_Text("GetState failed, id[%d], nod: %s  orig_nod: %s", id, GetName(o->current), GetName(o->base));
  // Compares squares, so no root is needed: 0.3 apart gives 0.09 and passes, 0.6 gives 0.36 and
  // fails against 0.25.
  if (s.pos.Dist2(at_server) <= tolerance * tolerance) return {};
  return FMT_Text("srvpos[%2.2f %2.2f %2.2f] clnpos[%2.2f %2.2f %2.2f]", at_server.x, at_server.y, at_server.z, s.pos.x,
                  s.pos.y, s.pos.z);
}

}  // namespace

void c_GNT_Tesmor::TestVehicles(s_GNT_BitStream* m) {
  s_VehicleTest test;
  test.number = m->ReadBits(32);
  if (m->failed) return;
  if (GAM_SceneClock < JOINED) return test.Answer(0, "just joined");
  // An id of 0 ends the list. The first fault ends the test as well, so one request gives at most
  // one log.
  while ((test.id = m->ReadBits(32))) {
    const c_Vector3 at_server = m->ReadVector();
    if (m->failed) return;
    test.object = FindById(test.id);
    const std::string fault = FindFault(test.object, test.id, at_server);
    if (fault.empty()) continue;
    test.WriteLog(fault);
    test.Answer(1, fault);
    GM_hud.AddMessage(1, u"Vehicle respawn tester: sending log to server", 3, 0xFFFFFFFF);
    return test.SendLog();
  }
  test.Answer(0, "ok");
}
