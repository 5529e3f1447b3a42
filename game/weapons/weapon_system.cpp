/*
 * Builds the tables of weapon types, missiles and ammunition, loads the settings of sprites and
 * tracers, and drives what shots leave in the world. Init empties the tables, then loads the drop
 * sprites, the weapon definitions and the tracer settings; NewTweap and NewMissileType make
 * entries on demand. NewWeap turns an entry into a weapon, which keeps a plain pointer to its
 * type, so no weapon may be used after Init or Release has destroyed the types. Reloading scripts
 * leaves the type objects in place, and existing weapons keep pointing to them.
 */
#include "game/weapons/weapon_system.h"

#include <algorithm>
#include <utility>

#include "base/format.h"
#include "engine/files/archive.h"
#include "engine/files/images.h"
#include "engine/files/ini.h"
#include "engine/files/of_files.h"
#include "game/core/forget.h"
#include "game/players/player.h"
#include "game/weapons/definition_compiler.h"
#include "game/weapons/weapon.h"

c_GM_WeapSystem GM_weapons;

namespace {

// A group of numbers in an ini file. What the group lacks stays as it is.
struct s_NumberGroup {
  // Only borrowed: a group must not be used after COM_IFB_Release of its file.
  const s_COM_IFB* ini;
  std::string name;

  s_NumberGroup(const s_COM_IFB* file, u32 number) : ini(file), name(std::to_string(number)) {}
  bool Exists() const { return COM_IFB_GroupExists(ini, name.c_str()); }
  bool Get(const char* key, int n, float* out) const { return COM_IFB_GetNumber(ini, name.c_str(), key, n, out); }
  void Get(const char* key, i32* out) const { COM_IFB_GetNumber(ini, name.c_str(), key, 0, out); }
  // Two limits of a random value.
  void GetRange(const char* key, float factor, float* least, float* range) const {
    // The file gives two limits, the caller gets a start and a span: limits 2 and 6 with factor
    // 0.5 become 1 and 2. The start has to be read first because the span is measured from it.
    float value = 0;
    if (Get(key, 0, &value)) *least = value * factor;
    if (Get(key, 1, &value)) *range = value * factor - *least;
  }
};

void ReadTracerStyle(const s_NumberGroup& group, float texture_width, s_GM_TracerStyle* out) {
  float value = 0;
  // All four are measured in widths of the texture.
  if (group.Get("pos", 0, &value)) out->left = value / texture_width;
  if (group.Get("pos", 1, &value)) out->top = value / texture_width;
  // The file names the right edge, which becomes a width: in a texture 256 wide, 64 and 192 give
  // left 0.25 and width 0.5. The bottom stays an edge.
  if (group.Get("pos", 2, &value)) out->width = value / texture_width - out->left;
  if (group.Get("pos", 3, &value)) out->bottom = value / texture_width;
  float alpha = 0, range = 0;
  group.GetRange("alpha", 1, &alpha, &range);
  out->alpha = static_cast<i32>(std::clamp(alpha, 0.0f, 255.0f));
  // Limits in falling order give a negative span: 200 and 50 become 200 and -150.
  out->alpha_range = static_cast<i32>(std::clamp(range, -255.0f, 255.0f));
  // The span does not stay 0: equal limits of 100 give 1, and a fixed 255 gives 254.
  if (!out->alpha_range) out->alpha_range = out->alpha == 255 ? 254 : 1;
  group.GetRange("width", 0.5f, &out->half_width, &out->half_width_range);
  group.GetRange("length", 1, &out->length, &out->length_range);
  group.GetRange("speed", 1, &out->speed, &out->speed_range);
}

std::string FindTexture(const char* name) {
  const std::string packed = FMT_Text("g\\textures\\drop\\%s.dds", name);
  // The .tga name is returned unchecked, so a texture that is missing in both forms shows up only
  // when it is loaded.
  return BF_FileExist(packed.c_str()) ? packed : FMT_Text("g\\textures\\drop\\%s.tga", name);
}

void Forget(e_GM_Gone kind, const void* object) {
  if (kind == e_GM_Gone::node) GM_weapons.ReleaseNodMarks(static_cast<const s_NOD*>(object));
}

}  // namespace

// The types' scripts have no level any more in which they could end something.
c_GM_WeapSystem::c_GM_WeapSystem() {
  // The lambda captures nothing; the system comes back to it as its argument. It uses DropScripts,
  // which deletes scripts without running them, where ReleaseScripts would call their release
  // entries.
  FS_AddToFiles(this, [](void* system) {
    for (auto& type : static_cast<c_GM_WeapSystem*>(system)->types) {
      if (!type) continue;
      type->DropScripts();
      type->Release();
    }
  });
}

void c_GM_WeapSystem::Init() {
  GM_OnForget(Forget);
  for (auto& type : types) type.reset();
  for (auto& missile : missiles) missile.reset();
  ammo_types = {};
  LoadDropTexture();
  // Three vertices for each triangle.
  mark_buffer.resize(WEAP_MARK_TRIANGLES * 3);
  LoadDrops("ini\\drops.ini");
  GM_weapon_compiler.errors = 0;
  GM_weapon_compiler.Compile("ini\\weapons.txt");
  // The temporary string lives until the call returns, which is long enough for its c_str().
  LoadTraceSettings("ini\\trace.ini", FindTexture("trace").c_str());
}

void c_GM_WeapSystem::LoadDropTexture() {
  drop_texture = 0;
  drop_width = drop_height = 0;
  if (!I3D_driver) return;
  const std::string name = FindTexture("drop");
  s_IMG image;
  // The image is read only for its size and freed at once; the driver loads the texture by name on
  // its own. If it cannot be read, both sizes stay 0.
  if (IMG_LoadImage(name.c_str(), &image)) {
    drop_width = static_cast<float>(image.w);
    drop_height = static_cast<float>(image.h);
    IMG_Free(&image);
  }
  drop_texture = I3D_driver->LoadTexture(name.c_str());
}

