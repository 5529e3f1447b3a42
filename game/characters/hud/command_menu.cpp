#include "game/characters/hud/command_menu.h"

#include <algorithm>
#include <set>

#include "engine/core/log.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/files/archive.h"
#include "engine/files/ini.h"
#include "engine/files/text_lines.h"
#include "engine/sound/sounds.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/menu.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/speech.h"
#include "game/core/messages/sending.h"
#include "game/core/module.h"
#include "game/core/script/sc_records.h"
#include "game/players/messages.h"

namespace {
// Reads command menus from ini files, offers their items to the player and carries out the chosen
// one. Load fills the items, BuildMenu turns them into what the HUD shows, and ChooseItem takes
// the same index back: it either names a submenu to open or sends the item to the server and
// applies it locally. Layout fixes how an item travels over the network.
constexpr const char* MAIN_GROUP = "MenuMain";
enum e_ChatKind : u32 { CHAT_NONE = 0, CHAT_NUMBER = 1, CHAT_TEXT = 2 };

std::string GetParam(const s_COM_IFB_Group& group, const char* name) {
  // Keys without a value are passed over, so a later key of the same name can still answer.
  for (const s_COM_IFB_Key& key : group.keys)
    if (COM_TXT_strings_same(key.name.c_str(), name) && !key.values.empty()) return key.values[0];
  return {};
}

u32 GetNumber(const s_COM_IFB_Group& group, const char* name, u32 most) {
  i32 value = 0;
  FMT_ReadInt(GetParam(group, name).c_str(), &value);
  // Out of range means 0, not the nearest limit: a hotkey of 12 with a limit of 10 counts as none.
  return value < 0 || static_cast<u32>(value) > most ? 0 : static_cast<u32>(value);
}

s_GM_cmdmenu_item ReadItem(const s_COM_IFB_Group& group) {
  s_GM_cmdmenu_item item;
  item.text.Set(GetParam(group, "txt").c_str());
  item.chat.Set(GetParam(group, "tochat").c_str());
  item.speech = GetNumber(group, "speech", 255);
  item.submenu = GetParam(group, "submenu");
  // Kept apart from the name, so an item with a missing submenu can still be listed, but disabled.
  item.submenu_exists = !item.submenu.empty() && BF_FileExist(item.submenu.c_str());
  item.special = GetNumber(group, "special", CMDMENU_AMMO);
  item.for_all = GetNumber(group, "forall", ~0u >> 1) != 0;
  item.hotkey = GetNumber(group, "hotkey", 10);
  item.hotkey_default = GetNumber(group, "hotkeydef", 5);
  return item;
}

s_INP_UniControl GetHotkey(const s_GM_cmdmenu_item& item) {
  // A configurable quick key wins over a fixed one. Values count from 1, so 1 gives CTL_QUICK_KEY
  // itself.
  if (item.hotkey_default) return GAM_controls.ctl[CTL_QUICK_KEY - 1 + item.hotkey_default];
  if (item.hotkey) return {INP_DEV_KEYBOARD, 0, static_cast<u8>(item.hotkey + 1), 0};
  return {};
}

// Files may name each other: each is searched once.
bool Find(const s_GM_cmdmenu& menu, u32 special, std::set<std::string>* visited, s_GM_cmdmenu_item* out) {
  for (const s_GM_cmdmenu_item& item : menu.items) {
    if (item.submenu_exists) {
      std::string path = item.submenu;
      COM_TXT_ConvertToSmallCaseString(path.data());
      s_GM_cmdmenu submenu;
      // The path is marked before loading, so menus that name each other can't recurse forever.
      // Paths are compared in lower case, as the same file may be spelled differently.
      if (visited->insert(path).second && submenu.Load(item.submenu.c_str()) && Find(submenu, special, visited, out))
        return true;
    } else if (item.special == special) {
      // The item is filled with no more than other machines would get of it.
      *out = {};
      out->for_all = item.for_all;
      out->chat = item.chat;
      out->special = item.special;
      out->radio = item.radio;
      out->speech = item.speech;
      return true;
    }
  }
  return false;
}
}  // namespace

void s_GM_cmdmenu_text::Set(const char* value) {
  *this = {};
  i32 parsed;
  // A nonzero number is the id of a game text; anything else, "0" included, is taken literally and
  // cut to CHARS.
  if (FMT_ReadInt(value, &parsed) && parsed)
    number = static_cast<u32>(parsed);
  else
    text = TXT_NarrowUtf8(value).substr(0, CHARS);
}

std::u16string s_GM_cmdmenu_text::Get() const {
  if (number) return WTXT_Get(number);
  // Set cuts literal text to CHARS, so there is room for the closing zero.
  char16_t wide[CHARS + 1];
  return UNI_AnsiToUni(text.c_str(), wide, std::size(wide));
}

bool s_GM_cmdmenu::Load(const char* file) {
  Release();
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, file)) {
    COM_IFB_ShowError(&ini, file);
    return false;
  }
  const auto main = std::find_if(ini.groups.begin(), ini.groups.end(),
                                 [](const s_COM_IFB_Group& group) { return group.name == MAIN_GROUP; });
  // Items are the groups besides [MenuMain], so a file with one group has nothing to offer.
  if (main == ini.groups.end() || ini.groups.size() < 2) {
    LOG_BadFile(file, "a menu needs [MenuMain] and at least one item");
    return false;
  }
  // FindItem needs the path to keep submenus from leading back to this file.
  path = file;
  title.Set(GetParam(*main, "title").c_str());
  for (const s_COM_IFB_Group& group : ini.groups)
    if (group.name != MAIN_GROUP && !GetParam(group, "txt").empty()) {
      const s_GM_cmdmenu_item& item = items.emplace_back(ReadItem(group));
      // The result is not used: the item stays in the menu, and BuildMenu disables it.
      if (!item.submenu.empty()) COM_IFB_WantFile(&ini, group.name.c_str(), "submenu", item.submenu);
    }
  return true;
}

