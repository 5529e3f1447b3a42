#!/usr/bin/env bash
# Asks the linker what a library still misses, and writes an assembler entry for each function and variable.
# missing.sh NAME FOLDER COMPILER "FLAGS" LIBRARIES...
set -euo pipefail
name=$1 folder=$2 compiler=$3 flags=${4//;/ }
shift 4
cd "$folder"

# shellcheck disable=SC2086
"$compiler" $flags -shared -o "$name.trial" "@$name.objects" "$@" -pthread -Wl,-S
LD_LIBRARY_PATH=../bin ldd -r "./$name.trial" | awk '/^undefined symbol/ { print $3 }' | sort -u > "$name.symbols"
rm -f "$name.trial"
c++filt < "$name.symbols" | paste "$name.symbols" - > "$name.readable"

tables=$(awk -F'\t' '$2 !~ /\(/ && $2 ~ / /' "$name.readable" | cut -f2)
if [ -n "$tables" ]; then
  echo "$name needs these, which nothing can stand for (a class needs its first virtual operation built):" >&2
  sed 's/^/  /' <<< "$tables" >&2
  exit 1
fi

# Variables are all zeros, as large as any of them may be.
awk -F'\t' '
  $2 !~ /\(/ { printf ".bss\n.balign 64\n.globl %s\n.type %s, @object\n.size %s, 1048576\n%s: .skip 1048576\n.text\n", $1, $1, $1, $1; next }
  { gsub(/["\\]/, "", $2)
    if ($2 ~ /abi:cxx11/)  # gives an empty text
      printf ".globl %s\n.type %s, @function\n%s:\n  leaq 16(%%rdi), %%rax\n  movq %%rax, (%%rdi)\n  movq $0, 8(%%rdi)\n" \
             "  movw $0, 16(%%rdi)\n  pushq %%rdi\n  leaq .Lname%d(%%rip), %%rdi\n  call .Lmissing\n  popq %%rax\n  ret\n", $1, $1, $1, NR
    else
    printf ".globl %s\n.type %s, @function\n%s:\n  leaq .Lname%d(%%rip), %%rdi\n  jmp .Lmissing\n", $1, $1, $1, NR
    names = names sprintf(".Lname%d: .byte 0\n  .asciz \"%s\"\n", NR, $2) }
  END {
    if (names) print ".Lmissing:\n  cmpb $0, (%rdi)\n  jne 1f\n  movb $1, (%rdi)\n  subq $8, %rsp\n  leaq 1(%rdi), %rdx\n" \
                  "  leaq .Lformat(%rip), %rsi\n  movl $2, %edi\n  xorl %eax, %eax\n  call dprintf@PLT\n  addq $8, %rsp\n" \
                  "1:\n  xorl %eax, %eax\n  xorl %edx, %edx\n  pxor %xmm0, %xmm0\n  pxor %xmm1, %xmm1\n  ret\n" \
                  ".data\n.Lformat: .asciz \"not built yet: %s\\n\"\n" names
    print ".section .note.GNU-stack,\"\",@progbits"
  }' "$name.readable" > "$name.new"
count=$(wc -l < "$name.symbols")
[ "$count" = 0 ] || echo "$name: $count functions and variables are not built yet (./check --missing lists them)"
cmp -s "$name.new" "$name.s" || mv "$name.new" "$name.s"
