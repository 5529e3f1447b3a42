/*
 * Turns whole sound files into 16-bit samples in the background and hands them to OpenAL. Get
 * reads the file, starts DecodeRecording through std::async and shares the result with whoever
 * asks for the same file in the same form. GetBuffer later collects the samples on its caller's
 * thread, where the OpenAL calls are made, and keeps the buffer. A recording that can't be decoded
 * or is too long arrives as empty samples and ends as buffer 0.
 */
#include "host/sound/recordings.h"

#include <sndfile.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>
#include <utility>

#include "base/math.h"
#include "engine/core/log.h"
#include "engine/files/paths.h"

namespace {

// What libsndfile reads instead of a file. `at` never passes the end of `data`: Seek clamps it and
// Read takes no more than is left, so the subtraction in Read can't wrap around.
struct s_Bytes {
  std::vector<u8> data;
  size_t at = 0;
};

sf_count_t Size(void* user) { return static_cast<sf_count_t>(static_cast<s_Bytes*>(user)->data.size()); }
sf_count_t Tell(void* user) { return static_cast<sf_count_t>(static_cast<s_Bytes*>(user)->at); }
sf_count_t Write(const void*, sf_count_t, void*) { return 0; }
sf_count_t Read(void* out, sf_count_t count, void* user) {
  s_Bytes& bytes = *static_cast<s_Bytes*>(user);
  const size_t n = std::min(static_cast<size_t>(std::max<sf_count_t>(count, 0)), bytes.data.size() - bytes.at);
  memcpy(out, bytes.data.data() + bytes.at, n);
  bytes.at += n;
  return static_cast<sf_count_t>(n);
}
sf_count_t Seek(sf_count_t offset, int from, void* user) {
  s_Bytes& bytes = *static_cast<s_Bytes*>(user);
  const sf_count_t base = from == SEEK_SET ? 0 : from == SEEK_CUR ? Tell(user) : Size(user);
  bytes.at = static_cast<size_t>(std::clamp<sf_count_t>(base + offset, 0, Size(user)));
  return Tell(user);
}

// What has a place comes from one point.
void MixToOne(float* values, size_t frames, size_t channels) {
  // Works in place: frame i is stored at i, which is never beyond the values still to be read. The
  // mean, unlike the sum, can't grow louder than its loudest channel.
  for (size_t i = 0; i < frames; i++) {
    float sum = 0;
    for (size_t c = 0; c < channels; c++) sum += values[i * channels + c];
    values[i] = sum / static_cast<float>(channels);
  }
}

// Full scale is 1.0, which times 32768 is one more than an i16 holds; it becomes 32767.
i16 ToSample(float value) { return static_cast<i16>(std::lround(std::clamp(value, -32768.0f, 32767.0f))); }

// How much one sample usually differs from the next around the seam.
float GetRoughness(const s_Samples& s, u32 channel, size_t frames, size_t around) {
  float sum = 0;
  const auto at = [&](size_t i) { return static_cast<float>(s.values[i * s.channels + channel]); };
  for (size_t i = 1; i < around; i++)
    sum += std::fabs(at(i) - at(i - 1)) + std::fabs(at(frames - i) - at(frames - i - 1));
  return sum / static_cast<float>(2 * (around - 1));
}

}  // namespace

s_Samples DecodeRecording(std::vector<u8> data, bool is_placed, bool is_loop, size_t most, bool is_foreign) {
  constexpr sf_count_t PIECE = 4096;
  // libsndfile keeps the address of this and calls back with it, so it has to stay in place until
  // sf_close.
  s_Bytes bytes = {std::move(data)};
  SF_VIRTUAL_IO reads = {Size, Seek, Read, Write, Tell};
  SF_INFO form = {};
  SNDFILE* const file = sf_open_virtual(&reads, SFM_READ, &form, &bytes);
  if (!file) return {};
  const size_t stored = static_cast<size_t>(form.channels);
  // OpenAL places only sounds of one channel, and GetBuffer knows no format for more than two.
  const bool to_one = is_placed || stored > 2;
  s_Samples samples;
  samples.channels = to_one ? 1 : static_cast<u32>(stored);
  samples.rate = static_cast<u32>(form.samplerate);
  // The header's length may be a lie, and a small file may hold hours of silence.
  std::vector<float> piece(PIECE * stored);  // as whole numbers, fractions are 0 and a loud .ogg crackles
  while (!samples.too_long) {
    const sf_count_t read = sf_readf_float(file, piece.data(), PIECE);
    if (read <= 0) break;
    const size_t frames = static_cast<size_t>(read), count = frames * samples.channels;
    if (to_one) MixToOne(piece.data(), frames, stored);
    // `most` counts values, not frames: a stereo frame takes two. The room is asked for before the
    // piece is stored, and only for foreign files still within the limit.
    samples.too_long = samples.values.size() + count > most || (is_foreign && !samples.room.Take(count * sizeof(i16)));
    for (size_t i = 0; i < count; i++) samples.values.push_back(ToSample(piece[i] * 32768));
  }
  sf_close(file);
  if (samples.too_long) {
    samples.values = std::vector<i16>();  // braces alone would keep the memory
    samples.room.Give();
  }
  SmoothEnds(&samples, is_loop);
  return samples;
}

