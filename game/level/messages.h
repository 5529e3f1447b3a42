// Messages about the things of a level whose length varies: physics objects, items, guns, vehicles, ladders, doors,
// panes.
#pragma once

#include "engine/scene/node.h"
#include "game/core/messages/fixed_list.h"
#include "game/core/messages/layouts.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/tesmor.h"
#include "game/weapons/items.h"

template <class IO>
void Layout(IO& io, s_NodRef& nod) {
  io.Value(nod.entity);
  io.Value(nod.id);
}

// ---- items ----

struct s_MSG_ItemState {
  enum e_Origin : u32 { OF_SCENE = 0, OF_FILE = 1, OF_TYPE = 2 };
  s_GM_itemnet net{};
  std::vector<u8> data{};
  u32 origin = OF_TYPE, type = 0;
  s_NodRef nod{};
  u32 hidden = 0;  // a scene item that was taken
  std::string model{};
};
template <class IO>
void Layout(IO& io, s_MSG_ItemState& m);

struct s_MSG_ItemRequest {
  s_GM_itemcreate item{};  // with its temporary id
};
template <class IO>
void Layout(IO& io, s_MSG_ItemRequest& m);

struct s_MSG_ItemData {
  u32 item = 0, offset = 0, length = 0;
  u8 bytes[ITEM_DATA] = {};
};
template <class IO>
void Layout(IO& io, s_MSG_ItemData& m) {
  io.Bits(m.item, 32);
  io.Bits(m.offset, 6);
  io.Bits(m.length, 6);
  io.Block(m.bytes, m.length);
}

struct s_MSG_ItemScript {
  u32 item = 0, length = 0;
  u8 bytes[127] = {};
};
template <class IO>
void Layout(IO& io, s_MSG_ItemScript& m) {
  io.Bits(m.length, 7);
  io.Bits(m.item, 32);
  io.Block(m.bytes, m.length);
}

// ---- physics objects ----

struct s_GNT_TesmorObjEntry {  // for a client that does not know the object yet
  u32 id = 0;
  u32 is_item = 0;
  s_MSG_ItemState item{};
  s_NodRef nod{};  // of another object
  u32 stage_differs = 0;
  u64 stage = TESMOR_NO_STAGE;
};
template <class IO>
void Layout(IO& io, s_GNT_TesmorObjEntry& m) {
  io.Bits(m.id, TESMOR_ID_BITS);
  io.Bits(m.is_item, 1);
  m.is_item ? Layout(io, m.item) : Layout(io, m.nod);
  io.Bits(m.stage_differs, 1);
  if (m.stage_differs) io.Value(m.stage);
}

struct s_GNT_TesmorObjState {
  u32 id = 0;
  u32 has_nod = 0;  // 0: it is destroyed
  s_GNT_TesmorStateSlot slot{};
};
template <class IO>
void LayoutBehindId(IO& io, s_GNT_TesmorObjState& m) {
  constexpr i32 LAST_FRAME = 0x0FFFFFFF;
  s_GNT_TesmorStateSlot& slot = m.slot;
  io.Bits(m.has_nod, 1);
  if (!m.has_nod) return;
  io.Value(slot.frame);
  io.Require(slot.frame >= 0 && slot.frame <= LAST_FRAME);
  io.Bits(slot.has_vehicle, 1);
  if (slot.has_vehicle) {
    Layout(io, slot.vehicle);
    io.Bits(slot.has_pose, 1);
  } else if constexpr (IO::reading) {
    slot.has_pose = 1;
  }
  if (slot.has_pose) Layout(io, slot.pose);
}
template <class IO>
void Layout(IO& io, s_GNT_TesmorObjState& m) {
  io.Bits(m.id, TESMOR_ID_BITS);
  LayoutBehindId(io, m);
}

struct s_GNT_TesmorRide {  // of an object that lies on a moving one
  u32 support = 0;
  s_GNT_TesmorObjState state{};  // its pose as seen from there
};
template <class IO>
void Layout(IO& io, s_GNT_TesmorRide& m) {
  io.Bits(m.support, TESMOR_ID_BITS);
  Layout(io, m.state);
}

struct s_MSG_Objects {
  static constexpr size_t MOST = 500;  // entries that always fit into a message
  std::vector<s_GNT_TesmorObjEntry> entries{};
};
template <class IO>
void Layout(IO& io, s_MSG_Objects& m) {
  LayoutCounted(io, m.entries, 32, [&](auto& entry) {
    io.Require(m.entries.size() <= m.MOST);
    Layout(io, entry);
  });
}

struct s_MSG_ObjectStates {
  static constexpr size_t MOST = 2000;  // states that always fit into a message
  std::vector<s_GNT_TesmorObjState> states{};
};
template <class IO>
void Layout(IO& io, s_MSG_ObjectStates& m) {
  LayoutCounted(io, m.states, 32, [&](auto& state) {
    io.Require(m.states.size() <= m.MOST);
    Layout(io, state);
  });
}

