/*
 * Reads character model files once and hands out copies of them, so that many characters can share
 * one load. LoadBES looks for a stored model, loads it if need be, then duplicates its nodes and,
 * if asked, its skeleton. Other functions read detail distances and model names from ini files and
 * find a named item in a node tree. The rest builds and frees the collision shapes kept for
 * characters.
 */
#include "game/characters/models.h"

#include <cstring>

#include "base/codepage.h"
#include "engine/core/log.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/ini.h"
#include "engine/physics/bodies.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/skeleton/faces.h"
#include "engine/skeleton/hit_volumes.h"
#include "engine/skeleton/pose.h"
#include "game/characters/record/move_properties.h"

c_GAM_PL_Common GAM_PL_common;

namespace {
// Duplicates both the bones and the collision data, so a character's skeleton is separate from the
// stored one. Both are in place before ISKE_Init runs; lods may be null.
c_ISKE* MakeSkeleton(const c_ISKE* source, const s_GM_pl_lods* lods, const char* name) {
  c_ISKE* skeleton = ISKE_Create();
  skeleton->skelet = SKE_DuplicateSkeleton(source->skelet);
  skeleton->col = ISKE_COL_Duplicate(source->col);
  ISKE_Init(skeleton, name);
  if (lods) ISKE_InitLod(skeleton, lods->count, lods->distance);
  return skeleton;
}

std::shared_ptr<s_MSHDEF_XData> LoadExtraData(std::string path) {
  COM_TXT_CutFilenameExtension(path.data());
  // The extension is cut inside the buffer, which does not change the string's own length. Going
  // through c_str() picks up the shorter text, so "a.bes" becomes "a.xdt".
  path = std::string(path.c_str()) + ".xdt";
  if (!BF_FileExist(path.c_str())) return nullptr;
  s_MSHDEF_XData* data = COM_MSHDEF_XLoadData(path.c_str());
  // The release function travels with the pointer, so the data goes when its last holder lets go.
  return data ? std::shared_ptr<s_MSHDEF_XData>(data, COM_MSHDEF_XDataRelease) : nullptr;
}
}  // namespace

const c_GAM_PL_LoadedBES_list::s_Model* c_GAM_PL_LoadedBES_list::Find(const std::string& path, bool skeleton) const {
  for (size_t i = 0; i < models.size(); i++) {
    // A model stored without a skeleton cannot serve a request for one, so its file is loaded a
    // second time. One stored with a skeleton serves both kinds of request.
    if (models[i]->path != path || (skeleton && !models[i]->skeleton)) continue;
    LG(LOG_INFO, "c_GAM_PL_LoadedBES_list::LoadBES : found, using #%d", static_cast<i32>(i));
    return models[i].get();
  }
  return nullptr;
}

// Adds a model to the list only when everything it needs was loaded; a failure leaves the list as
// it was.
const c_GAM_PL_LoadedBES_list::s_Model* c_GAM_PL_LoadedBES_list::Load(const std::string& path, bool skeleton) {
  if (models.size() >= CAPACITY) {
    LG(LOG_ERROR, "c_GAM_PL_LoadedBES_list::LoadBES : no room for %s", path);
    return nullptr;
  }
  LG(LOG_INFO, "c_GAM_PL_LoadedBES_list::LoadBES : not found, loading BES");
  auto model = std::make_unique<s_Model>();
  model->nod = BES_Load(path.c_str(), skeleton ? u32{BES_LOAD_SKELETON} : 0);
  if (!model->nod) return nullptr;
  if (skeleton) {
    model->skeleton = BES_GetFirst_ISKE(model->nod);
    if (!model->skeleton || !model->skeleton->skelet) {
      LG(LOG_ERROR, "%s has no skeleton", path);
      // The model is not in the list yet, so ReleaseAll would not reach these nodes.
      BES_ReleaseNOD(model->nod);
      return nullptr;
    }
    // The default spheres are for skeletons that bring no collision data of their own.
    if (!model->skeleton->col) COM_MSHDEF_LoadHitSpheres(model->skeleton, "g\\Characters\\default.hsp");
    // Skipped where there is no window to draw in.
    if (I3D_driver && I3D_driver->MainWindow()) model->extra = LoadExtraData(path);
  }
  model->path = path;
  models.push_back(std::move(model));
  return models.back().get();
}

