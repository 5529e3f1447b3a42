/*
 * Drives the dialogs as a user would, through desk, and checks which messages reach the program
 * and in what order. Dialogs are opened with Listener, which notes the messages it knows in heard
 * and then passes all of them to the handler of the running test. Posted messages and timers
 * arrive only when a test pumps or waits, and time stands still unless the test moves it. A modal
 * dialog blocks its caller, so its script must be registered before it opens.
 */
#include <gtest/gtest.h>

#include <stdexcept>

#include "base/clock.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/keys.h"
#include "engine/desktop/loop.h"
#include "engine/desktop/menus.h"
#include "engine/desktop/pictures.h"
#include "engine/desktop/steps.h"
#include "engine/desktop/templates.h"
#include "engine/input/input.h"

namespace {

// What a dialog heard, as text: "1052:0x300" for a command, "n-402" for a notification, else the message.
std::vector<std::string> heard;
// What the running test wants to do with a message, and its answer to it. Empty means that nothing
// is handled and 0 is returned.
std::function<iptr(s_WND*, u32, uptr, iptr)> handler;

iptr Listener(s_WND* dlg, u32 msg, uptr w, iptr l) {
  char text[64] = "";
  // The low half of w is the control, the high half the code, written in hex without a prefix:
  // 1052 with code 0x300 gives "1052:300".
  if (msg == WM_COMMAND) snprintf(text, sizeof text, "%u:%x", LoWord(w), HiWord(w));
  if (msg == WM_NOTIFY) snprintf(text, sizeof text, "n%d", reinterpret_cast<s_NOTIFY*>(l)->code);
  if (msg == WM_HSCROLL) snprintf(text, sizeof text, "scroll%u", LoWord(w));
  if (msg == 0) snprintf(text, sizeof text, "focus");
  if (msg == WM_DESTROY) snprintf(text, sizeof text, "destroy");
  // Other messages leave no entry but still go to the handler. The entry is made first, so
  // whatever a handler adds stands behind it.
  if (*text) heard.push_back(text);
  return handler ? handler(dlg, msg, w, l) : 0;
}

// Hands over the entries and empties the list, so a check sees just what came since the last one.
std::vector<std::string> Heard() { return std::exchange(heard, {}); }
using t_Heard = std::vector<std::string>;

class Desktop : public testing::Test {
 protected:
  void SetUp() override { clk::Manual(true); }
  void TearDown() override {
    // Reset comes first: what windows may still say while they close is then cleared with the
    // rest.
    desk::Reset();
    heard.clear();
    handler = nullptr;
    clk::Manual(false);
  }
  s_WND* Open(const char* templ) {
    s_WND* dlg = CreateDialogParam(nullptr, templ, nullptr, Listener, 0);
    // Drops what was heard while the dialog was being made, so a test begins with an empty list.
    heard.clear();
    return dlg;
  }
};

TEST_F(Desktop, TemplatesHaveTheirControlsOnce) {
  for (const s_TEMPLATE& t : AllDialogs()) {
    std::vector<int> ids;
    for (const s_CTL_DEF& def : ParseTemplate(t.controls)) {
      // Controls that merely lay out the dialog may go without an id. Any other needs a known kind
      // and an id above 0.
      const bool only_lays_out = def.kind == e_CTL::title || def.kind == e_CTL::panel || def.kind == e_CTL::group ||
                                 (def.kind == e_CTL::text && !def.nothing.empty());
      if (only_lays_out && !def.id) continue;
      EXPECT_TRUE(def.kind != e_CTL::none && def.id > 0) << t.name << ": a misspelt line, control " << ids.size();
      ids.push_back(def.id);
    }
    const size_t count = ids.size();
    // std::unique drops equal neighbours only, so the ids must be sorted for a duplicate to show.
    std::sort(ids.begin(), ids.end());
    EXPECT_EQ(std::unique(ids.begin(), ids.end()) - ids.begin(), static_cast<long>(count)) << t.name;
  }
}

TEST_F(Desktop, APrintedDialogSaysWhatItsControlsAreFor) {
  // The words behind the id are a hint for an edit but the label of a button. Typing must leave
  // the hint as it is.
  const s_TEMPLATE templ = {"ASK", "\n  edit   1052 name of the level\n  check  1049\n  button    1 OK"};
  s_WND* dlg = CreateDialogIndirectParam(nullptr, &templ, nullptr, Listener, 0);
  EXPECT_EQ(desk::Text(dlg, 1052), "") << "the words are not the control's text";
  desk::Type(dlg, 1052, "delta");
  EXPECT_EQ(desk::Describe(dlg),
            "ASK\n"
            "  1052 edit         0  [name of the level] delta\n"
            "  1049 check        0  \n"
            "     1 button       0  [OK] \n");
}

TEST_F(Desktop, UserActionsSendTheirMessagesInOrder) {
  s_WND* dlg = Open("#205");  // every common kind of control
  LST_Add(GetDlgItem(dlg, 1011), "a");
  LST_Add(GetDlgItem(dlg, 1011), "b");
  LST_Add(GetDlgItem(dlg, 1033), "b");
  LST_Add(GetDlgItem(dlg, 1033), "A");
  LST_SetSel(GetDlgItem(dlg, 1011), 0);
  RNG_SetPos(GetDlgItem(dlg, 1092), 10);
  // 2 is the third, undecided state of a check box; the click further down leads from it to 0.
  CheckDlgButton(dlg, 1049, 2);
  EXPECT_EQ(Heard(), t_Heard{}) << "what the program sets is silent";

  SetDlgItemText(dlg, 1052, "1");
  // Setting the text of an edit is the exception: it sends 400 before the change and 300 after it,
  // the same pair that typing sends.
  EXPECT_EQ(Heard(), (t_Heard{"1052:400", "1052:300"})) << "but for texts of edits";

  handler = [](s_WND* d, u32 msg, uptr w, iptr) -> iptr {
    // The shift binds before the |, so this is control 1011 with its code in the high half. The
    // new row must already be selected when the message arrives.
    if (msg == WM_COMMAND && w == (1011 | CBN_SELENDOK << 16)) {
      EXPECT_EQ(LST_Sel(GetDlgItem(d, 1011)), 1);
    }
    return 0;
  };
  EXPECT_TRUE(desk::Choose(dlg, 1011, 1));
  EXPECT_EQ(Heard(), (t_Heard{"focus", "1011:9", "1011:1"}));
  EXPECT_TRUE(desk::DblClick(dlg, 1033, 0));
  // Here focus is heard twice, for the control that is left and the one that is entered; the first
  // action had nothing to leave. An edit tells of its entry by "1052:100" instead.
  EXPECT_EQ(Heard(), (t_Heard{"focus", "focus", "1033:1", "1033:2"}));
  // This list sorts its rows without regard to case, so "A" stands before "b" although it was
  // added later.
  EXPECT_EQ(desk::Rows(dlg, 1033), (t_Heard{"A", "b"}));
  EXPECT_TRUE(desk::Slide(dlg, 1092, 50));
  // scroll5 comes while the slider is dragged and scroll8 at the end, once the mouse is let go.
  EXPECT_EQ(Heard(), (t_Heard{"focus", "focus", "scroll5", "n-12", "n-16", "scroll8"}));
  EXPECT_TRUE(desk::Click(dlg, 1049));
  EXPECT_EQ(IsDlgButtonChecked(dlg, 1049), 0);
  EXPECT_EQ(Heard(), (t_Heard{"focus", "focus", "1049:0"}));
  EXPECT_TRUE(desk::Type(dlg, 1052, "2"));
  EXPECT_EQ(Heard(), (t_Heard{"focus", "1052:100", "1052:400", "1052:300"}));

  EnableWindow(GetDlgItem(dlg, 1017), false);
  EXPECT_FALSE(desk::Click(dlg, 1017));
}

TEST_F(Desktop, RadioGroupsExcludeOnlyTheirOwn) {
  s_WND* dlg = Open("#115");
  // 1083 and 1084 share a group, so the last click clears 1083. 1088 belongs to another group and
  // stays set.
  for (int id : {1083, 1088, 1084}) desk::Click(dlg, id);
  EXPECT_EQ((std::vector<int>{desk::State(dlg, 1083), desk::State(dlg, 1084), desk::State(dlg, 1088)}),
            (std::vector<int>{0, 1, 1}));
}

TEST_F(Desktop, MultipleListsKeepMarksAndCaretApart) {
  s_WND* dlg = Open("#166");
  s_WND* list = GetDlgItem(dlg, 1171);
  for (const char* t : {"x", "y", "z"}) LST_Add(list, t);
  desk::Choose(dlg, 1171, 2);
  desk::Choose(dlg, 1171, 0);
  // With false the row loses its mark but still gets the caret, so the caret is on 2 while only
  // row 0 is marked.
  desk::Choose(dlg, 1171, 2, false);
  for (int i = 0; i < 3; i++) EXPECT_EQ(LST_IsMarked(list, i), i == 0);
  EXPECT_EQ(LST_Caret(list), 2);
  // Returns how many rows are left. The caret stood on the deleted last row and moves up to 1; now
  // row 2 no longer exists and deleting it gives -1.
  EXPECT_EQ(LST_Delete(list, 2), 2);
  EXPECT_EQ(LST_Caret(list), 1);
  EXPECT_EQ(LST_Delete(list, 2), -1);
}

TEST_F(Desktop, FrameBarTellsItsDialogOfMovedMarks) {
  s_WND* dlg = Open("#166");
  s_WND* bar = GetDlgItem(dlg, 1173);
  std::string told;
  handler = [&](s_WND*, u32 msg, uptr w, iptr) -> iptr {
    if (msg == FBN_MOVED) told += "at " + std::to_string(w) + " ";
    if (msg == FBN_DELETEKEY) told += "delete " + std::to_string(w) + " ";
    // For a drag w points to the list of moved marks, and the 1 returned at the end accepts the
    // move. Other messages get 0, except the question for an animation, which gets 1.
    if (msg != FBN_MARKSDRAGGED) return msg == FBN_HASANIMATION;
    const auto* drags = reinterpret_cast<s_FRAMEBAR_DRAGS*>(w);
    for (u32 i = 0; i < drags->count; i++)
      told += std::to_string(drags->item[i]->from) + "->" + std::to_string(drags->item[i]->to) + " ";
    return 1;
  };
  SendMessage(bar, FBM_CLEAR, 0, 50);
  for (const int frame : {10, 20, 30}) SendMessage(bar, FBM_ADDMARK, frame, 0);
  SendMessage(bar, FBM_SETPOS, 10, 1);
  desk::Choose(dlg, 1173, 10);
  desk::Choose(dlg, 1173, 20);
  // Moving both marks by 10 would put 20 onto 30, which is not selected. The whole move is refused
  // and the dialog hears nothing of it; by 5 they go to 15 and 25.
  EXPECT_FALSE(desk::Step(dlg, 1173, 10)) << "30 is taken";
  EXPECT_TRUE(desk::Step(dlg, 1173, 5));
  desk::Press(0x2E);
  PumpMessages();
  EXPECT_EQ(told, "at 10 10->15 20->25 delete 10 ");
  i32 selected[4];
  // Both marks are still there after the Delete key: the bar only tells its dialog, which would
  // have to remove them.
  EXPECT_EQ(SendMessage(bar, FBM_GETSELMARKS, reinterpret_cast<uptr>(selected), 4), 2);
  EXPECT_EQ(selected[1], 25);
}

TEST_F(Desktop, ModalDialogEndsAfterTheRunningMessage) {
  handler = [](s_WND* dlg, u32 msg, uptr w, iptr l) -> iptr {
    if (msg == WM_INITDIALOG) {
      // The last argument of DialogBoxParam arrives with WM_INITDIALOG.
      EXPECT_EQ(l, 7);
      LST_Add(GetDlgItem(dlg, 1013), "rifle");
      return 1;
    }
    if (msg == WM_COMMAND && w == IDOK) {
      // EndDialog only notes the result; the window must last until this message has returned, as
      // code behind the call may still use it.
      EndDialog(dlg, 42);
      EXPECT_TRUE(IsWindow(dlg));
    }
    if (msg == WM_DESTROY) {
      // The controls outlive WM_DESTROY, so a dialog can still read them while it closes.
      EXPECT_EQ(LST_Count(GetDlgItem(dlg, 1013)), 1);
    }
    return 0;
  };
  desk::OnDialog("IDD_WEAPONS", [](s_WND* dlg) {
    EXPECT_EQ(GetFocus(), GetDlgItem(dlg, 1013));
    desk::Press(13);  // Enter
  });
  EXPECT_EQ(DialogBoxParam(nullptr, "IDD_WEAPONS", nullptr, Listener, 7), 42);
  INP_Check(0.1f, INP_MODE_GAME);
  EXPECT_FALSE(INP_GetKeyJustPressed(KEY_ENTER)) << "it was meant for the dialog";
  // An unknown template gives -1 at once, and no dialog is left on top.
  EXPECT_EQ(DialogBoxParam(nullptr, "IDD_NOTHING", nullptr, Listener, 0), -1);
  EXPECT_EQ(desk::Top(), nullptr);
}

TEST_F(Desktop, NoDialogCanHang) {
  EXPECT_EQ(DialogBoxParam(nullptr, 228, nullptr, Listener, 0), 0);
  // Without a script the driver cancels, and when that is ignored it closes, which arrives as a
  // cancel too. Both go unanswered, so the dialog is destroyed with result 0.
  EXPECT_EQ(Heard(), (t_Heard{"1363:100", "2:0", "2:0", "destroy"})) << "its field has the keys; cancel, then close";

  handler = [](s_WND* dlg, u32 msg, uptr, iptr) -> iptr {
    // Each of these messages posts the next, so the queue never runs empty and waiting for a quiet
    // moment would not end.
    return msg == WM_USER ? PostMessage(dlg, WM_USER, 0, 0) : 0;
  };
  desk::OnDialog("#228", [](s_WND* dlg) { PostMessage(dlg, WM_USER, 0, 0); });
  EXPECT_EQ(DialogBoxParam(nullptr, 228, nullptr, Listener, 0), 0) << "even one that keeps itself busy";
}

TEST_F(Desktop, EscapeReachesThePageThatHoldsTheFocus) {
  s_WND* panel = Open("IDD_ED_MAIN");
  // Page and panel share one Listener, so the handler tells them apart by the window it is given.
  s_WND* page = CreateDialogParam(nullptr, "IDD_ED_NEWLIB", panel, Listener, 0);
  handler = [&](s_WND* dlg, u32 msg, uptr w, iptr) -> iptr {
    if (msg == WM_COMMAND && w == IDCANCEL) heard.push_back(dlg == page ? "page" : "panel");
    return 0;
  };
  SetFocus(GetDlgItem(page, 1052));
  heard.clear();
  desk::Press(27);
  PumpMessages();
  EXPECT_EQ(Heard(), (t_Heard{"2:0", "page"}));

  // A page moves with its panel.
  RECT before, after;
  GetWindowRect(page, &before);
  MoveWindow(panel, 300, 200, 500, 400);
  GetWindowRect(page, &after);
  EXPECT_EQ(after.top - before.top, 100);
  RECT client;
  GetClientRect(panel, &client);
  // The frame takes 8 of the width and 28 of the height: 500 - 8 = 492 and 400 - 28 = 372.
  EXPECT_EQ(client.right, 492);
  EXPECT_EQ(client.bottom, 372);
}

TEST_F(Desktop, WindowsMayGoWhileTheirMessagesRun) {
  s_WND* dlg = Open("IDD_ED_MAIN");
  handler = [](s_WND* d, u32 msg, uptr, iptr) -> iptr {
    if (msg == WM_COMMAND) DestroyWindow(d);
    return 0;
  };
  s_WND* button = GetDlgItem(dlg, IDOK);
  // A posted message and a timer are still pending when the click destroys their window. Neither
  // they nor later calls with the old pointers may do harm.
  PostMessage(dlg, WM_USER, 0, 0);
  SetTimer(dlg, 5, 1);
  desk::Click(dlg, IDOK);
  EXPECT_FALSE(IsWindow(dlg));
  EXPECT_FALSE(IsWindow(button));
  clk::Advance(1000000000);
  EXPECT_TRUE(PumpMessages());
  SetWindowText(dlg, "x");
  EXPECT_EQ(SendMessage(dlg, WM_CLOSE, 0, 0), 0);
}

TEST_F(Desktop, SubclassedEditsSeeEachCharacter) {
  s_WND* dlg = Open("IDD_GAM_DEDICATED");
  s_WND* edit = GetDlgItem(dlg, 1052);
  // A window procedure is a plain function and cannot capture, so the old one is kept in a static.
  static WNDPROC old;
  old = SetWndProc(edit, [](s_WND* w, u32 msg, uptr wp, iptr l) -> iptr {
    // Answering 0 without calling the old procedure swallows the letter; all else must be passed
    // on, or the edit would stop working.
    return msg == WM_CHAR && wp == 'x' ? 0 : CallWindowProc(old, w, msg, wp, l);
  });
  desk::Type(dlg, 1052, "axb");
  EXPECT_EQ(desk::Text(dlg, 1052), "ab");
  desk::Press(8);
  PumpMessages();
  EXPECT_EQ(desk::Text(dlg, 1052), "a");
  desk::PressKeys("Ctrl+S");
  PumpMessages();
  EXPECT_EQ(desk::Text(dlg, 1052), "a") << "a command is no letter";
}

TEST_F(Desktop, TimersFollowTheGamesClock) {
  s_WND* dlg = Open("IDD_ED_MAIN");
  int ticks = 0;
  handler = [&](s_WND*, u32 msg, uptr, iptr) -> iptr { return msg == WM_TIMER ? ticks++, 0 : 0; };
  SetTimer(dlg, 213, 100);
  // The clock has not moved, so the timer is not due, however long the test itself takes.
  PumpMessages();
  EXPECT_EQ(ticks, 0);
  // The wait moves the manual clock on to the timer, 100 of the 1000 milliseconds.
  MsgWaitForMultipleObjectsEx(1000);  // ends when the timer is due
  EXPECT_EQ(ticks, 1);
  // The clock counts nanoseconds: this is half a second, five periods of the timer, and still
  // gives one tick.
  clk::Advance(500 * 1000000ull);
  PumpMessages();
  EXPECT_EQ(ticks, 2) << "missed ticks do not pile up";
  KillTimer(dlg, 213);
  clk::Advance(500 * 1000000ull);
  PumpMessages();
  EXPECT_EQ(ticks, 2);
}

TEST_F(Desktop, PicturesAreDrawnByTheirDialog) {
  s_WND* dlg = Open("IDD_ED_OPENBES");
  int paints = 0;
  handler = [&](s_WND*, u32 msg, uptr w, iptr l) -> iptr {
    if (msg != WM_DRAWITEM) return 0;
    EXPECT_EQ(w, 1036u);
    const s_DRAWITEM* item = reinterpret_cast<s_DRAWITEM*>(l);
    // Reaches beyond the picture of 64 x 64 and must be cut at its edge, so the last pixel is
    // filled.
    const RECT spot = {60, 60, 100, 100};
    FillRect(item->dc, &spot, 0x000000FF);
    // A row is two pixels of three bytes, padded to 8. As the lowest row comes first, the top left
    // pixel begins with 4.
    const u8 rows[16] = {1, 2, 3, 0, 0, 0, 0, 0, 4, 5, 6, 0, 0, 0, 0, 0};  // 2 x 2, the lowest row first
    StretchDIBits(item->dc, 0, 0, 2, 2, rows, 2, 2, 0);
    return ++paints;
  };
  // Asking for the picture already paints it; pumping must not do so again until it is made
  // invalid.
  const s_BMP* picture = desk::Picture(dlg, 1036);
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture->w, 64);
  EXPECT_EQ(picture->bits[0], 4);
  // Last row, last pixel. The colour has red in its lowest byte, while the picture stores blue
  // first and red third.
  EXPECT_EQ(picture->bits[63 * picture->pitch + 63 * 4 + 2], 255);
  PumpMessages();
  EXPECT_EQ(paints, 1);
  InvalidateRect(GetDlgItem(dlg, 1036), nullptr, 1);
  PumpMessages();
  EXPECT_EQ(paints, 2);
}

