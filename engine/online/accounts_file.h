// The text file in which the service keeps its accounts. One service at a time has it, and whoever runs that one may
// edit it meanwhile.
#pragma once

#include <sys/stat.h>

#include <functional>
#include <string>

class c_GSL_AccountsFile {
 public:
  c_GSL_AccountsFile() = default;
  c_GSL_AccountsFile(const c_GSL_AccountsFile&) = delete;
  ~c_GSL_AccountsFile();

  // Each answers false with the reason in `why`. `take` answers as c_GSL_Book::TakeOver.
  bool Take(const std::string& host_path, std::string* why);  // made if there is none
  bool Read(const std::function<int(const std::string&)>& take, std::string* why);
  bool Write(const std::string& text, std::string* why);  // all of it or nothing; not over what nobody has read yet

  bool IsTaken() const { return held >= 0; }
  bool IsAsLeft() const;       // by the last Read or Write
  bool HasNews() const;        // somebody else has written it since
  bool IsBeingEdited() const;  // just now: Read would wait for the end of it

 private:
  std::string path;
  int held = -1;  // the file itself: a lock on it tells other services
  struct stat left {};
};
