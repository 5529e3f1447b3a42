// Cartridge cases that weapons throw out.
#include <algorithm>
#include <cmath>

#include "base/random.h"
#include "engine/files/text_lines.h"
#include "engine/physics/bodies.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "game/core/frame_time.h"
#include "game/core/script/sc_records.h"
#include "game/level/physics/physics_objects.h"
#include "game/scene/preparation.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr float FPS_THROW = 15, FPS_KEEP = 10;  // below these rates there are no new ones, and none at all

// A rate of 0 does not count as slow, so cases can fly before any rate is known.
bool IsSlowerThan(float rate) { return GAM_time.fps > 0 && GAM_time.fps < rate; }

// The case leaves the weapon towards the ejection point and turns about its own axes.
bool Throw(s_NOD* body, const c_Vector3& velocity, const c_Matrix& frame, const s_SC_FlyOffCartridge& request) {
  // Puts the body into the physics and gives it its motion; false if the physics do not take it.
  s_Tesmor_insert insert;
  insert.nod = body;
  insert.col_group = GAM_PHS_GroupFlagsToMask(body->phs->flags);
  insert.sound_id = COM_Tesmor_GetFreeSoundID();
  insert.mode = TM_GRAVITY | TM_PUSHABLE;
  s_Tesmor_obj_state state;
  // The state is read first and written back with only the two velocities changed, so place and
  // turn stay as the body has them.
  if (!COM_Tesmor_Add(&insert) || !COM_Tesmor_GetState(body, &state)) return false;
  state.lin_vel = velocity;
  state.ang_vel = frame.Row(0) * request.spin[0] + frame.Row(2) * request.spin[2];
  COM_Tesmor_SetState(body, &state, true);
  return true;
}

}  // namespace

// The body belongs to the model, so it leaves the physics before the model is released.
s_GM_FlyOffCartridge::~s_GM_FlyOffCartridge() {
  COM_Tesmor_Del(body);
  BES_ReleaseNOD(nod);
}

void c_GM_WeapSystem::AddFlyOffCartridge(const s_SC_FlyOffCartridge& request) {
  const c_tweap* const type = GetTweap(request.weapon);
  if (type && !type->cartridge) LOG_BadFile(type->model.c_str(), "a script wants its case, but there is no _crt.bes");
  if (!type || !type->cartridge || !request.nod || !request.nod->pos) return;
  if (cartridges.size() >= WEAP_CARTRIDGES || IsSlowerThan(FPS_THROW)) return;
  const c_Matrix frame = *request.nod->pos->GetWorldMatrixPtr();
  const c_Vector3 at = frame.Row(3);
  // The reach grows with the frame rate: at 30 frames it is 1 + 9 = 10, and from about 37 on it
  // stays at 12. The distance is compared squared.
  const float reach = std::min(1 + 0.3f * GAM_fps.smoothed, 12.0f);
  if (at.Dist2(REN_Get_REN_camera()->pos) > reach * reach) return;
  auto thrown = std::make_unique<s_GM_FlyOffCartridge>();
  s_GM_FlyOffCartridge& cartridge = *thrown;
  cartridge.nod = BES_NOD_Duplicate(type->cartridge, nullptr, false, 0);
  cartridge.body = GAM_NOD_FindPhysicsObject(cartridge.nod);
  const c_Vector3 axis = frame.Row(1);
  cartridge.nod->pos->SetPos(at);
  // Lays the case's length along the weapon's second axis: the first angle is its tilt, the last
  // its heading. An axis of (1, 0, 0) gives 0 and 90 degrees.
  cartridge.nod->pos->SetRot(std::atan2(-axis.z, std::hypot(axis.x, axis.y)), 0, std::atan2(axis.x, axis.y));
  c_Vector3 ejected;
  GAM_MAT_TransformPoint(&ejected, request.pos, frame);
  // The ejection point is moved into the world and the weapon's place taken off again, which
  // leaves a direction in the world; its length is the speed. If the throw fails, `thrown` still
  // owns the case and releases it on return.
  if (!cartridge.body || !Throw(cartridge.body, ejected - at, frame, request)) return;
  cartridge.life = 13 + GAM_FRandSym(2);
  cartridges.push_back(std::move(thrown));
}

void c_GM_WeapSystem::TickCartridges(float dt) {
  // All cases go at once here, without waiting for their `life` to run out.
  if (IsSlowerThan(FPS_KEEP)) return cartridges.clear();
  std::erase_if(cartridges, [dt](auto& cartridge) { return (cartridge->life -= dt) < 0; });
}

void c_GM_WeapSystem::RenderCartridges() {
  for (const auto& cartridge : cartridges) {
    // A small sphere around the case is enough to skip those out of view.
    s_sphere sphere{{}, 0.1f};
    cartridge->nod->pos->GetWorldPos(&sphere.center);
    if (REN_sphere_visible(&sphere)) BES_RenderNOD(cartridge->nod, 0);
  }
}
