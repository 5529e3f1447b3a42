// The dialogs for a level's sounds and its multiplayer use, and what helpers become in a game.
#include "engine/desktop/loop.h"
#include "engine/sound/sounds.h"
#include "game/editor/dialogs/editor_files.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/sound/sound_database.h"
#include "tests/game/editor_tools/pages.h"

// Drives the editor's dialogs for sounds, missions, game types and respawn groups with prepared
// steps, then checks what reaches the sound file, the scene and the reports. The steps for a
// dialog that opens from within another are set up before the button that opens it is clicked.
// Messages show why an entry was refused, and saving and opening again shows what lasts. Further
// tests follow helpers into a game and back, and look for missing sound numbers.
class SetUpDialogs : public c_PageUser {
 protected:
  static void AddSound(s_WND* dialog, const char* name) {
    desk::Click(dialog, 1040);
    desk::Type(dialog, 1052, name);
    desk::OnDialog("#208", [](s_WND* picker) {
      // Both files are there, but the one with two channels is not offered.
      EXPECT_EQ(desk::Rows(picker, 1244), t_Names{"mono.wav"});
      desk::Choose(picker, 1244, 0);
      desk::Click(picker, IDOK);
    });
    desk::Click(dialog, 3);
  }
  static void EditSounds(const std::function<void(s_WND*)>& steps) {
    WriteWave("mono.wav", 1);
    WriteWave("stereo.wav", 2);
    desk::OnDialog("#205", steps);
    GAM_ED_StartSoundEditor();
  }
};

TEST_F(SetUpDialogs, SoundsAreMadeHeardAndSaved) {
  EditSounds([](s_WND* dialog) {
    for (const char* name : {"wind", "bird", "owl"}) AddSound(dialog, name);
    // The sound added last is still the chosen one. 500 is more than the setting takes and is
    // saved as 100.
    desk::Type(dialog, 1123, "500");
    desk::Slide(dialog, 1241, 30);
    desk::Click(dialog, 1041);
    desk::Click(dialog, 1039);
    desk::Click(dialog, 1049);  // a loop is no member
    EXPECT_EQ(desk::Rows(dialog, 1038), (t_Names{"bird", "wind"}));
    desk::Choose(dialog, 1011, 3);
    // Row 0 is bird, which is switched off here. That leaves wind, the first sound added, whose
    // number is 9000.
    desk::Choose(dialog, 1038, 0, 0);
    desk::Click(dialog, 1036);
    // Seven waits of 100 ms end at about 0.7 s, while it still plays, and the next seven at about
    // 1.4 s, after its end.
    for (const char* offered : {"Stop", "Play"}) {  // the sound lasts a second
      for (int tick = 0; tick < 7; tick++) MsgWaitForMultipleObjectsEx(100);
      EXPECT_EQ(desk::Text(dialog, 1036), offered);
    }
    desk::Click(dialog, 1040);  // without a file
    // No keeps the dialog open and yes closes it, so OK can be clicked twice. The sound without a
    // file is not among the three saved.
    desk::Answer(IDNO);
    desk::Answer(IDYES);
    for (int i = 0; i < 2; i++) EXPECT_TRUE(desk::Click(dialog, IDOK));
  });
  s_ED_SndDb db;
  ASSERT_TRUE(ED_SND_LoadDb(ED_SND_GetDbFile().c_str(), &db));
  ASSERT_EQ(db.singles.size(), 3u);
  const s_ED_SndSingle& owl = db.singles.back();
  EXPECT_EQ(FMT_Text("%d %s %g %g %g %d %d", owl.id, owl.name, owl.setting1, owl.setting2, owl.frequency, owl.reaction,
                     owl.loop),
            "9002 owl 100 30 8000 3 0");
  EXPECT_EQ(db.multis.at(0).members, std::vector<u32>{9000});
  EXPECT_EQ(SNDS_GetSoundLength(13000), 1000u);
}

