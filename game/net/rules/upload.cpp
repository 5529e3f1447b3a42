/*
 * Transfers map files from server to client in acknowledged pieces. Start sends the list, the
 * client answers through SendParts with sizes and hashes of what it has, ReadParts returns the
 * offsets to go on from, and after that Tick lets SendChunk send data. Data messages carry neither
 * file number nor offset: both sides run BeginFile over the same resume values and so stay in
 * step. Received bytes go to a staging file, which Install moves to its target once complete.
 * Ended transfers stay in place until a tick removes them.
 */
#include "game/net/rules/upload.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/hashes.h"
#include "engine/files/paths.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/records/system.h"
#include "game/net/rules/maps.h"

c_GNT_UploadManager GNT_uploads[UPLOAD_MANAGERS];

namespace {

constexpr float LEAST_CHUNK = 1024, MOST_CHUNK = 10240;
constexpr float PATIENCE = 20;       // seconds without an acknowledgement
constexpr float LONGEST_WAY = 0.4f;  // seconds there and back, up to which a player gets the full speed
using t_Answer = s_MSG_TransferAnswer;

// A server may only bring maps.
bool IsAllowed(const std::string& target) {
  // A NUL inside the name is refused first: FS_CheckForeign gets a C string and would see just the
  // part before it, while the ending is taken from the whole name.
  constexpr const char* EXTENSION = ".jt2m";
  return target.find('\0') == std::string::npos && FS_CheckForeign(target.c_str(), "maps") &&
         target.size() > strlen(EXTENSION) &&
         COM_TXT_strings_same(target.c_str() + target.size() - strlen(EXTENSION), EXTENSION);
}

constexpr u64 MOST_OF_DISK = 1 << 30;   // bytes, for the maps of all servers together
constexpr u64 LEAST_OF_FILE = 1 << 16;  // counted for the smallest: there may be many

bool IsAllowed(const s_MSG_Transfer& list) {
  u64 bytes = 0;
  for (const auto& file : list.files) bytes += std::max<u64>(file.size, LEAST_OF_FILE);
  return bytes <= MOST_OF_DISK && list.arguments.size() <= UPLOAD_MAX_ARGUMENTS && !list.files.empty() &&
         list.files.size() <= UPLOAD_MAX_FILES &&
         std::ranges::all_of(list.files, [](const auto& file) { return IsAllowed(file.target); });
}

std::string GetName(const std::string& path) { return path.substr(path.find_last_of("\\/") + 1); }

// Where the beginning of a file waits for the next transfer.
std::string GetStagingPath(const std::string& target) {
  return FMT_Text("%sunfinished\\%s", MP_DOWNLOADS_FOLDER, GetName(target));
}

struct s_KeptMap {
  std::string path;
  std::filesystem::file_time_type came;
  u64 bytes = 0;
};

std::vector<s_KeptMap> ListKeptMaps() {
  std::vector<s_KeptMap> maps;
  // An empty target gives the staging folder itself, so unfinished files count and can be deleted
  // like finished ones.
  for (const std::string& folder : {std::string(MP_DOWNLOADS_FOLDER), GetStagingPath("")}) {
    std::vector<s_FS_Entry> entries;
    FS_List(folder.c_str(), &entries);
    for (const s_FS_Entry& entry : entries) {
      std::error_code gone;
      if (entry.folder || entry.host.empty()) continue;
      const u64 size = std::filesystem::file_size(entry.host, gone);
      if (!gone) maps.push_back({folder + entry.name, std::filesystem::last_write_time(entry.host, gone), size});
    }
  }
  return maps;
}

u64 GetSizeOnDisk(u64 bytes) { return std::max(bytes, LEAST_OF_FILE); }

// For the part of the new files that has arrived: what a server claims costs no other map its place. The oldest go
// first, but none that the new ones go on with.
void MakeRoom(const std::vector<s_GNT_UploadFile>& files, u64 arrived) {
  const auto is_wanted = [&](const s_KeptMap& map) {
    // Compared by bare name, which covers a file in the download folder and in staging alike.
    // These maps leave the list because `arrived` stands for them.
    return std::ranges::any_of(files, [&](const auto& f) { return GetName(map.path) == GetName(f.target); });
  };
  std::vector<s_KeptMap> maps = ListKeptMaps();
  std::erase_if(maps, is_wanted);
  u64 bytes = arrived;
  for (const s_KeptMap& map : maps) bytes += GetSizeOnDisk(map.bytes);
  std::ranges::sort(maps, {}, &s_KeptMap::came);
  for (const s_KeptMap& map : maps) {
    if (bytes <= MOST_OF_DISK) return;
    // With 100 MB arrived and 600 and 500 MB kept, the sum of 1200 is over the limit of 1024.
    // Deleting the older 600 leaves 600, and the next round returns. A file that can't be deleted
    // still counts, so the next oldest has to go.
    if (FS_Delete(map.path.c_str())) bytes -= GetSizeOnDisk(map.bytes);
  }
}

bool MoveFile(const std::string& from, const std::string& to) {
  return COM_CreateDirForFile(to.c_str()) && COM_CopyFile(from.c_str(), to.c_str()) && FS_Delete(from.c_str());
}

u32 GetSize(const std::string& path) {  // 0 also for what is too large
  s_BF_File* const file = BF_FileExist(path.c_str()) ? BF_FileOpen(path.c_str()) : nullptr;
  const i64 size = file ? BF_FileSize(file) : 0;
  BF_FileClose(file);
  return size > 0 && size <= 0xFFFFFFFF ? static_cast<u32>(size) : 0;
}

// The user may have the same map among his own.
std::string FindPresent(const s_GNT_UploadFile& f) {
  const std::string own = "maps\\" + GetName(f.target);
  // An equal size is enough to pick the user's own copy here, since the server compares the hash
  // before it lets the client resume. If neither copy has the right size, the target is taken.
  return GetSize(f.target) != f.size && GetSize(own) == f.size ? own : f.target;
}

// The target stays as it is until the new file is whole.
bool Install(s_GNT_UploadFile* f) {
  BF_UnloadBF(f->target.c_str());
  FS_SetWritable(f->target.c_str());
  f->partial = !MoveFile(GetStagingPath(f->target), f->target);
  if (!f->partial) f->present = f->target;
  return !f->partial;
}

void Send(u32 client, const s_MSG_Transfer& m) { GNT_main.server->Send(s_GNT_To::Client(client), SRV_UPLOAD, m); }

}  // namespace

