#include "engine/online/service_accounts.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <sstream>

#include "base/format.h"
#include "engine/online/presence.h"
#include "engine/online/service_hosts.h"

namespace {

constexpr size_t PROFILES_MOST = 100000, GAMES_MOST = 200, ROWS_MOST = 4096, KEYS_MOST = 1024, TEXT_MOST = 256;
constexpr u32 VALUES_MOST = 20000;       // of a game and all its players
constexpr i64 POINTS_MOST = 0x7FFFFFFF;  // what a game can read
constexpr int GAMES_OF_CONNECTION = 64;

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
    case GSPR_NO_SERVICE:
      return "Too many wrong passwords, or no new accounts from there: try again in a minute";
    default:
      return "The service can't do this now";
  }
}

void Set(std::map<std::string, std::string>* values, const std::string& key, const std::string& value, u32* count) {
  if (key.size() > TEXT_MOST || value.size() > TEXT_MOST) return;
  const auto known = values->find(key);
  if (known != values->end()) {
    known->second = value;
  } else if (values->size() < KEYS_MOST && *count < VALUES_MOST) {
    values->emplace(key, value);
    ++*count;
  }
}

}  // namespace

c_GSL_Accounts::s_Profile* c_GSL_Accounts::Find(i32 id) {
  return id >= 1 && id <= (i32)profiles.size() ? &profiles[id - 1] : nullptr;
}

const c_GSL_Accounts::s_Profile* c_GSL_Accounts::Find(const std::string& email, const std::string& nick) const {
  const auto found = std::find_if(profiles.begin(), profiles.end(),
                                  [&](const s_Profile& p) { return p.email == email && p.nick == nick; });
  return found == profiles.end() ? nullptr : &*found;
}

i32 c_GSL_Accounts::AddProfile(const std::string& email, const std::string& password, const std::string& nick,
                               i32 rank_points) {
  passwords.emplace(email, password);
  profiles.push_back({(i32)profiles.size() + 1, email, nick, rank_points});
  changed = true;
  return profiles.back().id;
}

// --- what lasts

namespace {

// Characters that could end a line or a word are written as their numbers.
std::string Escape(const std::string& text) {
  std::string out;
  for (const char c : text) {
    if ((u8)c > ' ' && c != '%' && c != 127)
      out += c;
    else
      out += FMT_Text("%%%02X", (u8)c);
  }
  return out.empty() ? "%" : out;
}

std::string Unescape(const std::string& text) {
  std::string out;
  for (size_t i = 0; i < text.size(); i++) {
    if (text[i] != '%') {
      out += text[i];
    } else if (i + 2 < text.size()) {
      out += (char)std::strtoul(text.substr(i + 1, 2).c_str(), nullptr, 16);
      i += 2;
    }
  }
  return out;
}

}  // namespace

bool c_GSL_Accounts::ReadLine(const std::string& line) {
  std::istringstream words(line);
  std::string email, nick, password, rest;
  i64 points = 0;
  if (!(words >> email >> nick >> password >> points) || words >> rest || points < 0) return false;
  email = Unescape(email);
  nick = Unescape(nick);
  if (!IsEmail(email) || Find(email, nick) || profiles.size() >= PROFILES_MOST) return false;
  AddProfile(email, Unescape(password), nick, 0);
  profiles.back().rank_points = std::min(points, POINTS_MOST);
  return true;
}

bool c_GSL_Accounts::Keep(const std::string& host_path, std::string* error) {
  path = host_path;
  std::ifstream in(path);
  if (!in) {
    changed = true;  // the file is made at once: else its owner would learn too late that it can't be
    if (access(path.c_str(), F_OK) == 0) {
      *error = path + " can't be read";
      return false;
    }
    if (Save()) return true;
    *error = path + " can't be written";
    return false;
  }
  std::string line;
  for (int number = 1; std::getline(in, line); number++)
    if (!line.empty() && line[0] != '#' && !ReadLine(line)) {
      *error = FMT_Text("%s(%d): this is no account", path, number);
      return false;
    }
  changed = false;
  return true;
}

