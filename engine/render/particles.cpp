/*
 * Keeps two lists: particles that move, age and get drawn, and lasting effects that feed new
 * particles into the first list. Direct calls and the tick of lasting effects both end in Start,
 * which turns each look of an effect type into particles. PTC_DoTick moves them and drops the old
 * ones, PTC_Render sorts and draws one layer of them. A particle points into the table of types,
 * so the particles must be gone before that table is read anew or released. Only lasting effects
 * are saved.
 */
#include "engine/render/particles.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/files/block_fields.h"
#include "engine/physics/level_faces.h"
#include "engine/render/billboards.h"
#include "engine/render/effect_types.h"
#include "engine/render/fading.h"
#include "engine/render/saved_effects.h"
#include "engine/render/scene_draw.h"
#include "engine/render/scene_view.h"
#include "engine/render/shading.h"
#include "engine/render/sprites.h"
#include "engine/scene/node.h"
#include "engine/script/script.h"

namespace {

constexpr size_t MOST_PARTICLES = 6000, MOST_LASTING = 256;
constexpr float SHORTEST_INTERVAL = 0.02f;  // seconds

struct s_Particle {
  const s_TEFFSub* look;
  u32 number;  // of the look inside its effect
  c_Vector3 pos, speed;
  float age, life, size, grow, turn, spin;
  u8 layer;
  float ground;  // its height where the effect began
  float light;   // clouds of puffs that are all alike would look like balls
};
struct s_Lasting {  // an effect that starts anew every `interval`
  u32 type;
  s_NOD* nod;
  bool bound;  // to a node that may go away
  c_Vector3 offset;
  float left, interval, wait, size, factor;
  bool node_space;
  u8 layer;
  s_SCR_Maker maker{};
};

std::vector<s_Particle> particles;
std::vector<s_Lasting> lasting;
s_CRT_Rand dice;  // of its own: what is only seen must not change what the game rolls

c_Vector3 AnyWay() {
  c_Vector3 v{dice.Symmetric(1), dice.Symmetric(1), dice.Symmetric(1)};
  v.Normalize();
  return v;
}

struct s_Start {
  c_Vector3 pos;
  c_Vector3 push;  // where most of it goes, zero = all ways
  float size = 1, factor = 1;
  u8 layer = 0;
};

// The line starts a little above the place, so an effect that begins just under a floor still
// finds it. A hit comes back as a share of the line: from 10.3 with a share of 0.4 the ground is
// at 8.3. With no hit the lowest float stands for no ground at all.
float GroundBelow(const c_Vector3& pos) {
  constexpr float ABOVE = 0.3f, DEEPEST = 5;
  const c_Vector3 from = pos + c_Vector3(0, 0, ABOVE), way(0, 0, -DEEPEST);
  float share = 1;
  const bool found = COL_GetLineFirstCollision(&from, &way, &share, nullptr);
  return found ? from.z + way.z * share : -std::numeric_limits<float>::max();
}

void Start(u32 type, const s_Start& at) {
  if (!type || type >= std::size(teff) || !teff[type].sub || !IsFinite(at.pos)) return;
  // A size or factor that is not finite counts as 1, because a NaN would pass through clamp
  // unchanged.
  const float size = IsFinite(at.size) ? std::clamp(at.size, 0.0f, 50.0f) : 1;
  const float factor = IsFinite(at.factor) ? std::clamp(at.factor, 0.0f, 50.0f) : 1;
  const float ground = GroundBelow(at.pos);
  for (u32 i = 0; i < teff[type].nsub; i++) {
    const s_TEFFSub& look = teff[type].sub[i];
    // The limit holds for all effects together. Once it is reached the rest of this effect is left
    // out, and no older particle makes room.
    for (u32 n = 0; n < look.count && particles.size() < MOST_PARTICLES; n++) {
      s_Particle p;
      p.look = &look;
      p.number = i;
      p.pos = at.pos + AnyWay() * (look.size * 0.3f * size);
      const float speed = look.speed * factor * (0.4f + 0.6f * dice.Share());
      // The three parts are added without normalizing, so a push changes how fast the particles
      // leave as well as where they go.
      p.speed = (AnyWay() * look.spread + look.dir * 0.5f + at.push) * speed;
      p.age = 0;
      p.life = look.life * (1 + dice.Symmetric(look.life_random));
      p.size = look.size * size * (0.75f + 0.5f * dice.Share());
      p.grow = look.grow * size;
      p.turn = dice.Symmetric(PI);
      p.spin = dice.Symmetric(1);
      p.layer = at.layer;
      p.ground = ground;
      p.light = look.glow ? 1 : 1 + 0.28f * dice.Symmetric(1);
      particles.push_back(p);
    }
  }
}

u32 Between(u32 a, u32 b, float t) {
  u32 out = 0;
  for (u32 shift = 0; shift < 32; shift += 8) {
    const float x = static_cast<float>(a >> shift & 255), y = static_cast<float>(b >> shift & 255);
    out |= static_cast<u32>(x + (y - x) * t) << shift;
  }
  return out;
}

// Red, green and blue take light[0], light[1] and light[2], and alpha stays. Light above 1 can
// overshoot, so 200 times 1.5 is cut to 255 and does not spill into the next byte.
u32 Lit(u32 argb, const c_Vector3& light) {
  u32 out = argb & 0xFF000000;
  for (int i = 0; i < 3; i++) {
    const int shift = 16 - 8 * i;
    out |= std::min(static_cast<u32>(static_cast<float>(argb >> shift & 255) * light[i]), 255u) << shift;
  }
  return out;
}

// Runs when a node is released, so that no lasting effect reads its matrix afterwards. Particles
// already started go on, since they hold no node.
void ForgetNode(s_NOD* nod) {
  std::erase_if(lasting, [nod](const s_Lasting& l) { return l.bound && l.nod == nod; });
}

}  // namespace

