/*
 * Lets one OpenAL reverb glide after the surroundings that the game reports. At each Follow the
 * presets of two rooms are blended into a goal, and `echo`, which holds the values last reached,
 * moves part of the way there. Changed values go to the effect, and the effect then goes to the
 * slot. The first call jumps straight to the goal and sends everything.
 */
#include "host/sound/room.h"

#include <AL/efx.h>

#include <algorithm>
#include <cmath>
#include <iterator>

#include "engine/sound/sounds.h"

namespace {

// Between hard walls one's shots are heard to ring, over what else sounds there.
constexpr EFXEAXREVERBPROPERTIES Ringing(EFXEAXREVERBPROPERTIES room) {
  room.flGain = 1;
  return room;
}

// The index is the number that levels give their rooms. The first means none: the jungle itself.
constexpr EFXEAXREVERBPROPERTIES ROOMS[] = {
    EFX_REVERB_PRESET_FOREST,
    EFX_REVERB_PRESET_PADDEDCELL,
    EFX_REVERB_PRESET_ROOM,
    EFX_REVERB_PRESET_BATHROOM,
    EFX_REVERB_PRESET_LIVINGROOM,
    Ringing(EFX_REVERB_PRESET_STONEROOM),
    Ringing(EFX_REVERB_PRESET_AUDITORIUM),
    Ringing(EFX_REVERB_PRESET_CONCERTHALL),
    Ringing(EFX_REVERB_PRESET_CAVE),
    EFX_REVERB_PRESET_ARENA,
    EFX_REVERB_PRESET_HANGAR,
    EFX_REVERB_PRESET_CARPETEDHALLWAY,
    Ringing(EFX_REVERB_PRESET_HALLWAY),
    Ringing(EFX_REVERB_PRESET_STONECORRIDOR),
    EFX_REVERB_PRESET_ALLEY,
    EFX_REVERB_PRESET_FOREST,
    EFX_REVERB_PRESET_CITY,
    EFX_REVERB_PRESET_MOUNTAINS,
    EFX_REVERB_PRESET_QUARRY,
    EFX_REVERB_PRESET_PLAIN,
    EFX_REVERB_PRESET_PARKINGLOT,
    EFX_REVERB_PRESET_SEWERPIPE,
    EFX_REVERB_PRESET_UNDERWATER,
    EFX_REVERB_PRESET_DRUGGED,
    EFX_REVERB_PRESET_DIZZY,
    EFX_REVERB_PRESET_PSYCHOTIC,
};
// The place of the underwater preset in ROOMS; the two have to change together.
constexpr u32 UNDER_WATER = 22;

struct s_Value {
  ALenum name;
  float EFXEAXREVERBPROPERTIES::*from;
};
using t_Preset = EFXEAXREVERBPROPERTIES;
// Pairs each number of the effect with its field, so that Follow can treat them all in one loop.
// What isn't listed, such as the pans, keeps the effect's default.
constexpr s_Value VALUES[] = {
    {AL_EAXREVERB_DENSITY, &t_Preset::flDensity},
    {AL_EAXREVERB_DIFFUSION, &t_Preset::flDiffusion},
    {AL_EAXREVERB_GAIN, &t_Preset::flGain},
    {AL_EAXREVERB_GAINHF, &t_Preset::flGainHF},
    {AL_EAXREVERB_GAINLF, &t_Preset::flGainLF},
    {AL_EAXREVERB_DECAY_TIME, &t_Preset::flDecayTime},
    {AL_EAXREVERB_DECAY_HFRATIO, &t_Preset::flDecayHFRatio},
    {AL_EAXREVERB_DECAY_LFRATIO, &t_Preset::flDecayLFRatio},
    {AL_EAXREVERB_REFLECTIONS_GAIN, &t_Preset::flReflectionsGain},
    {AL_EAXREVERB_REFLECTIONS_DELAY, &t_Preset::flReflectionsDelay},
    {AL_EAXREVERB_LATE_REVERB_GAIN, &t_Preset::flLateReverbGain},
    {AL_EAXREVERB_LATE_REVERB_DELAY, &t_Preset::flLateReverbDelay},
    {AL_EAXREVERB_ECHO_TIME, &t_Preset::flEchoTime},
    {AL_EAXREVERB_ECHO_DEPTH, &t_Preset::flEchoDepth},
    {AL_EAXREVERB_MODULATION_TIME, &t_Preset::flModulationTime},
    {AL_EAXREVERB_MODULATION_DEPTH, &t_Preset::flModulationDepth},
    {AL_EAXREVERB_AIR_ABSORPTION_GAINHF, &t_Preset::flAirAbsorptionGainHF},
    {AL_EAXREVERB_HFREFERENCE, &t_Preset::flHFReference},
    {AL_EAXREVERB_LFREFERENCE, &t_Preset::flLFReference},
    {AL_EAXREVERB_ROOM_ROLLOFF_FACTOR, &t_Preset::flRoomRolloffFactor},
};

// The ear counts in ratios: half-way between a whisper and a shout lies talk.
float Blend(float from, float to, float share) {
  // Half-way from 0.1 to 1 is about 0.32, not 0.55. Zero has no ratio to anything, so there the
  // way is straight.
  return from > 0 && to > 0 ? from * std::pow(to / from, share) : from + (to - from) * share;
}

// A number beyond the table gets the first room instead of reading past the end.
const t_Preset& GetRoom(u32 number) { return ROOMS[number < std::size(ROOMS) ? number : 0]; }

}  // namespace

