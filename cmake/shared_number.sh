#!/bin/sh
# shared_number.sh HEADER: writes a number of all that two machines must have alike to understand each other, which is
# what travels between them, the settings of servers and the rules of game modes. It is kept when nothing of that has
# changed. What a replay keeps of the messages (their fourth column) does not count, nor lines of a mode that only show
# something "for whoever hosts".
cd "$(dirname "$0")/.." || exit 1
export LC_ALL=C
number=$({
  cat engine/net/wire.* game/core/bit_stream.* game/core/messages/messages.def
  # In the order of their names, wherever they lie.
  find data/ini/mp/modes/*.c data/dev/compiler/mode.h data/dev/compiler/teams.h -printf '%f %p\n' | sort |
    cut -d ' ' -f 2 | xargs cat
  # shellcheck disable=SC2046
  awk -f cmake/shared_text.awk game/core/messages/messages.def $(find game -name '*.h' -o -name '*.cpp' | sort)
  sed -nE 's/^(\[.*\]|param[0-9]+ = \w+).*/\1/p' data/ini/mp/settings/mp_server.ini data/ini/mp/modes/*.ini \
    data/ini/mp/mutators/*.ini
} | sed -E '/\/\/ for whoever hosts$/d; s,//.*,,; s/(SRV_MSG\(([^,]+,){3})[^,]+,/\1/' |
  tr -d '[:space:]' | cksum | cut -d ' ' -f 1)
line="constexpr unsigned GNT_SHARED_NUMBER = ${number}u;"
[ "$(cat "$1" 2> /dev/null)" = "$line" ] || echo "$line" > "$1"
