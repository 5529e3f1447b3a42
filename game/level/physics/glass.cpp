/*
 * Breaks panes into fragments, lets these fall and vanish, and keeps the holes the same in saved
 * games and on all machines. Hits are queued by AddEvent and carried out at the start of Tick,
 * where Hit walks over touching fragments and releases those that lose their hold. `fragments`
 * owns the fragments, while `loose` and each pane's record only point to them, so they must be
 * taken out through Remove. The records in `broken` outlive their fragments and carry what the
 * server said, from which clients fall in line or mend a pane.
 */
#include "game/level/physics/glass.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstddef>
#include <utility>

#include "base/random.h"
#include "engine/core/log.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/physics/geometry.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/sound/sectors.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/level/messages.h"
#include "game/level/physics/destruction.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/save_format.h"
#include "game/scene/entity_list.h"
#include "game/weapons/weapon_system.h"

// The count of panes is written in 10 bits, so 1023 is the most that fits.
constexpr u32 COUNT_BITS = 10, MOST_SAVED = (1 << COUNT_BITS) - 1;  // panes in a stream

c_GAM_DSTR_Manager::c_GAM_DSTR_Manager(u32 most, float delay, float life)
    : max_loose(most), drop_delay(delay), lifetime(life) {}
c_GAM_DSTR_Manager::~c_GAM_DSTR_Manager() { Release(); }

// ---- small helpers ----

static c_Vector3 CentreOf(const s_NOD* nod) {
  c_Vector3 at;
  nod->pos->LocalToWorld(&at, nod->phs->com);
  return at;
}

static float Mass(const s_NOD* nod) { return nod->phs->mass; }

// Besides pushing, this writes the flags anew with gravity alone. That drops the TM_HELD given in
// MakeFragments; without it a released fragment would go on hanging in its place.
static void Push(s_NOD* nod, const c_Vector3& impulse, const c_Vector3& at) {
  COM_Tesmor_ApplyExternalImpulse(nod, &impulse, &at);
  s_Tesmor_obj_state state;
  if (!COM_Tesmor_GetState(nod, &state)) return;
  state.flags = TM_GRAVITY;
  COM_Tesmor_SetState(nod, &state, true);
}

// From 0.9 to just under 1.1, in steps of 0.001.
static float SomeStrength() { return static_cast<float>(crt_rand() % 200) * 0.001f + 0.9f; }

// ---- events ----

void c_GAM_DSTR_Manager::AddEvent(const s_GAM_DSTR_Event& event) { events.push_back(event); }

// A null pane finds nothing. The check matters because Forget leaves records whose own pane is
// null, and these would match.
s_GAM_DSTR_Broken* c_GAM_DSTR_Manager::FindBroken(const s_NOD* pane) const {
  for (const auto& pieces : broken)
    if (pane && pieces->pane == pane) return pieces.get();
  return nullptr;
}

s_GAM_DSTR_Fragment* c_GAM_DSTR_Manager::FindFragment(const s_NOD* nod) const {
  for (const auto& fragment : fragments)
    if (fragment->nod == nod) return fragment.get();
  return nullptr;
}

// How far before or behind the fragment the point lies; endless beside it.
static float DistanceFrom(const s_NOD* nod, const c_Vector3& point) {
  float least = FLT_MAX;
  if (!nod->mesh) return least;
  const c_Matrix& world = *nod->pos->GetWorldMatrixPtr();
  // Each triangle is tested with the point projected onto its plane: s and t are its shares of the
  // two edges, and it lies inside if both are at least 0 and their sum is at most 1. For the
  // corners (0,0,0), (1,0,0), (0,1,0) and the point (0.2, 0.3, 5) they are 0.2 and 0.3, and the
  // distance is 5.
  for (const s_I3D_Item& item : nod->mesh->items) {
    for (size_t i = 0; i + 2 < item.idx.size(); i += 3) {
      c_Vector3 v[3];
      for (size_t k = 0; k < 3; k++) GAM_MAT_TransformPoint(&v[k], item.pos[item.idx[i + k]], world);
      const c_Vector3 a = v[1] - v[0], b = v[2] - v[0], d = point - v[0], n = a.Cross(b);
      const float n2 = n.Length2();
      // A triangle without area has no normal and would cause a division by zero.
      if (!(n2 > 0)) continue;
      const float s = d.Cross(b).Dot(n) / n2, t = a.Cross(d).Dot(n) / n2;
      if (s >= 0 && t >= 0 && s + t <= 1) least = std::min(least, std::fabs(d.Dot(n)) / std::sqrt(n2));
    }
  }
  return least;
}