// ---- a transfer ----

c_GNT_Upload::~c_GNT_Upload() {
  CloseFile();
  if (on_server) return;
  COM_LDR_Download_Release();
}

void c_GNT_Upload::CloseFile() {
  if (handle) fclose(handle);
  handle = nullptr;
}

// Needs `resume` to be set for the files first. With sizes 100, 200, 300 and resume 100, 50, 0 it
// stops at file 1 with offset 50. Whole files that an earlier transfer left in staging are
// installed on the way.
void c_GNT_Upload::BeginFile(u32 index) {
  for (file = index; !IsComplete() && files[file].IsWhole(); file++)
    if (files[file].partial) Install(&files[file]);
  offset = IsComplete() ? 0 : files[file].resume;
}

std::string c_GNT_Upload::FormatStatus() const {
  if (IsComplete()) return FMT_Text("t%d [%d] st:%d finished", slot, client, state);
  const s_GNT_UploadFile& f = files[file];
  return FMT_Text("t%d [%d] st:%d file: %s [%d/%d] kB: %d/%d/%d", slot, client, state, f.source, file, files.size(),
                  offset >> 10, f.resume >> 10, f.size >> 10);
}

// ---- server ----

bool c_GNT_Upload::Start(u32 new_slot, const s_GNT_UploadRequest& request, t_GNT_UploadDone done) {
  constexpr size_t LONGEST_PATH = 255;
  // Set before the first return, or the destructor of a refused transfer would release the
  // client's loading display.
  on_server = true;
  slot = new_slot;
  client = request.client;
  on_done = done;
  if (request.sources.size() != request.targets.size() || request.sources.size() > UPLOAD_MAX_FILES) return false;
  if (request.sources.empty() || request.arguments.size() > UPLOAD_MAX_ARGUMENTS) return false;
  s_MSG_Transfer list{
      .kind = s_MSG_Transfer::LIST, .slot = slot, .title = request.title, .arguments = request.arguments};
  for (size_t i = 0; i < request.sources.size(); i++) {
    const s_GNT_UploadFile f{request.sources[i], request.targets[i], GetSize(request.sources[i])};
    if (!f.size || f.source.size() > LONGEST_PATH || f.target.size() > LONGEST_PATH) return false;
    list.files.push_back({f.size, f.source, f.target});
    files.push_back(f);
  }
  Send(client, list);
  return true;
}

