// Small operations on texts and on the names of files. 8-bit text is code page 1252, 16-bit text is UTF-16.
#pragma once
#include <string>

#include "base/types.h"

bool COM_TXT_strings_same(const char* a, const char* b);  // without case of A-Z; two nulls are equal, one is not
bool COM_TXT_strings_same_len(const char* a, const char* b, u32 n);  // first n characters
bool COM_TXT_CopyOut(const std::string& text, char* out, u32 size);  // cut to what fits; false without any room
void COM_TXT_ConvertToSmallCaseString(char* text);                   // A-Z only
void COM_TXT_CutFilename(char* path);           // leaves the folder without its last backslash, "" without one
void COM_TXT_leave_filename(char* path);        // leaves what follows the last separator, extension kept
void COM_TXT_CutFilenameExtension(char* path);  // from the last "." of the name on
// Cuts `dir` and its backslash in front (without case); false and unchanged when the path is not below it.
bool COM_TXT_ReleativeToDir(char* path, const char* dir);
void COM_TXT_CutSpacesAtEnd(char* text);
void COM_TXT_CutSpacesOnBegining(char* text);
void COM_TXT_RemoveWrongCharsFromFilename(char* name);                         // the result is a safe file name
void COM_ReplaceShahes(char* path);                                            // "/" to "\" in place
char16_t* UNI_AnsiToUni(const char* in, char16_t* out, u32 cap = 0xFFFFFFFF);  // cap counts the zero; returns out
char* UNI_UniToAnsi(const char16_t* in, char* out, u32 max_chars);             // max_chars counts the zero; returns out
