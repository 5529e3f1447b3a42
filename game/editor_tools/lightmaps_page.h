// Light that is computed once and kept in the level's folder "ldt".
#pragma once

#include <string>

#include "base/types.h"

// Shadow rays and bodies meet the level's faces, which only a running game has. In the editor they exist while one of
// these lives.
class c_ED_LevelFaces {
 public:
  c_ED_LevelFaces();
  ~c_ED_LevelFaces();
  c_ED_LevelFaces(const c_ED_LevelFaces&) = delete;
  c_ED_LevelFaces& operator=(const c_ED_LevelFaces&) = delete;

 private:
  bool built = false;
};

void ED_LM_RestoreLight(u32 state);  // one of the journal's
// The scene leaves that folder of light unsaved: its file there was saved with this state.
void ED_LM_LeaveLight(const std::string& folder, u32 state);
