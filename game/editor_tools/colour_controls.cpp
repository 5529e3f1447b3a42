/*
 * Lets the user pick a colour in the system dialog and carries it between that dialog, number
 * edits and painted swatches. Colours travel as one number with red in the lowest byte; ReadEdits
 * builds it and ED_PROPTAB_ChooseColorTriple takes it apart again. The choosers share
 * ED_ChooseColor and write only when another colour was chosen. A table ties a swatch to its three
 * edits, so an id that is not in it paints nothing and gives empty controls.
 */
#include "game/editor_tools/colour_controls.h"

#include <algorithm>
#include <array>
#include <string>

#include "engine/desktop/choosers.h"
#include "engine/desktop/keys.h"
#include "engine/desktop/loop.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/scene/colours.h"

namespace {

struct s_Swatch {
  int id, red, green, blue;
};
constexpr s_Swatch SWATCHES[] = {{1036, 1052, 1053, 1054}, {1045, 1204, 1205, 1206}, {1046, 1143, 1145, 1147},
                                 {1047, 1148, 1149, 1150}, {1048, 1157, 1158, 1159}, {1051, 1173, 1174, 1175},
                                 {1451, 1448, 1449, 1450}, {1959, 1168, 1169, 1170}, {2241, 2264, 2265, 2266}};

const s_Swatch* FindSwatch(int id) {
  const s_Swatch* const found = std::ranges::find(SWATCHES, id, &s_Swatch::id);
  return found == std::end(SWATCHES) ? nullptr : found;
}

// Each part is cut to its low byte, so 300 becomes 44; 255, 128 and 0 give 0x0080FF.
u32 ReadEdits(s_WND* page, int red, int green, int blue) {
  const auto part = [&](int id) { return static_cast<u32>(GetDlgItemInt(page, id, nullptr, false)) & 0xFF; };
  return part(red) | part(green) << 8 | part(blue) << 16;
}

}  // namespace

bool ED_ChooseColor(s_WND* owner, u32* bgr) {
  std::array<u32, 16> custom;
  custom.fill(0xFFFFFF);
  u32 chosen = *bgr;
  if (!ChooseColor(owner, &chosen, custom.data()) || chosen == *bgr) return false;
  *bgr = chosen;
  return true;
}

bool ED_ChooseColourFloat(s_WND* owner, c_Vector3* colour) {
  // Compared as bytes, so confirming the same colour does not round the caller's floats.
  u32 bgr = ED_ColourToBGR(*colour);
  if (!ED_ChooseColor(owner, &bgr)) return false;
  *colour = ED_ColourFromBGR(bgr);
  return true;
}

bool ED_PROPTAB_ChooseColorTriple(s_WND* page, int red, int green, int blue) {
  u32 bgr = ReadEdits(page, red, green, blue);
  if (!ED_ChooseColor(page, &bgr)) return false;
  for (int id : {red, green, blue}) {
    SetDlgItemText(page, id, std::to_string(bgr & 0xFF).c_str());
    bgr >>= 8;
  }
  return true;
}

void ED_PaintColourSwatch(s_WND* page, int id) {
  if (const s_Swatch* swatch = FindSwatch(id))
    ED_FillColourSwatch(GetDlgItem(page, id), ReadEdits(page, swatch->red, swatch->green, swatch->blue));
}

s_ED_PickControls ED_GetSwatchControls(s_WND* page, int id) {
  const s_Swatch* const swatch = FindSwatch(id);
  if (!swatch) return {};
  return {GetDlgItem(page, id), GetDlgItem(page, swatch->red), GetDlgItem(page, swatch->green),
          GetDlgItem(page, swatch->blue)};
}

// GetKeyState sets the top bit of its short while the key is down, which makes it negative.
bool ED_IsShiftDown() { return GetKeyState(VK_SHIFT) < 0; }
