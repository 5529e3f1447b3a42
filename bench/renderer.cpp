// How long frames of 20,000 triangles in view take, and how long Mesa's software OpenGL needs for the same triangles
// with their light worked out already. Arguments: the size (1920x1080 unless told) and a folder for the pictures.
#ifdef COMPARE_OSMESA
#define GL_GLEXT_PROTOTYPES
#include <GL/osmesa.h>
#endif
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "base/random.h"
#include "engine/core/game_link.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/render/lighting.h"
#include "engine/render/particles.h"
#include "engine/render/picture_files.h"
#include "engine/render/scene_draw.h"
#include "engine/render/soft_driver.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"

// Builds a landscape of wavy ground, trees and two huts from generated pictures and model texts,
// then times how long the software driver takes to draw it. main times whole frames first, then
// records the meshes of one frame with their finished light and times those alone; with
// COMPARE_OSMESA the same recording also goes to OpenGL. The recording must therefore exist before
// DrawAgain or MeasureMesa runs. Height alone gives the ground its shape: ground corners, models,
// camera and particles ask it for their z, so they still fit together when the formula changes.
static float Height(float x, float y) {
  return 1.6f * std::sin(x * 0.07f) * std::cos(y * 0.06f) + 0.4f * std::sin(x * 0.31f + y * 0.23f);
}

// A picture of grain in one colour; leaves have holes.
static void WritePicture(const char* name, u32 r, u32 g, u32 b, int leaves) {
  constexpr u32 SIZE = 256;
  // SIZE stands in this header a second time, as the byte pairs 0, 1 with the low byte first, so
  // changing the constant alone would make the header disagree with the pixels.
  std::string file = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 32, 0x28};
  for (u32 y = 0; y < SIZE; y++)
    for (u32 x = 0; x < SIZE; x++) {
      // fx and fy run through one full turn across the picture and are multiplied by whole numbers
      // below, so the waves meet at opposite edges and the picture repeats without a seam.
      const float fx = static_cast<float>(x) * TWO_PI / SIZE, fy = static_cast<float>(y) * TWO_PI / SIZE;
      const float coarse =
          0.5f + 0.25f * std::sin(fx * 3 + std::sin(fy * 2)) + 0.25f * std::cos(fy * 4 + std::sin(fx * 3));
      const float shade = 0.65f + 0.3f * coarse + 0.12f * GAM_FRandSym(1);
      const int hole = leaves && std::sin(fx * 9 + 2 * std::sin(fy * 5)) + std::cos(fy * 11 + std::sin(fx * 4)) < -0.1f;
      // Pixels are stored blue first, then green, red and alpha. A hole changes the alpha alone
      // and keeps its colour.
      for (u32 c : {b, g, r}) file += static_cast<char>(std::min(255.0f, static_cast<float>(c) * shade));
      file += hole ? '\0' : '\xff';
    }
  COM_CreateDirForFile(name);
  FILE* out = fopen_safe(name, "wb");
  fwrite_safe(file.data(), static_cast<u32>(file.size()), out);
  fclose_safe(out);
}

// Hands the text to the model loader from memory, so no model file is written. main takes a null
// result as failure and ends.
static s_NOD* Load(const std::string& text) {
  s_BES_memory_buffer buffer;
  strcpy(buffer.name, "bench.bes");
  buffer.bytes.assign(text.begin(), text.end());
  buffer.size = static_cast<u32>(text.size());
  return BES_Load_from_memory_buffer(&buffer);
}

