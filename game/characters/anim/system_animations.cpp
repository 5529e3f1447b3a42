// Animations that one character has of its own, in place of those of the database.
#include <algorithm>
#include <cstring>

#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "game/characters/anim/animation_events.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/player.h"
#include "game/players/messages.h"

// Keeps a character's own animations in a table packed at the front of sys_anims, where each entry
// owns its stream. RemoveAnim is the one way out of the table: it makes states, overlays and the
// special move let go of a stream before releasing it. WriteSystemAnims and ReadSystemAnims carry
// the table as class, number and file name, and the receiver loads the streams itself.
constexpr size_t LONGEST_NAME = 127;

// Takes it out of the table first, so that what shows it now goes on with the database's.
static void RemoveAnim(c_GM_pl_anims* anims, u32 index) {
  c_ske_stream* const gone = anims->sys_anims[index].stream;
  // The last entry fills the gap, so order is not kept. With three entries and index 0, entry 2
  // moves to 0 and slot 2 is emptied below.
  anims->sys_anims[index] = std::move(anims->sys_anims[--anims->sys_anim_count]);
  anims->sys_anims[anims->sys_anim_count] = {};
  const auto drop = [&](s_GM_pl_animstate& state) {
    // Goes through all slots, also those beyond the state's count, so that none keeps the old
    // pointer.
    for (s_GM_pl_animitem& item : state.items)
      if (item.stream == gone)
        item.stream = item.ref.kind == PL_ANIM_DATABASE ? anims->GetAnim(item.ref.a, item.ref.b) : nullptr;
  };
  drop(anims->cur_state);
  std::for_each(anims->blend_stack, anims->blend_stack + anims->stack_count, drop);
  anims->StopOverlayLoop(gone);
  if (anims->owner && anims->owner->spec_move.stream == gone) anims->owner->spec_move.stream = nullptr;
  GAM_ANM_Release(gone);
}

void c_GM_pl_anims::ReleaseSystemAnims() {
  while (sys_anim_count) RemoveAnim(this, sys_anim_count - 1);
}

void c_GM_pl_anims::SetSystemAnim(char class_letter, u32 number, const char* file) {
  // 'A' gives 0 and 'C' gives 2. A letter before 'A' wraps to a huge number and fails the range
  // check.
  const u32 anim_class = class_letter == 'X' ? ANIM_ANY_CLASS : static_cast<u32>(class_letter - 'A');
  if ((anim_class >= ANIM_CLASSES && class_letter != 'X') || number >= ANIM_NUMBERS) return;
  if (file && strlen(file) > LONGEST_NAME) return;
  // Loaded before the old entry goes: when this fails, the present animation stays.
  c_ske_stream* const stream = file ? GAM_ANIM_LoadStream(file) : nullptr;
  if (file && !stream) return;
  for (u32 i = 0; i < sys_anim_count; i++)
    if (sys_anims[i].number == number && sys_anims[i].anim_class == anim_class) {
      RemoveAnim(this, i);
      break;
    }
  if (!stream) return;
  // A replaced entry has just freed its slot, so only a new pair can find the table full. Its
  // stream then has no owner and is given back.
  if (sys_anim_count == SYSTEM_ANIMS) return GAM_ANM_Release(stream);
  sys_anims[sys_anim_count++] = {anim_class, number, file, stream};
}

void c_GM_pl_anims::WriteSystemAnims(s_MSG_StartStatus* out) const {
  for (u32 i = 0; i < sys_anim_count; i++)
    out->animations.push_back({sys_anims[i].anim_class, sys_anims[i].number, sys_anims[i].file});
}

// Names come from other machines: only animations of the game and of its levels are loaded.
static bool IsAllowedAnimation(const std::string& file) {
  return file.size() > 4 && COM_TXT_strings_same(file.c_str() + file.size() - 4, ".stg") &&
         (FS_CheckForeign(file.c_str(), "g") || FS_CheckForeign(file.c_str(), "levels")) && BF_FileExist(file.c_str());
}

void c_GM_pl_anims::ReadSystemAnims(const s_MSG_StartStatus& m) {
  ReleaseSystemAnims();
  for (const auto& [anim_class, number, file] : m.animations) {
    if (anim_class > ANIM_ANY_CLASS || number >= ANIM_NUMBERS || !IsAllowedAnimation(file)) continue;
    // Once the table is full, further names are passed over without loading.
    c_ske_stream* const stream = sys_anim_count < SYSTEM_ANIMS ? GAM_ANIM_LoadStream(file.c_str()) : nullptr;
    if (stream) sys_anims[sys_anim_count++] = {anim_class, number, file, stream};
  }
}
