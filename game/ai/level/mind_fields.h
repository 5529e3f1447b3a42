// Both directions of the AI's records in saved games, with the things that they point to.
#pragma once

#include <optional>

#include "engine/files/block_fields.h"
#include "game/ai/area.h"
#include "game/ai/hideout.h"
#include "game/ai/table.h"

struct s_GM_AiWriter : s_SAV_Writer {
  using s_SAV_Writer::Size;
  void Area(const s_GM_area& area) const { area.Save(*this); }
  void Hideout(const c_GM_Hideout* hideout) const { c_GM_Hideout::SaveRef(*this, hideout); }
  template <class T, u32 N>
  void Size(const t_GM_AiTable<T, N>& table) const {
    Value(table.count);
  }
  bool Flag(bool set) const {
    Value(u32{set});
    return set;
  }
};

struct s_GM_AiReader : s_SAV_Reader {
  using s_SAV_Reader::Size;
  void Area(s_GM_area& area) const { area.Load(*this); }
  void Hideout(c_GM_Hideout*& hideout) const { hideout = c_GM_Hideout::LoadRef(*this); }
  template <class T, u32 N>
  void Size(t_GM_AiTable<T, N>& table) const {
    table.count = Count(N);
  }
  bool Flag(bool) const { return Word() != 0; }
};

// A flag that says whether it follows.
template <class IO, class T>
bool AI_LayoutPresence(const IO& io, std::optional<T>& value) {
  const bool present = io.Flag(value.has_value());
  if (IO::reading) value = present ? std::optional<T>(std::in_place) : std::nullopt;
  return present;
}
