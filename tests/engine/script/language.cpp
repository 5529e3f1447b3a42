#include "tests/engine/script/helpers.h"

// Several cases fix what C leaves open. Locals without a start value are zero each time their
// block begins, so `fresh` is 5 in all three rounds and the sum is 15. Shifting -16 to the right
// keeps the sign and gives -8. A float too large for a whole number stops at the limit, so 1e30
// becomes 0x7fffffff. A plain char has a sign, so 200 turns into -56.
TEST(ScriptLanguage, Computes) {
  // One program for each case. Where several things are tested at once, each has its own digit or
  // bit in the answer, so a wrong number points to the part that failed.
  struct s_Case {
    // These statements stand in the entry behind the three start values. They can use the macros,
    // records, globals and functions that are declared before it.
    const char* body;
    // Traced for the switch in a loop from 0 to 8: 1 falls through and adds 11, 2 adds 10, 4 and 5
    // add 100 each and go on with the loop, 7 adds 1000, and 0, 3, 6 and 8 add 10000 each.
    // Together this is 41221. For the wide text "h\200" the byte 0x80 is read as the euro sign,
    // 0x20ac, while "Tür" takes 5 bytes as a plain text, since its ü has two.
    int answer;
  };
  // The body of the entry; `one` and so on keep the compiler from working everything out beforehand.
  const s_Case cases[] = {
      {"return one + 2 * three - ten / three % 2;", 6},
      {"return -ten / three * 100 + -ten % three;", -301},
      {"unsigned long big = 0xfffffff0; return (big / three > 0x50000000) + (big > 5) * 2 + ((int)big < 5) * 4;", 7},
      {"return (ten << 3 | one) ^ 0xf & ~three;", (10 << 3 | 1) ^ (0xf & ~3)},
      {"return -16 >> one;", -8},
      {"return (unsigned long)-16 >> 28;", 15},
      {"char c = 200; unsigned char u = 200; short s = 40000; return c + u + (s < 0);", -56 + 200 + 1},
      {"float f = ten; f /= 4; return f * 100;", 250},
      {"float f = -2.75f; return (int)f * 10 + (f < -2.5f) + (f != f);", -19},
      {"float zero = 0; float nan = zero / zero; return (nan == nan) + (nan < 1) * 2 + !(nan >= 1) * 4 + (nan != nan) "
       "* 8;",
       12},
      {"return !-0.0f + (-0.0f ? 2 : 4) + (one && -0.0f) * 8;", 5},
      {"float huge = 1e30f; return (int)huge == 0x7fffffff && (unsigned long)-huge == 0x80000000;", 1},
      {"int i = 5; int a = i++ + 10; int b = ++i; return a * 100 + b * 10 + i--;", 1577},
      {"int i = 3; i += i * 2; i <<= 1; i -= 4; i |= 1; return i;", 15},
      {"return ten > 5 ? three == 3 ? 7 : 8 : 9;", 7},
      {"return (one && ten) + (one && 0) + (0 || three) * 2;", 3},
      {"int n = 0; one || n++; one && n++; 0 && n++; return n;", 1},
      {"int a, b; a = b = ten; return a + b, a - b + 1;", 1},
      {"int i, s = 0; for (i = 0; i < 10; i++) { if (i == 3) continue; if (i == 7) break; s += i; } return s;", 18},
      {"int i = 10, n = 0; do { n++; } while (--i > 5); while (i--) n += 100; return n;", 505},
      {"int i, s = 0; for (i = 0; i < 10; i += 3) s += i; return s;", 18},
      {"int i, n = 0; for (i = 0; i < ten - i; i++) n++; return n;", 5},
      {"int n = 0; for (;;) { if (++n > 20) break; } return n;", 21},
      {"int i, j, n = 0; for (i = 0; i < 4; i++) for (j = i; j < 4; j++) n += i * j; return n;", 25},
      {"int i, n = 0; for (i = 0; i < 9; i++) switch (i) { case 1: n += 1; case 2: n += 10; break; case 4: case 5: n "
       "+= 100; "
       "continue; case 7: n += 1000; break; default: n += 10000; } return n;",
       41221},
      {"switch (ten) { case 1000000: return 1; case -5: return 2; case 10: return 3; } return 4;", 3},
      {"int a[4] = {1, 2, 3}; int *p = a + 1; *p = 20; p[1] += 5; return a[0] + a[1] + a[2] + a[3] + (int)(&a[3] - p);",
       31},
      {"int m[3][2] = {{1, 2}, {3, 4}, {5, 6}}; int i = 2; return m[i][1] * 10 + m[one][0];", 63},
      {"short s[3]; unsigned char b[3]; int i; for (i = 0; i < 3; i++) { s[i] = -i; b[i] = -i; } return s[2] + b[2];",
       252},
      {"char t[] = \"abc\" \"\\x41\\n\"; return sizeof(t) * 1000 + t[3];", 6065},
      {"unsigned short w[8] = L\"h\\200\"; return w[0] * 10000 + w[1];", 1040000 + 0x20ac},
      {"unsigned short w[8] = L\"Tür\"; char t[] = \"Tür\"; return w[1] * 10 + sizeof(t);", 2520 + 5},
      {"struct pair p = {5, {1, 2, 3}}, q; q = p; q.v.y = 9; return q.v.y * 100 + p.v.y * 10 + q.id;", 925},
      {"struct pair p = {7}, *r = &p; r->v.z = 2.5f; (*r).id++; return r->v.z * 10 + p.id;", 33},
      {"return Twice(Make(4)).id + Sum(Make(10).v);", 8 + 63},
      {"struct pair a[2]; a[one] = Make(3); return a[1].id * 10 + a[0].id;", 30},
      {"return Even(10) * 10 + Even(7);", 10},
      {"int x = 1; { int x = 2; x++; } return x;", 1},
      {"int i, s = 0; for (i = 0; i < 3; i++) { int fresh; fresh += 5; s += fresh; } return s;", 15},
      {"g_list[2] = 4; g_half = g_list[2] + 0.5f; return g_half * 10 + g_list[0] + k_steps[1];", 45 + 11 + 6},
      {"int n = 5; int *p = &n; int **pp = &p; **pp = 8; return n;", 8},
      {"int a[2]; int *p = a; *p++ = 3; *p = 4; return a[0] * 10 + a[1] + (p == a + 1) * 100 + (p != NULL) * 1000;",
       1134},
      {"return SIZE + LAST + sizeof(struct pair) + sizeof(c_BoxOriented);", 12 + 8 + 16 + 60},
      {"g_count++; g_byte += 250; g_byte += 10; return g_count * 100 + g_byte;", 104},
      {"return (char)(ten + 250) + (unsigned char)(ten + 250);", 8},
      {"int i = 2; i = i++ > 1 ? i * 10 : 0; return i;", 30},
      {"return 'a' + '\\0' + 010 + 0x10;", 97 + 8 + 16},
      {"const char *t = \"xyz\"; int n = 0; while (*t++) n++; return n;", 3},
  };
  // The text behind #else is no code at all and must be passed over unread. Even calls Odd before
  // it is declared, so functions must be known whatever their order. The pair has a number and a
  // vector, 16 bytes, which lets the cases pass and return records by value.
  const std::string before =
      std::string(EVENT) +
      "#define SIZE (3 * 4)\n"
      "#ifdef SIZE\nenum { FIRST = 7, LAST };\n#else\nnonsense here\n#endif\n"
      "struct pair { int id; c_Vector3 v; };\n"
      "int g_list[3] = {11, 12}; float g_half; int g_count; unsigned char g_byte;\n"
      "const int k_steps[] = {5, 6, 7};\n"
      "float Sum(c_Vector3 v) { v.x += 0; return v.x + v.y + v.z; }\n"
      "struct pair Make(int n) { struct pair p; p.id = n; p.v.x = n * 2; p.v.y = n * 3; p.v.z = n + 3; return p; }\n"
      "struct pair Twice(struct pair p) { p.id *= 2; return p; }\n"
      "int Even(int n) { return n == 0 ? 1 : Odd(n - 1); }\n"
      "BOOL Odd(int n) { return n == 0 ? FALSE : Even(n - 1); }\n"
      "int OnEvent(struct event *e) { int one = 1, three = 3, ten = 10;\n";
  for (const s_Case& c : cases) {
    // A new load for each case gives fresh globals: g_byte starts at 0, and 250 + 10 wraps to 4.
    // The line behind the body uses all three locals, also where the case itself leaves some of
    // them out.
    const u32 h = Load(before + c.body + "\n one + three + ten; }");
    s_TestEvent event;
    EXPECT_EQ(SCR_ExecScript(h, &event), c.answer) << c.body;
    // An answer of 0 could also come from a failed run, so the text of the failure is checked as
    // well.
    EXPECT_STREQ(SCR_GetExecError(h), "") << c.body;
    SCR_DeleteScript(h);
  }
}

