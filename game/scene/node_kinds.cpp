/*
 * Answers the engine's questions about the game's own node kinds by switching on the kind. The
 * data pointer is untyped, so creating, copying and releasing must agree on the type behind each
 * kind, and a new kind with data needs a case in all three. Respawn points keep their group in the
 * node's value instead, and the deletion of AI array nodes is passed on to the AI array code.
 */
#include "game/scene/node_kinds.h"

#include "base/format.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node_geometry.h"
#include "game/core/level_folder.h"
#include "game/core/running_game.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/camera_paths/camera_paths.h"
#include "game/scene/entity_list.h"

// The cast is unchecked, so the kind must be tested first. Deleting through the right type
// matters: s_GAM_MissingPart owns a vector that its destructor has to free.
template <class T>
static T* DataOfKind(const s_NOD* nod) {
  return static_cast<T*>(nod->data);
}

void GAM_UDNOD_CreateData(s_NOD* nod) {
  switch (nod->kind) {
    case UDK_PLAYER:
      nod->data = new s_GAM_PlayerNod;
      break;
    case UDK_FAUNA:
      nod->data = new s_GAM_FaunaNod;
      break;
    case UDK_MP_HELPER:
      nod->data = new s_GAM_MpHelperNod;
      break;
    case UDK_RESPAWN_POINT:
      // This is -1, no group. Zero would not do, as it is the first id that groups are given.
      nod->value = 0xFFFFFFFF;
      break;
    case UDK_SPECTATOR_CAMERA:
      nod->data = new s_GAM_CameraNod;
      break;
    case UDK_MISSING_PART:
      nod->data = new s_GAM_MissingPart;
      break;
    default:
      break;
  }
}

void GAM_UDNOD_ReleaseData(s_NOD* nod) {
  switch (nod->kind) {
    case UDK_PLAYER:
      delete DataOfKind<s_GAM_PlayerNod>(nod);
      break;
    case UDK_FAUNA:
      delete DataOfKind<s_GAM_FaunaNod>(nod);
      break;
    case UDK_MP_HELPER:
      delete DataOfKind<s_GAM_MpHelperNod>(nod);
      break;
    case UDK_SPECTATOR_CAMERA:
      delete DataOfKind<s_GAM_CameraNod>(nod);
      break;
    case UDK_MISSING_PART:
      delete DataOfKind<s_GAM_MissingPart>(nod);
      break;
    case UDK_AIA_VERTEX:
      // The AI array code is told while the node's data pointer is still set; it is cleared only
      // after the switch.
      ED_AIARRAY_OnVertexDeleted(nod);
      break;
    case UDK_AIA_POLY:
      ED_AIARRAY_OnPolyDeleted(nod);
      break;
    default:
      break;
  }
  nod->data = nullptr;
}

// Each copy gets an allocation of its own, because each node deletes its data on release. For the
// kinds copied through DataOfKind the source must have data, which is dereferenced untested.
uptr GAM_UDNOD_CopyData(s_NOD* copy, const s_NOD* source) {
  copy->dup_src = nullptr;
  switch (copy->kind) {
    case UDK_PLAYER:
      copy->data = new s_GAM_PlayerNod(*DataOfKind<s_GAM_PlayerNod>(source));
      break;
    case UDK_FAUNA:
      copy->data = new s_GAM_FaunaNod(*DataOfKind<s_GAM_FaunaNod>(source));
      break;
    case UDK_MP_HELPER:
      copy->data = new s_GAM_MpHelperNod(*DataOfKind<s_GAM_MpHelperNod>(source));
      break;
    case UDK_RESPAWN_POINT:
      copy->value = source->value;
      break;
    case UDK_SPECTATOR_CAMERA:
      copy->data = new s_GAM_CameraNod(*DataOfKind<s_GAM_CameraNod>(source));
      break;
    case UDK_MISSING_PART:
      copy->data = new s_GAM_MissingPart(*DataOfKind<s_GAM_MissingPart>(source));
      break;
    case UDK_AIA_POLY:
      ED_AIARRAY_OnPolyDuplicated(source, copy);
      return 1;
    default:
      break;
  }
  return 0;
}

void GAM_UDNOD_FillFaces(s_NOD* nod) {
  switch (nod->kind) {
    case UDK_PLAYER:
      return BES_NOD_DUM_Fill_nod_cface(nod, 0.25f);
    case UDK_FAUNA:
    case UDK_MP_HELPER:
    case UDK_RESPAWN_POINT:
      return BES_NOD_DUM_Fill_nod_cface(nod, 0.4f);
    case UDK_SPECTATOR_CAMERA:
      return BES_NOD_LvlCamera_Fill_nod_cface(nod, 0.8f);
    case UDK_NORTHSTAR:
      return BES_NOD_Northstar_Fill_nod_cface(nod, 1);
    case UDK_AIA_VERTEX:
      return BES_NOD_DUM_Fill_nod_cface(nod, 0.1f);
    default:
      break;
  }
}

const char* GAM_UDNOD_GetName(const s_NOD* nod) {
  static constexpr const char* NAMES[] = {"Player",    "Fauna",      "MP helper", "Respawn point", "Spectator camera",
                                          "Northstar", "AIA vertex", "AIA poly",  "Missing part"};
  // Unsigned, so a kind below UDK_PLAYER wraps to a huge number and ends as unknown. Kind 259
  // gives 2, "MP helper"; the names must keep the order of the enum.
  const u32 i = nod->kind - UDK_PLAYER;
  return i < std::size(NAMES) ? NAMES[i] : "UD unknown";
}

bool GAM_IsPlaceholder(const s_NOD* root) {
  return !root->children.empty() && BES_NOD_GetProp(root->children.front(), "placeholder");
}

void GAM_EVENT_LoadPath(s_BES_Event* event) {
  // An event that already has its path keeps it, so repeated calls load nothing twice. Clearing
  // the pointer in GAM_EVENT_FreePath is what allows the next load.
  if (event->anim || event->path.empty()) return;
  event->anim = CAM_ANM_Load(FMT_Text("%s\\%s", GAM_GetLevelSubDir(), event->path).c_str());
}

void GAM_EVENT_FreePath(s_BES_Event* event) {
  CAM_ANM_Free(event->anim);
  event->anim = nullptr;
}

// The caller must give room for all vertices of the polygon. Positions are packed: when the second
// of three is gone, the third lands in out[1] and the result is 2.
u32 GAM_UDNOD_GetPolyVertexPositions(const s_NOD* poly, c_Vector3* out) {
  u32 n = 0;
  if (poly->kind != UDK_AIA_POLY || !poly->data) return 0;
  for (u32 vertex : DataOfKind<s_AIA_PolyData>(poly)->vertices)
    if (const s_NOD* nod = ED_ent_list.GetNod(vertex); nod && nod->pos) nod->pos->GetWorldPos(&out[n++]);
  return n;
}
