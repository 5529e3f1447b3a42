// Starts of a server: from the host menu, from its own window, from a settings file.
#include <cstring>

#include "base/codepage.h"
#include "base/random.h"
#include "engine/console/console.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/loop.h"
#include "engine/desktop/system.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"
#include "game/core/module.h"
#include "game/frame/manager.h"
#include "game/menus/screens.h"
#include "game/net/rules/dedicated_window.h"
#include "game/net/rules/server_settings.h"

namespace {

using t_Settings = std::unique_ptr<c_GM_MP_ServerSettings>;

// Null stands for each failure: no name, no such file, or a Load that refuses. The name is tested
// first, so a null never reaches the file functions.
t_Settings LoadSettings(const char* file) {
  auto settings = std::make_unique<c_GM_MP_ServerSettings>();
  return file && BF_FileExist(file) && settings->Load(file) ? std::move(settings) : nullptr;
}

// The copy goes through a file, so that the server gets exactly what a start from the saved settings would.
t_Settings CopySettings(c_GM_MP_ServerSettings* original) {
  const std::string file = FMT_Text("__mpsrv_%d_%d.tmp", crt_rand(), timeGetTime());
  const auto remove = [&] {
    FS_SetWritable(file.c_str());
    FS_Delete(file.c_str());
  };
  remove();
  t_Settings copy = original->Save(file.c_str()) ? LoadSettings(file.c_str()) : nullptr;
  // Runs after a failed save or load too, so no temporary file stays behind.
  remove();
  return copy;
}

// Takes over the settings. Success is judged by the manager's mode after one tick of 0.1 s, as
// StartMpServer gives no result that is used here.
bool RunServer(t_Settings settings, bool dedicated) {
  s_GM_ServerStart start;
  start.dedicated = dedicated;
  start.settings = std::move(settings);
  GM_manager.StartMpServer(&start);
  GM_manager.DoTick(0.1f);
  return GM_manager.mode != GM_MODE_IDLE;
}

struct s_Token {
  std::string text;
  bool is_option = false;  // then in lower case, without its minus signs
};

// Cuts at spaces, except inside double quotes. `--Addon "my maps"` gives the option "addon" and
// the plain word "my maps". A search without a hit yields npos, which std::min brings down to the
// line's length, so an unclosed quote takes the rest of the line.
std::vector<s_Token> SplitCommandLine(std::string_view line) {
  std::vector<s_Token> tokens;
  for (size_t at = line.find_first_not_of(' '); at < line.size(); at = line.find_first_not_of(' ', at)) {
    const bool quoted = line[at] == '"', is_option = line[at] == '-';
    const size_t first = std::min(is_option ? line.find_first_not_of('-', at) : at + quoted, line.size());
    const size_t end = std::min(line.find(quoted ? '"' : ' ', first), line.size());
    tokens.push_back({std::string(line.substr(first, end - first)), is_option});
    if (is_option) tokens.back().text = TXT_Lower(tokens.back().text);
    at = end + 1;
  }
  return tokens;
}

}  // namespace

bool c_GM_Manager::StartDedicatedFromMenu(c_GM_MP_ServerSettings* settings, c_GM_CommonMenu* menu, bool is_dedicated) {
  t_Settings copy = CopySettings(settings);
  delete menu;  // with it goes `settings`
  if (is_dedicated) GMENU_MasterMenu_Release();
  // A failed copy is answered only here, after the menu is deleted and, for a dedicated server,
  // the master menu released. The caller thus has nothing to release in either case.
  if (!copy) return false;
  GAM_dedicated_window.started_from_menu = true;
  return RunServer(std::move(copy), is_dedicated);
}

bool GM_MPDED_ReleaseStart(const char* settings_file) {
  t_Settings settings = LoadSettings(settings_file);
  return settings && RunServer(std::move(settings), true);
}

bool GM_MPDED_StartWindow() {
  constexpr int HOST_STARTS = 2;
  if (!GMENU_CreateMasterMenu_Dedicated()) return false;
  std::unique_ptr<c_GM_CommonMenu> menu(GMENU_OpenDedicatedHost());
  while (menu && menu->GetResult() == GMENU_RUNNING && PumpMessages()) {
    MsgWaitForMultipleObjectsEx(10);
    menu->DoTick(0.02f);
    menu->DoPoll();
  }
  s_GMENU_ResHost host;
  // The order matters: the menu must exist before it is asked, and `host` is filled by GetData
  // before its settings are tested.
  if (!menu || menu->GetResult() != HOST_STARTS || !menu->GetData(HOST_STARTS, &host, sizeof host) || !host.settings) {
    menu.reset();
    GMENU_MasterMenu_Release();
    return false;
  }
  // release() hands the menu to StartDedicatedFromMenu, which deletes it. Until then the menu must
  // live, because host.settings belongs to it.
  if (GM_manager.StartDedicatedFromMenu(host.settings, menu.release(), true)) return true;
  char why[CNS_LINE_SIZE] = "";
  // The newest console line serves as the reason shown to the user.
  CNS_GetHistoryline(CNS_GetHistoryEnd() - 1, why, sizeof why);
  MessageBox(nullptr, FMT_Text("Server initialization failed\n%s", why).c_str(), GAM_GetAppWindowName(),
             MB_OK | MB_ICONERROR);
  if (!I3D_driver->MainWindow()) return false;
  GM_manager.EndGame();
  // The failed start has released the master menu already, so the new round can create it afresh.
  return GM_MPDED_StartWindow();  // whoever has set it up by hand mends it there
}

bool GAM_DED_CheckCmdLine(const char* line, int query, char* out, int size) {
  constexpr int DEDICATED = 1, ADDON = 2;  // the queries, and the bits of what was found
  if (!line || strlen(line) < 2 || (query != DEDICATED && query != ADDON)) return false;
  int found = 0;
  bool after_addon = false;
  for (const s_Token& token : SplitCommandLine(line)) {
    if (token.is_option) {
      if (token.text == "dedicated") found |= DEDICATED;
      after_addon = query == ADDON && token.text == "addon";
    } else if (after_addon && out && static_cast<i64>(token.text.size()) + 1 < size) {
      // The test above counts the ending zero: "MyMod" has 5 letters, 5 + 1 must be less than
      // `size`, so 7 is the smallest buffer that gets it.
      strcpy(out, token.text.c_str());
      found |= ADDON;
    }
  }
  return (found & query) != 0;
}
