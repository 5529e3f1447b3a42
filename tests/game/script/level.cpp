// A level's own script in the running game, and the general functions that it calls.
#include "base/format.h"
#include "engine/core/log.h"
#include "engine/files/folders.h"
#include "engine/files/safe_file.h"
#include "engine/script/script.h"
#include "game/core/script/globals.h"
#include "game/core/script/load.h"
#include "game/frame/menu_slots.h"
#include "game/gui/text.h"
#include "game/level/inserted_objects.h"
#include "game/menus/master_menu.h"
#include "game/net/rules/map_info.h"
#include "game/script/api.h"
#include "tests/drive/played_game.h"

namespace {

// Wraps a piece of C text with CHECKs in a whole level script, runs it in the real game and reads
// the outcome from the script globals. Global 0 is set by event 9 and lets the checks begin, 1
// says that they reached their end, 2 holds the number of the first failure, and 3 the first
// argument of event 15. The game is started twice, first to compile and write the script, then to
// play the level that loads it.
class LevelScript : public c_PlayedGame {
 protected:
  // `checks` run at each tick until they reach their end; a THEN in them lets 1.5 seconds pass. The answer is the
  // number of the first CHECK that fails, from 1, or 0. `level` is the name of its folder.
  int FirstFailure(std::string checks, const std::string& level = "test") {
    // The first THEN turns into a return and `case 1:`, the second into one with `case 2:`, so
    // THEN THEN waits twice, 3 seconds. The text put in holds no THEN itself, so the search ends.
    // The locals of OnEvent are lost at each cut and have to be filled again after it.
    for (size_t at, stage = 1; (at = checks.find("THEN")) != checks.npos; stage++)
      checks.replace(at, 4, FMT_Text("g_stage++; e->interval = 1.5f; return 1; case %u:", stage));
    // g_n and g_stage stand outside OnEvent because they must outlast the return at each THEN.
    // CHECK writes global 2 only while it is 0, which keeps the first failure. The empty block
    // gives case 0 a statement, as the checks may begin with declarations.
    const std::string text =
        "int g_n, g_stage; void CHECK(int holds) { g_n++; if (!holds && !SC_ggi(2)) SC_sgi(2, g_n); }\n"
        "int Near(float a, float b) { return absr(a - b) < 0.01f; }\n"
        "int OnEvent(s_GAM_LevelScriptEvent *e) {\n"
        "  c_Vector3 a, b, c; char text[8]; unsigned short wide[32]; s_SC_TestCollisions line;\n"
        "  unsigned long pc = SC_PC_Get(), list[8], other; s_SC_P_status he;\n"
        "  if (e->code == 9) SC_sgi(0, 1);\n"
        "  if (e->code == 15) SC_sgi(3, e->p1);\n"
        "  if (e->code != 1 || !SC_ggi(0) || SC_ggi(1)) return 1;\n"
        "  switch (g_stage) { case 0: {}\n" +
        checks + "\n  } SC_sgi(1, 1); return 1; }";
    const std::string file = FMT_Text("levels\\%s\\data\\%s\\scripts\\level.scr", level, level);
    EXPECT_TRUE(Start());
    GAM_SCR_DeclareApi();
    std::vector<u8> code;
    const char* const wrong = SCR_CompileText("level.c", text.c_str(), &code);
    EXPECT_STREQ(wrong, nullptr);
    COM_CreateDirForFile(file.c_str());
    fwriteall_safe(file.c_str(), code.data(), code.size());
    Stop();

    // The script has to be on disk before this second start, as the level loads it from there.
    EXPECT_TRUE(StartLevel(FMT_Text("levels\\%s\\%s.sco", level, level).c_str()));
    EXPECT_TRUE(Until([] { return SC_ggi(1); }, 30)) << "it hears of the start, and ticks to its end";
    return SC_ggi(2);
  }
};

}  // namespace

