/*
 * Keeps accounts by e-mail and profiles by number in step, writes them as a numbered text and
 * takes an edited text back. Profiles remember in `made` and `earned` which text was the first to
 * show them and their points. TakeOver compares these with the number of the edited text: what is
 * younger survives, the rest follows the text. It fills a second book and moves it in at the end,
 * so a refused text changes nothing.
 */
#include "engine/online/accounts_book.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <set>
#include <sstream>
#include <utility>

#include "base/format.h"
#include "engine/core/utf8.h"

namespace {

constexpr size_t PROFILES_MOST = 100000;
constexpr i64 POINTS_MOST = 0x7FFFFFFF;  // what a game can read
// Larger numbers in a text are dropped, which keeps last_id + 1 far from overflowing.
constexpr i32 NUMBER_MOST = 1'000'000'000;
constexpr char LAST_LINE[] = "# Text ";

// Characters that could end a line or a word, or begin a comment, are written as their numbers.
std::string Escape(const std::string& text) {
  std::string out;
  for (const char c : text) {
    if ((u8)c > ' ' && c != '%' && c != '#' && c != 127)
      out += c;
    else
      out += FMT_Text("%%%02X", (u8)c);
  }
  // An empty text needs a word of its own, or the words after it would move up one place. No other
  // text gives a lone %, since % itself becomes %25.
  return out.empty() ? "%" : out;
}

// Any other % stands for itself: whoever types a password there knows nothing of this.
std::string Unescape(const std::string& text) {
  if (text == "%") return "";
  std::string out;
  for (size_t i = 0; i < text.size(); i++) {
    if (text[i] == '%' && i + 2 < text.size() && std::isxdigit((u8)text[i + 1]) && std::isxdigit((u8)text[i + 2])) {
      out += (char)std::strtoul(text.substr(i + 1, 2).c_str(), nullptr, 16);
      i += 2;
    } else {
      out += text[i];
    }
  }
  return out;
}

}  // namespace

bool GSL_IsEmail(const std::string& text) {
  const size_t at = text.find('@');
  return at != std::string::npos && at > 0 && at + 1 < text.size() && text.find('@', at + 1) == std::string::npos &&
         std::all_of(text.begin(), text.end(), [](char c) { return (u8)c > ' ' && c != '\\'; });
}

const c_GSL_Book::s_Account* c_GSL_Book::FindAccount(const std::string& email) const {
  const auto found = accounts.find(email);
  return found == accounts.end() ? nullptr : &found->second;
}

const c_GSL_Book::s_Profile* c_GSL_Book::Find(i32 id) const {
  const auto found = profiles.find(id);
  return found == profiles.end() ? nullptr : &found->second;
}

const c_GSL_Book::s_Profile* c_GSL_Book::Find(const std::string& email, const std::string& nick) const {
  const s_Account* const account = FindAccount(email);
  if (!account) return nullptr;
  for (const i32 id : account->profiles)
    if (profiles.at(id).nick == nick) return &profiles.at(id);
  return nullptr;
}

bool c_GSL_Book::IsFull() const { return profiles.size() >= PROFILES_MOST; }

// Links a profile into both maps. Its number must be new: emplace would skip a second one while
// the account listed it twice. An account that exists already keeps its password.
void c_GSL_Book::Insert(const s_Profile& profile, const std::string& password) {
  accounts.try_emplace(profile.email, s_Account{password}).first->second.profiles.push_back(profile.id);
  profiles.emplace(profile.id, profile);
  last_id = std::max(last_id, profile.id);
}

i32 c_GSL_Book::Add(const std::string& email, const std::string& password, const std::string& nick, i64 points) {
  Insert({last_id + 1, email, nick, points, number + 1, number + 1}, password);
  return last_id;
}

void c_GSL_Book::Remove(i32 id) {
  const auto profile = profiles.find(id);
  if (profile == profiles.end()) return;
  const auto account = accounts.find(profile->second.email);
  std::erase(account->second.profiles, id);
  if (account->second.profiles.empty()) accounts.erase(account);
  profiles.erase(profile);
}

void c_GSL_Book::Earn(i32 id, i64 points) {
  s_Profile& profile = profiles.at(id);
  // Points only grow, up to POINTS_MOST: with 10 left below it, earning 25 adds 10, and a negative
  // amount adds nothing.
  profile.rank_points += std::clamp<i64>(points, 0, POINTS_MOST - profile.rank_points);
  profile.earned = number + 1;
}

