// The report on sounds that materials ask for and no table of sounds holds.
#include <set>
#include <string>

#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/ini.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/editor_tools/property_page.h"

// Hands back the names the search gathered; a mask that matches nothing simply gives the loops
// below nothing to do.
static std::vector<std::string> FindAll(const char* mask) {
  s_BF_FindFile find;
  BF_FindFirstFile(mask, 0, &find);
  return find.names;
}

// Joins the table files into one string for searching. The line break after each file keeps a
// number at its end from running into a number that starts the next one. A file that can't be read
// adds nothing.
static std::string ReadSoundTables() {
  std::string tables;
  for (const std::string& path : FindAll("snd2\\*.txt"))
    if (std::vector<u8> bytes; FS_ReadAll(path.c_str(), &bytes)) tables.append(bytes.begin(), bytes.end()) += '\n';
  return tables;
}

// Takes the first value of each key in an AnimEffects group; a key without values is passed over
// before its first value is read.
static std::vector<i32> SoundsOfMaterial(const std::string& path) {
  std::vector<i32> sounds;
  s_COM_IFB ini;
  COM_IFB_InitOptional(&ini, path.c_str());
  for (const s_COM_IFB_Group& group : ini.groups)
    for (const s_COM_IFB_Key& key : group.keys)
      if (COM_TXT_strings_same(group.name.c_str(), "AnimEffects") && !key.values.empty())
        sounds.push_back(ED_TextToInt(key.values[0]));
  return sounds;
}

void GAM_CheckMaterialSoundIDs() {
  const std::string tables = ReadSoundTables();
  std::string report;
  // Zero is in the set from the start, so it is not reported. A sound used by several materials
  // gets one line, under the first that names it.
  std::set<i32> seen = {0};
  for (const std::string& path : FindAll("ini\\materials\\*.ini"))
    for (i32 sound : SoundsOfMaterial(path))
      if (seen.insert(sound).second && tables.find(std::to_string(sound)) == tables.npos)
        report += FMT_Text("%d      ; matfile: '%s'\n", sound, path);
  if (!fwriteall_safe("mat_result.txt", report.data(), report.size()))
    return COM_message("Cannot open file mat_result.txt for writting.");
  COM_message("Done.\nResult stored into file 'mat_result.txt' in root directory of Kren.");
}
