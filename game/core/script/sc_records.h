// The records of sc_records.def as the game uses them, and what carries them over to scripts and back.
#pragma once

#include "engine/script/handles.h"
#include "engine/script/records.h"

// Turns one list of records into two things by including sc_records.def twice under different
// macros. The first pass makes a C++ struct of each record. The second makes a t_SCR_Data
// specialization that tells, field by field, where a value lies in the struct and how many bytes
// it takes on the script's side. The structs have to come first, because the second pass measures
// them with offsetof and sizeof. Static asserts at the end of each specialization stop the build
// when the two sides disagree.
class c_GM_Hideout;
class c_GM_PL_script;
class c_GNT_player;
class c_MANM_Animation;
class c_weap;
struct s_GM_item;
struct s_NOD;
struct s_OPT_Table;

using f32 = float;

#define RECORD(name, words) struct name {
#define U32(name) u32 name = 0;
#define I32(name) i32 name = 0;
#define F32(name) float name = 0;
#define U16(name) u16 name = 0;
#define VEC(name) c_Vector3 name;
#define U32N(name, count) u32 name[count] = {};
#define F32N(name, count) float name[count] = {};
#define CHARS(name, count) char name[count] = {};
// Two names for the same word. A union takes one default initializer, so the first member carries
// the zero, and the layout below is measured through the first name alone.
#define BOTH(type1, name1, type2, name2) \
  union {                                \
    type1 name1 = 0;                     \
    type2 name2;                         \
  };
#define OBJECT(type, name) type* name = nullptr;
#define ANYBODY(type, name) type* name = nullptr;
#define TEXT(name) const char* name = nullptr;
#define WIDE(name) const char16_t* name = nullptr;
#define ONE(type, name) const type* name = nullptr;
// In this pass the count is dropped. It names another field of the same record, whose offset the
// second pass stores so that the length can be looked up at run time.
#define MANY(type, name, count) const type* name = nullptr;
#define MANY_U32(name, count) const u32* name = nullptr;
#define MANY_U8(name, count) const u8* name = nullptr;
#define PART(type, name, count) type name[count];
#define END(name) \
  }               \
  ;
#include "game/core/script/sc_records.def"
#include "game/core/script/sc_records_end.h"

// R is the alias that RECORD sets up in each specialization, so these helpers work only between
// RECORD and END.
#define SC_FIELD(what, align, items, name, bytes, count, entry, kind, record) \
  {e_SCR_Field::what, align, items, offsetof(R, name), bytes, count, entry, kind, record},
#define SC_PLAIN(name, align) SC_FIELD(plain, align, 1, name, sizeof(R::name), SCR_ONE, 0, 0, nullptr)
// The 4 is the size of the script's reference, whatever a pointer takes in C++, while sizeof(type)
// is the C++ size of one entry. The entry's own t_SCR_Data must be complete here, so a record has
// to stand in the list before those that point to it.
#define SC_ARRAY(type, name, count) SC_FIELD(array, 4, 1, name, 4, count, sizeof(type), 0, t_SCR_Data<type>::record)

// The size is given in script words of 4 bytes: a record of 6 words takes 24.
#define RECORD(type, words)                         \
  template <>                                       \
  struct t_SCR_Data<type> {                         \
    using R = type;                                 \
    static constexpr std::string_view name = #type; \
    static constexpr u32 size = words * 4;          \
    static constexpr s_SCR_Field fields[] = {
#define U32(name) SC_PLAIN(name, 4)
#define I32(name) SC_PLAIN(name, 4)
#define F32(name) SC_PLAIN(name, 4)
#define U16(name) SC_PLAIN(name, 2)
#define VEC(name) SC_PLAIN(name, 4)
#define U32N(name, count) SC_PLAIN(name, 4)
#define F32N(name, count) SC_PLAIN(name, 4)
#define CHARS(name, count) SC_PLAIN(name, 1)
#define BOTH(type1, name1, type2, name2) SC_PLAIN(name1, 4)
#define OBJECT(type, name) SC_FIELD(object, 4, 1, name, 4, SCR_ONE, 0, SCR_KindOf<type>(), nullptr)
#define ANYBODY(type, name) SC_FIELD(object_any, 4, 1, name, 4, SCR_ONE, 0, SCR_KindOf<type>(), nullptr)
#define TEXT(name) SC_FIELD(text, 4, 1, name, 4, SCR_ONE, 0, 0, nullptr)
#define WIDE(name) SC_FIELD(wide, 4, 1, name, 4, SCR_ONE, 0, 0, nullptr)
#define ONE(type, name) SC_ARRAY(type, name, SCR_ONE)
#define MANY(type, name, count) SC_ARRAY(type, name, offsetof(R, count))
#define MANY_U32(name, count) SC_ARRAY(u32, name, offsetof(R, count))
#define MANY_U8(name, count) SC_ARRAY(u8, name, offsetof(R, count))
#define PART(type, name, count) SC_PLAIN(name, 4)
// The first assert compares the sum of the fields with the declared words, which catches a field
// added without raising the number. The second holds plain records to the same size in C++, so
// padding can't slip in.
#define END(type)                                                                                                \
  }                                                                                                              \
  ;                                                                                                              \
  static constexpr s_SCR_Record layout{#type, size, sizeof(R), fields, std::size(fields), SCR_AllPlain(fields)}; \
  static constexpr const s_SCR_Record* record = &layout;                                                         \
  }                                                                                                              \
  ;                                                                                                              \
  static_assert(SCR_ScriptSize(t_SCR_Data<type>::fields) == t_SCR_Data<type>::size, #type " has another size");  \
  static_assert(!t_SCR_Data<type>::layout.plain || sizeof(type) == t_SCR_Data<type>::size, #type " is not in place");
#include "game/core/script/sc_records.def"
#include "game/core/script/sc_records_end.h"
#undef SC_FIELD
#undef SC_PLAIN
#undef SC_ARRAY

// The same records as declarations for the script compiler.
extern const char* const GAM_SCR_records;
