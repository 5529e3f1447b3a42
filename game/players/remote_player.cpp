// How the characters of other machines are followed, and how this machine tells of its own.
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "engine/core/angles.h"
#include "engine/core/log.h"
#include "game/characters/player.h"
#include "game/core/messages/messages.h"
#include "game/core/messages/sending.h"
#include "game/players/messages.h"
#include "game/players/player.h"
#include "game/players/remote_state.h"
#include "game/weapons/weapon.h"

// ---- own players ----

constexpr float INTERVAL = 0.1f;

s_GNT_LocalStatusSender::s_GNT_LocalStatusSender(c_GNT_player* owner) : player(owner) {
  constexpr float NOWHERE = 987654.3125f;  // so that the first state tells the position
  told.sent.position = {NOWHERE, NOWHERE, NOWHERE};
}

void s_GNT_LocalStatusSender::Tick(float dt) {
  time = std::fmod(time + dt, GNT_OWNERS_DAY);
  countdown -= dt;
  if (countdown <= 0) Tell();
}

void s_GNT_LocalStatusSender::TellBeforeShot() {
  if (countdown < INTERVAL) Tell();  // not for each pellet
}

void s_GNT_LocalStatusSender::Tell() {
  countdown = INTERVAL;
  s_GNT_PlayerSnapshot now;
  now.Capture(player->character);
  if (!told.Update(now, true)) return;
  told.sent.time = static_cast<float>(time);
  GNT_SendToServer(CLN_PLSTATUS, s_MSG_OwnStatus{player->id, told.sent});
}

// ---- players of other machines ----

void c_GNT_player::ResetRemoteState() {
  if (!remote || !character) return;
  remote->earlier.Capture(character);
  remote->later = remote->earlier;
  remote->elapsed = remote->length = 1;
  remote->speed = 1;
}

void c_GNT_player::ReceiveExtStatus(const s_MSG_Status& m) {
  // Nothing to show a player: states keep no order with respawns, and are still on their way when somebody leaves.
  if (!remote || !character) return LG(LOG_INFO, "c_GNT_player::ReceiveExtStatus() - not respawned");
  constexpr float FASTEST = 30;  // m/s: he has fallen, or been thrown
  s_GNT_RemoteState& r = *remote;
  s_GNT_PlayerSnapshot now = m.state;
  const float time_jump = m.time_jump;
  if (!now.IsPossible(character)) return;  // told again after he has left his seat
  if (r.life.IsOfOldLife(now.time) || (r.received && GNT_IsOvertaken(now.time, r.later.time))) return;
  if (r.received && !r.later.IsNews(now)) {
    r.later.time = now.time;
    return;
  }
  const float passed = time_jump > 0 ? now.time - (time_jump - 0.1f) : now.time - r.later.time;
  r.earlier.Capture(character);
  r.earlier.yaw = now.yaw - COM_hlp_GetAnglesDiff(r.earlier.yaw, now.yaw);  // the short way round
  r.elapsed = 0;
  r.length = passed * 1.2f;
  const bool is_far = r.earlier.position.Dist(now.position) > FASTEST * r.length;
  if (!r.received || !(r.length > 0) || r.length > 2 || is_far) r.elapsed = r.length = 1;  // too far apart to glide
  r.speed = 1;
  r.running = 0;
  r.received = 1;
  if (now.mode == PL_MODE_BARRIER && !character->bar_move.active) {
    now.barrier.start = character->pos;
    now.barrier.start_heading = character->view.yaw;
  }
  r.later = now;
  if (now.mode == PL_MODE_PRONE) character->phys_body.Update(&now.position, PL_PRONE, &now);
  if (now.mode == PL_MODE_FOOT) FollowRemoteWalk(time_jump <= 0);
}

// The walking animation keeps step with the way that the body makes.
void c_GNT_player::FollowRemoteWalk(bool may_run) {
  s_GNT_RemoteState& r = *remote;
  character->phys_body.Update(&r.later.position, r.later.stance);
  c_Vector3 way = r.later.position - r.earlier.position;
  way.z = 0;
  const float distance = way.Length();
  if (r.elapsed >= r.length || distance <= 0.001f) return;
  way.Normalize();
  const u32 keys = s_GM_pl_gait::GetDirectionCode(way, r.later.yaw, false);
  const float needed = distance / r.length;
  const c_weap* const weapon = character->GetCurWeapon();
  const auto factor = [&](int running) {
    const c_tweap* const type = weapon ? weapon->type : nullptr;
    return Ratio(needed, character->move_props.GetSpeed(std::min(r.later.stance, 2u), running, r.later.aim, keys, type),
                 1);
  };
  r.speed = factor(0);
  if (may_run && keys == PL_KEY_FORWARD && r.later.stance == PL_STAND && r.speed > 1.2f && factor(1) > 0.9f) {
    r.speed = factor(1);
    r.running = 1;
  }
  r.speed = std::clamp(r.speed, 0.55f, 1.3f);
}
