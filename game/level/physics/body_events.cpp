// What bodies tell, handed on to whoever follows them.
#include "engine/core/messages.h"
#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/ai/level_ai.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/characters/damage/hit.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/physics/start_states.h"
#include "game/level/physics/tesmor.h"
#include "game/players/who_plays.h"

// The nearest node with a script, found by BES_NOD_FindParentScript, gets the event, while nod
// goes along as the one that changed. It is queued and not run here, since this is called from
// within a physics event. A value of 1 means it woke, 0 that it came to rest.
static void TellScript(s_NOD* nod, u32 value) {
  if (s_NOD* scripted = BES_NOD_FindParentScript(nod)) GAM_obj_events.AddActivation(scripted, nod, value);
}

// Counterpart of OnRests. A moving body gives up its navigation polygons here and gets them anew
// where it rests, so the two must stay in step.
static void OnMoves(s_NOD* nod) {
  if (nod->gflags & NG_SYNCHRONISED && GNT_game.IsServer()) GNT_tesmor.MarkChanged(nod);
  if (nod->gflags & NG_DOOR) GNT_doors.OnMoving(nod);
  if (nod->gflags & NG_AI_OBSTACLE) GM_ai_dyn_obstacles.ReleaseNodPolys(nod);
  if (nod->gflags & NG_PHYSICS_EVENTS) TellScript(nod, 1);
}

static void OnRests(s_NOD* nod) {
  if (nod->gflags & NG_SYNCHRONISED && GNT_game.IsServer()) GNT_tesmor.OnSleep(nod);
  if (nod->gflags & NG_DOOR) GNT_doors.OnResting(nod);
  if (nod->gflags & NG_AI_OBSTACLE) GM_ai_dyn_obstacles.UpdateNod(nod);
  if (nod->gflags & NG_PHYSICS_EVENTS) TellScript(nod, 0);
}

// A blow that hurts; the handler finds out who is behind it.
static s_GM_pl_hit HitByObject(const c_GM_player& character, const s_Tesmor_contact& contact) {
  s_GM_pl_hit hit;
  hit.dir = contact.impulse;
  hit.dir.Normalize();
  // The damage grows with the full health, not with what is left: a strength of 400 gives 0.4 of
  // full health. With the threshold in OnContact, a blow that counts is worth more than a fifth of
  // it.
  hit.damage = character.health.Full() * contact.strength * 0.001f;
  hit.force = contact.impulse.Length() * 1.5f;
  return hit;
}

static void OnContact(s_Tesmor_contact* contact) {
  constexpr float HURTS = 200;
  s_NOD* nod = contact->nod;
  if (nod->gflags & NG_CHARACTER_BODY) {
    c_GM_player* character = GNT_players->FindGMPlayerByNod(nod);
    if (character) {
      character->phys_body.MarkContact();
      // A gentle touch must not count the last blow again.
      const bool hurts = GNT_game.IsServer() && contact->strength > HURTS;
      // Written at each contact of a known character, so a weak one, or one on a client, replaces
      // the last blow with an empty hit.
      character->hits->touch = hurts ? HitByObject(*character, *contact) : s_GM_pl_hit{};
    }
    contact->handler = GM_PL_OnTesmorContact;
  }
  // Character bodies come here too: their contact can both hurt them and reach a script.
  if (!(nod->gflags & NG_CONTACT_EVENTS)) return;
  if (s_NOD* scripted = BES_NOD_FindParentScript(nod)) GAM_obj_events.AddContact(scripted, *contact);
}

static void OnOutOfLevel(s_NOD* nod) {
  c_Vector3 at;
  if (nod->pos) nod->pos->GetWorldPos(&at);
  if (TesmorStartState::IsSettling())
    COM_message("TesmorStartState warning\nobject %s [parent: %s] is out of level bound\n%2.2f %2.2f %2.2f",
                nod->dev_name, nod->parent ? nod->parent->dev_name : "null", at.x, at.y, at.z);
  // Asleep, it stops falling; the message above is given only while start states settle.
  COM_Tesmor_GoSleep(nod);
}

// The callback that AddBody registers for its bodies. What data points to depends on the event: a
// contact record for TESMOR_CONTACT, the node itself for the other three handled here.
int GM_AIGA_OnTesmorState(u32 event, void* data) {
  switch (event) {
    case TESMOR_WOKE:
      OnMoves(static_cast<s_NOD*>(data));
      break;
    case TESMOR_SLEPT:
      OnRests(static_cast<s_NOD*>(data));
      break;
    case TESMOR_CONTACT:
      OnContact(static_cast<s_Tesmor_contact*>(data));
      break;
    case TESMOR_OUT_OF_SPACE:
      OnOutOfLevel(static_cast<s_NOD*>(data));
      break;
    default:
      break;
  }
  return 0;
}
