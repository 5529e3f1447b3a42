// Tries a running level out: can the AI walk along every edge of its ground, can everybody respawn.
#include <algorithm>

#include "base/placement.h"
#include "base/random.h"
#include "engine/core/messages.h"
#include "engine/physics/bodies.h"
#include "engine/physics/level_faces.h"
#include "engine/scene/node.h"
#include "game/ai/agent.h"
#include "game/ai/level_services.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/characters/player.h"
#include "game/characters/record/creation.h"
#include "game/characters/record/move_properties.h"
#include "game/core/dialog.h"
#include "game/core/spans.h"
#include "game/editor_tools/lightmaps_page.h"
#include "game/frame/developer/report.h"
#include "game/frame/developer/testers.h"
#include "game/level/physics/doors.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"

namespace {

// Tests a level from a developer dialog and writes what fails to text files. The edge test spawns
// the one AI character at an end of a border edge and ticks him towards the other end until a
// movement event sets `walk`, his time runs out or he dies. Places and walks that fail also become
// marks, which GAM_AITEST_DrawMarks draws until they are cleared. The respawn test moves no
// character: it drops a sphere at each respawn point and then tries the body's other spheres
// there. Both tests find the ground through Drop.
enum : int { TEXT_STATUS = 1181, TEXT_COUNTS = 1182, TEXT_HINT = 1183 };
constexpr u32 BLUE = 0x0000FF, RED = 0xFF0000, PURPLE = 0xFF00FF;

struct s_PointMark {
  c_Vector3 at;
  u32 colour = 0;
};
struct s_LineMark {
  c_Vector3 start, end;
  c_Vector3 reached;  // where the character was left
  u32 colour = 0;
};
GM_OfLevel<std::vector<s_PointMark>, GM_NotSaved<"for developers">> point_marks;
GM_OfLevel<std::vector<s_LineMark>, GM_NotSaved<"for developers">> line_marks;

template <class... A>
void Tell(s_WND* dialog, int field, const char* format, const A&... args) {
  SetDlgItemText(dialog, field, FMT_Text(format, args...).c_str());
}

template <class F>
void ForEachNode(s_NOD* nod, const F& visit) {
  if (!nod) return;
  visit(nod);
  for (s_NOD* const child : nod->children) ForEachNode(child, visit);
}

enum class e_Landing { on_ground, no_ground, inside };

// Lets the sphere of the feet fall from `height` above the point, which then is where they stand.
e_Landing Drop(c_Vector3* point, float height, const c_Vector3& fall) {
  // The centre starts `height` above the point. With a height of 0.83 and a fall of -1.2, a `part`
  // of 0.5 stops it 0.23 above the point, and the feet come out one radius lower.
  const s_sphere feet = {*point + c_Vector3{0, 0, height}, COL_BODY_RADIUS};
  float part = 0;
  if (!COL_MoveSphere(&feet, &fall, &part, nullptr)) return e_Landing::no_ground;
  // A negative part means the sphere was already in something where it started. The point is
  // written on a landing alone, so after a failure it still holds the old place.
  if (part < 0) return e_Landing::inside;
  *point = feet.center + fall * part - c_Vector3{0, 0, COL_BODY_RADIUS};
  return e_Landing::on_ground;
}

// ---- edges of the AI's ground ----

enum e_Walk : int { WALK_UNDER_WAY = 0, WALK_ARRIVED = 1, WALK_FAILED = 2 };
// Shared with OnWalkEvent, which gets no pointer to the test: Walk resets it and looks at it
// before each tick.
e_Walk walk = WALK_UNDER_WAY;

// Hands the movement its parameters when asked. Other events end the walk, and whatever is not
// AI_MOVE_FINISHED counts as failed.
bool OnWalkEvent(c_GM_pl_ai*, u32 event, const s_GM_pl_ai_movedata& data) {
  constexpr float ARRIVED2 = 0.0025f;
  if (event == AI_MOVE_PARAMS)
    *data.params = {PL_STAND, AI_PACE_NORMAL, ARRIVED2, ARRIVED2};
  else
    walk = event == AI_MOVE_FINISHED ? WALK_ARRIVED : WALK_FAILED;
  return true;
}

struct s_Edge {
  c_Vector3 a, b;
  bool one_way = false;  // only downwards
};

// Comes back empty when there is no static array or it has no first border edge; TestEdges then
// gives up. NextBorderEdge fills the same `edge` each time, and the vector keeps copies.
std::vector<s_Edge> ListEdges() {
  std::vector<s_Edge> edges;
  if (!AIGA_StaticArray || !AIGA_StaticArray->FirstBorderEdge(true)) return edges;
  for (s_Edge edge; AIGA_StaticArray->NextBorderEdge(&edge.a, &edge.b, &edge.one_way);) edges.push_back(edge);
  return edges;
}

// Clears the walker's way: bodies with a mass above zero leave the physics, doors among them are
// set open, and their obstacles are withdrawn from the AI.
void RemoveMovableObjects() {
  ForEachNode(ED_ent_list.root_nod, [](s_NOD* nod) {
    if (!nod->phs || nod->phs->mass <= 0) return;
    COM_Tesmor_Del(nod);
    if (c_GNT_Door* const door = GNT_doors.FindDoor(nod)) door->open = 1;  // nothing can push it now
    if (nod->phs->ai_obstacle) GM_ai_dyn_obstacles.RemoveNod(nod);
  });
}

class c_EdgeTest {
 public:
  c_EdgeTest(s_WND* progress, c_GM_player* walker, c_GAM_Report* report)
      : dialog(progress), player(walker), log(report) {}

