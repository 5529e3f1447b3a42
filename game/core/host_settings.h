// What the host's menus set: views, key bindings, sound, graphics and general options.
#pragma once

#include "engine/desktop/windows.h"
#include "engine/input/input.h"

struct s_GAM_Init {
  void* instance = nullptr;
  u32 dedicated = 0;  // non-zero: no master menu is made
  u32 editor = 0;     // non-zero: started to edit a scene, and a test game that is left ends there
};

struct s_GAM_Properties {    // the host's view settings
  float fps_cap = 0;         // frames per second, 0 = none
  float freecam_speed = 10;  // metres per second
  float time_scale = 1;      // 0 stops the game's time
  float fov = 90;
  u32 ed_background = 0;  // written back by the module
  u32 tb_big_icons = 0, tb_column = 0;
  u32 run_events = 0;  // of the scene, in the editor too
};

// Places of the bindings in s_GAM_Controls::ctl.
enum e_GAM_CTL : u32 {
  CTL_YAW_MINUS = 0,
  CTL_YAW_PLUS = 1,
  CTL_PITCH_MINUS = 2,
  CTL_PITCH_PLUS = 3,
  CTL_KEY_YAW_MINUS = 4,
  CTL_KEY_YAW_PLUS = 5,
  CTL_KEY_PITCH_MINUS = 6,
  CTL_KEY_PITCH_PLUS = 7,
  CTL_CENTRE_VIEW = 8,
  CTL_FORWARD = 9,
  CTL_BACK = 10,
  CTL_LEFT = 11,
  CTL_RIGHT = 12,
  CTL_JUMP = 13,
  CTL_CROUCH = 14,
  CTL_PRONE = 15,
  CTL_LEAN_LEFT = 16,
  CTL_LEAN_RIGHT = 17,
  CTL_SPRINT = 18,
  CTL_AIM = 19,
  CTL_BAYONET = 20,
  CTL_BUTT_STROKE = 21,
  CTL_FIRE = 22,
  CTL_FIRE_MODE = 23,
  CTL_RELOAD = 24,
  CTL_USE = 25,
  CTL_WEAPON_SPECIAL = 26,
  CTL_HUD_PANEL = 27,
  CTL_COMMAND_MENU = 28,
  CTL_CHAT = 30,
  CTL_SIDE_CHAT = 31,
  CTL_WEAPON_NEXT = 32,
  CTL_WEAPON_PREV = 33,
  CTL_BINOCULARS = 34,
  CTL_QUICK_SAVE = 35,
  CTL_QUICK_LOAD = 36,
  CTL_WEAPON_SLOT = 37,  // to 47; 42 opens the limbo menu
  CTL_LIMBO_MENU = 42,
  CTL_WEAPON_LAST = 48,
  CTL_MEDIC = 49,
  CTL_AMMO = 50,
  CTL_TEAM_COMMAND = 51,
  CTL_QUICK_KEY = 52,  // to 56
  CTL_SCREENSHOT = 57,
  CTL_COUNT = 58,
};
struct s_GAM_Controls {
  s_INP_UniControl ctl[CTL_COUNT];
  float mouse_sens = 0;  // shown value x 0.01 + 0.1
  float look_factor = 0;
  i32 invert_mouse = 0, mouse_look = 0;  // mouse_look non-zero: the mouse turns the view
  i32 test_sound[36] = {};               // sound numbers on the keys A to Z, 0 to 9
};
static_assert(sizeof(s_GAM_Controls) == 392);

struct s_GUI_OPT_AUDIO_Settings {
  u32 music_volume = 80, sfx_volume = 100, speech_volume = 100, quality = 5, speakers = 0, net_speech = 0;
  u32 mic_volume = 70, mic_boost = 1, input_level = 50, recording_mode = 1, reverse_stereo = 0, disable_eax = 1;
  u32 multichannel_music = 0, software_buffers = 0;
};
struct s_GUI_OPT_GRAPHICS_Settings {
  float effect_details = 1, player_details = 1, graphics_details = 0.5f;
  u32 grass_grow = 1;
  float gamma = 0.5f;
};
struct s_GUI_OPT_GENERAL_Settings {
  u32 subtitles = 0, hint_windows = 1, whistle = 1, aim_switch = 0, menu_mouse = 1, crosshair_colour = 0;
  u32 crosshair_shape = 0, blood = 2, reality = 0, check_updates = 1, bayonet = 0;
};

struct GAM_LGS_init_info {
  float x = 0, y = 0, width = 0, height = 0;
};

// What an open-scene dialog shows of a file. The caller deletes the thumbnail.
struct s_GAM_SCO_OPEN_info {
  s_BMP* thumbnail = nullptr;
  SYSTEMTIME created, modified;
  char author[1024] = {}, note[1024] = {};
  u32 counts[11] = {};
  char description[1024] = {};
  char sub_level[64] = {};
};

struct s_ED_DamageDialogData {
  u32 on = 0;
  float value[3] = {};
};
