// Prompts that several of the editor's tools use, and what its dialogs have in common.
#pragma once

#include <string>
#include <vector>

#include "engine/desktop/windows.h"
#include "game/scene/nodes.h"

// A modal dialog. Owner null = the host's window, which then gets the focus back.
iptr ED_RunDialog(const char* templ, DLGPROC, void* param = nullptr, s_WND* owner = nullptr);
std::string ED_GetItemText(s_WND* dlg, int id);

// False = cancelled; the out value then stays.
bool ED_AskName(const char* caption, std::string* name, s_WND* owner);  // 1 to 62 characters
bool ED_AskValue(float* value);
// Asks whether to save what was changed. False: the designer stays with the scene, or it could not be saved.
bool ED_MayLeaveScene(const char* question, const char* title = "Editor");
u32 ED_AskFaunaTypes(s_WND* owner);  // e_GAM_Fauna
enum e_ED_LightChoice : int { LIGHT_CANCELLED = 0, LIGHT_OMNI = 1, LIGHT_SPOT = 2 };
e_ED_LightChoice ED_AskLightForm();
enum e_ED_SectorChoice : int { SECTORS_CANCELLED = 0, SECTORS_ONLY_THESE = 1, SECTORS_ALSO_THESE = 2 };
e_ED_SectorChoice ED_AskSectors(std::vector<s_ED_SectorMark>* sectors, s_WND* owner);  // all sectors, the chosen marked

void ED_FillColourSwatch(s_WND*, u32 bgr);
s_BMP* ED_CreateBitmapFromFile(const char* path, int* width, int* height, int bits);  // bits 0 = the screen's
