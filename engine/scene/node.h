// Scene nodes: the tree that everything visible, audible and solid hangs in.
// Everything here runs on the game thread.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/math.h"
#include "base/placement.h"
#include "base/types.h"

class I3D_obj;
struct I3D_mesh;
struct c_cface;
struct c_CAM_Anim;
struct c_SPO_Occluder;
struct c_SPO_Portal;
struct c_SPO_Sector;
struct s_BES_Model;
struct s_BES_NodExtra;
struct s_BES_PHS_init;
struct s_ED_SpecialObjData;
struct s_GAM_ObjScript;

// Kinds of nodes (`s_NOD::kind`). From NK_USER up the node hook makes, copies and frees the kind data.
enum e_NOD_Kind : u32 {
  NK_MODEL = 0,          // model root; `special` or no data
  NK_OBJECT = 1,         // mesh; drawn through `obj`; a name beginning with '&' has none by design
  NK_COLLISION = 3,      // collision mesh
  NK_SECTOR_HELPER = 5,  // counts as sector, never picked
  NK_DUMMY = 6,          // `radius`
  NK_LIGHT = 7,          // s_lig_light
  NK_EVENT = 8,          // s_BES_Event
  NK_WAYPOINT = 9,       // value: number of the waypoint
  NK_WALK_COLLISION = 11,
  NK_MISSILE_COLLISION = 12,
  NK_SECTOR = 13,         // s_BES_Sector
  NK_PORTAL = 14,         // s_BES_Portal
  NK_OCCLUDER = 15,       // s_BES_Occluder
  NK_SCRIPT_HELPER = 16,  // s_BES_ScrHelper
  NK_BACKGROUND = 17,     // no placement
  NK_LOD = 18,            // s_BES_LodNod
  NK_ITEM = 19,           // pointer to one u32, the item type
  NK_CONSTRAINT = 20,     // s_BES_Constraint
  NK_USER = 256,
};

// `s_NOD::flags`, saved in scene files.
enum e_NOD_Flag : u32 {
  NF_NOT_RENDERED = 1,
  NF_OCCLUDER_SHAPE = 2,
  NF_SECTOR_SHAPE = 4,
  NF_ENTITY = 8,              // entity root: `entity` is valid; walks inside one entity stop here
  NF_LOCKED = 0x10,           // hidden and locked in the editor
  NF_LOD_MEMBER = 0x20,       // lower level of detail of the object above
  NF_LEVEL_COLLISION = 0x80,  // own triangles are collision faces
  NF_BACKGROUND = 0x200,      // sky: no sectors, no picking
  NF_BILLBOARD = 0x400,       // turns about x and z
  NF_BILLBOARD_Z = 0x800,     // turns about z
  NF_STAGE = 0x2000,          // destruction stage of `dstr_owner`
  NF_SHOW_14 = 0x4000,
  NF_HIERARCHY_OFF = 0x8000,  // node and everything below: not drawn, no physics
  NF_SHOW_16 = 0x20000,
  NF_NO_SECTORS = 0x80000,
  NF_NO_DISTANCE_LIMIT = 0x100000,
  NF_NOT_SELECTABLE = 0x400000,
  NF_STAGE_SLEEPS = 0x800000,     // set together with NF_STAGE
  NF_CHOSEN_SECTORS = 0x1000000,  // an object's, by hand: opening the scene leaves them
  NF_PHYSICS_SHAPES = 0x2000000,  // takes part in collisions through its physics shapes
  NF_KEPT_FROM_MODEL = 0x4000000,
  NF_MODEL_SWITCH = 0x8000000,
  NF_SPECIAL_OBJECT = 0x10000000,
  NF_INACTIVE_SHAPE = 0x20000000,  // helper shape that is not drawn
  NF_VARIANT = 0x40000000,         // model variant = world item
  NF_SECTOR_LINK_MARK = 0x80000000,
};

// `s_NOD::gflags`, the game's own word; the engine never writes it.
enum e_NOD_GameFlag : u32 {
  NG_AI_OBSTACLE = 1,
  NG_PHYSICS_EVENTS = 2,  // its script wants physics events
  NG_SYNCHRONISED = 4,
  NG_DOOR = 8,
  NG_CONTACT_EVENTS = 0x10,  // its script wants contacts
  NG_CHARACTER_BODY = 0x20,
  NG_ITEM_BODY = 0x40,
  NG_AUTO_PICKUP = 0x80,
  NG_HIT_MARKS = 0x100,
  NG_PICKUP_RAY_PASSES = 0x200,
};

struct s_NOD_Bound {
  c_Vector3 mid, half;
};