void SmoothEnds(s_Samples* s, bool is_loop) {
  const size_t frames = s->values.size() / s->channels;
  const size_t rise = s->rate / 2000, fall = s->rate / 200;  // half a millisecond keeps a shot sharp
  // Too short for both fades, or empty: stays as it is. At a rate of 44100 `rise` is 22 frames and
  // `fall` is 220; below 2000 `rise` would be 0.
  if (frames < 2 * fall || !rise) return;
  for (u32 c = 0; c < s->channels; c++) {
    const auto at = [&](size_t i) -> i16& { return s->values[i * s->channels + c]; };
    if (!is_loop) {
      for (size_t i = 0; i < rise; i++) at(i) = ToSample(at(i) * static_cast<float>(i) / static_cast<float>(rise));
      for (size_t i = 0; i < fall; i++)
        at(frames - 1 - i) = ToSample(at(frames - 1 - i) * static_cast<float>(i) / static_cast<float>(fall));
      continue;
    }
    const float step = static_cast<float>(at(0)) - static_cast<float>(at(frames - 1));
    // Only a step more than four times the usual difference is mended, so a loop that already fits
    // stays as recorded.
    if (std::fabs(step) <= 4 * GetRoughness(*s, c, frames, rise)) continue;
    for (size_t i = 0; i < fall; i++) {  // both sides meet half-way
      // Falls from a half at the seam to almost 0. With an end of 1000 and a start of 5000 the
      // step is 4000, and both sides become 3000 at the seam.
      const float share = (1 + std::cos(static_cast<float>(i) * PI / static_cast<float>(fall))) / 4;
      at(i) = ToSample(at(i) - step * share);
      at(frames - 1 - i) = ToSample(at(frames - 1 - i) + step * share);
    }
  }
}

// OpenAL refuses to delete a buffer that a source still holds, so sources have to let go of it
// first.
c_Recording::~c_Recording() {
  if (buffer) alDeleteBuffers(1, &buffer);
}

ALuint c_Recording::GetBuffer(bool waits) {
  // get() below empties the future, so later calls end here, with 0 again if there was nothing to
  // hear.
  if (!coming.valid()) return buffer;
  // A deferred future doesn't report a timeout, so it goes on to get(), which runs it here and
  // now.
  if (!waits && coming.wait_for(std::chrono::seconds(0)) == std::future_status::timeout) return 0;
  s_Samples samples = coming.get();
  if (samples.too_long)
    LG(LOG_WARNING, "%s is not heard: a recording may last ten minutes, and a user map has only so much room", file);
  if (samples.values.empty()) return 0;
  seconds = samples.Seconds();
  bytes = samples.values.size() * sizeof(i16);
  room = std::move(samples.room);
  alGenBuffers(1, &buffer);
  // OpenAL copies the values, so the samples may go when this returns.
  alBufferData(buffer, samples.channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, samples.values.data(),
               static_cast<ALsizei>(bytes), static_cast<ALsizei>(samples.rate));
  return buffer;
}

std::shared_ptr<c_Recording> c_Recordings::Get(const std::string& file, bool is_placed, bool is_loop) {
  // Mixing and smoothing change the samples, so one file can be kept in four forms:
  // "shot.wav||loop" is not "shot.wav|placed".
  const std::string key = file + (is_placed ? "|placed" : "|") + (is_loop ? "|loop" : "");
  if (const auto found = known.find(key); found != known.end()) return found->second;
  DropUnused();
  std::vector<u8> data;
  if (!file.empty()) FS_ReadAll(file.c_str(), &data);
  // Without data there is nothing to decode and no thread is worth starting. The entry is kept all
  // the same, which spares reading a missing file again at each request.
  const auto how = data.empty() ? std::launch::deferred : std::launch::async;
  const bool is_foreign = FS_IsForeign(file.c_str());
  auto decoded = std::async(how, DecodeRecording, std::move(data), is_placed, is_loop, MOST_SAMPLES, is_foreign);
  return known.emplace(key, std::make_shared<c_Recording>(file, std::move(decoded))).first->second;
}

void c_Recordings::DropUnused() {
  constexpr size_t MOST_BYTES = 200 << 20;
  // Counts only what GetBuffer has already fetched; a recording still being decoded adds 0.
  size_t bytes = 0;
  for (const auto& [key, recording] : known) bytes += recording->GetBytes();
  // A count of 1 means that only the map holds it. All of these go at once, and one that is still
  // being decoded makes this wait, as the future of std::async does when it is destroyed.
  if (bytes > MOST_BYTES) std::erase_if(known, [](const auto& entry) { return entry.second.use_count() == 1; });
}
