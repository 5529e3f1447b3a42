// The bunker in the editor.
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "game/exports.h"
#include "game/scene/special_objects.h"
#include "tests/game/editor/designer.h"

class BunkerEditor : public c_Designer {
 protected:
  void SetUp() override {
    ASSERT_TRUE(Start({"--editor", "levels\\bunker\\bunker.sco"}));
    Frames(2);
  }
  static s_NOD* Part(const char* entity, const char* name) { return BES_GetNodNoEntity(Root(entity), name); }
  // Walks the object's linked list of sector links and names each as entity/sector, so that equal
  // sectors of two copies of one model can be told apart.
  static t_Names RoomsOf(const s_NOD* object) {
    t_Names rooms;
    for (const s_I3D_obj_seclink* link = object->obj->sectors; link; link = link->next)
      rooms.push_back(BES_GetParentEntity(link->sector->nod)->dev_name + std::string("/") +
                      link->sector->nod->dev_name);
    return rooms;
  }
};

TEST_F(BunkerEditor, ObjectsFindTheRoomsOfALaterModelAndWhatWasSetIsKept) {
  constexpr const char* COPY = "levels\\bunker\\copy.sco";
  const auto levels = [] { return static_cast<s_BES_LodNod*>(Part("mast", "levels")->data); };
  EXPECT_FALSE(ED_SCN_ChangedFromSave());
  s_NOD* second = ED_ent_list.GetNod(ED_OBJ_Insert("levels\\bunker\\bunker.bes", 0, 0));
  strcpy(second->dev_name, "second");
  second->pos->SetPos({0, 20, 0});
  // With the second bunker moved 20 along y, y 23 lies 3 into it. The crate is not moved, so after
  // reopening it must still be in the first one.
  Root("drum1")->pos->SetPos({-3, 23, 0.1f});
  levels()->dist[0] = 12;
  ASSERT_TRUE(ED_SCN2_Save(COPY, 0) && ED_SCN_Open(COPY));

  EXPECT_EQ(RoomsOf(Part("drum1", "drum")), t_Names{"second/hall"});
  EXPECT_EQ(RoomsOf(Root("crate")->children[0]), t_Names{"bunker/store"});
  // Both copies have parts of the same names, so each arch must find its twin inside its own
  // model. A doorway has none.
  for (const char* bunker : {"bunker", "second"}) {
    EXPECT_EQ(static_cast<s_BES_Portal*>(Part(bunker, "arch_west")->data)->twin, Part(bunker, "arch_east")->data);
    EXPECT_FALSE(static_cast<s_BES_Portal*>(Part(bunker, "doorway")->data)->twin);
  }
  EXPECT_EQ(levels()->dist, (std::vector<float>{12, 0}));
  EXPECT_EQ(Root("sash_store")->parent, Root("store"));
  EXPECT_EQ(Root("crates")->special->occluder_factor, 0.5f);
}

TEST_F(BunkerEditor, MarkersShowThatTheyHangInARoomAndFollowTheirSwitch) {
  EXPECT_TRUE(Part("outside_point1", "Icon_wrong")->flags & NF_INACTIVE_SHAPE);
  // The count belongs to a frame already drawn, so a new frame has to pass after the switch before
  // the two can be compared.
  const u32 all = BES_REN_Stats().objects;
  ED_SpecialObj_SetKindShown(Root("outside_point1"), 1);
  Frames(1);
  EXPECT_LT(BES_REN_Stats().objects, all);
}
