#include "game/editor/unsaved.h"

#include <algorithm>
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

std::string own_file;  // of the open scene; empty: none yet
s_State written;
u64 written_at = 0;  // or when the scene was saved, which is as good
bool has_failed = false;

s_State Now() { return {ED_scene.changes, ED_SCN_GetCleanStateHash()}; }

std::string FreeName() {
  const std::string scene = GAM_SAV_GetCurrentLevel();
  const std::string name = scene.empty() ? NAMELESS : scene.substr(0, scene.rfind('.'));
  std::string file = FMT_Text("%s%s.sco", name, MARK);
  for (int i = 2; FS_FileExists(file.c_str()); i++) file = FMT_Text("%s%s%d.sco", name, MARK, i);
  return file;
}

std::string ReadNews() {
  std::vector<u8> news;
  FS_ReadAll(NEWS, &news);
  return {news.begin(), news.end()};
}

// The next start offers what is listed there.
void List(const std::string& file, bool on) {
  std::string news = ReadNews();
  const std::string line = file + "\n";
  const size_t at = news.find(line);
  if ((at != std::string::npos) == on) return;
  if (on)
    news += line;
  else
    news.erase(at, line.size());
  if (news.empty()) {
    FS_Delete(NEWS);
    return;
  }
  COM_CreateDirForFile(NEWS);
  fwriteall_safe(NEWS, news.data(), news.size());
}

}  // namespace

std::string ED_UNSAVED_Write() {
  if (!ED_SCN_ChangedFromSave() || (!own_file.empty() && Now() == written)) return own_file;
  const std::string file = own_file.empty() ? FreeName() : own_file;
  written = Now();
  written_at = clk::Now();
  has_failed = !ED_SCN_SaveCopy(file.c_str());
  if (has_failed) return "";
  List(file, true);
  return own_file = file;
}

void ED_UNSAVED_Tick() {
  constexpr u64 PERIOD = clk::SECOND * 60;
  if (!ED_SCN_ChangedFromSave()) written_at = clk::Now();
  const bool is_due = clk::Now() - written_at >= PERIOD && !has_failed && Now() != written;
  if (is_due && !ED_scene_state.low_detail && !ED_MOUSE_IsHeldInView() && !ED_AIARRAY_IsDrawing()) ED_UNSAVED_Write();
}

void ED_UNSAVED_Drop() {
  has_failed = false;
  written_at = clk::Now();
  if (own_file.empty()) return;
  FS_Delete(own_file.c_str());
  List(std::exchange(own_file, ""), false);
}

// A game from the editor has not begun before the scene lay there.
void ED_UNSAVED_Keep() {
  if (!ED_TESTGAME_PlaysScene() && !ED_TESTGAME_IsAside()) ED_UNSAVED_Write();
  if (!own_file.empty()) COM_message("What was not saved is kept in %s", std::exchange(own_file, ""));
}

void ED_UNSAVED_GoOn(const std::string& file) {
  own_file = file;
  written = Now();
  written_at = clk::Now();
  if (!file.empty()) List(file, true);
}

std::string ED_UNSAVED_TakeNews() {
  const std::string news = ReadNews();
  if (!news.empty()) FS_Delete(NEWS);
  return news;
}

bool ED_UNSAVED_Open(const std::string& file) {
  const std::string name = file.substr(0, file.rfind(MARK));
  if (!ED_SCN_OpenAs(file.c_str(), name == NAMELESS ? "" : (name + ".sco").c_str())) return false;
  ED_scene.MarkChanged();
  ED_UNSAVED_GoOn(file);
  return true;
}
