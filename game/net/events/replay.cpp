/*
 * Records the messages of a network game into a file and plays them back as if a server sent them.
 * OnMessage hands each message to Keep, which gathers those that build the game up and, during a
 * recording, the rest. StartRecording writes the former with the states of objects and players,
 * Tick adds messages and cameras, and StopRecording completes the file. Read checks a file, Play
 * takes it over, and GetMsg deals out first the building messages, then, after ApplyStart has set
 * the states, the timed ones. Both halves share state and time, so Play releases everything first.
 */
#include "game/net/events/replay.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <utility>

#include "base/bytes.h"
#include "engine/console/console.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/files/block_fields.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/camera/camera.h"
#include "game/characters/camera/third_person.h"
#include "game/characters/hud/lines.h"
#include "game/characters/hud/notices.h"
#include "game/characters/hud/spectator.h"
#include "game/characters/player.h"
#include "game/core/game_flow.h"
#include "game/core/messages/messages.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/core/view_modes.h"
#include "game/level/messages.h"
#include "game/level/node_states.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/join.h"
#include "game/net/core/network_game.h"
#include "game/net/records/rules.h"
#include "game/net/rules/maps.h"
#include "game/players/player.h"
#include "game/players/remote_state.h"
#include "game/players/who_plays.h"

namespace {

// Read refuses any other VERSION. STATE_BYTES is the fixed size of a player's state in the file,
// so a change of it makes older files unreadable.
constexpr u32 VERSION = 2, END_OF_PLAYERS = 0xFFFFFFFF, STATE_BYTES = 464;
constexpr float CAMERA_STEP = 0.05f;       // seconds
constexpr float WRITE_STEP = 1;            // seconds that a program that dies takes along
constexpr float ALL_IS_DUE = 31536000;     // of the messages that build the game up
constexpr u32 UP_TO_THE_END = 0xFFFFFFFF;  // length of the messages while they are recorded
constexpr float SPEEDS[] = {0.5f, 1, 2, 3};
// These values stand in files. Only PLAYER_HAS_STATE is followed by STATE_BYTES bytes; PLAYER_DEAD
// takes the player out of play when the film starts, and PLAYER_ONLY changes nothing.
enum e_PlayerState : u32 { PLAYER_DEAD = 0, PLAYER_HAS_STATE = 1, PLAYER_ONLY = 2 };

// RECORDING is for messages that matter just while a recording runs. ALWAYS ones are also gathered
// without one, since a recording begun later needs them to build the game up.
enum e_Kept { NEVER, RECORDING, ALWAYS };

e_Kept GetKept(u8 type) {
  switch (type) {
// Each server message in messages.def becomes a case that returns its replay column, which must
// therefore be a value of e_Kept.
#define SRV_MSG(number, name, delivery, replay, handler) \
  case number:                                           \
    return replay;
// The list holds the messages of clients as well, which expand to nothing here: a recording takes
// in only what the server sends.
#define CLN_MSG(...)
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
  }
  return NEVER;
}

// The name goes into the path as it is, so StartRecording and Read test it with FS_IsSafeName
// first.
std::string GetPath(const std::string& name) { return FMT_Text("replay\\%s.jt2r", name); }

// No recording is written over.
std::string GetFreeName(const std::string& wanted) {
  std::string name = wanted;
  // Numbers are added to the wanted name, not to the last try: after "film" come "film-2" and
  // "film-3".
  for (u32 i = 2; FS_FileExists(GetPath(name).c_str()); i++) name = FMT_Text("%s-%d", wanted, i);
  return name;
}

template <class... A>
std::u16string Format(const char16_t* format, const A&... args) {
  char16_t text[256];
  FMT_16(text, 256, format, args...);
  return text;
}

// A length of four bytes, then the data; ReadBlock is the counterpart. Errors aren't returned but
// stay with the stream, where Write and StopRecording ask for them.
void WriteBlock(FILE* file, const void* data, size_t size) {
  const u32 length = static_cast<u32>(size);
  fwrite(&length, 4, 1, file);
  fwrite(data, 1, size, file);
}

// A block that is cut short shows in the reader's failed flag, which Read looks at after the last
// one.
std::vector<u8> ReadBlock(s_ByteReader* in) {
  std::vector<u8> bytes(in->Count(1));
  in->Block(bytes.data(), bytes.size());
  return bytes;
}

}  // namespace

// ---- cameras ----

bool s_GNET_Camera::IsNear(const s_GNET_Camera& other) const {
  // Compared for each number by itself. What counts depends on the kind: position and direction
  // for the free camera, player and angles for the third person, the player alone for the first.
  constexpr float TOLERANCE = 0.01f;
  const auto near = [](float a, float b) { return std::fabs(a - b) <= TOLERANCE; };
  const auto all_near = [&](const c_Vector3& a, const c_Vector3& b) {
    return near(a.x, b.x) && near(a.y, b.y) && near(a.z, b.z);
  };
  if (kind != other.kind) return false;
  if (kind == REPLAY_CAM_FREE) return all_near(position, other.position) && all_near(direction, other.direction);
  if (player != other.player) return false;
  return kind != REPLAY_CAM_3PV || (near(view[0], other.view[0]) && near(view[1], other.view[1]));
}

