// What is used of OpenGL; it is looked up, so that the library also loads where there is none.
#pragma once

#include <SDL_opengl.h>

#include <utility>

#include "host/window/window.h"

struct s_GL {
  decltype(&glGenTextures) GenTextures;
  decltype(&glDeleteTextures) DeleteTextures;
  decltype(&glBindTexture) BindTexture;
  decltype(&glTexParameteri) TexParameteri;
  decltype(&glTexImage2D) TexImage2D;
  decltype(&glTexSubImage2D) TexSubImage2D;
  decltype(&glViewport) Viewport;
  decltype(&glClear) Clear;
  decltype(&glEnable) Enable;
  decltype(&glBegin) Begin;
  decltype(&glTexCoord2f) TexCoord2f;
  decltype(&glVertex2f) Vertex2f;
  decltype(&glEnd) End;
  decltype(&glFinish) Finish;
};
extern s_GL gl;

bool FindDrawing();  // false: something is missing

// A picture on the display's side. It stays bound after Take.
class c_ShownPicture {
 public:
  ~c_ShownPicture();
  c_ShownPicture() = default;
  c_ShownPicture(c_ShownPicture&& other) noexcept { *this = std::move(other); }
  c_ShownPicture& operator=(c_ShownPicture&& other) noexcept;

  void Take(const s_WindowPicture&);
  u32 Texture() const { return texture; }  // 0: none yet
  u32 Width() const { return width; }
  u32 Height() const { return height; }

 private:
  u32 texture = 0, width = 0, height = 0;
};
