// Short ways for tests to play the game like a person: keys, mouse, console, one frame after the other. The module must
// be started, and its main window be made with TST_MainWindow.
#pragma once

#include <string>

#include "base/clock.h"
#include "engine/console/console.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/keys.h"
#include "engine/desktop/loop.h"
#include "engine/input/input.h"
#include "game/exports.h"

// A window that hands keys and characters to the game, as the program's own does.
inline s_WND* TST_MainWindow(int width = 800, int height = 600) {
  return CreateFrame("test", width, height, [](s_WND*, u32 msg, uptr w, iptr) -> iptr {
    if (msg == WM_KEYDOWN) GAM_KeyDown(static_cast<int>(w));
    if (msg == WM_CHAR) GAM_WM_Char(static_cast<int>(w));
    return 0;
  });
}

// Runs the program for `n` frames on the manual clock.
inline void TST_Frames(u32 n, float dt = 0.02f) {
  clk::Manual(1);
  for (u32 i = 0; i < n; i++) {
    clk::Advance(static_cast<u64>(static_cast<double>(dt) * 1e9));
    PumpMessages();
    GAM_DoTick(1, nullptr);
  }
}

// Holds the key for some frames, then lets it go for one.
inline void TST_Press(u32 scan, u32 frames = 1) {
  const int vk = static_cast<int>(INP_VkFromScan(scan));
  desk::Key(vk, true);
  TST_Frames(frames);
  desk::Key(vk, false);
  TST_Frames(1);
}

// Types into the open console or chat line.
inline void TST_Type(const char* text) {
  for (; *text; text++) desk::Strike(static_cast<u8>(*text));
  PumpMessages();
}

// Relative movement without a cursor.
inline void TST_Look(i32 dx, i32 dy) { INP_HostMouse(dx, dy); }

// Runs a console line in one frame; the lines that the console printed meanwhile.
inline std::string TST_Command(const char* line) {
  u32 index = CNS_GetHistoryEnd();
  CNS_AddCmdTxt(line, 0, nullptr);
  TST_Frames(1);
  std::string printed;
  char text[CNS_LINE_SIZE];
  for (; CNS_GetHistoryline(index, text, sizeof text) == 1; index++) printed += std::string(text) + "\n";
  return printed;
}
