/*
 * Renders a sketch in floats: its layers are added into one buffer a side, then come the echo, the
 * pressing and the scaling to sixteen bits, in this order. A layer without hits runs through the
 * whole recording, the others are placed hit by hit; both send a source through the layer's
 * filters one after the other. Filters and sources keep state from sample to sample, so each hit
 * gets new ones. The random numbers are seeded from the layer, the hit and the take alone, which
 * is why a sketch can be rendered again to the same samples.
 */
#include "tools/mkdata/synthesiser.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "base/bytes.h"
#include "base/math.h"
#include "base/random.h"
#include "engine/sound/wave_file.h"

namespace {

constexpr float RATE = SYN_RATE;
constexpr u32 STEP = 16;  // samples between two looks at what changes slowly

// The C libraries' own for float differ in the last bit, and with it a sample here and there.
float Tan(double angle) { return static_cast<float>(std::tan(angle)); }
float Tanh(double x) { return static_cast<float>(std::tanh(x)); }

// Goes in equal ratios, as pitch is heard: halfway from 400 to 100 Hz is 200. The shortcut also
// keeps layers that leave both at 0 from dividing 0 by 0.
float Glide(float from, float to, float share) { return from == to ? from : from * std::pow(to / from, share); }

// What goes round a whole number of times in a loop meets itself at the seam.
float WholeTurns(float hz, u32 samples) {
  // The pitch that goes round once in the loop. With 88200 samples it is 0.5 Hz, so 100.3 Hz
  // becomes 201 turns, which is 100.5 Hz.
  const float round = RATE / static_cast<float>(samples);
  return std::max(std::round(hz / round), 1.0f) * round;
}

class c_Source {
 public:
  c_Source(const s_Layer& layer, u32 seed) : wave(layer.wave), random{seed} {}

  float Next(float hz) {
    if (wave == e_Wave::noise) return Chance() * 2 - 1;
    if (wave == e_Wave::crackle) return Chance() * RATE < hz ? (Chance() * 2 - 1) * 8 : 0;
    phase += hz / RATE;
    // Whole turns are counted apart because the upper tones of metal do not repeat with each turn:
    // from `phase` alone they would jump whenever it wraps.
    turns += std::floor(phase);
    phase -= std::floor(phase);
    if (wave == e_Wave::tone) return std::sin(phase * TWO_PI);
    if (wave == e_Wave::saw) return phase * 2 - 1;
    constexpr std::array PARTS = {1.0f, 2.76f, 5.4f, 8.93f};  // of a bar that is struck
    float sum = 0;
    for (const float part : PARTS) sum += std::sin(std::fmod((turns + phase) * part, 1.0f) * TWO_PI) / (1 + part);
    return sum;
  }

 private:
  float Chance() { return static_cast<float>(random.Next()) / 32768; }

  e_Wave wave;
  s_CRT_Rand random;
  float phase = 0, turns = 0;
};

class c_Filtering {  // a state variable filter: stays calm however fast it is turned
 public:
  explicit c_Filtering(const s_Filter& filter) : set(filter) {}

  void Turn(float share, float pitch) {
    // The tangent grows without limit towards half the sample rate, so the pitch stops at 0.45 of
    // the rate. `Turn` has to come before the first `Pass`: until then `g` is 0 and a low or band
    // filter lets nothing through.
    g = Tan(TWO_PI / 2 * std::clamp(Glide(set.from, set.to, share) * pitch, 10.0f, 0.45f * RATE) / RATE);
    damp = 1 / set.narrow;
    all = 1 / (1 + g * (g + damp));
  }

  float Pass(float in) {
    const float band = (one + g * (in - two)) * all, low = two + g * band;
    one = 2 * band - one;
    two = 2 * low - two;
    // `damp` evens out the band, whose peak would otherwise grow with `narrow`.
    return set.pass == e_Pass::low ? low : set.pass == e_Pass::band ? band * damp : in - damp * band - low;
  }

 private:
  s_Filter set;
  float g = 0, damp = 1, all = 1, one = 0, two = 0;
};

class c_Rendering {
 public:
  explicit c_Rendering(const s_Sketch& s)
      : sketch(s), count(static_cast<u32>(s.seconds * RATE)), sides(s.is_stereo ? 2 : 1, std::vector<float>(count)) {}

  std::vector<i16> Run() {
    for (u32 i = 0; i < sketch.layers.size(); i++) {
      const s_Layer& layer = sketch.layers[i];
      const u32 seed = (i + 1) * 7919 + sketch.take * 15485863;
      if (layer.hits.empty()) AddSteady(layer, seed);
      for (u32 hit = 0; hit < layer.hits.size(); hit++) AddHit(layer, layer.hits[hit], seed + hit * 104729);
    }
    for (std::vector<float>& side : sides) Echo(&side);
    return Finish();
  }

 private:
  void Add(const s_Layer& layer, u32 at, float value) {
    if (sides.size() == 1) {
      sides[0][at] += value;
      return;
    }
    // Only the far side gets quieter: at -0.5 the left keeps 1 and the right gets 0.5.
    sides[0][at] += value * std::min(1 - layer.side, 1.0f);
    sides[1][at] += value * std::min(1 + layer.side, 1.0f);
  }

