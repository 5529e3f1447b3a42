// Native objects as scripts hold them: 32-bit numbers that name an object while it lives, and nothing afterwards.
#pragma once

#include <type_traits>

#include "base/hash.h"
#include "base/types.h"

// Kinds are told apart by the type's name, so that no list of them is needed and a forward declaration will do.
template <class T>
consteval u32 SCR_KindOf() {
  return Fnv32(__PRETTY_FUNCTION__);
}

constexpr u32 SCR_NOBODY = 0xFFFFFFFFu;  // stands for the pointer value -1 in the few records that know "nobody"

u32 SCR_HandleOf(const void* p, u32 kind);
void* SCR_ObjectOf(u32 h, u32 kind);

// The same handle while the object lives; 0 for null.
template <class T>
u32 SCR_H(const T* p) {
  return SCR_HandleOf(p, SCR_KindOf<std::remove_cv_t<T>>());
}
// Null for 0, for dead objects and for objects of another kind.
template <class T>
T* SCR_P(u32 h) {
  return static_cast<T*>(SCR_ObjectOf(h, SCR_KindOf<std::remove_cv_t<T>>()));
}
// The log says once at each line of a script that it has named an object of another kind, such as a thing for a person.
void SCR_TellOtherKind(u32 h, u32 argument);
// Stands first in the destructor of whatever scripts can hold.
void SCR_Drop(const void* p);
