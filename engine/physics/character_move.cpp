/*
 * Moves characters, each a set of spheres, through level, bodies and other characters.
 * SlideSpheres gathers what lies near into `near`, parts the mover from characters it overlaps,
 * pushes it out of the rest, then sweeps and slides along what it meets; SpheresFit gathers the
 * same way but just tests for overlap. The COL_OBJ and COM_COL functions wrap these two and keep
 * the list of characters. As `near` is shared and refilled by each Gather, one move must end
 * before the next begins, and an s_Stop's index holds only until `near.solids` changes.
 */
#include "engine/physics/character_move.h"

#include <algorithm>
#include <cfloat>

#include "engine/physics/level_search.h"
#include "engine/physics/pushing.h"
#include "engine/physics/sliding.h"
#include "engine/physics/world.h"
#include "engine/scene/node.h"

// What is heavy gives way that much less.
float COL_GetMostImpact(float mass) {
  constexpr float MOST = 0.5f, LIGHT = 200;  // kg
  // Up to 200 kg, and for a mass of 0, the limit is 0.5; 800 kg gives 0.5 * 200 / 800 = 0.125.
  return mass > LIGHT ? MOST * LIGHT / mass : MOST;
}

namespace {
// Sweeps use spheres larger by this much, while overlap is measured without it or with half of it
// taken off. So whoever rests against a wall doesn't count as being inside it.
constexpr float GAP = 0.002f;        // left between a character and whatever stops it
constexpr float SIDE_MARGIN = 0.1f;  // around a move, for what lies beside it
constexpr int MOVES = 5, PUSHES = 8;
constexpr float IMPACT = 0.25f;
constexpr float PARTING = 2;  // m/s at which two characters leave each other's place

std::vector<s_COM_COL_sphdo*> characters;

enum e_Kind : u8 { LEVEL, FIXED, BODY, CHARACTER };

struct s_Obstacle {
  s_Solid solid;
  e_Kind kind;
  TesmorBody* body;
};

// All that lies near one move, gathered once.
struct s_Near {
  std::vector<s_FacePacket> packets;
  std::vector<s_Obstacle> solids;
  u32 lanes = 0;  // used in the last packet