// Lays 4 by 4 separate objects of 20 by 20 cells over the square from -half to half. Neighbours
// repeat the corners along their common edge and get the same heights there, so no gaps open. half
// has to be even: x0 and y0 are whole numbers while step is not rounded.
static std::string Ground(int half) {
  std::string text = "bes 1\nmaterial 0 \"tex\\ground\" C-\n";
  char line[160];
  constexpr int CELLS = 20;
  for (int part = 0; part < 16; part++) {
    text += "node object ground" + std::to_string(part) + "\nuse 0\n";
    // With half 80, part 6 has column 2 and row 1, so it starts at x 0 and y -40; step is 40 / 20
    // = 2.
    const int x0 = (part % 4 - 2) * half / 2, y0 = (part / 4 - 2) * half / 2;
    const float step = static_cast<float>(half) / 2 / CELLS;
    for (int y = 0; y <= CELLS; y++)
      for (int x = 0; x <= CELLS; x++) {
        const float wx = static_cast<float>(x0) + static_cast<float>(x) * step,
                    wy = static_cast<float>(y0) + static_cast<float>(y) * step;
        snprintf(line, sizeof line, "v %.3f %.3f %.3f %.3f %.3f\n", wx, wy, Height(wx, wy), wx * 0.2f, wy * 0.2f);
        text += line;
      }
    for (int y = 0; y < CELLS; y++)
      for (int x = 0; x < CELLS; x++) {
        // A row has 21 corners for its 20 cells. The first cell of the second row gets a = 21 and
        // the face 21 22 43 42, which goes round the cell in order. Numbers start at 0 again in
        // each part.
        const int a = y * (CELLS + 1) + x;
        snprintf(line, sizeof line, "f %d %d %d %d\n", a, a + 1, a + CELLS + 2, a + CELLS + 1);
        text += line;
      }
    text += "end\n";
  }
  return text;
}

static std::string Tree() {
  std::string text =
      "bes 1\nmaterial 0 \"tex\\bark\" WO\nmaterial 1 \"tex\\leaves\" LE\nnode object trunk\nuse 0\nbox 0.35 0.35 4 0 "
      "0 2\nend\n";
  text += "node object crown\nuse 1\nball 1.7 0 0 4.6\nball 1.2 0.9 0.4 3.9\nball 1.1 -0.9 -0.3 4.0\nend\n";
  return text;
}

// The front wall is two boxes 1.4 wide with their middles at x -1.3 and 1.3, which leaves a
// doorway from -0.6 to 0.6. The roof is four triangles up to corner 4, and its underside lists the
// corners backwards so that it faces down.
static const char* HUT =
    "bes 1\nmaterial 0 \"tex\\bark\" WO\nmaterial 1 \"tex\\straw\" WO\nnode object walls\nuse 0\nbox 4 0.15 2.2 0 2 "
    "1.1\n"
    "box 0.15 4 2.2 -2 0 1.1\nbox 0.15 4 2.2 2 0 1.1\nbox 1.4 0.15 2.2 -1.3 -2 1.1\nbox 1.4 0.15 2.2 1.3 -2 1.1\nend\n"
    "node object roof\nuse 1\nv -2.6 -2.6 2.1 0 0\nv 2.6 -2.6 2.1 2 0\nv 2.6 2.6 2.1 2 2\nv -2.6 2.6 2.1 0 2\nv 0 0 "
    "3.9 1 1\n"
    "f 0 1 4\nf 1 2 4\nf 2 3 4\nf 3 0 4\nf 3 2 1 0\nend\nnode light lamp at 0 0 1.6\nlight 1 0.7 0.3 5\nend\n";

// Puts a copy of the model below root and leaves the model itself untouched, so one model can be
// placed many times. The copy then goes when root is released.
static void Place(s_NOD* root, s_NOD* model, float x, float y, float turn, float size) {
  s_NOD* copy = BES_NOD_Duplicate(model, root, 0, 0);
  root->children.push_back(copy);
  // Height is asked at the middle of the model alone, so it is sunk by 0.1 to keep its foot from
  // hanging free where the ground falls away.
  copy->pos->SetPos(x, y, Height(x, y) - 0.1f);
  copy->pos->SetRot(0, 0, turn);
  copy->pos->SetScale(size, size, size);
}

