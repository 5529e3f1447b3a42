// The first screen, and its short forms over a running game.
#include "game/core/run.h"
#include "game/core/running_game.h"
#include "game/core/settings/profiles.h"
#include "game/menus/multiplayer/host_page.h"
#include "game/menus/multiplayer/join_page.h"
#include "game/menus/options/options_page.h"
#include "game/menus/profiles_page.h"
#include "game/menus/single/campaign_pages.h"
#include "game/menus/single/own_copies.h"
#include "game/net/core/network_errors.h"
#include "game/net/rules/maps.h"

namespace {

class c_MainPage : public c_GMENU_Page {
 public:
  c_MainPage(c_GMENU_Screen& owner, const s_GMENU_MainStart& start)
      : c_GMENU_Page(owner, "main", start.kind == GMENU_MAIN_PAUSE ? TXT_PAUSE : TXT_GAME_TITLE), kind(start.kind) {
    // Must come before the entries are added, since the training entry appears only if the loaded
    // campaigns contain one. The form for a net game has no entry that needs them.
    if (kind != GMENU_MAIN_NETGAME) campaigns.Load();
    if (kind == GMENU_MAIN_FRONT)
      AddFrontEntries();
    else
      AddGameEntries(start);
    AddEntry("quit", TXT_QUIT, TXT_QUIT_HINT, [this] { AskToQuit(); });
    profile = AddLabel({316, 20, 300, 26}, {});
    profile->SetAlign(GUI_RIGHT);
    profile->SetTextColor(style.Colour(GUI_ST_NOTE));
    // Sets the button states and the profile's name for the first time, so the label has to exist
    // by now.
    OnUncovered();
  }

  // A lost server is a reason to look for another one.
  void ShowMessage(const s_GMENU_MainStart& start) {
    if (start.asks_to_quit) AskToQuit();
    if (start.offers_restart)
      Ask(
          TXT_RESTART, TXT_MISSION_CHANGED, [this] { screen.Finish(GMENU_RESTART); },
          [this] { screen.Finish(GMENU_RESUME); });
    // The questions above do not depend on a text; only the message box does.
    if (!start.text) return;
    std::u16string message = start.text;
    if (start.message_id == GNT_MENU_NO_USER_MAP) message += u"\n" + GMENU_Format(TXT_MISSING_USER_MAP, start.extra);
    c_GUI_MessageBox* const box = GUI_MessageBoxW(this, start.title, message.c_str(), GUI_MB_OK, nullptr);
    if (start.message_id != GNT_MENU_LOST) return;
    // This handler releases the box itself, before the page for joining covers this one.
    box->On(GUI_APP_MSGBOX, [this, box] {
      box->Release();
      screen.Push<c_GUIM_JoinMain>();
    });
  }

  void OnUncovered() override {
    // The buttons that a form lacks stay null, hence the tests.
    if (continue_button) ShowWayOn();
    if (single_button) single_button->Enable(!campaigns.all.empty());
    if (new_button) new_button->Enable(!campaigns.all.empty());
    if (load_button) load_button->Enable(!campaigns.all.empty());
    // `played` is filled only by the load entry, so before its first use there is nothing to read
    // again.
    if (!played.all.empty()) campaigns.Load();  // some may have been deleted there
    const c_OPT_CurrentProfile* const current = GAM_PROFILES_CurrentProfile();
    const bool named = current && !current->name.empty() && current->name != PROFILE_HIDDEN;
    // Without a current profile, or with a nameless or hidden one, the label gets null in place of
    // a text.
    profile->SetText(named ? GUI_Format(u"%s: %s", WTXT_Get(TXT_PROFILE), current->name).c_str() : nullptr);
  }

 protected:
  void OnBack() override {
    if (kind == GMENU_MAIN_FRONT) return AskToQuit();
    // The entry "resume" comes here as well: a paused game is resumed, while over a net game the
    // menu just closes.
    screen.Finish(kind == GMENU_MAIN_PAUSE ? GMENU_RESUME : GMENU_CLOSE);
  }

 private:
  c_GUI_Button* AddEntry(const char* entry_name, u32 label, u32 help, std::function<void()> action) {
    constexpr i32 WIDTH = 216, HEIGHT = 30, STEP = 32;
    c_GUI_Button* const button =
        AddButton(entry_name, {GMENU_CONTENT.x, next_y, WIDTH, HEIGHT}, label, help, std::move(action));
    c_GUI_Style large = style;
    large.ScaleFont(130);
    button->SetStyle(&large);
    button->SetAlign(GUI_LEFT);
    // Entries are placed in the order of the calls, 2 units apart: the first stands 10 below the
    // top of the content, the second 42. EndGroup adds 12 more.
    next_y += STEP;
    return button;
  }

