/*
 * Runs the software renderer around its raster: size, camera, clearing, text, textures, finished
 * pictures and the properties of lights. Callers measure the screen in units, which Resize relates
 * to pixels; the raster works in pixels. Drawing calls queue shapes and note themselves in a log
 * that lasts until the next Clear. Finish has the raster complete the queue, so whatever reads
 * pixels or shows them calls it first. Changes of size, camera or viewing distance all go through
 * UpdateView, which hands the raster a matching view.
 */
#include "engine/render/soft_driver.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

#include "base/codepage.h"
#include "engine/core/profiler.h"
#include "engine/core/utf8.h"
#include "engine/desktop/pictures.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/physics/level_faces.h"
#include "engine/render/lighting.h"
#include "engine/render/particles.h"
#include "engine/render/picture_files.h"
#include "engine/render/scene_draw.h"
#include "engine/render/screen_picture.h"
#include "engine/render/spanned_width.h"
#include "engine/scene/node.h"

// Not owned here: a driver that is destroyed clears the pointer if it is the current one.
I3D_Driver* I3D_driver = nullptr;

namespace {

// The log keeps text in the narrow form, so HasText has to be asked in that form too.
std::string Narrow(const std::u16string& text) {
  std::string s;
  for (const char16_t c : text) s += TXT_Narrow(c);
  return s;
}

// Weighs red, green and blue 3 : 6 : 1 and ignores alpha: white gives 255, pure red 76.
u32 Brightness(u32 argb) { return ((argb >> 16 & 255) * 3 + (argb >> 8 & 255) * 6 + (argb & 255)) / 10; }

}  // namespace

// A side of 0 becomes 1. Units and pixels are the same until Resize sets another scale.
c_SoftDriver::c_SoftDriver(u32 width, u32 height)
    : raster(std::max(width, 1u), std::max(height, 1u)), screen_width(raster.width), screen_height(raster.height) {
  world.SetIdentity();
  UpdateView();
}

c_SoftDriver::~c_SoftDriver() {
  if (I3D_driver == this) I3D_driver = nullptr;
}

// Searches what was written since the last Clear. A part of a line is enough, but text split over
// two calls is not found.
bool c_SoftDriver::HasText(const char* text) const {
  return std::any_of(log.begin(), log.end(), [&](const s_DrawRec& r) {
    return r.kind == s_DrawRec::e_Kind::text && r.text.find(text) != std::string::npos;
  });
}

// Takes pixels, not units. Outside the picture the answer is 0, the same as for a pixel that holds
// 0.
u32 c_SoftDriver::Pixel(u32 x, u32 y) const {
  if (x >= raster.width || y >= raster.height) return 0;
  Finish();
  return raster.Row(y)[x];
}

// The order matters: queued shapes point at texture levels and glyphs, so old ones may go only
// after the raster has painted the queue.
void c_SoftDriver::Finish() const {
  raster.Finish();
  textures.DropOld();
  glyphs.DropOld();
}

// --- host window ---

void c_SoftDriver::DeviceTexts(const char** a, const char** b) {
  if (a) *a = "Software renderer";
  if (b) *b = "32-bit colour";
}

bool c_SoftDriver::SetTextureCursor(const char* file) {
  cursor = textures.FindFile(file);
  return !cursor.empty();
}

// The callback comes last, so it finds a finished picture and a frame count that includes this
// frame.
void c_SoftDriver::Present() {
  const c_PROF3_Scope measured(PROF_PAGE_FLIP);
  Finish();
  frames++;
  if (on_present) on_present();
}

// The units are rounded to a whole number first, and the scale then follows from them, so that
// they fill the picture exactly: 1000 pixels at 1.5 make 667 units of 1.4993 pixels.
void c_SoftDriver::Resize(u32 width, u32 height, float pixels_per_unit) {
  raster.Resize(std::max(width, 1u), std::max(height, 1u));
  const auto fit = [&](u32 pixels, u32* units, float* pixels_per) {
    const float length = static_cast<float>(pixels);
    *units = std::max(static_cast<u32>(std::lround(length / std::max(pixels_per_unit, 0.01f))), 1u);
    *pixels_per = length / static_cast<float>(*units);
  };
  // Both directions keep a scale of their own, as the rounding may differ between them.
  fit(raster.width, &screen_width, &pixels_across);
  fit(raster.height, &screen_height, &pixels_down);
  UpdateView();
}