// Fragments that are about to drop are still in the pane.
static bool HasFallen(const s_GAM_DSTR_Fragment& fragment) { return fragment.loose && fragment.delay >= 0; }

void c_GAM_DSTR_Manager::Carry(const s_GAM_DSTR_Event& event) {
  if (event.kind == DSTR_BREAK_PANE) {
    s_NOD* pane = event.fragment;
    // Several events may ask for the same pane before Tick runs. The first one breaks it, the
    // others end here.
    if (!pane || !pane->obj || pane->dstr != pane || FindBroken(pane)) return;
    if (!pane->phs || pane->phs->glass.empty()) return;
    COM_Tesmor_SetState(pane, &event.state, true);
    Shatter(pane);
    return;
  }
  if (event.fragment) {
    s_GAM_DSTR_Fragment* fragment = FindFragment(event.fragment);
    // The fragment may have been removed since the event was queued; the event is then dropped.
    if (fragment) Hit(*fragment, event);
    return;
  }
  const s_GAM_DSTR_Broken* pieces = FindBroken(event.pane);
  if (!pieces) return;
  const std::vector<s_GAM_DSTR_Fragment*> all = pieces->fragments;
  // The narrow sides of the others face the point too, from farther away.
  s_GAM_DSTR_Fragment* hit = nullptr;
  float nearest = FLT_MAX;
  // Looks for the nearest fragment still in the pane that has the point in front of or behind it.
  // Those beside it give FLT_MAX and are never chosen, so `hit` can stay null.
  for (s_GAM_DSTR_Fragment* fragment : all) {
    const float distance = fragment && !HasFallen(*fragment) ? DistanceFrom(fragment->nod, event.point) : FLT_MAX;
    if (distance >= nearest) continue;
    nearest = distance;
    hit = fragment;
  }
  if (hit) return Hit(*hit, event);
  if (event.kind != DSTR_HIT_ALL) return;
  // `loose` is looked up again for each one, because hitting a fragment can release others later
  // in the list.
  for (s_GAM_DSTR_Fragment* fragment : all)
    if (fragment && !fragment->loose) Hit(*fragment, event);
}

// ---- one frame ----

void c_GAM_DSTR_Manager::Tick(float dt) {
  // The queue is emptied before the loop, so an event added meanwhile would wait for the next
  // frame instead of disturbing this one.
  for (const s_GAM_DSTR_Event& event : std::exchange(events, {})) Carry(event);
  for (size_t i = 0; i < loose.size();) {
    s_GAM_DSTR_Fragment* fragment = loose[i];
    // A negative delay is the time left until the fragment drops: -0.3 runs out after 0.3 s. Its
    // age starts to count only after that.
    if (fragment->delay < 0) {
      fragment->delay += dt;
      if (fragment->delay >= 0) {
        fragment->delay = 0;
        // Scaled by mass, so that heavy and light fragments get a similar nudge; applied slightly
        // above the centre, it tips them over. Push also ends the holding, so the fragment can't
        // fall without this call.
        const float push = 0.2f * Mass(fragment->nod);
        const float y = GAM_FRandSym(1) * push, x = GAM_FRandSym(1) * push;
        Push(fragment->nod, {x, y, 0}, CentreOf(fragment->nod) + c_Vector3(0, 0, 0.1f));
      }
    } else {
      fragment->age += dt;
      if (fragment->age >= lifetime) {
        // Remove puts the last loose fragment into this slot, so `i` must not advance or that one
        // would be skipped.
        Remove(fragment);
        continue;
      }
    }
    i++;
  }
  while (loose.size() > max_loose) Remove(loose[static_cast<size_t>(crt_rand()) % loose.size()]);
  // Comes after all changes of the frame, so clients hear at once of what it released.
  if (GNT_game.IsMpServer()) TellClients();
  if (GNT_game.IsMpClient()) KeepToServer(dt);
}

// ---- breaking ----

const s_BES_memory_buffer* c_GAM_DSTR_Manager::GetTemplate(const std::string& name) {
  // Each template is read from disk once and kept until Release. Failures aren't remembered, so
  // the file is tried again next time.
  const std::string path = "g\\glass\\" + name;
  for (const auto& known : templates)
    if (COM_TXT_strings_same(known->name, path.c_str())) return known.get();
  s_BF_File* file = BF_FileOpen(path.c_str());
  if (!file) return nullptr;
  auto buffer = std::make_unique<s_BES_memory_buffer>();
  FMT_8(buffer->name, sizeof buffer->name, "%s", path);
  const bool read = BES_READ_into_memory_buffer(file, buffer.get());
  BF_FileClose(file);
  if (!read) return nullptr;
  templates.push_back(std::move(buffer));
  return templates.back().get();
}

