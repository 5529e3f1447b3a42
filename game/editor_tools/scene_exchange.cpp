// Files for other programs and other scenes: all waypoints (".wpe"), and where the models stand (".bst").
#include <algorithm>

#include "base/bytes.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/scene/waypoints.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/node_chunks.h"
#include "game/scene/placements.h"

namespace {

// ---- waypoints ----

constexpr s_OPENFILE WAYPOINT_CHOOSER{
    .filter = "Kestr-Engine-II Waypoints (*.wpe)\0*.wpe\0", .def_ext = "wpe", .flags = OFN_FILEMUSTEXIST};

struct s_WaypointRecord {
  u32 flags = 0;
  std::string name;
  s_POS_Transform place;
  u16 link_count = 0, links[WP_MAX_LINKS] = {};
};

// Record i is that of waypoint i + 1. False for a damaged file.
bool ReadWaypoints(s_ByteReader& in, std::vector<s_WaypointRecord>* records) {
  // The count includes slot 0, which has no record: 11 slots mean 10 records. A count of 0 is
  // refused before the subtraction could wrap around.
  const u32 slots = in.U32();
  if (slots < 1 || slots > WP_MAX) return false;
  records->resize(slots - 1);
  for (s_WaypointRecord& record : *records) {
    in.Value(record.flags);
    in.Text(record.name, sizeof s_NOD::dev_name);
    LayoutTransform(in, record.place);
    in.Value(record.link_count);
    // All WP_MAX_LINKS places are in the file, used or not, so all are read to reach the next
    // record.
    for (u16& link : record.links) in.Value(link);
    // The link count is checked before the links are searched, as a larger one would run past the
    // array. Places beyond the count aren't checked.
    if (in.failed || !IsPossible(record.place) || record.link_count > WP_MAX_LINKS) return false;
    if (std::any_of(record.links, record.links + record.link_count, [&](u16 link) { return link >= slots; }))
      return false;
  }
  return true;
}

// Links may name waypoints that don't exist yet; they are stored as numbers, and the lengths are
// worked out after the last one is made.
bool CreateWaypoint(u32 number, const s_WaypointRecord& record) {
  const s_ED_Unrecorded unrecorded;
  s_NOD* nod = ED_ent_list.GetNod(ED_CreateEntity(ENT_WAYPOINT, 0, number));
  if (!nod) return false;
  NOD_SetName(nod, record.name.c_str());
  ED_NOD_SetTransform(nod, record.place);
  c_COM_WP* waypoint = COM_WP_Get(number);
  waypoint->flags = record.flags;
  waypoint->nlinks = record.link_count;
  std::ranges::copy(record.links, waypoint->link);
  ED_scene.MarkChanged();
  return true;
}

// ---- placements ----

enum e_BST_Record : u32 { BST_NODE = 0, BST_MODEL = 1, BST_PLAYER = 2 };
// Set by the hook of the file dialog and read by the export after it closes. It keeps its value,
// so the next dialog starts with the same tick.
bool selected_only = false;

iptr ED_BST_FileDlgHook(s_WND* dlg, u32 msg, uptr, iptr) {
  constexpr int SELECTED_ONLY = 1049;
  if (msg == WM_INITDIALOG) CheckDlgButton(dlg, SELECTED_ONLY, selected_only);
  // Read at every command, including the button that closes the dialog, so the last state counts.
  if (msg == WM_COMMAND) selected_only = IsDlgButtonChecked(dlg, SELECTED_ONLY);
  return 0;
}

// Returns how many records name a model file.
u32 WritePlacements(const s_NOD* nod, const std::string& file, s_ByteWriter* out) {
  // A node without a position gets no record, but its children are still visited.
  if (nod->pos) {
    out->U32(!file.empty() ? BST_MODEL : nod->kind == UDK_PLAYER ? BST_PLAYER : BST_NODE);
    out->TextZ(file.empty() ? nod->dev_name : file);
    out->Block(ED_NOD_WorldMatrix(nod).m, sizeof(c_Matrix));
  }
  // Children are passed an empty file name, so they never become model records and their results,
  // always 0, can be ignored. Members of a level of detail are left out with all that is below
  // them.
  for (const s_NOD* child : nod->children)
    if (!(child->flags & NF_LOD_MEMBER) &&
        (child->kind == NK_OBJECT || child->kind == NK_DUMMY || child->kind == NK_LOD))
      WritePlacements(child, "", out);
  return nod->pos && !file.empty();
}

std::vector<u32> EntitiesToExport() {
  std::vector<u32> entities;
  // Selected single nodes don't count here, only entries for whole entities.
  for (const s_ED_SelItem& entry : ED_selection.entries)
    if (selected_only && !entry.nod) entities.push_back(entry.entity);
  for (u32 index = 1; !selected_only && index < ED_ent_list.ent.size(); index++) entities.push_back(index);
  // Dropping numbers without a node also lets the caller use the entity and its root without
  // further checks.
  std::erase_if(entities, [](u32 index) {
    const s_NOD* root = ED_ent_list.GetNod(index);
    return !root || (root->kind != NK_MODEL && root->kind != NK_OBJECT && root->kind != UDK_PLAYER);
  });
  return entities;
}

}  // namespace

