// Being found: answers those who look for servers, on a thread of its own, from keys that the game keeps up to date.
#pragma once

#include <atomic>

#include "game/discovery/dictionary.h"

struct s_SYNC;

namespace ServerEnumeration {

constexpr u32 DATAGRAMS_A_BEAT = 100;  // a flood must not keep a listener from stopping

// Answers are longer than questions and senders can be forged: nobody gets more than 50 a second.
class ReplyLimit {
 public:
  bool Allows(u32 address);

 private:
  std::map<u32, u32> replies;  // by address, in this second
  u32 second = 0;
};

class Listener {
 public:
  using t_Keys = ServerEnumerationPrivate::KeyValueDictionary;

  explicit Listener(t_Keys first) : dictionary(std::move(first)) {}  // it is asked from its first moment on
  virtual ~Listener() { Stop(); }
  virtual void HeartBeat() = 0;

  void Start();  // last step of a derived constructor
  void Stop();   // first step of a derived destructor
  void Lock();
  void Unlock();

  class Locked {
   public:
    explicit Locked(Listener* its) : listener(its) { listener->Lock(); }
    ~Locked() { listener->Unlock(); }
    Locked(const Locked&) = delete;
    Locked& operator=(const Locked&) = delete;

   private:
    Listener* listener;
  };
  t_Keys dictionary;  // only while it is locked

 private:
  void Work();

  s_SYNC* mutex = nullptr;
  s_SYNC* thread = nullptr;
  std::atomic<bool> stopped = true;
};

}  // namespace ServerEnumeration
