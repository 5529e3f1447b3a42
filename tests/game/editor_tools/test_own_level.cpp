// A level that is made with the editor's pages and dialogs alone, and then played.
#include "engine/desktop/steps.h"
#include "engine/sound/sounds.h"
#include "game/characters/camera/camera.h"
#include "game/characters/player.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/save_as.h"
#include "game/menus/single/campaigns.h"
#include "game/net/rules/maps.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"
#include "game/scene/sound/sound_database.h"
#include "tests/drive/multiplayer.h"
#include "tests/drive/network_client.h"
#include "tests/game/editor_tools/pages.h"

namespace {

constexpr const char* GLADE = "levels\\blank\\glade.sco";

// The player, or a soldier who walks to "goal".
constexpr const char* SCRIPT = R"(
#include "events.h"
int OnEvent(s_GAM_PlScriptEvent *e) {
  s_SC_P_RespawnPos place;
  s_SC_Plscr_info info;
  s_SC_P_Create who;
  s_SC_P_Ai_MainTask task;
  e->interval = 1;
  SC_PlScr_GetInfo(e->script, &info);
  who.kind = *SC_NOD_GetName(info.nod) == 's' ? 2 : 1;
  if (e->code == PERSON_INIT) {
    who.script = e->script;
    who.member = 256;
    who.name_text = 12030;
    who.definition = "sol";
    who.head = "hwm_012";
    SC_NOD_FillRespawnPos(info.nod, &place);
    who.start = &place;
    SC_P_Create(&who);
  }
  if (e->code == PERSON_RESPAWNED && who.kind == 2) {
    SC_NOD_GetWorldPos(SC_NOD_Get(0, "goal"), &task.pos);
    task.id = 1;
    task.radius = 1;
    task.percent = 100;
    SC_P_Ai_SetMainTask(e->player, &task);
  }
  return 1;
})";

// SetUp builds the level in the editor, saves it and stops the game. Each test then starts a game
// of its own and meets only what reached the disk.
class OwnLevel : public c_PageUser {
 protected:
  // The soldier and his goal both lie at y 0 with the hole between them, so the straight way is
  // barred. WEST and EAST are 16 apart, which makes it plain at which point someone has entered.
  static constexpr c_Vector3 SOLDIER{-5, 0, 0}, GOAL{5, 0, 0}, WEST{-8, -8, 0}, EAST{8, -8, 0};
  static constexpr float HOLE_LENGTH = 3;  // to both sides of the straight way

  void SetUp() override {
    Open();
    BeginGlade();
    DrawGround();
    // Both get the same script, which tells them apart by the first letter of the name: "s" makes
    // the soldier and anything else the player.
    for (const auto& [name, at] : {std::pair{"player", c_Vector3{0, -8, 0}}, {"soldier", SOLDIER}}) {
      Create(ENT_PLAYER, name, at);
      desk::PickFile({"levels\\blank\\data\\glade\\scripts\\man.c"});
      Press(1038);
    }
    Create(ENT_DUMMY, "goal", GOAL);
    AddOwl();
    SetUpMultiplayer();
    ED_WIN_ShowPage(TAB_SCENE_PROPS);
    Enter(1056, "Glade, at noon");
    Enter(1054, "Find the owl.");
    // The fields just typed in hold the focus, and the shortcut has to reach the view instead.
    ED_FocusView();
    Do("press Ctrl+S");
    Frames(2);
    EXPECT_FALSE(ED_SCN_ChangedFromSave());
    ASSERT_EQ(Stop(), EXIT_GOOD);
  }

  // Leaves its properties on the panel.
  void Create(u32 kind, const char* name, c_Vector3 at) {
    ED_ENT_Create(kind);
    ED_WIN_ShowPage(TAB_TRANSFORM);
    Frames(1);
    for (int axis = 0; axis < 3; axis++) {
      desk::Type(Page(), 1037 + axis, std::to_string(at[axis]).c_str());
      // Each coordinate is confirmed on its own before the next one is typed.
      SendMessage(Page(), WM_COMMAND, IDOK, 0);
    }
    ED_WIN_ShowPage(TAB_PROPERTIES);
    Enter(1088, name);
  }

