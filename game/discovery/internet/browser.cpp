/*
 * Joins a server list and a query engine into one browser that reports through a single callback.
 * GSBR_Update starts a search at the list; GSBR_Think then has to be called repeatedly to run both
 * parts and turn the list's news into queries and callbacks. Query results reach the same callback
 * through the engine's on_end. A search is complete when the list is over and the engine idle.
 */
#include "game/discovery/internet/browser.h"

#include "game/core/system/time.h"
#include "game/discovery/internet/keys.h"
#include "game/discovery/online/availability.h"

struct s_GSBR_Browser {
  explicit s_GSBR_Browser(const s_GSBR_Setup& setup) : list(setup) {}

  c_GSBR_List list;
  s_GSBR_QueryEngine engine;
  t_GSBR_Callback callback;
  bool searching = false;
};

s_GSBR_Browser* GSBR_New(const s_GSBR_Setup& setup, t_GSBR_Callback callback) {
  if (setup.secret.empty() || GSAV_Think() != GSAV_AVAILABLE) return nullptr;
  auto browser = std::make_unique<s_GSBR_Browser>(setup);
  if (!GSBR_OpenEngine(&browser->engine, setup.query_version, setup.queries_at_once)) return nullptr;
  // The lambda keeps its own copy of the callback, so the move below does not empty it.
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
  browser->engine.pending.clear();
  browser->engine.waiting.clear();
  // With this cleared, no GSBR_UPDATE_COMPLETE follows for the search that was dropped.
  browser->searching = false;
}

e_GSBR_Result GSBR_Update(s_GSBR_Browser* browser, const s_GSBR_Search& search) {
  constexpr size_t ROOM_FOR_NAMES = 256, MOST_BASIC_KEYS = 20;
  std::vector<u8>& basic = browser->engine.basic_keys;
  basic.clear();
  std::string names;
  for (const u8 key : search.keys) {
    const std::string& name = GSQR_KeyName(key);
    // Counts the backslash, and equality stops as well: 250 characters plus a name of 5 make 256,
    // so that key and all after it are left out.
    if (names.size() + 1 + name.size() >= ROOM_FOR_NAMES) break;
    names.append("\\").append(name);
    // Keys beyond the twentieth still go to the list by name, but not into the engine's basic
    // keys.
    if (basic.size() < MOST_BASIC_KEYS) basic.push_back(key);
  }
  const e_GSBR_Result result = browser->list.Request(search, names);
  browser->searching = result == GSBR_OK;
  // A waiting search thinks here every 10 ms, so its callbacks run before this function returns. A
  // failed request skips the loop.
  for (; search.waits && browser->searching; GSBR_Think(browser)) W_Sleep(10);
  return result;
}

static void Report(s_GSBR_Browser* browser, const s_GSBR_ListNews& news) {
  constexpr u8 SOMETHING_KNOWN = GSBR_BASIC_KEYS | GSBR_FULL_KEYS | GSBR_VALID_PING;
  const s_GSBR_Server* const server = news.server.get();
  switch (news.kind) {
    case s_GSBR_ListNews::ADDED:
      if (server->entry & GSBR_TAKES_QUERIES)
        GSBR_AddQuery(&browser->engine, news.server, false,
                      browser->engine.basic_keys.empty() ? GSBR_FULL_QUERY : GSBR_BASIC_QUERY);
      return browser->callback(GSBR_SERVER_ADDED, server);
    case s_GSBR_ListNews::PUSHED:
      // A pushed server with neither keys nor a valid ping is reported as a failed update.
      return browser->callback(server->state & SOMETHING_KNOWN ? GSBR_SERVER_UPDATED : GSBR_UPDATE_FAILED, server);
    case s_GSBR_ListNews::DELETED:
      // The query is withdrawn before the callback hears of the deletion.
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
    // Copied and taken off the queue before Report, because the callback may call back into the
    // browser and change the list.
    const s_GSBR_ListNews news = list.news.front();
    list.news.pop_front();
    Report(browser, news);
  }
  // Tested after the news is handled, since Report may just have added queries that the search
  // must still wait for.
  if (!browser->searching || !list.IsOver() || !browser->engine.IsIdle()) return;
  // Cleared before the callback, so a new search started from there keeps its own flag.
  browser->searching = false;
  browser->callback(GSBR_UPDATE_COMPLETE, nullptr);
}
