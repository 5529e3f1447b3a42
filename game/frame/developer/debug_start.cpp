/*
 * Shows a modal dialog in which a developer picks a map, a preset or a server, and then starts or
 * joins it. Run reads the fixed targets, the dialog fills its lists, and TakeChoice stores the
 * selection before the dialog closes with the button's number. Run then acts on that number, or on
 * the stored target. The join list is shared by the dialog and the start functions, and is reset
 * once Run has returned.
 */
#include "game/frame/developer/debug_start.h"

#include <cstring>

#include "engine/core/messages.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/loop.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/ini.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/net/winsock.h"
#include "engine/render/i3d_driver.h"
#include "game/core/module.h"
#include "game/frame/developer/debug_servers.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/net/rules/dedicated_window.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/rules.h"

namespace {

s_GM_MP_DbgJoinList join_list;

constexpr const char* TARGETS_FILE = "ini\\dbg\\mpstart.ini";
constexpr const char* SAVED_MAP = "ini\\dbg\\save.ini";
constexpr const char* SAVED_PRESET = "ini\\dbg\\save_srv.ini";
constexpr uptr TIMER = 213;

enum e_Control : int {
  START_MAP = IDOK,
  // The target buttons are numbered in a row, 1036 to 1041 for six targets. A seventh would
  // collide with START_PRESET at 1042.
  FIRST_TARGET = 1036,
  START_PRESET = 1042,
  JOIN_SERVER = 1074,
  SEARCH_AGAIN = 1075,
  SERVERS = 1244,
  MAPS = 1379,
  PRESETS = 1396,
};

// One of the developers' files, which may be missing.
class c_Choices {
 public:
  explicit c_Choices(const char* path) {
    // A missing file is passed over in silence; only one that exists and cannot be read is
    // reported.
    if (FS_FileExists(path) && !COM_IFB_Init(&ini, path)) COM_IFB_ShowError(&ini, path);
  }
  std::string Get(const char* group, const std::string& key, int n = 0) const {
    char text[512] = {};
    COM_IFB_GetGroupKeyNthParam(&ini, group, key.c_str(), n, text, sizeof text);
    return text;
  }

 private:
  s_COM_IFB ini;
};

bool Write(const char* path, const std::string& text) {
  COM_CreateDirForFile(path);
  return fwriteall_safe(path, text.data(), text.size());
}

class c_GM_MP_DbgStart {
 public:
  bool Run(bool joining);  // true: something was started

 private:
  struct s_MapChoice {
    s_GM_MP_Map* map = nullptr;
    u32 mode = 0;
  };

  static iptr DialogProc(s_WND* dialog, u32 message, uptr w, iptr l);
  static s_MapChoice ReadSavedMap();
  static std::string ReadSavedPreset() { return c_Choices(SAVED_PRESET).Get("Save", "srvini"); }
  void Init(s_WND* dialog);
  void FillMaps(s_WND* combo);
  static void FillPresets(s_WND* combo);
  bool TakeChoice(s_WND* dialog, int button);  // false: nothing is selected for it
  bool StartPreset() const;
  bool StartMap() const;
  bool StartServer(std::unique_ptr<c_GM_MP_ServerSettings> settings) const;

