// Options that the host shows before the game starts. They stand in the registry and are read once.
#include <algorithm>
#include <iterator>

#include "engine/render/i3d_driver.h"
#include "engine/sound/sounds.h"
#include "game/core/module.h"
#include "game/core/system/memory.h"
#include "game/core/system/registry.h"
#include "game/menus/options/applied.h"

// Share of the best quality, from 0 to 1. It stays 1 until audio settings are read or stored.
float g_GAM_AudioQuality = 1;

namespace {

constexpr const char *AUDIO = "Audio settings", *GRAPHICS = "Graphics settings", *GENERAL = "General settings";
constexpr u32 BEST_QUALITY = 5;

using t_Audio = s_GUI_OPT_AUDIO_Settings;
// Ties each registry name to its field. Reading and storing both walk this table, so a new value
// needs one row here and a u32 field.
constexpr struct {
  const char* name;
  u32 t_Audio::*word;
} AUDIO_VALUES[] = {
    {"Music volume", &t_Audio::music_volume},
    {"Sfx volume", &t_Audio::sfx_volume},
    {"Speech volume", &t_Audio::speech_volume},
    {"Quality", &t_Audio::quality},
    {"Use NetSpeech", &t_Audio::net_speech},
    {"Speaker configuration", &t_Audio::speakers},
    {"Microphone volume", &t_Audio::mic_volume},
    {"Microphone boost", &t_Audio::mic_boost},
    {"Recording mode", &t_Audio::recording_mode},
    {"Reverse stereo", &t_Audio::reverse_stereo},
    {"Disable EAX", &t_Audio::disable_eax},
    {"Input level", &t_Audio::input_level},
    {"Multichannel Music", &t_Audio::multichannel_music},
    {"Software buffers", &t_Audio::software_buffers},
};

using t_General = s_GUI_OPT_GENERAL_Settings;
// Valid values run from 0 to `choices` - 1. `initial` takes the place of a missing or invalid one.
struct s_GeneralValue {
  const char* name;
  u32 choices;
  u32 initial;
  u32 t_General::*word;
};
// These are indexes into the table below and must follow when its rows move.
constexpr u32 SUBTITLES = 0, BLOOD = 4;  // rows that depend on the edition
constexpr s_GeneralValue GENERAL_VALUES[] = {
    {"Show subtitles", 2, 0, &t_General::subtitles},
    {"Show hint windows", 2, 1, &t_General::hint_windows},
    {"Crosshair shape", 5, 0, &t_General::crosshair_shape},
    {"Crosshair color index", 5, 0, &t_General::crosshair_colour},
    {"Level of blood", 3, 2, &t_General::blood},
    {"Reality switch", 3, 0, &t_General::reality},
    {"Whistle", 2, 1, &t_General::whistle},
    {"Aim switch", 2, 0, &t_General::aim_switch},
    {"Ingame menu mouse control", 3, 1, &t_General::menu_mouse},
    {"Check for updates", 2, 1, &t_General::check_updates},
    {"Bayonet", 2, 0, &t_General::bayonet},
};

// Shared by the readers and getters below. Each flag says that its part needn't be read from the
// registry again.
struct {
  t_Audio audio;
  bool audio_read = false;
  s_GUI_OPT_GRAPHICS_Settings graphics;
  bool graphics_read = false;
  t_General general;
  bool general_read = false;
} cached;

template <class T>
void Read(s_REGKEY* key, const char* name, T* value) {
  static_assert(sizeof(T) == 4);
  // Read into a copy, so that a failed read leaves the caller's default whole. The call answers 0
  // on success.
  T stored = *value;
  if (!W_REG_ReadValue(key, name, &stored, sizeof stored)) *value = stored;
}

s_REGKEY* Open(const char* section) { return W_REG_OpenKey(GAM_REG_GetKeyPath(section).c_str()); }

// Works on a copy of the row, so the table keeps its general values.
s_GeneralValue ForEdition(s_GeneralValue value, u32 row, const s_VER_Info& edition) {
  constexpr u32 WITH_SUBTITLES[] = {2, 7, 8, 10};
  const u32* const end = std::end(WITH_SUBTITLES);
  if (row == SUBTITLES) value.initial = std::find(std::begin(WITH_SUBTITLES), end, edition.region) != end;
  if (row == BLOOD && edition.less_blood == 1) {
    // Leaves the values 0 and 1: a stored 2 falls back to 1.
    value.choices = 2;
    value.initial = 1;
  }
  if (row == BLOOD && edition.region == VER_REGION_NO_BLOOD) {
    // With no choices, whatever is stored counts as invalid and becomes 0. Standing last, this
    // rule wins over the one for less blood.
    value.choices = 0;
    value.initial = 0;
  }
  return value;
}

// The factor is 1 / BEST_QUALITY and must change with it: quality 3 gives 0.6.
float ShareOfBest(u32 quality) { return static_cast<float>(quality) * 0.2f; }

}  // namespace

