/*
 * Lets the player choose a campaign and then begin it anew, play one of its missions or load one
 * of its saved games. The base page makes the campaign choice, the picture and the description,
 * and the derived pages add their own controls. Another choice runs ShowCampaign, which fills the
 * page from the campaign's lists. Starting or loading ends in screen.Finish with a result that
 * holds a pointer to the campaign and, for a mission or a save, an index into its list, so those
 * lists must stay unchanged until it is used.
 */
#include "game/menus/single/campaign_pages.h"

#include "base/codepage.h"
#include "engine/core/texts.h"
#include "game/menus/single/own_copies.h"
#include "game/weapons/weapon_system.h"

constexpr i32 LEFT = GMENU_CONTENT.x, TOP = GMENU_CONTENT.y, WIDTH = 304, STEP = GMENU_ROW + GMENU_GAP;
// The place here is the difficulty's number, as saves and results carry it.
constexpr u32 DIFFICULTIES[] = {TXT_EASY, TXT_NORMAL, TXT_HARD, TXT_REALISTIC};

static s_GUI_Rect Row(i32 y) { return {LEFT, y, WIDTH, GMENU_ROW}; }
static s_GUI_Rect Between(i32 top, i32 bottom) { return {LEFT, top, WIDTH, bottom - top}; }

c_CampaignMenu::c_CampaignMenu(c_GMENU_Screen& owner, const char* page_name, u32 title, s_GMENU_Campaigns& offered,
                               const c_GM_Campaign* first)
    : c_GMENU_Page(owner, page_name, title), campaigns(offered) {
  campaign_choice = AddChoice("sp_campaign", Row(TOP), TXT_CAMPAIGN);
  // Rows follow campaigns.all one to one, so subtracting pointers gives the row below, and `first`
  // must point into that list.
  for (const c_GM_Campaign& campaign : campaigns.all) campaign_choice->AddItemW(GMENU_GetCampaignTitle(campaign));
  if (!first) first = campaigns.FindLastPlayed();
  campaign_choice->Select(first ? static_cast<u32>(first - campaigns.all.data()) : 0);
  // The derived pages also call ShowCampaign at the end of their constructors, once the controls
  // that it fills exist.
  campaign_choice->On(GUI_APP_COMBOSEL, [this] { ShowCampaign(); });
  picture = Add<c_GUI_Background>("sp_picture", {344, TOP, 272, 170});
  description = Add<GMenuGui::c_TextView>("sp_description", {344, 240, 272, 160});
}

c_GUI_ComboBox* c_CampaignMenu::AddDifficulty(i32 y) {
  c_GUI_ComboBox* const choice = AddChoice("sp_difficulty", Row(y), TXT_DIFFICULTY, TXT_DIFFICULTY_HINT);
  for (const u32 label : DIFFICULTIES)
    choice->AddItemW(WTXT_Get(label == TXT_REALISTIC ? TXT_REALISTIC_CHOICE : label));
  choice->Select(1);
  return choice;
}

// Without a visible level this would show the "err" texts, so ShowCampaign checks the count first.
void c_CampaignMenu::ShowMission(u32 visible_index) {
  const char16_t *title = nullptr, *about = nullptr;
  const char* file = nullptr;
  GetCampaign().GetVisibleLevel(visible_index, &title, &about, &file);
  picture->LoadBitmap(file);
  description->SetText((title + std::u16string(u"\n\n") + about).c_str());
}

// ---- a new campaign ----

c_NewCampaignMenu::c_NewCampaignMenu(c_GMENU_Screen& owner, s_GMENU_Campaigns& offered, const c_GM_Campaign* first)
    : c_CampaignMenu(owner, "new_page", first && first->is_training ? TXT_TRAINING : TXT_NEW_CAMPAIGN, offered, first) {
  const c_GM_Campaign* const story = offered.FindStory();  // the training has an entry of its own
  if (!first && story && GetCampaign().is_training)
    campaign_choice->Select(static_cast<u32>(story - offered.all.data()));
  difficulty = AddDifficulty(TOP + STEP);
  missions = Add<GMenuGui::c_TextView>("sp_missions", Between(TOP + 2 * STEP, GMENU_CONTENT.Bottom()));
  AddBack();
  AddAction(0, "sp_start", TXT_START, [this] { Start(); })->SetFocus();
  ShowCampaign();
}

