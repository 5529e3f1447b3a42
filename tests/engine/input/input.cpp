/*
 * Plays the host that reports keys, mouse movement, buttons and wheel, and checks what the game
 * then sees of them. The INP_Host calls only collect; INP_Check takes the collected input over
 * into a new frame of the given length, and the queries tell the state of that frame.
 * INP_UC_SetAsync is the exception, as it finds a press without waiting for a frame. The input
 * state belongs to the whole process, so the fixture empties it before each test.
 */
#include "engine/input/input.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/input/mouse_turn.h"

namespace {

constexpr u32 W = 17;
constexpr s_INP_UniControl FORWARD = {INP_DEV_KEYBOARD, 0, W, 0};
constexpr s_INP_UniControl FIRE = {INP_DEV_MOUSE, 0, INP_MOUSE_BUTTON1, 0};

class Input : public testing::Test {
 protected:
  void SetUp() override {
    INP_Clear();
    INP_Check(0.02f, 0);
    s_INP_UniControl c;
    // A press that an earlier test left for binding is fetched here and thrown away, else it would
    // turn up in a later test.
    INP_UC_SetAsync(&c);
  }
};

TEST_F(Input, PressesAreSeenOnceAndNeverLost) {
  INP_HostKey(W, 1);
  EXPECT_FALSE(INP_GetKey(W)) << "until the frame takes it over";
  INP_Check(0.02f, 0);
  EXPECT_TRUE(INP_GetKeyJustPressed(W));
  INP_HostKey(W, 1);
  INP_Check(0.02f, 0);
  EXPECT_TRUE(INP_GetKey(W));
  EXPECT_FALSE(INP_GetKeyJustPressed(W)) << "a repeat is no press";
  INP_HostKey(W, 0);
  INP_HostKey(W, 1);
  INP_HostKey(W, 0);
  INP_Check(0.02f, 0);
  EXPECT_TRUE(INP_GetKeyJustPressed(W)) << "pressed and released between two frames";
  INP_Check(0.02f, 0);
  EXPECT_FALSE(INP_GetKey(W));
  EXPECT_FALSE(INP_GetKey(5000));
}

TEST_F(Input, ShortAndLongPresses) {
  // Two frames of 0.1 seconds are not yet a long press, and letting go then counts as a short one.
  // Four frames are long, and letting go after them gives no short press as well.
  INP_HostKey(W, 1);
  INP_Check(0.1f, 0);
  INP_Check(0.1f, 0);
  EXPECT_FALSE(INP_UC_GetStatusLong(&FORWARD));
  INP_HostKey(W, 0);
  INP_Check(0.1f, 0);
  EXPECT_TRUE(INP_UC_GetStatusShort(&FORWARD));
  INP_HostKey(W, 1);
  for (int i = 0; i < 4; i++) INP_Check(0.1f, 0);
  EXPECT_TRUE(INP_UC_GetStatusLong(&FORWARD));
  INP_HostKey(W, 0);
  INP_Check(0.1f, 0);
  EXPECT_FALSE(INP_UC_GetStatusShort(&FORWARD));
}

TEST_F(Input, ClearedKeysStayUpUntilPressedAgain) {
  // The plus turns each lambda into a plain function pointer, so that the list has one type. The
  // press is cleared before any frame took it over, and must not appear in the next one.
  for (const auto clear : {+[] { INP_ClearKey(W); }, +[] { INP_UC_Clear(&FORWARD); }, +[] { INP_ClearAllDevices(); }}) {
    INP_HostKey(W, 1);
    clear();
    INP_Check(0.02f, 0);
    EXPECT_FALSE(INP_GetKey(W));
    INP_HostKey(W, 0);
    INP_HostKey(W, 1);
    INP_Check(0.02f, 0);
    EXPECT_TRUE(INP_GetKeyJustPressed(W));
    INP_HostKey(W, 0);
    INP_Check(0.02f, 0);
  }
}

TEST_F(Input, ConsoleLeavesOnlySystemKeys) {
  for (u32 key : {W, u32{KEY_ESCAPE}}) INP_HostKey(key, 1);
  INP_HostMouse(5, 5);
  INP_Check(0.02f, INP_MODE_CONSOLE);
  EXPECT_FALSE(INP_GetKey(W));
  EXPECT_TRUE(INP_GetKey(KEY_ESCAPE));
  EXPECT_EQ(INP_UC_GetStatus(&FORWARD), 0.0f);
  EXPECT_EQ(INP_GetMouseState()->dx, 0);
}

TEST_F(Input, MouseGivesAmountsButtonsAndWheel) {
  s_INP_MouseProp prop;
  prop.sensitivity = 0.5f;
  INP_SetMouseProp(&prop);
  INP_HostMouse(10, -4);
  INP_HostButton(0, 1);
  INP_HostWheel(120);
  INP_Check(0.02f, 0);
  const auto amount = [](u8 code) {
    const s_INP_UniControl c = {INP_DEV_MOUSE, 0, code, 0};
    return INP_UC_GetStatus(&c);
  };
  // Ten counts at a sensitivity of 0.5 make 5. Each direction is an amount of its own: moving
  // right gives 0 for left, not a negative number.
  EXPECT_FLOAT_EQ(amount(INP_MOUSE_RIGHT), 5 * INP_TURN_PER_COUNT);
  EXPECT_EQ(amount(INP_MOUSE_LEFT), 0.0f);
  EXPECT_FLOAT_EQ(amount(INP_MOUSE_AWAY), 2 * INP_TURN_PER_COUNT);
  EXPECT_EQ(amount(INP_MOUSE_WHEEL_UP), 1.0f);
  EXPECT_EQ(INP_UC_GetStatus(&FIRE), 1.0f);
  EXPECT_TRUE(INP_GetMouseState()->click);
  INP_Check(0.02f, 0);
  EXPECT_EQ(amount(INP_MOUSE_RIGHT), 0.0f);
  EXPECT_EQ(amount(INP_MOUSE_WHEEL_UP), 0.0f);
  EXPECT_FALSE(INP_GetMouseState()->click);
  EXPECT_TRUE(INP_GetMouseState()->hold);
  INP_HostButton(0, 0);
}

TEST_F(Input, AKeyTakenByAVoteIsHiddenFromBindings) {
  const s_INP_UniControl f1 = {INP_DEV_KEYBOARD, 0, KEY_F1, 0};
  INP_KeyDoDisable(KEY_F1, 0);
  INP_HostKey(KEY_F1, 1);
  INP_Check(0.02f, 0);
  EXPECT_TRUE(INP_GetKeyJustPressed(KEY_F1));
  EXPECT_FALSE(INP_UC_GetStatusJustPressed(&f1));
  // Even after this call the press under way stays hidden from the binding. Only after a release
  // does the next press reach it.
  INP_KeyDoDisable(KEY_F1, 2);
  EXPECT_EQ(INP_UC_GetStatus(&f1), 0.0f) << "the press belongs to the vote";
  INP_HostKey(KEY_F1, 0);
  INP_Check(0.02f, 0);
  INP_HostKey(KEY_F1, 1);
  INP_Check(0.02f, 0);
  EXPECT_TRUE(INP_UC_GetStatusJustPressed(&f1));
}

TEST_F(Input, BindingCatchesKeysThatTheGameClears) {
  s_INP_UniControl c;
  INP_HostMouse(50, 0);
  EXPECT_FALSE(INP_UC_SetAsync(&c)) << "movement is never bound";
  INP_HostKey(W, 1);
  INP_HostKey(W, 0);
  // The press was over before any frame, and now the devices are cleared too. Binding must still
  // find it, once: the second call comes back empty.
  INP_ClearAllDevices();
  ASSERT_TRUE(INP_UC_SetAsync(&c));
  EXPECT_EQ(c.code, W);
  EXPECT_FALSE(INP_UC_SetAsync(&c));
  char16_t name[16];
  const s_INP_UniControl ctrl = {INP_DEV_KEYBOARD, 0, KEY_LCTRL, 0}, none;
  EXPECT_TRUE(INP_UC_GetNameW(&ctrl, name, 16));
  EXPECT_EQ(std::u16string(name), u"Left Ctrl");
  EXPECT_FALSE(INP_UC_GetNameW(&none, name, 16));
}

}  // namespace
