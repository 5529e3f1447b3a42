/*
 * Turns the text of weapon definitions into the weapon, missile and ammunition types of
 * GM_weapons. CompileText reads a keyword, finds its row and runs the row's function, which draws
 * its values from the same text through Int, Real, Angle and Index. The rows share a state: the
 * weapon and missile begun last, and which fire mode, butt hit or bayonet is being filled. So
 * order matters in the text: a weapon, then its mode, then the mode's shots. Errors are counted
 * and told, and reading goes on.
 */
#include "game/weapons/definition_compiler.h"

#include <cstring>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "game/characters/equipment/inventory.h"
#include "game/weapons/weapon_system.h"

c_GM_WeapCompiler GM_weapon_compiler;

namespace {
// The keywords in the table are all shorter than this, so the comparison takes in their end, and
// `w_b_shot` is not mistaken for `w_b_shot_snd`.
constexpr size_t KEYWORD_LENGTH = 29;  // longer ones are compared this far
constexpr size_t MODEL_LENGTH = 19;

// Blanks and control characters separate, and so do bytes from 128 up, which are negative as
// signed char: a letter outside ASCII splits a word in two.
bool IsSeparator(char c) { return static_cast<signed char>(c) < 33; }

bool ReadDefinitions(const char* path, std::string* out) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(path, &bytes)) {
    LG(LOG_INFO, "File not found: %s", path);
    return false;
  }
  out->assign(bytes.begin(), bytes.end());
  return true;
}
}  // namespace

// True means that the file was read, not that it had no errors: those are in `errors`, which is
// not set back here and so adds up over several files.
bool c_GM_WeapCompiler::Compile(const char* path) {
  if (!path || !*path) return false;
  LG(LOG_STEP, "WEAP Compile File : %s", path);
  std::string definitions;
  if (!ReadDefinitions(path, &definitions)) return false;
  // Set only when the file has been read, and before compiling, since the messages of Error and
  // ShowError name it.
  file = path;
  CompileText(std::move(definitions));
  return true;
}

void c_GM_WeapCompiler::CompileText(std::string definitions) {
  text = std::move(definitions);
  position = 0;
  line = 1;
  // Repeated numbers are thus told within one text only; a later file may define a number again
  // without a warning.
  numbered.clear();
  weapon = nullptr;
  missile = nullptr;
  target = e_Target::none;
  has_shot = false;
  // Takes the values of lines that have no valid weapon, so that they can be read like others and
  // then thrown away.
  spare_weapon = std::make_unique<c_tweap>();
  while (position < text.size()) {
    // True only while the next keyword is fetched. The row's function then runs with false, and by
    // this GetToken tells a surplus value from a lacking one.
    wants_keyword = true;
    const std::string token = GetToken();
    wants_keyword = false;
    // Noted before the row runs, because GetToken counts the values in it and the messages name
    // its word and line.
    if (token.starts_with('`')) command = {token, line, 0};
    const int command = FindKeyword(token);
    // Surplus values come here one by one, already told by GetToken, and are skipped until the
    // next keyword. An unknown keyword is told here, and its values are then skipped in the same
    // way.
    if (command < 0) {
      if (!token.empty() && token[0] == '`') Error(LOG_ERROR, "'%s', line %d", token, line);
    } else if (rows[command].run) {
      rows[command].run(*this);
    } else {
      // A keyword whose row has no function, such as `qf_map`, is known but not carried out; the
      // number is its index in the table, here 72.
      Error(LOG_WARNING, "Unknown command: %d", command);
    }
  }
  // Gives the memory back; assigning an empty text alone need not do that.
  text.clear();
  text.shrink_to_fit();
  spare_weapon.reset();
  spare_batch = {};
  spare_shot = {};
}

template <class... A>
void c_GM_WeapCompiler::Error(u32 level, const char* format, const A&... args) {
  // Counts and writes to the log, while ShowError counts and gives a message with file and line.
  errors++;
  LG(level, "%s: %s", file, FMT_Text(format, args...));
}

template <class... A>
void c_GM_WeapCompiler::ShowError(const char* format, const A&... args) {
  errors++;
  COM_message("%s\n%s, line %d", FMT_Text(format, args...), file, line);
}

