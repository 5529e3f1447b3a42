/*
 * Gives scripts their hold on scene nodes: they find a node by name or handle, then pass it back
 * to read, move, hide or break it. Many calls simply do nothing for a null node or one without a
 * place, so the result of a failed search can be passed on to them. What moves a node here sets
 * its place first, then marks the places of its children as outdated, then takes its bodies along.
 * Breaking and mending switch the stage a node shows, and the table at the end ties script names
 * to the functions.
 */
#include "game/script/functions/nodes.h"

#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "game/core/script/failures.h"
#include "game/level/level.h"
#include "game/level/physics/destruction.h"
#include "game/level/physics/physics_objects.h"
#include "game/scene/camera_paths/camera_paths.h"
#include "game/scene/entity_list.h"
#include "game/script/functions/path.h"
#include "game/script/functions/physics.h"
#include "game/script/functions/rows.h"

// ---- finding ----

const char* SC_NOD_GetName(s_NOD* nod) { return nod ? nod->dev_name : nullptr; }

// The two cases search differently: below a given node BES_GetNodNoEntity is used, while a null
// `below` means a BES_GetNod from the root of the scene. A null name is not logged.
s_NOD* SC_NOD_Get(s_NOD* below, const char* name) {
  s_NOD* const found = below ? BES_GetNodNoEntity(below, name) : BES_GetNod(ED_ent_list.root_nod, name);
  if (!found && name) GAM_SCR_TellLost("node", name);
  return found;
}
// Uses BES_GetNod in both cases, so below the same node it need not find what SC_NOD_Get finds.
s_NOD* SC_NOD_GetNoMessage(s_NOD* below, const char* name) {
  return BES_GetNod(below ? below : ED_ent_list.root_nod, name);
}
s_NOD* SC_NOD_GetNoMessage_Entity(const char* name) { return BES_GetNodEntity(ED_ent_list.root_nod, name); }

// The handle is the number of the entity that holds the node, plus the node's 64-bit id in two
// halves, the low one first. An id of 0x0000000500000007 becomes 7 and 5. Without such an entity
// `out` stays as it was.
void SC_Get_NodHandle(s_NOD* nod, s_SC_NodHandle* out) {
  const s_NOD* const entity = BES_GetParentEntity(nod);
  if (!entity || !out) return;
  *out = {entity->entity, static_cast<u32>(nod->id), static_cast<u32>(nod->id >> 32)};
}
s_NOD* SC_Get_NodByHandle(const s_SC_NodHandle* handle) {
  // The high half is widened to 64 bits before the shift, since shifting a 32-bit value by 32 is
  // undefined. 5 and 7 give 0x0000000500000007 again.
  return handle ? ED_ent_list.GetSubEntity(handle->entity, u64{handle->id_high} << 32 | handle->id_low) : nullptr;
}

// ---- stages of destruction ----

static void TellLost(const s_NOD* below, const char* name) {
  // Silent when the script gave no node or no name, since then no name was really looked for.
  if (below && name) GAM_SCR_TellLost("node", name);
}

// A null stage name leaves `stage` null, which hides the object. The object's own name means the
// object itself, that is, its whole state, and another name is looked for among its children.
void SC_NOD_SetDSTR2(s_NOD* nod, const char* name, const char* stage_name, u32 a, u32 b) {
  s_NOD* const found = BES_GetNod(nod, name);
  if (!found) return TellLost(nod, name);
  s_NOD* stage = nullptr;
  if (stage_name) {
    stage = COM_TXT_strings_same(name, stage_name) ? found : BES_GetChild(found, stage_name);
    // Leaves before anything is changed, so a misspelt stage keeps the object as it is.
    if (!stage) return TellLost(found, stage_name);
  }
  ED_BES_NOD_ChangeDSTR(found, stage, nullptr, a, b);
}
void SC_NOD_SetDSTR(s_NOD* nod, const char* name, const char* stage) { SC_NOD_SetDSTR2(nod, name, stage, 0, 0); }

s_NOD* SC_NOD_GetDSTR(s_NOD* nod) {
  if (!nod) return nullptr;
  // A stage doesn't know what is shown in its place; its owner does. So a script may ask with the
  // object or with one of its stages and gets the same answer.
  return nod->flags & NF_STAGE && nod->dstr_owner ? nod->dstr_owner->dstr : nod->dstr;
}

