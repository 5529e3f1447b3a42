// Everything that is drawn flat over the running game.
#pragma once

#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/hud/fade.h"
#include "game/characters/hud/hit_marks.h"
#include "game/characters/hud/menu.h"
#include "game/characters/hud/notices.h"
#include "game/characters/hud/radar.h"
#include "game/characters/hud/screen_info.h"
#include "game/characters/hud/squad.h"

class c_GM_mwp;
class c_GM_player;
class c_GM_vehicle;
struct s_INP_UniControl;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_SP_Objective;
struct s_SC_ScreenInfo;

enum e_GM_hud_texture : u32 {
  HUD_TEX_MAIN,      // panels, icons, cross-hair, compass
  HUD_TEX_HIT_MARK,  // and flashes
  HUD_TEX_MENU,
  HUD_TEX_MISSION_END,
  HUD_TEX_ICONS_2,
  HUD_TEX_MP_ICONS,
  HUD_TEX_BINOCULARS,
  HUD_TEX_GUN_HEAT,
  HUD_TEXTURES
};

enum e_GM_hud_value : u32 {  // numbers whose panel flashes when they change
  HUD_VALUE_HEALTH,
  HUD_VALUE_STAMINA,
  HUD_VALUE_STANCE,
  HUD_VALUE_RANK_POINTS,
  HUD_VALUE_MAGAZINE,
  HUD_VALUE_RESERVE,
  HUD_VALUES
};

// What is loaded once for all levels. All else in the HUD lives as long as a level.
struct s_GM_hud_of_program {
  I3D_TEX textures[HUD_TEXTURES] = {};
  float texture_width[HUD_TEXTURES] = {}, texture_height[HUD_TEXTURES] = {};
  I3D_TEX squad_texture = 0;
  struct {                      // the table of players; the menus bring it along
    float (*draw)() = nullptr;  // answers where it ends
    void (*release)(bool at_end) = nullptr;
    float bottom = 0;  // when it was drawn last
  } score_panel;
};

class c_GM_hud : public c_GM_hud_notices, public s_GM_hud_of_program {
 public:
  static constexpr u32 LEFT_TOP_ICONS = 8, LIST_WEAPONS = 16, NO_ICON = 255;
  struct s_Value {
    float last = 0;
    float flash = 0;                             // 1 to 0
    float base = 0, flash_alpha = 0, decay = 0;  // alphas 0 to 255; per second

    float Steady(float opacity) const;     // alpha of a panel that is always there
    float FlashOnly(float opacity) const;  // of one that shows up when the number changes
  };
  struct s_Objective {
    u32 kind = 0;  // 0 to 2 have an icon
    u32 number = 0;
    std::u16string text;  // with number 0
  };
  struct s_LeftTopIcon {
    u32 icon = 0;  // + 1; 0 = empty
    std::u16string text;
    u32 blink = 0;
    float phase = 0;
  };

  struct {
    bool shown = false;
    bool shot = false;  // the player has fired since it was set
    u32 icon = NO_ICON;
    std::u16string text;
    float time = 0;
  } action_hint;
  float opacity = 0;
  bool borders_on = false;
  float borders = 0;  // 0 to 1
  s_HUD_Fade fade;    // to black
  s_Value values[HUD_VALUES] = {{0, 0, 170, 250, 1}, {0, 0, 170, 250, 1},    {0, 0, 170, 250, 1},
                                {0, 0, 170, 250, 1}, {0, 0, 170, 100, 2.5f}, {0, 0, 170, 250, 0.7f}};
  struct {
    enum : u32 { CLOSED = 0, OPEN = 1, CLOSING = 2 };
    u32 state = CLOSED;
    float time = 0;
    u32 selected = 0;  // type
    std::vector<u32> types;
  } weapon_list;
  float objectives_pause = 0;
  std::vector<s_Objective> objectives;
  c_GM_hud_radar radar;
  c_GM_hud_menu menus[HUD_MENUS];
  float double_click = 0;  // seconds in which another click is no shot, although the menu has closed
  struct {
    float time = 0;
    std::u16string name;
    bool show_health = false;
    float health = 0;  // 0 to 1
    u32 player = 0;    // id
    c_GM_vehicle* vehicle = nullptr;
    float value = 0;
  } watched;
  struct {
    float time = 0;
    std::u16string text;
  } use_hint;
  c_GM_hud_squad squad;
  bool squad_drawn = false;
  c_GM_hud_screeninfo screen_info;
  s_LeftTopIcon left_top_icons[LEFT_TOP_ICONS];
  std::u16string script_hint;
  struct {
    float time = 0;
    u32 killer = 0;  // player id
  } team_kill;
  float dead_fade = 0;
  c_GM_hud_hitmarks hit_marks;

