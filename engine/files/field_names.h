// The names under which records lay out their fields: NAMED(a.x, b->y.z, c) are "x", "y.z" and "c" with their values.
// A renamed field goes on under its former name in saved games: io("former", record.field).
#pragma once

#include <algorithm>
#include <string_view>

#define NAMED(...) c_SAV_Names(#__VA_ARGS__), __VA_ARGS__

void SAV_TwoFieldsHaveOneName();  // give one of them another: io("other", record.field)

class c_SAV_Names {
 public:
  template <size_t SIZE>
  consteval c_SAV_Names(const char (&names)[SIZE]) : left(names, SIZE - 1) {
    for (c_SAV_Names rest = *this; !rest.left.empty();) {
      const std::string_view name = rest.Next();
      for (c_SAV_Names others = rest; !others.left.empty();)
        if (others.Next() == name) SAV_TwoFieldsHaveOneName();
    }
  }
  constexpr std::string_view Next() {
    size_t end = 0;
    for (int depth = 0; end < left.size() && (depth || left[end] != ','); end++) {
      if (IsOneOf("([{", left[end])) depth++;
      if (IsOneOf(")]}", left[end])) depth--;
    }
    const std::string_view value = Trim(left.substr(0, end));
    left.remove_prefix(std::min(end + 1, left.size()));
    const size_t dot = value.find('.'), arrow = value.find("->");
    if (dot == value.npos && arrow == value.npos) return value;
    return value.substr(dot < arrow ? dot + 1 : arrow + 2);
  }

 private:
  static constexpr bool IsOneOf(std::string_view letters, char c) { return letters.find(c) != letters.npos; }
  static constexpr std::string_view Trim(std::string_view text) {
    const size_t begin = text.find_first_not_of(" *&\n"), end = text.find_last_not_of(" \n");
    return begin == text.npos ? std::string_view() : text.substr(begin, end - begin + 1);
  }

  std::string_view left;
};
