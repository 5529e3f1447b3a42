/*
 * Checks the reading of models from text: what a good text turns into, how a bad one is refused,
 * and that two loads are independent. A sample yard is loaded and its nodes are looked up by name
 * or by their place among the children, which follows the text. Bad texts are loaded one after the
 * other, and the log is searched for file, line and reason. The list of cameras outlives a single
 * load, so it shows whether a refused text left something behind.
 */
#include "base/hash.h"
#include "engine/core/log.h"
#include "engine/physics/materials.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/waypoints.h"
#include "tests/engine/scene/scene_fixture.h"

static const char* const yard = R"(bes 1
info "me" "a yard" 12
camera "north" 0 -10 2  0 2 0  60
material 0 "" WO
material 7 "" C-
node object "crate" id 0x11 at 0 0 0.5 rot 0 0 90 scale 2 1 1   ; turned
  use 0
  box 1 1 1
  phs mass 40 group 1 sync obstacle
  node stage "crate broken"
    box 1 1 0.3
  end
  node object "lid"
    box 1 1 0.1  0 0 0.5
  end
end
node object "wall" at 5 0 0
  lods 30 60 inf
  v 0 0 0
  v 4 0 0
  v 4 0 3
  v 0 0 3
  f 0 1 2 3
  use 7
  f 0 1 2
  node lod "wall_1"
    plane 4 3
  end
  node lod "wall_2"
    plane 4 3
  end
end
node object "&marker"
  ball 1
  nocol
end
node dummy "gap" at 1 2 3
  prop "key" "free text"
  flags hidden 0x400000
end
node dummy "gap"
end
node object "door"
  box 0.9 0.05 2  0.45 0 1
  phs mass 30
  door hinge 0 0 0  0 0 2  0 90 friction 0.5 portal sound "wood"
end
node constraint "joint"
  prop "type" "hinge"
  prop "a" "door"
  prop "max" "90"
end
)";

TEST(Model, HoldsWhatItsTextSays) {
  COM_ColMat_InitFromIni();
  const t_Node root = Model(yard, "g\\yard\\old.yard.bes");
  ASSERT_TRUE(root);
  EXPECT_STREQ(root->dev_name, "old.yard");
  EXPECT_EQ(root->model->path, "g\\yard\\old.yard");
  EXPECT_EQ(root->id, 1u);

  s_NOD* crate = BES_GetChild(root.get(), "CRATE");
  ASSERT_TRUE(crate && crate->mesh && crate->obj && crate->phs);
  EXPECT_EQ(crate->id, 0x11u);
  EXPECT_EQ(crate->mesh->items.size(), 1u);
  EXPECT_EQ(crate->cfaces->size(), 12u);
  EXPECT_EQ(crate->cfaces->at(0).mat->code, 'W' | 'O' << 8);
  EXPECT_EQ(crate->phs->mass, 40);
  EXPECT_EQ(crate->phs->flags, 1u | PHS_SYNC);
  EXPECT_EQ(crate->phs->ai_obstacle, 1u);
  EXPECT_EQ(crate->phs->design->vtx.size(), 8u);
  EXPECT_TRUE(crate->obj->flags & I3D_OBJ_DYNAMIC);
  c_Vector3 corner;
  crate->pos->LocalToWorld(&corner, {0.5f, 0, 0});  // stretched along x, then turned from +x to -y
  EXPECT_TRUE(GAM_VEC_IsNear(corner, {0, -1, 0.5f}, 1e-5f));

  const s_NOD* stage = BES_GetNod(crate, "crate broken");
  EXPECT_EQ(stage->dstr_owner, crate);
  EXPECT_TRUE(!stage->obj && stage->obj_tpl);
  EXPECT_FALSE(BES_GetNod(crate, "lid")->flags & NF_LEVEL_COLLISION) << "it moves with the crate";

  const s_NOD* wall = BES_GetChild(root.get(), "wall");
  EXPECT_TRUE(wall->flags & NF_LEVEL_COLLISION);
  EXPECT_EQ(wall->mesh->items.size(), 2u) << "one for each material";
  ASSERT_EQ(wall->obj->lod->nmember, 3u);
  // The two lods stand side by side in the text but form a chain in the tree, the second below the
  // first. Together with the wall they make three members, one for each distance. Distances are
  // kept squared, 60 as 3600.
  const s_NOD* second = wall->children.at(0)->children.at(0);
  EXPECT_STREQ(second->dev_name, "wall_2");
  EXPECT_EQ(wall->obj->lod->member[2], second->obj);
  EXPECT_EQ(wall->obj->lod->dist2[1], 3600);

  EXPECT_FALSE(BES_GetNod(root.get(), "&marker")->obj);
  const s_NOD *gap = root->children.at(3), *other = root->children.at(4);
  EXPECT_STREQ(BES_NOD_GetProp(gap, "key"), "free text");
  EXPECT_EQ(BES_NOD_GetProp(gap, "none"), nullptr);
  EXPECT_EQ(gap->flags, NF_NOT_RENDERED | NF_NOT_SELECTABLE);
  // Without an id in the text, the hash of the name is taken. The second gap would get the same
  // one and must be given another, since an id may occur once in a model.
  EXPECT_EQ(gap->id, COM_HashString("gap"));
  EXPECT_NE(gap->id, other->id);

  s_NOD* door = BES_GetChild(root.get(), "door");
  EXPECT_TRUE(GAM_VEC_IsNear(door->phs->com, {0.45f, 0, 1}, 1e-5f));
  // The leaf points from the hinge, the line x = 0 and y = 0, to the centre of the door at x =
  // 0.45, as a vector of length 1 across the hinge.
  EXPECT_TRUE(GAM_VEC_IsNear(door->phs->door->leaf, {1, 0, 0}, 1e-5f));
  EXPECT_STREQ(door->phs->door->sound, "wood");
  const s_NOD* joint = BES_GetChild(root.get(), "joint");
  EXPECT_EQ(joint->id, 0u) << "whoever loads the model names them";
  EXPECT_EQ(static_cast<s_BES_Constraint*>(joint->data)->a, door);
}

