#!/bin/sh
# rules_number.sh HEADER: writes a number of the settings of servers and the rules of game modes, which two machines must
# have alike to play together. It is kept when nothing of that has changed. Lines of a mode that only matter
# "for whoever hosts" do not count, nor do modes that somebody has added: his friends get them with his map.
cd "$(dirname "$0")/.." || exit 1
export LC_ALL=C
number=$({
  cd data/ini/mp/modes || exit
  cat dm.c flag.c ../../../dev/compiler/mode.h rounds.c ../../../dev/compiler/teams.h
  sed -nE 's/^(\[.*\]|param[0-9]+ = \w+).*/\1/p' ../settings/mp_server.ini classes.ini dm.ini flag.ini ranks.ini \
    rounds.ini ../mutators/*.ini
} | sed -E '/\/\/ for whoever hosts$/d; s,//.*,,' | tr -d '[:space:]' | cksum | cut -d ' ' -f 1)
line="constexpr unsigned GNT_RULES_NUMBER = ${number}u;"
[ "$(cat "$1" 2> /dev/null)" = "$line" ] || echo "$line" > "$1"
