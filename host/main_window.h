// The window around the game: menu bar, status line, keys and mouse on their way to the module.
#pragma once

#include "engine/desktop/windows.h"

s_WND* OpenMainWindow(u32 width, u32 height, bool with_editor);
void SaveScene();  // asks for a name when it has none
s_WND* StatusWindow();
void KeepEscapeForEditor();   // before each frame of the module
bool GivesUpScene();          // the designer has said on leaving what becomes of his changes
bool MayGiveUpScene();        // asks him; false: he stays, or it could not be saved
bool WantsMenus();            // in the test game only when the designer has asked for them
void RunEditorTools();        // what the editor's modes want each frame, before the picture is shown
void SaveWantedScreenshot();  // when the picture is whole, and before status texts are written over it
