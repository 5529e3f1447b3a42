// Where an installation finds its online services: group "Online", key "host" of an ini file.
#pragma once

int GSU_ReadServiceFile(const char* path);  // 0: the file names none
