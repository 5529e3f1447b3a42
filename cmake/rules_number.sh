#!/bin/sh
# rules_number.sh HEADER: writes a number of the settings of servers and the rules of game modes, which two machines must
# have alike to play together. It is kept when nothing of that has changed. Lines of a mode that only show something
# "for whoever hosts" do not count.
cd "$(dirname "$0")/.." || exit 1
export LC_ALL=C
number=$({
  # In the order of their names, wherever they lie.
  find data/ini/mp/modes/*.c data/dev/compiler/mode.h data/dev/compiler/teams.h -printf '%f %p\n' | sort |
    cut -d ' ' -f 2 | xargs cat
  sed -nE 's/^(\[.*\]|param[0-9]+ = \w+).*/\1/p' data/ini/mp/settings/mp_server.ini data/ini/mp/modes/*.ini \
    data/ini/mp/mutators/*.ini
} | sed -E '/\/\/ for whoever hosts$/d; s,//.*,,' | tr -d '[:space:]' | cksum | cut -d ' ' -f 1)
line="constexpr unsigned GNT_RULES_NUMBER = ${number}u;"
[ "$(cat "$1" 2> /dev/null)" = "$line" ] || echo "$line" > "$1"
