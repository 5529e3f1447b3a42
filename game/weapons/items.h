// Loose things of a level that lie, roll and can be picked up: dropped weapons, ammunition, whatever scripts throw.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"

class c_GM_player;
class c_GNT_TesmorObj;
struct s_GM_area;
struct s_GNT_BitStream;
struct s_MSG_ItemState;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_sphere;

constexpr u32 ITEM_TYPES = 256;
constexpr u32 ITEM_DATA = 63;  // bytes; messages count them in 6 bits

enum e_GM_itemflag : u32 { ITEM_SCENE = 1, ITEM_NO_PICKUP = 2 };
enum e_GM_itemnetflag : u32 { ITEM_NET_GROUP = 1, ITEM_NET_MASS = 2, ITEM_NET_FORCE = 4 };
enum e_GM_itemcreateflag : u32 {
  ITEM_C_AT_ONCE = 1,  // also on a client, before the server answers; of a restored item: one of the scene
  ITEM_C_SLEEPS = 2,
  ITEM_C_NO_LIFETIME = 4,
  ITEM_C_GROUND_TURNED = 8,
  ITEM_C_GROUND = 0x10,
  ITEM_C_TEST = 0x80000,
  ITEM_C_RESTORED = 0x100000,  // from a saved game
};

struct s_GM_itemtype {
  u32 weapon = 0;
  u32 name_text = 0;
  std::u16string name;
  std::string model_file;
  s_NOD* model = nullptr;  // once somebody needed it
  float time[2] = {};      // seconds that it lies: single player, multiplayer; 0 = for ever
  u32 ammo = 0, ammo_count = 0, ammo_weapon = 0;
  u32 weapon_ammo = 0;
  u16 weapon_rounds[2] = {};
  u32 killed_drop = 0, no_auto_pickup = 0, weapon_callback = 0;
  u32 model_physics = 0;  // its own collision group and mass hold
  std::string script_file;
  u32 script = 0;
  bool loaded = false;

  void Preload();
  void Release();  // what was loaded
};

struct s_GM_itemnet {  // what differs from the model's own physics
  u32 flags = 0;       // e_GM_itemnetflag
  u32 group = 0;       // as the flags of a physics set-up
  float mass = 0, force = 0;
};

struct s_GM_itemcreate {
  u32 flags = 0;  // e_GM_itemcreateflag
  u32 type = 0;
  std::string model;     // without a type
  s_NOD* nod = nullptr;  // of the scene
  c_Vector3 pos, rotation, velocity, spin;
  std::vector<u8> data;
  s_GM_itemnet net;
  bool client_dynamic = false;
  u32 temp_id = 0, client = 0;  // who asked for it
  std::optional<u32> side;      // on which he was
};

struct s_GM_item {
  u32 flags = 0;  // e_GM_itemflag
  u32 type = 0;
  std::string model;
  s_NOD* nod = nullptr;
  s_NOD* body = nullptr;  // the part with the physics
  c_GNT_TesmorObj* net_object = nullptr;
  u32 temp_id = 0;
  s_GM_itemnet net;
  std::vector<u8> data, first_data;
  float life = 0;
  u32 hidden = 0;  // a scene item that was taken
  bool not_rendered = false;
  bool queued = false;  // for removal
  u32 client = 0;       // who asked the server for it
  std::optional<u32> side;

  bool Init(const s_GM_itemcreate& record);  // false: no model, or no room for it
  void Release();
  bool Remove(bool announce);  // true: it is to be released and freed
  void Restore();              // of the scene, at the restart of a map
  const char16_t* GetName() const;
  void SetData(const void* bytes, u32 length);
  void SendData(u32 offset, u32 length) const;
  bool WriteData(u32 offset, const void* bytes, u32 length);  // false: outside the block
  void SendScriptMsg(const void* bytes, u32 length);
  void EnableRender();
  void WriteState(s_MSG_ItemState* out) const;
  static void WriteCreate(s_GNT_BitStream* stream, const s_GM_itemcreate& record, u32 temp_id);
  static bool ReadCreate(s_GNT_BitStream* stream, s_GM_itemcreate* out);  // false: refused

 private:
  bool MakeNod(const s_GM_itemcreate& record);
  int CreatePhysics(s_NOD* part, const s_GM_itemcreate& record);  // how many bodies were made
  bool CreateBody(s_NOD* part, const s_GM_itemcreate& record);
  void ShowAsWeapon();
  void MakeScript();
};

struct s_GM_ItemsOfLevel {
  std::vector<s_GM_item*> items;  // owned
  std::vector<s_GM_item*> removals;
  u32 next_temp_id = 0;
};

class c_GM_items : s_GM_ItemsOfLevel {
 public:
  c_GM_items();
  void Init();
  void Release();
  void LoadTypes(const char* path);
  void ReleaseTypes();  // what was loaded for them
  void ReloadChangedScripts();
  s_GM_itemtype* GetType(u32 index) { return &types[index < ITEM_TYPES ? index : 0]; }
  u32 FindTypeByWeap(u32 weapon) const;            // 0: none
  u32 FindTypeByAmmo(u32 ammo, u32 weapon) const;  // 0: none

  s_GM_item* Create(const s_GM_itemcreate& record, bool announce);  // null: no model, or no room for it
  void ClientCreate(s_GM_itemcreate record);
  void Remove(s_GM_item* item, bool release_only);
  void QueueRemoval(s_GM_item* item);
  void ProcessRemovals();
  void RemoveInArea(u32 type, const s_GM_area* area);  // type 0: all
  void RemoveTemporary();
  void OnClientGone(u32 client);  // what he made to lie there for ever goes with him
  void ReleaseLevel();
  void Forget(const s_NOD* nod);  // the node goes

  u32 Count() const { return static_cast<u32>(items.size()); }
  s_GM_item* Get(u32 index) const { return index < items.size() ? items[index] : nullptr; }
  s_GM_item* FindByNetId(u32 object) const;
  s_GM_item* FindByTempId(u32 id) const;
  s_GM_item* FindByPhysNod(const s_NOD* body) const;
  s_GM_item* FindByNod(const s_NOD* nod) const;
  s_GM_item* FindByData(u32 type, const void* data, u32 length) const;
  s_GM_item* FindPickup(const c_Vector3& eye, const c_Vector3& direction, const c_GM_player* character) const;
  u32 EnumInSphere(const s_sphere& sphere, s_GM_item** out, u32 max) const;  // what is picked up by walking over it
  u32 FindInSphere(const s_sphere& sphere, const u32* wanted, u32 wanted_count, s_GM_item** out, u32 max) const;

  void PreloadWeapons();
  void Tick(float dt);
  void DoTick();  // draws
  void Save(const s_SAV_Writer& out);
  void Load(const s_SAV_Reader& in);
  static s_GM_itemcreate ReadState(const s_MSG_ItemState& state);  // of a synchronised object's item

 private:
  void Remove(s_GM_item* item, bool release_only, bool announce);
  template <class F>
  void RemoveIf(bool announce, F goes);
  void LoadItem(const s_SAV_Reader& in, u32 place);

  std::array<s_GM_itemtype, ITEM_TYPES> types;
};
extern c_GM_items GM_items;
