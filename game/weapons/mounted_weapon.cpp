/*
 * Runs a gun on a stand or a vehicle: who may use it, its firing, barrels, heat, flashes, turning
 * sound and saved state. RequestFire fires the weapon and leaves a mark that the next DoTick hands
 * on as input; OnShot starts the flash and adds heat, and too much heat closes RequestFire until
 * the gun has cooled. The nodes belong to the scene and can go before the gun does, so Forget
 * clears the pointers to them. The gun can also be retired during its weapon's tick, after which
 * DoTick goes no further.
 */
#include "game/weapons/mounted_weapon.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/core/messages.h"
#include "engine/physics/character_move.h"
#include "engine/physics/geometry.h"
#include "engine/render/i3d_driver.h"
#include "engine/sound/controls.h"
#include "engine/sound/sectors.h"
#include "engine/sound/sounds.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/core/forget.h"
#include "game/core/measured.h"
#include "game/core/messages/sending.h"
#include "game/core/retire.h"
#include "game/core/script/sc_records.h"
#include "game/level/node_fields.h"
#include "game/players/objects.h"
#include "game/weapons/link_animations.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {
// Between the two limits the gun stays as it was. From a heat of 1 with a cooling of 0.1 a second,
// it is free again after about 2.5 seconds.
constexpr float HEAT_STOPS = 0.99f, HEAT_FREES = 0.75f;
// Seconds of turning: the sound starts after more than 0.15, and what is gathered up to 0.4 lets
// it run on briefly after a stop.
constexpr float TURN_LEVEL_MOST = 0.4f, TURN_LEVEL_HEARD = 0.15f;
constexpr u32 TURN_SOUND_FLAGS = SNDS_PLACED | SNDS_OWN_VOLUME | SNDS_PRIO_ENGINE;
}  // namespace

// ---- life ----

void c_GM_mwp::Init(const s_SC_MWP_Create& record) {
  on_vehicle = record.on_vehicle;
  flags = record.flags;
  placed = GM_mwps.placing;
  placed_weapon = GM_mwps.placing_weapon;
  std::copy_n(record.script_values, 2, script_values);
  std::copy_n(record.more_values, 2, more_values);
  nod = record.nod;
  base = record.base;
  pitch_nod = record.pitch;
  yaw_nod = record.yaw;
  direction_nod = record.direction;
  camera_nod = record.camera;
  use_nod = record.use;
  entry_nod = record.entry;
  if (const s_NOD* const entity = BES_GetParentEntity(nod)) id = entity->entity;
  use_radius = record.use_radius;
  use_distance = record.use_distance;
  // Zero in the record keeps the default.
  if (record.use_cosine != 0) use_cosine = record.use_cosine;
  yaw_min = record.yaw_min;
  yaw_max = record.yaw_max;
  pitch_min = record.pitch_min;
  pitch_max = record.pitch_max;
  sensitivity = record.sensitivity;
  pitch_speed = record.pitch_speed;
  yaw_speed = record.yaw_speed;
  weapon_type = record.weapon;
  flash_rotation = record.flash_rotation;
  turn_sound = record.turn_sound;
  heat_per_shot = record.heat_per_shot;
  cooling = record.cooling;
  barrel_length = record.barrel_length;
  if (record.anim_folder) anim_folder = record.anim_folder;
  // Starts in the middle of both ranges. The sound's angles start there too, so the first tick
  // doesn't count as a turn.
  sound_pitch = pitch = (pitch_min + pitch_max) / 2;
  sound_yaw = yaw = (yaw_min + yaw_max) / 2;
  // Release puts these angles back. Otherwise a new gun on the same nodes would take the last aim
  // for its rest position.
  first_pitch_rot = GM_PartPlace(pitch_nod).rotation.x;
  first_yaw_rot = GM_PartPlace(yaw_nod).rotation.z;

  const bool several = record.barrel_count > 1 && record.barrels;
  // There is at least one barrel even without a list, which OnShot and NextBarrel rely on. A
  // single barrel looks for its flash under the base, several look under their own nodes.
  barrels.resize(several ? std::min(record.barrel_count, MWP_BARRELS) : 1);
  for (size_t i = 0; i < barrels.size(); i++) {
    s_Barrel& b = barrels[i];
    b.nod = several ? record.barrels[i].nod : record.barrel;
    b.flash = BES_FindNodNameBegin(several ? b.nod : base, "flash", 5, false);
    if (b.flash) b.flash->flags |= NF_NOT_RENDERED;
  }
  MeasureUseDirection();
  LoadAnims();
  MakeWeapon();
}

