/*
 * Looks up the OpenGL functions by name at run time and keeps one picture as a texture.
 * FindDrawing needs a current context and has to succeed first, since the other code here calls
 * through the table gl. Take then makes the texture when it is first used and uploads pixels into
 * it. The destructor deletes it, so the context has to outlive the picture.
 */
#include "host/window/drawing.h"

#include <SDL.h>

#include <utility>

s_GL gl;

namespace {

template <class F>
bool Find(F* function, const char* name) {
  *function = reinterpret_cast<F>(SDL_GL_GetProcAddress(name));
  return *function;
}

}  // namespace

bool FindDrawing() {
  return Find(&gl.GenTextures, "glGenTextures") && Find(&gl.DeleteTextures, "glDeleteTextures") &&
         Find(&gl.BindTexture, "glBindTexture") && Find(&gl.TexParameteri, "glTexParameteri") &&
         Find(&gl.TexImage2D, "glTexImage2D") && Find(&gl.TexSubImage2D, "glTexSubImage2D") &&
         Find(&gl.Viewport, "glViewport") && Find(&gl.Clear, "glClear") && Find(&gl.Enable, "glEnable") &&
         Find(&gl.Begin, "glBegin") && Find(&gl.TexCoord2f, "glTexCoord2f") && Find(&gl.Vertex2f, "glVertex2f") &&
         Find(&gl.End, "glEnd") && Find(&gl.Finish, "glFinish");
}

c_ShownPicture::~c_ShownPicture() {
  if (texture) gl.DeleteTextures(1, &texture);
}

// The swap hands the old texture to other, whose destructor deletes it. The move constructor
// relies on this too: its own fields are still 0 then.
c_ShownPicture& c_ShownPicture::operator=(c_ShownPicture&& other) noexcept {
  std::swap(texture, other.texture);
  std::swap(width, other.width);
  std::swap(height, other.height);
  return *this;
}

void c_ShownPicture::Take(const s_WindowPicture& picture) {
  const bool is_new = !texture;
  if (is_new) gl.GenTextures(1, &texture);
  gl.BindTexture(GL_TEXTURE_2D, texture);
  if (is_new) {
    for (const u32 side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
      gl.TexParameteri(GL_TEXTURE_2D, side, GL_CLAMP_TO_EDGE);
    for (const u32 way : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
      gl.TexParameteri(GL_TEXTURE_2D, way, GL_LINEAR);
  }
  // Without pixels the texture is made and bound but keeps its former size, so Width stays 0 until
  // a first real picture.
  if (!picture.pixels) return;
  const auto w = static_cast<int>(picture.width), h = static_cast<int>(picture.height);
  // Storage is made anew only for another size: a second 800x600 picture overwrites the first in
  // place.
  if (picture.width != width || picture.height != height)
    gl.TexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, w, h, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, picture.pixels);
  else
    gl.TexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, w, h, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, picture.pixels);
  width = picture.width;
  height = picture.height;
}
