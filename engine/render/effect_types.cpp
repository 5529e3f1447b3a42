// "ini\teff.ini", group "effects": number = name[, look]. Without a look the name says which one is meant ("blood far"
// looks like blood).
#include "engine/render/effect_types.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "base/format.h"
#include "engine/files/ini.h"
#include "engine/render/particles.h"

// Indexed by effect number. Loading fills from 1 upwards and leaves slot 0 empty. Each slot owns
// its `sub` array, which Fill allocates and TEF_Release frees.
s_TEFF teff[200];

namespace {

// Sets only what the tables below vary; the remaining fields, such as spread, dir and life_random,
// keep the defaults of s_TEFFSub.
s_TEFFSub Part(const char* name, u32 count, float life, float size, float grow, float speed, float gravity, float drag,
               u32 from, u32 to, u32 glow = 0) {
  s_TEFFSub s;
  FMT_8(s.name, sizeof s.name, "%s", name);
  s.count = count;
  s.life = life;
  s.size = size;
  s.grow = grow;
  s.speed = speed;
  s.gravity = gravity;
  s.drag = drag;
  s.colour = from;
  s.colour2 = to;
  s.glow = glow;
  return s;
}

s_TEFFSub Upwards(s_TEFFSub s) {
  s.spread = 0.35f;
  s.dir = {0, 0, 2};
  return s;
}

struct s_Look {
  const char* name;
  std::vector<s_TEFFSub> parts;
};

// Built on the first call and kept from then on, so references to its entries stay good. The order
// matters: FindLook takes the first match, and entry 0 is the fallback of LookOfNumber.
const std::vector<s_Look>& Looks() {
  static const std::vector<s_Look> looks = {
      {"dust",
       {Part("cloud", 7, 0.9f, 0.12f, 0.7f, 0.9f, 0.3f, 2, 0xB0A89878, 0x00A89878),
        Part("chips", 8, 0.5f, 0.03f, 0, 3.2f, 9.8f, 0.2f, 0xFF6E6250, 0xC06E6250)}},
      {"splash",
       {Part("drops", 16, 0.7f, 0.06f, 0.02f, 2.8f, 9.8f, 0.3f, 0xD0DCE8EE, 0x40DCE8EE),
        Part("foam", 5, 0.8f, 0.25f, 0.8f, 0.4f, 0, 2, 0x90E8F0F4, 0x00E8F0F4)}},
      {"explosion",
       {Part("flash", 1, 0.14f, 2.6f, 8, 0, 0, 0, 0xFFFFE8B0, 0x00FFB040, 1),
        Part("fire", 24, 0.5f, 0.9f, 2.6f, 5, -1, 3, 0xB0FF8430, 0x00C03008, 1),
        Part("smoke", 26, 3.2f, 0.9f, 1.2f, 4.4f, -0.9f, 1.6f, 0xB03C3834, 0x00605C58),
        Upwards(Part("earth", 18, 1.3f, 0.5f, 1.1f, 9, 7, 1, 0xE0564838, 0x00706048)),
        Part("clods", 26, 1.6f, 0.12f, 0, 10, 9.8f, 0.2f, 0xFF2E2620, 0xFF2E2620)}},
      {"blood",
       {Part("mist", 5, 0.4f, 0.1f, 0.6f, 0.7f, 1, 2, 0xA0801410, 0x00601010),
        Part("drops", 9, 0.6f, 0.035f, 0, 2, 9.8f, 0.3f, 0xFF6A0C08, 0xFF4A0806)}},
      {"smoke", {Part("cloud", 6, 3, 0.5f, 0.5f, 0.5f, -0.5f, 0.8f, 0x90706C68, 0x00808080)}},
      {"fire",
       {Upwards(Part("flames", 4, 0.8f, 0.5f, -0.4f, 1.6f, -1.5f, 0.8f, 0x60FF7020, 0x00D03008, 1)),
        Upwards(Part("smoke", 1, 2.2f, 0.3f, 0.6f, 1.6f, -1, 0.5f, 0x30403C38, 0x00505050))}},
      {"sparks", {Part("sparks", 14, 0.4f, 0.03f, 0, 4.5f, 9.8f, 0.2f, 0xFFFFE090, 0x80FF6010, 1)}},
      {"glass", {Part("splinters", 22, 0.7f, 0.025f, 0, 2.8f, 9.8f, 0.2f, 0xE0E4F2F6, 0x90C8DCE4)}},
      {"muzzle",
       {Part("flash", 2, 0.05f, 0.35f, 1, 0.3f, 0, 0, 0xFFFFE0A0, 0x40FFA040, 1),
        Part("smoke", 2, 0.5f, 0.1f, 0.4f, 0.4f, -0.3f, 1, 0x50B0B0A8, 0x00B0B0A8)}},
  };
  return looks;
}

// Looks for each table name anywhere inside the text, with case counting. The table order decides
// when several fit: "fire sparks" gives fire, since fire stands before sparks. The result may be
// `otherwise` itself, so that must outlive the use of it.
const s_Look& FindLook(const std::string& text, const s_Look& otherwise) {
  for (const s_Look& look : Looks())
    if (text.find(look.name) != std::string::npos) return look;
  return otherwise;
}

// What the game asks for by number: hits on bodies and blasts; everything else is dust.
const s_Look& LookOfNumber(u32 type) {
  if (type == 6 || (type >= 10 && type <= 15)) return FindLook("blood", Looks()[0]);
  if (type >= 51 && type <= 53) return FindLook("explosion", Looks()[0]);
  return Looks()[0];
}

// Replaces the slot's parts with its own copy of the look, so the shared table is never handed out
// for change. The old array goes first, or filling a slot twice would leak it.
void Fill(u32 type, const std::string& name, const s_Look& look) {
  s_TEFF& t = teff[type];
  delete[] t.sub;
  FMT_8(t.name, sizeof t.name, "%s", name);
  t.nsub = static_cast<u32>(look.parts.size());
  t.sub = new s_TEFFSub[t.nsub];
  std::copy(look.parts.begin(), look.parts.end(), t.sub);
  t.repeat = 0;
  // The longest time that a particle of any part can live. A part with life 2 and life_random 0.5
  // counts as 3.
  for (const s_TEFFSub& s : look.parts) t.repeat = std::max(t.repeat, s.life * (1 + s.life_random));
}

}  // namespace

