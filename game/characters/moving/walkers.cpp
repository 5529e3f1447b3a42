// Where the level's sectors know a character to be: for drawing, for its sounds, for what is seen of it from afar.
#include <algorithm>

#include "engine/core/messages.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/skeleton/attachments.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"
#include "engine/sound/sounds.h"
#include "game/characters/player.h"
#include "game/core/measured.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/view_modes.h"

namespace {
constexpr float FARTHEST = 1e8f;
constexpr u32 CHOKING = 10130, DROWNING = 10131;
constexpr float BREATH_SOUNDS = 0.25f;
constexpr float VISIBLE_CHANGE = 10, HIDDEN_CHANGE = 0.2f;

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

// ---- breath ----

void c_GM_player::TickBreath(float dt) {
  const bool eyes_in_water =
      IsLocalHuman() && GAM_options.GetViewMode() == GAM_VIEW_FIRST_PERSON && REN_Get_REN_camera()->water;
  breath.under = IsHeadInWater(dt) || eyes_in_water;
  if (!breath.under) {
    breath.held = 0;
    return;
  }
  breath.held += dt * (breath.held < 1 ? 0.2f : breath.held < 2 ? 0.25f : 1);
  if (breath.held < 1) return;
  breath.choke_time -= dt;
  if (breath.choke_time <= 0 && IsLocalHuman()) {
    breath.choke_time = BREATH_SOUNDS;
    SNDS_PlaySound(COM_SndExt_GetPlayer(SND_BODY), breath.held < 2 ? CHOKING : DROWNING,
                   COM_SndCtrl_Create(nullptr, SND_CTRL_GLOBAL, 0), SND_CTRL_GLOBAL, this, SNDS_PRIO_OWN_HEAD, nullptr,
                   0);
  }
  if (breath.held <= 3) return;
  breath.held = 2.001f;
  GNT_SendToServer(CLN_DAMAGEBYDRAWNING, s_MSG_Player{static_cast<u16>(GetNetID())});
}

// ---- seen from afar ----

void s_GM_pl_walkers::TickVisibilityWeight(float dt) {
  if (seen && !COM_SPO_ItemIsVisible(seen)) {
    visibility = std::max(visibility - HIDDEN_CHANGE * dt, 0.0f);
    return;
  }
  c_Vector3 hips;
  const float distance =
      owner->GetWorldHipsPos(&hips) ? std::clamp(hips.Dist(REN_Get_REN_camera()->pos), 3.0f, 40.0f) : 5;
  visibility = std::min(visibility + VISIBLE_CHANGE * dt / distance, 1.0f);
}
