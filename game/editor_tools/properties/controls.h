// The controls of the properties page, each described by how it reads the selection and how it changes it. The page
// shows a control anew whenever its value changes, so no handler fills another control.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "game/editor/selection/selection_properties.h"
#include "game/editor_tools/colour_controls.h"
#include "game/editor_tools/property_page.h"
#include "game/scene/entity_list.h"
#include "game/scene/sound/sound_presets.h"

namespace prop {

using t_Text = std::function<std::string()>;
using t_Rows = std::vector<s_ED_NumberedName>;
template <class T>
using t_Common = std::function<std::optional<T>()>;  // nothing when the entries differ

struct s_Control {
  int id = 0;
  t_Text value{};                                   // whatever it shows
  std::function<void(const std::string&)> show{};   // of that value
  std::function<void(const std::string&)> apply{};  // edits: the user's text
  std::function<void(u32 code)> command{};
  std::function<bool()> enabled{};
  bool live = false;  // applied while it is typed

  s_Control Live() && {
    live = true;
    return std::move(*this);
  }
  s_Control EnabledIf(std::function<bool()> test) && {
    enabled = std::move(test);
    return std::move(*this);
  }
};
using t_Controls = std::vector<s_Control>;

// These mark the scene as changed when they set. Text that is no number sets nothing.
s_Control Edit(int id, t_Text get, std::function<void(const std::string&)> set);
s_Control Real(int id, const char* format, t_Common<float> get, std::function<void(float)> set);
s_Control Whole(int id, t_Common<i32> get, std::function<void(i32)> set);
s_Control ColourPart(int id, t_Common<float> get, std::function<void(float)> set);  // 0..1, shown as 0..255
s_Control Check(int id, std::function<int()> get, std::function<void(bool)> set);
// Rows are known by their numbers. `set` may refuse a choice.
s_Control Combo(int id, std::function<t_Rows()> rows, t_Common<i32> get, std::function<void(i32)> set);
// A combo that its owner fills and reads; it is filled anew when `value` changes, and after each choice.
s_Control Choice(int id, t_Text value, std::function<void(s_WND*)> fill, std::function<void(s_WND*)> read);
std::function<t_Rows()> Names(std::vector<const char*>);  // numbered from 0

s_Control Button(int id, std::function<void()> click);
s_Control Label(int id, t_Text);
s_Control List(int id, std::function<std::vector<std::string>()> rows);
// A click with Shift takes the colour from the view by `pick`; else `choose`, or the colour dialog, fills the edits.
s_Control Swatch(int id, std::function<void(const s_ED_PickControls&)> pick, std::function<void()> choose = nullptr);

// ---- for the handlers ----

extern c_ED_PropertyPage page;
void Type(int id, const std::string& text);  // as the user would; applied when the handler returns
void TypeColour(int swatch, u32 bgr);
std::optional<i32> ChosenRow(int combo);  // its number
void ShowRows(s_WND* combo, const t_Rows&, std::optional<i32> chosen);
void Place(t_Controls);  // while the page opens; those out of sight are dropped
std::vector<std::string> MarkedRows(int list);
float DistanceFromCamera(const s_NOD*);
void RenameFirstEntity(const std::string&);  // with a number when the name is taken

inline bool IsSingle() { return ED_selection.entries.size() == 1; }
inline s_NOD* First() { return ED_selection.GetFirstNode(); }
template <class T>
T& DataOf(const s_NOD* nod) {
  return *static_cast<T*>(nod->data);
}
std::vector<s_NOD*> Nodes();  // of all entries

template <class T>
std::optional<T> Unless(bool mixed, T value) {
  return mixed ? std::nullopt : std::optional<T>(value);
}
// Wraps getters that answer a negative number when the entries differ.
template <class T>
t_Common<T> NotNegative(T (c_ED_SelectionProperties::*get)() const) {
  return [get] {
    const T value = (ED_selection.*get)();
    return Unless(value < 0, value);
  };
}
// Wraps getters that answer whether the entries agree.
template <class T, class V>
t_Common<T> Agreed(bool (c_ED_SelectionProperties::*get)(V*) const) {
  return [get] {
    V value{};
    const bool same = (ED_selection.*get)(&value);
    return Unless<T>(!same, value);
  };
}
template <class V>
auto Setter(void (c_ED_SelectionProperties::*set)(V)) {
  return [set](auto value) { (ED_selection.*set)(static_cast<V>(value)); };
}
inline u32 WithBits(u32 word, u32 bits, bool on) { return on ? word | bits : word & ~bits; }

// ---- the controls of all kinds of nodes; only those on the page are ever asked ----

t_Controls EntityControls();
t_Controls ObjectControls();
t_Controls LightControls();
t_Controls MarkerControls();
t_Controls SectorControls();
t_Controls PortalControls();
t_Controls VolumeControls();
t_Controls MultiplayerControls();

void StartLodPreview();
void EndLodPreview();
constexpr int SPIN_RADIUS = 1274;
void StartValueDrag();
void EndValueDrag();

}  // namespace prop

void ED_SNDSEC_PropsHandler();            // places the controls of special objects
bool ED_SpecialObj_PropsHandler(uptr w);  // their buttons; false = the command is none of these

iptr ED_PROPTAB_ValueDragProc(s_WND*, u32 message, uptr w, iptr l);  // of the arrows; the page passes their clicks on
