/*
 * Builds menu pages from controls placed on a scaled grid, and runs the screen that stacks those
 * pages. On each poll the shown screen fits itself to the display, dispatches waiting input to its
 * pages, shows the hint and presents. Pushing a page hides the one below and remembers its focus;
 * popping restores both, and leaving the first page ends the screen with the result set at
 * construction. Capturing a control uses the same way out: the screen ends with a bind code, and
 * SetData sets it running again.
 */
#include "game/menus/page.h"

#include <utility>

#include "game/core/settings/profile_store.h"
#include "game/menus/master_menu.h"

constexpr s_GUI_Rect HEADER{GMENU_CONTENT.x, 14, GMENU_CONTENT.w, 38};
constexpr s_GUI_Rect FIRST_BUTTON{GMENU_CONTENT.x, 410, 112, 26};
constexpr s_GUI_Rect HINT{GMENU_CONTENT.x, 442, GMENU_CONTENT.w, 34};

// ---- panels ----

c_GUI_Button* c_GMENU_Panel::AddButton(const char* child_name, const s_GUI_Rect& grid, s_GMENU_Text label,
                                       s_GMENU_Text help, std::function<void()> action) {
  auto* const button = Add<c_GUI_Button>(child_name, grid, label, help);
  if (action) button->On(GUI_APP_BUTTON, std::move(action));
  return button;
}

c_GUI_StaticText* c_GMENU_Panel::AddLabel(const s_GUI_Rect& grid, s_GMENU_Text label) {
  return Add<c_GUI_StaticText>(nullptr, grid, label);
}

c_GUI_ComboBox* c_GMENU_Panel::AddChoice(const char* child_name, const s_GUI_Rect& grid, s_GMENU_Text label,
                                         s_GMENU_Text help) {
  // The label gets two fifths of the width, rounded down, and the box the rest: 200 units split
  // into 80 and 120.
  const i32 split = grid.w * 2 / 5;
  AddLabel({grid.x, grid.y, split, grid.h}, label);
  return Add<c_GUI_ComboBox>(child_name, {grid.x + split, grid.y, grid.w - split, grid.h}, {}, help);
}

void c_GMENU_Tabs::Add(c_GUI_Button* button, c_GUI_BasicObject* panel) {
  // The index is taken before the pair is stored, so it equals the place the pair is about to get.
  // The handler keeps `this`, so the tabs object must not move or go while its buttons can still
  // be pressed.
  button->On(GUI_APP_BUTTON, [this, index = tabs.size()] { Select(index); });
  tabs.push_back({button, panel});
  // Selecting the first tab after each addition hides the new panel at once, so two panels never
  // show together.
  Select(0);
}

void c_GMENU_Tabs::Select(size_t index) {
  for (size_t i = 0; i < tabs.size(); i++) {
    tabs[i].first->SetMarked(i == index);
    tabs[i].second->Show(i == index);
  }
}

// ---- pages ----

static s_GUI_CreateInfo WholePage(c_GMENU_Screen& screen, const char* name) {
  const c_GMENU_Window& window = screen.GetWindow();
  return {.parent = screen.GetRoot(),
          .rect = window.GetArea().Centred(window.Scale(window.GRID_W), window.Scale(window.GRID_H)),
          .name = name};
}

c_GMENU_Page::c_GMENU_Page(c_GMENU_Screen& owner, const char* page_name)
    : c_GMENU_Panel(WholePage(owner, page_name), owner.GetWindow()),
      screen(owner),
      hint_line(Add<c_GUI_StaticText>("hint", HINT)) {
  hint_line->SetTextColor(style.Colour(GUI_ST_NOTE));
}

c_GMENU_Page::c_GMENU_Page(c_GMENU_Screen& owner, const char* page_name, s_GMENU_Text title)
    : c_GMENU_Page(owner, page_name) {
  header = Add<GMenuGui::c_Header>("header", HEADER, title);
}

void c_GMENU_Page::OnBack() { screen.Pop(); }

bool c_GMENU_Page::OnKey(const s_GUI_Key& key) {
  if (key.key == GUI_KEY_ESCAPE) OnBack();
  return key.key == GUI_KEY_ESCAPE;
}

c_GUI_Button* c_GMENU_Page::AddAction(i32 place, const char* child_name, s_GMENU_Text label,
                                      std::function<void()> action, s_GMENU_Text help) {
  // Place 0 ends flush with the content's right edge: 592 - 112 = 480 units to the right of the
  // first button, so it spans 504 to 616. Each further place lies 112 + 8 = 120 units more to the
  // left.
  const i32 way = GMENU_CONTENT.w - FIRST_BUTTON.w - place * (FIRST_BUTTON.w + GMENU_GAP);
  return AddButton(child_name, FIRST_BUTTON.Moved(way, 0), label, help, std::move(action));
}

c_GUI_Button* c_GMENU_Page::AddBack(s_GMENU_Text label, s_GMENU_Text help) {
  return AddButton("back", FIRST_BUTTON, label, help, [this] { OnBack(); });
}

void c_GMENU_Page::Tell(s_GMENU_Text title, s_GMENU_Text message) {
  GUI_MessageBoxW(this, title.text, message.text, GUI_MB_OK, nullptr);
}

