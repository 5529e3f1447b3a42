/*
 * Takes a player's call for air support through its states, ticked from DoTick_RadioCall: idle
 * with an aiming mark, the menu of kinds, the caller's spoken lines, then a wait for the answer.
 * The current state picks the tick function, and each of these moves the state on by itself.
 * Everything that lasts between ticks is in the player's s_GM_pl_radiocall; the menu sits in a HUD
 * slot that other menus use too. The target is traced anew while the mark aims and stands still
 * once the menu opens, so the request goes to the spot that was marked then.
 */
#include "game/characters/commands/radio_call.h"

#include "base/numbers.h"
#include "game/characters/anim/manm.h"
#include "game/characters/body/posed_model.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/speech.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/level/physics/line_collide.h"
#include "game/net/rules/rules.h"

namespace {

constexpr float REACH = 55, ANSWER_TIME = 5, SPEECH_PAUSE = 0.5f;
constexpr u32 MENU_TYPE = 0xFFFF0100;  // tells the menu of calls from others in its place
constexpr u32 LAST_SPEECH_GROUP = 169;
constexpr u32 ICON_NONE = 0, ICON_AIMS = 1, ICON_CHOSEN = 2;

c_GM_hud_menu& Menu() { return GM_hud.menus[HUD_MENU_OTHER]; }
// The slot is shared, so its type has to match as well, or someone else's menu would be read and
// closed as this one.
bool IsMenuOpen() { return Menu().IsOpen() && Menu().IsOfType(MENU_TYPE, 0); }

// The flag lets the end sound play once for a call that is broken off, although DoTick_RadioCall
// comes here on every tick while no call is possible.
void StopVoice(s_GM_pl_radiocall* call) {
  if (!call->voice_playing) return;
  GAM_HUD_PlaySound(RADIO_VOICE_END);
  call->voice_playing = false;
}

bool CanCall(const c_GM_player& p) {
  s_GM_MP_AirstrikeCall call;
  return GNT_game.IsMultiplayer() && GM_MP_main.airstrike.CanCall(&p, &call) && call.present && call.enabled;
}

void OpenMenu(c_GM_player* p) {
  std::vector<std::pair<u32, const char16_t*>> kinds;
  // Without kinds to offer the state stays as it is, and the player goes on aiming.
  if (!GM_MP_main.airstrike.FillMenu(p, &kinds)) return;
  c_GM_hud_menu menu;
  menu.type = MENU_TYPE;
  menu.x = menu.y = 100;
  for (const auto& [number, title] : kinds) menu.items.push_back({number, 0, {}, title});
  Menu().Open(menu);
  p->radio_call.state = RADIO_MENU;
  p->radio_call.icon_mode = ICON_CHOSEN;
  p->radio_call.icon_time = 0;
  p->radio_call.menu_key = 0;
}

void TickMenu(c_GM_player* p, s_GM_pl_input* input) {
  s_GM_pl_radiocall& call = p->radio_call;
  u32 index, value;
  if (!IsMenuOpen()) {
    call.state = RADIO_IDLE;
  } else if (Menu().GetChosen(&index, &value)) {
    call.state = RADIO_SPEAKING;
    call.voice = 0;
    // Lets the next TickSpeaking start the first line without a wait.
    call.timer = 0;
    call.entry = value;
    Menu().Close();
    p->pl_flags |= PL_FIRE_LATCH;
  } else if (!input->PressesAim()) {
    // The aim key must be seen up once before a press of it cancels, so a key still held from
    // before doesn't close the menu at once.
    call.menu_key = 1;
  } else if (call.menu_key) {
    Menu().Close();
    call.state = RADIO_IDLE;
    p->pl_flags |= PL_AIM_LATCH;
  }
  input->ClearTriggers();
}

// He hears the line in his ear and reads it. Answers its seconds.
float PlayLine(u32 text) {
  s_SC_SpeechAdd line;
  line.player = reinterpret_cast<c_GNT_player*>(~uptr{0});  // nobody in the scene
  line.text_id = text;
  GM_Speech.AddItem(&line);
  return line.delay;
}

// The caller's lines one after the other, then the request.
void TickSpeaking(c_GM_player* p, float dt) {
  s_GM_pl_radiocall& call = p->radio_call;
  call.voice_playing = true;
  call.timer -= dt;
  if (call.timer > 0) return;
  const s_GM_MP_AirstrikeKind* const kind = GM_MP_main.airstrike.GetKind(p, call.entry);
  // With the dialog {12, 300}, 12 goes to the generated speech, 300 is above LAST_SPEECH_GROUP and
  // goes to PlayLine, and the third pass gets 0 and sends the request. A zero inside the list
  // would end it early.
  const u32 line = kind && call.voice < kind->dialog.size() ? kind->dialog[call.voice++] : 0;
  if (!line) {
    call.state = RADIO_WAITING;
    call.timer = ANSWER_TIME;
    // A kind that is gone by now is not requested, but the caller still waits out ANSWER_TIME.
    if (kind) GM_MP_main.airstrike.Request(p->GetNetID(), p->GetSide(), call.entry, call.target);
  } else if (line > LAST_SPEECH_GROUP) {
    call.timer = PlayLine(line);
  } else {
    call.timer = GM_GenSpeech.Play(line, p, nullptr, true) + SPEECH_PAUSE;
  }
}

void TickIcon(s_GM_pl_radiocall* call, float dt) {
  // The first animation loops while he aims; the second runs once and holds its end: at length 2,
  // time 1.9 and a dt of 0.2 it stays at 2.
  const c_MANM_Animation* const animation =
      call->icon_mode ? GM_MP_main.airstrike.hud_animation[call->icon_mode == ICON_CHOSEN] : nullptr;
  const float length = animation && animation->GetCount() ? animation->GetLength(0) : 0;
  if (call->icon_mode == ICON_AIMS) {
    call->FindTarget();
    call->icon_time = Wrap(call->icon_time + dt, length);
  } else if (call->icon_mode == ICON_CHOSEN) {
    call->icon_time = std::min(call->icon_time + dt, length);
  }
}

}  // namespace

