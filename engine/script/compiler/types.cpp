/*
 * Builds the types of a script so that the same number, pointer, array or const form is found
 * again at one address. Derived types are looked up by what they are made of, and New keeps them
 * in a deque, which leaves its elements in place as it grows. A record starts without size or
 * fields, so that pointers to it can exist before Complete lays it out.
 */
#include <algorithm>

#include "base/format.h"
#include "engine/script/compiler/tree.h"

// `all` is declared before these pointers and so is ready when Number puts the first type into it.
c_Types::c_Types()
    : nothing(Number("void", e_Kind::nothing, 0, false)),
      i_8(Number("char", e_Kind::whole, 1, true)),
      u_8(Number("unsigned char", e_Kind::whole, 1, false)),
      i_16(Number("short", e_Kind::whole, 2, true)),
      u_16(Number("unsigned short", e_Kind::whole, 2, false)),
      i_32(Number("int", e_Kind::whole, 4, true)),
      u_32(Number("unsigned long", e_Kind::whole, 4, false)),
      real(Number("float", e_Kind::real, 4, true)),
      unknown(Number("unknown", e_Kind::whole, 4, true)) {}

s_Type* c_Types::New(const s_Type& type) {
  all.push_back(type);
  s_Type* t = &all.back();
  // Only Constant brings a `plain` of its own; other types are their own plain form.
  if (!t->plain) t->plain = t;
  return t;
}

const s_Type* c_Types::Number(const char* name, e_Kind kind, u32 size, bool is_signed) {
  s_Type t;
  t.name = name;
  t.kind = kind;
  t.size = size;
  t.align = size ? size : 1;
  t.is_signed = is_signed;
  return New(t);
}

const s_Type* c_Types::Pointer(const s_Type* to) {
  const s_Type*& known = pointers[to];
  if (known) return known;
  s_Type t;
  t.name = to->name + "*";
  t.kind = e_Kind::pointer;
  t.size = t.align = 4;
  t.to = to;
  known = New(t);
  return known;
}

const s_Type* c_Types::Array(const s_Type* of, u32 count) {
  const s_Type*& known = arrays[{of, count}];
  if (known) return known;
  s_Type t;
  t.name = FMT_Text("%s[%u]", of->name, count);
  t.kind = e_Kind::array;
  t.size = of->size * count;
  t.align = of->align;
  t.count = count;
  t.to = of;
  t.is_constant = of->is_constant;
  known = New(t);
  return known;
}

const s_Type* c_Types::Constant(const s_Type* type) {
  if (type->is_constant) return type;
  s_Type*& known = constants[type];
  if (known) return known;
  s_Type t = *type;
  t.name = "const " + type->name;
  t.is_constant = true;
  t.plain = type;
  known = New(t);
  return known;
}

s_Type* c_Types::Record(const std::string& name) {
  records.push_back({name, {}, false});
  s_Type t;
  t.name = name;
  t.kind = e_Kind::record;
  t.record = &records.back();
  return New(t);
}

void c_Types::Complete(s_Type* type, std::vector<s_Field> fields) {
  for (s_Field& f : fields) {
    if (f.shared) {
      // Reads the field before, so the first field must not be a shared one.
      f.offset = (&f)[-1].offset;
      continue;
    }
    // Rounds up to the field's alignment: char, int, short get the offsets 0, 4 and 8, and the
    // size of 10 becomes 12 at the end.
    f.offset = (type->size + f.type->align - 1) / f.type->align * f.type->align;
    type->size = f.offset + f.type->size;
    type->align = std::max(type->align, f.type->align);
  }
  type->size = (type->size + type->align - 1) / type->align * type->align;
  type->record->fields = std::move(fields);
  type->record->complete = true;
  // A const form made while the record was incomplete has copied size 0 and alignment 1, so it is
  // brought up to date.
  if (s_Type* constant = constants[type]) {
    constant->size = type->size;
    constant->align = type->align;
  }
}
