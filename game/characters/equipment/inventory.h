// What a character carries: weapons in eight slots, ammunition, and the things it takes up.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_player;
class c_weap;
struct s_GM_item;
struct s_GM_item_state;
struct s_GM_pl_input;
struct s_NOD;

constexpr u32 PL_SLOTS = 8;
constexpr u32 PL_SLOT_SIZE = 10;
constexpr u32 PL_AMMO_TYPES = 64;
constexpr u32 PL_NO_SLOT = 255;
constexpr u32 PL_EMPTY_HANDS = 56;  // weapon type, always carried at slot 0, index 0

enum e_GM_pl_changestate : u32 { PL_CHANGE_NONE = 0, PL_CHANGE_PUT_AWAY = 1, PL_CHANGE_TAKE = 2 };
enum e_GM_pl_itemuse : u32 {
  PL_ITEM_UNUSABLE = 0,
  PL_ITEM_NOTHING = 1,
  PL_ITEM_WEAPON = 2,
  PL_ITEM_AMMO = 3,
  PL_ITEM_MAGAZINES = 4,
  PL_ITEM_SWAP_WEAPON = 5,  // a carried weapon goes for it
  PL_ITEM_SWAP_AMMO = 6,
};

struct s_GM_pl_weapsel {
  u8 slot = 0, index = 0;
  bool Equals(const s_GM_pl_weapsel& other) const { return slot == other.slot && index == other.index; }
};

struct s_GM_pl_inventory {
  explicit s_GM_pl_inventory(c_GM_player* player) : owner(player) {}

  c_GM_player* const owner;
  u32 count[PL_SLOTS] = {};
  u32 room[PL_SLOTS] = {};
  c_weap* weapons[PL_SLOTS][PL_SLOT_SIZE] = {};  // owned
  u32 emptied = 0;                               // how often all weapons went
  i32 ammo[PL_AMMO_TYPES] = {};
  s_GM_pl_weapsel held;  // slot PL_NO_SLOT: nothing at all
  u32 held_type = 0, last_type = 0;
  // The change of the weapon in hand.
  s_GM_pl_weapsel next;
  u32 change = PL_CHANGE_NONE;
  float change_time = 0;

  // --- weapons ---
  c_weap* GetWeapon(u32 type) const;  // null = not carried
  bool HasWeapon(u32 type) const;
  bool KeepsWeapon(u32 type) const;  // the same, but for one that he is letting go
  bool FindWeaponSlot(u32 type, u8* slot, u8* index) const;
  u32 ListWeaponIds(u32* out, u32 max) const;
  u32 ListSelectableWeaponIds(u32* out, u32 max) const;
  // Null = no room, unknown type.
  c_weap* AddWeapon(u32 type, const s_GM_item_state* state = nullptr, u32 script_flag = 1);
  c_weap* GiveWeapon(u32 type, bool take);
  bool RemoveWeapon(u32 type);
  void RemoveAllWeapons();
  bool DropWeapon(u32 type);  // 0 = the one in hand; answers true when it goes
  void DropWeaponsOnDeath(bool in_coma);
  void GiveStartWeapons();
  void GiveRespawnKit();
  void PreloadWeapons();
  s_NOD* GetWeaponModelPos(u32 type) const;  // the model, put where the body carries it

  // --- the one in hand, which c_GM_player::GetCurWeapon names ---
  u32 SelectWeapon(u32 type);               // at once; without that type another one
  void TakeInHand(u32 type, bool at_once);  // what he has just got, whatever his hands do: all machines alike
  bool SelectWeaponOfType(u32 type, bool at_once);
  void SelectBestWeapon(bool no_animation, bool only_idle);
  void FillEmptyHands();  // with his best weapon; what a script has put there stays
  void SelectLastWeapon(bool no_animation = false, bool only_idle = true);
  void NextWeaponInSlot(u32 slot);
  void HolsterWeapon(bool no_animation, bool only_idle);
  // Null place: puts the weapon away; `release` is the type that goes, 0 = the one in hand.
  void ChangeWeapon(const s_GM_pl_weapsel* place, bool only_idle, bool animate, u32 release);
  c_weap* GetChosen() const;        // in his hand, or soon
  u32* GetPutAway() const;          // the one that he gets back after pointing or a film; null: his hands are free
  void TellWeapon(u32 type) const;  // the same: others see only what they are told

  // --- ammunition ---
  u32 GetAmmo(u32 type) const;  // 0 for unknown types
  // `take`: a weapon that comes with the ammunition goes into the hands.
  bool SetAmmo(u32 type, i32 amount, bool take);
  bool AddAmmo(u32 type, i32 amount, bool take);
  bool TakeAmmo(u32 type, i32 amount, bool report);
  void AddAllAmmo(bool only_for_carried);  // weapons; else of every kind
  void RefillAmmo();
  bool CouldAmmoBeRefilled() const;
  float GetMissingAmmo() const;
  bool CarriesAmmoUser(u32 type) const;

  // --- things that lie about ---
  bool CanPickupWeapon(u32 type, u32* swap) const;
  bool CanPickupAmmo(u32 type, u32 amount, u32* swap) const;
  u32 CanUseItem(s_GM_item* item, u32* swap);  // e_GM_pl_itemuse
  void RequestItem(s_GM_item* item, u32 use, bool request_list);
  void PickupItem(u32 item, u32 use, bool request_list);  // its network id

  // --- frame by frame ---
  void DoTick_WeaponKeys(float dt, s_GM_pl_input* input);  // null: steered elsewhere
  void TickWeapons(float dt, const s_GM_pl_input* input);  // null: the one in hand can't be used
  void CheckPickups(float dt);

 private:
  void StartWeaponTake(s_GM_pl_weapsel place);
  void ApplyItem(s_GM_item* item, u32 use, bool request_list);
  bool AddPendingItem(u32 item, u32 type);  // its network id: somebody else may take it meanwhile
  void RemovePendingItem(u32 item);
  u32 GetPendingAmmo(u32 type) const;
  void DropInventory(c_weap* weapon);
};

class c_GM_pl_pickups {  // what it is about to take up
 public:
  bool IsWaiting() const { return asked; }  // the server has not answered yet

 private:
  friend struct s_GM_pl_inventory;
  struct s_Pending {
    u32 item = 0, type = 0;
  };
  u32 count = 0;
  s_Pending pending[16];
  bool asked = false;
  c_Vector3 checked_pos{-12345, -23456, -17364};  // nowhere yet
};
