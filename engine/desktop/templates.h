// The dialogs and menus that the program carries.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "engine/desktop/windows.h"

enum class e_CTL : u8 {
  none,  // a top window
  text,
  group,
  edit,
  button,
  check,
  radio,
  list,
  combo,
  picture,
  track,
  updown,
  tree,
  tab,
  frame_bar,
  toolbar,
  status,
};

struct s_CTL_DEF {
  e_CTL kind = e_CTL::none;
  int id = 0;
  int radio_group = 0;            // radio buttons with the same number exclude each other
  bool sorted = false;            // lists
  bool multiple = false;          // lists: several rows can be marked
  bool lines = false;             // edits with several lines
  bool three = false;             // check boxes with an indeterminate state
  bool is_button = false;         // pictures that can be clicked
  std::string_view purpose = {};  // a few words for whoever operates the dialog; part of the template's text
};

std::span<const s_TEMPLATE> AllDialogs();

// The controls of a template in order.
std::vector<s_CTL_DEF> ParseTemplate(const char* controls);
