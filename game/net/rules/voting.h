// Votes of the players: kick or ban somebody, next map, restart, another map.
#pragma once

#include <string>
#include <vector>

#include "game/core/messages/records.h"
#include "game/core/spans.h"
#include "game/net/core/player_hash.h"
#include "game/net/rules/ban_list.h"

struct s_MSG_Vote;

enum e_GM_MP_VoteKind : u32 {
  VOTE_NONE = 0,
  VOTE_KICK = 1,  // data: u32 player
  VOTE_BAN = 2,   // data: u32 player, u32 hours (0 for ever)
  VOTE_NEXT_MAP = 3,
  VOTE_RESTART = 4,
  VOTE_CHANGE_MAP = 5,  // data: u8 n, map name, mode name from byte n on; both with a zero
};
constexpr float VOTE_SECONDS = 15;

enum e_GM_MP_Choice : u32 { VOTE_UNDECIDED = 0, VOTE_NO = 1, VOTE_YES = 2 };

struct s_GM_MP_Voter {
  u32 client = 0, ip = 0;
  s_GNT_PlayerHash identity;
};

// The vote that runs. It ends with the map that it is about; on the next one the players have new numbers.
struct s_GM_MP_Vote {
  u32 kind = VOTE_NONE;
  u32 initiator = 0;  // player
  float time_left = 0;
  std::vector<u8> data;
  std::string target_name;  // of a kick or ban, as the question has it: he may get a new player or leave meanwhile
  s_GNT_BanEntry target;    // on a server: whom it is about, whatever player he has
  u32 own_choice = VOTE_UNDECIDED;
  u32 cast = 0, yes = 0;
  std::vector<s_GM_MP_Voter> voted;  // clients that have chosen
  u32 newest = 0;                    // client when it began: who comes later has no voice
};

struct s_GM_MP_VotePauses {
  struct s_Interval {
    s_GM_MP_Voter starter;
    u32 newest = 0;  // client at that time
    float seconds = 0;
  };
  std::vector<s_Interval> intervals;  // clients that must wait
};

class c_GM_MP_Voting : public GM_OfLevel<s_GM_MP_Vote, GM_NotSaved<"of many players">>,
                       public GM_OfGame<s_GM_MP_VotePauses, GM_NotSaved<"of many players">> {
 public:
  // A client only records what the server announced. Refusals go to the client as console texts.
  void Start(u32 client, u32 initiator, u32 new_kind, const void* new_data, u32 length);
  void Tick(float dt);
  void End();                                    // carries it out when enough agreed
  void OnMapRestart();                           // for whatever reason
  std::vector<std::u16string> Describe() const;  // lines for the player; none without a vote
  void Draw();
  void OnMessage(const s_MSG_Vote& m);
  void OnKey(u32 key);  // of the keyboard
  void OnClientChoice(u32 client, const s_MSG_Byte& m);
  bool CheckInterval(u32 client, float* seconds_left) const;  // true: the client may start a vote

 private:
  static s_GM_MP_Voter Describe(u32 client);
  const s_Interval* FindInterval(u32 client) const;
  bool MayStart(u32 client, u32 new_kind);
  void RecordInterval(u32 client);
  void DescribeTarget();
  void RemoveTarget() const;
  bool IsTargetProtected() const;
  void CallOff();
  void Execute();
  void ReadKeys();
  std::u16string GetQuestion() const;
};
extern c_GM_MP_Voting GM_MP_voting;
