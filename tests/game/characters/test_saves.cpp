/*
 * Saves and loads the game and its single records, and compares what comes back with what was
 * there before. A character's record goes through Record and Read in memory, while whole games are
 * written with GAM_SAV_Save and loaded with GAM_SAV_LoadFresh. SetByScripts adds a table of things
 * that scripts can set, so that one test can check them together. Most tests change the state
 * between saving and loading, since otherwise a load that did nothing would pass too. The last
 * test sends a character's state as a network message instead.
 */
#include "engine/files/block_fields.h"
#include "engine/render/effects.h"
#include "engine/render/particles.h"
#include "engine/render/saved_effects.h"
#include "engine/render/scene_draw.h"
#include "engine/skeleton/faces.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "engine/sound/sounds.h"
#include "game/ai/agent.h"
#include "game/ai/level_services.h"
#include "game/characters/hud/hud.h"
#include "game/core/bit_stream.h"
#include "game/core/view_modes.h"
#include "game/frame/frame.h"
#include "game/frame/save_and_load.h"
#include "game/level/save_format.h"
#include "game/net/core/network_game.h"
#include "game/players/messages.h"
#include "game/players/who_plays.h"
#include "game/script/functions/ai.h"
#include "game/script/functions/display.h"
#include "game/script/functions/player_control.h"
#include "game/script/functions/sounds.h"
#include "game/script/functions/world.h"
#include "game/weapons/weapon.h"
#include "tests/game/characters/course.h"

class Saves : public c_Course {
 protected:
  void SetUp() override { ASSERT_TRUE(Enter()); }

  static std::vector<u8> Record(const c_GM_player& player) {
    s_ByteWriter record;
    player.Save(s_SAV_Writer{record});
    return record.bytes;
  }
  // Reads them into a new character of that player, as a saved game does it.
  static bool Read(c_GNT_player* player, const std::vector<u8>& bytes) {
    // Callers pass the net player and take `character` from it again afterwards, because this
    // gives him a new one.
    player->InitGMplayer();
    s_ByteReader in(bytes);
    // A record counts as read only if Load agrees and no byte is left over, so one that is too
    // long is refused like one that is too short.
    const bool read = player->character->Load(s_SAV_Reader{in}) && !in.Left();
    // For the human the game's pointer to the local character has to move along to the new one.
    if (player->IsHuman()) GNT_players->local_character = player->character;
    return read;
  }
};

TEST_F(Saves, EveryStateComesBackAsItWas) {
  const std::pair<const char*, std::function<void()>> states[] = {
      {"running",
       [&] {
         Do("key W 1");
         Do("key Left Shift 1");
         Seconds(0.8f);
       }},
      {"lying",
       [&] {
         Hold("X", 0.1f);
         Hold("W", 1.5f);
       }},
      {"on the fence",
       [&] {
         Put({-7, 3.4f, 0});
         Hold("Space", 0.5f);
       }},
      {"with animations of his own",
       [&] {
         Me().anims.SetSystemAnim('X', 0, "g\\anims\\system\\a001_look_round.stg");
         s_SC_P_Play3pvAnim gesture{};
         gesture.file = "g\\anims\\system\\a006_wipe_face.stg";
         Me().anims.PlayUserAnimExt(&gesture);
         Frames(3);
       }},
      {"on the ladder",
       [&] {
         Put({-14, 3, 0});
         Me().view.pitch = -0.3f;
         Hold("W", 2.2f);
       }},
      {"dead",
       [&] {
         Me().Kill(nullptr, 0, 1000);
         Frames(16);
       }},
  };
  c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
  for (const auto& [name, reach] : states) {
    SCOPED_TRACE(name);
    // The states are reached one after another in the same game, so each begins from what the one
    // before has left. He is taken back to open ground only when he can move.
    if (Me().IsFreeToMove()) Put({0, -10, 0});
    reach();
    own->character->pl_flags |= PL_FIRE_LATCH;  // as after every load
    const std::vector<u8> saved = Record(*own->character);
    c_Vector3 hips, hips_then;
    // Taken before Read, which replaces the character.
    own->character->GetWorldHipsPos(&hips);
    ASSERT_TRUE(Read(own, saved));
    // A falling body begins its fall anew from where it was.
    EXPECT_TRUE(Record(*own->character) == saved || own->character->GetPhase() == e_GM_pl_phase::dead);
    Frames(1);
    own->character->GetWorldHipsPos(&hips_then);
    // Equal bytes do not show that the body is posed alike, so the hips are compared too. The 0.3
    // leaves room for the frame that has passed, in which a running or falling man moves on.
    EXPECT_LT(hips.Dist(hips_then), 0.3f);
    Seconds(1.5f);
  }
}

