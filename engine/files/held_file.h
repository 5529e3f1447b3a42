// A file that belongs to this run of the program for as long as one of these lives. Every other run sees that, and sees
// it end however this one ends.
#pragma once

#include <utility>

class c_FS_HeldFile {
 public:
  c_FS_HeldFile() = default;
  explicit c_FS_HeldFile(const char* path);  // IsThere tells whether it could be had: it exists, and nobody holds it
  c_FS_HeldFile(c_FS_HeldFile&& other) noexcept : fd(std::exchange(other.fd, -1)) {}
  c_FS_HeldFile& operator=(c_FS_HeldFile other) noexcept {
    std::swap(fd, other.fd);
    return *this;
  }
  ~c_FS_HeldFile();

  bool IsThere(const char* path) const;  // the held file still lies in that place, and no other one does

 private:
  int fd = -1;
};
