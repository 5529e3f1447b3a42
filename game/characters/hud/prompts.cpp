// Menus that the HUD opens itself: commands, and what to do with a comrade who killed the player.
#include <algorithm>

#include "engine/console/console.h"
#include "engine/core/texts.h"
#include "game/characters/hud/command_menu.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/core/messages/sending.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/known_settings.h"
#include "game/level/level.h"
#include "game/net/records/system.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

namespace {
constexpr float PLACE = 100, PROMPT_TIME = 12;
enum : u32 {
  TEXT_COMMANDS = 3181,
  TEXT_MEDIC = 3182,
  TEXT_AMMO = 3183,
  TEXT_LAST_COMMAND = 3184,
  TEXT_KILLED_BY = 3410,
  TEXT_KILLED_CHOICES = 3411,
};
// These values serve as rows of the menu that ShowTeamKillPrompt builds, as offsets from
// TEXT_KILLED_CHOICES and as cases in TickTeamKill, so their order must agree in all three places.
enum e_TeamKill : u32 { FORGET = 0, FORGIVE = 1, PUNISH = 2, KICK = 3, BAN = 4, TEAMKILL_CHOICES };

// Row 0 answers to KEY_1 and row 2 to the key code two above it.
s_INP_UniControl GetDigit(size_t index) { return {INP_DEV_KEYBOARD, 0, static_cast<u8>(index + KEY_1), 0}; }

// The server decides what becomes of the killer.
void SendVerdict(u32 kind, u32 killer) {
  GNT_SendToServer(CLN_SYSTEM,
                   s_MSG_ClnSystem{.kind = kind, .killer = killer, .victim = GNT_players->local_player->id});
}
}  // namespace

void c_GM_hud::BuildSinglePlayerMenu(c_GM_player* player, c_GM_hud_menu* out) const {
  s_SC_PC_CmdMenu commands;
  GM_level.GetCommandMenu(&commands);
  out->type = HUD_MENU_SP_COMMANDS;
  out->owner = 1;
  out->title = WTXT_Get(TEXT_COMMANDS);
  // The two calls for help need a player without a link who is not busy. The script's commands and
  // the cancel row further down do not depend on this.
  if (player->link.type == PL_LINK_NONE && !player->busy.IsBusy()) {
    const auto add = [&](u32 value, u32 text, u32 control, bool possible) {
      out->items.push_back({value, !possible, GAM_controls.ctl[control], WTXT_Get(text)});
    };
    if (commands.flags & 1) add(CMDMENU_CALL_MEDIC, TEXT_MEDIC, CTL_MEDIC, player->CanBeHealed());
    if (commands.flags & 2)
      add(CMDMENU_CALL_FOR_AMMO, TEXT_AMMO, CTL_AMMO,
          player->inventory.CouldAmmoBeRefilled() && player->GetPhase() == e_GM_pl_phase::alive);
    // With the medic row disabled and the ammo row enabled this gives 1. When no row is enabled
    // the search ends at the list's size, 2 for two disabled rows, which is the index of the row
    // appended next: a script command or else the cancel row.
    const auto first = std::ranges::find(out->items, false, &s_GM_hud_menuitem::disabled);
    out->initial = static_cast<u32>(first - out->items.begin());
  }
  // The count comes from the script, so it is limited to what the record can hold. The digit is
  // taken from the list's size before the row is added: behind two calls, the first command gets
  // the third digit.
  for (u32 i = 0; i < std::min<u32>(commands.count, std::size(commands.items)); i++)
    out->items.push_back(
        {commands.items[i].value, false, GetDigit(out->items.size()), WTXT_Get(commands.items[i].text)});
  // Has to be tested before the cancel row goes in, because after that the list is not empty in
  // any case.
  if (out->items.empty()) out->title = WTXT_Get(CMDMENU_TEXT_NOBODY);
  out->items.push_back({CMDMENU_CANCEL, false, {}, WTXT_Get(TEXT_LAST_COMMAND)});
}

void c_GM_hud::OpenCommandMenu(c_GM_player* player, bool refresh) {
  c_GM_hud_menu source;
  source.x = source.y = PLACE;
  if (GNT_game.IsMultiplayer()) {
    if (!GM_level.LoadCurrentCommandMenu()) return;
    GM_level.ForwardToCommandMenu(player, &source);
    // The level was handed the whole menu to fill, so the place is set again afterwards.
    source.x = source.y = PLACE;
  } else {
    BuildSinglePlayerMenu(player, &source);
  }
  if (refresh)
    menus[HUD_MENU_COMMANDS].Refresh(source);
  else
    menus[HUD_MENU_COMMANDS].Open(source);
}

void c_GM_hud::CloseCommandMenu() { menus[HUD_MENU_COMMANDS].Close(); }
bool c_GM_hud::IsCommandMenuOpen() const { return menus[HUD_MENU_COMMANDS].IsOpen(); }

void c_GM_hud::ShowTeamKillPrompt(u32 victim, u32 killer) {
  const c_GNT_player* own = GNT_players->GetLocalNetPlayer();
  if (!own || own->id != victim || !own->character) return;
  const c_GM_player* character = GNT_players->FindGMPlayer(killer);
  if (GNT_players->CheckTeammates(own->character, character, false) == e_GNT_Mates::no) return;
  // An earlier prompt goes away even if the new killer has no character and no new prompt opens.
  menus[HUD_MENU_TEAMKILL].Close();
  if (!character) return;
  c_GM_hud_menu source;
  char16_t title[256];
  WTXT_Format(title, std::size(title), TEXT_KILLED_BY, character->GetNameW());
  source.title = title;
  source.x = source.y = PLACE;
  source.clear_input = true;
  // Kick and ban are disabled instead of left out, because TickTeamKill goes by the row's index:
  // without the kick row, ban would slip from 4 to 3.
  const bool off[TEAMKILL_CHOICES] = {false, false, false, !OPT_IsOn("srv.voting.kickplayer"),
                                      !OPT_IsOn("srv.voting.banplayer")};
  for (u32 i = 0; i < TEAMKILL_CHOICES; i++)
    source.items.push_back({i + 1, off[i], {}, WTXT_Get(TEXT_KILLED_CHOICES + i)});
  menus[HUD_MENU_TEAMKILL].Open(source);
  // A killer other than 0 is what makes TickTeamKill do its work.
  team_kill = {PROMPT_TIME, killer};
}

void c_GM_hud::TickTeamKill(float dt) {
  if (!team_kill.killer) return;
  const u32 killer = team_kill.killer;
  const auto close = [&] {
    team_kill = {};
    menus[HUD_MENU_TEAMKILL].Close();
  };
  team_kill.time -= dt;
  // The prompt ends without a verdict here. As this comes before the menu is read, a choice made
  // in the frame in which the time runs out has no effect.
  if (!GNT_players->local_player || !GNT_players->FindGMPlayer(killer) || team_kill.time <= 0) return close();
  u32 index, value;
  if (!menus[HUD_MENU_TEAMKILL].GetChosen(&index, &value)) return;
  // FORGET has no case: nothing is sent and the prompt just closes.
  switch (index) {
    case FORGIVE:
      SendVerdict(s_MSG_ClnSystem::FORGIVE, killer);
      break;
    case PUNISH:
      SendVerdict(s_MSG_ClnSystem::PUNISH, killer);
      break;
    case KICK:
      CNS_AddCmdTxt(FMT_Text("pl.kick %d", killer).c_str(), 0, nullptr);
      break;
    case BAN:
      CNS_AddCmdTxt(FMT_Text("pl.ban %d 48", killer).c_str(), 0, nullptr);
      break;
  }
  close();
}
