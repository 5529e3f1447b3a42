/*
 * Carries a scene's menu name, description and picture between the editor and the game's list of
 * own levels. Opening looks up the name, and saving stores all three under the same relative path,
 * which is the key for both. Saving also passes the scene on to the maps for several players.
 */
#include "game/editor/menu_entry.h"

#include <algorithm>

#include "base/bytes.h"
#include "engine/core/messages.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/render/i3d_driver.h"
#include "game/core/level_folder.h"
#include "game/editor/map_entry.h"
#include "game/editor/view/view_rendering.h"
#include "game/editor_tools/properties/choosers.h"
#include "game/menus/single/own_levels.h"
#include "game/scene/scenes.h"

std::string ED_menu_name;

static std::string Relative(std::string path) {
  std::ranges::replace(path, '/', '\\');
  return ED_PathBelow(path, FS_GetCurrent());
}

// Empty when it can't be written.
static std::string TakePicture() {
  constexpr u16 WIDTH = 320, HEIGHT = 200;
  constexpr u8 TRUE_COLOUR = 2, BITS = 24, TOP_DOWN = 0x20;
  if (!I3D_driver) return {};
  ED_DrawPlainView();
  std::vector<u8> pixels(size_t{WIDTH} * HEIGHT * 3);
  I3D_driver->GrabPicture(WIDTH, HEIGHT, pixels.data());
  s_ByteWriter out;
  out.U8(0);
  out.U8(0);
  out.U8(TRUE_COLOUR);
  // Three bytes are written so far, and the resize adds nine zeros. With the six bytes that
  // follow, the TGA header has its 18.
  out.bytes.resize(12);  // no palette, the corner at 0
  out.U16(WIDTH);
  out.U16(HEIGHT);
  out.U8(BITS);
  out.U8(TOP_DOWN);
  out.Block(pixels.data(), pixels.size());
  const std::string path = std::string(GAM_GetLevelSubDir()) + "\\menu.tga";
  COM_CreateDirForFile(path.c_str());
  return fwriteall_safe(path.c_str(), out.bytes.data(), out.bytes.size()) ? path : "";
}

void ED_MENUENTRY_Read() { ED_menu_name = GMENU_FindOwnLevel(Relative(GAM_loaded_file)).name; }

void ED_MENUENTRY_Write(const std::string& scene) {
  const std::string file = Relative(scene);
  // Comes before the early return, because a map for several players needs no menu name.
  ED_MAPENTRY_Write(file);
  // Returns only if no name is stored either. A name that was just emptied goes on, so that its
  // old entry is overwritten.
  if (ED_menu_name.empty() && GMENU_FindOwnLevel(file).name.empty()) return;
  if (!ED_menu_name.empty()) ED_menu_name = GMENU_FreeOwnName(file, ED_menu_name);
  const std::string picture = ED_menu_name.empty() ? "" : TakePicture();
  if (!GMENU_SetOwnLevel(file, {ED_menu_name, ED_scene_state.description, picture}))
    COM_message("The game's menus could not be told of %s: %s can't be written", file, GMENU_OWN_LEVELS);
}
