// Everything that hurts or heals a character.
#include <algorithm>
#include <span>
#include <utility>

#include "base/random.h"
#include "engine/scene/node.h"
#include "engine/skeleton/pose.h"
#include "game/ai/agent.h"
#include "game/ai/alerts.h"
#include "game/ai/groups.h"
#include "game/ai/hideout.h"
#include "game/ai/level/dangers.h"
#include "game/characters/damage/hit.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/characters/record/input.h"
#include "game/characters/record/one_life.h"
#include "game/characters/speech/cries.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/heartbeat.h"
#include "game/characters/speech/speech.h"
#include "game/core/game_flow.h"
#include "game/core/messages/sending.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/settings.h"
#include "game/level/level.h"
#include "game/level/physics/tesmor.h"
#include "game/players/player.h"
#include "game/players/referee.h"
#include "game/players/who_plays.h"
#include "game/weapons/explosion.h"

namespace {

constexpr u32 SPEECH_BLAST = 3, SPEECH_SHOT_BY_PLAYER = 55;
constexpr u32 GOD_MODE_SOUND = 506;

// True implies that victim.ai exists, and ApplyFactors relies on that when it reads the mode of a
// friend's agent.
bool IsPlayersFriendlyFire(const c_GM_player& victim, const c_GM_player* attacker) {
  return !GNT_game.IsMultiplayer() && victim.ai && attacker && attacker->IsLocalHuman() && !victim.IsEnemy(attacker);
}

// Shows on the squad's list that one of the player's own men is down.
void ShowOnSquadList(c_GM_player* victim) {
  const c_GM_player* const commander = GNT_players->local_character;
  if (!victim->ai || !victim->ai->team_cmd.mode || !commander) return;
  if (commander->GetSide() == victim->GetSide() && commander->GetGroup() == victim->GetGroup())
    GM_hud.squad.AddHit(victim);
}

// Runs after the damage was taken off, since it judges by health at or below 0. Strike ends when
// this answers true, so no reaction, phase change or message follows. Kill doesn't get past it
// either.
bool IsSavedByGodMode(c_GM_player* victim) {
  if (!GM_rules.god_mode || GNT_game.IsMultiplayer() || !victim->IsLocalHuman() || victim->health.Now() > 0)
    return false;
  victim->health.Heal();
  victim->health.CloseWounds();
  GAM_HUD_PlaySound(GOD_MODE_SOUND);
  return true;
}

// Ends a coma at once after a hit that leaves nothing to save.
void EndHopelessComa(c_GM_player* victim, const s_GM_pl_hit& hit) {
  if (victim->GetPhase() != e_GM_pl_phase::coma) return;
  // PL_NO_BLEEDING spares him the test for severe hits, but not the end that comes to anybody
  // still linked to a vehicle or gun. With a full health of 100, the next step sets -101.
  const bool severe = hit.force > 300 || victim->health.Share() < -0.45f || hit.part == PL_PART_HEAD;
  if (victim->link.type != PL_LINK_NONE || (severe && !(victim->pl_flags & PL_NO_BLEEDING)))
    victim->health.Set(-(victim->health.Full() + 1));
}

c_GM_PL_script* GetScript(const c_GM_player& player) {
  return player.gnt_player ? player.gnt_player->info.script : nullptr;
}
c_GNT_player* GetNetPlayer(const c_GM_player* player) { return player ? player->gnt_player : nullptr; }

// Exists while a character is being struck: a mode's script that gives it another life at the news of its death has to
// wait until everybody has heard of that death.
struct s_Struck {
  // A counter and not a flag, because the guards nest: ApplyExplosion holds one while each
  // ApplyDamage inside it takes another.
  explicit s_Struck(c_GM_player* victim) : character(victim) { character->struck++; }
  ~s_Struck() { character->struck--; }
  s_Struck(const s_Struck&) = delete;
  s_Struck& operator=(const s_Struck&) = delete;

  c_GM_player* const character;
};

}  // namespace

