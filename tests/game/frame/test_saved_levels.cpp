// What a saved game brings back of all that scripts and players can do to a level, however it went on afterwards: in
// the same run and in a new program.
#include "engine/scene/ladders.h"
#include "engine/scene/scene_events.h"
#include "game/ai/hideout.h"
#include "game/characters/anim/manm.h"
#include "game/characters/player_script.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/save_and_load.h"
#include "game/level/ladders.h"
#include "game/level/object_scripts.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/script/functions/display.h"
#include "game/script/functions/general.h"
#include "game/script/functions/mission.h"
#include "game/script/functions/nodes.h"
#include "game/script/functions/objects.h"
#include "game/script/functions/physics.h"
#include "game/script/functions/players.h"
#include "game/script/functions/world.h"
#include "game/weapons/items.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "tests/game/scene/yard.h"

// Runs a table of changes against one level. Check reads every row's text at five moments: before
// the change, after it, after a load in the same run, after a load in a new program, and after
// that state was saved and loaded once more. The last three must equal the second.
class SavedLevels : public c_Yard {
 protected:
  // One change and the way to look at it. see gives text, so that numbers, names and flags are
  // compared alike and a failure shows both sides. All rows of a table act on the same level one
  // after another, so a row may rely on what an earlier row's before has kept.
  struct s_Row {
    const char* what;
    std::function<void()> before;      // the game is saved
    std::function<void()> afterwards;  // null: nothing can undo it
    std::function<std::string()> see;
  };

  static s_NOD* Part(const char* entity, const char* name) { return BES_GetNod(Entity(entity), name); }
  // Two decimals are the tolerance of all places compared here: 3.001 and 3.004 both read 3.00 and
  // count as the same.
  static std::string Text(float x) { return FMT_Text("%.2f", x); }
  static std::string Text(const c_Vector3& v) { return FMT_Text("%.2f %.2f %.2f", v.x, v.y, v.z); }
  static std::string YesNo(bool yes) { return yes ? "yes" : "no"; }
  // The position in the world, so it also shows when a node above this one stands elsewhere.
  static std::string PlaceOf(s_NOD* nod) {
    c_Vector3 at;
    SC_NOD_GetWorldPos(nod, &at);
    return Text(at);
  }
  // Where it shows, and where others meet it.
  static std::string BodyOf(s_NOD* nod) {
    // Depth first: the node's own body counts before those of its children, and the first one
    // found ends the search. Where there is none at all the text is empty.
    s_Tesmor_obj_state state;
    if (COM_Tesmor_GetState(nod, &state)) return PlaceOf(nod) + ", " + Text(state.pos);
    for (s_NOD* const child : nod->children)
      if (const std::string found = BodyOf(child); !found.empty()) return found;
    return "";
  }
  static std::string Script(s_NOD* nod) { return nod->obj_script ? "script " + nod->obj_script->given : "none"; }
  // Replaces the whole transform and not the position alone. The row of the moved gun therefore
  // reads the gun's transform first and changes only pos.x.
  static void Move(s_NOD* nod, const c_Vector3& to) {
    const s_SC_NOD_transform place{to, {0, 0, 1}, {1, 1, 1}};
    SC_NOD_SetTransform(nod, &place);
  }

  // Numbers that scripts have kept.
  static u32 person, script, weapon, thing, part_of_thing, object, key_frames, hideout;

