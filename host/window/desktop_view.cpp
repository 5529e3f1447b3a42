#include "host/window/desktop_view.h"

#include <imgui.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/loop.h"
#include "engine/desktop/menus.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "host/window/keys.h"
#include "host/window/versions.h"

namespace {

constexpr char LAYOUT_FILE[] = "cfg\\editor_windows.ini";
constexpr char LAYOUT_HEAD[] = "[Desktop][Panel]\nWidth=%f Left=%d\n";
constexpr float EDGE = 5;
constexpr float LEAST_PANEL = 220, LEAST_VIEW = 200;
constexpr float DIALOG_WIDTH = 460, TOOL_WIDTH = 370;
constexpr float BELOW = 24;  // the view's upper edge

s_WND* ToolbarIn(const s_WND* dialog) {
  for (s_WND* child : dialog->children)
    if (child->def.kind == e_CTL::toolbar) return child;
  return nullptr;
}

// Keys of a text field itself; with Ctrl all others are commands.
bool IsForText(const SDL_Keysym& key) {
  const u32 name = KeyName(key.sym, KeyPlace(key.scancode));
  const bool is_letter = key.sym >= SDLK_SPACE && key.sym != SDLK_DELETE && !(key.sym & SDLK_SCANCODE_MASK);
  return !(key.mod & KMOD_CTRL) || !is_letter ||
         std::string_view("ACVXYZ").find(static_cast<char>(name)) != std::string_view::npos;
}

bool IsFunctionKey(SDL_Keycode key) { return key >= SDLK_F1 && key <= SDLK_F12; }

// The toolkit itself notices the end of it a frame late.
bool IsTyping() { return ImGui::GetIO().WantTextInput && ImGui::IsAnyItemActive(); }

bool IsModifier(SDL_Keycode key) { return key >= SDLK_LCTRL && key <= SDLK_RGUI; }

bool IsLetter(const SDL_Keysym& key) {
  const bool is_shift = key.sym == SDLK_LSHIFT || key.sym == SDLK_RSHIFT;
  const bool writes = key.sym >= SDLK_SPACE && key.sym != SDLK_DELETE && !(key.sym & SDLK_SCANCODE_MASK);
  return is_shift || (writes && !(key.mod & KMOD_CTRL));
}

// Draws into the menu that is open now.
void DrawMenu(const s_MENU& menu, t_Actions* actions) {
  for (const s_MENUITEM& item : menu.items) {
    std::string text = ToShow(item.text);
    if (text.starts_with('&')) text.erase(0, 1);  // the letter of a keyboard's own way through menus
    const size_t tab = std::min(text.find('\t'), text.size());
    const std::string name = text.substr(0, tab), key = text.substr(std::min(tab + 1, text.size()));
    if (item.id == MENU_SEPARATOR) {
      ImGui::Separator();
    } else if (item.sub) {
      if (!ImGui::BeginMenu(name.c_str(), item.enabled && !item.sub->items.empty())) continue;
      DrawMenu(*item.sub, actions);
      ImGui::EndMenu();
    } else {
      ImGui::PushID(static_cast<int>(item.id));
      if (ImGui::MenuItem(name.c_str(), key.c_str(), item.checked, item.enabled))
        actions->push_back([id = item.id] { desk::MenuPick(id); });
      ImGui::PopID();
    }
  }
  // Last: a submenu drawn in a menu that is closed already would stay open by itself, unseen, and keep all keys.
  if (WasPressed(ImGuiKey_Escape, false)) ImGui::CloseCurrentPopup();
}

}  // namespace

c_DesktopView::c_DesktopView(SDL_Window* window, SDL_GLContext context, float unit)
    : toolkit(window, context, unit), controls(std::make_unique<c_ControlsView>(&actions)) {
  ReadLayout();
  desk::Watch([this](POINT at) { return Find(at); });
}

c_DesktopView::~c_DesktopView() {
  desk::Watch(nullptr);
  WriteLayout();
}

// ---- where everything is ----

