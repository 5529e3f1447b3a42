// Places behind cover that one character can hold, and the level's list of them.
#pragma once

#include <variant>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"

class c_GM_Hideout;
class c_GM_player;
struct c_OctTree;
struct s_GM_area;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GM_HideoutKind : u32 { HIDE_POINT = 1, HIDE_LINE = 2, HIDE_CIRCLE = 3, HIDE_EXTENDED = 4 };
constexpr u32 HIDE_SAMPLES = 32;  // along a shape, and directions in a mask
enum e_GM_HideSample : u8 { HIDE_SAMPLE_FREE = 0, HIDE_SAMPLE_NO_ROOM = 1, HIDE_SAMPLE_OFF_ARRAY = 2 };

struct s_GM_HideProfile {  // the ground along a shape
  float base = 0, scale = 0;
  u8 heights[HIDE_SAMPLES] = {};
  u8 states[HIDE_SAMPLES] = {};  // e_GM_HideSample

  float GetHeight(float t) const;  // 0 the first sample, 1 the last
};

// Masks: bit i is set when something stands close by at the heading i * 2 pi / 32.
struct s_GM_HidePoint {
  c_Vector3 pos;
  u32 mask = 0;
};

struct s_GM_HideLine {
  c_Vector3 a, b;
  float length = 0;
  u32 mask = 0;
  s_GM_HideProfile profile;
  const s_NOD* waypoints[2] = {};    // only compared
  std::vector<c_GM_Hideout*> links;  // lines that share a waypoint with it

  float GetHeight(float t) const { return profile.GetHeight(t); }
};

struct s_GM_HideCircle {
  c_Vector3 centre;
  float radius = 0;
  s_GM_HideProfile profile;

  float GetHeight(float angle) const;          // the samples run from +x towards +y
  c_Vector3 GetSamplePos(float sample) const;  // at the height of the centre
};

struct s_GM_HideExtended {  // the corner of a wall, with an arm along each side
  c_Vector3 pos;
  c_Vector3 ends[2];   // from `pos`
  c_Vector3 units[4];  // of the ends 1, 0, 0, 1
  float headings[2] = {};
  float signs[2] = {-1, 1};
  float lengths[2] = {};
  s_GM_HideProfile profiles[2];

  bool FindNearestEnd(const c_Vector3& point, u32* end, float* t) const;  // false: the corner itself is nearest
  float GetEndHeight(u32 end, float t) const { return profiles[end].GetHeight(t); }
  void GetEndPos(u32 end, float t, c_Vector3* out) const;
  void GetEndMatrix(u32 end, float t, c_Matrix* out) const;
};

class c_GM_Hideout {
 public:
  c_GM_player* occupant = nullptr;
  s_sphere sphere;
  u32 flags = 0;  // of its waypoint
  float sort_dist2 = 0;
  std::variant<s_GM_HidePoint, s_GM_HideLine, s_GM_HideCircle, s_GM_HideExtended> shape;

  e_GM_HideoutKind GetKind() const { return static_cast<e_GM_HideoutKind>(shape.index() + 1); }
  // Null for the other kinds.
  const s_GM_HidePoint* Point() const { return std::get_if<s_GM_HidePoint>(&shape); }
  const s_GM_HideLine* Line() const { return std::get_if<s_GM_HideLine>(&shape); }
  const s_GM_HideCircle* Circle() const { return std::get_if<s_GM_HideCircle>(&shape); }
  const s_GM_HideExtended* Extended() const { return std::get_if<s_GM_HideExtended>(&shape); }

  void SetOccupant(c_GM_player* character) { occupant = character; }
  c_GM_Hideout* TryOccupy(c_GM_player* character);  // null: it is taken
  void Leave(const c_GM_player* character);         // free again, unless somebody else holds it by now

  void GetRefPos(c_Vector3* out) const;
  void GetRndPos(c_Vector3* out) const;  // anywhere on it
  void GetNearestPos(const c_Vector3& point, c_Vector3* out) const;
  float PointDistance2(const c_Vector3& point) const;
  float NearestDistance2(const c_GM_Hideout& other) const;
  void SetSortDist2(const c_Vector3& point) { sort_dist2 = point.Dist2(sphere.center); }

  // The directions of the points as a mask; with `use`, only of those whose byte is set.
  static u32 GetDirectionMask(const c_Vector3& origin, const c_Vector3* points, u32 count, const u8* use);
  static void MarkBlockedDirections(const c_Vector3& point, float distance, u32* mask);
  void GetSectorToPoint(const c_Vector3& point, float* low, float* high) const;
  // The headings that face all the points; low above high: there is none.
  void GetFacingRange(const c_Vector3* points, u32 count, float* low, float* high) const;

  // How saved games name a hideout, or none. One that is not found reads as null.
  static void SaveRef(const s_SAV_Writer& out, const c_GM_Hideout* hideout);
  static c_GM_Hideout* LoadRef(const s_SAV_Reader& in);
};

struct s_GM_pl_ai_cornerref {  // a place at a corner, from which one can peek
  c_GM_Hideout* hideout = nullptr;
  u32 end = 0;
  float param = 0;  // along that end, 0 to 1

  void GetPlacement(c_Matrix* out) const { hideout->Extended()->GetEndMatrix(end, param, out); }
};

enum e_GM_HideoutFilter : u32 { HIDE_ONLY_FREE = 1 };

// All hideouts of the level, and the places that draw an idle look. count: room in `out`, then how many are in it.
class c_GM_Entities {
 public:
  std::vector<c_GM_Hideout> hideouts;

  void InitForGame(s_NOD* root);
  void AddInterestPoint(const s_sphere& sphere) { interests.push_back(sphere); }
  void BuildInterestTree();  // once the doors have added theirs
  void Release();

  // A given character gets only hideouts that it may take. A given area, or a height above 0, leaves only those within.
  u32 GetHideouts(const s_sphere& sphere, c_GM_Hideout** out, u32* count, const c_GM_player* character,
                  const s_GM_area* area, float height_diff);
  u32 GetHideoutsInArea(const s_GM_area* area, c_GM_Hideout** out, u32* count, u32 filter);  // e_GM_HideoutFilter
  c_GM_Hideout* FindNearestHideout(const c_Vector3& point, float distance);
  c_GM_Hideout* FindHideout(u32 kind, const c_Vector3& centre);
  u32 GetInterestPoints(const s_sphere& sphere, const s_sphere** out, u32* count);

  void DrawHideouts(const s_sphere& sphere);

  // The steps of InitForGame.
  void CollectFromScene(s_NOD* nod);
  void ComputeBounds();  // and the tree over them
  void LinkLines();
  void InitExtData();  // read from the level's hos.dat, or measured and written there

 private:
  void ComputeExtData();
  bool HasCrowdedHideouts();

  c_OctTree* tree = nullptr;
  std::vector<s_sphere> interests;
  std::vector<s_sphere> interests_in_tree;
  c_OctTree* interest_tree = nullptr;
};
extern c_GM_Entities GM_entities;
