# Prints what travels between two machines, out of the table of messages and the game's sources: the records that its
# handlers take, each function that gets a stream or a layout's `io`, and the types, constants and helpers that those
# name. Comments don't count.

# Definitions are found by the names that they give, a layout by the record that it lays out. What a source file has for
# itself is only found there.
function know(name) {
  if (FILENAME !~ /[.]h$/ && !(carries && name ~ /^s_/)) name = FILENAME ":" name
  known[name] = known[name] " " count
}

function finish(  head, name, is_type, is_function, names, n, i) {
  if (text == "") return
  head = text
  sub(/^ +/, "", head)
  is_template = sub(/^template <[^>]*> +/, "", head)
  sub(/ *\{.*/, "", head)
  is_type = head ~ /^(struct|class|union|enum)[^(]*$/
  is_function = !is_type && head ~ /^[^=#]*\(/
  has_stream = is_function && text ~ /GNT_(BitStream|Reader|Writer|Message)/
  carries = is_function && (head ~ /GNT_(BitStream|Reader|Writer)/ || is_template || head ~ /[(, ]auto& /) &&
            head !~ /const (IO|auto|s_GNT_BitStream)& /  # saved games, messages that are finished
  if (head ~ /^extern / || (is_type && text !~ /\{/)) {
    text = ""
    return
  }
  texts[++count] = text
  files[count] = FILENAME
  is_record[count] = is_type
  leads_on[count] = carries || !has_stream
  text = ""
  if (is_function) {
    name = head
    sub(/ *\(.*/, "", name)
    sub(/.*[^A-Za-z0-9_]/, "", name)
    if (name in handlers) roots = roots " " head
    if (name == "Layout" && match(head, /s_[A-Za-z0-9_]+& ?[a-z_]*\)/)) {
      name = substr(head, RSTART, RLENGTH)
      sub(/&.*/, "", name)
    }
    know(name)
    if (has_stream) take(count)
    return
  }
  if (is_type && match(head, /[se]_[A-Za-z0-9_]+/)) know(substr(head, RSTART, RLENGTH))
  if (is_type && head !~ /^enum/) return
  n = split(texts[count], names, /[^A-Za-z0-9_]+/)
  for (i = 1; i <= n; i++) if (names[i] ~ /^[A-Z][A-Z0-9_]+$/) know(names[i])
}

function take(list,  i, n, numbers) {
  n = split(list, numbers, " ")
  for (i = 1; i <= n; i++)
    if (!(numbers[i] in taken)) {
      taken[numbers[i]] = 1
      queue[++waiting] = numbers[i]
    }
}

function take_named(words_of, file, only,  words, n, i) {
  n = split(words_of, words, /[^A-Za-z0-9_]+/)
  for (i = 1; i <= n; i++) {
    if (words[i] !~ only) continue
    if (words[i] in known) take(known[words[i]])
    if ((file ":" words[i]) in known) take(known[file ":" words[i]])
  }
}

BEGIN { roots = "s_GM_item_state" }  # travels as it lies in memory, in the data of items
FNR == 1 { finish() }
{ sub(/ *\/\/.*/, "") }
/^(SRV|CLN)_MSG\(/ {
  sub(/\)[^)]*$/, "")
  sub(/.*[^A-Za-z0-9_]/, "")
  handlers[$0] = 1
  next
}
/^namespace|^#(if|e|include|pragma|undef)/ || !NF || (text == "" && /^}/) { next }
{ text = text " " $0 }
/^#define/ || in_macro {
  in_macro = /\\$/
  if (!in_macro) finish()
  next
}
/^}/ || /^[^ ].*[;}]$/ { finish() }

END {
  finish()
  take_named(roots)
  for (done = 1; done <= waiting; done++) {
    i = queue[done]
    body = texts[i]
    if (is_record[i]) gsub(/[^;{}]*\([^;]*;/, ";", body)  # its operations
    gsub(/[A-Za-z0-9_]+[*&]/, " ", body)                  # what is only pointed at
    take_named(body, files[i], leads_on[i] ? "" : "^s_")
  }
  for (i = 1; i <= count; i++) if (i in taken) print texts[i]
}