void c_DesktopView::ReadLayout() {
  std::vector<u8> bytes;
  if (!FS_FileExists(LAYOUT_FILE) || !FS_ReadAll(LAYOUT_FILE, &bytes)) return;
  const std::string text(bytes.begin(), bytes.end());
  float width = 0;
  int left = 0;
  if (sscanf(text.c_str(), LAYOUT_HEAD, &width, &left) == 2 && width >= LEAST_PANEL && width < SCREEN_W) {
    panel_width = width;
    panel_left = left != 0;
  }
  ImGui::LoadIniSettingsFromMemory(text.data(), text.size());
}

void c_DesktopView::WriteLayout() {
  char head[128];
  snprintf(head, sizeof head, LAYOUT_HEAD, double(panel_width), int{panel_left});
  const std::string text = head + std::string(ImGui::SaveIniSettingsToMemory());
  fwriteall_safe(LAYOUT_FILE, text.data(), text.size());
}

s_ViewPlace c_DesktopView::GetView() const {
  const auto [width, height] = toolkit.GetSize();
  if (!has_frame) return {0, 0, width, height};
  const int panel = static_cast<int>(shown_panel_width), upper = static_cast<int>(top);
  const int tools = static_cast<int>(tools_width);
  return {tools + (panel_left ? panel : 0), upper, std::max(width - panel - tools, 1),
          std::max(height - upper - static_cast<int>(bottom), 1)};
}

// The editor asks this for the cursor, and steps click by places.
s_WND* c_DesktopView::Find(POINT at) const {
  if (!has_frame && !ModalDialog()) return desktop.main;  // fills the window, in units of its own
  ScreenToClient(desktop.main, &at);
  const s_ViewPlace view = GetView();
  at.x += view.x;
  at.y += view.y;
  if (IsView(at.x, at.y)) return desktop.main;
  const auto holds = [&](const s_WND* wnd) {
    const RECT& rc = wnd->seen;
    return wnd->shown && at.x >= rc.left && at.y >= rc.top && at.x < rc.right && at.y < rc.bottom;
  };
  const auto found = std::find_if(desktop.order.rbegin(), desktop.order.rend(), holds);
  return found == desktop.order.rend() ? nullptr : *found;
}

// The place that was drawn counts: a quick hand has moved since.
bool c_DesktopView::IsView(int x, int y) const {
  const auto holds = [&](const s_ViewPlace& place) {
    return x >= place.x && y >= place.y && x < place.x + place.width && y < place.y + place.height;
  };
  return !ModalDialog() && holds(GetView()) && std::ranges::none_of(covers, holds);
}

bool c_DesktopView::HasMouse(int x, int y) const {
  // A field that is being typed into has it only while its text is marked.
  const bool is_held = ImGui::IsAnyItemActive() && (buttons_on_desktop || !IsTyping());
  const bool holds_it = has_frame && (is_held || has_popup);
  return holds_it || !IsView(x, y);
}

void c_DesktopView::Remember() {
  const ImVec2 at = ImGui::GetWindowPos(), size = ImGui::GetWindowSize();
  covers.push_back(
      {static_cast<int>(at.x), static_cast<int>(at.y), static_cast<int>(size.x), static_cast<int>(size.y)});
}

// Who leaves it no longer types there.
void c_DesktopView::ShowFrame(bool on) {
  if (std::exchange(has_frame, on) == on || on) return;
  controls->FinishTyping();
  ImGui::SetWindowFocus(nullptr);
}

// ---- what the hands do ----

void c_DesktopView::Act() {
  if (actions.empty()) return;
  const std::function<void()> action = std::move(actions.front());
  actions.pop_front();
  action();
}

