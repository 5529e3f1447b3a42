// What the game asks of the operating system besides windows: times, names, folders, threads, mutexes and events.
#pragma once

#include <vector>

#include "engine/desktop/windows.h"

enum e_SYSTEM_ERROR : u32 {
  ERROR_NO_FILE = 2,
  ERROR_NO_FOLDER = 3,
  ERROR_DENIED = 5,
  ERROR_BAD_HANDLE = 6,
  ERROR_DEVICE = 31,
  ERROR_BAD_ARGUMENT = 87,
  ERROR_BEFORE_START = 131,  // a seek that leads there
  ERROR_NOT_EMPTY = 145,
  ERROR_EXISTS = 183,
};
u32 GetLastError();  // of this thread
void SetLastErrorFromErrno(int error, bool folder_missing = false);

// Counters of the game's clock. Tick counts wrap at 32 bits.
bool QueryPerformanceCounter(i64* out);
bool QueryPerformanceFrequency(i64* out);
u32 GetTickCount();
u32 timeGetTime();
void Sleep(u32 ms);  // while the clock is manual, the game thread moves it instead of waiting

void GetLocalTime(SYSTEMTIME* out);
void GetSystemTime(SYSTEMTIME* out);
u64 FileTimeFromUnix(i64 seconds, u32 nanoseconds = 0);  // file times: 100 ns since 1601, universal
bool FileTimeToSystemTime(u64 file_time, SYSTEMTIME* out);

bool GetUserNameA(char* out, u32 size);  // true = written
bool GetComputerNameA(char* out, u32 size);

enum e_FILE_ATTRIBUTE : u32 { FILE_READONLY = 1, FILE_FOLDER = 0x10, FILE_ARCHIVE = 0x20, FILE_LINKED_FOLDER = 0x400 };
struct s_FINDDATA {
  u32 attributes = 0;
  u64 size = 0, created = 0, written = 0;
  char name[260] = {};
};
// Files and folders that match, sorted by lower-case name, "." and ".." included. A linked folder has its own attribute
// in place of the folder's, so that no walk enters it.
std::vector<s_FINDDATA> FindFiles(const char* mask);

// Threads, mutexes and events behind one kind of handle.
struct s_SYNC;
enum e_WAIT : u32 { WAIT_OBJECT_0 = 0, WAIT_ABANDONED = 0x80, WAIT_TIMEOUT = 0x102, WAIT_FAILED = 0xFFFFFFFF };
constexpr u32 INFINITE = 0xFFFFFFFF;
s_SYNC* CreateThread(u32 (*run)(void*), void* user);
s_SYNC* CreateMutexA(bool owned);                   // its owner may lock it again
s_SYNC* CreateEventA(bool manual_reset, bool set);  // without manual reset a wait that ends resets it
u32 WaitForSingleObject(s_SYNC* object, u32 ms);
bool ReleaseMutex(s_SYNC* mutex);  // false: the caller does not own it
bool SetEvent(s_SYNC* event);
bool ResetEvent(s_SYNC* event);
bool CloseHandle(s_SYNC* object);  // a running thread goes on without its handle
