// The character on which the animation editor shows its animation.
#include <span>

#include "engine/core/messages.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node_geometry.h"
#include "engine/skeleton/attachments.h"
#include "engine/skeleton/faces.h"
#include "engine/sound/controls.h"
#include "engine/sound/sounds.h"
#include "game/characters/camera/camera.h"
#include "game/characters/models.h"
#include "game/characters/player.h"
#include "game/editor/frame_calls.h"
#include "game/editor_tools/animation_editor/editor.h"
#include "game/editor_tools/tool_windows.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {

// Loads the body and head, dresses and arms the character, and draws it in the pose of the
// selected animation. ED_animed.body owns the skeleton on which the rest hangs: the wearer points
// to it and the weapon is attached to it, so both have to go before it is replaced. Drawing has
// two halves: the first attaches the weapon, poses and draws the character, the second draws the
// event marks at the bones that were posed.
constexpr s_GM_pl_lods DEFAULT_LODS{5, {50, 60, 70, 80}};
constexpr float VIEW_DISTANCE = 3;

// Fills the caller's record even when it returns false, so callers pass a local one and keep their
// present model until all has succeeded.
bool LoadModel(const std::string& file, const s_GM_pl_lods& lods, bool is_head, s_ED_AnimEdModel* out) {
  // The bare name, such as cup_arvn01 for cup_arvn01.bes. For a head it also goes to the loader
  // and later picks the matching face and equipment.
  out->name = ED_WithExtension(ED_FileNameOf(file), "");
  c_ISKE* iske = nullptr;
  out->nod.reset(
      GAM_PL_common.models.LoadBES(file.c_str(), &iske, &lods, nullptr, is_head ? out->name.c_str() : nullptr));
  out->iske.reset(iske);
  if (!out->nod) {
    COM_message("Cannot load file %s", file);
    return false;
  }
  if (!iske) {
    COM_message("File %s do not include skeletal information", file);
    return false;
  }
  BES_UpdateSecList(out->nod.get());
  COM_MSHDEF_SetEyeTexShift(iske, nullptr);
  return true;
}

void RemoveWeapon() {
  // Detached while both the skeleton and the weapon still exist, and released only then.
  if (ED_animed.weapon) ISKE_RemAttObjExt(ED_animed.body.iske.get(), ED_animed.weapon);
  BES_ReleaseNOD(ED_animed.weapon);
  ED_animed.weapon = nullptr;
  ED_animed.weapon_type = nullptr;
}

void HideFlashes(s_NOD* weapon) {
  c_GM_WeapFlash::s_View flashes;
  GAM_WEAP_BES_AddFlash(weapon, &flashes);
  // Flags the nodes of the copy made in ED_ANIMED_AttachWeapon, not of the weapon type's shared
  // model.
  for (s_NOD* flash : std::span(flashes.objects, flashes.count)) flash->flags |= NF_HIERARCHY_OFF;
}

void Pose() {
  const s_ED_AnimEdAnim* const anim = ED_animed.selected;
  c_ISKE& body = *ED_animed.body.iske;
  body.forced_lod = ED_animed.forced_lod;
  body.pos = ED_animed.place;
  body.phase_count = 1;
  // With nothing selected the character stands in the first moment of the default animation.
  body.phase[0].stream = (anim ? anim : &ED_animed.default_anim)->stream.get();
  body.phase[0].time = anim ? ED_animed.time : 0;
  body.phase[0].factor = 1;
  ISKE_Skelet_Set(&body);
}

void MarkBone(u32 bone, float radius, u32 colour) {
  constexpr u32 SEGMENTS = 10;
  s_sphere mark{{}, radius};
  if (SKE_GetBoneEndLoc(ED_animed.body.iske->skelet, bone, &mark.center))
    COM_RenderSphere(&mark, SEGMENTS, nullptr, colour);
}

void MarkEvents(s_ED_AnimEdAnim& anim) {
  constexpr u32 WHITE = 0xFFFFFF, RED = 0xFF0000;
  // The selected event's mark is smaller than the red ones, and an event that is both selected and
  // near the time gets both.
  if (const s_ED_AnmEvent* const selected = anim.SelectedEvent()) MarkBone(selected->bone, 0.08f, WHITE);
  for (const s_ED_AnmEvent& event : anim.table.events)
    if (std::fabs(event.time - ED_animed.time) < ANIMED_NEAR_TIME) MarkBone(event.bone, 0.1f, RED);
}

}  // namespace

