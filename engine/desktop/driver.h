// The hands of a user: tests and the command line open dialogs, read them, type, click, choose files and answer boxes.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/desktop/windows.h"

namespace desk {

void OnDialog(const char* templ, std::function<void(s_WND*)> step);  // runs when this modal dialog opens next; queues
void OnIdle(std::function<bool()> step);  // runs when a modal dialog waits and nothing else is left; false: nor has it
s_WND* Find(const char* templ);           // open dialogs
s_WND* Top();
std::vector<s_WND*> Open();    // every open dialog, the newest last
std::string Name(s_WND* dlg);  // the template it was made from
std::vector<int> Controls(s_WND* dlg);

// Each acts like the user: focus first, then the messages that the action causes. False: no such control, or it is
// disabled.
bool Type(s_WND* dlg, int id, const char* text);
bool Click(s_WND* dlg, int id);
bool Choose(s_WND* dlg, int id, int row, bool on = true);
bool DblClick(s_WND* dlg, int id, int row);
bool Slide(s_WND* dlg, int id, int pos);
bool Step(s_WND* dlg, int id, int delta);  // arrows of an up-down; drags the chosen marks of the frame bar
bool Tab(s_WND* dlg, int id, int index, bool right = false);
enum e_TREE : int { TREE_SELECT = 0, TREE_DOUBLE = 1, TREE_RIGHT = 2 };
bool Tree(s_WND* dlg, int id, const char* path, int how);  // "Package\\g\\a.bes"

void Key(int vk, bool down);  // with the letter that a plain keyboard has there
void Press(int vk);
bool SeesCursor();                        // false: the program hides it, or has none
bool IsCursorHeld();                      // hidden to be moved by hand, as when a view is turned
void KeyAt(u32 scan, int vk, bool down);  // by its place, and by its name in the user's layout; letters come apart
void Char(char16_t letter);
bool Strike(char16_t letter);           // the key that has it, with Shift where it needs that; false: no key has it
void Mouse(int x, int y, int buttons);  // screen pixels; 1 left, 2 right, 4 middle
void Wheel(int delta);                  // 120 a step
bool MenuPick(u32 command);             // answers an open pop-up menu, else the menu of the main window

std::string Text(s_WND* dlg, int id);
std::vector<std::string> Rows(s_WND* dlg, int id);
int State(s_WND* dlg, int id);  // check state, selected row or tab, position
const s_BMP* Picture(s_WND* dlg, int id);

// Answers are taken in the order of their giving.
void Answer(int id);
void PickFile(std::vector<std::string> paths);  // below the root; empty: cancel
void PickColour(u32 bgr);
// Every question of the program asks here. The last answer offered changes least; it holds when nobody answers.
int TakeAnswer(const std::string& caption, const std::string& text, const std::vector<int>& offered);

std::vector<std::string> TakeLog();  // boxes, opened web pages, status texts
void Log(const std::string& line);

// Says that a person looks on. `find` tells what he sees at a place of the screen, and questions without a prepared
// answer wait for his. Null: he is gone.
void Watch(std::function<s_WND*(POINT)> find);

// Strict: a question or chooser that nobody answers is a failure. The handler gets its text; without one the program
// ends.
void Strict(bool on);
void OnUnanswered(std::function<void(const std::string&)> handler);

void Reset();  // closes all windows and forgets everything queued
}  // namespace desk
