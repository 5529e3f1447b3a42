#!/usr/bin/env bash
# Lists the functions that are declared and called but not built yet, by the folder whose header declares them.
set -euo pipefail
cd "$(dirname "$0")/.."
readable=(build/check/missing/*.readable)
git ls-files -co --exclude-standard '*.h' | sort | xargs awk '
  FNR == 1 { folder = FILENAME; sub(/\/[^\/]*$/, "", folder) }
  { line = $0; sub(/\/\/.*/, "", line)
    while (match(line, /[A-Za-z_~][A-Za-z0-9_]*[ ]*\(/)) {
      word = substr(line, RSTART, RLENGTH - 1); gsub(/ /, "", word)
      print word "\t" folder
      line = substr(line, RSTART + RLENGTH)
    } }' | sort -u > build/check/missing/declared
cat "${readable[@]}" | cut -f2 | sort -u | awk -F'\t' '
  NR == FNR { if (!($1 in where)) where[$1] = $2; next }
  { word = $0; sub(/^(non-)?virtual thunk to /, "", word); sub(/\(.*/, "", word); sub(/.*::/, "", word); sub(/.* /, "", word)
    print (word in where ? where[word] : "unknown") "\t" $0 }' build/check/missing/declared - | sort | awk -F'\t' '
  $1 != last { print (last ? "\n" : "") $1; last = $1 }
  { print "  " $2; n++ }
  END { print (n ? "\n" n " functions are not built yet" : "nothing is missing") }'
