// Makes the pose of a character's bones of its animations, its view and the ground.
#include <cmath>

#include "engine/physics/prone_body.h"
#include "engine/render/sectors.h"
#include "engine/skeleton/attachments.h"
#include "engine/skeleton/pose.h"
#include "game/characters/player.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/weapon.h"

namespace {

constexpr float FULL_TURN = 1.6370223f;  // bone turns are given for 35 degrees: this is 1 / 0.61

// A lying body: its bones follow three spheres and the ground below them.
bool SetLyingBody(const c_GM_player& p, c_ISKE* skel) {
  constexpr u32 ORDER[3] = {1, 0, 2};  // the middle comes first
  // The character's own lying body goes first, then the fallen one. Received positions serve only
  // when there is neither.
  const c_SNEAK2* const body = p.lying.body ? p.lying.body : p.fallen.body;
  if (!body && !p.lying.remote) return false;
  skel->body_spheres = 3;
  // Only bodies need ORDER, for remote_pos already begins with the middle.
  for (u32 i = 0; i < 3; i++) {
    if (body)
      COM_SNEAK2_GetSphere(body, ORDER[i], &skel->body[i]);
    else
      skel->body[i] = {p.lying.remote_pos[i], COL_BODY_RADIUS};
    // UpdateSkeleton raises the skeleton by the same height, and the two must stay equal.
    skel->body[i].center.z += p.fallen.above;
  }
  // The normal has to come from the same source as the spheres.
  skel->ground = !p.lying.body && p.fallen.body ? p.fallen.normal : p.lying.normal;
  return true;
}

// How much of the view the upper body follows.
float GetWeaponPoseWeight(const c_GM_player& p) {
  if (p.link.type == PL_LINK_GUN || p.link.type == PL_LINK_VEHICLE) return 0;
  if (p.link.type != PL_LINK_NONE) return 1;
  const float climbing = p.ladder.ladder ? p.ladder.GetLadderWeight() : 0;
  // The strongest obstacle decides, they do not add up: an overlay of 0.3 and a way_blend of 0.5
  // leave 0.5 off the ladder.
  return std::min({1 - p.anims.overlay_weight, 1 - climbing, 1 - p.gait.way_blend});
}

// False = the stance has no lean.
bool GetLeanBoneAngles(const c_GM_player& p, c_Vector3* spine, c_Vector3* neck) {
  const bool positive = p.gait.lean > 0;
  if (p.stance.now == PL_STAND) {
    *spine =
        positive ? c_Vector3(0.0445059f, -0.3284709f, 0.0064577f) : c_Vector3(-0.0488692f, 0.3270747f, -0.0350811f);
    *neck = positive ? c_Vector3(0.0228638f, -0.3926991f, 0.1406735f) : c_Vector3(-0.0944223f, 0.4206243f, -0.1647591f);
    return true;
  }
  *spine = *neck = {};
  // Lying has no lean, so the caller does not turn the body either.
  if (p.stance.now != PL_CROUCH) return false;
  // Crouched without aim the bones stay straight, but true still lets the whole body turn.
  if (p.aim.weight < 0.5f) return true;
  *spine = positive ? c_Vector3(0.0012217f, -0.2492330f, 0.0801106f) : c_Vector3(-0.0427606f, 0.3797837f, -0.1321214f);
  *neck = positive ? c_Vector3(-0.0223402f, -0.2764601f, 0.3410374f) : c_Vector3(-0.0546288f, 0.2268928f, -0.2895501f);
  return true;
}

// The tables order their axes differently from the bones: y goes to z and z to y, with x and z
// subtracted.
void AddBoneAngles(c_Vector3* bone, const c_Vector3& angles, float amount) {
  bone->x -= amount * angles.x;
  bone->y += amount * angles.z;
  bone->z -= amount * angles.y;
}

// Answers by how much the whole body turns away from its heading.
float BendUpperBody(const c_GM_player& p, c_ISKE* skel, const c_GM_pl_anims::s_UpDownWeight* pairs, u32 pair_count) {
  const float weight = GetWeaponPoseWeight(p);
  // With no weight the bone angles stay at zero and the legs alone give the heading.
  if (!(weight > 0)) return 0;
  c_Vector3* const angles = skel->bone_angles;
  for (u32 i = 0; i < pair_count; i++)
    GAM_ANIM_ApplyUpDown(*pairs[i].record, angles, p.view.pitch, weight * pairs[i].weight);

  float turn = 0;
  c_Vector3 spine, neck;
  if (p.gait.lean != 0 && GetLeanBoneAngles(p, &spine, &neck)) {
    AddBoneAngles(&angles[SKE_SPINE1], spine, weight * std::fabs(p.gait.lean));
    AddBoneAngles(&angles[SKE_NECK], neck, weight * std::fabs(p.gait.lean));
    // A full lean turns the body by 45 degrees against its sign, half a lean by 22.5.
    turn = -weight * p.gait.lean * PI / 4;
  }
  // The view is reached in steps: the root stands at the leg yaw, the neck takes the way from legs
  // to body, the head the way from body to view. The differences are not wrapped, so the three
  // yaws must be kept within the same turn.
  const float body = weight * (p.gait.body_yaw - p.gait.leg_yaw);
  if (std::fabs(body) > 0.01f)
    AddBoneAngles(
        &angles[SKE_NECK],
        body < 0 ? c_Vector3{-0.0698132f, 0.5363396f, -0.11397f} : c_Vector3{0.0232129f, -0.49323f, 0.1703441f},
        FULL_TURN * std::fabs(body));
  const float head = weight * (p.view.yaw - p.gait.body_yaw);
  // Too small a turn is left out. At 0.61 radians the table counts once in full, at half of that
  // by half.
  if (std::fabs(head) > 0.01f)
    AddBoneAngles(&angles[SKE_HEAD],
                  head > 0 ? c_Vector3{0, -0.541052f, 0} : c_Vector3{-0.0015708f, 0.5325f, -0.097913f},
                  FULL_TURN * std::fabs(head));
  return turn;
}

// The hands are needed elsewhere or the seat's flag hides the weapon.
bool HideWeaponModel(const c_GM_player& p) {
  const s_GM_veh_seat* seat = p.link.GetSeat();
  return p.GetPhase() == e_GM_pl_phase::dead || p.ladder.ladder || p.link.type == PL_LINK_GUN ||
         (seat && seat->flags & 1);
}

void AttachWeaponModel(c_GM_player* p, bool none) {
  const c_weap* weapon = none ? nullptr : p->GetCurWeapon();
  s_NOD* wanted = weapon && weapon->type->equipment_3pv ? weapon->model : nullptr;
  // Most frames change nothing and end here. This also covers the case that both are null.
  if (!p->model.skel || wanted == p->model.weapon) return;
  // The old model has to come off before its pointer is overwritten, since nothing else here
  // remembers it.
  if (p->model.weapon) ISKE_RemAttObjExt(p->model.skel, p->model.weapon);
  p->model.weapon = wanted;
  if (!wanted) return;
  ISKE_AddAttObjExt(p->model.skel, weapon->type->equipment_3pv, wanted);
  SPO_UpdateNodSPOWalker(wanted, p->walkers.seen);
}

}  // namespace

