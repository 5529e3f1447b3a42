// Light that is computed once and kept in the level's folder "ldt".
#pragma once

// The engine casts its shadow rays against the level's faces, which only a running game has. In the editor they exist
// while one of these lives.
class c_ED_ShadowCasters {
 public:
  c_ED_ShadowCasters();
  ~c_ED_ShadowCasters();
  c_ED_ShadowCasters(const c_ED_ShadowCasters&) = delete;
  c_ED_ShadowCasters& operator=(const c_ED_ShadowCasters&) = delete;

 private:
  bool built = false;
};
