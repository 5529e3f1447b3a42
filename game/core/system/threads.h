// Threads and what they wait for.
#pragma once

#include "engine/desktop/system.h"
#include "game/core/system/errors.h"

// Stands for "no object" in every call on mutexes, events and critical sections: nothing happens, 0.
inline s_SYNC* const W_NO_OBJECT = reinterpret_cast<s_SYNC*>(uptr{0x7FFFFFFF});
constexpr i32 W_FOREVER = -1;

s_SYNC* W_THREAD_Start(const i32* priority, void (*run)(void*), void* user);
u32 W_THREAD_Join(s_SYNC* thread);

s_SYNC* W_MUTEX_Create(bool owned);
u32 W_MUTEX_Lock(s_SYNC* mutex, i32 ms);
u32 W_MUTEX_Unlock(s_SYNC* mutex);
u32 W_MUTEX_Close(s_SYNC* mutex);

s_SYNC* W_EVENT_Create(bool set);
u32 W_EVENT_Set(s_SYNC* event, bool set);
u32 W_EVENT_Wait(s_SYNC* event, i32 ms);
u32 W_EVENT_Close(s_SYNC* event);

struct s_W_CS;
s_W_CS* W_CS_Create();
u32 W_CS_Delete(s_W_CS* section);
u32 W_CS_Enter(s_W_CS* section);
u32 W_CS_Leave(s_W_CS* section);