// What the client has already counts if it is how the file begins.
void c_GNT_Upload::ReadParts(const s_MSG_TransferAnswer& m) {
  s_MSG_Transfer answer{.kind = s_MSG_Transfer::OFFSETS, .slot = slot};
  for (size_t i = 0; i < files.size(); i++) {
    const t_Answer::s_Part& part = m.parts[i];
    t_Answer::s_Part own;
    // The hash covers the first part.size bytes of the source. If 3000 bytes of a 5000 byte file
    // match, resume is 3000; a longer or different part gives 0, and the file is sent from its
    // start.
    const bool same = part.size && part.size <= files[i].size &&
                      GNT_uploads[slot].hashes.Get(files[i].source, part.size, own.hash.data()) &&
                      own.hash == part.hash;
    files[i].resume = same ? part.size : 0;
    answer.offsets.push_back(files[i].resume);
  }
  // The offsets have to go out before the first data, because the client drops data until
  // OnOffsets has run.
  Send(client, answer);
  BeginFile(0);
  state = UPLOAD_READY;
}

// Who does not answer leaves it to the others.
bool c_GNT_Upload::TakesItsShare() const {
  constexpr float SLOW = 2;  // seconds
  // ack_timer is set to 20 and counts down, so above 18 means that less than 2 seconds have passed
  // since the last acknowledgement, or since the first piece went out.
  return state != UPLOAD_LISTED && (!on_way || ack_timer > PATIENCE - SLOW);
}

bool c_GNT_Upload::SendChunk(u32 size) {
  if (IsComplete()) {
    Finish(true);
    return false;
  }
  const s_GNT_UploadFile& f = files[file];
  const u32 length = std::min(size, f.size - offset);
  std::vector<u8> bytes(length);
  if (!handle) {
    handle = FS_fopen(f.source.c_str(), "rb");
    if (handle) fseek(handle, static_cast<long>(offset), SEEK_SET);
  }
  if (!handle || fread(bytes.data(), 1, length, handle) != length) {
    Finish(false);
    return false;
  }
  Send(client, {.kind = s_MSG_Transfer::DATA, .slot = slot, .data = std::move(bytes)});
  // The timer starts with the first unacknowledged piece and later ones don't extend it, so it
  // measures how long the client has been silent.
  if (!on_way++) ack_timer = PATIENCE;
  offset += length;
  if (offset == f.size) {
    LG(LOG_INFO, "Data sent,  size: %d", f.size);
    CloseFile();
    BeginFile(file + 1);
  }
  // Success means that the last piece was sent, not that it arrived. OnAck ignores the
  // acknowledgements that come in after this.
  if (IsComplete()) Finish(true);
  return true;
}

void c_GNT_Upload::Finish(bool success) {
  // Lets on_done run once at most. The object itself stays until Tick erases it, so callers can
  // still look at its state.
  if (state == UPLOAD_ENDED) return;
  state = UPLOAD_ENDED;
  CloseFile();
  if (!success && GNT_main.server) Send(client, {.kind = s_MSG_Transfer::CANCELLED, .slot = slot});
  if (on_done) on_done(client, success);
}

// ---- client ----

void c_GNT_Upload::Answer(u32 what) const { GNT_main.client->Send(CLN_UPLOAD, t_Answer{.kind = what, .slot = slot}); }

void c_GNT_Upload::GiveUp() {
  if (state != UPLOAD_ENDED) Answer(t_Answer::CANCELLED);
  state = UPLOAD_ENDED;
}

