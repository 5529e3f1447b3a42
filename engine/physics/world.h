// The simulation's own view of bodies, shared by the files of this folder only.
#pragma once

#include <memory>
#include <vector>

#include "engine/physics/bodies.h"
#include "engine/physics/body_tree.h"
#include "engine/physics/solid.h"

constexpr u32 CHARACTER_GROUP = 16;
constexpr float GRAVITY = 9.81f;
constexpr float SPEED_LIMIT = 200, SPIN_LIMIT = 50;

struct s_Motion {
  c_Vector3 lin, ang;
};

// The one way that a door can go. The leaf starts closed, at value 0.
struct s_DoorWay {
  s_Tesmor_door original;  // as the model reader made it, put back when the body leaves the world
  c_Vector3 hinge, axis;   // world; the axis points so that the door opens with growing values
  bool slides = false;
  float open = 0;   // radians or metres when fully open
  float value = 0;  // now
  float speed = 0;
  float friction = 0;
  float inertia = 1;  // kg m2 about the hinge, or kg
  c_Vector3 closed_pos;
  s_Quat closed_rot;
  bool moved = false;  // from where it was built in
};

// The node that a body moves: its own, or for a stage the object that it stands for, so that all stages stay together.
struct s_MovedNode {
  s_NOD* nod = nullptr;
  c_Vector3 scale{1, 1, 1};
  c_Vector3 com;  // the body's centre of mass along this node's axes, in metres
  s_Quat turn;    // this node as seen from the body
};

struct TesmorBody {
  s_NOD* nod = nullptr;
  s_MovedNode moved;
  u32 serial = 0;  // grows with each insertion: the order of everything that must repeat
  u32 leaf = c_BodyTree::NONE;

  // Pose of the centre of mass after the last round, and before it for drawing in between.
  c_Vector3 pos, old_pos;
  s_Quat rot, old_rot;
  s_Axes axes;
  s_Motion motion;
  c_Vector3 force, torque;  // from outside, until changed

  s_collision_design* design = nullptr;  // holds one reference
  c_Vector3 com, scale{1, 1, 1};         // node space; scale of the node
  std::vector<s_Solid> shape;            // relative to the body
  float inner_radius = 0;                // of the ball that a fast body is swept with
  float middle_reach = 0;                // how far the middle of a part lies from the centre of mass
  s_TreeBox box;                         // world

  float mass = 0;  // 0 = immovable
  c_Vector3 inertia, inv_inertia;
  u32 group = 0, events = 0, mode = 0, sound_id = 0;
  t_TesmorCb callback = nullptr;

  bool is_static = false, asleep = false, may_sleep = true;
  bool told_rest = false;  // the last event said that it rests
  bool gnawed = false;
  bool gives_way = false;  // glass that was broken in this round
  bool in_awake = false;   // listed among the simulated ones
  u32 put = 0;             // frame in which a fixed one was put somewhere else, by whom nobody simulates
  double put_time = 0;
  float put_speed = 0;  // m/s that this looked like
  u32 carried = 0;      // frame in which such a one took it along
  u32 carrier = 0;      // the serial of that one
  float still = 0;      // seconds of almost no motion
  float stay = 0;       // seconds near one place, where it may rock a little
  c_Vector3 stay_pos;
  s_Quat stay_rot;
  float came = 0;     // m/s when this round began
  float deepest = 0;  // overlap in this round
  u32 wedged = 0;     // rounds in deep overlap
  u32 slot = 0;       // of its speed in the solver
  u32 island = 0;     // while a round looks for those that sleep together
  std::unique_ptr<s_DoorWay> door;
  c_SPO_Walker* walker = nullptr;
  c_Vector3 linked_pos;  // where the sectors were told last

  bool IsFixed() const { return mass <= 0 || is_static || mode & TM_HELD; }
  bool Simulated() const { return !asleep && !IsFixed(); }
  // Characters stay upright.
  bool Turns() const { return group != CHARACTER_GROUP; }
  s_Solid Solid(u32 i) const {
    const s_Solid& s = shape[i];
    return {pos + axes.ToWorld(s.center), axes, s.half, s.radius};
  }
  c_Vector3 VelocityAt(c_Vector3 r) const { return motion.lin + motion.ang.Cross(r); }
  c_Vector3 Spin(c_Vector3 torque_impulse) const {  // inverse world inertia times a torque
    const c_Vector3 t = axes.ToBody(torque_impulse);
    return axes.ToWorld({t.x * inv_inertia.x, t.y * inv_inertia.y, t.z * inv_inertia.z});
  }
};

