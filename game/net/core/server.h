// The deciding side of every game: knows the connected clients and their players, checks what they ask for and tells
// everybody what happened.
#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "engine/net/connections.h"
#include "game/core/messages/messages.h"
#include "game/core/messages/records.h"
#include "game/core/spans.h"
#include "game/net/core/deeds.h"
#include "game/net/core/server_client.h"
#include "game/net/rules/ban_list.h"
#include "game/net/rules/rank_db.h"
#include "game/net/trust/blasts.h"
#include "game/net/trust/guesses.h"

class c_GM_MP_ServerSettings;
class c_GM_player;
class c_GNT_RemoteConsole;
class c_GNT_SrvListeners;
class c_GNT_main;
struct s_GM_pl_hit;
struct s_GM_shot;
struct s_MSG_ClnSystem;
struct s_MSG_CmdMenuItem;
struct s_MSG_DoorAction;
struct s_MSG_ItemRequest;
struct s_MSG_ItemScript;
struct s_MSG_NewPlayer;
struct s_MSG_OwnStatus;
struct s_MSG_SoundStats;
struct s_MSG_SynchroRequest;
struct s_MSG_TransferAnswer;
struct s_MSG_VehicleControl;
struct s_MSG_VehicleTestAnswer;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GNT_KickReason : u32 {
  GNT_KICK_ADMIN = 0,
  GNT_KICK_VOTING = 1,
  GNT_KICK_IDLE = 3,
  GNT_KICK_TEAMKILL = 4,
  GNT_KICK_PING = 5,
  GNT_KICK_REPLACED = 6,  // said to him alone
};
enum e_GNT_BanReason : u32 { GNT_BAN_ADMIN = 0, GNT_BAN_VOTING = 1, GNT_BAN_TEAMKILL = 3 };
enum e_GNT_ChatState : u32 { GNT_CHAT_SPECTATOR = 1, GNT_CHAT_DEAD = 2, GNT_CHAT_ALIVE = 3 };
enum e_GNT_MapStart : u32 { GNT_START_MAP = 1, GNT_START_STATE = 2, GNT_START_ALL = 3 };

// A weapon that falls out of somebody's hands when its animation has come that far.
struct s_GNT_Drop {
  float delay = 0;  // seconds
  u32 item_type = 0, player = 0;
  std::vector<u8> data;  // the weapon's drop state
};

class c_GNT_srvmain {
 public:
  c_GNT_srvmain();
  ~c_GNT_srvmain();
  c_GNT_srvmain(const c_GNT_srvmain&) = delete;
  c_GNT_srvmain& operator=(const c_GNT_srvmain&) = delete;

  bool Init(c_GNT_main* new_owner, bool local_only);  // false: the network error is set
  void DoTick(float dt);
  void ConnectionTick(float dt);  // takes what has arrived
  bool Flush();                   // the same before a save; true when there was something
  void BeginNextLives();          // of those whose deaths have been told by now
  void Release();

  // ---- sending ----
  void SendMessage(u32 client, const void* data, u32 length, e_GNT_Delivery delivery, u32 a = 0, u32 b = 0,
                   const u32* skip = nullptr, u32 skips = 0);  // client 1: all
  void Send(const s_GNT_To& to, const s_GNT_BitStream& message, e_GNT_Delivery delivery = GNT_DELIVERY_DEFAULT);
  template <class T>
  void Send(const s_GNT_To& to, e_GNT_MsgType type, const T& record, e_GNT_Delivery delivery = GNT_DELIVERY_DEFAULT) {
    Send(to, GNT_Pack(type, record), delivery);
  }
  void Send(const s_GNT_To& to, e_GNT_MsgType type) { Send(to, type, s_MSG_Empty{}); }
  // All but the server's own client, which shares what the server has changed already.
  s_GNT_To Others() const { return s_GNT_To::AllBut(GetLocalClientId()); }
  s_GNT_To OthersThan(u32 client) const { return s_GNT_To::AllBut(client, GetLocalClientId()); }
  bool _ProcessMsg(u32 client, const u8* message, u32 length);

