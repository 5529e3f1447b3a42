// The connection to a list server, which names the servers of this game and then may push changes.
#pragma once

#include <array>
#include <deque>

#include "base/bytes.h"
#include "engine/online/ciphers.h"
#include "game/discovery/internet/queries.h"

enum e_GSBR_Result : int { GSBR_OK, GSBR_NO_SOCKET, GSBR_NO_HOST, GSBR_NO_CONNECTION, GSBR_TOO_LONG = 6 };

struct s_GSBR_Setup {
  std::string for_game, from_game;  // whose servers are wanted, and who asks
  std::string secret;
  u32 from_version = 0;
  u32 queries_at_once = 20;
  e_GSBR_QueryVersion query_version = GSBR_BINARY_QUERIES;
};

enum e_GSBR_Option : u32 { GSBR_NO_LIST = 2, GSBR_OTHER_SOURCE = 8, GSBR_LIMITED = 0x80 };

struct s_GSBR_Search {
  std::vector<u8> keys = {};  // none: servers are asked for all they have
  std::string filter = {};
  bool ends_with_list = true;  // else changes keep coming afterwards
  bool waits = false;          // for its end
  u32 options = 0;             // e_GSBR_Option
  u32 most_results = 0;        // with GSBR_LIMITED
};

struct s_GSBR_ListNews {
  enum e_Kind { ADDED, PUSHED, DELETED, ERROR } kind;
  t_GSBR_Server server;
};

// This class calls nobody: its owner takes the news after each Think.
class c_GSBR_List {
 public:
  explicit c_GSBR_List(s_GSBR_Setup its_setup) : setup(std::move(its_setup)) {}

  e_GSBR_Result Request(const s_GSBR_Search& wanted, const std::string& key_names);
  void Think();
  void Clear();  // the connection, the servers and the news
  bool IsOver() const { return step != NAMING && (!socket.IsOpen() || step == PUSHES); }  // it has come or never will

  std::deque<s_GSBR_ListNews> news;
  std::string error;
  u32 public_address = 0;

 private:
  enum e_Step { NAMING, CONNECTING, CIPHER, ADDRESS, KEYS, POPULAR_VALUES, SERVERS, PUSHES };
  enum e_KeyType : u8 { KEY_TEXT, KEY_BYTE, KEY_SHORT };
  struct s_Key {
    u8 type;
    std::string name;
  };

  e_GSBR_Result Connect();
  void WriteRequest(const std::string& key_names);
  void SendRequest();
  void Receive();
  void Fail(const std::string& why);
  // Each takes one piece; when `in` has failed, not all of it has come yet and nothing is changed.
  void ReadPiece(s_ByteReader* in);
  void ReadCipher(s_ByteReader* in);
  void ReadAddress(s_ByteReader* in);
  template <class T, class F>
  void ReadTable(s_ByteReader* in, std::vector<T>* table, F read_row, e_Step next);
  static s_Key ReadKey(s_ByteReader* in) { return {in->U8(), in->TextZ()}; }
  void ReadServer(s_ByteReader* in);
  void ReadPush(s_ByteReader* in);
  void TakePush(u8 type, s_ByteReader* data);
  void TakePushedServer(s_ByteReader* data);
  s_GSBR_Server ReadEntry(s_ByteReader* in) const;
  std::string ReadValue(s_ByteReader* in, u8 type) const;
  void Add(s_GSBR_Server server);
  t_GSBR_Server Find(const ws::s_Address& address) const;

  s_GSBR_Setup setup;
  s_GSBR_Search search;
  c_GSU_Socket socket;
  e_Step step = CONNECTING;
  std::optional<u8> announced;  // keys or popular values, while they come
  u32 last_heard = 0;           // milliseconds
  std::vector<u8> request, received;
  std::array<u8, 8> challenge{};
  c_GSU_ListCipher cipher;
  u16 default_port = 0;  // network order
  std::vector<s_Key> keys;
  std::vector<std::string> popular_values;
  std::vector<t_GSBR_Server> servers;
};
