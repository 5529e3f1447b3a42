#include "game/characters/speech/generated_speech.h"

#include <algorithm>
#include <cstring>

#include "base/codepage.h"
#include "base/format.h"
#include "base/random.h"
#include "engine/core/game_link.h"
#include "engine/core/loader.h"
#include "engine/core/log.h"
#include "engine/files/archive.h"
#include "engine/files/ini.h"
#include "engine/sound/controls.h"
#include "engine/sound/sounds.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/characters/player.h"
#include "game/characters/speech/speech.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/players/who_plays.h"

GM_OfFiles<c_GM_GenSpeech> GM_GenSpeech;

namespace {
constexpr u32 MOST_VARIANTS = '~' - 'a' + 1;
constexpr size_t LONGEST_NAME = 31;
constexpr float PAUSE_STEP = 0.4f;
constexpr u32 SPEECH_FLAGS = 0xA0007000 | SNDS_OWN_FREQ;
constexpr u32 DEATH_CRY = 6;

u32 GetClass(u32 group) {  // bits of a character's mask of what it does not say
  if (group >= 1 && group <= 7) return 1;
  if ((group >= 10 && group <= 25) || (group >= 27 && group <= 29)) return 2;
  return group >= 8 && group <= 70 ? 4 : 8;
}

bool ReadNumbers(const s_COM_IFB* ini, const char* group, const char* key, float* out, int count) {
  for (int i = 0; i < count; i++)
    if (!COM_IFB_GetNumber(ini, group, key, i, &out[i])) return false;
  return true;
}

// Bounded, so that the weights of a group still add up.
u32 ToCount(float number) { return number > 0 ? static_cast<u32>(std::min(number, 1e8f)) : 0; }

bool IsOver(const std::pair<const void* const, float>& pause) { return pause.second <= 0; }

float DrawPause(float least, float range) { return least + range * GAM_FRand(); }
}  // namespace

// ---- reading ----

void c_GM_GenSpeech::Init() {
  if (initialised) return;
  initialised = true;
  s_SNDS_DataDirs dirs;
  folder = SNDS_GetDataDirs(&dirs) ? dirs.dir[3] : "";
  s_BF_FindFile find;
  for (const char* path = BF_FindFirstFile((folder + "speech.ini").c_str(), true, &find); path;
       path = BF_FindNextFile(&find)) {
    std::string name(path, strlen(path) - strlen("\\speech.ini"));
    name.erase(0, name.find_last_of("\\/") + 1);
    name = TXT_Lower(std::move(name));
    if (name.size() > LONGEST_NAME)
      LG(LOG_WARNING, "GenSpeech, the name of the voice %s is too long", name);
    else if (voices.size() < NO_VOICE && !name.empty())
      voices.push_back({std::move(name), {}});
  }
  BF_FindFileStop(&find);
  for (s_Voice& voice : voices) ReadVoice(&voice);
}

void c_GM_GenSpeech::ReadVoice(s_Voice* voice) {
  COM_INFW_SetText("GenSpeech, Init group %s", voice->name);
  const std::string path = folder + voice->name + "\\speech.ini";
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path.c_str())) return COM_IFB_ShowError(&ini, path.c_str());
  CountVariants(voice);
  ReadSections(voice, &ini);
  COM_IFB_Release(&ini);
}

// Recordings are named with three digits, a letter for the variant and one more character.
void c_GM_GenSpeech::CountVariants(s_Voice* voice) const {
  u32 found[GROUPS] = {};  // a bit for each letter
  for (const char* extension : {"ogg", "wav"}) {
    s_BF_FindFile find;
    const std::string mask = folder + voice->name + "\\?????." + extension;
    for (const char* path = BF_FindFirstFile(mask.c_str(), false, &find); path; path = BF_FindNextFile(&find)) {
      const char* const name = path + strlen(path) - strlen("000aa.ogg");
      i32 group;
      const u32 variant = static_cast<u32>((name[3] | 0x20) - 'a');
      if (FMT_ReadInt(std::string(name, 3).c_str(), &group) && group >= 0 && group < i32(GROUPS) &&
          variant < MOST_VARIANTS)
        found[group] |= 1u << variant;
    }
    BF_FindFileStop(&find);
  }
  for (u32 group = 0; group < GROUPS; group++) {
    u32 count = 0;
    while (found[group] >> count & 1) count++;
    voice->groups[group].variants.resize(count);
  }
}

