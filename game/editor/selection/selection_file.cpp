/*
 * Writes the selected entities to a selection file and adds the entities of such a file to the
 * scene. Export widens the selection to what belongs together, puts parents before children and
 * builds all bytes in memory before any reach the disk. Import creates one entity after the other,
 * hanging each on a parent that was read before it. Links between waypoints and the corners of
 * polygons may point forward in the file, so they are collected in s_ED_SCE_Import and resolved
 * after the last entity. The records of the single nodes come from ED_SCE_WriteNode and
 * ED_SCE_ReadNode.
 */
#include "game/editor/selection/selection_file.h"

#include <algorithm>
#include <utility>

#include "engine/core/messages.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/scene/search.h"
#include "engine/scene/waypoints.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/scene/selection_groups.h"

namespace {

// Of the file as a whole, and import accepts no other. The records of the nodes carry versions of
// their own.
constexpr u32 VERSION = 1;
constexpr s_OPENFILE CHOOSER{.filter = "Kestr-Engine-II SCE (*.sce)\0*.sce\0", .dir = "Levels", .def_ext = "sce"};

// The value is what the file stores and what ReadEntity hands to ED_OBJ_InsertOfKind. A root whose
// kind is not listed here makes the whole export fail.
const std::map<u32, u32> ENTITY_KINDS = {  // by the kind of the root
    {NK_MODEL, ENT_BES},
    {NK_DUMMY, ENT_DUMMY},
    {NK_LIGHT, ENT_LIGHT},
    {NK_EVENT, ENT_EVENT},
    {NK_WAYPOINT, ENT_WAYPOINT},
    {NK_SCRIPT_HELPER, ENT_SCRIPT_HELPER},
    {NK_ITEM, ENT_VARIANT},
    {UDK_PLAYER, ENT_PLAYER},
    {UDK_FAUNA, ENT_FAUNA},
    {UDK_MP_HELPER, ENT_MP_HELPER},
    {UDK_RESPAWN_POINT, ENT_RESPAWN_POINT},
    {UDK_SPECTATOR_CAMERA, ENT_SPECTATOR_CAMERA},
    {UDK_NORTHSTAR, ENT_NORTHSTAR},
    {UDK_AIA_VERTEX, ENT_AIA_VERTEX},
    {UDK_AIA_POLY, ENT_AIA_POLY}};

// Swaps the ending after the last dot: "town.old.abc" becomes "town.old.sce". A name without a dot
// is suggested as it is.
std::string SuggestedName() {
  const size_t dot = GAM_loaded_file.rfind('.');
  return dot == std::string::npos ? GAM_loaded_file : GAM_loaded_file.substr(0, dot) + ".sce";
}

// ---- export ----

void SelectOnce(u32 index) {
  if (ED_ent_list.GetNod(index) && !ED_selection.IsSelected({index, nullptr})) ED_selection.Select({index, nullptr});
}

// Parents travel with what hangs on them, polygons of the AI's ground whole.
void ED_SCE_PrepareSelection() {
  // The three loops build on each other: a chosen vertex brings in its polygon, and the last loop
  // then brings in that polygon's other vertices. The last two walk over copies of the entries,
  // because SelectOnce adds to the list meanwhile.
  for (const u32 number : ED_SEL_GetWhole()) SelectOnce(number);
  for (const s_ED_SelItem& entry : std::vector(ED_selection.entries))
    if (entry.Root()->kind == UDK_AIA_VERTEX && ED_AIARRAY_GetPoly(entry.Root()->parent))
      SelectOnce(entry.Root()->parent->entity);
  for (const s_ED_SelItem& entry : std::vector(ED_selection.entries))
    if (const s_AIA_PolyData* polygon = ED_AIARRAY_GetPoly(entry.Root()))
      for (const u32 vertex : polygon->vertices) SelectOnce(vertex);
}

// Each stands behind those that it hangs below.
void PutParentsFirst(std::vector<s_NOD*>* list) {
  // A selection sort by ancestry. For [leaf, middle, top] the first round climbs from leaf over
  // middle to top and swaps, which gives [top, middle, leaf]. ReadEntity depends on this order, as
  // it can only hang an entity on one that it has already read.
  std::vector<s_NOD*>& roots = *list;
  for (size_t place = 0; place < roots.size(); place++) {
    size_t highest = place;
    for (size_t other = place + 1; other < roots.size(); other++)
      if (BES_NOD_Is_Child(roots[other], roots[highest])) highest = other;
    std::swap(roots[place], roots[highest]);
  }
}

// The roots of the selected entities.
std::vector<s_NOD*> ED_SCE_OrderSelection() {
  std::vector<s_NOD*> roots;
  for (const s_ED_SelItem& entry : ED_selection.entries) {
    s_NOD* root = entry.Root();
    const bool world = root->kind == NK_SECTOR && root->parent == ED_ent_list.root_nod;
    // Leaves out sectors directly below the scene root and backgrounds. Several chosen nodes of
    // one entity share a root, which must be listed once only.
    if (!world && root->kind != NK_BACKGROUND && !std::ranges::count(roots, root)) roots.push_back(root);
  }
  PutParentsFirst(&roots);
  return roots;
}

bool WriteEntities(const std::vector<s_NOD*>& roots, s_ED_SCE_Export* file) {
  // Needs a pass of its own: WriteWaypoint looks up links in this list, and a link may lead to a
  // waypoint that is written later.
  for (const s_NOD* root : roots)
    if (root->kind == NK_WAYPOINT) file->waypoints.push_back(static_cast<u32>(root->value));
  file->out.U32(VERSION);
  file->out.U32(static_cast<u32>(roots.size()));
  for (const s_NOD* root : roots) {
    if (!ENTITY_KINDS.contains(root->kind)) return false;
    ED_SCE_WriteText<u32>(file->out, ED_ent_list.Get(root->entity)->bes);
    file->out.U32(ENTITY_KINDS.at(root->kind));
    if (!ED_SCE_WriteNode(root, file)) return false;
    // The place counts from 1. A parent that is not exported gives the size of the list plus 1, so
    // with 3 roots 4 is stored; ReadEntity takes 1 off and finds no entity at place 3, so it sets
    // no parent.
    file->out.U32(static_cast<u32>(std::ranges::find(roots, root->parent) - roots.begin() + 1));
  }
  return true;
}

// ---- import ----

// False when the entry is damaged or its model missing; nothing of it stays.
bool ReadEntity(s_ED_SCE_Import* file) {
  const s_ED_Unrecorded unrecorded;
  const std::string model = ED_SCE_ReadPath(file->in, file->in.U32());
  const u32 kind = file->in.U32();
  if (file->in.failed || kind == ENT_WORLD_SECTOR) return false;
  // A refused northstar is still inserted, because its record can only be read into a node. It is
  // deleted afterwards, and the 0 in `entities` keeps the places of later entries right.
  const bool refused = kind == ENT_NORTHSTAR && !ED_ENT_MayAddNorthstar();  // the rest of the file still comes
  const u32 index = ED_OBJ_InsertOfKind(model == ED_EMPTY_BES ? nullptr : model.c_str(), kind, 0, false);
  if (!index) return false;
  const bool complete = ED_SCE_ReadNode(ED_ent_list.GetNod(index), file);
  // Stored 0 wraps to the largest number and so counts as no parent, too.
  const u32 parent = file->in.U32() - 1;
  if (!complete || file->in.failed) {
    ED_ent_list.DeleteEntity(index);
    return false;
  }
  if (refused) {
    ED_ent_list.DeleteEntity(index);
    file->entities.push_back(0);
    return true;
  }
  if (parent < file->entities.size() && file->entities[parent])
    ED_ent_list.Get(index)->Command(EC_SET_PARENT, nullptr, ED_ent_list.GetNod(file->entities[parent]));
  // Noted with the name from the file, so it stands before MakeUniqueName; ED_ENT_NameTogether
  // gets the list when all are read.
  file->copies.emplace_back(ED_ent_list.GetNod(index)->dev_name, index);
  ED_ent_list.MakeUniqueName(index);
  file->entities.push_back(index);
  return true;
}

// New waypoints take these numbers, one after the other.
std::vector<u32> ED_SCE_ListFreeWaypoints() {
  // Must run before the first entity is read. If the scene uses 1 and 3, the list begins 2, 4, 5,
  // and the file's waypoint at place 1 is number 4.
  std::vector<u32> numbers;
  for (u32 number = 1; number < WP_MAX; number++)
    if (!COM_WP_Get(number)) numbers.push_back(number);
  return numbers;
}

// A link to a waypoint that did not come along is dropped.
void LinkWaypoints(const s_ED_SCE_Import& file, const std::vector<u32>& numbers) {
  for (const auto& [index, places] : file.waypoint_links) {
    const s_NOD* nod = ED_ent_list.GetNod(index);
    c_COM_WP* waypoint = nod && nod->kind == NK_WAYPOINT ? COM_WP_Get(static_cast<u32>(nod->value)) : nullptr;
    // Relies on ReadWaypoint, which fails on more than WP_MAX_LINKS places; there is no check for
    // a full list here.
    for (const u16 place : places)
      if (waypoint && place < numbers.size() && COM_WP_Get(numbers[place]))
        waypoint->link[waypoint->nlinks++] = static_cast<u16>(numbers[place]);
  }
  COM_WAY_RecalculateLengths();
}

// Runs after the parents are set, since a vertex finds its polygon through `parent`. A place past
// the end of the ring, which WriteVertex stores for a vertex that is not in it, fills nothing.
void ED_SCE_LinkAiaVertices(const s_ED_SCE_Import& file) {
  for (const auto& [index, place] : file.vertex_places) {
    s_NOD* vertex = ED_ent_list.GetNod(index);
    s_AIA_PolyData* polygon = vertex ? ED_AIARRAY_GetPoly(vertex->parent) : nullptr;
    if (!polygon) continue;
    if (place < polygon->vertices.size()) polygon->vertices[place] = index;
    vertex->value = vertex->parent->entity;
  }
}

// What stands before a damaged entry stays in the scene.
bool ED_SCE_ReadEntities(s_ED_SCE_Import* file) {
  const s_ED_Unlocked unlocked;
  const std::vector<u32> free_waypoints = ED_SCE_ListFreeWaypoints();
  const u32 count = file->in.U32();
  // Left-out entities count as well, through their 0. The first entry that fails ends the loop,
  // because where the next one starts is then unknown.
  while (file->entities.size() < count && ReadEntity(file)) {}
  ED_ENT_NameTogether(file->copies);
  LinkWaypoints(*file, free_waypoints);
  ED_SCE_LinkAiaVertices(*file);
  for (const u32 index : file->entities) {
    if (!index) continue;
    ED_ent_list.Get(index)->UpdateBounds();
    ED_UpdateSectorItemsOfNod(ED_ent_list.GetNod(index));
    ED_scene.MarkChanged();
  }
  return !file->in.failed && file->entities.size() == count;
}

// Goes over the whole scene, not only over what was imported.
void RemapSectors() {
  for (const auto& entity : ED_ent_list.ent)
    if (entity) entity->UpdateOwnBounds(true);
}

}  // namespace

