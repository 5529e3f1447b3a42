/*
 * Hands keys and mouse events to a tree of objects, and repaints the area that was marked as
 * changed. The topmost modal, or the root itself when there is none, is the scope: focus, hit
 * tests and bubbling stay inside it. The focus, the hovered, pressed and last clicked objects and
 * the modals are bare pointers, so Forget has to drop them when an object goes. Changes gather in
 * `dirty` until Draw takes it, and released objects stay alive until Settle, which belongs after
 * the events.
 */
#include "game/gui/root.h"

#include <utility>

#include "base/codepage.h"
#include "engine/core/utf8.h"
#include "engine/desktop/clipboard.h"

// An object counts as within itself. The climb ends at null when `top` is not above the object, so
// a null object or a null `top` gives false.
static bool IsWithin(const c_GUI_BasicObject* object, const c_GUI_BasicObject* top) {
  while (object && object != top) object = object->GetParent();
  return object;
}

// All of the canvas starts out dirty, so the first Draw paints everything.
c_GUI_Root::c_GUI_Root(i32 width, i32 height, const c_GUI_Style& look)
    : c_GUI_BasicObject({.rect = {0, 0, width, height}, .style = &look}), dirty(rect) {
  root = this;
}

// The objects tell the root that they go, so they go while it is whole.
c_GUI_Root::~c_GUI_Root() {
  released.clear();
  DeleteChildren();
}

// Puts an object before its children and the children in their own order. StepFocus depends on
// this for the order in which the focus travels.
void c_GUI_Root::Collect(c_GUI_BasicObject* object, std::vector<c_GUI_BasicObject*>* out) {
  out->push_back(object);
  for (c_GUI_BasicObject* const child : object->children) Collect(child, out);
}

// Needs the parent links of the subtree to be intact, since IsWithin climbs them. Pointers into
// the subtree are cleared first and modals are taken out afterwards, so no focus is given back to
// something that is going.
void c_GUI_Root::Forget(const c_GUI_BasicObject* gone) {
  // With the focus emptied here, MoveFocusTo below finds no old object and calls no OnFocusLost on
  // one that is going.
  for (c_GUI_BasicObject** const kept : {&focus, &hovered, &pressed, &last_click.object})
    if (IsWithin(*kept, gone)) *kept = nullptr;
  for (s_Modal& modal : modals)
    if (IsWithin(modal.focus_before, gone)) modal.focus_before = nullptr;
  // From the top down, so that an erase shifts only entries that have already been looked at.
  for (size_t i = modals.size(); i-- > 0;) {
    // A copy, because the erase overwrites or destroys the entry while its focus_before is still
    // needed.
    const s_Modal modal = modals[i];
    if (!IsWithin(modal.object, gone)) continue;
    // Has to come before MoveFocusTo: CanFocus asks for the scope, which is the last modal in the
    // list.
    modals.erase(modals.begin() + static_cast<ptrdiff_t>(i));
    // The whole canvas and not just the modal's place, since a modal that dims has darkened all of
    // it.
    Invalidate(GetArea());
    // If A and then B are open and A goes, B moves to A's index and takes over A's focus_before,
    // so closing B later returns the focus to where it was before A.
    if (i < modals.size())
      modals[i].focus_before = modal.focus_before;  // the one above was opened by this one's answer
    else if (modal.focus_before)
      MoveFocusTo(modal.focus_before);
  }
}

// Keeps the current focus so that Forget can give it back. The focus itself does not move here: it
// now lies outside the scope, so the next MendFocus brings it in. Clearing `pressed` ends a drag
// that began below the modal.
void c_GUI_Root::AddModal(c_GUI_BasicObject* object) {
  modals.push_back({object, focus});
  pressed = nullptr;
}

// ---- the focus ----

bool c_GUI_Root::CanFocus(const c_GUI_BasicObject* object) {
  // The scope test makes a focus below a newly opened modal invalid, which is how MendFocus
  // notices it.
  return object && object->flags & GUI_FLAG_TAKES_FOCUS && !object->IsBelowFlag(GUI_FLAG_DISABLED | GUI_FLAG_HIDDEN) &&
         IsWithin(object, GetScope());
}

