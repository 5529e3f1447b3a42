/*
 * Has characters speak lines, remarks and gestures, and checks what appears on the screen, what is
 * playing and which animations lie over their own. Scripted lines go into GM_Speech, which says
 * them in turn as time runs on; remarks go through GM_GenSpeech, which starts them at once. The
 * checks fall at chosen moments within a line or just after its end, so the waits between them
 * belong to the lengths of the lines.
 */
#include <set>

#include "engine/sound/sounds.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/speech.h"
#include "game/frame/save_and_load.h"
#include "tests/game/characters/course.h"

class Speech : public c_Course {
 protected:
  void SetUp() override { ASSERT_TRUE(Enter()); }
};

TEST_F(Speech, LinesFollowEachOtherAndAConversationEndsWithWhoeverLeaves) {
  for (const bool dies : {true, false}) {
    c_GM_player* const other = Add({dies ? 3.0f : -3.0f, 0, 0});
    ASSERT_TRUE(other);
    s_SC_SpeechAdd line;
    GM_Speech.OpenBatch(0);
    // Three lines in one batch make a conversation, in which the other has the middle one.
    for (const auto& [who, text] : {std::pair{&Me(), u"Any news?!"}, {other, u"None here."}, {&Me(), u"Carry on."}}) {
      line.player = who->gnt_player;
      line.text = text;
      GM_Speech.AddItem(&line);
    }
    GM_Speech.CloseBatch();
    Seconds(1);
    EXPECT_TRUE(Screen().HasText("Any news?!") && !Screen().HasText("None here."));
    Seconds(1);
    EXPECT_TRUE(Screen().HasText("None here.") && !Screen().HasText("Any news?!"));
    if (dies)
      other->Kill(nullptr, 0, 1000);
    else
      other->gnt_player->Derespawn();
    Frames(2);
    // He still had his last line to say. No talk time left shows that it went with the other man,
    // whether that one died or was taken out of the game.
    EXPECT_EQ(GM_Speech.GetTalkTime(&Me()), 0) << dies;
  }
}

TEST_F(Speech, ASoundWithoutWordsShowsNoSpeaker) {
  std::u16string long_line = u"Over here.\nQuick!";
  for (int i = 0; i < 30; i++) long_line += u" 7.62 man\u0153uvres";
  for (const char16_t* const words : {long_line.c_str(), u""}) {
    s_SC_SpeechAdd line;
    line.player = Me().gnt_player;
    line.name = u"Otis";
    line.text = words;
    line.duration = 0.5f;
    GM_Speech.AddItem(&line);
    Seconds(0.3f);
    // The name is expected only with words, so the empty text must not bring it up.
    EXPECT_EQ(Screen().HasText("Otis: "), *words != 0);
    EXPECT_FALSE(Screen().HasText("\nQuick!")) << "it has a line of its own";
    for (const s_DrawRec& drawn : Screen().Log())
      EXPECT_FALSE(drawn.text.starts_with("uvres") || drawn.text.starts_with("62")) << "a word is cut";
    // The line of 0.5 s has to be over before the next one is judged.
    Seconds(1);
  }
}

// The remarks after kills, on all clear, over a body, and to the player.
TEST_F(Speech, ComradesHaveAVoiceForEachRemark) {
  c_GM_player* const other = Add({3, 0, 0});
  ASSERT_TRUE(other);
  for (const u32 remark : {31, 32, 33, 34, 48, 49, 50, 51, 53, 54, 55, 56, 57, 59})
    EXPECT_GT(GM_GenSpeech.Play(remark, other, nullptr, 1), 0.3f) << remark;
}

TEST_F(Speech, MenWhoShareTheirRecordingsDifferInPitch) {
  for (const u32 remark : {32, 33}) {
    // The number of the remark also serves as his y, so the two men stand 1 m apart.
    c_GM_player* const comrade = Add({3, static_cast<float>(remark), 0});
    ASSERT_TRUE(comrade);
    ASSERT_GT(GM_GenSpeech.Play(remark, comrade, nullptr, 1), 0.3f);
  }
  Frames(2);
  // Equal pitches fall together in a set, so a size of 2 shows both that two remarks are playing
  // and that they differ.
  std::set<float> pitches;
  for (const s_PLT_Sound& sound : PLT_SND_Playing())
    if (sound.type == PLT_GEN_SPEECH) pitches.insert(sound.freq);
  EXPECT_EQ(pitches.size(), 2u);
}

