// Two lines of the level's own in the command menu: an aircraft that is heard circling, and the drums.
#include "events.h"

enum { CALL_AIRCRAFT = 10, BLOW_DRUMS };  // 0 and 1 are the game's own
enum { TEXT_AIRCRAFT = 12171, TEXT_DRUMS };
enum { SOUND_BELL = 8009, SOUND_AIRCRAFT = 8011, PITCH_FOLLOWS_SPEED = 1 };

unsigned long g_aircraft;  // its emitter, which a saved game keeps with its sound
float g_angle;

void OfferCommands(void) {
  s_SC_PC_CmdMenu menu;
  menu.count = 2;
  menu.items[0].text = TEXT_AIRCRAFT;
  menu.items[0].value = CALL_AIRCRAFT;
  menu.items[1].text = TEXT_DRUMS;
  menu.items[1].value = BLOW_DRUMS;
  SC_PC_SetCommandMenu(&menu);
}

void Fly(float seconds, c_Vector3 *place) {
  g_angle += seconds * 0.8f;
  place->x = 50 * sin(g_angle);
  place->y = 40 + 50 * cos(g_angle);
  place->z = 30;
}

void CallAircraft(void) {
  s_SC_Emitor_Create emitter;
  emitter.flags = PITCH_FOLLOWS_SPEED;
  Fly(0, &emitter.pos);
  g_aircraft = SC_Emitor_Create(&emitter);
  SC_SND_PlaySound3Demitor(SOUND_AIRCRAFT, g_aircraft);
}

void SendAircraftAway(void) {
  SC_Emitor_Remove(g_aircraft);
  g_aircraft = 0;
}

void Obey(unsigned long command) {
  SC_SND_PlaySound2D(SOUND_BELL);
  if (command == BLOW_DRUMS) SC_ObjectScriptMessage(SC_NOD_GetNoMessage_Entity("drum1"), 0, 0);
  if (command != CALL_AIRCRAFT) return;
  if (g_aircraft)
    SendAircraftAway();
  else
    CallAircraft();
}

int OnEvent(s_GAM_LevelScriptEvent *e) {
  c_Vector3 place;
  switch (e->code) {
    case LEVEL_START:
      OfferCommands();
      break;
    case LEVEL_SHOWS:
      SC_FadeTo(0, 0.5f);
      break;
    case LEVEL_COMMAND:
      Obey(e->p1);
      break;
    case LEVEL_TICK:
      Fly(e->elapsed, &place);
      SC_Emitor_Update(g_aircraft, &place);
      break;
    case LEVEL_END:
      SendAircraftAway();
      break;
  }
  e->interval = 0;  // every frame
  return 1;
}
