/*
 * Builds a filter panel from a text definition and tests servers against what the player sets in
 * it. BuildRows goes through the definition twice, first for value rows and then for check boxes,
 * and each line it recognises adds an editor that owns its widget's condition. A condition loads
 * its stored value when it is made. A change in a widget is copied into the condition before the
 * panel sends GMENU_APP_FILTER, so a TestAll made in answer already sees the new value. Values are
 * written back only in the panel's destructor.
 */
#include "game/menus/multiplayer/filters.h"

#include <span>

#include "game/core/system/strings.h"
#include "game/gui/edit.h"
#include "game/menus/multiplayer/host_list.h"
#include "game/net/core/join.h"
#include "game/net/rules/map_modes.h"
#include "game/net/rules/maps.h"

namespace EnumFilter {

bool DataAccess::StoreText(const std::string& text) const {
  return GMENU_SaveDir_WriteText(directory.c_str(), name.c_str(), text);
}
bool DataAccess::StoreInt(i32 value) const { return GMENU_SaveDir_WriteInt(directory.c_str(), name.c_str(), value); }

bool DataAccess::LoadText(std::string* out) const {
  const std::optional<s_GMENU_SaveFile> stored = GMENU_SaveDir_Open(directory.c_str(), name.c_str());
  if (stored) *out = *stored;
  return stored.has_value();
}

bool DataAccess::LoadInt(i32* out) const {
  const std::optional<i32> stored = GMENU_SaveDir_ReadInt(directory.c_str(), name.c_str());
  if (stored) *out = *stored;
  return stored.has_value();
}

namespace {

// Holds one value together with the place where it is stored and the function that tests a server
// with it. T is int or std::string here; if constexpr picks the matching store and load calls, so
// another type would have to fit the text branch.
template <class T>
class Condition_T final : public Condition {
 public:
  using t_Test = bool (*)(const c_GMENU_Host& host, const T& value);
  Condition_T(T by_default, DataAccess place, t_Test passes)
      : value(by_default), initial(by_default), storage(std::move(place)), test(passes) {
    // Must run after the members are set: value already holds the default, and loading leaves it
    // alone when nothing is stored.
    Load();
  }

  bool Test(const c_GMENU_Host& host) const override { return test(host, value); }
  void Store() const override {
    if constexpr (std::is_same_v<T, int>)
      storage.StoreInt(value);
    else
      storage.StoreText(value);
  }
  void Load() override {
    if constexpr (std::is_same_v<T, int>)
      storage.LoadInt(&value);
    else
      storage.LoadText(&value);
  }

  // value is what is tested and stored; initial stays as it was built, so that a reset can return
  // to it.
  T value, initial;

 private:
  DataAccess storage;
  t_Test test;
};

// ---- the kinds of conditions ----

constexpr i32 UNKNOWN = -1;
// Stands in the list of game types like a real one and is stored the same way, so "no restriction"
// needs no separate flag.
constexpr const char* ALL_GAME_TYPES = "_all_";
using t_Host = const c_GMENU_Host&;

// A server without a ping passes, as it may just not have been measured. With highest at 100, a
// ping of 100 passes and 101 does not.
bool Condition_Ping(t_Host host, const int& highest) {
  const i32 ping = host.GetValue("ping", UNKNOWN);
  return ping == UNKNOWN || ping <= highest;
}

// Unlike an unknown ping, an unknown player count fails, even when fewest is 0.
bool Condition_PlayerCount(t_Host host, const int& fewest) {
  const i32 players = host.GetValue("numplayers", UNKNOWN);
  return players != UNKNOWN && players >= fewest;
}

// Missing numbers count as -1. A server that tells neither number fails, since -1 < -1 is false; 7
// of 8 players passes and 8 of 8 fails.
bool Condition_NotFull(t_Host host, const int& on) {
  return !on || host.GetValue("numplayers", UNKNOWN) < host.GetValue("maxplayers", UNKNOWN);
}

// A missing or unreadable password key counts as 0, so such a server is taken as unlocked.
bool Condition_Unlocked(t_Host host, const int& on) { return !on || host.GetValue("password", 0) == 0; }
// The numbers are compared as text. A server without the key gives an empty text, which equals no
// number, and is left out while the box is on.
bool Condition_Compatible(t_Host host, const int& on) {
  return !on || host.GetText("uver") == std::to_string(GNT_shared_number);
}

// Named arrays, because a string literal cannot be a template argument.
constexpr char DEDICATED_KEY[] = "dedic", VIETNAM_KEY[] = "vietnam";
// One test for the keys that are plain switches. A server that does not send the key counts as 0
// and fails while the box is on.
template <const char* KEY>
bool Condition_UniversalBool(t_Host host, const int& on) {
  return !on || host.GetValue(KEY, 0) > 0;
}

bool Condition_GameType(t_Host host, const std::string& type) {
  return type == ALL_GAME_TYPES || (host.HasKey("gametype") && host.GetText("gametype") == type);
}

// Ties a word of the definition to its texts, its stored value and its test. The token also
// becomes the name of the control.
struct s_RowKind {
  const char *token, *storage;
  u32 label;  // its hint follows it
  Condition_T<int>::t_Test test;
  i32 step = 0;
};
constexpr s_RowKind NUMBER_ROWS[] = {{"ping", "ping", 1410, Condition_Ping, 10},
                                     {"number_of_players", "player-count", 1435, Condition_PlayerCount, 1}};
// The second name in each row is the key of the stored value: changing it loses what players have
// set. The one called "server-full" holds 1 when full servers are hidden.
constexpr s_RowKind CHECK_BOX_ROWS[] = {
    {"dedicated_server", "dedicated-server", 1420, Condition_UniversalBool<DEDICATED_KEY>},
    {"vietnam_mode", "vietnam-mode", 1424, Condition_UniversalBool<VIETNAM_KEY>},
    {"opened_server", "opened-server", 1426, Condition_Unlocked},
    {"compatible_server", "compatible-server", 1428, Condition_Compatible},
    {"server_not_full", "server-full", 1422, Condition_NotFull}};

// ---- their controls ----

template <class T, class Widget>
class Editor : public ConditionObject {
 public:
  const Condition& GetCondition() const override { return condition; }
  // Changes the condition and the widget but does not call NotifyApp, so that the panel can report
  // a reset of all rows once.
  void ResetToDefault() override {
    condition.value = condition.initial;
    ShowValue();
  }

