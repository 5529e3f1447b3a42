/*
 * Changes the node tree: hangs nodes elsewhere, releases subtrees and duplicates them. A release
 * detaches the top node, tells the listeners about each node, takes the children first, and then
 * frees the nodes at once or keeps them for BES_FreeReleasedNodes. A duplicate is made in passes
 * over a list of source and copy pairs, because links can be set only when all copies exist.
 * Meanwhile each source's dup_src leads to its copy.
 */
#include "engine/scene/node.h"

#include <algorithm>
#include <cstring>

#include "engine/physics/bodies.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/sectors.h"
#include "engine/scene/kind_data.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node_internal.h"
#include "engine/scene/released_nodes.h"
#include "engine/scene/search.h"
#include "engine/script/handles.h"

static t_UDfn hook;

void COM_Register_ED_UD_function(t_UDfn fn) { hook = fn; }

uptr BES_Hook(s_NOD* nod, u32 op, void* data) { return hook ? hook(nod, op, data) : 0; }

using t_Listener = void (*)(s_NOD*);

static std::vector<t_Listener>& Listeners() {
  static std::vector<t_Listener> listeners;  // made on first use: others register while the program still starts
  return listeners;
}

void BES_AddReleaseListener(t_Listener fn) {
  auto& all = Listeners();
  if (std::find(all.begin(), all.end(), fn) == all.end()) all.push_back(fn);
}

// Rises whenever a node is detached or released, so a remembered lookup can be seen to be out of
// date. Duplicating leaves it alone.
static u32 changes;

u32 NOD_Changes() { return changes; }

static void Detach(s_NOD* nod) {
  changes++;
  if (!nod->parent) return;
  auto& list = nod->parent->children;
  const auto it = std::find(list.begin(), list.end(), nod);
  if (it != list.end()) list.erase(it);
  nod->parent = nullptr;
}

void BES_NOD_SetParent(s_NOD* nod, s_NOD* parent) {
  if (!nod || nod == parent || BES_NOD_Is_Child(nod, parent)) return;
  // A fresh duplicate names its parent without being in the child list. Only when both agree is
  // there nothing to do; otherwise the node is still appended below.
  if (parent && nod->parent == parent &&
      std::find(parent->children.begin(), parent->children.end(), nod) != parent->children.end())
    return;
  Detach(nod);
  nod->parent = parent;
  if (parent) parent->children.push_back(nod);
}

// ---- renderer objects ----

I3D_obj* BES_CreateI3DObject_Instance(I3D_obj* tpl, s_NOD* nod) {
  if (!tpl) return nullptr;
  auto* obj = new I3D_obj(*tpl);
  obj->nod = nod;
  obj->kind = tpl->kind;
  if (!tpl->lod) return obj;
  // Each instance gets its own record with the template's distances, but only itself as a member.
  // NOD_LinkLods adds the lower levels.
  obj->lod = I3D_CreateLod(tpl->lod->count);
  std::copy_n(tpl->lod->dist2, tpl->lod->count, obj->lod->dist2);
  obj->lod->sw = tpl->lod->sw;
  obj->lod->nmember = 1;
  obj->lod->member[0] = obj;
  return obj;
}

static s_NOD* LodHead(s_NOD* nod) {
  while (nod && nod->flags & NF_LOD_MEMBER) nod = nod->parent;
  return nod;
}

void BES_ReleaseObject(I3D_obj* obj) {
  if (!obj) return;
  if (obj->nod && obj->kind == I3D_OBJ_MEMBER) {
    const s_NOD* head = LodHead(obj->nod);
    s_I3D_LodRec* lod = head && head->obj ? head->obj->lod : nullptr;
    // Entry 0 is the head itself. A lower level's entry is emptied and not closed up, so the
    // others keep their numbers.
    for (u32 i = 1; lod && i < lod->nmember; i++)
      if (lod->member[i] == obj) lod->member[i] = nullptr;
  }
  if (obj->nod && obj->nod->obj == obj) obj->nod->obj = nullptr;
  delete obj;
}

