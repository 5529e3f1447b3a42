/*
 * Holds one parameter of a setting through its whole life: defined from an ini line, changed from
 * words or texts, written back to a file and sent over the network. The kind, set by Define,
 * decides which member counts, the text or the 32-bit value. Changes of a number go through
 * SetValue, which clamps them, so other methods can rely on a value within its limits. Write and
 * Read must agree on the width of each kind, since the stream itself carries no kind.
 */
#include <algorithm>

#include "base/codepage.h"
#include "engine/core/texts.h"
#include "game/core/bit_stream.h"
#include "game/core/settings/ini_text.h"
#include "game/core/settings/settings.h"

namespace {

constexpr char MASK[] = "\nSeC\n";  // stands for a secret text on machines that must not know it
constexpr u32 STREAM_TEXT = 1024, CHOICE_BITS = 8;
constexpr std::string_view CHOICE_MARK = " ; ";

// How a definition names a kind, and which numbers follow the keyword.
using t_Field = t_OPT_Value s_OPT_Param::*;
// The fields stand in the order of the numbers in the file, and a null ends them. With "checkint,
// -1, 5, 60, 10" the disabled value is -1, the limits are 5 and 60, and it starts at 10.
constexpr struct {
  const char* keyword;
  e_OPT_ParamKind kind;
  t_Field numbers[4];
} KINDS[] = {
    {"int", OPT_INT, {&s_OPT_Param::minimum, &s_OPT_Param::maximum, &s_OPT_Param::initial}},
    {"float", OPT_FLOAT, {&s_OPT_Param::minimum, &s_OPT_Param::maximum, &s_OPT_Param::initial}},
    {"str", OPT_TEXT, {}},
    {"combo", OPT_COMBO, {}},
    {"checkbox", OPT_CHECKBOX, {&s_OPT_Param::initial}},
    {"checkint",
     OPT_CHECK_INT,
     {&s_OPT_Param::disabled, &s_OPT_Param::minimum, &s_OPT_Param::maximum, &s_OPT_Param::initial}},
    {"sliderint", OPT_SLIDER_INT, {&s_OPT_Param::minimum, &s_OPT_Param::maximum, &s_OPT_Param::initial}},
    {"sliderfl", OPT_SLIDER_FLOAT, {&s_OPT_Param::minimum, &s_OPT_Param::maximum, &s_OPT_Param::initial}},
};

bool ReadNumber(bool is_float, const char* text, t_OPT_Value* out) {
  *out = {};
  return is_float ? FMT_ReadFloat(text, &out->f) : FMT_ReadInt(text, &out->i);
}
t_OPT_Value ReadNumber(bool is_float, const char* text) {
  t_OPT_Value value;
  ReadNumber(is_float, text, &value);
  return value;
}

// "#123" is a number of the text table.
std::u16string ReadChoice(const std::string& text) {
  // A lone "#" is too short to be a number and stays a text.
  i32 number = 0;
  if (text.size() > 1 && text[0] == '#' && FMT_ReadInt(text.c_str() + 1, &number))
    return WTXT_Get(static_cast<u32>(number));
  return TXT_FromUtf8(text);
}

template <class T>
T Limit(T v, T minimum, T maximum) {
  if (!(v >= minimum)) return minimum;  // also what is no number
  return v > maximum ? maximum : v;
}

}  // namespace