void c_GM_player::DoTick_RadioCall(float dt, s_GM_pl_input* input) {
  s_GM_pl_radiocall& call = radio_call;
  // Asked on every tick, so losing the right to call also breaks off a menu or a speech, and its
  // request is never sent.
  if (!CanCall(*this)) {
    call.state = RADIO_IDLE;
    call.icon_mode = ICON_NONE;
    StopVoice(&call);
    if (IsMenuOpen()) Menu().Close();
    return;
  }
  switch (call.state) {
    case RADIO_IDLE:
      call.voice_playing = false;
      call.icon_mode = ICON_AIMS;
      break;
    case RADIO_MENU:
      TickMenu(this, input);
      break;
    case RADIO_SPEAKING:
      TickSpeaking(this, dt);
      break;
    case RADIO_WAITING:
      call.voice_playing = false;
      call.timer -= dt;
      if (call.timer <= 0) call.state = RADIO_IDLE;
      break;
  }
  TickIcon(&call, dt);
  const bool menus_busy = GM_hud.IsWeaponListOpen() || GM_hud.IsCommandMenuOpen() || Menu().IsOpen();
  // Without a mark the bombs would fall on the caller, or on whatever he looked at last.
  const bool points = call.state == RADIO_IDLE && call.icon_mode == ICON_AIMS && call.target_valid;
  // When this very tick has gone back to idle, icon_mode is still ICON_CHOSEN and the target is
  // the old one, so a new menu has to wait for the next tick.
  if (input->fire_pressed && points && !menus_busy) OpenMenu(this);
}

void s_GM_pl_radiocall::FindTarget() {
  c_Vector3 eye, dir;
  owner->GetWorldViewPos(&eye);
  owner->GetViewDir(&dir);
  const c_Vector3 way = dir * REACH;
  s_COM_COL_info_col hits[16];
  s_GAM_COL_LineCollide query;
  query.flags = COLF_GEOMETRY | COLF_PHYSICS | COLF_PHYSICS_SYNC | COLF_WATER;
  query.start = &eye;
  query.segment = &way;
  query.ignore = owner;
  query.capacity = std::size(hits);
  query.results = hits;
  // Cleared first, so that a failed or empty query leaves no mark; `target` itself then keeps its
  // old value and must not be used.
  target_valid = false;
  if (!GAM_COL_GetLineCollide(&query) || !query.count) return;
  // The factor is the part of the way that was covered: 0.2 of REACH lies 11 units from the eye.
  target = eye + way * hits[0].factor;
  target_valid = target.Dist2(owner->pos) > 1;
}

void s_GM_pl_radiocall::RenderMark() const {
  const c_GM_MP_Airstrike& support = GM_MP_main.airstrike;
  if (icon_mode && target_valid)
    GAM_PL_RenderPreview({icon_mode, icon_time}, support.hud_model, &support.hud_animation[0], target);
}
