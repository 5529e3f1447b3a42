// What the server says: kicks and bans, joins and leaves, console lines, chat, system messages.
#include "engine/console/console.h"
#include "engine/core/log.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "game/characters/hud/notices.h"
#include "game/characters/speech/speech.h"
#include "game/core/game_flow.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/known_settings.h"
#include "game/core/settings/text_table.h"
#include "game/discovery/online/statistics.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/records/system.h"
#include "game/net/rules/chat_line.h"
#include "game/net/rules/server_commands.h"
#include "game/net/rules/server_settings.h"
#include "game/players/classes.h"
#include "game/players/who_plays.h"

constexpr u32 RED = 0xFFFF0000;

// Formats the text with this id and its arguments into one green line of the HUD's message list,
// shown for the given seconds. The arguments must suit the placeholders of that text, in their
// order.
template <class... A>
static void ShowMessage(float seconds, u32 text, const A&... args) {
  char16_t line[512];
  WTXT_Format(line, std::size(line), text, args...);
  GM_notices.AddMessage(HUD_LIST_MESSAGES, line, seconds, HUD_GREEN_LINE);
}

// An unknown player gives an empty string instead of null, so callers can put the result straight
// into a format.
static const char16_t* NameOf(u32 player) {
  const c_GNT_player* const p = GNT_players->FindPlayer(player);
  return p ? p->GetNameW() : u"";
}

// ---- kicked, banned, joined, left ----

namespace {
// One row per reason: the code in the message, the id of the console line, the id of the HUD text,
// and the error that the removed client is left with.
struct s_Reason {
  u32 reason, console_text, text, error;
};
// A row reads across: GNT_KICK_IDLE has console text 50, HUD text 3242 and the error
// GNT_ERR_KICKED_IDLE.
constexpr s_Reason KICKS[] = {
    {GNT_KICK_ADMIN, 10, 3124, GNT_ERR_KICKED_ADMIN}, {GNT_KICK_VOTING, 11, 3125, GNT_ERR_KICKED_VOTING},
    {GNT_KICK_IDLE, 50, 3242, GNT_ERR_KICKED_IDLE},   {GNT_KICK_TEAMKILL, 51, 3243, GNT_ERR_KICKED_TEAMKILL},
    {GNT_KICK_PING, 52, 3244, GNT_ERR_KICKED_PING},   {GNT_KICK_REPLACED, 0, 3323, GNT_ERR_REPLACED}};
constexpr s_Reason BANS[] = {{GNT_BAN_ADMIN, 16, 3126, GNT_ERR_BANNED_ADMIN},
                             {GNT_BAN_VOTING, 17, 3127, GNT_ERR_BANNED_VOTING},
                             {GNT_BAN_TEAMKILL, 19, 3245, GNT_ERR_BANNED_TEAMKILL}};

template <size_t N>
void TellRemoval(const s_Reason (&reasons)[N], u32 client, u32 player, u32 reason) {
  GNT_CheckPlayer(player);  // the text is meant for the client, whatever has become of its player
  for (const s_Reason& r : reasons) {
    if (r.reason != reason) continue;
    const c_GNT_player* const p = GNT_players->FindPlayer(player);
    // The table's text is itself the format here, filled with name and number. Without such a text
    // only the console line is left out; a player already gone gives an empty name.
    if (const char* const format = GAM_CNS_GetText(r.console_text)) CNS_AddTxt(format, p ? p->info.name : "", player);
    if (OPT_IsOn("opt.gen.mphudcheating")) ShowMessage(8, r.text, NameOf(player));
    // Doesn't depend on the option above: the client that is removed gets its error even when the
    // HUD text is switched off.
    if (client == GNT_game.client_id) GNT_main.SetNetError(r.error, 0);
    return;
  }
  GNT_DropMessage();
}
}  // namespace

// Whatever is neither a kick, a ban nor a JOIN is told as a departure. The name comes with the
// message, so no player has to be found for it.
void c_GNT_clnmain::OnServerCommand(const s_MSG_Command& m) {
  constexpr u32 JOINED = 3122, LEFT = 3123;
  if (m.kind == m.KICK) return TellRemoval(KICKS, m.client, m.player, m.reason);
  if (m.kind == m.BAN) return TellRemoval(BANS, m.client, m.player, m.reason);
  if (OPT_IsOn("opt.gen.mphudjoin")) ShowMessage(5, m.kind == m.JOIN ? JOINED : LEFT, m.name);
}

// ---- console ----

void c_GNT_clnmain::Msg_ConsoleText(const s_MSG_ConsoleText& m) { CNS_AddTxt("%s", m.text); }