TEST_F(Saves, ALoadedGameGoesOnWhereItWasSaved) {
  Me().inventory.SelectWeaponOfType(PISTOL, 1);
  // An odd count, so that the check after the load is not met by a weapon handed out anew.
  Me().GetCurWeapon()->rounds[0] = 3;
  Hold("X", 0.1f);
  Hold("W", 2);
  const c_Vector3 place = Me().pos;
  ASSERT_TRUE(GAM_SAV_Save("lying.k3g", nullptr));
  // Takes him away from the saved place, so that only the load can bring him back to it.
  Put({10, -10, 0});
  ASSERT_TRUE(GAM_SAV_LoadFresh("lying.k3g"));
  Seconds(1.5f);
  EXPECT_LT(Me().pos.Dist(place), 0.15f);
  EXPECT_TRUE(Me().lying.body);
  EXPECT_EQ(Me().GetCurWeapon()->rounds[0], 3u);
  // He must be able to go on after the load: he leaves the ground and walks until the wall at y 4
  // stops him 0.33 m before it.
  Hold("Space", 1.5f);
  Hold("W", 3);
  EXPECT_NEAR(Me().pos.y, 4 - 0.33f, 0.05f);
}

TEST_F(Saves, WhoHasSavedUnderWaterHearsAsFarAsEverOnceHeIsOut) {
  Put({0, -25, -3});
  Seconds(0.3f);
  // Without this the test would prove nothing, as the ratio is below 1 only while his hearing is
  // muffled.
  ASSERT_LT(SNDS_GetHearableRatio(), 1);
  ASSERT_TRUE(GAM_SAV_Save("dive.k3g", nullptr));
  Frames(1);
  EXPECT_LT(SNDS_GetHearableRatio(), 1) << "he is still under water";
  ASSERT_TRUE(GAM_SAV_LoadFresh("dive.k3g"));
  Seconds(0.3f);
  Put({0, 0, 0});
  Seconds(0.3f);
  // Had the load taken the muffled ratio for his usual one, it would stay below 1 here, out of the
  // water.
  EXPECT_EQ(SNDS_GetHearableRatio(), 1);
}

TEST_F(Saves, TheViewFromOutsideIsBehindHimAtOnce) {
  Put({10, -10, 0});
  GAM_options.SetViewMode(GAM_VIEW_THIRD_PERSON);
  // Gives the camera time to settle, so that `before` is its place of rest.
  Seconds(2);
  const c_Vector3 before = REN_Get_REN_camera()->pos;
  ASSERT_LT(before.Dist(Me().pos), 4);
  ASSERT_TRUE(GAM_SAV_Save("outside.k3g", nullptr));
  ASSERT_TRUE(GAM_SAV_LoadFresh("outside.k3g"));
  // Waits for the end of loading and no longer. A camera that still had to swing out from his head
  // to its place would be more than 0.5 m off.
  ASSERT_TRUE(Until([] { return !GAM_IsLevelLoading(); }));
  EXPECT_LT(REN_Get_REN_camera()->pos.Dist(before), 0.5f);
}

// What scripts set in one way or in another; `get` tells the ways apart.
class SetByScripts : public Saves {
 protected:
  // One thing that scripts can set. `set` is called with way 1 or 2, and `get` turns the present
  // state into a string, so that rows of quite different kinds can be compared alike. The string
  // must leave out whatever changes by itself as time passes.
  struct s_Row {
    const char* what;
    std::function<void(u32 way)> set;
    std::function<std::string()> get;
  };

  // Looked up at each call, since the rows are used again after a load and after a new start of
  // the game, when an older pointer would no longer hold.
  static c_GNT_player* Other() { return GNT_players->FindPlayerBySideGroup(0, 0, 1); }
  static std::string Bytes(const auto& record) { return {reinterpret_cast<const char*>(&record), sizeof record}; }
  static std::string Block(void (*save)(const s_SAV_Writer&)) {
    s_ByteWriter block;
    save(s_SAV_Writer{block});
    return {block.bytes.begin(), block.bytes.end()};
  }
  // Makes a row from a pair of script functions that share a record T. Each 32-bit word of the
  // record is filled with the way, so a record of 12 bytes gets 12 / 4 = 3 words of 1 or of 2, and
  // a field lost in saving shows as a difference.
  template <class T>
  static s_Row Record(const char* what, void (*set)(c_GNT_player*, const T*), void (*get)(c_GNT_player*, T*)) {
    return {what,
            [set](u32 way) {
              T record;
              std::fill_n(reinterpret_cast<u32*>(&record), sizeof record / sizeof way, way);
              set(Other(), &record);
            },
            [get] {
              T record;
              get(Other(), &record);
              return Bytes(record);
            }};
  }
};

