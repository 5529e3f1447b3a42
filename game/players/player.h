// One player as every client sees it: the local human, a character of the level, or somebody on another machine. Owns
// its character.
#pragma once

#include <memory>

#include "engine/script/script.h"
#include "game/players/player_info.h"
#include "game/players/score.h"

class c_GM_player;
struct s_GNT_BitStream;
struct s_GNT_LocalStatusSender;
struct s_GNT_RemoteState;
struct s_MSG_Status;

enum e_GNT_PlayerState : u32 { GNT_PL_CREATED = 1, GNT_PL_IN_PLAY = 2 };

class c_GNT_player {
 public:
  c_GNT_player();
  ~c_GNT_player();
  c_GNT_player(const c_GNT_player&) = delete;
  c_GNT_player& operator=(const c_GNT_player&) = delete;

  bool Init(const s_GNT_PlayerInfo& source);
  bool InitGMplayer();  // makes the character anew; true also for those who need none
  void Delete();        // ends and frees it, once its own operations have returned
  void Release() { Delete(); }

  void Respawn(const s_GM_MP_RespPoint& point, bool exact);
  void Derespawn();
  void DoTick(float dt, u32 flags);

  u32 GetPlayerId() const { return id; }
  e_GM_pl_control GetControl() const { return info.control; }
  bool IsInPlay() const { return state == GNT_PL_IN_PLAY; }
  bool IsHuman() const { return info.IsHuman(); }
  bool IsLocal() const { return GM_IsLocal(info.control); }  // steered on this machine
  const char* GetName() const { return shown_name; }
  const char16_t* GetNameW() const { return shown_wide_name; }
  void SetRank(u32 rank);  // also makes the shown names

  u32 GetSelectedWeapon() const;  // type; 0 = none. Before he is in play: the wanted one
  bool SelectWeapon(u32 type, bool at_once);

  void ChangeSideGroupMember(u32 side, u32 group, u32 member);
  void WriteInfo(s_GNT_BitStream* stream) const;  // as this client announces it to the server

  void ReceiveExtStatus(const s_MSG_Status& m);
  void ResetRemoteState();  // both snapshots are the present state

  // Fills an info for a side and class, with the equipment chosen for the four slots.
  static void ApplySideClass(s_GNT_PlayerInfo* info, u32 side, u32 class_index, u32 equipment);
  static void ForgetCharacter(c_GM_player* character);  // the characters of all players do

  u32 id = 0;        // from the server, 0 until it answers
  u32 local_id = 0;  // of a player that this client created
  e_GNT_PlayerState state = GNT_PL_CREATED;
  s_GNT_PlayerInfo info;
  c_GM_player* character = nullptr;  // one reference; null for spectators
  s_GNT_Score score;
  u32 rank = 0;  // shown with the name
  u32 ping = 0;  // milliseconds
  u32 respawn_group = 0, wanted_respawn_group = 0;
  u32 script_props[2] = {};  // kept for scripts, without a meaning to the game
  s_SCR_Maker maker;

  std::unique_ptr<s_GNT_LocalStatusSender> sender;  // only in multiplayer and in play, like the next
  std::unique_ptr<s_GNT_RemoteState> remote;

 private:
  void ReleaseCharacter();
  void TickLocal(float dt, u32 flags);
  void TickRemote(float dt, u32 flags);
  void TickFallen(float dt, u32 flags);
  void FollowRemoteWalk(bool may_run);

  float last_remote_time = -1;  // of the life before, so that late states of it are known
  char shown_name[64] = {};
  char16_t shown_wide_name[64] = {};
};
