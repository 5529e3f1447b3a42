// Every multiplayer map that this machine can run, with its game modes: maps of the game and maps that users add.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/format.h"
#include "base/types.h"
#include "game/core/spans.h"

constexpr const char* MP_MAPS_FOLDER = "ini\\mp\\maps";
constexpr const char* MP_MAP_OF_EDITOR =  // the first line of what it writes there
    "; The editor writes this file whenever it saves the scene, as long as this line is here.\n";
constexpr const char* MP_DOWNLOADS_FOLDER = "maps\\downloaded\\";  // from servers; one's own maps lie above it
constexpr const char* MP_MAPS_LOG = "maps\\initlog.txt";           // what is wrong with user maps
constexpr const char* MP_TEMP_FOLDER = "maps\\temp\\";

// What a map, its mode or one of their files is called in a text that people write: 8-bit, or as it is written where
// that would lose letters. So no two names become one.
std::string GM_MP_GetName(const std::string& written);
std::string GM_MP_GetTypedName(const std::string& name, const std::string& file);  // of a map, for console lines

struct s_GM_MP_MapMode {
  std::string name;    // lower case, as its author wrote it
  std::string script;  // without extension
  u32 description_id = 0;
  std::u16string description;
  std::string picture;
  u32 limit[2] = {};          // players of side 0 and side 1
  std::string settings_file;  // see GetSettingsFile
  bool is_prepared = false;

  const char16_t* GetDescription() const;
};

struct s_GM_MP_Map {
  std::string ini_name;
  std::string name;   // lower case; see GM_MP_GetName
  std::string level;  // scene file
  u32 description_id = 0;
  std::u16string description;
  std::string picture;
  u32 user_map_id = 0;  // 0: a map of the game
  std::vector<s_GM_MP_MapMode> modes;
  std::string archive;  // of a user map
  std::string extracted_ini, extracted_picture;
  std::u16string author;

  bool Read(const char* path);
  const char16_t* GetDescription() const;
  s_GM_MP_MapMode* GetMode(u32 index) { return index < modes.size() ? &modes[index] : nullptr; }
  s_GM_MP_MapMode* FindMode(const char* mode);
  u32 GetModeIndex(const char* mode);             // 0 also when it is missing
  s_GM_MP_MapMode* FindRecordedMode(u32 number);  // as recordings without its name have it; null: there is none
  s_GM_MP_MapMode* AddMode(s_GM_MP_MapMode mode);
  std::string GetFile() const { return user_map_id ? FMT_Text("%d", user_map_id) : ini_name; }  // as settings name it
  void SetUserMap(const char* path);
  const char* GetIniPath();  // null: a user map that cannot be extracted
  const char* GetPicture();
  // Of a mode that is going to be played, in a user map: defines what settings its script has. Empty: ask the script.
  const std::string& GetSettingsFile(s_GM_MP_MapMode* mode) const;
  // Tells a scene that was made or changed on this machine from all others. 0: it came with the game or its archive.
  u32 GetSceneNumber() const;
  u32 GetLevelNumber() const;  // tells any scene that this machine reads now from others; 0: there is none
  // From now on the level is read as the one with that number has it. False: this machine lacks that scene.
  bool ReadSceneOf(u32 number) const;

 private:
  std::string Extract(const std::string& file, const std::string& as, u64 most) const;  // its path, or empty
};

class c_GM_MP_MapList {
 public:
  void Build(const char* ini_pattern, const char* archive_pattern);
  void AddUserMaps(const char* pattern);
  void AddUserMap(const char* archive);  // maps\initlog.txt says what is wrong with it
  void Release() { *this = {}; }
  s_GM_MP_Map* Add(s_GM_MP_Map map);
  u32 GetCount() const { return static_cast<u32>(maps.size()); }
  s_GM_MP_Map* Get(u32 index) { return index < maps.size() ? maps[index].get() : nullptr; }
  s_GM_MP_Map* FindByName(const char* name);
  s_GM_MP_Map* FindByUserMapId(u32 id);
  s_GM_MP_Map* FindByIniName(const char* ini_name);
  // By what somebody has written down: a user map's number, a file (ford.ini) or a name; `name`: the map's, if that is
  // known too. Where the first is gone it is the map that bears the name today, packed or not; a map that came from a
  // server takes no other's place.
  s_GM_MP_Map* FindByFile(const char* text, const std::string& name = "");
  // The map that a server plays from a file of its own, with the scene of that number (0: the game's). Where one's own
  // has been packed, it is the unpacked one again if that has this scene.
  s_GM_MP_Map* FindPlayed(const char* file, u32 scene);
  bool FindMapAndMode(const char* map, const char* mode, i32* map_index, i32* mode_index);
  // What players call them: the descriptions, or the names where this machine knows none.
  std::u16string GetMapTitle(const std::string& name);
  std::u16string GetModeTitle(const std::string& name) const;

  std::vector<std::unique_ptr<s_GM_MP_Map>> maps;
  std::vector<std::unique_ptr<s_GM_MP_Map>> replaced;  // levels of this machine that lie packed among its maps, too
  bool follows_server = false;                         // one's own maps have given way to what a server plays

 private:
  void ReplaceUnpacked(const std::string& name);
  s_GM_MP_Map* FindOwn(std::string name);

  std::vector<std::pair<std::string, std::string>> written_again;  // files that are left out, with the map's name
};
extern c_GM_MP_MapList GM_MP_maps;

// What a server tells of its map, in one line with ? between the parts.
struct s_GM_MP_PlayedMap {
  std::string file;  // as settings name it: ford.ini, or a user map's number
  u32 scene = 0;     // see GetSceneNumber
  std::string mode{}, name{};

  std::string Write() const;
  static s_GM_MP_PlayedMap Read(const std::string& line);
  u32 GetUserMapId() const;  // 0: it is none
};

// The map that a server or client plays, looked up by name: the list may be rebuilt meanwhile.
class c_GM_MP_RunningMap {
 public:
  void Set(const s_GM_MP_Map* map, u32 mode, u32 scene = 0);  // null: none
  s_GM_MP_Map* GetMap() const;
  u32 GetModeIndex() const;
  s_GM_MP_MapMode* GetMode() const;
  u32 GetSceneNumber() const { return scene_number; }  // the server's

 private:
  std::string map_name, mode_name;
  u32 scene_number = 0;
};
extern GM_OfGame<c_GM_MP_RunningMap, GM_NotSaved<"of many players">> GM_MP_running;

// Builds the lists anew: maps may have been added. `first`: a user map that goes before others with its number or name.
void GAM_BuildMpLists(const std::string& first = "");
void GAM_ReleaseMpLists();
