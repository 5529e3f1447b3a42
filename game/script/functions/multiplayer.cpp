/*
 * Carries out what scripts ask of a game with several players, from sides, classes and respawning
 * to settings, messages, points and the map. Changes to players go through Server() or
 * ServerPlayer(), which give null on a machine that is not the multiplayer server, so there such a
 * call does nothing. When a respawn group changes hands or is removed, the table of groups is
 * changed first and LeaveGroup then moves its players. Messages of scripts are packed at once but
 * handed to c_GNT_Delivery, so their sending tests the connection again. SC_MultiplayerRows ties
 * the functions to the signatures by which scripts know them.
 */
#include "game/script/functions/multiplayer.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "engine/script/script.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/game_flow.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/net/core/delivery.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/map_info.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/respawn_groups.h"
#include "game/net/rules/rules.h"
#include "game/players/classes.h"
#include "game/players/messages.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"
#include "game/script/functions/making.h"
#include "game/script/functions/path.h"
#include "game/script/functions/rows.h"
#include "game/weapons/vehicles/vehicle.h"

// The server of a multiplayer game, else null.
static c_GNT_srvmain* Server() { return GNT_game.IsMpServer() ? GNT_main.server.get() : nullptr; }

// `client` may be left out by callers who need the player alone. Away from the server it is not
// written, so callers start it as null and test the player before they use it.
static s_GNT_SrvPlayer* ServerPlayer(u32 player, s_GNT_SrvClient** client = nullptr) {
  return Server() ? Server()->FindSrvPlayer(player, client) : nullptr;
}

// ---- sides and classes ----

void SC_MP_InitSides(t_SCR_Arr<s_SC_MP_SideInfo> sides, u32 count) {
  constexpr u32 MOST = 16;
  std::vector<s_SC_MP_SideInfo> list;
  // The array is read one element at a time and no further than 16: a `count` of 20 gives 16
  // sides. A null array gives an empty list, which is still handed on.
  for (u32 i = 0; sides && i < std::min(count, MOST); i++) list.push_back(sides.Get(i));
  GM_MP_classes.InitSides(list.data(), static_cast<u32>(list.size()));
}
void SC_MP_Side_SetPoints(u32 side, int points) {
  if (Server()) GM_MP_classes.SetSidePoints(side, points);
}
// Unlike setting the points, this may be asked on any machine.
int SC_MP_Side_GetPoints(u32 side) { return GM_MP_classes.GetSidePoints(side); }

void SC_MP_Classes_Init(const char* file) {
  const std::string path = SC_Path(file);
  GM_MP_ReadHasRanks();  // the owner may have switched them on or off since the last map
  if (GNT_game.IsServer()) GNT_main.server->ranks.SetClasses(path.c_str());
  // Comes before GM_MP_LimitClasses, so that the limits meet the list of this file and not the
  // former one.
  GM_MP_classes.LoadClasses(path.c_str());
  GM_MP_LimitClasses();
}
void SC_MP_Class_SetLimit(const char* name, u32 limit) {
  s_GM_MP_Class* const found = Server() && name ? GM_MP_classes.FindClass(name) : nullptr;
  // Larger limits are cut: 300 becomes 255. A name that no class has changes nothing.
  if (found) found->limit = std::min(limit, 255u);
}
void SC_MP_RPG_Init(const char* file) { GM_MP_classes.LoadRankLevels(SC_Path(file).c_str()); }

// ---- respawning ----

// Players of a group that changes hands go to the default group of its former side.
static void LeaveGroup(u32 group, u32 former_side) {
  constexpr u32 NONE = 256;  // beyond all that a mode can make
  // Must be asked after the group has changed hands or gone, and only on the server, as Server()
  // is used untested below.
  const u32 other = GM_MP_resp_groups.GetDefaultForSide(former_side);
  const s_GM_MP_RespGroup* const found = GM_MP_resp_groups.Find(other);
  // The default group may itself belong to another side by now, so its side is compared. If group
  // 3 leaves side 0 whose default is group 5, the players of 3 get 5; if 5 is missing or no longer
  // of side 0, they get 256, which no group has.
  Server()->RenameRespawnGroup(group, found && found->side == former_side ? other : NONE);
}

