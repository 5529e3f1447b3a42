/*
 * Turns a row of one table, or the path of a model file, into an object in the scene. Both entry
 * points check the user's rights first and then go through Insert, which sets the model folder and
 * creates the entity. Sound portals, rain and level items need further steps after insertion and
 * have functions of their own, while kinds without a model are created directly. The helpers work
 * with entity numbers in which 0 means that nothing was made, and the entry points turn that into
 * true or false.
 */
#include "game/editor/panel/insertable.h"

#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/render/i3d_driver.h"
#include "game/editor/dialogs/editor_files.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"
#include "game/scene/special_objects.h"
#include "game/weapons/items.h"

// A row's node kind decides both the rights it needs and whether ED_InsertBuiltIn treats it
// specially; its entity kind is what gets created. The model of "level item" is a stand-by for
// when the item type's own file is absent.
static constexpr s_ED_Insertable INSERTABLES[] = {
    {"dummy", "*dummy", "Dummy", NK_DUMMY, ENT_DUMMY, nullptr, DBI_DUMMY},
    {"scripting helper", "*scripting helper", "Scripting helper", NK_SCRIPT_HELPER, ENT_SCRIPT_HELPER, nullptr,
     DBI_SCRIPT_HELPER},
    {"light", "*light", "Light", NK_LIGHT, ENT_LIGHT, nullptr, DBI_LIGHT},
    {"effect", "*effect", "Effect", NK_EVENT, ENT_EVENT, nullptr, DBI_EFFECT},
    {"fauna", "*fauna", "Fauna", UDK_FAUNA, ENT_FAUNA, nullptr, DBI_FAUNA},
    {"player", "*player", "Player", UDK_PLAYER, ENT_PLAYER, nullptr, DBI_PLAYER},
    {"sound", "*sound switch", "Sound", NK_EVENT, ENT_SOUND_EVENT, nullptr, DBI_SOUND},
    {"Hideout", "*hideout", "Hideout", NK_WAYPOINT, ENT_WAYPOINT, nullptr, DBI_HIDEOUT},
    {"MP helper", "*mp helper", "MP helper", UDK_MP_HELPER, ENT_MP_HELPER, nullptr, DBI_MP_HELPER},
    {"Respawn point", "*recovery point", "Respawn point", UDK_RESPAWN_POINT, ENT_RESPAWN_POINT, nullptr,
     DBI_RESPAWN_POINT},
    {"Spectator camera", "*spectator camera", "Spectator camera", UDK_SPECTATOR_CAMERA, ENT_SPECTATOR_CAMERA, nullptr,
     DBI_CAMERA},
    {"level item", "*level item", "Level item", NK_ITEM, ENT_VARIANT, "g\\weapons\\ak47\\ak47_3pv.bes", DBI_LEVEL_ITEM},
    {"Northstar", nullptr, "Northstar", UDK_NORTHSTAR, ENT_NORTHSTAR, nullptr, DBI_NORTHSTAR},
    {"Corner", "*corner", "Corner", ED_SOT_CORNER, ENT_BES, "dev\\editor\\corner.bes", DBI_NONE},
    {"ExpectDanger", "*expect danger", "ExpectDanger", ED_SOT_EXPECT_DANGER, ENT_BES, "dev\\editor\\expect_danger.bes",
     DBI_NONE},
    {"Interest point", "*interest point", "Interest point", ED_SOT_INTEREST_POINT, ENT_BES,
     "dev\\editor\\interest_point.bes", DBI_NONE},
    {"Sound sector", nullptr, "Sound sector", ED_SOT_SOUND_SECTOR, ENT_BES, "dev\\editor\\sndsector.bes", DBI_NONE},
    {"Sound portal", nullptr, "Sound portal", ED_SOT_SOUND_PORTAL, ENT_BES, "dev\\editor\\sndportal.bes", DBI_NONE},
    {"Sound dummy", "*sound dummy", "Sound dummy", ED_SOT_SOUND_DUMMY, ENT_BES, "dev\\editor\\snddummy.bes", DBI_NONE},
    {"Sound occluder", nullptr, "Sound occluder", ED_SOT_SOUND_OCCLUDER, ENT_BES, "dev\\editor\\sndocluder.bes",
     DBI_NONE},
    {"Sound includer", nullptr, "Sound includer", ED_SOT_SOUND_INCLUDER, ENT_BES, "dev\\editor\\sndincluder.bes",
     DBI_NONE},
    {"Rain", nullptr, "Rain", ED_SOT_RAIN, ENT_BES, "dev\\editor\\rain.bes", DBI_NONE},
    {"Sound space", nullptr, "Sound space", ED_SOT_SCENE_BOX, ENT_BES, "dev\\editor\\scenebbox.bes", DBI_NONE},
};

std::span<const s_ED_Insertable> ED_GetInsertables() { return INSERTABLES; }