// Keeps what the scene draws, so that it can be drawn again without the scene.
class c_RecordingDriver : public c_SoftDriver {
 public:
  using c_SoftDriver::c_SoftDriver;
  // draw still holds the scene's own pointers; mesh, world and light are copies that DrawAgain
  // puts in their place. Anything else that draw points to stays shared with the scene.
  struct s_Drawn {
    s_I3D_MeshDraw draw;
    I3D_mesh mesh;
    c_Matrix world;
    std::vector<u32> light;
  };
  std::vector<s_Drawn> drawn;
  // main sets this for a single untimed frame. Left on, it would add to drawn with each frame and
  // slow down the times.
  int recording = 0;

  void DrawMeshes(u32 count, const std::function<s_I3D_MeshDraw(u32)>& get, u32 largest) override {
    for (u32 i = 0; recording && i < count; i++) {
      const s_I3D_MeshDraw draw = get(i);
      // The light is one array for the whole mesh, with a number for each corner of each item in
      // turn, so its length is the sum over the items. A draw without light is kept with an empty
      // array.
      size_t corners = 0;
      for (const s_I3D_Item& item : draw.mesh->items) corners += item.pos.size();
      drawn.push_back({draw, *draw.mesh, *draw.world, {draw.light, draw.light + (draw.light ? corners : 0)}});
    }
    c_SoftDriver::DrawMeshes(count, get, largest);
  }
  void DrawAgain() {
    // Calling the base class by name goes past the override above, so drawn cannot grow while its
    // elements are being pointed to. The recorded draws go out in one call, in the order they
    // came.
    c_SoftDriver::DrawMeshes(
        static_cast<u32>(drawn.size()),
        [&](u32 i) {
          s_I3D_MeshDraw draw = drawn[i].draw;
          draw.mesh = &drawn[i].mesh;
          draw.world = &drawn[i].world;
          draw.light = drawn[i].light.data();
          return draw;
        },
        0);
  }
};

template <class F>
static double Best(F frame) {
  double best = 1e9;
  for (int i = 0; i < 60; i++) {
    const auto start = std::chrono::steady_clock::now();
    frame();
    const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
    best = std::min(best, took.count());
  }
  return best;
}

#ifdef COMPARE_OSMESA
static void UploadTextures(c_SoftDriver* driver) {
  // The driver's texture numbers are used as OpenGL names too, so UploadScene can pass them on
  // without a table. Number 0 is left out and stands for no texture.
  for (I3D_TEX t = 1; t < driver->TextureCount(); t++) {
    s_I3D_Lock lock;
    lock.tex = t;
    const void* pixels = driver->LockTexture(&lock);
    u32 w, h;
    driver->TextureSize(t, &w, &h);
    glBindTexture(GL_TEXTURE_2D, t);
    // Must be set before glTexImage2D, since it is the upload of the picture that then makes the
    // smaller levels.
    glTexParameteri(GL_TEXTURE_2D, GL_GENERATE_MIPMAP, GL_TRUE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
    if (pixels)
      glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, static_cast<GLsizei>(w), static_cast<GLsizei>(h), 0, GL_BGRA,
                   GL_UNSIGNED_BYTE, pixels);
  }
}

// OpenGL reads this layout through the offsets and the stride given in UploadScene, so a change
// here must match the pointer calls there.
struct s_Corner {
  c_Vector3 pos;
  float u, v;
  u8 rgba[4];
};
struct s_Piece {
  I3D_TEX texture;
  GLsizei count;
  size_t first;  // byte in the buffer of numbers
};

