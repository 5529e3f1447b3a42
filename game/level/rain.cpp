// Drops around the camera: they start, fall, splash and are drawn.
#include "game/level/rain.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/render/fading.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "game/core/spans.h"
#include "game/scene/entity_list.h"
#include "game/scene/special_objects.h"

c_GAM_RainManager GAM_rain;

constexpr float SHORTEST_FALL = 0.1f;                                          // metres
constexpr float SPLASH_START = 0.2f, SPLASH_END = 0.4f, NO_SPLASH = 0.00001f;  // seconds after the landing
constexpr u32 LONGEST_PAUSE = 255;                                             // hundredths of a second

// ---- life ----

void c_GAM_RainManager::Init() {
  Release();
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++) {
    s_NOD* nod = ED_ent_list.GetNod(i);
    if (!nod || !nod->special || nod->special->type != ED_SOT_RAIN) continue;
    // Init works on the element in its final list, and an area that fails is taken out again.
    if (!areas.emplace_back().Init(nod)) areas.pop_back();
  }
  if (areas.empty()) return;
  // LetFall stops at this number, so the list never grows past this memory.
  drops.reserve(RAIN_DROPS);
  texture = I3D_driver->LoadTexture("g\\textures\\rain.tga");
}

// Gives the texture back before the reset wipes its handle. Init calls this first, so a new level
// starts with no old areas, drops or leftover time.
void c_GAM_RainManager::Release() {
  if (texture) I3D_driver->ReleaseTexture(texture);
  *this = {};
}

// ---- new drops ----

// Rain has its own random numbers: what falls around the camera must not change what the game rolls.
static GM_OfLevel<s_CRT_Rand, GM_NotSaved<"any drops will do">> dice;

static u8 NextPause(const s_GAM_rain& area) {
  const float density = REN_GetVideoOpt()->effects;
  // With pause 80 and range 40 this gives 80 to 119 hundredths. A density of 0.5 doubles that to
  // 160 to 238, and a density of 0 leaves it as it is. The result is cut to 255 because a point
  // keeps it in one byte.
  const float pause = static_cast<float>(area.pause + static_cast<u32>(dice.Next()) % area.pause_range);
  return static_cast<u8>(std::min(density > 0 ? pause / density : pause, float{LONGEST_PAUSE}));
}

static c_Vector3 PickLanding(const s_GAM_rain& area, const s_GAM_RainCell& cell, const s_GAM_RainPoint& point) {
  constexpr float JITTER = 0.02f;
  c_Vector3 at = cell.GetPlace(point);
  const u32 choice = static_cast<u32>(dice.Next()) % 9;  // the ninth is the point itself
  // The mask has eight bits, so choice 8 always finds 0 and stays at the point, as does a choice
  // whose bit is clear. With two bits set, two choices of nine move the drop aside and seven do
  // not.
  if (point.neighbours >> choice & 1) at += area.GetNeighbourOffset(point, choice);
  return at + c_Vector3{dice.Symmetric(JITTER), dice.Symmetric(JITTER), 0};
}

// A drop starts a little above the camera, but never above the area.
static float FallHeight(const s_GAM_rain& area, const c_Vector3& landing, const c_Vector3& camera) {
  const float height = camera.z + area.start_height - landing.z;
  // Straight up from the landing to the area's plane. With a level plane at z 12, the landing at
  // 0, the camera at 5, start height 10 and margin 1, the wanted 15 becomes 11. The margin leaves
  // room for the streak, whose tail begins that far behind the start.
  const float to_plane = Ratio(area.plane_distance - area.plane_normal.Dot(landing), area.plane_normal.z, height);
  return to_plane < height ? to_plane - area.margin : height;
}

static bool MakeDrop(const s_GAM_rain& area, c_Vector3 landing, u8 ground, const c_Vector3& camera,
                     s_GAM_RainDrop* drop) {
  // Written as a negation so that a distance that is not a number is refused too.
  if (!(landing.DistXY(camera) < area.cell_size)) return false;
  const float deepest = camera.z - area.start_height;
  const bool splashes = ground && landing.z >= deepest;
  // Ground far below is not worth the whole fall: with the camera at z 10 and start height 8, a
  // drop for ground at -5 ends at 2, in the air, and so gets no splash.
  landing.z = std::max(landing.z, deepest);
  const float height = FallHeight(area, landing, camera);
  if (!(height > SHORTEST_FALL)) return false;

  // The z part stays 1, so `height` is the true vertical rise, while the length of a slanted path
  // comes out longer.
  const c_Vector3 up{dice.Symmetric(area.spread) + area.slant_x, dice.Symmetric(area.spread) + area.slant_y, 1};
  drop->start = landing + up * height;
  drop->direction = -up;
  drop->direction.Normalize();
  drop->length = drop->start.Dist(landing);
  const float angle = dice.Symmetric(PI);
  drop->sideways = c_Vector3(std::cos(angle), std::sin(angle), 0) * area.sideways;
  drop->speed = area.fall_speed;
  drop->margin = area.margin;
  drop->colour = area.colour;
  drop->ground = ground;
  // Less than the 0.01 at which Fall starts the splash clock, so a drop without a splash is over
  // once its streak has passed the end of its path.
  drop->splash_start = NO_SPLASH;
  drop->splash_end = NO_SPLASH;
  if (!splashes) return true;
  // From 1 to 3, as 0 means no splash to AddDrop. It sets the size; the kind from the ground's
  // material stays in `ground`.
  drop->splash = static_cast<u8>(1 + dice.Next() % 3);
  drop->splash_start = SPLASH_START;
  drop->splash_end = SPLASH_END;
  drop->splash_size = 0.9f + dice.Symmetric(0.3f);
  drop->variant = static_cast<u8>(dice.Next() % 4);
  return true;
}

