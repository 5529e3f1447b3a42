/*
 * Keeps what the multiplayer map screen shows: legend, items and objectives given by scripts, and
 * the calibration that turns level positions into picture positions. Scripts register their
 * entries here; an objective's status can also come from the server, even before the local script
 * has made that objective. Such early news waits in told until AddObjective takes it. The
 * calibration is read when the map is initialised, and its axis vectors are derived once so that
 * each conversion needs only a few products.
 */
#include "game/net/rules/map_info.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "game/core/script/sc_records.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/records/rules.h"

GM_OfLevel<c_GM_MP_MapInfo, GM_NotSaved<"of many players">> GM_MP_map_info;
GM_OfLevel<s_GM_MP_MapCalibration, GM_NotSaved<"read with the level">> GM_MP_map_calibration;

static std::string Text(const char* text) { return text ? text : ""; }

// A text number goes before both strings, and the wide string before the UTF-8 one. A null text
// becomes an empty one.
static std::u16string WideText(u32 id, const char* text, const char16_t* wide) {
  if (id) return WTXT_Get(id);
  return wide ? wide : TXT_FromUtf8(Text(text));
}

void c_GM_MP_MapInfo::Init(const s_SC_MP_Map_Init* source) {
  picture = Text(source->picture);
  calibration_file = Text(source->calibration);
  legend.clear();
  for (u32 i = 0; i < source->legend_count; i++) {
    const s_SC_MP_Map_Legend& entry = source->legend[i];
    legend.push_back({{entry.a, entry.b}, WideText(entry.text_id, entry.text, entry.text_wide)});
  }
  GM_MP_map_calibration.Load(calibration_file.c_str());
}

// ---- items ----

u32 c_GM_MP_MapInfo::AddItem(const s_SC_MP_Map_Item* source) {
  s_GM_MP_MapItem item{{source->a, source->b},        source->pos,       Text(source->picture),
                       Text(source->picture_reached), source->objective, next_item};
  items.push_back(std::move(item));
  // Numbers go up by two and are not given back on removal, so an old number cannot hit a newer
  // item.
  next_item += 2;
  return items.back().id;
}

// Returns how many items are left; an unknown number removes nothing.
u32 c_GM_MP_MapInfo::RemoveItem(u32 id) {
  std::erase_if(items, [&](const s_GM_MP_MapItem& item) { return item.id == id; });
  return static_cast<u32>(items.size());
}

// ---- objectives ----

s_GM_MP_MapObjective* c_GM_MP_MapInfo::FindObjective(u32 id) {
  for (s_GM_MP_MapObjective& objective : objectives)
    if (objective.id == id) return &objective;
  return nullptr;
}

static void SetTexts(s_GM_MP_MapObjective* out, const s_SC_MP_Map_Objective& source) {
  out->picture[0] = Text(source.picture1);
  out->picture[1] = Text(source.picture2);
  out->text_id = source.text_id;
  out->text = WideText(source.text_id, source.text, source.text_wide);
}

void c_GM_MP_MapInfo::AddObjective(const s_SC_MP_Map_Objective* source) {
  s_GM_MP_MapObjective objective;
  objective.value = source->a;
  objective.id = source->id;
  objective.status = source->status;
  // The server's word goes before the script's initial status. extract also removes it, so it is
  // used once.
  if (const auto known = told.extract(objective.id)) objective.status = known.mapped();
  SetTexts(&objective, *source);
  objectives.push_back(std::move(objective));
}

void c_GM_MP_MapInfo::SetObjectiveTexts(const s_SC_MP_Map_Objective* source) {
  // Changes pictures and texts but keeps the status; an unknown number is ignored.
  if (s_GM_MP_MapObjective* const objective = FindObjective(source->id)) SetTexts(objective, *source);
}

