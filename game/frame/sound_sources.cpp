/*
 * Answers the sound system while a sound plays: where it is, how loud and at what pitch.
 * GAM_SNDS_Callback gets a set of question bits, the sound's control and its kind; FindKind looks
 * the kind up in the KINDS table, and Answer calls the functions which that row names. A false
 * from one of them means that the sound is not heard now. Starting and stopping take another path,
 * which moves the speaker's lips and, at the stop, releases the control. Values are read anew at
 * each question, so sounds follow what they belong to.
 */
#include "game/frame/sound_sources.h"

#include "base/placement.h"
#include "engine/core/messages.h"
#include "engine/physics/bodies.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "engine/sound/controls.h"
#include "engine/sound/emitters.h"
#include "game/characters/camera/third_person.h"
#include "game/characters/player.h"
#include "game/characters/speech/speech.h"
#include "game/core/view_modes.h"
#include "game/level/physics/doors.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/scene/camera_paths/camera_paths.h"
#include "game/scene/sound/sector_sounds.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

// The control's src is a plain number that holds either a pointer or an id, such as a voice, an
// emitter or a door's index. Only the kind tells which, so a function that casts here may stand
// only in rows of KINDS whose controls carry a T.
template <class T>
T* Source(const s_SndCtrl& c) {
  return reinterpret_cast<T*>(c.src);
}

// What a kind of control can answer. Each fills its value and gives false when the sound is not heard now.
using t_GetPos = bool (*)(const s_SndCtrl&, c_Vector3*);
using t_GetValue = bool (*)(const s_SndCtrl&, float*);

// ---- places ----

bool CopiedPos(const s_SndCtrl& c, c_Vector3* out) {
  *out = c.pos;
  return true;
}
// CopiedPos gives the place kept in the control itself; this one reads through a pointer each
// time, so the sound moves with the vector, which has to live as long as the sound does.
bool LivePos(const s_SndCtrl& c, c_Vector3* out) {
  *out = *Source<const c_Vector3>(c);
  return true;
}
bool SharedPos(const s_SndCtrl& c, c_Vector3* out) {
  *out = Source<s_SND_SharedSrc>(c)->pos;
  return true;
}
bool CameraPos(const s_SndCtrl&, c_Vector3* out) {
  *out = REN_Get_REN_camera()->pos;
  return true;
}
bool PhysicsPos(const s_SndCtrl& c, c_Vector3* out) { return COM_Tesmor_Sounds_EventGetPosition(Source<void>(c), out); }
bool SpeechPos(const s_SndCtrl& c, c_Vector3* out) { return GM_Speech.GetVoicePos(static_cast<u32>(c.src), out); }

// A placement that only the sound still refers to has lost its node.
bool PlacementPos(const s_SndCtrl& c, c_Vector3* out) {
  c_POS* const place = Source<c_POS>(c);
  // The count includes the sound's own reference: with 2 somebody else still holds the placement,
  // with 1 the sound is alone.
  if (place->references <= 1) return false;
  place->GetWorldPos(out);
  return true;
}

// The sound comes from the nearest point of the camera path, up to its own distance.
bool PathPos(const s_SndCtrl& c, c_Vector3* out) {
  const s_BES_Event* const event = Source<s_BES_Event>(c);
  const c_Vector3& listener = REN_Get_REN_camera()->pos;
  // The order matters: an event without an animation is silent, and the distance can be taken only
  // once NearestPathPoint has filled the place. With a max_dist of 20, a nearest point 25 away
  // gives false.
  return event->anim && event->anim->NearestPathPoint(listener, out) && listener.Dist(*out) <= c.max_dist;
}

