// Tools that go through the whole content: textures, animations, work files, scripts, collisions.
#include <algorithm>

#include "base/codepage.h"
#include "engine/core/game_link.h"
#include "engine/core/loader.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/desktop/choosers.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/ini.h"
#include "engine/files/paths.h"
#include "engine/scene/node.h"
#include "engine/script/api.h"
#include "engine/script/program_file.h"
#include "engine/script/script.h"
#include "engine/skeleton/animation_file.h"
#include "engine/skeleton/pose.h"
#include "game/characters/models.h"
#include "game/core/dialog.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/core/system/time.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/frame_calls.h"
#include "game/frame/developer/report.h"
#include "game/frame/frame.h"
#include "game/frame/level_start.h"
#include "game/level/start_options.h"
#include "game/scene/scenes.h"
#include "game/script/api.h"

namespace {

using t_Names = std::vector<std::string>;

// A path without a dot comes back whole, because npos as a length means up to the end.
std::string WithoutExtension(const std::string& path) { return path.substr(0, path.rfind('.')); }
// Without a backslash rfind gives npos, and npos + 1 wraps to 0, so the whole text is the name.
std::string FileName(const std::string& path) { return path.substr(path.rfind('\\') + 1); }

t_Names Find(const std::string& mask, bool subfolders = true) {
  s_BF_FindFile find;
  BF_FindFirstFile(mask.c_str(), subfolders, &find);
  return std::move(find.names);
}

// Lists the folders as lower-case paths.
t_Names Folders(const std::string& parent) {
  std::vector<s_FS_Entry> entries;
  FS_List(parent.c_str(), &entries);
  t_Names folders;
  // Leaving out links keeps the tools within the real folders; the test for a dot drops "." and
  // "..", which would otherwise be gone through as folders.
  for (const s_FS_Entry& entry : entries)
    if (entry.folder && !entry.link && entry.name[0] != '.') folders.push_back(parent + "\\" + TXT_Lower(entry.name));
  return folders;
}

// The read-only mark has to go first, since Windows refuses to delete a file that has it. The
// result tells whether the file is really gone.
bool Delete(const std::string& path) {
  FS_SetWritable(path.c_str());
  return FS_Delete(path.c_str());
}

template <class... A>
void Caption(const char* format, const A&... args) {
  I3D_driver->SetCaption(FMT_Text(format, args...).c_str());
}

// ---- textures ----

// Finds the source pictures that have a compressed twin, and those that lie where no texture belongs.
class c_TextureOptimiser {
 public:
  c_TextureOptimiser(bool sources, bool misplaced) : delete_sources(sources), delete_misplaced(misplaced) {}

  // Works in two passes: the search only collects findings, then one question covers them
  // together, and only after it are files deleted and report lines written. So a No still gives
  // complete reports, and no picture vanishes while the search is under way.
  void Run() {
    info.Put("Texture optimalization : Info\n\n");
    errors.Put("Texture optimalization : Errors\n\n");
    COM_INFW_Create();
    for (const std::string& level : Folders("levels")) CheckLevel(level);
    for (const std::string& source : Sources("g")) {
      COM_INFW_SetText("Checking %s", source);
      CheckSource(source, "g\\");
    }
    COM_INFW_Release();
    char loaded[4096];
    // CheckLevel has pointed the driver at one level after another; this puts back the folder of
    // the level that is loaded.
    GAM_GetLevelDir(loaded);
    I3D_driver->SetLevelFolder(loaded);
    const bool may_delete = MayDelete();
    // The && chain deletes only after a Yes and only an unwanted picture, and "DELETED: " is
    // written only if the delete worked.
    for (const s_Finding& found : findings)
      found.report->Put("%s%s\n", may_delete && found.unwanted && Delete(found.picture) ? "DELETED: " : "", found.text);
    for (c_GAM_Report* const report : {&info, &errors}) report->Put("Texture optimalization end\n");
  }

 private:
  // Points to one of the optimiser's own two reports, so a finding must not outlive the optimiser,
  // nor may that be moved while findings exist.
  struct s_Finding {
    c_GAM_Report* report;
    std::string picture, text;
    bool unwanted = false;
  };

