// How long a frame of 20,000 triangles in view takes at 800 x 600 (30 ms). With a folder as argument the picture is
// kept there as "frame.png".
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

static float Height(float x, float y) {
  return 1.6f * std::sin(x * 0.07f) * std::cos(y * 0.06f) + 0.4f * std::sin(x * 0.31f + y * 0.23f);
}

// A picture of grain in one colour; leaves have holes.
static void WritePicture(const char* name, u32 r, u32 g, u32 b, int leaves) {
  constexpr u32 SIZE = 256;
  std::string file = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 32, 0x28};
  for (u32 y = 0; y < SIZE; y++)
    for (u32 x = 0; x < SIZE; x++) {
      const float fx = static_cast<float>(x) * k_two_pi / SIZE, fy = static_cast<float>(y) * k_two_pi / SIZE;
      const float coarse =
          0.5f + 0.25f * std::sin(fx * 3 + std::sin(fy * 2)) + 0.25f * std::cos(fy * 4 + std::sin(fx * 3));
      const float shade = 0.65f + 0.3f * coarse + 0.12f * GAM_FRandSym(1);
      const int hole = leaves && std::sin(fx * 9 + 2 * std::sin(fy * 5)) + std::cos(fy * 11 + std::sin(fx * 4)) < -0.1f;
      for (u32 c : {b, g, r}) file += static_cast<char>(std::min(255.0f, static_cast<float>(c) * shade));
      file += hole ? '\0' : '\xff';
    }
  COM_CreateDirForFile(name);
  FILE* out = fopen_safe(name, "wb");
  fwrite_safe(file.data(), static_cast<u32>(file.size()), out);
  fclose_safe(out);
}

static s_NOD* Load(const std::string& text) {
  s_BES_memory_buffer buffer;
  strcpy(buffer.name, "bench.bes");
  buffer.bytes.assign(text.begin(), text.end());
  buffer.size = static_cast<u32>(text.size());
  return BES_Load_from_memory_buffer(&buffer);
}

static std::string Ground(int half) {
  std::string text = "bes 1\nmaterial 0 \"tex\\ground\" C-\n";
  char line[160];
  constexpr int CELLS = 20;
  for (int part = 0; part < 16; part++) {
    text += "node object ground" + std::to_string(part) + "\nuse 0\n";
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

static const char* HUT =
    "bes 1\nmaterial 0 \"tex\\bark\" WO\nmaterial 1 \"tex\\straw\" WO\nnode object walls\nuse 0\nbox 4 0.15 2.2 0 2 "
    "1.1\n"
    "box 0.15 4 2.2 -2 0 1.1\nbox 0.15 4 2.2 2 0 1.1\nbox 1.4 0.15 2.2 -1.3 -2 1.1\nbox 1.4 0.15 2.2 1.3 -2 1.1\nend\n"
    "node object roof\nuse 1\nv -2.6 -2.6 2.1 0 0\nv 2.6 -2.6 2.1 2 0\nv 2.6 2.6 2.1 2 2\nv -2.6 2.6 2.1 0 2\nv 0 0 "
    "3.9 1 1\n"
    "f 0 1 4\nf 1 2 4\nf 2 3 4\nf 3 0 4\nf 3 2 1 0\nend\nnode light lamp at 0 0 1.6\nlight 1 0.7 0.3 5\nend\n";

static void Place(s_NOD* root, s_NOD* model, float x, float y, float turn, float size) {
  s_NOD* copy = BES_NOD_Duplicate(model, root, nullptr, 0, 0);
  root->children.push_back(copy);
  copy->pos->SetPos(x, y, Height(x, y) - 0.1f);
  copy->pos->SetRot(0, 0, turn);
  copy->pos->SetScale(size, size, size);
}

int main(int argc, char** argv) {
  char folder[] = "/tmp/bench_renderer_XXXXXX";
  if (!mkdtemp(folder) || !FS_Init(folder, folder)) return 1;
  WritePicture("tex\\ground.tga", 118, 122, 70, 0);
  WritePicture("tex\\bark.tga", 120, 92, 62, 0);
  WritePicture("tex\\leaves.tga", 70, 125, 48, 1);
  WritePicture("tex\\straw.tga", 176, 150, 92, 0);

  c_SoftDriver driver;
  I3D_driver = &driver;
  COM_SetGameMode(1);
  BES_REN_Init();
  PTC_Init();
  auto* root = new s_NOD;
  s_NOD* models[] = {Load(Ground(80)), Load(Tree()), Load(HUT)};
  for (s_NOD* model : models)
    if (!model) return 1;
  root->children.push_back(models[0]);
  models[0]->parent = root;
  for (int i = 0; i < 85; i++)
    Place(root, models[1], GAM_FRandSym(45), GAM_FRandSym(40) + 20, GAM_FRandSym(3), 0.8f + GAM_FRand() * 0.7f);
  Place(root, models[2], -4, 6, 0.3f, 1);
  Place(root, models[2], 5, 12, -0.4f, 1);

  const s_COM_SceneLightFog fog{1, 0, 0xA9BAC4, 25, 95};
  COM_REN_SetSceneLightFog(&fog);
  I3D_CameraProp camera;
  camera.pos = {0, -12, Height(0, -12) + 1.7f};
  camera.dir = {0, 1, -0.05f};
  camera.fov = 1.2f;
  camera.near_ = 0.1f, camera.far_ = 100;
  driver.SetCamera(&camera);
  PTC_Create_Static(51, {2.5f, 3, Height(2.5f, 3) + 0.3f}, 1, 1, 0);
  for (int i = 0; i < 5; i++) PTC_DoTick(0.05f);

  double best = 1e9;
  for (int i = 0; i < 30; i++) {
    const auto start = std::chrono::steady_clock::now();
    driver.Clear(0, 0, 800, 600, I3D_CLEAR_COLOUR | I3D_CLEAR_DEPTH, 0xFFA9BAC4, 1);
    BES_REN_Clear();
    BES_RenderNOD(root, 0);
    BES_REN_Render();
    driver.DrawParticles(0, 0);
    const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
    best = std::min(best, took.count());
  }
  driver.Text(12, 12, 5, 1, 1, 0xFFFFFFFF, "Jungle patrol: 2 magazines left (hold SHIFT to run)");
  driver.Text(12, 34, 1, 1, 1, 0xFFFFE080, "fps: 61.2  coord: 12.5 / -3.0  ABCDEFGHIJKLMNOPQRSTUVWXYZ 0123456789");
  driver.Text(12, 52, 3, 1, 1, 0xFFC0FFC0, "abcdefghijklmnopqrstuvwxyz !\"#$%&'()*+,-./:;<=>?@[\\]^_`{|}~");
  printf("%u triangles, %u objects: %.1f ms\n", driver.Triangles(), BES_REN_Stats().objects, best);

  if (argc > 1) {
    FS_Init(folder, argv[1]);
    driver.SaveScreenshot("frame.png");
    driver.SaveScreenshot("frame.jpg");
    driver.SaveScreenshot("frame.bmp");
  }
  for (s_NOD* model : {models[1], models[2], root}) BES_ReleaseNOD(model);
  BES_REN_Release();
  PTC_Release(1);
  return system((std::string("rm -rf ") + folder).c_str());
}
