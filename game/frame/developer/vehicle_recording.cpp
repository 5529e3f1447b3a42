// Records the local player's drive, and plays a recording on a chosen vehicle.
#include "engine/core/messages.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/controls.h"
#include "engine/files/folders.h"
#include "engine/input/input.h"
#include "engine/scene/node.h"
#include "game/characters/player.h"
#include "game/core/dialog.h"
#include "game/core/frame_time.h"
#include "game/frame/developer/tools.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/recorder.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

// Keeps at most one recorder, for the vehicle the local player sits in: GAM_VAR_Start creates it,
// GAM_VAR_Run feeds it, and GAM_VAR_Stop or GAM_VAR_End saves and drops it. Whether the recorder
// exists is the state they share, and it also blocks playback. Playing asks for a file, then for a
// vehicle, and hands the file to that vehicle.
constexpr int VEHICLES_DIALOG = 240, LIST_VEHICLES = 1432;
constexpr const char* FOLDER = "vehanm";

std::unique_ptr<c_GM_VehRecorder> recorder;  // null: nothing is recorded
float recorded_time = 0;

c_GM_vehicle* OwnVehicle() {
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  // The link's type is checked before its vehicle is read; on foot the result is null.
  if (!player || !player->character || player->character->link.type != PL_LINK_VEHICLE) return nullptr;
  return player->character->link.vehicle;
}

// Empty: cancelled.
std::string ChooseFile(bool (*chooser)(s_OPENFILE*), u32 flags) {
  COM_CreateDirectory(FOLDER);  // the chooser begins there
  char file[260] = "";
  s_OPENFILE what = {.owner = I3D_driver->MainWindow(),
                     .filter = "Vehicle animation (*.va)\0*.va\0",
                     .dir = FOLDER,
                     .def_ext = "va",
                     .flags = flags,
                     .file = file,
                     .file_size = sizeof file};
  return chooser(&what) ? file : "";
}

bool GivesUpRecording() {
  return MessageBox(I3D_driver->MainWindow(), "[Query] Stop recording ?\n[Statement] Captured data will be lost.",
                    "Question", MB_YESNO | MB_ICONQUESTION) == IDYES;
}

// Succeeds only if both files are written, so "a.va" also needs "a.va.manm". On failure the
// recorder stays, and saving can be tried again.
bool SaveRecording(const std::string& file) {
  if (recorder->SaveVa(file.c_str()) && recorder->SaveManm((file + ".manm").c_str())) return true;
  COM_message("%s cannot be written", file);
  return false;
}

iptr VehiclesProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  c_GM_vehicle** const chosen = GAM_DialogState<c_GM_vehicle*>(dialog, message, l);
  s_WND* const list = GetDlgItem(dialog, LIST_VEHICLES);
  for (u32 i = 0; message == WM_INITDIALOG && i < GM_vehicles.Count(); i++) {
    const c_GM_vehicle* const vehicle = GM_vehicles.Get(i);
    // Each row carries its index in GM_vehicles, so the choice does not depend on where the list
    // puts the row.
    const int row = LST_Add(list, vehicle->script_nod ? vehicle->script_nod->dev_name : "", i);
    if (vehicle == *chosen) LST_SetSel(list, row);
  }
  // The choice is stored at once, even before OK; after Cancel the dialog's result of 0 makes the
  // caller ignore it.
  if (GAM_SelectionChanged(message, w, LIST_VEHICLES) && LST_Sel(list) >= 0)
    *chosen = GM_vehicles.Get(static_cast<u32>(LST_Data(list, LST_Sel(list))));
  if (const int button = GAM_Clicked(message, w); button == IDOK || button == IDCANCEL)
    EndDialog(dialog, button == IDOK);
  return 0;
}

}  // namespace

void GAM_VAR_Start() {
  if (!GAM_IsGameMode() || recorder) return;
  if (!OwnVehicle()) return COM_message("Get into a vehicle first");
  recorder = std::make_unique<c_GM_VehRecorder>();
  recorder->Init(OwnVehicle());
  recorded_time = 0;
}

void GAM_VAR_Run(float dt) {
  if (!recorder || !recorder->vehicle) return;
  // Frames are stamped with the sum of the steps so far: two steps of 0.02 give 0.02 and 0.04.
  recorded_time += dt;
  recorder->AddFrame(recorded_time);
}

void GAM_VAR_Stop() {
  if (!recorder) return;
  const std::string file = ChooseFile(GetSaveFileName, OFN_OVERWRITEPROMPT);
  // Without a file the recording is dropped only if the user agrees; after a failed write or a
  // "No" it goes on.
  if (file.empty() ? GivesUpRecording() : SaveRecording(file)) GAM_VAR_Destroy();
}

void GAM_VAR_Destroy() { recorder.reset(); }

void GAM_VAR_End() {
  constexpr const char* QUESTION = "The game ends, and with it the recording of a vehicle.\nSave it?";
  const auto wants_it = [&] {
    return MessageBox(I3D_driver->MainWindow(), QUESTION, "Question", MB_YESNO | MB_ICONQUESTION) == IDYES;
  };
  // A cancelled chooser or a failed write asks again, since this is the last chance; "No" or a
  // successful save ends the loop.
  while (recorder && !recorder->frames.empty() && wants_it())
    if (const std::string file = ChooseFile(GetSaveFileName, OFN_OVERWRITEPROMPT); !file.empty() && SaveRecording(file))
      break;
  GAM_VAR_Destroy();
}

void GAM_VAP_Start() {
  if (!GAM_IsGameMode() || recorder) return;
  const std::string file = ChooseFile(GetOpenFileName, OFN_FILEMUSTEXIST);
  // The player's own vehicle is preselected; it is null on foot, and then OK without a choice
  // plays nothing.
  c_GM_vehicle* vehicle = OwnVehicle();
  if (!file.empty() && GAM_RunDialog(VEHICLES_DIALOG, VehiclesProc, &vehicle) == 1 && vehicle)
    vehicle->StartAnim(file.c_str(), 0);
}