void c_GM_GenSpeech::ReadSections(s_Voice* voice, const s_COM_IFB* ini) {
  for (const s_COM_IFB_Group& section : ini->groups) {
    const char* const name = section.name.c_str();
    const bool whole_group = (*name | 0x20) == 't';
    i32 number = 0;
    const size_t digits = strspn(name + whole_group, "0123456789");
    if (!digits || digits > 3 || !FMT_ReadInt(std::string(name + whole_group, digits).c_str(), &number)) continue;
    if (number < 1 || number >= i32(GROUPS)) continue;
    s_Group& group = voice->groups[number];
    float values[3];
    if (whole_group) {
      if (!ReadNumbers(ini, name, "props", values, 2)) continue;
      group.word = ToCount(values[0]);
      group.pause = group.pause_range = values[1];
      continue;
    }
    if (!ReadNumbers(ini, name, "props", values, 3)) continue;
    s_Variant variant{ToCount(values[0]), values[1], values[2], {}};
    float answer[2];
    if (ReadNumbers(ini, name, "autoansw", answer, 2)) {
      s_Answer who{ToCount(answer[0]), answer[1], {}};
      char text[64];
      for (int i = 2; who.voices.size() < 8 && COM_IFB_GetGroupKeyNthParam(ini, name, "autoansw", i, text, sizeof text);
           i++)
        if (const u32 index = FindVoiceSet(text); index != NO_VOICE) who.voices.push_back(static_cast<u8>(index));
      variant.answer.push_back(std::move(who));
    }
    const char letter = name[digits];
    if (letter == '?')
      std::fill(group.variants.begin(), group.variants.end(), variant);
    else if (const u32 index = static_cast<u32>((letter | 0x20) - 'a'); index < group.variants.size())
      group.variants[index] = std::move(variant);
  }
}

u32 c_GM_GenSpeech::FindVoiceSet(const char* name) const {
  const auto found =
      std::find_if(voices.begin(), voices.end(), [&](const s_Voice& voice) { return voice.name == name; });
  return found == voices.end() ? NO_VOICE : static_cast<u32>(found - voices.begin());
}

// ---- talking ----

float c_GM_GenSpeech::Play(u32 group, c_GM_player* speaker, c_GM_player* addressee, bool forced, uptr value) {
  if (!forced && (speaker->IsLocalHuman() || speaker->speech.busy_time > 0 || speaker->speech.mask & GetClass(group) ||
                  GM_Speech.GetTalkTime(speaker) > 0))
    return 0;
  if (speaker->speech.voice >= voices.size() || group >= GROUPS) return 0;
  const float length = Say(group, speaker, addressee, value);
  if (length > 0.01f && GNT_game.IsMpServer() && speaker->ai)
    GNT_SendToClients(GNT_Others(), SRV_AIGENSPCH, s_MSG_AiSpeech{speaker->GetNetID(), group});
  return length;
}