 protected:
  // The handler keeps a pointer to this editor, which therefore must not move. The panel holds
  // editors by unique_ptr, so growth of its vector leaves them in place.
  Editor(c_GUIM_EnumFilter* panel, const s_GUI_CreateInfo& info, Condition_T<T> edited, u32 msg)
      : condition(std::move(edited)), widget(new Widget(info)) {
    widget->On(msg, [this, panel] {
      condition.value = ReadValue();
      panel->NotifyApp(GMENU_APP_FILTER, 0, 0);
    });
  }
  // Not called by the constructor above, where the derived part does not exist yet; each derived
  // constructor calls it once its own widget is ready.
  virtual void ShowValue() = 0;
  virtual T ReadValue() const = 0;

  Condition_T<T> condition;
  Widget* widget;
};

class NumEdit final : public Editor<int, c_GUI_NumberEdit> {
 public:
  // The parameters go in before ShowValue, because that reads the number back from the widget,
  // which must know its range by then.
  NumEdit(c_GUIM_EnumFilter* panel, const s_GUI_CreateInfo& info, Condition_T<int> edited, const i32 params[7])
      : Editor(panel, info, std::move(edited), GUI_APP_NUMBER) {
    widget->SetParams(params);
    ShowValue();
  }

 private:
  // The servers are tested with the number that the player sees, also when the stored one is outside the range.
  void ShowValue() override {
    widget->SetValue(condition.value);
    condition.value = ReadValue();
  }
  int ReadValue() const override { return widget->GetValue(); }
};

class CheckBox final : public Editor<int, c_GUI_CheckBox> {
 public:
  CheckBox(c_GUIM_EnumFilter* panel, const s_GUI_CreateInfo& info, Condition_T<int> edited)
      : Editor(panel, info, std::move(edited), GUI_APP_CHECKBOX) {
    ShowValue();
  }

 private:
  // Any stored number except 0 shows as on. Reading gives 1 or 0, and the tests only distinguish
  // zero from the rest.
  void ShowValue() override { widget->SetState(condition.value != 0); }
  int ReadValue() const override { return widget->GetState() == c_GUI_CheckBox::ON; }
};

// Offers a fixed set of values. Widget rows are added in the order of items, so a row number is
// also an index into items; sorting only one of them would pair titles with wrong values.
template <class T>
class ComboBox final : public Editor<T, c_GUI_ComboBox> {
 public:
  struct s_Item {
    std::u16string shown;
    T value;
  };
  ComboBox(c_GUIM_EnumFilter* panel, const s_GUI_CreateInfo& info, Condition_T<T> edited, std::vector<s_Item> offered)
      : Editor<T, c_GUI_ComboBox>(panel, info, std::move(edited), GUI_APP_COMBOSEL), items(std::move(offered)) {
    constexpr u32 DROP_ROWS = 10;
    this->widget->SetDropRows(DROP_ROWS);
    for (const s_Item& item : items) this->widget->AddItemW(item.shown.c_str());
    ShowValue();
    // A stored value may no longer be offered, for example a game type that is gone. The default
    // is then taken, which must itself be among the items.
    if (this->widget->GetSelected() == GUI_NO_ROW) this->ResetToDefault();
  }