void c_NewCampaignMenu::ShowCampaign() {
  std::u16string list = GUI_Format(u"%s:\n", WTXT_Get(TXT_MISSIONS));
  u32 count = 0;
  // The numbers count what is shown and are not those of the levels: of visible, hidden, visible,
  // the third is listed as 2.
  for (const s_GM_CampaignLevel& level : GetCampaign().levels)
    if (level.visible) list += GUI_Format(u"\n%u. %s", ++count, WTXT_Get(level.name_text));
  missions->SetText(list.c_str());
  if (count) return ShowMission(0);
  picture->SetBitmap(nullptr);
  description->SetText(u"");
}

// The steps are chained by callbacks: first the question if there is progress, then
// GMENU_StartAfterOwnCopies for the campaign's levels, then the result. Campaign and difficulty
// are read when the last one runs.
void c_NewCampaignMenu::Start() {
  const auto start = [this] {
    GMENU_StartAfterOwnCopies(this, GetCampaign().levels, [this] {
      screen.Finish(GMENU_NEWCAMPAIGN, s_GMENU_ResNew{&GetCampaign(), difficulty->GetSelected()});
    });
  };
  if (GetCampaign().HasProgress()) return Ask(TXT_NEW_CAMPAIGN, TXT_RESTART_QUESTION, start);
  start();
}

// ---- one mission ----

c_SingleMenu::c_SingleMenu(c_GMENU_Screen& owner, s_GMENU_Campaigns& offered)
    : c_CampaignMenu(owner, "single_page", TXT_SINGLE_MISSION, offered) {
  constexpr i32 LAST_ROW = 378;
  // If the campaign chosen so far has nothing unlocked, the first one that has something takes its
  // place. Without such a one the choice stays.
  const auto open = std::ranges::find_if(campaigns.all, [](const c_GM_Campaign& c) { return c.CountUnlocked() > 0; });
  if (!GetCampaign().CountUnlocked() && open != campaigns.all.end())
    campaign_choice->Select(static_cast<u32>(open - campaigns.all.begin()));
  missions = Add<c_GUI_ListBox>("sp_missions", Between(TOP + STEP, LAST_ROW - 2 * STEP - GMENU_GAP), TXT_MISSIONS);
  missions->On(GUI_APP_LISTSEL, [this] { ShowMission(missions->GetSelectedRow()); });
  missions->On(GUI_APP_LISTPICK, [this] { Start(); });
  difficulty = AddDifficulty(LAST_ROW - 2 * STEP);
  weapons[0] = AddWeapons(false, LAST_ROW - STEP);
  weapons[1] = AddWeapons(true, LAST_ROW);
  AddBack();
  start_button = AddAction(0, "sp_start", TXT_START, [this] { Start(); });
  ShowCampaign();
  if (missions->GetCount()) missions->SetFocus();
}

c_GUI_ComboBox* c_SingleMenu::AddWeapons(bool second, i32 y) {
  c_GUI_ComboBox* const choice =
      AddChoice(second ? "sp_weapon2" : "sp_weapon1", Row(y), second ? TXT_SECOND_WEAPON : TXT_FIRST_WEAPON);
  // The first call has no room and just counts, the second fills the list. A row carries its
  // weapon's number as data, since weapons that don't fit the slot are left out.
  u32 count = 0;
  GM_SP_FillWeaponChoices(second, nullptr, &count);
  std::vector<s_GM_WeaponChoice> offered(count);
  GM_SP_FillWeaponChoices(second, offered.data(), &count);
  for (const s_GM_WeaponChoice& entry : offered)
    choice->SetItemData(static_cast<u32>(choice->AddItemW(entry.text)), entry.weapon);
  choice->Select(0);
  return choice;
}

