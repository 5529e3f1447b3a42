// The renderer: what the host hands the game, and the records that both share.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"

struct s_WND;
struct s_BMP;
using HWND = s_WND*;
using HBITMAP = s_BMP*;
using HINSTANCE = void*;

struct c_SPO_Sector;
struct c_SPO_Walker;
struct s_lig_light;
struct s_NOD;
class I3D_obj;

typedef u32 I3D_TEX;  // index into the renderer's texture table, 0 = none; materials hold the same indices

struct I3D_CameraProp {  // sixteen words that callers also read by position: keep the order
  c_Vector3 pos{0, 0, 0};
  float fov = 0.785398f;  // radians, horizontal
  float near_ = 1, far_ = 100;
  float aspect = 1;      // width / height
  float dist_scale = 1;  // distances for levels of detail are multiplied by it
  float scale2 = 1;
  c_Vector3 dir{0, 1, 0};
  c_Vector3 up{0, 0, 1};
  const void* water = nullptr;  // collision material of the water the camera is in
};

// Vertex formats. Screen formats count pixels from the top left corner, world formats metres.
enum : u32 {
  I3D_FMT_SCREEN = 0x44,
  I3D_FMT_SCREEN_TEX = 0x144,
  I3D_FMT_WORLD = 0x42,
  I3D_FMT_WORLD_TEX = 0x142,
};
struct s_I3D_VtxS {
  float x = 0, y = 0, z = 0, rhw = 1;
  u32 argb = 0;
  float u = 0, v = 0;
};
struct s_I3D_VtxSC {
  float x = 0, y = 0, z = 0, rhw = 1;
  u32 argb = 0;
};
struct s_I3D_VtxW {
  c_Vector3 p{0, 0, 0};
  u32 argb = 0;
};
struct s_I3D_VtxWT {
  c_Vector3 p{0, 0, 0};
  u32 argb = 0;
  float u = 0, v = 0;
};
struct s_I3D_VtxMap {  // scorched faces, three of these each
  c_Vector3 p{0, 0, 0};
  u32 argb = 0;
  float u = 0, v = 0, w = 0;
};

enum : u32 { I3D_LINES = 2, I3D_LINESTRIP = 3, I3D_TRIS = 4, I3D_TRISTRIP = 5, I3D_FAN = 6 };
enum : u32 { I3D_RS_ZTEST = 0, I3D_RS_ZWRITE = 1, I3D_RS_CULL = 2, I3D_RS_ALPHATEST = 3, I3D_RS_LIGHTING = 4 };
enum : u32 { I3D_MODE_PLAIN = 3, I3D_MODE_GROUND = 6, I3D_MODE_GLOW = 7 };  // glow adds its light
enum : u32 { I3D_CLEAR_COLOUR = 1, I3D_CLEAR_DEPTH = 2, I3D_CLEAR_ALL = 3 };

struct s_I3D_Lock {
  I3D_TEX tex = 0;
  u32 pitch = 0;  // out, in bytes
  u32 zero = 0;
  i32 left = 0, top = 0, right = 0, bottom = 0;
};
struct s_I3D_Fog {
  u32 on = 0;
  u32 argb = 0;
  float start = 0, end = 0;
};
enum e_I3D_ViewOff : u32 {  // what the editor can take out of its view
  I3D_OFF_MIPMAPS,
  I3D_OFF_FOG,
  I3D_OFF_TEXTURE,
  I3D_OFF_TEXTURE_2,
  I3D_OFF_TEXTURE_3,
  I3D_OFF_REFLECTION,
  I3D_OFF_REFRACTION,
  I3D_OFF_MULTI_LIGHTMAPS,
  I3D_OFF_COUNT
};
struct s_I3D_ViewSettings {
  u32 draw_mode = 0;  // 0 filled, 1 edges, 2 both
  u32 filtering = 0;
  i32 particles = -1;              // -1 all, -2 none, n = only that sub-effect
  u32 is_off[I3D_OFF_COUNT] = {};  // by e_I3D_ViewOff
};
enum e_I3D_TexKind : u32 {
  TEX_CHARACTERS,
  TEX_EQUIPMENT,
  TEX_WEAPONS,
  TEX_MACHINES,
  TEX_LIGHTMAPS,
  TEX_SCENE,
  TEX_KINDS
};
struct s_I3D_TexQuality {
  u32 lowered[TEX_KINDS] = {};  // 0 as they are, 1 low
};
struct s_I3D_TexScaler {
  u32 steps[7] = {};  // 0..2 each; files hold these 28 bytes
};
struct s_I3D_WaterSettings {
  float values[9] = {};
};
enum : u32 { I3D_SETTINGS_WATER = 65537 };

