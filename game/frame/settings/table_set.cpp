/*
 * Keeps the two tables of multiplayer settings alike on the server and its clients. A change by
 * code or by a console command marks the table and goes through SendChange, which picks the
 * receivers; SendAllToClient sends a whole table to one client. OnMessage takes in both kinds, so
 * the order and width of the fields written here must match what it reads.
 */
#include "game/frame/settings/settings.h"
#include "game/net/core/network_game.h"

s_OPT_TableSet g_OPT_MpSettings;

namespace {

// A message large enough for all texts of the settings.
class c_SettingsMessage {
 public:
  // Counts 16 bytes for the head and 8 for each parameter besides its text: two parameters with
  // texts of 5 and 0 characters make 16 + 13 + 8 = 37. The stream writes into bytes, so it is
  // usable only while this object lives.
  c_SettingsMessage(u32 table, int whole, const s_OPT_Setting* first, size_t count) {
    size_t size = 16;
    for (size_t i = 0; i < count; i++)
      for (const s_OPT_Param& param : first[i].params) size += 8 + param.text.size();
    bytes.resize(size);
    stream.Init(bytes.data(), static_cast<u32>(size));
    stream.WriteBits(SRV_SETTINGSLISTCHANGE, 8);
    stream.WriteBits(table, 1);
    stream.WriteBits(static_cast<u32>(whole), 1);
  }
  s_GNT_BitStream stream;

 private:
  std::vector<u8> bytes;
};

}  // namespace

int s_OPT_TableSet::GetValues(u32 table, const char* name, t_OPT_Value* out) const {
  // The mask keeps the index within the two tables: 2 would read table 0.
  return tables[table & 1].GetValues(name, out);
}

// Returns 0 if the table has no setting of that name. Without a server the value still changes
// here, but SendChange sends nothing.
int s_OPT_TableSet::SetValues(u32 table, const char* name, const t_OPT_Value* values) {
  s_OPT_Setting* const setting = Get(table)->Find(name);
  if (!setting) return 0;
  Get(table)->changed = 1;
  setting->SetValuesFrom(values);
  SendChange(Get(table), name, 0);
  return 1;
}

void s_OPT_TableSet::SendChange(const s_OPT_Table* table, const char* name, u32 client) {
  // The message names its table by one bit, taken from the address, so a table outside this set
  // cannot be sent.
  const bool ours = table == &tables[0] || table == &tables[1];
  const s_OPT_Setting* const setting = ours ? table->Find(name) : nullptr;
  c_GNT_srvmain* const server = GNT_main.server.get();
  if (!setting || !server) return;

  c_SettingsMessage message(table == &tables[1], 0, setting, 1);
  // Eight bits hold positions up to 255; OnMessage reads them right after the two bits of the
  // head.
  message.stream.WriteBits(table->IndexOf(name), 8);
  setting->WriteStream(&message.stream, 1);
  // A client named by the caller gets even a secret setting, so the caller must know that it may.
  // With 0, open settings go to the others and secret ones only to admins on other machines.
  if (client) return server->Send(s_GNT_To::Client(client), message.stream, GNT_DELIVERY_ORDERED);
  if (!(setting->flags & OPT_SECRET)) return server->Send(server->Others(), message.stream, GNT_DELIVERY_ORDERED);
  for (const auto& other : server->clients)
    if (other->admin && !other->local) server->Send(s_GNT_To::Client(other->id), message.stream, GNT_DELIVERY_ORDERED);
}

void s_OPT_TableSet::SendAllToClient(u32 table, u32 client_id) {
  const s_GNT_SrvClient* const client = GNT_main.server ? GNT_main.server->FindClient(client_id) : nullptr;
  if (!client) return;
  const s_OPT_Table& settings = *Get(table);
  c_SettingsMessage message(table & 1, 1, settings.settings.data(), settings.settings.size());
  settings.WriteStream(&message.stream, static_cast<int>(client->admin));
  GNT_main.server->Send(s_GNT_To::Client(client_id), message.stream, GNT_DELIVERY_ORDERED);
}

void s_OPT_TableSet::SendSecretsToClient(u32 client) {
  for (const s_OPT_Table& table : tables)
    for (const s_OPT_Setting& setting : table.settings)
      if (setting.flags & OPT_SECRET) SendChange(&table, setting.name.c_str(), client);
}

void s_OPT_TableSet::OnMessage(s_GNT_BitStream* message) {
  // Starts at the table bit, so the caller must have read the eight bits of the message type
  // already.
  s_OPT_Table& table = *Get(message->ReadBits(1));
  if (message->ReadBits(1)) return table.ReadStream(message);
  const u32 index = message->ReadBits(8);
  // A message that is cut short or names an unknown position is dropped before the table is marked
  // as changed.
  if (message->failed || index >= table.GetCount()) return;
  table.changed = 1;
  table.GetAt(index)->ReadStream(message);
}

// The extra value is the address of the table, which must therefore outlive the command's
// registration.
int GAM_OPT_CommandCallback(const s_CNS_exec* command, uptr table) {
  return reinterpret_cast<s_OPT_Table*>(table)->OnCommand(command);
}

// Returns 0 only if no setting here has the command's number. A refused or forwarded command
// returns 1 as well.
int s_OPT_Table::OnCommand(const s_CNS_exec* command) {
  for (s_OPT_Setting& setting : settings) {
    if (command->id != setting.get_command && command->id != setting.set_command) continue;
    if (command->client && !(setting.flags & OPT_ADMIN)) return 1;  // all others belong to this machine alone
    if (command->id == setting.get_command) return setting.PrintToConsole(), 1;
    if (setting.params.size() > std::size(command->arg)) return 1;
    if (setting.flags & OPT_ADMIN) {
      // Without a server of its own, this machine changes nothing but passes the typed line on,
      // marked as an admin's.
      if (!GNT_main.server) {
        if (GNT_main.client) GNT_main.client->SendConsoleCommand(command->text, 1);
        return 1;
      }
      if (!GNT_main.server->IsClientAdmin(command->client)) return 1;
    }
    changed = 1;
    setting.SetValues(command->arg);
    g_OPT_MpSettings.SendChange(this, setting.name.c_str(), 0);
    return 1;
  }
  return 0;
}
