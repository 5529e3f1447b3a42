// What the game tells its scripts: the code in the first word of each event.

enum e_LevelEvent {  // s_GAM_LevelScriptEvent
  LEVEL_TICK = 1,
  LEVEL_SPEECH_ENDED = 2,  // p1: the number it was given, p2: 1 all was said
  LEVEL_SHOT_HEARD = 4,    // p1: the value of SC_LoudShot_Add, p2: who shot, vec: where
  LEVEL_START = 5,
  LEVEL_END = 6,
  LEVEL_RESTORED = 7,    // from a saved game, whose people come after this
  LEVEL_SHOWS = 9,       // the loading screen is gone, also that of a saved game
  LEVEL_MESSAGE = 10,    // p1, p2, p3, vec: as they were sent
  LEVEL_DETECTOR = 12,   // p1: the detector's value, p2: who came
  LEVEL_TASK_DONE = 13,  // p1: side, p2: group, p3: the task's number, which the group has done
  LEVEL_COMMAND = 14,    // p1: the value of the level's own line of the command menu
  LEVEL_CUTSCENE = 15,   // p1: CUTSCENE_..., p2: which camera or actor, p3: frame
  LEVEL_DROVE = 16,      // p1: the vehicle that has come to the end of its recorded way
  LEVEL_SKIP = 17,       // after SC_MovieSkipEnable
  LEVEL_ORDER = 18       // p1: what the player orders his squad, vec: where; answer p2 0 to forbid it
};
enum e_SquadOrder { ORDER_FOLLOW = 1, ORDER_MOVE, ORDER_HURRY, ORDER_COVER_FIRE, ORDER_CHARGE };
enum e_CutsceneEvent {
  CUTSCENE_CAMERA_STARTS = 1,
  CUTSCENE_CAMERA_ENDS = 2,
  CUTSCENE_ACTOR_STARTS = 3,
  CUTSCENE_ENDS = 4  // also by SC_CedMovie_Stop, but not in the film's first frame
};

enum e_PersonEvent {  // s_GAM_PlScriptEvent
  PERSON_INIT = 1,    // the place in the scene is there, the person not yet
  PERSON_END = 2,
  PERSON_CREATED = 3,  // he forgets what he is told before PERSON_RESPAWNED
  PERSON_REMOVED = 4,
  PERSON_RESPAWNED = 5,
  PERSON_DERESPAWNED = 6,
  PERSON_HIT = 7,      // p1: by whom
  PERSON_KILLED = 8,   // p1: by whom. Who faints has it at once, and not again if he dies of it: SC_P_GetStatus tells
  PERSON_REVIVED = 9,  // from his coma
  PERSON_TICK = 10,
  PERSON_MESSAGE = 11,
  PERSON_RESTORED = 12,
  PERSON_ADDRESSED = 13,  // p1: by whom, p2: which of the texts of SC_P_SetInteraction he chose
  PERSON_TRIGGER = 14,    // he presses fire although SC_PC_SetControl forbids it
  PERSON_ANIMATED = 15,   // p1: the id of SC_P_Play3pvAnimExt, `lead` seconds before its end
  PERSON_TASK_DONE = 20,  // p1: the task's number
  PERSON_ARRIVED = 21,    // p1: the number given to SC_P_Ai_MoveAt, p2: 1 he is there, 2 there is no way, 3 stopped
  PERSON_ALARMED = 22,    // only in script mode. p1: 1 by a moving peril, p2: 1 when it is out of his sight
  PERSON_MAY_FOLLOW = 23  // p1: answer 1 to take orders
};

enum e_ObjectEvent {  // s_GAM_ObjScriptEvent
  OBJECT_INIT = 1,
  OBJECT_END = 2,
  OBJECT_RESTORED = 3,
  OBJECT_TICK = 4,  // only once `interval` has been set
  OBJECT_HIT = 5,   // param: the node, hit_kind: HIT_...; of a shot hit_pos, hit_dir, hit_player
  OBJECT_MESSAGE = 6,
  OBJECT_MOVES = 8,              // p1: 1 it woke, 0 it rests
  OBJECT_STAGE_CHANGED = 10,     // on a client: the server has. param: the node, p1: its stage, p2: 0 = long ago
  OBJECT_USED = 11,              // param: which node, p1: by whom
  OBJECT_MAY_BE_USED = 12,       // param: which node, p1: by whom; answer p2 0 when not, text: what the player reads
  OBJECT_ITEM_FROM_CLIENT = 13,  // data, len: what SC_ObjectScriptMessage_toSRV sent
  OBJECT_ITEM_CHANGED = 14,      // on a client. data, len: what SC_Item_SynchroData sent; it is in place
  OBJECT_FROM_CLIENT = 15,       // data, len: what SC_ObjectScriptMessage_NodToSRV sent
  OBJECT_FROM_SERVER = 16,       // the same of SC_ObjectScriptMessage_NodToCLNs
  OBJECT_DRIVE_WHEEL = 17,       // wheel: which; control: DRIVE_...; answer: WHEEL_...
  OBJECT_DRIVE_BODY = 18,        // param: the body; answer up to vec_count pushes in vec_from, their places in vec_to
  OBJECT_REPAIR = 19             // value: the share of its health that a player wants to add
};
enum e_DriveControl { DRIVE_FORWARD, DRIVE_BACK, DRIVE_LEFT, DRIVE_RIGHT, DRIVE_HANDBRAKE, DRIVE_SPEED, DRIVE_TURNING };
enum e_WheelAnswer { WHEEL_SHARE, WHEEL_BRAKE, WHEEL_FASTEST };
// What SC_ObjScript_SetFlags takes. Only what is a body (`phs` in its model) is told of shots, explosions and touches.
enum e_ObjectWish { WANTS_SHOTS = 1, WANTS_EXPLOSIONS = 2, WANTS_TOUCHES = 4, WANTS_MOVES = 16 };
enum e_HelperEvent {  // s_GAM_ScriptHelperEvent
  HELPER_LOADED = 1,
  HELPER_END = 2,
  HELPER_TICK = 3,
  HELPER_RESTORED = 4,
  HELPER_MESSAGE = 5
};
enum e_HitKind { HIT_SHOT = 1, HIT_TOUCH = 2, HIT_EXPLOSION = 3 };

