/*
 * Builds one setting from its group in a definitions file and moves its values between that
 * setting, values files, the console, the menu and the network stream. Define comes first: it
 * fills the parameters, names, flags and menu texts on which the other methods rely.
 * RegisterCommands then adds a command that sets the values and one that shows them, both leading
 * to the table's callback. Values come in through SetValues, ReadValues or ReadStream, which raise
 * `changed`, while limits and the format of a single value are left to s_OPT_Param.
 */
#include <algorithm>
#include <array>

#include "base/codepage.h"
#include "base/format.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/files/safe_file.h"
#include "game/core/settings/ini_text.h"
#include "game/core/settings/known_settings.h"
#include "game/core/settings/text_table.h"

namespace {

constexpr i32 LAST_TEXT_NUMBER = 19999;
constexpr u32 TEXT_CONSOLE_COMMAND = 599;
constexpr u32 CONSOLE_TEXT_SECRET = 7;

// A number of the text table, else the text itself.
void ReadMenuText(const s_COM_IFB* ini, const char* group, const char* key, u32* number, std::u16string* text) {
  std::string value;
  i32 n = 0;
  // A missing key leaves both outputs as they were; ReadMenuTexts relies on that to fall back to
  // the setting's name.
  if (!GAM_IniUtf8(ini, group, key, 0, &value)) return;
  FMT_ReadInt(value.c_str(), &n);
  // 1 to 19999 is a text number, so a value of 0 or 20000 is kept as literal text.
  if (n >= 1 && n <= LAST_TEXT_NUMBER)
    *number = static_cast<u32>(n);
  else
    *text = TXT_FromUtf8(value);
}

e_CNS_PARAM ConsoleKind(const s_OPT_Param& param) {
  if (param.IsFloat()) return CNS_FLOAT;
  if (param.kind == OPT_TEXT) return CNS_TEXT;
  return param.kind == OPT_COMBO || param.kind == OPT_CHECKBOX ? CNS_NUMBER2 : CNS_NUMBER;
}

std::string ChoicesHelp(const s_OPT_Param& param) {
  std::string help;
  for (size_t i = 0; i < param.choices.size(); i++)
    help += FMT_Text("%s%d:%s", i ? " " : "", static_cast<int>(i), TXT_ToUtf8(param.choices[i]));
  return help;
}

std::string ParamHelp(const s_OPT_Param& p) {
  // Each case opens the bracket and `end` closes it. A check-int that is off at 0 and runs from 1
  // to 30, with the help "seconds", gives "<INT 0:disabled 1-30 seconds>".
  const std::string end = (p.help.empty() ? "" : " " + p.help) + ">";
  switch (p.kind) {
    case OPT_FLOAT:
    case OPT_SLIDER_FLOAT:
      return FMT_Text("<FLT %2.2f-%2.2f", p.minimum.f, p.maximum.f) + end;
    case OPT_TEXT:
      return "<STR" + end;
    case OPT_COMBO:
      return "<INT " + ChoicesHelp(p) + end;
    case OPT_CHECKBOX:
      return "<INT 0:disable 1:enable" + end;
    case OPT_CHECK_INT:
      return FMT_Text("<INT %d:disabled %d-%d", p.disabled.i, p.minimum.i, p.maximum.i) + end;
    default:
      return FMT_Text("<INT %d-%d", p.minimum.i, p.maximum.i) + end;
  }
}

// Writes a value as people say it: yes and no in place of 1 and 0.
std::u16string FormatForMenu(const s_OPT_Param& p) {
  constexpr u32 TEXT_YES = 1000, TEXT_NO = 1001;
  if (p.kind == OPT_CHECKBOX) return WTXT_Get(p.value.i ? TEXT_YES : TEXT_NO);
  if (p.kind == OPT_CHECK_INT && p.value.i == p.disabled.i) return WTXT_Get(TEXT_NO);
  // The cast turns a negative index into a huge one, so a single comparison keeps both ends of the
  // list; an index outside it is shown as a plain number.
  if (p.kind == OPT_COMBO && static_cast<size_t>(p.value.i) < p.choices.size()) return p.choices[p.value.i];
  return TXT_WidenText(p.Format(false));
}

// The first files have a choice's number alone. It counts in these lists, which must never change.
struct s_FirstChoices {
  std::string_view setting;
  // Shorter lists leave null pointers at the end, which WithNameOfChoice takes for "no such
  // choice".
  std::array<const char*, 10> names;
};
constexpr s_FirstChoices FIRST_CHOICES[] = {
    {"opt.gfx.resolution",
     {"800x600", "1024x768", "1280x720", "1280x800", "1366x768", "1600x900", "1920x1080", "1920x1200", "2560x1080",
      "2560x1440"}},
    {"opt.gfx.editorletters", {"75 %", "100 %", "125 %", "150 %", "200 %"}},
    {"opt.gfx.ragdoll", {"Never", "Seldom", "Often", "Always"}},
    {"opt.gen.crosshaircolor", {"White", "Yellow", "Green", "Red", "Blue"}},
    {"opt.gen.screenshotformat", {"jpg", "bmp"}},
    {"opt.gen.mphudkills", {"All", "Own", "Off"}},
    {"opt.gen.mpcnskills", {"All", "Own", "Off"}},
};

// As today's files have it; anything else as it is.
std::string WithNameOfChoice(const std::string& setting, const std::string& value) {
  const auto row = std::ranges::find(FIRST_CHOICES, setting, &s_FirstChoices::setting);
  i32 number = 0;
  if (row == std::end(FIRST_CHOICES) || !FMT_ReadInt(value.c_str(), &number)) return value;
  // For opt.gfx.ragdoll "2" becomes "2 ; Often". "7" is inside the array but has a null name, and
  // "10" is past its end, so both stay as they are.
  const bool exists = number >= 0 && static_cast<size_t>(number) < row->names.size() && row->names[number];
  return exists ? FMT_Text("%d ; %s", number, row->names[number]) : value;
}

}  // namespace

