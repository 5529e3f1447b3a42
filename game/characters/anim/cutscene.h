// Cutscenes: cameras and actors that run along their tracks inside the level.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "game/characters/anim/manm.h"

class c_GM_player;
struct c_ske_stream;
struct s_NOD;

enum e_GM_CedState : u32 { CED_WAITING, CED_RUNNING, CED_DONE };
enum e_GM_CedEvent : u32 { CED_CAMERA_STARTED = 1, CED_CAMERA_ENDED = 2, CED_ACTOR_STARTED = 3, CED_MOVIE_ENDED = 4 };

struct s_GM_CedCamera {
  u32 state = CED_WAITING;
  i32 start_frame = 0, end_frame = 0;
  std::string track;
};

enum class e_GM_CedActorKind : u32 { none, character, object, vehicle };
struct s_GM_CedActor {
  u32 state = CED_WAITING;
  e_GM_CedActorKind kind = e_GM_CedActorKind::none;
  u32 flag = 0;  // character: its animation has an id of its own; object: starts again at the end
  i32 start_frame = 0;
  c_Vector3 place;
  std::string node;    // track, and node below the object
  std::string object;  // name of the player, the object or the vehicle
  std::string file;
  s_NOD* nod = nullptr;
  c_ske_stream* stream = nullptr;
  std::unique_ptr<c_MANM_Animation> anim;
};

class c_GM_CedMovie {
 public:
  c_GM_CedMovie(const char* ced, const char* manm);
  void Release();  // frees it, once its own operations have returned: the level script may end it in any event

  bool DoTick(float dt);  // true = it has ended
  bool Stop(i32 frame, bool recompute, bool raise_event);
  void ForgetNode(const void* nod);
  u32* GetPutAway(const c_GM_player* character);
  bool IsRunning() const { return !stopped; }

 private:
  bool LoadCed(const char* path);
  bool LoadManm(const char* path);
  void BeginMovie();
  void EndMovie();
  void TickCamera(u32 index, i32 tick);
  void TickActor(u32 index, i32 tick);
  void Raise(e_GM_CedEvent event, u32 index, i32 frame);
  void SetCameraFromTrack(i32 tick, const s_GM_CedCamera& camera);
  bool StartActor(i32 tick, s_GM_CedActor* actor);
  bool StartObject(i32 tick, s_GM_CedActor* actor);
  bool PlacePlayer(i32 tick, const s_GM_CedActor& actor);
  bool AnimateObject(i32 tick, s_GM_CedActor* actor);
  void ReleaseActors();

  c_MANM_Animation anim;
  s_MANM_TrackInfo time;
  float elapsed = 0;
  bool stopped = true;
  bool is_end_due = false;  // of one that can't be shown: its script waits for the end, once it has begun it
  u32 weapon_flag = 0;  // the player's hands are empty meanwhile
  u32 saved_weapon = 0;
  std::vector<s_GM_CedCamera> cameras;
  std::vector<s_GM_CedActor> actors;
};

// The level's one movie. While it runs the player is held, whatever his switches say, and nothing is saved.
void GAM_CED_Play(const char* ced, const char* manm);  // ends a running one first
void GAM_CED_Stop(bool raise_event);
void GAM_CED_DoTick(float dt);
bool GAM_CED_IsRunning();
u32* GAM_CED_GetPutAway(const c_GM_player* character);  // the weapon that he gets back afterwards; null: no film has it
