// The one place that knows how each kind of control looks and works by hand.
#pragma once

#include <deque>
#include <functional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/desktop/window_data.h"
#include "host/window/drawing.h"

using t_Actions = std::deque<std::function<void()>>;

// A double click is under way: what the first click has brought about, such as a model's picture, must not move the row
// away from the second.
bool MayClickAgain();

class c_ControlsView {
 public:
  using t_Row = std::vector<s_WND*>;

  explicit c_ControlsView(t_Actions* a) : actions(a) {}

  void Draw(s_WND* dialog);  // all that lies in it, into the window that is being drawn
  // Call these two around all that is drawn into one window: its lists share the height that the rest leaves of `most`.
  void BeginWindow(const s_WND* owner, float most);
  void EndWindow();
  void DrawTools(s_WND* toolbar, bool is_column);
  // What is being typed now counts; for whoever is about to do something that relies on it.
  void FinishTyping();
  bool HasTyped() const;  // Esc takes that back first
  bool LetGoOfNumber();   // that is being pulled; false: there is none
  void DropUnseen();      // after each frame

 private:
  struct s_Typing {
    s_WND* edit = nullptr;
    std::string text;  // UTF-8
    float number = 0;
    bool changed = false;
    bool pulls = false;  // a held button moves the number
  };
  struct s_ListState {
    std::string wanted;  // only rows that hold this are shown
    int seen = -1;       // the chosen row when it was drawn last
    float height = 0;    // of a tree, likewise
    bool shrinks = false;
  };
  struct s_Height {
    float least = 0, wanted = 0, given = 0;
  };
  struct s_Window {
    std::vector<s_Height> lists;  // from top to bottom
    float most = 0;
    bool seen = false;
  };
  struct s_Picture {
    c_ShownPicture shown;
    float height = 0;  // that it had when there was something in it
    bool seen = false;
  };

  void DrawPages(const std::vector<s_WND*>& pages);
  void DrawRow(const t_Row& row);
  std::string NameOf(const s_WND* first) const;
  void DrawRowName(const t_Row& row, const std::string& name);
  float ShareWidth(const t_Row& row, float left) const;
  float NaturalWidth(const s_WND* c) const;  // 0: takes what is left
  void DrawControl(s_WND* c, float width, bool named);
  void Text(s_WND* c);
  void TakeFocus(const s_WND* c);
  void Edit(s_WND* c, float width, bool named);
  void Number(s_WND* c, float width, bool named);
  void EndEdit(s_WND* c);
  void Button(s_WND* c, float width);
  void Check(s_WND* c);
  void List(s_WND* c, float width);
  void ListRows(s_WND* c, s_ListState* state);
  void ListRow(s_WND* c, s_ListState* state, int row);
  void RowWithMark(s_WND* c, int row, const std::string& text);
  void ChooseRow(s_WND* c, int row, bool on);
  void Search(s_ListState* state, float width);
  float ShareHeight(float least, float wanted);
  void Combo(s_WND* c, float width);
  void Tree(s_WND* c, float width);
  void TreeItems(s_WND* c, const s_TVITEM& parent, const std::string& path, const std::string& wanted);
  void Track(s_WND* c, float width);
  void Steps(s_WND* c);
  void Tabs(s_WND* c);
  void FrameBar(s_WND* c, float width);
  void ChooseMark(s_WND* c, int frame);
  void Colour(s_WND* c);
  void Picture(s_WND* c, float width);
  s_Picture& Shown(const void* key, const s_WindowPicture& picture);

  void Do(std::function<void()> action) { actions->push_back(std::move(action)); }
  void DoInView(s_WND* c, std::function<void()> action);

  t_Actions* actions;
  s_Typing typing;
  const s_WND* focus = nullptr;  // of the desktop, when it was drawn last
  std::unordered_map<const s_WND*, s_ListState> lists;
  std::unordered_map<const void*, s_Picture> pictures;
  std::unordered_map<const s_WND*, s_Window> windows;
  s_Window* window = nullptr;  // that is being drawn
  size_t next_list = 0;        // in it
  std::string group;           // whose controls are being drawn
  bool has_search = false;     // the dialog looks for rows itself
  int searched_in = -1;        // the last frame in which somebody looked for a row
  int dragged_from = 0;        // frame bar
};

std::string ToShow(std::string_view text);    // from the desktop's code page
std::string Caption(std::string_view words);  // with a capital
