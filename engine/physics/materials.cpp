/*
 * Keeps the surface materials in a fixed table with one slot per two-letter code and answers what
 * a bullet or a character meets on them. Loading first defines the built-in set, then lets each
 * group of the ini file define its slot anew and fill it key by key through a table of reader
 * functions. Lookups see only slots marked as defined, while the material objects outlive a
 * release, so pointers held by faces stay good. The character event query works on top of this: it
 * shoots a line through level and bodies and looks the event up in the material it hits.
 */
#include "engine/physics/materials.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "base/format.h"
#include "engine/files/ini.h"
#include "engine/physics/body_search.h"
#include "engine/physics/level_search.h"
#include "engine/physics/water.h"
#include "engine/scene/node.h"

namespace {
// The second index has one place more than the alphabet: 0 stands for a code without a second
// letter.
constexpr u32 FIRST = 26, SECOND = 27;

struct s_Slot {
  std::unique_ptr<c_COM_ColMat> mat;  // made once and never freed: faces keep pointers to it
  bool defined = false;
};
s_Slot slots[FIRST][SECOND];

// Looks at the low byte only and ignores case; anything that is no letter, '-' and the terminating
// zero included, gives -1.
int Letter(u32 c) {
  c &= 255;
  return c >= 'a' && c <= 'z' ? int(c - 'a') : c >= 'A' && c <= 'Z' ? int(c - 'A') : -1;
}

// The + 1 turns the -1 of a missing second letter into column 0. "WO" lands in slots[22][15], "C-"
// in slots[2][0]. Without a first letter there is no slot.
s_Slot* Slot(u32 code) {
  const int first = Letter(code), second = Letter(code >> 8) + 1;
  return first < 0 ? nullptr : &slots[first][second];
}

// Gives the material its default values again and keeps its address.
c_COM_ColMat* Define(u32 code) {
  s_Slot* slot = Slot(code);
  if (!slot) return nullptr;
  // An existing object is reset in place, never replaced, because faces may already point to it.
  if (!slot->mat) slot->mat = std::make_unique<c_COM_ColMat>();
  *slot->mat = {};
  // Works the code back out of the slot's place, which makes it upper case with '-' for no second
  // letter. For "wo" i is 22 * 27 + 15 = 609; 609 / 27 gives 'W', and the remainder 15 gives 'O'.
  const u32 i = u32(slot - &slots[0][0]);
  slot->mat->code = u16('A' + i / SECOND + (i % SECOND ? 'A' + i % SECOND - 1 : '-') * 256);
  slot->defined = true;
  return slot->mat.get();
}

struct s_BuiltIn {
  const char* name;
  float cost, ric_cos, ric_spread;
  i32 ric_chance;
};
// Leaves and flesh let bullets pass, metal and stone throw some back.
constexpr s_BuiltIn BUILT_IN[] = {
    {"C-", 4, 0.3f, 0.1f, 10},  {"YO", -6, 0, 0, 0},        {"WA", -3, 0.15f, 0.05f, 20}, {"WO", -4, 0, 0, 0},
    {"ME", 8, 0.5f, 0.15f, 40}, {"ST", 10, 0.4f, 0.2f, 30}, {"GR", 6, 0.2f, 0.1f, 5},
};

// The test of the first character keeps an empty name from being read past its end. A one-letter
// name gets a zero high byte, which Slot treats like '-'.
u32 Code(const char* name) { return name[0] ? u8(name[0]) | u32(u8(name[1])) << 8 : 0; }

void DefineBuiltIn() {
  for (const auto& b : BUILT_IN) {
    c_COM_ColMat* mat = Define(Code(b.name));
    for (auto& g : mat->group) {
      g.cost = b.cost;
      g.ric_cos = b.ric_cos;
      g.ric_spread = b.ric_spread;
      g.ric_chance = b.ric_chance;
      g.mark_reach = 30 * 30;
    }
    mat->is_water = !strcmp(b.name, "WA");
    if (mat->is_water) mat->water[WAT_DEPTH] = 5;
    // Events 1 to 4 thus exist with default values, and COM_ColMat_GetCharEvent finds an entry for
    // them.
    mat->ev.resize(4);
  }
}

// One value of a key as it stands in the file; what is missing reads as 0.
struct s_Values {
  const s_COM_IFB& ini;
  const s_COM_IFB_Key& key;
  int next = 0;

