// The connection to a list server, which names the servers of this game and then may push changes.
#pragma once

#include <array>
#include <deque>

#include "base/bytes.h"
#include "engine/online/ciphers.h"
#include "game/discovery/internet/server.h"
#include "game/discovery/internet/socket.h"

enum e_GSBR_Result : int { GSBR_OK, GSBR_NO_SOCKET, GSBR_NO_HOST, GSBR_NO_CONNECTION, GSBR_TOO_LONG = 6 };

struct s_GSBR_ListNews {
  enum e_Kind { ADDED, PUSHED, DELETED, ERROR } kind;
  t_GSBR_Server server;
};

// It calls nobody: its owner takes the news after each Think.
class c_GSBR_List {
 public:
  c_GSBR_List(std::string its_game, std::string its_secret)
      : game(std::move(its_game)), secret(std::move(its_secret)) {}

  e_GSBR_Result Request(const std::string& filter, const std::string& key_names, bool end_with_list);
  void Think();
  void Clear();                                                       // the connection, the servers and the news
  bool IsOver() const { return !socket.IsOpen() || step == PUSHES; }  // the list has come or will not come

  std::deque<s_GSBR_ListNews> news;
  std::string error;
  u32 public_address = 0;

 private:
  enum e_Step { CONNECTING, CIPHER, ADDRESS, KEYS, POPULAR_VALUES, SERVERS, PUSHES };
  enum e_KeyType : u8 { KEY_TEXT, KEY_BYTE, KEY_SHORT };
  struct s_Key {
    u8 type;
    std::string name;
  };

  void SendRequest();
  void Receive();
  void Fail(const std::string& why);
  // Each takes one piece; when `in` has failed, not all of it has come yet and nothing is changed.
  void ReadPiece(s_ByteReader* in);
  void ReadCipher(s_ByteReader* in);
  void ReadAddress(s_ByteReader* in);
  void ReadKeys(s_ByteReader* in);
  void ReadPopularValues(s_ByteReader* in);
  void ReadServer(s_ByteReader* in);
  void ReadPush(s_ByteReader* in);
  void TakePush(u8 type, s_ByteReader* data);
  s_GSBR_Server ReadEntry(s_ByteReader* in) const;
  std::string ReadValue(s_ByteReader* in, u8 type) const;
  void Add(s_GSBR_Server server);
  t_GSBR_Server Find(const ws::s_Address& address) const;

  std::string game, secret;
  c_GSU_Socket socket;
  e_Step step = CONNECTING;
  bool ends_with_list = true;
  u32 last_heard = 0;  // milliseconds
  std::vector<u8> request, received;
  std::array<u8, 8> challenge{};
  c_GSU_ListCipher cipher;
  u16 default_port = 0;  // network order
  std::vector<s_Key> keys;
  std::vector<std::string> popular_values;
  std::vector<t_GSBR_Server> servers;
};
