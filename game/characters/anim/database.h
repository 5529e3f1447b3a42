// The body animations of all characters: 12 classes (one for each way of holding a weapon) of 1000 numbers.
#pragma once

#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"

struct c_ske_stream;
struct s_COM_IFB;

constexpr u32 ANIM_CLASSES = 12;  // letters A to L
constexpr u32 ANIM_NUMBERS = 1000;
constexpr u32 ANIM_ANY_CLASS = 12;

// How the upper body bends with the view's pitch.
struct s_GAM_AnimUpDown {
  struct s_Row {
    u32 bone = 0;
    c_Vector3 down, up;  // radians; `up` is the side for a pitch of 0 and more
  };
  std::string name;
  std::vector<s_Row> rows;
  float limit_down = 0, limit_up = 0;  // pitch at which the angles count in full
};

struct s_GAM_AnimDBEntry {
  c_ske_stream* stream = nullptr;  // null = no such animation
  float speed = 1;
  float foot_phase = 0;  // 0..1 of the cycle: the right foot touches the ground
  const s_GAM_AnimUpDown* up_down = nullptr;
};

// What a motion list is built from.
struct s_GAM_AnimMotionDesc {
  u32 number = 0, reference = 0, list = 0;
  float values[3] = {};
};
// Moves of one class by the way they make: rolls, jumps and vaults that the AI picks by distance.
struct s_GAM_AnimMotionList {
  struct s_Motion {
    u32 number = 0;
    float distance = 0;
    u32 reference = 0;
    float values[3] = {};
  };
  std::vector<s_Motion> list[2];

  void Build(u32 anim_class, const s_GAM_AnimMotionDesc* entries, u32 count);
  // A move about that long, 0 = none. `first`: of list 0, else of list 1; `number` 0 = any.
  u32 Choose(float distance, int first, u32* reference, float values[3], u32 number) const;
};
using c_GM_pl_jumplists = s_GAM_AnimMotionList;

struct s_GAM_AnimDB {
  s_GAM_AnimDBEntry entries[ANIM_CLASSES * ANIM_NUMBERS];
  c_Vector3 roots[3];  // first root position of standing, crouching and lying, in file axes
  std::vector<s_GAM_AnimUpDown> up_down;
  s_GAM_AnimMotionList motions_a[ANIM_CLASSES], motions_b[ANIM_CLASSES];

  // Null outside the table.
  s_GAM_AnimDBEntry* Get(u32 anim_class, u32 number) {
    return anim_class < ANIM_CLASSES && number < ANIM_NUMBERS ? &entries[anim_class * ANIM_NUMBERS + number] : nullptr;
  }
};
extern s_GAM_AnimDB GAM_AnimDB;

void GAM_ANIM_ReadSysAnimIni(const char* path);
void GAM_ANIM_ReadUpDownIni(const char* path);
bool GAM_ANIM_ReadUpDownRecord(const s_COM_IFB* ini, const char* group, s_GAM_AnimUpDown* out);
// Bends the record's bones: `angles` holds one entry for each bone, `pitch` is the view's.
void GAM_ANIM_ApplyUpDown(const s_GAM_AnimUpDown& record, c_Vector3* angles, float pitch, float weight);
// A class letter and a number, as "a030"; `first` is the letter of class 0.
bool GAM_ANIM_ReadName(const char* name, char first, u32* anim_class, u32* number);
bool GAM_ANIM_FindBone(const char* name, u32* out);
void GAM_ANIM_BuildMotionLists();
void GAM_ANIM_ReleaseUpDown();
void GAM_ANIM_ReleaseMotionLists();

// A stream with the events of its file; null = missing or broken. Freed with GAM_ANM_Release.
c_ske_stream* GAM_ANIM_LoadStream(const char* path);

// Seconds to the last frame, for timers and poses; seconds of a loop, for what is wrapped. 0 without an animation.
float GAM_ANIM_PlayLength(const c_ske_stream* stream);
float GAM_ANIM_CycleLength(const c_ske_stream* stream);
