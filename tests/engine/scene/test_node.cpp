/*
 * Checks what can be done with nodes of the scene tree: copying, releasing, hanging them
 * elsewhere, finding them, hitting them with a line and bounding what rests. Trees are built from
 * short texts or by hand and owned by a t_Node at the root; a node given to a parent has to leave
 * its own t_Node first. Listener, hook, events and waypoints are shared by the whole program, so
 * the hook is taken away only after the nodes that need it are gone.
 */
#include "engine/physics/shapes.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/scene_events.h"
#include "engine/scene/waypoints.h"
#include "tests/engine/scene/scene_fixture.h"

static const char* const lamp = R"(bes 1
node object "post" at 1 0 0
  box 0.2 0.2 3  0 0 1.5
  phs mass 80
  node stage "bent"
    box 0.2 0.2 1
  end
  node light "bulb" at 0 0 3
    light 1 0.5 0 12
  end
end
node event "hum"
end
)";

TEST(Node, DuplicateLivesWithoutItsSource) {
  t_Node model = Model(lamp);
  s_NOD* post = model->children.at(0);
  // The copy must point to its own bent stage and not to that of the source, while gflags must
  // start again at 0.
  post->dstr = post->children.at(0);  // bent
  post->gflags = NG_DOOR;
  t_Node copy(BES_NOD_Duplicate(model.get(), nullptr, 0, 7));
  // The design is shared and counted, 2 while both trees live and 1 afterwards. This pointer may
  // still be read once the source is gone, because the copy holds a reference.
  const s_collision_design* design = post->phs->design;
  EXPECT_EQ(design->refs, 2);
  model.reset();
  EXPECT_EQ(design->refs, 1);

  EXPECT_EQ(copy->entity, 7u);
  EXPECT_EQ(copy->model->path, "g\\test");
  s_NOD* own = BES_GetNod(copy.get(), "post");
  EXPECT_EQ(own->gflags, 0u);
  EXPECT_EQ(own->model_root, copy.get());
  EXPECT_EQ(own->dstr, own->children.at(0));
  EXPECT_EQ(own->children.at(0)->dstr_owner, own);
  EXPECT_EQ(own->mesh->max.z, 3);
  const s_NOD* bulb = BES_GetNod(copy.get(), "bulb");
  const auto* light = static_cast<s_lig_light*>(bulb->data);
  EXPECT_EQ(light->radius, 12);
  EXPECT_EQ(light->pos, bulb->pos);
  copy->pos->SetPos(0, 0, 10);
  c_Vector3 at;
  bulb->pos->GetWorldPos(&at);
  EXPECT_EQ(at, c_Vector3(1, 0, 13));
}

TEST(Node, DuplicateLeavesOtherEntitiesAlone) {
  const t_Node model = Model(lamp);
  t_Node house = Place(model.get(), 1);
  BES_NOD_SetParent(Place(model.get(), 2).release(), house.get());
  // Post, hum and the second entity. A copy takes the first two and is no entity until its owner
  // sets the flag, as Place does.
  ASSERT_EQ(house->children.size(), 3u);
  const t_Node copy(BES_NOD_Duplicate(house.get(), nullptr, 0, 3));
  EXPECT_EQ(copy->children.size(), 2u);
  EXPECT_FALSE(copy->flags & NF_ENTITY);
}

static std::vector<std::string> gone;