void c_GNT_Upload::ReadList(const s_MSG_Transfer& m) {
  // The array is large enough because IsAllowed has limited the arguments to 4. Without arguments
  // the title number itself is passed as the single value.
  s_FMT_Arg values[UPLOAD_MAX_ARGUMENTS] = {m.title};
  std::ranges::copy(m.arguments, values);
  char16_t shown[256];
  FMT_16V(shown, 256, WTXT_Get(m.title), values, std::max(static_cast<u32>(m.arguments.size()), 1u));
  constexpr u32 TEXT_KEYS = 3436;
  title = std::u16string(shown) + u"  -  " + WTXT_Get(TEXT_KEYS);
  for (const s_MSG_Transfer::s_File& f : m.files) {
    files.push_back({f.source, MP_DOWNLOADS_FOLDER + GetName(f.target), f.size});
    total += f.size;
  }
}

void c_GNT_Upload::SendParts() {
  t_Answer answer{.kind = t_Answer::PARTS, .slot = slot};
  for (s_GNT_UploadFile& f : files) {
    f.partial = FS_FileExists(GetStagingPath(f.target).c_str());
    f.present = f.partial ? GetStagingPath(f.target) : FindPresent(f);
    t_Answer::s_Part& part = answer.parts.emplace_back();
    part.size = GetSize(f.present);
    // A part that can't be hashed is reported with 0 bytes rather than left out, since OnParts
    // expects as many parts as files.
    if (part.size && !CRPT_GetFileHash(f.present.c_str(), part.size, part.hash.data())) part.size = 0;
  }
  GNT_main.client->Send(CLN_UPLOAD, answer);
}

bool c_GNT_Upload::OpenTarget() {
  s_GNT_UploadFile& f = files[file];
  const std::string staging = GetStagingPath(f.target);
  COM_CreateDirForFile(staging.c_str());
  // To resume from a finished copy or the user's own map, it is copied to staging first, so the
  // original isn't written to. Then "r+b" keeps the bytes before the offset, where "wb" would
  // empty the file.
  if (offset && !f.partial && !COM_CopyFile(f.present.c_str(), staging.c_str())) return false;
  handle = FS_fopen(staging.c_str(), offset ? "r+b" : "wb");
  f.partial = handle != nullptr;
  return handle && !fseek(handle, static_cast<long>(offset), SEEK_SET);
}

void c_GNT_Upload::KeepToItsRoom() {
  constexpr u64 STEP = 1 << 20;
  u64 arrived = GetSizeOnDisk(offset);
  for (u32 i = 0; i < file; i++) arrived += GetSizeOnDisk(files[i].size);
  // `room` starts at 0, so the first piece looks through the disk. With 65536 bytes counted then,
  // the next look comes at 65536 + 1048576 = 1114112 bytes and not with the next piece.
  if (arrived < room) return;
  MakeRoom(files, arrived);
  room = arrived + STEP;
}

bool c_GNT_Upload::Receive(const u8* data, u32 length) {
  if (IsComplete() || length > files[file].size - offset) return false;
  // Tells a failure of the disk from data that doesn't fit the file, for which the return above
  // leaves the flag alone.
  bool& is_refused = GNT_uploads[slot].is_refused;
  is_refused = (!handle && !OpenTarget()) || fwrite(data, 1, length, handle) != length;
  if (is_refused) return false;
  offset += length;
  received += length;
  KeepToItsRoom();
  // If 2 MB of the 4 MB to be sent took 10 seconds, the estimate is 20: the time of the whole
  // transfer, not of what remains.
  if (received) estimate = elapsed * static_cast<float>(total - resumed) / static_cast<float>(received);
  if (offset < files[file].size) return true;
  // Buffered bytes may fail to reach the disk only now, so the result of fclose counts. The file
  // also has to be closed before Install moves it.
  const bool written = !fclose(handle);
  handle = nullptr;
  is_refused = !written || !Install(&files[file]);
  if (is_refused) return false;
  BeginFile(file + 1);
  return true;
}

// ---- the manager on a server ----

u32 c_GNT_UploadManager::GetSlot() const { return static_cast<u32>(this - GNT_uploads); }

c_GNT_Upload* c_GNT_UploadManager::Find(u32 client) {
  for (const auto& t : transfers)
    if (t->client == client && t->state != UPLOAD_ENDED) return t.get();
  return nullptr;
}

