/*
 * Computes light for the corners of objects that stand still, keeps it in one file per object and
 * loads it back into their `baked` lists. BES_NOD_LM_Add gathers the objects, LMG_ComputeLightData
 * writes their files, and BES_NOD_LM_Load and BES_NOD_LM_Delete find them again. All of these walk
 * the tree through ForObjects, so an object gets the same entity number and file name each time. A
 * second part tells whether the sun reaches a point, for the generator after LMG_Initialize and
 * for the level after COM_SHM_Load. Both parts send rays against the level's faces.
 */
#include "engine/render/lightmaps.h"
#include "engine/core/loader.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "base/bytes.h"
#include "base/format.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/shapes.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/light_detail.h"
#include "engine/render/scene_view.h"
#include "engine/render/shading.h"
#include "engine/scene/node.h"

namespace {

constexpr u32 MAGIC = 0x3154444C;  // "LDT1"
constexpr float SUN_DISTANCE = 400;
constexpr float OFF_FACE = 0.03f;  // a ray starts so far from a face, which would else be in its way
// Bounds the walk through an object's own faces in SunlightAtOrigin.
constexpr u32 MOST_OWN_FACES = 16;
constexpr const char* SUN_FILE = "sun.shm";  // says that the level's sunlight is to be tested

// Lies behind the void pointer in the calc's `objects`. The array grows by realloc and is freed by
// free, so this must stay a plain type without constructors or owned memory.
struct s_LitObject {
  s_NOD* nod;
  u32 entity;
};

bool has_shadows = false;
c_Vector3 test_point, generator_sun{0, 0, -1};

// The name is always 8 + 1 + 16 + 4 = 29 characters long, which LDT_TranslateFileName relies on.
std::string LightFile(const char* folder, u32 entity, u64 id) {
  return FMT_Text("%s\\%08x_%016x.ldt", folder, entity, id);
}

// Calls f(node, entity) for the objects of one node, of one entity, or of everything below a node that is no entity.
template <class F>
void ForObjects(s_NOD* nod, bool whole, u32 entity, F f) {
  if (!nod) return;
  if (nod->kind == NK_OBJECT && nod->obj) f(nod, entity);
  if (!whole) return;
  // Below an entity, other entities are left out with all that hangs on them. Below any other node
  // they are entered, and their number replaces the one handed down for everything beneath them.
  const bool one_entity = nod->flags & NF_ENTITY;
  const auto walk = [&](auto& self, s_NOD* at, u32 number) -> void {
    for (s_NOD* child : at->children) {
      if (child->flags & NF_ENTITY && one_entity) continue;
      const u32 own = child->flags & NF_ENTITY ? child->entity : number;
      if (child->kind == NK_OBJECT && child->obj) f(child, own);
      self(self, child, own);
    }
  };
  walk(walk, nod, entity);
}

bool WriteFile(const std::string& path, const std::vector<u8>& bytes) {
  FILE* file = fopen_safe(path.c_str(), "wb");
  if (!file) return false;
  const bool written = fwrite_safe(bytes.data(), static_cast<u32>(bytes.size()), file);
  // fclose_safe stands first so that the file is closed even when writing failed. Its own result
  // counts too, as buffered data may fail only then.
  return fclose_safe(file) && written;
}

// What the point touches doesn't shade it: the foot of a wall lies on the ground.
bool IsShaded(const c_Vector3& point, const c_Vector3& to_light) {
  // `to_light` is the whole way to the light, not just a direction. The start moves 0.03 along it
  // and the way gets shorter by the same, so the ray still ends where it should.
  c_Vector3 off = to_light;
  off.Normalize();
  off *= OFF_FACE;
  const c_Vector3 from = point + off, way = to_light - off;
  return COL_GetLineFirstCollision(&from, &way, nullptr, nullptr);
}

float Sunlight(const c_Vector3& point, const c_Vector3& sun) {
  // `sun` is the way the light goes, so the ray runs against it. It is 400 times as long as `sun`,
  // which should have length 1.
  return IsShaded(point, sun * -SUN_DISTANCE) ? 0.0f : 1.0f;
}

// Plants and objects ask for the light at their origin: neither the ground there nor their own faces shade it.
float SunlightAtOrigin(const c_Vector3& origin, const c_Vector3& sun) {
  c_Vector3 from = origin + c_Vector3{0, 0, OFF_FACE};
  for (u32 passed = 0; passed < MOST_OWN_FACES; passed++) {
    const c_Vector3 seg = sun * -SUN_DISTANCE;
    float t = 0;
    const c_cface* face = nullptr;
    if (!COL_GetLineFirstCollision(&from, &seg, &t, &face)) return 1;
    // A face counts as the object's own if its node stands within 0.03 of the asked place. Any
    // other face, or one without a node, means shade.
    if (!face->nod || REN_WorldMatrix(face->nod).Row(3).Dist(origin) > OFF_FACE) break;
    // Goes on just behind the face that was hit, one step further towards the sun, or the next ray
    // would find the same face again. After 16 such faces the point is taken as shaded.
    from += seg * t - sun * OFF_FACE;
  }
  return 0;
}

// A shaded corner speaks for the field around it, which a bush on the corner must not darken, nor the edge of a roof a
// wall. A sunlit one does not, or pieces of ground that lie side by side would differ where they meet.
std::vector<float> SunlightAroundCorners(const s_I3D_Item& item, const c_Matrix& world, const c_Vector3& sun) {
  constexpr int STEPS = 4;  // to the middle of an edge
  std::vector<float> out(item.pos.size()), asked(item.pos.size());
  for (size_t i = 0; i < item.idx.size(); i++) {
    // i - i % 3 is the first index of the triangle that i belongs to. For i = 7 that is 6, and the
    // other two corners are at places 2 and 0 of it.
    const u16* const triangle = &item.idx[i - i % 3];
    const u16 corner = item.idx[i];
    const c_Vector3 along = item.pos[triangle[(i + 1) % 3]] - item.pos[corner];
    const c_Vector3 across = item.pos[triangle[(i + 2) % 3]] - item.pos[corner];
    for (int a = 0; a < STEPS; a++)
      for (int b = 0; a + b < STEPS; b++) {
        // Ten places per corner and face, since a + b stays below 4. The factors run from 0.0375
        // to 0.4125 of an edge and add up to at most 0.45, so a place is always inside the face
        // and nearer to this corner than the middle of the opposite edge.
        const c_Vector3 place = item.pos[corner] + (along * (a + 0.3f) + across * (b + 0.3f)) * (0.5f / STEPS);
        c_Vector3 point;
        GAM_MAT_TransformPoint(&point, place, world);
        out[corner] += Sunlight(point, sun);
        asked[corner]++;
      }
  }
  // Gives the sunlit share: 15 of 20 rays make 0.75. A corner that no face uses was never asked;
  // the 1 avoids a division by zero and leaves it at 0.
  for (size_t i = 0; i < out.size(); i++) out[i] /= std::max(asked[i], 1.0f);
  return out;
}

void CollectLights(const s_NOD* nod) {
  if (nod->kind == NK_LIGHT && nod->data) SHD_AddLight(static_cast<s_lig_light*>(nod->data), true);
  for (const s_NOD* child : nod->children) CollectLights(child);
}

// Where faces are too large to hold the light of lamps, the lamps go on shining.
std::vector<u32> LightOf(const I3D_obj& obj, const c_Matrix& world, const s_lig_scene_lighting& outside) {
  std::vector<u32> out;
  const s_lig_scene_lighting scene = SHD_LightOn(obj, outside);
  const s_ShadeLight* reaching[32];
  const u32 n = SHD_Reaching(SHD_WorldSphere(obj, world), &obj, reaching, 32);
  for (const s_I3D_Item& item : obj.mesh->items) {
    // The lamps tested here are the same ones that are summed below, at most 32 of them.
    const std::vector<bool> coarse = LDE_CoarseCorners(item, world, {reaching, n});
    const std::vector<float> sunlight = SunlightAroundCorners(item, world, scene.dir);
    for (size_t i = 0; i < item.pos.size(); i++) {
      c_Vector3 point, normal = GAM_MAT_TransformVector(i < item.nrm.size() ? item.nrm[i] : c_Vector3{0, 0, 1}, world);
      GAM_MAT_TransformPoint(&point, item.pos[i], world);
      normal.Normalize();
      // Lifts the point off its face, so that rays don't start in it.
      point += normal * OFF_FACE;
      // Ambient light depends on how far the face looks up: the factor is 1.10 for a floor, 0.85
      // for a wall and 0.60 for a ceiling, times the object's own `lgt_b`.
      c_Vector3 light = scene.colour1 * (obj.lgt_b * (0.85f + 0.25f * normal.z));
      // The cosine between the normal and the way to the sun; at 0 or below the face is turned
      // away and gets no sunlight.
      const float facing = -normal.Dot(scene.dir);
      if (facing > 0) light += scene.colour2 * (obj.lgt_a * facing * std::max(sunlight[i], Sunlight(point, scene.dir)));
      for (u32 k = 0; k < n && !coarse[i]; k++) {
        const c_Vector3 more = SHD_At(*reaching[k], point, normal);
        // The strength is tested first, which saves a ray for lamps that add next to nothing. The
        // ray stops 2% short of the lamp, so that what sits right at it doesn't shade it.
        if (more.Length2() > 0.0001f && !IsShaded(point, (reaching[k]->pos - point) * 0.98f)) light += more;
      }
      // Lamps were skipped for coarse corners, and the mask marks their light accordingly.
      out.push_back(coarse[i] ? SHD_Pack(light) & SHD_WITHOUT_LAMPS : SHD_Pack(light));
    }
  }
  return out;
}

}  // namespace

