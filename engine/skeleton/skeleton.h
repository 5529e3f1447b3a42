// Skeletons, their instances and the animation streams that pose them. The pose is real on every machine, dedicated
// servers included: hits, sight, explosions, sounds and cameras ask it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"

struct s_NOD;
struct s_SKE_Bones;     // names, parents and rest positions, shared by all skeletons of one file
struct s_SKE_Keys;      // keys of one animation file, shared by all its loads
struct s_SKE_Ragdoll;   // what moves a fallen body
struct s_SKE_Attached;  // one node carried by a bone

constexpr u32 SKE_MAX_BONES = 50;
constexpr u32 SKE_MAX_PHASES = 48;
constexpr u32 SKE_RAGDOLL_BODIES = 11;

// The human's bones; the number is the same in files, scripts and messages.
enum e_SKE_Bone : u32 {
  SKE_PELVIS,
  SKE_SPINE,
  SKE_SPINE1,
  SKE_NECK,
  SKE_NECK1,
  SKE_HEAD,
  SKE_L_CLAVICLE,
  SKE_L_UPPERARM,
  SKE_L_FOREARM,
  SKE_L_HAND,
  SKE_R_CLAVICLE = 18,
  SKE_R_UPPERARM,
  SKE_R_FOREARM,
  SKE_R_HAND,
  SKE_L_THIGH = 30,
  SKE_L_CALF,
  SKE_L_FOOT,
  SKE_L_TOE,
  SKE_R_THIGH,
  SKE_R_CALF,
  SKE_R_FOOT,
  SKE_R_TOE,
  SKE_HEAD_NUB,
  SKE_HUMAN_BONES = 49
};

struct s_ske_animdata {             // the header is per load, keys are shared between loads of one file
  u32 frame_count = 1;              // >= 1
  float frame_rate = 30.0f;         // current frames per second; the animation database changes it with the play speed
  float base_rate = 30.0f;          // as stored in the file
  const c_Vector3* root = nullptr;  // frame_count root positions in file axes: x right, y up, z back
  std::shared_ptr<const s_SKE_Keys> keys;
};

struct c_ske_stream {              // compared by pointer: one object per load
  s_ske_animdata* data = nullptr;  // null = no data
  void* events = nullptr;          // as given at loading, owned by the game
  float GetDuration() const;       // time of the last frame; 0.1 without data
};

enum e_SKE_SkeletonFlags : u32 {
  SKE_PHYSICS = 0x10,  // a ragdoll moves the bones
  SKE_SETTLED = 0x80,  // the ragdoll lies still and has been made static
  SKE_NEVER_SETTLE = 0x80000000,
};

struct c_SIK_Interface {  // ragdoll
  // Pelvis, chest, head, left upper arm and forearm, the right ones, left thigh and calf, the right ones.
  s_NOD* body[SKE_RAGDOLL_BODIES] = {};
  std::unique_ptr<s_SKE_Ragdoll> motion;
  c_SIK_Interface();
  ~c_SIK_Interface();
};

struct c_ske_skelet {
  u32 bone_count = 0;
  float scale = 1.0f;              // of root displacements
  u32 flags = 0;                   // e_SKE_SkeletonFlags
  c_SIK_Interface* sik = nullptr;  // null = no ragdoll
  c_Matrix world[SKE_MAX_BONES];   // row 3 is the joint; the local -y axis points to the front, +z up
  bool ready = false;              // has been posed
  std::shared_ptr<const s_SKE_Bones> bones;
};

enum e_ISKE_Place : u32 { ISKE_TAKE_POS = 1, ISKE_TAKE_ROT = 2 };

struct s_ISKE_Phase {  // one entry of the blend list: it moves the result of the entries before it by its factor
  u32 place = 0;       // e_ISKE_Place
  c_ske_stream* stream = nullptr;  // null = rest pose
  float time = 0.0f, factor = 0.0f;
  c_Vector3 pos, rot;
};

struct c_ISKE_COL {  // hit volumes: capsules between two joints
  struct s_Volume {
    u8 part, bone_a, bone_b;
    float radius;
  };
  u32 count = 0;
  s_Volume vol[24] = {};
};

struct c_xic_interface {  // a face: ten weights on their way from one expression to the next, lids, mouth
  float weight[10] = {}, from[10] = {}, target[10] = {};
  float time = 0.0f, length = 0.0f;
  float lid[2] = {};                               // left, right: 0 open, 1 closed
  float mouth = 0.0f;                              // 0 closed, 1 open
  char name[32] = {};                              // the set shown last
  std::shared_ptr<const std::vector<float>> lips;  // mouth openings of the running lip file
  float lip_time = 0.0f, lip_rate = 10.0f;
};

struct c_ISKE {  // one character's skeleton
  c_ske_skelet* skelet = nullptr;
  c_ISKE_COL* col = nullptr;  // null = no hit volumes
  c_xic_interface* xic = nullptr;
  u32 phase_count = 0;  // the blend list, filled by the game before each ISKE_Skelet_Set
  s_ISKE_Phase phase[SKE_MAX_PHASES];
  c_Vector3 pos, rot;                    // placement
  c_Vector3 bone_angles[SKE_MAX_BONES];  // extra angles for each bone
  u32 body_spheres = 0;                  // crawling: 3, else 0
  s_sphere body[3];                      // middle, front, rear
  c_Vector3 ground;                      // normal of the ground below a crawling body
  s_NOD* replace_nod = nullptr;          // low-detail model drawn instead, null = none
  i32 forced_lod = -1;                   // -1 = own choice
  std::string head;                      // the head that shows its face
  u32 lod_count = 0;
  float lod_dist[16] = {};
  c_Vector3 bound_centre;  // sphere around all joints
  float bound_radius = 0.0f;
  float eye_shift[2] = {};
  std::vector<s_SKE_Attached> attached;
  c_ISKE();
  ~c_ISKE();
  c_ISKE(const c_ISKE&) = delete;
  c_ISKE& operator=(const c_ISKE&) = delete;
  bool IsValid() const { return skelet && skelet->ready; }
};
