// Gives each of the engine's sounds that matters one of OpenAL's sources, and keeps it as the engine has it. OpenAL
// mixes in a thread of its own.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/sound/heard.h"
#include "host/sound/mixer.h"
#include "host/sound/output.h"
#include "host/sound/recordings.h"
#include "host/sound/room.h"

class c_SoundingMixer final : public c_Mixer {
 public:
  ~c_SoundingMixer() override;
  bool Open(const std::string& file, std::string* why);
  void Follow(double seconds) override;

 private:
  struct s_Voice {
    std::shared_ptr<c_Recording> recording;
    const s_SND_Heard* heard = nullptr;  // in this frame; null: its sound has ended
    ALuint source = 0;                   // 0: it has no channel
    bool is_wanted = false, is_over = false, has_sounded = false;
    double silent = 0;                                    // seconds since it was turned down
    float gain = -1, passed = -1, treble = -1, freq = 0;  // as given to OpenAL
  };

  bool OpenDevice(std::string* why);
  void Close();
  bool HasDevice(double seconds);
  void PlaceEar();
  void MatchVoices();
  bool IsDoubled(const s_SND_Heard&) const;
  void ChooseVoices();
  void Play(s_Voice*, double seconds);
  bool Start(s_Voice*);
  void Adjust(s_Voice*, double seconds);
  bool IsGone(s_Voice*, double seconds);  // turned down or run out
  void TakeSource(s_Voice*);

  std::string file;
  std::unique_ptr<c_Output> output;  // null: the device is lost
  std::unique_ptr<c_Room> room;
  c_Recordings recordings;
  ALuint filter = 0;
  std::unordered_map<u64, s_Voice> voices;  // by the sound's number
  std::vector<ALuint> free_sources;
  std::vector<s_SND_Heard> heard;
  std::vector<const s_SND_Heard*> begun;  // in this frame
  std::vector<s_Voice*> candidates;
  double until_look = 0;  // seconds, for the device
};
