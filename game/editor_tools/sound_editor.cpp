// The dialog in which a level's own sounds are listed, set and heard.
#include <algorithm>
#include <utility>

#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/system.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/sound/file_lengths.h"
#include "game/core/dialog.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/editor_files.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor_tools/property_page.h"
#include "game/editor_tools/sound_preview.h"
#include "game/scene/scenes.h"
#include "game/scene/sound/sound_database.h"

namespace {

enum : int {
  LIST_SINGLES = 1244,
  BUTTON_NEW_SINGLE = 1040,
  BUTTON_DELETE_SINGLE = 1032,
  BUTTON_PLAY_SINGLE = 1036,
  EDIT_SINGLE_NAME = 1052,
  EDIT_FILE = 1122,
  BUTTON_FILE = 3,
  COMBO_REACTION = 1011,
  BOX_LOOP = 1049,
  LIST_MULTIS = 1033,
  BUTTON_NEW_MULTI = 1041,
  BUTTON_DELETE_MULTI = 1035,
  BUTTON_PLAY_MULTI = 1037,
  EDIT_MULTI_NAME = 1129,
  LIST_MEMBERS = 1038,
  BUTTON_ALL = 1039,
  BUTTON_INVERT = 1042,
  BUTTON_NONE = 1017,
  LIST_FILES = 1244,  // of the picker
};

// The place in this table is the number stored as the reaction, so the order must stay. Loops may
// have the first three, 0 to LAST_REACTION_OF_LOOPS.
constexpr const char* REACTIONS[] = {"No reaction", "Light volume degradation", "Massive volume degradation",
                                     "Peace only (can't be looped)", "Fight only (can't be looped)"};
constexpr u32 LAST_REACTION_OF_LOOPS = 2;
constexpr u32 IDS_OF_A_KIND = 1000;

struct s_Setting {
  int edit, slider;
  float s_ED_SndSingle::*value;
  float lowest, highest;
};
constexpr s_Setting SETTINGS[] = {{1123, 1092, &s_ED_SndSingle::setting1, 1, 100},
                                  {1124, 1241, &s_ED_SndSingle::setting2, 0, 150}};

void Import(const s_ED_SndDb& db) {
  SNDS_UnloadSoundDatabase(ED_SND_LEVEL_SLOT);
  if (!ED_SCN_ImportSoundDatabase(db, ED_SND_GetFolder().c_str(), ED_SND_LEVEL_SLOT))
    COM_message("The level's sounds cannot be loaded");
}

// The sound stands at the listener, at its full volume.
constexpr u32 EDITOR_PLAY_FLAGS = SNDS_PLACED | SNDS_AT_LISTENER | 0x40;  // with that priority
bool ED_SND_PlayerCallback(u32 query, void* preview, uintptr_t turn, s_SNDS_CBOut* out) {
  if (out) *out = {};
  return c_ED_SoundPreview::MayGoOn(query, preview, turn);
}

// ---- the picker of recordings ----

struct s_Recording {
  std::string name;
  float frequency = 0;
};

// Called for each file found. One that can't be opened or read is left out silently, one with
// several channels is left out with a message, and the rest are listed with their sample rate as
// the row's data.
void ED_SND_CheckChannels(s_WND* dialog, const char* folder, const s_FINDDATA& file) {
  const std::string path = FMT_Text("%s\\%s", folder, file.name);
  c_AD_File audio;
  s_AD_SampleHeader header{};
  if (!audio.Open(path.c_str()) || !audio.GetHeader(&header)) return;
  if (header.channels > 1)
    ED_ErrorBox(
        dialog,
        FMT_Text("Sound file '%s' has more than 1 channel (it has %d channels).", path, header.channels).c_str());
  else
    LST_Add(GetDlgItem(dialog, LIST_FILES), file.name, header.sample_rate);
}

// The result is written only when OK meets a selected row; OK without one reports it and keeps the
// dialog open. What is kept is the text of the row, the file's name without its folder.
iptr ED_SND_PickFileDlg(s_WND* dialog, u32 message, uptr w, iptr l) {
  s_Recording* const chosen = GAM_DialogState<s_Recording>(dialog, message, l);
  s_WND* const list = GetDlgItem(dialog, LIST_FILES);
  if (message == WM_INITDIALOG)
    for (const char* pattern : {"*.wav", "*.ogg"})
      ED_WalkFilesByExtension(ED_SND_GetFolder().c_str(), pattern, [&](const char* folder, const s_FINDDATA& file) {
        ED_SND_CheckChannels(dialog, folder, file);
      });
  if (GAM_Clicked(message, w) == IDCANCEL) EndDialog(dialog, 0);
  if (GAM_Clicked(message, w) != IDOK) return 0;
  if (LST_Sel(list) < 0) {
    ED_ErrorBox(dialog, "ERROR: No sound file selected.");
    return 0;
  }
  *chosen = {ED_ListChoice(dialog, LIST_FILES), static_cast<float>(LST_Data(list, LST_Sel(list)))};
  EndDialog(dialog, IDOK);
  return 0;
}

// ---- the editor ----

// The rows of the lists carry places in the database. The current sounds are those of the selected rows.
class c_SoundEditor {
 public:
  // A working copy. The controls change it at once, but only Save brings it to the file, so Cancel
  // drops the changes.
  s_ED_SndDb db;

