/*
 * Checks the weapon list before it goes into the data: the text is cut into commands with their
 * values, and each command has to be known and have exactly its number of values. The values are
 * counted, not understood. The first mistake ends the work with the line of its command, before
 * anything is added; a good list passes on whole, comments included, with Windows line ends.
 */
#include "tools/mkdata/weapons.h"

#include <algorithm>
#include <map>
#include <string>

#include "tools/mkdata/make.h"

// How many values stand behind each command of the weapon list.
static const std::map<std::string, u32> VALUE_COUNTS = {
    {"a_ammotype", 5},
    {"a_ammotype_isweap", 2},
    {"m_new", 1},
    {"m_damage", 3},
    {"m_fly", 2},
    {"m_dropext", 1},
    {"m_trace", 1},
    {"m_moment", 2},
    {"m_group", 1},
    {"m_piercing", 2},
    {"w_new", 3},
    {"w_model", 1},
    {"w_use", 3},
    {"w_magazine", 4},
    {"w_mag_reload", 3},
    {"w_stamina", 1},
    {"w_slot", 1},
    {"w_animgroup", 1},
    {"w_aim_rotmult", 3},
    {"w_aim_zoom", 2},
    {"w_noaim_zoom", 1},
    {"w_aimswing", 7},
    {"w_genspch", 4},
    {"w_bayonet", 4},
    {"w_mp", 3},
    {"w_pickinfo", 3},
    {"w_tracer", 0},
    {"w_flashrot", 1},
    {"w_hud", 4},
    {"w_hud2", 4},
    {"w_obstacle", 1},
    {"w_reload_signal", 2},
    {"w_ai_props", 3},
    {"w_movespd", 2},
    {"w_b_new", 2},
    {"w_b_new_butthit", 0},
    {"w_b_new_bayonet", 0},
    {"w_b_repeat", 1},
    {"w_b_magazine", 2},
    {"w_b_snd", 3},
    {"w_b_heardist", 3},
    {"w_b_trace", 1},
    {"w_b_3pvanimonmove", 1},
    {"w_b_ai_use", 6},
    {"w_b_accur_run", 2},
    {"w_b_accur_walk", 2},
    {"w_b_accur_aimmove", 2},
    {"w_b_accur_stand", 4},
    {"w_b_accur_crouch", 4},
    {"w_b_accur_lie", 4},
    {"w_b_accur_aimstand", 4},
    {"w_b_accur_aimcrouch", 4},
    {"w_b_accur_aimlie", 4},
    {"w_b_accur_firechng", 1},
    {"w_b_accur_timechng", 1},
    {"w_b_camshock", 8},
    {"w_b_camshock_aim", 8},
    {"w_b_shot", 3},
    {"w_b_shot_snd", 3},
    {"w_b_shot_flash", 1},
    {"w_b_shot_light", 11},
    {"w_b_shot_force_move", 6},
    {"w_b_shot_force_stand", 6},
    {"w_b_shot_force_crouch", 6},
    {"w_b_shot_force_lie", 6},
    {"w_b_shot_force2_move", 11},
    {"w_b_shot_force2_move_aim", 11},
    {"w_b_shot_force2_stand", 11},
    {"w_b_shot_force2_stand_aim", 11},
    {"w_b_shot_force2_crouch", 11},
    {"w_b_shot_force2_crouch_aim", 11},
    {"w_b_shot_force2_prone_aim", 11},
};

// The names and values are views into `text`, which has to outlive them. "`m_fly 3 4" gives the
// name m_fly and the values 3 and 4.
std::vector<s_WeaponCommand> SplitWeapons(std::string_view text) {
  std::vector<s_WeaponCommand> commands;
  u32 line = 1;
  for (size_t i = 0; i < text.size();) {
    if (text[i] == '\n') line++;
    // Without the cast, bytes above 127 could be negative and count as blanks.
    if (static_cast<u8>(text[i]) <= ' ') {
      i++;
    } else if (text.substr(i).starts_with("//")) {
      // Stops at the line end and not behind it, so that the next round still counts the line.
      // Without one the comment runs to the end of the text.
      i = std::min(text.find('\n', i), text.size());
    } else {
      size_t end = i;
      while (end < text.size() && static_cast<u8>(text[end]) > ' ') end++;
      const bool is_command = text[i] == '`';
      // A value before the first command opens one with an empty name, so that `back()` below has
      // something to hold it.
      if (is_command || commands.empty())
        commands.push_back({text.substr(i + 1, is_command ? end - i - 1 : 0), {}, line});
      if (!is_command) commands.back().values.push_back(text.substr(i, end - i));
      i = end;
    }
  }
  return commands;
}

// The game reads the list as one long stream: a missing value would shift everything behind it.
bool MAKE_Weapons(c_Making* making) {
  for (const s_WeaponCommand& command : SplitWeapons(making->text)) {
    // A lone ` has an empty name too and ends here.
    if (command.name.empty()) return making->Fail("values without a command", command.line);
    const std::string name(command.name);
    const auto known = VALUE_COUNTS.find(name);
    if (known == VALUE_COUNTS.end()) return making->Fail("no command `" + name, command.line);
    if (known->second != command.values.size())
      return making->Fail("`" + name + " needs " + std::to_string(known->second) + " values, not " +
                              std::to_string(command.values.size()),
                          command.line);
  }
  return MAKE_WindowsText(making);
}
