// Loose physics objects of a level: the server simulates them, clients play back what it tells, some steps late.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "game/core/messages/records.h"
#include "game/weapons/vehicles/drive.h"

class c_GM_vehicle;
class c_GNT_TesmorObj;
struct s_GM_item;
struct s_GNT_SrvClient;
struct s_GNT_TesmorObjEntry;
struct s_GNT_TesmorObjState;
struct s_GNT_TesmorRide;
struct s_MSG_GroupStates;
struct s_MSG_ObjectCreated;
struct s_MSG_ObjectStates;
struct s_MSG_Objects;
struct s_MSG_Stage;
struct s_MSG_VehicleTest;
struct s_NOD;

constexpr u32 TESMOR_GROUP = 63;    // objects joined by hinges that travel in one message
constexpr i32 TESMOR_DELAY = 5;     // physics steps from the arrival of a state to its use
constexpr u64 TESMOR_NO_STAGE = 0;  // the object is destroyed
constexpr u32 TESMOR_ID_BITS = 24;
constexpr size_t TESMOR_MOST = 16384;  // objects that a client takes from a server

enum e_GNT_TesmorFlag : u32 {
  TESMOR_DYNAMIC = 1,  // the engine simulates it
  TESMOR_FRESH = 2,    // made in play, and no state has been applied yet
  TESMOR_ACTIVE = 8,   // in the list of active objects
};

struct s_GNT_TesmorPose {
  c_Vector3 position;
  float rotation[4] = {1, 0, 0, 0};
  u32 moving = 0;  // velocities follow
  c_Vector3 linear, angular;
};
template <class IO>
void Layout(IO& io, s_GNT_TesmorPose& p) {
  io.Value(p.position);
  for (float& r : p.rotation) io.Value(r);
  io.Bits(p.moving, 1);
  if (p.moving) {
    io.Value(p.linear);
    io.Value(p.angular);
  }
}

// A received state that waits for its step.
struct s_GNT_TesmorStateSlot {
  i32 frame = 0;
  u32 has_pose = 0;
  s_GNT_TesmorPose pose;
  u32 support = 0;  // the object from which the pose is seen; 0: the level
  u32 has_vehicle = 0;
  s_GM_veh_netstate vehicle;
};

enum e_GNT_VehicleSleep : u32 { VEHICLE_REST_SENT = 0, VEHICLE_AWAKE = 1, VEHICLE_REST_DUE = 2 };

// Server: how a client follows an object.
struct s_GNT_TesmorObserver {
  u32 client = 0;
  u32 force = 1;  // send soon and begin the numbering of frames anew
  i32 frame = 0;
  float credit = 0;
  u32 ticks = 0;  // steps since a vehicle's last state
  i32 recheck = 1;
  u32 interval = 5;
  u32 sleep = VEHICLE_AWAKE;
  u32 sleep_countdown = 5;
  u32 resend_countdown = 0;
  float rate = 0.5f;
  float rate_timer = 0;
  bool rest_sent = false;

  void Init(const s_GNT_SrvClient* observer, const c_GNT_TesmorObj* object);
  void Tick(float dt, c_GNT_TesmorObj* object);
  void VehicleStep(c_GNT_TesmorObj* object);

 private:
  float ObjectRate(float dt, const c_GNT_TesmorObj* object);
  u32 VehicleInterval(const c_GNT_TesmorObj* object) const;
  void SendState(e_GNT_Delivery delivery, c_GNT_TesmorObj* object);
  void SendGroup(e_GNT_Delivery delivery, s_NOD* const* nodes, u32 count) const;
};

class c_GNT_TesmorObj {
 public:
  c_GNT_TesmorObj();
  ~c_GNT_TesmorObj();
  c_GNT_TesmorObj(const c_GNT_TesmorObj&) = delete;
  c_GNT_TesmorObj& operator=(const c_GNT_TesmorObj&) = delete;

  void Init(u32 new_id, s_NOD* nod, s_GM_item* new_item);
  void Tick(float dt);             // server
  void Step();                     // the same for each step of the physics
  bool HasRunningVehicle() const;  // one that has not been removed
  bool IsAtRest() const { return !(flags & TESMOR_DYNAMIC) && !rest_countdown; }
  float GetDistance(const c_Vector3& eye, c_Vector3* way) const;  // of its present node
  void AddObserver(const s_GNT_SrvClient* client);
  s_GNT_TesmorObserver* FindObserver(u32 client);
  void SetVehicle(c_GM_vehicle* new_vehicle);
  void SetVehicleResend(u32 steps);
  void UpdateVehiclePointersAfterMapRestart();

  void WriteEntry(s_GNT_TesmorObjEntry* out) const;
  void ReadEntry(const s_GNT_TesmorObjEntry& entry, u32 local_item);
  bool WriteState(s_GNT_TesmorObjState* out, i32 frame, bool full, bool with_wheels);  // false: there is none to take
  bool WriteRide(s_GNT_TesmorRide* out) const;        // its state as seen from what it lies on; false: from the level
  bool RepeatRide(s_GNT_TesmorRide* out) const;       // as a client was told it
  bool ReadState(const s_GNT_TesmorObjState& state);  // true: belongs into the active list
  bool ApplyState();                                  // false: it came to rest
  void SetStage(bool notify, const u64* new_stage);
  void SetDynamic(bool on);
  void OnStageChanged(s_NOD* nod);  // the level has switched it
  void ResetFrames();
  void ClearSlots() { buffered = 0; }

