// What messages carry behind their type: the plain records (others: game/net/records). Players, vehicles and guns are
// named by their ids.
#pragma once

#include "game/core/messages/messages.h"
#include "game/core/messages/respawn_point.h"

// The name is enough here, as Apply only takes a pointer.
class c_GM_player;

struct s_MSG_Empty {};
// One Layout serves both directions: with a writer it sends the fields, with a reader it fills
// them. Order and widths are therefore the message format, and changing either makes it another
// message. Value takes a field's full size in memory, Bits only the given number of bits. This
// record adds nothing to the type byte.
template <class IO>
void Layout(IO&, s_MSG_Empty&) {}

struct s_MSG_Player {
  u16 player = 0;
};
// Here the id takes its full 16 bits; other records squeeze it into 12.
template <class IO>
void Layout(IO& io, s_MSG_Player& m) {
  io.Value(m.player);
}

struct s_MSG_Number {
  u32 number = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_Number& m) {
  io.Value(m.number);
}

struct s_MSG_IdAnswer {
  u16 local_id = 0, player = 0;  // player 0: refused
};
template <class IO>
void Layout(IO& io, s_MSG_IdAnswer& m) {
  io.Value(m.local_id);
  io.Value(m.player);
}

// Begins with three bytes, one for `exact` and two for the player; the respawn point then lays out
// its own fields, so a change there changes this message too.
struct s_MSG_Respawn {
  u8 exact = 0;  // keeps the height, no drop to the ground
  u16 player = 0;
  s_GM_MP_RespPoint point;
};
template <class IO>
void Layout(IO& io, s_MSG_Respawn& m) {
  io.Value(m.exact);
  io.Value(m.player);
  Layout(io, m.point);
}

struct s_MSG_RespawnVehicle {
  u8 seat = 0;
  u16 player = 0;
  u32 vehicle = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_RespawnVehicle& m) {
  io.Value(m.seat);
  io.Value(m.player);
  io.Value(m.vehicle);
}

struct s_MSG_Position {
  u32 player = 0;
  c_Vector3 position;
};
template <class IO>
void Layout(IO& io, s_MSG_Position& m) {
  // Twelve bits hold ids from 0 to 4095. Records that send the player this way rely on no id being
  // greater.
  io.Bits(m.player, 12);
  io.Value(m.position);
}

struct s_MSG_LiesOn {  // a fallen one's place as seen from a synchronised physics object
  u32 player = 0, object = 0;
  c_Vector3 place;
  float heading = 0;
};
// The object's number keeps all 32 bits, unlike the player's id. Place and heading go unpacked.
template <class IO>
void Layout(IO& io, s_MSG_LiesOn& m) {
  io.Bits(m.player, 12);
  io.Bits(m.object, 32);
  io.Value(m.place);
  io.Value(m.heading);
}

struct s_MSG_Push {  // by a physics object that hit the server's body of the player
  u16 player = 0, pusher = 0;
  c_Vector3 push;
};
template <class IO>
void Layout(IO& io, s_MSG_Push& m) {
  io.Value(m.player);
  io.Value(m.pusher);
  io.Value(m.push);
}

struct s_MSG_MissileShort {  // the shot header
  u32 shooter = 0, missile = 0;
  bool has_sound = false, first_event = false;
};
// The payload is 12 + 6 + 1 + 1 = 20 bits, so with the type byte a message takes 28 bits and fits
// into four bytes. Missile numbers must stay below 64.
template <class IO>
void Layout(IO& io, s_MSG_MissileShort& m) {
  io.Bits(m.shooter, 12);
  io.Bits(m.missile, 6);
  io.Bits(m.has_sound, 1);
  io.Bits(m.first_event, 1);
}

constexpr u16 MSG_WEAPON_DROP = 0xF000;   // SRV_WEAPCHANGE: the weapon is dropped
// This and the next flag are the top two bits of the weapon field, which leaves 14 bits for the
// weapon's type.
constexpr u16 MSG_WEAPON_TAKE = 0x8000;   // pick-up: into the hands at once
constexpr u16 MSG_WEAPON_STAYS = 0x4000;  // pick-up: the present weapon stays in the hands

struct s_MSG_PlayerWeapon {
  u16 player = 0, weapon = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_PlayerWeapon& m) {
  io.Value(m.player);
  io.Value(m.weapon);
}

