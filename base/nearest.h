// The word that somebody meant when he wrote one that does not exist.
#pragma once

#include <string>
#include <string_view>

class c_Nearest {
 public:
  explicit c_Nearest(std::string_view written) : word(written) {}
  void Look(std::string_view candidate);
  const std::string& Found() const { return best; }  // empty: none is like it
  // "; did you mean 'word'?", or nothing.
  std::string Question() const { return best.empty() ? std::string() : "; did you mean '" + best + "'?"; }

 private:
  std::string word, best;
  size_t least = ~size_t{0};
};
