/*
 * Hangs scene nodes on the bones of an instance and writes their world matrices from its pose.
 * Attaching looks up the bone's number once and stores it with the place on it;
 * PLT_SKE_PlaceAttObjs uses both whenever it is called. The list of carriers lets a released node
 * be found on whichever instance has it, so it must agree with their `attached` lists.
 */
#include "engine/skeleton/attachments.h"

#include <algorithm>

#include "base/format.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/skeleton/attached_nodes.h"
#include "engine/skeleton/pose.h"

namespace {

std::vector<c_ISKE*> g_carriers;  // instances with at least one attached node

void Free(s_NOD* nod) {
  if (!nod->pos) return;
  nod->pos->flags = (nod->pos->flags & ~POS_FLAG_FROZEN) | POS_FLAG_DIRTY;
}

bool Forget(c_ISKE* iske, const s_NOD* nod) {
  const size_t removed = std::erase_if(iske->attached, [nod](const s_SKE_Attached& a) { return a.nod == nod; });
  if (iske->attached.empty()) std::erase(g_carriers, iske);
  return removed > 0;
}

void OnNodeReleased(s_NOD* nod) {
  // Backwards, because Forget may take the current carrier out of the list; what moves up then has
  // already been visited.
  for (size_t i = g_carriers.size(); i-- > 0;) Forget(g_carriers[i], nod);
}

bool ReadVector(const c_TextLines& line, c_Vector3* out) {
  return line.Number(1, &out->x) && line.Number(2, &out->y) && line.Number(3, &out->z);
}

bool GetMatrix(const c_ISKE* iske, i32 bone, const c_Matrix& place, c_Matrix* out) {
  if (!iske->IsValid() || bone < 0) return false;
  place.Mul(iske->skelet->world[bone], out);
  return true;
}

}  // namespace

s_EQP_File* EQP_LoadFile(const char* path) {
  std::vector<u8> bytes;
  if (!path || !FS_ReadAll(path, &bytes)) {
    LOG_BadFile(path, "no such attachment");
    return nullptr;
  }
  c_TextLines line(std::move(bytes));
  s_EQP_File file;
  c_Vector3 pos, rot;
  bool good = line.Next() && line.Is(0, "eqp") && line.Is(1, "1");
  while (good && line.Next()) {
    if (line.Is(0, "bone"))
      file.bone = line.Word(1);
    else
      good = (line.Is(0, "pos") && ReadVector(line, &pos)) || (line.Is(0, "rot") && ReadVector(line, &rot));
  }
  if (!good || file.bone.empty()) {
    LOG_BadFile(path, FMT_Text("bad attachment in line %d", line.Line()));
    return nullptr;
  }
  rot *= DEGREE;
  GAM_MAT_FromEulerPos(&file.place, rot.x, rot.y, rot.z, pos.x, pos.y, pos.z);
  return new s_EQP_File(std::move(file));
}

void EQP_Release(s_EQP_File* file) { delete file; }

bool EQP_GetMatrix(c_ISKE* iske, s_EQP_File* file, c_Matrix* out) {
  if (!iske || !file || !out) return false;
  return GetMatrix(iske, PLT_SKE_FindBone(iske->skelet, file->bone.c_str()), file->place, out);
}

bool ISKE_AddAttObjExt(c_ISKE* iske, s_EQP_File* file, s_NOD* nod) {
  if (!iske || !file || !nod || !nod->pos) return false;
  // Initialised once, so the listener is registered with the first attachment and not again.
  static const bool listening = (BES_AddReleaseListener(OnNodeReleased), true);
  (void)listening;
  // Must come before the test for an empty list: if this was the instance's only node, it has just
  // left g_carriers and has to enter again. Attaching a node twice thus replaces its place.
  OnNodeReleased(nod);  // one carrier at a time
  if (iske->attached.empty()) g_carriers.push_back(iske);
  iske->attached.push_back({nod, PLT_SKE_FindBone(iske->skelet, file->bone.c_str()), file->place});
  PLT_SKE_PlaceAttObjs(iske);
  return true;
}

bool ISKE_RemAttObjExt(c_ISKE* iske, s_NOD* nod) {
  if (!iske || !nod || !Forget(iske, nod)) return false;
  Free(nod);
  return true;
}

void ISKE_SetWalkerAttObjs(c_ISKE* iske, c_SPO_Walker* walker) {
  if (!iske) return;
  for (const s_SKE_Attached& a : iske->attached) SPO_UpdateNodSPOWalker(a.nod, walker);
}

void PLT_SKE_PlaceAttObjs(c_ISKE* iske) {
  if (!iske) return;
  for (const s_SKE_Attached& a : iske->attached) {
    // Without a valid skeleton or with bone -1 the node keeps its matrix and flags. Attaching
    // still succeeds then.
    if (!GetMatrix(iske, a.bone, a.place, &a.nod->pos->world_matrix)) continue;
    a.nod->pos->flags = (a.nod->pos->flags & ~POS_FLAG_DIRTY) | POS_FLAG_FROZEN;
    a.nod->pos->InvalidateChildren();
  }
}

void ATT_ReleaseAll(c_ISKE* iske) {
  // Before the list is cleared, as it is the only record here of which nodes to free.
  for (const s_SKE_Attached& a : iske->attached) Free(a.nod);
  iske->attached.clear();
  std::erase(g_carriers, iske);
}
