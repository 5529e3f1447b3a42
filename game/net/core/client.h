// Every process's part in the game: makes, ticks and removes its players, keeps the local human's choices and the link
// to the server.
#pragma once

#include <cstdio>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/net/connections.h"
#include "game/core/messages/messages.h"
#include "game/core/messages/records.h"
#include "game/net/core/join.h"
#include "game/net/core/replication.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

// Declarations are enough for parameters, pointers and the unique_ptr members, which keeps the
// many record headers out of all that include this one.
class c_GM_MP_ServerSettings;
class c_GNET_replay;
class c_GNT_main;
struct s_GM_MP_Class;
struct s_GM_explosion;
struct s_GM_shot;
struct s_MSG_Announced;
struct s_MSG_CmdMenuItem;
struct s_MSG_Command;
struct s_MSG_Damage;
struct s_MSG_DamageExt;
struct s_MSG_Glass;
struct s_MSG_Guns;
struct s_MSG_ItemData;
struct s_MSG_LoadMap;
struct s_MSG_Pings;
struct s_MSG_Results;
struct s_MSG_Score;
struct s_MSG_Seats;
struct s_MSG_Settings;
struct s_MSG_SrvSystem;
struct s_MSG_StartStatus;
struct s_MSG_Status;
struct s_MSG_Synchro;
struct s_MSG_Transfer;
struct s_MSG_VehicleTest;
struct s_SAV_Reader;
struct s_SAV_Writer;

// ClearForNextMap rebuilds this from class_index and equipment alone, and all else falls back to
// the values given here. A new field that should outlive a map has to be named there too.
struct s_GNT_LocalState {  // the local human's choices and requests
  // RequestSideClass stores side, class and equipment as soon as it has sent them, without waiting
  // for the server's answer.
  u32 side = GNT_SIDE_NONE;
  u32 class_index = 0, equipment = 0;
  // Optional because 0 is a side as well and couldn't stand for "none".
  std::optional<u32> full_side{};  // that has had no place for him, until he reads so
  u32 press_fire = 0;              // request that waits for the fire key, 0 = none
  bool answered = false;
  float press_fire_timer = 0;  // above 0 it is answered without a key
  float idle_time = 0;         // seconds without input
  float promotion_time = 0;    // seconds that the notice still stays
  u32 last_rank = 1;

  // Resets answered together with the request, or a new one would pass for answered. The timer
  // stays as it was.
  void SetPressFire(u32 request) {
    press_fire = request;
    answered = false;
  }
  void Tick(float dt);

 private:
  void AnswerPressFire(float dt);
  void ReportIdle(float dt);
  void ShowPromotion(float dt);
};

std::string GNT_GetPlayerName();  // as others read it
// An empty name means "not read yet", and assigning {} makes the next Fill read everything again.
struct s_GNT_LocalProfile {
  std::string name;
  // One for side 0 and one for side 1, as indices into that side's prop lists. A dedicated server
  // leaves them at their defaults.
  s_GNT_Appearance appearance[2];
  void Fill();  // from the player's profile, once
};

// Keeps the player's number and copies of his name and score rather than a pointer, so it stays
// readable when he is removed. ClearForNextMap resets it whole.
struct s_GNT_Results {  // end of a round: the game stands and the camera looks at the best player
  bool on = false;
  u32 player = 0;
  std::u16string name;
  i32 score = 0;
  u32 kills = 0, deaths = 0;
};

// The constructor stores the object in GNT_players, through which code such as GNT_CheckPlayer
// finds players, so a second one would take the place of the first there. Players are made in
// CreatePlayer and end in RemovePlayer; whoever keeps a pointer to one has to reckon with his
// removal.
class c_GNT_clnmain : public c_GNT_Players {
 public:
  c_GNT_clnmain();
  // Has to be defined where c_GM_MP_ServerSettings and c_GNET_replay are complete, because
  // destroying the unique_ptr members needs their full types. Defaulted here it wouldn't compile
  // for users of this header alone.
  ~c_GNT_clnmain();
  // A copy would release the same connection and players a second time.
  c_GNT_clnmain(const c_GNT_clnmain&) = delete;
  c_GNT_clnmain& operator=(const c_GNT_clnmain&) = delete;

  int Init(c_GNT_main* new_owner);  // the connection layer's answer
  // Serves the network but not the players, who have TickPlayers. That lets JoinLocal call it in
  // its wait without moving anybody.
  void DoTick(float dt, u32 flags);
  // Events and messages that end up dropped count as something too.
  bool ReceiveMessages();  // true: there was something
  void TickPlayers(float dt, u32 flags);
  void Release();
  void ClearForNextMap();

  // A later DoTick brings the outcome: either GNT_game.client_id is set or the owner has a net
  // error.
  bool Join(const s_NET_Address& server, const char* scrambled_password);  // true: the request is on its way
  // Blocks until the answer or the timeout and ticks the client meanwhile. It needs a server in
  // the same process and gives false without one.
  bool JoinLocal();                                                        // true: joined

