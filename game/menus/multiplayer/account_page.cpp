/*
 * Checks the three texts as they are typed and runs the online processes that search, create, sign
 * in and change profiles. Starting one copies the fields into a snapshot, which its jobs read,
 * while they report back through the status line, the profile list and the selection. Timer
 * messages drive the process until it ends. Success then stores the selected profile, if there is
 * one, and failure empties the list.
 */
#include "game/menus/multiplayer/account_page.h"

#include <cstring>

#include "engine/online/service_hosts.h"
#include "game/core/settings/profile_store.h"
#include "game/core/system/time.h"
#include "game/discovery/online/profile.h"
#include "game/discovery/online/statistics.h"
#include "game/menus/multiplayer/password_confirmation.h"
#include "game/net/core/network_game.h"

namespace {

enum : u32 {
  TEXT_EMAIL = 1301,  // the hint of each label and button follows it
  TEXT_NICK = 1305,
  TEXT_FIND_PROFILES = 1307,
  TEXT_SIGN_IN = 1309,
  TEXT_NEW_ACCOUNT = 1340,
  TEXT_PROFILES = 1342,
  TEXT_STORED = 1344,
  TEXT_EMAIL_RULE = 1345,
  TEXT_PASSWORD_RULE = 1346,
  TEXT_NICK_RULE = 1347,
  TEXT_CONFIRM_PROFILE = 1348,
  TEXT_CONFIRM_ACCOUNT = 1349,
  TEXT_SIGNED_IN = 1350,
  TEXT_CONFIRM_TITLE = 1360,
  TEXT_DIFFERS_TITLE = 1361,
  TEXT_DIFFERS = 1362,
  TEXT_SIGNED_IN_TITLE = 1363,
};

constexpr u32 LONGEST_EMAIL = 30, SHORTEST_PASSWORD = 1, LONGEST_PASSWORD = 30, SHORTEST_NICK = 3, LONGEST_NICK = 20;
constexpr u32 BAD_TEXT = 0xFFB03030;

}  // namespace

c_OPT_OnLineAccount::c_OPT_OnLineAccount(c_GMENU_Screen& owner)
    : c_GMENU_Page(owner, "account_page", TXT_ONLINE_ACCOUNT) {
  account = std::make_unique<c_OnLineAccount>();
  // The boxes and the list must exist before the stored texts are filled in and the logo is placed
  // in the list.
  Layout();
  LoadStoredProfile();
  CreateLogo();
  // Comes last so that it replaces a message about the stored password.
  if (!*GSU_ServiceHost(GS_SVC_PRESENCE, 0)) SetStatus(TXT_NO_ONLINE_SERVICE);
}

c_OPT_OnLineAccount::~c_OPT_OnLineAccount() {
  // The running job goes first, so nothing uses the account while it is being signed out.
  process.reset();
  // The job's constructor does the disconnecting. Its first Tick returns false, which ends the
  // loop.
  for (c_DisconnectJob job(this); job.Tick();) W_Sleep(1);
}

void c_OPT_OnLineAccount::Layout() {
  constexpr i32 LEFT = 40, WIDTH = 360, STEP = 46;
  i32 y = GMENU_CONTENT.y + 4;
  // Adds a label with its edit box below and moves y on for the next pair. The hint is the text
  // after the label: 1301 has its hint at 1302.
  const auto add_box = [&](const char* box_name, u32 label, u32 longest) {
    AddLabel({LEFT, y, WIDTH, GMENU_ROW}, label);
    auto* const box = Add<c_GUI_EditBox>(box_name, {LEFT, y + GMENU_ROW, WIDTH, GMENU_ROW}, {}, label + 1);
    box->SetMaxLength(longest + 1);
    y += STEP;
    return box;
  };
  Add<c_GUI_Background>(nullptr, GMENU_CONTENT);
  email = add_box("account_email", TEXT_EMAIL, LONGEST_EMAIL);
  password = add_box("account_password", TXT_PASSWORD, LONGEST_PASSWORD);
  password->SetPasswordChar(u'*');
  nick = add_box("account_nick", TEXT_NICK, LONGEST_NICK);
  AddLabel({LEFT, y, WIDTH, GMENU_ROW}, TEXT_PROFILES);
  list = Add<c_GUI_ListBox>("account_profiles", {LEFT, y + GMENU_ROW, 560, 142}, {}, TEXT_PROFILES + 1);
  list->SetListFlags(GUI_LIST_CLICK_PICKS);  // the arrow keys only move: a sign-in ends by closing the page
  status = Add<c_GUI_StaticText>("account_status", {LEFT, 373, 560, GMENU_ROW});
  status->SetTextColor(style.Colour(GUI_ST_SELECT));
  AddBack();
  new_button = AddAction(1, "account_new", TEXT_NEW_ACCOUNT, {}, TEXT_NEW_ACCOUNT + 1);
  sign_in_button = AddAction(0, "account_sign_in", TEXT_FIND_PROFILES, {}, TEXT_FIND_PROFILES + 1);
}

