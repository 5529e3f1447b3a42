/*
 * Translates between scan codes, virtual keys, key names and characters by searching one constant
 * table from the top. Each lookup hands a test to Find and reads its answer from the row that
 * comes back, or gives 0 or null when none fits. Row order is therefore behaviour: where rows
 * share a value, the first one answers. The one thing that changes at run time is a set of letters
 * fed by the host, which INP_KeyName prefers to the table.
 */
#include <strings.h>

#include <iterator>

#include "engine/input/input.h"
#include "engine/input/key_names.h"

namespace {

struct s_KeyRow {
  u16 scan, vk;
  const char* name;
  // Both stay 0 for keys that type nothing, such as F1, and INP_CharFromVk passes that 0 on.
  char plain = 0, shifted = 0;
};

// The first row of a virtual key or a character holds.
constexpr s_KeyRow KEYS[] = {
    {1, 0x1B, "Esc", 27, 27},
    {2, '1', "1", '1', '!'},
    {3, '2', "2", '2', '@'},
    {4, '3', "3", '3', '#'},
    {5, '4', "4", '4', '$'},
    {6, '5', "5", '5', '%'},
    {7, '6', "6", '6', '^'},
    {8, '7', "7", '7', '&'},
    {9, '8', "8", '8', '*'},
    {10, '9', "9", '9', '('},
    {11, '0', "0", '0', ')'},
    {12, 0xBD, "-", '-', '_'},
    {13, 0xBB, "=", '=', '+'},
    {14, 0x08, "Backspace", 8, 8},
    {15, 0x09, "Tab", 9, 9},
    {16, 'Q', "Q", 'q', 'Q'},
    {17, 'W', "W", 'w', 'W'},
    {18, 'E', "E", 'e', 'E'},
    {19, 'R', "R", 'r', 'R'},
    {20, 'T', "T", 't', 'T'},
    {21, 'Y', "Y", 'y', 'Y'},
    {22, 'U', "U", 'u', 'U'},
    {23, 'I', "I", 'i', 'I'},
    {24, 'O', "O", 'o', 'O'},
    {25, 'P', "P", 'p', 'P'},
    {26, 0xDB, "[", '[', '{'},
    {27, 0xDD, "]", ']', '}'},
    {28, 0x0D, "Enter", 13, 13},
    {29, 0xA2, "Left Ctrl"},
    {29, 0x11, "Ctrl"},
    {30, 'A', "A", 'a', 'A'},
    {31, 'S', "S", 's', 'S'},
    {32, 'D', "D", 'd', 'D'},
    {33, 'F', "F", 'f', 'F'},
    {34, 'G', "G", 'g', 'G'},
    {35, 'H', "H", 'h', 'H'},
    {36, 'J', "J", 'j', 'J'},
    {37, 'K', "K", 'k', 'K'},
    {38, 'L', "L", 'l', 'L'},
    {39, 0xBA, ";", ';', ':'},
    {40, 0xDE, "'", '\'', '"'},
    {41, 0xC0, "`", '`', '~'},
    {42, 0xA0, "Left Shift"},
    {42, 0x10, "Shift"},
    {43, 0xDC, "\\", '\\', '|'},
    {44, 'Z', "Z", 'z', 'Z'},
    {45, 'X', "X", 'x', 'X'},
    {46, 'C', "C", 'c', 'C'},
    {47, 'V', "V", 'v', 'V'},
    {48, 'B', "B", 'b', 'B'},
    {49, 'N', "N", 'n', 'N'},
    {50, 'M', "M", 'm', 'M'},
    {51, 0xBC, ",", ',', '<'},
    {52, 0xBE, ".", '.', '>'},
    {53, 0xBF, "/", '/', '?'},
    {54, 0xA1, "Right Shift"},
    {55, 0x6A, "Num *", '*', '*'},
    {56, 0xA4, "Left Alt"},
    {56, 0x12, "Alt"},
    {57, 0x20, "Space", ' ', ' '},
    {58, 0x14, "Caps Lock"},
    {59, 0x70, "F1"},
    {60, 0x71, "F2"},
    {61, 0x72, "F3"},
    {62, 0x73, "F4"},
    {63, 0x74, "F5"},
    {64, 0x75, "F6"},
    {65, 0x76, "F7"},
    {66, 0x77, "F8"},
    {67, 0x78, "F9"},
    {68, 0x79, "F10"},
    {69, 0x90, "Num Lock"},
    {70, 0x91, "Scroll Lock"},
    {71, 0x67, "Num 7", '7', '7'},
    {72, 0x68, "Num 8", '8', '8'},
    {73, 0x69, "Num 9", '9', '9'},
    {74, 0x6D, "Num -", '-', '-'},
    {75, 0x64, "Num 4", '4', '4'},
    {76, 0x65, "Num 5", '5', '5'},
    {77, 0x66, "Num 6", '6', '6'},
    {78, 0x6B, "Num +", '+', '+'},
    {79, 0x61, "Num 1", '1', '1'},
    {80, 0x62, "Num 2", '2', '2'},
    {81, 0x63, "Num 3", '3', '3'},
    {82, 0x60, "Num 0", '0', '0'},
    {83, 0x6E, "Num .", '.', '.'},
    {86, 0xE2, "<", '<', '>'},
    {87, 0x7A, "F11"},
    {88, 0x7B, "F12"},
    {156, 0x0D, "Num Enter", 13, 13},
    {157, 0xA3, "Right Ctrl"},
    {181, 0x6F, "Num /", '/', '/'},
    {184, 0xA5, "Right Alt"},
    {197, 0x13, "Pause"},
    {199, 0x24, "Home"},
    {200, 0x26, "Up"},
    {201, 0x21, "Page Up"},
    {203, 0x25, "Left"},
    {205, 0x27, "Right"},
    {207, 0x23, "End"},
    {208, 0x28, "Down"},
    {209, 0x22, "Page Down"},
    {210, 0x2D, "Insert"},
    {211, 0x2E, "Delete"},
};

template <class F>
const s_KeyRow* Find(F fits) {
  for (const s_KeyRow& row : KEYS)
    if (fits(row)) return &row;
  return nullptr;
}

}  // namespace

