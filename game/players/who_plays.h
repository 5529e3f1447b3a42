// Who plays: all participants of the game that runs, with their characters. Everybody who asks "who is near?" comes
// here, on servers too.
#pragma once

#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"

class c_GM_player;
class c_GNT_player;
struct s_GM_area;
struct s_NOD;

// Which characters GetPlayers and its sisters list. The side for the two relations stands in the top four bits.
enum e_GNT_Filter : u32 {
  GNT_F_IN_PLAY = 1,
  GNT_F_LOCAL_AI = 2,  // only characters that this machine thinks for
  GNT_F_ENEMIES = 4,   // only enemies of the side
  GNT_F_NOT_ENEMIES = 8,
  GNT_F_DEAD = 0x10,       // the dead too
  GNT_F_NOT_ALIVE = 0x20,  // neither the living nor those in coma
  GNT_F_NO_AI = 0x40,
  GNT_F_COMA = 0x80,  // those in coma too
};
constexpr u32 GNT_FilterSide(u32 side) { return side << 28; }

enum e_GNT_SideFilter : u32 {  // of GetSidePlayers
  GNT_SF_IN_PLAY = 1,
  GNT_SF_NOT_IN_PLAY = 2,
  GNT_SF_DEAD = 4,   // with IN_PLAY: only dead ones
  GNT_SF_ALIVE = 8,  // with IN_PLAY: only living ones
  GNT_SF_LOCAL_AI = 0x10,
  GNT_SF_HUMANS = 0x20,
};
constexpr u32 GNT_ANY = 0xFFFFFFFF;  // side or group

struct s_GNT_PlayerCount {
  u32 players = 0, in_play = 0, alive = 0, spectators = 0;
};

enum class e_GNT_Mates : u8 { no, yes, excused };  // excused: he could not help hitting his friend

class c_GNT_Players {
 public:
  c_GNT_Players() = default;
  ~c_GNT_Players();
  c_GNT_Players(const c_GNT_Players&) = delete;
  c_GNT_Players& operator=(const c_GNT_Players&) = delete;

  c_GNT_player* GetLocalNetPlayer() const { return local_player; }
  c_GNT_player* FindPlayer(u32 id);
  c_GNT_player* FindPlayerByName(const char* name);
  c_GNT_player* FindPlayerBySideGroup(u32 side, u32 group, u32 member);
  c_GM_player* FindGMPlayer(u32 id);
  c_GM_player* FindGMPlayerByNod(const s_NOD* node);
  c_GM_player* FindNearestPlayer(const c_Vector3& position, const c_GM_player* excluded);  // who lives
  void ForEachGMPlayer(auto f) {  // f(character); players may come and go meanwhile
    for (size_t i = 0; i < players.size(); i++)
      if (c_GM_player* const character = GetCharacter(i)) f(character);
  }

  // The filters are e_GNT_Filter; all answer how many they wrote.
  u32 GetPlayers(c_GM_player** out, u32 max, u32 filter);
  u32 GetPlayersInSphere(c_GM_player** out, u32 max, u32 filter, const s_sphere* sphere);
  u32 GetPlayersNearLine(c_GM_player** out, u32 max, u32 filter, const c_Vector3* start, const c_Vector3* delta,
                         float distance2);
  u32 GetSidePlayers(c_GNT_player** out, u32 max, u32 filter, u32 side, u32 group, const s_GM_area* area);
  bool IsLineBlockedByPlayers(const c_Vector3* from, const c_Vector3* to, u32 count, float distance,
                              const c_GM_player* excluded);
  e_GNT_Mates CheckTeammates(const c_GM_player* a, const c_GM_player* b, bool excused);
  u32 CountSidePlayers(u32 side);  // people, as below
  u32 CountClassPlayers(u32 side, u32 class_index);
  s_GNT_PlayerCount CountPlayers();
  bool GetBestScore(u32* player, i32* score);

  std::vector<c_GNT_player*> players;  // the client of the network game owns them; the newest first
  c_GNT_player* local_player = nullptr;
  c_GM_player* local_character = nullptr;  // of the local human, or the one that is watched
  bool releasing = false;                  // all go with the level: scripts do not hear that their tasks end

 private:
  c_GM_player* GetCharacter(size_t index) const;
};
extern c_GNT_Players* GNT_players;  // never null: without a game nobody plays
