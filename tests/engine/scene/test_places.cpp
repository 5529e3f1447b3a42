// Waypoints, events, ladders, barriers.
#include "engine/scene/barriers.h"
#include "engine/scene/ladders.h"
#include "engine/scene/scene_events.h"
#include "engine/scene/waypoints.h"
#include "tests/engine/scene/scene_fixture.h"

// Asking for number 0 gives the next free one, here 1 and then 2. A number that is taken or too
// large, such as 2 or 4000, gives no node at all.
TEST(Waypoints, KeepTheirNumbersAndWays) {
  const t_Node a(BES_NOD_CreateWaypoint(0)), b(BES_NOD_CreateWaypoint(0));
  EXPECT_EQ(a->value, 1u);
  EXPECT_EQ(b->value, 2u);
  EXPECT_FALSE(BES_NOD_CreateWaypoint(2));
  EXPECT_FALSE(BES_NOD_CreateWaypoint(4000));
  EXPECT_FALSE(COM_WP_Get(4000));
  b->pos->SetPos(3, 4, 0);
  c_COM_WP* first = COM_WP_Get(1);
  // Of the links 99, 2 and 4123 only 2 names an existing waypoint. The recalculation drops the
  // others and moves 2 to the front, so it has to be looked for in link[0] and no longer in
  // link[1].
  first->nlinks = 3;
  first->link[0] = 99;
  first->link[1] = 2;
  first->link[2] = 4123;
  COM_WP_SetRadius(1, 2);
  COM_WAY_RecalculateLengths();
  EXPECT_EQ(first->nlinks, 1);
  EXPECT_EQ(first->link[0], 2);
  // The way from the origin to (3, 4, 0) is 5 long, yet 6 is stored, so the length is not the bare
  // distance.
  EXPECT_EQ(first->len[0], 5);

  // A copy gets a number of its own and keeps the radius, but takes no links along.
  const t_Node copy(BES_NOD_Duplicate(a.get(), nullptr, 0, 0));
  EXPECT_EQ(copy->value, 3u);
  EXPECT_EQ(COM_WP_GetRadius(3), 2);
  EXPECT_EQ(COM_WP_Get(3)->nlinks, 0);
  EXPECT_EQ(COM_WP_CountNr(), 3);
}

TEST(Events, PlayByThemselvesOrOnAnImpulse) {
  const t_Node model = Model("bes 1\nnode event bang\nend\n");
  const t_Node placed = Place(model.get(), 1);
  s_BES_Event* event = COM_EVLIST_Find("bang");
  ASSERT_EQ(event->nod, placed->children.at(0)) << "not the one of the loaded model";
  // Clears the mark before the tick, so the answer tells whether this very tick started the event
  // and not an earlier one.
  const auto plays = [&](float dt) {
    event->playing = 0;
    COM_EVLIST_DoTick(dt);
    return event->playing != 0;
  };
  // With a pause of 2, a tick of 1.5 is too early, and 1 more makes 2.5, which is enough.
  event->least_pause = 2;
  // Kind 0 plays whenever the pause is over, kind 1 once for each impulse, and kind 2 waits for a
  // first impulse and then repeats by itself. An impulse does not wait for the pause and is used
  // up by the tick that plays it.
  for (u32 impulse = 0; impulse < 3; impulse++) {
    event->impulse = impulse;
    // Building again makes the event forget what it did in the pass before. The pointer found
    // above stays in use, so the build must leave the event where it is.
    COM_EVENTS_Tree_Build();
    EXPECT_FALSE(plays(1.5f));
    EXPECT_EQ(plays(1), impulse == 0);
    event->fired = 1;
    EXPECT_TRUE(plays(0.1f));
    EXPECT_EQ(event->fired, 0u);
    EXPECT_FALSE(plays(1.5f));
    EXPECT_EQ(plays(1), impulse != 1);
  }
  event->impulse = 0;
  // Switched off, the event no longer repeats, but an impulse still plays it one time.
  COM_EVENT_Enable(event, false);
  EXPECT_FALSE(plays(9));
  event->fired = 1;
  EXPECT_TRUE(plays(1));
  EXPECT_FALSE(plays(9));
  // Enabling plays the event at once and starts its pause anew, also when it was enabled already,
  // as in the second pass.
  for (const char* const before : {"switched off", "running"}) {
    COM_EVENT_Enable(event, true);
    EXPECT_TRUE(plays(0.1f)) << before;
    EXPECT_FALSE(plays(1.5f)) << before;
    EXPECT_TRUE(plays(1)) << before;
  }
  COM_EVENTS_Tree_Release();
}

