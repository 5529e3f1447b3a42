// The medical kit in the player's own hands.
#include "events.h"
#include "hands.h"

int OnEvent(s_SC_Fpvscr_info *e) {
  HearHands(e);
  return 0;
}
