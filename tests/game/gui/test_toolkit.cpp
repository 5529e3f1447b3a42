// The toolkit without a game: a tree on a small canvas, worked with keys and mouse.
#include <gtest/gtest.h>

#include "engine/desktop/clipboard.h"
#include "game/gui/array.h"
#include "game/gui/dialog.h"
#include "game/gui/edit.h"
#include "game/gui/lists.h"
#include "game/gui/root.h"
#include "game/gui/scrolling.h"
#include "game/gui/text.h"

namespace {

using t_Heard = std::vector<std::pair<u32, GUI_PARAM>>;

// Stands in for the application's panel: it writes down each message with its first parameter, so
// a test can compare the whole sequence.
struct c_Listener : c_GUI_AppObject {
  using c_GUI_AppObject::c_GUI_AppObject;
  // The return value decides how far a message goes: with takes false it travels on to the parent
  // panel, which then hears it as well.
  bool OnChildMessage(c_GUI_BasicObject*, u32 msg, GUI_PARAM p1, GUI_PARAM) override {
    heard.push_back({msg, p1});
    return takes;
  }
  t_Heard heard;
  bool takes = true;
};

class Toolkit : public testing::Test {
 protected:
  template <class T>
  T* Add(i32 height = 20, c_GUI_BasicObject* parent = nullptr) {
    // The place is relative to the parent, but next_y is one counter for the whole test, so
    // objects put into different parents still get different heights.
    const s_GUI_Rect place{10, next_y, 200, height};
    next_y += height + 4;
    return new T({.parent = parent ? parent : panel, .rect = place});
  }
  void Press(std::initializer_list<u32> keys, u32 mods = 0) {
    for (const u32 key : keys) {
      root.PressKey({key, mods});
      // What a key sets off, such as a change of focus or a closing box, has to be finished before
      // the next key is sent.
      root.Settle();
    }
  }
  void Type(std::u16string_view text) {
    root.Settle();
    for (const char16_t c : text) root.TypeChar(c);
  }
  void Click(const c_GUI_BasicObject* object, i32 x = 5, i32 y = 5) {
    const s_GUI_Rect place = object->GetCanvasRect();
    root.PressMouse(place.x + x, place.y + y, 0);
    root.ReleaseMouse(place.x + x, place.y + y);
    root.Settle();
    // A second passes after each click, so that two calls in a row are not taken for a double
    // click. Tests that want one call PressMouse and ReleaseMouse themselves.
    root.Tick(1000);
  }

