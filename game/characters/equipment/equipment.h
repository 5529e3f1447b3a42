// What a character wears: models on its bones, and the files they come from.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

class c_GM_player;
struct s_EQP_File;
struct s_NOD;

constexpr u32 PL_EQUIPMENT_SLOTS = 8;

struct s_GM_pl_eqp {
  u32 model = 0;              // number of a model that scripts had loaded; 0 for items of equipment lists
  s_NOD* nod = nullptr;       // owned
  std::string file;           // attachment file, for items with an attachment of their own
  s_EQP_File* eqp = nullptr;  // owned when `file` is set, else the cache's
  u32 ammo = 0;               // shown while the character has ammunition of this type; 0 = always

  bool Init(c_GM_player* player, u32 number, const char* eqp_path, const char* model_path);
  static void Preload(const char* eqp_path, const char* model_path);
  void Release(c_GM_player* player);
};

struct s_GM_pl_worn {
  s_GM_pl_eqp items[PL_EQUIPMENT_SLOTS];
  std::vector<s_GM_pl_eqp> on_head;
};

// Models and attachments by path, loaded once for all characters; a file that is missing is remembered as null. Paths
// are compared with their case.
struct s_GM_pl_modelcache {
  template <class T>
  struct s_Entry {
    std::string path;
    T* object = nullptr;
  };
  std::vector<s_Entry<s_NOD>> models;
  std::vector<s_Entry<s_EQP_File>> files;

  s_NOD* GetModel(const char* path);
  s_EQP_File* GetEqp(const char* path);
  void Release();
};

// Which ammunition a worn model shows, from "ini\eqp_ammo.ini".
struct s_GM_eqp_ammo {
  struct s_Entry {
    std::string model;
    u32 ammo = 0;
  };
  std::vector<s_Entry> entries;

  void Load();
  u32 Find(const char* model) const;  // 0 = none
  void Clear() { entries.clear(); }
};
