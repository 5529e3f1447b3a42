// What the server tells about players and maps.
#include <algorithm>
#include <utility>

#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/core/texts.h"
#include "engine/desktop/windows.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/camera/camera.h"
#include "game/characters/camera/third_person.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/game_flow.h"
#include "game/core/settings/known_settings.h"
#include "game/core/view_modes.h"
#include "game/discovery/online/statistics.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/events/replay.h"
#include "game/net/records/rules.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/respawn_groups.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/upload.h"
#include "game/players/classes.h"
#include "game/players/messages.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon_system.h"

// ---- players come and go ----

// The player has its id: now it gets its character, and may appear where its creator wanted it.
void c_GNT_clnmain::OnCharacterMade(c_GNT_player* player) {
  if (COM_LDR_IsActive()) COM_LDR_Update();
  for (c_GNT_player* const each : players) each->SetRank(each->rank);  // one may have the new one's name
  // Without a character the rest is skipped: the script doesn't hear of the player, no respawn is
  // requested and the flow isn't told.
  if (!player->InitGMplayer()) return;
  if (player->info.script) player->info.script->_Call_PlCreated();
  // This only asks the server. The player appears when its answer reaches _Msg_Player_Respawn.
  if (player->info.respawn_point)
    Send(CLN_PLAYER_RESPAWNREQUEST, s_MSG_Respawn{0, static_cast<u16>(player->id), *player->info.respawn_point});
  if (player == local_player) GM_flow->OnLocalPlayerCreated();
}

void c_GNT_clnmain::_Msg_LocalPl_IdAnswer(const s_MSG_IdAnswer& m) {
  // A player made on this machine has id 0 until the server answers, and is known by his local_id
  // up to then. Searching only among those without an id keeps a repeated answer from hitting
  // somebody who has got his already.
  const auto waits = [&](const c_GNT_player* p) { return !p->id && p->local_id == m.local_id; };
  const auto found = std::find_if(players.begin(), players.end(), waits);
  if (found == players.end()) {
    GNT_DropMessage();
    return COM_message("c_GNT_clnmain::_Msg_LocalPl_IdAnswer() - pl not found");
  }
  c_GNT_player* const player = *found;
  if (!m.player) return RemovePlayer(player, true);  // refused
  // The id must be in place before OnCharacterMade, which may send it to the server in a respawn
  // request.
  player->id = m.player;
  OnCharacterMade(player);
}

void c_GNT_clnmain::_Msg_CreatePlayer(const s_MSG_Announced& m) {
  // An id that is known already gives null here, so a repeated announcement makes nobody twice and
  // leaves the existing player as he is.
  c_GNT_player* const player = FindPlayer(m.player) ? nullptr : CreatePlayer(&m.info, m.player);
  if (!player) return;
  for (const u32 weapon : m.info.weapons) GNT_CheckWeapon(weapon);  // the player comes without an unknown weapon
  player->score = m.score;
  // Set before OnCharacterMade, which sets the ranks of the listed players anew from what they
  // have stored.
  player->SetRank(m.rank);
  OnCharacterMade(player);
}

void c_GNT_clnmain::Msg_ReleasePlayer(const s_MSG_Player& m) {
  if (c_GNT_player* const player = GNT_Named(FindPlayer(m.player))) RemovePlayer(player, true);
}

void c_GNT_clnmain::_Msg_Player_Respawn(const s_MSG_Respawn& m) {
  c_GNT_player* const player = GNT_Named(FindPlayer(m.player));
  if (!player) return COM_message("c_GNT_clnmain::_Msg_Player_Respawn() err");
  player->Respawn(m.point, m.exact);
}

void c_GNT_clnmain::Msg_RespawnVehicle(const s_MSG_RespawnVehicle& m) {
  c_GNT_player* const player = GNT_Named(FindPlayer(m.player));
  c_GM_vehicle* const vehicle = GNT_Named(GM_vehicles.FindByNetId(m.vehicle));
  if (!player || !vehicle || !GNT_Named(vehicle->GetSeat(m.seat))) return;
  // The seat decides where he ends up, not a respawn point. So he first appears far away from
  // everything and is then put into the vehicle.
  player->Respawn({GNT_FAR_AWAY}, true);
  // What runs during the respawn may take him out of play again or remove the vehicle. The old
  // pointer is therefore only compared with a fresh lookup, and used only if both agree.
  if (player->IsInPlay() && vehicle == GM_vehicles.FindByNetId(m.vehicle))  // scripts have heard of him
    player->character->link.EnterVehicle(vehicle, m.seat, false);
}

