// Guns on a pivot that a character serves in place: on a tripod, in a vehicle's seat, or set down by a player.
#pragma once

#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"

class c_GM_player;
class c_weap;
struct I3D_CameraProp;
struct c_ske_stream;
struct s_MSG_Guns;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_MWP_Create;
struct s_SND_SharedSrc;
struct s_sphere;

constexpr u32 MWP_BARRELS = 16;
enum e_GM_mwpflag : u32 { MWP_YAW_WRAPS = 1 };
enum e_GM_mwpturn : u32 { MWP_TURN_REFUSED = 0, MWP_TURNS = 1, MWP_TURN_DONE = 2 };

class c_GM_mwp {
 public:
  c_GM_mwp() = default;
  c_GM_mwp(const c_GM_mwp&) = delete;
  c_GM_mwp& operator=(const c_GM_mwp&) = delete;

  void Init(const s_SC_MWP_Create& record);
  void Release();  // frees it, once its own operations have returned
  void DoTick(float dt);
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);
  void Forget(const s_NOD* part);  // the node goes

  // ---- its user ----
  u32 Activate(u32 player);  // the user before; another user keeps it
  void Deactivate(bool send);
  c_GM_player* GetUser() const;  // null: free
  void SetDeathTimer() { death_time = 15; }
  bool UseTest(const c_Vector3& eye, const c_Vector3& direction, c_GM_player* character);
  bool CanUseFrom(c_GM_player* character);
  bool GetEntryPoint(c_Vector3* pos, float* yaw) const;  // false: it has none
  bool GetEntryTransform(c_Vector3* pos, c_Vector3* angles) const;
  void GetLinkInfo(u32* entity, u64* nod_id) const;

  // ---- aiming ----
  c_Vector3 GetAimDir() const;
  c_Vector3 GetMuzzlePos() const;
  // Turns towards a point, or (with no point) to angles. `speed`: the most that it turns now, radians.
  u32 TurnToTarget(const c_Vector3* target, float speed, const c_Vector3* angles, bool ignore_limits);  // e_GM_mwpturn
  bool AimAt(const c_Vector3& point, c_Vector3* muzzle);  // where the muzzle would be; false: out of reach
  void TurnByInput(float dt, float yaw_input, float pitch_input, float* yaw_rest, float* pitch_rest);
  void ApplyAngles();
  void GetCameraAndAim(const c_GM_player* character, c_Vector3* eye, c_Vector3* forward, c_Vector3* up, bool shake);
  void GetCamera(I3D_CameraProp* camera, const c_GM_player* character);

  // ---- firing ----
  void RequestFire();
  void OnShot(c_GM_player* user, float flash_time);
  void NextBarrel();

  u32 on_vehicle = 0;
  u32 placed = 0;                  // set down by a player
  u32 placed_weapon = 0;           // the type that he gave for it
  std::vector<u32> placed_rounds;  // in its magazines; none: only another machine knows them
  u32 placed_by = 0;               // server: his id
  bool taken_up = false;           // its user wants that back: it goes with the next tick
  u32 flags = 0;                   // e_GM_mwpflag
  u32 barrel = 0;
  bool switches_barrel = false;
  u32 script_values[2] = {};
  u32 id = 0;  // scene entity
  s_NOD *nod = nullptr, *base = nullptr, *pitch_nod = nullptr, *yaw_nod = nullptr;
  s_NOD *direction_nod = nullptr, *camera_nod = nullptr, *use_nod = nullptr, *entry_nod = nullptr;
  struct s_Barrel {
    s_NOD* nod = nullptr;
    s_NOD* flash = nullptr;
    float time = 0, length = 0, rotation = 0;
  };
  std::vector<s_Barrel> barrels;
  float use_radius = 0, use_distance = 0, use_cosine = 0.2f;
  float yaw_min = 0, yaw_max = 0, pitch_min = 0, pitch_max = 0;
  float sensitivity = 1;
  u32 more_values[2] = {};
  u32 weapon_type = 0;
  float flash_rotation = 0;
  float pitch_speed = 0, yaw_speed = 0;  // radians per second, 0 = any
  float pitch = 0, yaw = 0;
  u32 user = 0;              // player id
  c_weap* weapon = nullptr;  // owned; null for an unknown type
  std::string anim_folder;
  c_ske_stream* anims[3] = {};  // of the user: up, centre, down
  float death_time = 0;         // since a user died here nobody should come
  float first_pitch_rot = 0, first_yaw_rot = 0;
  float sound_pitch = 0, sound_yaw = 0;
  u32 turn_sound = 0;
  float heat = 0, heat_per_shot = 0, cooling = 0;
  bool overheated = false;
  float barrel_length = 0;
  c_Vector3 use_direction;
  bool fires = false;
  float turn_level = 0;
  s_SND_SharedSrc* sound = nullptr;
  float idle_time = 0;

 private:
  void MeasureUseDirection();
  void LoadAnims();
  void MakeWeapon();
  void TickHeat(float dt);
  void TickFlashes(float dt);
  void TickWeapon(float dt);
  void TickSound(float dt);
  bool SolveAngles(const c_Vector3& target, float* wanted_yaw, float* wanted_pitch);
  void LimitAngles();
  void ReleaseSound();
};

class c_GM_mwp_list {
 public:
  c_GM_mwp* CreateFromScript(s_SC_MWP_Create* record);
  // Sets a gun down. False: there is no such model.
  bool Create(const char* model, const c_Vector3& pos, float yaw, bool announce, u32 player, u32 entity, u32 weapon);
  bool MakeRoom(u32 player);  // for a gun that he sets down: idle ones go. False: too many are in use
  void Remove(u32 id, bool send);
  bool RemoveFromScript(const s_NOD* nod);  // true: there was one
  c_GM_mwp* FindByNod(const s_NOD* nod) const;
  c_GM_mwp* FindById(u32 id) const;
  u32 FindNear(const s_sphere& sphere, c_GM_mwp** out, u32 max, bool sort) const;
  c_GM_mwp* FindUsable(c_GM_player* character) const;
  void SendStartStatus(u32 client) const;
  void OnStartStatusMsg(const s_MSG_Guns& m);
  void DoTick(float dt);
  void ReleaseAll();
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);
  void Forget(const c_GM_mwp* gun);  // out of the list
  u32 Count() const { return static_cast<u32>(guns.size()); }
  c_GM_mwp* Get(u32 index) const { return index < guns.size() ? guns[index] : nullptr; }

  bool placing = false;  // a gun that a player sets down is being made
  u32 placing_weapon = 0;

 private:
  c_GM_mwp* Add();
  void TickLimit(float dt);
  std::vector<u32> TakeRounds(u32 weapon, const c_Vector3& pos);
  c_GM_mwp* FindIdle(float seconds, u32 player) const;  // the longest, of those that this one or (0) anybody set down

  std::vector<c_GM_mwp*> guns;  // owned
  struct {
    u32 weapon = 0;
    c_Vector3 pos;
    std::vector<u32> rounds;
  } given;  // for a gun that the server has been asked to set down
  float limit_timer = 0;
};
extern c_GM_mwp_list GM_mwps;