TEST_F(SetUpDialogs, DiscardedSoundsAreGoneAndADamagedFileIsLeftAlone) {
  EditSounds([](s_WND* dialog) {
    AddSound(dialog, "wind");
    desk::Click(dialog, 1036);
    desk::Click(dialog, IDCANCEL);
  });
  EXPECT_EQ(SNDS_GetSoundLength(9000), 0u);

  // With 9999 taken there is no number left above it, although the database holds a single sound.
  ED_SND_SaveDb(ED_SND_GetDbFile().c_str(), {{{.id = 9999, .file = "mono.wav"}}, {}});
  EditSounds([](s_WND* dialog) { desk::Click(dialog, 1040); });
  EXPECT_TRUE(WasTold("Out of sound IDs"));

  Write(ED_SND_GetDbFile().c_str(), std::string(9, '\xFF'));
  GAM_ED_StartSoundEditor();
  EXPECT_TRUE(WasTold("Cannot read"));
  std::vector<u8> bytes;
  EXPECT_TRUE(FS_ReadAll(ED_SND_GetDbFile().c_str(), &bytes) && bytes.size() == 9);
}

TEST_F(SetUpDialogs, AMissionNeedsANameAndACompleteGameType) {
  Write("levels\\test\\data\\yard\\scripts\\a\\tdm_u.c", "");
  const auto refused = [](s_WND* dialog, const char* why) {
    desk::Click(dialog, IDOK);
    EXPECT_TRUE(WasTold(why)) << why;
  };
  // The steps for the game type are prepared first, since adding one opens that dialog while the
  // mission's is still running.
  desk::OnDialog("#212", [&](s_WND* dialog) {
    refused(dialog, "type name");
    desk::Type(dialog, 1004, "Teams");
    refused(dialog, "type script");
    desk::Choose(dialog, 1342, 8);
    refused(dialog, "ending condition");
    desk::Click(dialog, 1050);
    desk::Type(dialog, 1131, "55");
    desk::Click(dialog, IDOK);
  });
  desk::OnDialog("#211", [&](s_WND* dialog) {
    desk::Type(dialog, 1004, "The yard");
    refused(dialog, "white characters");
    desk::Type(dialog, 1004, "Yard");
    refused(dialog, "any game type");
    desk::Click(dialog, 1037);
    desk::Click(dialog, IDOK);
  });
  GAM_ED_StartMpEditor();
  desk::OnDialog("#211", [](s_WND* dialog) {
    // The removal is cancelled with the dialog, so the game type must still be there after saving.
    desk::Click(dialog, 1038);
    desk::Click(dialog, IDCANCEL);
  });
  GAM_ED_StartMpEditor();
  SaveAndOpen();

  desk::OnDialog("#213", [](s_WND* dialog) {
    desk::Choose(dialog, 1244, 0);
    desk::Click(dialog, IDOK);
  });
  desk::OnDialog("#212", [](s_WND* dialog) {
    EXPECT_EQ((t_Names{desk::Text(dialog, 1342), desk::Text(dialog, 1131)}), (t_Names{"tdm_u.c", "55"}));
    desk::Choose(dialog, 1342, 0);
    desk::Click(dialog, IDOK);
  });
  desk::OnDialog("#211", [](s_WND* dialog) {
    desk::Click(dialog, 1039);
    desk::Click(dialog, IDOK);
  });
  GAM_ED_StartMpEditor();
  ASSERT_TRUE(ED_mp_game_types);
  EXPECT_EQ(ED_mp_game_types->types.at(0).script, "levels\\test\\data\\yard\\scripts\\a\\tdm_u.c");
}

