// The lists that sound sectors choose from: files of groups with an "ID", and the environments.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

struct s_ED_SoundPortalData;
struct s_ED_SoundSectorData;

constexpr const char* ED_SECTOR_LOOPS_FILE = "ini/sectorloop.ini";
constexpr const char* ED_SECTOR_SOUNDS_FILE = "ini/sectorsound.ini";
constexpr const char* ED_SECTOR_PRESETS_FILE = "ini/sndsecpre.ini";
constexpr const char* ED_PORTAL_PRESETS_FILE = "ini/sndporpre.ini";

struct s_ED_NumberedName {
  std::string name;
  i32 id = 0;
};
std::vector<s_ED_NumberedName> ED_SNDSEC_ListGroups(const char* file);
std::vector<s_ED_NumberedName> ED_SNDSEC_ListEnvironments();  // numbers of 8 bits, with sign

// True = found, and only then is the last argument written. Letter case does not count.
bool ED_SNDSEC_FindGroupById(const char* file, i32 id, std::string* name);
bool ED_SNDSEC_FindGroupByName(const char* file, const std::string& name, i32* id);

// Copy what the record's preset says; what it does not say stays.
void ED_SNDSEC_ReadPreset(s_ED_SoundSectorData*, bool with_environment);
void ED_SNDSEC_ReadPreset(s_ED_SoundPortalData*);
