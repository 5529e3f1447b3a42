/*
 * Draws a loading bar with its picture and title, a line of progress text and a download display,
 * all from static state. COM_LDR_Begin resets the bar, COM_LDR_StartPart marks out its next
 * stretch, COM_LDR_Update walks through that and COM_LDR_Complete fills what is left. While no
 * loading is active, steps, pictures and drawing of the loading screen are ignored. Progress text
 * and loading screen share one time stamp that limits how often they are shown; the download
 * display has its own switch and no limit.
 */
#include "engine/core/loader.h"

#include <algorithm>
#include <cmath>

#include "base/clock.h"
#include "base/numbers.h"
#include "engine/core/log.h"
#include "engine/desktop/driver.h"
#include "engine/files/archive.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/screen_picture.h"

namespace {

constexpr u64 REDRAW_INTERVAL = clk::SECOND / 10;  // steps can follow each other faster than a screen shows them
constexpr u32 WHITE = 0xFFFFFFFF;
constexpr u32 BAR_BACK = 0xFF303020;
constexpr u32 BAR_FRONT = 0xFFC0B070;
constexpr u32 TITLE_BACK = 0xA0000000;

s_COM_LDR_State g_state;

struct s_Part {
  float start = 0;
  float weight = 0;
  u32 steps = 0;
  u32 done = 0;
} g_part;

I3D_TEX g_wallpaper = 0;
u64 g_drawn_at = 0;
float g_completed = 0;
bool g_download = false;

void DrawRect(float x, float y, float w, float h, u32 colour, I3D_TEX texture) {
  // In the zigzag order of a strip: four corners give two triangles.
  const s_I3D_VtxS corners[4] = {{x, y, 0, 1, colour, 0, 0},
                                 {x + w, y, 0, 1, colour, 1, 0},
                                 {x, y + h, 0, 1, colour, 0, 1},
                                 {x + w, y + h, 0, 1, colour, 1, 1}};
  I3D_driver->Draw(corners, 2, I3D_FMT_SCREEN_TEX, I3D_TRISTRIP, texture, I3D_MODE_PLAIN);
}

void DrawBar(float x, float y, float w, float fraction) {
  DrawRect(x, y, w, 8, BAR_BACK, 0);
  DrawRect(x, y, w * fraction, 8, BAR_FRONT, 0);
}

// What the parts announce is less than half of the way.
float GetShownFraction() {
  // Parts at 0.3 show 0.6; with half of the completion done the bar stands at 0.6 + 0.4 * 0.5 =
  // 0.8. The cap at 0.9 always leaves a tenth for the completion.
  const float loaded = std::min(2 * g_state.fraction, 0.9f);
  return loaded + (1 - loaded) * g_completed;
}

void DrawTitle(float x, float y) {
  constexpr u32 FONT = 5;
  constexpr float SIZE = 1.4f, MARGIN = 10;
  const float width = SIZE * I3D_driver->TextWidth(FONT, 1, g_state.title.c_str()),
              height = SIZE * I3D_driver->FontHeight(FONT);
  // The y passed in is the top of the bar. With a height of 30 the box goes from y - 50 to y - 10,
  // so one margin stays free above the bar.
  y -= height + 2 * MARGIN;
  DrawRect(x, y, width + 2 * MARGIN, height + MARGIN, TITLE_BACK, 0);
  I3D_driver->Text(x + MARGIN, y + MARGIN / 2, FONT, SIZE, SIZE, WHITE, g_state.title.c_str());
}

void ReleaseWallpaper() {
  // Without a driver the handle is only forgotten.
  if (g_wallpaper && I3D_driver) I3D_driver->ReleaseTexture(g_wallpaper);
  g_wallpaper = 0;
  g_state.wallpaper.clear();
}

// The title stays, so that one set before COM_LDR_Begin survives it; COM_LDR_End clears it.
void Stop() {
  ReleaseWallpaper();
  g_state.active = false;
  g_state.fraction = 0;
  g_state.seconds = 0;
  g_part = {};
  g_completed = 0;
}

}  // namespace

void COM_INFW_Create() {
  g_state.window = true;
  g_state.window_text.clear();
}

void COM_INFW_SetTextV(const char* fmt, const s_FMT_Arg* args, u32 count) {
  const std::string text = FMT_TextV(fmt, args, count);
  LG(LOG_INFO, "%s", text);
  if (!g_state.window) return;
  g_state.window_text = text;
  desk::Log("progress: " + text);
  // The picture is shown again to bring the new text up; the loading screen draws its own.
  if (g_state.active || !I3D_driver || clk::Real() - g_drawn_at < REDRAW_INTERVAL) return;
  I3D_driver->Present();
  g_drawn_at = clk::Real();
}

void COM_INFW_Release() {
  g_state.window = false;
  g_state.window_text.clear();
}

