// Maps that a server sends to a client over the game's connection, each player at the same speed, resuming what was
// broken off. With the client they live in a folder of their own and never touch its user's maps.
#pragma once

#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/loader.h"
#include "engine/files/hashes.h"

struct s_MSG_Transfer;
struct s_MSG_TransferAnswer;

constexpr u32 UPLOAD_MANAGERS = 3;
constexpr u32 UPLOAD_MAX_FILES = 255;
constexpr u32 UPLOAD_MAX_ARGUMENTS = 4;

struct s_GNT_UploadRequest {
  u32 client = 0;
  u32 title = 0;  // text number, a format for the arguments
  std::vector<u32> arguments;
  std::vector<std::string> sources, targets;
};
typedef void (*t_GNT_UploadDone)(u32 client, bool success);

enum e_GNT_UploadState : u32 {
  UPLOAD_LISTED = 1,  // the client looks what it has
  UPLOAD_READY = 2,
  UPLOAD_SENT = 4,  // enough is on its way: waits for an acknowledgement
  UPLOAD_ENDED = 5,
};
enum e_GNT_UploadCancel : u32 { UPLOAD_RUNS = 0, UPLOAD_ASKS = 1, UPLOAD_CANCELLED = 2 };

struct s_GNT_UploadFile {
  std::string source, target;
  u32 size = 0;
  u32 resume = 0;  // bytes that the client has already

  // Client.
  std::string present{};  // what may already hold its beginning, or all of it
  bool partial = false;   // `present` is what the last transfer has left
  bool IsWhole() const { return resume == size; }
};

class c_GNT_Upload {
 public:
  c_GNT_Upload() = default;
  ~c_GNT_Upload();  // what a client has of an unfinished file stays where it is, for the next time
  c_GNT_Upload(const c_GNT_Upload&) = delete;
  c_GNT_Upload& operator=(const c_GNT_Upload&) = delete;

  bool Start(u32 new_slot, const s_GNT_UploadRequest& request, t_GNT_UploadDone done);
  std::string FormatStatus() const;
  bool TakesItsShare() const;  // of the line, on a server

  bool on_server = false;
  u32 cancel = UPLOAD_RUNS;
  u32 slot = 0, client = 0;
  u32 state = UPLOAD_LISTED;
  std::u16string title;
  std::vector<s_GNT_UploadFile> files;
  u32 file = 0, offset = 0;  // what is on its way
  float ack_timer = 0;
  u64 received = 0, resumed = 0, total = 0;  // bytes, of the client's progress
  float elapsed = 0, estimate = 0;           // seconds

 private:
  friend class c_GNT_UploadManager;
  void CloseFile();
  void BeginFile(u32 index);  // the first one from there on that is not complete
  bool IsComplete() const { return file >= files.size(); }

  // Server.
  bool SendChunk(u32 size);  // false: nothing went out
  void Finish(bool success);
  void ReadParts(const s_MSG_TransferAnswer& m);
  float budget = 0;  // bytes that may go out now
  u32 on_way = 0;    // pieces without an acknowledgement

  // Client.
  void ReadList(const s_MSG_Transfer& m);
  void SendParts();
  bool Receive(const u8* data, u32 length);
  bool OpenTarget();
  void KeepToItsRoom();  // on the disk
  u64 room = 0;          // bytes up to which it has been looked after
  void Answer(u32 what) const;
  void GiveUp();

  FILE* handle = nullptr;
  t_GNT_UploadDone on_done = nullptr;
};

class c_GNT_UploadManager {
 public:
  bool Add(const s_GNT_UploadRequest& request, t_GNT_UploadDone done);
  void Tick(float dt);
  void EndTransfersOf(u32 client);
  void Release();
  const s_COM_LDR_Download* GetProgress();  // null: this client receives nothing
  void OnCancelKey(u32 key);

  // These come from the server.
  void OnFileList(const s_MSG_Transfer& m);
  void OnOffsets(const s_MSG_Transfer& m);
  void OnData(const s_MSG_Transfer& m);
  void OnCancel();
  // These come from a client.
  void OnParts(u32 client, const s_MSG_TransferAnswer& m);
  void OnAck(u32 client);
  void OnClientCancel(u32 client);

  std::vector<std::unique_ptr<c_GNT_Upload>> transfers;  // to clients
  std::unique_ptr<c_GNT_Upload> receiving;
  std::string received_map;  // where the last one lies; empty when it did not come
  bool cancelled = false;    // the last one, by this client's player
  bool is_refused = false;   // the last one, by the disk
  c_CRPT_FileHashes hashes;  // of what is sent

 private:
  c_GNT_Upload* Find(u32 client);  // one that has not ended
  u32 GetSlot() const;
  void TickReceiving(float dt);
  void OnWhole();

  s_COM_LDR_Download progress;
};
extern c_GNT_UploadManager GNT_uploads[UPLOAD_MANAGERS];

bool GNT_UPLOAD_FindActive(u32* index);  // true: this client receives files