// One blow on its way through the rules.
struct c_GM_player::s_Blow {
  c_GM_player* victim;
  // A copy, so Strike can weaken the force without touching the caller's hit.
  s_GM_pl_hit hit;
  u32 kind = 0;
  bool forced = false;  // a death that has been decided
  // Remembers the life in which the blow began. It is initialised from victim and so has to be
  // declared after it.
  const c_GM_pl_life life{victim};

  void Strike();
  float ApplyFactors();
  void React(float health_before) const;
  void CryOut() const;
  void Collect(bool was_alive, bool phase_changed) const;
  void ChangePhase();
  void Fall(bool team_kill);
  bool CreditKill(bool in_coma);

  float damage = 0;
  e_GM_pl_phase before{};
  bool by_friend = false;  // the player's own fire on a soldier of his side
  i32 score = 0;
};

// Takes one blow from the raw damage to the news of it. The order matters: health is final only
// after the PL_NO_BLEEDING, god mode and hopeless coma steps, and only then is the phase compared
// with the one before. Scripts called on the way may give him another life, hence the repeated
// questions to life.
void c_GM_player::s_Blow::Strike() {
  before = victim->GetPhase();
  if (before == e_GM_pl_phase::dead) return;
  damage = hit.use_alt ? hit.alt_damage : hit.damage;
  // Who lies in coma with PL_NO_BLEEDING loses nothing more unless the death is forced. The
  // player's fire on such a friend still counts at three tenths: damage 50 of 100 is reported as
  // 0.15.
  if (before == e_GM_pl_phase::coma && victim->pl_flags & PL_NO_BLEEDING && !forced) {
    if (IsPlayersFriendlyFire(*victim, hit.attacker) && damage > 0)
      GM_flow->AddFriendlyFire(damage / victim->health.Full() * 0.3f, victim);
    return;
  }
  // This looks at the kind and not at forced: a hit of kind PL_DAMAGE_FORCED that comes through
  // ApplyDamage passes protection, but still goes through the factors.
  if (kind != PL_DAMAGE_FORCED && GNT_IsProtected(*victim)) return;
  damage = ApplyFactors();
  if (!(damage > 0)) return;
  GNT_CountHit(*victim, hit, damage);

  const float health_before = victim->health.Now();
  victim->stamina.DrainStamina(damage, victim->health.Full());
  victim->health.Lose(damage);
  // However hard the hit, he ends at -1: 20 health less 500 damage gives -1, not -480. The smaller
  // force also counts in Die: 1000 becomes 350, which is below the 500 that throws a body.
  if (victim->health.Now() <= 0 && victim->pl_flags & PL_NO_BLEEDING && !forced) {
    victim->health.Set(-1);
    hit.force *= 0.35f;
    ShowOnSquadList(victim);
  }
  if (IsSavedByGodMode(victim)) return;
  React(health_before);
  EndHopelessComa(victim, hit);
  CryOut();

  const bool was_alive = before == e_GM_pl_phase::alive;
  const bool changed = victim->GetPhase() != before;
  // Collect has to come before ChangePhase: the first hit collected clears the pending score, and
  // CreditKill writes it afterwards.
  if (hit.silent)
    Collect(was_alive, changed);
  else
    victim->PainReaction(damage, hit.dir);
  if (changed) {
    ChangePhase();
  } else {
    if (c_GM_PL_script* const script = GetScript(*victim)) script->_Call_Pl_Hit(GetNetPlayer(hit.attacker));
    if (victim->ai && life.GoesOn()) victim->ai->OnDamaged(&hit);
  }
  // Sent last because it carries the score that CreditKill has found. After a new life has begun,
  // the health read here would belong to that one.
  if (!hit.silent && life.GoesOn())
    GNT_TellHit(*victim, {victim->health.Now(), damage, was_alive, changed, score, hit});
}

