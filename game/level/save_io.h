// Both directions of a record's one `template <class IO> void Layout(IO& io, T& record)` in a saved game's block.
#pragma once

#include <cstdlib>
#include <string>
#include <type_traits>
#include <vector>

#include "engine/files/save_blocks.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/level/save_game.h"

struct s_SAV_Writer {
  static constexpr bool reading = false;

  template <class T>
  void Value(const T& value) {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    GAM_SAV_Extend(&value, sizeof value);
  }
  void Text(const std::string& text) { GAM_SAV_ExtendStr(text.empty() ? nullptr : text.c_str()); }
  void Text(const std::u16string& text) { GAM_SAV_ExtendStrU(text.empty() ? nullptr : text.c_str()); }
  void Nod(s_NOD* nod) { GAM_SAV_ExtendNod(nod); }
  void SubNod(s_NOD*, const s_NOD* nod) { Value(nod ? nod->id : u64{0}); }  // by its id below a known node
  // The length of a list, whose entries the caller lays out after it.
  template <class T>
  void Count(const std::vector<T>& list, u32) {
    Value(static_cast<u32>(list.size()));
  }
  void Bytes(const std::vector<u8>& bytes) {
    Count(bytes, 1);
    GAM_SAV_Extend(bytes.data(), static_cast<u32>(bytes.size()));
  }
};

struct s_SAV_Reader {
  static constexpr bool reading = true;
  const u8* data;
  u32* position;

  template <class T>
  void Value(T& value) {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    GAM_SAV_Get(&value, data, position, sizeof value);
  }
  template <class T>
  T Get() {
    T value{};
    Value(value);
    return value;
  }
  void Text(std::string& text) { Take(text, GAM_SAV_GetStrAlloc(data, position)); }
  void Text(std::u16string& text) { Take(text, GAM_SAV_GetStrUAlloc(data, position)); }
  void Nod(s_NOD*& nod) { nod = GAM_SAV_GetNod(data, position); }
  void SubNod(s_NOD* root, s_NOD*& nod) {
    const u64 id = Get<u64>();
    nod = id ? BES_GetSubEntity(root, id) : nullptr;
  }
  // `least_bytes`: of one entry; more entries than can follow are a failure and none.
  template <class T>
  void Count(std::vector<T>& list, u32 least_bytes) {
    list.clear();
    list.resize(GAM_SAV_GetCount(data, position, least_bytes));
  }
  void Bytes(std::vector<u8>& bytes) {
    Count(bytes, 1);
    if (!bytes.empty()) GAM_SAV_Get(bytes.data(), data, position, static_cast<u32>(bytes.size()));
  }

 private:
  template <class C>
  static void Take(std::basic_string<C>& text, C* stored) {
    stored ? void(text = stored) : text.clear();
    free(stored);
  }
};
