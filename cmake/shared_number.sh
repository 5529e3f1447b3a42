#!/bin/sh
# shared_number.sh HEADER: writes a number of all that two machines must have alike to understand each other, which is
# how messages are laid out and which settings a server has. It is kept when nothing of that has changed.
cd "$(dirname "$0")/.." || exit 1
number=$({
  cat game/core/bit_stream.* game/core/messages/messages.h game/core/messages/layouts.h game/core/messages/messages.def
  find game -name '*.h' -o -name '*.cpp' | LC_ALL=C sort | xargs sed -nE '
    /^void Layout\(.*\}$/p
    /^void Layout\(.*\{$/,/^\}/p
    /^struct s_MSG_\w+ \{/,/^\}/p'
  sed -nE 's/^(\[.*\]|param[0-9]+ = \w+).*/\1/p' data/ini/mp/settings/mp_server.ini
} | sed 's,//.*,,' | tr -d '[:space:]' | cksum | cut -d ' ' -f 1)
line="constexpr unsigned GNT_SHARED_NUMBER = ${number}u;"
[ "$(cat "$1" 2> /dev/null)" = "$line" ] || echo "$line" > "$1"
