/*
 * Keeps one pointer for each menu slot and runs the screens behind them. Opening a screen first
 * deletes the one its slot held. The frame tick then lets each usable screen work and hands a
 * finished one to GM_HandleMenuResult, which as a rule closes it and starts what the player chose.
 * A pause begun here outlasts the call that began it: the tick lifts it once no usable screen is
 * left and no replay stands still.
 */
#include "game/frame/menu_slots.h"

#include <algorithm>
#include <utility>

#include "base/clock.h"
#include "engine/console/console.h"
#include "engine/core/messages.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/files/archive.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "game/core/frame_time.h"
#include "game/core/run.h"
#include "game/core/running_game.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/panel/panel.h"
#include "game/frame/cursor.h"
#include "game/frame/frame.h"
#include "game/frame/manager.h"
#include "game/frame/menu_results.h"
#include "game/frame/quick_save.h"
#include "game/gui/texts.h"
#include "game/menus/icon_chars.h"
#include "game/menus/screens.h"
#include "game/net/core/network_game.h"
#include "game/net/events/replay.h"

c_GM_MenuSlots GM_menus;

// ---- opening and closing ----

void c_GM_MenuSlots::Put(e_GM_MenuSlot slot, c_GM_CommonMenu* menu) {
  // Overwrites the pointer without deleting the old screen, so whoever opens one must have closed
  // the slot before.
  menus[slot] = menu;
  GAM_SetCursor();
}

void c_GM_MenuSlots::OpenLimbo(u32 page, u32 flags) {
  CloseLimbo();
  limbo_flags = flags;
  Put(GM_SLOT_LIMBO, GMENU_OpenLimbo(page));
}

void c_GM_MenuSlots::OpenJoin(u32 argument) {
  Close(GM_SLOT_JOIN);
  Put(GM_SLOT_JOIN, GMENU_OpenJoin(argument));
}

void c_GM_MenuSlots::OpenMain(u32 kind, u32 message, const char16_t* title, const char16_t* text, u32 extra) {
  OpenMain({kind, message, title, text, extra});
}

// Over a mission the game stands still, and what it was about to save would not be written any more.
void c_GM_MenuSlots::OpenMain(s_GMENU_MainStart start) {
  CloseMain();
  // Whoever edits goes on with his scene where others begin anew.
  if (start.kind == GMENU_MAIN_FRONT && GM_run.ends_in_editor) {
    // No menu opens on this path. A text goes into a message box, and without one nothing shows.
    if (start.text)
      ED_ErrorBox(ED_MainWindow(), TXT_ToUtf8(start.text).c_str(), TXT_ToUtf8(start.title ? start.title : u"").c_str());
    return;
  }
  // The answer is the number of a text that says what went wrong, or 0.
  u32 not_saved = start.kind == GMENU_MAIN_PAUSE ? GAM_WriteDueSave() : 0;
  // Asking clears the flag, so it comes last: a menu that has its own text or a failed save to
  // report leaves the loss for the next opening.
  if (!start.text && !not_saved && GM_manager.TakeProgressLost()) not_saved = TXT_NOT_SAVED;
  if (!start.text && not_saved) {
    start.title = WTXT_Get(TXT_SAVE);
    start.text = WTXT_Get(not_saved);
  }
  // Only the pause menu stops the game; behind the one of a net game it runs on.
  if (start.kind == GMENU_MAIN_PAUSE) Pause();
  start.no_save = GAM_WhyNoQuickSave();
  start.can_restart = GM_manager.CanRestart();
  start.ends_in_editor = GM_run.ends_in_editor;
  Put(GM_SLOT_MAIN, GMENU_OpenMain(start));
}

// Such a server stands still for no question, so its window is closed twice.
bool c_GM_MenuSlots::AskToEndServer() {
  constexpr u64 PATIENCE = 30 * clk::SECOND;
  const u32 clients = GNT_main.server ? GNT_main.server->CountClients() : 0;  // the first one is its own
  // Asked at second 100, a second close at 110 gets false and ends the server, while one at 140
  // only asks again.
  if (clients <= 1 || (asked_at && clk::Now() - asked_at < PATIENCE)) return false;
  asked_at = clk::Now();
  CNS_AddTxt("%s Close the window once more if so.", TXT_ToUtf8(WTXT_Get(TXT_END_SERVER_QUESTION)));
  return true;
}

