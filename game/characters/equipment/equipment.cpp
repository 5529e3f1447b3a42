/*
 * Attaches models to a character's skeleton and takes them off again. Scripts fill numbered slots
 * from models that they had loaded, while the equipment lists of the network player are split into
 * entries, checked, and turned into items in on_head. Both ways end in s_GM_pl_eqp::Init, which
 * hangs a copy of the model on the bones; list items draw on a cache that all characters share. An
 * item has no destructor, so Release has to run while the character still has its skeleton if the
 * model is to be detached. UpdateBeltModels then shows as many ammunition models as the reserve
 * covers.
 */
#include "game/characters/equipment/equipment.h"

#include <string_view>

#include "base/format.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/ini.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "engine/render/sectors.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/skeleton/attachments.h"
#include "game/characters/models.h"
#include "game/characters/player.h"
#include "game/level/preloaded_models.h"
#include "game/players/player.h"

// --- caches ---

template <class T, class F>
static T* GetCached(std::vector<s_GM_pl_modelcache::s_Entry<T>>* entries, const char* path, F load, void (*free)(T*)) {
  // The pointers handed out stay valid when the vector grows, since only the unique_ptr moves and
  // not its object. A unique_ptr that holds null never calls free.
  for (const auto& entry : *entries)
    if (entry.path == path) return entry.object.get();
  return entries->emplace_back(path, std::unique_ptr<T, void (*)(T*)>(load(path), free)).object.get();
}

s_NOD* s_GM_pl_modelcache::GetModel(const char* path) {
  return GetCached(
      &models, path, [](const char* p) { return BES_Load(p, 0); }, BES_ReleaseNOD);
}
s_EQP_File* s_GM_pl_modelcache::GetEqp(const char* path) { return GetCached(&files, path, EQP_LoadFile, EQP_Release); }

void s_GM_eqp_ammo::Load() {
  constexpr const char* PATH = "ini\\eqp_ammo.ini";
  // Cleared first, so a file that can't be opened leaves an empty table and Find answers 0 for
  // each model.
  Clear();
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, PATH)) return COM_IFB_ShowError(&ini, PATH);
  for (const s_COM_IFB_Group& group : ini.groups) {
    char model[256];
    u32 type = 0;
    // A group needs both keys; one that lacks either is passed over.
    if (COM_IFB_GetGroupKeyNthParam(&ini, group.name.c_str(), "bes", 0, model, sizeof model) &&
        COM_IFB_GetNumber(&ini, group.name.c_str(), "ammo", 0, &type)) {
      COM_IFB_WantFile(&ini, group.name.c_str(), "bes", model);
      entries.push_back({model, type});
    }
  }
  COM_IFB_Release(&ini);
}

u32 s_GM_eqp_ammo::Find(const char* model) const {
  for (const s_Entry& entry : entries)
    if (COM_TXT_strings_same(entry.model.c_str(), model)) return entry.ammo;
  return 0;
}

// --- one item ---

bool s_GM_pl_eqp::Init(c_GM_player* player, u32 number, const char* eqp_path, const char* model_path) {
  // What the item held goes first, so a failure further down leaves it empty and not with its old
  // model.
  Release(player);
  // With a model path both parts come from the shared cache. Without one the model is looked up by
  // number and the attachment file is loaded for this item alone.
  s_NOD* const source = model_path ? GAM_PL_common.equipment.GetModel(model_path) : GAM_plb_db.GetNod(number);
  if (!source || !player->model.skel) return false;
  s_EQP_File* const place = model_path ? GAM_PL_common.equipment.GetEqp(eqp_path) : EQP_LoadFile(eqp_path);
  if (!place) return false;
  model = number;
  eqp = place;
  // Must stay empty for an attachment from the cache, or Release would free what other characters
  // still use.
  if (!model_path) file = eqp_path;
  // A copy is attached and later freed, so the source can serve any number of characters.
  nod = BES_NOD_Duplicate(source, nullptr, false, 0);
  ISKE_AddAttObjExt(player->model.skel, eqp, nod);
  SPO_UpdateNodSPOWalker(nod, player->walkers.seen);
  return true;
}

// Only fills the cache, so that a later Init with the same paths finds both loaded. No character
// is changed.
void s_GM_pl_eqp::Preload(const char* eqp_path, const char* model_path) {
  GAM_PL_common.equipment.GetModel(model_path);
  GAM_PL_common.equipment.GetEqp(eqp_path);
}

// --- what a character wears ---

bool s_GM_pl_worn::SetEquipment(u32 slot, u32 model, const char* eqp_path) {
  return slot < PL_EQUIPMENT_SLOTS && items[slot].Init(owner, model, eqp_path, nullptr);
}

void s_GM_pl_worn::WearEquipment(bool preload_only) {
  const s_GNT_PlayerInfo& info = owner->gnt_player->info;
  AddEquipmentList(info.equipment.c_str(), nullptr, preload_only);
  // The name of the head becomes part of file paths, so it has to pass the check before its list
  // is used.
  if (!info.head.empty() && FS_IsSafeName(info.head.c_str()))
    AddEquipmentList(info.head_equipment.c_str(), info.head.c_str(), preload_only);
}

void s_GM_pl_worn::AddEquipmentList(const char* list, const char* head, bool preload_only) {
  std::string_view rest = list;
  while (!rest.empty()) {
    const size_t end = rest.find(';');
    AddEquipmentFile(std::string(rest.substr(0, end)), head, preload_only);
    // The last entry has no semicolon and must end the loop here: npos + 1 wraps to 0, and
    // substr(0) would give the same rest forever. An empty entry, as in "a;;b", is dropped by
    // AddEquipmentFile.
    rest = end == rest.npos ? std::string_view() : rest.substr(end + 1);
  }
}