// --- screen, frame and camera ---

void c_SoftDriver::Viewport(float* x, float* y, float* w, float* h) {
  if (x) *x = 0;
  if (y) *y = 0;
  if (w) *w = static_cast<float>(screen_width);
  if (h) *h = static_cast<float>(screen_height);
}

c_SoftDriver::s_PixelArea c_SoftDriver::ToPixels(u32 x, u32 y, u32 w, u32 h) const {
  const auto across = [this](u64 units) { return static_cast<u32>(static_cast<float>(units) * pixels_across + 0.5f); };
  const auto down = [this](u64 units) { return static_cast<u32>(static_cast<float>(units) * pixels_down + 0.5f); };
  x = std::min(x, screen_width);
  y = std::min(y, screen_height);
  // The sums are 64 bits wide, so a huge width is cut at the edge of the screen instead of
  // wrapping around.
  const u64 right = std::min<u64>(u64{x} + w, screen_width), bottom = std::min<u64>(u64{y} + h, screen_height);
  return {across(x), down(y), across(right) - across(x), down(bottom) - down(y)};
}

void c_SoftDriver::UpdateView() {
  raster.SetViewport(0, 0, raster.width, raster.height);
  const float width = static_cast<float>(screen_width);
  const float spanned = I3D_SpannedWidth(width, static_cast<float>(screen_height));
  // Where the screen is wider than what the camera's angle spans, the angle grows by its tangent,
  // so more shows at the sides at the same scale. At twice the width, 90 degrees become about 127.
  const float fov = width > spanned ? 2 * std::atan(std::tan(camera.fov / 2) * width / spanned) : camera.fov;
  raster.SetView(camera.pos, camera.dir, camera.up, fov, camera.near_, camera.far_ * distance_factor);
}

// Makes the levels of textures ahead of drawing: of the fresh ones, or of all if both flags are
// false.
void c_SoftDriver::UpdateResources(bool a, bool b) {
  if (!raster_on) return;
  std::vector<I3D_TEX> wanted = textures.TakeFresh();
  if (!a && !b) {
    wanted.resize(textures.Count());
    std::iota(wanted.begin(), wanted.end(), 0u);
  }
  raster.ForEach(static_cast<u32>(wanted.size()), [&](u32 i) {
    if (s_SoftTexture* texture = textures.Get(wanted[i])) textures.SceneLevels(texture);
  });
}

void c_SoftDriver::Clear(u32 x, u32 y, u32 w, u32 h, u32 flags, u32 argb, float) {
  // Emptied before the test of raster_on, so the log starts anew with each Clear even when nothing
  // is painted.
  log.clear();
  if (!raster_on) return;
  // The game clears the depth alone; without a sky the last frame would shine through.
  const u32 colour = flags & I3D_CLEAR_COLOUR ? argb : COM_REN_GetBackgroudFogColor();
  const s_PixelArea area = ToPixels(x, y, w, h);
  raster.Clear(area.x, area.y, area.w, area.h, true, colour, true);
}

void c_SoftDriver::DrawParticles(int layer) { PTC_Render(layer); }

void c_SoftDriver::AfterScene() {
  if (!raster_on) return;
  // Smoothing comes first, so that the doubled picture is made from smoothed edges.
  raster.SmoothEdges();
  if (effect_strength > 0) DoubleScene();
}

