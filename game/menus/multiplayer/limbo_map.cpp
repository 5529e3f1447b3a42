/*
 * Draws the level's picture into the control and lays marks over it for items, vehicles, airstrike
 * targets, respawn groups and players. Each mark gets its square from PlaceOf, which scales a
 * world position into the rectangle that GetPictureRect found for the picture. OnMouse asks
 * PlaceOf with the same size as PaintGroups, so a click hits exactly the square that was drawn.
 * ShowSide sets the side and group by which the painting and the clicks are filtered.
 */
#include "game/menus/multiplayer/limbo_map.h"

#include "base/numbers.h"
#include "engine/scene/node.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/gui/text.h"
#include "game/net/rules/map_info.h"
#include "game/net/rules/respawn_groups.h"
#include "game/net/rules/rules.h"
#include "game/players/classes.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/vehicle.h"

// Stands in for a picture side of 0 pixels, so marks still spread over the area: calibrated pixel
// 256 then lands in the middle.
constexpr u32 SIZE_WITHOUT_PICTURE = 512;

void c_GMENU_LimboMap::ShowSide(u32 shown_side, u32 chosen_group) {
  side = shown_side;
  group = chosen_group;
  DropBackBuffer();
}

const c_GUIB_Bitmap& c_GMENU_LimboMap::GetPicture(const std::string& file) {
  // The first request makes an empty entry and fills it, later ones find the bitmap there. Entries
  // of a std::map don't move when others are added, so PaintIcon may hold one picture while
  // PlaceOf fetches another.
  t_GUIB_BitmapRef& picture = pictures[file];
  if (!picture) picture.reset(new c_GUIB_Bitmap(file.c_str()));
  return *picture;
}

// The picture is as large as fits with its shape kept.
s_GUI_Rect c_GMENU_LimboMap::GetPictureRect() {
  const c_GUIB_Bitmap& picture = GetPicture(GM_MP_map_info.picture);
  // At least 1, as both are divisors below, and 64 bits wide so that the products can't overflow.
  // A picture of 1024 x 512 in an area of 400 x 300 gets min(400, 600) = 400 by min(300, 200) =
  // 200.
  const i64 w = std::max(picture.GetWidth(), 1u), h = std::max(picture.GetHeight(), 1u);
  return GetArea().Centred(static_cast<i32>(std::min<i64>(rect.w, rect.h * w / h)),
                           static_cast<i32>(std::min<i64>(rect.h, rect.w * h / w)));
}

// The calibration counts pixels of the picture. What lies outside is shown at the edge.
s_GUI_Rect c_GMENU_LimboMap::PlaceOf(const c_Vector3& world, i32 size) {
  const c_GUIB_Bitmap& picture = GetPicture(GM_MP_map_info.picture);
  const s_GUI_Rect area = GetPictureRect();
  const auto along = [](float pixel, u32 pixels, i32 length) {
    const float share = Ratio(pixel, static_cast<float>(pixels ? pixels : SIZE_WITHOUT_PICTURE), 0);
    // Pixel 256 of 1024 on a length of 400 gives 0.25 and so 100. Pixel 1100 is cut to 1 and gives
    // 400.
    return static_cast<i32>(std::clamp(share, 0.0f, 1.0f) * static_cast<float>(length));
  };
  float x = 0, y = 0;
  GM_MP_map_calibration.WorldToMap(world, &x, &y);
  // A rectangle without size marks the point, and the square is then centred on it. At the edge
  // half of the square hangs over the picture.
  return s_GUI_Rect{area.x + along(x, picture.GetWidth(), area.w), area.y + along(y, picture.GetHeight(), area.h), 0, 0}
      .Centred(size, size);
}

void c_GMENU_LimboMap::PaintIcon(const c_GUI_Painter& painter, const c_Vector3& world, const std::string& file) {
  const c_GUIB_Bitmap& icon = GetPicture(file);
  // A width of 0 means there is no picture to draw. A frame of half the size then marks the spot.
  if (icon.GetWidth()) return painter.Stretch(PlaceOf(world, style.Line()), icon);
  painter.Frame(PlaceOf(world, style.Line() / 2), style.Colour(GUI_ST_TEXT), style.Stroke());
}