bool c_DesktopView::Take(const SDL_Event& event) {
  const ImGuiIO& io = ImGui::GetIO();
  const bool has_server = c_ServerView::Find();
  const bool is_seen = has_frame || has_server || ModalDialog();
  // What went down on the desktop can go up when it is gone.
  if (is_seen || event.type == SDL_KEYUP || event.type == SDL_MOUSEBUTTONUP) toolkit.Take(event);
  if (!is_seen) return false;
  static constexpr SDL_Keycode LEAVING[] = {SDLK_TAB, SDLK_RETURN, SDLK_KP_ENTER, SDLK_ESCAPE};
  if (event.type == SDL_KEYDOWN && IsTyping() && std::ranges::count(LEAVING, event.key.keysym.sym)) leaving_field = 2;
  letter_unseen |= event.type == SDL_TEXTINPUT && IsTyping();
  switch (event.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      if (IsForToolkit(event.key.keysym)) key_unseen = std::max(key_unseen, event.type == SDL_KEYDOWN ? 2 : 1);
      return has_server || TakeKey(event.key);
    case SDL_TEXTINPUT:
      return has_server || IsTyping();
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      return TakeButton(event.button);
    case SDL_MOUSEMOTION:
      return !buttons_in_view && HasMouse(toolkit.ToUnits(event.motion.x), toolkit.ToUnits(event.motion.y));
    case SDL_MOUSEWHEEL:
      return HasMouse(static_cast<int>(io.MousePos.x), static_cast<int>(io.MousePos.y));
    case SDL_QUIT:
      controls->FinishTyping();  // before the editor looks whether there is anything to save
      return false;
    default:
      return false;
  }
}

// A field has all keys but letters, which come as text, and an open menu has all. With Alt a key opens the menu that
// the next one is meant for.
bool c_DesktopView::IsForToolkit(const SDL_Keysym& key) const {
  if (IsModifier(key.sym)) return false;
  return IsTyping() ? !IsLetter(key) : has_popup || key.mod & KMOD_ALT;
}

bool c_DesktopView::TakeButton(const SDL_MouseButtonEvent& event) {
  const int bit = 1 << event.button;
  if (event.type == SDL_MOUSEBUTTONUP) {
    const bool from_view = buttons_in_view & bit;
    buttons_in_view &= ~bit;
    buttons_on_desktop &= ~bit;
    return !from_view;
  }
  constexpr int UNTIL_ACTIVE = 3;  // frames: down, up, and its field has the keys
  if (HasMouse(toolkit.ToUnits(event.x), toolkit.ToUnits(event.y))) {
    entering_field = UNTIL_ACTIVE;
    buttons_on_desktop |= bit;
    return true;
  }
  buttons_in_view |= bit;
  controls->FinishTyping();  // before the click selects something else
  return false;
}

// Letters go into the field that is being typed into, all else to the view or to the dialog that asks.
bool c_DesktopView::TakeKey(const SDL_KeyboardEvent& event) {
  if (event.type == SDL_KEYUP || IsModifier(event.keysym.sym)) return false;
  s_WND* const asking = ModalDialog();
  if (has_popup && (!asking || event.keysym.sym == SDLK_ESCAPE)) return true;
  if (event.keysym.sym == SDLK_ESCAPE && controls->LetGoOfNumber() && asking) return true;
  const bool calls_off = asking && event.keysym.sym == SDLK_ESCAPE && !controls->HasTyped();
  if (IsTyping() && !calls_off) {
    if (asking || (IsForText(event.keysym) && !IsFunctionKey(event.keysym.sym))) return true;
    controls->FinishTyping();
  }
  const bool is_arrow = event.keysym.sym == SDLK_UP || event.keysym.sym == SDLK_DOWN;
  if (s_WND* const list = desktop.focus;
      asking && is_arrow && list && list->def.kind == e_CTL::list && !list->def.multiple && DialogOf(list) == asking) {
    const int row = list->sel + (event.keysym.sym == SDLK_DOWN ? 1 : -1);
    if (row >= 0 && row < static_cast<int>(list->rows.size())) actions.push_back([=] { UserChoose(list, row, true); });
    return true;
  }
  s_WND* const wanted = asking ? asking : desktop.main;
  s_WND* const dialog = desktop.focus ? DialogOf(desktop.focus) : nullptr;
  const bool is_there = asking ? dialog == asking : !dialog;
  // Del in a list or among keys means what is chosen there.
  const bool deletes_row = event.keysym.sym == SDLK_DELETE && dialog && desktop.focus->def.kind != e_CTL::edit &&
                           (desktop.focus->def.kind == e_CTL::list || desktop.focus->def.kind == e_CTL::frame_bar);
  if (!is_there && !deletes_row) SetFocus(wanted);
  return false;
}

// ---- drawing ----

