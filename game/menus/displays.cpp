// The two places where menus appear: over the 3D view, and in the plain window of a dedicated server.
#include <bit>
#include <cstring>

#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/render/i3d_driver.h"
#include "game/gui/text.h"
#include "game/gui/texts.h"
#include "game/menus/master_menu.h"

namespace {

// Shows the menu canvas over the 3D picture. Present copies the changed rows into a texture and
// draws it as a rectangle; GetArea gives the canvas size in pixels, and GetPlace the part of the
// screen that the picture covers.
class c_RendererDisplay : public c_GMENU_Display {
 public:
  ~c_RendererDisplay() override { ReleaseTexture(); }
  s_WND* GetWindow() override { return window; }
  // Pixels, which can be finer than what the game counts in.
  s_GUI_Rect GetArea() override {
    const s_GUI_Rect units = GetScreen();
    const i32 width = static_cast<i32>(I3D_driver->RenderWidth());
    // The height follows from the proportions of the screen, rounded to the nearest: 1024 x 768
    // units at a render width of 1600 give 1200.
    return {0, 0, width, (width * units.h + units.w / 2) / units.w};
  }
  // After a change of the window the picture keeps its proportions and stands in the middle.
  s_GUI_Rect GetPlace(i32 w, i32 h) override {
    constexpr i32 ROUNDING = 2;
    const s_GUI_Rect all = GetScreen();
    if (!w || !h) return all;
    // `across` is the width that the picture needs at full screen height, `down` the height at
    // full width; the smaller of each and the screen fits. A canvas of 400 x 400 on a screen of
    // 1000 x 500 gives 500 and 1000, so it is shown as 500 x 500.
    const i32 across = (all.h * w + h / 2) / h, down = (all.w * h + w / 2) / w;
    // A difference this small comes from rounding to whole numbers and must not leave thin bars at
    // the edges.
    if (std::abs(across - all.w) <= ROUNDING) return all;
    return all.Centred(std::min(across, all.w), std::min(down, all.h));
  }

  // Each frame clears the screen, so the picture is shown again whether it changed or not.
  bool Present(const c_GUIB_Bitmap& canvas, const s_GUI_Rect& dirty) override {
    // The texture's sides are powers of two, so the canvas fills only a part of it: 800 x 600 lies
    // in 1024 x 1024, and the rectangle below is drawn with u = 0.78125 and v = 0.5859375.
    const u32 w = std::bit_ceil(canvas.GetWidth()), h = std::bit_ceil(canvas.GetHeight());
    if (w != width || h != height) {
      ReleaseTexture();
      width = w;
      height = h;
      texture = I3D_driver->CreateRenderTexture(width, height);
    }
    if (!texture) return false;
    if (!dirty.IsEmpty()) CopyRows(canvas, dirty.y, dirty.Bottom());
    I3D_driver->Switch(canvas.GetWidth() != static_cast<u32>(GetArea().w));  // smooth only when it is not exact
    const s_GUI_Rect all = GetScreen(),
                     place = GetPlace(static_cast<i32>(canvas.GetWidth()), static_cast<i32>(canvas.GetHeight()));
    // Black goes first over the whole screen when the picture leaves bars beside or above it.
    if (place.w < all.w || place.h < all.h) DrawQuad(all, 0xFF000000, 0, 0, 0);
    DrawQuad(place, 0xFFFFFFFF, texture, static_cast<float>(canvas.GetWidth()) / static_cast<float>(w),
             static_cast<float>(canvas.GetHeight()) / static_cast<float>(h));
    // Set back for whatever is drawn after the menu.
    I3D_driver->Switch(true);
    I3D_driver->EndScene();
    return true;
  }

 private:
  void ReleaseTexture() {
    // The display can outlive the driver, and then there is nobody left to give the texture back
    // to.
    if (texture && I3D_driver) I3D_driver->ReleaseRenderTexture(texture);
    texture = 0;
  }