void c_OPT_OnLineAccount::CreateLogo() {
  constexpr i32 MARGIN = 3;
  if (logo) logo->Release();
  logo = nullptr;
  const t_GUIB_BitmapRef picture(new c_GUIB_Bitmap("menu\\G\\logos\\gridseek.tga"));
  // Without a usable picture the page simply has no logo, and the aspect computation gets no zero
  // size.
  if (!picture->GetWidth() || !picture->GetHeight()) return;
  const u32 height = window.LinesHeight(2) - 2;
  const i32 w = static_cast<i32>(window.AspectWidth(picture->GetWidth(), picture->GetHeight(), height));
  const i32 h = static_cast<i32>(height);
  const s_GUI_Rect area = list->GetArea();
  // The position is relative to the list, in its lower right corner. In an area of 560 by 142, a
  // logo of 100 by 30 lands at 457, 109.
  logo = new c_GUI_Background({.parent = list, .rect = {area.w - MARGIN - w, area.h - MARGIN - h, w, h}});
  logo->SetBitmap(picture.get());
}

// ---- the three texts ----

bool c_OPT_OnLineAccount::IsEmailValid() const {
  bool has_at = false, dot_after_at = false;
  size_t since_separator = 0;
  for (const char c : email->GetTextA()) {
    if (c == ' ' || c == '%' || c == ',') return false;
    if (c != '.' && c != '@') {
      since_separator++;
      continue;
    }
    if (!since_separator || (c == '@' && has_at)) return false;
    dot_after_at |= c == '.' && has_at;
    has_at |= c == '@';
    since_separator = 0;
  }
  return dot_after_at && since_separator >= 2;
}

bool c_OPT_OnLineAccount::IsPasswordValid() const {
  return password->GetTextLength() >= SHORTEST_PASSWORD && password->GetTextLength() <= LONGEST_PASSWORD;
}

bool c_OPT_OnLineAccount::IsNickValid() const {
  const std::u16string_view typed = nick->GetText();
  // A result of 0 means that the first character is one of these. Further on they are allowed:
  // "a1b" gives 1 and passes, "1ab" gives 0 and fails.
  if (typed.size() < SHORTEST_NICK || typed.size() > LONGEST_NICK || typed.find_first_of(u"0123456789@+:#") == 0)
    return false;
  // This range leaves out the space, the exclamation mark and everything beyond ASCII.
  return std::all_of(typed.begin(), typed.end(), [](char16_t c) { return c >= u'"' && c <= u'~' && c != u'\\'; });
}

bool c_OPT_OnLineAccount::IsNickListed() const {
  return std::any_of(profiles.begin(), profiles.end(),
                     [&](const auto& p) { return p.second.nick == nick->GetTextA(); });
}

// Nothing can be started while a process runs.
bool c_OPT_OnLineAccount::UpdateControls() {
  // A sign-in with a nick needs all three texts, but a search for profiles needs only the email
  // and password. The result tells OnEdited whether all three are valid.
  const bool login = IsEmailValid() && IsPasswordValid(), all = login && IsNickValid();
  const bool no_nick = !nick->GetTextLength(), idle = !process;
  email->SetTextColor(IsEmailValid() ? GetTextColor() : BAD_TEXT);
  password->SetTextColor(IsPasswordValid() ? GetTextColor() : BAD_TEXT);
  nick->SetTextColor(IsNickValid() ? GetTextColor() : BAD_TEXT);
  // A nick that the search has already found cannot be created again from here.
  new_button->Enable(idle && all && !IsNickListed());
  sign_in_button->SetText(WTXT_Get(login && !no_nick ? TEXT_SIGN_IN : TEXT_FIND_PROFILES));
  sign_in_button->Enable(idle && (all || (login && no_nick)));
  // Picking a row signs in with the typed email and password, so a filled list is disabled while
  // either is invalid.
  list->Enable(idle && (login || !list->GetCount()));
  return all;
}

