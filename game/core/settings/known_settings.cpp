/*
 * Answers the game's questions about settings by name. The prefix of the name picks one of the
 * live tables, and the table's first parameter gives the value, converted to the type asked for.
 * Where no table defines the setting, the default that the compile-time name carries from its row
 * is returned.
 */
#include "game/core/settings/known_settings.h"

static s_OPT_Table& FindLiveTable(std::string_view name) {
  if (name.starts_with("srv.")) return *g_OPT_MpSettings.Get(0);
  return name.starts_with("opt.gfx.") ? g_OPT_VideoSettings : g_OPT_GeneralSettings;
}

// A stored float is converted by a cast, so 0.7 read as i32 gives 0. A text is returned as a
// pointer into the parameter and holds until that text changes.
template <class T>
T s_OPT_Table::GetFirstValue(const s_OPT_NameOf<T>& setting) const {
  const s_OPT_Setting* const found = Find(setting.text);
  if (!found) return setting.otherwise;
  const s_OPT_Param& param = found->params[0];
  if constexpr (std::is_same_v<T, const char*>)
    return param.text.c_str();
  else
    return param.IsFloat() ? static_cast<T>(param.value.f) : static_cast<T>(param.value.i);
}
// The template's body is visible here alone; this makes the i32 version for callers in other
// files.
template i32 s_OPT_Table::GetFirstValue(const s_OPT_NameOf<i32>&) const;

s_OPT_Setting* OPT_Find(s_OPT_Name setting) { return FindLiveTable(setting.text).Find(setting.text); }
bool OPT_IsOn(s_OPT_NameOf<bool> setting) { return FindLiveTable(setting.text).GetFirstValue(setting); }
i32 OPT_GetInt(s_OPT_NameOf<i32> setting) { return FindLiveTable(setting.text).GetFirstValue(setting); }
float OPT_GetFloat(s_OPT_NameOf<float> setting) { return FindLiveTable(setting.text).GetFirstValue(setting); }
const char* OPT_GetText(s_OPT_NameOf<const char*> setting) {
  return FindLiveTable(setting.text).GetFirstValue(setting);
}

std::string OPT_WhyRefused(const s_OPT_Setting& setting) {
  const s_OPT_Row* const row = OPT_FindRow(setting.name);
  if (row == std::end(OPT_ROWS))
    return setting.name.starts_with("opt.") || setting.name.starts_with("srv.") ? "the game has no such setting" : "";
  // The row's default decides the type: bool, i32 and float all count as numbers.
  const bool is_text = std::holds_alternative<const char*>(row->otherwise);
  if ((setting.params[0].kind == OPT_TEXT) == is_text) return "";
  return is_text ? "it must be a text (str)" : "it must be a number";
}
