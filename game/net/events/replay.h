// Records what a spectator receives, and plays it back to a client that has no server.
#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"

enum e_GNET_ReplayState : u32 { REPLAY_IDLE = 0, REPLAY_RECORDING = 1, REPLAY_PLAYING = 2 };
enum e_GNET_CameraKind : u8 { REPLAY_CAM_NONE = 0, REPLAY_CAM_FREE = 1, REPLAY_CAM_3PV = 2, REPLAY_CAM_FPV = 3 };

struct s_GNET_Camera {  // 28 bytes in files
  u8 kind = REPLAY_CAM_NONE;
  c_Vector3 position, direction;  // free
  u32 player = 0;                 // the others
  float view[2] = {};             // from behind

  bool IsNear(const s_GNET_Camera& other) const;
};

// Messages with their times, one behind the other.
class c_GNET_Messages {
 public:
  void Add(float time, const void* message, u32 length);
  bool IsAtEnd() const { return next >= bytes.size(); }
  // The next one without taking it. False: there is none; entries that are cut off end the list.
  bool Peek(float* time, const u8** message, u32* length);
  void Skip();

  std::vector<u8> bytes;

 private:
  size_t next = 0;
};

// What came since the last map did: a recording begins with it.
struct s_GNET_MapStart {
  bool is_kept = false;
  c_GNET_Messages messages;
};

// What a recording was made with. One of an earlier program doesn't say.
struct s_GNET_Origin {
  u32 shared_number = 0, scene = 0;  // of the program's messages, of the level's scene

  static s_GNET_Origin OfRunningGame();
};

struct s_GNET_Recording {
  FILE* file = nullptr;
  std::string name;
  long length_at = 0;  // where the file says how long the messages are
  u32 length = 0;
  s_GNET_Origin origin;
  c_GNET_Messages messages;  // that the file lacks yet
  c_GNET_Messages cameras;   // 0.7 KB a second at most
  float write_timer = 0, camera_timer = 0;
  s_GNET_Camera last_camera;
};

// A recording that plays.
struct s_GNET_Film {
  c_GNET_Messages start, messages, cameras;
  std::vector<u8> object_states, player_table;
  s_GNET_Origin origin;
  float total = 0;       // seconds
  bool building = true;  // the start is being played
  s_GNET_Camera previous_camera, next_camera;
  float blend = 0;   // seconds until the view is at the next camera
  bool cut = false;  // the camera jumps there
  u32 speed = 1;     // 0 half, 1, 2 double, 3 three times
  bool paused = false, overlay = true;
  u32 screenshot = 0;  // the next one, 0 = none are taken
  float screenshot_step = 0;
  std::string series, last_path;
};

class c_GNET_replay {
 public:
  ~c_GNET_replay() { Release(); }
  bool StartRecording(const char* name);  // says on the console when it gets another name
  // Says there how it went; `why`: the recorder hasn't ended it himself and reads so. False: there was none.
  bool StopRecording(const char* why = nullptr);
  static bool Read(const char* name, s_GNET_Film* out);  // false: there is none, or it is damaged
  void Play(s_GNET_Film loaded);
  void Reset();  // a map comes
  void Release();
  void OnMessage(const u8* message, u32 length);
  bool GetMsg(void* buffer, u32* size);  // true: a message; size: room in, length out
  void Tick(float dt);
  void Draw();
  float GetSpeed() const;  // factor of the frame's time
  bool StandsStill() const { return GetSpeed() == 0 && !film.screenshot; }
  float GetScreenshotStep() const { return state == REPLAY_PLAYING && film.screenshot ? film.screenshot_step : 0; }
  void StartScreenshots(u32 frames_per_second, const char* name);
  bool IsPlaying() const { return state == REPLAY_PLAYING; }
  bool IsOver() const;                            // it stands still at its last picture
  float GetLength() const { return film.total; }  // seconds
  const char16_t* GetWarning() const;             // why it may show something else than was seen; null: it won't

  e_GNET_ReplayState state = REPLAY_IDLE;

 private:
  void Keep(const u8* message, u32 length);
  void Note(const void* data, u32 length);
  bool Write();  // what has come since; false: the disk takes no more
  void TellNews();
  void WriteStates() const;
  void WritePlayers() const;
  void ApplyStart();
  void ReadPlayers() const;
  void TickRecording(float dt);
  void TickCamera(float dt);
  void TickKeys();
  void TickScreenshots();
  s_GNET_Camera GetBlend(float share) const;  // share of the previous camera
  void ShowCamera(const s_GNET_Camera& camera, bool cut) const;
  bool HasEnded() const;  // no more messages
  std::u16string GetState() const;
  std::u16string GetCameraText() const;

  float time = 0;  // seconds: since the map came, of the recording, of the film
  s_GNET_MapStart map_start;
  s_GNET_Recording recording;
  std::u16string news;  // of its end, until the recorder can read it
  s_GNET_Film film;
  u32 scene = 0;  // of the level in which it plays, once that is there
};
