// Rigid bodies: what falls, rolls, is pushed, shot at and sleeps. The simulation runs in rounds of fixed length; the
// same start and the same calls give the same result, bit for bit. Every call accepts a null node or one without a
// body.
#pragma once

#include "engine/physics/shapes.h"

struct c_SPO_Walker;

constexpr float TESMOR_ROUND = 0.04f;  // seconds; recordings and messages count rounds, so all machines share this

enum : u32 { TM_GRAVITY = 1, TM_PUSHABLE = 2, TM_HELD = 8, TM_CLIENT = 0x10, TM_DOOR = 0x20 };  // modes of a body
enum : u32 { TE_REST = 1, TE_BOUNDS = 2, TE_CONTACT = 4 };                                      // events it reports
enum : u32 {  // what a callback is told
  TESMOR_WOKE = 1,
  TESMOR_SLEPT = 2,
  TESMOR_CONTACT = 3,  // data: s_Tesmor_contact*
  TESMOR_OUT_OF_SPACE = 4,
  TESMOR_ROUND_BEGINS = 5  // data: float*, length of the round; only for the callback of COM_Tesmor_Init
};
typedef int (*t_TesmorCb)(u32 kind, void* data);

// State of a body as callers read, change and write it back; 184 bytes, read by position in recordings and messages.
struct s_Tesmor_obj_state {
  c_Vector3 pos;                // centre of mass, world
  float rot[4] = {1, 0, 0, 0};  // unit quaternion w, x, y, z
  c_Vector3 lin_vel, ang_vel;   // world
  u32 flags = 0;                // TM_*
  u32 mode = 0;                 // 2: the momenta hold, not the velocities
  c_Vector3 lin_mom, ang_mom;
  float mass = 0;
  u32 col_group = 0;
  float inertia[9] = {};                 // world tensor, rows
  c_Vector3 lin_mom_read, ang_mom_read;  // momenta as GetState gave them: tells whether the caller wrote new ones
  u32 spare[8] = {};
};
static_assert(sizeof(s_Tesmor_obj_state) == 184);

struct s_Tesmor_insert {
  s_NOD* nod = nullptr;
  s_NOD* owner = nullptr;
  u32 col_group = 0;
  u32 event_flags = 0;
  t_TesmorCb cb = nullptr;
  u32 sound_id = 0;
  u32 mode = 0;
};
struct s_Tesmor_contact {
  s_NOD* nod = nullptr;                                 // the one that asked for contact events
  c_Vector3 impulse;                                    // on nod, kg m/s
  c_Vector3 point;                                      // world
  float strength = 0;                                   // length of the impulse
  void (*handler)(u32 count, s_NOD** nodes) = nullptr;  // the callback may set it: gets nod, then all that touched it
};
struct s_Tesmor_Placement {
  c_Vector3 pos;
  float rot[4] = {1, 0, 0, 0};
};

// World and rounds
void COM_Tesmor_Init(void* sound_player, t_TesmorCb round_cb);
void COM_Tesmor_Release();  // removes everything, sends no events
void COM_Tesmor_SetSimulationSpaceBound(const s_bound*);
void COM_Tesmor_SetCollisionGroupsTableItem(u32 i, u32 j, bool collide);
// Groups for 0: what stops characters, 1: what shots and searches find, 2: what group 1 meets.
void COM_ProTesmor_SetGroupHelperValue(u32 index, u32 group_mask);
void COM_Tesmor_DoTick(float dt);
void COM_Tesmor_ShowNow();         // all nodes stand where the last round has put their bodies, not between two rounds
u32 COM_Tesmor_GetNumSimulated();  // awake movable bodies
u32 COM_Tesmor_GetSimulatedList(s_NOD** out, u32 cap);  // returns the full number
u32 COM_Tesmor_GetNumGnaweds();                         // bodies wedged so deeply that they were put to sleep
bool COM_Tesmor_IsGnawed(s_NOD*);