void c_GNT_clnmain::Msg_Derespawn(const s_MSG_Player& m) {
  if (c_GNT_player* const player = GNT_Named(FindPlayer(m.player))) player->Derespawn();
}

// ---- their states ----

void c_GNT_clnmain::Msg_PlStatus(const s_MSG_Status& m) {
  if (c_GNT_player* const player = GNT_Named(FindPlayer(m.player))) player->ReceiveExtStatus(m);
}

void c_GNT_clnmain::Msg_ImprovePos(const s_MSG_Position& m) {
  c_GNT_player* const player = GNT_Named(FindPlayer(m.player));
  if (!player || !player->character) return;
  // A character who isn't alive is simply placed. A living one keeps his body, but if he is linked
  // to nothing and not free to move, he has to settle first.
  if (player->character->GetPhase() != e_GM_pl_phase::alive) {
    player->character->SetPos_FromScript(&m.position, nullptr, nullptr, true);
  } else {
    if (player->character->link.type == PL_LINK_NONE && !player->character->IsFreeToMove()) player->character->Settle();
    player->character->SetPosKeepBody(m.position, true);
    // The collision object has to follow, or others would go on bumping into him at his old place.
    player->character->collision.UpdateColObject();
  }
  OSI_Set("%s teleported at %2.2f,%2.2f,%2.2f", player->GetName(), m.position.x, m.position.y, m.position.z);
}

void c_GNT_clnmain::Msg_LiesOn(const s_MSG_LiesOn& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  const c_GNT_TesmorObj* const object = GNT_Named(GNT_tesmor.FindById(m.object));
  // The object can be known here while its current node is null, and then there is nothing to lie
  // on. The living are left alone.
  if (character && object && object->current && character->GetPhase() != e_GM_pl_phase::alive)
    character->LieOn(object->current, m.place, m.heading);
}

void c_GNT_clnmain::Msg_ImproveMoveDir(const s_MSG_Push& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  if (!character || !GNT_CheckPlayer(m.pusher)) return;
  // DoTick_SendPush sends 0 once its pusher_time has run out. Then there is nobody to ignore, but
  // the push is queued all the same.
  if (m.pusher) character->phys_body.SetIgnoredObject(m.pusher);
  character->contacts.QueuePush(m.push);
}

void c_GNT_clnmain::Msg_StartStatus(const s_MSG_StartStatus& m) {
  c_GM_player* const character = GNT_Named(FindGMPlayer(m.player));
  if (!character) return;
  for (const s_MSG_StartStatus::s_Weapon& weapon : m.weapons) GNT_CheckWeapon(weapon.id);  // the player gets the others
  GNT_CheckWeapon(m.held);
  // The inventory is read in any phase, before the living are sorted out: the rest is for those
  // who are down or dead.
  character->ReadNetInventory(m);
  const e_GM_pl_phase phase = character->GetPhase();
  if (phase == e_GM_pl_phase::alive) return;
  character->ReleaseAlive(true, phase == e_GM_pl_phase::coma);
  character->LieDown(false);  // where the server has him: the vehicle below him may not have come there yet
}

void c_GNT_clnmain::Msg_Stats(const s_MSG_Score& m) {
  if (c_GNT_player* const player = GNT_Named(FindPlayer(m.player))) player->score = m.score;
}

// The list may overtake the news of who came or went: the pings of the others hold all the same.
void c_GNT_clnmain::Msg_Pings(const s_MSG_Pings& m) {
  for (const auto& told : m.players)
    if (c_GNT_player* const player = GNT_Named(FindPlayer(told.id))) player->ping = told.ms;
}

// ---- sides ----

static bool CheckChoice(u32 side, u32 class_index, u32 equipment) {
  // Without a side, class and equipment mean nothing and aren't looked at. Otherwise an unknown
  // side or class refuses the choice, while unknown equipment doesn't.
  if (side == GNT_SIDE_NONE) return true;
  GNT_CheckEquipment(equipment);  // he comes without an unknown weapon
  return GNT_Named(GM_MP_classes.FindSide(side)) && GNT_Named(GM_MP_classes.GetClass(class_index));
}

// Checks what came over the net and then passes plain values to Msg_SideClassChange, which does
// the work.
void c_GNT_clnmain::Msg_SideClassMessage(const s_MSG_SideClass& m) {
  if (!GNT_Named(FindPlayer(m.player)) || !CheckChoice(m.side, m.class_index, m.equipment)) return;
  Msg_SideClassChange(m.player, m.side, m.class_index, m.equipment, m.ready);
}