  // Takes all rows through one save and three loads. The checks within the loops are EXPECT, so
  // one row that is lost does not hide the others; the steps between them are ASSERT, as nothing
  // after a failed start, save or load would mean anything.
  void Check(const char* level, const std::vector<s_Row>& rows) {
    constexpr const char* SAVE = "levels.k3g";
    ASSERT_TRUE(StartLevel(level));
    Seconds(1);
    std::vector<std::string> found, saved;
    // Every row is read before any row changes something, so no text here shows another row's
    // work. The kept numbers are still 0 when the first table is read, which is why see has to
    // cope with a number that leads to nothing.
    for (const s_Row& row : rows) found.push_back(row.see());
    for (const s_Row& row : rows) row.before();
    Seconds(0.5f);
    for (const s_Row& row : rows) saved.push_back(row.see());
    // A row whose text stays the same would pass after each load without proving anything.
    for (size_t i = 0; i < rows.size(); i++) EXPECT_NE(saved[i], found[i]) << rows[i].what << " did nothing";
    ASSERT_TRUE(GAM_SAV_Save(SAVE, nullptr));
    // Undone only after the save is written. If a load did not touch the thing, see would now find
    // the later state instead of the saved one.
    for (const s_Row& row : rows)
      if (row.afterwards) row.afterwards();
    Seconds(0.5f);

    // Waits as long as the game ran between the change and the first reading, so that what needs
    // some frames to take effect has had them here, too.
    const auto expect_all = [&](const char* when) {
      Seconds(0.5f);
      for (size_t i = 0; i < rows.size(); i++) EXPECT_EQ(rows[i].see(), saved[i]) << rows[i].what << ", " << when;
    };
    ASSERT_TRUE(GAM_SAV_LoadFresh(SAVE));
    expect_all("in the same run");
    // Only the game ends here. The test goes on, so saved and the static numbers still hold what
    // the first run gave them.
    ASSERT_EQ(Stop(), EXIT_GOOD);
    ASSERT_TRUE(Start({"--load", SAVE}));
    expect_all("in a new program");
    // Who begins it anew finds it as its scene has it.
    ASSERT_TRUE(GAM_SAV_Save(SAVE, nullptr) && GAM_SAV_LoadFresh(SAVE));
    // This file was written by a game that had itself been loaded. A change that a load applies
    // but does not remember for the next save is lost here and nowhere earlier.
    expect_all("saved and loaded again");
  }
};

// Static, so that lambdas which capture nothing can write a number in before and look it up in
// see, even after the game was started again.
u32 SavedLevels::person, SavedLevels::script, SavedLevels::weapon, SavedLevels::thing, SavedLevels::part_of_thing,
    SavedLevels::object, SavedLevels::key_frames, SavedLevels::hideout;