// The toolkit takes what is done between two frames in its own order: the letters first, then each key once; a command
// or a click ends the typing before it has seen any of them. What would come too early waits.
bool c_DesktopView::IsTooEarly(const SDL_Event& next) const {
  const bool is_key = next.type == SDL_KEYDOWN && !next.key.repeat;
  const bool is_click = next.type == SDL_MOUSEBUTTONDOWN || next.type == SDL_QUIT;
  constexpr int UNTIL_RELEASED = 1;  // a second click that comes before is none
  if (is_click) return letter_unseen || key_unseen || entering_field > UNTIL_RELEASED;
  return is_key && (key_unseen || entering_field || (letter_unseen && !IsLetter(next.key.keysym)));
}

// Who types fast goes on in the next field, or in a dialog that only comes up.
bool c_DesktopView::IsBehindHands() const {
  constexpr int UNTIL_READY = 3;  // frames: its first field has the keys by then
  const s_WND* const asking = ModalDialog();
  const bool is_busy =
      leaving_field || !actions.empty() || (asking && (asking != answering || answering_for < UNTIL_READY));
  if (!is_busy && !letter_unseen && !key_unseen && !entering_field) return false;
  SDL_Event next;
  SDL_PumpEvents();
  if (SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) < 1) return is_busy;
  if (next.type == SDL_KEYUP) return false;  // else a long frame takes the key for a held one, and repeats it
  return is_busy || IsTooEarly(next);
}

void c_DesktopView::CountFrame() {
  leaving_field = std::max(leaving_field - 1, 0);
  entering_field = std::max(entering_field - 1, 0);
  key_unseen = std::max(key_unseen - 1, 0);
  letter_unseen = false;
  const s_WND* const asked = ModalDialog();
  answering_for = std::exchange(answering, asked) == asked ? answering_for + 1 : 1;
}

void c_DesktopView::BeginFrame() {
  toolkit.Prepare(has_popup && open_menu >= 0);  // keys choose in an open menu
  ImGuiIO& io = ImGui::GetIO();
  // What the first click has brought about, such as a model's first picture, must not part it from the second, which
  // is seen one frame after the first one's end.
  constexpr float DOUBLE_CLICK = 0.5f;
  io.MouseDoubleClickTime = DOUBLE_CLICK + io.DeltaTime + std::exchange(last_frame, io.DeltaTime);
  ImGui::NewFrame();
  const bool in_view = !io.WantCaptureMouse;  // there the game chooses the cursor
  io.ConfigFlags = in_view ? ImGuiConfigFlags_NoMouseCursorChange : 0;
}

// Draws what stands around the view.
void c_DesktopView::DrawFrame(const std::vector<s_WND*>& windows, bool usable) {
  ImGui::BeginDisabled(!usable);
  DrawMenuBar();
  tools_width = 0;
  for (s_WND* wnd : windows)
    if (wnd->is_dialog && !wnd->is_child && wnd->shown && ToolbarIn(wnd)) DrawToolbar(wnd);
  DrawStatus();
  shown_panel_width = 0;
  for (s_WND* wnd : windows)
    if (wnd->is_dialog && wnd->beside_view && wnd->shown) DrawPanel(wnd);
  DrawPopup();
  ImGui::EndDisabled();
}

void c_DesktopView::Draw() {
  CountFrame();
  covers.clear();
  s_WND* const running_server = c_ServerView::Find();
  if (!has_frame && !running_server && !ModalDialog()) return toolkit.LetGo();
  const c_Running running;  // no window goes while it is drawn
  BeginFrame();
  s_WND* const asking = ModalDialog();
  const std::vector<s_WND*> windows = desktop.order;
  if (has_frame) DrawFrame(windows, !asking);
  if (running_server) {
    server.Draw(running_server, !asking);
    covers.push_back(GetView());
  }
  for (s_WND* wnd : windows) {
    const bool is_window = wnd->is_dialog && !wnd->is_child && wnd->shown && !wnd->minimised && !wnd->beside_view;
    if (is_window && !ToolbarIn(wnd) && (has_frame || wnd->modal)) DrawDialog(wnd, !asking || wnd == asking);
  }
  DrawProgress();
  has_popup = ImGui::IsPopupOpen("", ImGuiPopupFlags_AnyPopup);
  controls->DropUnseen();
  toolkit.Paint();
}

