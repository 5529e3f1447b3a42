// Binds native functions into scripts. A row is the signature text that scripts import plus a typed function:
//   static const s_SCR_Row rows[] = {SCR_ROW("SC_NOD_Get(unsignedlong,*char)unsignedlong", SC_NOD_Get)};
// where `s_NOD* SC_NOD_Get(s_NOD*, const char*)`. The compiler refuses a function that does not fit its text.
//
//   signature word             parameter or result
//   unsignedlong               u32, or T* of an object that scripts hold by handle
//   int, BOOL, char            int
//   float                      float
//   *T, [4]float               T* (const T* when only read): null, or checked memory of the script
//   *s_SC_x with pointers      const s_SC_x*, or s_SC_x* when the script sees the changes
//   *s_SC_x, many of them      t_SCR_Arr<s_SC_x>
//   *char, *unsignedshort      const char*, const char16_t*: a text; char*, char16_t*: a buffer of SCR_Room bytes
//   *void, *unsignedchar       void*, u8*: SCR_Room says how many bytes
//   ...                        s_SCR_Var, last
#pragma once

#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>

#include "base/format.h"
#include "base/types.h"
#include "engine/script/handles.h"
#include "engine/script/records.h"

struct c_SCR_Call {
  u32* r = nullptr;  // arguments r[0..], result r[0]
  const s_FMT_Arg* var = nullptr;
  u32 nvar = 0;
  bool ok = true;  // false = an argument was refused; the run ends
  u32 bad = 0;     // which one, counted from 1
  void (*fn)() = nullptr;
  const char* sig = nullptr;
};

struct s_SCR_Row {
  const char* sig = nullptr;
  void (*call)(c_SCR_Call&) = nullptr;
  void (*fn)() = nullptr;  // only for functions bound at run time
};

struct s_SCR_Var {
  const s_FMT_Arg* a = nullptr;
  u32 n = 0;
};

// ---- what the typed wrappers stand on ----

void SCR_Refuse(c_SCR_Call& call, u32 index);
// Script memory for an argument. Null for address 0; a bad address refuses the argument.
void* SCR_ArgMemory(c_SCR_Call& call, u32 index, u32 bytes, u32 align, bool write);
// The same for a plain record. One that the running script knows in an earlier form is a copy, which goes back after
// the call.
void* SCR_ArgRecord(c_SCR_Call& call, u32 index, const s_SCR_Record& record, u32 align, bool write);
void SCR_KeepRecord(u32 adr, const s_SCR_Record& record, const void* given);
u32 SCR_SizeInScript(const s_SCR_Record& record);  // in the running one
const char* SCR_ArgText8(c_SCR_Call& call, u32 index);
const char16_t* SCR_ArgText16(c_SCR_Call& call, u32 index);
bool SCR_RecordIn(u32 adr, const s_SCR_Record& record, void* native);
void SCR_RecordOut(u32 adr, const s_SCR_Record& record, const void* native, const void* before);
u32 SCR_TextAddress(const void* text, u32 char_size);  // as scripts read it; texts outside their memory are stored

// ---- signature texts ----

// The library's own search is no constant expression when undefined behaviour is checked.
constexpr size_t SCR_FindChar(std::string_view text, char c) {
  for (size_t i = 0; i < text.size(); i++) {
    if (text[i] == c) return i;
  }
  return text.npos;
}

constexpr std::string_view SCR_SigArgs(std::string_view sig) {
  const size_t open = SCR_FindChar(sig, '(');
  const size_t close = SCR_FindChar(sig, ')');
  if (open == sig.npos || close == sig.npos || close < open) return {};
  return sig.substr(open + 1, close - open - 1);
}

constexpr std::string_view SCR_SigResult(std::string_view sig) {
  const size_t close = SCR_FindChar(sig, ')');
  return close == sig.npos ? std::string_view{} : sig.substr(close + 1);
}

constexpr u32 SCR_SigCount(std::string_view sig) {
  const std::string_view args = SCR_SigArgs(sig);
  if (args.empty() || args == "void") return 0;
  u32 count = 1;
  for (const char c : args) count += c == ',';
  return count;
}

