/*
 * Checks the three things that move in a face. Expressions and lips are given their aim first, and
 * XIC_DoTick then moves them by the seconds it is told; the eyes take no time and need a posed
 * skeleton instead.
 */
#include <gtest/gtest.h>

#include "base/bytes.h"
#include "engine/skeleton/animation_file.h"
#include "engine/skeleton/faces.h"
#include "engine/skeleton/pose.h"
#include "tests/temporary_game.h"

namespace {

using Faces = c_TemporaryGame;

// claimed is the number of sets in the header, apart from how many follow, so that a file can
// promise more than it has.
std::string MakeSets(u32 version, u32 claimed, std::initializer_list<std::pair<const char*, float>> sets) {
  s_ByteWriter out;
  for (const u32 v : {0x37563275u, version, claimed, 4u, 5u, 3u, 1u, 1u}) out.U32(v);
  for (const auto& [name, weight] : sets) {
    out.U32(0);
    for (int i = 0; i < 10; i++) out.F32(weight * i);
    out.U32(static_cast<u32>(strlen(name)));
    out.Block(name, strlen(name));
  }
  return {out.bytes.begin(), out.bytes.end()};
}

TEST_F(Faces, ExpressionsComeInTheirTime) {
  Put(Data("ini/xichty.dat"), MakeSets(1, 2, {{"normal", 0}, {"Pain", 0.1f}}));
  SKE_Init();
  c_xic_interface face;
  EXPECT_FALSE(COM_XICHT_SetXicht(&face, "laughing", 1));
  EXPECT_FALSE(COM_XICHT_SetXicht(nullptr, "pain", 1));
  EXPECT_TRUE(COM_XICHT_SetXicht(&face, "pain", 0.5f));
  XIC_DoTick(&face, 0.25f);
  // Half of the 0.5 seconds have passed, so half of 0.1 * 4 is there. The 9 seconds after it stop
  // at the full weight.
  EXPECT_NEAR(face.weight[4], 0.2f, 0.001f);
  XIC_DoTick(&face, 9);
  EXPECT_NEAR(face.weight[9], 0.9f, 0.001f);
  EXPECT_STREQ(face.name, "Pain");
  for (const std::string& bad : {MakeSets(2, 0, {}), MakeSets(1, 900000000, {{"pain", 1}}), std::string("u2V7")}) {
    Put(Data("ini/xichty.dat"), bad);
    SKE_Init();
    EXPECT_TRUE(COM_XICHT_SetXicht(&face, "normal", 0)) << "the old sets stay";
  }
}

TEST_F(Faces, LipsFollowTheirFile) {
  Put(Data("snd2/speech/2400.xtl"), "xtl 1\nfps 10\n0 1\n.5\n");
  c_ISKE* iske = PLT_SKE_LoadForModel("none.ske");
  EXPECT_TRUE(ISKE_LoadXTL(iske, 2400));
  // The file has 0, 1 and .5, a tenth of a second apart, so 0.05 lies half way from 0 to 1. Once
  // the values have run out, the mouth closes.
  XIC_DoTick(iske->xic, 0.05f);
  EXPECT_NEAR(iske->xic->mouth, 0.5f, 0.001f);
  XIC_DoTick(iske->xic, 0.05f);
  EXPECT_NEAR(iske->xic->mouth, 1, 0.001f);
  EXPECT_FALSE(ISKE_LoadXTL(iske, 2401));  // the next line has none: the old one stops
  EXPECT_EQ(iske->xic->mouth, 0);
  ISKE_LoadXTL(iske, "snd2\\speech\\2400.xtl");
  XIC_DoTick(iske->xic, 0.1f);
  XIC_DoTick(iske->xic, 1);
  EXPECT_EQ(iske->xic->mouth, 0);
  ISKE_Release(iske);
}

TEST_F(Faces, EyesTurnToWhatIsInFront) {
  c_ISKE* iske = PLT_SKE_LoadForModel("none.ske");
  c_Vector3 eyes, there(1.02f, 1, 2);
  float shift[2];
  EXPECT_FALSE(COM_MSHDEF_GetEyeWorldPos(iske, &eyes));
  ISKE_Skelet_Set(iske);
  EXPECT_TRUE(COM_MSHDEF_GetEyeWorldPos(iske, &eyes));
  EXPECT_NEAR(eyes.z, 1.69f, 0.01f);
  // The place is to the right of the eyes and 2 - 1.69 = 0.31 above them, so both shifts are
  // positive. With y at -1 it is behind the head.
  EXPECT_TRUE(COM_MSHDEF_GetEyeTexShift(iske, &there, shift));
  EXPECT_GT(shift[0], 0.1f);  // to the right
  EXPECT_GT(shift[1], 0.02f);
  there.y = -1;
  EXPECT_FALSE(COM_MSHDEF_GetEyeTexShift(iske, &there, shift));
  ISKE_Release(iske);
}

}  // namespace
