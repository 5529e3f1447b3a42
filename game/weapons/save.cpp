/*
 * Writes and reads an extra block of a saved game: use_cosine of each mounted gun and pose_plays
 * of each vehicle seat. Both functions must keep to the same field names. Loading creates nothing:
 * it finds guns and vehicles by their node, so these have to be there before.
 */
#include "game/weapons/save.h"

#include "engine/files/block_fields.h"
#include "game/level/node_fields.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

void GM_WEAP_SaveMore(const s_SAV_Writer& out) {
  const s_SAV_NodWriter io{out};
  io.Field("guns", [&] {
    for (u32 i = 0; const c_GM_mwp* const gun = GM_mwps.Get(i); i++)
      io.Entry([&] {
        io.Nod(NAMED(gun->nod));
        io(NAMED(gun->use_cosine));
      });
  });
  io.Field("vehicles", [&] {
    for (u32 i = 0; const c_GM_vehicle* const vehicle = GM_vehicles.Get(i); i++)
      io.Entry([&] {
        io.Nod(NAMED(vehicle->script_nod));
        io.Each(NAMED(vehicle->seats), [&](const s_GM_veh_seat& seat) { io(NAMED(seat.pose_plays)); });
      });
  });
}

void GM_WEAP_LoadMore(const s_SAV_Reader& in) {
  const s_SAV_NodReader io{in};
  io.Each("guns", [&] {
    // Takes the value of an entry whose gun is not found, so that the entry is still read.
    c_GM_mwp gone;
    s_NOD* nod = nullptr;
    io.Nod(NAMED(nod));
    c_GM_mwp* const gun = GM_mwps.FindByNod(nod);
    io("use_cosine", (gun ? gun : &gone)->use_cosine);
  });
  io.Each("vehicles", [&] {
    s_NOD* script_nod = nullptr;
    io.Nod(NAMED(script_nod));
    c_GM_vehicle* const vehicle = GM_vehicles.FindById(script_nod);
    u32 i = 0;
    io.Each("seats", [&] {
      // Seats have no name of their own and are matched by their order.
      s_GM_veh_seat gone, *const seat = vehicle ? vehicle->GetSeat(i++) : nullptr;
      io("pose_plays", (seat ? seat : &gone)->pose_plays);
    });
  });
}
