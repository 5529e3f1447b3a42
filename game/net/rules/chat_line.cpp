/*
 * Collects what the player types into one chat line, shows it with a prompt and hands it to the
 * client on Enter. Open empties the line and picks the audience; characters and keys then change
 * it until Enter or Escape closes it. The prompt is chosen anew at each drawing, so it follows the
 * player's death or change of side while he types. It also counts towards the width that limits
 * the text.
 */
#include "game/net/rules/chat_line.h"

#include <cmath>

#include "engine/core/texts.h"
#include "engine/desktop/clipboard.h"
#include "engine/desktop/keys.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/hud/lines.h"
#include "game/characters/player.h"
#include "game/core/settings/known_settings.h"
#include "game/net/core/network_game.h"
#include "game/players/who_plays.h"

GM_OfLevel<c_GM_MP_ChatLine, GM_NotSaved<"of many players">> GM_MP_chat_line;
bool GAM_chat_to_console = false;

static constexpr u32 FONT = 3;

void c_GM_MP_ChatLine::Open(bool to_own_side) {
  open = true;
  team = to_own_side;
  text.clear();
}

void c_GM_MP_ChatLine::OnChar(int character) {
  constexpr int BACKSPACE = 8, ENTER = 13, ERASE = 127;
  if (!open) return;
  if (character > 0xFF) character = '?';  // see TXT_Typed
  c_GNT_clnmain* const client = GNT_main.client.get();
  // Typing counts as activity, even when the character itself is refused.
  if (client) client->local.idle_time = 0;
  if (character == BACKSPACE) {
    if (!text.empty()) text.pop_back();
  } else if (character == ENTER || character == VK_ESCAPE) {
    INP_ClearAllDevices();  // who types fast still holds the last letter
    // Without a client Enter just closes the line.
    if (client && character == ENTER)
      client->SendChat(client->local_player ? client->local_player->id : 0, text.c_str(), team);
    open = false;
  } else if (character >= ' ' && character != ERASE && text.size() < CHAT_LINE_LENGTH) {
    // The width is measured before the letter is added; the 30 pixels kept free take up that last
    // letter and the left margin.
    if (MeasureWidth() < static_cast<float>(I3D_driver->ScreenWidth()) - 30) text += static_cast<char>(character);
  }
}

void c_GM_MP_ChatLine::OnKeyDown(u32 virtual_key) {
  const e_CLP_COMMAND command = open ? CLP_CommandOf(virtual_key) : e_CLP_COMMAND::none;
  if (command == e_CLP_COMMAND::paste)
    for (const char16_t letter : CLP_GetLine()) OnChar(letter);
  else if (command != e_CLP_COMMAND::none && !text.empty())
    CLP_Copy(text);
  // There is no selection: copy and cut take the whole line.
  if (command == e_CLP_COMMAND::cut) text.clear();
}

u32 c_GM_MP_ChatLine::GetPromptId() const {
  constexpr u32 PROMPT = 3100, UNHEARD_SPECTATOR = 3260, UNHEARD_DEAD = 3261;
  if (!GNT_main.client) return PROMPT;
  const u32 to_own_side = team ? 1 : 0;  // each prompt is followed by the one for the own side
  const c_GNT_player* const player = GNT_players->local_player;
  // No own-side variant here: 3260 + 1 would be the prompt of the dead.
  if (!player || player->info.side == GNT_SIDE_NONE) return OPT_IsOn("srv.chatspectator") ? PROMPT : UNHEARD_SPECTATOR;
  const bool alive = player->IsInPlay() && player->character && player->character->GetPhase() != e_GM_pl_phase::dead;
  // A dead player who writes to his side while srv.chatdead is off gets 3261 + 1 = 3262; a living
  // one gets 3101.
  return (alive || OPT_IsOn("srv.chatdead") ? PROMPT : UNHEARD_DEAD) + to_own_side;
}

std::u16string c_GM_MP_ChatLine::GetShownText() const {
  char16_t shown[CHAT_LINE_LENGTH + 256];
  FMT_16(shown, CHAT_LINE_LENGTH + 256, u"%s %S", WTXT_Get(GetPromptId()), text);
  return shown;
}

float c_GM_MP_ChatLine::MeasureWidth() const { return I3D_driver->TextWidth(FONT, 1, GetShownText().c_str()); }

void c_GM_MP_ChatLine::Tick(float dt) {
  if (open) cursor_time += dt;
}

void c_GM_MP_ChatLine::Draw() {
  constexpr u32 WHITE = 0xFFFFFFFF;
  if (!open) return;
  if (!GNT_main.client) {
    open = false;
    return;
  }
  std::u16string shown = GetShownText();
  // The cursor shows for 0.3 of every 0.5 seconds: at 1.2 it is seen, at 1.4 it is not.
  if (std::fmod(cursor_time, 0.5f) < 0.3f) shown += u'_';
  const float y = static_cast<float>(I3D_driver->ScreenHeight()) / 2 - 30;
  GAM_HUD_DrawLine(10, y, FONT, WHITE, shown.c_str());
}