  // A level finds its pictures wherever they lie in its folder.
  bool MayDelete() const {
    // Limits the names in the message box, while `count` goes on: 40 unwanted pictures show 25
    // names and "and 15 more". With none there is no question and the answer is false.
    constexpr size_t ROOM = 25;
    std::string names;
    size_t count = 0;
    for (const s_Finding& found : findings)
      if (found.unwanted && count++ < ROOM) names += found.picture + "\n";
    if (count > ROOM)
      names += FMT_Text("and %d more; after a No, TexOptim_info.txt and TexOptim_errors.txt name all\n", count - ROOM);
    return count &&
           MessageBox(I3D_driver->MainWindow(), (names + "\nDelete these pictures? Levels may use them.").c_str(),
                      "Question", MB_YESNO | MB_ICONQUESTION) == IDYES;
  }

  // Paths are made lower case because they are later compared by their beginning with folder
  // names, which Folders lowers as well.
  static t_Names Sources(const std::string& folder) {
    t_Names sources;
    for (const char* const extension : {"bmp", "tga", "jpg"})
      for (const std::string& path : Find(folder + "\\*." + extension)) sources.push_back(TXT_Lower(path));
    return sources;
  }

  void CheckLevel(const std::string& level) {
    I3D_driver->SetLevelFolder(level.c_str());
    COM_INFW_SetText("Checking level: %s", level);
    // Pictures belong in objects, in tex, or in the tex folder of any folder under data. So
    // levels\a\data\b\tex\x.tga is checked for its twin, while levels\a\x.tga is reported as
    // misplaced. A picture named "level" is passed over.
    t_Names places = {level + "\\objects\\", level + "\\tex\\"};
    for (const std::string& data : Folders(level + "\\data")) places.push_back(data + "\\tex\\");
    for (const std::string& source : Sources(level)) {
      if (std::ranges::any_of(places, [&](const std::string& place) { return source.starts_with(place); }))
        CheckSource(source, level + "\\");
      else if (WithoutExtension(FileName(source)) != "level")  // the level's map
        findings.push_back({&errors, source, "texture in wrong directory: " + source, delete_misplaced});
    }
  }

  // The driver searches by bare name, so its answer may lie elsewhere. It counts only if it is a
  // dds below `home`: a twin in g does not make a level's picture unwanted. A source without such
  // a twin is reported but never marked for deletion here.
  void CheckSource(const std::string& source, const std::string& home) {
    const char* const answer = I3D_driver->FindTextureFile(WithoutExtension(FileName(source)).c_str());
    const std::string found = answer ? answer : "";
    if (found.ends_with("dds") && found.starts_with(home))
      findings.push_back({&info, source, FMT_Text("%s  (%s found)", source, found), delete_sources});
    else
      findings.push_back({&errors, source, "dds not found: " + source});
  }