  std::vector<s_MapChoice> offered;
  s_MapChoice chosen;
  s_GM_MP_DbgJoinList::s_Target target;
};

// ---- the dialog ----

c_GM_MP_DbgStart::s_MapChoice c_GM_MP_DbgStart::ReadSavedMap() {
  const c_Choices saved(SAVED_MAP);
  const std::string mode = saved.Get("Save", "modename");
  s_GM_MP_Map* const map = GM_MP_maps.FindByIniName(saved.Get("Save", "mapini").c_str());
  // An empty saved mode is accepted, but a name the map does not have voids the whole choice. The
  // empty result has a null map, which matches no row in FillMaps.
  if (!map || (!mode.empty() && !map->FindMode(mode.c_str()))) return {};
  return {map, map->GetModeIndex(mode.c_str())};
}

void c_GM_MP_DbgStart::FillMaps(s_WND* combo) {
  const s_MapChoice saved = ReadSavedMap();
  for (const auto& map : GM_MP_maps.maps)
    for (u32 mode = 0; mode < map->modes.size(); mode++) {
      const int row = LST_Count(combo);
      LST_Insert(combo, row, FMT_Text("%s - %s", map->name, map->modes[mode].name).c_str());
      // Rows are appended to the combo and to `offered` together, so the row number is the index
      // here. If the first map has two modes, the second map's first mode is row 2 and offered[2].
      offered.push_back({map.get(), mode});
      if (map.get() == saved.map && mode == saved.mode) LST_SetSel(combo, row);
    }
}

void c_GM_MP_DbgStart::FillPresets(s_WND* combo) {
  s_BF_FindFile find;
  for (const char* path = BF_FindFirstFile("ini\\mp\\*.srv", false, &find); path; path = BF_FindNextFile(&find))
    LST_Add(combo, strrchr(path, '\\') + 1);
  BF_FindFileStop(&find);
  LST_SetSel(combo, LST_Find(combo, ReadSavedPreset().c_str()));
}

void c_GM_MP_DbgStart::Init(s_WND* dialog) {
  LST_SetExtent(GetDlgItem(dialog, SERVERS), 1000);
  for (u32 i = 0; i < DBG_JOIN_TARGETS; i++) join_list.SetButton(dialog, FIRST_TARGET + static_cast<int>(i), i);
  EnableWindow(GetDlgItem(dialog, JOIN_SERVER), join_list.joining);
  FillMaps(GetDlgItem(dialog, MAPS));
  FillPresets(GetDlgItem(dialog, PRESETS));
  GM_MP_enum_servers.Start(GetDlgItem(dialog, SERVERS));
  SetTimer(dialog, TIMER, 100);
}

bool c_GM_MP_DbgStart::TakeChoice(s_WND* dialog, int button) {
  s_GM_MP_DbgJoinList& list = join_list;
  // A negative answer, meaning no selection, turns into a huge size_t here, so the comparisons
  // with a size below refuse it as well.
  const auto selected = [&](int control) { return static_cast<size_t>(LST_Sel(GetDlgItem(dialog, control))); };
  // The unsigned subtraction makes one comparison enough: 1038 gives 2, while IDOK, being 1, wraps
  // round to a huge number and fails the test against DBG_JOIN_TARGETS.
  const u32 fixed_target = static_cast<u32>(button - FIRST_TARGET);
  char preset[512];
  if (button == START_MAP && selected(MAPS) < offered.size()) {
    chosen = offered[selected(MAPS)];
  } else if (button == START_PRESET && LST_Sel(GetDlgItem(dialog, PRESETS)) >= 0) {
    LST_Text(GetDlgItem(dialog, PRESETS), LST_Sel(GetDlgItem(dialog, PRESETS)), preset, sizeof preset);
    list.preset = preset;
  } else if (button == JOIN_SERVER && list.joining && selected(SERVERS) < GM_MP_enum_servers.places.size()) {
    const c_GM_MP_EnumServers::s_Place& place = GM_MP_enum_servers.places[selected(SERVERS)];
    // Found addresses are in network order and targets in host order, so the address is turned
    // round. The port is taken as it is.
    target = {"", ws::ntohl(place.address), place.port};
  } else if (fixed_target < DBG_JOIN_TARGETS) {
    // Nothing is checked here: SetButton has disabled the buttons of targets without an address,
    // and all of them when joining is not allowed.
    target = list.targets[fixed_target];
  } else {
    // Cancel counts as a choice so that the dialog closes, but it stores nothing; target.ip stays
    // 0 and Run returns false.
    return button == IDCANCEL;
  }
  return true;
}

// Gives null for controls that need no selection. Notifications of the lists themselves also
// arrive as WM_COMMAND, and must not bring up a message box.
const char* WhatLacks(int button) {
  if (button == START_MAP) return "map";
  if (button == START_PRESET) return "preset";
  return button == JOIN_SERVER && join_list.joining ? "server" : nullptr;
}

iptr c_GM_MP_DbgStart::DialogProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  // The object's pointer comes with this message and must be stored before the next line reads it
  // back.
  if (message == WM_INITDIALOG) SetUserData(dialog, l);
  c_GM_MP_DbgStart* const start = reinterpret_cast<c_GM_MP_DbgStart*>(GetUserData(dialog));
  if (message == WM_INITDIALOG) start->Init(dialog);
  if (message == WM_TIMER && w == TIMER) GM_MP_enum_servers.HeartBeat();
  if (message == WM_DESTROY) KillTimer(dialog, TIMER);
  if (message != WM_COMMAND) return 0;

  // A double click on a server stands for the join button. A single click keeps the number 1244,
  // for which TakeChoice and WhatLacks both do nothing.
  const bool server_clicked = LoWord(w) == SERVERS && HiWord(w) == LBN_DBLCLK;
  const int button = server_clicked ? JOIN_SERVER : static_cast<int>(LoWord(w));
  if (button == SEARCH_AGAIN) GM_MP_enum_servers.Start(GetDlgItem(dialog, SERVERS));
  if (start->TakeChoice(dialog, button))
    EndDialog(dialog, button);
  else if (const char* const lacking = WhatLacks(button))
    MessageBox(dialog, FMT_Text("Choose a %s first", lacking).c_str(), "Multiplayer game", MB_OK);
  return 0;
}

