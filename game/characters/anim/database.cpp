/*
 * Fills one global table of body animations, ordered by class and number, and answers lookups in
 * it. Loading first empties the table, then takes streams from the files of a folder, then speeds,
 * foot phases and bendings from two ini files, and builds the motion lists last. A lookup through
 * GetAnim() prefers the character's own list to the table, and the Has and Find methods go on to
 * other classes through NormaliseLinkState(). Entries hold streams that are released with the
 * table, but only point at the shared bending records, so those pointers must be dropped before
 * the records change.
 */
#include "game/characters/anim/database.h"

#include <algorithm>

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/ini.h"
#include "engine/skeleton/animation_file.h"
#include "engine/sound/sounds.h"
#include "game/characters/anim/animation_events.h"
#include "game/characters/anim/events.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/player.h"
#include "game/weapons/weapon.h"

s_GAM_AnimDB GAM_AnimDB;

// A class letter and a number, as "a030". Files are named in either case, ini groups in lower case.
bool GAM_ANIM_ReadName(const char* name, char first, u32* anim_class, u32* number) {
  const i32 letter = name[0] - first;
  i32 value;
  // With 'a' as the first letter, "a030" gives class 0 and number 30. An empty name fails at the
  // letter, before its second character is read, and the digit test keeps a minus sign out.
  // Nothing is written unless the whole test passes.
  if (letter < 0 || letter >= i32(ANIM_CLASSES) || name[1] < '0' || name[1] > '9') return false;
  if (!FMT_ReadInt(name + 1, &value) || value >= i32(ANIM_NUMBERS)) return false;
  *anim_class = u32(letter);
  *number = u32(value);
  return true;
}

static void LoadStreamRecord(s_GAM_AnimDBEntry* entry, const char* path) {
  *entry = {};
  entry->stream = GAM_ANIM_LoadStream(path);
}

static void LoadAnimFile(const char* path) {
  std::string name = path;
  COM_TXT_leave_filename(name.data());
  // The call above shortens the text in place, but the string still has its old size. Assigning it
  // from its own characters cuts it at the new end.
  name = name.c_str();
  if (name.size() < 4) return;
  u32 anim_class, number;
  // Only the first four characters name the entry, so a file called "a030_walk" fills a030, while
  // "a03x" is left out by the digit test.
  const std::string key = name.substr(0, 4);
  if (key.find_first_not_of("0123456789", 1) != std::string::npos) return;
  if (!GAM_ANIM_ReadName(key.c_str(), 'A', &anim_class, &number) &&
      !GAM_ANIM_ReadName(key.c_str(), 'a', &anim_class, &number))
    return;
  // Never null here, as GAM_ANIM_ReadName() accepts only classes and numbers inside the table.
  s_GAM_AnimDBEntry* const entry = GAM_AnimDB.Get(anim_class, number);
  // The first file found for a name keeps the entry; a later one is reported and not loaded.
  if (entry->stream) {
    COM_message("Animation found more times: %s", path);
    return;
  }
  LoadStreamRecord(entry, path);
}

// Entries without a bending of their own get the first one.
static void ShareFirstUpDown() {
  // Points into the vector, so it holds only until the records are read again. Without any records
  // the entries stay at null.
  const s_GAM_AnimUpDown* const first = GAM_AnimDB.up_down.empty() ? nullptr : GAM_AnimDB.up_down.data();
  for (s_GAM_AnimDBEntry& entry : GAM_AnimDB.entries)
    if (!entry.up_down) entry.up_down = first;
}

void c_GM_pl_anims::LoadAnimDatabase(const char* folder) {
  // Has to come first: LoadAnimFile() takes a filled entry for a duplicate, so a second load would
  // otherwise keep the old streams.
  ReleaseAnimDatabase();
  s_BF_FindFile find;
  const std::string mask = FMT_Text("%s\\*.stg", folder);
  for (const char* path = BF_FindFirstFile(mask.c_str(), true, &find); path; path = BF_FindNextFile(&find))
    LoadAnimFile(path);
  BF_FindFileStop(&find);
  // From here on the streams must be in place, since the root positions are taken from them and
  // ReadSysAnimGroup() skips entries without one.
  CopyDefaultStreams();
  GAM_ANIM_ReadSysAnimIni("g\\anims\\sysanim.ini");
  GAM_ANIM_ReadUpDownIni("g\\anims\\sys_updown.ini");
  // Fills only entries that are still null, so it must follow the reading of the records.
  ShareFirstUpDown();
  GAM_ANIM_BuildMotionLists();
}

