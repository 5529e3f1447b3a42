// The events of the selected animation: their list and the dialog that changes one.
#include <algorithm>

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/desktop/controls.h"
#include "engine/files/ini.h"
#include "game/core/dialog.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor_tools/animation_editor/editor.h"

namespace {

// Lists the events of the selected animation and lets the user add, edit, delete or choose one.
// Events hold only numbers; their names come from an optional ini file, which is read anew for
// each filling of the list and each dialog. A confirmed change goes into the event and then
// through EventsChanged, which marks the animation, refills the list and saves. Choosing a row
// also moves the playback time to that event.
enum : int { ID_TAKE_TIME = 3, ID_TIME = 1053, ID_SOUND = 1055, ID_EVENT = 1056, ID_BONE = 1133 };

// A missing value gives 0, and a negative one becomes a large unsigned number: -1 turns into
// 4294967295.
u32 Number(const s_COM_IFB_Key& key, size_t place) {
  i32 number = 0;
  if (place < key.values.size()) FMT_ReadInt(key.values[place].c_str(), &number);
  return static_cast<u32>(number);
}

// One group of the settings: names for numbers.
struct s_Names {
  std::vector<s_COM_IFB_Key> keys;
  size_t numbers = 1;  // of a key's values

  s_Names(const s_COM_IFB& ini, const char* name, size_t count) : numbers(count) {
    // The first group of this name that has keys is taken. Without one there are no rows, and
    // NameOf answers with a question mark.
    for (const s_COM_IFB_Group& group : ini.groups)
      if (keys.empty() && COM_TXT_strings_same(group.name.c_str(), name)) keys = group.keys;
  }
  // Compares only as many values of a key as the group has numbers. An event type with the values
  // 3 and 4 is found by either, while the side of a bone is not compared.
  int Find(u32 number) const {
    for (size_t row = 0; row < keys.size(); row++)
      for (size_t place = 0; place < std::min(numbers, keys[row].values.size()); place++)
        if (Number(keys[row], place) == number) return static_cast<int>(row);
    return -1;
  }
  std::string NameOf(u32 number) const { return Find(number) < 0 ? "?" : keys[Find(number)].name; }
  void Offer(s_WND* combo, int row) const {
    for (const s_COM_IFB_Key& key : keys) LST_Add(combo, key.name.c_str());
    LST_SetSel(combo, row);
  }
  // The control's row serves as index into keys, so the control must hold just what Offer added,
  // in that order. Null means no selection, and Take then leaves that number of the event alone.
  const s_COM_IFB_Key* Chosen(s_WND* combo) const { return LST_Sel(combo) < 0 ? nullptr : &keys[LST_Sel(combo)]; }
};

struct s_Settings {
  s_Names events;  // a type for bones of the left side and one for the others
  s_Names sounds;
  s_Names bones;  // number and side
};

s_Settings ReadSettings() {
  s_COM_IFB ini;
  COM_IFB_InitOptional(&ini, "ini\\animeditor.ini");
  return {{ini, "events", 2}, {ini, "sounds", 1}, {ini, "bones", 1}};
}

struct s_EventDialog {
  s_ED_AnmEvent* event;  // written on OK only
  s_Settings names = ReadSettings();

  void Show(s_WND* dlg) const {
    names.events.Offer(GetDlgItem(dlg, ID_EVENT), names.events.Find(event->surface));
    names.sounds.Offer(GetDlgItem(dlg, ID_SOUND), names.sounds.Find(event->sound));
    // An unlisted type or sound leaves its control without a selection. An unlisted bone shows the
    // first row instead, and OK then writes that bone.
    names.bones.Offer(GetDlgItem(dlg, ID_BONE), std::max(names.bones.Find(event->bone), 0));
    ED_SetItemNumber(dlg, ID_TIME, "%2.4f", event->time);
    SetFocus(GetDlgItem(dlg, ID_EVENT));
  }