TEST(Node, ReleaseTellsEverybodyAndLeavesNoTrace) {
  BES_AddReleaseListener([](s_NOD* nod) { gone.push_back(nod->dev_name); });
  const t_Node root(new s_NOD);
  {
    const t_Node model = Model(lamp);
    BES_NOD_SetParent(Place(model.get(), 1).release(), root.get());
  }
  s_NOD* waypoint = BES_NOD_CreateWaypoint(12);
  BES_NOD_SetParent(waypoint, root->children.at(0));
  ASSERT_TRUE(COM_EVLIST_Find("HUM"));
  ASSERT_TRUE(COM_WP_Get(12));
  // The release of the model above was reported too. From here on six are expected: the root,
  // post, bent, bulb, hum and the waypoint.
  gone.clear();
  BES_ReleaseNOD(root->children.at(0));
  EXPECT_EQ(gone.size(), 6u);
  EXPECT_EQ(gone.front(), "test") << "from the top, while everything is still there";
  EXPECT_TRUE(root->children.empty());
  EXPECT_FALSE(COM_EVLIST_Find("hum"));
  EXPECT_FALSE(COM_WP_Get(12));
  BES_ReleaseNOD(nullptr);
}

TEST(Node, CannotHangBelowItself) {
  const t_Node root(new s_NOD);
  auto* a = BES_NOD_CreateDummy();
  auto* b = BES_NOD_CreateDummy();
  BES_NOD_SetParent(a, root.get());
  BES_NOD_SetParent(b, a);
  // Hanging a below its own child would cut both off from the root in a ring, so the call must
  // leave the tree as it was.
  BES_NOD_SetParent(a, b);
  EXPECT_EQ(a->parent, root.get());
  EXPECT_TRUE(b->children.empty());
  BES_NOD_SetParent(b, root.get());
  EXPECT_EQ(root->children, (std::vector<s_NOD*>{a, b}));
  EXPECT_TRUE(a->children.empty());
}

static uptr Hook(s_NOD* nod, u32 op, void* data) {
  if (op == UD_CREATE) nod->data = new int(5);
  // Here data is the source node. Adding 1 to its 5 gives the 6 that proves the hook made the
  // copy; with a shared pointer, both nodes would delete the same number.
  if (op == UD_COPY) nod->data = new int(*static_cast<int*>(static_cast<s_NOD*>(data)->data) + 1);
  if (op == UD_RELEASE) delete static_cast<int*>(nod->data);
  return op == UD_NAME ? reinterpret_cast<uptr>("Player") : 0;
}

TEST(Node, GameKindsBelongToTheHook) {
  COM_Register_ED_UD_function(Hook);
  {
    const t_Node player(BES_NOD_CreateUserDefined(257));
    EXPECT_STREQ(player->dev_name, "Player");
    const t_Node copy(BES_NOD_Duplicate(player.get(), nullptr, 0, 0));
    EXPECT_EQ(*static_cast<int*>(copy->data), 6);
  }
  COM_Register_ED_UD_function(nullptr);
}

TEST(Search, StaysInsideOneEntityWhereItShould) {
  const t_Node model = Model("bes 1\nnode dummy Door\nnode dummy seat id 9\nend\nend\n", "g\\seat.bes");
  t_Node car = Place(model.get(), 1);
  s_NOD* door = car->children.at(0);
  s_NOD* inner = Place(model.get(), 2).release();
  BES_NOD_SetParent(inner, door);
  // Below the door now stand this seat and inner, which has a Door and a seat of its own. Names
  // and ids occur twice, so the answers show where a search stops.
  s_NOD* seat = door->children.at(0);

  EXPECT_EQ(BES_GetNod(car.get(), "SEAT"), seat) << "a model root bears its file's name: what lies below comes first";
  EXPECT_EQ(BES_GetNod(inner, "nothing"), nullptr);
  EXPECT_EQ(BES_GetNodEntity(car.get(), "seat"), inner);
  EXPECT_EQ(BES_GetChild(car.get(), "seat"), nullptr);
  EXPECT_EQ(BES_FindNodNameBegin(door, "sea", 3, 0), seat);
  EXPECT_EQ(BES_GetSubEntity(car.get(), 9), seat);
  EXPECT_EQ(BES_GetSubEntity(inner, 9), inner->children.at(0)->children.at(0));
  EXPECT_EQ(BES_GetParentEntity(inner->children.at(0)), inner);

  // The id was looked up above, so a remembered answer would now lead to a node that is gone. The
  // seat of inner has the same id but belongs to another entity and must not step in.
  BES_ReleaseNOD(seat);
  EXPECT_EQ(BES_GetSubEntity(car.get(), 9), nullptr) << "nothing remembered outlives its node";
  EXPECT_EQ(BES_GetNodNoEntity(car.get(), "seat"), car.get());
  EXPECT_EQ(BES_GetNod(nullptr, "x"), nullptr);
}

