#include "host/sound/sounding_mixer.h"

#include <AL/alext.h>
#include <AL/efx.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <thread>
#include <utility>

#include "engine/sound/sounds.h"

namespace {

constexpr float SILENT = 0.001f;
constexpr double FADE = 0.05;       // OpenAL has turned a source down by then, whatever the device
constexpr double LATE = 0.5;        // what is heard later than that starts in its middle
constexpr u32 MOST_CHANNELS = 200;  // of 256; the others fade out

// How a value goes on towards another: most of the way within so many seconds.
float Approach(float from, float to, double seconds, double within) {
  return from < 0 ? to : to + (from - to) * static_cast<float>(std::exp(-seconds / within));
}

}  // namespace

// A device that is closed in the middle of a sound clicks.
c_SoundingMixer::~c_SoundingMixer() {
  if (output && !output->IsFile()) {
    alListenerf(AL_GAIN, 0);
    std::this_thread::sleep_for(std::chrono::duration<double>(FADE));
  }
  Close();
}

bool c_SoundingMixer::Open(const std::string& path, std::string* why) {
  file = path;
  return OpenDevice(why);
}

bool c_SoundingMixer::OpenDevice(std::string* why) {
  output = std::make_unique<c_Output>();
  if (!output->Open(file, why)) {
    output.reset();
    return false;
  }
  alDistanceModel(AL_NONE);  // the engine knows how far each sound reaches
  alGenFilters(1, &filter);
  alFilteri(filter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
  room = std::make_unique<c_Room>();
  return true;
}

void c_SoundingMixer::Close() {
  if (!output) return;
  for (auto& [number, voice] : voices)
    if (voice.source) free_sources.push_back(voice.source);
  voices.clear();
  alDeleteSources(static_cast<ALsizei>(free_sources.size()), free_sources.data());
  free_sources.clear();
  recordings = {};
  room.reset();
  alDeleteFilters(1, &filter);
  output.reset();
}

// A device that was unplugged may come back, or another takes its place.
bool c_SoundingMixer::HasDevice(double seconds) {
  constexpr double PAUSE = 2;
  until_look -= seconds;
  if (until_look > 0) return output != nullptr;
  until_look = PAUSE;
  if (output && output->IsLost()) Close();
  std::string why;
  return output || OpenDevice(&why);
}

void c_SoundingMixer::Follow(double seconds) {
  if (!HasDevice(seconds)) return;
  PLT_SND_Hear(&heard);
  output->Hold(true);
  room->Follow(seconds);
  PlaceEar();
  MatchVoices();
  ChooseVoices();
  for (auto& [number, voice] : voices) Play(&voice, seconds);
  output->Hold(false);
  std::erase_if(voices, [](const auto& entry) { return !entry.second.heard && !entry.second.source; });
  output->Advance(seconds);
}

void c_SoundingMixer::PlaceEar() {
  const s_SND_Ear ear = PLT_SND_GetEar();
  alListener3f(AL_POSITION, ear.pos.x, ear.pos.y, ear.pos.z);
  const float turned[] = {ear.dir.x, ear.dir.y, ear.dir.z, ear.up.x, ear.up.y, ear.up.z};
  alListenerfv(AL_ORIENTATION, turned);
}

void c_SoundingMixer::MatchVoices() {
  for (auto& [number, voice] : voices) voice.heard = nullptr;
  begun.clear();
  for (const s_SND_Heard& sound : heard) {
    s_Voice& voice = voices[sound.number];
    if (!voice.recording) {
      voice.recording = recordings.Get(*sound.file, sound.is_placed, sound.is_loop);
      voice.is_over = IsDoubled(sound);
      begun.push_back(&sound);
    }
    voice.heard = &sound;
  }
}

// The pellets of one shot strike together: one recording laid over itself is only louder, and drowns all else.
bool c_SoundingMixer::IsDoubled(const s_SND_Heard& sound) const {
  constexpr float TOGETHER = 2;  // metres
  return !sound.is_loop && std::any_of(begun.begin(), begun.end(), [&](const s_SND_Heard* other) {
    return *other->file == *sound.file && other->pos.Dist(sound.pos) < TOGETHER;
  });
}

// The more important ones win, among equals the louder: a loop that sounds already is not cut off for a little more,
// but what rings out gives way to the next shot.
void c_SoundingMixer::ChooseVoices() {
  candidates.clear();
  for (auto& [number, voice] : voices) {
    voice.is_wanted = false;
    const s_SND_Heard* const h = voice.heard;
    if (!h || !h->is_running || voice.is_over || !(h->gain * h->passed > SILENT)) continue;
    if (voice.recording->GetBuffer(output->IsFile())) candidates.push_back(&voice);
  }
  s_SNDS_InitData init = {};
  SNDS_GetInitData(&init);
  const size_t most = std::clamp(init.channels, 1u, MOST_CHANNELS);
  if (candidates.size() > most) {
    const auto rank = [](const s_Voice* v) {
      constexpr double RINGS_OUT = 0.3;  // seconds; from then on a shot gives way to steps, too
      const s_SND_Heard& h = *v->heard;
      const double since = std::fmod(h.elapsed, v->recording->GetSeconds());  // the last shot of a burst
      const bool rings_out = h.priority == SNDS_PRIO_SHOT && !h.is_loop && since > RINGS_OUT;
      const float begun = h.is_loop ? 1.0f : 1 / (1 + static_cast<float>(since));
      return std::pair(rings_out ? 0 : h.priority, h.gain * h.passed * (h.is_loop && v->source ? 1.5f : begun));
    };
    std::nth_element(candidates.begin(), candidates.begin() + static_cast<std::ptrdiff_t>(most), candidates.end(),
                     [&](const s_Voice* a, const s_Voice* b) { return rank(a) > rank(b); });
    candidates.resize(most);
  }
  for (s_Voice* const voice : candidates) voice->is_wanted = true;
}

void c_SoundingMixer::Play(s_Voice* voice, double seconds) {
  if (voice->is_wanted && (voice->source || Start(voice))) return Adjust(voice, seconds);
  if (voice->source && IsGone(voice, seconds)) TakeSource(voice);
}

bool c_SoundingMixer::Start(s_Voice* voice) {
  const s_SND_Heard& h = *voice->heard;
  const double length = voice->recording->GetSeconds();
  const bool is_late = voice->has_sounded || h.elapsed > LATE;
  const double from = !is_late ? 0 : h.is_loop ? std::fmod(h.elapsed, length) : h.elapsed;
  if (from >= length * h.repeat) {
    voice->is_over = true;
    return false;
  }
  if (free_sources.empty()) {
    ALuint source = 0;
    alGetError();
    alGenSources(1, &source);
    if (alGetError() != AL_NO_ERROR) return false;
    free_sources.push_back(source);
    alSourcei(source, AL_AUXILIARY_SEND_FILTER_GAIN_AUTO, AL_FALSE);
    alSourcei(source, AL_AUXILIARY_SEND_FILTER_GAINHF_AUTO, AL_FALSE);
  }
  const ALuint source = free_sources.back();
  free_sources.pop_back();
  voice->source = source;

  alSourcei(source, AL_SOURCE_RELATIVE, !h.is_placed);
  alSourcei(source, AL_DIRECT_CHANNELS_SOFT, !h.is_placed);
  alSource3f(source, AL_POSITION, 0, 0, 0);
  alSourcef(source, AL_SOURCE_RADIUS, 0);
  alSourcei(source, AL_DIRECT_FILTER, AL_FILTER_NULL);
  alSource3i(source, AL_AUXILIARY_SEND_FILTER, h.has_room ? static_cast<ALint>(room->GetSlot()) : AL_EFFECTSLOT_NULL, 0,
             AL_FILTER_NULL);
  const std::vector<ALuint> buffers(h.is_loop ? 1 : std::min(h.repeat, 100u), voice->recording->GetBuffer(true));
  alSourceQueueBuffers(source, static_cast<ALsizei>(buffers.size()), buffers.data());
  alSourcei(source, AL_LOOPING, h.is_loop);
  alSourcef(source, AL_SEC_OFFSET, static_cast<float>(from));
  alSourcef(source, AL_GAIN, 0);
  alSourcePlay(source);
  voice->gain = is_late || h.is_loop ? 0 : -1;
  voice->passed = -1;
  voice->treble = -1;
  voice->freq = 0;
  voice->has_sounded = true;
  return true;
}

void c_SoundingMixer::Adjust(s_Voice* voice, double seconds) {
  ALint state = AL_PLAYING;
  alGetSourcei(voice->source, AL_SOURCE_STATE, &state);
  if (state == AL_STOPPED) {  // shorter than the engine believes
    voice->is_over = true;
    return TakeSource(voice);
  }

  constexpr double OPENING = 0.12;  // seconds, when something comes between sound and ear
  constexpr float AIR = 80;         // metres that take most of the treble
  const s_SND_Heard& h = *voice->heard;
  const ALuint source = voice->source;
  voice->silent = 0;
  voice->passed = Approach(voice->passed, h.passed, seconds, OPENING);
  const float gain = h.gain * voice->passed;
  // What doesn't begin softly by itself rises from silence: it is turned up a frame after its start.
  if (voice->gain == 0 && voice->treble < 0) {
    alSourcef(source, AL_GAIN, 0);
  } else if (gain != voice->gain) {
    voice->gain = gain;
    alSourcef(source, AL_GAIN, gain);
  }
  if (h.freq != voice->freq) {
    voice->freq = h.freq;
    alSourcef(source, AL_PITCH, h.freq);
  }
  if (!h.has_room) {
    voice->treble = 1;
    return;
  }

  const float way = h.is_placed ? h.pos.Dist(PLT_SND_GetEar().pos) : 0;
  if (h.is_placed) {
    alSource3f(source, AL_POSITION, h.seems.x, h.seems.y, h.seems.z);
    // A wide source reaches both ears, as any sound does that passes a head; within a metre it is all around.
    alSourcef(source, AL_SOURCE_RADIUS, std::max(output->HasHead() ? 0 : way, 1.0f));
  }
  const float treble = voice->passed * voice->passed * std::exp(-way / AIR) * (1 - 0.95f * room->GetWater());
  if (std::fabs(treble - voice->treble) < 0.005f) return;
  voice->treble = treble;
  alFilterf(filter, AL_LOWPASS_GAINHF, treble);
  alSourcei(source, AL_DIRECT_FILTER, static_cast<ALint>(filter));
  alSource3i(source, AL_AUXILIARY_SEND_FILTER, static_cast<ALint>(room->GetSlot()), 0, static_cast<ALint>(filter));
}

bool c_SoundingMixer::IsGone(s_Voice* voice, double seconds) {
  ALint state = AL_STOPPED, buffers = 0;
  alGetSourcei(voice->source, AL_SOURCE_STATE, &state);
  if (state == AL_STOPPED) return true;
  if (!voice->heard && !voice->silent) {  // its end is due, and softer than any that could be made now
    float at = 0;
    ALint is_loop = 0;
    alGetSourcef(voice->source, AL_SEC_OFFSET, &at);
    alGetSourcei(voice->source, AL_BUFFERS_QUEUED, &buffers);
    alGetSourcei(voice->source, AL_LOOPING, &is_loop);
    if (!is_loop && at > voice->recording->GetSeconds() * buffers - LATE) return false;
  }
  if (voice->gain != 0) {
    voice->gain = 0;
    alSourcef(voice->source, AL_GAIN, 0);
    return false;
  }
  voice->silent += seconds;
  return voice->silent >= FADE;
}

void c_SoundingMixer::TakeSource(s_Voice* voice) {
  const ALuint source = std::exchange(voice->source, 0);
  voice->silent = 0;
  alSourceStop(source);
  alSourcei(source, AL_BUFFER, 0);
  free_sources.push_back(source);
}

c_Mixer* OpenMixer(const char* file, char* why, u32 size) {
  auto opened = std::make_unique<c_SoundingMixer>();
  std::string reason;
  if (opened->Open(file ? file : "", &reason)) return opened.release();
  snprintf(why, size, "%s", reason.c_str());
  return nullptr;
}
