// Scripts of scene objects: doors, switches, vehicles, items; and the frame's physics and weapon events for them.
#pragma once

#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "game/core/spans.h"

class c_GNT_player;
struct s_NOD;
struct s_Tesmor_contact;

enum e_GAM_ObjScriptFlag : u32 {
  OSF_SHOT_HITS = 1,
  OSF_EXPLOSION_HITS = 2,
  OSF_CONTACTS = 4,
  OSF_PHYSICS_EVENTS = 0x10,  // told when it wakes and when it rests
};

struct s_GAM_ObjScript {
  u32 script = 0;
  float elapsed = 0;
  float interval = -1;  // seconds; negative = no ticks
  u32 flags = 0;        // e_GAM_ObjScriptFlag
  u32 owner = 0;        // handle of whom the script belongs to, 0 for scene objects
  std::string given;    // by another script, this file; empty: the object's own
  bool begun = false;   // it has been told of its start or of its return from a saved game
};

enum e_GAM_ObjEvent : u32 {
  OEV_INIT = 1,
  OEV_RELEASE = 2,
  OEV_RESTORED = 3,
  OEV_TICK = 4,
  OEV_HIT = 5,
  OEV_MESSAGE = 6,
  OEV_ACTIVATION = 8,
  OEV_STAGE_CHANGES = 9,
  OEV_STAGE_CHANGED = 10,
  OEV_USED = 11,
  OEV_CAN_USE = 12,
  OEV_NET_OBJECT = 13,
  OEV_NET_ITEM = 14,
  OEV_NET_TO_SERVER = 15,
  OEV_NET_TO_CLIENT = 16,
  OEV_VEHICLE_WHEEL = 17,
  OEV_VEHICLE = 18,
  OEV_REPAIR = 19,
};
enum e_GAM_ObjHit : u32 { OBJ_HIT_SHOT = 1, OBJ_HIT_CONTACT = 2, OBJ_HIT_EXPLOSION = 3 };

void GAM_OBJSCR_Bind(s_NOD*, bool from_save);  // the node and everything below
void GAM_OBJSCR_BindScene(bool from_save);
void GAM_OBJSCR_BeginNew(s_NOD*);  // after a saved game: those that it didn't know
void GAM_OBJSCR_Release(s_NOD*);
void GAM_OBJSCR_ReleaseModelScripts(s_NOD*);
void GAM_OBJSCR_ReleaseScene();
void GAM_OBJSCR_DeleteLink(s_NOD*);                                  // the script of one node, without an event
s_GAM_ObjScript* GAM_OBJSCR_AddLink(s_NOD*, u32 script, u32 owner);  // listed for ticks, without an event
void GAM_OBJSCR_SetFlags(s_NOD*, u32 flags);                         // what its script, if any, is told
bool GAM_OBJSCR_Give(s_NOD*, const char* file);                      // in place of the one it has, without an event
void GAM_OBJSCR_KeepGiven(const s_NOD*, const char* file);           // in each round of a server; null: none
bool GAM_OBJSCR_HasOwn(const s_NOD*);                                // the scene or its model gives it one

struct s_GAM_ShotHit {
  s_NOD *scripted = nullptr, *nod = nullptr;
  c_Vector3 point, direction;
  u32 missile = 0;
  c_GNT_player* shooter = nullptr;
  u32 extra = 0;
};
struct s_GAM_ExplosionHit {
  s_NOD *scripted = nullptr, *nod = nullptr;
  float damage = 0, weight = 0, reached_weight = 0;
  c_GNT_player* owner = nullptr;
  u32 value = 0, weapon = 0;
};

// Events of a frame, delivered in a fixed order after the physics step. What is added meanwhile waits for the next
// time.
class c_GAM_ObjEventQueue {
 public:
  void AddContact(s_NOD* scripted, const s_Tesmor_contact&);  // summed for each touched node
  void AddShotHit(const s_GAM_ShotHit&);
  void AddExplosionHit(const s_GAM_ExplosionHit&);
  void AddActivation(s_NOD* scripted, s_NOD* changed, u32 value);
  void Dispatch();
  void Release();
  void Forget(const s_NOD*);

 private:
  struct s_Contact {
    s_NOD *scripted = nullptr, *touched = nullptr;
    c_Vector3 a, b;   // impulse in all, point of the strongest contact
    float value = 0;  // strength in all
    float strongest = 0;
  };
  struct s_Hit {  // players as script handles: they may leave before the delivery
    s_GAM_ShotHit hit;
    u32 shooter = 0;
  };
  struct s_Blast {
    s_GAM_ExplosionHit hit;
    u32 owner = 0;
  };
  struct s_Activation {
    s_NOD *scripted = nullptr, *changed = nullptr;
    u32 value = 0;
  };
  void SendActivations(bool woke);

  std::vector<s_Contact> contacts;
  std::vector<s_Hit> shots;
  std::vector<s_Blast> explosions;
  std::vector<s_Activation> activations;
};
extern GM_OfLevel<c_GAM_ObjEventQueue, GM_NotSaved<"told in the frame in which it happened">> GAM_obj_events;