void c_GM_pl_anims::ReloadAnimParams() {
  // All that the ini files set goes back to its default first; a group since removed from a file
  // would otherwise leave its old values behind. The streams themselves stay loaded.
  for (s_GAM_AnimDBEntry& entry : GAM_AnimDB.entries) {
    entry.speed = 1;
    entry.foot_phase = 0;
    entry.up_down = nullptr;
    // Foot phases are given in seconds of the animation as it was made.
    if (entry.stream && entry.stream->data) entry.stream->data->frame_rate = entry.stream->data->base_rate;
  }
  GAM_ANIM_ReadSysAnimIni("g\\anims\\sysanim.ini");
  GAM_ANIM_ReleaseUpDown();
  GAM_ANIM_ReadUpDownIni("g\\anims\\sys_updown.ini");
  ShareFirstUpDown();
}

void c_GM_pl_anims::ReleaseAnimDatabase() {
  GAM_ANIM_ReleaseMotionLists();
  GAM_ANIM_ReleaseUpDown();
  for (s_GAM_AnimDBEntry& entry : GAM_AnimDB.entries) {
    if (entry.stream) GAM_ANM_Release(entry.stream);
    entry = {};
  }
}

// Three keys are applied in turn, each over the one before: "var" copies speed and foot phase from
// another animation, "speed" replaces the speed and "RFground" the foot phase.
static void ReadSysAnimGroup(const s_COM_IFB& ini, const char* group) {
  u32 anim_class, number;
  if (!GAM_ANIM_ReadName(group, 'a', &anim_class, &number)) return;
  s_GAM_AnimDBEntry* const entry = GAM_AnimDB.Get(anim_class, number);
  if (!entry->stream || !entry->stream->data) return;

  float speed = entry->speed, foot = entry->foot_phase;
  bool changed = false;
  char text[64];
  u32 other_class, other;
  if (COM_IFB_GetGroupKeyNthParam(&ini, group, "var", 0, text, sizeof text) && text[0] == group[0] &&
      GAM_ANIM_ReadName(text, 'a', &other_class, &other)) {
    // Only the number is taken from the text, as its letter was found equal to the group's. The
    // values are those the other entry holds at this moment, so its own group must stand earlier
    // in the file to count.
    const s_GAM_AnimDBEntry* const source = GAM_AnimDB.Get(anim_class, other);
    speed = source->speed;
    foot = source->foot_phase;
    changed = true;
  }
  i32 percent = 0;
  COM_IFB_GetNumber(&ini, group, "speed", 0, &percent);
  // 150 gives a speed of 1.5. A missing key or a number of 0 or less keeps the speed found so far.
  if (percent > 0) {
    speed = float(percent) * 0.01f;
    changed = true;
  }
  float seconds;
  // Measured before this group's speed reaches the frame rate. With a cycle of 2 seconds, an
  // "RFground" of 0.5 becomes a phase of 0.25, which as a share of the cycle stays right at any
  // speed.
  const float cycle = GAM_ANIM_CycleLength(entry->stream);
  if (COM_IFB_GetNumber(&ini, group, "RFground", 0, &seconds) && cycle > 0) {
    foot = seconds / cycle;
    changed = true;
  }
  if (!changed) return;
  entry->speed = speed;
  entry->foot_phase = foot;
  // Worked out from the base rate, not from the present one, so reading the file again doesn't
  // multiply the speed twice: a base of 30 at 1.5 gives 45 each time.
  entry->stream->data->frame_rate = entry->stream->data->base_rate * speed;
}

void GAM_ANIM_ReadSysAnimIni(const char* path) {
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path)) return COM_IFB_ShowError(&ini, path);
  for (const s_COM_IFB_Group& group : ini.groups) ReadSysAnimGroup(ini, group.name.c_str());
  COM_IFB_Release(&ini);
}

void GAM_ANIM_ReadUpDownIni(const char* path) {
  s_COM_IFB ini;
  // Cleared before the file is opened, so a file that can't be read leaves no records. Callers
  // have to drop the entries' pointers beforehand.
  GAM_AnimDB.up_down.clear();
  if (!COM_IFB_Init(&ini, path)) return COM_IFB_ShowError(&ini, path);
  // One place for each group is the most the loop can use, so no emplace_back() moves the records
  // already made.
  GAM_AnimDB.up_down.reserve(ini.groups.size());  // entries point at the records
  for (const s_COM_IFB_Group& group : ini.groups)
    if (!GAM_ANIM_ReadUpDownRecord(&ini, group.name.c_str(), &GAM_AnimDB.up_down.emplace_back()))
      GAM_AnimDB.up_down.pop_back();
  COM_IFB_Release(&ini);
}

void GAM_ANIM_ReleaseUpDown() {
  // Pointers and records go together, or entries would point at records that are gone.
  for (s_GAM_AnimDBEntry& entry : GAM_AnimDB.entries) entry.up_down = nullptr;
  GAM_AnimDB.up_down.clear();
}

