/*
 * Builds the options page: a column of tab buttons, a panel for each entry of TABS, and one more
 * button that opens the account page. A panel reads the settings in its constructor and edits a
 * copy of its own; some changes are applied at once so that the player can see or hear them. OK
 * calls Store on the panels, then saves the profile and flushes the files, and closes the page
 * only if both succeed. The page's destructor calls Cancel on the panels however the page is
 * closed, so Cancel has to work after Store as well.
 */
#include "game/menus/options/options_page.h"

#include <utility>

#include "engine/sound/heard.h"
#include "game/core/game_flow.h"
#include "game/core/settings/known_settings.h"
#include "game/core/settings/profile_store.h"
#include "game/menus/multiplayer/account_page.h"
#include "game/menus/options/applied.h"
#include "game/menus/options/settings_form.h"
#include "game/menus/options/stored.h"
#include "game/players/player_props.h"
#include "game/weapons/weapon_system.h"

namespace {

// Works on a copy of the page's settings.
class c_OPT_TablePanel : public c_OPT_Panel {
 public:
  // The form keeps a pointer to the table member, and the handler keeps this, so the panel must
  // stay where it was built. ClearChanged comes after the values are copied in, so that filling
  // the table does not count as a change by the player.
  c_OPT_TablePanel(const s_GUI_CreateInfo& info, c_GMENU_Window& metrics, e_OPT_Page shown)
      : c_OPT_Panel(info, metrics), page(shown), form(Add<c_GMENU_SettingsForm>(nullptr, AREA)) {
    GAM_OPT_LoadPageDefinitions(page, &table);
    GAM_OPT_CopyPageValues(page, &table);
    table.ClearChanged();
    form->SetTable(&table);
    form->on_change = [this](u32 index) {
      GAM_OPT_ApplyItemAtOnce(page, table, index);
      UpdateStates();
    };
    UpdateStates();
  }

  void Store() override {
    if (table.changed) GAM_OPT_StorePageValues(page, &table);
  }

  // Reads the page's values afresh and applies the whole table, since single items are not checked
  // for what they have already applied. Without a change there is nothing to take back.
  void Cancel() override {
    if (!table.changed) return;
    GAM_OPT_CopyPageValues(page, &table);
    for (u32 i = 0; i < table.GetCount(); i++) GAM_OPT_ApplyItemAtOnce(page, table, i);
  }

 protected:
  e_OPT_Page page;
  s_OPT_Table table;
  c_GMENU_SettingsForm* form;

 private:
  // Runs after each change, not only at the start, because the state of an item is worked out from
  // the whole table: a new value in one row may enable or disable another.
  void UpdateStates() {
    for (u32 i = 0; i < table.GetCount(); i++) form->EnableSetting(i, GAM_OPT_GetItemState(page, table, i).enabled);
  }
};

class c_OPT_Video : public c_OPT_TablePanel {
 public:
  c_OPT_Video(const s_GUI_CreateInfo& info, c_GMENU_Window& metrics)
      : c_OPT_TablePanel(info, metrics, OPT_PAGE_VIDEO) {}
  // The textures are applied after the base has stored, and also when the table has no change, as
  // the check for one guards only the storing.
  void Store() override {
    c_OPT_TablePanel::Store();
    GM_flow->ApplyTextureOptions();
  }
  // Alt+Enter has no part in what waits for OK.
  void OnGuiMessage(u32 msg, GUI_PARAM, GUI_PARAM) override {
    s_OPT_Setting* const setting = table.Find(FULL_SCREEN.text);
    if (msg != GUI_MSG_TIMER || !setting) return;
    const bool now = OPT_IsOn(FULL_SCREEN);
    const t_OPT_Value value{.i = now};
    // Acts only when the mode has really switched since the last timer message. From false to
    // true, exchange returns false and the code goes on; at the next tick both are true and it
    // returns. A box that the player has ticked but not yet confirmed is therefore left alone in
    // between.
    if (std::exchange(was_full_screen, now) == now) return;
    setting->SetValues(&value);
    // The form names a control after its setting, so the same text finds both. The cast gives null
    // if there is no such check box.
    if (auto* const box = dynamic_cast<c_GUI_CheckBox*>(form->Find(FULL_SCREEN.text))) box->SetState(now);
  }