void PTC_Init() {
  BES_AddReleaseListener(ForgetNode);
  particles.clear();
  TEF_Load();
}

void PTC_Release(bool final) {
  particles.clear();
  lasting.clear();
  if (final) TEF_Release();
}

void PTC_DoTick(float dt) {
  // Written this way round a NaN fails too; it would otherwise spread into every place and speed.
  if (!(dt > 0)) return;
  for (s_Particle& p : particles) {
    p.age += dt;
    p.speed.z -= p.look->gravity * dt;
    // Without the lower bound a long step would turn the particle round: drag 3 and dt 0.5 would
    // give -0.5.
    p.speed *= std::max(0.0f, 1 - p.look->drag * dt);
    p.pos += p.speed * dt;
    p.size = std::max(0.0f, p.size + p.grow * dt);
    p.turn += p.spin * dt;
  }
  std::erase_if(particles, [](const s_Particle& p) { return p.age >= p.life; });
}

void PTC_Create_Static(u32 type, const c_Vector3& pos, float size, float factor) {
  Start(type, {pos, {}, size, factor, 0});
}

void PTC_Create_RotatedZ(u32 type, const c_Vector3& pos, float angle, float size, float size2) {
  if (!IsFinite(angle)) angle = 0;
  // Angle 0 sends the particles along +y, a quarter turn along +x, and always slightly up. size2
  // goes into `factor`, so it scales the speed and not the size.
  Start(type, {pos, {std::sin(angle), std::cos(angle), 0.2f}, size, size2, 0});
}

u32 PTC_Count() { return static_cast<u32>(particles.size()); }

void PTC_Render(int layer) {
  if (!I3D_driver || particles.empty()) return;
  s_I3D_ViewSettings view;
  I3D_driver->GetViewSettings(&view);
  const i32 preview = view.particles;
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  // Of its size before the eye: a cloud that one stands in would darken all or nothing from one step to the next.
  constexpr float GONE = 0.3f, WHOLE = 0.6f;
  std::vector<std::pair<float, const s_Particle*>> order;
  for (const s_Particle& p : particles) {
    // A preview of -1 shows all looks, another number only the look with that place inside its
    // effect.
    if (p.layer != layer || (preview != -1 && preview != static_cast<i32>(p.number))) continue;
    const s_sphere sphere{p.pos, p.size};
    const float depth = (p.pos - camera.pos).Dot(camera.dir);
    // Besides dropping what is behind the eye, this keeps depth above zero for the divisions
    // below, even for a particle that has shrunk to size 0.
    if (depth > p.size * GONE && REN_sphere_visible(&sphere)) order.push_back({depth, &p});
  }
  // Farthest first, so that nearer particles blend over those behind them.
  std::sort(order.begin(), order.end(), [](auto& a, auto& b) { return a.first > b.first; });
  const I3D_TEX soft = SPR_Get(I3D_driver, e_Sprite::puff), round = SPR_Get(I3D_driver, e_Sprite::disc);
  const u32 depth_test = I3D_driver->GetRenderState(I3D_RS_ZTEST);
  if (layer) I3D_driver->SetRenderState(I3D_RS_ZTEST, 0);  // what the hands make is never behind a wall
  // The pull is also held to the particle's size and to half its depth, so it never reaches the
  // eye. Size 2 at depth 10 is pulled by 1 and drawn at 0.9 of its distance and width.
  constexpr float MOST_PULL = 1;                           // metres
  c_Billboards quads;
  for (const auto& [depth, p] : order) {
    const bool small = p->look->size < 0.1f || p->look->glow;
    // A wall would cut a large particle that touches it. Drawn nearer and smaller it looks the same and stays whole.
    const float nearer = 1 - std::min(p->size, std::min(depth * 0.5f, MOST_PULL)) / depth;
    // Fades in between the two bounds: a particle of size 2 is gone at depth 0.6, half there at
    // 0.9 and whole from 1.2 on.
    const float share = depth < p->size * WHOLE ? (depth / p->size - GONE) / (WHOLE - GONE) : 1;
    c_Vector3 light(1, 1, 1);
    if (!p->look->glow) {
      const s_ShadeLight* lamps[8];
      const u32 n = SHD_Reaching({p->pos, p->size}, nullptr, lamps, std::size(lamps));
      light = SHD_ShareOfDay(p->pos, {lamps, n}) * p->light;
    }
    const u32 colour = Lit(Between(p->look->colour, p->look->colour2, p->age / p->life), light);
    // The size is a radius, as in the sphere test above, hence the doubling for the width.
    quads.AddAbove(p->ground, camera.pos + (p->pos - camera.pos) * nearer, p->size * 2 * nearer, p->turn,
                   I3D_Faded(colour, share), small ? round : soft, p->look->glow ? I3D_MODE_GLOW : I3D_MODE_PLAIN);
  }
  quads.Draw();
  I3D_driver->SetRenderState(I3D_RS_ZTEST, depth_test);
}