  void Run(const std::vector<s_Edge>& edges) {
    size_t done = 0;
    for (const s_Edge& edge : edges) {
      Tell(dialog, TEXT_STATUS, "Testing AiArray %d / %d", done, edges.size());
      // Once the character has died, the way back is not tried. A failed placement or walk still
      // counts as survived, so the run goes on to the next edge.
      const bool survives = Try(edge.a, edge.b, edge.one_way) && Try(edge.b, edge.a, edge.one_way);
      Tell(dialog, TEXT_COUNTS, "Errors found: %d", point_marks.size() + line_marks.size());
      if (!survives) {
        COM_message("Error, testing player killed !\npos: %s", Text(player->GetPos()));
        break;
      }
      done++;
    }
    Tell(dialog, TEXT_STATUS, "Testing finished, %d edges tested", done);
  }

 private:
  static std::string Text(const c_Vector3& p) { return FMT_Text("%2.2f,%2.2f,%2.2f", p.x, p.y, p.z); }
  bool IsAlive() const { return player->ai && player->GetPhase() == e_GM_pl_phase::alive; }

  // False: the character did not survive it.
  bool Try(const c_Vector3& start, const c_Vector3& end, bool one_way) {
    c_Vector3 landing = start;
    // A one-way edge is not walked upwards: with a at height 3 and b at 1, a to b is tried and b
    // to a passes untested. A failed placement is already in the log, so it also returns true.
    if ((one_way && start.z < end.z) || !Place(&landing)) return true;
    Walk(end);
    if (!IsAlive()) return false;
    // If `walk` is still WALK_UNDER_WAY, the time ran out: the log gives reason 0 for that and 2
    // for a movement that failed.
    if (walk == WALK_ARRIVED) return true;
    log->Put("Error: cannot move from %s at %s, reason: %d\n", Text(landing), Text(end), walk);
    line_marks.push_back({start, end, player->GetPos(), RED});
    return true;
  }

  bool Place(c_Vector3* at) {
    // Drop overwrites *at with the landing, while the reports and marks need the edge's own point.
    const c_Vector3 start = *at;
    const e_Landing landing = Drop(at, 0.83f, {0.000001f, 0.0000001f, -1.2f});
    if (landing == e_Landing::no_ground) return CannotPlace(start, "no collision found", BLUE);
    if (landing == e_Landing::inside) return CannotPlace(start, "player is under the ground", RED);
    s_GM_pl_spawn spawn;
    spawn.place.pos = *at;
    player->ReleaseAlive(false, false);
    player->Respawn(&spawn);
    // Drop tried the feet alone; this asks whether the standing body fits at the landing.
    return player->CanStandAt(*at, 0, PL_CROUCH, PL_STAND_CHARACTERS) ||
           CannotPlace(start, "player's top sphere is in collision", PURPLE);
  }

