/*
 * Finds nodes by name, beginning of a name or id, walks up to parents and tells which stage or
 * level of detail is current. The downward searches share one depth-first walk, which can stop at
 * entities, and report the number of visited nodes as script cost. Searches by id first ask a
 * small table, whose entries count only while the change counter of the tree stands still and the
 * way up still leads to the root.
 */
#include "engine/scene/search.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>

#include "engine/core/text_helpers.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "engine/scene/node_internal.h"
#include "engine/script/spend.h"

// A name as nodes have it. Nearly all are plain letters and stay where they are.
class c_Wanted {
 public:
  // The text points either to the caller's characters or to the kept copy, so this object and the
  // caller's name must both outlive the search.
  explicit c_Wanted(std::string_view name) : text(name.data()), size(static_cast<u32>(name.size())) {
    // With a signed char, bytes above 127 are negative. Such names and those too long for a node
    // go through the conversion that NOD_SetName uses, so both sides are changed and cut alike.
    if (name.size() < sizeof s_NOD::dev_name && std::ranges::none_of(name, [](char c) { return c < 0; })) return;
    kept = NOD_ToName(name);
    text = kept.c_str();
    size = static_cast<u32>(kept.size());
  }
  // A copy's text could still point into the string of the object it was made from.
  c_Wanted(const c_Wanted&) = delete;
  c_Wanted& operator=(const c_Wanted&) = delete;

  const char* text;
  u32 size;

 private:
  std::string kept;
};

// The first letter decides nearly every comparison of a long search.
static bool MayBeginAlike(char a, char b) { return ((a ^ b) & ~0x20) == 0; }

// The first test only ignores the letter case bit: 'A' and 'a' differ by 0x20 and pass. It also
// lets pairs such as '@' and '`' through, so the full comparison has to follow.
static bool HasName(const s_NOD* nod, const char* name) {
  return MayBeginAlike(nod->dev_name[0], name[0]) && COM_TXT_strings_same(nod->dev_name, name);
}

// Each child is tested before its own children, in list order. With entities shut out, an entity
// hides everything below it as well. The starting node is not tested here.
template <class Match>
static s_NOD* Search(const s_NOD* nod, bool entities, const Match& match, u32* seen) {
  for (s_NOD* child : nod->children) {
    if (child->flags & NF_ENTITY && !entities) continue;
    ++*seen;
    if (match(child)) return child;
    if (s_NOD* found = Search(child, entities, match, seen)) return found;
  }
  return nullptr;
}

// The cost is charged whether or not something was found: 100 visited nodes spend 6400.
template <class Match>
static s_NOD* FindBelow(const s_NOD* nod, bool entities, const Match& match) {
  constexpr u32 COST = 64;  // of a node, which may lie anywhere in memory
  u32 seen = 0;
  s_NOD* const found = Search(nod, entities, match, &seen);
  SCR_Spend(seen * COST);
  return found;
}

// The starting node comes last, so a node below it with the same name wins. It is tested even if
// it is an entity and entities are shut out.
template <class Match>
static s_NOD* Find(s_NOD* nod, bool entities, const Match& match) {
  if (s_NOD* found = FindBelow(nod, entities, match)) return found;
  return match(nod) ? nod : nullptr;
}

s_NOD* BES_GetNod(s_NOD* nod, const char* name) {
  if (!nod || !name) return nullptr;
  const c_Wanted wanted(name);
  return Find(nod, true, [name = wanted.text](const s_NOD* n) { return HasName(n, name); });
}

s_NOD* BES_GetNodNoEntity(s_NOD* nod, const char* name) {
  if (!nod || !name) return nullptr;
  const c_Wanted wanted(name);
  return Find(nod, false, [name = wanted.text](const s_NOD* n) { return HasName(n, name); });
}

s_NOD* BES_GetNodEntity(s_NOD* root, const char* name) {
  if (!root || !name) return nullptr;
  const c_Wanted wanted(name);
  return Find(root, true, [name = wanted.text](const s_NOD* n) { return n->flags & NF_ENTITY && HasName(n, name); });
}

s_NOD* BES_NOD_GetEntity(s_NOD* root, const char* name) { return BES_GetNodEntity(root, name); }

s_NOD* BES_GetChild(s_NOD* nod, const char* name) {
  if (!nod || !name) return nullptr;
  const c_Wanted wanted(name);
  for (s_NOD* child : nod->children)
    if (HasName(child, wanted.text)) return child;
  return nullptr;
}

