// Missiles and the record of a shot: who fired what from where, and what it met. The firing client, the server and all
// others trace the same record, each with its own share of effects and damage.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "game/core/messages/fixed_list.h"

class c_GM_player;

struct s_GM_MissileType {
  float damage = 0, damage_factor = 0;  // the factor holds for each ten metres
  float object_value = 0;               // for the scripts of objects
  float range = 0;
  float speed = 0;                         // not 0: a script throws it, it is no shot
  i32 drop_ext = 0;                        // sizes of the impact's particles, 0 to 2
  u32 trace = 0;                           // style of the tracer, 0 = none
  i32 group = 0;                           // how surfaces answer it
  float piercing = 0, piercing_range = 0;  // energy of a shot: between the first and their sum
  float moment = 0;                        // on objects
  float hit_impulse = 0;                   // on characters

  float GetDamage(float distance, float energy_share) const;
};

struct s_GM_ShotRequest {
  u32 missile = 0;
  c_GM_player* shooter = nullptr;
  c_Vector3 start, direction;  // a unit vector, and some spread
  bool tracer = false;
  bool first_event = false;  // of the frame
  bool has_sound = false;
};

struct s_GM_ShotHead {
  u32 shooter = 0;  // player id, 0 = nobody
  u32 missile = 0;
  bool has_sound = false, first_event = false, tracer = false;
  c_Vector3 start;
};
template <class IO>
void Layout(IO& io, s_GM_ShotHead& h) {
  io.Bits(h.shooter, 12);
  io.Bits(h.missile, 6);
  io.Bits(h.has_sound, 1);
  io.Bits(h.first_event, 1);
  io.Bits(h.tracer, 1);
  io.Packed(h.start);
}

enum e_GM_ShotTag : u32 {
  SHOT_HIT = 0,
  SHOT_LAST_HIT = 1,  // ends the record, like the end point
  SHOT_POINT = 2,
  SHOT_END = 3,
  SHOT_OBJECT = 4,  // a movable object; the shot goes on behind it
  SHOT_ENERGY = 5,
  SHOT_CLOSED = 6,  // no end point was written
};

struct s_GM_ShotSurfaces {  // what a segment of the path touched
  bool scene = false, water = false, object = false;
};
template <class IO>
void Layout(IO& io, s_GM_ShotSurfaces& s) {
  io.Bits(s.scene, 1);
  io.Bits(s.water, 1);
  io.Bits(s.object, 1);
}

struct s_GM_ShotPoint {
  c_Vector3 point;
  s_GM_ShotSurfaces surfaces;
};
template <class IO>
void Layout(IO& io, s_GM_ShotPoint& p) {
  io.Packed(p.point);
  Layout(io, p.surfaces);
}

struct s_GM_ShotHit {
  u32 victim = 0, part = 0;
  float damage = 0;
  u32 missile = 0, weapon = 0;
  c_Vector3 point;
};
template <class IO>
void Layout(IO& io, s_GM_ShotHit& h) {
  io.Bits(h.victim, 12);
  io.Bits(h.part, 3);
  io.Packed(h.damage);
  io.Bits(h.missile, 6);
  io.Bits(h.weapon, 8);
  io.Packed(h.point);
}

struct s_GM_ShotItem {
  u32 tag = SHOT_CLOSED;  // e_GM_ShotTag; others carry nothing
  s_GM_ShotPoint to{};    // of a last hit only the surfaces
  s_GM_ShotHit hit{};
  float energy = 0, range = 0;

  bool IsLast() const { return tag == SHOT_LAST_HIT || tag == SHOT_END || tag == SHOT_CLOSED; }
};

struct s_GM_shot {
  static constexpr u32 ITEMS = 168;  // more than a trace can meet in all its passes
  s_GM_ShotHead head;
  c_GNT_FixedList<s_GM_ShotItem, ITEMS> items;  // the last one, and no other, says that it is the last
};
template <class IO>
void Layout(IO& io, s_GM_shot& shot);

