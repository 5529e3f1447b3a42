#include "engine/online/service_accounts.h"

#include <algorithm>

#include "engine/online/presence.h"
#include "engine/online/service_hosts.h"

namespace {

constexpr size_t k_profiles_most = 100000, k_games_most = 200, k_rows_most = 4096, k_keys_most = 1024,
                 k_text_most = 256;
constexpr u32 k_values_most = 20000;       // of a game and all its players
constexpr i64 k_points_most = 0x7FFFFFFF;  // what a game can read
constexpr int k_games_of_connection = 64;

bool IsEmail(const std::string& text) {
  const size_t at = text.find('@');
  return at != std::string::npos && at > 0 && at + 1 < text.size() && text.find('@', at + 1) == std::string::npos &&
         std::all_of(text.begin(), text.end(), [](char c) { return (u8)c > ' ' && c != '\\'; });
}

const char* Explain(i32 code) {
  switch (code) {
    case GSPR_BAD_NICK:
      return "This account has no such nick";
    case GSPR_BAD_EMAIL:
      return "This e-mail is not known";
    case GSPR_BAD_PASSWORD:
    case GSPR_NEW_BAD_PASSWORD:
      return "The password is wrong";
    case GSPR_NEW_NICK_EXISTS:
      return "This profile exists already";
    default:
      return "The service can't do this now";
  }
}

void Set(std::map<std::string, std::string>* values, const std::string& key, const std::string& value, u32* count) {
  if (key.size() > k_text_most || value.size() > k_text_most) return;
  const auto known = values->find(key);
  if (known != values->end()) {
    known->second = value;
  } else if (values->size() < k_keys_most && *count < k_values_most) {
    values->emplace(key, value), ++*count;
  }
}

}  // namespace

c_GSL_Accounts::s_Profile* c_GSL_Accounts::Find(i32 id) {
  return id >= 1 && id <= (i32)profiles.size() ? &profiles[id - 1] : nullptr;
}

c_GSL_Accounts::s_Profile* c_GSL_Accounts::Find(const std::string& email, const std::string& nick) {
  const auto found = std::find_if(profiles.begin(), profiles.end(),
                                  [&](const s_Profile& p) { return p.email == email && p.nick == nick; });
  return found == profiles.end() ? nullptr : &*found;
}

i32 c_GSL_Accounts::AddProfile(const std::string& email, const std::string& password, const std::string& nick,
                               i32 rank_points) {
  passwords.emplace(email, password);
  profiles.push_back({(i32)profiles.size() + 1, email, nick, rank_points});
  return profiles.back().id;
}

// --- presence

i32 c_GSL_Accounts::NewUser(const std::string& email, const std::string& password, const std::string& nick) {
  if (!IsEmail(email)) return GSPR_BAD_EMAIL;
  const auto known = passwords.find(email);
  if (known != passwords.end() && known->second != password) return GSPR_NEW_BAD_PASSWORD;
  if (nick.empty() || Find(email, nick)) return GSPR_NEW_NICK_EXISTS;
  if (profiles.size() >= k_profiles_most) return GSPR_NO_SERVICE;
  AddProfile(email, password, nick, 0);
  return 0;
}

i32 c_GSL_Accounts::Login(const std::string& email, const std::string& nick, const std::string& digest,
                          const std::string& nonce, i32* id) {
  const auto password = passwords.find(email);
  if (password == passwords.end()) return GSPR_BAD_EMAIL;
  if (digest != GSU_MD5Text(password->second + nonce)) return GSPR_BAD_PASSWORD;
  const s_Profile* profile = Find(email, nick);
  if (!profile) return GSPR_BAD_NICK;
  *id = profile->id;
  return 0;
}

void c_GSL_Accounts::TakePresence(s_GSL_Session* session, const t_GSU_Frame& f) {
  if (f.size() < 3) return;
  const std::string& number = f[1];
  i32 code = 0, id = 0;
  if (f[0] == "login" && f.size() == 5) {
    code = Login(f[2], f[3], f[4], session->nonce, &id);
  } else if (f[0] == "new" && f.size() == 5) {
    code = session->of_this_machine ? NewUser(f[2], f[4], f[3]) : GSPR_NO_SERVICE;
  } else if (f[0] == "find") {
    for (const s_Profile& p : profiles) {
      if (p.email == f[2]) session->channel.Send({"match", number, std::to_string(p.id), p.nick, p.email});
    }
    session->channel.Send({"done", number});
    return;
  } else {
    return;
  }
  if (code) {
    session->channel.Send({"err", number, std::to_string(code), Explain(code)});
  } else {
    session->channel.Send({"ok", number, std::to_string(id)});
  }
}