// ---- files ----

bool GAM_ED_SCN2_Export() {
  if (ED_selection.entries.empty()) {
    COM_message("ERROR: GAM_ED_SCN2_Export() - no scene item selected.");
    return false;
  }
  const std::string path = ED_ChooseSaveFile(CHOOSER, SuggestedName());
  if (path.empty()) return true;
  if (FS_FileExists(path.c_str()) &&
      MessageBox(ED_MainWindow(), "File already exists. Overwrite?", "?", MB_OKCANCEL | MB_ICONQUESTION) != IDOK)
    return true;
  FILE* target = fopen_safe(path.c_str(), "wb");
  if (!target) {
    COM_message("ERROR: GAM_ED_SCN2_Export() - cannot open file '%s'", path);
    return false;
  }

  // Done only when the target is open, so a cancelled dialog leaves the selection alone. What gets
  // added here stays selected after the export.
  ED_SCE_PrepareSelection();
  s_ED_SCE_Export file;
  // A record that cannot be written ends this before fwrite_safe. The target is then given to
  // fcancel_safe, and fclose_safe is not called.
  const bool complete = WriteEntities(ED_SCE_OrderSelection(), &file) &&
                        fwrite_safe(file.out.bytes.data(), static_cast<u32>(file.out.bytes.size()), target);
  if (!complete) fcancel_safe(target);
  if (!complete || !fclose_safe(target)) {
    COM_message("ERROR: Selection was NOT successfully exported.");
    return true;
  }
  COM_message("Selection was exported.");
  return false;
}

