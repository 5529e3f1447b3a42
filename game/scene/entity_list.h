// The things placed in the scene: one list for scene files, game and editor.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"
#include "engine/files/foreign_room.h"

struct c_SPO_Sector;
struct s_ED_Turn;
struct s_NOD;

// Kinds of entities as editor, journal and libraries number them.
enum e_ED_CreateEnt : u32 {
  ENT_BES = 0,  // model from a file; without a file an empty one
  ENT_DUMMY = 1,
  ENT_LIGHT = 2,  // extra value 0 point, 1 spot
  ENT_EVENT = 3,
  ENT_WAYPOINT = 4,  // extra value: its number, 0 = the lowest free one
  ENT_PLAYER = 5,
  ENT_SOUND_EVENT = 6,
  ENT_HIERARCHY_DUMMY = 7,
  ENT_FAUNA = 8,
  ENT_WORLD_SECTOR = 9,
  ENT_SCRIPT_HELPER = 10,
  ENT_MP_HELPER = 11,
  ENT_RESPAWN_POINT = 12,
  ENT_SPECTATOR_CAMERA = 13,
  ENT_VARIANT = 14,  // model variant = world item
  ENT_NORTHSTAR = 15,
  ENT_AIA_VERTEX = 16,
  ENT_AIA_POLY = 17,
  ENT_KINDS = 18,
};

// Show switches of the editor's view, by kind; the others are the editor's own.
enum e_ED_Show : u32 {
  SHOW_BES = 0,
  SHOW_DUMMY = 1,
  SHOW_LIGHT = 2,
  SHOW_COLLISION = 3,
  SHOW_EVENT = 4,
  SHOW_WAYPOINT = 5,
  SHOW_PLAYER = 6,
  SHOW_SECTOR = 7,  // and portals
  SHOW_OCCLUDER = 9,
  SHOW_EFFECT_SPHERE = 10,  // dummies whose name begins with '@'
  SHOW_SOUND_EVENT = 11,
  SHOW_WALK_COLLISION = 12,
  SHOW_MISSILE_COLLISION = 13,
  SHOW_STAGE_14 = 14,
  SHOW_FAUNA = 15,
  SHOW_STAGE_16 = 16,
  SHOW_SCRIPT_HELPER = 17,
  SHOW_MP_HELPER = 18,
  SHOW_RESPAWN_POINT = 19,
  SHOW_VARIANT = 20,  // and item nodes
  SHOW_SPECTATOR_CAMERA = 21,
  SHOW_NORTHSTAR = 22,
  SHOW_AI_ARRAY = 23,
  SHOW_SPECIAL = 24,  // corner, danger, interest, sound sector and portal, dummy, occluder, includer, rain, scene box
  SHOW_SWITCHES = 33,
};
struct s_ED_ShowSwitches {
  std::array<u32, SHOW_SWITCHES> now, saved;  // `saved`: what the editor goes back to
  s_ED_ShowSwitches() {
    now.fill(1);
    saved.fill(1);
  }
};
extern s_ED_ShowSwitches ED_show_switches;
void ED_SetShowHideTypes(u32 mask);  // bit i = switch i, in both tables; switch 32 stays

// The file name of a BES entity that was made without a file.
constexpr const char* ED_EMPTY_BES = "emptyBES";

class c_ED_entity {
 public:
  std::string bes;                  // model file relative to the root folder; empty for built-in kinds
  std::unique_ptr<s_bound> bounds;  // in the frame of `nod`; null for the background
  s_NOD* nod = nullptr;             // entity root, owned; null while a scene load has not made it yet

  c_ED_entity() = default;
  c_ED_entity(const c_ED_entity&) = delete;
  c_ED_entity& operator=(const c_ED_entity&) = delete;

  // True = made and hung under the scene root; false = model not loaded or waypoint number taken.
  bool Create(u32 index, u32 kind, const char* path, u32 parameter);
  void Release();
  void UpdateBounds();  // and of the entity roots above
  void UpdateOwnBounds(bool link_sectors);

  // Applies a command (e_ED_EntCommand) to `sub`, or to the root when that is null.
  void Command(u32 command, s_NOD* sub, void* argument);
  void Command(u32 command, s_NOD* sub, c_Vector3 argument) { Command(command, sub, &argument); }
  void PlaceBy(u32 command, s_NOD* sub, const s_ED_Turn& values);  // a placing one; its vector is `values.turn`
  bool TakesCommands(s_NOD* sub) const;
  bool IsLocked(s_NOD* sub) const;
  u32 Duplicate(u32 index);  // into that slot, 0 = the first free one; the copy's index, 0 = failed
};

