/*
 * Keeps the scene's lighting set in one global, reads and writes it as a small binary block, and
 * hands its light and fog to the renderer. Loading and saving share one list of fields, so the two
 * cannot drift apart. A load first resets its target to the defaults, then parses into a scratch
 * copy that is taken over only when it passes the checks. A failed load therefore leaves the
 * defaults, not the earlier set.
 */
#include "game/scene/lighting.h"

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/scene/scenes.h"

s_ED_SceneLight ED_scene_light;
s_ED_SceneIML ED_scene_iml;

constexpr u32 VERSION = 2;

void ED_SCS_ResetDefaults(s_ED_SceneLight* set) {
  *set = {};
  set->light.colour1 = {0.5f, 0.5f, 0.5f};
  set->light.dir = {1, 1, 1};
  set->light.dir.Normalize();
  set->light.colour2 = {0.8f, 0.8f, 0.8f};
}

// The order of these calls is the file format. With the 4 bytes of the version, the fields up to
// far_clip make the 76 bytes of version 1; lm1 and lm2 bring version 2 to 84.
template <class IO, class T>
static void Layout(IO& io, T& set, u32 version) {
  io.Value(set.light.colour1);
  io.Value(set.light.colour2);
  io.Value(set.light.dir);
  io.Value(set.fog.on);
  io.Value(set.fog.colour);
  io.Value(set.fog.start);
  io.Value(set.fog.end);
  io.Value(set.fog.switch2);
  io.Value(set.aux_colour);
  io.Value(set.aux1);
  io.Value(set.aux2);
  io.Value(set.far_clip);
  if (version >= VERSION) {
    io.Value(set.lm1);
    io.Value(set.lm2);
  }
}

static bool HasOnlyNumbers(const s_ED_SceneLight& set) {
  return IsFinite(set.light.colour1) && IsFinite(set.light.colour2) && IsFinite(set.light.dir) &&
         IsFinite(set.fog.start) && IsFinite(set.fog.end) && IsFinite(set.aux1) && IsFinite(set.aux2) &&
         IsFinite(set.far_clip);
}

void ED_SCS_Apply() {
  COM_REN_SetSceneLighting(&ED_scene_light.light);
  COM_REN_SetSceneLightFog(&ED_scene_light.fog);
}

bool ED_SCS_IsOfScene(s_BF_File* file) {
  return BF_FileSize(file) == ED_SCS_SIZE_1 || BF_FileSize(file) == ED_SCS_SIZE_2;
}

u32 ED_SCS_Load(s_BF_File* file, const u8* block, u32 size, s_ED_SceneLight* target) {
  const bool in_force = !target;
  if (in_force) target = &ED_scene_light;
  ED_SCS_ResetDefaults(target);
  u8 bytes[ED_SCS_SIZE_2] = {};
  if (file) {
    block = bytes;
    size = BF_FileRead(file, bytes, sizeof bytes);
  }

  s_ByteReader in(block, size);
  const u32 version = in.U32();
  // An unknown version counts as 4 bytes and so fails the test below. A version 2 block cut to 80
  // bytes fails too, because 84 exceeds its size.
  const u32 used = version == 1 ? ED_SCS_SIZE_1 : version == 2 ? ED_SCS_SIZE_2 : u32{sizeof version};
  s_ED_SceneLight read = *target;
  Layout(in, read, version);
  if (used > sizeof version && used <= size && HasOnlyNumbers(read)) {
    *target = read;
    if (!file && target->far_clip < 1)
      COM_message("The far clip distance of the loaded scene may be wrong: %2.2f", target->far_clip);
  } else {
    LG(LOG_ERROR, "ED_SCS_Load");
    if (!file) COM_message("The lighting of the loaded scene has an unknown version: %u", version);
  }
  if (in_force) ED_SCS_Apply();
  // A background fog colour that the scene state already holds wins over the fog colour of the
  // set.
  if (in_force && !ED_scene_state.background_fog_set) COM_REN_SetBackgroudFogColor(target->fog.colour);
  return file ? 0 : used;
}

void ED_SCS_Write(FILE* file) {
  s_ByteWriter out;
  out.U32(VERSION);
  Layout(out, ED_scene_light, VERSION);
  fwrite_safe(out.bytes.data(), static_cast<u32>(out.bytes.size()), file);
}

void ED_OnExit_SaveSCS() {
  FS_SetWritable(ED_OWN_LIGHTING);
  FILE* file = fopen_safe(ED_OWN_LIGHTING, "wb");
  if (file) ED_SCS_Write(file);
  // Buffered bytes may fail to reach the disk as late as the close, so its result counts as well.
  if (!file || !fclose_safe(file)) LG(LOG_ERROR, "ED_OnExit_SaveSCS");
}