enum e_WeaponEvent {  // s_SC_Weapscr_info
  WEAPON_TICK = 5,
  WEAPON_CAN_SELECT = 6,  // answer 0: keys and the list of weapons pass it over
  WEAPON_CHANGED = 8,     // change: what the owner's machine has sent
  WEAPON_USE_MENU = 9,    // answer `menu`: what the use key offers
  WEAPON_HINT = 10,       // answer `text`
  WEAPON_USE = 11,        // key: the chosen entry of that menu
  WEAPON_FIRES = 13,
  WEAPON_MESSAGE = 16  // value, data: of SC_P_SendWeapScriptMsg
};

enum e_OwnViewEvent {   // s_SC_Fpvscr_info: a weapon in the hands that the player sees
  OWN_VIEW_TICK = 1,    // anim, time: what the hands show
  OWN_VIEW_LENGTH = 4,  // of the animation `anim`, which begins: put it into `time` and answer 1, or answer 0
  OWN_VIEW_TIME = 5,    // then, in each frame: make the time in the animation of the seconds in `time`, and answer 1
  OWN_VIEW_SHOT = 6
};
enum e_HandsAnimation {  // + 1 lying, + 2 at a wall
  HANDS_SHOOT = 12,      // aiming, running and sprinting have the next three
  HANDS_TAKE = 16,
  HANDS_HIDE = 19,
  HANDS_RELOAD = 22,
  HANDS_BAYONET_ON = 25,
  HANDS_BAYONET_OFF = 28,
  HANDS_MODE1 = 34,
  HANDS_MODE2 = 37
};
enum e_OtherViewEvent {  // s_SC_3pvscr_info: a weapon as everybody else sees it
  OTHER_VIEW_INIT = 0,
  OTHER_VIEW_SHOT = 1,
  OTHER_VIEW_RELOAD = 2,
  OTHER_VIEW_BAYONET = 3,
  OTHER_VIEW_TICK = 4,
  OTHER_VIEW_TAKEN = 5  // it is in his hands from now on
};

enum e_ModeEvent {  // s_GM_MP_ModeEvent
  MODE_INIT = 1,
  MODE_END = 2,
  MODE_SERVER_TICK = 3,        // on the server
  MODE_TICK = 4,               // on each machine, the server's too
  MODE_MESSAGE_TO_SERVER = 5,  // on the server. w1: player, w2: length, w3: the bytes
  MODE_MESSAGE = 6,            // on a client. w2: length, w3: the bytes
  MODE_STATE_CHANGED = 7,      // on a client. w1: the number of SC_MP_Synch_Create
  MODE_WANTS_TO_PLAY = 8,      // on the server. w1: player, w2: after a restart
  MODE_KILLED = 9,             // on the server. w1: who, w2: by whom, w4: in coma; answer w9 and w10: their points
  MODE_DIED_IN_COMA = 10,      // on the server. w1: who
  MODE_LEFT = 11,              // on the server. w1: who leaves: for another side, for good, or for a restart
  MODE_DRAW = 12,              // in each frame, for SC_Fnt_Write over the HUD
  MODE_SETTINGS = 13,          // w1: for SC_MP_ModeSettings_Add
  MODE_SHORT_INFO = 14,        // w1: line, from 0; write its two texts to w2 and w3, 1023 letters at most
  MODE_PRESS_FIRE_TEXT = 15,   // w1: player; write the text to w2, answer w3: its colour, AARRGGBB
  MODE_FIRE_PRESSED = 16,      // on the server. w1: player
  MODE_RESTART_MAP = 17,
  MODE_RESTART_ROUND = 18,   // answer w1 1, or the round goes on
  MODE_LOCAL_MESSAGE = 19,   // w1 to w4: as they were sent
  MODE_CREATED = 20,         // on the server. w1: player, who has just joined
  MODE_REMOVED = 21,         // on the server. w1: player
  MODE_SIDE_INFO = 22,       // w1: side; write the text behind its name to w2
  MODE_RESPAWNED = 23,       // w1: who
  MODE_SCORES_CHANGED = 24,  // on the server
  MODE_HEALED = 30,          // on the server. w1: by whom, w2: who, w3: percent that he lacked
  MODE_REVIVED = 31,         // on the server. w1: by whom, w2: who
  MODE_SUPPLIED = 32         // on the server. w1: by whom, w2: who, w3: percent that he lacked
};

// What the game's functions take.
enum e_PersonKind { THE_PLAYER = 1, A_SOLDIER = 2, A_FIGURE = 3 };  // s_SC_P_Create: nobody steers a figure
enum e_MissionEnd { MISSION_FAILED = 1, MISSION_WON = 2 };          // SC_MissionEnd
enum e_Objective { OBJECTIVE_OPEN, OBJECTIVE_DONE };                // SC_SP_SetObjectives
enum e_TaskFlag {                                                   // SC_P_Ai_SetMainTask
  TASK_ANY_COVER = 1,                                               // also one that hides him badly
  TASK_EVER_NEARER = 8,   // each cover is nearer to the place than the one before
  TASK_ONLY_CALM = 0x80,  // in a fight he stays where he is
  TASK_QUIET = 0xC00      // he does not shout when he has arrived
};
