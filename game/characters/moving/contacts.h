// Pushes that a character takes, and the movable objects that it runs into.
#pragma once

#include "base/math.h"
#include "base/types.h"
#include "engine/files/field_names.h"

class c_GM_pl_ai;
class c_GM_player;
struct s_COL_past_info;
struct s_GNT_SrvClient;
struct s_NOD;

// Whether the ground ends that far beside somebody, as on a bridge without rails.
bool GM_PL_IsAtEdge(const c_Vector3& at, c_Vector3 side, float within);

class c_GM_pl_contacts {
 public:
  void QueuePush(const c_Vector3& push);  // it takes a moment
  // Server: its owner hears at once what becomes of the objects that it touches.
  void AddTouchedNode(s_NOD* node);
  void ReportTouchedNodes(const s_GNT_SrvClient* client);

  template <class IO, class T>
  static void LayoutPause(const IO& io, T& contacts) {
    io(NAMED(contacts.push_pause));
  }

 private:
  friend class c_GM_player;  // whose operations push, touch and report
  void TickTouched(float dt, const s_COL_past_info& contacts);
  void TickPushed(float dt, const s_COL_past_info& contacts, bool human);
  void TickBlocked(const c_GM_pl_ai& ai, float dt, u32 blocked);
  void TickHeldUp(const c_GM_player& human, float dt, bool touched);
  enum e_LetsThrough { NOBODY, COMRADES, ALL };  // ALL: also what stands there
  e_LetsThrough WhoLetsThrough(const c_GM_player& him) const;

  float push_pause = 0;  // since another character pushed it

  struct s_Push {
    c_Vector3 vel;
    float delay = 0;
  };
  u32 push_count = 0;
  s_Push pushes[4];
  struct s_Touched {
    s_NOD* nod = nullptr;
    float hold = 0, forget = 0;
    bool touched = false;
  };
  u32 touched_count = 0;
  s_Touched touched[8];  // AI: what stands in its way
  struct s_Pushed {
    s_NOD* nod = nullptr;
    float time = 0;
    c_Vector3 pos, impact;
  };
  u32 pushed_count = 0;
  s_Pushed pushed[8];
  struct {
    s_NOD* nodes[8] = {};
    u32 count = 0;
  } synchronised;  // touched ones, still to be reported
  float blocked_time = 0;
  float through_time = 0;  // seconds for which it still lets him through
};
