/*
 * Sets up a seat from its script record and answers how its occupant sits, where he looks and what
 * he can aim at. Init finds the nodes and fills a table of animations by state and weapon class,
 * from which GetLinkAnim later picks. Camera and aiming both start from the aim node, so they move
 * along with the vehicle; GetFrame turns its axes into a frame in which GetAimAngles measures a
 * target against the limits. Init has to run before the queries, and Release gives the animations
 * back.
 */
#include "game/weapons/vehicles/seat.h"

#include <cmath>

#include "engine/scene/search.h"
#include "game/characters/anim/database.h"
#include "game/characters/player.h"
#include "game/core/script/sc_records.h"
#include "game/core/view_modes.h"
#include "game/weapons/link_animations.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"

// ---- life ----

void s_GM_veh_seat::Init(c_GM_vehicle* vehicle, const s_SC_VehicleSeatInit& record) {
  // A missing name and a name that isn't found are treated alike: both give the fallback.
  const auto find = [&](const char* name, s_NOD* otherwise) {
    s_NOD* const found = name ? BES_GetNodNoEntity(vehicle->script_nod, name) : nullptr;
    return found ? found : otherwise;
  };
  kind = record.kind;
  flags = record.flags;
  dead_rule = record.dead_rule;
  name_text = record.name_text;
  gun = GM_mwps.FindByNod(record.mwp);
  view = find(record.view_nod, vehicle->root);
  exit = find(record.exit_nod, vehicle->root);
  // Falls back to the view node, so the view has to be found first.
  aim = find(record.aim_nod, view);
  // Null is a valid result here: AdjustViewMode takes it as a seat without a view from outside.
  camera = find(record.camera_nod, nullptr);
  pitch_min = record.pitch_min;
  pitch_max = record.pitch_max;
  yaw_min = record.yaw_min;
  yaw_max = record.yaw_max;
  camera_eye = record.camera_eye;
  overturn = record.overturn;
  const char* const names[SEAT_ANIMS] = {record.anim0, record.anim1, record.anim2, record.anim3,
                                         record.anim4, record.anim5, record.anim6};
  for (u32 state = 0; state < SEAT_ANIMS; state++) anim_names[state] = names[state] ? names[state] : "";
  LoadAnims(vehicle->anim_folder);
}

void s_GM_veh_seat::Release() {
  // The occupant leaves the seat before the animations are released, since his link may still be
  // using them.
  if (occupant) occupant->link.Break(false);
  for (auto& of_state : anims)
    for (c_ske_stream*& stream : of_state) GM_ReleaseLinkAnim(&stream);
}

u32 s_GM_veh_seat::GetOccupantId() const { return occupant ? occupant->GetNetID() : 0; }

void s_GM_veh_seat::EnableForPlayer(bool on) {
  flags = on ? flags & ~u32{SEAT_NOT_FOR_PLAYER} : flags | SEAT_NOT_FOR_PLAYER;
}

// ---- animations ----

void s_GM_veh_seat::LoadAnims(const std::string& folder) {
  for (u32 state = 0; state < SEAT_ANIMS; state++) LoadAnims(folder, state);
}

// "sit" for empty hands, "sitb" to "sitl" for the classes of weapons.
void s_GM_veh_seat::LoadAnims(const std::string& folder, u32 state) {
  const std::string& name = anim_names[state];
  for (u32 i = 0; i < SEAT_WEAPON_CLASSES; i++) {
    // The slot is released before it is filled again, as ChangeSittingPose loads over animations
    // that are already there.
    GM_ReleaseLinkAnim(&anims[state][i]);
    if (!name.empty()) anims[state][i] = GM_LoadLinkAnim(folder, i ? name + static_cast<char>('a' + i) : name);
  }
}

// The length returned is that of the variant for empty hands, whatever the occupant holds. His
// animation state is reset after the table has changed, so that he takes up the new pose.
float s_GM_veh_seat::ChangeSittingPose(c_GM_vehicle* vehicle, const char* name, bool plays) {
  anim_names[SEAT_ANIM_SIT] = name;
  LoadAnims(vehicle->anim_folder, SEAT_ANIM_SIT);
  pose_plays = plays;
  if (occupant) occupant->anims.ResetState();
  return GAM_ANIM_CycleLength(anims[SEAT_ANIM_SIT][0]);
}

