// Small tools that inspect or mend the open scene.
#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/desktop/system.h"
#include "engine/files/images.h"
#include "engine/files/paths.h"
#include "engine/physics/shapes.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/lightmaps.h"
#include "game/core/dialog.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/editor_files.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/lightmaps_page.h"
#include "game/editor_tools/tool_files.h"
#include "game/scene/entity_list.h"
#include "game/scene/placements.h"
#include "game/scene/scenes.h"

namespace {

enum e_Reach { ALL_BELOW, OWN_ENTITY };

// Each node before its children.
template <class F>
void ForNodes(s_NOD* nod, e_Reach reach, F f) {
  // The start node is visited even if it is an entity itself; OWN_ENTITY stops only at entities
  // below it, with all they contain. f must not add or remove siblings of its node, because the
  // parent's loop is running over them.
  f(nod);
  for (s_NOD* child : nod->children)
    if (reach == ALL_BELOW || !(child->flags & NF_ENTITY)) ForNodes(child, reach, f);
}

bool IsMesh(const s_NOD* nod) { return nod->kind == NK_OBJECT && nod->obj; }

// One entry per distinct mesh. The file is that of the first entity found with it.
struct s_ED_MeshStat {
  std::string file;
  s_I3D_MeshInfo info;
  u32 instances = 0;  // entities that begin with this mesh
};

std::optional<s_ED_MeshStat> FirstMeshOf(const c_ED_entity& entity) {
  std::optional<s_ED_MeshStat> stat;
  ForNodes(entity.nod, OWN_ENTITY, [&](s_NOD* nod) {
    // ForNodes can't be stopped early, so the nodes after the first mesh are merely passed over.
    if (stat || !IsMesh(nod)) return;
    stat = {entity.bes, {}};
    nod->obj->Prop(I3D_PROP_GET_INFO, &stat->info);
  });
  return stat;
}

struct s_EventFilter {
  i32 sound = 0, effect = 0;  // 0 = any
};

// Fills the filter only on OK. Cancelling leaves both numbers 0, and an empty field also reads as
// 0, so either way nothing is asked for there.
iptr ED_EVSEL_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  constexpr int SOUND = 1052, EFFECT = 1053;
  auto* const filter = GAM_DialogState<s_EventFilter>(dlg, msg, l);
  if (msg == WM_INITDIALOG) return 1;
  if (msg != WM_COMMAND || (LoWord(w) != IDOK && LoWord(w) != IDCANCEL)) return 0;
  if (LoWord(w) == IDOK)
    *filter = {GetDlgItemInt(dlg, SOUND, nullptr, false), GetDlgItemInt(dlg, EFFECT, nullptr, false)};
  EndDialog(dlg, 0);
  return 1;
}

constexpr u32 SHADOW_FLAGS =
    I3D_OBJ_SHADOW | I3D_OBJ_MAP_SHADOW | I3D_OBJ_NO_SMOOTHING | I3D_OBJ_ONLY_LIGHTMAPS | I3D_OBJ_APPLY_SHADOW_MAP;
constexpr u32 LIGHTING_MODE = I3D_OBJ_LIGHTMAPS | I3D_OBJ_VERTEX_COLOURS | I3D_OBJ_NO_LIGHTING;

// A lower level of detail is lit like the object that it belongs to.
u32 MemberFlags(const s_NOD* nod) {
  // Climbs past nodes without a mesh and past other members to the nearest full object. If there
  // is none, the member keeps its own lighting mode. A member with vertex colours below a
  // lightmapped object ends up with lightmaps.
  const s_NOD* above = nod->parent;
  while (above && (!IsMesh(above) || above->obj->kind == I3D_OBJ_MEMBER)) above = above->parent;
  const u32 flags = (nod->obj->flags & ~SHADOW_FLAGS) | I3D_OBJ_DYNAMIC;
  return above ? (flags & ~LIGHTING_MODE) | (above->obj->flags & LIGHTING_MODE) : flags;
}

