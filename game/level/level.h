// What a running level shares between everybody: sides, switches that scripts set, scripted and usable objects, moving
// perils, breakable panes, command menus. One object for the whole run, filled from a level's start to its release.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "engine/script/script.h"
#include "game/core/script/globals.h"

class c_GAM_DSTR_Manager;
class c_GAM_DSTR_SphTree;
class c_GM_hud_menu;
class c_GM_player;
class c_GNT_player;
class c_MANM_Animation;
class c_SNDEXT_SectorPtr;
class c_SNDEXT_SectorScene;
struct c_CAM_Anim;
class c_GM_AiGroup;
struct s_GAM_ObjScriptEvent;
struct s_GM_AiMovingPeril;
struct s_GM_AiSide;
struct s_GM_cmdmenu;
struct s_GM_cmdmenu_item;
struct s_ISNDSEC_scene;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;
struct s_SC_AI_MovingPeril;
struct s_SC_InitSide;
struct s_SC_PC_CmdMenu;
struct s_SC_PC_Control;

constexpr u32 GM_SIDES = 16;
constexpr u32 GM_SIDE_GROUPS = 8;      // AI groups of each side at a level's start
constexpr u32 GM_MOVING_PERILS = 128;  // the table refuses more

enum e_GM_PcSwitch : u32 {  // places in s_SC_PC_Control::allowed: what the level lets the local player do
  PC_MOVE = 0,
  PC_STANCE = 1,
  PC_LOOK = 2,
  PC_WEAPONS = 3,
  PC_USE = 4,
  PC_ENTER_VEHICLE = 5,
  PC_LEAVE_SEAT = 7,
  PC_CHANGE_SEAT = 8,
  PC_TAKE_GUN = 9,
  PC_LEAVE_GUN = 10,
  PC_BINOCULARS = 11,
  PC_WEAPON_SCRIPTS = 12,
};

struct s_GM_ActiveObject {
  s_NOD* nod = nullptr;
  float range = 0;  // metres
  u32 text = 0;     // number of the use prompt, when the object's script gives none
  float size = 0;   // largest extent of its physics box
  s_SCR_Maker maker{};
};

struct s_GM_AnmEntry {
  std::string name;
  c_CAM_Anim* anim = nullptr;  // null = could not be loaded
};

// What the physics of a vehicle tells its script and gets back.
struct s_GM_VehicleInput {
  float forward = 0, back = 0, left = 0, right = 0, handbrake = 0;
  float speed = 0, angular_speed = 0;
};

class c_GM_Level {
 public:
  c_GM_Level();
  ~c_GM_Level();
  c_GM_Level& operator=(c_GM_Level&&);

  // ---- life ----
  void Init(bool from_save, bool force_level_script);
  void Tick(float dt);
  void Release();
  void Save(const s_SAV_Writer& out);  // save block 2
  void Load(const s_SAV_Reader& in);
  void Forget(const s_NOD*);                          // the node goes
  void ForgetEndedScripts();                          // what they have told of: they do it again in each round
  void SnapshotGlobals();                             // the scripts' variables as the level finds them
  void SaveGlobalsSnapshot(const s_SAV_Writer& out);  // save block 31
  void LoadGlobalsSnapshot(const s_SAV_Reader& in);
  const auto& GetGlobalsAtStart() const { return globals_snapshot; }
  u32 NewUniqueId();  // from 257

  // ---- sides ----
  bool AreHostile(u32 a, u32 b) const;  // b to a
  void SetSideAlly(u32 a, u32 b, u32 value);
  void InitSide(const s_SC_InitSide*);
  c_GM_AiGroup* GetAIGroup(u32 side, u32 group);  // null outside the range
  bool AIGroup_AddPlayer(c_GNT_player*);
  bool AIGroup_RemovePlayer(c_GNT_player*);
  bool AIGroup_CanStartMove(c_GM_player*);
  bool AIGroup_AssignFakeDangers(c_GM_player*, const c_Vector3& point);

  // ---- switches for the player ----
  const s_SC_PC_Control* GetPcControl() const;                            // what holds now: a film leaves him nothing
  const s_SC_PC_Control& GetOwnPcControl() const { return *pc_control; }  // what holds without one
  void SetPcControl(const s_SC_PC_Control*);
  static s_SC_PC_Control* FillPcControlAllOn(s_SC_PC_Control*);
  void GetCommandMenu(s_SC_PC_CmdMenu* out) const;
  void SetCommandMenu(const s_SC_PC_CmdMenu*);

