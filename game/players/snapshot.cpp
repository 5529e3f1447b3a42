/*
 * Takes snapshots of a character's posture and movement, finds what has changed between two of
 * them and packs only that for the network. Capture fills a snapshot; s_GNT_ToldState::Update
 * compares it with what was last told and leaves the values and the mask of parts to send in
 * `sent`. Write and Read share one layout, in which the mask decides which fields follow. Read
 * therefore has to work on a state that already holds the earlier values, because parts without a
 * bit are left alone.
 */
#include "game/players/snapshot.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "engine/scene/ladders.h"
#include "game/characters/player.h"
#include "game/core/messages/messages.h"
#include "game/level/ladders.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/seat.h"

// ---- taken from a character ----

static s_GNT_Angles SeatAngles(const s_GM_pl_link& link) {
  // In a seat with a gun the gun's direction is told, otherwise that of the link itself.
  const s_GM_veh_seat* const seat = link.GetSeat();
  if (seat && seat->gun) return {seat->gun->yaw, seat->gun->pitch};
  return {link.yaw, link.pitch};
}

void s_GNT_PlayerSnapshot::Capture(const c_GM_player* c) {
  *this = {};
  mask = GNT_CHG_ALL;
  mode = c->GetBodyStateCode();
  switch (mode) {
    case PL_MODE_BARRIER:
      barrier = c->bar_move.copy;
      break;
    case PL_MODE_GUN:
      gun = {c->link.gun->yaw, c->link.gun->pitch};
      break;
    case PL_MODE_SEAT:
      seat = SeatAngles(c->link);
      break;
    case PL_MODE_LADDER:
      c->ladder.GetLadderRecord(&ladder);
      break;
    case PL_MODE_SPECIAL:
      c->spec_move.CopyNetWords(&special);
      break;
    case PL_MODE_PRONE:
      // Prone mode is told only together with its crawl data. The second source is asked when the
      // first has none, and if both fail the snapshot says that he is on foot.
      if (!(c->lying.PackProneNormals(&crawl) || c->lying.PackReplicatedNormals(&crawl))) mode = PL_MODE_FOOT;
      break;
  }
  position = c->pos;
  stance = c->stance.now;
  diagonal = (c->gait.keys & (PL_KEY_FORWARD | PL_KEY_BACK)) && (c->gait.keys & (PL_KEY_LEFT | PL_KEY_RIGHT));
  pitch = c->view.pitch;
  yaw = c->view.yaw;
  prone_yaw = c->lying.yaw;
  aim2 = c->aim.posture;
  aim = c->aim.weight;
  lean = c->aim.lean;
  in_air = c->footing.air_time > 0.1f;
}

// ---- what has changed ----

static bool Differ(float a, float b) { return std::fabs(a - b) > 0.005f; }
static bool Differ(const s_GNT_Angles& a, const s_GNT_Angles& b) {
  return Differ(a.yaw, b.yaw) || Differ(a.pitch, b.pitch);
}
static bool Differ(const s_GNT_LadderState& a, const s_GNT_LadderState& b) {
  return a.ladder != b.ladder || a.rung != b.rung || a.phase != b.phase || Differ(a.pitch, b.pitch) ||
         Differ(a.yaw, b.yaw);
}

static bool ModeDiffers(const s_GNT_PlayerSnapshot& a, const s_GNT_PlayerSnapshot& b) {
  if (a.mode != b.mode) return true;
  switch (a.mode) {
    case PL_MODE_GUN:
      return Differ(a.gun, b.gun);
    case PL_MODE_SEAT:
      return Differ(a.seat, b.seat);
    case PL_MODE_LADDER:
      return Differ(a.ladder, b.ladder);
    case PL_MODE_PRONE:
      // Compared byte by byte, without the tolerance that the angles have.
      return memcmp(a.crawl.direction, b.crawl.direction, sizeof a.crawl.direction) != 0;
  }
  return false;  // the others run by themselves once they are known
}

static u32 GetChanges(const s_GNT_PlayerSnapshot& a, const s_GNT_PlayerSnapshot& b) {
  u32 changes = 0;
  // Everybody sees for himself where a seat goes, and has lost what was told before it.
  const bool was_seated = a.mode == PL_MODE_SEAT, is_seated = b.mode == PL_MODE_SEAT;
  // For somebody who was seated only leaving the seat counts, however short the way; while he
  // stays in it his movement is not told. Anybody else is compared by distance, also when he takes
  // a seat.
  if (was_seated ? !is_seated : a.position.Dist2(b.position) > 0.0001f) changes |= GNT_CHG_POSITION;
  // in_air has no bit of its own: it is packed with the position, so a change has to mark that.
  if (a.in_air != b.in_air) changes |= GNT_CHG_POSITION;  // he lands where he has jumped off
  if (a.stance != b.stance) changes |= GNT_CHG_STANCE;
  if (Differ(a.pitch, b.pitch)) changes |= GNT_CHG_PITCH;
  if (Differ(a.yaw, b.yaw)) changes |= GNT_CHG_YAW;
  if (Differ(a.prone_yaw, b.prone_yaw)) changes |= GNT_CHG_PRONE_YAW;
  if (a.aim2 != b.aim2) changes |= GNT_CHG_AIM2;
  if (a.aim != b.aim) changes |= GNT_CHG_AIM;
  if (a.lean != b.lean) changes |= GNT_CHG_LEAN;
  if (a.diagonal != b.diagonal) changes |= GNT_CHG_DIAGONAL;
  if (ModeDiffers(a, b)) changes |= GNT_CHG_MODE;
  return changes;
}

