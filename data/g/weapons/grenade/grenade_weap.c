// Throwing makes the flying thing: an item with a fuse. It falls to the feet of who is struck down while he throws.
#include "events.h"
#include "thrown.h"

enum { GRENADES = 4 };             // ammunition
enum { SPEED = 14, DROPPED = 1 };  // m/s

int HasFallen(unsigned long who) {
  s_SC_P_status status;
  return SC_P_GetStatus(who, &status) && status.hp <= 0;
}

void Throw(unsigned long who) {
  s_SC_ItemCreate item;
  s_Thrown thrown;
  c_Vector3 pos, dir, up;
  float speed = HasFallen(who) ? DROPPED : SPEED;
  SC_P_GetView(who, &pos, &dir, &up);
  item.type = 10;
  item.pos = pos;
  item.pos.x += dir.x * 0.4f;
  item.pos.y += dir.y * 0.4f;
  item.pos.z += dir.z * 0.4f;
  item.velocity.x = dir.x * speed;
  item.velocity.y = dir.y * speed;
  item.velocity.z = dir.z * speed + 1.5f;
  item.spin.x = 6;
  thrown.owner = SC_P_GetHandle(who);
  thrown.fuse = 3.5f;
  item.data = (unsigned char *)&thrown;
  item.data_size = sizeof(thrown);
  SC_Item_Create(&item);
}

#define SWING 0.4f  // seconds until the arm lets go of it

float g_swing;
int g_leaves;  // the last one is thrown: the player gets the weapon before it again

int OnEvent(s_SC_Weapscr_info *e) {
  if (e->code == WEAPON_FIRES && e->is_local) g_swing = SWING;
  if (e->code == WEAPON_TICK && g_swing > 0) {
    g_swing -= e->dt;
    if (g_swing <= 0) {
      Throw(e->player);
      g_leaves = e->player == SC_PC_Get() && !SC_AMMO_Get(e->player, GRENADES);
    }
  }
  if (e->code == WEAPON_TICK && g_leaves) {
    g_leaves = e->in_hand;
    if (g_leaves) SC_P_SelectLastUsedWeapon(e->player, 0, 1);  // as soon as his arm is free
  }
  return 1;
}
