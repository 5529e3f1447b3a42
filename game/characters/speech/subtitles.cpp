// Lines of the speech queue as text over the picture.
#include <algorithm>
#include <vector>

#include "engine/core/texts.h"
#include "engine/render/scene_draw.h"
#include "game/characters/hud/lines.h"
#include "game/characters/player.h"
#include "game/characters/speech/speech.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/core/settings/settings.h"

namespace {

constexpr float MARGIN = 20;
constexpr u32 LONGEST_STEP_BACK = 15;  // characters from the end of a line to the break before it
constexpr u32 WHITE = 0xFFFFFFFF;

bool CanBreakAfter(char16_t c) { return c == u' ' || c == u',' || c > 254; }

// Characters of the next line; at least one, however narrow the place is.
u32 GetLineBreak(const std::u16string& text, u32 fits) {
  fits = std::max(fits, 1u);
  if (fits >= text.size()) return u32(text.size());
  for (u32 back = 0; back < LONGEST_STEP_BACK && back < fits; back++)
    if (CanBreakAfter(text[fits - 1 - back])) return fits - back;
  return fits;
}

bool AreShown() {
  if (GM_rules.force_subtitles && !GNT_game.IsMultiplayer()) return true;
  const char* const setting = GNT_game.IsMultiplayer() ? "opt.gen.mphudchat" : "opt.gen.subtitles";
  return g_OPT_GeneralSettings.GetFirstValue(setting, 1) != 0;
}

}  // namespace

void c_GM_Speech::DrawSubtitles(float y) {
  if (!I3D_driver || !AreShown()) return;
  const c_Vector3 camera = REN_Get_REN_camera()->pos;
  for (const s_GM_SpeechItem& item : playing) {
    c_Vector3 at = camera;
    if (item.author.type != AUTHOR_NOBODY) item.author.GetPos(&at);
    if (!(camera.Dist2(at) < item.range2)) continue;
    std::u16string name = item.nameText ? WTXT_Get(item.nameText) : item.name;
    if (name.empty() && item.author.player) name = item.author.player->GetNameW();
    y = DrawSubtitleLine(y, name, GAM_HUD_NameKeys(item.subtitle.empty() ? WTXT_Get(item.text) : item.subtitle));
  }
}

float c_GM_Speech::DrawSubtitleLine(float y, const std::u16string& name, const std::u16string& text) {
  const u32 font = GNT_game.IsMultiplayer() ? 3 : 5;
  const float step = GNT_game.IsMultiplayer() ? 20 : 23;
  if (text.empty()) return y;
  const std::u16string prefix = name.empty() ? name : name + u": ";
  const float x = MARGIN + I3D_driver->TextWidth(font, 1, prefix.c_str());
  const float room = float(I3D_driver->ScreenWidth()) - MARGIN - x;
  std::vector<std::u16string> lines;
  float widest = 0;
  for (std::u16string rest = text; !rest.empty();) {
    const u32 count = GetLineBreak(rest, I3D_driver->FitChars(font, 1, room, rest.c_str()));
    lines.push_back(rest.substr(0, count));
    widest = std::max(widest, I3D_driver->TextWidth(font, 1, lines.back().c_str()));
    rest.erase(0, count);
  }
  constexpr float beside = 6, above = 2;
  const s_HUD_Rect strip = GAM_HUD_TakePlace(
      {MARGIN - beside, y - above, x + widest + beside, y - above + step * static_cast<float>(lines.size())}, true);
  GAM_HUD_DrawStrip(strip, 1);
  const float moved = strip.x0 + beside - MARGIN;
  y = strip.y0 + above;
  I3D_driver->Text(moved + MARGIN, y, font, 1, 1, WHITE, prefix.c_str());
  for (const std::u16string& line : lines) {
    I3D_driver->Text(moved + x, y, font, 1, 1, WHITE, line.c_str());
    y += step;
  }
  return y;
}
