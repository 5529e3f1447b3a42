/*
 * Takes a save file apart without loading a level, and translates between what a save says and
 * what the present level holds. The file is split into blocks that point into its bytes, and each
 * block is read by field names or, in older saves, by a fixed list of fields. Entity names must be
 * loaded before nodes are looked up, because they fill the table of changed numbers that every
 * lookup by saved entity goes through. Script variables are given back here too, and what was lost
 * of them adds up in GM_loaded_story.
 */
#include "game/level/save_format.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/bytes.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/utf8.h"
#include "engine/files/block_fields.h"
#include "engine/files/paths.h"
#include "engine/script/script.h"
#include "game/level/first_save_fields.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/scene/kept_scene.h"

GM_OfLevel<s_GM_SaveTimer, GM_NotSaved<"it has just run out">> GM_save_timer;
GM_OfLevel<s_GM_LoadedStory, GM_NotSaved<"of the save that the level was filled from">> GM_loaded_story;

bool GAM_SAV_FindBlocks(const std::vector<u8>& bytes, size_t first, std::vector<s_GAM_SAV_Block>* blocks) {
  constexpr u32 HEAD = 8;
  s_ByteReader in(bytes);
  in.Skip(first);
  bool names = false;
  while (in.Left()) {
    const u32 id = in.U32(), length = in.U32();
    const size_t begin = in.position;
    // The length counts the 8 bytes of the head, so 20 means 12 bytes of data. A length below 8
    // wraps to a huge number here, and the next line turns it down before it is used.
    in.Skip(length - HEAD);
    if (in.failed || length < HEAD) return false;
    // Once the SAV_NAMES block has come, it and all blocks after it count as having names.
    names |= id == SAV_NAMES;
    // Points into `bytes`, which must outlive the blocks. Those found before a damaged one stay in
    // the list.
    blocks->push_back({id, names, {bytes.data() + begin, length - HEAD}});
  }
  return !in.failed;
}

bool s_GAM_SAV_Block::Read(const std::function<void(const s_SAV_Reader& in)>& read) const {
  s_ByteReader in(data.data(), data.size());
  if (names) {
    const s_SAV_Reader fields{in};
    // Checks the fields before `read` sees any of them, so a damaged block with names doesn't
    // reach the callback.
    fields.CheckFields();
    if (!in.failed) read(fields);
    return !in.failed;
  }
  static const c_SAV_NamelessFields held(SAV_NAMELESS_FIELDS);
  s_SAV_Nameless nameless{&held, std::to_string(id), {}, 0};
  read(s_SAV_Reader{in, &nameless});
  // Without names only the size can show that the layout was right, so every byte must be used up.
  // `read` has already run by then and may have stored wrong values; callers should fill a copy.
  return !in.failed && !in.Left();
}

bool GAM_SAV_ReadHeader(const char* file_name, s_GAM_SAV_Header* out, s_GM_Run* run) {
  constexpr size_t ENOUGH = 4096;  // bytes for the first blocks, of which the run's is one
  FILE* const file = FS_fopen(file_name, "rb");
  if (!file) return false;
  const bool whole = fread(out, sizeof *out, 1, file) == 1;
  std::vector<u8> bytes(ENOUGH);
  // The blocks begin behind the header and the picture: 308 + 192000 = 192308 for a header of the
  // present size.
  fseek(file, static_cast<long>(out->size) + long{SAV_PICTURE_SIZE}, SEEK_SET);
  bytes.resize(whole && run ? fread(bytes.data(), 1, ENOUGH, file) : 0);
  fclose(file);
  // Ends the text even if the file filled all 256 characters.
  out->level[sizeof out->level - 1] = 0;
  if (!run) return whole;
  *run = {};
  // Taken from the header first, so that it is there even if no block tells about the run.
  run->saved = out->GetTime();
  std::vector<s_GAM_SAV_Block> blocks;
  // The result is ignored on purpose: 4096 bytes usually end in the middle of a block, and the
  // whole ones before it are enough.
  GAM_SAV_FindBlocks(bytes, 0, &blocks);
  for (const s_GAM_SAV_Block& block : blocks) {
    if (block.id == SAV_MANAGER && block.names)
      block.Read([=](const s_SAV_Reader& in) {
        u32 kind = 0;
        in(NAMED(kind));
        if (kind == GM_RUN_CAMPAIGN) in("position", run->position);
      });
    // Read into a copy, since a block may prove damaged only after some fields have been filled.
    s_GM_Run found = *run;
    if (block.id == SAV_RUN && block.Read([&](const s_SAV_Reader& in) { GAM_SAV_LayoutRun(in, found); })) *run = found;
  }
  return whole;
}

bool GAM_SAV_ReadThumbnail(const char* file_name, u8* pixels) {
  std::vector<u8> bytes;
  s_GAM_SAV_Header header;
  if (!FS_ReadAll(file_name, &bytes) || bytes.size() < sizeof header) return false;
  memcpy(&header, bytes.data(), sizeof header);
  // The sum is made in 64 bits, so a huge size in the header can't wrap around and pass. Unlike
  // GAM_SAV_ReadHeader, this takes only the present version.
  if (header.version != SAV_VERSION || u64{header.size} + SAV_PICTURE_SIZE > bytes.size()) return false;
  const u8* from = bytes.data() + header.size;
  // Widens 3 bytes a pixel to 4, with the fourth at 255; `pixels` needs room for 256000 bytes.
  for (u32 i = 0; i < SAV_PICTURE_W * SAV_PICTURE_H; i++, from += 3, pixels += 4) {
    std::copy_n(from, 3, pixels);
    pixels[3] = 255;
  }
  return true;
}

