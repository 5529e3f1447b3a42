// Shots: what a weapon fires becomes a record, which is traced here and handed on.
#include <algorithm>
#include <cmath>
#include <span>

#include "base/format.h"
#include "base/random.h"
#include "engine/physics/bodies.h"
#include "engine/render/effects.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/ai/agent.h"
#include "game/ai/alerts.h"
#include "game/ai/groups.h"
#include "game/characters/damage/hit.h"
#include "game/characters/player.h"
#include "game/characters/record/one_life.h"
#include "game/core/measured.h"
#include "game/core/messages/layouts.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/core/view.h"
#include "game/level/level.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/glass.h"
#include "game/level/physics/line_collide.h"
#include "game/players/player.h"
#include "game/players/referee.h"
#include "game/players/remote_state.h"
#include "game/players/who_plays.h"
#include "game/weapons/blood.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr u32 PASSES = 5;  // of one segment: ricochets and friends on the way
constexpr u32 QUERY_HITS = 32, VICTIMS = 64, CORNERS = 4;
constexpr float UNLIMITED = 1e9f;
constexpr float END = 0.02f;  // metres that are not worth a further look

s_CRT_Rand stain_dice;  // of their own: blood, which one may switch off, must not change what the game rolls

struct s_Victim {
  s_GM_ShotHit hit;
  float distance = 0;  // along the path
  c_Vector3 direction;
  bool recorded = false;  // by the client that fired
};

// A mounted gun comes before the gun of a vehicle seat, and both before the weapon in hand. 0
// means that there is none.
u32 GetWeaponId(const c_GM_player* shooter) {
  if (shooter->link.type == PL_LINK_GUN) return shooter->link.gun->weapon_type;
  if (const s_GM_veh_seat* const seat = shooter->link.GetSeat(); seat && seat->gun) return seat->gun->weapon_type;
  const c_weap* const weapon = shooter->GetCurWeapon();
  return weapon ? weapon->type->id : 0;
}

// The event is compared by its address, so FindShotEvent has to point into the batches of this
// type. No event gives no batch.
const s_GM_WeapBatch* FindBatch(const c_tweap& type, const s_GM_ShotHead& head) {
  const s_GM_ShotEvent* const event = type.FindShotEvent(head.missile, head.has_sound);
  for (const s_GM_WeapBatch& batch : type.batches)
    for (const s_GM_ShotEvent& shot : batch.shots)
      if (&shot == event) return &batch;
  return nullptr;
}

// One shot on its way.
class c_Trace {
 public:
  // The record and its head are held by reference and must outlive the trace. The options are a
  // copy, because FlyOn adds to them on the way.
  c_Trace(const s_GM_shot& record, s_GM_shot* output, u32 what, s_GM_ShotReport* answer)
      : in(record), out(output), options(what), report(answer), head(record.head) {}
  bool Run();

 private:
  struct s_Leg {  // what one straight line has come to
    float length;
    bool stopped = false, spared = false;
  };

  bool Has(u32 option) const { return options & option; }
  bool ReadHead();
  void Announce();
  void CountShot() const;
  bool Explodes(const c_Vector3& at) const;
  bool ReadItems();  // false: the record has no end
  void ReadHit(const s_GM_ShotItem& item);
  void Segment(const s_GM_ShotPoint& to, bool last, bool is_point = true);
  void FlyOn();
  void Pass();
  s_Leg MeetAll(const s_GAM_COL_LineCollide& query);
  u32 GetQueryFlags() const;
  bool IsSpared(const s_COM_COL_info_col& hit) const;
  void Meet(const s_COM_COL_info_col& hit, float length);
  void MeetObject(s_NOD* object, const s_COM_COL_info_col& hit, const c_Vector3& at);
  void PushObject(s_NOD* object, const c_Vector3& at) const;
  void MeetPlayer(c_GM_player* victim, const s_COM_COL_info_col& hit, const c_Vector3& at, float at_distance);
  void ShowPlayerHit(c_GM_player* victim, u32 part, const c_Vector3& at) const;
  void Hear(float length);
  void Write(const s_GM_ShotItem& item);
  void WritePoint(e_GM_ShotTag tag, const c_Vector3& at);
  void AddPoint(const c_Vector3& at);
  void AddVictim(const s_Victim& victim);
  void MakeTracer() const;
  void DealDamage();

