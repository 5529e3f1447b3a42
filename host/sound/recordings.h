// The recordings that are heard, decoded as a whole: WAV, OGG and what else libsndfile reads.
#pragma once

#include <AL/al.h>

#include <future>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "base/types.h"
#include "engine/files/foreign_room.h"
#include "engine/files/of_files.h"

struct s_Samples {
  std::vector<i16> values;
  u32 channels = 1, rate = 0;
  bool too_long = false;    // and therefore empty
  c_FS_ForeignRoom room{};  // that a user map's recording takes
  double Seconds() const { return rate ? static_cast<double>(values.size() / channels) / rate : 0; }
};

constexpr size_t MOST_SAMPLES = 10 * 60 * 48000 * 2;  // ten minutes in stereo
s_Samples DecodeRecording(std::vector<u8> data, bool is_placed, bool is_loop, size_t most, bool is_foreign = false);

// Takes what would click out of it: a start or an end that is cut off, and a step from the end of a loop to its start.
void SmoothEnds(s_Samples* samples, bool is_loop);

class c_Recording {
 public:
  c_Recording(const std::string& name, std::future<s_Samples> decoded) : file(name), coming(std::move(decoded)) {}
  ~c_Recording();
  c_Recording(const c_Recording&) = delete;
  ALuint GetBuffer(bool waits);  // 0: there is nothing to hear, at least not yet
  double GetSeconds() const { return seconds; }
  size_t GetBytes() const { return bytes; }

 private:
  std::string file;
  std::future<s_Samples> coming;
  ALuint buffer = 0;
  size_t bytes = 0;
  c_FS_ForeignRoom room;
  double seconds = 0;
};

class c_Recordings {
 public:
  std::shared_ptr<c_Recording> Get(const std::string& file, bool is_placed, bool is_loop);

 private:
  void DropUnused();

  FS_OfFiles<std::map<std::string, std::shared_ptr<c_Recording>>> known;
};
