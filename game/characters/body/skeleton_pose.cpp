// Makes the pose of a character's bones of its animations, its view and the ground.
#include <cmath>

#include "engine/physics/prone_body.h"
#include "engine/skeleton/pose.h"
#include "game/characters/player.h"
#include "game/weapons/weapon.h"

namespace {

constexpr float FULL_TURN = 1.6370223f;  // bone turns are given for 35 degrees: this is 1 / 0.61

// A lying body: its bones follow three spheres and the ground below them.
bool SetLyingBody(const c_GM_player& p, c_ISKE* skel) {
  constexpr u32 ORDER[3] = {1, 0, 2};  // the middle comes first
  const c_SNEAK2* const body = p.lying.body ? p.lying.body : p.fallen.body;
  if (!body && !p.lying.remote) return false;
  skel->body_spheres = 3;
  for (u32 i = 0; i < 3; i++) {
    if (body)
      COM_SNEAK2_GetSphere(body, ORDER[i], &skel->body[i]);
    else
      skel->body[i] = {p.lying.remote_pos[i], 0.33f};
    skel->body[i].center.z += p.fallen.above;
  }
  skel->ground = !p.lying.body && p.fallen.body ? p.fallen.normal : p.lying.normal;
  return true;
}

// Answers by how much the whole body turns away from its heading.
float BendUpperBody(const c_GM_player& p, c_ISKE* skel, const c_GM_pl_anims::s_UpDownWeight* pairs, u32 pair_count) {
  const float weight = p.GetWeaponPoseWeight();
  if (!(weight > 0)) return 0;
  c_Vector3* const angles = skel->bone_angles;
  for (u32 i = 0; i < pair_count; i++)
    GAM_ANIM_ApplyUpDown(*pairs[i].record, angles, p.view.pitch, weight * pairs[i].weight);

  float turn = 0;
  c_Vector3 spine, neck;
  if (p.gait.lean != 0 && p.GetLeanBoneAngles(&spine, &neck)) {
    c_GM_player::AddBoneAngles(&angles[SKE_SPINE1], spine, weight * std::fabs(p.gait.lean));
    c_GM_player::AddBoneAngles(&angles[SKE_NECK], neck, weight * std::fabs(p.gait.lean));
    turn = -weight * p.gait.lean * PI / 4;
  }
  const float body = weight * (p.gait.body_yaw - p.gait.leg_yaw);
  if (std::fabs(body) > 0.01f)
    c_GM_player::AddBoneAngles(
        &angles[SKE_NECK],
        body < 0 ? c_Vector3{-0.0698132f, 0.5363396f, -0.11397f} : c_Vector3{0.0232129f, -0.49323f, 0.1703441f},
        FULL_TURN * std::fabs(body));
  const float head = weight * (p.view.yaw - p.gait.body_yaw);
  if (std::fabs(head) > 0.01f)
    c_GM_player::AddBoneAngles(&angles[SKE_HEAD],
                               head > 0 ? c_Vector3{0, -0.541052f, 0} : c_Vector3{-0.0015708f, 0.5325f, -0.097913f},
                               FULL_TURN * std::fabs(head));
  return turn;
}

}  // namespace

void c_GM_player::UpdateSkeleton() {
  if (!model.skel || !link.IsBodyShown() || state_flags & PL_NO_HIT_TESTS) return;
  UpdateBeltModels();
  AttachWeaponModel(HideWeaponModel());
  if (c_weap* const weapon = GetCurWeapon()) weapon->flash.Show(c_GM_WeapFlash::THIRD_PERSON);

  c_GM_pl_anims::s_UpDownWeight pairs[SKE_MAX_PHASES];
  u32 pair_count = 0;
  anims.ComposeBlend(model.skel, pairs, &pair_count);
  for (c_Vector3& bone : model.skel->bone_angles) bone = {};
  float turn = 0;
  model.skel->body_spheres = 0;
  if (!SetLyingBody(*this, model.skel) && GetPhase() == e_GM_pl_phase::alive)
    turn = BendUpperBody(*this, model.skel, pairs, pair_count);
  model.skel->pos = pos + c_Vector3(0, 0, fallen.above);
  model.skel->rot = {0, 0, turn + gait.leg_yaw};
  ISKE_Skelet_Set(model.skel);
}
