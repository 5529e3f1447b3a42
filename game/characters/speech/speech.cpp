#include "game/characters/speech/speech.h"

#include <algorithm>

#include "base/random.h"
#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/render/scene_draw.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "engine/sound/sectors.h"
#include "game/characters/player.h"
#include "game/core/forget.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/level/level_script.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

c_GM_Speech GM_Speech;

namespace {

constexpr u32 LINES_OF_DEAD_GO_ON = 1;
constexpr float TAIL = 0.2f;           // seconds that a line stays after its voice
constexpr float READING_TIME = 0.06f;  // for each character of a line without a voice
enum e_VoiceMode : u32 { VOICE_AT_AUTHOR = 0, VOICE_EVERYWHERE = 1, VOICE_AT_CAMERA = 2 };

bool HasLeft(const s_GM_SpeechItem& item) {
  const c_GM_player* const player = item.author.player;
  if (item.author.type != AUTHOR_CHARACTER) return false;
  if (!player->gnt_player || !player->gnt_player->IsInPlay()) return true;
  return player->GetPhase() == e_GM_pl_phase::dead && !(item.properties & LINES_OF_DEAD_GO_ON);
}

// Chooses the gesture that fits what the body does now.
const char* ChooseGesture(const c_GM_player& player, bool calm) {
  const i32 shown = player.anims.GetCurrentAnimId();
  if (shown >= 0 && shown <= 7) return calm ? "g\\Anims\\Script Anims\\an480.stg" : "g\\Anims\\Script Anims\\an487.stg";
  if (shown >= 11 && shown <= 14)
    return calm ? "g\\Anims\\Script Anims\\an479.stg" : "g\\Anims\\Script Anims\\an489.stg";
  if (shown >= 16 && shown <= 19)
    return calm ? "g\\Anims\\Script Anims\\an478.stg" : "g\\Anims\\Script Anims\\an488.stg";
  return "";
}

float GetLineLength(const s_GM_SpeechItem& item) {
  s_SNDS_SoundInfo voice;
  if (item.text && SNDS_GetVoiceOverInfo(item.text, &voice)) return float(voice.length_ms) * 0.001f;
  return float(item.GetWords().size()) * READING_TIME + 1;
}

}  // namespace

// --- who speaks ---

s_GM_speech_author s_GM_speech_author::Of(c_GM_player* player) { return {AUTHOR_CHARACTER, player, {1, 2, 3}}; }

void s_GM_speech_author::Set(const s_SC_SpeechAdd& record) {
  *this = {};
  const uptr who = reinterpret_cast<uptr>(record.player);
  if (who == ~uptr{0}) return;
  if (!who) {
    type = AUTHOR_PLACE;
    pos = record.pos;
  } else if (record.player->character) {
    *this = Of(record.player->character);
  }
}

bool s_GM_speech_author::Matches(const s_GM_speech_author& other) const {
  if (type != other.type) return false;
  if (type == AUTHOR_CHARACTER) return player == other.player;
  return type == AUTHOR_NOBODY || pos.Dist2(other.pos) < 0.1f * 0.1f;
}

void s_GM_speech_author::GetPos(c_Vector3* out) const {
  if (type != AUTHOR_CHARACTER)
    *out = pos;
  else if (!player->GetWorldHeadPos(out))
    *out = player->pos + c_Vector3{0, 0, 0.5f};
}

c_SNDEXT_SectorPtr* s_GM_speech_author::GetSoundSector() const {
  if (type == AUTHOR_PLACE) return SNDEXT_CreateSectorPtrStatic(&pos);
  if (type == AUTHOR_CHARACTER && player->walkers.heard) player->walkers.heard->AddRef();
  return type == AUTHOR_CHARACTER ? player->walkers.heard : nullptr;
}

std::u16string s_GM_SpeechItem::GetWords() const { return subtitle.empty() ? WTXT_Get(text) : subtitle; }

// --- the queue ---

void c_GM_Speech::Reset() {
  RemoveAll(true, true);
  *this = {};
  GM_OnForget([](e_GM_Gone kind, const void* gone) {
    if (kind == e_GM_Gone::character) GM_Speech.Forget(static_cast<const c_GM_player*>(gone));
  });
}

