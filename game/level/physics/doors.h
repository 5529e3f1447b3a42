// Doors of the level in play: server and clients keep the same ones by the same numbers.
#pragma once

#include <memory>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"
#include "game/ai/navigation/obstacle.h"

class c_GM_player;
class c_SNDEXT_Portal;
struct c_OctTree;
struct s_MSG_DoorAction;
struct s_MSG_DoorState;
struct s_MSG_Doors;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GNT_DoorState : u32 {
  DOOR_FREE = 0,  // latches when it swings shut
  DOOR_LOCKED = 1,
  DOOR_NO_LATCH = 2,
  DOOR_PHYSICS = 3,  // moved by physics alone, nobody can use it
};
enum e_GNT_DoorActivity : u32 {
  DOOR_STILL = 0,
  DOOR_RESTED = 1,  // came to rest: one more update follows
  DOOR_MOVING = 2,
};
enum e_GNT_DoorHandle : u32 { HANDLE_IDLE = 0, HANDLE_PRESSED = 1, HANDLE_RELEASED = 2 };
enum e_GNT_DoorAction : u32 { DOOR_PUSH = 1, DOOR_PULL = 2, DOOR_RATTLE = 3 };
constexpr u32 GNT_MAX_DOORS = 255;

class c_GNT_Door {
 public:
  s_NOD* nod = nullptr;     // null: a client lacks this one of the server's doors
  s_NOD* handle = nullptr;  // child whose name begins with '?', or null
  u32 index = 0;
  u32 state = DOOR_FREE;
  u32 activity = DOOR_STILL;
  float friction = 0;    // last given to the hinge
  bool latched = false;  // held shut as a static object
  float open = 0;        // 0 closed .. 1 open
  float rate = 0;        // change of `open` per second
  float speed = 0;
  float window_time = 0, window_change = 0;  // for the rate
  u32 handle_state = HANDLE_IDLE;
  float handle_amount = 0;
  float handle_base = 0;  // its rotation about y when idle
  s_NOD* portal = nullptr;
  bool portal_closed = false;
  c_Vector3 line_start, line_end, line_direction;  // along the shut leaf, on the ground plane
  float line_height = 0;
  u32 wake_countdown = 0;                         // updates until a still door is updated once more
  std::unique_ptr<s_GM_AiObstaclePoly> obstacle;  // while it is locked
  c_SNDEXT_Portal* sound_portal = nullptr;
  u32 sound = 0;  // definition, see c_GAM_DoorSounds
  bool loop_started = false;
  bool moving_group = false;  // collides as a moving door
  bool gone = false;          // broken or taken away: one gets, sees and hears through
  s_sphere sphere;            // reach of the leaf

  // Players can't without a handle. Soldiers force it in the end: there may be no other way.
  bool CanBeOpened() const { return !gone && (state == DOOR_FREE || state == DOOR_NO_LATCH); }

  // ---- set-up and state ----
  void Init(s_NOD*, u32 index, bool restoring);
  void SetState(u32 state);
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);

  // ---- behaviour ----
  void DoTick(float dt);
  void SetOpenState(float amount);
  void OnPut();  // somewhere else, with its hinge
  bool Impulse(float strength);
  void PlayHandleSound();
  void PlaySound(u32 event, float volume);
  u32 CanUse(const c_Vector3& start, const c_Vector3& segment) const;  // e_GNT_DoorAction, 0 = no
  void SendAction(u32 action, float strength);
  void ApplyAction(const s_MSG_DoorAction& m);
  bool IsNearSphere(const s_sphere&) const;
  void AddAIObstacle();
  void RemoveAIObstacle();
  void UpdatePortal();
  void UpdateSound();
  bool GetLoopSoundParams(float* volume, float* pitch, c_Vector3* position) const;
  bool TestSegment(const c_Vector3& start, const c_Vector3& end, float* factor) const;
  c_Vector3 GetHandlePos() const;  // the door's own without a handle

 private:
  void ReadMotion(float dt);
  void SetFriction(float wanted);
  void TickHandle(float dt);
  void Unlatch();
  void PressHandle();
  void Latch();
  void FindReach();
  void FindLine();
  void OnStage();  // it has gone or come back
  friend class c_GNT_Doors;
};

class c_GNT_Doors {
 public:
  // ---- the list ----
  void Build(bool restoring);
  void CloseAll();
  void CreateSounds();
  void Tick(float dt);
  u32 FindUsable(const c_Vector3& position, const c_Vector3& direction, c_GNT_Door** out);
  u32 Use(const c_Vector3& position, const c_Vector3& direction, float strength, c_GM_player*);
  void OnAction(const s_MSG_DoorAction& m);
  void ReceiveInit(const s_MSG_Doors& m);
  void ReceiveState(const s_MSG_DoorState& m);
  void ResetForRestart();
  void Release();
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);

  // ---- searches, physics events ----
  void BuildTree();
  c_GNT_Door* FindDoor(const s_NOD*);
  c_GNT_Door* FindDoorOnSegment(const c_Vector3& start, const c_Vector3& end);
  void OnPut(const s_NOD*);
  void OnMoving(const s_NOD*);
  void OnResting(const s_NOD*);
  void SaveNet(s_MSG_Doors* out) const;

  std::vector<c_GNT_Door> doors;
  c_OctTree* tree = nullptr;  // over the doors' spheres; null without doors
};
extern c_GNT_Doors GNT_doors;