TEST(ScriptLanguage, ReachesEntriesOfGlobalArrays) {
  // With e->a = 0, i is 1 and p points to g[1]. That becomes 2 + 8 = 10, is copied to g[3] and
  // then raised to 11. The copy in parts[2] holds -2 and 5, and i becomes g[3], which is 10. So 11
  // * 1000 + 10 * 10 - 2 + 5 is 11103.
  EXPECT_EQ(RunText("struct s { char c; short h; }; struct s parts[4]; int g[6] = {1, 2, 3}; const int k[2] = {7, 8};"
                    "int OnEvent(event *e) { int i = e->a + 1, *p = &g[i]; g[i] += k[i]; (g + 2)[i] = g[i]++;"
                    "parts[i].h = -2; parts[i].c = 5; parts[i + 1] = parts[i]; i = g[i + 2];"
                    "return *p * 1000 + i * 10 + parts[e->a + 2].h + parts[e->a + 2].c; }"),
            11103);
}

// Longer than what the compiler knows of a single number.
TEST(ScriptLanguage, ZeroInBracketsIsAllZeros) {
  // Two records of 301 numbers each, once global and once local. The one start value stands for
  // the first number, and `last` of the second record is the one farthest from it.
  EXPECT_EQ(RunText("struct s { int list[300], last; }; struct s g[2] = {0};"
                    "int OnEvent(event *e) { struct s own[2] = {0}; int i, any = g[1].last | own[1].last;"
                    "for (i = 0; i < 300; i++) any |= g[0].list[i] | own[0].list[i]; return any; }"),
            0);
}