static void Spawn(const s_GAM_rain& area, s_GAM_RainCell* cell, const c_Vector3& camera, u32 hundredths,
                  std::vector<s_GAM_RainDrop>* fresh) {
  for (s_GAM_RainPoint& point : cell->points) {
    if (point.phase > hundredths) {
      point.phase = static_cast<u8>(point.phase - hundredths);
      continue;
    }
    // A new pause begins even if MakeDrop refuses the drop. A point gives at most one drop for
    // each call, however long the frame was.
    point.phase = NextPause(area);
    s_GAM_RainDrop drop;
    if (MakeDrop(area, PickLanding(area, *cell, point), point.splash, camera, &drop)) fresh->push_back(drop);
  }
}

static float LifeOf(const s_GAM_RainDrop& drop) {
  // Whichever ends later, the streak or the splash: length 10, margin 1 and speed 20 give 0.55 s
  // for the streak, but 0.5 + 0.4 = 0.9 s with a splash.
  return std::max(Ratio(drop.length + drop.margin, drop.speed, 0), Ratio(drop.length, drop.speed, 0) + drop.splash_end);
}

// A downpour that filled all places would come in gushes: nothing falls until the first drops have landed.
void c_GAM_RainManager::LetFall(const std::vector<s_GAM_RainDrop>& fresh, float seconds) {
  constexpr float ROOM = RAIN_DROPS * 0.9f;
  float load = 0;  // drops that there would be at once if all fell
  // 100 new drops in 0.02 s that live 0.9 s each would add up to 4500 at once. ROOM is about 3686,
  // so with shares from 0 to 1 some 82 in 100 are let through. Under ROOM, the number already in
  // the air is the one limit left.
  for (const s_GAM_RainDrop& drop : fresh) load += LifeOf(drop) / seconds;
  for (const s_GAM_RainDrop& drop : fresh)
    if (drops.size() < RAIN_DROPS && dice.Share() * load < ROOM) drops.push_back(drop);
}

// ---- one frame ----

static s_GAM_RainCell* FindCell(s_GAM_rain& area, float column, float row) {
  // Tested as floats before the casts, because a negative or huge value must not be turned into an
  // index.
  if (!(column >= 0 && column < static_cast<float>(area.columns) && row >= 0 && row < static_cast<float>(area.rows)))
    return nullptr;
  return &area.cells[static_cast<size_t>(column) + static_cast<size_t>(row) * area.columns];
}

// False: it is over.
static bool Fall(s_GAM_RainDrop* drop, float dt) {
  drop->travelled += dt * drop->speed;
  // The splash clock doubles as the sign of having landed: it is 0 in the air and starts at 0.01
  // on the ground. While it is 0 the last test holds, so a falling drop is never dropped early.
  if (drop->splash_time > 0)
    drop->splash_time += dt;
  else if (drop->travelled >= drop->length)
    drop->splash_time = 0.01f;
  return drop->travelled <= drop->length + drop->margin || drop->splash_time <= drop->splash_end;
}

void c_GAM_RainManager::Tick(float dt) {
  if (areas.empty()) return;
  rest += dt;
  const u32 hundredths = static_cast<u32>(rest * 100);
  // A frame of 0.016 s gives 1 hundredth and leaves 0.006; the next gives 2 and leaves 0.002.
  // Without the rest, frames shorter than a hundredth would never bring rain. The max catches a
  // rounding error below zero.
  rest = std::max(rest - static_cast<float>(hundredths) * 0.01f, 0.0f);
  const c_Vector3 camera = REN_Get_REN_camera()->pos;
  std::vector<s_GAM_RainDrop> fresh;
  for (size_t i = 0; hundredths && i < areas.size(); i++) {
    s_GAM_rain& area = areas[i];
    const float column = (camera.x - area.min_x) / area.cell_size, row = (camera.y - area.min_y) / area.cell_size;
    if (s_GAM_RainCell* cell = FindCell(area, column, row)) Spawn(area, cell, camera, hundredths, &fresh);
    // The camera's cell and those around it are enough, since MakeDrop refuses landings a cell
    // size or more away. Points in other cells stand still.
    for (const auto& [dx, dy] : RAIN_NEIGHBOURS)
      if (s_GAM_RainCell* cell = FindCell(area, column + dx, row + dy)) Spawn(area, cell, camera, hundredths, &fresh);
  }
  // When no hundredth has passed `fresh` is empty, so LetFall does not divide by zero.
  LetFall(fresh, static_cast<float>(hundredths) * 0.01f);
  for (size_t i = 0; i < drops.size();) {
    if (Fall(&drops[i], dt)) {
      i++;
      continue;
    }
    // The last drop moves into this place and has not fallen yet, so `i` stays.
    drops[i] = drops.back();
    drops.pop_back();
  }
}

