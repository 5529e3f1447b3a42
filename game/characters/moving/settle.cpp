// The one way from foot, gun, seat, ladder, barrier, ordered move, coma and death to the next of them.
#include "engine/scene/ladders.h"
#include "game/ai/agent.h"
#include "game/ai/hideout.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/core/view_modes.h"

namespace {

// The character goes on looking where he looked.
void KeepLook(c_GM_player* p) {
  c_Vector3 eye, angles{p->view.pitch, 0, p->view.yaw};
  if (p->ladder.ladder)
    angles = {p->ladder.pitch, 0, p->ladder.ladder->heading + p->ladder.heading + PI};
  else if (p->bar_move.active && p->IsLocalHuman())
    angles = {p->bar_move.free_pitch, 0, p->bar_move.free_yaw};
  else if (p->link.type != PL_LINK_NONE)
    p->GetWorldViewPos(&eye, &angles);
  p->view.pitch = angles.x;
  p->view.yaw = angles.z;
}

void TakeBackView(c_GM_player* p, bool sat, bool climbed) {
  GM_hud.WeaponListClose();
  if (sat && GAM_options.GetViewMode() == GAM_VIEW_THIRD_PERSON) GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
  if (climbed && !GM_fpv.GetAction(p)) GM_fpv.SetAction(p, FPV_TAKE, nullptr, 0);  // the hands come back to the weapon
}

}  // namespace

void c_GM_player::Settle() {
  const bool sat = link.type == PL_LINK_VEHICLE, climbed = ladder.ladder || bar_move.active;
  const bool had_no_body = sat || ladder.ladder;  // else a script has taken it away, and it stays so
  KeepLook(this);
  link.LetGo();
  if (hideout.place) hideout.place->Leave(this);
  if (blocker) blocker->RemoveFromArray();
  if (ai) ai->move.CancelPosBlend();
  ReleaseCrawlBody(false);

  static_cast<s_GM_pl_of_stance&>(*this) = {};
  link.owner = this;
  gait.body_yaw = gait.leg_yaw = view.yaw;
  state_flags &= ~u32{PL_OF_STANCE};

  // The dead and those in coma lie there with a body of another kind.
  if (GetPhase() != e_GM_pl_phase::alive) return collision.EndCollisions();
  if (sat) anims.ResetState();
  if (had_no_body) collision.RestorePhysBody(nullptr);
  phys_body.SetMassless(false);
  phys_body.Update(nullptr);
  collision.UpdateColObject();
  if (IsLocalHuman()) TakeBackView(this, sat, climbed);
}