struct s_REN_VideoOpt {  // filled by the video options
  float characters = 1, cam_factor = 1, fpv_shells = 1, effect_dist = 50, effects = 1, mark_dist = 30;
  float mark_life = 1;  // negative: marks stay for ever
  u32 effects_on = 1, muzzle_lights = 1, ragdoll = 3;
  float blood_dist2 = 900, blood_cooldown = 0;
};

constexpr const char* I3D_MISSING_PICTURE = "?";  // for LoadTexture: squares that nobody overlooks
struct s_I3D_Material {
  u32 tex[5] = {};                // base, detail, light, reflection, mask
  u32 flags = 0;                  // I3D_MAT_*
  const float* scroll = nullptr;  // {0, phase}, read while I3D_MAT_SCROLL is set
};
enum : u32 { I3D_MAT_SCROLL = 0x4000 };

struct s_I3D_Item {  // one material's share of a mesh
  char name[64] = {};
  std::vector<c_Vector3> pos, nrm;
  std::vector<float> uv[4];  // u and v per vertex, nch channels
  u32 nch = 0;
  std::vector<u16> idx;  // three per triangle, front sides counter-clockwise
  s_I3D_Material* mat = nullptr;
};

struct I3D_mesh {
  c_Vector3 min{0, 0, 0}, max{0, 0, 0}, centre{0, 0, 0};
  float radius = 0;  // around the centre
  std::vector<s_I3D_Item> items;

  size_t CornerCount() const {
    size_t count = 0;
    for (const s_I3D_Item& item : items) count += item.pos.size();
    return count;
  }
};
void I3D_UpdateBounds(I3D_mesh*);  // box, centre and radius anew from the vertices

struct s_I3D_LodRec {
  u32 sw = 0;  // bit 0: the switch of the properties page
  u32 count = 0;
  float* dist2 = nullptr;  // count squared distances, 3.4e38 = never
  i32 forced = -1;         // level to show, -1 = by distance
  float alpha = 1;
  u32 nmember = 0;
  I3D_obj** member = nullptr;  // count places, the object itself first; the others belong to their nodes
};
s_I3D_LodRec* I3D_CreateLod(u32 count);  // with room for `count` distances and members
void I3D_ReleaseLod(s_I3D_LodRec*);

struct s_I3D_obj_seclink {
  c_SPO_Sector* sector = nullptr;
  s_I3D_obj_seclink* next = nullptr;
};

enum : u32 {  // I3D_obj::flags
  I3D_OBJ_LIGHTMAPS = 0x2,
  I3D_OBJ_SHADOW = 0x4,
  I3D_OBJ_DYNAMIC = 0x8,
  I3D_OBJ_MAP_SHADOW = 0x80,
  I3D_OBJ_NO_SMOOTHING = 0x100,
  I3D_OBJ_ONLY_LIGHTMAPS = 0x200,
  I3D_OBJ_APPLY_SHADOW_MAP = 0x400,
  I3D_OBJ_VERTEX_COLOURS = 0x1000,
  I3D_OBJ_NO_LIGHTING = 0x2000,
  I3D_OBJ_DARK_AT_NIGHT = 0x4000,  // though it has no lighting
  I3D_OBJ_MODEL_FLAGS = 0x4070,    // stay as the model set them
};
enum : u32 { I3D_OBJ_PLAIN = 0, I3D_OBJ_GROUPED = 1, I3D_OBJ_MEMBER = 2 };