  // --- life ---
  void Init();
  void Release();
  void ReleasePlayerListPanel();
  void LevelReset();  // with a level, and when a map is restarted
  void DoTick(float dt);
  void Render(c_GM_player* player);  // the viewed character, null = none
  void Save(const s_SAV_Writer& out) const;
  bool Load(const s_SAV_Reader& in);  // false = broken

  // --- whole screen: hud.cpp, overlays.cpp ---
  void FadeTo(bool black, float rate) { fade.Start(black, rate); }  // per second; 0 = at once
  void SetMovieBorders(bool on, bool at_once);
  void DrawMissionEndBanner(u32 banner) const;
  void DrawScreenFlash(float x, float y, float scale_x, float scale_y, u32 argb) const;

  // --- texts: texts.cpp ---
  void SetActionHint(u32 icon, const char16_t* text);  // null hides it
  void SetUseHint(const char16_t* text);
  void SetScriptHint(const char16_t* text);
  void SetScreenInfo(const s_SC_ScreenInfo* record);
  void SetObjectives(u32 count, const s_SC_SP_Objective* entries);

  // --- menus: menu.cpp, prompts.cpp ---
  void OpenCommandMenu(c_GM_player* player, bool refresh);
  void CloseCommandMenu();
  bool IsCommandMenuOpen() const;
  void ShowTeamKillPrompt(u32 victim, u32 killer);

  // --- panels: panels.cpp, weapon_list.cpp, watched_target.cpp ---
  i32 GetMagazineRounds(const c_GM_player* player) const;
  i32 GetReserveAmmo(const c_GM_player* player, u32* icon = nullptr) const;  // may take the icon away
  u32 WeaponListPrev(c_GM_player* player);
  u32 WeaponListNext(c_GM_player* player);
  bool IsWeaponListOpen() const { return weapon_list.state != 0; }
  void WeaponListChoose(c_GM_player* player);
  void WeaponListClose();
  void SetWatchedPlayer(const c_GM_player* player, bool show_health);
  void SetWatchedVehicle(c_GM_vehicle* vehicle, float value);
  c_GM_player* GetWatchedPlayer() const;                // null = none
  c_GM_vehicle* GetWatchedVehicle(float* value) const;  // null = none

  // --- icons: icons.cpp ---
  void SetLeftTopIcon(u32 slot, i32 icon, const char16_t* text, u32 blink);  // icon -1 empties the slot
  float LeftTopIcons_Bottom() const;

  // --- spectators ---
  bool IsRoundEndShown() const;
  bool IsSpectating() const;

 private:
  void MakeLists();
  struct s_Switches {
    bool reduced = false;
    bool score_key = false;
    bool no_panels = false;
  };
  s_Switches GetSwitches(const c_GM_player* player) const;

  void TickFades(float dt);
  void TickMenus(float dt);
  void TickTeamKill(float dt);
  void TickStateTexts(float dt);
  void TickWatched(float dt);
  void TickWeaponList(float dt);
  void TickUseHint(float dt, c_GM_player* player);
  void TickValues(float dt, const c_GM_player* player);
  void InfoIcons_Tick(float dt);
  void LeftTopIcons_Tick(float dt);

  void PlaceLists();
  void DrawPlayerElements(c_GM_player* player, const s_Switches& switches);
  void DrawOwnElements(c_GM_player* player, const s_Switches& switches);
  bool DrawLists(c_GM_player* player, const s_Switches& switches);
  float DrawMovieBorders() const;  // their height
  void DrawBinoculars() const;
  void DrawSavingIcon() const;
  bool IsBlindSpectator() const;
  void DrawBlindSpectator() const;
  bool IsBlack() const;  // partly, too: something covers the picture and what stands on it

  void DrawActionHint() const;
  void DrawUseHint() const;
  void DrawScriptHint() const;
  void DrawStateText() const;
  bool DrawObjectives() const;
  void DrawCrosshair(c_GM_player* player, bool reduced) const;
  void DrawHealthPanel(const c_GM_player* player, const s_Switches& switches) const;
  void DrawAmmoPanel(const c_GM_player* player, bool reduced) const;
  void DrawGunHeat(const c_GM_mwp* gun) const;
  void DrawWeaponList() const;
  void DrawVehicleCrew(const c_GM_player* player) const;
  void DrawWatchedTarget() const;
  void InfoIcons_Render() const;
  void LeftTopIcons_Render() const;
  bool DrawRoundEnd() const;
  void DrawRespawnPrompt() const;
  void DrawSpectatorKeys() const;

  void BuildWeaponList(const c_GM_player* player);
  void CheckWeaponList(const c_GM_player* player);
  u32 StepWeaponList(c_GM_player* player, int step);
  void BuildSinglePlayerMenu(c_GM_player* player, c_GM_hud_menu* out) const;
};
extern c_GM_hud GM_hud;

void GAM_HUD_FormatKeyName(const s_INP_UniControl* control, char16_t* out, u32 chars);  // "[name]" or "[nodef]"
