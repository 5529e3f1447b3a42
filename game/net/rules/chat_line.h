// The line that the player types to the others.
#pragma once

#include <string>

#include "base/types.h"
#include "game/core/spans.h"

constexpr u32 CHAT_LINE_LENGTH = 127;

class c_GM_MP_ChatLine {
 public:
  void Open(bool to_own_side);
  void OnChar(int character);
  void OnKeyDown(u32 virtual_key);
  void Tick(float dt);
  void Draw();
  bool IsOpen() const { return open; }
  u32 GetPromptId() const;  // text number: to whom the player speaks, or that nobody will hear it

  bool open = false;
  bool team = false;  // to the own side only
  std::string text;

 private:
  std::u16string GetShownText() const;
  float MeasureWidth() const;  // pixels
  float cursor_time = 0;
};
extern GM_OfLevel<c_GM_MP_ChatLine, GM_NotSaved<"of many players">> GM_MP_chat_line;

extern bool GAM_chat_to_console;  // what is said also stands on the console