enum : u32 {                        // numbers of I3D_obj::Prop, with what `io` points to
  I3D_PROP_GET_DENSITIES = 6,       // float[3]
  I3D_PROP_SET_DENSITY_0 = 7,       // float; 8 and 9 the others
  I3D_PROP_RELOAD_LIGHT = 10,       // s_I3D_LightFolder
  I3D_PROP_GET_CAST = 11,           // u32; 12 sets
  I3D_PROP_SET_SWITCH = 15,         // u32
  I3D_PROP_GET_DIRECTIONAL = 16,    // float; 17 sets
  I3D_PROP_GET_REFLECTION = 18,     // u32; 19 sets
  I3D_PROP_GET_REFLECTION_ID = 20,  // u32; 21 sets
  I3D_PROP_GET_DB_TYPE = 22,        // u32; 23 sets
  I3D_PROP_ADD_STAGES = 24,         // u32[2], added to
  I3D_PROP_COPY = 26,               // const I3D_obj
  I3D_PROP_GET_AMBIENT = 30,        // float; 31 sets
  I3D_PROP_GET_INFO = 50,           // s_I3D_MeshInfo
};
struct s_I3D_LightFolder {
  const char* folder = nullptr;
  u32 entity = 0;
};
struct s_I3D_MeshInfo {
  const I3D_mesh* mesh = nullptr;
  u32 references = 0, faces = 0, vertices = 0;
};

// What a node shows. It leaves its sectors and frees its links and levels when deleted; the walker belongs to others.
class I3D_obj {
 public:
  I3D_obj();
  I3D_obj(const I3D_obj& from);  // settings and mesh, without node, sectors, walker and levels
  I3D_obj& operator=(const I3D_obj&) = delete;
  ~I3D_obj();

  s_NOD* nod = nullptr;
  u32 flags = 0;
  u32 kind = I3D_OBJ_PLAIN;
  s_I3D_LodRec* lod = nullptr;
  s_I3D_obj_seclink *sectors = nullptr, *pending_sectors = nullptr;
  c_SPO_Walker* walker = nullptr;
  I3D_mesh* mesh = nullptr;
  u32 alpha = 255;
  u32 lgt_c = 0;               // lowest byte: percent that its shadow lacks; the next: kind of reflection
  u32 lgt_d = 0;               // id of its reflection
  float lgt_b = 1, lgt_a = 1;  // factors of the ambient and of the directional light

  // What is shown in its place; a level that is missing looks like the one before it.
  I3D_obj* AtLevel(u32 level);
  I3D_obj* AtDistance(float dist2);  // squared, as levels of detail count it; null beyond the last level

  void Prop(u32 num, void* io);
  u32 Cast() const;                                  // strength of its shadow, percent
  u32 Items(s_I3D_Item** first);                     // how many
  u32 Lights(int mode, s_lig_light** out, u32 max);  // lights that reach it; null counts only
  void LightCounts(u32* stat, u32* dyn);
  bool LoadLightmap(const char* file);  // false = not a lightmap of this object
  void TakeMaterial(const I3D_obj* from);
  void Refresh();  // after its mesh was changed
  void Render();   // draws itself at once

  // Settings behind Prop.
  float density[3] = {1, 1, 1};
  std::vector<u32> baked;                       // light of each vertex, item after item; empty = lit when drawn
  I3D_obj *before = nullptr, *after = nullptr;  // all objects there are

 private:
  void ReloadLight(const s_I3D_LightFolder&);
  void AddStages(u32 counts[2]) const;
  void CopySettings(const I3D_obj& from);
  s_I3D_MeshInfo GetInfo() const;
};
void I3D_ForgetSector(const c_SPO_Sector*);  // taken out of every object
void I3D_ForgetWalker(const c_SPO_Walker*);

enum : u32 { I3D_ITEMS_SOLID = 1, I3D_ITEMS_SEE_THROUGH = 2, I3D_ITEMS_ALL = 3 };  // by their textures

// A patch lies on other ground, and its ragged edges fade into that. Its middle hides the ground and is painted before
// it, its edges after it.
enum class e_I3D_Patch : u8 { none, middle, edges };

// One call draws one mesh; colours carry the light of each vertex, item after item.
struct s_I3D_MeshDraw {
  const I3D_mesh* mesh = nullptr;
  const c_Matrix* world = nullptr;
  const u32* light = nullptr;  // 0xAARRGGBB, 128 = the texture's own brightness, 255 = twice
  u32 alpha = 255;
  u32 items = I3D_ITEMS_ALL;
  bool background = false;  // only where nothing stands yet, without depth and fog
  bool in_front = false;    // first-person hands: before everything else
  e_I3D_Patch patch = e_I3D_Patch::none;
  const I3D_TEX* tex = nullptr;  // one per item in place of the materials' own, or null
};