bool CharacterPos(c_GM_player* player, c_Vector3* out) {
  // The local character in first person is heard from the camera itself, so his own sounds do not
  // come from a point beside the listener.
  const bool own_eyes = player == GNT_players->local_character && GAM_options.first_person;
  if (own_eyes) {
    *out = REN_Get_REN_camera()->pos;
    return true;
  }
  // Without a head position the character's own position serves, so this never fails.
  if (!player->GetWorldHeadPos(out)) *out = player->pos;
  return true;
}
bool PlainCharacterPos(const s_SndCtrl& c, c_Vector3* out) { return CharacterPos(Source<c_GM_player>(c), out); }

// The dead are silent, except for what is meant to be their last word.
bool LivingCharacterPos(c_GM_player* player, bool also_dead, c_Vector3* out) {
  if (!player || (!also_dead && player->GetPhase() == e_GM_pl_phase::dead)) return false;
  return CharacterPos(player, out);
}
bool HeldCharacterPos(const s_SndCtrl& c, c_Vector3* out) {
  c_GM_player* const player = Source<c_GM_player>(c);  // kept by the sound when he is taken out of play
  // Being kept by the sound does not mean being in play: the pointer may be good while the man has
  // left the game, so that is asked first. A param other than 0 lets the sound go on after his
  // death.
  const bool is_there = player && player->gnt_player && player->gnt_player->IsInPlay();
  return is_there && LivingCharacterPos(player, c.param != 0, out);
}
bool SpeakerPos(const s_SndCtrl& c, c_Vector3* out) {
  const s_SND_SpeechSrc* const speech = Source<s_SND_SpeechSrc>(c);
  return LivingCharacterPos(speech->speaker, speech->death_cry != 0, out);
}

bool EmitterPos(const s_SndCtrl& c, c_Vector3* out) {
  // Looked up by id at every question instead of being held, so an emitter that can no longer be
  // found ends its sound.
  const c_ScrEmitor* const emitter = COM_ScrEmitor_Get(static_cast<u32>(c.src));
  if (emitter) *out = emitter->pos;
  return emitter != nullptr;
}

// ---- vehicles and doors answer everything at once ----

struct s_Loop {
  // Volume and pitch begin at 1, which stands if the source does not set them.
  c_Vector3 pos;
  float volume = 1, pitch = 1;
};
bool GetVehicleLoop(const s_SndCtrl& c, s_Loop* out) {
  return GM_vehicles.SoundQuery(Source<s_NOD>(c), static_cast<u32>(c.param), &out->pos, &out->volume, &out->pitch);
}
bool GetDoorLoop(const s_SndCtrl& c, s_Loop* out) {
  const auto& doors = GNT_doors.doors;
  // The index is checked before it is used, so one beyond the present list of doors gives silence.
  return c.src < doors.size() && doors[c.src].GetLoopSoundParams(&out->volume, &out->pitch, &out->pos);
}
// Makes a position, volume or pitch function out of one that answers all three, by asking for the
// whole loop and copying one member. A question for all three therefore asks the vehicle or door
// three times.
template <bool (*GET)(const s_SndCtrl&, s_Loop*), auto MEMBER, class T>
bool FromLoop(const s_SndCtrl& c, T* out) {
  s_Loop loop;
  if (!GET(c, &loop)) return false;
  *out = loop.*MEMBER;
  return true;
}

// ---- volumes and frequencies ----