  void EndGroup() { next_y += 12; }

  void AddLoadEntry() {
    load_button = AddEntry("sp_load", TXT_LOAD_GAME, TXT_LOAD_GAME_HINT, [this] {
      // The levels added next go into a copy, which keeps them out of `campaigns`, where
      // "Continue" looks for its way on.
      played = campaigns;
      played.AddOtherLevels();
      screen.Push<c_LoadMenu>(played);
    });
  }

  void AddOptionsEntry() {
    AddEntry("options", TXT_OPTIONS, TXT_OPTIONS_HINT, [this] { screen.Push<c_OPT_Pages>(); });
  }

  void AddFrontEntries() {
    continue_button = AddEntry("sp_continue", TXT_CONTINUE, TXT_CONTINUE_HINT, [this] { Continue(); });
    new_button = AddEntry("sp_new", TXT_NEW_CAMPAIGN, TXT_NEW_CAMPAIGN_HINT,
                          [this] { screen.Push<c_NewCampaignMenu>(campaigns); });
    if (campaigns.FindTraining()) AddEntry("sp_training", TXT_TRAINING, TXT_TRAINING_HINT, [this] { Train(); });
    // An editor beside the game may have saved a level since.
    single_button = AddEntry("sp_single", TXT_SINGLE_MISSION, TXT_SINGLE_MISSION_HINT, [this] {
      campaigns.Load();
      screen.Push<c_SingleMenu>(campaigns);
    });
    AddLoadEntry();
    EndGroup();
    AddEntry("mp_join", TXT_JOIN_GAME, TXT_JOIN_GAME_HINT, [this] { screen.Push<c_GUIM_JoinMain>(); });
    AddEntry("mp_host", TXT_HOST_GAME, TXT_HOST_GAME_HINT, [this] {
      GAM_BuildMpLists();
      screen.Push<c_GUIM_HostMain>(GMENU_HOST);
    });
    EndGroup();
    AddOptionsEntry();
    AddEntry("profiles", TXT_PROFILES, TXT_PROFILES_HINT, [this] {
      // Without a current profile the entry is shown but cannot be chosen.
      OpenProfiles();
    })->Enable(GAM_PROFILES_CurrentProfile() != nullptr);
  }

  void ShowWayOn() {
    // The same question that Continue asks when pressed, so the hint tells what the button will
    // do. Without a campaign to go to it is disabled.
    const s_GMENU_WayOn way = campaigns.FindWayOn();
    const bool is_new = way.kind == s_GMENU_WayOn::NEW_CAMPAIGN, is_list = way.kind == s_GMENU_WayOn::MISSIONS;
    continue_button->Enable(way.campaign != nullptr);
    continue_button->SetHint(WTXT_Get(is_new    ? TXT_NEW_CAMPAIGN_HINT
                                      : is_list ? TXT_SINGLE_MISSION_HINT
                                                : TXT_CONTINUE_HINT));
  }

  void Continue() {
    // Asked again and not kept from ShowWayOn, since the campaigns may have been loaded anew in
    // between.
    const s_GMENU_WayOn way = campaigns.FindWayOn();
    switch (way.kind) {
      case s_GMENU_WayOn::NOWHERE:
        return;
      case s_GMENU_WayOn::CAMPAIGN:
        return ContinueCampaign(way.campaign);
      case s_GMENU_WayOn::SAVE:
        return screen.Finish(GMENU_LOADSAVE, s_GMENU_ResLoad{way.campaign, way.save});
      case s_GMENU_WayOn::NEW_CAMPAIGN:
        return void(screen.Push<c_NewCampaignMenu>(campaigns, way.campaign));
      case s_GMENU_WayOn::MISSIONS:
        return void(screen.Push<c_SingleMenu>(campaigns));
    }
  }

  // Its later missions are reached here alone: "Continue" leads to the story.
  void Train() {
    c_GM_Campaign* const training = campaigns.FindTraining();
    // Progress beyond the number of the first level means that this one is won. If the levels
    // start at 1, progress 2 continues the training, while progress 1 opens its start page, as
    // does a training that is wholly won. The campaign needs at least one level, because front()
    // is read.
    const bool has_won_first = training->ReadProgress(GM_PROGRESS_PRESENT) > training->levels.front().number;
    if (has_won_first && !training->IsWon()) return ContinueCampaign(training);
    screen.Push<c_NewCampaignMenu>(campaigns, training);
  }