// ---- nodes and scripts in blocks ----

static GM_OfLevel<std::unordered_map<u32, u32>, GM_NotSaved<"of the save that the level was filled from">> renumbered;
// All names that the save lists, whether or not their numbers have changed. Empty when it has no
// such list.
static GM_OfLevel<std::unordered_set<std::string>, GM_NotSaved<"of the save that the level was filled from">> old_names;

template <class F>
static void ForEachEntityOfScene(F f) {
  // Starts at 1, as 0 stands for no entity.
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
    if (const s_NOD* const nod = ED_ent_list.GetNod(i); nod && GAM_GetKeptNode(nod)) f(i, nod->dev_name);
}

void GAM_SAV_SaveEntityNames(const s_SAV_Writer& out) {
  out.Field("entities", [&] {
    ForEachEntityOfScene([&](u32 entity, const std::string& name) { out.Entry([&] { out(NAMED(entity, name)); }); });
  });
}

void GAM_SAV_LoadEntityNames(const s_SAV_Reader& in) {
  std::unordered_map<std::string, u32> present;
  // Of several entities with the same name, the first keeps its place in the map.
  ForEachEntityOfScene([&](u32 entity, const char* name) { present.emplace(name, entity); });
  in.EachUntil(0, "entities", [&] {
    u32 entity = 0;
    std::string name;
    in(NAMED(entity, name));
    name = TXT_AsUtf8(name);  // older ones have it as the scene's file had
    old_names.insert(name);
    const s_NOD* const nod = ED_ent_list.GetNod(entity);
    if (nod && nod->dev_name == name) return;
    const auto found = present.find(name);
    // If the save has a name as 12 and the level now has it as 15, 12 leads to 15. If the name is
    // gone, 12 leads to 0. Numbers that still fit aren't entered, and GAM_SAV_FindEntity returns
    // them unchanged.
    GAM_SAV_RenumberEntity(entity, found == present.end() ? 0 : found->second);
    LG(LOG_INFO, "Saved game: the level has changed, entity %d %s", entity, name);
  });
}

// Without the first test, a save that lists no names would make every entity a newcomer.
bool GAM_SAV_IsNewcomer(const s_NOD* entity) { return !old_names.empty() && !old_names.contains(entity->dev_name); }

void GAM_SAV_RenumberEntity(u32 saved, u32 now) { renumbered[saved] = now; }

u32 GAM_SAV_FindEntity(u32 saved) {
  const auto found = renumbered.find(saved);
  return found == renumbered.end() ? saved : found->second;
}

s_NOD* GAM_SAV_FindNod(u32 entity, u64 id) { return ED_ent_list.GetSubEntity(GAM_SAV_FindEntity(entity), id); }

s_NOD* GAM_SAV_GetNod(const s_SAV_Reader& in) {
  const u32 entity = in.Word();
  // The id follows only if the entity isn't 0, and it is read even if the node is then not found.
  return entity ? GAM_SAV_FindNod(entity, in.Get<u64>()) : nullptr;
}

bool GAM_SAV_ExtendScript(const s_SAV_Writer& out, u32 script) {
  // Kept between calls, so that the large buffer isn't allocated for each script.
  static std::vector<u8> scratch;
  scratch.resize(SAV_SCRATCH);
  u32 size = SAV_SCRATCH;
  const bool good = !script || SCR_SaveScriptGlobals(script, scratch.data(), &size);
  // A failure is stored like a script without variables, so that the reader still finds a size and
  // the right number of bytes after it.
  if (!good || !script) size = 0;
  out.Value(size);
  out.Block(scratch.data(), size);
  if (!good) COM_message("A script has too many variables to be saved");
  return good;
}

void GAM_SAV_KnowEarlierScripts() {
  constexpr const char* FILE = "ini\\sp\\earlier_scripts.txt";
  std::vector<u8> bytes;
  if (!FS_ReadAll(FILE, &bytes)) return;
  const std::string text(bytes.begin(), bytes.end());
  // Scripts are parted by an empty line. The last has none after it: `end` is then npos, substr
  // takes the rest, and the loop stops.
  for (size_t at = 0, end = 0; end != text.npos; at = end + 2) {
    end = text.find("\n\n", at);
    const std::string script = text.substr(at, end - at);
    if (!SCR_KnowVariables(script.c_str())) LG(LOG_WARNING, "%s: not understood: %s", FILE, script);
  }
}

void GAM_SAV_GetScript(u32 script, const s_SAV_Reader& in, e_GAM_SAV_Script kind) {
  const u32 size = in.Word();
  // Taken before the script is looked at, so that the next field is found even if the script is
  // gone.
  const u8* const variables = in.Take(size);
  if (in.Failed()) return;
  s_SCR_Found count;
  // If there is no script any more, nothing is lost only when nothing was saved.
  const bool known = script ? SCR_LoadScriptGlobals(script, variables, size, &count) >= 0 : !size;
  if (kind != SAV_SCRIPT_OF_STORY || (known && !count.may_miss)) return;
  // With 10 values saved, 5 found still count as in parts, and 4 as lost.
  const e_GM_StoryLoss loss = known && count.found * 2 >= count.saved ? STORY_IN_PARTS : STORY_LOST;
  // Keeps the worst loss of all scripts, which relies on the enum going from whole to lost.
  GM_loaded_story.loss = std::max(GM_loaded_story.loss, loss);
}