// All corners and their numbers lie in two buffers of the library, as a game for graphics cards would keep them.
static std::vector<s_Piece> UploadScene(const c_RecordingDriver& driver) {
  std::vector<s_Corner> corners;
  std::vector<u32> numbers;
  std::vector<s_Piece> pieces;
  for (const auto& d : driver.drawn) {
    // Runs on through all items of the mesh without starting again, in the order in which
    // DrawMeshes counted the corners. Each corner reads one number, so the recorded draws need
    // light.
    const u32* light = d.light.data();
    for (const s_I3D_Item& item : d.mesh.items) {
      const u32 first = static_cast<u32>(corners.size());
      // numbers.size() is taken before the item's own numbers are added, so it marks where they
      // begin; times 4 it is the offset in bytes that glDrawElements wants.
      pieces.push_back({item.mat ? item.mat->tex[0] : 0, static_cast<GLsizei>(item.idx.size()), numbers.size() * 4});
      // An item counts its corners from 0, while all items share one buffer here. If 441 corners
      // lie before it, its corner 3 becomes 444; such sums can pass 16 bits, hence the u32.
      for (const u16 i : item.idx) numbers.push_back(first + i);
      for (size_t i = 0; i < item.pos.size(); i++, light++) {
        s_Corner c{
            {}, 0, 0, {static_cast<u8>(*light >> 16), static_cast<u8>(*light >> 8), static_cast<u8>(*light), 255}};
        // Corners are moved to their place in the world once, so a single view matrix serves all
        // pieces and no matrix changes between them.
        GAM_MAT_TransformPoint(&c.pos, item.pos[i], d.world);
        if (!item.uv[0].empty()) {
          c.u = item.uv[0][i * 2];
          c.v = item.uv[0][i * 2 + 1];
        }
        corners.push_back(c);
      }
    }
  }
  GLuint buffers[2];
  glGenBuffers(2, buffers);
  glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(corners.size() * sizeof(s_Corner)), corners.data(),
               GL_STATIC_DRAW);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(numbers.size() * 4), numbers.data(), GL_STATIC_DRAW);
  glEnableClientState(GL_VERTEX_ARRAY);
  glEnableClientState(GL_TEXTURE_COORD_ARRAY);
  glEnableClientState(GL_COLOR_ARRAY);
  // While a buffer is bound, the pointer arguments are offsets into it; null means the start,
  // where pos lies. The buffers must stay bound for the drawing later.
  glVertexPointer(3, GL_FLOAT, sizeof(s_Corner), nullptr);
  glTexCoordPointer(2, GL_FLOAT, sizeof(s_Corner), reinterpret_cast<void*>(offsetof(s_Corner, u)));
  glColorPointer(4, GL_UNSIGNED_BYTE, sizeof(s_Corner), reinterpret_cast<void*>(offsetof(s_Corner, rgba)));
  return pieces;
}

