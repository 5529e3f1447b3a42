// Makes a recording from layers of noise and tones that are filtered, shaped and laid over each other.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

constexpr u32 SYN_RATE = 44100;

enum class e_Wave : u8 { noise, crackle, tone, saw, metal };
enum class e_Pass : u8 { low, high, band };

struct s_Filter {
  e_Pass pass = e_Pass::low;
  float from = 1000, to = 1000;  // Hz, from the start to the end of a hit
  float narrow = 0.7f;
};

struct s_Hit {
  float at = 0, pitch = 1, gain = 1;
};

struct s_Layer {
  e_Wave wave = e_Wave::noise;
  float from = 0, to = 0;  // Hz, from the start to the end of a hit; of a crackle: how many a second
  std::vector<s_Filter> filters;
  std::vector<s_Hit> hits;         // none: it lasts as long as the recording, and goes on over the seam of a loop
  float length = 0;                // seconds of a hit
  float rise = 0.001f, decay = 0;  // seconds until it is there, until it is gone
  float wobble = 0, wobbles = 0;   // share of the loudness that comes and goes, how often a second
  float gain = 1, side = 0;        // -1 left, 1 right
};

struct s_Sketch {
  float seconds = 0;
  bool is_loop = false, is_stereo = false;
  float level = 1;           // of what is as loud as a recording may be
  float press = 0;           // how much its peaks are pressed together: what is loud is also dense
  float echo = 0, back = 0;  // seconds, share that comes back
  u32 take = 0;              // each sounds a little different
  std::vector<s_Layer> layers;
  std::vector<float> lips;  // of who speaks in it, see SYN_MoveLips
};

// Sixteen bits a sample, channels in turn, the loudest sample 3 dB below the limit or lower. The same sketch sounds the
// same.
std::vector<i16> SYN_Render(const s_Sketch& sketch);
std::vector<u8> SYN_ToWav(const std::vector<i16>& samples, u32 channels);
