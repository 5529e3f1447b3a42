// Key frames (.keys): which node stands where, how turned and how large, at which frame. With cameras they are a
// cutscene as well.
#include <algorithm>

#include "base/bytes.h"
#include "engine/skeleton/quaternion.h"
#include "game/characters/anim/manm.h"
#include "tools/mkdata/lines.h"

namespace {

// Reads key frames line by line into s_Keys, then writes them as tracks and, if a node has views,
// as a cutscene too. A "node" line opens a track, and the at, rot, scale and view lines after it
// belong to that track until the next one. Writing starts once all lines are read without a fault,
// so fps, frames and unarmed hold for the whole wherever they stand. Frames are kept as read and
// become ticks on writing, except in the camera and actor records, which store plain frames.
constexpr u32 TICKS = 160;  // of a frame
// In ticks this is 16000000, far within a u32.
constexpr u32 MOST_FRAMES = 100000;
constexpr u32 NAME_SIZE = 32;  // of an actor's names, with their zero

struct s_Key {
  u32 frame;
  c_Vector3 value;
};
struct s_View {
  u32 frame;
  c_Vector3 eye, target;
  float fov;
};
// With any views the track is written as a camera, and its at, rot and scale keys are left out of
// the .manm.
struct s_Track {
  std::string name;
  std::vector<s_Key> at, rot, scale;
  std::vector<s_View> views;  // of a camera, which shows from the first to the last
};
struct s_Actor {
  std::string object, node, file;
  u32 frame = 0;
  bool loop = false;
};
struct s_Keys {
  u32 frames = 0, fps = 30;  // without a length: up to the last one that is named
  bool unarmed = false;
  std::vector<s_Track> tracks;
  std::vector<s_Actor> actors;
};

// ---- reading ----

u32 ReadFrame(c_ModelText* text) { return static_cast<u32>(text->Whole(MOST_FRAMES)); }

// Takes any list whose elements have a `frame`. Without any it returns 0, which MAKE_Keys raises
// to 1.
u32 FindLastFrame(const s_Keys& keys) {
  u32 last = 0;
  const auto look = [&last](const auto& list) {
    for (const auto& key : list) last = std::max(last, key.frame);
  };
  look(keys.actors);
  for (const s_Track& track : keys.tracks) {
    look(track.at);
    look(track.rot);
    look(track.scale);
    look(track.views);
  }
  return last;
}

template <class Key>
void Append(c_ModelText* text, std::vector<Key>* keys, const Key& key) {
  // Two keys may share a frame; only a step back is a fault. WriteCamera relies on this order to
  // find a camera's first and last frame at the ends of the list.
  if (!keys->empty() && key.frame < keys->back().frame) text->Fail("frames go up");
  keys->push_back(key);
}

s_View ReadView(c_ModelText* text) {
  // Braces evaluate from left to right, so the frame is read before the eye. The field of view is
  // 60 degrees unless the line gives another.
  s_View view{ReadFrame(text), text->Vector(), {}, 60};
  if (!text->Take("to")) text->Fail("a view goes \"to\" a point");
  view.target = text->Vector();
  if (text->Take("fov")) view.fov = text->Number();
  return view;
}

s_Actor ReadActor(c_ModelText* text) {
  s_Actor actor;
  actor.frame = ReadFrame(text);
  actor.object = text->Word();
  actor.node = text->Word();
  actor.file = text->Word();
  actor.loop = text->Take("loop");
  // 31 bytes are the most, as the zero needs a place in the field of 32 that WriteActor fills.
  if (std::max(actor.object.size(), actor.node.size()) >= NAME_SIZE) text->Fail("a name is too long");
  return actor;
}

void ReadKey(c_ModelText* text, s_Keys* keys) {  // of the node that was named last
  s_Track* const track = keys->tracks.empty() ? nullptr : &keys->tracks.back();
  const std::string word(text->Word());
  if (track && word == "view") return Append(text, &track->views, ReadView(text));
  // Stays null for an unknown word and also for a key that comes before the first node, so both
  // end in the same fault.
  auto* const group = !track            ? nullptr
                      : word == "at"    ? &track->at
                      : word == "rot"   ? &track->rot
                      : word == "scale" ? &track->scale
                                        : nullptr;
  if (!group) return text->Fail("\"%s\" has no place here", word);
  Append(text, group, {ReadFrame(text), text->Vector()});
}

// The first word decides; what isn't a setting, an actor or a node is left to ReadKey, which reads
// that word itself.
void ReadStatement(c_ModelText* text, s_Keys* keys) {
  if (text->Take("fps"))
    keys->fps = static_cast<u32>(text->Whole(1000));
  else if (text->Take("frames"))
    keys->frames = ReadFrame(text);
  else if (text->Take("unarmed"))
    keys->unarmed = true;
  else if (text->Take("actor"))
    keys->actors.push_back(ReadActor(text));
  else if (text->Take("node"))
    keys->tracks.emplace_back().name = text->Word();
  else
    ReadKey(text, keys);
}

// ---- tracks ----

void WriteWords(std::initializer_list<size_t> words, s_ByteWriter* out) {
  for (const size_t word : words) out->U32(static_cast<u32>(word));
}

// Writes the record behind its size, which counts `head` bytes more.
void WriteSized(const s_ByteWriter& record, u32 head, s_ByteWriter* out) {
  WriteWords({record.bytes.size() + head}, out);
  out->Block(record.bytes.data(), record.bytes.size());
}

void WriteVectors(const std::vector<s_Key>& keys, s_ByteWriter* out) {
  for (const s_Key& key : keys) {
    out->U32(key.frame * TICKS);
    out->Vec3(key.value);
  }
}

void WriteTurns(const std::vector<s_Key>& keys, s_ByteWriter* out) {
  for (const s_Key& key : keys) {
    // Keys hold degrees about the axes; the file gets a quaternion, with w last.
    const s_Quat turn = QUAT_FromEuler(key.value * DEGREE);
    out->U32(key.frame * TICKS);
    for (const float part : {turn.x, turn.y, turn.z, turn.w}) out->F32(part);
  }
}

// A smooth way. A camera looks along its -z, and its y is up.
void WriteViews(const std::vector<s_View>& views, s_ByteWriter* out) {
  // Three runs over the same views, since the file holds all positions, then all directions, then
  // all fields of view. WriteTrack gives their counts in the head.
  for (const s_View& view : views) {
    out->U32(view.frame * TICKS);
    out->Vec3(view.eye);
    WriteWords({0, 0, 0, 0, 0}, out);  // no tension, continuity, bias or ease
  }
  for (const s_View& view : views) {
    // `back` points from the target to the eye, as the camera looks the other way. `up` is the
    // part of the world's z at right angles to it: an eye at (0, -5, 0) looking at the origin gets
    // (0, 0, 25), which is (0, 0, 1) once normalized.
    c_Vector3 back = view.eye - view.target, up = back.Cross({0, 0, 1}).Cross(back);
    back.Normalize();
    up.Normalize();
    out->U32(view.frame * TICKS);
    out->Vec3(up);
    out->Vec3(back);
  }
  for (const s_View& view : views) {
    out->U32(view.frame * TICKS);
    out->F32(view.fov * DEGREE);
  }
}

void WriteTrack(const s_Track& track, const s_Keys& keys, s_ByteWriter* out) {
  s_ByteWriter block;
  const size_t views = track.views.size();
  // The four counts are positions, turns, scales and fields of view, in the order in which the
  // keys follow. A camera has no scales, any other node no fields of view.
  if (views)
    WriteWords({views, views, 0, views, MANM_POS_TCB, MANM_ROT_BASIS}, &block);
  else
    WriteWords({track.at.size(), track.rot.size(), track.scale.size(), 0, MANM_POS_LINEAR, MANM_ROT_SLERP}, &block);
  // The last tick, counted from 0: 30 frames end at 4799. At least one frame is needed, or the
  // subtraction would wrap around; MAKE_Keys sees to that.
  WriteWords({MANM_SCALE_LINEAR, 0, keys.frames * TICKS - 1, TICKS, keys.fps}, &block);
  block.TextZ(track.name);
  if (views) {
    WriteViews(track.views, &block);
  } else {
    WriteVectors(track.at, &block);
    WriteTurns(track.rot, &block);
    WriteVectors(track.scale, &block);
  }
  out->U32(1);
  // The 8 bytes are the word above and the size itself. Camera and actor records have no such word
  // and count 4.
  WriteSized(block, 8, out);
}

std::vector<u8> WriteTracks(const s_Keys& keys) {
  s_ByteWriter out;
  out.Block("MANM", 4);
  WriteWords({2, keys.tracks.size(), 0}, &out);
  for (const s_Track& track : keys.tracks) WriteTrack(track, keys, &out);
  return out.bytes;
}

// ---- the list of a cutscene ----

size_t CountCameras(const s_Keys& keys) {
  return std::ranges::count_if(keys.tracks, [](const s_Track& track) { return !track.views.empty(); });
}

void WriteCamera(const s_Track& track, s_ByteWriter* out) {
  s_ByteWriter record;
  // Shown from the first view's frame to the last one's. Only tracks with views may come here.
  WriteWords({track.views.front().frame, track.views.back().frame, 0, 0, 0}, &record);
  record.TextZ(track.name);
  WriteSized(record, 4, out);
}

void WriteActor(const s_Actor& actor, const s_Keys& keys, s_ByteWriter* out) {
  c_Matrix place;
  const auto track = std::ranges::find(keys.tracks, actor.node, &s_Track::name);
  // The actor starts where its node's first `at` key stands. Without such a track or key the
  // matrix stays as it was constructed; with several tracks of that name the first counts.
  if (track != keys.tracks.end() && !track->at.empty()) place.SetRow(3, track->at.front().value);
  s_ByteWriter record;
  WriteWords({actor.loop, actor.frame}, &record);
  for (const auto& row : place.m)
    for (const float value : row) record.F32(value);
  record.Text(actor.node, NAME_SIZE);
  record.Text(actor.object, NAME_SIZE);
  record.TextZ(actor.file);
  WriteSized(record, 4, out);
}

std::vector<u8> WriteCutscene(const s_Keys& keys) {
  enum : u32 { HEAD_SIZE = 36, VERSION = 3, CHUNKS = 3, CAMERAS = 1, ACTORS = 2, SETTINGS = 3, SETTINGS_SIZE = 16 };
  s_ByteWriter out;
  // The fourth byte is the zero that ends the literal. With the eight words below it makes the 36
  // of HEAD_SIZE.
  out.Block("CED", 4);
  WriteWords({HEAD_SIZE, VERSION, CHUNKS, 0, 0, keys.frames * TICKS - 1, TICKS, keys.fps}, &out);
  // This count must match the records that follow, so both go by whether a track has views.
  WriteWords({CAMERAS, 0, CountCameras(keys)}, &out);
  for (const s_Track& track : keys.tracks)
    if (!track.views.empty()) WriteCamera(track, &out);
  WriteWords({ACTORS, 0, keys.actors.size()}, &out);
  for (const s_Actor& actor : keys.actors) WriteActor(actor, keys, &out);
  // Four words, the 16 bytes of SETTINGS_SIZE.
  WriteWords({SETTINGS, SETTINGS_SIZE, 0, keys.unarmed}, &out);
  return out.bytes;
}

}  // namespace

bool MAKE_Keys(c_Making* making) {
  s_Keys keys;
  if (!ReadLines(making, [&](c_ModelText* text) { ReadStatement(text, &keys); })) return false;
  // A length of 0 counts as none given. With 90 as the last frame named, the end is tick 14399.
  if (!keys.frames) keys.frames = std::max(1u, FindLastFrame(keys));
  if (!keys.fps) return making->Fail("fps is above 0");
  making->Add(making->WithExtension(".manm"), WriteTracks(keys));
  if (CountCameras(keys)) making->Add(making->WithExtension(".ced"), WriteCutscene(keys));
  return true;
}
