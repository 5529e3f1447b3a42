// Characters whose files are missing or broken.
#include <fstream>

#include "base/numbers.h"
#include "engine/core/messages.h"
#include "game/characters/damage/hit.h"
#include "game/core/view_modes.h"
#include "tests/game/characters/course.h"

class BadFiles : public c_Course {
 protected:
  // Paths are relative to `written`. A stream doesn't create directories, so the parent ones are
  // made first; the temporary stream closes at the end of its statement, so the text is out before
  // the next step reads it.
  void Write(const std::string& path, const std::string& text) {
    std::filesystem::create_directories(std::filesystem::path(written + "/" + path).parent_path());
    std::ofstream(written + "/" + path) << text;
  }
  // The handler has no captures, so the text it gathers has to be static. The destructor takes the
  // handler away again, so that later tests don't add to `told`.
  BadFiles() {
    COM_SetMessageBox([](const char* text, bool) {
      told.append(text);
      return false;
    });
  }
  ~BadFiles() override { COM_SetMessageBox(nullptr); }
  // Hands over what has been told since the last call and leaves `told` empty, which is why a bare
  // call serves to discard older messages.
  static std::string Messages() { return std::exchange(told, {}); }
  static inline std::string told;
};

TEST_F(BadFiles, AreToldAndTheLevelGoesOn) {
  const struct {
    const char *definition, *text, *head, *message;
    bool made;
  } cases[] = {
      {"absent", nullptr, "", "Error reading 'ini\\players\\absent.ini'", false},
      {"..\\..\\profile", nullptr, "", "Error reading", false},
      {"torn", "[Model\nFolder", "", "Line: 1", false},
      {"nofolder", "[Model]\nGenSpeech = va\n", "", "ini\\players\\nofolder.ini - Models/Folder not defined", false},
      {"nobody", "[Model]\nFolder = absent\n", "", "[Movement] SpeedStand", true},
      {"badbody", "[Model]\nFolder = bad\n", "", "", true},
      {"sol", nullptr, "absent", "", true},
      {"sol", nullptr, "bad", "", true},
      {"sol", nullptr, "..\\..\\x", "", true},
  };
  // A null text leaves the definition unwritten.
  for (const auto& c : cases)
    if (c.text) Write(std::string("ini/players/") + c.definition + ".ini", c.text);
  Write("g/characters/bad/bad.bes", "bes 1\nnode object\n  box 1\n");
  Write("g/characters/_heads/bad/bad.bes", "\x01\x02 nothing");
  ASSERT_TRUE(Enter());
  float x = -15;
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.definition) + " " + c.head);
    Messages();
    c_GM_player* const other = Add({x += 1.5f, 1, 0}, 0, c.definition, c.head);
    // An empty expected message is found at position 0 of any text, so those rows only check
    // whether the character is made.
    EXPECT_NE(Messages().find(c.message), std::string::npos);
    ASSERT_EQ(other != nullptr, c.made);
    if (!other) continue;
    EXPECT_EQ(other->health.Now(), 100);
    // The player stands at y = -3 and the other at y = 1, so the hit along +y drives him away from
    // the player. Its 500 damage is far above his 100 health, and the half second lets the death
    // run on the broken body.
    Put({x, -3, 0});
    s_GM_pl_hit hit;
    hit.damage = 500;
    hit.force = 600;
    hit.dir = {0, 1, 0};
    other->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
    Seconds(0.5f);
  }
}

TEST_F(BadFiles, HeMovesWithoutHisAnimations) {
  for (const char* name : {"a000_stand", "a030_walk", "a200_crouch", "a636_ladder", "a630_ladder_from_ground"})
    Write(std::string("g/anims/system/") + name + ".stg", "stg 1\nframes -3\n");
  Write("g/anims/sysanim.ini", "[a030\n");
  Write("g/characters/_ini/heads.ini", "= =");
  Write("g/characters/_hands/light.bes", "");
  ASSERT_TRUE(Enter());
  EXPECT_NE(Messages().find("Error reading 'g\\anims\\sysanim.ini'"), std::string::npos);
  GAM_options.SetViewMode(GAM_VIEW_THIRD_PERSON);
  Put({-14, 3, 0});
  Hold("W", 2);
  EXPECT_TRUE(Me().ladder.ladder);
  c_Vector3 head;
  // A body that has no head position passes; one that reports a position must not report NaN or
  // infinity.
  EXPECT_TRUE(!Me().GetWorldHeadPos(&head) || IsFinite(head));
}