bool GAM_ED_SCN2_Import() {
  const std::string path = ED_ChooseOpenFile(CHOOSER, SuggestedName());
  if (path.empty()) return true;
  std::vector<u8> bytes;
  if (!FS_ReadAll(path.c_str(), &bytes)) {
    COM_message("ERROR: GAM_ED_SCN2_Import() - cannot open file '%s'", path);
    return false;
  }
  if (bytes.size() < sizeof VERSION) return false;
  s_ED_SCE_Import file{s_ByteReader(bytes)};
  if (file.in.U32() != VERSION) {
    COM_message("ERROR: file '%s' is corrupt.", path);
    return false;
  }

  const bool complete = ED_SCE_ReadEntities(&file);
  // The entities were made unrecorded, so the import adds this one record itself, also for a
  // damaged file, whose first entities stay.
  ED_scene.Add({.type = JT_MADE});
  ED_selection.DeselectAll();
  for (const u32 index : file.entities) SelectOnce(index);
  if (!complete) {
    COM_message("ERROR: file '%s' is corrupt.", path);
    return true;
  }
  if (ED_AskYesNo(ED_MainWindow(), "Do you want to remap sector affiliations\nof objects in scene?\n",
                  "Serions question!"))
    RemapSectors();
  // Without a backslash rfind gives npos, and npos + 1 is 0, so the whole path is taken.
  // "D:\sets\wall.sce" leads to the group "wall import group".
  const std::string name = path.substr(path.rfind('\\') + 1);
  ED_sel_groups.Add((name.substr(0, name.rfind('.')) + " import group").c_str(), ED_SEL_Names());
  COM_message("Scene import successfull.");
  return false;
}