  void Clear() {
    packets.clear();
    solids.clear();
    // Four means full, so that the first Add opens a packet.
    lanes = 4;
  }
  void Add(const s_FacePacket& p, int lane) {
    if (lanes == 4) {
      packets.emplace_back();
      // The searches read all four lanes, so those that stay unfilled must be cleared.
      for (int i = 0; i < 4; i++) packets.back().Clear(i);
      lanes = 0;
    }
    packets.back().CopyLane(int(lanes++), p, lane);
  }
};
s_Near near;  // kept between moves, so that they need no memory

// Covers the spheres at the start and at the end of the way. A radius of 0.3 at x = 0 with a
// margin of 0.1 and a way of +0.2 reaches from -0.4 to 0.6.
s_TreeBox Around(const s_sphere* spheres, u32 count, c_Vector3 at, c_Vector3 way, float margin) {
  s_TreeBox box{{FLT_MAX, FLT_MAX, FLT_MAX}, {-FLT_MAX, -FLT_MAX, -FLT_MAX}};
  for (u32 i = 0; i < count; i++)
    for (int a = 0; a < 3; a++) {
      const float c = spheres[i].center[a] + at[a], r = spheres[i].radius + margin;
      box.lo[a] = std::min(box.lo[a], c - r + std::min(way[a], 0.0f));
      box.hi[a] = std::max(box.hi[a], c + r + std::max(way[a], 0.0f));
    }
  return box;
}

void Gather(const s_TreeBox& box, u32 mask, const s_COM_COL_sphdo* self, u32 without = 0) {
  near.Clear();
  if (mask & COL_MASK_STATIC) {
    LevelTree().InBox(box, CFACE_WALK, [](const s_FacePacket& p, int lanes) {
      for (; lanes; lanes &= lanes - 1) near.Add(p, __builtin_ctz(lanes));
    });
    static std::vector<u32> balls;
    balls.clear();
    if (!LevelBalls().empty()) LevelBallsIn(box, &balls);
    for (u32 b : balls) {
      const s_sphere& s = LevelBalls()[b].sphere;
      near.solids.push_back({s_Solid::Ball(s.center, s.radius), LEVEL, nullptr});
    }
  }
  if (mask & (COL_MASK_STATIC | COL_MASK_BODIES))
    physics.tree.Box(box, [&](TesmorBody* b) {
      // The tree answers with enlarged boxes, so the body's own box is tested again. Fixed bodies
      // go by the static bit of the mask, the others by the one for bodies.
      if (b->serial == without || !StopsCharacters(*b) ||
          !(mask & (b->IsFixed() ? COL_MASK_STATIC : COL_MASK_BODIES)) || !Meets(b->box, box))
        return;
      for (u32 i = 0; i < b->shape.size(); i++) near.solids.push_back({b->Solid(i), b->IsFixed() ? FIXED : BODY, b});
    });
  if (mask & COL_MASK_CHARACTERS)
    for (const s_COM_COL_sphdo* c : characters) {
      // Spheres of the same owner don't get in each other's way.
      if (c == self || (self && c->owner && c->owner == self->owner)) continue;
      for (u32 i = 0; i < c->count; i++) {
        const s_sphere& s = c->sph[i];
        const c_Vector3 reach(s.radius, s.radius, s.radius);
        if (Meets(s_TreeBox{s.center - reach, s.center + reach}, box))
          near.solids.push_back({s_Solid::Ball(s.center, s.radius), CHARACTER, nullptr});
      }
    }
}

struct s_Stop {
  float t = 1;
  c_Vector3 normal;
  i32 solid = -1;  // index, -1 = a level face
  u32 sphere = 0;
};

// The first thing that one of the spheres meets on its way.
bool FirstStop(const s_sphere* spheres, u32 count, c_Vector3 at, c_Vector3 way, s_Stop* stop, bool level_only = false) {
  // One hit is carried through all spheres and obstacles; whatever changed it last gives the
  // normal, the index and the sphere.
  s_SweepHit hit;
  for (u32 i = 0; i < count; i++) {
    const c_Vector3 c = spheres[i].center + at;
    const float r = spheres[i].radius + GAP;
    for (const auto& p : near.packets)
      if (PacketSweep(p, 15, c, r, FLT_MAX, way, &hit) >= 0) {
        stop->normal = hit.normal;
        stop->solid = -1;
        stop->sphere = i;
      }
    for (size_t k = 0; k < near.solids.size(); k++)
      if ((!level_only || near.solids[k].kind == LEVEL) && near.solids[k].solid.Sweep(c, r, FLT_MAX, way, &hit)) {
        stop->normal = hit.normal;
        stop->solid = i32(k);
        stop->sphere = i;
      }
  }
  stop->t = hit.t;
  // The normal doubles as the sign of a hit, which is why callers have to pass a fresh s_Stop.
  return stop->normal.Length2() > 0.5f;
}

// The deepest overlap of all spheres, measured with `gap` around them.
float Deepest(const s_sphere* spheres, u32 count, c_Vector3 at, float gap, s_Stop* stop) {
  float deepest = 0;
  const auto found = [&](float depth, c_Vector3 n, i32 solid, u32 sphere) {
    if (depth > deepest) {
      deepest = depth;
      *stop = {0, n, solid, sphere};
    }
  };
  for (u32 i = 0; i < count; i++) {
    const c_Vector3 c = spheres[i].center + at;
    const float r = spheres[i].radius + gap;
    for (const auto& p : near.packets) {
      const v4 away = PacketAway(p, Same(c) - Load(p.corner));
      const f4 dist2 = Dot(away, away);
      for (int lanes = Bits(Less(dist2, Same(r * r))); lanes; lanes &= lanes - 1) {
        const int k = __builtin_ctz(lanes);
        const float dist = std::sqrt(dist2[k]);
        // With its centre on the face a sphere has no direction away from it, so the face's own
        // normal serves.
        const c_Vector3 n =
            dist > 1e-6f ? c_Vector3(away.x[k], away.y[k], away.z[k]) * (1 / dist) : LevelFace(p.Face(k)).n;
        found(r - dist, n, -1, i);
      }
    }
    for (size_t k = 0; k < near.solids.size(); k++) {
      c_Vector3 n;
      const float dist = near.solids[k].solid.Distance(c, &n);
      found(r - dist, n, i32(k), i);
    }
  }
  return deepest;
}

// Somebody else in the same place is no wall: what pushes out of a wall would throw one of the two into the air or
// through the next wall. So they stop no longer, and the answer tells how deep and to which side they have to part.
float OverlapWithCharacters(const s_sphere* spheres, u32 count, c_Vector3 at, c_Vector3 way, c_Vector3* aside) {
  // This removes entries from `near.solids` and so shifts the indices: it belongs right after a
  // Gather, before any stop is looked for.
  float deepest = 0;
  std::erase_if(near.solids, [&](const s_Obstacle& other) {
    if (other.kind != CHARACTER) return false;
    float depth = 0;
    for (u32 i = 0; i < count; i++) {
      c_Vector3 normal, away = spheres[i].center + at - other.solid.center;
      depth = std::max(depth, spheres[i].radius - other.solid.Distance(spheres[i].center + at, &normal));
      // They part sideways only. If one is right above the other, the mover's own way gives the
      // side, and failing that the x axis.
      away.z = 0;
      if (depth <= deepest) continue;
      deepest = depth;
      *aside = away.Length2() > 1e-4f ? away : c_Vector3(way.x, way.y, 0);
    }
    return depth > 0;
  });
  if (aside->Length2() < 1e-12f) *aside = {1, 0, 0};
  aside->Normalize();
  return deepest;
}

void Note(const s_Stop& stop, c_Vector3 place, c_Vector3 stopped, s_COL_past_info* info) {
  if (!info) return;
  const s_Obstacle* o = stop.solid < 0 ? nullptr : &near.solids[size_t(stop.solid)];
  if (!o || o->kind == LEVEL || o->kind == FIXED) info->touch_static = true;
  if (o && o->kind == BODY) info->touch_body = true;
  if (o && o->kind == CHARACTER) info->touch_char = true;
  // The flags above are set even when the list is full. A node is listed once, with its first
  // contact.
  if (!o || !o->body || info->count >= COL_PAST_CONTACTS) return;
  for (u32 i = 0; i < info->count; i++)
    if (info->c[i].nod == o->body->nod) return;
  // The velocity that was lost, scaled and limited. Losing 4 m/s to a body of 400 kg gives 4 *
  // 0.25 = 1, cut to 0.5, then halved for the mass: 0.25.
  c_Vector3 impact = stopped * IMPACT;
  const float length = impact.Length(), most = COL_GetMostImpact(0), heavy = COL_GetMostImpact(o->body->mass) / most;
  if (length > most) impact *= most / length;
  impact *= heavy;
  info->c[info->count].nod = o->body->nod;
  info->c[info->count].pos = place;
  info->c[info->count].impact = impact;
  info->count++;
}

// Takes the part out of `v` that goes into the surfaces met so far: slides along one, into the crease of two, stops at
// three.
c_Vector3 Clip(c_Vector3 v, const c_Vector3* normals, int count) {
  // The tolerance grows with the length, so that rounding doesn't make a slide along a surface
  // count as going in. A zero vector enters nothing.
  const auto enters = [&](c_Vector3 d, int skip1, int skip2) {
    for (int i = 0; i < count; i++)
      if (i != skip1 && i != skip2 && d.Dot(normals[i]) < -1e-4f * d.Length()) return true;
    return false;
  };
  if (!enters(v, -1, -1)) return v;
  // The newest surface is tried first; a slide is good only if it enters none of the others.
  for (int i = count - 1; i >= 0; i--) {
    if (v.Dot(normals[i]) >= 0) continue;
    const c_Vector3 slid = v - normals[i] * v.Dot(normals[i]);
    if (!enters(slid, i, -1)) return slid;
  }
  for (int i = count - 1; i > 0; i--)
    for (int k = i - 1; k >= 0; k--) {
      // With a floor (0, 0, 1) and a wall (-1, 0, 0), a way of (1, 1, -1) fails along either one,
      // since the other is in its way. Their crease runs along y and leaves (0, 1, 0).
      c_Vector3 crease = normals[i].Cross(normals[k]);
      if (crease.Length2() < 1e-6f) continue;
      crease.Normalize();
      const c_Vector3 slid = crease * crease.Dot(v);
      if (!enters(slid, i, k)) return slid;
    }
  return {};
}

// What has moved into somebody must not press him through the ground or a wall.
c_Vector3 WayOut(const s_sphere* spheres, u32 count, c_Vector3 at, const s_Stop& stop, float depth) {
  // Level surfaces push out by the full depth. Bodies and characters push by SIDE_MARGIN at most,
  // which is as far as obstacles were gathered, and no farther than the first level surface on
  // that way.
  const bool by_body = stop.solid >= 0 && near.solids[size_t(stop.solid)].kind != LEVEL;
  const c_Vector3 out = stop.normal * (by_body ? std::min(depth + GAP, SIDE_MARGIN) : depth + GAP);
  s_Stop wall;
  return by_body && FirstStop(spheres, count, at, out, &wall, true) ? out * std::max(wall.t, 0.0f) : out;
}

// Where it touches.
c_Vector3 Touch(s_Slide* slide, const s_sphere& s, c_Vector3 normal) {
  // The point of the sphere's surface that faces the obstacle. It uses slide->pos, so the position
  // has to be brought up to the contact first.
  const c_Vector3 place = slide->pos + s.center - normal * s.radius;
  slide->touched = true;
  // Further normals are dropped once the list is full, but `touched` still holds.
  if (slide->normals < s_Slide::NORMALS) {
    slide->normal[slide->normals] = normal;
    slide->place[slide->normals++] = place;
  }
  return place;
}
}  // namespace