void c_GUI_Root::MoveFocusTo(c_GUI_BasicObject* object) {
  if (object == focus || !CanFocus(object)) return;
  // The new focus is in place before the old object hears of its loss, so an OnFocusLost that asks
  // for the focus gets the new one. That call comes last, when nothing here is left to do.
  c_GUI_BasicObject* const old = std::exchange(focus, object);
  object->SetFlag(GUI_FLAG_FOCUSED, true);
  // Starts the blink anew in its visible half, so the caret shows at once in the new place.
  caret_ms = 0;
  // Each ancestor may scroll, and the canvas rectangle is asked for anew each time because an
  // inner panel that scrolls moves the object for the outer ones.
  for (c_GUI_BasicObject* above = object->parent; above; above = above->parent) above->Reveal(object->GetCanvasRect());
  if (!old) return;
  old->SetFlag(GUI_FLAG_FOCUSED, false);
  old->OnFocusLost();
}

// The focus goes through the objects in the order in which they were made, and round again.
void c_GUI_Root::StepFocus(i32 direction) {
  std::vector<c_GUI_BasicObject*> all;
  Collect(GetScope(), &all);
  if (direction < 0) std::reverse(all.begin(), all.end());
  const auto now = std::find(all.begin(), all.end(), focus);
  // Puts the object after the focus first and the focus last. With root, a, b, c and the focus on
  // b the order becomes c, root, a, b; backwards it is a, root, c, b. A focus that is not in the
  // list leaves the order alone, so the search starts at its beginning.
  if (now != all.end()) std::rotate(all.begin(), now + 1, all.end());
  const auto next = std::find_if(all.begin(), all.end(), [&](auto* object) { return CanFocus(object); });
  if (next != all.end()) MoveFocusTo(*next);
}

// When nothing in the scope can take the focus, the old one stays as it is. That is why PressKey
// and TypeChar ask CanFocus again before they use it.
void c_GUI_Root::MendFocus() {
  if (!CanFocus(focus)) StepFocus(1);
}

const char16_t* c_GUI_Root::GetHint() const {
  // A hovered object without a hint falls back to the focus. The pointer handed out belongs to
  // that object's string and lasts only as long as the string is unchanged.
  const bool points = mouse_came_last && hovered && !hovered->hint.empty() && !hovered->IsBelowFlag(GUI_FLAG_HIDDEN);
  const c_GUI_BasicObject* const source = points ? hovered : focus;
  return source ? source->hint.c_str() : u"";
}

// ---- input ----

template <class F>
bool c_GUI_Root::Bubble(c_GUI_BasicObject* first, F takes) {
  // Taken once, so that a handler which opens a modal and still returns false does not change
  // where the climb ends.
  const c_GUI_BasicObject* const scope = GetScope();
  for (c_GUI_BasicObject* object = first ? first : GetScope(); object; object = object->parent) {
    if (object->IsEnabled() && takes(object)) return true;
    if (object == scope) break;
  }
  return false;
}

bool c_GUI_Root::PressKey(const s_GUI_Key& key) {
  mouse_came_last = false;
  caret_ms = 0;
  // The focus may have been hidden, disabled or shut out by a modal since the last event, so it is
  // mended before the key is sent to it.
  MendFocus();
  const bool taken = Bubble(CanFocus(focus) ? focus : nullptr, [&](c_GUI_BasicObject* object) {
    // An object's key handlers come before its own OnKey, and the first that returns true ends the
    // search. The size is read at each pass, as a handler may change the list.
    for (size_t i = 0; i < object->key_handlers.size(); i++)
      if (object->key_handlers[i]->Invoke(key)) return true;
    return object->OnKey(key);
  });
  if (taken) return true;
  // Comes after the objects, so one that handles this key itself keeps it. The key counts as taken
  // even if there was nothing to paste.
  if (key.key == 'V' && key.mods & GUI_MOD_CONTROL) {
    for (const char16_t letter : CLP_GetLine()) TypeChar(letter);
    return true;
  }
  const bool tab = key.key == GUI_KEY_TAB;
  const bool back = key.key == GUI_KEY_UP || key.key == GUI_KEY_LEFT || (tab && key.mods & GUI_MOD_SHIFT);
  // Arrows and Tab reach this point only when no object wanted them, so a text or list can use
  // them first. Up, Left and Shift+Tab go back, the others forward.
  if (!back && !tab && key.key != GUI_KEY_DOWN && key.key != GUI_KEY_RIGHT) return false;
  StepFocus(back ? -1 : 1);
  return true;
}