  template <class T>
  T Next() {
    // The position moves on even when no number was there, so later values keep their places.
    // Readers take s_Values by copy and so each starts at the first value.
    T value = 0;
    COM_IFB_GetNumber(&ini, key, next++, &value);
    return value;
  }
  float F() { return Next<float>(); }
  i32 I() { return Next<i32>(); }
};

// Replaces the group's whole entry, so a short key sets what it leaves out to 0. Later keys win:
// one for -1 followed by one for group 2 changes group 2 alone, the other order loses it.
void ReadMissile(c_COM_ColMat& mat, s_Values v) {
  // The first value names the missile group, -1 means all of them.
  const i32 group = v.I();
  s_COM_ColMat_MissileGroup g;
  g.drop = u32(v.I());
  g.particle = u32(v.I());
  g.sound = u32(v.I());
  g.sound2 = u32(v.I());
  g.cost = v.F();
  g.ric_cos = v.F();
  g.ric_spread = v.F();
  g.ric_chance = v.I();
  g.mark_reach = v.F();
  for (i32 i = 0; i < i32(COLMAT_GROUPS); i++)
    if (group < 0 || group == i) mat.group[i] = g;
}

void ReadEvent(c_COM_ColMat& mat, s_Values v) {
  const i32 id = v.I();
  if (id < 1 || id > 255) return;
  if (mat.ev.size() < size_t(id)) mat.ev.resize(size_t(id));
  // Ids count from 1, the list from 0. Braces guarantee that the three reads run from left to
  // right, as the file has them.
  mat.ev[size_t(id) - 1] = {u32(v.I()), u32(v.I()), v.F()};
}

template <u32 EXTENSION>
void ReadParticleSizes(c_COM_ColMat& mat, s_Values v) {
  mat.ptc_a[EXTENSION] = v.F();
  mat.ptc_b[EXTENSION] = v.F();
}

void ReadWater(c_COM_ColMat& mat, s_Values v) {
  mat.is_water = v.I() != 0;
  mat.water[WAT_DEPTH] = v.F();
}

// Keys of a material's group in "ini\colmat.ini", with their values.
struct s_Key {
  const char* name;
  void (*read)(c_COM_ColMat&, s_Values);
};
constexpr s_Key KEYS[] = {
    // group, mark, particle, sound, second sound, cost, ricochet cosine, spread, chance, mark reach
    {"missile", ReadMissile},
    {"event", ReadEvent},  // number, sound, particle, noise
    {"particles1", ReadParticleSizes<0>},
    {"particles2", ReadParticleSizes<1>},
    {"water", ReadWater},  // 1, depth
    {"land", [](c_COM_ColMat& m, s_Values v) { m.land_sound = u32(v.I()); }},
    {"knock", [](c_COM_ColMat& m, s_Values v) { m.loudest_knock = std::max(v.F(), 0.01f); }},
    {"splash", [](c_COM_ColMat& m, s_Values v) { m.splash = u32(v.I()); }},
    {"friction", [](c_COM_ColMat& m, s_Values v) { m.friction = std::max(v.F(), 0.0f); }},
    {"grow", [](c_COM_ColMat& m, s_Values v) { m.grow_type = v.key.values[0].c_str()[0]; }},
};

// A key may bear a number, so that a group can hold several: missile, missile2, missile3.
bool IsKey(const std::string& text, const char* name) {
  const size_t length = strlen(name);
  if (text.size() < length || strncasecmp(text.c_str(), name, length)) return false;
  // Only digits may follow the name: "missile3" is a missile key, "missiles" is not.
  return std::all_of(text.begin() + i64(length), text.end(), [](char c) { return c >= '0' && c <= '9'; });
}
}  // namespace

bool COM_ColMat_InitFromIni() {
  DefineBuiltIn();
  s_COM_IFB ini;
  const bool was_read = COM_IFB_Init(&ini, "ini\\colmat.ini");
  if (!was_read && !ini.error.empty()) COM_IFB_ShowError(&ini, "ini\\colmat.ini");
  COM_IFB_TellRepeated(&ini);
  for (const auto& group : ini.groups) {
    // Define wipes the slot, so a group in the file doesn't build on the built-in values: a "WO"
    // with nothing but a "land" key loses its built-in cost of -4.
    c_COM_ColMat* mat = group.name.size() <= 2 ? Define(Code(group.name.c_str())) : nullptr;
    if (!mat) {
      COM_IFB_Complain(&ini, group.name.c_str(), nullptr, FMT_Text("\"%s\" is no material code", group.name));
      continue;
    }
    for (const auto& entry : group.keys) {
      const auto key =
          std::find_if(std::begin(KEYS), std::end(KEYS), [&](const s_Key& k) { return IsKey(entry.name, k.name); });
      if (key != std::end(KEYS))
        key->read(*mat, {ini, entry});
      else
        COM_IFB_Complain(&ini, group.name.c_str(), entry.name.c_str(), FMT_Text("unknown key \"%s\"", entry.name));
    }
  }
  COM_IFB_Release(&ini);
  return was_read;
}