// Works on `way`, the distance still to go, and on the velocity side by side: both are clipped by
// the same surfaces, but the way may also hold a push away from another character that must not
// become speed.
s_Slide SlideSpheres(const s_sphere* spheres, u32 count, c_Vector3 at, c_Vector3 velocity, float dt, u32 mask,
                     const s_COM_COL_sphdo* self, s_COL_past_info* info, u32 without) {
  s_Slide slide;
  slide.pos = at;
  slide.velocity = velocity;
  c_Vector3 way = velocity * dt;
  Gather(Around(spheres, count, at, way, SIDE_MARGIN), mask, self, without);
  const auto note = [&](const s_Stop& stop, c_Vector3 stopped) {
    Note(stop, Touch(&slide, spheres[stop.sphere], stop.normal), stopped, info);
  };

  c_Vector3 aside;
  if (const float depth = OverlapWithCharacters(spheres, count, at, way, &aside); depth > 0) {
    slide.touched = true;
    if (info) info->touch_char = true;
    // Takes away just the part of the velocity that goes towards the other character; walking off
    // stays possible.
    slide.velocity -= aside * std::min(slide.velocity.Dot(aside), 0.0f);
    // With an overlap of 0.3 m and a tick of 0.02 s they part by 2 * 0.02 = 0.04 m instead of
    // 0.302 m at once.
    way = slide.velocity * dt + aside * std::min(depth + GAP, PARTING * dt);
  }

  // The spheres first leave whatever they are in, by their own size at most, so that nobody is thrown through a wall.
  c_Vector3 gathered = at;
  for (int i = 0; i < PUSHES; i++) {
    s_Stop stop;
    const float depth = Deepest(spheres, count, slide.pos, 0, &stop);
    if (depth <= 0) break;
    note(stop, {});
    slide.pos += WayOut(spheres, count, slide.pos, stop, depth);
    // Obstacles were gathered 0.1 m around the spheres. Once these have been pushed by half of
    // that, the surroundings are gathered anew, or the next push could miss something.
    if (slide.pos.Dist2(gathered) < 0.25f * SIDE_MARGIN * SIDE_MARGIN) continue;
    gathered = slide.pos;
    Gather(Around(spheres, count, slide.pos, way, SIDE_MARGIN), mask, self, without);
    // The new Gather has brought the overlapping characters back as obstacles. They are removed
    // again; the direction found here isn't used.
    OverlapWithCharacters(spheres, count, slide.pos, way, &aside);
  }

  c_Vector3 met[MOVES];
  for (int i = 0; i < MOVES && way.Length2() > 1e-12f; i++) {
    s_Stop stop;
    if (!FirstStop(spheres, count, slide.pos, way, &stop)) {
      slide.pos += way;
      break;
    }
    // Moves up to the contact before noting it, as Touch reads the position.
    slide.pos += way * stop.t;
    met[i] = stop.normal;
    const c_Vector3 left = Clip(slide.velocity, met, i + 1);
    note(stop, slide.velocity - left);
    slide.velocity = left;
    // A way of 0.1 m stopped at t = 0.4 has 0.06 m left to slide. `met` keeps the earlier surfaces
    // too, so that a slide along one doesn't lead back into another. What is left after MOVES
    // rounds is dropped.
    way = Clip(way * (1 - stop.t), met, i + 1);
  }
  // The last word: never end inside anything that the start was free of.
  s_Stop stop;
  // If the start was already inside something, going back wouldn't help and the result stands.
  // Half the gap is forgiven in both tests.
  if (Deepest(spheres, count, slide.pos, -0.5f * GAP, &stop) > 0 &&
      Deepest(spheres, count, at, -0.5f * GAP, &stop) <= 0) {
    slide.pos = at;
    slide.velocity = {};
  }
  return slide;
}