void c_DesktopView::DrawMenuBar() {
  s_MENU* const menu = GetMenu(desktop.main);
  if (!menu || !ImGui::BeginMainMenuBar()) return;
  int open = -1;
  const int wanted = std::exchange(menu->wanted, -1);
  for (size_t i = 0; i < menu->items.size(); i++) {
    const s_MENUITEM& item = menu->items[i];
    if (!item.sub) continue;
    const std::string name = ToShow(item.text);
    if (static_cast<int>(i) == wanted && item.enabled) {
      ImGui::OpenPopup(name.c_str());
      ShowChoice();
    }
    if (!ImGui::BeginMenu(name.c_str(), item.enabled)) continue;
    open = static_cast<int>(i);
    if (open != open_menu) SendMessage(desktop.main, WM_INITMENU, 0, 0);
    DrawMenu(*item.sub, &actions);
    ImGui::EndMenu();
  }
  // An arrow that leads out of a menu has closed it by the next frame, and opens its neighbour. Held, it does so again.
  const int arrow = IsDown(ImGuiKey_RightArrow) - IsDown(ImGuiKey_LeftArrow), count = GetMenuItemCount(menu);
  if (open < 0 && open_menu >= 0 && menu_arrow) menu->wanted = (open_menu + menu_arrow + count) % count;
  menu_arrow = arrow;
  open_menu = open;
  top = ImGui::GetWindowHeight();
  ImGui::EndMainMenuBar();
}

void c_DesktopView::DrawPopup() {
  const s_POPUP& popup = desktop.popup;
  if (std::exchange(seen_popup, popup.number) != popup.number && popup.menu) ImGui::OpenPopup("##popup");
  if (!ImGui::BeginPopup("##popup")) return;
  if (popup.menu) DrawMenu(*popup.menu, &actions);
  ImGui::EndPopup();
}

static constexpr ImGuiWindowFlags FIXED = ImGuiWindowFlags_NoTitleBar | ImGuiWindowFlags_NoMove |
                                          ImGuiWindowFlags_NoResize | ImGuiWindowFlags_NoSavedSettings |
                                          ImGuiWindowFlags_NoBringToFrontOnFocus;

// The toolbar stands above the view, or as a column at its left side.
void c_DesktopView::DrawToolbar(s_WND* frame) {
  const ImVec2 all = ImGui::GetIO().DisplaySize;
  const bool is_column = frame->rc.bottom - frame->rc.top > frame->rc.right - frame->rc.left;
  ImGui::SetNextWindowPos(ImVec2(0, top));
  ImGui::SetNextWindowSize(is_column ? ImVec2(0, all.y - top - bottom) : ImVec2(all.x, 0));
  ImGui::PushStyleVar(ImGuiStyleVar_WindowMinSize, ImVec2(1, 1));
  ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, 0);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, ImVec2(4, 3));
  if (ImGui::Begin("##toolbar", nullptr, FIXED | ImGuiWindowFlags_NoScrollbar))
    controls->DrawTools(ToolbarIn(frame), is_column);
  if (is_column)
    tools_width += ImGui::GetWindowWidth();
  else
    top += ImGui::GetWindowHeight();
  ImGui::End();
  ImGui::PopStyleVar(3);
}

void c_DesktopView::DrawStatus() {
  const ImVec2 all = ImGui::GetIO().DisplaySize;
  bottom = ImGui::GetFrameHeight();
  ImGui::SetNextWindowPos(ImVec2(0, all.y - bottom));
  ImGui::SetNextWindowSize(ImVec2(all.x, bottom));
  ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, 0);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, ImVec2(8, 3));
  ImGui::PushStyleVar(ImGuiStyleVar_WindowMinSize, ImVec2(1, 1));
  if (ImGui::Begin("##status", nullptr, FIXED | ImGuiWindowFlags_NoScrollbar)) {
    const std::vector<s_WND*> children = desktop.main ? desktop.main->children : std::vector<s_WND*>();
    float x = 8;
    for (const s_WND* child : children)
      for (const s_LISTROW& part : child->rows) {
        if (child->def.kind != e_CTL::status || part.text.empty()) continue;
        const std::string text = ToShow(part.text);
        ImGui::SameLine(x);
        ImGui::TextUnformatted(text.c_str());
        x = std::max(x + 260, x + ImGui::CalcTextSize(text.c_str()).x + 20);
      }
    ImGui::SameLine(x);
    ImGui::TextUnformatted(ToShow(OSI_Get()).c_str());  // a tool's window may cover it in the view
  }
  ImGui::End();
  ImGui::PopStyleVar(3);
}

