// What all pages with edits rely on, so that looking at a value never changes it: an edit writes only a text that the
// user gave it, and only to the selection that the page was laid out for.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/desktop/windows.h"
#include "engine/scene/node.h"

class c_ED_PropertyPage {
 public:
  s_WND* window = nullptr;  // null = closed

  void Open(s_WND* page);  // for the present selection
  void Close() { *this = {}; }
  s_WND* Control(int id) const { return GetDlgItem(window, id); }

  // The edit reports this like typing; its handler sees IsFilling meanwhile.
  void Show(int id, const std::string& text);
  bool IsFilling() const { return filling; }
  bool IsChanged(int id) const;                   // since it was shown or taken
  std::optional<std::string> TakeChange(int id);  // each change once

  bool TakeFocusChange();  // the focus has left the window that had it at the last call
  bool HasItsSelection() const;
  s_NOD* FirstNode() const;  // of that selection; null once it is gone

 private:
  std::map<int, std::string> shown;
  std::vector<s_NodRef> selection;
  s_WND* last_focus = nullptr;
  bool filling = false;
};

// The number that a typed text begins with, else 0.
float ED_TextToFloat(const std::string&);
i32 ED_TextToInt(const std::string&);
