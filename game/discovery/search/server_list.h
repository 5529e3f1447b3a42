// The servers that a search has found, each with the keys that it publishes.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "base/types.h"
#include "game/discovery/search/errors.h"

namespace ServerEnumerationPrivate {

class Value {
 public:
  explicit Value(std::string value) : text(std::move(value)) {}
  const std::string& AsString() const { return text; }
  int AsInt() const;  // the number that the text begins with; throws NotConvertible

 private:
  std::string text;
  mutable std::optional<int> number;  // once it was asked for
};

// Setting only inserts: to change a value, erase it first.
class KeyValueDictionary {
 public:
  void SetString(const std::string& key, const std::string& text) { values.try_emplace(key, text); }
  void SetInt(const std::string& key, int value) { SetString(key, std::to_string(value)); }
  void SetUnsigned(const std::string& key, unsigned value) { SetString(key, std::to_string(value)); }
  void Erase(const std::string& key) { values.erase(key); }

  bool HasKey(const std::string& key) const { return values.contains(key); }
  const Value& Lookup(const std::string& key) const;  // throws NoSuchKey
  std::string GetString(const std::string& key) const { return Lookup(key).AsString(); }
  auto begin() const { return values.begin(); }  // in the order of the keys
  auto end() const { return values.end(); }

 private:
  std::map<std::string, Value> values;
};

}  // namespace ServerEnumerationPrivate

namespace ServerEnumeration {

struct ServerEntry {
  ServerEntry(u32 network_address, u16 game_port) : address(network_address), port(game_port) {}
  std::string GetString(const std::string& key) const { return keys.GetString(key); }

  u32 address;  // network order
  u16 port;     // host order
  ServerEnumerationPrivate::KeyValueDictionary keys;
};

class ServerList {
 public:
  void Add(ServerEntry* entry);  // takes it over
  ServerEntry* Find(u32 address, u16 port) const;
  void Remove(u32 address, u16 port);
  void Clear() { buckets.clear(); }

  template <class F>
  void ForEach(F visit) const {  // by ascending hash, then in the order of their coming
    for (const auto& [hash, bucket] : buckets)
      for (const auto& entry : bucket) visit(*entry);
  }

 private:
  std::map<u32, std::vector<std::unique_ptr<ServerEntry>>> buckets;  // none is empty
};

}  // namespace ServerEnumeration
