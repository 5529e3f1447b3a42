// Reads a script in two goes: first all declarations, so that their order is free, then one function body at a time.
#pragma once

#include <functional>
#include <memory>

#include "base/nearest.h"
#include "engine/script/byte_code.h"
#include "engine/script/compiler/builder.h"
#include "engine/script/compiler/listing.h"

// Longer texts are refused: reading them would use up the stack.
constexpr u32 SCR_MAX_NESTING = 200;    // brackets, blocks, operators before a value
constexpr u32 SCR_MAX_IN_A_ROW = 1000;  // operators, "else if"
constexpr size_t SCR_MAX_PARAMETERS = 60;

class c_Parser {
 public:
  // Names the file that has to be included for a name, or answers nothing.
  using t_WhereKnown = std::function<std::string(const std::string& name)>;

  c_Parser(c_Report& r, c_Tokens& tokens, s_SCR_Program& p, c_Listing& l, t_WhereKnown where)
      : report(r),
        list(tokens.list),
        program(p),
        listing(l),
        build(r, types),
        where_known(std::move(where)),
        names_lost(tokens.names_lost) {}

  void AddNative(const char* sig);
  void Declarations();
  void ListRecords();   // all that were declared, as if each was used
  s_Callable* Entry();  // null when it is missing, which is noted

  struct s_Body {
    s_Callable* function = nullptr;
    std::vector<s_Variable*> parameters;
    s_Stmt* block = nullptr;
  };
  // Null when the body has errors.
  std::unique_ptr<s_Body> ReadBody(s_Callable& function);

  std::vector<s_Callable*> functions;  // of the script, by index
  u32 Literal(const void* data, u32 size, u32 align);

 private:
  // A start value: one expression or a list in brackets.
  struct s_Start {
    s_Expr* value = nullptr;
    std::vector<s_Start> list;
    const s_Token* at = nullptr;
  };
  struct s_Declared {
    const s_Token* name = nullptr;
    const s_Type* type = nullptr;
    bool open = false;  // array whose size its start value gives
  };
  using t_Scope = std::map<std::string, s_Variable*>;

  c_Report& report;
  std::vector<s_Token>& list;
  s_SCR_Program& program;
  c_Listing& listing;
  c_Types types;
  c_Builder build;
  t_WhereKnown where_known;
  std::set<std::string> doubtful;  // names that an error has been told of, or that stood beside one
  bool names_lost;                 // with a declaration or a file that could not be read
  u32 at = 0;

  std::map<std::string, const s_Type*> type_names;
  std::map<std::string, s_Type*> record_names;
  std::map<std::string, u32> constants;
  std::map<std::string, std::vector<s_Callable*>> callables;
  std::map<std::string, u32> literals;
  std::deque<s_Callable> all_callables;
  std::deque<s_Variable> variables;
  std::deque<s_Stmt> statements;
  std::vector<t_Scope> scopes{1};
  s_Callable* current = nullptr;
  u32 loops = 0, selects = 0;
  s_Stmt* select = nullptr;  // innermost switch
  u32 nesting = 0;

  // tokens
  const s_Token& Now() const { return list[at]; }
  const s_Token& After(u32 n) const { return list[std::min<size_t>(at + n, list.size() - 1)]; }
  const s_Token& Take() { return list[at + 1 < list.size() ? at++ : at]; }
  bool IsSign(std::string_view sign) const { return Now().what == e_Token::sign && Now().value == Sign(sign); }
  bool IsWord(std::string_view word) const { return Now().what == e_Token::name && Now().text == word; }
  bool TakeSign(std::string_view sign);
  bool TakeWord(std::string_view word);
  const s_Token& Need(std::string_view sign);
  const s_Token& NeedName();
  bool OnNewLine() const;
  s_Token Gap() const;
  bool NextName();
  void EndStatement();
  void SkipStatement(u32 from);
  void SkipBody();

  // names that don't exist
  void Unknown(const s_Token& name, const char* what);  // told once
  void LookAtNames(c_Nearest* nearest) const;
  bool IsKnown(const std::string& name) const;
  void MendWord(std::string_view only = {});

  // declarations (declarations.cpp)
  void TopLevel();
  void ReadRecord(const s_Token& name);
  void ReadEnum();
  bool IsType() const;
  const s_Type* ReadType();
  const s_Type* ReadNumberType();
  const s_Type* UnknownType();
  const s_Token& OnlyName();
  const s_Type* ReadPointers(const s_Type* type);
  s_Declared ReadDeclarator(const s_Type* base);
  void ReadFunction(const s_Declared& d);
  void ReadParameters(s_Callable* f);
  void Declare(const s_Callable& f);
  void ReadGlobal(s_Declared d);
  void PlaceGlobal(s_Variable* var, const std::vector<u8>& start);
  s_Start ReadStart();
  void SizeFromStart(s_Declared* d, const s_Start& start);
  using t_Store = std::function<void(const s_Type*, u32 offset, s_Expr*)>;
  void Spread(const s_Start& start, const s_Type* type, u32 offset, const t_Store& store);
  void StoreConstant(std::vector<u8>* to, const s_Type* type, u32 offset, s_Expr* value);
  const s_Type* SignatureType(std::string_view word);
  void CheckNew(const s_Token& name);

  // statements (statements.cpp)
  s_Stmt* NewStmt(e_Stmt what);
  s_Stmt* Block();
  s_Stmt* Statement();
  s_Stmt* Body();
  s_Stmt* PlainStatement();
  s_Stmt* Local();
  void LocalStart(s_Variable* var, const s_Start& start, s_Stmt* out);
  s_Stmt* If();
  s_Stmt* While();
  s_Stmt* Do();
  void NeedThreeParts() const;
  s_Stmt* For();
  s_Stmt* Switch();
  s_Stmt* Case();
  s_Stmt* Return();
  template <class T>
  void InBrackets(T&& read);
  s_Expr* Test();
  s_Expr* Always() { return build.Constant(1, types.i_32, &Now()); }
  void OpenScope() { scopes.emplace_back(); }
  void CloseScope();

  // expressions (expressions.cpp)
  s_Expr* Expression();
  s_Expr* Assignment();
  s_Expr* Conditional();
  s_Expr* BinaryFrom(u32 level);
  s_Expr* Prefix();
  s_Expr* Postfix();
  s_Expr* Primary();
  s_Expr* Name(const s_Token& name);
  s_Expr* TextLiteral();
  s_Expr* SizeOf();
  std::vector<s_Expr*> Arguments();
  void CheckIndex(const s_Expr* array, const s_Expr* index, bool address_only);
  void CheckFormat(const s_Expr* call);
  u32 ConstantNumber(const char* what);
  const s_Type* TypeInBrackets();
  s_Variable* Find(const std::string& name) const;
};

// Counts how deeply the text is nested while it lives.
struct s_Deeper {
  s_Deeper(u32& depth, c_Report& report, const s_Token& at) : depth(depth) {
    depth++;
    if (depth > SCR_MAX_NESTING) {
      depth--;
      report.Stop(at, "nested too deep");
    }
  }
  ~s_Deeper() { --depth; }
  s_Deeper(const s_Deeper&) = delete;
  u32& depth;
};