// A blow to the head: the picture doubles towards its middle.
void c_SoftDriver::DoubleScene() {
  // The picture is copied first, because rows are overwritten below while others still read from
  // them.
  before_effect.resize(size_t{raster.width} * raster.height);
  raster.ForRows([&](u32 first, u32 last) {
    for (u32 y = first; y < last; y++)
      std::copy_n(raster.Row(y), raster.width, &before_effect[size_t{y} * raster.width]);
  });
  // With a strength of 0.1 and the middle at 320, column 0 takes from column 32: the second
  // picture is an enlarged one. Strengths above 0.5 count as 0.5.
  const float shrink = 1 - std::min(effect_strength, 0.5f);
  const auto towards = [shrink](float centre, u32 at) {
    return static_cast<u32>(centre + (static_cast<float>(at) - centre) * shrink);
  };
  std::vector<u32> column(raster.width);
  // The source columns are the same in all rows, so they are worked out once.
  for (u32 x = 0; x < raster.width; x++) column[x] = towards(raster.view.centre_x, x);
  raster.ForRows([&](u32 first, u32 last) {
    for (u32 y = first; y < last; y++) {
      u32* out = raster.Row(y);
      const u32* from = before_effect.data() + size_t{towards(raster.view.centre_y, y)} * raster.width;
      // Mixes both pictures half and half. The mask removes the bit that each byte gets from its
      // neighbour in the shift, and the halved sums cannot carry over: 255 and 255 give 254.
      for (u32 x = 0; x < raster.width; x++)
        out[x] = ((out[x] >> 1 & 0x7F7F7F) + (from[column[x]] >> 1 & 0x7F7F7F)) | 0xFF000000;
    }
  });
}

bool c_SoftDriver::ShowScene(bool show) {
  show_scene = show;
  return true;
}

void c_SoftDriver::SetCamera(const I3D_CameraProp* in) {
  camera = *in;
  // Half of 3.1 stays below a right angle, where the tangent in UpdateView would grow without
  // bound.
  camera.fov = std::clamp(camera.fov, 0.01f, 3.1f);  // who asks where a pixel looks gets what is drawn
  UpdateView();
}

// Zero, negative factors and NaN count as 1.
void c_SoftDriver::SetViewDistanceFactor(float factor) {
  distance_factor = factor > 0 ? factor : 1;
  UpdateView();
}

// Answers in screen units, not pixels, with y growing downwards. On false, x and y stay untouched.
bool c_SoftDriver::ProjectPoint(const c_Vector3& p, float* x, float* y) {
  const c_Vector3 v = raster.view.ToView(p);
  // Points behind or almost at the eye have no place on the screen. Written as a negation, the
  // test turns NaN away as well.
  if (!(v.z > 0.001f)) return false;
  *x = (raster.view.centre_x + v.x * raster.view.focal / v.z) / pixels_across;
  *y = (raster.view.centre_y - v.y * raster.view.focal / v.z) / pixels_down;
  return true;
}

// Gives the extent along x alone.
void c_SoftDriver::SceneExtent(float* lo, float* hi) {
  s_bound box;
  COL_CFaces_GetAllSceneBoundFromCfaceList(&box);
  *lo = box.min_x;
  *hi = box.max_x;
}

// Null goes back to no transformation. This matrix applies to vertices given to Draw, not to
// meshes.
void c_SoftDriver::SetWorld(const c_Matrix* m) {
  if (m)
    world = *m;
  else
    world.SetIdentity();
}

void c_SoftDriver::SetRenderState(u32 id, u32 v) {
  if (id < std::size(render_state)) render_state[id] = v;
}

bool c_SoftDriver::GetFog(s_I3D_Fog* out) {
  if (out) *out = fog;
  return fog.on != 0;
}

// Null puts back the fog of a fresh s_I3D_Fog.
void c_SoftDriver::SetFog(const s_I3D_Fog* in) { fog = in ? *in : s_I3D_Fog(); }

// --- text ---

float c_SoftDriver::TextWidth(u32 font, float scale, const char* text) {
  return TextWidth(font, scale, TXT_FromUtf8(text ? text : "").c_str());
}
// All letters share one cell width, so counting suffices: 10 letters of 8 at a scale of 1.5 are
// 120 wide.
float c_SoftDriver::TextWidth(u32 font, float scale, const char16_t* text) {
  return text ? static_cast<float>(std::char_traits<char16_t>::length(text) * GLYPH_Cell(font).w) * scale : 0;
}
float c_SoftDriver::FontHeight(u32 font) { return static_cast<float>(GLYPH_Cell(font).h); }

