// What the network game takes from a level that starts: ladders, doors, the spectators' camera, and what to load ahead.
#include <algorithm>

#include "engine/core/loader.h"
#include "engine/scene/ladders.h"
#include "engine/scene/node.h"
#include "game/characters/camera/camera.h"
#include "game/core/running_game.h"
#include "game/level/ladders.h"
#include "game/level/messages.h"
#include "game/level/physics/doors.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/players/classes.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/weapons/items.h"

void c_GNT_main::OnLevelStart(bool from_save) {
  // Ladders and doors are built where the server runs; a mere client just closes its doors.
  if (server) {
    GNT_ladders.Build();
    GNT_doors.Build(from_save);
  } else {
    GNT_doors.CloseAll();
  }
  // Must come before the free camera is placed, which takes position and direction from here.
  FindSpectatorCamera();
  if (GNT_game.IsMultiplayer()) {  // where spectators begin
    GAM_free_camera.position = GNT_game.spectator_position;
    GAM_FreeCam_LookAlong(GNT_game.spectator_direction);
  }
  UpdateNorth();
}

void c_GNT_main::PreloadClasses() {
  // The part is announced with the number of classes, and one update follows for each.
  COM_LDR_StartPart(0.2f, static_cast<u32>(GM_MP_classes.classes.size()));
  for (const s_GM_MP_Class& c : GM_MP_classes.classes) {
    c.Preload();
    COM_LDR_Update();
  }
  GM_items.PreloadWeapons();
}

void c_GNT_srvmain::SendLadders(u32 client) {
  s_MSG_Ladders list;
  for (const c_BES_Ladder* ladder : GNT_ladders.list)
    list.ladders.push_back({{static_cast<u32>(ED_NOD_EntityIndexUp(ladder->nod)), ladder->nod->id}, ladder->enabled});
  Send(s_GNT_To::Client(client), SRV_LADDERS_INIT, list);
}

// ---- the spectators' camera ----

static const s_NOD* FindCamera(const s_NOD* node) {
  // The first match, parents before children, wins. A camera without data or with a value of 0 is
  // passed over.
  if (node->kind == UDK_SPECTATOR_CAMERA && node->data && static_cast<const s_GAM_CameraNod*>(node->data)->value)
    return node;
  // Descends only into children marked as entities; what hangs below any other node isn't
  // searched.
  for (const s_NOD* child : node->children)
    if (const s_NOD* const found = child->flags & NF_ENTITY ? FindCamera(child) : nullptr) return found;
  return nullptr;
}

void c_GNT_main::FindSpectatorCamera() {
  const s_NOD* const camera = ED_ent_list.root_nod ? FindCamera(ED_ent_list.root_nod) : nullptr;
  // A level without such a camera leaves position and direction as they were.
  if (!camera) return;
  camera->pos->GetWorldPos(&GNT_game.spectator_position);
  // The camera looks along its node's y axis, turned into the world.
  c_Vector3 direction = GAM_MAT_TransformVector({0, 1, 0}, *camera->pos->GetWorldMatrixPtr());
  // A matrix that shrinks the axis to nothing gives no direction to normalise: the earlier one
  // stays, beside the new position.
  if (direction.Length2() == 0) return;
  direction.Normalize();
  GNT_game.spectator_direction = direction;
}
