/*
 * Keeps a list of items on a round map about the camera and draws them turned so that the
 * direction of view points up. Tick first ages the items and throws out those whose time is over,
 * then adds callers and comrades afresh with time 0, so these last until the next Tick. Calls for
 * help live in a separate list of marks, which are checked against the state of the caller and the
 * viewed character every Tick. Draw changes nothing: it projects the target and the items and
 * collects them in one batch of quads.
 */
#include "game/characters/hud/radar.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "engine/files/block_fields.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "game/ai/groups.h"
#include "game/characters/hud/command_menu.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/characters/hud/quads.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/vehicle.h"

namespace {
constexpr float RADIUS = 46;  // pixels
constexpr float CALL_TIME = 30, FIRST_RANGE = 35;
constexpr float WOUNDED_RANGE = 50;  // metres in which a medic sees who can be saved

float GetCentreX() { return GetWidth() - 78; }
constexpr float CENTRE_Y = 78;

// 0 when the camera looks along +y, growing towards +x; the height of the view direction does not
// matter.
float GetHeading() {
  const c_Vector3& dir = REN_Get_REN_camera()->dir;
  return std::atan2(dir.x, dir.y);
}

// A player who carries both kinds of supplies is shown as a medic.
u32 GetSuppliesIcon(const c_GM_player& player) {
  return player.HasMedicSupplies(false) ? RADAR_MEDIC : player.HasAmmoSupplies(false) ? RADAR_AMMO : RADAR_FRIEND;
}

float GetFlatDistance2(const c_Vector3& a, const c_Vector3& b) {
  return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}
}  // namespace

void c_GM_hud_radar::SetProps(const s_SC_RadarProp* record) {
  // Project divides by the range, so zero, negative and infinite values are ignored and the old
  // range stays.
  if (record->range > 0 && IsFinite(record->range)) range = record->range;
}

void c_GM_hud_radar::GetProps(s_SC_RadarProp* out) const { out->range = range; }

void c_GM_hud_radar::SetTarget(const c_Vector3* pos) {
  target_set = pos != nullptr;
  if (pos) target = *pos;
}

// Ids are counted up from 1, which leaves 0 free to report that the list is full. Items that last
// one frame use up ids as well.
u32 c_GM_hud_radar::ItemAdd(const c_Vector3& pos, u32 icon, float time, u32 flags) {
  if (items.size() >= ITEMS) return 0;
  items.push_back({next_id, time, pos, flags, icon});
  return next_id++;
}

void c_GM_hud_radar::ItemUpdatePos(u32 id, const c_Vector3& pos) {
  for (s_Item& item : items)
    if (item.id == id) item.pos = pos;
}

void c_GM_hud_radar::ItemRemove(u32 id) {
  for (s_Item& item : items) {
    if (item.id != id) continue;
    // The last item fills the gap, so the order of the list is not kept. Returning at once
    // matters, because the list has just shrunk under the loop.
    item = items.back();
    return items.pop_back();
  }
}

// ---- calls ----

bool c_GM_hud_radar::MarkApplies(const s_Mark& mark) const {
  const c_GM_player* viewed = GNT_players->local_character;
  const c_GM_player* caller = GNT_players->FindGMPlayer(mark.player);
  if (!viewed || !caller) return false;
  // A medic call needs a viewed character with medic supplies and a caller who is alive and can be
  // healed. Any other kind is treated as a call for ammo.
  if (mark.kind == CMDMENU_MEDIC)
    return viewed->HasMedicSupplies(false) && caller->CanBeHealed() && caller->GetPhase() == e_GM_pl_phase::alive;
  return viewed->HasAmmoSupplies(false) && caller->inventory.CouldAmmoBeRefilled();
}

bool c_GM_hud_radar::HasMark(u32 kind, u32 player) const {
  return std::any_of(marks.begin(), marks.end(),
                     [&](const s_Mark& mark) { return mark.kind == kind && mark.player == player; });
}

void c_GM_hud_radar::AddMark(u32 kind, u32 player) {
  const s_Mark added{kind, CALL_TIME, player};
  if (!MarkApplies(added)) return;
  // A repeated call renews the 30 seconds of the mark that is there, so a player has at most one
  // mark of each kind.
  for (s_Mark& mark : marks) {
    if (mark.kind != kind || mark.player != player) continue;
    mark.time = CALL_TIME;
    return;
  }
  if (marks.size() < MARKS) marks.push_back(added);
}

void c_GM_hud_radar::TickMarks(float dt) {
  // Marks are judged from the viewed character's supplies; without him none can apply.
  if (!GNT_players->local_character) return marks.clear();
  for (size_t i = 0; i < marks.size();) {
    marks[i].time -= dt;
    // A mark also goes early, for example once the caller has been healed. The last mark takes its
    // place and i stays, so that the moved one is checked too.
    if (marks[i].time < 0 || !MarkApplies(marks[i])) {
      marks[i] = marks.back();
      marks.pop_back();
      continue;
    }
    // MarkApplies has just found this player, so the pointer is not null. The item is a bare ring
    // that follows the caller, as it is added anew each Tick.
    ItemAdd(GNT_players->FindGMPlayer(marks[i].player)->GetPos(), RADAR_NO_ICON, 0, RADAR_PULSING | RADAR_ALWAYS);
    i++;
  }
}

