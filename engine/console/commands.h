// The console's list of commands and how a typed line becomes a call.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/console/console.h"

struct s_CNS_Entry {  // a command with its own texts
  s_CNS_command command;
  std::string name, help;
  std::vector<s_CNS_param> params;

  bool Hidden() const { return command.flags & CNS_HIDDEN; }
  bool Secret() const { return command.flags & CNS_SECRET; }
  std::string Usage() const;
};

// An executed command with the texts that it points to.
struct s_CNS_Call : s_CNS_exec {
  std::string line;
  std::vector<std::string> texts;
};

class c_CNS_Commands {
 public:
  void Add(const s_CNS_command& command);
  bool Remove(const s_CNS_command& command);
  void Clear() { entries.clear(); }

  // Alphabetical; equal names in the order of their adding.
  const std::vector<std::unique_ptr<s_CNS_Entry>>& All() const { return entries; }
  std::vector<const s_CNS_Entry*> Named(const std::string& name) const;

  // The first command with that name whose parameters take the line's words; null: none does.
  const s_CNS_Entry* Match(const std::string& line, s_CNS_Call* call) const;

  // The line as it may be shown and kept.
  std::string Shown(const std::string& line) const;

 private:
  std::vector<std::unique_ptr<s_CNS_Entry>> entries;
};

std::string CNS_FirstWord(const std::string& line);
