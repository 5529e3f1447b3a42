// Properties of lights.
#include <algorithm>

#include "engine/render/sectors.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/properties/controls.h"
#include "game/scene/colours.h"

namespace prop {

namespace {

using S = c_ED_SelectionProperties;
constexpr int SWATCH = 1036;

// A reference into the first light's own data, so the picker in PickColour can be handed the
// addresses of the stored components.
c_Vector3& FirstColour() { return DataOf<s_lig_light>(First()).colour; }

void PickColour(const s_ED_PickControls& controls) {
  ED_PICK_StartTwo(&FirstColour().x, &FirstColour().y, &FirstColour().z, controls);
}

void ED_PROPTAB_ChooseLightColor() {
  // The dialog opens on the first light's colour. A confirmed choice goes through the swatch
  // control by TypeColour instead of being written to the light here; a cancelled one changes
  // nothing.
  if (u32 bgr = ED_ColourToBGR(FirstColour()); ED_ChooseColor(page.window, &bgr)) TypeColour(SWATCH, bgr);
}

// The light may reach other sectors now.
void SetRadius(float radius) {
  ED_selection.ComSel_SetLight_Radius(std::max(radius, 0.0f));
  // Relinking has to follow the new radius, since the sectors a light reaches depend on it.
  std::ranges::for_each(Nodes(), COM_SPO_LinkLights);
}

s_Control Attenuation(int id, float (S::*get)() const, void (S::*set)(float)) {
  // Attenuation factors are compared with this marker instead of going through NotNegative, so a
  // negative factor can still be shown as a number.
  constexpr float MIXED = -1e20f;
  return Real(
      id, "%2.2f", [get] { return Unless((ED_selection.*get)() == MIXED, (ED_selection.*get)()); }, Setter(set));
}

// The angle is kept as the cosine of its half, but shown whole and in degrees.
s_Control Cone(int id, float (S::*get)() const, void (S::*set)(float)) {
  // No cosine exceeds 1, so 2 can't be mistaken for a real angle.
  constexpr float MIXED = 2;
  const auto angle = [get] {
    const float cosine = (ED_selection.*get)();
    // The clamp keeps rounding errors just outside -1..1 from making acos return NaN. A stored
    // cosine of 0.7071 gives a half angle of 45 degrees and is shown as 90.
    return Unless(cosine >= MIXED, 2 * std::acos(std::clamp(cosine, -1.0f, 1.0f)) / DEGREE);
  };
  // The inverse of the reading above: 90 typed is halved to 45 degrees and stored as 0.7071.
  return Real(id, "%2.2f", angle, [set](float degrees) { (ED_selection.*set)(std::cos(degrees * DEGREE / 2)); });
}

// Setting and clearing are two separate commands to ComSel_SetLightLM, so both are passed in. A
// negative reading counts as off.
s_Control LightmapSwitch(int id, i32 (S::*get)() const, u32 set, u32 clear) {
  return Check(
      id, [get] { return (ED_selection.*get)() > 0; },
      [=](bool on) { ED_selection.ComSel_SetLightLM(on ? set : clear); });
}

template <class T>
s_Control RendererSwitch(int id, T (S::*get)() const, void (S::*set)(T)) {
  return Check(
      id, [get] { return (ED_selection.*get)() != 0; }, Setter(set));
}

}  // namespace

t_Controls LightControls() {
  return {
      ColourPart(1052, NotNegative(&S::ComSel_GetLight_ColorR), Setter(&S::ComSel_SetLight_ColorR)),
      ColourPart(1053, NotNegative(&S::ComSel_GetLight_ColorG), Setter(&S::ComSel_SetLight_ColorG)),
      ColourPart(1054, NotNegative(&S::ComSel_GetLight_ColorB), Setter(&S::ComSel_SetLight_ColorB)),
      Swatch(SWATCH, PickColour, ED_PROPTAB_ChooseLightColor),
      Real(1055, "%2.2f", NotNegative(&S::ComSel_GetLight_Radius), SetRadius),
      Attenuation(1056, &S::ComSel_GetLight_ConstF, &S::ComSel_SetLight_ConstF),
      Attenuation(1057, &S::ComSel_GetLight_LinearF, &S::ComSel_SetLight_LinearF),
      Cone(1058, &S::ComSel_GetLight_CosTheta, &S::ComSel_SetLight_CosTheta),
      Cone(1059, &S::ComSel_GetLight_CosPhi, &S::ComSel_SetLight_CosPhi),
      LightmapSwitch(1062, &S::ComSel_GetLight_Flag10, LLM_SET_10, LLM_CLEAR_10),
      LightmapSwitch(1063, &S::ComSel_GetLight_Flag20, LLM_SET_20, LLM_CLEAR_20),
      LightmapSwitch(1125, &S::ComSel_GetLight_Flag40, LLM_SET_40, LLM_CLEAR_40),
      RendererSwitch(8050, &S::ComSel_GetLightDrvProp1, &S::ComSel_SetLightDrvProp1),
      RendererSwitch(8051, &S::ComSel_GetLightDrvProp2, &S::ComSel_SetLightDrvProp2),
      RendererSwitch(9821, &S::ComSel_GetLightDrvProp3, &S::ComSel_SetLightDrvProp3),
  };
}

}  // namespace prop