  const s_GM_shot& in;
  s_GM_shot* out;
  u32 options;
  s_GM_ShotReport* report;
  const s_GM_ShotHead& head;
  const s_GM_MissileType* missile = nullptr;
  c_GM_player* shooter = nullptr;

  c_Vector3 point, direction;
  float distance = 0;                           // flown so far
  float length = 0;                             // left of the segment
  float range = UNLIMITED, energy = UNLIMITED;  // left
  float start_energy = UNLIMITED;
  const void* ignored = nullptr;
  s_GM_ShotSurfaces surfaces;
  bool written = false;  // the end of the segment
  bool traced = false;
  c_Vector3 corners[CORNERS + 2];
  u32 corner_count = 0;
  s_Victim victims[VICTIMS];
  u32 victim_count = 0;
  float cut_at = UNLIMITED;  // a recorded path ends here already
};

// Damage waits until the whole path is known, since a later segment may still set cut_at and so
// rule out recorded hits behind it. The closing item at the end is dropped by Write if the output
// already has its last one.
bool c_Trace::Run() {
  if (!ReadHead()) return false;
  Announce();
  // What a script throws is announced, but has no path to trace, and the output stays untouched.
  if (missile->speed != 0) return true;
  if (out) out->head = head;
  const bool complete = ReadItems();
  AddPoint(point);
  if (traced && head.tracer && missile->trace && Has(SHOT_O_TRACER)) MakeTracer();
  DealDamage();
  Write({.tag = SHOT_CLOSED});
  return complete;
}

// An id that belongs to no player refuses the record. Id 0 is a shot by nobody, and a player
// without a character leaves shooter null as well, which the later steps have to allow for.
bool c_Trace::ReadHead() {
  if (report) report->head = head;
  if (head.shooter) {
    if (!GNT_players->FindPlayer(head.shooter)) return false;
    shooter = GNT_players->FindGMPlayer(head.shooter);
  }
  missile = GM_weapons.GetMissileType(head.missile);
  point = head.start;
  // Keeps the shot from hitting the one who fires it, as it starts close to him.
  ignored = shooter;
  AddPoint(point);
  return missile != nullptr;
}

void c_Trace::Announce() {
  if (!shooter) return;
  if (Has(SHOT_O_STATISTICS) && shooter->IsHuman()) CountShot();
  GNT_EndProtection(head.shooter);
  if (Has(SHOT_O_SHOW_WEAPON)) shooter->ApplyWeaponEvent(head.missile, head.start, head.has_sound, head.first_event);
  const c_tweap* const type = GM_weapons.GetTweap(GetWeaponId(shooter));
  if (!Has(SHOT_O_HEARING) || !type) return;
  // The distance at which a shot is heard belongs to its batch, so a shot without one alerts
  // nobody here.
  if (const s_GM_WeapBatch* const batch = FindBatch(*type, head))
    AlertByShot(head.start, batch->hear_distance, shooter);
}

void c_Trace::CountShot() const {
  GNT_CountFor(head.shooter, "shots", false);
  // Aimed shots are counted apart: weapon 7 goes to "shotswa7" with an aim weight above 0.5, else
  // to "shotsw7".
  const char* const key = shooter->aim.weight > 0.5f ? "shotswa%d" : "shotsw%d";
  GNT_CountFor(head.shooter, FMT_Text(key, GetWeaponId(shooter)).c_str(), false);
}

// The cheat holds for the player's own shots.
bool c_Trace::Explodes(const c_Vector3& at) const {
  return shooter && shooter->IsLocalHuman() && GM_weapons.ImpactExplosion(at);
}

// ---- the record ----

