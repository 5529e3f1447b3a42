/*
 * Shows the score window over the game by copying its pixels into a texture and drawing that as
 * quads. Init hands Draw and Release to the HUD; Draw creates the window and texture when they are
 * missing and copies only after the window has rendered anew.
 */
#include "game/menus/score_panel.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <utility>

#include "engine/render/i3d_driver.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/quads.h"
#include "game/core/module.h"
#include "game/menus/icon_chars.h"
#include "game/menus/score_window.h"

namespace {

constexpr u32 TEXTURE_WIDTH = 1024, TEXTURE_HEIGHT = 512;
constexpr float WIDEST = 800, MARGIN = 10;

std::unique_ptr<c_GMENU_ScoreWindow> window;
I3D_TEX texture = 0;

void CopyPixels() {
  const u32 width = window->GetWidth(), height = window->GetHeight();
  s_I3D_Lock lock{texture, 0, 0, 0, 0, static_cast<i32>(width) + 1, static_cast<i32>(height) + 1};
  u8* rows = static_cast<u8*>(I3D_driver->LockTexture(&lock));
  if (!rows) return;
  // Copied row by row because the texture's pitch may be larger than the picture's own width * 4
  // bytes.
  for (u32 y = 0; y < height; y++) memcpy(rows + y * lock.pitch, window->GetPixels() + y * width, width * 4);
  I3D_driver->UnlockTexture(texture);
}

// Answers the height at which the panel ends.
float Draw() {
  if (!window) {
    const float room = std::clamp(GAM_screen_width - 2 * MARGIN, 1.0f, WIDEST);
    // One row less than the texture, because CopyPixels locks one row and column more than the
    // window has: 511 + 1 just fits 512.
    window = std::make_unique<c_GMENU_ScoreWindow>(static_cast<u32>(room), TEXTURE_HEIGHT - 1);
    GMENU_icons.Attach(window.get());
  }
  if (!texture) texture = I3D_driver->CreateRenderTexture(TEXTURE_WIDTH, TEXTURE_HEIGHT);
  if (window->Render()) CopyPixels();
  const float width = static_cast<float>(window->GetWidth()), height = static_cast<float>(window->GetHeight());
  // Rounded down to whole pixels. Three tenths of the spare height go above the window: on 600
  // lines, (600 - 511) * 0.3 gives 26.
  const float x = std::floor((GAM_screen_width - width) / 2 + 2), y = std::floor((GAM_screen_height - height) * 0.3f);
  c_HUD_Quads quads(texture, TEXTURE_WIDTH, TEXTURE_HEIGHT, c_HUD_Quads::PLAIN);
  for (const u32 colour : {0xA0000000, 0xC5FFFFFF})  // dark first: what lies behind must not be read with it
    quads.Add({x, y, x + width + 1, y + height + 1}, {0, 0, width, height}, colour);
  return y + static_cast<float>(window->GetBottom());
}

// The window is made anew when it is shown again; its texture stays until the end.
void Release(bool at_end) {
  // The icons were attached to this window, so they are detached before it is destroyed.
  if (window) GMENU_icons.Attach(nullptr);
  window.reset();
  if (at_end && texture) I3D_driver->ReleaseRenderTexture(std::exchange(texture, 0));
}

}  // namespace

void GMENU_ScorePanel_Init() { GM_hud.score_panel = {Draw, Release}; }
