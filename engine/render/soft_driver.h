// Our renderer: draws into memory, without window or threads. Tests read its log, people its pictures.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/render/glyphs.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/raster.h"
#include "engine/render/textures.h"

struct s_DrawRec {  // one Text or Draw since the last Clear
  enum class e_Kind { text, draw } kind = e_Kind::draw;
  std::string text;  // code page 1252
  u32 font = 0;
  u32 argb = 0;  // of the text or of the first vertex
  float x = 0, y = 0;
  std::string texture;  // name it was loaded by
  u32 fmt = 0, type = 0, prims = 0;
  float left = 0, top = 0, right = 0, bottom = 0;  // pixels, also of what lies outside; empty behind the camera
};

// Most calls only store state or pass on to `raster` (pixels), `textures` (pictures) or `log`
// (what was drawn). State such as the texture, render states and camera stays until it is set
// again, so a caller that changes it for one drawing has to put it back. Two measures run side by
// side: units, in which the game lays out its screen, and pixels of the picture.
class c_SoftDriver : public I3D_Driver {
 public:
  explicit c_SoftDriver(u32 width = 800, u32 height = 600);
  ~c_SoftDriver() override;

  // A reference to the live list, not a copy: take a copy of what must outlast the next Clear.
  const std::vector<s_DrawRec>& Log() const { return log; }
  bool HasText(const char* text) const;        // true when the log holds a text that contains it
  u32 Pixel(u32 x, u32 y) const;               // 0xFFRRGGBB, 0 outside
  // Also makes IsPainting false, whatever ShowScene was told.
  void SetRaster(bool on) { raster_on = on; }  // false keeps the log and skips all pixels
  void SetWindow(HWND window, HINSTANCE instance) {
    main_window = window;
    module = instance;
  }
  // Points into the string that SetCaption overwrites, so do not keep it across that call.
  const char* Caption() const { return caption.c_str(); }
  u32 Frames() const { return frames; }                 // calls of Present
  u32 Triangles() const { return raster.Triangles(); }  // drawn since the last Clear

  HWND MainWindow() override { return main_window; }
  HINSTANCE Instance() override { return module; }
  // True as soon as SetWindow was given a window; there is no separate note of an editor.
  bool HasEditorWindow() override { return main_window != nullptr; }
  // A null text becomes an empty caption, as a std::string must not be assigned from a null
  // pointer.
  void SetCaption(const char* text) override { caption = text ? text : ""; }
  void DeviceTexts(const char** a, const char** b) override;
  void Present() override;
  bool SetTextureCursor(const char* file) override;
  void ClearCursor() override { cursor.clear(); }

  // Fits the picture to a window. The game counts the screen in such units, so what it draws grows with the picture.
  void Resize(u32 width, u32 height, float pixels_per_unit);
  const u32* Shown();  // the finished picture, row by row; whole until the next Clear
  u32 Width() const { return raster.width; }
  u32 Height() const { return raster.height; }
  const std::string& Cursor() const { return cursor; }  // the picture that is the cursor, or nothing
  void Rest() { raster.Rest(); }                        // the next picture takes a while
  // Holds one function; a second call replaces the first.
  void OnPresent(std::function<void()> show) { on_present = std::move(show); }

  // Units, while Width, Height and RenderWidth give pixels. Mixing them shows as soon as the
  // picture is resized to something other than one pixel per unit.
  u32 ScreenWidth() override { return screen_width; }
  u32 ScreenHeight() override { return screen_height; }
  void Viewport(float* x, float* y, float* w, float* h) override;
  float RenderWidth() override { return static_cast<float>(raster.width); }

  // Overwrites, whereas TickTextures adds up: after three frames of 0.02 frame_time is 0.02 and
  // texture_time about 0.06.
  void SetFrameTime(float dt) override { frame_time = dt; }
  void UpdateResources(bool a, bool b) override;
  void Clear(u32 x, u32 y, u32 w, u32 h, u32 flags, u32 argb, float depth) override;
  // Does not call Finish, so the picture need not be whole when this returns. Readers of pixels
  // have it finished first.
  void EndScene() override { raster.Start(); }
  void TickTextures(float dt) override { texture_time += dt; }
  void ParticleSwitch(bool on) override { particle_switch = on; }
  void DrawParticles(int layer) override;
  void AfterScene() override;
  bool ShowScene(bool show) override;
  // Needs both switches: pixels wanted at all, and the scene shown.
  bool IsPainting() override { return raster_on && show_scene; }

  void SetCamera(const I3D_CameraProp*) override;
  // Copies the whole struct, so `out` must not be null. The same holds for the other getters and
  // setters here that copy through a pointer.
  void GetCamera(I3D_CameraProp* out) override { *out = camera; }
  bool ProjectPoint(const c_Vector3&, float* x, float* y) override;
  void SetUnderWater(bool on) override { under_water = on; }
  void SceneExtent(float* lo, float* hi) override;
  float ViewDistanceFactor() override { return distance_factor; }
  void SetViewDistanceFactor(float) override;

