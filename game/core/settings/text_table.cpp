/*
 * Fills a vector with the numbered texts of one ini group, so that a text is found by using its
 * number as the index. Gaps in the numbering stay as entries that do not exist.
 */
#include "game/core/settings/text_table.h"

#include <algorithm>

#include "base/format.h"
#include "game/core/settings/ini_text.h"

GAM_TXT_Table GAM_console_texts;
const char* GAM_CNS_GetText(u32 number) { return GAM_console_texts.Get(number); }

u32 GAM_TXT_Table::Load(const char* path, const char* group, u32 limit) {
  Release();
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path)) {
    COM_IFB_ShowError(&ini, path);
    return 0;
  }
  char key[32];
  u32 count = 0;
  for (int i = 0; COM_IFB_GetGroupNthKey(&ini, group, i, key, sizeof key); i++) {
    i32 number = 0;
    std::string text;
    FMT_ReadInt(key, &number);
    if (number < 1 || static_cast<u32>(number) >= limit || !GAM_IniUtf8<1023>(&ini, group, key, 0, &text)) continue;
    const auto slot = static_cast<size_t>(number);
    // Keys 7 and then 3 leave 8 entries: max keeps a lower number from cutting off higher ones.
    texts.resize(std::max(texts.size(), slot + 1));
    texts[slot] = {true, text};
    count++;
  }
  return count;
}

const char* GAM_TXT_Table::Get(u32 number) const {
  return number < texts.size() && texts[number].exists ? texts[number].text.c_str() : nullptr;
}