bool c_Trace::ReadItems() {
  for (const s_GM_ShotItem& item : in.items) {
    switch (item.tag) {
      case SHOT_HIT:
      case SHOT_LAST_HIT:
        ReadHit(item);
        break;
      case SHOT_POINT:
      case SHOT_END:
      case SHOT_OBJECT:
        Segment(item.to, item.IsLast());
        // Whatever the record says behind a movable object is dropped, because FlyOn traces the
        // rest itself. If the shot has already ended before the object, there is nothing to go on
        // with.
        if (item.tag == SHOT_OBJECT && range > 0) {
          FlyOn();
          return true;
        }
        break;
      case SHOT_ENERGY:
        // The start energy is kept beside the running one, as MeetPlayer scales damage by the
        // share that is left. This item has to come before the segments that it is meant for.
        energy = start_energy = item.energy;
        range = item.range;
        if (Has(SHOT_O_WRITE_ENERGY)) Write(item);
        break;
      case SHOT_CLOSED:
        return false;
    }
    // A shot that was stopped early ignores the remaining items, yet the record counts as
    // complete.
    if (range <= 0) break;
  }
  return true;
}

void c_Trace::ReadHit(const s_GM_ShotItem& item) {
  const bool last = item.IsLast();
  const s_GM_ShotPoint to{item.hit.point, item.to.surfaces};
  s_Victim victim;
  victim.hit = item.hit;
  victim.distance = distance + point.Dist(to.point);  // where the client has met him, however far the shot gets here
  // The distance above must be taken first, since this call moves point and distance on. A hit
  // that is not the last one is no corner of the path, so no point is written for it.
  Segment(to, last, last);
  // The comparison is negated so that a damage that is not a number is refused too.
  if (!(victim.hit.damage > 0) || victim.hit.part >= PL_PARTS || !Has(SHOT_O_DAMAGE)) return;
  victim.direction = direction;
  victim.recorded = true;
  AddVictim(victim);
  GNT_TellBlood(head.shooter, victim.hit.victim, victim.hit.point, direction);
}

// ---- the way ----

void c_Trace::Segment(const s_GM_ShotPoint& to, bool last, bool is_point) {
  const c_Vector3 way = to.point - point;
  length = way.Length();
  // A segment without length keeps the former direction, and so avoids a division by zero.
  if (length > 0) direction = way * (1 / length);
  // The end of the last segment is the end of the shot: with the range equal to its length both
  // reach 0 together, and Pass then writes the end point.
  if (last) range = length;
  const bool recorded = !Has(SHOT_O_TRACE);
  // A recorded segment brings its surfaces along, and they choose what is searched. A traced one
  // starts with none and collects them in Meet and MeetObject.
  surfaces = recorded ? to.surfaces : s_GM_ShotSurfaces{};
  written = false;
  // A pass ends early at a ricochet or a spared friend, and the next one goes on from there. What
  // is left after five passes is not flown.
  for (u32 pass = 0; pass < PASSES && length > 0; pass++) Pass();
  if (!recorded || !is_point) return;
  if (out && !written) WritePoint(last ? SHOT_END : SHOT_POINT, point);
  AddPoint(point);
}

// The shot is traced here from a movable object on: that may stand elsewhere than on the client's machine.
void c_Trace::FlyOn() {
  // The hits that follow in the record are no longer read, so a machine that deals damage has to
  // look for players itself.
  if (Has(SHOT_O_DAMAGE)) options |= SHOT_O_PLAYERS;
  options |= SHOT_O_TRACE;
  // The range is still unlimited if the record had no energy item, so the missile's own range caps
  // it.
  range = std::min(range, missile->range);
  Segment({point + direction * range, {}}, true);
}

u32 c_Trace::GetQueryFlags() const {
  u32 flags = 0;
  const u32 synchronised = Has(SHOT_O_SYNC_OBJECTS) ? u32{COLF_PHYSICS_SYNC} : 0;
  if (Has(SHOT_O_PLAYERS)) flags |= COLF_PLAYERS;
  if (Has(SHOT_O_TRACE)) flags |= COLF_GEOMETRY | COLF_PHYSICS | COLF_WATER;
  // Without the replay option the recorded surfaces do not count. SHOT_SERVER_REPLAY, for example,
  // has no trace and no players either, so it asks for COLF_PHYSICS_SYNC alone.
  if (!Has(SHOT_O_REPLAY)) return flags | synchronised;
  if (surfaces.scene) flags |= COLF_GEOMETRY;
  if (surfaces.water) flags |= COLF_WATER;
  if (surfaces.object) flags |= COLF_PHYSICS | synchronised;
  return flags;
}

