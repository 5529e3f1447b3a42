// Where the level's sectors know a character to be: for drawing, for its sounds, for what is seen of it from afar.
#include <algorithm>

#include "engine/core/messages.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/skeleton/attachments.h"
#include "engine/sound/sectors.h"
#include "game/characters/player.h"
#include "game/core/measured.h"
#include "game/core/running_game.h"
#include "game/core/view.h"
#include "game/core/view_modes.h"

namespace {
// Keeps two walkers for a character in the level's sectors, one for sight and one for sound, and
// lets them follow his hips. Tiny ways are skipped, short ones moved and long ones teleported. The
// sight walker is passed on to the model's nodes and attachments, and both the visibility weight
// and the view test ask it; without one, they treat him as visible.
constexpr float FARTHEST = 1e8f;
constexpr float VISIBLE_CHANGE = 10, HIDDEN_CHANGE = 0.2f;

// A NaN fails these comparisons too, so it is refused like a place too far away.
bool IsSane(const c_Vector3& p) {
  return std::fabs(p.x) <= FARTHEST && std::fabs(p.y) <= FARTHEST && std::fabs(p.z) <= FARTHEST;
}

void UpdateNodes(c_GM_player* p) {
  for (s_NOD* nod : {p->model.far[0], p->model.far[1], p->model.body})
    if (nod) SPO_UpdateNodSPOWalker(nod, p->walkers.seen);
  if (p->model.head) SPO_UpdateNodSPOWalker(p->model.head, p->walkers.seen);
  ISKE_SetWalkerAttObjs(p->model.skel, p->walkers.seen);
}

// False when it stands where it was.
bool MoveWalker(c_GM_player* p, const c_Vector3& to, bool teleport) {
  c_SPO_Walker* const walker = p->walkers.seen;
  const c_Vector3 way = to - walker->pos;
  if (!teleport && way.Length2() <= 0.05f * 0.05f) return false;
  if (teleport || way.Length2() >= 0.5f * 0.5f) {
    SPO_WALKER_Teleport(walker, &to);
    if (p->IsLocalHuman()) GAM_options.teleport_frames = 4;
    p->walkers.seen_time = 0;
    return true;
  }
  SPO_WALKER_Move(walker, &way);
  // When more than 3 s have gone on the clock, the sector is looked up from the place itself, and
  // a walker that has another one is teleported on the spot.
  if (p->walkers.seen_time > 3 && COM_SPO_FindSectorFromPoint(&walker->pos) != walker->sector) {
    const c_Vector3 here = walker->pos;
    SPO_WALKER_Teleport(walker, &here);
    p->walkers.seen_time = 0;
  }
  return true;
}

c_Vector3 GetSoundPos(const c_GM_player& p) {
  c_Vector3 at;
  return p.GetWorldHipsPos(&at) ? at : p.pos + c_Vector3{0, 0, 0.5f};
}

void FollowHips(c_GM_player* p, bool teleport) {
  if (!p->walkers.seen || !p->model.skel || !p->model.skel->IsValid()) return;
  c_Vector3 hips;
  if (!p->GetWorldHipsPos(&hips)) return COM_message("c_GAM_player::BONE_HIPS failed");
  // The walker's own place makes the way 0, so nothing moves unless a teleport was asked for.
  if (!IsSane(hips)) hips = p->walkers.seen->pos;
  // The nodes follow it to be drawn, which a dedicated server never does.
  if (MoveWalker(p, hips, teleport) && (teleport || !GNT_game.dedicated)) UpdateNodes(p);
}
}  // namespace

void s_GM_pl_walkers::UpdateSpoWalker(bool teleport) {
  GAM_Measured(PROF_SOUND_WALKER, [&] { UpdateSoundWalker(teleport); });
  GAM_Measured(PROF_SIGHT_WALKER, [&] { FollowHips(owner, teleport); });
}

void s_GM_pl_walkers::UpdateSoundWalker(bool teleport) {
  const c_Vector3 at = GetSoundPos(*owner);
  if (!IsSane(at)) return;
  // This is squared: from 0.5 m on it teleports, above 0.1 m it moves. heard_pos changes only
  // then, so slow steps add up: four of 3 cm make 12 cm and count.
  const float moved2 = at.Dist2(heard_pos);
  if (!heard)
    heard = SNDEXT_CreateSectorPtrWalker(&at);
  else if (teleport || moved2 >= 0.25f)
    heard->Teleport(at);
  else if (moved2 > 0.01f)
    heard->Move(at);
  else
    return;
  heard_pos = at;
}

void s_GM_pl_walkers::TickVisibilityWeight(float dt) {
  if (seen && !COM_SPO_ItemIsVisible(seen)) {
    visibility = std::max(visibility - HIDDEN_CHANGE * dt, 0.0f);
    return;
  }
  c_Vector3 hips;
  const float distance =
      owner->GetWorldHipsPos(&hips) ? std::clamp(hips.Dist(REN_Get_REN_camera()->pos), 3.0f, 40.0f) : 5;
  // Near ones appear sooner: from 0 to 1 takes 0.3 s at 3 m and 4 s at 40 m. Fading out takes 5 s
  // at any distance.
  visibility = std::min(visibility + VISIBLE_CHANGE * dt / distance, 1.0f);
}

bool s_GM_pl_walkers::IsPointSeenByWalker(const c_Vector3& point) const {
  if (!seen) return true;
  // This is a copy, so the camera that draws stays as it is.
  I3D_CameraProp camera = *REN_Get_REN_camera();
  camera.pos = point;
  camera.dir = seen->pos - point;
  camera.dir.Normalize();
  camera.up = {0, 0, 1};
  camera.fov = 1.5707964f;
  camera.near_ = 0.1f;
  camera.far_ = GAM_GetViewLimit();
  return COM_SPO_AreVisibleInCameraOccludingData(seen, &camera);
}

// The nodes and attachments are let go before the walker is handed over, so they no longer refer
// to it whatever the caller does with it.
c_SPO_Walker* s_GM_pl_walkers::ReleaseWalker() {
  c_SPO_Walker* walker = seen;
  if (!walker) return nullptr;
  seen = nullptr;
  for (s_NOD* nod : {owner->model.body, owner->model.head, owner->model.far[0], owner->model.far[1]})
    if (nod) SPO_UpdateNodSPOWalker(nod, nullptr);
  if (owner->model.skel) ISKE_SetWalkerAttObjs(owner->model.skel, nullptr);
  return walker;
}

// Puts the walker elsewhere for a while, until RestoreWalker takes it back. Only one place is
// kept, so a second call before that would replace the place to return to.
void s_GM_pl_walkers::TeleportWalker(const c_Vector3& to, u32 in_stance) {
  if (!seen) return;
  seen_pos = seen->pos;
  const c_Vector3 middle = to + c_Vector3(0, 0, in_stance == PL_STAND ? 0.9f : 0.6f);
  SPO_WALKER_Teleport(seen, &middle);
}

void s_GM_pl_walkers::RestoreWalker() {
  if (seen) SPO_WALKER_Teleport(seen, &seen_pos);
}
