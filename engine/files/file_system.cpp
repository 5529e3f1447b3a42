// Open files and searches over loose and packed files.
#include <algorithm>

#include "base/codepage.h"
#include "engine/core/log.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/mounts.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"

// A file goes one way only: `writing` makes BF_FileRead return 0, and its absence makes
// BF_FileWrite return 0. `size` is measured once on opening for reading; for writing it starts at
// 0 and grows with the data.
struct s_BF_File {
  FILE* stream = nullptr;
  i64 size = 0;
  bool writing = false;
};

namespace {

// Wild cards * and ?, without case.
bool Matches(const char* name, const char* mask) {
  // `star` is the mask just behind the last *, `retry` the place in the name where the text that *
  // swallows ends for now. On a mismatch the * swallows one character more and the rest is tried
  // again. With "ab.dat" and "*.dat", 'a' and 'b' each fail against '.', then ".dat" fits.
  const char* star = nullptr;
  const char* retry = nullptr;
  const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c; };
  while (*name) {
    if (*mask == '*') {
      star = ++mask;
      retry = name;
    } else if (*mask == '?' || (*mask && lower(*mask) == lower(*name))) {
      mask++;
      name++;
    } else if (star) {
      mask = star;
      name = ++retry;
    } else {
      return false;
    }
  }
  while (*mask == '*') mask++;
  return !*mask;
}

using t_List = bool (*)(const char* folder, std::vector<s_FS_Entry>* out);

bool ListPacked(const char* folder, std::vector<s_FS_Entry>* out) {
  std::string path;
  out->clear();
  if (!FS_Normalize(folder, FS_READ, &path)) return false;
  MNT_List(path, out);
  return true;
}

void Search(t_List list, const std::string& folder, const char* mask, bool subfolders,
            std::vector<std::string>* names) {
  // `folder` is empty or ends with a separator, so names are simply appended. Folders are entered
  // but never reported themselves. Linked ones are not entered, as a link to a folder above would
  // lead round in circles.
  std::vector<s_FS_Entry> entries;
  list(folder.c_str(), &entries);
  for (const s_FS_Entry& entry : entries) {
    if (entry.folder) {
      if (subfolders && !entry.link) Search(list, folder + entry.name + "\\", mask, subfolders, names);
    } else if (Matches(entry.name.c_str(), mask)) {
      names->push_back(folder + entry.name);
    }
  }
}

// Sorts by lower-case path: things are numbered in this order, so it must be the same on every machine.
void Sort(std::vector<std::string>* names) {
  std::vector<std::pair<std::string, std::string>> sorted;
  for (std::string& name : *names) {
    std::string lower = TXT_Lower(name);
    sorted.emplace_back(std::move(lower), std::move(name));
  }
  // Pairs compare by lower-case path first and by the real spelling second, so names that differ
  // only in case have a fixed order, too.
  std::sort(sorted.begin(), sorted.end());
  for (size_t i = 0; i < sorted.size(); i++) (*names)[i] = std::move(sorted[i].second);
}

const char* StartSearch(t_List list, const char* mask, bool subfolders, s_BF_FindFile* find) {
  // The whole search runs here, and BF_FindNextFile only hands out the collected names. With a
  // null mask the list stays empty, so later calls return null as well.
  find->names.clear();
  find->next = 0;
  if (!mask) return nullptr;
  const std::string text = mask;
  const size_t cut = text.find_last_of("\\/") + 1;  // 0 without a folder
  // Matches would want a real dot for "*.*" and miss "README". The mask "maps\*.*" is cut at 5
  // into the folder "maps\" and the pattern "*".
  const std::string pattern = text.substr(cut) == "*.*" ? "*" : text.substr(cut);
  Search(list, text.substr(0, cut), pattern.c_str(), subfolders != 0, &find->names);
  Sort(&find->names);
  return BF_FindNextFile(find);
}

s_BF_File* NewFile(FILE* stream, bool writing) {
  if (!stream) return nullptr;
  auto* file = new s_BF_File{stream, 0, writing};
  if (writing) return file;
  // The size is where the end lies; the stream must go back to the start before the first read.
  fseeko(stream, 0, SEEK_END);
  file->size = ftello(stream);
  rewind(stream);
  return file;
}

}  // namespace

bool BF_FileExist(const char* path) { return FS_FileExists(path); }

s_BF_File* BF_FileOpen(const char* path, u32) { return NewFile(FS_fopen(path, "rb"), false); }

s_BF_File* BF_FileCreate(const char* path) {
  return COM_CreateDirForFile(path) ? NewFile(fopen_safe(path, "wb"), true) : nullptr;
}

u32 BF_FileRead(s_BF_File* file, void* buf, u32 size) {
  return file && !file->writing ? static_cast<u32>(fread(buf, 1, size, file->stream)) : 0;
}

u32 BF_FileWrite(s_BF_File* file, const void* buf, u32 size) {
  if (!file || !file->writing) return 0;
  const size_t written = fwrite(buf, 1, size, file->stream);
  // Writing after a seek back must not shrink the size: with 100 bytes written, 4 more at offset
  // 10 end at 14, and the size stays 100.
  file->size = std::max<i64>(file->size, ftello(file->stream));
  return static_cast<u32>(written);
}

i64 BF_FileSize(s_BF_File* file) { return file ? file->size : 0; }

i64 BF_FileSeek(s_BF_File* file, i64 offset, u32 origin) {
  if (!file) return 0;
  fseeko(file->stream, offset, origin == 0 ? SEEK_SET : SEEK_CUR);  // before the start: the position stays
  return ftello(file->stream);
}

void BF_FileClose(s_BF_File* file) {
  if (!file) return;
  if (!fclose_safe(file->stream) && file->writing) LG(LOG_ERROR, "A file could not be written, its old version stays");
  delete file;
}

const char* BF_FindFirstFile(const char* mask, bool subfolders, s_BF_FindFile* find) {
  return StartSearch(FS_List, mask, subfolders, find);
}

const char* BF_FindFirstFileBF(const char* mask, bool subfolders, s_BF_FindFile* find) {
  return StartSearch(ListPacked, mask, subfolders, find);
}

const char* BF_FindNextFile(s_BF_FindFile* find) {
  // The text belongs to find->names: it is gone after BF_FindFileStop or the next search with the
  // same `find`.
  return find->next < find->names.size() ? find->names[find->next++].c_str() : nullptr;
}

void BF_FindFileStop(s_BF_FindFile* find) { *find = {}; }
