// A character in a saved game. It is read into one that was just made from its files: models and AI are there already.
#include "game/characters/record/save.h"

#include <algorithm>

#include "engine/files/block_fields.h"
#include "engine/physics/prone_body.h"
#include "engine/render/sectors.h"
#include "engine/scene/ladders.h"
#include "engine/skeleton/faces.h"
#include "engine/skeleton/ragdoll.h"
#include "engine/skeleton/skeleton.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/ai/hideout.h"
#include "game/ai/level/dangers.h"
#include "game/characters/barrier_types.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/core/view_modes.h"
#include "game/level/level.h"
#include "game/level/save_format.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr u32 LONGEST_NAME = 127;
constexpr u32 ENGINE_DATA = 1024;  // bytes of a lying body or a ragdoll

// --- the plain fields, in stretches between the parts that need more than copying ---

template <class IO, class T>
void LayoutBody(const IO& io, T& p) {
  e_GM_pl_control control = p.control;  // stays what it was made as
  io(control);
  c_GM_pl_health::LayoutFactors(io, p.health);
  io(p.move_props.speed, p.move_props.default_speed, p.move_props.eye);
  c_GM_pl_health::Layout(io, p.health);
  io(p.pos, p.vel, p.move_dir);
  io(p.stance.now, p.stance.wanted, p.stance.change, p.stance.time, p.stance.length);
  io(p.view.pitch, p.view.yaw, p.gait.body_yaw, p.gait.leg_yaw, p.lying.yaw, p.pl_flags, p.state_flags);
  io(p.aim.weight, p.aim.toggle, p.aim.lean, p.aim.posture, p.gait.moving, p.gait.sprinting);
  io(p.stance.prone_blend);
  c_GM_pl_gunblock::LayoutBlend(io, p.gun_block);
  io(p.lying.eye, p.lying.eye_angles);
}

template <class IO, class T>
void LayoutTasks(const IO& io, T& p) {
  io(p.main_task.time, p.main_task.rate, p.main_task.radius, p.main_task.cosine);
  c_GM_pl_gunblock::Layout(io, p.gun_block);
  io(p.inventory.room);
}

template <class IO, class T>
void LayoutHands(const IO& io, T& p) {
  auto& carried = p.inventory;
  auto& climb = p.recoil.climb;
  io(carried.held.slot, carried.held.index, carried.next.slot, carried.next.index, carried.change, carried.change_time);
  io(carried.ammo, p.recoil.spread, p.recoil.shot_kick);
  io(climb.yaw, climb.pitch, climb.applied_yaw, climb.applied_pitch, climb.progress, climb.rate);
}

template <class IO, class T>
void LayoutStun(const IO& io, T& p) {
  io(p.footing.air_time, p.stun.time, p.stun.length, p.stun.speed_factor, p.stun.slowest, p.recoil.spread);
}

template <class IO, class T>
void LayoutPauses(const IO& io, T& p) {
  c_GM_pl_contacts::LayoutPause(io, p.contacts);
  c_GM_pl_busy::LayoutMoveLock(io, p.busy);
}

template <class IO, class T, class Word>
void LayoutPhysics(const IO& io, T& p, Word& body_in, Word& prone_in) {
  io(p.view.turn_sway);
  c_GM_pl_health::LayoutRequest(io, p.health);
  io(p.collision.on, body_in, prone_in, p.gait.keys, p.gait.lean);
}

template <class IO, class T>
void LayoutStamina(const IO& io, T& p) {
  c_GM_pl_busy::Layout(io, p.busy);
  c_GM_pl_stamina::Layout(io, p.stamina);
}

template <class IO, class T>
void LayoutCrossing(const IO& io, T& move) {
  io(move.active);
  if (!move.active) return;
  io(move.phase, move.time, move.start_heading, move.move_heading);
  io(move.saved_yaw, move.saved_pitch, move.free_pitch, move.free_yaw);
  io(move.length, move.ref_stance, move.end_stance);
  io(move.start_pos, move.target, move.end_pos, move.correction, move.type, move.variant);
}

template <class IO, class T>
void LayoutLadder(const IO& io, T& ladder) {
  io(ladder.phase, ladder.time, ladder.length, ladder.rung, ladder.pitch, ladder.heading);
}

