// Scene files (".sco"): layout and the readers and writers of its blocks.
//
// header, entity table, node records, 255, lighting, level block, show switches, selection groups, sound areas, game
// types, respawn groups, water, camera paths if there are any, then the data and record of the scene's information for
// open dialogs.
#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/types.h"
#include "engine/desktop/windows.h"

struct s_ED_MpGameTypes;
struct s_NOD;

constexpr u32 SCO_VERSION_BASE = 0xFF000000;
constexpr u32 SCO_VERSION = 7;  // added to the base in files
constexpr u32 SCO_HEADER_SIZE = 100;
enum e_SCO_HeaderFlag : u32 { SCO_PATHS_ROOTED = 1, SCO_SAVELOAD_OPTION = 2 };

struct s_SCO_Header {
  u32 version = SCO_VERSION_BASE + SCO_VERSION;
  SYSTEMTIME saved;  // universal time
  c_Vector3 camera;
  float yaw = 0, pitch = 0;
  u32 flags = 0;
};
template <class IO, class T>
void Layout(IO& io, T& header) requires std::is_same_v<std::remove_const_t<T>, s_SCO_Header> {
  io.Value(header.version);
  for (auto* part : {&header.saved.year, &header.saved.month, &header.saved.day_of_week, &header.saved.day,
                     &header.saved.hour, &header.saved.minute, &header.saved.second, &header.saved.ms})
    io.Value(*part);
  io.Value(header.camera);
  io.Value(header.yaw);
  io.Value(header.pitch);
  io.Value(header.flags);
}
inline s_SCO_Header SCO_ReadHeader(const std::vector<u8>& scene) {
  s_ByteReader in(scene);
  s_SCO_Header header;
  Layout(in, header);
  return header;
}

enum e_SCO_Chunk : u32 {
  CH_NODE_OLD = 1,  // CH_NODE without its text
  CH_PLACEMENT = 2,
  CH_OBJECT = 3,
  CH_LIGHT = 4,
  CH_EVENT_1 = 5,
  CH_WAYPOINT = 6,
  CH_PLAYER = 7,
  CH_PLAYER_SCRIPT = 8,
  CH_UNUSED_9 = 9,
  CH_FAUNA_1 = 10,
  CH_SECTOR = 11,
  CH_PORTAL_1 = 12,
  CH_OCCLUDER = 13,
  CH_OBJECT_SECTORS = 14,
  CH_LIGHT_SECTORS = 15,
  CH_FAUNA = 16,
  CH_SECTOR_DATA_1 = 17,
  CH_VALUE = 18,
  CH_MP_HELPER = 19,
  CH_RESPAWN_POINT = 20,
  CH_CAMERA = 21,
  CH_LOD = 22,
  CH_ITEM = 23,
  CH_UNUSED_24 = 24,
  CH_BACKGROUND = 25,
  CH_AIA_VERTEX = 26,
  CH_AIA_POLY_1 = 27,
  CH_CORNER = 28,
  CH_EXPECT_DANGER = 29,
  CH_SCRIPT_HELPER = 30,
  CH_INTEREST_POINT = 31,
  CH_AIA_POLY = 32,
  CH_NODE = 33,
  CH_VARIANT = 34,
  CH_EVENT_2 = 35,
  CH_SOUND_SECTOR_1 = 36,
  CH_SOUND_PORTAL = 37,
  CH_SOUND_DUMMY = 38,
  CH_SOUND_OCCLUDER_1 = 39,
  CH_SOUND_INCLUDER = 40,
  CH_SECTOR_DATA_2 = 41,
  CH_RAIN = 42,
  CH_SCENE_BOX = 43,
  CH_SOUND_SECTOR = 44,
  CH_EVENT = 45,
  CH_SECTOR_DATA = 46,
  CH_PORTAL = 47,
  CH_SOUND_OCCLUDER = 48,
  CH_END = 255,  // a word alone
};
constexpr u32 SCO_GAME_TYPES = 0xAAEE, SCO_RESPAWN_GROUPS = 0x123123;
constexpr u32 SCO_WATER = 0xAF1111FB, SCO_WATER_1 = 0xAF1111FA;
constexpr u32 SCO_CAMERA_PATHS = 0xCA3E5A01;
constexpr u32 SCO_INFO_MAGIC = 0xABCC, SCO_INFO_SIZE = 112;