 private:
  static constexpr s_OPT_NameOf<bool> FULL_SCREEN = "opt.gfx.fullscreen";
  bool was_full_screen = OPT_IsOn(FULL_SCREEN);
};

class c_OPT_General : public c_OPT_TablePanel {
 public:
  c_OPT_General(const s_GUI_CreateInfo& info, c_GMENU_Window& metrics)
      : c_OPT_TablePanel(info, metrics, OPT_PAGE_GENERAL) {}
};

class c_OPT_Audio : public c_OPT_Panel {
 public:
  c_OPT_Audio(const s_GUI_CreateInfo& info, c_GMENU_Window& metrics) : c_OPT_Panel(info, metrics) {
    GUI_OPT_AUDIO_GetSettings(&audio);
    // The rows point into the audio member, so one loop can build the sliders and their handlers
    // can write straight to the right field.
    const struct {
      const char* name;
      u32 label;
      u32* value;
      float highest;
    } rows[] = {{"audio_music", TXT_MUSIC_VOLUME, &audio.music_volume, 100},
                {"audio_effects", TXT_EFFECTS_VOLUME, &audio.sfx_volume, 100},
                {"audio_speech", TXT_SPEECH_VOLUME, &audio.speech_volume, 100},
                {"audio_quality", TXT_SOUND_QUALITY, &audio.quality, 5}};
    auto* const form = Add<c_GMENU_Form>(nullptr, AREA);
    for (const auto& row : rows) {
      auto* const slider = new c_GUI_Slider(form->AddRow(row.name, row.label));
      slider->SetRange(0, row.highest, true);
      slider->SetValue(static_cast<float>(*row.value));
      // Although row is a reference, the capture copies the row itself, so the handler still has
      // its pointer after the local array is gone.
      slider->On(GUI_APP_SLIDER, [=, this] {
        *row.value = static_cast<u32>(slider->GetValue());
        changed = true;
        GAM_OPT_ApplyAudio(audio);
      });
    }
    if (!PLT_SND_why_silent.empty())
      AddLabel({9, 5 * GMENU_ROW, AREA.w - 18, 3 * GMENU_ROW}, GMENU_Format(TXT_NO_SOUND, PLT_SND_why_silent).c_str());
  }

  void Store() override {
    if (changed) GAM_REG_StoreAudioSettings(audio);
  }
  // Store leaves changed set, so after OK this reads the settings again and applies what it gets.
  // If the reading fails, nothing is applied.
  void Cancel() override {
    if (changed && GUI_OPT_AUDIO_GetSettings(&audio)) GAM_OPT_ApplyAudio(audio);
  }

 private:
  s_GUI_OPT_AUDIO_Settings audio;
  bool changed = false;
};

// A category is known to the player by the weapons in it.
class c_OPT_Inventory : public c_OPT_Panel {
 public:
  c_OPT_Inventory(const s_GUI_CreateInfo& info, c_GMENU_Window& metrics) : c_OPT_Panel(info, metrics) {
    list = Add<c_GUI_ListBox>("inventory_list", {0, 0, AREA.w, AREA.h - 32}, {}, TXT_INVENTORY_HINT);
    AddButton("inventory_up", {AREA.w - 232, AREA.h - 24, 112, 24}, TXT_MOVE_UP, TXT_INVENTORY_HINT,
              [this] { Move(-1); });
    AddButton("inventory_down", {AREA.w - 112, AREA.h - 24, 112, 24}, TXT_MOVE_DOWN, TXT_INVENTORY_HINT,
              [this] { Move(1); });
    // count goes in as the room in order and comes back as the number of entries read. On failure
    // order becomes empty, and the loop below then fills it with the categories by number. A
    // stored order of 2, 0 becomes 2, 0, 1, 3 and so on up to 15, before those without weapons are
    // dropped from the list.
    u32 count = CATEGORIES;
    order.resize(count);
    order.resize(GAM_OPT_GetInventorySettings(order.data(), &count) ? count : 0);
    for (u32 category = 0; category < CATEGORIES; category++)
      if (std::find(order.begin(), order.end(), category) == order.end()) order.push_back(category);
    std::erase_if(order, [](u32 category) { return NamesIn(category).empty(); });
    Fill(0);
  }