// Returns the next word and moves past it; an empty one means the end of the text. Also checks
// that the word is of the sort wanted, but only tells if it is not and returns it anyway.
std::string c_GM_WeapCompiler::GetToken() {
  for (;;) {
    // Lines are counted while separators are skipped, so `line` is that of the word about to be
    // read.
    for (; position < text.size() && IsSeparator(text[position]); position++) line += text[position] == '\n';
    // A comment is seen only where a word could begin: in `5//x` the slashes belong to the word.
    if (text.compare(position, 2, "//") != 0) break;
    while (position < text.size() && text[position] != '\r' && text[position] != '\n') position++;
  }
  if (position >= text.size()) return {};
  const bool is_keyword = text[position] == '`';
  // Counted before the check below, so the message names the place that is lacking: `w_hud` with
  // two numbers and then a keyword lacks value 3.
  if (!wants_keyword) command.values++;
  if (wants_keyword && !is_keyword)
    Error(LOG_ERROR, "keyword expected, line %d: %s has only %d values", line, command.word, command.values);
  if (!wants_keyword && is_keyword) {
    Error(LOG_ERROR, "keyword don't expected, line %d: %s in line %d lacks value %d", line, command.word, command.line,
          command.values);
  }
  const size_t start = position;
  while (position < text.size() && !IsSeparator(text[position])) position++;
  return text.substr(start, position - start);
}

// Gives the index in `rows`, or -1 for an empty word, one without the leading mark, or an unknown
// keyword.
int c_GM_WeapCompiler::FindKeyword(const std::string& token) const {
  if (token.empty() || token[0] != '`') return -1;
  for (int i = 0; i < static_cast<int>(std::size(rows)); i++)
    if (!strncmp(token.c_str() + 1, rows[i].keyword, KEYWORD_LENGTH)) return i;
  return -1;
}

// A keyword in its place has been told already, and a fraction may stand for a whole number.
void c_GM_WeapCompiler::CheckNumber(const std::string& token) {
  float value = 0;
  if (!token.starts_with('`') && !FMT_ReadFloat(token.c_str(), &value))
    Error(LOG_ERROR, "number expected, not '%.40s', line %d", token, line);
}

i32 c_GM_WeapCompiler::Int() {
  i32 value = 0;
  const std::string token = GetToken();
  if (!FMT_ReadInt(token.c_str(), &value)) CheckNumber(token);
  return value;
}

float c_GM_WeapCompiler::Real() {
  float value = 0;
  const std::string token = GetToken();
  if (!FMT_ReadFloat(token.c_str(), &value)) CheckNumber(token);
  return value;
}

float c_GM_WeapCompiler::Angle() { return Real() * DEGREE; }

// Reads a number that will serve as an index. Negative ones and those from `limit` up are told and
// become 0, so the answer always fits an array of `limit` entries.
u32 c_GM_WeapCompiler::Index(const char* keyword, u32 limit) {
  const i32 value = Int();
  if (value >= 0 && static_cast<u32>(value) < limit) return static_cast<u32>(value);
  Error(LOG_ERROR, "%s: %d is too much, line %d", keyword, value, line);
  return 0;
}

// Gives the block that the w_b_ lines fill now. `target` is set only after its mode, butt hit or
// bayonet exists, so the pointers and back() are valid here. Without a target the values go to a
// spare block and are lost.
s_GM_WeapBatch& c_GM_WeapCompiler::Batch() {
  switch (target) {
    case e_Target::mode:
      return weapon->batches.back();
    case e_Target::butt_hit:
      return *weapon->butt_hit;
    case e_Target::bayonet:
      return weapon->bayonet->thrust;
    case e_Target::none:
      break;
  }
  return spare_batch;
}

// `has_shot` becomes true only when w_b_shot has added a shot, and every row that begins another
// block clears it first, so back() never meets an empty list.
s_GM_ShotEvent& c_GM_WeapCompiler::Shot() { return has_shot ? Batch().shots.back() : spare_shot; }

// A copied block that kept its number makes one thing of two.
void c_GM_WeapCompiler::TellRepeated(i32 number) {
  // The key is word and number together, so `w_new` 5 and `m_new` 5 do not clash. try_emplace
  // keeps the first line, and a third copy is still told with that one.
  const auto [first, is_new] = numbered.try_emplace({command.word, number}, command.line);
  if (!is_new)
    Error(LOG_WARNING, "line %d: %s %d stands in line %d already", command.line, command.word, number, first->second);
}