// Everything is reset first, so a false return leaves a parameter that is empty or half filled,
// not the former one. It fails on an unknown keyword, a missing number or text, or a combo with
// fewer than two choices.
bool s_OPT_Param::Define(const s_COM_IFB* ini, const char* group, const char* key) {
  std::string keyword, text_value;
  *this = {};
  if (!GAM_IniText(ini, group, key, 0, &keyword)) return false;
  const auto found = std::find_if(std::begin(KINDS), std::end(KINDS), [&](auto& k) { return keyword == k.keyword; });
  if (found == std::end(KINDS)) return false;
  kind = found->kind;
  GAM_IniUtf8(ini, group, (std::string(key) + "help").c_str(), 0, &help);

  for (int i = 0; i < 4 && found->numbers[i]; i++) {
    if (!GAM_IniText(ini, group, key, i + 1, &text_value)) return false;
    this->*found->numbers[i] = ReadNumber(IsFloat(), text_value.c_str());
  }
  if (kind == OPT_TEXT) {
    if (!GAM_IniText(ini, group, key, 1, &initial_text)) return false;
    text = initial_text;
  }
  if (kind == OPT_COMBO) {
    // The keyword and the initial index aren't choices. "combo, Off, Low, High, 1" has 5
    // parameters, hence 3 choices at 1 to 3, and the index stands at 4.
    const int count = COM_IFB_GetGroupKeyNumParams(ini, group, key) - 2;
    if (count < 2) return false;
    for (int i = 0; i < count; i++) {
      GAM_IniUtf8<127>(ini, group, key, i + 1, &text_value);
      choices.push_back(ReadChoice(text_value));
    }
    GAM_IniText(ini, group, key, count + 1, &text_value);
    initial = ReadNumber(false, text_value.c_str());
  }
  // Goes through SetValue so that an initial value outside its own limits is clamped too.
  if (kind != OPT_TEXT) SetValue(initial);
  return true;
}

// For a text the pointer leads into this parameter and holds until the text changes.
t_OPT_Value s_OPT_Param::GetValue() const {
  t_OPT_Value v = value;
  if (kind == OPT_TEXT) v.s = text.c_str();
  return v;
}

void s_OPT_Param::SetValue(t_OPT_Value v) {
  if (kind == OPT_TEXT) {
    text = std::string(v.s ? v.s : "");  // the new text may be the old one
    return;
  }
  value = {};
  // Copying u carries all 32 bits over, whether they are an integer or a float.
  value.u = v.u;
  Clamp();
}

// "2 ; NAME". Where several have that name, the number says which.
bool s_OPT_Param::FindNamedChoice(std::string_view text, t_OPT_Value* out) const {
  // The number counts if the choice at that index bears the name; otherwise the first choice of
  // that name wins. So "2 ; High" gives 3 once High has moved from 2 to 3. When the name isn't
  // found, out holds a useless index, and callers must overwrite it or ignore it.
  const size_t mark = kind == OPT_COMBO ? text.find(CHOICE_MARK) : text.npos;
  if (mark == text.npos) return false;
  const std::u16string name = TXT_FromUtf8(text.substr(mark + CHOICE_MARK.size()));
  *out = ReadNumber(false, std::string(text).c_str());
  if (out->u < choices.size() && choices[out->u] == name) return true;
  const auto found = std::ranges::find(choices, name);
  out->i = static_cast<i32>(found - choices.begin());
  return found != choices.end();
}

void s_OPT_Param::SetFromText(const char* v) {
  // The narrowed text is a temporary that lives until the call ends, which is enough because
  // SetValue copies it.
  if (kind == OPT_TEXT) return SetValue({.s = TXT_NarrowUtf8(v).c_str()});
  t_OPT_Value word = {};
  if (!FindNamedChoice(v, &word)) ReadNumber(IsFloat(), v, &word);
  SetValue(word);
}

void s_OPT_Param::SetKept() {
  kept = value;
  kept_text = text;
}

// Numbers are compared by their bits, without regard to the kind. For a text, v.s must not be
// null.
bool s_OPT_Param::IsSetTo(t_OPT_Value v) const { return kind == OPT_TEXT ? text == v.s : value.u == v.u; }

// A comment may follow a number.
bool s_OPT_Param::IsSetTo(const std::string& v) const {
  t_OPT_Value wanted = {};
  if (kind == OPT_TEXT) return true;
  if (FindNamedChoice(v, &wanted)) return IsSetTo(wanted);
  // npos is the largest size_t, so min picks whichever comment mark comes first, and substr takes
  // the whole text when there is none. The wanted number isn't clamped: 300 against a maximum of
  // 100 counts as not set.
  return ReadNumber(IsFloat(), v.substr(0, std::min(v.find(';'), v.find("//"))).c_str(), &wanted) && IsSetTo(wanted);
}

std::string s_OPT_Param::GetRange() const {
  switch (kind) {
    case OPT_NONE:
    case OPT_TEXT:
      return "";
    case OPT_FLOAT:
    case OPT_SLIDER_FLOAT:
      return FMT_Text("%g to %g", minimum.f, maximum.f);
    case OPT_COMBO:
      return FMT_Text("0 to %d", static_cast<i32>(choices.size()) - 1);
    case OPT_CHECKBOX:
      return "0 or 1";
    case OPT_CHECK_INT:
      return FMT_Text("%d, or %d to %d", disabled.i, minimum.i, maximum.i);
    default:
      return FMT_Text("%d to %d", minimum.i, maximum.i);
  }
}