void SC_MP_RespawnGroup_Create(const s_SC_MP_RespawnGroupCreate* info) {
  if (Server() && info) GM_MP_resp_groups.Create(info);
}
void SC_MP_RespawnGroup_SetSide(u32 group, u32 side) {
  s_GM_MP_RespGroup* const found = Server() ? GM_MP_resp_groups.Find(group) : nullptr;
  // Setting the same side again must end here, or the group's players would be sent away although
  // nothing has changed.
  if (!found || found->side == side) return;
  // Kept before SetSide writes the new side into the same record.
  const u32 former = found->side;
  GM_MP_resp_groups.SetSide(found, side);
  if (former != RESPAWN_NO_SIDE) LeaveGroup(group, former);  // else the mode itself has sent them there
}
void SC_MP_RespawnGroup_Remove(u32 group) {
  const s_GM_MP_RespGroup* const found = Server() ? GM_MP_resp_groups.Find(group) : nullptr;
  if (!found) return;
  // Copied now, because `found` points into the table from which the group is about to be removed.
  const u32 side = found->side;
  // The players are moved only when the group has really gone; a refused removal leaves them where
  // they are.
  if (GM_MP_resp_groups.Remove(group)) LeaveGroup(group, side);
}
void SC_MP_RespawnGroup_SetAsDefaultForSide(u32 group, u32 side) {
  SC_MP_RespawnGroup_SetSide(group, side);  // its players stay with the side that had it
  // The side is set first, so the group already belongs to the side whose default it becomes.
  // LeaveGroup relies on that match when it looks for a new group for players.
  if (Server()) GM_MP_resp_groups.SetDefaultForSide(group, side);
}

// Changes the group in the server's record and tells the player's own client, not the others.
// Needs the server and a found `client`, as neither is tested here.
static void SetGroup(s_GNT_SrvClient* client, s_GNT_SrvPlayer* player, u32 group) {
  player->respawn_group = group;
  Server()->Send(s_GNT_To::Client(client->id), SRV_RESPGROUP_CHANGE,
                 s_MSG_RespGroup{static_cast<u16>(player->id), group});
}
void SC_MP_RespawnGroup_SetForSide(u32 group, u32 side) {
  if (!Server()) return;
  Server()->ForEachPlayer([&](s_GNT_SrvClient* client, s_GNT_SrvPlayer* player) {
    // Goes by the side a player has now; those who join it later are not touched. Soldiers that no
    // human plays are passed over.
    if (player->info.side == side && player->info.IsHuman()) SetGroup(client, player, group);
  });
}
void SC_MP_RespawnGroup_SetForPlayer(u32 group, u32 player) {
  s_GNT_SrvClient* client = nullptr;
  // A single player gets the group whether he is human or not, unlike in the call for a whole
  // side. ServerPlayer fills `client` for the message.
  if (s_GNT_SrvPlayer* found = ServerPlayer(player, &client)) SetGroup(client, found, group);
}
// While two sides change camps one of them has none.
u32 SC_MP_RespawnGroup_GetFromPlayer(u32 player) {
  const s_GNT_SrvPlayer* const found = ServerPlayer(player);
  if (!found) return 0;
  const s_GM_MP_RespGroup* const group = GM_MP_resp_groups.Find(found->respawn_group);
  // 0 also says that he has none: he has chosen his side while it had no camp.
  const bool has_one = group && (group->id || group->side == found->info.side || group->side == RESPAWN_NO_SIDE);
  // A group with an id other than 0 counts even when it belongs to another side. Group 0 counts
  // only if it is of the player's side or of none: if he is on side 1 and group 0 belongs to side
  // 0, he gets the default of side 1. So does a player whose group is 256, as no such group is
  // found.
  return has_one ? group->id : GM_MP_resp_groups.GetDefaultForSide(found->info.side);
}

