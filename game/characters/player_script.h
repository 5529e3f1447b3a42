// The compiled script of a character: what the game tells it and what it may answer.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "engine/script/script.h"

class c_GNT_player;
struct s_GAM_PlScriptEvent;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_Plscr_info;

enum e_GM_PlScriptEvent : u32 {
  PLSCR_INIT = 1,
  PLSCR_RELEASE = 2,
  PLSCR_CREATED = 3,
  PLSCR_DELETED = 4,
  PLSCR_RESPAWNED = 5,
  PLSCR_DERESPAWNED = 6,
  PLSCR_HIT = 7,
  PLSCR_KILLED = 8,
  PLSCR_HEALED_FROM_COMA = 9,
  PLSCR_TICK = 10,
  PLSCR_MESSAGE = 11,
  PLSCR_JUST_LOADED = 12,
  PLSCR_INTERACTION = 13,
  PLSCR_FIRE_SWALLOWED = 14,
  PLSCR_COMMAND = 15,
  PLSCR_MAIN_TASK_FINISHED = 20,
  PLSCR_MOVE_ENDED = 21,
  PLSCR_SCRIPT_MODE = 22,
  PLSCR_TEAM_COMMAND = 23,
};
enum e_GM_PlScriptState : u32 { PLSCR_NEW = 1, PLSCR_RUNNING = 2, PLSCR_WAITING = 3 };

class c_GM_PL_script {
 public:
  static constexpr u32 MESSAGES = 32;
  struct s_Message {
    u32 word[3] = {};
    c_Vector3 vector;
  };

  u32 state = PLSCR_NEW;
  std::string name;
  u32 handle = 0;
  s_NOD* nod = nullptr;            // the node that the level binds it to
  c_GNT_player* player = nullptr;  // whose script it is
  float interval = 0;              // seconds between ticks, chosen by the script
  float elapsed = 0;               // since the last one
  std::vector<s_Message> messages;
  s_SCR_Maker maker;  // of one without a node

  ~c_GM_PL_script();

  bool Init(const char* script, s_NOD* node);                     // false = not loaded
  void AddMessage(u32 a, u32 b, u32 c, const c_Vector3* vector);  // dropped when the queue is full
  bool DeliverMessages();                                         // true = there were some
  void Tick(float dt);
  void GetInfo(s_SC_Plscr_info* out) const;
  void Save(const s_SAV_Writer& out) const;
  bool Load(const s_SAV_Reader& in);  // false = broken

  void _Call_ScriptInit();
  void _Call_ScriptRelease();
  void _Call_PlCreated();
  void OnPlayerDeleted();
  void _Call_PlRespawned();
  float _Call_PlDerespawned();  // the interval that the script leaves, 0 when it fails
  void _Call_Pl_Hit(c_GNT_player* attacker);
  void _Call_Pl_Killed(c_GNT_player* killer);
  void _Call_Pl_HealedFromComa();
  void _Call_JustLoaded();
  void _Call_Interaction(c_GNT_player* other, u32 choice);
  void _Call_Interaction();             // a press of the fire key that was not allowed
  void _Call_Interaction(u32 command);  // from the command keys
  void _Call_AI_MainTask_Finished(u32 task);
  void _Call_AI_MoveAt_Callback(u32 number, u32 result);
  void _Call_AI_ScriptMode_Event(u32 event, u32 value);
  bool _Call_AI_TeamCmd_Validate();  // true = it may be ordered about

 private:
  bool Call(s_GAM_PlScriptEvent* event, bool warning, const char* name);
  void Interact(e_GM_PlScriptEvent code, u32 p1 = 0, u32 p2 = 0);
};

class c_GM_PL_script_list {
 public:
  bool Add(const char* name, s_NOD* node);
  u32 SendTimeTick(float dt);  // how many loads the scripts announced
  bool DeliverMessages();      // true = there were some
  void ActivateAll();          // those of a multiplayer game that wait
  void Restart();  // a level begins anew: those whom the level's or the mode's script has added go on with it
  void Release();
  void Save(const s_SAV_Writer& out) const;
  bool Load(const s_SAV_Reader& in);  // false = broken

  std::vector<std::unique_ptr<c_GM_PL_script>> scripts;  // the newest first
  bool activated = false;
  u32 created = 0;  // players that scripts have made; SendTimeTick counts those of its tick

 private:
  void End(c_GM_PL_script* script);
  void LookForNewcomers();

  std::vector<std::string> newcomers;  // places in the scene that the loaded game didn't know
};
extern c_GM_PL_script_list GM_PL_scripts;
void GAM_InitScenePlayers(bool force);  // those of the scene's nodes
