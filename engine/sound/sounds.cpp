/*
 * Runs the sounds of the players from the play call to the end. A play call builds an s_SND_Active
 * and hands it to ACT_Start, which queues it as waiting; Render then asks the player's callback on
 * each tick, moves the time on and ends what is over. Ending only marks a sound and sends the stop
 * query; Sweep deletes it once no loop walks the player's list, which `walking` counts. The Hear
 * functions turn live sounds into gains and positions, using the volume options and the hearing
 * ratio kept here.
 */
#include "engine/sound/sounds.h"

#include <algorithm>
#include <utility>

#include "base/format.h"
#include "engine/files/text_lines.h"
#include "engine/sound/active_sounds.h"
#include "engine/sound/controls.h"
#include "engine/sound/file_lengths.h"
#include "engine/sound/sectors.h"
#include "engine/sound/sound_tables.h"

namespace {

constexpr size_t MAX_SOUNDS = 1024;  // of one player
constexpr size_t MAX_HISTORY = 4096;

bool g_sounds_run = false;
s_SNDS_InitData g_init = {0, 0, 0, 32};
s_SNDS_OptionsParams g_options = {100, 100, 100, 0, 0};
s_SNDS_WorldParams g_world = {};
s_SNDS_Environment g_environment = {};
float g_hearable = 1.0f;
std::vector<s_PLT_Sound> g_history;

float Clamp(float v, float low, float high) { return v > low ? std::min(v, high) : low; }  // no number gives `low`

std::unique_ptr<s_SND_Active> MakeSound(u32 type, void* source, uintptr_t kind, const void* owner, u32 flags,
                                        c_SNDEXT_SectorPtr* sector) {
  auto sound = std::make_unique<s_SND_Active>();
  sound->info.type = type;
  sound->info.kind = kind;
  sound->info.owner = owner;
  sound->info.flags = flags;
  sound->source = source;
  sound->sector = sector;
  // The sound holds its own reference, which c_SNDS_Player::End gives back. A sound made here must
  // therefore go through ACT_Start, which ends even the refused ones.
  if (sector) sector->AddRef();
  return sound;
}

// Controls of some kinds want to know what plays on them.
void TellControl(const c_SNDS_Player* player, const s_SND_Active& sound) {
  const uintptr_t kind = sound.info.kind;
  if (player && player->number < 0) return;  // sources of editors are no controls
  // The cast below rests on this test: source is a void pointer whose type only the kind tells. A
  // null player means the world and gets this far.
  if (!sound.source || (kind != SND_CTRL_PATH && kind != SND_CTRL_EMITTER)) return;
  auto* ctrl = static_cast<s_SndCtrl*>(sound.source);
  ctrl->max_dist = sound.distance;
  ctrl->sound = sound.info.sound;
}

// Without a recording nothing starts, but the source still gets its end.
bool PlayFile(c_SNDS_Player* player, const std::string& file, std::unique_ptr<s_SND_Active> sound) {
  sound->file = file;
  if (file.empty()) {
    LOG_BadFile(sound->info.name.c_str(), "no such speech");
    sound->info.state = PLT_SOUND_ENDED;
  } else {
    sound->info.length_ms = PLT_SND_FileLength(file.c_str());
  }
  return ACT_Start(player, std::move(sound));
}

float GetTypeVolume(const s_SND_Active& sound) {
  const u32 percent = sound.info.type == PLT_MUSIC ? g_options.music
                      : sound.IsSpeech()           ? g_options.speech
                                                   : g_options.sfx;
  return std::min(percent, 100u) / 100.0f;
}

float GetReactionVolume(const s_SND_Active& sound) {
  if (!PLR_HasFight()) return 1;
  return sound.reaction & SNDS_FIGHT_MUCH_QUIETER ? 0.2f : sound.reaction & SNDS_FIGHT_QUIETER ? 0.6f : 1;
}

bool IsPlaced(const s_SND_Active& sound) {
  return sound.info.flags & SNDS_PLACED && !(sound.info.flags & SNDS_AT_LISTENER);
}

// Full up to a tenth of the hearing distance, silent at its end.
float GetDistanceVolume(const s_SND_Active& sound, const c_Vector3& pos) {
  const float reach = sound.distance * g_hearable;
  const float distance = pos.Dist(PLR_GetListener().pos);
  // Written as a negation so that a distance that is no number is silent too. It also returns for
  // a reach of 0, before the division. With a reach of 50, the sound is full up to 5, half at 27.5
  // and gone at 50.
  if (!(distance < reach)) return 0;
  return distance <= reach * 0.1f ? 1 : (reach - distance) / (reach * 0.9f);
}

s_SND_Heard Hear(const c_SNDS_Player& player, const s_SND_Active& sound) {
  s_SND_Heard out;
  out.number = sound.number;
  out.file = &sound.file;
  out.pos = {sound.answer.pos[0], sound.answer.pos[1], sound.answer.pos[2]};
  out.is_placed = IsPlaced(sound);
  // Also what sounds at the ear itself, as one's own steps and shots do, and what is all around.
  out.has_room = sound.info.flags & SNDS_PLACED || sound.info.kind == SND_CTRL_LEVEL_LOOP;
  out.is_loop = sound.info.loop;
  out.repeat = sound.repeat;
  out.is_running = sound.info.state == PLT_SOUND_PLAYING && player.state == e_PlayerState::playing;
  out.priority = sound.info.flags & SNDS_PRIORITY;
  out.elapsed = sound.elapsed;
  out.freq = sound.answer.freq;
  out.gain = GetTypeVolume(sound) * GetReactionVolume(sound) * sound.answer.volume * sound.volume;
  if (player.number >= 0) out.gain *= PLT_SND_PlayerGain(player.number);
  if (!out.is_placed) return out;
  out.gain *= GetDistanceVolume(sound, out.pos);
  const s_SND_Listener& listener = PLR_GetListener();
  // The way through the sectors is worked out only for what can be heard; otherwise passed and
  // seems keep their defaults. The share that gets through stays apart from the gain until
  // Describe multiplies them.
  if (out.gain > 0) out.passed = SEC_Hear(out.pos, sound.sector, listener.pos, listener.sector, &out.seems);
  return out;
}

s_PLT_Sound Describe(const c_SNDS_Player& player, const s_SND_Active& sound) {
  const s_SND_Heard heard = Hear(player, sound);
  s_PLT_Sound out = sound.info;
  out.player = player.number;
  out.pos = heard.pos;
  out.freq = heard.freq;
  out.elapsed_ms = static_cast<u32>(sound.elapsed * 1000);
  out.gain = heard.gain * heard.passed;
  return out;
}

}  // namespace

