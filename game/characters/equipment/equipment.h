// What a character wears: models on its bones, and the files they come from.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/math.h"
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
  explicit s_GM_pl_worn(c_GM_player* player) : owner(player) {}

  c_GM_player* const owner;
  s_GM_pl_eqp items[PL_EQUIPMENT_SLOTS];  // that scripts have put on
  std::vector<s_GM_pl_eqp> on_head;       // of the equipment lists

  bool SetEquipment(u32 slot, u32 model, const char* eqp);
  void RemoveEquipment(u32 slot);
  bool GetEquipmentWorldPos(u32 slot, c_Vector3* out, c_Vector3* angles) const;
  void WearEquipment(bool preload_only);  // the lists that its network player names
  void AddEquipmentList(const char* list, const char* head, bool preload_only);
  void ReleaseEquipment();  // what is of those lists
  void UpdateBeltModels();  // as much ammunition as it has

 private:
  void AddEquipmentFile(const std::string& entry, const char* head, bool preload_only);
  void AddHeadGear(const std::string& model, const char* head, bool preload_only);
  void AddEquipmentIni(const std::string& path, const char* head, bool preload_only);
};

// Models and attachments by path, loaded once for all characters; a file that is missing is remembered as null. Paths
// are compared with their case.
struct s_GM_pl_modelcache {
  template <class T>
  struct s_Entry {
    std::string path;
    std::unique_ptr<T, void (*)(T*)> object;
  };
  std::vector<s_Entry<s_NOD>> models;
  std::vector<s_Entry<s_EQP_File>> files;

  s_NOD* GetModel(const char* path);
  s_EQP_File* GetEqp(const char* path);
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