// Files hold a camera as a kind and six words, which have their meaning from the kind.
constexpr u32 CAMERA_BYTES = 28;
static std::array<u8, CAMERA_BYTES> Pack(const s_GNET_Camera& c) {
  // Filled with zeros, so bytes without a meaning for the kind are the same in every file. The
  // words begin at byte 4, and 4 + 6 * 4 makes the 28.
  std::array<u8, CAMERA_BYTES> out{};
  out[0] = c.kind;
  if (c.kind == REPLAY_CAM_FREE) {
    const float words[] = {c.position.x, c.position.y, c.position.z, c.direction.x, c.direction.y, c.direction.z};
    memcpy(&out[4], words, sizeof words);
  } else {
    memcpy(&out[4], &c.player, 4);
    memcpy(&out[8], c.view, 8);
  }
  return out;
}
static s_GNET_Camera Unpack(const u8* data, u32 length) {
  s_GNET_Camera c;
  float words[6];
  // A wrong length or an unknown kind gives a default camera. The test relies on REPLAY_CAM_FPV
  // being the highest kind.
  if (length != CAMERA_BYTES || data[0] > REPLAY_CAM_FPV) return c;
  c.kind = data[0];
  memcpy(words, data + 4, sizeof words);
  if (c.kind == REPLAY_CAM_FREE) {
    c.position = {words[0], words[1], words[2]};
    c.direction = {words[3], words[4], words[5]};
  } else {
    memcpy(&c.player, data + 4, 4);
    memcpy(c.view, data + 8, 8);
  }
  // One infinite or undefined number spoils the whole sum, so a single test covers all of them.
  // Then, too, a default camera comes back.
  const bool sound = std::isfinite(c.position.Length2() + c.direction.Length2() + c.view[0] + c.view[1]);
  return sound ? c : s_GNET_Camera{};
}

static s_GNET_Camera GetPresentCamera() {
  s_GNET_Camera c;
  const u32 watched = GM_hud_spectator.watched;
  if (GM_hud_spectator.mode == WATCH_FREE) {
    c.kind = REPLAY_CAM_FREE;
    c.position = GAM_last_camera.pos;
    c.direction = GAM_last_camera.dir;
  } else {
    c.kind = GM_hud_spectator.mode == WATCH_FROM_BEHIND ? REPLAY_CAM_3PV : REPLAY_CAM_FPV;
    c.player = watched;
  }
  // Angles are stored for this kind only. In the other kinds they stay at their defaults, where
  // IsNear doesn't compare them.
  if (c.kind == REPLAY_CAM_3PV) {
    c.view[0] = GAM_options.spectator_yaw;
    c.view[1] = GAM_options.spectator_pitch;
  }
  return c;
}

// ---- lists of messages ----

void c_GNET_Messages::Add(float time, const void* message, u32 length) {
  const u8* const from = static_cast<const u8*>(message);
  // An entry is the time, the length and the message itself, 8 + length bytes. Write puts these
  // bytes into the file unchanged, so the layout is that of the file too.
  const size_t at = bytes.size();
  // May move the whole list, so the message handed in must not lie in it, and pointers from Peek
  // don't outlast an Add.
  bytes.resize(at + 8 + length);
  memcpy(&bytes[at], &time, 4);
  memcpy(&bytes[at + 4], &length, 4);
  std::copy(from, from + length, bytes.begin() + static_cast<std::ptrdiff_t>(at) + 8);
}

// Shows the next message without taking it. The pointer leads into the list itself, and a list
// that is damaged simply ends there.
bool c_GNET_Messages::Peek(float* time, const u8** message, u32* length) {
  for (;; next += 8) {  // empty ones say nothing
    // The smaller of the two is subtracted because the sizes are unsigned: a position behind the
    // end would otherwise wrap to a huge rest.
    if (bytes.size() - std::min(next, bytes.size()) < 8) break;
    memcpy(time, &bytes[next], 4);
    memcpy(length, &bytes[next + 4], 4);
    // The message must fit into what lies behind its 8 bytes: with 20 bytes left, a length of 12
    // passes and 13 doesn't.
    if (*length > bytes.size() - next - 8 || !std::isfinite(*time)) break;
    *message = bytes.data() + next + 8;
    if (*length) return true;
  }
  // Puts the position at the end, so that a list with a broken entry counts as finished and isn't
  // tried again.
  next = bytes.size();
  return false;
}

void c_GNET_Messages::Skip() {
  float time;
  const u8* message;
  u32 length;
  // Goes through Peek, which has stepped over empty entries, so next stands at the right one. At
  // the end nothing happens.
  if (Peek(&time, &message, &length)) next += 8 + length;
}

