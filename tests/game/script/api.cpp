/*
 * The functions and records that level scripts can use are checked by writing scripts as text,
 * compiling them and running them. The API has to be declared before a script is compiled and
 * bound to it before it runs. Two tests build their scripts from the table of signatures, so a new
 * function is covered without further work. The others compare the records with the first ones and
 * check the numbers that scripts share.
 */
#include "game/script/api.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

#include "engine/script/api.h"
#include "engine/sound/emitters.h"
#include "game/core/script/first_records.h"
#include "game/core/script/globals.h"
#include "game/core/script/load.h"
#include "game/core/script/sc_records.h"

namespace {

// The compiler returns null on success and otherwise its message, which becomes part of the test's
// failure. The result is then 0 instead of a script.
u32 Compile(const std::string& text) {
  std::vector<u8> code;
  const char* wrong = SCR_CompileText("t.c", text.c_str(), &code);
  EXPECT_EQ(wrong, nullptr) << (wrong ? wrong : "");
  return wrong ? 0 : SCR_LoadMem(code.data(), static_cast<u32>(code.size()), "t");
}

}  // namespace

// Each function is called once in a script that the compiler must accept, which also knows every record.
TEST(ScriptApi, EveryFunctionCanBeCalled) {
  GAM_SCR_DeclareApi();
  u32 count = 0;
  const s_SCR_Row* rows = GAM_SCR_GetRows(&count);
  std::set<std::string> signatures;
  // The event's code is 0, so the script returns 5 before the first call: the calls are only
  // compiled, never run.
  std::string text = "int OnEvent(s_GAM_LevelScriptEvent *e) {\n  if (!e->code) return 5;\n";
  for (u32 i = 0; i < count; ++i) {
    const std::string_view sig = rows[i].sig;
    const std::string name(sig.substr(0, sig.find('(')));
    EXPECT_TRUE(signatures.insert(rows[i].sig).second) << rows[i].sig;
    text += "  " + name + "(";
    for (u32 a = 0; a < SCR_SigCount(sig); ++a) {
      const std::string_view word = SCR_SigWord(sig, a);
      // Variable arguments are left out before a comma is written, so the call stays valid. A
      // function taking an int, a float and "..." is called with (1, 1.0f).
      if (word == "...") continue;
      text += a ? ", " : "";
      text += word == "float" ? "1.0f" : word == "int" ? "1" : word == "unsignedlong" ? "e->code" : "NULL";
    }
    text += ");\n";
  }
  const u32 script = Compile(text + "}");
  GAM_SCR_BindApi(script);
  s_GAM_LevelScriptEvent event;
  EXPECT_EQ(SCR_ExecScript(script, &event), 5) << SCR_GetExecError(script);
  SCR_DeleteScript(script);
}

// A field that is called otherwise, or gone, would be 0 for scripts that nobody compiles anew.
TEST(ScriptApi, RecordsKeepWhatTheFirstScriptsKnow) {
  constexpr size_t FIRST_RECORDS = 83;  // with vectors, spheres and boxes
  const s_SCR_Records first = SCR_ReadRecords(GAM_SCR_first_records);
  EXPECT_EQ(first.all.size(), FIRST_RECORDS);
  // For each changed record the bytes that still find their place are added up. If a record of 12
  // bytes lost a field of 4, the sum would be 8 and the test would fail.
  for (const s_SCR_View& record : SCR_FindChanged(first.types, first.all, SCR_ReadRecords(GAM_SCR_records))) {
    u32 kept = 0;
    for (const s_SCR_View::s_Move& move : record.moves) kept += move.bytes;
    EXPECT_EQ(kept, record.script_size) << record.name;
  }
}

