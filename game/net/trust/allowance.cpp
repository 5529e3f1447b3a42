#include "game/net/trust/allowance.h"

#include "game/core/messages/messages.h"

namespace {

struct s_Measure {
  e_GNT_MsgType type;
  float at_once, a_second;
};
constexpr s_Measure OWN_MEASURES[] = {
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
    {CLN_PRESSFIRE_PRESSED, 40, 20},
    {CLN_UPLOAD, 2000, 1000},  // pieces of a map that have arrived
    {CLN_DAMAGEBYCOLLISION, 20, 5},
};

// Of each type. Nothing can be said without end.
constexpr auto MEASURES = [] {
  constexpr s_Measure USUAL{{}, 60, 10};
  std::array<s_Measure, c_GNT_Allowance::TYPES> all;
  all.fill(USUAL);
  for (const s_Measure& own : OWN_MEASURES) all[own.type] = own;
  return all;
}();
constexpr float MOST_REFUSED = 100, FORGIVEN = 5;  // messages; a second

}  // namespace

void c_GNT_Allowance::Tick(float dt) {
  refused.Tick(FORGIVEN * dt);
  for (u32 type = 0; type < TYPES; type++) said[type].Tick(MEASURES[type].a_second * dt);
}

bool c_GNT_Allowance::MaySay(u8 type) {
  if (awaited[type]) {
    awaited[type]--;
    said[type].spent--;  // what it will cost
    return true;
  }
  return refused.spent < MOST_REFUSED && said[type].spent + 1 <= MEASURES[type].at_once;
}

void c_GNT_Allowance::OnTaken(u8 type) { said[type].spent++; }

void c_GNT_Allowance::OnRefused() { refused.spent = std::min(refused.spent + 1, MOST_REFUSED); }