// The panel stands at the side of the view, which gets what is left.
void c_DesktopView::DrawPanel(s_WND* panel) {
  const ImVec2 all = ImGui::GetIO().DisplaySize;
  const float most = std::max(all.x - LEAST_VIEW, LEAST_PANEL);  // a small window must not take its width for good
  const float width = std::clamp(panel_width, LEAST_PANEL, most);
  shown_panel_width = width;
  const float height = all.y - top - bottom, left = panel_left ? tools_width : all.x - width;
  ImGui::SetNextWindowPos(ImVec2(left, top));
  ImGui::SetNextWindowSize(ImVec2(width, height));
  ImGui::PushStyleVar(ImGuiStyleVar_WindowRounding, 0);
  if (ImGui::Begin("##panel", nullptr, FIXED)) {
    controls->BeginWindow(panel, height);
    controls->Draw(panel);
    ImGui::Separator();
    if (ImGui::SmallButton(panel_left ? "To the right side" : "To the left side")) panel_left = !panel_left;
    ImGui::SameLine();
    if (ImGui::SmallButton("Close")) actions.push_back([panel] { PostMessage(panel, WM_CLOSE, 0, 0); });
    controls->EndWindow();
  }
  Remember();
  ImGui::End();

  // The panel's inner edge is dragged to make room.
  ImGui::SetNextWindowPos(ImVec2(panel_left ? left + width - EDGE : left, top));
  ImGui::SetNextWindowSize(ImVec2(EDGE, height));
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, ImVec2());
  ImGui::PushStyleVar(ImGuiStyleVar_WindowMinSize, ImVec2(1, 1));
  ImGui::Begin("##edge", nullptr, (FIXED & ~ImGuiWindowFlags_NoBringToFrontOnFocus) | ImGuiWindowFlags_NoBackground);
  ImGui::InvisibleButton("##drag", ImVec2(EDGE, height));
  if (ImGui::IsItemHovered() || ImGui::IsItemActive()) ImGui::SetMouseCursor(ImGuiMouseCursor_ResizeEW);
  if (const float x = ImGui::GetIO().MousePos.x; ImGui::IsItemActive())
    panel_width = std::clamp(panel_left ? x - left : all.x - x, LEAST_PANEL, most);
  ImGui::End();
  ImGui::PopStyleVar(3);
}

// Tools stand at the view's edge, questions in the middle, all else below each other.
void c_DesktopView::PlaceDialog(const s_WND* dialog, float most_height) const {
  const s_ViewPlace view = GetView();
  const auto x = static_cast<float>(view.x), y = static_cast<float>(view.y);
  const float free = std::max(static_cast<float>(view.width) - DIALOG_WIDTH, 0.0f);
  const float shift = static_cast<float>(covers.size() % 5) * BELOW;
  const float width = std::min(dialog->modal ? DIALOG_WIDTH : TOOL_WIDTH, ImGui::GetIO().DisplaySize.x);
  ImGui::SetNextWindowSizeConstraints(ImVec2(width, 0), ImVec2(width, most_height));
  if (dialog->templ == "question")
    return ImGui::SetNextWindowPos(
        ImVec2(x + static_cast<float>(view.width) / 2, y + static_cast<float>(view.height) / 2), ImGuiCond_Appearing,
        ImVec2(0.5f, 0.5f));
  if (dialog->modal) {
    const ImVec2 at(x + std::min(free / 2 + shift, free), y + BELOW / 2 + shift);
    return ImGui::SetNextWindowPos(at, ImGuiCond_FirstUseEver);
  }
  const auto is_tool = [&](const s_WND* other) {
    return other != dialog && other->is_dialog && !other->is_child && !other->modal && other->shown &&
           !other->beside_view && !ToolbarIn(other);
  };
  const auto others = static_cast<float>(std::ranges::count_if(desktop.order, is_tool));
  const float beside = others * (TOOL_WIDTH + BELOW / 2);
  const bool fits = beside + TOOL_WIDTH < static_cast<float>(view.width);
  ImGui::SetNextWindowPos(ImVec2(x + BELOW / 2 + (fits ? beside : others * BELOW), y + BELOW / 2 * (fits ? 1 : others)),
                          ImGuiCond_FirstUseEver);
}

