// A running server as its owner sees it: the console, the line for commands, those that begin like it, and the counts.
#pragma once

#include "engine/desktop/window_data.h"
#include "host/window/controls_view.h"

class c_ServerView {
 public:
  explicit c_ServerView(t_Actions* done) : actions(done) {}
  static s_WND* Find();  // the server's window; null: none runs
  void Draw(s_WND* dialog, bool usable);

 private:
  static int OnLine(struct ImGuiInputTextCallbackData* data);
  void Console(float height);
  void Line(s_WND* dialog, bool usable);
  void Commands(s_WND* dialog);
  void Press(s_WND* control, u32 key);
  void Enter(s_WND* control);

  t_Actions* actions;
  s_WND* edit = nullptr;
  std::string line;   // UTF-8
  std::string known;  // what the server's window has, once all actions are done
  u32 seen_lines = 0;
  bool refuses_copied = false;  // in this frame
};
