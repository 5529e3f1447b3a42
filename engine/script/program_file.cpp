#include "engine/script/program_file.h"

#include <algorithm>
#include <unordered_map>

#include "base/codepage.h"
#include "engine/core/text_helpers.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/script/api.h"

namespace {

// Programs of sources that came with the game are not left in the player's folder: they would take the place of those
// that the next version brings.
struct s_Store {
  std::unordered_map<std::string, std::vector<u8>> programs;  // by path in small letters
  u32 generation = 0;
};

std::vector<u8>& Compiled(const std::string& path) {
  static s_Store store;
  if (store.generation != FS_Generation()) store = {{}, FS_Generation()};
  return store.programs[TXT_Lower(path)];
}

std::string SourceOf(const std::string& path) { return path.substr(0, path.rfind('.')) + ".c"; }

bool HasChanged(const std::string& source, u64 hash) {
  std::vector<u8> text;
  return !FS_ReadAll(source.c_str(), &text) || SCR_ContentHash(text.data(), text.size()) != hash;
}

// A level that was copied brings programs along that were made of the old level's sources.
bool IsMadeOf(const s_SCR_Program& program, const std::string& source) {
  std::string wanted, path;
  if (!FS_Normalize(source.c_str(), FS_READ, &wanted)) return false;
  return std::ranges::any_of(program.sources, [&](const s_SCR_Source& made_of) {
    const char* const name = program.Name(made_of.name);
    return *name && FS_Normalize(name, FS_READ, &path) && COM_TXT_strings_same(path.c_str(), wanted.c_str());
  });
}

bool IsUpToDate(const std::vector<u8>& file, const std::string& source) {
  s_SCR_Program program;
  if (!SCR_FitsApi(file, &program) || (FS_FileExists(source.c_str()) && !IsMadeOf(program, source))) return false;
  return std::ranges::none_of(program.sources, [&](const s_SCR_Source& made_of) {
    return *program.Name(made_of.name) && HasChanged(program.Name(made_of.name), made_of.hash);
  });
}

// What strangers have packed is played as they have packed it, on every machine alike.
bool CanCompile(const std::string& path, const std::string& source) {
  return !SCR_GetApi().rows.empty() && FS_FileExists(source.c_str()) && FS_Find(path.c_str()) != FS_PACKED;
}

}  // namespace

bool SCR_IsScriptCompiled(const char* target) {
  std::vector<u8> file;
  return target && FS_ReadAll(target, &file) && IsUpToDate(file, SourceOf(target));
}

bool SCR_ScriptExists(const char* path) { return FS_FileExists(path) || CanCompile(path, SourceOf(path)); }

s_SCR_ProgramFile SCR_ReadProgramFile(const std::string& path) {
  const std::string source = SourceOf(path);
  s_SCR_ProgramFile file;
  FS_ReadAll(path.c_str(), &file.bytes);
  if (!CanCompile(path, source) || IsUpToDate(file.bytes, source)) return file;

  std::vector<u8>& compiled = Compiled(path);
  if (!IsUpToDate(compiled, source)) {
    std::vector<u8> program;
    if (const char* const errors = SCR_CompileFile(SCR_GetApi().include_folder, source.c_str(), &program)) {
      file.errors = errors;
    } else {
      compiled = std::move(program);
      file.is_new = true;
      if (FS_Find(source.c_str()) == FS_OWN) fwriteall_safe(path.c_str(), compiled.data(), compiled.size());
    }
  }
  if (!compiled.empty()) file.bytes = compiled;
  return file;
}