// Database and library names lead to the same row: "light" and "*light" both find the light.
const s_ED_Insertable* ED_FindInsertable(const char* name) {
  for (const s_ED_Insertable& kind : INSERTABLES)
    if (COM_TXT_strings_same(kind.name, name) || COM_TXT_strings_same(kind.library, name)) return &kind;
  return nullptr;
}

// Asks by node kind, so kinds that share an entity kind, such as the ENT_BES rows, can need
// different rights.
static bool MayCreate(u32 node_kind) { return ED_settings.HasClassRights(ED_GetNodeTypeRights(node_kind, nullptr)); }

// Returns the new entity's number for ED_ent_list; callers take 0 as failure.
static u32 Insert(const char* file, u32 entity_kind) {
  ED_BESDIR_Set(file);
  return ED_OBJ_InsertOfKind(file, entity_kind, 0, true);
}

// The portal's two halves stand back to back in one place, across the view.
static bool InsertSoundPortal(const char* file) {
  // The second half is tried only when the first was made.
  const u32 front = Insert(file, ENT_BES), back = front ? Insert(file, ENT_BES) : 0;
  if (!back) return false;
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  const c_Vector3 right = camera.dir.Cross(camera.up);
  c_Vector3 angles = ED_ent_list.GetNod(front)->pos->transform->rotation;
  // Turns the half by the heading of the camera's right-hand side. Looking along +y with z up,
  // that side is +x, the angle is 0 and the rotation stays; looking along +x it is -y, the angle
  // is -90 degrees and z grows by 90.
  angles.z -= std::atan2(right.y, right.x);
  ED_ent_list.GetNod(front)->pos->SetRot(angles);
  ED_ent_list.GetNod(back)->pos->SetRot(angles + c_Vector3(0, 0, PI));
  // The second half is inserted on its own, so it is moved to where the first one stands.
  ED_ent_list.Get(back)->Command(EC_SET_POS, nullptr, ED_NOD_WorldPos(ED_ent_list.GetNod(front)));
  // Leaves the first half selected alone, instead of the one inserted last.
  ED_selection.Select({front, nullptr});
  return true;
}

// It falls below its square.
static bool InsertRain(const char* file) {
  constexpr float WIDTH = 60, HEIGHT = 30;
  const u32 index = Insert(file, ENT_BES);
  if (!index) return false;
  c_ED_entity* const rain = ED_ent_list.Get(index);
  // Widens the square to 60 by 60 and keeps its height factor at 1.
  rain->Command(EC_SET_SCALE, nullptr, c_Vector3(WIDTH, WIDTH, 1));
  // Raised from where it was inserted: a height of 2 becomes 32.
  rain->Command(EC_SET_POS, nullptr, ED_NOD_WorldPos(ED_ent_list.GetNod(index)) + c_Vector3(0, 0, HEIGHT));
  return true;
}

// The first one of the first group, until another is chosen.
static bool InsertLevelItem(const char* file) {
  // The groups must be loaded before the first one is read. An empty list gives type 0; otherwise
  // the first group must have at least one item.
  ED_ITEMGRP_Load();
  const u32 type = ED_item_groups.empty() ? 0 : static_cast<u32>(ED_item_groups.front().items.front().first);
  const std::string& model = GM_items.GetType(type)->model_file;
  const bool is_known = BF_FileExist(model.c_str());
  const u32 index = Insert(is_known ? model.c_str() : file, ENT_VARIANT);
  // The type is set only when its own model was used, so the stand-by model doesn't pass for that
  // item.
  if (index && is_known) ED_ent_list.GetNod(index)->item_type = type;
  return index;
}

bool ED_InsertBuiltIn(const s_ED_Insertable& kind) {
  if (!MayCreate(kind.node_kind)) {
    COM_message("SORRY: You have NOT valid rights to create %s.", kind.title);
    return false;
  }
  // These three kinds have a model too, so they must be tested before the general case below,
  // which would insert them without their extra steps.
  if (kind.node_kind == ED_SOT_SOUND_PORTAL) return InsertSoundPortal(kind.model);
  if (kind.node_kind == ED_SOT_RAIN) return InsertRain(kind.model);
  if (kind.node_kind == NK_ITEM) return InsertLevelItem(kind.model);
  if (kind.model) return Insert(kind.model, kind.entity_kind);
  // Creation without a file is judged by its effect: a new object changes the selection, and with
  // it the serial number.
  const u32 selection_before = ED_selection_serial;
  ED_ENT_Create(kind.entity_kind);
  return ED_selection_serial != selection_before;
}

bool ED_InsertModel(const char* file) {
  if (!MayCreate(NK_MODEL)) {
    COM_message("SORRY: You have NOT valid rights to load BES files.");
    return false;
  }
  // The entity number becomes the result, with 0 as false.
  return Insert(file, ENT_BES);
}
