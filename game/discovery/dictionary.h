// What is known of one server: keys with their values, all kept as text.
#pragma once

#include <map>
#include <string>

#include "base/types.h"

namespace ServerEnumerationPrivate {

struct Value {
  std::string AsString() const { return text; }
  int AsInt() const;  // of its leading digits; throws NotConvertible
  std::string text;
};

class KeyValueDictionary {
 public:
  using t_Entries = std::map<std::string, Value>;

  // A key that exists keeps its value: erase it first to change it.
  void SetString(const std::string& key, const std::string& text) { entries.insert({key, {text}}); }
  void SetInt(const std::string& key, int value) { SetString(key, std::to_string(value)); }
  void SetUnsigned(const std::string& key, u32 value) { SetString(key, std::to_string(value)); }
  void Erase(const std::string& key) { entries.erase(key); }

  bool HasKey(const std::string& key) const { return entries.contains(key); }
  const Value& Lookup(const std::string& key) const;  // throws NoSuchKey
  std::string GetString(const std::string& key) const { return Lookup(key).AsString(); }

  t_Entries::const_iterator begin() const { return entries.begin(); }  // in the order of the keys
  t_Entries::const_iterator end() const { return entries.end(); }

 private:
  t_Entries entries;
};

}  // namespace ServerEnumerationPrivate
