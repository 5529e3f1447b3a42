/*
 * Computes the sprites as square ARGB textures when they are first asked for, and hands out the
 * same handle afterwards. SPR_Get looks into its store for the current driver; Make fills a new
 * texture, with the shape in alpha and one colour throughout, so that filtering at the rim brings
 * in no foreign colour.
 */
#include "engine/render/sprites.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr u32 TEXTURE_SIZE = 64;

// Smooth noise 0..1 on a ring of `WAVES` bumps and in rings, so that shapes have no seam.
float Ragged(float angle, float distance, float seed) {
  // Whole multiples of the angle make both ends of the circle meet. The three weights add up to
  // 0.5, which keeps the result within 0..1.
  return 0.5f + 0.2f * std::sin(angle * 3 + seed) + 0.15f * std::sin(angle * 7 - seed * 2) +
         0.15f * std::sin(angle * 5 + distance * 9 + seed * 3);
}

float Alpha(e_Sprite sprite, float distance, float angle) {
  const float inside = std::clamp(1 - distance, 0.0f, 1.0f);
  switch (sprite) {
    case e_Sprite::disc:
      return inside * inside * (3 - 2 * inside);
    case e_Sprite::puff:
      return std::clamp(inside * (0.7f + 0.8f * Ragged(angle, distance, 1)), 0.0f, 1.0f) * inside * 1.6f;
    case e_Sprite::splat: {
      // The radius wanders between 0.07 and 0.93.
      const float edge = 0.5f + 0.15f * std::sin(angle * 2 + 1) + 0.12f * std::sin(angle * 5 + 2.3f) +
                         0.1f * std::sin(angle * 11 + 0.7f) + 0.06f * std::sin(angle * 17 + 4);
      // The factor 12 makes a firm rim: from 0 to 0.9 within 0.075 of the distance.
      return std::clamp((edge - distance) * 12, 0.0f, 0.9f);
    }
    default:
      return std::clamp(1.15f - distance * 1.2f, 0.0f, 0.85f) * (0.75f + 0.25f * Ragged(angle, distance, 4));
  }
}

// In the order of e_Sprite; a new sprite needs its entry here.
constexpr u32 COLOUR[] = {0xFFFFFF, 0xFFFFFF, 0x5A0A08, 0x14110E};

I3D_TEX Make(I3D_Driver* driver, e_Sprite sprite) {
  const I3D_TEX t = driver->CreateRenderTexture(TEXTURE_SIZE, TEXTURE_SIZE);
  s_I3D_Lock lock;
  lock.tex = t;
  lock.right = TEXTURE_SIZE;
  lock.bottom = TEXTURE_SIZE;
  u32* pixels = static_cast<u32*>(driver->LockTexture(&lock));
  if (!pixels) return 0;
  for (u32 y = 0; y < TEXTURE_SIZE; y++)
    for (u32 x = 0; x < TEXTURE_SIZE; x++) {
      const float dx = (static_cast<float>(x) + 0.5f) / TEXTURE_SIZE * 2 - 1,
                  dy = (static_cast<float>(y) + 0.5f) / TEXTURE_SIZE * 2 - 1;
      // The factor 1.04 lets shapes end before the border: the outermost pixels lie at 0.984 *
      // 1.04 = 1.02 or more, where each shape has alpha 0.
      const float alpha = std::clamp(Alpha(sprite, std::hypot(dx, dy) * 1.04f, std::atan2(dy, dx)), 0.0f, 1.0f);
      // The pitch is in bytes, hence the division by 4.
      pixels[size_t{y} * lock.pitch / 4 + x] = static_cast<u32>(alpha * 255) << 24 | COLOUR[static_cast<u8>(sprite)];
    }
  driver->UnlockTexture(t);
  return t;
}

}  // namespace

I3D_TEX SPR_Get(I3D_Driver* driver, e_Sprite sprite) {
  static std::array<I3D_TEX, static_cast<size_t>(e_Sprite::count)> made{};
  static I3D_Driver* maker = nullptr;
  if (!driver) return 0;
  // Handles belong to the driver that made them, so another driver starts with none.
  if (maker != driver) {
    maker = driver;
    made = {};
  }
  I3D_TEX& t = made[static_cast<size_t>(sprite)];
  u32 w, h;
  driver->TextureSize(t, &w, &h);
  if (w != TEXTURE_SIZE) t = Make(driver, sprite);  // also when another renderer took the place of the first
  return t;
}
