// What a script's variables are called and made of. Its compiled file tells it and saved games keep it, so that values
// find their variables again after the script has changed, and writers into a variable know where it ends.
#pragma once

#include <string>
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
};