// Rows that share an object touch different sides of it: one moves the mast and another gives it a
// script, one switches the generator off and another sets it going.
TEST_F(SavedLevels, AreAsTheyWereInTheBunker) {
  Check("levels\\bunker\\bunker.sco",
        {
            {"a moved object",
             [] {
               Move(Entity("mast"), {3, 4, 5});
             },
             [] {
               // Moved on and not back: a load that left the mast alone would read 6.00 7.00 8.00
               // where 3.00 4.00 5.00 is wanted.
               Move(Entity("mast"), {6, 7, 8});
             },
             [] { return PlaceOf(Entity("mast")); }},
            {"a part that was moved",
             [] {
               Move(Part("sign", "post"), {0, 0, 1});
             },
             nullptr, [] { return PlaceOf(Part("sign", "post")); }},
            {"a moved door",
             [] {
               // The text joins three places that must all follow the door: its node, its body,
               // and the sphere of the object that Door() gives.
               Move(Entity("door"), {-8, 2, 0});
             },
             nullptr, [] { return BodyOf(Entity("door")) + ", " + Text(Door().sphere.center); }},
            {"a hidden object", [] { SC_NOD_Hide(Entity("shield"), 1); }, [] { SC_NOD_Hide(Entity("shield"), 0); },
             [] { return YesNo(Entity("shield")->flags & NF_NOT_RENDERED); }},
            {"one hidden with all below it", [] { SC_DUMMY_Set_DoNotRenHier("lamp", 1); },
             [] { SC_DUMMY_Set_DoNotRenHier("lamp", 0); },
             [] { return YesNo(Entity("lamp")->flags & NF_HIERARCHY_OFF); }},
            {"a body that was taken away", [] { SC_Tesmor_Delete(Entity("crate")); }, nullptr,
             [] { return YesNo(SC_Tesmor_IsValid(Body("crate"))); }},
            {"a joint that was cut", [] { SC_Tesmor_IkJoint_Remove(Part("hoist", "rope")); },
             [] { SC_Tesmor_IkJoint_Add(Part("hoist", "rope")); },
             [] { return YesNo(SC_Tesmor_IkJoint_IsInserted(Part("hoist", "rope"))); }},
            {"a script that was given", [] { SC_SetObjectScript(Entity("mast"), "levels\\bunker\\sign"); },
             [] { SC_SetObjectScript(Entity("mast"), nullptr); }, [] { return Script(Entity("mast")); }},
            {"a script that was taken away", [] { SC_SetObjectScript(Entity("drum2"), nullptr); }, nullptr,
             [] { return Script(Entity("drum2")); }},
            {"what a script wants to hear of", [] { SC_ObjScript_SetFlags(Entity("drum1"), 16); },
             [] { SC_ObjScript_SetFlags(Entity("drum1"), 0); },
             [] { return std::to_string(SC_ObjScript_GetFlags(Entity("drum1"))); }},
            {"a sound that was switched off", [] { SC_EventEnable("generator", 0); },
             [] { SC_EventEnable("generator", 1); },
             [] { return YesNo(COM_EVLIST_GetRun(static_cast<const s_BES_Event*>(Entity("generator")->data))->off); }},
            {"a sound that goes on after its first impulse", [] { SC_EventImpuls("generator"); }, nullptr,
             [] {
               // off and started are separate flags of the event's run, so both rows can use the
               // one generator.
               return YesNo(COM_EVLIST_GetRun(static_cast<const s_BES_Event*>(Entity("generator")->data))->started);
             }},
            {"a shock", [] { GM_flow->SetShockTime(60); }, [] { GM_manager.shock_time = 0; },
             [] { return YesNo(GM_manager.shock_time > 0); }},
            {"a person's number", [] { person = SCR_H(SC_P_GetByEntityName("enemy")); }, nullptr,
             [] {
               // Only the number was kept. After a load it must lead to a person again, whatever
               // object stands for him by then, and his name tells whether it is the same one.
               const c_GNT_player* const known = SCR_P<c_GNT_player>(person);
               return known ? known->info.name : "nobody";
             }},
            {"his script's number", [] { script = SCR_H(SC_P_GetByEntityName("enemy")->info.script); }, nullptr,
             [] {
               // The script is told by the node it belongs to, since a script that was loaded has
               // no pointer in common with the one that was saved.
               const c_GM_PL_script* const known = SCR_P<c_GM_PL_script>(script);
               return known ? known->nod->dev_name : "none";
             }},
            {"his weapon's number", [] { weapon = SCR_H(GM_WeaponInHandOf(SC_P_GetByEntityName("enemy"))); }, nullptr,
             [] { return SCR_P<c_weap>(weapon) ? std::to_string(SCR_P<c_weap>(weapon)->type->id) : "none"; }},
            {"the number of key frames", [] { key_frames = SCR_H(SC_MANM_Create("g/geff/ring.manm")); },
             [] { SC_MANM_Release(SCR_P<c_MANM_Animation>(key_frames)); },
             [] { return Text(SC_MANM_GetLength(SCR_P<c_MANM_Animation>(key_frames), 0)); }},
            {"an object's number", [] { object = SCR_H(Part("sign", "board")); }, nullptr,
             [] { return SCR_P<s_NOD>(object) ? SCR_P<s_NOD>(object)->dev_name : "nothing"; }},
            {"an item that is not shown",
             [] {
               // The scene does not have this item, so a load has to make it again before it can
               // hide it. The braces zero the fields that are not set below.
               s_SC_ItemCreate create{};
               create.type = 1;
               create.pos = {-8, -10, 1};
               // The next row asks for this item's node, so it must stay behind this one.
               thing = SCR_H(SC_Item_Create(&create));
               SC_Item_EnableRendering(SCR_P<s_GM_item>(thing), 0);
             },
             [] { SC_Item_EnableRendering(SCR_P<s_GM_item>(thing), 1); },
             [] { return YesNo(SCR_P<s_GM_item>(thing) && SCR_P<s_GM_item>(thing)->not_rendered); }},
            {"the number of its node", [] { part_of_thing = SCR_H(SC_Item_GetScriptNod(SCR_P<s_GM_item>(thing))); },
             nullptr,
             [] {
               const s_NOD* const known = SCR_P<s_NOD>(part_of_thing);
               // Any node would not do: the number must lead to the very node that the item has
               // now. At the first reading known is null, which ends the test before the missing
               // item is asked for its node.
               return YesNo(known && known == SC_Item_GetScriptNod(SCR_P<s_GM_item>(thing)));
             }},
        });
}

