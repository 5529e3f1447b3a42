/*
 * Checks the geometry that placements and collisions rest on: building, splitting and inverting
 * matrices, positions that follow a parent, and hits on a turned box. The matrix tests compare
 * whole matrices through Build and Difference, not angles and scales, because different parts can
 * describe the same matrix: scales of -1, -1, 1 equal a half turn.
 */
#include <gtest/gtest.h>

#include <random>

#include "base/box.h"
#include "base/placement.h"

namespace {

// The nine values are three angles, three scales, then the position, the order in which
// GAM_MAT_Decompose fills `out`.
c_Matrix Build(const float (&v)[9]) {
  c_Matrix m;
  GAM_MAT_FromPosRotScale(&m, v[0], v[1], v[2], v[3], v[4], v[5], v[6], v[7], v[8]);
  return m;
}

float Difference(const c_Matrix& a, const c_Matrix& b) {
  float largest = 0;
  for (int i = 0; i < 4; i++)
    for (int j = 0; j < 4; j++) largest = std::max(largest, std::fabs(a.m[i][j] - b.m[i][j]));
  return largest;
}

TEST(Matrix, DecomposedPartsRebuildIt) {
  std::vector<std::array<float, 9>> cases = {
      {0.3f, 0.5f, 0.7f, 1, 2, 3, 4, 5, 6},   {0.4f, 0, PI, 1, 2, 3, 0, 0, 0},  // upright, turned round
      {0, PI / 2, 0, 2, 2, 2, 0, 0, 0},       {1, 0.2f, 3.1415f, 1, 2, 3, 0, 0, 0},
      {0.3f, 0.5f, 0.7f, -1, -1, 1, 0, 0, 0}, {0.3f, 0.5f, 0.7f, 1, 1, -2, 0, 0, 0},
      {0, 84 * PI / 180, PI / 2, 1, 1, 1}};
  std::mt19937 random(1);
  std::uniform_real_distribution<float> angle(-3.2f, 3.2f), scale(0.2f, 4);
  for (int i = 0; i < 2000; i++)
    cases.push_back(
        {angle(random), angle(random), angle(random), scale(random), scale(random), scale(random), 1, 2, 3});
  for (const auto& c : cases) {
    float in[9], out[9];
    std::copy(c.begin(), c.end(), in);
    const c_Matrix m = Build(in);
    GAM_MAT_Decompose(m, &out[0], &out[1], &out[2], &out[3], &out[4], &out[5], &out[6], &out[7], &out[8]);
    // Needed besides Difference: std::max keeps its first argument when the second is NaN, so a
    // NaN would pass there unseen.
    EXPECT_TRUE(std::ranges::all_of(out, [](float part) { return std::isfinite(part); })) << in[1] << " " << in[2];
    EXPECT_LT(Difference(Build(out), m), 0.01f) << in[0] << " " << in[1] << " " << in[2];
  }
}

TEST(Matrix, InverseUndoes) {
  const c_Matrix m = Build({0.3f, 0.5f, 0.7f, 1, 2, 3, 4, 5, 6});
  c_Matrix inverse, product, identity;
  GAM_MAT_Inverse(m, &inverse);
  m.Mul(inverse, &product);
  EXPECT_LT(Difference(product, *GAM_MAT_Identity(&identity)), 1e-5f);
}

TEST(Placement, ChildFollowsItsParentAndKeepsItAlive) {
  auto* parent = new c_POS;
  parent->Init(nullptr, 0);
  parent->SetPos(0, 0, 5);
  parent->SetScale(2, 2, 2);
  auto* child = new c_POS;
  child->Init(parent, 0);
  child->SetPos(1, 0, 0);
  child->SetScale(2, 3, 4);
  parent->ReleaseChild(nullptr);  // the child still holds it

  c_Vector3 v;
  // The parent's scale applies to the child's offset: 2 * 1 + 0 = 2 along x, while z comes from
  // the parent alone.
  EXPECT_EQ(*child->GetWorldPos(&v), c_Vector3(2, 0, 5));
  EXPECT_EQ(*child->GetWorldScale(&v), c_Vector3(4, 6, 8));
  EXPECT_EQ(child->largest_world_scale, 8);
  parent->SetPos(0, 0, 7);
  EXPECT_EQ(*child->GetWorldPos(&v), c_Vector3(2, 0, 7));
  // The child has the last hold on the parent, so letting go of the old one before taking the new
  // would destroy it.
  child->SetParent(parent);  // the same one must survive
  EXPECT_EQ(*child->GetWorldPos(&v), c_Vector3(2, 0, 7));
  child->flags |= POS_FLAG_FROZEN;
  child->SetPos(9, 9, 9);
  EXPECT_EQ(*child->GetWorldPos(&v), c_Vector3(2, 0, 7));
  child->ReleaseChild(nullptr);
}

TEST(OrientedBox, TouchesPointsSegmentsAndSpheres) {
  c_BoxOriented box;
  box.SetAxisX({5, 5, 5});  // stored only
  EXPECT_TRUE(box.ColPoint({0.5f, 0.5f, 0.5f}));
  EXPECT_FALSE(box.ColPoint({0.5f, 0.5f, 0.51f}));
  EXPECT_TRUE(box.ColLine({0, 0, 0}, {3, 1, 0}));
  EXPECT_FALSE(box.ColLine({0, 0, 0}, {0.2f, 0.1f, 0})) << "wholly inside";
  EXPECT_FALSE(box.ColLine({-2, 0.6f, 0}, {2, 0.6f, 0}));
  EXPECT_TRUE(box.ColSphere({{0.75f, 0, 0}, 0.25f}));
  // Each axis alone is just 0.25 away, but the corner is at 0.25 * sqrt(3), about 0.43, beyond the
  // radius.
  EXPECT_FALSE(box.ColSphere({{0.75f, 0.75f, 0.75f}, 0.25f}));

  box.SetCenter({10, 0, 0});
  box.SetAxisY({-1, 0, 0});  // a quarter turn: the long side now lies along x
  // The box now spans 8 to 12 along x and only -0.5 to 0.5 along y. Without the turn both answers
  // below would be reversed.
  box.SetSizeY(4);
  EXPECT_TRUE(box.ColPoint({11.9f, 0, 0}));
  EXPECT_FALSE(box.ColPoint({10, 1.9f, 0}));
}

}  // namespace
