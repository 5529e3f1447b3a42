/*
 * Plays the sounds and effects of scene events, after pauses or on an impulse. One process-wide
 * list holds a run record with the countdown and switches of each registered event.
 * COM_EVENTS_Tree_Build resets the records and paths, COM_EVLIST_DoTick then plays what is due,
 * and COM_EVENTS_Tree_Release clears the state again. An impulse is a mark in the event's fired
 * field, which the tick takes back when it plays the event.
 */
#include "engine/scene/scene_events.h"

#include <algorithm>
#include <vector>

#include "base/box.h"
#include "base/random.h"
#include "engine/core/text_helpers.h"
#include "engine/render/particles.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"
#include "engine/sound/sound_tables.h"
#include "engine/sound/sounds.h"

constexpr float SHORTEST_PAUSE = 0.1f;  // an effect without a pause goes on and on, but not in every frame

static std::vector<s_COM_EventRun> list;

void COM_EVLIST_Add(s_BES_Event* event) { list.push_back({event}); }

void COM_EVLIST_Remove(s_BES_Event* event) {
  const auto it = std::ranges::find(list, event, &s_COM_EventRun::event);
  if (it != list.end()) list.erase(it);
}

s_COM_EventRun* COM_EVLIST_GetRun(const s_BES_Event* event) {
  const auto it = std::ranges::find(list, event, &s_COM_EventRun::event);
  return it == list.end() ? nullptr : &*it;
}

// Loaded models hold events as well; only those of their instances in the scene play.
static bool IsInScene(const s_BES_Event& event) {
  const s_NOD* nod = event.nod;
  while (nod && !(nod->flags & NF_ENTITY)) nod = nod->parent;
  return nod != nullptr;
}

// The wanted name is cut the way node names are, so an overlong one still matches. An event in the
// scene wins; failing that, the first match from a loaded model is returned.
s_BES_Event* COM_EVLIST_Find(const char* node_name) {
  if (!node_name) return nullptr;
  const std::string wanted = NOD_ToName(node_name);
  s_BES_Event* found = nullptr;
  for (const s_COM_EventRun& l : list) {
    if (!l.event->nod || !COM_TXT_strings_same(l.event->nod->dev_name, wanted.c_str())) continue;
    if (IsInScene(*l.event)) return l.event;
    if (!found) found = l.event;
  }
  return found;
}

static float LongestPause(const s_BES_Event& event) {
  return std::max(event.least_pause + event.more_pause, SHORTEST_PAUSE);
}

// With least_pause 2, more_pause 3 and a random share of 0.5 this gives 3.5 seconds; LongestPause
// gives 5 for the same event.
static float Pause(const s_BES_Event& event) {
  return std::max(event.least_pause + GAM_FRand() * event.more_pause, SHORTEST_PAUSE);
}

static void Rest(s_BES_Event* event) {
  event->playing = 0;
  event->fired = 0;
}

void COM_EVENT_Enable(s_BES_Event* event, bool on) {
  const auto it = std::ranges::find(list, event, &s_COM_EventRun::event);
  if (it == list.end()) return;
  it->off = !on;
  // Without a remaining wait, an event that may come by itself is due on the next tick.
  it->wait = 0;
  if (!on) COM_SndExt_EndOwner(event);  // a loop would never end
}

void COM_EVENTS_Tree_Build() {
  for (s_COM_EventRun& l : list) {
    l.wait = Pause(*l.event);
    l.started = l.off = false;
    Rest(l.event);
    if (l.event->anim) BES_Hook(l.event->nod, UD_FREE_PATH, l.event);  // the editor's; it may have been saved anew
    if (!l.event->path.empty() && IsInScene(*l.event)) BES_Hook(l.event->nod, UD_LOAD_PATH, l.event);
  }
}

void COM_EVENTS_Tree_Release() {
  for (const s_COM_EventRun& l : list) {
    Rest(l.event);
    if (l.event->anim) BES_Hook(l.event->nod, UD_FREE_PATH, l.event);
  }
}

