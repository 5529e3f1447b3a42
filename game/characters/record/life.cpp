// A character is made from its files once, comes to life at each respawn, loses its living state when it dies and goes
// with its last reference.
#include <algorithm>
#include <utility>

#include "base/codepage.h"
#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/files/ini.h"
#include "engine/files/paths.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/prone_body.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/skeleton/attachments.h"
#include "engine/skeleton/pose.h"
#include "engine/skeleton/ragdoll.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"
#include "game/ai/agent.h"
#include "game/ai/hideout.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/hud/hud.h"
#include "game/characters/models.h"
#include "game/characters/moving/headings.h"
#include "game/characters/player.h"
#include "game/characters/record/creation.h"
#include "game/characters/record/one_life.h"
#include "game/characters/shadows.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/heartbeat.h"
#include "game/core/running_game.h"
#include "game/core/view_modes.h"
#include "game/level/level.h"
#include "game/players/player.h"
#include "game/players/player_props.h"
#include "game/players/referee.h"
#include "game/players/who_plays.h"

namespace {

constexpr float CLIMB_CHARGES = 2.1f;

// Names may come from a server: one that could lead elsewhere counts as a missing file.
std::string GetSafeName(const std::string& name) { return FS_IsSafeName(name.c_str()) ? name : std::string(); }

// The same player keeps the head that was drawn for it first.
void ChooseHead(s_GNT_PlayerInfo* info, const std::string& folder) {
  if (!info->head.empty()) return;
  const i32 group = GAM_PL_common.GetBodyHeadGroup(folder.c_str());
  const char* const head = group >= 0 ? GAM_PL_common.GetRandomHead(u32(group)) : nullptr;
  if (head) info->head = head;
}

// The voice set for the player goes before the one from his model files. In multiplayer a human's
// own choice for his side replaces both, provided its index lies inside that side's list.
std::string ChooseVoice(const s_GNT_PlayerInfo& info, const std::string& of_model) {
  std::string voice = !info.voice.empty() ? info.voice : of_model;
  if (GNT_game.IsMultiplayer() && info.IsHuman() && info.side < std::size(info.appearance)) {
    const std::vector<s_GM_PlProp>& voices = GM_PLPROPS_GetSide(info.side)->voice;
    const u32 chosen = info.appearance[info.side].voice;
    if (chosen < voices.size()) voice = voices[chosen].internal_name;
  }
  return TXT_Lower(voice);
}

// Has to come after the body is loaded, because the two hand items are looked up in model.body. A
// head without a hand texture leaves the hands as they are.
void LoadHead(c_GM_player* player, const std::string& head) {
  if (head.empty()) return;
  const std::string path = FMT_Text("g\\characters\\_heads\\%s\\%s.bes", head, head);
  player->model.head =
      GAM_PL_common.models.LoadBES(path.c_str(), &player->model.head_skel, nullptr, nullptr, head.c_str());
  const char* const hands = GAM_PL_common.GetHeadHandTexture(head.c_str());
  if (!hands) return;
  player->model.hands = i32(GM_fpv.FindHands(hands));
  if (!player->model.body || !I3D_driver) return;
  constexpr const char* ITEMS[2] = {"cup_01rh", "cup_01lh"};
  constexpr const char* TEXTURES[2] = {"g\\characters\\tex\\Hands\\%srh", "g\\characters\\tex\\Hands\\%slh"};
  for (u32 i = 0; i < 2; i++) {
    player->model.hand_item[i] = GAM_PL_FindModelItem(player->model.body, ITEMS[i]);
    player->model.hand_tex[i] = I3D_driver->LoadTexture(FMT_Text(TEXTURES[i], hands).c_str());
  }
}

void LoadModels(c_GM_player* player, const std::string& folder, const std::string& head) {
  s_GM_pl_lods lods;
  if (!GAM_PL_LoadLods(FMT_Text("g\\characters\\%s\\%s.ini", folder, folder).c_str(), &lods)) {
    lods.count = 1;
    lods.distance[0] = 1000;
  }
  player->model.body = GAM_PL_common.models.LoadBES(FMT_Text("g\\characters\\%s\\%s.bes", folder, folder).c_str(),
                                                    &player->model.skel, &lods, nullptr, head.c_str());
  LoadHead(player, head);
  for (u32 i = 0; i < std::size(player->model.far); i++) {
    std::string path = FMT_Text("g\\characters\\%s\\%s_L%d.bes", folder, folder, i);
    if (!BF_FileExist(path.c_str())) path = FMT_Text("g\\characters\\default_L%d.bes", i);
    player->model.far[i] = GAM_PL_common.models.LoadBES(path.c_str(), nullptr, nullptr, nullptr, nullptr);
  }
}

}  // namespace