void c_GM_player::UpdateSkeleton() {
  if (!model.skel || IsHitTestOff()) return;
  worn.UpdateBeltModels();
  AttachWeaponModel(this, HideWeaponModel(*this));
  if (c_weap* const weapon = GetCurWeapon()) weapon->flash.Show(c_GM_WeapFlash::THIRD_PERSON);

  c_GM_pl_anims::s_UpDownWeight pairs[SKE_MAX_PHASES];
  u32 pair_count = 0;
  // Also yields the up and down records with their weights, which BendUpperBody needs below.
  anims.ComposeBlend(model.skel, pairs, &pair_count);
  // What follows adds to the angles, so those of the last frame would otherwise pile up.
  for (c_Vector3& bone : model.skel->bone_angles) bone = {};
  float turn = 0;
  // Zero means an upright skeleton. SetLyingBody sets 3 when there is something to lie on.
  model.skel->body_spheres = 0;
  if (!SetLyingBody(*this, model.skel) && GetPhase() == e_GM_pl_phase::alive)
    turn = BendUpperBody(*this, model.skel, pairs, pair_count);
  model.skel->pos = pos + c_Vector3(0, 0, fallen.above);
  // The turn of a lean goes to the root, on top of the leg yaw.
  model.skel->rot = {0, 0, turn + gait.leg_yaw};
  // Comes last, since it works from all that was set above.
  ISKE_Skelet_Set(model.skel);
}
