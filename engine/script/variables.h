// What a script's variables are called and made of. Its compiled file tells it and saved games keep it, so that values
// find their variables again after the script has changed, and writers into a variable know where it ends.
#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "base/types.h"

// The single values. Types are numbered; these come first and are in no file.
enum e_SCR_Value : u32 {
  VALUE_I8,
  VALUE_U8,
  VALUE_I16,
  VALUE_U16,
  VALUE_I32,
  VALUE_U32,
  VALUE_REAL,
  VALUE_ADDRESS,
  VALUES
};

struct s_SCR_Part {
  std::string name;
  u32 type = 0;
  u32 at = 0;
};

struct s_SCR_Type {
  u32 size = 0;
  u32 depth = 0;                  // of arrays and records in each other
  u32 of = 0;                     // array
  u32 count = 0;                  // array: its entries, else 0
  std::vector<s_SCR_Part> parts;  // record: one behind the other
};

// A type is made only of those before it. All variables of a script are one record.
struct s_SCR_Types {
  std::vector<s_SCR_Type> all;

  s_SCR_Types();
  u32 Array(u32 of, u32 count);
  u32 Record(u32 size, std::vector<s_SCR_Part> parts);
  void Write(s_ByteWriter* w, u32 end) const;  // those before `end`
  bool Read(s_ByteReader* in);                 // false when one cannot be
  // The part of a record that lies there, and how far into it.
  bool FindPart(u32 record, u32 at, u32* type, u32* offset) const;
  // Bytes to the end of a value, or of the array of characters of this size within it.
  u32 Room(u32 type, u32 at, u32 char_size) const;
};

// Carries the values of variables over to where variables of the same names are now.
class c_SCR_Carrier {
 public:
  c_SCR_Carrier(const s_SCR_Types& from, const s_SCR_Types& to, bool with_addresses)
      : from(from), to(to), with_addresses(with_addresses) {}
  // False when nothing of it has a place any more; that keeps what it had.
  bool Carry(u32 from_type, const u8* value, u32 to_type, u8* place);
  u32 CarryRecord(u32 from_type, const u8* value, u32 to_type, u8* place);  // how many of its parts have a place

  const std::set<std::string>& GetLost() const { return lost; }  // names of what has no place any more
  // Whoever needs a variable that was not known before may miss a value that has lost its place: perhaps it only has
  // another name. All alike, it doesn't matter which is which.
  bool MayMissValues() const {
    return !lost_numbers.empty() && !new_numbers.empty() && (lost_numbers != new_numbers || new_numbers.size() > 1);
  }

 private:
  struct s_Match {                          // of two records
    std::vector<const s_SCR_Part*> before;  // where each part was
    std::vector<const s_SCR_Part*> lost;
  };
  const s_SCR_Types& from;
  const s_SCR_Types& to;
  bool with_addresses;
  std::map<std::pair<u32, u32>, s_Match> matches;
  std::set<std::string> lost;
  std::set<i64> lost_numbers, new_numbers;

  const s_Match& Match(u32 from_type, u32 to_type);
  bool CarrySingle(u32 from_type, const u8* value, u32 to_type, u8* place) const;
  bool CarryArray(const s_SCR_Type& a, const u8* value, const s_SCR_Type& b, u8* place);
};
