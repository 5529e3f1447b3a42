// The two places where menus appear: over the 3D view, and in the plain window of a dedicated server.
#include <bit>

#include "engine/core/texts.h"
#include "engine/render/i3d_driver.h"
#include "game/gui/text.h"
#include "game/gui/texts.h"
#include "game/menus/master_menu.h"

namespace {

class c_RendererDisplay : public c_GMENU_Display {
 public:
  ~c_RendererDisplay() override { ReleaseTexture(); }
  s_WND* GetWindow() override { return window; }
  s_GUI_Rect GetArea() override {
    return {0, 0, static_cast<i32>(I3D_driver->ScreenWidth()), static_cast<i32>(I3D_driver->ScreenHeight())};
  }

  // Each frame clears the screen, so the picture is shown again whether it changed or not.
  int Present(const c_GUIB_Bitmap& canvas, const s_GUI_Rect& dirty) override {
    const u32 w = std::bit_ceil(canvas.GetWidth()), h = std::bit_ceil(canvas.GetHeight());
    if (w != width || h != height) {
      ReleaseTexture();
      texture = I3D_driver->CreateRenderTexture(width = w, height = h);
    }
    if (!texture) return 0;
    if (!dirty.IsEmpty()) CopyRows(canvas, dirty.y, dirty.Bottom());
    DrawQuad(static_cast<float>(canvas.GetWidth()) / static_cast<float>(w),
             static_cast<float>(canvas.GetHeight()) / static_cast<float>(h));
    return 1;
  }

 private:
  void ReleaseTexture() {
    if (texture && I3D_driver) I3D_driver->ReleaseRenderTexture(texture);
    texture = 0;
  }

  void CopyRows(const c_GUIB_Bitmap& canvas, i32 top, i32 bottom) const {
    const size_t words = canvas.GetWidth();
    s_I3D_Lock lock{texture, 0, 0, 0, top, static_cast<i32>(words), bottom};
    u8* row = static_cast<u8*>(I3D_driver->LockTexture(&lock));
    if (!row) return;
    for (i32 y = top; y < bottom; y++, row += lock.pitch)
      memcpy(row, canvas.GetPixels() + words * y, words * sizeof(u32));
    I3D_driver->UnlockTexture(texture);
  }

  void DrawQuad(float u, float v) {
    constexpr u32 WHITE = 0xFFFFFFFF;
    const float w = static_cast<float>(GetArea().w), h = static_cast<float>(GetArea().h);
    const s_I3D_VtxS corners[] = {
        {0, 0, 0, 1, WHITE, 0, 0}, {w, 0, 0, 1, WHITE, u, 0}, {0, h, 0, 1, WHITE, 0, v}, {w, h, 0, 1, WHITE, u, v}};
    I3D_driver->BeginScene();
    I3D_driver->Switch(0);
    I3D_driver->Draw(corners, 2, I3D_FMT_SCREEN_TEX, I3D_TRISTRIP, texture, I3D_MODE_PLAIN, 1, 1);
    I3D_driver->Switch(1);
    I3D_driver->EndScene();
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
    if (IsWindow(window)) DestroyWindow(window);
  }
  s_WND* GetWindow() override { return window; }
  s_GUI_Rect GetArea() override { return {0, 0, WIDTH, HEIGHT}; }
  int Present(const c_GUIB_Bitmap&, const s_GUI_Rect& dirty) override {
    const RECT changed{dirty.x, dirty.y, dirty.Right(), dirty.Bottom()};
    if (!dirty.IsEmpty()) InvalidateRect(window, &changed, 0);
    return 1;
  }

 private:
  static constexpr i32 WIDTH = 640, HEIGHT = 480;
  static iptr Proc(s_WND* wnd, u32 msg, uptr, iptr) {
    return msg == WM_CLOSE ? SendMessage(wnd, WM_KEYDOWN, GUI_KEY_ESCAPE, 0), 1 : 0;
  }
  s_WND* const window = CreateFrame(GUI_Narrow(WTXT_Get(TXT_HOST_GAME)).c_str(), WIDTH, HEIGHT, Proc);
};

}  // namespace

std::unique_ptr<c_GMENU_Display> GMENU_MakeRendererDisplay() { return std::make_unique<c_RendererDisplay>(); }
std::unique_ptr<c_GMENU_Display> GMENU_MakeWindowDisplay() { return std::make_unique<c_WindowDisplay>(); }
