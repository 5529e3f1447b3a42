// Draws a character and its shadow.
#include <algorithm>

#include "engine/render/i3d_driver.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "game/characters/player.h"
#include "game/characters/shadows.h"
#include "game/core/settings/known_settings.h"
#include "game/core/view_modes.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {
constexpr u32 SEAT_SHOWS_OCCUPANT = 4;  // also where only seated bodies are drawn
// The order counts: ChooseShadow lets the higher kind win.
enum e_ShadowKind : u32 { SHADOW_NONE = 0, SHADOW_SIMPLE = 1, SHADOW_PROJECTED = 2 };

struct s_Shadow {
  u32 kind = SHADOW_NONE;
  float value = 0, length = 30;
};

// Shadows lie on the ground: they fade in the fog of the sector that the camera stands in.
class c_CameraSectorFog {
 public:
  c_CameraSectorFog() {
    const c_SPO_Sector* const sector = COM_SPO_GetSceneCameraSector();
    const s_GAM_SectorUserData* const user = sector ? sector->user : nullptr;
    if (!user || !user->fog_on || !I3D_driver) return;
    changed = true;
    I3D_driver->GetFog(&before);
    // Clamping keeps a channel from spilling into its neighbour. A colour of (1, 0.5, 0) is packed
    // as 0xFFFF7F00.
    const auto byte = [](float colour) { return u32(std::clamp(colour, 0.0f, 1.0f) * 255); };
    const c_Vector3& c = user->fog_colour;
    const s_I3D_Fog fog{1, 0xFF000000 | byte(c.x) << 16 | byte(c.y) << 8 | byte(c.z), user->fog_start, user->fog_end};
    I3D_driver->SetFog(&fog);
  }
  // Puts the scene's fog back when the object goes out of scope, but only if the constructor
  // replaced it.
  ~c_CameraSectorFog() {
    if (changed) I3D_driver->SetFog(&before);
  }

 private:
  bool changed = false;
  s_I3D_Fog before;
};

// The strongest wish of the sectors that the body stands in.
s_Shadow ChooseShadow(const c_GM_player& p) {
  s_Shadow shadow;
  const float effects = OPT_GetFloat("opt.gfx.effects");
  for (c_SPO_Sector* touched : p.walkers.seen->touched) {
    const s_BES_Sector* const sector = COM_SPO_GetBESSector(touched);
    // Of sectors with the same kind the first one decides, since only a higher kind replaces the
    // choice.
    if (!sector || sector->shadow_kind <= shadow.kind) continue;
    shadow.kind = sector->shadow_kind;
    shadow.value = sector->shadow_value;
    // With effects at 0.5 and shadow_len at 1 the length is 45; it never comes from a sector whose
    // kind lost.
    shadow.length = (effects + 0.5f) * sector->shadow_len * 30 + 15;
  }
  return shadow;
}

// True when he sees his own body: his hands have something else to do than to hold a weapon.
bool SeesHimself(const c_GM_player& p) {
  // A seat decides alone; ladder, bar and gun are looked at only without one.
  if (const s_GM_veh_seat* const seat = p.link.GetSeat()) return seat->flags & SEAT_SHOWS_OCCUPANT;
  if (p.ladder.ladder)
    return p.ladder.GetLadderWeight() >= 0.5f;  // before that he turns round, and his back is in the way
  return p.bar_move.active || p.link.type == PL_LINK_GUN;
}

// False means that he isn't drawn at all. True with a null `out` means the full body, otherwise
// the far model takes its place.
bool SelectFarModel(const c_GM_player& p, s_NOD** out) {
  static constexpr float DISTANCES[3][2] = {{60, 80}, {55, 70}, {120, 120}};  // by stance; standing still, moving
  *out = nullptr;
  if (!p.IsFreeToMove()) return true;
  const u32 posture = std::min<u32>(p.stance.now, PL_PRONE);
  // The prone test comes first because `far` has no entry for that stance.
  if (posture != PL_PRONE && !p.model.far[posture]) return true;
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  // The camera's scale shortens the distance when zoomed in: at 0.5, a man 100 m away counts as 50
  // m. Standing at a counted 70 m he keeps his full body while moving, but not when still.
  if (camera.pos.Dist(p.pos) * camera.dist_scale < DISTANCES[posture][p.vel.Length2() > 1]) return true;
  // Beyond the limit a lying or dead body has no simpler model, so it is left out.
  if (posture == PL_PRONE || p.GetPhase() != e_GM_pl_phase::alive) return false;
  s_NOD* const far = p.model.far[posture];
  far->pos->SetPos(p.pos.x, p.pos.y, p.pos.z);
  far->pos->SetRot(0, 0, p.gait.body_yaw);
  *out = far;
  return true;
}
}  // namespace

void c_GM_player::Render(bool always, bool buffered) {
  if (!model.body || !model.skel || IsHitTestOff()) return;
  if (!always && !SeesHimself(*this)) return;
  s_REN_Hands hands;
  for (u32 i = 0; i < std::size(model.hand_item); i++)
    if (model.hand_item[i]) hands.part.push_back({model.hand_item[i], model.hand_tex[i]});
  face.UpdateEyelids();
  // The skeleton keeps this pointer between draws, so a far model chosen earlier would otherwise
  // show up in the first-person and buffered paths.
  model.skel->replace_nod = nullptr;
  if (!always) return BES_RenderNOD_iske(model.body, model.skel, nullptr, nullptr, &hands);  // through his own eyes
  if (buffered) {
    const s_REN_Iske record{model.body, model.skel, model.head, model.head_skel, &hands};
    REN_Render_Nod_Iske(&record, true, false);
    return;
  }
  if (SelectFarModel(*this, &model.skel->replace_nod))
    BES_RenderNOD_iske(model.body, model.skel, model.head, model.head_skel, &hands);
}

// The early tests also protect what follows: ChooseShadow reads walkers.seen without checking it.
void c_GM_player::RenderShadow() {
  const bool first_person = IsLocalPlayer() && GAM_options.GetViewMode() == GAM_VIEW_FIRST_PERSON;
  if (!model.shadow || !walkers.seen || lying.body || lying.remote ||
      (model.skel && model.skel->skelet && model.skel->skelet->sik) || GetPhase() != e_GM_pl_phase::alive ||
      IsHitTestOff() || link.type == PL_LINK_VEHICLE || first_person)
    return;
  const s_Shadow wanted = ChooseShadow(*this);
  s_sphere around{{}, 5};
  if (wanted.kind == SHADOW_NONE || !GetWorldHipsPos(&around.center) || !REN_sphere_visible(&around)) return;
  const float lying = stance._Get_CurPhaseFloat();
  // Shrinks from 1.8 at phase 0 through 1.5 at 0.5 to 1.2 at 1, and stays there beyond.
  const float size = lying > 1 ? 1.2f : (1 - lying) * 0.6f + 1.2f;
  // Must live until the shadow is drawn; its destructor then restores the fog.
  const c_CameraSectorFog fog;
  if (wanted.kind == SHADOW_SIMPLE)
    model.shadow->DrawProne(wanted.value, wanted.length);
  else
    model.shadow->Draw(wanted.value, wanted.length, size);
}
