// What the player's own hands do with any weapon.

enum { SOUND_SWITCH = 4025, SOUND_CLOTH = 4026, SOUND_BAYONET = 4027 };

int g_hands;  // the animation that they showed last

int IsAnimation(s_SC_Fpvscr_info *e, int first) { return e->anim >= first && e->anim <= first + 2; }

int Begins(s_SC_Fpvscr_info *e, int first) {
  return e->code == OWN_VIEW_TICK && e->anim != g_hands && IsAnimation(e, first);
}

void HearHands(s_SC_Fpvscr_info *e) {
  if (Begins(e, HANDS_TAKE) || Begins(e, HANDS_HIDE)) SC_SND_PlaySound2D(SOUND_CLOTH);
  if (Begins(e, HANDS_MODE1) || Begins(e, HANDS_MODE2)) SC_SND_PlaySound2D(SOUND_SWITCH);
  if (Begins(e, HANDS_BAYONET_ON) || Begins(e, HANDS_BAYONET_OFF)) SC_SND_PlaySound2D(SOUND_BAYONET);
  if (e->code == OWN_VIEW_TICK) g_hands = e->anim;
}