  void Take(s_WND* dlg) const {
    const s_COM_IFB_Key* const bone = names.bones.Chosen(GetDlgItem(dlg, ID_BONE));
    const bool left = bone && bone->values.size() > 1 && COM_TXT_strings_same(bone->values[1].c_str(), "left");
    if (bone) event->bone = Number(*bone, 0);
    if (const auto* sound = names.sounds.Chosen(GetDlgItem(dlg, ID_SOUND))) event->sound = Number(*sound, 0);
    // With a type of the values 3 and 4, a left bone gives 3 and another bone, or none, gives 4. A
    // type needs both values, since a missing one reads as 0.
    if (const auto* type = names.events.Chosen(GetDlgItem(dlg, ID_EVENT))) event->surface = Number(*type, left ? 0 : 1);
    // Past the last frame, unlooped playing would not reach the event. A time below 0.001 is
    // accepted here but becomes 0.1 when the animation is read again.
    event->time = std::clamp(ED_GetItemFloat(dlg, ID_TIME), 0.0f, ED_ANIMED_LastFrameTime());
  }
};

iptr ED_ANIMED_EventPropsDlgProc(s_WND* dlg, u32 message, uptr w, iptr l) {
  const auto* const dialog = GAM_DialogState<s_EventDialog>(dlg, message, l);
  if (message == WM_INITDIALOG) {
    dialog->Show(dlg);
    // 0 tells Windows to leave the focus where Show has put it.
    return 0;
  }
  if (message != WM_COMMAND) return 0;
  switch (LoWord(w)) {
    case IDOK:
      dialog->Take(dlg);
      EndDialog(dlg, IDOK);
      return 1;
    case IDCANCEL:
      EndDialog(dlg, 0);
      return 1;
    case ID_TAKE_TIME:
      ED_SetItemNumber(dlg, ID_TIME, "%2.4f", ED_animed.time);
      return 1;
    default:
      return 0;
  }
}

bool AskEvent(s_ED_AnmEvent* event) {
  s_EventDialog dialog{event};
  return ED_RunDialog("IDD_ED_ANIMED_EVENTPROPS", ED_ANIMED_EventPropsDlgProc, &dialog, ED_animed.window) == IDOK;
}

void EventsChanged() {
  // Must be set before the save, which returns at once for an unchanged animation.
  ED_animed.selected->changed = true;
  ED_ANIMED_FillEventList();
  ED_ANIMED_SaveEvents();
}

s_ED_AnmEvent* SelectedEvent() { return ED_animed.selected ? ED_animed.selected->SelectedEvent() : nullptr; }

}  // namespace

void ED_ANIMED_FillEventList() {
  s_WND* const list = GetDlgItem(ED_animed.window, ANIMED_ID_EVENTS);
  LST_Clear(list);
  if (!ED_animed.selected) return;
  const s_Settings names = ReadSettings();
  for (const s_ED_AnmEvent& event : ED_animed.selected->table.events)
    LST_Add(list, FMT_Text("%s | %s | %s", names.events.NameOf(event.surface), names.sounds.NameOf(event.sound),
                           names.bones.NameOf(event.bone))
                      .c_str());
  LST_SetSel(list, ED_animed.selected->selected_event);
}

void ED_ANIMED_AddEvent() {
  s_ED_AnmEvent event{.time = ED_animed.time};
  if (!ED_animed.selected || !AskEvent(&event)) return;
  ED_animed.selected->table.events.push_back(event);
  EventsChanged();
}

void ED_ANIMED_EditEvent() {
  // The dialog works on the event in the list itself, which is enough because it writes on OK
  // only.
  if (SelectedEvent() && AskEvent(SelectedEvent())) EventsChanged();
}

void ED_ANIMED_DeleteEvent() {
  if (!SelectedEvent() || !COM_question("Delete this event? The animation loses it in all levels.")) return;
  std::vector<s_ED_AnmEvent>& events = ED_animed.selected->table.events;
  *SelectedEvent() = events.back();
  // The last event has taken the place of the deleted one, so nothing is shifted but the order
  // changes: A, B, C without A becomes C, B, and C is now selected.
  events.pop_back();
  // Deleting the last row leaves the index past the end. With two events 1 becomes 0; with a
  // single one 0 becomes -1, which means no selection.
  if (!SelectedEvent()) ED_animed.selected->selected_event--;
  EventsChanged();
}

void ED_ANIMED_ChooseEvent() {
  if (!ED_animed.selected) return;
  ED_animed.selected->selected_event = LST_Sel(GetDlgItem(ED_animed.window, ANIMED_ID_EVENTS));
  // The time is now exactly the event's, so the next tick keeps this row selected even if another
  // event has the same time.
  if (SelectedEvent()) ED_ANIMED_SetTime(SelectedEvent()->time);
}
