// The radio in the player's own hands: it is on as long as he holds it.
#include "events.h"
#include "hands.h"

enum { SOUND_ON = 4041, SOUND_OFF = 2092 };

int OnEvent(s_SC_Fpvscr_info *e) {
  if (Begins(e, HANDS_TAKE)) SC_SND_PlaySound2D(SOUND_ON);
  if (Begins(e, HANDS_HIDE)) SC_SND_PlaySound2D(SOUND_OFF);
  HearHands(e);
  return 0;
}
