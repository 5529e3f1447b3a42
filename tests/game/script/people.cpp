// Every function that takes a person, called at each of his events: when he has just been made and has not entered yet,
// when he is struck, dies, leaves. One alone: FUNCTION="SetSystemAnim".
#include "base/format.h"
#include "engine/files/block_fields.h"
#include "engine/files/folders.h"
#include "engine/files/safe_file.h"
#include "engine/script/script.h"
#include "game/characters/damage/hit.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/script/globals.h"
#include "game/frame/save_and_load.h"
#include "game/net/core/network_game.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"
#include "game/script/api.h"
#include "game/script/functions/ai.h"
#include "game/script/functions/rows.h"
#include "tests/drive/played_game.h"

namespace {

// Writes C scripts that make a person, runs them in the test level and watches what becomes of him
// and of the script. For the first test each listed function is wrapped in a small script
// function, and one compiled script calls the one that the globals choose. The test sets FUNCTION
// and ARGUMENT before it adds the script, and reads in EVENTS one bit for each event code that
// came with a person. The other tests check messages to the author, saved games and that a person
// keeps a single script.
enum : u32 { FUNCTION = 1, ARGUMENT = 2, EVENTS = 3 };  // what the scripts share

// Keeps the functions whose name begins with SC_P_ and whose first parameter is an unsigned long,
// the person. Signatures write that type as one word. FUNCTION is looked for anywhere in the
// signature, so part of a name may choose several.
std::vector<std::string> ListFunctions() {
  const char* const only = getenv("FUNCTION");
  std::vector<std::string> found;
  for (const t_SC_Rows& rows :
       {SC_PlayerRows(), SC_PlayerWeaponRows(), SC_PlayerControlRows(), SC_AiRows(), SC_PhysicsRows(), SC_WeaponRows()})
    for (const s_SCR_Row& row : rows)
      if (std::string_view(row.sig).starts_with("SC_P_") && SCR_SigWord(row.sig, 0) == "unsignedlong" &&
          (!only || strstr(row.sig, only)))
        found.push_back(row.sig);
  return found;
}

// The call's records are all zeros, its numbers 0, 1 or the person himself.
std::string WriteCall(const std::string& sig) {
  std::string declared, call = "he";
  for (u32 i = 1; i < SCR_SigCount(sig); i++) {
    std::string type(SCR_SigWord(sig, i));
    const std::string name = FMT_Text("a%d", i);
    call += ", ";
    if (type[0] != '*') {
      call += type == "float" ? "0.5f" : "n";
    } else if (type == "*char") {
      call += "\"g/anims/script anims/wave.anm\"";
    } else {
      type.erase(0, 1);
      if (type == "unsignedlong") type = "unsigned long";
      if (type == "unsignedshort") type = "unsigned short";
      if (type == "void") type = "int";
      declared += type + " " + name + "[64]; ";
      call += name;
    }
  }
  return "{ " + declared + sig.substr(0, sig.find('(')) + "(" + call + "); }";
}

constexpr const char* CREATE = R"(enum { PERSON_INIT = 1, A_SOLDIER = 2 };
    void Create(unsigned long script) {
      unsigned long weapons[2] = {22, 41};
      s_SC_P_RespawnPos place;
      s_SC_P_Create who;
      who.script = script;
      who.kind = A_SOLDIER;
      who.side = 1;
      who.member = 256;
      who.definition = "arv";
      who.head = "hvm_001";
      who.voice = "vb";
      place.pos.x = 3;
      place.pos.y = 3;
      who.start = &place;
      who.weapon_count = 2;
      who.weapons = weapons;
      who.selected_weapon = 22;
      SC_P_Create(&who);
    }
  )";

// Each case passes n to its F, where 2 is exchanged for the person himself while 0 and 1 go
// through as they are. The event's bit is set before the call, so it stays even if the call stops
// the script. An event without a person returns before either.
std::string WriteScript(const std::vector<std::string>& functions) {
  std::string text = CREATE;
  for (size_t i = 0; i < functions.size(); i++)
    text += FMT_Text("void F%d(unsigned long he, unsigned long n) %s\n", i, WriteCall(functions[i]));
  text += R"(int OnEvent(s_GAM_PlScriptEvent *e) {
      unsigned long n = SC_ggi(2);
      if (e->code == PERSON_INIT) Create(e->script);
      if (!e->player) return 1;
      SC_sgi(3, SC_ggi(3) | 1 << e->code);
      if (n == 2) n = e->player;
      switch (SC_ggi(1)) {
  )";
  for (size_t i = 0; i < functions.size(); i++) text += FMT_Text("case %d: F%d(e->player, n); break;\n", i, i);
  return text + "} return 1; }";
}

