// Renderer objects: their settings, levels of detail, light and sector links.
#include <algorithm>
#include <cfloat>
#include <cstring>

#include "engine/render/i3d_driver.h"
#include "engine/render/lightmaps.h"
#include "engine/render/scene_view.h"
#include "engine/render/sectors.h"
#include "engine/render/shading.h"
#include "engine/scene/node.h"

namespace {

// The list runs through `before` and `after`. The constructor puts an object at its head and the
// destructor unhooks it, and GetInfo also walks it to count the users of a mesh.
I3D_obj* first_object = nullptr;  // of all that exist, so that released sectors and walkers can be taken out

// Serves properties whose set number is the get number plus one: `num == get` reads the field into
// io, and another number writes it. The caller must therefore pass nothing but those two numbers.
template <class T>
void GetOrSet(u32 num, u32 get, T* field, void* io) {
  T* value = static_cast<T*>(io);
  if (num == get)
    *value = *field;
  else
    *field = *value;
}

// Takes the head off before its sector is told and its link freed, so the list is whole at each
// step and ends up null.
void FreeLinks(I3D_obj* obj, s_I3D_obj_seclink** links) {
  while (s_I3D_obj_seclink* link = *links) {
    *links = link->next;
    if (link->sector) COM_SPO_RemoveItem(link->sector, obj);
    COM_Free_seclistlink(link);
  }
}

const s_NOD* Top(const s_NOD* nod) {
  while (nod && nod->parent) nod = nod->parent;
  return nod;
}

// A light is taken when its sphere overlaps the given one. With radii 5 and 2 the reach is 7, so
// the squared distance must be under 49; spheres that just touch don't count.
void CollectLights(const s_NOD* nod, const s_sphere& sphere, std::vector<s_lig_light*>* out) {
  if (nod->kind == NK_LIGHT && nod->data) {
    auto* light = static_cast<s_lig_light*>(nod->data);
    c_Vector3 pos = light->position;
    // Without LF_OWN_POSITION the place of the light's node counts; the stored position is then
    // just the fallback for a light with no `pos`.
    if (!(light->flags & LF_OWN_POSITION) && light->pos) light->pos->GetWorldPos(&pos);
    const float reach = light->radius + sphere.radius;
    if (pos.Dist2(sphere.center) < reach * reach) out->push_back(light);
  }
  for (const s_NOD* child : nod->children) CollectLights(child, sphere, out);
}

}  // namespace

void I3D_UpdateBounds(I3D_mesh* mesh) {
  // The box starts inside out so that the first point replaces both ends. A mesh without points
  // leaves it so, which the test below turns into a zero box.
  c_Vector3 lo{FLT_MAX, FLT_MAX, FLT_MAX}, hi{-FLT_MAX, -FLT_MAX, -FLT_MAX};
  for (const s_I3D_Item& item : mesh->items)
    for (const c_Vector3& p : item.pos) {
      lo = {std::min(lo.x, p.x), std::min(lo.y, p.y), std::min(lo.z, p.z)};
      hi = {std::max(hi.x, p.x), std::max(hi.y, p.y), std::max(hi.z, p.z)};
    }
  if (lo.x > hi.x) {
    lo = {};
    hi = {};
  }
  mesh->min = lo;
  mesh->max = hi;
  mesh->centre = (lo + hi) * 0.5f;
  // The radius needs a second pass because the centre is known only after the first. It reaches to
  // the farthest corner, so it is never more than half the box's diagonal.
  float far2 = 0;
  for (const s_I3D_Item& item : mesh->items)
    for (const c_Vector3& p : item.pos) far2 = std::max(far2, p.Dist2(mesh->centre));
  mesh->radius = std::sqrt(far2);
}

// With FLT_MAX as each limit, any distance gives level 0 until real limits are set. The members
// start as null, which AtLevel skips.
s_I3D_LodRec* I3D_CreateLod(u32 count) {
  auto* lod = new s_I3D_LodRec;
  lod->count = count;
  lod->dist2 = new float[count];
  std::fill_n(lod->dist2, count, FLT_MAX);
  lod->member = new I3D_obj*[count]();
  return lod;
}

// Frees the record and its two arrays; the objects named in `member` are not deleted here.
void I3D_ReleaseLod(s_I3D_LodRec* lod) {
  if (!lod) return;
  delete[] lod->dist2;
  delete[] lod->member;
  delete lod;
}

I3D_obj::I3D_obj() : after(first_object) {
  if (after) after->before = this;
  first_object = this;
}

// Goes through the default constructor so that the copy gets its own place in the list. Sector
// links, `lod` and baked light are not taken over, since the destructor frees links and `lod` and
// two owners would free them twice. The mesh is shared.
I3D_obj::I3D_obj(const I3D_obj& from) : I3D_obj() {
  kind = from.kind;
  flags = from.flags;
  mesh = from.mesh;
  alpha = from.alpha;
  CopySettings(from);
}

