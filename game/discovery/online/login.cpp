// The client's share of the statistics: it signs in with the stored profile and proves that to the server.
#include <utility>

#include "engine/core/texts.h"
#include "engine/online/service_hosts.h"
#include "game/characters/hud/notices.h"
#include "game/core/game_flow.h"
#include "game/core/running_game.h"
#include "game/discovery/online/account.h"
#include "game/discovery/online/profile.h"
#include "game/discovery/online/statistics.h"
#include "game/net/core/network_game.h"
#include "game/net/records/system.h"
#include "game/players/who_plays.h"

constexpr u32 TEXT_TITLE = 3280, TEXT_SIGNED_IN = 3281;

static u32 TextOfFailure(i32 cause) {
  constexpr u32 TEXTS[] = {3282, 3283, 3284, 3285, 3286, 3289, 3287, 3288}, OTHER = 3290;
  const u32 index = static_cast<u32>(cause - GS_CAUSE_TIMEOUT);
  return index < std::size(TEXTS) ? TEXTS[index] : OTHER;
}

void c_GNT_GsStats::LoadOnlineProfile() {
  if (!available || GNT_game.dedicated || GAM_ONLINE_ReadProfileId() == -1) return;
  StartLogin(GAM_ONLINE_ReadEmail().c_str(), GAM_ONLINE_ReadPassword().c_str(), GAM_ONLINE_ReadNick().c_str());
}

void c_GNT_GsStats::StartLogin(const char* its_email, const char* its_password, const char* its_nick) {
  constexpr size_t LONGEST = 127;
  const auto cut = [](const char* text) { return std::string_view(text).substr(0, LONGEST); };
  email = cut(its_email);
  password = cut(its_password);
  nick = cut(its_nick);
  account = std::make_unique<c_OnLineAccount>();
  account->Connect(email.c_str(), password.c_str(), nick.c_str());
}

void c_GNT_GsStats::TickLogin() {
  if (account->GetState() == c_OnLineAccount::CONNECTING) return void(account->HeartBeat());
  profile_id = account->GetProfileId();
  const i32 cause = account->GetCause();
  char16_t outcome[256], line[512];
  if (account->GetState() == c_OnLineAccount::CONNECTED)
    WTXT_Format(outcome, std::size(outcome), TEXT_SIGNED_IN, profile_id);
  else if (cause == GS_CAUSE_NO_SERVICE && !account->GetReason().empty())
    FMT_16(outcome, std::size(outcome), u"%S", account->GetReason());
  else
    WTXT_Format(outcome, std::size(outcome), TextOfFailure(cause), cause == GS_CAUSE_NICK ? nick : email);
  FMT_16(line, std::size(line), u"%s: %s", WTXT_Get(TEXT_TITLE), outcome);
  const i32 now = profile_id ? GS_CAUSE_NONE : cause;
  if (std::exchange(login_failure, now) != now || profile_id) login_news = line;  // one failure is told once
  account.reset();
}

// The login ends while the level loads, which empties the HUD, and a menu hides it after that.
void c_GNT_GsStats::ShowLoginNews() {
  constexpr float SECONDS = 15;
  const c_GNT_player* const player = GNT_players->GetLocalNetPlayer();
  if (login_news.empty() || !player || !player->id || GM_flow->IsMenuOpen()) return;
  GM_notices.AddMessage(HUD_LIST_MESSAGES, login_news.c_str(), SECONDS, 0xFFFFFFFF);
  login_news.clear();
}

// A server sends a challenge for each map, and once more after the service was away; one that goes on with it is trying
// passwords out. It must have the statistics' form: the answer to what the sign-in service asks would let the server
// sign in as this player.
void c_GNT_GsStats::SetChallenge(const char* text) {
  constexpr u32 MOST = 3;
  constexpr std::string_view DIGITS = "0123456789abcdef";
  const std::string_view asked = text;
  if (asked.size() != 32 || asked.find_first_not_of(DIGITS) != asked.npos) return;
  if (challenge_of_map != text && ++challenges > MOST && !GNT_main.server) return;
  challenge = challenge_of_map = text;
  const bool was_refused = login_failure != GS_CAUSE_NONE && login_failure != GS_CAUSE_NO_SERVICE;
  if (!profile_id && !account && !was_refused) LoadOnlineProfile();  // the service was away when the game began
}

void c_GNT_GsStats::OnNewMap() {
  challenge_of_map.clear();
  challenges = 0;
}

void c_GNT_GsStats::OnProfileStored() {
  if (!GNT_game.IsMultiplayer() || !GNT_game.IsRunning()) return;
  login_failure = GS_CAUSE_NONE;
  LoadOnlineProfile();
  challenge = challenge_of_map;
}

void c_GNT_GsStats::AnswerChallenge() {
  const std::string proof = password + std::exchange(challenge, "");
  s_MSG_ClnSystem message{.kind = profile_id ? s_MSG_ClnSystem::LOGIN : s_MSG_ClnSystem::NO_PROFILE};
  if (profile_id) {
    char answer[33];
    GSU_MD5Hex(proof.data(), static_cast<u32>(proof.size()), answer);
    message.profile = profile_id;
    message.answer = answer;
  }
  login_state = profile_id ? GS_LOGIN_SENT : GS_LOGIN_FAILED;
  if (GNT_main.client) GNT_main.client->Send(CLN_SYSTEM, message);
}
