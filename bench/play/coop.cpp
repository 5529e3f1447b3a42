// Two friends on a server against the soldiers of its scene. Each is a process of its own, and all play frame by frame.
#include "bench/play/measure.h"

#include "engine/console/console.h"
#include "game/frame/frame.h"
#include "game/frame/menu_slots.h"
#include "tests/drive/machine.h"
#include "tests/drive/multiplayer.h"

// Rounds compares SOLDIERS with what each machine lists. A change of GUESTS alone is not enough:
// Join has two names, and Rounds and Fight use guest 1 directly.
static const int SOLDIERS = 20, GUESTS = 2;

// ---- on one machine ----

static c_TST_Program program;

// One frame lasts 40 ms of network time, half before the session's frame and half after it. That
// fits the 25 frames a second with which Start runs the program and by which Seconds counts.
static void PlayFrame() {
  NET_SimClock();  // the network's time is that of the frames
  NET_SimStep(20);
  program.session->Frame();
  NET_SimStep(20);
}

static c_GNT_player* Own() { return GNT_players->GetLocalNetPlayer(); }

// Holds plain values instead of pointers to players, because Look runs in one process and its
// result is read in another, where such pointers would mean nothing.
struct s_Person {
  u32 id = 0;
  bool soldier = false, fit = false;
  float x = 0, y = 0, health = 0;
  u32 attacker = 0;
};
// The array has a fixed size, so that the whole travels as one value. begin and end cover just the
// entries in use, which lets the range algorithms run over it.
struct s_People {
  u32 count = 0;
  s_Person all[120];
  const s_Person* begin() const { return all; }
  const s_Person* end() const { return all + count; }
  // An unknown id gives an empty person who is not fit, so callers need no separate test for
  // somebody missing.
  s_Person Find(u32 id) const {
    const s_Person* const found = std::find_if(begin(), end(), [id](const s_Person& one) { return one.id == id; });
    return found == end() ? s_Person{} : *found;
  }
};
static float Distance(const s_Person& a, const s_Person& b) { return hypotf(a.x - b.x, a.y - b.y); }
// Describes the players as the process in which it runs knows them. Run on the server it gives the
// truth, run on a guest what he is shown.
static s_People Look() {
  s_People seen;
  for (const c_GNT_player* const each : GNT_players->players) {
    if (seen.count == std::size(seen.all)) break;
    s_Person& one = seen.all[seen.count++] = {each->id, !each->info.IsHuman()};
    const c_GM_player* const body = each->IsInPlay() ? each->character : nullptr;
    // Who has no body in play stays in the list, not fit and at 0,0. So he still counts among the
    // soldiers in Rounds, but is skipped in Compare.
    if (!body) continue;
    one.fit = IsAlive(body);
    one.x = body->pos.x, one.y = body->pos.y;
    one.health = body->health.Now() / body->health.Full();
    // 0 stands for nobody. Enter waits for an id other than 0, so no guest is taken for this.
    one.attacker = body->last_attacker ? body->last_attacker->GetNetID() : 0;
  }
  return seen;
}
static bool IsFit() { return Own() && Look().Find(Own()->id).fit; }

static void ForgetRifle() {
  std::ifstream file(std::string(MEASURE_DATA) + "/ini/weapons.txt");
  std::string text(std::istreambuf_iterator<char>(file), {});
  // Both texts have ten characters, so the rest of the file keeps its place. Were the entry not
  // there, find would give npos and replace would throw.
  text.replace(text.find("`w_new 22 "), 10, "`w_new 99 ");
  program.Put("ini/weapons.txt", text);
}

// ---- all together ----