// Meets the results in their order, which has to be that along the line: a spared friend ends the
// leg, and nothing behind him is met in this pass. The next pass starts at his place, ignores him
// and has the energy that the shot had there.
c_Trace::s_Leg c_Trace::MeetAll(const s_GAM_COL_LineCollide& query) {
  for (const s_COM_COL_info_col& hit : std::span(query.results, query.count)) {
    if (!IsSpared(hit)) {
      Meet(hit, query.segment->Length());
      continue;
    }
    // The shot never met him: from here on it goes as if he were not there.
    ignored = hit.player;
    energy = hit.budget;
    return {.length = hit.factor * length, .spared = true};
  }
  // In a replay the record says where the shot ends, so nothing found here stops it.
  if (Has(SHOT_O_REPLAY)) return {length};
  if (query.budget > 0) energy = query.budget;
  const s_COM_COL_info_col& last = query.results[query.count - 1];
  // The last result decides. If the shot does not pass it, a factor of 0.25 on 20 metres ends the
  // leg after 5.
  return last.passes ? s_Leg{length} : s_Leg{.length = std::min(last.factor * length, length), .stopped = true};
}

// One straight line: to the end of the segment, to what stops the shot, or to where it changes its way.
void c_Trace::Pass() {
  traced = true;
  const c_Vector3 from = point;
  // A replay looks one centimetre further, so that a surface right at the recorded end is still
  // crossed.
  const c_Vector3 line = direction * (Has(SHOT_O_REPLAY) ? length + 0.01f : length);
  s_COM_COL_info_col hits[QUERY_HITS];
  s_GAM_COL_LineCollide query;
  query.flags = GetQueryFlags();
  query.start = &from;
  query.segment = &line;
  query.ignore = ignored;
  query.missile_group = missile->group;
  query.budget = energy;
  query.results = hits;
  query.capacity = QUERY_HITS;
  int met = 0;
  if (query.flags) GAM_Measured(PROF_SHOT_COLLISIONS, [&] { met = GAM_COL_GetLineCollide(&query); });
  const s_Leg leg = met ? MeetAll(query) : s_Leg{length};
  // Only a traced shot turns here. A recorded path has its bends as points of its own.
  const bool turns = leg.stopped && query.ricochet && Has(SHOT_O_TRACE);
  // Has to come before point moves on, because Hear takes it as the start of the leg.
  Hear(leg.length);
  point = from + direction * leg.length;
  distance += leg.length;
  range -= leg.length;
  length -= leg.length;
  // Rests of up to 2 centimetres count as nothing, so 0.015 metres do not cost another pass.
  if (range <= END) range = 0;
  if (length <= END) length = 0;
  if (turns) {
    AddPoint(point);
    direction = query.ricochet_direction;
    // After a ricochet the old end of the segment means nothing, and all the range that is left
    // goes the new way.
    length = range;
  } else if (leg.stopped) {
    // Something here stopped a shot that went on in the record. DealDamage compares the recorded
    // hits with this distance.
    if (!Has(SHOT_O_TRACE)) cut_at = distance;
    range = length = 0;
  }
  // A spared friend leaves no point in the output, as the path goes straight on through him.
  if (!out || leg.spared) return;
  if (range == 0) {
    WritePoint(SHOT_END, point);
  } else if (Has(SHOT_O_TRACE) && (turns || surfaces.scene || surfaces.water || surfaces.object)) {
    WritePoint(SHOT_POINT, point);
  }
}

// What others near the shot's way notice of it.
void c_Trace::Hear(float travelled) {
  const c_Vector3 way = direction * travelled, end = point + way;
  if (Has(SHOT_O_FLYBY)) {
    const c_PROF3_Scope measured(PROF_SHOT_FLYBY);
    GM_weapons.FlyBySound(point, way, shooter);
    // About three legs in ten get this effect.
    if (crt_rand() % 10 < 3) GM_weapons.NearMissEffect(static_cast<u32>(missile->group), point, end);
  }
  if (!Has(SHOT_O_ALERT) || !shooter) return;
  const c_PROF3_Scope measured(PROF_SHOT_ALERTS);
  // The call alerts the group in any case; only if it finds no enemy near the line do the
  // shooter's friends complain.
  if (shooter->IsLocalHuman() && !GM_weapons.AlertGroupNearLine(shooter, point, end))
    GM_weapons.FriendlyFireSpeech(shooter, point, end);
  AlertNearShotLine(&point, &way, shooter);
  const c_weap* const weapon = shooter->GetCurWeapon();
  c_GM_AiGroup* const group = shooter->GetAIGroup();
  if (group && weapon && (weapon->type->flags & WTF_LOUD)) group->stealth_mode = 0;
}

