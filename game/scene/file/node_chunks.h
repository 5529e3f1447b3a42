// What the records of one node say, chunk by chunk: one layout for reading and writing. A new field comes at the end of
// its chunk, where older games pass it over and older levels do without it.
#pragma once

#include <concepts>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "engine/scene/waypoints.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/node_kinds.h"

// Marks that the running program keeps in nodes and that mean nothing in a file.
constexpr u32 SCO_RUNTIME_NOD_FLAGS = NF_OCCLUDER_SHAPE | NF_SECTOR_SHAPE | NF_HIERARCHY_OFF;
constexpr u32 SCO_LOD_FOLLOWS = 0xFF;
// An object's chunk has a counted run of words that readers may pass over; unusual lightmap densities stand there.
constexpr u8 SCO_DENSITY_WORDS = 3;
constexpr int SCO_UNREAD_PLACE_WORDS = 5;  // flags and world scale: both are found anew

inline bool IsPossible(const s_POS_Transform& place) {
  constexpr float LARGEST = 1e6f;  // far beyond any level, and still safe to compute with
  return place.position.Length() <= LARGEST && place.rotation.Length() <= LARGEST && place.scale.Length() <= LARGEST;
}

// A text has its length before it, which counts the closing zero; an empty one is only a length of 0.
template <std::derived_from<s_ByteReader> IO>
void LayoutText(IO& in, std::string& text) {
  in.Text(text, in.Count(1));
}
template <class IO>
void LayoutText(IO& out, const std::string& text) {
  const u32 length = text.empty() ? 0 : static_cast<u32>(text.size()) + 1;
  out.Value(length);
  out.Block(text.c_str(), length);
}

template <std::derived_from<s_ByteReader> IO>
void LayoutCount(IO& in, std::vector<u32>& list) {
  list.resize(in.Count(sizeof(u32)));
}
template <class IO>
void LayoutCount(IO& out, const std::vector<u32>& list) {
  out.Value(static_cast<u32>(list.size()));
}

template <class IO, class T>
void LayoutTransform(IO& io, T& place) {
  io.Value(place.position);
  io.Value(place.rotation);
  io.Value(place.scale);
}

template <class IO, class T>
void LayoutColour(IO& io, T& portal) {
  io.Value(portal.r);
  io.Value(portal.g);
  io.Value(portal.b);
}

template <class IO, class T>
void LayoutPortal(IO& io, T& portal) {
  io.Value(portal.closing);
  io.Value(portal.items_closing);
  io.Value(portal.start_fading);
  io.Value(portal.dist4);
  LayoutColour(io, portal);
  io.Value(portal.flags);
}

template <class IO, class T>
void LayoutFauna(IO& io, T& fauna) {
  io.Value(fauna.types);
  io.Value(fauna.radius);
  io.Value(fauna.count);
  io.Value(fauna.colliding);
  io.Value(fauna.hemisphere);
  io.Value(fauna.max_height);
  io.Value(fauna.predator_radius);
  io.Value(fauna.shoot_radius);
  io.Value(fauna.alert_radius_factor);
  io.Value(fauna.respawn_time);
  io.Value(fauna.ai_makes_alert);
}

// The kind of light stands before its other words; the renderer's own words are not stored.
template <class IO, class T>
void LayoutLight(IO& io, T& light) {
  io.Value(light.colour);
  io.Value(light.flags);
  io.Value(light.direction);
  io.Value(light.radius);
  io.Value(light.const_f);
  io.Value(light.cos_theta);
  io.Value(light.cos_phi);
  io.Value(light.linear_f);
}

template <class IO, class T>
void LayoutEvent(IO& io, T& event) {
  io.Value(event.type);
  io.Value(event.sound);
  io.Value(event.teff);
  io.Value(event.param);
  io.Value(event.impulse);
  io.Value(event.least_pause);
  io.Value(event.more_pause);
  if (event.type == EV_SOUND) LayoutText(io, event.path);
}

template <class IO, class T>
void LayoutHelper(IO& io, T& helper) {
  io.Value(helper.radius);
  for (auto& half : helper.half) io.Value(half);
  io.Value(helper.flags);
  LayoutText(io, helper.script);
}

template <class IO, class T>
void LayoutMpHelper(IO& io, T& helper) {
  i32 unused = -1;
  io.Value(helper.group);
  io.Value(helper.key);
  io.Value(unused);
}

template <class IO, class T>
void LayoutCamera(IO& io, T& camera) {
  io.Value(camera.character);
  io.Value(camera.value);
}

struct s_SCO_Waypoint {
  u16 id = 0;
  u32 flags = 0;
  float radius = 0.5f;  // stored of circles only
  std::vector<u16> links;
};
template <class IO>
void LayoutWaypoint(IO& io, s_SCO_Waypoint& way) {
  u8 links = static_cast<u8>(way.links.size());
  io.Value(way.id);
  io.Value(way.flags);
  if (way.flags & WPF_CIRCLE) io.Value(way.radius);
  io.Value(links);
  way.links.resize(links);
  for (u16& link : way.links) io.Value(link);
}

template <class IO, class T>
void LayoutPoly(IO& io, T& poly, bool oldest = false) {
  io.Value(poly.kind);
  LayoutCount(io, poly.vertices);
  if (!oldest) io.Value(poly.flags);
  for (auto& vertex : poly.vertices) io.Value(vertex);
}

template <class IO, class T, class S>
void LayoutSector(IO& io, T& user, S& sector) {
  u32 unused = 0;  // where it was in the writer's memory
  io.Value(unused);
  io.Value(user.light_on);
  io.Value(user.colour1);
  io.Value(user.dir_on);
  io.Value(user.dir);
  io.Value(user.colour2);
  io.Value(user.fog_on);
  io.Value(user.fog_colour);
  io.Value(user.fog_start);
  io.Value(user.fog_end);
  io.Value(user.extra1);
  io.Value(user.extra2);
  io.Value(sector.shadow_kind);
  io.Value(sector.shadow_value);
  io.Value(sector.shadow_len);
}

struct s_SCO_NodeHead {
  u32 kind = 0, plain = 0, entities = 0;  // how many of each hang below it
  u32 entity = 0, flags = 0;
  float clip2 = 0;
  u64 id = 0;
  std::string name, text;  // at most 255 letters of the name
};
template <class IO, class T>
void LayoutNodeHead(IO& io, T& head, bool old = false) {
  io.Value(head.kind);
  io.Value(head.plain);
  io.Value(head.entities);
  io.Value(head.entity);
  io.Value(head.flags);
  io.Value(head.clip2);
  io.Value(head.id);
  u8 length = static_cast<u8>(head.name.size());
  io.Value(length);
  if constexpr (std::derived_from<IO, s_ByteReader>)
    io.Text(head.name, length);
  else
    io.Block(head.name.data(), length);
  if (!old) LayoutText(io, head.text);
}