class I3D_Driver {
 public:
  virtual ~I3D_Driver() = default;

  // Host window.
  virtual HWND MainWindow() = 0;  // null on a dedicated host
  virtual HINSTANCE Instance() = 0;
  virtual bool HasEditorWindow() = 0;
  virtual void SetCaption(const char*) = 0;
  virtual void DeviceTexts(const char** a, const char** b) = 0;
  virtual void Present() = 0;
  virtual bool SetTextureCursor(const char* file) = 0;  // false = refused
  virtual void ClearCursor() = 0;

  // Screen and view.
  virtual u32 ScreenWidth() = 0;
  virtual u32 ScreenHeight() = 0;
  virtual void Viewport(float* x, float* y, float* w, float* h) = 0;
  virtual float RenderWidth() = 0;

  // Frame, in the order of its calls.
  virtual void SetFrameTime(float dt) = 0;
  virtual void UpdateResources(bool a, bool b) = 0;  // (true, false) each frame, (false, false) = load everything now
  virtual void Clear(u32 x, u32 y, u32 w, u32 h, u32 flags, u32 argb, float depth) = 0;
  void ClearToBlack() { Clear(0, 0, ScreenWidth(), ScreenHeight(), I3D_CLEAR_ALL, 0xFF000000, 1); }
  virtual void EndScene() = 0;
  virtual void TickTextures(float dt) = 0;
  virtual void ParticleSwitch(bool on) = 0;
  virtual void DrawParticles(int layer) = 0;  // layer 0 world, 1 first person
  virtual void AfterScene() = 0;
  virtual bool ShowScene(bool show) = 0;  // false suspends it
  virtual bool IsPainting() = 0;          // false = nobody sees the frame: light and pictures can be spared

  // Camera.
  virtual void SetCamera(const I3D_CameraProp*) = 0;
  virtual void GetCamera(I3D_CameraProp* out) = 0;
  virtual bool ProjectPoint(const c_Vector3&, float* x, float* y) = 0;  // to pixels; false = behind the camera
  virtual void SetUnderWater(bool) = 0;
  virtual void SceneExtent(float* lo, float* hi) = 0;  // the scene's x range
  virtual float ViewDistanceFactor() = 0;
  virtual void SetViewDistanceFactor(float) = 0;  // multiplies the far distance

  // Drawing. `prims` counts lines or triangles; mode: I3D_MODE_*.
  virtual void Draw(const void* v, u32 prims, u32 fmt, u32 type, I3D_TEX t, u32 mode) = 0;
  virtual void DrawMappedFaces(const s_I3D_VtxMap* v, u32 faces) = 0;
  // `get` is called from several threads; what it answers is used until the same thread calls it again.
  virtual void DrawMeshes(u32 count, const std::function<s_I3D_MeshDraw(u32)>& get, u32 largest = 0) = 0;
  virtual void NoteFront() = 0;             // paints what was drawn so far: it counts for Hides
  virtual bool Hides(const s_sphere&) = 0;  // true = what was drawn by then covers all of the ball; from any thread
  virtual void SetTexture(I3D_TEX) = 0;
  virtual void SetWorld(const c_Matrix*) = 0;  // null = identity
  virtual void Switch(bool on) = 0;            // true: textured quads, false: pictures shown unfiltered
  virtual u32 GetRenderState(u32 id) = 0;      // I3D_RS_*
  virtual void SetRenderState(u32 id, u32 v) = 0;
  virtual bool GetFog(s_I3D_Fog* out) = 0;  // true = on
  virtual void SetFog(const s_I3D_Fog*) = 0;
  virtual void BeginOverlay() = 0;
  virtual void EndOverlay() = 0;

  // Text: fonts 1..5, one line, x and y are its top left corner.
  virtual float TextWidth(u32 font, float scale, const char16_t*) = 0;
  virtual float TextWidth(u32 font, float scale, const char*) = 0;
  virtual u32 FitChars(u32 font, float scale, float width, const char16_t*) = 0;
  virtual float FontHeight(u32 font) = 0;
  virtual void Text(float x, float y, u32 font, float sx, float sy, u32 argb, const char16_t*) = 0;
  virtual void Text(float x, float y, u32 font, float sx, float sy, u32 argb, const char*) = 0;

