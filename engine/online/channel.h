// Frames of texts over TCP, as the statistics and presence services speak them. Nothing here ever waits.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

using t_GSU_Frame = std::vector<std::string>;

constexpr u32 GSU_FRAME_MOST = 65536;

class c_GSU_Channel {
 public:
  c_GSU_Channel() = default;
  c_GSU_Channel(const c_GSU_Channel&) = delete;
  ~c_GSU_Channel() { Close(); }

  bool Connect(const char* host, u16 port);  // false: there is no such host; the rest shows in IsOpen
  void Adopt(int socket);                    // one that is connected
  void Close();
  bool IsOpen() const { return socket >= 0 || asking; }
  int Socket() const { return socket; }
  bool IsThisMachine() const { return loopback; }

  void Send(const t_GSU_Frame& frame);  // a frame over the limit is left out
  void Think();                         // connects, sends and receives as far as it goes
  bool Next(t_GSU_Frame* out);          // also what came before the other side closed
  size_t Unsent() const { return outgoing.size(); }
  bool HasArrived() const;  // all that was sent is on the other machine
  void Discard();           // closes it, and what has not arrived never will

 private:
  bool Begin();
  bool FinishConnect();
  void Write();
  void Read();

  int socket = -1;
  std::string host;
  u16 port = 0;
  bool asking = false;  // for the host's address
  bool connecting = false, loopback = false;
  std::string outgoing, incoming;
  size_t taken = 0;  // of what came in
};

// The time that an answer may take. It passes only while somebody looks for the answer: a program that loads a level
// meanwhile has not waited in vain.
class c_GSU_Patience {
 public:
  explicit c_GSU_Patience(u64 nanoseconds = 0) : left(nanoseconds) {}
  bool IsOver(u64 now);  // at each look

 private:
  u64 left, looked = 0;
};

std::string GSU_MD5Text(const std::string& text);
// Covers a text so that only who has the key of the services can read it. Covering it again brings it back.
std::string GSU_Cover(const std::string& text, const std::string& nonce);
std::string GSU_RandomText();        // 32 hexadecimal digits nobody can guess
i64 GSU_Number(const std::string&);  // 0 for what is none