bool c_GM_MenuSlots::AskToQuit() {
  if (GNT_game.dedicated) return AskToEndServer();
  const bool is_mission = GNT_game.kind == GNT_KIND_SINGLE;
  if (GAM_state != GAM_STATE_GAME || !(is_mission || GNT_game.IsMpServer()) || GAM_IsLevelLoading()) return false;
  CNS_Close(true);  // it would lie over the question
  CloseLimbo();
  OpenMain({.kind = is_mission ? GMENU_MAIN_PAUSE : GMENU_MAIN_NETGAME, .asks_to_quit = true});
  // True tells the caller to wait, which is right only if the question really is on the screen.
  return IsMainOpen();
}

// The start of a level ends this music, like all other.
void c_GM_MenuSlots::PlayMusic() {
  // The tick calls this every frame, so a failed start is remembered and not tried again.
  if (lacks_music || COM_MusicMng_IsPlaying(music)) return;
  music = COM_MusicMng_Play("ini\\sp\\menumusic.ini", nullptr);
  lacks_music = !music;
}

void c_GM_MenuSlots::OpenProfiles() {
  Close(GM_SLOT_PROFILES);
  Put(GM_SLOT_PROFILES, GMENU_OpenProfiles());
}

void c_GM_MenuSlots::Close(e_GM_MenuSlot slot) {
  if (!menus[slot]) return;
  // The slot is empty before the destructor runs, so code called from there no longer finds the
  // dying screen.
  delete std::exchange(menus[slot], nullptr);
  captures_key = false;
  GAM_SetCursor();
}

void c_GM_MenuSlots::Release() {
  for (u32 slot = 0; slot < GM_SLOTS; slot++) Close(static_cast<e_GM_MenuSlot>(slot));
  GMENU_icons.Release();
  paused = false;
}

bool c_GM_MenuSlots::IsAnyOpen() const {
  return std::any_of(menus.begin(), menus.end(), [](const c_GM_CommonMenu* menu) { return menu != nullptr; });
}

// The flags outlive the limbo menu they were set for, so they count only while it is open.
bool c_GM_MenuSlots::PassesKeys() const { return IsLimboOpen() && limbo_flags & GM_LIMBO_PASSES_KEYS; }

// ---- each frame ----

// The limbo menu needs a client whose side and class it can choose.
bool c_GM_MenuSlots::IsAlive(u32 slot) const { return menus[slot] && (slot != GM_SLOT_LIMBO || GNT_main.client); }

void c_GM_MenuSlots::DoTick(float menu_dt) {
  if (IsMainOpen() && !GNT_game.IsRunning()) PlayMusic();
  bool any = false;
  for (u32 slot = 0; slot < GM_SLOTS; slot++) {
    if (!IsAlive(slot)) continue;
    // Set before the screen works: one that closes in this pass still counts, and the pause ends a
    // frame later.
    any = true;
    c_GM_CommonMenu* const menu = menus[slot];
    menu->DoTick(menu_dt);
    // The menu may have been closed by what it did.
    if (menus[slot] == menu && menu->GetResult() != GMENU_RUNNING)
      GM_HandleMenuResult(static_cast<e_GM_MenuSlot>(slot), menu);
  }
  // Leaves before the lines that lift the pause, so a halted replay stays silent with no menu
  // open.
  if (GNT_main.client && GNT_main.client->replay->StandsStill()) return Pause();
  if (any || !paused) return;
  paused = false;
  SNDS_Music_UnPauseAll();
  COM_SndExt_PlayPlayers();
}

void c_GM_MenuSlots::Poll() {
  // Only the first usable slot gets input and is drawn: with limbo and main both open, limbo goes
  // first, though both tick.
  for (u32 slot = 0; slot < GM_SLOTS; slot++)
    if (IsAlive(slot)) return menus[slot]->DoPoll();
}

void c_GM_MenuSlots::Pause() {
  // The tick calls this every frame while a replay is halted; the flag lets the sounds be stopped
  // just once.
  if (paused) return;
  paused = true;
  SNDS_Music_PauseAll();
  COM_SndExt_PausePlayers();
}

// ---- what the host opens ----

void GAM_MainMenu_Init(int kind) {
  // Works as a switch: with a main menu open, `kind` is ignored and the menu closes.
  if (GM_menus.IsMainOpen())
    GM_menus.CloseMain();
  else
    GM_menus.OpenMain(static_cast<u32>(kind));
}

void GAM_MENUS_Profiles() {
  if (!GM_menus.IsAnyOpen()) GM_menus.OpenProfiles();
}

// Switches the join screen and the program's state together: game while it is open, editor after
// it closes.
void GAM_MENUS_DbgTest() {
  const bool open = GM_menus.Get(GM_SLOT_JOIN);
  GAM_state = open ? GAM_STATE_EDITOR : GAM_STATE_GAME;
  if (open)
    GM_menus.Close(GM_SLOT_JOIN);
  else
    GM_menus.OpenJoin(0);
}
