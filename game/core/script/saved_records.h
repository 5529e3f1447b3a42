// Records of scripts in saved games. Compiled scripts know their form, so it grows only at the end.
#pragma once

#include "engine/files/block_fields.h"
#include "game/core/script/sc_records.h"

template <class T>
requires(t_SCR_Data<T>::layout.plain) constexpr bool SAV_IS_FIXED<T> = true;