c_GM_player::c_GM_player() = default;
c_GM_player::~c_GM_player() = default;

// Makes the character from its ini file and leaves it with one reference. The head must be chosen
// before the models are loaded, because the loads of the body and of the head are both given its
// name. Nobody comes to life here: place, body and start weapons follow in Respawn().
bool c_GM_player::Init(const s_GM_pl_init* record) {
  s_COM_IFB ini;
  if (!FS_CheckForeign(record->path, "ini\\players") || !COM_IFB_Init(&ini, record->path)) {
    COM_IFB_ShowError(&ini, record->path);
    return false;
  }
  ref_count = 1;
  gnt_player = record->player;
  srv_client = record->client;
  control = record->control;
  GM_PL_EndLinksWithTargets();

  std::string folder, voice;
  if (!GAM_PL_ReadModelGroup(&ini, &folder, &voice) || !FS_IsSafeName(folder.c_str())) {
    COM_message("%s - Models/Folder not defined", record->path);
    return false;
  }
  s_GNT_PlayerInfo& info = gnt_player->info;
  ChooseHead(&info, folder);
  LoadModels(this, folder, GetSafeName(info.head));
  speech.voice_name = ChooseVoice(info, voice);
  if (control == e_GM_pl_control::local_ai) {
    ai = std::make_unique<c_GM_pl_ai>();
    ai->Init(this);
  }
  std::fill(std::begin(inventory.room), std::end(inventory.room), PL_SLOT_SIZE);
  ReadProperties(&ini);
  if (info.health > 0) health.SetFull(info.health);  // of its class, or by its script
  // Side 1, group 2, member 3 and the name Rifleman give 1/2/3 Rifleman.
  name = FMT_Text("%d/%d/%d %s", info.side, info.group, info.member, info.name);

  worn.WearEquipment(true);
  inventory.PreloadWeapons();
  model.shadow = std::make_unique<s_GM_pl_shadows>();
  model.shadow->Init(this);
  return true;
}

// --- coming to life ---

c_Vector3 GM_PL_FindGround(const c_Vector3& at, float radius) {
  // The sphere rests on the place with its lowest point and is moved 15 m down. COL_MoveSphere()
  // gives the part of the way until it hits: ground 3 m below means t = 0.2, and 0.2 * -15 lowers
  // the place by 3 m. A negative t counts as 0, so that he is not lifted. With no ground within
  // reach the place comes back unchanged.
  const s_sphere feet{at + c_Vector3{0, 0, radius}, radius};
  const c_Vector3 way{0.0001f, 0.0001f, -15};
  float t;
  return COL_MoveSphere(&feet, &way, &t, nullptr) ? at + way * std::max(t, 0.0f) : at;
}

c_Vector3 GM_PL_FindGroundToLieOn(const c_Vector3& at) {
  // The thin sphere gets down beside a wall where a wider one would catch on it. The second search
  // starts 0.1 above the place, reaches down to the ground just found and replaces the height
  // alone.
  constexpr float PAST_WALLS = 0.1f;
  c_Vector3 ground = GM_PL_FindGround(at, PAST_WALLS);
  const c_Vector3 above = at + c_Vector3(0, 0, PAST_WALLS);
  COL_GetSupportBelow(&above, above.z - ground.z, &ground.z);
  return ground;
}

