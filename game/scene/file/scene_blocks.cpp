// The blocks of a scene file that stand behind its nodes, each with its reader and its writer.
#include <algorithm>

#include "engine/core/loader.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/utf8.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "game/core/level_folder.h"
#include "game/scene/camera_paths/scene_paths.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/chunk_reader.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/scenes.h"
#include "game/scene/selection_groups.h"
#include "game/scene/water_types.h"

// Turns scene-wide settings and lists into bytes and back, with a save and a load function for
// each block. A writer gathers its block in an s_ByteWriter and hands it to SCO_Write, while the
// readers move one s_ByteReader along, so blocks must be read in the order in which they were
// written. Game types and the blocks after them begin with a tag: their readers peek at it and
// return false without moving if another block stands there. What is read ends up in shared state
// such as ED_sel_groups and ED_water_types, which the writers use again.
void SCO_Write(const s_ByteWriter& out, FILE* file) {
  fwrite_safe(out.bytes.data(), static_cast<u32>(out.bytes.size()), file);
}

// The length includes the 8 bytes of tag and length, as in ED_SCN2_Save_EndB: 4 bytes of contents
// give 12. The target is another writer, so a finished chunk can be put inside a larger one.
void SCO_AddChunk(s_ByteWriter* out, u32 tag, const s_ByteWriter& chunk) {
  constexpr u32 HEAD = 2 * sizeof(u32);
  out->U32(tag);
  out->U32(static_cast<u32>(chunk.bytes.size()) + HEAD);
  out->Block(chunk.bytes.data(), chunk.bytes.size());
}

// ---- level block ----

constexpr u32 LB_SUB_LEVEL = 1, LB_SKIPPED = 2, LB_BITMAP_SCALE = 4, LB_DETAIL = 8;
constexpr u32 SUB_LEVEL_SIZE = 64;

void ED_SCN2_Save_LevelBlock(FILE* file) {
  s_ByteWriter out;
  // The first word says which fields follow. Their order is that of the tests in
  // ED_SCN2_Load_LevelBlock, so a new field needs a bit of its own and the same position in both
  // functions.
  out.U32(LB_SUB_LEVEL | LB_BITMAP_SCALE | LB_DETAIL);
  out.Text(GAM_sub_level, SUB_LEVEL_SIZE);
  out.F32(ED_scene_state.bitmap_scale);
  out.U32(ED_scene_state.detail_level);
  SCO_Write(out, file);
}

// The sub-level's name becomes a folder in which files are written and deleted.
static std::string CheckSubLevel(const std::string& name) {
  // An empty name passes. A refused one is logged and becomes empty, and loading goes on.
  if (name.empty() || FS_IsSafeName(name.c_str())) return name;
  LG(LOG_ERROR, "Scene file: '%s' is no name for a sub-level", name);
  return {};
}

void ED_SCN2_Load_LevelBlock(s_ByteReader& in) {
  const u32 fields = in.U32();
  if (fields & LB_SUB_LEVEL) {
    std::string name;
    in.Text(name, SUB_LEVEL_SIZE);
    name = CheckSubLevel(name);
    GAM_UseSubLevel(name);
    COM_LDR_ShowLevelWallpaper(GAM_GetLevelSubDir());
  }
  // These 8 bytes lie between the name and the bitmap scale; without the skip both later fields
  // would be read from the wrong position. A field whose bit is missing keeps its present value.
  if (fields & LB_SKIPPED) in.Skip(8);
  if (fields & LB_BITMAP_SCALE) in.Value(ED_scene_state.bitmap_scale);
  if (fields & LB_DETAIL) in.Value(ED_scene_state.detail_level);
}

// ---- show switches ----

void ED_SCN2_Save_ShowSwitches(FILE* file) {
  s_ByteWriter out;
  out.U32(SHOW_SWITCHES);
  for (u32 on : ED_show_switches.now) out.U32(on);
  SCO_Write(out, file);
}