// The links go first, as FreeLinks hands this object to the sectors. The mesh is not released
// here.
I3D_obj::~I3D_obj() {
  FreeLinks(this, &sectors);
  FreeLinks(this, &pending_sectors);
  I3D_ReleaseLod(lod);
  (before ? before->after : first_object) = after;
  if (after) after->before = before;
}

// Unlike FreeLinks, this doesn't call the sector back. It walks by the address of the pointer to a
// link, so the head and the middle of a list are cut in the same way.
void I3D_ForgetSector(const c_SPO_Sector* sector) {
  for (I3D_obj* obj = first_object; obj; obj = obj->after)
    for (s_I3D_obj_seclink** links : {&obj->sectors, &obj->pending_sectors})
      while (s_I3D_obj_seclink* link = *links) {
        if (link->sector != sector) {
          links = &link->next;
          continue;
        }
        *links = link->next;
        COM_Free_seclistlink(link);
      }
}

void I3D_ForgetWalker(const c_SPO_Walker* walker) {
  for (I3D_obj* obj = first_object; obj; obj = obj->after)
    if (obj->walker == walker) obj->walker = nullptr;
}

// Falls back to the nearest finer level that has a member, and level 0 is the object itself. If 3
// is asked for and only 1 is filled, it goes 3, 2, 1 and returns that member.
I3D_obj* I3D_obj::AtLevel(u32 level) {
  if (!lod) return this;
  while (level && (level >= lod->nmember || !lod->member[level])) level--;
  return level ? lod->member[level] : this;
}

// The limits are squared distances in rising order, and beyond the last the result is null, so
// callers must check it. With limits 100 and 400, a distance of 15 (225) gives level 1 and one of
// 25 (625) gives null. A forced level is held to the last one instead.
I3D_obj* I3D_obj::AtDistance(float dist2) {
  if (!lod) return this;
  u32 level = 0;
  if (lod->forced >= 0)
    level = std::min(static_cast<u32>(lod->forced), lod->count - 1);
  else
    while (level < lod->count && dist2 > lod->dist2[level]) level++;
  return level < lod->count ? AtLevel(level) : nullptr;
}

constexpr u32 FULL_CAST = 100;

// The low byte of `lgt_c` stores what is missing from 100, so a zeroed field means full cast. A
// stored 30 reads as 70, and anything from 100 up reads as 0.
u32 I3D_obj::Cast() const { return FULL_CAST - std::min(lgt_c & 0xFF, FULL_CAST); }

// What io points to depends on num: a u32, a float, an array or a record. Unknown numbers and a
// null io change nothing.
void I3D_obj::Prop(u32 num, void* io) {
  if (!io) return;
  u32* const value = static_cast<u32*>(io);
  switch (num) {
    case I3D_PROP_GET_DENSITIES:
      memcpy(io, density, sizeof density);
      return;
    case I3D_PROP_SET_DENSITY_0:
    case I3D_PROP_SET_DENSITY_0 + 1:
    case I3D_PROP_SET_DENSITY_0 + 2:
      density[num - I3D_PROP_SET_DENSITY_0] = *static_cast<float*>(io);
      return;
    case I3D_PROP_RELOAD_LIGHT:
      return ReloadLight(*static_cast<const s_I3D_LightFolder*>(io));
    case I3D_PROP_GET_CAST:
      *value = Cast();
      return;
    case I3D_PROP_GET_CAST + 1:
      // Stores the inverse of what Cast returns: 70 is kept as 30, and values over 100 count as
      // 100. The higher bits stay, since reflection lives in the next byte.
      lgt_c = (lgt_c & ~0xFFu) | (FULL_CAST - std::min(*value, FULL_CAST));
      return;
    case I3D_PROP_SET_SWITCH:
      flags = *value ? flags | I3D_OBJ_NO_SMOOTHING : flags & ~I3D_OBJ_NO_SMOOTHING;
      return;
    case I3D_PROP_GET_DIRECTIONAL:
    case I3D_PROP_GET_DIRECTIONAL + 1:
      return GetOrSet(num, I3D_PROP_GET_DIRECTIONAL, &lgt_a, io);
    case I3D_PROP_GET_AMBIENT:
    case I3D_PROP_GET_AMBIENT + 1:
      return GetOrSet(num, I3D_PROP_GET_AMBIENT, &lgt_b, io);
    case I3D_PROP_GET_REFLECTION:
      *value = lgt_c >> 8 & 0xFF;
      return;
    case I3D_PROP_GET_REFLECTION + 1:
      // Replaces bits 8 to 15 alone, because the byte below belongs to the cast. Values over 255
      // lose their upper bits, so 256 becomes 0.
      lgt_c = (lgt_c & ~0xFF00u) | (*value & 0xFF) << 8;
      return;
    case I3D_PROP_GET_REFLECTION_ID:
    case I3D_PROP_GET_REFLECTION_ID + 1:
      return GetOrSet(num, I3D_PROP_GET_REFLECTION_ID, &lgt_d, io);
    case I3D_PROP_GET_DB_TYPE:
      *value = flags >> 24 & 15;
      return;
    case I3D_PROP_GET_DB_TYPE + 1:
      // The type takes bits 24 to 27 of `flags`; the other flags must survive the write.
      flags = (flags & ~0x0F000000u) | (*value & 15) << 24;
      return;
    case I3D_PROP_ADD_STAGES:
      // io must point to two counters here. They are added to, so one pair can sum up several
      // objects if the caller zeroes it first.
      return AddStages(value);
    case I3D_PROP_COPY:
      return CopySettings(*static_cast<const I3D_obj*>(io));
    case I3D_PROP_GET_INFO:
      *static_cast<s_I3D_MeshInfo*>(io) = GetInfo();
      return;
  }
}