void c_GM_Speech::AddItem(s_SC_SpeechAdd* record) {
  if (queued.size() >= QUEUED) return COM_message("c_GM_Speech::AddItem() failed");
  s_GM_SpeechItem item;
  item.id = next_id++;
  item.batch = open_batch;
  item.author.Set(*record);
  item.text = record->text_id;
  if (record->text) item.subtitle = record->text;
  item.name_text = record->name_text;
  if (record->name) item.name = record->name;
  item.flags = record->flags;
  item.notice = record->notice;
  item.delay = record->delay;
  item.voice_mode = props.voice_mode;
  item.properties = props.flags;
  const bool has_place = item.author.type != AUTHOR_NOBODY;  // a radio's voice would come from the middle of the level
  if (!has_place && item.voice_mode == VOICE_AT_AUTHOR) item.voice_mode = VOICE_EVERYWHERE;
  item.range2 = props.range * props.range;
  if (record->anim) item.animation = record->anim;
  if (item.author.player) item.author.player->AddRef();
  if (record->to_player) {
    item.addressee = record->to_player->character;
  } else if (record->to_pos) {
    item.has_say_to = true;
    item.say_to = *record->to_pos;
  }
  const float length = record->duration != 0 ? record->duration : GetLineLength(item);
  record->delay += record->pause + length;
  item.duration = length + TAIL;
  queued.push_back(std::move(item));
}

void c_GM_Speech::OpenBatch(u32 number) {
  if (open_batch) return;
  open_batch = number + (next_batch << 16);
  next_batch = next_batch >= 0xFFFE ? 1 : next_batch + 1;
}

void c_GM_Speech::EndItem(s_GM_SpeechItem* item, bool finished, bool quiet) {
  if (item->notice && !quiet && notices.size() < NOTICES) notices.push_back({item->notice, u32(finished)});
  item->notice = 0;
  c_GM_player* const speaker = item->author.player;
  if (!speaker) return;
  item->author = {};
  if (item->gesture) speaker->anims.RemoveOverlay(item->gesture);
  if (!finished) speaker->model.ResetFaceXtl();
  speaker->Release();
}

// Ends the items that `goes` names, in their order.
template <class F>
static void EndIf(std::vector<s_GM_SpeechItem>* items, F goes, auto end) {
  for (size_t i = 0; i < items->size();) {
    if (!goes((*items)[i])) {
      i++;
      continue;
    }
    s_GM_SpeechItem gone = std::move((*items)[i]);
    items->erase(items->begin() + std::ptrdiff_t(i));
    end(&gone);
  }
}

void c_GM_Speech::RemoveAll(bool also_playing, bool quiet) {
  const auto all = [](const s_GM_SpeechItem&) { return true; };
  const auto end = [&](s_GM_SpeechItem* item) { EndItem(item, false, quiet); };
  EndIf(&queued, all, end);
  if (also_playing) EndIf(&playing, all, end);
}

void c_GM_Speech::RemoveAuthor(const s_GM_speech_author& author, bool also_playing) {
  const s_GM_speech_author wanted = author;  // may belong to an item that goes
  const auto his = [&](const s_GM_SpeechItem& item) { return wanted.Matches(item.author); };
  const auto end = [&](s_GM_SpeechItem* item) { EndItem(item, false); };
  EndIf(&queued, his, end);
  if (also_playing) EndIf(&playing, his, end);
}

void c_GM_Speech::RemoveBatch(u32 batch) {
  const auto of_batch = [&](const s_GM_SpeechItem& item) { return item.batch == batch; };
  const auto end = [&](s_GM_SpeechItem* item) { EndItem(item, false); };
  if (!(batch & 1)) EndIf(&playing, of_batch, end);
  EndIf(&queued, of_batch, end);
}

