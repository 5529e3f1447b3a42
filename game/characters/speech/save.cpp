// The speech queue in saved games.
#include <algorithm>
#include <utility>

#include "engine/files/block_fields.h"
#include "engine/sound/sounds.h"
#include "game/characters/player.h"
#include "game/characters/speech/speech.h"
#include "game/players/who_plays.h"

namespace {

c_GM_player* GetCharacter(const s_SAV_Reader& in, c_SAV_Names name) {
  u32 id = 0;
  in(name, id);
  return GNT_players->FindGMPlayer(id);
}

void LayoutLine(const auto& io, auto& item) {
  io(NAMED(item.text, item.subtitle, item.name_text, item.name, item.delay, item.duration, item.notice));
  io(NAMED(item.voice_mode, item.properties, item.range2, item.animation, item.flags, item.gesture));
}

void SaveItem(const s_SAV_Writer& out, const s_GM_SpeechItem& item) {
  const u8 author = item.author.type, has_say_to = item.has_say_to;
  out(NAMED(item.id, item.batch, author));
  if (author == AUTHOR_CHARACTER) out("author_id", item.author.player->GetNetID());
  if (author == AUTHOR_PLACE) out(NAMED(item.author.pos));
  LayoutLine(out, item);
  out("addressee", item.addressee ? item.addressee->GetNetID() : 0);
  out(NAMED(has_say_to));
  if (has_say_to) out(NAMED(item.say_to));
}

void LoadItem(const s_SAV_Reader& in, s_GM_SpeechItem* item) {
  u8 author = 0, has_say_to = 0;
  in(NAMED(item->id, item->batch, author));
  if (author == AUTHOR_CHARACTER)
    if (c_GM_player* const player = GetCharacter(in, "author_id")) item->author = s_GM_speech_author::Of(player);
  if (author == AUTHOR_PLACE) {
    item->author.type = author;
    in(NAMED(item->author.pos));
  }
  LayoutLine(in, *item);
  item->addressee = GetCharacter(in, "addressee");
  in(NAMED(has_say_to));
  item->has_say_to = has_say_to != 0;
  if (has_say_to) in(NAMED(item->say_to));
  if (item->author.player) item->author.player->AddRef();
}

}  // namespace

void c_GM_Speech::Save(const s_SAV_Writer& out) const {
  const auto save = [&](const s_GM_SpeechItem& item) { SaveItem(out, item); };
  out(NAMED(next_id, next_batch, open_batch));
  out.Each(NAMED(queued), save);
  out.Each(NAMED(playing), save);
  out.Record(NAMED(props), [&](const s_GM_speechprops& p) { out(NAMED(p.flags, p.range, p.voice_mode)); });
  out(NAMED(last_gesture));
  out.Each(NAMED(notices), [&](const s_Notice& notice) { out(NAMED(notice.id, notice.finished)); });
}

bool c_GM_Speech::Load(const s_SAV_Reader& in) {
  const auto load = [&](s_GM_SpeechItem& item) { LoadItem(in, &item); };
  RemoveAll(true, true);
  in(NAMED(next_id, next_batch, open_batch));
  in.Each(NAMED(queued), load, QUEUED);
  in.Each(NAMED(playing), load, PLAYING);
  in.Record(NAMED(props), [&](s_GM_speechprops& p) { in(NAMED(p.flags, p.range, p.voice_mode)); });
  in(NAMED(last_gesture));
  notices.clear();
  in.Each(
      NAMED(notices), [&](s_Notice& notice) { in(NAMED(notice.id, notice.finished)); }, NOTICES);
  if (!in.Failed()) return true;
  Reset();
  return false;
}

void c_GM_Speech::SaveVoices(const s_SAV_Writer& out) const {
  out.Along(NAMED(playing), [&](const s_GM_SpeechItem& item) { out(NAMED(item.played)); });
}

// Who was speaking begins his line again, and those who answer wait for him.
void c_GM_Speech::RestartVoices(const s_SAV_Reader& in) {
  float lost = 0;
  in.Along(NAMED(playing), [&](s_GM_SpeechItem& item) { in(NAMED(item.played)); });
  for (s_GM_SpeechItem& item : playing) {
    s_SNDS_SoundInfo voice;
    const bool has_voice = item.text && SNDS_GetVoiceOverInfo(item.text, &voice);
    if (!has_voice || !(item.played < static_cast<float>(voice.length_ms) * 0.001f)) continue;
    lost = std::max(lost, item.played);
    item.duration += std::exchange(item.played, 0);
    StartVoice(item);
  }
  for (s_GM_SpeechItem& item : queued) item.delay += lost;
}
