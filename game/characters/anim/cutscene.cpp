/*
 * Plays one movie at a time inside the running level: elapsed time becomes a tick and a frame,
 * cameras and actors start and end by frame, and the level script is told of it. GAM_CED_Play
 * creates the movie, GAM_CED_DoTick drives it, and GAM_CED_Stop detaches and retires it. Cameras
 * and characters follow tracks of the movie's shared animation, objects load one of their own, and
 * vehicles are handed a file to play themselves. The script may end the movie from within an
 * event, so stopped is tested again before work goes on.
 */
#include "game/characters/anim/cutscene.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/paths.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "engine/skeleton/skeleton.h"
#include "game/characters/anim/animation_events.h"
#include "game/characters/anim/database.h"
#include "game/characters/player.h"
#include "game/core/forget.h"
#include "game/core/retire.h"
#include "game/level/level.h"
#include "game/level/level_script.h"
#include "game/level/script_camera.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"

namespace {

constexpr u32 ACTOR_ANIMATION = 3309;  // id of the overlay that the next one of the same actor replaces
constexpr u32 ACTING = PL_HELD | PL_LOOK_LOCKED;

c_GM_CedMovie* current = nullptr;

// Players, characters and vehicles are looked up by name whenever they are needed, so one that has
// gone is simply not found. Only the node of an object is held, and ForgetNode clears it.
c_GNT_player* FindPlayer(const s_GM_CedActor& actor) { return GNT_players->FindPlayerByName(actor.object.c_str()); }

c_GM_player* FindCharacter(const s_GM_CedActor& actor) {
  const c_GNT_player* const player = FindPlayer(actor);
  return player ? player->character : nullptr;
}

c_GM_vehicle* FindVehicle(const s_GM_CedActor& actor) {
  const std::string name = NOD_ToName(actor.object);
  for (u32 i = 0; c_GM_vehicle* const vehicle = GM_vehicles.Get(i); i++)
    if (vehicle->script_nod && name == vehicle->script_nod->dev_name) return vehicle;
  return nullptr;
}

// A matrix with an infinite or undefined number counts as no place, so it can't reach a camera, a
// character or a node.
bool GetPlace(c_MANM_Animation* anim, int track, i32 tick, c_Matrix* out, float* fov = nullptr) {
  return anim->GetMatrix(static_cast<u32>(track), tick, out, fov, MANM_MATRIX_ALL) && IsFinite(*out);
}

bool StartCharacter(s_GM_CedActor* actor) {
  const c_GNT_player* const player = FindPlayer(*actor);
  if (!player) {
    COM_message("cedMovie: can't find player: \"%s\"", actor->object);
    return false;
  }
  c_GM_player* const character = GM_CharacterInPlay(player);
  if (!character) {
    COM_message("cedMovie: player is \"%s\" is not respawned, can't set animation for him", actor->object);
    return false;
  }
  if (character->GetPhase() != e_GM_pl_phase::alive) return false;
  character->SetPos_FromScript(&actor->place, nullptr, nullptr, false);
  c_ske_stream* const stream = GAM_ANIM_LoadStream(actor->file.c_str());
  if (!stream || !stream->data) {
    // No overlay has taken this stream yet, so it has to be released here.
    if (stream) GAM_ANM_Release(stream);
    COM_message("cedMovie: can't load stg: \"%s\"", actor->file);
    return false;
  }
  actor->stream = stream;  // the overlay owns it
  if (actor->flag) character->anims.RemoveOverlay(ACTOR_ANIMATION);
  character->anims.PlayUserAnim(stream, 0, 0, 1, 0, actor->file.c_str(), actor->flag ? ACTOR_ANIMATION : 0,
                                PL_OVERLAY_BODY, 0);
  return true;
}

bool StartVehicle(const s_GM_CedActor& actor, float elapsed) {
  c_GM_vehicle* const vehicle = FindVehicle(actor);
  if (!vehicle) {
    COM_message("cedMovie: can't find vehicle: \"%s\"", actor.object);
    return false;
  }
  if (FS_FileExists(actor.file.c_str())) vehicle->StartAnim(actor.file.c_str(), elapsed);
  return true;
}

}  // namespace

