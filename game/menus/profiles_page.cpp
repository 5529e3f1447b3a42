/*
 * Lists the player's profiles, shows details of the selected one and lets the player create,
 * delete or switch profiles. Each row carries a number that by_number maps to a profile, and
 * deleting, using and showing all find their profile through the selected row. Creating a profile
 * adds and selects its row and then takes the same path as using one. The page only notifies its
 * callback when it is done or left; the screen around it turns that into a result code.
 */
#include "game/menus/profiles_page.h"

#include <algorithm>

#include "engine/desktop/system.h"
#include "game/core/game_flow.h"
#include "game/core/settings/profile_store.h"
#include "game/core/settings/profiles.h"
#include "game/discovery/online/profile.h"
#include "game/menus/options/applied.h"
#include "game/menus/single/campaigns.h"

namespace {

enum : u32 {
  TEXT_NAME_HINT = 1452,
  TEXT_LIST_HINT = 1453,
  TEXT_CREATE = 1454,  // each button's hint follows it
  TEXT_DELETE = 1456,
  TEXT_BACK = 1458,
  TEXT_USE = 1460,
  TEXT_NEW_PROFILE = 1462,
  TEXT_CANNOT_CREATE = 1465,  // title, text
  TEXT_ASK_DELETE = 1467,     // title, text
  TEXT_NAME = 1470,
  TEXT_CREATED = 1471,
  TEXT_ACCOUNT = 1472,
  TEXT_EMAIL = 1473,
  TEXT_NICK = 1474,
  TEXT_FOLDER = 1475,
  TEXT_NO_PROFILES = 1478,
  TEXT_ASK_TO_TAKE_ALONG = 1479,
  TEXT_HIDDEN_IS_USED = 1480,
  TEXT_NO_SUCH_NAME = 1481,
};
constexpr int RESULT_CHOSEN = 2, RESULT_LEFT = 3;

std::u16string InfoText(const s_OPT_Profile& profile, const s_OPT_ProfileSummary& summary) {
  const auto line = [](u32 label, const auto& value) { return GUI_Format(u"%s: %s\n", WTXT_Get(label), value); };
  const std::string folder = s_OPT_ProfileList::GetFolderPath(profile);
  c_GMENU_FileSystem store;  // the shown profile's, which need not be the current one
  store.SetDirectory(folder.c_str());
  // A value that was never stored becomes empty text, so its line shows the label alone.
  const auto online = [&](const char* file) { return store.Read(GAM_ONLINE_GetProfilePath(), file).value_or(""); };

  const s_W_Time& created = profile.created;
  std::u16string text = line(TEXT_NAME, profile.name);
  text += line(TEXT_CREATED, FMT_Text("%02d/%02d/%04d", created.day, created.month, created.year)) + u"\n";
  for (u32 i = 0; i < GMENU_CAMPAIGNS; i++)
    if (summary.progress[i]) text += GUI_Format(u"%s: %s\n", summary.title[i], summary.progress[i]);
  if (summary.progress[0] || summary.progress[1]) text += u"\n";
  text += GUI_Format(u"%s:\n", WTXT_Get(TEXT_ACCOUNT));
  text += line(TEXT_EMAIL, online(GAM_ONLINE_EmailKey())) + line(TEXT_NICK, online(GAM_ONLINE_NickKey()));
  std::string shown = folder;
  std::ranges::replace(shown, '\\', '/');
  return text + GUI_Format(u"\n%s:\n%s", WTXT_Get(TEXT_FOLDER), shown);
}

class c_GMENU_Profiles : public c_GMENU_Screen {
 public:
  explicit c_GMENU_Profiles(c_GMENU_MasterMenu* master)
      : c_GMENU_Screen(master, "menu\\ini\\profiles.ini", RESULT_LEFT) {}
  bool Open() {
    // The page's constructor dereferences the current profile, so this check must come before the
    // push. On false GMENU_Start destroys the screen and returns null.
    if (!GAM_PROFILES_CurrentProfile()) return false;
    c_OPT_Profiles* const page = Push<c_OPT_Profiles>();
    page->On(GMENU_APP_DONE, [this] { Finish(RESULT_CHOSEN); });
    // The page replaces the usual popping with this message, so Esc and the back button end the
    // screen only through this handler.
    page->On(GMENU_APP_BACK, [this] { Finish(RESULT_LEFT); });
    return true;
  }
};

}  // namespace

c_GM_CommonMenu* GMENU_OpenProfiles() { return GMENU_Start(&c_GMENU_Profiles::Open); }