// What is left of the damage when it reaches the body; 0: nothing happens.
float c_GM_player::s_Blow::ApplyFactors() {
  c_GM_player* const attacker = hit.attacker;
  const bool own = attacker == victim;
  float d = damage;
  // Falls and drowning have their victim as attacker: no setting protects from them.
  if (!forced && attacker && !victim->IsEnemy(attacker) && (!own || kind == PL_DAMAGE_WEAPON))
    d *= GNT_GetFriendlyFireFactor();
  // Reported after the friendly fire factor but before the dealt, taken and wound factors, so the
  // share is not what the body finally loses.
  if (IsPlayersFriendlyFire(*victim, attacker) && d > 0) {
    by_friend = true;
    GM_flow->AddFriendlyFire(d / victim->health.Full(), victim);
  }
  if (attacker && !forced) d *= attacker->health.GetDealtFactor();
  // Part numbers beyond the last one count as the last.
  const u32 part = std::min(hit.part, PL_PARTS - 1);
  if (!forced) {
    // A friend who is at peace or led by a script doesn't get his taken factor when the player
    // shoots him.
    const bool careless = by_friend && (victim->ai->mode == AI_PEACE || victim->ai->mode == AI_SCRIPT);
    if (!careless) d *= victim->health.GetTakenFactor();
    d = victim->health.Wound(part, d);
  }
  // Written so that a negative value and NaN both become 0, at which Strike stops.
  return d > 0 ? d : 0;
}

void c_GM_player::s_Blow::React(float health_before) const {
  // True only for the hit that takes health from at or above the limit to below it. With 100 full,
  // 45 to 39 crosses the 0.4 limit, while 39 to 35 doesn't and, at 4 damage, gives no reaction.
  const auto crosses = [&](float share) {
    const float limit = victim->health.Full() * share;
    return health_before >= limit && victim->health.Now() < limit;
  };
  if (damage > victim->health.Full() * 0.1f || crosses(0.99f) || crosses(0.4f))
    victim->PlayHitReaction(hit.zone, hit.dir);
}

void c_GM_player::s_Blow::CryOut() const {
  // Silent hits come several at a time, so they bring a cry only once health is below zero.
  if (!hit.silent || victim->health.Now() < 0) GAM_CryOut(victim, damage);
  c_GM_player* const attacker = hit.attacker;
  if (attacker && attacker->IsLocalHuman() && victim->IsEnemy(attacker))
    GM_GenSpeech.PlayLater(SPEECH_SHOT_BY_PLAYER, victim, 0.6f + GAM_FRandSym(0.2f), attacker);
}

// Reported with the others of this frame.
void c_GM_player::s_Blow::Collect(bool was_alive, bool phase_changed) const {
  s_GM_pl_pendinghit& pending = victim->hits->pending;
  // A damage of 0 marks the record as empty. The first hit decides was_alive, a phase change stays
  // noted, damage adds up, and health and hit are those of the latest: 30 and then 20 give 50 with
  // the second one's direction.
  if (pending.damage == 0) {
    pending.was_alive = was_alive;
    pending.phase_changed = phase_changed;
    pending.score = 0;
  } else if (phase_changed) {
    pending.phase_changed = true;
  }
  pending.damage += damage;
  pending.health = victim->health.Now();
  pending.hit = hit;
}

void c_GM_player::s_Blow::ChangePhase() {
  c_GM_player* const attacker = hit.attacker;
  if (by_friend) GM_flow->OnFriendLost(victim);
  const bool dead = victim->GetPhase() == e_GM_pl_phase::dead;
  if (dead) GNT_CountDeath(*victim);
  // The fall was credited when the coma began, so a death out of it brings no second score,
  // dropped weapons or _Call_Pl_Killed.
  if (before == e_GM_pl_phase::coma) {
    victim->Die(&hit, true);
    return GNT_OnDeathInComa(*victim);
  }
  // CreditKill runs first because its answer decides whether weapons are dropped. The script comes
  // last, as it may give the victim another life.
  Fall(CreditKill(!dead));
  if (c_GM_PL_script* const script = GetScript(*victim)) script->_Call_Pl_Killed(GetNetPlayer(attacker));
}

// All that belongs to the life that ends: whoever has been given another one by now keeps his weapons and his feet.
void c_GM_player::s_Blow::Fall(bool team_kill) {
  if (!life.GoesOn()) return;
  if (victim->link.type == PL_LINK_NONE && !team_kill)
    victim->inventory.DropWeaponsOnDeath(victim->GetPhase() == e_GM_pl_phase::coma);
  c_Vector3 from;
  if (hit.attacker && hit.attacker->GetWorldHeadPos(&from)) AlertNearPlayerHit(victim, hit.attacker, &from);
  // Asked again because the alert just before runs other code. Die comes after the weapons are
  // dropped, since it releases what belongs to the living.
  if (life.GoesOn()) victim->Die(&hit, false);
}

