// What the parser makes of a script and the generator turns into byte code: types, variables, functions, typed trees.
#pragma once

#include <deque>
#include <map>
#include <string>
#include <vector>

#include "engine/script/compiler/tokens.h"

enum class e_Kind : u8 { nothing, whole, real, pointer, array, record };

struct s_Type;

struct s_Field {
  std::string name;
  const s_Type* type = nullptr;
  u32 offset = 0;
  bool shared = false;  // a second name for the field before
};

struct s_RecordType {
  std::string name;
  std::vector<s_Field> fields;
  bool complete = false;
};

struct s_Type {
  e_Kind kind = e_Kind::nothing;
  bool is_signed = false;
  bool is_constant = false;
  u32 size = 0;
  u32 align = 1;
  u32 count = 0;                  // array
  const s_Type* to = nullptr;     // pointer, array
  const s_Type* plain = nullptr;  // the same without const
  s_RecordType* record = nullptr;
  std::string name;  // as a script writes it

  bool IsNumber() const { return kind == e_Kind::whole || kind == e_Kind::real; }
  bool IsScalar() const { return IsNumber() || kind == e_Kind::pointer; }
  bool IsBlock() const { return kind == e_Kind::record || kind == e_Kind::array; }
};

// Every type exists once, so types are compared by address (without const: by `plain`).
class c_Types {
  std::deque<s_Type> all;
  std::deque<s_RecordType> records;
  std::map<std::pair<const s_Type*, u32>, const s_Type*> arrays;
  std::map<const s_Type*, const s_Type*> pointers;
  std::map<const s_Type*, s_Type*> constants;

  const s_Type* Number(const char* name, e_Kind kind, u32 size, bool is_signed);
  s_Type* New(const s_Type& type);

 public:
  c_Types();
  const s_Type* Pointer(const s_Type* to);
  const s_Type* Array(const s_Type* of, u32 count);
  const s_Type* Constant(const s_Type* type);
  s_Type* Record(const std::string& name);
  // Lays the fields out as a native structure has them.
  void Complete(s_Type* type, std::vector<s_Field> fields);

  const s_Type *nothing, *i_8, *u_8, *i_16, *u_16, *i_32, *u_32, *real;
  const s_Type* unknown;  // of a variable whose type does not exist; whoever uses it has no error of his own
  bool IsUnknown(const s_Type* type) const {
    while (type->to) type = type->to;
    return type->plain == unknown;
  }
};

enum class e_Place : u8 { in_register, in_frame, in_variables, in_literals, behind_register };

struct s_Variable {
  std::string name;
  const s_Type* type = nullptr;
  e_Place place = e_Place::in_register;
  u32 at = 0;              // register or offset
  bool addressed = false;  // needs memory
  bool used = false;
  bool parameter = false;
  s_Token token;
};

struct s_Callable {
  std::string name;
  const s_Type* result = nullptr;
  std::vector<const s_Type*> arguments;
  bool native = false;
  bool further = false;            // takes more arguments of any kind
  std::string sig;                 // native
  u32 index = ~0u;                 // function or import
  std::vector<std::string> names;  // of the parameters
  u32 body = 0;                    // first token behind the opening bracket
  bool has_body = false;
  s_Token token;
};

enum class e_Expr : u8 {
  constant,  // value
  variable,  // var
  part,      // `value` bytes into block a
  behind,    // what pointer a points to
  moved,     // pointer a + b * value
  address,   // of a
  unary,     // code a
  binary,    // a code b
  compare,   // a code b, or the opposite with `is_opposite`
  both,      // a && b
  either,    // a || b
  opposite,  // !a
  convert,   // a as type
  assign,    // a = b
  update,    // a = b, where b uses `old`; its value is the old one with `answers_old`
  old,       // what a had before the update
  choice,    // a ? b : c
  sequence,  // a, b
  call       // function(list)
};

struct s_Expr {
  e_Expr what = e_Expr::constant;
  u8 code = 0;
  bool is_opposite = false;
  bool answers_old = false;
  const s_Type* type = nullptr;
  const s_Token* at = nullptr;
  u32 value = 0;
  s_Expr* a = nullptr;
  s_Expr* b = nullptr;
  s_Expr* c = nullptr;
  s_Variable* var = nullptr;
  s_Callable* function = nullptr;
  std::vector<s_Expr*> list;
};

enum class e_Stmt : u8 {
  nothing,
  expression,
  variable,
  block,
  choice,
  loop,
  loop_after,
  select,
  label,
  leave,
  again,
  answer
};

struct s_Stmt {
  e_Stmt what = e_Stmt::nothing;
  const s_Token* at = nullptr;
  s_Expr* a = nullptr;      // expression, condition, value
  s_Expr* step = nullptr;   // of a loop
  s_Stmt* first = nullptr;  // body; what a choice does when it holds; start of a for loop
  s_Stmt* other = nullptr;  // else; body of a for loop
  s_Variable* var = nullptr;
  std::vector<s_Stmt*> list;
  std::vector<u32> cases;  // label: its values
  bool is_default = false;
  // variable: the values in `list` leave nothing of it; block: declares variables of the block around it
  bool whole = false;
};
