// Who a character is and how it is, asked by everybody.
#include <algorithm>

#include "game/ai/agent.h"
#include "game/characters/damage/hit.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

bool c_GM_player::IsLocalPlayer() const { return GNT_players->local_character == this; }
// A character need not have a player: these then answer with neutral values, such as id 0, no side
// or an empty name, so callers needn't check first.
u32 c_GM_player::GetNetID() const { return gnt_player ? gnt_player->id : 0; }
u32 c_GM_player::GetSide() const { return gnt_player ? gnt_player->info.side : GNT_SIDE_NONE; }
u32 c_GM_player::GetGroup() const { return gnt_player ? gnt_player->info.group : 0; }
u32 c_GM_player::GetMember() const { return gnt_player ? gnt_player->info.member : 0; }
const char* c_GM_player::GetName() const { return gnt_player ? gnt_player->GetName() : ""; }
const char16_t* c_GM_player::GetNameW() const { return gnt_player ? gnt_player->GetNameW() : u""; }

// Worked out from health at each call, not stored. With a full health of 100 and coma allowed, 0
// and -99 are coma and -100 is dead; without the flag 0 is already dead.
e_GM_pl_phase c_GM_player::GetPhase() const {
  if (health.Now() > 0) return e_GM_pl_phase::alive;
  return pl_flags & PL_COMA_ALLOWED && health.Now() > -health.Full() ? e_GM_pl_phase::coma : e_GM_pl_phase::dead;
}

int c_GM_player::GetStatus(s_SC_P_status* out) const {
  // On 0 the record is left untouched, so the caller must look at the result before reading it.
  if (!gnt_player || !gnt_player->IsInPlay()) return 0;
  *out = {};
  GetBodyPos(&out->pos);
  out->stance = stance.now;
  out->lean = aim.lean;
  out->aim = aim.weight;
  out->heading = view.yaw;
  out->pitch = view.pitch;
  out->velocity = vel;
  const e_GM_pl_phase phase = GetPhase();
  // The dead show a fixed value below any coma: -110 for a full health of 100, however hard the
  // last hit was.
  out->hp = phase == e_GM_pl_phase::dead ? -health.Full() - 10 : health.Now();
  out->hp_max = health.Full();
  out->is_local = GM_IsLocal(control);
  c_GM_pl_busy::Layout([out](c_SAV_Names, float seconds, u32) { out->busy = std::max(seconds, 0.0f); }, busy);
  out->under_water = breath.under;
  // Scripts count the phases from 0, whereas the enum begins at 1.
  out->phase = phase == e_GM_pl_phase::alive ? 0 : phase == e_GM_pl_phase::coma ? 1 : 2;
  return 1;
}

// ---- towards others ----

bool c_GM_player::IsEnemy(const c_GM_player* other) const {
  // In multiplayer without teams everybody is an enemy, whatever the sides.
  if (!GNT_game.IsMultiplayer()) return GM_level.AreHostile(GetSide(), other->GetSide());
  return !GNT_game.mp_props.team_game || GetSide() != other->GetSide();
}

c_GM_AiGroup* c_GM_player::GetAIGroup() const {
  return gnt_player ? GM_level.GetAIGroup(GetSide(), GetGroup()) : nullptr;
}

// These are plain pointers that don't own the character, so this has to run before `other` is
// destroyed. A new field that points to a character needs its line here too.
void c_GM_player::ForgetCharacter(const c_GM_player* other) {
  if (last_attacker == other) last_attacker = nullptr;
  for (s_GM_pl_hit* hit : {&hits->blows, &hits->touch, &hits->pending.hit})
    if (hit->attacker == other) hit->attacker = nullptr;
  if (team_cmd.target_char == other) team_cmd.target_char = nullptr;
  if (face.eyes.look_at == other) {
    face.eyes.look_at = nullptr;
    face.eyes.looking = 0;
  }
  if (ai) ai->ForgetPlayer(other);
}

void c_GM_player::ForgetObject(const s_GM_AiFakeDanger* object) {
  if (fake_danger == object) fake_danger = nullptr;
  if (ai) ai->ForgetFakeDanger(object);
}

bool c_GM_player::IsAIOnWayObject() const { return ai && ai->hide_pose.hideout; }