u32 c_SoftDriver::FitChars(u32 font, float scale, float width, const char16_t* text) {
  if (!text || !(width > 0) || !(scale > 0)) return 0;
  // A width of 100 with cells of 8 at a scale of 1.5 gives 8.33, so 8 letters fit.
  const float fit = std::floor(width / (static_cast<float>(GLYPH_Cell(font).w) * scale));
  const size_t length = std::char_traits<char16_t>::length(text);
  // Compared as float before the cast, so a quotient too large for a u32 is never converted.
  return fit < static_cast<float>(length) ? static_cast<u32>(fit) : static_cast<u32>(length);
}

void c_SoftDriver::Text(float x, float y, u32 font, float sx, float sy, u32 argb, const char16_t* text) {
  DrawLine(x, y, font, sx, sy, argb, text ? text : u"");
}
void c_SoftDriver::Text(float x, float y, u32 font, float sx, float sy, u32 argb, const char* text) {
  DrawLine(x, y, font, sx, sy, argb, TXT_FromUtf8(text ? text : ""));
}

void c_SoftDriver::DrawLine(float x, float y, u32 font, float sx, float sy, u32 argb, const std::u16string& text) {
  const s_GlyphSize cell = GLYPH_Cell(font);
  float step = static_cast<float>(cell.w) * sx, height = static_cast<float>(cell.h) * sy;
  // The record is in screen units and made before anything can return, so text that is too small,
  // too far away or not painted is logged too.
  s_DrawRec& rec = log.emplace_back();
  rec.kind = s_DrawRec::e_Kind::text;
  rec.text = Narrow(text);
  rec.font = font;
  rec.argb = argb;
  rec.x = x;
  rec.y = y;
  rec.left = x;
  rec.top = y;
  rec.right = x + step * static_cast<float>(text.size());
  rec.bottom = y + height;
  x *= pixels_across;
  y *= pixels_down;
  step *= pixels_across;
  height *= pixels_down;
  // Letters that would round to no pixels, or are larger than a glyph may get, are not painted.
  // The negated tests also stop NaN before the casts below.
  if (!raster_on || !(step > 0.5f && step < 256) || !(height > 0.5f && height < 256)) return;
  // Keeps the positions within what the conversions to i32 can hold.
  if (!(std::fabs(x) < 32768 && std::fabs(y) < 32768)) return;
  const s_GlyphSize size{static_cast<u32>(step + 0.5f), static_cast<u32>(height + 0.5f)};
  // The shadow is black with five eighths of the text's alpha: 255 gives 159. Dark text gets none.
  const u32 shadow = Brightness(argb) > 100 ? (argb >> 24) * 5 / 8 << 24 : 0;  // light letters stand out on any ground
  c_Shapes& shapes = raster.Shapes();
  for (size_t i = 0; i < text.size(); i++) {
    // Blanks and line breaks paint nothing but still take up a cell, since places are counted from
    // the index. A line break does not start a new line here.
    if (text[i] == u' ' || text[i] == u'\n') continue;
    const float at = x + step * static_cast<float>(i);
    if (at > static_cast<float>(raster.width)) break;
    // The shape keeps this pointer until it is painted, which is why Finish drops old glyphs last.
    const u8* glyph = glyphs.Get(size, text[i]);
    const i32 left = static_cast<i32>(std::floor(at + 0.5f)), top = static_cast<i32>(std::floor(y + 0.5f));
    // The thickness grows with the scale and is at least one pixel: 1.5 gives 1, 1.6 gives 2.
    // Under the outlined font the shadow falls twice as far, to show beyond the outline.
    const i32 line = std::max(static_cast<i32>(pixels_down + 0.4f), 1), depth = font == OUTLINED_FONT ? 2 * line : line;
    if (shadow) shapes.Letter({left + depth, top + depth, size.w, size.h, glyph, shadow});
    // The outline is the letter itself in white with the text's alpha, moved in four directions.
    // Shadow, outline and letter must be queued in this order, as later ones cover earlier ones.
    if (font == OUTLINED_FONT)
      for (const auto& [right, down] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}})
        shapes.Letter({left + right * line, top + down * line, size.w, size.h, glyph, argb | 0xFFFFFF});
    shapes.Letter({left, top, size.w, size.h, glyph, argb});
  }
}

