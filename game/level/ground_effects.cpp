/*
 * Plays short effects from a table of types, each with one model node and one animation that its
 * instances share. An instance holds just its age and placement: Make adds one, Tick ages it and
 * drops it once it is older than the animation. Render passes the renderer a type and a place in
 * the list, and DrawInstance takes such a place and poses the shared node for that instance.
 * GAM_GEFF_Init fills the table from the ini file and has to run before Make can add anything.
 */
#include "game/level/ground_effects.h"

#include <set>
#include <string>

#include "base/bytes.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/files/ini.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "game/characters/anim/manm.h"

c_GAM_Geff GAM_geff[GEFF_TYPES];

constexpr u32 SPECIAL_KIND = 22;

// ---- types ----

bool c_GAM_Geff::Init(const char* model, const char* animation, float fade_time) {
  // Both files are looked for before Release, so a missing one leaves the type with what it had.
  for (const char* path : {model, animation}) {
    if (BF_FileExist(path)) continue;
    COM_message("c_GAM_Geff::Init() failed '%s' not found", path);
    return false;
  }
  Release();
  s_NOD* loaded = BES_Load(model, 0);
  if (!loaded) return false;
  nod = BES_NOD_Duplicate(loaded, nullptr, false, 0);
  BES_ReleaseNOD(loaded);
  anim = new c_MANM_Animation(animation);
  length = anim->GetLength(0);
  fade = fade_time;
  return true;
}

void c_GAM_Geff::Release() {
  ReleaseAll();
  BES_ReleaseNOD(nod);
  delete anim;
  nod = nullptr;
  anim = nullptr;
}

static std::string Trimmed(const char* text) {
  std::string out = text;
  const size_t first = out.find_first_not_of(' ');
  // "  dust " has its first letter at 2 and its last at 5, so 4 characters are kept; text of
  // spaces alone becomes empty.
  return first == std::string::npos ? "" : out.substr(first, out.find_last_not_of(' ') - first + 1);
}

void GAM_GEFF_Init() {
  constexpr u32 TEXT = 64;
  // Emptied first, so types that the file no longer names stay without a model.
  GAM_GEFF_ReleaseAll(true);
  void* records = nullptr;
  u32 count = 0;
  if (!INI_read_file("ini\\geff.txt", "GEFF", "issf", &records, &count)) return;
  // A record is 4 + 64 + 64 + 4 = 136 bytes, in the order of the format "issf".
  s_ByteReader in(records, count * (4 + 2 * TEXT + 4));
  std::set<u32> known;
  for (u32 i = 0; i < count; i++) {
    const u32 type = in.U32();
    std::string model, animation;
    in.Text(model, TEXT);
    in.Text(animation, TEXT);
    const float fade = in.F32();
    if (!known.insert(type).second) LG(LOG_WARNING, "ini\\geff.txt: effect %d stands there twice", type);
    // Type 0 is passed over without a message. A type named twice ends up with the later record,
    // if that one loads.
    if (type >= GEFF_TYPES)
      COM_message("ini\\geff.txt item index out of range");
    else if (type)
      GAM_geff[type].Init(Trimmed(model.c_str()).c_str(), Trimmed(animation.c_str()).c_str(), fade);
  }
  INI_release(records);
}

// ---- what plays ----

u32 c_GAM_Geff::Make(const c_Vector3& position, const c_Vector3* rotation, const c_Vector3* scale) {
  if (!nod) return 0;
  s_Instance instance{0, new c_POS};
  instance.pos->Init(nullptr, 0);
  instance.pos->SetPos(position);
  if (rotation) instance.pos->SetRot(*rotation);
  if (scale) instance.pos->SetScale(scale->x, scale->y, scale->z);
  instances.push_back(instance);
  return static_cast<u32>(instances.size());
}

void c_GAM_Geff::Tick(float dt) {
  // The last instance fills the gap and i stays, so the moved one is still aged in this frame.
  for (size_t i = 0; i < instances.size();) {
    instances[i].time += dt;
    if (instances[i].time <= length) {
      i++;
      continue;
    }
    instances[i].pos->ReleaseChild(nullptr);
    instances[i] = instances.back();
    instances.pop_back();
  }
}

void c_GAM_Geff::ReleaseAll() {
  for (const s_Instance& instance : instances) instance.pos->ReleaseChild(nullptr);
  instances.clear();
}

void c_GAM_Geff::Render(u32 type) {
  for (u32 i = 0; i < instances.size(); i++) BES_RenderSpecial(instances[i].pos, SPECIAL_KIND, type, i);
}

void c_GAM_Geff::DrawInstance(u32 index) {
  if (index >= instances.size()) return;
  const s_Instance& instance = instances[index];
  for (u32 track = 0; track < anim->GetCount(); track++) {
    s_NOD* part = BES_GetChild(nod, anim->GetTrackName(track));
    c_Matrix matrix;
    float fov = 0;
    if (part && part->pos && anim->SetMatrixAtTime(track, instance.time, &matrix, &fov, MANM_MATRIX_ALL))
      BES_POS_FillMoveFromMatrix(part->pos, &matrix);
  }
  const s_POS_Transform& place = *instance.pos->transform;
  nod->pos->SetPos(place.position);
  nod->pos->SetRot(place.rotation);
  nod->pos->SetScale(place.scale.x, place.scale.y, place.scale.z);
  // With length 2 and fade 0.5, age 1.75 leaves 0.25 / 0.5 * 255, so alpha 127. A fade of 0 stays
  // opaque to the end and is not divided by.
  const bool fades = fade > 0 && instance.time + fade > length;
  BES_NOD_SetObjsAlpha(nod, fades ? static_cast<u32>(std::max(length - instance.time, 0.0f) / fade * 255) : 255);
  REN_RenderNOD(nod, 0);
}

void GAM_GEFF_Tick(float dt) {
  for (c_GAM_Geff& type : GAM_geff) type.Tick(dt);
}

void GAM_GEFF_Render() {
  for (u32 i = 0; i < GEFF_TYPES; i++) GAM_geff[i].Render(i);
}

void GAM_GEFF_ReleaseAll(bool with_models) {
  for (c_GAM_Geff& type : GAM_geff) with_models ? type.Release() : type.ReleaseAll();
}
