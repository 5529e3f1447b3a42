/*
 * Puts socket failures into words. Each constructor copies the last socket error at once, since a
 * later socket call could replace it; the text is built only when what() is called.
 */
#include "game/discovery/enumeration_errors.h"

#include "base/format.h"
#include "game/discovery/sockets.h"

namespace ServerEnumeration {

// Begins with a space, so that it can be appended directly to a sentence.
static std::string Reason(int code) { return FMT_Text(" (errno: %d, %s)", code, SOCK_ErrorName(code)); }
// The port is turned to host order for display; the address goes on as it was stored.
static std::string Place(u32 address, u16 port) {
  return FMT_Text("%s:%d", SOCK_AddrToString(address), ws::ntohs(port));
}

// The text reads operation, colon, step, then the reason.
SocketSetupError::SocketSetupError(const char* operation, const char* step)
    : where(operation), failure(step), code(SOCK_GetLastError()) {}
std::string SocketSetupError::what() const { return where + ": " + failure + Reason(code); }

BindError::BindError(u32 to_address, u16 to_port) : address(to_address), port(to_port), code(SOCK_GetLastError()) {}
std::string BindError::what() const { return "can't bind socket to " + Place(address, port) + Reason(code); }

CannotRecv::CannotRecv(const char* operation) : where(operation), code(SOCK_GetLastError()) {}
std::string CannotRecv::what() const { return where + ": error receiving from network" + Reason(code); }

CannotSend::CannotSend(const char* operation, u32 to_address, u16 to_port)
    : where(operation), address(to_address), port(to_port), code(SOCK_GetLastError()) {}
std::string CannotSend::what() const { return where + ": can't send to " + Place(address, port) + Reason(code); }

}  // namespace ServerEnumeration