// May return false with the setting half filled, so the caller has to drop it then, as
// s_OPT_Table::AddFromGroup does.
bool s_OPT_Setting::Define(const s_COM_IFB* ini, const char* group) {
  *this = {};
  if (!COM_IFB_GroupExists(ini, group)) return false;
  for (int i = 0;; i++) {
    const std::string key = FMT_Text("param%d", i);
    // Parameters are numbered from param0 without gaps: when param2 is missing, a param3 is never
    // looked at.
    if (!GAM_IniHas(ini, group, key.c_str())) break;
    if (params.emplace_back().Define(ini, group, key.c_str())) continue;
    COM_IFB_Complain(ini, group, key.c_str(), FMT_Text("unknown kind or too few values, [%s] is left out", group));
    return false;
  }
  if (params.empty()) return false;
  name = group;
  // Needs the parameters and the name in place, since the whole setting is judged here.
  if (const std::string why = OPT_WhyRefused(*this); !why.empty()) {
    COM_IFB_Complain(ini, group, "param0", FMT_Text("%s, [%s] is left out", why, group));
    return false;
  }
  std::string former;
  for (int i = 0; GAM_IniText(ini, group, "formerly", i, &former); i++) former_names.push_back(former);
  GAM_IniUtf8(ini, group, "helpset", 0, &set_help);
  GAM_IniUtf8(ini, group, "helpget", 0, &get_help);
  flags = (GAM_IniHas(ini, group, "admin") ? OPT_ADMIN : 0u) | (GAM_IniHas(ini, group, "static") ? OPT_STATIC : 0u) |
          (GAM_IniHas(ini, group, "secret") ? OPT_SECRET : 0u) | (GAM_IniHas(ini, group, "start") ? OPT_START : 0u);
  // Comes after the name and the flags, because the menu name may fall back to the one and the
  // hint depends on OPT_STATIC in the other.
  ReadMenuTexts(ini, group);
  return true;
}