void GAM_ANIM_BuildMotionLists() {
  std::vector<s_GAM_AnimMotionDesc> jumps;
  // Takes in each number from ANIM_DIVE up to, but not including, ANIM_LEAN_LEFT, so a number
  // added between them becomes a jump too.
  for (u32 number = ANIM_DIVE; number < ANIM_LEAN_LEFT; number++) jumps.push_back({number, 1, 1, {}});
  static const s_GAM_AnimMotionDesc rolls[] = {{ANIM_JUMP, 0, 0, {0, 0.1f, -0.08f}},
                                               {ANIM_AIM_JUMP, 0, 0, {0, 0.1f, -0.08f}},
                                               {ANIM_CROUCH_AIM_JUMP, 1, 0, {0, 0.1f, -0.08f}}};
  for (u32 c = 0; c < ANIM_CLASSES; c++) {
    GAM_AnimDB.motions_a[c].Build(c, jumps.data(), u32(jumps.size()));
    GAM_AnimDB.motions_b[c].Build(c, rolls, u32(std::size(rolls)));
  }
}

void GAM_ANIM_ReleaseMotionLists() {
  for (u32 c = 0; c < ANIM_CLASSES; c++) {
    GAM_AnimDB.motions_a[c] = {};
    GAM_AnimDB.motions_b[c] = {};
  }
}

c_ske_stream* GAM_ANIM_LoadStream(const char* path) {
  c_ED_ANM_stg* const events = GAM_ANM_LoadEvents(path);
  c_ske_stream* const stream = SKE_LoadAnimData(path, events);
  // The events are loaded first because the stream is made with them. If no stream comes of it,
  // nobody else holds them and they are freed here.
  if (!stream && events) c_ED_ANM_stg::Release(events, true);
  return stream;
}

float GAM_ANIM_PlayLength(const c_ske_stream* stream) {
  // The last frame starts one step before the end of a cycle: 31 frames at 30 a second play for 1
  // second, while their loop takes 31/30 of a second.
  return stream && stream->data ? float(stream->data->frame_count - 1) / stream->data->frame_rate : 0;
}
float GAM_ANIM_CycleLength(const c_ske_stream* stream) {
  return stream && stream->data ? float(stream->data->frame_count) / stream->data->frame_rate : 0;
}

// --- looking up ---

c_ske_stream* c_GM_pl_anims::GetAnim(u32 anim_class, u32 number) const {
  // The character's own list goes before the shared table, and its first match wins. An entry of
  // ANIM_ANY_CLASS fits whatever class is asked for.
  for (u32 i = 0; i < sys_anim_count; i++)
    if (sys_anims[i].number == number &&
        (sys_anims[i].anim_class == anim_class || sys_anims[i].anim_class == ANIM_ANY_CLASS))
      return sys_anims[i].stream;
  const s_GAM_AnimDBEntry* const entry = GAM_AnimDB.Get(anim_class, number);
  return entry ? entry->stream : nullptr;
}

bool c_GM_pl_anims::HasAnim(u32* anim_class, u32 number) const {
  // The class asked for is tried first, then whatever NormaliseLinkState() changes it to, until
  // that returns false. On success `anim_class` is left at the class that has the animation, which
  // FindAnim() relies on.
  do
    if (GetAnim(*anim_class, number)) return true;
  while (NormaliseLinkState(anim_class));
  return false;
}

c_ske_stream* c_GM_pl_anims::FindAnim(u32 number) const {
  u32 anim_class = GetWeaponAnimClass();
  return HasAnim(&anim_class, number) ? GetAnim(anim_class, number) : nullptr;
}

s_GAM_AnimDBEntry* c_GM_pl_anims::FindEntry(u32 anim_class, u32 number) const {
  // Walks the classes as HasAnim() does, but looks only at the shared table, because the
  // character's own list has no entries with speed or phase. The class is a copy, so the caller's
  // stays as it was.
  do {
    s_GAM_AnimDBEntry* const entry = GAM_AnimDB.Get(anim_class, number);
    if (entry && entry->stream) return entry;
  } while (NormaliseLinkState(&anim_class));
  return nullptr;
}

u32 c_GM_pl_anims::GetWeaponAnimClass() const {
  const c_weap* const weapon = owner->GetCurWeapon();
  return weapon ? weapon->type->anim_group : 1;
}

void c_GM_pl_anims::CopyDefaultStreams() {
  static constexpr u32 STANDS[] = {ANIM_STAND, ANIM_CROUCH, ANIM_PRONE_504};
  for (u32 i = 0; i < 3; i++) GAM_AnimDB.roots[i] = PLT_SKE_RootKey(GAM_AnimDB.Get(0, STANDS[i])->stream, false);
}

void c_GM_pl_anims::PreloadEventSounds() {
  for (const s_GAM_AnimDBEntry& entry : GAM_AnimDB.entries)
    if (entry.stream && entry.stream->events)
      for (const s_ED_AnmEvent& event : static_cast<const c_ED_ANM_stg*>(entry.stream->events)->events)
        SNDS_PreloadSound(event.sound);
}