// --- players' work on their sounds

bool c_SNDS_Player::Ask(s_SND_Active* sound, u32 query) {
  s_SNDS_CBOut out;
  const bool result = !callback || callback(query, sound->source, sound->info.kind, &out);
  out.volume = Clamp(out.volume, 0, 1);
  out.freq = Clamp(out.freq, 0.05f, 20);  // a sound that stands still would never end
  // Start and stop queries leave the stored answer alone, so position and volume stay those of the
  // last tick.
  if (!(query & (SNDS_ASK_START | SNDS_ASK_STOP))) sound->answer = out;
  return result;
}

void c_SNDS_Player::End(s_SND_Active* sound) {
  if (sound->info.state == PLT_SOUND_ENDED) return;
  // The state changes before the callback runs, so a callback that ends the same sound again
  // returns at once and the stop query goes out once.
  sound->info.state = PLT_SOUND_ENDED;
  Ask(sound, SNDS_ASK_STOP);
  sound->source = nullptr;
  if (sound->sector) sound->sector->Release();
  sound->sector = nullptr;
}

void c_SNDS_Player::EndAll() {
  // While walking is above 0, Sweep deletes nothing, so a callback that stops or starts sounds
  // can't shift the entries under the loop. Sounds added meanwhile lie beyond n and are left
  // alone.
  walking++;
  for (size_t i = 0, n = sounds.size(); i < n; i++) End(sounds[i].get());
  walking--;
  Sweep();
}

void c_SNDS_Player::Sweep() {
  if (walking) return;
  std::erase_if(sounds, [](const auto& sound) { return sound->info.state == PLT_SOUND_ENDED; });
}

