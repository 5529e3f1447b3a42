// What all characters share, from the start of the game to its end.
#include "game/characters/body/class_preview.h"
#include "game/characters/models.h"
#include "game/characters/player_script.h"

// The models held so far go first, so that a repeated call starts without them.
void GAM_PL_InitCharacterData() {
  GAM_PL_common.models.ReleaseAll();
  GAM_PL_common.ReadHeads("g\\characters\\_ini\\heads.ini");
  GAM_PL_common.ReadBodies("g\\characters\\_ini\\bodies.ini");
  GAM_PL_common.CreateColDesigns();
  GAM_PL_common.equipment_ammo.Load();
}

// The preview and the scripts go before the shared data, the models last. Keep this order: what
// goes early may still refer to what goes later.
void GAM_PL_ReleaseCharacterData() {
  GAM_PL_ClassPreview_Release();
  GM_PL_scripts.Release();
  GAM_PL_common.equipment_ammo.Clear();
  GAM_PL_common.equipment = {};
  GAM_PL_common.ReleaseColDesigns();
  GAM_PL_common.ReleaseNameTables();
  GAM_PL_common.models.ReleaseAll();
}
