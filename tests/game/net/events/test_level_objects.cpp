// What a level's scripts and menus do reaches the other players.
#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/scene/entity_list.h"
#include "game/scene/level/level.h"
#include "tests/game/net/network_game.h"

namespace {

s_NOD* Drum() { return BES_GetNodEntity(ED_ent_list.root_nod, "drum"); }
s_NOD* Stage() { return Drum()->children[0]->dstr; }
c_Vector3 StagePlace() { return Stage()->pos->GetWorldMatrixPtr()->Row(3); }
s_NOD* OfHoist(const char* name) { return BES_GetNod(BES_GetNodEntity(ED_ent_list.root_nod, "hoist"), name); }

}  // namespace

TEST_F(NetworkGame, AStageFliesAndItsObjectComesBackForEverybody) {
  Serve("dm", "", "lakeside");
  Join(ann);
  const c_Vector3 stood = server.Do([] { return StagePlace(); });
  server.Do([] {
    GM_level.ObjScr_Message(Drum(), 0, 0, 0, nullptr);
    const c_Vector3 impulse(40, 0, 0), at = StagePlace();
    COM_Tesmor_ApplyExternalImpulse(Stage(), &impulse, &at);
  });
  Await(server, "rest", [] { return COM_Tesmor_IsSleeping(Stage()) != 0; });
  const c_Vector3 lies = server.Do([] { return StagePlace(); });
  ASSERT_GT(lies.DistXY(stood), 0.5f);
  Await(
      ann, "the lid's place", [lies] { return StagePlace().Dist(lies) < 0.01f; }, 50);
  server.Do([] { GM_level.ObjScr_Tick(Drum(), 10); });
  Await(
      ann, "the new drum", [stood] { return StagePlace().Dist(stood) < 0.01f; }, 50);
}

TEST_F(NetworkGame, AnObjectsScriptTalksToItselfOnTheOtherMachines) {
  Serve("dm", "", "lakeside");
  Join(ann);
  for (const float height : {0.3f, 4.0f}) {
    ann.Do([] { GM_level.UseSceneObject(OfHoist("lever"), Own()); });
    for (s_Player* machine : {&server, &ann}) {
      Await(
          *machine, "the block",
          [height] {
            return std::fabs(OfHoist("block")->pos->GetWorldMatrixPtr()->Row(3).z - height) < 0.05f &&
                   COM_Tesmor_IsConstraintInserted(OfHoist("rope")) == (height > 1);
          },
          100);
    }
  }
}

TEST_F(NetworkGame, CallsOfTheCommandMenuReachTheOwnSideOrAll) {
  constexpr u32 KEY_2 = 3, KEY_3 = 4;
  const auto choose = [this](u32 key) {
    ann.Do([key] { INP_HostKey(key, 1); }), Play(2);
    ann.Do([key] { INP_HostKey(key, 0); }), Play(5);
  };
  Serve("flag");
  Join(ann), Enter(ann, 0), Join(ben), Enter(ben, 1);
  Put(ben, {-33, 0, 0}, 0);
  Press(ann, CTL_COMMAND_MENU), choose(KEY_3);
  EXPECT_TRUE(ann.Do([] { return program.session->Driver()->HasText("Follow me"); }));
  EXPECT_FALSE(ben.Do([] { return program.session->Driver()->HasText("Follow me"); }));
  Play(60);
  Press(ann, CTL_COMMAND_MENU), Press(ann, CTL_QUICK_KEY), choose(KEY_2);  // "More", "No"
  EXPECT_TRUE(ben.Do([] { return program.session->Driver()->HasText("No"); }));
}
