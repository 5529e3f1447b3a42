/*
 * Puts together short texts for the network screens from the server's name and login state, the
 * mode script and the icon characters.
 */
#include "game/menus/multiplayer/server_title.h"

#include "engine/core/texts.h"
#include "game/core/settings/known_settings.h"
#include "game/discovery/online/statistics.h"
#include "game/gui/text.h"
#include "game/menus/icon_chars.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/rules.h"

void GMENU_GetServerTitle(std::u16string* title, std::u16string* status) {
  constexpr u32 TEXT_ONLINE = 2901, TEXT_SIGNED_IN = 2903, TEXT_NO_STATISTICS = 2904, TEXT_NOT_SIGNED_IN = 2905;
  const char* const name = OPT_GetText("srv.name");
  const e_GNT_GsLoginState state = GNT_main.stats->login_state;
  // Without a login the name stands alone, and the status is emptied so that no old text stays in
  // the caller's string.
  if (state == GS_LOGIN_NONE) {
    *title = GUI_Format(u"%S", name);
    return status->clear();
  }
  *title = GUI_Format(u"%S (%s)", name, WTXT_Get(TEXT_ONLINE));
  *status = WTXT_Get(state == GS_LOGIN_SENT     ? TEXT_SIGNED_IN
                     : state == GS_LOGIN_FAILED ? TEXT_NOT_SIGNED_IN
                                                : TEXT_NO_STATISTICS);
}

std::u16string GMENU_GetSideStats(u32 side) {
  // Zeroed, so a script that writes nothing gives an empty string. The text must fit in with its
  // closing zero.
  char16_t text[MP_TEXT_LENGTH] = {};
  GM_MP_main.mode_script._Call_GetSide_Stats(side, text);
  return text;
}

std::u16string GMENU_WithIcon(const std::string& file, std::u16string_view text) {
  // The icon is a character within the text, set before it with a space. With no file, or no icon
  // for it, the text comes back unchanged.
  const char16_t code = file.empty() ? c_GM_IconChars::NO_ICON : GMENU_icons.FindOrAdd(file.c_str());
  return (code == c_GM_IconChars::NO_ICON ? std::u16string() : std::u16string{code, u' '}).append(text);
}
