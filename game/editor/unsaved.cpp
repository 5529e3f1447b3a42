#include "game/editor/unsaved.h"

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/core/level_folder.h"
#include "game/editor/selection/journal.h"
#include "game/editor/test_game.h"
#include "game/scene/scenes.h"

static constexpr const char* NEWS = "cfg\\unsaved.txt";

static std::string FreeName() {
  const std::string scene = GAM_SAV_GetCurrentLevel();
  const std::string name = scene.empty() ? "levels\\unsaved\\scene" : scene.substr(0, scene.rfind('.'));
  std::string file = name + "_unsaved.sco";
  for (int i = 2; FS_FileExists(file.c_str()); i++) file = FMT_Text("%s_unsaved%d.sco", name, i);
  return file;
}

void ED_UNSAVED_Keep() {
  if (!ED_SCN_ChangedFromSave()) return;
  ED_TESTGAME_RestoreScene();
  const std::string file = FreeName();
  if (!ED_SCN_SaveCopy(file.c_str())) return;
  COM_message("What was not saved is kept in %s", file);
  std::vector<u8> news;
  FS_ReadAll(NEWS, &news);
  news.insert(news.end(), file.begin(), file.end());
  news.push_back('\n');
  COM_CreateDirForFile(NEWS);
  fwriteall_safe(NEWS, news.data(), news.size());
}

std::string ED_UNSAVED_TakeNews() {
  std::vector<u8> news;
  if (FS_ReadAll(NEWS, &news)) FS_Delete(NEWS);
  return {news.begin(), news.end()};
}