// What moves, or hangs on something that does, would carry the light and the shadows of its first place around.
bool LMG_KeepsLight(const s_NOD* object) {
  // Expects a node with an object, as ForObjects supplies.
  if (!object->obj->mesh || object->obj->flags & I3D_OBJ_NO_LIGHTING || REN_IsBackground(object)) return false;
  for (const s_NOD* nod = object; nod; nod = nod->parent)
    if (nod->phs ? nod->phs->mass > 0 : nod->obj && nod->obj->flags & I3D_OBJ_DYNAMIC) return false;
  return true;
}

// The list may start as null with a count of 0, and later calls append to it. Returns how many
// were added by this call.
int BES_NOD_LM_Add(s_NOD* nod, void** list, u32* count, bool whole, u32 entity) {
  const u32 before = *count;
  ForObjects(nod, whole, entity, [&](s_NOD* object, u32 own) {
    if (!LMG_KeepsLight(object)) return;
    void* grown = realloc(*list, (*count + 1) * sizeof(s_LitObject));
    // After a failed realloc the old block is still there, so the list and its count stay valid
    // without this object.
    if (!grown) return;
    *list = grown;
    static_cast<s_LitObject*>(grown)[(*count)++] = {object, own};
  });
  return static_cast<int>(*count - before);
}

