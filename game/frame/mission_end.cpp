// What the player sees when a mission has ended.
#include <algorithm>
#include <cstring>

#include "engine/core/texts.h"
#include "engine/files/archive.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/characters/player.h"
#include "game/core/module.h"
#include "game/frame/manager.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

// Timed by end_time throughout. A mission won shows a banner at most; a lost one adds its text
// after 1 second and the keys after 3.
void c_GM_Manager::RenderMissionEnd() {
  constexpr u32 TEXT_LOAD = 3173, TEXT_RESTART = 3174;
  constexpr u32 WHITE = 0xFFFFFFFF, FONT = 1;
  constexpr float KEYS_SHOWN = 3, TEXT_SHOWN = 1, BACKGROUND_FADES = 10;
  if (mode != GM_MODE_SINGLE || (end_type != GM_END_COMPLETED && end_type != GM_END_FAILED)) return;
  // Full for the first second, 0.5 after 1.5 seconds, and held at 0 from 2 seconds on.
  if (end_time > 1) GM_hud.opacity = std::max(2 - end_time, 0.0f);
  if (end_type == GM_END_COMPLETED) {
    if (end.movie.empty()) GM_hud.DrawMissionEndBanner(0);
    return;
  }

  GM_hud.DrawMissionEndBanner(1);
  const auto key_line = [&](float y, u32 text, e_GAM_CTL control) {
    char16_t key[64], line[256];
    GAM_HUD_FormatKeyName(&GAM_controls.ctl[control], key, std::size(key));
    WTXT_Format(line, std::size(line), text, key);
    GAM_HUD_DrawCentred(y, FONT, WHITE, line);
  };
  // Starts from 0 after 10 seconds and stops at 0.3 from 10.3 seconds on, so the scene stays
  // visible.
  if (end_time > BACKGROUND_FADES) GM_hud.fade.now = std::min(end_time - BACKGROUND_FADES, 0.3f);
  if (end_time > TEXT_SHOWN && !end.text.empty())
    GAM_HUD_DrawCentred(GAM_screen_height / 2, FONT, WHITE, end.text.c_str());
  if (end_time <= KEYS_SHOWN) return;
  const float bottom = GAM_screen_height - 30;
  key_line(bottom, TEXT_RESTART, CTL_USE);
  // Searched once, when the keys first show; the answer replaces -1 with 0 or 1, so later frames
  // skip the search.
  if (quick_load_offer == -1) {
    std::string save;
    quick_load_offer = FindNewestSave(&save, true);
  }
  if (quick_load_offer == 1) key_line(bottom - 25, TEXT_LOAD, CTL_FIRE);
}