 private:
  void ShowValue() override {
    const auto found =
        std::find_if(items.begin(), items.end(), [&](auto& i) { return i.value == this->condition.value; });
    // For a value that is not found this is items.size(), one past the last row: with four items
    // 4, where the rows are 0 to 3.
    this->widget->Select(static_cast<u32>(found - items.begin()));
  }
  // Needs a selected row, as the index is not checked here.
  T ReadValue() const override { return items[this->widget->GetSelected()].value; }

  std::vector<s_Item> items;
};

// ---- the definition ----

std::vector<std::string> Split(std::string_view text, const char* separators) {
  std::vector<std::string> parts;
  // Runs of separators are skipped as one, so no part is ever empty: " ping  0 300" gives "ping",
  // "0" and "300". For the last part end is npos; substr then takes the rest, and the next search
  // ends the loop.
  for (size_t begin = text.find_first_not_of(separators); begin != text.npos;) {
    const size_t end = text.find_first_of(separators, begin);
    parts.emplace_back(text.substr(begin, end - begin));
    begin = text.find_first_not_of(separators, end);
  }
  return parts;
}

// Gives otherwise both when the line is too short and when the word does not convert; the
// converter answers 0 for success.
i32 Number(const std::vector<std::string>& line, size_t index, i32 otherwise) {
  i32 value = 0;
  return index < line.size() && !W_STR_ToInt(&value, line[index].c_str()) ? value : otherwise;
}

// Null means that the word belongs to another kind of row or to none, which the callers take as a
// line to skip. The tables are constant, so the pointer stays valid.
const s_RowKind* FindKind(std::span<const s_RowKind> kinds, const std::string& token) {
  const auto found = std::find_if(kinds.begin(), kinds.end(), [&](const s_RowKind& k) { return token == k.token; });
  return found == kinds.end() ? nullptr : &*found;
}

enum : u32 { TEXT_HEADER = 1400, TEXT_RESET = 1401, TEXT_ALL = 1414 };

}  // namespace
}  // namespace EnumFilter

using namespace EnumFilter;

// The list's name is part of the directory, so each list keeps filters of its own. The definition
// must not be null, since it is read as a string_view.
c_GUIM_EnumFilter::c_GUIM_EnumFilter(const s_GUI_CreateInfo& info, c_GMENU_Window& metrics, const char* list,
                                     const char* definition)
    : c_GUI_AppObject(info), window(metrics), directory(FMT_Text("join\\%s\\filters", list)) {
  const i32 height = static_cast<i32>(window.LinesHeight(2));
  new GMenuGui::c_Caption({.parent = this, .rect = {0, 0, rect.w, height}, .text = WTXT_Get(TEXT_HEADER)});
  BuildRows(definition);
}

c_GUIM_EnumFilter::~c_GUIM_EnumFilter() {
  for (const auto& object : objects) object->Store();
}

// Neighbouring rows share a line of pixels.
void c_GUIM_EnumFilter::BuildRows(const char* definition) {
  std::vector<t_Tokens> lines;
  for (const std::string& line : Split(definition, "\r\n")) lines.push_back(Split(line, " \t"));
  // Lines with only blanks have no words. They must go, because both Add functions read line[0]
  // unchecked.
  std::erase_if(lines, [](const t_Tokens& line) { return line.empty(); });

  const i32 height = static_cast<i32>(window.LinesHeight(1)), indent = style.Line() / 2;
  // Starts on the last pixel line of the caption. With a height of 20, each added row moves the
  // next one down by 19; lines that add nothing leave no gap.
  s_GUI_Rect row{0, static_cast<i32>(window.LinesHeight(2)) - 1, rect.w, height};
  for (const t_Tokens& line : lines)
    if (AddValueRow(line, row)) row.y += height - 1;

  // Takes all the height that the value rows leave. Check boxes and the reset button are its
  // children, so their places count from its corner and not from the panel's.
  auto* const frame = new c_GUI_Background({.parent = this, .rect = {0, row.y, rect.w, rect.h - row.y}});
  // Without any rows there is nothing to reset, and reset_button stays null.
  if (lines.empty()) return;
  row = {indent, indent, rect.w - 2 * indent, height};
  for (const t_Tokens& line : lines)
    if (AddCheckBoxRow(line, frame, row)) row.y += height - 1;

  const i32 w = style.Get(GUI_ST_BUTTONW), h = style.Get(GUI_ST_BUTTONH);
  reset_button = new c_GUI_Button({.parent = frame,
                                   .rect = {rect.w - indent - w, frame->GetArea().h - indent - h, w, h},
                                   .text = WTXT_Get(TEXT_RESET),
                                   .hint = WTXT_Get(TEXT_RESET + 1),
                                   .name = "filter_reset"});
}

