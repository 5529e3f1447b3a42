// A character for trying a level out.
#include "engine/core/messages.h"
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

// Searches depth first, a node before its children, and returns the first match in tree order. A
// node without a position is never returned itself, but its children are still searched. The node
// passed in must not be null.
static const s_NOD* Find(const s_NOD* nod, bool (*is_it)(const s_NOD&)) {
  if (nod->pos && is_it(*nod)) return nod;
  for (const s_NOD* child : nod->children)
    if (const s_NOD* const found = Find(child, is_it)) return found;
  return nullptr;
}

static bool IsMark(const s_NOD& nod) { return nod.kind == UDK_PLAYER && nod.data; }
// With a script it makes a character of its own.
static bool IsFreeMark(const s_NOD& nod) {
  return IsMark(nod) && !*static_cast<const s_GAM_PlayerNod*>(nod.data)->script;
}
static bool IsRespawnPoint(const s_NOD& nod) { return nod.kind == UDK_RESPAWN_POINT; }

// Who looks on from high above, or from below, starts on the ground there.
static c_Vector3 OnGround(c_Vector3 from) {
  constexpr float FAR = 1000;
  // The first ray starts at the point itself and the second 1000 above it, each reaching 1000
  // down. From z = -20 below ground at 0, the second starts at 980 and can meet it. If both miss,
  // the point is returned unchanged.
  for (const float above : {0.0f, FAR}) {
    const c_Vector3 start = from + c_Vector3{0, 0, above};
    const s_ED_RayPick below = ED_SEL_RayPickGround({.start = start, .segment = {0, 0, -FAR}});
    if (below.nod) return below.point;
  }
  COM_message("Nobody begins this level, and there is no ground at %.0f, %.0f: put a Player where he shall begin",
              from.x, from.y);
  return from;
}

bool GAM_HasLocalPlayer() { return GNT_players->GetLocalNetPlayer() != nullptr; }

// False also when there is no level or no mark at all: at least one mark must exist, and none
// without a script.
bool GAM_HasScriptedMarksOnly() {
  const s_NOD* const root = ED_ent_list.root_nod;
  return root && Find(root, IsMark) && !Find(root, IsFreeMark);
}

void GM_CreateDefaultPlayer(int player, u32 side) {
  constexpr u32 NEXT_FREE_MEMBER = 256, OTHERS_WALK_AROUND = 2;
  u32 weapons[] = {41, 2, 22, 37, 38, 59, 60};  // only the player gets the last, the medical kit

  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  s_SC_P_RespawnPos start{};
  start.pos = camera.pos;
  c_Vector3 forward = camera.dir;
  const s_NOD* const root = ED_ent_list.root_nod;
  const s_NOD* mark = player >= GM_PLAYER_AT_MARK && root ? Find(root, IsFreeMark) : nullptr;
  // Respawn points serve only for exactly GM_PLAYER_AT_MARK; higher values go straight on to the
  // ground below the camera, and lower ones keep the camera's own position.
  if (!mark && player == GM_PLAYER_AT_MARK && root) mark = Find(root, IsRespawnPoint);
  if (!mark && player >= GM_PLAYER_AT_MARK) start.pos = OnGround(start.pos);
  if (mark) {
    mark->pos->GetWorldPos(&start.pos);
    forward = GAM_MAT_TransformVector({0, 1, 0}, *mark->pos->GetWorldMatrixPtr());
  }
  // The heading is measured from the y axis, hence x comes first: (0, 1) gives 0 and (1, 0) gives
  // about 1.57.
  start.heading = std::atan2(forward.x, forward.y);

  std::string name = side ? "Default VC" : "Default US";
  if (char user[256]; player) name = GetUserNameA(user, sizeof user) ? user : "Default(GetUserName failed)";
  char16_t wide_name[256];

  // This takes bare pointers to the name, the start and the weapons, so those locals must live
  // until SC_P_Create has been called.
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
  // Seven for the player and six for the AI; the count drops the last entry, so the kit has to
  // stay at the end of the array.
  who.weapon_count = static_cast<u32>(std::size(weapons)) - (player ? 0 : 1);
  who.weapons = weapons;
  SC_P_Create(&who);
}