TEST_F(SavedLevels, AreAsTheyWereAtTheOutpost) {
  static s_NOD* ladder;
  const auto find = [] {
    // Looked for anew at each call, because a pointer from before a load says nothing about the
    // ladders after it. With several ladders the last of the list is taken.
    ladder = nullptr;
    for (c_BES_Ladder* known : GNT_ladders.list) ladder = known->nod;
    return ladder;
  };
  Check("levels\\outpost\\outpost.sco",
        {
            {"a ladder that was shut", [find] { SC_Ladder_Enable(find(), 0); }, [find] { SC_Ladder_Enable(find(), 1); },
             [find] { return YesNo(GNT_ladders.FindLadder(find())->enabled); }},
            {"the number of a place to hide", [] { hideout = SCR_H(&GM_entities.hideouts.at(1)); }, nullptr,
             [] {
               // The place is known by the centre of its sphere, so a number that came to mean
               // another place shows as other coordinates.
               const c_GM_Hideout* const known = SCR_P<c_GM_Hideout>(hideout);
               return known ? Text(known->sphere.center) : "none";
             }},
        });
}

TEST_F(SavedLevels, AreAsTheyWereOnTheRange) {
  // Static, so that the rows need not capture it. The row that uses it joins the flags of both
  // seats: if only the driver's plays it reads yesno, and a load that mixed up the seats would
  // read noyes.
  static const auto seat = [](u32 i) { return GM_vehicles.Get(0)->GetSeat(i); };
  Check("levels\\range\\range.sco", {
                                        {"a moved gun",
                                         [] {
                                           s_SC_NOD_transform at;
                                           SC_NOD_GetTransform(Entity("gun"), &at);
                                           at.pos.x += 3;  // no part moves within it
                                           SC_NOD_SetTransform(Entity("gun"), &at);
                                         },
                                         nullptr, [] { return BodyOf(Entity("gun")); }},
                                        {"a driver's animation that plays", [] { seat(0)->pose_plays = true; }, nullptr,
                                         [] { return YesNo(seat(0)->pose_plays) + YesNo(seat(1)->pose_plays); }},
                                    });
}

// Entities change their numbers between save and load. The mast becomes 500 and the shield takes
// over the mast's old number, so a load that went by numbers would put the shield where the mast
// belongs.
TEST_F(SavedLevels, FindTheirObjectsByNameAfterTheLevelWasEdited) {
  ASSERT_TRUE(StartLevel("levels\\bunker\\bunker.sco"));
  Move(Entity("mast"), {3, 4, 5});
  ASSERT_TRUE(GAM_SAV_Save("edited.k3g", nullptr));
  GAM_LeaveGame();
  // Read after the game was left, so this is where the shield stands without any saved game.
  const std::string shield = PlaceOf(Entity("shield"));
  // Must be read before the loop, which gives the mast another number.
  const u32 number = Entity("mast")->entity;
  // The mast comes first because its number has to be free before the shield can take it. The
  // assertion in the loop checks that each got the number it asked for.
  for (const auto& [name, wanted] : {std::pair("mast", 500u), {"shield", number}}) {
    s_NOD* const nod = Entity(name);
    ED_ent_list.RemoveEntityKeepNode(nod->entity);
    ASSERT_EQ(ED_ent_list.AddNodAsEntity(nod, wanted), wanted);
  }
  ASSERT_TRUE(GAM_SAV_LoadFresh("edited.k3g"));
  EXPECT_EQ(PlaceOf(Entity("mast")), Text(c_Vector3(3, 4, 5)));
  // Failing here alone would mean that the shield was given a change of its number's former owner.
  EXPECT_EQ(PlaceOf(Entity("shield")), shield);
}