  void Start(s_WND* dialog);
  void OnCommand(int id);
  void OnSlider(int id);
  void OnTimer();
  void End() { preview.Close(); }

 private:
  // Looks the selection up anew at each call and gives null without one. The pointer goes into the
  // vector, so it must not be used after Add or Delete has changed that.
  template <class T>
  T* Current(int list, std::vector<T>& sounds) {
    const int row = LST_Sel(page.Control(list));
    return row < 0 ? nullptr : &sounds[static_cast<size_t>(LST_Data(page.Control(list), row))];
  }
  s_ED_SndSingle* Single() { return Current(LIST_SINGLES, db.singles); }
  s_ED_SndMulti* Multi() { return Current(LIST_MULTIS, db.multis); }

  template <class T>
  void List(int list, const std::vector<T>& sounds, const T* current);
  template <class T>
  void Add(int list, std::vector<T>& sounds, const char* when_full);
  template <class T>
  void Delete(int list, std::vector<T>& sounds);
  template <class T>
  void Rename(int list, std::vector<T>& sounds, int edit);

  void ShowAll();
  void ShowMembers();
  void LeaveAllMultis(u32 id);
  void ChangeSingle(int id, s_ED_SndSingle*);
  void ChangeMembers(int id, s_ED_SndMulti*);
  void TypeSetting(const s_Setting&);
  void Play(int button, u32 id);
  void Save();

