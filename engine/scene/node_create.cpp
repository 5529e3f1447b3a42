// Single nodes for the editor and the scene reader.
#include <cstring>
#include <string>

#include "engine/core/utf8.h"
#include "engine/scene/kind_data.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/node_internal.h"
#include "engine/scene/waypoints.h"

// Makes nodes of given kinds, each with a name, a placement and, where a size above 0 is asked
// for, a box of hit faces. The public makers go through one shared helper and then add what their
// kind needs, such as a data record, a radius or an entry among the waypoints. The helper runs
// first because the later steps work on a node that already has its kind and placement.
constexpr float DUMMY_SIZE = 1, WAYPOINT_SIZE = 0.25f, HELPER_SIZE = 0.1f, ITEM_SIZE = 0.3f, DUMMY_RADIUS = 0.5f;

std::string NOD_ToName(std::string_view text) {
  std::string name = TXT_AsUtf8(text);
  name.resize(TXT_FitUtf8(name, sizeof s_NOD::dev_name - 1));
  return name;
}

// The name is turned into its own string before the array is cleared, and clearing the whole array
// supplies the end zero, which std::string::copy does not write.
void NOD_SetName(s_NOD* nod, const char* name) {
  const std::string kept = NOD_ToName(name);
  memset(nod->dev_name, 0, sizeof nod->dev_name);
  kept.copy(nod->dev_name, kept.size());
}

static s_NOD* Create(u32 kind, const char* name, float face_size) {
  auto* nod = new s_NOD;
  nod->kind = kind;
  nod->id = 1;
  NOD_SetName(nod, name);
  nod->pos = new c_POS;
  nod->pos->Init(nullptr, 0);
  // Size 0 means no box here: lights get theirs from their own call.
  if (face_size > 0) BES_NOD_DUM_Fill_nod_cface(nod, face_size);
  return nod;
}

s_NOD* BES_NOD_CreateEmptyBES() { return Create(NK_MODEL, "emptyBES", DUMMY_SIZE); }

s_NOD* BES_NOD_CreateDummy() {
  s_NOD* nod = Create(NK_DUMMY, "Dummy", DUMMY_SIZE);
  nod->radius = DUMMY_RADIUS;
  return nod;
}

s_NOD* BES_NOD_CreateLight(u32 type) {
  s_NOD* nod = Create(NK_LIGHT, "Light", 0);
  NOD_CreateData(nod, type);
  BES_NOD_LIG_Fill_nod_cface(nod);
  return nod;
}

s_NOD* BES_NOD_CreateEvent(u32 type) {
  s_NOD* nod = Create(NK_EVENT, type == EV_SOUND ? "Sound" : "Event", DUMMY_SIZE);
  NOD_CreateData(nod, type);
  return nod;
}

// Id 0 asks for a free one. When the id cannot be registered, the new node is released again and
// the caller gets null.
s_NOD* BES_NOD_CreateWaypoint(u32 id) {
  if (!id) id = WAY_WP_FindFree();
  s_NOD* nod = Create(NK_WAYPOINT, "Waypoint", WAYPOINT_SIZE);
  if (WAY_WP_Create(id, nod)) {
    nod->value = id;
    return nod;
  }
  BES_ReleaseNOD(nod);
  return nullptr;
}

s_NOD* BES_NOD_CreateWorldSector() {
  s_NOD* nod = Create(NK_SECTOR, "World sector", 0);
  NOD_CreateData(nod, 0);
  BES_NOD_CreateWorldSectorNodData(nod);
  BES_NOD_SetWorldSectorDefaultUserData(nod);
  return nod;
}

s_NOD* BES_NOD_CreateScrHelper() {
  s_NOD* nod = Create(NK_SCRIPT_HELPER, "Script helper", HELPER_SIZE);
  NOD_CreateData(nod, 0);
  return nod;
}

s_NOD* BES_NOD_CreateUserDefined(u32 kind) {
  s_NOD* nod = Create(kind, "", kind == NK_ITEM ? ITEM_SIZE : 0);
  NOD_CreateData(nod, 0);
  // The hook needs the finished node, so the node starts with an empty name and is named
  // afterwards.
  const auto* name = reinterpret_cast<const char*>(BES_Hook(nod, UD_NAME, nullptr));
  NOD_SetName(nod, name ? name : "Helper");
  return nod;
}