c_OPT_Profiles::c_OPT_Profiles(c_GMENU_Screen& owner)
    : c_GMENU_Page(owner, "profiles_page"), current(*GAM_PROFILES_CurrentProfile()) {
  Add<GMenuGui::c_Header>(nullptr, {24, 14, 272, 38}, TXT_PROFILES);
  Add<GMenuGui::c_Header>(nullptr, {312, 14, 304, 38}, TXT_PROFILE);
  // The note takes its room from the list: with it the list is 236 units high instead of 284 and
  // ends at 298, and the note fills 306 to 354, right above the label for the new name.
  const i32 note_height = s_OPT_ProfileList::IsHiddenUsed() ? 48 : 0;
  list = Add<c_GUI_ListBox>("profile_list", {24, 62, 272, 284 - note_height}, {}, TEXT_LIST_HINT);
  if (note_height) AddLabel({24, 354 - note_height, 272, note_height}, TEXT_HIDDEN_IS_USED);
  AddLabel({24, 354, 272, GMENU_ROW}, TEXT_NEW_PROFILE);
  new_name = Add<c_GUI_EditBox>("profile_name", {24, 376, 188, 24}, {}, TEXT_NAME_HINT);
  new_name->SetMaxLength(PROFILE_NAME_LENGTH);
  new_name->TellLettersApart();
  create_button =
      AddButton("profile_create", {216, 376, 80, 24}, TEXT_CREATE, TEXT_CREATE + 1, [this] { AskToCreate(); });
  Add<c_GUI_Background>(nullptr, {312, 62, 304, 120});
  picture = Add<c_GUI_Background>("profile_picture", {368, 62, 192, 120});
  info = Add<GMenuGui::c_TextView>("profile_info", {312, 190, 304, 210});
  AddBack(TEXT_BACK, TEXT_BACK + 1);
  delete_button = AddAction(
      1, "profile_delete", TEXT_DELETE,
      [this] { Ask(TEXT_ASK_DELETE, TEXT_ASK_DELETE + 1, [this] { DeleteProfile(); }); }, TEXT_DELETE + 1);
  use_button = AddAction(
      0, "profile_use", TEXT_USE, [this] { UseProfile(); }, TEXT_USE + 1);
  // Enter goes past the button, so the button's state has to be checked here as well.
  GUI_OnKey(new_name, GUI_KEY_ENTER, [this] {
    if (create_button->IsEnabled()) AskToCreate();
  });
  // Comes before the two updates because it may select a row and suggest a name, and they work
  // from both.
  FillList();
  UpdateCreateButton();
  ShowProfile();
}

bool c_OPT_Profiles::OnEvent(const c_GUI_BasicObject* child, u32 msg) {
  if (child == new_name && msg == GUI_APP_EDIT) {
    UpdateCreateButton();
    return true;
  }
  if (child == list && msg == GUI_APP_LISTSEL) {
    ShowProfile();
    return true;
  }
  if (child == list && msg == GUI_APP_LISTPICK) {
    UseProfile();
    return true;
  }
  return false;
}

// Numbers start at 1 and are not given out again after a deletion, so an old number can't lead to
// another profile.
u32 c_OPT_Profiles::AddRow(s_OPT_Profile* profile) {
  const u32 row = static_cast<u32>(list->AddItemA(profile->name.c_str()));
  list->SetItemData(row, ++last_number);
  by_number[last_number] = profile;
  return row;
}

void c_OPT_Profiles::FillList() {
  // By reference, because by_number keeps the address of each entry. The entries must therefore
  // stay where they are as long as the page is open.
  for (s_OPT_Profile& profile : current.list.profiles) {
    if (profile.name == PROFILE_HIDDEN) continue;
    const u32 row = AddRow(&profile);
    // Row 0 is selected as a fallback; the row of the current profile takes over when it comes up.
    if (row == 0 || profile.name == current.name) list->SetSelected(row, true);
  }
  if (list->GetCount()) return;
  // Only reached with an empty list: the Windows user name, cut to the permitted length, is
  // offered as the first profile's name.
  if (char user[256]; GetUserNameA(user, sizeof user))
    new_name->Suggest(std::string(user).substr(0, PROFILE_NAME_LENGTH).c_str());
  new_name->SetFocus();
}