void ED_SCN2_Load_ShowSwitches(s_ByteReader& in, u32 version) {
  // Version 6 has a single word for all switches; later ones have a count and a word for each
  // switch.
  if (version == 6) return ED_SetShowHideTypes(in.U32());
  const u32 n = in.Count(sizeof(u32));
  // Switches that the file doesn't mention stay on: with two words in it, switches 0 and 1 come
  // from the file and the rest are 1. Surplus words are read but dropped, so the reader still ends
  // behind the block.
  ED_show_switches.now.fill(1);
  for (u32 i = 0; i < n; i++) {
    const u32 on = in.U32();
    if (i < SHOW_SWITCHES) ED_show_switches.now[i] = on;
  }
}

// ---- selection groups ----

constexpr u32 GROUP_NAME_SIZE = 32, MEMBER_SIZE = 12, OLD_FORM_DETAIL = 2, HIGHEST_DETAIL = 2;

void ED_SCN2_Save_SelGroups(FILE* file, bool old_form) {
  s_ByteWriter out;
  // A count can't be -1, so this word tells the loader that the newer form follows, in which each
  // group ends with its detail.
  if (!old_form) out.I32(-1);
  out.U32(static_cast<u32>(ED_sel_groups.groups.size()));
  for (const s_ED_SelGroup& group : ED_sel_groups.groups) {
    out.Text(group.name, GROUP_NAME_SIZE);
    out.U32(static_cast<u32>(group.members.size()));
    for (const s_NodRef& member : group.members) {
      out.U32(member.entity);
      out.U64(member.id);
    }
    if (!old_form) out.U32(group.detail);
  }
  SCO_Write(out, file);
}

void ED_SCN2_Load_SelGroups(s_ByteReader& in, bool from_editor) {
  ED_sel_groups.Clear();
  i32 count = in.I32();
  const bool current = count == -1;
  // The old form starts with the count itself. After a negative word the count is the next one,
  // but just -1 also promises a detail word for each group.
  if (count < 0) count = in.I32();
  for (i32 i = 0; i < count && !in.failed; i++) {
    s_ED_SelGroup group;
    in.Text(group.name, GROUP_NAME_SIZE);
    const u32 members = in.Count(MEMBER_SIZE);
    for (u32 k = 0; k < members; k++) {
      // Braces make the two reads run from left to right, so the entity comes before the id;
      // function arguments would have no such order.
      const s_NodRef member{in.U32(), in.U64()};
      // An id of 0 means the entity itself, so finding the entity is enough; other ids must also
      // be found inside it. Outside the editor missing members are dropped, but their group stays,
      // even if it becomes empty.
      const bool exists =
          ED_ent_list.Get(member.entity) && (!member.id || ED_ent_list.GetSubEntity(member.entity, member.id));
      if (exists || from_editor) group.members.push_back(member);
    }
    group.detail = current ? in.U32() : OLD_FORM_DETAIL;
    // ED_GROUP_NO_DETAIL is kept as a special value; other numbers above 2 become 2.
    if (!from_editor && group.detail != ED_GROUP_NO_DETAIL) group.detail = std::min(group.detail, HIGHEST_DETAIL);
    // A group that broke off in the middle is dropped, while those read before it stay.
    if (!in.failed) ED_sel_groups.groups.push_back(std::move(group));
  }
}

// ---- sound areas: read past, none are written ----

void ED_SCN2_Save_SoundAreas(FILE* file) {
  s_ByteWriter out;
  // Version 2 followed directly by the end mark: ED_SAREA_Load reads this as a list without
  // entries.
  out.U32(2);
  out.I32(-1);
  SCO_Write(out, file);
}

bool ED_SAREA_Load(s_ByteReader& in) {
  const u32 version = in.U32();
  if (version != 1 && version != 2) {
    COM_message("ED_SAREA_Load, unknown version: %d", version);
    return false;
  }
  const u32 fixed = version == 1 ? 16 : 20;
  // An entry is a word other than -1, a length, that many bytes and a fixed tail. In version 2 a
  // length of 10 makes 4 + 4 + 10 + 20 = 38 bytes. The test of `failed` ends the loop when the
  // data stops before a -1 is found.
  for (i32 mark = in.I32(); mark != -1 && !in.failed; mark = in.I32()) {
    in.Skip(in.U32());
    in.Skip(fixed);
  }
  return true;
}

