#include "base/nearest.h"

#include <algorithm>
#include <cctype>
#include <vector>

namespace {

char Small(char c) { return static_cast<char>(tolower(static_cast<unsigned char>(c))); }

// Two for each letter that is left out, added, replaced or exchanged with its neighbour, and one unless the words are
// the very same: "Walk" is nearer to "walk" than "talk" is.
size_t Distance(std::string_view a, std::string_view b) {
  std::vector<size_t> before, above(b.size() + 1), row(b.size() + 1);
  for (size_t j = 0; j <= b.size(); j++) row[j] = j;
  for (size_t i = 1; i <= a.size(); i++) {
    before = above;
    above = row;
    row[0] = i;
    for (size_t j = 1; j <= b.size(); j++) {
      const bool same = Small(a[i - 1]) == Small(b[j - 1]);
      row[j] = std::min({above[j - 1] + !same, above[j] + 1, row[j - 1] + 1});
      const bool swapped = i > 1 && j > 1 && Small(a[i - 1]) == Small(b[j - 2]) && Small(a[i - 2]) == Small(b[j - 1]);
      if (swapped) row[j] = std::min(row[j], before[j - 2] + 1);
    }
  }
  return row[b.size()] * 2 + (a != b);
}

}  // namespace

void c_Nearest::Look(std::string_view candidate) {
  const size_t most = word.size() < 3 ? 0 : word.size() < 6 ? 1 : 2;
  if (std::max(word.size(), candidate.size()) - std::min(word.size(), candidate.size()) > most) return;
  const size_t distance = Distance(word, candidate);
  if (distance > most * 2 + 1 || distance >= least) return;
  least = distance;
  best = candidate;
}