TEST(Ladders, AreFoundAtTheirEndsAndInJumps) {
  const t_Node model = Model("bes 1\nnode dummy rungs id 5 at 0 0 1 rot 0 0 180\nladder 6 topexit\nend\n");
  t_Node house = Place(model.get(), 3, {10, 0, 0});
  COM_LADDER_Tree_Create(house.get());
  ASSERT_EQ(COM_LADDER_GetNumber(), 1);
  c_BES_Ladder* ladder = COM_LADDER_Get(0);
  EXPECT_EQ(COM_LADDER_Get(3, 5), ladder);
  EXPECT_EQ(COM_LADDER_Get(2, 5), nullptr);
  EXPECT_EQ(ladder->top_rung, 4u);
  // The top is 6 above the foot at height 1, thus 7, and half a unit behind the ladder as seen by
  // the climber.
  EXPECT_TRUE(GAM_VEC_IsNear(ladder->top, {10, 0.5f, 7}, 1e-4f));
  EXPECT_TRUE(GAM_VEC_IsNear(ladder->normal, {0, -1, 0}, 1e-4f));  // climbed from the south

  const c_Vector3 far(10, -2, 1), near(10, -0.3f, 1), north(0, 1, 0), south(0, -1, 0);
  // Starts with the wrong value, so that the check below proves that the call writes it.
  bool at_top = true;
  EXPECT_EQ(COM_LADDER_Get(&far, &near, &north, &at_top), ladder);
  EXPECT_FALSE(at_top);
  EXPECT_EQ(COM_LADDER_Get(&far, &near, &south, &at_top), nullptr) << "looks away";
  const c_Vector3 roof(10, 1, 7), edge(10, 0, 7);
  EXPECT_EQ(COM_LADDER_Get(&roof, &edge, &south, &at_top), ladder);
  EXPECT_TRUE(at_top);
  EXPECT_EQ(COM_LADDER_Get(&ladder->top, &ladder->top, nullptr, &at_top), nullptr) << "stands where he got off";
  // Both steps start at the foot. The first goes 0.05 sideways and 0.01 towards the ladder, the
  // second 0.01 sideways and 0.05 towards it, and only the second counts as climbing on.
  const c_Vector3 foot(10, -0.4f, 1), aside(10.05f, -0.39f, 1), back_first(10.01f, -0.35f, 1);
  EXPECT_EQ(COM_LADDER_Get(&foot, &aside, nullptr, &at_top), nullptr) << "steps aside";
  EXPECT_EQ(COM_LADDER_Get(&foot, &back_first, nullptr, &at_top), ladder);

  const c_Vector3 leap(10, -1, 3), caught(10, -0.4f, 4);
  // A jump may catch the ladder between two rungs, so the rung is a float.
  float rung = 0;
  EXPECT_EQ(COM_LADDER_GetJumpOn(&leap, &caught, &north, &rung), ladder);
  EXPECT_NEAR(rung, 2.5f, 1e-4f);
  EXPECT_EQ(COM_LADDER_GetJumpOn(&far, &near, &north, &rung), nullptr) << "below the first rung";
  EXPECT_EQ(COM_LADDER_GetJumpOn(&caught, &leap, &north, &rung), nullptr) << "has let go";

  bool from_below = false;
  EXPECT_EQ(COM_LADDER_GetForAI(&near, &roof, &from_below), ladder);
  EXPECT_TRUE(from_below);
  EXPECT_EQ(COM_LADDER_GetForAI(&near, &far, &from_below), nullptr) << "leads nowhere";
  ladder->enabled = false;
  EXPECT_EQ(COM_LADDER_Get(&far, &near, nullptr, &at_top), nullptr);

  // Giving up the placed node takes its ladder off the list, without a release of the tree.
  house.reset();
  EXPECT_EQ(COM_LADDER_GetNumber(), 0);
}

TEST(Barriers, AreCrossedFromBothSides) {
  const t_Node model = Model(R"(bes 1
node dummy fence
  barrier 3 4 2 1
end
node dummy fence2 at 0 9 0
  barrier 3 4 2 1
end
)");
  const t_Node yard = Place(model.get(), 6);
  COM_BARANIM_Tree_Create(yard.get());
  const c_Vector3 north(0, 1, 0), south(0, -1, 0), east(1, 0, 0);
  const struct {
    c_Vector3 from, dir;
    // The side on which the crossing starts: 0 for the south, 1 for the north.
    int point;  // -1 = none
    c_Vector3 target;
  } cases[] = {
      {{0.5f, -0.8f, 0}, north, 0, {0.5f, -0.5f, 0}},
      {{0.5f, 0.8f, 0}, south, 1, {0.5f, 0.5f, 0}},
      {{1.2f, -0.5f, 0}, north, 0, {1, -0.5f, 0}},
      {{0.5f, -0.8f, 0}, east, -1, {}},
      {{0.5f, -1.2f, 0}, north, -1, {}},
  };
  // The target is the nearest place on a line half a unit before the fence: x = 1.2 is cut to 1,
  // and from y = -1.2 the line is 0.7 away, more than the radius of 0.5. Looking east, along the
  // fence, finds nothing.
  for (const auto& c : cases) {
    int point = -1;
    c_Vector3 target;
    const s_sphere sphere{c.from, 0.5f};
    const c_BARANIM* found = COM_BARANIM_Get(&sphere, &point, &target, &c.dir, 0.4f);
    EXPECT_EQ(point, c.point);
    EXPECT_TRUE(GAM_VEC_IsNear(target, c.target, 1e-5f));
    EXPECT_EQ(found ? found->id : 0, c.point < 0 ? 0 : 6u * 4096);
  }
  // The number of the placed model times 4096 plus the place of the dummy in it names a barrier.
  // The first fence exists too, but lies 9 units away, outside of this sphere.
  const s_sphere second{{0, 9, 0}, 2};
  ASSERT_TRUE(COM_BARANIM_Get(&second, 6 * 4096 + 1));
  EXPECT_FALSE(COM_BARANIM_Get(&second, 6 * 4096));
  COM_BARANIM_Tree_Release();
}
