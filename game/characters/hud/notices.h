// What anybody may tell the player: lines of text, and icons for a while. The HUD draws them.
#pragma once

#include <string>
#include <vector>

#include "game/characters/hud/message_list.h"

constexpr u32 HUD_TEXT_GREEN = 0x728952, HUD_GREEN_LINE = 0xFF000000 | HUD_TEXT_GREEN;

class c_GM_hud_notices {
 public:
  static constexpr u32 INFO_ICONS = 8, STATE_TEXTS = 8;
  struct s_InfoIcon {
    u32 id = 0;
    u32 colour = 0;
    float time = 0;  // 0 = stays
    bool has_value = false;
    i32 value = 0;
  };
  struct s_StateText {
    std::u16string text;
    float queued_time = 0;  // seconds that it shows while others wait
    float alone_time = 0;
    float shown = 0;
    u32 colour = 0;
    u32 sound = 0;
  };

  void AddMessage(u32 list, const char16_t* text, float seconds, u32 argb);
  // Large, in the middle, one after the other.
  void AddStateText(const char16_t* text, float queued, float alone, u32 colour, u32 sound);
  void InfoIcon_Add(u32 id, u32 colour, float seconds, const i32* value);
  void InfoIcon_Remove(u32 id);
  bool InfoIcon_Has(u32 id) const;

  c_GM_hud_msglist lists[HUD_LISTS];
  std::vector<s_InfoIcon> info_icons;
  std::vector<s_StateText> state_texts;
};
extern c_GM_hud_notices& GM_notices;

void GAM_HUD_PlaySound(u32 sound);
void GAM_HUD_ShowTaken(const char16_t* thing);  // unless he does not want to be told