// Draws the recorded meshes with OpenGL in the driver's size, camera and fog, prints the best time
// and returns the picture with its top row first. The result is empty when no context can be had.
static std::vector<u32> MeasureMesa(c_RecordingDriver* driver, const s_COM_SceneLightFog& fog) {
  const u32 w = driver->ScreenWidth(), h = driver->ScreenHeight();
  // OSMesa draws straight into this memory, so it must keep its place and size until the context
  // is destroyed.
  std::vector<u32> picture(size_t{w} * h);
  OSMesaContext context = OSMesaCreateContextExt(OSMESA_BGRA, 24, 0, 0, nullptr);
  if (!context ||
      !OSMesaMakeCurrent(context, picture.data(), GL_UNSIGNED_BYTE, static_cast<int>(w), static_cast<int>(h)))
    return {};
  UploadTextures(driver);
  I3D_CameraProp camera;
  driver->GetCamera(&camera);
  c_Vector3 right = camera.dir.Cross(camera.up), ahead = camera.dir;
  right.Normalize();
  ahead.Normalize();
  // camera.up need not be at a right angle to the direction, so the true up is worked out again
  // from the other two.
  const c_Vector3 up = right.Cross(ahead);
  // Stored column by column, as OpenGL expects. The rows are right, up and backwards, because
  // OpenGL looks along its negative z; the last column moves the camera to the origin.
  const float view[16] = {right.x,
                          up.x,
                          -ahead.x,
                          0,
                          right.y,
                          up.y,
                          -ahead.y,
                          0,
                          right.z,
                          up.z,
                          -ahead.z,
                          0,
                          -right.Dot(camera.pos),
                          -up.Dot(camera.pos),
                          ahead.Dot(camera.pos),
                          1};
  // camera.fov is the angle across the width. With 1.2 and a near plane of 0.1, half_w is 0.1 *
  // tan(0.6) = 0.068, and at 1920x1080 half_h is 0.038.
  const double half_w = camera.near_ * std::tan(camera.fov / 2), half_h = half_w * h / w;
  glMatrixMode(GL_PROJECTION);
  glFrustum(-half_w, half_w, -half_h, half_h, camera.near_, camera.far_);
  glMatrixMode(GL_MODELVIEW);
  glLoadMatrixf(view);
  glEnable(GL_DEPTH_TEST);
  glEnable(GL_CULL_FACE);
  glEnable(GL_TEXTURE_2D);
  glEnable(GL_ALPHA_TEST);
  glEnable(GL_FOG);
  glAlphaFunc(GL_GEQUAL, 0.44f);
  glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_COMBINE);
  // Texture times light is doubled, so a light of 128 shows the texture at about its own
  // brightness and higher values brighten it.
  glTexEnvf(GL_TEXTURE_ENV, GL_RGB_SCALE, 2);
  const float colour[4] = {static_cast<float>(fog.colour >> 16 & 255) / 255,
                           static_cast<float>(fog.colour >> 8 & 255) / 255, static_cast<float>(fog.colour & 255) / 255,
                           1};
  glFogi(GL_FOG_MODE, GL_LINEAR);
  glFogf(GL_FOG_START, fog.start);
  glFogf(GL_FOG_END, fog.end);
  glFogfv(GL_FOG_COLOR, colour);
  glClearColor(colour[0], colour[1], colour[2], 1);
  const std::vector<s_Piece> pieces = UploadScene(*driver);
  const double best = Best([&] {
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    for (const s_Piece& p : pieces) {
      glBindTexture(GL_TEXTURE_2D, p.texture);
      glDrawElements(GL_TRIANGLES, p.count, GL_UNSIGNED_INT, reinterpret_cast<void*>(p.first));
    }
    // Waits until the drawing is done; without it the clock could stop while work is still queued.
    glFinish();
  });
  printf("the same by %s: %.1f ms\n", reinterpret_cast<const char*>(glGetString(GL_RENDERER)), best);
  OSMesaDestroyContext(context);
  // OpenGL puts the bottom row first, so rows are swapped in pairs from the outside in. With an
  // odd height the middle row stays where it is.
  for (u32 y = 0; y < h / 2; y++)
    std::swap_ranges(&picture[size_t{y} * w], &picture[size_t{y} * w] + w, &picture[size_t{h - 1 - y} * w]);
  return picture;
}
#endif

