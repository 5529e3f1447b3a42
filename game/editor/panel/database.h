// Trees of the game's files: what the model database and the other file browsers show.
#pragma once

#include <string>
#include <vector>

#include "engine/desktop/windows.h"

struct s_IMGLIST;

// Lists of these are sorted: folders before files, then by name without letter case.
struct s_ED_DbFileNode {
  std::string name;
  bool folder = false;
  bool physics = false;  // a model file with a physics set-up
  std::vector<s_ED_DbFileNode> children;
};
using t_ED_DbFiles = std::vector<s_ED_DbFileNode>;

// The packed files below the folder `prefix` (empty = all), named from there on. With `loose` also those on the disk.
t_ED_DbFiles ED_DB_BuildFileTree(const char* prefix, const char* pattern, bool loose = false);
t_ED_DbFiles ED_DB_ScanFolder(const char* folder, const char* pattern,
                              const char* extension);  // the disk: "*.*", ".BES"
void ED_DB_MergeTrees(t_ED_DbFiles* tree, t_ED_DbFiles more);
bool ED_DB_SaveTreeState(const char* file, const t_ED_DbFiles&);  // false = not written
bool ED_DB_LoadTreeState(const char* file, t_ED_DbFiles* out);    // false = missing or damaged

// Places in the image list of ED_DB_CreateImages.
enum e_ED_DbImage : int {
  DBI_FOLDER = 0,
  DBI_NONE,
  DBI_MODEL,
  DBI_DUMMY,
  DBI_EFFECT,
  DBI_FAUNA,
  DBI_SOUND,
  DBI_PLAYER,
  DBI_LIGHT,
  DBI_HIDEOUT,
  DBI_PACKAGE,
  DBI_PROGRESS,
  DBI_LEVEL,
  DBI_SPECIAL,
  DBI_SCRIPT_HELPER,
  DBI_LEVEL_ITEM,
  DBI_RESPAWN_POINT,
  DBI_CAMERA,
  DBI_MP_HELPER,
  DBI_NORTHSTAR,
  DBI_PHYSICS_MODEL,
};
s_IMGLIST* ED_DB_CreateImages();
s_IMGLIST* ED_DB_CreateImages(const std::vector<const char*>& pictures);  // files of dev\editor

void ED_DB_InsertTreeItems(const t_ED_DbFiles&, s_WND* tree, s_TVITEM* parent, int file_image = DBI_MODEL);
std::vector<std::string> ED_DB_ItemNames(s_WND* tree, s_TVITEM*);  // from the top level down to the item
std::string ED_DB_ItemPath(s_WND* tree, s_TVITEM*);                // these joined by backslashes
s_TVITEM* ED_DB_FindItem(s_WND* tree, s_TVITEM* current,
                         const char* text);  // the next one that holds the text, or null

// Which items are expanded.
struct s_ED_DbOpenNode {
  std::string name;
  std::vector<s_ED_DbOpenNode> children;
};
using t_ED_DbOpen = std::vector<s_ED_DbOpenNode>;
t_ED_DbOpen ED_DB_CollectOpenState(s_WND* tree, s_TVITEM* parent = nullptr);
void ED_DB_ApplyOpenState(s_WND* tree, const t_ED_DbOpen&, s_TVITEM* parent = nullptr);
void ED_DB_SaveOpenState(const char* file, const t_ED_DbOpen&);
t_ED_DbOpen ED_DB_LoadOpenState(const char* file);  // nothing for a missing or damaged file
void ED_DB_SaveSelectedItem(const char* file, s_WND* tree, s_TVITEM*);
s_TVITEM* ED_DB_SelectSavedItem(const char* file, s_WND* tree);  // null = it is not in the tree

// All models that can be placed, as the cache file lists them; without that file they are searched for.
void ED_DB_FillTree(s_WND* tree, const char* cache, const char* root, bool special_objects);
iptr ED_DB_BrowseDlgProc(s_WND*, u32 msg, uptr w, iptr l);  // l of the start: std::vector<std::string>* for the paths

void ED_SelectBESesReplace(bool all, const char* file);
