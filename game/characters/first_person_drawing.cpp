// The models of the hands, placed before the camera and drawn over the scene.
#include <utility>

#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/files/ini.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/skeleton/attachments.h"
#include "engine/skeleton/pose.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/player.h"
#include "game/core/forget.h"
#include "game/core/measured.h"
#include "game/core/view_modes.h"
#include "game/level/script_camera.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"

namespace {
// Draws the arms and the weapon of the watched character before the camera. GAM_FPV_Init reads
// only the names of the models, and each is loaded when it is first drawn. Render checks what may
// be seen, then Draw attaches the weapon, fills in the animations, places the skeleton and renders
// it through a camera of its own. Afterwards the camera, the walkers and the weapon are released
// again, because the models are shared and the rest of the frame goes on using the camera.
constexpr char HANDS_LIST[] = "g\\characters\\_ini\\fpvhands.ini";
constexpr float HANDS_FOV = 1.134464f;  // 65 degrees
constexpr float CRAWL_PITCH = 0.35f;    // of the view's, while a lying character does not aim

// Puts the camera back when its block ends, whichever way that happens. It can't be copied, as
// each copy would restore the camera once more.
class c_KeepCamera {
 public:
  c_KeepCamera() : saved(*REN_Get_REN_camera()) {}
  ~c_KeepCamera() { REN_SetCamera(&saved); }
  c_KeepCamera(const c_KeepCamera&) = delete;
  c_KeepCamera& operator=(const c_KeepCamera&) = delete;

 private:
  I3D_CameraProp saved;
};

void LoadHands(c_GM_fpv::s_Hands* set) {
  // An empty name marks a set whose model could not be loaded.
  if (set->model.empty()) return;
  set->nod = BES_Load(set->model.c_str(), BES_LOAD_SKELETON);
  if (!set->nod) set->model.clear();  // not looked for again in every frame
  set->skeleton = set->nod ? BES_GetFirst_ISKE(set->nod) : nullptr;
  // A model without a skeleton stays loaded, so it is not read again, but Draw gives up on it.
  if (!set->skeleton) return;
  BES_NOD_SetI3DobjFlags(set->nod, 3072);
  ISKE_Init(set->skeleton, nullptr);
}

float GetHandsViewFactor(const c_GM_player& p) {
  const c_weap* weapon = p.GetCurWeapon();
  // A blend by aim weight: with zooms of 1 and 0.6 and a weight of 0.25 it gives 0.75 + 0.15 =
  // 0.9. Without a weapon the view is unchanged.
  return weapon ? (1 - p.aim.weight) * weapon->type->hands_zoom + p.aim.weight * weapon->type->hands_aim_zoom : 1;
}

bool HideHeldWeapon(const c_GM_player& p) {
  const s_GM_veh_seat* seat = p.link.GetSeat();
  return p.binoculars.up || p.ladder.ladder || p.link.type == PL_LINK_GUN || (seat && seat->flags & SEAT_NO_WEAPONS);
}

void SetHandsCamera(const c_GM_player& player) {
  // Starting from the current camera keeps its place and direction; only the lens changes.
  I3D_CameraProp camera = *REN_Get_REN_camera();
  const float factor = GetHandsViewFactor(player);
  float x, y, width, height;
  I3D_driver->Viewport(&x, &y, &width, &height);
  camera.fov = HANDS_FOV * factor;
  // A viewport without height keeps the old aspect instead of dividing by zero.
  if (height > 0) camera.aspect = width / height;
  // The second scale is the square of the first: a factor of 0.8 gives 0.8 and 0.64.
  camera.dist_scale = factor;
  camera.scale2 = factor * factor;
  REN_SetCamera(&camera);
}

I3D_CameraProp GetBodyCamera(c_GM_player* player) {
  I3D_CameraProp camera = *REN_Get_REN_camera();
  const float pitch = player->view.pitch;
  // The pitch is changed only for the call below and must be put back after it. While lying
  // without aim 0.35 of it is left, at half aim 0.675, at full aim all of it.
  if (player->lying.body) player->view.pitch *= (1 - player->aim.weight) * CRAWL_PITCH + player->aim.weight;
  player->GetViewCamera(&camera, false);
  player->view.pitch = pitch;
  if (player->IsLocalPlayer()) camera.pos.z += GAM_options.hands_offset;
  return camera;
}

// The weapon stays where it was drawn: its script throws cartridges from there.
void DetachWeapon(c_ISKE* skeleton, s_NOD* held) {
  // Copied by value before the weapon is taken off, so that detaching can't alter the place it is
  // put back to.
  const c_Matrix place = *held->pos->GetWorldMatrixPtr();
  ISKE_RemAttObjExt(skeleton, held);
  BES_POS_FillMoveFromMatrix(held->pos, &place);
}
}  // namespace

