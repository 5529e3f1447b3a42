// A test game plays with the editor's scene (game/scene/kept_scene.h), and nothing of it may end up in the scene file.
#pragma once

void ED_TESTGAME_KeepScene();     // before it starts
void ED_TESTGAME_RestoreScene();  // back in the editor; nothing without a game before
void ED_TESTGAME_Abandon();       // another level takes the scene's place: what is not saved of it is kept in a file
bool ED_TESTGAME_PlaysScene();    // the game that runs has not loaded its level from a file