TEST_F(Speech, AGestureForAllHisLinesEndsWithThem) {
  c_GM_player* const other = Add({3, 0, 0});
  ASSERT_TRUE(other);
  s_SC_SpeechAdd line;
  line.player = other->gnt_player;
  line.text_id = 12153;
  line.duration = 0.5f;
  line.anim = "g\\anims\\system\\a008_aim.stg";
  line.flags = SPEECH_GESTURE_OWNED | SPEECH_GESTURE_ALL;
  // The same line twice makes 1 s of speech. At 0.8 s the second is being said and the gesture
  // must still run; at 1.8 s both are over and it must be gone.
  GM_Speech.AddItem(&line);
  GM_Speech.AddItem(&line);
  Seconds(0.8f);
  EXPECT_GT(other->anims.overlay_count, 0u);
  Seconds(1);
  EXPECT_EQ(other->anims.overlay_count, 0u);
}

TEST_F(Speech, AScriptsGestureIsAsFastAsItSaysAlsoOfAFigure) {
  c_GM_player* const figure = Add({3, 0, 0}, 0, "sol", "", e_GM_pl_control::remote_human);
  ASSERT_TRUE(figure);
  const u32 crouched = PL_CROUCH;
  figure->SetPos_FromScript(nullptr, &crouched, nullptr, false);
  for (const auto& [who, speed] : {std::pair{&Me(), 2.0f}, {&Me(), 0.5f}, {figure, 2.0f}}) {
    s_SC_P_Play3pvAnim gesture{};
    gesture.file = "g/anims/system/a006_wipe_face.stg";
    gesture.speed = speed;
    // The length returned is that at normal speed: a gesture of 2 s takes 4 s at speed 0.5 and 1 s
    // at speed 2. He is looked at 0.2 s before that end and again 0.1 s after it.
    Seconds(who->anims.PlayUserAnimExt(&gesture) / speed - 0.2f);
    EXPECT_EQ(who->anims.overlay_count, 1u) << speed;
    Seconds(0.3f);
    EXPECT_EQ(who->anims.overlay_count, 0u) << speed;
  }
  // The gesture must leave the figure crouching as he was.
  EXPECT_EQ(figure->stance.now, crouched);
  EXPECT_EQ(figure->gait.remote_keys, 0u) << "he walks on the spot";
}

TEST_F(Speech, AStandingSpeakerGesturesAndHisLinesComeBackWithASavedGame) {
  Do("key W 0.3");
  Seconds(0.2f);  // he still walks when he is given them
  s_SC_SpeechAdd line;
  line.player = Me().gnt_player;
  line.text_id = 12020;
  line.flags = SPEECH_CHOOSE_A | SPEECH_GESTURE_ITEM;
  // Still set when the second line is added, as are the flags, so that one waits and gestures too.
  line.delay = 1;
  GM_Speech.AddItem(&line);
  line.text_id = 0;
  line.text = u"And then?";
  GM_Speech.AddItem(&line);
  // Just past the delay of 1 s, when the first line and its gesture have begun.
  Seconds(1.1f);
  ASSERT_EQ(Me().anims.overlay_count, 1u);
  EXPECT_TRUE(Me().anims.overlays[0].name.ends_with("an480.stg"));
  const auto speaks = [] {
    return std::ranges::count(PLT_SND_Playing(), u32{PLT_VOICE_OVER}, &s_PLT_Sound::type) == 1;
  };
  ASSERT_TRUE(speaks());
  // Saved in the middle of the first line, with the second still waiting. Both have to come back.
  ASSERT_TRUE(GAM_SAV_Save("talk.k3g", nullptr) && GAM_SAV_LoadFresh("talk.k3g"));
  EXPECT_TRUE(Until(speaks, 0.5f)) << "he begins his line again";
  ASSERT_TRUE(Until([this] { return Screen().HasText("And then?"); }));
  EXPECT_NEAR(GM_Speech.GetTalkTime(&Me()), 1.7f, 0.1f);
  // The second line has no recording number, only text, and still brings its gesture after the
  // load.
  EXPECT_EQ(Me().anims.overlay_count, 1u);
}