  void BeginGlade() {
    // The answers to the wizard's dialogs are set up first, because ED_SCN_New is what opens them.
    Answer("#215", {"choose 1244 blank", "type 1344 glade", "click 1"});
    Answer("#216", {"choose 1204 0", "choose 1203 0", "click 1"});
    ED_SCN_New(1);
    Seconds(1.5f);
    Write("levels\\blank\\data\\glade\\scripts\\man.c", SCRIPT);
    GAM_free_camera.position = {0, -1, 25};
    GAM_free_camera.yaw = 0;
    // This is just short of straight down, which is about 1.57. From a height of 25 the corners
    // that DrawGround clicks on the ground are in view.
    GAM_free_camera.pitch = 1.5f;
    Frames(2);
  }

  // Draws two outlines, the walkable ground of 20 by 20 and in it a hole 2 wide and 6 long. The
  // button is pressed before and after each set of corners, to begin and to close the outline, and
  // the corners go around in order.
  void DrawGround() {
    ED_WIN_ShowPage(TAB_AI_ARRAY);
    for (const auto& [box, x, y] : {std::tuple{1049, 10.0f, 10.0f}, {1050, 1.0f, HOLE_LENGTH}}) {
      Press(box);
      for (const c_Vector3& corner : {c_Vector3{-x, -y, 0}, {x, -y, 0}, {x, y, 0}, {-x, y, 0}}) ClickAt(corner);
      Press(box);
    }
  }

  void AddOwl() {
    // The wave file has to exist before the dialog can offer it for choosing.
    WriteWave("owl.wav", 1);
    Answer("#205", {"click 1040", "type 1052 owl", "click 3", "click 1049", "click 1"});
    Answer("#208", {"choose 1244 owl.wav", "click 1"});
    GAM_ED_StartSoundEditor();
    Create(ENT_SOUND_EVENT, "tree", {2, -8, 2});
    // This answers the dialog that the press on 1257 opens for the entity just made, so it can be
    // set up only after the sound itself is there to choose.
    Answer("#220", {"choose 1244 custom", "choose 1245 owl", "click 1"});
    Press(1257);
  }

  // The groups have to exist before the respawn points, which are put into them by index. West is
  // made first and so is group 0, and east is group 1.
  void SetUpMultiplayer() {
    for (const char* name : {"type 1385 west", "type 1385 east"}) Answer("#237", {name, "click 1"});
    // Two clicks on 1017 use up the two answers given for #237 above.
    Answer("#236", {"click 1017", "click 1017", "click 1"});
    GAM_ED_StartRespawnPointGroupsEditor();
    for (int group : {0, 1}) {
      Create(ENT_RESPAWN_POINT, "point", group ? EAST : WEST);
      Choose(1316, group);
    }
    Create(ENT_MP_HELPER, "flag_place", {0, 8, 0});
    Choose(1315, 0);
    Create(ENT_SPECTATOR_CAMERA, "view", {0, -12, 5});
    Choose(1327, 0);
    Answer("#211", {"type 1004 Glade", "click 1037", "click 1"});
    Answer("#212", {"type 1004 Flag", "choose 1342 ctf_u.c", "click 1049", "click 1"});
    GAM_ED_StartMpEditor();
  }

