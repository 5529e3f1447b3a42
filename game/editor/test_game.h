// A test game plays with the scene's own nodes: it steers wheels, aims guns, and its scripts move and hide things.
// None of that may end up in the scene file.
#pragma once

struct s_NOD;

void ED_TESTGAME_KeepScene();     // before it starts
void ED_TESTGAME_RestoreScene();  // back in the editor; nothing without a game before
void ED_TESTGAME_Abandon();       // another level takes the scene's place: what is not saved of it is kept in a file
bool ED_TESTGAME_PlaysScene();    // the game that runs has not loaded its level from a file
void ED_TESTGAME_Forget(s_NOD*);  // it is being released, or the designer has placed it meanwhile
