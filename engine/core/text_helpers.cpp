/*
 * Compares, trims and cuts texts and paths, and converts between 8-bit and 16-bit characters. The
 * editing functions work in the caller's buffer and allocate nothing. Both slashes count as
 * separators, and a null text is accepted throughout.
 */
#include "engine/core/text_helpers.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "base/codepage.h"

namespace {

char Lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c; }
bool IsSeparator(char c) { return c == '\\' || c == '/'; }
bool IsBlank(char c) { return c == ' ' || c == '\t'; }

// Returns what follows the last separator.
char* FileName(char* path) {
  char* name = path;
  for (char* c = path; *c; c++)
    if (IsSeparator(*c)) name = c + 1;
  return name;
}

// The two ranges overlap, which memcpy does not allow; the extra byte is the closing zero.
void MoveToFront(char* text, const char* from) { memmove(text, from, strlen(from) + 1); }

}  // namespace

bool COM_TXT_strings_same(const char* a, const char* b) {
  if (!a || !b) return a == b;
  for (; *a && Lower(*a) == Lower(*b); a++, b++) {}
  // If b ends first, the loop stops on the difference and this comparison fails.
  return Lower(*a) == Lower(*b);
}

bool COM_TXT_strings_same_len(const char* a, const char* b, u32 n) {
  if (!a || !b) return a == b;
  for (; n > 0; n--, a++, b++) {
    if (Lower(*a) != Lower(*b)) return false;
    // Both texts end here, and reading on would leave them.
    if (!*a) return true;
  }
  return true;
}

bool COM_TXT_CopyOut(const std::string& text, char* out, u32 size) {
  if (!out || !size) return false;
  const size_t length = std::min<size_t>(text.size(), size - 1);
  memcpy(out, text.data(), length);
  out[length] = 0;
  return true;
}

void COM_TXT_ConvertToSmallCaseString(char* text) {
  for (; text && *text; text++) *text = Lower(*text);
}

void COM_TXT_CutFilename(char* path) {
  if (!path) return;
  char* const name = FileName(path);
  *(name == path ? path : name - 1) = 0;
}

void COM_TXT_leave_filename(char* path) {
  if (path) MoveToFront(path, FileName(path));
}

void COM_TXT_CutFilenameExtension(char* path) {
  if (!path) return;
  // Searching only the name leaves "a.b\c" whole.
  if (char* const dot = strrchr(FileName(path), '.')) *dot = 0;
}

bool COM_TXT_ReleativeToDir(char* path, const char* dir) {
  if (!path || !dir) return false;
  size_t length = strlen(dir);
  while (length > 0 && IsSeparator(dir[length - 1])) length--;
  // The length is checked before path[length] is read. Demanding a separator there keeps
  // "C:\game2\x" from passing as below "C:\game".
  if (length == 0 || strnlen(path, length) < length || !IsSeparator(path[length])) return false;
  for (size_t i = 0; i < length; i++)
    if (Lower(path[i]) != Lower(dir[i]) && !(IsSeparator(path[i]) && IsSeparator(dir[i]))) return false;
  // Nothing is moved until all has matched, so a failed call leaves the path as it was.
  MoveToFront(path, path + length + 1);
  return true;
}

void COM_TXT_CutSpacesAtEnd(char* text) {
  if (!text) return;
  size_t length = strlen(text);
  while (length > 0 && IsBlank(text[length - 1])) length--;
  text[length] = 0;
}

void COM_TXT_CutSpacesOnBegining(char* text) {
  if (!text) return;
  const char* start = text;
  while (IsBlank(*start)) start++;
  MoveToFront(text, start);
}

void COM_TXT_RemoveWrongCharsFromFilename(char* name) {
  if (!name) return;
  size_t length = strnlen(name, 255);
  for (size_t i = 0; i < length; i++)
    if (static_cast<u8>(name[i]) < 0x20 || name[i] == 0x7F || strchr("\\/:*?\"<>|", name[i])) name[i] = '_';
  // An empty name becomes "_", so the buffer needs two bytes even then.
  if (length == 0) length = 1;
  // Windows drops a blank or dot at the end of a name: "a:b." becomes "a_b_".
  if (!name[0] || name[length - 1] == ' ' || name[length - 1] == '.') name[length - 1] = '_';
  name[length] = 0;
}

void COM_ReplaceShahes(char* path) {
  for (; path && *path; path++)
    if (*path == '/') *path = '\\';
}

char16_t* UNI_AnsiToUni(const char* in, char16_t* out, u32 cap) {
  if (!out || cap == 0) return out;
  char16_t* to = out;
  // Room for the zero is held back: a cap of 4 gives at most three characters.
  for (; in && *in && --cap > 0; in++) *to++ = TXT_Widen(*in);
  *to = 0;
  return out;
}

char* UNI_UniToAnsi(const char16_t* in, char* out, u32 max_chars) {
  if (!out || max_chars == 0) return out;
  char* to = out;
  for (; in && *in && --max_chars > 0; in++) *to++ = TXT_Narrow(*in);
  *to = 0;
  return out;
}
