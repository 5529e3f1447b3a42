// What the scripts of the mission tell each other.

enum e_Message {        // to the level's script
  MSG_BUDDY_READY = 1,  // he takes orders
  MSG_BUDDY_SEATED = 2,
  MSG_ROUND_WALKED = 3,  // a guard has come to the next place of his round
  MSG_GUARD_FIGHTS = 4,
  MSG_BUDDY_HIT = 5,            // by the player
  MSG_GUARD_HIT_FROM_AFAR = 6,  // vector: from where
  MSG_GUARD_DEAD = 10,          // p2: his number
  MSG_RADIO_USED = 20,
  MSG_WAVE_DEAD = 30
};
enum e_Order {  // to people
  ORDER_ALARM = 1,
  ORDER_SUPPORT = 2,   // the player shoots
  ORDER_SEEK = 3,      // vector: where somebody shot from
  ORDER_OF_PLAYER = 4  // p2: what he orders his squad, e_SquadOrder
};
enum { SIGHT = 45, AWAKE_SIGHT = 70 };  // metres that a guard sees, before and after the alarm

#define OUR_SIDE 0
#define THEIR_SIDE 1
#define SQUAD_GROUP 0
#define GUARDS 0
#define GUARD_COUNT 4
#define WAVE 1
#define WAVE_SIZE 6