  // ---- clients and players ----
  u32 CountClients() const { return static_cast<u32>(clients.size()); }
  u32 GetLocalClientId() const;  // 0: there is none
  s_GNT_SrvClient* FindClient(u32 client);
  s_GNT_SrvClient* FindClientOfPlayer(u32 player);
  s_GNT_SrvPlayer* FindSrvPlayer(u32 player, s_GNT_SrvClient** client = nullptr);
  bool GetClientAddress(const s_GNT_SrvClient* client, u32* ip, u32* port);  // host order
  bool GetClientQos(u32 client, s_NET_Stats* out);                           // true: known
  bool IsClientNotReady(u32 client);
  bool IsClientAdmin(u32 client);                                                        // one who is not is told so
  u32 NewPlayerId();                                                                     // 0: all are taken
  s_GNT_SrvPlayer* AddSrvPlayer(s_GNT_SrvClient* client, const s_GNT_PlayerInfo* info);  // null info: a saved game
  void RemoveSrvPlayer(s_GNT_SrvClient* client, s_GNT_SrvPlayer* player, bool announce);
  void RemoveClient(s_GNT_SrvClient* client, bool announce);
  template <class F>
  void ForEachPlayer(F f) {  // f(client, player); it may remove players
    for (size_t c = 0; c < clients.size(); c++) {
      s_GNT_SrvClient* const client = clients[c].get();
      for (size_t p = 0; c < clients.size() && clients[c].get() == client && p < client->players.size();) {
        s_GNT_SrvPlayer* const player = client->players[p].get();
        f(client, player);
        if (c < clients.size() && clients[c].get() == client && p < client->players.size())
          p += client->players[p].get() == player;
      }
    }
  }
  s_GNT_Deeds& GetDeeds(const s_GNT_SrvClient& client);
  // People: soldiers of scripts take nobody's place.
  u32 CountSidePlayers(u32 side, const s_GNT_SrvPlayer* without);
  u32 CountClassPlayers(u32 side, u32 class_index, const s_GNT_SrvPlayer* without);
  bool IsSideOpen(u32 side, const s_GNT_SrvPlayer* player);   // to one more, who may be on it already
  bool HasSideRoom(u32 side, const s_GNT_SrvPlayer* player);  // the same whether it is locked or not
  bool FindClassWithRoom(u32 side, u32* class_index, const s_GNT_SrvPlayer* player);  // false: none that he may take
  float GetNearestPlayerDistance(const c_Vector3& point, u32 except = 0);             // to one who lives there
  void RenameRespawnGroup(u32 from, u32 to);
  void RemovePeopleOfEndedScripts();
  void AskForRespawns();  // after a restart: the mode's script brings everybody in again

  // ---- joining ----
  bool IsFull();
  bool HasItsShare(u32 party);  // the address
  bool CheckPassword(const char* scrambled);
  u32 RefusePassword(const char* scrambled, const u8* identity, u32 party);  // 0: it is right
  bool IsVip(const char* name);
  bool IsBanned(const u8* identity);
  u32 CheckJoin(const s_NET_JoinData& data, u32 party = 0);  // 0, or why not: e_GNT_Refusal
  void SendMapStart(u32 client, u32 parts);                  // e_GNT_MapStart
  void SendObjectStates(s_GNT_SrvClient* client);
  void SendLadders(u32 client);

  // ---- replication ----
  void SendFullStates(u32 client);
  void AddObserver(s_GNT_SrvClient* client);
  bool GetCamera(s_GNT_SrvClient* client, c_Vector3* position, c_Vector3* direction);  // false: none
  u32 PathRelevance(s_GNT_SrvClient* client, const c_Vector3* points, u32 count);      // e_GNT_Relevance
  bool IsWatchedBy(const s_GNT_SrvClient* client, u32 player) const;  // the client's camera follows that player

  // ---- events ----
  void SendDamage(u32 player, float health, float damage, const s_GM_pl_hit* hit, bool was_alive, bool phase_changed,
                  bool excused, i32 score);
  void SendControlLock(u32 player, u32 kind, float seconds);
  void SetPressFire(s_GNT_SrvClient* client, u32 request);
  void CancelPressFire();
  u32 GetChatState(u32 player);  // e_GNT_ChatState
  void AddDrop(s_GNT_Drop drop);
  void ForgetDrops(u32 player);
  // The thing drops at once; without `velocity` and `spin` it just falls. False: there is no room for it.
  bool DropIntoWorld(const s_GNT_Drop& drop, c_GM_player* character, const c_Vector3* velocity = nullptr,
                     const c_Vector3* spin = nullptr);
  void KillPlayer(u32 client, u32 player);  // by a fall, or at the client's own wish
  void SendBloodSplash(u32 shooter, u32 player, const c_Vector3& position, const c_Vector3& direction);
  void SendGlassState(u32 client);
  void DerespawnAllPlayers();
  void ResetScores(u32 groups);                                                        // e_GNT_ScoreGroup
  bool Autobalance(u32* side, u32* class_index, u32* group, s_GNT_SrvPlayer* player);  // true: moved to the other side