void c_GNT_clnmain::Msg_ConsoleTextId(const s_MSG_Short& m) {
  // Passed through "%s" because no arguments come with this text: a percent sign in it stays a
  // plain character.
  if (const char* const text = GNT_Named(GAM_CNS_GetText(m.value))) CNS_AddTxt("%s", text);
}

void c_GNT_clnmain::SendConsoleCommand(const char* text, bool with_rights) {
  s_MSG_ConsoleCmd command;
  // The server's Msg_ConsoleCmd ignores a command with this flag if the sender is no administrator
  // there.
  command.admin = with_rights;
  FMT_8(command.text, sizeof command.text, "%s", text);
  Send(CLN_CONSOLE_CMD, command);
}

void c_GNT_clnmain::Msg_BecameAdmin(const s_MSG_Empty&) { admin = 1; }

// ---- chat ----

void c_GNT_clnmain::SendChat(u32 player, const char* text, bool team) {
  s_MSG_Chat line;
  FMT_8(line.text, sizeof line.text, "%s", text);
  // Trimmed before the test for emptiness, so a line of nothing but spaces isn't sent.
  COM_TXT_CutSpacesAtEnd(line.text);
  COM_TXT_CutSpacesOnBegining(line.text);
  if (!*line.text) return;
  line.player = player;
  line.team = team != 0;
  // Serves the copy shown here; the server works the flag out afresh for the lines it passes on.
  line.admin = owner->server || admin;
  Send(CLN_CHAT, line);
  // The server doesn't send a line back to the client it came from, so it is shown here directly.
  Msg_Chat(line);
}

void c_GNT_clnmain::Msg_Chat(const s_MSG_Chat& m) {
  constexpr u32 SERVER_USER = 3251, TO_SIDE = 3102, BY_ADMIN = 3250;
  const c_GNT_player* const speaker = FindPlayer(m.player);
  // Player 0 stands for the server's own user and needs no entry; any other number must belong to
  // a known player.
  if (m.player && !speaker) return GNT_DropMessage();
  const char* const name = speaker ? speaker->GetName() : "DedSrvUser";
  const char16_t* const wide_name = speaker ? speaker->GetNameW() : WTXT_Get(SERVER_USER);
  char16_t text[GNT_CHAT_LENGTH], title[256];
  UNI_AnsiToUni(m.text, text, std::size(text));
  // The side goes before the administrator: a team line by an administrator is marked with TO_SIDE
  // alone. With neither, the title is the bare name.
  const u32 addition = m.team ? TO_SIDE : m.admin ? BY_ADMIN : 0;
  FMT_16(title, std::size(title), addition ? u"%s (%s)" : u"%s", wide_name, addition ? WTXT_Get(addition) : u"");
  s_SC_SpeechAdd line;
  line.player = reinterpret_cast<c_GNT_player*>(~uptr{0});  // nobody in the scene
  line.duration = 10;
  line.text = text;
  line.name = title;
  GM_Speech.AddItem(&line);
  // With the server in the same program, its Msg_Chat sees to the log and the console.
  if (owner->server) return;
  const char* const mark = m.admin ? " admin" : "";
  COM_AddToLogFile("dev\\logs\\chatlog_cln.txt", "%s%s : %s", name, mark, m.text);
  if (GAM_chat_to_console) CNS_AddTxt("%s%s : %s", name, mark, m.text);
}

// ---- system messages ----

static void TellSideLock(u32 side, bool locked) {
  constexpr u32 SIDE_LOCKED = 2911, SIDE_UNLOCKED = 2912;
  const s_GM_MP_Side* const s = GM_MP_classes.FindSide(side);
  if (s) ShowMessage(7, locked ? SIDE_LOCKED : SIDE_UNLOCKED, s->GetName());
}

// A value of 0 or 1 locks the side with that id and leaves the others as they are; anything above
// 1 unlocks all sides.
static void LockSide(u32 what) {
  for (s_GM_MP_Side& side : GM_MP_classes.sides) {
    // Announced before the next line clears the flag, since only sides that were locked get a
    // message.
    if (what > 1 && side.locked) TellSideLock(side.id, false);
    if (what > 1) side.locked = 0;
    if (what <= 1 && side.id == what) side.locked = 1;
  }
  if (what <= 1) TellSideLock(what, true);
  GM_flow->OnSidesLocked();
}

static const char16_t* NameOfSide(u32 side) {
  const s_GM_MP_Side* const s = GM_MP_classes.FindSide(side);
  return s ? s->GetName() : u"";
}

static void ShowState(float queued, float alone, u32 sound, u32 text, const char16_t* name) {
  char16_t line[256];
  WTXT_Format(line, std::size(line), text, name);
  GM_notices.AddStateText(line, queued, alone, RED, sound);
}

