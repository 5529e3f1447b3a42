/*
 * Ties each sound to whatever it hangs on through a small control record. Creation looks at the
 * kind and either copies the value behind the source, takes a reference, or keeps the bare pointer
 * or number. Release switches on the same kind to give back what the control holds and to tell the
 * game that door and engine sounds have ended. Kind and source must therefore stay as they were
 * between the two calls.
 */
#include "engine/sound/controls.h"

#include <cstdlib>

#include "base/placement.h"
#include "engine/core/game_link.h"
#include "engine/physics/bodies.h"
#include "engine/sound/active_sounds.h"
#include "engine/sound/emitters.h"

namespace {

constexpr u32 ENGINE_LAYERS = 3;  // of a vehicle; horn and starter play once and tell nobody

template <class T>
T* Source(const s_SndCtrl& ctrl) {
  return reinterpret_cast<T*>(ctrl.src);
}

void ReleaseSpeech(s_SND_SpeechSrc* speech) {
  free(speech->xtl);
  if (speech->speaker) COM_PlayerAddRefRelease(speech->speaker, false);
  delete speech;
}

void ReleaseShared(s_SND_SharedSrc* shared) {
  // Creation does not raise this count, so each control uses up one reference that its maker has
  // counted beforehand. The block must come from malloc.
  if (--shared->refs <= 0) free(shared);
}

void ReleaseEmitter(const s_SndCtrl& ctrl) {
  c_ScrEmitor* emitter = COM_ScrEmitor_Get(static_cast<u32>(ctrl.src));
  // The emitter may be gone or already carry another sound, so its mark is cleared only while it
  // still names this one.
  if (emitter && emitter->sound == ctrl.sound) emitter->sound = 0;
}

}  // namespace

s_SndCtrl* COM_SndCtrl_Create(uintptr_t source, u32 kind, uintptr_t param) {
  auto* ctrl = new s_SndCtrl;
  ctrl->kind = kind;
  ctrl->src = source;
  ctrl->param = param;
  if (!source) return ctrl;
  switch (kind) {
    case SND_CTRL_POS:
      ctrl->pos = *Source<const c_Vector3>(*ctrl);
      break;
    case SND_CTRL_POS_VOLUME:
      ctrl->pos = *Source<const c_Vector3>(*ctrl);
      if (param) ctrl->volume = *reinterpret_cast<const float*>(param);
      break;
    case SND_CTRL_VOLUME:
      ctrl->volume = *Source<const float>(*ctrl);
      break;
    case SND_CTRL_PLACEMENT:
      Source<c_POS>(*ctrl)->AddRefChild(nullptr);
      break;
    case SND_CTRL_GEN_SPEECH:
      // The copy is shallow: ReleaseSpeech frees the text and drops the speaker, so the caller
      // must do neither.
      ctrl->src = reinterpret_cast<uintptr_t>(new s_SND_SpeechSrc(*Source<s_SND_SpeechSrc>(*ctrl)));
      break;
    case SND_CTRL_CHARACTER_REF:
      COM_PlayerAddRefRelease(Source<c_GM_player>(*ctrl), true);
      break;
  }
  return ctrl;
}

void COM_SndCtrl_Release(void* control) {
  if (!control) return;
  const std::unique_ptr<s_SndCtrl> ctrl(static_cast<s_SndCtrl*>(control));
  if (ctrl->kind == SND_CTRL_EAR_WHISTLE) WHI_Forget(ctrl.get());
  // Sent before the test for an empty source, because door index 0 is a valid door.
  if (ctrl->kind == SND_CTRL_DOOR)
    COM_GM_Event_Add({e_COM_GM_Event::door_sound_ended, nullptr, static_cast<u32>(ctrl->src)});
  if (!ctrl->src) return;
  switch (ctrl->kind) {
    case SND_CTRL_PLACEMENT:
      Source<c_POS>(*ctrl)->ReleaseChild(nullptr);
      break;
    case SND_CTRL_PHYSICS:
      COM_Tesmor_Sounds_EventRelease(Source<void>(*ctrl));
      break;
    case SND_CTRL_VEHICLE:
      if (ctrl->param < ENGINE_LAYERS)
        COM_GM_Event_Add({e_COM_GM_Event::engine_sound_ended, Source<s_NOD>(*ctrl), static_cast<u32>(ctrl->param)});
      break;
    case SND_CTRL_EMITTER:
      ReleaseEmitter(*ctrl);
      break;
    case SND_CTRL_GEN_SPEECH:
      ReleaseSpeech(Source<s_SND_SpeechSrc>(*ctrl));
      break;
    case SND_CTRL_CHARACTER_REF:
      COM_PlayerAddRefRelease(Source<c_GM_player>(*ctrl), false);
      break;
    case SND_CTRL_SHARED:
      ReleaseShared(Source<s_SND_SharedSrc>(*ctrl));
      break;
  }
}
