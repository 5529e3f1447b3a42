// The options' tab for keys and mouse.
#include <algorithm>

#include "game/menus/options/applied.h"
#include "game/menus/options/options_page.h"
#include "game/menus/options/settings_form.h"
#include "game/menus/options/stored.h"

namespace {

// Edits go into `controls`, a copy that reaches the game in Store. `own` keeps the custom scheme's
// keys while another scheme is looked at.
class c_OPT_ControlsPanel : public c_OPT_Panel {
 public:
  c_OPT_ControlsPanel(const s_GUI_CreateInfo& info, c_GMENU_Screen& owner)
      : c_OPT_Panel(info, owner.GetWindow()), screen(owner) {
    constexpr i32 FORM_HEIGHT = 130, LIST_TOP = FORM_HEIGHT + GMENU_GAP / 2;
    constexpr u16 COLUMNS[] = {55, 45};
    // Loaded before the form is built, because the switches and sliders take their first state
    // from it.
    controls.Load();
    own.Load(OPT_OWN_KEYS);
    form = Add<c_GMENU_Form>(nullptr, {0, 0, AREA.w, FORM_HEIGHT});
    AddSchemes();
    AddSwitch("controls_mouse_look", TXT_MOUSE_LOOK, OPT_ITEM_MOUSE_LOOK);
    AddSwitch("controls_invert", TXT_INVERT_MOUSE, OPT_ITEM_INVERT);
    AddAmount("controls_mouse_speed", TXT_MOUSE_SPEED, OPT_ITEM_SENSITIVITY);
    AddAmount("controls_key_speed", TXT_KEY_LOOK_SPEED, OPT_ITEM_LOOK_FACTOR);

    list = Add<c_GUI_ListBox>("controls_list", {0, LIST_TOP, AREA.w, AREA.h - LIST_TOP}, TXT_BINDING_COLUMNS,
                              TXT_BINDINGS_HINT);
    list->SetColumns(COLUMNS, std::size(COLUMNS));
    // Rows follow the order of the actions, and ShowRow uses the row number as an index into them.
    // The list must therefore not be sorted. The item's id travels with the row as its data.
    for (const s_OPT_Action& action : GAM_OPT_GetActions())
      list->SetItemData(static_cast<u32>(list->AddItemW(u"")), action.item);
    // WaitForKey and Bind ask for the selected row without checking, so one is selected from the
    // start.
    list->SetSelected(0, true);
    list->On(GUI_APP_LISTPICK, [this] { WaitForKey(); });
    // An empty control takes the key away from the selected action.
    GUI_OnKey(list, GUI_KEY_DELETE, [this] { Bind({}); });
    ShowBindings();
  }

  void Store() override {
    controls.Store();
    // `own` is written just when it holds the custom scheme, so a preset can't replace the
    // player's keys.
    if (own.scheme == OPT_SCHEME_CUSTOM) own.Store(OPT_OWN_KEYS);
    GAM_OPT_ApplyControls(controls.items.data(), OPT_CONTROLS_ITEMS);
  }

 private:
  void AddSchemes() {
    // Room for more than the five schemes there are, so the answer needs no check.
    u32 ids[8], count = std::size(ids);
    GAM_OPT_GetControlSchemes(ids, &count);
    schemes = new c_GUI_ComboBox(form->AddRow("controls_scheme", TXT_SCHEME));
    // Scheme ids run from 0 in the order of the rows. That is why the selected row can be passed
    // to ChooseScheme as the id.
    for (u32 i = 0; i < count; i++) schemes->AddItemW(GAM_OPT_GetControlSchemeName(ids[i]));
    schemes->On(GUI_APP_COMBOSEL, [this] { ChooseScheme(schemes->GetSelected()); });
  }

  // The player's own keys come back after a look at the other schemes.
  void ChooseScheme(u32 scheme) {
    // Saved before SetScheme changes `controls`. Choosing the custom scheme again while it is
    // active loses nothing: the keys are copied out and straight back.
    if (controls.scheme == OPT_SCHEME_CUSTOM) own = controls;
    controls.SetScheme(scheme);
    if (scheme == OPT_SCHEME_CUSTOM)
      for (const s_OPT_Action& action : GAM_OPT_GetActions()) controls[action.item] = own[action.item];
    ShowBindings();
  }

