/*
 * Moves the open scene to another level name along with its data folder, and takes everything back
 * when that fails. MoveTo is the common path: c_Belongings copies the files, the new sub level is
 * put in use, MoveScripts rewrites the script paths, and `arrive` does what is left, which for
 * ED_SCN_SaveAs is the saving. Only after that succeeds does Stay make the copy final; on any
 * other way out the destructor removes it and restores what it replaced.
 */
#include "game/editor/save_as.h"

#include <functional>

#include "base/format.h"
#include "engine/core/text_helpers.h"
#include "engine/desktop/choosers.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/scene/node.h"
#include "game/core/level_folder.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/journal.h"
#include "game/editor_tools/lightmaps_page.h"
#include "game/scene/entity_list.h"
#include "game/scene/nodes.h"
#include "game/scene/scenes.h"

namespace {

bool IsSame(const std::string& a, const std::string& b) { return COM_TXT_strings_same(a.c_str(), b.c_str()); }

// A folder that can't be listed counts as empty.
bool HasFiles(const std::string& folder) {
  std::vector<s_FS_Entry> entries;
  return FS_List(folder.c_str(), &entries) && !entries.empty();
}

int Ask(const std::string& text, u32 type) { return MessageBox(ED_MainWindow(), text.c_str(), "Save scene", type); }

// Areas name their scripts by whole paths. Gives those that it has changed, as they were.
std::vector<std::pair<std::string*, std::string>> MoveScripts(const std::string& from, const std::string& to) {
  // The pointers lead into the script helpers' own strings, so the list is usable only as long as
  // those nodes exist.
  std::vector<std::pair<std::string*, std::string>> before;
  ED_NOD_ForTree(ED_ent_list.root_nod, [&](s_NOD* nod) {
    if (nod->kind != NK_SCRIPT_HELPER || !nod->data) return;
    std::string& script = static_cast<s_BES_ScrHelper*>(nod->data)->script;
    // The backslash right after the folder's name matters: with a folder ending in level1, a
    // script under level10 must not match.
    if (script.size() <= from.size() || script[from.size()] != '\\' || !IsSame(script.substr(0, from.size()), from))
      return;
    const std::string moved = to + script.substr(from.size());
    // A path is changed only if the script is there at the new place, under its own name or with
    // the ending .scr; otherwise it goes on naming the old file.
    if (!FS_FileExists(moved.c_str()) && !FS_FileExists((moved.substr(0, moved.rfind('.')) + ".scr").c_str())) return;
    before.emplace_back(&script, script);
    script = moved;
  });
  return before;
}

// What the scene brings along to its new place. Its end takes that back, unless it stays there.
class c_Belongings {
 public:
  c_Belongings(std::string from_folder, std::string to_folder, std::string backup_folder)
      : from(std::move(from_folder)), to(std::move(to_folder)), backup(std::move(backup_folder)) {}
  ~c_Belongings() {
    // The copy has to go first, since the old folder needs its name back.
    if (made || replaced) COM_RemoveDirectory(to.c_str());
    if (replaced) COM_Rename(replaced_files.c_str(), to.c_str());
  }

  // False: the designer has thought better of it, or they can't be copied.
  bool Bring() {
    if (IsSame(from, to) || !HasFiles(from)) return true;
    made = !HasFiles(to);
    if (!made) {
      const int answer = Ask(FMT_Text("%s has scripts, sounds or other files already.\nReplace them by those of this "
                                      "scene? The old ones go to %s.",
                                      to, backup),
                             MB_YESNOCANCEL);
      // No goes on with the files that are there and copies nothing; Cancel stops the whole move.
      if (answer != IDYES) return answer == IDNO;
      COM_RemoveDirectory(replaced_files.c_str());
      replaced = COM_CopyFolder(to.c_str(), replaced_files.c_str(), true);
      // The old files are deleted only once their copy is complete. If it failed, the partial copy
      // goes instead and they stay untouched.
      COM_RemoveDirectory(replaced ? to.c_str() : replaced_files.c_str());
    }
    if ((made || replaced) && COM_CopyFolder(from.c_str(), to.c_str(), true)) return true;
    Ask(FMT_Text("Cannot save scene: what belongs to it can't be copied from %s to %s.", from, to),
        MB_OK | MB_ICONERROR);
    return false;
  }

  // There are as many backups as of scenes, the newest without a number.
  void Stay() {
    if (replaced) {
      // Shifted from the oldest on, so that each name is free when the next folder takes it: 3 is
      // deleted, 2 becomes 3, the unnumbered one becomes 2.
      COM_RemoveDirectory((backup + "3").c_str());
      COM_Rename((backup + "2").c_str(), (backup + "3").c_str());
      COM_Rename(backup.c_str(), (backup + "2").c_str());
      COM_Rename(replaced_files.c_str(), backup.c_str());
    }
    // Disarms the destructor.
    made = replaced = false;
  }

 private:
  // Members are set up in the order of declaration, so `backup` must stand before
  // `replaced_files`, which is made from it.
  const std::string from, to, backup, replaced_files = backup + "_new";
  bool made = false, replaced = false;
};

}  // namespace

void ED_SCN_StayMoved() {
  for (const std::string& data : ED_scene.former_data) MoveScripts(data, GAM_GetLevelSubDir());
}

// Takes what belongs to the scene along, to where there are files already only if it `replaces` them. When it can't
// arrive, everything stays as it was.
static bool MoveTo(const std::string& folder, const std::string& name, bool replaces,
                   const std::function<bool()>& arrive) {
  // Copies, because GAM_UseSubLevel below changes what both of them come from.
  const std::string old_level = GAM_sub_level, old_data = old_level.empty() ? "" : GAM_GetLevelSubDir();
  const std::string data = folder + "data\\" + name;
  c_Belongings belongings(old_data, data, folder + "backup\\" + name + "\\data");
  const bool brings = !old_level.empty() && (replaces || !HasFiles(data));
  if (brings && !belongings.Bring()) return false;
  ED_scene.RecordSettings();
  GAM_UseSubLevel(name);
  // Needs the files in place already, as it looks for each script there, and comes before
  // `arrive`, so that a save writes the new paths.
  const auto scripts = MoveScripts(old_data, data);
  if (arrive()) {
    ED_scene.left_data.push_back(old_data);
    belongings.Stay();
    return true;
  }
  for (const auto& [script, before] : scripts) *script = before;
  GAM_UseSubLevel(old_level);
  return false;
}

bool ED_SCN_SaveAs(const std::string& path) {
  if (IsSame(path, GAM_SAV_GetCurrentLevel())) return ED_SCN_Save(path.c_str(), false);
  const size_t begin = path.rfind('\\') + 1;
  // Noted before the save, which may change it; it belongs to the folder being left.
  const u32 left_light = ED_scene.saved_light;
  const bool moved = MoveTo(path.substr(0, begin), path.substr(begin, path.rfind('.') - begin), true, [&] {
    if (!ED_SCN_Save(path.c_str(), false)) return false;
    GAM_Set_LoadedFilename(path.c_str());
    ED_scene.ForgetSettings();  // the move is no step that could be taken back
    return true;
  });
  if (!moved) return false;
  ED_scene.former_data = ED_scene.left_data;
  const std::string& left = ED_scene.left_data.back();
  if (!IsSame(left, GAM_GetLevelSubDir())) ED_LM_LeaveLight(left + "\\ldt", left_light);
  return true;
}

bool ED_SCN_MoveData(const std::string& sub_level) {
  // There is nothing to save here, so arriving can't fail.
  return MoveTo(GAM_level_dir + "\\", sub_level, false, [] { return true; });
}
