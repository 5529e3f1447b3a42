// Start-up of a run, up to the level, server or scene that it is about.
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "base/clock.h"
#include "base/format.h"
#include "base/random.h"
#include "engine/core/messages.h"
#include "engine/core/utf8.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/loop.h"
#include "engine/desktop/menus.h"
#include "engine/desktop/window_data.h"
#include "engine/files/archive.h"
#include "engine/files/folder_cache.h"
#include "engine/files/paths.h"
#include "engine/files/registry.h"
#include "engine/files/user_folder.h"
#include "engine/input/input.h"
#include "engine/net/connections.h"
#include "engine/net/winsock.h"
#include "engine/online/services_file.h"
#include "engine/render/spanned_width.h"
#include "engine/sound/heard.h"
#include "game/editor/unsaved.h"
#include "game/exports.h"
#include "game/frame/net_failure.h"
#include "game/menus/master_menu.h"
#include "host/main_window.h"
#include "host/old_place.h"
#include "host/session.h"

namespace {

std::filesystem::path ProgramFolder() {
  std::error_code error;
  return std::filesystem::read_symlink("/proc/self/exe", error).parent_path();
}

// The installation's secret: only its owner may read it.
bool SetInstallationKey() {
  u8 key[32];
  std::vector<u8> stored;
  if (FS_ReadAll("cfg\\install.key", &stored) && stored.size() == sizeof key) {
    std::copy(stored.begin(), stored.end(), key);
    NET_SetSecret(key);
    return true;
  }
  GetSystemRandom(key, sizeof key);
  char host[4096];
  FS_Delete("cfg\\install.key");
  if (!FS_Resolve("cfg\\install.key", FS_WRITE, host, sizeof host)) return false;
  std::error_code error;
  std::filesystem::create_directories(std::filesystem::path(host).parent_path(), error);
  const int file = open(host, O_WRONLY | O_CREAT | O_TRUNC, 0600);
  const bool written = file >= 0 && write(file, key, sizeof key) == static_cast<ssize_t>(sizeof key);
  if (file >= 0) close(file);
  NET_SetSecret(key);
  return written;
}

// NAME,ARG,ARG
std::string CallStep(const std::string& text) {
  std::string step = "call";
  for (size_t begin = 0; begin <= text.size();) {
    const size_t end = std::min(text.find(',', begin), text.size());
    step += " \"" + text.substr(begin, end - begin) + "\"";
    begin = end + 1;
  }
  return step;
}

}  // namespace

std::string WindowLibrary() { return ProgramFolder() / "libwindow.so"; }

std::string GamePath(const std::string& typed) {
  std::string path;
  FS_FromHostName(typed, &path);
  std::replace(path.begin(), path.end(), '/', '\\');
  return path;
}

bool c_Session::FindFolders() {
  const std::filesystem::path program = ProgramFolder();
  if (options.data.empty()) {
    for (const auto& folder : {program / "../run", program / "../../../data", std::filesystem::path("data")})
      if (options.data.empty() && std::filesystem::is_directory(folder)) options.data = folder.lexically_normal();
  }
  if (!ChooseWriteFolder(program)) return false;
  // A start without game data has only what the program writes itself.
  if (options.data.empty()) options.data = options.write;
  if (FS_Init(options.data.c_str(), options.write.c_str())) return true;
  Fail(EXIT_START, "cannot use these folders: --data " + options.data + " --write " + options.write);
  return false;
}

// Nobody shall play for an hour and then learn that nothing of it could be kept.
bool c_Session::ChooseWriteFolder(const std::filesystem::path& program) {
  const bool is_own = options.write.empty();
  if (is_own) options.write = FS_UserFolder();
  if (options.write.empty()) {
    Fail(EXIT_START, "nowhere to keep profiles and saved games: HOME is not set; --write DIR names a folder");
    return false;
  }
  std::error_code error;
  std::filesystem::create_directories(options.write, error);
  if (!error && access(options.write.c_str(), W_OK | X_OK) != 0) error.assign(errno, std::generic_category());
  if (error) {
    Fail(EXIT_START, "cannot keep profiles and saved games in " + options.write + " (" + error.message() +
                         "); --write DIR names another folder");
    return false;
  }
  const std::string told = is_own ? MoveFromOldPlace((program / "../saved").lexically_normal(), options.write) : "";
  if (!told.empty()) printf("game: %s\n", told.c_str());
  return true;
}