void s_GNT_PlayerSnapshot::Diff(const s_GNT_PlayerSnapshot& now, bool complete) {
  mask = complete ? GNT_CHG_ALL : GetChanges(*this, now);
  if (mask & GNT_CHG_POSITION) {
    position = now.position;
    in_air = now.in_air;
  }
  if (mask & GNT_CHG_STANCE) stance = now.stance;
  if (mask & GNT_CHG_PITCH) pitch = now.pitch;
  if (mask & GNT_CHG_YAW) yaw = now.yaw;
  if (mask & GNT_CHG_PRONE_YAW) prone_yaw = now.prone_yaw;
  if (mask & GNT_CHG_AIM2) aim2 = now.aim2;
  if (mask & GNT_CHG_AIM) aim = now.aim;
  if (mask & GNT_CHG_LEAN) lean = now.lean;
  if (mask & GNT_CHG_DIAGONAL) diagonal = now.diagonal;
  if (!(mask & GNT_CHG_MODE)) return;
  // The data of all modes is taken over together, whichever one is active. The time is not copied,
  // so s_GNT_LocalStatusSender::Tell sets it afterwards.
  mode = now.mode;
  barrier = now.barrier;
  gun = now.gun;
  seat = now.seat;
  ladder = now.ladder;
  crawl = now.crawl;
  special = now.special;
}

bool s_GNT_PlayerSnapshot::IsNews(const s_GNT_PlayerSnapshot& now) const { return GetChanges(*this, now) != 0; }

bool s_GNT_ToldState::Update(const s_GNT_PlayerSnapshot& now, bool line_loses) {
  sent.Diff(now, false);
  // Decided before the loop adds bits for repetition. On a line that loses nothing, the ages grow
  // only in updates without any real change.
  const bool repeats = line_loses || !sent.mask;
  settled = true;
  for (u32 part = 0; part < PARTS; part++) {
    const u32 bit = 1u << part;
    // A changed part is sent at once and its age starts at 0. After that it is sent again whenever
    // the age reaches a power of two: if every update repeats, that is 1, 2, 4 and 8 updates
    // later, and so on up to LAST. A lost message is thus made good without sending everything
    // each time.
    if (sent.mask & bit)
      age[part] = 0;
    else if (repeats && age[part] < LAST && std::has_single_bit(u32{++age[part]}))
      sent.mask |= bit;
    // Settled means that each part has reached LAST and no repetition is due any more.
    settled &= age[part] == LAST;
  }
  return sent.mask != 0;
}

// ---- packed ----

template <class IO>
static void Layout(IO& io, s_GM_pl_barcopy& b) {
  io.Bits(b.barrier, 32);
  io.Bits(b.point, 1);
  io.Packed(b.target);
  io.Packed(b.end);
  io.Packed(b.correction);
  io.Bits(b.variant, 4);
  io.Packed(b.heading);
}
template <class IO>
static void Layout(IO& io, s_GNT_Angles& a) {
  io.Packed(a.yaw);
  io.Packed(a.pitch);
}
template <class IO>
static void Layout(IO& io, s_GNT_LadderState& l) {
  io.Bits(l.ladder, 8);
  io.Bits(l.rung, 8);
  io.Bits(l.phase, 4);
  io.Packed(l.pitch);
  io.Packed(l.yaw);
}
template <class IO>
static void Layout(IO& io, s_GNT_SpecialMove& m) {
  io.Packed(m.start);
  io.Packed(m.target);
  io.Packed(m.travel);
  io.Bits(m.animation, 7);
  io.Packed(m.heading);
  io.Packed(m.time);
}

template <class IO>
static void LayoutMode(IO& io, s_GNT_PlayerSnapshot& s) {
  io.Bits(s.mode, 3);
  // Three bits can hold numbers up to 7, so a mode past the last known one is refused before it
  // picks a layout. Modes without a case, such as walking, carry no further data.
  io.Require(s.mode <= PL_MODE_SPECIAL);
  switch (s.mode) {
    case PL_MODE_BARRIER:
      return Layout(io, s.barrier);
    case PL_MODE_GUN:
      return Layout(io, s.gun);
    case PL_MODE_SEAT:
      return Layout(io, s.seat);
    case PL_MODE_LADDER:
      return Layout(io, s.ladder);
    case PL_MODE_PRONE:
      return io.Value(s.crawl);
    case PL_MODE_SPECIAL:
      return Layout(io, s.special);
  }
}

