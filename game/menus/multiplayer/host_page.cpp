/*
 * Lets the player set up a server in three tabs and hands the result to the screen that opened the
 * page. All tabs work on one settings object, which LoadSettings fills before they are built.
 * Adding or removing a map or mutator changes that object first; ShowRotation or ShowMutators then
 * rebuilds the list from it and gives the form below the table of the selected entry. Start checks
 * the settings, saves them and finishes the screen with a pointer to them.
 */
#include "game/menus/multiplayer/host_page.h"

#include "engine/core/utf8.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "game/core/game_flow.h"
#include "game/core/settings/known_settings.h"
#include "game/net/core/client.h"
#include "game/net/rules/map_modes.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/rules.h"

namespace {

// Reaches from 92 down to the bottom of the content area. The tab buttons end at 62 + 24 = 86,
// which leaves 6 pixels between.
constexpr s_GUI_Rect PANEL{GMENU_CONTENT.x, 92, GMENU_CONTENT.w, GMENU_CONTENT.Bottom() - 92};
constexpr i32 COLUMN = 240;
constexpr int DEDICATED_START = 2, DEDICATED_CANCEL = 3;
// Positions in TABS of the page's constructor, so a change of order there must be made here too.
constexpr size_t SERVER_TAB = 0, MAPS_TAB = 1;

// The file that defines the settings is only read.
std::string SettingsPath() { return GM_flow->GetProfileFolder() + "cfg\\host.srv"; }

class c_GMENU_DED_Host : public c_GMENU_Screen {
 public:
  explicit c_GMENU_DED_Host(c_GMENU_MasterMenu* master) : c_GMENU_Screen(master, GMENU_MAIN_INI, DEDICATED_CANCEL) {}
  // False when the page could not be pushed.
  bool Open() { return Push<c_GUIM_HostMain>(DEDICATED_START) != nullptr; }
};

}  // namespace

c_GM_CommonMenu* GMENU_OpenDedicatedHost() { return GMENU_Start(&c_GMENU_DED_Host::Open); }

c_GUIM_HostMain::c_GUIM_HostMain(c_GMENU_Screen& owner, int result)
    : c_GMENU_Page(owner, "host_page", TXT_HOST_GAME), result_of_start(result) {
  constexpr struct {
    const char* name;
    u32 label;
  } TABS[] = {{"host_server", TXT_SERVER}, {"host_maps", TXT_MAPS}, {"host_mutators", TXT_MUTATORS}};
  c_GUI_Button* buttons[std::size(TABS)];
  for (i32 i = 0; i < std::ssize(TABS); i++)
    buttons[i] = AddButton(TABS[i].name, {24 + 132 * i, 62, 128, 24}, TABS[i].label, {}, {});
  c_GMENU_Panel* panels[std::size(TABS)];
  for (size_t i = 0; i < std::size(TABS); i++) {
    panels[i] = new c_GMENU_Panel(Place(nullptr, PANEL), window);
    tabs.Add(buttons[i], panels[i]);
  }

  // Before the forms and lists are filled, since they show what is in settings. The news waits
  // until the page is complete.
  const std::u16string news = LoadSettings();
  server = panels[SERVER_TAB]->Add<c_GMENU_SettingsForm>(nullptr, {0, 0, PANEL.w, PANEL.h});
  server->SetTable(&settings.settings);
  BuildMapsTab(panels[MAPS_TAB]);
  BuildMutatorsTab(panels[2]);
  AddBack();
  AddAction(0, "host_start", TXT_START, [this] { Start(); });
  if (!news.empty()) Tell(TXT_HOST_GAME, news);
}