TEST(Search, FindsNamesInOnesOwnLetters) {
  const t_Node root = Model("bes 1\nnode dummy Wächter\nend\nnode dummy Вышка\nend\n");
  s_NOD *guard = root->children.at(0), *tower = root->children.at(1);
  // The literal is split because c is a hex digit and would be read as part of the escape. The
  // single byte E4 and the two bytes of UTF-8 must mean the same letter, and case does not count.
  for (const char* name : {"Wächter",
                           "w\xE4"
                           "chter"})
    EXPECT_EQ(BES_GetNod(root.get(), name), guard) << name;
  EXPECT_EQ(BES_GetChild(root.get(), "Вышка"), tower);
  // The length 2 counts the bytes of the text as given, W and one for the umlaut, though the
  // stored name needs three for them.
  EXPECT_EQ(BES_FindNodNameBegin(root.get(), "W\xE4...", 2, false), guard);
  NOD_SetName(guard,
              "W\xE4"
              "chter");
  EXPECT_STREQ(guard->dev_name, "Wächter") << "also for scripts that compare it themselves";
  NOD_SetName(tower, ("1" + std::string(99, '\xFC')).c_str());
  // A name holds up to 63 bytes and an umlaut takes two of them: 1 + 31 * 2 = 63 here, and 31 * 2
  // = 62 below, where one free byte is too little for another.
  EXPECT_EQ(std::string(tower->dev_name).size(), 63u);
  const std::string longer(99, '\xFC');
  NOD_SetName(tower, longer.c_str());
  EXPECT_EQ(std::string(tower->dev_name).size(), 62u) << "no half letter";
  EXPECT_EQ(BES_GetNod(root.get(), longer.c_str()), tower);
}

TEST(Search, KnowsWhatStandsNow) {
  const t_Node model = Model(lamp);
  s_NOD *post = model->children.at(0), *bent = post->children.at(0);
  EXPECT_FALSE(BES_NOD_IsNoLowDstr(bent));
  EXPECT_EQ(BES_OBJ_GetCurLodDstr(post->obj), post->obj);
  post->dstr = bent;
  // A stage starts with just a template, so its object has to be made before it can be the one
  // that stands.
  bent->obj = BES_CreateI3DObject_Instance(bent->obj_tpl, bent);
  EXPECT_TRUE(BES_NOD_IsNoLowDstr(bent));
  EXPECT_EQ(BES_OBJ_GetCurLodDstr(post->obj), bent->obj);
}

TEST(Picking, MeetsTurnedAndStretchedFaces) {
  const t_Node model = Model("bes 1\nnode object wall at 0 5 0 rot 0 0 90 scale 4 1 1\nbox 1 1 1\nend\n");
  s_NOD* wall = model->children.at(0);
  // The turned wall is 1 m wide along x and reaches from y = 3 to 7, so a line of 10 m meets it at
  // 0.3 of its length. Unturned it would reach to x = 2, and the line at x = 0.6 would hit it.
  const c_Vector3 start(0, 0, 0), seg(0, 10, 0), beside(0.6f, 0, 0);
  float t = 0;
  c_Vector3 hit, normal;
  ASSERT_TRUE(BES_NOD_LineIntersectCfaces(wall, &start, &seg, &t, &hit, &normal));
  EXPECT_NEAR(t, 0.3f, 1e-5f);
  EXPECT_TRUE(GAM_VEC_IsNear(hit, {0, 3, 0}, 1e-4f));
  EXPECT_TRUE(GAM_VEC_IsNear(normal, {0, -1, 0}, 1e-4f));
  EXPECT_FALSE(BES_NOD_LineIntersectCfaces(wall, &beside, &seg, &t, nullptr, nullptr));
  const c_Vector3 inside(0, 5, 0);
  EXPECT_TRUE(BES_NOD_LineIntersectCfaces(wall, &inside, &seg, &t, nullptr, nullptr)) << "both sides count";
  BES_compute_nod_center_point(wall, &hit);
  EXPECT_TRUE(GAM_VEC_IsNear(hit, {0, 5, 0}, 1e-4f));
}