c_GM_CedMovie::c_GM_CedMovie(const char* ced, const char* manm) {
  stopped = is_end_due = !LoadCed(ced);
  LoadManm(manm);
  if (!stopped) BeginMovie();
}

void c_GM_CedMovie::Release() { GM_Retire(this); }

void c_GM_CedMovie::BeginMovie() {
  if (c_GNT_player* const player = GNT_players->GetLocalNetPlayer(); player && weapon_flag) {
    // The later source wins: the selected weapon, then the type of the one in his hands, then the
    // one stored while he points. This must be read before the hands are emptied.
    saved_weapon = player->GetSelectedWeapon();
    if (c_GM_player* const character = GM_CharacterInPlay(player)) {
      if (const c_weap* const chosen = character->inventory.GetChosen()) saved_weapon = chosen->type->id;
      // The weapon is put away already when he points at something.
      if (const u32 stored = std::exchange(character->team_cmd.stored_weapon, 0)) saved_weapon = stored;
      character->inventory.HolsterWeapon(true, false);
    }
  }
  for (const s_GM_CedActor& actor : actors)
    if (c_GM_player* const character = FindCharacter(actor)) character->pl_flags |= ACTING;
}

void c_GM_CedMovie::EndMovie() {
  c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  // SelectWeapon gives back the saved weapon; only when it fails does a living character get
  // something else into his hands, and the choice is then told.
  if (!weapon_flag || !player || player->SelectWeapon(saved_weapon, true)) return;
  c_GM_player* const character = GM_CharacterInPlay(player);
  if (!character || character->GetPhase() != e_GM_pl_phase::alive) return;
  character->inventory.FillEmptyHands();  // that one has been taken away
  if (const c_weap* const chosen = character->inventory.GetChosen()) character->inventory.TellWeapon(chosen->type->id);
}

// The pointer leads into the movie itself, so a caller can change which weapon comes back. It is
// for use at once, not for keeping: the movie may be retired.
u32* c_GM_CedMovie::GetPutAway(const c_GM_player* character) {
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  return stopped || !weapon_flag || !player || player->character != character ? nullptr : &saved_weapon;
}

void c_GM_CedMovie::Raise(e_GM_CedEvent event, u32 index, i32 frame) {
  GM_level_script.RaiseCedEvent(event, index, static_cast<u32>(frame));
}

bool c_GM_CedMovie::DoTick(float dt) {
  // GAM_CED_Play ticks with 0, which leaves the due end waiting; the first tick with real time
  // raises it, once.
  if (dt > 0 && std::exchange(is_end_due, false)) Raise(CED_MOVIE_ENDED, 0, 0);
  if (stopped) return true;
  elapsed += dt;
  const i32 tick = time.GetTick(elapsed), frame = tick / time.ticks_per_frame;
  // Whole frames are compared, so the last one is shown in full. With 160 ticks a frame and a last
  // tick of 1000, the last frame is 6: tick 1100 still plays, tick 1120 is frame 7 and stops.
  if (frame > time.last_tick / time.ticks_per_frame) return Stop(frame, false, true);
  for (u32 i = 0; i < cameras.size() && !stopped; i++) TickCamera(i, tick);
  for (u32 i = 0; i < actors.size() && !stopped; i++) TickActor(i, tick);
  return stopped;
}

void c_GM_CedMovie::TickCamera(u32 index, i32 tick) {
  s_GM_CedCamera& camera = cameras[index];
  const i32 frame = tick / time.ticks_per_frame;
  if (camera.state == CED_RUNNING) {
    SetCameraFromTrack(tick, camera);
    // The end frame is still shown before the camera ends. A tick that jumps from frame 48 to 53
    // also ends a camera due at 50; one whose whole span is skipped starts in one tick and ends in
    // the next.
    if (frame < camera.end_frame) return;
    Raise(CED_CAMERA_ENDED, index, frame);
    LG(3, "Frame: %d, ending camera %d", frame, index);
    camera.state = CED_DONE;
  } else if (camera.state == CED_WAITING && frame >= camera.start_frame) {
    Raise(CED_CAMERA_STARTED, index, frame);
    LG(3, "Frame: %d, starting camera %d", frame, index);
    if (!stopped) SetCameraFromTrack(tick, camera);
    camera.state = CED_RUNNING;
  }
}