void I3D_obj::ReloadLight(const s_I3D_LightFolder& from) {
  if (nod && from.folder) BES_NOD_LM_Load(from.folder, nod, from.entity, false);
}

// Counts the materials and their pictures.
void I3D_obj::AddStages(u32 counts[2]) const {
  if (!mesh) return;
  for (const s_I3D_Item& item : mesh->items) {
    counts[0]++;
    if (item.mat) counts[1] += static_cast<u32>(std::ranges::count_if(item.mat->tex, [](u32 t) { return t != 0; }));
  }
}

void I3D_obj::CopySettings(const I3D_obj& from) {
  // The flags in I3D_OBJ_MODEL_FLAGS stay this object's own, as they go with its mesh, which isn't
  // copied here. The copy constructor therefore takes over all flags before it calls this.
  flags = (flags & I3D_OBJ_MODEL_FLAGS) | (from.flags & ~I3D_OBJ_MODEL_FLAGS);
  lgt_a = from.lgt_a;
  lgt_b = from.lgt_b;
  lgt_c = from.lgt_c;
  lgt_d = from.lgt_d;
  memcpy(density, from.density, sizeof density);
}

s_I3D_MeshInfo I3D_obj::GetInfo() const {
  s_I3D_MeshInfo info;
  if (!mesh) return info;
  info.mesh = mesh;
  info.vertices = static_cast<u32>(mesh->CornerCount());
  // There is no stored count of users, so all objects are walked. This object is among them, so
  // the result is at least 1.
  for (const I3D_obj* obj = first_object; obj; obj = obj->after) info.references += obj->mesh == mesh;
  for (const s_I3D_Item& item : mesh->items) info.faces += static_cast<u32>(item.idx.size() / 3);
  return info;
}

u32 I3D_obj::Items(s_I3D_Item** first) {
  if (first) *first = mesh ? mesh->items.data() : nullptr;
  return mesh ? static_cast<u32>(mesh->items.size()) : 0;
}

// With a null `out` it returns how many lights reach the object, whatever `max` is; otherwise it
// returns how many were written. The whole tree is searched on each call.
u32 I3D_obj::Lights(int, s_lig_light** out, u32 max) {
  if (!nod || !nod->pos) return 0;
  std::vector<s_lig_light*> found;
  CollectLights(Top(nod), SHD_WorldSphere(*this, *nod->pos->GetWorldMatrixPtr()), &found);
  if (!out) return static_cast<u32>(found.size());
  const size_t n = std::min<size_t>(found.size(), max);
  std::copy_n(found.begin(), n, out);
  return static_cast<u32>(n);
}

// Lights of the scene never move by themselves; those of a moment come and go.
void I3D_obj::LightCounts(u32* stat, u32* dyn) {
  if (stat) *stat = Lights(1, nullptr, 0);
  if (!dyn) return;
  const s_ShadeLight* reaching[64];
  *dyn = 0;
  if (!nod || !nod->pos) return;
  const u32 n = SHD_Reaching(SHD_WorldSphere(*this, *nod->pos->GetWorldMatrixPtr()), this, reaching, 64);
  // Counts the lights that are not lasting among at most 64 that reach the object.
  for (u32 i = 0; i < n; i++) *dyn += !reaching[i]->lasting;
}

// Copies the values, not the record itself: the other object's model may go first.
void I3D_obj::TakeMaterial(const I3D_obj* from) {
  // The first part of the other object supplies the material for all parts here. Parts without a
  // material record stay without one.
  if (!mesh || !from || !from->mesh || from->mesh->items.empty() || !from->mesh->items[0].mat) return;
  for (s_I3D_Item& item : mesh->items) {
    if (!item.mat) continue;
    *item.mat = *from->mesh->items[0].mat;
    // The copied pointer would still lead to the other material's data, which may go before this
    // object does.
    item.mat->scroll = nullptr;
  }
}

// For use after the corners of the mesh have changed: the bounds are measured again, and the baked
// light, which was computed for the old corners, is dropped.
void I3D_obj::Refresh() {
  if (mesh) I3D_UpdateBounds(mesh);
  baked.clear();
}

void I3D_obj::Render() {
  if (nod) REN_DrawObject(*this, nod);
}