void c_GM_fpv::Init() { *this = {}; }

void GAM_FPV_Init() {
  GM_fpv.Init();
  // Without this the pointer to the watched character would outlive him.
  GM_OnForget([](e_GM_Gone kind, const void* gone) {
    if (kind == e_GM_Gone::character) GM_fpv.ForgetCharacter(static_cast<const c_GM_player*>(gone));
  });
  // Without the list there are no hands, and Render stops at its check of the index.
  if (!BF_FileExist(HANDS_LIST)) return;
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, HANDS_LIST)) return COM_IFB_ShowError(&ini, HANDS_LIST);
  char model[256], texture[256];
  // A group that lacks the model or the texture is left out, so the index of a set counts only the
  // complete groups.
  for (const s_COM_IFB_Group& group : ini.groups)
    if (COM_IFB_GetGroupKeyNthParam(&ini, group.name.c_str(), "model", 0, model, sizeof model) &&
        COM_IFB_GetGroupKeyNthParam(&ini, group.name.c_str(), "3pvtex", 0, texture, sizeof texture)) {
      COM_IFB_WantFile(&ini, group.name.c_str(), "model", model);
      GM_fpv.hands.push_back({model, texture, nullptr, nullptr});
    }
  COM_IFB_Release(&ini);
}

void c_GM_fpv::Release() {
  for (const s_Hands& set : hands) {
    // Sets that were never drawn, or failed to load, have nothing to release.
    if (!set.nod) continue;
    BES_ReleaseNOD(set.nod);
  }
  *this = {};
}

void GAM_FPV_Release() { GM_fpv.Release(); }

u32 c_GM_fpv::FindHands(const char* texture) const {
  for (u32 i = 0; i < hands.size(); i++)
    if (hands[i].texture == texture) return i;
  // An unknown texture gives the first set. An empty list gives 0 as well, so the index still
  // needs a check against the size.
  return 0;
}

void c_GM_fpv::DetachWalkers() {
  for (const s_Hands& set : hands)
    if (set.nod) SPO_UpdateNodSPOWalker(set.nod, nullptr);
  ShowHandsOf(nullptr);
}

bool c_GM_fpv::IsVisible() const {
  if (!character || GAM_options.GetViewMode() != GAM_VIEW_FIRST_PERSON) return false;
  if (character->GetPhase() != e_GM_pl_phase::alive || character->fallen.stand_up_time > 0) return false;
  // A stream may play with no weapon in hand; other actions need one.
  if (action != FPV_STREAM && !character->GetCurWeapon()) return false;
  if (!current.count || !current.entries[0].stream) return false;
  if (HideHeldWeapon(*character) || character->bar_move.active) return false;
  const s_GM_veh_seat* const seat = character->link.GetSeat();
  return !seat || seat->kind != SEAT_GUN;  // whoever may shoot there sees what he shoots with
}

void c_GM_fpv::_FillIskePhases(c_ISKE* skeleton) const {
  u32 count = 0;
  const auto add = [&](const s_State& state, float blend) {
    // The limit holds over all states together, so entries beyond PHASES are dropped. Those added
    // last go first, and `current` is the last of all.
    for (u32 i = 0; i < state.count && count < PHASES; i++) {
      const s_Entry& entry = state.entries[i];
      if (!entry.stream) continue;
      const float weight = blend * entry.weight;
      // Only a message: the weight is used as it is.
      if (weight > 1) COM_message("c_GM_fpv::_FillIskePhases() wrong phase %d calc: %2.5f", count, weight);
      skeleton->phase[count++] = {0, entry.stream, entry.time, weight, {}, {}};
    }
  };
  // From the back of the history to its front, then the current state. The first one added counts
  // fully, the others by their blend: two old states, the front one with 0.4, and a current one
  // with 0.5 give 1, 0.4 and 0.5.
  for (size_t i = history.size(); i-- > 0;) add(history[i], i + 1 == history.size() ? 1 : history[i].blend);
  add(current, history.empty() ? 1 : current.blend);
  skeleton->phase_count = count;
}

