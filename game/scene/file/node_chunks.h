// What the records of one node say, chunk by chunk: one layout for reading and writing.
#pragma once

#include <type_traits>

#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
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
  io.Value(event.value1);
  io.Value(event.value2);
}

template <class IO, class T>
void LayoutHelper(IO& io, T& helper) {
  io.Value(helper.radius);
  for (auto& half : helper.half) io.Value(half);
  io.Value(helper.flags);
}

// 76 bytes behind the word that names the sector in memory; the oldest form ends before the last two.
template <class IO, class T>
void LayoutSectorUserData(IO& io, T& user, bool oldest = false) {
  io.Value(user.light_on);
  io.Value(user.colour1);
  io.Value(user.dir_on);
  io.Value(user.dir);
  io.Value(user.colour2);
  io.Value(user.fog_on);
  io.Value(user.fog_colour);
  io.Value(user.fog_start);
  io.Value(user.fog_end);
  if (!oldest) {
    io.Value(user.extra1);
    io.Value(user.extra2);
  }
}
