// The speech queue in saved games.
#include <algorithm>
#include <utility>

#include "engine/files/block_fields.h"
#include "engine/sound/sounds.h"
#include "game/characters/player.h"
#include "game/characters/speech/speech.h"
#include "game/players/who_plays.h"

namespace {

c_GM_player* GetCharacter(const s_SAV_Reader& in) { return GNT_players->FindGMPlayer(in.Word()); }

void LayoutLine(const auto& io, auto& item) {
  io(item.text, item.subtitle, item.name_text, item.name, item.delay, item.duration, item.notice);
  io(item.voice_mode, item.properties, item.range2, item.animation, item.flags, item.gesture);
}

void SaveItem(const s_SAV_Writer& out, const s_GM_SpeechItem& item) {
  out(item.id, item.batch, u8(item.author.type));
  if (item.author.type == AUTHOR_CHARACTER) out(item.author.player->GetNetID());
  if (item.author.type == AUTHOR_PLACE) out(item.author.pos);
  LayoutLine(out, item);
  out(item.addressee ? item.addressee->GetNetID() : 0, u8(item.has_say_to));
  if (item.has_say_to) out(item.say_to);
}

void LoadItem(const s_SAV_Reader& in, s_GM_SpeechItem* item) {
  u8 type, say_to;
  in(item->id, item->batch, type);
  if (type == AUTHOR_CHARACTER)
    if (c_GM_player* const player = GetCharacter(in)) item->author = s_GM_speech_author::Of(player);
  if (type == AUTHOR_PLACE) {
    item->author.type = type;
    in(item->author.pos);
  }
  LayoutLine(in, *item);
  item->addressee = GetCharacter(in);
  in(say_to);
  item->has_say_to = say_to != 0;
  if (say_to) in(item->say_to);
}

bool LoadItems(const s_SAV_Reader& in, std::vector<s_GM_SpeechItem>* items, u32 most) {
  const u32 count = in.Word();
  if (count > most) return false;
  for (u32 i = 0; i < count && !in.Failed(); i++) {
    LoadItem(in, &items->emplace_back());
    if (c_GM_player* const speaker = items->back().author.player) speaker->AddRef();
  }
  return !in.Failed();
}

}  // namespace

void c_GM_Speech::Save(const s_SAV_Writer& out) const {
  out(next_id, next_batch, open_batch);
  for (const auto* const items : {&queued, &playing}) {
    out(u32(items->size()));
    for (const s_GM_SpeechItem& item : *items) SaveItem(out, item);
  }
  out(props.flags, props.range, props.voice_mode, last_gesture, u32(notices.size()));
  for (const s_Notice& notice : notices) out(notice.id, notice.finished);
}

bool c_GM_Speech::Load(const s_SAV_Reader& in) {
  RemoveAll(true, true);
  in(next_id, next_batch, open_batch);
  u32 count = 0;
  bool whole = LoadItems(in, &queued, QUEUED) && LoadItems(in, &playing, PLAYING);
  if (whole) {
    in(props.flags, props.range, props.voice_mode, last_gesture, count);
    whole = count <= NOTICES;
  }
  notices.clear();
  for (u32 i = 0; whole && i < count; i++) {
    s_Notice& notice = notices.emplace_back();
    in(notice.id, notice.finished);
  }
  if (whole && !in.Failed()) return true;
  Reset();
  return false;
}

void c_GM_Speech::SaveVoices(const s_SAV_Writer& out) const {
  for (const s_GM_SpeechItem& item : playing) out(item.played);
}

// Who was speaking begins his line again, and those who answer wait for him.
void c_GM_Speech::RestartVoices(const s_SAV_Reader& in) {
  float lost = 0;
  for (s_GM_SpeechItem& item : playing) {
    in(item.played);
    s_SNDS_SoundInfo voice;
    const bool has_voice = item.text && SNDS_GetVoiceOverInfo(item.text, &voice);
    if (!has_voice || !(item.played < static_cast<float>(voice.length_ms) * 0.001f)) continue;
    lost = std::max(lost, item.played);
    item.duration += std::exchange(item.played, 0);
    StartVoice(item);
  }
  for (s_GM_SpeechItem& item : queued) item.delay += lost;
}