c_ske_stream* s_GM_veh_seat::GetLinkAnim(u32 state, u32 weapon_class, const c_GM_pl_anims*) const {
  if (state >= SEAT_ANIMS) return nullptr;
  do {
    // A class beyond the table isn't refused at once: NormaliseLinkState replaces it by a more
    // general one and the loop tries again, until there is nothing left to fall back on.
    if (weapon_class < SEAT_WEAPON_CLASSES && anims[state][weapon_class]) return anims[state][weapon_class];
  } while (c_GM_pl_anims::NormaliseLinkState(&weapon_class));
  return nullptr;
}

// ---- looking and aiming ----

void s_GM_veh_seat::GetEyePos(c_Vector3* out, c_Vector3* angles) const {
  const c_Matrix world = GM_PartMatrix(view);
  *out = world.Row(3);
  c_Vector3 scale;
  if (angles)
    GAM_MAT_Decompose(world, &angles->x, &angles->y, &angles->z, &scale.x, &scale.y, &scale.z, &out->x, &out->y,
                      &out->z);
}

void s_GM_veh_seat::GetExitNodePos(c_Vector3* out) const { *out = GM_PartPos(exit); }

void s_GM_veh_seat::GetCameraVectors(const c_GM_player* character, c_Vector3* pos, c_Vector3* forward, c_Vector3* up,
                                     bool shake, float yaw, float pitch) const {
  c_Vector3 offset;
  if (shake) character->view.shake.GetOffset(&offset);
  c_Matrix look;
  // The character's own angles, the shake and the caller's extra angles are added up in the seat's
  // frame; the multiplication below then carries them into the world.
  GAM_MAT_FromEuler(&look, offset.z + character->link.pitch + pitch, 0, offset.x + character->link.yaw + yaw);
  look.MulAssign(GM_PartMatrix(aim));
  *pos = look.Row(3);
  *forward = look.Row(AXIS_Y);
  *up = look.Row(AXIS_Z);
  // A scale in the node's matrix would otherwise lengthen the axes.
  forward->Normalize();
  up->Normalize();
}

void s_GM_veh_seat::GetFrame(c_Matrix* out) const {
  const c_Vector3 forward = GM_PartAxis(aim, AXIS_Y), up = GM_PartAxis(aim, AXIS_Z), right = forward.Cross(up);
  out->SetIdentity();
  // The axes go into the columns, not the rows, so the matrix leads from the world into the seat:
  // a transformed vector has its share to the right in x, ahead in y and upwards in z.
  for (int i = 0; i < 3; i++) out->SetRow(i, {right[i], forward[i], up[i]});
}

bool s_GM_veh_seat::GetAimAngles(const c_Matrix* frame, const c_Vector3& target, c_Vector3* pos, float* yaw,
                                 float* pitch) const {
  c_Matrix own;
  // A caller with several targets can build the frame once and hand it in.
  if (!frame) {
    GetFrame(&own);
    frame = &own;
  }
  const c_Vector3 from = GM_PartPos(aim), way = GAM_MAT_TransformVector(target - from, *frame);
  // A target 10 ahead and 10 to the right has a yaw of PI / 4. Pitch is negative upwards: 10 ahead
  // and 10 up gives -PI / 4.
  const float to_yaw = std::atan2(way.x, way.y), to_pitch = -std::atan2(way.z, std::hypot(way.x, way.y));
  // The lower limit belongs to the range, the upper one doesn't. The negated form also turns down
  // NaN. The outputs are written after both tests, so a refused target leaves them unchanged.
  if (!(to_pitch >= pitch_min && to_pitch < pitch_max)) return false;
  if (!(flags & SEAT_FULL_CIRCLE) && !(to_yaw >= yaw_min && to_yaw < yaw_max)) return false;
  if (pos) *pos = from;
  if (yaw) *yaw = to_yaw;
  if (pitch) *pitch = to_pitch;
  return true;
}

bool s_GM_veh_seat::AdjustViewMode(int* mode) const {
  const int wanted = *mode;
  // Both rules look at the mode that was asked for, not at the one just set, so the second can't
  // undo the first.
  if (wanted == GAM_VIEW_THIRD_PERSON && !camera) *mode = GAM_VIEW_FIRST_PERSON;
  if (wanted == GAM_VIEW_FIRST_PERSON && flags & SEAT_ONLY_OUTSIDE) *mode = GAM_VIEW_THIRD_PERSON;
  return *mode == wanted;
}