// Entity indices come from files, so they have an end; slot 0 means "no entity" everywhere.
constexpr u32 ED_MAX_ENTITY = 1048575;

class c_ED_ent_list {
 public:
  struct s_LoadedBES {
    std::string name;  // lower case
    s_NOD* nod = nullptr;
  };
  std::vector<s_LoadedBES> loaded;  // models that entities are copied from
  s_NOD* root_nod = nullptr;
  std::vector<std::unique_ptr<c_ED_entity>> ent;  // by index; empty slots are null
  std::vector<s_NOD*> visitors;                   // a running game put them in; scene files don't have them
  u32 count = 0;                                  // highest slot used since the last reset + 1
  c_FS_ForeignRoom room;                          // that a user map's scene takes

  int Init();  // an empty scene: root and world sector
  void Release();

  u32 AllocEntity(u32 index);  // 0 = the first free slot; 0 for a slot that is taken or too high
  u32 AddNodAsEntity(s_NOD*, u32 index);
  void DeleteEntity(u32 index);  // entities below it go to the scene root
  void RemoveEntityKeepNode(u32 index);
  c_ED_entity* Get(u32 index) const { return index < ent.size() ? ent[index].get() : nullptr; }
  s_NOD* GetNod(u32 index) const { return Get(index) ? Get(index)->nod : nullptr; }
  u32 GetEntityID(const c_ED_entity*) const;  // 0 and a log line for a stranger
  s_NOD* GetSubEntity(u32 index, u64 id) const;
  i32 FindEntityOfNod(const s_NOD*) const;  // -1 = none

  s_NOD* FindLoadedBES(const char* path) const;
  s_NOD* LoadBES(const char* path);        // null and a message when it can't be loaded
  void LoadPlaceholder(const char* path);  // a marked box takes the model's name
  void UnloadBES(const char* path);        // the next load reads the file again

  void LoadAllLM(bool keep_strays);  // the light files of the sub-level; those without an object are deleted or kept

  void UnparentChildrenOf(s_NOD*);  // entities below go to the scene root and keep their places
  void MakeUniqueName(u32 index);
  // Another model in the same slot and place. Unless `model_settings`, objects keep what the scene set for them.
  // False = the file can't be loaded, and nothing has changed.
  bool ChangeBES_File(u32 index, const char* file, bool model_settings, bool keep_name);
  bool ChangeBES_File(u32 index, u32 kind, const char* file, bool model_settings, bool keep_name);
};
extern c_ED_ent_list ED_ent_list;

i32 ED_GetEntityIndexOfNod(const s_NOD*);  // of the nearest entity root; -1 = none
i32 ED_NOD_EntityIndexUp(const s_NOD*);    // the same
c_SPO_Sector* ED_GetWorldSector();         // null = none
// The box grows by the subtree, `without` children of these flags.
void ED_NOD_AccumulateBounds(s_NOD*, s_bound* box, const c_Matrix* to_box, u32 without = 0);
void ED_SCN_CreateBackground();
u32 ED_NOD_CollectSectorSpheres(s_NOD*, std::vector<c_Vector3>* centres, std::vector<float>* radii);
void ED_UpdateSectorItemsOfNod(s_NOD*);
// Every object and light of the subtree is added to the sector or taken out of it.
void ED_NOD_LinkSector(s_NOD*, c_SPO_Sector*);
void ED_NOD_UnlinkSector(s_NOD*, c_SPO_Sector*);
void ED_NOD_LinkSectorAlone(s_NOD*, c_SPO_Sector*);                       // without what is below the node
void ED_NOD_MarkMaterialSlots(s_NOD*, u8* mask, u32 size, bool recurse);  // 1 for each texture in use
void ED_NOD_NameDoorsConstraints(s_NOD*, u32 counter);  // names and ids for physics constraints that have none

// Lights and sectors of nodes that another version of them stands in for.
class c_ED_SecLinkStore {
 public:
  bool Save(s_NOD*);                    // takes them out of the node's object; false = stored already, or it has none
  bool CopyTo(s_NOD* from, s_NOD* to);  // false = not stored
  bool Restore(s_NOD*);                 // gives them back; false = not stored
  void Clear() { entries.clear(); }
  void Forget(const s_NOD*);

 private:
  struct s_Entry {
    s_NOD* nod = nullptr;
    float ambient = 1, directional = 1;
    u32 word_c = 0, word_d = 0;
    std::vector<c_SPO_Sector*> sectors, pending;
    bool walks = false;  // a walker told its sectors
  };
  static void Apply(const s_Entry&, s_NOD*);
  s_Entry* Find(const s_NOD*);
  std::vector<s_Entry> entries;
};
extern c_ED_SecLinkStore ED_sec_link_store;
