// Both directions of the AI's records in saved games, with the things that they point to.
#pragma once

#include <optional>

#include "engine/files/block_fields.h"
#include "game/ai/area.h"
#include "game/ai/hideout.h"
#include "game/ai/table.h"

struct s_GM_AiWriter : s_SAV_Writer {
  void Area(c_SAV_Names name, const s_GM_area& area) const {
    Record(name, [&] { area.Save(*this); });
  }
  void Hideout(c_SAV_Names name, const c_GM_Hideout* hideout) const {
    Field(name, [&] { c_GM_Hideout::SaveRef(*this, hideout); });
  }
};

struct s_GM_AiReader : s_SAV_Reader {
  void Area(c_SAV_Names name, s_GM_area& area) const {
    Record(name, [&] { area.Load(*this); });
  }
  void Hideout(c_SAV_Names name, c_GM_Hideout*& hideout) const {
    Field(name, [&] { hideout = c_GM_Hideout::LoadRef(*this); });
  }
};

// A flag that says whether it follows.
template <class IO, class T>
bool AI_LayoutPresence(const IO& io, c_SAV_Names name, std::optional<T>& value) {
  bool present = value.has_value();
  io(name, present);
  if (IO::reading) value = present ? std::optional<T>(std::in_place) : std::nullopt;
  return present;
}
