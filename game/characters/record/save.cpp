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
#include "game/core/script/saved_records.h"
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

void LayoutBody(const auto& io, auto& p) {
  e_GM_pl_control control = p.control;  // stays what it was made as
  io(NAMED(control));
  io.Record("health_factors", [&] { c_GM_pl_health::LayoutFactors(io, p.health); });
  io(NAMED(p.move_props.speed, p.move_props.default_speed, p.move_props.eye));
  io.Record(NAMED(p.health), [&](auto& health) { c_GM_pl_health::Layout(io, health); });
  io(NAMED(p.pos, p.vel, p.move_dir));
  io(NAMED(p.stance.now, p.stance.wanted, p.stance.change, p.stance.time, p.stance.length));
  io(NAMED(p.view.pitch, p.view.yaw, p.gait.body_yaw, p.gait.leg_yaw, p.lying.yaw, p.pl_flags, p.state_flags));
  io(NAMED(p.aim.weight, p.aim.toggle, p.aim.lean, p.aim.posture, p.gait.moving, p.gait.sprinting));
  io(NAMED(p.stance.prone_blend));
  io.Record("gun_block_blend", [&] { c_GM_pl_gunblock::LayoutBlend(io, p.gun_block); });
  io(NAMED(p.lying.eye, p.lying.eye_angles));
}

// The room of the slots has to be read before the weapons, because LoadWeapon() measures them
// against it. It cannot move to LayoutHands(), which comes after them.
void LayoutTasks(const auto& io, auto& p) {
  io(NAMED(p.main_task.time, p.main_task.rate, p.main_task.radius, p.main_task.cosine));
  io.Record(NAMED(p.gun_block), [&](auto& block) { c_GM_pl_gunblock::Layout(io, block); });
  io(NAMED(p.inventory.room));
}

void LayoutHands(const auto& io, auto& p) {
  io.Record(NAMED(p.inventory), [&](auto& carried) {
    io(NAMED(carried.held.slot, carried.held.index, carried.next.slot, carried.next.index, carried.change));
    io(NAMED(carried.change_time, carried.ammo));
  });
  io.Former(sizeof(float));
  io(NAMED(p.recoil.shot_kick));
  io.Record(NAMED(p.recoil.climb), [&](auto& climb) {
    io(NAMED(climb.yaw, climb.pitch, climb.applied_yaw, climb.applied_pitch, climb.progress, climb.rate));
  });
}

void LayoutStun(const auto& io, auto& p) {
  io(NAMED(p.footing.air_time, p.stun.time, p.stun.length, p.stun.speed_factor, p.stun.slowest, p.recoil.spread));
}

void LayoutPauses(const auto& io, auto& p) {
  io.Record(NAMED(p.contacts), [&](auto& contacts) { c_GM_pl_contacts::LayoutPause(io, contacts); });
  io.Record("move_lock", [&] { c_GM_pl_busy::LayoutMoveLock(io, p.busy); });
}

// body_in and prone_in are handed over separately: Save() gives those of phys_body, while Load()
// gives two locals, since phys_body is not set up again until RestoreBody().
void LayoutPhysics(const auto& io, auto& p, auto& body_in, auto& prone_in) {
  io(NAMED(p.view.turn_sway));
  io.Record("health_request", [&] { c_GM_pl_health::LayoutRequest(io, p.health); });
  io(NAMED(p.collision.on, body_in, prone_in, p.gait.keys, p.gait.lean));
}

void LayoutStamina(const auto& io, auto& p) {
  io.Record(NAMED(p.busy), [&](auto& busy) { c_GM_pl_busy::Layout(io, busy); });
  io.Record(NAMED(p.stamina), [&](auto& stamina) { c_GM_pl_stamina::Layout(io, stamina); });
}

