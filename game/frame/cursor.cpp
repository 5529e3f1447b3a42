/*
 * Picks one kind of cursor from loading, movie, menus and program state, and touches the system
 * and the 3D driver only when the pick differs from `shown`. GAM_SetCursor removes both kinds of
 * cursor before it sets the new one, so the picture and the arrow do not appear together.
 * GAM_ShowEditorCursor skips the choice but still records it in `shown`; a reset to
 * CURSOR_UNKNOWN, which Choose does not return, makes the next call go through.
 */
#include "game/frame/cursor.h"

#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/desktop/loop.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/camera/camera.h"
#include "game/core/frame_time.h"
#include "game/core/movie.h"
#include "game/core/view_modes.h"
#include "game/editor/view/modes.h"
#include "game/frame/menu_slots.h"

namespace {

enum e_Cursor : int { CURSOR_UNKNOWN = -1, CURSOR_NONE = 0, CURSOR_ARROW = 1, CURSOR_PICTURE = 2 };

e_Cursor shown = CURSOR_UNKNOWN;
bool has_picture = true;  // until it is not found

e_Cursor ChooseByState() {
  switch (GAM_state) {
    case GAM_STATE_EDITOR:
    case GAM_STATE_ANIM_EDITOR:
      return GAM_cursor_free ? CURSOR_ARROW : CURSOR_NONE;
    case GAM_STATE_GAME:
      return GAM_cursor_free && GAM_options.GetViewMode() == GAM_VIEW_FREE ? CURSOR_ARROW : CURSOR_NONE;
    case GAM_STATE_RELEASING:
      return CURSOR_ARROW;
    default:
      return CURSOR_NONE;
  }
}

e_Cursor Choose() {
  if (COM_LDR_IsActive() || GM_movie.IsPlaying()) return CURSOR_NONE;
  if (!GM_menus.IsAnyOpen()) return ChooseByState();
  return has_picture ? CURSOR_PICTURE : CURSOR_ARROW;
}

void ShowArrow() {
  constexpr int IDC_ARROW = 32512;
  static s_CURSOR* const arrow = LoadCursor(IDC_ARROW);
  if (!arrow) COM_message("Load IDC_ARROW failed");
  SetCursor(GAM_state == GAM_STATE_EDITOR && ED_mode.cursor && !GM_menus.IsAnyOpen() ? ED_mode.cursor : arrow);
}

}  // namespace

void GAM_SetCursor() {
  const e_Cursor wanted = Choose();
  if (wanted == shown) return;
  shown = wanted;
  SetCursor(nullptr);
  I3D_driver->ClearCursor();
  // If the picture is missing, `shown` becomes the arrow and Choose answers with the arrow from
  // then on, so later calls return early and do not look for the file again.
  if (wanted == CURSOR_PICTURE && !I3D_driver->SetTextureCursor("g\\textures\\cursor.tga")) {
    has_picture = false;
    shown = CURSOR_ARROW;
  }
  if (shown == CURSOR_ARROW) ShowArrow();
}

void GAM_ShowEditorCursor(bool show) {
  shown = show ? CURSOR_ARROW : CURSOR_NONE;
  if (show)
    ShowArrow();
  else
    SetCursor(nullptr);
}

void GAM_ResetMouseCursorState() { shown = CURSOR_UNKNOWN; }