// It takes some events to be sure that it is no single long one.
TEST_F(LevelScript, OneThatNeverEndsLeadsBackToTheMenu) {
  ASSERT_TRUE(Start());
  GAM_SCR_DeclareApi();
  std::vector<u8> code;
  // The loop stands on the second line of the text and catches event 1, so what the player reads
  // has to name level.c(2).
  ASSERT_STREQ(SCR_CompileText("level.c", "int OnEvent(s_GAM_LevelScriptEvent *e) {\n while (e->code == 1); }", &code),
               nullptr);
  constexpr const char* FILE = "levels\\test\\data\\test\\scripts\\level.scr";
  COM_CreateDirForFile(FILE);
  fwriteall_safe(FILE, code.data(), code.size());
  Stop();
  ASSERT_TRUE(Start());
  ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen(); }));
  GM_menus.CloseMain();
  ASSERT_TRUE(GAM_PlayLevel(TEST_LEVEL));
  EXPECT_TRUE(Until([] { return !GAM_IsGameMode(); }));
  const c_GUI_BasicObject* const told = GMENU_GetMasterMenu()->Find("box_text");
  ASSERT_TRUE(told);
  EXPECT_NE(GUI_Narrow(told->GetText()).find("level.c(2)"), std::string::npos) << "who plays it reads why";
}

// Text that is too long is cut to its own array: "longer" leaves "lon" in name[4], and clearing 99
// bytes from name + 1 touches neither name[0] nor the 7 in money. Wide output counts characters,
// so shown[3] takes 0x110, 0x1ED3 and the closing zero.
TEST_F(LevelScript, CallsTheGeneralFunctions) {
  // With a at (0, 3, 4) and b at the origin the distance is exactly 5, which doesn't count as near
  // 5; in the plane it is 3. The line from (-1, 0, 0) to (1, 0, 0) gives the same 5 and 3. The ray
  // falls by 8 from height 4, and its distance is a fraction: 4 - 0.5 * 8 = 0.
  EXPECT_EQ(FirstFailure(R"(
    char name[4];
    int money[1];
    unsigned short shown[3];
    SC_VectorNormalize(&a);                    CHECK(a.x == 0 && a.y == 0 && a.z == 0);
    a.y = 3;
    a.z = 4;                                   CHECK(!SC_IsNear3D(&a, &b, 5) && SC_IsNear2D(&a, &b, 3.1f));
    b.x = -1;
    c.x = 1;                                   CHECK(Near(SC_GetLineDist(&a, &b, &c), 5));
                                               CHECK(Near(SC_GetLineDistXY(&a, &b, &c), 3));
    SC_VectorNormalize(&a);                    CHECK(Near(a.y, 0.6f) && Near(a.z, 0.8f));
    sprintf(text, "%d %s", 12, "and")     ;    CHECK(!strcmp(text, "12 and"));
    money[0] = 7;
    sprintf(name, "%s", "longer")         ;    CHECK(!strcmp(name, "lon") && money[0] == 7);
    sprintf(text, "H%ctte", 0xFC)         ;    CHECK(!strcmp("Hütte", text) && SC_StringSame(text, "hütte"));
    SC_ZeroMem(name + 1, 99);
    SC_P_GetName(pc, name + 1, shown);         CHECK(name[0] == 'l' && name[1] && !name[3] && money[0] == 7);
    swprintf(shown, L"%d", 12345);             CHECK(shown[1] == '2' && !shown[2]);
    swprintf(shown, L"%s", "Đồi");             CHECK(shown[0] == 0x110 && shown[1] == 0x1ED3 && !shown[2]);
    SC_Log(3, "%S", L"Đồi");
    wide[0] = 1;                               CHECK(!SC_GetUserKeyName(8, wide, 32) && !wide[0]);
                                               CHECK(SC_GetUserKeyName(1, wide, 32) && wide[0]);
                                               CHECK(!SC_IsMpGame() && !SC_IsMpClient());

    line.start.x = 2;
    line.start.y = 5;
    line.start.z = 4;
    line.segment.z = -8;
    CHECK(SC_TestCollisions(&line) && line.hit == 3 && line.mass == 40 && line.nod && line.material);
    line.flags = 4;
    CHECK(SC_TestCollisions(&line) && line.hit == 1 && Near(line.distance, 0.5f) && line.material);
    line.flags = 7;
    CHECK(!SC_TestCollisions(&line) && line.hit == 0);
  )"),
            0);
  EXPECT_NE(std::string(LOG_F_GetLogText(false)).find("Đồi"), std::string::npos);
  EXPECT_EQ(GAM_SCR_Load("levels\\test\\no_such_script", "none"), 0u);
}

