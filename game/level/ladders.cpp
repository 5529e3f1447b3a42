/*
 * Numbers the level's ladders by their place in a list. The server builds it from the engine's
 * ladders, and a client builds its own from the server's message in the same order, so one number
 * means the same ladder on both. EnableLadder announces a change by that number and ReceiveLadder
 * applies it.
 */
#include "game/level/ladders.h"

#include <algorithm>
#include <ranges>

#include "engine/files/block_fields.h"
#include "engine/scene/ladders.h"
#include "engine/scene/node.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/messages.h"
#include "game/level/node_fields.h"

constexpr size_t MAX_LADDERS = 255;  // their numbers travel in a byte

c_GNT_Ladders GNT_ladders;

void c_GNT_Ladders::Build() {
  Release();
  // A negative count becomes 0, and of 300 ladders the first 255 get the numbers 0 to 254.
  const size_t count = std::min<size_t>(static_cast<size_t>(std::max(COM_LADDER_GetNumber(), 0)), MAX_LADDERS);
  for (size_t i = 0; i < count; i++) {
    list.push_back(COM_LADDER_Get(static_cast<int>(i)));
    list[i]->enabled = 1;
    list[i]->list_index = static_cast<i32>(i);
  }
}

void c_GNT_Ladders::Release() {
  // With -1 a ladder counts as unlisted, and EnableLadder sends nothing about it.
  for (c_BES_Ladder* ladder : list)
    if (ladder) ladder->list_index = -1;
  list.clear();
}

c_BES_Ladder* c_GNT_Ladders::FindLadder(const s_NOD* node) const {
  for (c_BES_Ladder* ladder : list)
    if (ladder && ladder->nod == node) return ladder;
  return nullptr;
}

void c_GNT_Ladders::EnableLadder(c_BES_Ladder* ladder, bool enabled, bool announce) {
  if (!ladder) return;
  ladder->enabled = enabled;
  if (announce && ladder->list_index >= 0)
    GNT_SendToClients(GNT_Others(), SRV_LADDERS_STATUS,
                      s_MSG_Ladder{static_cast<u8>(ladder->list_index), static_cast<u8>(ladder->enabled)});
}

void c_GNT_Ladders::Save(const s_SAV_Writer& out) const {
  const auto is_shut = [](const c_BES_Ladder* ladder) { return !ladder->enabled; };
  out.Each("shut", list | std::views::filter(is_shut),
           [&](const c_BES_Ladder* ladder) { s_SAV_NodWriter{out}.Nod(NAMED(ladder->nod)); });
}

// Only shuts ladders, so it relies on Build having enabled all of them before.
void c_GNT_Ladders::Load(const s_SAV_Reader& in) {
  in.EachUntil(0, "shut", [&] {
    s_NOD* nod = nullptr;
    s_SAV_NodReader{in}.Nod(NAMED(nod));
    if (nod) EnableLadder(COM_LADDER_Get(nod), false, false);
  });
}

void c_GNT_Ladders::ReceiveLadders(const s_MSG_Ladders& m) {
  if (GNT_game.IsServer()) return;
  Release();
  for (const s_MSG_NodState& told : m.ladders) {
    c_BES_Ladder* const ladder = GNT_Named(COM_LADDER_Get(told.nod.entity, told.nod.id));
    if (ladder) {
      ladder->enabled = told.state;
      ladder->list_index = static_cast<i32>(list.size());
    }
    // A missing ladder takes its place as null; otherwise each later one would slip to a number
    // the server uses for another.
    list.push_back(ladder);
  }
}

void c_GNT_Ladders::ReceiveLadder(const s_MSG_Ladder& m) {
  if (c_BES_Ladder* const ladder = GNT_Named(Find(m.index))) ladder->enabled = m.enabled != 0;
}
