// Named, typed settings: video, general, server and game mode. Each is defined by a group of an ini file, has console
// commands of its own name, and keeps its values in the player's profile.
#pragma once

#include <cstdio>
#include <initializer_list>
#include <string>
#include <vector>

#include "engine/console/console.h"

struct s_COM_IFB;
struct s_GNT_BitStream;
struct s_MSG_Settings;
template <class T>
struct s_OPT_NameOf;

enum e_OPT_ParamKind : u32 {
  OPT_NONE = 0,
  OPT_INT = 1,
  OPT_FLOAT = 2,
  OPT_TEXT = 3,
  OPT_COMBO = 4,      // index of the chosen entry
  OPT_CHECKBOX = 5,   // 0 or 1
  OPT_CHECK_INT = 6,  // a range and one value outside it that means "off"
  OPT_SLIDER_INT = 7,
  OPT_SLIDER_FLOAT = 8,
};

using t_OPT_Value = t_CNS_arg;  // number, or the text of a text setting, which the setting owns

struct s_OPT_Param {
  e_OPT_ParamKind kind = OPT_NONE;
  std::string help;
  t_OPT_Value value{};  // of a text: see GetValue
  std::string text;
  t_OPT_Value kept{};  // what its file says, as far as this program knows
  std::string kept_text;
  t_OPT_Value disabled{}, minimum{}, maximum{}, initial{};
  std::string initial_text;
  std::vector<std::u16string> choices;

  bool Define(const s_COM_IFB* ini, const char* group, const char* key);  // false: not a parameter
  t_OPT_Value GetValue() const;
  void SetValue(t_OPT_Value v);       // brought into its limits
  void SetFromText(const char* v);    // as files have it, in UTF-8
  bool IsSetTo(t_OPT_Value v) const;  // false: its limits have changed what was wanted
  bool IsSetTo(const std::string& v) const;
  bool IsKept() const { return kind == OPT_TEXT ? text == kept_text : value.u == kept.u; }
  void SetKept();
  std::string GetRange() const;           // "0, or 1 to 30"; empty when it takes everything
  std::string Format(bool escape) const;  // escape: a backslash before each comma, as values files need
  std::string FormatForFile() const;      // a choice also with its name, by which it is found among new ones
  void Write(s_GNT_BitStream* out, bool with_secrets) const;
  void Read(s_GNT_BitStream* in);
  void Release() { *this = {}; }

  bool IsFloat() const { return kind == OPT_FLOAT || kind == OPT_SLIDER_FLOAT; }

 private:
  bool FindNamedChoice(std::string_view text, t_OPT_Value* out) const;
  void Clamp();
};

enum e_OPT_Flag : u32 {
  OPT_ADMIN = 1,   // on a server only administrators change it
  OPT_STATIC = 2,  // no command changes it
  OPT_SECRET = 4,  // others than administrators never see its value
  OPT_START = 8,   // a server takes it at its start and keeps it
};

struct s_OPT_Table;

struct s_OPT_Setting {
  u32 flags = 0;
  bool has_commands = false;
  std::string name;
  std::vector<std::string> former_names;  // under which older files keep its values
  std::string set_help, get_help;
  u32 menu_name_text = 0;  // text number, 0 = `menu_name`
  std::u16string menu_name;
  u32 menu_hint_text = 0;
  std::u16string menu_hint;
  std::vector<s_OPT_Param> params;
  u32 set_command = 0, get_command = 0;
  bool changed = false;

  bool Define(const s_COM_IFB* ini, const char* group);  // false: the group defines no setting
  void RegisterCommands(s_OPT_Table* table, bool remove);

  const char16_t* GetMenuName() const;
  const char16_t* GetMenuHint() const;
  void GetValues(t_OPT_Value* out) const;
  void SetValues(const t_OPT_Value* values);
  void SetValuesFrom(const t_OPT_Value* values) { SetValues(values); }
  bool IsCalled(const char* key) const;                                          // now or formerly
  const std::string* FindNameIn(const s_COM_IFB* ini, const char* group) const;  // null: the group has no values of it
  bool ReadValues(const s_COM_IFB* ini, const char* group);
  bool IsKept() const;
  void LimitChoices(u32 param, u32 count);

