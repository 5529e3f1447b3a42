// Records of scripts in saved games.
#pragma once

#include <type_traits>

#include "engine/files/block_fields.h"
#include "engine/script/api.h"
#include "game/core/script/sc_records.h"

// Makes one GAM_SAV_LayoutFields for each record listed in sc_records.def and saves script records
// with it, field by field under their names. The macros turn the list into function bodies, and
// the same body serves writing, where the record is const, and reading. The requires clause ties
// each body to exactly one type. Reading tries the named fields first and falls back to the raw
// bytes that earlier saves hold.
#define RECORD(type, words)                             \
  template <class IO, class R>                          \
  requires std::is_same_v<std::remove_const_t<R>, type> \
  void GAM_SAV_LayoutFields([[maybe_unused]] const IO& io, [[maybe_unused]] R& record) {
#define FIELD(name) io(NAMED(record.name));
// Types and counts from the list are dropped in these macros, since the member itself brings its
// type and length along.
#define U32(name) FIELD(name)
#define I32(name) FIELD(name)
#define F32(name) FIELD(name)
#define U16(name) FIELD(name)
#define VEC(name) FIELD(name)
#define U32N(name, count) FIELD(name)
#define F32N(name, count) FIELD(name)
#define CHARS(name, count) FIELD(name)
// Of the two members only the first is saved; the second name and both types are dropped.
#define BOTH(type1, name1, type2, name2) FIELD(name1)
// Members of this sort and of those down to MANY_U8 leave nothing in the body, so they are neither
// written nor read.
#define OBJECT(type, name)
#define ANYBODY(type, name)
#define TEXT(name)
#define WIDE(name)
#define ONE(type, name)
#define MANY(type, name, count)
#define MANY_U32(name, count)
#define MANY_U8(name, count)
// A record within the record is laid out by the function of its own type, part by part, so its
// fields keep their names too.
#define PART(type, name, count) io.Along(NAMED(record.name), [&](auto& part) { GAM_SAV_LayoutFields(io, part); });
#define END(type) }
#include "game/core/script/sc_records.def"
#include "game/core/script/sc_records_end.h"
#undef FIELD

// With the name under which earlier saves hold the record's bytes.
#define SCRIPT_RECORD(record) c_SAV_Names(#record " fields"), c_SAV_Names(#record), record

// The former name is accepted only so that SCRIPT_RECORD fits both directions; writing uses the
// form with fields alone.
template <class T>
requires(t_SCR_Data<T>::layout.plain) void GAM_SAV_ScriptRecord(const s_SAV_Writer& out, c_SAV_Names fields,
                                                                c_SAV_Names, const T& record) {
  out.Record(fields, [&] { GAM_SAV_LayoutFields(out, record); });
}
template <class T>
requires(t_SCR_Data<T>::layout.plain) void GAM_SAV_ScriptRecord(const s_SAV_Reader& in, c_SAV_Names fields,
                                                                c_SAV_Names former, T& record) {
  // For SCRIPT_RECORD(info) this looks for "info fields" and, if that is not there, for "info",
  // whose bytes are converted from the record's first form by the type's name.
  if (in.Record(fields, [&] { GAM_SAV_LayoutFields(in, record); })) return;
  in.Field(former, [&] {
    const u32 size = static_cast<u32>(in.Left());
    // If the bytes cannot be taken, the record keeps what it held before.
    if (const u8* const bytes = in.Take(size))
      SCR_ReadFirstForm(t_SCR_Data<T>::name, bytes, size, &record, sizeof record);
  });
}