// The column is counted from 1 and points to the word that is wrong. In "int OnEvent(event *e) {
// return nothing; }" the unknown name begins at 32, so the message starts with t.c(2,32).
TEST(ScriptLanguage, NamesFileLineAndColumnOfErrors) {
  struct s_Case {
    const char* text;
    // Only a part of the message, searched for anywhere in it. The first case also holds the line
    // of the source and the mark below it, so their form is fixed there.
    const char* error;
  };
  // A block or a #ifdef without an end is told where it begins and not at the end of the file,
  // where nobody could see which one is meant.
  const s_Case cases[] = {
      {"int OnEvent(event *e) {\n  return e->speed;\n}",
       "t.c(3,13): 'event' has no field 'speed'\n      return e->speed;\n                ^\n"},
      {"int OnEvent(event *e) { return nothing; }", "t.c(2,32): unknown name 'nothing'"},
      {"int OnEvent(event *e) { int i = 1 return i; }", "t.c(2,35): ';' is missing here"},
      {"int OnEvent(event *e) { char *t = e; }",
       "t.c(2,35): this needs 'char*', not 'event*': write a cast if you mean it"},
      {"int OnEvent(event *e) { return Helper(1, 2); } int Helper(int a) { return a; }",
       "t.c(2,32): 'Helper' takes 1 argument, not 2"},
      {"int OnEvent(event *e) { \"abc\" = 0; }", "cannot be changed as a whole"},
      {"const int k = 5; int OnEvent(event *e) { k = 6; }", "t.c(2,44): this is constant"},
      {"int OnEvent(event *e) { return 1 / 0; }", "t.c(2,34): division by zero"},
      {"int OnEvent(event *e) { break; }", "t.c(2,25): 'break' outside of a loop"},
      {"int OnEvent(event *e) { switch (1) { case 1: case 1: ; } }", "this case exists already"},
      {"int a; float a; int OnEvent(event *e) { }", "t.c(2,14): 'a' exists already"},
      {"int a = 0x; int OnEvent(event *e) { }", "t.c(2,9): '0x' is no number"},
      {"int a = 1 +; int OnEvent(event *e) { }", "t.c(2,12): a value is missing here"},
      {"char a[4]; char b[4] = a; int OnEvent(event *e) { }", "t.c(2,24): a start value must be known"},
      {"struct event a[2] = {5}; int OnEvent(event *e) { }", "t.c(2,22): this needs 'event', not 'int'"},
      {"#include \"gone.h\"\nint OnEvent(event *e) { }", "t.c(2,10): file 'gone.h' not found"},
      {"int OnEvent(event *e) { ", "t.c(2,23): the block that begins here has no end"},
      {"int Event(event *e) { }", "the entry 'int OnEvent(record *event)' is missing"},
      {"int OnEvent(event *e) { char t = '\\q'; }", "unknown '\\q' in a text"},
      {"int OnEvent(event *e) { goto x; }", "there is no goto"},
      {"int OnEvent(event *e) { for (int i = 0, i < 3, i++) ; }", "t.c(2,30): a 'for' has three parts"},
      {"int OnEvent(event *e) { unsigned short *t = \"Use it\"; }", "is written L\"...\""},
      {"#ifdef X\nint OnEvent(event *e) { }", "t.c(2,2): #endif is missing"},
      {"int g[3000000]; int OnEvent(event *e) { }", "an array cannot have 3000000 entries"},
  };
  for (const s_Case& c : cases) {
    std::vector<u8> code;
    const char* errors = SCR_CompileText("t.c", (EVENT + std::string(c.text)).c_str(), &code);
    // Ends the test at once, because the next line makes a string of the pointer and must not do
    // so with null.
    ASSERT_NE(errors, nullptr) << c.text;
    EXPECT_NE(std::string(errors).find(c.error), std::string::npos) << errors;
  }
}