// Measured at Init and Load only, so UseTest compares with the direction of that time.
void c_GM_mwp::MeasureUseDirection() { use_direction = GM_PartAxis(use_nod, AXIS_Y); }

void c_GM_mwp::LoadAnims() {
  const char* const names[] = {"up", "center", "down"};
  for (size_t i = 0; i < std::size(names); i++) anims[i] = GM_LoadLinkAnim(anim_folder, names[i]);
}

void c_GM_mwp::MakeWeapon() {
  // With an unknown type the gun has no weapon, and the other methods test for that.
  if (GM_weapons.GetTweap(weapon_type)) weapon = GM_weapons.NewWeap(weapon_type, nullptr, this, nullptr, 0);
}

void c_GM_mwp::Release() {
  GM_mwps.Forget(this);
  // False if the gun is retired already, so a second Release does nothing. The lines below still
  // use its members, which must outlast this call.
  if (!GM_Retire(this)) return;
  GM_Forget(e_GM_Gone::gun, this);
  ReleaseSound();
  GM_TurnPart(pitch_nod, AXIS_X, first_pitch_rot);
  GM_TurnPart(yaw_nod, AXIS_Z, first_yaw_rot);
  for (c_ske_stream*& stream : anims) GM_ReleaseLinkAnim(&stream);
  if (weapon) weapon->Release();
}

void c_GM_mwp::Forget(const s_NOD* part) {
  // Must be asked before the loop, which clears `nod` itself. If the whole object goes, all the
  // pointers are cleared before Release runs.
  const bool is_whole = part == nod;
  for (s_NOD** kept : {&nod, &base, &pitch_nod, &yaw_nod, &direction_nod, &camera_nod, &use_nod, &entry_nod})
    if (*kept == part || is_whole) *kept = nullptr;
  for (s_Barrel& b : barrels)
    for (s_NOD** kept : {&b.nod, &b.flash})
      if (*kept == part || is_whole) *kept = nullptr;
  if (is_whole) Release();
}

// ---- its user ----

u32 c_GM_mwp::Activate(u32 player) {
  // Returns the user there was before. On a free gun Activate(7) gives 0; Activate(9) then gives 7
  // and changes nothing. So 0 or the player's own number means success.
  if (!user || user == player) return std::exchange(user, player);
  COM_message("c_GM_mwp::Activate() failed");
  return user;
}

void c_GM_mwp::Deactivate(bool send) {
  const c_GM_player* const character = GetUser();
  // Only the machine that controls the user tells the server, and it must do so while `user` still
  // holds his number.
  if (send && character && GM_IsLocal(character->control))
    GNT_SendToServer(CLN_MWP_USING_CHANGE, s_MSG_MwpUse{id, static_cast<u16>(user), 0});
  user = 0;
}

c_GM_player* c_GM_mwp::GetUser() const { return user ? GM_CharacterById(user) : nullptr; }

