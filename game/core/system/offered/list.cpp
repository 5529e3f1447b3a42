/*
 * Keeps pairs of key and user value in order, with a count of references for each. An item starts
 * with the list's own reference; lookups that hand out the user value add one, which the caller
 * gives back through W_LIST_Release or W_LIST_ReleaseEntries. When the last reference goes, the
 * item is erased under the lock, and the release callback runs after unlocking. W_LIST_Remove
 * drops only the list's reference, so an item that is still held stays until its holders are done.
 * W_LIST_Destroy can likewise leave the freeing of the list to the last holder.
 */
#include "game/core/system/offered/list.h"

#include <algorithm>
#include <list>
#include <vector>

#include "game/core/system/memory.h"
#include "game/core/system/threads.h"

namespace {

struct s_Item {
  uptr key = 0, user = 0;
  u32 references = 1;
  bool in_list = true;  // the list's own reference is still there
  s_SYNC* wait = nullptr;
};
using t_Items = std::list<s_Item>;
// Closes the array of W_LIST_GetEntries, so no item may have exactly this pair.
constexpr s_W_ListEntry END = {static_cast<uptr>(-2), static_cast<uptr>(-1)};

}  // namespace

struct s_W_List {
  t_Items items;
  s_SYNC* lock = W_NO_OBJECT;
  bool closing = false;
  bool destroyed = false;  // goes with its last item
  t_W_Release release = nullptr;
};

namespace {

// Keys may repeat; the first match counts, even if it was removed and is only still held.
t_Items::iterator Find(s_W_List* list, uptr key) {
  auto item = list->items.begin();
  while (item != list->items.end() && item->key != key) item++;
  return item;
}

void Unlock(s_W_List* list) { W_MUTEX_Unlock(list->lock); }

void FreeList(s_W_List* list) {
  W_MUTEX_Close(list->lock);
  delete list;
}

// The item is out of the list already.
void FreeItem(const s_Item& item, t_W_Release release) {
  // The callback comes before the event, so whoever waits in W_LIST_Remove wakes up when it has
  // finished.
  if (release) release(item.key, item.user);
  if (item.wait) W_EVENT_Set(item.wait, true);
}

// Drops references with the list locked, and unlocks it.
u32 DropAndUnlock(s_W_List* list, t_Items::iterator item, u32 count) {
  if (item->references > count) {
    item->references -= count;
    Unlock(list);
    return W_SUCCESS;
  }
  const s_Item gone = *item;
  list->items.erase(item);
  const t_W_Release release = list->release;
  // Decided under the lock, so that only the thread that took the last item frees the list.
  const bool last = list->destroyed && list->items.empty();
  Unlock(list);
  FreeItem(gone, release);
  if (last) FreeList(list);
  return W_SUCCESS;
}

// False: there is no such place.
bool FindIndex(s_W_List* list, uptr index, t_Items::iterator* place) {
  // An index equal to the size is allowed and means the end: with 3 items, 0 to 3 are places to
  // insert.
  if (index > list->items.size()) return false;
  *place = std::next(list->items.begin(), static_cast<ptrdiff_t>(index));
  return true;
}

u32 FindPlace(s_W_List* list, i32 mode, uptr reference, t_Items::iterator* place) {
  *place = mode == W_LIST_HEAD ? list->items.begin() : list->items.end();
  switch (mode) {
    case W_LIST_HEAD:
    case W_LIST_TAIL:
      return W_SUCCESS;
    case W_LIST_AT:
      return FindIndex(list, reference, place) ? W_SUCCESS : W_OUT_OF_RANGE;
    case W_LIST_BEFORE:
    case W_LIST_AFTER:
      *place = Find(list, reference);
      if (*place == list->items.end()) return W_FAILED;
      // insert puts the new item before the iterator, so going behind an item means one step on.
      if (mode == W_LIST_AFTER) ++*place;
      return W_SUCCESS;
    default:
      return W_BAD_POSITION;
  }
}

}  // namespace

