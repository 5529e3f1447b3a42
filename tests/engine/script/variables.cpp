// The list of a script's variables in its compiled file.
#include <cstring>
#include <string_view>

#include "engine/script/byte_code.h"
#include "tests/engine/script/helpers.h"

namespace {

void Seal(std::vector<u8>* file) {
  const auto put = [&](size_t at, u32 word) { memcpy(file->data() + at, &word, 4); };
  put(8, static_cast<u32>(file->size()));
  put(12, SCR_FileChecksum(file->data(), file->size()));
}

}  // namespace

TEST(ScriptVariables, FilesOfAnEarlierAndOfALaterVersionAreRead) {
  const std::vector<u8> file = Compiled(std::string(EVENT) + "int g[3]; int OnEvent(event *e) { return 1; }");
  s_SCR_Program program;
  std::vector<std::pair<std::string, u64>> sources;

  std::vector<u8> later = file;
  for (const char c : std::string_view("NEWS\3\0\0\0abc", 11)) later.push_back(static_cast<u8>(c));
  Seal(&later);
  EXPECT_EQ(SCR_ReadProgram(later.data(), later.size(), &program), nullptr);
  EXPECT_NE(program.list, 0u);
  EXPECT_TRUE(SCR_ReadSources(later.data(), later.size(), &sources));
  later.pop_back();
  Seal(&later);
  EXPECT_NE(SCR_ReadProgram(later.data(), later.size(), &program), nullptr) << "a section without its end";

  std::vector<u8> earlier = file;
  earlier.resize(std::string_view(reinterpret_cast<const char*>(file.data()), file.size()).rfind("VARS"));
  earlier[4] = 1;
  Seal(&earlier);
  EXPECT_EQ(SCR_ReadProgram(earlier.data(), earlier.size(), &program), nullptr);
  EXPECT_EQ(program.list, 0u);
  EXPECT_FALSE(SCR_ReadSources(earlier.data(), earlier.size(), &sources)) << "to be compiled anew";
}