constexpr std::string_view SCR_SigWord(std::string_view sig, u32 index) {
  std::string_view args = SCR_SigArgs(sig);
  for (; index; index--) {
    const size_t comma = SCR_FindChar(args, ',');
    if (comma == args.npos) return {};
    args.remove_prefix(comma + 1);
  }
  return args.substr(0, SCR_FindChar(args, ','));
}

// "[4]float" hands over four floats, everything else behind an address one.
constexpr u32 SCR_WordItems(std::string_view word) {
  if (word.empty() || word[0] != '[') return 1;
  u32 items = 0;
  for (size_t i = 1; i < word.size() && word[i] >= '0' && word[i] <= '9'; i++) items = items * 10 + (word[i] - '0');
  return items;
}

constexpr bool SCR_IsPointerTo(std::string_view word, std::string_view type) {
  if (word.empty()) return false;
  if (word[0] == '*') return word.substr(1) == type;
  const size_t close = SCR_FindChar(word, ']');
  return word[0] == '[' && close != word.npos && word.substr(close + 1) == type;
}

// ---- one argument or result ----

template <class T>
constexpr std::string_view SCR_PlainWord() {
  using P = std::remove_cv_t<T>;
  if constexpr (std::is_same_v<P, float>) return "float";
  if constexpr (std::is_same_v<P, i32>) return "int";
  if constexpr (std::is_same_v<P, u32>) return "unsignedlong";
  if constexpr (std::is_same_v<P, u8>) return "unsignedchar";
  return t_SCR_Data<P>::name;
}

template <class T>
constexpr bool SCR_IsConverted() {
  using Data = t_SCR_Data<std::remove_cv_t<T>>;
  if constexpr (requires { Data::layout; }) return !Data::layout.plain;
  return false;
}

// fits: does the type suit this signature word? get: takes argument `i`; back: after the call.
template <class T>
struct t_Arg;

template <>
struct t_Arg<u32> {
  u32 value = 0;
  static constexpr bool fits(std::string_view word) { return word == "unsignedlong"; }
  void get(c_SCR_Call& c, u32 i, u32) { value = c.r[i]; }
  void back() {}
  static u32 put(u32 v) { return v; }
};

template <>
struct t_Arg<int> {
  int value = 0;
  static constexpr bool fits(std::string_view word) { return word == "int" || word == "BOOL" || word == "char"; }
  void get(c_SCR_Call& c, u32 i, u32) { value = static_cast<int>(c.r[i]); }
  void back() {}
  static u32 put(int v) { return static_cast<u32>(v); }
};

template <>
struct t_Arg<float> {
  float value = 0;
  static constexpr bool fits(std::string_view word) { return word == "float"; }
  void get(c_SCR_Call& c, u32 i, u32) { value = __builtin_bit_cast(float, c.r[i]); }
  void back() {}
  static u32 put(float v) { return __builtin_bit_cast(u32, v); }
};

template <>
struct t_Arg<const char*> {
  const char* value = nullptr;
  static constexpr bool fits(std::string_view word) { return word == "*char" || word == "*constchar"; }
  void get(c_SCR_Call& c, u32 i, u32) { value = SCR_ArgText8(c, i); }
  void back() {}
  static u32 put(const char* v) { return SCR_TextAddress(v, 1); }
};

template <>
struct t_Arg<const char16_t*> {
  const char16_t* value = nullptr;
  static constexpr bool fits(std::string_view word) { return word == "*unsignedshort"; }
  void get(c_SCR_Call& c, u32 i, u32) { value = SCR_ArgText16(c, i); }
  void back() {}
  static u32 put(const char16_t* v) { return SCR_TextAddress(v, 2); }
};

template <>
struct t_Arg<char*> {
  char* value = nullptr;
  static constexpr bool fits(std::string_view word) { return word == "*char"; }
  void get(c_SCR_Call& c, u32 i, u32) { value = static_cast<char*>(SCR_ArgMemory(c, i, 1, 1, true)); }
  void back() {}
  static u32 put(char* v) { return SCR_TextAddress(v, 1); }
};

template <>
struct t_Arg<char16_t*> {
  char16_t* value = nullptr;
  static constexpr bool fits(std::string_view word) { return word == "*unsignedshort"; }
  void get(c_SCR_Call& c, u32 i, u32) { value = static_cast<char16_t*>(SCR_ArgMemory(c, i, 2, 2, true)); }
  void back() {}
  static u32 put(char16_t* v) { return SCR_TextAddress(v, 2); }
};