  // ---- objects with scripts ----
  void AddScriptedObject(s_NOD*);
  u32 RemoveScriptedObject(s_NOD*);  // the place it had; the number of entries when it was not listed
  // There is one for each event that a script can get; without a script nothing happens.
  int ObjScr_Raise(s_NOD*, s_GAM_ObjScriptEvent&);  // any; the script's answer
  void ObjScr_Init(s_NOD*);
  void ObjScr_Release(s_NOD*);
  void ObjScr_Restored(s_NOD*);
  void ObjScr_Tick(s_NOD*, float dt);
  void ObjScr_Message(s_NOD*, u32 p1, u32 p2, u32 p3, const c_Vector3* vector);
  // The object's stage is about to change (code 9) or has changed (10); goes to the nearest scripted node above.
  void ObjScr_Event(u32 code, s_NOD* changing, s_NOD* stage, u32 value, s_NOD* old_stage);
  void UseSceneObject(s_NOD*, c_GNT_player*);
  // False = the object's script refuses. `flag` and `text` are its other answers.
  bool ObjScr_CanUse(s_NOD*, c_GNT_player*, u32* flag, std::u16string* text);
  int ObjScr_NetMessage(s_NOD*, const void* data, u32 size);          // on the server, for an object
  int ObjScr_DataChanged(s_NOD* item, const void* data, u32 size);    // on a client, for an item
  int ObjScr_NetMessageToServer(s_NOD*, const void* data, u32 size);  // on the server, for a node
  int ObjScr_Event(u32 code, s_NOD*, const void* data, u32 size);     // code 16: on a client, for a node
  void ObjScr_VehicleWheel(s_NOD*, u32 wheel, const s_GM_VehicleInput&, float* torque_share, float* brake,
                           float* speed_limit);
  // `count`: room in both arrays, then how many were written.
  void ObjScr_VehiclePhysics(s_NOD*, s_NOD* root, const s_GM_VehicleInput&, u32 wheel_contacts, float* engine_ratio,
                             u32* motor_drives, u32* count, c_Vector3* impulses, c_Vector3* points);
  void ObjScr_Repair(s_NOD*, float amount);

  // ---- objects that can be used ----
  u32 CreateActiveObject(s_NOD*, float range, u32 text);  // how many there are now
  bool RemoveActiveObject(s_NOD*);
  void ReleaseActiveObjects();
  // The one that the look falls on and whose script agrees; null = none. `text` is empty when the script gives none.
  s_GM_ActiveObject* FindUseObject(const c_Vector3& origin, c_Vector3 direction, c_GM_player* user, u32* flag,
                                   std::u16string* text);

  // ---- moving perils ----
  u32 MovingPeril_Create(const s_SC_AI_MovingPeril*);
  bool MovingPeril_Update(u32 id, const s_SC_AI_MovingPeril*);
  bool MovingPeril_Remove(u32 id);
  s_GM_AiMovingPeril* MovingPeril_Find(u32 id);

  // ---- command menus ----
  void SetCommandMenuPath(const char* path);
  bool LoadCurrentCommandMenu();
  void ForwardToCommandMenu(c_GM_player*, c_GM_hud_menu*);
  void ChooseCommandMenuItem(c_GM_player*, u32 choice);
  s_GM_cmdmenu_item* GetCommandMenu1();  // call for a medic; null = the menu file has none
  s_GM_cmdmenu_item* GetCommandMenu2();  // call for ammunition

  // ---- sounds and panes ----
  void InitDestructibles();
  void ReleaseDestructibles();
  void OpenSoundPortals(s_NOD*);
  void SyncSoundPortals(s_NOD*);  // after a saved game's stages were applied

  s_GM_AnmEntry* GetAnm(const char* name);  // a camera path, loaded once for the whole run

  // ---- what others look at ----
  std::vector<s_GM_AiSide> sides;  // always GM_SIDES
  std::vector<s_GM_AiMovingPeril> moving_perils;
  std::unique_ptr<c_GAM_DSTR_Manager> destructibles;
  std::unique_ptr<c_GAM_DSTR_SphTree> pane_tree;
  bool skip_enabled = false;  // the skip key raises one event for the level script
  s_ISNDSEC_scene* sound_sectors = nullptr;
  c_SNDEXT_SectorScene* sound_sector_scene = nullptr;  // the engine's; made by the game's start
  float blood_pause = 0;                               // seconds until the next blood mark may be made
  s_NOD* icon_nodes[2] = {};                           // marks of team commands: move there, attack
  c_MANM_Animation* icon_anims[4] = {};                // for each: while pointing, once the command is given

 private:
  void LoadSoundSectors();
  void LoadTeamCommandIcons();
  void ReleaseTeamCommandIcons();
  void TickMovingPerils(float dt);
  void TickScriptedObjects(float dt);
  void TickSkipKey();
  s_GM_cmdmenu_item* GetSpecialItem(u32 special);

  std::array<u32, SC_GLOBALS> globals_snapshot{};
  u32 id_counter = 256;
  u32 moving_peril_id = 0;
  std::vector<s_GM_ActiveObject> active_objects;
  std::vector<s_NOD*> scripted_objects;
  std::unique_ptr<s_SC_PC_Control> pc_control;
  std::unique_ptr<s_SC_PC_CmdMenu> command_menu;
  std::vector<std::unique_ptr<s_GM_AnmEntry>> anims;
  std::string command_menu_path;
  std::unique_ptr<s_GM_cmdmenu> current_menu;
  std::unique_ptr<s_GM_cmdmenu_item> special_items[2];
};
extern c_GM_Level GM_level;

void GAM_LEVEL_Release();

// True = heard; `factor` is what the way through the sectors leaves of the sound. Sector pointers and `factor` may be
// null.
bool GAM_SNDSEC_Occlusion(c_GM_Level*, const c_Vector3& from, c_SNDEXT_SectorPtr* from_sector, const c_Vector3& to,
                          c_SNDEXT_SectorPtr* to_sector, float max_distance, float* factor);