struct s_MSG_WeaponPickup {
  u16 player = 0, weapon = 0;
  u16 ammo[2] = {};

  // Strips both flags: 0x800C, weapon 12 to be taken into the hands at once, gives 12. Use this
  // wherever the type is needed, since `weapon` itself may carry the flags.
  u32 GetType() const { return weapon & ~(MSG_WEAPON_TAKE | MSG_WEAPON_STAYS); }
  void Apply(c_GM_player* character) const;
};
template <class IO>
void Layout(IO& io, s_MSG_WeaponPickup& m) {
  io.Value(m.player);
  io.Value(m.weapon);
  io.Value(m.ammo[0]);
  io.Value(m.ammo[1]);
}

struct s_MSG_WeaponRelease {
  u8 weapon = 0;
  u16 player = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_WeaponRelease& m) {
  io.Value(m.weapon);
  io.Value(m.player);
}

struct s_MSG_WeaponDrop {
  u32 player = 0, weapon = 0, item_type = 0;
  u32 ammo[2] = {};
  u32 bayonet = 0, mode = 0;
};
// Together 55 bits, or 63 with the type byte, which just fits into eight bytes. Weapon and item
// type go up to 255, each ammo count up to 4095 and the mode up to 3.
template <class IO>
void Layout(IO& io, s_MSG_WeaponDrop& m) {
  io.Bits(m.player, 12);
  io.Bits(m.weapon, 8);
  io.Bits(m.item_type, 8);
  io.Bits(m.ammo[0], 12);
  io.Bits(m.ammo[1], 12);
  io.Bits(m.bayonet, 1);
  io.Bits(m.mode, 2);
}

// Comes in three forms: a player's weapon, the gun of a seat, or a mounted gun. Only the fields of
// the form in use are sent; the others keep their zeros in a freshly made record.
struct s_MSG_WeapMpChange {  // for the weapon's script
  u32 value = 0;
  u32 weapon = 0;  // of a player; 0: the gun of a seat or a mounted one
  u32 player = 0;
  u32 has_seat = 0;
  u32 vehicle = 0, seat = 0;
  u32 gun = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_WeapMpChange& m) {
  io.Bits(m.value, 32);
  io.Bits(m.weapon, 8);
  // The reader has just filled `weapon` and branches on it as the sender did, so the field must
  // stand before everything that depends on it. This form ends after 52 bits.
  if (m.weapon) return io.Bits(m.player, 12);
  io.Bits(m.has_seat, 1);
  // A mounted gun is named by its own number and ends the message after 73 bits; a seat needs
  // vehicle and seat, 79 bits in all.
  if (!m.has_seat) return io.Bits(m.gun, 32);
  io.Bits(m.vehicle, 32);
  io.Bits(m.seat, 6);
}

struct s_MSG_ItemPickup {
  u32 player = 0, item = 0, kind = 0, flag = 0;
};
// 12 + 32 + 3 + 1 bits make exactly six bytes. The kind has to lie between 0 and 7.
template <class IO>
void Layout(IO& io, s_MSG_ItemPickup& m) {
  io.Bits(m.player, 12);
  io.Bits(m.item, 32);
  io.Bits(m.kind, 3);
  io.Bits(m.flag, 1);
}

// Carries the same four facts as the pick-up request, but in whole bytes and another order, so
// neither can be read with the other's layout.
struct s_MSG_ItemPickupAnswer {
  u8 kind = 0, flag = 0;  // kind 0: there is no such item
  u16 player = 0;
  u32 item = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_ItemPickupAnswer& m) {
  io.Value(m.kind);
  io.Value(m.flag);
  io.Value(m.player);
  io.Value(m.item);
}

struct s_MSG_MwpUse {
  u32 gun = 0;
  u16 player = 0;
  u8 use = 0;  // 0: leaves it
};
template <class IO>
void Layout(IO& io, s_MSG_MwpUse& m) {
  io.Value(m.gun);
  io.Value(m.player);
  io.Value(m.use);
}

struct s_MSG_MwpUser {
  u16 player = 0;  // 0: free
  u32 gun = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_MwpUser& m) {
  io.Value(m.player);
  io.Value(m.gun);
}