  void WriteLine(FILE* file) const;
  // False and no text for a secret value that this machine does not know.
  bool FormatLine(std::string* out, bool escape) const;
  bool FormatMenuText(std::u16string* out) const;
  void PrintToConsole() const;
  // Tells whoever wanted these values which one was not taken; empty when all were.
  template <class T>
  std::string ExplainChange(const T* wanted) const {
    for (size_t i = 0; i < params.size(); i++)
      if (!params[i].IsSetTo(wanted[i])) return ExplainRange(params[i]);
    return "";
  }
  void WriteStream(s_GNT_BitStream* out, bool with_secrets) const;
  void ReadStream(s_GNT_BitStream* in);
  bool IsMasked() const;

 private:
  void ReadMenuTexts(const s_COM_IFB* ini, const char* group);
  std::string SetCommandHelp() const;
  std::string ExplainRange(const s_OPT_Param& param) const;
};

struct s_OPT_Table {
  std::vector<s_OPT_Setting> settings;
  u32 last_command = 0;  // ids are never used again
  bool changed = false;

  void Clear() { *this = {}; }
  void Release();  // with the console commands
  // False: the file can't be read, or a server's setting in it.
  bool LoadDefinitions(const char* path);
  bool AddFromGroup(const s_COM_IFB* ini, const char* group);
  void RegisterCommands();
  bool OnCommand(const s_CNS_exec* command);  // false: not one of this table

  u32 GetCount() const { return static_cast<u32>(settings.size()); }
  s_OPT_Setting* Find(const char* name);
  const s_OPT_Setting* Find(const char* name) const;
  s_OPT_Setting* GetAt(u32 index) { return &settings[index]; }
  const s_OPT_Setting* GetAt(u32 index) const { return &settings[index]; }
  u32 IndexOf(const char* name) const;                       // 0 also when it is missing
  bool GetValues(const char* name, t_OPT_Value* out) const;  // false: no such setting, `out` untouched
  template <class T>
  T GetFirstValue(const s_OPT_NameOf<T>& setting) const;  // what its row says when this table lacks it

  void CopyFrom(const s_OPT_Table& other);  // values of the settings that both have
  void ClearChanged();
  void WriteAll(FILE* file, const char* group) const;
  bool HasUnsaved() const;
  void SetKept();  // as it is
  // Writes what has changed since it was loaded or saved. All else stays as the file has it: another program may have
  // changed it there.
  bool SaveValues(const char* path, const char* group);
  bool LoadValues(const char* path, const char* group);  // false: the file is broken, and the user was told
  void ReadValues(const s_COM_IFB* ini, const char* group);
  // What the file has and no definition knows, but for keys that mean something else.
  s_OPT_Table GetStrangers(const s_COM_IFB* ini, const char* group,
                           std::initializer_list<const char*> other_keys = {}) const;
  void PrintAll() const;
  void WriteStream(s_GNT_BitStream* out, bool with_secrets) const;
  bool ReadStream(s_GNT_BitStream* in);  // false: of a table with other settings
};

// What a server tells its clients: table 0 server settings, table 1 those of the game mode.
struct s_OPT_TableSet {
  s_OPT_Table tables[2];

  s_OPT_Table* Get(u32 index) { return &tables[index & 1]; }
  bool GetValues(u32 table, const char* name, t_OPT_Value* out) const;
  bool SetValues(u32 table, const char* name, const t_OPT_Value* values);   // and tells the clients
  void SendChange(const s_OPT_Table* table, const char* name, u32 client);  // client 0: everybody
  void SendAllToClient(u32 table, u32 client);
  void SendSecretsToClient(u32 client);
  void OnMessage(const s_MSG_Settings& m);
};

extern s_OPT_Table g_OPT_VideoSettings;    // opt.gfx.*
extern s_OPT_Table g_OPT_GeneralSettings;  // opt.gen.*
extern s_OPT_TableSet g_OPT_MpSettings;    // srv.* and the running game mode's

bool GAM_OPT_CommandCallback(const s_CNS_exec* command, uptr table);
