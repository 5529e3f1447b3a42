/*
 * Builds the user folder's path from XDG_DATA_HOME or, failing that, HOME; a value must start with
 * a slash.
 */
#include "engine/files/user_folder.h"

#include <cstdlib>

std::string FS_UserFolder() {
  constexpr const char* NAME = "/juntrava2";
  const char* const data = getenv("XDG_DATA_HOME");
  if (data && *data == '/') return std::string(data) + NAME;  // a relative one counts as none
  const char* const home = getenv("HOME");
  return home && *home == '/' ? std::string(home) + "/.local/share" + NAME : "";
}