static bool IsUsable(const s_NOD* parent) {
  if (!parent || !parent->pos || !parent->extra || !parent->extra->fragments) return false;
  // The later code indexes these tables without checks, so their sizes must fit the children
  // exactly: 12 fragments need 144 entries in `touch` and 12 in `held`.
  const u32 n = parent->extra->fragments;
  if (n != parent->children.size() || parent->extra->touch.size() != size_t{n} * n || parent->extra->held.size() != n)
    return false;
  return std::all_of(parent->children.begin(), parent->children.end(),
                     [](const s_NOD* nod) { return nod->mesh && nod->pos && nod->phs && nod->phs->design; });
}

static bool IsPane(const s_NOD* nod) { return nod && nod->obj && nod->phs && nod->mesh && nod->pos; }

// For a pane that is still whole, the template is loaded just to be counted and then released.
// LayoutPanes needs the number before it can read a pane's bits.
u32 c_GAM_DSTR_Manager::CountFragments(const s_NOD* pane) {
  if (const s_GAM_DSTR_Broken* const pieces = FindBroken(pane)) return pieces->Count();
  const s_BES_memory_buffer* buffer = IsPane(pane) ? GetTemplate(pane->phs->glass) : nullptr;
  s_NOD* tpl = buffer ? BES_Load_from_memory_buffer(buffer) : nullptr;
  const s_NOD* parent = tpl && !tpl->children.empty() ? tpl->children.front() : nullptr;
  const u32 count = IsUsable(parent) ? parent->extra->fragments : 0;
  BES_ReleaseNOD(tpl);
  return count;
}

s_GAM_DSTR_Broken* c_GAM_DSTR_Manager::Break(s_NOD* pane) {
  if (!IsPane(pane)) return nullptr;
  const s_BES_memory_buffer* buffer = GetTemplate(pane->phs->glass);
  s_NOD* tpl = buffer ? BES_Load_from_memory_buffer(buffer) : nullptr;
  s_NOD* copy = tpl ? BES_NOD_Duplicate(tpl, nullptr, false, 0) : nullptr;
  s_NOD* parent = copy && !copy->children.empty() ? copy->children.front() : nullptr;
  // Nothing about the pane has changed yet, so it stays whole; only the two loaded trees have to
  // be released.
  if (!IsUsable(parent)) {
    LG(LOG_WARNING, "Pane %s can't break: its template '%s' is missing or damaged", pane->dev_name, pane->phs->glass);
    BES_ReleaseNOD(copy);
    BES_ReleaseNOD(tpl);
    return nullptr;
  }
  // Sound passes through the hole from now on.
  if (GM_level.sound_sector_scene) {
    s_sphere sphere{{}, 0.2f};
    BES_compute_nod_center_point(pane, &sphere.center);
    if (c_SNDEXT_Portal* portal = GM_level.sound_sector_scene->FindPortal(sphere)) portal->SetOpenness(1);
  }
  auto pieces = std::make_unique<s_GAM_DSTR_Broken>();
  pieces->pane = pane;
  pieces->tpl = tpl;
  // This is the first child, not the root of the copy; FreeTemplate gets to the root through its
  // parent.
  pieces->copy = parent;
  // The record has its own table because Detach clears entries in it as fragments come loose.
  pieces->touch = parent->extra->touch;
  pieces->held = parent->extra->held;
  GAM_DSTR_FitTemplate(pane, parent);
  // Fragments point to their record. It is held by unique_ptr, so its address stays the same when
  // the list shifts.
  broken.insert(broken.begin(), std::move(pieces));
  return broken.front().get();
}

s_GAM_DSTR_Broken* c_GAM_DSTR_Manager::Shatter(s_NOD* pane) {
  s_GAM_DSTR_Broken* const pieces = Break(pane);
  if (!pieces) return nullptr;
  MakeFragments(*pieces);
  // Takes the pane's `dstr` off itself, which is how Carry knows a broken pane. Mend makes the
  // same call with the pane to have it whole again.
  ED_BES_NOD_ChangeDSTR(pane, nullptr, nullptr, 0, 0);
  return pieces;
}

