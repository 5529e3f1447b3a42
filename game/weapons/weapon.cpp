/*
 * Runs the life of one weapon in play: it joins a weapon type to the character who carries it or
 * to a mounted gun, answers whether it can shoot, and saves its changing state. Init settles
 * rounds and batch before MakeInstances starts the scripts, and Release takes scripts and model
 * down again. GetDropState writes the same item state that Init reads, so a weapon keeps its
 * rounds when it is dropped and taken up. Load needs a weapon that already has its type, because
 * it holds the saved values against it.
 */
#include "game/weapons/weapon.h"

#include <algorithm>
#include <cstring>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/script/script.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/player.h"
#include "game/core/forget.h"
#include "game/core/retire.h"
#include "game/core/view_modes.h"
#include "game/level/node_fields.h"
#include "game/level/save_format.h"
#include "game/level/script_numbers.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/weapon_system.h"

namespace {
constexpr u32 WEAPON_OBJECT = 1024;  // renderer flags of copies that are drawn
}

// ---- life ----

void c_weap::Init(c_GM_player* new_owner, c_GM_mwp* gun, c_tweap* new_type, const s_GM_item_state* state,
                  u32 script_flag) {
  type = new_type;
  owner = new_owner;
  mwp = gun;
  if (mwp) {
    type->Preload(true, true);
  } else {
    type->Preload(owner && owner->IsLocalHuman());
  }
  if (owner && type->fpv_display) {
    flash.views[c_GM_WeapFlash::FIRST_PERSON].on = 1;
    GAM_WEAP_BES_AddFlash(type->fpv_display, &flash.views[c_GM_WeapFlash::FIRST_PERSON]);
  }
  // The third-person model is a copy that belongs to this weapon and goes in Release, while the
  // first-person flash uses the type's own node. Without an owner neither is made.
  if (owner && type->model_3pv) {
    model = BES_NOD_Duplicate(type->model_3pv, nullptr, false, 0);
    BES_NOD_SetI3DobjFlags(model, WEAPON_OBJECT);
    flash.views[c_GM_WeapFlash::THIRD_PERSON].on = 1;
    GAM_WEAP_BES_AddFlash(model, &flash.views[c_GM_WeapFlash::THIRD_PERSON]);
  }
  if (state) {
    // Rounds from outside are held to what the type can take: 30 in the state with a capacity of 8
    // gives 8. A batch that the type lacks falls back to 0, and both batch fields start equal, so
    // no switch is pending.
    for (u32 i = 0; i < WEAP_MAGAZINES; i++) rounds[i] = std::min<u32>(state->rounds[i], type->magazines[i].capacity);
    bayonet = state->bayonet && type->bayonet;
    batch = wanted_batch = state->batch < type->batches.size() ? state->batch : 0;
  } else {
    // A new weapon starts full, but only in the magazines that some batch uses. Two batches that
    // share one just fill it twice.
    for (const s_GM_WeapBatch& used : type->batches) rounds[used.magazine] = type->magazines[used.magazine].capacity;
  }
  MakeInstances(script_flag);
}

// Each script is loaded only if the type names one. A mounted gun may have both weapon scripts,
// and ScrWeap_Init then runs once after each load.
void c_weap::MakeInstances(u32 script_flag) {
  if (owner && type->script_3pv) {
    script_3pv = SCR_LoadScript2(type->script_3pv);
    Scr3pv_Init();
  }
  if (type->weap_script) {
    weap_script = SCR_LoadScript2(type->weap_script);
    ScrWeap_Init(script_flag);
  }
  if (mwp && type->mwp_script) {
    mwp_script = SCR_LoadScript2(type->mwp_script);
    ScrWeap_Init(script_flag);
  }
}

void c_weap::Release() {
  // The delete is handed over and must not happen at once, since the rest of this method still
  // uses the members. If GM_Retire answers false, nothing more is done.
  if (!GM_Retire(this, [](void* gone) { delete static_cast<c_weap*>(gone); })) return;
  GM_fpv.ForgetWeapon(this);
  SCR_DeleteScript(script_3pv);
  script_3pv = 0;
  for (u32* script : {&weap_script, &mwp_script}) {
    if (!*script) continue;
    // Runs before its script is deleted. The handle is zeroed in the same round, so the second
    // round no longer meets the first script.
    ScrWeap_Release();
    SCR_DeleteScript(*script);
    *script = 0;
  }
  GM_Forget(e_GM_Gone::weapon, this);
  BES_ReleaseNOD(model);
}

// ---- questions ----

c_GM_player* c_weap::GetUser() const { return owner ? owner : mwp ? mwp->GetUser() : nullptr; }

bool c_weap::IsOwnerChanging() const { return owner && owner->inventory.change != PL_CHANGE_NONE; }

bool c_weap::IsInOwnView() const {
  return owner && owner->IsLocalPlayer() && GAM_options.GetViewMode() == GAM_VIEW_FIRST_PERSON;
}

bool c_weap::IsBusy() const { return reload_left > 0 || switch_time > 0 || put_away > 0 || IsAnimating(); }