void c_GM_CedMovie::TickActor(u32 index, i32 tick) {
  s_GM_CedActor& actor = actors[index];
  const i32 frame = tick / time.ticks_per_frame;
  if (actor.state == CED_RUNNING) {
    if (!(actor.nod ? AnimateObject(tick, &actor) : PlacePlayer(tick, actor))) actor.state = CED_DONE;
  } else if (actor.state == CED_WAITING && frame >= actor.start_frame) {
    Raise(CED_ACTOR_STARTED, index, frame);
    // After a stop the actors have been released already; an animation begun now would be left
    // running.
    if (stopped) return;
    // A failed start is not tried again. The actor counts as running all the same, and the next
    // tick marks it done if there is nothing to move.
    StartActor(tick, &actor);
    PlacePlayer(tick, actor);
    actor.state = CED_RUNNING;
  }
}

void c_GM_CedMovie::SetCameraFromTrack(i32 tick, const s_GM_CedCamera& camera) {
  c_Matrix place;
  float fov = 0;
  if (GetPlace(&anim, anim.FindTrack(camera.track.c_str()), tick, &place, &fov))
    GAM_script_camera.SetFromMatrix(place, fov);
}

bool c_GM_CedMovie::StartActor(i32 tick, s_GM_CedActor* actor) {
  switch (actor->kind) {
    case e_GM_CedActorKind::character:
      return StartCharacter(actor);
    case e_GM_CedActorKind::object:
      return StartObject(tick, actor);
    case e_GM_CedActorKind::vehicle:
      return StartVehicle(*actor, elapsed);
    case e_GM_CedActorKind::none:
      break;
  }
  return false;
}

bool c_GM_CedMovie::StartObject(i32 tick, s_GM_CedActor* actor) {
  s_NOD* const object = BES_GetNod(ED_ent_list.root_nod, actor->object.c_str());
  if (!object) {
    COM_message("cedMovie: can't find object: \"%s\"", actor->object);
    return false;
  }
  s_NOD* const part = BES_FindNodNameBegin(object, actor->node.c_str(), static_cast<int>(actor->node.size()), true);
  // Without a part whose name begins so, the whole object is moved.
  actor->nod = part ? part : object;
  actor->anim = std::make_unique<c_MANM_Animation>();
  if (!actor->anim->LoadAny(actor->file.c_str())) {
    COM_message("cedMovie: can't load manm: \"%s\"", actor->file);
    return false;
  }
  const int track = actor->anim->FindTrack(actor->node.c_str());
  if (track < 0) {
    COM_message("cedMovie: can't find object \"%s\" in \"%s\"", actor->node, actor->file);
    return false;
  }
  if (c_Matrix place; GetPlace(actor->anim.get(), track, tick, &place))
    BES_POS_FillMoveFromMatrix(actor->nod->pos, &place);
  return true;
}

// False: there is nothing more to do for this actor.
bool c_GM_CedMovie::PlacePlayer(i32 tick, const s_GM_CedActor& actor) {
  const int track = anim.FindTrack(actor.node.c_str());
  const c_GNT_player* const player = FindPlayer(actor);
  // TickActor calls this for whatever kind has just started; an object has its node by then and is
  // turned away here.
  if (actor.nod || track < 0 || !player) return false;
  c_GM_player* const character = GM_CharacterInPlay(player);
  c_Matrix place;
  if (!character || character->GetPhase() != e_GM_pl_phase::alive) return true;  // who is killed falls
  if (!GetPlace(&anim, track, tick, &place)) return true;
  const c_Vector3 position = place.Row(3), forward = place.Row(1);
  // Measured from the y axis towards x: a forward of (0, 1) gives 0, and (1, 0) gives a quarter
  // turn, about 1.57.
  const float heading = std::atan2(forward.x, forward.y);  // of an exact quarter turn, the matrix's angles are others
  character->SetPos_FromScript(&position, nullptr, &heading, false);
  return true;
}