struct s_MSG_MwpPlace {  // a player sets a gun down
  char model[128] = {};
  c_Vector3 position;
  float yaw = 0;
  u32 player = 0, weapon = 0;
};
// The text has no fixed length, so the fields behind it start wherever it ends. The reader gets
// the array's size, 128 here, as its bound.
template <class IO>
void Layout(IO& io, s_MSG_MwpPlace& m) {
  io.Text(m.model);
  io.Packed(m.position);
  io.Packed(m.yaw);
  io.Bits(m.player, 12);
  io.Bits(m.weapon, 8);
}

// The model has twice the room it has in s_MSG_MwpPlace, so any name that fits there fits here.
// The entity's number takes the place of the player's id.
struct s_MSG_MwpPlaced {
  char model[256] = {};
  c_Vector3 position;
  float yaw = 0;
  u32 entity = 0, weapon = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_MwpPlaced& m) {
  io.Text(m.model);
  io.Packed(m.position);
  io.Packed(m.yaw);
  io.Bits(m.entity, 32);
  io.Bits(m.weapon, 8);
}

enum e_MSG_VehicleUse : u8 { VEH_USE_LEAVE = 0, VEH_USE_ENTER = 1, VEH_USE_LEFT = 2 };  // left: nobody can refuse it
struct s_MSG_VehicleUse {
  u32 vehicle = 0;
  u16 player = 0;
  u8 seat = 0, use = VEH_USE_LEAVE;
};
template <class IO>
void Layout(IO& io, s_MSG_VehicleUse& m) {
  io.Value(m.vehicle);
  io.Value(m.player);
  io.Value(m.seat);
  io.Value(m.use);
}

struct s_MSG_VehicleOccupant {
  u32 vehicle = 0;
  u16 player = 0;  // 0: empty
  u8 seat = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_VehicleOccupant& m) {
  io.Value(m.vehicle);
  io.Value(m.player);
  io.Value(m.seat);
}

// Position and yaw go as plain floats, not packed as for the placed guns.
struct s_MSG_VehicleExit {
  u16 player = 0;
  c_Vector3 position;
  float yaw = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_VehicleExit& m) {
  io.Value(m.player);
  io.Value(m.position);
  io.Value(m.yaw);
}

struct s_MSG_Seat {
  u16 player = 0, seat = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_Seat& m) {
  io.Value(m.player);
  io.Value(m.seat);
}

struct s_MSG_VehicleHealth {
  u32 vehicle = 0;
  float health = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_VehicleHealth& m) {
  io.Value(m.vehicle);
  io.Value(m.health);
}

struct s_MSG_VehicleRepair {
  u32 vehicle = 0;
  float amount = 0;
};
// The amount is packed, while s_MSG_VehicleHealth sends its float whole.
template <class IO>
void Layout(IO& io, s_MSG_VehicleRepair& m) {
  io.Bits(m.vehicle, 32);
  io.Packed(m.amount);
}

// Has the same widths in the same order as s_MSG_SideClass, nine bytes in all, but the third byte
// means the group here and `ready` there. Only the message's type tells them apart.
struct s_MSG_SideClassRequest {
  u8 side = 0, class_index = 0, group = 0;
  u16 player = 0;
  u32 equipment = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_SideClassRequest& m) {
  io.Value(m.side);
  io.Value(m.class_index);
  io.Value(m.group);
  io.Value(m.player);
  io.Value(m.equipment);
}

struct s_MSG_SideClass {
  u8 side = 0, class_index = 0, ready = 0;  // ready: waits to enter the game
  u16 player = 0;
  u32 equipment = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_SideClass& m) {
  io.Value(m.side);
  io.Value(m.class_index);
  io.Value(m.ready);
  io.Value(m.player);
  io.Value(m.equipment);
}

struct s_MSG_SideKept {  // a refused change: what stays
  u8 side = 0, class_index = 0;
  u16 player = 0;
  u32 equipment = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_SideKept& m) {
  io.Value(m.side);
  io.Value(m.class_index);
  io.Value(m.player);
  io.Value(m.equipment);
}

// The counterpart of s_MSG_SideKept for a change of class alone: no side is sent, which saves one
// byte.
struct s_MSG_ClassKept {
  u8 class_index = 0;
  u16 player = 0;
  u32 equipment = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_ClassKept& m) {
  io.Value(m.class_index);
  io.Value(m.player);
  io.Value(m.equipment);
}

