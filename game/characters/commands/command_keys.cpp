// The local player's calls: the menu of commands, and the keys for a medic and for ammunition.
#include "engine/core/texts.h"
#include "engine/input/input.h"
#include "game/characters/hud/command_menu.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/level/level_script.h"

namespace {

constexpr u32 QUICK_KEYS = 5;
constexpr u32 TEXT_LEAVE_FIRST = 3197;

void OpenMenu(c_GM_player* player, const char* path) {
  GM_level.SetCommandMenuPath(path);
  GM_hud.OpenCommandMenu(player, false);
}

// Keys 0 to 4 open submenus 1 to 5 of the main menu, and the lowest key pressed wins. A press
// counts as used even if its submenu isn't found, so the caller does nothing else with it.
bool UseQuickKeys(c_GM_player* player) {
  for (u32 key = 0; key < QUICK_KEYS; key++) {
    if (!INP_UC_GetStatusJustPressed(&GAM_controls.ctl[CTL_QUICK_KEY + key])) continue;
    s_GM_cmdmenu menu;
    std::string path;
    if (menu.Load(CMDMENU_MAIN) && menu.GetQuickSubmenu(key + 1, &path)) OpenMenu(player, path.c_str());
    return true;
  }
  return false;
}

}  // namespace

// In multiplayer the level handles the choice, and this returns before the menu is closed here.
// Otherwise the two calls for help are answered directly and any other choice goes to the level's
// script as an event.
void c_GM_player::ChooseCommand(u32 choice) {
  if (GNT_game.IsMultiplayer()) return GM_level.ChooseCommandMenuItem(this, choice);
  GM_hud.CloseCommandMenu();
  if (choice == CMDMENU_CALL_MEDIC)
    CallMedic();
  else if (choice == CMDMENU_CALL_FOR_AMMO)
    AskNearestForAmmo();
  else
    GM_level_script.RaiseCommandEvent(choice);
}

void c_GM_player::DoTick_CommandMenu(s_GM_pl_input* input) {
  // A record that nobody filled means that the keys belong to a game menu.
  if (GNT_game.IsMultiplayer() && input->look_rate > 0 && UseQuickKeys(this)) return;
  if (!GM_hud.IsCommandMenuOpen()) {
    if (input->command_menu) OpenMenu(this, CMDMENU_MAIN);
    return;
  }
  u32 index, choice;
  if (input->command_menu || input->PressesAim()) {
    GM_hud.CloseCommandMenu();
    // ClearTriggers below empties only this tick's record; the mark in pl_flags outlasts it. A
    // choice made in the menu leaves its own mark in the same way.
    pl_flags |= PL_AIM_LATCH;
  } else if (GM_hud.menus[HUD_MENU_COMMANDS].GetChosen(&index, &choice)) {
    ChooseCommand(choice);
    pl_flags |= PL_FIRE_LATCH;
  } else {
    GM_hud.OpenCommandMenu(this, true);
  }
  // A press that worked the menu must not also act on the game through whatever reads this record
  // later.
  input->ClearTriggers();
}

// Someone linked to a seat or the like who can't be healed there is told to leave it first, but
// only if healing would matter: with 100 healable, 98 brings the message and 99.5 doesn't. The
// call for ammunition is independent, so one tick can make both.
void c_GM_player::DoTick_MedicRequest(const s_GM_pl_input& input) {
  if (input.call_medic && CanBeHealed())
    RequestMedic();
  else if (input.call_medic && link.type != PL_LINK_NONE && health.Now() < 0.99f * health.Healable())
    GM_notices.AddMessage(HUD_LIST_MESSAGES, WTXT_Get(TEXT_LEAVE_FIRST), 5, 0xFFFFFFFF);
  if (input.call_ammo && inventory.CouldAmmoBeRefilled()) CallForAmmo();
}
