// Five lessons, each with an objective, a hint and a mark on the radar. What is done too early counts all the same.
#include "events.h"
#include "training.h"

// These values index g_done and the tables of places and keys, and are added to FIRST_OBJECTIVE
// and FIRST_HINT, so the order must agree everywhere. LESSONS, here 5, is both the size of the
// tables and the state after the last lesson.
enum e_Lesson { OPENING = -1, REPORT, LOOK, SHOOT, THROW, SWIM, LESSONS };
enum { FIRST_OBJECTIVE = 12220, FIRST_HINT = 12230, TITLE = 12002, PLACE_AND_TIME = 12200, CRATES = 3 };
enum { KEY_USE = 1, KEY_FIRE = 2, KEY_OBJECTIVES = 5, KEY_RELOAD = 6 };
enum { TITLE_SECONDS = 5, HINT_SECONDS = 10, REMIND_SECONDS = 30 };
#define THROUGH_BINOCULARS 0.2f  // of the usual angle of view; no weapon's sight shows so little

int g_lesson = OPENING, g_done[LESSONS], g_crates;
float g_clock;  // seconds since the hint of this lesson was shown

void GetPlace(int lesson, c_Vector3 *out) {
  char *names[LESSONS] = {"sergeant", "tower", "crate2", "bunker", "buoy"};
  SC_NOD_GetWorldPos(SC_NOD_Get(0, names[lesson]), out);
}

void ShowTitle(void) {
  s_SC_TextLine lines[2];
  s_SC_ScreenInfo info;
  lines[0].text = SC_Wtxt(TITLE);
  lines[1].text = SC_Wtxt(PLACE_AND_TIME);
  info.line_count = 2;
  info.lines = lines;
  info.hold_time = 1.5f;
  SC_SetMovieBorders(1, 1);
  SC_ScreenInfo_Set(&info);
}

void ShowHint(void) {
  int keys[LESSONS] = {KEY_USE, KEY_OBJECTIVES, KEY_RELOAD, KEY_FIRE, 0};
  unsigned short key[32], hint[256];
  SC_GetUserKeyName(keys[g_lesson], key, 32);
  swprintf(hint, SC_Wtxt(FIRST_HINT + g_lesson), key);
  SC_HintSet(hint);
}

// Sends the lessons up to the present one. In LOOK, which is 1, the loop leaves i at 2, the number
// of entries filled; after the last lesson the second test stops it at 5, the end of the list.
void ShowObjectives(void) {
  s_SC_SP_Objective list[LESSONS];
  int i;
  for (i = 0; i <= g_lesson && i < LESSONS; i++) {
    list[i].kind = g_done[i];
    list[i].text_id = FIRST_OBJECTIVE + i;
  }
  SC_SP_SetObjectives(i, list);
}

// Who goes on with a saved game reads once more what he has to do.
void Shows(void) {
  SC_FadeTo(0, 0.8f);
  g_clock = 0;
  if (g_lesson == OPENING) ShowTitle();
  if (g_lesson > OPENING && g_lesson < LESSONS) ShowHint();
}

void NextLesson(void) {
  c_Vector3 place;
  g_lesson++;
  g_clock = 0;
  SC_SetMovieBorders(0, 0);
  ShowObjectives();
  // g_lesson stays at LESSONS from here on and Tick then returns at once, so the mission is ended
  // only once. The tables have no place and no key for this value.
  if (g_lesson == LESSONS) {
    SC_HintSet(NULL);
    SC_MissionEnd(MISSION_WON);
    return;
  }
  SC_Log(3, "phase %d: %S", g_lesson + 1, SC_Wtxt(FIRST_OBJECTIVE + g_lesson));
  GetPlace(g_lesson, &place);
  SC_Radar_SetTarget(&place);
  ShowHint();
}

// Follows the line of sight as far as the other one is away, and tests whether that point lies
// within 1.2 of his head.
int SeesNear(unsigned long who, unsigned long other) {  // through binoculars, or a metre beside his head
  c_Vector3 head, seen, along;
  float distance = SC_P_GetDistancePl(who, other);
  if (SC_GetPCZoom() > THROUGH_BINOCULARS || !SC_P_GetHeadPos(other, &head)) return 0;
  SC_P_GetView(who, &seen, &along, NULL);
  seen.x += along.x * distance;
  seen.y += along.y * distance;
  seen.z += along.z * distance;
  return SC_IsNear3D(&seen, &head, 1.2f);
}

void Tick(float dt) {
  unsigned long recruit = SC_PC_Get();
  s_SC_P_status status;
  c_Vector3 buoy;
  if (g_lesson == LESSONS || !SC_P_GetStatus(recruit, &status)) return;
  if (status.hp <= 0) {
    SC_HintSet(NULL);
    return;
  }
  g_clock += dt;
  if (g_clock > HINT_SECONDS) SC_HintSet(NULL);
  if (g_clock > REMIND_SECONDS) {
    // Starting the clock anew gives the repeated hint its ten seconds as well.
    g_clock = 0;
    ShowHint();
  }
  GetPlace(SWIM, &buoy);
  // Tested in every lesson, so SWIM may be done long before its turn.
  if (SC_P_GetDistancePos(recruit, &buoy) < 4) g_done[SWIM] = 1;
  if (g_lesson == LOOK && SeesNear(recruit, SC_P_GetByEntityName("lookout"))) g_done[LOOK] = 1;
  // OPENING is -1 and has no entry in g_done, so the clock decides there. Lessons that are done
  // already are passed one a tick.
  if (g_lesson == OPENING ? g_clock > TITLE_SECONDS : g_done[g_lesson]) NextLesson();
}

void Message(int message) {
  if (message == MSG_REPORTED) g_done[REPORT] = 1;
  if (message == MSG_CRATE_BROKEN) g_done[SHOOT] = ++g_crates == CRATES;
  if (message == MSG_BUNKER_BLOWN_UP) g_done[THROW] = 1;
}

int OnEvent(s_GAM_LevelScriptEvent *e) {
  switch (e->code) {
    case LEVEL_SHOWS:
      Shows();
      break;
    case LEVEL_TICK:
      Tick(e->elapsed);
      break;
    case LEVEL_MESSAGE:
      Message(e->p1);
      break;
  }
  e->interval = 0.1f;
  return 1;
}