void SC_MP_RespawnPlayer(u32 player, u32 group) {
  s_GNT_SrvClient* client = nullptr;
  s_GNT_SrvPlayer* const found = ServerPlayer(player, &client);
  const s_GM_MP_RespGroup* const from = GM_MP_resp_groups.Find(group);
  // An unknown group gives no point, and then the player is left as he is.
  const s_GM_MP_RespPoint* const point = from ? GM_MP_resp_groups.ChoosePoint(from, player) : nullptr;
  if (found && point) found->Respawn(*point, client);
}
int SC_MP_RespawnPlayer_Vehicle(u32 player, s_NOD* vehicle, u32 seat) {
  s_GNT_SrvClient* client = nullptr;
  s_GNT_SrvPlayer* const found = ServerPlayer(player, &client);
  c_GM_vehicle* const car = GM_vehicles.FindById(vehicle);
  // 0 tells the script that nothing was done: no such player on this server, a node that is no
  // vehicle, or no room in that seat.
  if (!found || !car || !car->HasRoom(seat)) return 0;
  found->RespawnInVehicle(car, seat, client);
  return 1;
}
void SC_MP_DerespawnAllPlayers() {
  if (Server()) Server()->DerespawnAllPlayers();
}
void SC_MP_ActivateScenePlayersScripts() { GM_PL_scripts.ActivateAll(); }

// ---- the game ----

void SC_MP_SwitchToNextMap() { GM_flow->MpSrv_RequestMapChange(nullptr, nullptr); }
void SC_MP_RestartRound() { GM_flow->MpSrv_Restart(true); }

const char* SC_MP_GetModeName() {
  const s_GM_MP_MapMode* const mode = GM_MP_running.GetMode();
  // The text belongs to the mode and is not copied here. Without a mode the script gets an empty
  // text, never null.
  return mode ? mode->name.c_str() : "";
}

void SC_MP_GetProps(s_SC_MP_Props* out) {
  // The order is a rule shared with SC_MP_SetProps: value 0 is `coma`, value 1 is `team_game`.
  if (out) *out = {{GNT_game.mp_props.coma, GNT_game.mp_props.team_game}};
}
void SC_MP_SetProps(const s_SC_MP_Props* props) {
  // Any number but 0 counts as true, so reading the values back may give 1 where the script wrote
  // 5.
  if (props) GNT_game.mp_props = {props->value[0] != 0, props->value[1] != 0};
}
void SC_SetWeaponsPickup(const s_SC_WeapPickupLimits* limits) {
  if (limits) GNT_game.SetWeaponsPickup(limits->value[0], limits->value[1]);
}

// ---- settings of the game mode ----

void SC_MP_ModeSettings_Add(s_OPT_Table* table, const char* file) {
  if (!file) return;
  // The path is remembered even when `table` is null; the definitions are then not loaded here.
  GM_MP_main.mode_settings_file = SC_Path(file);
  if (table) table->LoadDefinitions(GM_MP_main.mode_settings_file.c_str());
}

// One word for each value of the setting; texts by their addresses.
static const s_OPT_Setting* FindModeSetting(const char* name, const u32* words) {
  const s_OPT_Setting* const setting = name && words ? g_OPT_MpSettings.Get(1)->Find(name) : nullptr;
  // The script's memory must hold a whole word for each value, as the callers read or write that
  // many without another test. A setting with 3 values needs 12 bytes; 11 bytes make 2 words after
  // the division, and the setting is refused.
  return setting && SCR_Room(words) / sizeof *words >= setting->params.size() ? setting : nullptr;
}
void SC_MP_ModeSettings_SetItem(const char* name, const u32* value) {
  const s_OPT_Setting* const setting = FindModeSetting(name, value);
  if (!setting) return;
  std::vector<t_OPT_Value> values(setting->params.size());
  for (size_t i = 0; i < values.size(); i++) {
    // The kind of the value decides how its word is read: a text's word is an address in the
    // script's memory, any other is taken over bit by bit.
    if (setting->params[i].kind == OPT_TEXT)
      values[i].s = SCR_Text8(0, value[i]);
    else
      values[i].u = value[i];
  }
  g_OPT_MpSettings.SetValues(1, name, values.data());
}
void SC_MP_ModeSettings_GetItem(const char* name, u32* out) {
  const s_OPT_Setting* const setting = FindModeSetting(name, out);
  if (!setting) return;
  std::vector<t_OPT_Value> values(setting->params.size());
  // The values are fetched into a list of our own first, because texts must be turned into
  // addresses before a script can use them.
  setting->GetValues(values.data());
  for (size_t i = 0; i < values.size(); i++)
    out[i] = setting->params[i].kind == OPT_TEXT ? SCR_TextAddress(values[i].s, 1) : values[i].u;
}