void c_OPT_OnLineAccount::OnEdited(const c_GUI_BasicObject* box) {
  if (UpdateControls()) return SetStatus({});
  // An empty nick is no mistake while he writes in another box, because it asks for a search.
  const bool nick_may_lack = box != nick && !nick->GetTextLength();
  const struct {
    const c_GUI_BasicObject* box;
    bool valid;
    std::u16string rule;
  } fields[] = {{email, IsEmailValid(), GMENU_Format(TEXT_EMAIL_RULE, LONGEST_EMAIL)},
                {password, IsPasswordValid(), GMENU_Format(TEXT_PASSWORD_RULE, SHORTEST_PASSWORD, LONGEST_PASSWORD)},
                {nick, nick_may_lack || IsNickValid(), GMENU_Format(TEXT_NICK_RULE, SHORTEST_NICK, LONGEST_NICK)}};
  // Shows the rule for the field that he writes in, if that is wrong, else for the first wrong one.
  const auto* wrong = std::ranges::find_if(fields, [=](const auto& f) { return f.box == box && !f.valid; });
  if (wrong == std::end(fields)) wrong = std::ranges::find_if(fields, [](const auto& f) { return !f.valid; });
  SetStatus(wrong == std::end(fields) ? std::u16string() : wrong->rule);
}

// Later jobs of a process read this copy too, so typing in the meantime does not affect them.
void c_OPT_OnLineAccount::ReadFields() { entered = {email->GetTextA(), password->GetTextA(), nick->GetTextA()}; }

// ---- profiles ----

void c_OPT_OnLineAccount::LoadStoredProfile() {
  email->SetTextA(GAM_ONLINE_ReadEmail().c_str());
  password->SetTextA(GAM_ONLINE_ReadPassword().c_str());
  nick->SetTextA(GAM_ONLINE_ReadNick().c_str());
  UpdateControls();
  // A password of question marks alone counts as lost. The length is tested first because an empty
  // text would give npos as well.
  if (password->GetTextLength() && password->GetTextA().find_first_not_of('?') == std::string::npos)
    SetStatus(TXT_LOST_PASSWORD);
}

void c_OPT_OnLineAccount::SaveProfile(const s_OnLineTexts& texts) {
  // No profile was selected, as after a search without a sign-in, so the stored one stays.
  if (!chosen_id) return;
  const char* const folder = GAM_ONLINE_GetProfilePath();
  GMENU_SaveDir_WriteText(folder, GAM_ONLINE_EmailKey(), texts.email);
  GMENU_SaveDir_WriteText(folder, GAM_ONLINE_PasswordKey(), texts.password);
  GMENU_SaveDir_WriteText(folder, GAM_ONLINE_NickKey(), texts.nick);
  GMENU_SaveDir_WriteInt(folder, GAM_ONLINE_ProfileIdKey(), chosen_id);
  // The message replaces the process's closing text only if the flush succeeded.
  if (GMENU_GetFileSystem()->Flush()) SetStatus(TEXT_STORED);
}

bool c_OPT_OnLineAccount::AddProfile(const s_OnLineProfile& profile) {
  const i32 row = list->AddItemA(profile.nick.c_str());
  if (row < 0) return false;
  // Ids keep growing even after the list was cleared. The map, sorted by id, therefore has the
  // same order as the rows, on which SelectProfile relies.
  list->SetItemData(static_cast<u32>(row), ++last_item);
  profiles[last_item] = profile;
  return true;
}

bool c_OPT_OnLineAccount::SelectProfile(u32 item) {
  const auto found = profiles.find(item);
  if (found == profiles.end()) return false;
  // The place in the map is the row: with ids 4, 5 and 6, item 5 is row 1.
  list->SetSelected(static_cast<u32>(std::distance(profiles.begin(), found)), true);
  nick->SetTextA(found->second.nick.c_str());
  // Takes the texts that the process used, not what the boxes hold now. EndProcess stores them if
  // the process succeeds.
  chosen = entered;
  chosen_id = found->second.id;
  return true;
}

