// Games that start from the editor. They play with its scene (game/scene/kept_scene.h) or put another level in its
// place. However they end, the designer gets his scene back as it was, with its unsaved changes and its undo steps.
#pragma once

void ED_TESTGAME_KeepScene();     // before a game plays it; ends what the designer's hands hold
bool ED_TESTGAME_SetAside();      // before another level takes its place, outside any game; false: it can't go
void ED_TESTGAME_RestoreScene();  // back in the editor; nothing without a game before
bool ED_TESTGAME_PlaysScene();    // the game that runs has not loaded its level from a file
bool ED_TESTGAME_IsAside();       // another level is loaded now
bool ED_TESTGAME_HasUnsaved();    // then: the scene has unsaved changes
void ED_TESTGAME_Release();