void c_DesktopView::DrawDialog(s_WND* dialog, bool usable) {
  const ImVec2 all = ImGui::GetIO().DisplaySize;
  const float lowest = all.y - bottom - BELOW / 4, most_height = std::max(lowest - top, BELOW);
  PlaceDialog(dialog, most_height);
  if (dialog->modal && usable && !has_popup) ImGui::SetNextWindowFocus();  // the focus would close its open lists
  // Two of a kind can be open, as a question about another one.
  const auto same = std::ranges::count(desktop.order, dialog->templ, &s_WND::templ);
  const auto newer = std::count_if(std::ranges::find(desktop.order, dialog), desktop.order.end(),
                                   [&](const s_WND* wnd) { return wnd->templ == dialog->templ; });
  const std::string number = same == newer ? "" : std::to_string(same - newer);
  const std::string title =
      (dialog->text.empty() ? dialog->templ : ToShow(dialog->text)) + "###" + dialog->templ + number;
  bool open = true;
  const ImGuiWindowFlags flags =
      ImGuiWindowFlags_AlwaysAutoResize | ImGuiWindowFlags_NoCollapse | (usable ? 0 : ImGuiWindowFlags_NoInputs);
  if (ImGui::Begin(title.c_str(), &open, flags)) {
    controls->BeginWindow(dialog, most_height);
    ImGui::BeginDisabled(!usable || !dialog->enabled);
    controls->Draw(dialog);
    ImGui::EndDisabled();
    controls->EndWindow();
    // A dialog stays whole in sight, whether it has grown, was put elsewhere or the program's window is smaller now.
    const ImVec2 at = ImGui::GetWindowPos();
    const ImVec2 most(std::max(all.x - ImGui::GetWindowWidth(), 0.0f),
                      std::max(lowest - ImGui::GetWindowHeight(), top));
    const ImVec2 inside(std::clamp(at.x, 0.0f, most.x), std::clamp(at.y, top, most.y));
    const bool is_outside = inside.x != at.x || inside.y != at.y;
    if (is_outside && !ImGui::IsMouseDown(ImGuiMouseButton_Left) && !MayClickAgain()) ImGui::SetWindowPos(inside);
  }
  Remember();
  ImGui::End();
  if (!open) actions.push_back([dialog] { SendMessage(dialog, WM_CLOSE, 0, 0); });
}

// While something long is at work, nothing else answers.
void c_DesktopView::DrawProgress() {
  const s_COM_LDR_State& work = COM_LDR_GetState();
  if (!has_frame || !work.window || work.active || work.window_text.empty()) return;
  const s_ViewPlace view = GetView();
  ImGui::SetNextWindowPos(ImVec2(static_cast<float>(view.x) + static_cast<float>(view.width) / 2,
                                 static_cast<float>(view.y) + static_cast<float>(view.height) / 2),
                          ImGuiCond_Always, ImVec2(0.5f, 0.5f));
  // Windows that fit themselves show a picture later, and there may be only one.
  ImGui::SetNextWindowSize(ImVec2(DIALOG_WIDTH, ImGui::GetFrameHeight() * 3));
  ImGui::SetNextWindowFocus();
  if (ImGui::Begin("Please wait##progress", nullptr,
                   ImGuiWindowFlags_NoCollapse | ImGuiWindowFlags_NoResize | ImGuiWindowFlags_NoSavedSettings))
    ImGui::TextUnformatted(ToShow(work.window_text).c_str());
  ImGui::End();
}
