/*
 * Answers the frames of presence and statistics connections from one book of accounts. A presence
 * frame signs a player in, searches an e-mail or asks for a new account; such an account enters
 * the book at once, but its success is answered only by Confirm, after Save has succeeded. A
 * statistics connection must first prove the key; then its frames tie rows of a game to profiles
 * and collect values, until the final snapshot pays the points out and marks the book as changed.
 * Limits on tries and guesses are measured by `now`, which the caller has to keep current.
 */
#include "engine/online/service_accounts.h"

#include <algorithm>
#include <utility>

#include "engine/online/presence.h"
#include "engine/online/service_hosts.h"

namespace {

constexpr size_t GAMES_MOST = 200, ROWS_MOST = 4096, KEYS_MOST = 1024, TEXT_MOST = 256;
constexpr size_t SIZE_MOST = 3 << 20;  // of what is known of a game and all its players
constexpr size_t REQUEST_MOST = 1024;  // a player's, with texts that are kept
// Also the number of digests that FindGame computes at most before it takes a challenge for a
// foreign one.
constexpr int GAMES_OF_CONNECTION = 64;

// Stores a value and keeps `size` in step with the texts. Too long texts and new keys without room
// are dropped silently, so the caller can't tell.
void Set(std::map<std::string, std::string>* values, const std::string& key, const std::string& value, size_t* size) {
  constexpr size_t OF_VALUE = 128;    // besides its texts
  constexpr size_t NUMBER_MOST = 20;  // those that are known grow also when there is no more room
  // Judged before anything is added, so a new entry can still take the total past the limit.
  const bool is_full = *size > SIZE_MOST;
  if (key.size() > TEXT_MOST || value.size() > (is_full ? NUMBER_MOST : TEXT_MOST)) return;
  const auto known = values->find(key);
  // The difference may be negative: "100" replaced by "7" adds 1 - 3, which wraps in size_t, and
  // the sum still comes out 2 lower.
  if (known != values->end()) {
    *size += value.size() - known->second.size();
    known->second = value;
  } else if (values->size() < KEYS_MOST && !is_full) {
    *size += OF_VALUE + key.size() + value.size();
    // A new key of 4 letters with a value of 2 has been charged 128 + 4 + 2 = 134 above.
    values->emplace(key, value);
  }
}

// The digest covers the nonce of this session, so one made for another nonce doesn't fit. f[2] is
// not looked at.
bool KnowsKey(const s_GSL_Session& session, const t_GSU_Frame& f) {
  return f.size() == 4 && f[1] == GS_GAME_NAME && f[3] == GSU_MD5Text(GSU_ServiceKey() + session.nonce);
}

}  // namespace

// Refusals are told apart by address, as in TakeNewUser, so return pointers to the constants below
// and never to a copy.
struct s_GSL_Refusal {
  i32 code;
  const char* text;
};

namespace {

constexpr s_GSL_Refusal BAD_NICK{GSPR_BAD_NICK, "This account has no such nick"},
    BAD_EMAIL{GSPR_BAD_EMAIL, "This e-mail is not known"}, BAD_PASSWORD{GSPR_BAD_PASSWORD, "The password is wrong"},
    NEW_BAD_PASSWORD{GSPR_NEW_BAD_PASSWORD, "The password is wrong"},
    NEW_NICK_EXISTS{GSPR_NEW_NICK_EXISTS, "This profile exists already"},
    WRONG_KEY{GSPR_NO_SERVICE, "The \"key\" in your cfg/online.ini is not that of the service"},
    CLOSED{GSPR_NO_SERVICE, "The service takes new accounts only on its own machine"},
    TOO_MANY_GUESSES{GSPR_NO_SERVICE, "Too many wrong passwords: try again in a minute"},
    TOO_MANY_ACCOUNTS{GSPR_NO_SERVICE, "Too many new accounts from your address: try again in a minute"},
    FULL{GSPR_NO_SERVICE, "The service has no room for more accounts"},
    NOT_KEPT{GSPR_NO_SERVICE, "The service can't keep new accounts at the moment: try again later"};

// `number` is the asker's own and goes back unchanged, so that he can match the answer to his
// request. With a refusal `id` is ignored.
void Answer(s_GSL_Session* session, const std::string& number, const s_GSL_Refusal* refusal, i32 id) {
  if (refusal) return session->channel.Send({"err", number, std::to_string(refusal->code), refusal->text});
  session->channel.Send({"ok", number, std::to_string(id)});
}

}  // namespace

