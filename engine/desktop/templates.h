// The dialogs that the program carries. Each part of it has rows of its own, beside the code that opens them.
#pragma once

#include <deque>
#include <initializer_list>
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
  colour,
  title,  // what the dialog is called; no control
  panel,  // the same, of one that stands at the side of the view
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
  bool number = false;            // edits: takes nothing else
  bool finds = false;             // edits: looks for rows in what follows
  bool utf8 = false;              // edits: takes all letters; their text is UTF-8, not 8-bit
  bool log = false;               // lists: lines of the program's log
  bool beside = false;            // stands in the row of the control before it
  int lo = 0, hi = 0;             // numbers: their range, where one is known
  std::string_view purpose = {};  // a few words for whoever operates the dialog; part of the template's text
  std::string_view nothing = {};  // what stands in it while it is empty; likewise

  // "Place: x; in metres": what a row is called by its first control, the control's own name and what else one may want
  // to know.
  std::string_view RowName() const;
  std::string_view Name() const;
  std::string_view Hint() const;
};

// A static object of this type makes its rows known. A row has the dialog's name and one line for each control, in the
// order in which they stand: its kind (see KINDS in templates.cpp), its id and what it is for. Plain labels, and
// controls that nothing gives a meaning, have no words. "+" before the kind puts a control into the row of the one
// before it, "0..255" after the id gives a number's range. A group holds all that follows up to the next one.
// What stands behind "| " is shown in the control while there is nothing in it.
struct s_DialogRows {
  s_DialogRows(std::initializer_list<s_TEMPLATE> rows);
};
const std::deque<s_TEMPLATE>& AllDialogs();

// The controls of a template in order.
std::vector<s_CTL_DEF> ParseTemplate(const char* controls);
