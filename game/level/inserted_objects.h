// Models that scripts and mounted weapons put into the running scene.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/types.h"
#include "engine/files/foreign_room.h"

struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

constexpr const char* GAM_MARKER = "?";  // in place of a file: the box that marks what is missing

struct s_GAM_InsertedBES {
  std::shared_ptr<s_NOD> model;  // as loaded, for all of the same file
  s_NOD* nod = nullptr;          // its duplicate in the scene
  std::string file;
  bool no_entity = false;  // and so its placement is not saved
  std::string name;        // empty: the model's own
  bool lasts = false;      // when a server begins anew
  u32 round = 0;           // in which it came
  c_FS_ForeignRoom room;   // that a user map's things take
};

class c_GAM_InsertedBES_list {
 public:
  // The new node, or null when the file does not load. entity: the wanted scene entity, 0 = any. What has lasted since
  // an earlier round gives way to the same once more: some game modes insert it in each.
  s_NOD* Insert(s_NOD* parent, const char* file, bool no_entity, const char* name, u32 entity, bool lasts = false);
  void Remove(s_NOD* nod);  // with the objects inserted below it; an unknown node changes nothing
  bool Forget(s_NOD* nod);  // it goes, maybe along with what it hangs on; false: not inserted here
  void Clear(bool lasting_too);
  void BeginRound() { round++; }  // before the game mode hears of it, and inserts its things anew
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);

  const std::vector<std::unique_ptr<s_GAM_InsertedBES>>& All() const { return items; }

 private:
  std::shared_ptr<s_NOD> GetModel(const char* file) const;
  s_NOD* FindFormer(const s_NOD* parent, const std::string& file, const std::string& name) const;
  std::vector<std::unique_ptr<s_GAM_InsertedBES>> items;  // parents before what hangs below them
  u32 round = 0;
};
extern c_GAM_InsertedBES_list GAM_inserted_objects;