TEST(Picking, NoLinePassesBetweenNeighbours) {
  const t_Node model = Model("bes 1\nnode object ground\nbox 200 200 1  0 0 -0.5\nend\n");
  for (int i = 0; i < 500; i++) {
    const c_Vector3 seam(static_cast<float>(i) * 0.137f, static_cast<float>(i) * 0.137f, 0), eye(-3.7f, 5.3f, 6.1f);
    // The top of the ground is two triangles that meet on one of its diagonals. Aiming at x = y
    // and at x = -y meets the shared edge whichever way the square is cut.
    for (const c_Vector3& other : {seam, c_Vector3(seam.x, -seam.y, 0)}) {
      const c_Vector3 seg = (other - eye) * 20.0f;
      c_Vector3 hit;
      float t = 0;
      ASSERT_TRUE(BES_NOD_LineIntersectCfaces(model->children.at(0), &eye, &seg, &t, &hit, nullptr));
      EXPECT_NEAR(hit.z, 0, 0.01f) << other.x << " " << other.y;
    }
  }
}

TEST(StaticBounds, HoldOnlyWhatRests) {
  const t_Node model = Model(R"(bes 1
node dummy street
  node object a
    box 1 1 1  10 0 0
  end
  node object b
    box 1 1 1
  end
end
node dummy yard
  node object crate
    box 1 1 1
    phs mass 5
  end
end
)");
  BES_NOD_CreateStaticBounds(model.get());
  BES_NOD_ClearNoSenceStaticBounds(model.get());
  s_NOD *street = model->children.at(0), *yard = model->children.at(1);
  ASSERT_TRUE(street->stat_bound);
  // Along x, a reaches from 9.5 to 10.5 and b from -0.5 to 0.5, together 11 m around 5. The crate
  // in the yard has a mass and can move, so the yard gets no bound.
  EXPECT_EQ(street->stat_bound->mid, c_Vector3(5, 0, 0));
  EXPECT_EQ(street->stat_bound->half, c_Vector3(5.5f, 0.5f, 0.5f));
  EXPECT_FALSE(yard->stat_bound || model->stat_bound || street->children.at(0)->stat_bound);
  BES_UpdateSecList(street->children.at(0));
  EXPECT_FALSE(street->stat_bound) << "something in it was moved";
}

TEST(Picking, FindsTheSameInLargeMeshes) {
  std::string text = "bes 1\nnode object balls\n";
  for (int i = 0; i < 20; i++) text += "ball 0.5  0 " + std::to_string(i * 2) + " 0\n";
  const t_Node model = Model(text + "end\n");
  const c_Vector3 start(0.05f, 40, 0.05f), seg(0, -80, 0), past(2, 40, 0);
  float t = 0;
  c_Vector3 hit;
  ASSERT_TRUE(BES_NOD_LineIntersectCfaces(model->children.at(0), &start, &seg, &t, &hit, nullptr));
  // The line runs down through all twenty balls, and the nearest hit has to win: the top of the
  // last one, at 38 + 0.5. The tolerance allows for a ball made of flat faces.
  EXPECT_NEAR(hit.y, 38.5f, 0.05f);
  EXPECT_FALSE(BES_NOD_LineIntersectCfaces(model->children.at(0), &past, &seg, &t, &hit, nullptr));
}