  // The game hides weapons of categories that the order lacks, so those without weapons now stand at its end.
  void Store() override {
    if (!changed) return;
    // The list on screen lacks the categories without weapons, so they are added again here. With
    // 3, 0, 1 on screen, 3, 0, 1, 2, 4 and so on up to 15 is stored. Nothing is added once there
    // are 16 entries.
    std::vector<u32> whole = order;
    for (u32 category = 0; category < CATEGORIES && whole.size() < CATEGORIES; category++)
      if (std::find(order.begin(), order.end(), category) == order.end()) whole.push_back(category);
    GAM_OPT_StoreInventorySettings(whole);
  }

 private:
  static constexpr u32 CATEGORIES = 16;

  // Joins the names of the weapons in this slot by commas, in the order of their ids. Types that
  // share a name give it once. An empty result means that the category has nothing to show.
  static std::u16string NamesIn(u32 category) {
    std::u16string names;
    for (u32 id = 0; id < WEAP_TYPES; id++) {
      const c_tweap* const type = GM_weapons.GetTweap(id);
      if (!type || type->slot != category || names.find(type->GetUserName()) != names.npos) continue;
      names += (names.empty() ? u"" : u", ") + std::u16string(type->GetUserName());
    }
    return names;
  }

  // Row n of the list always shows order[n]; Move relies on this when it takes a row number as an
  // index.
  void Fill(u32 selected) {
    list->Clear();
    for (const u32 category : order) list->AddItemW(NamesIn(category).c_str());
    list->SetSelected(selected, true);
  }

  void Move(i32 step) {
    // Adding -1 as unsigned wraps: from row 0 it gives 4294967295, which the check below refuses
    // just as it refuses a step past the last row. One comparison thus serves both ends, and an
    // empty list too.
    const u32 from = list->GetSelectedRow(), to = from + static_cast<u32>(step);
    if (from >= order.size() || to >= order.size()) return;
    std::swap(order[from], order[to]);
    changed = true;
    // The selection follows the category that was moved, so pressing the button again moves it
    // further.
    Fill(to);
  }

  c_GUI_ListBox* list;
  std::vector<u32> order;
  bool changed = false;
};

class c_OPT_Player : public c_OPT_Panel {
 public:
  // Each side must be read into chosen before AddLook runs, which compares the offered looks with
  // it and keeps pointers into it. LABELS goes in step with GM_PLPROP_KINDS by index. Nothing here
  // is applied before OK, so there is no Cancel.
  c_OPT_Player(const s_GUI_CreateInfo& info, c_GMENU_Window& metrics)
      : c_OPT_Panel(info, metrics), form(Add<c_GMENU_Form>(nullptr, AREA)) {
    constexpr u32 LONGEST_NAME = 23;
    constexpr u32 LABELS[] = {TXT_HEAD, TXT_HAT, TXT_HEAD_EQUIPMENT, TXT_VOICE};
    player_name = new c_GUI_EditBox(form->AddRow("player_name", TXT_PLAYER_NAME, TXT_PLAYER_NAME_HINT));
    player_name->SetMaxLength(LONGEST_NAME);
    player_name->SetTextA(GAM_PROFILE_ReadPlayer().c_str());
    for (u32 side = 0; side < std::size(chosen); side++) {
      chosen[side] = GAM_PROFILE_ReadSide(side);
      form->AddHeading(GMENU_Format(TXT_SIDE_LOOKS, side + 1));
      for (size_t i = 0; i < std::size(LABELS); i++) AddLook(side, GM_PLPROP_KINDS[i], LABELS[i]);
    }
  }

  void Store() override {
    GAM_PROFILE_WritePlayer(player_name->GetTextA());
    for (u32 side = 0; side < std::size(chosen); side++) GAM_PROFILE_WriteSide(side, chosen[side]);
  }