bool c_GM_mwp::UseTest(const c_Vector3& eye, const c_Vector3& direction, c_GM_player* character) {
  if (on_vehicle || user || !use_nod) return false;
  const c_Vector3 at = GM_PartPos(use_nod), way = at - eye;
  const float distance = way.Length();
  c_Vector3 nearest;
  CALC_NearestPointLine(&at, &eye, &direction, &nearest);
  // The first test limits how far the eye is from the use point, the second how closely the line
  // of sight passes it. Written this way round, a value that is not a number is refused too.
  if (!(distance <= use_distance) || !(nearest.Dist(at) <= use_radius)) return false;
  const c_Vector3 ahead{use_direction.x, use_direction.y, 0};
  // Height is left out of `ahead`, so only the level direction counts for the side one stands on:
  // a use_cosine of 0.5 allows up to 60 degrees. CanUseFrom comes last because it moves the
  // character's collision body.
  return Ratio(way.Dot(ahead), distance, 1) >= use_cosine && direction.Dot(ahead) >= 0 && CanUseFrom(character);
}

bool c_GM_mwp::CanUseFrom(c_GM_player* character) {
  if (!character->collision.shape || !entry_nod) return true;
  // Tries the standing shape at the entry point. UpdateColObject has to follow on either result,
  // or the shape would stay there.
  character->collision.MoveColBody(GM_PartPos(entry_nod), PL_STAND);
  const bool blocked = COM_COL_SphDO_CollideStatic(character->collision.shape, COL_MASK_STATIC | COL_MASK_BODIES);
  character->collision.UpdateColObject();
  return !blocked;
}

bool c_GM_mwp::GetEntryPoint(c_Vector3* pos, float* heading) const {
  // On false the outputs are left untouched.
  if (!entry_nod) return false;
  *pos = GM_PartPos(entry_nod);
  *heading = GM_PartHeading(entry_nod);
  return true;
}

bool c_GM_mwp::GetEntryTransform(c_Vector3* pos, c_Vector3* angles) const {
  if (!entry_nod) return false;
  c_Vector3 scale;
  GAM_MAT_Decompose(GM_PartMatrix(entry_nod), &angles->x, &angles->y, &angles->z, &scale.x, &scale.y, &scale.z, &pos->x,
                    &pos->y, &pos->z);
  return true;
}

void c_GM_mwp::GetLinkInfo(u32* entity, u64* nod_id) const {
  *entity = id;
  *nod_id = nod ? nod->id : 0;
}

// ---- firing ----

void c_GM_mwp::RequestFire() {
  if (overheated) return;
  // Holds for one tick only, so steady fire needs a request each frame.
  fires = true;
  if (!weapon) return;
  weapon->Fire(WKEY_HELD | WKEY_PRESSED);
  // Only remembers that a change is due; TickWeapon makes it once the weapon is ready again.
  if (weapon->readiness == 0) switches_barrel = true;
}

void c_GM_mwp::OnShot(c_GM_player* shooter, float flash_time) {
  constexpr float KICK = 0.01f, KICK_TIME = 0.1f;
  s_Barrel& b = barrels[barrel];
  b.time = b.length = flash_time;
  // Zero gives any angle, more than PI none, and a value between is a step: PI / 2 turns the flash
  // by quarter turns.
  if (flash_rotation == 0)
    b.rotation = GAM_FRandSym(PI);
  else
    b.rotation = flash_rotation > PI ? 0 : static_cast<float>(crt_rand() % 100) * flash_rotation;
  if (shooter) shooter->view.shake.StartKick({GAM_FRandSym(KICK), GAM_FRandSym(KICK), GAM_FRandSym(KICK)}, KICK_TIME);
  heat = std::min(heat + heat_per_shot, 1.0f);
}

void c_GM_mwp::NextBarrel() { barrel = (barrel + 1) % static_cast<u32>(barrels.size()); }

// ---- each frame ----

void c_GM_mwp::DoTick(float dt) {
  death_time -= dt;
  TickHeat(dt);
  idle_time = user ? 0 : idle_time + dt;
  TickFlashes(dt);
  if (weapon) TickWeapon(dt);
  // The weapon's tick can bring about Release, which has ended the sound already; TickSound would
  // start it anew.
  if (GM_IsRetired(this)) return;
  if (turn_sound) TickSound(dt);
  // Comes last, since the removal can end this very gun.
  if (std::exchange(taken_up, false)) GM_mwps.Remove(id, true);
}