static void OnNewsOfPlayer(const s_MSG_SrvSystem& m) {
  using M = s_MSG_SrvSystem;
  constexpr u32 TEXT_FORGIVEN = 3416, TEXT_PUNISHED = 3417, TEXT_SWAPPED = 3418, TEXT_SWAPPED_SELF = 3419,
                TEXT_MOVED = 2910;
  constexpr u32 FORGIVEN_SOUND = 3166, SWAPPED_SOUND = 3164;
  c_GNT_player* const player = GNT_Named(GNT_players->FindPlayer(m.player));
  // Both checks apply to every kind that comes here, though only PUNISHED uses killer: the
  // server's Forgive, for one, sends FORGIVEN without setting it.
  if (!player || !GNT_CheckPlayer(m.killer)) return;
  // SWAPPED needs a known side, while MOVED_BY_ADMIN with an unknown one still shows its text,
  // with an empty side name.
  if (m.kind == M::SWAPPED && !GNT_Named(GM_MP_classes.FindSide(m.side))) return;
  const char16_t* const name = player->GetNameW();
  if (m.kind == M::RANK) player->SetRank(m.rank);
  // Here player is the victim who forgave: the server sends this just to the client of the one who
  // did it.
  if (m.kind == M::FORGIVEN) ShowState(10, 15, FORGIVEN_SOUND, TEXT_FORGIVEN, name);
  if (m.kind == M::PUNISHED && OPT_IsOn("opt.gen.mphudcheating")) ShowMessage(6, TEXT_PUNISHED, name, NameOf(m.killer));
  if (m.kind == M::MOVED_BY_ADMIN) ShowMessage(7, TEXT_MOVED, name, NameOfSide(m.side));
  // What follows is for SWAPPED alone. Everybody gets the green line, and the player who was
  // swapped gets a red state text besides.
  if (m.kind != M::SWAPPED || !OPT_IsOn("opt.gen.mphudjoin")) return;
  ShowMessage(6, TEXT_SWAPPED, name, NameOfSide(m.side));
  if (player == GNT_players->local_player) ShowState(6, 10, SWAPPED_SOUND, TEXT_SWAPPED_SELF, NameOfSide(m.side));
}

void c_GNT_clnmain::_Msg_System(const s_MSG_SrvSystem& m) {
  using M = s_MSG_SrvSystem;
  constexpr u32 UNKNOWN_MUTATOR = 3;
  switch (m.kind) {
    case M::CHALLENGE:
      return owner->stats->SetChallenge(m.challenge.c_str());
    case M::NO_STATISTICS:
      owner->stats->login_state = GS_LOGIN_NO_STATISTICS;
      return;
    case M::MUTATORS:
      // A new object for each such message, so nothing of earlier mutators stays in it.
      received_settings = std::make_unique<c_GM_MP_ServerSettings>();
      if (!received_settings->ReadMutators(m)) {
        GNT_DropMessage();
        owner->SetNetError(GNT_ERR_DATA, UNKNOWN_MUTATOR);
      }
      return;
    case M::CLOSE_LIMBO:
      return GM_flow->CloseLimbo();
    case M::SIDE_LOCK:
      return LockSide(m.side);
    default:
      return OnNewsOfPlayer(m);
  }
}

// ---- the connection ----

void c_GNT_clnmain::Msg_PressFire(const s_MSG_Short& m) {
  if (GNT_CheckPlayer(m.value)) local.SetPressFire(m.value);
}
void c_GNT_clnmain::Msg_Ping(const s_MSG_Empty&) { Send(CLN_PINGANSWER); }
void c_GNT_clnmain::Msg_PingAnswer(const s_MSG_Empty&) { GAM_CNS_OnServerPingAnswer(); }
void c_GNT_clnmain::Msg_Pause(const s_MSG_Empty&) {}
void c_GNT_clnmain::Msg_VehicleTest(const s_MSG_VehicleTest& m) { GNT_tesmor.TestVehicles(m); }

void c_GNT_clnmain::Msg_SetTimeout(const s_MSG_Number& m) {
  constexpr u32 SHORTEST = 1000, LONGEST = 600000;  // ms
  // Both ends are allowed: 1000 and 600000 pass, 999 is dropped.
  if (!connection || m.number < SHORTEST || m.number > LONGEST) return GNT_DropMessage();
  s_NET_Params params;
  // The present parameters are read first, so that SetParams changes nothing but alive_ms.
  connection->GetParams(&params);
  params.alive_ms = m.number;
  connection->SetParams(&params);
  CNS_AddTxt("Server changed alive timeout for client: %x", m.number);
}
