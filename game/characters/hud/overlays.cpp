// What covers the whole picture or its middle, and small services of the HUD.
#include <algorithm>
#include <cmath>

#include "engine/core/texts.h"
#include "engine/render/spanned_width.h"
#include "engine/sound/controls.h"
#include "engine/sound/sounds.h"
#include "game/characters/anim/cutscene.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/core/settings/known_settings.h"
#include "game/level/save_format.h"

namespace {
constexpr u32 TEXT_BLIND = 3474;
constexpr s_HUD_Rect WHOLE{0, 0, 1, 1};

}  // namespace

void GAM_HUD_PlaySound(u32 sound) {
  SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(nullptr, SND_CTRL_GLOBAL, 0), SND_CTRL_GLOBAL, nullptr,
                 SNDS_PRIO_OWN_HEAD, nullptr, 0);
}

void GAM_HUD_ShowTaken(const char16_t* thing) {
  constexpr u32 TAKEN = 3128;
  // The option is read at each call, so a change applies to the next thing taken.
  if (!OPT_IsOn("opt.gen.mphudpickups")) return;
  char16_t text[256];
  WTXT_Format(text, std::size(text), TAKEN, thing);
  GM_notices.AddMessage(HUD_LIST_PICKUPS, text, 4, HUD_GREEN_LINE);
}

void GAM_HUD_FormatKeyName(const s_INP_UniControl* control, char16_t* out, u32 chars) {
  // Without room for even a terminator nothing is written. A buffer of 1 to 5 characters gets an
  // empty string, and this keeps `chars - 5` below from reaching 0 or wrapping round.
  if (!chars) return;
  *out = 0;
  if (chars < 6) return;
  char16_t name[512];
  // Leaves room in `out` for the brackets and the terminator, and stays within `name` however
  // large `out` is.
  const bool bound = INP_UC_GetNameW(control, name, std::min(chars - 5, 511u));
  FMT_16(out, chars, u"[%s]", bound ? name : u"nodef");
}

float c_GM_hud::DrawMovieBorders() const {
  if (!(borders > 0)) return 0;
  // Fully shown, each bar takes 15 percent of the height: 162 of 1080. The height is returned so
  // that the caller can keep clear of the bars, 0 if there are none.
  const float width = GetWidth(), height = GetHeight(), bar = borders * height * 0.15f;
  c_HUD_Quads quads(0, 1, 1);
  quads.Add({-1, -1, width + 1, bar}, {}, 0xFF000000);
  quads.Add({-1, height - bar, width + 1, height + 1}, {}, 0xFF000000);
  return bar;
}

void c_GM_hud::DrawBinoculars() const {
  // What the picture does not span is split evenly: a width of 1920 with a spanned width of 1440
  // leaves 240 on each side.
  const float width = GetWidth(), height = GetHeight(), side = (width - I3D_SpannedWidth(width, height)) / 2;
  c_HUD_Quads(textures[HUD_TEX_BINOCULARS], 1, 1).Add({side - 1, -1, width - side + 1, height + 1}, WHOLE, 0xFFFFFFFF);
  // The picture already reaches both edges, so there is nothing to black out.
  if (!(side > 0)) return;
  c_HUD_Quads black(0, 1, 1);
  black.Add({-1, -1, side, height + 1}, {}, 0xFF000000);
  black.Add({width - side, -1, width + 1, height + 1}, {}, 0xFF000000);
}

void c_GM_hud::DrawMissionEndBanner(u32 banner) const {
  // The banners lie below one another in the texture, 36 rows apart with 35 of them drawn: banner
  // 2 takes rows 72 to 107. Those from 0 to 2 fit into its height of 128.
  const float x = (GetWidth() - 512) / 2, y = GetHeight() * 0.4f, v = static_cast<float>(banner) * 36;
  c_HUD_Quads(textures[HUD_TEX_MISSION_END], 1, 128).Add({x, y - 35, x + 512, y}, {0, v, 1, v + 35}, 0xFFFFFFFF);
}

void c_GM_hud::DrawScreenFlash(float x, float y, float scale_x, float scale_y, u32 argb) const {
  // `x` and `y` are the centre in pixels, and the scales are shares of the screen: 1 at the middle
  // of the screen covers it exactly.
  const float half_width = scale_x * GetWidth() / 2, half_height = scale_y * GetHeight() / 2;
  c_HUD_Quads(textures[HUD_TEX_HIT_MARK], 1, 1)
      .Add({x - half_width, y - half_height, x + half_width, y + half_height}, WHOLE, argb);
}

// Blinks while a game is being saved, far from where one aims.
void c_GM_hud::DrawSavingIcon() const {
  const float left = GM_save_timer.left;
  if (!(left > 0) || GAM_CED_IsRunning()) return;
  // As `left` falls from 1, the icon appears until 0.75, fades until 0.5, returns until 0.25 and
  // then stays. At 0.6 the result is 0.4.
  const float alpha = left < 0.25f   ? 1
                      : left < 0.5f  ? (0.5f - left) * 4
                      : left < 0.75f ? (left - 0.5f) * 4
                                     : (1 - left) * 4;
  // The icon gives way if the corner is already in use, and text placed later in the frame avoids
  // it.
  const s_HUD_Rect place = GAM_HUD_TakePlace({GetWidth() - 70, 10, GetWidth() - 10, 70});
  c_HUD_Quads(textures[HUD_TEX_MAIN], texture_width[HUD_TEX_MAIN], texture_height[HUD_TEX_MAIN])
      .Add(place, {240, 144, 300, 204}, GAM_HUD_Colour(HUD_WHITE, alpha * 255));
}

bool c_GM_hud::IsBlindSpectator() const { return IsSpectating() && OPT_IsOn("srv.blindspectator"); }

void c_GM_hud::DrawBlindSpectator() const {
  if (!IsBlindSpectator()) return;
  // The black has to come before the text, which it would cover otherwise.
  GAM_HUD_DrawBlack(1);
  GAM_HUD_DrawCentred(GetHeight() - 30, 3, 0xFFFFFFFF, WTXT_Get(TEXT_BLIND));
}
