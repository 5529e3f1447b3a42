/*
 * Compares what a compiled script knows of records and functions with what the game offers now.
 * The declarations are parsed on first demand and kept in `known`, which depends on `api`; so
 * SCR_SetApi drops it, and references taken from it end there.
 */
#include "engine/script/api.h"

#include <algorithm>
#include <cstring>
#include <optional>

namespace {

struct s_Known {
  s_SCR_Records records;
  std::vector<s_SCR_View> changed_since_first;
};

s_SCR_Api api;
std::optional<s_Known> known;  // read when they are first asked for

const s_Known& Known() {
  if (!known) {
    known = {SCR_ReadRecords(api.records), {}};
    const s_SCR_Records first = SCR_ReadRecords(api.first_records);
    // Needs known->records, so it comes after the assignment above.
    known->changed_since_first = SCR_FindChanged(first.types, first.all, known->records);
  }
  return *known;
}

}  // namespace

void SCR_SetApi(const s_SCR_Api& offered) {
  api = offered;
  known.reset();
}

const s_SCR_Api& SCR_GetApi() { return api; }

bool SCR_FitsApi(const std::vector<u8>& file, s_SCR_Program* program) {
  return !SCR_ReadProgram(file.data(), file.size(), program) && program->list &&
         SCR_FindChangedRecords(*program).empty() && SCR_FindMissingFunctions(*program).empty();
}

std::vector<s_SCR_View> SCR_FindChangedRecords(const s_SCR_Program& program) {
  // Without a list the program can't be asked for its own forms, so it is taken to know the first
  // ones.
  if (!program.list) return Known().changed_since_first;
  return SCR_FindChanged(program.types, program.records, Known().records);
}

void SCR_ReadFirstForm(std::string_view name, const u8* bytes, u32 size, void* record, u32 record_size) {
  const std::vector<s_SCR_View>& changed = Known().changed_since_first;
  const auto view = std::ranges::find(changed, name, &s_SCR_View::name);
  if (view == changed.end()) {
    memcpy(record, bytes, std::min(size, record_size));
  } else if (size == view->script_size) {
    // A changed record of any other size is left untouched.
    view->ToGame(bytes, static_cast<u8*>(record));
  }
}

std::string SCR_FindMissingFunctions(const s_SCR_Program& program) {
  std::string missing;
  if (api.rows.empty()) return missing;  // functions are bound one by one
  for (const s_SCR_Import& import : program.imports) {
    const std::string_view sig = program.Name(import.sig);
    // The whole signature has to match, so a function whose parameters changed counts as missing
    // too, though only its name is reported.
    if (std::ranges::any_of(api.rows, [&](const s_SCR_Row& row) { return row.sig && row.sig == sig; })) continue;
    missing += (missing.empty() ? "" : ", ") + std::string(sig.substr(0, sig.find('(')));
  }
  return missing;
}