// ---- messages and shared memory ----

static bool FillMessage(u32 player, const void* data, u32 bytes, s_MSG_Script* out) {
  // Nothing is written to `out` when this fails. With 0 bytes `data` may be null; otherwise it
  // must have that much room in the script's memory. The longest message is set by the array in
  // the record.
  if (bytes > sizeof out->bytes || (bytes && (!data || SCR_Room(data) < bytes))) return false;
  out->length = static_cast<u8>(bytes);
  out->player = static_cast<u16>(player);
  if (bytes) memcpy(out->bytes, data, bytes);
  return true;
}
void SC_MP_MsgToSrv(u32 player, const void* data, u32 bytes) {
  s_MSG_Script message;
  if (!GNT_game.IsMultiplayer() || !GNT_main.client || !FillMessage(player, data, bytes, &message)) return;
  // The message is captured by value, as the local record is gone if the sending happens after
  // this function has ended. The client may have ended by then too, so it is tested again.
  c_GNT_Delivery::Send([message] {
    if (GNT_main.client) GNT_main.client->Send(CLN_SCRIPTMSG, message);
  });
}
void SC_MP_MsgToCln(u32 player, const void* data, u32 bytes) {
  s_MSG_Script message;
  if (!Server() || !FillMessage(player, data, bytes, &message)) return;
  // The receiver is looked up when the message is sent, not when the script asks. A player who has
  // left in between gets nothing, and GNT_EVERYBODY goes to all without a lookup.
  c_GNT_Delivery::Send([player, message] {
    if (!Server()) return;
    if (player == GNT_EVERYBODY) return Server()->Send(s_GNT_To::All(), SRV_SCRIPTMSG, message);
    if (const s_GNT_SrvClient* client = Server()->FindClientOfPlayer(player))
      Server()->Send(s_GNT_To::Client(client->id), SRV_SCRIPTMSG, message);
  });
}
void SC_MP_ModeScriptLocalMsg(u32 p1, u32 p2, u32 p3, u32 p4) { GM_MP_main.mode_script._Call_LocalMsg(p1, p2, p3, p4); }

// Only variables last as long as the script.
void SC_MP_Synch_Create(u32 id, void* data, u32 bytes) {
  // Empty blocks, and those longer than MP_SYNCH_LENGTH, are refused without a report. What is
  // kept is the script and the address as SCR_Address gives it, not the bare pointer.
  if (data && bytes && bytes <= MP_SYNCH_LENGTH && SCR_IsLasting(data, bytes) &&
      SC_MayMake("synchronised blocks", GM_MP_main.synchs.size(), 1000))
    GM_MP_main.AddSynch(id, SCR_Current(), SCR_Address(data), bytes);
}
void SC_MP_Synch_Remove(u32 id) { GM_MP_main.RemoveSynch(id); }
void SC_MP_Synch_SendChanges(u32 id, int all) {
  // An id that was not created, or a machine without a server, sends nothing.
  s_GM_MP_SynchBlock* const block = GNT_main.server ? GM_MP_main.FindSynch(id) : nullptr;
  if (block) block->Send(nullptr, all);
}

// The two numbers belong together: clients 3 and 4 may both hand out 7, but (3, 7) and (4, 7)
// differ. A new number is drawn only when `number` is given, and while no game runs neither output
// is written.
void SC_MP_GetUniqueId(u32* client, u32* number) {
  if (!GNT_game.IsRunning()) return;
  if (client) *client = GNT_game.client_id;
  if (number) *number = GNT_main.client->NewUniqueId();
}

// ---- points ----

static bool IsBetter(const s_GNT_Score& a, const s_GNT_Score& b) {
  // More points win, then more kills, then fewer deaths: 10 points, 3 kills and 4 deaths beat 10,
  // 3 and 5. Of two equal scores neither is better, on which the ranking below relies for shared
  // places.
  if (a.score != b.score) return a.score > b.score;
  return a.kills != b.kills ? a.kills > b.kills : a.deaths < b.deaths;
}

