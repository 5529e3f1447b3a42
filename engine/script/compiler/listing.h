// Lists a program's variables in its file.
#pragma once

#include "engine/script/byte_code.h"
#include "engine/script/compiler/tree.h"

class c_Listing {
 public:
  explicit c_Listing(s_SCR_Program& p) : program(p) {}
  void Global(const s_Variable& var);
  void EndOfGlobals();
  void Local(const s_Type* type, u32 place);  // in the frame, from the next instruction on
  void Exchanged(const s_Type* type);         // with the game: a record, or what leads to one

 private:
  s_SCR_Program& program;
  std::map<const s_Type*, u32> known;
  std::vector<s_SCR_Part> globals;
  std::set<const s_Type*> exchanged;

  u32 Type(const s_Type* type);
  u32 NewType(const s_Type* type);
};