void COM_Create_PtcExt(u32 type, s_NOD* nod, float duration, float interval, float size, float factor, bool node_space,
                       const c_Vector3* at, bool fpv) {
  // A duration of 0 is allowed and gives exactly one start: the first wait is 0, and the tick
  // removes ended effects only after starting those that are due.
  if (lasting.size() >= MOST_LASTING || (!nod && !at) || !(duration >= 0)) return;
  s_Lasting l{type, nod,    nod != nullptr, at ? *at : c_Vector3(), duration, std::max(interval, SHORTEST_INTERVAL), 0,
              size, factor, node_space,     static_cast<u8>(fpv)};
  lasting.push_back(l);
}

void COM_PtcExt_DoTick(float dt) {
  if (!(dt > 0)) return;
  for (s_Lasting& l : lasting) {
    l.left -= dt;
    l.wait -= dt;
    if (l.wait > 0) continue;
    // Set anew and not added to, so time that was missed is dropped. A tick of 0.5 s with an
    // interval of 0.1 s starts the effect once, not five times.
    l.wait = l.interval;
    s_Start at{l.offset, {}, l.size, l.factor, l.layer};
    if (l.nod) {
      const c_Matrix& world = REN_WorldMatrix(l.nod);
      // With a node the offset is in the node's space, without one it is a place in the world.
      GAM_MAT_TransformPoint(&at.pos, l.offset, world);
      // A particle in the node's space leaves along the node's own front.
      if (l.node_space) {
        at.push = GAM_MAT_TransformVector({0, 1, 0}, world);
        at.push.Normalize();
      }
    }
    Start(l.type, at);
  }
  std::erase_if(lasting, [](const s_Lasting& l) { return l.left <= 0; });
}

void COM_PtcExt_Release() { lasting.clear(); }
void COM_PtcExt_ForgetEndedScripts() {
  // Drops all live particles, whoever started them; only the lasting effects are sorted by their
  // script.
  particles.clear();
  std::erase_if(lasting, [](const s_Lasting& l) { return l.maker.HasEnded(); });
}

// Saving and loading share this one list of fields, so both keep the same order. `maker` is not
// among them.
static void LayoutLasting(const auto& io, auto& l) {
  io(NAMED(l.type, l.offset, l.left, l.interval, l.wait, l.size, l.factor, l.node_space, l.layer));
}

void COM_PtcExt_Save(const s_SAV_Writer& out) {
  out.Each("particles", lasting, [&](const s_Lasting& l) {
    out(NAMED(l.bound));
    out.Field("nod", [&] { GAM_SAV_ExtendNod(out, l.nod); });
    LayoutLasting(out, l);
  });
}

void COM_PtcExt_Load(const s_SAV_Reader& in, s_NOD* (*find)(const s_SAV_Reader& in)) {
  const auto read = [&](s_Lasting& l) {
    in(NAMED(l.bound));
    in.Field("nod", [&] { l.nod = find(in); });
    LayoutLasting(in, l);
    // The bound is set again because the value comes from a file, and an interval of 0 would start
    // the effect at every tick.
    l.interval = std::max(l.interval, SHORTEST_INTERVAL);
  };
  lasting.clear();
  in.Each("particles", lasting, read, MOST_LASTING);
  // Without its node the effect would pass for a free one, and its offset would be taken as a
  // place in the world.
  std::erase_if(lasting, [](const s_Lasting& l) { return l.bound && !l.nod; });
}