bool c_Session::ReadSteps() {
  int n = 0;
  for (const std::string& step : options.steps)
    if (!AddLine(&AddTrack("--do " + std::to_string(++n)), step)) return false;
  for (const std::string& call : options.calls)
    if (!AddLine(&AddTrack("--call"), CallStep(call))) return false;
  for (const std::string& name : options.step_files) {
    s_TRACK& track = AddTrack(name == "-" ? "standard input" : name);
    if (name == "-") {
      track.live = true;
      continue;
    }
    std::ifstream file(name);
    if (!file) {
      Fail(EXIT_START, "cannot read " + name);
      return false;
    }
    for (std::string line; std::getline(file, line);)
      if (!AddLine(&track, line)) return false;
  }
  for (const auto& track : tracks) {
    std::string error;
    if (track->live || track->steps->CheckEnd(&error)) continue;
    Fail(EXIT_START, track->name + ": " + error);
    return false;
  }
  return true;
}

// Answers and files may be wanted by the first dialog of the start.
void c_Session::PrepareAnswers() {
  for (const auto& track : tracks)
    while (track->steps->NextIsEarly() && track->steps->RunNext()) {}
}

bool c_Session::AskGameForOptions() {
  constexpr int DEDICATED = 1, ADDON = 2;
  if (GAM_DED_CheckCmdLine(options.line.c_str(), DEDICATED, nullptr, 0)) {
    if (options.task != e_TASK::none && options.task != e_TASK::server) {
      Fail(EXIT_START, "--dedicated goes with no other task than --server");
      return false;
    }
    options.task = e_TASK::server;
  }
  char addon[4096];
  if (!GAM_DED_CheckCmdLine(options.line.c_str(), ADDON, addon, sizeof addon)) return true;
  if (BF_LoadBF(GamePath(addon).c_str(), 0)) {
    Fail(EXIT_START, std::string("cannot use the archive ") + addon);
    return false;
  }
  return true;
}

