// A character's link to the gun it serves or to the vehicle seat it sits in.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GM_mwp;
class c_GM_player;
class c_GM_vehicle;
struct s_GM_veh_seat;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GM_pl_linktype : u32 { PL_LINK_NONE = 0, PL_LINK_GUN = 1, PL_LINK_VEHICLE = 2 };
enum e_GM_pl_seatstate : u32 { PL_SEAT_ENTERING = 0, PL_SEAT_SEATED = 1, PL_SEAT_LEAVING = 2, PL_SEAT_DEAD = 3 };

struct s_GM_pl_link {
  c_GM_player* owner = nullptr;
  u32 type = PL_LINK_NONE;
  float timer = 0;          // gun: until the body is placed there; vehicle: rest of the entering or leaving animation
  c_GM_mwp* gun = nullptr;  // with PL_LINK_GUN
  c_GM_vehicle* vehicle = nullptr;  // with PL_LINK_VEHICLE
  u32 seat = 0;
  u32 state = PL_SEAT_ENTERING;
  float pitch = 0, yaw = 0;  // aim inside the seat
  float seat_lock = 0;       // seconds until the seat can be changed
  bool body_shown = false;   // PL_SEAT_DEAD: the body is still there to be seen and hit
  float gun_turn[2] = {};    // how fast the gun turns: yaw, pitch

  // With `as_client` these only ask the server, which then does the same for everybody.
  void EnterVehicle(c_GM_vehicle* to, u32 to_seat, bool as_client);
  void SwitchSeat(u32 to_seat, bool as_client);
  void LeaveVehicle(const c_Vector3* to, float heading);  // null asks the server
  void UnlinkVehicle(bool no_tick, bool send = false);    // he stands beside it at once
  void DieInSeat();
  void LieInSeat(c_GM_vehicle* in, u32 in_seat);  // who has died there already
  void LinkMwp(c_GM_mwp* to, bool as_client);
  void UnlinkMwp(bool send);
  void Break(bool dead);
  void LetGo();            // of gun or seat: a step of c_GM_player::Settle, which ends the link
  void TellOfEnd() const;  // a copy of one that has ended here alone tells the other machines
  bool IsBodyShown();
  void DoTick(float dt);

  s_GM_veh_seat* GetSeat() const;  // null outside a vehicle
  void SetGunPitch(float angle);   // within the seat's limits
  void SetGunYaw(float angle);

  void Save(const s_SAV_Writer& out) const;
  u32 Load(const s_SAV_Reader& in);  // the type that was saved, though its gun or seat may be gone

 private:
  void Sit(c_GM_vehicle* in, u32 in_seat);
  void End(bool no_tick);
};

// Called by whoever makes characters: from then on a link ends when its gun or vehicle goes away.
void GM_PL_EndLinksWithTargets();