// Without a move just the flag is stored. When reading, active has come from the record one step
// earlier, so the same test decides in both directions.
void LayoutCrossing(const auto& io, auto& move) {
  io(NAMED(move.active));
  if (!move.active) return;
  io(NAMED(move.phase, move.time, move.start_heading, move.move_heading));
  io(NAMED(move.saved_yaw, move.saved_pitch, move.free_pitch, move.free_yaw));
  io(NAMED(move.length, move.ref_stance, move.end_stance));
  io(NAMED(move.start_pos, move.target, move.end_pos, move.correction, move.type, move.variant));
}

void LayoutLadder(const auto& io, auto& ladder) {
  io(NAMED(ladder.phase, ladder.time, ladder.length, ladder.rung, ladder.pitch, ladder.heading));
}

void LayoutEffects(const auto& io, auto& p) {
  io(NAMED(p.fallen.twitch_time, p.fallen.twitch_next, p.fallen.twitch_kind));
  io.Record(NAMED(p.view.shake), [&](auto& shake) {
    io(NAMED(shake.kick_time, shake.kick_length, shake.kick, shake.time, shake.length, shake.next_kick));
    io(NAMED(shake.period, shake.amplitude));
  });
  io.Record(NAMED(p.view.pain_kick), [&](auto& kick) { io(NAMED(kick.length, kick.time, kick.offset, kick.now)); });
  io.Record(NAMED(p.view.flash), [&](auto& flash) {
    io(NAMED(flash.time, flash.length, flash.alpha, flash.x, flash.y, flash.scale_x, flash.scale_y));
  });
  io.Record(NAMED(p.spec_move), [&](auto& move) {
    io(NAMED(move.active, move.anim, move.heading, move.time, move.length, move.target, move.stance, move.way));
    io(NAMED(move.start));
  });
  io(NAMED(p.lying.normal, p.gait.turn.direction, p.gait.turn.phase, p.gait.turn.hold));
  io(NAMED(p.water.depth, p.water.swim_time, p.water.test_time, p.water.blend, p.breath.held));
  io(NAMED(p.interaction.range, p.interaction.count, p.interaction.text, p.gait.way_blend, p.footing.checked_pos));
  io(NAMED(p.speech.voice_name, p.speech.idle_time, p.speech.mask));
  io(NAMED(p.team_cmd.since_press, p.team_cmd.hold_time, p.team_cmd.serial, p.team_cmd.stored_weapon));
}

void LayoutRecovery(const auto& io, auto& p) {
  io(NAMED(p.fallen.normal, p.fallen.wake_time, p.walkers.visibility, p.fallen.stand_up_time));
  io(NAMED(p.inventory.held_type, p.inventory.last_type));
}

// --- writing ---

void SaveName(const s_SAV_Writer& out, const c_GM_player& p) {
  const std::string name = p.name.substr(0, LONGEST_NAME);
  out(NAMED(name));
}

void SaveBytes(const s_SAV_Writer& out, c_SAV_Names name, const u8* bytes, u32 size) {
  out(name, std::vector<u8>(bytes, bytes + size));
}

// The size that COM_SNEAK2_GetData() returns decides how much of the buffer is written. No body
// gives 0 bytes, which LoadLyingBody() turns back into a null pointer.
void SaveLyingBody(const s_SAV_Writer& out, c_SAV_Names name, const c_SNEAK2* body) {
  u8 bytes[ENGINE_DATA];
  SaveBytes(out, name, bytes, body ? COM_SNEAK2_GetData(body, bytes, sizeof bytes) : 0);
}

void SaveRagdoll(const s_SAV_Writer& out, const c_ISKE* skeleton) {
  u8 bytes[ENGINE_DATA];
  SaveBytes(out, "ragdoll", bytes, skeleton ? SKE_SIK_Save(skeleton->skelet, bytes, sizeof bytes) : 0);
}

