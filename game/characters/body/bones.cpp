// Places of the body, taken from its bones.
#include "engine/core/messages.h"
#include "engine/skeleton/pose.h"
#include "game/characters/player.h"
#include "game/weapons/vehicles/seat.h"

namespace {
// Inside a closed vehicle nothing poses the bones: they would stay where he got in.
const s_GM_veh_seat* GetClosedSeat(const c_GM_player& player) {
  const s_GM_veh_seat* const seat = player.link.GetSeat();
  const bool hidden = seat && (player.link.state == PL_SEAT_DEAD ? !player.link.body_shown : seat->flags & SEAT_HIDES);
  return hidden ? seat : nullptr;
}

// 1 for every character with a posed skeleton, also when the bone itself could not be had.
template <class... A>
bool GetBone(const c_GM_player& player, u32 bone, c_Vector3* out, const char* error, const A&... args) {
  if (const s_GM_veh_seat* const seat = GetClosedSeat(player)) {
    seat->GetEyePos(out);
    return true;
  }
  if (!player.model.skel || !player.model.skel->IsValid()) return false;
  if (!SKE_GetBoneEndLoc(player.model.skel->skelet, bone, out)) COM_message(error, args...);
  return true;
}
}  // namespace

bool c_GM_player::IsLimp() const { return model.skel && model.skel->skelet && model.skel->skelet->flags & SKE_PHYSICS; }

bool c_GM_player::GetWorldBonePos(u32 bone, c_Vector3* out) const {
  return GetBone(*this, bone, out, "c_GM_player::GetWorldBonePos(%d) failed", bone);
}
bool c_GM_player::GetWorldHipsPos(c_Vector3* out) const {
  return GetBone(*this, SKE_PELVIS, out, "c_GM_player::GetWorldHipsPos() failed");
}
bool c_GM_player::GetWorldNeckPos(c_Vector3* out) const {
  return GetBone(*this, SKE_NECK1, out, "c_GM_player::GetWorldNeckPos() failed");
}
bool c_GM_player::GetWorldHeadPos(c_Vector3* out) const {
  return GetBone(*this, SKE_HEAD, out, "c_GM_player::GetWorldHeadPos() failed");
}
void c_GM_player::GetDirFromAngles(const c_Vector3& angles, c_Vector3* out) {
  const float flat = std::cos(angles.x);
  *out = {std::sin(angles.z) * flat, std::cos(angles.z) * flat, -std::sin(angles.x)};
}
