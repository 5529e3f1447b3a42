#include "engine/core/breadcrumbs.h"

#include <dlfcn.h>
#include <execinfo.h>
#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <string>

#include "engine/files/paths.h"
#include "engine/files/placing.h"

s_COM_EXCP g_COM_EXCP;

namespace {

constexpr int FATAL[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

struct s_Handler {
  bool installed = false;
  char path[4096] = {};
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

void WriteNumber(int file, uptr value, u32 base = 10) {
  char digits[24];
  size_t at = sizeof digits;
  do digits[--at] = "0123456789abcdef"[value % base];
  while (value /= base);
  Write(file, digits + at, sizeof digits - at);
}

// "_ZN11c_GM_player6DoTickEfj" -> "c_GM_player::DoTick". What is written otherwise stays as it is.
void WriteFunction(int file, const char* symbol) {
  const char* at = symbol;
  if (strncmp(at, "_Z", 2) != 0) return WriteText(file, symbol);
  at += at[2] == 'N' ? 3 : 2;
  while (*at == 'K' || *at == 'L') at++;  // const; of one file
  if (*at < '1' || *at > '9') return WriteText(file, symbol);
  for (bool first = true; *at >= '1' && *at <= '9'; first = false) {
    size_t length = 0;
    while (*at >= '0' && *at <= '9') length = length * 10 + static_cast<size_t>(*at++ - '0');
    if (length > strlen(at)) return;
    if (!first) WriteText(file, "::");
    Write(file, at, length);
    at += length;
  }
}

// The place is for addr2line, which also knows the functions of single files.
void WriteStack(int file) {
  void* frames[64];
  const int count = backtrace(frames, static_cast<int>(std::size(frames)));
  WriteText(file, "\nfunctions that were running, the innermost first:\n");
  for (int i = 0; i < count; i++) {
    Dl_info info = {};
    if (!dladdr(frames[i], &info) || !info.dli_fname) continue;
    const char* const folder = strrchr(info.dli_fname, '/');
    WriteText(file, "  ");
    if (info.dli_sname) WriteFunction(file, info.dli_sname);
    WriteText(file, info.dli_sname ? "  (" : "(");
    WriteText(file, folder ? folder + 1 : info.dli_fname);
    WriteText(file, " 0x");
    WriteNumber(file, reinterpret_cast<uptr>(frames[i]) - reinterpret_cast<uptr>(info.dli_fbase), 16);
    WriteText(file, ")\n");
  }
}

void WriteReport(int file, int number, const siginfo_t& fault) {
  constexpr const char* NAMES[] = {"step", "level", "file", "sender", "message", "script", "its event"};
  static_assert(std::size(NAMES) == CRUMBS);
  WriteText(file, "signal ");
  WriteNumber(file, static_cast<uptr>(number));
  if ((number == SIGSEGV || number == SIGBUS) && fault.si_code > 0) {  // not sent by somebody
    WriteText(file, ", address 0x");
    WriteNumber(file, reinterpret_cast<uptr>(fault.si_addr), 16);
  }
  WriteText(file, "\nversion ");
  WriteNumber(file, g_COM_EXCP.gnet_version);
  for (u32 i = 0; i < CRUMBS; i++) {
    if (!g_COM_EXCP.number[i] && !g_COM_EXCP.text[i][0]) continue;
    WriteText(file, "\n");
    WriteText(file, NAMES[i]);
    WriteText(file, ": ");
    if (g_COM_EXCP.text[i][0])
      Write(file, g_COM_EXCP.text[i], strnlen(g_COM_EXCP.text[i], sizeof g_COM_EXCP.text[i]));
    else
      WriteNumber(file, g_COM_EXCP.number[i]);
  }
  WriteStack(file);  // last: it is the part that a damaged stack may break off
}

// Returning runs into the same fault again, this time without us: the process dies as it would have.
void OnFatalSignal(int number, siginfo_t* fault, void*) {
  for (size_t i = 0; i < std::size(FATAL); i++) sigaction(FATAL[i], &g_handler.before[i], nullptr);
  const int file = open(g_handler.path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
  if (file >= 0) {
    WriteReport(file, number, *fault);
    close(file);
    WriteText(STDERR_FILENO, "crashed; this file says where: ");
    WriteText(STDERR_FILENO, g_handler.path);
    WriteText(STDERR_FILENO, "\n");
  }
  FS_AwaitInCrash();  // saved games that are on their way
  raise(number);
}

}  // namespace

void COM_EXPC_SetGnetVersion(u32 version) {
  g_COM_EXCP.gnet_version = version;
  if (g_handler.installed || FS_GetWriteRoot().empty()) return;
  const std::string path = FS_GetWriteRoot() + "/crash.txt";
  if (path.size() >= sizeof g_handler.path) return;
  memcpy(g_handler.path, path.c_str(), path.size() + 1);
  void* frame;
  backtrace(&frame, 1);  // the first call loads what the later ones need
  // A stack of its own: the fault may be that the other one is full.
  static char stack[64 * 1024];
  const stack_t alternative = {stack, 0, sizeof stack};
  sigaltstack(&alternative, nullptr);
  struct sigaction action = {};
  action.sa_sigaction = OnFatalSignal;
  action.sa_flags = SA_ONSTACK | SA_SIGINFO;
  for (size_t i = 0; i < std::size(FATAL); i++) sigaction(FATAL[i], &action, &g_handler.before[i]);
  g_handler.installed = true;
}

void COM_DebugerRelease() {
  if (!g_handler.installed) return;
  for (size_t i = 0; i < std::size(FATAL); i++) sigaction(FATAL[i], &g_handler.before[i], nullptr);
  g_handler.installed = false;
}
