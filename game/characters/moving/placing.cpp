// Characters that scripts, the game and vehicles take somewhere else.
#include <algorithm>
#include <utility>

#include "engine/physics/bodies.h"
#include "engine/physics/prone_body.h"
#include "engine/skeleton/ragdoll.h"
#include "game/ai/agent.h"
#include "game/characters/moving/headings.h"
#include "game/characters/player.h"
#include "game/characters/record/creation.h"
#include "game/core/running_game.h"
#include "game/core/view_modes.h"
#include "game/players/referee.h"
#include "game/weapons/vehicles/seat.h"

// The body of one who lies there, in coma or dead, goes along.
static void MoveFallenBody(c_GM_player* p, const c_Vector3& way) {
  if (p->fallen.flying) p->fallen.flying->pos = p->pos;
  // Without a limp skeleton there are no parts to shift: the old body is dropped and he lies down
  // anew at p->pos, which the caller has already set.
  if (!p->IsLimp()) {
    p->fallen.ReleaseExtraColObject();
    p->fallen.above = 0;
    return p->LieDown(!(p->state_flags & PL_SWIMMING));
  }
  // All parts that have a state are shifted by the same way, so he keeps his pose and the parts
  // their speeds.
  SKE_LoosenLimp(p->model.skel->skelet);
  for (s_NOD* const part : p->model.skel->skelet->sik->body) {
    s_Tesmor_obj_state now;
    if (!COM_Tesmor_GetState(part, &now)) continue;
    now.pos += way;
    COM_Tesmor_SetState(part, &now, true);
  }
  // On the ground already: nothing that still moves there on this machine may push him away again.
  constexpr float FALLS = 0.1f;  // metres
  // At 5 cm above the ground he is put to sleep; at half a metre he is left awake to fall.
  if (p->pos.z - GM_PL_FindGroundToLieOn(p->pos).z < FALLS) COM_Tesmor_GoSleep(p->model.skel->skelet->sik->body[0]);
}

void c_GM_player::SetPos_FromScript(const c_Vector3* to, const u32* new_stance, const float* heading,
                                    bool keep_ai_move) {
  // Copied before Settle can change the link; the end is told from this copy once he is in his new
  // place.
  const s_GM_pl_link ended = link;
  const bool is_decided_here = GM_IsLocal(control) || GNT_game.IsServer();
  // One who lies gets up whatever is asked. One who isn't free to move is released only for a new
  // place or stance, not for a heading alone.
  const bool gets_up = is_decided_here && (stance.now == PL_PRONE || (!IsFreeToMove() && (to || new_stance)));
  const c_Vector3 way = to ? *to - pos : c_Vector3();
  if (to) {
    pos = *to;
    // Otherwise FollowGround would go on moving him with the lift that he has just left.
    footing.carrier = {};
  }
  if (gets_up) Settle();
  if (way.Length2() > 0 && GetPhase() != e_GM_pl_phase::alive) MoveFallenBody(this, way);
  if (to) GNT_OnPut(*this);
  if (new_stance) {
    // Nobody is laid down this way: PL_PRONE becomes PL_CROUCH.
    stance.now = std::min(*new_stance, u32(PL_CROUCH));
    stance.change = 0;
  }
  if (heading) {
    SetHeadings(this, *heading);
    if (ai) ai->wish.yaw = *heading;
  }
  vel = move_dir = {};
  if (blocker) blocker->DoTick(0, true);
  phys_body.Update(nullptr);
  collision.UpdateColObject();
  walkers.UpdateSpoWalker(true);
  if (IsLocalPlayer()) GAM_options.teleport_frames = 4;
  if (gets_up) ended.TellOfEnd();
  if (to) GNT_SendThere(*this);
  if (!ai || keep_ai_move) return;
  if (to) ai->main_task.StayHere();
  ai->move.Stop(0, "SetPos_FromScript");
}

void c_GM_player::LieOn(const s_NOD* support, c_Vector3 at, float heading) {
  s_COL_Carrier on;
  if (!COL_LayOnSupport(&on, support, &at, &heading)) return;
  SetPos_FromScript(&at, nullptr, &heading, true);
  // Only now, since SetPos_FromScript has cleared the carrier.
  footing.carrier = on;
}

void c_GM_player::SetPosKeepBody(const c_Vector3& to, bool place_body) {
  pos = to;
  footing.carrier = {};
  GNT_OnPut(*this);
  if (lying.body) {  // without room to lie there he gets up
    // The angle between view and body is zero while the bodies are exchanged, and is put back
    // afterwards.
    const float neck = std::exchange(lying.yaw, 0);
    ReleaseCrawlBody(true);
    CreateCrawlBody(to, view.yaw, true);
    lying.yaw = neck;
  }
  if (place_body) phys_body.Update(nullptr);
  if (ai) ai->move.CancelPosBlend();
}

// Whoever lies on a lift, a vehicle or a crate goes along, and falls when it tips or goes away.
static void LieOnSupport(c_GM_player* p) {
  float turn;
  if (p->IsLimp()) {
    p->pos += SKE_RideLimp(p->model.skel->skelet, &p->footing.carrier, &turn);
    p->view.yaw += turn;
    return;
  }
  const c_Vector3 above(0, 0, 0.1f);
  // Centred 10 cm above his position with a radius of 15 cm, the sphere reaches 5 cm below it,
  // into what he lies on.
  s_sphere body{p->pos + above, 0.15f};
  const e_COL_Lies lies = COL_LieOnSupport(&p->footing.carrier, &body, &turn);
  if (lies == e_COL_Lies::still) return;
  const c_Vector3 way = body.center - above - p->pos;
  p->pos += way;
  SetHeadings(p, p->view.yaw + turn);
  s_sphere middle;
  // The crawling body takes the same way and turn as the position, or the two would drift apart.
  if (COM_SNEAK2_GetSphere(p->fallen.body, 1, &middle)) COM_SNEAK2_Shift(p->fallen.body, middle.center + way, turn);
  if (lies != e_COL_Lies::falls) return;
  p->fallen.ReleaseExtraColObject();
  p->LieDown(!(p->state_flags & PL_SWIMMING));
  if (p->GetPhase() == e_GM_pl_phase::dead) GNT_LayThere(*p);
}

// Who gets out of a vehicle stands beside it already.
void c_GM_player::FollowBody() {
  constexpr c_Vector3 BELOW_EYES{0, 0, 1.1f}, BELOW_HIPS{0, 0, PL_LIMP_HIPS};
  const s_GM_veh_seat* const seat = link.state == PL_SEAT_LEAVING ? nullptr : link.GetSeat();
  c_Vector3 at;
  const bool limp = IsLimp() && GetWorldHipsPos(&at);
  if (limp) pos = at - BELOW_HIPS;
  // Comes after the position is taken from the hips, because the support's movement is added to
  // it.
  if (GetPhase() != e_GM_pl_phase::alive && link.type == PL_LINK_NONE && !fallen.flying) LieOnSupport(this);
  if (!limp && seat) {
    seat->GetEyePos(&at);
    pos = at - BELOW_EYES;
  }
}