  bool CannotPlace(const c_Vector3& at, const char* reason, u32 colour) {
    log->Put("Error: cannot place player at %s - %s\n", Text(at), reason);
    point_marks.push_back({at, colour});
    return false;
  }

  void Walk(const c_Vector3& end) {
    constexpr float TICK = 0.05f, LEAST_TIME = 30, SLOWEST = 1;  // metres a second
    if (!IsAlive()) return;
    // A goal 45 m away gets 45 seconds, one 10 m away the least time of 30. That is about 600
    // ticks, counted by TICK and not by the clock.
    float left = std::max(LEAST_TIME, player->GetPos().Dist(end) / SLOWEST);
    c_GM_pl_ai* const ai = player->ai.get();
    ai->move.Release();
    ai->move.Init(ai);
    ai->errand.task = AI_TASK_NONE;
    ai->door = {};
    // Reset before MoveTo, so that an event arriving during that call is not overwritten.
    walk = WALK_UNDER_WAY;
    ai->MoveTo("AiArray test", end, {.callback = OnWalkEvent, .quiet = AI_MOVE_QUIET});
    for (; left > 0 && walk == WALK_UNDER_WAY && IsAlive(); left -= TICK) player->DoTick(TICK, 0);
  }

  s_WND* const dialog;
  c_GM_player* const player;
  c_GAM_Report* const log;
};

void TestEdges(s_WND* dialog, const char* log_file) {
  c_GM_player* players[2] = {};
  if (GNT_players->GetPlayers(players, std::size(players), GNT_F_IN_PLAY | GNT_F_LOCAL_AI) != 1 || !players[0]->ai)
    return COM_message("Only 1 AI player is required for this test");
  const std::vector<s_Edge> edges = ListEdges();
  if (edges.empty()) return COM_message("AiArray enum failed");
  RemoveMovableObjects();
  c_GAM_Report log(log_file);
  if (!log.file) return COM_message("Failed to create log file");
  GAM_AITEST_ClearMarks();
  c_GM_CallbackDB::Set(c_GM_CallbackDB::TESTER_SLOT, OnWalkEvent);
  players[0]->AddRef();  // its script may remove it on the way
  c_EdgeTest(dialog, players[0], &log).Run(edges);
  players[0]->Release();
}

// ---- respawn points ----

bool TestRespawn(const s_NOD* point, c_GAM_Report* log) {
  c_Vector3 at;
  point->pos->GetWorldPos(&at);
  // Starting one radius up, the sphere has its lowest point exactly on the respawn point and may
  // fall 2 from there.
  const e_Landing landing = Drop(&at, COL_BODY_RADIUS, {0.0001f, 0.0001f, -2});
  if (landing == e_Landing::no_ground) {
    log->Put("%s - unable to place on ground\n", point->dev_name);
    return false;
  }
  if (landing == e_Landing::inside) {
    log->Put("%s - bottom sphere is in collision\n", point->dev_name);
    return false;
  }
  s_sphere body[3];
  c_GM_pl_moveprops::GetColSphs(PL_STAND, body);
  bool is_free = true;
  // Starts at 1 because Drop has already tried the bottom sphere. The spheres are relative to the
  // feet, hence the added landing; the log counts from 1, so index 1 is reported as #2.
  for (size_t i = 1; i < std::size(body); i++) {
    body[i].center += at;
    if (!COM_COL_SphereCollide(&body[i])) continue;
    log->Put("%s - sphere #%d in collision\n", point->dev_name, i + 1);
    is_free = false;
  }
  return is_free;
}

void TestRespawns(s_WND* dialog, const char* log_file) {
  c_GAM_Report log(log_file);
  if (!log.file) return COM_message("Failed to create log file");
  const c_ED_LevelFaces faces;
  log.Put("Mp Respawn test\n\n");
  Tell(dialog, TEXT_STATUS, "Testing MP respawns");
  Tell(dialog, TEXT_HINT, "Please check %s", log_file);
  u32 done = 0, errors = 0;
  ForEachNode(ED_ent_list.root_nod, [&](const s_NOD* nod) {
    if (nod->kind != UDK_RESPAWN_POINT || !nod->pos) return;
    // Counts points, not faults: one with two blocked spheres gets two lines in the log but adds
    // one error.
    errors += !TestRespawn(nod, &log);
    Tell(dialog, TEXT_COUNTS, "Errors: %d  Done: %d", errors, ++done);
  });
  Tell(dialog, TEXT_STATUS, "MP respawns - finished");
  log.Put("Tested respawns: %d\nErrors found: %d\n", done, errors);
}

iptr TestersProc(s_WND* dialog, u32 message, uptr w, iptr) {
  enum : int { BUTTON_EDGES = 1036, BUTTON_BARRIERS = 1038, BUTTON_RESPAWNS = 1039, BOX_ALWAYS_ON = 1053 };
  const int button = GAM_Clicked(message, w);
  if (message == WM_INITDIALOG) SetFocus(GetDlgItem(dialog, BUTTON_EDGES));
  if (message == WM_INITDIALOG || button == BOX_ALWAYS_ON) CheckDlgButton(dialog, BOX_ALWAYS_ON, 1);
  if (button == BUTTON_EDGES) TestEdges(dialog, "aiarraytest.txt");
  if (button == BUTTON_BARRIERS) COM_message("Unsupported  IDC_GAM_WPTEST_BARANIMS");
  if (button == BUTTON_RESPAWNS) TestRespawns(dialog, "mprespawns.txt");
  if (button == IDCANCEL) EndDialog(dialog, 0);
  return 0;
}

// ---- marks ----

void AddTriangle(std::vector<s_I3D_VtxW>* out, const c_Vector3& at, float radius, u32 colour) {
  // Each corner is 1 from the centre (0.866² + 0.5² = 1), so `radius` is the distance from the
  // mark to a corner.
  constexpr c_Vector3 CORNERS[] = {{0, 1, 0}, {0.866f, -0.5f, 0}, {-0.866f, -0.5f, 0}};
  for (const c_Vector3& corner : CORNERS) out->push_back({at + corner * radius, colour});
}

// `corners` is the number of vertices per shape, and a batch holds up to 128 shapes: 300
// triangles, which are 900 vertices, go out from vertex 0, 384 and 768 as 128, 128 and 44.
void DrawInBatches(const std::vector<s_I3D_VtxW>& vertices, u32 type, size_t corners) {
  constexpr size_t BATCH = 128;
  for (size_t first = 0; first < vertices.size(); first += BATCH * corners) {
    const size_t count = std::min(BATCH, (vertices.size() - first) / corners);
    I3D_driver->Draw(&vertices[first], static_cast<u32>(count), I3D_FMT_WORLD, type, 0, I3D_MODE_PLAIN);
  }
}

}  // namespace