// ---- what it meets ----

bool c_Trace::IsSpared(const s_COM_COL_info_col& hit) const {
  // Only a shooter with AI spares anybody, and not if his flags allow friendly hits. Shots of
  // humans and of nobody meet everyone.
  if (hit.kind != GAM_COL_HIT_PLAYER || !shooter || !shooter->ai || (shooter->ai->props.flags & AI_PROP_FRIENDLY_HITS))
    return false;
  return !static_cast<const c_GM_player*>(hit.player)->IsEnemy(shooter);
}

void c_Trace::Meet(const s_COM_COL_info_col& hit, float line) {
  // The factor is a share of the line that was searched, which is longer than the segment in a
  // replay. That is why the line's own length is passed in.
  const c_Vector3 at = point + direction * (hit.factor * line);
  switch (hit.kind) {
    case GAM_COL_HIT_GEOMETRY:
    case GAM_COL_HIT_WATER:
      (hit.kind == GAM_COL_HIT_WATER ? surfaces.water : surfaces.scene) = true;
      if (Has(SHOT_O_IMPACTS) && !Explodes(at))
        GAM_Measured(PROF_SHOT_IMPACTS, [&] { GM_weapons.ImpactEffect(at, *missile, hit.face); });
      break;
    case GAM_COL_HIT_PHYSICS:
      MeetObject(hit.nod, hit, at);
      break;
    case GAM_COL_HIT_PLAYER:
      if (hit.part >= 0) MeetPlayer(static_cast<c_GM_player*>(hit.player), hit, at, distance + hit.factor * line);
      break;
  }
}

void c_Trace::MeetObject(s_NOD* object, const s_COM_COL_info_col& hit, const c_Vector3& at) {
  const bool synchronised = object->phs && (object->phs->flags & PHS_SYNC);
  // The first case that fits decides. Synchronised objects have an option of their own; of the
  // rest, those kept by the server react wherever objects are pushed, a dedicated server leaves
  // the others alone, and elsewhere they react if far objects are included or the camera is near.
  const bool reacts = synchronised                      ? Has(SHOT_O_PUSH_SYNC_OBJECTS)
                      : !Has(SHOT_O_PUSH_OBJECTS)       ? false
                      : GAM_DSTR_IsKeptByServer(object) ? true
                      : GNT_game.dedicated              ? false
                      : Has(SHOT_O_PUSH_FAR_OBJECTS)    ? true
                                                        : GM_weapons.IsNearCamera(object, NEAR_SHOT);
  if (Has(SHOT_O_OBJECT_IMPACTS) && !GNT_game.dedicated && !Explodes(at)) {
    const u32 group = static_cast<u32>(missile->group);
    GM_weapons.ObjectImpactEffect(object, at, *missile, hit.normal,
                                  hit.groups && group < COLMAT_GROUPS ? &hit.groups[group] : nullptr);
  }
  if (reacts) PushObject(object, at);
  if (GAM_DSTR_IsGlass(object)) surfaces.object = true;  // else those who replay the shot would not look for it
  // An object with neither synchronisation nor mass is noted as a surface only. Any other is
  // written as an item of its own, from which a reader traces the shot anew.
  if (!synchronised && !(object->phs && object->phs->mass > 0)) {
    surfaces.object = true;
  } else if (out && Has(SHOT_O_WRITE_OBJECTS)) {
    WritePoint(SHOT_OBJECT, at);
  }
}

