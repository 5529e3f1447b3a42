// The speech queue in saved games.
#include <cstdlib>

#include "engine/files/save_io.h"
#include "game/characters/player.h"
#include "game/characters/speech/speech.h"
#include "game/players/who_plays.h"

namespace {

template <class T>
void Put(const T& value) {
  GAM_SAV_Extend(&value, sizeof value);
}

struct s_Reader {
  const u8* data;
  u32* position;

  template <class T>
  void Get(T* out) {
    s_SAV_Reader{data, position}.Value(*out);
  }
  std::string GetText() {
    std::string text;
    s_SAV_Reader{data, position}.Value(text);
    return text;
  }
  std::u16string GetWideText() {
    char16_t* const text = GAM_SAV_GetStrUAlloc(data, position);
    const std::u16string copy = text ? text : u"";
    free(text);
    return copy;
  }
  c_GM_player* GetCharacter() {
    u32 id;
    Get(&id);
    return GNT_players->FindGMPlayer(id);
  }
};

void PutText(const std::string& text) { GAM_SAV_ExtendStr(text.empty() ? nullptr : text.c_str()); }
void PutText(const std::u16string& text) { GAM_SAV_ExtendStrU(text.empty() ? nullptr : text.c_str()); }

void SaveItem(const s_GM_SpeechItem& item) {
  Put(item.id), Put(item.batch);
  Put(u8(item.author.type));
  if (item.author.type == AUTHOR_CHARACTER) Put(item.author.player->GetNetID());
  if (item.author.type == AUTHOR_PLACE) Put(item.author.pos);
  Put(item.text), PutText(item.subtitle);
  Put(item.nameText), PutText(item.name);
  Put(item.delay), Put(item.duration), Put(item.notice), Put(item.voiceMode), Put(item.properties), Put(item.range2);
  PutText(item.animation);
  Put(item.flags), Put(item.gesture);
  Put(item.addressee ? item.addressee->GetNetID() : 0);
  Put(u8(item.hasSayTo));
  if (item.hasSayTo) Put(item.sayTo);
}

void LoadItem(s_Reader* in, s_GM_SpeechItem* item) {
  in->Get(&item->id), in->Get(&item->batch);
  u8 type, say_to;
  in->Get(&type);
  if (type == AUTHOR_CHARACTER)
    if (c_GM_player* const player = in->GetCharacter()) item->author = s_GM_speech_author::Of(player);
  if (type == AUTHOR_PLACE) item->author.type = type, in->Get(&item->author.pos);
  in->Get(&item->text), item->subtitle = in->GetWideText();
  in->Get(&item->nameText), item->name = in->GetWideText();
  in->Get(&item->delay), in->Get(&item->duration), in->Get(&item->notice);
  in->Get(&item->voiceMode), in->Get(&item->properties), in->Get(&item->range2);
  item->animation = in->GetText();
  in->Get(&item->flags), in->Get(&item->gesture);
  item->addressee = in->GetCharacter();
  in->Get(&say_to);
  item->hasSayTo = say_to != 0;
  if (say_to) in->Get(&item->sayTo);
}

bool LoadItems(s_Reader* in, std::vector<s_GM_SpeechItem>* items, u32 most) {
  u32 count;
  in->Get(&count);
  if (count > most) return false;
  for (u32 i = 0; i < count && !GAM_SAV_ReadFailed(); i++) {
    LoadItem(in, &items->emplace_back());
    if (c_GM_player* const speaker = items->back().author.player) speaker->AddRef();
  }
  return !GAM_SAV_ReadFailed();
}

}  // namespace

void c_GM_Speech::Save() const {
  Put(nextId), Put(nextBatch), Put(openBatch);
  for (const auto* const items : {&queued, &playing}) {
    Put(u32(items->size()));
    for (const s_GM_SpeechItem& item : *items) SaveItem(item);
  }
  Put(props.flags), Put(props.range), Put(props.voiceMode);
  Put(lastGesture);
  Put(u32(notices.size()));
  for (const s_Notice& notice : notices) Put(notice.id), Put(notice.finished);
}

int c_GM_Speech::Load(const u8* data, u32* position) {
  RemoveAll(1, 1);
  s_Reader in{data, position};
  in.Get(&nextId), in.Get(&nextBatch), in.Get(&openBatch);
  u32 count = 0;
  bool whole = LoadItems(&in, &queued, QUEUED) && LoadItems(&in, &playing, PLAYING);
  if (whole) {
    in.Get(&props.flags), in.Get(&props.range), in.Get(&props.voiceMode);
    in.Get(&lastGesture);
    in.Get(&count);
    whole = count <= NOTICES;
  }
  notices.clear();
  for (u32 i = 0; whole && i < count; i++) {
    s_Notice& notice = notices.emplace_back();
    in.Get(&notice.id), in.Get(&notice.finished);
  }
  if (whole && !GAM_SAV_ReadFailed()) return 1;
  Reset();
  return 0;
}
