// Characters for those who build levels: a list of them, and their damage settings.
#include <span>
#include <sstream>

#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "game/characters/camera/camera.h"
#include "game/characters/player.h"
#include "game/core/dialog.h"
#include "game/core/forget.h"
#include "game/core/host_settings.h"
#include "game/core/view_modes.h"
#include "game/editor_tools/tool_windows.h"
#include "game/frame/developer/tools.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

// Lets a level builder pick a character from a list, to look at him with the free camera, to make
// him GM_debug_player, or both; another dialog edits the damage factors. GM_DBG_PLSINFO_Get
// gathers a title, a text and a pointer per character, and the list rows carry indexes into that
// vector, by which the dialog finds the entry again. The vector belongs to
// GM_PLSINFO_SelectPlayerProps and lives as long as the dialog runs. Forget clears GM_debug_player
// when that character goes, so that it does not dangle.
c_GM_player* GM_debug_player = nullptr;
s_GM_DamageSettings GM_damage_settings;

namespace {

constexpr int PLAYERS_DIALOG = 184;
enum : int { BUTTON_VIEW = 1036, BUTTON_SELECT = 1038, LIST_PLAYERS = 1244, BUTTON_BOTH = 1264, LIST_INFO = 1265 };
using t_Players = std::vector<s_GM_DBG_Player>;

void Forget(e_GM_Gone kind, const void* object) {
  if (kind == e_GM_Gone::character && object == GM_debug_player) GM_debug_player = nullptr;
}
// The comma expression is there to run the registration as part of initialising the variable.
[[maybe_unused]] const bool forgets = (GM_OnForget(Forget), true);

// Being out of play is tested first and hides the phase: a dead character who is not in play gets
// NORESP, not DTH.
const char* StateMark(const c_GM_player& player) {
  if (!player.gnt_player || !player.gnt_player->IsInPlay()) return " NORESP";
  if (player.GetPhase() == e_GM_pl_phase::coma) return " COMA";
  return player.GetPhase() == e_GM_pl_phase::dead ? " DTH" : "";
}

const s_GM_DBG_Player* Selected(s_WND* dialog, const t_Players& players) {
  s_WND* const list = GetDlgItem(dialog, LIST_PLAYERS);
  // The row's data is the index that ListPlayers stored, so the row's own position does not
  // matter.
  return LST_Sel(list) < 0 ? nullptr : &players[static_cast<size_t>(LST_Data(list, LST_Sel(list)))];
}

void ShowInfo(s_WND* dialog, const s_GM_DBG_Player* entry) {
  s_WND* const list = GetDlgItem(dialog, LIST_INFO);
  LST_Clear(list);
  std::istringstream lines(entry ? entry->info : "");
  for (std::string line; std::getline(lines, line);) LST_Add(list, line.c_str());
}

bool ListPlayers(s_WND* dialog, t_Players* players) {
  if (!GM_DBG_PLSINFO_Get(players)) {
    COM_message("ERROR: GM_DBG_PLSINFO_Get() - FAILED!");
    return false;
  }
  if (players->empty()) {
    COM_message("TERMINATING: No players detected!");
    return false;
  }
  for (size_t i = 0; i < players->size(); i++)
    LST_Add(GetDlgItem(dialog, LIST_PLAYERS), (*players)[i].title.c_str(), static_cast<iptr>(i));
  LST_SetExtent(GetDlgItem(dialog, LIST_INFO), 1000);
  return true;
}

void View(const c_GM_player& player) {
  GAM_free_camera.position = player.GetPos() + c_Vector3{0, -2, 3};
  GAM_free_camera.yaw = 0;
  GAM_free_camera.pitch = 1;
  GAM_options.SetViewMode(GAM_VIEW_FREE);
}

iptr PlayersProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  t_Players* const players = GAM_DialogState<t_Players>(dialog, message, l);
  const int button = GAM_Clicked(message, w);
  if ((message == WM_INITDIALOG && !ListPlayers(dialog, players)) || button == IDCANCEL) EndDialog(dialog, 0);
  if (GAM_SelectionChanged(message, w, LIST_PLAYERS)) ShowInfo(dialog, Selected(dialog, *players));
  // OK and BUTTON_BOTH do the same: neither is excluded by the two tests further down, so they
  // both view and select. Without a selection the dialog stays open.
  if (button != IDOK && button != BUTTON_BOTH && button != BUTTON_VIEW && button != BUTTON_SELECT) return 0;

  const s_GM_DBG_Player* const entry = Selected(dialog, *players);
  if (!entry) {
    COM_message("ERROR: No player selected!");
    return 0;
  }
  if (button != BUTTON_SELECT) View(*entry->player);
  if (button != BUTTON_VIEW) GM_debug_player = entry->player;
  EndDialog(dialog, 1);
  return 0;
}

}  // namespace

bool GM_DBG_PLSINFO_Get(std::vector<s_GM_DBG_Player>* out) {
  // One slot more than the limit, so that too many characters show up as a count above it; the
  // caller then gets false and an empty list.
  c_GM_player* found[GM_DBG_MAX_PLAYERS + 1];
  const u32 count = GNT_players->GetPlayers(found, std::size(found), GNT_F_DEAD | GNT_F_COMA);
  out->clear();
  if (count > GM_DBG_MAX_PLAYERS) return false;
  for (c_GM_player* const p : std::span(found, count)) {
    const c_Vector3 at = p->GetPos();
    out->push_back({FMT_Text("%d/%d/%d %s%s", p->GetSide(), p->GetGroup(), p->GetMember(), p->GetName(), StateMark(*p)),
                    FMT_Text("hp: %2.2f max: %2.2f\npos: %2.2f %2.2f %2.2f\n", p->health.Now(), p->health.Full(), at.x,
                             at.y, at.z),
                    p});
  }
  return true;
}

void GM_PLSINFO_SelectPlayerProps() {
  t_Players players;
  GAM_RunDialog(PLAYERS_DIALOG, PlayersProc, &players);
}

void GM_PlayersDamageSettings() {
  constexpr float LARGEST = 3;  // the dialog's sliders go from 0 to 1
  s_ED_DamageDialogData data = {GM_damage_settings.on};
  // Factors from 0 to 3 become slider values from 0 to 1 and back: 1.5 is shown as 0.5, and a
  // slider at 1 gives 3. The dialog works on a copy, so the settings stay as they are unless it
  // returns true.
  for (size_t i = 0; i < std::size(data.value); i++) data.value[i] = GM_damage_settings.factor[i] / LARGEST;
  if (!GAM_ED_DamageDialog(&data)) return;
  GM_damage_settings.on = data.on;
  for (size_t i = 0; i < std::size(data.value); i++) GM_damage_settings.factor[i] = data.value[i] * LARGEST;
}