TEST_F(Desktop, MenusAreCheckedByCommandAndChosen) {
  s_WND* main = CreateFrame("game", 800, 600, Listener);
  s_MENU *bar = CreatePopupMenu(), *sub = CreatePopupMenu();
  InsertMenuItem(sub, -1, 40326, "Panel");
  InsertMenuItem(sub, -1, 40325, "Toolbar");
  InsertSubMenu(bar, -1, "Editor", sub);
  SetMenu(main, bar);
  // Command ids are looked up through the submenus too, so the bar is enough to check an entry of
  // its submenu.
  EXPECT_TRUE(CheckMenuItem(bar, 40326, true));
  EXPECT_TRUE(IsMenuItemChecked(sub, 40326));
  EXPECT_EQ(GetMenuItemID(bar, 0), MENU_POPUP);
  // The second argument is a place, not a command; false greys the entry, and picking it then
  // fails.
  SetMenuItem(sub, 1, "Toolbar", false);
  EXPECT_TRUE(desk::MenuPick(40326));
  EXPECT_FALSE(desk::MenuPick(40325)) << "greyed";
  PumpMessages();
  EXPECT_EQ(Heard(), t_Heard{"40326:0"});

  s_MENU* tray = CreatePopupMenu();
  InsertMenuItem(tray, -1, 40435, "Close");
  TrackPopupMenu(tray, 0, 0, main);
  // TrackPopupMenu does not wait for a choice. The entry can still be picked after the program has
  // destroyed the menu.
  DestroyMenu(tray);
  EXPECT_TRUE(desk::MenuPick(40435));
  PumpMessages();
  EXPECT_EQ(Heard(), t_Heard{"40435:0"});
}