s_NOD* BES_FindNodNameBegin(s_NOD* nod, const char* begin, int len, bool entities) {
  if (!nod || !begin) return nullptr;
  // A len of 0 or less takes the whole text; otherwise the end zero may still cut it shorter. The
  // text need not end after count characters, which is why the count goes along to the comparison.
  const c_Wanted wanted({begin, len > 0 ? strnlen(begin, static_cast<size_t>(len)) : strlen(begin)});
  return Find(nod, entities, [begin = wanted.text, count = wanted.size](const s_NOD* n) {
    // An empty beginning has no first letter to test, so that filter is left out.
    return (!count || MayBeginAlike(n->dev_name[0], begin[0])) && COM_TXT_strings_same_len(n->dev_name, begin, count);
  });
}

// ---- by id ----

// Saves, messages and seats ask for the same nodes again and again. An entry holds while no node has left its place.
struct s_Known {
  const s_NOD* root = nullptr;
  u64 id = 0;
  s_NOD* nod = nullptr;
  u32 changes = 0;
};
static std::array<s_Known, 1024> known;

static s_Known& Known(const s_NOD* root, u64 id) {
  // The shift by 54 leaves the top 10 bits, 0 to 1023, which is just the size of the table; the
  // two must be changed together.
  return known[((reinterpret_cast<uptr>(root) >> 5 ^ id) * 0x9E3779B97F4A7C15u) >> 54];
}

// Callers also move nodes by hand: the way up must still lead to the root.
static bool IsInside(const s_NOD* root, const s_NOD* nod) {
  while (nod != root && nod->parent && !(nod->flags & NF_ENTITY)) nod = nod->parent;
  // The climb stops at an entity on the way, so this agrees with the search, which does not enter
  // entities either.
  return nod == root;
}

s_NOD* BES_GetSubEntity(s_NOD* root, u64 id) {
  if (!root) return nullptr;
  if (root->id == id) return root;
  s_Known& entry = Known(root, id);
  // The order matters: the node is read only after the change counter has matched, because an
  // older entry may point to a node that is gone. An unused entry has a null root and fails at the
  // first test.
  if (entry.root == root && entry.id == id && entry.changes == NOD_Changes() && entry.nod->id == id &&
      IsInside(root, entry.nod))
    return entry.nod;
  s_NOD* found = FindBelow(root, false, [=](const s_NOD* n) { return n->id == id; });
  // Only finds are kept, and they overwrite whatever shared the slot; an id that is missing is
  // searched for each time.
  if (found) entry = {root, id, found, NOD_Changes()};
  return found;
}

s_NOD* BES_FindSubEntity(s_NOD* root, u64 id) { return BES_GetSubEntity(root, id); }

// ---- upwards ----

s_NOD* BES_GetParentEntity(s_NOD* nod) {
  while (nod && !(nod->flags & NF_ENTITY)) nod = nod->parent;
  return nod;
}

s_NOD* BES_NOD_FindParentScript(s_NOD* nod) {
  while (nod && !nod->obj_script) nod = nod->parent;
  return nod;
}

bool BES_NOD_Is_Child(s_NOD* top, s_NOD* nod) {
  if (!top || !nod) return false;
  // Starting at the parent means that a node is not its own child.
  for (nod = nod->parent; nod; nod = nod->parent)
    if (nod == top) return true;
  return false;
}

// ---- what stands and shows now ----

bool BES_NOD_IsNoLowDstr(s_NOD* nod) {
  if (!nod) return false;
  // A stage counts only while it is the one its owner has chosen.
  if (nod->flags & NF_STAGE && nod->dstr_owner && nod->dstr_owner->dstr != nod) return false;
  if (!(nod->flags & NF_LOD_MEMBER)) return true;
  s_NOD* head = nod->parent;
  while (head && head->flags & NF_LOD_MEMBER) head = head->parent;
  // The head is the nearest node above that is not itself a member of the levels. The node shows
  // only if its object is the one the head would use at the present camera distance.
  return nod->obj && head && BES_OBJ_GetCurLodDstr(head->obj) == nod->obj;
}

I3D_obj* BES_OBJ_GetCurLodDstr(I3D_obj* obj) {
  if (!obj) return nullptr;
  // A node whose current stage is another node hands over to that stage's object; with no stage at
  // all the result is null.
  if (obj->nod && obj->nod->dstr != obj->nod) obj = obj->nod->dstr ? obj->nod->dstr->obj : nullptr;
  if (!obj || !obj->lod) return obj;
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  c_Vector3 at;
  if (obj->nod && obj->nod->pos) obj->nod->pos->GetWorldPos(&at);
  // Distances stay squared, so the scale is applied twice: at distance 10 with scale 2 the value
  // is 400, the square of 20.
  return obj->AtDistance(at.Dist2(camera.pos) * camera.dist_scale * camera.dist_scale);
}