// A node's name for whatever outlives a frame: saves, messages, selection, journal. Entity 0 = none.
struct s_NodRef {
  u32 entity = 0;
  u64 id = 0;
};

// Made by engine or game with `new`, ended by BES_ReleaseNOD.
struct s_NOD {
  s_NOD* parent = nullptr;       // null for the root and for free-standing nodes
  std::vector<s_NOD*> children;  // order matters: append at the end; never holds null
  c_POS* pos = nullptr;          // may be null; the node owns one reference
  char dev_name[64] = {};        // UTF-8, always terminated; see NOD_SetName
  u64 id = 0;                    // unique inside one entity, kept by duplicates
  u32 kind = NK_MODEL;
  u32 flags = 0;
  u32 gflags = 0;
  u32 entity = 0;                      // scene entity index, valid with NF_ENTITY
  float clip2 = 0;                     // clip distance squared, 0 = none
  std::string text;                    // own script name, may be empty
  s_NOD* model_root = this;            // root of the model instance; itself for standalone nodes
  std::shared_ptr<s_BES_Model> model;  // on roots of model instances: keeps the shared geometry
  union {
    void* data = nullptr;  // kind data: a record, or a value in place
    uptr value;
  };
  s_ED_SpecialObjData* special = nullptr;  // owned by the editor's special objects
  u32 item_type = 0;                       // level item of a variant root (NF_VARIANT)
  I3D_mesh* mesh = nullptr;                // geometry, owned by the model
  // Live renderer object, null while not shown. Lower levels of detail have theirs as well (I3D_OBJ_MEMBER): they are
  // drawn by the object above, which lists them in its `lod` record.
  I3D_obj* obj = nullptr;
  I3D_obj* obj_tpl = nullptr;             // owned by the model; what BES_CreateI3DObject_Instance makes `obj` from
  s_NOD* dstr = this;                     // current destruction stage: itself while intact, null = removed
  s_NOD* dstr_owner = nullptr;            // with NF_STAGE: the node this one is a stage of
  s_BES_PHS_init* phs = nullptr;          // physics set-up, one per node
  s_GAM_ObjScript* obj_script = nullptr;  // owned by the game
  std::shared_ptr<std::vector<c_cface>> cfaces;  // hit faces in node space: own (dummies) or the mesh's
  float radius = 0;                              // local bounding radius around the node's origin
  s_NOD_Bound* stat_bound = nullptr;             // world box of a static subtree, null before the game start
  s_NOD* dup_src = nullptr;                      // source node while the hook copies kind data; the hook clears it
  const s_BES_NodExtra* extra = nullptr;         // what the model file says beyond these fields; owned by the model

  s_NOD() = default;
  s_NOD(const s_NOD&) = delete;
  s_NOD& operator=(const s_NOD&) = delete;
};

// Light flags.
enum e_LIG_Flag : u32 {
  LF_SPOT = 1,
  LF_CHANGED = 4,
  LF_OWN_POSITION = 0x80,  // uses `position`, not `pos`
};

struct s_lig_light {
  c_Vector3 colour{1, 1, 1};
  float radius = 10;
  float cos_phi = 0, cos_theta = 0;  // cosines of the cone's outer and inner half angle
  float const_f = 1, linear_f = 0;
  u32 flags = 0;
  c_POS* pos = nullptr;  // the node's placement, not owned
  c_Vector3 position{0, 0, 0}, direction{0, 1, 0};
  u32 intern = 0;  // the renderer's
};

enum e_BES_EventType : u32 { EV_EFFECT = 1, EV_SOUND = 2 };

struct s_BES_Event {
  u32 type = EV_EFFECT;
  i32 sound = 0, teff = 0, param = 0;
  u32 impulse = 0;                        // 0 by itself, 1 on each impulse, 2 repeatedly after the first impulse
  float least_pause = 0, more_pause = 0;  // seconds; chance decides how much of the second is added
  s_NOD* nod = nullptr;
  u32 playing = 0, fired = 0;  // run time; whoever wants it to play sets `fired`
  std::string path;            // camera path that a sound runs along
  c_CAM_Anim* anim = nullptr;  // that path loaded, owned by the node hook
  u32 has_point = 0;
  c_Vector3 point{0, 0, 0};
  u32 file_words[2] = {};  // selection files hold them, nobody reads them
};

struct s_BES_Sector {
  c_SPO_Sector* spo = nullptr;
  u32 file_words[2] = {};  // scene files hold them, nobody reads them
  u32 shadow_kind = 0;
  float shadow_value = 0, shadow_len = 0;
};

enum e_BES_PortalFlag : u32 { PF_OPEN = 1, PF_NOT_DRAWN = 2 };

