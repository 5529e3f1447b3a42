// The arrays of a level come from the polygon nodes of its scene.
#include "engine/core/log.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/core/run.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "tests/game/ai/movement/outpost.h"

// Edits the polygon nodes of the loaded outpost and builds the navigation arrays from them again.
// A change to a node takes effect only with the next GM_AIGA_Init, so each edit is followed by a
// call of it, and the test then asks the arrays for start points, reads the log and sends soldiers
// to see how a move ends.
static s_AIA_PolyData& Polygon(const char* name) {
  return *static_cast<s_AIA_PolyData*>(BES_GetNodEntity(ED_ent_list.root_nod, name)->data);
}

static bool IsLogged(const char* text) { return strstr(LOG_F_GetLogText(0), text) != nullptr; }

TEST_F(Outpost, GroundLeavesOutBlockersAndBrokenPolygonsAndRefusesCrossedOnes) {
  const c_Vector3 in_the_wall{3, -4, 0}, on_the_island{-14, 14, 0};
  EXPECT_FALSE(AIGA_StaticArray->SetStart(in_the_wall));
  EXPECT_TRUE(IsLogged("\"island\" (-18.0 10.0 0.0) is not connected"));
  // As a blocker the polygon no longer cuts the walls out of the static array, so a start inside
  // the wall is accepted there.
  Polygon("walls").flags = AIA_POLY_BLOCKER;
  Polygon("island").vertices[1] = 999999;
  ASSERT_TRUE(GM_AIGA_Init());
  EXPECT_TRUE(AIGA_StaticArray->SetStart(in_the_wall));
  EXPECT_FALSE(AIGA_DynamicArray->SetStart(on_the_island));
  EXPECT_TRUE(IsLogged("\"island\" is left out: its vertex 999999 does not exist"));

  GM_run.kind = GM_RUN_TEST;
  Send(Soldier(on_the_island), IN_THE_HUT);
  EXPECT_EQ(Outcome(), "failed 1");
  EXPECT_TRUE(IsLogged("can't walk: there is no walkable area under him, or it is too narrow"))
      << "his designer wonders";

  // Exchanging two neighbouring corners makes edges of the outline cross. The build then fails as
  // a whole and leaves a null array, which a later move must survive by failing.
  std::swap(Polygon("ground").vertices[0], Polygon("ground").vertices[1]);
  EXPECT_FALSE(GM_AIGA_Init());
  EXPECT_TRUE(IsLogged("\"ground\" (18.0 -18.0 0.0) crosses itself"));
  EXPECT_EQ(AIGA_StaticArray, nullptr);
  Send(Soldier(BEFORE_THE_HUT), IN_THE_HUT);
  EXPECT_EQ(Outcome(), "failed 1");
}