void s_GM_cmdmenu::BuildMenu(c_GM_player* player, c_GM_hud_menu* out) const {
  *out = {};
  out->title = title.Get();
  for (u32 i = 0; i < items.size(); i++) {
    const s_GM_cmdmenu_item& item = items[i];
    const bool alive = player->GetPhase() == e_GM_pl_phase::alive;
    const bool disabled = (!item.submenu.empty() && !item.submenu_exists) ||
                          (item.special == CMDMENU_MEDIC && !player->CanBeHealed()) ||
                          (item.special == CMDMENU_AMMO && !(alive && player->inventory.CouldAmmoBeRefilled()));
    // The index into `items` goes along, and ChooseItem expects exactly that number.
    out->items.push_back({i, disabled, GetHotkey(item), item.text.Get()});
  }
}

void s_GM_cmdmenu::ChooseItem(c_GM_player* player, u32 index, std::string* out) const {
  // An empty result tells the caller that there is no further menu to open.
  out->clear();
  if (index >= items.size()) return;
  const s_GM_cmdmenu_item& item = items[index];
  if (item.submenu.empty()) {
    item.Send(player);
    item.Apply(player);
  } else if (item.submenu_exists) {
    *out = item.submenu;
  }
}

bool s_GM_cmdmenu::FindItem(u32 special, s_GM_cmdmenu_item* out) const {
  std::string own = path;
  COM_TXT_ConvertToSmallCaseString(own.data());
  // This menu counts as visited from the start, so a submenu that links back to it is not searched
  // again.
  std::set<std::string> visited{own};
  return Find(*this, special, &visited, out);
}

bool s_GM_cmdmenu::GetQuickSubmenu(u32 quick_key, std::string* out) const {
  for (const s_GM_cmdmenu_item& item : items) {
    if (item.hotkey_default != quick_key) continue;
    // The first item with that key decides, even if a later one has a submenu that exists.
    if (!item.submenu_exists) return false;
    *out = item.submenu;
    return true;
  }
  return false;
}

template <class IO>
static void Layout(IO& io, s_GM_cmdmenu_item& item) {
  // Computed for writing; when reading, the bits from the stream replace it. Both directions run
  // this one function, so the order and widths of fields agree by themselves, but a change here
  // changes the network format.
  u32 kind = item.chat.number ? CHAT_NUMBER : item.chat.text.empty() ? CHAT_NONE : CHAT_TEXT;
  u32 for_all = item.for_all != 0;
  io.Bits(for_all, 1);
  io.Bits(kind, 2);
  if constexpr (IO::reading) item.for_all = for_all;
  if (kind == CHAT_NUMBER) io.Bits(item.chat.number, 16);
  if (kind == CHAT_TEXT) LayoutText<s_GM_cmdmenu_text::CHARS + 1>(io, item.chat.text);
  io.Bits(item.special, 2);
  io.Bits(item.radio, 16);
  // An item without chat takes 1 + 2 + 2 + 16 + 8 = 29 bits, one with a chat number 45. Menu text,
  // submenu and hotkeys stay behind.
  io.Bits(item.speech, 8);
}

void s_GM_cmdmenu_item::Write(s_GNT_BitStream* stream) const { GNT_Write(stream, *this); }

void s_GM_cmdmenu_item::ReadFromStream(s_GNT_BitStream* stream) {
  *this = {};
  GNT_Read(stream, this);
  // Two bits can carry values up to 3, whatever the sender meant, so those past the last known
  // command become none.
  if (special > CMDMENU_AMMO) special = 0;
}

void s_GM_cmdmenu_item::Send(c_GM_player* player) const {
  GNT_SendToServer(CLN_CMDMENUITEM, s_MSG_CmdMenuItem{player->GetNetID(), *this});
}

void s_GM_cmdmenu_item::Apply(c_GM_player* player) const {
  LG(LOG_INFO, "Apply, this->genspeech_id: %d", speech);
  if (!chat.IsEmpty()) {
    s_SC_SpeechAdd line;
    line.player = player->gnt_player;
    // Most of these lines are only read.
    s_SNDS_SoundInfo voice;
    // A numbered line goes by its id only if it has a voice recording; otherwise its text is
    // looked up and added as plain words.
    const bool is_recorded = chat.number && SNDS_GetVoiceOverInfo(chat.number, &voice);
    // Declared outside the branch because `line` only points to it, and it has to live until
    // AddItem returns.
    const std::u16string text = chat.Get();
    if (is_recorded)
      line.text_id = chat.number;
    else
      line.text = text.c_str();
    GM_Speech.AddItem(&line);
  }
  // Speech is dropped, not queued, while the player is still speaking; the chat line above appears
  // anyway.
  if (speech && player->speech.busy_time <= 0) GM_GenSpeech.Play(speech, player, nullptr, true);
}

void s_GM_cmdmenu_item::MarkOnRadar(u32 sender) const {
  // Ordinary items have special 0 and leave no mark.
  if (special) GM_hud.radar.AddMark(special, sender);
}
