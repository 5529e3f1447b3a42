/*
 * Keeps the text copied last as UTF-8 and hands it to a window's display once CLP_Share has
 * connected one; from then on pasting reads the display's text instead of the own copy.
 */
#include "engine/desktop/clipboard.h"

#include <utility>

#include "engine/core/utf8.h"
#include "engine/desktop/keys.h"
#include "engine/desktop/loop.h"

namespace {

std::string own;  // UTF-8
std::function<std::string()> get_shared;
std::function<void(const std::string&)> set_shared;

}  // namespace

void CLP_Copy(const std::string& text) {
  own = TXT_AsUtf8(text);
  if (set_shared) set_shared(own);
}

std::u16string CLP_GetLine() {
  std::u16string line;
  for (const char16_t letter : TXT_FromUtf8(get_shared ? get_shared() : own)) {
    // Line breaks in front are skipped, the first one after some text ends the line: "\r\nab\ncd"
    // gives "ab".
    if (letter == u'\n' || letter == u'\r') {
      if (line.empty()) continue;
      break;
    }
    if (letter >= u' ' && letter != 0x7F) line += TXT_Typed(letter);
  }
  return line;
}

e_CLP_COMMAND CLP_CommandOf(u32 virtual_key) {
  // The sign bit of the state means that the key is down.
  if (GetKeyState(VK_CONTROL) >= 0) return e_CLP_COMMAND::none;
  switch (virtual_key) {
    case 'C':
      return e_CLP_COMMAND::copy;
    case 'X':
      return e_CLP_COMMAND::cut;
    case 'V':
      return e_CLP_COMMAND::paste;
    default:
      return e_CLP_COMMAND::none;
  }
}

void CLP_Share(std::function<std::string()> get, std::function<void(const std::string&)> set) {
  get_shared = std::move(get);
  set_shared = std::move(set);
}