  // ---- sending ----
  void SendMessage(const void* data, u32 length, e_GNT_Delivery delivery, u32 a = 0, u32 b = 0);
  void Send(const s_GNT_BitStream& message, e_GNT_Delivery delivery = GNT_DELIVERY_DEFAULT);
  // Packs the record and goes on to the overload for streams, so everything sent this way shares
  // its check for overflow and the silence during a replay.
  template <class T>
  void Send(e_GNT_MsgType type, const T& record, e_GNT_Delivery delivery = GNT_DELIVERY_DEFAULT) {
    Send(GNT_Pack(type, record), delivery);
  }
  void Send(e_GNT_MsgType type) { Send(type, s_MSG_Empty{}); }
  // True only if a handler got a whole record and met no unknown name. Each false has also counted
  // in dropped_messages.
  bool _ProcessMsg(const u8* message, u32 length);
  bool GetServerQos(s_NET_Stats* out);  // true: connected

  // ---- players ----
  c_GNT_player* CreateLocalPlayer();
  // Null if the player's own Init fails. Without info it gives a bare player, listed but neither
  // numbered nor announced to the server.
  c_GNT_player* CreatePlayer(const s_GNT_PlayerInfo* info, u32 id);  // id 0: a player of this client
  // Even when not silent, the server is told only of a player with both an id and a local_id: one
  // made here that has his number in the game.
  void RemovePlayer(c_GNT_player* player, bool silent);              // silent: the server is not told
  void ResetPlayerScores(u32 groups);                                // e_GNT_ScoreGroup
  // Gives the current number and then steps on: the first call returns 1, the next 2.
  u32 NewUniqueId() { return unique_id++; }
  void UpdatePlayerVisibility(bool forced);
  void RenderPlayerEffects();

  // ---- the local human ----
  void RequestSideClass(u32 side, u32 class_index, u32 equipment, u32 respawn_group);
  void SendChat(u32 player, const char* text, bool team);
  void SendConsoleCommand(const char* text, bool admin);
  void WriteStateLog(FILE* file);

  // ---- saved games ----
  void Save(const s_SAV_Writer& out);
  void Load(const s_SAV_Reader& in);
  void SaveAi(const s_SAV_Writer& out);
  void LoadAi(const s_SAV_Reader& in);

