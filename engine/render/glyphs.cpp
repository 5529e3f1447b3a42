/*
 * Draws letters and signs as pen strokes into small cells of coverage bytes and keeps the finished
 * cells for later calls. A character code is looked up in tables of looks; a look is either a run
 * of points on a coarse grid or a base letter, and marks may follow both. On the first request for
 * a size and code, the look is split into body and marks, each is fitted to its part of the cell,
 * and every segment is painted by its distance to the pixel centres. Codes without a look share
 * one box.
 */
#include "engine/render/glyphs.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <span>
#include <string_view>
#include <utility>

#include "base/codepage.h"

namespace {

constexpr size_t KEPT_SIZES = 24;
// Goes from (0, 0) to (4, 0), (4, 6), (0, 6) and back: a closed frame from the top of capitals
// down to the base line. The tables also use it as filler for codes in their range that have no
// look of their own.
constexpr const char* BOX = "0040460600";  // every other code

// Each pair of digits is a point: column 0..4, row 0..8 (0 top of capitals, 2 top of small letters, 6 base line,
// 8 lowest). Blanks lift the pen.
constexpr u32 FIRST = 32;
// The place in the list is the character code less FIRST, so the order matters: 'A' is entry 65 -
// 32 = 33. Its look goes up from (0, 6) to (0, 2), over the peak at (2, 0) and down the other
// side, then after the blank draws the bar from (0, 4) to (4, 4). Other tables reuse these entries
// as base letters.
constexpr const char* STROKES[] = {
    "",                                     // blank
    "2024 2626",                            // !
    "1012 3032",                            // "
    "1115 3135 0242 0444",                  // #
    "4111021333443505 2026",                // $
    "0010110100 3545463635 4006",           // %
    "4612112031320405162644",               // &
    "2022",                                 // '
    "30121436",                             // (
    "10323416",                             // )
    "2125 0244 0442",                       // *
    "2125 0343",                            // +
    "2617",                                 // ,
    "1333",                                 // -
    "2626",                                 // .
    "4006",                                 // /
    "103041453616050110",                   // 0
    "112026 1636",                          // 1
    "01103041420646",                       // 2
    "01103041423323 334445361605",          // 3
    "36300444",                             // 4
    "400002324345361605",                   // 5
    "4130100105163645443303",               // 6
    "004016",                               // 7
    "103041423313020110 1304051636454433",  // 8
    "0516364541301001021343",               // 9
    "2323 2626",                            // :
    "2323 2617",                            // ;
    "410345",                               // <
    "0242 0444",                            // =
    "014305",                               // >
    "01103041422324 2626",                  // ?
    "4616050110304144242242",               // @
    "0602204246 0444",                      // A
    "003041423303 334445360600",            // B
    "4130100105163645",                     // C
    "00304145360600",                       // D
    "40000646 0333",                        // E
    "400006 0333",                          // F
    "41301001051636454323",                 // G
    "0006 4046 0343",                       // H
    "1030 2026 1636",                       // I
    "4045361605",                           // J
    "0006 4004 1346",                       // K
    "000646",                               // L
    "0600234046",                           // M
    "06004640",                             // N
    "103041453616050110",                   // O
    "06003041423303",                       // P
    "103041453616050110 2446",              // Q
    "06003041423303 2346",                  // R
    "413010010213334445361605",             // S
    "0040 2026",                            // T
    "000516364540",                         // U
    "002640",                               // V
    "0016233640",                           // W
    "0046 4006",                            // X
    "002340 2326",                          // Y
    "00400646",                             // Z
    "30101636",                             // [
    "0046",                                 // backslash
    "10303616",                             // ]
    "022042",                               // ^
    "0747",                                 // _
    "1021",                                 // `
    "12324346 441405163645",                // a
    "00063645433202",                       // b
    "4332120305163645",                     // c
    "40461605031242",                       // d
    "044443321203051646",                   // e
    "40302126 0242",                        // f
    "42473818 421203051646",                // g
    "0006 02324346",                        // h
    "122226 1636 2020",                     // i
    "2232372818 3030",                      // j
    "0006 420446",                          // k
    "102026 1636",                          // l
    "0602122326 23324346",                  // m
    "0602324346",                           // n
    "123243453616050312",                   // o
    "08023243453606",                       // p
    "48421203051646",                       // q
    "0602 042242",                          // r
    "4212031434453606",                     // s
    "20253646 0242",                        // t
    "020516364542 4246",                    // u
    "022642",                               // v
    "0216243642",                           // w
    "0246 4206",                            // x
    "0226 4218",                            // y
    "02420646",                             // z
    "30212213242536",                       // {
    "2027",                                 // |
    "10212233242516",                       // }
    "04133443",                             // ~
};

// What stands over, under or beside a letter.
struct s_Mark {
  char name;
  // Uses the same points as a letter. High marks keep to rows 0 and 1, which lie free above a
  // small letter that starts at row 2.
  const char* strokes;
};
constexpr s_Mark MARKS[] = {
    {'`', "1021"},   {'\'', "3021"},    {'^', "112031"}, {'~', "01103140"}, {':', "1010 3030"}, {'o', "1030311110"},
    {'v', "102130"}, {'u', "10113130"}, {'-', "1030"},   {'.', "2020"},     {'"', "2011 4031"}, {',', "262718"},
    {';', "362738"}, {'|', "4041"},     {'!', "2828"},   {'?', "103021"},   {'+', "435352"}};
// Marks below or beside a letter need no room above it, so they do not push a capital down. The
// tick '|' is one of them although it runs from row 0 to row 1, for it stands at column 4. The
// horn is listed too but gets a grid of its own on tall letters.
constexpr char HORN = '+', LOW_MARKS[] = ",;|!+";  // these leave the letter as it is

// A letter, or strokes of its own, and its marks.
constexpr const char* LATIN[] = {"",
                                 "2222 2428",
                                 "4332120305163645 2127",
                                 "4130201116 0646 0333",
                                 "1232341412 0112 4132 0514 4534",
                                 "002340 2326 0343 0545",
                                 "2022 2527",
                                 "4130100143 0346371706",
                                 "1010 3030",
                                 "103041453616050110 32121434",
                                 "103033131232",
                                 "221324 423344",
                                 "034345",
                                 "1333",
                                 "103041453616050110 1512323313 2335",
                                 "0040",
                                 "1030321210",
                                 "2125 0343 0646",
                                 "1030311333",
                                 "10303313 2232",
                                 "3021",
                                 "0208 0516364542 4246",
                                 "46401001021343 3036",
                                 "2323",
                                 "262718",
                                 "112023 1333",
                                 "1030331310",
                                 "021304 223324",
                                 "0002 4006 343545 4446",
                                 "0002 4006 34443646",
                                 "00101202 0111 4006 343545 4446",
                                 "2222 24250607183847",
                                 "A`",
                                 "A'",
                                 "A^",
                                 "A~",
                                 "A:",
                                 "Ao",
                                 "062040 202646 1333",
                                 "C,",
                                 "E`",
                                 "E'",
                                 "E^",
                                 "E:",
                                 "I`",
                                 "I'",
                                 "I^",
                                 "I:",
                                 "00304145360600 0323",
                                 "N~",
                                 "O`",
                                 "O'",
                                 "O^",
                                 "O~",
                                 "O:",
                                 "1234 1432",
                                 "103041453616050110 4006",
                                 "U`",
                                 "U'",
                                 "U^",
                                 "U:",
                                 "Y'",
                                 "0006 013142443505",
                                 "0601103041322344453626",
                                 "a`",
                                 "a'",
                                 "a^",
                                 "a~",
                                 "a:",
                                 "ao",
                                 "0212232516051424 2444433223 253646",
                                 "c,",
                                 "e`",
                                 "e'",
                                 "e^",
                                 "e:",
                                 "i`",
                                 "i'",
                                 "i^",
                                 "i:",
                                 "104345361605041343 3011",
                                 "n~",
                                 "o`",
                                 "o'",
                                 "o^",
                                 "o~",
                                 "o:",
                                 "0343 2121 2525",
                                 "123243453616050312 4206",
                                 "u`",
                                 "u'",
                                 "u^",
                                 "u:",
                                 "y'",
                                 "0008 023243453606",
                                 "y:",
                                 "A-",
                                 "a-",
                                 "Au",
                                 "au",
                                 "A;",
                                 "a;",
                                 "C'",
                                 "c'",
                                 "C^",
                                 "c^",
                                 "C.",
                                 "c.",
                                 "Cv",
                                 "cv",
                                 "Dv",
                                 "dv",
                                 "00304145360600 0323",
                                 "40461605031242 2141",
                                 "E-",
                                 "e-",
                                 "Eu",
                                 "eu",
                                 "E.",
                                 "e.",
                                 "E;",
                                 "e;",
                                 "Ev",
                                 "ev",
                                 "G^",
                                 "g^",
                                 "Gu",
                                 "gu",
                                 "G.",
                                 "g.",
                                 "G,",
                                 "g'",
                                 "H^",
                                 "h^",
                                 "0006 4046 0343 0141",
                                 "0006 02324346 0121",
                                 "I~",
                                 "i~",
                                 "I-",
                                 "i-",
                                 "Iu",
                                 "iu",
                                 "I;",
                                 "i;",
                                 "I.",
                                 "122226 1636",
                                 "0006 4045362625",
                                 "0206 0000 424738 4040",
                                 "J^",
                                 "j^",
                                 "K,",
                                 "k,",
                                 "0206 420446",
                                 "L'",
                                 "l'",
                                 "L,",
                                 "l,",
                                 "L|",
                                 "l|",
                                 "000646 3333",
                                 "102026 1636 4343",
                                 "101646 0432",
                                 "102026 1636 1432",
                                 "N'",
                                 "n'",
                                 "N,",
                                 "n,",
                                 "Nv",
                                 "nv",
                                 "0001 1216 13324346",
                                 "06004540 454738",
                                 "0602 0232434738",
                                 "O-",
                                 "o-",
                                 "Ou",
                                 "ou",
                                 "O\"",
                                 "o\"",
                                 "401001051646 2026 2343",
                                 "12232516050312 2444433223 253646",
                                 "R'",
                                 "r'",
                                 "R,",
                                 "r,",
                                 "Rv",
                                 "rv",
                                 "S'",
                                 "s'",
                                 "S^",
                                 "s^",
                                 "S,",
                                 "s,",
                                 "Sv",
                                 "sv",
                                 "T,",
                                 "t,",
                                 "Tv",
                                 "t|",
                                 "0040 2026 1333",
                                 "20253646 0242 1434",
                                 "U~",
                                 "u~",
                                 "U-",
                                 "u-",
                                 "Uu",
                                 "uu",
                                 "Uo",
                                 "uo",
                                 "U\"",
                                 "u\"",
                                 "U;",
                                 "u;",
                                 "W^",
                                 "w^",
                                 "Y^",
                                 "y^",
                                 "Y:",
                                 "Z'",
                                 "z'",
                                 "Z.",
                                 "z.",
                                 "Zv",
                                 "zv",
                                 "26213040"};
// The place in the list gives the code, so one entry too few or too many would shift all that
// follow: the look for 0xC0 must be entry 32. The check catches a wrong count, 224 being right,
// but not two entries that changed places.
static_assert(std::size(LATIN) == 0x180 - 0xA0);

// The horn starts at column 4 and ends at column 5, one past the usual grid, so part of it stands
// to the right of the letter.
constexpr const char* HORNED_O[] = {"O+", "o+"};
constexpr const char* HORNED_U[] = {"U+", "u+"};
constexpr const char* WITH_COMMA[] = {"S,", "s,", "T,", "t,"};  // Romanian
// Capital and small letters take turns, from 0x1EA0 on. The marks after a letter are read one by
// one: "A^'" at 0x1EA4 has two high marks that share the width, while "A^!" has one high and one
// low, so the first keeps the full width.
constexpr const char* VIETNAMESE[] = {"A!",  "a!",
                                      "A?",  "a?",
                                      "A^'", "a^'",
                                      "A^`", "a^`",
                                      "A^?", "a^?",
                                      "A^~", "a^~",
                                      "A^!", "a^!",
                                      "Au'", "au'",
                                      "Au`", "au`",
                                      "Au?", "au?",
                                      "Au~", "au~",
                                      "Au!", "au!",
                                      "E!",  "e!",
                                      "E?",  "e?",
                                      "E~",  "e~",
                                      "E^'", "e^'",
                                      "E^`", "e^`",
                                      "E^?", "e^?",
                                      "E^~", "e^~",
                                      "E^!", "e^!",
                                      "I?",  "i?",
                                      "I!",  "122226 1636 2020 2828",
                                      "O!",  "o!",
                                      "O?",  "o?",
                                      "O^'", "o^'",
                                      "O^`", "o^`",
                                      "O^?", "o^?",
                                      "O^~", "o^~",
                                      "O^!", "o^!",
                                      "O+'", "o+'",
                                      "O+`", "o+`",
                                      "O+?", "o+?",
                                      "O+~", "o+~",
                                      "O+!", "o+!",
                                      "U!",  "u!",
                                      "U?",  "u?",
                                      "U+'", "u+'",
                                      "U+`", "u+`",
                                      "U+?", "u+?",
                                      "U+~", "u+~",
                                      "U+!", "u+!",
                                      "Y`",  "y`",
                                      "Y!",  "0226 4218 4848",
                                      "Y?",  "y?",
                                      "Y~",  "y~"};
static_assert(std::size(VIETNAMESE) == 0x1EFA - 0x1EA0);

// Letters that look like Latin ones just name them, and the rest bring strokes of their own. Marks
// may follow either: "222536:'" is three points and then two marks. BOX holds the places of codes
// with no character, such as 0x38B, so that the entries behind it keep their codes.
constexpr const char* GREEK[] = {"2021",            // ΄
                                 "0101 2021 4141",  // ΅
                                 "A'",              // Ά
                                 "2323",            // ·
                                 "E'",              // Έ
                                 "H'",              // Ή
                                 "I'",              // Ί
                                 BOX,
                                 "O'",  // Ό
                                 BOX,
                                 "Y'",                         // Ύ
                                 "061615030110304143353646'",  // Ώ
                                 "222536:'",                   // ΐ
                                 "A",                          // Α
                                 "B",                          // Β
                                 "400006",                     // Γ
                                 "06204606",                   // Δ
                                 "E",                          // Ε
                                 "Z",                          // Ζ
                                 "H",                          // Η
                                 "103041453616050110 1333",    // Θ
                                 "I",                          // Ι
                                 "K",                          // Κ
                                 "062046",                     // Λ
                                 "M",                          // Μ
                                 "N",                          // Ν
                                 "0040 1333 0646",             // Ξ
                                 "O",                          // Ο
                                 "06004046",                   // Π
                                 "P",                          // Ρ
                                 BOX,
                                 "4000230646",                 // Σ
                                 "T",                          // Τ
                                 "Y",                          // Υ
                                 "2026 113142433414030211",    // Φ
                                 "X",                          // Χ
                                 "2026 000213334240",          // Ψ
                                 "061615030110304143353646",   // Ω
                                 "I:",                         // Ϊ
                                 "Y:",                         // Ϋ
                                 "4235160503122446'",          // ά
                                 "433212031424 1405163645'",   // έ
                                 "0206 0312324348'",           // ή
                                 "222536'",                    // ί
                                 "020516364542:'",             // ΰ
                                 "4235160503122446",           // α
                                 "08011030413223 2344453606",  // β
                                 "0224 422428",                // γ
                                 "402011334445361605041333",   // δ
                                 "433212031424 1405163645",    // ε
                                 "104013040516364738",         // ζ
                                 "0206 0312324348",            // η
                                 "20313526151120 1333",        // θ
                                 "222536",                     // ι
                                 "0206 420446",                // κ
                                 "001046 2306",                // λ
                                 "0208 0516364542 4246",       // μ
                                 "022642",                     // ν
                                 "4010011232 12030415364738",  // ξ
                                 "o",                          // ο
                                 "0242 1216 3236",             // π
                                 "0803123243453606",           // ρ
                                 "433212030415364738",         // ς
                                 "421203051636454332",         // σ
                                 "0242 222536",                // τ
                                 "020516364542",               // υ
                                 "12030516364543322228",       // φ
                                 "0248 4208",                  // χ
                                 "2128 020516364542",          // ψ
                                 "120305162523 2536454332",    // ω
                                 "222536:",                    // ϊ
                                 "020516364542:",              // ϋ
                                 "o'",                         // ό
                                 "020516364542'",              // ύ
                                 "120305162523 2536454332'"};  // ώ
static_assert(std::size(GREEK) == 0x3CF - 0x384);

// The first character alone decides between strokes and a base letter, so "00064046u" is strokes
// with a mark. A base letter is looked up in STROKES and never here, so a shape that STROKES lacks
// has to spell out its points again for each letter with marks.
constexpr const char* CYRILLIC[] = {"E`",                           // Ѐ
                                    "E:",                           // Ё
                                    "0030 1016 133344453626",       // Ђ
                                    "400006'",                      // Ѓ
                                    "4130100105163645 0333",        // Є
                                    "S",                            // Ѕ
                                    "I",                            // І
                                    "I:",                           // Ї
                                    "J",                            // Ј
                                    "0605102026233344453626",       // Љ
                                    "0006 2026 033344453626",       // Њ
                                    "0030 1016 13334446",           // Ћ
                                    "K'",                           // Ќ
                                    "00064046`",                    // Ѝ
                                    "0023 401606u",                 // Ў
                                    "00064640 2627",                // Џ
                                    "A",                            // А
                                    "4000063645443303",             // Б
                                    "B",                            // В
                                    "400006",                       // Г
                                    "07064647 16203036",            // Д
                                    "E",                            // Е
                                    "0046 4006 2026",               // Ж
                                    "01103041423313 334445361605",  // З
                                    "00064046",                     // И
                                    "00064046u",                    // Й
                                    "K",                            // К
                                    "0605204046",                   // Л
                                    "M",                            // М
                                    "H",                            // Н
                                    "O",                            // О
                                    "06004046",                     // П
                                    "P",                            // Р
                                    "C",                            // С
                                    "T",                            // Т
                                    "0023 401606",                  // У
                                    "2026 113142433414030211",      // Ф
                                    "X",                            // Х
                                    "00064647 3036",                // Ц
                                    "00021343 4046",                // Ч
                                    "00064640 2026",                // Ш
                                    "00064647 4046 2026",           // Щ
                                    "0010163645443313",             // Ъ
                                    "000626352303 4046",            // Ы
                                    "00063645443303",               // Ь
                                    "0110304145361605 2343",        // Э
                                    "0006 0323 30414536252130",     // Ю
                                    "46401001021343 2306",          // Я
                                    "a",                            // а
                                    "4010010516364544331304",       // б
                                    "0232433404 3445360602",        // в
                                    "420206",                       // г
                                    "07064647 16223236",            // д
                                    "e",                            // е
                                    "0246 4206 2226",               // ж
                                    "0232433414 34453606",          // з
                                    "02064246",                     // и
                                    "02064246u",                    // й
                                    "0206 420446",                  // к
                                    "0605224246",                   // л
                                    "0602244246",                   // м
                                    "0206 4246 0444",               // н
                                    "o",                            // о
                                    "06024246",                     // п
                                    "p",                            // р
                                    "c",                            // с
                                    "0242 2226",                    // т
                                    "y",                            // у
                                    "2028 123243453616050312",      // ф
                                    "x",                            // х
                                    "02064647 3236",                // ц
                                    "02031444 4246",                // ч
                                    "02064642 2226",                // ш
                                    "02064647 4246 2226",           // щ
                                    "02121636453414",               // ъ
                                    "020626352404 4246",            // ы
                                    "020636453404",                 // ь
                                    "023243453606 2444",            // э
                                    "0206 0424 32434536252332",     // ю
                                    "464212031444 2406",            // я
                                    "e`",                           // ѐ
                                    "e:",                           // ё
                                    "1016 0131 133243473828",       // ђ
                                    "420206'",                      // ѓ
                                    "4332120305163645 0434",        // є
                                    "s",                            // ѕ
                                    "i",                            // і
                                    "i:",                           // ї
                                    "j",                            // ј
                                    "060512222636453424",           // љ
                                    "0206 2226 0434453626",         // њ
                                    "1016 0131 13324346",           // ћ
                                    "0206 420446'",                 // ќ
                                    "02064246`",                    // ѝ
                                    "yu",                           // ў
                                    "02064642 2627"};               // џ
static_assert(std::size(CYRILLIC) == 0x460 - 0x400);
constexpr const char* UKRAINIAN_G[] = {"40410106", "41420206"};

// The signs of code page 1252 that stand elsewhere in Unicode, at the places that they have in the page.
constexpr u32 FIRST_SIGN = 0x80, LAST_SIGN = 0x9F;
// Reached in two ways: by a code of 0x80 to 0x9F itself, or through FindSign, which turns a wide
// code into its place here. The euro, 0x20AC, is drawn from entry 0 when the code page puts it at
// 0x80. A letter such as S with caron, 0x8A in the page, has its look in LATIN under 0x160, where
// FindLook finds it before FindSign is asked.
constexpr const char* SIGNS[] = {"4130100105163645 0232 0434",       // euro
                                 BOX,                                //
                                 "2617",                             // low quote
                                 "40312618 1242",                    // florin
                                 "1607 3627",                        // low quotes
                                 "0606 2626 4646",                   // three dots
                                 "2027 1232",                        // dagger
                                 "2027 1232 1535",                   // double dagger
                                 "112031",                           // circumflex
                                 "0010110100 4006 1525261615 4546",  // per mille
                                 BOX,                                //
                                 "321334",                           // angle to the left
                                 BOX,
                                 BOX,
                                 BOX,
                                 BOX,
                                 BOX,                     //
                                 "3021",                  // opening quote
                                 "2112",                  // closing quote
                                 "2011 4031",             // opening quotes
                                 "1102 3122",             // closing quotes
                                 "1333 2224 1232341412",  // bullet
                                 "0343",                  // dash
                                 "0343 0343",             // long dash
                                 "01103140",              // tilde
                                 "0020 1013 3330314043",  // trade mark
                                 BOX,                     //
                                 "123314",                // angle to the right
                                 BOX,
                                 BOX,
                                 BOX,
                                 BOX};
static_assert(std::size(SIGNS) == LAST_SIGN - FIRST_SIGN + 1);

constexpr const char* NARROW_BLANK[] = {""};  // before French signs
constexpr const char* NUMERO[] = {"06002620 3141433331 3545"};

struct s_Alphabet {
  // The code of entry 0; entry i of looks stands for first + i.
  u32 first;
  std::span<const char* const> looks;
};
// The ranges do not overlap, so their order changes only how soon a look is found. The highest
// code is 0x2116, which also bounds the list of cells that Get grows for a size.
constexpr s_Alphabet ALPHABETS[] = {{FIRST, STROKES},     {FIRST_SIGN, SIGNS},    {0xA0, LATIN},
                                    {0x1A0, HORNED_O},    {0x1AF, HORNED_U},      {0x218, WITH_COMMA},
                                    {0x384, GREEK},       {0x400, CYRILLIC},      {0x490, UKRAINIAN_G},
                                    {0x1EA0, VIETNAMESE}, {0x202F, NARROW_BLANK}, {0x2116, NUMERO}};

const char* FindLook(u32 code) {
  // For a code below first the unsigned difference wraps to a huge number, so one comparison tests
  // both ends. 0xC0 fails for STROKES with 160 against 95 entries and for SIGNS with 64 against
  // 32, then gives entry 32 of LATIN.
  for (const s_Alphabet& alphabet : ALPHABETS)
    if (code - alphabet.first < alphabet.looks.size()) return alphabet.looks[code - alphabet.first];
  return nullptr;
}

struct s_Point {
  float x, y;
};

// Measures to the segment and not to the endless line, which gives strokes round ends.
float Distance(s_Point p, s_Point a, s_Point b) {
  const float dx = b.x - a.x, dy = b.y - a.y, length2 = dx * dx + dy * dy;
  // t is the share of the way from a to b at which p comes closest, held to the ends. For a stroke
  // from (0, 0) to (4, 0) and p at (6, 3), 24 / 16 is cut to 1 and the distance is hypot(2, 3),
  // about 3.6. A dot has a equal to b; t is then 0, which avoids a division by zero.
  const float t = length2 > 0 ? std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / length2, 0.0f, 1.0f) : 0;
  return std::hypot(p.x - a.x - t * dx, p.y - a.y - t * dy);
}