// ---- who is near, for one frame each ----

void c_GM_hud_radar::AddNearbyPlayer(c_GM_player* player, bool medic, bool ammo) {
  const c_Vector3 camera = REN_Get_REN_camera()->pos, place = player->GetPos();
  const e_GM_pl_phase phase = player->GetPhase();
  const u32 id = player->GetNetID();
  u32 flags = RADAR_AT_EDGE, icon = GetSuppliesIcon(*player);
  bool highlighted = false;
  if (phase == e_GM_pl_phase::alive) {
    const bool calls = (medic && HasMark(CMDMENU_MEDIC, id)) || (ammo && HasMark(CMDMENU_AMMO, id));
    // While the viewed character lies in coma, living comrades with medic supplies stand out and
    // stay visible on the reduced HUD.
    const bool can_save = GNT_players->local_character->GetPhase() == e_GM_pl_phase::coma && icon == RADAR_MEDIC;
    if (calls || can_save) {
      flags = RADAR_ALWAYS;
      highlighted = true;
    }
  } else {
    highlighted = true;
    flags = RADAR_PULSING | RADAR_ALWAYS;
    // A medic sees a comrade in coma within 50 metres with his normal icon and a ring, even on the
    // reduced HUD. For everybody else, and for other phases or greater distances, the icon for
    // players out of play is used.
    if (!medic || phase != e_GM_pl_phase::coma || place.Dist2(camera) >= WOUNDED_RANGE * WOUNDED_RANGE) {
      flags = RADAR_PULSING;
      icon = RADAR_OUT_OF_PLAY;
    }
  }
  if (GetFlatDistance2(place, camera) < range * range * (highlighted ? 9 : 1)) ItemAdd(place, icon, 0, flags);
}

void c_GM_hud_radar::AddNearbyPlayers() {
  c_GM_player* viewed = GNT_players->local_character;
  if (!viewed || !GNT_game.IsRunning() || !GNT_game.mp_props.team_game) return;
  const bool medic = viewed->HasMedicSupplies(false), ammo = viewed->HasAmmoSupplies(false);
  // A coarse choice, which AddNearbyPlayer narrows down by flat distance. With a range of 35 the
  // radius is 70 metres, or 140 for someone who carries supplies.
  const s_sphere around{REN_Get_REN_camera()->pos, 2 * range * (medic || ammo ? 2 : 1)};
  // Players in coma are asked for only when the viewed character has medic supplies.
  const u32 filter = GNT_FilterSide(viewed->GetSide()) | GNT_F_IN_PLAY | GNT_F_NOT_ENEMIES | (medic ? GNT_F_COMA : 0u);
  c_GM_player* players[128];
  const u32 count = GNT_players->GetPlayersInSphere(players, std::size(players), filter, &around);
  for (u32 i = 0; i < count; i++)
    if (players[i] != viewed) AddNearbyPlayer(players[i], medic, ammo);
}

void c_GM_hud_radar::AddAllies() {
  const c_Vector3 camera = REN_Get_REN_camera()->pos;
  for (u32 side = 0; side < GM_SIDES; side++) {
    // A side's groups are numbered without gaps as far as this loop is concerned: the first null
    // ends the side.
    for (u32 number = 0;; number++) {
      c_GM_AiGroup* group = GM_level.GetAIGroup(side, number);
      if (!group) break;
      if (!(group->props.flags & 2)) continue;
      for (const c_GNT_player* player : group->members) {
        const c_GM_player* const member = player->character;
        if (!player->IsInPlay() || !member || member->IsLocalPlayer()) continue;
        const c_Vector3 place = member->GetPos();
        if (GetFlatDistance2(place, camera) < range * range) ItemAdd(place, GetSuppliesIcon(*member), 0, RADAR_AT_EDGE);
      }
    }
  }
}

void c_GM_hud_radar::Tick(float dt) {
  // One pulse takes two thirds of a second, then starts again from 0.
  pulse += 1.5f * dt;
  if (pulse > 1) pulse = 0;
  for (size_t i = 0; i < items.size();) {
    // Items with a negative time are left alone and stay until ItemRemove. Those added with 0 in
    // the last Tick drop out here, even if dt is 0.
    if (items[i].time >= 0) {
      items[i].time -= dt;
      if (items[i].time <= 0) {
        items[i] = items.back();
        items.pop_back();
        continue;
      }
    }
    i++;
  }
  // Comes after the sweep, or the new one-frame items would be gone before they are drawn, and
  // before AddNearbyPlayers, whose HasMark should find current marks only.
  TickMarks(dt);
  if (GNT_game.IsMultiplayer())
    AddNearbyPlayers();
  else
    AddAllies();
}

// ---- drawing ----