namespace {

// A vehicle may be parked on the spot, and would crush him when it moves.
void RiseAboveObjects(c_GM_player* p) {
  // Goes up in steps of 0.1 until no body is in the way. If the level itself leaves no room at
  // some height, the search ends there and he stays where he was. If he needs 1.25 to clear an
  // object, he ends up about 1.3 higher.
  constexpr float STEP = 0.1f, HIGHEST = 4;
  for (c_Vector3 at = p->pos; at.z < p->pos.z + HIGHEST; at.z += STEP) {
    if (!p->CanStandAt(at, 0, p->stance.now, 0)) return;
    if (!p->CanStandAt(at, 0, p->stance.now, PL_STAND_BODIES)) continue;
    p->pos = at;
    return;
  }
}

// A place right on a slope, on stairs or beside a wall lies a little within them, and there he could not duck.
void StepOutOfWalls(c_GM_player* p) {
  constexpr float A_LITTLE = 0.35f;  // from the middle of a wall he could come out on its other side
  const c_Vector3 nowhere;
  // One tick without a direction lets the mover come out of what it overlaps. A shift of 0.2 is
  // taken over if he can stand there; one of 0.4 is ignored.
  COL_OBJ_SetPos(&p->collision.mover, &p->pos);
  COL_OBJ_SetDir(&p->collision.mover, &nowhere);
  COL_OBJ_DoTick(&p->collision.mover, 1, nullptr, nullptr, true);
  const c_Vector3 beside = p->collision.mover.pos;
  if (beside.Dist(p->pos) < A_LITTLE && p->CanStandAt(beside, 0, p->stance.now, 0)) p->pos = beside;
}

void ReleaseFallingBody(c_GM_player* p) {
  if (p->fallen.flying) COL_OBJ_Release(p->fallen.flying);
  p->fallen.flying = nullptr;
  p->fallen.above = 0;
}

void BeginLife(c_GM_player* p, const s_GM_pl_spawn& request) {
  // From here on a c_GM_pl_life taken earlier no longer goes on, so whoever still works on the
  // former life stops.
  p->life++;
  ReleaseFallingBody(p);
  p->fallen.ReleaseExtraColObject();  // of his coma: the bones would stay on it while he walks away
  const s_GM_pl_place& place = request.place;
  p->Settle();
  // Resets the fields of the s_GM_pl_of_life part and leaves the rest of the character alone. The
  // owner pointers are written right after it, so this order must stay.
  static_cast<s_GM_pl_of_life&>(*p) = {};
  p->team_cmd.owner = p->radio_call.owner = p->main_task.owner = p;
  SetHeadings(p, place.heading);
  p->stance.now = place.flags & PL_PLACE_CROUCHED ? PL_CROUCH : PL_STAND;
  p->pl_flags = PL_FIRE_LATCH | PL_AIM_LATCH;
  p->state_flags = 0;
  p->collision.LoadColSpheres(p->stance.now);
  p->pos = place.pos;
  // An exact place is taken as it is. Otherwise the steps build on one another: a spot free of
  // characters, the ground under it, out of walls, and last up above whatever object stands there.
  if (!request.exact) {
    p->pos = GM_PL_FindGround(p->FindPlaceBeside(place.pos, p->stance.now));
    StepOutOfWalls(p);
    RiseAboveObjects(p);
  }
}

void MakeBody(c_GM_player* p) {
  p->collision.EndCollisions();
  p->phys_body.Init(p);
  p->collision.RestorePhysBody(nullptr);
}

// With keep he has his former inventory, and an AI outside multiplayer gets the respawn kit.
// Otherwise the weapons must be given before the preferred one can be selected, and an AI is set
// up afresh.
void Arm(c_GM_player* p, bool keep) {
  if (keep) {
    if (p->ai && !GNT_game.IsMultiplayer()) p->inventory.GiveRespawnKit();
    return;
  }
  p->inventory.GiveStartWeapons();
  p->inventory.AddAllAmmo(true);
  p->inventory.SelectWeapon(p->gnt_player->info.preferred_weapon);
  if (!p->ai) return;
  p->ai->move.Release();
  p->ai->Init(p);
  p->ai->ResetInput();
}

void JoinLevel(c_GM_player* p) {
  if (GM_level.AIGroup_AddPlayer(p->gnt_player)) p->pl_flags |= PL_IN_AI_GROUP;
  // Somebody who is woken without having fallen has his obstacle still.
  if (!(p->gnt_player->info.flags & GNT_INFO_OBSTACLE) || p->blocker) return;
  p->blocker = std::make_unique<s_GM_pl_blocker>(p, p->IsLocalHuman() ? 0.55f : 0.4f);
}

// Sets flags and clears none. It relies on BeginLife() having replaced pl_flags; without that,
// those of the former life would stay.
void ResetHealth(c_GM_player* p) {
  p->health.DropRequest();
  p->health.Restore();
  const u32 flags = p->gnt_player->info.flags;
  if (flags & GNT_INFO_COMA) p->pl_flags |= PL_COMA_ALLOWED;
  if (flags & GNT_INFO_NO_BLEEDING) p->pl_flags |= PL_NO_BLEEDING;
  if (flags & GNT_INFO_WEIGHT) p->pl_flags |= PL_WEIGHT_COUNTS;
}

}  // namespace

