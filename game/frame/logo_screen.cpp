// The logos before the game starts: pictures that grow, stand and fade on a fixed schedule.
#include <algorithm>
#include <array>

#include "engine/render/i3d_driver.h"
#include "engine/sound/music.h"
#include "game/core/host_settings.h"

namespace {

// Plays a timed table of logos over one screen area, with a single static state behind the GAM_LGS
// functions. GAM_LGS_Init loads the pictures and sets the clock to zero, GAM_LGS_DoTick advances
// it, and GAM_LGS_Render draws each logo whose time has come. GAM_LGS_SetBreak lays a fade over
// the whole picture, and GAM_LGS_WholeDone tells when either way of ending is complete.
// GAM_LGS_Release then frees the textures.
constexpr const char* PICTURES[] = {"g\\textures\\logo\\logo0", "g\\textures\\logo\\logo1", "g\\textures\\logo\\logo2",
                                    "g\\textures\\logo\\logo3", "g\\textures\\logo\\logo4"};
constexpr u32 MUSIC_CHANNEL = 71, MUSIC_FADE_MS = 1000;

struct s_Size {  // fractions of the screen area
  float w, h;
};

// Fades in until t1, stands until t2, is gone at t3.
struct s_Logo {
  // Index into PICTURES and, in the same order, screen.textures.
  u32 picture;
  float x, y;  // centre
  // Times are seconds since GAM_LGS_Init and must not decrease from t0 to t3. Where t2 equals t1,
  // the logo fades out as soon as it is fully there.
  float t0;
  s_Size size0;
  float t1;
  s_Size size1;
  float t2, t3;
  s_Size size3;
};
// Later rows are drawn over earlier ones. Pictures 0 to 2 come twice: large in the middle, then
// small at the bottom, where they stay until 12.7 together. The largest t3, 20.6, sets the length
// of the sequence.
constexpr s_Logo LOGOS[] = {
    {0, 0.5f, 0.49f, 1.0f, {0.5f, 0.67f}, 2.8f, {0.525f, 0.7f}, 2.8f, 3.6f, {0.55f, 0.73f}},
    {0, 0.2f, 0.88f, 2.9f, {0.17f, 0.22f}, 4.1f, {0.17f, 0.22f}, 11.2f, 12.7f, {0.17f, 0.22f}},
    {1, 0.5f, 0.49f, 3.7f, {0.5f, 0.67f}, 5.0f, {0.525f, 0.7f}, 5.0f, 5.8f, {0.55f, 0.73f}},
    {1, 0.8f, 0.88f, 5.1f, {0.17f, 0.22f}, 6.3f, {0.17f, 0.22f}, 11.2f, 12.7f, {0.17f, 0.22f}},
    {2, 0.5f, 0.49f, 5.9f, {0.5f, 0.67f}, 7.2f, {0.525f, 0.7f}, 7.2f, 8.0f, {0.55f, 0.73f}},
    {2, 0.5f, 0.88f, 7.3f, {0.17f, 0.22f}, 8.5f, {0.17f, 0.22f}, 11.2f, 12.7f, {0.17f, 0.22f}},
    {3, 0.5f, 0.475f, 8.7f, {0.2f, 0.132f}, 10.2f, {0.225f, 0.1485f}, 10.2f, 11.2f, {0.25f, 0.165f}},
    {4, 0.512f, 0.45f, 11.6f, {0.65f, 0.4358f}, 14.6f, {0.75f, 0.502f}, 19.6f, 20.6f, {0.75f, 0.502f}},
};

struct s_Screen {
  GAM_LGS_init_info area;
  // 0 stands for a texture that is not loaded.
  std::array<I3D_TEX, std::size(PICTURES)> textures{};
  float time = 0;
  bool ends_early = false;
  float end_length = 0, end_time = 0;
};
s_Screen screen;

// Not clamped. An empty span counts as complete, which also avoids a division by zero. For the
// first logo at 1.9, (1.9 - 1.0) / (2.8 - 1.0) = 0.5.
float Part(float time, float from, float to) { return to > from ? (time - from) / (to - from) : 1; }
s_Size Between(s_Size a, s_Size b, float t) { return {a.w + t * (b.w - a.w), a.h + t * (b.h - a.h)}; }
// 0 at 0 and 2, 1 at 1.
float Opacity(float e) { return e * (2 - e); }

// Falls from 1 to 0 during an early end: 0.5 s into one of 2 s it is 0.75. A length of zero hides
// the logos at once.
float EarlyEndFactor() {
  if (!screen.ends_early) return 1;
  return screen.end_length > 0 ? 1 - screen.end_time / screen.end_length : 0;
}

void DrawPicture(I3D_TEX texture, float x, float y, s_Size size, float opacity) {
  const GAM_LGS_init_info& area = screen.area;
  const float cx = area.x + x * area.width, cy = area.y + y * area.height;
  const float half_w = size.w * area.width / 2, half_h = size.h * area.height / 2;
  // Opacity goes into the top byte over white, so 0.75 gives 191. It has to be within 0 to 1, or
  // the byte would overflow; DrawLogo sees to that.
  const u32 colour = static_cast<u32>(opacity * 255) << 24 | 0xFFFFFF;
  // A strip needs this zigzag order: the two triangles share the edge from top right to bottom
  // left.
  const s_I3D_VtxS corners[] = {{cx - half_w, cy - half_h, 0, 1, colour, 0, 0},
                                {cx + half_w, cy - half_h, 0, 1, colour, 1, 0},
                                {cx - half_w, cy + half_h, 0, 1, colour, 0, 1},
                                {cx + half_w, cy + half_h, 0, 1, colour, 1, 1}};
  I3D_driver->Draw(corners, 2, I3D_FMT_SCREEN_TEX, I3D_TRISTRIP, texture, I3D_MODE_PLAIN);
}

void DrawLogo(const s_Logo& logo) {
  s_Size size = logo.size1;
  float opacity = 1;
  if (screen.time < logo.t1) {
    const float e = Part(screen.time, logo.t0, logo.t1);
    size = Between(logo.size0, logo.size1, e);
    opacity = Opacity(e);
  } else if (screen.time >= logo.t2) {
    const float f = Part(screen.time, logo.t2, logo.t3);
    size = Between(logo.size1, logo.size3, f);
    // f + 1 runs from 1 to 2, the falling half of the curve: the first logo at 3.2 has f = 0.5 and
    // opacity 1.5 * 0.5 = 0.75.
    opacity = Opacity(f + 1);
  }
  opacity = std::clamp(opacity, 0.0f, 1.0f) * EarlyEndFactor();
  DrawPicture(screen.textures[logo.picture], logo.x, logo.y, size, opacity);
}

// Zeroing the handles lets this run again without a double release, and skipping zeros lets it
// clean up after a load that stopped midway.
void ReleaseTextures() {
  for (I3D_TEX& texture : screen.textures) {
    if (texture) I3D_driver->ReleaseTexture(texture);
    texture = 0;
  }
}

}  // namespace