  void AddSwitch(const char* control_name, u32 label, u32 item) {
    auto* const box = new c_GUI_CheckBox(form->AddRow(control_name, label));
    box->SetState(controls[item].number != 0);
    // Box and item are captured by value, since both are locals that end with this method.
    box->On(GUI_APP_CHECKBOX, [=, this] { controls[item].number = static_cast<i32>(box->GetState()); });
  }

  void AddAmount(const char* control_name, u32 label, u32 item) {
    auto* const slider = new c_GUI_Slider(form->AddRow(control_name, label));
    slider->SetValue(controls[item].amount);
    slider->On(GUI_APP_SLIDER, [=, this] { controls[item].amount = slider->GetValue(); });
  }

  void ShowRow(u32 row, const char16_t* key) {
    const s_OPT_Action& action = GAM_OPT_GetActions()[row];
    // The tab divides the text between the list's two columns.
    list->SetItemText(row, (GMENU_Format(action.text, action.text_argument) + u"\t" + key).c_str());
  }

  void ShowBindings() {
    schemes->Select(controls.scheme);
    for (u32 row = 0; row < list->GetCount(); row++) {
      char16_t key[64];
      // An action without a key, or with one that has no name, shows a dash.
      ShowRow(row, INP_UC_GetNameW(&controls[list->GetItemData(row)].control, key, std::size(key)) ? key : u"-");
    }
  }

  void WaitForKey() {
    ShowRow(list->GetSelectedRow(), WTXT_Get(TXT_PRESS_KEY));
    // The prompt stays in the row until a control is pressed. Escape and the console keys bind
    // nothing, and ShowBindings then puts the old text back. The row is read again in Bind, so the
    // key goes to the row selected at that time.
    screen.CaptureControl([this](const s_GMENU_BoundControl& pressed) {
      constexpr u32 NOT_FOR_ACTIONS[] = {KEY_ESCAPE, KEY_GRAVE, KEY_F12};  // the last two open the console
      if (pressed.device == INP_DEV_KEYBOARD && std::ranges::count(NOT_FOR_ACTIONS, pressed.key)) return ShowBindings();
      Bind({static_cast<u8>(pressed.device), 0, static_cast<u8>(pressed.key), 0});
    });
  }

  void Bind(s_INP_UniControl control) {
    // Must come before the binding, as it searches the bindings as they were for the action that
    // holds the key.
    TellWhoLoses(control);
    controls.Bind(list->GetItemData(list->GetSelectedRow()), control);
    ShowBindings();
  }

  void TellWhoLoses(s_INP_UniControl control) {
    char16_t key[64];
    for (const s_OPT_Action& action : GAM_OPT_GetActions()) {
      const s_INP_UniControl& other = controls[action.item].control;
      // Passes over the row being bound, an empty control, other keys and keys without a name.
      // Binding a key to the action that already has it therefore brings no message.
      if (action.item == list->GetItemData(list->GetSelectedRow()) || !control.device ||
          other.device != control.device || other.code != control.code ||
          !INP_UC_GetNameW(&control, key, std::size(key)))
        continue;
      const std::u16string loser = GMENU_Format(action.text, action.text_argument);
      GUI_MessageBoxW(this, WTXT_Get(TXT_CONTROLS), GMENU_Format(TXT_KEY_TAKEN, key, loser).c_str(), GUI_MB_OK,
                      nullptr);
    }
  }

  c_GMENU_Screen& screen;
  s_OPT_Controls controls, own;
  c_GMENU_Form* form;
  c_GUI_ComboBox* schemes;
  c_GUI_ListBox* list;  // one row is always selected
};

}  // namespace

c_OPT_Panel* GMENU_MakeControlsPanel(const s_GUI_CreateInfo& info, c_GMENU_Screen& screen) {
  return new c_OPT_ControlsPanel(info, screen);
}
