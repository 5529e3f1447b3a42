// Describes a network player: who plays, as what, with which equipment.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/characters/player_kinds.h"
#include "game/core/messages/respawn_point.h"

class c_GM_PL_script;
struct s_GNT_BitStream;
struct s_SAV_Reader;
struct s_SAV_Writer;

constexpr u32 GNT_SIDE_NONE = 15;        // spectators; they have no character
constexpr u32 GNT_MEMBER_ANY = 256;      // asks for a new unique id of the level
constexpr u32 GNT_LOCAL_ID_NONE = 4095;  // in an announced info
constexpr u32 GNT_INFO_SIZE = 8192;      // bytes, packed

enum e_GNT_InfoFlag : u32 {
  GNT_INFO_OBSTACLE = 2,  // other characters walk around it
  GNT_INFO_COMA = 4,      // can be brought back after a hit that would kill
  GNT_INFO_WEIGHT = 8,    // what it carries slows it down
  GNT_INFO_WATCHED = 0x10,
  GNT_INFO_NO_BLEEDING = 0x20,    // in coma
  GNT_INFO_FULL_DEATH = 0x40,     // always dies in full detail
  GNT_INFO_KEEPS_WEAPONS = 0x80,  // drops nothing when it dies
};

struct s_GNT_Ammo {  // the most that the character carries of a type
  u16 type = 0, amount = 0;
};

struct s_GNT_Appearance {  // places in the lists of a side, 0 = none
  u32 head = 0, hat = 0, equipment = 0, voice = 0;
  bool operator==(const s_GNT_Appearance&) const = default;
};

struct s_GNT_PlayerInfo {
  c_GM_PL_script* script = nullptr;  // of characters that a level creates; never sent
  u32 class_index = 0;               // in the table of all classes
  e_GM_pl_control control = e_GM_pl_control::none;
  u32 flags = 0;  // e_GNT_InfoFlag
  u32 side = 0, group = 0, member = 0;
  u32 name_text = 0;  // text number of the name, 0 = `name`
  std::string name;
  std::u16string wide_name;
  u32 title_text = 0;      // text number shown behind the name in single player
  std::string definition;  // names ini\players\%s.ini
  std::string equipment;   // file with its list, or models parted by ";"
  std::string head;
  std::string head_equipment;
  std::string voice;
  std::optional<s_GM_MP_RespPoint> respawn_point;  // where it appears as soon as it has an id; never sent
  std::vector<u32> weapons;
  u32 preferred_weapon = 0;  // the one in hand after a respawn
  std::vector<s_GNT_Ammo> ammo;
  float stamina = 100;
  float sprint_cost = 1;
  float speed = 1;
  float health = 0;                // 0: as the definition says
  s_GNT_Appearance appearance[2];  // for side 0 and side 1

  bool IsHuman() const { return GM_IsHuman(control); }

  // Packed as messages carry it, with the id that the creating client gave the player.
  void Write(s_GNT_BitStream* stream, u32 local_id) const;
  // What is local on the sender is remote here. False: cut off or not to be believed.
  bool Read(s_GNT_BitStream* stream, u32* local_id);
  bool MakeRemote();    // the same for one that has arrived otherwise. False: nobody plays it
  void FillDefaults();  // for the values of a class that were left at 0
  // Whoever comes from a server or a saved game may have a uniform or a face that this machine lacks: he would be
  // missing, or headless.
  void ReplaceLostLooks();

  // These serve saved games.
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);
};
