// The level's queue of spoken lines: dialogue of scripts, radio, chat, short calls.
#pragma once

#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"

class c_GM_player;
class c_SNDEXT_SectorPtr;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_SpeechAdd;

enum e_GM_speechauthor : u32 { AUTHOR_CHARACTER = 1, AUTHOR_PLACE = 2, AUTHOR_NOBODY = 3 };
struct s_GM_speech_author {
  u32 type = AUTHOR_NOBODY;
  c_GM_player* player = nullptr;  // items of the queue hold a reference
  c_Vector3 pos;

  static s_GM_speech_author Of(c_GM_player* player);
  void Set(const s_SC_SpeechAdd& record);
  bool Matches(const s_GM_speech_author& other) const;
  void GetPos(c_Vector3* out) const;
  c_SNDEXT_SectorPtr* GetSoundSector() const;  // with a reference for the caller; null for nobody
};

enum e_GM_speechflag : u32 {  // of s_SC_SpeechAdd
  SPEECH_GESTURE_ITEM = 1,    // the gesture lasts as long as this line
  SPEECH_GESTURE_ALL = 2,     // as long as the author speaks
  SPEECH_GESTURE_OWNED = 4,   // it plays until the line that holds its id ends
  SPEECH_CHOOSE_A = 8,
  SPEECH_CHOOSE_B = 0x10,  // now and then, when no gesture is given
};

struct s_GM_SpeechItem {
  u32 id = 0;
  u32 batch = 0;
  s_GM_speech_author author;
  u32 text = 0;             // voice-over and subtitle
  std::u16string subtitle;  // in place of the text's own
  u32 name_text = 0;
  std::u16string name;  // of the speaker
  float delay = 0;
  float duration = 0;
  float played = 0;  // seconds
  u32 notice = 0;    // not 0: the level script hears when the line ends
  u32 voice_mode = 0;
  u32 properties = 0;
  float range2 = 0;  // subtitles are read from nearer than this, squared
  c_GM_player* addressee = nullptr;
  bool has_say_to = false;
  c_Vector3 say_to;
  std::string animation;  // gesture
  u32 flags = 0;          // e_GM_speechflag
  u32 gesture = 0;        // id of the gesture that ends with this line

  std::u16string GetWords() const;  // as one reads them
};

struct s_GM_speechprops {
  u32 flags = 0;  // 1: lines of the dead go on
  float range = 15;
  u32 voice_mode = 0;  // 0 at the author, 1 everywhere, 2 at the camera
};

class c_GM_Speech {
 public:
  static constexpr u32 QUEUED = 128, PLAYING = 32, NOTICES = 256;
  struct s_Notice {
    u32 id = 0;
    u32 finished = 0;
  };

  void Reset();
  void AddItem(s_SC_SpeechAdd* record);  // moves the record's delay on, behind this line
  void OpenBatch(u32 number);
  void CloseBatch() { open_batch = 0; }
  void RemoveAll(bool also_playing, bool quiet);
  void RemoveAuthor(const s_GM_speech_author& author, bool also_playing);
  void RemoveBatch(u32 batch);
  const s_GM_SpeechItem* FindPlaying(const s_GM_speech_author& author) const;
  float GetTalkTime(const s_GM_speech_author& author) const;
  float GetTalkTime(c_GM_player* player) const { return GetTalkTime(s_GM_speech_author::Of(player)); }
  bool GetSayToPos(const s_GM_SpeechItem& item, c_Vector3* out) const;
  s_GM_speechprops GetProps() const { return props; }
  void SetProps(const s_GM_speechprops& record) { props = record; }
  void Forget(const c_GM_player* player);  // its lines end; nobody speaks to it any more

  void DoTick(float dt);
  void DrawSubtitles(float y);
  void Save(const s_SAV_Writer& out) const;
  bool Load(const s_SAV_Reader& in);               // false = broken, and everything is silent
  void SaveVoices(const s_SAV_Writer& out) const;  // how far they were
  void RestartVoices(const s_SAV_Reader& in);

  // The sound system asks these about the line with this id, while it plays.
  bool IsVoiceValid(u32 id) const;
  c_GM_player* GetVoiceAuthor(u32 id) const;
  u32 GetVoiceText(u32 id) const;
  bool GetVoicePos(u32 id, c_Vector3* out) const;
  float GetVoiceVolume(u32 id) const;

 private:
  static void Layout(const auto& io, auto& speech);
  void TickPlaying(float dt);
  void TickQueued(float dt);
  void StartPlaying(s_GM_SpeechItem* item);
  static void StartVoice(const s_GM_SpeechItem& item);
  void StartGesture(s_GM_SpeechItem* item);
  void EndItem(s_GM_SpeechItem* item, bool finished, bool quiet = false);
  void DispatchNotices();
  s_GM_SpeechItem* FindLongest(const s_GM_speech_author& author);
  const s_GM_SpeechItem* FindVoice(u32 id) const;

  u32 next_id = 1;
  u32 next_batch = 1;
  u32 open_batch = 0;
  std::vector<s_GM_SpeechItem> queued, playing;
  s_GM_speechprops props;
  u32 last_gesture = 0x88000000;
  std::vector<s_Notice> notices;
};
extern c_GM_Speech GM_Speech;
