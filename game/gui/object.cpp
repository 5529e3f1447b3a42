/*
 * Keeps the tree of screen objects: how they join and leave it, where they lie on the canvas, how
 * they scale and how their messages travel. Parents own their children, and each object takes its
 * root from its parent. Changes of looks end in DropBackBuffer, which tells the root what area to
 * draw again. What the user does goes through Report, first to the object's own callback and then
 * up the parents. An object released from a root's tree is handed to that root instead of being
 * deleted on the spot.
 */
#include "game/gui/object.h"

#include "game/gui/root.h"

namespace {

// One link in a chain of callbacks: it takes a single message and hands the others to the callback
// that was there before, if there was one.
class c_MessageAction : public c_GUI_AppMsgCallback {
 public:
  c_MessageAction(u32 taken, std::function<void()> run, GUI_CALLBACK before)
      : wanted(taken), action(std::move(run)), others(std::move(before)) {}
  bool Invoke(c_GUI_BasicObject* sender, u32 msg, GUI_PARAM p1, GUI_PARAM p2) override {
    if (msg != wanted) return others && others->Invoke(sender, msg, p1, p2);
    action();
    return true;
  }

 private:
  u32 wanted;
  std::function<void()> action;
  GUI_CALLBACK others;
};

// Compares the key alone, so it also acts while Shift or Control is held.
class c_KeyAction : public c_GUI_EVENT_KeyPressed {
 public:
  c_KeyAction(u32 key, std::function<void()> run) : wanted(key), action(std::move(run)) {}
  bool Invoke(const s_GUI_Key& key) override {
    if (key.key == wanted) action();
    return key.key == wanted;
  }

 private:
  u32 wanted;
  std::function<void()> action;
};

}  // namespace

// ---- the tree ----

c_GUI_BasicObject::c_GUI_BasicObject(const s_GUI_CreateInfo& info)
    : rect(info.rect),
      text(info.text ? info.text : u""),
      parent(info.parent),
      hint(info.hint ? info.hint : u""),
      name(info.name ? info.name : "") {
  // The style is copied, so a later change of the parent's does not reach this object.
  if (info.style || parent) style = info.style ? *info.style : parent->style;
  if (!parent) return;
  root = parent->root;
  parent->children.push_back(this);
  DropBackBuffer();
}

c_GUI_BasicObject::~c_GUI_BasicObject() {
  DeleteChildren();
  LeaveTree();
}

// Each child takes itself out of `children` through LeaveTree in its destructor; that is what ends
// the loop.
void c_GUI_BasicObject::DeleteChildren() {
  while (!children.empty()) delete children.back();
}

// The place on the canvas is found through the parent, so the area is invalidated while there
// still is one. `root` stays set, because Release needs it afterwards to hand the object over.
void c_GUI_BasicObject::LeaveTree() {
  if (!parent) return;
  DropBackBuffer();
  if (root) root->Forget(this);
  std::erase(parent->children, this);
  parent = nullptr;
}

void c_GUI_BasicObject::Release() {
  // Without a root there is no list to wait in, so the object is gone when the call returns.
  if (!root) return delete this;
  if (!parent) return;  // released already
  LeaveTree();
  root->released.emplace_back(this);
}

// A hidden object ends the search for its whole subtree. An object's own name goes before those
// below it.
c_GUI_BasicObject* c_GUI_BasicObject::Find(std::string_view wanted) {
  if (flags & GUI_FLAG_HIDDEN) return nullptr;
  if (name == wanted) return this;
  for (size_t i = children.size(); i-- > 0;)
    if (c_GUI_BasicObject* const found = children[i]->Find(wanted)) return found;
  return nullptr;
}

// Asks the object and then all above it, so disabling a panel disables its controls without
// touching their own flags.
bool c_GUI_BasicObject::IsBelowFlag(u32 flag) const { return flags & flag || (parent && parent->IsBelowFlag(flag)); }

void c_GUI_BasicObject::GetSize(u32* width, u32* height) const {
  *width = static_cast<u32>(rect.w);
  *height = static_cast<u32>(rect.h);
}

s_GUI_Rect c_GUI_BasicObject::GetCanvasRect() const {
  if (!parent) return rect;
  const s_GUI_Rect above = parent->GetCanvasRect();
  // A child at 10, 40 in a parent at 100, 50 that is scrolled by 30 lies at 110, 60. The object's
  // own scroll_y moves only what is inside it.
  return rect.Moved(above.x, above.y - parent->scroll_y);
}