void c_GM_Speech::Forget(const c_GM_player* player) {
  for (auto* const items : {&queued, &playing})
    for (s_GM_SpeechItem& item : *items)
      if (item.addressee == player) item.addressee = nullptr;
  std::vector<u32> conversations;
  for (const auto* const items : {&queued, &playing})
    for (const s_GM_SpeechItem& item : *items)
      if (item.batch && item.author.player == player) conversations.push_back(item.batch);
  RemoveAuthor(s_GM_speech_author::Of(const_cast<c_GM_player*>(player)), true);
  for (const u32 batch : conversations) RemoveBatch(batch);
}

// --- each frame ---

void c_GM_Speech::DoTick(float dt) {
  if (COM_LDR_IsActive()) return;
  TickPlaying(dt);
  TickQueued(dt);
  DispatchNotices();
}

// A conversation ends with the first who leaves it.
static void EndConversationsOfGone(c_GM_Speech* speech, std::vector<s_GM_SpeechItem>* items, auto end) {
  for (size_t i = 0; i < items->size();) {
    if (!HasLeft((*items)[i])) {
      i++;
      continue;
    }
    s_GM_SpeechItem gone = std::move((*items)[i]);
    items->erase(items->begin() + std::ptrdiff_t(i));
    const u32 batch = gone.batch;
    end(&gone);
    if (batch) {
      speech->RemoveBatch(batch);
      i = 0;
    }
  }
}

void c_GM_Speech::TickPlaying(float dt) {
  for (s_GM_SpeechItem& item : playing) {
    item.duration -= dt;
    item.played += dt;
  }
  EndIf(
      &playing, [](const s_GM_SpeechItem& item) { return item.duration < 0; },
      [&](s_GM_SpeechItem* item) { EndItem(item, true); });
  EndConversationsOfGone(this, &playing, [&](s_GM_SpeechItem* item) { EndItem(item, false); });
}

void c_GM_Speech::TickQueued(float dt) {
  for (s_GM_SpeechItem& item : queued) item.delay -= dt;
  EndIf(
      &queued, [](const s_GM_SpeechItem& item) { return item.delay < 0; },
      [&](s_GM_SpeechItem* item) {
        if (playing.size() >= PLAYING) return EndItem(item, false);
        playing.push_back(std::move(*item));
        StartPlaying(&playing.back());
      });
  EndConversationsOfGone(this, &queued, [&](s_GM_SpeechItem* item) { EndItem(item, false); });
}

// Handlers may add and remove lines; what they cause waits for the next frame.
void c_GM_Speech::DispatchNotices() {
  for (size_t left = notices.size(); left && !notices.empty(); left--) {
    const s_Notice notice = notices.front();
    notices.front() = notices.back();
    notices.pop_back();
    GM_level_script.RaiseSpeechEvent(notice.id, notice.finished);
  }
}

void c_GM_Speech::StartPlaying(s_GM_SpeechItem* item) {
  if (item->text) StartVoice(*item);
  const c_GM_player* const speaker = item->author.player;
  if (!speaker) return;
  const bool by_chance = item->flags & SPEECH_CHOOSE_B && item->animation.empty() && crt_rand() % 3 == 0;
  if (item->flags & SPEECH_CHOOSE_A || by_chance)
    item->animation = ChooseGesture(*speaker, (item->flags & SPEECH_CHOOSE_A) != 0);
  if (!item->animation.empty()) StartGesture(item);
}

void c_GM_Speech::StartVoice(const s_GM_SpeechItem& item) {
  static constexpr u32 FLAGS[3] = {0xA0007000, 0x20007000, 0xE0007000};
  c_SNDEXT_SectorPtr* const sector = item.voice_mode == VOICE_AT_AUTHOR ? item.author.GetSoundSector() : nullptr;
  SNDS_PlayVoiceOver(COM_SndExt_GetPlayer(SND_VOICE), item.text, COM_SndCtrl_Create(item.id, SND_CTRL_SPEECH, 0),
                     SND_CTRL_SPEECH, item.id, FLAGS[std::min(item.voice_mode, 2u)], sector);
  if (sector) sector->Release();
}

