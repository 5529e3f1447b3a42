// Files that the editor's tools write. Their folders are made, and a read-only file is replaced.
#pragma once

#include <string>

bool ED_WriteTextFile(const std::string& path, const std::string& text);  // false after a message
bool ED_CopyFile(const std::string& source, const std::string& target);   // a failure leaves the target as it was