// ---- where it comes from ----

s_GNET_Origin s_GNET_Origin::OfRunningGame() {
  const s_GM_MP_Map* const map = GM_MP_running.GetMap();
  return {GNT_shared_number, map ? map->GetLevelNumber() : 0};
}

const char16_t* c_GNET_replay::GetWarning() const {
  if (film.origin.shared_number != GNT_shared_number) return u"Made by another version";
  // No word on the level while the game is being built up: scene is set only in ApplyStart, when
  // the film's map is running.
  return film.building || film.origin.scene == scene ? nullptr : u"The level has changed since";
}

// ---- recording ----

void c_GNET_replay::Release() {
  // Must come before state is cleared: StopRecording does nothing in any other state than
  // REPLAY_RECORDING, and the file would stay unfinished.
  StopRecording();
  state = REPLAY_IDLE;
  film = {};
  map_start = {};
}

void c_GNET_replay::Reset() {
  Release();
  // Only now does Keep begin to gather the messages that build the game up, into a list that is
  // empty.
  map_start.is_kept = true;
}

// An administrator hears the server's passwords, but whoever plays his film must not.
static s_GNT_BitStream WithoutSecrets(const u8* message, u32 length) {
  constexpr u32 TYPE_BITS = 8;
  s_MSG_Settings settings;
  s_GNT_BitStream in(message, length);
  // Steps over the type in front of the settings; GNT_Pack is given it again below.
  in.ReadBits(TYPE_BITS);
  // Settings that can't be read give an empty message, which Keep leaves out, rather than the one
  // with the secrets.
  if (!GNT_Read(&in, &settings)) return {};
  settings.with_secrets = 0;
  return GNT_Pack(SRV_SETTINGSLISTCHANGE, settings);
}

void c_GNET_replay::OnMessage(const u8* message, u32 length) {
  // During a film the messages come from the film itself.
  if (IsPlaying()) return;
  if (message[0] == SRV_SETTINGSLISTCHANGE) {
    const s_GNT_BitStream open = WithoutSecrets(message, length);
    return Keep(open.buffer, open.GetByteLength());
  }
  Keep(message, length);
}

void c_GNET_replay::Keep(const u8* message, u32 length) {
  if (!length) return;
  // The recording is closed before this message is looked at, so it ends without the message that
  // releases the map.
  if (message[0] == SRV_RELEASEFORNEXTMAP) StopRecording("with its map. rep.start records this one");
  const e_Kept kept = GetKept(message[0]);
  // Goes on during a recording too, so that a second one on the same map finds the list complete.
  if (map_start.is_kept && kept == ALWAYS) map_start.messages.Add(time, message, length);
  if (state == REPLAY_RECORDING && kept != NEVER) recording.messages.Add(time, message, length);
}

// What was made in play stands in no scene, whose objects have their block in the file: where it lies is told first.
static void RecordItems(c_GNET_Messages* recorded) {
  s_MSG_ObjectStates items;
  for (const auto& object : GNT_tesmor.objects) {
    s_GNT_TesmorObjState state;
    // WriteState is asked last, so it isn't called for objects without an item or once the list is
    // full.
    if (object->item && items.states.size() < items.MOST && object->WriteState(&state, 0, true, false))
      items.states.push_back(state);
  }
  const auto add = [recorded](const s_GNT_BitStream& message) {
    // Time 0: due as soon as the film has been built up.
    recorded->Add(0, message.buffer, message.GetByteLength());
  };
  add(GNT_Pack(SRV_TESMORSTATUS, items));
  // What lies on a vehicle is told of but rarely while it stays in its place there.
  for (const auto& object : GNT_tesmor.objects)
    if (s_GNT_TesmorRide ride; object->RepeatRide(&ride)) add(GNT_Pack(SRV_TESMOROBJRIDES, ride));
}

// Whoever lies there tells nothing more: he is put there as for somebody who joins.
static c_GM_player* GetFallen(const c_GNT_player& player) {
  // Only a character in play that is no longer alive and has no link, such as to a seat, counts.
  // The others give null.
  c_GM_player* const character = player.IsInPlay() ? player.character : nullptr;
  const bool lies = character && character->GetPhase() != e_GM_pl_phase::alive && character->link.type == PL_LINK_NONE;
  return lies ? character : nullptr;
}

static void RecordFallen(c_GNET_Messages* recorded) {
  const auto add = [recorded](const auto& message) { recorded->Add(0, message.buffer, message.GetByteLength()); };
  for (const c_GNT_player* const player : GNT_players->players) {
    const c_GM_player* const fallen = GetFallen(*player);
    if (!fallen) continue;
    // He is first put at his place and then given his weapons, in the order in which the film will
    // deal the messages out.
    add(GNT_Pack(SRV_PLAYER_RESPAWN,
                 s_MSG_Respawn{1, static_cast<u16>(player->id), {fallen->GetPos(), fallen->view.yaw, 0}}));
    s_MSG_StartStatus status{.player = player->id};
    fallen->WriteWeaponState(&status);
    add(GNT_Pack(SRV_GMPLAYER_STARTSTATUS, status));
  }
}