static void AnnounceSide(const c_GNT_player& player, u32 side) {
  constexpr u32 JOINS_SIDE = 3220;
  const s_GM_MP_Side* const joined = GM_MP_classes.FindSide(side);
  if (!joined || !OPT_IsOn("opt.gen.mphudjoin")) return;
  char16_t text[256];
  WTXT_Format(text, std::size(text), JOINS_SIDE, player.GetNameW(), joined->GetName());
  // The subtraction lowers the top byte by one and leaves the other three alone: 0xFF203040
  // becomes 0xFE203040.
  GM_hud.AddMessage(HUD_LIST_MESSAGES, text, 5, GM_MP_classes.GetSideColour(side) - 0x01000000);
}

// One's own game may know neither the server's weapons nor which ones its classes offer.
void c_GNT_clnmain::TellOfLackingWeapons(const s_GM_MP_Class& c, u32 equipment, u32 wished) {
  constexpr u32 WITHOUT_WEAPONS = 3254;
  bool lacks = !GNT_CheckEquipment(equipment) ||
               std::ranges::count(c.weapons, nullptr, [](u32 weapon) { return GM_weapons.GetTweap(weapon); });
  // Each byte of the equipment is a slot, and the mask runs through all four until it is shifted
  // out to 0. Wished 0x0305 and given 0x0005, the second slot is wished but empty, so something
  // lacks. A slot filled with another weapon doesn't count.
  for (u32 slot = 0xFF; slot; slot <<= 8) lacks |= wished & slot && !(equipment & slot);
  // The exchange comes last on purpose: it is reached only when there is something to tell, so the
  // one notice isn't used up by a case without a lack.
  if (!lacks || owner->server || std::exchange(knows_of_lack, true)) return;
  GM_hud.AddMessage(HUD_LIST_MESSAGES, WTXT_Get(WITHOUT_WEAPONS), 10, 0xFFFFFFFF);
}

void c_GNT_clnmain::Msg_SideClassChange(u32 id, u32 side, u32 class_index, u32 equipment, bool ready) {
  c_GNT_player* const player = FindPlayer(id);
  if (!player) return;
  const s_GM_MP_Class* const c = GM_MP_classes.GetClass(class_index);
  // From here on the class may be null only for somebody without a side, which is why it is used
  // below only behind the same test.
  if (side != GNT_SIDE_NONE && !c) return;
  // Compared before ApplySideClass overwrites the player's info; afterwards there would be no
  // difference left to find.
  const bool new_side = side != player->info.side, new_class = class_index != player->info.class_index;
  if (new_side) AnnounceSide(*player, side);
  if (player == local_player) {
    if (new_side) GM_hud.ReleasePlayerListPanel();
    if (new_side && !results.on) GAM_options.SetViewMode(GAM_VIEW_FREE);  // whom he has watched is an enemy now
    // Only if the server has granted the side and class he chose can a slot be missing from his
    // wish; otherwise 0 is passed and no slot is compared. This has to happen before his choice is
    // overwritten below.
    const bool is_his_wish = side == local.side && class_index == local.class_index;
    if (side != GNT_SIDE_NONE) TellOfLackingWeapons(*c, equipment, is_his_wish ? local.equipment : 0);
    local.side = side;
    local.class_index = class_index;
    local.equipment = equipment;
  }
  c_GNT_player::ApplySideClass(&player->info, side, class_index, equipment);
  // Another side or class needs a new character. A change of equipment alone leaves him in play.
  if (new_side || new_class) {
    player->Derespawn();
    player->InitGMplayer();
  }
  // This happens even if the side is the same, so a respawn group chosen earlier is lost.
  player->respawn_group = player->wanted_respawn_group = GM_MP_resp_groups.GetDefaultForSide(side);
  if (ready && owner->server) GM_MP_main.mode_script._Call_PlReadyToRespawn(id, 0);
}

void c_GNT_clnmain::Msg_SideChangeFailed(const s_MSG_SideKept& m) {
  if (!GNT_Named(FindPlayer(m.player)) || !CheckChoice(m.side, m.class_index, m.equipment)) return;
  // The side that he asked for and didn't get is remembered before the next line replaces it with
  // the one he keeps.
  if (local.side != m.side) local.full_side = local.side;
  local.side = m.side;
  local.class_index = m.class_index;
  local.equipment = m.equipment;
  GM_flow->OpenLimbo(1);
}

