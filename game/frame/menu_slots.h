// The four menu screens over the 3D view.
#pragma once

#include <array>

#include "base/types.h"
#include "game/core/spans.h"
#include "game/menus/screens.h"

class c_GM_CommonMenu;

enum e_GM_MenuSlot : u32 { GM_SLOT_LIMBO, GM_SLOT_JOIN, GM_SLOT_MAIN, GM_SLOT_PROFILES, GM_SLOTS };
constexpr u32 GM_LIMBO_PASSES_KEYS = 1;

struct s_GM_PausedGame {
  bool paused = false;  // behind the menus
};

class c_GM_MenuSlots : public GM_OfGame<s_GM_PausedGame, GM_NotSaved<"who loads a game wants to play it">> {
 public:
  void OpenLimbo(u32 page, u32 flags);
  void OpenJoin(u32 argument);
  void OpenMain(u32 kind, u32 message = 0, const char16_t* title = nullptr, const char16_t* text = nullptr,
                u32 extra = 0);
  void OpenMain(s_GMENU_MainStart start);  // fills in what is known of the running game
  void OpenProfiles();
  bool AskToQuit();  // false: no mission would be lost, nor a server that others play on
  void Close(e_GM_MenuSlot slot);
  void CloseLimbo() { Close(GM_SLOT_LIMBO); }
  void CloseMain() { Close(GM_SLOT_MAIN); }
  void Release();

  bool IsAnyOpen() const;
  bool IsLimboOpen() const { return menus[GM_SLOT_LIMBO] != nullptr; }
  bool IsMainOpen() const { return menus[GM_SLOT_MAIN] != nullptr; }
  bool PassesKeys() const;  // the limbo menu lets game keys through
  c_GM_CommonMenu* Get(e_GM_MenuSlot slot) const { return menus[slot]; }
  void Forget(e_GM_MenuSlot slot) { menus[slot] = nullptr; }  // somebody else owns the screen from now on

  void DoTick(float menu_dt);
  void Poll();       // input and drawing of the open menu
  void Pause();      // the game and its sounds stand still behind the menus
  void PlayMusic();  // of the main menu, unless it plays already
  bool IsPaused() const { return paused; }

  bool captures_key = false;  // a control is being bound: waits for the key

 private:
  void Put(e_GM_MenuSlot slot, c_GM_CommonMenu* menu);
  bool AskToEndServer();
  bool IsAlive(u32 slot) const;

  std::array<c_GM_CommonMenu*, GM_SLOTS> menus{};
  u32 limbo_flags = 0;
  u64 asked_at = 0;          // whether to end a server; clock
  u32 music = 0;             // of the main menu
  bool lacks_music = false;  // there is none
};
extern c_GM_MenuSlots GM_menus;

void GAM_MainMenu_Init(int kind);
void GAM_MENUS_Profiles();