  void Draw(const void* v, u32 prims, u32 fmt, u32 type, I3D_TEX t, u32 mode) override;
  void DrawMappedFaces(const s_I3D_VtxMap* v, u32 faces) override;
  void DrawMeshes(u32 count, const std::function<s_I3D_MeshDraw(u32)>& get, u32 largest) override;
  void NoteFront() override { raster.NoteFront(); }
  // False is the careful answer, as it only costs drawing something that is covered. With the
  // depth test off, nearer things hide nothing, so the raster is not even asked; the same goes for
  // a draw_mode other than 0.
  bool Hides(const s_sphere& ball) override {
    return render_state[I3D_RS_ZTEST] && !view.draw_mode && raster.Hides(ball.center, ball.radius);
  }
  // Takes no reference: the caller keeps the texture loaded for as long as it is set here.
  void SetTexture(I3D_TEX t) override { texture = t; }
  void SetWorld(const c_Matrix*) override;
  void Switch(bool on) override { filtered = on; }
  // Ids from 5 on give 0 instead of reading past the array.
  u32 GetRenderState(u32 id) override { return id < 5 ? render_state[id] : 0; }
  void SetRenderState(u32 id, u32 v) override;
  bool GetFog(s_I3D_Fog* out) override;
  void SetFog(const s_I3D_Fog*) override;
  // With the depth test off, Hides also answers false until EndOverlay.
  void BeginOverlay() override { render_state[I3D_RS_ZTEST] = 0; }
  // Sets the test to 1 instead of restoring what was there. So overlays do not nest: an inner
  // EndOverlay turns the test on for the rest of the outer one.
  void EndOverlay() override { render_state[I3D_RS_ZTEST] = 1; }

  float TextWidth(u32 font, float scale, const char16_t*) override;
  float TextWidth(u32 font, float scale, const char*) override;
  u32 FitChars(u32 font, float scale, float width, const char16_t*) override;
  float FontHeight(u32 font) override;
  void Text(float x, float y, u32 font, float sx, float sy, u32 argb, const char16_t*) override;
  void Text(float x, float y, u32 font, float sx, float sy, u32 argb, const char*) override;

  I3D_TEX LoadTexture(const char* name) override;
  // Gives back one reference. Two loads of the same name share a texture and need two releases
  // before it goes.
  void ReleaseTexture(I3D_TEX t) override { textures.Release(t); }
  void TextureSize(I3D_TEX, u32* w, u32* h) override;
  bool IsSeeThrough(I3D_TEX) override;
  bool HasHoles(I3D_TEX) override;
  // Gives 0 when a side is 0 or above 4096, so check the result before locking it.
  I3D_TEX CreateRenderTexture(u32 w, u32 h) override { return textures.Create(w, h); }
  void* LockTexture(s_I3D_Lock*) override;
  // Has the levels made from the former pixels forgotten. Without this call drawing would go on
  // using them and the new pixels would not be seen.
  void UnlockTexture(I3D_TEX t) override { textures.Changed(t); }
  void ReleaseRenderTexture(I3D_TEX t) override { textures.Release(t); }
  const char* FindTextureFile(const char* name) override;
  void SetLevelFolder(const char*) override;
  void SetSubLevel(const char*) override;
  // Forgets where files are, not the textures: loaded ones keep their handles and pixels.
  void TexDB_Clear() override { textures.ForgetNames(); }
  // Adds to the names already listed; a name that is there keeps its first file.
  void TexDB_Load(const char* file) override { textures.LoadNames(file); }
  u32 TextureCount() override { return textures.Count(); }
  void CollectTextures(const u8* mask, bool first_valid, int build_tree, bool sources) override;
  bool TexManagerOn() override { return tex_manager; }
  void SwitchTexManager(bool on) override { tex_manager = on; }
  void GetTexQuality(s_I3D_TexQuality* out) override { *out = quality; }
  void SetTexQuality(const s_I3D_TexQuality* in) override { quality = *in; }
  void GetTexScaler(s_I3D_TexScaler* out) override { *out = scaler; }
  void SetTexScaler(const s_I3D_TexScaler* in) override { scaler = *in; }

  void GetViewSettings(s_I3D_ViewSettings* out) override { *out = view; }
  void SetViewSettings(const s_I3D_ViewSettings* in) override { view = *in; }
  void SwitchLightmaps(bool on) override { lightmaps = on; }
  bool GetSettings(u32 kind, void*) override;
  void SetSettings(u32 kind, const void*) override;
  void SetGamma(int v) override;
  void SetScreenEffect(float strength) override { effect_strength = strength; }
  // Handles stay valid, and pictures from files are read again at their next use. Render textures
  // have no file and keep their pixels, which nothing here could bring back.
  void PrepareReload() override { textures.ForgetPixels(); }