void s_GM_pl_worn::AddEquipmentFile(const std::string& entry, const char* head, bool preload_only) {
  // The test of the ending below reads the last three characters, so shorter entries have to go
  // first.
  if (entry.size() <= 2) return;
  if (!COM_TXT_strings_same(entry.c_str() + entry.size() - 3, "bes")) return AddEquipmentIni(entry, head, preload_only);
  // A bare model finds its place on the body through the head, so without one it is ignored; any
  // other ending is read as an ini file.
  if (head) AddHeadGear("G\\Equipments\\head gear\\" + entry, head, preload_only);
}

static std::string GetHeadPlace(const std::string& model, const char* head) {
  std::string name = model;
  // These helpers shorten the text in place and can't change the string's size, so c_str() is
  // needed below to stop at the new end.
  COM_TXT_leave_filename(name.data());
  COM_TXT_CutFilenameExtension(name.data());
  return FMT_Text("g\\characters\\_heads\\%s\\%s.eqp", head, name.c_str());
}

// Names may come from a server. Items without their two files are left out.
static void Wear(c_GM_player* player, const std::string& named_in, const std::string& model, const std::string& place,
                 bool preload_only) {
  // Both files are checked before either is loaded, for preloading as well, so a refused name
  // never gets an entry in the cache from here.
  for (const std::string& file : {model, place})
    if (!FS_CheckForeign(file.c_str(), "g") || !BF_FileExist(file.c_str()))
      return LOG_BadFile(named_in.c_str(), FMT_Text("wants %s, which is missing", file));
  if (preload_only) return s_GM_pl_eqp::Preload(place.c_str(), model.c_str());
  s_GM_pl_eqp item;
  if (!item.Init(player, 0, place.c_str(), model.c_str())) return;
  // Has to follow Init, which resets the whole item through Release.
  item.ammo = GAM_PL_common.equipment_ammo.Find(model.c_str());
  player->worn.on_head.push_back(std::move(item));
}

void s_GM_pl_worn::AddHeadGear(const std::string& model, const char* head, bool preload_only) {
  Wear(owner, head, model, GetHeadPlace(model, head), preload_only);
}

void s_GM_pl_worn::AddEquipmentIni(const std::string& path, const char* head, bool preload_only) {
  s_COM_IFB ini;
  if (!FS_CheckForeign(path.c_str(), "") || !COM_IFB_Init(&ini, path.c_str()))
    return COM_IFB_ShowError(&ini, path.c_str());
  for (const s_COM_IFB_Group& group : ini.groups) {
    char model[256], place[256];
    if (!COM_IFB_GetGroupKeyNthParam(&ini, group.name.c_str(), "besFile", 0, model, sizeof model)) continue;
    const std::string line = FMT_Text("%s, line %d", path, group.line);
    // With a head the place follows from the head and the model's name, and eqpFile isn't read.
    if (head)
      Wear(owner, line, model, GetHeadPlace(model, head), preload_only);
    else if (COM_IFB_GetGroupKeyNthParam(&ini, group.name.c_str(), "eqpFile", 0, place, sizeof place))
      Wear(owner, line, model, place, preload_only);
  }
  COM_IFB_Release(&ini);
}

void s_GM_pl_eqp::Release(c_GM_player* player) {
  // The model leaves the skeleton before it is freed, so the skeleton isn't left with a pointer to
  // it.
  if (nod && player->model.skel) ISKE_RemAttObjExt(player->model.skel, nod);
  BES_ReleaseNOD(nod);
  if (!file.empty()) EQP_Release(eqp);
  *this = {};
}

void s_GM_pl_worn::RemoveEquipment(u32 slot) {
  if (slot < PL_EQUIPMENT_SLOTS) items[slot].Release(owner);
}

void s_GM_pl_worn::ReleaseEquipment() {
  for (s_GM_pl_eqp& item : on_head) item.Release(owner);
  on_head.clear();
}

bool s_GM_pl_worn::GetEquipmentWorldPos(u32 slot, c_Vector3* out, c_Vector3* angles) const {
  if (slot >= PL_EQUIPMENT_SLOTS || !items[slot].nod) return false;
  const c_Matrix& place = *items[slot].nod->pos->GetWorldMatrixPtr();
  *out = place.Row(3);
  GAM_MAT_ToEulerAngles(place, &angles->x, &angles->y, &angles->z);
  return true;
}

void s_GM_pl_worn::UpdateBeltModels() {
  // Counts the models of each type over both lists together, scripts' items first. With 2 rounds
  // in reserve and three models of that type, 0 < 2 and 1 < 2 show the first two, and 2 < 2 hides
  // the third.
  u32 shown[PL_AMMO_TYPES] = {};
  const auto update = [&](const s_GM_pl_eqp& item) {
    if (!item.ammo || item.ammo >= PL_AMMO_TYPES || !item.nod) return;
    const bool visible = shown[item.ammo]++ < owner->inventory.GetAmmo(item.ammo);
    item.nod->flags = visible ? item.nod->flags & ~NF_HIERARCHY_OFF : item.nod->flags | NF_HIERARCHY_OFF;
  };
  for (const s_GM_pl_eqp& item : items) update(item);
  for (const s_GM_pl_eqp& item : on_head) update(item);
}
