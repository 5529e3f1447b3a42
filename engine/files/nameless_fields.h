// Saved games from before fields had names: there they follow each other, in the order in which they are read. A list
// says what such games hold, so that whatever has come since is not looked for.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/types.h"

// Lines of "above/record: field field ...", several records for the same fields. What may have grown since says how
// much of it there was: "field:12" bytes, "list*3" entries.
class c_SAV_NamelessFields {
 public:
  struct s_Held {
    u32 bytes = 0, entries = 0;  // 0: as many as are read now
  };
  explicit c_SAV_NamelessFields(std::string_view list);
  const s_Held* Find(const std::string& record, std::string_view field) const;  // null: it is not there

 private:
  std::unordered_map<std::string, s_Held> held;
};

struct s_SAV_Nameless {
  const c_SAV_NamelessFields* fields = nullptr;
  std::string record;        // that is being read, with the name of the one above it
  std::optional<u32> count;  // of the next list, where it does not stand right before it
  u32 entries = 0;           // of the list that is being read, see s_Held
};