// Those of the last time, as far as they are still there; without any map the first that there is. Answers what the
// host has to know of it.
std::u16string c_GUIM_HostMain::LoadSettings() {
  constexpr u32 TEXT_GONE = 1191, TEXT_UNREADABLE = 1192;
  const std::string path = SettingsPath();
  std::u16string news;
  // The defaults come first, as they bring the definitions that the player's own file is read
  // against. Without them the page stays empty and Start refuses.
  if (!settings.LoadDefaults(nullptr)) return GMENU_Format(TXT_NO_SERVER_SETTINGS, MP_SETTINGS_FILE);
  // A missing file is no error: it is simply the first time, and the defaults stand.
  const bool loads = !FS_FileExists(path.c_str()) || settings.Load(path.c_str());
  if (settings.lacks_definitions) return GMENU_Format(TXT_NO_SERVER_SETTINGS, MP_SETTINGS_FILE);
  // Only a file that gave nothing at all is put aside. This happens before Start can save to the
  // same path and write over it.
  if (!loads && settings.IsEmpty()) news = GMENU_Format(TEXT_UNREADABLE, FS_PutAside(path.c_str()));
  if (settings.IsEmpty()) settings.LoadDefaults(nullptr);
  // Takes for granted that a mode has at least one map. If the map cannot be added the rotation
  // stays empty, which Start reports.
  if (settings.rotation.empty() && !GMENU_map_modes.modes.empty())
    AppendMap(GMENU_map_modes.modes[0].maps[0], GMENU_map_modes.modes[0].name);
  // After the last load, which would otherwise replace the name again.
  NameServer();
  std::string lost;
  for (const std::string& name : settings.lost) lost += (lost.empty() ? "" : "\n") + name;
  if (!lost.empty()) news = GMENU_Format(TEXT_GONE, TXT_FromUtf8(lost));
  if (settings.HasLostPassword()) news += (news.empty() ? u"" : u"\n\n") + std::u16string(WTXT_Get(TXT_LOST_PASSWORD));
  return news;
}

// Until he gives it another name, a game is called after its host, in letters that reach the others.
void c_GUIM_HostMain::NameServer() {
  constexpr u32 TEXT_HOSTS_GAME = 1197;
  s_OPT_Setting* const name = settings.settings.Find(s_OPT_Name("srv.name").text);
  if (!name) return;
  const s_OPT_Param& kept = name->params[0];
  std::u16string title = GMENU_Format(TEXT_HOSTS_GAME, GNT_GetPlayerName());
  // A name counts as untouched if it equals the initial text or the narrowed title; any other is
  // left as it is.
  if (kept.text != kept.initial_text && kept.text != GUI_Narrow(title)) return;  // the second is an earlier version's
  // The English wording is the fallback when the translated title fails the letter test.
  if (!TXT_HasLetters(TXT_ToUtf8(title))) title = GUI_Format(WTXT_GetEnglish(TEXT_HOSTS_GAME), GNT_GetPlayerName());
  name->params[0].SetFromText(TXT_ToUtf8(title).c_str());
}

// Builds the part that maps and mutators have in common: offered on the left, taken on the right,
// buttons between them and the form below. The prefix names the controls, as in
// "host_map_offered". top lowers only the offered list, to make room for the game type above it;
// both lists end at the same height.
c_GUIM_HostMain::s_Chooser c_GUIM_HostMain::AddChooser(c_GMENU_Panel* panel, const std::string& prefix, i32 top,
                                                       u32 taken_label, std::function<void()> add,
                                                       std::function<void()> remove) {
  constexpr i32 LISTS_END = 184, BUTTON = 96, BUTTON_X = (PANEL.w - BUTTON) / 2;
  s_Chooser chooser;
  chooser.offered =
      panel->Add<c_GUI_ListBox>((prefix + "_offered").c_str(), {0, top, COLUMN, LISTS_END - top}, TXT_AVAILABLE);
  panel->AddButton((prefix + "_add").c_str(), {BUTTON_X, 66, BUTTON, 24}, TXT_ADD, {}, add);
  panel->AddButton((prefix + "_remove").c_str(), {BUTTON_X, 96, BUTTON, 24}, TXT_REMOVE, {}, remove);
  chooser.taken =
      panel->Add<c_GUI_ListBox>((prefix + "_taken").c_str(), {PANEL.w - COLUMN, 0, COLUMN, LISTS_END}, taken_label);
  chooser.form =
      panel->Add<c_GMENU_SettingsForm>(nullptr, {0, LISTS_END + GMENU_GAP, PANEL.w, PANEL.h - LISTS_END - GMENU_GAP});
  // Picking an entry and pressing Delete do the same as the two buttons, so both ways run through
  // the same checks.
  chooser.offered->On(GUI_APP_LISTPICK, add);
  GUI_OnKey(chooser.taken, GUI_KEY_DELETE, remove);
  return chooser;
}

