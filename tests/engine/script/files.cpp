#include <filesystem>
#include <fstream>

#include "engine/files/paths.h"
#include "tests/engine/script/helpers.h"
#include "tests/new_folder.h"

TEST(ScriptFiles, AChangedIncludeMakesItsScriptOutOfDate) {
  const std::string made = TST_NewFolder();
  const std::filesystem::path root = made;
  std::filesystem::create_directory(root / "common");
  const auto put_header = [&](const char* value) {
    std::ofstream(root / "common/n.h") << "#ifndef N\n#define N " << value << "\ntypedef double real;\n#endif\n";
  };
  put_header("4");
  std::ofstream(root / "a.c") << "#include \"n.h\"\nint OnEvent(int *e) { real x = N; return x / 8 * 10; }\n";
  ASSERT_TRUE(FS_Init(made.c_str(), made.c_str()));

  EXPECT_FALSE(SCR_IsScriptCompiled("a.scr"));
  ASSERT_EQ(SCR_CompileScript("common", "a.c", "a.scr"), nullptr);
  EXPECT_TRUE(SCR_IsScriptCompiled("a.scr"));
  put_header("@");
  EXPECT_FALSE(SCR_IsScriptCompiled("a.scr"));
  EXPECT_NE(SCR_CompileScript("common", "a.c", "a.scr"), nullptr);

  const u32 h = SCR_LoadScript("a.scr");
  s_TestEvent event;
  EXPECT_EQ(SCR_ExecScript(h, &event), 5) << "a failed compilation leaves the old program";
  SCR_DeleteScript(h);
  std::filesystem::remove_all(root);
}
