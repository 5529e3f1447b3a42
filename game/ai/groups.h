// What the level knows of its sides for the AI: groups with their members, orders and dangers.
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"
#include "game/ai/level/dangers.h"
#include "game/core/script/sc_records.h"

class c_GM_player;
class c_GNT_player;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GM_AiGroupFlag : u32 { AI_GROUP_NO_SHARE = 1 };  // s_SC_AI_GroupProps::flags

struct s_GM_AiMoveOrder {  // who of those with one main task is how far along, for a moment
  u32 task = 0;
  float timer = 0;
  std::vector<u32> members;  // player ids, the foremost first
};

class c_GM_AiGroup {
 public:
  u32 side = 0, index = 0;
  std::vector<c_GNT_player*> members;
  std::vector<s_GM_AiMoveOrder> move_orders;
  u32 fake_danger_id = 0;
  std::vector<std::unique_ptr<s_GM_AiFakeDanger>> fake_dangers;
  u32 peril_id = 0;
  u32 peril_version = 0;  // grows with every change of the perils
  std::vector<s_GM_AiPeril> perils;
  s_SC_AI_GroupProps props;
  float share_timer = 0, area_timer = 0;
  u32 stealth_mode = 0;    // members hold their fire
  float speech_timer = 0;  // after a kill

  // --- groups.cpp ---
  bool AddMember(c_GNT_player* player);
  bool RemoveMember(const c_GNT_player* player);  // false: it was none
  c_GNT_player* FindMember(u32 member) const;     // null = none
  c_GM_player* GetLocalPlayer() const;            // this machine's human, while he belongs to the group and is in play
  // Who can speak: not `skip`, with one of these voices (0 of them: any). Null = none in the sphere.
  c_GM_player* FindNearestMember(const s_sphere& sphere, c_GM_player* const* skip, u32 skip_count, const u8* voices,
                                 u32 voice_count) const;
  c_GM_player* FindNearestMemberInSphere(const s_sphere& sphere, const c_GM_player* without);
  bool HasMainTask(u32 id) const;
  void SetProps(const s_SC_AI_GroupProps* record) { props = *record; }
  void GetProps(s_SC_AI_GroupProps* out) const { *out = props; }
  bool CanStartMove(c_GM_player* member);
  void ClearMoveOrders() { move_orders.clear(); }
  void OnMemberKill(c_GM_player* victim);  // a member has brought an enemy into coma or killed him
  void DoTick(float dt);
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);

  // --- level/perils.cpp. Adding answers an id; removing answers 0 for an unknown one. ---
  u32 Peril_Add(const s_SC_AI_Peril* record);
  bool Peril_Remove(u32 id);
  void Peril_ReleaseAll();
  void ForgetEndedScripts();  // the dangers that they have told of
  u32 GetPerilVersion() const { return peril_version; }
  bool IsPointInPeril(c_GM_player* character, c_Vector3 point, u32 stance) const;
  bool IsWayInPeril(const c_Vector3& from, const c_Vector3& to, c_GM_player* character, bool allow_static) const;

  // --- level/fake_dangers.cpp ---
  u32 FakeDanger_Add(s_NOD* nod, float check_time);
  bool FakeDanger_Remove(u32 id);
  void FakeDanger_ReleaseAll();
  s_GM_AiFakeDanger* FindFakeDanger(std::string_view name) const;
  u32 GetFakeDangersInSphere(std::span<s_GM_AiFakeDanger*> out, const s_sphere& sphere, bool only_open) const;
  s_GM_AiFakeDanger* FindFakeDangerOnWay(const c_Vector3& from, const c_Vector3& to, c_GM_player* character,
                                         bool allow_static) const;
  // Shares them out as if `character` stood at `point`. False: it has to wait until a check is over.
  bool AssignFakeDangers(c_GM_player* character, const c_Vector3& point);

 private:
  s_GM_AiMoveOrder* AddMoveOrder(c_GM_player* member, bool* may_start);
  void DoTick_MoveOrders(float dt);
  void ShareEnemyInfo(float dt);
  void DoTick_Speech(float dt);
  void DoTick_Perils(float dt);
  void DoTick_FakeDangers(float dt);
};

struct s_GM_AiSide {
  u32 id = 0;
  std::vector<std::unique_ptr<c_GM_AiGroup>> groups;
  u32 hostile_to[16] = {};  // by side; not 0: an enemy

  void Release();
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);
};
