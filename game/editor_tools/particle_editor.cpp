/*
 * Runs two test modes, one that shows particle effects and one that plays sounds from the
 * keyboard. Keys and the chooser dialog both write to one shared editor state. Each tick of the
 * particle mode reads the keys, creates the effect if it is due and then tells the driver which
 * parts to draw. GAM_InitParticleEditor fills in that state on first use, so it has to come before
 * the ticks.
 */
#include "game/editor_tools/particle_editor.h"

#include <algorithm>

#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/input/input.h"
#include "engine/render/particles.h"
#include "engine/sound/controls.h"
#include "engine/sound/sounds.h"
#include "game/characters/camera/camera.h"
#include "game/core/dialog.h"
#include "game/core/frame_time.h"
#include "game/core/module.h"

s_GAM_ParticleEditor GAM_particle_editor;

namespace {

s_GAM_ParticleEditor& editor = GAM_particle_editor;

enum : u32 { LIST_EFFECTS = 1014, LIST_SUB_EFFECTS = 1015 };

// A number past the end of the table falls back to effect 0, so callers can use the result without
// a check.
const s_TEFF& ChosenEffect() { return teff[editor.effect < std::size(teff) ? editor.effect : 0]; }

void ListEffects(s_WND* list) {
  for (u32 i = 0; i < std::size(teff); i++) {
    // Slots without a name get no row, so rows and effect numbers can differ: if slot 1 is empty,
    // effect 2 sits in row 1. That is why each row carries its number.
    if (!teff[i].name[0]) continue;
    const int row = LST_Add(list, FMT_Text("%d) %s", i, teff[i].name).c_str(), i);
    if (i == editor.effect) LST_SetSel(list, row);
  }
}

void ListSubEffects(s_WND* list) {
  const s_TEFF& effect = ChosenEffect();
  LST_Clear(list);
  for (u32 i = 0; i < effect.nsub; i++) LST_Add(list, FMT_Text("%d) %s", i, effect.sub[i].name).c_str());
  // Keeps the choice inside the new effect's list: 5 becomes 2 when there are 3 entries. Taking at
  // least 1 before the subtraction stops an empty list from wrapping to a huge unsigned number.
  editor.sub_effect = std::min(editor.sub_effect, std::max(effect.nsub, 1u) - 1);
  LST_SetSel(list, static_cast<int>(editor.sub_effect));
}

void Choose() {
  // The mode is switched off for as long as the dialog runs and must be switched on again on the
  // way out; a return between the two would leave it off.
  INP_KeyboardSwitchCoopMode(false);
  if (editor.mode == PTCED_VALUE)
    COM_WIN_ChangeDword(&editor.value);
  else
    GAM_RunDialog("IDD_CHOOSETEFF", ED_TEFF_ChooserDlgProc);
  INP_KeyboardSwitchCoopMode(true);
}

void ReadKeys() {
  if (INP_GetKeyJustPressed(KEY_R)) PTC_Init();
  // A mode's number is its distance from KEY_1, so the modes and the key codes have to run in
  // step.
  for (u32 mode = PTCED_ALL; mode <= PTCED_VALUE; mode++)
    if (INP_GetKeyJustPressed(KEY_1 + mode)) editor.mode = mode;
  if (INP_GetKeyJustPressed(KEY_BACKSPACE)) editor.repeats = !editor.repeats;
  // The factors are inverses, 1 / 1.2 and 1.2, so one press of each bracket brings the speed back
  // to where it was.
  if (INP_GetKeyJustPressed(KEY_OPEN_BRACKET)) editor.speed *= 0.8333333f;
  if (INP_GetKeyJustPressed(KEY_CLOSE_BRACKET)) editor.speed *= 1.2f;
  if (INP_GetKeyJustPressed(KEY_SEMICOLON) && editor.value) editor.value--;
  if (INP_GetKeyJustPressed(KEY_QUOTE)) editor.value++;
  if (INP_GetKeyJustPressed(KEY_ENTER)) Choose();
}

// Without repeating, Space decides. Otherwise time adds up until the effect's own interval is
// reached: at 0.5 and ticks of 0.2 it fires on the third tick, at 0.6, and starts again from 0.
bool IsEffectDue(float dt) {
  if (!editor.repeats) return INP_GetKeyJustPressed(KEY_SPACE);
  editor.timer += dt;
  if (editor.timer < ChosenEffect().repeat) return false;
  editor.timer = 0;
  return true;
}

void SetPreview() {
  // Zero and above select one part of the effect by number, so the two special cases are negative.
  // The current settings are read first, so that just the particle choice changes.
  constexpr i32 ALL = -1, NONE = -2;
  const i32 chosen = static_cast<i32>(editor.sub_effect);
  s_I3D_ViewSettings settings;
  I3D_driver->GetViewSettings(&settings);
  settings.particles = editor.mode == PTCED_ALL ? ALL : editor.mode == PTCED_SUB_EFFECT ? chosen : NONE;
  I3D_driver->SetViewSettings(&settings);
}

}  // namespace