struct s_MSG_RespGroup {
  u16 player = 0;
  u32 group = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_RespGroup& m) {
  io.Value(m.player);
  io.Value(m.group);
}

struct s_MSG_Heal {
  u32 healer = 0, patient = 0, ends_coma = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_Heal& m) {
  io.Bits(m.healer, 12);
  io.Bits(m.patient, 12);
  // A flag in a u32, of which one bit travels: set it to 0 or 1, as a 2 would not fit.
  io.Bits(m.ends_coma, 1);
}

struct s_MSG_Health {
  u16 player = 0;
  float health = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_Health& m) {
  io.Value(m.player);
  io.Value(m.health);
}

struct s_MSG_ControlLock {
  u32 player = 0, kind = 0;
  float seconds = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_ControlLock& m) {
  io.Bits(m.player, 12);
  // Three bits: kinds from 0 to 7.
  io.Bits(m.kind, 3);
  io.Packed(m.seconds);
}

struct s_MSG_Gift {  // medkit or ammunition
  u16 giver = 0, receiver = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_Gift& m) {
  io.Value(m.giver);
  io.Value(m.receiver);
}

struct s_MSG_Ammo {
  u32 player = 0, type = 0, amount = 0;
};
// Type up to 63 and amount up to 4095, in 30 bits. s_MSG_AmmoRemove spends whole bytes instead and
// so can carry amounts up to 65535.
template <class IO>
void Layout(IO& io, s_MSG_Ammo& m) {
  io.Bits(m.player, 12);
  io.Bits(m.type, 6);
  io.Bits(m.amount, 12);
}

struct s_MSG_AmmoRemove {
  u8 type = 0;
  u16 player = 0, amount = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_AmmoRemove& m) {
  io.Value(m.type);
  io.Value(m.player);
  io.Value(m.amount);
}

enum e_GNT_PlAction : u8 { GNT_BUTT_STROKE = 0, GNT_BAYONET_ATTACK = 1 };
struct s_MSG_PlAction {
  u8 weapon = 0, action = GNT_BUTT_STROKE;
  u16 player = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_PlAction& m) {
  io.Value(m.weapon);
  io.Value(m.action);
  io.Value(m.player);
}

struct s_MSG_Ladder {
  u8 index = 0, enabled = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_Ladder& m) {
  io.Value(m.index);
  io.Value(m.enabled);
}

struct s_MSG_DoorState {
  u32 door = 0, state = 0;
};
// Room for doors 0 to 255 and four states, 0 to 3.
template <class IO>
void Layout(IO& io, s_MSG_DoorState& m) {
  io.Bits(m.door, 8);
  io.Bits(m.state, 2);
}

struct s_MSG_Impulse {
  u32 object = 0;     // of the synchronised physics objects
  c_Vector3 impulse;  // for each unit of mass
  c_Vector3 point;
};
template <class IO>
void Layout(IO& io, s_MSG_Impulse& m) {
  io.Bits(m.object, 32);
  io.Packed(m.impulse);
  io.Packed(m.point);
}

struct s_MSG_CollisionDamage {
  u16 player = 0, attacker = 0;
  float damage = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_CollisionDamage& m) {
  io.Value(m.player);
  io.Value(m.attacker);
  io.Value(m.damage);
}

struct s_MSG_SystemAnim {
  u32 player = 0, slot = 0, number = 0;
  char name[256] = {};
};
// The slot goes up to 255 and the number up to 1023. The name comes last, behind 30 bits of fixed
// fields.
template <class IO>
void Layout(IO& io, s_MSG_SystemAnim& m) {
  io.Bits(m.player, 12);
  io.Bits(m.slot, 8);
  io.Bits(m.number, 10);
  io.Text(m.name);
}

struct s_MSG_MoveSpeed {
  u32 player = 0, stance = 0, kind = 0, has_speed = 0;
  float speed = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_MoveSpeed& m) {
  io.Bits(m.player, 12);
  io.Bits(m.stance, 2);
  io.Bits(m.kind, 3);
  io.Bits(m.has_speed, 1);
  // Without a speed the message ends after 18 bits and a fresh record keeps 0. Whoever reads it
  // must look at `has_speed` to tell a speed of 0 from none.
  if (m.has_speed) io.Packed(m.speed);
}

