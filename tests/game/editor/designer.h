// The yard in the editor, and the hands of the one who works on it.
#pragma once

#include <algorithm>

#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/search.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/modes.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/lighting.h"
#include "game/scene/nodes.h"
#include "tests/drive/played_game.h"

using t_Names = std::vector<std::string>;

// Both vectors go into the failure message, so a bare EXPECT_TRUE shows how far apart they are.
inline testing::AssertionResult IsNear(c_Vector3 a, c_Vector3 b, float tolerance = 0.002f) {
  if (GAM_VEC_IsNear(a, b, tolerance)) return testing::AssertionSuccess();
  return testing::AssertionFailure() << FMT_Text("(%f %f %f) is not (%f %f %f)", a.x, a.y, a.z, b.x, b.y, b.z);
}

// A test begins with the yard freshly opened in the editor. The helpers look entities up by name
// at the time of the call, so a name stays usable after undo, redo or a change of model has put
// another node behind it, while a node pointer kept meanwhile may not.
class c_Designer : public c_PlayedGame {
 protected:
  static constexpr const char* YARD = "levels\\test\\yard.sco";
  static constexpr c_Vector3 CRATE{2, 5, 0};
  // Two rooms side by side along x, with a door between them.
  static constexpr const char* HOUSE =
      "node sector west\nbox 4 4 3 -2 0 1.5\nnode portal to_east\nbox 0.1 1 2 0 0 1\nend\nend\n"
      "node sector east\nbox 4 4 3 2 0 1.5\nnode portal to_west\nbox 0.1 1 2 0 0 1\nend\nend\n";
  enum { SHIFT = 1, CTRL = 2 };

  void SetUp() override { Open(); }
  void Open() {
    ASSERT_TRUE(Start({"--editor", YARD}));
    Frames(2);
    desk::TakeLog();
  }

  // Null when nothing of that name is in the scene, which tests use to check deletion. Index,
  // Entity, Place and Axis read through the result unchecked, so their name must exist.
  static s_NOD* Root(const char* name) { return BES_GetNodEntity(ED_ent_list.root_nod, name); }
  static u32 Index(const char* name) { return Root(name)->entity; }
  static c_ED_entity& Entity(const char* name) { return *ED_ent_list.Get(Index(name)); }
  static c_Vector3 Place(const char* name) { return ED_NOD_WorldPos(Root(name)); }
  static c_Vector3 Axis(const char* name, int i) { return Root(name)->pos->GetWorldMatrixPtr()->Row(i); }
  // Keeps the order of the entries, so a comparison with a list of names checks the order too.
  static t_Names Selected() {
    t_Names names;
    for (const s_ED_SelItem& entry : ED_selection.entries) names.push_back(entry.Node()->dev_name);
    return names;
  }
  static bool WasTold(const std::string& text) {
    return std::ranges::any_of(desk::TakeLog(), [&](const std::string& line) { return line.find(text) != line.npos; });
  }

  static s_WND* Page(e_ED_TabKind kind) {
    ED_WIN_ShowPage(kind);
    return ED_win.page;
  }
  static void WriteFile(const char* path, const std::string& bytes) {
    ASSERT_TRUE(COM_CreateDirForFile(path) && fwriteall_safe(path, bytes.data(), bytes.size()));
  }
  static std::string ReadFile(const char* path) {
    std::vector<u8> bytes;
    FS_ReadAll(path, &bytes);
    return {bytes.begin(), bytes.end()};
  }
  // The scene as its file would say it, without the time. Which shapes of a helper are shown follows the selection.
  static std::string SceneBytes() {
    std::vector<s_NOD*> inactive;
    // Just the nodes noted here get the flag back after the save, so the comparison leaves the
    // scene as it found it.
    ED_NOD_ForTree(ED_ent_list.root_nod, [&](s_NOD* nod) {
      if (nod->flags & NF_INACTIVE_SHAPE) {
        inactive.push_back(nod);
        nod->flags &= ~NF_INACTIVE_SHAPE;
      }
    });
    FILE* file = fopen_safe("now.bin", "wb");
    ED_SCN2_Save_Entities(file);
    ED_SCN2_Save_Nod(ED_ent_list.root_nod, file);
    ED_SCS_Write(file);
    ED_SCN2_Save_LevelBlock(file);
    ED_SCN2_Save_ShowSwitches(file);
    ED_SCN2_Save_SelGroups(file, 0);
    ED_SCN2_Save_RespawnGroups(file);
    ED_SCN2_Save_Water(file);
    fclose_safe(file);
    for (s_NOD* nod : inactive) nod->flags |= NF_INACTIVE_SHAPE;
    return ReadFile("now.bin");
  }
  static testing::AssertionResult SceneIs(const std::string& wanted) {
    const std::string now = SceneBytes();
    if (now == wanted) return testing::AssertionSuccess();
    // The dump starts up to 120 bytes before the difference: at offset 500 it shows 380 to 529, at
    // offset 50 it shows 0 to 149. The min keeps the unsigned subtraction from wrapping. Where one
    // text is the beginning of the other, at is the shorter length, so substr still gets a valid
    // start.
    const size_t at = std::ranges::mismatch(now, wanted).in1 - now.begin(), from = at - std::min<size_t>(at, 120);
    return testing::AssertionFailure() << now.size() << " bytes for " << wanted.size() << ", first difference at " << at
                                       << "\n"
                                       << testing::PrintToString(now.substr(from, 150)) << "\n"
                                       << testing::PrintToString(wanted.substr(from, 150));
  }
  // A new entity of a model that is given as text.
  static s_NOD* Insert(const char* file, const std::string& nodes, c_Vector3 at = {}) {
    WriteFile(file, "bes 1\nmaterial 0 \"g\\textures\\straw\" WO\n" + nodes);
    s_NOD* root = ED_ent_list.GetNod(ED_OBJ_Insert(file, 0, 0));
    root->pos->SetPos(at);
    return root;
  }

  // Each of these ends its undo step.
  void Select(const t_Names& names) {
    ED_selection.DeselectAll();
    for (const std::string& name : names) ED_selection.Select({Index(name.c_str()), nullptr});
    Frames(1);
  }
  // Press, move to halfway, release. The frame before the release lets the editor see the drag
  // under way. A drag from (400, 300) to (470, 260) passes (435, 280); with both points alike it
  // is a click.
  void Drag(POINT from, POINT to, u32 keys = 0) {
    ED_MOUSE_Event(1, from.x, from.y, keys);
    ED_MOUSE_Event(0, (from.x + to.x) / 2, (from.y + to.y) / 2, keys);
    Frames(1);
    ED_MOUSE_Event(2, to.x, to.y, keys);
    Frames(1);
  }
  void DragIn(e_ED_Mode mode, i32 right, i32 down, u32 keys = 0) {
    ED_ChangeMode(mode, 1);
    Drag({400, 300}, {400 + right, 300 + down}, keys);
  }
  void Click(c_Vector3 at, u32 keys = 0) { Drag(Pixel(at), Pixel(at), keys); }
  // Depends on the camera of the moment, so a pixel taken before the view moves is stale after it.
  // The fraction is cut off, so comparisons of pixels need some tolerance.
  static POINT Pixel(c_Vector3 at) {
    float x = 0, y = 0;
    EXPECT_TRUE(I3D_driver->ProjectPoint(at, &x, &y));
    return {static_cast<i32>(x), static_cast<i32>(y)};
  }
};
