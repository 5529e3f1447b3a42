// Items on the network: a client's request for one, what the server tells of one, and their data.
#include <algorithm>
#include <cmath>

#include "engine/core/text_helpers.h"
#include "engine/files/paths.h"
#include "engine/physics/level_faces.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/level/messages.h"
#include "game/level/physics/tesmor.h"
#include "game/scene/entity_list.h"
#include "game/weapons/items.h"

// Describes how items travel between machines, with one Layout for both reading and writing so
// that the two can't drift apart. Optional fields follow the flags that announce them, as the
// reader must know what to expect. A client's request goes through WriteCreate and comes out of
// ReadCreate, which also checks it. An existing item goes through WriteState, and ReadState turns
// that into a record from which an item can be made. Later changes of data go out by the network
// object's id.
template <class IO>
static void Layout(IO& io, s_GM_itemnet& net) {
  io.Bits(net.flags, 3);
  if (net.flags & ITEM_NET_GROUP) io.Bits(net.group, 16);
  if (net.flags & ITEM_NET_MASS) io.Value(net.mass);
  if (net.flags & ITEM_NET_FORCE) io.Value(net.force);
}

namespace {

// Holds a reference, so reading fills the caller's record directly.
struct s_Request {
  s_GM_itemcreate& item;
};
template <class IO>
void Layout(IO& io, s_Request& request) {
  s_GM_itemcreate& item = request.item;
  u32 has_file = !item.model.empty();
  io.Bits(item.flags, 5);
  io.Bits(item.type, 8);
  // One bit tells whether a path follows. When reading, the value from the stream replaces the one
  // worked out above.
  io.Bits(has_file, 1);
  if (has_file) LayoutText<512>(io, item.model);
  io.Value(item.pos);
  io.Value(item.rotation);
  io.Value(item.velocity);
  io.Value(item.spin);
  LayoutBytes(io, item.data, 6);
  ::Layout(io, item.net);
}

bool IsGameModel(const std::string& path) {
  constexpr size_t EXTENSION = 4;
  // The path must be longer than the extension, so a bare ".bes" fails and the subtraction can't
  // go below zero.
  return path.size() > EXTENSION && COM_TXT_strings_same(path.c_str() + path.size() - EXTENSION, ".bes") &&
         (FS_CheckForeign(path.c_str(), "g") || FS_CheckForeign(path.c_str(), "levels")) && FS_FileExists(path.c_str());
}

// The scene's box is widened by 1000 to the sides and above but by 300 below: with min_z at -20,
// points down to -320 pass. A coordinate that is not a number fails each comparison and is
// refused.
bool IsInWorld(const c_Vector3& p) {
  constexpr float MARGIN = 1000, DEPTH = 300, WITHOUT_SCENE = 10000;
  s_bound box;
  if (!COL_CFaces_GetAllSceneBoundFromCfaceList(&box)) return p.Length() <= WITHOUT_SCENE;
  return p.x >= box.min_x - MARGIN && p.x <= box.max_x + MARGIN && p.y >= box.min_y - MARGIN &&
         p.y <= box.max_y + MARGIN && p.z >= box.min_z - DEPTH && p.z <= box.max_z + MARGIN;
}

}  // namespace

void s_GM_item::WriteCreate(s_GNT_BitStream* stream, const s_GM_itemcreate& record, u32 temp_id) {
  // Layout takes its fields as changeable, even for writing, so it works on a copy.
  s_GM_itemcreate copy = record;
  stream->WriteBits(temp_id, 32);
  GNT_Write(stream, s_Request{copy});
}

