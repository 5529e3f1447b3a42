// Writes a scene as the game reads it (".sco").
#include <algorithm>
#include <cstring>

#include "base/hash.h"
#include "engine/render/sectors.h"
#include "game/scene/file/node_chunks.h"
#include "game/scene/file/scene_file.h"
#include "tools/mkdata/scene.h"

namespace {

// ROOT_ID goes into the id field of the entity nodes, while part nodes carry a hash of their name
// and the root node 0.
constexpr u32 ROOT_ID = 1, SWITCHES = 33;

void Header(const s_Scene& scene, s_ByteWriter* out) {
  constexpr u16 SAVED[] = {2024, 1, 1, 1, 12, 0, 0, 0};  // always the same, so that equal scenes are equal files
  out->U32(SCO_VERSION_BASE + SCO_VERSION);
  for (const u16 part : SAVED) out->U16(part);
  out->Vec3(scene.camera);
  out->F32(scene.yaw);
  out->F32(scene.pitch);
  out->U32(SCO_PATHS_ROOTED);
  // Fills the rest of the header with zeros. The size counts from the start of the buffer, so
  // nothing may be written before the header.
  out->bytes.resize(SCO_HEADER_SIZE);
}

// Names of the model files, each once, then for every entity which of them it is.
void Entities(const s_Scene& scene, s_ByteWriter* out) {
  std::vector<std::string> models;
  std::vector<i32> used;
  for (const s_SceneEntity& e : scene.entities) {
    // The index is taken before the push, which may invalidate the iterator; a new path gets the
    // number it is about to have. Paths a, b, a and an empty one give 0, 1, 0 and -1.
    auto found = std::find(models.begin(), models.end(), e.model);
    used.push_back(e.model.empty() ? -1 : static_cast<i32>(found - models.begin()));
    if (!e.model.empty() && found == models.end()) models.push_back(e.model);
  }
  out->U32(static_cast<u32>(models.size()));
  for (const std::string& path : models) {
    out->U32(static_cast<u32>(path.size()));
    out->Block(path.data(), path.size());
  }
  // Number 0 is not written but must be in the list, or the subtraction wraps around.
  out->U32(static_cast<u32>(scene.entities.size()) - 1);
  for (u32 i = 1; i < scene.entities.size(); i++) {
    out->U32(i);
    out->I32(used[i]);
  }
}

void NodeHead(const s_SceneEntity& e, u32 number, u32 below, u64 id, s_ByteWriter* out) {
  // The two counts promise the nodes that Entity writes next: parts and interiors in one, direct
  // children without their own children in the other. Both must change together with the loops
  // there.
  const s_SCO_NodeHead head{
      .kind = e.kind,
      .plain = static_cast<u32>(e.parts.size() + e.interiors.size()),  // all else that a model brings along it keeps
      .entities = below,
      .entity = number,
      .flags = number ? e.flags | NF_ENTITY : e.flags,
      .id = id,
      .name = e.name.substr(0, 255),
      .text = e.text};
  s_ByteWriter chunk;
  LayoutNodeHead(chunk, head);
  SCO_AddChunk(out, CH_NODE, chunk);
}

void Placement(const s_POS_Transform& place, s_ByteWriter* out) {
  s_ByteWriter chunk;
  const c_Vector3 s = place.scale;
  chunk.U32(0);
  chunk.F32(std::max({s.x, s.y, s.z}));
  chunk.Vec3(s);
  LayoutTransform(chunk, place);
  SCO_AddChunk(out, CH_PLACEMENT, chunk);
}

// Light and fog of a sector, and the shadows that characters cast in it.
void Sector(const s_Scene& scene, const c_Vector3& ambient, const c_Vector3& sun, s_ByteWriter* out) {
  constexpr u32 SHADOWS_OF_LEGS = 2;
  s_ByteWriter words, data;
  words.U32(0);
  words.U32(0);
  SCO_AddChunk(out, CH_SECTOR, words);
  // The shift binds tighter than the mask: 0x804020 with shift 16 gives 0x80, that is 128 / 255 or
  // about 0.5.
  const auto part = [&](u32 shift) { return static_cast<float>(scene.fog_colour >> shift & 255) / 255; };
  const s_GAM_SectorUserData light{.light_on = 1,
                                   .colour1 = ambient,
                                   .dir_on = 1,
                                   .dir = scene.sun_dir,
                                   .colour2 = sun,
                                   .fog_on = scene.fog,
                                   .fog_colour = {part(16), part(8), part(0)},
                                   .fog_start = scene.fog_near,
                                   .fog_end = scene.fog_far};
  const s_BES_Sector shadows{.shadow_kind = SHADOWS_OF_LEGS, .shadow_value = 0.8f, .shadow_len = 1};
  LayoutSector(data, light, shadows);
  SCO_AddChunk(out, CH_SECTOR_DATA, data);
}

// Passes a part through NodeHead as a makeshift entity. With number 0 no NF_ENTITY is added, and
// the id is hashed from the whole name even where the stored one is cut to 255 characters.
void PartHead(const std::string& name, u32 kind, u32 flags, s_ByteWriter* out) {
  s_SceneEntity node;
  node.name = name;
  node.kind = kind;
  node.flags = flags;
  NodeHead(node, 0, 0, COM_HashString(name.c_str()), out);
}

// Placement, sector and extra chunks belong to the entity's own head, so they come before the
// first part, whose head begins another node. Children follow last, by recursion, which ends only
// if no entity lies inside itself, directly or by way of others.
void Entity(const s_Scene& scene, u32 number, s_ByteWriter* out) {
  const s_SceneEntity& e = scene.entities[number];
  NodeHead(e, number, static_cast<u32>(e.inside.size()), ROOT_ID, out);
  if (e.placed) Placement(e.place, out);
  if (number == 1) Sector(scene, scene.ambient, scene.sun, out);
  out->Block(e.chunks.bytes.data(), e.chunks.bytes.size());
  for (const s_ScenePart& part : e.parts) {
    PartHead(part.name, NK_OBJECT, e.flags, out);
    Placement(part.place, out);
  }
  // Interiors get no placement and none of the entity's flags. Their fog and sun direction stay
  // those of the scene.
  for (const s_SceneInterior& interior : e.interiors) {
    PartHead(interior.name, NK_SECTOR, 0, out);
    Sector(scene, interior.ambient, {}, out);
  }
  for (const u32 inside : e.inside) Entity(scene, inside, out);
}

void Tree(const s_Scene& scene, s_ByteWriter* out) {
  // The hangs marks and the inside lists must agree: an entity marked but listed nowhere is left
  // out, and one listed but not marked is written twice. With 3 inside 2, the top level is 1 and
  // 2.
  std::vector<u32> top;
  for (u32 i = 1; i < scene.entities.size(); i++)
    if (!scene.entities[i].hangs) top.push_back(i);
  s_SceneEntity root;
  root.name = "KS2_Root_Nod";
  NodeHead(root, 0, static_cast<u32>(top.size()), 0, out);
  for (const u32 number : top) Entity(scene, number, out);
  out->U32(CH_END);
}

void Lighting(const s_Scene& scene, s_ByteWriter* out) {
  out->U32(2);
  out->Vec3(scene.ambient);
  out->Vec3(scene.sun);
  out->Vec3(scene.sun_dir);
  out->U32(scene.fog);
  out->U32(scene.fog_colour);
  out->F32(scene.fog_near);
  out->F32(scene.fog_far);
  out->U32(0);
  out->U32(0xFF000000);
  for (const float v : {0.0f, 0.0f, scene.view, 1.0f, 1.0f}) out->F32(v);
}

void Level(const s_Scene& scene, s_ByteWriter* out) {
  out->U32(13);
  // At most 63 characters, so that one of the 64 places stays free.
  out->Text(scene.level.substr(0, 63), 64);
  out->F32(1);
  out->U32(scene.detail);
  out->U32(SWITCHES);
  for (u32 i = 0; i < SWITCHES; i++) out->U32(1);
  out->I32(-1);
  out->U32(0);  // selection groups
  out->U32(2);
  out->I32(-1);  // sound areas
  out->U32(SCO_GAME_TYPES);
  out->U32(0);
}

void RespawnGroups(const s_Scene& scene, s_ByteWriter* out) {
  out->U32(SCO_RESPAWN_GROUPS);
  out->U32(static_cast<u32>(scene.groups.size()));
  for (const s_SceneGroup& group : scene.groups) {
    out->U32(group.number);
    out->U32(group.colour);
    out->U32(group.number);
    // The length counts the closing zero, so a name of four letters gives 5.
    out->U32(static_cast<u32>(group.name.size()) + 1);
    out->TextZ(group.name);
  }
}

void Waters(const s_Scene& scene, s_ByteWriter* out) {
  constexpr u8 GREEN_OF_A_LAKE[] = {70, 110, 100};  // the fog under water
  out->U32(SCO_WATER);
  out->U32(static_cast<u32>(scene.waters.size()));
  for (const u32 material : scene.waters) {
    out->U32(material);
    for (const float v : {0.0f, 10.0f, 3.0f, 10.0f, 5.0f}) out->F32(v);
    for (const u8 part : GREEN_OF_A_LAKE) out->U8(part);
    out->U32(0);
    out->U32(0);
  }
}

// What the dialog for opening scenes shows: a small picture and a few texts.
void Information(const s_Scene& scene, s_ByteWriter* out) {
  // Rows are rounded up to a multiple of 4 bytes: 133 pixels take 399 bytes, so a row has 400 and
  // its last byte is 0.
  constexpr u32 W = 133, H = 100, ROW = (W * 3 + 3) / 4 * 4;
  const u32 picture = static_cast<u32>(out->bytes.size());
  for (u32 y = 0; y < H; y++) {
    const u32 colour = y < H / 2 ? 0x9DB8D0 : 0x3F5A34;  // sky over grass
    // The lowest byte goes first: 0x9DB8D0 becomes D0, B8, 9D.
    for (u32 x = 0; x < ROW; x++) out->U8(x < W * 3 ? static_cast<u8>(colour >> x % 3 * 8) : u8{0});
  }
  const std::string texts[] = {"sample game", "", scene.level, scene.level};
  // Offsets count from the start of the file, all of which is in the buffer. Picture and texts are
  // therefore written ahead of the record that needs their places.
  u32 place[4];
  for (int i = 0; i < 4; i++) {
    place[i] = static_cast<u32>(out->bytes.size());
    out->TextZ(texts[i]);
  }
  const auto text = [&](int i) {
    out->U32(static_cast<u32>(texts[i].size()) + 1);
    out->U32(place[i]);
  };
  const auto count = [&](u32 kind) {
    // Skips number 0, which has kind NK_MODEL by default and would count as one more model.
    return static_cast<u32>(std::count_if(scene.entities.begin() + 1, scene.entities.end(),
                                          [kind](const s_SceneEntity& e) { return e.kind == kind; }));
  };
  for (const u32 word : {SCO_INFO_MAGIC, W, H, ROW * H, picture, 0u, 0u, 0u, 0u}) out->U32(word);
  text(0);
  text(1);
  for (const u32 word : {count(NK_MODEL), 0u, count(NK_WAYPOINT), count(NK_EVENT)}) out->U32(word);
  for (int i = 0; i < 7; i++) out->U32(0);
  text(2);
  text(3);
}

}  // namespace

std::vector<u8> SCENE_Write(const s_Scene& scene) {
  s_ByteWriter out;
  Header(scene, &out);
  Entities(scene, &out);
  Tree(scene, &out);
  Lighting(scene, &out);
  Level(scene, &out);
  RespawnGroups(scene, &out);
  Waters(scene, &out);
  Information(scene, &out);
  return std::move(out.bytes);
}
