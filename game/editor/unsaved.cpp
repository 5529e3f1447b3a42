/*
 * Keeps a copy of the changed scene on disk and a list of such copies for the next start.
 * ED_UNSAVED_Tick writes the copy through ED_UNSAVED_Write, and drops it once nothing is unsaved.
 * `own` names the copy and holds it, while `written` and `written_at` tell whether it is still
 * fresh. ED_UNSAVED_SetAside and ED_UNSAVED_GoOn carry it past another level, and ED_UNSAVED_Open
 * turns a listed copy back into the scene it came from.
 */
#include "game/editor/unsaved.h"

#include <unistd.h>

#include <climits>
#include <sstream>
#include <utility>

#include "base/clock.h"
#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/core/level_folder.h"
#include "game/editor/selection/journal.h"
#include "game/editor/test_game.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/scene/scenes.h"

namespace {

constexpr const char *NEWS = "cfg\\unsaved.txt", *MARK = "_unsaved", *NAMELESS = "levels\\unsaved\\scene";

struct s_State {
  u32 changes = 0;
  u64 light = 0;
  bool operator==(const s_State&) const = default;
};

s_ED_UnsavedFile own;  // of the open scene
s_State written;
u64 written_at = 0;  // or when the scene was saved, which is as good
// Stops ED_UNSAVED_Tick from trying again in each frame; ED_UNSAVED_Drop or a successful
// ED_UNSAVED_Write clears it.
bool has_failed = false;

s_State Now() { return {ED_scene.changes, ED_SCN_GetCleanStateHash()}; }

// Reading finds none of these while the packed form of their level is played.
bool IsTaken(const std::string& file) {
  char host[PATH_MAX];
  return FS_Resolve(file.c_str(), FS_WRITE, host, sizeof host) && access(host, F_OK) == 0;
}

std::string FreeName() {
  const std::string scene = GAM_SAV_GetCurrentLevel();
  const std::string name = scene.empty() ? NAMELESS : scene.substr(0, scene.rfind('.'));
  // levels\a.sco gives levels\a_unsaved.sco, then levels\a_unsaved2.sco. ED_UNSAVED_Open cuts the
  // name at the mark again.
  std::string file = FMT_Text("%s%s.sco", name, MARK);
  for (int i = 2; IsTaken(file); i++) file = FMT_Text("%s%s%d.sco", name, MARK, i);
  return file;
}

// The next start offers what is listed there. Other editors list theirs.
template <class F>
void ChangeNews(const F& change) {
  COM_CreateDirForFile(NEWS);
  FILE* const file = fopen_update(NEWS);
  std::vector<u8> bytes;
  FS_ReadAll(NEWS, &bytes);
  const std::string before(bytes.begin(), bytes.end()), news = change(before);
  if (news != before && !news.empty() && fwrite_safe(news.data(), static_cast<u32>(news.size()), file)) {
    fclose_safe(file);
    return;
  }
  if (news.empty()) FS_Delete(NEWS);
  fcancel_safe(file);
}

void List(const std::string& file, bool on) {
  ChangeNews([&](std::string news) {
    const std::string line = file + "\n";
    const size_t at = news.find(line);
    // Taken out before it is added, so a file is never listed twice by this; one that is already
    // last leaves the text unchanged.
    if (at != std::string::npos) news.erase(at, line.size());
    return on ? news + line : news;
  });
}

}  // namespace

bool s_ED_UnsavedFile::IsThere() const { return held.IsThere(name.c_str()); }

