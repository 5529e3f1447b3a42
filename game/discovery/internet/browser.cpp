#include "game/discovery/internet/browser.h"

#include "game/discovery/internet/keys.h"
#include "game/discovery/internet/queries.h"

struct s_GSBR_Browser {
  s_GSBR_Browser(const std::string& game, const std::string& secret) : list(game, secret) {}

  c_GSBR_List list;
  s_GSBR_QueryEngine engine;
  t_GSBR_Callback callback;
  bool searching = false;
};

s_GSBR_Browser* GSBR_New(const std::string& game, const std::string& secret, u32 queries_at_once,
                         t_GSBR_Callback callback) {
  auto browser = std::make_unique<s_GSBR_Browser>(game, secret);
  if (secret.empty() || !browser->engine.socket.Open(ws::k_datagram)) return nullptr;
  browser->engine.most_pending = queries_at_once;
  browser->engine.on_end = [callback](const t_GSBR_Server& server, bool answered) {
    callback(answered ? GSBR_SERVER_UPDATED : GSBR_UPDATE_FAILED, server.get());
  };
  browser->callback = std::move(callback);
  return browser.release();
}

void GSBR_Free(s_GSBR_Browser* browser) { delete browser; }

const std::string& GSBR_GetError(const s_GSBR_Browser* browser) { return browser->list.error; }

void GSBR_ClearServers(s_GSBR_Browser* browser) {
  browser->list.Clear();
  browser->engine.pending.clear(), browser->engine.waiting.clear();
  browser->searching = false;
}

e_GSBR_Result GSBR_Update(s_GSBR_Browser* browser, bool end_with_list, const std::vector<u8>& keys,
                          const std::string& filter) {
  constexpr size_t room_for_names = 256, most_basic_keys = 20;
  std::vector<u8>& basic = browser->engine.basic_keys;
  basic.clear();
  std::string names;
  for (const u8 key : keys) {
    const std::string& name = ServerEnumeration::GridseekKeyRegistry::NameById(key);
    if (names.size() + 1 + name.size() >= room_for_names) break;
    names.append("\\").append(name);
    if (basic.size() < most_basic_keys) basic.push_back(key);
  }
  const e_GSBR_Result result = browser->list.Request(filter, names, end_with_list);
  browser->searching = result == GSBR_OK;
  return result;
}

static void Report(s_GSBR_Browser* browser, const s_GSBR_ListNews& news) {
  constexpr u8 something_known = GSBR_BASIC_KEYS | GSBR_FULL_KEYS | GSBR_VALID_PING;
  const s_GSBR_Server* const server = news.server.get();
  switch (news.kind) {
    case s_GSBR_ListNews::ADDED:
      if (server->entry & GSBR_TAKES_QUERIES) GSBR_AddQuery(&browser->engine, news.server);
      return browser->callback(GSBR_SERVER_ADDED, server);
    case s_GSBR_ListNews::PUSHED:
      return browser->callback(server->state & something_known ? GSBR_SERVER_UPDATED : GSBR_UPDATE_FAILED, server);
    case s_GSBR_ListNews::DELETED:
      GSBR_RemoveQuery(&browser->engine, news.server);
      return browser->callback(GSBR_SERVER_DELETED, server);
    case s_GSBR_ListNews::ERROR:
      return browser->callback(GSBR_ERROR, nullptr);
  }
}

void GSBR_Think(s_GSBR_Browser* browser) {
  c_GSBR_List& list = browser->list;
  GSBR_EngineThink(&browser->engine);
  list.Think();
  browser->engine.public_address = list.public_address;
  while (!list.news.empty()) {
    const s_GSBR_ListNews news = list.news.front();
    list.news.pop_front();
    Report(browser, news);
  }
  if (!browser->searching || !list.IsOver() || !browser->engine.IsIdle()) return;
  browser->searching = false;
  browser->callback(GSBR_UPDATE_COMPLETE, nullptr);
}
