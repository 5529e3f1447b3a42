// Where an installation finds its online services: "host" and, where the owner has chosen one, "key" in the
// group "Online" of an ini file.
#pragma once

bool GSU_ReadServiceFile(const char* path);  // false: the file names none
bool GSU_FitsServiceFile(const char* key);   // players can name it there