void c_GAM_DSTR_Manager::MakeFragments(s_GAM_DSTR_Broken& pieces) {
  // All fragments share one sound id, taken when the first pane breaks.
  if (!sound_id) sound_id = COM_Tesmor_GetFreeSoundID();
  // The record's list follows the order of the children, so one index fits `fragments`, `touch`
  // and `held` alike.
  for (s_NOD* nod : pieces.copy->children) {
    nod->phs->flags = (nod->phs->flags & ~(PHS_GROUP_2 | PHS_SYNC)) | PHS_FRAGMENT;
    auto fragment = std::make_unique<s_GAM_DSTR_Fragment>();
    fragment->nod = nod;
    // A random head start keeps fragments that fall together from vanishing in the same frame.
    fragment->age = GAM_FRand() * 2;
    fragment->broken = &pieces;
    pieces.fragments.push_back(fragment.get());
    fragments.insert(fragments.begin(), std::move(fragment));
    // Inserted as held and put to sleep, so the broken pane looks unchanged until something
    // releases its fragments.
    const s_Tesmor_insert insert{
        nod, nod, GAM_PHS_GroupFlagsToMask(PHS_GROUP_1), 0, nullptr, sound_id, TM_GRAVITY | TM_HELD};
    COM_Tesmor_Add(&insert);
    COM_Tesmor_GoSleep(nod);
  }
  // Counted down by Remove; the last fragment to go frees the template.
  pieces.left = pieces.Count();
}

// ---- fragments ----

void s_GAM_DSTR_Broken::Detach(u32 index) {
  // Clears the fragment's row and its column, as each contact is stored in both directions. With n
  // = 4 and index 1 these are the entries 4 to 7 and 1, 5, 9, 13.
  const u32 n = Count();
  for (u32 other = 0; other < n; other++) {
    touch[index * n + other] = 0;
    touch[other * n + index] = 0;
  }
}

// The fragment must still be in its record's list, so Remove asks for the index before it clears
// the slot.
u32 c_GAM_DSTR_Manager::IndexOf(const s_GAM_DSTR_Fragment& fragment) {
  const auto& all = fragment.broken->fragments;
  return static_cast<u32>(std::find(all.begin(), all.end(), &fragment) - all.begin());
}

static std::vector<u32> Neighbours(const s_GAM_DSTR_Broken& pieces, u32 index) {
  std::vector<u32> list;
  for (u32 i = 0; i < pieces.Count(); i++)
    if (pieces.touch[index * pieces.Count() + i] && pieces.fragments[i]) list.push_back(i);
  return list;
}

// Breadth first over touching fragments; `visit` says whether the walk goes on behind one.
template <class F>
static void Walk(const s_GAM_DSTR_Broken& pieces, u32 start, F visit) {
  std::vector<u8> seen(pieces.Count());
  std::vector<u32> queue{start};
  seen[start] = 1;
  // Goes by index because the queue grows during the loop, which would invalidate iterators.
  for (size_t i = 0; i < queue.size(); i++) {
    const std::vector<u32> next = Neighbours(pieces, queue[i]);  // a released fragment touches nothing any more
    if (!visit(queue[i])) continue;
    for (u32 n : next)
      if (!seen[n]) {
        // Marked when queued and not when visited, or a fragment with two neighbours in the queue
        // would enter it twice.
        seen[n] = 1;
        queue.push_back(n);
      }
  }
}

// A fragment hangs if it is held itself or reaches a held one over touching fragments. In a chain
// 0-1-2 with only 0 held, 2 hangs through 1; once 1 is detached, it no longer does. The walk stops
// spreading as soon as one is found.
static bool Hangs(const s_GAM_DSTR_Broken& pieces, u32 index) {
  bool hangs = false;
  Walk(pieces, index, [&](u32 i) {
    hangs |= pieces.held[i] != 0;
    return !hangs;
  });
  return hangs;
}

