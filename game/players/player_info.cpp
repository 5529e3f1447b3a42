#include "game/players/player_info.h"

#include <algorithm>
#include <cstdlib>

#include "engine/files/block_fields.h"
#include "game/core/messages/messages.h"
#include "game/players/messages.h"

constexpr u32 TEXT_ROOM = 1024;

// ---- in messages ----

template <class IO, class T>
static void Count(IO& io, std::vector<T>& list, u32 bits) {
  u32 count = std::min(static_cast<u32>(list.size()), (1u << bits) - 1);
  io.Bits(count, bits);
  if constexpr (IO::reading) list.resize(count);
}

template <class IO>
static void LayoutAppearance(IO& io, s_GNT_Appearance (&sides)[2]) {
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
  if (p.side == GNT_SIDE_NONE) return;
  io.Bits(p.class_index, 4);
  io.Bits(p.group, 4);
  io.Bits(p.member, 16);
  for (std::string* text : {&p.definition, &p.equipment, &p.head, &p.head_equipment, &p.voice})
    LayoutText<TEXT_ROOM>(io, *text);
  Count(io, p.weapons, 6);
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
  GNT_Write(stream, s_MSG_NewPlayer{local_id, *this});
}

bool s_GNT_PlayerInfo::Read(s_GNT_BitStream* stream, u32* local_id) {
  s_MSG_NewPlayer read;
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
  if (health < 0.1f) health = 0;
}

// ---- in saved games: words of 32 bits; texts with their length, terminating zero included ----

template <class T>
static void PutList(const std::vector<T>& list, const s_SAV_Writer& out) {
  out.Size(list, sizeof(T));
  out.Block(list.data(), list.size() * sizeof(T));
}

void s_GNT_PlayerInfo::Save(const s_SAV_Writer& out) const {
  out(static_cast<u32>(control), flags, side, group, member, name_text);
  out.Text(name.c_str());
  const size_t wide_bytes = wide_name.empty() ? 0 : (wide_name.size() + 1) * sizeof(char16_t);
  out(static_cast<u32>(wide_bytes));
  out.Block(wide_name.c_str(), wide_bytes);
  out.Text(definition.c_str());
  out(equipment, head, head_equipment, voice, respawn_point.has_value());
  if (respawn_point) out(*respawn_point);
  PutList(weapons, out);
  out(preferred_weapon);
  PutList(ammo, out);
  out(stamina, sprint_cost, speed, title_text);
}

template <class T>
static void GetList(std::vector<T>* out, u32 most, const s_SAV_Reader& in) {
  static_assert(sizeof(T) == 4);
  const u32 count = in.Word();
  out->clear();
  for (u32 i = 0; i < count && i < most && !in.Failed(); i++) {
    out->emplace_back();
    in.Block(&out->back(), 4);
  }
}

void s_GNT_PlayerInfo::Load(const s_SAV_Reader& in) {
  constexpr u32 MOST_ENTRIES = 4096;
  *this = {};
  control = static_cast<e_GM_pl_control>(in.Word());
  for (u32* word : {&flags, &side, &group, &member, &name_text}) *word = in.Word();
  in(name);
  const u32 wide_bytes = in.Word();
  for (u32 i = 0; i < wide_bytes / 2 && !in.Failed(); i++) {
    char16_t c = 0;
    in.Block(&c, 2);
    if (c) wide_name += c;
  }
  for (std::string* text : {&definition, &equipment, &head, &head_equipment, &voice}) in(*text);
  if (in.Word()) in.Block(&respawn_point.emplace(), sizeof(s_GM_MP_RespPoint));
  GetList(&weapons, MOST_ENTRIES, in);
  preferred_weapon = in.Word();
  GetList(&ammo, MOST_ENTRIES, in);
  for (float* v : {&stamina, &sprint_cost, &speed}) in.Block(v, 4);
  title_text = in.Word();
}
