// What the level knows of its sides for the AI: groups with their members, orders and dangers.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"
#include "game/script/sc_records.h"

class c_GM_player;
class c_GNT_player;
struct s_NOD;
struct s_SC_InitSide;

struct s_GM_AiFakeDanger {  // a place that the group has to check
  std::string name;         // of its node
  c_Vector3 pos;            // of its icon

  int CountDown(float dt);  // 1: it is done now
};

class c_GM_AiGroup {
 public:
  u32 side = 0, index = 0;
  std::vector<c_GNT_player*> members;
  s_SC_AI_GroupProps props;
  u32 stealthMode = 0;  // members hold their fire

  c_GM_player* GetLocalPlayer() const;  // this machine's human, while he belongs to the group and is in play
  // Who can speak: not `skip`, with one of these voices (0 of them: any). Null = none in the sphere.
  c_GM_player* FindNearestMember(const s_sphere& sphere, c_GM_player* const* skip, u32 skip_count, const u8* voices,
                                 u32 voice_count) const;
  c_GNT_player* FindMember(u32 member) const;  // null = none

  void DoTick(float dt);
  void OnMemberKill(c_GM_player* victim);  // a member has brought an enemy into coma or killed him
  c_GM_player* FindNearestMemberInSphere(const s_sphere& sphere, const c_GM_player* without);
  void Save() const;
  void Load(const u8* data, u32* position);

  // What scripts tell the group. Adding answers an id; removing answers 0 for an unknown one.
  u32 FakeDanger_Add(s_NOD* nod, float check_time);
  int FakeDanger_Remove(u32 id);
  void FakeDanger_ReleaseAll();
  s_GM_AiFakeDanger* FindFakeDanger(const char* name);
  u32 GetFakeDangersInSphere(s_GM_AiFakeDanger** out, u32 capacity, const s_sphere& sphere, u32 flags);  // 1: not done
  u32 Peril_Add(const s_SC_AI_Peril* record);
  int Peril_Remove(u32 id);
  void Peril_ReleaseAll();
};

struct s_GM_AiSide {
  u32 id = 0;
  std::vector<std::unique_ptr<c_GM_AiGroup>> groups;
  u32 ally[16] = {};  // non-zero: hostile to that side

  void Release();
  void Load(const u8* data, u32* position);
};

struct s_GM_AiMovingPeril {  // a danger that flies, known to all
  u32 id = 0;
  u32 flags = 0;
  u32 side = 0;
  s_NOD* nod = nullptr;
  c_Vector3 start, velocity;
  float radius = 0;
  float path[3] = {};
  float reach2[2] = {};
  float life = 0;  // seconds
  u32 speech_group = 0, speech_friendly = 0;
  u32 friendly = 0;
};