// ---- what was chosen ----

bool c_GM_MP_DbgStart::StartServer(std::unique_ptr<c_GM_MP_ServerSettings> settings) const {
  GAM_LeaveGame();
  s_GM_ServerStart start;
  start.dedicated = !join_list.joining;
  start.settings = std::move(settings);
  GAM_dedicated_window.started_from_menu = true;
  GM_manager.StartMpServer(&start);
  // One tick is run before the mode is looked at, and only a manager in server mode by then counts
  // as started.
  GM_manager.DoTick(0.1f);
  return GM_manager.mode == GM_MODE_SERVER;
}

bool c_GM_MP_DbgStart::StartPreset() const {
  const std::string& preset = join_list.preset;
  // Failing to remember the preset is only reported, and the start goes on. The name is saved
  // before the preset is loaded, so one that does not load is remembered too.
  if (!Write(SAVED_PRESET, FMT_Text("[save]\nsrvini = %s\n", preset)))
    COM_message("c_GM_MP_DbgStart::SaveChoosenSRV() failed");
  auto settings = std::make_unique<c_GM_MP_ServerSettings>();
  return settings->Load(("ini\\mp\\" + preset).c_str()) && StartServer(std::move(settings));
}

bool c_GM_MP_DbgStart::StartMap() const {
  auto settings = std::make_unique<c_GM_MP_ServerSettings>();
  // Tried before saving, so a map and mode the settings refuse do not replace the remembered
  // choice.
  if (!settings->SetSingleMap(chosen.map, chosen.mode)) return false;
  const std::string& mode = chosen.map->modes[chosen.mode].name;
  if (!Write(SAVED_MAP, FMT_Text("[save]\nmapini = %s\nmodename = %s\n", chosen.map->GetIniPath(), mode)))
    COM_message("c_GM_MP_DbgStart::SaveChoosenMap() failed");
  return StartServer(std::move(settings));
}

bool c_GM_MP_DbgStart::Run(bool joining) {
  join_list.Read(TARGETS_FILE, joining);
  const iptr button =
      DialogBoxParam(GAM_instance, "IDD_GM_MP2", I3D_driver->MainWindow(), DialogProc, reinterpret_cast<iptr>(this));
  // The dialog is gone by now, so the pointer to its list box must be dropped. TakeChoice has
  // already copied the chosen place into `target`.
  GM_MP_enum_servers.Release();
  if (button == START_MAP) return StartMap();
  if (button == START_PRESET) return StartPreset();
  if (!target.ip) return false;
  GAM_CmdLineJoin(target.ip, target.port, "");
  return true;
}

}  // namespace

// Key "0" to "5" of the group "Join" each hold a name, an address and a port, as parameters 0, 1
// and 2.
void s_GM_MP_DbgJoinList::Read(const char* path, bool may_join) {
  constexpr size_t LONGEST_NAME = 31;
  joining = may_join;
  const c_Choices file(path);
  for (u32 i = 0; i < DBG_JOIN_TARGETS; i++) {
    const std::string key = std::to_string(i);
    const u32 ip = ws::inet_addr(file.Get("Join", key, 1).c_str());
    i32 port = 0;
    // A skipped entry keeps what the array held before, which is ip 0 because GM_MP_DebugStart
    // resets the list after each run. That 0 disables its button.
    if (ip == ws::BAD_ADDRESS || !FMT_ReadInt(file.Get("Join", key, 2).c_str(), &port)) continue;
    targets[i] = {file.Get("Join", key).substr(0, LONGEST_NAME), ws::ntohl(ip), static_cast<u16>(port)};
  }
}

void s_GM_MP_DbgJoinList::SetButton(s_WND* dialog, int button, u32 index) const {
  const s_Target& t = targets[index];
  EnableWindow(GetDlgItem(dialog, button), joining && t.ip);
  if (!joining) return;
  // inet_ntoa wants network order, so the conversion made in Read is undone for the text.
  const std::string text = t.ip ? FMT_Text("%s - %s : %d", t.name, ws::inet_ntoa(ws::htonl(t.ip)), t.port) : "";
  SetDlgItemText(dialog, button, text.c_str());
}

bool GM_MP_DebugStart(bool joining) {
  const bool started = c_GM_MP_DbgStart().Run(joining);
  join_list = {};
  return started;
}