class c_Evening {
 public:
  explicit c_Evening(bool know_rifle = true) : know_rifle(know_rifle) {
    // The lambda runs in the server's process and gets the address as a copy. There it fills that
    // process's own program, as each machine has one.
    server.Do([ip = address] {
      const std::string own = ws::inet_ntoa(ws::htonl(ip));
      // Two maps are in the rotation, so that mrot.next in Rounds has another one to go to. Start
      // writes both from the same scene.
      program.Put("test.srv", "[ServerSettings]\nsrv.ip = " + own + "\nsrv.remconip = " + own +
                                  "\nsrv.autobalance = 0\nsrv.respinvulner = 0\n"
                                  "[Map 1]\nmap = coop.ini, coop\n[Map 2]\nmap = coop2.ini, coop\n");
      Start({"--server", "test.srv"});
    });
    for (int i = 0; i < GUESTS; i++) Join(i);
  }
  // Leave uses the guest's machine without a test, so each place must be filled again by then.
  // Fight does so with its second Join.
  ~c_Evening() {
    for (int i = 0; i < GUESTS; i++) Leave(i);
    server.Do([] { program.Stop(); });
  }

  // Also brings back a guest who has left: he gets a new process, and Enter notes the id he has
  // then. The machine stays in its place even if he doesn't get into play.
  bool Join(int i) {  // false: he doesn't get into play
    guests[i] = std::make_unique<c_TST_Machine>();
    guests[i]->Do([i, ip = address, know_rifle = know_rifle] {
      // Must come before Start, so that the program reads the changed file.
      if (!know_rifle) ForgetRifle();
      Start({});
      NET_SimClock();
      GAM_MpPublic_SetNickName(i ? "Ben" : "Ann", "");
      GAM_CmdLineJoin(ip, TST_GAME_PORT, "");
    });
    return Enter(i);
  }
  // Waits up to 40 seconds for an id and a loaded level, asks for side and class, then waits up to
  // 10 seconds until he is alive. Rounds calls it again after a change of map.
  bool Enter(int i) {
    if (!Until(
            i, [] { return Own() && Own()->id && !GAM_IsLevelLoading(); }, 40))
      return false;
    // Do hands back the id from the guest's process. Put, Compare and the counts use it to find
    // him in what the server sees.
    ids[i] = guests[i]->Do([] {
      GM_menus.CloseLimbo();
      const s_MSG_SideClassRequest wish = TST_SideRequest(Own()->id, 0);
      GNT_main.client->RequestSideClass(wish.side, wish.class_index, wish.equipment, wish.group);
      return Own()->id;
    });
    return Until(i, IsFit, 10);
  }
  void Leave(int i) {
    guests[i]->Do([] { program.Stop(); });
    guests[i].reset();
  }

  void Seconds(float seconds) {
    // The half rounds to the nearest frame. Until asks for 0.04 seconds, and a product just below
    // 1 would otherwise be cut to no frame at all.
    for (int left = static_cast<int>(seconds * 25 + 0.5f); left > 0; left--) {
      server.Do(PlayFrame);
      // Server and guests go on by one frame in turn, so none runs ahead. Fight plays a second
      // while guest 1 is away, hence the test.
      for (auto& guest : guests)
        if (guest) guest->Do(PlayFrame);
    }
  }
  template <class F>
  bool Until(int i, F done, float seconds) {
    // The condition is asked in the guest's process before each frame and once more at the end, so
    // it must bear being asked again. Meanwhile all machines play on, not just his.
    for (; !guests[i]->Do(done) && seconds > 0; seconds -= 0.04f) Seconds(0.04f);
    return guests[i]->Do(done);
  }
  void Console(const std::string& line) {
    // The array is copied into the lambda and goes with it to the server, which a pointer into the
    // string would not. A line is cut after 99 characters, and the zeros behind it end it.
    char text[100] = {};
    line.copy(text, 99);
    server.Do([text] { CNS_AddCmdTxt(text, 0, nullptr); });
  }
  // Only the pointer goes along, so the text must outlive the step. The callers pass literals.
  void Step(int i, const char* step) {
    guests[i]->Do([step] { program.session->AddStep(step); });
  }
  // The server moves him, by a respawn. Five frames follow, in which the guests can hear of it.
  void Put(int i, float x, float y, float heading) {
    server.Do([=, id = ids[i]] {
      s_GNT_SrvClient* client = nullptr;
      s_GNT_SrvPlayer* const player = GNT_main.server->FindSrvPlayer(id, &client);
      player->Respawn({{x, y, 0}, heading}, client);
    });
    Seconds(0.2f);
  }

