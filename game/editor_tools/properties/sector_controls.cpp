// Light and fog: of sectors, and behind the whole scene.
#include <algorithm>

#include "base/bytes.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "game/editor/selection/journal.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/properties/controls.h"
#include "game/editor_tools/scene_tab.h"
#include "game/scene/file/chunk_reader.h"
#include "game/scene/file/node_chunks.h"
#include "game/scene/lighting.h"
#include "game/scene/nodes.h"
#include "game/scene/scenes.h"

namespace prop {

namespace {

// ---- sectors ----

using t_Light = s_GAM_SectorUserData;

// Gathers the lights afresh on each call, so the controls follow the selection of the moment.
// Nodes whose sector has no such data are passed over, and the list can be empty.
std::vector<t_Light*> Lights() {
  std::vector<t_Light*> lights;
  for (const s_NOD* nod : Nodes())
    if (t_Light* light = SPO_GetSectorUserData(ED_NOD_GetSector(nod))) lights.push_back(light);
  return lights;
}

// The light of the world sector is the scene's.
void ChangeLights(const std::function<void(t_Light&)>& change) {
  // Applying and marking follow once after all lights are changed, not once per light.
  for (t_Light* light : Lights()) change(*light);
  ED_SCN_ApplySectorLightFog();
  ED_scene.MarkChanged();
}

using t_Field = std::function<float&(t_Light&)>;
// Yields a reference, so that one accessor serves both Common for reading and Writer for writing.
// The member pointer and the axis are captured by value and outlive this call.
t_Field Part(c_Vector3 t_Light::*vector, int axis) {
  return [=](t_Light& light) -> float& { return (light.*vector)[axis]; };
}

t_Common<float> Common(t_Field field) {
  return [field]() -> std::optional<float> {
    const std::vector<t_Light*> lights = Lights();
    // Without lights there is no value to show, and front() below needs at least one.
    if (lights.empty()) return std::nullopt;
    const float value = field(*lights.front());
    // The comparison is exact: 10 and 10.001 count as different although "%.2f" would show both as
    // 10.00.
    return Unless(std::ranges::any_of(lights, [&](t_Light* light) { return field(*light) != value; }), value);
  };
}

std::function<void(float)> Writer(t_Field field) {
  return [field](float value) { ChangeLights([&](t_Light& light) { field(light) = value; }); };
}

// A plain member pointer such as &t_Light::fog_start will do as the field, since std::function can
// call it on a light. One axis of a vector needs Part.
s_Control Value(int id, t_Field field) { return Real(id, "%.2f", Common(field), Writer(field)); }

// Ticked only if the switch is on in all the lights; a click then gives them all the same state,
// stored as 1 or 0.
s_Control Switch(int id, u32 t_Light::*on) {
  return Check(
      id, [on] { return std::ranges::all_of(Lights(), [&](const t_Light* light) { return light->*on != 0; }); },
      [on](bool value) { ChangeLights([&](t_Light& light) { light.*on = value; }); });
}

// The IDs of the edits need not be consecutive, so they come as an array in the order of the
// components: with 1143, 1145, 1147 the last one edits component 2.
void AddSectorColour(t_Controls* controls, int swatch, const int (&edits)[3], c_Vector3 t_Light::*colour) {
  for (int i = 0; i < 3; i++)
    controls->push_back(ColourPart(edits[i], Common(Part(colour, i)), Writer(Part(colour, i))));
  controls->push_back(Swatch(swatch, [colour](const s_ED_PickControls& parts) {
    // The light is looked up on the click and not when the control is made. With none selected
    // there is no address to hand to the picker.
    if (Lights().empty()) return;
    c_Vector3& target = Lights().front()->*colour;
    ED_PICK_StartTwo(&target.x, &target.y, &target.z, parts);
  }));
}

// The files share their extension with those of the scene's light; the size tells them apart.
constexpr size_t LIGHT_FILE_SIZE = 80;

void LoadLight() {
  const std::string path = ED_SCS_ChooseOpenFile();
  std::vector<u8> bytes;
  if (path.empty()) return;
  // Checked before any light is touched, so a file of another size changes nothing.
  if (!FS_ReadAll(path.c_str(), &bytes) || bytes.size() != LIGHT_FILE_SIZE)
    return LG(LOG_ERROR, "Not the light of a sector: %s", path);
  ChangeLights([&](t_Light& light) {
    // Each light needs its own reader, because reading moves the position on; a shared one would
    // have nothing left for the second light.
    s_SCO_ChunkReader in(bytes);
    // The layout covers a whole sector record, but only its light is wanted here; the rest lands
    // in this throwaway.
    s_BES_Sector none;
    LayoutSector(in, light, none);
  });
}

void SaveLight() {
  // With no light selected the user is not asked for a file, and the empty path leaves by the same
  // way as a cancel. Of several lights only the first is saved.
  const std::string path = Lights().empty() ? "" : ED_SCS_ChooseSaveFile();
  if (path.empty()) return;
  s_ByteWriter out;
  s_BES_Sector none;
  LayoutSector(out, *Lights().front(), none);
  // LoadLight accepts this size alone, so the output is brought to it, with zeros for what the
  // layout does not fill.
  out.bytes.resize(LIGHT_FILE_SIZE);
  if (!fwriteall_safe(path.c_str(), out.bytes.data(), out.bytes.size())) COM_message("Cannot save %s", path);
}

// Shows the first node's value without comparing the others, unlike Common. A node without data
// shows none.
template <class T>
t_Common<T> Shadow(auto s_BES_Sector::*field) {
  return [field] {
    return First()->data ? std::optional(static_cast<T>(DataOf<s_BES_Sector>(First()).*field)) : std::nullopt;
  };
}

// Casts back to the field's own type, so the same writer takes the number of a combo row as well
// as a typed float.
template <class T>
auto ShadowWriter(T s_BES_Sector::*field) {
  return [field](auto value) {
    for (const s_NOD* nod : Nodes())
      if (nod->data) DataOf<s_BES_Sector>(nod).*field = static_cast<T>(value);
  };
}

// ---- the background ----

void AddPackedColour(t_Controls* controls, int swatch, int first_edit, u32* rgb) {
  for (int i = 0; i < 3; i++) {
    // The shifts are 16, 8 and 0, so 0x204060 shows as 32, 64 and 96. Setting the middle part to
    // 255 gives 0x20FF60; the top byte stays as it is. The mask on the new part keeps a number
    // above 255 from spilling into its neighbour.
    const int shift = 16 - 8 * i;
    const auto set = [=](i32 part) {
      *rgb = (*rgb & ~(0xFFu << shift)) | (static_cast<u32>(part) & 0xFF) << shift;
      COM_REN_SetSceneLightFog(&ED_scene_light.fog);
    };
    controls->push_back(Whole(
        first_edit + i, [=] { return static_cast<i32>(*rgb >> shift & 0xFF); }, set));
  }
  controls->push_back(Swatch(swatch, [rgb](const s_ED_PickControls& parts) { ED_PICK_StartOne(rgb, parts); }));
}

// Keeps the pointer, so the value must outlive the control.
s_Control SceneValue(int id, float* value) {
  return Real(
      id, "%.2f", [value] { return *value; }, [value](float typed) { *value = typed; });
}

void SetSecondFogSwitch(bool on) {
  ED_scene_light.fog.switch2 = on;
  COM_REN_SetSceneLightFog(&ED_scene_light.fog);
}

}  // namespace

t_Controls SectorControls() {
  t_Controls controls = {
      Switch(8052, &t_Light::light_on),
      Switch(8053, &t_Light::dir_on),
      Switch(8054, &t_Light::fog_on),
      Value(1153, Part(&t_Light::dir, 0)),
      Value(1152, Part(&t_Light::dir, 1)),
      Value(1151, Part(&t_Light::dir, 2)),
      Value(1160, &t_Light::fog_start),
      Value(1161, &t_Light::fog_end),
      Value(7651, &t_Light::extra1),
      Value(7648, &t_Light::extra2),
      Button(1272, [] { ChangeLights([](t_Light& light) { light.dir = REN_Get_REN_camera()->dir; }); }),
      Button(1273, [] { ChangeLights([](t_Light& light) { light.dir = -light.dir; }); }),
      Button(1180, LoadLight),
      Button(1181, SaveLight),
      Combo(4373, Names({"None", "Circle", "Legs"}), Shadow<i32>(&s_BES_Sector::shadow_kind),
            ShadowWriter(&s_BES_Sector::shadow_kind)),
      Real(4374, "%.3f", Shadow<float>(&s_BES_Sector::shadow_value), ShadowWriter(&s_BES_Sector::shadow_value)).Live(),
      Real(4376, "%.3f", Shadow<float>(&s_BES_Sector::shadow_len), ShadowWriter(&s_BES_Sector::shadow_len)).Live(),

      Check(
          8056, [] { return ED_scene_light.fog.switch2 != 0; }, SetSecondFogSwitch),
      SceneValue(1176, &ED_scene_light.aux1),
      SceneValue(1177, &ED_scene_light.aux2),
  };
  // Colours are added after the list because each makes four controls: three edits and a swatch.
  AddSectorColour(&controls, 1046, {1143, 1145, 1147}, &t_Light::colour1);
  AddSectorColour(&controls, 1047, {1148, 1149, 1150}, &t_Light::colour2);
  AddSectorColour(&controls, 1048, {1157, 1158, 1159}, &t_Light::fog_colour);
  AddPackedColour(&controls, 1959, 1168, &ED_scene_light.aux_colour);
  AddPackedColour(&controls, 1051, 1173, COM_REN_GetBackgroudFogColorPtr());
  return controls;
}

}  // namespace prop