bool Full(const s_SndCtrl&, float* out) {
  *out = 1;
  return true;
}
// A volume of 0 is still written, but the false tells the caller that there is nothing to hear.
bool ControlVolume(const s_SndCtrl& c, float* out) {
  *out = c.volume;
  return c.volume > 0;
}
bool WaterVolume(const s_SndCtrl&, float* out) {
  *out = GAM_GetUnderwaterFade();
  return *out > 0;
}
bool LoopWeight(const s_SndCtrl& c, float* out) {
  *out = GAM_sector_sounds.GetLoopWeight(static_cast<u32>(c.src));
  return *out > 0;
}
// Unlike the other volumes, 0 does not make a voice unheard here; whether the voice still exists
// is checked in GAM_SNDS_Callback.
bool SpeechVolume(const s_SndCtrl& c, float* out) {
  *out = GM_Speech.GetVoiceVolume(static_cast<u32>(c.src));
  return true;
}
bool SharedVolume(const s_SndCtrl& c, float* out) {
  constexpr float SILENT = 0.001f;
  *out = Source<s_SND_SharedSrc>(c)->level;
  return *out >= SILENT;
}
bool PhysicsVolume(const s_SndCtrl& c, float* out) {
  return COM_Tesmor_Sounds_EventGetVolume(Source<void>(c), out) && *out > 0;
}
bool PhysicsFreq(const s_SndCtrl& c, float* out) {
  return COM_Tesmor_Sounds_EventGetFrequency(Source<void>(c), out) && *out > 0;
}
// Men who share their recordings still differ.
bool SpeakerFreq(const s_SndCtrl& c, float* out) {
  constexpr u32 PITCHES = 6;
  // The pitch depends on the net id alone, so a man keeps his own. Id 8 leaves a remainder of 2
  // and gives 0.98; the range is 0.9 to 1.1.
  const c_GM_player* const speaker = Source<s_SND_SpeechSrc>(c)->speaker;
  *out = speaker ? 0.9f + 0.04f * static_cast<float>(speaker->GetNetID() % PITCHES) : 1;
  return true;
}
bool EmitterFreq(const s_SndCtrl& c, float* out) {
  c_ScrEmitor* const emitter = COM_ScrEmitor_Get(static_cast<u32>(c.src));
  if (emitter) *out = COM_ScrEmitor_GetFreqMult(emitter, &REN_Get_REN_camera()->pos);
  return emitter != nullptr;
}

// One row of the table. A missing pos is allowed, and Answer then leaves the place untouched; a
// missing volume or freq is an error if it is asked for.
struct s_Kind {
  u32 kind;
  t_GetPos pos = nullptr;
  t_GetValue volume = nullptr, freq = nullptr;
};
// A kind without a row here is reported as unknown by FindKind and is not heard, so a new kind
// needs one.
constexpr s_Kind KINDS[] = {
    {SND_CTRL_POS, CopiedPos},
    {SND_CTRL_PLACEMENT, PlacementPos},
    {SND_CTRL_LIVE_POS, LivePos},
    {SND_CTRL_PATH, PathPos},
    {SND_CTRL_GLOBAL, nullptr, Full},
    {SND_CTRL_CHARACTER, PlainCharacterPos},
    {SND_CTRL_PHYSICS, PhysicsPos, PhysicsVolume, PhysicsFreq},
    {SND_CTRL_VEHICLE, FromLoop<GetVehicleLoop, &s_Loop::pos>, FromLoop<GetVehicleLoop, &s_Loop::volume>,
     FromLoop<GetVehicleLoop, &s_Loop::pitch>},
    {SND_CTRL_EMITTER, EmitterPos, nullptr, EmitterFreq},
    {SND_CTRL_GEN_SPEECH, SpeakerPos, nullptr, SpeakerFreq},
    {SND_CTRL_CAMERA, CameraPos},
    {SND_CTRL_SPEECH, SpeechPos, SpeechVolume},
    {SND_CTRL_LEVEL_LOOP, nullptr, LoopWeight},
    {SND_CTRL_DOOR, FromLoop<GetDoorLoop, &s_Loop::pos>, FromLoop<GetDoorLoop, &s_Loop::volume>,
     FromLoop<GetDoorLoop, &s_Loop::pitch>},
    {SND_CTRL_VOLUME, nullptr, ControlVolume},
    {SND_CTRL_OBJECT, CopiedPos, ControlVolume},
    {SND_CTRL_EAR_WHISTLE, nullptr, ControlVolume},
    {SND_CTRL_GLOBAL_VOLUME, nullptr, WaterVolume},
    {SND_CTRL_SILENT},
    {SND_CTRL_POS_VOLUME, CopiedPos, ControlVolume},
    {SND_CTRL_CHARACTER_REF, HeldCharacterPos},
    {SND_CTRL_SHARED, SharedPos, SharedVolume},
};