bool SpheresFit(const s_sphere* spheres, u32 count, c_Vector3 at, u32 mask, const s_COM_COL_sphdo* self) {
  // No way and no margin: just what the spheres touch where they are. Characters count as
  // obstacles here if the mask asks for them.
  Gather(Around(spheres, count, at, {}, 0), mask, self);
  s_Stop stop;
  return Deepest(spheres, count, at, -0.5f * GAP, &stop) <= 0;
}

s_COL_obj* COL_OBJ_Create(float radius) {
  auto* o = new s_COL_obj;
  o->count = 1;
  o->own = true;
  o->sph = new s_sphere[1]{{{}, radius}};
  return o;
}

void COL_OBJ_Release(s_COL_obj* o) {
  // Spheres are freed only if the object owns them, as those from COL_OBJ_Create do. Null is
  // accepted.
  if (o && o->own) delete[] o->sph;
  delete o;
}

void COL_OBJ_SetPos(s_COL_obj* o, const c_Vector3* v) { o->pos = *v; }
void COL_OBJ_SetDir(s_COL_obj* o, const c_Vector3* v) { o->dir = *v; }
void COL_OBJ_GetPos(const s_COL_obj* o, c_Vector3* v) { *v = o->pos; }

bool COL_OBJ_DoTick(s_COL_obj* o, float dt, const s_COM_COL_sphdo* self, s_COL_past_info* info, bool pass_bodies) {
  if (info) *info = {};
  // Written as a negation so that a NaN time is refused as well.
  if (!IsPlace(o->pos) || !IsPlace(o->dir) || !(dt > 0 && dt < 100)) {
    o->dir = {};
    return Refuse(nullptr, "was to move without a place or a speed");
  }
  const u32 mask = pass_bodies ? COL_MASK_STATIC : COL_MASK_STATIC | COL_MASK_BODIES | COL_MASK_CHARACTERS;
  const c_Vector3 wanted = o->dir * dt;
  const s_Slide slide = SlideSpheres(o->sph, o->count, o->pos, o->dir, dt, mask, self, info);
  // Blocked means that it touched something and got less than a tenth of the way: under 0.01 m of
  // a wanted 0.1 m. Standing still on purpose doesn't count.
  if (info) info->blocked = slide.touched && (slide.pos - o->pos).Length() < 0.1f * wanted.Length();
  o->pos = slide.pos;
  o->dir = slide.velocity * dt;
  return slide.touched;
}