bool c_GNET_replay::StartRecording(const char* name) {
  // Ends a running recording in any case, even if the new name is refused after that.
  StopRecording();
  if (IsPlaying() || !FS_IsSafeName(name)) return false;
  recording.name = GetFreeName(name);
  const std::string path = GetPath(recording.name);
  COM_CreateDirForFile(path.c_str());
  recording.file = FS_fopen(path.c_str(), "wb");
  if (!recording.file) return false;
  setvbuf(recording.file, nullptr, _IONBF, 0);  // on a full disk it ends where the last write did
  fwrite(&VERSION, 4, 1, recording.file);
  // Read expects this order: building messages, object states, players, then the length of the
  // messages and the messages themselves.
  WriteBlock(recording.file, map_start.messages.bytes.data(), map_start.messages.bytes.size());
  WriteStates();
  WritePlayers();
  // Remembers where the length stands. It isn't known yet, and StopRecording comes back here to
  // fill it in.
  recording.length_at = ftell(recording.file);
  fwrite(&UP_TO_THE_END, 4, 1, recording.file);
  // Set before Note, which stamps the origin with the present time.
  time = 0;
  recording.origin = s_GNET_Origin::OfRunningGame();
  Note(&recording.origin, sizeof recording.origin);
  RecordItems(&recording.messages);
  RecordFallen(&recording.messages);
  // Written at once, so that a full disk shows now. The test covers all the writes above as well,
  // since a stream remembers its error.
  if (!Write()) {
    // Empties the recording and closes its file in one step; what has been written is of no use
    // and is deleted.
    fclose(std::exchange(recording, {}).file);
    FS_Delete(path.c_str());
    CNS_AddTxt("error - the disk is full or can't be written");
    return false;
  }
  if (recording.name != name) CNS_AddTxt("There is a replay %s already: this one is %s", name, recording.name);
  // Set last: until here Keep adds nothing to this recording, and a failure leaves no state to
  // undo.
  state = REPLAY_RECORDING;
  return true;
}

// What a whole recording has behind its messages, one that is cut off has among them: as pings, which no recording
// keeps and every game ignores that hold something.
void c_GNET_replay::Note(const void* data, u32 length) {
  // The type fills the whole note and all but the first byte is then overwritten. ReadNotes tells
  // notes apart by their length, 29 bytes for a camera, so a new kind needs a length of its own.
  std::vector<u8> note(1 + length, SRV_PING);
  memcpy(&note[1], data, length);
  recording.messages.Add(time, note.data(), 1 + length);
}

bool c_GNET_replay::Write() {
  std::vector<u8>& bytes = recording.messages.bytes;
  fwrite(bytes.data(), 1, bytes.size(), recording.file);
  // Counts what has gone into the file, for the length that StopRecording fills in.
  recording.length += static_cast<u32>(bytes.size());
  bytes.clear();
  recording.write_timer = WRITE_STEP;
  // The error stays with the stream, so this also reports writes that failed before this call.
  return !ferror(recording.file);
}

void c_GNET_replay::WriteStates() const {
  s_ByteWriter states;
  GAM_SaveTesmorObjectStates(&states);
  WriteBlock(recording.file, states.bytes.data(), states.bytes.size());
}

// A player's state on the way from one snapshot to the next, in a room of fixed size.
static void WriteState(s_ByteWriter* out, const s_GNT_RemoteState& s) {
  // Unused bytes are zeros. The fixed size lets ReadPlayers step over a state that it can't use.
  u8 bytes[STATE_BYTES] = {};
  s_GNT_BitStream stream(bytes, STATE_BYTES);
  stream.WriteFloat(s.elapsed);
  stream.WriteFloat(s.length);
  stream.WriteFloat(s.speed);
  stream.WriteBits(s.running, 1);
  stream.WriteBits(s.received, 1);
  for (s_GNT_PlayerSnapshot snapshot : {s.earlier, s.later}) {
    // Marks every field as changed, so the snapshot is written whole and can be read without an
    // earlier one. The loop works on copies; the player's own snapshots keep their masks.
    snapshot.mask = GNT_CHG_ALL;
    snapshot.Write(&stream, 0);
  }
  out->Block(bytes, STATE_BYTES);
}
static bool ReadState(const u8* bytes, s_GNT_RemoteState* s) {
  // Must read in the very order in which WriteState writes. False means that one of the two
  // snapshots didn't make sense.
  s_GNT_BitStream stream(bytes, STATE_BYTES);
  s->elapsed = stream.ReadFloat();
  s->length = stream.ReadFloat();
  s->speed = stream.ReadFloat();
  s->running = stream.ReadBits(1);
  s->received = stream.ReadBits(1);
  float extra = 0;
  return s->earlier.Read(&stream, &extra) && s->later.Read(&stream, &extra);
}