// One mistake each in a script that is right otherwise: nothing else may be told, and that in the line of the mistake.
TEST(ScriptLanguage, AnswersOneMistakeWithOneError) {
  const std::string right =
      "enum { OPEN = 1, SHUT };\n"
      "int g_state, g_times;\n"
      "void Set(int state) {\n"
      "  int i;\n"
      "  for (i = 0; i < 2; i++) {\n"
      "    if (state == OPEN)\n"
      "      g_times++;\n"
      "    else\n"
      "      g_times = 0;\n"
      "  }\n"
      "  g_state = state;\n"
      "}\n"
      "int OnEvent(event *e) {\n"
      "  switch (e->code) {\n"
      "    case 1: Set(OPEN); break;\n"
      "    case 2: Set(SHUT); break;\n"
      "  }\n"
      "  return g_state + g_times;\n"
      "}\n";
  struct s_Case {
    // The first occurrence of `part` is replaced by `wrong`. So `part` has to be long enough to
    // hit the right place: "g_times;\n}\n" fits only the end of the entry.
    const char *part, *wrong, *error;
  };
  // Words that are nearly right come with a proposal. Missing brackets are the hard cases, since
  // all that follows seems wrong too, and still only the one cause may be told.
  const s_Case cases[] = {
      {"i++) {", "i++)", "t.c(6,26): '{' is missing here"},
      {"  }\n  g_state =", "  g_state =", "t.c(6,27): the block that begins here has no end"},
      {"g_times;\n}\n", "g_times;\n", "t.c(14,23): the block that begins here has no end"},
      {"state == OPEN", "stat == OPEN", "t.c(7,9): unknown name 'stat'; did you mean 'state'?"},
      {"int g_state, g_times", "int g_times", "t.c(12,3): unknown name 'g_state'"},
      {"g_times = 0;", "g_times = 0", "t.c(10,18): ';' is missing here"},
      {"    else", "    esle", "t.c(9,5): unknown word 'esle'; did you mean 'else'?"},
      {"  int i;", "  itn i;", "t.c(5,3): unknown type 'itn'; did you mean 'int'?"},
      {"void Set(int state)", "void Set(int state", "')' is missing here"},
      {"Set(SHUT)", "Set(SHUT))", "t.c(17,22): this ')' closes nothing"},
      {"e->code)", "e->cod)", "t.c(15,14): 'event' has no field 'cod'; did you mean 'code'?"},
      {"(event *e) {", "(event e) {", "t.c(14,5): the entry must be 'int OnEvent(record *event)'"},
      {"(event *e) {", "(event *e) (", "t.c(14,23): '{' belongs here"},
      {"(state ==", "((state ==", "t.c(7,24): ')' is missing here"},
      {"void Set(int", "void Setint", "t.c(4,18): this ')' closes nothing"},
      {"int OnEvent", "int OnEvnt", "t.c(14,5): the entry 'int OnEvent(record *event)' is missing"},
  };
  for (const s_Case& c : cases) {
    std::string text = right;
    // A `part` that does not occur in the text makes replace throw, so a case that no longer fits
    // cannot pass unnoticed.
    text.replace(text.find(c.part), strlen(c.part), c.wrong);
    std::vector<u8> code;
    const char* found = SCR_CompileText("t.c", (EVENT + text).c_str(), &code);
    ASSERT_NE(found, nullptr) << c.wrong;
    const std::string errors = found;
    EXPECT_NE(errors.find(c.error), errors.npos) << errors;
    // The first message begins at position 0. The search starts behind it, so a find would be a
    // second error.
    EXPECT_EQ(errors.find("t.c(", 1), errors.npos) << errors;
  }
}