TEST_F(LevelScript, MissingAndSenselessArgumentsLeaveThePlayerAlone) {
  // Until the player has a head position the script returns with g_stage still 0, so the next tick
  // starts over and no CHECK has been counted. 0x7fc00000 is the bit pattern of a NaN: SC_P_SetPos
  // must refuse it, and SC_P_Respawn must leave him within 2 of where his head was. One round plus
  // 0x7fffffff would overflow a signed 32-bit sum, yet has to end at the maximum.
  EXPECT_EQ(FirstFailure(R"(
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

TEST_F(LevelScript, HearsTheEndOfAFilmThatCantBeShown) {
  // Global 3 is still 0 straight after the call, so the end has to come as a later event 15 and
  // not from within SC_CedMovie_Play.
  EXPECT_EQ(FirstFailure(R"(
    SC_CedMovie_Play("none.ced", "none.manm");  CHECK(!SC_ggi(3));  THEN  CHECK(SC_ggi(3) == 4);
  )"),
            0);
}

// He has a pistol (2), a rifle (22) and grenades (59) on the range.
TEST_F(LevelScript, ArmsAndDisarmsThePlayer) {
  // SC_P_CanPickupWeapon answers 0 for the rifle he has, 1 for 37, which he can simply add, and 2
  // for 11, which costs him the weapon given in other, here 22. So the count goes from 4 to 5 with
  // 37, stays 5 when 11 replaces 22, and is 4 after the release. Ammunition 2 fills up to 30 while
  // the redefinition holds, and to 120 without it.
  EXPECT_EQ(FirstFailure(R"(
    s_SC_P_AmmoRedefine most;
    s_SC_TweapInfo type;
                                               CHECK(SC_P_GetWeapons(pc, list, 8) == 4 && SC_P_GetWeapons(pc, list, 2) == 2);
    SC_P_SetSelectedWeapon(pc, 2, 0);    THEN  CHECK(SC_P_GetSelectedWeapon(pc) == 2);
    SC_P_SelectLastUsedWeapon(pc, 1, 0); THEN  CHECK(SC_P_GetSelectedWeapon(pc) == 22);
    SC_P_UnselectCurWeapon(pc, 1, 0);    THEN  CHECK(SC_P_GetSelectedWeapon(pc) == 56);
    SC_P_SelectBestWeapon(pc, 1, 0);     THEN  CHECK(SC_P_GetSelectedWeapon(pc) == 22);

                                               CHECK(SC_P_CanPickupWeapon(pc, 22, &other) == 0);
                                               CHECK(SC_P_CanPickupWeapon(pc, 37, &other) == 1 && !other);
    SC_P_PickupWeaponEx(pc, 37, 0, 0);   THEN  CHECK(SC_P_GetSelectedWeapon(pc) == 22);
                                               CHECK(SC_P_CanPickupWeapon(pc, 11, &other) == 2 && other == 22);
    SC_P_PickupWeapon(pc, 11, 22);       THEN  CHECK(SC_P_GetSelectedWeapon(pc) == 11);
                                               CHECK(SC_P_GetWeapons(pc, list, 8) == 5);
    SC_P_CurWeapon_Release(pc);          THEN  CHECK(SC_P_GetWeapons(pc, list, 8) == 4);

    list[0] = 41;
    list[1] = 2;
    SC_P_SetWeapons(pc, list, 2, 41);    THEN  CHECK(SC_P_GetSelectedWeapon(pc) == 41);
    SC_P_SetWeapons(pc, list, SC_P_GetWeapons(pc, list, 8), 41);
                                         THEN  CHECK(SC_P_GetWeapons(pc, list, 8) == 3);
    SC_P_AddWeapon(pc, 22);                    CHECK(SC_P_GetWeapons(pc, list, 8) == 4 && list[3] == 22);
    SC_AMMO_Set(pc, 2, 5);                     CHECK(SC_P_CanPickupAmmo(pc, 2) && !SC_P_CanPickupAmmo(pc, 3));
    most.ammo = 2;
    most.most = 30;
    SC_P_AmmoRedefine_Add(pc, &most);          CHECK(SC_P_CouldAmmoBeRefilled(pc));
    SC_P_AmmoRefill(0, pc);              THEN  CHECK(SC_AMMO_Get(pc, 2) == 30 && !SC_P_CanPickupAmmo(pc, 2));
    SC_P_AmmoRedefine_Remove(pc, 2);
    SC_P_AddAllAmmo(pc, 1);                    CHECK(SC_AMMO_Get(pc, 2) == 120);
    SC_TWEAP_GetInfo(22, &type);               CHECK(type.value1 == 20 && type.item == 1 && type.ammo_item[0] == 5);
  )",
                         "range"),
            0);
}

TEST_F(LevelScript, HurtsHealsAndDressesThePlayer) {
  // He loses 60, and after two waits less than 30 is missing, so one healing gives back more than
  // 30. From (-4, 6) somebody is found within 5 but not within 3; the pack hung on him is at about
  // y 10.2, some 4.2 ahead. He is looked up again after the THEN because other is a local.
  EXPECT_EQ(FirstFailure(R"(
    s_sphere around;
    SC_P_MakeDamage(pc, 60);                   CHECK(SC_P_GetStatus(pc, &he) && Near(he.hp, he.hp_max - 60));
    SC_P_GiveMedkit(0, pc);              THEN  CHECK(SC_AMMO_Get(pc, 22) == 1 && SC_P_GetWeapons(pc, list, 8) == 5);
    SC_P_Healing(pc, pc, 1);                   CHECK(SC_P_GetStatus(pc, &he) && he.busy > 1);
                                    THEN THEN  CHECK(SC_P_GetStatus(pc, &he) && he.hp > he.hp_max - 30 && he.busy <= 0);

    a.x = -4;
    a.y = 6;
    SC_P_SetPos(pc, &a, NULL, &b.x);     THEN  CHECK(SC_P_GetLookingAt(pc, 5) && !SC_P_GetLookingAt(pc, 3));
    a.y = 30;
    a.z = 1;                                   CHECK(!SC_P_CanSeePos(pc, &a, 50, 0) && SC_P_CanSeePos(pc, &a, 50, 2));
    around.radius = 20;
    other = SC_GetNearestPlayerEx(&around, 8, &c.x, pc);
                                               CHECK(other == SC_P_GetLookingAt(pc, 5) && !SC_P_IsAlly(pc, other));

    SC_PreloadBES(1, "g/equipments/pack.bes");
    SC_P_Eqp3pv_Add(SC_P_GetLookingAt(pc, 5), 7, 1, "g/equipments/pack.eqp");
                                         THEN  other = SC_P_GetLookingAt(pc, 5);
                                               CHECK(SC_P_Eqp3pv_GetWorldPos(other, 7, &a, &b));
                                               CHECK(absr(a.x + 4) < 0.3f && absr(a.y - 10.2f) < 0.3f && a.z > 1);
    SC_P_Eqp3pv_Remove(other, 7);              CHECK(!SC_P_Eqp3pv_GetWorldPos(other, 7, &a, &b));
  )",
                         "range"),
            0);
}

// Whoever writes a level without an end to it still plays it, and reads what there was too much of.
TEST_F(LevelScript, MakesNoMoreThanALevelMayHave) {
  // The endless loop doesn't return, so no THEN can follow it. g_stage is set to 1 beforehand, and
  // once the script has been cut off, a later tick goes on at the handwritten case 1. There is no
  // CHECK here: what counts is that FirstFailure sees the end in time.
  EXPECT_EQ(FirstFailure(R"(
    s_SC_MP_Map_Objective goal;
    unsigned long crate = SC_NOD_GetNoMessage(0, "crate");
    int i;
    g_stage = 1;
    while (1) SC_Scene_InsertBES(crate, "g/objects/shade.bes", 1, "one more");
    case 1: {}
    for (i = 0; i < 1000; i++) SC_MP_Map_AddObjective(&goal);
  )"),
            0);
  // More than none shows that the loop did insert something, which gives the upper limit its
  // meaning.
  EXPECT_GT(GAM_inserted_objects.All().size(), 0u);
  EXPECT_LE(GAM_inserted_objects.All().size(), 2000u);
  EXPECT_LE(GM_MP_map_info.objectives.size(), 250u);
}
