/*
 * Reads values from a server's dictionary and throws where one is missing or is no number.
 */
#include "game/discovery/dictionary.h"

#include <sstream>

#include "game/discovery/enumeration_errors.h"

namespace ServerEnumerationPrivate {

int Value::AsInt() const {
  int number = 0;
  // Reading stops at the first character that does not fit: "12abc" gives 12, "abc" throws.
  if (!(std::istringstream(text) >> number)) throw ServerEnumeration::NotConvertible(text);
  return number;
}

const Value& KeyValueDictionary::Lookup(const std::string& key) const {
  const auto found = entries.find(key);
  if (found == entries.end()) throw ServerEnumeration::NoSuchKey(key);
  return found->second;
}

}  // namespace ServerEnumerationPrivate