void s_OPT_Param::Clamp() {
  switch (kind) {
    case OPT_INT:
    case OPT_SLIDER_INT:
      value.i = Limit(value.i, minimum.i, maximum.i);
      break;
    case OPT_FLOAT:
    case OPT_SLIDER_FLOAT:
      value.f = Limit(value.f, minimum.f, maximum.f);
      break;
    case OPT_COMBO:
      // Compared as unsigned, so -1 ends at the last choice and not at the first. Needs at least
      // one choice, or the subtraction wraps; Define demands two.
      value.u = std::min(value.u, static_cast<u32>(choices.size()) - 1);
      break;
    case OPT_CHECKBOX:
      value.u = value.u != 0;
      break;
    case OPT_CHECK_INT:
      // The disabled value may lie outside the limits and must survive. With -1 for disabled and 5
      // to 60 allowed, -1 stays and 3 becomes 5.
      if (value.i != disabled.i) value.i = Limit(value.i, minimum.i, maximum.i);
      break;
    default:
      break;
  }
}

std::string s_OPT_Param::Format(bool escape) const {
  if (kind == OPT_NONE || kind > OPT_SLIDER_FLOAT) return "CmdError";
  // Three decimals: 0.7 becomes "0.700", and finer differences are lost.
  if (IsFloat()) return FMT_Text("%2.3f", value.f);
  if (kind != OPT_TEXT) return FMT_Text("%d", value.i);
  return escape ? COM_IFB_Escape(text) : text;
}

std::string s_OPT_Param::FormatForFile() const {
  if (kind == OPT_NONE) return COM_IFB_Escape(text);  // a stranger's, as the file has it
  // Texts are kept narrow in memory, but the files are in UTF-8, hence the way over wide letters.
  if (kind == OPT_TEXT) return COM_IFB_Escape(TXT_ToUtf8(TXT_WidenText(text)));
  if (kind != OPT_COMBO) return Format(true);
  // Gives "2 ; High", the form that FindNamedChoice takes apart. The index needs no check here
  // because Clamp has kept it within the choices.
  return Format(true) + std::string(CHOICE_MARK) + COM_IFB_Escape(TXT_ToUtf8(choices[value.u]));
}

void s_OPT_Param::Write(s_GNT_BitStream* out, bool with_secrets) const {
  if (kind == OPT_TEXT) return out->WriteString(with_secrets ? text.c_str() : MASK);
  // Without secrets a number goes out as 0 at its usual width, so the reader stays in step with
  // the stream.
  const u32 word = with_secrets ? value.u : 0;
  // Eight bits carry an index up to 255; a higher one would lose its upper bits.
  if (kind == OPT_COMBO)
    out->WriteBits(word & 0xFF, CHOICE_BITS);
  else if (kind == OPT_CHECKBOX)
    out->WriteBits(word & 1, 1);
  else if (kind != OPT_NONE && kind <= OPT_SLIDER_FLOAT)
    out->WriteBits(word, 32);
}

// Takes as many bits for each kind as Write puts in. When the stream runs out, the old value
// stays.
void s_OPT_Param::Read(s_GNT_BitStream* in) {
  if (kind == OPT_TEXT) {
    char room[STREAM_TEXT];
    in->ReadString(room, sizeof room);
    if (!in->failed) text = room;
    return;
  }
  if (kind == OPT_NONE || kind > OPT_SLIDER_FLOAT) return;
  t_OPT_Value word = {};
  word.u = in->ReadBits(kind == OPT_COMBO ? CHOICE_BITS : kind == OPT_CHECKBOX ? 1 : 32);
  // SetValue applies this side's limits to what arrives, so a withheld 0 may end up as the
  // minimum.
  if (!in->failed) SetValue(word);
}

bool s_OPT_Setting::IsMasked() const {
  // Holds where Read has taken in the mask in place of the real text. Just the first parameter is
  // looked at.
  return flags & OPT_SECRET && !params.empty() && params[0].kind == OPT_TEXT && params[0].text == MASK;
}