void c_Trace::PushObject(s_NOD* object, const c_Vector3& at) const {
  const c_PROF3_Scope measured(PROF_SHOT_OBJECTS);
  const c_Vector3 impulse = direction * missile->moment;
  const s_BES_PHS_init* const design = object->phs;
  const bool pane = design && !design->glass.empty();
  // Glass is not pushed but reported to the destructibles. A pane gives two events: first its
  // breaking, with the object as the fragment, then a hit with the object as the pane and no
  // fragment.
  if (GM_level.destructibles && GAM_DSTR_IsGlass(object)) {
    s_GAM_DSTR_Event event;
    event.point = at;
    event.push = impulse;
    COM_Tesmor_GetState(object, &event.state);
    event.fragment = object;
    event.kind = pane ? DSTR_BREAK_PANE : DSTR_HIT;
    GM_level.destructibles->AddEvent(event);
    if (pane) {
      event.kind = DSTR_HIT;
      event.pane = object;
      event.fragment = nullptr;
      GM_level.destructibles->AddEvent(event);
    }
  } else if (design && missile->moment * 10 > design->mass) {
    // Heavy objects stay put: a moment of 5 moves only what has a mass below 50.
    COM_Tesmor_ApplyExternalImpulse(object, &impulse, &at);
  }
  // The script may belong to a parent of the object, and it hears of the hit even if nothing was
  // pushed.
  s_NOD* const scripted = BES_NOD_FindParentScript(object);
  if (!scripted || !(scripted->obj_script->flags & OSF_SHOT_HITS)) return;
  s_GAM_ShotHit hit;
  hit.scripted = scripted;
  hit.nod = object;
  hit.point = at;
  hit.direction = direction;
  hit.missile = head.missile;
  hit.shooter = shooter ? shooter->gnt_player : nullptr;
  GAM_obj_events.AddShotHit(hit);
}

void c_Trace::MeetPlayer(c_GM_player* victim, const s_COM_COL_info_col& hit, const c_Vector3& at, float at_distance) {
  s_Victim met;
  met.hit.victim = victim->GetNetID();
  met.hit.part = static_cast<u32>(hit.part);
  met.hit.missile = head.missile;
  met.hit.weapon = shooter ? GetWeaponId(shooter) : 0;
  met.hit.point = at;
  met.distance = at_distance;
  met.direction = direction;
  // The dead keep a damage of 0, so their hits are not written, though blood can still show. For
  // the living, 30 left of a start energy of 40 gives 0.75 of the damage at that distance; a start
  // energy of 0 gives none.
  if (victim->GetPhase() != e_GM_pl_phase::dead)
    met.hit.damage = missile->GetDamage(at_distance, start_energy > 0 ? hit.budget / start_energy : 0);
  if (Has(SHOT_O_WRITE_HITS) && met.hit.damage > 0)
    Write({.tag = hit.passes ? SHOT_HIT : SHOT_LAST_HIT, .to = {at, surfaces}, .hit = met.hit});
  if (Has(SHOT_O_DAMAGE)) AddVictim(met);
  if (Has(SHOT_O_BLOOD) && OPT_IsOn("opt.gen.gore")) ShowPlayerHit(victim, met.hit.part, at);
}

void c_Trace::ShowPlayerHit(c_GM_player* victim, u32 part, const c_Vector3& at) const {
  const c_GM_player* const local = GNT_players->local_character;
  // Holds in single player only: somebody other than the local player has hit one who is not that
  // player's enemy. Such a hit leaves no stain.
  const bool friendly = !GNT_game.IsMultiplayer() && local && shooter != local && !victim->IsEnemy(local);
  GM_weapons.PlayerHitEffect(at, static_cast<u32>(missile->group), victim, part, friendly);
  Explodes(at);
  const c_PROF3_Scope measured(PROF_HIT_BLOOD);
  if (!friendly && GAM_BLOOD_CanAdd(at))
    COM_BLOODMNG_Add(&at, &direction, 0.2f + stain_dice.Symmetric(0.02f), 3, 0.1745f);
}

// ---- results ----

// Nothing follows the last item, and there is always room for that one.
void c_Trace::Write(const s_GM_ShotItem& item) {
  if (!out || (!out->items.empty() && out->items.back().IsLast())) return;
  // Of the 168 places ordinary items fill at most 167, which leaves one for the item that ends the
  // record.
  if (item.IsLast() || out->items.size() + 1 < s_GM_shot::ITEMS) out->items.push_back(item);
}