static void PlaySound(const s_BES_Event& event) {
  if (!event.sound) return;
  // With a path the event itself steers the sound; without one the sound follows the node's
  // placement, and where that is missing too nothing is played.
  const u32 kind = event.path.empty() ? SND_CTRL_PLACEMENT : SND_CTRL_PATH;
  if (kind == SND_CTRL_PLACEMENT && !event.nod->pos) return;
  s_SndCtrl* control =
      kind == SND_CTRL_PATH ? COM_SndCtrl_Create(&event, kind, 0) : COM_SndCtrl_Create(event.nod->pos, kind, 0);
  c_Vector3 at;
  if (event.nod->pos) event.nod->pos->GetWorldPos(&at);
  c_SNDEXT_SectorPtr* room = SNDEXT_CreateSectorPtrStatic(&at);
  SNDS_PlaySound(nullptr, static_cast<u32>(event.sound), control, kind, &event, SNDS_PLACED | SNDS_PRIO_AMBIENCE, room,
                 0);
  // The reference taken for this call is given back once the sound has been started.
  room->Release();
}

static void PlayEffect(const s_BES_Event& event) {
  c_Vector3 at;
  if (event.nod->pos) event.nod->pos->GetWorldPos(&at);
  PTC_Create_Static(static_cast<u32>(event.teff), at, 1, 1);
}

static void Play(s_COM_EventRun* l) {
  // The next pause is drawn at the start. An effect counts it down at once, a sound only when it
  // is no longer heard, because the tick skips the countdown until then.
  l->wait = Pause(*l->event);
  l->event->playing = 1;
  if (l->event->type == EV_SOUND)
    PlaySound(*l->event);
  else
    PlayEffect(*l->event);
}

// A looped sound never starts twice, a short one is over before the pause begins.
static bool IsStillHeard(s_BES_Event* event) {
  if (event->type != EV_SOUND || !event->playing) return false;
  // The mark is brought up to date from the player, so it falls back to 0 once the sound has
  // ended.
  event->playing = PLT_SND_IsOwnerPlaying(event) ? 1 : 0;
  return event->playing;
}

void COM_EVLIST_DoTick(float dt) {
  // The size is read anew on each turn and the record fetched by index, because a reference or
  // iterator would not outlast a change of the list.
  for (size_t i = 0; i < list.size(); i++) {  // what plays may make or end others
    s_COM_EventRun& l = list[i];
    s_BES_Event& event = *l.event;
    // Impulse 0 comes by itself from the start, 2 only after a first impulse, and other values
    // only when fired. Being switched off stops the repeats, but an impulse still plays.
    const bool by_itself = !l.off && (event.impulse == 0 || (event.impulse == 2 && l.started));
    if (!event.fired && !by_itself) continue;
    // This comes before the mark is cleared, so an impulse waits until its node is in the scene.
    if (!event.nod || !IsInScene(event)) continue;
    if (event.fired) {
      event.fired = 0;
      l.started = true;
      Play(&l);
      continue;
    }
    if (IsStillHeard(&event)) continue;
    // With 20 seconds left and the longest pause cut to 5, the wait drops to 5 instead of running
    // out the old time.
    l.wait = std::min(l.wait - dt, LongestPause(event));  // a script may have shortened it
    if (l.wait <= 0) Play(&l);
  }
}

void COM_EVENT_RenderRads(s_NOD* nod) {
  if (!nod || nod->kind != NK_EVENT || !nod->data || !nod->pos) return;
  const auto& event = *static_cast<const s_BES_Event*>(nod->data);
  const s_SND_Entry* sound = event.type == EV_SOUND ? TAB_Find(static_cast<u32>(event.sound)) : nullptr;
  if (!sound) return;
  s_sphere reach;
  nod->pos->GetWorldPos(&reach.center);
  // The sphere uses the sound's table distance times the hearable ratio, so events without a known
  // sound draw nothing.
  reach.radius = sound->distance * SNDS_GetHearableRatio();
  COM_RenderSphere(&reach, 20, nullptr, 0x2040A0FF);
}
