// Who sits in a vehicle, who may get in, where they get out, and the menus for that.
#include <algorithm>
#include <cmath>

#include "engine/core/texts.h"
#include "engine/input/input.h"
#include "engine/physics/level_faces.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/commands/use_prompt.h"
#include "game/characters/player.h"
#include "game/level/level.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {

enum e_Text : u32 { TEXT_LEAVE = 3131, TEXT_ENTER = 3132, TEXT_SWITCH = 3134, TEXT_FULL = 3252, TEXT_HOSTILE = 3253 };
enum e_DeadRule : u32 { DEAD_FALLS_OUT = 0, DEAD_STAYS_POSED = 1, DEAD_STAYS = 2 };
constexpr i32 MENU_LEAVE = -2;
constexpr float USE_REACH = 3;     // metres from the eye to the body
constexpr float USE_SIGHT = 10;    // to the point of it that is looked at, as far as the vehicle's name shows
constexpr float THROWS_OUT = 800;  // damage

std::u16string Format(u32 text, const char16_t* name) {
  char16_t out[256];
  WTXT_Format(out, std::size(out), text, name);
  return out;
}

void AddSeatEntry(s_GM_pl_prompt* menu, u32 text, const s_GM_veh_seat& seat, u32 index, bool active) {
  constexpr u32 NUMBER_KEYS = 10;
  if (menu->entries.size() + 1 >= PL_PROMPT_ENTRIES) return;
  const bool free = !seat.GetOccupantId() && !(seat.flags & SEAT_NOT_FOR_PLAYER);
  menu->entries.push_back({static_cast<i32>(index), !(active && free), index < NUMBER_KEYS ? KEY_1 + index : 0,
                           Format(text, WTXT_Get(seat.name_text))});
}

// The point that is looked at may be farther away: over the near side one sees the seats beyond.
bool IsWithinReach(s_NOD* body, const c_Vector3& eye) {
  c_Matrix to_body;
  GAM_MAT_Inverse(GM_PartMatrix(body), &to_body);
  s_sphere reach{{}, USE_REACH};
  GAM_MAT_TransformPoint(&reach.center, eye, to_body);
  return COM_Tesmor_EnumObjectShootFacesLocalSpaceFirst(body, &reach) != nullptr;
}

}  // namespace

// ---- occupants ----

bool c_GM_vehicle::AddSeat(const s_SC_VehicleSeatInit& record) {
  if (seats.size() >= VEH_SEATS) return false;
  seats.emplace_back().Init(this, record);
  return true;
}

void c_GM_vehicle::SetSeatOccupant(u32 index, c_GM_player* character) {
  s_GM_veh_seat* const seat = GetSeat(index);
  if (!seat) return;
  seat->occupant = character;
  // The server forgets the controls of a driver who leaves, so the next one's first keys are news to it.
  if (seat->kind == SEAT_DRIVER) {
    std::ranges::fill(last_sent, 0u);
    driver_silent = false;
    if (!character) engine.manual = 0;  // the next one can't know of it
  }
  if (!seat->gun) return;
  character ? void(seat->gun->Activate(character->GetNetID())) : seat->gun->Deactivate(false);
  seat->gun_was_left = !character;
}

c_GM_player* c_GM_vehicle::GetDriver() const {
  for (const s_GM_veh_seat& seat : seats)
    if (seat.kind == SEAT_DRIVER && seat.occupant) return seat.occupant;
  return nullptr;
}

// Nobody gets out of a wreck, or lives in a vehicle on its roof.
bool c_GM_vehicle::HasRoom(u32 index) const {
  return index < seats.size() && !seats[index].occupant && !destroyed && !IsUpsideDown();
}

bool c_GM_vehicle::IsEmpty() const { return std::ranges::none_of(seats, &s_GM_veh_seat::occupant); }

u32 c_GM_vehicle::GetRespawnSide() const {
  const auto held = std::ranges::find_if(seats, &s_GM_veh_seat::occupant);
  if (icon.empty() || held == seats.end()) return 0;
  return held->occupant->GetSide() == 0 ? 1 : 2;
}

u32 c_GM_vehicle::GetEntryStatus(const c_GM_player* character) const {
  u32 status = VEH_ENTRY_FULL;
  for (const s_GM_veh_seat& seat : seats) {
    if (!seat.occupant)
      status = VEH_ENTRY_FREE;
    else if (seat.occupant != character && character->IsEnemy(seat.occupant))
      return VEH_ENTRY_HOSTILE;
  }
  return status;
}

void c_GM_vehicle::GetSeatCamera(I3D_CameraProp* camera, const c_GM_player* character) const {
  if (const s_GM_veh_seat* const seat = character->link.GetSeat())
    seat->GetCameraVectors(character, &camera->pos, &camera->dir, &camera->up, true, 0, 0);
}

bool c_GM_vehicle::OccupantLeavesOnDeath(u32 index, float damage) const {
  if (index >= seats.size() || GM_PartAxis(root, AXIS_Z).z < seats[index].overturn) return true;
  const s_GM_veh_seat& seat = seats[index];
  const bool has_pose = seat.anims[SEAT_ANIM_DEAD][0];
  if (!destroyed) return !has_pose || damage > THROWS_OUT;
  return seat.dead_rule != DEAD_STAYS && !(seat.dead_rule == DEAD_STAYS_POSED && has_pose);
}