// Rounds down to one of 64 steps: 0.5 becomes 31 and arrives as about 0.492, while 0 and 1 arrive
// exactly. The ends are tested first, so nothing outside 0 to 63 gets into the 6 bits.
static void Fraction(s_GNT_Writer& io, float v) { io.Bits(v >= 1 ? 63u : v <= 0 ? 0u : static_cast<u32>(v * 63), 6); }
static void Fraction(s_GNT_Reader& io, float& v) {
  u32 steps = 0;
  io.Bits(steps, 6);
  v = static_cast<float>(steps) / 63;
}

// Joins a state with a value that is not part of it, so that one layout can serve both. The
// members are references: reading through them changes the caller's own variables.
struct s_Packed {
  s_GNT_PlayerSnapshot& state;
  float& extra;
};
template <class IO>
static void Layout(IO& io, s_Packed& p) {
  s_GNT_PlayerSnapshot& s = p.state;
  io.Value(s.time);
  // The mask must come before the parts, since the reader learns from it which of them follow.
  io.Bits(s.mask, 16);
  if (s.mask & GNT_CHG_POSITION) {
    io.Value(s.position);
    io.Bits(s.in_air, 1);
  }
  if (s.mask & GNT_CHG_STANCE) io.Bits(s.stance, 2);
  if (s.mask & GNT_CHG_PITCH) io.Value(s.pitch);
  if (s.mask & GNT_CHG_YAW) io.Value(s.yaw);
  if (s.mask & GNT_CHG_PRONE_YAW) io.Value(s.prone_yaw);
  if (s.mask & GNT_CHG_AIM2) Fraction(io, s.aim2);
  if (s.mask & GNT_CHG_AIM) Fraction(io, s.aim);
  if (s.mask & GNT_CHG_LEAN) io.Packed(s.lean);
  if (s.mask & GNT_CHG_DIAGONAL) io.Bits(s.diagonal, 1);
  if (s.mask & GNT_CHG_EXTRA) io.Value(p.extra);
  if (s.mask & GNT_CHG_MODE) LayoutMode(io, s);
}

void s_GNT_PlayerSnapshot::Write(s_GNT_BitStream* stream, float extra) const {
  s_GNT_PlayerSnapshot sent = *this;
  // The bit is set in the copy only, so the mask of the told state stays as it is.
  if (extra > 0) sent.mask |= GNT_CHG_EXTRA;
  GNT_Write(stream, s_Packed{sent, extra});
}

static bool LadderExists(const s_GNT_LadderState& l) {
  const c_BES_Ladder* const ladder = GNT_ladders.Find(l.ladder);
  // The numbers must fit a ladder that this machine knows: its rungs bound the rung, and the
  // phase, which has 4 bits, must lie in the range of known ones.
  return ladder && l.rung <= ladder->top_rung && l.phase >= PL_LADDER_ON_BOTTOM && l.phase <= PL_LADDER_DOWN;
}

bool s_GNT_PlayerSnapshot::Read(s_GNT_BitStream* stream, float* extra) {
  // Kept before unpacking overwrites it: the 2 bits may hold a number past PL_PRONE, and then the
  // former stance stays while the rest of the message still counts.
  const u32 present_stance = stance;
  float ignored = 0;
  s_Packed packed{*this, extra ? *extra : ignored};
  // Unpacks straight into this state, so after any false below it may already be partly changed.
  if (!GNT_Read(stream, &packed)) return false;
  constexpr float MOST_TURN = 1e4f;
  if (std::max({std::fabs(pitch), std::fabs(yaw), std::fabs(prone_yaw)}) > MOST_TURN) {
    stream->failed = true;
    return false;
  }
  if (stance > PL_PRONE) stance = present_stance;
  // Checked only when the message brings a mode; a ladder kept from earlier is not looked up
  // again.
  if ((mask & GNT_CHG_MODE) && mode == PL_MODE_LADDER && !LadderExists(ladder)) {
    stream->failed = true;
    return false;
  }
  return true;
}

bool s_GNT_PlayerSnapshot::IsPossible(const c_GM_player* character) const {
  const u32 link = character->link.type;
  // A seat needs a character who is linked to a vehicle here as well. Walking and guns pass with
  // any link, while the other modes, such as a ladder or lying prone, need one without a link.
  // ReceiveExtStatus drops a state that does not fit.
  if (mode == PL_MODE_SEAT) return link == PL_LINK_VEHICLE;
  return mode == PL_MODE_FOOT || mode == PL_MODE_GUN || link == PL_LINK_NONE;
}
