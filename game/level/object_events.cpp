// What happened to scripted objects in a frame, collected and told afterwards.
#include <bit>
#include <cstring>

#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "game/core/forget.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/level/object_scripts.h"
#include "game/players/player.h"
#include "game/weapons/weapon_system.h"

GM_OfLevel<c_GAM_ObjEventQueue, GM_NotSaved<"told in the frame in which it happened">> GAM_obj_events;

// The queue holds bare pointers to nodes. Each Add function calls this first, so that a node which
// goes away before Dispatch() is struck from the lists.
static void Register() {
  GM_OnForget([](e_GM_Gone kind, const void* gone) {
    if (kind == e_GM_Gone::node) GAM_obj_events.Forget(static_cast<const s_NOD*>(gone));
  });
}

// ---- collecting ----

void c_GAM_ObjEventQueue::AddContact(s_NOD* scripted, const s_Tesmor_contact& contact) {
  Register();
  // Touches of the same node within a frame become one event. Impulses and strengths add up, while
  // the point is that of the strongest touch: strengths 2, 5 and 3 give a value of 10 and the
  // point of the second.
  for (s_Contact& old : contacts) {
    if (old.touched != contact.nod) continue;
    if (contact.strength > old.strongest) {
      old.b = contact.point;
      old.strongest = contact.strength;
    }
    old.a += contact.impulse;
    old.value += contact.strength;
    return;
  }
  contacts.push_back({scripted, contact.nod, contact.impulse, contact.point, contact.strength, contact.strength});
}

void c_GAM_ObjEventQueue::AddShotHit(const s_GAM_ShotHit& hit) {
  Register();
  // The shooter is kept as a script's number, not as a pointer, and is looked up again when the
  // hit is told, as players may leave in between.
  shots.push_back({hit, SCR_H(hit.shooter)});
}

void c_GAM_ObjEventQueue::AddExplosionHit(const s_GAM_ExplosionHit& hit) {
  Register();
  explosions.push_back({hit, SCR_H(hit.owner)});
}

void c_GAM_ObjEventQueue::AddActivation(s_NOD* scripted, s_NOD* changed, u32 value) {
  Register();
  activations.push_back({scripted, changed, value});
}

// An entry goes if the node has either part in it, the one that is told or the one that it is
// about.
void c_GAM_ObjEventQueue::Forget(const s_NOD* nod) {
  std::erase_if(contacts, [nod](const s_Contact& c) { return c.scripted == nod || c.touched == nod; });
  std::erase_if(shots, [nod](const s_Hit& h) { return h.hit.scripted == nod || h.hit.nod == nod; });
  std::erase_if(explosions, [nod](const s_Blast& b) { return b.hit.scripted == nod || b.hit.nod == nod; });
  std::erase_if(activations, [nod](const s_Activation& a) { return a.scripted == nod || a.changed == nod; });
}

void c_GAM_ObjEventQueue::Release() {
  contacts = {};
  shots = {};
  explosions = {};
  activations = {};
}

// ---- telling ----

namespace {

void RaiseOn(s_NOD* scripted, s_GAM_ObjScriptEvent& event) { GM_level.ObjScr_Raise(scripted, event); }

// What stands for the hit node now; null = it is gone, and nobody is told.
s_NOD* StageOf(const s_NOD* nod) {
  // A hit stage stands for its owner, which may have changed to another stage since. The scripts
  // are told of the stage that it has now.
  if (nod->flags & NF_STAGE && nod->dstr_owner) nod = nod->dstr_owner;
  return nod->dstr;
}

s_GAM_ObjScriptEvent HitEvent(u32 kind, const s_NOD* stage) {
  s_GAM_ObjScriptEvent event;
  event.code = OEV_HIT;
  event.param = SCR_H(stage);
  event.hit_kind = kind;
  return event;
}

// Takes the first entry out, so that scripts may add and remove others meanwhile.
template <class T>
bool TakeFirst(std::vector<T>* list, T* out) {
  if (list->empty()) return false;
  *out = list->front();
  list->erase(list->begin());
  return true;
}

}  // namespace

// Sends the entries of one sort and leaves the others in their order. With values 1, 0, 1, the
// call for waking sends the first and third, and the 0 waits for the other call.
void c_GAM_ObjEventQueue::SendActivations(bool woke) {
  // `left` is the number at the start, so that entries added by the scripts cannot keep the loop
  // going. The list is read by index because scripts may make it grow or shrink.
  for (size_t left = activations.size(), i = 0; left > 0 && i < activations.size(); left--) {
    const s_Activation a = activations[i];
    if ((a.value != 0) != woke) {
      i++;
      continue;
    }
    // Removed before the script runs, and `i` stays, as the next entry has moved up to it.
    activations.erase(activations.begin() + static_cast<i64>(i));
    s_GAM_ObjScriptEvent event;
    event.code = OEV_ACTIVATION;
    event.param = SCR_H(a.changed);
    event.p1 = a.value;
    RaiseOn(a.scripted, event);
  }
}

void c_GAM_ObjEventQueue::Dispatch() {
  // Objects hear of waking before the hits of the frame and of falling asleep after them.
  SendActivations(true);

  s_Contact c;
  for (size_t left = contacts.size(); left > 0 && TakeFirst(&contacts, &c); left--) {
    const s_NOD* stage = StageOf(c.touched);
    // Checked again at this point: an earlier event may have taken the script away or made it stop
    // listening to contacts.
    if (!stage || !c.scripted->obj_script || !(c.scripted->obj_script->flags & OSF_CONTACTS)) continue;
    s_GAM_ObjScriptEvent event = HitEvent(OBJ_HIT_CONTACT, stage);
    // The letters cross over: contact_a gets the point of the strongest touch, contact_b the sum
    // of the impulses.
    event.contact_a = c.b;
    event.contact_b = c.a;
    event.contact_value = c.value;
    RaiseOn(c.scripted, event);
  }

  s_Hit h;
  for (size_t left = shots.size(); left > 0 && TakeFirst(&shots, &h); left--) {
    const s_NOD* stage = StageOf(h.hit.nod);
    if (!stage) continue;
    s_GAM_ObjScriptEvent event = HitEvent(OBJ_HIT_SHOT, stage);
    event.hit_extra = h.hit.extra;
    event.hit_pos = h.hit.point;
    event.hit_dir = h.hit.direction;
    event.hit_missile = h.hit.missile;
    // The value's bits are handed over as they are, not converted to a whole number. For an
    // unknown missile the event keeps its default.
    if (const s_GM_MissileType* missile = GM_weapons.GetMissileType(h.hit.missile))
      event.hit_missile_value = std::bit_cast<u32>(missile->object_value);
    event.hit_player = SCR_H(SCR_P<c_GNT_player>(h.shooter));
    RaiseOn(h.hit.scripted, event);
  }

  s_Blast b;
  for (size_t left = explosions.size(); left > 0 && TakeFirst(&explosions, &b); left--) {
    const s_NOD* stage = StageOf(b.hit.nod);
    if (!stage) continue;
    s_GAM_ObjScriptEvent event = HitEvent(OBJ_HIT_EXPLOSION, stage);
    event.hit_extra = b.hit.weapon;
    event.expl_player = SCR_H(SCR_P<c_GNT_player>(b.owner));
    event.expl_value = b.hit.value;
    event.expl_a = b.hit.damage;
    event.expl_b = b.hit.weight;
    event.expl_c = b.hit.reached_weight;
    RaiseOn(b.hit.scripted, event);
  }

  SendActivations(false);
}