bool GAM_OPT_ApplyAudio(const s_GUI_OPT_AUDIO_Settings& audio) {
  s_SNDS_OptionsParams params = {};
  // Fetches the present parameters first, so that those not set below keep their values.
  SNDS_GetOptionsParams(&params);
  params.music = audio.music_volume;
  params.sfx = audio.sfx_volume;
  params.speech = audio.speech_volume;
  params.quality = audio.quality;
  params.speakers = audio.speakers;
  return SNDS_SetOptionsParams(&params);
}

std::string GAM_REG_GetKeyPath(const char* section) {
  s_VER_Info edition;
  VER_GetVersionInfo(&edition);
  std::string path = VER_GetRegistryRoot();
  // The root may come with or without its backslash. A null section gives the root alone, ending
  // with one.
  if (!path.ends_with('\\')) path += '\\';
  return path + (section ? section : "");
}

void GAM_REG_ReadAudioSettings() {
  if (cached.audio_read) return;
  cached.audio_read = true;
  s_SNDS_OptionsParams params = {};
  // The sound system's own speaker setup is the default, and a value in the registry replaces it.
  if (SNDS_GetOptionsParams(&params)) cached.audio.speakers = params.speakers;
  s_REGKEY* const key = Open(AUDIO);
  for (const auto& value : AUDIO_VALUES) Read(key, value.name, &(cached.audio.*value.word));
  W_REG_CloseKey(key);
  // A stored 9 becomes 5, which keeps the share at 1 or less.
  cached.audio.quality = std::min(cached.audio.quality, BEST_QUALITY);
  g_GAM_AudioQuality = ShareOfBest(cached.audio.quality);
}

void GAM_REG_StoreAudioSettings(const s_GUI_OPT_AUDIO_Settings& audio) {
  // The cache is filled and marked as read first, so a later read can't bring back the old
  // registry values. They hold for the session even if the key can't be created below.
  cached.audio = audio;
  cached.audio_read = true;
  g_GAM_AudioQuality = ShareOfBest(audio.quality);
  GAM_OPT_ApplyAudio(audio);
  s_REGKEY* const key = W_REG_CreateKey(GAM_REG_GetKeyPath(AUDIO).c_str());
  if (!key) return;
  for (const auto& value : AUDIO_VALUES) W_REG_WriteDword(key, value.name, audio.*value.word);
  W_REG_CloseKey(key);
}

void GAM_REG_ReadGraphicsSettings() {
  if (cached.graphics_read) return;
  s_REGKEY* const key = Open(GRAPHICS);
  // The flag isn't set yet, so a missing key is tried again at the next call. Until then the
  // defaults stay.
  if (!key) return;
  cached.graphics_read = true;
  s_GUI_OPT_GRAPHICS_Settings& out = cached.graphics;
  Read(key, "Effect details", &out.effect_details);
  Read(key, "Player details", &out.player_details);
  Read(key, "Graphics details", &out.graphics_details);
  Read(key, "Grass grow", &out.grass_grow);
  Read(key, "Gamma correction", &out.gamma);
  W_REG_CloseKey(key);
}