  // On the map that the editor has made of the scene.
  void Serve(const char* mode) {
    // The address goes through htonl because inet_ntoa expects network byte order.
    const std::string ip = ws::inet_ntoa(ws::htonl(TST_OwnAddress()));
    // The stream is a temporary that closes at the end of this statement, so the file is complete
    // before the server starts and reads it.
    std::ofstream(written + "/glade.srv") << "[ServerSettings]\nsrv.ip = " << ip << "\nsrv.remconip = " << ip
                                          << "\n[Map 1]\nmap = glade.ini, " << mode << "\n";
    ASSERT_TRUE(Start({"--server", "glade.srv"}));
  }
  // Every step needs the server's answer to the one before: the id before a player can be made,
  // the player before a side can be asked for. Without the waits the requests would go out with
  // zeros.
  void Enter(c_TestClient& client, u32 side) {
    constexpr float PATIENCE = 600;  // of the game's seconds, which pass faster than the network's
    // The value is held by reference, because Receive changes it while Until keeps asking.
    const auto await = [&](const auto& news) {
      const auto has_come = [&] {
        client.Receive();
        return news != 0;
      };
      return Until(has_come, PATIENCE);
    };
    const u8 secret[32] = {++installations};  // two silent ones of one installation would be one whose game has crashed
    NET_SetSecret(secret);
    client.Join(TST_OwnAddress(), TST_GAME_PORT);
    ASSERT_TRUE(await(client.id));
    client.CreatePlayer(GNT_SIDE_NONE);
    ASSERT_TRUE(await(client.player));
    client.Send(CLN_SIDECLASSCHANGE, TST_SideRequest(client.player, side));
    ASSERT_TRUE(await(client.in_play));
  }
  using c_PageUser::Enter;
  u8 installations = 0;

  // The steps wait for the dialog.
  void Answer(const std::string& dialog, t_Names lines) {
    // Puts the lines between the head and the end of a block for one dialog. The block is only
    // queued here, so this has to come before the call that opens the dialog.
    lines.insert(lines.begin(), "on " + dialog);
    lines.push_back("end");
    for (std::string error; const std::string& line : lines) EXPECT_TRUE(steps.Add(line, 0, &error)) << error;
    steps.RunNext();
  }

  // A step that fails does so outside the test's own checks, so its text and the reason are turned
  // into a test failure here.
  desk::c_Steps steps{
      {}, [](const desk::s_STEP& step, const std::string& why) { ADD_FAILURE() << step.text << ": " << why; }};
};

}  // namespace

TEST_F(OwnLevel, ASoldierWalksAroundTheHoleWhileTheOwlCalls) {
  ASSERT_TRUE(StartLevel(GLADE));
  ASSERT_EQ(GNT_players->players.size(), 2u);
  const c_GM_player* soldier = nullptr;
  // Of the two characters, the soldier is the one that is not the local player.
  for (const c_GNT_player* player : GNT_players->players)
    if (GM_CharacterInPlay(player) != GM_LocalCharacter()) soldier = GM_CharacterInPlay(player);
  ASSERT_TRUE(soldier && GM_LocalCharacter());
  float widest = 0;
  const auto arrived = [&] {
    // Keeps the farthest that he strays from the straight line while Until polls. A walk straight
    // through the hole would leave this near 0.
    widest = std::max(widest, std::fabs(soldier->pos.y));
    return soldier->pos.DistXY(GOAL) < 2;
  };
  EXPECT_TRUE(Until(arrived, 30));
  // The hole reaches to y 3 on both sides, so going around it means straying past 2.7. The 0.3
  // allows for cutting the corner.
  EXPECT_GT(widest, HOLE_LENGTH - 0.3f);
  EXPECT_TRUE(std::ranges::count(PLT_SND_Playing(), s_ED_SndSingle().id, &s_PLT_Sound::sound));
}

