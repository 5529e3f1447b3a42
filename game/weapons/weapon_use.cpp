// What a weapon does at its user's wish: fire, reload, change the fire mode, strike.
#include <algorithm>

#include "base/random.h"
#include "engine/core/texts.h"
#include "engine/render/scene_draw.h"
#include "engine/sound/controls.h"
#include "engine/sound/sounds.h"
#include "game/ai/agent.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/core/messages/sending.h"
#include "game/core/module.h"
#include "game/core/retire.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {

// Other methods take reload_left > 0 as the sign that a reload is running, so even a type with a
// reload time of 0 needs a positive one.
constexpr float SHORTEST_RELOAD = 0.001f;  // the magazine is filled when a running reload ends
constexpr u32 SOUND_EMPTY = 500;
constexpr u32 SPEECH_RELOAD = 38;
constexpr u32 SOUND_FLAGS_BURST = SNDS_PLACED | SNDS_PRIO_SHOT;
constexpr u32 STEPS_OF_A_TUBE = 3;  // magazines that are filled round by round can be fired before they are full

// The message carries the owner's net id, so a weapon without an owner sends nothing.
void Tell(e_GNT_MsgType type, const c_GM_player* owner, const c_tweap* weapon) {
  if (owner)
    GNT_SendToServer(type, s_MSG_PlayerWeapon{static_cast<u16>(owner->GetNetID()), static_cast<u16>(weapon->id)});
}

// The weapon's id travels in 8 bits here, against 16 in Tell, so it arrives unchanged only below
// 256.
void TellAction(e_GNT_PlAction action, const c_GM_player* owner, const c_tweap* weapon) {
  if (owner)
    GNT_SendToServer(CLN_PL_ACTION,
                     s_MSG_PlAction{static_cast<u8>(weapon->id), action, static_cast<u16>(owner->GetNetID())});
}

}  // namespace

// ---- firing ----

bool c_weap::IsOwnersAimUnclear() const { return owner && owner->aim.weight > 0 && owner->aim.weight < 1; }

// Called with the fire key pressed or held; WKEY_PRESSED marks the fresh press. After the refusals
// it may break off a reload, then takes over the wanted mode and fires from the magazine or the
// reserve.
void c_weap::Fire(u32 keys) {
  if (switch_time > 0 || put_away > 0 || IsAnimating() || IsOwnerChanging() || (flags & WF_NO_FIRE)) return;
  if ((type->flags & WTF_NOT_UNDER_WATER) && owner && owner->IsLocalPlayer() && REN_Get_REN_camera()->water) return;
  if (owner) {
    const bool aimed = owner->aim.weight == 1;
    // A weight between 0 and 1 means the weapon is on its way to or from the eye. Lying down, only
    // a fully aimed shot is let through.
    if (IsOwnersAimUnclear() || owner->gun_block.IsBlocked() || (owner->stance.now == PL_PRONE && !aimed)) return;
    if ((flags & WF_ONLY_AIMED) && !aimed) return;
  }
  const s_GM_WeapBatch* const wanted = type->GetBatch(wanted_batch);
  if (!wanted) return;
  // With a capacity of 8, three steps and 5 rounds loaded, a fresh press stops the reload and goes
  // on to fire. With 0 or 8 rounds loaded, or with the key merely held, the reload runs on.
  if (reload_left > 0) {
    const s_GM_Magazine& magazine = type->magazines[GetHudMagazineId()];
    const u32 loaded = rounds[GetHudMagazineId()];
    if (!(keys & WKEY_PRESSED) || magazine.step_count < STEPS_OF_A_TUBE || !loaded || loaded >= magazine.capacity)
      return;
    CancelReload();
  }
  // This has to follow CancelReload, which sets readiness to 1, so that the press that breaks off
  // a reload can also fire.
  if (readiness < 1) return;
  batch = wanted_batch;
  if (!(keys & WKEY_PRESSED) && !(wanted->flags & WBF_AUTOMATIC)) return;
  // Without an owner there is no inventory to draw on, so no rounds are counted. The two functions
  // below rely on an owner being there.
  if (!owner) return Shoot(false);
  if (type->magazines[wanted->magazine].capacity) {
    FireFromMagazine(*wanted, keys);
  } else {
    FireFromReserve(*wanted);
  }
}