enum e_GM_ShotOption : u32 {
  SHOT_O_REPLAY = 1,  // longer segments, and only the surfaces that the record names
  SHOT_O_PUSH_OBJECTS = 2,
  SHOT_O_TRACER = 4,
  SHOT_O_WRITE_ENERGY = 8,
  SHOT_O_TRACE = 0x10,  // everything on the way is searched, not only what the record names
  SHOT_O_IMPACTS = 0x20,
  SHOT_O_SYNC_OBJECTS = 0x100,
  SHOT_O_OBJECT_IMPACTS = 0x200,
  SHOT_O_PUSH_SYNC_OBJECTS = 0x400,
  SHOT_O_WRITE_OBJECTS = 0x800,
  SHOT_O_PLAYERS = 0x1000,
  SHOT_O_DAMAGE = 0x2000,
  SHOT_O_BLOOD = 0x4000,
  SHOT_O_WRITE_HITS = 0x8000,
  SHOT_O_FLYBY = 0x10000,
  SHOT_O_ALERT = 0x20000,
  SHOT_O_SHOW_WEAPON = 0x40000,
  SHOT_O_HEARING = 0x80000,
  SHOT_O_PUSH_FAR_OBJECTS = 0x100000,
  SHOT_O_STATISTICS = 0x200000,
};
// All that becomes of a shot, and who sees to which share of it.
constexpr u32 SHOT_SINGLE = SHOT_O_PUSH_OBJECTS | SHOT_O_TRACER | SHOT_O_TRACE | SHOT_O_IMPACTS | SHOT_O_SYNC_OBJECTS |
                            SHOT_O_OBJECT_IMPACTS | SHOT_O_PUSH_SYNC_OBJECTS | SHOT_O_PLAYERS | SHOT_O_DAMAGE |
                            SHOT_O_BLOOD | SHOT_O_FLYBY | SHOT_O_ALERT | SHOT_O_PUSH_FAR_OBJECTS;
constexpr u32 SHOT_FIRING_SERVER = SHOT_O_PUSH_OBJECTS | SHOT_O_TRACER | SHOT_O_WRITE_ENERGY | SHOT_O_TRACE |
                                   SHOT_O_SYNC_OBJECTS | SHOT_O_WRITE_OBJECTS | SHOT_O_PLAYERS | SHOT_O_BLOOD |
                                   SHOT_O_WRITE_HITS | SHOT_O_FLYBY | SHOT_O_PUSH_FAR_OBJECTS;  // a dedicated one
constexpr u32 SHOT_FIRING_CLIENT = SHOT_FIRING_SERVER | SHOT_O_IMPACTS | SHOT_O_OBJECT_IMPACTS;
constexpr u32 SHOT_SERVER_REPLAY = SHOT_O_SYNC_OBJECTS | SHOT_O_PUSH_SYNC_OBJECTS | SHOT_O_DAMAGE | SHOT_O_ALERT |
                                   SHOT_O_HEARING | SHOT_O_STATISTICS;  // of a client's record
constexpr u32 SHOT_DEDICATED_REPLAY = SHOT_O_REPLAY | SHOT_O_PUSH_OBJECTS | SHOT_O_TRACER | SHOT_O_SYNC_OBJECTS |
                                      SHOT_O_OBJECT_IMPACTS | SHOT_O_FLYBY | SHOT_O_SHOW_WEAPON;
constexpr u32 SHOT_CLIENT_REPLAY = SHOT_DEDICATED_REPLAY | SHOT_O_IMPACTS;  // of the server's record

struct s_GM_ShotReport {  // for those who pass a shot on
  static constexpr u32 POINTS = 10, VICTIMS = 64;
  s_GM_ShotHead head;
  u32 point_count = 0;
  c_Vector3 points[POINTS];
  u32 victim_count = 0;
  u32 victims[VICTIMS] = {};  // player ids
};
