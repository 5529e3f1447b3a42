// State that stands neither in the scene nor in a character ends with what it belongs to. It is kept in a value whose
// type says how long it lives and what a saved game knows of it; it is used like the type inside:
//
//   GM_OfLevel<s_Calls, GM_Saved<"calls">> calls;    a new one in each level, written and read by
//     `void Layout(const auto& io, s_Calls& calls) { io(NAMED(calls.count)); }`
//   GM_OfLevel<s_Pain, GM_SavedIn<SAV_HEARTBEAT>>    its owner writes and reads it in that block
//   GM_OfGame<s_Pings, GM_NotSaved<"of a server">>   needn't be saved, because
//   GM_OfFiles<s_Models> models;                     as long as the files that are mounted: what was read from them
#pragma once

#include <algorithm>
#include <concepts>
#include <vector>

#include "base/hash.h"
#include "engine/files/block_fields.h"
#include "engine/files/of_files.h"
#include "game/core/save_blocks.h"

enum class e_GM_Span {
  level,
  game,  // of one player or of many: until the main menu, the editor or the next game
};

struct s_GM_LivingValue {
  e_GM_Span span;
  void* value;
  void (*begin_anew)(void*);
  u32 block;  // of its own in saved games, 0 = none
  void (*save)(void*, const s_SAV_Writer&);
  void (*load)(void*, const s_SAV_Reader&);
};

// Begins all values of that span anew. Only the one place where it ends calls this.
void GM_EndSpan(e_GM_Span span);

// Every value is known here for as long as it exists, wherever it stands: in a file, or in an object that lives longer.
void GM_AddToSpan(const s_GM_LivingValue& value);
void GM_TakeFromSpan(void* value, void (*begin_anew)(void*));
std::vector<s_GM_LivingValue> GM_GetSavedValues();  // those with a block of their own

template <size_t LENGTH>
struct t_GM_Words {
  char text[LENGTH] = {};
  consteval t_GM_Words(const char (&words)[LENGTH]) { std::copy_n(words, LENGTH, text); }
};

// The name makes the block's number: who changes it loses what older saves hold.
template <t_GM_Words NAME>
struct GM_Saved {
  static constexpr u32 block = Fnv32({NAME.text, sizeof NAME.text}) | 0x80000000;
};
template <e_GAM_SAV_Block BLOCK>
struct GM_SavedIn {
  static constexpr u32 block = 0;
};
template <t_GM_Words WHY>
struct GM_NotSaved {
  static constexpr u32 block = 0;
};

template <class T, e_GM_Span SPAN, class SAVED>
class t_GM_Lives : public T {
 public:
  t_GM_Lives() {
    GM_AddToSpan({SPAN, this, Renew, SAVED::block, [](void* value, const s_SAV_Writer& out) { LayOut(out, value); },
                  [](void* value, const s_SAV_Reader& in) { LayOut(in, value); }});
  }
  template <class... A>
  requires(sizeof...(A) > 1) t_GM_Lives(const A&... members) : t_GM_Lives() { *this = T{members...}; }
  t_GM_Lives(const t_GM_Lives& other) : t_GM_Lives() { *this = other; }
  ~t_GM_Lives() { GM_TakeFromSpan(this, Renew); }
  t_GM_Lives& operator=(const t_GM_Lives&) = default;
  t_GM_Lives& operator=(std::same_as<T> auto const& value) {
    static_cast<T&>(*this) = value;
    return *this;
  }
  void BeginAnew() { static_cast<T&>(*this) = T{}; }

 private:
  static void Renew(void* value) { static_cast<t_GM_Lives*>(value)->BeginAnew(); }
  static void LayOut(const auto& io, void* value) {
    if constexpr (SAVED::block != 0) Layout(io, static_cast<T&>(*static_cast<t_GM_Lives*>(value)));
  }
};
template <class T, class SAVED>
using GM_OfLevel = t_GM_Lives<T, e_GM_Span::level, SAVED>;
template <class T, class SAVED>
using GM_OfGame = t_GM_Lives<T, e_GM_Span::game, SAVED>;
template <class T>
using GM_OfFiles = FS_OfFiles<T>;
