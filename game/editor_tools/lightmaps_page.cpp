/*
 * Computes lightmaps and shadow maps for the level or the selection, deletes them, and makes these
 * changes undoable. Command maps the page's buttons to the ED_LM functions, which set up an s_Run
 * with the lit objects and obstacles for the generator. Light lives in files in the level's
 * folder, so s_LightStep records the folder's contents around a change in ED_scene.light_states.
 * ED_LM_RestoreLight and ED_LM_LeaveLight write such a recorded state back.
 */
#include "game/editor_tools/lightmaps_page.h"

#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/water.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/lightmaps.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/editor_files.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/toolbar.h"
#include "game/editor_tools/tool_windows.h"
#include "game/scene/entity_list.h"
#include "game/scene/lighting.h"
#include "game/scene/special_objects.h"
#include "game/scene/vegetation/vegetation.h"

// Remembers whether it built the faces, so the destructor leaves a running game's own faces alone
// even if GAM_state has changed since.
c_ED_LevelFaces::c_ED_LevelFaces() : built(GAM_state != GAM_STATE_GAME) {
  if (!built) return;
  COL_BuildOCT_from_NOD_1(ED_ent_list.root_nod);
  COL_BuildOCT_from_NOD_2(nullptr, COL_FILES_TRUSTED);
}

c_ED_LevelFaces::~c_ED_LevelFaces() {
  if (!built) return;
  COL_Release();
  WAT_Release();
}

namespace {

enum : u32 {
  COMPUTE_SELECTED = 1036,
  COMPUTE_ALL = 1037,
  UPDATE_PLANTS = 1038,
  DELETE_SELECTED = 1039,
  DELETE_ALL = 1040,
  DELETE_CACHE = 1041,
  SAVE_OBSTACLES = 1042,
  SHADOW_MAPS_ALL = 1043,
  SHADOW_MAPS_SELECTED = 1044,
  SELECT_BY_NUMBERS = 1045,
};

std::string Folder() { return FMT_Text("%s\\ldt", GAM_GetLevelSubDir()); }

// One use of the generator, which must not see the light that shines from the editor's camera.
struct s_Run {
  // Members are built before the constructor's body and destroyed after the destructor's, so the
  // level's faces exist for as long as `calc` is in use.
  s_BES_LM_calc calc;
  const c_ED_LevelFaces faces;