struct s_PhysicsWorld {
  bool exists = false;
  std::vector<std::unique_ptr<TesmorBody>> bodies;  // by serial
  std::vector<TesmorBody*> awake;                   // movable ones that are not asleep, and some that no longer are
  c_BodyTree tree;
  s_TreeBox space;
  u32 next_serial = 1, next_sound = 1;
  u8 meets[32][32];
  u32 helper[3];  // masks of groups, see COM_ProTesmor_SetGroupHelperValue
  t_TesmorCb round_callback = nullptr;
  void* sound_player = nullptr;
  float waiting = 0;  // seconds not yet simulated
  u32 frames = 1;     // since the world began
  double time = 0;    // seconds, of all frames
  double last_put_time = 0;
  u32 last_put = 0;  // frame in which any fixed body was
};
extern s_PhysicsWorld physics;

TesmorBody* BodyOf(const s_NOD*);
bool Refuse(const s_NOD*, const char* why);        // logs the first of each reason; always false
TesmorBody* BodyOfSerial(u32 serial);              // null when it has left the world
bool IsBelow(const s_NOD* nod, const s_NOD* top);  // or the node itself; false for a null top
void SetPose(TesmorBody&, c_Vector3 pos, const s_Quat& rot);
void ShowPose(TesmorBody&, c_Vector3 pos, const s_Quat& rot);  // moves the node
void Wake(TesmorBody&);
void PutToSleep(TesmorBody&);
void TellRest(TesmorBody&);  // TESMOR_WOKE or TESMOR_SLEPT, when that has changed since the last one
void GiveImpulse(TesmorBody&, c_Vector3 impulse, c_Vector3 world_point);
void WakeTouching(const TesmorBody&);  // those that may have rested on a body that goes away
void SimulateRound();
void ForgetContacts();                                      // else their impulses would reach bodies of the next world
void MakeShape(TesmorBody&);                                // from its design
s_Solid BoxOf(const s_collision_design&, c_Vector3 scale);  // around all of it
const c_COM_ColMat& MaterialOf(const TesmorBody&);
bool IsGlass(const TesmorBody&);  // a pane or a piece of one
inline bool IsHeldGlass(const TesmorBody& b) { return b.mode & TM_HELD && IsGlass(b); }

// One of the dead who has come to rest: he lies on others, but stops and carries nobody.
inline bool IsLaidOut(const TesmorBody& b) { return b.group == CHARACTER_GROUP && b.is_static; }
inline bool GroupsMeet(const TesmorBody& a, const TesmorBody& b) {
  return physics.meets[a.group & 31][b.group & 31] && !IsLaidOut(a) && !IsLaidOut(b);
}
inline bool InGroups(const TesmorBody& b, u32 mask) { return mask >> (b.group & 31) & 1; }
inline bool StopsCharacters(const TesmorBody& b) {
  return InGroups(b, physics.helper[0]) && (b.IsFixed() || b.mode & TM_PUSHABLE);
}

// `found(body)` for each whose box comes within `grow` of the line.
template <class Found>
void BodiesOnLine(c_Vector3 start, c_Vector3 seg, float grow, Found&& found) {
  const s_LineTest line(start, seg, grow);
  physics.tree.Line(start, seg, grow, [&](TesmorBody* b) {
    if (line.Meets(s_WideBox(b->box))) found(b);
  });
}

// Doors
void MakeDoor(TesmorBody&, s_Tesmor_door&);
void PoseDoor(TesmorBody&);                                        // from the door's value
void DoorFromPose(TesmorBody&, c_Vector3 pos, const s_Quat& rot);  // its value from a pose that somebody gave the leaf
void MoveDoorWay(TesmorBody&, c_Vector3 pos, const s_Quat& rot);   // so that the leaf can be there
void DoorFromMotion(TesmorBody&);                                  // keeps only the motion that the door can make
void MoveDoor(TesmorBody&, float dt);
// What an impulse changes on a body; nothing on a fixed one.
s_Motion Response(const TesmorBody&, c_Vector3 impulse, c_Vector3 torque_impulse);

// Vehicles
void DriveVehicles(float dt);                                           // once per step, before the contacts
void AddVehiclesOn(TesmorBody& below, std::vector<TesmorBody*>* load);  // and wakes them; only their wheels touch it
void ForgetVehicle(s_NOD* root);
void ForgetAllVehicles();

// Constraints
bool AreJoined(const TesmorBody&, const TesmorBody&);
void ForgetConstraintsOf(s_NOD*);
void ForgetAllConstraints();
bool SetHingeFriction(s_NOD* a, s_NOD* b, float friction);  // of the constraint between them; true = there is one

void PlayContactSound(TesmorBody&, c_Vector3 point, float speed, float impulse);
void TickContactSounds(float dt);
void ForgetShots(const s_NOD*);  // null: all
