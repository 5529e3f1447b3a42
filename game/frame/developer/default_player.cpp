// A character for trying a level out.
#include "engine/core/text_helpers.h"
#include "engine/desktop/system.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "game/characters/player_kinds.h"
#include "game/editor/selection/picking.h"
#include "game/frame/developer/tools.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/script/functions/players.h"

// A mark with a script makes a character of its own.
static const s_NOD* FindMark(const s_NOD* nod, bool with_script) {
  const auto* const mark = nod->kind == UDK_PLAYER ? static_cast<const s_GAM_PlayerNod*>(nod->data) : nullptr;
  if (mark && nod->pos && (with_script || !*mark->script)) return nod;
  for (const s_NOD* child : nod->children)
    if (const s_NOD* const found = FindMark(child, with_script)) return found;
  return nullptr;
}

// Who looks on from high above starts on the ground there.
static c_Vector3 OnGround(c_Vector3 from) {
  const s_ED_RayPick below = ED_SEL_RayPickGround({.start = from, .segment = {0, 0, -1000}});
  return below.nod ? below.point : from;
}

bool GAM_HasLocalPlayer() { return GNT_players->GetLocalNetPlayer() != nullptr; }

void GM_CreateDefaultPlayer(int player, u32 side) {
  constexpr u32 NEXT_FREE_MEMBER = 256, OTHERS_WALK_AROUND = 2;
  u32 weapons[] = {41, 2, 22, 37, 38, 59, 60};  // only the player gets the last, the medical kit

  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  s_SC_P_RespawnPos start{};
  start.pos = camera.pos;
  c_Vector3 forward = camera.dir;
  const s_NOD* const root = ED_ent_list.root_nod;
  const s_NOD* mark = player >= GM_PLAYER_AT_MARK && root ? FindMark(root, false) : nullptr;
  if (!mark && player == GM_PLAYER_AT_MARK && root) mark = FindMark(root, true);
  if (!mark && player == GM_PLAYER_OF_TEST_GAME) start.pos = OnGround(start.pos);
  if (mark) {
    mark->pos->GetWorldPos(&start.pos);
    forward = GAM_MAT_TransformVector({0, 1, 0}, *mark->pos->GetWorldMatrixPtr());
  }
  start.heading = std::atan2(forward.x, forward.y);

  std::string name = side ? "Default VC" : "Default US";
  if (char user[256]; player) name = GetUserNameA(user, sizeof user) ? user : "Default(GetUserName failed)";
  char16_t wide_name[256];

  s_SC_P_Create who{};
  who.kind = static_cast<u32>(player ? e_GM_pl_control::local_human : e_GM_pl_control::local_ai);
  who.flags = player ? OTHERS_WALK_AROUND : 0;
  who.side = side;
  who.member = NEXT_FREE_MEMBER;
  who.name = name.c_str();
  who.name_wide = UNI_AnsiToUni(name.c_str(), wide_name, std::size(wide_name));
  who.definition = player ? "default_PC" : side ? "default_AIVC" : "default_AIUS";
  who.equipment = "g\\Characters\\cup_hocbao03\\eqp\\alpha01\\cvp_hocbao03_eqp[alpha01].ini";
  who.head = player ? "hwm_012" : "";
  who.head_equipment = player ? "g\\characters\\test_head_eqp.ini" : "";
  who.voice = !player && side ? "vc" : "va";
  who.start = &start;
  who.weapon_count = static_cast<u32>(std::size(weapons)) - (player ? 0 : 1);
  who.weapons = weapons;
  SC_P_Create(&who);
}
