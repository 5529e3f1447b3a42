// A short list that lives inside its owner and refuses entries when it is full.
#pragma once

#include <algorithm>

#include "base/types.h"

template <class T, u32 N>
struct t_GM_AiTable {
  static constexpr u32 capacity = N;
  u32 count = 0;
  T items[N] = {};

  bool IsFull() const { return count == N; }
  T& operator[](u32 index) { return items[index]; }
  const T& operator[](u32 index) const { return items[index]; }
  T* begin() { return items; }
  T* end() { return items + count; }
  const T* begin() const { return items; }
  const T* end() const { return items + count; }

  T* Add(const T& item) { return IsFull() ? nullptr : &(items[count++] = item); }
  // The entries from `index` on move back; the last one of a full table falls out. Null: that would be the new one.
  T* Insert(u32 index, const T& item) {
    if (index >= N) return nullptr;
    count = std::min(count + 1, N);
    std::move_backward(items + index, items + count - 1, items + count);
    return &(items[index] = item);
  }
  void Remove(const T* item) {  // keeps the order
    std::move(items + (item - items) + 1, end(), items + (item - items));
    count--;
  }
  void RemoveUnordered(const T* item) { items[item - items] = items[--count]; }
  template <class Test>
  void RemoveIf(Test test) {
    count = static_cast<u32>(std::remove_if(begin(), end(), test) - begin());
  }
  // Equal entries keep their order; nothing is allocated.
  template <class Key>
  void SortBy(Key key) {
    for (u32 i = 1; i < count; i++)
      for (u32 j = i; j > 0 && key(items[j]) < key(items[j - 1]); j--) std::swap(items[j], items[j - 1]);
  }
};
