// Scripts (.c): compiled for the game, next to where their source lies.
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "engine/core/utf8.h"
#include "engine/files/paths.h"
#include "engine/script/api.h"
#include "game/script/api.h"
#include "tools/mkdata/make.h"

namespace {

namespace fs = std::filesystem;

constexpr char INCLUDES[] = "dev\\compiler";

// The compiler reads through the game's own file system, so the sources are its game for the time.
class c_Workplace {
 public:
  explicit c_Workplace(const std::string& sources) {
    fs::create_directories(folder_);
    FS_Init(sources.c_str(), folder_.c_str());
    GAM_SCR_DeclareApi();
  }
  ~c_Workplace() {
    std::error_code error;
    fs::remove_all(folder_, error);
  }

 private:
  const fs::path folder_ = fs::temp_directory_path() / ("mkdata" + std::to_string(getpid()));
};

// What others include, and has no entry of its own.
bool IsPart(const c_Making& making) {
  std::vector<std::string> sources;
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(making.root))
    if (entry.path().extension() == ".c")
      sources.push_back(entry.path().lexically_relative(making.root).generic_string());
  return !std::ranges::count(SCR_LeaveOutParts(INCLUDES, sources), making.path);
}

}  // namespace

bool MAKE_IsScriptUpToDate(const std::string& program) {
  static const bool declared = (GAM_SCR_DeclareApi(), true);
  s_SCR_Program unused;
  return declared && SCR_FitsApi({program.begin(), program.end()}, &unused);
}

bool MAKE_Script(c_Making* making) {
  static const c_Workplace workplace(making->root);
  std::vector<u8> program;
  const std::string target = making->WithExtension(".scr");
  if (const char* const wrong = SCR_CompileScript(INCLUDES, making->path.c_str(), target.c_str())) {
    const std::string errors = wrong;
    if (!IsPart(*making)) return making->Fail("\n" + errors);
    making->AddLink();
    return true;
  }
  if (const char* warnings = SCR_ReturnWarnings()) fputs(TXT_AsUtf8(warnings).c_str(), stderr);
  if (!FS_ReadAll(target.c_str(), &program)) return making->Fail("its program is gone");
  making->Add(target, std::move(program));
  making->AddLink();
  return true;
}
