// The yard in the editor with one of the panel's pages open.
#pragma once

#include "base/bytes.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/sound/wave_file.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/selection/journal.h"
#include "game/exports.h"
#include "game/scene/node_kinds.h"
#include "game/scene/sound/sound_database.h"
#include "tests/game/editor/designer.h"

// Drives the editor as a user would, through the controls of whichever page is open. Page() asks
// for the window at each call, so the helpers keep working after a test switches pages. Make and
// Insert return the entity's number, and their names let Data find the node again.
class c_PageUser : public c_Designer {
 protected:
  static s_WND* Page() { return ED_GetDialogHwnd(); }
  static std::string Text(int id) { return desk::Text(Page(), id); }
  static int State(int id) { return desk::State(Page(), id); }
  static t_Names Rows(int id) { return desk::Rows(Page(), id); }
  static bool IsEnabled(int id) { return IsWindowEnabled(GetDlgItem(Page(), id)); }
  static void Press(int id) { EXPECT_TRUE(desk::Click(Page(), id)) << id; }
  static void Choose(int id, int row) { EXPECT_TRUE(desk::Choose(Page(), id, row)) << id; }
  static void Enter(int id, const char* text) {  // and then back into the view
    EXPECT_TRUE(desk::Type(Page(), id, text)) << id;
    ED_FocusView();
  }
  // Presses and then releases the button at the pixel where the point appears. Each state lasts
  // two frames, so a tool that reads the mouse once per frame sees both.
  void ClickAt(c_Vector3 at) {  // as the tools see it that ask for the mouse each frame
    POINT pixel = Pixel(at);
    ClientToScreen(ED_MainWindow(), &pixel);
    for (int buttons : {1, 0}) {
      desk::Mouse(pixel.x, pixel.y, buttons);
      Frames(2);
    }
  }

  static u32 Named(u32 index, const char* name) {
    FMT_8(ED_ent_list.GetNod(index)->dev_name, sizeof s_NOD::dev_name, "%s", name);
    return index;
  }
  static u32 Make(u32 kind, const char* name, u32 extra = 0) { return Named(ED_CreateEntity(kind, 0, extra), name); }
  static u32 Insert(const char* file, const char* name) { return Named(ED_OBJ_Insert(file, 0, 0), name); }
  // The cast is unchecked, so T has to be the type that the named node's kind keeps as its data.
  template <class T>
  static T& Data(const char* name) {
    return *static_cast<T*>(Root(name)->data);
  }

  static void Write(const char* path, const std::string& text) {
    COM_CreateDirForFile(path);
    ASSERT_TRUE(fwriteall_safe(path, text.data(), text.size()));
  }
  static void WriteWave(const char* name, u16 channels) {
    s_ByteWriter out;
    SND_WriteWaveHead(&out, 8000, channels, 8, 8000);
    out.Text("", 8000);
    Write((ED_SND_GetFolder() + "\\" + name).c_str(), {out.bytes.begin(), out.bytes.end()});
  }
  // The new scene in between makes sure that what a test sees afterwards came from the file. Node
  // pointers taken before the call must be looked up again.
  void SaveAndOpen() {
    EXPECT_TRUE(ED_SCN_ChangedFromSave());
    ED_SCN_Save(YARD, 0);
    ED_SCN_New(0);
    ASSERT_TRUE(ED_SCN_Open(YARD));
    Frames(2);
  }
};