// Rounds that are already in the magazine stay there; only the timer and the hands' action are
// reset.
void c_weap::CancelReload() {
  reload_left = 0;
  readiness = 1;
  if (owner) GM_fpv.SetAction(owner, FPV_NONE, nullptr, 0);
}

void c_weap::FireFromMagazine(const s_GM_WeapBatch& fired, u32 keys) {
  const u32 magazine = fired.magazine;
  // A cycle is fired whole or not at all. The empty click needs a fresh press, or a held key would
  // repeat it.
  if (rounds[magazine] < fired.rounds) {
    if (owner->inventory.GetAmmo(type->magazines[magazine].ammo)) {
      Reload(true, true);
    } else if (owner->IsHuman() && (keys & WKEY_PRESSED)) {
      GAM_HUD_PlaySound(SOUND_EMPTY);
    }
    return;
  }
  Shoot(false);
  // The count was checked before Shoot ran the weapon's script. The minimum keeps the unsigned
  // number from wrapping if it has become smaller since.
  rounds[magazine] -= std::min<u32>(rounds[magazine], fired.rounds);
}

void c_weap::FireFromReserve(const s_GM_WeapBatch& fired) {
  const u32 ammo = type->magazines[fired.magazine].ammo;
  const bool enough = owner->inventory.GetAmmo(ammo) >= fired.rounds;
  // Ammunition whose maximum is 0 is not limited: the shot goes off without enough of it, and
  // nothing is taken.
  if (!enough && GM_weapons.GetAmmoMax(ammo, owner->gnt_player)) return;
  Shoot(false);
  if (enough && fired.rounds) owner->inventory.TakeAmmo(ammo, fired.rounds, true);
}

// A local shot runs the script and uses up readiness; a remote one has been fired elsewhere and
// only needs its effects here.
void c_weap::Shoot(bool remote) {
  if (!remote) {
    ScrWeap_DefaultShoot();
    // The script may have retired this weapon, and then nothing more is done with it.
    if (GM_IsRetired(this)) return;
    readiness = 0;
  }
  const s_GM_WeapBatch* const fired = GetCurBatch();
  c_GM_player* const shooter = GetUser();
  if (!fired || !shooter) return;
  // The shock reads the owner's aim, so a shooter found by GetUser is not enough.
  if (owner) StartCamShock(*fired);
  if (fired->sounds.normal && (remote || shooter->ai)) PlayBurst(shooter, remote);
}

void c_weap::StartCamShock(const s_GM_WeapBatch& fired) {
  // Index 1 is for full aim only; a weapon that is still being raised shakes the camera like one
  // that is not aimed.
  const s_GM_CamShock& record = fired.cam_shock[owner->aim.weight == 1];
  if (!(record.fall > 0)) return;
  shock.state = shock.RISES;
  shock.time = 0;
  // This points into the type's batches, so they must not be rebuilt while a shock runs.
  shock.record = &record;
  for (int axis = 0; axis < 3; axis++) shock.random[axis] = GAM_FRandSym(record.random[axis]);
}

// Others hear a burst as one sound from afar: it plays once for all of its shots.
void c_weap::PlayBurst(c_GM_player* shooter, bool remote) {
  if (IsBurstHeard(shooter)) return;
  c_Vector3 body, neck;
  shooter->GetBodyPos(&body);
  body.z += 0.3f;
  // Nearer to the camera than this the burst sound is left out. At a quality of 2 the reach is 25,
  // compared as 625 to save the root.
  const float reach = g_GAM_AudioQuality * 10 + 5;
  if (body.Dist2(REN_Get_REN_camera()->pos) <= reach * reach) return;
  const s_GM_WeapBatch& fired = *GetCurBatch();
  const float rate = fired.GetRate();
  // For a remote shot the length is guessed as 2 to 4 cycles: a draw of 3 at a rate of 8 gives
  // 0.375 s, which is 3 shots again below. An AI's own shot uses its planned fire time, so 2 s at
  // a rate of 10 would be 20 shots and is cut to 15.
  const float seconds =
      remote || !shooter->ai ? static_cast<float>(crt_rand() % 3 + 2) / rate : shooter->ai->battle.GetFireTime(this);
  if (!(seconds > 0) || !shooter->GetWorldNeckPos(&neck)) return;
  u32 shots = static_cast<u32>(std::min(seconds * rate, 15.0f));
  if (shooter->ai) {
    const s_GM_Magazine& magazine = type->magazines[fired.magazine];
    // An AI is not heard firing more shots than it has rounds, in the magazine or, with a capacity
    // of 0, in the reserve.
    shots = std::min(shots, magazine.capacity ? rounds[fired.magazine] : shooter->inventory.GetAmmo(magazine.ammo));
  }
  if (!shots) return;
  (shooter->ai ? shooter->ai->burst_sound_timer : burst_time) = static_cast<float>(shots) / rate;
  GAM_WEAP_PlaySound(fired.ChooseSound(neck), neck, SOUND_FLAGS_BURST, nullptr, shots);
}

