// What goes wrong in the search for servers travels as exceptions of this family.
#pragma once
#include <string>

namespace ServerEnumeration {

class EnumerationException {
 public:
  virtual ~EnumerationException() = default;
  virtual std::string what() const = 0;
};

class NoSuchKey : public EnumerationException {
 public:
  explicit NoSuchKey(std::string missing) : key(std::move(missing)) {}
  std::string what() const override { return "key not found: <" + key + ">"; }

 private:
  std::string key;
};

class NotConvertible : public EnumerationException {
 public:
  explicit NotConvertible(std::string value) : text(std::move(value)) {}
  std::string what() const override { return " string <" + text + "> not convertible to desired type."; }

 private:
  std::string text;
};

}  // namespace ServerEnumeration