  // ---- administration ----
  void SendKick(u32 client, u32 player, u32 reason);
  void BanClient(u32 client, u32 player, u32 hours, u32 reason);  // 0 hours: for ever
  void SendConsoleText(u32 client, const char* text);             // client 0: this machine
  void SendConsoleTextId(u32 client, u32 number);
  void SaveRankDb();  // the level ends: players leave, ranks are kept
  void WriteStateLog(FILE* file);

  // ---- saved games ----
  void Save(const s_SAV_Writer& out);
  void Load(const s_SAV_Reader& in);

  // ---- handlers of messages from clients ----
  void _CreateSrvPlayer(u32 client, const s_MSG_NewPlayer& m);
  void _Player_RespawnRequest(u32 client, const s_MSG_Respawn& m);
  void _Player_DerespawnRequest(u32 client, const s_MSG_Player& m);
  void Msg_ReleasePlayer(u32 client, const s_MSG_Player& m);
  void Msg_ItemCreate(u32 client, const s_MSG_ItemRequest& m);
  void Msg_DoorAction(u32 client, const s_MSG_DoorAction& m);
  void Msg_PlStatus(u32 client, const s_MSG_OwnStatus& m);
  void Msg_Missile(u32 client, const s_GM_shot& m);
  void Msg_WeaponChange(u32 client, const s_MSG_PlayerWeapon& m);
  void Msg_WeaponReload(u32 client, const s_MSG_PlayerWeapon& m);
  void Msg_WeaponBayonetChange(u32 client, const s_MSG_PlayerWeapon& m);
  void Msg_MwpUsingChange(u32 client, const s_MSG_MwpUse& m);
  void Msg_VehicleUsingChange(u32 client, const s_MSG_VehicleUse& m);
  void Msg_VehicleSwapSeat(u32 client, const s_MSG_Seat& m);
  void Msg_WeaponDrop(u32 client, const s_MSG_WeaponDrop& m);
  void Msg_WeaponPickup(u32 client, const s_MSG_WeaponPickup& m);
  void Msg_WeaponRelease(u32 client, const s_MSG_WeaponRelease& m);
  void Msg_ItemPickupRequest(u32 client, const s_MSG_ItemPickup& m);
  void Msg_Explosion(u32 client, const s_GM_explosion& m);
  void Msg_WeapMpChange(u32 client, const s_MSG_WeapMpChange& m);
  void Msg_SideClassChange(u32 client, const s_MSG_SideClassRequest& m);  // 0: the server moves him
  void Msg_PressFirePressed(u32 client, const s_MSG_Player& m);
  void Msg_Chat(u32 client, const s_MSG_Chat& m);
  void Msg_Heal(u32 client, const s_MSG_Heal& m);
  void Msg_GiveMedkit(u32 client, const s_MSG_Gift& m);
  void Msg_AmmoChange(u32 client, const s_MSG_Ammo& m);
  void Msg_AmmoRefill(u32 client, const s_MSG_Gift& m);
  void Msg_ItemScript(u32 client, const s_MSG_ItemScript& m);
  void Msg_ComaEnd(u32 client, const s_MSG_Player& m);
  void Msg_PlAction(u32 client, const s_MSG_PlAction& m);
  void Msg_VehicleControl(u32 client, const s_MSG_VehicleControl& m);
  void Msg_RespGroupChange(u32 client, const s_MSG_RespGroup& m);
  void Msg_CollisionDamage(u32 client, const s_MSG_CollisionDamage& m);
  void Msg_MwpCreate(u32 client, const s_MSG_MwpPlace& m);
  void Msg_MwpRemove(u32 client, const s_MSG_Number& m);
  void Msg_NodScript(u32 client, const s_MSG_NodScript& m);
  void Msg_FallDeath(u32 client, const s_MSG_Player& m);
  void Msg_CmdMenuItem(u32 client, const s_MSG_CmdMenuItem& m);
  void Msg_Drowning(u32 client, const s_MSG_Player& m);
  void Msg_Airstrike(u32 client, const s_MSG_Airstrike& m);
  void Msg_VehicleHorn(u32 client, const s_MSG_Number& m);
  void Msg_VehicleRepair(u32 client, const s_MSG_VehicleRepair& m);
  void Msg_Upload(u32 client, const s_MSG_TransferAnswer& m);
  void Msg_System(u32 client, const s_MSG_ClnSystem& m);
  void Msg_ConsoleCmd(u32 client, const s_MSG_ConsoleCmd& m);
  void Msg_ScriptSynchroInit(u32 client, const s_MSG_SynchroRequest& m);
  void Msg_ScriptMsg(u32 client, const s_MSG_Script& m);
  void Msg_CurCamera(u32 client, const s_GNT_Camera& m);
  void Msg_Ping(u32 client, const s_MSG_Empty& m);
  void Msg_PingAnswer(u32 client, const s_MSG_Empty& m);
  void Msg_Pause(u32 client, const s_MSG_Empty& m);
  void Msg_NetTest(u32 client, const s_MSG_Number& m);
  void Msg_SoundStats(u32 client, const s_MSG_SoundStats& m);
  void Msg_VehicleTestAnswer(u32 client, const s_MSG_VehicleTestAnswer& m);

