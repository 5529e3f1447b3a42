/*
 * Counts wrong passwords in one map, under the identity and under the address, and the key with
 * fewer attempts left decides.
 */
#include "game/net/trust/guesses.h"

#include <algorithm>

#include "base/clock.h"

constexpr u32 NEIGHBOURS = 4;               // behind one address, who all mistype it
constexpr u64 LOCK_TIME = 600'000'000'000;  // after the last wrong password

u32 c_GNT_Guesses::GetLeft(const std::string& identity, const std::string& address, u32 most) {
  const u64 now = clk::Now();
  // Every wrong password renews the time, so a count lapses as a whole.
  std::erase_if(wrong, [now](const auto& w) { return now - w.second.last > LOCK_TIME; });
  const auto left = [&](const std::string& who, u32 of) {
    const auto earlier = wrong.find(who);
    // The inner minimum keeps the unsigned difference from wrapping: 7 wrong ones of 5 leave 0.
    return of - (earlier == wrong.end() ? 0 : std::min(earlier->second.count, of));
  };
  return std::min(left(identity, most), left(address, most * NEIGHBOURS));
}

void c_GNT_Guesses::OnWrong(const std::string& identity, const std::string& address) {
  for (const std::string& who : {identity, address}) wrong[who] = {wrong[who].count + 1, clk::Now()};
}
