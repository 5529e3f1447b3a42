// Properties of the portals between sectors.
#include <algorithm>
#include <array>

#include "engine/core/log.h"
#include "engine/desktop/choosers.h"
#include "engine/render/sectors.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/properties/controls.h"

namespace prop {

namespace {

using S = c_ED_SelectionProperties;
// Names the swatch both in the table and as the target of TypeColour, so the two can't drift
// apart.
constexpr int PORTAL_SWATCH = 1045;

s_BES_Portal& FirstPortal() { return DataOf<s_BES_Portal>(First()); }

// Null for a multiple selection, for a portal without a twin, or when no node is found for it. A
// result other than null thus also proves that `twin` may be followed.
s_NOD* Doubler() { return IsSingle() && FirstPortal().twin ? COM_SPO_GetSPOPortalNOD(FirstPortal().twin) : nullptr; }

// Used for the portal and for its doubler. With several portals selected the name gives way to
// "multiselection", whichever of the two is asked for.
std::string Caption(const s_NOD* portal) {
  return FMT_Text("Portal - %s", !IsSingle() ? "multiselection" : portal ? portal->dev_name : "no doubler found");
}

// Portals that disagree are shown as an unchecked box.
s_Control State(int id, bool (S::*get)(u8*) const, void (S::*set)(u32)) {
  return Check(
      id, [get] { return Agreed<bool>(get)().value_or(false); }, Setter(set));
}

void PickPortalColour(const s_ED_PickControls& controls) {
  if (!IsSingle()) return LG(LOG_ERROR, "ERROR: Pipeta can be used only for a single selection.");
  // The picker gets the addresses of this one portal's components, which is why a multiple
  // selection is refused above.
  ED_PICK_Start(&FirstPortal().r, &FirstPortal().g, &FirstPortal().b, controls);
}

void ChooseColour() {
  std::array<u32, 16> greys;
  // Sixteen even greys for the dialog's custom colours: 0 gives black, 5 gives 0x555555 and 15
  // gives white.
  for (u32 i = 0; i < greys.size(); i++) greys[i] = i * 0x111111;
  u32 bgr = 0;
  // Blue is shifted in first and red last, so red ends in the lowest byte as Windows expects. Red
  // 255, green 128 and blue 0 make 0x0080FF. A component on which the portals disagree counts as
  // 0.
  for (auto get : {&S::ComSel_GetPortal_ColorB, &S::ComSel_GetPortal_ColorG, &S::ComSel_GetPortal_ColorR})
    bgr = bgr << 8 | Agreed<u32>(get)().value_or(0);
  if (ChooseColor(page.window, &bgr, greys.data())) TypeColour(PORTAL_SWATCH, bgr);
}

s_Control FromCamera(int id, void (S::*set)(float)) {
  return Button(id, [set] {
    // Only one portal can be measured from the camera, so a multiple selection is left alone.
    if (!IsSingle()) return;
    (ED_selection.*set)(DistanceFromCamera(First()));
    // Follows the setter, so that the update works from the new distance.
    COM_SPO_UpdatePortalProperties(&FirstPortal());
  });
}

void CopyFromDoubler() {
  // Besides finding the doubler this ensures that there is a single portal with a twin, which the
  // lines below take for granted.
  if (!Doubler()) return;
  s_BES_Portal& portal = FirstPortal();
  const s_BES_Portal& from = *portal.twin;
  portal.closing = from.closing;
  portal.items_closing = from.items_closing;
  portal.start_fading = from.start_fading;
  portal.r = from.r;
  portal.g = from.g;
  portal.b = from.b;
  portal.flags = from.flags;
  // Both updates come after the last copied field, so they see the new distances, colour and flags
  // together.
  COM_SPO_UpdatePortalProperties(&portal);
  COM_SPO_UpdatePortalDependances(&portal);
  ED_scene.MarkChanged();
}

void SelectDoubler(bool instead) {
  // Looked up before the selection changes, because Doubler() answers only while exactly one
  // portal is selected.
  s_NOD* const doubler = Doubler();
  if (!doubler) return;
  // Without this step the doubler joins the selection, which then holds two portals.
  if (instead) ED_selection.Deselect(ED_selection.entries.front());
  ED_selection.Select(ED_SEL_EntryOf(doubler));
}

}  // namespace

t_Controls PortalControls() {
  const auto fourth_distance = [] {
    // The shown value is kept within 0 to 90. It is wrapped in an optional because there is always
    // a number to show here, even for several portals.
    return std::optional(std::clamp(ED_selection.ComSel_GetPortal_Dist4(), 0.0f, 90.0f));
  };
  return {
      Label(1203, [] { return Caption(First()); }),
      State(1214, &S::ComSel_GetPortal_CloseState, &S::ComSel_SetPortal_CloseState),
      State(1509, &S::ComSel_GetPortal_DrawState, &S::ComSel_SetPortal_DrawState),
      Whole(1204, Agreed<i32>(&S::ComSel_GetPortal_ColorR), Setter(&S::ComSel_SetPortal_ColorR)),
      Whole(1205, Agreed<i32>(&S::ComSel_GetPortal_ColorG), Setter(&S::ComSel_SetPortal_ColorG)),
      Whole(1206, Agreed<i32>(&S::ComSel_GetPortal_ColorB), Setter(&S::ComSel_SetPortal_ColorB)),
      Swatch(PORTAL_SWATCH, PickPortalColour, ChooseColour),
      Real(1208, "%2.2f", NotNegative(&S::ComSel_GetPortal_ClosingDist), Setter(&S::ComSel_SetPortal_ClosingDist)),
      Real(1209, "%2.2f", NotNegative(&S::ComSel_GetPortal_ItemsClosingDist),
           Setter(&S::ComSel_SetPortal_ItemsClosingDist)),
      Real(1210, "%2.2f", NotNegative(&S::ComSel_GetPortal_StartFadingDist),
           Setter(&S::ComSel_SetPortal_StartFadingDist)),
      FromCamera(1042, &S::ComSel_SetPortal_ClosingDist),
      FromCamera(1043, &S::ComSel_SetPortal_ItemsClosingDist),
      FromCamera(1044, &S::ComSel_SetPortal_StartFadingDist),
      Real(7747, "%2.2f", fourth_distance, Setter(&S::ComSel_SetPortal_Dist4)).Live(),
      Button(1237, CopyFromDoubler),
      Label(1225, [] { return Caption(Doubler()); }),
      Button(1226, [] { SelectDoubler(true); }),
      Button(1227, [] { SelectDoubler(false); }),
  };
}

}  // namespace prop
