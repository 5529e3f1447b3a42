// Sound sectors: rooms and the openings between them, which decide what is heard where.
#pragma once

#include <string>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"

struct s_ISNDSEC_Sector {
  u32 env = 0, loop = 0, calm = 0, normal = 0, alarm = 0, inside = 0;
  c_Vector3 pos;
  char name[64] = {};
};
struct s_ISNDSEC_Portal {
  u32 sector = 0;
  float radius = 0.0f, open_pass = 1.0f, close_pass = 0.0f, damp_radius = 0.0f;  // pass: share of the sound let through
  c_Vector3 centre, half[2];
  float size = 0.0f;
  char name[64] = {};
};
struct s_ISNDSEC_Collider {
  u32 type = 0;  // 0 point of the sector `owner`, 1 polygon (two triangles) of the portal `owner`
  u32 owner = 0;
  u32 count = 0;
  c_Vector3 pt[6];
};
struct s_ISNDSEC_Occluder {
  c_Vector3 centre, axis[3];
  float len[3] = {};
  i32 value = 0;
  float factor = 1.0f;
};

struct s_ISNDSEC_scene {
  struct s_OwnedOccluder {
    u32 sector;
    s_ISNDSEC_Occluder box;
  };
  struct s_Includer {
    u32 sector;
    s_sphere sphere;
  };
  i32 world = -1;  // sector of whatever lies in no other, -1 = none
  std::vector<s_ISNDSEC_Sector> sectors;
  std::vector<s_ISNDSEC_Portal> portals;
  std::vector<s_ISNDSEC_Collider> colliders;
  std::vector<s_OwnedOccluder> occluders;
  std::vector<s_Includer> includers;
};

class c_SNDEXT_SectorPtr {  // follows a point through the sectors; counted references
 public:
  explicit c_SNDEXT_SectorPtr(const c_Vector3& at);
  void AddRef();
  void Release();
  void Move(const c_Vector3&);                                    // follows through portals
  void Teleport(const c_Vector3&);                                // searches the sector anew
  const s_ISNDSEC_Sector* GetSector() const;                      // null = no scene or no sector
  const s_ISNDSEC_Sector* GetLoopNeighbour(float* weight) const;  // null = none; weight 0..1
  const s_ISNDSEC_Sector* GetEnvNeighbour(float* blend) const;    // null = none; blend 0..1
  bool IsInside() const;                                          // false without a sector
  int GetIndex() const;                                           // number in the scene, -1 = none
  const c_Vector3& GetPos() const { return pos; }

 private:
  i32 refs = 1;
  c_Vector3 pos;
  i32 sector = -1;
  u32 scene = 0;     // the scene that `sector` belongs to
  u64 searched = 0;  // when the sector was last searched anew
};
typedef c_SNDEXT_SectorPtr c_SNDEXT_SectorPtrWalker;

class c_SNDEXT_Portal {
 public:
  void SetOpenness(float);  // 1 = fully open
  void SetDefault();        // closed

 private:
  friend class c_SNDEXT_SectorScene;
  float openness = 1.0f;            // one that nobody touched is open
  c_SNDEXT_Portal* twin = nullptr;  // the same opening seen from the other sector
};

class c_SNDEXT_SectorScene {
 public:
  explicit c_SNDEXT_SectorScene(const s_ISNDSEC_scene*);
  bool IsOf(const s_ISNDSEC_scene* scene) const { return data == scene; }
  c_SNDEXT_Portal* FindPortal(const s_sphere&);  // null = none
  void SetSource(const c_Vector3&, c_SNDEXT_SectorPtr*);
  bool TraceTo(const c_Vector3&, c_SNDEXT_SectorPtr*, float max_distance);  // true = heard
  float GetAttenuation() const { return attenuation; }                      // 0..1 after a successful trace

  // Sectors by number, -1 = none.
  i32 FindSector(const c_Vector3&) const;
  i32 Cross(i32 sector, const c_Vector3& from, const c_Vector3& to) const;    // the sector after this step
  i32 FindNeighbour(i32 sector, const c_Vector3& from, float* weight) const;  // behind the nearest portal
  const s_ISNDSEC_Sector* GetSector(i32 sector) const;
  // The loudest way from one point to another: its length, what is left of the sound, and the last opening on it
  // (-1 = both are in one sector). False = no way.
  bool FindWay(i32 from_sector, const c_Vector3& from, i32 to_sector, const c_Vector3& to, float* length, float* left,
               i32* last_opening = nullptr) const;
  // Where a sound from behind the opening seems to be: as far as it is, but through the opening.
  c_Vector3 SeenThrough(i32 opening, const c_Vector3& from, const c_Vector3& to) const;

 private:
  struct s_Opening {
    i32 behind = -1;  // the sector on its other side
    const s_ISNDSEC_Collider* face = nullptr;
  };
  float GetPass(u32 portal) const;
  float GetOcclusion(i32 sector, const c_Vector3& from, const c_Vector3& to) const;
  bool CrossesAny(const c_Vector3& from, const c_Vector3& to) const;

  const s_ISNDSEC_scene* data;
  std::vector<c_SNDEXT_Portal> portals;
  std::vector<s_Opening> openings;           // of the portals
  std::vector<std::vector<u32>> portals_of;  // by sector
  c_Vector3 source;
  i32 source_sector = -1;
  float attenuation = 1.0f;
};

s_ISNDSEC_scene* COM_ISNDSEC_create();
void COM_ISNDSEC_release(s_ISNDSEC_scene*);
u32 COM_ISNDSEC_insert_sector(s_ISNDSEC_scene*, const s_ISNDSEC_Sector*, bool world);  // its number, from 0
u32 COM_ISNDSEC_insert_portal(s_ISNDSEC_scene*, const s_ISNDSEC_Portal*);              // its number
void COM_ISNDSEC_insert_collider(s_ISNDSEC_scene*, const s_ISNDSEC_Collider*);
void COM_ISNDSEC_insert_sector_occluder(s_ISNDSEC_scene*, u32 sector, const s_ISNDSEC_Occluder*);
void COM_ISNDSEC_insert_sector_includer(s_ISNDSEC_scene*, u32 sector, const s_sphere*);

c_SNDEXT_SectorScene* SNDEXT_SC_LoadScene(s_ISNDSEC_scene*);
void SNDEXT_SC_UnloadScene();
c_SNDEXT_SectorPtr* SNDEXT_CreateSectorPtrStatic(const c_Vector3*);  // never null, one reference
c_SNDEXT_SectorPtr* SNDEXT_CreateSectorPtrWalker(const c_Vector3*);
// What the sectors between two points leave of a sound, 0..1, and where it seems to come from; sector pointers may be
// null.
float SEC_Hear(const c_Vector3& from, const c_SNDEXT_SectorPtr*, const c_Vector3& to, const c_SNDEXT_SectorPtr*,
               c_Vector3* seems);
