// The mission plays itself: in each phase this does what a player would have to do, by magic.

void PutPlayer(float x, float y) {
  c_Vector3 pos;
  pos.x = x;
  pos.y = y;
  SC_P_SetPos(SC_PC_Get(), &pos, 0, 0);
}

void RemoveOpponents(char *kind, int count) {
  int i;
  for (i = 1; i <= count; i++) SC_P_MakeDamage(Opponent(kind, i), 1000);
}

void AutoTest(void) {
  unsigned long seat, player = SC_PC_Get();
  if (!player) return;
  if (g_phase == BATTLE) PutPlayer(33, -60);  // out of their fire
  if (g_clock < 1.5f) return;                 // a save takes a second
  switch (g_phase) {
    case SQUAD:
      if (!SC_P_IsUsingVehicle(player, &seat)) SC_P_Vehicle_Link(player, SC_NOD_Get(0, "jeep01"), 0);
      break;
    case JEEP:
      if (SC_P_IsUsingVehicle(player, &seat))
        SC_P_Vehicle_Leave(player);
      else
        PutPlayer(4, -60);
      break;
    case PEACE:
      PutPlayer(53, 0);
      break;
    case BATTLE:
      RemoveOpponents("guard", GUARD_COUNT);
      break;
    case DOOR:
      SC_LevelScriptMsg(MSG_RADIO_USED, 0);
      break;
    case COUNTER_ATTACK:
      RemoveOpponents("wave", WAVE_SIZE);
      break;
  }
}