void c_Trace::WritePoint(e_GM_ShotTag tag, const c_Vector3& at) {
  Write({.tag = tag, .to = {at, surfaces}});
  // An object lies on the way and does not end the segment, so the surfaces found so far are kept
  // for the next point.
  if (tag == SHOT_OBJECT) return;
  written = true;
  if (Has(SHOT_O_TRACE)) surfaces = {};
}

void c_Trace::AddPoint(const c_Vector3& at) {
  // The end of a path is often added twice, by Segment or Pass and again by Run.
  if (corner_count && corners[corner_count - 1] == at) return;
  if (corner_count < std::size(corners)) corners[corner_count++] = at;
  if (report && report->point_count < s_GM_ShotReport::POINTS) report->points[report->point_count++] = at;
}

// The first hit on a player is the one that counts. This also keeps a recorded hit and one found
// after FlyOn from hurting him twice.
void c_Trace::AddVictim(const s_Victim& victim) {
  for (u32 i = 0; i < victim_count; i++)
    if (victims[i].hit.victim == victim.hit.victim) return;
  if (victim_count < VICTIMS) victims[victim_count++] = victim;
}

void c_Trace::MakeTracer() const {
  const s_GM_TracerStyle& style = GM_weapons.GetTracerSettings().styles[missile->trace];
  const auto value = [](float least, float more) { return least + GAM_FRand() * more; };
  s_GM_TracerPath path;
  path.count = corner_count;
  std::copy_n(corners, corner_count, path.points);
  path.own = shooter && shooter->IsLocalPlayer();
  path.half_width = value(style.half_width, style.half_width_range);
  path.speed = value(style.speed, style.speed_range);
  path.length = value(style.length, style.length_range);
  // A range of 0 would divide by zero, so 1 takes its place and adds nothing. An alpha of 200 with
  // a range of 100 gives 200 to 299, cut off at 255.
  const i32 alpha = std::clamp(style.alpha + crt_rand() % (style.alpha_range ? style.alpha_range : 1), 0, 255);
  path.colour = static_cast<u32>(alpha) << 24 | 0xFFFFFF;
  path.style = &style;
  GM_weapons.AddTracer(path);
}

void c_Trace::DealDamage() {
  c_GM_pl_life lives[VICTIMS];  // one's death may take the next one elsewhere
  for (u32 i = 0; i < victim_count; i++) lives[i] = c_GM_pl_life(GNT_players->FindGMPlayer(victims[i].hit.victim));
  for (u32 i = 0; i < victim_count; i++) {
    const s_Victim& victim = victims[i];
    // With the path cut at 12 metres, a recorded victim at 15 is left out, while one at 12.01 is
    // still hit. Victims found by this trace need no such test.
    if (victim.recorded && victim.distance > cut_at + END) continue;
    c_GM_player* const character = lives[i].Get();
    if (!character) continue;
    c_GM_player* const attacker = GNT_players->FindGMPlayer(head.shooter);
    s_GM_pl_hit hit;
    hit.attacker = attacker;
    hit.dir = victim.direction;
    hit.part = hit.zone = victim.hit.part;
    hit.weapon = victim.hit.weapon;
    hit.damage = victim.hit.damage;
    hit.force = missile->hit_impulse * 100;
    // An AI whose reaction is still pending has its damage scaled for the early shot.
    if (attacker && attacker->ai && attacker->ai->situation.reaction_pending)
      hit.damage *= attacker->ai->props.earlyShotDamage;
    if (Has(SHOT_O_STATISTICS)) {
      if (character->IsHuman()) GNT_CountFor(victim.hit.victim, "hitsreceived", true);
      if (attacker && attacker->IsHuman()) {
        const char* const key = attacker->aim.weight > 0.5f ? "hitscausedwa%d" : "hitscausedw%d";
        GNT_CountFor(head.shooter, "hitscaused", true);
        GNT_CountFor(head.shooter, FMT_Text(key, hit.weapon).c_str(), true);
      }
    }
    if (report && report->victim_count < s_GM_ShotReport::VICTIMS)
      report->victims[report->victim_count++] = victim.hit.victim;
    character->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
  }
}

}  // namespace

// At 20 metres a damage of 50 with a factor of 0.8 falls to 50 * 0.8 * 0.8 = 32, and half the
// energy makes that 16.
float s_GM_MissileType::GetDamage(float distance, float energy_share) const {
  return damage * std::pow(damage_factor, distance * 0.1f) * energy_share;
}

