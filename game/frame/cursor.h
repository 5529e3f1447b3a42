// Which mouse cursor is shown: none, the arrow, or the game's own picture.
#pragma once

// Chooses by program state and menus; asked whenever one of them changes.
void GAM_SetCursor();
void GAM_ShowEditorCursor(bool show);  // that of the editor's mode, at once
void GAM_ResetMouseCursorState();      // the next GAM_SetCursor applies its choice again