TEST_F(SetByScripts, IsThereAfterALoadInThisRunAndInTheNext) {
  static const c_Vector3 at{4, 4, 1};
  const s_Row rows[] = {
      Record("how he stands", SC_P_Ai_SetStandStyle, SC_P_Ai_GetStandStyle),
      Record("how he moves", SC_P_Ai_SetMoveStyle, SC_P_Ai_GetMoveStyle),
      Record("what he does for scripts", SC_P_Ai_SetScriptModeProps, SC_P_Ai_GetScriptModeProps),
      Record("whom he heals", SC_P_Ai_Medik_SetProps, SC_P_Ai_Medik_GetProps),
      Record("two numbers", SC_P_SetScriptProps, SC_P_GetScriptProps),
      {"gestures", [](u32 way) { SC_P_SetAnimsVariations(Other(), way); },
       [] { return Bytes(SC_P_GetAnimsVariations(Other())); }},
      {"remarks", [](u32 way) { SC_P_GenSpch_Set(Other(), way); }, [] { return Bytes(SC_P_GenSpch_Get(Other())); }},
      {"his face", [](u32 way) { SC_P_Grimace_Set(Other(), way == 1 ? "happy" : "surprise", 0, 0); },
       [] { return std::string(COM_XICHT_GetXicht(Other()->character->model.skel->xic)); }},
      {"his task",
       [](u32 way) {
         s_SC_P_Ai_MainTask task;
         task.id = 1;
         // The only field of the task that is compared: 1 for the first way, 2 for the second.
         task.waitMin = static_cast<float>(way);
         SC_P_Ai_SetMainTask(Other(), &task);
       },
       [] { return Bytes(Other()->character->ai->main_task.waitMin); }},
      {"loud shots",
       [](u32 way) {
         const s_sphere sphere{at, 5};
         s_GM_area area;
         area.spheres = {sphere};
         // Add puts a further entry beside the old ones, so the list is emptied first and holds
         // just the one of this way.
         c_GM_LoudShots::ReleaseAll();
         c_GM_LoudShots::Add(&area, 7, way);
       },
       [] { return Block(c_GM_LoudShots::SaveFlags); }},
      {"a generator",
       [](u32 way) {
         constexpr u32 GENERATOR = 8007, RIVER = 8001;
         // Ends the sound of the first way, so that the load has to start it again and does not
         // find it still playing.
         if (way == 2) COM_SndExt_ResetPlayers();
         SC_SND_PlaySound3Dpl(way == 1 ? GENERATOR : RIVER, Other(), 0);
       },
       [] {
         std::string playing;
         for (const s_PLT_Sound& sound : PLT_SND_Playing())
           if (sound.kind == SND_CTRL_CHARACTER_REF) playing += sound.name;
         return playing;
       }},
      {"the hint", [](u32 way) { SC_HintSet(way == 1 ? u"one" : u"two"); },
       [] { return std::string(GM_hud.script_hint.begin(), GM_hud.script_hint.end()); }},
      {"an icon at the left", [](u32 way) { SC_HUD_SetLeftTopIcon(1, way, u"text"); },
       [] { return Bytes(GM_hud.left_top_icons[1].icon); }},
      {"an icon below", [](u32 way) { SC_HUD_InfoIcon_Add(3, way, 0); },
       [] { return GM_hud.info_icons.empty() ? "" : Bytes(GM_hud.info_icons[0].colour); }},
      {"a large text",
       [](u32 way) {
         // Makes the new text the first in the list, where `get` looks for it.
         GM_hud.state_texts.clear();
         SC_HUD_AddStateText(u"text", 60, 60, way, 0);
       },
       [] { return GM_hud.state_texts.empty() ? "" : Bytes(GM_hud.state_texts[0].colour); }},
      {"smoke",
       [](u32 way) {
         COM_PtcExt_Release();
         SC_CreatePtcVec_Ext(1, &at, 600, static_cast<float>(way) * 100, 1, 1);
       },
       [] {
         const std::string block = Block(COM_PtcExt_Save);
         s_ByteReader bytes(block.data(), block.size());
         const s_SAV_Reader in{bytes};
         // Stays 0 if the block holds no particles.
         float interval = 0;  // what is left of its time differs
         in.Each("particles", [&] { in(NAMED(interval)); });
         return Bytes(interval);
       }},
      {"a flare",
       [](u32 way) {
         COM_FLRs_ReleaseAfterLevel();
         const s_SC_FlareInfo flare{1, at, static_cast<float>(way), way, 0, 0};
         SC_Flare_Create(&flare);
       },
       [] { return Block(COM_FLRs_Save); }},
  };
  ASSERT_TRUE(Add({3, -3, 0}));
  std::vector<std::string> saved;
  // All rows are set before the first is read, so if one setting touches another, that is already
  // part of the expected values.
  for (const s_Row& row : rows) row.set(1);
  for (const s_Row& row : rows) saved.push_back(row.get());
  ASSERT_TRUE(GAM_SAV_Save("set.k3g", nullptr));
  const auto compare = [&](const char* when) {
    for (size_t i = 0; i < std::size(rows); i++) EXPECT_EQ(rows[i].get(), saved[i]) << rows[i].what << when;
  };
  // The second way overwrites what was saved. The check below then proves that every `get` can
  // tell the ways apart; a row that could not would pass both comparisons whatever the load did.
  for (const s_Row& row : rows) row.set(2);
  for (size_t i = 0; i < std::size(rows); i++) EXPECT_NE(rows[i].get(), saved[i]) << rows[i].what;
  ASSERT_TRUE(GAM_SAV_LoadFresh("set.k3g"));
  compare(" in the same run");
  // Within one run a value may also survive in memory. After Stop and a start with --load it can
  // come only from the saved game.
  ASSERT_EQ(Stop(), EXIT_GOOD);
  ASSERT_TRUE(Start({"--load", "set.k3g"}));
  compare(" in the next run");
}