// The stream stands behind the temporary id.
bool s_GM_item::ReadCreate(s_GNT_BitStream* stream, s_GM_itemcreate* out) {
  constexpr float FASTEST = 200, HEAVIEST = 1000000, STRONGEST = 100;
  s_Request request{*out};
  if (!GNT_Read(stream, &request)) return false;
  if (!out->model.empty() && !IsGameModel(out->model)) return false;
  // The limits are written as what must hold, so a value that is not a number is refused too. On
  // false the record may be partly filled.
  return IsInWorld(out->pos) && out->velocity.Length() <= FASTEST && out->spin.Length() <= FASTEST &&
         out->net.mass >= 0 && out->net.mass <= HEAVIEST && std::fabs(out->net.force) <= STRONGEST;
}

template <class IO>
void Layout(IO& io, s_MSG_ItemRequest& m) {
  if constexpr (IO::reading) {
    // WriteCreate puts the id in front by itself, so only the reading side handles it here.
    io.Bits(m.item.temp_id, 32);
    io.Require(s_GM_item::ReadCreate(&io.stream, &m.item));
  } else {
    s_GM_item::WriteCreate(&io.stream, m.item, m.item.temp_id);
  }
}
GNT_LAYOUT_OF(s_MSG_ItemRequest);

template <class IO>
void Layout(IO& io, s_MSG_ItemState& m) {
  Layout(io, m.net);
  LayoutBytes(io, m.data, 6);
  io.Bits(m.origin, 2);
  // Two bits hold more values than the three origins, so the rest are refused. A file needs only
  // its path, and the node and hidden follow for scene items alone.
  io.Require(m.origin <= m.OF_TYPE);
  if (m.origin == m.OF_FILE) return LayoutText<256>(io, m.model);
  io.Bits(m.type, 8);
  if (m.origin == m.OF_SCENE) {
    Layout(io, m.nod);
    io.Bits(m.hidden, 1);
  }
}
GNT_LAYOUT_OF(s_MSG_ItemState);

// Scene is tested first, since a scene item may have a type as well.
void s_GM_item::WriteState(s_MSG_ItemState* out) const {
  *out = {net, data, flags & ITEM_SCENE ? out->OF_SCENE : type ? out->OF_TYPE : out->OF_FILE, type, {}, hidden, model};
  if (const s_NOD* const entity = BES_GetParentEntity(nod)) out->nod = {entity->entity, nod->id};
}

// What this machine lacks leaves a record that makes no item.
s_GM_itemcreate c_GM_items::ReadState(const s_MSG_ItemState& state) {
  s_GM_itemcreate record;
  record.type = state.type;
  record.data = state.data;
  record.net = state.net;
  record.client_dynamic = true;
  if (state.origin == state.OF_FILE && IsGameModel(state.model)) record.model = state.model;
  if (state.origin == state.OF_SCENE) {
    record.nod = ED_ent_list.GetSubEntity(state.nod.entity, state.nod.id);
    // Without this, MakeNod would find no node and duplicate the type's model instead.
    if (!record.nod) record.type = 0;
  }
  return record;
}

void s_GM_item::SendData(u32 offset, u32 length) const {
  // The range must fit both the item's data and the message's bytes.
  if (!net_object || !GNT_game.IsMpServer() || u64{offset} + length > std::min<size_t>(data.size(), ITEM_DATA)) return;
  s_MSG_ItemData message{net_object->id, offset, length};
  std::copy_n(data.begin() + offset, length, message.bytes);
  GNT_SendToClients(GNT_Others(), SRV_ITEM_DATACHANGE, message);
}

void s_GM_item::SendScriptMsg(const void* bytes, u32 length) {
  constexpr u32 LONGEST = 126;
  if (length > LONGEST) return;
  // A server hands the message to the script at once, while a client sends it under the network
  // id, or drops it if there is none.
  if (GNT_game.IsServer()) return void(GM_level.ObjScr_NetMessage(nod, bytes, length));
  if (!net_object || !GNT_game.IsRunning()) return;
  s_MSG_ItemScript message{net_object->id, length};
  std::copy_n(static_cast<const u8*>(bytes), length, message.bytes);
  GNT_SendToServer(CLN_ITEM_SCRIPTMSG, message);
}
