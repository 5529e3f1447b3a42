#include "engine/script/account.h"

#include <algorithm>
#include <utility>

#include "base/format.h"
#include "engine/script/machine.h"

// One long event is paid back within a few frames. Who works as long in each of them is stopped.
constexpr i64 MOST = 2 * i64{c_SCR_Machine::BUDGET}, EACH_FRAME = MOST / 5;
constexpr i64 WHILE_LOADING = 10;  // times as much: all objects of a level begin then

void c_SCR_Account::BeginLevel() {
  level++;
  all_stopped_at.clear();
  stopped.clear();
  most = MOST * WHILE_LOADING;
  used = let_off = 0;
}

void c_SCR_Account::BeginFrame() {
  if (std::exchange(most, MOST) != MOST) used = 0;
  let_off = 0;
  if (used > EACH_FRAME) {
    for (const auto& program : programs) program->share.steps -= program->share.steps * EACH_FRAME / used;
    used -= EACH_FRAME;
    return;
  }
  used = 0;
  number++;
  programs.clear();
}

void c_SCR_Account::Charge(const std::shared_ptr<s_SCR_Loaded>& program, i64 steps) {
  s_SCR_Share& share = program->share;
  if (share.account != number) {
    share.account = number;
    share.steps = 0;
    programs.push_back(program);
  }
  share.steps += steps;
  used += steps;
  if (used > most && all_stopped_at.empty()) StopGreediest();
}

static std::string PlaceOf(const s_SCR_Loaded& loaded) {
  const s_SCR_Program& program = loaded.program;
  const s_SCR_Line* const line = program.LineAt(loaded.share.busy_at);
  return line ? FMT_Text("%s(%d)", program.Name(program.sources[line->file].name), line->line) : "a script";
}

void c_SCR_Account::Stop(s_SCR_Loaded* program) {
  program->share.stopped_in = level;
  program->share.stopped_at = PlaceOf(*program);
  stopped.push_back(program->share.stopped_at);
}

// The others go on with what it had used. Where one after the other takes all, it is the level that can't be played.
void c_SCR_Account::StopGreediest() {
  const auto greediest =
      *std::ranges::max_element(programs, {}, [](const auto& program) { return program->share.steps; });
  const bool is_first = !let_off;
  Stop(greediest.get());
  let_off += greediest->share.steps;
  used -= std::exchange(greediest->share.steps, 0);
  if (!is_first && let_off > most) all_stopped_at = greediest->share.stopped_at;
}

std::string c_SCR_Account::TakeStopped() {
  if (stopped.empty()) return {};
  const std::string first = stopped.front();
  stopped.erase(stopped.begin());
  return first;
}