// ---- magazines ----

void c_weap::Reload(bool by_key, bool send) {
  const s_GM_WeapBatch* const current = GetCurBatch();
  if (!current || reload_left > 0 || IsAnimating() || IsOwnerChanging()) return;
  if (by_key && readiness < 1) {
    // The wish is only noted while the last shot's cycle is still running; no reload starts here.
    reload_asked = owner && owner->IsLocalHuman();
    return;
  }
  const u32 index = current->magazine;
  const s_GM_Magazine& magazine = type->magazines[index];
  if (!owner) {
    rounds[index] = magazine.capacity;
    return;
  }
  // This also ends the call for a capacity of 0, where there is no magazine to fill.
  if (rounds[index] >= magazine.capacity) return;
  if (by_key) {
    if ((type->flags & WTF_RELOAD_EMPTY) && rounds[index]) return;
    if (!owner->inventory.GetAmmo(magazine.ammo)) return;
    // This must come before the hands are asked: it sets their reload action, whose length then
    // replaces the type's reload time.
    StartReload3pv();
    const bool shown = GM_fpv.GetAction(owner) == FPV_RELOAD;
    reload_left = std::max(shown ? GM_fpv.action_length : magazine.reload_time, SHORTEST_RELOAD);
    reload_time = 0;
    if (type->reload_signal > 0) reload_signal = type->signal_time;
    if (owner->ai) GM_GenSpeech.Play(SPEECH_RELOAD, owner);
  } else {
    // Without the key the magazine is full at once, and the reserve stays as it is.
    FillMagazine(index, 0, false);
  }
  // The early returns skip this, so the server hears only of reloads that took place.
  if (send) Tell(CLN_WEAPRELOAD, owner, type);
}

// count 0: as many as fit. Computer-controlled characters never run out.
void c_weap::FillMagazine(u32 index, u32 count, bool from_reserve) {
  const s_GM_Magazine& magazine = type->magazines[index];
  // With a capacity of 8 and 5 rounds, 3 fit; a count of 1 lowers that to 1, and a reserve of 2
  // would lower the 3 to 2. The inner minimum prevents wrapping if more rounds are loaded than the
  // capacity.
  u32 added = magazine.capacity - std::min(rounds[index], magazine.capacity);
  if (count) added = std::min(added, count);
  if (from_reserve && owner && !owner->ai) {
    added = std::min(added, owner->inventory.GetAmmo(magazine.ammo));
    if (added) owner->inventory.TakeAmmo(magazine.ammo, static_cast<i32>(added), true);
  }
  rounds[index] += added;
}

int c_weap::StartReload3pv() {
  // Numbers of the body's animations over which each stance's reload plays.
  static constexpr u32 BODIES[3][13] = {{0, 8, 661, 70, 30, 31, 32, 33, 34, 38, 1000},
                                        {200, 208, 663, 270, 230, 231, 232, 233, 653, 651, 652, 650, 1000},
                                        {400, 408, 1000}};
  if (!owner) return 0;
  s_GM_pl_animaction action;
  for (u32 stance = 0; stance < 3; stance++) {
    action.groups[stance].stream = type->anims_3pv[W3PV_RELOAD + stance];
    // The length comes from the target, so it must not exceed the 13 numbers of a row.
    std::copy_n(BODIES[stance], std::size(action.groups[stance].numbers), action.groups[stance].numbers);
  }
  action.fade_in = 0.15f;
  action.fade_out = 0.1f;
  owner->anims.AddAction(action);
  GM_fpv.SetAction(owner, FPV_RELOAD, nullptr, 0);
  return IsInOwnView() ? 3 : Scr3pv_Reload();
}