void GAM_REG_ReadGeneralSettings() {
  if (cached.general_read) return;
  s_VER_Info edition;
  VER_GetVersionInfo(&edition);
  s_REGKEY* const key = Open(GENERAL);
  // Without the key the values below still get their defaults, but the next call tries again.
  cached.general_read = key != nullptr;
  for (u32 row = 0; row < std::size(GENERAL_VALUES); row++) {
    const s_GeneralValue value = ForEdition(GENERAL_VALUES[row], row, edition);
    u32& out = cached.general.*value.word;
    out = value.initial;
    Read(key, value.name, &out);
    // A crosshair shape of 7 with 5 choices goes back to 0.
    if (out >= value.choices) out = value.initial;
  }
  W_REG_CloseKey(key);
}

bool GUI_OPT_AUDIO_GetSettings(s_GUI_OPT_AUDIO_Settings* out) {
  GAM_REG_ReadAudioSettings();
  *out = cached.audio;
  return true;
}
bool GUI_OPT_GRAPHICS_GetSettings(s_GUI_OPT_GRAPHICS_Settings* out) {
  GAM_REG_ReadGraphicsSettings();
  *out = cached.graphics;
  return true;
}
bool GUI_OPT_GENERAL_GetSettings(s_GUI_OPT_GENERAL_Settings* out) {
  GAM_REG_ReadGeneralSettings();
  *out = cached.general;
  return true;
}

// The quality is an index into six entries, so the caller must cut it to BEST_QUALITY. Quality 0
// gives 15 channels, or 14 if the device has the capability. The best quality on a device with 64
// channels gives 63 or 62, and with 32 or fewer the table's 30.
static u32 SoundChannels(u32 quality, const s_SNDS_Caps& device) {
  constexpr u32 CHANNELS[] = {15, 20, 24, 28, 30, 30};
  if (quality == 0) return CHANNELS[0] - (device.capability ? 1 : 0);
  if (quality == BEST_QUALITY && device.channels > 32) return device.channels - (device.capability ? 2 : 1);
  return CHANNELS[quality];
}

bool GUI_OPT_AUDIO_GetSNDSInitData(int quality, s_SNDS_InitData* out, u32* flag) {
  s_SNDS_Caps device = {};
  // If the device can't be tested, `out` and `flag` stay untouched.
  if (!SNDS_TestSoundCapabilities(&device)) return false;
  GAM_REG_ReadAudioSettings();
  // A negative quality turns into a huge unsigned number and so ends up as the best.
  const u32 q = std::min(static_cast<u32>(quality), BEST_QUALITY);
  const float f = ShareOfBest(q);
  *out = {};
  out->capability = device.capability;
  // In megabytes: 10 at quality 0, 22 at 2 and 40 at 5.
  out->bytes = static_cast<u32>(W_MATH_RoundToInt(f * 30) + 10) * 1048576;
  // Falls as the quality rises, from 250 at 0 to 80 at 5.
  out->value = 250 - static_cast<u32>(f * 170);
  out->channels = SoundChannels(q, device);
  const t_Audio& audio = cached.audio;
  // The flag may be null. It depends on the quality asked for, not the stored one, but takes
  // speakers and software buffers from the stored settings.
  if (flag) *flag = !audio.software_buffers && q >= 4 && (audio.speakers == 3 || audio.speakers == 4);
  return true;
}

bool OPT_AUDIO_SaveCompatibilitySettings() {
  constexpr u32 SAFE_QUALITY = 4;
  s_REGKEY* const key = W_REG_CreateKey(GAM_REG_GetKeyPath(AUDIO).c_str());
  if (!key) return false;
  // Serves as the default if nothing is stored. A stored 5 is lowered to 4, while a 2 stays.
  u32 quality = SAFE_QUALITY;
  Read(key, "Quality", &quality);
  // Goes to the registry alone: settings already read into `cached` don't change.
  W_REG_WriteDword(key, "Quality", std::min(quality, SAFE_QUALITY));
  W_REG_WriteDword(key, "Disable EAX", 1);
  W_REG_WriteDword(key, "Software buffers", 1);
  W_REG_CloseKey(key);
  return true;
}
