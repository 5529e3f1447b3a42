/*
 * Keeps the items of tree controls and finds the one under a point. Each item owns its children,
 * and the control's root holds the top level; callers pass null to mean the root and get null back
 * instead of it. Each function checks the control with IsTree, but not whether an item belongs to
 * it, so pointers from before TV_Clear must not be used again.
 */
#include <strings.h>

#include <algorithm>

#include "engine/desktop/window_data.h"

namespace {

bool IsTree(s_WND* c) { return IsWindow(c) && c->def.kind == e_CTL::tree; }

// The items that show, from the top; `visit` ends the walk with true.
template <class F>
bool Walk(s_TVITEM* parent, F& visit) {
  // An item comes before its children, and those of a closed item are passed over, as on the
  // screen.
  for (const auto& child : parent->children)
    if (visit(child.get()) || (child->expanded && Walk(child.get(), visit))) return true;
  return false;
}

}  // namespace

s_TVITEM* TV_Insert(s_WND* c, s_TVITEM* parent, s_TVITEM* after, const char* text, int image) {
  if (!IsTree(c)) return nullptr;
  if (!parent) parent = &c->root;
  auto made = std::make_unique<s_TVITEM>();
  made->text = text ? text : "";
  made->image = image;
  made->parent = parent;
  auto& all = parent->children;
  auto place = all.end();
  if (after == TV_FIRST) {
    place = all.begin();
  } else if (after == TV_SORT) {
    const auto before = [](const auto& a, const auto& b) { return strcasecmp(a->text.c_str(), b->text.c_str()) < 0; };
    // Equal texts keep the order in which they came. The search relies on the siblings being
    // sorted already by the same comparison.
    place = std::upper_bound(all.begin(), all.end(), made, before);
  } else if (after != TV_LAST) {
    // If `after` is not among these siblings, the new item goes to the end.
    place = std::find_if(all.begin(), all.end(), [&](const auto& item) { return item.get() == after; });
    if (place != all.end()) place++;
  }
  // The vector may move its pointers but not the items, so the result stays valid until the item
  // is removed.
  return all.insert(place, std::move(made))->get();
}

void TV_Clear(s_WND* c) {
  if (!IsTree(c)) return;
  // Both pointers lead into the items and must go before those are freed.
  c->item = nullptr;
  c->first_item = nullptr;
  c->root.children.clear();
}

s_TVITEM* TV_Child(s_WND* c, s_TVITEM* parent) {
  if (!IsTree(c)) return nullptr;
  const auto& all = (parent ? parent : &c->root)->children;
  return all.empty() ? nullptr : all.front().get();
}

s_TVITEM* TV_Next(s_WND* c, s_TVITEM* item) {
  if (!IsTree(c) || !item) return nullptr;
  const auto& all = item->parent->children;
  // Written as i + 1 because size() - 1 would wrap on an empty list. The last sibling has no next
  // one.
  for (size_t i = 0; i + 1 < all.size(); i++)
    if (all[i].get() == item) return all[i + 1].get();
  return nullptr;
}

s_TVITEM* TV_Parent(s_WND* c, s_TVITEM* item) {
  return IsTree(c) && item && item->parent != &c->root ? item->parent : nullptr;
}

int TV_Text(s_WND* c, s_TVITEM* item, char* out, int size) {
  // Emptied first, so that the caller has a valid string even when the control or item is refused.
  if (out && size > 0) *out = 0;
  if (!IsTree(c) || !item) return 0;
  CopyOut(item->text, out, size);
  // The full length of the text, whatever `size` is.
  return static_cast<int>(item->text.size());
}

bool TV_IsExpanded(s_WND* c, s_TVITEM* item) { return IsTree(c) && item && item->expanded; }

void TV_Expand(s_WND* c, s_TVITEM* item, bool on) {
  if (IsTree(c) && item) item->expanded = on;
}

s_TVITEM* TV_Sel(s_WND* c) { return IsTree(c) ? c->item : nullptr; }

void TV_SetSel(s_WND* c, s_TVITEM* item) {
  if (!IsTree(c)) return;
  c->item = item;
  // Opens the item's ancestors so that it shows; whether the item itself is open does not change.
  for (s_TVITEM* p = TV_Parent(c, item); p; p = TV_Parent(c, p)) p->expanded = true;
}

void TV_ShowFirst(s_WND* c, s_TVITEM* item) {
  if (!IsTree(c)) return;
  for (s_TVITEM* p = TV_Parent(c, item); p; p = TV_Parent(c, p)) p->expanded = true;
  c->first_item = item;
  c->scrolls_to_first = true;
}

s_TVITEM* TV_Hit(s_WND* c, POINT at) {
  if (!IsTree(c) || at.x < 0 || at.y < 0) return nullptr;
  int row = at.y / ROW_H;
  bool counting = !c->first_item;
  s_TVITEM* hit = nullptr;
  auto visit = [&](s_TVITEM* item) {
    // Rows count from first_item, or from the top without one; items above it are scrolled out.
    counting |= item == c->first_item;
    // For row 2 two counted items pass and the third is the hit. A point below the last item finds
    // nothing.
    if (!counting || row-- > 0) return false;
    hit = item;
    return true;
  };
  Walk(&c->root, visit);
  return hit;
}