void c_SingleMenu::ShowCampaign() {
  const c_GM_Campaign& campaign = GetCampaign();
  const u32 unlocked = campaign.CountUnlocked();
  missions->Clear();
  // Levels are sorted by number, so the unlocked ones are the first visible ones and a count is
  // enough to stop. Hidden levels shift the rows, so a row carries its level's index: of visible,
  // hidden, visible, row 1 carries 2.
  for (u32 i = 0; i < campaign.levels.size() && missions->GetCount() < unlocked; i++)
    if (campaign.levels[i].visible)
      missions->SetItemData(static_cast<u32>(missions->AddItemW(WTXT_Get(campaign.levels[i].name_text))), i);
  missions->SetSelected(0, true);
  start_button->Enable(unlocked > 0);
  if (unlocked) return ShowMission(0);
  picture->SetBitmap(nullptr);
  description->SetText(WTXT_Get(TXT_NO_MISSIONS));
}

void c_SingleMenu::Start() {
  // `level` is an index into the campaign's levels, neither a row nor a level's number. The
  // callback gets a copy, so later changes of the controls don't reach it.
  s_GMENU_ResSingle chosen{&GetCampaign(), missions->GetItemData(missions->GetSelectedRow()),
                           difficulty->GetSelected()};
  for (u32 i = 0; i < std::size(weapons); i++) chosen.weapon[i] = weapons[i]->GetItemData(weapons[i]->GetSelected());
  GMENU_StartAfterOwnCopies(this, {chosen.campaign->levels[chosen.level]},
                            [=, this] { screen.Finish(GMENU_SINGLE, chosen); });
}

// ---- a saved game ----

// The mission, and what the save says of the moment.
static std::u16string SaveTitle(const s_GM_CampaignSave& save) {
  // Without a backslash rfind gives npos, which wraps to 0 and keeps the whole name. The file
  // stands in for a level that is none of the campaign: "a\town.x" would show as "town".
  const std::string file = save.level.substr(save.level.rfind('\\') + 1);
  const std::u16string mission = save.mission ? WTXT_Get(save.mission) : TXT_WidenText(file.substr(0, file.rfind('.')));
  std::u16string moment = WTXT_Get(save.text[0]);
  if (moment.empty()) moment = WTXT_Get(save.text[1]);
  if (mission.empty() && moment.empty()) return GUI_Wide(save.file);
  return mission.empty() || moment.empty() ? mission + moment : mission + u": " + moment;
}

static std::u16string SaveTime(const s_W_Time& t) {
  return GUI_Format(u"%02d/%02d/%04d %02d:%02d", t.day, t.month, t.year, t.hour, t.minute);
}

// Without the year: the list is narrow, and the whole time stands beside it.
static std::u16string ShortSaveTime(const s_W_Time& t) {
  return GUI_Format(u"%02d/%02d %02d:%02d", t.day, t.month, t.hour, t.minute);
}

c_LoadMenu::c_LoadMenu(c_GMENU_Screen& owner, s_GMENU_Campaigns& offered)
    : c_CampaignMenu(owner, "load_page", TXT_LOAD_GAME, offered) {
  constexpr u16 COLUMNS[] = {72, 28};
  // The campaign of the running game goes before the one played last, but if the chosen one has no
  // saves, the campaign with the newest save is taken.
  const auto running = std::ranges::find(campaigns.all, GM_run.campaign, &c_GM_Campaign::definition);
  if (GM_run.kind != GM_RUN_NONE && running != campaigns.all.end())
    campaign_choice->Select(static_cast<u32>(running - campaigns.all.begin()));
  if (GetCampaign().saves.empty()) campaign_choice->Select(campaigns.FindNewestSaved());
  saves = Add<c_GUI_ListBox>("sp_saves", Between(TOP + STEP, GMENU_CONTENT.Bottom()), TXT_SAVE_COLUMNS, TXT_SAVES_HINT);
  saves->SetColumns(COLUMNS, std::size(COLUMNS));
  saves->SetListFlags(GUI_LIST_MULTIPLE);
  saves->On(GUI_APP_LISTSEL, [this] { ShowSave(); });
  saves->On(GUI_APP_LISTPICK, [this] { Load(); });
  GUI_OnKey(saves, GUI_KEY_DELETE, [this] { AskToDelete(); });
  AddBack();
  delete_button = AddAction(1, "sp_delete", TXT_DELETE, [this] { AskToDelete(); });
  load_button = AddAction(0, "sp_start", TXT_LOAD, [this] { Load(); });
  ShowCampaign();
  if (saves->GetCount()) saves->SetFocus();
}

