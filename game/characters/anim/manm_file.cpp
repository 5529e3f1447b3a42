// Reads the files of key-frame animations: version 2, and version 1, which counts frames and has straight keys only.
#include <algorithm>

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/core/messages.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "game/characters/anim/manm.h"

namespace {

// Loads key-frame tracks out of a file read whole into memory. LoadAny first looks up the version,
// then LoadVersion walks through the blocks and gives each to a c_TrackReader that sees the bytes
// of its block and nothing else. The reader gathers every failure in one flag, which decides at
// the end whether the track is kept. A broken track is left out and those after it still load.
// Both versions end up in the same structures, with times in ticks.
constexpr u32 MAGIC = 0x4D4E414D;         // "MANM"
// The smallest block without its name: 8 bytes in front, then four for each number. That is 8 + 6
// * 4 = 32 in version 1 and 8 + 11 * 4 = 52 in version 2.
constexpr u32 HEAD_SIZE[] = {0, 32, 52};  // of a track, by version
constexpr i32 OLD_TICKS_PER_FRAME = 160;
constexpr float LARGEST_ANGLE = 10000;

// One track's block. What is no number or does not fit makes it fail.
class c_TrackReader {
 public:
  c_TrackReader(const u8* block, u32 size, u32 file_version) : in(block, size), version(file_version) {}

  bool Read(s_MANM_Track* track) {
    // The block's first eight bytes hold the size, which LoadVersion has already used.
    in.Skip(8);
    const u32 positions = in.U32(), rotations = in.U32(), scales = in.U32(), fovs = version == 2 ? in.U32() : 0;
    track->pos_kind = version == 2 ? in.U32() : MANM_POS_LINEAR;
    track->rot_kind = version == 2 ? in.U32() : MANM_ROT_SLERP;
    track->scale_kind = version == 2 ? in.U32() : MANM_SCALE_LINEAR;
    // Braces evaluate from left to right, so these reads follow the file. Moving them into the
    // arguments of an ordinary call would lose that order.
    track->info = {Time(), Time(), version == 2 ? in.I32() : OLD_TICKS_PER_FRAME, in.I32()};
    track->name = in.TextZ();
    Vectors(track->pos_kind, {MANM_POS_LINEAR, MANM_POS_TCB, MANM_POS_HYBRID}, positions, &track->pos);
    Rotations(track->rot_kind, rotations, &track->rot);
    Vectors(track->scale_kind, {MANM_SCALE_LINEAR, MANM_SCALE_TCB, MANM_SCALE_HYBRID}, scales, &track->scale);
    Keys(fovs, &track->fov, [this](s_MANM_FovKey* key) { key->fov = Number(); });
    return !in.failed;
  }

 private:
  struct s_VectorKinds {
    u32 linear, tcb, hybrid;
  };

  i32 Time() {
    // Version 1 counts frames, so frame 10 becomes tick 1600. The product is taken in 64 bits to
    // notice overflow: frame 13421773 gives 2147483680, which no longer fits, and the track fails.
    const i64 tick = i64{in.I32()} * (version == 2 ? 1 : OLD_TICKS_PER_FRAME);
    in.failed |= tick != static_cast<i32>(tick);
    return static_cast<i32>(tick);
  }
  float Number() {
    const float value = in.F32();
    in.failed |= !IsFinite(value);
    return value;
  }
  c_Vector3 Vector() { return {Number(), Number(), Number()}; }
  s_MANM_Quat Quaternion() { return {Number(), Number(), Number(), Number()}; }
  s_MANM_Tcb Tcb() { return {Number(), Number(), Number(), Number(), Number()}; }

  template <class Key, class F>
  void Keys(u32 count, std::vector<Key>* keys, F read_values) {
    for (u32 i = 0; i < count && !in.failed; i++) {
      // Keys of version 1 have four more bytes in front of their time.
      if (version == 1) in.Skip(4);
      Key& key = keys->emplace_back();
      key.tick = Time();
      read_values(&key);
    }
    // Keys that share a tick stay in the order of the file.
    std::stable_sort(keys->begin(), keys->end(), [](const Key& a, const Key& b) { return a.tick < b.tick; });
  }