void c_GNET_replay::WritePlayers() const {
  // Each player is a number and a kind, in some cases with a state. There is no count, so
  // END_OF_PLAYERS closes the table.
  s_ByteWriter table;
  for (const c_GNT_player* p : GNT_players->players) {
    const bool dead = p->character && p->character->GetPhase() == e_GM_pl_phase::dead;
    table.U32(p->id);
    // With one, who is woken later would seem to tell of a life before that.
    const bool has_state = !dead && p->remote && !GetFallen(*p);
    table.U32(dead ? PLAYER_DEAD : has_state ? PLAYER_HAS_STATE : PLAYER_ONLY);
    if (has_state) WriteState(&table, *p->remote);
  }
  table.U32(END_OF_PLAYERS);
  WriteBlock(recording.file, table.bytes.data(), table.bytes.size());
}

bool c_GNET_replay::StopRecording(const char* why) {
  if (state != REPLAY_RECORDING) return false;
  state = REPLAY_IDLE;
  // Brings the last messages into the file, those gathered since the timer ran out.
  const bool written = Write();
  // From here the member is empty and ready for another recording, while done holds the file that
  // is still open.
  const s_GNET_Recording done = std::exchange(recording, {});
  // After a failed write the length stays at UP_TO_THE_END, and Read takes the file as one that
  // was cut off.
  if (written) {
    fseek(done.file, done.length_at, SEEK_SET);
    fwrite(&done.length, 4, 1, done.file);
    fseek(done.file, 0, SEEK_END);
    WriteBlock(done.file, done.cameras.bytes.data(), done.cameras.bytes.size());
    WriteBlock(done.file, &done.origin, sizeof done.origin);
  }
  // Asked before fclose, after which the stream may not be used. The condition below closes the
  // file either way.
  const bool whole = !ferror(done.file);
  if (fclose(done.file) || !whole) {
    why = "since the disk is full or can't be written";
    CNS_AddTxt("error - the replay ends here, %s", why);
  } else {
    CNS_AddTxt("Replay saved");
  }
  // Without a reason there is no news: a recording stopped on request has just its console line.
  // TellNews shows the text when the HUD can.
  if (why) news = Format(u"The replay %S ends %S", done.name, why);
  return true;
}

void c_GNET_replay::TickRecording(float dt) {
  const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
  // The film is seen through the eyes of a spectator, whose cameras end once he plays himself.
  if (own && own->info.side != GNT_SIDE_NONE) return void(StopRecording("since you have joined a side"));
  recording.write_timer -= dt;
  if (recording.write_timer <= 0 && !Write()) return void(StopRecording());
  recording.camera_timer -= dt;
  if (recording.camera_timer > 0) return;
  // Looks at the camera at most 20 times a second.
  recording.camera_timer = CAMERA_STEP;
  const s_GNET_Camera now = GetPresentCamera();
  // Compared with the last camera recorded, not the last one seen, so a slow drift adds up until
  // it passes the tolerance.
  if (now.IsNear(recording.last_camera)) return;
  recording.last_camera = now;
  // Kept twice: in the list that goes behind the messages of a whole file, and below as a note
  // among them, in case the file is cut off.
  recording.cameras.Add(time, Pack(now).data(), CAMERA_BYTES);
  Note(Pack(now).data(), CAMERA_BYTES);
}

// The next map empties the HUD while it loads, and its menu hides it after that.
void c_GNET_replay::TellNews() {
  constexpr float SECONDS = 15;
  constexpr u32 WHITE = 0xFFFFFFFF;
  const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
  // The news waits until the player has a number and no menu is open. It is taken out when shown,
  // so it appears once.
  if (news.empty() || !own || !own->id || GM_flow->IsMenuOpen()) return;
  GM_notices.AddMessage(HUD_LIST_MESSAGES, std::exchange(news, {}).c_str(), SECONDS, WHITE);
}

// ---- playing ----

static float GetEnd(c_GNET_Messages all) {
  float end = 0;
  const u8* message;
  // Works on a copy of the list, so the film's own position doesn't move. At the end Peek leaves
  // the time alone, and that of the last message remains.
  for (u32 length = 0; all.Peek(&end, &message, &length);) all.Skip();
  return end;
}

// A film would stand still for ever at a message that does not fit into the game or never comes.
static bool CanBePlayed(c_GNET_Messages all) {
  float due = 0;
  const u8* message;
  // Also walks a copy. Nothing later than ALL_IS_DUE is accepted, because Play sets the clock to
  // that value to let all building messages through.
  for (u32 length = 0; all.Peek(&due, &message, &length); all.Skip())
    if (length > NET_MAX_MESSAGE || due > ALL_IS_DUE) return false;
  return true;
}

