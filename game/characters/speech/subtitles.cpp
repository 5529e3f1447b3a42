// Lines of the speech queue as text over the picture.
#include <algorithm>
#include <vector>

#include "engine/core/texts.h"
#include "engine/render/scene_draw.h"
#include "engine/render/text_lines.h"
#include "game/characters/hud/lines.h"
#include "game/characters/player.h"
#include "game/characters/speech/speech.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"

namespace {

constexpr float MARGIN = 20;
constexpr u32 WHITE = 0xFFFFFFFF;

// In multiplayer the chat option decides, and force_subtitles has no say there; in a single game
// the rules can show subtitles although the player has switched them off.
bool AreShown() {
  if (GM_rules.force_subtitles && !GNT_game.IsMultiplayer()) return true;
  return GNT_game.IsMultiplayer() ? OPT_IsOn("opt.gen.mphudchat") : OPT_IsOn("opt.gen.subtitles");
}

struct s_Subtitle {
  std::u16string prefix;
  std::vector<std::u16string> lines;
  float indent = 0, width = 0;  // of the text behind the name; of all
};

// Breaks the text to the room left beside the name, so that each further line starts under the
// text and not under the name. On a screen 800 wide, a prefix of 60 leaves 800 - 40 - 60 = 700 for
// a line. An empty name gives no colon and no indent.
s_Subtitle Lay(const std::u16string& name, const std::u16string& text, u32 font) {
  s_Subtitle laid{name.empty() ? name : name + u": ", {}};
  laid.indent = laid.width = I3D_driver->TextWidth(font, 1, laid.prefix.c_str());
  const float room = float(I3D_driver->ScreenWidth()) - 2 * MARGIN - laid.indent;
  laid.lines = REN_BreakText(text, font, room);
  for (const std::u16string& line : laid.lines)
    laid.width = std::max(laid.width, laid.indent + I3D_driver->TextWidth(font, 1, line.c_str()));
  return laid;
}

// The subtitles stand one below the other, and all of them above the panel that they would cover.
void Draw(const std::vector<s_Subtitle>& subtitles, float y, u32 font, float step) {
  constexpr float BESIDE = 6, ABOVE = 2;
  float width = 0, height = 0;
  // The whole block is measured first, because the panel's place is asked for as one rectangle.
  // Two subtitles of one and two lines at a step of 23 need a height of 69.
  for (const s_Subtitle& s : subtitles) {
    width = std::max(width, s.width);
    height += step * static_cast<float>(s.lines.size());
  }
  // Without a line of text no place is taken on the screen.
  if (!(height > 0)) return;
  const s_HUD_Rect place =
      GAM_HUD_TakePlace({MARGIN - BESIDE, y - ABOVE, MARGIN + width + BESIDE, y - ABOVE + height}, true);
  const float x = place.x0 + BESIDE;
  // From here on only the returned place counts, which may differ from the one asked for. Its
  // edges include BESIDE and ABOVE, so text in an unmoved place stands at the y that the caller
  // gave.
  y = place.y0;
  for (const s_Subtitle& s : subtitles) {
    GAM_HUD_DrawStrip({place.x0, y, x + s.width + BESIDE, y + step * static_cast<float>(s.lines.size())}, 1);
    I3D_driver->Text(x, y + ABOVE, font, 1, 1, WHITE, s.prefix.c_str());
    for (const std::u16string& line : s.lines) {
      I3D_driver->Text(x + s.indent, y + ABOVE, font, 1, 1, WHITE, line.c_str());
      y += step;
    }
  }
}

}  // namespace

void c_GM_Speech::DrawSubtitles(float y) {
  if (!I3D_driver || !AreShown()) return;
  const bool several = GNT_game.IsMultiplayer();
  const u32 font = several ? 3 : 5;
  const c_Vector3 camera = REN_Get_REN_camera()->pos;
  std::vector<s_Subtitle> subtitles;
  for (const s_GM_SpeechItem& item : playing) {
    // A line of nobody is measured from the camera itself: its distance is 0, and any range above
    // 0 lets it through.
    c_Vector3 at = camera;
    if (item.author.type != AUTHOR_NOBODY) item.author.GetPos(&at);
    if (!(camera.Dist2(at) < item.range2)) continue;
    const std::u16string text = item.GetWords();
    if (text.empty()) continue;
    // The name comes from the text table first, then from the item's own string, and last from the
    // speaking character.
    std::u16string name = item.name_text ? WTXT_Get(item.name_text) : item.name;
    if (name.empty() && item.author.player) name = item.author.player->GetNameW();
    subtitles.push_back(Lay(name, GAM_HUD_NameKeys(text), font));
  }
  Draw(subtitles, y, font, several ? 20 : 23);
}
