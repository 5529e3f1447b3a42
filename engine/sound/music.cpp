/*
 * Runs lists of music tracks by game time alone, so they go on whether or not anything plays them
 * to a person. Starting a list reads its tracks and their lengths; each tick then moves the fades
 * and the track time, and drops lists that have run out, faded away or lost the place they came
 * from. MUS_AddPlaying and MUS_AddHeard only describe the present state to others. A list in the
 * table has at least one track and a valid track index, which the rest of the code relies on.
 */
#include "engine/sound/music.h"

#include <algorithm>
#include <ranges>
#include <vector>

#include "base/numbers.h"
#include "engine/files/block_fields.h"
#include "engine/files/ini.h"
#include "engine/files/text_lines.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/script/script.h"
#include "engine/sound/active_sounds.h"
#include "engine/sound/file_lengths.h"
#include "engine/sound/sectors.h"

namespace {

constexpr u32 FIRST_ID = 1000;  // below lie the channels of the host
constexpr u32 MAX_LISTS = 64;
constexpr float UNKNOWN_LENGTH = 60;

struct s_Track {
  std::string file;
  float volume = 1, seconds = 0;
  u32 loop = 0;
  float user[8] = {};
};
struct s_MusicFade {
  float value = 1, target = 1, left = 0;
  void Set(float to, float seconds) {
    target = IsFinite(to) ? std::clamp(to, 0.0f, 1.0f) : 1;
    left = seconds > 0 ? seconds : 0;
    // Without a duration the value jumps at once and needs no tick, which also works while music
    // is paused.
    if (left == 0) value = target;
  }
  void Tick(float dt) {
    // The last step takes the target itself and not a rounded sum, so that a list fading out
    // reaches exactly 0, which Tick tests for.
    value = dt < left ? value + (target - value) * dt / left : target;
    left = std::max(left - dt, 0.0f);
  }
};
// What it comes from, for as long as somebody else refers to that too.
struct s_MusicPlace {
  c_POS* pos = nullptr;
  u32 entity = 0;
  u64 nod = 0;