bool c_GM_hud_radar::Project(const c_Vector3& pos, bool at_edge, s_Place* out) const {
  const c_Vector3 camera = REN_Get_REN_camera()->pos;
  float x = (pos.x - camera.x) / range, y = (pos.y - camera.y) / range;
  out->distance = std::hypot(x, y);
  // Too far away: the offset is cut to length 1 in the same direction. At 70 metres with a range
  // of 35 the distance is 2 and both parts are halved.
  if (out->distance > 1) {
    if (!at_edge) return false;
    x /= out->distance;
    y /= out->distance;
    out->distance = 1;
  }
  // Turns the world so that the view points up: looking along +x, a place in that direction gets x
  // 0 and y -RADIUS from the centre.
  const float c = std::cos(GetHeading()), s = std::sin(GetHeading());
  out->x = GetCentreX() + (x * c - y * s) * RADIUS;
  out->y = CENTRE_Y + (-x * s - y * c) * RADIUS;
  return true;
}

void c_GM_hud_radar::DrawRing(c_HUD_Quads* quads, float x, float y, float alpha) const {
  // The ring grows from 13 to 37 pixels across while it fades out.
  const float half = 6.5f + 12 * pulse;
  quads->Add({x - half, y - half, x + half, y + half}, {326, 423, 345, 442},
             GAM_HUD_Colour(HUD_WHITE, (1 - pulse) * alpha));
}

void c_GM_hud_radar::DrawItems(c_HUD_Quads* quads, float opacity, bool reduced) const {
  for (const s_Item& item : items) {
    s_Place place;
    if ((reduced && !(item.flags & RADAR_ALWAYS)) || !Project(item.pos, item.flags & RADAR_AT_EDGE, &place)) continue;
    // Such items fade over the last tenth of the range: alpha is 255 at 0.9, 127.5 at 0.95 and 0
    // at the edge.
    const bool fades = item.flags & RADAR_AT_EDGE && place.distance > 0.9f;
    const float alpha = (fades ? (1 - place.distance) * 2550 : 255) * opacity;
    if (item.icon != RADAR_NO_ICON) {
      // Icons are cells of 13 texels, four to a row: icon 13 is column 1 of row 3, at 313, 368.
      const float u = static_cast<float>(item.icon % 4) * 13 + 300, v = static_cast<float>(item.icon / 4) * 13 + 329;
      quads->Add({place.x - 6.5f, place.y - 6.5f, place.x + 6.5f, place.y + 6.5f}, {u, v, u + 13, v + 13},
                 GAM_HUD_Colour(HUD_WHITE, alpha));
    }
    if (item.flags & RADAR_PULSING) DrawRing(quads, place.x, place.y, alpha);
  }
}

void c_GM_hud_radar::Draw(float opacity, bool reduced) const {
  // On the reduced HUD the whole map is left out unless some item demands to be shown.
  if (reduced && std::none_of(items.begin(), items.end(), [](const s_Item& item) { return item.flags & RADAR_ALWAYS; }))
    return;
  const float x = GetCentreX(), y = CENTRE_Y;
  const u32 white = GAM_HUD_Colour(HUD_WHITE, opacity * 255);
  GAM_HUD_KeepFree({x - 68, y - 68, x + 68, y + 68});
  c_HUD_Quads quads(GM_hud.textures[HUD_TEX_MAIN], 512, 512);
  // The dial turns with the view, while the piece drawn next over it stays upright.
  quads.AddTurned({x - 68, y - 68, x + 68, y + 68}, {369, 324, 505, 460}, white, x, y, GetHeading() - GNT_game.north);
  quads.Add({x - 8.5f, 35, x + 8.5f, 87}, {348, 404, 365, 456}, white);
  s_Place place;
  // Projected with at_edge set and drawn without the fading of DrawItems, so a distant target
  // remains visible on the rim.
  if (target_set && Project(target, true, &place)) {
    quads.Add({place.x - 7.5f, place.y - 7.5f, place.x + 7.5f, place.y + 7.5f}, {331, 443, 346, 458}, white);
    DrawRing(&quads, place.x - 1, place.y - 1, opacity * 255);
  }
  DrawItems(&quads, opacity, reduced);
}

// ---- saved games ----

static void Layout(const auto& io, auto& radar) {
  // Save and Load both run through this function, which keeps the order of fields the same in
  // writing and reading.
  io(NAMED(radar.range, radar.target_set, radar.target, radar.pulse));
  io.CountAhead();
  io(NAMED(radar.next_id));
  io.Each(NAMED(radar.items), [&](auto& item) { io(NAMED(item.id, item.time, item.pos, item.flags, item.icon)); });
  io.Each(NAMED(radar.marks), [&](auto& mark) { io(NAMED(mark.kind, mark.time, mark.player)); });
}

void c_GM_hud_radar::Save(const s_SAV_Writer& out) const { Layout(out, *this); }

void c_GM_hud_radar::Load(const s_SAV_Reader& in) {
  Layout(in, *this);
  // Written as a negation so that a NaN from the saved game is replaced too.
  if (!(range > 0)) range = FIRST_RANGE;
  // ItemAdd and AddMark keep to these limits; a loaded list is cut to them as well.
  if (items.size() > ITEMS) items.resize(ITEMS);
  if (marks.size() > MARKS) marks.resize(MARKS);
}