// ---- drawing: the texture's left half is the streak, its right half the splash ----

namespace {

// Gathers quads as pairs of triangles to save draw calls. Whoever fills it must call Draw at the
// end, or the last quads are lost.
class c_Quads {
 public:
  explicit c_Quads(I3D_TEX picture) : texture(picture) {}

  // `left`: where its half of the texture begins.
  void Add(const c_Vector3& top, const c_Vector3& bottom, const c_Vector3& side, u32 argb, float left) {
    const s_I3D_VtxWT corners[4] = {{top - side, argb, left, 0},
                                    {top + side, argb, left + 0.5f, 0},
                                    {bottom + side, argb, left + 0.5f, 1},
                                    {bottom - side, argb, left, 1}};
    for (u32 i : {0, 1, 2, 0, 2, 3}) vertices[count++] = corners[i];
    if (count >= FULL) Draw();
  }

  void Draw() {
    if (count) I3D_driver->Draw(vertices.data(), count / 3, I3D_FMT_WORLD_TEX, I3D_TRIS, texture, I3D_MODE_PLAIN);
    count = 0;
  }

 private:
  // Vertices come in sixes, so the count passes this at 954, after 159 quads. The six spare places
  // keep that last quad inside the array.
  static constexpr u32 FULL = 951;
  I3D_TEX texture;
  std::array<s_I3D_VtxWT, FULL + 6> vertices;
  u32 count = 0;
};

void AddSplash(const s_GAM_RainDrop& drop, const c_Vector3& landing, c_Quads* quads) {
  constexpr float RADIUS = 0.025f;  // metres for each step of its kind
  const float grown = drop.splash_time / drop.splash_end;
  const float fade = std::min((drop.splash_end - drop.splash_time) / (drop.splash_end - drop.splash_start), 1.0f);
  const float radius = RADIUS * static_cast<float>(1 + drop.splash) * drop.splash_size * grown;
  // Turns of 22.5 degrees, so that neighbouring splashes do not look alike.
  const float angle = drop.variant * PI / 8;
  const c_Vector3 side = c_Vector3(std::cos(angle), std::sin(angle), 0) * radius, ahead(-side.y, side.x, 0);
  const c_Vector3 middle = landing + c_Vector3(0, 0, 0.01f);
  quads->Add(middle + ahead, middle - ahead, side, I3D_Faded(drop.colour, fade), 0.5f);
}

void AddDrop(const s_GAM_RainDrop& drop, const I3D_CameraProp& view, c_Quads* quads) {
  constexpr float IN_THE_EYE = 0.5f, CLEAR = 4;  // metres: nearer ones fade, or they would be sticks
  const c_Vector3& camera = view.pos;
  const c_Vector3 head = drop.start + drop.direction * std::min(drop.travelled, drop.length);
  if (std::fabs(head.x - camera.x) < IN_THE_EYE && std::fabs(head.y - camera.y) < IN_THE_EYE) return;
  // The streak is `margin` long. Its head stops at the ground while the tail goes on, so it
  // shrinks into the ground.
  const float tail = drop.travelled - drop.margin;
  const float seen_from = head.DistXY(camera) * view.dist_scale;  // binoculars bring it nearer
  // Seen from 2.25 m it is half faded: 1.75 / 3.5.
  const float share = std::clamp((seen_from - IN_THE_EYE) / (CLEAR - IN_THE_EYE), 0.0f, 1.0f);
  if (tail < drop.length)
    quads->Add(drop.start + drop.direction * tail, head, drop.sideways, I3D_Faded(drop.colour, share), 0);
  // The streak can outlast the splash, so the end is tested here; later the fade would fall below
  // zero.
  if (drop.splash && drop.splash_time > 0 && drop.splash_time < drop.splash_end) AddSplash(drop, head, quads);
}

}  // namespace

void c_GAM_RainManager::Render() {
  if (drops.empty()) return;
  const u32 writes_depth = I3D_driver->GetRenderState(I3D_RS_ZWRITE);
  for (u32 state : {I3D_RS_ZWRITE, I3D_RS_CULL, I3D_RS_ALPHATEST, I3D_RS_LIGHTING})
    I3D_driver->SetRenderState(state, 0);
  // Walls still hide the rain, but as depth writing is off, faded drops do not cut holes into what
  // is drawn behind them.
  I3D_driver->SetRenderState(I3D_RS_ZTEST, 1);
  I3D_driver->SetWorld(nullptr);
  c_Quads quads(texture);
  for (const s_GAM_RainDrop& drop : drops) AddDrop(drop, *REN_Get_REN_camera(), &quads);
  quads.Draw();
  I3D_driver->SetRenderState(I3D_RS_ZWRITE, writes_depth);
}
