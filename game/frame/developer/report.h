// A text file that a tool writes line by line.
#pragma once

#include <cstdio>

#include "base/format.h"
#include "engine/files/paths.h"

class c_GAM_Report {
 public:
  explicit c_GAM_Report(const char* path, const char* mode = "wb") {
    FS_SetWritable(path);
    file = FS_fopen(path, mode);
  }
  ~c_GAM_Report() {
    if (file) fclose(file);
  }
  c_GAM_Report(const c_GAM_Report&) = delete;
  c_GAM_Report& operator=(const c_GAM_Report&) = delete;

  template <class... A>
  void Put(const char* format, const A&... args) {
    if (file) fputs(FMT_Text(format, args...).c_str(), file);
  }

  FILE* file = nullptr;  // null: it did not open, and takes nothing
};