void COM_LDR_Begin(float start) {
  Stop();
  g_state.active = true;
  // Infinite or no number counts as 0. The part has no weight yet, so the first COM_LDR_StartPart
  // begins exactly here.
  g_part.start = std::clamp(std::isfinite(start) ? start : 0, 0.0f, 1.0f);
  g_state.fraction = g_part.start;
  // An earlier drawing must not hold back the first one of this loading.
  g_drawn_at = 0;
}

void COM_LDR_StartPart(float weight, u32 steps) {
  if (!g_state.active) return;
  // Begins where the former part was to end, even if some of its steps never came: start 0.2 and
  // weight 0.3 give 0.5. The weight is cut to what is left, so the bar can't pass 1.
  const float start = std::min(g_part.start + g_part.weight, 1.0f);
  g_part = {start, std::isfinite(weight) ? std::clamp(weight, 0.0f, 1 - start) : 0, steps, 0};
  g_state.fraction = start;
}

void COM_LDR_Update() {
  if (!g_state.active) return;
  // Steps beyond the announced number don't move the bar, and a part with 0 steps never gets to
  // the division.
  if (g_part.done < g_part.steps) {
    g_part.done++;
    g_state.fraction =
        g_part.start + g_part.weight * static_cast<float>(g_part.done) / static_cast<float>(g_part.steps);
  }
  if (clk::Real() - g_drawn_at >= REDRAW_INTERVAL) COM_LDR_Render();
}

void COM_LDR_TimeStep(float dt) {
  if (g_state.active) g_state.seconds += dt;
}

void COM_LDR_Render() {
  if (!g_state.active || !I3D_driver) return;
  g_drawn_at = clk::Real();
  const float w = static_cast<float>(I3D_driver->ScreenWidth());
  const float h = static_cast<float>(I3D_driver->ScreenHeight());
  I3D_driver->ClearToBlack();
  if (g_wallpaper) REN_DrawFillingPicture(g_wallpaper);
  DrawBar(w * 0.1f, h * 0.9f, w * 0.8f, GetShownFraction());
  // The title has precedence; progress text shows below the bar only without one.
  if (!g_state.title.empty())
    DrawTitle(w * 0.1f, h * 0.9f);
  else if (!g_state.window_text.empty())
    I3D_driver->Text(w * 0.1f, h * 0.9f + 12, 1, 1, 1, WHITE, g_state.window_text.c_str());
  I3D_driver->EndScene();
  I3D_driver->Present();
}

void COM_LDR_Complete(float share) {
  if (!g_state.active) return;
  g_completed = std::clamp(share, 0.0f, 1.0f);
  // The full bar is drawn even right after another drawing, or its end might never be seen.
  if (share >= 1 || clk::Real() - g_drawn_at >= REDRAW_INTERVAL) COM_LDR_Render();
}

void COM_LDR_SetTitle(const std::u16string& title) { g_state.title = title; }

void COM_LDR_End() {
  Stop();
  g_state.title.clear();
}
void COM_LDR_Kill() { COM_LDR_End(); }
bool COM_LDR_IsActive() { return g_state.active; }

void COM_LDR_ShowPicture(const char* file) {
  if (!g_state.active || !BF_FileExist(file)) return;
  ReleaseWallpaper();
  g_state.wallpaper = file;
  // Without a driver only the name is kept, for COM_LDR_GetState.
  if (I3D_driver) g_wallpaper = I3D_driver->LoadTexture(file);
  COM_LDR_Render();
}

// A picture that the mission brought stays.
void COM_LDR_ShowLevelWallpaper(const char* level_data_folder) {
  if (g_wallpaper) return;
  COM_LDR_ShowPicture((std::string(level_data_folder ? level_data_folder : "") + "\\level.tga").c_str());
}

void COM_LDR_Download_Init() { g_download = true; }
void COM_LDR_Download_Release() { g_download = false; }

// Neither clears nor presents, unlike COM_LDR_Render: it adds to a frame that the caller begins
// and shows.
void COM_LDR_RenderDownload(const s_COM_LDR_Download* download) {
  if (!g_download || !download || !I3D_driver) return;
  const float w = static_cast<float>(I3D_driver->ScreenWidth());
  const float y = static_cast<float>(I3D_driver->ScreenHeight()) * 0.8f;
  const float line = I3D_driver->FontHeight(1);
  // Converted before adding, for the sum of two u32 could wrap around.
  const float got = static_cast<float>(download->resumed) + static_cast<float>(download->done);
  if (download->title) I3D_driver->Text(w * 0.3f, y, 1, 1, 1, WHITE, download->title);
  if (download->file) I3D_driver->Text(w * 0.3f, y + line, 1, 1, 1, WHITE, download->file);
  DrawBar(w * 0.3f, y + 2 * line + 4, w * 0.4f, std::min(Ratio(got, static_cast<float>(download->size), 0), 1.0f));
}

const s_COM_LDR_State& COM_LDR_GetState() { return g_state; }
