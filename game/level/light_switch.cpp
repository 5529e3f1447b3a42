/*
 * Fades the scene's lighting and sky colour from one state to another and can put the level's own
 * back. Start notes both ends; Tick writes the mix into the shared ED_scene_light and applies it.
 * A duration of 0 means that no fade runs.
 */
#include "game/level/light_switch.h"

#include "engine/core/packed_values.h"
#include "engine/files/block_fields.h"

c_GAM_SceneLightSwitch GAM_light_switch;

void c_GAM_SceneLightSwitch::SaveLevelLighting() {
  Stop();
  saved = ED_scene_light;
  saved_sky = from_sky = COM_REN_GetBackgroudFogColor();
  is_saved = 1;
}

void c_GAM_SceneLightSwitch::RestoreLevelLighting() {
  Stop();
  // One restore for each save: a second call only stops a fade.
  if (!is_saved) return;
  ED_scene_light = saved;
  COM_REN_SetBackgroudFogColor(saved_sky);
  ED_SCS_Apply();
  is_saved = 0;
}

void c_GAM_SceneLightSwitch::Start(const s_ED_SceneLight& lighting, float seconds) {
  // Negated so that NaN also takes the immediate path; Tick divides by the duration.
  if (!(seconds > 0)) {
    Stop();
    ED_scene_light = lighting;
    COM_REN_SetBackgroudFogColor(lighting.fog.colour);
    return ED_SCS_Apply();
  }
  // Starts from what is set now, so a fade begun during another does not jump.
  from = ED_scene_light;
  from_sky = COM_REN_GetBackgroudFogColor();
  to = lighting;
  elapsed = 0;
  duration = seconds;
}

static s_ED_SceneLight Blend(const s_ED_SceneLight& a, const s_ED_SceneLight& b, float t) {
  const auto mix = [t](auto x, auto y) { return x * (1 - t) + y * t; };
  // Fields not mixed below, such as lm1, keep their present values.
  s_ED_SceneLight out = ED_scene_light;
  out.light.colour1 = mix(a.light.colour1, b.light.colour1);
  out.light.dir = mix(a.light.dir, b.light.dir);
  // Mixing shortens a direction: halfway between two perpendicular unit vectors the length is
  // about 0.71.
  out.light.dir.Normalize();
  out.light.colour2 = mix(a.light.colour2, b.light.colour2);
  const s_ED_SceneLight& nearer = t < 0.5f ? a : b;
  out.fog.on = nearer.fog.on;
  out.fog.switch2 = nearer.fog.switch2;
  out.fog.colour = COM_InterpolateARGB(a.fog.colour, b.fog.colour, 1 - t, t);
  out.fog.start = mix(a.fog.start, b.fog.start);
  out.fog.end = mix(a.fog.end, b.fog.end);
  out.aux1 = mix(a.aux1, b.aux1);
  out.aux2 = mix(a.aux2, b.aux2);
  out.aux_colour = COM_InterpolateARGB(a.aux_colour, b.aux_colour, 1 - t, t);
  out.far_clip = mix(a.far_clip, b.far_clip);
  return out;
}

void c_GAM_SceneLightSwitch::Tick(float dt) {
  if (duration == 0) return;
  elapsed += dt;
  float t = elapsed / duration;
  // At 1.9 of 2 seconds a dt of 0.2 gives t = 1.05, past the target, so the last step uses exactly
  // 1.
  if (elapsed > duration) {
    Stop();
    t = 1;
  }
  ED_scene_light = Blend(from, to, t);
  COM_REN_SetBackgroudFogColor(COM_InterpolateARGB(from_sky, to.fog.colour, 1 - t, t));
  ED_SCS_Apply();
}

void c_GAM_SceneLightSwitch::Layout(const auto& io) {
  const auto light = [&](s_ED_SceneLight& l) {
    io(NAMED(l.light.colour1, l.light.dir, l.light.colour2));
    io(NAMED(l.fog.on, l.fog.switch2, l.fog.colour, l.fog.start, l.fog.end));
    io(NAMED(l.aux1, l.aux2, l.aux_colour, l.far_clip, l.lm1, l.lm2, l.spare));
  };
  io(NAMED(duration, is_saved));
  io("sky", *COM_REN_GetBackgroudFogColorPtr());
  io.Record(NAMED(saved), light);
  // On loading, the duration read above already picks the branch that the save was written with.
  if (duration == 0) {
    io.Record("now", ED_scene_light, light);
  } else {
    io(NAMED(elapsed, from_sky));
    io.Record(NAMED(from), light);
    io.Record(NAMED(to), light);
  }
}

void c_GAM_SceneLightSwitch::Save(const s_SAV_Writer& out) { Layout(out); }

void c_GAM_SceneLightSwitch::Load(const s_SAV_Reader& in) {
  Layout(in);
  if (duration == 0) return ED_SCS_Apply();
  // A negative or NaN duration would pass Tick's test for 0.
  if (!(duration > 0)) Stop();
}