void c_SNDS_Player::Tick(s_SND_Active* sound, float dt) {
  s_PLT_Sound& info = sound->info;
  if (info.state == PLT_SOUND_WAITING) {
    const u32 unwanted = PLR_HasFight() ? SNDS_PEACE_ONLY : SNDS_FIGHT_ONLY;
    // A sound unwanted in the present state of fight is ended without the start query, yet End
    // still sends the stop query for it.
    if (sound->reaction & unwanted || !Ask(sound, SNDS_ASK_START)) return End(sound);
    if (info.state == PLT_SOUND_ENDED) return;  // the callback stopped it
    info.state = PLT_SOUND_PLAYING;
  }
  u32 query = 0;
  if (info.flags & SNDS_PLACED) query |= SNDS_ASK_POS;
  if (info.flags & SNDS_OWN_VOLUME) query |= SNDS_ASK_VOLUME;
  if (info.flags & SNDS_OWN_FREQ) query |= SNDS_ASK_FREQ;
  // Asked on each tick, even with an empty query, because the callback can end the sound by
  // refusing.
  if (!Ask(sound, query)) return End(sound);
  // The nearest place of a path is now in one room, now in another.
  if (info.kind == SND_CTRL_PATH && sound->sector)
    sound->sector->Move({sound->answer.pos[0], sound->answer.pos[1], sound->answer.pos[2]});
  // elapsed counts seconds of the recording, not of the clock: at freq 2, one second adds 2. With
  // length_ms 1500 and repeat 2 the sound ends at 3.0; without a loop, a length of 0 ends on its
  // first tick.
  sound->elapsed += dt * sound->answer.freq;
  if (!info.loop && sound->elapsed >= info.length_ms * 0.001 * sound->repeat) End(sound);
}

void c_SNDS_Player::Render(float dt) {
  walking++;
  for (size_t i = 0, n = sounds.size(); i < n; i++)  // what starts meanwhile waits for the next frame
    if (sounds[i]->info.state != PLT_SOUND_ENDED) Tick(sounds[i].get(), dt);
  walking--;
  Sweep();
}

bool ACT_Start(c_SNDS_Player* player, std::unique_ptr<s_SND_Active> sound) {
  if (!player) player = COM_SndExt_GetPlayer(SND_WORLD);
  const bool refused =
      sound->info.state == PLT_SOUND_ENDED || !player || player->gone || player->sounds.size() >= MAX_SOUNDS;
  if (refused) {
    // End ignores sounds already ended, so the state goes back to waiting first; otherwise no stop
    // query would go out and the sector reference would not be released.
    sound->info.state = PLT_SOUND_WAITING;
    c_SNDS_Player nobody;
    if (!player) COM_SndCtrl_Release(sound->source);  // no callback is there to do it
    (player ? player : &nobody)->End(sound.get());
    return false;
  }
  sound->info.player = player->number;
  sound->number = ACT_NextNumber();
  // Recorded when queued, so the history also holds sounds that are refused later, at their first
  // tick.
  ACT_Record(sound->info);
  player->sounds.push_back(std::move(sound));
  return true;
}

template <class F>
static void EndWhere(F is_meant) {
  // Both loops go by index because callbacks may start sounds or change the list of players, which
  // could break iterators.
  for (size_t p = 0; p < PLR_GetAll().size(); p++) {
    c_SNDS_Player* player = PLR_GetAll()[p];
    player->walking++;
    for (size_t i = 0, n = player->sounds.size(); i < n; i++)
      if (is_meant(*player->sounds[i])) player->End(player->sounds[i].get());
    player->walking--;
    player->Sweep();
  }
}

void ACT_EndSlot(i32 slot) {
  // Sounds took their slot from their entry; those of the global database carry -1 and play on.
  EndWhere([=](const s_SND_Active& sound) { return sound.slot == slot; });
}

void COM_SndExt_EndOwner(const void* owner) {
  // A null owner matches every sound that has none.
  EndWhere([=](const s_SND_Active& sound) { return sound.info.owner == owner; });
}