void c_GMENU_Page::Ask(s_GMENU_Text title, s_GMENU_Text question, std::function<void()> on_yes,
                       std::function<void()> on_no) {
  c_GUI_MessageBox* const box = GUI_MessageBoxW(this, title.text, question.text, GUI_MB_YES | GUI_MB_NO, nullptr);
  // The handler copies the callbacks because it runs after Ask has returned. An empty on_no is
  // allowed and means that No does nothing; on_yes must be set.
  box->On(GUI_APP_MSGBOX, [=] {
    box->Release();  // what the answer does may move the focus
    if (box->GetAnswer() == GUI_MB_YES) on_yes();
    if (box->GetAnswer() == GUI_MB_NO && on_no) on_no();
  });
}

// ---- screens ----

bool GMENU_IsUntouched(const c_GM_CommonMenu* screen) {
  // A null pointer or a menu of another class fails the cast and counts as touched.
  const auto* const open = dynamic_cast<const c_GMENU_Screen*>(screen);
  return open && open->IsUntouched();
}

c_GMENU_Screen::c_GMENU_Screen(c_GMENU_MasterMenu* master, const char* looks, int leaving)
    : ini(looks), window(master), result_of_leaving(leaving) {
  window.LoadColorConfig(ini);
  root = std::make_unique<c_GUI_Root>(window.GetArea().w, window.GetArea().h, window.GetStyle());
  background = new GMenuGui::c_MenuBackground({.parent = root.get(), .rect = window.GetArea()}, ini);
  master->Attach(root.get());
}

// The master menu may have gone first: the start of a dedicated server releases it early.
c_GMENU_Screen::~c_GMENU_Screen() {
  if (c_GMENU_MasterMenu* const master = GMENU_GetMasterMenu()) master->Detach(root.get());
  // The root goes before the flush, so that the flush still catches what pages write on their way
  // out.
  root.reset();
  GMENU_GetFileSystem()->Flush();
}

// Push calls this before it constructs the new page, while the focus still belongs to the old one.
void c_GMENU_Screen::Cover() {
  if (pages.empty()) return;
  pages.back().opener = root->GetFocus();
  pages.back().page->Show(false);
}

void c_GMENU_Screen::Pop() {
  // The last page is not released here. It stays in place until the screen itself is destroyed.
  if (pages.size() < 2) return Finish(result_of_leaving);
  pages.back().page->Release();
  pages.pop_back();
  // A copy, not a reference: OnUncovered may push another page, and growing the vector would move
  // its entries.
  const s_Stacked below = pages.back();
  below.page->Show(true);
  if (below.opener) below.opener->SetFocus();
  below.page->OnUncovered();
}

void c_GMENU_Screen::FitDisplay() {
  const s_GUI_Rect now = GMENU_GetMasterMenu()->GetArea(), then = window.GetArea();
  if (now.w == then.w && now.h == then.h) return;
  // Has to be read before the window is replaced. The root gets the grid's old and new height in
  // pixels to resize by, the old one never below 1.
  const i32 before = window.Scale(window.GRID_H);
  // Assigned in place because the panels hold a reference to this very object and so measure by
  // the new scale from here on.
  window = c_GMENU_Window(GMENU_GetMasterMenu());
  window.LoadColorConfig(ini);
  root->FitTo(now.w, now.h, std::max(before, 1), window.Scale(window.GRID_H));
  background->Cover(now);
}

// Pages write to the store at the latest when they go.
void c_GMENU_Screen::Settle() {
  if (root->Settle()) GMENU_GetFileSystem()->Flush();
}

bool c_GMENU_Screen::DoTick(float dt) {
  // The root ticks in whole milliseconds and the fraction is carried over: two frames of 16.7 ms
  // tick 16 and then 17. A stall counts as one second at most, a negative step as nothing.
  spare_ms += std::clamp(dt, 0.0f, 1.0f) * 1000;
  const u32 ms = static_cast<u32>(spare_ms);
  spare_ms -= static_cast<float>(ms);
  root->Tick(ms);
  Settle();
  return true;
}

void c_GMENU_Screen::DoPoll() {
  c_GMENU_MasterMenu* const master = GMENU_GetMasterMenu();
  if (!master || !shown) return;
  FitDisplay();
  master->Attach(root.get());
  GMENU_RunPollHook();
  if (deaf_polls) {
    deaf_polls--;
    master->DropInput();
  }
  while (result == GMENU_RUNNING && master->DispatchNext()) Settle();
  // A handler may have ended the screen with events still queued. They are dropped so that no
  // later poll acts on them.
  master->DropInput();
  Settle();
  if (!pages.empty()) pages.back().page->ShowHint(root->GetHint());
  master->Present();
}

bool c_GMENU_Screen::GetData(u32 code, void* out, u32 size) {
  // Data is handed out only under the code the screen ended with, and only into a buffer of
  // exactly its size.
  if (code != static_cast<u32>(result) || record.empty() || size != record.size()) return false;
  memcpy(out, record.data(), size);
  return true;
}

void c_GMENU_Screen::CaptureControl(std::function<void(const s_GMENU_BoundControl&)> on_captured) {
  capture = std::move(on_captured);
  Finish(GMENU_BINDCONTROL);
}

bool c_GMENU_Screen::SetData(u32 code, const void* data, u32 size) {
  if (code != GMENU_BINDCONTROL || !capture || size != sizeof(s_GMENU_BoundControl)) return false;
  // Set before the callback runs, since the callback may itself end the screen or ask for another
  // capture. For the same reason the exchange below empties `capture` before calling it.
  result = GMENU_RUNNING;
  deaf_polls = 2;  // the window tells of the captured key too, at the latest in the next frame
  std::exchange(capture, {})(*static_cast<const s_GMENU_BoundControl*>(data));
  return true;
}