// Points, statistics and the line that everybody reads. Answers whether it was the kill of a friend.
bool c_GM_player::s_Blow::CreditKill(bool in_coma) {
  c_GM_player* const killer = hit.attacker;
  // In multiplayer an excused kill is treated here like that of an enemy.
  if (killer && (victim->IsEnemy(killer) || (GNT_game.IsMultiplayer() && hit.excused))) {
    killer->KillRemark(victim, hit.weapon);
    if (c_GM_AiGroup* const group = killer->GetAIGroup()) group->OnMemberKill(victim);
  }
  // The remark and the news to the group happen outside a multiplayer server too, the rest only on
  // one. Elsewhere the answer is false, so Fall lets the weapons drop.
  if (!GNT_game.IsMpServer()) return false;

  const u32 killer_id = killer ? killer->GetNetID() : 0;
  // Kept twice: Strike sends score with a single hit, while FlushPendingHit sends the pending one
  // after a blast.
  score = victim->hits->pending.score = GNT_ScoreKill(*victim, hit, kind, in_coma);
  if (!hit.excused) GM_hud.ShowTeamKillPrompt(victim->GetNetID(), killer_id);
  // The head counts as a head shot only for a hit that isn't silent, so a blast that reaches the
  // head doesn't.
  victim->ReportKill(killer_id, hit.weapon, hit.excused, hit.part == PL_PART_HEAD && !hit.silent, score);

  return GNT_CountKill(*victim, hit);
}

void c_GM_player::ApplyDamage(const s_GM_pl_hit* hit, u32 kind) {
  const s_Struck struck(this);
  last_attacker = hit->attacker;
  s_Blow blow{this, *hit, kind};
  blow.Strike();
}

c_GM_pl_hits::c_GM_pl_hits() : hits(std::make_unique<s_GM_pl_hits>()) {}
c_GM_pl_hits::~c_GM_pl_hits() = default;
// Copies the contents and keeps the block where it is, so references to pending that are held
// while a hit is being dealt stay valid.
c_GM_pl_hits& c_GM_pl_hits::operator=(c_GM_pl_hits&& fresh) noexcept {
  *hits = *fresh.hits;  // a new life forgets them, but he may have got it while one of them is being dealt
  return *this;
}

// Forced blows skip protection, the factors, the wounds and the stop at -1. Health is still
// lowered by the given damage, so that has to be large enough, and 0 does nothing.
void c_GM_player::Kill(c_GM_player* attacker, u32 weapon, float damage) {
  constexpr bool FORCED = true;
  const s_Struck struck(this);
  s_GM_pl_hit hit;
  hit.attacker = attacker;
  hit.weapon = weapon;
  hit.damage = damage;
  s_Blow blow{this, hit, PL_DAMAGE_FORCED, FORCED};
  blow.Strike();
}

// Turns the collected silent hits into one reaction and one message, then empties the record by
// setting its damage to 0. The part becomes the body, since the sum belongs to several points.
void c_GM_player::FlushPendingHit(bool excused) {
  s_GM_pl_pendinghit& pending = hits->pending;
  if (pending.damage > 0) {
    if (pending.damage > health.Full() * 0.3f) GM_GenSpeech.Play(SPEECH_BLAST, this);
    PainReaction(pending.damage, pending.hit.dir);
    pending.hit.part = PL_PART_BODY;
    pending.hit.excused = excused;
    GNT_TellHit(*this, pending);
  }
  pending.damage = 0;
}

void c_GM_player::PainReaction(float damage, const c_Vector3& push) {
  // A weaker kick doesn't replace a stronger one: damage 40 gives 0.2, and a following 10 gives
  // only 0.05.
  if (const float kick = damage * 0.005f; view.pain_kick.time < kick) view.pain_kick.Start(kick);
  StartLookShock(damage);
  // Without a direction there is nothing to mark on the HUD, so a zero push is left out.
  if (IsLocalPlayer() && push.Length2() > 0) {
    GM_Heartbeat.AddPain(damage * 1.5f);
    GM_hud.hit_marks.Add(push, damage, view.yaw);
  }
  face.SetExpression(PL_FACE_PAIN, 0.5f, 0.1f);
}

