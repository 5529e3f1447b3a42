// Lines, hints and objectives.
#include <algorithm>

#include "engine/core/texts.h"
#include "engine/render/text_lines.h"
#include "game/characters/camera/camera.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/characters/player.h"
#include "game/core/module.h"
#include "game/core/script/sc_records.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/weapon.h"

namespace {
constexpr u32 TEXT_TAKE_GUN = 3147, TEXT_OBJECTIVES = 2143;
constexpr u32 OBJECTIVES_SOUND = 678;
constexpr float HINT_TIME = 5, HINT_WIDTH = 550;

// The hint is whole for the most part, and fades in the last half second.
float GetHintAlpha(float time) { return time > 0.5f ? 255 : time * 511; }
}  // namespace

// Puts the names of the keys bound at this moment in place of the names in braces. A name that is
// not in the table stays in the text as it is.
std::u16string GAM_HUD_NameKeys(std::u16string text) {
  constexpr struct {
    const char16_t* name;
    u32 control;
  } KEYS[] = {{u"{forward}", CTL_FORWARD},
              {u"{back}", CTL_BACK},
              {u"{left}", CTL_LEFT},
              {u"{right}", CTL_RIGHT},
              {u"{crouch}", CTL_CROUCH},
              {u"{reload}", CTL_RELOAD},
              {u"{fire}", CTL_FIRE},
              {u"{aim}", CTL_AIM},
              {u"{fire mode}", CTL_FIRE_MODE},
              {u"{use}", CTL_USE},
              {u"{jump}", CTL_JUMP},
              {u"{command}", CTL_TEAM_COMMAND},
              {u"{medic}", CTL_MEDIC},
              {u"{ammunition}", CTL_AMMO},
              {u"{weapons}", CTL_WEAPON_NEXT},
              {u"{status}", CTL_HUD_PANEL},
              {u"{binoculars}", CTL_BINOCULARS},
              {u"{sides}", CTL_LIMBO_MENU},
              {u"{gears}", CTL_WEAPON_SPECIAL},
              {u"{gear up}", CTL_WEAPON_SLOT},
              {u"{gear down}", CTL_WEAPON_SLOT + 1}};
  // Most of the cost is saved for texts without a brace, which need no search through the table.
  if (text.find(u'{') == text.npos) return text;
  for (const auto& key : KEYS)
    for (size_t at; (at = text.find(key.name)) != text.npos;) {
      // The search begins at the front again after each replacement, so a name that occurs several
      // times is replaced everywhere.
      char16_t bound[64];
      GAM_HUD_FormatKeyName(&GAM_controls.ctl[key.control], bound, std::size(bound));
      text.replace(at, std::char_traits<char16_t>::length(key.name), bound);
    }
  return text;
}

void c_GM_hud_notices::AddMessage(u32 list, const char16_t* text, float seconds, u32 argb) {
  // A list number out of range or a null text is ignored, so callers need not check.
  if (list < HUD_LISTS && text) lists[list].Add(text, seconds, argb);
}

// Queues a text with two durations: queued counts while others wait behind it, alone when it is
// the last one. A full queue drops the new text.
void c_GM_hud_notices::AddStateText(const char16_t* text, float queued, float alone, u32 colour, u32 sound) {
  if (state_texts.size() >= STATE_TEXTS || !text) return;
  // Sounds at once only if the text is shown at once; otherwise TickStateTexts plays the sound
  // when its turn comes.
  if (state_texts.empty() && sound) GAM_HUD_PlaySound(sound);
  state_texts.push_back({text, queued, alone, 0, colour, sound});
  // Restarts the text at the front, which from now on may have another one waiting. If it had been
  // shown for 1.5 s and its queued time is 2 s, it stays for 2 s more.
  state_texts.front().shown = 0;
}

void c_GM_hud::TickStateTexts(float dt) {
  if (state_texts.empty()) return;
  s_StateText& first = state_texts.front();
  first.shown += dt;
  // The limit is chosen anew in each tick, since a text that arrives meanwhile switches the first
  // one from its alone time to its queued time.
  if (first.shown < (state_texts.size() == 1 ? first.alone_time : first.queued_time)) return;
  // The reference above is no longer good for the old text after this, so the next one is fetched
  // through front() again.
  state_texts.erase(state_texts.begin());
  if (state_texts.empty()) return;
  state_texts.front().shown = 0;
  if (state_texts.front().sound) GAM_HUD_PlaySound(state_texts.front().sound);
}