void c_GM_Speech::StartGesture(s_GM_SpeechItem* item) {
  u32 id = 0;
  float limit = 0;
  if (item->flags & SPEECH_GESTURE_OWNED) {
    id = ++last_gesture;
    s_GM_SpeechItem* const holder = item->flags & SPEECH_GESTURE_ITEM  ? item
                                    : item->flags & SPEECH_GESTURE_ALL ? FindLongest(item->author)
                                                                       : nullptr;
    // A line holds one gesture; one that nobody holds would loop for ever.
    if (holder && holder->gesture) item->author.player->anims.RemoveOverlay(holder->gesture);
    if (holder)
      holder->gesture = id;
    else
      id = 0;
  } else if (item->flags & SPEECH_GESTURE_ITEM) {
    limit = item->duration;
  } else if (item->flags & SPEECH_GESTURE_ALL) {
    limit = GetTalkTime(item->author);
  }
  COM_ReplaceShahes(item->animation.data());
  c_ske_stream* const stream = GAM_ANIM_LoadStream(item->animation.c_str());
  if (stream)
    item->author.player->anims.PlayUserAnim(stream, 0.1f, 0.1f, 1, 0, item->animation.c_str(), id, PL_OVERLAY_BODY,
                                            limit);
}

// --- questions ---

const s_GM_SpeechItem* c_GM_Speech::FindPlaying(const s_GM_speech_author& author) const {
  for (const s_GM_SpeechItem& item : playing)
    if (author.Matches(item.author)) return &item;
  return nullptr;
}

float c_GM_Speech::GetTalkTime(const s_GM_speech_author& author) const {
  float longest = 0;
  for (const s_GM_SpeechItem& item : queued)
    if (author.Matches(item.author)) longest = std::max(longest, item.delay + item.duration);
  for (const s_GM_SpeechItem& item : playing)
    if (author.Matches(item.author)) longest = std::max(longest, item.duration);
  return longest;
}

s_GM_SpeechItem* c_GM_Speech::FindLongest(const s_GM_speech_author& author) {
  const float longest = GetTalkTime(author);
  if (!(longest > 0)) return nullptr;
  for (s_GM_SpeechItem& item : queued)
    if (author.Matches(item.author) && item.delay + item.duration == longest) return &item;
  for (s_GM_SpeechItem& item : playing)
    if (author.Matches(item.author) && item.duration == longest) return &item;
  return nullptr;
}

bool c_GM_Speech::GetSayToPos(const s_GM_SpeechItem& item, c_Vector3* out) const {
  if (item.addressee) return item.addressee->GetWorldHeadPos(out);
  if (item.has_say_to) {
    *out = item.say_to;
    return true;
  }
  u32 side, group, member;
  if (!UTXT_GetSayTo(item.text, &side, &group, &member) || !GNT_game.IsRunning()) return false;
  const c_GNT_player* const player = GNT_players->FindPlayerBySideGroup(side, group, member);
  return player && player->IsInPlay() && player->character && player->character->GetWorldHeadPos(out);
}

const s_GM_SpeechItem* c_GM_Speech::FindVoice(u32 id) const {
  for (const s_GM_SpeechItem& item : playing)
    if (item.id == id) return &item;
  return nullptr;
}

bool c_GM_Speech::IsVoiceValid(u32 id) const {
  const s_GM_SpeechItem* const item = FindVoice(id);
  return item && !HasLeft(*item);
}
c_GM_player* c_GM_Speech::GetVoiceAuthor(u32 id) const {
  const s_GM_SpeechItem* const item = FindVoice(id);
  return item ? item->author.player : nullptr;
}
u32 c_GM_Speech::GetVoiceText(u32 id) const {
  const s_GM_SpeechItem* const item = FindVoice(id);
  return item ? item->text : 0;
}
bool c_GM_Speech::GetVoicePos(u32 id, c_Vector3* out) const {
  const s_GM_SpeechItem* const item = FindVoice(id);
  if (!item || item->voice_mode == VOICE_EVERYWHERE) return false;
  if (item->voice_mode == VOICE_AT_CAMERA)
    *out = REN_Get_REN_camera()->pos;
  else
    item->author.GetPos(out);
  return true;
}
float c_GM_Speech::GetVoiceVolume(u32 id) const { return FindVoice(id) ? 1 : 0; }
