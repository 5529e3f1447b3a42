// The fields of records in saved games, in both directions: `io(NAMED(a.x, a.y))` writes or reads them.
//
// Each field lies there with its name and its length, in records within records and in lists too. So whoever changes a
// record needs to think of no save: a field that one lacks stays as it is in the record that is read into, and what the
// record no longer has is passed over.
#pragma once

#include <algorithm>
#include <array>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/box.h"
#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/files/field_names.h"
#include "engine/files/nameless_fields.h"

struct s_NOD;

// Records whose form is fixed elsewhere, and which grow at their end only, lie there as in memory.
template <class T>
constexpr bool SAV_IS_FIXED = std::is_arithmetic_v<T> || std::is_enum_v<T>;
template <>
inline constexpr bool SAV_IS_FIXED<bool> = false;
template <class T, size_t COUNT>
constexpr bool SAV_IS_FIXED<T[COUNT]> = SAV_IS_FIXED<T>;
template <class T, size_t COUNT>
constexpr bool SAV_IS_FIXED<std::array<T, COUNT>> = SAV_IS_FIXED<T>;
template <>
inline constexpr bool SAV_IS_FIXED<c_Vector3> = true;
template <>
inline constexpr bool SAV_IS_FIXED<s_sphere> = true;
template <>
inline constexpr bool SAV_IS_FIXED<c_BoxOriented> = true;

struct s_SAV_Writer {
  static constexpr bool reading = false;
  s_ByteWriter* bytes = nullptr;

  explicit s_SAV_Writer(s_ByteWriter& to) : bytes(&to) {}

  template <class... T>
  void operator()(c_SAV_Names names, const T&... values) const {
    static_assert(sizeof...(T) > 0);
    (Named(names.Next(), [&] { Value(values); }), ...);
  }
  // `write` puts values into the field, as they follow.
  template <class F>
  void Field(c_SAV_Names name, F write) const {
    Named(name.Next(), write);
  }
  // `write` puts the named fields of a record; of each entry of a list.
  template <class F>
  void Record(c_SAV_Names name, F write) const {
    Named(name.Next(), write);
  }
  template <class T, class F>
  void Record(c_SAV_Names name, T&& record, F write) const {
    Named(name.Next(), [&] { write(record); });
  }
  template <class L, class F>
  void Each(c_SAV_Names name, L&& list, F write, size_t = 0) const {
    Named(name.Next(), [&] {
      for (auto& entry : list) Entry([&] { write(entry); });
    });
  }
  template <class F>
  void Entry(F write) const {
    const size_t begin = bytes->bytes.size();
    Value(u32{0});
    write();
    const u32 length = static_cast<u32>(bytes->bytes.size() - begin - sizeof length);
    memcpy(bytes->bytes.data() + begin, &length, sizeof length);
  }
  template <class L, class F>
  void Along(c_SAV_Names name, L&& list, F write) const {
    Each(name, list, write);
  }
  void Former(size_t) const {}
  void CountAhead() const {}

  // ---- within a field ----
  void Block(const void* data, size_t size) const { bytes->Block(data, size); }
  template <class T>
  void Value(const T& value) const {
    if constexpr (std::is_same_v<T, bool>) {
      Value(u32{value});
    } else {
      static_assert(SAV_IS_FIXED<T>, "lay out its fields");
      Block(&value, sizeof value);
    }
  }
  // The number of characters with the terminating zero, then the characters; none for an empty text.
  template <class C>
  void Value(const std::basic_string<C>& text) const {
    const size_t count = text.empty() ? 0 : text.size() + 1;
    Value(static_cast<u32>(count));
    Block(text.c_str(), count * sizeof(C));
  }
  template <class T>
  void Value(const std::vector<T>& list) const {
    Value(static_cast<u32>(list.size()));
    if constexpr (SAV_IS_FIXED<T>)
      Block(list.data(), list.size() * sizeof(T));
    else
      for (const T& value : list) Value(value);
  }

 protected:
  template <class F>
  void Named(std::string_view name, F write) const {
    Name(name);
    Entry(write);
  }