// ---- getting out ----

bool c_GM_vehicle::FindExitPos(c_GM_player* character, u32 own, c_Vector3* out, float* yaw) {
  constexpr c_Vector3 OFFSETS[] = {{0, 0, 0},         {0, 0, 0.3f},     {0.65f, 0, 0.2f},
                                   {-0.65f, 0, 0.2f}, {0, 0.65f, 0.2f}, {0, -0.65f, 0.2f}};
  constexpr c_Vector3 WAIST{0, 0, 0.7f};
  s_Tesmor_obj_state now;
  const s_sphere probe{COM_Tesmor_GetState(root, &now) ? now.pos : GM_PartPos(root), 0.1f};
  const auto try_place = [&](const s_GM_veh_seat& seat, const c_Vector3& at) {
    const float heading = GM_PartHeading(seat.exit);
    const c_Vector3 way = at + WAIST - probe.center;
    float share = 0;
    if (!character->CanStandAt(at, heading, PL_STAND, PL_STAND_CHARACTERS | PL_STAND_BODIES) ||
        COL_MoveSphere(&probe, &way, &share, root))
      return false;
    *out = at;
    *yaw = heading;
    return true;
  };
  const auto try_seat = [&](const s_GM_veh_seat& seat) {
    return std::ranges::any_of(OFFSETS,
                               [&](const c_Vector3& by) { return try_place(seat, GM_PartPos(seat.exit) + by); });
  };
  if (own < seats.size() && try_seat(seats[own])) return true;
  for (u32 i = 0; i < seats.size(); i++)
    if (i != own && try_seat(seats[i])) return true;

  // A wall at one door and somebody at the other: he climbs out over the back, or wherever else there is room.
  constexpr u32 WAYS = 12;
  if (own >= seats.size()) return false;
  const c_Vector3 door = GM_PartPos(seats[own].exit) - probe.center;
  const float back = GM_PartHeading(root) + PI;
  for (const float share : {1.0f, 1.5f, 2.0f})
    for (u32 i = 0; i < WAYS; i++) {
      const float away = share * std::hypot(door.x, door.y), heading = back + 2 * PI * i / WAYS;
      const c_Vector3 beside{std::sin(heading) * away, std::cos(heading) * away, door.z + 0.2f};
      if (try_place(seats[own], probe.center + beside)) return true;
    }
  return false;
}

// ---- menus ----

u32 c_GM_vehicle_list::FindUnderAim(c_GM_player* character, c_GM_vehicle** found, s_GM_pl_prompt* menu) {
  if (vehicles.empty()) return VEH_ENTRY_NONE;
  c_Vector3 eye, angles, direction;
  character->GetWorldViewPos(&eye, &angles);
  c_GM_player::GetDirFromAngles(angles, &direction);
  for (c_GM_vehicle* const vehicle : vehicles) {
    if (!vehicle->AimTest(eye, direction, menu)) continue;
    *found = vehicle;
    const u32 status = vehicle->GetEntryStatus(character);
    if (status != VEH_ENTRY_FREE && menu) {
      menu->entries.clear();
      menu->key_text = Format(status == VEH_ENTRY_FULL ? TEXT_FULL : TEXT_HOSTILE, vehicle->GetName());
    }
    return status;
  }
  return VEH_ENTRY_NONE;
}

void c_GM_vehicle::BeginMenu(s_GM_pl_prompt* menu, u32 type) const {
  *menu = {};
  menu->type = type;
  menu->object = reinterpret_cast<uptr>(this);
  menu->title = GetName();
}

bool c_GM_vehicle::AimTest(const c_Vector3& start, const c_Vector3& direction, s_GM_pl_prompt* menu) {
  if (disabled || destroyed || seat_under_water || IsUpsideDown()) return false;
  if (!TestHit(start, direction * USE_SIGHT) || !IsWithinReach(root, start)) return false;
  if (!menu) return true;
  BeginMenu(menu, PL_USE_ENTER);
  for (u32 i = 0; i < seats.size(); i++) AddSeatEntry(menu, TEXT_ENTER, seats[i], i, true);
  menu->Close();
  while (menu->entries[menu->initial].disabled) menu->initial++;
  return true;
}

bool c_GM_vehicle::BuildSeatMenu(s_GM_pl_prompt* menu, u32 current, bool active, bool with_leave,
                                 bool with_switch) const {
  BeginMenu(menu, PL_USE_SEAT);
  if (with_leave) menu->entries.push_back({MENU_LEAVE, !active, 0, Format(TEXT_LEAVE, GetName())});
  for (u32 i = 0; with_switch && i < seats.size(); i++)
    if (i != current) AddSeatEntry(menu, TEXT_SWITCH, seats[i], i, active);
  if (menu->entries.empty()) return false;
  if (!active) menu->initial = static_cast<u32>(menu->entries.size());
  menu->Close();
  return true;
}