// Reaches the disk with the next Save, not here.
i32 c_GSL_Accounts::AddProfile(const std::string& email, const std::string& password, const std::string& nick,
                               i32 rank_points) {
  changed = true;
  return book.Add(email, password, nick, rank_points);
}

// --- what lasts

// At once: else its owner would learn too late that the file can't be written.
bool c_GSL_Accounts::Keep(const std::string& host_path, std::string* error) {
  return file.Take(host_path, error) && Write(error);
}

// Takes over what others have put into the file before writing, so that their changes are not
// overwritten. If the write fails because news came in between, it merges and tries again; a
// failure without news is final.
bool c_GSL_Accounts::Write(std::string* why) {
  const auto take_over = [this](const std::string& text) { return book.TakeOver(text); };
  for (;;) {
    if (file.HasNews() && !file.Read(take_over, why)) return false;
    if (file.Write(book.Write(), why)) return true;
    if (!file.HasNews()) return false;
  }
}

bool c_GSL_Accounts::Save() {
  // Without a file there is nothing to write, and that counts as success. After a failure each
  // call tries again, even if nothing has changed since.
  if (!file.IsTaken() || (!changed && !is_stuck && file.IsAsLeft())) return true;
  std::string why;
  const bool is_written = Write(&why);
  if (is_written) changed = false;
  // The exchange yields the earlier state. Equal values mean a turn: not stuck and now not
  // written, or stuck and now written. So `tell` is called once per turn and not at every failed
  // try.
  if (std::exchange(is_stuck, !is_written) == is_written && tell)
    tell(is_written ? "new accounts and points are taken again"
                    : why + ". New accounts and points are refused until that is mended");
  // Not the same as is_written: a failed write with no changes of our own still returns true.
  // Confirm therefore sets `changed` first.
  return !changed;
}

// --- who tries too often

double c_GSL_Patience::GetLeft(const s_Tries& t, u64 now) const {
  constexpr double FORGOTTEN = 10e6;  // microseconds
  // With 3 tries left over and 25 seconds gone, 3 - 2.5 = 0.5 remain. It never falls below zero,
  // so a long rest earns no extra tries.
  return std::max(t.left - (double)(now - t.last) / FORGOTTEN, 0.0);
}

// Only asks; the caller has to Count what really happened. With `most` 5, five counts at once
// leave 5, and 5 + 1 is too many; ten seconds later 4 + 1 is allowed again.
bool c_GSL_Patience::MayTry(const std::string& who, double most, u64 now) {
  const auto known = tries.find(who);
  return known == tries.end() || GetLeft(known->second, now) + 1 <= most;
}

void c_GSL_Patience::Count(const std::string& who, u64 now) {
  constexpr size_t MOST = 100000;
  // Names whose tries are all forgotten can go without effect. If that frees nothing, the next
  // line starts afresh, which keeps the map bounded.
  if (tries.size() >= MOST) std::erase_if(tries, [&](const auto& t) { return GetLeft(t.second, now) <= 0; });
  if (tries.size() >= MOST) tries.clear();
  s_Tries& t = tries[who];
  // A new entry has left 0, for which GetLeft gives 0, so its first count makes 1. The old values
  // are read before they are replaced.
  t = {GetLeft(t, now) + 1, now};
}

// Wrong guesses are counted under these names. An e-mail is whatever a stranger has sent: it must not pass for an
// address.
static std::string From(u32 ip) { return "from " + std::to_string(ip); }
// The leading space keeps the names apart: those of addresses begin with "from". Address 7 and a@b
// together make "from 7 of a@b".
static std::string Of(const std::string& email) { return " of " + email; }

bool c_GSL_Guesses::MayGuess(const std::string& email, u32 ip, u64 now) {
  constexpr double MOST_OF_BOTH = 10, MOST_OF_ACCOUNT = 20;
  // A pair that was right before is judged by its own count alone, so wrong guesses from
  // elsewhere, or for other accounts from the same address, can't use up its tries.
  if (trusted.contains({email, ip})) return wrong.MayTry(From(ip) + Of(email), MOST_OF_BOTH, now);
  return wrong.MayTry(From(ip), most_of_address, now) && wrong.MayTry(Of(email), MOST_OF_ACCOUNT, now);
}