// ---- maps ----

void c_GUIM_HostMain::BuildMapsTab(c_GMENU_Panel* panel) {
  modes = panel->AddChoice("host_mode", {0, 0, COLUMN, GMENU_ROW}, TXT_GAME_TYPE);
  // Added in the order of the modes, because GetMode uses the selected row as an index.
  for (const s_GM_MapMode& mode : GMENU_map_modes.modes) modes->AddItemW(GM_MP_maps.GetModeTitle(mode.name).c_str());
  modes->Select(0);
  modes->On(GUI_APP_COMBOSEL, [this] { ShowMapsOfMode(); });
  maps = AddChooser(
      panel, "host_map", GMENU_ROW + GMENU_GAP, TXT_ROTATION, [this] { AddMap(); }, [this] { RemoveMap(); });
  // Set only after AddChooser has returned: ShowModeSettings reads maps, which is not filled
  // before.
  maps.taken->On(GUI_APP_LISTSEL, [this] { ShowModeSettings(); });
  ShowMapsOfMode();
  ShowRotation(0);
}

const s_GM_MapMode* c_GUIM_HostMain::GetMode() const {
  // Null when there are no modes or no row is selected.
  return modes->GetSelected() < GMENU_map_modes.modes.size() ? &GMENU_map_modes.modes[modes->GetSelected()] : nullptr;
}

void c_GUIM_HostMain::ShowMapsOfMode() {
  maps.offered->Clear();
  // Rows follow the order of mode->maps, from which AddMap takes the map by its row number.
  if (const s_GM_MapMode* const mode = GetMode())
    for (const std::string& map : mode->maps) maps.offered->AddItemW(GM_MP_maps.GetMapTitle(map).c_str());
  maps.offered->SetSelected(0, true);
}

void c_GUIM_HostMain::ShowRotation(u32 selected) {
  maps.taken->Clear();
  for (s_GM_MP_RotationEntry& entry : settings.rotation) {
    const u32 number = maps.taken->GetCount() + 1;
    // Numbered anew each time, so that the names match the order after a removal: without the
    // second of three, "Map 3" becomes "Map 2".
    entry.group_name = FMT_Text("Map %d", number);
    maps.taken->AddItemW(GUI_Format(u"%u. %s (%s)", number, GM_MP_maps.GetMapTitle(entry.map_name),
                                    GM_MP_maps.GetModeTitle(entry.mode_name))
                             .c_str());
  }
  // When the last of three rows is removed, selected is 2 and becomes 1. For an empty list the
  // count minus one wraps to the highest u32, so selected stays as it is and names no row; the
  // form then gets no table.
  maps.taken->SetSelected(std::min(selected, maps.taken->GetCount() - 1), true);
  ShowModeSettings();
}

void c_GUIM_HostMain::ShowModeSettings() {
  const u32 row = maps.taken->GetSelectedRow();
  // Set again after every change of the rotation, so that the form does not keep the table of an
  // entry that was removed or has moved.
  maps.form->SetTable(row < settings.rotation.size() ? settings.GetRotationSettings(row) : nullptr);
}

bool c_GUIM_HostMain::AppendMap(const std::string& map_name, const std::string& mode) {
  s_GM_MP_Map* const map = GM_MP_maps.FindByName(map_name.c_str());
  const char* const ini = map ? map->GetIniPath() : nullptr;  // of a user map, where it has been unpacked
  const std::string group = FMT_Text("Map %d", settings.rotation.size() + 1);
  // Fails without adding anything when the map is unknown or has no path.
  return ini && settings.AddRotationEntry(group.c_str(), ini, mode.c_str(), nullptr);
}

void c_GUIM_HostMain::AddMap() {
  const u32 row = maps.offered->GetSelectedRow();
  const s_GM_MapMode* const mode = GetMode();
  if (!mode || row >= mode->maps.size()) return;
  if (!AppendMap(mode->maps[row], mode->name)) return Tell(TXT_MAPS, TXT_BAD_MAP);
  // The count is taken before the list is rebuilt and so is the row of the new entry: with two
  // maps listed, the new one is row 2.
  ShowRotation(maps.taken->GetCount());
}