std::string ED_UNSAVED_Write() {
  if (!ED_SCN_ChangedFromSave()) return "";
  written_at = clk::Now();
  const bool is_there = own.IsThere();
  if (is_there && Now() == written) return own.name;
  const std::string file = is_there ? own.name : FreeName();
  // An area that is being drawn lies there closed where it is, and is drawn on here.
  const std::vector<c_Vector3> begun_area = ED_AIARRAY_EndDrawing();
  has_failed = !ED_SCN_SaveCopy(file.c_str());
  if (!begun_area.empty()) ED_scene.TakeBack();
  ED_AIARRAY_GoOn(begun_area);
  // Taken once the area is open again, so that it matches the scene as the next call finds it.
  written = Now();
  if (has_failed) return "";
  own = {file, c_FS_HeldFile(file.c_str())};
  List(file, true);
  return file;
}

void ED_UNSAVED_Tick() {
  constexpr u64 PERIOD = clk::SECOND * 60;
  // Without changes this moves `written_at` on in each frame, so the first copy comes a minute
  // after the first change.
  if (!ED_SCN_ChangedFromSave()) return ED_UNSAVED_Drop();
  if (has_failed || clk::Now() - written_at < PERIOD) return;
  // While this holds it back, the time stays overdue, and the next free frame writes.
  if (!ED_scene_state.low_detail && !ED_MOUSE_IsHeldInView()) ED_UNSAVED_Write();
}

static void Delete(const s_ED_UnsavedFile& file) {
  if (!file.IsThere()) return;
  FS_Delete(file.name.c_str());
  List(file.name, false);
}

void ED_UNSAVED_Drop() {
  has_failed = false;
  written_at = clk::Now();
  Delete(std::exchange(own, {}));
}

void ED_UNSAVED_DropSaved() {
  ED_UNSAVED_Drop();
  const std::string copy = std::exchange(ED_scene_state.copy, "");
  // Looks for the mark in the file name only, not in its folders; without a backslash, npos + 1 is
  // 0 and the whole name is searched.
  if (copy.find(MARK, copy.rfind('\\') + 1) != std::string::npos) Delete({copy, c_FS_HeldFile(copy.c_str())});
}

// A game from the editor has not begun before the scene lay there.
void ED_UNSAVED_Keep() {
  if (!ED_TESTGAME_PlaysScene() && !ED_TESTGAME_IsAside()) ED_UNSAVED_Write();
  ED_scene.saved_light = ED_scene.light_state;  // it stays with its light
  // With `own` empty, a later ED_UNSAVED_Drop can't delete the file or its line.
  const s_ED_UnsavedFile file = std::exchange(own, {});
  if (file.IsThere()) COM_message("What was not saved is kept in %s", file.name);
}

s_ED_UnsavedFile ED_UNSAVED_SetAside() { return std::exchange(own, {}); }

void ED_UNSAVED_GoOn(s_ED_UnsavedFile file) {
  own = std::move(file);
  // The scene must already be the one in the file: until it changes, ED_UNSAVED_Write just returns
  // the name.
  written = Now();
  written_at = clk::Now();
}

// What an editor holds is its own.
static std::string Listed(const std::string& news, bool held) {
  std::string files;
  std::istringstream lines(news);
  for (std::string file; std::getline(lines, file);)
    if (FS_FileExists(file.c_str()) && c_FS_HeldFile(file.c_str()).IsThere(file.c_str()) != held) files += file + "\n";
  return files;
}

std::string ED_UNSAVED_GetNews() {
  std::vector<u8> bytes;
  FS_ReadAll(NEWS, &bytes);
  return Listed({bytes.begin(), bytes.end()}, false);
}

void ED_UNSAVED_ForgetNews() {
  ChangeNews([](const std::string& news) { return Listed(news, true); });
}

bool ED_UNSAVED_Open(const std::string& file) {
  const std::string name = file.substr(0, file.rfind(MARK));
  if (!ED_SCN_OpenAs(file.c_str(), name == NAMELESS ? "" : (name + ".sco").c_str())) return false;
  // Otherwise the next tick could find nothing unsaved and delete the file just opened.
  ED_scene.MarkChanged();
  ED_UNSAVED_GoOn({file, c_FS_HeldFile(file.c_str())});
  List(file, true);
  return true;
}
