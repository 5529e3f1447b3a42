#include "engine/core/breadcrumbs.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <string>

#include "engine/files/paths.h"

s_COM_EXCP g_COM_EXCP;

namespace {

constexpr int FATAL[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

struct s_Handler {
  bool installed = false;
  char path[4096] = {};
  int probe[2] = {-1, -1};
  struct sigaction before[std::size(FATAL)] = {};
} g_handler;

// Everything below runs inside the signal handler: no allocation, no locks, only system calls.

void Write(int file, const char* text, size_t length) {
  while (length > 0) {
    const ssize_t written = write(file, text, length);
    if (written <= 0) return;
    text += written;
    length -= static_cast<size_t>(written);
  }
}

void WriteText(int file, const char* text) { Write(file, text, strlen(text)); }

void WriteNumber(int file, u32 value) {
  char digits[12];
  size_t at = sizeof digits;
  do digits[--at] = static_cast<char>('0' + value % 10);
  while (value /= 10);
  Write(file, digits + at, sizeof digits - at);
}

// The pointer may be bad by now: the system copies through a pipe and refuses what cannot be read.
void WritePointedText(int file, const char* text) {
  constexpr uptr PAGE = 4096;
  for (int piece = 0; piece < 2; piece++) {
    char copy[256];
    const size_t size = std::min<size_t>(sizeof copy, PAGE - reinterpret_cast<uptr>(text) % PAGE);
    const ssize_t readable = syscall(SYS_write, g_handler.probe[1], text, size);
    if (readable <= 0 || read(g_handler.probe[0], copy, static_cast<size_t>(readable)) != readable) return;
    const size_t length = strnlen(copy, static_cast<size_t>(readable));
    Write(file, copy, length);
    if (length < static_cast<size_t>(readable) || size == sizeof copy) return;
    text += size;
  }
}

void WriteReport(int file, int number) {
  WriteText(file, "signal ");
  WriteNumber(file, static_cast<u32>(number));
  WriteText(file, "\nversion ");
  WriteNumber(file, g_COM_EXCP.gnet_version);
  for (u32 i = 0; i < s_COM_EXCP::SLOTS; i++) {
    if (!g_COM_EXCP.number[i] && !g_COM_EXCP.pointer[i] && !g_COM_EXCP.text[i][0]) continue;
    WriteText(file, "\n");
    WriteNumber(file, i);
    WriteText(file, ": ");
    WriteNumber(file, g_COM_EXCP.number[i]);
    WriteText(file, " ");
    Write(file, g_COM_EXCP.text[i], strnlen(g_COM_EXCP.text[i], sizeof g_COM_EXCP.text[i]));
    WriteText(file, " ");
    if (g_COM_EXCP.pointer[i]) WritePointedText(file, g_COM_EXCP.pointer[i]);
  }
  WriteText(file, "\n");
}

// Returning runs into the same fault again, this time without us: the process dies as it would have.
void OnFatalSignal(int number) {
  for (size_t i = 0; i < std::size(FATAL); i++) sigaction(FATAL[i], &g_handler.before[i], nullptr);
  const int file = open(g_handler.path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
  if (file >= 0) {
    WriteReport(file, number);
    close(file);
  }
  raise(number);
}

}  // namespace

void COM_EXPC_SetGnetVersion(u32 version) {
  g_COM_EXCP.gnet_version = version;
  if (g_handler.installed || FS_GetWriteRoot().empty()) return;
  const std::string path = FS_GetWriteRoot() + "/crash.txt";
  if (path.size() >= sizeof g_handler.path || pipe2(g_handler.probe, O_CLOEXEC | O_NONBLOCK) != 0) return;
  memcpy(g_handler.path, path.c_str(), path.size() + 1);
  // A stack of its own: the fault may be that the other one is full.
  static char stack[64 * 1024];
  const stack_t alternative = {stack, 0, sizeof stack};
  sigaltstack(&alternative, nullptr);
  struct sigaction action = {};
  action.sa_handler = OnFatalSignal;
  action.sa_flags = SA_ONSTACK;
  for (size_t i = 0; i < std::size(FATAL); i++) sigaction(FATAL[i], &action, &g_handler.before[i]);
  g_handler.installed = true;
}

void COM_DebugerRelease() {
  if (!g_handler.installed) return;
  for (size_t i = 0; i < std::size(FATAL); i++) sigaction(FATAL[i], &g_handler.before[i], nullptr);
  for (const int end : g_handler.probe) close(end);
  g_handler.installed = false;
}