// Scripts of user maps may hand over anything, also while there is no level: nothing, numbers out of every range,
// zeros.
TEST(ScriptApi, SenselessArgumentsDoNoHarm) {
  GAM_SCR_DeclareApi();
  u32 count = 0;
  const s_SCR_Row* rows = GAM_SCR_GetRows(&count);
  struct s_Kind {
    const char *number, *real, *address;
  };
  for (const s_Kind& kind : {s_Kind{"0", "0", "NULL"}, {"-1", "-1e30f", "g_room"}, {"77", "0.5f", "g_room"}}) {
    // One script holds a case per function, picked by the event's code, so each call runs by
    // itself. g_room gives functions that write through a pointer some space.
    std::string text = "int g_room[2000]; int OnEvent(s_GAM_LevelScriptEvent *e) { switch (e->code) {\n";
    for (u32 i = 0; i < count; ++i) {
      const std::string_view sig = rows[i].sig;
      text += "case " + std::to_string(i) + ": " + std::string(sig.substr(0, sig.find('('))) + "(";
      for (u32 a = 0; a < SCR_SigCount(sig); ++a) {
        const std::string word(SCR_SigWord(sig, a));
        if (word == "...") continue;
        text += a ? ", " : "";
        if (word[0] == '*' || word[0] == '[') {
          // A pointer's type follows the last * or ]. "*constchar" becomes "(char *)", and
          // "*unsignedlong" becomes "(unsigned long *)", as the signatures have no spaces.
          const std::string name = word.substr(word.find_last_of("*]") + 1);
          const std::string type = name == "constchar" ? "char" : name;
          text += "(" + (type.rfind("unsigned", 0) == 0 ? "unsigned " + type.substr(8) : type) + " *)" + kind.address;
        } else {
          text += word == "float" ? kind.real : kind.number;
        }
      }
      text += "); break;\n";
    }
    const u32 script = Compile(text + "} return 1; }");
    GAM_SCR_BindApi(script);
    for (u32 i = 0; i < count; ++i) {
      SCOPED_TRACE(rows[i].sig);
      s_GAM_LevelScriptEvent event;
      event.code = i;
      // The result is ignored, since a script may well be stopped with an error; what counts is
      // that the program survives the call.
      SCR_ExecScript(script, &event);
    }
    SCR_DeleteScript(script);
  }
  COM_ScrEmitor_ReleaseCheck();
}

TEST(ScriptApi, GlobalsAreSharedByAllScripts) {
  GAM_SCR_DeclareApi();
  // Both sets outlive a single script, so values from earlier tests are cleared first.
  GAM_script_globals.BeginAnew();
  GAM_synchronised_globals.BeginAnew();
  // 4095 is still a valid index, while 4096 lies just beyond and must be ignored. Setting numbers
  // 3 and 4 must not mark them as synchronised; only SC_MP_Gvar_SetSynchro does, which leaves a
  // count of 1.
  const u32 writer = Compile(
      "int OnEvent(s_GAM_LevelScriptEvent *e) { SC_MP_Gvar_SetSynchro(3); SC_sgf(7, 1.0f); SC_sgi(4095, 9);"
      "SC_sgi(3, 2); SC_sgi(4, 2); SC_sgi(4096, 5); SC_MP_Gvar_SetSynchro(4096); return 1; }");
  const u32 reader =
      Compile("int OnEvent(s_GAM_LevelScriptEvent *e) { e->elapsed = SC_ggf(4096); return SC_ggi(7) + SC_ggi(4095); }");
  GAM_SCR_BindApi(writer);
  GAM_SCR_BindApi(reader);
  s_GAM_LevelScriptEvent event;
  EXPECT_EQ(SCR_ExecScript(writer, &event), 1) << SCR_GetExecError(writer);
  // Number 7 was written as the float 1.0 and is read as an int, which gives its bits: 0x3F800000,
  // or 1065353216. The 9 comes from number 4095.
  EXPECT_EQ(SCR_ExecScript(reader, &event), 1065353216 + 9);
  EXPECT_TRUE(GAM_synchronised_globals[3]);
  EXPECT_EQ(GAM_synchronised_globals.count(), 1u);
  GAM_script_globals.BeginAnew();
  EXPECT_EQ(SCR_ExecScript(reader, &event), 0);
  for (const u32 script : {writer, reader}) SCR_DeleteScript(script);
}