// Visits every pixel of the cell for each segment. Get keeps the result, so a cell pays for this
// when it is first drawn and not on each call.
void DrawStroke(s_GlyphSize size, s_Point a, s_Point b, float half, u8* out) {
  for (u32 y = 0; y < size.h; y++)
    for (u32 x = 0; x < size.w; x++) {
      const float d = Distance({static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f}, a, b);
      // The edge fades over one pixel: with half 0.62 a pixel is full up to a distance of 0.12 and
      // empty from 1.12 on, and at distance 1 it gets 0.12 * 255, cut to 30.
      const u8 cover = static_cast<u8>(std::clamp(half + 0.5f - d, 0.0f, 1.0f) * 255);
      // Takes the stronger value instead of the sum, so crossings and the joints of a stroke do
      // not stand out, and the order of the strokes does not matter.
      out[y * size.w + x] = std::max(out[y * size.w + x], cover);
    }
}

// Where the grid lies: capital letters sink a little to make room for their marks, and two marks share the width.
struct s_Grid {
  // In grid units, not pixels: top and left are shifts in rows and columns, height and width are
  // scales. Row r lands on top + r * height, column c on left + c * width. The defaults leave the
  // points where they are.
  float top = 0, height = 1, left = 0, width = 1;
};

// Paints each group of points as one pen line on top of what out already holds, so body and marks
// can go into one cell in turn. For an 8 by 14 cell, 7 columns give a unit_x of 1.5, so column 2
// falls on x 3.5, the centre of the fourth pixel.
void DrawStrokes(s_GlyphSize size, std::string_view strokes, s_Grid grid, u8* out) {
  // An odd number of columns puts the middle stem on a pixel; a quarter of the cell parts the letters.
  const u32 columns = size.w * 3 / 4 | 1;
  // Five grid columns have four gaps between them, and the outer two lie on pixel centres, hence
  // the - 1. A cell 1 or 2 pixels wide gets a unit of 0, so its points fall on one upright line.
  const float unit_x = static_cast<float>(std::min(columns, size.w) - 1) / 4;
  // Strokes grow with the cell but never get thinner than 0.62, at which a stroke along pixel
  // centres still fills them wholly. An 8-pixel cell would give 0.6 and takes the minimum; a
  // 14-pixel cell has a unit of 2.5 and gets 1.
  const float half = std::max(0.62f, unit_x * 0.4f);
  // 0 for the thinnest strokes. With half 1, ceil(0.15) moves the grid 1 pixel in, so the left
  // stem stands at 1.5 and its fading edge ends at 0.
  const float margin = std::max(std::ceil(half - 0.85f), 0.0f);  // thick strokes stay inside the cell
  // Rows start at 1.5, leaving room over row 0 for the marks of capitals, which begin at row -0.4.
  // The 2 and the margin keep row 8 off the lower edge: in a 22-pixel cell with margin 1 the unit
  // is 2.375 and row 8 lies at 20.5.
  const float unit_y = (static_cast<float>(size.h) - 2 - margin) / 8;
  // Characters i and i + 1 are column and row. Subtracting '0' also takes values beyond the grid,
  // as the horn's column 5 needs.
  const auto place = [&](size_t i) {
    return s_Point{margin + 0.5f + (grid.left + static_cast<float>(strokes[i] - '0') * grid.width) * unit_x,
                   1.5f + (grid.top + static_cast<float>(strokes[i + 1] - '0') * grid.height) * unit_y};
  };
  // i is moved in the body, since groups differ in length. After a blank the next two characters
  // are read without a test, so a run must have whole points, single blanks and none at the end.
  for (size_t i = 0; i < strokes.size();) {
    if (strokes[i] == ' ') i++;
    s_Point last = place(i);
    // A group of one point never enters this loop and paints nothing, which is why a dot is
    // written as the same point twice.
    for (i += 2; i < strokes.size() && strokes[i] != ' '; i += 2) {
      const s_Point next = place(i);
      DrawStroke(size, last, next, half, out);
      last = next;
    }
  }
}