  s_MusicPlace() = default;
  explicit s_MusicPlace(s_NOD* from) : pos(from->pos), nod(from->id) {
    // Entity and node id are kept for saving, since the pointer means nothing after a load.
    if (const s_NOD* const whole = BES_GetParentEntity(from)) entity = whole->entity;
    pos->AddRefChild(nullptr);
  }
  s_MusicPlace(s_MusicPlace&& other) noexcept { *this = std::move(other); }
  s_MusicPlace& operator=(s_MusicPlace&& other) noexcept {
    // Swapping leaves each reference with one owner: a previous place goes to the other object,
    // whose destructor releases it. The move constructor relies on this too, as it starts from
    // null.
    std::swap(pos, other.pos);
    entity = other.entity;
    nod = other.nod;
    return *this;
  }
  ~s_MusicPlace() {
    if (pos) pos->ReleaseChild(nullptr);
  }
  bool IsGone() const { return pos && pos->references <= 1; }
};
struct s_List {
  u32 id = 0;
  s_MusicPlace place;  // or none: it is heard everywhere
  std::string path;
  std::vector<s_Track> tracks;
  u32 track = 0;
  // It changes with each track, so whoever plays the music can tell a new recording from the old
  // one going on.
  u64 number = ACT_NextNumber();  // of the track as a sound
  float elapsed = 0;
  s_MusicFade volume, all;  // of this list, of all at once
  bool ends = false;        // when it is silent
  s_SCR_Maker maker;
};

std::vector<s_List> g_lists;
u32 g_next_list = FIRST_ID;
bool g_paused = false;

std::string GetValue(const s_COM_IFB& ini, const char* group, const char* key, int n) {
  char text[260] = "";
  return COM_IFB_GetGroupKeyNthParam(&ini, group, key, n, text, sizeof text) ? text : "";
}

float GetNumber(const s_COM_IFB& ini, const char* group, const char* key, int n, float otherwise) {
  float value = 0;
  return COM_IFB_GetNumber(&ini, group, key, n, &value) ? value : otherwise;
}

// A track plays for its length even when the recording is missing, so that what waits for the music goes on.
s_Track ReadTrack(const s_COM_IFB& ini, const char* group) {
  s_Track track;
  // A bare name lies in the music folder: "a.ogg" becomes "snd2\music\a.ogg". A name with a slash
  // of either kind is taken as a full path.
  const std::string file = GetValue(ini, group, "file", 0);
  track.file =
      file.find('\\') == std::string::npos && file.find('/') == std::string::npos ? "snd2\\music\\" + file : file;
  track.volume = std::clamp(GetNumber(ini, group, "volume", 0, 1), 0.0f, 1.0f);
  track.loop = GetNumber(ini, group, "loop", 0, 0) != 0;
  for (size_t i = 0; i < std::size(track.user); i++)
    track.user[i] = GetNumber(ini, group, "user", static_cast<int>(i), 0);
  const u32 length = PLT_SND_FileLength(track.file.c_str());
  // It must stay above 0: Tick wraps loops by it and would run through tracks without length, one
  // at each tick.
  track.seconds = length ? length * 0.001f : UNKNOWN_LENGTH;
  return track;
}

std::vector<s_Track> ReadTracks(const char* path) {
  std::vector<s_Track> tracks;
  s_COM_IFB ini;
  if (!COM_IFB_InitOptional(&ini, path)) {
    if (ini.error.empty()) LOG_BadFile(path, "no such music list");
    return tracks;
  }
  char group[128];
  for (int i = 0; COM_IFB_GetNthGroup(&ini, i, group, sizeof group); i++)
    if (COM_IFB_GetGroupKeyNumParams(&ini, group, "file")) tracks.push_back(ReadTrack(ini, group));
  COM_IFB_Release(&ini);
  if (tracks.empty()) LOG_BadFile(path, "no music in this list");
  return tracks;
}

// The pointer holds only until a list is added or erased. Null means that the list has ended or
// never existed.
s_List* Find(u32 id) {
  const auto found = std::find_if(g_lists.begin(), g_lists.end(), [id](const s_List& l) { return l.id == id; });
  return found == g_lists.end() ? nullptr : &*found;
}

float GetGain(const s_List& list) {
  s_SNDS_OptionsParams options;
  SNDS_GetOptionsParams(&options);
  // All factors multiply: a track at 0.5, a list faded to 0.5, no common fade, a player gain of 1
  // and the music option at 80 give 0.2. Options above 100 count as 100.
  return list.tracks[list.track].volume * list.volume.value * list.all.value * PLT_SND_PlayerGain(SND_MUSIC) *
         static_cast<float>(std::min(options.music, 100u)) / 100;
}

s_PLT_Sound Describe(const s_List& list) {
  const s_Track& track = list.tracks[list.track];
  s_PLT_Sound sound;
  sound.sound = list.id;
  sound.name = track.file;
  sound.type = PLT_MUSIC;
  sound.player = SND_MUSIC;
  sound.gain = GetGain(list);
  sound.elapsed_ms = static_cast<u32>(list.elapsed * 1000);
  sound.length_ms = static_cast<u32>(track.seconds * 1000);
  sound.loop = track.loop;
  sound.state = g_paused ? PLT_SOUND_WAITING : PLT_SOUND_PLAYING;
  return sound;
}

// Full up to a tenth of its way, silent at the end, as sounds are.
float GetDistanceGain(const s_List& list, c_Vector3* at) {
  constexpr float REACH = 50;  // metres
  // Without a place the position is left unwritten.
  if (!list.place.pos) return 1;
  list.place.pos->GetWorldPos(at);
  const float near = REACH * 0.1f, distance = at->Dist(PLR_GetListener().pos);
  // At 27.5 metres this is (50 - 27.5) / 45 = 0.5; from 50 metres on it is 0.
  return std::clamp((REACH - distance) / (REACH - near), 0.0f, 1.0f);
}

// False when the list is over.
bool Tick(s_List* list, float dt) {
  if (list->place.IsGone()) return false;
  list->volume.Tick(dt);
  list->all.Tick(dt);
  // Tested after both fades have moved, so a list goes in the same tick in which it falls silent.
  // Either fade can silence it. Silence alone does not end a list: one merely turned down to 0
  // plays on unheard.
  if (list->ends && list->volume.value * list->all.value == 0) return false;
  list->elapsed += dt;
  const s_Track& track = list->tracks[list->track];
  if (list->elapsed < track.seconds) return true;
  // A looped track never gives way to the next one; such a list ends only from outside or with its
  // place.
  if (track.loop) {
    list->elapsed = Wrap(list->elapsed, track.seconds);
    return true;
  }
  list->elapsed = 0;
  // At the end the index is out of range, so the caller has to erase the list before anything
  // describes it.
  if (++list->track >= list->tracks.size()) return false;
  list->number = ACT_NextNumber();
  ACT_Record(Describe(*list));
  return true;
}

}  // namespace

