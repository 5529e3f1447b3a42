/*
 * Builds the records by which the page drives its controls: a factory packs the closures that read
 * a value as text, show it, or carry the user's input back to the selection. Real, Whole and
 * ColourPart are layered on Edit, and Combo on Choice, so the scene is marked as changed in few
 * places. A getter that finds the entries unlike answers nothing, which becomes an empty text.
 * Type and TypeColour let a handler go through an edit's own setter instead of writing to the
 * nodes.
 */
#include "game/editor_tools/properties/controls.h"

#include "base/format.h"
#include "engine/desktop/controls.h"
#include "engine/render/scene_draw.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/colours.h"
#include "game/scene/nodes.h"

namespace prop {

namespace {

// A unit may follow the number.
bool BeginsWithNumber(const std::string& text) {
  float value = 0;
  // The second test admits text that the reader refuses as a whole but from which it has already
  // taken a number other than 0.
  return FMT_ReadFloat(text.c_str(), &value) || value != 0;
}

template <class T>
t_Text AsText(const char* format, t_Common<T> get) {
  return [=] {
    const std::optional<T> value = get();
    return value ? FMT_Text(format, *value) : "";
  };
}

// `set`, after which the scene counts as changed.
template <class SET>
auto Changing(SET set) {
  return [set](const auto& value) {
    set(value);
    ED_scene.MarkChanged();
  };
}

}  // namespace

void ShowRows(s_WND* combo, const t_Rows& rows, std::optional<i32> chosen) {
  LST_Clear(combo);
  for (const s_ED_NumberedName& row : rows) {
    const int at = LST_Add(combo, row.name.c_str(), row.id);
    // Ids may repeat, and then the first match stays selected. Without a chosen id no row matches,
    // so nothing is selected here.
    if (row.id == chosen && LST_Sel(combo) < 0) LST_SetSel(combo, at);
  }
}

s_Control Edit(int id, t_Text get, std::function<void(const std::string&)> set) {
  return {.id = id,
          .value = std::move(get),
          .show = [id](const std::string& text) { page.Show(id, text); },
          .apply = Changing(std::move(set))};
}

s_Control Real(int id, const char* format, t_Common<float> get, std::function<void(float)> set) {
  return Edit(id, AsText(format, std::move(get)), [set](const std::string& text) {
    if (BeginsWithNumber(text)) set(ED_TextToFloat(text));
  });
}

s_Control Whole(int id, t_Common<i32> get, std::function<void(i32)> set) {
  return Edit(id, AsText("%d", std::move(get)), [set](const std::string& text) {
    if (BeginsWithNumber(text)) set(ED_TextToInt(text));
  });
}

s_Control ColourPart(int id, t_Common<float> get, std::function<void(float)> set) {
  const auto shown = [get] {
    const std::optional<float> part = get();
    return Unless(!part, ED_ColourPartToInt(part.value_or(0)));
  };
  // The cast comes before the division, which in whole numbers would give 0 for anything from 0 to
  // 254; 51 becomes 0.2.
  return Whole(id, shown, [set](i32 part) { set(static_cast<float>(part) / 255); });
}

// `get` answers a button state: 0 for off, 1 for on, 2 for mixed. `show` asks it again rather than
// parse the text, and on a click just the state 1 counts as on.
s_Control Check(int id, std::function<int()> get, std::function<void(bool)> set) {
  return {.id = id,
          .value = [get] { return std::to_string(get()); },
          .show = [id, get](const std::string&) { CheckDlgButton(page.window, id, get()); },
          .command = Changing([id, set](u32) { set(IsDlgButtonChecked(page.window, id) == 1); })};
}

s_Control Choice(int id, t_Text value, std::function<void(s_WND*)> fill, std::function<void(s_WND*)> read) {
  const auto choose = [id, read](u32 code) {
    // A combo sends other notifications too, such as for opening its list; only a confirmed choice
    // may reach the nodes. Changing() would mark the scene for those as well, so the mark is set
    // by hand.
    if (!ChosenRow(id) || code != CBN_SELENDOK) return;
    read(page.Control(id));
    ED_scene.MarkChanged();
  };
  return {.id = id,
          .value = std::move(value),
          .show = [id, fill](const std::string&) { fill(page.Control(id)); },
          .command = choose};
}

// `set` can count on a number, as Choice has already returned when no row is selected.
s_Control Combo(int id, std::function<t_Rows()> rows, t_Common<i32> get, std::function<void(i32)> set) {
  return Choice(
      id, AsText("%d", get), [=](s_WND* combo) { ShowRows(combo, rows(), get()); },
      [=](s_WND*) { set(*ChosenRow(id)); });
}

std::function<t_Rows()> Names(std::vector<const char*> names) {
  return [names] {
    t_Rows rows;
    for (const char* name : names) rows.push_back({name, static_cast<i32>(rows.size())});
    return rows;
  };
}

s_Control Button(int id, std::function<void()> click) {
  return {.id = id, .command = [click](u32) { click(); }};
}

s_Control Label(int id, t_Text text) {
  return {.id = id, .value = std::move(text), .show = [id](const std::string& shown) {
            SetDlgItemText(page.window, id, shown.c_str());
          }};
}

s_Control List(int id, std::function<std::vector<std::string>()> rows) {
  // The rows joined to one text serve to notice a change; `show` fetches them again.
  const auto joined = [rows] {
    std::string all;
    for (const std::string& row : rows()) all += row + '\n';
    return all;
  };
  const auto show = [id, rows](const std::string&) {
    LST_Clear(page.Control(id));
    for (const std::string& row : rows()) LST_Add(page.Control(id), row.c_str());
  };
  return {.id = id, .value = joined, .show = show};
}

s_Control Swatch(int id, std::function<void(const s_ED_PickControls&)> pick, std::function<void()> choose) {
  return Button(id, [=] {
    const s_ED_PickControls parts = ED_GetSwatchControls(page.window, id);
    if (ED_IsShiftDown()) return pick(parts);
    if (choose) return choose();
    ED_PROPTAB_ChooseColorTriple(page.window, GetDlgCtrlID(parts.red), GetDlgCtrlID(parts.green),
                                 GetDlgCtrlID(parts.blue));
  });
}

void Type(int id, const std::string& text) { SetDlgItemText(page.window, id, text.c_str()); }

void TypeColour(int swatch, u32 bgr) {
  const s_ED_PickControls parts = ED_GetSwatchControls(page.window, swatch);
  // The lowest byte is red: 0x204080 types 128, 64 and 32.
  for (s_WND* edit : {parts.red, parts.green, parts.blue}) {
    SetWindowText(edit, std::to_string(bgr & 0xFF).c_str());
    bgr >>= 8;
  }
}

std::optional<i32> ChosenRow(int id) {
  const int row = LST_Sel(page.Control(id));
  return Unless(row < 0, static_cast<i32>(LST_Data(page.Control(id), row)));
}

std::vector<std::string> MarkedRows(int id) {
  std::vector<std::string> rows;
  s_WND* const list = page.Control(id);
  for (int row = 0; row < LST_Count(list); row++)
    if (LST_IsMarked(list, row)) rows.push_back(ED_ListText(list, row));
  return rows;
}

float DistanceFromCamera(const s_NOD* nod) { return ED_NOD_WorldPos(nod).Dist(REN_Get_REN_camera()->pos); }

std::vector<s_NOD*> Nodes() {
  std::vector<s_NOD*> nodes;
  // Entries without a node are left out, so the result may be shorter than the selection.
  for (const s_ED_SelItem& item : ED_selection.entries)
    if (s_NOD* nod = item.Node()) nodes.push_back(nod);
  return nodes;
}

}  // namespace prop