  c_TST_Machine server;
  std::unique_ptr<c_TST_Machine> guests[GUESTS];
  u32 ids[GUESTS] = {};

 private:
  static void Start(std::vector<std::string> args) {
    for (const std::string name : {"coop", "coop2"})
      program.Put("ini/mp/maps/" + name + ".ini",
                  "[MpMap]\nsco = levels\\coop\\coop.sco\nname = " + name +
                      "\n[coop]\nscript = levels\\coop\\data\\coop\\scripts\\coop\nlimitpl = 16, 16\n");
    args.insert(args.end(), {"--data", MEASURE_DATA});
    // Ends the process of that machine, as nothing can be measured without its program.
    if (!program.Start(args, 25)) exit(4);
  }
  const u32 address = TST_OwnAddress();
  const bool know_rifle;
};

// ---- what is counted ----

static void Rounds(u32 order) {
  c_Evening evening;
  const char* const begin[] = {"mrot.restartround", "mrot.restartmap", "mrot.next"};
  for (u32 round = 0; round < 5; round++) {
    // The order shifts which command comes first: with 0, rounds 1 to 4 use 1, 2, 0, 1. Round 0 is
    // the one that the evening itself begins.
    const u32 how = (round + order) % 3;
    if (round) evening.Console(begin[how]);
    evening.Seconds(3);
    // After a change of map the guests have to load and choose their side again. The other two
    // commands leave them in play.
    if (round && how == 2)
      for (int i = 0; i < GUESTS; i++) evening.Enter(i);
    evening.Seconds(2);
    // Each machine is asked for itself, so a round that is right on the server can still count as
    // wrong for a guest.
    for (c_TST_Machine* const machine : {&evening.server, evening.guests[0].get(), evening.guests[1].get()}) {
      const s_People seen = machine->Do(Look);
      const auto soldiers = std::ranges::count_if(seen, &s_Person::soldier);
      Count("rounds that begin with too many or too few soldiers", soldiers != SOLDIERS);
      Count("rounds that begin with people who are not in play", !std::ranges::all_of(seen, &s_Person::fit));
    }
  }
}

// Plays on, and counts those on the move who are somewhere else for a guest than on the server. Of those far away he
// hears less often.
static void Compare(c_Evening& evening, float seconds) {
  // way is how far somebody has gone on the server, off how long he has been shown wrongly without
  // a break, longest the worst such time.
  struct s_Seen {
    float way = 0, off = 0, longest = 0;  // metres, and seconds
  };
  const float step = 0.2f;
  std::map<std::pair<int, u32>, s_Seen> all;  // by guest and person
  for (s_People before = evening.server.Do(Look); seconds > 0; seconds -= step) {
    evening.Seconds(step);
    const s_People there = evening.server.Do(Look);
    for (int i = 0; i < GUESTS; i++) {
      const s_People seen = evening.guests[i]->Do(Look);
      const s_Person own = there.Find(evening.ids[i]);
      for (const s_Person& one : there) {
        const s_Person was = before.Find(one.id), shown = seen.Find(one.id);
        // Who was not alive at both ends of the step is left out, so a respawn doesn't count as
        // way.
        if (!one.fit || !was.fit) continue;
        s_Seen& known = all[{i, one.id}];
        known.way += Distance(one, was);
        // One metre is allowed, and a sixth of the distance to the guest on top: somebody 30 m
        // away may be 6 m off.
        const bool is_there = shown.fit && Distance(one, shown) < 1 + Distance(one, own) / 6;
        // A single right look sets the time back to 0, so short errors don't add up.
        known.off = is_there ? 0 : known.off + step;
        known.longest = std::max(known.longest, known.off);
      }
    }
    before = there;
  }
  for (const auto& [who, known] : all)
    if (known.way > 3) Count("people whom a guest sees elsewhere for a second", known.longest > 1);
}