void c_GNT_clnmain::Msg_ClassChangeFailed(const s_MSG_ClassKept& m) {
  const c_GNT_player* const player = GNT_Named(FindPlayer(m.player));
  // The message names no side, so the class is checked together with the side he has now.
  if (!player || !CheckChoice(player->info.side, m.class_index, m.equipment)) return;
  local.class_index = m.class_index;
  local.equipment = m.equipment;
  OSI_Set("Failed to change to requested class");
}

void c_GNT_clnmain::Msg_RespGroupChange(const s_MSG_RespGroup& m) {
  c_GNT_player* const player = GNT_Named(FindPlayer(m.player));
  if (player && (!m.group || GNT_Named(GM_MP_resp_groups.Find(m.group))))  // 0: his side has none
    player->respawn_group = player->wanted_respawn_group = m.group;
}

// ---- maps ----

void c_GNT_clnmain::Msg_LoadMap(const s_MSG_LoadMap& m) {
  if (owner->server) return;
  const s_GM_MP_PlayedMap played =
      m.is_user_map ? s_GM_MP_PlayedMap{FMT_Text("%d", m.user_map)} : s_GM_MP_PlayedMap::Read(m.path);
  const u32 user_map = played.GetUserMapId();
  // The lists are built anew with the map received in the first slot, so that the lookup by id can
  // find it.
  if (user_map) GAM_BuildMpLists(GNT_uploads[0].received_map);
  s_GM_MP_Map* map =
      user_map ? GM_MP_maps.FindByUserMapId(user_map) : GM_MP_maps.FindPlayed(played.file.c_str(), played.scene);
  // In a recording, a map that is missing or bears another name is looked for once more by name.
  // If that fails too, the first result stands.
  if (GNT_IsReplaying() && (!map || map->name != played.name))
    if (s_GM_MP_Map* const named = GM_MP_maps.FindByFile(played.name.c_str())) map = named;
  // Without a map there is no mode either, so the test below covers both. Where the played map
  // names no mode, the number in the message decides.
  const s_GM_MP_MapMode* const mode = !map                  ? nullptr
                                      : played.mode.empty() ? map->FindRecordedMode(m.mode)
                                                            : map->FindMode(played.mode.c_str());
  if (!mode || map->level.empty()) {
    owner->SetNetError(user_map ? GNT_ERR_NO_USER_MAP : GNT_ERR_NO_MAP, user_map);
    return GNT_DropMessage();
  }
  // The running map is released only once the new one has been found; a map that can't be played
  // leaves it untouched.
  if (GM_MP_running.GetMap()) Msg_ReleaseForNextMap({});
  GM_MP_running.Set(map, map->GetModeIndex(mode->name.c_str()), played.scene);
  if (!GM_flow->OnLoadMap()) owner->SetNetError(GNT_ERR_NO_MAP, 0);
}

void c_GNT_clnmain::Msg_LoadFinished(const s_MSG_Empty&) { GM_flow->OnLoadFinished(); }

void c_GNT_clnmain::Msg_NewMapComes(const s_MSG_Empty&) { replay->Reset(); }

void c_GNT_clnmain::Msg_RestartNotice(const s_MSG_Empty&) { GM_flow->OnRestartNotice(); }
void c_GNT_clnmain::Msg_Restart(const s_MSG_Byte& m) {
  owner->stats->OnNewMap();
  GM_flow->OnRestart(m.value);
}
void c_GNT_clnmain::Msg_ReleaseForNextMap(const s_MSG_Empty&) {
  // The flow is told while GM_MP_running still names the old map; only then is it cleared.
  GM_flow->OnReleaseForNextMap();
  GM_MP_running.Set(nullptr, 0);
}
void c_GNT_clnmain::Msg_Settings(const s_MSG_Settings& m) { g_OPT_MpSettings.OnMessage(m); }

void c_GNT_clnmain::Msg_ResultsMode(const s_MSG_Results& m) {
  GNT_CheckPlayer(m.best);  // the round ends also when he has left
  const c_GNT_player* const best = FindPlayer(m.best);
  // If the best player is gone, his id becomes 0 and his name empty, while score, kills and deaths
  // still come from the message.
  results = {true, best ? best->id : 0, best ? best->GetNameW() : u"", m.score, m.kills, m.deaths};
  GAM_options.spectator_target = results.player;
  // In radians: PI is half a turn, and the pitch below is about 17 degrees.
  GAM_options.spectator_yaw = PI;
  GAM_options.spectator_pitch = 0.3f;
  GAM_options.SetViewMode(GAM_VIEW_SPECTATOR);
  GAM_camera_snap = true;
  GAM_free_camera.lock_time = 3;  // the free camera takes over where there is nobody to show
}