  u32 flags = 0;  // e_GNT_TesmorFlag
  u32 id = 0;
  s_NOD* base = nullptr;     // as registered
  s_NOD* current = nullptr;  // its present stage, null once destroyed
  c_GM_vehicle* vehicle = nullptr;
  i32 rest_countdown = 0;  // server: steps until the rest may be told
  std::vector<s_GNT_TesmorObserver> observers;
  float size = 0.1f;                    // metres
  struct {                              // server: what a script moves without any physics
    i32 number = 0;                     // of its last place that was told
    bool news = false, unsure = false;  // a place is still to be told, or may have got lost
    float rest = 0;                     // seconds until it counts as resting there
  } placed;
  // Client.
  i32 play_frame = 0, last_frame = 0;
  i32 late = 0;       // states in a row that came behind the play frame
  i32 long_past = 0;  // and far behind the last one
  u32 buffered = 0;
  std::array<s_GNT_TesmorStateSlot, 3> slots;
  i32 stage_countdown = 0;
  u64 stage = TESMOR_NO_STAGE;
  s_GM_item* item = nullptr;  // whose model this is
  struct {                    // what a script moves in every frame moves evenly, however its states arrive
    double told = 0;          // when
    float left = 0;           // seconds until it is there
    s_GNT_TesmorPose end;
  } glide;
  struct {  // what it lies on, and its pose as seen from there: both are told at different times
    u32 support = 0;
    s_GNT_TesmorPose pose;
  } ride;

 private:
  void AdoptItem(const s_GNT_TesmorObjEntry& entry, u32 local_item);
  void Buffer(const s_GNT_TesmorStateSlot& slot);
  void RestartAt(const s_GNT_TesmorStateSlot& slot, i32 frame);
  bool ApplySlot(const s_GNT_TesmorStateSlot& slot);  // false: it came to rest
  bool StartGliding(const s_GNT_TesmorPose& end);     // false: it is to be there at once
  void StartRiding(const s_GNT_TesmorStateSlot& slot);
};

class c_GNT_Tesmor {
 public:
  c_GNT_TesmorObj* Add(s_NOD* nod, s_GM_item* item);
  c_GNT_TesmorObj* FindByNod(const s_NOD* nod);
  c_GNT_TesmorObj* FindByCurrentNod(const s_NOD* nod);
  c_GNT_TesmorObj* FindById(u32 id);
  c_GNT_TesmorObj* FindActiveByNod(const s_NOD* nod);
  c_GNT_TesmorObj* FindActiveById(u32 id);
  void Remove(s_NOD* nod);
  void ReleaseAll();

  // ---- server ----
  void MarkChanged(s_NOD* nod);  // the object starts moving
  void OnSleep(s_NOD* nod);
  void RequestSendTo(s_NOD* nod, u32 client);
  void SendList(u32 client);
  void SendStatus(u32 client);
  void SendStatusOf(u32 client, c_GNT_TesmorObj* object);
  void SendPlaced(c_GNT_TesmorObj* object);  // a script has put it there
  void AddObserver(const s_GNT_SrvClient* client);
  void RemoveObserver(u32 client);
  void ServerTick(float dt);
  void ServerPhysicsStep();
  void ReceiveImpulse(u32 client, const s_MSG_Impulse& m);

  // ---- client ----
  void ClientPhysicsStep();
  void ClientTick(float dt);
  void ReceiveList(const s_MSG_Objects& m);
  void ReceiveStatus(const s_MSG_ObjectStates& m);
  void ReceiveObjStatus(const s_GNT_TesmorObjState& m);
  void ReceiveRide(const s_GNT_TesmorRide& m);
  void ReceiveObjListStatus(const s_MSG_GroupStates& m);
  void ReceiveCreated(const s_MSG_ObjectCreated& m);
  void ReceiveChangeNod(const s_MSG_Stage& m);
  void ReceiveReleased(const s_MSG_Number& m);
  void TestVehicles(const s_MSG_VehicleTest& m);

  // ---- restart of a map ----
  void ResetAll();
  void MakeAllDynamic();
  void MakeAllStatic();
  void UpdateVehiclePointersAfterMapRestart();

  u32 last_id = 0;  // given out
  std::vector<std::unique_ptr<c_GNT_TesmorObj>> objects;
  std::vector<c_GNT_TesmorObj*> active;
  std::vector<c_GNT_TesmorObj*> stages;   // client: a change of stage waits
  std::vector<c_GNT_TesmorObj*> gliding;  // client
  std::vector<c_GNT_TesmorObj*> riding;   // client: on others
  std::vector<c_GNT_TesmorObj*> placed;   // server: by scripts, lately

 private:
  friend class c_GNT_TesmorObj;
  void TickPlaced(float dt);
  void TakeRidersAlong();
  void Activate(c_GNT_TesmorObj* object);
  bool HasRoom(size_t more) const { return objects.size() + more <= TESMOR_MOST; }
  bool ReadStates(std::span<const s_GNT_TesmorObjState> states);  // false: one is of no object, and none was taken

  double clock = 0;       // seconds
  float placed_time = 0;  // server: seconds since their places were told
};
extern c_GNT_Tesmor GNT_tesmor;  // the server's, else as its server tells this client