// Clears only the marks. Call it before reading again, or codes that have gone from the file stay
// defined.
void COM_ColMat_Release() {
  for (auto& row : slots)
    for (auto& slot : row) slot.defined = false;
}

c_COM_ColMat* COM_COLMAT_Get(u32 first, u32 second) {
  if (first >= FIRST || second >= SECOND) return nullptr;
  const s_Slot& slot = slots[first][second];
  return slot.defined ? slot.mat.get() : nullptr;
}

c_COM_ColMat* COM_COLMAT_GetFromName(u32 code, bool exact) {
  const s_Slot* slot = Slot(code);
  // Keeping only the low byte drops the second letter: while "CA" is undefined, it is answered by
  // "C-".
  if (slot && !slot->defined && !exact) slot = Slot(code & 255);
  return slot && slot->defined ? slot->mat.get() : nullptr;
}

const s_COM_ColMat_MissileGroup* COM_ColMat_Get_MissileGroup(u32 group, const c_COM_ColMat* mat) {
  if (!mat || group >= COLMAT_GROUPS) return nullptr;
  const auto& g = mat->group[group];
  // An entry with nothing but zeros counts as none, whether the key was missing or held zeros.
  const bool is_empty = !g.drop && !g.particle && !g.sound && !g.sound2 && g.cost == 0 && g.ric_cos == 0 &&
                        g.ric_spread == 0 && !g.ric_chance && g.mark_reach == 0;
  return is_empty ? nullptr : &g;
}

// The length of `dir` is the reach. The result points into the material's list, so don't keep it
// over a reload. On null `to_surface` is left untouched.
const s_COM_ColMat_CharEvent* COM_ColMat_GetCharEvent(u32 id, const c_Vector3* pos, const c_Vector3* dir,
                                                      c_Vector3* to_surface) {
  if (!id || !IsPlace(*pos) || !IsPlace(*dir)) return nullptr;
  s_BodyHit hit;
  const c_FaceTree& level = LevelTree();
  const u32 face =
      level.FirstOnLine(*pos, *dir, CFACE_WALK | CFACE_MISSILE, &hit.t, [](const c_cface&) { return true; });
  if (face != s_FacePacket::NONE) hit.mat = level.faces[face].mat;
  const bool on_body = LineBodies(*pos, *dir, StopsCharacters, &hit);
  if (face == s_FacePacket::NONE && !on_body) return nullptr;
  // A surface without a material answers with the default one, if that is defined.
  const c_COM_ColMat* mat = hit.mat ? hit.mat : COM_COLMAT_GetFromName(COLMAT_DEFAULT, true);
  if (!mat || id > mat->ev.size()) return nullptr;
  if (to_surface) *to_surface = *dir * hit.t;
  return &mat->ev[id - 1];
}

// Faces without a material are not counted once others have one. `out` is overwritten without
// freeing its codes, so release it before using it again.
bool COM_PhsShapes_Init(s_NOD* nod, s_PhsShapes* out) {
  *out = {};
  if (!nod || !nod->phs || !nod->phs->design) return false;
  const s_collision_design& design = *nod->phs->design;
  // Triangles with materials of their own count as one shape per material; else the whole design is one.
  std::vector<u16> codes;
  for (const auto& face : design.shoot)
    if (face.mat && std::find(codes.begin(), codes.end(), face.mat->code) == codes.end())
      codes.push_back(face.mat->code);
  out->count = codes.empty() ? 1 : u32(codes.size());
  if (!codes.empty()) {
    out->codes = new u16[codes.size()];
    std::copy(codes.begin(), codes.end(), out->codes);
  }
  return true;
}

// Frees what COM_PhsShapes_Init allocated; the reset makes a second call harmless.
void COM_PhsShapes_Release(s_PhsShapes* shapes) {
  delete[] shapes->codes;
  *shapes = {};
}