void SC_MP_P_ChangePoint(u32 player, int amount) {
  if (s_GNT_SrvPlayer* found = ServerPlayer(player)) found->AddScore(amount);
}
void SC_MP_P_AddPointFloat(u32 player, float amount) {
  if (s_GNT_SrvPlayer* found = ServerPlayer(player)) found->AddPointFloat(amount);
}
int SC_MP_P_GetPoints(u32 player) {
  // The server answers from its own record of the player, other machines from the score they hold
  // of him. An unknown player gives 0, which a script cannot tell from a true 0.
  if (Server()) return ServerPlayer(player) ? ServerPlayer(player)->score.score : 0;
  const c_GNT_player* const found = GM_PlayerById(player);
  return found ? found->score.score : 0;
}
int SC_MP_GetHighestPointsPlayer(u32* player, int* points) {
  return player && points ? GNT_players->GetBestScore(player, points) : 0;
}
void SC_MP_P_GetPlayStats(u32 player, s_SC_MP_P_PlayStats* out) {
  const c_GNT_player* const found = GM_PlayerById(player);
  // For an unknown player `out` keeps what it held, so the script must set it beforehand if it
  // wants to notice that.
  if (!found || !out) return;
  const s_GNT_Score& score = found->score;
  *out = {{score.kills, score.deaths}, {static_cast<u32>(score.rank_points), score.rank}};
}
u32 SC_MP_P_GetCurrentRanking(u32 player) {
  const c_GNT_player* const found = GM_PlayerById(player);
  if (!found) return 0;
  const std::vector<c_GNT_player*>& all = GNT_players->players;
  // The place is 1 plus the number of better players on the same side. With 12, 12 and 8 points
  // and otherwise equal scores, the places are 1, 1 and 3. The player himself is counted among
  // `all` but is not better than himself.
  return 1 + static_cast<u32>(std::count_if(all.begin(), all.end(), [&](const c_GNT_player* other) {
           return other->info.side == found->info.side && IsBetter(other->score, found->score);
         }));
}

// Soldiers have no key: whoever hosts would answer for them, and not for himself.
void SC_MP_P_PressFireRequest(u32 player, int request) {
  s_GNT_SrvClient* client = nullptr;
  const s_GNT_SrvPlayer* const found = ServerPlayer(player, &client);
  // The client's record holds the player who is asked to press fire, or 0 for nobody. Comparing it
  // below lets a script repeat its request every tick without sending anything new.
  const u32 wanted = request ? player : 0;
  if (found && found->info.IsHuman() && client->press_fire != wanted) Server()->SetPressFire(client, wanted);
}

// Everybody is shown the best player, when anybody has done anything.
void SC_MP_EnableResultsMode(const s_SC_MP_ResultsMode*) {
  if (!Server()) return;
  const s_GNT_SrvPlayer* best = nullptr;
  Server()->ForEachPlayer([&](s_GNT_SrvClient*, const s_GNT_SrvPlayer* player) {
    // A player without kills whose points are 0 or less is left out, so at the start of a round
    // nobody is best.
    const bool counts = player->score.score > 0 || player->score.kills;
    // A later player must be truly better to take the place, so among equals the first one met
    // stays.
    if (counts && (!best || IsBetter(player->score, best->score))) best = player;
  });
  s_MSG_Results results;
  if (best) results = {best->id, best->score.score, best->score.kills, best->score.deaths};
  // Sent even when nobody counts; the record then goes out as it was made, with no player filled
  // in.
  Server()->Send(s_GNT_To::All(), SRV_RESULTSMODE, results);
}

void SC_MP_AddMsgToKillList(const char16_t* text, u32 player, float seconds) {
  const i32 setting = OPT_GetInt("opt.gen.mphudkills");
  // With the setting at 1 or 2 the message is dropped on this machine.
  if (!text || setting == 1 || setting == 2) return;
  u32 colour = HUD_TEXT_GREEN;
  // The side's colour is used only if the player has a character here; player 0 or one without a
  // character leaves the text green.
  if (const c_GM_player* character = player ? GM_CharacterById(player) : nullptr)
    colour = GM_MP_classes.GetSideColour(character->GetSide());
  // A time of 0 or less means 6 seconds. The highest byte of the colour is set to FF whatever the
  // side's colour holds there.
  GM_notices.AddMessage(HUD_LIST_KILLS, text, seconds > 0 ? seconds : 6, 0xFF000000 | colour);
}

