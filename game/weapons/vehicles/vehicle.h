// A vehicle: a scripted physics object with wheels, seats and sounds. The level's scripts make and describe it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "engine/physics/bodies.h"
#include "engine/physics/vehicles.h"
#include "game/level/physics/tesmor.h"
#include "game/weapons/vehicles/drive.h"
#include "game/weapons/vehicles/seat.h"

class c_GM_VehAnim;
class c_GM_veh_shadow;
class c_SNDEXT_SectorPtr;
struct I3D_CameraProp;
struct s_GM_VehicleInput;
struct s_GM_pl_input;
struct s_GM_pl_prompt;
struct s_GM_veh_drivestate;
struct s_GNT_TesmorStateSlot;
struct s_MSG_Seats;
struct s_MSG_VehicleControl;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_VehicleInit;
struct s_SC_Vehicle_TrackDefinition;
struct s_SC_Vehicle_Wheel;
struct s_SC_Vehicle_WheelControl;

constexpr u32 VEH_TRACKS = 16;
constexpr u32 VEH_SEATS = 256;      // messages count them in a byte
constexpr u32 VEH_SYNC_STEPS = 12;  // that its place is still told after it came to rest
enum e_GM_veh_entry : u32 { VEH_ENTRY_NONE = 0, VEH_ENTRY_FULL = 1, VEH_ENTRY_HOSTILE = 2, VEH_ENTRY_FREE = 3 };

struct s_GM_veh_snapshot {  // of one step on the server
  s_GM_veh_netstate drive;
  bool ready = false;  // the place is known
  s_GNT_TesmorPose pose;
};

class c_GM_vehicle {
 public:
  c_GM_vehicle();
  ~c_GM_vehicle();
  c_GM_vehicle(const c_GM_vehicle&) = delete;
  c_GM_vehicle& operator=(const c_GM_vehicle&) = delete;

  // ---- life: vehicle.cpp, vehicle_save.cpp, tracks.cpp ----
  bool Init(const s_SC_VehicleInit& record);
  void Release();                         // frees it, once its own operations have returned
  static bool Remove(s_NOD* script_nod);  // true: there was one
  void WheelControlInit(const s_SC_Vehicle_WheelControl& record);
  u32 AddTrack(const s_SC_Vehicle_TrackDefinition& record);  // how many there are now
  void AddPhysics(const s_SC_Vehicle_Wheel* wheels, u32 count);
  static s_Tesmor_wheel ConvertWheel(const s_SC_Vehicle_Wheel& wheel);
  void SetHealth(float value);
  void Destroy(u32 killer, u32 weapon);  // before its model becomes the destroyed one
  void Rebuild();                        // after that
  void UpdateSideFlag();
  void SetNetObj(c_GNT_TesmorObj* object);
  void Save(const s_SAV_Writer& out) const;
  bool Load(const s_SAV_Reader& in);  // false: its nodes are gone
  void Forget(const s_NOD* part);     // the node goes

  // ---- each frame: simulation.cpp ----
  void DoTick(float dt);
  float GetSteerCurve() const;  // -1 to 1
  void PlayHorn(bool local);
  void WriteWheelCompressions(std::vector<u8>* out) const;
  void ReadWheelCompressions(const u8* data, u32 size, u32* position);

  // ---- control and network state: vehicle_network.cpp ----
  void ApplyInput(const s_GM_pl_input& input, u32 driver);
  void SendControlChanges(const u32 (&wanted)[VEH_CONTROLS], u32 driver);
  void ReadControlMsg(const s_MSG_VehicleControl& m);
  void SetDriverSilent(bool silent);
  bool WriteNetState(s_GNT_TesmorStateSlot* out, bool full, bool with_wheels);  // false: nothing to tell
  void ReadNetState(const s_GNT_TesmorStateSlot& state);
  void FillNetSnapshot(s_GM_veh_snapshot* out, bool only_moving);  // true: a vehicle at rest leaves out its place
  void PushNetSnapshot(const s_GM_veh_snapshot& snapshot);
  void SetReplayRecord(const s_GM_veh_netstate* record);
  void PlayReplayStep();
  void SetPhysicsSync() { physics_sync = 1; }
  void ClearPhysicsSync() {
    physics_sync = 0;
    sync_countdown = VEH_SYNC_STEPS;
  }