// Works from the top down: first the node's own stage, then the children by recursion, then its
// physics objects, and last SC_TellPlace for the node.
void SC_NOD_Restore(s_NOD* nod) {
  if (!nod) return;
  // A node whose `dstr` is itself is whole already, so no change of stage is made for it.
  if (nod->dstr != nod) ED_BES_NOD_ChangeDSTR(nod, nod, nullptr, 0, 0);
  for (size_t i = 0; i < nod->children.size(); i++) {
    // Entities below the node are left out, with all that hangs below them: they are objects in
    // their own right and must be restored by a call of their own.
    if (!(nod->children[i]->flags & NF_ENTITY)) SC_NOD_Restore(nod->children[i]);
  }
  GAM_phs_objects.RestoreNod(nod);
  SC_TellPlace(nod);
}

// ---- places ----

void SC_NOD_GetWorldPos(s_NOD* nod, c_Vector3* out) {
  if (nod && nod->pos && out) nod->pos->GetWorldPos(out);
}
void SC_NOD_TransformToWorldSpace(s_NOD* nod, const c_Vector3* point, c_Vector3* out) {
  if (nod && nod->pos && point && out) nod->pos->LocalToWorld(out, *point);
}
void SC_NOD_TransformToObjectSpace(s_NOD* nod, const c_Vector3* point, c_Vector3* out) {
  if (!nod || !nod->pos || !point || !out) return;
  c_Matrix inverse;
  // The world matrix takes points from the object to the world, so its inverse takes them back.
  GAM_MAT_Inverse(*nod->pos->GetWorldMatrixPtr(), &inverse);
  GAM_MAT_TransformPointSafe(out, *point, &inverse);
}
// Goes by way of the world: the node's world position is then seen through the inverse of the
// matrix of `space`. The two need not be related in the scene.
void SC_NOD_GetPosInOtherSpace(s_NOD* space, s_NOD* nod, c_Vector3* out) {
  c_Vector3 pos;
  SC_NOD_GetWorldPos(nod, &pos);
  SC_NOD_TransformToObjectSpace(space, &pos, out);
}

// The sphere is cleared first, so after a failure the script reads a radius of 0 and not old
// values. Only the x scale counts for the radius: a dummy of radius 2 at scale 1.5 gives 3.
void SC_NOD_GetDummySph(s_NOD* nod, const char* name, s_sphere* out) {
  if (!out) return;
  *out = {};
  const s_NOD* const dummy = BES_GetNod(nod, name);
  if (!dummy || !dummy->pos) return COM_message("SC_NOD_GetDummySph() failed: %s", name);
  c_Vector3 scale;
  dummy->pos->GetWorldPos(&out->center);
  dummy->pos->GetWorldScale(&scale);
  out->radius = scale.x * dummy->radius;
}

// 0 when the node looks to world +y, a quarter turn when it looks to +x.
float SC_NOD_GetWorldRotZ(s_NOD* nod) {
  if (!nod || !nod->pos) return 0;
  c_Vector3 ahead, origin;
  // The difference of two transformed points is a direction, free of the node's position. Passing
  // x before y to atan2 measures the angle from +y: a look to -x gives atan2(-1, 0), about -1.57.
  // Answers lie between -pi and pi.
  nod->pos->LocalToWorld(&ahead, {0, 1, 0});
  nod->pos->LocalToWorld(&origin, {});
  return std::atan2(ahead.x - origin.x, ahead.y - origin.y);
}

void SC_NOD_GetTransform(s_NOD* nod, s_SC_NOD_transform* out) {
  if (!nod || !nod->pos || !nod->pos->transform || !out) return;
  const s_POS_Transform& t = *nod->pos->transform;
  *out = {t.position, t.rotation, t.scale};
}
void SC_NOD_SetTransform(s_NOD* nod, const s_SC_NOD_transform* t) {
  if (!nod || !nod->pos || !nod->pos->transform || !t) return;
  // All three parts are checked before the first is set, so a bad number can't leave the node half
  // changed or spread to its children.
  if (!IsFinite(t->pos) || !IsFinite(t->rot) || !IsFinite(t->scale)) return;
  nod->pos->SetPos(t->pos);
  nod->pos->SetRot(t->rot);
  nod->pos->SetScale(t->scale.x, t->scale.y, t->scale.z);
  nod->pos->InvalidateChildren();
  GAM_NOD_MoveBodies(nod);
}

