// Properties of whole entities: name, clip distance, scripts, the switches of models, level items, sector links.
#include <algorithm>
#include <map>
#include <memory>
#include <set>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/files/archive.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/lighting.h"
#include "engine/render/sectors.h"
#include "engine/scene/model_file.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/editor_files.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/align.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor_tools/properties/choosers.h"
#include "game/editor_tools/properties/controls.h"
#include "game/scene/node_kinds.h"
#include "game/weapons/items.h"

namespace prop {

namespace {

using S = c_ED_SelectionProperties;
enum : int { EDIT_CLIP = 1071, EDIT_SCRIPT = 8943, LIST_SECTORS = 1216, COMBO_ITEM_GROUP = 1338 };

// ---- name, clip distance and script ----

bool HasOwnName() { return !IsSingle() || (First()->kind != UDK_NORTHSTAR && First()->kind != UDK_AIA_VERTEX); }

void ED_PROPTAB_ClipDistFromCamera() {
  if (!IsSingle()) return LG(LOG_INFO, "Valid for single selection only");
  // Typed into the edit, not set on the node, so the distance passes through the edit's own
  // setter, rounded to one decimal.
  Type(EDIT_CLIP, FMT_Text("%2.1f", DistanceFromCamera(First())));
}

// Answers what the script edit shows: the common script, or an empty text when the entries differ.
// A single entry without a script shows a phrase, which SetScript turns back into an empty script,
// so the phrase itself is not stored.
std::string CommonScript() {
  const std::string& script = First()->text;
  if (IsSingle() && script.empty()) return "*enable automatic script";
  for (const s_NOD* nod : Nodes())
    if (!COM_TXT_strings_same(nod->text.c_str(), script.c_str())) return "";
  return script;
}

void SetScript(const std::string& script) {
  for (s_NOD* nod : Nodes()) nod->text = script.starts_with("*enable") ? "" : script;
}

std::string ModelPath(const s_NOD* nod) {
  return nod->model_root && nod->model_root->model ? nod->model_root->model->path : "";
}

// The script that lies beside the node's model and bears its name; empty = none.
std::string GAM_NOD_GetAutomaticScript(const s_NOD* nod) {
  const std::string path = ModelPath(nod);
  return !path.empty() && (BF_FileExist((path + ".c").c_str()) || BF_FileExist((path + ".scr").c_str())) ? path : "";
}

std::string AutomaticScriptText() {
  if (!IsSingle()) return "";
  const std::string script = GAM_NOD_GetAutomaticScript(ED_selection.entries.front().Root());
  return script.empty() ? "No automatic script available" : "Automatic script: " + script;
}

void ChooseScript() {
  std::string folder = IsSingle() ? ModelPath(First()) : "";
  COM_TXT_CutFilename(folder.data());
  const std::string script = ED_ChooseNodeScript(folder.c_str());
  if (!script.empty()) Type(EDIT_SCRIPT, script);
}

// ---- player ----

const char* PlayerScript() { return DataOf<s_GAM_PlayerNod>(First()).script; }

// Takes the level's folder off the path first, then the shared one. With the level in missions\a,
// both missions\a\scripts\x.c and scripts\x.c end as x.c; a file elsewhere keeps its path from the
// game's folder.
void ChoosePlayerScript() {
  const std::string chosen = ED_ChooseScriptFile(PlayerScript());
  if (chosen.empty()) return;
  // The script may be one of the level, or one of those for all levels.
  const std::string script =
      ED_PathBelow(ED_PathBelow(chosen, FMT_Text("%s\\scripts", GAM_GetLevelSubDir())), "scripts");
  // A text as long as the array is refused too, as its closing zero would not fit.
  if (script.size() >= sizeof s_GAM_PlayerNod::script)
    return COM_message("The path of the script is too long: %s", script);
  if (script != PlayerScript()) ED_selection.ComSel_SetPL_Script(script.c_str());
}

s_Control PlayerScriptButton(int id) {
  s_Control button = Label(id, [] { return FMT_Text("Script: %s", *PlayerScript() ? PlayerScript() : "none"); });
  button.command = [](u32) { ChoosePlayerScript(); };
  return button;
}

// ---- sector links ----

void ED_NOD_CollectSectorLinks(const s_NOD* nod, std::set<c_SPO_Sector*>* sectors) {
  if (nod->kind == NK_OBJECT && nod->obj)
    for (const s_I3D_obj_seclink* link = nod->obj->sectors; link; link = link->next) sectors->insert(link->sector);
  if (nod->kind == NK_LIGHT && nod->data)
    for (c_SPO_Sector* sector : LIG_GetExt(&DataOf<s_lig_light>(nod)).sectors) sectors->insert(sector);
  // Children count as well, so an entity has the links of its whole tree. The set keeps a sector
  // that several parts touch from being counted twice in SectorRows.
  for (const s_NOD* child : nod->children) ED_NOD_CollectSectorLinks(child, sectors);
}

std::vector<std::string> SectorRows() {
  // Counts the entries that touch a sector, not the links. Of three entries, a sector used by two
  // is shown as *hall*, one used by all three as hall.
  std::map<c_SPO_Sector*, size_t> users;
  for (const s_NOD* nod : Nodes()) {
    std::set<c_SPO_Sector*> sectors;
    ED_NOD_CollectSectorLinks(nod, &sectors);
    for (c_SPO_Sector* sector : sectors) users[sector]++;
  }
  std::vector<std::string> rows;
  for (const auto& [sector, count] : users)
    if (const s_NOD* nod = COM_SPO_GetSPOSectorNOD(sector))
      rows.push_back(FMT_Text(count == ED_selection.entries.size() ? "%s" : "*%s*", nod->dev_name));
  // The map is ordered by address, so sorting gives the rows an order that depends on their names;
  // the starred ones come before those that begin with a letter or digit.
  std::ranges::sort(rows);
  return rows;
}

void LinkSectors() {
  std::vector<s_ED_SectorMark> sectors;
  const e_ED_SectorChoice choice = ED_AskSectors(&sectors, page.window);
  if (choice == SECTORS_CANCELLED) return;
  for (const s_ED_SectorMark& sector : sectors) {
    if (sector.marked) ED_selection.ComSel_AddToSector(sector.nod);
    // Unmarked sectors lose their link just for this choice; otherwise the dialog's marks only
    // add.
    if (!sector.marked && choice == SECTORS_ONLY_THESE) ED_selection.ComSel_RemoveFromSector(sector.nod);
  }
}

// Rows are matched by their text, so both forms that SectorRows writes must be known here. There
// is no early exit: sectors that share a name are all unlinked.
void UnlinkMarkedSectors() {
  for (const std::string& row : MarkedRows(LIST_SECTORS))
    for (const s_ED_SectorMark& sector : ED_NOD_CollectSectors(nullptr))
      if (row == sector.nod->dev_name || row == FMT_Text("*%s*", sector.nod->dev_name))
        ED_selection.ComSel_RemoveFromSector(sector.nod);
}

// ---- models and level items ----

bool IsLevelItem(const s_NOD* nod) { return nod->flags & NF_VARIANT; }
// In a selection that mixes items and plain models this test and the next both fail, so neither
// the item combos nor the model switches are enabled.
bool AllAreItems() { return std::ranges::all_of(Nodes(), IsLevelItem); }
bool NoneIsItem() { return std::ranges::none_of(Nodes(), IsLevelItem); }

s_Control ModelSwitch(int id, u32 flag) {
  constexpr u32 MIXED = 2;
  const auto state = [flag] {
    const u32 common = ED_selection.ComSel_GetBES_flag(flag);
    return common == MIXED ? 2 : common != 0;
  };
  const auto set = [flag](bool on) {
    ED_selection.ComSel_ChangeBesFlags(on ? flag : 0, flag);
    // Turning this switch on drops the nodes' sector links; turning it off does not bring them
    // back.
    if (on && flag == NF_BACKGROUND) std::ranges::for_each(Nodes(), ED_NOD_FreeSectorLinks);
  };
  return Check(id, state, set).EnabledIf(NoneIsItem);
}

t_Rows ItemsOfGroup(std::optional<i32> group) {
  t_Rows rows;
  if (!group) return rows;
  for (const auto& [first, last] : ED_item_groups[static_cast<size_t>(*group)].items) {
    // Both ends of a range belong to it, and it is cut to the existing types: -1 to 2 visits 0, 1
    // and 2.
    for (i32 id = std::max(first, 0); id <= last && id < i32{ITEM_TYPES}; id++) {
      const s_GM_itemtype* const type = GM_items.GetType(static_cast<u32>(id));
      const std::string name = TXT_ToUtf8(type->name_text ? WTXT_Get(type->name_text) : type->name.c_str());
      if (!name.empty()) rows.push_back({name, id});
    }
  }
  return rows;
}

// The type is read before Unless discards it, so First() must be there even when the answer is
// nothing.
std::optional<i32> FirstItem() { return Unless(!IsSingle() || NoneIsItem(), static_cast<i32>(First()->item_type)); }

// Reads the groups for a selection with level items; answers the one that its only item belongs to. A new one belongs
// to none, and is offered those of the first.
std::optional<i32> LoadItemGroups() {
  ED_item_groups.clear();
  if (NoneIsItem()) return std::nullopt;
  ED_ITEMGRP_Load();
  // An empty FirstItem compares as less than any number and so matches no range; where groups
  // overlap, the first one wins.
  for (size_t i = 0; i < ED_item_groups.size(); i++)
    for (const auto& [first, last] : ED_item_groups[i].items)
      if (FirstItem() >= first && FirstItem() <= last) return static_cast<i32>(i);
  return Unless(!FirstItem() || ED_item_groups.empty(), 0);
}

void SetItem(i32 number) {
  const u32 item = static_cast<u32>(number);
  const std::string file = GM_items.GetType(item)->model_file;
  if (file.empty()) return;
  if (!BF_FileExist(file.c_str())) return LG(LOG_ERROR, "Level item, file not found: %s", file);
  const c_ED_KeepSelection keep;
  // Goes by names, since changing the file may replace the node; for the same reason the root is
  // fetched again below.
  for (const s_NodRef& name : ED_SEL_Names()) {
    s_NOD* root = ED_ent_list.GetNod(name.entity);
    if (!root || !IsLevelItem(root) || root->item_type == item) continue;
    // Measured while the old model is still there. If it gives 0.2 and the new model 0.5, the
    // entity is moved by 0.3 along z. A failed change skips the rest, so the item type is not
    // touched.
    const float depth = ED_PARACHUTE_DepthOf(root);
    if (!ED_ent_list.ChangeBES_File(name.entity, ENT_VARIANT, file.c_str(), false, false)) continue;
    root = ED_ent_list.GetNod(name.entity);
    root->item_type = item;
    // It stands where the last one stood.
    ED_ent_list.Get(name.entity)->Command(EC_MOVE_BY, nullptr, {0, 0, ED_PARACHUTE_DepthOf(root) - depth});
  }
}

// The first combo only chooses what the second offers.
void AddItemControls(t_Controls* controls) {
  // Shared by the closures of both combos, which outlive this function: the first writes the
  // group, the second reads it.
  const auto group = std::make_shared<std::optional<i32>>(LoadItemGroups());
  const auto group_names = [] {
    t_Rows rows;
    for (const s_ED_ItemGroup& row : ED_item_groups) rows.push_back({row.name, static_cast<i32>(rows.size())});
    return rows;
  };
  s_Control groups = Combo(
      COMBO_ITEM_GROUP, group_names, [group] { return *group; }, nullptr);
  // Replaces the command that Combo built, so the null setter is not called and choosing a group
  // does not mark the scene as changed.
  groups.command = [group](u32) {
    if (const std::optional<i32> row = ChosenRow(COMBO_ITEM_GROUP)) *group = row;
  };
  s_Control items = Combo(
      1340, [group] { return ItemsOfGroup(*group); }, FirstItem, SetItem);
  // The group is part of the value, so a change from "2 17" to "3 17" fills the combo anew
  // although the item is the same.
  items.value = [group] { return FMT_Text("%d %d", group->value_or(-1), FirstItem().value_or(-1)); };
  controls->push_back(std::move(groups).EnabledIf(AllAreItems));
  controls->push_back(std::move(items).EnabledIf(AllAreItems));
}

}  // namespace

void RenameFirstEntity(const std::string& name) {
  if (name.empty()) return;
  const s_ED_SelItem first = ED_selection.entries.front();
  NOD_SetName(first.Root(), name.c_str());
  // Must follow NOD_SetName, as it is the name just given that may be taken.
  ED_ent_list.MakeUniqueName(first.entity);
  ED_scene.MarkChanged();
}

// The closures for special kinds rest on being asked only while their control is on the page:
// PlayerScript casts the node's data without a test of its kind.
t_Controls EntityControls() {
  t_Controls controls = {
      Edit(
          1088, [] { return First()->dev_name; }, RenameFirstEntity)
          .EnabledIf(HasOwnName),
      Real(EDIT_CLIP, "%4.2f", NotNegative(&S::ComSel_GetClipDist), Setter(&S::ComSel_SetClipDist))
          .EnabledIf(HasOwnName),
      Button(1037, ED_PROPTAB_ClipDistFromCamera).EnabledIf(HasOwnName),
      Edit(EDIT_SCRIPT, CommonScript, SetScript).Live(),
      Button(7277, ChooseScript),
      Label(8944, AutomaticScriptText),
      PlayerScriptButton(1038),
      Button(1039, [] { ED_selection.ComSel_SetPL_Script(""); }),
      List(LIST_SECTORS, SectorRows),
      Button(1217, LinkSectors),
      Button(1218, UnlinkMarkedSectors),
      Check(
          9738, [] { return (First()->flags & NF_SECTOR_LINK_MARK) != 0; }, Setter(&S::ComSel_SetNodeFlag31)),
      ModelSwitch(1066, NF_BACKGROUND),
      ModelSwitch(1075, NF_BILLBOARD),
      ModelSwitch(1135, NF_BILLBOARD_Z),
      ModelSwitch(1137, NF_MODEL_SWITCH),
      ModelSwitch(1142, NF_NO_DISTANCE_LIMIT),
  };
  // Building these combos reads the item groups at once, unlike the closures above, so it is
  // limited to selections with models.
  if (ED_SEL_GetKindMask() & KM_MODEL) AddItemControls(&controls);
  return controls;
}

}  // namespace prop
