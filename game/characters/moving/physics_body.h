// The character as physics objects meet it: one body that stands or crouches, or three for one that lies.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_player;
struct s_GNT_PlayerSnapshot;
struct s_NOD;
struct s_Tesmor_obj_state;

constexpr float PL_FRICTION = 16;  // m/s2, of one who slides

struct s_GM_pl_physbody {
  c_GM_player* owner = nullptr;
  s_NOD* body = nullptr;                   // owned, like the next three
  s_NOD* prone_bodies[3] = {};             // middle, feet, head
  bool body_in = false, prone_in = false;  // in the physics world
  i32 shape_stance = 0;                    // the stance that the shapes are made for; -1 = make them anew
  bool massless = false;                   // adds `body` without mass: at a mounted gun it only has to be there
  bool push_pending = false;               // server: a push waits to be sent
  float push_timer = 0;                    // until the next one may go
  c_Vector3 push;
  c_Vector3 push_given;       // what the pushes so far leave of his speed
  c_Vector3 last_pos;         // where `body` was put last
  bool force_update = false;  // place the bodies at the next update, however near they are
  u32 pusher_id = 0;          // network id of whoever pushed this character last
  float pusher_time = 0;      // seconds for which it is held responsible
  u32 contact = 0;            // rounds in which physics may still push the character

  void Init(c_GM_player* player);
  // Keeps the bodies at the character. Null position: at its own and in its own stance.
  void Update(const c_Vector3* pos, u32 stance = 0, const s_GNT_PlayerSnapshot* received = nullptr);
  void SetMassless(bool on);
  void PushByPhysics();
  void SyncRemotePush();  // server, like the next
  void DoTick_SendPush(float dt);

  void ApplyShape();
  void AddSingle();
  void AddParts();
  void Remove();
  void Release();
  bool Owns(const s_NOD* node) const;
  bool GetDisplacement(c_Vector3* out) const;
  void AddDisplacement(const c_Vector3& v);
  void SetIgnoredObject(u32 id);
  void MarkContact();
  static c_Vector3 GetRecoil(const s_Tesmor_obj_state& state);  // faster than what has struck the body
};