  // His newest save is of the level as it is.
  void ContinueCampaign(c_GM_Campaign* campaign) {
    // A copy, so that taking out a level leaves the campaign itself whole. Without a save the full
    // list is handed on.
    std::vector<s_GM_CampaignLevel> levels = campaign->levels;
    if (const s_GM_CampaignSave* const save = campaign->GetNewestOfRun())
      std::erase_if(levels, [=](const s_GM_CampaignLevel& level) { return level.file == save->level; });
    // The game starts in the callback and not here, so the menu stays open until that runs.
    GMENU_StartAfterOwnCopies(this, levels,
                              [=, this] { screen.Finish(GMENU_CONTINUE, s_GMENU_ResContinue{campaign}); });
  }

  void AddGameEntries(const s_GMENU_MainStart& start) {
    const bool alone = kind == GMENU_MAIN_PAUSE;
    const u32 leave = alone ? TXT_LEAVE : TXT_DISCONNECT;
    // The server's player ends the game for the others too, so the question differs.
    const u32 disconnect_question = GNT_game.IsMpServer() ? TXT_END_SERVER_QUESTION : TXT_DISCONNECT_QUESTION;
    const u32 question = alone ? TXT_LEAVE_QUESTION : disconnect_question;
    AddEntry("resume", TXT_RESUME, TXT_RESUME_HINT, [this] { OnBack(); });
    if (alone) {
      // `no_save` is 0 when saving is allowed; otherwise it is the text that gives the reason,
      // shown as the hint of the disabled button.
      AddEntry("save", TXT_SAVE, start.no_save ? start.no_save : TXT_SAVE_HINT, [this] {
        screen.Finish(GMENU_SAVE);
      })->Enable(!start.no_save);
      AddLoadEntry();
    }
    AddOptionsEntry();
    EndGroup();
    if (alone)
      AddEntry("restart", TXT_RESTART, TXT_RESTART_HINT, [this] {
        AskToEnd(TXT_RESTART, TXT_RESTART_MISSION_QUESTION, GMENU_RESTART);
      })->Enable(start.can_restart);
    AddEntry("leave", leave, start.ends_in_editor ? TXT_LEAVE_TO_EDITOR_HINT : TXT_LEAVE_HINT,
             [=, this] { AskToEnd(leave, question, GMENU_DISCONNECT); });
  }

  // A test game loses nothing: the editor's scene comes back as it was.
  void AskToEnd(u32 title, u32 question, u32 answer) {
    const bool loses_nothing = kind == GMENU_MAIN_PAUSE && GM_run.kind == GM_RUN_TEST;
    const auto go = [=, this] { screen.Finish(answer); };
    // Without anything to lose the answer is given at once; otherwise it waits for a yes.
    loses_nothing ? go() : Ask(title, question, go);
  }

  // Also going back can have changed the profile: the current one may be deleted there.
  void OpenProfiles() {
    c_OPT_Profiles* const page = screen.Push<c_OPT_Profiles>();
    // Both ways out of the page do the same. Pop comes last, so that folder and campaigns are up
    // to date when this page shows again.
    for (const u32 msg : {GMENU_APP_DONE, GMENU_APP_BACK})
      page->On(msg, [this] {
        GAM_Manager_InitProfileFolder();
        campaigns.Load();
        screen.Pop();
      });
  }

  void AskToQuit() {
    const u32 among_others = GNT_game.IsMpServer() ? TXT_END_SERVER_QUESTION : TXT_QUIT_QUESTION;
    // A paused game asks about the mission, a server about its game, and other cases get the plain
    // question.
    const u32 question = kind == GMENU_MAIN_PAUSE ? TXT_QUIT_MISSION_QUESTION : among_others;
    Ask(TXT_QUIT, question, [this] { screen.Finish(GMENU_QUIT); });
  }

  u32 kind;
  // `campaigns` feeds the entries of this page, `played` only the list of saved games.
  s_GMENU_Campaigns campaigns, played;
  i32 next_y = GMENU_CONTENT.y + 10;
  c_GUI_Button *continue_button = nullptr, *new_button = nullptr, *single_button = nullptr, *load_button = nullptr;
  c_GUI_StaticText* profile;
};

class c_GMENU_Main : public c_GMENU_Screen {
 public:
  explicit c_GMENU_Main(c_GMENU_MasterMenu* master) : c_GMENU_Screen(master, GMENU_MAIN_INI, GMENU_CLOSE) {}
  bool Load(const s_GMENU_MainStart& start) {
    // The net game's form is the last kind, so a higher value is refused before a page is made.
    if (start.kind > GMENU_MAIN_NETGAME) return false;
    // The message belongs to the page as its parent, so the page has to be there first.
    Push<c_MainPage>(start)->ShowMessage(start);
    return true;
  }
};

}  // namespace

c_GM_CommonMenu* GMENU_OpenMain(const s_GMENU_MainStart& start) { return GMENU_Start(&c_GMENU_Main::Load, start); }