struct s_MSG_BloodSplash {
  u32 player = 0;
  c_Vector3 position, direction;
};
template <class IO>
void Layout(IO& io, s_MSG_BloodSplash& m) {
  io.Bits(m.player, 12);
  io.Packed(m.position);
  io.Packed(m.direction);
}

struct s_MSG_Airstrike {
  u32 player = 0, side = 0, kind = 0;
  c_Vector3 target;
};
template <class IO>
void Layout(IO& io, s_MSG_Airstrike& m) {
  io.Bits(m.player, 12);
  // One bit, so only sides 0 and 1 can be named.
  io.Bits(m.side, 1);
  io.Bits(m.kind, 3);
  io.Packed(m.target);
}

struct s_MSG_AirstrikeStart {
  s_MSG_Airstrike strike;
  float time_left = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_AirstrikeStart& m) {
  // Starts with the same fields as a plain s_MSG_Airstrike, so whatever changes in that layout
  // changes this message as well.
  Layout(io, m.strike);
  io.Packed(m.time_left);
}

struct s_MSG_AirstrikeBomb {
  u32 player = 0;
  c_Vector3 position;
  float delay = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_AirstrikeBomb& m) {
  io.Bits(m.player, 12);
  io.Packed(m.position);
  io.Packed(m.delay);
}

// Bomb, end and timer carry no number of the strike, only the player's id.
struct s_MSG_AirstrikeEnd {
  u32 player = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_AirstrikeEnd& m) {
  io.Bits(m.player, 12);
}

struct s_MSG_AirstrikeTimer {
  u32 player = 0;
  float time_left = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_AirstrikeTimer& m) {
  io.Bits(m.player, 12);
  io.Packed(m.time_left);
}

struct s_MSG_AiSpeech {
  u32 player = 0, group = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_AiSpeech& m) {
  io.Bits(m.player, 12);
  io.Bits(m.group, 8);
}

// Counts the closing zero, so a line has at most 143 characters.
constexpr u32 GNT_CHAT_LENGTH = 144;
struct s_MSG_Chat {
  u32 player = 0;  // 0: the server's own user
  u32 team = 0, admin = 0;
  char text[GNT_CHAT_LENGTH] = {};
};
template <class IO>
void Layout(IO& io, s_MSG_Chat& m) {
  io.Bits(m.player, 12);
  io.Bits(m.team, 1);
  io.Bits(m.admin, 1);
  io.Text(m.text);
}

struct s_MSG_ConsoleCmd {
  u32 admin = 0;
  char text[1024] = {};
};
template <class IO>
void Layout(IO& io, s_MSG_ConsoleCmd& m) {
  io.Bits(m.admin, 1);
  io.Text(m.text);
}

struct s_MSG_ConsoleText {
  char text[1024] = {};
};
template <class IO>
void Layout(IO& io, s_MSG_ConsoleText& m) {
  io.Text(m.text);
}

struct s_MSG_Byte {
  u8 value = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_Byte& m) {
  io.Value(m.value);
}

struct s_MSG_Short {
  u16 value = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_Short& m) {
  io.Value(m.value);
}

// The length is a u8 and the array has 255 bytes, so no length that arrives can reach past its
// end.
struct s_MSG_Script {  // to and from the game mode's script
  u8 length = 0;
  u16 player = 0;
  u8 bytes[255] = {};
};
template <class IO>
void Layout(IO& io, s_MSG_Script& m) {
  io.Value(m.length);
  io.Value(m.player);
  // Only the used part is sent: 10 bytes of script data make a payload of 1 + 2 + 10 = 13 bytes.
  // The length must be laid out first, because the reader takes the size of the block from it.
  io.Block(m.bytes, m.length);
}

// Built like s_MSG_Script, but addressed by an entity and a 64-bit id instead of a player: 10
// bytes of data make 4 + 8 + 1 + 10 = 23.
struct s_MSG_NodScript {  // to and from the script of a scene object
  u32 entity = 0;
  u64 id = 0;
  u8 length = 0;
  u8 bytes[255] = {};
};
template <class IO>
void Layout(IO& io, s_MSG_NodScript& m) {
  io.Value(m.entity);
  io.Value(m.id);
  io.Value(m.length);
  io.Block(m.bytes, m.length);
}