  s_Run() {
    COM_REN_SetHelpLight(false);
    COM_REN_GetSceneLighting(&calc.lighting);
  }
  ~s_Run() {
    BES_LM_calc_Release(&calc);
    // Goes back to the editor's setting, which may be off, rather than simply switching the light
    // on.
    COM_REN_SetHelpLight(ED_help_light);
  }
  // An entry without a `nod` stands for its whole entity, hence the negated pointer as the flag.
  void AddLit(const s_ED_SelItem& entry) {
    BES_NOD_LM_Add(entry.Node(), &calc.objects, &calc.nobject, !entry.nod, entry.entity);
  }
  void AddObstacle(s_NOD* nod, bool whole) { BES_NOD_LM_Add(nod, &calc.environment, &calc.nenvironment, whole, 0); }
};

// For the whole level it lists entities from index 1, skips indices without a node, and leaves
// `nod` null so that each counts as a whole.
std::vector<s_ED_SelItem> Entries(bool all) {
  if (!all) return ED_selection.entries;
  std::vector<s_ED_SelItem> entries;
  for (u32 index = 1; index < ED_ent_list.ent.size(); index++)
    if (ED_ent_list.GetNod(index)) entries.push_back({index, nullptr});
  return entries;
}

// Gives the user one chance to choose a folder in the scene's properties, then checks again.
bool HasFolder() {
  if (!GAM_sub_level.empty()) return true;
  COM_message("Please select Lightmap directory first");
  ED_SceneProperties();
  return !GAM_sub_level.empty();
}

// The generator's cache; the light itself is in other files.
bool ED_LM_DeleteFiles() {
  if (!HasFolder()) return false;
  s_BF_FindFile find;
  for (const char* file = BF_FindFirstFile((Folder() + "\\*.lcp").c_str(), 0, &find); file;
       file = BF_FindNextFile(&find)) {
    FS_SetWritable(file);
    FS_Delete(file);
  }
  BF_FindFileStop(&find);
  return true;
}

// ---- what the folder held, for the journal ----

using t_Light = decltype(ED_scene.light_states)::value_type;

t_Light ReadLight(const std::string& folder) {
  t_Light light;
  std::vector<s_FS_Entry> entries;
  FS_List(folder.c_str(), &entries);
  for (const s_FS_Entry& entry : entries)
    if (!entry.folder && !entry.name.ends_with(".lcp"))
      FS_ReadAll((folder + "\\" + entry.name).c_str(), &light[entry.name]);
  return light;
}

// Makes the folder match `wanted`: with a and b on disk and b and c wanted, a is deleted and b and
// c are written. Cache files stay, since ReadLight doesn't list them.
void WriteLight(const std::string& folder, const t_Light& wanted) {
  for (const auto& [name, bytes] : ReadLight(folder))
    if (!wanted.contains(name)) FS_Delete((folder + "\\" + name).c_str());
  for (const auto& [name, bytes] : wanted) ED_WriteFile(folder + "\\" + name, bytes);
}

// Whatever changes the light while one of these lives is a step that can be taken back.
struct s_LightStep {
  s_LightStep() {
    ED_scene.light_folder = Folder();
    // The first step also records the light from before it as state 0; later steps find their
    // starting point already there.
    if (ED_scene.light_states.empty()) ED_scene.light_states.push_back(ReadLight(Folder()));
  }
  ~s_LightStep() {
    // The size before the push is the new state's index: after the first step there are two states
    // and light_state is 1.
    ED_scene.light_state = static_cast<u32>(ED_scene.light_states.size());
    ED_scene.light_states.push_back(ReadLight(Folder()));
    ED_scene.MarkChanged();
  }
  s_LightStep(const s_LightStep&) = delete;
  s_LightStep& operator=(const s_LightStep&) = delete;
};

// ---- the page's work ----

void ED_LM_DeleteLMs(bool all) {
  for (const s_ED_SelItem& entry : Entries(all))
    BES_NOD_LM_Delete(entry.Node(), !entry.nod, entry.entity, Folder().c_str());
}

void ED_LM_Compute(bool all, bool shadow_maps) {
  if (!HasFolder()) return;
  std::vector<s_ED_SelItem> lit = Entries(all);
  std::erase_if(lit, [](const s_ED_SelItem& entry) { return ED_NOD_HasSpecialData(entry.Node()); });
  s_Run run;
  for (const s_ED_SelItem& entry : lit) run.AddLit(entry);
  // Returns before the s_LightStep is made, so an empty selection adds no step to the journal.
  if (!run.calc.nobject) return COM_message("No valid object selected");
  // Destroyed before `run` and after the loading below, on both ways out, so it records the folder
  // as the computation left it.
  const s_LightStep step;
  run.AddObstacle(ED_ent_list.root_nod, true);
  const std::string folder = Folder();
  FMT_8(run.calc.folder, sizeof run.calc.folder, "%s", folder);
  COM_CreateDirectory(folder.c_str());
  if (LMG_ComputeLightData(&run.calc, shadow_maps))
    OSI_Set("Computed: %s of %d objects", shadow_maps ? "shadow maps" : "lightmaps", run.calc.nobject);
  else
    COM_message("Cannot save: %s", folder);
  // Shadow maps are loaded for the folder as a whole, lightmaps for each lit entry.
  if (shadow_maps) {
    COM_SHM_Load(folder.c_str());
    return;
  }
  for (const s_ED_SelItem& entry : lit) BES_NOD_LM_Load(folder.c_str(), entry.Node(), entry.entity, !entry.nod);
}

void ED_LM_SaveObstacleBlocks() {
  s_Run run;
  for (const s_ED_SelItem& entry : ED_selection.entries) run.AddObstacle(entry.Node(), !entry.nod);
  LMG_SaveObsBlocks(&run.calc);
}

void ED_LM_UpdateGrowData() {
  s_Run run;
  run.AddObstacle(ED_ent_list.root_nod, true);
  if (!LMG_Initialize(&run.calc)) return COM_message("Grow.dat update failed");
  GAM_GROW_UpdateFile();
}

void ED_LM_SelectSubEntity(u64 index, u64 id) {
  // The index is checked as 64 bits before it is narrowed; otherwise 0x100000001 would select
  // entity 1.
  s_NOD* nod = index <= ED_MAX_ENTITY ? ED_ent_list.GetSubEntity(static_cast<u32>(index), id) : nullptr;
  if (!nod) return;
  ED_selection.DeselectAll();
  ED_selection.Select({static_cast<u32>(index), nod});
}

// The numbers are those in the names of the light files.
iptr ED_LM_SelectByNameDlgProc(s_WND* dlg, u32 msg, uptr w, iptr) {
  constexpr int INDEX = 1052, ID = 1122;
  if (msg != WM_COMMAND || (LoWord(w) != IDOK && LoWord(w) != IDCANCEL)) return msg == WM_INITDIALOG;
  u64 index = 0, id = 0;
  // Unless both numbers parse, the selection stays as it is and the dialog closes all the same.
  if (LoWord(w) == IDOK && ED_ParseTrailingHex64(ED_GetItemText(dlg, INDEX).c_str(), &index) &&
      ED_ParseTrailingHex64(ED_GetItemText(dlg, ID).c_str(), &id))
    ED_LM_SelectSubEntity(index, id);
  EndDialog(dlg, 0);
  return 1;
}

// The question comes first, so a No leaves the cache too. ED_LM_DeleteFiles also makes sure of a
// folder before the step reads it.
void Delete(bool all) {
  if (!ED_AskYesNo(ED_MainWindow(), all ? "Delete all LMs?" : "Delete selected LMs?", "Delete") || !ED_LM_DeleteFiles())
    return;
  const s_LightStep step;
  ED_LM_DeleteLMs(all);
}

void Command(u32 id) {
  // Lightmaps are computed with the cache emptied first; the shadow maps below leave it in place.
  if ((id == COMPUTE_SELECTED || id == COMPUTE_ALL) && ED_LM_DeleteFiles()) ED_LM_Compute(id == COMPUTE_ALL, false);
  if (id == SHADOW_MAPS_SELECTED || id == SHADOW_MAPS_ALL) ED_LM_Compute(id == SHADOW_MAPS_ALL, true);
  if (id == DELETE_SELECTED || id == DELETE_ALL) Delete(id == DELETE_ALL);
  if (id == DELETE_CACHE) ED_LM_DeleteFiles();
  if (id == UPDATE_PLANTS) ED_LM_UpdateGrowData();
  if (id == SAVE_OBSTACLES) ED_LM_SaveObstacleBlocks();
  if (id == SELECT_BY_NUMBERS) ED_RunDialog("#179", ED_LM_SelectByNameDlgProc);
  if (id == IDCANCEL) ED_FocusView();
}

}  // namespace

void ED_LM_RestoreLight(u32 state) {
  if (state == ED_scene.light_state || state >= ED_scene.light_states.size()) return;
  ED_scene.light_state = state;
  ED_scene.light_folder = Folder();
  // The old light is dropped before the recorded files are written, and the loading comes last so
  // that it reads the restored ones.
  ED_LM_DeleteLMs(true);
  WriteLight(Folder(), ED_scene.light_states[state]);
  ED_ent_list.LoadAllLM(true);
  COM_SHM_Load(Folder().c_str());
}

void ED_LM_LeaveLight(const std::string& folder, u32 state) {
  // If the scene was saved with state 1 and now has 3, the files of state 1 go back; with equal
  // states the folder already fits. `state` must be an index into light_states.
  if (state != ED_scene.light_state) WriteLight(folder, ED_scene.light_states[state]);
}

iptr ED_LM_DlgProc(s_WND* page, u32 msg, uptr w, iptr) {
  if (msg == WM_INITDIALOG) {
    ED_WIN_PlaceWindow(page);
    SetFocus(GetDlgItem(page, DELETE_CACHE));
  }
  if (msg == WM_COMMAND) Command(LoWord(w));
  return 0;
}