void MUS_AddPlaying(std::vector<s_PLT_Sound>* out) {
  for (const s_List& list : g_lists) out->push_back(Describe(list));
}

void MUS_AddHeard(std::vector<s_SND_Heard>* out) {
  constexpr u32 WINS = 0x8000;  // over speech: it would not find its place again
  for (const s_List& list : g_lists) {
    const s_Track& track = list.tracks[list.track];
    s_SND_Heard heard;
    heard.number = list.number;
    heard.file = &track.file;
    heard.is_loop = track.loop;
    heard.is_running = !g_paused;
    heard.priority = WINS;
    // The distance gain also fills in the position, which the sector search below needs.
    heard.gain = GetGain(list) * GetDistanceGain(list, &heard.pos);
    heard.is_placed = heard.has_room = list.place.pos != nullptr;
    const s_SND_Listener& listener = PLR_GetListener();
    // The way through rooms is looked up only for what can be heard at all.
    if (heard.is_placed && heard.gain > 0) {
      const c_SNDEXT_SectorPtr room(heard.pos);
      heard.passed = SEC_Hear(heard.pos, &room, listener.pos, listener.sector, &heard.seems);
    }
    heard.elapsed = list.elapsed;
    out->push_back(heard);
  }
}

void SNDS_Music_PauseAll() { g_paused = true; }
void SNDS_Music_UnPauseAll() { g_paused = false; }
void SNDS_Music_StopAll() {
  g_lists.clear();
  // The pause is lifted as well, or music started afterwards would stand still.
  g_paused = false;
}
void SNDS_Music_StopFade(u32 channel, u32 ms) { COM_MusicMng_Stop(channel, ms * 0.001f); }

u32 COM_MusicMng_Play(const char* path, s_NOD* nod) {
  if (!path || !*path || g_lists.size() >= MAX_LISTS) return 0;
  s_List list;
  list.tracks = ReadTracks(path);
  if (list.tracks.empty()) return 0;
  // The number is given before the list is recorded, because the history entry carries it. An
  // unreadable or empty list has returned 0 by then and uses up no number.
  list.id = g_next_list++;
  list.path = path;
  if (nod && nod->pos) list.place = s_MusicPlace(nod);
  ACT_Record(Describe(list));
  g_lists.push_back(std::move(list));
  return g_lists.back().id;
}

bool COM_MusicMng_IsPlaying(u32 id) { return Find(id) != nullptr; }

// The list is only marked here and goes in a later tick, even with 0 seconds. Until then it still
// counts as playing, and during a pause it stays.
void COM_MusicMng_Stop(u32 id, float seconds) {
  s_List* list = Find(id);
  if (!list) return;
  list->volume.Set(0, seconds);
  list->ends = true;
}