// ---- game types ----

// Texts stand behind the words that say whether there is one.
static void AddMark(s_ByteWriter& out, const t_ED_Text& text) { out.U32(text.has_value()); }
// A missing text adds nothing here, its mark of 0 says enough. A text that is present but empty
// still goes through TextZ, so the two remain different after loading.
static void AddText(s_ByteWriter& out, const t_ED_Text& text) {
  if (text) out.TextZ(*text);
}
static void ReadText(s_ByteReader& in, u32 mark, t_ED_Text* text) {
  if (mark) *text = in.TextZ();
}

// Serves the writer and the reader alike, so the order of the fields is fixed in one place.
template <class IO, class T>
static void LayoutGameType(IO& io, T& type) {
  io.Value(type.number);
  io.Value(type.end1_on);
  for (auto& v : type.end1_values) io.Value(v);
  io.Value(type.end2_on);
  for (auto& v : type.end2_values) io.Value(v);
  io.Value(type.end3_on);
  for (auto& v : type.end3_values) io.Value(v);
}
constexpr u32 GAME_TYPE_LINKS = 12;  // bytes that only the writer's memory knew

void ED_SCN2_Save_MpGameTypes(const s_ED_MpGameTypes* record, FILE* file) {
  s_ByteWriter data;
  // Without a record the block consists of its tag and a size of 0.
  if (record) {
    const t_ED_Text* head[] = {&record->game_name, &record->folder, &record->preview};
    for (const t_ED_Text* text : head) AddMark(data, *text);
    data.U32(0);
    for (const t_ED_Text* text : head) AddText(data, *text);
    for (const s_ED_MpGameType& type : record->types) {
      const t_ED_Text* texts[] = {&type.name, &type.text1, &type.text2, &type.text3, &type.script};
      for (const t_ED_Text* text : texts) AddMark(data, *text);
      LayoutGameType(data, type);
      for (u32 i = 0; i < GAME_TYPE_LINKS / sizeof(u32); i++) data.U32(0);
      for (const t_ED_Text* text : texts) AddText(data, *text);
    }
  }
  s_ByteWriter out;
  out.U32(SCO_GAME_TYPES);
  out.U32(static_cast<u32>(data.bytes.size()));
  SCO_Write(out, file);
  SCO_Write(data, file);
}

bool ED_SCN2_Load_MpGameTypes(s_ByteReader& in) {
  if (SCO_PeekTag(in) != SCO_GAME_TYPES) return false;
  in.U32();
  const u32 size = in.Count(1);
  // The contents get a reader of their own that ends with the block, and the outer one moves on at
  // once. Damage inside therefore can't shift the blocks behind it.
  s_ByteReader data(in.data + in.position, size);
  in.Skip(size);
  // Happens before the size is tested, so an empty block also removes the game types of the scene
  // before.
  ED_MP_FreeGameTypes();
  if (!size) return true;
  auto record = std::make_unique<s_ED_MpGameTypes>();
  const u32 head[] = {data.U32(), data.U32(), data.U32()};
  data.U32();
  ReadText(data, head[0], &record->game_name);
  ReadText(data, head[1], &record->folder);
  ReadText(data, head[2], &record->preview);
  // No count of types is stored; they are read until the block is used up.
  while (data.Left() && !data.failed) {
    s_ED_MpGameType type;
    t_ED_Text* texts[] = {&type.name, &type.text1, &type.text2, &type.text3, &type.script};
    u32 marks[std::size(texts)];
    // All five marks come first and their texts only after the fixed words, so the marks have to
    // be kept until then.
    for (u32& mark : marks) data.Value(mark);
    LayoutGameType(data, type);
    data.Skip(GAME_TYPE_LINKS);
    for (size_t i = 0; i < std::size(texts); i++) ReadText(data, marks[i], texts[i]);
    if (!data.failed) record->types.push_back(std::move(type));
  }
  // Types read before the damage are kept. The result is still true, because the outer reader
  // already stands at the next block.
  if (data.failed) LG(LOG_ERROR, "Scene file: the game types are damaged");
  ED_mp_game_types = std::move(record);
  return true;
}