static bool IsReached(u32 objective) {
  const auto& all = GM_MP_map_info.objectives;
  // Objective 0 stands for none. An id missing from the list counts as not reached.
  return objective && std::any_of(all.begin(), all.end(), [&](const auto& o) { return o.id == objective && o.status; });
}

void c_GMENU_LimboMap::PaintThings(const c_GUI_Painter& painter) {
  for (const s_GM_MP_MapItem& item : GM_MP_map_info.items)
    PaintIcon(painter, item.position,
              IsReached(item.objective) && !item.reached_picture.empty() ? item.reached_picture : item.picture);
  for (u32 i = 0; i < GM_vehicles.Count(); i++) {
    const c_GM_vehicle* const vehicle = GM_vehicles.Get(i);
    c_Vector3 position;
    // Vehicles count sides from 1 here: for side 0 the vehicle must answer 1.
    if (vehicle->GetRespawnSide() == side + 1)
      PaintIcon(painter, *vehicle->root->pos->GetWorldPos(&position), vehicle->icon);
  }
  for (const s_GM_MP_AirstrikeRun& run : GM_MP_main.airstrike.runs)
    if (c_GM_MP_Airstrike::IsShown(run, side)) PaintIcon(painter, run.target, run.map_icon);
}

void c_GMENU_LimboMap::PaintGroups(const c_GUI_Painter& painter) {
  for (const auto& shown : GM_MP_resp_groups.groups) {
    if (!shown->has_centre) continue;
    // Ids are compared within the shown side alone, so a group of the other side with the same
    // number isn't marked as chosen.
    const bool own = shown->side == side, chosen = own && shown->id == group;
    const s_GUI_Rect place = PlaceOf(shown->centre, style.Line());
    const u32 colour = style.Colour(chosen ? GUI_ST_SELECT : own ? GUI_ST_TEXT : GUI_ST_DISABLED);
    // Filled first, so that the number stays readable over the picture and the icons painted
    // before.
    painter.Fill(place, style.Colour(GUI_ST_FIELD));
    painter.Frame(place, colour, style.Stroke() * (chosen ? 2 : 1));
    painter.Text(place, GUI_Format(u"%u", shown->id), style, colour, GUI_CENTRE);
  }
}

// Others are shown only to those who play with them already: looking at a side does not give its players away.
void c_GMENU_LimboMap::PaintPlayers(const c_GUI_Painter& painter) {
  const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
  if (!own || own->info.side != side) return;
  for (const c_GNT_player* const player : GNT_players->players) {
    // Without teams the player sees just himself, even if others carry the same side number.
    const bool known = player == own || (GNT_game.mp_props.team_game && player->info.side == side);
    if (!known || !player->character || !player->IsInPlay()) continue;
    // Two fifths of a text line: a line of 20 gives a square of 8, small enough to leave the group
    // numbers visible.
    const s_GUI_Rect place = PlaceOf(player->character->GetPos(), style.Line() * 2 / 5);
    painter.Fill(place,
                 player == own ? style.Colour(GUI_ST_SELECT) : GUI_WithAlpha(GM_MP_classes.GetSideColour(side), 255));
    painter.Frame(place, style.Colour(GUI_ST_FIELD), style.Stroke());
  }
}

void c_GMENU_LimboMap::Paint(const c_GUI_Painter& painter) {
  // Shows where the picture leaves strips free. The later steps cover the earlier ones, so players
  // lie above groups and groups above icons.
  painter.Fill(GetArea(), style.Colour(GUI_ST_BACK));
  painter.Stretch(GetPictureRect(), GetPicture(GM_MP_map_info.picture));
  PaintThings(painter);
  PaintGroups(painter);
  PaintPlayers(painter);
  painter.Frame(GetArea(), style.Colour(GUI_ST_FRAME), style.Stroke());
}

void c_GMENU_LimboMap::OnMouse(const s_GUI_Mouse& mouse) {
  if (mouse.action != s_GUI_Mouse::DOWN) return;
  // Reports the group without selecting it: the mark moves when ShowSide is called with the new
  // group. The callback is called unchecked and must be set before a click can arrive.
  for (const auto& shown : GM_MP_resp_groups.groups)
    if (shown->has_centre && shown->side == side && PlaceOf(shown->centre, style.Line()).Contains(mouse.x, mouse.y))
      return on_group_clicked(shown->id);
}