void s_OPT_Setting::ReadMenuTexts(const s_COM_IFB* ini, const char* group) {
  ReadMenuText(ini, group, "menuname", &menu_name_text, &menu_name);
  if (!menu_name_text && menu_name.empty()) menu_name = TXT_WidenText(name);
  ReadMenuText(ini, group, "menuhint", &menu_hint_text, &menu_hint);
  if (flags & OPT_STATIC) return;

  // The hint also says how the console changes it.
  std::u16string hint = GetMenuHint();
  if (!hint.empty()) hint += hint.ends_with(u'.') ? u" " : u". ";
  // The hint becomes a fixed string here, so a number from the text table is resolved once, at
  // definition. "Sound volume" gets ". " before the console part, "Sound volume." just a space.
  menu_hint = hint + WTXT_Get(TEXT_CONSOLE_COMMAND) + u" " + TXT_WidenText(name);
  // With the number left in place, GetMenuHint would go on returning the table's text without the
  // console part.
  menu_hint_text = 0;
}

std::string s_OPT_Setting::SetCommandHelp() const {
  std::string help;
  for (const s_OPT_Param& param : params) help += (help.empty() ? "" : " ") + ParamHelp(param);
  const std::string meaning = set_help.empty() ? TXT_ToUtf8(GetMenuName()) : set_help;
  // Without a help text and a menu name of its own, the setting would be explained by its own
  // name; the " :: " part is dropped then.
  return meaning == name ? help : help + " :: " + meaning;
}

void s_OPT_Setting::RegisterCommands(s_OPT_Table* table, bool remove) {
  // Adding twice or removing what was never added does nothing, so callers may repeat either.
  if (!remove == !!has_commands) return;
  const auto apply = [&](const s_CNS_command& command) {
    remove ? CNS_DelCommand(&command) : CNS_AddCommand(&command);
  };
  // The commands carry the table's address, so the table must stay where it is for as long as they
  // are registered.
  const auto context = reinterpret_cast<uptr>(table);
  if (!(flags & OPT_STATIC)) {
    std::vector<s_CNS_param> kinds;
    for (const s_OPT_Param& param : params) kinds.push_back({ConsoleKind(param)});
    const std::string help = SetCommandHelp();
    // Ids are drawn when adding and kept in the setting; removal describes the command again with
    // the same id.
    if (!remove) set_command = ++table->last_command;
    apply({set_command, GAM_OPT_CommandCallback, context, name.c_str(), static_cast<u32>(kinds.size()), kinds.data(),
           help.c_str(), flags & OPT_SECRET ? u32{CNS_SECRET} : 0});
  }
  // Shares its name with the command above but takes no parameters. A static setting has this one
  // alone.
  const std::string help = ":: " + get_help;
  if (!remove) get_command = ++table->last_command;
  apply({get_command, GAM_OPT_CommandCallback, context, name.c_str(), 0, nullptr,
         get_help.empty() ? nullptr : help.c_str(), 0});
  has_commands = !remove;
}

const char16_t* s_OPT_Setting::GetMenuName() const {
  return menu_name_text ? WTXT_Get(menu_name_text) : menu_name.c_str();
}
const char16_t* s_OPT_Setting::GetMenuHint() const {
  return menu_hint_text ? WTXT_Get(menu_hint_text) : menu_hint.c_str();
}

// `out` needs room for as many values as there are parameters. The pointer in a text value belongs
// to this setting.
void s_OPT_Setting::GetValues(t_OPT_Value* out) const {
  for (const s_OPT_Param& param : params) *out++ = param.GetValue();
}

void s_OPT_Setting::SetValues(const t_OPT_Value* values) {
  // SetValue may bring a value into its limits, so what is stored can differ from what was passed;
  // ExplainChange tells the caller about it.
  for (s_OPT_Param& param : params) param.SetValue(*values++);
  changed = true;
}

bool s_OPT_Setting::IsCalled(const char* key) const {
  const auto is_key = [key](const std::string& called) { return COM_TXT_strings_same(called.c_str(), key); };
  return is_key(name) || std::ranges::any_of(former_names, is_key);
}