iptr ED_TEFF_ChooserDlgProc(s_WND* dialog, u32 message, uptr w, iptr) {
  s_WND* const effects = GetDlgItem(dialog, LIST_EFFECTS);
  s_WND* const sub_effects = GetDlgItem(dialog, LIST_SUB_EFFECTS);
  if (message == WM_INITDIALOG) {
    ListEffects(effects);
    ListSubEffects(sub_effects);
  } else if (GAM_SelectionChanged(message, w, LIST_EFFECTS) && LST_Sel(effects) >= 0) {
    // The effect must be stored before the second list is filled, because ListSubEffects reads it
    // from the editor state.
    editor.effect = static_cast<u32>(LST_Data(effects, LST_Sel(effects)));
    ListSubEffects(sub_effects);
  } else if (GAM_SelectionChanged(message, w, LIST_SUB_EFFECTS)) {
    // No selection is reported as a negative row and counts as the first part.
    editor.sub_effect = static_cast<u32>(std::max(LST_Sel(sub_effects), 0));
  } else if (const int button = GAM_Clicked(message, w); button == IDOK || button == IDCANCEL) {
    // Choices are stored as they are made; the button decides just the dialog's result, 1 for OK
    // and 0 for Cancel.
    EndDialog(dialog, button == IDOK);
  }
  return 0;
}

void GAM_InitParticleEditor() {
  if (GAM_IsGameMode()) return COM_message("Command supported in Editor mode only");
  // The same command enters the mode and leaves it again.
  GAM_state = GAM_state == GAM_STATE_PARTICLE_EDITOR ? GAM_STATE_EDITOR : GAM_STATE_PARTICLE_EDITOR;
  // A speed of zero marks a state that was not set up yet. Later visits skip this and find the
  // effect and mode chosen before.
  if (editor.speed == 0) editor = {.speed = 1};
  I3D_driver->SetCaption(GAM_GetAppWindowName());
  if (GAM_state == GAM_STATE_PARTICLE_EDITOR)
    OSI_Set(
        "Shows effects, ini\\teff.ini names them: Enter chooses one, Space shows it where x, y and z are 0, Backspace "
        "repeats it, Esc ends");
}

// Keys come first, so a newly chosen effect or mode already counts in this tick.
void GAM_ParticleEditor_DoTick(float dt) {
  ReadKeys();
  if (IsEffectDue(dt)) PTC_Create_Static(editor.effect, {0, 0, 0}, 1, 1);
  SetPreview();
}

void GAM_InitSoundTest() { GAM_state = GAM_STATE_SOUND_TEST; }

void GAM_SoundTest_DoTick() {
  // Position in this text matches position in test_sound: A plays entry 0 and the digit 0 entry
  // 26. It has 36 keys, so the array must not be longer.
  constexpr char KEYS[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";  // also their virtual keys
  for (size_t i = 0; i < std::size(GAM_controls.test_sound); i++) {
    const u32 sound = static_cast<u32>(GAM_controls.test_sound[i]);
    // An entry of zero means that the key has no sound.
    if (!sound || !INP_GetKeyJustPressed(INP_ScanFromVk(static_cast<u32>(KEYS[i])))) continue;
    OSI_Set("Play sound: %d", sound);
    SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(&GAM_free_camera.position, SND_CTRL_POS, 0), SND_CTRL_POS,
                   &GAM_controls, SNDS_PLACED, nullptr, 0);
  }
}