// --- textures ---

I3D_TEX c_SoftDriver::LoadTexture(const char* name) { return textures.Load(name, raster_on); }

void c_SoftDriver::TextureSize(I3D_TEX t, u32* w, u32* h) {
  const s_SoftTexture* texture = textures.Get(t);
  // An unknown texture counts as 1 by 1, so that callers can divide by the size.
  if (w) *w = texture ? texture->w : 1;
  if (h) *h = texture ? texture->h : 1;
}

bool c_SoftDriver::IsSeeThrough(I3D_TEX t) {
  s_SoftTexture* texture = textures.Get(t);
  if (!texture) return false;
  textures.SceneLevels(texture);  // from then on it knows its alpha
  return texture->has_soft_alpha;
}

bool c_SoftDriver::HasHoles(I3D_TEX t) {
  s_SoftTexture* texture = textures.Get(t);
  if (!texture) return false;
  textures.SceneLevels(texture);
  // ItemState cuts holes by this flag and blends by the one IsSeeThrough answers.
  return texture->has_alpha;
}

void* c_SoftDriver::LockTexture(s_I3D_Lock* lock) {
  s_SoftTexture* texture = lock ? textures.Get(lock->tex) : nullptr;
  // Null is the answer for an unknown texture, one without pixels, or a corner outside it.
  if (!texture || !textures.HasPixels(texture) || lock->left < 0 || lock->top < 0) return nullptr;
  const u32 left = static_cast<u32>(lock->left), top = static_cast<u32>(lock->top);
  if (left >= texture->w || top >= texture->h) return nullptr;
  // The pitch is in bytes while the offset below counts pixels: in a texture 256 wide the pitch is
  // 1024, and left 3, top 2 lies 515 pixels in.
  lock->pitch = texture->w * 4;
  return texture->pixels.data() + size_t{top} * texture->w + left;
}

const char* c_SoftDriver::FindTextureFile(const char* name) {
  // Kept in a member because the caller gets a pointer into it, which holds until the next call.
  found_file = textures.FindFile(name);
  return found_file.empty() ? nullptr : found_file.c_str();
}

void c_SoftDriver::SetLevelFolder(const char* folder) {
  level_folder = folder ? folder : "";
  textures.SetFolder(0, folder);
}
void c_SoftDriver::SetSubLevel(const char* name) {
  // Built from the level folder as it is now, so SetLevelFolder has to come first; a later change
  // there does not reach this path. Without a name or level folder it is empty.
  const std::string sub = name && *name && !level_folder.empty() ? level_folder + "\\data\\" + name : "";
  textures.SetFolder(1, sub.c_str());
}

void c_SoftDriver::CollectTextures(const u8* mask, bool first_valid, int build_tree, bool sources) {
  static constexpr const char* PICTURES[] = {".dds", ".tga", ".bmp", ".jpg"};
  static constexpr const char* SOURCES[] = {".psd"};
  // Starts at 1, as 0 stands for no texture.
  for (I3D_TEX t = 1; t < textures.Count(); t++) {
    const s_SoftTexture* texture = textures.Get(t);
    if (!texture || texture->file.empty() || (mask && !mask[t])) continue;
    const std::string stem = texture->file.substr(0, texture->file.rfind('.'));
    std::vector<std::string> files;
    for (const char* extension : sources ? std::vector<const char*>(std::begin(SOURCES), std::end(SOURCES))
                                         : std::vector<const char*>(std::begin(PICTURES), std::end(PICTURES)))
      if (BF_FileExist((stem + extension).c_str())) files.push_back(stem + extension);
    // Takes the file that the texture was found in, in place of all pictures with the same stem.
    if (first_valid && !sources) files = {texture->file};
    for (const std::string& file : files) {
      // Without the tree just the file name remains. If there is no backslash, npos + 1 wraps to 0
      // and the whole name is kept.
      const std::string target = "Collect\\" + (build_tree ? file : file.substr(file.rfind('\\') + 1));
      COM_CreateDirForFile(target.c_str());
      COM_CopyFile(file.c_str(), target.c_str());
    }
  }
}

// --- settings ---

