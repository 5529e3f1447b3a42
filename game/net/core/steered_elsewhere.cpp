// What the server does for characters that other machines steer, and a client for its own.
#include <algorithm>
#include <cstring>
#include <span>

#include "engine/physics/bodies.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server.h"

static constexpr float PUSH_PAUSE = 0.07f;  // seconds between two messages
static constexpr float UNMOVED = 0.01f;     // metres

// Physics pushes the body of somebody who is steered elsewhere.
void s_GM_pl_physbody::SyncRemotePush() {
  s_Tesmor_obj_state state;
  if (!body_in || !COM_Tesmor_GetState(body, &state)) return;
  s_GNT_SrvPlayer* const player = GNT_main.server->FindSrvPlayer(owner->GetNetID());
  // The body glides along behind his word: only where physics has moved it does it know better.
  const bool moved = state.pos.Dist2(last_pos) > UNMOVED * UNMOVED;
  if (player && player->replication && moved) player->replication->SetPosition(state.pos);
  COM_Tesmor_GoSleep(body);
  if (state.lin_vel.Length2() <= 0.01f) return;
  // He is struck again in every round until his machine has heard of it; all those pushes together would fling him.
  const c_Vector3 wanted = GetRecoil(state);
  const float lacking = std::min(1 - push_given.Dot(wanted) / wanted.Length2(), 1.0f);
  if (lacking > 0) AddDisplacement(wanted * lacking);
}

void s_GM_pl_physbody::DoTick_SendPush(float dt) {
  pusher_time -= dt;
  if (const float speed = push_given.Length(); speed > 0) push_given *= std::max(1 - PL_FRICTION * dt / speed, 0.0f);
  if (!push_pending) return;
  push_timer -= dt;
  if (push_timer > 0) return;
  s_GNT_SrvClient* client = nullptr;
  if (push.Length2() > 0.0001f && GNT_main.server->FindSrvPlayer(owner->GetNetID(), &client) && client) {
    const s_MSG_Push message{static_cast<u16>(owner->GetNetID()), static_cast<u16>(pusher_time > 0 ? pusher_id : 0),
                             push};
    GNT_SendToClients(s_GNT_To::Client(client->id), SRV_PLIMPROVEMOVDIR, message);
    GNT_main.server->FindSrvPlayer(owner->GetNetID())->witness.OnPushed(push, message.pusher);
    owner->contacts.ReportTouchedNodes(owner->srv_client);
    push_timer = PUSH_PAUSE;
  } else {
    push_pending = false;
  }
  push = {};
}

// The owner of the character hears at once what became of the objects that it touched.
void c_GM_pl_contacts::ReportTouchedNodes(const s_GNT_SrvClient* client) {
  if (client && GNT_game.IsServer())
    for (s_NOD* const node : std::span(synchronised.nodes, synchronised.count))
      GNT_tesmor.RequestSendTo(node, client->id);
  synchronised.count = 0;
}

void c_GM_player::ResetIdleKick(const s_GM_pl_input* input) {
  if (!GNT_game.IsMpClient() || GNT_main.client->local.idle_time <= 10) return;
  s_GM_pl_input idle;
  idle.look_rate = input->look_rate;
  if (memcmp(input, &idle, sizeof idle) != 0) GNT_main.client->local.idle_time = 0;
}