  // ---- handlers of messages from the server ----
  void _Msg_LocalPl_IdAnswer(const s_MSG_IdAnswer& m);
  // The dispatcher deduces from a handler's signature which record to read, so changing the
  // parameter type changes how the message is unpacked. Overloading such a name would make its
  // address ambiguous.
  void _Msg_CreatePlayer(const s_MSG_Announced& m);
  void _Msg_Player_Respawn(const s_MSG_Respawn& m);
  void Msg_RespawnVehicle(const s_MSG_RespawnVehicle& m);
  void Msg_Derespawn(const s_MSG_Player& m);
  void Msg_ReleasePlayer(const s_MSG_Player& m);
  void Msg_LoadMap(const s_MSG_LoadMap& m);
  void Msg_LoadFinished(const s_MSG_Empty& m);
  void Msg_PlStatus(const s_MSG_Status& m);
  void Msg_ImprovePos(const s_MSG_Position& m);
  void Msg_LiesOn(const s_MSG_LiesOn& m);
  void Msg_ImproveMoveDir(const s_MSG_Push& m);
  void Msg_StartStatus(const s_MSG_StartStatus& m);
  void Msg_Missile(const s_GM_shot& m);
  void Msg_MissileShort(const s_MSG_MissileShort& m);
  void Msg_Damage(const s_MSG_Damage& m);
  void Msg_DamageExt(const s_MSG_DamageExt& m);
  void Msg_WeaponChange(const s_MSG_PlayerWeapon& m);
  void Msg_WeaponReload(const s_MSG_PlayerWeapon& m);
  void Msg_WeaponBayonetChange(const s_MSG_PlayerWeapon& m);
  void Msg_MwpUsingChange(const s_MSG_MwpUser& m);
  void Msg_MwpsStartStatus(const s_MSG_Guns& m);
  void Msg_VehicleUsingChange(const s_MSG_VehicleOccupant& m);
  void Msg_VehiclesStartStatus(const s_MSG_Seats& m);
  void Msg_VehicleExit(const s_MSG_VehicleExit& m);
  void Msg_VehicleSwapSeat(const s_MSG_Seat& m);
  void _Msg_WeaponPickup(const s_MSG_WeaponPickup& m);
  void Msg_WeaponRelease(const s_MSG_WeaponRelease& m);
  void Msg_ItemPickupAnswer(const s_MSG_ItemPickupAnswer& m);
  void Msg_ItemDataChange(const s_MSG_ItemData& m);
  void Msg_Explosion(const s_GM_explosion& m);
  void Msg_WeapMpChange(const s_MSG_WeapMpChange& m);
  void Msg_SideClassMessage(const s_MSG_SideClass& m);
  // Takes plain values instead of a record, so GNT_Handle can't call it; other code has to.
  void Msg_SideClassChange(u32 player, u32 side, u32 class_index, u32 equipment, bool ready);
  void Msg_SideChangeFailed(const s_MSG_SideKept& m);
  void Msg_ClassChangeFailed(const s_MSG_ClassKept& m);
  void Msg_Stats(const s_MSG_Score& m);
  void Msg_PressFire(const s_MSG_Short& m);
  void Msg_Chat(const s_MSG_Chat& m);
  void Msg_Heal(const s_MSG_Health& m);
  void Msg_ControlLock(const s_MSG_ControlLock& m);
  void Msg_GiveMedkit(const s_MSG_Gift& m);
  void Msg_AmmoChange(const s_MSG_Ammo& m);
  void Msg_AmmoRefill(const s_MSG_Gift& m);
  void Msg_AmmoRemove(const s_MSG_AmmoRemove& m);
  void Msg_PlAction(const s_MSG_PlAction& m);
  void Msg_RespGroupChange(const s_MSG_RespGroup& m);
  void Msg_MwpCreate(const s_MSG_MwpPlaced& m);
  void Msg_MwpRemove(const s_MSG_Number& m);
  void OnServerCommand(const s_MSG_Command& m);
  void Msg_NodScript(const s_MSG_NodScript& m);
  void Msg_CmdMenuItem(const s_MSG_CmdMenuItem& m);
  void _Msg_WeaponAdd(const s_MSG_PlayerWeapon& m);
  void Msg_GlassState(const s_MSG_Glass& m);
  void Msg_GlassBroken(const s_MSG_Glass& m);
  void Msg_SystemAnim(const s_MSG_SystemAnim& m);
  void Msg_MoveSpeed(const s_MSG_MoveSpeed& m);
  void Msg_BloodSplash(const s_MSG_BloodSplash& m);
  void Msg_BecameAdmin(const s_MSG_Empty& m);
  void Msg_Pings(const s_MSG_Pings& m);
  void Msg_VehicleHorn(const s_MSG_Number& m);
  void Msg_AiSpeech(const s_MSG_AiSpeech& m);
  void Msg_VehicleHealth(const s_MSG_VehicleHealth& m);
  void Msg_NewMapComes(const s_MSG_Empty& m);
  void Msg_Upload(const s_MSG_Transfer& m);
  void Msg_ResultsMode(const s_MSG_Results& m);
  void _Msg_System(const s_MSG_SrvSystem& m);
  void Msg_RestartNotice(const s_MSG_Empty& m);
  void Msg_ConsoleTextId(const s_MSG_Short& m);
  void Msg_ConsoleText(const s_MSG_ConsoleText& m);
  void Msg_Restart(const s_MSG_Byte& m);
  void Msg_ReleaseForNextMap(const s_MSG_Empty& m);
  void Msg_Settings(const s_MSG_Settings& m);
  void Msg_ScriptSynchro(const s_MSG_Synchro& m);
  void Msg_ScriptMsg(const s_MSG_Script& m);
  void Msg_Ping(const s_MSG_Empty& m);
  void Msg_PingAnswer(const s_MSG_Empty& m);
  void Msg_Pause(const s_MSG_Empty& m);
  void Msg_NetTest(const s_MSG_Number& m);
  void Msg_SetTimeout(const s_MSG_Number& m);
  void Msg_VehicleTest(const s_MSG_VehicleTest& m);

  // Null before Init and after Release, which uses it to tell whether there is anything to undo.
  c_GNT_main* owner = nullptr;
  bool admin = false;  // the server has accepted this client as administrator
  s_GNT_LocalState local;
  s_GNT_LocalProfile profile;
  s_GNT_Results results;
  // Release drops it, while ClearForNextMap leaves it for the next map.
  std::unique_ptr<c_GM_MP_ServerSettings> received_settings;  // mutators of the server
  // Made in the constructor, so the methods use it without testing for null.
  std::unique_ptr<c_GNET_replay> replay;
  // Empty messages, those too early for a level, malformed or unknown ones, and those that name
  // something unknown.
  u32 dropped_messages = 0;
  // Ended with its own Release, not with delete. It is null if Init couldn't make one, so sending
  // and receiving test it first.
  c_NET_Client* connection = nullptr;

 private:
  bool Connect(const s_NET_Address& server, const s_GNT_JoinRequest& request);
  void OnConnectionEvent(const s_NET_ClnEvent& event);
  void OnJoinAnswer(const s_NET_ClnEvent& event);
  void OnCharacterMade(c_GNT_player* player);
  void SendCurCamera(float dt);
  void AddWeaponChoices(s_GNT_PlayerInfo* info);
  void TellOfLackingWeapons(const s_GM_MP_Class& c, u32 equipment, u32 wished);

  // TickPlayers' copy of the list, a member so that its memory is reused each frame. Afterwards it
  // may hold pointers to removed players and must not be read.
  std::vector<c_GNT_player*> ticked;
  // Handle of the join that waits for its answer, 0 = none.
  u32 pending_join = 0;
  u32 next_local_id = 1;
  u32 unique_id = 1;
  bool knows_of_lack = false;  // weapons that only the server's game has
  struct {
    u32 sent = 1, confirmed = 1;
  } net_test;
  // What the server was last told, not the last view: it changes only when a camera message goes
  // out.
  s_GNT_Camera reported;
  float camera_timer = 0, camera_time = 0;
};