template <class IO, class T>
void LayoutEffects(const IO& io, T& p) {
  auto& shake = p.view.shake;
  auto& kick = p.view.pain_kick;
  auto& flash = p.view.flash;
  auto& move = p.spec_move;
  io(p.fallen.twitch_time, p.fallen.twitch_next, p.fallen.twitch_kind);
  io(shake.kick_time, shake.kick_length, shake.kick, shake.time, shake.length, shake.next_kick, shake.period);
  io(shake.amplitude, kick.length, kick.time, kick.offset, kick.now);
  io(flash.time, flash.length, flash.alpha, flash.x, flash.y, flash.scale_x, flash.scale_y);
  io(move.active, move.anim, move.heading, move.time, move.length, move.target, move.stance, move.way, move.start);
  io(p.lying.normal, p.gait.turn.direction, p.gait.turn.phase, p.gait.turn.hold);
  io(p.water.depth, p.water.swim_time, p.water.test_time, p.water.blend, p.breath.held);
  io(p.interaction.range, p.interaction.count, p.interaction.text, p.gait.way_blend, p.footing.checked_pos);
  io(p.speech.voice_name, p.speech.idle_time, p.speech.mask);
  io(p.team_cmd.since_press, p.team_cmd.hold_time, p.team_cmd.serial, p.team_cmd.stored_weapon);
}

template <class IO, class T>
void LayoutRecovery(const IO& io, T& p) {
  io(p.fallen.normal, p.fallen.wake_time, p.walkers.visibility, p.fallen.stand_up_time);
  io(p.inventory.held_type, p.inventory.last_type);
}

// --- writing ---

void SaveBytes(const s_SAV_Writer& out, const void* bytes, u32 size) {
  out(size);
  out.Block(bytes, size);
}

void SaveLyingBody(const s_SAV_Writer& out, const c_SNEAK2* body) {
  u8 bytes[ENGINE_DATA];
  SaveBytes(out, bytes, body ? COM_SNEAK2_GetData(body, bytes, sizeof bytes) : 0);
}

void SaveRagdoll(const s_SAV_Writer& out, const c_ISKE* skeleton) {
  u8 bytes[ENGINE_DATA];
  SaveBytes(out, bytes, skeleton ? SKE_SIK_Save(skeleton->skelet, bytes, sizeof bytes) : 0);
}

void SaveWeapons(const s_SAV_Writer& out, const c_GM_player& p) {
  u32 count = 0;
  for (const u32 in_slot : p.inventory.count) count += in_slot;
  out(count);
  for (u32 slot = 0; slot < PL_SLOTS; slot++)
    for (u32 i = 0; i < p.inventory.count[slot]; i++) {
      out(p.inventory.weapons[slot][i]->type->id);
      p.inventory.weapons[slot][i]->Save(out);
    }
}

void SaveEquipment(const s_SAV_Writer& out, const c_GM_player& p) {
  for (const s_GM_pl_eqp& item : p.worn.items) {
    out(u8(item.nod != nullptr));
    if (item.nod) out(item.model, item.file);
  }
}

// --- reading ---

u32 Peek(const s_SAV_Reader& in) {
  s_ByteReader ahead = *in.bytes;
  return ahead.U32();
}

// Null when there are none.
const u8* LoadBytes(const s_SAV_Reader& in, u32 most, u32* size) {
  *size = in.Count(most);
  return *size ? in.Take(*size) : nullptr;
}

std::string LoadName(const s_SAV_Reader& in) {
  u32 size;
  const u8* const bytes = LoadBytes(in, LONGEST_NAME, &size);
  return bytes ? std::string(bytes, bytes + size) : std::string();
}

c_SNEAK2* LoadLyingBody(const s_SAV_Reader& in, c_GM_player* p) {
  u32 size;
  const u8* const bytes = LoadBytes(in, ENGINE_DATA, &size);
  return bytes ? COM_SNEAK2_Create(bytes, size, p->collision.shape) : nullptr;
}

void LoadRagdoll(const s_SAV_Reader& in, c_ISKE* skeleton) {
  u32 size;
  const u8* const bytes = LoadBytes(in, ENGINE_DATA, &size);
  if (bytes && skeleton) SKE_SIK_Load(skeleton->skelet, bytes, size);
}

// The record of a weapon has no length: nothing can be read behind one of an unknown type.
void LoadWeapons(const s_SAV_Reader& in, c_GM_player* p) {
  for (u32& capacity : p->inventory.room) capacity = std::min(capacity, PL_SLOT_SIZE);
  for (u32 left = in.Count(PL_SLOTS * PL_SLOT_SIZE); left && !in.Failed(); left--) {
    const u32 type = in.Word();
    c_weap* const weapon = GM_weapons.GetTweap(type) ? GM_weapons.NewWeap(type, p, nullptr, nullptr, 0) : nullptr;
    if (!weapon) return in.Fail();
    weapon->Load(in);
    const u32 slot = weapon->type->slot;
    if (slot < PL_SLOTS && p->inventory.count[slot] < p->inventory.room[slot])
      p->inventory.weapons[slot][p->inventory.count[slot]++] = weapon;
    else
      weapon->Release();
  }
}

void LoadBlocker(const s_SAV_Reader& in, c_GM_player* p) {
  if (!in.Word()) return;
  p->blocker = new s_GM_pl_blocker;
  p->blocker->Init(p, 0);
  p->blocker->Load(in);
}

