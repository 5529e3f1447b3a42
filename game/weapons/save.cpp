#include "game/weapons/save.h"

#include "engine/files/block_fields.h"
#include "game/level/save_format.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

void GM_WEAP_SaveMore(const s_SAV_Writer& out) {
  out(GM_mwps.Count());
  for (u32 i = 0; const c_GM_mwp* const gun = GM_mwps.Get(i); i++) {
    GAM_SAV_ExtendNod(out, gun->nod);
    out(gun->use_cosine);
  }
  out(GM_vehicles.Count());
  for (u32 i = 0; const c_GM_vehicle* const vehicle = GM_vehicles.Get(i); i++) {
    GAM_SAV_ExtendNod(out, vehicle->script_nod);
    out(static_cast<u32>(vehicle->seats.size()));
    for (const s_GM_veh_seat& seat : vehicle->seats) out(seat.pose_plays);
  }
}

void GM_WEAP_LoadMore(const s_SAV_Reader& in) {
  for (u32 left = in.Entries(2 * sizeof(u32)); left; left--) {
    c_GM_mwp* const gun = GM_mwps.FindByNod(GAM_SAV_GetNod(in));
    const float cosine = in.Get<float>();
    if (gun) gun->use_cosine = cosine;
  }
  for (u32 left = in.Entries(2 * sizeof(u32)); left; left--) {
    c_GM_vehicle* const vehicle = GM_vehicles.FindById(GAM_SAV_GetNod(in));
    const u32 seats = in.Entries(sizeof(u32));
    for (u32 i = 0; i < seats; i++) {
      const bool plays = in.Word() != 0;
      if (s_GM_veh_seat* const seat = vehicle ? vehicle->GetSeat(i) : nullptr) seat->pose_plays = plays;
    }
  }
}