bool c_GM_CedMovie::AnimateObject(i32 tick, s_GM_CedActor* actor) {
  const int track = actor->anim ? actor->anim->FindTrack(actor->node.c_str()) : -1;
  s_MANM_TrackInfo info;
  if (track < 0 || !actor->anim->GetTrackInfo(static_cast<u32>(track), &info)) return false;
  // Without the flag the object is done after its last tick and stays where it was put last.
  if (tick > info.last_tick && !actor->flag) return false;
  if (c_Matrix place; GetPlace(actor->anim.get(), track, tick > info.last_tick ? info.first_tick : tick, &place))
    BES_POS_FillMoveFromMatrix(actor->nod->pos, &place);
  return true;
}

void c_GM_CedMovie::ReleaseActors() {
  for (s_GM_CedActor& actor : actors) {
    actor.anim.reset();
    if (c_GM_player* const character = FindCharacter(actor); character && actor.kind == e_GM_CedActorKind::character) {
      character->anims.RemoveOverlay(ACTOR_ANIMATION);
      character->anims.StopOverlayLoop(std::exchange(actor.stream, nullptr));
    }
    // This goes by kind, not by state: a vehicle's actor may be done long before the animation
    // that the vehicle plays by itself.
    c_GM_vehicle* const vehicle = actor.kind == e_GM_CedActorKind::vehicle ? FindVehicle(actor) : nullptr;
    if (vehicle && vehicle->IsAnimating()) vehicle->StopAnim();
  }
}

bool c_GM_CedMovie::Stop(i32 frame, bool recompute, bool raise_event) {
  // Set before anything else, so a handler that stops the movie again from the event below returns
  // here and nothing is undone twice.
  if (std::exchange(stopped, true)) return true;
  // GAM_CED_Stop knows no frame and passes 0; it is worked out from the elapsed time.
  if (recompute) frame = time.GetTick(elapsed) / time.ticks_per_frame;
  for (const s_GM_CedActor& actor : actors) {
    c_GM_player* const character = FindCharacter(actor);
    if (!character) continue;
    character->pl_flags &= ~ACTING;
    // Characters are put at their place in the closing frame while their tracks can still be read.
    // A stop within frame 0 raises no end event below.
    PlacePlayer(time.ticks_per_frame * frame, actor);
  }
  ReleaseActors();
  EndMovie();
  if (frame != 0 && raise_event) Raise(CED_MOVIE_ENDED, 0, frame);
  return true;
}

void c_GM_CedMovie::ForgetNode(const void* nod) {
  for (s_GM_CedActor& actor : actors)
    if (actor.nod == nod) {
      actor.nod = nullptr;
      // With the node gone, TickActor would take a running actor for a player, so it is marked
      // done as well.
      actor.state = CED_DONE;
    }
}

void GAM_CED_Play(const char* ced, const char* manm) {
  // The function captures nothing and reads current when it is called, so it serves whichever
  // movie is playing then.
  GM_OnForget([](e_GM_Gone kind, const void* object) {
    if (kind == e_GM_Gone::node && current) current->ForgetNode(object);
  });
  GAM_CED_Stop(false);
  current = new c_GM_CedMovie(ced, manm);
  current->DoTick(0);
}

void GAM_CED_Stop(bool raise_event) {
  // Cleared before the stop, so a movie that the script begins in the end event is kept in current
  // and not overwritten.
  c_GM_CedMovie* const movie = std::exchange(current, nullptr);
  if (!movie) return;
  movie->Stop(0, true, raise_event);
  movie->Release();
}

void GAM_CED_DoTick(float dt) {
  if (current) current->DoTick(dt);
}

u32* GAM_CED_GetPutAway(const c_GM_player* character) { return current ? current->GetPutAway(character) : nullptr; }

// A movie that ran to its end stays in current until the next GAM_CED_Play or GAM_CED_Stop, so the
// pointer alone doesn't tell.
bool GAM_CED_IsRunning() { return current && current->IsRunning(); }
