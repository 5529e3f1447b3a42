// How long models take: loading one of 5,000 triangles (5 ms), duplicating 50 nodes (20 us).
#include <chrono>
#include <cstdio>
#include <cstring>
#include <string>

#include "engine/scene/model_file.h"
#include "engine/scene/node.h"

// Times the model loader and the copying of node trees on texts that Hill and Car build in memory,
// so no disk is involved. Both texts are wrapped by Buffer and read by the same loader. Loading is
// timed by this function, which takes the mean of each batch of rounds and keeps the best of ten
// batches; main times copying and releasing itself, because they alternate and need separate
// clocks.
static double Microseconds(int rounds, const auto& work) {
  double best = 1e30;
  for (int part = 0; part < 10; part++) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < rounds; i++) work();
    const std::chrono::duration<double, std::micro> took = std::chrono::steady_clock::now() - start;
    best = std::min(best, took.count() / rounds);
  }
  return best;
}

static s_BES_memory_buffer Buffer(const std::string& text) {
  s_BES_memory_buffer buffer;
  strcpy(buffer.name, "bench.bes");
  buffer.bytes.assign(text.begin(), text.end());
  buffer.size = static_cast<u32>(text.size());
  return buffer;
}

// 51 by 51 corners make 50 by 50 cells of two triangles, 5,000 in all.
static std::string Hill() {
  std::string text = "bes 1\nnode object hill\n";
  char line[128];
  for (int y = 0; y <= 50; y++)
    for (int x = 0; x <= 50; x++) {
      snprintf(line, sizeof line, "v %.3f %.3f %.4f %.3f %.3f\n", x * 1.1, y * 1.1, (x * y % 7) * 0.1, x * 0.1,
               y * 0.1);
      text += line;
    }
  for (int y = 0; y < 50; y++)
    for (int x = 0; x < 50; x++) {
      // A row has 51 corners, so the first cell gives the triangles 0 1 52 and 0 52 51, which
      // share the diagonal from 0 to 52.
      const int a = y * 51 + x;
      snprintf(line, sizeof line, "f %d %d %d\nf %d %d %d\n", a, a + 1, a + 52, a, a + 52, a + 51);
      text += line;
    }
  return text + "end\n";
}

// Writes 49 nodes, every third a dummy; the node that the loader returns above them makes 50.
static std::string Car() {
  std::string text = "bes 1\n";
  for (int i = 0; i < 49; i++)
    text += "node " + std::string(i % 3 ? "object" : "dummy") + " part" + std::to_string(i) + "\nbox 1 1 1\nend\n";
  return text;
}

int main() {
  const s_BES_memory_buffer hill = Buffer(Hill()), car = Buffer(Car());
  printf("load 5,000 triangles: %.0f us\n",
         Microseconds(10, [&] { BES_ReleaseNOD(BES_Load_from_memory_buffer(&hill)); }));
  s_NOD* model = BES_Load_from_memory_buffer(&car);
  constexpr int COPIES = 20;
  s_NOD* copies[COPIES];
  double duplicate = 1e30, release = 1e30;
  for (int part = 0; part < 20; part++) {
    s_NOD** next = copies;
    const auto start = std::chrono::steady_clock::now();
    // The copies get no parent, so each is released by itself below, before the next part
    // overwrites the pointers.
    for (int i = 0; i < COPIES; i++) *next++ = BES_NOD_Duplicate(model, nullptr, 0, 1);
    const auto middle = std::chrono::steady_clock::now();
    for (s_NOD* copy : copies) BES_ReleaseNOD(copy);
    const auto end = std::chrono::steady_clock::now();
    duplicate = std::min(duplicate, std::chrono::duration<double, std::micro>(middle - start).count() / COPIES);
    release = std::min(release, std::chrono::duration<double, std::micro>(end - middle).count() / COPIES);
  }
  printf("duplicate 50 nodes: %.1f us, release them: %.1f us\n", duplicate, release);
  BES_ReleaseNOD(model);
}