void LoadFakeDanger(const s_SAV_Reader& in, c_GM_player* p) {
  std::string name;
  in(name);
  c_GM_AiGroup* const group = name.empty() ? nullptr : p->GetAIGroup();
  p->fake_danger = group ? group->FindFakeDanger(name) : nullptr;
}

void LoadEquipment(const s_SAV_Reader& in, c_GM_player* p) {
  for (u32 slot = 0; slot < PL_EQUIPMENT_SLOTS; slot++) {
    u8 present = 0;
    u32 model = 0;
    std::string file;
    in(present);
    if (!present) continue;
    in(model, file);
    p->worn.SetEquipment(slot, model, file.c_str());
  }
}

void LoadLadder(const s_SAV_Reader& in, s_GM_pl_ladder* ladder) {
  // The words follow every node that was named, also one that is gone by now.
  const bool named = Peek(in) != 0;
  s_NOD* const nod = GAM_SAV_GetNod(in);
  if (!named) return;
  LayoutLadder(in, *ladder);
  ladder->ladder = nod ? COM_LADDER_Get(nod) : nullptr;
  if (!ladder->ladder) {
    *ladder = {};
    return;
  }
  ladder->phase = std::clamp<u32>(ladder->phase, PL_LADDER_ON_BOTTOM, PL_LADDER_DOWN);
  ladder->rung = std::min(ladder->rung, ladder->ladder->top_rung);
}

void LoadBarrierAnim(const s_SAV_Reader& in, s_GM_pl_barmove* move) {
  *move = {};
  LayoutCrossing(in, *move);
  if (!move->active) return;
  const auto& variants = GM_BarAnimTypes.Get(move->type).variants;
  if (variants.empty()) {
    move->active = 0;
    return;
  }
  if (move->variant >= variants.size()) move->variant = 0;
  move->stream = variants[move->variant].stream;
}

void LoadHideout(const s_SAV_Reader& in, c_GM_player* p) {
  in(p->hideout.timer, p->hideout.checked_pos);
  c_GM_Hideout* const found = c_GM_Hideout::LoadRef(in);
  p->hideout.place = found ? found->TryOccupy(p) : nullptr;
}

void LoadFlight(const s_SAV_Reader& in, c_GM_player* p) {
  if (!in.Word()) return;
  p->fallen.StartFallingBody(p->pos, {1, 1, 1}, 100);
  in(p->fallen.flying->pos, p->fallen.flying->dir);
}

// What indexes tables, and what others divide by.
void LimitValues(c_GM_player* p) {
  for (u32* stance :
       {&p->stance.now, &p->stance.wanted, &p->spec_move.stance, &p->bar_move.ref_stance, &p->bar_move.end_stance})
    *stance = std::min<u32>(*stance, PL_PRONE);
  const u32 from = p->stance.change & 0xFFFF, to = p->stance.change >> 16;
  if (from > PL_PRONE || to > PL_PRONE || from == to) p->stance.change = 0;
  if (p->inventory.change > PL_CHANGE_TAKE) p->inventory.change = PL_CHANGE_NONE;
  if (!(p->health.Full() > 0)) p->health.SetFull(100);
  p->interaction.count = std::min<u32>(p->interaction.count, std::size(p->interaction.text));
}

}  // namespace

void c_GM_player::Save(const s_SAV_Writer& out) const {
  SaveBytes(out, name.data(), std::min(u32(name.size()), LONGEST_NAME));
  LayoutBody(out, *this);
  out(hideout.timer, hideout.checked_pos);
  c_GM_Hideout::SaveRef(out, hideout.place);
  LayoutTasks(out, *this);
  SaveWeapons(out, *this);
  LayoutHands(out, *this);
  link.Save(out);
  anims.SaveAnimBlock(out);
  LayoutStun(out, *this);
  out(u32(blocker != nullptr));
  if (blocker) blocker->Save(out);
  out(fake_danger ? fake_danger->name : std::string());
  SaveLyingBody(out, lying.body);
  LayoutPauses(out, *this);
  LayoutCrossing(out, bar_move);
  LayoutPhysics(out, *this, phys_body.body_in, phys_body.prone_in);
  SaveEquipment(out, *this);
  LayoutStamina(out, *this);
  GAM_SAV_ExtendNod(out, ladder.ladder ? ladder.ladder->nod : nullptr);
  if (ladder.ladder) LayoutLadder(out, ladder);
  LayoutEffects(out, *this);
  SaveRagdoll(out, model.skel);
  SaveLyingBody(out, fallen.body);
  LayoutRecovery(out, *this);
  out(u32(fallen.flying != nullptr));
  if (fallen.flying) out(fallen.flying->pos, fallen.flying->dir);
  out(fallen.fly_time, speech.delay, speech.delayed_group);
}

