// A growing array with the toolkit's answers: counts, and 0 when nothing changed.
#pragma once
#include <cstdlib>
#include <cstring>
#include <type_traits>

#include "base/types.h"

// The buffer always has one spare slot behind its capacity.
template <class T>
struct c_GUI_Array {
  static_assert(std::is_trivially_copyable_v<T>);
  T* buffer = nullptr;
  u32 capacity = 0, count = 0;

  c_GUI_Array() = default;
  c_GUI_Array(const c_GUI_Array&) = delete;
  c_GUI_Array& operator=(const c_GUI_Array&) = delete;
  ~c_GUI_Array() { free(buffer); }

  // Keeps the first elements when `keep`; false when there is no memory, and nothing changes.
  bool SetCapacity(u32 wanted, bool keep) {
    T* fresh = wanted ? static_cast<T*>(calloc(wanted + size_t{1}, sizeof(T))) : nullptr;
    if (wanted && !fresh) return false;
    const u32 kept = !keep ? 0 : count < wanted ? count : wanted;
    if (kept) memcpy(fresh, buffer, kept * sizeof(T));
    free(buffer);
    buffer = fresh;
    capacity = wanted;
    count = kept;
    return true;
  }
  // The new count; 0 for an index above the count.
  u32 InsertAt(T value, u32 index) {
    if (index > count || (count == capacity && !SetCapacity(capacity + 64, true))) return 0;
    memmove(buffer + index + 1, buffer + index, (count - index) * sizeof(T));
    buffer[index] = value;
    return ++count;
  }
  // The new count; 0 and no change for an index that is not there.
  u32 RemoveAt(u32 index) {
    if (index >= count) return 0;
    memmove(buffer + index, buffer + index + 1, (count - index - 1) * sizeof(T));
    return --count;
  }
};

using c_GUI_PtrArray = c_GUI_Array<void*>;
using c_DwordArray = c_GUI_PtrArray;  // holds owned pointers, so it is as wide as they are
template <class T>
using c_QwordArray = c_GUI_Array<T>;  // of small records