// One of several places below the node is drawn by lot.
void SC_NOD_FillRespawnPos(s_NOD* nod, s_SC_P_RespawnPos* out) {
  if (!nod || !out) return;
  // Only direct children take part. With 3 children a random 7 picks index 7 % 3 = 1, the second
  // one. A node without children serves as the place itself, which also keeps the remainder from
  // dividing by 0.
  if (!nod->children.empty()) nod = nod->children[static_cast<size_t>(crt_rand()) % nod->children.size()];
  SC_NOD_GetWorldPos(nod, &out->pos);
  out->heading = SC_NOD_GetWorldRotZ(nod);
}

// ---- hiding ----

void SC_NOD_Hide(s_NOD* nod, int hide) {
  // Sets or clears this one bit and keeps the other flags. Children are not touched, unlike with
  // NF_HIERARCHY_OFF below.
  if (nod) nod->flags = hide ? nod->flags | NF_NOT_RENDERED : nod->flags & ~u32{NF_NOT_RENDERED};
}
void SC_DUMMY_Set_DoNotRenHier2(s_NOD* nod, int hide) {
  if (nod) nod->flags = hide ? nod->flags | NF_HIERARCHY_OFF : nod->flags & ~u32{NF_HIERARCHY_OFF};
}
void SC_DUMMY_Set_DoNotRenHier(const char* name, int hide) {
  s_NOD* const nod = BES_GetNod(ED_ent_list.root_nod, name);
  if (!nod) return COM_message("SC_DUMMY_Set_DoNotRenHier: entity '%s' not found", name);
  SC_DUMMY_Set_DoNotRenHier2(nod, hide);
}

// ---- along a recorded camera path ----

static c_CAM_Anim* FindPath(const char* file) {
  const s_GM_AnmEntry* const entry = GM_level.GetAnm(SC_Path(file).c_str());
  return entry ? entry->anim : nullptr;
}

// The null check must come first, as the length is read from the path. A time past the end goes
// round to the start instead of failing.
static bool Sample(c_CAM_Anim* anim, float time, s_CAM_AnmSample* out) {
  return anim && CAM_ANM_Eval(anim, Wrap(time, anim->GetLength()), out, nullptr);
}

// Builds the node's place in the world from the sampled view and up directions, with the position
// in the fourth row, and then stores it as seen from the parent.
void SC_NOD_SetFromANM(const char* file, float time, s_NOD* nod) {
  c_CAM_Anim* const anim = FindPath(file);
  if (!anim) return COM_message("SC_NOD_SetFromANM(%s,%.2f) failed", file, time);
  s_CAM_AnmSample sample;
  if (!nod || !nod->pos || !Sample(anim, time, &sample)) return;
  c_Matrix place, to_parent;
  GAM_MAT_FromTwoAxes(sample.dir, sample.up, &place);
  place.SetRow(3, sample.pos);
  // The node keeps its place relative to its parent, so the world matrix is multiplied by the
  // parent's inverse. Without this a node below a moved parent would get the parent's shift twice.
  if (nod->pos->parent) place.MulAssign(*GAM_MAT_Inverse(*nod->pos->parent->GetWorldMatrixPtr(), &to_parent));
  BES_POS_FillMoveFromMatrix(nod->pos, &place);
  nod->pos->InvalidateChildren();
  GAM_NOD_MoveBodies(nod);
}

float SC_ANM_GetFrameTime(const char* file, int frame) {
  const c_CAM_Anim* const anim = FindPath(file);
  // Counted from the path's first frame: with start 100 and 25 frames a second, frame 150 comes at
  // (150 - 100) / 25 = 2 seconds. An unknown path also answers 0, just as the first frame does.
  return anim ? Ratio(static_cast<float>(frame) - static_cast<float>(anim->start_frame), anim->fps, 0) : 0;
}

// `out` is written only when 1 is answered.
int SC_NOD_GetPosFromANM(const char* file, float time, c_Vector3* out) {
  s_CAM_AnmSample sample;
  if (!out || !Sample(FindPath(file), time, &sample)) return 0;
  *out = sample.pos;
  return 1;
}