// Begins a weapon: whatever follows belongs to it until the next w_new. The old target is dropped
// first, so that a line for a mode before the new weapon's first w_b_new cannot change anything.
void c_GM_WeapCompiler::NewWeapon() {
  const i32 id = Int();
  TellRepeated(id);
  target = e_Target::none;
  has_shot = false;
  // A refused number leaves `weapon` null. Its lines are still read to their ends, which keeps the
  // reader in step, but modes and shots then go to the spare blocks.
  weapon = GM_weapons.NewTweap(static_cast<u32>(id)) ? GM_weapons.GetTweap(static_cast<u32>(id)) : nullptr;
  if (!weapon) ShowError("Invalid weapon id: w_new %d", id);
  c_tweap& w = Weapon();
  w.id = static_cast<u32>(id);
  // The values from here on hold for a weapon whose text leaves out the keyword for them.
  w.aim_turn = {1, 1, 1};
  w.aim_zoom = w.hands_zoom = w.hands_aim_zoom = 1;
  w.slot = 0;
  w.stamina = 0;
  w.obstacle = 0.7f;
  w.flash_turn = DEGREE;
  w.reload_signal = w.signal_time = 0;
  w.move_speed[0] = w.move_speed[1] = 1;
  for (auto& hud : w.hud) hud = {};
  w.name_text = static_cast<u32>(Int());
  w.description_text = static_cast<u32>(Int());
  w.flags |= WTF_DEFINED;
}

// Needs the model's name, so w_model calls it after storing that. A model `colt` wants
// g\weapons\colt\colt_fpv.bes and four more. Missing files are only told, and empty hands need
// none.
void c_GM_WeapCompiler::TellMissingFiles() const {
  if (!weapon || weapon->id == PL_EMPTY_HANDS) return;
  for (const char* const end : {"fpv.bes", "fpv.eqp", "fpv.scr", "3pv.bes", "3pv.eqp"}) {
    const std::string wanted = FMT_Text("g\\weapons\\%s\\%s_%s", weapon->model, weapon->model, end);
    if (!BF_FileExist(wanted.c_str()))
      LOG_BadFile(file.c_str(), FMT_Text("line %d wants %s, which is missing", line, wanted));
  }
}

// `values` is how many numbers the keyword has, 2 or 4. With 2, the last two fields keep the
// defaults just set.
void c_GM_WeapCompiler::ReadAccuracy(s_GM_BatchAccuracy* out, int values) {
  *out = {};
  out->least = Angle();
  out->most = Angle();
  if (values == 4) {
    out->angle = Angle();
    out->value = Real();
  }
}

// The first six numbers are hundredths, 50 giving 0.5: three for the fixed part, then three for
// the random one. The two after them are taken as they are.
void c_GM_WeapCompiler::ReadShock(s_GM_CamShock* out) {
  for (c_Vector3* v : {&out->base, &out->random})
    for (int axis = 0; axis < 3; axis++) (*v)[axis] = Real() * 0.01f;
  out->rise = Real();
  out->fall = Real();
}

// The given angle is always the way of the kick.
void c_GM_WeapCompiler::ReadRecoil(e_GM_Recoil kind) {
  // One line holds both cases: pitch, yaw and rate without aiming, then the same with aiming. The
  // aimed entry is the one right after `kind`, an order that the RECOIL_ numbers have to keep.
  for (u32 aiming = 0; aiming < 2; aiming++) {
    s_GM_RecoilForce& recoil = Shot().recoil[kind + aiming];
    for (s_GM_RecoilForce::s_Axis* axis : {&recoil.pitch, &recoil.yaw}) {
      axis->negative = Angle();
      axis->negative_range = 0;
      axis->percent = 0;
    }
    recoil.rate = Ratio(1, Real(), 1000);
  }
}

// Reads one entry only, unlike ReadRecoil; the keywords that end in `_aim` pass the entry after
// the stance's own.
void c_GM_WeapCompiler::ReadLongRecoil(u32 kind) {
  s_GM_RecoilForce& recoil = Shot().recoil[kind];
  for (s_GM_RecoilForce::s_Axis* axis : {&recoil.pitch, &recoil.yaw}) {
    // Two ranges, one to each side, then a percentage: 1 3 2 5 gives the starts -2 and 1 with the
    // widths -3 and 2, so -2 to -5 and 1 to 3. The four are read before the braces use them out of
    // order.
    const float a1 = Angle(), a2 = Angle(), a3 = Angle(), a4 = Angle();
    *axis = {-a3, a1, -a4 + a3, a2 - a1, Int()};
  }
  recoil.rate = Ratio(1, Real(), 1000);
}