// What a recording lacks that was cut off.
static void ReadNotes(c_GNET_Messages all, s_GNET_Film* film) {
  c_GNET_Messages cameras;
  float time = 0;
  const u8* message = nullptr;
  for (u32 length = 0; all.Peek(&time, &message, &length); all.Skip()) {
    if (message[0] != SRV_PING) continue;
    // The first byte is the type of the ping, so the camera starts behind it.
    if (length == 1 + CAMERA_BYTES) cameras.Add(time, message + 1, CAMERA_BYTES);
    if (length == 1 + sizeof film->origin) memcpy(&film->origin, message + 1, sizeof film->origin);
  }
  // Without notes of cameras the film keeps the list that it has.
  if (!cameras.bytes.empty()) film->cameras = std::move(cameras);
}

// The result is handed over only at the very end: after a failure, out is as it was before.
bool c_GNET_replay::Read(const char* name, s_GNET_Film* out) {
  std::vector<u8> bytes;
  if (!FS_IsSafeName(name) || !FS_ReadAll(GetPath(name).c_str(), &bytes)) return false;
  s_ByteReader in(bytes);
  if (in.U32() != VERSION) {
    LOG_BadFile(GetPath(name).c_str(), "no replay of this version");
    return false;
  }
  s_GNET_Film loaded;
  for (std::vector<u8>* const block : {&loaded.start.bytes, &loaded.object_states, &loaded.player_table})
    *block = ReadBlock(&in);
  const u32 length = in.U32();
  // A recording that was cut off still has UP_TO_THE_END here, so all that is left counts as
  // messages. The limit also keeps a wrong length from asking for more memory than the file has
  // bytes.
  loaded.messages.bytes.resize(std::min<size_t>(length, in.Left()));
  in.Block(loaded.messages.bytes.data(), loaded.messages.bytes.size());
  // Remembered at this point, since a missing tail sets failed as well but doesn't spoil the film.
  const bool has_messages = !in.failed;
  loaded.cameras.bytes = ReadBlock(&in);
  const std::vector<u8> told = ReadBlock(&in);
  if (told.size() == sizeof loaded.origin) memcpy(&loaded.origin, told.data(), told.size());
  // Without a whole tail, cameras and origin come from the notes among the messages.
  if (in.failed) ReadNotes(loaded.messages, &loaded);
  if (!has_messages || !CanBePlayed(loaded.start) || !CanBePlayed(loaded.messages) || !CanBePlayed(loaded.cameras)) {
    LOG_BadFile(GetPath(name).c_str(), "cut off or damaged");
    return false;
  }
  // A spectator who doesn't move leaves no cameras.
  loaded.total = std::max(GetEnd(loaded.cameras), GetEnd(loaded.messages));
  *out = std::move(loaded);
  return true;
}

void c_GNET_replay::Play(s_GNET_Film loaded) {
  // Ends a recording and empties the old film, so it has to come before the new one is put in.
  Release();
  film = std::move(loaded);
  // A clock this late makes every building message due at once, whatever time it was recorded
  // with. ApplyStart sets it back.
  time = ALL_IS_DUE;
  state = REPLAY_PLAYING;
}

bool c_GNET_replay::GetMsg(void* buffer, u32* size) {
  c_GNET_Messages& from = film.building ? film.start : film.messages;
  float due = 0;
  const u8* message = nullptr;
  u32 length = 0;
  if (!from.Peek(&due, &message, &length)) {
    // The last building message has been dealt with by now. The states are applied in this call,
    // and the next one begins with the timed messages.
    if (film.building) ApplyStart();
    return false;
  }
  if (due > time) return false;
  // The last picture stays: before the next map all are taken out of play, and older recordings end with its message.
  const bool ends = message[0] == SRV_PLAYER_DERESPAWN && film.total - due < 0.2f;
  // Taken out but not handed on. With a total of 60 s, players taken out of play at 59.9 stay in
  // the picture. While the game is built up such messages pass.
  if (!film.building && (ends || message[0] == SRV_RELEASEFORNEXTMAP)) {
    from.Skip();
    return false;
  }
  // size comes in as the room in the buffer and goes out as the length of the message. One that is
  // too long stays in the list.
  if (length > *size) {
    COM_message("c_GNET_replay::GetMsg() - buf small");
    return false;
  }
  memcpy(buffer, message, length);
  *size = length;
  from.Skip();
  return true;
}

// The game stands as it did when the recording began.
void c_GNET_replay::ApplyStart() {
  // GetMsg now turns to the timed messages, and Tick to camera, keys and screenshots.
  film.building = false;
  // Back from ALL_IS_DUE: the film's own clock starts here.
  time = 0;
  scene = s_GNET_Origin::OfRunningGame().scene;
  s_ByteReader states(film.object_states);
  // Laid over what the building messages have made, which is why it can't be done in Play.
  GAM_LoadTesmorObjectStates(&states);
  ReadPlayers();
}