// ---- respawn groups ----

void ED_SCN2_Save_RespawnGroups(FILE* file) {
  s_ByteWriter out;
  out.U32(SCO_RESPAWN_GROUPS);
  out.U32(static_cast<u32>(ED_respawn_groups.size()));
  for (const s_ED_RespawnGroup& group : ED_respawn_groups) {
    out.I32(group.id);
    out.U32(group.colour);
    out.I32(group.limit);
    // The stored length includes the terminator that TextZ adds: a name of 5 bytes says 6.
    out.U32(static_cast<u32>(group.name.size()) + 1);
    out.TextZ(group.name);
  }
  SCO_Write(out, file);
}

bool ED_SCN2_Load_RespawnGroups(s_ByteReader& in) {
  // Cleared before the tag is tested, so a scene without this block doesn't keep the groups of the
  // last one.
  ED_respawn_groups.clear();
  if (SCO_PeekTag(in) != SCO_RESPAWN_GROUPS) return false;
  in.U32();
  // A group takes at least 16 bytes: id, colour, limit and the length of its name.
  const u32 n = in.Count(4 * sizeof(u32));
  for (u32 i = 0; i < n && !in.failed; i++) {
    s_ED_RespawnGroup group;
    in.Value(group.id);
    in.Value(group.colour);
    in.Value(group.limit);
    in.Text(group.name, in.Count(1));
    group.name = TXT_AsUtf8(group.name);
    if (!in.failed) ED_respawn_groups.push_back(std::move(group));
  }
  return true;
}

// ---- water ----

template <class IO, class T>
static void LayoutWater(IO& io, T& water) {
  io.Value(water.material);
  for (auto& v : water.values) io.Value(v);
  for (auto& part : water.colour) io.Value(part);
}

void ED_SCN2_Save_Water(FILE* file) {
  s_ByteWriter out;
  out.U32(SCO_WATER);
  out.U32(static_cast<u32>(ED_water_types.size()));
  for (const s_ED_WaterType& water : ED_water_types) {
    LayoutWater(out, water);
    out.F32(water.value6);
    out.F32(water.value7);
  }
  SCO_Write(out, file);
}

bool ED_SCN2_Load_Water(s_ByteReader& in) {
  ED_water_types.clear();
  const u32 tag = SCO_PeekTag(in);
  if (tag != SCO_WATER && tag != SCO_WATER_1) return false;
  in.U32();
  // The bytes of one entry. The newer form is 8 longer because of the two floats at its end, which
  // keep their defaults when the older tag is found.
  const u32 n = in.Count(tag == SCO_WATER ? 35 : 27);
  for (u32 i = 0; i < n; i++) {
    s_ED_WaterType water;
    LayoutWater(in, water);
    if (tag == SCO_WATER) {
      in.Value(water.value6);
      in.Value(water.value7);
    }
    // Entries beyond the limit are read but not kept, so that the reader reaches the end of the
    // block.
    if (ED_water_types.size() < ED_MAX_WATER_TYPES) ED_water_types.push_back(water);
  }
  return true;
}

// ---- camera paths ----

// Older games find nothing but water here.
void ED_SCN2_Save_CameraPaths(FILE* file) {
  if (CAM_lines.empty()) return;
  s_ByteWriter out;
  out.U32(SCO_CAMERA_PATHS);
  CAM_WriteLines(&out);
  SCO_Write(out, file);
}

bool ED_SCN2_Load_CameraPaths(s_ByteReader& in) {
  if (SCO_PeekTag(in) != SCO_CAMERA_PATHS) return false;
  in.U32();
  CAM_ReadLines(in);
  // True says that the block was there; whether its contents could be read is left to the reader's
  // `failed`.
  return true;
}