bool c_SoftDriver::GetSettings(u32 kind, void* out) {
  // Water is the one kind known here. The caller's memory must have room for the whole struct, as
  // it is copied byte by byte.
  if (kind != I3D_SETTINGS_WATER || !out) return false;
  memcpy(out, &water, sizeof water);
  return true;
}
void c_SoftDriver::SetSettings(u32 kind, const void* in) {
  if (kind == I3D_SETTINGS_WATER && in) memcpy(&water, in, sizeof water);
}

// 256 leaves the picture as it is. The lower limit also keeps the division in Picture away from 0.
void c_SoftDriver::SetGamma(int v) { gamma = std::clamp(v, 64, 1024); }

// --- pictures ---

const u32* c_SoftDriver::Shown() {
  Finish();
  // Rows that follow each other without a gap can be shown from the raster's own memory. Otherwise
  // a packed copy is kept in corrected, which the next such call replaces.
  if (gamma == 256 && raster.Row(1) == raster.Row(0) + raster.width) return raster.Row(0);
  corrected = Picture();
  return corrected.data();
}

std::vector<u32> c_SoftDriver::Picture() const {
  Finish();
  std::vector<u32> out(size_t{raster.width} * raster.height);
  for (u32 y = 0; y < raster.height; y++) std::copy_n(raster.Row(y), raster.width, &out[size_t{y} * raster.width]);
  if (gamma == 256) return out;
  // A table saves a power for every pixel. A gamma of 512 gives the exponent 0.5, so 64 becomes
  // 128; 0 and 255 stay.
  u8 curve[256];
  for (int i = 0; i < 256; i++)
    curve[i] =
        static_cast<u8>(std::lround(std::pow(static_cast<float>(i) / 255, 256.0f / static_cast<float>(gamma)) * 255));
  for (u32& p : out) p = 0xFF000000 | u32{curve[p >> 16 & 255]} << 16 | u32{curve[p >> 8 & 255]} << 8 | curve[p & 255];
  return out;
}

bool c_SoftDriver::SaveScreenshot(const char* path) {
  return PIC_Save(path, Picture().data(), raster.width, raster.height);
}

// Each small pixel is the mean of what it covers.
static void Shrink(const u32* picture, u32 pitch, u32 width, u32 height, u32 w, u32 h, u8* bgr) {
  for (u32 y = 0; y < h; y++)
    for (u32 x = 0; x < w; x++) {
      // Pixel 1 of 4 over a width of 10 covers columns 2 to 4. The products are 64 bits wide so
      // that they cannot overflow.
      const u32 x0 = static_cast<u32>(u64{x} * width / w), y0 = static_cast<u32>(u64{y} * height / h);
      // Covers at least one pixel, so enlarging repeats pixels and never divides by 0.
      const u32 x1 = std::max(x0 + 1, static_cast<u32>(u64{x + 1} * width / w));
      const u32 y1 = std::max(y0 + 1, static_cast<u32>(u64{y + 1} * height / h));
      u32 sum[3] = {};
      for (u32 sy = y0; sy < y1; sy++)
        for (u32 sx = x0; sx < x1; sx++)
          for (u32 i = 0; i < 3; i++) sum[i] += picture[size_t{sy} * pitch + sx] >> (i * 8) & 255;
      for (u32 i = 0; i < 3; i++) *bgr++ = static_cast<u8>(sum[i] / ((x1 - x0) * (y1 - y0)));
    }
}

void c_SoftDriver::GrabPicture(u32 w, u32 h, u8* bgr) {
  Shrink(Picture().data(), raster.width, raster.width, raster.height, w, h, bgr);
}

void c_SoftDriver::GrabScene(u32 w, u32 h, u8* bgr) {
  const u32* const scene = raster.Scene();
  // Without a separate scene the whole picture has to do, with whatever lies over it.
  if (!scene) return GrabPicture(w, h, bgr);
  // The pitch is the distance between two rows in pixels, which may be more than the width. Unlike
  // GrabPicture this leaves out the gamma.
  Shrink(scene, static_cast<u32>(raster.Row(1) - raster.Row(0)), raster.width, raster.height, w, h, bgr);
}