bool c_GM_MP_MapInfo::SetObjectiveStatus(u32 id, u32 status) {
  s_GM_MP_MapObjective* const objective = FindObjective(id);
  if (!objective) return false;
  objective->status = status;
  if (GNT_main.server)
    GNT_main.server->Send(GNT_main.server->Others(), SRV_MAPOBJECTIVES_STATUS, s_MSG_Objectives{{{id, status != 0}}});
  return true;
}

void c_GM_MP_MapInfo::ForgetEndedScripts() {
  // Entries belong to the script that made them and go when it has ended.
  const auto has_ended = [](const auto& made) { return made.maker.HasEnded(); };
  std::erase_if(items, has_ended);
  std::erase_if(objectives, has_ended);
  told.clear();  // the server tells all of the new round
}

void c_GM_MP_MapInfo::SendObjectives(const s_GNT_To& to) const {
  s_MSG_Objectives all;
  for (const s_GM_MP_MapObjective& objective : objectives)
    all.objectives.push_back({objective.id, objective.status != 0});
  GNT_main.server->Send(to, SRV_MAPOBJECTIVES_STATUS, all);
}

// A mode's script may have objectives on the server alone: the others of the list hold all the same.
void c_GM_MP_MapInfo::OnObjectives(const s_MSG_Objectives& m) {
  for (const auto& [id, reached] : m.objectives) {
    if (s_GM_MP_MapObjective* const objective = GNT_Named(FindObjective(id)))
      objective->status = reached;
    else
      told[id] = reached;
  }
}

// ---- from the level to the picture ----

void s_GM_MP_MapCalibration::Load(const char* path) {
  std::vector<u8> bytes;
  if (*path && FS_ReadAll(path, &bytes)) {
    s_ByteReader in(bytes);
    // In file order: a level point (3 values), its place on the picture (2), a second such pair
    // (5), and the angle. All are checked before the first is stored, so a bad file cannot leave a
    // mixture.
    float values[11];
    for (float& value : values) {
      value = in.F32();
      in.failed |= !IsFinite(value);
    }
    if (in.failed) {
      LOG_BadFile(path, "no calibration of a map");
    } else {
      world_a = {values[0], values[1], values[2]};
      map_a[0] = values[3];
      map_a[1] = values[4];
      world_b = {values[5], values[6], values[7]};
      map_b[0] = values[8];
      map_b[1] = values[9];
      angle = values[10];
    }
  }
  // Runs without a readable file too, so that the vectors fit whatever points and angle are set.
  Derive();
}

void s_GM_MP_MapCalibration::Derive() {
  const float world = world_a.Dist(world_b);
  const float map = std::hypot(map_a[0] - map_b[0], map_a[1] - map_b[1]);
  // The scale is the distance of the two points on the picture over that in the level; the second
  // value is for the way back.
  const float to_map = Ratio(map, world, 0), to_world = Ratio(world, map, 0);
  const float c = std::cos(angle), n = std::sin(angle);
  const auto turn = [&](float p, float q, float(&out)[2]) {
    out[0] = p * c + q * n;
    out[1] = q * c - p * n;
  };
  turn(to_map, 0, map_x);
  // The minus flips the axis, as picture rows count downwards. With to_map 0.5 and angle 0, map_x
  // is (0.5, 0) and map_y (0, -0.5): a point 20 right and 10 ahead of world_a lies 10 right of
  // map_a and 5 above it.
  turn(0, -to_map, map_y);
  // The way back uses the same angle, not its negative: a rotation combined with this flip is its
  // own inverse, so only the scale changes.
  turn(to_world, 0, world_x);
  turn(0, -to_world, world_y);
}

void s_GM_MP_MapCalibration::WorldToMap(const c_Vector3& world, float* x, float* y) const {
  // Offsets are taken from world_a, which thus lands exactly on map_a. Height plays no part.
  const float right = world.x - world_a.x, ahead = world.y - world_a.y;
  *x = map_a[0] + right * map_x[0] + ahead * map_y[0];
  *y = map_a[1] + right * map_x[1] + ahead * map_y[1];
}