void c_GNET_replay::ReadPlayers() const {
  s_ByteReader table(film.player_table);
  for (u32 id = table.U32(); id != END_OF_PLAYERS && !table.failed; id = table.U32()) {
    const u32 kind = table.U32();
    c_GNT_player* const player = GNT_players->FindPlayer(id);
    if (kind == PLAYER_DEAD && player) player->Derespawn();
    // The other kinds have nothing behind them, so the next number follows directly.
    if (kind != PLAYER_HAS_STATE) continue;
    if (table.Left() < STATE_BYTES) break;
    s_GNT_RemoteState s;
    const bool good = ReadState(&film.player_table[table.position], &s);
    // Steps over the state whether it can be used or not, even for a player who isn't there;
    // otherwise the next number would be read from its middle.
    table.Skip(STATE_BYTES);
    // Both snapshots must be possible for this character, or he keeps the state that he has.
    if (good && player && player->remote && s.earlier.IsPossible(player->character) &&
        s.later.IsPossible(player->character))
      *player->remote = s;
  }
}

s_GNET_Camera c_GNET_replay::GetBlend(float share) const {
  s_GNET_Camera c = film.next_camera;
  const s_GNET_Camera& before = film.previous_camera;
  // share is the weight of the earlier camera: with 0.25, going from 10 to 20, the result is 17.5.
  // Kind and player are those of the later one.
  const auto mix = [share](auto a, auto b) { return a * share + b * (1 - share); };
  c.position = mix(before.position, c.position);
  c.direction = mix(before.direction, c.direction);
  for (u32 i = 0; i < 2; i++) c.view[i] = mix(before.view[i], c.view[i]);
  return c;
}

void c_GNET_replay::TickCamera(float dt) {
  float due = 0;
  const u8* data = nullptr;
  u32 length = 0;
  // A camera is taken up one step before it is due, so that the blend arrives in time: one due at
  // 2.00 s starts at 1.95. With dt at 0, as in a pause, none is taken.
  while (dt > 0 && film.cameras.Peek(&due, &data, &length) && due - CAMERA_STEP <= time) {
    film.previous_camera = film.next_camera;
    film.next_camera = Unpack(data, length);
    film.cameras.Skip();
    film.blend = CAMERA_STEP;
    const s_GNET_Camera &before = film.previous_camera, &next = film.next_camera;
    if (before.kind == next.kind && before.player == next.player) continue;
    // There is nothing sensible between two kinds of view or two players: both ends of the blend
    // become the new camera, and the view cuts to it.
    film.previous_camera = next;
    film.cut = true;
  }
  film.blend -= dt;
  // The share falls from 1 to 0 within a step and is held there, so the view rests on the last
  // camera until another comes.
  ShowCamera(GetBlend(std::max(film.blend, 0.f) / CAMERA_STEP), film.cut);
  film.cut = false;
}

void c_GNET_replay::ShowCamera(const s_GNET_Camera& camera, bool jumps) const {
  constexpr float HOLD = 3;  // seconds: nobody else turns this view
  c_GM_player* const player = camera.kind >= REPLAY_CAM_3PV ? GNT_players->FindGMPlayer(camera.player) : nullptr;
  // Set anew on every call, so leaving the first person also takes the character away again.
  GNT_players->local_character = camera.kind == REPLAY_CAM_FPV ? player : nullptr;
  if (camera.kind == REPLAY_CAM_FREE) {
    GAM_options.SetViewMode(GAM_VIEW_FREE);
    GAM_free_camera.position = camera.position;
    GAM_FreeCam_LookAlong(camera.direction);
  } else if (player && camera.kind == REPLAY_CAM_3PV) {
    GAM_options.spectator_target = camera.player;
    GAM_options.spectator_yaw = camera.view[0];
    GAM_options.spectator_pitch = camera.view[1];
    GAM_options.spectator_hold = HOLD;
    GAM_options.SetViewMode(GAM_VIEW_SPECTATOR);
  } else if (player) {
    GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
  }
  if (!jumps) return;
  GAM_camera_snap = true;
  GAM_Camera_Teleported();
}

void c_GNET_replay::TickKeys() {
  if (INP_GetKeyJustPressed(KEY_SPACE)) film.overlay = !film.overlay;
  if (INP_GetKeyJustPressed(KEY_PAUSE)) film.paused = !film.paused;
  // Both keys stop at the ends of SPEEDS. The test for 0 keeps the unsigned index from wrapping.
  if (INP_GetKeyJustPressed(KEY_PAGE_UP) && film.speed + 1 < std::size(SPEEDS)) film.speed++;
  if (INP_GetKeyJustPressed(KEY_PAGE_DOWN) && film.speed) film.speed--;
}

void c_GNET_replay::StartScreenshots(u32 frames_per_second, const char* name) {
  constexpr u32 LEAST = 15, MOST = 100;
  char clean[64];
  FMT_8(clean, sizeof clean, "%s", name);
  // The name becomes a folder, so unfit characters are taken out of a copy.
  COM_TXT_RemoveWrongCharsFromFilename(clean);
  film.series = clean;
  // The number of the next picture; 0 means that none are taken.
  film.screenshot = 1;
  // Seconds between two pictures, for 15 to 100 a second: 25 gives 0.04, and 10 is raised to 15.
  film.screenshot_step = 1 / static_cast<float>(std::clamp(frames_per_second, LEAST, MOST));
}

