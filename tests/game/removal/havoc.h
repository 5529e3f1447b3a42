// The sample game with scripts that tell the test of each of their events, which may then do what a script may.
#pragma once

#include <fstream>
#include <functional>
#include <map>
#include <regex>
#include <sstream>

#include "engine/scene/search.h"
#include "engine/script/binding.h"
#include "engine/script/script.h"
#include "game/characters/player.h"
#include "game/core/script/failures.h"
#include "game/core/script/first_records.h"
#include "game/core/script/load.h"
#include "game/core/script/sc_records.h"
#include "game/frame/frame.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/level/level.h"
#include "game/net/rules/server_settings.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/script/api.h"
#include "game/script/functions/players.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "tests/drive/multiplayer.h"
#include "tests/drive/played_game.h"

// The numbers are written into the scripts by Telling and come back through Tell, so both sides
// use this order. SCRIPTS is the number of kinds.
enum e_Script : u32 { LEVEL, PERSON, OBJECT, HELPER, OWN_VIEW, OTHER_VIEW, WEAPON, MODE, SCRIPTS };
// Can be the key of a map or set: sorted by script first, then by code.
struct s_Event {
  u32 script = 0, code = 0;
  bool operator<(const s_Event& o) const { return std::pair(script, code) < std::pair(o.script, o.code); }
  bool operator==(const s_Event&) const = default;
};

// Begin comes first, as it starts the program and compiles the scripts; after it Enter plays a
// level or Serve a multiplayer map. From then on each event of a changed script calls the test's
// function.
class c_Havoc : public c_PlayedGame {
 protected:
  // `answer` runs inside each event, before the script's own answer and after it.
  void Begin(std::function<void(s_Event)> answer) {
    ASSERT_TRUE(Start());
    on_event = std::move(answer);
    // Has to come before compiling, since the changed scripts call TST_Tell and the compiler must
    // know it.
    OfferTelling();
    for (const auto& file : std::filesystem::recursive_directory_iterator("data"))
      if (file.path().extension() == ".h" || file.path().extension() == ".c") Copy(file.path());
    for (const std::string& script : scripts) {
      // The result is null on success and otherwise the text of the error, which the test then
      // shows.
      const char* const wrong = SCR_CompileScript("dev\\compiler", (script + ".c").c_str(), (script + ".scr").c_str());
      ASSERT_EQ(wrong, nullptr) << wrong;
    }
  }
  // The function is static and would outlive the test, along with whatever it has captured.
  void TearDown() override { on_event = nullptr; }

  void Enter(const std::string& level) {
    Leave();
    ASSERT_TRUE(GAM_PlayLevel(("levels\\" + level + "\\" + level + ".sco").c_str()));
    Until([] { return GM_LocalCharacter() != nullptr; }, 5);
    Frames(10);
  }

  // Starts a server in this very program, and plays there as one of its players.
  void Serve(const std::string& map, const std::string& mode) {
    // The stream is a temporary, so the file is complete and closed at the end of the statement,
    // before Load reads it.
    std::ofstream(written + "/test.srv") << "[ServerSettings]\nsrv.ip = " << ws::inet_ntoa(ws::htonl(TST_OwnAddress()))
                                         << "\nsrv.respinvulner = 0\n[Map 1]\nmap = " << map << ".ini, " << mode
                                         << "\n";
    s_GM_ServerStart start;
    start.settings = std::make_unique<c_GM_MP_ServerSettings>();
    ASSERT_TRUE(start.settings->Load("test.srv"));
    Leave();
    GM_manager.StartMpServer(&start);
    // A side can be chosen only once the player has got a number from the server and the level is
    // loaded.
    ASSERT_TRUE(Until([] { return GM_LocalPlayer() && GM_LocalPlayer()->id && !GAM_IsLevelLoading(); }));
    GM_menus.CloseLimbo();
    const s_MSG_SideClassRequest r = TST_SideRequest(GM_LocalPlayer()->id, 0);
    GNT_main.client->RequestSideClass(r.side, r.class_index, r.equipment, r.group);
    Until([] { return GM_CharacterInPlay(GM_LocalPlayer()) != nullptr; });
  }
  void Leave() {
    GM_manager.EndGame();
    GM_menus.CloseMain();  // it would take the player's keys
  }