  c_GUI_Root root{400, 300, c_GUI_Style()};
  // The panel is built from root and its area, so root has to stay declared before it.
  c_Listener* panel = new c_Listener({.parent = &root, .rect = root.GetArea()});
  i32 next_y = 4;
};

TEST_F(Toolkit, MessagesGoToTheCallbackThenUpThePanelsAndOnlyTheUserCausesThem) {
  auto* const inner = new c_Listener({.parent = panel, .rect = root.GetArea()});
  inner->takes = false;
  auto* const box = Add<c_GUI_CheckBox>(20, inner);
  auto* const button = Add<c_GUI_Button>(20, inner);
  int presses = 0;
  button->On(GUI_APP_BUTTON, [&] { presses++; });

  // Setting the state from code sends nothing. The first message is that of the first click, which
  // turns UNDECIDED into 1; the second click gives 0.
  box->SetState(c_GUI_CheckBox::UNDECIDED);
  Click(box);
  Click(box);
  Click(button);
  button->Enable(false);
  Click(button);
  EXPECT_EQ(presses, 1);
  // The button's presses are missing here because its callback has taken them. The box has no
  // callback, so its messages reach inner, which declines them, and then panel.
  EXPECT_EQ(inner->heard, (t_Heard{{GUI_APP_CHECKBOX, 1}, {GUI_APP_CHECKBOX, 0}}));
  EXPECT_EQ(panel->heard, inner->heard);
  // No key or click is being handled at this moment, so the call is turned down and the panel's
  // count stays at 2.
  EXPECT_FALSE(box->NotifyApp(GUI_APP_BUTTON, 0, 0));
  EXPECT_EQ(panel->heard.size(), 2u);
}

TEST_F(Toolkit, TheFocusGoesRoundWhatIsUsableAndIsNeverLost) {
  c_GUI_Button* b[5];
  for (auto& button : b) button = Add<c_GUI_Button>();
  b[1]->Enable(false);
  b[3]->Show(0);
  root.Settle();
  // Button 1 is disabled and 3 is hidden, so Tab goes from 0 to 2 and 4 and round to 0 again;
  // Shift+Tab goes back from 0 to 4.
  for (const int expected : {2, 4, 0}) {
    Press({GUI_KEY_TAB});
    EXPECT_EQ(root.GetFocus(), b[expected]);
  }
  Press({GUI_KEY_TAB}, GUI_MOD_SHIFT);
  EXPECT_EQ(root.GetFocus(), b[4]);
  b[4]->On(GUI_APP_BUTTON, [&] { b[4]->Release(); });  // in its own handler
  Press({GUI_KEY_ENTER});
  // The button that had the focus is gone. The next usable one after the last is the first, and
  // when that is disabled too the focus goes on to 2.
  EXPECT_EQ(root.GetFocus(), b[0]);
  b[0]->Enable(false);
  root.Settle();
  EXPECT_EQ(root.GetFocus(), b[2]);
}

TEST_F(Toolkit, AMessageBoxAloneGetsInputAndGivesTheFocusBack) {
  Add<c_GUI_Button>();
  auto* const behind = Add<c_GUI_Button>();
  behind->SetFocus();
  std::vector<u32> answers;
  c_GUI_MessageBox* const box = GUI_MessageBoxW(panel, u"title", u"text", GUI_MB_YES | GUI_MB_NO, nullptr);
  box->On(GUI_APP_MSGBOX, [&] {
    answers.push_back(box->GetAnswer());
    // The second box is opened while the first is still reporting its answer. Both have to close
    // before the focus may return to the button behind them.
    GUI_MessageBoxW(panel, u"second", u"", GUI_MB_OK, nullptr)->On(GUI_APP_MSGBOX, [&] { answers.push_back(0); });
  });
  Click(behind);
  // The click before this must not reach the button behind. The tabs stay within the first box,
  // Enter answers it with YES, and Escape closes the second, whose handler adds the 0.
  Press({GUI_KEY_TAB, GUI_KEY_TAB, GUI_KEY_TAB, GUI_KEY_ENTER, GUI_KEY_ESCAPE});
  EXPECT_EQ(answers, (std::vector<u32>{GUI_MB_YES, 0}));
  EXPECT_TRUE(panel->heard.empty());
  EXPECT_FALSE(root.HasModal());
  EXPECT_EQ(root.GetFocus(), behind);
}

TEST_F(Toolkit, AnEditBoxKeepsItsLengthAndCutsWhatItHandsOut) {
  auto* const edit = Add<c_GUI_EditBox>();
  edit->SetMaxLength(5);
  // Seven letters are typed and five kept. Backspace at the start does nothing, Delete takes the
  // a, and x goes in after the b, which makes room for no more than the five allowed.
  Type(u"ab\u0416defg");
  Press({GUI_KEY_HOME, GUI_KEY_BACKSPACE, GUI_KEY_DELETE, GUI_KEY_RIGHT});
  Type(u"x");
  EXPECT_EQ(edit->GetTextA(), "bx?de");
  // Five letters, one Delete and the x make 7 messages. The two letters over the limit, the idle
  // Backspace and the moves of the caret send none.
  EXPECT_EQ(panel->heard.size(), 7u);
  char small[3];
  // Three bytes hold two letters and the closing zero; the result counts the letters copied.
  EXPECT_EQ(edit->GetTextA(small, sizeof small), 2u);
  EXPECT_STREQ(small, "bx");
  Press({'A'}, GUI_MOD_CONTROL);
  Type(u"new");
  EXPECT_EQ(edit->GetTextA(), "new");
  Press({'A'}, GUI_MOD_CONTROL);
  Press({GUI_KEY_DELETE});
  EXPECT_EQ(edit->GetTextA(), "");
}

TEST_F(Toolkit, MarkedTextIsCopiedAndAPasswordIsNot) {
  auto* const from = Add<c_GUI_EditBox>();
  auto* const to = Add<c_GUI_EditBox>();
  auto* const password = Add<c_GUI_EditBox>();
  password->SetPasswordChar(u'*');
  from->SetText(u"127.0.0.1:19900");
  from->SetFocus();
  Press({GUI_KEY_HOME});
  for (int i = 0; i < 9; i++) Press({GUI_KEY_RIGHT}, GUI_MOD_SHIFT);
  Press({'C'}, GUI_MOD_CONTROL);
  to->SetFocus();
  to->SetMaxLength(12);
  // The first paste brings 9 letters. Only 3 of the second still fit into 12, so it is cut instead
  // of refused.
  Press({'V', 'V'}, GUI_MOD_CONTROL);
  EXPECT_EQ(to->GetTextA(), "127.0.0.1127");
  password->SetFocus();
  Type(u"secret");
  // Neither the clipboard nor the text changes: the next paste still brings the address, and it
  // replaces the password because that is still marked.
  Press({'A', 'X'}, GUI_MOD_CONTROL);
  EXPECT_EQ(password->GetTextA(), "secret");
  Press({'V'}, GUI_MOD_CONTROL);
  EXPECT_EQ(password->GetTextA(), "127.0.0.1") << "in place of what is marked";
  from->SetFocus();
  Press({GUI_KEY_END});
  // Six steps back from the end mark ":19900", which the cut then removes.
  for (int i = 0; i < 6; i++) Press({GUI_KEY_LEFT}, GUI_MOD_SHIFT);
  Press({'X'}, GUI_MOD_CONTROL);
  EXPECT_EQ(from->GetTextA(), "127.0.0.1");
  // An edit box has a single line: the paste skips the leading line break, keeps the blank after
  // it and stops at the next break.
  CLP_Copy("\n second line\nthird");
  Press({'V'}, GUI_MOD_CONTROL);
  EXPECT_EQ(from->GetTextA(), "127.0.0.1 second line");
}

TEST_F(Toolkit, ARefusedLetterChangesNothingAndIsToldUntilTheBoxIsLeftOrEmpty) {
  auto* const password = Add<c_GUI_EditBox>();
  Add<c_GUI_EditBox>();
  password->SetPasswordChar(u'*');
  // Everything is invalidated and drawn into a new bitmap, so two looks differ only if the toolkit
  // would show something different, not because of what was drawn before.
  const auto look = [&] {
    const t_GUIB_BitmapRef canvas(new c_GUIB_Bitmap(400, 300));
    root.Invalidate(root.GetArea());
    root.Draw(canvas.get());
    return std::vector<u32>(canvas->GetPixels(), canvas->GetPixels() + 400 * 300);
  };
  Type(u"river");
  const auto before = look();
  Press({'A'}, GUI_MOD_CONTROL);
  panel->heard.clear();
  Press({'C'});
  Type(u"с");
  const auto told = look();
  EXPECT_NE(told, before);
  CLP_Copy("секрет1945");
  // The digits at the end would be acceptable, but the text is refused as a whole: neither the box
  // nor the panel notices a part of it.
  Press({'V'}, GUI_MOD_CONTROL);
  EXPECT_EQ(password->GetTextA(), "river");
  EXPECT_TRUE(panel->heard.empty());
  Press({'1'});
  Type(u"1");
  EXPECT_EQ(password->GetTextA(), "1") << "what was marked still is";
  const auto typed_on = look();
  EXPECT_NE(typed_on, told) << "one sees that it is taken";
  // Emptying the box ends the notice. The same single letter typed again therefore looks different
  // from typed_on, where the notice was still showing.
  Press({GUI_KEY_BACKSPACE});
  Type(u"1");
  EXPECT_NE(look(), typed_on);
  Press({GUI_KEY_BACKSPACE});

  Type(u"river");
  // The clipboard still holds the refused text, and a refused paste has to look just like a
  // refused letter.
  Press({'V'}, GUI_MOD_CONTROL);
  EXPECT_EQ(look(), told);
  Press({GUI_KEY_TAB});
  // Leaving the box and coming back ends the notice without touching the text.
  Press({GUI_KEY_TAB}, GUI_MOD_SHIFT);
  EXPECT_EQ(look(), before);
}

TEST_F(Toolkit, ANumberStaysInsideItsRangeAndCanBeTypedThroughSmallerOnes) {
  auto* const number = Add<c_GUI_NumberEdit>();
  // The third and fourth numbers are the range, then come the starting value and the small and
  // large steps. 9999 is brought down to 2000, while a range from 5 to 4 is refused and leaves the
  // earlier one in force.
  const i32 good[] = {1, 2, 50, 2000, 9999, 10, 100}, bad[] = {1, 2, 5, 4, 4, 1, 1};
  EXPECT_EQ(number->SetParams(good), 0);
  EXPECT_EQ(number->SetParams(bad), c_GUI_NumberEdit::BAD_RANGE);
  EXPECT_EQ(number->GetValue(), 2000);
  Type(u"1x20");
  EXPECT_EQ(number->GetValue(), 120);
  // Left takes 10 from 120. Page Down would take 100 from 110, but stops at the lower end, 50.
  // These are messages 2 and 3, since the typing before them has sent two.
  Press({GUI_KEY_LEFT, GUI_KEY_PAGE_DOWN});
  // Far more digits than 32 bits can hold: the value must stop at the limit and not wrap round.
  Type(u"99999999999999");
  EXPECT_EQ(panel->heard[2].second, 110);
  EXPECT_EQ(panel->heard[3].second, 50);
  EXPECT_LE(number->GetValue(), 2000);
}

TEST_F(Toolkit, AListScrollsToItsSelectionAndReportsItemData) {
  auto* const list = Add<c_GUI_ListBox>(62);  // three rows
  for (u32 i = 0; i < 10; i++) list->SetItemData(static_cast<u32>(list->AddItemA("row")), 100 + i);
  EXPECT_EQ(list->GetSelectedRow(), GUI_NO_ROW);
  // End selects row 9, and Down has nowhere to go and reports nothing. With rows 7 to 9 in view, a
  // click on the top one gives 107.
  Press({GUI_KEY_END, GUI_KEY_DOWN});
  Click(list);  // the top row of those shown
  Press({GUI_KEY_ENTER});
  EXPECT_EQ(panel->heard, (t_Heard{{GUI_APP_LISTSEL, 109}, {GUI_APP_LISTSEL, 107}, {GUI_APP_LISTPICK, 107}}));
  list->DeleteItem(0);
  // The selection belongs to the item, not to the row number: item 107 has moved from row 7 to row
  // 6 and is still selected.
  EXPECT_EQ(list->GetItemData(list->GetSelectedRow()), 107u);

  const s_GUI_Rect place = list->GetCanvasRect();
  auto* const entry = new c_GUI_Button({.parent = panel, .rect = place});
  // The button has no callback, so its message reaches the panel and follows the LISTPICK left
  // from before. The next two clicks come without a Tick between them, and the second of these is
  // the double click that picks.
  for (const bool picks : {false, false, true}) {
    root.PressMouse(place.x + 5, place.y + 5, 0);
    root.ReleaseMouse(place.x + 5, place.y + 5);
    EXPECT_EQ(panel->heard.back().first == GUI_APP_LISTPICK, picks) << "the first click is for what covers the list";
    entry->Show(false);
  }

  list->SetListFlags(GUI_LIST_MULTIPLE);
  // Row 6 is the selected one, so Shift+Up adds row 5 to it. Up alone then moves to row 4 and
  // drops both.
  Press({GUI_KEY_UP}, GUI_MOD_SHIFT);
  EXPECT_TRUE(list->IsSelected(5) && list->IsSelected(6));
  Press({GUI_KEY_UP});
  EXPECT_FALSE(list->IsSelected(5) || list->IsSelected(6));
}

TEST_F(Toolkit, AComboBoxReportsOnlyWhatWasChosen) {
  auto* const combo = Add<c_GUI_ComboBox>();
  auto* const covered = Add<c_GUI_Button>();
  for (const char* const item : {"a", "b", "c"}) combo->AddItemA(item);
  // Only rows 0 to 2 exist, so this selects nothing.
  combo->Select(3);
  EXPECT_EQ(combo->GetSelected(), GUI_NO_ROW);
  combo->Select(0);
  // Left stops at the first item, and the list opened with Enter is left with Escape, which drops
  // the move made in it.
  Press({GUI_KEY_LEFT, GUI_KEY_ENTER, GUI_KEY_DOWN, GUI_KEY_ESCAPE});
  EXPECT_TRUE(panel->heard.empty());
  Click(combo);
  // This point lies 24 + 19 = 43 below the top of the combo box, so 23 below its bottom edge, on
  // the second row. That is item 1; the second Right later finds no item after 2 and is silent.
  Click(covered, 5, 19);  // the dropped list lies over it
  Press({GUI_KEY_RIGHT, GUI_KEY_RIGHT});
  EXPECT_EQ(panel->heard, (t_Heard{{GUI_APP_COMBOSEL, 1}, {GUI_APP_COMBOSEL, 2}}));
}

TEST_F(Toolkit, AScrollPanelKeepsTheFocusInSight) {
  auto* const scroll = new c_GUI_ScrollPanel({.parent = panel, .rect = {0, 30, 300, 70}});
  for (int i = 0; i < 8; i++) Add<c_GUI_Button>(20, scroll);
  scroll->SetContentHeight(next_y);
  // Ten steps for eight buttons, so the end is passed too. A full height of 20 in common means
  // that the focused button is not cut off at either edge.
  for (int i = 0; i < 10; i++) {
    Press({GUI_KEY_DOWN});
    EXPECT_EQ(root.GetFocus()->GetCanvasRect().Common(scroll->GetCanvasRect()).h, 20) << i;
  }
}

TEST_F(Toolkit, TheMouseSetsSlidersCaretsAndNumbers) {
  auto* const slider = Add<c_GUI_Slider>();
  auto* const edit = Add<c_GUI_EditBox>();
  auto* const number = Add<c_GUI_NumberEdit>();
  slider->SetRange(10, 20, true);
  const s_GUI_Rect track = slider->GetCanvasRect();
  // A third of the way from 10 to 20 is about 13; the margin of 1 allows for the rounding and the
  // ends of the track.
  root.PressMouse(track.x + track.w / 3, track.y + 5, 0);
  EXPECT_NEAR(slider->GetValue(), 14, 1);
  root.MoveMouse(399, 299);  // it follows a drag that leaves it
  root.ReleaseMouse(399, 299);
  root.MoveMouse(track.x, track.y + 5);
  EXPECT_EQ(slider->GetValue(), 20);

  // The click that brings the focus counts from the first letter shown before it.
  const c_GUI_Style style;
  edit->SetTextA(std::string(60, 'a').c_str());
  Click(edit, style.Margin() + 2 * style.Get(GUI_ST_FONTW));
  Type(u"x");
  EXPECT_EQ(edit->GetTextA().find('x'), 2u);

  edit->Suggest("someone");
  Click(edit, style.Margin());
  Type(u"me");
  EXPECT_EQ(edit->GetTextA(), "me");
  Click(edit, style.Margin());
  Type(u"to");
  EXPECT_EQ(edit->GetTextA(), "tome") << "only the first click leaves it marked";

  const i32 params[] = {1, 2, 0, 100, 50, 5, 10};
  number->SetParams(params);
  // Two clicks at the right end add 5 each, the middle changes nothing, and the left end takes 5
  // away: 50, 60, 55.
  for (const i32 x : {195, 195, 100, 5}) Click(number, x);
  EXPECT_EQ(number->GetValue(), 55);
}

TEST_F(Toolkit, TheWheelAndTheBarScrollWhatIsUnderTheMouse) {
  auto* const scroll = new c_GUI_ScrollPanel({.parent = panel, .rect = {0, 0, 300, 100}});
  auto* const short_list = Add<c_GUI_ListBox>(62, scroll);
  auto* const long_list = Add<c_GUI_ListBox>(62, scroll);
  for (u32 i = 0; i < 10; i++) long_list->AddItemA("row");
  scroll->SetContentHeight(400);
  const auto scrolled = [&] { return 4 - short_list->GetCanvasRect().y; };

  root.MoveMouse(20, 80);
  root.TurnWheel(1);
  EXPECT_EQ(scrolled(), 0);
  root.MoveMouse(20, 10);
  root.TurnWheel(1);  // a list with nothing to scroll leaves it to the panel
  EXPECT_GT(scrolled(), 0);
  Click(long_list);
  // One turn of the wheel has moved the long list by three rows, so the top row in view is row 3.
  EXPECT_EQ(long_list->GetSelectedRow(), 3u);
  root.PressMouse(298, 50, 0);
  root.MoveMouse(0, 299);
  // The content is 400 high and 100 of it is in view, so a drag past the end of the bar stops at
  // 300.
  EXPECT_EQ(scrolled(), 300);
}

TEST_F(Toolkit, ALongTextKeepsTheArrowKeysUntilItsEnd) {
  auto* const view = Add<GMenuGui::c_TextView>(60);
  auto* const below = Add<c_GUI_Button>();
  view->SetText(u"1\n2\n3\n4\n5\n6\n7\n8\n9");
  Click(view);
  // While there is text below, Down scrolls it and the focus stays. Only at the end does the key
  // move the focus on.
  Press({GUI_KEY_DOWN});
  EXPECT_EQ(root.GetFocus(), view);
  root.TurnWheel(9);
  Press({GUI_KEY_DOWN});
  EXPECT_EQ(root.GetFocus(), below);
}

TEST_F(Toolkit, DrawingOnlyWhatChangedGivesTheSamePictureAsDrawingAll) {
  auto* const combo = Add<c_GUI_ComboBox>();
  combo->AddItemA("one");
  combo->AddItemA("two");
  Add<c_GUI_EditBox>();
  Add<c_GUI_Slider>();
  Add<c_GUI_NumberEdit>();
  Add<c_GUI_CheckBox>();
  Add<c_GUI_Button>()->On(GUI_APP_BUTTON, [&] { GUI_MessageBoxW(panel, u"title", u"text", GUI_MB_OK, nullptr); });
  const t_GUIB_BitmapRef kept(new c_GUIB_Bitmap(400, 300)), fresh(new c_GUIB_Bitmap(400, 300));
  for (const u32 key : {GUI_KEY_ENTER, GUI_KEY_END, GUI_KEY_ENTER, GUI_KEY_TAB, GUI_KEY_TAB, GUI_KEY_RIGHT, GUI_KEY_TAB,
                        GUI_KEY_RIGHT, GUI_KEY_TAB, GUI_KEY_SPACE, GUI_KEY_TAB, GUI_KEY_ENTER, GUI_KEY_ESCAPE}) {
    Press({key});
    Type(u"7");
    root.Tick(600);
    // The partial drawing has to come first: a Draw uses up the marks of what has changed, and
    // Invalidate marks everything.
    root.Draw(kept.get());
    root.Invalidate(root.GetArea());
    root.Draw(fresh.get());
    ASSERT_TRUE(std::equal(kept->GetPixels(), kept->GetPixels() + 400 * 300, fresh->GetPixels())) << key;
  }
  // Draw returns the area it has drawn. Nothing has changed since the last one, so it must be
  // empty.
  EXPECT_TRUE(root.Draw(kept.get()).IsEmpty());
}

TEST(ToolkitTexts, AreCutAndWrappedToTheirCells) {
  EXPECT_EQ(GUI_Cut(u"12345678", 8), u"12345678");
  // The dots count towards the width: 5 letters and 3 dots make 8. With room for 2 only dots are
  // left, and a negative width gives nothing.
  EXPECT_EQ(GUI_Cut(u"123456789", 8), u"12345...");
  EXPECT_EQ(GUI_Cut(u"123", 2), u"..");
  EXPECT_EQ(GUI_Cut(u"123", -4), u"");
  // A line may fill the width exactly, an empty line is kept, and a word of 11 letters is broken
  // into 7 and 4.
  EXPECT_EQ(GUI_Wrap(u"one two three\n\nunbreakable", 7),
            (std::vector<std::u16string>{u"one two", u"three", u"", u"unbreak", u"able"}));
}

TEST(ToolkitArray, RefusesPlacesThatAreNotThereAndKeepsWholePointers) {
  c_DwordArray array;
  int here = 0;
  EXPECT_EQ(array.InsertAt(&here, 1), 0u);
  // InsertAt returns the new count, or 0 for a refused place. Each insertion at the front pushes
  // the first pointer on by one, so after 65 it stands at index 64.
  for (u32 i = 0; i < 65; i++) EXPECT_EQ(array.InsertAt(i ? nullptr : &here, 0), i + 1);
  EXPECT_EQ(array.buffer[64], &here);
  EXPECT_EQ(array.RemoveAt(65), 0u);
  EXPECT_EQ(array.RemoveAt(0), 64u);
  // 64 entries are left, and a smaller capacity cuts the count down to 3.
  EXPECT_TRUE(array.SetCapacity(3, true));
  EXPECT_EQ(array.count, 3u);
}

}  // namespace