TEST(Model, IsRefusedWithFileAndLineAndChangesNothing) {
  BES_CAM_Init();
  const t_Node good = Model(yard);
  ASSERT_EQ(BES_CAM_GetNumber(), 1);
  // The number in brackets is the line, counted from 1 with empty lines included; an empty text
  // reports 0. What can be judged only once a node is complete, such as a body without a shape, is
  // reported at the line of its end.
  const struct {
    const char *text, *error;
  } cases[] = {
      {"", "(0): this is no model"},
      {"bes 2\n", "(1): this is no model"},
      {"\nbes 1\nnode dummy a\nend\nwhat 1\n", "(5): unknown word \"what\""},
      {"bes 1\nnode object a\nbox 1 1\nend\n", "(3): something is missing"},
      {"bes 1\nnode object a\nbox 1 1 nan\nend\n", "(3): \"nan\" is no number"},
      {"bes 1\nnode object a\nbox 1 1 1 0 0 0 9\nend\n", "(3): \"9\" is one word too many"},
      {"bes 1\nnode object a\nv 0 0 0\nf 0 0 1\nend\n", "(4): a corner of the face"},
      {"bes 1\nnode object \"a\n", "(2): a text has no closing"},
      {"bes 1\nnode dummy a\n", "(2): node \"a\" has no end"},
      {"bes 1\nend\n", "(2): \"end\" belongs into a node"},
      {"bes 1\nnode dummy a id 5\nend\nnode dummy b id 5\nend\n", "(4): two nodes have this id"},
      {"bes 1\nnode object a\nuse 3\nend\n", "(3): there is no such material"},
      {"bes 1\nnode object a\nphs mass 1\nend\n", "(4): the body of \"a\""},
      {"bes 1\nnode object a\nlods 1 2\nend\n", "(4): \"a\" has 2 distances for 1"},
      {"bes 1\nnode dummy a\nlink 0 1\nend\n", "(4): \"a\" has only 0 fragments"},
      {"bes 1\ncamera c 0 0 0 0 1 0 60\nnode event e\nend\nnode constraint c\nend\n", "(6): \"c\" joins nodes"},
  };
  for (const auto& [text, error] : cases) {
    LOG_F_GetLogText(1);
    EXPECT_FALSE(Model(text, "g\\bad.bes")) << text;
    const char* log = LOG_F_GetLogText(0);
    const std::string expected = std::string("g\\bad.bes") + error;
    EXPECT_TRUE(log && strstr(log, expected.c_str())) << expected;
  }
  // The last text names a camera before it fails, so a count of 1 shows that a refused model adds
  // none.
  EXPECT_EQ(BES_CAM_GetNumber(), 1);
  EXPECT_STREQ(BES_CAM_GetName(0), "north");
  I3D_CameraProp camera;
  EXPECT_TRUE(BES_CAM_SetI3D_cam(0, &camera));
  // The second triple of the camera line is a direction and not a target: 0 2 0 comes out with
  // length 1.
  EXPECT_EQ(camera.dir, c_Vector3(0, 1, 0));
  EXPECT_FALSE(BES_CAM_SetI3D_cam(1, &camera));
  BES_CAM_Release();
  EXPECT_EQ(BES_Load("g\\there is no such model.bes", 0), nullptr);
}

TEST(Model, TwoLoadsShareNothing) {
  const t_Node a = Model(yard), b = Model(yard);
  const s_NOD *one = BES_GetNod(a.get(), "crate"), *two = BES_GetNod(b.get(), "crate");
  // Copies of one loaded model share the design and count its references; two loads of the same
  // text must each make their own.
  EXPECT_NE(one->mesh, two->mesh);
  EXPECT_NE(one->phs->design, two->phs->design);
}

TEST(Model, GlassTemplateSaysWhatHangsTogether) {
  const t_Node root = Model(R"(bes 1
node dummy "pieces"
  link 0 2
  held 1
  node object a
    plane 1 1
  end
  node object b
    plane 1 1
  end
  node object c
    plane 1 1
  end
end
)");
  ASSERT_TRUE(root);
  const s_BES_NodExtra& pieces = *root->children.at(0)->extra;
  EXPECT_EQ(pieces.fragments, 3u);
  // The table has one row of 3 for each piece. Link 0 2 is entered both ways, at 0 * 3 + 2 = 2 and
  // 2 * 3 + 0 = 6. Links stand before the pieces in the text, so their numbers can be checked only
  // when the node ends.
  EXPECT_EQ(pieces.touch, (std::vector<u8>{0, 0, 1, 0, 0, 0, 1, 0, 0}));
  EXPECT_EQ(pieces.held, (std::vector<u8>{0, 1, 0}));
}