bool c_GNT_UploadManager::Add(const s_GNT_UploadRequest& request, t_GNT_UploadDone done) {
  if (Find(request.client)) return false;
  auto transfer = std::make_unique<c_GNT_Upload>();
  if (!transfer->Start(GetSlot(), request, done)) return false;
  transfers.push_back(std::move(transfer));
  return true;
}

// Bytes a second to each player. They are limited, since the line also has to carry the game.
static float GetRate() {
  i64 transfers = 0;
  for (const c_GNT_UploadManager& uploads : GNT_uploads)
    transfers += std::ranges::count_if(uploads.transfers, [](const auto& t) { return t->TakesItsShare(); });
  const float each = static_cast<float>(OPT_GetInt("srv.maprate"));
  const float all = static_cast<float>(OPT_GetInt("srv.mapratesum"));
  // With 4 transfers, srv.maprate 200 and srv.mapratesum 600, a player gets min(200, 150) * 1024 =
  // 153600 bytes a second. Counting at least 1 transfer avoids a division by zero.
  return std::min(each, all / static_cast<float>(std::max<i64>(transfers, 1))) * 1024;
}

void c_GNT_UploadManager::Tick(float dt) {
  TickReceiving(dt);
  for (const auto& t : transfers)
    if (t->on_way && (t->ack_timer -= dt) <= 0) t->Finish(false);
  std::erase_if(transfers, [](const auto& t) { return t->state == UPLOAD_ENDED; });
  if (transfers.empty()) return;
  const float rate = GetRate(), chunk = std::clamp(rate, LEAST_CHUNK, MOST_CHUNK);
  // At 153600 bytes a second a piece has 10240 bytes, and 1 + 6 of them may be on the way.
  const u32 most_on_way = 1 + static_cast<u32>(rate * LONGEST_WAY / chunk);
  for (const auto& t : transfers) {
    // The cap keeps a waiting transfer from saving up for a burst: at that rate and 0.1 seconds a
    // tick it holds at most 10240 + 15360 bytes, enough for two pieces.
    t->budget = std::min(t->budget + rate * dt, chunk + rate * dt);
    while (t->state == UPLOAD_READY && t->budget >= chunk) {
      t->budget -= chunk;
      // SendChunk returns true after the last piece too, so the state is tested again; otherwise
      // UPLOAD_SENT would overwrite UPLOAD_ENDED.
      if (t->SendChunk(static_cast<u32>(chunk)) && t->state == UPLOAD_READY && t->on_way >= most_on_way)
        t->state = UPLOAD_SENT;
    }
  }
}

void c_GNT_UploadManager::OnParts(u32 client, const s_MSG_TransferAnswer& m) {
  c_GNT_Upload* const t = Find(client);
  if (!t || t->state != UPLOAD_LISTED || m.parts.size() != t->files.size()) return GNT_DropMessage();
  t->ReadParts(m);
}

void c_GNT_UploadManager::OnAck(u32 client) {
  c_GNT_Upload* const transfer = Find(client);
  if (!transfer || transfer->state == UPLOAD_LISTED) return;  // for the last pieces of the transfer before
  if (transfer->on_way) {
    transfer->on_way--;
    transfer->ack_timer = PATIENCE;
    transfer->state = UPLOAD_READY;
    return;
  }
  COM_message("SRV_DataAnswer error");
  transfer->Finish(false);
}

void c_GNT_UploadManager::OnClientCancel(u32 client) { EndTransfersOf(client); }

void c_GNT_UploadManager::EndTransfersOf(u32 client) {
  if (c_GNT_Upload* const transfer = Find(client)) transfer->Finish(false);
}

void c_GNT_UploadManager::Release() { *this = {}; }

// ---- the manager on a client ----

void c_GNT_UploadManager::TickReceiving(float dt) {
  if (!receiving) return;
  receiving->elapsed += dt;
  // Removal waits for the tick, because GiveUp runs inside the very object that would be
  // destroyed.
  if (receiving->state == UPLOAD_ENDED) receiving.reset();
}

