// A level's own script in the running game, and the general functions that it calls.
#include "engine/files/folders.h"
#include "engine/files/safe_file.h"
#include "engine/script/script.h"
#include "game/script/api.h"
#include "game/script/globals.h"
#include "game/script/load.h"
#include "tests/drive/played_game.h"

namespace {

class LevelScript : public c_PlayedGame {
 protected:
  // `checks` run at each tick; the answer is the number of the first CHECK that fails, from 1, or 0.
  int FirstFailure(const std::string& checks) {
    const std::string text =
        "int g_n; void CHECK(int holds) { g_n++; if (!holds && !SC_ggi(2)) SC_sgi(2, g_n); }\n"
        "int Near(float a, float b) { return absr(a - b) < 0.01f; }\n"
        "int OnEvent(s_GAM_LevelScriptEvent *e) {\n"
        "  c_Vector3 a, b, c; char text[8]; unsigned short wide[32]; s_SC_TestCollisions line;\n"
        "  if (e->code == 5) SC_sgi(0, 1);\n"
        "  if (e->code != 1) return 1;\n"
        "  g_n = 0;\n" +
        checks + "\n  SC_sgi(1, 1); return 1; }";
    constexpr const char* file = "levels\\test\\data\\test\\scripts\\level.scr";
    EXPECT_TRUE(Start());
    GAM_SCR_DeclareApi();
    std::vector<u8> code;
    const char* const wrong = SCR_CompileText("level.c", text.c_str(), &code);
    EXPECT_STREQ(wrong, nullptr);
    COM_CreateDirForFile(file);
    fwriteall_safe(file, code.data(), code.size());
    Stop();

    EXPECT_TRUE(StartLevel());
    EXPECT_TRUE(Until([] { return SC_ggi(0) && SC_ggi(1); })) << "it hears of the start, and ticks to its end";
    return SC_ggi(2);
  }
};

}  // namespace

TEST_F(LevelScript, CallsTheGeneralFunctions) {
  EXPECT_EQ(FirstFailure(R"(
    SC_VectorNormalize(&a);                    CHECK(a.x == 0 && a.y == 0 && a.z == 0);
    a.y = 3, a.z = 4;                          CHECK(!SC_IsNear3D(&a, &b, 5) && SC_IsNear2D(&a, &b, 3.1f));
    b.x = -1, c.x = 1;                         CHECK(Near(SC_GetLineDist(&a, &b, &c), 5));
                                               CHECK(Near(SC_GetLineDistXY(&a, &b, &c), 3));
    SC_VectorNormalize(&a);                    CHECK(Near(a.y, 0.6f) && Near(a.z, 0.8f));
    sprintf(text, "%d %s", 12, "and")     ;    CHECK(!strcmp(text, "12 and"));
    wide[0] = 1;                               CHECK(!SC_GetUserKeyName(8, wide, 32) && !wide[0]);
                                               CHECK(SC_GetUserKeyName(1, wide, 32) && wide[0]);
                                               CHECK(!SC_IsMpGame() && !SC_IsMpClient());

    line.start.x = 2, line.start.y = 5, line.start.z = 4, line.segment.z = -8;
    CHECK(SC_TestCollisions(&line) && line.hit == 3 && line.mass == 40 && line.nod && line.material);
    line.flags = 4;
    CHECK(SC_TestCollisions(&line) && line.hit == 1 && Near(line.distance, 0.5f) && line.material);
    line.flags = 7;
    CHECK(!SC_TestCollisions(&line) && line.hit == 0);
  )"),
            0);
  EXPECT_EQ(GAM_SCR_Load("levels\\test\\no_such_script", "none"), 0u);
}

TEST_F(LevelScript, MissingAndSenselessArgumentsLeaveThePlayerAlone) {
  EXPECT_EQ(FirstFailure(R"(
    unsigned long pc = SC_PC_Get();
    s_SC_P_RespawnPos place;
    s_SC_MP_Map_Init map;
    if (!SC_P_GetHeadPos(pc, &a)) return 1;
    SC_P_PC_SetMainTask(pc, NULL);
    map.legend_count = 2;
    SC_MP_Map_Init(&map);

    *(int *)&b.x = 0x7fc00000;                 CHECK(!SC_P_SetPos(pc, &b, NULL, NULL));
                                               CHECK(!SC_P_SetPos(pc, NULL, NULL, &b.x));
    place.pos = b;
    SC_P_Respawn(pc, &place);                  CHECK(SC_P_GetDistancePos(pc, &a) < 2);
    SC_AMMO_Set(pc, 1, 1);
    SC_P_AddAmmo(pc, 1, 0x7fffffff);           CHECK(SC_AMMO_Get(pc, 1) == SC_AMMO_GetMax(pc, 1));
  )"),
            0);
}