void SaveWeapons(const s_SAV_Writer& out, const c_GM_player& p) {
  out.Field("weapons", [&] {
    for (u32 slot = 0; slot < PL_SLOTS; slot++)
      for (u32 i = 0; i < p.inventory.count[slot]; i++)
        out.Entry([&] {
          const c_weap& weapon = *p.inventory.weapons[slot][i];
          // The type goes first, for LoadWeapon() must create the weapon by it before the weapon
          // can read its own part. The slot is not stored, as it follows from the type.
          out("type", weapon.type->id);
          weapon.Save(out);
        });
  });
}

void SaveEquipment(const s_SAV_Writer& out, const c_GM_player& p) {
  // An empty place gets an entry too, with no more than the flag. No number is stored, so the
  // order tells the reader which place an entry is for.
  out.Along("equipment", p.worn.items, [&](const s_GM_pl_eqp& item) {
    const u8 present = item.nod != nullptr;
    out(NAMED(present));
    if (present) out(NAMED(item.model, item.file));
  });
}

// --- reading ---

void LoadName(const s_SAV_Reader& in, c_GM_player* p) {
  in(NAMED(p->name));
  if (p->name.size() > LONGEST_NAME) in.Fail();
}

// Empty when there are none.
std::vector<u8> LoadBytes(const s_SAV_Reader& in, c_SAV_Names name) {
  std::vector<u8> bytes;
  in(name, bytes);
  // More than the writers' buffer can hold counts as a broken record. After a failure the result
  // is empty, so the engine is not handed half-read data.
  if (bytes.size() > ENGINE_DATA) in.Fail();
  return in.Failed() ? std::vector<u8>() : bytes;
}

c_SNEAK2* LoadLyingBody(const s_SAV_Reader& in, c_SAV_Names name, c_GM_player* p) {
  const std::vector<u8> bytes = LoadBytes(in, name);
  return bytes.empty() ? nullptr : COM_SNEAK2_Create(bytes.data(), static_cast<u32>(bytes.size()), p->collision.shape);
}

void LoadRagdoll(const s_SAV_Reader& in, c_ISKE* skeleton) {
  const std::vector<u8> bytes = LoadBytes(in, "ragdoll");
  if (!bytes.empty() && skeleton) SKE_SIK_Load(skeleton->skelet, bytes.data(), static_cast<u32>(bytes.size()));
}

// Without its length, nothing could be read behind one of an unknown type.
void LoadWeapon(const s_SAV_Reader& in, c_GM_player* p) {
  u32 type = 0;
  in(NAMED(type));
  c_weap* const weapon = GM_weapons.GetTweap(type) ? GM_weapons.NewWeap(type, p, nullptr, nullptr, 0) : nullptr;
  if (!weapon) return in.nameless ? in.Fail() : void();
  // Read before the slot is examined, so that a weapon which finds no room has still used up its
  // part of the record.
  weapon->Load(in);
  const u32 slot = weapon->type->slot;
  // Weapons fill their slot from the front in the order they were saved. With room for 2, a third
  // one is released again.
  if (slot < PL_SLOTS && p->inventory.count[slot] < p->inventory.room[slot])
    p->inventory.weapons[slot][p->inventory.count[slot]++] = weapon;
  else
    weapon->Release();
}

void LoadWeapons(const s_SAV_Reader& in, c_GM_player* p) {
  // The room came from the record and limits the writes in LoadWeapon(), so it is held to the size
  // of a slot first.
  for (u32& capacity : p->inventory.room) capacity = std::min(capacity, PL_SLOT_SIZE);
  in.Each("weapons", [&] { LoadWeapon(in, p); });
}

void LoadBlocker(const s_SAV_Reader& in, c_GM_player* p) {
  bool has_blocker = false;
  in(NAMED(has_blocker));
  if (!has_blocker) return;
  p->blocker = std::make_unique<s_GM_pl_blocker>(p, 0.0f);
  in.Record(NAMED(p->blocker), [&](auto& blocker) { blocker->Load(in); });
}