static void Fight(u32 place) {
  c_Evening evening;
  for (int i = 0; i < GUESTS; i++) evening.Step(i, "key W 3");
  Compare(evening, 3);
  for (int i = 0; i < GUESTS; i++) {
    // Places 0, 1 and 2 put the first guest at x -40, -20 and 0, with the second 40 m to his
    // right. y falls from 7 by 2 with each place.
    evening.Put(i, 20.f * (place % 3) + 40 * i - 40, 7 - 2.f * place, 0);
    evening.Step(i, "fight 8 60");
  }
  Compare(evening, 8);
  const s_People there = evening.server.Do(Look);
  for (const u32 id : evening.ids) {
    const s_Person own = there.Find(id);
    // Counts on the server those whose last attacker he is. Who was hit by somebody else
    // afterwards no longer speaks for him.
    Count("guests who hit nobody in a fight", std::ranges::count(there, id, &s_Person::attacker) == 0);
    // A guest who has died is not fit and so doesn't count here, as somebody must have hit him.
    Count("guests whom nobody hits in a fight", own.fit && own.health == 1);
  }

  evening.Leave(1);
  evening.Seconds(1);
  Count("guests who leave a fight and can't come back", !evening.Join(1));
  Compare(evening, 3);
}

// Out of the soldiers' sight, and away from them. Each new round has fresh ones.
static void Shots(u32 place) {
  c_Evening evening;
  for (u32 round = 0; round < 4; round++) {
    const bool has_gun = round % 2;
    evening.Put(0, 0, -37 + 0.1f * place, PI);
    if (has_gun) evening.Step(0, "use gun");
    evening.Seconds(4);
    evening.Step(0, "button 1 1");
    evening.Seconds(2);
    // Asks the soldiers' own knowledge on the server: one of them must have an entry about the
    // shooter. IsInPlay comes first, because character is used right after it.
    const bool heard = evening.server.Do([id = evening.ids[0]] {
      const c_GM_player* const shooter = GNT_players->FindGMPlayer(id);
      return std::ranges::any_of(GNT_players->players, [shooter](const c_GNT_player* each) {
        return each->IsInPlay() && each->character->ai && each->character->ai->situation.FindEntry(shooter);
      });
    });
    Count(has_gun ? "guests whose mounted gun no soldier hears" : "guests whose rifle no soldier hears", !heard);
    // Without fresh soldiers, an entry from this shot would still be there and answer for the next
    // one.
    evening.Console("mrot.restartround");
    evening.Seconds(3);
  }
}

// Their games have another weapons.txt than the server's.
static void Strangers(u32) {
  c_Evening evening(false);
  for (int i = 0; i < GUESTS; i++) {
    const auto reads = [] { return program.session->Driver()->HasText("lacks weapons"); };
    Count("guests who lack the server's rifle and don't read it", !evening.Until(i, reads, 2));
    // Enter asked for side 0, so a 1 that he reads two seconds later in his own game must have
    // come from the server.
    evening.Console("pl.changeside " + std::to_string(evening.ids[i]) + " 1");
    evening.Seconds(2);
    Count("guests without the rifle who see themselves on the wrong side",
          evening.guests[i]->Do([] { return Own()->info.side; }) != 1);
  }
}

int main(int count, char** words) {
  return Measure(count, words,
                 {{"rounds", 3, Rounds}, {"fight", 6, Fight}, {"shots", 6, Shots}, {"strangers", 1, Strangers}});
}