bool c_GSL_Accounts::Save() {
  if (path.empty() || !changed) return true;
  std::string text = "# e-mail, nick, password, points: for nobody else to read\n";
  for (const s_Profile& p : profiles)
    text += Escape(p.email) + " " + Escape(p.nick) + " " + Escape(passwords[p.email]) + " " +
            std::to_string(p.rank_points) + "\n";
  const std::string fresh = path + ".new";
  const int descriptor = open(fresh.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  FILE* const file = descriptor < 0 ? nullptr : fdopen(descriptor, "wb");
  if (!file) return false;
  const bool whole = fwrite(text.data(), 1, text.size(), file) == text.size() && !fflush(file) && !fsync(descriptor);
  changed = fclose(file) || !whole || rename(fresh.c_str(), path.c_str());
  if (changed) unlink(fresh.c_str());
  return !changed;
}

// --- who tries too often

double c_GSL_Patience::GetLeft(const s_Tries& t, u64 now) const {
  constexpr double FORGOTTEN = 10e6;  // microseconds
  return std::max(t.left - (double)(now - t.last) / FORGOTTEN, 0.0);
}

bool c_GSL_Patience::MayTry(const std::string& who, double most, u64 now) {
  const auto known = tries.find(who);
  return known == tries.end() || GetLeft(known->second, now) + 1 <= most;
}

void c_GSL_Patience::Count(const std::string& who, u64 now) {
  constexpr size_t MOST = 100000;
  if (tries.size() >= MOST) std::erase_if(tries, [&](const auto& t) { return GetLeft(t.second, now) <= 0; });
  if (tries.size() >= MOST) tries.clear();
  s_Tries& t = tries[who];
  t = {GetLeft(t, now) + 1, now};
}

// Wrong guesses are counted under these names. An e-mail is whatever a stranger has sent: it must not pass for an
// address.
static std::string From(u32 ip) { return "from " + std::to_string(ip); }
static std::string Of(const std::string& email) { return " of " + email; }

bool c_GSL_Guesses::MayGuess(const std::string& email, u32 ip, u64 now) {
  constexpr double MOST_OF_BOTH = 10, MOST_OF_ACCOUNT = 20;
  if (trusted.contains({email, ip})) return wrong.MayTry(From(ip) + Of(email), MOST_OF_BOTH, now);
  return wrong.MayTry(From(ip), most_of_address, now) && wrong.MayTry(Of(email), MOST_OF_ACCOUNT, now);
}

void c_GSL_Guesses::OnGuess(const std::string& email, u32 ip, bool right, u64 now) {
  constexpr size_t MOST_TRUSTED = 100000;
  if (right && trusted.size() < MOST_TRUSTED) trusted.insert({email, ip});
  if (right) return;
  for (const std::string& who : {From(ip), Of(email), From(ip) + Of(email)}) wrong.Count(who, now);
}

// --- presence

// A new account for a known e-mail needs its password, so asking for one can be a guess.
i32 c_GSL_Accounts::TakeNewUser(const s_GSL_Session& session, const std::string& email, const std::string& password,
                                const std::string& nick) {
  constexpr double MOST_MADE = 5;
  const std::string address = std::to_string(session.ip);
  if (!session.of_this_machine && (!is_open || !made.MayTry(address, MOST_MADE, now))) return GSPR_NO_SERVICE;
  if (!of_players.MayGuess(email, session.ip, now)) return GSPR_NO_SERVICE;
  const i32 code = NewUser(email, password, nick);
  if (code == GSPR_NEW_BAD_PASSWORD) of_players.OnGuess(email, session.ip, false, now);
  if (!code) made.Count(address, now);
  return code;
}

i32 c_GSL_Accounts::NewUser(const std::string& email, const std::string& password, const std::string& nick) {
  if (!IsEmail(email)) return GSPR_BAD_EMAIL;
  const auto known = passwords.find(email);
  if (known != passwords.end() && known->second != password) return GSPR_NEW_BAD_PASSWORD;
  if (nick.empty() || Find(email, nick)) return GSPR_NEW_NICK_EXISTS;
  if (profiles.size() >= PROFILES_MOST) return GSPR_NO_SERVICE;
  AddProfile(email, password, nick, 0);
  return 0;
}

i32 c_GSL_Accounts::Login(const std::string& email, const std::string& nick, const std::string& digest,
                          const std::string& nonce, i32* id) const {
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
    code = of_players.MayGuess(f[2], session->ip, now) ? Login(f[2], f[3], f[4], session->nonce, &id) : GSPR_NO_SERVICE;
    if (code != GSPR_NO_SERVICE) of_players.OnGuess(f[2], session->ip, !code, now);
    session->greeted |= !code;
  } else if ((f[0] == "new" || f[0] == "newcovered") && f.size() == 5) {
    const std::string password = f[0] == "new" ? f[4] : GSU_Cover(f[4], session->nonce);
    code = TakeNewUser(*session, f[2], password, f[3]);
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
  while (number <= GAMES_OF_CONNECTION && GSU_MD5Text(session.nonce + std::to_string(number)) != challenge) number++;
  if (number > GAMES_OF_CONNECTION) return nullptr;
  if (known != games.rend()) return &*known;
  if (games.size() >= GAMES_MOST) MakeRoomForGame();
  games.push_back({.challenge = challenge, .connection = session.nonce, .ip = session.ip});
  return &games.back();
}

// The oldest goes of the address that has the most, and there of the connection that has the most: strangers with many
// of them make nobody else lose his points.
void c_GSL_Accounts::MakeRoomForGame() {
  std::map<u32, u32> of_address;
  std::map<std::string, u32> of_connection;
  for (const s_Game& g : games) {
    of_address[g.ip]++;
    of_connection[g.connection]++;
  }
  games.erase(std::ranges::max_element(games, {}, [&](const s_Game& g) {
    return std::pair{of_address[g.ip], of_connection[g.connection]};
  }));
}

bool c_GSL_Accounts::TakeStatistics(s_GSL_Session* session, const t_GSU_Frame& f) {
  if (!session->greeted) {
    session->greeted = f.size() == 4 && f[0] == "hello" && f[1] == GS_GAME_NAME &&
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
  if (!game || !profile || !of_servers.MayGuess(profile->email, session->ip, now)) return;
  const bool right = f[4] == GSU_MD5Text(passwords[profile->email] + f[1]);
  of_servers.OnGuess(profile->email, session->ip, right, now);
  if (!right) return;
  const i64 row = GSU_Number(f[2]);
  if (game->rows.size() >= ROWS_MOST && !game->rows.count(row)) return;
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
      if (game->rows.size() < ROWS_MOST || game->rows.count(row))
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
  final_games++;
  for (auto& [number, row] : game->rows) {
    s_Profile* const p = Find(row.profile);
    changed |= p != nullptr;
    if (p) p->rank_points += std::clamp<i64>(GSU_Number(row.values["rankpoints"]), 0, POINTS_MOST - p->rank_points);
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
  for (auto game = games.rbegin(); game != games.rend(); game++) {
    for (auto row = game->rows.rbegin(); row != game->rows.rend(); row++) {
      if (is(row->second.values, "name")) return number(row->second.values);
    }
    if (is(game->values, "hostname")) return number(game->values);
  }
  return 0;
}
