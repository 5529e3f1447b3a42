// Files of key-frame animations, made in memory.
#pragma once

#include "base/bytes.h"

struct s_Key {
  i32 tick;
  std::vector<float> values;
};

// A version-2 track from tick 0 to 959 with one group of keys: 0 positions, 1 rotations, 2 scales.
inline std::string Track(const char* name, u32 group, u32 kind, const std::vector<s_Key>& keys) {
  s_ByteWriter out;
  for (u32 i = 0; i < 4; i++) out.U32(i == group ? static_cast<u32>(keys.size()) : 0);
  for (u32 i = 0; i < 3; i++) out.U32(i == group ? kind : 0);
  for (const i32 word : {0, 959, 160, 30}) out.I32(word);
  out.TextZ(name);
  for (const s_Key& key : keys) {
    out.I32(key.tick);
    for (const float value : key.values) out.F32(value);
  }
  const u32 head[] = {1, static_cast<u32>(out.bytes.size() + 8)};
  return std::string(reinterpret_cast<const char*>(head), 8) + std::string(out.bytes.begin(), out.bytes.end());
}

inline std::string Head(u32 version, u32 tracks) {
  const u32 words[] = {version, tracks, 0};
  return "MANM" + std::string(reinterpret_cast<const char*>(words), 12);
}

// A cutscene of six frames: the camera "cam", and one actor who follows the track "walk".
inline std::string Movie(const char* actor = "other", const char* file = "") {
  s_ByteWriter out;
  for (const u32 word : {0x444543, 36, 3, 2, 0, 0, 959, 160, 30}) out.U32(word);
  for (const u32 word : {1, 0, 1, 24 + 4, 0, 5, 0, 0, 0}) out.U32(word);
  out.TextZ("cam");
  for (const u32 word : {2, 0, 1, 140 + 1 + static_cast<int>(strlen(file)), 0, 0}) out.U32(word);
  out.Text("", 64);
  out.Text("walk", 32);
  out.Text(actor, 32);
  out.TextZ(file);
  return {out.bytes.begin(), out.bytes.end()};
}
