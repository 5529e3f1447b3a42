/*
 * Keeps the console's commands sorted by name, without regard to case, and turns a line into a
 * call of one of them. Add copies name, help and parameters into an entry of its own, and Match
 * tries the entries named by the line's first word in turn until one takes the remaining words.
 * The s_CNS_Call that Match fills owns the texts to which its arguments point, so it must outlive
 * their use and must not be copied in their place.
 */
#include "engine/console/commands.h"

#include <strings.h>

#include <algorithm>

#include "engine/console/words.h"

namespace {

bool ReadArgument(u32 kind, const std::string& text, t_CNS_arg* out) {
  if (kind == CNS_FLOAT) return FMT_ReadFloat(text.c_str(), &out->f);
  if (kind != CNS_TEXT) return FMT_ReadInt(text.c_str(), &out->i);
  out->s = text.c_str();
  return true;
}

}  // namespace

std::string CNS_FirstWord(const std::string& line) {
  const std::vector<s_Word> words = SplitWords(line);
  return words.empty() ? "" : words[0].text;
}

std::string s_CNS_Entry::Usage() const {
  if (!help.empty()) return name + " " + help;
  std::string text = name;
  for (const s_CNS_param& p : params) text += p.kind == CNS_TEXT ? " <text>" : " <number>";
  return text;
}

void c_CNS_Commands::Add(const s_CNS_command& command) {
  auto entry = std::make_unique<s_CNS_Entry>();
  entry->name = command.name;
  if (command.help) entry->help = command.help;
  if (command.param) entry->params.assign(command.param, command.param + command.count);
  entry->command = command;
  // The copied struct still points to the caller's name; from here on it points to the entry's
  // own.
  entry->command.name = entry->name.c_str();
  const auto after = [](const auto& a, const auto& b) { return strcasecmp(a->name.c_str(), b->name.c_str()) < 0; };
  entries.insert(std::upper_bound(entries.begin(), entries.end(), entry, after), std::move(entry));
}

// Ids repeat between tables, so everything that tells two commands apart is compared.
bool c_CNS_Commands::Remove(const s_CNS_command& command) {
  const auto same = [&](const std::unique_ptr<s_CNS_Entry>& e) {
    return e->command.id == command.id && e->command.callback == command.callback &&
           e->command.context == command.context && !strcasecmp(e->name.c_str(), command.name);
  };
  const auto found = std::find_if(entries.begin(), entries.end(), same);
  if (found == entries.end()) return false;
  entries.erase(found);
  return true;
}

std::vector<const s_CNS_Entry*> c_CNS_Commands::Named(const std::string& name) const {
  std::vector<const s_CNS_Entry*> found;
  for (const auto& entry : entries)
    if (!strcasecmp(entry->name.c_str(), name.c_str())) found.push_back(entry.get());
  return found;
}

const s_CNS_Entry* c_CNS_Commands::Match(const std::string& line, s_CNS_Call* call) const {
  const std::vector<s_Word> words = SplitWords(line);
  if (words.empty()) return nullptr;
  for (const s_CNS_Entry* entry : Named(words[0].text)) {
    const size_t wanted = entry->params.size(), given = words.size() - 1;
    const bool takes_rest = wanted && entry->params.back().kind == CNS_TEXT;
    if (given < wanted || (given > wanted && !takes_rest)) continue;

    call->texts.clear();
    for (size_t i = 0; i < wanted; i++) call->texts.push_back(words[i + 1].text);
    // The last text takes the rest of the line as it was typed: with one text parameter, "say well
    // done all" gives 3 words for 1 wanted, and the text becomes "well done all".
    if (given > wanted) call->texts.back() = line.substr(words[wanted].begin);
    bool fits = true;
    // All texts are in place by now; a later push_back could move them away from the pointers that
    // ReadArgument stores.
    for (size_t i = 0; i < wanted && fits; i++)
      fits = ReadArgument(entry->params[i].kind, call->texts[i], &call->arg[i]);
    if (!fits) continue;

    call->line = line;
    call->text = call->line.c_str();
    call->id = entry->command.id;
    call->count = static_cast<u32>(wanted);
    return entry;
  }
  return nullptr;
}

// One secret command of that name is enough to hide the words, even if the line fits another one
// or none.
std::string c_CNS_Commands::Shown(const std::string& line) const {
  const std::string name = CNS_FirstWord(line);
  for (const s_CNS_Entry* entry : Named(name))
    if (entry->Secret()) return name + " ***";
  return line;
}