void c_LoadMenu::ShowCampaign() {
  saves->Clear();
  // Rows keep the order of the campaign's saves, so a row is the index that GetSave, the thumbnail
  // and DeleteSaves take. The tab parts the two columns.
  for (const s_GM_CampaignSave& save : GetCampaign().saves)
    saves->AddItemW((SaveTitle(save) + u"\t" + ShortSaveTime(save.time)).c_str());
  saves->SetSelected(0, true);
  ShowSave();
}

void c_LoadMenu::ShowSave() {
  const s_GM_CampaignSave* const save = GetCampaign().GetSave(saves->GetSelectedRow());
  delete_button->Enable(save != nullptr);
  load_button->Enable(save != nullptr);
  picture->SetBitmap(GMENU_ReadThumbnail(GetCampaign(), saves->GetSelectedRow()).get());
  if (!save) return description->SetText(saves->GetCount() ? u"" : WTXT_Get(TXT_NO_SAVES));
  // BuildSaveList takes the difficulty from the save as it is, so it is limited here: 7 would show
  // as realistic.
  const u32 level = DIFFICULTIES[std::min<size_t>(save->difficulty, std::size(DIFFICULTIES) - 1)];
  description->SetText(
      GUI_Format(u"%s\n\n%s\n%s: %s", SaveTitle(*save), SaveTime(save->time), WTXT_Get(TXT_DIFFICULTY), WTXT_Get(level))
          .c_str());
}

void c_LoadMenu::Load() { screen.Finish(GMENU_LOADSAVE, s_GMENU_ResLoad{&GetCampaign(), saves->GetSelectedRow()}); }

void c_LoadMenu::AskToDelete() {
  std::vector<u32> chosen;
  for (u32 row = 0; row < saves->GetCount(); row++)
    if (saves->IsSelected(row)) chosen.push_back(row);
  if (chosen.empty()) return;
  // The rows are copied so that the answer applies to what was asked about. DeleteSaves rebuilds
  // the list, after which the old rows no longer match, so the page is filled anew.
  Ask(TXT_DELETE, GMENU_Format(TXT_DELETE_QUESTION, chosen.size()), [this, chosen] {
    GetCampaign().DeleteSaves(chosen.data(), static_cast<u32>(chosen.size()));
    ShowCampaign();
  });
}

bool GM_SP_FillWeaponChoices(bool second, s_GM_WeaponChoice* out, u32* count) {
  constexpr u32 TEXT_DEFAULT = 766, TEXT_NONE = 628;
  // `*count` is the room on entry and the number needed on return, and without `out` nothing is
  // written. With room for 2 of 5 choices, two are filled, `*count` becomes 5 and the answer is
  // false.
  const u32 room = out ? *count : 0;
  u32 needed = 0;
  const auto add = [&](u32 weapon, const char16_t* text) {
    if (needed < room) out[needed] = {weapon, text};
    needed++;
  };
  add(255, WTXT_Get(TEXT_DEFAULT));
  add(0, WTXT_Get(TEXT_NONE));
  for (u32 id = 1; id < WEAP_TYPES; id++) {
    const c_tweap* const type = GM_weapons.GetTweap(id);
    if (!type || type->slot != (second ? 2u : 1u)) continue;
    const bool is_mounted = type->magazines[0].capacity && !type->magazines[0].ammo;  // it never runs out
    if (!is_mounted) add(id, type->GetUserName());
  }
  // Has to be compared before `*count` is overwritten.
  const bool fits = *count >= needed;
  *count = needed;
  return fits;
}
