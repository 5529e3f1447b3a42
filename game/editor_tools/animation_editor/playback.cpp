// Playing the selected animation, sounding its events and keeping the controls in step.
#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "engine/desktop/controls.h"
#include "engine/physics/shapes.h"
#include "engine/render/particles.h"
#include "engine/skeleton/faces.h"
#include "engine/sound/controls.h"
#include "engine/sound/sounds.h"
#include "game/characters/body/body_sounds.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/frame_calls.h"
#include "game/editor_tools/animation_editor/editor.h"

namespace {

// Moves the editor's time and lets the events it passes sound on the preview character. Each tick
// advances the time if playing, then brings the fields, the slider and the selected event in step
// with it. Other code sets the time through ED_ANIMED_SetTime, which only stores it and raises a
// flag; the controls follow on the next tick. The dialog procedure and this code share
// fills_fields, which keeps the texts written here from coming back as input.
constexpr u32 FIRST_IMPACT_TYPE = 100, IMPACT_TYPES = 8;  // types below are a character's steps and falls
constexpr u32 IMPACT_SOUND_FLAGS = 0x80000000;
constexpr float BEFORE_START = -0.000001f;
constexpr float TIME_SHOWN_TO = 0.001f, SPEED_SHOWN_TO = 0.1f;

void Fire(const s_ED_AnmEvent& event, c_ske_skelet* skeleton) {
  c_Vector3 at;
  if (!SKE_GetBoneEndLoc(skeleton, event.bone, &at)) return;
  const auto play = [&](u32 sound, u32 flags) {
    if (sound)
      SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(&at, SND_CTRL_POS, 0), SND_CTRL_POS, &event, flags, nullptr, 0);
  };
  // The event's own sound needs no material; all that follows depends on the chosen one.
  play(event.sound, PL_SOUND_PLACED);
  const c_COM_ColMat* const material = ED_animed.material;
  if (!material) return;
  // Type 5 uses ev[4]. Type 0 wraps to a huge unsigned number in both tests and so has no surface
  // effect.
  if (event.surface < FIRST_IMPACT_TYPE && event.surface - 1 < material->ev.size()) {
    const s_COM_ColMat_CharEvent& touch = material->ev[event.surface - 1];
    play(touch.sound, PL_SOUND_PLACED);
    PTC_Create_Static(touch.particle, at, 1, 1);
  } else if (event.surface - FIRST_IMPACT_TYPE < IMPACT_TYPES) {
    // Types 100 to 107 use the groups 0 to 7.
    const s_COM_ColMat_MissileGroup& impact = material->group[event.surface - FIRST_IMPACT_TYPE];
    PTC_Create_Static(impact.particle, at, 1, 1);
    play(impact.sound, IMPACT_SOUND_FLAGS);
    play(impact.sound2, IMPACT_SOUND_FLAGS);
  }
}

void ED_ANIMED_FireEvents(const s_ED_AnimEdAnim& anim, float start, float step) {
  if (!ED_animed.body.iske) return;
  const float end = start + step;
  const bool wraps = ED_animed.loop && end >= anim.length;
  // The start of a step is excluded, so an event at 0 would be missed when playing from the
  // beginning.
  if (start == 0) start = BEFORE_START;
  // Excluding the start and including the end makes neighbouring steps share no moment. An event
  // on the last frame thus stays quiet while unlooped playing stands there.
  const auto passed = [&](float time) { return time > start && time <= end; };
  for (const s_ED_AnmEvent& event : anim.table.events)
    if (passed(event.time) || (wraps && passed(event.time + anim.length))) Fire(event, ED_animed.body.iske->skelet);
}

// A selected one that is right at the time stays, or the second of two events at one time could never be chosen.
void SelectEventUnderTime(s_ED_AnimEdAnim& anim) {
  const s_ED_AnmEvent* const selected = anim.SelectedEvent();
  float nearest = ANIMED_NEAR_TIME;
  if (selected && selected->time == ED_animed.time)
    nearest = 0;
  else
    anim.selected_event = -1;
  for (i32 i = 0; i < std::ssize(anim.table.events); i++) {
    const float distance = std::fabs(anim.table.events[i].time - ED_animed.time);
    // At time 1.00, events at 0.97 and 1.02 give the second one. Of two equally near, the earlier
    // in the list wins.
    if (distance < nearest) {
      nearest = distance;
      anim.selected_event = i;
    }
  }
  LST_SetSel(GetDlgItem(ED_animed.window, ANIMED_ID_EVENTS), anim.selected_event);
}

void ED_ANIMED_UpdateControls() {
  s_ED_AnimEdState& ed = ED_animed;
  // Setting a field's text sends the same notification as typing. Without this the rounded time
  // would replace the exact one.
  ed.fills_fields = true;
  if (std::fabs(ed.time - ed.shown_time) > TIME_SHOWN_TO) {
    ed.shown_time = ed.time;
    ED_SetItemNumber(ed.window, ANIMED_ID_TIME, "%2.4f", ed.time);
  }
  if (std::fabs(ed.speed - ed.shown_speed) > SPEED_SHOWN_TO) {
    ed.shown_speed = ed.speed;
    ED_SetItemNumber(ed.window, ANIMED_ID_SPEED, "%3.1f%%", ed.speed * 100);
  }
  ed.fills_fields = false;
  if (std::fabs(ed.time - ed.slider_time) > TIME_SHOWN_TO) {
    ed.slider_time = ed.time;
    const float part = std::clamp(Ratio(ed.time, ED_ANIMED_LastFrameTime(), 0), 0.0f, 1.0f);
    RNG_SetPos(GetDlgItem(ed.window, ANIMED_ID_SLIDER), static_cast<int>(part * ANIMED_SLIDER_STEPS));
  }
  if (!ed.body.nod || !ed.selected) return;
  if (!ed.event_follows_time) {
    if (std::exchange(ed.time_changed, false)) SelectEventUnderTime(*ed.selected);
  } else if (s_ED_AnmEvent* const event = ed.selected->SelectedEvent()) {
    // Moves the event in memory only; it reaches the file with the next save, at the latest when
    // another animation is chosen or the editor closes.
    event->time = ed.time;
    ed.selected->changed = true;
  }
}

}  // namespace

void ED_ANIMED_SetTime(float time) {
  ED_animed.time = time;
  ED_animed.time_changed = true;
}

void ED_ANIMED_Advance(float step) {
  const s_ED_AnimEdAnim* const anim = ED_animed.selected;
  if (!anim) return;
  // Fires before the time moves, since it needs the old time. Steps backward are silent.
  if (step > 0) ED_ANIMED_FireEvents(*anim, ED_animed.time, step);
  const float time = ED_animed.time + step;
  ED_ANIMED_SetTime(ED_animed.loop ? Wrap(time, anim->length) : std::clamp(time, 0.0f, anim->last_frame_time));
}

void ED_ANIMED_DoTick(float dt) {
  s_ED_AnimEdState& ed = ED_animed;
  if (!ed.window) return;
  if (!ed.selected) ed.play_mode = e_ED_PlayMode::stopped;
  if (ed.play_mode != e_ED_PlayMode::stopped)
    ED_ANIMED_Advance(ed.play_mode == e_ED_PlayMode::forward ? dt * ed.speed : -dt * ed.speed);
  ED_ANIMED_UpdateControls();
  // Gets the plain dt, so it runs on while the animation is stopped and ignores the chosen speed.
  if (ed.body.iske) XIC_DoTick(ed.body.iske->xic, dt);
}