const s_Kind* FindKind(uptr kind) {
  for (const s_Kind& k : KINDS)
    if (k.kind == kind) return &k;
  COM_message("GAM_SNDS_Callback, unknown type : %d", kind);
  return nullptr;
}

// ---- lips ----

void MoveLips(const s_SndCtrl& c, bool start) {
  // Two kinds of control carry speech. One names its speaker directly, the other only a voice id,
  // and either may have no speaker, in which case no face moves. Other kinds do nothing here.
  if (c.kind == SND_CTRL_GEN_SPEECH) {
    const s_SND_SpeechSrc* const speech = Source<s_SND_SpeechSrc>(c);
    if (!speech->speaker) return;
    if (start)
      speech->speaker->model.LoadFaceXtl(speech->xtl);
    else
      speech->speaker->model.ResetFaceXtl();
  } else if (c.kind == SND_CTRL_SPEECH) {
    const u32 id = static_cast<u32>(c.src);
    c_GM_player* const speaker = GM_Speech.GetVoiceAuthor(id);
    if (!speaker) return;
    if (start)
      speaker->model.LoadFaceXtl(static_cast<int>(GM_Speech.GetVoiceText(id)));
    else
      speaker->model.ResetFaceXtl();
  }
}

// The bits are independent and several may be set. The first answer that fails ends it, so out may
// be half filled and counts only when this returns true.
bool Answer(u32 query, const s_SndCtrl& c, const s_Kind& kind, s_SNDS_CBOut* out) {
  // Before the questions, because this row has no functions and would otherwise be reported as a
  // wrong type.
  if (kind.kind == SND_CTRL_SILENT) return false;
  if (query & SNDS_ASK_POS && kind.pos) {
    c_Vector3 pos;
    if (!kind.pos(c, &pos)) return false;
    out->pos[0] = pos.x;
    out->pos[1] = pos.y;
    out->pos[2] = pos.z;
  }
  if (query & SNDS_ASK_VOLUME) {
    if (!kind.volume) {
      COM_message("GAM_SNDS_Callback, wrong type [ %d ] for Volume", kind.kind);
      return false;
    }
    if (!kind.volume(c, &out->volume)) return false;
  }
  if (query & SNDS_ASK_FREQ) {
    if (!kind.freq) {
      COM_message("GAM_SNDS_Callback, wrong type [ %d ] for Freq", kind.kind);
      return false;
    }
    if (!kind.freq(c, &out->freq)) return false;
  }
  return true;
}

}  // namespace

bool GAM_SNDS_Callback(u32 query, void* source, uintptr_t kind, s_SNDS_CBOut* out) {
  static const s_SndCtrl from_nowhere;
  // These two kinds may come without a control. An empty one stands in, so that the functions can
  // still take a reference; any other kind without a source gives false below.
  const bool needs_none = kind == SND_CTRL_GLOBAL || kind == SND_CTRL_CAMERA;
  const auto* const control = !source && needs_none ? &from_nowhere : static_cast<const s_SndCtrl*>(source);
  if (query & SNDS_ASK_STOP) {
    if (control) MoveLips(*control, false);
    COM_SndCtrl_Release(source);
    return true;
  }
  const s_Kind* const known = FindKind(kind);
  if (!control || !known) return false;
  // Also before a start, so that a voice which is already over does not move a face.
  if (kind == SND_CTRL_SPEECH && !GM_Speech.IsVoiceValid(static_cast<u32>(control->src))) return false;
  if (!(query & SNDS_ASK_START)) return Answer(query, *control, *known, out);
  MoveLips(*control, true);
  return true;
}
