// Somebody works for long, without a plan. Whatever he does can be taken back, to the very scene that was there before.
// Another session than the suite's: --gtest_filter='LongWork*' --gtest_random_seed=N
#include <random>

#include "game/editor/panel/insertable.h"
#include "game/editor/selection/clipboard.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/players/who_plays.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/selection_groups.h"
#include "tests/game/editor_tools/pages.h"

// Runs a random session of editing and checks that undo and redo lead back to the very bytes of
// the scene each step had before. Helpers choose entities, make, drag, draw and set things at
// random; Work picks one of them by weight and runs it for two frames. The test keeps the scene's
// bytes by journal position, drops those whose branch of the journal has been replaced, and
// compares after each doing. At the end it walks the journal to its start and forward again.
class LongWork : public c_PageUser {
 protected:
  // Gives 0 to limit - 1, and 0 for an empty range, where the remainder would divide by zero.
  u32 Below(size_t limit) { return limit ? static_cast<u32>(random() % limit) : 0; }
  // Steps of a centimetre from -10 to 9.99; a draw of 1234 gives 2.34.
  float Metres() { return static_cast<float>(Below(2000)) / 100 - 10; }

  // Deleted entities leave slots without a node, which are passed over. Sectors are left out, so
  // the world's own sector is never chosen here.
  std::vector<u32> Entities() {
    std::vector<u32> all;
    for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
      if (const s_NOD* root = ED_ent_list.GetNod(i); root && root->kind != NK_SECTOR) all.push_back(i);
    return all;
  }
  // Index 0 stands for nothing to pick; Choose skips what has no root.
  u32 Any() {
    const std::vector<u32> all = Entities();
    return all.empty() ? 0 : all[Below(all.size())];
  }

  // Makes one to four picks, and the same entity may come up again. One pick in five takes the
  // first child instead of the whole, unless that child is an entity of its own, which would not
  // be a part of this root.
  void Choose() {
    ED_selection.DeselectAll();
    for (u32 more = Below(4) + 1; more; more--) {
      s_NOD* const root = ED_ent_list.GetNod(Any());
      if (!root) continue;
      const bool part = !Below(5) && !root->children.empty() && !(root->children[0]->flags & NF_ENTITY);
      ED_selection.Select({root->entity, part ? root->children[0] : nullptr});
    }
  }
  // Two times in three a built-in kind is made, otherwise one of two models.
  void MakeSomething() {
    const auto kinds = ED_GetInsertables();
    if (Below(3)) return void(ED_InsertBuiltIn(kinds[Below(kinds.size())]));
    ED_InsertModel(Below(2) ? "house.bes" : "g\\objects\\crate.bes");
  }
  static void Send(e_AIA_command command) { GAM_ED_AIARRAY_Manager(command, nullptr, nullptr); }
  // One to five corners are clicked, so areas with too few corners occur as well. Half the time
  // the drawing mode is left on, and the area is then still being drawn when the next doing
  // starts.
  void DrawArea() {
    GAM_ED_AIARRAY_Manager(AIA_COMMAND_CREATE_POLY, reinterpret_cast<void*>(uptr{Below(2)}), nullptr);
    for (u32 corners = Below(5) + 1; corners; corners--) ClickAt({Metres() / 4, Metres() / 4, 0});
    if (Below(2)) ED_ChangeMode(MODE_SELECT, 1);
  }
  // The axis is set whichever mode is drawn, and matters when that mode turns things. The drag
  // goes up to 100 pixels sideways and 50 up or down.
  void DragSomething() {
    constexpr e_ED_Mode modes[] = {MODE_MOVE, MODE_ROTATE, MODE_SCALE, MODE_DUPLICATE};
    ED_mode.rotate_axis = Below(6);
    DragIn(modes[Below(4)], static_cast<i32>(Below(200)) - 100, static_cast<i32>(Below(100)) - 50, Below(4));
  }
  // Tries up to nine random controls and stops at the first that takes typing, a click or a
  // choice, in that order; each way is tried when the one before it failed.
  void SetSomething() {
    s_WND* const page = c_Designer::Page(TAB_PROPERTIES);
    const std::vector<int> controls = desk::Controls(page);
    for (int tries = 0; tries < 9; tries++) {
      const int id = controls[Below(controls.size())];
      const std::string text = std::to_string(Below(90) + 1);
      if (desk::Type(page, id, text.c_str()) || desk::Click(page, id) || desk::Choose(page, id, 1)) break;
    }
    ED_FocusView();
  }
  void PlayTheScene() {
    GAM_Manager_F8pressed();
    Frames(20);
    // F8 is a switch, so it is pressed again only if the game still runs; otherwise it would start
    // the game anew.
    if (GAM_IsGameMode()) GAM_Manager_F8pressed();
    Frames(2);
  }

  // What is drawn of an area is no step, and not there to stay.
  bool Draws() { return std::ranges::any_of(Entities(), ED_AIARRAY_IsBeingDrawn); }

