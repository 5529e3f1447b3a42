/*
 * Keeps two tables of settings in step between a server and its clients, and runs the console
 * commands that read or change a setting. SetValues and OnCommand store a change first and then
 * call SendChange, which sends what the table holds, so that order matters. On the other side
 * Layout reads the message into copies and OnMessage puts them in place. A single change travels
 * by its position, so both sides need the same settings in the same order.
 */
#include <algorithm>

#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/settings/settings.h"
#include "game/net/core/network_game.h"
#include "game/net/core/server_log.h"
#include "game/net/records/rules.h"

s_OPT_TableSet g_OPT_MpSettings;

template <class IO>
void Layout(IO& io, s_MSG_Settings& m) {
  io.Bits(m.table, 1);
  io.Bits(m.whole, 1);
  if (!m.whole) io.Bits(m.index, 8);
  if constexpr (IO::reading) {
    // Reading fills copies of the receiver's own settings, so the table in use stays unchanged
    // until OnMessage runs.
    const s_OPT_Table& own = *g_OPT_MpSettings.Get(m.table);
    if (m.whole) {
      m.values = own;
      return io.Require(m.values.ReadStream(&io.stream));
    }
    // Eight bits can name a position up to 255, however short the table is, so settings[m.index]
    // may be touched only after this check.
    io.Require(m.index < own.GetCount());
    if (!io.stream.failed) m.values.settings.emplace_back(own.settings[m.index]).ReadStream(&io.stream);
  } else if (m.whole) {
    m.values.WriteStream(&io.stream, m.with_secrets);
  } else {
    m.values.settings[0].WriteStream(&io.stream, m.with_secrets);
  }
}
GNT_LAYOUT_OF(s_MSG_Settings);

bool s_OPT_TableSet::GetValues(u32 table, const char* name, t_OPT_Value* out) const {
  // The lowest bit alone counts: 2 gives the first table and 3 the second, so no number reaches
  // past the array.
  return tables[table & 1].GetValues(name, out);
}

bool s_OPT_TableSet::SetValues(u32 table, const char* name, const t_OPT_Value* values) {
  s_OPT_Setting* const setting = Get(table)->Find(name);
  if (!setting) return false;
  Get(table)->changed = true;
  setting->SetValuesFrom(values);
  SendChange(Get(table), name, 0);
  return true;
}

// Client 0 means a broadcast. Another number sends to that client alone, a secret setting too, so
// the caller has to know that he may see it. A table outside this set sends nothing, which lets
// OnCommand call this for whatever table it runs on.
void s_OPT_TableSet::SendChange(const s_OPT_Table* table, const char* name, u32 client) {
  const bool ours = table == &tables[0] || table == &tables[1];
  const s_OPT_Setting* const setting = ours ? table->Find(name) : nullptr;
  c_GNT_srvmain* const server = GNT_main.server.get();
  if (!setting || !server) return;

  const s_MSG_Settings change{.table = table == &tables[1], .index = table->IndexOf(name), .values = {{*setting}}};
  if (client) return server->Send(s_GNT_To::Client(client), SRV_SETTINGSLISTCHANGE, change);
  if (!(setting->flags & OPT_SECRET)) return server->Send(server->Others(), SRV_SETTINGSLISTCHANGE, change);
  for (const auto& other : server->clients)
    if (other->admin && !other->local) server->Send(s_GNT_To::Client(other->id), SRV_SETTINGSLISTCHANGE, change);
}

void s_OPT_TableSet::SendAllToClient(u32 table, u32 client_id) {
  const s_GNT_SrvClient* const client = GNT_main.server ? GNT_main.server->FindClient(client_id) : nullptr;
  if (!client) return;
  const s_MSG_Settings all{.table = table & 1, .whole = 1, .values = *Get(table), .with_secrets = client->admin};
  GNT_SendToClients(s_GNT_To::Client(client_id), SRV_SETTINGSLISTCHANGE, all);
}

// Needs a client number other than 0, which SendChange would take as a broadcast.
void s_OPT_TableSet::SendSecretsToClient(u32 client) {
  for (const s_OPT_Table& table : tables)
    for (const s_OPT_Setting& setting : table.settings)
      if (setting.flags & OPT_SECRET) SendChange(&table, setting.name.c_str(), client);
}

void s_OPT_TableSet::OnMessage(const s_MSG_Settings& m) {
  s_OPT_Table& table = *Get(m.table);
  table.changed = true;
  std::ranges::copy(m.values.settings, table.settings.begin() + m.index);
}

bool GAM_OPT_CommandCallback(const s_CNS_exec* command, uptr table) {
  return reinterpret_cast<s_OPT_Table*>(table)->OnCommand(command);
}

static void Answer(const s_CNS_exec* command, const std::string& text) {
  if (text.empty()) return;
  if (command->client)
    GNT_main.server->SendConsoleText(command->client, text.c_str());
  else
    CNS_AddTxt("%s", text);
}

// Answers a player on his own machine, as far as his rights go.
static void AnswerClient(const s_CNS_exec* command, const s_OPT_Setting& setting) {
  constexpr u32 TEXT_NO_ADMIN = 7;
  const s_GNT_SrvClient* const client = GNT_main.server->FindClient(command->client);
  std::string line;
  const bool may_know = client && (client->admin || client->local || !(setting.flags & OPT_SECRET));
  if (may_know && setting.FormatLine(&line, false)) return Answer(command, line);
  GNT_main.server->SendConsoleTextId(command->client, TEXT_NO_ADMIN);
}

// True means that the command belongs to this table, even when it was refused. The refusals all
// return before `changed` is set and leave the setting alone.
bool s_OPT_Table::OnCommand(const s_CNS_exec* command) {
  for (s_OPT_Setting& setting : settings) {
    if (command->id != setting.get_command && command->id != setting.set_command) continue;
    if (command->client && !(setting.flags & OPT_ADMIN)) return true;  // all others belong to this machine alone
    if (command->id == setting.get_command) {
      if (command->client)
        AnswerClient(command, setting);
      else
        setting.PrintToConsole();
      return true;
    }
    const bool is_the_servers = this == g_OPT_MpSettings.Get(0) || this == g_OPT_MpSettings.Get(1);
    if (is_the_servers && !(setting.flags & OPT_ADMIN) && GNT_game.IsMultiplayer() && !GNT_game.IsServer()) {
      CNS_AddTxt("Only whoever runs the server can change that");
      return true;
    }
    if (is_the_servers && setting.flags & OPT_START && GNT_game.IsMpServer()) {
      CNS_AddTxt("%s counts at the next start: change it where the server is set up", setting.name);
      return true;
    }
    if (setting.params.size() > std::size(command->arg)) return true;
    if (setting.flags & OPT_ADMIN) {
      // Away from the server the command's text is passed on, and the setting here waits for the
      // server's change to arrive through OnMessage.
      if (!GNT_game.IsServer()) {
        if (GNT_main.client) GNT_main.client->SendConsoleCommand(command->text, true);
        return true;
      }
      if (!GNT_main.server->IsClientAdmin(command->client)) return true;
      // For a secret setting the log gets the name without the new value.
      GNT_LogCommand(command->client, setting.flags & OPT_SECRET ? setting.name : command->text);
    }
    changed = true;
    setting.SetValues(command->arg);
    Answer(command, setting.ExplainChange(command->arg));
    g_OPT_MpSettings.SendChange(this, setting.name.c_str(), 0);
    return true;
  }
  return false;
}
