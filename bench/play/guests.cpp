// What a guest sees of the vehicles on a server: both are machines of their own, whose frames take turns.
#include "bench/play/measure.h"

#include "game/core/module.h"
#include "game/frame/frame.h"
#include "game/weapons/moving_parts.h"
#include "tests/drive/multiplayer.h"

// Runs a server and a guest in turns and measures on the guest how far a vehicle's body travels
// while it should rest. What is handed to a machine's Do runs in that machine, so this variable
// and the game's globals mean something else in each. Vehicles first waits until the guest has the
// level, measures, gives the vehicle a push on the server, lets it come to rest and measures
// again.
static c_TST_Program program;  // each machine has its own

static s_NOD* Body(const char* vehicle) { return BES_GetNod(BES_GetNodEntity(ED_ent_list.root_nod, vehicle), "body"); }

struct s_Party {
  c_TST_Machine server, guest;

  void Play(float seconds) {
    for (int frames = static_cast<int>(seconds * 25 + 0.5f); frames > 0; frames--)
      for (c_TST_Machine* const machine : {&server, &guest})
        machine->Do([] {
          NET_SimClock();
          // Two steps of 20 ms around the frame make up the 40 ms that a frame lasts at 25 a
          // second.
          NET_SimStep(20);
          program.session->Frame();
          NET_SimStep(20);
        });
  }
  // What rests there may still tremble.
  bool Moves(const char* vehicle) {
    float way = 0;
    c_Vector3 last;
    for (int frame = 0; frame < 250; frame++) {
      Play(0.04f);
      const c_Vector3 at = guest.Do([=] { return GM_PartPos(Body(vehicle)); });
      // The ways between frames are added up, since a body that trembles may end where it began.
      // Over 10 s they may come to 2 cm.
      if (frame) way += at.Dist(last);
      last = at;
    }
    return way > 0.02f;
  }
};

static void Vehicles(u32 seed) {
  static constexpr const char* NAMES[] = {"jeep", "carrier", "boat"};
  const char* const name = NAMES[seed % 3];
  s_Party party;
  const u32 address = TST_OwnAddress();
  if (!party.server.Do([=] { return program.Serve(address, "dm", "", 25, "lakeside"); })) _exit(CANNOT_PLAY);
  party.guest.Do([=] {
    program.Start({}, 25);
    NET_SimClock();
    GAM_CmdLineJoin(address, TST_GAME_PORT, "");
  });
  for (int i = 0; i < 60 && !party.guest.Do([] { return GM_vehicles.Count() == 3 && !GAM_IsLevelLoading(); }); i++)
    party.Play(0.5f);
  party.Play(5);
  Count("parked vehicles that tremble on a guest's screen", party.Moves(name));

  party.server.Do([=] {
    s_NOD* const body = Body(name);
    s_Tesmor_obj_state state;
    COM_Tesmor_GetState(body, &state);
    // Seeds 0 to 11 give each vehicle four speeds from 2 to 5; seed 7 is the carrier at 4. The
    // rest of the state is written back as it was read.
    state.lin_vel = GM_PartAxis(body, AXIS_Y) * (2 + float(seed / 3));
    COM_Tesmor_SetState(body, &state, true);
    COM_Tesmor_WakeUp(body);
  });
  party.Play(24);
  Count("vehicles that tremble there once they have moved", party.Moves(name));
  for (c_TST_Machine* const machine : {&party.server, &party.guest}) machine->Do([] { program.Stop(); });
}

int main(int count, char** words) { return Measure(count, words, {{"vehicles", 12, Vehicles}}); }