void TEF_Load() {
  TEF_Release();
  s_COM_IFB ini;
  const bool read = COM_IFB_Init(&ini, "ini\\teff.ini");
  // A failed read without an error text stays silent, and the built-in looks below take over.
  if (!read && !ini.error.empty()) COM_IFB_ShowError(&ini, "ini\\teff.ini");
  for (u32 type = 1; type < std::size(teff); type++) {
    const std::string key = FMT_Text("%u", type);
    char name[32] = {}, look[32] = {};
    // A number without an entry or with an empty name gets the built-in look, and that look's name
    // as its own.
    if (!read || !COM_IFB_GetGroupKeyNthParam(&ini, "effects", key.c_str(), 0, name, sizeof name) || !*name) {
      Fill(type, LookOfNumber(type).name, LookOfNumber(type));
      continue;
    }
    COM_IFB_GetGroupKeyNthParam(&ini, "effects", key.c_str(), 1, look, sizeof look);
    // A given look goes before the name, and the number decides when neither is known. Number 12
    // named "hit" becomes blood, but with the look "sparks" it becomes sparks.
    Fill(type, name, FindLook(*look ? look : name, LookOfNumber(type)));
  }
  COM_IFB_Release(&ini);
}

void TEF_Release() {
  for (s_TEFF& t : teff) {
    delete[] t.sub;
    // Clears the freed pointer along with the rest, because Fill deletes `sub` again at the next
    // load.
    t = {};
  }
}