std::string c_GSL_Book::Write() {
  std::string text = "# e-mail, nick, password, points, number: for nobody else to read\n";
  for (const auto& [id, p] : profiles)
    text += Escape(p.email) + " " + Escape(p.nick) + " " + Escape(accounts.at(p.email).password) + " " +
            std::to_string(p.rank_points) + " " + std::to_string(id) + "\n";
  return text + LAST_LINE + std::to_string(++number) + ". Where this line is missing, nobody is removed\n";
}

namespace {

struct s_Line {
  int number;
  c_GSL_Book::s_Profile profile{};
  std::string password{};
};

// Before profiles had numbers they were known by their places.
bool Read(const std::string& text, s_Line* out) {
  std::istringstream words(text);
  std::string email, nick, password, rest;
  i64 points = 0;
  i32 id = 0;
  if (!(words >> email >> nick >> password >> points) || points < 0) return false;
  // The number may be missing, which leaves id 0. A number below 1 or a sixth word makes the line
  // wrong; a carriage return at the end is mere white space.
  if (!(words >> std::ws).eof() && (!(words >> id) || id < 1 || words >> rest)) return false;
  out->profile = {id, Unescape(email), Unescape(nick), std::min(points, POINTS_MOST)};
  out->password = Unescape(password);
  return GSL_IsEmail(out->profile.email);
}

// Answers the number of a line that is no account, else 0. Without its last line the text is as old as can be.
int ReadLines(const std::string& text, std::vector<s_Line>* out, u32* text_number) {
  std::istringstream in{std::string(TXT_SkipMark(text))};
  int count = 0;
  for (std::string line; std::getline(in, line);) {
    count++;
    if (line.starts_with(LAST_LINE))
      *text_number = (u32)std::strtoul(line.c_str() + sizeof(LAST_LINE) - 1, nullptr, 10);
    if (line[0] == '#' || std::ranges::all_of(line, [](u8 c) { return std::isspace(c); })) continue;
    if (!Read(line, &out->emplace_back(s_Line{count}))) return count;
  }
  return 0;
}

}  // namespace

int c_GSL_Book::TakeOver(const std::string& text) {
  std::vector<s_Line> lines;
  u32 seen = 0;
  if (const int wrong = ReadLines(text, &lines, &seen)) return wrong;

  c_GSL_Book theirs;
  theirs.number = std::max(number, seen);
  theirs.last_id = last_id;
  // 0 counts as taken from the start, so a new line without a number gets a fresh one.
  std::set<i32> taken{0};
  // A pass of its own, so that the numbers of known profiles are reserved before a new line
  // further up can claim one.
  for (s_Line& l : lines) {
    s_Profile& p = l.profile;
    if (p.id > NUMBER_MOST) p.id = 0;
    theirs.last_id = std::max(theirs.last_id, p.id);
    // Whoever is known keeps his number, whatever has become of a copy of his line.
    if (const s_Profile* const known = Find(p.email, p.nick)) taken.insert(p.id = known->id);
  }
  for (s_Line& l : lines) {
    s_Profile& p = l.profile;
    if (theirs.Find(p.email, p.nick)) return -l.number;
    if (theirs.IsFull()) return l.number;
    const s_Profile* const holder = Find(p.id);
    const bool is_unseen = holder && holder->made > seen;  // he could not know that the number was taken
    // A changed e-mail or nick with an old number is a rename and keeps it. If the old line is
    // still there too, or the number was given out after the edited text, the new line gets the
    // next free one.
    if (!Find(p.email, p.nick) && (is_unseen || !taken.insert(p.id).second)) p.id = theirs.last_id + 1;
    p.made = p.earned = std::max(seen, 1u);
    theirs.Insert(p, l.password);
    const s_Account* const before = FindAccount(p.email);
    // Insert kept the password of the account's first line. Where only one line was changed, the
    // change wins: with `a` before, lines `a` and `b` give `b` in either order.
    if (before && before->password != l.password) theirs.accounts.at(p.email).password = l.password;
  }
  AddUnseen(seen, &theirs);
  *this = std::move(theirs);
  return 0;
}

// A profile that the edited text lacks was removed by its editor if he could see it, else it is
// added again. A text without its number gives `seen` 0, and as `made` is at least 1, nobody goes.
void c_GSL_Book::AddUnseen(u32 seen, c_GSL_Book* theirs) const {
  for (const auto& [id, mine] : profiles) {
    const auto found = theirs->profiles.find(id);
    if (found != theirs->profiles.end()) {
      found->second.made = mine.made;
      // Points earned after the edited text was written beat those in it: with `seen` 4 and
      // `earned` 5 they stay.
      if (mine.earned > seen) found->second.rank_points = mine.rank_points;
      found->second.earned = mine.earned;
    } else if (mine.made > seen && !theirs->Find(mine.email, mine.nick)) {
      theirs->Insert(mine, accounts.at(mine.email).password);
    }
  }
}