  const bool delete_sources, delete_misplaced;
  c_GAM_Report info{"TexOptim_info.txt"}, errors{"TexOptim_errors.txt"};
  std::vector<s_Finding> findings;
};

iptr TexturesProc(s_WND* dialog, u32 message, uptr w, iptr) {
  enum : int { BOX_SOURCES = 1185, BOX_MISPLACED = 1186, BUTTON_RUN = 1187 };
  // The procedure returns 0 for WM_INITDIALOG, which tells Windows to keep the focus set here
  // instead of giving it to the first control.
  if (message == WM_INITDIALOG) SetFocus(GetDlgItem(dialog, BUTTON_RUN));
  const int button = GAM_Clicked(message, w);
  if (button == BUTTON_RUN) {
    c_TextureOptimiser(IsDlgButtonChecked(dialog, BOX_SOURCES), IsDlgButtonChecked(dialog, BOX_MISPLACED)).Run();
    COM_message("See TexOptim_info.txt and TexOptim_errors.txt in\n%s", FS_GetWriteRoot());
  }
  // The dialog stays open during the run and closes after the message; its result is true after a
  // run and false after Cancel.
  if (button == BUTTON_RUN || button == IDCANCEL) EndDialog(dialog, button == BUTTON_RUN);
  return 0;
}

// ---- animations ----

void ConvertAnimations(const std::string& folder) {
  constexpr const char* SKELETON = "g\\anims\\default_skelet.BES";
  const s_GM_pl_lods lods = {1, {1000}};
  c_ISKE* skeleton = nullptr;
  std::shared_ptr<s_MSHDEF_XData> extra;
  s_NOD* const model = GAM_PL_common.models.LoadBES(SKELETON, &skeleton, &lods, &extra, "");
  if (model && skeleton) {
    const t_Names sources = Find(folder + "\\*.bvh");
    for (size_t i = 0; i < sources.size(); i++) {
      Caption("%d/%d - %s", i + 1, sources.size(), sources[i]);
      SKE_BVHtoSTG(sources[i].c_str(), TXT_Lower(WithoutExtension(sources[i]) + ".stg").c_str(), skeleton);
    }
    Caption("Convert finished...");
  } else {
    COM_message("Failed to load default skeleton from '%s'", SKELETON);
  }
  // Both branches meet here, so if only one of model and skeleton was loaded, that one is still
  // released.
  ISKE_Release(skeleton);
  BES_ReleaseNOD(model);
}

// ---- scripts ----

struct s_Compiled {
  u32 changed = 0;
  std::string errors;
};

// The program file is asked for by its .scr name, and what comes back tells of errors and whether
// it is new. Errors are gathered for one message at the end; warnings are shown at once and hold
// up the run until they are closed.
void CompileScript(const std::string& source, s_Compiled* compiled) {
  const std::string target = WithoutExtension(source) + ".scr";
  COM_INFW_SetText("%s", source);
  LG(LOG_INFO, "Compiling %s => %s", source, target);
  const s_SCR_ProgramFile program = SCR_ReadProgramFile(target);
  if (!program.errors.empty()) LG(LOG_WARNING, "Compiling failed");
  compiled->errors += program.errors;
  compiled->changed += program.is_new;
  if (const char* const warnings = SCR_ReturnWarnings()) COM_message("%s", warnings);
}

// Mistakes come first, so the count of changed scripts is shown only when no script had any.
void TellCompiled(size_t count, const s_Compiled& compiled) {
  I3D_driver->SetCaption(GAM_GetAppWindowName());  // which has told how far it was
  if (!compiled.errors.empty())
    MessageBox(I3D_driver->MainWindow(), compiled.errors.c_str(), "Scripts with mistakes", MB_OK | MB_ICONERROR);
  else if (!count)
    COM_message("There are no sources of scripts");
  else
    OSI_Set("%d of %d scripts had changed, the next test game has them", compiled.changed, count);
}

// ---- collisions ----

t_Names ReadSceneList() {
  // Each record is one text field of 64 bytes, so the third name begins at byte 128. The names are
  // copied into strings before the records are released.
  constexpr size_t FIELD = 64;
  void* records = nullptr;
  u32 count = 0;
  INI_read_file("collist.txt", "COMP", "s", &records, &count);
  t_Names scenes;
  for (u32 i = 0; i < count; i++) scenes.emplace_back(static_cast<const char*>(records) + i * FIELD);
  INI_release(records);
  return scenes;
}

// Starting a scene as a game computes what is missing of its collision data.
void CalculateCollisions(const std::string& scene, size_t number, size_t count) {
  if (!BF_FileExist(scene.c_str())) return LG(LOG_ERROR, "CC; file not found: %s", scene);
  LG(LOG_INFO, "CC; computing: %s", scene);
  Caption("ColCalc [ %d / %d ] %s", number, count, scene);
  ED_scene_state.low_detail = 0;
  if (!ED_SCN_Open(scene.c_str())) return;
  // Must follow the opening, as the folder comes from the open scene, and precede the start, which
  // computes only what is missing. A cache left here would be kept as it is.
  for (const std::string& cache : Find(FMT_Text("%s\\ldt\\*.lcp", GAM_GetLevelSubDir()), false)) Delete(cache);
  GAM_StartGame(false, true, 0);  // as a test game, which leaves out the scripts
  Caption("ColCalc Ticks [ %d / %d ] %s", number, count, scene);
  while (GAM_IsGameMode() && GAM_time.countdown) GAM_DoTick(true, nullptr);
  Caption("ColCalc release:[ %d / %d ] %s", number, count, scene);
  GAM_LeaveGame();
  // The scene is cleared before the next is opened, so each one starts without remains of the
  // last.
  ED_SCN_Clear();
}

// Changes texture quality and start options for the whole run and does not put them back;
// GAM_CollisionsCalculator saves them before and restores them after.
void CalculateAllCollisions(const t_Names& scenes) {
  constexpr u32 SMALLEST_LIGHTMAPS = 13;
  GAM_LeaveGame();
  if (I3D_driver->TexManagerOn()) I3D_driver->SwitchTexManager(false);
  s_I3D_TexQuality quality;
  quality.lowered[TEX_LIGHTMAPS] = SMALLEST_LIGHTMAPS;
  I3D_driver->SetTexQuality(&quality);
  GAM_start_options.create_players = GAM_start_options.use_scripts = 0;
  GAM_start_options.use_object_scripts = 1;
  for (size_t i = 0; i < scenes.size(); i++) CalculateCollisions(scenes[i], i + 1, scenes.size());
}

}  // namespace

