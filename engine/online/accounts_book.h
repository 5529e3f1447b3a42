// The service's accounts, and the text that keeps them: one line for each profile, which its owner may edit.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/types.h"

// Each text has a number. Who edits one has not seen what is younger, so that stays; all else becomes as he wants it.
class c_GSL_Book {
 public:
  struct s_Profile {
    i32 id = 0;  // stays, and is given to nobody else
    std::string email{}, nick{};
    i64 rank_points = 0;
    u32 made = 1, earned = 1;  // the texts that were the first to have it, and its present points
  };
  struct s_Account {
    std::string password;  // what players answer is made of it
    std::vector<i32> profiles{};
  };

  const s_Account* FindAccount(const std::string& email) const;
  const s_Profile* Find(i32 id) const;
  const s_Profile* Find(const std::string& email, const std::string& nick) const;
  bool IsFull() const;

  i32 Add(const std::string& email, const std::string& password, const std::string& nick, i64 points);
  void Remove(i32 id);
  void Earn(i32 id, i64 points);

  std::string Write();  // the next text
  // 0, or the number of a line that is no account, below 0 of one whose account stands there twice: then nothing has
  // changed.
  int TakeOver(const std::string& text);

 private:
  void Insert(const s_Profile& profile, const std::string& password);
  void AddUnseen(u32 seen, c_GSL_Book* theirs) const;  // what is younger than the text that was edited

  std::map<i32, s_Profile> profiles;
  std::map<std::string, s_Account> accounts;  // by e-mail
  i32 last_id = 0;
  u32 number = 0;  // of the latest text
};

bool GSL_IsEmail(const std::string& text);