  bool SaveScreenshot(const char* path) override;
  void GrabPicture(u32 w, u32 h, u8* bgr) override;
  void GrabScene(u32 w, u32 h, u8* bgr);
  HBITMAP GrabBitmap(u32 w, u32 h) override;

  void SceneCounts(u32* objects, u32* lights) override;

  float LightProp1(const s_lig_light*) override;
  u32 LightProp2(const s_lig_light*) override;
  float LightProp3(const s_lig_light*) override;
  void SetLightProp1(s_lig_light*, float) override;
  void SetLightProp2(s_lig_light*, u32) override;
  void SetLightProp3(s_lig_light*, float) override;
  u32 LightSectorMode(const s_lig_light*) override;
  u32 LightSectors(const s_lig_light*, c_SPO_Sector** out, u32 max) override;
  void LightSectorsChanged(s_lig_light*) override;
  void AddLightSector(s_lig_light*, c_SPO_Sector*) override;
  void RemoveLightSector(s_lig_light*, c_SPO_Sector*) override;

 private:
  struct s_PixelArea {
    u32 x, y, w, h;
  };
  s_PixelArea ToPixels(u32 x, u32 y, u32 w, u32 h) const;  // from units; what lies on the screen
  void UpdateView();
  void DoubleScene();
  s_RasterState State(u32 mode) const;
  s_RasterState ItemState(const s_I3D_MeshDraw&, const s_SoftTexture* picture) const;
  void TakeScreenVertices(const void* v, u32 n, u32 fmt);
  void TakeWorldVertices(const void* v, u32 n, u32 fmt);
  void NotePlace(bool on_screen, s_DrawRec*);
  void ScreenPrims(const s_I3D_VtxS* v, u32 prims, u32 type, I3D_TEX t, u32 mode);
  void WorldPrims(const s_I3D_VtxWT* v, u32 prims, u32 type, I3D_TEX t, u32 mode);
  void AddMesh(const s_I3D_MeshDraw&, c_Shapes*);
  void AddItem(const s_I3D_Item&, const c_Matrix& to_view, const u32* light, const s_I3D_MeshDraw&, I3D_TEX t,
               c_Shapes*);
  bool AddCorners(const s_I3D_Item&, const c_Matrix& to_view, const u32* light, const s_I3D_MeshDraw&, bool has_picture,
                  c_Shapes*);
  void AddEdges(const s_I3D_Item&, c_Shapes*) const;
  // Const, as is Pixel, though it changes the raster; hence the mutable member.
  void Finish() const;  // the picture is whole
  void DrawLine(float x, float y, u32 font, float sx, float sy, u32 argb, const std::u16string& text);
  std::vector<u32> Picture() const;  // the back buffer as it is shown

  // Mutable because pixels and levels are made at first use, which may fall into a const method.
  mutable c_TextureTable textures;
  mutable c_Glyphs glyphs;
  mutable c_Raster raster;  // whoever asks for a pixel has the picture finished first
  std::vector<s_DrawRec> log;
  std::vector<s_I3D_VtxS> screen_vtx;
  std::vector<s_I3D_VtxWT> world_vtx;
  std::vector<u32> before_effect;
  std::string found_file, level_folder;
  bool raster_on = true;

  HWND main_window = nullptr;
  HINSTANCE module = nullptr;
  std::string caption, cursor;
  u32 frames = 0;
  // Without initial values, so the constructor has to set both.
  u32 screen_width, screen_height;           // units
  float pixels_across = 1, pixels_down = 1;  // of a unit
  std::vector<u32> corrected;                // the shown picture, when its brightness is not the drawn one
  std::function<void()> on_present;

  I3D_CameraProp camera;
  float distance_factor = 1;
  c_Matrix world;  // of the immediate drawing
  // Indexed by the I3D_RS_ ids. The length is repeated as the bound in GetRenderState; change both
  // together.
  u32 render_state[5] = {1, 1, 0, 0, 0};
  s_I3D_Fog fog;
  // 0 is no texture: the table finds nothing under it.
  I3D_TEX texture = 0;
  bool filtered = true, particle_switch = false, under_water = false, show_scene = true, lightmaps = true;
  bool tex_manager = false;
  float frame_time = 0, texture_time = 0;
  s_I3D_TexQuality quality;
  s_I3D_TexScaler scaler;
  s_I3D_ViewSettings view;
  s_I3D_WaterSettings water;
  int gamma = 256;
  float effect_strength = 0;
};
