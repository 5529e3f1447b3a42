// An array as the editor shows it.
#include <map>

#include "base/random.h"
#include "engine/desktop/loop.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/outline.h"
#include "game/ai/sketch.h"

constexpr float LOW = 0.05f, HIGH = 0.1f;  // above the ground
// The top byte is alpha, so masking with RGB_BITS keeps the hue but makes it transparent: RED
// becomes 0x00FF0000.
constexpr u32 RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF, WHITE = 0xFFFFFFFF, RGB_BITS = 0x00FFFFFF;

static u32 GetComponentColour(u32 component) {
  if (!component) return 0x44888888;
  s_CRT_Rand random{component * 1000};
  for (int i = 0; i < 100; i++) random.Next();
  u32 colour = 0x44;
  // Three rounds shift the alpha up to the top byte: the draws 16, 32 and 48 give 0x44102030.
  for (int i = 0; i < 3; i++) colour = colour << 8 | static_cast<u32>(random.Next() % 255);
  return colour;
}

// It shows what the last RebuildPolygon left: a polygon that has merely been marked dirty still
// appears in its former shape. One that obstacles cover entirely has no pieces and leaves a hole
// in the picture.
static void DrawPolygons(std::span<const s_GM_AiArrayPoly> polygons) {
  c_GM_AiSketch sketch;
  for (const s_GM_AiArrayPoly& polygon : polygons) {
    if (!polygon.cut) {
      sketch.Polygon(polygon.vertices, GetComponentColour(polygon.component), WHITE);
      continue;
    }
    for (const s_GM_AiArrayPiece& piece : polygon.pieces) sketch.Polygon(piece.vertices, 0x55000000, 0xFFAAAA00);
  }
}

// A link fades out towards the end from which it cannot be walked.
void c_GM_AiArray_WayGraph::DebugDraw() const {
  c_GM_AiSketch sketch(LOW);
  for (const s_GM_AiWayNode& node : nodes) {
    // The loop below reads through the sides without a check, so a node that has none must be
    // skipped here.
    if (!node.side[0]) continue;
    sketch.Marker(node.Middle(), 0x44FF0000, 0.1f);
    for (const s_GM_AiArrayPiece* piece : node.side) {
      const auto colour = [&](const s_GM_AiWayNode& from, const s_GM_AiWayNode& to) {
        return IsLinked(from, to, piece->polygon->flags) ? RED : RED & RGB_BITS;
      };
      // Comparing addresses draws each pair once per piece and leaves out the node itself.
      for (const s_GM_AiWayNode* other : piece->nodes)
        if (other > &node) sketch.Line(node.Middle(), other->Middle(), colour(node, *other), colour(*other, node));
    }
  }
}

// Nothing else asks for the portals as they were built, so they are made for the picture.
void c_GM_AiArray::DrawUncutGraph() const {
  c_GM_AiArray_WayGraph uncut;
  // A map, because the portals keep pointers to these pieces and its elements stay in place while
  // more are added.
  std::map<const s_GM_AiArrayPoly*, s_GM_AiArrayPiece> wholes;
  for (const s_GM_AiArrayPoly& polygon : polygons)
    for (size_t i = 0; i < polygon.neighbours.size(); i++) {
      s_GM_AiArrayPoly* const neighbour = polygon.neighbours[i];
      if (!neighbour) continue;
      // IsLinked needs the flags of piece->polygon. The piece of `polygon` itself gets its pointer
      // on the neighbour's turn, which relies on neighbours naming each other.
      wholes[neighbour].polygon = neighbour;
      // Both polygons list the shared edge; the address order lets one of them make the portal.
      if (neighbour > &polygon)
        uncut.AddNode(polygon.vertices[i], outline::After(polygon.vertices, i), &wholes[&polygon], &wholes[neighbour]);
    }
  uncut.DebugDraw();
}

void c_GM_AiArray::DrawWay(u32 colour, float lift) const {
  c_GM_AiSketch sketch(lift);
  for (const s_GM_AiWayNode* node : path_nodes) {
    sketch.Marker(node->Middle(), 0x4400FF00, 0.15f);
    if (node->predecessor) sketch.Line(node->Middle(), node->predecessor->Middle(), colour);
  }
}

void c_GM_AiArray::DrawSections() const {
  c_GM_AiSketch ground(LOW), rays(HIGH);
  for (const s_GM_AiWaySection& section : sections) {
    const c_Vector3& middle = section.polygon->sphere.center;
    ground.Polygon(section.polygon->vertices, 0x44FF3344, RED);
    rays.Marker(middle, BLUE, 0.1f);
    for (u32 i = section.first; i <= section.last; i++) rays.Line(middle, way_points[i], BLUE);
  }
}

void c_GM_AiArray::DrawWayPoints() const {
  constexpr u32 START = 0xFF8844FF, BETWEEN = 0xFFFF8844, END = 0xFF88FF44;
  c_GM_AiSketch sketch(LOW);
  for (size_t i = 0; i < way_points.size(); i++) {
    const u32 colour = i == 0 ? START : i + 1 == way_points.size() ? END : BETWEEN;
    sketch.Marker(way_points[i], colour, colour == BETWEEN ? 0.02f : 0.04f);
    if (i) sketch.Line(way_points[i - 1], way_points[i], BETWEEN);
  }
}

void c_GM_AiArray::DrawSearch(bool only_the_way) const {
  c_GM_AiSketch sketch(LOW);
  const auto draw = [&](const s_GM_AiWayNode& node, u32 colour) {
    sketch.Marker(node.via, colour, 0.1f);
    if (node.predecessor) sketch.Line(node.via, node.predecessor->via, GREEN, RED);
  };
  if (only_the_way) {
    for (const s_GM_AiWayNode* node : path_nodes) draw(*node, 0x44FF88FF);
    return;
  }
  // Nodes keep the labels of earlier searches, so the stamp picks those of the latest. After a
  // rebuild has_labels is false, since a predecessor may be a node that was removed.
  for (const s_GM_AiWayNode& node : graph.nodes)
    if (has_labels && node.stamp == search_stamp) draw(node, 0x4488FF88);
}

void c_GM_AiArray::DrawBorderEdges(u32 colour, float lift) {
  c_GM_AiSketch sketch(lift);
  c_Vector3 a, b;
  bool leads_down = false;
  for (FirstBorderEdge(true); NextBorderEdge(&a, &b, &leads_down);)
    sketch.Line(a, b, colour, leads_down ? colour & RGB_BITS : colour);
}

void c_GM_AiArray::DebugDraw() {
  // GetKeyState sets the top bit of its 16-bit result while the key is down, which makes it
  // negative; the low bit is the toggle state and must not count here.
  const auto is_held = [](char key) { return GetKeyState(key) < 0; };
  DrawPolygons(polygons);
  if (is_held('G')) graph.DebugDraw();
  if (is_held('H')) DrawUncutGraph();
  if (is_held('P')) DrawWay(0x8800FF00, HIGH);
  if (is_held('S')) DrawSections();
  DrawWayPoints();
  if (is_held('M')) DrawSearch(true);
  if (is_held('N')) DrawSearch(false);
  if (is_held('E')) DrawBorderEdges(0xFF00FFFF, LOW);
}