void c_GAM_DSTR_Manager::Hit(s_GAM_DSTR_Fragment& hit, const s_GAM_DSTR_Event& event) {
  // A plain hit has one impulse for the fragment struck and another for those it brings along. A
  // hit on all scales with mass and varies a little from one fragment to the next.
  const auto force = [&event](const s_NOD* nod, bool is_hit) {
    if (event.kind == DSTR_HIT) return is_hit ? event.hit_impulse : event.other_impulse;
    return event.kind == DSTR_HIT_ALL ? SomeStrength() * Mass(nod) * event.hit_impulse : 0;
  };
  // Already out of the pane, so nothing else depends on it. Setting the delay to 0 makes one that
  // was still waiting drop now.
  if (hit.loose) {
    hit.delay = 0;
    return Push(hit.nod, event.push * force(hit.nod, true), event.point);
  }
  s_GAM_DSTR_Broken& pieces = *hit.broken;
  const u32 first = IndexOf(hit);
  Walk(pieces, first, [&](u32 i) {
    s_GAM_DSTR_Fragment* fragment = pieces.fragments[i];
    if (fragment->loose) return false;
    const float distance = CentreOf(fragment->nod).Dist(event.point);
    // A fragment stays if it is outside the knock-out radius and still hangs; only the one struck
    // directly goes in any case. Each release cuts contacts, so later fragments are judged by what
    // is left. The walk goes on only behind released ones, so a part that still hangs shields what
    // lies behind it.
    if (!(i == first && event.kind != DSTR_HIT_ALL) && !(distance < event.knock_out_radius) && Hangs(pieces, i))
      return false;
    ReleaseFragment(pieces, i, &event.push);
    // Farther fragments come down one after another: a random value of 50 gives a delay of -0.5 *
    // drop_delay, which Tick counts up to 0.
    if (i != first && distance >= event.drop_radius) {
      // A delay of 0 would count as having dropped, and the fragment would hang in the air.
      fragment->delay = -static_cast<float>(std::max(crt_rand() % 100, 1)) * 0.01f * drop_delay;
      return true;
    }
    c_Vector3 impulse = event.push * force(fragment->nod, i == first);
    // Each axis is weakened by its own random factor, so the fragments scatter.
    for (int axis = 0; axis < 3; axis++) impulse[axis] *= GAM_FRand();
    Push(fragment->nod, impulse, event.point);
    return true;
  });
}

void c_GAM_DSTR_Manager::ReleaseFragment(s_GAM_DSTR_Broken& pieces, u32 index, const c_Vector3* direction) {
  // Detached at once, so that fragments which hung on this one are seen to have lost their
  // support.
  pieces.Detach(index);
  s_GAM_DSTR_Fragment* fragment = pieces.fragments[index];
  // `news` makes the server report the pane, and clearing `quiet` gives the server's word its full
  // time again on a client.
  pieces.news = true;
  pieces.quiet = 0;
  loose.push_back(fragment);
  fragment->loose = true;
  // Callers that want a later drop set a negative delay after this call.
  fragment->delay = 0;
  s_Tesmor_obj_state state;
  if (!direction || !COM_Tesmor_GetState(fragment->nod, &state)) return;
  c_Vector3 unit = *direction;
  unit.Normalize();
  // Moves the fragment a little out of its place along the push. It is skipped without a
  // direction, as when Follow repeats the server's holes.
  state.pos += unit * 0.07f;
  COM_Tesmor_SetState(fragment->nod, &state, true);
}

// The record of the pane stays: who joins later has to hear that it is broken.
void c_GAM_DSTR_Manager::Remove(s_GAM_DSTR_Fragment* gone) {
  if (gone->nod->gflags & NG_HIT_MARKS) GM_weapons.ReleaseNodMarks(gone->nod);
  COM_Tesmor_Del(gone->nod);
  s_GAM_DSTR_Broken& pieces = *gone->broken;
  // The slot is cleared and not erased, as the other fragments' indices must go on fitting `touch`
  // and `held`.
  pieces.fragments[IndexOf(*gone)] = nullptr;
  const auto at = std::find(loose.begin(), loose.end(), gone);
  if (at != loose.end()) {
    *at = loose.back();
    loose.pop_back();
  }
  // This destroys the fragment, so its record and index have to be fetched before.
  std::erase_if(fragments, [gone](const auto& fragment) { return fragment.get() == gone; });
  if (--pieces.left == 0) FreeTemplate(&pieces);
}

// Leaves null pointers behind, so a record emptied by Remove isn't released a second time when
// Release goes through the list.
void c_GAM_DSTR_Manager::FreeTemplate(s_GAM_DSTR_Broken* pieces) {
  s_NOD* copy = std::exchange(pieces->copy, nullptr);
  BES_ReleaseNOD(copy ? copy->parent : nullptr);
  BES_ReleaseNOD(std::exchange(pieces->tpl, nullptr));
}

// ---- end ----

void c_GAM_DSTR_Manager::Release() {
  events.clear();
  // Physics lets go of the nodes first; they belong to the copies that FreeTemplate releases
  // below.
  for (const auto& fragment : fragments) COM_Tesmor_Del(fragment->nod);
  loose.clear();
  fragments.clear();
  for (const auto& pieces : std::exchange(broken, {})) FreeTemplate(pieces.get());
  templates.clear();
}