// The size is always measured from how the object was made, so that many small changes do not add up.
void c_GUI_BasicObject::Fit(i32 from, i32 to) {
  // `from` counts only in the first call, which keeps the base. What is 100 wide at 600 becomes
  // 150 at 900 and exactly 100 again at 600.
  if (!made) made = std::make_unique<s_Made>(s_Made{rect, style, from});
  rect = made->rect.Scaled(to, made->size);
  style.TakeSizes(made->style, to, made->size);
  for (c_GUI_BasicObject* const child : children) child->Fit(from, to);
  OnFitted(from, to);
}

// ---- looks ----

void c_GUI_BasicObject::DropBackBuffer() {
  // A dimming object changes the look of everything behind it, not just of its own rectangle.
  if (root) root->Invalidate(flags & GUI_FLAG_DIMS ? root->GetArea() : GetCanvasRect());
}

void c_GUI_BasicObject::SetFlag(u32 flag, bool on) {
  const u32 wanted = on ? flags | flag : flags & ~flag;
  if (wanted == flags) return;
  flags = wanted;
  DropBackBuffer();
}

void c_GUI_BasicObject::SetText(const char16_t* new_text) {
  if (!new_text) new_text = u"";
  if (text == new_text) return;
  text = new_text;
  DropBackBuffer();
}

void c_GUI_BasicObject::SetStyle(const c_GUI_Style* new_style) {
  if (new_style) style = *new_style;
  // The next Fit takes the new style and the present rectangle as its base.
  made.reset();
  DropBackBuffer();
}

void c_GUI_BasicObject::SetStyleColour(u32 property, u32 colour) {
  if (style.Colour(property) == colour) return;
  style.Set(property, static_cast<i32>(colour));
  DropBackBuffer();
}

void c_GUI_BasicObject::PaintField(const c_GUI_Painter& painter, u32 back) const {
  const u32 frame = style.Colour(GUI_ST_FRAME), select = style.Colour(GUI_ST_SELECT);
  // Being disabled outranks the focus, and the focus outranks the mouse.
  const u32 colour = !IsEnabled()               ? GUI_WithAlpha(frame, 0x70)
                     : HasFocus()               ? select
                     : flags & GUI_FLAG_HOVERED ? GUI_Mix(frame, select, 110)
                                                : frame;
  painter.Fill(GetArea(), IsEnabled() ? style.Colour(back) : style.Colour(GUI_ST_BACK));
  painter.Frame(GetArea(), colour, style.Stroke());
}

// ---- input and messages ----

void c_GUI_BasicObject::SetFocus() {
  if (root) root->MoveFocusTo(this);
}

void c_GUI_BasicObject::BeginModal(u32 more_flags) {
  SetFlag(GUI_FLAG_MODAL | more_flags, true);
  if (root) root->AddModal(this);
}

bool c_GUI_BasicObject::NotifyApp(u32 msg, GUI_PARAM p1, GUI_PARAM p2) {
  const GUI_CALLBACK running = callback;  // it may replace itself
  return running && running->Invoke(this, msg, p1, p2);
}

// Wraps the present callback, so the newest action for a message wins over an older one. A later
// SetAppCallbackHolder drops the whole chain.
void c_GUI_BasicObject::On(u32 msg, std::function<void()> action) {
  SetAppCallbackHolder(std::make_shared<c_MessageAction>(msg, std::move(action), callback));
}

void c_GUI_BasicObject::Report(u32 msg, GUI_PARAM p1) {
  if (NotifyApp(msg, p1, 0)) return;
  for (c_GUI_BasicObject* above = parent; above; above = above->parent) {
    // Controls on the way up that are not panels are passed over.
    auto* const panel = dynamic_cast<c_GUI_AppObject*>(above);
    if (panel && panel->OnChildMessage(this, msg, p1, 0)) return;
  }
}

bool GUI_EventList_Add(c_GUI_BasicObject* control, c_GUI_EVENT_KeyPressed* handler) {
  // Owned from the start, so the handler is freed even when there is no control to take it.
  std::unique_ptr<c_GUI_EVENT_KeyPressed> owned(handler);
  if (!control || !handler) return false;
  control->key_handlers.push_back(std::move(owned));
  return true;
}

void GUI_OnKey(c_GUI_BasicObject* control, u32 key, std::function<void()> action) {
  GUI_EventList_Add(control, new c_KeyAction(key, std::move(action)));
}
