// What goes wrong while servers are looked for: the only exceptions of the game's own, all caught by reference.
#pragma once

#include <string>

#include "base/types.h"

namespace ServerEnumeration {

class EnumerationException {
 public:
  virtual ~EnumerationException() = default;
  virtual std::string what() const = 0;
};

struct NoSuchKey : EnumerationException {
  explicit NoSuchKey(std::string missing) : key(std::move(missing)) {}
  std::string what() const override { return "key not found: <" + key + ">"; }
  std::string key;
};

struct NotConvertible : EnumerationException {
  explicit NotConvertible(std::string value) : text(std::move(value)) {}
  std::string what() const override { return " string <" + text + "> not convertible to desired type."; }
  std::string text;
};

// The errors of sockets take the socket layer's last error as they are made. Addresses and ports: network order.
struct SocketSetupError : EnumerationException {
  SocketSetupError(const char* operation, const char* step);
  std::string what() const override;
  std::string where, failure;
  int code;
};

struct BindError : EnumerationException {
  BindError(u32 to_address, u16 to_port);
  std::string what() const override;
  u32 address;
  u16 port;
  int code;
};

struct CannotRecv : EnumerationException {
  explicit CannotRecv(const char* operation);
  std::string what() const override;
  std::string where;
  int code;
};

struct CannotSend : EnumerationException {
  CannotSend(const char* operation, u32 to_address, u16 to_port);
  std::string what() const override;
  std::string where;
  u32 address;
  u16 port;
  int code;
};

}  // namespace ServerEnumeration