void c_GM_mwp::TickHeat(float dt) {
  if (heat <= 0) return;
  // Tested before cooling, so a shot that fills the heat locks the gun even if this step cools it
  // below the limit.
  if (heat > HEAT_STOPS) overheated = true;
  heat = std::max(heat - dt * cooling, 0.0f);
  if (heat < HEAT_FREES) overheated = false;
}

void c_GM_mwp::TickFlashes(float dt) {
  for (s_Barrel& b : barrels) {
    if (!b.flash) continue;
    // Hidden first and shown again only while time is left, so a flash whose time is up doesn't
    // stay on.
    b.flash->flags |= NF_NOT_RENDERED;
    if (!(b.time > 0)) continue;
    b.flash->flags &= ~u32{NF_NOT_RENDERED};
    // Size and alpha shrink together: halfway through, the flash has half its size and an alpha of
    // 127.
    const float share = std::clamp(Ratio(b.time, b.length, 1), 0.0f, 1.0f);
    s_POS_Transform place = GM_PartPlace(b.flash);
    place.scale = {share, share, share};
    place.rotation.y = b.rotation;
    GM_SetPartPlace(b.flash, place);
    if (b.flash->obj) b.flash->obj->alpha = static_cast<u32>(share * 255);
    b.time -= dt;
  }
}

// The barrels fire in turn, each at the weapon's rate.
void c_GM_mwp::TickWeapon(float dt) {
  s_GM_pl_input input;
  input.fire_held = input.fire_pressed = fires;
  fires = false;
  // The weapon's time runs faster by the number of barrels: with two, a step of 0.02 s counts as
  // 0.04, so each barrel keeps the weapon's own rate.
  GAM_Measured(PROF_MOUNTED_WEAPON_TICK,
               [&] { weapon->DoTick(dt * static_cast<float>(barrels.size()), true, &input); });
  if (barrels.size() < 2 || !switches_barrel || weapon->CanShoot() != WEAP_READY) return;
  NextBarrel();
  switches_barrel = false;
}

void c_GM_mwp::TickSound(float dt) {
  constexpr float LEAST_TURN = 0.00001f;
  const bool turns = std::fabs(pitch - sound_pitch) > LEAST_TURN || std::fabs(yaw - sound_yaw) > LEAST_TURN;
  if (turns) {
    sound_pitch = pitch;
    sound_yaw = yaw;
  }
  turn_level = std::clamp(turn_level + (turns ? dt : -dt), 0.0f, TURN_LEVEL_MOST);
  // The block is shared by the gun and the playing sound, one reference each. Below two, the sound
  // has let go.
  if (sound && sound->refs < 2) return ReleaseSound();  // the sound has ended
  const bool starts = !sound && turn_level > TURN_LEVEL_HEARD;
  if (starts) sound = static_cast<s_SND_SharedSrc*>(malloc(sizeof *sound));
  // Place and level are written afresh each tick; the two references are still right, as fewer
  // were ruled out above. A turn level of 0.15 gives a volume of 0.25, and 0.3 or more gives 1.
  if (!sound) return;
  *sound = {2, GM_PartPos(yaw_nod), std::clamp((turn_level - 0.1f) * 5, 0.0f, 1.0f)};
  if (!starts) return;
  const c_GM_vehicle* const carrier = on_vehicle ? GM_vehicles.FindBySeatMwp(this) : nullptr;
  c_SNDEXT_SectorPtr* const carried = carrier ? carrier->sound_walker : nullptr;
  c_SNDEXT_SectorPtr* const sector = carried ? carried : SNDEXT_CreateSectorPtrStatic(&sound->pos);
  SNDS_PlaySound(nullptr, turn_sound, COM_SndCtrl_Create(sound, SND_CTRL_SHARED, 0), SND_CTRL_SHARED, this,
                 TURN_SOUND_FLAGS, sector, 0);
  // The vehicle's sector pointer is only borrowed; one that was made here is given up after the
  // sound has been started with it.
  if (!carried) sector->Release();
}