// Levels form a chain of first children. With a count of 3, the head, its first child and that
// one's first child fill entries 0 to 2. Expects a record that holds just the head, and the
// objects of all levels already made.
void NOD_LinkLods(s_NOD* head) {
  if (!head->obj || !head->obj->lod) return;
  s_I3D_LodRec* lod = head->obj->lod;
  s_NOD* level = head;
  while (lod->nmember < lod->count && !level->children.empty() && level->children[0]->flags & NF_LOD_MEMBER) {
    level = level->children[0];
    lod->member[lod->nmember++] = level->obj;
  }
}

// ---- releasing ----

static void ReleasePhysics(s_NOD* nod) {
  s_BES_PHS_init* phs = nod->phs;
  if (!phs) return;
  // Duplicates share the design and count their references, so it is not deleted directly. The
  // door record belongs to this set-up alone.
  if (phs->design) COM_Tesmor_DeleteColDesign(phs->design);
  delete phs->door;
  delete phs;
}

static void Free(s_NOD* nod) {
  SCR_Drop(nod);
  ReleasePhysics(nod);
  delete nod->stat_bound;
  if (nod->pos) nod->pos->ReleaseChild(nullptr);
  delete nod;
}

// Null until the first BES_FreeReleasedNodes: up to then nodes are freed at once. Afterwards they
// stay in memory until the next call, though without their object and kind data.
static std::vector<s_NOD*>* kept = nullptr;

void BES_FreeReleasedNodes() {
  if (!kept) kept = new std::vector<s_NOD*>;
  for (s_NOD* nod : *kept) Free(nod);
  kept->clear();
}

static void ReleaseTree(s_NOD* nod) {
  const auto& listeners = Listeners();
  // Goes by index because a listener may register another, which can move the list's memory. The
  // node still has its children, object and data here.
  for (size_t i = 0; i < listeners.size(); i++) listeners[i](nod);
  // A listener may have released some of them: take what is there now.
  while (!nod->children.empty()) {
    s_NOD* child = nod->children.back();
    nod->children.pop_back();
    ReleaseTree(child);
  }
  // An owner whose current stage goes counts as removed, which null stands for.
  if (nod->dstr_owner && nod->dstr_owner->dstr == nod) nod->dstr_owner->dstr = nullptr;
  BES_ReleaseObject(nod->obj);
  NOD_ReleaseData(nod);
  if (kept)
    kept->push_back(nod);
  else
    Free(nod);
  changes++;  // listeners may have looked it up
}

void BES_ReleaseNOD(s_NOD* nod) {
  if (!nod) return;
  Detach(nod);
  ReleaseTree(nod);
}

// ---- duplicating ----

static s_NOD* Copied(s_NOD* src) { return src ? src->dup_src : nullptr; }

struct s_Instance {  // a model instance and its copy
  s_NOD* root = nullptr;
  s_NOD* copy = nullptr;
};

using t_Pairs = std::vector<std::pair<s_NOD*, s_NOD*>>;  // source, copy

// `above` is the nearest placement in the copy, not the source's parent, so the copy's chain of
// placements is its own.
static c_POS* CopyPlacement(const c_POS* src, c_POS* above) {
  auto* pos = new c_POS;
  pos->Init(above, src->flags & POS_FLAG_MATRIX);
  if (src->transform) *pos->transform = *src->transform;
  if (src->local_matrix) *pos->local_matrix = *src->local_matrix;
  return pos;
}

static s_BES_PHS_init* CopyPhysics(const s_BES_PHS_init* src) {
  auto* phs = new s_BES_PHS_init(*src);
  // The body stays with the source; the copy starts without one. The design is shared by count,
  // the door record copied.
  phs->body = nullptr;
  if (phs->design) phs->design->refs++;
  if (phs->door) phs->door = new s_Tesmor_door(*phs->door);
  return phs;
}

static void CopyFields(s_NOD* copy, const s_NOD* src) {
  memcpy(copy->dev_name, src->dev_name, sizeof copy->dev_name);
  copy->id = src->id;
  copy->kind = src->kind;
  // The copy does not become an entity root by this. Mesh, template and extra are shared pointers
  // into the model; gflags, special and stat_bound are not copied here.
  copy->flags = src->flags & ~NF_ENTITY;
  copy->clip2 = src->clip2;
  copy->text = src->text;
  copy->item_type = src->item_type;
  copy->mesh = src->mesh;
  copy->obj_tpl = src->obj_tpl;
  copy->cfaces = src->cfaces;
  copy->radius = src->radius;
  copy->extra = src->extra;
  if (src->phs) copy->phs = CopyPhysics(src->phs);
}

