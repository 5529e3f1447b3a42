// Scripts (.c): compiled for the game.
#include "engine/script/script.h"
#include "game/script/api.h"
#include "tools/mkdata/make.h"

bool MAKE_Script(c_Making* making) {
  GAM_SCR_DeclareApi();
  std::vector<u8> code;
  if (const char* const errors = SCR_CompileText(making->path.c_str(), making->text.c_str(), &code))
    return making->Fail(errors);
  making->Add(making->WithExtension(".scr"), std::move(code));
  return true;
}
