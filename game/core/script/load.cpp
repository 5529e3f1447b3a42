/*
 * Finds and loads scripts by name and gives each one the game's functions before its handle is
 * returned. GAM_SCR_UseRows has to come before the first load, because a script is bound to the
 * rows that are set at that moment; until then the table is empty.
 */
#include "game/core/script/load.h"

#include <span>
#include <string>

#include "engine/core/text_helpers.h"
#include "engine/script/script.h"
#include "game/core/level_folder.h"

constexpr size_t LONGEST_NAME = 500;

static std::span<const s_SCR_Row> api;

// Only a view of the rows is kept, not a copy, so they must stay in memory as long as scripts are
// loaded or bound.
void GAM_SCR_UseRows(const s_SCR_Row* rows, u32 count) { api = {rows, count}; }
void GAM_SCR_BindApi(u32 script) { SCR_EnableRows(script, api.data(), static_cast<u32>(api.size())); }

static std::string PathOf(const char* name) {
  std::string path = name;
  if (!path.ends_with(".scr")) path += ".scr";  // scripts of user maps are named with it
  return path;
}

u32 GAM_SCR_Load(const char* name, const char* description) {
  const std::string path = PathOf(name);
  // The limit counts the extension too: a name of 496 characters without ".scr" makes 500 and
  // passes, one of 497 gives 0.
  if (path.size() > LONGEST_NAME) return 0;
  const u32 script = SCR_LoadScript(path.c_str());
  if (!script) return 0;
  if (description) SCR_MakeException(SCR_EXC_LABEL, script, FMT_Text("%s - %s", name, description).c_str());
  GAM_SCR_BindApi(script);
  return script;
}

// 0 can mean that there is no such script or that it is there but did not load.
u32 GAM_SCR_LoadIfThere(const char* name, const char* description) {
  return SCR_ScriptExists(PathOf(name).c_str()) ? GAM_SCR_Load(name, description) : 0;
}

std::string GAM_SCR_FindOfLevel(std::string name) {
  // `name` is a copy because the cut happens in its buffer. The string keeps its old length, so
  // the lines below read it through c_str(): "guard.scr" is looked for as "scripts\guard" in the
  // level's folder and then in the common one.
  COM_TXT_CutFilenameExtension(name.data());
  const std::string own = FMT_Text("%s\\scripts\\%s", GAM_GetLevelSubDir(), name.c_str());
  const std::string common = FMT_Text("scripts\\%s", name.c_str());
  const auto exists = [](const std::string& path) { return SCR_ScriptExists(PathOf(path.c_str()).c_str()); };
  // The level's own script wins when both exist. Its path also comes back when neither does, so a
  // result is no proof that the script is there.
  return !exists(own) && exists(common) ? common : own;
}