void c_OPT_OnLineAccount::ForgetProfiles() {
  // List and map must be emptied together, or rows and map positions would no longer match.
  list->Clear();
  profiles.clear();
  chosen_id = 0;
}

// ---- processes ----

bool c_OPT_OnLineAccount::OnChildMessage(c_GUI_BasicObject* child, u32 msg, GUI_PARAM p1, GUI_PARAM) {
  if (msg == GUI_APP_EDIT) {
    OnEdited(child);
    return true;
  }
  // Edits are still handled above, but nothing below may replace a running process.
  if (process) return false;
  if (msg == GUI_APP_BUTTON && child == sign_in_button) {
    SignIn();
    return true;
  }
  if (msg == GUI_APP_BUTTON && child == new_button) {
    ConfirmNewAccount();
    return true;
  }
  if (msg == GUI_APP_LISTPICK && child == list) {
    StartChangeProfile(static_cast<u32>(p1));
    return true;
  }
  return false;
}

void c_OPT_OnLineAccount::StartProcess(std::unique_ptr<c_Process> started, bool ends_with_box) {
  // Must be set before UpdateControls, which disables the buttons and the list because of it.
  process = std::move(started);
  shows_signed_in = ends_with_box;
  UpdateControls();
}

void c_OPT_OnLineAccount::SignIn() {
  // The snapshot comes before the process is made, since a process starts its first job in its
  // constructor and that job may read the texts at once.
  ReadFields();
  ForgetProfiles();
  // Without a nick it only lists the profiles, and no box closes the page afterwards.
  if (entered.nick.empty()) return StartProcess(std::make_unique<c_EnumAccountProcess>(this), false);
  StartProcess(std::make_unique<c_EnumAccountAndSignInProcess>(this), true);
}

void c_OPT_OnLineAccount::ConfirmNewAccount() {
  c_GUIM_PasswordConfirmation* const box = c_GUIM_PasswordConfirmation::OpenOver(this, window);
  box->SetCaption(WTXT_Get(TEXT_CONFIRM_TITLE));
  box->SetMessage(
      GMENU_Format(list->GetCount() ? TEXT_CONFIRM_PROFILE : TEXT_CONFIRM_ACCOUNT, email->GetText()).c_str());
  // Nothing is read or started until the repeated password matches the one in the box on the page.
  box->On(GMENU_APP_PWDOK, [this, box] {
    char repeated[256];
    box->GetPassword(repeated, sizeof repeated);
    if (password->GetTextA() != repeated) return Tell(TEXT_DIFFERS_TITLE, TEXT_DIFFERS);
    ReadFields();
    ForgetProfiles();
    StartProcess(std::make_unique<c_NewAccountProcess>(this), true);
  });
}

void c_OPT_OnLineAccount::StartChangeProfile(u32 item) {
  ReadFields();
  const auto found = profiles.find(item);
  if (found == profiles.end()) return;
  // Unlike the other starts this keeps the list, in which the connect job looks up the nick. Only
  // the selection is cleared, so an earlier profile is not stored by mistake.
  chosen_id = 0;
  // The picked nick replaces the typed one in the snapshot; the box itself changes once
  // SelectProfile is called.
  entered.nick = found->second.nick;
  StartProcess(std::make_unique<c_ChangeProfileProcess>(this), true);
}

void c_OPT_OnLineAccount::OnGuiMessage(u32 msg, GUI_PARAM, GUI_PARAM) {
  if (msg == GUI_MSG_TIMER && process && !process->Tick()) EndProcess();
}

void c_OPT_OnLineAccount::EndProcess() {
  // Read before the reset destroys the process. The reset in turn must precede UpdateControls,
  // which enables nothing while a process exists.
  const bool succeeded = process->succeeded;
  process.reset();
  if (succeeded) {
    SaveProfile(chosen);
    GNT_main.stats->OnProfileStored();
  } else {
    ForgetProfiles();
  }
  UpdateControls();
  if (succeeded && shows_signed_in) ShowSignedIn();
}

void c_OPT_OnLineAccount::ShowSignedIn() {
  const std::u16string message = GMENU_Format(TEXT_SIGNED_IN, nick->GetText());
  // The page goes back only when the message box reports its answer.
  GUI_MessageBoxW(this, WTXT_Get(TEXT_SIGNED_IN_TITLE), message.c_str(), GUI_MB_OK, nullptr)
      ->On(GUI_APP_MSGBOX, [this] { OnBack(); });
}
