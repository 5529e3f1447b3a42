/*
 * Shows the soldiers under the player's command as a row of small portraits at the bottom of the
 * screen and as larger cards along the top. AddHit queues a timed card for a member who was hit,
 * and Tick ages these cards and moves the fade that governs the rest. Render then draws the hit
 * cards first and the other members' cards to the right of them. The hits list is shared by all
 * three steps, and Render also changes the times in it.
 */
#include "game/characters/hud/squad.h"

#include <algorithm>

#include "base/format.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/lines.h"
#include "game/characters/hud/quads.h"
#include "game/characters/player.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

namespace {
// Must match GetHitAlpha, which comes down to 0 at 7 seconds: 1 - (7 - 5) * 0.5.
constexpr float HIT_TIME = 7;
constexpr s_HUD_Rect ICON_PART{0, 0, 1.015625f, 1.015625f};

// Rises to 1 within 0.2 s, holds until 5 s, then falls over two seconds; at 6 s it gives 0.5.
float GetHitAlpha(float time) {
  if (time < 0.2f) return time * 5;
  return time <= 5 ? 1 : 1 - (time - 5) * 0.5f;
}
}  // namespace

// Turns a duration into a rate per second, so 0.5 s becomes 2; a rate of 0 stands for a change at
// once.
void c_GM_hud_squad::SetFade(bool on, float seconds) { fade.Start(on, seconds > 0 ? 1 / seconds : 0); }

void c_GM_hud_squad::AddHit(c_GM_player* player) {
  const c_GM_AiGroup* const group = player->GetAIGroup();
  const u32 id = player->GetNetID();
  // Hits beyond CARDS are dropped, not put in place of older ones.
  if (group && group->GetLocalPlayer() && c_GM_pl_ai_teamcmd::Join(player->gnt_player) && hits.size() < CARDS)
    hits.push_back({id, 0});
}

void c_GM_hud_squad::Tick(float dt) {
  fade.Tick(dt);
  // Ageing and removal happen in one pass.
  std::erase_if(hits, [&](s_Hit& hit) { return (hit.time += dt) > HIT_TIME; });
}

// ---- drawing ----

static u32 GetHeadIcon(c_GM_player* player) {
  s_GM_pl_model& model = player->model;
  if (model.icon_asked) return model.icon;
  // Set before loading, so that a failed load is not tried again in every frame.
  model.icon_asked = true;
  if (player->gnt_player && !player->gnt_player->info.head.empty()) {
    const std::string& head = player->gnt_player->info.head;
    model.icon = I3D_driver->LoadTexture(FMT_Text("g\\characters\\_heads\\%s\\%s_icon", head, head).c_str());
  }
  if (!model.icon) model.icon = I3D_driver->LoadTexture("g\\characters\\_heads\\head_missing_icon");
  return model.icon;
}

static void DrawHeadIcon(c_GM_player* player, const s_HUD_Rect& place, u32 argb, c_HUD_Quads::e_Look look) {
  // A texture size of 1 by 1 lets the part be given in fractions of the picture, whatever its real
  // size.
  c_HUD_Quads(GetHeadIcon(player), 1, 1, look).Add(place, ICON_PART, argb);
}

u32 c_GM_hud_squad::GetMembers(const c_GM_player* viewed, c_GM_player* out[CARDS]) {
  const c_GM_AiGroup* const group = viewed->GetAIGroup();
  if (!group) return 0;
  u32 count = 0;
  for (const c_GNT_player* member : group->members) {
    c_GM_player* const character = member->character;
    // Needs a character whose AI has a team command mode; the limit protects the caller's array of
    // CARDS entries.
    if (count < CARDS && character && character->ai && character->ai->team_cmd.mode != AI_TEAM_NONE)
      out[count++] = character;
  }
  return count;
}

void c_GM_hud_squad::DrawPortraits(c_GM_player* const* members, u32 count, float opacity) {
  if (!count || opacity < 0.001f) return;
  constexpr float LEFT = 220, STEP = 25;
  const float y = GetHeight() - 29;
  // Reserves the whole strip at once: three portraits take x from 220 to 295.
  GAM_HUD_KeepFree({LEFT, y, LEFT + STEP * static_cast<float>(count), y + 20});
  for (u32 i = 0; i < count; i++) {
    const float x = LEFT + STEP * static_cast<float>(i);
    DrawHeadIcon(members[i], {x, y, x + 20, y + 20}, GAM_HUD_Colour(HUD_WHITE, opacity * 0.6f * 255),
                 c_HUD_Quads::PLAIN);
  }
}

void c_GM_hud_squad::DrawCard(c_GM_player* player, float x, float y, float alpha) const {
  GAM_HUD_KeepFree({x, y, x + 64, y + 73});
  const u32 colour = GAM_HUD_Colour(HUD_WHITE, std::min(alpha, 1.0f) * 255);
  DrawHeadIcon(player, {x, y, x + 64, y + 64}, colour, c_HUD_Quads::FILTERED);
  c_HUD_Quads quads(GM_hud.squad_texture, 128, 64);
  quads.Add({x + 1, y + 68, x + 63, y + 73}, {1, 54, 63, 59}, colour);
  const float health = std::min(player->health.Share(), 1.0f);
  // A dead member gets a picture over his head, and neither a health bar nor an order. The negated
  // test also catches a value that is not a number.
  if (!(health > 0)) return quads.Add({x + 2, y + 2, x + 64, y + 64}, {66, 2, 126, 62}, colour);
  // Screen and texture widths shrink together, so the bar is cut and not squeezed: half health
  // shows 31 of 62 pixels.
  quads.Add({x + 1, y + 68, x + 1 + health * 62, y + 73}, {1, 59, 1 + health * 62, 64}, colour);
  static constexpr u32 ICONS[] = {4, 2, 3, 0, 1};  // of the orders from "follow" on
  const u32 order = player->ai ? player->ai->team_cmd.type : 0;
  if (order < 1 || order > std::size(ICONS)) return;
  // The icons lie three to a row, 21 pixels each. Order 1 takes icon 4, which is column 1 of row
  // 1, so u and v are both 21.
  const float u = static_cast<float>(ICONS[order - 1] % 3) * 21, v = static_cast<float>(ICONS[order - 1] / 3) * 21;
  quads.Add({x + 2, y + 41, x + 23, y + 62}, {u, v, u + 21, v + 21}, colour);
}

bool c_GM_hud_squad::Render(const c_GM_player* viewed, float opacity, bool reduced) {
  c_GM_player* members[CARDS];
  u32 count = GetMembers(viewed, members);
  if (!reduced) DrawPortraits(members, count, opacity);
  const float alpha = opacity * fade.now;
  // With the fade down the members get no cards, but fresh hits are still drawn.
  if (alpha <= 0.001f) count = 0;
  if (!count && hits.empty()) return false;

  float x = 20;
  const auto draw = [&](c_GM_player* player, float card_alpha) {
    DrawCard(player, x, 20, card_alpha);
    x += 72;
  };
  for (const s_Hit& hit : hits)
    if (c_GM_player* player = GNT_players->FindGMPlayer(hit.player)) draw(player, GetHitAlpha(hit.time));
  for (u32 i = 0; i < count; i++) {
    const u32 id = members[i]->GetNetID();
    const auto hit = std::find_if(hits.begin(), hits.end(), [&](const s_Hit& h) { return h.player == id; });
    if (hit == hits.end())
      draw(members[i], alpha);
    else if (hit->time > 0.1f)
      hit->time = 0.05f;
  }
  return true;
}