// ---- writing ----

void SCO_Write(const s_ByteWriter&, FILE*);  // a failure is told when the file is closed
void SCO_AddChunk(s_ByteWriter* out, u32 tag, const s_ByteWriter& chunk);

// One chunk at a time is put together in memory.
void ED_SCN2_Save_BeginB(u32 tag);
void ED_SCN2_Save_AddB(const void* data, u32 size);
template <class T>
void ED_SCN2_Save_AddB(const T& value) {
  static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
  ED_SCN2_Save_AddB(&value, sizeof value);
}
void ED_SCN2_Save_EndB(FILE*);

void ED_SCN2_Save_Entities(FILE*);
void ED_SCN2_Save_Nod(s_NOD*, FILE*);
void ED_SCN2_Save_LevelBlock(FILE*);
void ED_SCN2_Save_ShowSwitches(FILE*);
void ED_SCN2_Save_SelGroups(FILE*, bool old_form);
void ED_SCN2_Save_SoundAreas(FILE*);
void ED_SCN2_Save_MpGameTypes(const s_ED_MpGameTypes*, FILE*);
void ED_SCN2_Save_RespawnGroups(FILE*);
void ED_SCN2_Save_Water(FILE*);
void ED_SCN2_Save_CameraPaths(FILE*);
void ED_SCN2_Save_Info(const char* path, FILE*);  // the last block; `path`: the file that is replaced
u64 ED_SCN2_ReadCreation(const char* path);       // when the scene was first saved, local file time; 0 = nobody knows
// A backup says which file it was.
void ED_SCN2_NameCopy(const std::string& scene, std::vector<u8>* copy);
std::string ED_SCN2_ReadSceneOfCopy(const char* path);  // empty: it says nothing

// One entity with the nodes of its own, as the editor remembers it. `sectors`: only which sectors they are in, else all
// but that.
void ED_SCN2_Save_Entity(s_NOD* entity, bool sectors, FILE*);
void ED_SCN2_Load_Entity(const std::vector<u8>&, bool sectors, s_NOD* entity);  // into that one, of the same model
// A new one of that model file below the scene's root; number 0: the first free one. `is_copy`: its waypoint gets a
// number of its own. Null = the number is taken.
s_NOD* ED_SCN2_Make_Entity(const std::vector<u8>&, u32 number, const std::string& model, bool is_copy);

// ---- reading ----

// The reader stands at the block and ends behind it; a broken block sets `failed`.
std::vector<std::string> ED_SCN2_Load_ModelNames(s_ByteReader&);  // their files, with which the entity table begins
bool ED_SCN2_Load_Entities(s_ByteReader&, u32 version, u32 header_flags);  // false = stop, the scene can't be opened
s_NOD* ED_SCN2_Load_Nod(s_ByteReader&, u32 version);                       // the whole tree
bool ED_SCN2_KeepsPart(u32 kind);  // of a model; all others stay as its own file has them
void ED_SCN2_DeleteFailedEntities();
void ED_SCN2_Load_LevelBlock(s_ByteReader&);
void ED_SCN2_Load_ShowSwitches(s_ByteReader&, u32 version);
void ED_SCN2_Load_SelGroups(s_ByteReader&, bool from_editor = false);  // of the editor: with deleted members
bool ED_SAREA_Load(s_ByteReader&);             // false = unknown version: nothing behind it can be found
bool ED_SCN2_Load_MpGameTypes(s_ByteReader&);  // false = another block stands here, nothing was read; so the next three
bool ED_SCN2_Load_RespawnGroups(s_ByteReader&);
bool ED_SCN2_Load_Water(s_ByteReader&);
bool ED_SCN2_Load_CameraPaths(s_ByteReader&);
