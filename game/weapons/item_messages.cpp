// Items on the network: a client's request for one, what the server tells of one, and their data.
#include <cmath>
#include <cstring>

#include "engine/core/text_helpers.h"
#include "engine/files/paths.h"
#include "engine/physics/level_faces.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/net/core/network_game.h"
#include "game/net/events/tesmor.h"
#include "game/scene/entity_list.h"
#include "game/scene/level/level.h"
#include "game/weapons/items.h"

template <class IO>
static void Layout(IO& io, s_GM_itemnet& net) {
  io.Bits(net.flags, 3);
  if (net.flags & ITEM_NET_GROUP) io.Bits(net.group, 16);
  if (net.flags & ITEM_NET_MASS) io.Value(net.mass);
  if (net.flags & ITEM_NET_FORCE) io.Value(net.force);
}

namespace {

template <class IO>
void LayoutData(IO& io, std::vector<u8>& data) {
  u32 length = static_cast<u32>(data.size());
  io.Bits(length, 6);
  if constexpr (IO::reading) data.resize(length);
  if (length) io.Block(data.data(), length);
}

template <u32 SIZE, class IO>
void LayoutFile(IO& io, std::string& file) {
  char text[SIZE] = {};
  file.copy(text, SIZE - 1);
  io.Text(text);
  if constexpr (IO::reading) file = text;
}

struct s_Request {
  s_GM_itemcreate& item;
};
template <class IO>
void Layout(IO& io, s_Request& request) {
  s_GM_itemcreate& item = request.item;
  u32 has_file = !item.model.empty();
  io.Bits(item.flags, 5), io.Bits(item.type, 8), io.Bits(has_file, 1);
  if (has_file) LayoutFile<512>(io, item.model);
  io.Value(item.pos), io.Value(item.rotation), io.Value(item.velocity), io.Value(item.spin);
  LayoutData(io, item.data);
  ::Layout(io, item.net);
}

enum e_Origin : u32 { OF_SCENE = 0, OF_FILE = 1, OF_TYPE = 2 };
struct s_State {
  s_GM_itemnet net;
  std::vector<u8> data;
  u32 origin = OF_TYPE, type = 0;
  s_NodRef nod;
  u32 hidden = 0;
  std::string model;
};
template <class IO>
void Layout(IO& io, s_State& state) {
  ::Layout(io, state.net);
  LayoutData(io, state.data);
  io.Bits(state.origin, 2);
  io.Require(state.origin <= OF_TYPE);
  if (state.origin == OF_FILE) return LayoutFile<256>(io, state.model);
  io.Bits(state.type, 8);
  if (state.origin == OF_SCENE) io.Bits(state.nod.entity, 32), io.Value(state.nod.id), io.Bits(state.hidden, 1);
}

bool IsGameModel(const std::string& path) {
  constexpr size_t extension = 4;
  return path.size() > extension && COM_TXT_strings_same(path.c_str() + path.size() - extension, ".bes") &&
         (FS_CheckForeign(path.c_str(), "g") || FS_CheckForeign(path.c_str(), "levels")) && FS_FileExists(path.c_str());
}

bool IsInWorld(const c_Vector3& p) {
  constexpr float margin = 1000, depth = 300, without_scene = 10000;
  s_bound box;
  if (!COL_CFaces_GetAllSceneBoundFromCfaceList(&box)) return p.Length() <= without_scene;
  return p.x >= box.min_x - margin && p.x <= box.max_x + margin && p.y >= box.min_y - margin &&
         p.y <= box.max_y + margin && p.z >= box.min_z - depth && p.z <= box.max_z + margin;
}

}  // namespace

void s_GM_item::WriteCreate(s_GNT_BitStream* stream, const s_GM_itemcreate& record, u32 temp_id) {
  s_GM_itemcreate copy = record;
  stream->WriteBits(temp_id, 32);
  GNT_Write(stream, s_Request{copy});
}

// The stream stands behind the temporary id.
int s_GM_item::ReadCreate(s_GNT_BitStream* stream, s_GM_itemcreate* out) {
  constexpr float fastest = 200, heaviest = 1000000, strongest = 100;
  s_Request request{*out};
  if (!GNT_Read(stream, &request)) return 0;
  if (!out->model.empty() && !IsGameModel(out->model)) return 0;
  return IsInWorld(out->pos) && out->velocity.Length() <= fastest && out->spin.Length() <= fastest &&
         out->net.mass >= 0 && out->net.mass <= heaviest && std::fabs(out->net.force) <= strongest;
}

void s_GM_item::WriteState(s_GNT_BitStream* stream) const {
  s_State state{net, data, flags & ITEM_SCENE ? OF_SCENE : type ? OF_TYPE : OF_FILE, type, {}, hidden, model};
  if (const s_NOD* const entity = BES_GetParentEntity(nod)) state.nod = {entity->entity, nod->id};
  GNT_Write(stream, state);
}

// What this machine lacks leaves a record that makes no item; the message goes on.
int c_GM_items::ReadState(s_GNT_BitStream* stream, s_GM_itemcreate* out, u32* hidden) {
  s_State state;
  if (!GNT_Read(stream, &state)) return 0;
  *out = {};
  out->net = state.net, out->data = state.data, out->type = state.type;
  out->client_dynamic = 1;
  if (state.origin == OF_FILE && IsGameModel(state.model)) out->model = state.model;
  if (state.origin == OF_SCENE) {
    out->nod = ED_ent_list.GetSubEntity(state.nod.entity, state.nod.id);
    if (!out->nod) out->type = 0;
  }
  *hidden = state.hidden;
  return 1;
}

void s_GM_item::SendData(u32 offset, u32 length) const {
  if (!net_object || !GNT_main.IsMpServer() || u64{offset} + length > data.size()) return;
  s_GNT_Message<8 + ITEM_DATA> message(SRV_ITEM_DATACHANGE);
  message.WriteBits(net_object->id, 32), message.WriteBits(offset, 6), message.WriteBits(length, 6);
  if (length) message.WriteData(data.data() + offset, length * 8);
  GNT_main.server->Send(GNT_main.server->Others(), message);
}

void s_GM_item::SendScriptMsg(const void* bytes, u32 length) {
  constexpr u32 longest = 126;
  if (length > longest) return;
  if (GNT_main.server) return void(GM_level.ObjScr_NetMessage(nod, bytes, length));
  if (!net_object || !GNT_main.client) return;
  s_GNT_Message<8 + longest> message(CLN_ITEM_SCRIPTMSG);
  message.WriteBits(length, 7), message.WriteBits(net_object->id, 32);
  if (length) message.WriteData(bytes, length * 8);
  GNT_main.client->Send(message);
}
