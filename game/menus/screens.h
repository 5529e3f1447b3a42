// The menus' screens as the game opens and drives them.
#pragma once

#include "base/types.h"

class c_GM_Campaign;
class c_GM_MP_ServerSettings;
class c_GMENU_MasterMenu;

// The window that all screens draw into. Nothing opens without one.
bool GMENU_CreateMasterMenu_Normal();     // over the 3D view
bool GMENU_CreateMasterMenu_Dedicated();  // the same, else in a window of its own
void GMENU_MasterMenu_Release();          // also without one
c_GMENU_MasterMenu* GMENU_GetMasterMenu();

// What a screen ended with. The numbers mean this for the main menu; each other screen has its own few.
enum e_GMENU_Result : int {
  GMENU_RUNNING = 1,
  GMENU_SINGLE = 2,
  GMENU_LOADSAVE = 3,
  GMENU_NEWCAMPAIGN = 4,
  GMENU_CONTINUE = 5,
  GMENU_BINDCONTROL = 6,
  GMENU_HOST = 7,
  GMENU_CLOSE = 8,
  GMENU_RESUME = 9,
  GMENU_QUIT = 10,
  GMENU_DISCONNECT = 11,
  GMENU_WEB = 12,
  GMENU_SAVE = 13,
  GMENU_RESTART = 14,
};

// Data of those results. Every pointer belongs to the screen and dies with it.
struct s_GMENU_ResSingle {
  c_GM_Campaign* campaign = nullptr;
  u32 level = 0, difficulty = 0;
  u32 weapon[2] = {};
};
struct s_GMENU_ResLoad {
  c_GM_Campaign* campaign = nullptr;
  u32 save = 0;  // place in its list
};
struct s_GMENU_ResNew {
  c_GM_Campaign* campaign = nullptr;
  u32 difficulty = 0;
};
struct s_GMENU_ResContinue {
  c_GM_Campaign* campaign = nullptr;
};
struct s_GMENU_ResHost {
  c_GM_MP_ServerSettings* settings = nullptr;
};
struct s_GMENU_ResWeb {
  const char* text = nullptr;  // without "http://"
};
struct s_GMENU_BoundControl {
  u32 captured = 1, device = 0, key = 0;
  u32 zero[3] = {};
};

class c_GM_CommonMenu {
 public:
  virtual ~c_GM_CommonMenu() = default;
  virtual bool DoTick(float dt) = 0;  // timers, searches, jobs
  virtual bool IsOpen() = 0;
  virtual void Show() = 0;
  virtual void Hide() = 0;
  virtual int GetResult() = 0;
  virtual bool GetData(u32 code, void* out, u32 size) = 0;  // code: the result; true = filled
  virtual bool SetData(u32 code, const void* data, u32 size) = 0;
  virtual void DoPoll() = 0;  // input and drawing
};

enum e_GMENU_MainKind : u32 { GMENU_MAIN_FRONT = 0, GMENU_MAIN_PAUSE = 1, GMENU_MAIN_NETGAME = 2 };
struct s_GMENU_MainStart {  // the texts are copied
  u32 kind = GMENU_MAIN_FRONT;
  u32 message_id = 0;
  const char16_t *title = nullptr, *text = nullptr;
  u32 extra = 0;
  u32 no_save = 0;  // the text that says why; 0: the game can be saved
  bool can_restart = false;
  bool ends_in_editor = false;
  bool asks_to_quit = false;
  bool offers_restart = false;  // of a mission that may not be won any more
};

// Each makes a screen and starts it; null when it does not start.
c_GM_CommonMenu* GMENU_OpenLimbo(u32 page);
void GMENU_UpdateLimboLocks(c_GM_CommonMenu* limbo);  // sides were closed or opened; null: it is not open
c_GM_CommonMenu* GMENU_OpenJoin(u32 argument);
c_GM_CommonMenu* GMENU_OpenMain(const s_GMENU_MainStart& start);
c_GM_CommonMenu* GMENU_OpenProfiles();
c_GM_CommonMenu* GMENU_OpenDedicatedHost();
bool GMENU_IsUntouched(const c_GM_CommonMenu* screen);  // shows its first page and asks nothing; null: no

// Shows a player how joining a server goes. The game manager releases it.
class c_GM_JoinProgress {
 public:
  virtual void Release() = 0;
  virtual void SetText(const char16_t* text) = 0;  // why it failed; null = joined

 protected:
  ~c_GM_JoinProgress() = default;
};