void c_GSL_Guesses::OnGuess(const std::string& email, u32 ip, bool right, u64 now) {
  constexpr size_t MOST_TRUSTED = 100000;
  // When the set is full, further pairs simply stay under the ordinary limits.
  if (right && trusted.size() < MOST_TRUSTED) trusted.insert({email, ip});
  if (right) return;
  // The pair is counted too, though MayGuess reads it only for trusted ones: wrong guesses made
  // before the first right one still weigh afterwards.
  for (const std::string& who : {From(ip), Of(email), From(ip) + Of(email)}) wrong.Count(who, now);
}

// --- presence

// Earlier games cover a password without a word of their key: with another one it becomes anything but letters.
static bool IsTyped(const std::string& password) {
  // An empty password passes as well.
  return std::ranges::all_of(password, [](char c) { return c >= ' ' && c <= '~'; });
}

// A new account for a known e-mail needs its password, so asking for one can be a guess.
const s_GSL_Refusal* c_GSL_Accounts::TakeNewUser(s_GSL_Session* session, const t_GSU_Frame& f) {
  // The order of the checks matters: the limits come before NewUser, which compares passwords.
  // Only accounts that were made count towards this limit, and this machine is exempt from it.
  constexpr double MOST_MADE = 5;
  const std::string address = std::to_string(session->ip), &email = f[2];
  std::string password = f[4];
  const bool is_covered = f[0] == "newcovered";
  if (is_covered) {  // any byte, also the one that ends texts
    // The frame was split at zero bytes, which a covered password may contain, so the pieces are
    // joined with them again: "ab" and "c" become the four bytes ab, 0, c.
    for (size_t i = 5; i < f.size(); i++) password += '\0' + f[i];
    password = GSU_Cover(password, session->nonce);
  }
  if (!session->of_this_machine && !is_open) return &CLOSED;
  // What the client showed by its "hello" decides. Without one, a covered password must come out
  // as typed text, and an uncovered one is accepted only from this machine.
  if (!session->knows_key.value_or(is_covered ? IsTyped(password) : session->of_this_machine)) return &WRONG_KEY;
  if (!session->of_this_machine && !made.MayTry(address, MOST_MADE, now)) return &TOO_MANY_ACCOUNTS;
  if (!of_players.MayGuess(email, session->ip, now)) return &TOO_MANY_GUESSES;
  i32 id = 0;
  const s_GSL_Refusal* const refusal = NewUser(email, password, f[3], &id);
  // Only a wrong password is a wrong guess here; a nick that exists or a bad e-mail costs nothing.
  if (refusal == &NEW_BAD_PASSWORD) of_players.OnGuess(email, session->ip, false, now);
  if (refusal) return refusal;
  made.Count(address, now);
  // Null means no answer yet: TakePresence stays silent and Confirm answers under this number.
  session->unconfirmed.push_back({f[1], id});
  return nullptr;
}

// A known e-mail with its right password gets a further profile under the new nick. `id` is set
// only on success.
const s_GSL_Refusal* c_GSL_Accounts::NewUser(const std::string& email, const std::string& password,
                                             const std::string& nick, i32* id) {
  if (!GSL_IsEmail(email)) return &BAD_EMAIL;
  const c_GSL_Book::s_Account* const known = book.FindAccount(email);
  // Before the nick, so that only who knows the password learns which nicks the account has.
  if (known && known->password != password) return &NEW_BAD_PASSWORD;
  if (nick.empty() || book.Find(email, nick)) return &NEW_NICK_EXISTS;
  if (book.IsFull()) return &FULL;
  *id = book.Add(email, password, nick, 0);
  return nullptr;
}

