// What a client gets that joins or follows to the next map: which map, and then the state of the running game.
#include <algorithm>

#include "engine/physics/prone_body.h"
#include "game/characters/player.h"
#include "game/characters/record/creation.h"
#include "game/core/settings/settings.h"
#include "game/level/messages.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/network_game.h"
#include "game/net/records/rules.h"
#include "game/net/rules/map_info.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/respawn_groups.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/upload.h"
#include "game/players/classes.h"
#include "game/players/messages.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

constexpr u32 MAP_IS_DELIVERED = 0x100;  // with the parts of a map's start

static c_GNT_UploadManager& MapUploads() { return GNT_uploads[0]; }

static bool IsBeingDelivered(u32 client) {
  return std::ranges::any_of(MapUploads().transfers,
                             [client](const auto& t) { return t->client == client && t->state != UPLOAD_ENDED; });
}

// The client goes on after a failure, too: it may have the map under another name, and else it tells its player.
static void OnMapDelivered(u32 client, bool) {
  if (!GNT_main.server->map_is_changing) GNT_main.server->SendMapStart(client, GNT_START_ALL | MAP_IS_DELIVERED);
}

// A user map goes ahead of the order to load it. Whoever has it already only compares.
static void DeliverMap(u32 client) {
  constexpr u32 TITLE = 1189;
  MapUploads().EndTransfersOf(client);  // of the map before
  const s_GM_MP_Map* const map = GM_MP_running.GetMap();
  if (map && !map->archive.empty())
    MapUploads().Add({client, TITLE, {map->user_map_id}, {map->archive}, {map->archive}}, OnMapDelivered);
}

void c_GNT_srvmain::SendMapStart(u32 client, u32 parts) {
  if (parts & GNT_START_MAP && !(parts & MAP_IS_DELIVERED)) DeliverMap(client);
  if (IsBeingDelivered(client)) return;
  if (parts & GNT_START_MAP) SendMap(client);
  if (parts & GNT_START_STATE) SendGameState(client);
}

void c_GNT_srvmain::SendMap(u32 client) {
  const s_GNT_To to = s_GNT_To::Client(client);
  Send(to, SRV_GOINGTOLOADNEWMAP);
  g_OPT_MpSettings.SendAllToClient(0, client);
  if (settings) settings->SendMutators(client);
  s_GM_MP_Map* const map = GM_MP_running.GetMap();
  const s_GM_MP_MapMode* const mode = GM_MP_running.GetMode();
  if (!map || !mode) return;
  const s_GM_MP_PlayedMap played{map->GetFile(), GM_MP_running.GetSceneNumber(), mode->name, map->name};
  Send(to, SRV_LOADMAP, s_MSG_LoadMap{.path = played.Write()});
}

void c_GNT_srvmain::SendGameState(u32 client) {
  const s_GNT_To to = s_GNT_To::Client(client);
  GM_MP_classes.SendFullState(client);
  g_OPT_MpSettings.SendAllToClient(1, client);
  GM_MP_resp_groups.SendState(client);
  GM_MP_map_info.SendObjectives(to);
  SendExistingPlayers(client);
  SendGlassState(client);
  GNT_tesmor.SendList(client);
  GNT_tesmor.SendStatus(client);
  SendRiders(client);
  GM_mwps.SendStartStatus(client);
  GM_vehicles.SendStartStatus(client);
  SendLadders(client);
  s_MSG_Doors door_list;
  GNT_doors.SaveNet(&door_list);
  Send(to, SRV_DOORS_INIT, door_list);
  SendFullStates(client);
  GM_MP_main.airstrike.SendAll(client);
  Send(to, SRV_LOADFINISHED);
  if (s_GNT_SrvClient* const loader = FindClient(client)) {
    loader->allowance.Await(CLN_CREATEPLAYER);
    loader->knows_map = true;
    loader->without_players = 0;  // each map takes its time
  }
}

void c_GNT_srvmain::SendPlayer(const s_GNT_To& to, const s_GNT_SrvPlayer& player) {
  Send(to, SRV_CREATEPLAYER, s_MSG_Announced{player.id, player.stats.rank, player.score, player.info});
}

void c_GNT_srvmain::SendExistingPlayers(u32 client) {
  const s_GNT_To to = s_GNT_To::Client(client);
  ForEachPlayer([&](s_GNT_SrvClient* its_client, s_GNT_SrvPlayer* player) {
    if (its_client->id == client) return;
    SendPlayer(to, *player);
    if (!player->replication) return;
    const c_GM_player* const character = FindCharacter(player->id);
    const s_GNT_PlayerSnapshot& state = player->replication->state;
    s_MSG_Respawn respawn{1, static_cast<u16>(player->id), {state.position, state.yaw, 0}};
    // The dead tell nothing more: what has killed him may have thrown him elsewhere, and he may still fall.
    if (character && character->GetPhase() == e_GM_pl_phase::dead)
      respawn.point.position =
          character->state_flags & PL_SWIMMING ? character->pos : GM_PL_FindGroundToLieOn(character->pos);
    if (state.stance != PL_STAND) respawn.point.flags = RESPAWN_CROUCHED;
    Send(to, SRV_PLAYER_RESPAWN, respawn);
    if (!character) return;
    s_MSG_StartStatus status{.player = player->id};
    character->WriteWeaponState(&status);
    Send(to, SRV_GMPLAYER_STARTSTATUS, status);
  });
}

// What somebody lies on may drive on while the client loads its map.
void c_GNT_srvmain::SendRiders(u32 client) {
  ForEachPlayer([&](s_GNT_SrvClient*, s_GNT_SrvPlayer* player) {
    const c_GM_player* const fallen = player->replication ? FindCharacter(player->id) : nullptr;
    if (!fallen || fallen->GetPhase() == e_GM_pl_phase::alive || fallen->link.type != PL_LINK_NONE) return;
    s_MSG_LiesOn m{player->id, 0, fallen->pos, fallen->view.yaw};
    const s_NOD* const support = COL_GetPlaceOnSupport(&fallen->footing.carrier, &m.place, &m.heading);
    const c_GNT_TesmorObj* const object = support ? GNT_tesmor.FindByCurrentNod(support) : nullptr;
    if (!object) return;
    m.object = object->id;
    Send(s_GNT_To::Client(client), SRV_PLLIESON, m);
  });
}

// From here on the client hears of everything that moves.
void c_GNT_srvmain::SendObjectStates(s_GNT_SrvClient* client) {
  GNT_tesmor.AddObserver(client);
  AddObserver(client);
}
