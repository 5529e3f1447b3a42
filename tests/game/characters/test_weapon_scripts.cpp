// Weapons with scripts: those of the sample game, and some that are written here.
#include <fstream>

#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/script/script.h"
#include "game/characters/first_person_hands.h"
#include "game/core/script/load.h"
#include "game/core/view_modes.h"
#include "game/script/api.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"
#include "tests/game/characters/course.h"

namespace {

// Each test starts on the course with the hands at rest. The assertions in SetUp are fatal, so a
// course that can't be entered skips the test body.
class WeaponScripts : public c_Course {
 protected:
  void SetUp() override {
    ASSERT_TRUE(Enter());
    ASSERT_TRUE(Until([] { return GM_fpv.action == FPV_NONE; }));
  }
  // Looks the weapon up anew on each call, so it follows a change of weapon. The player must have
  // one in hand, as the pointer is not checked.
  static c_weap& Held() { return *Me().GetCurWeapon(); }
  // The node must exist in the model whether or not a bayonet is fitted; only its flag tells the
  // two apart.
  static bool HasBayonet(s_NOD* model) { return !(BES_GetNod(model, "bayonet")->flags & NF_NOT_RENDERED); }

  // Writes, compiles and loads a script whose OnEvent has the given body. The record names the
  // event type that the body reads: weapon scripts and hands scripts get different ones. The
  // counter gives each script of a test its own file name.
  u32 Compile(const std::string& record, const std::string& body) {
    GAM_SCR_DeclareApi();
    const std::string name = "script" + std::to_string(scripts++);
    std::ofstream(written + "/" + name + ".c") << "int OnEvent(" << record << " *e) {" << body << "}\n";
    const char* const errors = SCR_CompileScript("", (name + ".c").c_str(), (name + ".scr").c_str());
    EXPECT_EQ(errors, nullptr) << errors;
    return GAM_SCR_Load(name.c_str(), "test");
  }
  // The old script is deleted first, unless the slot is 0, and the slot then owns the new one.
  static void Replace(u32* script, u32 by) {
    if (*script) SCR_DeleteScript(*script);
    *script = by;
  }
  u32 scripts = 0;
};

TEST_F(WeaponScripts, CartridgesLeaveTheWeaponToTheRightInEitherView) {
  Put({-6, -6, 0});
  for (const int view : {GAM_VIEW_FIRST_PERSON, GAM_VIEW_THIRD_PERSON}) {
    SCOPED_TRACE(view);
    GAM_options.SetViewMode(view);
    // Without this the cartridge of the first view would still satisfy the wait for the second.
    GM_weapons.cartridges.clear();
    Do("button 2 1");
    Seconds(0.6f);
    Do("button 1 0.05");
    ASSERT_TRUE(Until([] { return GM_weapons.cartridges.size() == 1; }, 0.2f));
    // The translation of the cartridge relative to the player, read afresh at each call: at first
    // it is near the weapon, two seconds later it lies to the right (x) at the player's own level
    // (z).
    const auto place = [] { return GM_weapons.cartridges[0]->body->pos->GetWorldMatrixPtr()->Row(3) - Me().pos; };
    EXPECT_LT(place().Dist({0, 0.4f, 1.5f}), 0.3f);
    Seconds(2);
    EXPECT_GT(place().x, 0.7f);
    EXPECT_NEAR(place().z, 0, 0.05f);
  }
}

TEST_F(WeaponScripts, TheHandsReloadInTheTimeThatTheScriptGives) {
  Me().inventory.SelectWeaponOfType(PISTOL, 1);
  Frames(2);
  Held().rounds[0] = 1;
  Held().Reload(1, 1);
  Seconds(0.9f);
  // Half of 2.4 s of animation has passed after 0.9 s, so the whole takes 1.8 s. One second more
  // makes 1.9 s, when weapon and hands must both be free.
  EXPECT_NEAR(GM_fpv.current.entries[0].time, 2.4f / 2, 0.05f);
  Seconds(1);
  EXPECT_FALSE(Held().IsBusy());
  EXPECT_EQ(GM_fpv.action, FPV_NONE);
}

TEST_F(WeaponScripts, AFittedBayonetShowsStabsAndStaysOnTheDroppedRifle) {
  c_GM_player* const other = Add({0, 1.5f, 0}, 1, "arv", "", e_GM_pl_control::remote_human);
  ASSERT_TRUE(other);
  EXPECT_FALSE(HasBayonet(Held().type->fpv_display) || HasBayonet(Held().model));
  Held().ToggleBayonet(1);
  Seconds(1.5f);
  EXPECT_TRUE(HasBayonet(Held().type->fpv_display) && HasBayonet(Held().model));

  Me().view.pitch = 0.25f;
  Do("button 1 0.05");
  Seconds(0.7f);
  EXPECT_EQ(other->GetPhase(), e_GM_pl_phase::dead);
  // The victim is dead, yet no round is gone and no cartridge flew, so the button stabbed and did
  // not fire.
  EXPECT_EQ(Held().rounds[0], 20u);
  EXPECT_TRUE(GM_weapons.cartridges.empty());

  ASSERT_TRUE(Me().inventory.DropWeapon(0));
  Seconds(2);
  const u32 type = GM_items.FindTypeByWeap(RIFLE);
  s_GM_item* rifle = nullptr;
  ASSERT_EQ(GM_items.FindInSphere({Me().pos, 5}, &type, 1, &rifle, 1), 1u);
  EXPECT_TRUE(HasBayonet(rifle->nod));
}

TEST_F(WeaponScripts, AScriptForbidsShotsAndHearsOfAmmunition) {
  // The script locks the weapon by its own flag: event 5 with input[4] sets it, event 7 answers
  // whether a shot is allowed, and event 15 with a value and data 40 clears it. The flag must last
  // from one event to the next.
  Replace(&Held().weap_script, Compile("s_SC_Weapscr_info", R"(
      if (e->code == 5 && e->input[4]) e->flags = 1;
      if (e->code == 7) e->answer = !e->flags;
      if (e->code == 15 && e->value && e->data == 40) e->flags = 0;
      return 1;)"));
  Hold("R", 0.1f);
  Do("button 1 0.05");
  Me().inventory.NextWeaponInSlot(1);
  Seconds(1);
  ASSERT_EQ(Held().type->id, RIFLE);
  EXPECT_EQ(Held().rounds[0], 20u);

  // With no spare rounds left, the player walks over the created item. The script must hear of it
  // and unlock, so the next shot takes the rifle from 20 to 19.
  Me().inventory.SetAmmo(Held().type->magazines[0].ammo, 0, false);
  s_GM_itemcreate rounds;
  rounds.type = 5;
  rounds.pos = {0, 1, 0.1f};
  GM_items.Create(rounds, 1);
  Seconds(0.8f);
  Hold("W", 0.7f);
  Do("button 1 0.05");
  Seconds(0.2f);
  EXPECT_EQ(Held().rounds[0], 19u);
}

TEST_F(WeaponScripts, NoAnswerOfAScriptHoldsTheHandsOrLeavesThemAFreedWeapon) {
  const char* const bodies[] = {
      "if (e->code == 4) { e->answer = 0x7FC00000; return 1; } return 0;",
      "if (e->code == 5) e->answer = 0x7F800000; else e->time = 0.2f; return 1;",
      "if (e->code == 4) SC_P_SetWeapons(e->player, 0, 0, 0); return 0;",
      "if (e->code == 5) SC_P_SetWeapons(e->player, 0, 0, 0); e->time = 0.2f; return 1;",
      "if (e->code == 1) SC_FPV_InitExtAnimSystem(e->weapon, 1, \"\"); e->anim_set = 1; e->time = 0.2f; return 1;",
  };
  for (const char* const body : bodies) {
    SCOPED_TRACE(body);
    // Some of the bodies take the weapons away during an event, so the next round may have to hand
    // the rifle out again.
    if (!Me().inventory.HasWeapon(RIFLE)) Me().inventory.AddWeapon(RIFLE);
    Me().inventory.SelectWeaponOfType(RIFLE, 1);
    Me().inventory.AddAllAmmo(true);
    // The hands script belongs to the weapon type and not to the single weapon.
    Replace(&Held().type->fpv_script, Compile("s_SC_Fpvscr_info", body));
    Held().rounds[0] = 1;
    Held().Reload(1, 1);
    Seconds(0.4f);
    EXPECT_EQ(GM_fpv.action, FPV_NONE);
    // Either the script took the rifle away or the reload came to its end. The order of the two
    // conditions matters, as Held() may only be asked for the rifle while the player has it.
    EXPECT_TRUE(!Me().inventory.HasWeapon(RIFLE) || Held().rounds[0] == 20);
  }
}

}  // namespace