bool COL_OBJ_NoCollideStatic(const s_COL_obj* o, u32 group, u32 mask, const s_COM_COL_sphdo* self) {
  if (!IsPlace(o->pos)) return false;
  // The sphere around a whole stance is quicker to clear than its parts.
  if (self && group >= 1 && group <= 3 && self->stance[group - 1].radius > 0 &&
      SpheresFit(&self->stance[group - 1], 1, o->pos, mask, self))
    return true;
  // A stance sphere that doesn't fit proves nothing, because it also covers room that the parts
  // leave empty, so the parts decide.
  return SpheresFit(o->sph, o->count, o->pos, mask, self);
}

bool COM_COL_SphDO_CollideStatic(const s_COM_COL_sphdo* c, u32 mask) {
  // These spheres are already in world space, hence the zero offset. Null collides with nothing.
  return c && !SpheresFit(c->sph, c->count, {}, mask, c);
}

void COM_COL_SphDO_Add(s_COM_COL_sphdo* c) {
  // Adding twice has no effect. The list holds plain pointers that Gather follows, so a character
  // must be removed before it is destroyed.
  if (c && std::find(characters.begin(), characters.end(), c) == characters.end()) characters.push_back(c);
}

void COM_COL_SphDO_Remove(s_COM_COL_sphdo* c) { std::erase(characters, c); }

// Grows one sphere over the others in turn; the result holds them all but depends on their order
// and need not be the smallest. Without spheres it stays at its default.
void Calculate_BSphere_spheres(const s_sphere* spheres, u32 count, s_sphere* out) {
  *out = {};
  for (u32 i = 0; i < count; i++) {
    const s_sphere& s = spheres[i];
    if (i == 0) {
      *out = s;
      continue;
    }
    c_Vector3 to = s.center - out->center;
    const float dist = to.Length();
    if (dist + s.radius <= out->radius) continue;
    if (dist + out->radius <= s.radius) {
      *out = s;
      continue;
    }
    const float radius = (dist + s.radius + out->radius) * 0.5f;
    // Spheres of radius 1 at 0 and at 4 give a radius of (4 + 1 + 1) / 2 = 3 and move the centre
    // by 2, covering -1 to 5. `dist` can't be 0 here, since one sphere would then hold the other
    // and be dealt with above.
    out->center += to * ((radius - out->radius) / dist);
    out->radius = radius;
  }
}