 private:
  void Name(std::string_view name) const;
};

// The number of its entity, then its own id only when the entity has a number.
void GAM_SAV_ExtendNod(const s_SAV_Writer& out, s_NOD* nod);

// Looks at bytes that others hand down and judge when all is read: what lies beyond their end reads as 0. Numbers that
// are not finite become 0.
struct s_SAV_Reader {
  static constexpr bool reading = true;
  s_ByteReader* bytes = nullptr;
  s_SAV_Nameless* nameless = nullptr;

  explicit s_SAV_Reader(s_ByteReader& from, s_SAV_Nameless* old = nullptr) : bytes(&from), nameless(old) {}

  template <class... T>
  void operator()(c_SAV_Names names, T&... values) const {
    static_assert(sizeof...(T) > 0);
    (Named(names.Next(), [&] { Only(values); }), ...);
  }
  // False: there is no field of that name, and `read` was not called.
  template <class F>
  bool Field(c_SAV_Names name, F read) const {
    return Named(name.Next(), read);
  }
  template <class F>
  bool Record(c_SAV_Names name, F read) const {
    return Named(name.Next(), [&] {
      CheckFields();
      read();
    });
  }
  template <class T, class F>
  bool Record(c_SAV_Names name, T&& record, F read) const {
    return Record(name, [&] { read(record); });
  }
  template <class F>
  bool Each(c_SAV_Names name, F read) const {
    return Named(name.Next(), [&] { Entries(read); });
  }
  // In place of what the list holds; more entries than it has room for are a failure.
  template <class L, class F>
  bool Each(c_SAV_Names name, L& list, F read, size_t room = 0xFFFFFFFF) const {
    return Named(name.Next(), [&] {
      if constexpr (requires { list.clear(); }) {
        list.clear();
        Entries([&] { list.size() < room ? read(list.emplace_back()) : Fail(); });
      } else {
        list.count = 0;
        Entries([&] {
          auto* const entry = list.Add(std::decay_t<decltype(*list.begin())>());
          entry ? read(*entry) : Fail();
        });
      }
    });
  }
  // A list that ends with that word in blocks without names.
  template <class F>
  bool EachUntil(u32 end, c_SAV_Names name, F read) const {
    if (!nameless) return Each(name, read);
    return Named(name.Next(), [&] {
      while (!Failed() && s_ByteReader(*bytes).U32() != end) read();
      Word();
    });
  }
  // A list whose entries are there already.
  template <class L, class F>
  bool Along(c_SAV_Names name, L&& list, F read) const {
    return Named(name.Next(), [&] {
      u32 left = nameless && nameless->entries ? nameless->entries : 0xFFFFFFFF;
      for (auto& entry : list) {
        if (nameless && left-- > 0) read(entry);
        if (!nameless && Left()) Entry([&] { read(entry); });
      }
    });
  }
  // What only blocks without names hold: so many bytes, the length of a list that comes a little later.
  void Former(size_t size) const {
    if (nameless) Take(size);
  }
  void CountAhead() const {
    if (nameless) nameless->count = Word();
  }