struct s_BES_Portal {
  c_SPO_Portal* spo = nullptr;
  s_BES_Portal* twin = nullptr;                                         // the same hole seen from the neighbour
  float closing = 500, items_closing = 0, start_fading = 0, dist4 = 0;  // distances
  u8 r = 0, g = 0, b = 0;
  u32 flags = PF_OPEN;
};

struct s_BES_Occluder {
  c_SPO_Occluder* spo = nullptr;
  u32 value = 1;
};

enum e_BES_ScrHelperShape : u32 { SH_BOX = 1, SH_SPHERE = 2 };

struct s_BES_ScrHelper {
  float radius = 1, half[3] = {1, 1, 1};
  u32 flags = SH_SPHERE;
  std::string script;
};

struct s_BES_LodNod {
  s_NOD* current = nullptr;  // the child that is drawn now
  std::vector<float> dist;   // where each child ends; 0 and less: no limit
  i32 forced = -1;
  u32 sw = 0;
  u32 file_word = 0;  // selection files hold it, nobody reads it
};

// The game's answers for what the engine can't know: kinds from NK_USER up, references, drawing, events.
enum e_NOD_HookOp : u32 {
  UD_CREATE = 1,
  UD_NAME = 2,  // returns const char*
  UD_FILL_CFACES = 3,
  UD_RELEASE = 4,
  UD_DRAW = 5,
  UD_COPY = 6,     // nod = copy, still without kind data; data = source
  UD_RESOLVE = 8,  // data = s_NodRef, returns s_NOD*
  UD_LATE_PASSES = 12,
  UD_DRAW_GROUND_EFFECT = 13,
  UD_DRAW_SELECTED = 14,
  UD_IS_SPECIAL_HIDDEN = 19,
  UD_DRAW_SPECIAL = 21,
  UD_GET_GRASS = 22,  // the level's s_GRASS
  UD_HIT_PANE = 26,
  UD_HIT_FRAGMENT = 27,
  UD_LOAD_PATH = 28,  // data = s_BES_Event
  UD_DRAW_PATH = 29,
  UD_FREE_PATH = 30,
};

typedef uptr (*t_UDfn)(s_NOD* nod, u32 op, void* data);
void COM_Register_ED_UD_function(t_UDfn);
uptr BES_Hook(s_NOD*, u32 op, void* data);  // 0 while nothing is registered

// A full copy of the subtree without the entity roots below it. With `parent` only `nod->parent` is set: the caller
// appends to its children and links the placement.
s_NOD* BES_NOD_Duplicate(s_NOD* src, s_NOD* parent, bool keep_links, u32 entity);
void BES_ReleaseNOD(s_NOD*);  // with everything below; null is allowed
// Moves the node between the child lists and never touches placements. Refuses to hang a node below itself.
void BES_NOD_SetParent(s_NOD* nod, s_NOD* parent);
// Whoever keeps node pointers registers once; called for each node before it is freed.
void BES_AddReleaseListener(void (*)(s_NOD*));

// Names of things are UTF-8, so that scripts find them. Older files have some in 8-bit letters. Cut to the letters that
// fit.
void NOD_SetName(s_NOD*, const char* name);
std::string NOD_ToName(std::string_view text);  // as a thing of that name has it, to find it by

// Parentless nodes with id 1, an identity placement and hit faces.
s_NOD* BES_NOD_CreateEmptyBES();
s_NOD* BES_NOD_CreateDummy();
s_NOD* BES_NOD_CreateLight(u32 type);   // 0 point, 1 spot
s_NOD* BES_NOD_CreateEvent(u32 type);   // e_BES_EventType
s_NOD* BES_NOD_CreateWaypoint(u32 id);  // 0 = lowest free number; null when taken or none is left
s_NOD* BES_NOD_CreateWorldSector();
s_NOD* BES_NOD_CreateScrHelper();
s_NOD* BES_NOD_CreateUserDefined(u32 kind);

s_lig_light* BES_CreateLight(c_POS*, u32 type);
s_BES_Event* BES_CreateEvent(s_NOD*, u32 type);
// These register `nod->data` with the sector system.
void BES_NOD_CreateWorldSectorNodData(s_NOD*);
void BES_NOD_CreateWorldSectorPortalNodData(s_NOD*);
void BES_NOD_CreateWorldSectorOccluderNodData(s_NOD*);
void BES_NOD_SetWorldSectorDefaultUserData(s_NOD*);

I3D_obj* BES_CreateI3DObject_Instance(I3D_obj* tpl, s_NOD*);
void BES_ReleaseObject(I3D_obj*);
