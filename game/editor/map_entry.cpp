/*
 * Keeps an ini file in MP_MAPS_FOLDER in step with a saved scene, so that the scene is listed as a
 * map for several players. Respawn points decide: with them the file is written, without them a
 * file made earlier is deleted. A known map keeps its name and file, and a new one gets a name
 * nobody uses. The text MP_MAP_OF_EDITOR at the start marks the editor's own files, and others are
 * neither overwritten nor deleted. After a success the map lists are rebuilt, which lets the next
 * saving find the entry.
 */
#include "game/editor/map_entry.h"

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/folders.h"
#include "engine/files/ini.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/scene/search.h"
#include "game/editor/menu_entry.h"
#include "game/net/rules/maps.h"
#include "game/scene/entity_list.h"
#include "game/scene/multiplayer_setup.h"

namespace {

std::string PathOf(const std::string& file) { return FMT_Text("%s\\%s", MP_MAPS_FOLDER, file); }

// False also for a file that can't be read, so such a file is treated as not the editor's and
// stays untouched.
bool Begins(const std::string& path, const std::string& text) {
  std::vector<u8> bytes;
  return FS_ReadAll(path.c_str(), &bytes) && std::string(bytes.begin(), bytes.end()).starts_with(text);
}

// An earlier version wrote a comma in the scene's name as it is, took that for the end, and wrote one more file at each
// saving.
void DeleteUnread(const std::string& scene) {
  if (COM_IFB_Escape(scene) == scene) return;
  std::vector<s_FS_Entry> entries;
  FS_List(MP_MAPS_FOLDER, &entries);
  // The text compared holds the scene's name unescaped. ED_MAPENTRY_Write escapes it, so its
  // present files never match and are kept.
  for (const s_FS_Entry& entry : entries)
    if (Begins(PathOf(entry.name), FMT_Text("%s[MpMap]\nsco = %s\n", MP_MAP_OF_EDITOR, scene)))
      FS_Delete(PathOf(entry.name).c_str());
}

// Looks through the replaced maps as well as the active ones, but skips those from archives. The
// result belongs to GM_MP_maps, and the caller copies what it needs before the lists are rebuilt.
// Null means the scene has no entry yet.
const s_GM_MP_Map* FindMap(const std::string& scene) {
  for (const auto* maps : {&GM_MP_maps.maps, &GM_MP_maps.replaced})
    for (const auto& map : *maps)
      if (map->archive.empty() && COM_TXT_strings_same(map->level.c_str(), scene.c_str())) return map.get();
  return nullptr;
}

// Everybody finds maps by their names, so no two have the same.
std::string FreeName(const std::string& scene) {
  const size_t begin = scene.rfind('\\') + 1;
  const std::string wanted = scene.substr(begin, scene.rfind('.') - begin);
  std::string name = wanted;
  // A name is taken if a listed map has it or if its ini file exists, listed or not. For
  // "scenes\harbour.sco" the tries are harbour, harbour2, harbour3.
  for (int i = 2; GM_MP_maps.FindByName(name.c_str()) || FS_FileExists(PathOf(name + ".ini").c_str()); i++)
    name = wanted + std::to_string(i);
  return name;
}

// The modes of the sample game that can be played there.
std::string Modes() {
  // "dm" is offered in any case, "rounds" needs points for both sides, and "flag" needs these and
  // a node named flag_place.
  const bool has_sides = ED_RESPAWN_HasPoints("west") && ED_RESPAWN_HasPoints("east");
  const struct {
    const char *name, *limits;
    int description;
    bool possible;
  } modes[] = {{"dm", "64, 0", 12101, true},
               {"flag", "8, 8", 12102, has_sides && BES_GetNodEntity(ED_ent_list.root_nod, "flag_place")},
               {"rounds", "8, 8", 12147, has_sides}};
  std::string text;
  for (const auto& mode : modes)
    if (mode.possible)
      text += FMT_Text("\n[%s]\nscript = ini\\mp\\modes\\%s\nlimitpl = %s\ndesc = %d\n", mode.name, mode.name,
                       mode.limits, mode.description);
  return text;
}

}  // namespace

void ED_MAPENTRY_Write(const std::string& scene) {
  DeleteUnread(scene);
  const s_GM_MP_Map* const known = FindMap(scene);
  // A known map goes on only if its file is the editor's. An unknown scene without respawn points
  // has nothing to write and nothing to delete.
  if (known ? !Begins(PathOf(known->ini_name), MP_MAP_OF_EDITOR) : !ED_RESPAWN_HasPoints(nullptr)) return;
  const std::string name = known ? known->name : FreeName(scene),
                    path = PathOf(known ? known->ini_name : name + ".ini");
  const std::string text =
      FMT_Text("%s[MpMap]\nsco = %s\nname = %s\ndesc = %s\n%s", MP_MAP_OF_EDITOR, COM_IFB_Escape(scene),
               COM_IFB_Escape(name), COM_IFB_Escape(ED_menu_name.empty() ? name : ED_menu_name), Modes());
  // The deletion is reached only for a known map of the editor whose respawn points are gone.
  const bool done = ED_RESPAWN_HasPoints(nullptr)
                        ? COM_CreateDirForFile(path.c_str()) && fwriteall_safe(path.c_str(), text.data(), text.size())
                        : FS_Delete(path.c_str());
  if (!done)
    return COM_message("The maps for several players could not be told of %s: %s can't be written", scene, path);
  GAM_BuildMpLists();
}
