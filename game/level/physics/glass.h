// Panes that break into fragments.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"
#include "engine/physics/bodies.h"

struct c_OctTree;
struct s_BES_memory_buffer;
struct s_MSG_Glass;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GAM_DSTR_Kind : u32 {
  DSTR_BREAK_PANE = 0,
  DSTR_HIT = 1,
  DSTR_HIT_ALL = 2,  // every held fragment, when no single one is hit
  DSTR_RELEASE = 3,
};

struct s_GAM_DSTR_Event {
  u32 kind = DSTR_BREAK_PANE;
  s_NOD* pane = nullptr;      // to hit, when no fragment is named
  s_NOD* fragment = nullptr;  // or the pane to break
  c_Vector3 point, push;      // world
  float knock_out_radius = 0.2f;
  float drop_radius = 0.1f;  // from here on they only drop
  float hit_impulse = 0.35f, other_impulse = 0.05f;
  s_Tesmor_obj_state state;  // of the pane
};

struct s_GAM_DSTR_Broken;

struct s_GAM_DSTR_Fragment {
  s_NOD* nod = nullptr;
  float age = 0;
  float delay = 0;  // negative: drops when it reaches 0
  bool loose = false;
  s_GAM_DSTR_Broken* broken = nullptr;
};

struct s_GAM_DSTR_Broken {
  s_NOD* pane = nullptr;
  s_NOD *tpl = nullptr, *copy = nullptr;        // loaded template, and the parent of this pane's fragments
  u32 left = 0;                                 // fragments that still exist
  std::vector<s_GAM_DSTR_Fragment*> fragments;  // null once gone
  std::vector<u8> touch;                        // n x n
  std::vector<u8> held;                         // n
  bool news = true;                             // on a server: something has come loose since the clients were told
  std::vector<u8> told;  // on a client: what the server has in place; empty: it has not broken this pane
  float quiet = 0;       // on a client: seconds since anything happened to this pane
  u32 Count() const { return static_cast<u32>(fragments.size()); }
  void Detach(u32 index);  // that fragment touches no other any more
};

class c_GAM_DSTR_Manager {
 public:
  c_GAM_DSTR_Manager(u32 max_loose, float drop_delay, float lifetime);
  ~c_GAM_DSTR_Manager();

  void AddEvent(const s_GAM_DSTR_Event&);
  void Tick(float dt);
  void Render();
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);
  s_MSG_Glass GetState() const;  // the same for a joining client
  void SetState(const s_MSG_Glass&);
  void Follow(const s_MSG_Glass&);        // panes that the server has broken further
  u32 CountFragments(const s_NOD* pane);  // that it would break into; 0: it cannot break
  void Release();
  void Forget(const s_NOD*);
  s_GAM_DSTR_Broken* FindBroken(const s_NOD* pane) const;

 private:
  void Carry(const s_GAM_DSTR_Event&);
  s_GAM_DSTR_Broken* Shatter(s_NOD* pane);  // null = it stays whole
  s_GAM_DSTR_Broken* Break(s_NOD* pane);
  void MakeFragments(s_GAM_DSTR_Broken&);
  void TakeOut(s_GAM_DSTR_Broken&, const std::vector<u8>& in_place);  // the others are gone long since
  void TellClients();
  void KeepToServer(float dt);
  void Mend(s_GAM_DSTR_Broken&);
  void Hit(s_GAM_DSTR_Fragment&, const s_GAM_DSTR_Event&);
  void ReleaseFragment(s_GAM_DSTR_Broken&, u32 index, const c_Vector3* direction);
  void Remove(s_GAM_DSTR_Fragment*);
  static void FreeTemplate(s_GAM_DSTR_Broken*);
  static u32 IndexOf(const s_GAM_DSTR_Fragment&);
  s_GAM_DSTR_Fragment* FindFragment(const s_NOD*) const;
  const s_BES_memory_buffer* GetTemplate(const std::string& name);

  u32 max_loose;
  float drop_delay, lifetime;  // seconds
  std::vector<s_GAM_DSTR_Event> events;
  std::vector<std::unique_ptr<s_GAM_DSTR_Broken>> broken;       // newest first
  std::vector<std::unique_ptr<s_GAM_DSTR_Fragment>> fragments;  // newest first
  std::vector<s_GAM_DSTR_Fragment*> loose;
  std::vector<std::unique_ptr<s_BES_memory_buffer>> templates;
  u32 sound_id = 0;
};

bool GAM_DSTR_IsGlass(const s_NOD* object);  // a pane or a fragment of one
// A server breaks all glass, however far from its camera and also without one: it tells those who join later.
bool GAM_DSTR_IsKeptByServer(const s_NOD* object);

// Stretches the template's fragments over the pane and gives them its look.
void GAM_DSTR_FitTemplate(s_NOD* pane, s_NOD* fragments);

// Panes of the level, found by characters that run through them.
class c_GAM_DSTR_SphTree {
 public:
  explicit c_GAM_DSTR_SphTree(c_GAM_DSTR_Manager*);
  ~c_GAM_DSTR_SphTree();
  void Add(s_NOD*, const s_sphere&);
  void Build();
  void Reset();
  void BreakAlongSweep(const s_sphere&, float knock_out_radius, float drop_radius, const c_Vector3& sweep, float push);
  void Forget(const s_NOD*);

 private:
  struct s_Entry {
    s_NOD* nod = nullptr;
    s_sphere sphere;
  };
  c_GAM_DSTR_Manager* manager;
  c_OctTree* tree = nullptr;
  std::vector<s_Entry> entries;
};