void c_GM_hud::DrawStateText() const {
  if (state_texts.empty()) return;
  const s_StateText& first = state_texts.front();
  // Fades over the last third of a second of the alone time: with 0.2 s left the factor is 0.6 and
  // the alpha 153. A text that leaves earlier, on its queued time, may go without fading.
  const float left = std::clamp((first.alone_time - first.shown) * 3, 0.0f, 1.0f);
  GAM_HUD_DrawCentred(GetHeight() * 0.25f - 40, 4, GAM_HUD_Colour(first.colour, left * 255), first.text.c_str());
}

// A null text hides the hint. Repeating the text that is already set does not restart its time, so
// a caller may set it in every frame and the hint still runs out.
void c_GM_hud::SetActionHint(u32 icon, const char16_t* text) {
  if (!text) {
    action_hint.shown = false;
    return;
  }
  // Taken over before the comparison, so the icon can change under an unchanged text.
  action_hint.icon = icon;
  if (action_hint.shown && action_hint.text == text) return;
  action_hint.shown = true;
  action_hint.shot = false;
  action_hint.text = text;
  action_hint.time = HINT_TIME;
}

void c_GM_hud::DrawActionHint() const {
  if (!action_hint.shown || !(action_hint.time > 0)) return;
  // GetHintAlpha already answers on the scale up to 255, so only the opacity is multiplied in.
  GAM_HUD_DrawCentred(GetHeight() - 28, 3, GAM_HUD_Colour(HUD_WHITE, GetHintAlpha(action_hint.time) * opacity),
                      action_hint.text.c_str());
}

void c_GM_hud::SetUseHint(const char16_t* text) {
  // Forgetting the text matters: the same hint then counts as new next time and gets its full time
  // again.
  if (!text) return use_hint.text.clear();
  if (use_hint.text == text) return;
  use_hint.text = text;
  use_hint.time = HINT_TIME;
}

void c_GM_hud::TickUseHint(float dt, c_GM_player* player) {
  // Counted down before SetUseHint, so a new hint starts with the whole of HINT_TIME.
  use_hint.time -= dt;
  const char16_t* text = nullptr;
  // Declared out here because text may point into it until SetUseHint has copied it.
  char16_t line[256];
  if (player->link.type == PL_LINK_NONE) {
    if (c_weap* weapon = player->GetCurWeapon()) text = weapon->ScrWeap_GetInfo_Use();
  } else if (player->link.type == PL_LINK_GUN && player->link.gun && player->link.gun->weapon) {
    const c_tweap* type = player->link.gun->weapon->type;
    // The offer to take the gun appears only if it has a weapon to give and the inventory has a
    // use for it.
    if (const u32 given = player->link.gun->placed_weapon; given && player->inventory.CanPickupWeapon(given, nullptr)) {
      char16_t key[128];
      GAM_HUD_FormatKeyName(&GAM_controls.ctl[CTL_FIRE_MODE], key, std::size(key));
      WTXT_Format(line, std::size(line), TEXT_TAKE_GUN, key, type->GetUserName());
      text = line;
    }
  }
  SetUseHint(text);
}

void c_GM_hud::DrawUseHint() const {
  if (use_hint.text.empty() || !(use_hint.time > 0)) return;
  // Rounded down to a whole pixel, as is the height below.
  const float x = std::floor((GetWidth() - I3D_driver->TextWidth(1, 1, use_hint.text.c_str())) / 2);
  GAM_HUD_DrawLine(x, std::floor(GetHeight() * 0.7f) + 20, 3,
                   GAM_HUD_Colour(HUD_WHITE, opacity * std::floor(GetHintAlpha(use_hint.time))), use_hint.text.c_str());
}

void c_GM_hud::SetScriptHint(const char16_t* text) { script_hint = text ? text : u""; }

