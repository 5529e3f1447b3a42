/*
 * Registers picture files as glyphs, remembers their codes and tells the attached score window
 * about them.
 */
#include "game/menus/icon_chars.h"

#include "engine/files/archive.h"
#include "game/gui/bitmap.h"
#include "game/menus/score_window.h"

c_GM_IconChars GMENU_icons;

u16 c_GM_IconChars::Add(const char* file) {
  const u16 code = file && BF_FileExist(file) ? GUI_GLYPH_Register(file) : 0;
  // A refused file is not remembered, so FindOrAdd tries it again at the next call.
  if (!code) return NO_ICON;
  icons.push_back({file, code});
  if (window) window->AddIconGlyph(file);
  return code;
}

void c_GM_IconChars::Attach(c_GMENU_ScoreWindow* shows) {
  window = shows;
  if (!window) return;
  for (const s_Icon& icon : icons) window->AddIconGlyph(icon.file.c_str());
}

u16 c_GM_IconChars::FindOrAdd(const char* file) {
  if (!file) return 0;
  for (const s_Icon& icon : icons)
    if (icon.file == file) return icon.code;
  return Add(file);
}
