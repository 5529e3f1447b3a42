/*
 * Plays what the listener hears from the sound sector he is in, and keeps the table of door
 * sounds. Init reads definitions and loops into tables by id, and Tick then runs two timers over
 * them: one starts single sounds around the camera, the other renews the loops and the
 * environment. The list of current loops links the two sides, since TickLoops replaces it and
 * GetLoopWeight answers from it.
 */
#include "game/scene/sound/sector_sounds.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "base/format.h"
#include "base/random.h"
#include "engine/files/ini.h"
#include "engine/render/i3d_driver.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"

c_GAM_SectorSounds GAM_sector_sounds;
c_GAM_DoorSounds GAM_door_sounds;

constexpr u32 MOST_SOUNDS = 32, MOST_LOOPS = 2;
constexpr float RANDOM_PAUSE = 5, LOOP_PAUSE = 0.1f;  // seconds

// ---- reading ini files ----

template <class T>
static bool Read(const s_COM_IFB& ini, const std::string& group, const char* key, int n, T* out) {
  return COM_IFB_GetNumber(&ini, group.c_str(), key, n, out);
}

// Groups are numbered from 1; a number that the file has no place for is left out.
template <class F>
static void ReadNumbered(const char* path, F read) {
  s_COM_IFB ini;
  if (!COM_IFB_InitOptional(&ini, path)) return;
  // The number of groups bounds the ids: with 4 groups, 1 to 3 are accepted, while 0 and 4 are
  // skipped. Tables of this size can thus be indexed by any id passed on.
  const u32 n = static_cast<u32>(ini.groups.size());
  std::set<u32> known;
  for (const s_COM_IFB_Group& group : ini.groups) {
    u32 id = 0;
    if (!Read(ini, group.name, "ID", 0, &id) || !id || id >= n) continue;
    // A repeated number is reported but read nevertheless, so the later group replaces the earlier
    // one.
    if (!known.insert(id).second)
      COM_IFB_Complain(&ini, group.name.c_str(), "ID", FMT_Text("another group has the number %d already", id));
    read(ini, group.name, id, n);
  }
  COM_IFB_Release(&ini);
}

// ---- rooms ----

void c_GAM_SectorSounds::Init() {
  Release();
  ReadNumbered("ini\\sectorsound.ini", [this](const s_COM_IFB& ini, const std::string& group, u32 id, u32 n) {
    definitions.resize(n);
    s_Definition& d = definitions[id];
    // Clears what an earlier group with this number left; its sounds would otherwise stay in the
    // list in front of the new ones.
    d = {};
    Read(ini, group, "radius_start", 0, &d.radius);
    float end = 0;
    // Leaving early, here or below, keeps the sound list empty, and TickRandomSounds then plays
    // nothing for this preset.
    if (!Read(ini, group, "radius_end", 0, &end)) return;
    // From 10 to 25 the range is 15. An end below the start gives 0, so that each sound is placed
    // at the start radius.
    d.radius_range = std::max(end - d.radius, 0.0f);
    if (!Read(ini, group, "time_min", 0, &d.pause) || !Read(ini, group, "rnd_time", 0, &d.pause_random)) return;
    const u32 sounds =
        std::min(static_cast<u32>(COM_IFB_GetGroupKeyNumParams(&ini, group.c_str(), "playsound")), MOST_SOUNDS);
    for (u32 i = 0, sound = 0; i < sounds; i++)
      if (Read(ini, group, "playsound", static_cast<int>(i), &sound)) d.sounds.push_back(sound);
  });
  ReadNumbered("ini\\sectorloop.ini", [this](const s_COM_IFB& ini, const std::string& group, u32 id, u32 n) {
    loop_sounds.resize(n);
    Read(ini, group, "value", 0, &loop_sounds[id]);
  });
}

void c_GAM_SectorSounds::Release() { *this = {}; }

void c_GAM_SectorSounds::Tick(float dt, c_SNDEXT_SectorPtr* listener) {
  // Without a listener both timers stand still.
  if (!listener) return;
  random_timer -= dt;
  if (random_timer < 0) TickRandomSounds(listener);
  loop_timer -= dt;
  if (loop_timer <= 0) TickLoops(listener);
}

// Alarm goes before calm, and without information on the player the normal preset is used.
static u32 PresetNow(const s_ISNDSEC_Sector& sector) {
  s_SNDS_DbgPlayer player{};
  if (!SNDS_Debug_GetPlayerInfo(COM_SndExt_GetPlayer(SND_WORLD), &player)) return sector.normal;
  return player.alarm ? sector.alarm : player.calm ? sector.calm : sector.normal;
}

void c_GAM_SectorSounds::TickRandomSounds(const c_SNDEXT_SectorPtr* listener) {
  // Set before the checks, so that a room without sounds is looked at again after 5 seconds and
  // not on each tick.
  random_timer = RANDOM_PAUSE;
  const s_ISNDSEC_Sector* sector = listener->GetSector();
  if (!sector || !I3D_driver) return;
  const u32 preset = PresetNow(*sector);
  if (!preset || preset >= definitions.size()) return;
  const s_Definition& d = definitions[preset];
  // A pause of zero would start a sound on every tick.
  if (!(d.pause > 0) || d.sounds.empty()) return;
  const auto share = [this] { return static_cast<float>(chance.Next()) / 0x7FFF; };
  // With a pause of 20, a random part of 10 and a share of 0.5 the next sound comes after 25
  // seconds.
  random_timer = share() * d.pause_random + d.pause;
  const u32 sound = d.sounds[static_cast<u32>(chance.Next()) % d.sounds.size()];
  // A radius of 10 with a range of 15 and a share of 0.5 gives 17.5. The sound lies on a ring
  // around the camera, at the camera's height.
  const float angle = share() * 2 * PI, distance = share() * d.radius_range + d.radius;
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  const c_Vector3 at = camera.pos + c_Vector3(std::cos(angle), std::sin(angle), 0) * distance;
  SNDS_PlaySound(COM_SndExt_GetPlayer(SND_WORLD), sound, COM_SndCtrl_Create(&at, SND_CTRL_POS, 0), SND_CTRL_POS,
                 nullptr, SNDS_PLACED | SNDS_PRIO_AMBIENCE, nullptr, 0);
}