  // ---- recordings: recorder.cpp ----
  void StartAnim(const char* path, float time);
  void StopAnim();
  bool IsAnimating() const { return anim != nullptr; }
  float GetAnimLength() const;
  void SetAtEndAndStopAnim();
  void ApplyAnimFrameDrive(const s_GM_veh_drivestate& state);
  void GetDriveState(s_GM_veh_drivestate* out) const;

  // ---- seats: crew.cpp ----
  bool AddSeat(const s_SC_VehicleSeatInit& record);
  s_GM_veh_seat* GetSeat(u32 index) { return index < seats.size() ? &seats[index] : nullptr; }
  void SetSeatOccupant(u32 seat, c_GM_player* character);  // null: free again
  bool HasDriver() const { return GetDriver() != nullptr; }
  c_GM_player* GetDriver() const;
  bool IsEmpty() const;
  bool HasRoom(u32 seat) const;                            // for who begins his life in it
  u32 GetRespawnSide() const;                              // 0 nobody's, 1 side 0, 2 another side
  u32 GetEntryStatus(const c_GM_player* character) const;  // e_GM_veh_entry
  void GetSeatCamera(I3D_CameraProp* camera, const c_GM_player* character) const;
  bool FindExitPos(c_GM_player* character, u32 seat, c_Vector3* out, float* yaw);  // false: no room anywhere
  bool OccupantLeavesOnDeath(u32 seat, float damage) const;
  bool AimTest(const c_Vector3& start, const c_Vector3& direction, s_GM_pl_prompt* menu);
  bool BuildSeatMenu(s_GM_pl_prompt* menu, u32 current, bool active, bool with_leave, bool with_switch) const;

  // ---- questions ----
  bool TestHit(const c_Vector3& start, const c_Vector3& direction, float* distance = nullptr) const;
  bool IsUpsideDown() const;
  const char16_t* GetName() const;
  c_Vector3 GetVelocity() const { return engine.direction * engine.speed; }
  bool GetPhysicsState(s_Tesmor_obj_state* out);  // asked for once in a tick

  bool disabled = false, destroyed = false;
  s_NOD* script_nod = nullptr;  // scripts name it by this
  u32 entity = 0;               // messages by this
  s_NOD* root = nullptr;        // the body
  s_NOD* flag_nod = nullptr;    // where the side's flag hangs; may be null
  u32 name_text = 0;
  std::u16string name;
  std::string anim_folder, icon;
  std::vector<s_GM_veh_seat> seats;
  s_GM_veh_engine engine;
  s_GM_veh_steering steering;
  u32 scripted_control = 0, scripted_physics = 0;
  std::vector<s_GM_veh_wheel> wheels;
  std::vector<s_Tesmor_wheel> physics_wheels;
  u32 controls[VEH_CONTROLS] = {};  // by e_GM_veh_control
  float health = 1;
  bool health_told = false;  // to a client, by a message of its own: states that come late know less
  std::vector<std::unique_ptr<s_GM_veh_track>> tracks;
  float start_delay = 0;  // a script's occupant: the start sound stays out
  c_SNDEXT_SectorPtr* sound_walker = nullptr;
  u32 horn = 0;
  float horn_time = 0;
  u32 net_object = 0;  // id of its synchronised object
  u32 seat_under_water = 0;
  std::string anim_file;
  std::unique_ptr<c_GM_VehAnim> anim;
  float anim_time = 0;
  float shadow_reach = 0;
  std::unique_ptr<c_GM_veh_shadow> shadow;

 private:
  void JoinVehicleGroup();
  c_GNT_TesmorObj* FindNetObject() const;
  void LinkNetObject();
  void MakeShadow();
  void MoveSoundWalker();
  void ReleaseSoundWalker();
  void ReleaseWheels();
  void ReleaseTracks();
  void RemoveSideFlag();
  template <class F>
  void ForEachPart(F visit);
  void KillOccupant(u32 seat, c_GM_player* killer, u32 weapon);
  void BeginMenu(s_GM_pl_prompt* menu, u32 type) const;