// The lock ends with the process, however that ends.
bool c_Session::HasFolderForItself() {
  if (options.task != e_TASK::server) return true;
  static int file = -1;
  if (file >= 0) close(file);  // of a server that ran in this process before
  file = open((options.write + "/server.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (file < 0 || flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) return true;
  Fail(EXIT_START, "another server runs in " + options.write + ": give each a folder of its own with --write");
  return false;
}

bool c_Session::StartModule() {
  PrepareAnswers();
  const bool server = options.task == e_TASK::server;
  if (!SetInstallationKey()) fprintf(stderr, "game: cannot keep cfg\\install.key in %s\n", options.write.c_str());
  ws::AllowLookups(GSU_ReadServiceFile("cfg\\online.ini"));  // the services' host may be given by its name

  const u32 width = options.width ? options.width : 800, height = options.height ? options.height : 600;
  driver = std::make_unique<c_SoftDriver>(width, height);
  driver->Resize(width, height, ChooseUnit(width, height, options.task == e_TASK::editor));
  if (server && options.window)  // for the page that sets it up
    driver->SetWindow(CreateFrame("", static_cast<int>(width), static_cast<int>(height),
                                  [](s_WND*, u32, uptr, iptr) -> iptr { return 0; }),
                      this);
  else if (server)
    driver->SetRaster(false);
  else
    driver->SetWindow(OpenMainWindow(driver->ScreenWidth(), driver->ScreenHeight(), options.task == e_TASK::editor),
                      this);

  s_GAM_Init init;
  init.instance = this;
  init.dedicated = server;
  init.editor = options.task == e_TASK::editor;
  s_GAM_Properties properties;
  GAM_InitI3D(driver.get(), driver->ScreenWidth(), driver->ScreenHeight());
  GAM_set_I3D_Properties(&properties);
  GAM_PROFILES_Init();
  if (!GAM_Init(&init)) return false;
  // People meet other chances each time. What runs by itself can be repeated.
  if (!options.has_seed && (options.window || server)) GetSystemRandom(&options.seed, sizeof options.seed);
  crt_srand(options.seed);
  GAM_Manager_InitProfileFolder();
  ED_STBAR_SetWindow(StatusWindow());
  return true;
}

constexpr u32 EDITOR_WINDOW = 0;  // its place among those that are kept

void c_Session::KeepWindowSize() const {
  if (!screen || options.task != e_TASK::editor) return;
  const s_WindowSize size = screen->GetSizeToKeep();
  const i32 edges[] = {0, 0, static_cast<i32>(size.width), static_cast<i32>(size.height)};
  COM_WPOS_Set(EDITOR_WINDOW, edges, size.maximised);
}

bool c_Session::OpenScreen() {
  s_WindowWish wish;
  wish.size = {options.width, options.height};
  if (i32 edges[4]; options.task == e_TASK::editor && !options.width) {
    u32 maximised = 0;
    wish.size.maximised = true;  // at first it takes all the room there is
    if (COM_WPOS_Get(EDITOR_WINDOW, edges, &maximised) && edges[2] > 0 && edges[3] > 0)
      wish.size = {static_cast<u32>(edges[2]), static_cast<u32>(edges[3]), maximised != 0};
  }
  wish.for_server = options.task == e_TASK::server;
  wish.lost = [](void* session) { static_cast<c_Session*>(session)->EndWithoutDisplay(); };
  wish.user = this;
  screen = std::make_unique<c_Screen>(driver.get());
  std::string why;
  if (screen->Open(WindowLibrary(), wish, &why)) return true;
  screen.reset();
  Fail(EXIT_START, "no window: " + why);
  return false;
}

// Leaves out the name of the function that says it, which is for the log.
static std::string ForPeople(std::string text) {
  constexpr std::string_view MARK = "ERROR: ";
  if (text.starts_with(MARK)) text.erase(0, MARK.size());
  const bool is_inner = text.starts_with("GAM_") || text.starts_with("ED_") || text.starts_with("c_");
  const size_t end = std::min(text.find(" - "), text.find(": "));
  if (!is_inner || end == std::string::npos) return text;
  text.erase(0, text.find(' ', end + 1) + 1);
  if (!text.empty() && text[0] >= 'a' && text[0] <= 'z') text[0] -= 'a' - 'A';
  return text;
}

// A designer reads in his view what others find in the log. That stands still while a dialog waits for him.
static bool ShowMessage(const char* text, bool is_question) {
  if (is_question) return MessageBox(nullptr, text, "Editor", MB_YESNO) == IDYES;
  if (ModalDialog()) return !MessageBox(nullptr, ForPeople(text).c_str(), "Editor", MB_OK);
  OSI_Set("%s", ForPeople(text));
  return false;
}

// Whoever wants to see the game may do without its sound, a file that was asked for must be written.
bool c_Session::OpenSound() {
  if (options.silent || options.task == e_TASK::server || (!options.window && options.sound.empty())) return true;
  sound = std::make_unique<c_Loudspeaker>();
  std::string why;
  if (sound->Open(ProgramFolder() / "libsound.so", options.sound, &why)) return true;
  sound.reset();
  if (!options.sound.empty()) {
    Fail(EXIT_START, "no sound: " + why);
    return false;
  }
  PLT_SND_why_silent = why;
  fprintf(stderr, "game: no sound: %s\n", why.c_str());
  return true;
}

void c_Session::ShowEditorWindows() {
  if (screen) COM_SetMessageBox(ShowMessage);
  GAM_ED_ReadProps();
  GAM_ED_LoadSysmemTexScaler();
  GAM_ED_InitEditorMenuItemStates(driver->MainWindow() ? GetMenu(driver->MainWindow()) : nullptr);
  s_GAM_Properties properties;
  GAM_set_I3D_Properties(&properties);  // fetches the background colour
  GAM_ED_TB_ReadProps();                // behind what sets all properties anew
  const s_COM_WPOS* places = COM_WPOS_GetPtr();
  constexpr int PANEL = 3, TOOLBAR = 4;
  const auto never_shown = [places](int slot) { return places->slot[slot].l == places->slot[slot].r; };
  if (places->panel_open || never_shown(PANEL)) ED_WIN_OpenClose();
  if (places->toolbar_open || never_shown(TOOLBAR)) ED_TB_OpenClose();
}

bool c_Session::HasFile(const std::string& path) {
  if (BF_FileExist(path.c_str())) return true;
  Fail(EXIT_LEVEL, "no such file: " + TXT_AsUtf8(path) + ", neither in " + options.write + " nor in " + options.data);
  return false;
}

// A game without the pictures goes on to its menu at once.
void c_Session::StartLogos() {
  const float width = static_cast<float>(driver->ScreenWidth()), height = static_cast<float>(driver->ScreenHeight());
  const float shown = I3D_SpannedWidth(width, height);
  GAM_LGS_init_info area = {(width - shown) / 2, 0, shown, height};
  s_INP_UniControl earlier;
  INP_UC_SetAsync(&earlier);  // only a key from now on ends them
  if (GAM_LGS_Init(&area) == 0)
    logos_at = clk::Now();
  else
    GAM_MainMenu_Init(0);
}

bool c_Session::StartScene(bool as_game) {
  const std::string path = GamePath(options.target);
  if (!HasFile(path)) return false;
  const bool started = as_game ? GAM_PlayLevel(path.c_str()) : ED_SCN_Open(path.c_str());
  stopping = SignalsCaught();  // nobody wants it any more
  if (started || stopping) return true;
  const std::string why = GAM_WhyNoLevel();
  Fail(EXIT_LEVEL, why.empty() ? "cannot open " + path : TXT_AsUtf8(why));
  return false;
}

// The page has a loop of its own. Like a dialog, it is given up when no step is left for it and nobody sees it.
bool c_Session::StartServerFromWindow() {
  constexpr int PATIENCE = 5;  // rounds, for what the last step has set going
  GMENU_SetPollHook([this, idle = std::make_shared<int>(0)] {
    if (screen) {
      driver->Present();
      screen->FitPicture(false);
      driver->ClearToBlack();
    }
    *idle = IdleStep() ? 0 : *idle + 1;
    if (*idle > PATIENCE || stopping || SignalsCaught()) PostQuitMessage();
  });
  const bool started = GM_MPDED_StartWindow();
  GMENU_SetPollHook({});
  if (!started && !screen) Fail(EXIT_LEVEL, "the server's window has started no server");
  return started;
}

// Goes on with the newest, if the designer wants to.
void c_Session::OfferUnsavedScenes() {
  std::string scenes = ED_UNSAVED_GetNews();
  if (scenes.empty()) return;
  scenes.pop_back();
  const std::string newest = scenes.substr(scenes.rfind('\n') + 1);
  const std::string text = "The editor was ended before these changes were saved:\n" + scenes + "\nGo on with " +
                           newest + "? \"Open scene\" in the File menu does that later, too.";
  const int answer = MessageBox(driver->MainWindow(), text.c_str(), "Editor", MB_YESNOCANCEL);
  if (answer == IDNO || (answer == IDYES && ED_UNSAVED_Open(newest))) ED_UNSAVED_ForgetNews();
}

bool c_Session::StartTask() {
  const std::string path = GamePath(options.target);
  bool started = true;
  switch (options.task) {
    case e_TASK::none:
      if (options.calls.empty()) GAM_MainMenu_Init(0);  // else those say what is to happen
      break;
    case e_TASK::logos:
      StartLogos();
      break;
    case e_TASK::level:
      return StartScene(true);
    case e_TASK::editor:
      ShowEditorWindows();
      if (screen) screen->FitPicture(true);  // which tells what is being loaded
      if (!StartScene(false)) return false;
      OfferUnsavedScenes();
      return true;
    case e_TASK::load:
      if (!HasFile(path)) return false;
      started = GAM_SAV_Load(path.c_str()) && GAM_WhyNoLevel().empty();
      break;
    case e_TASK::server:
      if (path.empty() ? !StartServerFromWindow() : !HasFile(path)) return false;
      driver->SetRaster(false);
      started = path.empty() || GM_MPDED_ReleaseStart(path.c_str());
      break;
    case e_TASK::join:
      GAM_CmdLineJoin(options.address, options.port, TXT_NarrowUtf8(options.password).c_str());
      break;
    default:
      break;
  }
  if (started) return true;
  PrintNews();  // the reason
  const std::string why = GAM_WhyNoLevel();
  Fail(EXIT_LEVEL, "cannot start " + options.target + (why.empty() ? "" : ": " + TXT_AsUtf8(why)));
  return false;
}