// Three cases: without physics the object is static; with physics but no positive mass it is
// dynamic and keeps its lighting; with a positive mass it loses its shadow flags and lighting mode
// and is set to no lighting.
u32 ObjectFlags(const s_NOD* nod) {
  const u32 flags = nod->obj->flags;
  if (!nod->phs) return flags & ~I3D_OBJ_DYNAMIC;
  if (!(nod->phs->mass > 0)) return flags | I3D_OBJ_DYNAMIC;
  return (flags & ~(SHADOW_FLAGS | LIGHTING_MODE)) | I3D_OBJ_DYNAMIC | I3D_OBJ_NO_LIGHTING;
}

}  // namespace

void ED_LogSceneInfo() {
  u32 models = 0, single = 0, multiple = 0;
  std::vector<s_ED_MeshStat> stats;
  for (const auto& entity : ED_ent_list.ent) {
    if (!entity || !entity->nod || entity->bes.empty()) continue;
    // Counted before the mesh is looked for, so the models may outnumber the single and multiple
    // instances together.
    models++;
    const std::optional<s_ED_MeshStat> stat = FirstMeshOf(*entity);
    if (!stat) continue;
    auto known = std::ranges::find(stats, stat->info.mesh, [](const s_ED_MeshStat& s) { return s.info.mesh; });
    if (known == stats.end()) known = stats.insert(known, *stat);
    known->instances++;
  }
  // Sums entities, not meshes: one mesh used three times and another used once give multiple 3 and
  // single 1.
  for (const s_ED_MeshStat& stat : stats) (stat.instances > 1 ? multiple : single) += stat.instances;
  LG(LOG_INFO, "objs: %d    singleinst: %d   multiinst: %d", models, single, multiple);
  // Meshes with the most faces come first; equal ones stay in the order in which they were found.
  std::ranges::stable_sort(stats, std::greater(), [](const s_ED_MeshStat& stat) { return stat.info.faces; });
  for (const s_ED_MeshStat& stat : stats)
    LG(LOG_INFO, " insts: %d   faces: %d   vertices: %d  [%s]", stat.instances, stat.info.faces, stat.info.vertices,
       stat.file);
}

void ED_SearchForHvezdickaCollisions() {
  u32 count = 0;
  std::string list;
  ForNodes(ED_ent_list.root_nod, ALL_BELOW, [&](const s_NOD* nod) {
    // Only nodes whose name begins with an asterisk are looked up, and those that belong to no
    // entity are left out of the count and the list.
    const c_ED_entity* entity = nod->dev_name[0] == '*' ? ED_ent_list.Get(ED_GetEntityIndexOfNod(nod)) : nullptr;
    if (!entity) return;
    count++;
    list +=
        FMT_Text("*object found:  %s     Entity: %s     BES: %s\n", nod->dev_name, entity->nod->dev_name, entity->bes);
  });
  if (!ED_WriteTextFile("oldcol.txt", list)) return;
  COM_message(count ? "%d *objects found in scene/nCheck oldcol.txt for the list" : "No *object found in scene", count);
}

void GAM_ED_CheckDDSfiles() {
  if (GAM_state != GAM_STATE_EDITOR) return;
  std::string report =
      "*** DDS files checking output file ***\n~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~\n\n"
      "List of DDS files with only one mipmap:\n\n";
  u32 single = 0, good = 0, damaged = 0;
  const std::string root = FS_GetCurrent();
  // Each file lands in exactly one of the three counts, so their sum below is the number of files
  // checked.
  ED_WalkFilesByExtension(root.c_str(), "*.dds", [&](const char* folder, const s_FINDDATA& file) {
    const std::string path = FMT_Text("%s\\%s", folder, file.name);
    ED_STBAR_SetProgressText(path.c_str());
    s_IMG_Info info;
    if (!IMG_GetImageInfo(path.c_str(), &info)) {
      damaged++;
      report += FMT_Text("ERROR in checking file: %s\n", path);
    } else if (info.mips > 1) {
      good++;
    } else {
      single++;
      report += path + "\n";
    }
  });
  report += FMT_Text(
      "\n---------------------------------------\n\nNumber of DDS files checked: %d\n"
      "Number of DDS files with only one mipmap: %d\nNumber of DDS files with more than one mipmap: %d\n"
      "Number of DDS files with errors: %d\n",
      single + good + damaged, single, good, damaged);
  if (ED_WriteTextFile("checkdds.txt", report)) COM_message("Checking is done!\nSee file:\n%s\\checkdds.txt", root);
}