// A danger is saved by its name and looked up again in his AI group. An empty name, or no group,
// leaves him with none.
void LoadFakeDanger(const s_SAV_Reader& in, c_GM_player* p) {
  std::string fake_danger;
  in(NAMED(fake_danger));
  c_GM_AiGroup* const group = fake_danger.empty() ? nullptr : p->GetAIGroup();
  p->fake_danger = group ? group->FindFakeDanger(fake_danger) : nullptr;
}

void LoadEquipment(const s_SAV_Reader& in, c_GM_player* p) {
  in.Along("equipment", p->worn.items, [&](const s_GM_pl_eqp& item) {
    u8 present = 0;
    u32 model = 0;
    std::string file;
    in(NAMED(present));
    if (!present) return;
    in(NAMED(model, file));
    // The index comes from the distance between two addresses: the third item lies 2 behind the
    // start of the array and gives 2.
    p->worn.SetEquipment(static_cast<u32>(&item - p->worn.items), model, file.c_str());
  });
}

// False: he is on none. The fields follow every node that was named, also one that is gone by now.
bool LoadLadder(const s_SAV_Reader& in, s_GM_pl_ladder* ladder) {
  bool climbs = false;
  s_NOD* nod = nullptr;
  in.Field("ladder", [&] {
    climbs = s_ByteReader(*in.bytes).U32() != 0;
    nod = GAM_SAV_GetNod(in);
  });
  if (!climbs) return false;
  in.Record("climbing", [&] { LayoutLadder(in, *ladder); });
  ladder->ladder = nod ? COM_LADDER_Get(nod) : nullptr;
  // He was on a ladder that the level no longer has. The state is wiped, yet the result stays
  // true, because Load() needs to know that he was climbing to give him his body back.
  if (!ladder->ladder) {
    *ladder = {};
    return true;
  }
  // The phase is held within the range of the ladder phases, and the rung at the top: a stored 40
  // on a ladder whose top_rung is 20 becomes 20.
  ladder->phase = std::clamp<u32>(ladder->phase, PL_LADDER_ON_BOTTOM, PL_LADDER_DOWN);
  ladder->rung = std::min(ladder->rung, ladder->ladder->top_rung);
  return true;
}

// The stream is a pointer and not in the record; it is taken from the table of animations by type
// and variant. With 3 variants a stored 5 becomes 0. If the type has none, the move is called off.
void LoadBarrierAnim(const s_SAV_Reader& in, s_GM_pl_barmove* move) {
  *move = {};
  in.Record("bar_move", [&] { LayoutCrossing(in, *move); });
  if (!move->active) return;
  const auto& variants = GM_BarAnimTypes.Get(move->type).variants;
  if (variants.empty()) {
    move->active = 0;
    return;
  }
  if (move->variant >= variants.size()) move->variant = 0;
  move->stream = variants[move->variant].stream.get();
}

void LoadHideout(const s_SAV_Reader& in, c_GM_player* p) {
  in(NAMED(p->hideout.timer, p->hideout.checked_pos));
  in.Field("hideout", [&] {
    c_GM_Hideout* const found = c_GM_Hideout::LoadRef(in);
    // The place has to be occupied anew, for the record holds a mere reference. A hideout that is
    // not found leaves him with none.
    p->hideout.place = found ? found->TryOccupy(p) : nullptr;
  });
}

void LoadFlight(const s_SAV_Reader& in, c_GM_player* p) {
  bool flies = false;
  in(NAMED(flies));
  if (!flies) return;
  // Creates the body, so p->pos must have been read by now. Its position and direction are then
  // replaced from the record.
  p->fallen.StartFallingBody(p->pos, {1, 1, 1}, 100);
  in.Record(NAMED(p->fallen.flying), [&](auto& flight) { in(NAMED(flight->pos, flight->dir)); });
}