template <class T>
requires std::is_void_v<T>
struct t_Arg<T*> {
  T* value = nullptr;
  static constexpr bool fits(std::string_view word) { return word == "*void"; }
  void get(c_SCR_Call& c, u32 i, u32) { value = SCR_ArgMemory(c, i, 1, 1, !std::is_const_v<T>); }
  void back() {}
};

// Plain data behind an address: used where it lies.
template <class T>
concept t_SCR_InPlace = !SCR_PlainWord<T>().empty() && !SCR_IsConverted<T>();

template <t_SCR_InPlace T>
requires(!t_SCR_Data<std::remove_cv_t<T>>::record) struct t_Arg<T*> {
  T* value = nullptr;
  static constexpr bool fits(std::string_view word) { return SCR_IsPointerTo(word, SCR_PlainWord<T>()); }
  void get(c_SCR_Call& c, u32 i, u32 items) {
    value = static_cast<T*>(SCR_ArgMemory(c, i, sizeof(T) * items, alignof(T), !std::is_const_v<T>));
  }
  void back() {}
};

template <t_SCR_InPlace T>
requires(t_SCR_Data<std::remove_cv_t<T>>::record != nullptr) struct t_Arg<T*> {
  static constexpr const s_SCR_Record& layout = *t_SCR_Data<std::remove_cv_t<T>>::record;
  u32 adr = 0;
  T* value = nullptr;
  static constexpr bool fits(std::string_view word) { return SCR_IsPointerTo(word, SCR_PlainWord<T>()); }
  void get(c_SCR_Call& c, u32 i, u32) {
    adr = c.r[i];
    value = static_cast<T*>(SCR_ArgRecord(c, i, layout, alignof(T), !std::is_const_v<T>));
  }
  void back() {
    if (!std::is_const_v<T>) SCR_KeepRecord(adr, layout, value);
  }
};

// A record with pointers: a native copy, whose changes go back unless it is const.
template <class T>
requires(SCR_IsConverted<T>()) struct t_Arg<T*> {
  using Rec = std::remove_cv_t<T>;
  static_assert(std::is_trivially_copyable_v<Rec>);
  static constexpr const s_SCR_Record& layout = *t_SCR_Data<Rec>::record;
  Rec native{};
  Rec before{};
  u32 adr = 0;
  T* value = nullptr;
  static constexpr bool fits(std::string_view word) { return SCR_IsPointerTo(word, t_SCR_Data<Rec>::name); }
  void get(c_SCR_Call& c, u32 i, u32) {
    adr = c.r[i];
    if (!adr) return;
    if (!std::is_const_v<T> && !SCR_ArgMemory(c, i, SCR_SizeInScript(layout), 1, true)) return;
    if (!SCR_RecordIn(adr, layout, &native)) return SCR_Refuse(c, i);
    if (!std::is_const_v<T>) before = native;
    value = &native;
  }
  void back() {
    if (!std::is_const_v<T> && value) SCR_RecordOut(adr, layout, &native, &before);
  }
};

// Any other class is an object that scripts hold by its handle.
template <class T>
concept t_SCR_Object = !std::is_void_v<T> && SCR_PlainWord<T>().empty() && !std::is_arithmetic_v<T>;

template <t_SCR_Object T>
struct t_Arg<T*> {
  T* value = nullptr;
  static constexpr bool fits(std::string_view word) { return word == "unsignedlong"; }
  void get(c_SCR_Call& c, u32 i, u32) {
    value = SCR_P<T>(c.r[i]);
    if (!value && c.r[i]) SCR_TellOtherKind(c.r[i], i + 1);
  }
  void back() {}
  static u32 put(T* v) { return SCR_H(v); }
};

// Records of which another argument gives the number: each is checked when it is read.
template <class T>
struct t_SCR_Arr {
  c_SCR_Call* call = nullptr;
  u32 index = 0;
  u32 adr = 0;
  explicit operator bool() const { return adr != 0; }
  // An entry that is not in the script's memory reads as zeros, and the run ends after the call.
  T Get(u32 i) const {
    static constexpr const s_SCR_Record& LAYOUT = *t_SCR_Data<T>::record;
    T out{};
    const u64 at = adr + u64{i} * SCR_SizeInScript(LAYOUT);
    if (!call->ok || !adr) return out;
    if (at > 0xffffffffu || !SCR_RecordIn(static_cast<u32>(at), LAYOUT, &out)) {
      SCR_Refuse(*call, index);
      return T{};
    }
    return out;
  }
};