// The model of the hands is a whole body's arms: it stands below the eyes, with its back to where it looks.
void c_GM_fpv::PlaceHands(c_ISKE* skeleton) const {
  const I3D_CameraProp camera = GetBodyCamera(character);
  // Sway and pitch shift the arms only as far as he does not aim. With a pitch of 1 the height is
  // -1.403 without aim and -1.415 at full aim, where the sights must stay still.
  const float free = 1 - character->aim.weight;
  c_Matrix frame, offset, place;
  GAM_MAT_FromAxes(camera.dir.Cross(camera.up), camera.dir, camera.up, &frame);
  frame.SetRow(3, camera.pos);
  GAM_MAT_FromEulerPos(&offset, 0, 0, PI, 0.049f + free * character->view.turn_sway * 0.01073f, -0.049f,
                       free * character->view.pitch * 0.012f - 1.415f);
  // The offset is given in the camera's own axes, so it is multiplied before the frame that
  // carries them into the world.
  offset.Mul(frame, &place);
  c_Vector3 scale;
  // The skeleton takes rotation and position; the scale is dropped.
  GAM_MAT_Decompose(place, &skeleton->rot.x, &skeleton->rot.y, &skeleton->rot.z, &scale.x, &scale.y, &scale.z,
                    &skeleton->pos.x, &skeleton->pos.y, &skeleton->pos.z);
}

s_NOD* c_GM_fpv::AttachWeapon(c_ISKE* skeleton) const {
  c_weap* const weapon = character->GetCurWeapon();
  if (!weapon) return nullptr;
  // The override counts only while its time runs. A number beyond the table gives no grip instead
  // of reading past its end.
  const u32 attach = attach_time > 0 ? attach_override : weapon->script_value;
  s_EQP_File* const grip = attach < WEAP_FPV_EQUIPMENT ? weapon->type->fpv_equipment[attach] : nullptr;
  if (!ISKE_AddAttObjExt(skeleton, grip, weapon->type->fpv_display)) return nullptr;
  // The model of somebody else's weapon is loaded only when a spectator looks through his eyes.
  c_GM_WeapFlash::s_View& flashes = weapon->flash.views[c_GM_WeapFlash::FIRST_PERSON];
  // The exchange answers the old value, so the flash is added to this model once and not in each
  // frame.
  if (!std::exchange(flashes.on, 1)) GAM_WEAP_BES_AddFlash(weapon->type->fpv_display, &flashes);
  weapon->flash.Show(c_GM_WeapFlash::FIRST_PERSON);
  return weapon->type->fpv_display;
}

void c_GM_fpv::Draw(s_Hands* set) const {
  if (!set->nod) LoadHands(set);
  if (!set->skeleton) return;
  c_SPO_Walker* const walker = character->walkers.seen;
  // A walker that has no sector yet is set down at the camera.
  if (walker && !walker->sector) SPO_WALKER_Teleport(walker, &REN_Get_REN_camera()->pos);
  s_NOD* const held = AttachWeapon(set->skeleton);
  if (GM_fpv_debug_texts)
    OSI_Set("fpv action_time: %2.2f animtime: %2.2f", action_length - action_time, current.entries[0].time);
  _FillIskePhases(set->skeleton);
  PlaceHands(set->skeleton);
  // The phases and the place must be filled in before the skeleton is worked out from them.
  ISKE_Skelet_Set(set->skeleton);
  SPO_UpdateNodSPOWalker(set->nod, walker);
  ISKE_SetWalkerAttObjs(set->skeleton, walker);
  {
    // The block ends right after the drawing, so the hands' camera is gone before anything else
    // runs.
    c_KeepCamera keep;
    SetHandsCamera(*character);
    PLT_SKE_PlaceAttObjs(set->skeleton);
    I3D_driver->DrawParticles(1);
    s_REN_Iske drawn;
    drawn.body = set->nod;
    drawn.body_iske = set->skeleton;
    REN_Render_Nod_Iske(&drawn, false, true);
  }
  // The walker belongs to the character, while the model may serve another one next, so no link to
  // it may stay.
  ISKE_SetWalkerAttObjs(set->skeleton, nullptr);
  SPO_UpdateNodSPOWalker(set->nod, nullptr);
  if (held) DetachWeapon(set->skeleton, held);
}

void c_GM_fpv::Render() {
  if (GAM_TakeFpvChangedFlag()) return;
  // Somebody else's hands are advanced here, by a fixed step whatever the frame's length.
  if (character != GNT_players->local_character) DoTick(0.01f);
  // A negative index becomes a huge number through the cast, so one comparison covers both ends.
  // IsVisible comes first because it rejects a missing character.
  if (!IsVisible() || static_cast<u32>(character->model.hands) >= hands.size()) return;
  GAM_Measured(PROF_FIRST_PERSON_HANDS, [&] { Draw(&hands[static_cast<u32>(character->model.hands)]); });
}
