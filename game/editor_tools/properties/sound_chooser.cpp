// The game's sounds in groups, each played when it is clicked.
#include "engine/core/text_helpers.h"
#include "engine/desktop/controls.h"
#include "engine/files/ini.h"
#include "game/core/dialog.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor_tools/mp_limits.h"
#include "game/editor_tools/properties/choosers.h"
#include "game/editor_tools/property_page.h"
#include "game/editor_tools/sound_preview.h"
#include "game/scene/sound/sound_database.h"

namespace {

enum : int { LIST_GROUPS = 1244, LIST_SOUNDS = 1245, TEXT_ID = 1434 };

// Remembered while the program runs, so the chooser reopens where it was left. Negative if nothing
// was selected at the time.
int last_group, last_sound;  // rows

// Lives on the stack of ED_PROPTAB_ChooseSoundGroup while the dialog runs. `chosen` is filled only
// when End accepts the choice.
struct s_Chooser {
  s_COM_IFB groups;
  c_ED_SoundPreview preview;
  s_ED_NumberedName chosen;
};

// The sound has no place and yields to no other.
constexpr u32 PLAY_FLAGS = SNDS_OWN_VOLUME | SNDS_PRIORITY;
bool ED_SNDGRP_PlayerCallback(u32 query, void* preview, uintptr_t turn, s_SNDS_CBOut* out) {
  constexpr float LOUDEST = 100;
  // Answers the question of volume itself and leaves to the preview whether the sound goes on.
  // There may be no `out` to write to.
  if (out && query & SNDS_ASK_VOLUME) out->volume = LOUDEST;
  return c_ED_SoundPreview::MayGoOn(query, preview, turn);
}

void ListSounds(s_WND* dialog, const s_COM_IFB& groups) {
  s_WND* const list = GetDlgItem(dialog, LIST_SOUNDS);
  LST_Clear(list);
  const int row = LST_Sel(GetDlgItem(dialog, LIST_GROUPS));
  if (row < 0) return;
  // The row serves as an index, so the list must keep the order in which Start added the groups.
  const s_COM_IFB_Group& group = groups.groups[static_cast<size_t>(row)];
  // The keys of this group are ignored: its sounds come from the sound database file. If that
  // cannot be loaded, the list stays empty.
  if (!COM_TXT_strings_same(group.name.c_str(), "custom")) {
    // The key's name is the ID and its first value the label: 17 = Creak adds "Creak" with 17 as
    // the row's data. Keys without a value are skipped.
    for (const s_COM_IFB_Key& key : group.keys)
      if (!key.values.empty()) LST_Add(list, key.values[0].c_str(), ED_TextToInt(key.name));
  } else if (s_ED_SndDb own; ED_SND_LoadDb(ED_SND_GetDbFile().c_str(), &own)) {
    for (const s_ED_SndSingle& sound : own.singles) LST_Add(list, sound.name.c_str(), sound.id);
    for (const s_ED_SndMulti& sound : own.multis) LST_Add(list, sound.name.c_str(), sound.id);
  }
}

void Start(s_WND* dialog, s_Chooser* chooser) {
  for (const s_COM_IFB_Group& group : chooser->groups.groups)
    LST_Add(GetDlgItem(dialog, LIST_GROUPS), group.name.c_str());
  // The group has to be selected before ListSounds, which reads the selection, and the sounds
  // listed before one of them can be selected.
  LST_SetSel(GetDlgItem(dialog, LIST_GROUPS), last_group);
  ListSounds(dialog, chooser->groups);
  LST_SetSel(GetDlgItem(dialog, LIST_SOUNDS), last_sound);
  SetDlgItemText(dialog, TEXT_ID, "ID: -none-");
  chooser->preview.Open(dialog, ED_SNDGRP_PlayerCallback);
}

std::optional<i32> ChosenId(s_WND* dialog) {
  s_WND* const list = GetDlgItem(dialog, LIST_SOUNDS);
  return LST_Sel(list) < 0 ? std::nullopt : std::optional(static_cast<i32>(LST_Data(list, LST_Sel(list))));
}

void Play(s_WND* dialog, s_Chooser* chooser) {
  // Comes first, so that the old sound falls silent even if no row is selected now.
  chooser->preview.Stop();
  const std::optional<i32> id = ChosenId(dialog);
  if (id) chooser->preview.Play(static_cast<u32>(*id), PLAY_FLAGS);
  SetDlgItemText(dialog, TEXT_ID, id ? FMT_Text("ID: %d", *id).c_str() : "ID: -none-");
}

void End(s_WND* dialog, s_Chooser* chooser, bool take) {
  // Stored before anything else, so that a cancel remembers the rows, too, and the checks below
  // can use them.
  last_group = LST_Sel(GetDlgItem(dialog, LIST_GROUPS));
  last_sound = LST_Sel(GetDlgItem(dialog, LIST_SOUNDS));
  if (!take) return EndDialog(dialog, 0);
  if (last_group < 0 || last_sound < 0) {
    MessageBox(dialog, last_group < 0 ? "ERROR: no sound group selected." : "ERROR: no sound of group selected.", "",
               MB_OK);
    return;
  }
  // ChosenId has a value here, as a missing selection has returned above.
  chooser->chosen = {ED_ListChoice(dialog, LIST_SOUNDS), *ChosenId(dialog)};
  EndDialog(dialog, 1);
}

iptr ED_SNDGRP_DlgProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  s_Chooser* const chooser = GAM_DialogState<s_Chooser>(dialog, message, l);
  const int button = GAM_Clicked(message, w);
  if (message == WM_INITDIALOG) Start(dialog, chooser);
  if (message == WM_TIMER) chooser->preview.Tick();
  if (message == WM_DESTROY) chooser->preview.Close();
  // Reacts to whatever the list reports, not just to a changed selection.
  if (message == WM_COMMAND && LoWord(w) == LIST_SOUNDS) Play(dialog, chooser);
  if (GAM_SelectionChanged(message, w, LIST_GROUPS)) {
    // The sound that is playing belongs to the rows about to be cleared.
    chooser->preview.Stop();
    ListSounds(dialog, chooser->groups);
  }
  if (button == IDOK || button == IDCANCEL) End(dialog, chooser, button == IDOK);
  return 0;
}

}  // namespace

std::optional<s_ED_NumberedName> ED_PROPTAB_ChooseSoundGroup() {
  s_Chooser chooser;
  // Without the file there is nothing to choose from, so no dialog opens and the caller gets the
  // same answer as after a cancel.
  if (!ED_OpenIni(&chooser.groups, "ini\\sndgroups.ini")) return std::nullopt;
  return ED_RunDialog("#220", ED_SNDGRP_DlgProc, &chooser) == 1 ? std::optional(chooser.chosen) : std::nullopt;
}
