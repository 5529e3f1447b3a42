// A list of keyed items that several holders keep alive; with a lock of its own when threads share it. For others, not
// called by the game.
#pragma once

#include "game/core/system/errors.h"

struct s_W_List;
using t_W_Release = void (*)(uptr key, uptr user);

struct s_W_ListEntry {
  uptr key = 0, user = 0;
};

enum : i32 { W_LIST_HEAD = -1, W_LIST_TAIL = -2, W_LIST_AFTER = -3, W_LIST_BEFORE = -4, W_LIST_AT = -5 };

s_W_List* W_LIST_Create(t_W_Release release, int locking);
u32 W_LIST_Destroy(s_W_List* list, int remove_items, int wait);
u32 W_LIST_Add(s_W_List* list, uptr key, uptr user, i32 position);  // W_LIST_HEAD, W_LIST_TAIL or an index
u32 W_LIST_Insert(s_W_List* list, uptr key, uptr user, i32 mode, uptr reference);
// Handing out user data takes a reference, which W_LIST_Release gives back.
u32 W_LIST_Find(s_W_List* list, uptr key, uptr* user);
u32 W_LIST_GetAt(s_W_List* list, i32 index, uptr* key, uptr* user);
u32 W_LIST_Release(s_W_List* list, uptr key, u32 count);
u32 W_LIST_Remove(s_W_List* list, uptr key, int wait);  // wait: until nobody holds the item any more
u32 W_LIST_GetKeys(s_W_List* list, uptr** keys, u32* count);
void W_LIST_FreeKeys(uptr* keys);
u32 W_LIST_GetEntries(s_W_List* list, s_W_ListEntry** entries, u32* count);
u32 W_LIST_ReleaseEntries(s_W_List* list, s_W_ListEntry* entries);