  void Work() {
    const struct {
      u32 weight;
      const char* name;
      std::function<void()> run;
    } doings[] = {
        {6, "choose", [&] { Choose(); }},
        {5, "make", [&] { MakeSomething(); }},
        {5, "drag", [&] { DragSomething(); }},
        {3, "delete", [&] { ED_selection.DeleteSelected(); }},
        {3, "link", [&] { ED_selection.SetParentOfSelected(Below(3) ? static_cast<i32>(Any()) : -1); }},
        {2, "draw", [&] { DrawArea(); }},
        {2, "copy", ED_Copy},
        {2, "cut", ED_Cut},
        {3, "paste", ED_Paste},
        {3, "set", [&] { SetSomething(); }},
        {1, "hide", ED_HideSelected},
        {1, "show all", ED_UnhideSelected},
        {1, "group", [&] { ED_sel_groups.Add("group", ED_SEL_Names()); }},
        {1, "reload", [&] { ED_SelectBESTypesReload(Below(2)); }},
        {1, "reload geometry", [&] { GAM_ED_ReloadSelectedTypesGeometry(Below(2)); }},
        {1, "new corner",
         [&] {
           Send(AIA_COMMAND_INSERT_MODE);
           ClickAt({Metres() / 4, -3, 0});
         }},
        {1, "select corners", [&] { Send(AIA_COMMAND_SELECT_VERTICES_OF_POLYS); }},
        {1, "weld", [&] { Send(AIA_COMMAND_WELD_SELECTED); }},
        {1, "save", [&] { ED_SCN_Save(YARD, 0); }},
        {1, "test game", [&] { PlayTheScene(); }},
        {5, "undo", ED_Undo},
        {3, "redo", ED_Redo},
    };
    // The weights add up to 52, so undo, with 5, comes up about once in ten doings.
    u32 sum = 0;
    for (const auto& doing : doings) sum += doing.weight;
    // Takes the weights off one by one until the rest falls within an entry: 12 less 6 for choose
    // and 5 for make leaves 1, which is below 5, so drag is run. As the draw is below the sum, the
    // walk ends inside the table.
    u32 chosen = Below(sum);
    const auto* doing = doings;
    while (chosen >= doing->weight) chosen -= doing++->weight;
    // Noted before it runs, so that a failure message includes the doing that caused it.
    done += FMT_Text(" %s,", doing->name);
    // Goes by the names in the table, so renaming undo or redo there has to be followed here.
    walked = !strcmp(doing->name, "undo") || !strcmp(doing->name, "redo");
    doing->run();
    Frames(2);  // a tool may end in the first one
  }

  std::mt19937 random;
  std::string done;
  bool walked = false;  // the last doing was along the journal
};

TEST_F(LongWork, CanBeTakenBackAndDoneAgainStepByStep) {
  constexpr int DOINGS = 60;
  // The flag is 0 unless given, so plain runs repeat one session.
  random.seed(static_cast<u32>(GTEST_FLAG_GET(random_seed)));
  desk::OnDialog("IDD_ED_CREATELIGHT", [](s_WND* dlg) { desk::Click(dlg, IDOK); });
  WriteFile("house.bes", std::string("bes 1\nmaterial 0 \"g\\textures\\straw\" WO\n") + HOUSE);
  // Empties the journal, so that position 0 means the scene whose bytes are stored below.
  ED_scene.Clear();
  ED_scene.RecordSettings();
  const c_ED_scene& journal = ED_scene;
  std::map<size_t, std::string> scenes{{0, SceneBytes()}};  // by the steps that led there
  // Passes while an area is being drawn and at positions whose scene was not recorded; otherwise
  // the bytes must match.
  const auto check = [&] {
    const auto known = scenes.find(journal.cursor);
    return Draws() || known == scenes.end() ? testing::AssertionSuccess() : SceneIs(known->second);
  };
  for (int i = 0; i < DOINGS; i++) {
    const size_t steps = journal.steps.size(), cursor = journal.cursor;
    const bool drew = Draws();  // an area that the next step back closes first
    Work();
    // A new step can leave the number of steps as it was: with 5 steps and the cursor at 4, a
    // doing replaces the fifth, and there are 5 again with the cursor at 5. A redo ends in the
    // same numbers, and walked tells the two apart.
    const bool is_new = drew || journal.steps.size() != steps || (journal.cursor == steps && cursor < steps && !walked);
    // Scenes beyond the point where the journal branched belong to steps that no longer exist.
    // With the cursor at 4 the entries from 5 up go, and entry 4 stays.
    if (is_new) scenes.erase(scenes.upper_bound(std::min(cursor, journal.cursor)), scenes.end());
    ASSERT_TRUE(check()) << journal.cursor << " steps:" << done;
    // Does not replace an entry already there, so the first bytes recorded for a position remain
    // the measure.
    if (!Draws()) scenes.emplace(journal.cursor, SceneBytes());
  }
  while (journal.cursor) {
    ED_Undo();
    ASSERT_TRUE(check()) << "undone to " << journal.cursor << ":" << done;
  }
  // No step was made since the undoing began, so the same recorded scenes serve for the way
  // forward.
  while (journal.cursor < journal.steps.size()) {
    ED_Redo();
    ASSERT_TRUE(check()) << "redone to " << journal.cursor << ":" << done;
  }
}
