#include "game/core/spans.h"

#include <algorithm>
#include <vector>

struct s_Value {
  e_GM_Span span;
  void* value;
  void (*begin_anew)(void*);
};

// The first value makes the list, so that it outlives them all.
static std::vector<s_Value>& All() {
  static std::vector<s_Value> all;
  return all;
}

void GM_AddToSpan(e_GM_Span span, void* value, void (*begin_anew)(void*)) {
  All().push_back({span, value, begin_anew});
}

// A value that begins with another one stands at the same place.
void GM_TakeFromSpan(void* value, void (*begin_anew)(void*)) {
  All().erase(std::ranges::find_if(
      All(), [=](const s_Value& known) { return known.value == value && known.begin_anew == begin_anew; }));
}

void GM_EndSpan(e_GM_Span span) {
  for (size_t i = 0; i < All().size(); i++)
    if (const s_Value ended = All()[i]; ended.span == span) ended.begin_anew(ended.value);
}
