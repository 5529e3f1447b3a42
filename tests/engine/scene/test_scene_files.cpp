// Models and waypoints in the game's folders.
#include "base/bytes.h"
#include "engine/files/archive.h"
#include "engine/scene/waypoints.h"
#include "tests/engine/scene/scene_fixture.h"
#include "tests/temporary_game.h"

namespace {

class SceneFiles : public c_TemporaryGame {};

TEST_F(SceneFiles, ModelsTellListsAboutThemselves) {
  Put(Data("g/crate.bes"), "bes 1\ninfo me note\npreview 0x102030\nnode object a\nbox 1 1 1\nphs mass 3\nend\n");
  Put(Data("g/bird.bes"), "bes 1\ninfo me \"a note\" 5\nnode object a\nplane 1 1\nend\n");
  Put(Data("g/broken.bes"), "no model");
  s_BES_Info info;
  // Paths are found whatever their case: the file was put there as crate.bes.
  ASSERT_TRUE(BES_ReadInfo("G\\Crate.bes", &info));
  EXPECT_EQ(info.text2, "note");
  EXPECT_EQ(info.number, 12) << "its triangles, when nothing else is said";
  u8 picture[64 * 64 * 3] = {};
  EXPECT_TRUE(BES_LoadPreview("g\\crate.bes", picture));
  // The colour 0x102030 fills the picture, so its last three bytes are 0x30, 0x20, 0x10.
  EXPECT_EQ(picture[sizeof picture - 3], 0x30);  // blue first
  EXPECT_EQ(picture[sizeof picture - 1], 0x10);
  EXPECT_TRUE(COM_BES_HasSomePHSdata("g\\crate.bes"));

  ASSERT_TRUE(BES_ReadInfo("g\\bird.bes", &info));
  // A number in the info line wins over the count of triangles.
  EXPECT_EQ(info.number, 5);
  EXPECT_FALSE(BES_LoadPreview("g\\bird.bes", picture));
  EXPECT_FALSE(COM_BES_HasSomePHSdata("g\\bird.bes"));
  EXPECT_FALSE(BES_ReadInfo("g\\broken.bes", &info));
  EXPECT_FALSE(BES_ReadInfo("g\\none.bes", &info));
  EXPECT_EQ(BES_Load_Script("g\\crate"), 0u);

  const t_Node crate(BES_Load("g\\crate.bes", 772));
  ASSERT_TRUE(crate);
  EXPECT_EQ(crate->model->path, "g\\crate");
  s_BF_File* file = BF_FileOpen("g\\crate.bes");
  s_BES_memory_buffer buffer;
  EXPECT_TRUE(BES_READ_into_memory_buffer(file, &buffer));
  // The file is closed before the model is made, so the buffer must hold all that the loading
  // needs.
  BF_FileClose(file);
  EXPECT_TRUE(t_Node(BES_Load_from_memory_buffer(&buffer)));
}

TEST_F(SceneFiles, ExportedWaypointsAreNumberedWithoutGaps) {
  // The gaps are wanted: 3 and 9 have to become 1 and 2 in the file.
  const t_Node a(BES_NOD_CreateWaypoint(3)), b(BES_NOD_CreateWaypoint(9));
  b->pos->SetPos(1, 2, 3);
  COM_WP_SetFlags(9, WPF_PRONE_ONLY);
  COM_WP_Get(9)->nlinks = 2;
  COM_WP_Get(9)->link[0] = 77;  // there is none
  COM_WP_Get(9)->link[1] = 3;
  ASSERT_TRUE(COM_WPS_Export("all.wpe"));
  const std::string bytes = Read("all.wpe");
  // A head of 8 bytes, then 118 for each of the two waypoints.
  ASSERT_EQ(bytes.size(), 8u + 2 * 118);
  s_ByteReader file(bytes.data(), bytes.size());
  EXPECT_EQ(file.U32(), 1u);
  EXPECT_EQ(file.U32(), 3u);
  // Passes over the waypoint that was number 3, as the records follow in the order of the numbers.
  file.Skip(118);
  EXPECT_EQ(file.U32(), WPF_PRONE_ONLY);
  std::string name;
  file.Text(name, 64);
  EXPECT_EQ(name, "Waypoint");
  EXPECT_EQ(file.Vec3(), c_Vector3(1, 2, 3));
  file.Skip(24);
  // The link to 77 is left out of the count, and the link to 3 is written as 1, the new number of
  // its target. Writing the old number would lead to a waypoint that the file does not have.
  EXPECT_EQ(file.U16(), 1);
  EXPECT_EQ(file.U16(), 1);
}

}  // namespace