c_GNT_player* FindSubject() {
  for (c_GNT_player* const player : GNT_players->players)
    if (player->info.script) return player;
  return nullptr;
}

bool IsSubjectInPlay(const c_GNT_player* player) { return player->info.script && GM_CharacterInPlay(player); }

class People : public c_PlayedGame {
 protected:
  static constexpr const char* SCRIPT = "levels\\test\\subject";
  // An ASSERT leaves only the function it stands in, so callers wrap this in
  // ASSERT_NO_FATAL_FAILURE to stop as well. It has to run before the script is added.
  void Compile(const std::string& text) {
    GAM_SCR_DeclareApi();
    std::vector<u8> code;
    ASSERT_STREQ(SCR_CompileText("subject.c", text.c_str(), &code), nullptr);
    const std::string file = FMT_Text("%s.scr", SCRIPT);
    COM_CreateDirForFile(file.c_str());
    fwriteall_safe(file.c_str(), code.data(), code.size());
  }
};

}  // namespace

TEST_F(People, MayBeNamedAtEachOfTheirEvents) {
  const std::vector<std::string> functions = ListFunctions();
  ASSERT_FALSE(functions.empty());
  ASSERT_TRUE(StartLevel());
  ASSERT_NO_FATAL_FAILURE(Compile(WriteScript(functions)));
  for (u32 i = 0; i < functions.size(); i++)
    for (const int argument : {0, 1, 2}) {
      SCOPED_TRACE(functions[i]);
      SC_sgi(FUNCTION, static_cast<int>(i));
      SC_sgi(ARGUMENT, argument);
      SC_sgi(EVENTS, 0);
      ASSERT_TRUE(GM_PL_scripts.Add(SCRIPT, nullptr));
      Frames(8);
      // He is looked up anew before each step, since the function under test may have killed or
      // removed him.
      if (c_GNT_player* const he = FindSubject(); he && he->character) {
        s_GM_pl_hit hit;
        hit.damage = 5;
        he->character->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
      }
      if (c_GNT_player* const he = FindSubject(); he && he->character) he->character->Kill(nullptr, 0, 1000);
      Frames(2);
      if (c_GNT_player* const he = FindSubject()) he->Derespawn();
      Frames(1);
      if (c_GNT_player* const he = FindSubject()) GNT_main.client->RemovePlayer(he, 0);
      Frames(1);
      EXPECT_TRUE(SC_ggi(EVENTS) & 1 << 3) << "he was made";
    }
}

// Only what he is told in play stays in his mind: the author reads which line comes too early.
TEST_F(People, TellWhatIsLostOnThem) {
  ASSERT_TRUE(StartLevel());
  ASSERT_NO_FATAL_FAILURE(Compile(std::string(CREATE) + R"(int OnEvent(s_GAM_PlScriptEvent *e) {
      if (e->code == PERSON_INIT) Create(e->script);
      if (e->code == 3) SC_P_Ai_TeamCmds_Set(e->player, 2);
      if (e->code == 5) SC_P_Ai_TeamCmds_Set(e->player, 1);
      if (e->code == 5) SC_P_AddWeapon(e->player, 777);
      if (e->code == 5) SC_P_GetByEntityName("nobody");
      return 1;
    })"));
  testing::internal::CaptureStdout();
  ASSERT_TRUE(GM_PL_scripts.Add(SCRIPT, nullptr));
  Frames(8);
  const std::string told = testing::internal::GetCapturedStdout();
  EXPECT_NE(told.find("subject.c(23): there is no person in play"), std::string::npos) << told;
  EXPECT_EQ(told.find("subject.c(24)"), std::string::npos) << told;
  EXPECT_NE(told.find("subject.c(25): there is no weapon '777'"), std::string::npos) << told;
  EXPECT_NE(told.find("subject.c(26): there is no person 'nobody'"), std::string::npos) << told;
  ASSERT_TRUE(FindSubject());
  EXPECT_EQ(SC_P_Ai_TeamCmds_Get(FindSubject()), 1u);
}