// Pointers and counts are reset, so a second call does nothing and the calc can be filled again.
void BES_LM_calc_Release(s_BES_LM_calc* calc) {
  free(calc->objects);
  free(calc->environment);
  calc->objects = nullptr;
  calc->environment = nullptr;
  calc->nobject = 0;
  calc->nenvironment = 0;
}

int BES_NOD_LM_Load(const char* dir, s_NOD* nod, u32 entity, bool whole) {
  int loaded = 0;
  ForObjects(nod, whole, entity, [&](s_NOD* object, u32 own) {
    const std::string file = LightFile(dir, own, object->id);
    // An object without a file is passed over; the result counts those whose light was really
    // taken.
    if (LMG_KeepsLight(object) && BF_FileExist(file.c_str())) loaded += object->obj->LoadLightmap(file.c_str());
  });
  return loaded;
}

int BES_NOD_LM_Delete(s_NOD* nod, bool whole, u32 entity, const char* dir) {
  int deleted = 0;
  ForObjects(nod, whole, entity, [&](s_NOD* object, u32 own) {
    const std::string file = LightFile(dir, own, object->id);
    // The light in memory goes even if there is no file to delete.
    object->obj->baked.clear();
    if (!BF_FileExist(file.c_str())) return;
    // Windows refuses to delete a file that is marked read-only.
    FS_SetWritable(file.c_str());
    deleted += FS_Delete(file.c_str());
  });
  return deleted;
}

bool I3D_obj::LoadLightmap(const char* file) {
  std::vector<u8> bytes;
  if (!mesh || !FS_ReadAll(file, &bytes)) return false;
  const size_t vertices = mesh->CornerCount();
  s_ByteReader in(bytes);
  // The reads must stay in this order, as each moves on in the file. The size has to match
  // exactly: 100 corners need 4 + 4 + 400 bytes. A file made for a mesh with another number of
  // corners is refused, and the light held before stays.
  if (in.U32() != MAGIC || in.Count(4) != vertices || in.failed || in.Left() != vertices * 4) return false;
  baked.resize(vertices);
  in.Block(baked.data(), vertices * 4);
  return true;
}