void ED_EventsSelectator() {
  s_EventFilter wanted;
  ED_RunDialog("IDD_ED_EVENTSELECTATOR", ED_EVSEL_DlgProc, &wanted);
  // With no number given, the present selection stays as it is.
  if (!wanted.sound && !wanted.effect) return;
  ED_selection.DeselectAll();
  ForNodes(ED_ent_list.root_nod, ALL_BELOW, [&](s_NOD* nod) {
    const auto* event = nod->kind == NK_EVENT ? static_cast<const s_BES_Event*>(nod->data) : nullptr;
    // A number that is 0 matches every event; if both are given, both must match.
    if (!event || (wanted.sound && event->sound != wanted.sound) || (wanted.effect && event->teff != wanted.effect))
      return;
    // A null node selects the whole entity that holds the event, not the event node.
    ED_selection.Select({ED_SEL_EntryOf(nod).entity, nullptr});
  });
}

void ED_SceneCentrator() {
  const s_NOD* first = ED_selection.GetFirstNode();
  if (!first || !first->pos) return COM_message("Please select something first");
  // The offset brings the first selected node to the origin. For a node at (10, -4, 2) it is (-10,
  // 4, -2), or (-10, 4, 0) if the Z axis is declined.
  c_Vector3 offset = -ED_NOD_WorldPos(first);
  if (!COM_question("Run Scene Centrator?")) return;
  if (!COM_question("Move in Z axis too?")) offset.z = 0;
  const std::string path = FMT_Text("%s\\scenemove.txt", GAM_GetLevelSubDir());
  // Written before anything moves, so if the file can't be written the scene stays untouched.
  if (!ED_WriteTextFile(path, FMT_Text("Scene moved by:\n%2.2f\n%2.2f\n%2.2f", offset.x, offset.y, offset.z))) return;

  // Only the direct children of the root are moved; deeper nodes are placed relative to their
  // parents and go along. Adding the offset to them too would move them twice.
  for (s_NOD* nod : ED_ent_list.root_nod->children)
    if (ED_NOD_HasTransform(nod)) nod->pos->SetPos(nod->pos->transform->position + offset);
  for (const auto& entity : ED_ent_list.ent)
    if (entity) entity->UpdateOwnBounds(ED_scene_state.links_sectors);  // the sectors' boxes stand in the world
  ED_scene.MarkChanged();
  COM_message("move info written into %s", path);
}

void ED_FillDirMultFromSHM() {
  const c_ED_LevelFaces faces;
  // The light is sampled once, at the node's own world position, and holds for the whole mesh. The
  // scene is marked only when a mesh is really reached.
  const auto fill = [](s_NOD* nod) {
    if (!IsMesh(nod)) return;
    const c_Vector3 place = ED_NOD_WorldPos(nod);
    COM_SHM_InitPos(&place);
    nod->obj->lgt_a = COM_SHM_IsLightActive();
    nod->obj->flags &= ~I3D_OBJ_APPLY_SHADOW_MAP;
    ED_scene.MarkChanged();
  };
  // An entry that names a node affects that node alone. An entry for an entity affects all its own
  // meshes, but not those of entities below it.
  for (const s_ED_SelItem& entry : ED_selection.entries) {
    if (entry.nod)
      fill(entry.nod);
    else
      ForNodes(entry.Root(), OWN_ENTITY, fill);
  }
}

void GAM_ED_ResetPropsForSceneObjects() {
  // Parents come before children here, and MemberFlags relies on it: the object above has its new
  // lighting mode by the time its members copy it. Names that begin with an ampersand are exempt
  // and keep their flags, though members below them still copy from them.
  ForNodes(ED_ent_list.root_nod, ALL_BELOW, [](s_NOD* nod) {
    if (IsMesh(nod) && nod->dev_name[0] != '&')
      nod->obj->flags = nod->obj->kind == I3D_OBJ_MEMBER ? MemberFlags(nod) : ObjectFlags(nod);
  });
  ED_scene.MarkChanged();
}
