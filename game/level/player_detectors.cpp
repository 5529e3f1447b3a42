/*
 * Keeps a list of areas, each tied to one player, and tells the level script once when that
 * player's character stands inside. Create fills the list, and Tick tests it about twice a second,
 * reports a hit and drops the detector. The script's handler can change the list during that pass,
 * so detectors are found again by id instead of being held by reference. Player handles do not go
 * into a save: Save writes player ids, and Load looks the players up again.
 */
#include "game/level/player_detectors.h"

#include <algorithm>

#include "engine/files/block_fields.h"
#include "engine/script/handles.h"
#include "game/ai/area.h"
#include "game/characters/player.h"
#include "game/core/script/failures.h"
#include "game/level/level_script.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

GM_OfLevel<c_GM_PlayerDetectors, GM_SavedIn<SAV_DETECTORS>> GM_player_detectors;

constexpr float PERIOD = 0.51f;  // seconds between two tests

u32 c_GM_PlayerDetectors::Create(c_GNT_player* player, const s_GM_area* area, u32 value) {
  constexpr size_t MOST = 1000;
  if (detectors.size() >= MOST) {
    GAM_SCR_TellFull("detectors", MOST);
    // Ids start at 1, so 0 tells the caller that nothing was made.
    return 0;
  }
  s_Detector detector;
  detector.id = next_id++;
  detector.player = SCR_H(player);
  // A copy, so the detector does not depend on how long the caller's area lives.
  detector.area = std::make_shared<s_GM_area>(*area);
  detector.value = value;
  detectors.push_back(std::move(detector));
  return detectors.back().id;
}

void c_GM_PlayerDetectors::Remove(u32 id) {
  for (s_Detector& detector : detectors) {
    if (detector.id != id) continue;
    // The last detector fills the gap, so the order of the list changes. An unknown id changes
    // nothing.
    detector = std::move(detectors.back());
    detectors.pop_back();
    return;
  }
}

void c_GM_PlayerDetectors::ReleaseAll() { detectors = {}; }
void c_GM_PlayerDetectors::ForgetEndedScripts() {
  std::erase_if(detectors, [](const s_Detector& detector) { return detector.maker.HasEnded(); });
}

void c_GM_PlayerDetectors::Tick(float dt) {
  if (detectors.empty()) return;
  timer -= dt;
  if (timer >= 0) return;
  // Set afresh, not added to: a long frame brings one test, not several.
  timer = PERIOD;
  std::vector<u32> ids;  // events add and remove detectors
  for (const s_Detector& detector : detectors) ids.push_back(detector.id);
  for (u32 id : ids) {
    const auto at = std::find_if(detectors.begin(), detectors.end(), [id](const s_Detector& d) { return d.id == id; });
    if (at == detectors.end()) continue;
    c_GNT_player* player = SCR_P<c_GNT_player>(at->player);
    if (!player) {
      Remove(id);
      continue;
    }
    // A player without a character keeps the detector; one who is gone loses it.
    if (!player->character) continue;
    c_Vector3 place;  // also of one who drives through
    player->character->GetBodyPos(&place);
    if (!at->area->IsInside(place)) continue;
    GM_level_script.OnDetector(at->value, player, id);
    // By id again, since the handler may have moved the list or removed this one itself.
    Remove(id);
  }
}

void c_GM_PlayerDetectors::Save(const s_SAV_Writer& out) {
  out(NAMED(timer, next_id));
  out.Each(NAMED(detectors), [&](const s_Detector& detector) {
    const c_GNT_player* const who = SCR_P<c_GNT_player>(detector.player);
    const u32 player = who ? who->GetPlayerId() : 0;
    out(NAMED(detector.id, detector.value, player));
    out.Record(NAMED(detector.area), [&](const auto& area) { area->Save(out); });
  });
}

void c_GM_PlayerDetectors::Load(const s_SAV_Reader& in) {
  in(NAMED(timer, next_id));
  detectors.clear();
  in.Each(NAMED(detectors), [&](s_Detector& detector) {
    u32 player = 0;
    in(NAMED(detector.id, detector.value, player));
    detector.player = player ? SCR_H(GNT_players->FindPlayer(player)) : 0;
    const auto area = std::make_shared<s_GM_area>();
    in.Record(NAMED(detector.area), [&](auto&) { area->Load(in); });
    detector.area = area;
  });
}