  // Writes a script like the game's own ones, with the words of the sample game.
  void Write(const std::string& script, const std::string& text) {
    std::filesystem::create_directories(std::filesystem::path(written + "/" + script).parent_path());
    // The file is written under its name with slashes, while the name kept for the compiler has
    // backslashes. Begin compiles what is collected in scripts.
    std::ofstream(written + "/" + script + ".c") << Telling(text);
    std::string name = script;
    std::replace(name.begin(), name.end(), '/', '\\');
    scripts.push_back(name);
  }

 private:
  // Static because Tell is called from a script, without an object of this class.
  static inline std::function<void(s_Event)> on_event;

  // To the functions of the game comes one by which its scripts tell the test.
  static void OfferTelling() {
    // Built once and kept for the whole run, since the script system is given pointers into it.
    // The game's own functions come first and in their order, with the new one behind them.
    static const std::vector<s_SCR_Row> all = [] {
      u32 count = 0;
      const s_SCR_Row* const rows = GAM_SCR_GetRows(&count);
      std::vector<s_SCR_Row> more(rows, rows + count);
      more.push_back(SCR_ROW("TST_Tell(int,int)void", Tell));
      return more;
    }();
    SCR_SetApi({all, GAM_SCR_records, GAM_SCR_first_records, "dev\\compiler", GAM_SCR_TellFault});
    GAM_SCR_UseRows(all.data(), static_cast<u32>(all.size()));
  }
  static void Tell(int script, int code) {
    // Between tests no function is set, and a script that still runs then tells nobody.
    if (on_event) on_event({static_cast<u32>(script), static_cast<u32>(code)});
  }

  void Copy(const std::filesystem::path& path) {
    std::stringstream text;
    text << std::ifstream(path).rdbuf();
    const std::string name = std::filesystem::relative(path, "data").string();
    // Scripts are changed by Write, which adds the ending again: "a/b.c" is passed on as "a/b".
    // Headers are copied as they are.
    if (path.extension() == ".c") return Write(name.substr(0, name.size() - 2), text.str());
    std::filesystem::create_directories(std::filesystem::path(written + "/" + name).parent_path());
    std::ofstream(written + "/" + name) << text.str();
  }

  // Renames the script's OnEvent to OwnAnswer and puts a new OnEvent behind it, which tells the
  // test, calls the old one and tells again. For s_GM_MP_ModeEvent both calls become TST_Tell(7,
  // code).
  static std::string Telling(const std::string& text) {
    static const std::map<std::string, e_Script> kinds = {
        {"s_GAM_LevelScriptEvent", LEVEL},   {"s_GAM_PlScriptEvent", PERSON}, {"s_GAM_ObjScriptEvent", OBJECT},
        {"s_GAM_ScriptHelperEvent", HELPER}, {"s_SC_Fpvscr_info", OWN_VIEW},  {"s_SC_3pvscr_info", OTHER_VIEW},
        {"s_SC_Weapscr_info", WEAPON},       {"s_GM_MP_ModeEvent", MODE},
    };
    std::smatch entry;
    // A script without this entry, such as one that is only included by others, stays unchanged.
    if (!std::regex_search(text, entry, std::regex("int OnEvent\\((\\w+) ?\\*"))) return text;
    // A record that is not in the table makes at() throw, so a new kind of script has to be added
    // there and to e_Script.
    const std::string record = entry[1], tell = "TST_Tell(" + std::to_string(kinds.at(record)) + ", code);\n";
    // The code is copied before OwnAnswer runs, so both calls tell the same number even if the
    // script changes its record.
    return std::regex_replace(text, std::regex("int OnEvent\\("), "int OwnAnswer(") + "\nint OnEvent(" + record +
           " *e) {\n  int answer, code = e->code;\n  " + tell + "  answer = OwnAnswer(e);\n  " + tell +
           "  return answer;\n}\n";
  }

  std::vector<std::string> scripts;
};
