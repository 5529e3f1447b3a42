// State that stands neither in the scene nor in a character ends with what it belongs to. It is kept in a value whose
// type says how long it lives: `GM_OfLevel<s_Calls> calls;` is used like an `s_Calls`, and is a new one in each level.
#pragma once

#include <concepts>

enum class e_GM_Span {
  level,
  game,  // of one player or of many: until the main menu, the editor or the next game
};

// Begins all values of that span anew. Only the one place where it ends calls this.
void GM_EndSpan(e_GM_Span span);

// Every value is known here for as long as it exists, wherever it stands: in a file, or in an object that lives longer.
void GM_AddToSpan(e_GM_Span span, void* value, void (*begin_anew)(void*));
void GM_TakeFromSpan(void* value, void (*begin_anew)(void*));

template <class T, e_GM_Span SPAN>
class t_GM_Lives : public T {
 public:
  t_GM_Lives() { GM_AddToSpan(SPAN, this, Renew); }
  template <class... A>
  requires(sizeof...(A) > 1) t_GM_Lives(const A&... members) : T{members...} { GM_AddToSpan(SPAN, this, Renew); }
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
};
template <class T>
using GM_OfLevel = t_GM_Lives<T, e_GM_Span::level>;
template <class T>
using GM_OfGame = t_GM_Lives<T, e_GM_Span::game>;
