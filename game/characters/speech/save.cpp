// The speech queue in saved games.
#include <algorithm>
#include <utility>

#include "engine/files/block_fields.h"
#include "engine/sound/sounds.h"
#include "game/characters/player.h"
#include "game/characters/speech/speech.h"
#include "game/players/who_plays.h"

namespace {

template <class IO>
void LayoutCharacter(const IO& io, c_SAV_Names name, auto& character) {
  u32 id = character ? character->GetNetID() : 0;
  io(name, id);
  if constexpr (IO::reading) character = GNT_players->FindGMPlayer(id);
}

template <class IO>
void LayoutItem(const IO& io, auto& item) {
  u8 author = static_cast<u8>(item.author.type), has_say_to = item.has_say_to;
  io(NAMED(item.id, item.batch, author));
  if (author == AUTHOR_CHARACTER) LayoutCharacter(io, "author_id", item.author.player);
  if (author == AUTHOR_PLACE) io(NAMED(item.author.pos));
  io(NAMED(item.text, item.subtitle, item.name_text, item.name, item.delay, item.duration, item.notice));
  io(NAMED(item.voice_mode, item.properties, item.range2, item.animation, item.flags, item.gesture));
  LayoutCharacter(io, "addressee", item.addressee);
  io(NAMED(has_say_to));
  if (has_say_to) io(NAMED(item.say_to));
  if constexpr (IO::reading) {
    item.has_say_to = has_say_to != 0;
    if (author == AUTHOR_PLACE) item.author.type = author;
    if (c_GM_player* const player = item.author.player) {
      item.author = s_GM_speech_author::Of(player);
      player->AddRef();
    }
  }
}

}  // namespace

void c_GM_Speech::Layout(const auto& io, auto& speech) {
  const auto line = [&](auto& item) { LayoutItem(io, item); };
  io(NAMED(speech.next_id, speech.next_batch, speech.open_batch));
  io.Each(NAMED(speech.queued), line, QUEUED);
  io.Each(NAMED(speech.playing), line, PLAYING);
  io.Record(NAMED(speech.props), [&](auto& p) { io(NAMED(p.flags, p.range, p.voice_mode)); });
  io(NAMED(speech.last_gesture));
  io.Each(
      NAMED(speech.notices), [&](auto& notice) { io(NAMED(notice.id, notice.finished)); }, NOTICES);
}

void c_GM_Speech::Save(const s_SAV_Writer& out) const { Layout(out, *this); }

bool c_GM_Speech::Load(const s_SAV_Reader& in) {
  RemoveAll(true, true);
  notices.clear();
  Layout(in, *this);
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