void c_GAM_DSTR_Manager::Forget(const s_NOD* nod) {
  // For a node that is about to vanish. Its record stays with a null pane, so fragments already
  // made can finish falling.
  std::erase_if(events, [nod](const s_GAM_DSTR_Event& e) { return e.pane == nod || e.fragment == nod; });
  for (const auto& pieces : broken)
    if (pieces->pane == nod) pieces->pane = nullptr;
}

// ---- drawing ----

void c_GAM_DSTR_Manager::Render() {
  for (const auto& fragment : fragments) {
    const float left = lifetime - fragment->age;
    // Fades out over the last second: with 0.25 s left the alpha is 63.
    if (left < 1) BES_NOD_SetObjsAlpha(fragment->nod, static_cast<u32>(std::max(left, 0.0f) * 255));
    BES_RenderNOD(fragment->nod, HIDE_WALK_COLLISION);
  }
}

// ---- saved games and joining clients ----

bool GAM_DSTR_IsGlass(const s_NOD* object) {
  return object->phs && (!object->phs->glass.empty() || (object->phs->flags & PHS_FRAGMENT));
}

bool GAM_DSTR_IsKeptByServer(const s_NOD* object) { return GNT_game.IsMpServer() && GAM_DSTR_IsGlass(object); }

template <class IO>
static void LayoutPanes(IO& io, s_MSG_Glass& m, c_GAM_DSTR_Manager* reader) {
  LayoutCounted(io, m.panes, COUNT_BITS, [&](s_MSG_Glass::s_Pane& pane) {
    Layout(io, pane.nod);
    // The number of fragments isn't in the stream, so the reader takes it from the pane itself. If
    // the pane isn't found, the list stays empty and the check below fails the read, because the
    // length of the following bits is unknown.
    if (IO::reading && reader)
      pane.in_place.resize(reader->CountFragments(GAM_SAV_FindNod(pane.nod.entity, pane.nod.id)));
    io.Require(!pane.in_place.empty());
    for (u8& fragment : pane.in_place) io.Bits(fragment, 1);
  });
}

template <class IO>
void Layout(IO& io, s_MSG_Glass& m) {
  LayoutPanes(io, m, std::to_address(GM_level.destructibles));
}
GNT_LAYOUT_OF(s_MSG_Glass);

static bool IsInPlace(const s_GAM_DSTR_Fragment* fragment) { return fragment && !fragment->loose; }

static void Add(const s_GAM_DSTR_Broken& pieces, s_MSG_Glass* state) {
  const i32 entity = pieces.pane ? ED_GetEntityIndexOfNod(pieces.pane) : 0;
  // Leaves out panes that were forgotten or have no entity to name them by, and stops at the most
  // the count can hold.
  if (entity <= 0 || state->panes.size() >= MOST_SAVED) return;
  s_MSG_Glass::s_Pane& pane = state->panes.emplace_back();
  pane.nod = {static_cast<u32>(entity), pieces.pane->id};
  for (const s_GAM_DSTR_Fragment* fragment : pieces.fragments) pane.in_place.push_back(IsInPlace(fragment));
}

s_MSG_Glass c_GAM_DSTR_Manager::GetState() const {
  s_MSG_Glass state;
  // Panes whose fragments have all vanished are included too, with every entry 0.
  for (const auto& pieces : broken) Add(*pieces, &state);
  return state;
}

void c_GAM_DSTR_Manager::SetState(const s_MSG_Glass& state) {
  Release();
  for (const auto& [place, in_place] : state.panes) {
    s_NOD* pane = GAM_SAV_FindNod(place.entity, place.id);
    // A pane that isn't found or is listed twice gives null here and is skipped.
    s_GAM_DSTR_Broken* pieces = FindBroken(pane) ? nullptr : Shatter(pane);
    if (pieces) TakeOut(*pieces, in_place);
  }
}

void c_GAM_DSTR_Manager::TakeOut(s_GAM_DSTR_Broken& pieces, const std::vector<u8>& in_place) {
  const std::vector<s_GAM_DSTR_Fragment*> all = pieces.fragments;
  // These fragments vanish at once without falling, since the hole is old news. The shorter length
  // counts if the state and the template differ. It expects a freshly shattered pane, where no
  // slot is empty yet.
  for (u32 k = 0; k < std::min(all.size(), in_place.size()); k++) {
    if (in_place[k]) continue;
    pieces.Detach(k);
    Remove(all[k]);
  }
  // Kept as the server's word, with which KeepToServer compares.
  pieces.told = in_place;
}