// Each text holds the name and parameter types under which scripts know a function; nodes travel
// as plain numbers. Two functions have two names each: SC_NOD_GetWorldPos also serves
// SC_NOD_GetPivotWorld, and SC_NOD_Hide also serves SC_NOD_Set_DoNotRender.
t_SC_Rows SC_NodeRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_NOD_GetName(unsignedlong)*char", SC_NOD_GetName),
      SCR_ROW("SC_NOD_SetDSTR(unsignedlong,*char,*char)void", SC_NOD_SetDSTR),
      SCR_ROW("SC_NOD_SetDSTR2(unsignedlong,*char,*char,unsignedlong,unsignedlong)void", SC_NOD_SetDSTR2),
      SCR_ROW("SC_NOD_Restore(unsignedlong)void", SC_NOD_Restore),
      SCR_ROW("SC_NOD_GetDSTR(unsignedlong)unsignedlong", SC_NOD_GetDSTR),
      SCR_ROW("SC_NOD_GetPivotWorld(unsignedlong,*c_Vector3)void", SC_NOD_GetWorldPos),
      SCR_ROW("SC_NOD_GetWorldPos(unsignedlong,*c_Vector3)void", SC_NOD_GetWorldPos),
      SCR_ROW("SC_NOD_TransformToWorldSpace(unsignedlong,*c_Vector3,*c_Vector3)void", SC_NOD_TransformToWorldSpace),
      SCR_ROW("SC_NOD_TransformToObjectSpace(unsignedlong,*c_Vector3,*c_Vector3)void", SC_NOD_TransformToObjectSpace),
      SCR_ROW("SC_NOD_GetDummySph(unsignedlong,*char,*s_sphere)void", SC_NOD_GetDummySph),
      SCR_ROW("SC_NOD_Get(unsignedlong,*char)unsignedlong", SC_NOD_Get),
      SCR_ROW("SC_NOD_GetNoMessage(unsignedlong,*char)unsignedlong", SC_NOD_GetNoMessage),
      SCR_ROW("SC_NOD_GetNoMessage_Entity(*char)unsignedlong", SC_NOD_GetNoMessage_Entity),
      SCR_ROW("SC_NOD_GetTransform(unsignedlong,*s_SC_NOD_transform)void", SC_NOD_GetTransform),
      SCR_ROW("SC_NOD_SetTransform(unsignedlong,*s_SC_NOD_transform)void", SC_NOD_SetTransform),
      SCR_ROW("SC_NOD_Hide(unsignedlong,int)void", SC_NOD_Hide),
      SCR_ROW("SC_NOD_GetPosInOtherSpace(unsignedlong,unsignedlong,*c_Vector3)void", SC_NOD_GetPosInOtherSpace),
      SCR_ROW("SC_NOD_Set_DoNotRender(unsignedlong,int)void", SC_NOD_Hide),
      SCR_ROW("SC_DUMMY_Set_DoNotRenHier(*char,int)void", SC_DUMMY_Set_DoNotRenHier),
      SCR_ROW("SC_DUMMY_Set_DoNotRenHier2(unsignedlong,int)void", SC_DUMMY_Set_DoNotRenHier2),
      SCR_ROW("SC_NOD_GetWorldRotZ(unsignedlong)float", SC_NOD_GetWorldRotZ),
      SCR_ROW("SC_NOD_SetFromANM(*char,float,unsignedlong)void", SC_NOD_SetFromANM),
      SCR_ROW("SC_ANM_GetFrameTime(*char,int)float", SC_ANM_GetFrameTime),
      SCR_ROW("SC_NOD_GetPosFromANM(*char,float,*c_Vector3)int", SC_NOD_GetPosFromANM),
      SCR_ROW("SC_Get_NodHandle(unsignedlong,*s_SC_NodHandle)void", SC_Get_NodHandle),
      SCR_ROW("SC_Get_NodByHandle(*s_SC_NodHandle)unsignedlong", SC_Get_NodByHandle),
      SCR_ROW("SC_NOD_FillRespawnPos(unsignedlong,*s_SC_P_RespawnPos)void", SC_NOD_FillRespawnPos),
  };
  return rows;
}
