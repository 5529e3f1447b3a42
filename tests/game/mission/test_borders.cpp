// Nobody leaves the levels, neither between two pieces of a border nor where a road or a river does.
#include <algorithm>

#include "engine/physics/character_move.h"
#include "tests/drive/played_game.h"

using Borders = c_PlayedGame;

TEST_F(Borders, StopWhoeverWantsOut) {
  constexpr float DEEPEST = 2;  // between two ribs of the bank
  const struct {
    const char* level;
    float x0, y0, x1, y1;
  } cases[] = {
      {"levels\\camp\\camp.sco", -88, -88, 88, 88},
      {"levels\\drill\\drill.sco", -47, -51, 57, 51},
      {"levels\\ford\\ford.sco", -50.5f, -50.5f, 50.5f, 50.5f},
      {"levels\\lakeside\\lakeside.sco", -51, -51, 51, 51},
  };
  s_COL_obj* const body = COL_OBJ_Create(0.33f);
  for (const auto& c : cases) {
    ASSERT_TRUE(StartLevel(c.level));
    const auto get_out = [&](c_Vector3 from, const c_Vector3& way) {
      SCOPED_TRACE(std::string(c.level) + " from " + std::to_string(from.x) + " " + std::to_string(from.y));
      COL_OBJ_SetPos(body, &from);
      for (u32 i = 0; i < 8; i++) {
        COL_OBJ_SetDir(body, &way);
        COL_OBJ_DoTick(body, 1, nullptr, nullptr, true);
      }
      c_Vector3 at;
      COL_OBJ_GetPos(body, &at);
      EXPECT_LT(std::max({c.x0 - at.x, at.x - c.x1, c.y0 - at.y, at.y - c.y1}), DEEPEST);
    };
    for (float x = c.x0 + 4; x < c.x1 - 4; x++) {
      get_out({x, c.y0 + 4, 1}, {0, -3, 0});
      get_out({x, c.y1 - 4, 1}, {0, 3, 0});
    }
    for (float y = c.y0 + 4; y < c.y1 - 4; y++) {
      get_out({c.x0 + 4, y, 1}, {-3, 0, 0});
      get_out({c.x1 - 4, y, 1}, {3, 0, 0});
    }
    for (const float aside : {-1.0f, 0.0f, 1.0f}) {
      get_out({c.x0 + 5 + aside, c.y0 + 5 - aside, 1}, {-3, -3, 0});
      get_out({c.x1 - 5 + aside, c.y0 + 5 + aside, 1}, {3, -3, 0});
      get_out({c.x1 - 5 + aside, c.y1 - 5 - aside, 1}, {3, 3, 0});
      get_out({c.x0 + 5 + aside, c.y1 - 5 + aside, 1}, {-3, 3, 0});
    }
    EXPECT_EQ(Stop(), EXIT_GOOD);
  }
  COL_OBJ_Release(body);
}
