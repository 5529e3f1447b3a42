// What the renderer's tests share: a driver in a game of its own, and small pictures.
#pragma once

#include <cstring>
#include <memory>
#include <string>

#include "engine/core/game_link.h"
#include "engine/render/scene_draw.h"
#include "engine/render/soft_driver.h"
#include "tests/engine/scene/scene_fixture.h"
#include "tests/temporary_game.h"

// An uncompressed 32-bit tga of one colour.
inline std::string Tga(u8 w, u8 h, u32 argb) {
  std::string file = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, static_cast<char>(w), 0, static_cast<char>(h), 0, 32, 0x28};
  for (int i = 0; i < w * h; i++) file.append(reinterpret_cast<const char*>(&argb), 4);
  return file;
}

class c_RenderTest : public c_TemporaryGame {
 protected:
  c_RenderTest() {
    I3D_driver = &driver;
    COM_SetGameMode(1);
    BES_REN_Init();
    Look({0, 0, 0}, {0, 1, 0});
    Clear();
  }
  ~c_RenderTest() override {
    BES_REN_Release();
    COM_SetGameMode(0);
  }
  void Look(c_Vector3 from, c_Vector3 dir) {
    I3D_CameraProp camera;
    camera.pos = from;
    camera.dir = dir;
    camera.near_ = 0.1f;
    camera.far_ = 200;
    camera.fov = 1.5707963f;
    driver.SetCamera(&camera);
  }
  void Clear() { driver.Clear(0, 0, 160, 120, I3D_CLEAR_COLOUR | I3D_CLEAR_DEPTH, 0xFF000000, 1); }
  u32 Middle() const { return driver.Pixel(80, 60); }
  // Draws the nodes as a frame does; how many objects were in it.
  u32 Frame(std::initializer_list<s_NOD*> nodes, u32 hide = 0) {
    Clear();
    BES_REN_Clear();
    for (s_NOD* nod : nodes) BES_RenderNOD(nod, hide);
    BES_REN_Render();
    return BES_REN_Stats().objects;
  }

  c_SoftDriver driver{160, 120};
};
