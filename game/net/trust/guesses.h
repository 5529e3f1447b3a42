// Wrong passwords. They are counted by identity, so that joining again gives no new attempts, and by address, for
// whoever makes himself new ones.
#pragma once

#include <map>
#include <string>

#include "base/types.h"

class c_GNT_Guesses {
 public:
  // How many wrong ones he has left, of the `most` in a row; those behind his address have more together.
  u32 GetLeft(const std::string& identity, const std::string& address, u32 most);
  void OnWrong(const std::string& identity, const std::string& address);
  void OnRight(const std::string& identity) { wrong.erase(identity); }

 private:
  struct s_Wrong {
    u32 count = 0;
    u64 last = 0;
  };
  std::map<std::string, s_Wrong> wrong;
};
