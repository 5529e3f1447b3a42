#include "game/core/spans.h"

// The first value makes the list, so that it outlives them all.
static std::vector<s_GM_LivingValue>& All() {
  static std::vector<s_GM_LivingValue> all;
  return all;
}

void GM_AddToSpan(const s_GM_LivingValue& value) { All().push_back(value); }

// A value that begins with another one stands at the same place.
void GM_TakeFromSpan(void* value, void (*begin_anew)(void*)) {
  All().erase(std::ranges::find_if(
      All(), [=](const s_GM_LivingValue& known) { return known.value == value && known.begin_anew == begin_anew; }));
}

void GM_EndSpan(e_GM_Span span) {
  for (size_t i = 0; i < All().size(); i++)
    if (const s_GM_LivingValue ended = All()[i]; ended.span == span) ended.begin_anew(ended.value);
}

std::vector<s_GM_LivingValue> GM_GetSavedValues() {
  std::vector<s_GM_LivingValue> saved = All();
  std::erase_if(saved, [](const s_GM_LivingValue& value) { return !value.block; });
  return saved;
}
