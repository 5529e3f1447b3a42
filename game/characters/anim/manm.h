// Key-frame animations of nodes and cameras: named tracks of positions, rotations, scales and fields of view.
#pragma once

#include <string>
#include <vector>

#include "game/characters/anim/splines.h"

enum e_MANM_KeyKind : u32 {
  MANM_POS_LINEAR = 1,
  MANM_POS_TCB = 16,
  MANM_POS_HYBRID = 256,
  MANM_ROT_SLERP = 2,
  MANM_ROT_TCB = 32,
  MANM_ROT_HYBRID = 512,
  MANM_ROT_BASIS = 4096,
  MANM_SCALE_LINEAR = 3,
  MANM_SCALE_TCB = 48,
  MANM_SCALE_HYBRID = 768,
};
enum e_MANM_Matrix : u32 {
  MANM_MATRIX_POS = 1,
  MANM_MATRIX_ROT = 2,
  MANM_MATRIX_SCALE = 4,
  MANM_MATRIX_FOV = 0x10,
  MANM_MATRIX_ALL = 0x17,
};

struct s_MANM_TrackInfo {
  i32 first_tick = 0, last_tick = 0;
  i32 ticks_per_frame = 160, fps = 30;

  i32 GetTick(float seconds) const;  // counted from the first tick
};
struct s_MANM_FovKey {
  i32 tick = 0;
  float fov = 0;
};
struct s_MANM_Track {
  std::string name;
  s_MANM_TrackInfo info;
  u32 pos_kind = 0, rot_kind = 0, scale_kind = 0;  // e_MANM_KeyKind
  std::vector<s_MANM_VecKey> pos, scale;
  std::vector<s_MANM_RotKey> rot;
  std::vector<s_MANM_FovKey> fov;
  TCBInterpolator pos_tcb, scale_tcb;
  QuatTCBInterpolator rot_tcb;
  QuatHybridInterpolator rot_hybrid;
};

int GAM_MANM_GetVersion(const char* path);  // -1 = missing or something else

// A track's number is its place in the file. Operations answer 0 for a number out of range and leave the result alone.
class c_MANM_Animation {
 public:
  c_MANM_Animation() = default;
  explicit c_MANM_Animation(const char* path);  // without tracks when the file is missing or broken

  bool LoadAny(const char* path);
  bool Load(const char* path);    // version 1
  bool LoadV2(const char* path);  // version 2
  void Release() { tracks.clear(); }
  bool DeleteTrack(u32 track);
  u32 GetCount() const { return u32(tracks.size()); }
  int FindTrack(const char* name) const;  // -1 = none
  const char* GetTrackName(u32 track) const;
  bool GetTrackInfo(u32 track, s_MANM_TrackInfo* out) const;
  float GetLength(u32 track) const;  // seconds

  bool GetPos(u32 track, i32 tick, c_Vector3* out);
  bool GetScale(u32 track, i32 tick, c_Vector3* out);
  bool GetRot(u32 track, i32 tick, float out[4]);  // w, x, y, z
  bool GetFov(u32 track, i32 tick, float* out);
  bool GetMatrix(u32 track, i32 tick, c_Matrix* out, float* fov, u32 flags);
  bool SetMatrixAtTime(u32 track, float seconds, c_Matrix* out, float* fov, u32 flags);

 private:
  bool LoadVersion(const char* path, u32 version);
  std::vector<s_MANM_Track> tracks;
};