  // ---- within a field ----
  size_t Left() const { return bytes->Left(); }
  void Block(void* out, size_t size) const { bytes->Block(out, size); }  // as it lies
  template <class T>
  void Value(T& value) const {
    if constexpr (std::is_same_v<T, bool>) {
      value = Word() != 0;
    } else {
      static_assert(SAV_IS_FIXED<T>, "lay out its fields");
      constexpr bool CAN_GROW = std::is_class_v<T> || std::is_array_v<T>;
      Block(&value, CAN_GROW && Left() ? std::min(Left(), sizeof value) : sizeof value);
      MakeFinite(value);
    }
  }
  template <class C>
  void Value(std::basic_string<C>& text) const {
    text.clear();
    const size_t count = Word();
    const u8* const stored = Take(count * sizeof(C));
    if (!stored) return;
    text.resize(count);
    memcpy(text.data(), stored, count * sizeof(C));
    text.resize(std::char_traits<C>::length(text.c_str()));
  }
  template <class T>
  void Value(std::vector<T>& list) const {
    list.clear();
    const size_t count = Word();
    if constexpr (SAV_IS_FIXED<T>) {
      if (count > Left() / sizeof(T)) return Fail();
      list.resize(count);
      Block(list.data(), count * sizeof(T));
      for (T& value : list) MakeFinite(value);
    } else {
      for (size_t i = 0; i < count && !Failed(); i++) Value(list.emplace_back());
    }
  }
  template <class T>
  T Get() const {
    T value{};
    Value(value);
    return value;
  }
  u32 Word() const { return Get<u32>(); }
  // Moves on and gives the bytes where they lie; null when they are not all there.
  const u8* Take(size_t size) const {
    const u8* const from = size <= Left() ? bytes->data + bytes->position : nullptr;
    bytes->Skip(size);
    return from;
  }

  void Fail() const { bytes->failed = true; }  // what was read cannot be believed: the block is broken
  bool Failed() const { return bytes->failed; }
  void CheckFields() const;  // they fill the record, or the block is broken

 private:
  struct s_Around {
    s_ByteReader bytes;
    std::string record;
  };

 protected:
  template <class F>
  bool Named(std::string_view name, F read) const {
    s_Around around;
    if (!Enter(name, &around)) return false;
    read();
    Leave(around);
    return true;
  }

 private:
  bool Enter(std::string_view name, s_Around* around) const;
  bool EnterNamed(u32 name, s_Around* around) const;
  bool EnterNameless(std::string_view name, s_Around* around) const;
  void Leave(const s_Around& around) const;
  void Narrow(size_t length, s_Around* around) const;

  template <class T>
  static void MakeFinite(T& value) {
    if constexpr (std::is_array_v<T>) {
      for (auto& element : value) MakeFinite(element);
    } else if constexpr (std::is_same_v<T, c_BoxOriented>) {
      for (c_Vector3* v : {&value.center, &value.axis_x, &value.axis_y, &value.axis_z}) MakeFinite(*v);
      for (float* half : {&value.half_x, &value.half_y, &value.half_z}) MakeFinite(*half);
    } else if constexpr (std::is_floating_point_v<T> || std::is_same_v<T, c_Vector3>) {
      if (!IsFinite(value)) value = {};
    }
  }

  template <class F>
  void Entry(F read) const {
    s_Around around;
    Narrow(Word(), &around);
    CheckFields();
    read();
    Leave(around);
  }
  template <class F>
  void Entries(F read) const {
    if (!nameless)
      while (Left() && !Failed()) Entry(read);
    else
      for (u32 left = TakeCount(); left && !Failed(); left--) Left() ? read() : Fail();
  }
  u32 TakeCount() const {
    const std::optional<u32> known = std::exchange(nameless->count, {});
    return known ? *known : Word();
  }
  // A number may have had more or fewer bytes. What does not fit counts as missing: the field had another type.
  template <class T>
  void Only(T& value) const {
    if (nameless) return Value(value);
    if (Failed() || !Left()) return;
    if constexpr (std::is_same_v<T, bool>) {
      u32 word = value;
      Only(word);
      value = word != 0;
    } else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
      const size_t known = std::min(Left(), sizeof(T));
      const bool is_negative = std::is_signed_v<T> && bytes->data[bytes->position + known - 1] & 0x80;
      T number = is_negative ? static_cast<T>(-1) : T{};
      Block(&number, known);
      const size_t more = Left();
      const u8 *const rest = Take(more), sign = number < T{} ? 0xFF : 0;
      if (std::all_of(rest, rest + more, [sign](u8 byte) { return byte == sign; })) value = number;
    } else if constexpr (SAV_IS_FIXED<T> && !std::is_arithmetic_v<T>) {
      Value(value);
    } else {
      T whole{};
      Value(whole);
      if (!Failed() && !Left()) value = std::move(whole);
      bytes->failed = false;
    }
  }
};