// Tells whether a body uses rows 0 or 1, the place of the high marks. True for capitals and for
// tall small letters such as 'b' and 'd'; for 'i' it depends on whether the dot has been cut off
// before the call.
bool IsHigh(std::string_view strokes) {
  for (size_t i = 0; i < strokes.size(); i += 2) {
    if (strokes[i] == ' ') i++;
    if (strokes[i + 1] < '2') return true;
  }
  return false;
}

bool IsLow(char mark) { return std::string_view(LOW_MARKS).find(mark) != std::string_view::npos; }

// Paints a look into out, which must start as zeros. Whether the body is tall and how many high
// marks it has together decide the grids: "A'" is tall with one high mark, so the letter sinks and
// the mark goes above, while in "a'" the letter stays, since rows 0 and 1 are free.
void DrawLook(s_GlyphSize size, std::string_view look, u8* out) {
  // LOWERED maps row 0 to 1.5 and row 6 to 1.5 + 4.5 = 6, so a sunken capital still stands on the
  // base line. ABOVE maps rows 0 and 1 to -0.4 and 0.5, which leaves one row between mark and
  // letter, the same gap as over a small letter.
  constexpr s_Grid AS_IS, LOWERED = {1.5f, 0.75f}, ABOVE = {-0.4f, 0.9f};
  // Letters come after '9' in the character set. The test for empty has to be first, as an empty
  // look has no first character to read.
  const bool is_letter = !look.empty() && look[0] > '9';
  // After a letter everything is a mark; otherwise the marks begin behind the last digit, so no
  // mark may be named by a digit. Without any digit find_last_of gives npos, and npos + 1 wraps to
  // 0, which is right for an empty look.
  const std::string_view marks = look.substr(is_letter ? 1 : look.find_last_of("0123456789") + 1);
  // A base letter must lie in the range of STROKES, as the index is not tested. Its entry is not
  // split again, so marks inside STROKES would be read as points.
  std::string_view strokes =
      is_letter ? STROKES[static_cast<u32>(look[0]) - FIRST] : look.substr(0, look.size() - marks.size());
  const auto high_marks = std::ranges::count_if(marks, [](char mark) { return !IsLow(mark); });
  // The high mark takes the place of the dot. Both letters end in the dot as a group of its own,
  // so cutting from the last blank turns "122226 1636 2020" into "122226 1636"; the order of the
  // groups in STROKES matters here. With a low mark alone, as in "i;", the dot stays.
  if (high_marks && (look[0] == 'i' || look[0] == 'j'))
    strokes.remove_suffix(strokes.size() - strokes.rfind(' '));  // without its dot
  // Has to come after the dot is gone: with it, row 0 would make 'i' count as tall and sink it
  // under its mark.
  const bool is_high = IsHigh(strokes);
  const s_Grid body = is_high && high_marks ? LOWERED : AS_IS;
  DrawStrokes(size, strokes, body, out);
  float left = 0;
  for (const char mark : marks) {
    // Low marks keep the plain grid even on a sunken letter, since its base line has not moved.
    s_Grid grid = is_high && !IsLow(mark) ? ABOVE : AS_IS;
    // The horn is drawn at rows 2 and 3, the shoulder of a small letter. On a tall body it moves
    // two rows up and follows the body's scale: for a sunken one top is 1.5 - 1.5 = 0, so row 2
    // lands on 1.5, right where the body's row 0 is.
    if (is_high && mark == HORN) grid = {body.top - 2 * body.height, body.height};
    // Two marks are squeezed to 0.65 and set side by side: the first covers columns 0 to 2.6, the
    // second 2 to 4.6. In "A^'" the first mark ends at 3 * 0.65 = 1.95 and the second begins at 2
    // + 2 * 0.65 = 3.3, so they stay apart.
    if (high_marks == 2) grid.left = std::exchange(left, 2), grid.width = 0.65f;
    // The result of the search is used at once, so each mark that a look names has to be in MARKS.
    DrawStrokes(size, std::ranges::find(MARKS, mark, &s_Mark::name)->strokes, grid, out);
  }
}