static s_NOD* CopyTree(s_NOD* src, s_NOD* parent, c_POS* above, s_Instance instance, t_Pairs* made) {
  auto* copy = new s_NOD;
  src->dup_src = copy;  // until all links are set
  made->emplace_back(src, copy);
  CopyFields(copy, src);
  copy->parent = parent;
  if (src->pos) {
    copy->pos = CopyPlacement(src->pos, above);
    above = copy->pos;
  }
  // A new model instance begins here. When a node N inside instance R is duplicated, N's copy
  // becomes the root for all copied nodes of R, and takes R's model so that the shared geometry
  // stays alive.
  if (src->model_root != instance.root) {
    instance = {src->model_root, copy};
    if (src->model_root) copy->model = src->model_root->model;
  }
  copy->model_root = instance.copy;
  copy->children.reserve(src->children.size());
  // Only children are tested, so the node to be duplicated may itself be an entity root.
  for (s_NOD* child : src->children)
    if (!(child->flags & NF_ENTITY)) copy->children.push_back(CopyTree(child, copy, above, instance, made));
  return copy;
}

// Needs every copy to exist, since a stage may come later in the list than its owner. An intact
// source points to itself, so its copy does too; a removed one stays removed and gets no object.
static void CopyStage(s_NOD* copy, const s_NOD* src) {
  copy->dstr_owner = Copied(src->dstr_owner);
  copy->dstr = Copied(src->dstr);
  // What stands for the source may lie elsewhere: the copy is then whole again.
  const bool restored = src->dstr && !copy->dstr;
  if (restored) copy->dstr = copy;
  if (src->obj || restored) copy->obj = BES_CreateI3DObject_Instance(src->obj ? src->obj : src->obj_tpl, copy);
}

static void CopySectorLinks(s_NOD* copy, const s_NOD* src) {
  if (!src->obj || !copy->obj) return;
  // Points to where the next link goes, which keeps the order and needs no special case for the
  // first. If no link can be had, the list stays shorter.
  s_I3D_obj_seclink** end = &copy->obj->sectors;
  for (const s_I3D_obj_seclink* link = src->obj->sectors; link; link = link->next) {
    *end = COM_Alloc_seclistlink();
    if (!*end) return;
    (*end)->sector = link->sector;
    end = &(*end)->next;
  }
}

static void CopyGameData(s_NOD* copy, s_NOD* src) {
  copy->dup_src = src;
  BES_Hook(copy, UD_COPY, src);
  copy->dup_src = nullptr;
}

s_NOD* BES_NOD_Duplicate(s_NOD* src, s_NOD* parent, bool keep_links, u32 entity) {
  if (!src) return nullptr;
  static t_Pairs spare;  // kept between calls; a call from inside the hook gets its own
  t_Pairs made = std::move(spare);
  // The list taken over still holds the last call's pairs; clearing it keeps the memory.
  made.clear();

  s_NOD* copy = CopyTree(src, parent, nullptr, {}, &made);
  copy->entity = entity;
  for (auto [from, to] : made) CopyStage(to, from);
  // A separate pass, because NOD_LinkLods on a head reads the objects of levels that come later in
  // the list.
  for (auto [from, to] : made) {
    NOD_LinkLods(to);
    if (keep_links) CopySectorLinks(to, from);
    if (!from->data) continue;
    NOD_CopyData(to, from, keep_links);
    NOD_RemapData(to, Copied);
  }
  // Must be done before the hook runs: if it duplicates something itself, a mark left here would
  // pass for a copy made by that call.
  for (auto [from, to] : made) from->dup_src = nullptr;
  for (auto [from, to] : made)
    if (from->kind >= NK_USER) CopyGameData(to, from);
  spare = std::move(made);
  return copy;
}