void c_GUIM_HostMain::RemoveMap() {
  const u32 row = maps.taken->GetSelectedRow();
  if (row >= settings.rotation.size()) return;
  settings.rotation.erase(settings.rotation.begin() + row);
  // The same row now holds the entry that followed the removed one.
  ShowRotation(row);
}

// ---- mutators ----

void c_GUIM_HostMain::BuildMutatorsTab(c_GMENU_Panel* panel) {
  mutators = AddChooser(
      panel, "host_mutator", 0, TXT_ACTIVE, [this] { AddMutator(); }, [this] { RemoveMutator(); });
  mutators.taken->On(GUI_APP_LISTSEL, [this] { ShowMutatorSettings(); });
  for (u32 i = 0; i < GM_MP_main.mutators.GetCount(); i++)
    mutators.offered->AddItemW(WTXT_Get(GM_MP_main.mutators.Get(i)->menu_name));
  mutators.offered->SetSelected(0, true);
  ShowMutators(0);
}

void c_GUIM_HostMain::ShowMutators(u32 selected) {
  mutators.taken->Clear();
  for (const s_GM_MP_Mutator& mutator : settings.mutators)
    mutators.taken->AddItemW(WTXT_Get(mutator.definition->menu_name));
  mutators.taken->SetSelected(std::min(selected, mutators.taken->GetCount() - 1), true);
  // What may be active only once is dimmed while it is, and freed again after its removal. Dimmed
  // rows stay in the list, so row numbers still match the definitions.
  for (u32 i = 0; i < mutators.offered->GetCount(); i++) mutators.offered->DimItem(i, !CanAddMutator(i));
  ShowMutatorSettings();
}

void c_GUIM_HostMain::ShowMutatorSettings() {
  const u32 row = mutators.taken->GetSelectedRow();
  // Points into an element of settings.mutators, which can move when one is added or erased;
  // ShowMutators therefore ends with this call.
  mutators.form->SetTable(row < settings.mutators.size() ? &settings.mutators[row].settings : nullptr);
}

bool c_GUIM_HostMain::CanAddMutator(u32 index) {
  const s_GM_MP_MutatorDef* const definition = GM_MP_main.mutators.Get(index);
  // One that is not marked multiple can be added only while it is not active.
  return definition && (definition->multiple || !settings.FindMutator(definition->name.c_str()));
}

void c_GUIM_HostMain::AddMutator() {
  const u32 row = mutators.offered->GetSelectedRow();
  // Checked here as well, because dimming a row does not by itself keep this method from being
  // called.
  if (!CanAddMutator(row)) return;
  settings.AddMutator(GM_MP_main.mutators.Get(row), nullptr);
  ShowMutators(mutators.taken->GetCount());
}

void c_GUIM_HostMain::RemoveMutator() {
  const u32 row = mutators.taken->GetSelectedRow();
  if (row >= settings.mutators.size()) return;
  settings.mutators.erase(settings.mutators.begin() + row);
  ShowMutators(row);
}

// The server also starts when its settings cannot be kept for the next time.
void c_GUIM_HostMain::Start() {
  if (settings.IsEmpty()) return Tell(TXT_HOST_GAME, GMENU_Format(TXT_NO_SERVER_SETTINGS, MP_SETTINGS_FILE));
  if (c_GUI_EditBox* const password = server->FindLackingPassword()) {
    // The tab comes to the front first, so that the player sees the field that gets the focus.
    tabs.Select(SERVER_TAB);
    return password->SetFocus();
  }
  if (settings.rotation.empty()) {
    tabs.Select(MAPS_TAB);
    return Tell(TXT_HOST_GAME, TXT_NO_ROTATION);
  }
  // Passes a pointer to the page's own settings and no copy, so it is good only as long as the
  // page exists.
  const auto start = [this] { screen.Finish(result_of_start, s_GMENU_ResHost{&settings}); };
  if (settings.Save(SettingsPath().c_str())) return start();
  const std::u16string message = GMENU_Format(TXT_CANNOT_WRITE, SettingsPath());
  // The game starts once the message is answered, not while it is still shown.
  GUI_MessageBoxW(this, WTXT_Get(TXT_HOST_GAME), message.c_str(), GUI_MB_OK, nullptr)->On(GUI_APP_MSGBOX, start);
}
