// Short lines that characters shout on their own: when they are hit, reload, see an enemy. Recorded in voice sets,
// grouped by situation.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/box.h"
#include "base/types.h"
#include "game/core/spans.h"

class c_GM_player;
struct s_COM_IFB;

struct s_GM_GenSpeechOfLevel {
  struct s_Answer {  // said by a comrade nearby
    u32 group = 0;
    float radius = 0;
    std::vector<u8> voices;  // who may say it; empty = anybody
  };
  struct s_Request {
    u32 group = 0, speaker = 0, addressee = 0;  // network ids
    float delay = 0;
  };
  struct s_PendingAnswer {
    s_sphere sphere;
    u32 speaker = 0;
    s_Answer answer;
    float delay = 0;
  };

  std::vector<s_Request> requests;
  std::vector<s_PendingAnswer> answers;
  std::map<const void*, float> pauses;  // seconds left, for groups and variants that were heard
  float pause_clock = 0;
};

class c_GM_GenSpeech : public GM_OfLevel<s_GM_GenSpeechOfLevel, GM_NotSaved<"shouts of a moment">> {
 public:
  static constexpr u32 GROUPS = 170, QUEUE = 32, NO_VOICE = 255;
  struct s_Variant {
    u32 weight = 0;
    float pause = 0, pause_range = 0;  // seconds
    std::vector<s_Answer> answer;      // one or none
  };
  struct s_Group {
    u32 word = 0;  // of the file, without a meaning here
    float pause = 0, pause_range = 0;
    std::vector<s_Variant> variants;
  };
  struct s_Voice {
    std::string name;  // of its folder, lower case
    s_Group groups[GROUPS];
  };

  void Init();                               // reads the voices when that has not been done yet
  u32 FindVoiceSet(const char* name) const;  // NO_VOICE when there is none
  // Seconds that the line takes; 0 when nothing is said. `forced` also talks over others; `value` goes to the sound.
  float Play(u32 group, c_GM_player* speaker, c_GM_player* addressee = nullptr, bool forced = false, uptr value = 0);
  void PlayLater(u32 group, c_GM_player* speaker, float delay, c_GM_player* addressee = nullptr);
  void DoTick(float dt);
  void Release();

  std::vector<s_Voice> voices;

 private:
  void ReadVoice(s_Voice* voice);
  void CountVariants(s_Voice* voice) const;
  void ReadSections(s_Voice* voice, const s_COM_IFB* ini);
  float Say(u32 group, c_GM_player* speaker, c_GM_player* addressee, uptr value);
  void AnswerTo(const s_PendingAnswer& pending);
  void TickPauses(float dt);

  bool initialised = false;
  std::string folder;
};
extern GM_OfFiles<c_GM_GenSpeech> GM_GenSpeech;