void ACT_Record(const s_PLT_Sound& sound) {
  // At the limit the older half goes in one step: 4096 records shrink to 2048 before the new one
  // is added.
  if (g_history.size() >= MAX_HISTORY) g_history.erase(g_history.begin(), g_history.begin() + MAX_HISTORY / 2);
  g_history.push_back(sound);
}

void ACT_ForgetAll() { g_history.clear(); }

u64 ACT_NextNumber() {
  static u64 last = 0;
  return ++last;
}

// --- calls

bool SNDS_PlaySound(c_SNDS_Player* player, u32 id, void* source, uintptr_t kind, const void* owner, u32 flags,
                    c_SNDEXT_SectorPtr* sector, u32 repeat) {
  auto sound = MakeSound(PLT_SOUND, source, kind, owner, flags, sector);
  sound->info.sound = id;
  sound->repeat = std::max(repeat, 1u);
  s_SND_Entry* asked = TAB_Find(id);
  // A member is drawn once, here, and kept for every repeat. info.sound stays the id asked for,
  // while file, length, volume and distance are those of the member.
  s_SND_Entry* entry = asked ? TAB_ChooseMember(asked) : nullptr;
  if (!entry) {
    // Id 0 is passed over without a message, but it still goes through ACT_Start so that its
    // source is told of the end.
    if (id) LOG_BadFile("sound", FMT_Text("%d is in no database", id));
    sound->info.state = PLT_SOUND_ENDED;
    TellControl(player, *sound);
    return ACT_Start(player, std::move(sound));
  }
  sound->file = entry->file;
  sound->info.name = entry->file;
  sound->info.length_ms = TAB_GetLength(entry);
  sound->info.loop = entry->flags & SNDS_LOOPED && sound->info.length_ms;  // a missing recording ends at once
  sound->slot = entry->slot;
  sound->reaction = entry->flags;
  sound->volume = entry->volume;
  sound->distance = entry->distance;
  TellControl(player, *sound);
  const u32 priority = flags & SNDS_PRIORITY;
  const bool in_world = !player || player->number == SND_WORLD;
  const bool is_fight = priority == SNDS_PRIO_FLYBY || priority == SNDS_PRIO_SHOT || priority == SNDS_PRIO_BLAST;
  // Noted before ACT_Start, so a shot is noted even when the player refuses the sound.
  if (in_world && is_fight) PLR_NoteShot();
  return ACT_Start(player, std::move(sound));
}

bool SNDS_PlayGenSpeech(c_SNDS_Player* player, const char* name, void* source, uintptr_t kind, const void* owner,
                        u32 flags, c_SNDEXT_SectorPtr* sector) {
  auto sound = MakeSound(PLT_GEN_SPEECH, source, kind, owner, flags, sector);
  sound->info.name = name ? name : "";
  return PlayFile(player, TAB_FindGenSpeech(name), std::move(sound));
}

bool SNDS_PlayVoiceOver(c_SNDS_Player* player, u32 text_id, void* source, uintptr_t kind, uintptr_t owner, u32 flags,
                        c_SNDEXT_SectorPtr* sector) {
  auto sound = MakeSound(PLT_VOICE_OVER, source, kind, reinterpret_cast<const void*>(owner), flags, sector);
  sound->info.sound = text_id;
  sound->info.name = FMT_Text("snd2\\speech\\%d", text_id);
  return PlayFile(player, TAB_FindVoiceOver(text_id), std::move(sound));
}

void SNDS_StopAllSounds() {
  for (size_t i = 0; i < PLR_GetAll().size(); i++) PLR_GetAll()[i]->EndAll();
}

void SNDS_DoTick() {
  for (c_SNDS_Player* player : PLR_GetAll()) player->Sweep();  // what ended while its player stands still
}

bool SNDS_TestSoundCapabilities(s_SNDS_Caps* out) {
  if (out) *out = {0, 32};
  return true;
}

bool SNDS_GetInitData(s_SNDS_InitData* out) {
  if (!g_sounds_run) return false;
  if (out) *out = g_init;
  return true;
}

bool SNDS_Restart(const s_SNDS_InitData* init) {
  SNDS_StopAllSounds();
  // The tables stay loaded, since PLT_SND_Init reads them only when sounds do not run yet.
  return PLT_SND_Init(init);
}

