// What the scripts of firearms share, in either view.
#include "hands.h"

enum { CARTRIDGE_FALLS = 4007, RELOAD_PISTOL = 4020, RELOAD_RIFLE = 4021, RELOAD_MGUN = 4022, LOAD_SHELL = 4023 };

#define HANDS_RELOAD_SECONDS 2.4f  // of the animation that all weapons use

float Scatter(float value) { return value * (1 + frnd(0.2f)); }

// The cartridge leaves the model's node "port", to the right and up.
void ThrowCartridge(unsigned long weapon, unsigned long model) {
  s_SC_FlyOffCartridge cartridge;
  cartridge.weapon = weapon;
  cartridge.nod = SC_NOD_GetNoMessage(model, "port");
  cartridge.pos.x = Scatter(1.6f);  // m/s
  cartridge.pos.y = Scatter(0.6f);
  cartridge.pos.z = Scatter(1.6f);
  cartridge.spin[0] = Scatter(8);
  cartridge.spin[2] = Scatter(20);
  SC_FPV_FlyOffCartridge(&cartridge);
  SC_SND_PlaySound3Dlink(CARTRIDGE_FALLS, model);
}

void ShowBayonet(unsigned long model, int shown) { SC_NOD_Hide(SC_NOD_GetNoMessage(model, "bayonet"), !shown); }

// Throws cartridges, and makes the hands take `reload_seconds` for a new magazine, which sounds as `reload_sound`.
int OwnViewEvent(s_SC_Fpvscr_info *e, float reload_seconds, int reload_sound) {
  if (Begins(e, HANDS_RELOAD) && reload_sound) SC_SND_PlaySound2D(reload_sound);
  HearHands(e);
  if (e->code == OWN_VIEW_SHOT) ThrowCartridge(e->weapon, e->nod);
  if (e->code != OWN_VIEW_LENGTH && e->code != OWN_VIEW_TIME || !IsAnimation(e, HANDS_RELOAD)) return 0;
  e->time = e->code == OWN_VIEW_LENGTH ? reload_seconds : e->time * HANDS_RELOAD_SECONDS / reload_seconds;
  return 1;
}

int OtherViewEvent(s_SC_3pvscr_info *e, int reload_sound) {
  if (e->code == OTHER_VIEW_SHOT) ThrowCartridge(e->weapon, e->nod);
  if (e->code == OTHER_VIEW_RELOAD) SC_SND_PlaySound3Dlink(reload_sound, e->nod);
  if (e->code == OTHER_VIEW_TAKEN) SC_SND_PlaySound3Dlink(SOUND_CLOTH, e->nod);
  return 0;
}