int GAM_LGS_Init(GAM_LGS_init_info* info) {
  if (!info) return -1;
  // Also puts clock, early end and handles back to their defaults, so textures of an earlier run
  // must have been released before.
  screen = {*info};
  for (size_t i = 0; i < screen.textures.size(); i++) {
    screen.textures[i] = I3D_driver->LoadTexture(PICTURES[i]);
    if (!screen.textures[i]) {
      ReleaseTextures();
      return -2;
    }
  }
  return 0;
}

bool GAM_LGS_DoTick(float seconds) {
  screen.time += seconds;
  // Capped at end_length, so EarlyEndFactor can't drop below 0. The main clock runs on, and logos
  // keep moving while they fade.
  if (screen.ends_early) screen.end_time = std::min(screen.end_time + seconds, screen.end_length);
  return false;
}

int GAM_LGS_SetBreak(float seconds) {
  // A second call must not restart the fade that is under way.
  if (screen.ends_early) return -1;
  screen.ends_early = true;
  screen.end_length = std::max(seconds, 0.0f);
  screen.end_time = 0;
  SNDS_Music_StopFade(MUSIC_CHANNEL, static_cast<u32>(screen.end_length * 1000));
  return 0;
}

bool GAM_LGS_Render() {
  I3D_driver->Switch(true);
  for (const s_Logo& logo : LOGOS)
    if (screen.time >= logo.t0 && screen.time <= logo.t3) DrawLogo(logo);
  return false;
}

bool GAM_LGS_WholeDone() {
  if (screen.ends_early) return screen.end_time >= screen.end_length;
  // Strictly later than t3, because GAM_LGS_Render still draws a logo at t3 itself.
  return std::all_of(std::begin(LOGOS), std::end(LOGOS), [](const s_Logo& logo) { return screen.time > logo.t3; });
}

bool GAM_LGS_Release() {
  ReleaseTextures();
  // After an early end GAM_LGS_SetBreak has already started the music's fade, with its own length.
  if (!screen.ends_early) SNDS_Music_StopFade(MUSIC_CHANNEL, MUSIC_FADE_MS);
  return false;
}