void ED_WPS_Export() {
  const std::string path = ED_ChooseSaveFile(WAYPOINT_CHOOSER);
  if (!path.empty() && !COM_WPS_Export(path.c_str())) COM_message("Cannot save: %s", path);
}

void ED_WPS_Import() {
  constexpr u32 VERSION = 1;
  // Record i becomes waypoint i + 1 and links are plain numbers, so the numbers must all be free.
  if (COM_WP_CountNr()) return COM_message("Delete all Waypoints before import");
  const std::string path = ED_ChooseOpenFile(WAYPOINT_CHOOSER);
  if (path.empty()) return;
  std::vector<u8> bytes;
  if (!FS_ReadAll(path.c_str(), &bytes)) return COM_message("ED_WPS_Import() failed: file '%s' not found", path);
  s_ByteReader in(bytes);
  if (in.U32() != VERSION) return COM_message("ED_WPS_Import() failed: old version of data");
  std::vector<s_WaypointRecord> records;
  // The whole file is read and checked before the first waypoint is made, so a damaged one leaves
  // the scene as it was.
  if (!ReadWaypoints(in, &records)) return COM_message("ED_WPS_Import() failed: file '%s' is corrupt", path);
  LG(LOG_INFO, "Importing %d waypoints", records.size());
  // Stops at the first waypoint that can't be created; those before it stay.
  for (u32 i = 0; i < records.size() && CreateWaypoint(i + 1, records[i]);) i++;
  // Needs every waypoint in place, since a link may lead to one with a higher number.
  COM_WAY_RecalculateLengths();
}

bool GAM_ED_ExportBst() {
  constexpr u32 VERSION = 2;
  const std::string path = ED_ChooseSaveFile({.title = "Save BST file...",
                                              .filter = "BST files (*.bst)\0*.bst\0All files (*.*)\0*.*\0",
                                              .def_ext = "bst",
                                              .hook = ED_BST_FileDlgHook,
                                              .templ = "#238"});
  if (path.empty()) return false;
  // Checked after the dialog, because its hook is what sets selected_only.
  if (selected_only && ED_selection.entries.empty()) {
    ED_ErrorBox(ED_MainWindow(), "You're trying to export only selected objects, but nothing is selected!",
                "BST Export error");
    return false;
  }
  // The records are gathered apart because the header before them holds the number of models,
  // known only at the end. It counts model records alone, so there may be more records than it
  // says.
  s_ByteWriter records, out;
  u32 models = 0;
  for (const u32 index : EntitiesToExport())
    models += WritePlacements(ED_ent_list.GetNod(index), ED_ent_list.Get(index)->bes, &records);
  out.TextZ("BST");
  out.U32(VERSION);
  out.U32(models);
  out.U32(0);
  out.Block(records.bytes.data(), records.bytes.size());
  return fwriteall_safe(path.c_str(), out.bytes.data(), out.bytes.size());
}