// ---- the map ----

void SC_MP_Map_Init(const s_SC_MP_Map_Init* info) {
  if (info) GM_MP_map_info.Init(info);
}
u32 SC_MP_Map_AddItem(const s_SC_MP_Map_Item* item) {
  // 0 stands for a sign that was not made, whether `item` is null or the limit of 1000 is reached.
  return item && SC_MayMake("signs on the map", GM_MP_map_info.items.size(), 1000) ? GM_MP_map_info.AddItem(item) : 0;
}
void SC_MP_Map_RemoveItem(u32 id) { GM_MP_map_info.RemoveItem(id); }
void SC_MP_Map_AddObjective(const s_SC_MP_Map_Objective* objective) {
  // The limit is tested only for new objectives; changing the status or texts of one goes past it.
  if (objective && SC_MayMake("objectives", GM_MP_map_info.objectives.size(), 250))
    GM_MP_map_info.AddObjective(objective);
}
void SC_MP_Map_ChangeObjectiveStatus(u32 id, int status) {
  // A negative status is not refused but wraps: -1 arrives as 4294967295.
  GM_MP_map_info.SetObjectiveStatus(id, static_cast<u32>(status));
}
void SC_MP_Map_ChangeObjectiveTextsPictures(const s_SC_MP_Map_Objective* objective) {
  if (objective) GM_MP_map_info.SetObjectiveTexts(objective);
}