// Looks for a spot near a place that another character occupies. The place comes back unchanged if
// no character is there, if even the bare level has no room, or if none of the 24 spots will do.
// They lie on rings of 0.8, 1.6 and 2.4 m, eight to a ring. For i = 10 the direction is 2, a
// quarter turn, on the second ring, which makes 1.6 m along x.
c_Vector3 c_GM_player::FindPlaceBeside(const c_Vector3& place, u32 in_stance) {
  constexpr float STEP = 0.8f, MOST_CLIMB = 1;
  constexpr u32 RINGS = 3, DIRECTIONS = 8;
  constexpr c_Vector3 OFF_GROUND{0, 0, 0.02f}, WAIST{0, 0, 0.9f};
  const auto is_free = [&](const c_Vector3& at, u32 of) { return CanStandAt(at + OFF_GROUND, 0, in_stance, of); };
  const c_Vector3 ground = GM_PL_FindGround(place);
  if (is_free(ground, PL_STAND_CHARACTERS) || !is_free(ground, 0)) return place;
  for (u32 i = 0; i < RINGS * DIRECTIONS; i++) {
    const float angle = TWO_PI * static_cast<float>(i % DIRECTIONS) / DIRECTIONS;
    const float far = STEP * static_cast<float>(i / DIRECTIONS + 1);
    const c_Vector3 at = GM_PL_FindGround(ground + c_Vector3(std::sin(angle) * far, std::cos(angle) * far, 0.5f));
    const c_Vector3 way = at - ground;
    // A sphere at waist height must get from the first ground to the new one, or he could come out
    // on the other side of a wall.
    const s_sphere body{ground + WAIST, 0.25f};
    float t;
    if (std::fabs(way.z) < MOST_CLIMB && is_free(at, PL_STAND_CHARACTERS | PL_STAND_BODIES) &&
        !COL_MoveSphere(&body, &way, &t, nullptr))
      return at;
  }
  return place;
}

// Returns false when this life ended or another began while it was under way; whatever the caller
// does next would then concern a life that is over. A request with no_body skips the collision
// body, the joining of the level and the respawn event.
bool c_GM_player::Respawn(const s_GM_pl_spawn* request) {
  if (IsLocalHuman()) {
    GNT_players->local_character = this;
    GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
    for (c_GM_hud::s_Value& value : GM_hud.values) value.last = value.flash = 0;
    GM_Heartbeat.BeginAnew();
    GM_fpv.DetachWalkers();
  }
  if (model.skel) SKE_ReleaseSIK(model.skel->skelet);
  BeginLife(this, *request);
  // Taken after BeginLife(), which raises the number; taken before, it would fail at the first
  // question.
  const c_GM_pl_life begun(this);
  if (!request->no_body) MakeBody(this);
  anims.Init(this);
  Arm(this, request->keep);
  if (!begun.GoesOn()) return false;
  if (!request->no_body) JoinLevel(this);
  ResetHealth(this);

  if (!walkers.seen) walkers.seen = SPO_WALKER_Create();
  walkers.UpdateSpoWalker(true);

  busy.End();  // his hands are free for his weapon
  if (request->keep) {
    stamina.left = 0;
  } else {
    UpdateLoad();
    stamina.Refill();
    stamina.jumps = CLIMB_CHARGES;
  }
  worn.ReleaseEquipment();
  worn.WearEquipment(false);
  speech.voice = GM_GenSpeech.FindVoiceSet(speech.voice_name.c_str());
  if (IsLocalPlayer()) GAM_options.teleport_frames = 4;
  face.Init(this);
  if (!request->no_body) GNT_OnRespawn(*this);
  if (!begun.GoesOn()) return false;
  net_state = {};
  if (!IsLocalHuman()) return true;
  GM_fpv.DetachWalkers();
  GM_fpv.DoTick(0.01f);
  if (begun.GoesOn()) fire_line.Init(this);
  return begun.GoesOn();
}

// --- the end of a life ---

