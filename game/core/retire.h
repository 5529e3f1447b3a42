// What goes away keeps its memory until the frame is over: it leaves all lists, queries and handles at once, but the
// script that sends it away mostly runs inside one of its own operations, which then still has a whole object.
#pragma once

#include <memory>

// Call this first in each release. False: it is going already.
bool GM_Retire(void* object, void (*free)(void*));
template <class T>
bool GM_Retire(T* object) {
  return GM_Retire(object, [](void* gone) { delete static_cast<T*>(gone); });
}
// Of what one owner holds; nothing happens when he has none.
template <class T>
void GM_Retire(std::unique_ptr<T>* owned) {
  if (T* const object = owned->release()) GM_Retire(object);
}
// Operations that run scripts on the way ask this: nothing new begins with what is gone.
bool GM_IsRetired(const void* object);
// The frame calls this between two frames, and when a level has ended. Does nothing while a script runs.
void GM_FreeRetired();