TEST_F(People, HaveTheirScriptsAndItsTimeAlsoInASavedGame) {
  enum { TICKS = 1, KILLED };
  ASSERT_TRUE(StartLevel());
  ASSERT_NO_FATAL_FAILURE(Compile(std::string(CREATE) + R"(unsigned long g_script;
    int OnEvent(s_GAM_PlScriptEvent *e) {
      if (e->code == PERSON_INIT) g_script = e->script;
      if (e->code == PERSON_INIT || e->code == 11) Create(g_script);
      if (e->code == 8) SC_sgi(2, SC_ggi(2) + 1);
      if (e->code == 10) SC_sgi(1, SC_ggi(1) + 1);
      if (e->code == 10) e->interval = 3;
      return 1;
    })"));
  const auto come = [this](long count) {
    return Until([=] { return std::ranges::count_if(GNT_players->players, IsSubjectInPlay) == count; }, 1);
  };
  ASSERT_TRUE(GM_PL_scripts.Add(SCRIPT, nullptr));
  GM_PL_scripts.scripts.front()->AddMessage(0, 0, 0, nullptr);
  ASSERT_TRUE(come(2));
  Seconds(1);
  ASSERT_EQ(SC_ggi(TICKS), 1);
  ASSERT_TRUE(GAM_SAV_Save("subject.k3g", nullptr) && GAM_SAV_Load("subject.k3g"));
  const float loaded = GNT_game.time;
  ASSERT_TRUE(Until([loaded] { return GNT_game.time > loaded + 0.5f; }));  // it stands still while it settles
  EXPECT_EQ(SC_ggi(TICKS), 1);
  // The script asks for a tick every 3 seconds. About 1 had passed before the save and 0.5 since
  // the load, so the next is due in about 1.5; a count begun anew at the load would need about
  // 2.5.
  EXPECT_TRUE(Until([] { return SC_ggi(TICKS) == 2; }, 2.5f)) << "what has passed counts";

  // The message comes as event 11, which makes a person from g_script, so a third one shows that
  // the script's own variables were loaded too.
  GM_PL_scripts.scripts.front()->AddMessage(0, 0, 0, nullptr);
  EXPECT_TRUE(come(3));
  for (c_GNT_player* const player : GNT_players->players)
    if (IsSubjectInPlay(player)) player->character->Kill(nullptr, 0, 1000);
  // No frame passes between the kills and this line, so event 8 has to reach the script within
  // Kill, also for the two who came from the save.
  EXPECT_EQ(SC_ggi(KILLED), 3);
}

// Both scripts would go on using him, and one of them not hear that he is gone.
TEST_F(People, HaveOneScriptWhateverASaveSays) {
  ASSERT_TRUE(StartLevel());
  ASSERT_NO_FATAL_FAILURE(Compile(std::string(CREATE) + R"(int OnEvent(s_GAM_PlScriptEvent *e) {
      if (e->code == PERSON_INIT) Create(e->script);
      return 1;
    })"));
  ASSERT_TRUE(GM_PL_scripts.Add(SCRIPT, nullptr));
  Frames(8);
  c_GNT_player* const he = FindSubject();
  ASSERT_TRUE(he);
  s_ByteWriter saved;
  GM_PL_scripts.Save(s_SAV_Writer{saved});
  GM_PL_scripts.Release();
  EXPECT_FALSE(he->info.script);
  // The same bytes are read twice, each time from their start, so both scripts claim the same
  // person. Release has cleared his script, so the first one gets him and the second is left with
  // nobody.
  for (int i = 0; i < 2; i++) {
    s_ByteReader in(saved.bytes);
    EXPECT_TRUE(GM_PL_scripts.Load(s_SAV_Reader{in}));
  }
  ASSERT_EQ(GM_PL_scripts.scripts.size(), 2u);
  EXPECT_EQ(GM_PL_scripts.scripts[0]->player, he);
  EXPECT_EQ(GM_PL_scripts.scripts[1]->player, nullptr);
}
