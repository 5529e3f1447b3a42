// How a WAV file begins.
#pragma once

#include "base/bytes.h"

// `bytes`: of the samples that follow.
inline void SND_WriteWaveHead(s_ByteWriter* out, u32 rate, u32 channels, u32 bits, u32 bytes) {
  constexpr u32 REST_OF_HEAD = 36, FORMAT_SIZE = 16, PLAIN_SAMPLES = 1;
  // Bytes of one sample for all channels: 2 channels of 16 bits give 2 * 16 / 8 = 4.
  const u32 frame = channels * bits / 8;
  out->Block("RIFF", 4);
  // A RIFF size leaves out its own first 8 bytes, so 36 of the 44 in the head count.
  out->U32(REST_OF_HEAD + bytes);
  out->Block("WAVEfmt ", 8);
  out->U32(FORMAT_SIZE);
  out->U16(PLAIN_SAMPLES);
  out->U16(static_cast<u16>(channels));
  out->U32(rate);
  out->U32(rate * frame);
  out->U16(static_cast<u16>(frame));
  out->U16(static_cast<u16>(bits));
  out->Block("data", 4);
  out->U32(bytes);
}