void c_GM_mwp::ReleaseSound() {
  if (!sound) return;
  sound->level = 0;  // ends it, if it still plays
  // Whoever lets go last frees the block, which is why it comes from malloc.
  if (--sound->refs <= 0) free(sound);
  sound = nullptr;
}

// ---- saved games ----

namespace {

// `with_weapon` gets its turn where the weapon's own part stands.
void LayoutSaved(const auto& io, c_GM_mwp& g, auto with_weapon) {
  io(NAMED(g.on_vehicle, g.placed, g.placed_weapon, g.flags, g.script_values, g.id));
  io.Nod(NAMED(g.nod, g.base, g.pitch_nod, g.yaw_nod, g.direction_nod, g.camera_nod, g.use_nod));
  io.CountAhead();
  io(NAMED(g.barrel, g.switches_barrel));
  io.Each(NAMED(g.barrels), [&](c_GM_mwp::s_Barrel& b) { io.Nod(NAMED(b.nod)); });
  io.Nod(NAMED(g.entry_nod));
  io(NAMED(g.use_radius, g.use_distance, g.yaw_min, g.yaw_max, g.pitch_min, g.pitch_max, g.sensitivity));
  io(NAMED(g.more_values));
  io.Along("flashes", g.barrels, [&](c_GM_mwp::s_Barrel& b) {
    io.Nod(NAMED(b.flash));
    io(NAMED(b.time, b.length, b.rotation));
  });
  io(NAMED(g.weapon_type, g.pitch_speed, g.yaw_speed, g.flash_rotation, g.pitch, g.yaw, g.death_time, g.anim_folder));
  // Stands after weapon_type and the barrels, because on loading the callback needs both to make
  // the weapon. Moving it would also change the saved layout.
  io.Record("weapon", with_weapon);
  io(NAMED(g.first_pitch_rot, g.first_yaw_rot, g.sound_pitch, g.sound_yaw, g.turn_sound));
  io(NAMED(g.heat, g.heat_per_shot, g.cooling, g.overheated, g.barrel_length, g.placed_rounds));
}

// A gun without a weapon has a weapon's part in the block all the same.
template <class F>
void WithWeapon(c_weap* weapon, F use) {
  // The spare weapon writes or reads the same part, so the fields after it are found in their
  // place.
  if (weapon) return use(weapon);
  c_tweap no_type;
  c_weap* const spare = new c_weap;
  spare->type = &no_type;
  use(spare);
  spare->Release();
}

}  // namespace

void c_GM_mwp::Save(const s_SAV_Writer& out) const {
  LayoutSaved(s_SAV_NodWriter{out}, const_cast<c_GM_mwp&>(*this),
              [&] { WithWeapon(weapon, [&](c_weap* w) { w->Save(out); }); });
}

void c_GM_mwp::Load(const s_SAV_Reader& in) {
  LayoutSaved(s_SAV_NodReader{in}, *this, [&] {
    // The count and the index come from the save. NextBarrel divides by the one and OnShot indexes
    // with the other, so both are brought into range first.
    barrels.resize(std::clamp<size_t>(barrels.size(), 1, MWP_BARRELS));
    if (barrel >= barrels.size()) barrel = 0;
    MakeWeapon();
    WithWeapon(weapon, [&](c_weap* w) { w->Load(in); });
  });
  // The use direction and the animations aren't in the save; they are made again from the node and
  // folder just read.
  MeasureUseDirection();
  LoadAnims();
  // One that nobody has turned yet stands as its model does.
  if (pitch != (pitch_min + pitch_max) / 2 || yaw != (yaw_min + yaw_max) / 2) ApplyAngles();
}