// ---- the same holes on all machines ----

void c_GAM_DSTR_Manager::TellClients() {
  s_MSG_Glass news;
  // Each changed pane is sent with its whole state rather than the difference, and its flag is
  // cleared on the way.
  for (const auto& pieces : broken)
    if (std::exchange(pieces->news, false)) Add(*pieces, &news);
  if (!news.panes.empty()) GNT_SendToClients(GNT_Others(), SRV_GLASSBRK_STATE, news);
}

// Who was near has seen the shot and broken the pane himself; for the others it falls now.
void c_GAM_DSTR_Manager::Follow(const s_MSG_Glass& state) {
  constexpr float SOON = 0.01f;
  for (const auto& [place, in_place] : state.panes) {
    s_NOD* const pane = ED_ent_list.GetSubEntity(place.entity, place.id);
    s_GAM_DSTR_Broken* pieces = FindBroken(pane);
    if (!pieces) pieces = Shatter(pane);
    if (!pieces) continue;
    for (u32 k = 0; k < std::min<size_t>(pieces->Count(), in_place.size()); k++) {
      // Only fragments that are still in place here and gone on the server are released. The
      // opposite case is left to KeepToServer.
      if (in_place[k] || !IsInPlace(pieces->fragments[k])) continue;
      ReleaseFragment(*pieces, k, nullptr);
      // A hair below 0, so that the next Tick still sees it waiting and gives it the push that
      // lets it fall.
      pieces->fragments[k]->delay = -SOON;
    }
    pieces->told = in_place;
    pieces->quiet = 0;
  }
}

// What only this machine has broken, by a shot that the server has not let pass, is whole again after a while.
void c_GAM_DSTR_Manager::KeepToServer(float dt) {
  constexpr float PATIENCE = 2;  // seconds that the server's word may take
  // Collected first, because Mend removes records from `broken` and may add new ones, which would
  // break the loop above.
  std::vector<s_GAM_DSTR_Broken*> wrong;
  for (const auto& pieces : broken) {
    // True only in frames that begin before the limit, so each pane is compared once after its
    // last change. With steps of 0.5 s, `quiet` goes from 1.5 to 2 and is checked; the next frame
    // starts at 2 and skips it.
    const bool waited = pieces->quiet < PATIENCE;
    pieces->quiet += dt;
    if (!waited || pieces->quiet < PATIENCE) continue;
    // An empty `told` means the server has never mentioned this pane, so the whole break was this
    // machine's alone. Otherwise a fragment counts as wrong if the server has it in place and this
    // machine doesn't.
    bool differs = pieces->told.empty();
    for (u32 k = 0; k < std::min<size_t>(pieces->Count(), pieces->told.size()); k++)
      differs |= pieces->told[k] && !IsInPlace(pieces->fragments[k]);
    if (differs) wrong.push_back(pieces.get());
  }
  for (s_GAM_DSTR_Broken* const pieces : wrong) Mend(*pieces);
}

void c_GAM_DSTR_Manager::Mend(s_GAM_DSTR_Broken& pieces) {
  s_NOD* const pane = pieces.pane;
  // Copied, because the record is destroyed below while its last known state is still needed.
  const std::vector<u8> told = pieces.told;
  // Loops over a copy, as Remove clears the slots of the original.
  for (s_GAM_DSTR_Fragment* const fragment : std::vector(pieces.fragments))
    if (fragment) Remove(fragment);
  // `pieces` is gone after this line; only the local copies may be used from here on.
  std::erase_if(broken, [&](const auto& b) { return b.get() == &pieces; });
  if (!pane) return;
  ED_BES_NOD_ChangeDSTR(pane, pane, nullptr, 0, 0);
  // If the server knows of holes, the pane is broken again with exactly those. Otherwise it stays
  // whole.
  if (s_GAM_DSTR_Broken* const again = told.empty() ? nullptr : Shatter(pane)) TakeOut(*again, told);
}

static void LayoutPane(const auto& io, auto& pane) { io(NAMED(pane.nod.entity, pane.nod.id, pane.in_place)); }

void c_GAM_DSTR_Manager::Save(const s_SAV_Writer& out) const {
  const s_MSG_Glass state = GetState();
  out.Each(NAMED(state.panes), [&](const auto& pane) { LayoutPane(out, pane); });
}