// The present name wins over former ones, and these are tried in the order of "formerly". The
// result points into this setting.
const std::string* s_OPT_Setting::FindNameIn(const s_COM_IFB* ini, const char* group) const {
  if (GAM_IniHas(ini, group, name.c_str())) return &name;
  const auto former =
      std::ranges::find_if(former_names, [&](const std::string& old) { return GAM_IniHas(ini, group, old.c_str()); });
  return former == former_names.end() ? nullptr : &*former;
}

bool s_OPT_Setting::ReadValues(const s_COM_IFB* ini, const char* group) {
  const std::string* const key = FindNameIn(ini, group);
  if (!key) return false;
  const int given = COM_IFB_GetGroupKeyNumParams(ini, group, key->c_str());
  // With a wrong number of values none is taken: the setting keeps what it had and `changed` is
  // not raised.
  if (given != static_cast<int>(params.size())) {
    COM_IFB_Complain(ini, group, key->c_str(), FMT_Text("%s takes %d value(s), not %d", *key, params.size(), given));
    return false;
  }
  std::string value;
  for (size_t i = 0; i < params.size(); i++) {
    GAM_IniUtf8<1000>(ini, group, key->c_str(), static_cast<int>(i), &value);
    // Looks up old choice numbers under the key that the file uses, which may be a former name.
    params[i].SetFromText(WithNameOfChoice(*key, value).c_str());
  }
  changed = true;
  return true;
}

bool s_OPT_Setting::IsKept() const {
  return std::ranges::all_of(params, [](const s_OPT_Param& param) { return param.IsKept(); });
}

void s_OPT_Setting::LimitChoices(u32 param, u32 count) {
  // A count of 0 leaves the list whole instead of emptying it.
  if (param >= params.size() || !count) return;
  s_OPT_Param& p = params[param];
  if (p.kind != OPT_COMBO || p.choices.size() <= count) return;
  p.choices.resize(count);
  // Sets the value once more so that it is checked against the shortened list.
  p.SetValue(p.value);
}

bool s_OPT_Setting::FormatLine(std::string* out, bool escape) const {
  // Leaves `out` untouched for a masked value, so callers must look at the result before they use
  // the text.
  if (IsMasked()) return false;
  *out = name + " = ";
  for (size_t i = 0; i < params.size(); i++) *out += (i ? ", " : "") + params[i].Format(escape);
  return true;
}

bool s_OPT_Setting::FormatMenuText(std::u16string* out) const {
  if (IsMasked()) return false;
  *out = std::u16string(GetMenuName()) + u": ";
  for (size_t i = 0; i < params.size(); i++) *out += (i ? u", " : u"") + FormatForMenu(params[i]);
  return true;
}

void s_OPT_Setting::WriteLine(FILE* file) const {
  std::string line = name + " =";
  for (size_t i = 0; i < params.size(); i++) line += (i ? ", " : " ") + params[i].FormatForFile();
  // Converted as a whole line, once all values are in it. Two values give "name = 1, 2", and none
  // gives "name =".
  line = TXT_AsUtf8(line + "\n");
  fwrite_safe(line.data(), static_cast<u32>(line.size()), file);
}

void s_OPT_Setting::PrintToConsole() const {
  if (IsMasked()) return CNS_AddTxt("%s", GAM_CNS_GetText(CONSOLE_TEXT_SECRET));
  std::string line = name + " =";
  for (const s_OPT_Param& param : params) line += " " + param.Format(false);
  CNS_AddTxt("%s", line);
}

std::string s_OPT_Setting::ExplainRange(const s_OPT_Param& param) const {
  return FMT_Text("%s takes %s; it is %s now", name, param.GetRange(), param.Format(false));
}

void s_OPT_Setting::WriteStream(s_GNT_BitStream* out, bool with_secrets) const {
  // Neither names nor a count go out, so ReadStream must meet the same parameters in the same
  // order.
  for (const s_OPT_Param& param : params) param.Write(out, with_secrets || !(flags & OPT_SECRET));
}

void s_OPT_Setting::ReadStream(s_GNT_BitStream* in) {
  changed = true;
  for (s_OPT_Param& param : params) param.Read(in);
}