void c_GAM_SectorSounds::TickLoops(const c_SNDEXT_SectorPtr* listener) {
  loop_timer = LOOP_PAUSE;
  std::vector<s_Loop> wanted;
  const auto add = [&](const s_ISNDSEC_Sector* sector, float weight) {
    const u32 id = sector ? sector->loop : 0;
    if (!id || id >= loop_sounds.size() || !loop_sounds[id] || wanted.size() >= MOST_LOOPS) return;
    const u32 sound = loop_sounds[id];
    if (std::none_of(wanted.begin(), wanted.end(), [sound](const s_Loop& l) { return l.sound == sound; }))
      wanted.push_back({sound, weight});
  };
  const s_ISNDSEC_Sector* sector = listener->GetSector();
  // The listener's own room comes first with full weight. If the neighbour has the same loop, the
  // duplicate is dropped and the weight stays 1.
  add(sector, 1);
  float weight = 0, blend = 0;
  const s_ISNDSEC_Sector* neighbour = listener->GetLoopNeighbour(&weight);
  add(neighbour, weight);

  std::vector<u32> started;
  // Compared with the old list, so it must be done before that is replaced. A loop that goes on is
  // not started again and merely gets its new weight.
  for (const s_Loop& loop : wanted)
    if (std::ranges::find(loops, loop.sound, &s_Loop::sound) == loops.end()) started.push_back(loop.sound);
  loops = std::move(wanted);  // first: a new sound asks for its weight at once
  for (u32 sound : started)
    SNDS_PlaySound(COM_SndExt_GetPlayer(SND_WORLD), sound, COM_SndCtrl_Create(uptr{sound}, SND_CTRL_LEVEL_LOOP, 0),
                   SND_CTRL_LEVEL_LOOP, nullptr, SNDS_OWN_VOLUME | SNDS_PRIO_LEVEL_LOOP, nullptr, 0);

  s_SNDS_Environment chosen;
  // A room chosen elsewhere overrides the sectors' environment, but the loops above are already
  // dealt with.
  if (COM_SndExt_GetRoom(&chosen)) return void(SNDS_SetEnvironment(chosen.a, chosen.b, chosen.blend));
  const s_ISNDSEC_Sector* other = listener->GetEnvNeighbour(&blend);
  const u32 env = sector ? sector->env : 0;
  // A blend of 0 gives 1 and a blend of 1 gives 0.5, so the listener's own room keeps at least
  // half. Without a neighbour the same environment stands on both sides.
  SNDS_SetEnvironment(env, other ? other->env : env, 1 - 0.5f * blend);
}

// A loop that has left the list gets 0 here; TickLoops itself does not stop it.
float c_GAM_SectorSounds::GetLoopWeight(u32 sound) const {
  for (const s_Loop& loop : loops)
    if (loop.sound == sound) return loop.weight;
  return 0;
}

// ---- doors ----

void c_GAM_DoorSounds::Load(const char* path) {
  Release();
  s_COM_IFB ini;
  if (!COM_IFB_InitOptional(&ini, path)) return;
  for (const s_COM_IFB_Group& group : ini.groups) {
    s_GAM_DoorSound sound;
    sound.name = group.name;
    static constexpr const char* KEYS[] = {"handle", "locked", "move", "slam"};
    // The keys stand in the order of e_GAM_DoorSound, whose values index the array. A missing key
    // leaves 0.
    for (u32 i = 0; i < std::size(KEYS); i++) Read(ini, group.name, KEYS[i], 0, &sound.sound[i]);
    const auto values = [&](const char* key, std::initializer_list<float*> to) {
      // With a wrong number of values none is read, so the defaults stay together.
      if (COM_IFB_GetGroupKeyNumParams(&ini, group.name.c_str(), key) != static_cast<int>(to.size())) return false;
      int n = 0;
      for (float* value : to) Read(ini, group.name, key, n++, value);
      return true;
    };
    // Without its six values the moving sound is given up. The slam sound below keeps its number
    // even if its two values are missing.
    if (!values("moveprops", {&sound.pitch_factor, &sound.highest_pitch, &sound.lowest_pitch, &sound.full_volume_speed,
                              &sound.zero_volume_speed, &sound.start_speed}))
      sound.sound[DOOR_SND_MOVE] = 0;
    values("slamprops", {&sound.slam_full_speed, &sound.slam_lowest_speed});
    sounds.push_back(std::move(sound));
  }
  COM_IFB_Release(&ini);
}

void c_GAM_DoorSounds::Release() { sounds.clear(); }

// An unknown or null name leads to the first group of the file. With nothing loaded, Get answers
// null for that index.
u32 c_GAM_DoorSounds::FindByName(const char* name) const {
  for (u32 i = 0; name && i < sounds.size(); i++)
    if (sounds[i].name == name) return i;
  return 0;
}
