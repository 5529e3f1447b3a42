/*
 * Packs a player's description into network messages and saved games, and unpacks it again. Nearly
 * every format is written once as a template for both writer and reader, so the order of its calls
 * is the format itself. What arrives over the network goes through MakeRemote, which turns local
 * control into remote control and fills in missing numbers. What comes from a saved game goes
 * through ReplaceLostLooks instead.
 */
#include "game/players/player_info.h"

#include <algorithm>
#include <cstdlib>

#include "base/format.h"
#include "engine/core/utf8.h"
#include "engine/files/archive.h"
#include "engine/files/block_fields.h"
#include "game/core/messages/messages.h"
#include "game/players/messages.h"

constexpr u32 TEXT_ROOM = 1024;

// ---- in messages ----

template <class IO, class T>
static void Count(IO& io, std::vector<T>& list, u32 bits) {
  // A list too long for its count is cut: with 6 bits at most 63 entries are announced. When
  // reading, the old size is only a start value that the stream replaces before the resize.
  u32 count = std::min(static_cast<u32>(list.size()), (1u << bits) - 1);
  io.Bits(count, bits);
  if constexpr (IO::reading) list.resize(count);
}

template <class IO>
static void LayoutAppearance(IO& io, s_GNT_Appearance (&sides)[2]) {
  // One bit stands for both sides when nothing is chosen; otherwise 5 + 5 + 5 + 4 = 19 bits follow
  // for each. These widths match the limits of 32 and 16 entries in GM_PLPROP_KINDS.
  u32 chosen = sides[0] != s_GNT_Appearance{} || sides[1] != s_GNT_Appearance{};
  io.Bits(chosen, 1);
  if (!chosen) return;
  for (s_GNT_Appearance& a : sides) {
    io.Bits(a.head, 5);
    io.Bits(a.hat, 5);
    io.Bits(a.equipment, 5);
    io.Bits(a.voice, 4);
  }
}

template <class IO>
static void Layout(IO& io, s_GNT_PlayerInfo& p) {
  io.Bits(p.control, 3);
  io.Bits(p.flags, 32);
  io.Bits(p.side, 4);
  LayoutText<TEXT_ROOM>(io, p.name);
  io.Bits(p.name_text, 16);
  LayoutAppearance(io, p.appearance);
  // A spectator's message ends here, so the side has to be packed before everything that depends
  // on it.
  if (p.side == GNT_SIDE_NONE) return;
  io.Bits(p.class_index, 4);
  io.Bits(p.group, 4);
  io.Bits(p.member, 16);
  for (std::string* text : {&p.definition, &p.equipment, &p.head, &p.head_equipment, &p.voice})
    LayoutText<TEXT_ROOM>(io, *text);
  Count(io, p.weapons, 6);
  // The limit of Count is repeated because the writer's list keeps its full length; a 64th entry
  // would be read as the start of the ammunition.
  for (size_t i = 0; i < std::min<size_t>(p.weapons.size(), 63); i++) io.Bits(p.weapons[i], 8);
  Count(io, p.ammo, 8);
  for (size_t i = 0; i < std::min<size_t>(p.ammo.size(), 255); i++) {
    io.Bits(p.ammo[i].type, 6);
    io.Bits(p.ammo[i].amount, 12);
  }
  io.Value(p.stamina);
  io.Value(p.sprint_cost);
  io.Value(p.speed);
  io.Value(p.health);
}

template <class IO>
void Layout(IO& io, s_MSG_NewPlayer& m) {
  io.Bits(m.local_id, 12);
  Layout(io, m.info);
}
GNT_LAYOUT_OF(s_MSG_NewPlayer);

void s_GNT_PlayerInfo::Write(s_GNT_BitStream* stream, u32 local_id) const {
  s_MSG_NewPlayer written{local_id, *this};
  if (!IsHuman()) written.info.name = TXT_NarrowUtf8(name);  // of a script
  GNT_Write(stream, written);
}