// 0x0D stands in the rows of 28 and 156, so it gives 28, the main Enter; 0xA2 and 0x11 both give
// 29.
u32 INP_ScanFromVk(u32 virtual_key) {
  const s_KeyRow* row = Find([&](const s_KeyRow& r) { return r.vk == virtual_key; });
  return row ? row->scan : 0;
}

// Scan 29 has two rows and gives 0xA2 from the first, not the general 0x11.
u32 INP_VkFromScan(u32 scan) {
  const s_KeyRow* row = Find([&](const s_KeyRow& r) { return r.scan == scan; });
  return row ? row->vk : 0;
}

u32 INP_ScanFromName(const char* name) {
  if (!name) return 0;
  // The table knows this key only as "Esc", so the long form needs its own test.
  if (!strcasecmp(name, "Escape")) return KEY_ESCAPE;
  const s_KeyRow* row = Find([&](const s_KeyRow& r) { return !strcasecmp(r.name, name); });
  return row ? row->scan : 0;
}

// Only the first byte of an entry is ever written; the second keeps its initial zero and ends the
// string. Feeding letter 0 brings the table's name back.
static char written_on[256][2];
void INP_HostKeyName(u32 scan, char letter) {
  if (scan < std::size(written_on)) written_on[scan][0] = letter;
}

// INP_ScanFromName does not look at the fed letters: with 'A' fed for scan 16, this gives "A", but
// that name still finds 30.
const char* INP_KeyName(u32 scan) {
  if (scan < std::size(written_on) && *written_on[scan]) return written_on[scan];
  const s_KeyRow* row = Find([&](const s_KeyRow& r) { return r.scan == scan; });
  return row ? row->name : nullptr;
}

u32 INP_CharFromVk(u32 virtual_key, bool shift) {
  const s_KeyRow* row = Find([&](const s_KeyRow& r) { return r.vk == virtual_key; });
  // A char may be signed; the cast keeps the result within 0 to 255.
  return row ? static_cast<u8>(shift ? row->shifted : row->plain) : 0;
}

u32 INP_VkFromChar(u32 character, bool* shift) {
  // Character 0 must be ruled out, or it would match the first row without characters, Left Ctrl.
  // '*' finds the row of '8' before "Num *", so it gives '8' with shift.
  const s_KeyRow* row =
      Find([&](const s_KeyRow& r) { return character && (u32(r.plain) == character || u32(r.shifted) == character); });
  if (!row) return 0;
  // Written only on success; a character that is the same both ways, such as a space, needs no
  // shift.
  if (shift) *shift = u32(row->plain) != character;
  return row->vk;
}
