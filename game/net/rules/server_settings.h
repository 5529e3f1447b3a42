// A set of server settings: values of srv.*, the maps in their order, and mutators, which add rules.
#pragma once

#include <string>
#include <vector>

#include "game/core/settings/settings.h"

struct s_GM_MP_Map;
struct s_MSG_SrvSystem;

constexpr const char* MP_SETTINGS_FILE = "ini\\mp\\settings\\mp_server.ini";
constexpr const char* MP_MUTATORS = "ini\\mp\\mutators\\*.ini";

struct s_GM_MP_MutatorDef {
  std::string name;  // of its file, without folder and extension
  std::string path;
  u32 menu_name = 0, menu_hint = 0;  // text numbers
  u32 multiple = 0;                  // may be active more than once
  s_OPT_Table settings;

  bool Read(const char* file);
};

class s_GM_MP_MutatorCatalogue {
 public:
  u32 GetCount() {
    Load();
    return static_cast<u32>(definitions.size());
  }
  s_GM_MP_MutatorDef* Get(u32 index);  // null behind the last one
  s_GM_MP_MutatorDef* Find(const char* name);
  void Load();  // on first use
  void Release();

 private:
  bool loaded = false;
  std::vector<s_GM_MP_MutatorDef> definitions;
};

struct s_GM_MP_Mutator {
  s_GM_MP_MutatorDef* definition = nullptr;
  s_OPT_Table settings;
  s_OPT_Table strangers{};  // as below
};

struct s_GM_MP_RotationEntry {
  std::string group_name;  // in the settings file; empty for one that a map change made
  std::string map_ini, map_name, mode_name;
  u32 user_map_id = 0;
  s_OPT_Table settings;   // of the mode
  s_OPT_Table strangers;  // lines of the file that the mode's definitions lack: a slip there costs the host nothing
  bool hangs = false;     // its script never came to an end: not played again
  // One at most, whose place a wish has taken: it goes on if the wish hangs.
  std::vector<s_GM_MP_RotationEntry> replaced;

  std::string GetFile() const;  // ford.ini, or a user map's number
  // As its host has set it up, whatever wishes have taken its place since.
  const s_GM_MP_RotationEntry& GetOwn() const { return replaced.empty() ? *this : replaced[0].GetOwn(); }
  void TakePlaceOf(s_GM_MP_RotationEntry other);  // a wish does
  bool GiveBackPlace();                           // false: it has taken none
};

class c_GM_MP_ServerSettings {
 public:
  c_GM_MP_ServerSettings() = default;
  ~c_GM_MP_ServerSettings() { Clear(); }
  c_GM_MP_ServerSettings(const c_GM_MP_ServerSettings&) = delete;
  c_GM_MP_ServerSettings& operator=(const c_GM_MP_ServerSettings&) = delete;

  void Init() { Clear(); }
  void Clear();
  bool IsEmpty() const { return !settings.GetCount(); }
  // False: their definitions have a slip. The set stays empty, and no server starts without its settings.
  bool LoadDefaults(const s_OPT_Table* values);
  // Leaves out what is gone and says so. False: no map is left to play. One that can't be read leaves the set empty.
  bool Load(const char* path);
  bool Save(const char* path) const;

  s_OPT_Table* GetRotationSettings(u32 index) { return &rotation[index].settings; }
  // As the map is today: another of its modes where it has lost the entry's. False: there is no such map any more.
  bool GetRotationMap(u32 index, s_GM_MP_Map** map, u32* mode) const;
  bool AddRotationEntry(const char* group, const char* map_ini, const char* mode, const s_OPT_Table* values);
  bool SetRotationEntry(u32 index, const char* map, const char* mode);
  bool SetSingleMap(s_GM_MP_Map* map, u32 mode);

  s_GM_MP_Mutator* FindMutator(const char* name);
  void AddMutator(s_GM_MP_MutatorDef* definition, const s_OPT_Table* values);
  bool HasLostPassword() const;  // one that was written in letters that aren't kept: others guess it
  void PrintMutators() const;
  void SendMutators(u32 client) const;
  bool ReadMutators(const s_MSG_SrvSystem& m);  // false: this machine lacks one

  static bool EncodeForQuery(const s_OPT_Table* settings, char* text, u32* length);  // false: no room
  static void DecodeFromQuery(const char* text, s_OPT_Table* settings);

  s_OPT_Table settings;
  s_OPT_Table strangers;           // lines of the file that no definition knows
  bool lacks_definitions = false;  // of settings that its file has: the set stays empty, but the file is good
  std::vector<s_GM_MP_RotationEntry> rotation;
  std::vector<s_GM_MP_Mutator> mutators;
  std::vector<std::string> lost;  // maps, modes and mutators that the file names and this machine lacks

 private:
  void ReadRotation(const s_COM_IFB* ini, const char* group);
  void ReadMutator(const s_COM_IFB* ini, const char* group);
  static bool MakeEntry(s_GM_MP_Map* map, const char* mode, s_GM_MP_RotationEntry* out);
};

struct s_GM_MP_NextMap {
  c_GM_MP_ServerSettings* settings = nullptr;
  void Release() {
    delete settings;
    settings = nullptr;
  }
};

void GM_MP_LimitClasses();  // once they are loaded
