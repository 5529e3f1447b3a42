// What the scripts of the mission tell each other.

enum e_Message {        // to the level's script
  MSG_GUARD_DEAD = 10,  // p2: his number
  MSG_RADIO_USED = 20,
  MSG_WAVE_DEAD = 30
};
enum e_Order {  // to people
  ORDER_ATTACK = 1
};

#define OUR_SIDE 0
#define THEIR_SIDE 1
#define GUARDS 0
#define WAVE 1
#define WAVE_SIZE 6