void GAM_TexOptim() { GAM_RunDialog("IDD_GAM_TEXOPTIM", TexturesProc); }

void GAM_ConvertBVHtoSTG() {
  ConvertAnimations("g\\anims");
  ConvertAnimations("g\\weapons");
}

void GAM_DeleteAll_SCC_MAX_PSD_C_SDB() {
  COM_INFW_Create();
  for (const char* const mask : {"*.scc", "*.max", "*.psd", "*.c", "*.inc", "*.cmp", "*.sdb"}) {
    for (const std::string& path : Find(mask)) {
      COM_INFW_SetText("%s", path);
      Delete(path);
    }
  }
  COM_INFW_Release();
}

void GAM_RecompileAllScripts() {
  GAM_SCR_DeclareApi();
  COM_INFW_Create();
  t_Names sources;
  for (const char* const mask : {"levels\\*.c", "scripts\\*.c", "g\\*.c", "dev\\UniPage_Scripts\\*.c", "ini\\*.c"}) {
    for (const std::string& source : Find(mask)) {
      sources.push_back(source);
      Caption("counting: %d", sources.size());
    }
  }
  // The list is narrowed before the clock starts, so that progress, estimate and final message
  // count only the scripts that get compiled.
  sources = SCR_LeaveOutParts(SCR_GetApi().include_folder, sources);
  const u32 start = W_GetTime();
  size_t done = 0;
  s_Compiled compiled;
  for (const std::string& source : sources) {
    CompileScript(source, &compiled);
    // Estimates the whole time from the average so far: after 30 s with 40 of 200 done it is 30 *
    // 200 / 40 = 150 s, shown as 00:30 - 02:30. The count goes up before the division, so the
    // divisor is at least 1.
    const size_t elapsed = (W_GetTime() - start) / 1000, whole = elapsed * sources.size() / ++done;
    Caption("compiling: %d / %d  [ %02d:%02d  -  %02d:%02d ]", done, sources.size(), elapsed / 60, elapsed % 60,
            whole / 60, whole % 60);
  }
  COM_INFW_Release();
  TellCompiled(sources.size(), compiled);
}

void GAM_CollisionsCalculator() {
  const t_Names scenes = ReadSceneList();
  if (scenes.empty()) return COM_message("There is nothing to calculate: collist.txt names no scene");
  LG(LOG_INFO, "GAM_CollisionsCalculator Start");
  // What the run changes is saved before the question, so that the restoring below is right for a
  // Yes and a No alike.
  const s_GAM_StartOptions options = GAM_start_options;
  const u32 low_detail = ED_scene_state.low_detail;
  s_I3D_TexQuality quality;
  I3D_driver->GetTexQuality(&quality);
  // The offer to save comes only after a Yes, and a refusal there stops the run too, before
  // anything of the open scene is lost.
  const bool runs = COM_question("Run Collisions Calculator for %d scenes?", scenes.size()) &&
                    ED_MayLeaveScene("The open scene was changed. Save it?");
  if (runs) CalculateAllCollisions(scenes);
  Caption("ColCalc done [ %d ]", scenes.size());
  GAM_start_options = options;
  ED_scene_state.low_detail = low_detail;
  if (runs) ED_SCN_New(false);  // who says no keeps the scene that is being edited
  LG(LOG_INFO, "GAM_CollisionsCalculator End");
  I3D_driver->SetTexQuality(&quality);
}