// Tells a lasting no from a wait: reloading, a missing batch or too few rounds give WEAP_CANNOT,
// while unclear aim or readiness below 1 give WEAP_WAITS. A weapon without an owner, as on a
// mounted gun, skips the check of rounds.
u32 c_weap::CanShoot() const {
  if (reload_left > 0) return WEAP_CANNOT;
  if (IsOwnersAimUnclear()) return WEAP_WAITS;
  const s_GM_WeapBatch* const current = GetCurBatch();
  if (!current) return WEAP_CANNOT;
  if (owner) {
    const s_GM_WeapBatch* const wanted = type->GetBatch(wanted_batch);
    const u32 needed = wanted ? wanted->rounds : current->rounds;
    const s_GM_Magazine& magazine = type->magazines[current->magazine];
    // With a capacity the rounds in the magazine count: 2 left where 3 are needed is empty. With a
    // capacity of 0 the owner's inventory counts instead, and a shortage there is ignored if his
    // maximum for that ammo is 0.
    const bool empty = magazine.capacity ? rounds[current->magazine] < needed
                                         : owner->inventory.GetAmmo(magazine.ammo) < needed &&
                                               GM_weapons.GetAmmoMax(magazine.ammo, owner->gnt_player) != 0;
    if (empty) return WEAP_CANNOT;
  }
  return readiness >= 1 ? WEAP_READY : WEAP_WAITS;
}

u32 c_weap::GetCurBatchMagazineId() const {
  if (const s_GM_WeapBatch* const current = GetCurBatch()) return current->magazine;
  // A type with batches should have a current one, so its absence is reported. GetHudMagazineId
  // gives the same 0 without a message.
  if (!type->batches.empty()) COM_message("c_weap::GetCurBatchMagazineId error");
  return 0;
}

u32 c_weap::GetHudMagazineId() const {
  const s_GM_WeapBatch* const current = GetCurBatch();
  return current ? current->magazine : 0;
}

void c_weap::GetDropState(s_GM_item_state* out) const {
  for (u32 i = 0; i < WEAP_MAGAZINES; i++) out->rounds[i] = static_cast<u16>(rounds[i]);
  out->bayonet = static_cast<u8>(bayonet);
  // The wanted batch is stored and not the current one, so a switch under way counts as done when
  // the weapon is taken up again.
  out->batch = static_cast<u8>(wanted_batch);
}

void c_weap::SetExtData(const void* data, u32 size) {
  const auto* const bytes = static_cast<const u8*>(data);
  ext_data.assign(bytes, bytes + size);
}

// On entry size is the room in the buffer, on return the bytes written. With 12 bytes stored, a
// room of 8 returns false and changes nothing; a room of 16 copies 12 and sets size to 12.
bool c_weap::GetExtData(void* out, u32* size) const {
  if (*size < ext_data.size()) return false;
  // An empty vector may give a null pointer, which memcpy must not get even for zero bytes.
  if (!ext_data.empty()) memcpy(out, ext_data.data(), ext_data.size());
  *size = static_cast<u32>(ext_data.size());
  return true;
}

// ---- saved games: one order for both ways ----

namespace {

// Takes the weapon as auto so that Save can pass it const and Load can change it.
void LayoutState(const auto& io, auto& w) {
  io(NAMED(w.readiness, w.batch, w.wanted_batch, w.rounds, w.reload_left, w.reload_time, w.reload_signal));
  io(NAMED(w.switch_time));
  io.Record(NAMED(w.flash), [&](auto& f) {
    io(NAMED(f.time, f.length, f.fade, f.jitter, f.rotation, f.views[0].chosen, f.views[1].chosen));
  });
  io.Record(NAMED(w.sway), [&](auto& s) { io(NAMED(s.x, s.y, s.vx, s.vy, s.target_x, s.target_y, s.timer)); });
  io(NAMED(w.put_away, w.bayonet, w.thrust_time, w.toggle_time, w.bayonet_signal, w.aim_hold, w.flags));
  io(NAMED(w.put_away_hold, w.script_value, w.ext_data));
}

}  // namespace

void c_weap::Save(const s_SAV_Writer& out) const {
  LayoutState(out, *this);
  out.Field("weap_script", [&] { GAM_SAV_ExtendScript(out, weap_script); });
  out(NAMED(stroke_time));
  out.Field("mwp_script", [&] { GAM_SAV_ExtendScript(out, mwp_script); });
}

void c_weap::Load(const s_SAV_Reader& in) {
  LayoutState(in, *this);
  put_away_hold = false;  // earlier saves lack the drop that it waits for
  // The type may have fewer batches than when the game was saved, so an index past the end goes
  // back to the first. The chosen flashes below are treated alike.
  if (batch >= type->batches.size()) batch = 0;
  if (wanted_batch >= type->batches.size()) wanted_batch = 0;
  for (auto& view : flash.views)
    if (view.chosen >= view.count) view.chosen = 0;
  // Timers of what the type no longer has would never run out.
  if (!type->bayonet) {
    thrust_time = 0;
    bayonet = 0;
  }
  in.Field("weap_script", [&] { GAM_SAV_GetScript(weap_script, in, SAV_SCRIPT_OF_THING); });
  in(NAMED(stroke_time));
  // Can only be cleared here, since stroke_time is read after the weapon script and not with the
  // other timers. The reads must keep the order of Save.
  if (!type->butt_hit) stroke_time = 0;
  in.Field("mwp_script", [&] { GAM_SAV_GetScript(mwp_script, in, SAV_SCRIPT_OF_THING); });
  GAM_SAV_GiveNumber(this);
}
