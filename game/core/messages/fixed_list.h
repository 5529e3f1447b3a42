// A list in a room of its own, for records that come each frame: it never allocates.
#pragma once

#include <array>
#include <cstddef>

template <class T, size_t N>
class c_GNT_FixedList {
 public:
  static constexpr size_t max_size() { return N; }
  size_t size() const { return count; }
  bool empty() const { return !count; }
  T* begin() { return entries.data(); }
  T* end() { return begin() + count; }
  const T* begin() const { return entries.data(); }
  const T* end() const { return begin() + count; }
  T& back() { return entries[count - 1]; }

  T& emplace_back() { return entries.at(count++) = T{}; }
  void push_back(const T& entry) { entries.at(count++) = entry; }
  void pop_back() { count--; }

 private:
  std::array<T, N> entries;
  size_t count = 0;
};
