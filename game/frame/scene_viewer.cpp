// Plain scenes for the host's viewer commands.
#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/desktop/menus.h"
#include "engine/files/archive.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/water.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "game/core/host_menu.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/editor/view/host_views.h"
#include "game/frame/cursor.h"
#include "game/scene/entity_list.h"
#include "game/scene/scenes.h"

namespace {

constexpr int CAMERA_MENU = 2;

// The cameras stand below the menu's own first item, with the letters from b on as short cuts.
void ListCameras() {
  // The sort comes before the menu is looked up, so the order holds even where there is no menu:
  // GAM_LoadScene takes camera 0 from it.
  BES_CAM_Sort();
  s_WND* const window = I3D_driver->MainWindow();
  s_MENU* const bar = window ? GetMenu(window) : nullptr;
  s_MENU* const group = bar ? GetSubMenu(bar, CAMERA_MENU) : nullptr;
  s_MENU* const menu = group ? GetSubMenu(group, 0) : nullptr;
  if (!menu) return;
  while (GetMenuItemCount(menu) > 1) DeleteMenuItem(menu, 1);
  // By now only the menu's own item 0 is left, so the cameras of an earlier scene do not pile up.
  // Camera 0 goes to position 1 with the letter b and the command HOST_FIRST_CAMERA, camera 2 to
  // position 3 with d and HOST_FIRST_CAMERA + 2.
  for (int i = 0; i < BES_CAM_GetNumber(); i++) {
    const char letter[] = {static_cast<char>('b' + i), 0};
    InsertMenuItem(menu, i + 1, HOST_FIRST_CAMERA + static_cast<u32>(i),
                   FMT_Text("&%s %s", letter, BES_CAM_GetName(i)).c_str());
  }
}

}  // namespace

// Puts the scene of the file in place of the one that ED_ent_list holds. False means that no root
// node came back; a scene without cameras still counts as loaded, but then neither the menu nor
// the user's camera is touched.
bool GAM_LoadScene(const char* path) {
  constexpr u32 FOR_VIEWING = 4;
  ED_ent_list.Release();
  BES_CAM_Init();
  COL_Init();
  WAT_Init();
  ED_ent_list.root_nod = BES_Load(path, FOR_VIEWING);
  if (!ED_ent_list.root_nod) {
    COM_INFW_Release();
    return false;
  }
  if (!BES_CAM_GetNumber()) return true;
  ListCameras();
  GAM_SetUserCamera(0);
  return true;
}

void GAM_TryToLoadScene(const char* path) {
  // A scene that is already held is not replaced, unlike in GAM_LoadScene, which releases it
  // first.
  if (ED_ent_list.root_nod) return COM_message("GAM_TryToLoadScene() failed 001");
  if (BF_FileExist(path)) GAM_LoadScene(path);
}

void GAM_LF_LoadScene(int index) {
  // The check has to precede the cast below, which would turn -1 into a huge position.
  if (index < 0 || index >= GAM_LAST_FILES) return;
  const std::string file = GAM_LF_Get()[static_cast<size_t>(index)];
  COM_LDR_Begin(0.001f);
  GAM_SetCursor();
  if (!ED_SCN_Open(file.c_str())) return COM_LDR_Kill();  // the open scene must not be saved over that file
  I3D_driver->SetCaption(GAM_GetAppWindowName());
}