void ED_ANIMED_LoadBody(const std::string& file) {
  s_GM_pl_lods lods;
  // A body whose ini file gives no distances uses the default ones.
  if (!GAM_PL_LoadLods(ED_WithExtension(file, ".ini").c_str(), &lods)) lods = DEFAULT_LODS;
  s_ED_AnimEdModel body;
  if (!LoadModel(file, lods, false, &body)) return;
  ED_ANIMED_ReleasePreviewCharacter();  // the character hangs on the old skeleton
  ED_animed.body = std::move(body);
  // The new skeleton knows nothing of the present head yet. During opening there is no head at
  // this point, and ED_ANIMED_LoadHead does this step later.
  if (ED_animed.head.nod) ISKE_ReloadXichter(ED_animed.body.iske.get(), ED_animed.head.name.c_str());
  ED_ANIMED_CreatePreviewCharacter();
}

void ED_ANIMED_LoadHead(const std::string& file) {
  s_ED_AnimEdModel head;
  if (!LoadModel(file, DEFAULT_LODS, true, &head)) return;
  ED_animed.head = std::move(head);
  ISKE_ReloadXichter(ED_animed.body.iske.get(), ED_animed.head.name.c_str());
  ED_ANIMED_CreatePreviewCharacter();
}

void ED_ANIMED_CreatePreviewCharacter() {
  // Makes the function repeatable: each change of body, head or equipment builds the character
  // anew.
  ED_ANIMED_ReleasePreviewCharacter();
  auto* const wearer = new c_GM_player;
  ED_animed.wearer = wearer;
  wearer->model.skel = ED_animed.body.iske.get();
  wearer->worn.AddEquipmentList(ED_animed.equipment[0].c_str(), nullptr, false);
  wearer->worn.AddEquipmentList(ED_animed.equipment[1].c_str(), ED_animed.head.name.c_str(), false);
}

void ED_ANIMED_ReleasePreviewCharacter() {
  // Needs the skeleton, so it comes first. The equipment is released next, while the wearer that
  // holds it still exists.
  RemoveWeapon();
  if (ED_animed.wearer) ED_animed.wearer->worn.ReleaseEquipment();
  delete ED_animed.wearer;
  ED_animed.wearer = nullptr;
}

void ED_ANIMED_AttachWeapon(c_ISKE* body) {
  c_tweap* type = ED_animed.weapon_id ? GM_weapons.GetTweap(ED_animed.weapon_id) : nullptr;
  // Runs for each drawn frame, so an unchanged weapon must end here instead of being copied again.
  if (type && type == ED_animed.weapon_type) return;
  RemoveWeapon();
  if (type) type->Preload(false, false);
  if (!type || !type->model_3pv || !type->equipment_3pv) return;
  // Set only when there is a model to attach. A type that lacks one is therefore tried again in
  // the next frame.
  ED_animed.weapon_type = type;
  ED_animed.weapon = BES_NOD_Duplicate(type->model_3pv, nullptr, false, 0);
  HideFlashes(ED_animed.weapon);
  ISKE_AddAttObjExt(body, type->equipment_3pv, ED_animed.weapon);
}

void ED_ANIMED_RenderPreview(bool before_scene) {
  s_ED_AnimEdState& ed = ED_animed;
  if (!ed.body.nod) return;
  if (before_scene) {
    // Compares the weapon with weapon_id here, so the window only has to store a new number.
    ED_ANIMED_AttachWeapon(ed.body.iske.get());
    Pose();
    BES_RenderNOD_iske(ed.body.nod.get(), ed.body.iske.get(), ed.head.nod.get(), ed.head.iske.get(), nullptr);
  } else if (ed.selected) {
    MarkEvents(*ed.selected);
  }
}

void ED_ANIMED_LookAtPreview() {
  c_Vector3 pelvis;
  if (!ED_animed.body.iske || !SKE_GetBoneEndLoc(ED_animed.body.iske->skelet, SKE_PELVIS, &pelvis)) return;
  I3D_CameraProp view;
  I3D_driver->GetCamera(&view);
  // Steps back from the pelvis against the view direction, which itself stays. Looking along (0,
  // 0, 1) at a pelvis at (10, 0, 5), the camera goes to (10, 0, 2).
  GAM_free_camera.position = pelvis - view.dir * VIEW_DISTANCE;
}

void ED_ANIMED_TestLips() {
  // The lip data and the sound below belong to the same recording, so the two names must be
  // changed together.
  ISKE_LoadXTL(ED_animed.body.iske.get(), "snd2\\genspeech\\system\\anmeditor_s.xtl");
  SNDS_PlayGenSpeech(nullptr, "system\\anmeditor_s", nullptr, SND_CTRL_GLOBAL, nullptr, 0, nullptr);
}