struct s_MSG_GroupStates {  // of objects that hinges join
  u32 number = 0;
  c_GNT_FixedList<s_GNT_TesmorObjState, TESMOR_GROUP> states;
};
template <class IO>
void Layout(IO& io, s_MSG_GroupStates& m) {
  io.Bits(m.number, 32);
  LayoutCounted(io, m.states, 6, [&](auto& state) { Layout(io, state); });
}

struct s_MSG_ObjectCreated {
  u32 temp_id = 0, client = 0;  // of the client that has made the item ahead of the server
  s_GNT_TesmorObjEntry entry{};
  s_GNT_TesmorObjState state{};
};
template <class IO>
void Layout(IO& io, s_MSG_ObjectCreated& m) {
  io.Bits(m.temp_id, 32);
  if (m.temp_id) io.Bits(m.client, 32);
  Layout(io, m.entry);
  LayoutBehindId(io, m.state);
}

struct s_MSG_Stage {
  u32 object = 0;
  u64 stage = TESMOR_NO_STAGE;
};
template <class IO>
void Layout(IO& io, s_MSG_Stage& m) {
  io.Bits(m.object, TESMOR_ID_BITS);
  io.Value(m.stage);
}

// ---- mounted weapons and vehicles ----

struct s_MSG_Guns {  // those that are in use or were set down
  struct s_Gun {
    u32 id = 0, placed = 0;
    s_MSG_MwpPlaced place{};
    u32 user = 0;
  };
  std::vector<s_Gun> guns{};
};
template <class IO>
void Layout(IO& io, s_MSG_Guns& m) {
  LayoutEnded(io, m.guns, 32, [&](auto& gun) {
    io.Bits(gun.placed, 1);
    if (gun.placed) Layout(io, gun.place);
    io.Bits(gun.user, 12);
  });
}

struct s_MSG_Seats {  // who sits where, then where the seats' guns point; the ids are those of the vehicles
  struct s_Occupant {
    u32 id = 0, seat = 0, player = 0;
  };
  struct s_Gun {
    u32 id = 0, seat = 0;
    float yaw = 0, pitch = 0;
  };
  std::vector<s_Occupant> occupants{};
  std::vector<s_Gun> guns{};
};
template <class IO>
void Layout(IO& io, s_MSG_Seats& m) {
  LayoutEnded(io, m.occupants, 32, [&](auto& o) {
    io.Bits(o.seat, 8);
    io.Bits(o.player, 12);
  });
  LayoutEnded(io, m.guns, 32, [&](auto& gun) {
    io.Bits(gun.seat, 8);
    io.Packed(gun.yaw);
    io.Packed(gun.pitch);
  });
}

struct s_MSG_VehicleControl {
  static constexpr u32 CONTROLS = 8;
  struct s_Change {
    u32 id = 0, on = 0;
  };
  u32 driver = 0;
  c_GNT_FixedList<s_Change, CONTROLS> changes;
};
template <class IO>
void Layout(IO& io, s_MSG_VehicleControl& m) {
  io.Bits(m.driver, 12);
  LayoutEnded(io, m.changes, 4, [&](auto& change) {
    io.Require(change.id <= m.CONTROLS);
    io.Bits(change.on, 1);
  });
}

// ---- ladders, doors, panes ----

struct s_MSG_NodState {
  s_NodRef nod{};
  u32 state = 0;
};

struct s_MSG_Ladders {
  std::vector<s_MSG_NodState> ladders{};  // state 1: may be used
};
template <class IO>
void Layout(IO& io, s_MSG_Ladders& m) {
  LayoutCounted(io, m.ladders, 8, [&](auto& ladder) {
    Layout(io, ladder.nod);
    io.Bits(ladder.state, 1);
  });
}

struct s_MSG_Doors {
  std::vector<s_MSG_NodState> doors{};
};
template <class IO>
void Layout(IO& io, s_MSG_Doors& m) {
  LayoutCounted(io, m.doors, 8, [&](auto& door) {
    Layout(io, door.nod);
    io.Bits(door.state, 2);
  });
}

struct s_MSG_DoorAction {
  u32 door = 0, action = 0;
  float strength = 0;

  bool Moves() const { return action == DOOR_PUSH || action == DOOR_PULL; }
};
template <class IO>
void Layout(IO& io, s_MSG_DoorAction& m) {
  io.Bits(m.door, 8);
  io.Bits(m.action, 2);
  if (m.Moves()) io.Packed(m.strength);
}

// Only the receiver's level tells how many fragments a pane has: one that it lacks makes the message unreadable.
struct s_MSG_Glass {
  struct s_Pane {
    s_NodRef nod{};
    std::vector<u8> in_place{};  // for each fragment
  };
  std::vector<s_Pane> panes{};  // the broken ones
};
template <class IO>
void Layout(IO& io, s_MSG_Glass& m);