bool s_GNT_PlayerInfo::Read(s_GNT_BitStream* stream, u32* local_id) {
  s_MSG_NewPlayer read;
  // The fields are taken over even if the message was cut off. MakeRemote is skipped then, so
  // after false the control may still be a local one.
  const bool whole = GNT_Read(stream, &read);
  *this = read.info;
  *local_id = read.local_id;
  return whole && MakeRemote();
}

bool s_GNT_PlayerInfo::MakeRemote() {
  if (control == e_GM_pl_control::local_human) control = e_GM_pl_control::remote_human;
  if (control == e_GM_pl_control::local_ai) control = e_GM_pl_control::remote_ai;
  if (control != e_GM_pl_control::remote_human && control != e_GM_pl_control::remote_ai) return false;
  if (side != GNT_SIDE_NONE) FillDefaults();
  return true;
}

void s_GNT_PlayerInfo::FillDefaults() {
  if (stamina < 0.01f) stamina = 100;
  if (sprint_cost < 0.01f) sprint_cost = 1;
  if (speed < 0.01f) speed = 1;
  // Here 0 has a meaning of its own: anything below 0.1, negative values included, leaves the
  // health to the definition.
  if (health < 0.1f) health = 0;
}

void s_GNT_PlayerInfo::ReplaceLostLooks() {
  if (!BF_FileExist(FMT_Text("ini\\players\\%s.ini", definition).c_str()))
    definition = side ? "default_AIVC" : "default_AIUS";
  if (!BF_FileExist(FMT_Text("g\\characters\\_heads\\%s\\%s.bes", head, head).c_str()))
    head.clear();  // one that fits is chosen
}

// ---- in saved games ----

// Without names it was as long in bytes, not in characters.
static void LayoutWideName(const s_SAV_Writer& out, const std::u16string& wide_name) { out(NAMED(wide_name)); }
static void LayoutWideName(const s_SAV_Reader& in, std::u16string& wide_name) {
  if (!in.nameless) return in(NAMED(wide_name));
  std::vector<u8> bytes;
  in("wide_name", bytes);
  // Two bytes make one character: 10 bytes give 5, and an odd byte at the end is dropped.
  wide_name.resize(bytes.size() / sizeof(char16_t));
  if (!wide_name.empty()) memcpy(wide_name.data(), bytes.data(), wide_name.size() * sizeof(char16_t));
  // The name ends at its first zero, whatever length was stored.
  wide_name.resize(std::char_traits<char16_t>::length(wide_name.c_str()));
}

template <class IO, class T>
static void LayoutSaved(const IO& io, T& p) {
  io(NAMED(p.control, p.flags, p.side, p.group, p.member, p.name_text, p.name));
  LayoutWideName(io, p.wide_name);
  io(NAMED(p.definition, p.equipment, p.head, p.head_equipment, p.voice));
  // The flag is stored before the place, so a loading game knows whether to create one for the
  // record to fill.
  bool has_place = p.respawn_point.has_value();
  io(NAMED(has_place));
  if constexpr (IO::reading)
    if (has_place) p.respawn_point.emplace();
  if (has_place)
    io.Record(NAMED(*p.respawn_point), [&](auto& place) { io(NAMED(place.position, place.yaw, place.flags)); });
  io(NAMED(p.weapons, p.preferred_weapon));
  io.Each(NAMED(p.ammo), [&](auto& ammo) { io(NAMED(ammo.type, ammo.amount)); });
  io(NAMED(p.stamina, p.sprint_cost, p.speed, p.title_text));
}

void s_GNT_PlayerInfo::Save(const s_SAV_Writer& out) const { LayoutSaved(out, *this); }

void s_GNT_PlayerInfo::Load(const s_SAV_Reader& in) {
  *this = {};
  LayoutSaved(in, *this);
  ReplaceLostLooks();
}