 private:
  // kind holds pointers to members: one picks the list that the side offers, the other the string
  // in chosen that the combo box writes to. The same code therefore serves head, hat, equipment
  // and voice.
  void AddLook(u32 side, const s_GM_PlPropKind& kind, u32 label) {
    const s_GM_PlPropList offered = GM_PLPROPS_GetSide(side)->*kind.list;
    std::string* const choice = &(chosen[side].*kind.choice);
    auto* const combo = new c_GUI_ComboBox(form->AddRow(FMT_Text("player_%s%u", kind.key, side).c_str(), label));
    // The first entry is selected as a fallback and a later match replaces it. If the stored name
    // is no longer offered, the first entry is shown, but the choice changes only through the
    // handler below.
    for (const s_GM_PlProp& prop : offered) {
      const u32 index = static_cast<u32>(combo->AddItemW(prop.text_id ? WTXT_Get(prop.text_id) : prop.text.c_str()));
      if (index == 0 || prop.internal_name == *choice) combo->Select(index);
    }
    combo->Enable(!offered.empty());
    combo->On(GUI_APP_COMBOSEL, [=] { *choice = offered[combo->GetSelected()].internal_name; });
  }

  c_GMENU_Form* form;
  c_GUI_EditBox* player_name;
  s_GM_PlayerSide chosen[2];
};

template <class T>
c_OPT_Panel* Make(const s_GUI_CreateInfo& info, c_GMENU_Screen& screen) {
  return new T(info, screen.GetWindow());
}

// The order here is the order of the tabs. The constructor pairs buttons and panels by position,
// so both must be made from this table in the same order.
constexpr struct {
  const char* name;
  u32 label;
  c_OPT_Panel* (*make)(const s_GUI_CreateInfo&, c_GMENU_Screen&);
} TABS[] = {
    {"opt_video", TXT_VIDEO, Make<c_OPT_Video>},
    {"opt_general", TXT_GENERAL, Make<c_OPT_General>},
    {"opt_audio", TXT_AUDIO, Make<c_OPT_Audio>},
    {"opt_controls", TXT_CONTROLS, GMENU_MakeControlsPanel},
    {"opt_inventory", TXT_INVENTORY, Make<c_OPT_Inventory>},
    {"opt_player", TXT_PLAYER, Make<c_OPT_Player>},
};

}  // namespace

// The account is a page of its own: it talks to the online service, and what it does holds at once.
c_OPT_Pages::c_OPT_Pages(c_GMENU_Screen& owner) : c_GMENU_Page(owner, "options_page", TXT_OPTIONS) {
  constexpr i32 TAB_STEP = 30;
  constexpr s_GUI_Rect TAB{GMENU_CONTENT.x, GMENU_CONTENT.y, 128, 26};
  std::vector<c_GUI_Button*> buttons;
  // The number of buttons so far sets the height: the first stands at 0, the third at 60.
  const auto add_tab = [&](const char* tab_name, u32 label) {
    buttons.push_back(AddButton(tab_name, TAB.Moved(0, TAB_STEP * static_cast<i32>(buttons.size())), label, {}, {}));
    buttons.back()->SetAlign(GUI_LEFT);
  };
  for (const auto& tab : TABS) add_tab(tab.name, tab.label);
  // Added after the tabs, so that the buttons before it keep the indices of TABS, and so that
  // buttons.back() below is this one. It has no panel.
  add_tab("opt_account", TXT_ONLINE_ACCOUNT);
  buttons.back()->On(GUI_APP_BUTTON, [this] { screen.Push<c_OPT_OnLineAccount>(); });

  const s_GUI_Rect place = c_OPT_Panel::AREA.Moved(GMENU_CONTENT.Right() - c_OPT_Panel::AREA.w, GMENU_CONTENT.y);
  for (const auto& tab : TABS) {
    panels.push_back(tab.make(Place(nullptr, place), screen));
    // The panel has just been added, so its index is the size less one: the first panel makes the
    // size 1 and takes button 0.
    tabs.Add(buttons[panels.size() - 1], panels.back());
  }
  AddBack(TXT_CANCEL);
  AddAction(0, "opt_ok", TXT_OK, [this] {
    for (c_OPT_Panel* const panel : panels) panel->Store();
    // The panels must have stored before the profile is saved. Flush stands first in the condition
    // below so that it runs even when the saving has failed. After a failure the page stays open
    // with its message.
    const bool kept = GAM_OPT_SaveProfileValues(GM_flow->GetProfileFolder());
    if (!GMENU_GetFileSystem()->Flush() || !kept) return Tell(TXT_OPTIONS, TXT_OPTIONS_NOT_KEPT);
    screen.Pop();
  });
}

// The panels are still used here, so they must not be destroyed before this body has run.
c_OPT_Pages::~c_OPT_Pages() {
  for (c_OPT_Panel* const panel : panels) panel->Cancel();
}
