// A seat of a vehicle: where its occupant sits, looks from, aims at and gets out.
#pragma once

#include <string>

#include "base/math.h"
#include "base/types.h"

class c_GM_mwp;
class c_GM_pl_anims;
class c_GM_player;
class c_GM_vehicle;
struct c_ske_stream;
struct s_NOD;
struct s_SC_VehicleSeatInit;

enum e_GM_veh_seatkind : u32 {
  SEAT_PLAIN = 0,
  SEAT_GUNNER = 1,  // fires what he has in his hands
  SEAT_DRIVER = 2,
  SEAT_GUN = 3,  // serves the seat's own gun
};
enum e_GM_veh_seatflag : u32 {
  SEAT_NO_WEAPONS = 2,
  SEAT_NOT_FOR_PLAYER = 8,
  SEAT_HIDES = 0x10,         // its occupant is not drawn
  SEAT_FULL_CIRCLE = 0x20,   // the yaw has no limits
  SEAT_ONLY_OUTSIDE = 0x40,  // no first-person view
};
enum e_GM_veh_linkstate : u32 {
  SEAT_ANIM_IN = 0,
  SEAT_ANIM_OUT = 1,
  SEAT_ANIM_SIT = 2,
  SEAT_ANIM_DEAD = 6,
  SEAT_ANIMS = 7,
};
constexpr u32 SEAT_WEAPON_CLASSES = 12;

struct s_GM_veh_seat {
  u32 kind = SEAT_PLAIN;
  u32 flags = 0;
  u32 dead_rule = 0;  // a destroyed vehicle: 0 the body falls out, 1 it stays when it has an animation, 2 it stays
  u32 name_text = 0;
  c_GM_mwp* gun = nullptr;
  bool gun_was_left = false;  // the server still has to tell where it points now
  s_NOD *view = nullptr, *exit = nullptr, *aim = nullptr;
  float pitch_min = 0, pitch_max = 0, yaw_min = 0, yaw_max = 0;
  std::string anim_names[SEAT_ANIMS];
  c_ske_stream* anims[SEAT_ANIMS][SEAT_WEAPON_CLASSES] = {};
  s_NOD* camera = nullptr;  // of the view from outside
  c_Vector3 camera_eye;
  float overturn = 0;  // the occupant dies when the vehicle's up axis is lower
  c_GM_player* occupant = nullptr;
  bool pose_plays = false;  // over and over; else it shows how far its owner has turned or steers

  void Init(c_GM_vehicle* vehicle, const s_SC_VehicleSeatInit& record);
  void Release();
  void LoadAnims(const std::string& folder);

  c_GM_player* GetOccupant() const { return occupant; }
  u32 GetOccupantId() const;  // 0: free
  bool HasCrosshair() const { return kind == SEAT_GUNNER || kind == SEAT_GUN; }
  bool CanShoot() const { return !(flags & SEAT_NO_WEAPONS); }
  s_NOD* GetAimNod() const { return aim; }
  void EnableForPlayer(bool on);
  float ChangeSittingPose(c_GM_vehicle* vehicle, const char* name, bool plays);  // its length
  c_ske_stream* GetLinkAnim(u32 state, u32 weapon_class, const c_GM_pl_anims* character) const;

  void GetEyePos(c_Vector3* out, c_Vector3* angles = nullptr) const;
  void GetExitNodePos(c_Vector3* out) const;
  void GetCameraVectors(const c_GM_player* character, c_Vector3* pos, c_Vector3* forward, c_Vector3* up, bool shake,
                        float yaw, float pitch) const;
  void GetFrame(c_Matrix* out) const;
  // False: outside the seat's limits. Without a frame the seat's own is made; the outputs may be null.
  bool GetAimAngles(const c_Matrix* frame, const c_Vector3& target, c_Vector3* pos, float* yaw, float* pitch) const;
  bool AdjustViewMode(int* mode) const;  // true: it stays

 private:
  void LoadAnims(const std::string& folder, u32 state);
};