void c_GUI_Root::TypeChar(char16_t typed) {
  const char16_t character = TXT_IsKept(typed) ? TXT_Widen(static_cast<char>(typed)) : typed;
  // Control characters such as backspace (8) or Enter (13) lie below the blank (32) and are
  // dropped.
  if (character >= u' ' && CanFocus(focus)) focus->OnChar(character);
}

// Goes down from the scope to the deepest visible object at the point. Null means outside the
// scope, which PressMouse treats as a click outside. A child is looked for only where its parent
// was hit, just as DrawTree cuts children to their parent.
c_GUI_BasicObject* c_GUI_Root::HitTest(i32 x, i32 y) {
  const auto is_hit = [&](const c_GUI_BasicObject* object) {
    return !(object->flags & GUI_FLAG_HIDDEN) && object->GetCanvasRect().Contains(x, y);
  };
  c_GUI_BasicObject* object = GetScope();
  if (!is_hit(object)) return nullptr;
  for (;;) {
    // Backwards, because DrawTree paints later children over earlier ones, so the last hit is the
    // one on top.
    const auto child = std::find_if(object->children.rbegin(), object->children.rend(), is_hit);
    if (child == object->children.rend()) return object;
    object = *child;
  }
}

// The pressed object gets the events until the release, even when the pointer has left it, with
// places counted from its own corner. These can therefore be negative or beyond its size.
void c_GUI_Root::SendMouse(s_GUI_Mouse mouse) {
  if (!pressed || !pressed->IsEnabled()) return;
  const s_GUI_Rect place = pressed->GetCanvasRect();
  mouse.x -= place.x;
  mouse.y -= place.y;
  pressed->OnMouse(mouse);
}

void c_GUI_Root::MoveMouse(i32 x, i32 y) {
  mouse_came_last = true;
  // Sent before the hit test, since a drag may scroll what lies under the pointer.
  SendMouse({s_GUI_Mouse::DRAG, x, y});
  c_GUI_BasicObject* const hit = HitTest(x, y);
  if (hit == hovered) return;
  if (hovered) hovered->SetFlag(GUI_FLAG_HOVERED, false);
  hovered = hit;
  // `hovered` keeps any object, for its hint and for the wheel, but only one that can take the
  // focus gets the flag.
  if (CanFocus(hit)) hit->SetFlag(GUI_FLAG_HOVERED, true);
}

void c_GUI_Root::PressMouse(i32 x, i32 y, u32 mods) {
  constexpr u32 DOUBLE_CLICK_MS = 400;
  constexpr i32 DOUBLE_CLICK_WAY = 4;
  pressed = HitTest(x, y);
  // The second click picks nothing from a page that the first one has opened.
  const bool twice = pressed == last_click.object && last_click.age_ms < DOUBLE_CLICK_MS &&
                     std::abs(x - last_click.x) + std::abs(y - last_click.y) < DOUBLE_CLICK_WAY;
  // After a double click the age starts at the limit and not at 0, so a quick third click counts
  // as a single one again.
  last_click = {pressed, x, y, twice ? DOUBLE_CLICK_MS : 0};
  if (!pressed) return GetScope()->OnClickOutside();
  // This may run OnFocusLost of another object. Should that remove the pressed one, Forget clears
  // `pressed` and SendMouse does nothing.
  MoveFocusTo(pressed);
  SendMouse({s_GUI_Mouse::DOWN, x, y, mods, twice});
}