// What indexes tables, and what others divide by.
void LimitValues(c_GM_player* p) {
  for (u32* stance :
       {&p->stance.now, &p->stance.wanted, &p->spec_move.stance, &p->bar_move.ref_stance, &p->bar_move.end_stance})
    *stance = std::min<u32>(*stance, PL_PRONE);
  // The change packs two stances: the one he leaves in the lower 16 bits and the one he goes to in
  // the upper. 0x00020001 is a change from 1 to 2; 0x00010001 leads nowhere and becomes 0, as does
  // one with a stance beyond prone.
  const u32 from = p->stance.change & 0xFFFF, to = p->stance.change >> 16;
  if (from > PL_PRONE || to > PL_PRONE || from == to) p->stance.change = 0;
  if (p->inventory.change > PL_CHANGE_TAKE) p->inventory.change = PL_CHANGE_NONE;
  // Asked as not above 0, which would hold for a NaN too.
  if (!(p->health.Full() > 0)) p->health.SetFull(100);
  p->interaction.count = std::min<u32>(p->interaction.count, std::size(p->interaction.text));
}

}  // namespace

// Writes the parts in the order in which Load() takes them; whoever moves, adds or removes one
// here must do the same there. has_blocker and flies are stored ahead of the record they announce,
// so that the reader knows whether it follows.
void c_GM_player::Save(const s_SAV_Writer& out) const {
  const bool has_blocker = blocker != nullptr, flies = fallen.flying != nullptr;
  SaveName(out, *this);
  LayoutBody(out, *this);
  out(NAMED(this->hideout.timer, this->hideout.checked_pos));
  out.Field("hideout", [&] { c_GM_Hideout::SaveRef(out, hideout.place); });
  LayoutTasks(out, *this);
  SaveWeapons(out, *this);
  LayoutHands(out, *this);
  out.Record(NAMED(link), [&](const s_GM_pl_link& l) { l.Save(out); });
  out.Record(NAMED(anims), [&](const c_GM_pl_anims& a) { a.SaveAnimBlock(out); });
  LayoutStun(out, *this);
  out(NAMED(has_blocker));
  if (has_blocker) out.Record(NAMED(blocker), [&](const auto& b) { b->Save(out); });
  out("fake_danger", fake_danger ? fake_danger->name : std::string());
  SaveLyingBody(out, "lying_body", lying.body);
  LayoutPauses(out, *this);
  out.Record(NAMED(bar_move), [&](auto& move) { LayoutCrossing(out, move); });
  LayoutPhysics(out, *this, phys_body.body_in, phys_body.prone_in);
  SaveEquipment(out, *this);
  LayoutStamina(out, *this);
  out.Field("ladder", [&] { GAM_SAV_ExtendNod(out, ladder.ladder ? ladder.ladder->nod : nullptr); });
  if (ladder.ladder) out.Record("climbing", [&] { LayoutLadder(out, ladder); });
  LayoutEffects(out, *this);
  SaveRagdoll(out, model.skel);
  SaveLyingBody(out, "fallen_body", fallen.body);
  LayoutRecovery(out, *this);
  out(NAMED(flies));
  if (flies) out.Record(NAMED(this->fallen.flying), [&](auto& flight) { out(NAMED(flight->pos, flight->dir)); });
  out(NAMED(this->fallen.fly_time, this->speech.delay, this->speech.delayed_group));
}

