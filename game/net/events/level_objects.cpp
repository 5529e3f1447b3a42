// What the network game takes from a level that starts: ladders, doors, the spectators' camera, and what to load ahead.
#include <algorithm>

#include "engine/core/loader.h"
#include "engine/scene/ladders.h"
#include "engine/scene/node.h"
#include "game/characters/camera/camera.h"
#include "game/core/running_game.h"
#include "game/level/physics/doors.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/records/objects.h"
#include "game/net/rules/classes.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/weapons/items.h"

constexpr size_t MAX_LADDERS = 255;  // their numbers travel in a byte

void c_GNT_main::OnLevelStart(int from_save) {
  if (server) {
    ReleaseLadders();
    const size_t count = std::min<size_t>(static_cast<size_t>(std::max(COM_LADDER_GetNumber(), 0)), MAX_LADDERS);
    for (size_t i = 0; i < count; i++) {
      ladders.push_back(COM_LADDER_Get(static_cast<int>(i)));
      ladders[i]->enabled = 1;
      ladders[i]->listIndex = static_cast<i32>(i);
    }
    doors->Build(from_save);
  } else {
    doors->CloseAll();
  }
  FindSpectatorCamera();
  if (GNT_game.IsMultiplayer()) {  // where spectators begin
    GAM_free_camera.position = spectator_position;
    GAM_FreeCam_LookAlong(spectator_direction);
  }
  UpdateNorth();
}

void c_GNT_main::PreloadClasses() {
  COM_LDR_StartPart(0.2f, static_cast<u32>(GM_MP_classes.classes.size()));
  for (const s_GM_MP_Class& c : GM_MP_classes.classes) {
    c.Preload();
    COM_LDR_Update();
  }
  GM_items.PreloadWeapons();
}

// ---- ladders ----

void c_GNT_main::ReleaseLadders() {
  for (c_BES_Ladder* ladder : ladders)
    if (ladder) ladder->listIndex = -1;
  ladders.clear();
}

c_BES_Ladder* c_GNT_main::FindLadder(const s_NOD* node) {
  for (c_BES_Ladder* ladder : ladders)
    if (ladder && ladder->nod == node) return ladder;
  return nullptr;
}

void c_GNT_main::EnableLadder(c_BES_Ladder* ladder, int enabled, int announce) {
  if (!ladder) return;
  ladder->enabled = enabled != 0;
  if (announce && server && ladder->listIndex >= 0)
    server->Send(server->Others(), SRV_LADDERS_STATUS,
                 s_MSG_Ladder{static_cast<u8>(ladder->listIndex), static_cast<u8>(ladder->enabled)});
}

void c_GNT_srvmain::SendLadders(u32 client) {
  s_MSG_Ladders list;
  for (const c_BES_Ladder* ladder : owner->ladders)
    list.ladders.push_back({{static_cast<u32>(ED_NOD_EntityIndexUp(ladder->nod)), ladder->nod->id}, ladder->enabled});
  Send(s_GNT_To::Client(client), SRV_LADDERS_INIT, list);
}

void c_GNT_main::ReceiveLadders(const s_MSG_Ladders& m) {
  if (server) return;
  ReleaseLadders();
  for (const s_MSG_NodState& told : m.ladders) {
    c_BES_Ladder* const ladder = GNT_Named(COM_LADDER_Get(told.nod.entity, told.nod.id));
    if (ladder) ladder->enabled = told.state, ladder->listIndex = static_cast<i32>(ladders.size());
    ladders.push_back(ladder);
  }
}

void c_GNT_main::ReceiveLadder(const s_MSG_Ladder& m) {
  if (m.index >= ladders.size() || !ladders[m.index]) return GNT_DropMessage();
  ladders[m.index]->enabled = m.enabled != 0;
}

// ---- the spectators' camera ----

static const s_NOD* FindCamera(const s_NOD* node) {
  if (node->kind == UDK_SPECTATOR_CAMERA && node->data && static_cast<const s_GAM_CameraNod*>(node->data)->value)
    return node;
  for (const s_NOD* child : node->children)
    if (const s_NOD* const found = child->flags & NF_ENTITY ? FindCamera(child) : nullptr) return found;
  return nullptr;
}

void c_GNT_main::FindSpectatorCamera() {
  const s_NOD* const camera = ED_ent_list.root_nod ? FindCamera(ED_ent_list.root_nod) : nullptr;
  if (!camera) return;
  camera->pos->GetWorldPos(&spectator_position);
  c_Vector3 direction = GAM_MAT_TransformVector({0, 1, 0}, *camera->pos->GetWorldMatrixPtr());
  if (direction.Length2() == 0) return;
  direction.Normalize();
  spectator_direction = direction;
}