TEST_F(SetUpDialogs, RespawnGroupsKeepTheirNamesApartAndStayWhileInUse) {
  const auto edit = [](s_WND* list, int button, const char* name, const char* limit, int end) {
    desk::OnDialog("#237", [=](s_WND* dialog) {
      desk::Type(dialog, 1385, name);
      desk::Type(dialog, 1386, limit);
      // The picker's red is in the lowest byte and is stored in the highest of three, as 0xFF0000.
      desk::PickColour(0x0000FF);
      desk::Click(dialog, 1387);
      desk::Click(dialog, end);
    });
    desk::Click(list, button);
  };
  // Puts the point into group 0, which must therefore not be deleted.
  ED_ent_list.GetNod(Make(ENT_RESPAWN_POINT, "point"))->value = 0;
  desk::OnDialog("#236", [&](s_WND* dialog) {
    // Names that differ by case alone count as the same, so the third is refused.
    for (const char* name : {"west", "east", "WEST"}) edit(dialog, 1017, name, "4", IDOK);
    desk::Choose(dialog, 1244, 0);
    edit(dialog, 1019, "west", "9", IDCANCEL);
    // Refused as well, since the other group has this name; with the cancelled edit before it, the
    // limit stays 4.
    edit(dialog, 1019, "East", "9", IDOK);
    desk::Click(dialog, 1384);
    EXPECT_EQ(desk::Rows(dialog, 1244), (t_Names{"west", "east"}));
    desk::Choose(dialog, 1244, 1);
    desk::Click(dialog, 1384);
    desk::Click(dialog, IDOK);
  });
  GAM_ED_StartRespawnPointGroupsEditor();
  // 0xFC is ü in the Western Windows code page. The literal is split because the d would otherwise
  // be read as a further hexadecimal digit.
  ED_respawn_groups[0].name = "S\xFC" "d";  // by an earlier version
  SaveAndOpen();
  ASSERT_EQ(ED_respawn_groups.size(), 1u);
  EXPECT_TRUE(ED_RESPAWN_FindGroup("Süd", nullptr)) << "as scripts name it";
  EXPECT_EQ(ED_respawn_groups[0].limit, 4);
  EXPECT_EQ(ED_respawn_groups[0].colour, 0xFF0000u);
}

TEST_F(SetUpDialogs, HelpersGetTheirObjectsForAGameAndLoseOnlyThose) {
  Make(ENT_MP_HELPER, "helper");
  Data<s_GAM_MpHelperNod>("helper") = {1, 1};
  Entity("helper").Command(EC_SET_PARENT, nullptr, Root("crate"));
  // The lamp hangs on the helper, so a removal of everything below the helper would take it along
  // with the flag.
  Entity("lamp").Command(EC_SET_PARENT, nullptr, Root("helper"));
  Frames(1);
  ASSERT_EQ(ED_preview_models.models.size(), 1u);
  Root("helper")->pos->SetPos(3, 4, 5);
  Frames(1);
  EXPECT_TRUE(IsNear(ED_preview_models.models[0].copy->pos->world_matrix.Row(3), Place("helper")));
  Data<s_GAM_MpHelperNod>("helper") = {};
  ED_scene.MarkChanged();
  Frames(1);
  ED_Undo();
  Frames(1);
  EXPECT_EQ(Data<s_GAM_MpHelperNod>("helper").preview, 0) << "it shows that model again";
  ED_MPHELPERS_ToGame();
  ASSERT_TRUE(Root("flag0"));
  EXPECT_TRUE(IsNear(Place("flag0"), Place("helper")));
  ED_MPHELPERS_RemoveGameObjects();
  EXPECT_FALSE(Root("flag0"));
  EXPECT_TRUE(Root("lamp"));
}

TEST_F(SetUpDialogs, TheReportNamesEachMissingSoundOnce) {
  // 987654 is missing and stands here twice but is listed once. 8001 exists, and 0 means no sound,
  // so neither is listed.
  Write("ini\\materials\\mud.ini", "[AnimEffects]\nstep = 987654\njump = 987654\nfall = 8001\nnone = 0\n");
  GAM_CheckMaterialSoundIDs();
  std::vector<u8> bytes;
  ASSERT_TRUE(FS_ReadAll("mat_result.txt", &bytes));
  EXPECT_EQ(std::string(bytes.begin(), bytes.end()), "987654      ; matfile: 'ini\\materials\\mud.ini'\n");
}