// --- statistics

// Games are known by challenges that belong to their connection: an answer that a player gave to another server is
// worth nothing here.
c_GSL_Accounts::s_Game* c_GSL_Accounts::FindGame(const s_GSL_Session& session, const std::string& challenge) {
  const auto known =
      std::find_if(games.rbegin(), games.rend(), [&](const s_Game& g) { return g.challenge == challenge; });
  int number = 1;
  while (number <= k_games_of_connection && GSU_MD5Text(session.nonce + std::to_string(number)) != challenge) ++number;
  if (number > k_games_of_connection) return nullptr;
  if (known != games.rend()) return &*known;
  if (games.size() >= k_games_most) games.pop_front();
  games.push_back({.challenge = challenge});
  return &games.back();
}

bool c_GSL_Accounts::TakeStatistics(s_GSL_Session* session, const t_GSU_Frame& f) {
  if (!session->greeted) {
    session->greeted = f.size() == 4 && f[0] == "hello" && f[1] == k_GS_game_name &&
                       f[3] == GSU_MD5Text(GSU_ServiceKey() + session->nonce);
    if (session->greeted) session->channel.Send({"ok"});
    return session->greeted;
  }
  if (f[0] == "auth" && f.size() == 5) TakeAuth(session, f);
  if (f[0] == "snap" && f.size() >= 3) TakeSnapshot(session, f);
  if (f[0] == "get" && f.size() == 4) {
    const s_Profile* p = Find((i32)GSU_Number(f[2]));
    const bool known = p && f[3] == "rankpoints" && session->proven.contains(p->id);
    session->channel.Send({"data", f[1], known ? "\\rankpoints\\" + std::to_string(p->rank_points) : ""});
  }
  return true;
}

void c_GSL_Accounts::TakeAuth(s_GSL_Session* session, const t_GSU_Frame& f) {
  const s_Profile* profile = Find((i32)GSU_Number(f[3]));
  s_Game* game = FindGame(*session, f[1]);
  if (!game || !profile || f[4] != GSU_MD5Text(passwords[profile->email] + f[1])) return;
  const i64 row = GSU_Number(f[2]);
  if (game->rows.size() >= k_rows_most && !game->rows.count(row)) return;
  game->rows[row].profile = profile->id;
  session->proven.insert(profile->id);
}

void c_GSL_Accounts::TakeSnapshot(s_GSL_Session* session, const t_GSU_Frame& f) {
  s_Game* game = FindGame(*session, f[1]);
  if (!game || game->final) return;
  for (size_t i = 3; i < f.size();) {
    if (f[i] == "g" && i + 2 < f.size()) {
      Set(&game->values, f[i + 1], f[i + 2], &game->count);
      i += 3;
    } else if (f[i] == "p" && i + 3 < f.size()) {
      const i64 row = GSU_Number(f[i + 1]);
      if (game->rows.size() < k_rows_most || game->rows.count(row))
        Set(&game->rows[row].values, f[i + 2], f[i + 3], &game->count);
      i += 4;
    } else {
      return;
    }
  }
  if (f[2] == "1") Finish(game);
}

void c_GSL_Accounts::Finish(s_Game* game) {
  game->final = true;
  ++final_games;
  for (auto& [number, row] : game->rows) {
    s_Profile* const p = Find(row.profile);
    if (p) p->rank_points += std::clamp<i64>(GSU_Number(row.values["rankpoints"]), 0, k_points_most - p->rank_points);
  }
}

i64 c_GSL_Accounts::StatInt(const std::string& who, const std::string& key) const {
  const auto number = [&](const std::map<std::string, std::string>& values) {
    const auto found = values.find(key);
    return found == values.end() ? 0 : GSU_Number(found->second);
  };
  const auto is = [&](const std::map<std::string, std::string>& values, const char* name) {
    const auto found = values.find(name);
    return found != values.end() && found->second == who;
  };
  for (auto game = games.rbegin(); game != games.rend(); ++game) {
    for (auto row = game->rows.rbegin(); row != game->rows.rend(); ++row) {
      if (is(row->second.values, "name")) return number(row->second.values);
    }
    if (is(game->values, "hostname")) return number(game->values);
  }
  return 0;
}
