// The knocks and scrapes that the simulation plays itself.
#include <algorithm>

#include "engine/physics/world.h"
#include "engine/sound/controls.h"
#include "engine/sound/sectors.h"
#include "engine/sound/sounds.h"

namespace {
constexpr float PAUSE = 0.15f;  // between two sounds of one sound id
constexpr u32 PRIORITY = 0x800;

// Outlives the body: taken until the sound system releases it.
struct s_Knock {
  bool taken = false;
  c_Vector3 place;
  float volume = 0, frequency = 1;
};
// The address of an entry is the event that the sound system hands back, so the entries must never
// move; with all 64 taken, further knocks are dropped.
s_Knock knocks[64];

struct s_Quiet {
  u32 sound_id;
  float left;
};
std::vector<s_Quiet> quiet;

// Compares addresses before it reads anything, so a pointer from elsewhere gives null, as does a
// knock already released.
const s_Knock* Find(const void* ev) {
  const auto* knock = static_cast<const s_Knock*>(ev);
  const bool known = std::any_of(std::begin(knocks), std::end(knocks), [&](const s_Knock& k) { return &k == knock; });
  return known && knock->taken ? knock : nullptr;
}
}  // namespace

void TickContactSounds(float dt) {
  std::erase_if(quiet, [dt](s_Quiet& q) { return (q.left -= dt) <= 0; });
}

// Impulse sets the volume as a share of the material's loudest knock, 30 of 100 giving 0.3; speed
// sets the frequency, 5 giving 1.0 and 15 or more 1.2.
void PlayContactSound(TesmorBody& b, c_Vector3 point, float speed, float impulse) {
  const c_COM_ColMat& material = MaterialOf(b);
  const u32 sound = material.land_sound;
  if (!physics.sound_player || !sound) return;
  // Goes by the body's sound id, so another id may still sound within the pause.
  if (std::any_of(quiet.begin(), quiet.end(), [&](const s_Quiet& q) { return q.sound_id == b.sound_id; })) return;
  const auto knock = std::find_if(std::begin(knocks), std::end(knocks), [](const s_Knock& k) { return !k.taken; });
  if (knock == std::end(knocks)) return;
  *knock = {true, point, std::clamp(impulse / material.loudest_knock, 0.05f, 1.0f),
            std::clamp(0.9f + speed * 0.02f, 0.9f, 1.2f)};
  // Only after an entry was found, so a dropped knock silences nothing.
  quiet.push_back({b.sound_id, PAUSE});
  c_SNDEXT_SectorPtr* room = SNDEXT_CreateSectorPtrStatic(&b.pos);
  SNDS_PlaySound(static_cast<c_SNDS_Player*>(physics.sound_player), sound,
                 COM_SndCtrl_Create(&*knock, SND_CTRL_PHYSICS, 0), SND_CTRL_PHYSICS, nullptr,
                 SNDS_PLACED | SNDS_OWN_FREQ | SNDS_OWN_VOLUME | PRIORITY, room, 0);
  room->Release();
}

// Stays at the point of contact while the body moves on; out is untouched when the answer is
// false.
bool COM_Tesmor_Sounds_EventGetPosition(const void* ev, c_Vector3* out) {
  const s_Knock* knock = Find(ev);
  if (knock) *out = knock->place;
  return knock != nullptr;
}

bool COM_Tesmor_Sounds_EventGetVolume(const void* ev, float* out) {
  const s_Knock* knock = Find(ev);
  if (knock) *out = knock->volume;
  return knock != nullptr;
}

bool COM_Tesmor_Sounds_EventGetFrequency(const void* ev, float* out) {
  const s_Knock* knock = Find(ev);
  if (knock) *out = knock->frequency;
  return knock != nullptr;
}

// Frees the entry for the next knock, so ev must not be used after this.
void COM_Tesmor_Sounds_EventRelease(const void* ev) {
  if (const s_Knock* knock = Find(ev)) const_cast<s_Knock*>(knock)->taken = false;
}