bool LMG_ComputeLightData(s_BES_LM_calc* calc, bool shadow_maps) {
  if (!calc) return false;
  // Nothing is computed in this case: the file's presence alone is what COM_SHM_Load looks for.
  if (shadow_maps) return WriteFile(FMT_Text("%s\\%s", calc->folder, SUN_FILE), {1});
  const auto* objects = static_cast<const s_LitObject*>(calc->objects);
  if (!calc->nobject) return false;
  SHD_ClearLights();
  // The lights come from the tree of the first object, so all objects of a calc should hang in
  // that tree.
  const s_NOD* top = objects[0].nod;
  while (top->parent) top = top->parent;
  CollectLights(top);
  // A file that can't be written doesn't stop the rest; it only makes the final result false.
  bool all = true;
  COM_INFW_Create();
  for (u32 i = 0; i < calc->nobject; i++) {
    const s_LitObject& o = objects[i];
    COM_INFW_SetText("Computing light: %d of %d, '%s'", i + 1, calc->nobject, o.nod->dev_name);
    const std::vector<u32> light = LightOf(*o.nod->obj, REN_WorldMatrix(o.nod), calc->lighting);
    s_ByteWriter out;
    out.U32(MAGIC);
    out.U32(static_cast<u32>(light.size()));
    out.Block(light.data(), light.size() * 4);
    all &= WriteFile(LightFile(calc->folder, o.entity, o.nod->id), out.bytes);
  }
  COM_INFW_Release();
  return all;
}

// Rays go against the level's own faces, so nothing has to be stored for what stands in their way.
bool LMG_SaveObsBlocks(s_BES_LM_calc* calc) { return calc && calc->nobject + calc->nenvironment > 0; }

// Has to run before LMG_GetLightingInSpace, which otherwise uses a sun that shines straight down.
bool LMG_Initialize(s_BES_LM_calc* calc) {
  if (!calc) return false;
  generator_sun = calc->lighting.dir;
  generator_sun.Normalize();
  return true;
}
float LMG_GetLightingInSpace(const c_Vector3* p) { return p ? SunlightAtOrigin(*p, generator_sun) : 0; }

// The reverse of LightFile, with or without a folder in front. The outputs are written only when
// the whole name fits.
bool LDT_TranslateFileName(const char* path, u32* entity, u64* id) {
  const std::string whole = path ? path : "";
  // Without a separator the search gives npos, and npos + 1 is 0, so the whole text is taken as
  // the name.
  const std::string name = whole.substr(whole.find_last_of("\\/") + 1);
  if (name.size() != 29 || name[8] != '_') return false;
  std::string extension = name.substr(25);
  // Setting this bit makes capital letters small and leaves the dot as it is.
  for (char& c : extension) c = static_cast<char>(c | 0x20);
  if (extension != ".ldt") return false;
  u64 number[2] = {};
  for (size_t i = 0; i < 25; i++) {
    if (i == 8) continue;
    const char c = name[i] >= 'A' ? static_cast<char>(name[i] | 0x20) : name[i];
    const int digit = c >= '0' && c <= '9' ? c - '0' : c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
    if (digit < 0) return false;
    // Digits before the underscore go into the first number and those after it into the second,
    // four bits each: 8 digits fill 32 bits and 16 fill 64. "0000001a" gives 26.
    number[i > 8] = number[i > 8] << 4 | static_cast<u64>(digit);
  }
  *entity = static_cast<u32>(number[0]);
  *id = number[1];
  return true;
}

bool COM_SHM_Load(const char* folder) {
  has_shadows = folder && BF_FileExist(FMT_Text("%s\\%s", folder, SUN_FILE).c_str());
  return has_shadows;
}
void COM_SHM_Release() { has_shadows = false; }
void COM_SHM_InitPos(const c_Vector3* p) {
  if (p) test_point = *p;
}

// Gives 1 or 0 for the point last set by COM_SHM_InitPos. Without the level's marker file all
// points count as sunlit.
float COM_SHM_IsLightActive() {
  if (!has_shadows) return 1;
  s_lig_scene_lighting scene;
  COM_REN_GetSceneLighting(&scene);
  // Changes just the local copy. SunlightAtOrigin measures its small steps along this vector, so
  // it needs length 1.
  scene.dir.Normalize();
  return SunlightAtOrigin(test_point, scene.dir);
}