// The table is static, so it outlives the call. Players, vehicles and tables of settings stand as
// unsignedlong in the signatures, and text of 16-bit characters as *unsignedshort. A function that
// is not listed here is not among the rows handed out.
t_SC_Rows SC_MultiplayerRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_MP_InitSides(*s_SC_MP_SideInfo,unsignedlong)void", SC_MP_InitSides),
      SCR_ROW("SC_MP_Side_SetPoints(unsignedlong,int)void", SC_MP_Side_SetPoints),
      SCR_ROW("SC_MP_Side_GetPoints(unsignedlong)int", SC_MP_Side_GetPoints),
      SCR_ROW("SC_MP_Classes_Init(*char)void", SC_MP_Classes_Init),
      SCR_ROW("SC_MP_Class_SetLimit(*char,unsignedlong)void", SC_MP_Class_SetLimit),
      SCR_ROW("SC_MP_RPG_Init(*char)void", SC_MP_RPG_Init),
      SCR_ROW("SC_MP_RespawnGroup_Create(*s_SC_MP_RespawnGroupCreate)void", SC_MP_RespawnGroup_Create),
      SCR_ROW("SC_MP_RespawnGroup_SetSide(unsignedlong,unsignedlong)void", SC_MP_RespawnGroup_SetSide),
      SCR_ROW("SC_MP_RespawnGroup_Remove(unsignedlong)void", SC_MP_RespawnGroup_Remove),
      SCR_ROW("SC_MP_RespawnGroup_SetAsDefaultForSide(unsignedlong,unsignedlong)void",
              SC_MP_RespawnGroup_SetAsDefaultForSide),
      SCR_ROW("SC_MP_RespawnGroup_SetForSide(unsignedlong,unsignedlong)void", SC_MP_RespawnGroup_SetForSide),
      SCR_ROW("SC_MP_RespawnGroup_SetForPlayer(unsignedlong,unsignedlong)void", SC_MP_RespawnGroup_SetForPlayer),
      SCR_ROW("SC_MP_RespawnGroup_GetFromPlayer(unsignedlong)unsignedlong", SC_MP_RespawnGroup_GetFromPlayer),
      SCR_ROW("SC_MP_RespawnPlayer(unsignedlong,unsignedlong)void", SC_MP_RespawnPlayer),
      SCR_ROW("SC_MP_RespawnPlayer_Vehicle(unsignedlong,unsignedlong,unsignedlong)int", SC_MP_RespawnPlayer_Vehicle),
      SCR_ROW("SC_MP_DerespawnAllPlayers(void)void", SC_MP_DerespawnAllPlayers),
      SCR_ROW("SC_MP_SwitchToNextMap(void)void", SC_MP_SwitchToNextMap),
      SCR_ROW("SC_MP_MsgToSrv(unsignedlong,*void,unsignedlong)void", SC_MP_MsgToSrv),
      SCR_ROW("SC_MP_MsgToCln(unsignedlong,*void,unsignedlong)void", SC_MP_MsgToCln),
      SCR_ROW("SC_MP_Synch_Create(unsignedlong,*void,unsignedlong)void", SC_MP_Synch_Create),
      SCR_ROW("SC_MP_Synch_Remove(unsignedlong)void", SC_MP_Synch_Remove),
      SCR_ROW("SC_MP_Synch_SendChanges(unsignedlong,int)void", SC_MP_Synch_SendChanges),
      SCR_ROW("SC_MP_ModeSettings_Add(unsignedlong,*char)void", SC_MP_ModeSettings_Add),
      SCR_ROW("SC_MP_ModeSettings_SetItem(*char,*unsignedlong)void", SC_MP_ModeSettings_SetItem),
      SCR_ROW("SC_MP_ModeSettings_GetItem(*char,*unsignedlong)void", SC_MP_ModeSettings_GetItem),
      SCR_ROW("SC_MP_P_ChangePoint(unsignedlong,int)void", SC_MP_P_ChangePoint),
      SCR_ROW("SC_MP_P_AddPointFloat(unsignedlong,float)void", SC_MP_P_AddPointFloat),
      SCR_ROW("SC_MP_P_GetPoints(unsignedlong)int", SC_MP_P_GetPoints),
      SCR_ROW("SC_MP_GetHighestPointsPlayer(*unsignedlong,*int)int", SC_MP_GetHighestPointsPlayer),
      SCR_ROW("SC_MP_P_GetPlayStats(unsignedlong,*s_SC_MP_P_PlayStats)void", SC_MP_P_GetPlayStats),
      SCR_ROW("SC_MP_P_PressFireRequest(unsignedlong,int)void", SC_MP_P_PressFireRequest),
      SCR_ROW("SC_MP_ActivateScenePlayersScripts(void)void", SC_MP_ActivateScenePlayersScripts),
      SCR_ROW("SC_MP_GetProps(*s_SC_MP_Props)void", SC_MP_GetProps),
      SCR_ROW("SC_MP_SetProps(*s_SC_MP_Props)void", SC_MP_SetProps),
      SCR_ROW("SC_SetWeaponsPickup(*s_SC_WeapPickupLimits)void", SC_SetWeaponsPickup),
      SCR_ROW("SC_MP_RestartRound(void)void", SC_MP_RestartRound),
      SCR_ROW("SC_MP_ModeScriptLocalMsg(unsignedlong,unsignedlong,unsignedlong,unsignedlong)void",
              SC_MP_ModeScriptLocalMsg),
      SCR_ROW("SC_MP_GetUniqueId(*unsignedlong,*unsignedlong)void", SC_MP_GetUniqueId),
      SCR_ROW("SC_MP_Map_Init(*s_SC_MP_Map_Init)void", SC_MP_Map_Init),
      SCR_ROW("SC_MP_Map_AddItem(*s_SC_MP_Map_Item)unsignedlong", SC_MP_Map_AddItem),
      SCR_ROW("SC_MP_Map_RemoveItem(unsignedlong)void", SC_MP_Map_RemoveItem),
      SCR_ROW("SC_MP_Map_AddObjective(*s_SC_MP_Map_Objective)void", SC_MP_Map_AddObjective),
      SCR_ROW("SC_MP_Map_ChangeObjectiveStatus(unsignedlong,int)void", SC_MP_Map_ChangeObjectiveStatus),
      SCR_ROW("SC_MP_Map_ChangeObjectiveTextsPictures(*s_SC_MP_Map_Objective)void",
              SC_MP_Map_ChangeObjectiveTextsPictures),
      SCR_ROW("SC_MP_GetModeName(void)*char", SC_MP_GetModeName),
      SCR_ROW("SC_MP_AddMsgToKillList(*unsignedshort,unsignedlong,float)void", SC_MP_AddMsgToKillList),
      SCR_ROW("SC_MP_P_GetCurrentRanking(unsignedlong)unsignedlong", SC_MP_P_GetCurrentRanking),
      SCR_ROW("SC_MP_EnableResultsMode(*s_SC_MP_ResultsMode)void", SC_MP_EnableResultsMode),
  };
  return rows;
}
