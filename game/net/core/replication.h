// How the states of characters travel: from their owner to the server, from there to everybody who may see them.
#pragma once

#include <vector>

#include "game/core/messages/messages.h"
#include "game/players/remote_state.h"

struct s_GNT_SrvClient;
struct s_GNT_SrvPlayer;

struct s_GNT_Observer {
  u32 client = 0;
  float timer = 0;
  bool changed = false;
  float time_jump = 0;  // since the last state sent there the owner's time has jumped to this
  s_GNT_ToldState told;
};

// What the server keeps of a player while he is in play.
struct s_GNT_Replication {
  s_GNT_SrvPlayer* player = nullptr;
  s_GNT_PlayerSnapshot state;
  std::vector<s_GNT_Observer> observers;
  s_GNT_LifeTimes life;
  float news_time = 0;     // the owner's, when the state last changed
  float quiet = 0;         // seconds since then
  u32 sampled_mode = ~0u;  // what the movement statistics saw last
  c_Vector3 sampled_position;

  explicit s_GNT_Replication(s_GNT_SrvPlayer* owner) : player(owner) {}
  void AddObserver(u32 client);
  void RemoveObserver(u32 client);
  void SetPosition(const c_Vector3& position) { state.position = followed = position; }
  void PutAt(const c_Vector3& position) { followed = position; }  // his owner does it too, and tells it
  void SendThere(const c_Vector3& position);                      // his owner hears it from here, like all others
  void SendToObservers(float dt);
  void SendComplete(u32 client);                                        // everything, for one who joins
  bool Apply(const s_GNT_PlayerSnapshot& now, s_GNT_SrvClient* owner);  // false: refused
  void SampleMovement(float elapsed);                                   // for the statistics
  // Where the player looks from. False: it has no place yet.
  bool GetViewPoint(c_Vector3* position, c_Vector3* direction) const;

 private:
  c_Vector3 followed;  // how far the server's body could follow him on foot
  bool Move(s_GNT_PlayerSnapshot* now, c_GM_player* character, s_GNT_SrvClient* owner);
  bool IsInReach(s_GNT_PlayerSnapshot* now, const c_GM_player& character);  // a place aboard is put right
  bool CrossBarrier(const s_GNT_PlayerSnapshot& now, c_GM_player* character, s_GNT_SrvClient* owner);
  s_GNT_BitStream Pack(u32 mask, float time_jump) const;  // those parts of the state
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
  if (c.mode == GNT_CAM_FREE) {
    io.Value(c.position);
    io.Value(c.direction);
  }
  if (c.mode == GNT_CAM_FOLLOW) io.Bits(c.player, 12);
}

// What a client is told of all the others together.
struct s_GNT_Line {
  float share = 1;  // of its turns that each of them gets

  void Tick(u32 lost_packets, float dt);  // once a frame, with all that the way there has lost so far
  bool LosesMessages() const { return wary > 0; }
  // Turns that somebody who moves gets out of those that his place alone would give him.
  float Share(float weight) {
    crowd += weight;
    return weight * share;
  }

 private:
  u32 lost = 0;
  float wary = 0;   // seconds since the last loss, counted down
  float crowd = 0;  // weights of those who have moved in this frame
};

enum e_GNT_Relevance : u32 { GNT_PATH_NEAR = 2, GNT_PATH_BEHIND = 3, GNT_PATH_FAR = 4 };

// How much an observer needs of something at `distance`; `ahead` is 1 straight ahead and 0 straight behind.
float GNT_ObserverWeight(float distance, float ahead);