void c_GNT_UploadManager::OnFileList(const s_MSG_Transfer& m) {
  // The old transfer has to go before COM_LDR_Download_Init is called, since its destructor
  // releases the display.
  receiving.reset();
  received_map.clear();
  cancelled = is_refused = false;
  receiving = std::make_unique<c_GNT_Upload>();
  receiving->slot = GetSlot();
  receiving->client = GNT_game.client_id;
  COM_LDR_Download_Init();
  if (!IsAllowed(m)) {
    GNT_DropMessage();
    return receiving->GiveUp();
  }
  // Whoever plays has the map of the game, and will ask for the next one in time.
  if (GM_MP_running.GetMap()) return receiving->GiveUp();
  receiving->ReadList(m);
  receiving->SendParts();
}

void c_GNT_UploadManager::OnOffsets(const s_MSG_Transfer& m) {
  c_GNT_Upload* const t = receiving.get();
  if (!t || t->state != UPLOAD_LISTED) return GNT_DropMessage();
  const auto fits = [](u32 offset, const s_GNT_UploadFile& f) {
    // With 3000 bytes present, the offsets 0 and 3000 fit but 2000 doesn't: writing goes on where
    // the present bytes end. The comparison also fails when there are more or fewer offsets than
    // files.
    return offset <= f.size && (!offset || offset == GetSize(f.present.c_str()));
  };
  if (!std::ranges::equal(m.offsets, t->files, fits)) {
    GNT_DropMessage();
    t->GiveUp();
    return void(GNT_main.SetNetError(GNT_ERR_JOIN_UNKNOWN, 0));
  }
  for (size_t i = 0; i < t->files.size(); i++) {
    t->files[i].resume = m.offsets[i];
    t->resumed += m.offsets[i];
  }
  t->BeginFile(0);
  t->state = UPLOAD_READY;
  if (t->IsComplete()) OnWhole();
}

void c_GNT_UploadManager::OnWhole() {
  received_map = receiving->files.front().present;
  receiving->state = UPLOAD_ENDED;
}

void c_GNT_UploadManager::OnData(const s_MSG_Transfer& m) {
  c_GNT_Upload* const t = receiving.get();
  if (!t || t->state != UPLOAD_READY || m.data.empty()) return GNT_DropMessage();
  if (!t->Receive(m.data.data(), static_cast<u32>(m.data.size()))) return t->GiveUp();
  t->Answer(t_Answer::ACKNOWLEDGED);
  if (t->IsComplete()) OnWhole();
}

void c_GNT_UploadManager::OnCancel() {
  if (receiving) receiving->state = UPLOAD_ENDED;
}

const s_COM_LDR_Download* c_GNT_UploadManager::GetProgress() {
  constexpr u32 TEXT_CONFIRM = 3434, TEXT_CANCELLED = 3435;
  const c_GNT_Upload* const t = receiving.get();
  if (!t) return nullptr;
  progress = {};
  progress.title = t->cancel == UPLOAD_ASKS        ? WTXT_Get(TEXT_CONFIRM)
                   : t->cancel == UPLOAD_CANCELLED ? WTXT_Get(TEXT_CANCELLED)
                                                   : t->title.c_str();
  progress.file = "";
  if (t->IsComplete()) return &progress;
  const s_GNT_UploadFile& f = t->files[t->file];
  progress.file = f.source.c_str();
  progress.resumed = f.resume;
  progress.done = t->offset - f.resume;
  progress.size = f.size;
  return &progress;
}

void c_GNT_UploadManager::OnCancelKey(u32 key) {
  constexpr u32 ASK = 1, CONFIRM = 2;
  if (!receiving || receiving->cancel == UPLOAD_CANCELLED) return;
  // The first key toggles the question, so 1, 2 cancels the transfer while 1, 1, 2 leaves it
  // running.
  if (key == ASK) receiving->cancel = receiving->cancel == UPLOAD_RUNS ? UPLOAD_ASKS : UPLOAD_RUNS;
  if (key != CONFIRM || receiving->cancel != UPLOAD_ASKS) return;
  receiving->cancel = UPLOAD_CANCELLED;
  cancelled = true;
  receiving->GiveUp();
}

bool GNT_UPLOAD_FindActive(u32* index) {
  for (*index = 0; *index < UPLOAD_MANAGERS; ++*index)
    if (GNT_uploads[*index].receiving) return true;
  return false;
}
