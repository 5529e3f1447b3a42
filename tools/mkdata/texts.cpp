// Text files: most are copied as they are.
#include <map>

#include "base/bytes.h"
#include "tools/mkdata/lines.h"
#include "tools/mkdata/make.h"

namespace {

// How many values stand behind each command of the weapon list.
const std::map<std::string, u32, std::less<>> VALUES = {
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

struct s_Command {
  std::string_view name;
  u32 values = 0, line = 0;
};

bool CheckCommand(c_Making* making, const s_Command& command) {
  if (command.name.empty()) return !command.values || making->Fail("values without a command", command.line);
  const auto known = VALUES.find(command.name);
  if (known == VALUES.end()) return making->Fail("no command `" + std::string(command.name), command.line);
  if (known->second == command.values) return true;
  return making->Fail("`" + std::string(command.name) + " needs " + std::to_string(known->second) + " values, not " +
                          std::to_string(command.values),
                      command.line);
}

// The game reads the list as one long stream: a missing value would shift everything behind it.
bool CheckWeapons(c_Making* making) {
  const std::string_view text = making->text;
  s_Command command;
  u32 line = 1;
  for (size_t i = 0; i < text.size();) {
    if (text[i] == '\n') line++;
    if (static_cast<u8>(text[i]) <= ' ') {
      i++;
    } else if (text.substr(i).starts_with("//")) {
      i = std::min(text.find('\n', i), text.size());
    } else {
      size_t end = i;
      while (end < text.size() && static_cast<u8>(text[end]) > ' ') end++;
      if (text[i] == '`') {
        if (!CheckCommand(making, command)) return false;
        command = {text.substr(i + 1, end - i - 1), 0, line};
      } else {
        command.values++;
      }
      i = end;
    }
  }
  return CheckCommand(making, command);
}

}  // namespace

bool MAKE_Copy(c_Making* making) {
  making->Add(making->path, making->text);
  return true;
}

bool MAKE_Link(c_Making* making) {
  making->AddLink();
  return true;
}

bool MAKE_WindowsText(c_Making* making) {
  std::string out;
  for (const char c : making->text) {
    if (static_cast<u8>(c) > 127) return making->Fail("this file takes plain letters only");
    if (c == '\r') continue;
    if (c == '\n') out += '\r';
    out += c;
  }
  making->Add(making->path, out);
  return true;
}

bool MAKE_Weapons(c_Making* making) { return CheckWeapons(making) && MAKE_WindowsText(making); }

bool MAKE_Calibration(c_Making* making) {
  constexpr size_t NUMBERS = 11;
  s_ByteWriter out;
  const auto line = [&](c_ModelText* text) {
    while (text->NumberFollows()) out.F32(text->Number());
  };
  if (!ReadLines(making, line)) return false;
  if (out.bytes.size() != NUMBERS * 4) return making->Fail("a calibration has eleven numbers");
  making->Add(making->WithExtension(".cal"), out.bytes);
  return true;
}
