/*
 * Gives each type it meets a number in the program's type table and lists variables and records
 * under those numbers. Globals are gathered until EndOfGlobals makes one record of them, while
 * locals and exchanged records go into the program at once. All of them share the map in Type, so
 * a type is entered once.
 */
#include "engine/script/compiler/listing.h"

void c_Listing::Global(const s_Variable& var) { globals.push_back({var.name, Type(var.type), var.at}); }

void c_Listing::EndOfGlobals() { program.list = program.types.Record(program.variables, std::move(globals)); }

void c_Listing::Local(const s_Type* type, u32 place) {
  program.locals.push_back({static_cast<u32>(program.code.size()), place, Type(type)});
}

void c_Listing::Exchanged(const s_Type* type) {
  while (type->to) type = type->to;
  type = type->plain;
  // Entered before its fields are followed, so a record that points to itself ends here.
  if (type->kind != e_Kind::record || !type->record->complete || !exchanged.insert(type).second) return;
  program.records.push_back({type->name, Type(type)});
  for (const s_Field& field : type->record->fields) Exchanged(field.type);
}

u32 c_Listing::Type(const s_Type* type) {
  const auto found = known.find(type->plain);
  return found != known.end() ? found->second : known[type->plain] = NewType(type->plain);
}

u32 c_Listing::NewType(const s_Type* type) {
  if (type->kind == e_Kind::real) return VALUE_REAL;
  // The target is not followed, so records may point to each other.
  if (type->kind == e_Kind::pointer) return VALUE_ADDRESS;
  if (type->kind == e_Kind::array) return program.types.Array(Type(type->to), type->count);
  if (type->kind == e_Kind::record) {
    std::vector<s_SCR_Part> parts;
    for (const s_Field& field : type->record->fields) {
      if (!field.shared) parts.push_back({field.name, Type(field.type), field.offset});
    }
    return program.types.Record(type->size, std::move(parts));
  }
  if (type->size == 1) return type->is_signed ? VALUE_I8 : VALUE_U8;
  if (type->size == 2) return type->is_signed ? VALUE_I16 : VALUE_U16;
  return type->is_signed ? VALUE_I32 : VALUE_U32;
}
