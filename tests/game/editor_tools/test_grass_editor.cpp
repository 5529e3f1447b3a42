/*
 * Works through the grass editor's dialog twice in a running editor and checks that every type
 * visited keeps its own name, number and models. All of this happens in one handler that runs
 * while the dialog is open, and a counter shows that it ran both times.
 */
#include "engine/files/archive.h"
#include "tests/drive/played_game.h"

namespace {

class GrassEditor : public c_PlayedGame {};

TEST_F(GrassEditor, EachTypeKeepsItsNameAndModelsWhileTheDialogIsOpen) {
  using t_Rows = std::vector<std::string>;
  ASSERT_TRUE(Start({"--editor", TEST_LEVEL}));
  // The text file is there to be left out: the list of models must show only the .bes files.
  for (const char* name : {"reed.bes", "tuft.bes", "notes.txt"})
    BF_FileClose(BF_FileCreate((GAM_GetLevelSubDir() + std::string("\\grass\\") + name).c_str()));
  int opened = 0;
  const auto edit = [&](s_WND* dlg) {
    opened++;
    EXPECT_EQ(desk::Text(dlg, 1048), "");
    EXPECT_EQ(desk::Text(desk::Find("#102"), 1038), "0.00");
    desk::Type(desk::Find("#102"), 1038, "0.4");
    desk::Type(dlg, 1048, "meadow");
    desk::Tab(dlg, 1327, 1);
    s_WND* const models = desk::Find("#103");
    EXPECT_EQ(desk::Rows(models, 1005), (t_Rows{"reed.bes", "tuft.bes"}));
    desk::Choose(models, 1005, 1);
    desk::Click(models, 1023);
    desk::Choose(models, 1005, 0);
    desk::Click(models, 1023);
    // The models were added as tuft, then reed, so taking out index 1 leaves the tuft.
    desk::Choose(models, 1004, 1);
    desk::Click(models, 1024);
    desk::Choose(dlg, 1010, 3);
    EXPECT_EQ(desk::Text(dlg, 1048), "");
    EXPECT_EQ(desk::Rows(models, 1004), t_Rows{});
    desk::Choose(dlg, 1010, 0);
    EXPECT_EQ(desk::Text(dlg, 1048), "meadow");
    EXPECT_EQ(desk::Rows(models, 1004), t_Rows{"tuft.bes"});
    desk::Tab(dlg, 1327, 0);
    EXPECT_EQ(desk::Text(desk::Find("#102"), 1038), "0.40");
    desk::Click(dlg, IDOK);
  };
  for (int round = 0; round < 2; round++) {
    // The handler is set again for each round. The second round expects empty fields, so nothing
    // typed in the first may be left over.
    desk::OnDialog("#104", edit);
    GAM_ED_GrassEditor();
  }
  EXPECT_EQ(opened, 2);
}

}  // namespace