void c_GM_player::PlayHitReaction(u32 zone, const c_Vector3& dir) {
  if (!ai || busy.IsBusy() || GetPhase() != e_GM_pl_phase::alive || !IsFreeToMove() || IsAIOnWayObject() ||
      anims.overlay_count || stance.now == PL_PRONE)
    return;
  u32 number;
  if (zone == 0) {
    c_Vector3 view;
    GetViewDir(&view);
    // A hit that travels the way he looks comes from behind.
    number = view.Dot(dir) > 0 ? ANIM_HIT_IN_BACK : ANIM_HIT_IN_CHEST;
  } else if (zone >= 2 && zone <= 5) {
    // Zones 2 to 5 are added to the number for the chest, so the animations of the limbs must keep
    // their places after it.
    number = ANIM_HIT_IN_CHEST + zone;  // arms and legs
  } else {
    return;
  }
  if (stance.now == PL_CROUCH) number += ANIM_PER_STANCE;
  if (c_ske_stream* const jerk = anims.FindAnim(number))
    busy.Start(PL_BUSY_ALL, anims.PlayUserAnim(jerk, 0.1f, 0.1f, 1, 0, nullptr, 0, PL_OVERLAY_BODY, 0));
}

// --- blasts and falls ---

void c_GM_player::ApplyExplosion(const s_GM_explosion* explosion) {
  // Each point that the blast reaches becomes a silent hit of its own, so one explosion can strike
  // up to six times and wound several parts.
  static constexpr struct {
    u32 bone, part;
  } POINTS[] = {{SKE_PELVIS, PL_PART_BODY}, {SKE_HEAD_NUB, PL_PART_HEAD}, {SKE_L_HAND, PL_PART_ARM},
                {SKE_R_HAND, PL_PART_ARM2}, {SKE_L_FOOT, PL_PART_LEG},    {SKE_R_FOOT, PL_PART_LEG2}};
  if (!(explosion->radius > 0) || IsHitTestOff() || !model.skel || !model.skel->col) return;
  const bool excused = explosion->flags & EXPL_MARKED;
  const s_Struck being_struck(this);
  const c_GM_pl_life life(this);
  bool struck = false;
  for (const auto& point : POINTS) {
    c_Vector3 at;
    if (!SKE_GetBoneEndLoc(model.skel->skelet, point.bone, &at)) continue;
    const c_Vector3 way = at - explosion->center;
    // Falls from 1 at the centre to 0 at the radius. At 4 m of 10 m it is 0.6, which gives 0.6 of
    // the damage, times sight, and a force of 1900.
    const float near = 1 - way.Length() / explosion->radius;
    if (near <= 0 || !explosion->IsInCone(way)) continue;
    const float sight = explosion->flags & EXPL_THROUGH_WALLS_PLAYERS ? 1 : explosion->GetSight(way, this, 16);
    if (!(sight > 0)) continue;
    s_GM_pl_hit hit;
    hit.attacker = GNT_players->FindGMPlayer(explosion->player);
    hit.dir = way;
    hit.dir.Normalize();
    hit.part = point.part;
    hit.weapon = explosion->weapon;
    hit.damage = sight * explosion->damage * near;
    hit.force = near * 2000 + 700;
    hit.excused = excused;
    hit.silent = true;
    struck = true;
    ApplyDamage(&hit, PL_DAMAGE_WEAPON);
    if (!life.GoesOn()) break;  // the next one stands elsewhere
  }
  // Counted once for each explosion, however many points it reached.
  if (struck) {
    if (GNT_game.IsMpServer()) {
      GNT_CountFor(GetNetID(), "explhitsreceived", true);
      GNT_CountFor(explosion->player, "explhitscaused", true);
      if (explosion->weapon)
        GNT_CountFor(explosion->player, FMT_Text("explhitscausedw%d", explosion->weapon).c_str(), true);
    }
    FlushPendingHit(excused);
  }
}

