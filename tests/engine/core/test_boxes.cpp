/*
 * Runs message boxes, a number dialog and the saving of scene nodes without a user. Answers and
 * dialog scripts are handed to desk first and used up by the call that asks, so they must be
 * prepared before it. The saving test reads the written bytes back in order.
 */
#include "engine/core/messages.h"
#include "engine/desktop/driver.h"
#include "engine/files/block_fields.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "tests/temporary_game.h"

namespace {

class Boxes : public c_TemporaryGame {
 protected:
  // Desk state outlives a test, so it is cleared on both sides; a leftover answer would change the
  // next test.
  Boxes() { desk::Reset(); }
  ~Boxes() override { desk::Reset(); }
};

TEST_F(Boxes, TakePreparedAnswersAndChangeNothingWithoutOne) {
  u32 number = 7;
  EXPECT_FALSE(COM_question("Delete %s?", "a"));
  EXPECT_FALSE(COM_WIN_ChangeDword(&number));
  EXPECT_EQ(number, 7u);
  COM_message("%s", "done");
  const std::vector<std::string> log = desk::TakeLog();
  EXPECT_NE(std::find(log.begin(), log.end(), "done"), log.end());

  desk::Answer(IDYES);
  EXPECT_TRUE(COM_question("Delete %s?", "a"));
  // The script runs while COM_WIN_ChangeDword waits. 4000000000 lies above 2147483647, so a signed
  // reading would fail.
  desk::OnDialog("#228", [](s_WND* dialog) {
    EXPECT_EQ(desk::Text(dialog, 1363), "7");
    desk::Type(dialog, 1363, "4000000000");
    desk::Click(dialog, IDOK);
  });
  EXPECT_TRUE(COM_WIN_ChangeDword(&number));
  EXPECT_EQ(number, 4000000000u);
}

TEST(SavedNodes, AreNamedByTheirEntity) {
  s_NOD root, entity, part;
  entity.flags = NF_ENTITY;
  entity.entity = 12;
  entity.parent = &root;
  part.parent = &entity;
  part.id = 0x123456789ABCull;
  s_ByteWriter written;
  GAM_SAV_ExtendNod(s_SAV_Writer{written}, &part);
  GAM_SAV_ExtendNod(s_SAV_Writer{written}, &root);  // outside any entity: no name
  // 12 bytes for the part, then 4 zero bytes for the root, with no id behind them.
  s_ByteReader in(written.bytes);
  EXPECT_EQ(in.U32(), 12u);
  EXPECT_EQ(in.U64(), part.id);
  EXPECT_EQ(in.U32(), 0u);
  EXPECT_EQ(in.Left(), 0u);
}

}  // namespace