s_W_List* W_LIST_Create(t_W_Release release, int locking) {
  auto* const list = new s_W_List;
  list->release = release;
  if (locking) list->lock = W_MUTEX_Create(false);
  if (list->lock) return list;
  delete list;
  return nullptr;
}

u32 W_LIST_Destroy(s_W_List* list, int remove_items, int wait) {
  if (const u32 error = W_MUTEX_Lock(list->lock, W_FOREVER)) return error;
  // From here on inserts fail with W_CLOSING, so no new item can escape the keys gathered below.
  list->closing = true;
  std::vector<uptr> keys;
  for (const s_Item& item : list->items)
    if (item.in_list) keys.push_back(item.key);
  Unlock(list);
  if (remove_items)
    for (const uptr key : keys) W_LIST_Remove(list, key, wait);

  W_MUTEX_Lock(list->lock, W_FOREVER);
  // Whoever still holds an item gives it back later.
  list->destroyed = remove_items && !list->items.empty();
  // Copied under the lock: once it is open, the last holder may free the list, and reading
  // destroyed would touch freed memory.
  const bool waits = list->destroyed;
  Unlock(list);
  if (!waits) FreeList(list);
  return W_SUCCESS;
}

u32 W_LIST_Insert(s_W_List* list, uptr key, uptr user, i32 mode, uptr reference) {
  if (const u32 error = W_MUTEX_Lock(list->lock, W_FOREVER)) return error;
  t_Items::iterator place;
  const u32 error = list->closing ? u32{W_CLOSING} : FindPlace(list, mode, reference, &place);
  if (!error) list->items.insert(place, {key, user});
  Unlock(list);
  return error;
}

u32 W_LIST_Add(s_W_List* list, uptr key, uptr user, i32 position) {
  // Below zero only W_LIST_HEAD means the front; other values mean the tail.
  if (position >= 0) return W_LIST_Insert(list, key, user, W_LIST_AT, static_cast<uptr>(position));
  return W_LIST_Insert(list, key, user, position == W_LIST_HEAD ? W_LIST_HEAD : W_LIST_TAIL, 0);
}

u32 W_LIST_Find(s_W_List* list, uptr key, uptr* user) {
  if (const u32 error = W_MUTEX_Lock(list->lock, W_FOREVER)) return error;
  const auto item = Find(list, key);
  const u32 error = list->items.empty() ? W_EMPTY : item == list->items.end() ? W_FAILED : W_SUCCESS;
  if (!error && user) {
    *user = item->user;
    item->references++;
  }
  Unlock(list);
  return error;
}

u32 W_LIST_GetAt(s_W_List* list, i32 index, uptr* key, uptr* user) {
  if (const u32 error = W_MUTEX_Lock(list->lock, W_FOREVER)) return error;
  const auto count = static_cast<i32>(list->items.size());
  // -1 is the first item and -2 the last: with 3 items, -2 becomes 2. In an empty list it becomes
  // -1, but W_EMPTY is chosen first.
  const i32 place = index == -1 ? 0 : index == -2 ? count - 1 : index;
  const u32 error = !count ? W_EMPTY : place < 0 || place >= count ? W_OUT_OF_RANGE : W_SUCCESS;
  if (!error) {
    s_Item& item = *std::next(list->items.begin(), place);
    if (key) *key = item.key;
    if (user) {
      *user = item.user;
      item.references++;
    }
  }
  Unlock(list);
  return error;
}

u32 W_LIST_Release(s_W_List* list, uptr key, u32 count) {
  if (const u32 error = W_MUTEX_Lock(list->lock, W_FOREVER)) return error;
  const auto item = Find(list, key);
  if (item != list->items.end()) return DropAndUnlock(list, item, count);
  const u32 error = list->items.empty() ? W_EMPTY : W_FAILED;
  Unlock(list);
  return error;
}

