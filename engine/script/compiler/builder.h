// Builds typed expressions: conversions, C's rules for operands, constants worked out at once, calls matched to
// functions. Whatever does not fit is an error at its token.
#pragma once

#include "engine/script/compiler/tree.h"

inline bool IsConstant(const s_Expr* e) { return e->what == e_Expr::constant; }
inline bool IsNull(const s_Expr* e) { return IsConstant(e) && !e->value && e->type->kind == e_Kind::whole; }

// Conversion of a value as at most two instructions (a mask has its constant).
struct s_Step {
  u8 code = 0;
  u32 constant = 0;
};
u32 ConversionSteps(const s_Type* from, const s_Type* to, s_Step out[2]);

class c_Builder {
 public:
  c_Builder(c_Report& r, c_Types& t) : report(r), types(t) {}

  s_Expr* New(e_Expr what, const s_Type* type, const s_Token* at);
  s_Expr* Constant(u32 value, const s_Type* type, const s_Token* at);
  s_Expr* Variable(s_Variable* var, const s_Token* at);
  s_Expr* Part(s_Expr* block, const s_Type* type, u32 offset, const s_Token* at);
  s_Expr* Member(s_Expr* block, const s_Token& name);
  s_Expr* Behind(s_Expr* pointer, const s_Token* at);
  s_Expr* Address(s_Expr* place, const s_Token* at);
  s_Expr* Unary(u32 sign, s_Expr* a, const s_Token* at);
  s_Expr* Binary(u32 sign, s_Expr* a, s_Expr* b, const s_Token* at);
  s_Expr* Assign(s_Expr* place, s_Expr* value, const s_Token* at, bool first = false);
  s_Expr* Update(u32 sign, s_Expr* place, s_Expr* value, const s_Token* at, bool answer_old);
  s_Expr* Choice(s_Expr* condition, s_Expr* a, s_Expr* b, const s_Token* at);
  s_Expr* Sequence(s_Expr* a, s_Expr* b, const s_Token* at);
  s_Expr* Cast(s_Expr* e, const s_Type* type, const s_Token* at);
  s_Expr* Call(const std::vector<s_Callable*>& forms, std::vector<s_Expr*> list, const s_Token* at);
  s_Expr* Value(s_Expr* e);      // arrays become pointers
  s_Expr* Condition(s_Expr* e);  // something that is true or false
  s_Expr* Convert(s_Expr* e, const s_Type* type, const s_Token* at, const std::string& what = {});

  static bool IsPlace(const s_Expr* e);

 private:
  enum class e_Fit : u8 { exact, converted, none };

  c_Report& report;
  c_Types& types;
  std::deque<s_Expr> all;

  e_Fit Fit(s_Expr* e, const s_Type* type) const;
  s_Expr* Moved(s_Expr* pointer, s_Expr* count, bool back, const s_Token* at);
  s_Expr* Arithmetic(u32 sign, s_Expr* a, s_Expr* b, const s_Token* at);
  s_Expr* Compare(u32 sign, s_Expr* a, s_Expr* b, const s_Token* at);
  s_Expr* Fold(s_Expr* e);
  const s_Type* Promoted(const s_Type* type) const {
    return type->kind == e_Kind::whole && type->size < 4 ? types.i_32 : type->plain;
  }
  const s_Type* Common(const s_Type* a, const s_Type* b) const;
  void CheckPlace(const s_Expr* e, const s_Token* at);
  s_Callable* Choose(const std::vector<s_Callable*>& forms, const std::vector<s_Expr*>& list, const s_Token* at);
};