// ---- fire mode, bayonet, butt ----

void c_weap::SwitchBatch(u32 keys) {
  if (!(keys & WKEY_PRESSED)) return;
  if (mwp) {  // a gun that was set down is taken up again
    c_GM_player* const user = mwp->GetUser();
    u32 swap = 0;
    mwp->taken_up = user && mwp->placed_weapon && user->inventory.CanPickupWeapon(mwp->placed_weapon, &swap);
    return;
  }
  if ((flags & WF_NO_MODE_CHANGE) || reload_left > 0 || IsAnimating() || type->batches.size() < 2) return;
  // Only the wish changes here; Fire makes it the current mode. With 3 modes, 2 is followed by 0.
  wanted_batch = (wanted_batch + 1) % static_cast<u32>(type->batches.size());
  if (const u32 name = type->batches[wanted_batch].name_text)
    GM_notices.AddMessage(HUD_LIST_PICKUPS, WTXT_Get(name), 4, HUD_GREEN_LINE);
  // Fire refuses while this time runs, so no shot falls into the hands' animation.
  switch_time = owner ? GM_fpv.SetAction(owner, wanted_batch ? FPV_MODE1 : FPV_MODE2, nullptr, 0) : 0;
}

// A local change is checked and reported to the server; one that is not local is carried out
// without either.
void c_weap::ToggleBayonet(bool local) {
  if (!type->bayonet) return;
  if (local) {
    if (reload_left > 0 || readiness < 1 || IsAnimating()) return;
    Tell(CLN_WEAPBAYONETCHANGE, owner, type);
  }
  bayonet = !bayonet;
  const float shown = owner ? GM_fpv.SetAction(owner, bayonet ? FPV_BAYONET_TAKE : FPV_BAYONET_HIDE, nullptr, 0) : 0;
  const float usual = bayonet ? type->bayonet->mount_time : type->bayonet->unmount_time;
  // The hands' animation sets the time if there is one, otherwise the type's numbers do.
  toggle_time = shown > 0 ? shown : usual;
  bayonet_signal = bayonet ? type->bayonet->mounted_delay : type->bayonet->removed_delay;
  // A weapon change in progress has to last until the bayonet is on or off.
  if (IsOwnerChanging() && owner->GetCurWeapon() == this) owner->inventory.change_time = toggle_time;
}

// Returns whether the server has to be told: false for a refused strike and for one that was not
// local, which only shows its animations.
bool c_weap::StartStrike(bool local, const s_GM_WeapBatch& strike, float* timer, u32 hands_action) {
  if (local) {
    if (readiness < 1 || IsAnimating() || IsOwnerChanging()) return false;
    readiness = 0;
    *timer = 1 / strike.GetRate();
  }
  // A strike gives up a running reload without filling the magazine.
  reload_left = 0;
  if (!owner) return local;
  GM_fpv.SetAction(owner, hands_action, nullptr, 0);
  const u32 arms = (hands_action == FPV_HIT ? W3PV_HIT : W3PV_BAYONET) + owner->stance.now;
  // There are only two bayonet slots, 8 and 9; lying down would reach 10, where taking the bayonet
  // begins. A crouching butt stroke uses 19 + 1 = 20.
  if (c_ske_stream* const stream = owner->stance.now < PL_PRONE ? type->anims_3pv[arms] : nullptr)
    owner->anims.PlayUserAnim(stream, 0.1f, 0.1f, 1, 0, nullptr, 0, 0, 0);
  return local;
}

void c_weap::BayonetAttack(bool local) {
  if (type->bayonet && bayonet && StartStrike(local, type->bayonet->thrust, &thrust_time, FPV_BAYONET_STAB))
    TellAction(GNT_BAYONET_ATTACK, owner, type);
}

void c_weap::ButtStroke(bool local) {
  if (type->butt_hit && StartStrike(local, *type->butt_hit, &stroke_time, FPV_HIT))
    TellAction(GNT_BUTT_STROKE, owner, type);
}
