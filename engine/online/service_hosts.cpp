/*
 * Holds the one host and the one key that all online services share; the getters return pointers
 * into these texts, so set both before anything keeps such a pointer.
 */
#include "engine/online/service_hosts.h"

#include <string>

#include "base/hash.h"

static std::string service_host, service_key = GS_SECRET_KEY;

const char* GSU_ServiceHost(e_GS_Service, u32) { return service_host.c_str(); }

void GSU_SetServiceHost(const char* host) { service_host = host ? host : ""; }

const char* GSU_ServiceKey() { return service_key.c_str(); }

void GSU_SetServiceKey(const char* key) { service_key = key && *key ? key : GS_SECRET_KEY; }

void GSU_MD5Hex(const void* data, u32 size, char out[33]) {
  constexpr char DIGITS[] = "0123456789abcdef";
  // High half first: 0xAF gives "af".
  for (const u8 byte : Md5(data, size)) {
    *out++ = DIGITS[byte >> 4];
    *out++ = DIGITS[byte & 15];
  }
  *out = 0;
}