namespace {

void LeaveLocalView(c_GM_player* p, bool keep_body, bool in_coma) {
  if (!(keep_body && in_coma)) COM_SndExt_ClearEarWheeze();
  GM_hud.WeaponListClose();
  GM_hud.menus[HUD_MENU_USE].Close();  // or it lies over what he watches next
  GM_hud.SetActionHint(0, nullptr);
  p->use_held = false;  // a key that is still down meant a door or a seat: he doesn't give up by it
  if (!keep_body) p->fire_line.Release();
}

void ReleaseLook(c_GM_player* p) {
  if (p->IsLocalPlayer()) GM_fpv.DetachWalkers();
  p->face.owner = nullptr;
  p->anims.ReleaseAlive();
  p->worn.ReleaseEquipment();
  for (s_GM_pl_eqp& item : p->worn.items) item.Release(p);
  p->fallen.seat_place.reset();
  if (p->model.skel) SKE_ReleaseSIK(p->model.skel->skelet);
}

void EndRadioCall(c_GM_player* p) {
  s_GM_pl_radiocall& call = p->radio_call;
  if (call.state == RADIO_MENU) GM_hud.menus[HUD_MENU_OTHER].Close();
  call.state = RADIO_IDLE;
  call.timer = 0;
  // std::exchange clears the mark while reading it, so a second call does not play the closing
  // sound again.
  if (std::exchange(call.voice_playing, 0)) GAM_HUD_PlaySound(RADIO_VOICE_END);
  if (p->IsLocalPlayer() && GM_hud.IsCommandMenuOpen()) GM_hud.CloseCommandMenu();
}

void LeaveLevel(c_GM_player* p) {
  if (p->pl_flags & PL_IN_AI_GROUP && GM_level.AIGroup_RemovePlayer(p->gnt_player)) p->pl_flags &= ~PL_IN_AI_GROUP;
  if (p->model.weapon) {
    if (p->model.skel) ISKE_RemAttObjExt(p->model.skel, p->model.weapon);
    p->model.weapon = nullptr;
  }
  p->blocker.reset();
  p->main_task = {.owner = p};
}

// A body that is kept still needs its fall: the flying body and the extra collision object stay
// with it, and BeginLife() releases them at the next respawn.
void ReleaseBody(c_GM_player* p, bool keep_body) {
  p->collision.EndCollisions();
  if (!keep_body) {
    p->fallen.ReleaseExtraColObject();
    ReleaseFallingBody(p);
  }
  p->collision.mover = {};
  p->collision.stance = -1;
}

}  // namespace

// How he falls depends on whether he stood.
void c_GM_player::LeaveStance(bool keep_body) {
  // Who dies in a vehicle and keeps his body stays in the seat, and the steps below are skipped.
  if (link.type == PL_LINK_VEHICLE && keep_body) return link.DieInSeat();
  TryLadderExit();
  link.UnlinkMwp(true);
  // Put aside because Settle() may change stance.now, and the fall needs the stance he had.
  const u32 posture = stance.now;
  Settle();
  stance.now = posture;
}

void c_GM_player::ReleaseAlive(bool keep_body, bool in_coma) {
  health.DropRequest();  // what a script set for this life is not for the dead
  // A dead man who lies there still has the same life, so the count rises when his body goes too.
  if (!keep_body) life++;
  if (IsLocalHuman()) LeaveLocalView(this, keep_body, in_coma);
  if (!keep_body) ReleaseLook(this);
  LeaveStance(keep_body);
  EndRadioCall(this);
  LeaveLevel(this);
  ReleaseBody(this, keep_body);
  phys_body.Release();
  // In coma he remains the local character. Otherwise the pointer must go, as Release() comes
  // through here before it deletes him.
  if (!in_coma && IsLocalPlayer()) GNT_players->local_character = nullptr;
  if (!keep_body) {
    anims.ReleaseAlive();
    if (c_SPO_Walker* const walker = walkers.ReleaseWalker()) SPO_WALKER_Release(walker);
    if (walkers.heard) walkers.heard->Release();
    walkers.heard = nullptr;
  }
  if (ai) ai->OnReleaseAlive();
}

void c_GM_player::Release() {
  if (ref_count > 1) {
    ref_count--;
    return;
  }
  // The last reference stays until the end: what goes away below may still take and give back one.
  if (I3D_driver && model.icon) I3D_driver->ReleaseTexture(model.icon);
  if (model.shadow) model.shadow->Release();
  model.shadow.reset();
  // Comes before the skeleton and the models are released, since it still takes the weapon off the
  // skeleton and ends the ragdoll.
  ReleaseAlive(false, false);
  if (ai) ai->move.Release();
  ai.reset();
  GM_fpv.ForgetCharacter(this);
  inventory.RemoveAllWeapons();
  for (const u32 texture : model.hand_tex)
    if (I3D_driver && texture) I3D_driver->ReleaseTexture(texture);
  ISKE_Release(model.skel);
  BES_ReleaseNOD(model.body);
  ISKE_Release(model.head_skel);
  BES_ReleaseNOD(model.head);
  for (s_NOD* nod : model.far) BES_ReleaseNOD(nod);
  delete this;
}

void GAM_PlayerAddRefRelease(c_GM_player* player, bool take) {
  // engine_refs tells how many of the references are the engine's. It must change first: Release()
  // may delete the player, and nothing of him can be touched afterwards.
  player->engine_refs += take ? 1 : -1;
  take ? player->AddRef() : player->Release();
}