  c_ED_PropertyPage page;
  c_ED_SoundPreview preview;
  int stop_button = 0;  // the one whose sound plays
};

// The argument current must be null or point into sounds. It is found again by the place that a
// row carries and not by row number, so the order in which the list shows its rows doesn't matter.
// Null selects the first row.
template <class T>
void c_SoundEditor::List(int id, const std::vector<T>& sounds, const T* current) {
  s_WND* const list = page.Control(id);
  LST_Clear(list);
  for (const T& sound : sounds) LST_Add(list, sound.name.c_str(), &sound - sounds.data());
  for (int row = 0; row < LST_Count(list); row++)
    if (current ? sounds.data() + LST_Data(list, row) == current : row == 0) LST_SetSel(list, row);
}

// A new sound starts from the id that its type gives by default and gets one more than the highest
// in use. If the default were 1000 and the highest 1004, it would become 1005; with 1999 in use
// the kind counts as full, even if lower ids are free. It goes in at the front and is selected.
template <class T>
void c_SoundEditor::Add(int list, std::vector<T>& sounds, const char* when_full) {
  T sound;
  const u64 end = sound.id + IDS_OF_A_KIND;
  u64 id = sound.id;
  for (const T& other : sounds) id = std::max(id, u64{other.id} + 1);
  if (id >= end) return ED_ErrorBox(page.window, when_full);
  sound.id = static_cast<u32>(id);
  sounds.insert(sounds.begin(), sound);
  List(list, sounds, sounds.data());
}

// Needs a selected row. The row is noted before List moves the selection to the top; afterwards
// the same row is selected, or the last one if that is gone. Deleting row 4 of 0 to 4 selects 3,
// and deleting the only row gives -1, no selection.
template <class T>
void c_SoundEditor::Delete(int list, std::vector<T>& sounds) {
  const int row = LST_Sel(page.Control(list));
  sounds.erase(sounds.begin() + LST_Data(page.Control(list), row));
  List<T>(list, sounds, nullptr);
  LST_SetSel(page.Control(list), std::min(row, LST_Count(page.Control(list)) - 1));
}

template <class T>
void c_SoundEditor::Rename(int list, std::vector<T>& sounds, int edit) {
  constexpr size_t LONGEST = 255;
  T* const sound = Current(list, sounds);
  const std::optional<std::string> name = page.TakeChange(edit);
  if (!sound || !name) return;
  sound->name = name->substr(0, LONGEST);
  List(list, sounds, sound);
  // The members are listed by name, too. ShowAll is avoided here because it would rewrite the
  // field being typed in.
  ShowMembers();
}

void c_SoundEditor::ShowAll() {
  const s_ED_SndSingle* const sound = Single();
  page.Show(EDIT_SINGLE_NAME, sound ? sound->name : "");
  page.Show(EDIT_FILE, sound ? sound->file : "");
  for (const s_Setting& setting : SETTINGS) {
    page.Show(setting.edit, sound ? FMT_Text("%.2f", sound->*setting.value) : "");
    // The edit shows the stored value as it is, the slider the nearest one it can hold: a setting2
    // of 200 stands at 150. Without a sound it rests at the lowest.
    const float value = sound && sound->*setting.value > setting.lowest ? sound->*setting.value : setting.lowest;
    RNG_SetPos(page.Control(setting.slider), static_cast<int>(std::min(value, setting.highest)));
  }
  LST_SetSel(page.Control(COMBO_REACTION), sound ? static_cast<int>(sound->reaction) : -1);
  CheckDlgButton(page.window, BOX_LOOP, sound && sound->loop);
  page.Show(EDIT_MULTI_NAME, Multi() ? Multi()->name : "");
  const auto allow = [&](std::initializer_list<int> controls, bool on) {
    for (const int id : controls) EnableWindow(page.Control(id), on);
  };
  allow({BUTTON_DELETE_SINGLE, BUTTON_PLAY_SINGLE, EDIT_SINGLE_NAME, EDIT_FILE, BUTTON_FILE, COMBO_REACTION, BOX_LOOP},
        sound);
  for (const s_Setting& setting : SETTINGS) allow({setting.edit, setting.slider}, sound);
  allow({BUTTON_DELETE_MULTI, BUTTON_PLAY_MULTI, EDIT_MULTI_NAME, BUTTON_ALL, BUTTON_NONE, BUTTON_INVERT}, Multi());
  ShowMembers();
}

// Loops can't be members. The rows of this list carry ids.
void c_SoundEditor::ShowMembers() {
  s_WND* const list = page.Control(LIST_MEMBERS);
  LST_Clear(list);
  for (const s_ED_SndSingle& sound : db.singles)
    if (!sound.loop) LST_Add(list, sound.name.c_str(), sound.id);
  for (int row = 0; Multi() && row < LST_Count(list); row++)
    LST_Mark(list, row, std::ranges::count(Multi()->members, static_cast<u32>(LST_Data(list, row))) > 0);
}

// Keeps to the rule that no multisound names a loop or a deleted sound. Add may give the id of a
// deleted sound to a new one, which would otherwise turn up in the old multisounds.
void c_SoundEditor::LeaveAllMultis(u32 id) {
  for (s_ED_SndMulti& multi : db.multis) std::erase(multi.members, id);
}

void c_SoundEditor::ChangeSingle(int id, s_ED_SndSingle* sound) {
  if (id == BUTTON_FILE) {
    s_Recording recording;
    if (ED_RunDialog("#208", ED_SND_PickFileDlg, &recording, page.window) != IDOK) return;
    sound->file = recording.name;
    sound->frequency = recording.frequency;
  } else if (id == COMBO_REACTION) {
    sound->reaction = static_cast<u32>(std::max(LST_Sel(page.Control(id)), 0));
    if (sound->reaction > LAST_REACTION_OF_LOOPS) sound->loop = 0;
  } else if (id == BOX_LOOP) {
    sound->loop = !sound->loop;
    if (sound->loop) LeaveAllMultis(sound->id);
    // Loops and reactions above 2 exclude each other, and the later choice wins: picking reaction
    // 3 ends the loop, switching the loop on puts reaction 3 back to 0.
    if (sound->loop && sound->reaction > LAST_REACTION_OF_LOOPS) sound->reaction = 0;
  } else if (id == BUTTON_DELETE_SINGLE) {
    // Before Delete, since sound points into the vector that it erases from.
    LeaveAllMultis(sound->id);
    Delete(LIST_SINGLES, db.singles);
  }
}

void c_SoundEditor::ChangeMembers(int id, s_ED_SndMulti* multi) {
  s_WND* const list = page.Control(LIST_MEMBERS);
  if (id == BUTTON_NONE) return multi->members.clear();
  // Only differences are carried out, so members that stay keep their order and new ones are added
  // at the end. For All and Invert the marks on screen are ignored, and ShowAll sets them afresh
  // afterwards. A click in the list takes them over as they are.
  for (int row = 0; row < LST_Count(list); row++) {
    const u32 sound = static_cast<u32>(LST_Data(list, row));
    const bool member = std::ranges::count(multi->members, sound) > 0;
    const bool wanted = id == BUTTON_ALL || (id == BUTTON_INVERT ? !member : LST_IsMarked(list, row));
    if (member && !wanted) std::erase(multi->members, sound);
    if (!member && wanted) multi->members.push_back(sound);
  }
}

void c_SoundEditor::TypeSetting(const s_Setting& setting) {
  const std::optional<std::string> text = page.TakeChange(setting.edit);
  if (!text || !Single()) return;
  const float typed = ED_TextToFloat(*text), value = std::clamp(typed, setting.lowest, setting.highest);
  Single()->*setting.value = value;
  // The field is rewritten only if the number was out of range: 120 for setting1 becomes 100.00.
  // Otherwise the text stays as typed, so that writing a number isn't disturbed.
  if (value != typed) page.Show(setting.edit, FMT_Text("%.2f", value));
  RNG_SetPos(page.Control(setting.slider), static_cast<int>(value));
}

void c_SoundEditor::OnSlider(int id) {
  for (const s_Setting& setting : SETTINGS)
    if (setting.slider == id && Single()) Single()->*setting.value = static_cast<float>(RNG_Pos(page.Control(id)));
  ShowAll();
}

void c_SoundEditor::Play(int button, u32 id) {
  // Noted before OnTimer clears stop_button. A second press on the same button just stops; the
  // other button stops the first sound and starts its own.
  const bool stops = stop_button == button;
  preview.Stop();
  OnTimer();
  if (stops) return;
  // Brings in the unsaved changes, too. It unloads the slot the old sound came from, which is why
  // that is stopped first.
  Import(db);
  if (!preview.Play(id, EDITOR_PLAY_FLAGS)) return COM_message("This sound cannot be played");
  stop_button = button;
  SetDlgItemText(page.window, button, "Stop");
}

void c_SoundEditor::OnTimer() {
  preview.Tick();
  if (stop_button && !preview.IsPlaying()) SetDlgItemText(page.window, std::exchange(stop_button, 0), "Play");
}

void c_SoundEditor::Save() {
  constexpr const char* QUESTION =
      "There is any single sound without 'File' specified or\nthere is any multisound without any 'Sound' "
      "specified.\nThis sound will not be saved and therefore lost.\n\nSave anyway?";
  if (!ED_SND_IsDbComplete(db) && !ED_AskYesNo(page.window, QUESTION, "ERROR")) return;
  if (!ED_SND_SaveDb(ED_SND_GetDbFile().c_str(), db))
    return ED_ErrorBox(page.window, "ERROR: Cannot write changes to 'snd.dat' file.");
  EndDialog(page.window, IDOK);
}

void c_SoundEditor::Start(s_WND* dialog) {
  page.Open(dialog);
  for (const char* reaction : REACTIONS) LST_Add(page.Control(COMBO_REACTION), reaction);
  for (const s_Setting& setting : SETTINGS)
    RNG_SetRange(page.Control(setting.slider), static_cast<int>(setting.lowest), static_cast<int>(setting.highest));
  for (int button : {BUTTON_PLAY_SINGLE, BUTTON_PLAY_MULTI}) SetDlgItemText(dialog, button, "Play");
  ED_EnableItem(dialog, EDIT_FILE, false);  // only shows what was chosen
  // The lists come before ShowAll, which shows whatever rows they have selected, and the ranges
  // before the slider positions it sets.
  List<s_ED_SndSingle>(LIST_SINGLES, db.singles, nullptr);
  List<s_ED_SndMulti>(LIST_MULTIS, db.multis, nullptr);
  ShowAll();
  // The dialog stays usable for editing without a player; Play then reports that the sound can't
  // be played.
  if (!preview.Open(dialog, ED_SND_PlayerCallback)) COM_message("SND Editor error: SNDS_Player_Create() - FAILED!");
}

void c_SoundEditor::OnCommand(int id) {
  if (page.IsFilling()) return;
  for (const s_Setting& setting : SETTINGS)
    if (setting.edit == id) return TypeSetting(setting);
  // Cases that return leave ShowAll out, as the dialog may close or a field is being typed in.
  // Those that break may have changed the database or the selection, and everything shown has to
  // follow.
  switch (id) {
    case IDOK:
      return Save();
    case IDCANCEL:
      return EndDialog(page.window, 0);
    case EDIT_SINGLE_NAME:
      return Rename(LIST_SINGLES, db.singles, id);
    case EDIT_MULTI_NAME:
      return Rename(LIST_MULTIS, db.multis, id);
    case BUTTON_NEW_SINGLE:
      Add(LIST_SINGLES, db.singles, "ERROR: Out of sound IDs.");
      break;
    case BUTTON_NEW_MULTI:
      Add(LIST_MULTIS, db.multis, "ERROR: Out of multi sound IDs.");
      break;
    case BUTTON_DELETE_MULTI:
      if (Multi()) Delete(LIST_MULTIS, db.multis);
      break;
    case BUTTON_PLAY_SINGLE:
      if (Single()) Play(id, Single()->id);
      break;
    case BUTTON_PLAY_MULTI:
      if (Multi()) Play(id, Multi()->id);
      break;
    case LIST_MEMBERS:
    case BUTTON_ALL:
    case BUTTON_INVERT:
    case BUTTON_NONE:
      if (Multi()) ChangeMembers(id, Multi());
      break;
    // Choosing a row in either list of sounds also lands here: ChangeSingle ignores these ids, and
    // ShowAll then shows the new choice.
    default:
      if (Single()) ChangeSingle(id, Single());
  }
  ShowAll();
}

iptr ED_SND_DlgProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  c_SoundEditor* const editor = GAM_DialogState<c_SoundEditor>(dialog, message, l);
  if (message == WM_INITDIALOG) editor->Start(dialog);
  if (message == WM_COMMAND) editor->OnCommand(static_cast<int>(LoWord(w)));
  if (message == WM_TIMER) editor->OnTimer();
  if (message == WM_DESTROY) editor->End();
  // With WM_NOTIFY l is a pointer to this structure, with other messages it may be anything, so
  // note must not be read before the message is tested.
  if (const auto* note = reinterpret_cast<const s_NOTIFY*>(l);
      message == WM_NOTIFY && (note->code == NM_RELEASEDCAPTURE || note->code == NM_CUSTOMDRAW))
    editor->OnSlider(static_cast<int>(note->id));
  return 0;
}

}  // namespace

void GAM_ED_StartSoundEditor() {
  if (GAM_sub_level.empty()) return COM_message("Level must be saved before update its sound database.");
  const std::string file = ED_SND_GetDbFile();
  COM_CreateDirectory(ED_SND_GetFolder().c_str());
  // A level without the file starts with an empty database, written at once so that loading below
  // works the same in both cases.
  if (!FS_FileExists(file.c_str()) && !ED_SND_SaveDb(file.c_str(), {}))
    return COM_message("Cannot create 'snd.dat' file.");
  c_SoundEditor editor;
  if (!ED_SND_LoadDb(file.c_str(), &editor.db)) return COM_message("Cannot read 'snd.dat' file.");
  ED_RunDialog("#205", ED_SND_DlgProc, &editor);
  // What the game plays from now on is what the file holds, whatever was heard in between.
  if (s_ED_SndDb saved; ED_SND_LoadDb(file.c_str(), &saved)) Import(saved);
}
