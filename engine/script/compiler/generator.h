// Turns typed trees into byte code. Numbers and pointers live in registers unless something needs their address;
// intermediate values take the registers above the variables, the last taken first given back.
#pragma once

#include "engine/script/byte_code.h"
#include "engine/script/compiler/listing.h"
#include "engine/script/compiler/parser.h"

class c_Generator {
 public:
  c_Generator(c_Report& r, s_SCR_Program& p, c_Listing& l) : report(r), program(p), listing(l) {}
  // Functions in the order of their index; `body` null: one that only answers 0 (after errors).
  void Function(const s_Callable& function, c_Parser::s_Body* body);

 private:
  static constexpr u32 VARIABLES = 180;  // registers for variables; the rest stays for intermediate values
  static constexpr u32 ANY = ~0u;

  struct s_Where {
    // in_array: word `index` behind the fixed address `offset`
    enum : u8 { in_register, in_frame, in_variables, in_array, memory } what = memory;
    u32 base = 0;   // register
    u32 index = 0;  // register, counted in `scale` bytes
    u32 scale = 0;  // 0 = no index
    u32 offset = 0;
  };
  struct s_Jump {
    u32 at, label;
    bool is_short;
  };

  c_Report& report;
  s_SCR_Program& program;
  c_Listing& listing;
  const s_Callable* function = nullptr;
  const s_Token* here = nullptr;
  u32 top = 0, most = 0;          // registers
  u32 frame = 0, frame_most = 0;  // bytes
  u32 answer_place = 0;           // register with the address for an answer that is a block
  std::vector<u32> labels;
  std::vector<s_Jump> jumps;
  std::vector<u32> leave, again;  // labels
  std::map<const s_Stmt*, u32> case_labels;

  void Emit(u8 code, u32 a, u32 b, u32 c, u32 x);
  u32 Label() {
    labels.push_back(0);
    return static_cast<u32>(labels.size() - 1);
  }
  void Put(u32 label) { labels[label] = static_cast<u32>(program.code.size()); }
  void Jump(u8 code, u32 a, u32 b, u32 label);
  void ShortJump(u8 code, u32 a, u32 constant, u32 label);
  void Finish(u32 first, u32 index);
  u32 Register();
  u32 Frame(const s_Type* type);
  void Place(s_Variable* var, u32 registers_needed);

  void Statement(const s_Stmt* s);
  void Variable(const s_Stmt* s);
  void Loop(const s_Stmt* s);
  bool CountedLoop(const s_Stmt* s, u32 body);
  void Select(const s_Stmt* s);
  void Answer(const s_Stmt* s);
  void End();

  u32 Value(s_Expr* e, u32 want = ANY);
  void Effect(s_Expr* e);
  void JumpIf(s_Expr* e, bool when, u32 label);
  u32 Binary(s_Expr* e, u32 want);
  u32 Truth(s_Expr* e, u32 want);
  u32 Convert(s_Expr* e, u32 want);
  u32 Set(s_Expr* e, u32 want, bool needed);
  u32 Update(s_Expr* e, u32 want, bool needed);
  u32 Choice(s_Expr* e, u32 want);
  u32 Call(s_Expr* e, u32 want, bool needed);
  void Native(s_Expr* e, u32 base);
  u32 Constant(u32 value, u32 want);
  u32 Result(u32 want, u32 kept);

  s_Where Locate(s_Expr* place);
  s_Where Pointed(s_Expr* pointer);
  u32 Load(const s_Where& w, const s_Type* type, u32 want, u32 kept);
  bool IsWord(const s_Where& w, const s_Type* type) const;
  void Store(const s_Where& w, const s_Type* type, u32 value);
  u32 Address(const s_Where& w, u32 want, u32 kept);
};