u32 W_LIST_Remove(s_W_List* list, uptr key, int wait) {
  if (const u32 error = W_MUTEX_Lock(list->lock, W_FOREVER)) return error;
  // Skips an item that was removed but is still held, so the list's reference is dropped only
  // once, and goes on to another one with the same key.
  auto item = list->items.begin();
  while (item != list->items.end() && (item->key != key || !item->in_list)) item++;
  // Made before the item changes, so that a failure leaves the list as it was.
  s_SYNC* const event = item != list->items.end() && wait ? W_EVENT_Create(false) : nullptr;
  if (item == list->items.end() || (wait && !event)) {
    const u32 error = item == list->items.end() ? W_FAILED : W_NO_EVENT;
    Unlock(list);
    return error;
  }
  item->in_list = false;
  item->wait = event;
  DropAndUnlock(list, item, 1);
  if (!event) return W_SUCCESS;
  // Returns once the last holder has let go; a caller that holds a reference itself has to give it
  // back first.
  const u32 result = W_EVENT_Wait(event, W_FOREVER);
  W_EVENT_Close(event);
  return result;
}

u32 W_LIST_GetKeys(s_W_List* list, uptr** keys, u32* count) {
  if (const u32 error = W_MUTEX_Lock(list->lock, W_FOREVER)) return error;
  *count = static_cast<u32>(list->items.size());
  *keys = *count ? static_cast<uptr*>(W_MEM_Alloc(*count * sizeof(uptr))) : nullptr;
  uptr* out = *keys;
  for (const s_Item& item : list->items) *out++ = item.key;
  Unlock(list);
  return W_SUCCESS;
}

void W_LIST_FreeKeys(uptr* keys) { W_MEM_Free(keys); }

u32 W_LIST_GetEntries(s_W_List* list, s_W_ListEntry** entries, u32* count) {
  if (const u32 error = W_MUTEX_Lock(list->lock, W_FOREVER)) return error;
  *count = static_cast<u32>(list->items.size());
  *entries = *count ? static_cast<s_W_ListEntry*>(W_MEM_Alloc((*count + 1) * sizeof(s_W_ListEntry))) : nullptr;
  s_W_ListEntry* out = *entries;
  for (s_Item& item : list->items) {
    *out++ = {item.key, item.user};
    item.references++;
  }
  if (out) *out = END;
  Unlock(list);
  return W_SUCCESS;
}

// The release callback runs without the lock, so that it may use the list.
u32 W_LIST_ReleaseEntries(s_W_List* list, s_W_ListEntry* entries) {
  if (const u32 error = W_MUTEX_Lock(list->lock, W_FOREVER)) return error;
  std::vector<s_Item> gone;
  auto from = list->items.begin();  // equal items are told apart by their order
  for (const s_W_ListEntry* entry = entries; entry && (entry->key != END.key || entry->user != END.user); entry++) {
    const auto is_it = [&](const s_Item& item) { return item.key == entry->key && item.user == entry->user; };
    auto item = std::find_if(from, list->items.end(), is_it);
    // Searches from the front if the rest holds no match, since the list may have changed since
    // the entries were made.
    if (item == list->items.end()) item = std::find_if(list->items.begin(), list->items.end(), is_it);
    if (item == list->items.end()) continue;
    // Two equal items with 2 references each: the first entry drops the first to 1, and the second
    // entry finds the second one. Starting at the front each time would take the first to 0 and
    // leave the other at 2.
    from = std::next(item);
    if (--item->references) continue;
    gone.push_back(*item);
    list->items.erase(item);
  }
  const t_W_Release release = list->release;
  const bool last = list->destroyed && list->items.empty();
  Unlock(list);
  W_MEM_Free(entries);
  for (const s_Item& item : gone) FreeItem(item, release);
  if (last) FreeList(list);
  return W_SUCCESS;
}