float c_GM_GenSpeech::Say(u32 number, c_GM_player* speaker, c_GM_player* addressee, uptr value) {
  const s_Voice& voice = voices[speaker->speech.voice];
  const s_Group& group = voice.groups[number];
  u32 sum = 0;
  for (const s_Variant& variant : group.variants)
    if (!pauses.contains(&variant)) sum += variant.weight;
  if (pauses.contains(&group) || !sum) return 0;
  u32 draw = static_cast<u32>(crt_rand()) % sum, index = 0;
  for (;; index++) {
    const s_Variant& variant = group.variants[index];
    if (pauses.contains(&variant)) continue;
    if (draw < variant.weight) break;
    draw -= variant.weight;
  }
  const s_Variant& chosen = group.variants[index];
  pauses[&chosen] = DrawPause(chosen.pause, chosen.pause_range);
  pauses[&group] = DrawPause(group.pause, group.pause_range);
  std::erase_if(pauses, IsOver);

  const std::string name = FMT_Text("%s\\%03d%c", voice.name, number, static_cast<int>('a' + index));
  s_SND_SpeechSrc source{speaker, strdup(FMT_Text("snd2\\genspeech\\%s.xtl", name).c_str()), number == DEATH_CRY,
                         value};
  COM_PlayerAddRefRelease(speaker, true);
  SNDS_PlayGenSpeech(nullptr, name.c_str(), COM_SndCtrl_Create(&source, SND_CTRL_GEN_SPEECH, 0), SND_CTRL_GEN_SPEECH,
                     speaker, SPEECH_FLAGS, speaker->walkers.heard);
  s_SNDS_SoundInfo info;
  if (!SNDS_GetGenSpeechInfo(name.c_str(), &info)) {
    speaker->speech.busy_time = 2;
    return 0;
  }
  const float length = static_cast<float>(info.length_ms) * 0.001f;
  speaker->speech.busy_time = length;
  c_Vector3 head;
  if (addressee && speaker->ai && addressee->GetWorldBonePos(SKE_HEAD, &head))
    speaker->ai->watch_places.Add(nullptr, head, 0, 0.8f * length, 0);
  if (!chosen.answer.empty() && answers.size() < QUEUE)
    answers.push_back({{speaker->pos, chosen.answer[0].radius},
                       speaker->GetNetID(),
                       chosen.answer[0],
                       length + 0.4f + GAM_FRandSym(0.1f)});
  return length;
}

void c_GM_GenSpeech::PlayLater(u32 group, c_GM_player* speaker, float delay, c_GM_player* addressee) {
  if (requests.size() < QUEUE)
    requests.push_back({group, speaker->GetNetID(), addressee ? addressee->GetNetID() : 0, delay});
}

void c_GM_GenSpeech::AnswerTo(const s_PendingAnswer& pending) {
  c_GM_player* const speaker = GNT_players->FindGMPlayer(pending.speaker);
  const c_GM_AiGroup* const group = speaker ? speaker->GetAIGroup() : nullptr;
  if (!group) return;
  const std::vector<u8>& allowed = pending.answer.voices;
  c_GM_player* const answerer =
      group->FindNearestMember(pending.sphere, &speaker, 1, allowed.data(), static_cast<u32>(allowed.size()));
  if (answerer) Play(pending.answer.group, answerer);
}

// ---- each frame ----

template <class T>
static std::vector<T> TakeDue(std::vector<T>* queue, float dt) {
  for (T& entry : *queue) entry.delay -= dt;
  const auto due = std::stable_partition(queue->begin(), queue->end(), [](const T& entry) { return entry.delay >= 0; });
  std::vector<T> taken(std::make_move_iterator(due), std::make_move_iterator(queue->end()));
  queue->erase(due, queue->end());
  return taken;
}

void c_GM_GenSpeech::DoTick(float dt) {
  if (!GNT_game.IsRunning()) return;
  for (const s_Request& request : TakeDue(&requests, dt)) {
    c_GM_player* const speaker = GNT_players->FindGMPlayer(request.speaker);
    if (speaker && speaker->GetPhase() == e_GM_pl_phase::alive)
      Play(request.group, speaker, GNT_players->FindGMPlayer(request.addressee));
  }
  for (const s_PendingAnswer& answer : TakeDue(&answers, dt)) AnswerTo(answer);
  TickPauses(dt);
}

void c_GM_GenSpeech::TickPauses(float dt) {
  pause_clock += dt;
  if (pause_clock <= PAUSE_STEP) return;
  for (auto& [what, left] : pauses) left -= pause_clock;
  std::erase_if(pauses, IsOver);
  pause_clock = 0;
}

void c_GM_GenSpeech::Release() { *this = {}; }