  // A group of an unknown kind is empty and takes no bytes.
  void Vectors(u32 kind, s_VectorKinds kinds, u32 count, std::vector<s_MANM_VecKey>* keys) {
    if (kind != kinds.linear && kind != kinds.tcb && kind != kinds.hybrid) return;
    // A hybrid key has flags before its value and four vectors after it; a TCB key has five
    // numbers after it.
    Keys(count, keys, [&](s_MANM_VecKey* key) {
      if (kind == kinds.hybrid) key->flags = in.U32();
      key->value = Vector();
      if (kind == kinds.tcb) key->tcb = Tcb();
      if (kind != kinds.hybrid) return;
      for (c_Vector3* field : {&key->in_tangent, &key->out_tangent, &key->in_length, &key->out_length})
        *field = Vector();
    });
  }

  void Rotations(u32 kind, u32 count, std::vector<s_MANM_RotKey>* keys) {
    if (kind != MANM_ROT_SLERP && kind != MANM_ROT_TCB && kind != MANM_ROT_HYBRID && kind != MANM_ROT_BASIS) return;
    Keys(count, keys, [&](s_MANM_RotKey* key) {
      if (kind == MANM_ROT_TCB) {
        key->angle = Number();
        key->axis = Vector();
        key->tcb = Tcb();
        in.failed |= std::fabs(key->angle) > LARGEST_ANGLE;
      } else if (kind == MANM_ROT_BASIS) {
        key->dir = Vector();
        key->up = Vector();
      } else {
        if (kind == MANM_ROT_HYBRID) in.Skip(4);
        key->value = Quaternion();
      }
    });
  }

  s_ByteReader in;
  u32 version;
};

}  // namespace

// Reads no more than the first 16 bytes. The reader gets the count that fread returned, so a file
// too short for both numbers answers -1.
int GAM_MANM_GetVersion(const char* path) {
  FILE* const file = FS_fopen(path, "rb");
  if (!file) return -1;
  u8 head[16];
  s_ByteReader in(head, fread(head, 1, sizeof head, file));
  fclose(file);
  const u32 magic = in.U32();
  const i32 version = in.I32();
  return magic == MAGIC && !in.failed ? version : -1;
}

c_MANM_Animation::c_MANM_Animation(const char* path) {
  if (!LoadAny(path) && FS_FileExists(path)) LOG_BadFile(path, "no key-frame animation of a known version");
}

bool c_MANM_Animation::LoadAny(const char* path) {
  const int version = GAM_MANM_GetVersion(path);
  return version == 1 ? Load(path) : version == 2 ? LoadV2(path) : false;
}
bool c_MANM_Animation::Load(const char* path) { return LoadVersion(path, 1); }
bool c_MANM_Animation::LoadV2(const char* path) { return LoadVersion(path, 2); }

// True means that the head was right, not that every track was read: broken ones are only
// reported. New tracks join those already held.
bool c_MANM_Animation::LoadVersion(const char* path, u32 version) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(path, &bytes)) return false;
  s_ByteReader in(bytes);
  if (in.U32() != MAGIC || in.U32() != version) return false;
  const u32 count = in.U32();
  in.Skip(4);
  bool whole = true;
  for (u32 i = 0; i < count; i++) {
    // A copy peeks at the size, so the real position stays at the start of the block, from where
    // the size counts.
    s_ByteReader head = in;
    head.Skip(4);
    const u32 size = head.U32();
    // The next block is found by this size alone, so a wrong one ends the walk. A size of 0 would
    // otherwise read the same place again.
    if (size < HEAD_SIZE[version] || size > in.Left()) {
      whole = false;
      break;
    }
    s_MANM_Track track;
    if (c_TrackReader(in.data + in.position, size, version).Read(&track))
      tracks.push_back(std::move(track));
    else
      whole = false;
    // Goes by the stated size, however much the reader used or wherever it failed.
    in.Skip(size);
  }
  if (!whole) COM_message("c_MANM_Animation::Load(): wrong file '%s'", path);
  return true;
}