  c_GNT_main* owner = nullptr;
  c_GM_MP_ServerSettings* settings = nullptr;             // null in single player
  bool map_is_changing = false;                           // its clients are told of the next one by the manager
  std::vector<std::unique_ptr<s_GNT_SrvClient>> clients;  // the newest first
  std::unique_ptr<c_GNT_SrvListeners> listeners;          // answer those who look for servers
  std::unique_ptr<c_GNT_RemoteConsole> remote_console;
  c_GNT_RankDb ranks;
  c_GNT_BanList bans;
  c_GNT_Blasts blasts;
  u32 address = 0;           // the first it listens on, host order
  u32 dropped_messages = 0;  // malformed, or not for the sender to send
  c_NET_Server* connection = nullptr;

 private:
  void TellApart(s_GNT_SrvClient* client);
  void FindAddresses(bool local_only, std::vector<s_NET_Address>* out);
  void OnConnectionEvent(const s_NET_SrvEvent& event);
  void LogRefusal(u32 party, const char* name, const char* why);
  void OnNewClient(const s_NET_SrvEvent& event);
  void OnClientGone(const s_NET_SrvEvent& event);
  void TickClient(s_GNT_SrvClient* client, float dt);
  void CountRates(s_GNT_SrvClient* client, float dt);
  void TickSilence(s_GNT_SrvClient* client, float dt);
  void EndFormerConnections();
  bool MayHaveFormerSelf(const s_GNT_SrvClient& client) const;
  void GrantWishes();
  void KickHighPing(s_GNT_SrvClient* client, float dt);
  void SendPings();
  void SendMap(u32 client);
  void SendGameState(u32 client);
  void SendExistingPlayers(u32 client);
  void SendRiders(u32 client);
  void SendPlayer(const s_GNT_To& to, const s_GNT_SrvPlayer& player);
  void TickDrops(float dt);
  void TickRanks(float dt);
  bool IsExplained(s_GNT_SrvPlayer* player, s_GNT_WaitingShot* waiting);  // by what is known of him
  void TickWaitingShots(float dt);
  void CarryOut(u32 client, const s_GM_shot& shot);
  void ExcludeIdle(float dt);
  c_GM_player* FindCharacter(u32 player);
  bool IsLocalClient(u32 client) const;
  void LeaveFight(s_GNT_SrvPlayer* player);
  void NotePresence(const s_GNT_SrvClient& client);
  void TellPresence(float dt);
  bool HasAnotherOnASide(const s_GNT_SrvClient& client, const s_GNT_SrvPlayer& player) const;
  void RefuseSide(s_GNT_SrvClient* client, const s_GNT_SrvPlayer& player);
  void ChangeSide(s_GNT_SrvClient* client, s_GNT_SrvPlayer* player, const s_MSG_SideClassRequest& m, u32 equipment,
                  u32 sender);
  void KeepRespawnGroup(const s_GNT_SrvClient* client, s_GNT_SrvPlayer* player, u32 group);
  bool AreNear(u32 a, u32 b);                    // close enough to hand something over
  bool MayUse(u32 client, const s_NOD* object);  // by messages to its script
  void Forgive(u32 killer, u32 victim);
  void Punish(u32 killer, u32 victim);
  void OnStatsLogin(s_GNT_SrvClient* client, const s_MSG_ClnSystem& m);
  void DumpMessage(u32 client, const u8* message, u32 length);

  c_GNT_Guesses wrong_passwords;
  GM_OfLevel<std::deque<s_GNT_Deeds>, GM_NotSaved<"of many players">>
      deeds;              // their references last as long as the level
  size_t last_found = 0;  // client
  u32 next_player_id = 1;
  u32 accepted = 0;  // joins that passed the check since the last look at the clients
  struct s_Refused {
    u32 party = 0;       // the address
    s_GNT_Budget lines;  // of the log
  };
  std::vector<s_Refused> refused;
  float ping_timer = 0, rank_timer = 0;
  std::vector<s_GNT_Drop> drops;
};

// Whose mounted or vehicle weapon a message is about; 0: nobody's.
u32 GNT_UserOfWeapon(s_GNT_BitStream m);
u32 GNT_UserOfGun(s_GNT_BitStream m);
u32 GNT_PlayerWhoPlaces(s_GNT_BitStream m);