TEST(ScriptLanguage, GoesOnBehindAnErrorAndStopsAtTwenty) {
  std::string text = std::string(EVENT) + "int OnEvent(event *e) {\n";
  // Thirty lines, each with another unknown name. Different names are needed, so that each line
  // brings an error of its own.
  for (int i = 0; i < 30; ++i) text += "  x" + std::to_string(i) + " = 1;\n";
  std::vector<u8> code;
  const std::string errors = SCR_CompileText("t.c", (text + "}").c_str(), &code);
  size_t lines = 0;
  // Going on one character behind each find counts every message once and ends when none is left.
  for (size_t at = errors.find("unknown name"); at != errors.npos; at = errors.find("unknown name", at + 1)) ++lines;
  EXPECT_EQ(lines, 20u);
  EXPECT_NE(errors.find("t.c(4,3): unknown name 'x1'"), errors.npos);
}

TEST(ScriptLanguage, WarnsOnce) {
  // Asking also empties the store, so warnings of earlier compilations cannot be taken for those
  // of this text.
  SCR_ReturnWarnings();
  // Three doubtful spots in one text that still compiles. Half returns only when n is not 0,
  // `spare` is never read, and the comparison has no use for its result.
  Compiled(std::string(EVENT) +
           "int Half(int n) { if (n) return n / 2; }\nint OnEvent(event *e) { int spare; e->a == 5; return 1; }");
  const char* warnings = SCR_ReturnWarnings();
  ASSERT_NE(warnings, nullptr);
  const std::string text = warnings;
  EXPECT_NE(text.find("'spare' is never used"), text.npos) << text;
  EXPECT_NE(text.find("this does nothing"), text.npos) << text;
  EXPECT_NE(text.find("'Half' can end without return"), text.npos) << text;
  // The first call took the warnings away, so a second one finds nothing and gives null.
  EXPECT_EQ(SCR_ReturnWarnings(), nullptr);
}

TEST(ScriptLanguage, WarnsOfWhatIsHardlyMeant) {
  // There is no function behind the row, since these texts are compiled but never run. The
  // signature is enough for the check of the values against the format.
  static const s_SCR_Row rows[] = {{"Log(unsignedlong,*char,...)void", nullptr, nullptr}};
  SCR_SetApi({.rows = rows});
  // The second text is a part of the expected warning, or null where there must be none. The last
  // case shows what is allowed: the address just behind an array, a width such as %5.2f, and %%,
  // which takes no value. In contrast, writing to list[4] is warned of.
  const std::pair<const char*, const char*> cases[] = {
      {"while (e->a = 5) break;", "'==' compares"},
      {"if (e->a); e->a = 1;", "the 'if' decides nothing"},
      {"char *name = \"b\"; if (name == \"a\") e->a = 1;", "strcmp compares texts"},
      {"int list[4]; list[0] = 1; list[4] = list[0];", "entry 4 of an array that has 0 to 3"},
      {"Log(1, \"%d of %d\", 5);", "a value is missing for a '%'"},
      {"Log(1, \"%s\", 5);", "'%s' needs a text, not a whole number"},
      {"Log(1, \"100 %% of %.1f\", 5.0f, 6);", "the text has no '%' for this value"},
      {"int list[4], *end = &list[4]; Log(1, \"%s %5.2f %u %%\", \"a\", 1.5f, end - list);", nullptr},
  };
  for (const auto& [body, warning] : cases) {
    SCR_ReturnWarnings();
    // The text begins with the three bytes of a UTF-8 byte order mark, which the compiler has to
    // pass over.
    Compiled("\xef\xbb\xbf" + std::string(EVENT) + "int OnEvent(event *e) { " + body + " return e->a; }");
    const char* found = SCR_ReturnWarnings();
    // Without warnings the call gives null, which becomes an empty text here so that both branches
    // can compare.
    const std::string text = found ? found : "";
    if (warning)
      EXPECT_NE(text.find(warning), text.npos) << body << text;
    else
      EXPECT_EQ(text, "") << body;
  }
  SCR_SetApi({});
}

TEST(ScriptLanguage, DeepTextsAreRefused) {
  // Each part opens something that the next one goes deeper into or continues. A compiler that
  // calls itself for each level would use up its stack after 100000 of them.
  for (const char* part : {"(", "-", "{", "!", "if (1) ", "1 ? 1 : ", "a[", "1, ", "x = ", "else "}) {
    std::string text = std::string(EVENT) + "int OnEvent(event *e) { int x, a[2]; ";
    for (int i = 0; i < 100000; ++i) text += part;
    std::vector<u8> code;
    // None of these texts is complete, so an error is due in any case. What counts is that the
    // compiler comes back with one instead of breaking down.
    EXPECT_NE(SCR_CompileText("t.c", text.c_str(), &code), nullptr) << part;
  }
}