void c_GUI_Root::ReleaseMouse(i32 x, i32 y) {
  SendMouse({s_GUI_Mouse::UP, x, y});
  pressed = nullptr;
}

void c_GUI_Root::TurnWheel(i32 steps_down) {
  // The object under the pointer comes first, without needing the focus. One that a modal has shut
  // out is passed over in favour of the focus.
  Bubble(IsWithin(hovered, GetScope()) ? hovered : focus, [&](auto* object) { return object->OnWheel(steps_down); });
}

// ---- time and drawing ----

void c_GUI_Root::Tick(u32 ms) {
  const bool caret_was_shown = IsCaretShown();
  caret_ms += ms;
  last_click.age_ms += ms;
  // Repaints only when the caret changes: from 490 ms, a tick of 20 ms leads to 510 and hides it,
  // while one from 100 to 120 draws nothing.
  if (focus && IsCaretShown() != caret_was_shown) focus->DropBackBuffer();
  // The tree is listed before any handler runs, because a timer may add or remove objects.
  // IsWithin then leaves out those that are no longer in the tree.
  std::vector<c_GUI_BasicObject*> all;
  Collect(this, &all);
  for (c_GUI_BasicObject* const object : all) {
    auto* const panel = dynamic_cast<c_GUI_AppObject*>(object);
    if (panel && IsWithin(panel, this)) panel->OnGuiMessage(GUI_MSG_TIMER, ms, 0);
  }
}

bool c_GUI_Root::Settle() {
  const bool frees = !released.empty();
  // The list is moved out before it is cleared, so whatever a destructor releases goes into a
  // fresh list and waits for the next call.
  std::exchange(released, {}).clear();
  MendFocus();
  return frees;
}

void c_GUI_Root::FitTo(i32 width, i32 height, i32 from, i32 to) {
  Fit(from, to);  // itself too: what is added later takes the sizes of letters from here
  rect = {0, 0, width, height};
  for (c_GUI_BasicObject* const child : children) child->rect = GetArea().Centred(child->rect.w, child->rect.h);
  hovered = pressed = nullptr;
  // Set outright and not joined, since the old area was counted on a canvas of another size.
  dirty = GetArea();
}

void c_GUI_Root::DrawTree(c_GUI_BasicObject* object, const c_GUI_Painter& painter) {
  // A painter with nothing left of its clip ends the descent, so subtrees outside the changed area
  // cost no painting.
  if (painter.IsBlind() || object->flags & GUI_FLAG_HIDDEN) return;
  object->Paint(painter);
  // Modal children are left to Draw, which puts them over everything else. The scroll offset moves
  // the children but not what the object itself has painted.
  for (c_GUI_BasicObject* const child : object->children)
    if (!(child->flags & GUI_FLAG_MODAL)) DrawTree(child, painter.Within(child->rect.Moved(0, -object->scroll_y)));
}

s_GUI_Rect c_GUI_Root::Draw(c_GUIB_Bitmap* canvas) {
  constexpr u32 DIMMED = 0x90000000;
  // Emptied before painting, so an Invalidate that comes meanwhile is kept for the next Draw.
  const s_GUI_Rect area = std::exchange(dirty, {});
  if (area.IsEmpty()) return {};
  const c_GUI_Painter painter(canvas, area);
  // Colours are blended by their alpha, so without this the translucent ones would grow denser
  // with each repaint.
  painter.Clear();
  DrawTree(this, painter);
  // In the order of opening, so each modal that dims darkens the earlier modals too.
  for (const s_Modal& modal : modals) {
    if (modal.object->flags & GUI_FLAG_DIMS) painter.Fill(GetArea(), DIMMED);
    DrawTree(modal.object, painter.Within(modal.object->GetCanvasRect()));
  }
  return area;
}