void c_GM_WeapSystem::LoadDrops(const char* path) {
  // Reset first, so that a missing file or group leaves default sprites and not those of an
  // earlier load.
  sprites = {};
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path)) return COM_IFB_ShowError(&ini, path);
  for (u32 i = 0; i < WEAP_DROP_SPRITES; i++) {
    const s_NumberGroup group(&ini, i);
    if (!group.Exists()) continue;
    s_GM_DropSprite& sprite = sprites[i];
    group.Get("pos", 0, &sprite.left);
    group.Get("pos", 1, &sprite.top);
    float edge = 0;
    // The edge is turned into a width with the left side read just before: 32 and 96 give 64.
    if (group.Get("pos", 2, &edge)) sprite.width = edge - sprite.left;
    if (group.Get("pos", 3, &edge)) sprite.height = edge - sprite.top;
    group.Get("size", 0, &sprite.size);
    group.Get("rnd_rotate", &sprite.turn);
    group.Get("no_kolmo", &sprite.no_kolmo);
  }
  COM_IFB_Release(&ini);
}

void c_GM_WeapSystem::LoadTraceSettings(const char* path, const char* texture) {
  tracer_settings = {};
  if (I3D_driver) tracer_settings.texture = I3D_driver->LoadTexture(texture);
  s_IMG_Info info;
  // ReadTracerStyle divides by the width, so a size of 0 is not taken over and the default stays.
  if (IMG_GetImageInfo(texture, &info) && info.w && info.h) {
    tracer_settings.width = static_cast<float>(info.w);
    tracer_settings.height = static_cast<float>(info.h);
  }
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path)) return COM_IFB_ShowError(&ini, path);
  // Begins at 1: style 0 is not read from the file and keeps its defaults.
  for (u32 i = 1; i < s_GM_TracerSettings::STYLES; i++) {
    const s_NumberGroup group(&ini, i);
    if (group.Exists()) ReadTracerStyle(group, tracer_settings.width, &tracer_settings.styles[i]);
  }
  COM_IFB_Release(&ini);
}

void c_GM_WeapSystem::Release() {
  ForgetTraces();
  for (auto& type : types) {
    if (type) type->Release();
    type.reset();
  }
  for (auto& missile : missiles) missile.reset();
  if (tracer_settings.texture) I3D_driver->ReleaseTexture(tracer_settings.texture);
  if (drop_texture) I3D_driver->ReleaseTexture(drop_texture);
  // Cleared so that a second Release does not give the same textures back twice.
  tracer_settings.texture = drop_texture = 0;
  mark_buffer.clear();
  // clear() alone would keep the memory; this asks for it to be returned.
  mark_buffer.shrink_to_fit();
}

// The lists are emptied first: objects that go are looked for in them.
void c_GM_WeapSystem::ForgetTraces() { const s_GM_WeapTraces gone = std::exchange<s_GM_WeapTraces>(*this, {}); }

void c_GM_WeapSystem::DoTick(float dt) {
  TickMarks(dt);
  TickScorches(dt);
  TickTracers(dt);
  // Sets off what AddEffect has queued. Marks, scorches and tracers have had their tick by now, so
  // any that an explosion adds are first ticked in the next frame.
  ProcessPendingExplosions();
  TickCartridges(dt);
}

static void ReloadScripts(c_tweap* type) {
  // This drops all four scripts, the mounted gun's too, which is why LoadMountedScript has to
  // follow the load.
  type->ReleaseScripts();
  type->Load(true);
  type->LoadMountedScript();
}

void c_GM_WeapSystem::ReloadDefinitions() {
  for (auto& type : types)
    if (type) ReloadScripts(type.get());
}

void c_GM_WeapSystem::ReloadChangedScripts() {
  for (auto& type : types)
    if (type && type->HasChangedScript()) ReloadScripts(type.get());
}

bool c_GM_WeapSystem::NewTweap(u32 id) {
  // 0 stands for "none" and cannot be defined. An id that exists already also gives true, and its
  // type is kept with all its values.
  if (!id || id >= WEAP_TYPES) return false;
  if (!types[id]) types[id] = std::make_unique<c_tweap>();
  return true;
}

bool c_GM_WeapSystem::NewMissileType(u32 id) {
  if (!id || id >= WEAP_MISSILES) return false;
  if (!missiles[id]) missiles[id] = std::make_unique<s_GM_MissileType>();
  return true;
}

u32 c_GM_WeapSystem::GetAmmoMax(u32 id, const c_GNT_player* player) const {
  if (id >= WEAP_AMMO_TYPES) return 0;
  if (player) {
    // The first entry for the type decides, even with an amount of 0; the general limit counts
    // only if the player's list lacks the type.
    for (const s_GNT_Ammo& own : player->info.ammo)
      if (own.type == id) return own.amount;
  }
  return ammo_types[id].most;
}

c_weap* c_GM_WeapSystem::NewWeap(u32 id, c_GM_player* owner, c_GM_mwp* mwp, const s_GM_item_state* state,
                                 u32 script_flag) {
  c_tweap* const type = GetTweap(id);
  if (!type) return nullptr;
  // The caller gets a plain pointer. The destructor is private, so the weapon has to be freed
  // through c_weap::Release, not with delete.
  c_weap* const weapon = new c_weap;
  weapon->Init(owner, mwp, type, state, script_flag);
  return weapon;
}