  // Textures.
  virtual I3D_TEX LoadTexture(const char* name) = 0;  // 0 when there is no such picture
  virtual void ReleaseTexture(I3D_TEX) = 0;
  virtual void TextureSize(I3D_TEX, u32* w, u32* h) = 0;  // 1 and 1 for texture 0
  virtual bool IsSeeThrough(I3D_TEX) = 0;                 // glass and water: to be drawn after all that may lie behind
  virtual bool HasHoles(I3D_TEX) = 0;                     // so have leaves, and patches of bare earth
  virtual I3D_TEX CreateRenderTexture(u32 w, u32 h) = 0;
  virtual void* LockTexture(s_I3D_Lock*) = 0;  // 32-bit ARGB
  virtual void UnlockTexture(I3D_TEX) = 0;
  virtual void ReleaseRenderTexture(I3D_TEX) = 0;
  virtual const char* FindTextureFile(const char* name) = 0;  // lower case with backslashes, or null
  virtual void SetLevelFolder(const char*) = 0;
  virtual void SetSubLevel(const char*) = 0;
  virtual void TexDB_Clear() = 0;
  virtual void TexDB_Load(const char* file) = 0;
  virtual u32 TextureCount() = 0;  // highest index + 1
  virtual void CollectTextures(const u8* mask, bool first_valid, int build_tree, bool sources) = 0;  // null = all
  virtual bool TexManagerOn() = 0;
  virtual void SwitchTexManager(bool on) = 0;
  virtual void GetTexQuality(s_I3D_TexQuality*) = 0;
  virtual void SetTexQuality(const s_I3D_TexQuality*) = 0;
  virtual void GetTexScaler(s_I3D_TexScaler*) = 0;
  virtual void SetTexScaler(const s_I3D_TexScaler*) = 0;

  // Settings.
  virtual void GetViewSettings(s_I3D_ViewSettings*) = 0;
  virtual void SetViewSettings(const s_I3D_ViewSettings*) = 0;
  virtual void SwitchLightmaps(bool on) = 0;
  virtual bool GetSettings(u32 kind, void*) = 0;  // I3D_SETTINGS_*; false = has none
  virtual void SetSettings(u32 kind, const void*) = 0;
  virtual void SetGamma(int v) = 0;                  // 256 = neutral
  virtual void SetScreenEffect(float strength) = 0;  // how far the picture doubles towards its middle; 0 = not at all
  virtual void PrepareReload() = 0;                  // forgets what was read from texture files

  // Pictures of the back buffer.
  virtual bool SaveScreenshot(const char* path) = 0;    // .jpg, .png or .bmp
  virtual void GrabPicture(u32 w, u32 h, u8* bgr) = 0;  // scaled, rows top down, 3 bytes a pixel
  virtual HBITMAP GrabBitmap(u32 w, u32 h) = 0;         // 24 bits, rows padded to 4 bytes

  // Scene information.
  virtual void SceneCounts(u32* objects, u32* lights) = 0;

  // Light and node handles.
  virtual float LightProp1(const s_lig_light*) = 0;
  virtual u32 LightProp2(const s_lig_light*) = 0;
  virtual float LightProp3(const s_lig_light*) = 0;
  virtual void SetLightProp1(s_lig_light*, float) = 0;
  virtual void SetLightProp2(s_lig_light*, u32) = 0;
  virtual void SetLightProp3(s_lig_light*, float) = 0;
  virtual u32 LightSectorMode(const s_lig_light*) = 0;  // 1 = only its sectors
  virtual u32 LightSectors(const s_lig_light*, c_SPO_Sector** out, u32 max) = 0;
  virtual void LightSectorsChanged(s_lig_light*) = 0;
  virtual void AddLightSector(s_lig_light*, c_SPO_Sector*) = 0;
  virtual void RemoveLightSector(s_lig_light*, c_SPO_Sector*) = 0;
};

extern I3D_Driver* I3D_driver;  // the host's renderer, null before it is handed over
