// What the game offers to scripts, and how a compiled script that was made for an earlier state of that fits it.
#pragma once

#include "engine/script/byte_code.h"
#include "engine/script/script.h"

const s_SCR_Api& SCR_GetApi();

// False: it is to be compiled anew, as it knows records otherwise than they are or calls what nobody offers.
bool SCR_FitsApi(const std::vector<u8>& file, s_SCR_Program* program);
// Records that it sees in another form than the game has them by now.
std::vector<s_SCR_View> SCR_FindChangedRecords(const s_SCR_Program& program);
// Takes over a record without pointers as it lay in memory when scripts knew it first.
void SCR_ReadFirstForm(std::string_view name, const u8* bytes, u32 size, void* record, u32 record_size);
// Functions that it calls and nobody offers, with commas between them.
std::string SCR_FindMissingFunctions(const s_SCR_Program& program);

s_SCR_Records SCR_ReadRecords(const char* declarations);
// Null = good, else the errors.
const char* SCR_CompileFile(const char* include_folder, const char* source, std::vector<u8>* out);
// Without those that others of them include and that have no entry: they are parts of scripts, and none themselves.
std::vector<std::string> SCR_LeaveOutParts(const char* include_folder, std::vector<std::string> sources);