// Bodies
bool COM_Tesmor_Add(const s_Tesmor_insert*);
bool COM_Tesmor_Del(s_NOD*);
bool COM_Tesmor_GetState(s_NOD*, s_Tesmor_obj_state*);  // false = no body, record untouched
bool COM_Tesmor_SetState(s_NOD*, const s_Tesmor_obj_state*, bool move_node);
bool COM_Tesmor_ConvertNodPosIntoPQ(s_NOD*, c_Vector3* pos, float rot[4], const s_BES_PHS_init*);
bool COM_Tesmor_FollowNode(s_NOD*, bool move_node);  // the node was moved: the body too, a door with its hinge
void COM_Tesmor_MoveNode(s_NOD*);                    // what it hangs on was moved: the node goes back to its body
bool COM_Tesmor_GoSleep(s_NOD*);
bool COM_Tesmor_WakeUp(s_NOD*);
bool COM_Tesmor_IsSleeping(s_NOD*);
void COM_Tesmor_EnableSleeping(s_NOD*, bool on);
float COM_Tesmor_GetSpeedBefore(s_NOD*);  // m/s when the last round began, before anybody stopped or pushed it
s_NOD* COM_Tesmor_GetSupport(s_NOD*);     // the one that holds up an awake body; null: the level, or nothing
// Impulses on a node without body go on to the carrier's body, times share; null ends it.
void COM_Tesmor_SetCarrier(s_NOD*, s_NOD* carrier, float share);
bool COM_Tesmor_MakeItStatic(s_NOD*);
bool COM_Tesmor_MakeItDynamic(s_NOD*);
bool COM_Tesmor_ApplyExternalImpulse(s_NOD*, const c_Vector3* impulse, const c_Vector3* world_point);  // kg m/s
void COM_Tesmor_SetExternalForce(s_NOD*, const c_Vector3* force, const c_Vector3* world_point);  // stays until changed
void COM_Tesmor_ComputeLinearMomentum(s_NOD*, const c_Vector3* lin_vel, c_Vector3* out);
void COM_Tesmor_ComputeAngularMomentum(s_NOD*, const c_Vector3* ang_vel, c_Vector3* out);
bool COM_Tesmor_ChangeColGroup(s_NOD*, u32 group);
bool COM_Tesmor_GetObjectEventFlags(s_NOD*, u32* out);
bool COM_Tesmor_SetObjectEventFlags(s_NOD*, u32);
u32 COM_Tesmor_GetFreeSoundID();
c_SPO_Walker* COM_Tesmor_GetObjectSPOWalker(s_NOD*);
u32 COM_Tesmor_SaveObjectState(s_NOD*, void* buf, u32 cap);            // bytes written, 0 = no body or no room
bool COM_Tesmor_LoadObjectState(s_NOD*, const void* data, u32* used);  // null node: only skips the record

// Shapes and searches
bool COM_Tesmor_GetObjectWorldSpaceBBox(s_NOD*, s_bound*);
void COM_Tesmor_GetBboxSize(const s_collision_design*, c_Vector3* size);  // full extents
u32 COM_Tesmor_EnumerateObjectsInSphere(const s_sphere*, s_NOD** out, u32 cap);
// Each pair keeps one cursor: don't nest. Triangles and spheres in world space, shootable faces in node space.
bool COM_Tesmor_EnumObjectFacesFirst(s_NOD*, c_Vector3 tri[3]);
bool COM_Tesmor_EnumObjectFacesNext(c_Vector3 tri[3]);
bool COM_Tesmor_EnumObjectSpheresFirst(s_NOD*, s_sphere*);
bool COM_Tesmor_EnumObjectSpheresNext(s_sphere*);
const c_cface* COM_Tesmor_EnumObjectShootFacesLocalSpaceFirst(s_NOD*, const s_sphere* local);  // those that touch it
const c_cface* COM_Tesmor_EnumObjectShootFacesLocalSpaceNext();
float COM_Tesmor_ComputeCollisionDesignControlSum(const s_collision_design*);
void COM_Tesmor_RebuildCollisionDesignTree(s_collision_design*);  // after vertices or spheres changed
s_collision_design* COM_Tesmor_CreatePlayerColDesign(const s_sphere*, u32 count, u32 material);
void COM_Tesmor_DeleteColDesign(s_collision_design*);  // drops one reference
bool COM_Tesmor_TestObjectColliding(const s_collision_design*, const c_Matrix* node_world, u32 group_mask,
                                    s_NOD* const* only, u32 n);
