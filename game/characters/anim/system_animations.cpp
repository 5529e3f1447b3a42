// Animations that one character has of its own, in place of those of the database.
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "game/characters/anim/state_machine.h"
#include "game/frame/animation_events.h"
#include "game/net/core/bit_stream.h"

void c_GM_pl_anims::ReleaseSystemAnims() {
  for (u32 i = 0; i < sysAnimCount; i++) {
    GAM_ANM_Release(sysAnims[i].stream);
    sysAnims[i] = {};
  }
  sysAnimCount = 0;
}

// Names come from other machines: only animations of the game and of its levels are loaded.
static bool IsAllowedAnimation(const std::string& file) {
  return file.size() > 4 && COM_TXT_strings_same(file.c_str() + file.size() - 4, ".stg") &&
         (FS_CheckForeign(file.c_str(), "g") || FS_CheckForeign(file.c_str(), "levels")) && BF_FileExist(file.c_str());
}

void c_GM_pl_anims::ReadSystemAnims(s_GNT_BitStream* stream) {
  ReleaseSystemAnims();
  const u32 count = stream->ReadBits(4);
  for (u32 i = 0; i < count && !stream->failed; i++) {
    s_SystemAnim anim;
    anim.animClass = stream->ReadBits(4);
    anim.number = stream->ReadBits(10);
    char file[256];
    stream->ReadString(file, sizeof file);
    anim.file = file;
    if (stream->failed || anim.animClass > ANIM_ANY_CLASS || anim.number >= ANIM_NUMBERS) continue;
    if (!IsAllowedAnimation(anim.file)) continue;
    anim.stream = GAM_ANIM_LoadStream(file);
    if (anim.stream) sysAnims[sysAnimCount++] = std::move(anim);
  }
}
