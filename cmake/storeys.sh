#!/usr/bin/env bash
# Prints each include that runs against the order in storeys.txt and isn't among its exceptions; fails if there is one.
set -euo pipefail
cd "$(dirname "$0")/.."
grep -rnoE '^#include "[^"]+"' --include='*.h' --include='*.cpp' --include='*.def' base engine game host | awk -v pairs="${1-}" '
  function storey(path,   best, length_, folder) {
    for (folder in floor) if (index(path, folder) == 1 && length(folder) > length_) { best = folder; length_ = length(folder) }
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
    for (p in pair) if (pairs) print pair[p], p
    for (e in excepted) if (!(e in used)) { print "storeys.txt: needless exception: " e; count++ }
    print count + 0, "includes run against the order of cmake/storeys.txt"
    exit count > 0 }
' cmake/storeys.txt - 
