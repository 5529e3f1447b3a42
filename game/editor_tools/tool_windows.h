// What the windows of the sub-editors have in common: their places, pages and files.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"
#include "engine/desktop/windows.h"

void ED_RestoreWindowPlace(s_WND*, u32 slot);  // its size stays
void ED_StoreWindowPlace(s_WND*, u32 slot);
s_WND* ED_CreateTabPage(s_WND* tabs, int templ, DLGPROC);  // fills the tab control's display area

std::string ED_FolderOf(std::string path);
std::string ED_FileNameOf(std::string path);
std::string ED_WithExtension(std::string path, const char* extension);  // in place of its own; with the dot
bool ED_WriteFile(const std::string& path, const std::vector<u8>&);     // false leaves the old file, read-only ones too

void ED_MAP_ForgetContourLines();  // the ground that they lie on goes

void ED_SceneProperties();
void ED_SceneProps_SetIML(u32 colour, float value);
void ED_SceneProps_SetShmOnGrow(bool on);

// The editor of camera paths.
void GAM_CAM_Init();
void GAM_CAM_Release();
void GAM_CAM_DoTick(float dt);

struct s_ED_DamageDialogData;
bool GAM_ED_DamageDialog(s_ED_DamageDialogData* data);
