// The whole game inside a test: the sample data, a write folder of its own, 50 exact frames a second.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <functional>

#include "engine/net/winsock.h"
#include "host/session.h"
#include "tests/drive/drive.h"
#include "tests/new_folder.h"

class c_PlayedGame : public testing::Test {
 protected:
  static constexpr const char* TEST_LEVEL = "levels\\test\\test.sco";

  ~c_PlayedGame() override {
    EXPECT_EQ(Stop(), EXIT_GOOD);
    std::error_code error;
    std::filesystem::remove_all(written, error);
  }

  // Starts like the command line; true once it shows. After Stop it starts again with what it has written.
  bool Start(std::vector<std::string> args = {}) {
    ws::KeepBroadcastsHere(true);
    args.insert(args.begin(), {"--write", written, "--rate", "50", "--seed", "1", "--frames", "1000000"});
    s_OPTIONS options;
    std::string error;
    EXPECT_TRUE(ReadOptions(args, &options, &error)) << error;
    session = std::make_unique<c_Session>(options);
    if (!session->Start()) return false;
    Screen().SetRaster(0);
    return Until([this] { return session->Shows(); });
  }
  bool StartLevel(const char* path = TEST_LEVEL) {
    if (!Start({"--level", path})) return false;
    Frames(5);  // the player of a level without scripts comes last
    return true;
  }
  int Stop() {
    const int code = session ? session->Stop() : EXIT_GOOD;
    session.reset();
    return code;
  }

  void Frames(u32 count) {
    while (count--) session->Frame();
  }
  void Seconds(float seconds) { Frames(static_cast<u32>(seconds * 50 + 0.5f)); }
  bool Until(const std::function<bool()>& done, float seconds = 10) {
    for (u32 left = static_cast<u32>(seconds * 50); left && !done(); left--) session->Frame();
    return done();
  }
  // A step as for --do, "key W 1.5"; it starts in the one frame that this runs.
  void Do(const std::string& step) {
    EXPECT_TRUE(session->AddStep(step)) << step;
    Frames(1);
  }

  c_SoftDriver& Screen() { return *session->Driver(); }  // logs what is drawn; pixels only after SetRaster(1)

  const std::string written =
      TST_NewFolder();  // host path; a file put here before the start hides the sample game's of that name
  std::unique_ptr<c_Session> session;
};