  void CopyRows(const c_GUIB_Bitmap& canvas, i32 top, i32 bottom) const {
    const size_t words = canvas.GetWidth();
    s_I3D_Lock lock{texture, 0, 0, 0, top, static_cast<i32>(words), bottom};
    // The lock starts at `top`, so this points to the first changed row and not to the first of
    // the texture. The rows are stepped by the pitch, as those of the texture can be longer than
    // those of the canvas.
    u8* row = static_cast<u8*>(I3D_driver->LockTexture(&lock));
    if (!row) return;
    for (i32 y = top; y < bottom; y++, row += lock.pitch)
      memcpy(row, canvas.GetPixels() + words * y, words * sizeof(u32));
    I3D_driver->UnlockTexture(texture);
  }

  static void DrawQuad(const s_GUI_Rect& area, u32 colour, I3D_TEX picture, float u, float v) {
    const float x = static_cast<float>(area.x), y = static_cast<float>(area.y),
                right = static_cast<float>(area.Right()), bottom = static_cast<float>(area.Bottom());
    // In the order of a triangle strip: the upper two corners, then the lower two, which makes two
    // triangles.
    const s_I3D_VtxS corners[] = {{x, y, 0, 1, colour, 0, 0},
                                  {right, y, 0, 1, colour, u, 0},
                                  {x, bottom, 0, 1, colour, 0, v},
                                  {right, bottom, 0, 1, colour, u, v}};
    I3D_driver->Draw(corners, 2, I3D_FMT_SCREEN_TEX, I3D_TRISTRIP, picture, I3D_MODE_PLAIN);
  }

  static s_GUI_Rect GetScreen() {
    return {0, 0, static_cast<i32>(I3D_driver->ScreenWidth()), static_cast<i32>(I3D_driver->ScreenHeight())};
  }

  s_WND* const window = I3D_driver->MainWindow();
  I3D_TEX texture = 0;
  u32 width = 0, height = 0;
};

// Windows of the desktop live in memory: the canvas is all there is to see of this one.
class c_WindowDisplay : public c_GMENU_Display {
 public:
  c_WindowDisplay() {
    SetForegroundWindow(window);
    SetFocus(window);
  }
  ~c_WindowDisplay() override {
    // The window may have been destroyed before its display.
    if (IsWindow(window)) DestroyWindow(window);
  }
  s_WND* GetWindow() override { return window; }
  s_GUI_Rect GetArea() override { return {0, 0, WIDTH, HEIGHT}; }
  bool Present(const c_GUIB_Bitmap&, const s_GUI_Rect& dirty) override {
    const RECT changed{dirty.x, dirty.y, dirty.Right(), dirty.Bottom()};
    // Nothing is drawn here: the changed part is only marked, and the window's painting follows
    // from that.
    if (!dirty.IsEmpty()) InvalidateRect(window, &changed, 0);
    return true;
  }

 private:
  static constexpr i32 WIDTH = 640, HEIGHT = 480;
  // Closing the window becomes a press of Escape, so the menu decides what that means.
  static iptr Proc(s_WND* wnd, u32 msg, uptr, iptr) {
    if (msg != WM_CLOSE) return 0;
    SendMessage(wnd, WM_KEYDOWN, GUI_KEY_ESCAPE, 0);
    return 1;
  }
  // Made before the constructor's body runs, which already gives it the focus.
  s_WND* const window = CreateFrame(TXT_ToUtf8(WTXT_Get(TXT_HOST_GAME)).c_str(), WIDTH, HEIGHT, Proc);
};

}  // namespace

std::unique_ptr<c_GMENU_Display> GMENU_MakeRendererDisplay() { return std::make_unique<c_RendererDisplay>(); }
std::unique_ptr<c_GMENU_Display> GMENU_MakeWindowDisplay() { return std::make_unique<c_WindowDisplay>(); }