template <class T>
struct t_Arg<t_SCR_Arr<T>> {
  t_SCR_Arr<T> value;
  static constexpr bool fits(std::string_view word) { return SCR_IsPointerTo(word, t_SCR_Data<T>::name); }
  void get(c_SCR_Call& c, u32 i, u32) { value = {&c, i, c.r[i]}; }
  void back() {}
};

template <>
struct t_Arg<s_SCR_Var> {
  s_SCR_Var value;
  static constexpr bool fits(std::string_view word) { return word == "..."; }
  void get(c_SCR_Call& c, u32, u32) { value = {c.var, c.nvar}; }
  void back() {}
};

// ---- the whole call ----

template <size_t N>
struct t_Sig {
  char s[N]{};
  consteval t_Sig(const char (&text)[N]) {
    for (size_t i = 0; i < N; i++) s[i] = text[i];
  }
  constexpr std::string_view view() const { return {s, N - 1}; }
};

// Vectors are the only structures that come back by value; a function that works in place answers its argument.
template <class R>
constexpr bool SCR_ResultFits(std::string_view word) {
  if constexpr (std::is_void_v<R>) {
    return word == "void" || word == "c_Vector3";
  } else if constexpr (std::is_same_v<R, c_Vector3>) {
    return word == "c_Vector3";
  } else {
    return t_Arg<R>::fits(word);
  }
}

template <class R, class... A>
constexpr bool SCR_SigFits(std::string_view sig) {
  if (SCR_SigCount(sig) != sizeof...(A) || !SCR_ResultFits<R>(SCR_SigResult(sig))) return false;
  [[maybe_unused]] u32 i = 0;
  return (t_Arg<A>::fits(SCR_SigWord(sig, i++)) && ...);
}

void SCR_ResultFromFirst(c_SCR_Call& call, u32 adr);  // r[0..2] = the vector at adr
void SCR_ResultVector(c_SCR_Call& call, const void* vector);

template <class R, class... A, size_t... I>
inline void SCR_CallTyped(c_SCR_Call& c, std::string_view sig, R (*fn)(A...), std::index_sequence<I...>) {
  std::tuple<t_Arg<A>...> args;
  (std::get<I>(args).get(c, I, SCR_WordItems(SCR_SigWord(sig, I))), ...);
  if (!c.ok) return;
  [[maybe_unused]] const u32 first = c.r[0];
  if constexpr (std::is_void_v<R>) {
    fn(std::get<I>(args).value...);
    (std::get<I>(args).back(), ...);
    if (SCR_SigResult(sig) == "c_Vector3") SCR_ResultFromFirst(c, first);
  } else if constexpr (std::is_same_v<R, c_Vector3>) {
    const R result = fn(std::get<I>(args).value...);
    (std::get<I>(args).back(), ...);
    SCR_ResultVector(c, &result);
  } else {
    const R result = fn(std::get<I>(args).value...);
    (std::get<I>(args).back(), ...);
    c.r[0] = t_Arg<R>::put(result);
  }
}

template <t_Sig S, auto Fn>
struct t_Bind;
template <t_Sig S, class R, class... A, R (*Fn)(A...)>
struct t_Bind<S, Fn> {
  static_assert(SCR_SigFits<R, A...>(S.view()), "script signature and function differ");
  static void call(c_SCR_Call& c) { SCR_CallTyped(c, S.view(), Fn, std::index_sequence_for<A...>{}); }
  static constexpr s_SCR_Row row{S.s, &call, nullptr};
};
#define SCR_ROW(sig, fn) t_Bind<t_Sig(sig), &fn>::row

// The same for a function known only at run time; no `call` when text and function differ.
template <class R, class... A>
s_SCR_Row SCR_MakeRow(const char* sig, R (*fn)(A...)) {
  if (!sig || !fn || !SCR_SigFits<R, A...>(sig)) return {};
  return {sig,
          [](c_SCR_Call& c) {
            SCR_CallTyped(c, c.sig, reinterpret_cast<R (*)(A...)>(c.fn), std::index_sequence_for<A...>{});
          },
          reinterpret_cast<void (*)()>(fn)};
}