bool c_GM_player::Load(const s_SAV_Reader& in) {
  u32 body_in = 0, prone_in = 0;
  anims.ReleaseAlive();
  anims.Init(this);
  team_cmd.Reset(this);
  main_task.owner = radio_call.owner = link.owner = this;

  name = LoadName(in);
  LayoutBody(in, *this);
  LoadHideout(in, this);
  LayoutTasks(in, *this);
  LoadWeapons(in, this);
  LayoutHands(in, *this);
  const bool was_seated = Peek(in) == PL_LINK_VEHICLE;
  link.Load(in);
  anims.LoadAnimBlock(in);
  LayoutStun(in, *this);
  LoadBlocker(in, this);
  LoadFakeDanger(in, this);
  lying.body = LoadLyingBody(in, this);
  LayoutPauses(in, *this);
  LoadBarrierAnim(in, &bar_move);
  LayoutPhysics(in, *this, body_in, prone_in);
  LoadEquipment(in, this);
  LayoutStamina(in, *this);
  const bool was_climbing = Peek(in) != 0;
  LoadLadder(in, &ladder);
  LayoutEffects(in, *this);
  LoadRagdoll(in, model.skel);
  fallen.body = LoadLyingBody(in, this);
  LayoutRecovery(in, *this);
  LoadFlight(in, this);
  in(fallen.fly_time, speech.delay, speech.delayed_group);

  LimitValues(this);
  pl_flags &= ~PL_IN_AI_GROUP;
  face.Init(this);
  const bool read = !in.Failed();
  if (!read || !gnt_player->IsInPlay()) {
    collision.on = 0;
    return read;
  }
  RestoreBody(body_in || prone_in);
  // The character's seat or ladder is not in the level any more.
  if ((was_seated || was_climbing) && IsFreeToMove() && health.Now() > 0) collision.RestorePhysBody(nullptr);
  FinishLoad();
  return true;
}

// Others meet the body again; during a move that an animation makes, at the end of its way.
void c_GM_player::RestoreBody(bool in_world) {
  phys_body.Init(this);
  if (!collision.on) return;
  collision.CreateColData();
  if (in_world) stance.now < PL_PRONE ? phys_body.AddSingle() : phys_body.AddParts();
  phys_body.SetMassless(link.type == PL_LINK_GUN);
  phys_body.Update(nullptr);
  if (spec_move.active) SetSpecialMovePos();
  if (!bar_move.active) return;
  collision.MoveColBody(bar_move.end_pos, bar_move.end_stance);
  phys_body.Update(&bar_move.end_pos, bar_move.end_stance);
}

void c_GM_player::FinishLoad() {
  collision.LoadColSpheres(std::min<u32>(stance.now, PL_CROUCH));
  COL_OBJ_SetPos(&collision.mover, &pos);
  if (GetPhase() == e_GM_pl_phase::alive && GM_level.AIGroup_AddPlayer(gnt_player)) pl_flags |= PL_IN_AI_GROUP;
  if (!walkers.seen) walkers.seen = SPO_WALKER_Create();
  UpdateSkeleton();
  walkers.UpdateSpoWalker(true);
  worn.ReleaseEquipment();
  worn.WearEquipment(false);
  speech.voice = GM_GenSpeech.FindVoiceSet(speech.voice_name.c_str());
  if (!IsLocalHuman()) return;
  GAM_options.teleport_frames = 4;
  pl_flags |= PL_FIRE_LATCH;
  fire_line.Init(this);
}

// --- what the records have no place for ---

static void LayoutMore(const auto& io, auto& p) {
  io(p.binoculars.toggle, p.binoculars.up, p.binoculars.time, p.link.gun_turn, p.gnt_player->script_props);
  if (p.ai) io(p.ai->stand_style, p.ai->main_task.waitMin, p.ai->main_task.waitRand);
}

void GM_PL_SaveMore(const s_SAV_Writer& out) {
  GNT_players->ForEachGMPlayer([&](const c_GM_player* p) {
    if (!p->GetNetID()) return;
    out(p->GetNetID());
    LayoutMore(out, *p);
    out.Text(p->model.skel ? COM_XICHT_GetXicht(p->model.skel->xic) : nullptr);
    out(p->face.hold_time);
  });
  out(u32{0});
}

void GM_PL_LoadMore(const s_SAV_Reader& in) {
  while (const u32 id = in.Word()) {
    c_GM_player* const p = GNT_players->FindGMPlayer(id);
    if (!p) return in.Fail();
    LayoutMore(in, *p);
    std::string expression;
    float hold;
    in(expression, hold);
    if (!expression.empty()) p->face.SetExpression(expression.c_str(), hold, 0);
  }
}