c_Room::c_Room() : echo(ROOMS[0]) {
  alGenEffects(1, &effect);
  // The type comes first: until it is set, the effect has none of the reverb's parameters.
  alEffecti(effect, AL_EFFECT_TYPE, AL_EFFECT_EAXREVERB);
  alGenAuxiliaryEffectSlots(1, &slot);
}

c_Room::~c_Room() {
  alDeleteAuxiliaryEffectSlots(1, &slot);
  alDeleteEffects(1, &effect);
}

void c_Room::Follow(double seconds) {
  constexpr double SECONDS = 0.3;  // for most of the way
  s_SNDS_Environment wanted;
  SNDS_GetEnvironment(&wanted);
  const float share = std::clamp(wanted.blend, 0.0f, 1.0f);  // of the first
  // The share of the way left that is gone in this call: about 63% for 0.3 seconds. Two calls of
  // 0.15 lead just as far, so the frame rate doesn't matter.
  const float step = is_settled ? static_cast<float>(1 - std::exp(-seconds / SECONDS)) : 1;
  const auto approach = [step](float* value, float goal) {
    // Within a thousandth of a goal the value takes it exactly, so that it comes to rest and needs
    // no more sending.
    const float before = *value;
    *value = std::fabs(goal - before) < 1e-3f * std::fabs(goal) ? goal : before + (goal - before) * step;
    return *value != before;
  };
  // The part of the surroundings that is water: 0.25 if only the first room is and its share is
  // 0.25, and 1 if both are.
  approach(&water, (wanted.a == UNDER_WATER ? share : 0) + (wanted.b == UNDER_WATER ? 1 - share : 0));
  bool has_changed = !is_settled;
  for (const s_Value& v : VALUES) {
    // The share belongs to the first room, so the blend starts from the second: 1 gives `a` alone,
    // 0 gives `b`.
    const float goal = Blend(GetRoom(wanted.b).*v.from, GetRoom(wanted.a).*v.from, share);
    // The first time even an unchanged value is sent, because the new effect doesn't hold the
    // numbers of `echo` yet.
    if (!approach(&(echo.*v.from), goal) && is_settled) continue;
    alEffectf(effect, v.name, echo.*v.from);
    has_changed = true;
  }
  // A slot copies the effect when it is given one, so changes are not heard until it is given
  // again.
  if (has_changed) alAuxiliaryEffectSloti(slot, AL_EFFECTSLOT_EFFECT, static_cast<ALint>(effect));
  is_settled = true;
}