void COM_MusicMng_ChangeVolume(u32 id, float volume, float seconds) {
  // A list told to stop takes no new volume, which could otherwise keep it from ever falling
  // silent.
  if (s_List* list = Find(id); list && !list->ends) list->volume.Set(volume, seconds);
}

float COM_MusicMng_GetUserParam(u32 id, u32 index) {
  const s_List* list = Find(id);
  // An unknown list or an index from 8 on gives 0. The values belong to the track that plays now,
  // so they can change when the list moves on.
  return list && index < std::size(list->tracks[0].user) ? list->tracks[list->track].user[index] : 0;
}

// What starts later keeps its own volume: a failed mission fades the old music and then plays its own.
void COM_MusicMng_SetVolumeFadeAll(float volume, float seconds, bool stop_at_end) {
  for (s_List& list : g_lists) {
    list.all.Set(volume, seconds);
    // A mark set earlier is kept. Fading to 0.5 with stop_at_end ends nothing, as only a target of
    // 0 or less does.
    list.ends |= stop_at_end && volume <= 0;
  }
}

void COM_MusicMng_DoTick(float dt) {
  // Written as a negation so that a NaN step is turned away too.
  if (g_paused || !(dt > 0) || !IsFinite(dt)) return;
  std::erase_if(g_lists, [dt](s_List& list) { return !Tick(&list, dt); });
}

void COM_MusicMng_ForgetEndedScripts() {
  std::erase_if(g_lists, [](const s_List& list) { return list.maker.HasEnded(); });
}
void COM_MusicMng_Release() { g_lists.clear(); }

// Lists that fade out are left out: they would come back silent and never end.
void COM_MusicMng_Save(const s_SAV_Writer& out) {
  out.Each("lists", g_lists | std::views::filter([](const s_List& list) { return !list.ends; }), [&](const s_List& l) {
    const s_MusicPlace& place = l.place;
    // The target is stored and not the present value, so a list saved in the middle of a fade
    // comes back with that fade finished.
    out(NAMED(l.id, l.path, l.track, l.elapsed, l.volume.target, place.entity, place.nod));
  });
}

void COM_MusicMng_Load(const s_SAV_Reader& in, const std::function<s_NOD*(u32 entity, u64 id)>& find) {
  g_lists.clear();
  std::vector<u32> ids;
  const auto read_place = [&](u32 id) {
    s_MusicPlace place;
    in(NAMED(place.entity, place.nod));
    // If the node is not found again, the list goes on without a place and is heard everywhere.
    s_NOD* const from = place.entity ? find(place.entity, place.nod) : nullptr;
    if (s_List* const list = Find(id); list && from && from->pos) list->place = s_MusicPlace(from);
  };
  in.Each("lists", [&] {
    s_List l;
    l.volume.target = 1;
    in(NAMED(l.id, l.path, l.track, l.elapsed, l.volume.target));
    // Noted before the checks, so refused lists are included: in the nameless form one place is
    // read afterwards for each list, and skipping one would shift all those behind it.
    ids.push_back(l.id);
    const u32 id = l.id;
    if (in.Failed() || id < FIRST_ID || Find(id) || g_lists.size() >= MAX_LISTS) return;
    l.tracks = ReadTracks(l.path.c_str());
    // An unreadable list has no tracks and fails the first test, whatever its index. The second is
    // a negation so that it catches NaN as well.
    if (l.track >= l.tracks.size() || !(l.elapsed >= 0)) return;
    l.volume.Set(l.volume.target, 0);
    // With 1007 loaded, the next list gets at least 1008 and cannot be mistaken for an old one.
    g_next_list = std::max(g_next_list, id + 1);  // scripts still hold the old numbers
    g_lists.push_back(std::move(l));
    // The list has to be in the table by now, because its place is attached through Find.
    if (!in.nameless) read_place(id);
  });
  if (!in.nameless) return;
  for (const u32 id : ids) read_place(id);
}