void c_GM_WeapCompiler::ReadHud(u32 magazine) {
  c_tweap::s_Hud& hud = Weapon().hud[magazine];
  hud.magazine_icon = static_cast<u32>(Int());
  hud.reserve_icon = static_cast<u32>(Int());
  hud.crosshair = static_cast<u32>(Int());
  hud.in_magazines = static_cast<u32>(Int());
}

void c_GM_WeapCompiler::ReadLight() {
  s_GM_ShotEvent& shot = Shot();
  // Colours are written from 0 to 255 and kept from 0 to 1: 51 becomes 0.2.
  for (int i = 0; i < 3; i++) shot.light_colour[i] = static_cast<float>(Int()) * (1.0f / 255);
  // Each of the four has two numbers, the fixed part and then the random one.
  for (auto* range : {&shot.light_radius, &shot.light_const, &shot.light_linear, &shot.light_time}) {
    range->base = Real();
    range->random = Real();
  }
}

namespace {
using C = c_GM_WeapCompiler;

// Changes this flag alone, so several keywords can share one set of flags.
void SetFlag(u32* flags, u32 flag, bool on) { *flags = on ? *flags | flag : *flags & ~flag; }

// The callers read the first two numbers before the call and only the last within it: C++ does not
// fix the order in which arguments are evaluated, and several reads there could swap the values.
void SetSounds(s_GM_WeapSounds* out, i32 normal, i32 near, i32 far) {
  *out = {static_cast<u32>(normal), static_cast<u32>(near), static_cast<u32>(far)};
}
}  // namespace