// Expects a character fresh from Init(). The record is read to its end first, then the values are
// limited, and last come the things that depend on several of them, such as body, group and
// equipment. False means that the record could not be read.
bool c_GM_player::Load(const s_SAV_Reader& in) {
  u32 body_in = 0, prone_in = 0;
  anims.ReleaseAlive();
  anims.Init(this);
  team_cmd.Reset(this);
  main_task.owner = radio_call.owner = link.owner = this;

  LoadName(in, this);
  LayoutBody(in, *this);
  LoadHideout(in, this);
  LayoutTasks(in, *this);
  LoadWeapons(in, this);
  LayoutHands(in, *this);
  bool was_seated = false;
  in.Record(NAMED(link), [&](s_GM_pl_link& l) { was_seated = l.Load(in) == PL_LINK_VEHICLE; });
  in.Record(NAMED(anims), [&](c_GM_pl_anims& a) { a.LoadAnimBlock(in); });
  LayoutStun(in, *this);
  LoadBlocker(in, this);
  LoadFakeDanger(in, this);
  lying.body = LoadLyingBody(in, "lying_body", this);
  LayoutPauses(in, *this);
  LoadBarrierAnim(in, &bar_move);
  LayoutPhysics(in, *this, body_in, prone_in);
  LoadEquipment(in, this);
  LayoutStamina(in, *this);
  const bool was_climbing = LoadLadder(in, &ladder);
  LayoutEffects(in, *this);
  LoadRagdoll(in, model.skel);
  fallen.body = LoadLyingBody(in, "fallen_body", this);
  LayoutRecovery(in, *this);
  LoadFlight(in, this);
  in(NAMED(this->fallen.fly_time, this->speech.delay, this->speech.delayed_group));

  // Done even after a failed read, so that the values limited here are in range whatever the
  // caller does with him.
  LimitValues(this);
  // The flag came with pl_flags, but the level has not taken him into a group yet. FinishLoad()
  // sets it when that succeeds; a stale one would make LeaveLevel() try to remove him from a group
  // he is not in.
  pl_flags &= ~PL_IN_AI_GROUP;
  face.Init(this);
  const bool read = !in.Failed();
  // A character who is not in play gets no body, yet that is no failure, and the result is true.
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
  // A prone body is added in parts, an upright one as a single piece.
  if (in_world) stance.now < PL_PRONE ? phys_body.AddSingle() : phys_body.AddParts();
  phys_body.SetMassless(link.type == PL_LINK_GUN);
  phys_body.Update(nullptr);
  if (spec_move.active) SetSpecialMovePos();
  if (!bar_move.active) return;
  collision.MoveColBody(bar_move.end_pos, bar_move.end_stance);
  phys_body.Update(&bar_move.end_pos, bar_move.end_stance);
}

void c_GM_player::FinishLoad() {
  // There are no spheres for a prone body, so he gets those of a crouching one.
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
  // The AI's fields are there if he has an AI, and nothing in the record says so. The reader goes
  // by the character itself, which must have been made with an AI if the saved one had it.
  io(NAMED(p.binoculars.toggle, p.binoculars.up, p.binoculars.time, p.link.gun_turn, p.gnt_player->script_props));
  if (!p.ai) return;
  GAM_SAV_ScriptRecord(io, SCRIPT_RECORD(p.ai->stand_style));
  io(NAMED(p.ai->main_task.waitMin, p.ai->main_task.waitRand));
}

// Goes over the characters of the game and stores the net ID, the key by which GM_PL_LoadMore()
// finds each of them again. One whose ID is 0 is left out.
void GM_PL_SaveMore(const s_SAV_Writer& out) {
  out.Field("characters", [&] {
    GNT_players->ForEachGMPlayer([&](const c_GM_player* p) {
      const u32 id = p->GetNetID();
      if (!id) return;
      const char* const xicht = p->model.skel ? COM_XICHT_GetXicht(p->model.skel->xic) : nullptr;
      // No expression is saved as an empty text, and the reader then leaves the face alone.
      const std::string expression = xicht ? xicht : "";
      const float hold_time = p->face.hold_time;
      out.Entry([&] {
        out(NAMED(id));
        LayoutMore(out, *p);
        out(NAMED(expression, hold_time));
      });
    });
  });
}

void GM_PL_LoadMore(const s_SAV_Reader& in) {
  in.EachUntil(0, "characters", [&] {
    u32 id = 0;
    in(NAMED(id));
    c_GM_player* const p = GNT_players->FindGMPlayer(id);
    // The characters must be there before this is called. An unknown ID fails the reading, because
    // what an entry holds depends on the character it belongs to.
    if (!p) return in.Fail();
    LayoutMore(in, *p);
    std::string expression;
    float hold_time = 0;
    in(NAMED(expression, hold_time));
    if (!expression.empty()) p->face.SetExpression(expression.c_str(), hold_time, 0);
  });
}