// Without names they lie as in a message, and nobody knows which bits belong to what behind a pane that the level
// lacks: only those before it are restored.
static s_MSG_Glass ReadMessage(const s_SAV_Reader& in, c_GAM_DSTR_Manager* reader) {
  s_MSG_Glass state;
  // Takes all that is left of the input, so nothing can be read after it.
  const u32 size = static_cast<u32>(in.Left());
  s_GNT_BitStream bits(in.Take(size), size);
  s_GNT_Reader io{bits};
  LayoutPanes(io, state, reader);
  // Reading failed inside the last pane, so that one is incomplete and dropped; the earlier ones
  // are kept.
  if (bits.failed && !state.panes.empty()) {
    state.panes.pop_back();
    LG(LOG_ERROR, "Broken panes: %d found, the rest stays whole", state.panes.size());
  }
  return state;
}

void c_GAM_DSTR_Manager::Load(const s_SAV_Reader& in) {
  if (in.nameless) return SetState(ReadMessage(in, this));
  s_MSG_Glass state;
  in.Each(NAMED(state.panes), [&](auto& pane) { LayoutPane(in, pane); });
  SetState(state);
}

// ---- panes that characters run through ----

c_GAM_DSTR_SphTree::c_GAM_DSTR_SphTree(c_GAM_DSTR_Manager* owner) : manager(owner) {}
c_GAM_DSTR_SphTree::~c_GAM_DSTR_SphTree() { Reset(); }

void c_GAM_DSTR_SphTree::Add(s_NOD* nod, const s_sphere& sphere) { entries.push_back({nod, sphere}); }

// Has to follow the last Add: the tree refers to the entries by address, and a growing vector
// would move them.
void c_GAM_DSTR_SphTree::Build() {
  if (!tree) tree = COM_SphTree_New();
  COM_SphTree_Build(tree, entries.data(), sizeof(s_Entry), offsetof(s_Entry, sphere), static_cast<u32>(entries.size()));
}

void c_GAM_DSTR_SphTree::Reset() {
  // The tree goes before the entries it refers to.
  COM_SphTree_Release(tree);
  tree = nullptr;
  entries.clear();
}

void c_GAM_DSTR_SphTree::Forget(const s_NOD* nod) {
  // Entries are blanked and not erased, since the tree knows them by their addresses.
  // BreakAlongSweep skips the blank ones.
  for (s_Entry& entry : entries)
    if (entry.nod == nod) entry.nod = nullptr;
}

void c_GAM_DSTR_SphTree::BreakAlongSweep(const s_sphere& sphere, float knock_out_radius, float drop_radius,
                                         const c_Vector3& sweep, float push) {
  if (!tree || entries.empty()) return;
  constexpr u32 PANES = 20;
  float length = sweep.Length(), step = 1;
  // Halves the step until it is no longer than half the radius or has fallen below 0.2. A sweep of
  // 1 with radius 0.4 shrinks to 0.5, 0.25 and 0.125, so nine spheres are tested. That is also the
  // most there can be.
  while (length > sphere.radius * 0.5f && step >= 0.2f) {
    length *= 0.5f;
    step *= 0.5f;
  }
  c_Vector3 direction = sweep;
  direction.Normalize();
  // The step is a power of one half, so `t` adds up without rounding and the end of the sweep is
  // tested as well.
  for (float t = 0; t <= 1; t += step) {
    const s_sphere moved{sphere.center + sweep * t, sphere.radius};
    void* found[PANES];
    u32 count = PANES;
    COM_SphTree_Collide(tree, &moved, found, &count);
    for (u32 i = 0; i < count; i++) {
      s_NOD* pane = static_cast<s_Entry*>(found[i])->nod;
      if (!pane || DistanceFrom(pane, moved.center) > sphere.radius) continue;  // he looks out of it
      s_GAM_DSTR_Event event;
      event.point = moved.center;
      event.push = direction * push;
      event.knock_out_radius = knock_out_radius;
      event.drop_radius = drop_radius;
      event.hit_impulse = event.other_impulse;
      // While physics still has the pane, an event naming it as `fragment` is queued ahead of the
      // hit, so its record exists by the time the hit is carried out. A pane met again at a later
      // step is queued again, and Carry ignores the second break.
      if (COM_Tesmor_GetState(pane, &event.state)) {
        event.fragment = pane;
        manager->AddEvent(event);
      } else if (!manager->FindBroken(pane)) {
        continue;
      }
      event.kind = DSTR_HIT_ALL;
      event.pane = pane;
      // Has to be cleared, or Carry would look for a single fragment instead of going through the
      // pane's record.
      event.fragment = nullptr;
      manager->AddEvent(event);
    }
  }
}