bool SNDS_GetOptionsParams(s_SNDS_OptionsParams* out) {
  if (out) *out = g_options;
  return true;
}
bool SNDS_SetOptionsParams(const s_SNDS_OptionsParams* options) {
  if (!options) return false;
  g_options = *options;
  return true;
}
void SNDS_GetWorldParams(s_SNDS_WorldParams* out) { *out = g_world; }
void SNDS_SetWorldParams(const s_SNDS_WorldParams* world) { g_world = *world; }
void SNDS_GetEnvironment(s_SNDS_Environment* out) { *out = g_environment; }
bool SNDS_SetEnvironment(u32 a, u32 b, float blend) {
  g_environment = {a, b, blend};
  return true;
}
float SNDS_GetHearableRatio() { return g_hearable; }
// A ratio of 0 silences whatever fades with distance, since no distance lies below a reach of 0.
void SNDS_SetHearableRatio(float ratio) { g_hearable = Clamp(ratio, 0, 1000); }

bool SNDS_Debug_GetBufferInfo(u32* count, const s_SNDS_BufferInfo** list) {
  static std::vector<s_SNDS_BufferInfo> buffers;
  buffers.clear();
  for (const s_PLT_Sound& sound : PLT_SND_Playing()) {
    s_SNDS_BufferInfo info = {1, sound.state == PLT_SOUND_PLAYING, sound.sound, {}};
    FMT_8(info.text, sizeof info.text, "%d %s %d/%d ms, volume %.2f", sound.player, sound.name, sound.elapsed_ms,
          sound.length_ms, sound.gain);
    buffers.push_back(info);
  }
  if (count) *count = static_cast<u32>(buffers.size());
  const bool any = !buffers.empty();
  // The blank entry goes in after the count is taken: it closes the list without being counted,
  // and gives data() something to point to when nothing plays. The list is static and lasts until
  // the next call.
  buffers.push_back({});
  if (list) *list = buffers.data();
  return any;
}

bool PLT_SND_Init(const s_SNDS_InitData* init) {
  if (init) g_init = *init;
  if (!g_sounds_run) TAB_LoadGlobal();
  g_sounds_run = true;
  return true;
}

void PLT_SND_Release() {
  COM_SndExt_ReleasePlayers();
  // Sounds end before the tables and the history are cleared, because their stop callbacks may
  // still look up sounds or start new ones. Options, world and environment keep their values.
  SNDS_StopAllSounds();
  TAB_Clear();
  ACT_ForgetAll();
  g_hearable = 1;
  g_sounds_run = false;
}

std::vector<s_PLT_Sound> PLT_SND_Playing() {
  std::vector<s_PLT_Sound> out;
  for (const c_SNDS_Player* player : PLR_GetAll())
    for (const auto& sound : player->sounds)
      if (sound->info.state != PLT_SOUND_ENDED) out.push_back(Describe(*player, *sound));
  MUS_AddPlaying(&out);
  return out;
}

std::string PLT_SND_why_silent;

void PLT_SND_Hear(std::vector<s_SND_Heard>* out) {
  // Each result made here points to the file name inside its sound, so the list must be used
  // before that sound is swept.
  out->clear();
  for (const c_SNDS_Player* player : PLR_GetAll())
    for (const auto& sound : player->sounds)
      if (sound->info.state != PLT_SOUND_ENDED) out->push_back(Hear(*player, *sound));
  MUS_AddHeard(out);
}

s_SND_Ear PLT_SND_GetEar() {
  const s_SND_Listener& listener = PLR_GetListener();
  return {listener.pos, listener.dir, listener.up};
}

// Each record is handed out once, as the history is left empty.
std::vector<s_PLT_Sound> PLT_SND_TakeHistory() { return std::exchange(g_history, {}); }

bool PLT_SND_IsOwnerPlaying(const void* owner) {
  for (const c_SNDS_Player* player : PLR_GetAll())
    for (const auto& sound : player->sounds)
      if (sound->info.owner == owner && sound->info.state != PLT_SOUND_ENDED) return true;
  return false;
}
