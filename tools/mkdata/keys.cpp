// Key frames of models (.keys): which node stands where, how turned and how large, at which frame.
#include <algorithm>

#include "base/bytes.h"
#include "engine/skeleton/quaternion.h"
#include "tools/mkdata/lines.h"

namespace {

constexpr u32 TICKS = 160;  // of a frame

struct s_Key {
  u32 frame;
  c_Vector3 value;
};
struct s_Track {
  std::string name;
  std::vector<s_Key> at, rot, scale;
};

s_Key ReadKey(c_ModelText* text) {
  const u32 frame = static_cast<u32>(text->Whole(100000));
  return {frame, text->Vector()};
}

void WriteVectors(const std::vector<s_Key>& keys, s_ByteWriter* out) {
  for (const s_Key& key : keys) out->U32(key.frame * TICKS), out->Vec3(key.value);
}

void WriteTurns(const std::vector<s_Key>& keys, s_ByteWriter* out) {
  for (const s_Key& key : keys) {
    const s_Quat turn = QUAT_FromEuler(key.value * (k_pi / 180));
    out->U32(key.frame * TICKS);
    for (const float part : {turn.x, turn.y, turn.z, turn.w}) out->F32(part);
  }
}

void WriteTrack(const s_Track& track, u32 frames, u32 fps, s_ByteWriter* out) {
  enum { LINEAR = 1, SLERP = 2, SCALE_LINEAR = 3 };
  s_ByteWriter keys;
  WriteVectors(track.at, &keys);
  WriteTurns(track.rot, &keys);
  WriteVectors(track.scale, &keys);
  out->U32(1);
  out->U32(static_cast<u32>(52 + track.name.size() + 1 + keys.bytes.size()));
  for (const auto* group : {&track.at, &track.rot, &track.scale}) out->U32(static_cast<u32>(group->size()));
  out->U32(0);  // fields of view
  for (const u32 word : {u32{LINEAR}, u32{SLERP}, u32{SCALE_LINEAR}, 0u, frames * TICKS - 1, TICKS, fps})
    out->U32(word);
  out->TextZ(track.name);
  out->Block(keys.bytes.data(), keys.bytes.size());
}

}  // namespace

bool MAKE_Keys(c_Making* making) {
  std::vector<s_Track> tracks;
  u32 frames = 30, fps = 30;
  const auto statement = [&](c_ModelText* text) {
    const std::string word(text->Word());
    if (word == "fps") return void(fps = static_cast<u32>(text->Whole(1000)));
    if (word == "frames") return void(frames = static_cast<u32>(text->Whole(100000)));
    if (word == "node") return void(tracks.push_back({std::string(text->Word()), {}, {}, {}}));
    auto* const keys = tracks.empty()    ? nullptr
                       : word == "at"    ? &tracks.back().at
                       : word == "rot"   ? &tracks.back().rot
                       : word == "scale" ? &tracks.back().scale
                                         : nullptr;
    if (!keys) return text->Fail("\"%s\" has no place here", word);
    keys->push_back(ReadKey(text));
    if (keys->size() > 1 && keys->back().frame < keys->end()[-2].frame) text->Fail("frames go up");
  };
  if (!ReadLines(making, statement)) return false;
  if (!frames || !fps) return making->Fail("frames and fps are above 0");

  s_ByteWriter out;
  out.Block("MANM", 4);
  for (const u32 word : {2u, static_cast<u32>(tracks.size()), 0u}) out.U32(word);
  for (const s_Track& track : tracks) WriteTrack(track, frames, fps, &out);
  making->Add(making->WithExtension(".manm"), std::move(out.bytes));
  return true;
}
