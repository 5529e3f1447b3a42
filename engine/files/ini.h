// The ini reader: "[group]", "key = value, value", "\," for a comma inside a value, "\ text \" for one with blanks at
// its ends, comment lines begin with ; or //.
// Groups and keys are found without regard to case; the first of equal names holds, and whoever asks for it by that
// name has the log tell of the second.
#pragma once
#include <string>
#include <unordered_map>
#include <vector>

#include "base/types.h"

struct s_COM_IFB_Place {
  size_t first = 0;  // in the list
  int again = 0;     // line of the second of that name, 0 = none
};
// Places in a list by lower-case name. Readers walk a file and look each name up again; a user map's file can be long.
using t_COM_IFB_Places = std::unordered_map<std::string, s_COM_IFB_Place>;

struct s_COM_IFB_Key {
  std::string name;
  std::vector<std::string> values;
  int line = 0;
};
struct s_COM_IFB_Group {
  std::string name;
  std::vector<s_COM_IFB_Key> keys;
  int line = 0;
  t_COM_IFB_Places places{};
};
struct s_COM_IFB {  // a parsed ini file
  std::vector<s_COM_IFB_Group> groups;
  t_COM_IFB_Places places;
  std::string path;
  std::string error;  // empty: read, or the file is missing
  int error_line = 0;
  int error_column = 0;
};

bool COM_IFB_Init(s_COM_IFB* ifb, const char* path);                   // true = read
bool COM_IFB_InitText(s_COM_IFB* ifb, const char* text, size_t size);  // the same from memory
bool COM_IFB_InitOptional(s_COM_IFB* ifb, const char* path);           // may be missing; a syntax error is logged
// True = a syntax error with its place; false = the file is missing.
bool COM_IFB_GetError(const s_COM_IFB* ifb, int* line, int* column, char* text, u32 size);
// Shows why COM_IFB_Init failed, in the words that all callers use.
void COM_IFB_ShowError(const s_COM_IFB* ifb, const char* path);
int COM_IFB_GetNumGroups(const s_COM_IFB* ifb);
// `size` counts the terminating zero; longer texts are cut. False past the end.
bool COM_IFB_GetNthGroup(const s_COM_IFB* ifb, int n, char* name, u32 size);
bool COM_IFB_GroupExists(const s_COM_IFB* ifb, const char* group);
bool COM_IFB_GetGroupNthKey(const s_COM_IFB* ifb, const char* group, int n, char* key, u32 size);
int COM_IFB_GetGroupKeyNumParams(const s_COM_IFB* ifb, const char* group, const char* key);  // 0 = no such key
bool COM_IFB_GetGroupKeyNthParam(const s_COM_IFB* ifb, const char* group, const char* key, int n, char* text, u32 size);
void COM_IFB_Release(s_COM_IFB* ifb);
std::string COM_IFB_Escape(const std::string& text);  // as a value that is read as the same text

// Logs once what is wrong, with the file and the key's line; the group's line when the key is null or not there.
void COM_IFB_Complain(const s_COM_IFB* ifb, const char* group, const char* key, const std::string& why);
// True = the file that a key names is there, else that is complained of.
bool COM_IFB_WantFile(const s_COM_IFB* ifb, const char* group, const char* key, const std::string& file);
// For readers that walk the groups and look none of them up.
void COM_IFB_TellRepeated(const s_COM_IFB* ifb);
// Reads an i32, u32 or float. True = it is a number, which a comment may follow. A missing value leaves `out` alone;
// any other is complained of and gives the number with which it begins, else 0.
template <class T>
bool COM_IFB_GetNumber(const s_COM_IFB* ifb, const s_COM_IFB_Key& key, int n, T* out);
template <class T>
bool COM_IFB_GetNumber(const s_COM_IFB* ifb, const char* group, const char* key, int n, T* out);

// Every line "RECORD = v, v, ..." of a file as packed records: i = i32, f = float, s = char[64]. True = at least one.
bool INI_read_file(const char* path, const char* record, const char* format, void** out, u32* count);
void INI_release(void* records);
