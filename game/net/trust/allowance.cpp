#include "game/net/trust/allowance.h"

#include "game/core/messages/messages.h"

namespace {

struct s_Measure {
  e_GNT_MsgType type;
  float at_once, a_second;
};
constexpr s_Measure MEASURES[] = {
    {CLN_CHAT, 6, 1},
    {CLN_CMDMENUITEM, 6, 1},
    {CLN_VEHICLEHORN, 6, 2},
    {CLN_VOTING, 6, 1},
    {CLN_CREATEPLAYER, 4, 1},
    {CLN_MWP_CREATE, 4, 0.5f},
    {CLN_MWP_REMOVE, 4, 0.5f},
    {CLN_TESMOR_INGAMECREATED, 10, 3},
    {CLN_EXPLOSION, 4, 1},
    {CLN_AIRSTRIKE, 4, 0.5f},
    {CLN_SIDECLASSCHANGE, 10, 1},
    {CLN_WEAPDROP, 10, 2},
    {CLN_VEHICLEREPAIR, 6, 2},
    {CLN_SYSTEM, 6, 1},
    {CLN_GIVEMEDKIT, 6, 1},
    {CLN_AMMOREFILL, 6, 1},
    // What he does with his weapons, his seat and his gun. Everybody hears of it, even by the thinnest line.
    {CLN_AMMOCHANGE, 40, 10},
    {CLN_WEAPCHANGE, 40, 10},
    {CLN_WEAPRELOAD, 40, 10},
    {CLN_WEAPBAYONETCHANGE, 20, 5},
    {CLN_WEAPPICKUP, 20, 5},
    {CLN_WEAPRELEASE, 40, 10},
    {CLN_WEAPMPCHANGE, 100, 40},
    {CLN_PL_ACTION, 20, 5},
    {CLN_MWP_USING_CHANGE, 20, 5},
    {CLN_VEHICLE_USING_CHANGE, 20, 5},
    {CLN_VEHICLE_SWAP_SEAT, 20, 5},
    {CLN_CONSOLE_CMD, 60, 5},
    {CLN_ITEM_PICKUP_REQUEST, 20, 5},
    {CLN_DOOR_ACTION, 20, 10},
    // Work for the server.
    {CLN_PLSTATUS, 200, 60},
    {CLN_MISSILE, 300, 100},
    {CLN_VEHICLE_CONTROL, 300, 120},
    {CLN_TESMOR_PL_IMPULSE, 60, 20},
    {CLN_CURCAMERA, 100, 30},
    {CLN_PING, 20, 5},
    {CLN_SCRIPTSYNCHROINIT, 300, 20},
    // Each runs a script of the server; some modes may send one in each frame.
    {CLN_SCRIPTMSG, 300, 150},
    {CLN_NOD_SCRIPTMSG, 300, 150},
    {CLN_ITEM_SCRIPTMSG, 300, 150},
    {CLN_PRESSFIRE_PRESSED, 10, 2},
};
constexpr float MOST_REFUSED = 100, FORGIVEN = 5;  // messages; a second

const s_Measure* Find(u8 type) {
  return std::find_if(std::begin(MEASURES), std::end(MEASURES), [&](const s_Measure& m) { return m.type == type; });
}

}  // namespace

void c_GNT_Allowance::Tick(float dt) {
  static_assert(std::size(MEASURES) <= MOST_MEASURES);
  refused.Tick(FORGIVEN * dt);
  for (size_t i = 0; i < std::size(MEASURES); i++) said[i].Tick(MEASURES[i].a_second * dt);
}

bool c_GNT_Allowance::MaySay(u8 type) const {
  const s_Measure* const measure = Find(type);
  return refused.spent < MOST_REFUSED &&
         (measure == std::end(MEASURES) || said[static_cast<size_t>(measure - MEASURES)].spent + 1 <= measure->at_once);
}

void c_GNT_Allowance::OnTaken(u8 type) {
  if (const s_Measure* const measure = Find(type); measure != std::end(MEASURES))
    said[static_cast<size_t>(measure - MEASURES)].spent++;
}

void c_GNT_Allowance::OnRefused() { refused.spent = std::min(refused.spent + 1, MOST_REFUSED); }