void c_GNET_replay::TickScreenshots() {
  if (IsOver()) film.screenshot = 0;
  // Also clears the path, which takes the line about saving off the overlay.
  if (!film.screenshot) return film.last_path.clear();
  const bool bitmap = OPT_GetInt("opt.gen.screenshotformat") != 0;
  film.last_path = FMT_Text("replay\\%s\\%05d%s", film.series, film.screenshot, bitmap ? ".bmp" : ".jpg");
  COM_CreateDirForFile(film.last_path.c_str());
  if (!I3D_driver->SaveScreenshot(film.last_path.c_str())) {
    film.screenshot = 0;
    CNS_AddTxt("'%s' cannot be written: the pictures end before it", film.last_path);
    return CNS_Open(true);
  }
  film.screenshot++;
  // ENTER counts only once two pictures are saved, as the number stands at 3 then.
  if (INP_GetKeyJustPressed(KEY_ENTER) && film.screenshot > 2) film.screenshot = 0;
}

void c_GNET_replay::Tick(float dt) {
  // Called in every state, because the news of a recording comes when it is over.
  TellNews();
  if (state == REPLAY_RECORDING) TickRecording(dt);
  time += dt;
  // While the game is built up the clock has no meaning yet, and there is no camera to show.
  if (!IsPlaying() || film.building) return;
  TickCamera(dt);
  TickKeys();
  TickScreenshots();
}

bool c_GNET_replay::HasEnded() const { return !film.messages.bytes.empty() && film.messages.IsAtEnd(); }
// The clock must have run out too, since the cameras may go on after the last message.
bool c_GNET_replay::IsOver() const { return HasEnded() && time >= film.total; }

float c_GNET_replay::GetSpeed() const {
  if (!IsPlaying()) return 1;
  // The film's clock stands still for screenshots as well as in a pause and at the end.
  return film.screenshot || film.paused || IsOver() ? 0 : SPEEDS[film.speed];
}

// ---- overlay ----

std::u16string c_GNET_replay::GetState() const {
  // The order decides: the end goes before screenshots, and these before a pause.
  if (HasEnded()) return u"Replay end";
  if (film.screenshot) return u"Press ENTER to stop screenshots saving";
  return film.paused ? u"Paused" : Format(u"Speed: %d%%", static_cast<i32>(SPEEDS[film.speed] * 100));
}

std::u16string c_GNET_replay::GetCameraText() const {
  // The camera being approached, so the text changes as soon as a cut begins.
  const s_GNET_Camera& camera = film.next_camera;
  const c_GNT_player* const player = GNT_players->FindPlayer(camera.player);
  const char16_t* const name = player ? player->GetNameW() : u"";
  if (camera.kind == REPLAY_CAM_3PV) return Format(u"3pv - %s", name);
  return camera.kind == REPLAY_CAM_FPV ? Format(u"Fpv - %s", name) : u"Free camera";
}

void c_GNET_replay::Draw() {
  constexpr u32 FONT = 3, WHITE = 0xFFFFFFFF, TEXT_KEYS = 3477;
  constexpr float MARGIN = 10, BOTTOM = 30, LINE = 20;
  const float right = static_cast<float>(I3D_driver->ScreenWidth()) - MARGIN;
  float y = static_cast<float>(I3D_driver->ScreenHeight()) - BOTTOM;
  const auto draw = [&](const std::u16string& text) {
    GAM_HUD_DrawRightAligned(right, y, FONT, WHITE, text.c_str());
    // Lines are stacked from the bottom upwards: what is drawn first stands lowest, and a line
    // left out leaves no gap.
    y -= LINE;
  };
  const auto clock = [](float seconds) {
    const i32 whole = static_cast<i32>(seconds);
    // Full minutes and two digits of seconds: 125 s gives 2:05.
    return Format(u"%d:%02d", whole / 60, whole % 60);
  };
  if (state == REPLAY_RECORDING) draw(u"Recording replay " + clock(time));
  if (!IsPlaying() || !film.overlay) return;
  draw(GetState());
  // The clock may have run past the end, so it is held at the total.
  draw(clock(std::min(time, film.total)) + u" / " + clock(film.total));
  draw(GetCameraText());
  if (GetWarning()) draw(GetWarning());
  if (!film.last_path.empty()) draw(Format(u"Saving: %S", film.last_path));
  GAM_HUD_DrawCentred(static_cast<float>(I3D_driver->ScreenHeight()) - 60, FONT, WHITE, WTXT_Get(TEXT_KEYS));
}

bool GNT_IsReplaying() { return GNT_main.client && GNT_main.client->replay->IsPlaying(); }
