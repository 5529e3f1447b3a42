// Records that scripts and handlers exchange. Scripts see 32-bit words, handlers real pointers; one table per record
// says how each field is carried over. A record without pointers is the same on both sides and is not copied.
#pragma once

#include <cstddef>
#include <string_view>

#include "base/box.h"
#include "base/types.h"

enum class e_SCR_Field : u8 {
  plain,       // same bytes on both sides
  object,      // handle <-> pointer, `items` of them in a row
  object_any,  // the same, and SCR_NOBODY <-> pointer value -1
  text,        // address <-> const char*
  wide,        // address <-> const char16_t*
  array        // address <-> pointer to `count field` entries (or to one)
};

constexpr u16 SCR_ONE = 0xffff;  // in place of the offset of a count field: the array has one entry

struct s_SCR_Record;

struct s_SCR_Field {
  e_SCR_Field what = e_SCR_Field::plain;
  u8 align = 4;
  u16 items = 1;
  u16 native = 0;                        // offset in the native record
  u16 bytes = 4;                         // size as scripts see it
  u16 count = SCR_ONE;                   // array: native offset of its u32 count
  u16 entry = 0;                         // array: native size of an entry
  u32 kind = 0;                          // object: its kind
  const s_SCR_Record* record = nullptr;  // array: layout of an entry, null when it is plain
};

struct s_SCR_Record {
  const char* name;
  u32 script_size;
  u32 native_size;
  const s_SCR_Field* fields;
  u32 count;
  bool plain;  // no pointers: handed over in place
};

constexpr u32 SCR_AlignUp(u32 value, u32 align) { return (value + align - 1) / align * align; }

template <size_t N>
constexpr u32 SCR_ScriptSize(const s_SCR_Field (&fields)[N]) {
  u32 end = 0;
  u32 widest = 1;
  for (const s_SCR_Field& f : fields) {
    end = SCR_AlignUp(end, f.align) + f.bytes;
    if (f.align > widest) widest = f.align;
  }
  return SCR_AlignUp(end, widest);
}

template <size_t N>
constexpr bool SCR_AllPlain(const s_SCR_Field (&fields)[N]) {
  for (const s_SCR_Field& f : fields) {
    if (f.what != e_SCR_Field::plain) return false;
  }
  return true;
}

// What stands behind a pointer in a signature: its type word and, for converted records, the layout.
template <class T>
struct t_SCR_Data {
  static constexpr std::string_view name{};
  static constexpr const s_SCR_Record* record = nullptr;
};
#define SCR_DATA(type)                                     \
  template <>                                              \
  struct t_SCR_Data<type> {                                \
    static constexpr std::string_view name = #type;        \
    static constexpr const s_SCR_Record* record = nullptr; \
  }

SCR_DATA(c_Vector3);
SCR_DATA(s_sphere);
SCR_DATA(c_BoxOriented);