int main(int argc, char** argv) {
  char folder[] = "/tmp/bench_renderer_XXXXXX";
  // mkdtemp writes the final name into folder itself, which is why that is an array and not a
  // pointer to a literal.
  if (!mkdtemp(folder) || !FS_Init(folder, folder)) return 1;
  WritePicture("tex\\ground.tga", 118, 122, 70, 0);
  WritePicture("tex\\bark.tga", 120, 92, 62, 0);
  WritePicture("tex\\leaves.tga", 70, 125, 48, 1);
  WritePicture("tex\\straw.tga", 176, 150, 92, 0);

  u32 width = 1920, height = 1080;
  // What cannot be read keeps its default: "640" alone gives 640x1080.
  if (argc > 1) sscanf(argv[1], "%ux%u", &width, &height);
  c_RecordingDriver driver(width, height);
  I3D_driver = &driver;
  COM_SetGameMode(1);
  BES_REN_Init();
  PTC_Init();
  auto* root = new s_NOD;
  s_NOD* models[] = {Load(Ground(80)), Load(Tree()), Load(HUT)};
  for (s_NOD* model : models)
    if (!model) return 1;
  // The ground is hung into root itself and not copied, so it is released along with root and must
  // not be released again at the end.
  root->children.push_back(models[0]);
  models[0]->parent = root;
  for (int i = 0; i < 85; i++) {
    // These random numbers are taken in a fixed order. As arguments of one call their order would
    // be up to the compiler, and the landscape could differ between builds.
    const float size = 0.8f + GAM_FRand() * 0.7f, turn = GAM_FRandSym(3), y = GAM_FRandSym(40) + 20;
    Place(root, models[1], GAM_FRandSym(45), y, turn, size);
  }
  Place(root, models[2], -4, 6, 0.3f, 1);
  Place(root, models[2], 5, 12, -0.4f, 1);

  // The frame is cleared to this same colour, and the far plane at 100 lies behind the fog's end
  // at 95, so distant things fade out before they are cut off.
  const s_COM_SceneLightFog fog{1, 0, 0xA9BAC4, 25, 95};
  COM_REN_SetSceneLightFog(&fog);
  I3D_CameraProp camera;
  camera.pos = {0, -12, Height(0, -12) + 1.7f};
  camera.dir = {0, 1, -0.05f};
  camera.fov = 1.2f;
  camera.near_ = 0.1f;
  camera.far_ = 100;
  driver.SetCamera(&camera);
  PTC_Create_Static(51, {2.5f, 3, Height(2.5f, 3) + 0.3f}, 1, 1);
  // Lets the particles develop for 5 * 0.05 = 0.25 seconds. No later step moves them, so the timed
  // frames all have the same ones to draw.
  for (int i = 0; i < 5; i++) PTC_DoTick(0.05f);

  const auto clear = [&] { driver.Clear(0, 0, width, height, I3D_CLEAR_COLOUR | I3D_CLEAR_DEPTH, 0xFFA9BAC4, 1); };
  const auto frame = [&] {
    clear();
    BES_REN_Clear();
    BES_RenderNOD(root, 0);
    BES_REN_Render();
    driver.DrawParticles(0);
    driver.Present();
  };
  const double whole = Best(frame);
  driver.recording = 1;
  frame();
  driver.recording = 0;
  // The particles are left out here as well, so the difference from the whole frame includes them.
  const double again = Best([&] {
    clear();
    driver.DrawAgain();
    driver.Present();
  });
  // Draws the full scene once more, since the last replay had no particles; the counts printed
  // below and the saved picture come from this frame.
  frame();
  printf("%ux%u, %u triangles, %u objects: %.1f ms, without walking and lighting %.1f ms\n", width, height,
         driver.Triangles(), BES_REN_Stats().objects, whole, again);
#ifdef COMPARE_OSMESA
  const std::vector<u32> mesa = MeasureMesa(&driver, fog);
#endif
  driver.Text(12, 12, 5, 1, 1, 0xFFFFFFFF, "Jungle patrol: 2 magazines left (hold SHIFT to run)");
  driver.Text(12, 34, 1, 1, 1, 0xFFFFE080, "fps: 61.2  coord: 12.5 / -3.0  ABCDEFGHIJKLMNOPQRSTUVWXYZ 0123456789");
  driver.Text(12, 52, 3, 1, 1, 0xFFC0FFC0, "abcdefghijklmnopqrstuvwxyz !\"#$%&'()*+,-./:;<=>?@[\\]^_`{|}~");

  if (argc > 2) {
    // The second folder is now the one from the arguments, so that the pictures land there and not
    // in the temporary folder removed at the end.
    FS_Init(folder, argv[2]);
    driver.SaveScreenshot("frame.png");
#ifdef COMPARE_OSMESA
    PIC_Save("mesa.png", mesa.data(), width, height);
#endif
  }
  // models[1] and models[2] served only as patterns for copies and are not below root, so they
  // need a release of their own.
  for (s_NOD* model : {models[1], models[2], root}) BES_ReleaseNOD(model);
  BES_REN_Release();
  PTC_Release(true);
  return system((std::string("rm -rf ") + folder).c_str());
}
