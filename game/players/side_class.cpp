// What a player becomes by choosing a side and a class.
#include "game/players/classes.h"
#include "game/players/player.h"
#include "game/players/player_props.h"

static const s_GM_PlProp* GetChoice(const std::vector<s_GM_PlProp>& list, u32 index) {
  if (list.empty()) return nullptr;
  // An index past the end falls back to the first entry, since the choice may have been made with
  // a longer list.
  return &list[index < list.size() ? index : 0];
}

static void AddModel(std::string* models, const s_GM_PlProp* choice) {
  if (!choice || choice->model == "none") return;
  if (!models->empty()) *models += ";";
  *models += choice->model + ".bes";
}

void c_GNT_player::ApplySideClass(s_GNT_PlayerInfo* info, u32 side, u32 class_index, u32 equipment) {
  info->side = side;
  // Becoming a spectator changes only the side; class, weapons and looks stay as they were.
  if (side == GNT_SIDE_NONE) return;
  info->class_index = class_index;
  info->weapons.clear();
  // Each byte is one weapon, the lowest first, and 0 is an empty slot: 0x00050012 gives the
  // weapons 18 and 5.
  for (u32 slot = 0; slot < 4; slot++)
    if (const u32 weapon = equipment >> slot * 8 & 255) info->weapons.push_back(weapon);
  const s_GM_MP_Class* const c = GM_MP_classes.GetClass(class_index);
  // With an unknown class the side, index and weapons are already set, and all else keeps its
  // former values.
  if (!c) return;
  info->definition = c->definition;
  info->equipment = c->body_equipment;
  const s_GM_PlayerPropsSide& props = *GM_PLPROPS_GetSide(c->body_side);
  const s_GNT_Appearance& chosen = info->appearance[c->body_side ? 1 : 0];
  const s_GM_PlProp* const head = GetChoice(props.head, chosen.head);
  info->head = head ? head->model : "";
  info->head_equipment = c->head_equipment;
  // Headgear named by the class wins; the player's own choice counts only without it.
  if (info->head_equipment.empty()) {
    AddModel(&info->head_equipment, GetChoice(props.headhat, chosen.hat));
    AddModel(&info->head_equipment, GetChoice(props.headequip, chosen.equipment));
  }
  info->ammo = c->ammo;
  info->stamina = c->stamina;
  info->sprint_cost = c->sprint_cost;
  info->speed = c->speed;
  info->health = c->health;
}
