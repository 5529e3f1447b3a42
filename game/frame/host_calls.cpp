// What the host asks of the module between frames: options, keys, how often it ran.
#include <algorithm>
#include <cstring>

#include "engine/console/console.h"
#include "engine/core/messages.h"
#include "engine/core/utf8.h"
#include "engine/desktop/keys.h"
#include "engine/desktop/system.h"
#include "engine/files/registry.h"
#include "engine/input/input.h"
#include "game/characters/hud/hud.h"
#include "game/core/frame_time.h"
#include "game/core/module.h"
#include "game/core/settings/settings.h"
#include "game/core/system/registry.h"
#include "game/frame/menu_slots.h"
#include "game/frame/quick_save.h"
#include "game/net/rules/chat_line.h"
#include "game/net/rules/voting.h"

void GAM_SetReleasing() {
  GAM_WriteDueSave();  // as long as its game goes on
  GAM_state = GAM_STATE_RELEASING;
}

bool GAM_GetOptGenItemData(const char* name, u32* out) {
  const s_OPT_Setting* const setting = g_OPT_GeneralSettings.Find(name);
  if (!setting) return false;
  for (const s_OPT_Param& param : setting->params) *out++ = param.value.u;
  return true;
}

// Over a menu the console's keys come here; in the game they are read with the other keys, which must not find this
// one.
static void ToggleConsole() {
  if (CNS_IsOpen())
    CNS_Close(false);
  else
    CNS_Open(true);
  INP_ClearAllDevices();
}

void GAM_KeyDown(int key) {
  const u32 scan = INP_ScanFromVk(static_cast<u32>(key));
  if (scan == KEY_F12 && GM_menus.IsAnyOpen()) return ToggleConsole();
  if (GM_menus.IsLimboOpen() && !GM_menus.PassesKeys()) GM_MP_voting.OnKey(scan);  // its pages show the vote
  if (CNS_IsOpen())
    CNS_KeyDown(static_cast<u32>(key));
  else
    GM_MP_chat_line.OnKeyDown(static_cast<u32>(key));
}

void GAM_WM_Char(int ch) {
  constexpr int GRAVE = '`';
  if (GM_menus.IsAnyOpen() && (ch == GRAVE || (ch == VK_ESCAPE && CNS_IsOpen()))) return ToggleConsole();
  if (CNS_IsOpen())
    CNS_KeyPressed(static_cast<u32>(ch));
  else
    GM_MP_chat_line.OnChar(ch);
}

// The pause is no part of anybody's time.
void GAM_ReturnedFromPause() {
  INP_Clear();
  QueryPerformanceCounter(&GAM_time.reading);
  GAM_time.dt = 0;
}

// In the game among the other news, where nothing lies below it.
void GAM_Tell(const char* text) {
  constexpr float SECONDS = 5;
  constexpr u32 WHITE = 0xFFFFFFFF;
  if (GAM_IsGameMode())
    GM_hud.AddMessage(HUD_LIST_MESSAGES, TXT_FromUtf8(text).c_str(), SECONDS, WHITE);
  else
    OSI_Set("%s", text);
}

// Counts how often the program was started.
u32 GAM_KSE_RUNS_Is() {
  u32 runs = 0;
  s_REGKEY* const key = W_REG_OpenKey(LOG_GetRegistryRoot());
  if (key) W_REG_ReadValue(key, "runs", &runs, sizeof runs);
  W_REG_CloseKey(key);
  return runs;
}
void GAM_KSE_RUNS_Set(u32 value) {
  s_REGKEY* const key = W_REG_CreateKey(LOG_GetRegistryRoot());
  W_REG_WriteDword(key, "runs", value);
  W_REG_CloseKey(key);
}

// Old commands of the host that have nothing left to do.
void GAM_EnableCapture() {}
void GAM_ProfileSounds() {}
void GAM_CryptDefinitions() {}
