/*
 * Opens either the user's device or a loopback device whose mix is drawn by hand and stored as a
 * 16-bit WAV. Open comes first and makes the context current. After that a real device plays by
 * itself, while Advance turns passed time into frames of the file. Whether `file` is set decides
 * between the two ways throughout.
 */
#include "host/sound/output.h"

#include <AL/alext.h>
#include <dlfcn.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <vector>

namespace {

constexpr int RATE = 44100, CHANNELS = 2;

void KeepQuiet(const char*, int, const char*, int, const char*, ...) {}

// Both libraries tell every missing device on the standard error output.
void SilenceDrivers() {
  // The last 0 leaves alone a level that the user has set in the environment.
  setenv("ALSOFT_LOGLEVEL", "0", 0);
  void* const alsa = dlopen("libasound.so.2", RTLD_LAZY);
  using t_Handler = void (*)(const char*, int, const char*, int, const char*, ...);
  using t_Set = int (*)(t_Handler);
  if (const auto set = alsa ? reinterpret_cast<t_Set>(dlsym(alsa, "snd_lib_error_set_handler")) : nullptr)
    set(KeepQuiet);
}

}  // namespace

c_Output::~c_Output() {
  // A current context can't be destroyed and a device with contexts can't be closed, hence this
  // order. It also clears up after an Open that failed half-way.
  alcMakeContextCurrent(nullptr);
  if (context) alcDestroyContext(context);
  if (device) alcCloseDevice(device);
  if (file) sf_close(file);
}

bool c_Output::Open(const std::string& path, std::string* why) {
  if (!path.empty() && !OpenFile(path, why)) return false;
  if (!file) {
    SilenceDrivers();
    device = alcOpenDevice(nullptr);
  }
  if (!device) {
    *why = "there is no device";
    return false;
  }
  std::vector<ALCint> wish = {ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE};
  if (file)  // a device knows its own form
    wish.insert(wish.end(), {ALC_FREQUENCY, RATE, ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT,
                             ALC_SHORT_SOFT, ALC_HRTF_SOFT, ALC_FALSE});
  wish.push_back(0);
  context = alcCreateContext(device, wish.data());
  if (!context || !alcMakeContextCurrent(context)) {
    *why = "the device takes no sound";
    return false;
  }
  ALCint head = ALC_FALSE;
  alcGetIntegerv(device, ALC_HRTF_SOFT, 1, &head);
  has_head = head;
  return true;
}

bool c_Output::OpenFile(const std::string& path, std::string* why) {
  SF_INFO form = {};
  form.samplerate = RATE;
  form.channels = CHANNELS;
  form.format = SF_FORMAT_WAV | SF_FORMAT_PCM_16;
  file = sf_open(path.c_str(), SFM_WRITE, &form);
  if (!file) {
    *why = "cannot write " + path;
    return false;
  }
  sf_command(file, SFC_SET_UPDATE_HEADER_AUTO, nullptr, SF_TRUE);  // whole also after a crash
  // A null device is noticed by Open, which goes on from here.
  device = alcLoopbackOpenDeviceSOFT(nullptr);
  return true;
}

void c_Output::Advance(double seconds) {
  if (!file) return;
  // The total is kept, so that what is cut off now comes later: 1/60 second makes 735 frames, of
  // which 732 are written, and the next call goes on to 1468 of 1470.
  passed += seconds;
  std::array<i16, 512 * CHANNELS> samples;
  // OpenAL's echo goes astray when it has to mix any other number than a multiple of four.
  for (const u64 whole = static_cast<u64>(std::llround(passed * RATE)) & ~3ull; written < whole;) {
    // A full piece of 512 is a multiple of four as well, so 732 goes out as 512 and 220.
    const u64 count = std::min<u64>(whole - written, samples.size() / CHANNELS);
    alcRenderSamplesSOFT(device, samples.data(), static_cast<ALCsizei>(count));
    sf_writef_short(file, samples.data(), static_cast<sf_count_t>(count));
    written += count;
  }
}

void c_Output::Hold(bool on) {
  if (on)
    alcSuspendContext(context);
  else
    alcProcessContext(context);
}

bool c_Output::IsLost() const {
  ALCint connected = ALC_TRUE;
  if (!file) alcGetIntegerv(device, ALC_CONNECTED, 1, &connected);
  return !connected;
}
