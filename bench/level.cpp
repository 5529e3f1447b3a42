// How long a level takes: opening a scene of 5,000 entities (1 s), a line among 64 characters and 500 bodies (5 us).
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "base/random.h"
#include "engine/scene/node.h"
#include "game/exports.h"
#include "game/level/physics/line_collide.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "host/session.h"

constexpr const char* CAMP = "levels\\camp\\camp.sco";
constexpr const char* CRATE = "g\\objects\\crate.bes";

static double BestSeconds(const auto& work) {
  double best = 1e30;
  for (int part = 0; part < 5; part++) {
    const auto start = std::chrono::steady_clock::now();
    work();
    best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  return best;
}

// Places things in rows of `across`, on the meadow west of the river.
static s_NOD* Place(u32 kind, const char* model, u32 number, u32 across, float apart, float shift = 0) {
  const u32 index = ED_ent_list.AllocEntity(0);
  ED_ent_list.Get(index)->Create(index, kind, model, 0);
  s_NOD* nod = ED_ent_list.GetNod(index);
  // Number 71 in rows of 70, 8 m apart, is column 1 of row 1: x = -44 + 8 = -36 and y = -30 + 8 =
  // -22.
  nod->pos->SetPos(-44 + shift + apart * static_cast<float>(number % across),
                   -30 + shift + apart * static_cast<float>(number / across), 0);
  return nod;
}

static void OpenLargeScene() {
  const char* const models[] = {CRATE, "g\\plants\\tree.bes", "g\\plants\\bush.bes", "levels\\camp\\hut.bes"};
  const char* const path = "levels\\camp\\large.sco";
  // Goes by the list's own count, not by i, which only picks the model and the place. The report
  // takes one off that count, so 5001 is printed as 5000.
  for (u32 i = 0; ED_ent_list.count <= 5000; i++) Place(ENT_BES, models[i % std::size(models)], i, 70, 8);
  // Saved once and before the timing, so that all five openings read the same file.
  ED_SCN2_Save(path, 0);
  const double took = BestSeconds([&] { ED_SCN_Open(path); });
  printf("open a scene of %u entities: %.3f s\n", ED_ent_list.count - 1, took);
}

static void TraceLines(c_Session* session) {
  constexpr u32 LINES = 20000, IN_CAMP = 6;  // characters that are there from the start
  ED_SCN_Open(CAMP);
  for (u32 i = 0; i < 500; i++) Place(ENT_BES, CRATE, i, 25, 3);
  for (u32 i = 0; i < 64 - IN_CAMP; i++) {
    // The crates stand 3 m apart and the characters 9 m; the shift of 1.5 m puts each character
    // midway between crates instead of inside one.
    s_NOD* nod = Place(ENT_PLAYER, "", i, 8, 9, 1.5f);
    strcpy(nod->dev_name, "buddy");
    // The cast holds only because the node was made as ENT_PLAYER.
    strcpy(static_cast<s_GAM_PlayerNod*>(nod->data)->script, "soldier");
  }
  GAM_ChangeEditor_Game(1, 1, 1, 0);
  for (int i = 0; i < 200; i++) session->Frame();
  // Counted after 200 frames of play, so the report names the characters really in play, not the
  // number that was placed.
  const auto characters = std::ranges::count_if(GNT_players->players, [](const auto* p) { return p->IsInPlay(); });

  std::vector<c_Vector3> ends;
  // Two ends for each line, drawn before the timing so that the random numbers cost nothing and
  // all five passes trace the same lines. They span x = -44 to 28, just the width of the crate
  // field, and heights of 0.3 to 1.7 m.
  for (u32 i = 0; i < 2 * LINES; i++)
    ends.push_back({-8 + GAM_FRandSym(36), GAM_FRandSym(30), 0.3f + GAM_FRand() * 1.4f});
  u32 hit = 0;
  const double took = BestSeconds([&] {
    // Each pass counts afresh; otherwise five passes would add up and the percentage could exceed
    // 100.
    hit = 0;
    for (u32 i = 0; i < LINES; i++) {
      const c_Vector3 segment = ends[2 * i + 1] - ends[2 * i];
      s_COM_COL_info_col hits[32];
      s_GAM_COL_LineCollide query;
      query.flags = COLF_GEOMETRY | COLF_PLAYERS | COLF_PHYSICS | COLF_PHYSICS_SYNC;
      // The query takes addresses, so the start, the segment and the results must outlive the
      // call. The segment is the way from start to end, not the end point.
      query.start = &ends[2 * i];
      query.segment = &segment;
      query.results = hits;
      query.capacity = std::size(hits);
      query.budget = 10;
      // Counts lines that hit something, not the number of hits.
      hit += GAM_COL_GetLineCollide(&query) != 0;
    }
  });
  // The time is that of a whole pass: 0.1 s for 20,000 lines would be 5 us a line.
  printf("a line among %td characters and 500 crates: %.2f us (%u%% hit)\n", characters, took * 1e6 / LINES,
         hit * 100 / LINES);
}

int main() {
  char written[] = "/tmp/bench_level_XXXXXX";
  s_OPTIONS options;
  std::string error;
  // If mkdtemp fails, the || stops before its array is used as the folder to write to.
  if (!mkdtemp(written) ||
      !ReadOptions({"--write", written, "--rate", "50", "--frames", "1000000", "--editor", CAMP}, &options, &error))
    return 1;
  c_Session session(options);
  if (session.Start()) {
    session.Driver()->SetRaster(0);
    OpenLargeScene();
    TraceLines(&session);
  }
  const int code = session.Stop();
  std::filesystem::remove_all(written);
  return code;
}