void GAM_AiArrayTester() { GAM_RunDialog("IDD_GAM_WPTEST", TestersProc); }

void GAM_AITEST_DrawMarks() {
  if (point_marks.empty() && line_marks.empty()) return;
  // A new random top byte at each call makes the marks flicker. The mark colours leave that byte
  // zero, so it can simply be joined with |.
  const auto flicker = [] { return static_cast<u32>(crt_rand() & 0xFF) << 24; };
  const u32 alpha = flicker(), reached_alpha = flicker();
  std::vector<s_I3D_VtxW> triangles, lines;
  for (const s_PointMark& mark : point_marks) AddTriangle(&triangles, mark.at, 0.2f, mark.colour | alpha);
  for (const s_LineMark& mark : line_marks) {
    // Start and end go in one after the other, since DrawInBatches takes line vertices in pairs.
    for (const c_Vector3& end : {mark.start, mark.end}) {
      AddTriangle(&triangles, end, 0.1f, mark.colour | alpha);
      lines.push_back({end, mark.colour | alpha});
    }
    AddTriangle(&triangles, mark.reached, 0.06f, mark.colour | reached_alpha);
  }
  I3D_driver->SetWorld(nullptr);
  DrawInBatches(triangles, I3D_TRIS, 3);
  DrawInBatches(lines, I3D_LINES, 2);
}

void GAM_AITEST_ClearMarks() {
  point_marks.clear();
  line_marks.clear();
}

void GAM_ReleaseTesters() {
  GAM_AITEST_ClearMarks();
  GAM_fps_test = {};
}