bool COM_Tesmor_PlaceObjectToGround(s_NOD*, float reach, float max_slope, float yaw, c_Matrix* out);
bool COM_Tesmor_IsSynchroObjectColliding(const s_sphere*);
bool COM_Tesmor_IsObjectColliding(s_NOD*, const s_sphere*);  // by its shape, not by the box around it
u32 COM_Tesmor_ComputeNodExplosionPoints(s_NOD*, const s_sphere*, float spacing, float half, u32 cap, c_Vector3* out,
                                         float* weight);
// p1 gravity (0 = 9.81), p2 air drag per second, p3 end time (0 = until it hits the ground).
void COM_Tesmor_CountTrajectory(const c_Vector3* start, const c_Vector3* vel, float p1, float p2, float step,
                                u32* count, c_Vector3* out, float p3);

// Shots. The filter gets the hit material's table last; true = too thick: keep this hit and report nothing behind it.
typedef bool (*t_TesmorFilter)(s_NOD*, float factor, const s_COM_ColMat_MissileGroup* groups);
enum : u32 {  // which bodies
  FIRE_OTHERS = 1,
  FIRE_SYNC = 2,
  FIRE_SHAPE = 4,  // their boxes or spheres, not the triangles
};
u32 COM_Tesmor_Fire(const c_Vector3* start, const c_Vector3* seg, const s_NOD* ignore, t_TesmorFilter, u32 mode);
u32 COM_Tesmor_FireToObject(s_NOD*, const c_Vector3* start, const c_Vector3* seg, t_TesmorFilter);
u32 COM_Tesmor_GetNumShots();
bool COM_Tesmor_GetShot(u32 i, c_Vector3* normal, float* factor, const s_COM_ColMat_MissileGroup** groups, s_NOD** nod);

// Constraints and the groups of bodies they join
bool COM_Tesmor_AddConstraint(s_NOD* constraint);
bool COM_Tesmor_IsConstraintInserted(s_NOD* constraint);
bool COM_Tesmor_DelConstraint(s_NOD*);  // a constraint's node: this one; a body's node: all on that body
bool COM_Tesmor_EnumAllHingeGroupObjectsByOneOfThem(s_NOD*, s_NOD** out, u32* count);  // count: room in, number out
bool COM_Tesmor_GetObjectHingeGroupPausing(s_NOD*, u32* postponed, u32* forced);       // false = no group

// Placements
void COM_Tesmor_GetRelativePlacement(const s_Tesmor_Placement* a, const s_Tesmor_Placement* b, s_Tesmor_Placement* rel);
void COM_Tesmor_SetRelativePlacement(const s_Tesmor_Placement* a, s_Tesmor_Placement* b, const s_Tesmor_Placement* rel);
void COM_Tesmor_GetRelativePlacement(s_NOD* a, s_NOD* b, s_Tesmor_Placement* rel);
void COM_Tesmor_SetRelativePlacement(s_NOD* a, s_NOD* b, const s_Tesmor_Placement* rel);  // b := rel in a's frame
void COM_Tesmor_InterpolatePlacements(const s_Tesmor_Placement*, const s_Tesmor_Placement*, float t,
                                      s_Tesmor_Placement* out);
void COM_Tesmor_EulerXYZAnglesToQuaternion(float x, float y, float z, float out[4]);
void COM_Tesmor_RotateVector(const c_Vector3* v, const float rot[4], c_Vector3* out);

// Sounds of contacts, asked for by the sound system while they play
bool COM_Tesmor_Sounds_EventGetPosition(const void* ev, c_Vector3* out);
bool COM_Tesmor_Sounds_EventGetVolume(const void* ev, float* out);
bool COM_Tesmor_Sounds_EventGetFrequency(const void* ev, float* out);
void COM_Tesmor_Sounds_EventRelease(const void* ev);