// One row for each keyword, with what reads its values. A row must read exactly as many as the
// text gives, also when it refuses them, or the reader falls out of step. The size has to match
// the rows: an entry left empty would have no keyword for FindKeyword to compare.
const c_GM_WeapCompiler::s_Row c_GM_WeapCompiler::rows[74] = {
    {"w_new", [](C& c) { c.NewWeapon(); }},
    {"w_model", [](C& c) {
      // Longer names are cut to 19 letters, then made small in place; only after that are the
      // files looked for.
      c.Weapon().model = c.GetToken().substr(0, MODEL_LENGTH);
      COM_TXT_ConvertToSmallCaseString(c.Weapon().model.data());
      c.TellMissingFiles();
    }},
    {"w_use", [](C& c) {
      // Three numbers, in the order of this list. Only 1 sets a flag here, while w_mp takes
      // anything but 0.
      for (const u32 flag : {WTF_NOT_UNDER_WATER, WTF_LOUD, WTF_RELOAD_EMPTY}) SetFlag(&c.Weapon().flags, flag, c.Int() == 1);
    }},
    {"w_magazine", [](C& c) {
      const i32 index = c.Int();
      // A new record replaces the whole magazine, with any steps of w_mag_reload, so those lines
      // have to come after this one.
      s_GM_Magazine magazine;
      magazine.ammo = c.Index("w_magazine", WEAP_AMMO_TYPES);
      // A negative capacity becomes 0 before the cast, which would otherwise make it huge.
      magazine.capacity = static_cast<u32>(std::max(c.Int(), 0)); magazine.reload_time = c.Real();
      if (index == 0 || index == 1) c.Weapon().magazines[index] = magazine;
      else c.Error(LOG_ERROR, "w_magazine: no magazine %d, line %d", index, c.line);
    }},
    {"w_aim_rotmult", [](C& c) { for (int i = 0; i < 3; i++) c.Weapon().aim_turn[i] = c.Real(); }},
    {"a_ammotype", [](C& c) {
      const i32 id = c.Int();
      c.TellRepeated(id);
      // The whole type is replaced, with what a_ammotype_isweap has set, so that keyword has to
      // come later.
      s_GM_AmmoType type;
      type.name_text = static_cast<u16>(c.Int()); type.most = static_cast<u16>(c.Int());
      type.refill = c.Int(); type.drop_cap = c.Int();
      if (s_GM_AmmoType* const out = GM_weapons.GetAmmoType(static_cast<u32>(id))) *out = type;
      else c.Error(LOG_ERROR, "a_ammotype: %d is too much, line %d", id, c.line);
    }},
    {"w_stamina", [](C& c) {
      const float value = c.Real();
      // Values above 1 are shifted a little by chance; up to 1 they stay exact.
      c.Weapon().stamina = value > 1 ? value + GAM_FRandSym(0.01f) : value;
    }},
    {"w_slot", [](C& c) {
      const i32 slot = c.Int();
      // Slots are written 1 to 8 and kept as 0 to 7. A wrong one leaves the slot that the weapon
      // has.
      if (slot >= 1 && slot <= 8) c.Weapon().slot = static_cast<u32>(slot) - 1;
      else c.ShowError("Invalid slot nr: %d", slot);
    }},
    {"w_aim_zoom", [](C& c) {
      c.Weapon().aim_zoom = Ratio(1, c.Real(), 1); c.Weapon().hands_aim_zoom = Ratio(1, c.Real(), 1);
    }},
    {"w_animgroup", [](C& c) {
      const std::string token = c.GetToken();
      // Clearing this bit makes a small ASCII letter a capital, so `c` and `C` both give group 2.
      // Only the first letter of the word counts, and one outside A to L gives group 0.
      const char letter = token.empty() ? 0 : static_cast<char>(token[0] & ~0x20);
      const bool is_group = letter >= 'A' && letter <= 'L';
      c.Weapon().anim_group = is_group ? static_cast<u32>(letter - 'A') : 0;
      if (!is_group) c.ShowError("w_animgroup: wrong anim type: %s", token);
    }},
    {"w_b_new", [](C& c) {
      const bool automatic = c.Int() == 1;
      const u32 name = static_cast<u32>(c.Int());
      c.has_shot = false;
      // Both values have been read by now, so leaving early does not disturb the next keyword.
      if (!c.weapon) return;
      c.weapon->batches.emplace_back();
      c.target = e_Target::mode;
      s_GM_WeapBatch& batch = c.Batch();
      // 50 holds for a mode without a w_b_trace line.
      SetFlag(&batch.flags, WBF_AUTOMATIC, automatic); batch.name_text = name; batch.tracers = 50;
    }},
    {"w_b_repeat", [](C& c) { c.Batch().rate = c.Real(); }},
    {"w_b_magazine", [](C& c) {
      c.Batch().magazine = static_cast<u16>(c.Index("w_b_magazine", WEAP_MAGAZINES));
      c.Batch().rounds = static_cast<u16>(c.Int());
    }},
    {"w_b_snd", [](C& c) { const i32 normal = c.Int(), near = c.Int(); SetSounds(&c.Batch().sounds, normal, near, c.Int()); }},
    {"w_b_heardist", [](C& c) {
      c.Batch().hear_distance = c.Real();
      SetFlag(&c.Batch().flags, WBF_LOUD, c.Int() != 0);
      SetFlag(&c.Batch().flags, WBF_HEARDIST_3, c.Int() != 0);
    }},
    {"w_b_accur_run", [](C& c) { c.ReadAccuracy(&c.Batch().run, 2); }},
    {"w_b_accur_walk", [](C& c) { c.ReadAccuracy(&c.Batch().walk, 2); }},
    {"w_b_accur_stand", [](C& c) { c.ReadAccuracy(&c.Batch().still[0], 4); }},
    {"w_b_accur_crouch", [](C& c) { c.ReadAccuracy(&c.Batch().still[1], 4); }},
    {"w_b_accur_lie", [](C& c) { c.ReadAccuracy(&c.Batch().still[2], 4); }},
    {"w_b_accur_firechng", [](C& c) { c.Batch().shot_spread = c.Angle(); }},
    {"w_b_accur_timechng", [](C& c) { c.Batch().spread_change = c.Angle(); }},
    {"w_b_accur_aimmove", [](C& c) { c.ReadAccuracy(&c.Batch().aim_move, 2); }},
    {"w_b_accur_aimstand", [](C& c) { c.ReadAccuracy(&c.Batch().aim_still[0], 4); }},
    {"w_b_accur_aimcrouch", [](C& c) { c.ReadAccuracy(&c.Batch().aim_still[1], 4); }},
    {"w_b_accur_aimlie", [](C& c) { c.ReadAccuracy(&c.Batch().aim_still[2], 4); }},
    {"w_b_ai_use", [](C& c) {
      s_GM_AiUse use;
      for (float* value : {&use.near, &use.far, &use.aim_time, &use.fire_time, &use.pause}) *value = c.Real();
      use.bursts = c.Int();
      // Added, not replaced: a mode may have several of these lines, one entry each.
      c.Batch().ai_use.push_back(use);
    }},
    {"w_genspch", [](C& c) { for (i32& value : c.Weapon().gen_speech) value = c.Int(); }},
    {"w_b_shot", [](C& c) {
      s_GM_ShotEvent shot;
      // The flash time holds unless w_b_shot_flash follows.
      shot.time = c.Real(); shot.missile = static_cast<u32>(c.Int()); shot.spread = c.Angle(); shot.flash_time = 0.05f;
      c.Batch().shots.push_back(shot);
      c.has_shot = true;
    }},
    {"w_b_shot_snd", [](C& c) { const i32 normal = c.Int(), near = c.Int(); SetSounds(&c.Shot().sounds, normal, near, c.Int()); }},
    {"m_new", [](C& c) {
      const i32 id = c.Int();
      c.TellRepeated(id);
      if (!GM_weapons.NewMissileType(static_cast<u32>(id))) {
        c.ShowError("error - m_new %d", id);
        return;
      }
      c.missile = GM_weapons.GetMissileType(static_cast<u32>(id));
      // Set anew at each m_new, for missiles that leave out these keywords.
      c.missile->drop_ext = 0; c.missile->piercing = 2; c.missile->piercing_range = 3;
      c.missile->object_value = 1; c.missile->moment = 2;
    }},
    {"m_damage", [](C& c) {
      s_GM_MissileType& m = c.Missile();
      m.damage = c.Real(); m.damage_factor = c.Real(); m.object_value = c.Real();
    }},
    {"m_fly", [](C& c) { c.Missile().range = c.Real(); c.Missile().speed = c.Real(); }},
    {"m_dropext", [](C& c) { c.Missile().drop_ext = static_cast<i32>(c.Index("m_dropext", 3)); }},
    {"m_trace", [](C& c) { c.Missile().trace = c.Index("m_trace", s_GM_TracerSettings::STYLES); }},
    {"m_moment", [](C& c) { c.Missile().moment = c.Real(); c.Missile().hit_impulse = c.Real(); }},
    {"w_b_camshock", [](C& c) { c.ReadShock(&c.Batch().cam_shock[0]); }},
    {"w_b_camshock_aim", [](C& c) { c.ReadShock(&c.Batch().cam_shock[1]); }},
    {"m_group", [](C& c) { c.Missile().group = c.Int(); }},
    {"m_piercing", [](C& c) {
      const float least = c.Real();
      // Written as least and most, kept as least and width: 2 5 becomes 2 and 3, the same as the
      // defaults of m_new.
      c.Missile().piercing = least; c.Missile().piercing_range = c.Real() - least;
    }},
    {"w_b_new_butthit", [](C& c) {
      c.has_shot = false;
      if (!c.weapon) return;
      // A second such line starts again with an empty block.
      c.weapon->butt_hit = std::make_unique<s_GM_WeapBatch>();
      c.target = e_Target::butt_hit;
    }},
    {"w_b_trace", [](C& c) { c.Batch().tracers = c.Int(); }},
    {"w_b_new_bayonet", [](C& c) {
      c.has_shot = false;
      // The bayonet has to exist already, so w_bayonet must stand before this keyword.
      if (!c.Weapon().bayonet) {
        c.ShowError("w_b_new_bayonet - no bayonet defined tweap_id: %d", c.Weapon().id);
        return;
      }
      c.Weapon().bayonet->thrust = {};
      // Batch reaches the bayonet through `weapon`, so without a valid weapon the target must stay
      // as it is.
      if (c.weapon) c.target = e_Target::bayonet;
    }},
    {"w_bayonet", [](C& c) {
      // An existing bayonet is kept, so a repeated line changes the four times and leaves its
      // thrust alone.
      if (!c.Weapon().bayonet) c.Weapon().bayonet = std::make_unique<s_GM_Bayonet>();
      s_GM_Bayonet& bayonet = *c.Weapon().bayonet;
      bayonet.mount_time = c.Real(); bayonet.unmount_time = c.Real();
      bayonet.mounted_delay = c.Real(); bayonet.removed_delay = c.Real();
    }},
    {"w_mag_reload", [](C& c) {
      const i32 index = c.Int();
      const float time = c.Real();
      const u8 rounds = static_cast<u8>(c.Int());
      if (index < 0 || index > 1) {
        c.ShowError("w_mag_reload error");
        return;
      }
      s_GM_Magazine& magazine = c.Weapon().magazines[index];
      // The list has a fixed length, so a step beyond it is told and dropped instead of written
      // past the end.
      if (magazine.step_count == s_GM_Magazine::STEPS) {
        c.Error(LOG_ERROR, "w_mag_reload: too many steps, line %d", c.line);
        return;
      }
      // Steps are added in the order of the text, each with its time and its rounds.
      magazine.step_time[magazine.step_count] = time; magazine.step_rounds[magazine.step_count++] = rounds;
    }},
    {"w_mp", [](C& c) { for (const u32 flag : {WTF_MP1, WTF_MP2, WTF_MP3}) SetFlag(&c.Weapon().flags, flag, c.Int() != 0); }},
    {"w_pickinfo", [](C& c) { for (i32& value : c.Weapon().pick_info) value = c.Int(); }},
    {"w_tracer", [](C&) {}},
    {"w_flashrot", [](C& c) { c.Weapon().flash_turn = c.Angle(); }},
    {"w_b_shot_flash", [](C& c) { c.Shot().flash_time = c.Real(); }},
    {"w_b_shot_force_move", [](C& c) { c.ReadRecoil(RECOIL_MOVE); }},
    {"w_aimswing", [](C& c) {
      // The numbers go in pairs, angle and period for each of the three, with the limit at the
      // end.
      for (int i = 0; i < 3; i++) { c.Weapon().swing[i] = c.Angle(); c.Weapon().swing_period[i] = c.Real(); }
      c.Weapon().aim_hold_limit = c.Real();
    }},
    {"w_b_shot_light", [](C& c) { c.ReadLight(); }},
    {"w_hud", [](C& c) { c.ReadHud(0); }},
    {"w_obstacle", [](C& c) { c.Weapon().obstacle = c.Real(); }},
    {"w_b_shot_force_stand", [](C& c) { c.ReadRecoil(RECOIL_STAND); }},
    {"w_b_shot_force_crouch", [](C& c) { c.ReadRecoil(RECOIL_CROUCH); }},
    {"w_b_shot_force_lie", [](C& c) { c.ReadRecoil(RECOIL_PRONE); }},
    {"w_reload_signal", [](C& c) { c.Weapon().reload_signal = c.Real(); c.Weapon().signal_time = c.Real(); }},
    {"w_b_shot_force2_move", [](C& c) { c.ReadLongRecoil(RECOIL_MOVE); }},
    {"w_b_shot_force2_move_aim", [](C& c) { c.ReadLongRecoil(RECOIL_MOVE + 1); }},
    {"w_b_shot_force2_stand", [](C& c) { c.ReadLongRecoil(RECOIL_STAND); }},
    {"w_b_shot_force2_stand_aim", [](C& c) { c.ReadLongRecoil(RECOIL_STAND + 1); }},
    {"w_b_shot_force2_crouch", [](C& c) { c.ReadLongRecoil(RECOIL_CROUCH); }},
    {"w_b_shot_force2_crouch_aim", [](C& c) { c.ReadLongRecoil(RECOIL_CROUCH + 1); }},
    {"w_b_shot_force2_prone_aim", [](C& c) { c.ReadLongRecoil(RECOIL_PRONE + 1); }},
    {"a_ammotype_isweap", [](C& c) {
      const i32 id = c.Int(), given = c.Int();
      // Changes only this field of the ammunition's type and leaves what a_ammotype has read.
      if (s_GM_AmmoType* const type = GM_weapons.GetAmmoType(static_cast<u32>(id))) type->weapon = given;
      else c.Error(LOG_ERROR, "a_ammotype_isweap: %d is too much, line %d", id, c.line);
    }},
    {"w_ai_props", [](C& c) {
      c.Weapon().ai_weight = c.Real(); c.Weapon().ai_near = c.Real(); c.Weapon().ai_far = c.Real();
    }},
    {"w_noaim_zoom", [](C& c) { c.Weapon().hands_zoom = Ratio(1, c.Real(), 1); }},
    {"w_b_3pvanimonmove", [](C& c) { SetFlag(&c.Batch().flags, WBF_STANCE_ANIM, c.Int() != 0); }},
    {"w_movespd", [](C& c) { for (float& speed : c.Weapon().move_speed) speed = c.Real(); }},
    {"w_hud2", [](C& c) { c.ReadHud(1); }},
    {"qf_map", nullptr}, {"qf_map_team", nullptr},
};