  // Runs twice and keeps the second round: by then the filters go on from where the end has left them.
  void AddSteady(s_Layer layer, u32 seed) {
    if (sketch.is_loop && layer.wave != e_Wave::crackle && layer.wave != e_Wave::noise) {
      layer.from = WholeTurns(layer.from, count);
      layer.to = layer.from;
    }
    if (sketch.is_loop && layer.wobbles > 0) layer.wobbles = WholeTurns(layer.wobbles, count);
    std::vector<c_Filtering> filters(layer.filters.begin(), layer.filters.end());
    for (c_Filtering& filter : filters) filter.Turn(0, 1);
    for (const bool keeps : {false, true}) {
      // The same seed again: the second round hears what the first heard, so its start follows on
      // from its own end.
      c_Source source(layer, seed);
      for (u32 i = 0; i < count; i++) {
        float value = source.Next(layer.from);
        for (c_Filtering& filter : filters) value = filter.Pass(value);
        if (keeps) Add(layer, i, value * layer.gain * Wobble(layer, i));
      }
    }
  }

  void AddHit(const s_Layer& layer, s_Hit hit, u32 seed) {
    constexpr std::array TAKES = {1.0f, 1.07f, 0.94f, 1.03f, 0.9f};
    hit.pitch *= TAKES[sketch.take % TAKES.size()];
    const u32 start = static_cast<u32>(std::max(hit.at, 0.0f) * RATE);
    const u32 length = std::max(static_cast<u32>(layer.length * RATE), 1u);
    const float fall = std::min(0.01f, layer.length / 4);  // seconds: no end clicks
    std::vector<c_Filtering> filters(layer.filters.begin(), layer.filters.end());
    c_Source source(layer, seed);
    float hz = 0;
    // In a loop a hit that runs past the end goes on at the start; elsewhere it is cut off there.
    for (u32 i = 0; i < length && (sketch.is_loop || start + i < count); i++) {
      const float time = static_cast<float>(i) / RATE, share = static_cast<float>(i) / static_cast<float>(length);
      if (i % STEP == 0) {
        hz = Glide(layer.from, layer.to, share) * hit.pitch;
        // Noise has no pitch of its own, so the hit's pitch moves its filters instead.
        for (c_Filtering& filter : filters) filter.Turn(share, layer.wave == e_Wave::noise ? hit.pitch : 1);
      }
      float value = source.Next(hz);
      for (c_Filtering& filter : filters) value = filter.Pass(value);
      value *= std::min({1.0f, time / layer.rise, (layer.length - time) / fall});
      // exp(-6.9) is about 0.001, so after `decay` seconds a thousandth is left.
      if (layer.decay > 0) value *= std::exp(-6.9f * time / layer.decay);
      Add(layer, (start + i) % count, value * layer.gain * hit.gain * Wobble(layer, i));
    }
  }

  static float Wobble(const s_Layer& layer, u32 i) {
    if (layer.wobble == 0) return 1;
    const float phase = std::fmod(static_cast<float>(i) / RATE * layer.wobbles, 1.0f);
    return 1 - layer.wobble * (0.5f - 0.5f * std::cos(phase * TWO_PI));
  }

  void Echo(std::vector<float>* side) {
    const u32 late = static_cast<u32>(sketch.echo * RATE);
    if (!late || late >= count) return;
    // The untouched sound is kept since each round starts from it. The echo reads what is already
    // echoed, so one pass gives repeats at `back`, its square and so on.
    const std::vector<float> first = *side;
    for (u32 round = 0; round < (sketch.is_loop ? 6 : 1); round++)  // in a loop the last ones are heard at the start
      for (u32 i = 0; i < count; i++)
        if (i >= late || sketch.is_loop) (*side)[i] = first[i] + sketch.back * (*side)[(i + count - late) % count];
  }

  std::vector<i16> Finish() {
    constexpr float LOUDEST = 0.7f * 32767;
    const auto peak = [this] {
      float most = 1e-9f;
      for (const std::vector<float>& side : sides)
        for (const float value : side) most = std::max(most, std::fabs(value));
      return most;
    };
    if (sketch.press > 0) {
      const float up = sketch.press / peak();
      for (std::vector<float>& side : sides)
        for (float& value : side) value = Tanh(value * up);
    }
    // `peak` measures anew, since tanh has changed the loudest sample. One factor for both sides
    // keeps their balance, and the tiny floor in `peak` keeps silence from dividing by 0.
    const float up = sketch.level * LOUDEST / peak();
    std::vector<i16> samples;
    samples.reserve(count * sides.size());
    for (u32 i = 0; i < count; i++)
      for (const std::vector<float>& side : sides) samples.push_back(static_cast<i16>(std::lround(side[i] * up)));
    return samples;
  }

  const s_Sketch& sketch;
  const u32 count;
  std::vector<std::vector<float>> sides;
};

}  // namespace

std::vector<i16> SYN_Render(const s_Sketch& sketch) { return c_Rendering(sketch).Run(); }

std::vector<u8> SYN_ToWav(const std::vector<i16>& samples, u32 channels) {
  const u32 bytes = static_cast<u32>(samples.size() * sizeof(i16));
  s_ByteWriter out;
  SND_WriteWaveHead(&out, SYN_RATE, channels, 16, bytes);
  out.Block(samples.data(), bytes);
  return std::move(out.bytes);
}