// What was confirmed is on the disk, whatever becomes of the service.
void c_GSL_Accounts::Confirm(const std::vector<std::unique_ptr<s_GSL_Session>>& sessions) {
  // While the file is being edited the requests stay in their sessions, and a later call answers
  // them.
  if (std::ranges::all_of(sessions, [](const auto& s) { return s->unconfirmed.empty(); }) || IsBeingEdited()) return;
  // Forces Save to write, so that its result speaks for the new accounts. The old flag is kept for
  // the case that it fails.
  const bool had_changed = std::exchange(changed, true), is_saved = Save();
  // The new accounts are removed below, so only earlier changes, such as points, still wait to be
  // written.
  if (!is_saved) changed = had_changed;
  for (const auto& s : sessions)
    for (const auto& [number, id] : std::exchange(s->unconfirmed, {})) {
      // Taken back, so that the same request can succeed later instead of meeting a nick that
      // exists.
      if (!is_saved) book.Remove(id);
      Answer(s.get(), number, is_saved ? nullptr : &NOT_KEPT, id);
    }
}

const s_GSL_Refusal* c_GSL_Accounts::TakeLogin(s_GSL_Session* session, const t_GSU_Frame& f, i32* id) {
  if (!of_players.MayGuess(f[2], session->ip, now)) return &TOO_MANY_GUESSES;
  const s_GSL_Refusal* const refusal = Login(f[2], f[3], f[4], session->nonce, id);
  // Every refusal counts as a wrong guess, also an unknown e-mail or nick.
  of_players.OnGuess(f[2], session->ip, !refusal, now);
  // Once set it stays: a later failed sign-in on the same connection doesn't undo it.
  session->greeted |= !refusal;
  return refusal;
}

const s_GSL_Refusal* c_GSL_Accounts::Login(const std::string& email, const std::string& nick, const std::string& digest,
                                           const std::string& nonce, i32* id) const {
  const c_GSL_Book::s_Account* const account = book.FindAccount(email);
  if (!account) return &BAD_EMAIL;
  // The client sends the MD5 of password and nonce, so the book has to hold the password itself to
  // compare.
  if (digest != GSU_MD5Text(account->password + nonce)) return &BAD_PASSWORD;
  const s_Profile* const profile = book.Find(email, nick);
  if (!profile) return &BAD_NICK;
  *id = profile->id;
  return nullptr;
}

void c_GSL_Accounts::TakePresence(s_GSL_Session* session, const t_GSU_Frame& f) {
  size_t size = 0;
  // Each text counts one more for its separator: "find", "3", "a@b" make 5 + 2 + 4 = 11.
  for (const std::string& text : f) size += text.size() + 1;
  // Frames dropped here get no answer. The check also makes f[0] to f[2] valid below.
  if (f.size() < 3 || size > REQUEST_MOST) return;
  if (f[0] == "hello") {
    session->knows_key = KnowsKey(*session, f);
  } else if (f[0] == "login" && f.size() == 5) {
    i32 id = 0;
    const s_GSL_Refusal* const refusal = TakeLogin(session, f, &id);
    Answer(session, f[1], refusal, id);
  } else if ((f[0] == "new" && f.size() == 5) || (f[0] == "newcovered" && f.size() >= 5)) {
    if (const s_GSL_Refusal* const refusal = TakeNewUser(session, f)) Answer(session, f[1], refusal, 0);
  } else if (f[0] == "find") {
    // An unknown e-mail gives no match, only the "done" that ends every search.
    if (const c_GSL_Book::s_Account* const account = book.FindAccount(f[2]))
      for (const i32 id : account->profiles)
        session->channel.Send({"match", f[1], std::to_string(id), book.Find(id)->nick, f[2]});
    session->channel.Send({"done", f[1]});
  }
}

// --- statistics

// Games are known by challenges that belong to their connection: an answer that a player gave to another server is
// worth nothing here.
c_GSL_Accounts::s_Game* c_GSL_Accounts::FindGame(const s_GSL_Session& session, const std::string& challenge) {
  // From the newest back, as frames mostly concern the game being played.
  const auto known =
      std::find_if(games.rbegin(), games.rend(), [&](const s_Game& g) { return g.challenge == challenge; });
  // The challenges of a connection are the digests of its nonce followed by 1 to 64. One that is
  // none of them is refused even if another connection has such a game.
  int number = 1;
  while (number <= GAMES_OF_CONNECTION && GSU_MD5Text(session.nonce + std::to_string(number)) != challenge) number++;
  if (number > GAMES_OF_CONNECTION) return nullptr;
  if (known != games.rend()) return &*known;
  // Removes a game, so a pointer from an earlier FindGame must not be used after this call.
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
  // Pairs compare the address count first. With 3 games from one address and 2 from another, the
  // first loses one, from its busiest connection. Among equals max_element takes the first, which
  // is the oldest, as games are added at the back.
  games.erase(std::ranges::max_element(games, {}, [&](const s_Game& g) {
    return std::pair{of_address[g.ip], of_connection[g.connection]};
  }));
}