// The result is a share of full health. Falling at 19 m/s gives (19 - 14) * 0.2 = 1, all of it; 16
// m/s sideways gives 0.6. Upward changes cost nothing.
float GM_GetImpactDamage(const c_Vector3& change) {
  constexpr float HARMLESS = 14;  // m/s
  const float across = std::hypot(change.x, change.y);
  const float down = change.z < -HARMLESS ? (-change.z - HARMLESS) * 0.2f : 0;
  return down + (across > HARMLESS ? (across - HARMLESS) * 0.3f : 0);
}

void c_GM_player::ApplyImpactDamage(float scale, const c_Vector3& change) {
  const float damage = scale > 0.01f ? scale * health.Full() * GM_GetImpactDamage(change) : 0;
  if (!(damage > 0)) return;
  const u32 pusher = phys_body.pusher_time > 0 ? phys_body.pusher_id : GetNetID();
  // Only a server deals the damage; others report it and leave health as it is.
  if (!GNT_game.IsServer()) {
    GNT_SendToServer(CLN_DAMAGEBYCOLLISION, s_MSG_CollisionDamage{u16(GetNetID()), u16(pusher), damage});
    return;
  }
  s_GM_pl_hit hit;
  hit.attacker = GNT_players->FindGMPlayer(pusher);
  // When the pusher can't be found he counts as his own attacker, which with this kind also keeps
  // the friendly fire factor away.
  if (!hit.attacker) hit.attacker = this;
  hit.damage = damage;
  ApplyDamage(&hit, PL_DAMAGE_IMPACT);
}

// --- healing ---

bool c_GM_player::CanBeHealed() const {
  return link.type == PL_LINK_NONE && health.Now() < 0.99f * health.Healable() && GetPhase() != e_GM_pl_phase::dead;
}

void c_GM_player::SetHealthPending() {
  if (!health.TakeRequest() || health.Now() > 0) return;
  // Die comes before the script, which may give him another life. There is no hit, so nothing
  // throws the body.
  Die(nullptr, false);
  if (c_GM_PL_script* const script = GetScript(*this)) script->_Call_Pl_Killed(nullptr);
}

// On harder levels a part of what is healed stays lost.
static void AddKeptDamage(c_GM_player* p, float value) {
  if (GNT_game.IsMultiplayer() || !p->IsLocalHuman() || !GM_rules.difficulty) return;
  // With 100 healable and 40 left, normal keeps 6 of the missing 60 and the levels other than
  // normal keep 15. Callers must do this before healing, while the loss can still be measured.
  p->health.Keep((GM_rules.difficulty == GM_NORMAL ? 0.1f : 0.25f) * std::max(p->health.Healable() - value, 0.0f));
}

bool c_GM_player::Heal(bool from_coma) {
  const e_GM_pl_phase phase = GetPhase();
  if (phase == e_GM_pl_phase::dead || (!from_coma && phase != e_GM_pl_phase::alive)) return false;
  if (phase == e_GM_pl_phase::coma) {
    AddKeptDamage(this, 0);
    WakeFromComa();
    // Taken after WakeFromComa, which respawns him, so that it tells only whether the script has
    // given him another life.
    const c_GM_pl_life woken(this);
    if (c_GM_PL_script* const script = GetScript(*this)) script->_Call_Pl_HealedFromComa();
    if (!woken.GoesOn()) return true;
  }
  if (!from_coma && GNT_game.IsMultiplayer()) {
    // Adds half of full health up to the maximum: 30 of 100 becomes 80, and 70 becomes 100.
    health.Set(std::min(health.Full(), health.Now() + health.Full() * 0.5f));
    return true;
  }
  AddKeptDamage(this, health.Now());
  health.Heal();
  return true;
}

void c_GM_player::RequestHealth(float value) {
  // Capped only at the top: a request of 0 or less passes, and SetHealthPending answers the
  // resulting health with Die.
  if (GetPhase() == e_GM_pl_phase::alive) health.Request(std::min(value, health.Healable()));
}