template <class IO>
static void Layout(IO& io, s_GM_ShotItem& item) {
  io.Bits(item.tag, 3);
  // A last hit has its point in the hit itself, so only the surfaces are sent beside it. They come
  // first, for reader and writer alike.
  if (item.tag == SHOT_LAST_HIT) Layout(io, item.to.surfaces);
  if (item.tag == SHOT_HIT || item.tag == SHOT_LAST_HIT) Layout(io, item.hit);
  if (item.tag == SHOT_POINT || item.tag == SHOT_END || item.tag == SHOT_OBJECT) Layout(io, item.to);
  if (item.tag == SHOT_ENERGY) {
    io.Packed(item.energy);
    io.Packed(item.range);
  }
}

template <class IO>
void Layout(IO& io, s_GM_shot& shot) {
  Layout(io, shot.head);
  // No count is sent: the reader goes on until an item says that it is the last. A record must
  // therefore end with such an item before it is written.
  if constexpr (IO::reading) {
    while (s_GM_ShotItem* const item = GNT_NextEntry(io, shot.items))
      if (Layout(io, *item); item->IsLast()) return;
  } else {
    for (s_GM_ShotItem& item : shot.items) Layout(io, item);
  }
}
GNT_LAYOUT_OF(s_GM_shot);

// Asks beforehand what ReadHead will need, a known missile type and a shooter who is a player or
// nobody, and also rules out what scripts throw.
bool c_GM_WeapSystem::IsShot(const s_GM_ShotHead& head) const {
  const s_GM_MissileType* const missile = GetMissileType(head.missile);
  return missile && missile->speed == 0 && (!head.shooter || (GNT_players->FindPlayer(head.shooter)));
}

bool c_GM_WeapSystem::ProcessShot(const s_GM_shot& in, s_GM_shot* out, u32 options, s_GM_ShotReport* report) {
  const c_PROF3_Scope measured(PROF_SHOTS);
  return c_Trace(in, out, options, report).Run();
}

void c_GM_WeapSystem::SendShot(const s_GM_ShotRequest& request) {
  const s_GM_MissileType* const missile = GetMissileType(request.missile);
  if (!missile || missile->speed != 0 || !GNT_game.IsRunning()) return;
  s_GM_shot fired;
  s_GM_ShotHead& head = fired.head;
  head.shooter = request.shooter ? request.shooter->GetNetID() : 0;
  head.missile = request.missile;
  head.has_sound = request.has_sound;
  head.first_event = request.first_event;
  head.tracer = request.tracer;
  head.start = request.start;
  // Shots reach at most a tenth beyond the view limit, however far the missile type could go.
  const float range = std::min(missile->range, GAM_GetViewLimit() * 1.1f);
  // A piercing of 10 with a range of 5 gives energies from 10 to 15.
  const float energy = missile->piercing + GAM_FRand() * missile->piercing_range;
  fired.items.push_back({.tag = SHOT_ENERGY, .energy = energy, .range = range});
  fired.items.push_back({.tag = SHOT_END, .to = {request.start + request.direction * range, {}}});

  // The shot is traced with the numbers that other machines will get.
  u8 bytes[64] = {};
  s_GNT_BitStream packed(bytes, sizeof bytes);
  GNT_Write(&packed, fired);
  // Back to the start, so that the same bits are read that were just written.
  packed.position = 0;
  s_GM_shot shot;
  if (!GNT_Read(&packed, &shot)) return;
  // Alone, this machine sees to effects and damage at once and needs no record of the result.
  if (!GNT_game.IsMultiplayer()) return void(ProcessShot(shot, nullptr, SHOT_SINGLE));
  s_GM_shot traced;
  // Neither of these option sets deals damage; that is left to the replay of the record that is
  // sent below.
  if (!ProcessShot(shot, &traced, GNT_game.dedicated ? SHOT_FIRING_SERVER : SHOT_FIRING_CLIENT)) return;
  const c_GNT_player* const player = request.shooter ? request.shooter->gnt_player : nullptr;
  if (player && player->sender && GNT_game.IsMpClient()) player->sender->TellBeforeShot();
  GNT_SendToServer(CLN_MISSILE, traced);
}