s_OPT_Profile* c_OPT_Profiles::GetSelected() const {
  // Data that is not in the map, as when no row stands for a profile, gives null. Callers must
  // check for it.
  const auto found = by_number.find(list->GetItemData(list->GetSelectedRow()));
  return found == by_number.end() ? nullptr : found->second;
}

std::string c_OPT_Profiles::GetTypedName() const {
  std::string typed = new_name->GetTextA();
  // Strips blanks at both ends: "  Ann " becomes "  Ann" and then "Ann". With blanks only, the
  // search finds nothing, npos + 1 wraps to 0 and the whole text is erased.
  typed.erase(typed.find_last_not_of(' ') + 1);
  return typed.erase(0, typed.find_first_not_of(' '));
}

void c_OPT_Profiles::UpdateCreateButton() {
  // The name is compared as cut to its maximum length, so one that differs from an existing name
  // only beyond that limit counts as taken.
  const std::string stored = GetTypedName().substr(0, PROFILE_NAME_LENGTH);
  create_button->Enable(!stored.empty() && stored != PROFILE_HIDDEN && !current.list.FindByName(stored.c_str()));
}

void c_OPT_Profiles::ShowProfile() {
  const s_OPT_Profile* const profile = GetSelected();
  s_OPT_ProfileSummary summary;
  // Without a selection the summary stays as constructed, with no thumbnail, which hides the
  // picture further down.
  if (profile) GAM_OPT_ProfileSummary(s_OPT_ProfileList::GetFolderPath(*profile).c_str(), &summary);
  delete_button->Enable(profile != nullptr);
  use_button->Enable(profile != nullptr);
  picture->SetBitmap(summary.thumbnail.get());
  picture->Show(summary.thumbnail != nullptr);
  // Three cases: the selected profile's details, nothing when there are rows but none is selected,
  // and a notice when there are no profiles.
  info->SetText(profile ? InfoText(*profile, summary).c_str() : list->GetCount() ? u"" : WTXT_Get(TEXT_NO_PROFILES));
}

void c_OPT_Profiles::AskToCreate() {
  // The button rules out only empty, hidden and existing names. CanCreate has the final word on
  // the rest.
  if (!current.list.CanCreate(GetTypedName().c_str())) return Tell(TEXT_CANNOT_CREATE, TEXT_NO_SUCH_NAME);
  GMENU_GetFileSystem()->Flush();
  if (!s_OPT_ProfileList::IsHiddenUsed()) return CreateProfile(false);
  // Yes creates the profile from the hidden one, No creates a fresh one. Both answers lead to a
  // new profile.
  Ask(
      TEXT_CANNOT_CREATE, TEXT_ASK_TO_TAKE_ALONG, [this] { CreateProfile(true); }, [this] { CreateProfile(false); });
}

// What is played without a profile may have changed since it was written.
void c_OPT_Profiles::CreateProfile(bool from_hidden) {
  const std::string typed = GetTypedName();
  // When starting from the hidden profile, both the flush and the saving of its values must
  // succeed. Otherwise no profile is created and the player gets the same message as for a failed
  // creation.
  const bool kept =
      !from_hidden || (GMENU_GetFileSystem()->Flush() && GAM_OPT_SaveProfileValues(GM_flow->GetProfileFolder()));
  s_OPT_Profile* profile = nullptr;
  if (kept) profile = from_hidden ? current.list.CreateFromHidden(typed.c_str()) : current.list.Create(typed.c_str());
  if (!profile) return Tell(TEXT_CANNOT_CREATE, TEXT_CANNOT_CREATE + 1);
  // The new row must be selected, since UseProfile switches to whatever the selection stands for.
  list->SetSelected(AddRow(profile), true);
  UseProfile();
}

void c_OPT_Profiles::DeleteProfile() {
  s_OPT_Profile* const profile = GetSelected();
  if (!profile) return;
  // The number is read from the row, so the map entry goes first, then the row, and last the
  // profile that the entry pointed to.
  by_number.erase(list->GetItemData(list->GetSelectedRow()));
  list->DeleteItem(list->GetSelectedRow());
  current.Delete(profile);
  list->SetSelected(0, true);
  ShowProfile();
  // The deleted name is free again, so a name already typed may now be allowed.
  UpdateCreateButton();
}

void c_OPT_Profiles::UseProfile() {
  const s_OPT_Profile* const profile = GetSelected();
  if (!profile) return;
  // Switching comes before the message, so that whoever handles it already finds the new profile
  // in force.
  GAM_PROFILES_SwitchTo(*profile);
  NotifyApp(GMENU_APP_DONE, 0, 0);
}
