// All types of weapons, ammunition and missiles, and what shots and explosions do and leave behind. One for the whole
// run.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "game/weapons/explosion.h"
#include "game/weapons/marks.h"
#include "game/weapons/shot.h"
#include "game/weapons/weapon_type.h"

class c_GM_mwp;
class c_GM_player;
class c_GNT_player;
struct c_cface;
struct s_COM_ColMat_MissileGroup;
struct s_GM_item_state;
struct s_GM_shot;
struct s_SC_FlyOffCartridge;
struct s_TPR_Request;

constexpr u32 WEAP_TYPES = 256, WEAP_AMMO_TYPES = 64, WEAP_MISSILES = 64, WEAP_DROP_SPRITES = 64;
constexpr u32 WEAP_PENDING_EXPLOSIONS = 128;

struct s_GM_AmmoType {
  u16 name_text = 0;
  u16 most = 0;      // that a character carries
  i32 refill = 0;    // may be filled up
  i32 drop_cap = 0;  // items that a dead one leaves
  i32 weapon = 0;    // comes with the ammunition, 0 = none
};

enum e_GM_NearForm : u32 { NEAR_SHOT = 0, NEAR_EXPLOSION = 1 };

// What shots and explosions leave behind; it ends with the level.
struct s_GM_WeapTraces {
  std::vector<std::unique_ptr<s_GM_FlyOffCartridge>> cartridges;
  std::vector<std::unique_ptr<s_GM_NodMarks>> node_marks;  // go before any object that carries them
  std::vector<std::unique_ptr<s_GM_HitMark>> marks;
  std::vector<std::unique_ptr<s_GM_ScorchMark>> scorches;
  std::vector<s_GM_Tracer> tracers;
  u32 unseen_missiles[3] = {}, unseen_explosions[3] = {};  // accepted, too far, in another sector
};

class c_GM_WeapSystem : public s_GM_WeapTraces {
 public:
  c_GM_WeapSystem();
  void Init();
  void Release();
  void ForgetTraces();  // with a level, and when a map is restarted
  void DoTick(float dt);
  void ReloadDefinitions();
  void ReloadChangedScripts();

  // ---- types; null for ids that nobody defined ----
  c_tweap* GetTweap(u32 id) const { return id < WEAP_TYPES ? types[id].get() : nullptr; }
  s_GM_AmmoType* GetAmmoType(u32 id) { return id < WEAP_AMMO_TYPES ? &ammo_types[id] : nullptr; }
  s_GM_MissileType* GetMissileType(u32 id) const { return id < WEAP_MISSILES ? missiles[id].get() : nullptr; }
  bool NewTweap(u32 id);  // true: there is one now
  bool NewMissileType(u32 id);
  u32 GetAmmoMax(u32 id, const c_GNT_player* player) const;  // the player's own list counts first; null: nobody's
  c_weap* NewWeap(u32 id, c_GM_player* owner, c_GM_mwp* mwp, const s_GM_item_state* state, u32 script_flag);

  // ---- shots: shots.cpp, shot_reactions.cpp ----
  void SendShot(const s_GM_ShotRequest& request);
  bool IsShot(const s_GM_ShotHead& head) const;  // its shooter exists, and its missile is one that is traced
  // False: not a shot that could be followed to its end.
  bool ProcessShot(const s_GM_shot& in, s_GM_shot* out, u32 options, s_GM_ShotReport* report = nullptr);
  u32 AlertGroupNearLine(c_GM_player* shooter, const c_Vector3& start, const c_Vector3& end);  // enemies near the line
  void FriendlyFireSpeech(c_GM_player* shooter, const c_Vector3& start, const c_Vector3& end);

  // ---- explosions: explosions.cpp ----
  void AddEffect(const s_GM_explosion& explosion);  // carried out with the next tick
  void ProcessPendingExplosions();
  void ForgetPendingExplosions();
  void Explode(const s_GM_explosion& explosion);
  enum e_Push : u32 { PUSH_LOOSE = 1, PUSH_SYNC = 2 };
  void PushPhysicsObjects(const s_GM_explosion& explosion, u32 which);
  void DamagePlayers(const s_GM_explosion& explosion);
  void ShowExplosion(const s_GM_explosion& explosion);
  void ExplosionSoundAndWater(const s_GM_explosion& explosion);

  // ---- effects of a shot: impact_effects.cpp ----
  void ImpactEffect(const c_Vector3& point, const s_GM_MissileType& missile, const c_cface* face);
  void ObjectImpactEffect(s_NOD* object, const c_Vector3& point, const s_GM_MissileType& missile,
                          const c_Vector3& normal, const s_COM_ColMat_MissileGroup* entry);
  void PlayerHitEffect(const c_Vector3& point, u32 group, const c_GM_player* victim, u32 part, bool friendly);
  bool ImpactExplosion(const c_Vector3& point);  // of the cheat; true: it explodes, and nothing else is shown
  void FlyBySound(const c_Vector3& start, const c_Vector3& segment, const c_GM_player* shooter);
  void NearMissEffect(u32 group, const c_Vector3& start, const c_Vector3& end);
  bool IsNearCamera(s_NOD* object, u32 form);  // e_GM_NearForm

  // ---- marks: marks.cpp, scorches.cpp, tracers.cpp, cartridges.cpp ----
  void AddMark(u32 triangles, const s_I3D_VtxWT* vertices, const s_COM_ColMat_MissileGroup& entry, s_NOD* object);
  void RenderMarks();
  void TickMarks(float dt);
  void ReleaseNodMarks(const s_NOD* nod);
  void AddScorch(const c_Vector3& center, float radius);
  void RenderScorches();
  void TickScorches(float dt);
  bool AddTracer(const s_GM_TracerPath& path);
  void RenderTracers();
  void TickTracers(float dt);
  void AddFlyOffCartridge(const s_SC_FlyOffCartridge& request);
  void RenderCartridges();
  void TickCartridges(float dt);

  const s_GM_DropSprite& GetDropSprite(u32 number) const { return sprites[number < WEAP_DROP_SPRITES ? number : 0]; }
  const s_GM_TracerSettings& GetTracerSettings() const { return tracer_settings; }

 private:
  void LoadDropTexture();
  void LoadDrops(const char* path);
  void LoadTraceSettings(const char* path, const char* texture);

  std::array<std::unique_ptr<c_tweap>, WEAP_TYPES> types;
  std::array<s_GM_AmmoType, WEAP_AMMO_TYPES> ammo_types;
  std::array<std::unique_ptr<s_GM_MissileType>, WEAP_MISSILES> missiles;
  u32 drop_texture = 0;
  float drop_width = 0, drop_height = 0;
  s_GM_TracerSettings tracer_settings;
  std::array<s_GM_DropSprite, WEAP_DROP_SPRITES> sprites;
  std::vector<s_I3D_VtxWT> mark_buffer;  // for projecting and for drawing marks
};
extern c_GM_WeapSystem GM_weapons;

// Plays a sound at a place, in the sound sector there.
void GAM_WEAP_PlaySound(u32 sound, const c_Vector3& at, u32 flags, const void* owner = nullptr, u32 repeat = 0);
void GAM_WEAP_ProjectMarkOnFaces(s_TPR_Request* request, const c_cface* first);