// 0: there is no such sign.
u32 FindSign(u32 code) {
  // A char16_t holds 16 bits; without the test 0x120AC would be cut to 0x20AC and could pass for
  // the euro sign.
  const u8 place = code <= 0xFFFF ? static_cast<u8>(TXT_Narrow(static_cast<char16_t>(code))) : 0;
  // Bytes outside the range of SIGNS are turned down, even where the page can hold the character.
  // With 0 the unknown codes share one cell instead of each keeping its own copy of the box.
  return place >= FIRST_SIGN && place <= LAST_SIGN ? place : 0;
}

}  // namespace

// Cell size in pixels for a font number. Font 0 has the same cell as font 1, and a number above
// FONTS falls back to entry 1.
s_GlyphSize GLYPH_Cell(u32 font) {
  static constexpr s_GlyphSize CELL[FONTS + 1] = {{8, 14}, {8, 14}, {14, 22}, {7, 13}, {9, 16}, {10, 18}};
  return CELL[font <= FONTS ? font : 1];
}

// Gives the coverage of a character, one byte per pixel from 0 to 255, row by row from the top.
// The bytes belong to this object and are not for the caller to free. The code is settled and the
// size clamped before either is used to find a cell.
const u8* c_Glyphs::Get(s_GlyphSize size, u32 code) {
  if (!FindLook(code)) code = FindSign(code);
  // Done before the lookup, so widths 0 and 1 share cells. It also sets the length of a row:
  // whoever asks for 300 columns gets rows of 256 bytes.
  size.w = std::clamp(size.w, 1u, 256u);
  size.h = std::clamp(size.h, 1u, 256u);
  auto found = sizes.find(size);
  if (found == sizes.end()) {
    // The full set moves to old instead of being freed here, as bytes handed out before may still
    // be in use. A size asked for again later is drawn anew, since old is not searched. The move
    // also makes found stale, and the next line sets it again.
    if (sizes.size() >= KEPT_SIZES) old.push_back(std::exchange(sizes, {}));
    found = sizes.emplace(size, 0).first;
  }
  t_Cells& cells = found->second;
  // The list is indexed by code and grows only as far as needed: 'A' alone takes 66 places, each
  // empty until drawn. A moved std::vector takes its buffer along, so growing leaves the bytes of
  // earlier cells where they are.
  if (cells.size() <= code) cells.resize(code + 1);
  std::vector<u8>& cell = cells[code];
  // Empty means not drawn yet. A drawn cell holds at least 1 byte after the clamp, so even a look
  // that paints nothing is not drawn again.
  if (cell.empty()) {
    // Fills the cell with zeros, the start that the maximum in DrawStroke needs.
    cell.resize(size_t{size.w} * size.h);
    const char* const look = FindLook(code);
    // Null only for code 0, as each other place that FindSign returns has an entry in SIGNS.
    DrawLook(size, look ? look : BOX, cell.data());
  }
  return cell.data();
}
