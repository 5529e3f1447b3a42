// The hits that a character has yet to feel. What they are stands in hit.h, for those who deal with hits.
#pragma once

#include <memory>

struct s_GM_pl_hits;

class c_GM_pl_hits {
 public:
  c_GM_pl_hits();
  ~c_GM_pl_hits();
  c_GM_pl_hits& operator=(c_GM_pl_hits&&) noexcept;
  s_GM_pl_hits* operator->() const { return hits.get(); }

 private:
  std::unique_ptr<s_GM_pl_hits> hits;
};
