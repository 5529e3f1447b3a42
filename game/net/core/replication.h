// How the states of characters travel: from their owner to the server, from there to everybody who may see them.
#pragma once

#include <vector>

#include "game/core/messages/messages.h"
#include "game/players/snapshot.h"

class c_GNT_player;
class c_GNT_srvmain;
struct s_GNT_SrvClient;
struct s_GNT_SrvPlayer;

// Tells a state that belongs to a life that has ended. Times start at 0 with each life, and for a while states of the
// last one still arrive.
struct s_GNT_LifeTimes {
  float last_of_old_life = -1;  // below 0: there was none
  float since_respawn = 0;

  void Respawn(float last_time) { last_of_old_life = last_time, since_respawn = 0; }
  void Tick(float dt) { since_respawn += dt; }
  bool IsOfOldLife(float time) const { return last_of_old_life >= 0 && since_respawn < 1 && time >= last_of_old_life; }
};

// On the owner's machine, while the player is in play.
struct s_GNT_LocalStatusSender {
  c_GNT_player* player = nullptr;
  float time = 0;       // in play
  float countdown = 0;  // to the next look at the character
  s_GNT_PlayerSnapshot sent;

  explicit s_GNT_LocalStatusSender(c_GNT_player* owner);
  void Tick(float dt);
};

struct s_GNT_Observer {
  u32 client = 0;
  float timer = 0;
  u32 changed = 0;
  float time_jump = 0;  // since the last state sent there the owner's time has jumped to this
  s_GNT_PlayerSnapshot sent;
};

// On the server, while the player is in play.
struct s_GNT_Replication {
  s_GNT_SrvPlayer* player = nullptr;
  s_GNT_PlayerSnapshot state;
  std::vector<s_GNT_Observer> observers;
  s_GNT_LifeTimes life;
  u32 sampled_mode = ~0u;  // what the movement statistics saw last
  c_Vector3 sampled_position;

  explicit s_GNT_Replication(s_GNT_SrvPlayer* owner) : player(owner) {}
  void AddObserver(u32 client);
  void RemoveObserver(u32 client);
  void SetPosition(const c_Vector3& position) { state.position = position; }
  void SendToObservers(float dt);
  void SendComplete(u32 client);                                       // everything, for one who joins
  int Apply(const s_GNT_PlayerSnapshot& now, s_GNT_SrvClient* owner);  // 0: refused
  void SampleMovement(float elapsed);                                  // for the statistics
  // Where the player looks from. 0: it has no place yet.
  int GetViewPoint(c_Vector3* position, c_Vector3* direction) const;

 private:
  int Move(s_GNT_PlayerSnapshot* now, c_GM_player* character, s_GNT_SrvClient* owner);
  int CrossBarrier(const s_GNT_PlayerSnapshot& now, c_GM_player* character, s_GNT_SrvClient* owner);
  s_GNT_BitStream Pack(u32 mask, float time_jump) const;  // those parts of the state
};

// On every other machine, while the player is in play: the character moves from the earlier state to the later one.
struct s_GNT_RemoteState {
  float elapsed = 0, length = 0;  // seconds
  s_GNT_PlayerSnapshot earlier, later;
  float speed = 1;  // of the walking animation
  u32 running = 0;
  u32 received = 0;  // something has arrived
  s_GNT_LifeTimes life;
};

// What a client last told of its camera.
enum e_GNT_CameraMode : u32 { GNT_CAM_NONE = 0, GNT_CAM_FREE = 1, GNT_CAM_FOLLOW = 2 };
struct s_GNT_Camera {
  u32 mode = GNT_CAM_NONE;
  u32 player = 0;                 // followed
  c_Vector3 position, direction;  // of a free camera
};
template <class IO>
void Layout(IO& io, s_GNT_Camera& c) {
  io.Bits(c.mode, 2);
  if (c.mode == GNT_CAM_FREE) io.Value(c.position), io.Value(c.direction);
  if (c.mode == GNT_CAM_FOLLOW) io.Bits(c.player, 12);
}

enum e_GNT_Relevance : u32 { GNT_PATH_NEAR = 2, GNT_PATH_BEHIND = 3, GNT_PATH_FAR = 4 };

// How much an observer needs of something at `distance`; `ahead` is 1 straight ahead and 0 straight behind.
float GNT_ObserverWeight(float distance, float ahead);
