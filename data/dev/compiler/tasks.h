// A step of a task runs to its end, whatever happens on the way. With this a soldier leaves his task, or the player whom
// he follows, when he sees an enemy or is shot at; he takes it up again when that is over.

s_SC_P_Ai_MainTask g_task;  // id 0: none
int g_follows;              // the player; that is his task then
int g_is_at_it;
int g_saw_enemies;
float g_fight;  // seconds until he thinks of his task again

void TakeUpTask(unsigned long who) {
  g_is_at_it = g_follows || g_task.id;
  if (g_follows && !SC_PC_Get()) g_fight = 0.1f;  // the player is not there yet: the next tick tries again
  if (g_follows)
    SC_P_Ai_TeamCmd_SetModeFollow(who);
  else if (g_task.id)
    SC_P_Ai_SetMainTask(who, &g_task);
}

void GiveTask(unsigned long who, s_SC_P_Ai_MainTask *task) {
  g_task = *task;
  if (g_fight <= 0) TakeUpTask(who);
}

void LeaveTask(unsigned long who, float seconds) {
  s_SC_P_Ai_MainTask none;
  g_fight = seconds;
  if (!g_is_at_it) return;
  g_is_at_it = 0;
  SC_P_Ai_SetMainTask(who, &none);
  SC_P_Ai_StopMoving(who);
}

// In each tick. `holds`: he waits for the end of the fight; else he only stops when it begins, and then goes on.
void WatchTask(unsigned long who, float dt, int holds) {
  s_SC_P_AI_status mind;
  int sees = SC_P_Ai_GetStatus(who, &mind) && (mind.knownCount || mind.suppression > 1);
  if (sees && (holds || !g_saw_enemies)) LeaveTask(who, 5);
  g_saw_enemies = sees;
  if (g_fight <= 0) return;
  g_fight -= dt;
  if (g_fight <= 0) TakeUpTask(who);
}