bool c_GSL_Accounts::TakeStatistics(s_GSL_Session* session, const t_GSU_Frame& f) {
  if (!session->greeted) {
    session->greeted = f[0] == "hello" && KnowsKey(*session, f);
    if (session->greeted) session->channel.Send({"ok"});
    // Any first frame but a right "hello" closes the connection.
    return session->greeted;
  }
  if (f[0] == "auth" && f.size() == 5) TakeAuth(session, f);
  if (f[0] == "snap" && f.size() >= 3) TakeSnapshot(session, f);
  if (f[0] == "get" && f.size() == 4) {
    const s_Profile* const p = book.Find((i32)GSU_Number(f[2]));
    // Points are shown only for profiles that TakeAuth has proven on this connection. Otherwise
    // the answer still comes, but empty.
    const bool known = p && f[3] == "rankpoints" && session->proven.contains(p->id);
    session->channel.Send({"data", f[1], known ? "\\rankpoints\\" + std::to_string(p->rank_points) : ""});
  }
  return true;
}

// The frame holds challenge, row, profile and the MD5 of password and challenge. It is never
// answered; failure shows only in that the row earns nothing.
void c_GSL_Accounts::TakeAuth(s_GSL_Session* session, const t_GSU_Frame& f) {
  const s_Profile* const profile = book.Find((i32)GSU_Number(f[3]));
  s_Game* game = FindGame(*session, f[1]);
  if (!game || !profile || !of_servers.MayGuess(profile->email, session->ip, now)) return;
  const bool right = f[4] == GSU_MD5Text(book.FindAccount(profile->email)->password + f[1]);
  of_servers.OnGuess(profile->email, session->ip, right, now);
  if (!right) return;
  const i64 row = GSU_Number(f[2]);
  // A full game takes no further rows, but a known row can still change its player.
  if (game->rows.size() >= ROWS_MOST && !game->rows.count(row)) return;
  game->rows[row].profile = profile->id;
  session->proven.insert(profile->id);
}

void c_GSL_Accounts::TakeSnapshot(s_GSL_Session* session, const t_GSU_Frame& f) {
  s_Game* game = FindGame(*session, f[1]);
  // A finished game takes no more values, so its points can't be paid twice.
  if (!game || game->final) return;
  // Entries are "g", key, value or "p", row, key, value. After the 3 leading texts one of each
  // moves i from 3 to 6 to 10.
  for (size_t i = 3; i < f.size();) {
    if (f[i] == "g" && i + 2 < f.size()) {
      Set(&game->values, f[i + 1], f[i + 2], &game->size);
      i += 3;
    } else if (f[i] == "p" && i + 3 < f.size()) {
      const i64 row = GSU_Number(f[i + 1]);
      // Without room for the row its entry is skipped and reading goes on.
      if (game->rows.size() < ROWS_MOST || game->rows.count(row))
        Set(&game->rows[row].values, f[i + 2], f[i + 3], &game->size);
      i += 4;
    } else {
      // An unknown or cut-off entry ends the reading. Earlier values stay, but the game is not
      // finished, even if the frame is marked as final.
      return;
    }
  }
  if (f[2] == "1") Finish(game);
}

void c_GSL_Accounts::Finish(s_Game* game) {
  game->final = true;
  final_games++;
  for (auto& [number, row] : game->rows) {
    // Rows for which no player has proven himself earn nothing.
    if (!book.Find(row.profile)) continue;
    book.Earn(row.profile, GSU_Number(row.values["rankpoints"]));
    changed = true;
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
  // The newest game wins, and in it rows come before the host name. The first match decides: if it
  // lacks the key the result is 0, and older games are not asked.
  for (auto game = games.rbegin(); game != games.rend(); game++) {
    for (auto row = game->rows.rbegin(); row != game->rows.rend(); row++) {
      if (is(row->second.values, "name")) return number(row->second.values);
    }
    if (is(game->values, "hostname")) return number(game->values);
  }
  return 0;
}