TEST_F(Desktop, ClicksOnTheStatusLineAreItsWindows) {
  s_WND* main = CreateFrame("game", 800, 600, Listener);
  CreateStatusWindow(main, 3);
  std::vector<u32> taken;
  handler = [&](s_WND*, u32 msg, uptr, iptr) {
    // Takes down all messages, so an extra one would show as well as a missing one.
    taken.push_back(msg);
    return 0;
  };
  POINT bottom = {400, 590};
  ClientToScreen(main, &bottom);
  desk::Mouse(bottom.x, bottom.y, 1);
  desk::Mouse(bottom.x, bottom.y, 0);
  desk::Press(VK_DOWN);
  PumpMessages();
  // The handler writes to a local of this test, while windows are closed in TearDown, after that
  // local is gone.
  handler = nullptr;
  EXPECT_EQ(taken, (std::vector<u32>{WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_LBUTTONUP, WM_KEYDOWN}));
}

TEST_F(Desktop, TreesAnswerByPathAndPlace) {
  s_WND* dlg = Open("IDD_ED_TAB_BES_DATABASE");
  s_WND* tree = GetDlgItem(dlg, 1270);
  s_TVITEM* package = TV_Insert(tree, nullptr, TV_LAST, "Package", 0);
  TV_Insert(tree, package, TV_SORT, "b.bes", 1);
  // Sorted insertion ignores case: "A.bes" goes before "b.bes", so TV_Next of it is the other.
  s_TVITEM* a = TV_Insert(tree, package, TV_SORT, "A.bes", 1);
  s_TVITEM* pointed = nullptr;
  handler = [&](s_WND*, u32 msg, uptr, iptr l) -> iptr {
    if (msg != WM_NOTIFY || reinterpret_cast<s_NOTIFY*>(l)->code != NM_RCLICK) return 0;
    POINT p;
    // The notification is not asked which item was clicked; the handler finds it under the cursor,
    // so the driver must have moved the cursor there first.
    GetCursorPos(&p);
    ScreenToClient(tree, &p);
    pointed = TV_Hit(tree, p);
    return 0;
  };
  EXPECT_TRUE(desk::Tree(dlg, 1270, "package\\a.bes", desk::TREE_DOUBLE));
  EXPECT_EQ(TV_Sel(tree), a);
  EXPECT_EQ(Heard(), (t_Heard{"focus", "n-402", "n-3"}));
  EXPECT_TRUE(desk::Tree(dlg, 1270, "package\\b.bes", desk::TREE_RIGHT));
  EXPECT_EQ(pointed, TV_Next(tree, a));
  // A path that leads nowhere is reported as false.
  EXPECT_FALSE(desk::Tree(dlg, 1270, "package\\c.bes", 0));
}

TEST_F(Desktop, BoxesTakeAnswersInOrderAndNeverWait) {
  desk::Answer(IDYES);
  EXPECT_EQ(MessageBox(nullptr, "saved", "Editor", MB_OK), IDOK) << "no question, no answer taken";
  EXPECT_EQ(MessageBox(nullptr, "save?", "Editor", MB_YESNOCANCEL | MB_ICONQUESTION), IDYES);
  // With the prepared answer used up, a box takes Cancel if it has one, and otherwise No.
  EXPECT_EQ(MessageBox(nullptr, "save?", "Editor", MB_YESNOCANCEL), IDCANCEL);
  EXPECT_EQ(MessageBox(nullptr, "sure?", "Editor", MB_YESNO), IDNO);
  EXPECT_EQ(desk::TakeLog().size(), 4u);
  desk::Strict(true);
  // In strict mode a question without a prepared answer throws instead of choosing for itself.
  EXPECT_THROW(MessageBox(nullptr, "sure?", "Editor", MB_YESNO), std::runtime_error);
}

}  // namespace