TEST_F(OwnLevel, StandsInTheMenusUnderItsNameUntilThatIsTakenAway) {
  // Loads the campaigns anew on each call, so it sees what the last save changed, and keeps only
  // the player's own.
  const auto offered = [] {
    s_GMENU_Campaigns campaigns;
    campaigns.Load();
    std::erase_if(campaigns.all, [](const c_GM_Campaign& campaign) { return !campaign.is_own; });
    return campaigns.all;
  };
  ASSERT_TRUE(Start({"--editor", GLADE}));
  ASSERT_EQ(offered().size(), 1u);
  const c_GM_Campaign own = offered().front();
  EXPECT_EQ(own.CountUnlocked(), 1u);
  const char16_t *name = nullptr, *about = nullptr;
  const char* picture = nullptr;
  own.GetVisibleLevel(0, &name, &about, &picture);
  EXPECT_EQ(std::u16string(name) + u": " + about, u"Glade, at noon: Find the owl.");
  EXPECT_TRUE(FS_FileExists(picture));

  ED_WIN_ShowPage(TAB_SCENE_PROPS);
  EXPECT_EQ(Text(1056), "Glade, at noon");
  // An empty name is what takes the level out of the menus; the scene itself is still saved.
  Enter(1056, "");
  ED_SCN_Save(GLADE, 0);
  EXPECT_TRUE(offered().empty());

  std::string error;
  EXPECT_TRUE(steps.Add("type 1056 Điện Biên Phủ", 0, &error));
  steps.RunNext();
  ED_FocusView();
  ED_SCN_Save(GLADE, 0);
  // The path has the name in single bytes, with F6 for ö, while the menu shows it as UTF-16.
  ED_SCN_SaveAs("levels\\h\xF6he\\h\xF6he.sco");
  ED_SCN_SaveAs("levels\\glade2\\glade2.sco");
  const std::vector<c_GM_Campaign> copies = offered();
  // One campaign holds the level and its two copies. All three have the same title, so the menu
  // adds the folder's name in brackets to the copies.
  ASSERT_EQ(copies.at(0).CountUnlocked(), 3u);
  for (const auto& [level, shown] : {std::pair(1, u"Điện Biên Phủ (höhe)"), {2, u"Điện Biên Phủ (glade2)"}}) {
    copies[0].GetVisibleLevel(level, &name, &about, &picture);
    EXPECT_EQ(std::u16string(name), shown) << "no two levels may look the same";
  }
}

TEST_F(OwnLevel, IsOneMapHoweverItIsCalledAndHoweverOftenItIsSaved) {
  ASSERT_TRUE(Start({"--editor", GLADE}));
  // A comma parts map and mode in a server's settings, so a name with one in it is a hard case.
  // The bytes CD 8E are two letters in a Windows code page but also form one valid UTF-8
  // character, so they could be read the wrong way.
  for (const std::string name : {"glade, east", "kn\xCD\x8E"}) {
    const std::string scene = "levels\\" + name + "\\" + name + ".sco";
    const u32 maps = GM_MP_maps.GetCount();
    for (int save = 0; save < 3; save++) EXPECT_TRUE(ED_SCN_SaveAs(scene));
    // Three saves under one name may add only a single map to the list.
    EXPECT_EQ(GM_MP_maps.GetCount(), maps + 1);
    const s_GM_MP_Map* const map = GM_MP_maps.FindByName(name.c_str());
    ASSERT_TRUE(map) << name;
    EXPECT_EQ(map->level, scene);
    EXPECT_EQ(map->ini_name, name + ".ini");
  }
}

// The flag has to stand at the helper's place, and the sides 0 and 1 have to enter at the points
// of the groups with those numbers.
TEST_F(OwnLevel, AServerLetsEachSideEnterAtItsPoint) {
  Serve("flag");
  EXPECT_TRUE(Root("flag0") && IsNear(Place("flag0"), {0, 8, 0}));
  c_TestClient ann("Ann"), ben("Ben");
  Enter(ann, 0);
  Enter(ben, 1);
  EXPECT_TRUE(IsNear(ann.place, WEST, 0.5f) && IsNear(ben.place, EAST, 0.5f));
}

TEST_F(OwnLevel, WhoFightsForHimselfEntersFarFromTheOthers) {
  Serve("dm");
  c_TestClient ann("Ann"), ben("Ben");
  Enter(ann, 0);
  Enter(ben, 0);
  // Either point may go to either of them, so Ann is expected at the one that Ben did not get.
  // Both asked for side 0, so the side cannot be what parts them.
  EXPECT_TRUE(IsNear(ann.place, IsNear(ben.place, EAST, 0.5f) ? WEST : EAST, 0.5f));
}