s_NOD* c_GAM_PL_LoadedBES_list::LoadBES(const char* path, c_ISKE** skeleton, const s_GM_pl_lods* lods,
                                        std::shared_ptr<s_MSHDEF_XData>* extra, const char* skeleton_name) {
  // Cleared first, so the caller finds null and not an old value after a failure.
  if (skeleton) *skeleton = nullptr;
  if (extra) extra->reset();
  // Lower case makes paths that differ only in case share one stored model.
  const std::string name = TXT_Lower(path);
  LG(LOG_INFO, "c_GAM_PL_LoadedBES_list::LoadBES : %s", name);
  const s_Model* model = Find(name, skeleton != nullptr);
  if (!model) model = Load(name, skeleton != nullptr);
  if (!model) return nullptr;

  // The stored nodes stay behind as the source of later copies. The extra data, in contrast, is
  // shared and not copied.
  s_NOD* copy = BES_NOD_Duplicate(model->nod, nullptr, false, 0);
  BES_NOD_SetI3DobjFlags(copy, skeleton ? 3072 : 1024);
  if (skeleton) *skeleton = MakeSkeleton(model->skeleton, lods, skeleton_name);
  if (extra) *extra = model->extra;
  return copy;
}

void c_GAM_PL_LoadedBES_list::ReleaseAll() {
  for (const auto& model : models) {
    BES_ReleaseNOD(model->nod);
  }
  models.clear();
}

// Reads LOD0, LOD1 and so on up to the first missing key: with LOD0 and LOD2 alone the count is 1.
// False means that no distance was read.
bool GAM_PL_LoadLods(const char* path, s_GM_pl_lods* out) {
  out->count = 0;
  if (!BF_FileExist(path)) return false;
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path)) {
    COM_IFB_ShowError(&ini, path);
    return false;
  }
  char key[16];
  for (; out->count < PL_LODS; out->count++) {
    FMT_8(key, sizeof(key), "LOD%d", out->count);
    if (!COM_IFB_GetGroupKeyNumParams(&ini, "Lods", key)) break;
    COM_IFB_GetNumber(&ini, "Lods", key, 0, &out->distance[out->count]);
  }
  COM_IFB_Release(&ini);
  return out->count > 0;
}

// The folder is required and the voice optional: without a voice the answer is still true and the
// string is empty. The folder string is left alone on failure.
bool GAM_PL_ReadModelGroup(const s_COM_IFB* ini, std::string* folder, std::string* voice) {
  if (voice) voice->clear();
  char text[65];
  if (!COM_IFB_GetGroupKeyNthParam(ini, "Model", "Folder", 0, text, sizeof(text))) return false;
  *folder = text;
  COM_IFB_WantFile(ini, "Model", "Folder", FMT_Text("g\\characters\\%s\\%s.bes", *folder, *folder));
  if (!voice || !COM_IFB_GetGroupKeyNthParam(ini, "Model", "GenSpeech", 0, text, sizeof(text)) || !*text) return true;
  *voice = text;
  COM_IFB_WantFile(ini, "Model", "GenSpeech", FMT_Text("snd2\\genspeech\\%s\\speech.ini", *voice));
  return true;
}

// Searches a node's own items before its children, depth first, and answers the first exact match.
// The result points into the object's items, so it must not be used after the object is gone.
s_I3D_Item* GAM_PL_FindModelItem(s_NOD* nod, const char* name) {
  if (nod->kind == NK_OBJECT && nod->obj) {
    s_I3D_Item* items = nullptr;
    const u32 count = nod->obj->Items(&items);
    for (u32 i = 0; i < count; i++)
      if (!strcmp(items[i].name, name)) return &items[i];
  }
  for (s_NOD* child : nod->children)
    if (s_I3D_Item* item = GAM_PL_FindModelItem(child, name)) return item;
  return nullptr;
}

void c_GAM_PL_Common::CreateColDesigns() {
  // Frees the earlier shapes, so calling this again does not leak them.
  ReleaseColDesigns();
  s_sphere spheres[3];
  // The same number names the stance for GetColSphs and the place in designs, so the two must
  // agree.
  for (const u32 stance : {DESIGN_STAND, DESIGN_CROUCH}) {
    c_GM_pl_moveprops::GetColSphs(stance, spheres);
    designs[stance] = COM_Tesmor_CreatePlayerColDesign(spheres, 3, COLMAT_FLESH);
  }
  const s_sphere single{{0, 0, 0}, 0.5f};
  designs[DESIGN_SPHERE] = COM_Tesmor_CreatePlayerColDesign(&single, 1, COLMAT_FLESH);
}

void c_GAM_PL_Common::ReleaseColDesigns() {
  // Taken by reference, so the entry itself becomes null and a second release finds nothing to
  // delete.
  for (s_collision_design*& design : designs) {
    if (design) COM_Tesmor_DeleteColDesign(design);
    design = nullptr;
  }
}
