// Columns of icons at the left edge: what the player has to know for a while.
#include <algorithm>

#include "base/format.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/characters/hud/quads.h"

namespace {
constexpr float ICON = 60, STEP = 65;
constexpr u32 SECOND_ATLAS = 100;  // ids from here on are cells of the second texture

// Cells are numbered row by row, eight to a row, and `top` is where the first row begins in the
// texture. Number 10 with a top of 84 is column 2 in row 1, so it gives 120, 144 to 180, 204.
s_HUD_Rect GetCell(u32 number, float top) {
  const float u = static_cast<float>(number % 8) * ICON, v = static_cast<float>(number / 8) * ICON + top;
  return {u, v, u + ICON, v + ICON};
}
}  // namespace

void c_GM_hud_notices::InfoIcon_Add(u32 id, u32 colour, float seconds, const i32* value) {
  // The value is copied here, so the caller's pointer has to be valid just for this call. Null
  // means that no number is drawn beside the icon, which is not the same as a value of 0.
  const s_InfoIcon icon{id, colour, seconds, value != nullptr, value ? *value : 0};
  for (s_InfoIcon& present : info_icons) {
    if (present.id != id) continue;
    // An id occurs once in the list. Adding it again restarts its time and keeps its row, so the
    // column does not jump.
    present = icon;
    return;
  }
  // With all places taken, a new id is dropped without notice.
  if (info_icons.size() < INFO_ICONS) info_icons.push_back(icon);
}

void c_GM_hud_notices::InfoIcon_Remove(u32 id) {
  std::erase_if(info_icons, [&](const s_InfoIcon& icon) { return icon.id == id; });
}

bool c_GM_hud_notices::InfoIcon_Has(u32 id) const {
  return std::any_of(info_icons.begin(), info_icons.end(), [&](const s_InfoIcon& icon) { return icon.id == id; });
}

void c_GM_hud::InfoIcons_Tick(float dt) {
  // The test for a time above 0 comes before the subtraction: an icon added with 0 seconds is not
  // counted down and stays until it is removed by its id.
  std::erase_if(info_icons, [&](s_InfoIcon& icon) { return icon.time > 0 && (icon.time -= dt) <= 0; });
}

void c_GM_hud::InfoIcons_Render() const {
  // The first icon has the lowest row and later ones stack upwards in steps of 65: on a screen
  // 1080 high at 900, 835, 770.
  float y = GetHeight() - 180;
  for (const s_InfoIcon& icon : info_icons) {
    const bool second = icon.id >= SECOND_ATLAS;
    GAM_HUD_KeepFree({10, y, 10 + ICON, y + ICON});
    const u32 texture = second ? HUD_TEX_ICONS_2 : HUD_TEX_MAIN;
    // Id 103 is cell 3 of the second texture, whose cells begin at its top edge; id 3 is cell 3 of
    // the main one, where they begin at 84.
    c_HUD_Quads(textures[texture], texture_width[texture], texture_height[texture])
        .Add({10, y, 10 + ICON, y + ICON}, GetCell(icon.id % SECOND_ATLAS, second ? 0 : 84),
             GAM_HUD_Colour(icon.colour, opacity * 255));
    if (icon.has_value)
      I3D_driver->Text(80, y, 2, 1, 1, GAM_HUD_Colour(HUD_TEXT_GREEN, opacity * 255),
                       FMT_Text("%d", icon.value).c_str());
    y -= STEP;
  }
}

void c_GM_hud::SetLeftTopIcon(u32 slot, i32 icon, const char16_t* text, u32 blink) {
  if (slot >= LEFT_TOP_ICONS) return;
  s_LeftTopIcon& place = left_top_icons[slot];
  // Stored one higher, so that 0 can mean an empty slot: icon -1 wraps round to 0 and clears the
  // slot, and icon 0 is kept as 1. Rendering subtracts the 1 again.
  place.icon = static_cast<u32>(icon) + 1;
  place.text = icon >= 0 && text ? text : u"";
  place.blink = blink;
}

void c_GM_hud::LeftTopIcons_Tick(float dt) {
  for (s_LeftTopIcon& icon : left_top_icons) {
    if (!icon.icon || !icon.blink) continue;
    icon.phase += 2 * dt;
    // The phase gains 2 a second and starts again past 1.5, so one blink takes about three
    // quarters of a second.
    if (icon.phase > 1.5f) icon.phase = 0;
  }
}

void c_GM_hud::LeftTopIcons_Render() const {
  c_HUD_Quads quads(textures[HUD_TEX_MP_ICONS], texture_width[HUD_TEX_MP_ICONS], texture_height[HUD_TEX_MP_ICONS]);
  for (u32 i = 0; i < LEFT_TOP_ICONS; i++) {
    const s_LeftTopIcon& icon = left_top_icons[i];
    if (!icon.icon) continue;
    const float y = 10 + STEP * static_cast<float>(i);
    // Fades out while the phase goes from 0 to 1, then comes back twice as fast up to 1.5: a phase
    // of 0.25 gives 0.75, one of 1.25 gives 0.5.
    const float alpha = !icon.blink ? 1 : icon.phase < 1 ? 1 - icon.phase : (icon.phase - 1) * 2;
    GAM_HUD_KeepFree({10, y, 10 + ICON, y + ICON});
    quads.Add({10, y, 10 + ICON, y + ICON}, GetCell(icon.icon - 1, 0),
              GAM_HUD_Colour(HUD_WHITE, opacity * alpha * 255));
    // The text leaves out `alpha`, so it stays readable while its icon blinks.
    if (!icon.text.empty())
      I3D_driver->Text(74, y + 8, 2, 1, 1, GAM_HUD_Colour(HUD_TEXT_GREEN, opacity * 255), icon.text.c_str());
  }
}

float c_GM_hud::LeftTopIcons_Bottom() const {
  // Searches from the last slot up, since empty slots between icons still take their room. With
  // slot 2 as the last one in use the result is 70 + 130 = 200, the lower edge of that icon; 0
  // means that no slot is in use.
  for (u32 i = LEFT_TOP_ICONS; i-- > 0;)
    if (left_top_icons[i].icon) return 70 + STEP * static_cast<float>(i);
  return 0;
}