TEST_F(Saves, DamagedRecordsAreRefusedOrMadeHarmless) {
  c_GM_player* const other = Add({3, -3, 0});
  ASSERT_TRUE(other);
  c_GNT_player* const player = other->gnt_player;
  const std::vector<u8> good = Record(*other);
  // The damage begins behind the first 4 bytes and the name. With a name of 5 letters that is at
  // byte 9, then 13, 17 and so on, so the damaged words need not match the borders of fields.
  const size_t first = 4 + other->name.size();
  for (size_t at = first; at + 4 <= good.size(); at += 4) {
    SCOPED_TRACE(at);
    std::vector<u8> bad = good;
    std::fill_n(&bad[at], 4, 0xFF);
    // Either answer will do for a damaged record. If it is accepted, though, the character must
    // get through a tick of 0.02 s with those values.
    if (Read(player, bad)) player->DoTick(0.02f, 0);
  }
  // One missing byte is enough for a refusal. The whole record must still be read afterwards, so
  // the damaged ones may leave nothing behind in the player.
  EXPECT_FALSE(Read(player, {good.begin(), good.end() - 1}));
  EXPECT_TRUE(Read(player, good));
}

TEST_F(Saves, AJoiningMachineLearnsHealthWeaponsAndSpeeds) {
  c_GM_player* const from = Add({3, -3, 0});
  c_GM_player* const to = Add({6, -3, 0});
  ASSERT_TRUE(from && to);
  from->health.Set(42);
  // One weapon goes and another comes, so the receiver has to drop what he has as well as add what
  // he lacks.
  from->inventory.RemoveWeapon(PISTOL);
  from->inventory.AddWeapon(RIFLE);
  from->inventory.SelectWeapon(RIFLE);
  from->move_props.SetSpeed(PL_CROUCH, PL_SPEED_WALK, 0.5f);
  // The state is that of `from` but addressed to `to`, so one game plays both the server and the
  // machine that joins.
  s_MSG_StartStatus status{.player = to->GetNetID()};
  from->WriteWeaponState(&status);
  const s_GNT_BitStream message = GNT_Pack(SRV_GMPLAYER_STARTSTATUS, status);

  // A message cut by one byte must not take his pistol away. The whole one below then must.
  GNT_main.client->_ProcessMsg(message.buffer, message.GetByteLength() - 1);
  EXPECT_TRUE(to->inventory.HasWeapon(PISTOL));

  GNT_main.client->_ProcessMsg(message.buffer, message.GetByteLength());
  EXPECT_EQ(to->health.Now(), 42);
  EXPECT_FALSE(to->inventory.HasWeapon(PISTOL));
  EXPECT_EQ(to->GetCurWeapon()->type->id, RIFLE);
  EXPECT_NEAR(to->move_props.speed[PL_CROUCH][PL_SPEED_WALK], 0.5f, 0.01f);
}
