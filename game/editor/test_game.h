// Games that start from the editor. They play with the scene's own nodes: they steer wheels, aim guns, and their
// scripts move, hide and switch things; or they put another level in its place. However they end, the designer gets his
// scene back as it was, with its unsaved changes and its undo steps.
#pragma once

struct s_NOD;

void ED_TESTGAME_KeepScene();     // before a game plays it; ends what the designer's hands hold
bool ED_TESTGAME_SetAside();      // before another level takes its place, outside any game; false: it can't go
void ED_TESTGAME_RestoreScene();  // back in the editor; nothing without a game before
bool ED_TESTGAME_PlaysScene();    // the game that runs has not loaded its level from a file
bool ED_TESTGAME_IsAside();       // another level is loaded now
bool ED_TESTGAME_HasUnsaved();    // then: the scene has unsaved changes
void ED_TESTGAME_Forget(s_NOD*);  // it is being released, or the designer has placed it meanwhile
void ED_TESTGAME_Release();
