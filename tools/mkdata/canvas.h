// What pictures are painted on.
#pragma once

#include <string>
#include <vector>

#include "base/random.h"
#include "base/types.h"

struct s_Colour {
  float r = 0, g = 0, b = 0, a = 1;  // 0 to 1
};
inline s_Colour ToColour(u32 rgb, float a = 1) {
  return {static_cast<float>(rgb >> 16 & 255) / 255, static_cast<float>(rgb >> 8 & 255) / 255,
          static_cast<float>(rgb & 255) / 255, a};
}

struct s_Canvas {
  u32 w = 0, h = 0;
  std::vector<s_Colour> pixels;
  s_CRT_Rand random;

  s_Canvas() = default;
  s_Canvas(u32 width, u32 height) : w(width), h(height), pixels(width * height, s_Colour{0, 0, 0, 0}) {}
  float Chance() { return static_cast<float>(random.Next()) / 32768; }
  s_Colour& At(u32 x, u32 y) { return pixels[y * w + x]; }

  void Blend(u32 x, u32 y, const s_Colour& c, float cover);
  void Fill(u32 rgb, float alpha = 1);
  void Light(float x0, float y0, float x1, float y1, float factor);  // brighter or darker

  // Clouds of light and dark between 0 and 1 that fit together at the edges; `size` in pixels.
  std::vector<float> Noise(float size_x, float size_y);
  void Grain(float strength, float size_x, float size_y);
  void Spots(u32 rgb, float share, float size, float softness);
  // The rectangle shows the other picture, of the same size; its edge is frayed over `fray` pixels.
  void Blot(const s_Canvas& other, float x0, float y0, float x1, float y1, float fray);
  void Hills(u32 rgb, float top, float low, float size);  // all below a ridge that wanders between two rows
  void Haze(u32 rgb, float clear, float thick);           // from nothing in one row to all in the other

  // Any closed outline; x and y in pixels, pairs one after the other. Wraps around the edges when `wrap` is on.
  void Shape(u32 rgb, const std::vector<float>& corners, float alpha = 1);
  void Disc(u32 rgb, float x, float y, float radius, float softness, float alpha = 1);
  void Hole(float x, float y, float radius_x, float radius_y);  // one sees through it
  void Line(u32 rgb, float x0, float y0, float x1, float y1, float width);
  void Leaf(u32 rgb, float x, float y, float angle, float length, float width);
  // Where shapes, discs, lines and leaves stand, and how many times as large as said.
  float place_x = 0, place_y = 0, size = 1;
  // Another picture of any size as a whole; what that one has painted is black here, all else white.
  void Shrink(const s_Canvas& other);
  void Mask(const s_Canvas& other);
  void Text(u32 rgb, u32 x, u32 y, u32 height, const std::string& text);
  bool wrap = false;

  std::vector<u8> ToTga() const;
  std::vector<u8> ToBmp() const;  // without alpha
};