// Makes the label in the left two thirds and answers where the control goes. The two share a pixel
// column: in a row 300 wide the label takes 200, and the control starts at 199 with a width of
// 101, ending at 300.
s_GUI_CreateInfo c_GUIM_EnumFilter::AddLabel(const s_GUI_Rect& row, u32 label, const char* control_name) {
  const i32 split = row.w * 2 / 3;
  auto* const frame = new c_GUI_Background({.parent = this, .rect = {0, row.y, split, row.h}});
  new c_GUI_StaticText({.parent = frame, .rect = frame->GetArea().Inset(style.Line() / 2, 0), .text = WTXT_Get(label)});
  return {.parent = this,
          .rect = {split - 1, row.y, row.w - split + 1, row.h},
          .hint = WTXT_Get(label + 1),
          .name = control_name};
}

bool c_GUIM_EnumFilter::AddValueRow(const t_Tokens& line, const s_GUI_Rect& row) {
  if (line[0] == "game_type") {
    // "All" comes first and is always there, so the default can be selected even when no map modes
    // are known.
    std::vector<ComboBox<std::string>::s_Item> items = {{WTXT_Get(TEXT_ALL), ALL_GAME_TYPES}};
    for (const s_GM_MapMode& mode : GMENU_map_modes.modes)
      items.push_back({GM_MP_maps.GetModeTitle(mode.name), mode.name});
    Condition_T<std::string> condition(ALL_GAME_TYPES, {directory, "game-type"}, Condition_GameType);
    objects.push_back(
        std::make_unique<ComboBox<std::string>>(this, AddLabel(row, TXT_GAME_TYPE, "game_type"), condition, items));
    return true;
  }
  const s_RowKind* const kind = FindKind(NUMBER_ROWS, line[0]);
  if (!kind) return false;
  constexpr i32 USUAL_HIGHEST = 500;
  // The words after the kind are lowest, highest and initial value: "ping 0 300 200" allows 0 to
  // 300 and starts at 200. "ping" alone gives 0, 500 and 500.
  const i32 lowest = Number(line, 1, 0), highest = Number(line, 2, USUAL_HIGHEST);
  const i32 initial = Number(line, 3, USUAL_HIGHEST);
  const i32 params[] = {1, 2, lowest, highest, initial, kind->step, kind->step};
  Condition_T<int> condition(initial, {directory, kind->storage}, kind->test);
  objects.push_back(std::make_unique<NumEdit>(this, AddLabel(row, kind->label, kind->token), condition, params));
  return true;
}

bool c_GUIM_EnumFilter::AddCheckBoxRow(const t_Tokens& line, c_GUI_BasicObject* frame, const s_GUI_Rect& row) {
  const s_RowKind* const kind = FindKind(CHECK_BOX_ROWS, line[0]);
  if (!kind) return false;
  const s_GUI_CreateInfo info{frame, row, nullptr, WTXT_Get(kind->label), WTXT_Get(kind->label + 1), kind->token};
  // The word after the kind is the default state, as in "vietnam_mode 1" for on; without it the
  // box starts off.
  Condition_T<int> condition(Number(line, 1, 0), {directory, kind->storage}, kind->test);
  objects.push_back(std::make_unique<CheckBox>(this, info, condition));
  return true;
}

// Stops at the first condition that fails. A panel without conditions lets every server through.
// The host must not be null.
bool c_GUIM_EnumFilter::TestAll(const c_GMENU_Host* host) const {
  return std::all_of(objects.begin(), objects.end(),
                     [&](const auto& object) { return object->GetCondition().Test(*host); });
}

// Sends no message itself; the reset button's handler does so after the last control is reset.
void c_GUIM_EnumFilter::ResetAll() {
  for (const auto& object : objects) object->ResetToDefault();
}

bool c_GUIM_EnumFilter::OnChildMessage(c_GUI_BasicObject* child, u32 msg, GUI_PARAM, GUI_PARAM) {
  if (child != reset_button || msg != GUI_APP_BUTTON) return false;
  ResetAll();
  NotifyApp(GMENU_APP_FILTER, 0, 0);
  return true;
}