void REN_GrabScene(u32 w, u32 h, u8* bgr) {
  // With no driver, or one of another type, bgr is left as it was.
  if (auto* const driver = dynamic_cast<c_SoftDriver*>(I3D_driver)) driver->GrabScene(w, h, bgr);
}

HBITMAP c_SoftDriver::GrabBitmap(u32 w, u32 h) {
  s_BMP* bitmap = CreateBitmap(static_cast<int>(w), static_cast<int>(h), 24);
  if (!bitmap) return nullptr;
  std::vector<u8> bgr(size_t{w} * h * 3);
  GrabPicture(w, h, bgr.data());
  for (u32 y = 0; y < h; y++)
    memcpy(bitmap->bits + size_t{y} * static_cast<u32>(bitmap->pitch), &bgr[size_t{y} * w * 3], w * 3);
  return bitmap;
}

// --- scene and lights ---

void c_SoftDriver::SceneCounts(u32* objects, u32* lights) {
  const s_REN_Stats stats = BES_REN_Stats();
  if (objects) *objects = stats.scene_objects;
  if (lights) *lights = stats.scene_lights;
}

// The three switches live in the light's flags, which files keep.
constexpr u32 LIGHT_FIRST_OFF = 0x200, LIGHT_SECOND = 0x80000000, LIGHT_THIRD = 0x100;

static bool HasLightFlag(const s_lig_light* l, u32 flag) { return l && l->flags & flag; }
static void SetLightFlag(s_lig_light* l, u32 flag, bool on) {
  if (l) l->flags = on ? l->flags | flag : l->flags & ~flag;
}

// This flag works the other way round: set, it hides the stored value and the light answers 0.
float c_SoftDriver::LightProp1(const s_lig_light* l) { return HasLightFlag(l, LIGHT_FIRST_OFF) ? 0 : LIG_GetExt(l).p1; }
u32 c_SoftDriver::LightProp2(const s_lig_light* l) { return HasLightFlag(l, LIGHT_SECOND); }
// The flag holds no amount, so any value other than 0 that was set reads back as 1.
float c_SoftDriver::LightProp3(const s_lig_light* l) { return HasLightFlag(l, LIGHT_THIRD); }
void c_SoftDriver::SetLightProp1(s_lig_light* l, float v) {
  SetLightFlag(l, LIGHT_FIRST_OFF, v == 0);
  if (l) LIG_MakeExt(l)->p1 = v;
}
void c_SoftDriver::SetLightProp2(s_lig_light* l, u32 v) { SetLightFlag(l, LIGHT_SECOND, v != 0); }
void c_SoftDriver::SetLightProp3(s_lig_light* l, float v) { SetLightFlag(l, LIGHT_THIRD, v != 0); }
u32 c_SoftDriver::LightSectorMode(const s_lig_light* l) { return LIG_GetExt(l).sector_mode; }

u32 c_SoftDriver::LightSectors(const s_lig_light* l, c_SPO_Sector** out, u32 max) {
  const auto& sectors = LIG_GetExt(l).sectors;
  // Without a target it answers how many there are, so that the caller can make room and ask
  // again.
  if (!out) return static_cast<u32>(sectors.size());
  const size_t n = std::min<size_t>(sectors.size(), max);
  std::copy_n(sectors.begin(), n, out);
  return static_cast<u32>(n);
}

// From now on the light shines only in the sectors that AddLightSector gives it.
void c_SoftDriver::LightSectorsChanged(s_lig_light* l) {
  if (l) LIG_MakeExt(l)->sector_mode = 1;
}

void c_SoftDriver::AddLightSector(s_lig_light* l, c_SPO_Sector* sector) {
  if (!l || !sector) return;
  auto& sectors = LIG_MakeExt(l)->sectors;
  // A sector is listed once, however often it is added.
  if (std::find(sectors.begin(), sectors.end(), sector) == sectors.end()) sectors.push_back(sector);
}

void c_SoftDriver::RemoveLightSector(s_lig_light* l, c_SPO_Sector* sector) {
  // A sector that is not listed changes nothing, and the light's sector mode stays as it is.
  if (l) std::erase(LIG_MakeExt(l)->sectors, sector);
}