  void CheckOverturn(float dt);
  bool IsSeatUnderWater(const s_GM_veh_seat& seat) const;
  bool TickAbandoned(float dt);  // true: its script was asked to destroy it
  void TickAnim(float dt);
  void ShowAnimFrame(float dt);
  void EndAnim();
  void TickDrive(float dt);
  u32 GetControlBits() const;
  void Steer(float dt);
  void TurnSteeringWheel();
  void ControlWheel(s_GM_veh_wheel* wheel) const;
  float DriveWheels();  // the turning speed of the free wheels, rpm
  float DriveWheelsScripted();
  void RunScriptedPhysics();
  void FillScriptInput(s_GM_VehicleInput* out);
  void StartEngineSounds();
  void TickEngineLevel(float dt);
  void TellListeners(float dt, float speed_before);
  void WarnThoseAhead();
  void PlayEngineSound(u32 sound, u32 layer, u32 flags);
  void ApplyDrag(float dt);
  void WadeThroughWater(float dt);
  void UpdateWheelNodes();
  void PlaceWheel(const s_GM_veh_wheel& wheel, float compression);
  void UpdateTracks(float dt);
  void MoveTrack(s_GM_veh_track* track, float dt);

  u32 last_sent[VEH_CONTROLS] = {};
  bool driver_silent = false;          // server: nothing comes from his machine any more
  u32 held_before[VEH_CONTROLS] = {};  // until then
  s_GM_veh_snapshot snapshots[s_GM_veh_netstate::STEPS];
  u32 snapshot_controls[s_GM_veh_netstate::STEPS] = {};
  u32 snapshot = 0;
  s_GM_veh_netstate replay;
  u32 replay_step = s_GM_veh_netstate::STEPS;
  u32 physics_sync = 0, sync_countdown = 0;
  bool state_known = false;
  s_Tesmor_obj_state state;
  s_NOD* side_flag = nullptr;
  u32 side_shown = 0;
  float listeners_time = 0;  // until the computer's soldiers hear the engine again
  u32 peril = 0;             // what they step aside for
  float overturn_time = 0, water_timer = 0, under_water_time = 0;
};

class c_GM_vehicle_list {
 public:
  bool Add(const s_SC_VehicleInit* record);
  u32 Count() const { return static_cast<u32>(vehicles.size()); }
  c_GM_vehicle* Get(u32 index) const { return index < vehicles.size() ? vehicles[index] : nullptr; }
  c_GM_vehicle* FindById(const s_NOD* script_nod) const;
  c_GM_vehicle* FindByNod(const s_NOD* root) const;
  c_GM_vehicle* FindByNetObj(u32 object) const;
  c_GM_vehicle* FindByNetId(u32 entity) const;
  c_GM_vehicle* FindBySaveRef(u32 entity, u64 id) const;
  c_GM_vehicle* FindBySeatMwp(const c_GM_mwp* gun) const;
  c_GM_vehicle* FindHitByLine(const c_Vector3& start, const c_Vector3& direction, const c_GM_vehicle* skip,
                              float* distance) const;
  u32 FindUnderAim(c_GM_player* character, c_GM_vehicle** vehicle, s_GM_pl_prompt* menu);  // e_GM_veh_entry
  void DoTick(float dt);
  void RenderShadows();
  // The engine's sounds ask this. False: silent.
  bool SoundQuery(const s_NOD* script_nod, u32 layer, c_Vector3* pos, float* level, float* pitch) const;
  void SendStartStatus(u32 client) const;
  void TellOfLeftGuns() const;
  void OnStartStatusMsg(const s_MSG_Seats& m);
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);
  void ReleaseAll();
  void Forget(const c_GM_vehicle* vehicle);  // out of the list

 private:
  c_GM_vehicle* New();

  std::vector<c_GM_vehicle*> vehicles;  // owned
  u32 shadow_texture = 0;
};
extern c_GM_vehicle_list GM_vehicles;