void c_GM_hud::DrawScriptHint() const {
  if (script_hint.empty()) return;
  const std::u16string hint = GAM_HUD_NameKeys(script_hint);  // he may choose other keys while he reads it
  std::vector<std::u16string> lines = REN_BreakText(hint, 4, HINT_WIDTH);
  // Cuts to ten lines; the minimum keeps a shorter text from being filled up with empty ones.
  lines.resize(std::min(lines.size(), size_t{10}));
  constexpr float LINE_HEIGHT = 20, MARGIN = 8;
  const float x = (GetWidth() - HINT_WIDTH) / 2, height = static_cast<float>(lines.size()) * LINE_HEIGHT;
  // The lower edge is fixed and the box grows upwards: three lines are 60 high, so the text starts
  // 100 above 35% of the screen height.
  const float top = GetHeight() * 0.35f - 40 - height;
  // The place that comes back may differ from the one asked for, so strip and text are laid out
  // from it and not from x and top.
  const s_HUD_Rect place =
      GAM_HUD_TakePlace({x - MARGIN, top - MARGIN, x + HINT_WIDTH + MARGIN, top + height + MARGIN / 2});
  GAM_HUD_DrawStrip(place, 1);
  float y = place.y0 + MARGIN;
  for (const std::u16string& line : lines) {
    I3D_driver->Text(place.x0 + MARGIN, y, 4, 1, 1, 0xFFFFFFFF, line.c_str());
    y += LINE_HEIGHT;
  }
}

void c_GM_hud::SetScreenInfo(const s_SC_ScreenInfo* record) { screen_info.Set(record); }

void c_GM_hud::SetObjectives(u32 count, const s_SC_SP_Objective* entries) {
  // Announces a replaced list, but not the first one, nor one that comes during a scripted camera
  // or before the pause has run down. The new entries are not compared with the old.
  if (!objectives.empty() && objectives_pause <= 0 && !GAM_script_camera_used) {
    objectives_pause = 5;
    AddMessage(HUD_LIST_MESSAGES, GAM_HUD_NameKeys(WTXT_Get(TEXT_OBJECTIVES)).c_str(), 8, 0xFFFFFFFF);
    GAM_HUD_PlaySound(OBJECTIVES_SOUND);
  }
  objectives.clear();
  // A missing text becomes an empty string, since a string cannot be built from null.
  for (u32 i = 0; i < count; i++)
    objectives.push_back({entries[i].kind, entries[i].text_id, entries[i].text ? entries[i].text : u""});
}

bool c_GM_hud::DrawObjectives() const {
  if (objectives.empty()) return false;
  const u32 argb = GAM_HUD_Colour(HUD_WHITE, opacity * 255);
  // A text number takes precedence over the text that came with the entry.
  const auto get_text = [](const s_Objective& row) { return row.number ? WTXT_Get(row.number) : row.text.c_str(); };
  float width = 0;
  for (const s_Objective& row : objectives) width = std::max(width, I3D_driver->TextWidth(3, 1, get_text(row)));
  // Text beside an icon starts at 44, so 52 leaves 8 pixels to the right of the widest row. Two
  // rows make the lower edge 60.
  const s_HUD_Rect place{12, 14, 52 + width, 20 + 20 * static_cast<float>(objectives.size())};
  GAM_HUD_KeepFree(place);
  GAM_HUD_DrawStrip(place, opacity);
  c_HUD_Quads quads(textures[HUD_TEX_MAIN], texture_width[HUD_TEX_MAIN], texture_height[HUD_TEX_MAIN]);
  float y = 20;
  for (const s_Objective& row : objectives) {
    const bool has_icon = row.kind < 3;
    // The icons stand 19 pixels apart in the texture: kind 2 takes 43 to 57. Kinds from 3 on have
    // no icon, and their text moves left to 20.
    const float u = static_cast<float>(row.kind) * 19 + 5;
    if (has_icon) quads.Add({20, y, 34, y + 14}, {u, 345, u + 14, 359}, argb);
    I3D_driver->Text(has_icon ? 44 : 20, y, 3, 1, 1, argb, get_text(row));
    y += 20;
  }
  return true;
}
