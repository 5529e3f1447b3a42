#!/usr/bin/env bash
# Holds the order of storeys.txt: prints each include that runs against it and isn't excepted there, and fails then.
# ./check does this; `cmake/storeys.sh pairs` counts them by folders instead.
set -euo pipefail
cd "$(dirname "$0")/.."
grep -rnoE '^#include "[^"]+"' --include='*.h' --include='*.cpp' --include='*.def' base engine game host | awk -v pairs="${1-}" '
  function storey(path,   best, folder) {
    for (folder in floor) if (index(path, folder) == 1 && length(folder) > length(best)) best = folder
    return best
  }
  FILENAME != "-" {
    if (/^#/ || !NF) next
    if ($2 ~ /[.]h$/) { excepted[$1 " " $2] = 1; next }
    floors++
    for (i = 1; i <= NF; i++) floor[$i] = floors
    next
  }
  { split($0, part, ":"); split($0, quoted, "\"")
    from = part[1]; to = quoted[2]; a = storey(from); b = storey(to)
    if (!a || !b || floor[b] <= floor[a]) next
    if ((from " " to) in excepted) { used[from " " to] = 1; next }
    count++; pair[a " > " b]++
    if (!pairs) print from ":" part[2] ": includes " to ", which stands above it" }
  END {
    if (pairs) for (p in pair) print pair[p], p
    for (e in excepted) if (!(e in used)) { print "storeys.txt: nobody needs the exception " e; count++ }
    if (count) print count, "includes run against the order in cmake/storeys.txt"
    exit count > 0 }
' cmake/storeys.txt -
