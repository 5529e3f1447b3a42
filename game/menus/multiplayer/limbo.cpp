// The screen between two lives of a network game: side, class, equipment and the place to start from.
#include <cmath>

#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/spanned_width.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "game/characters/anim/manm.h"
#include "game/characters/body/class_preview.h"
#include "game/characters/body/posed_model.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/menus/multiplayer/limbo_map.h"
#include "game/menus/multiplayer/server_title.h"
#include "game/menus/page.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/map_info.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/respawn_groups.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/voting.h"
#include "game/players/classes.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr int RESULT_MAIN_MENU = 2, RESULT_DONE = 3;
// PAGE_MAP opens the map tab, other numbers the class tab. PAGE_FIRST_CHOICE also proposes a side
// instead of taking the present one.
constexpr u32 PAGE_MAP = 0, PAGE_FIRST_CHOICE = 5;
// Four slots of a byte each just fill the 32 bits of `equipment`; a fifth would not fit.
constexpr u32 SLOTS = 4, REFRESH_MS = 250;
// Starts at 92 to leave room for the tab buttons, which end at 62 + 24 = 86.
constexpr s_GUI_Rect LIMBO_PANEL{GMENU_CONTENT.x, 92, GMENU_CONTENT.w, GMENU_CONTENT.Bottom() - 92};

// Gives null for an index past the end. The loops here stay below GetCount and so use the result
// without a check.
class c_GMENU_SideProvider {
 public:
  u32 GetCount() const { return GM_MP_classes.side_count; }
  const s_GM_MP_Side* Get(u32 index) const { return index < GetCount() ? &GM_MP_classes.sides[index] : nullptr; }
};

// `id` is stored as the item's data and comes back when the row is selected. A barred row is
// dimmed, but it can still be the selected one.
struct s_Row {
  u32 id;
  std::u16string text;
  bool barred = false;
};

// Writes the rows over those that are there and selects `wanted`, else the first that is open. The id selected.
u32 ShowRows(c_GUI_ListBox* list, const std::vector<s_Row>& rows, u32 wanted) {
  while (list->GetCount() > rows.size()) list->DeleteItem(list->GetCount() - 1);
  for (u32 i = 0; i < rows.size(); i++) {
    if (i == list->GetCount()) list->AddItemW(u"");
    list->SetItemText(i, rows[i].text.c_str());
    list->SetItemData(i, rows[i].id);
    list->DimItem(i, rows[i].barred);
  }
  // With the ids 0 (barred), 1 and 2, wanting 0 selects 0 although it is barred, and wanting 9
  // selects 1. If all are barred, the first row is taken. Refresh keeps the confirm button off for
  // a barred choice.
  auto found = std::find_if(rows.begin(), rows.end(), [&](const s_Row& row) { return row.id == wanted; });
  if (found == rows.end()) found = std::find_if(rows.begin(), rows.end(), [](const s_Row& row) { return !row.barred; });
  if (found == rows.end()) found = rows.begin();
  // Has to come before `found` is used, which points past the end when there are no rows.
  if (rows.empty()) return GUI_NO_ROW;
  list->SetSelected(static_cast<u32>(found - rows.begin()), true);
  return found->id;
}

// What the shown character stands on. It grows out of the ground with each new choice, and then turns.
class c_Pedestal {
 public:
  c_Pedestal() { GAM_PL_ClearPreview(&shown); }
  // Only the kind is given, so the rest of the record returns to its defaults and the movement
  // starts anew.
  void Restart() { shown = {GROWS}; }
  void Hide() { GAM_PL_ClearPreview(&shown); }

  void Advance(float dt) {
    if (!shown.kind) return;
    shown.time += dt;
    // The end of growing leads to turning, and the end of turning starts it again. Time beyond the
    // end is dropped.
    if (shown.time >= moves[shown.kind - 1].GetLength(0)) shown = {TURNS};
  }

  void Render() {
    if (!shown.kind) return;
    c_MANM_Animation* const both[] = {&moves[0], &moves[1]};
    GAM_PL_RenderPreview(shown, model.get(), both, {});
    I3D_driver->EndScene();
  }

 private:
  // Counted from 1, because a kind of 0 means that nothing is shown. `moves` is indexed by kind -
  // 1, so its order must match.
  enum : u32 { GROWS = 1, TURNS = 2 };
  static constexpr const char* MODEL = "menu\\g\\pedestal.bes";
  // Without the file the pointer stays null, and unique_ptr does not call the releasing function
  // then.
  std::unique_ptr<s_NOD, void (*)(s_NOD*)> model{FS_FileExists(MODEL) ? BES_Load(MODEL, 0) : nullptr, BES_ReleaseNOD};
  c_MANM_Animation moves[2] = {c_MANM_Animation("menu\\g\\pedestal_grows.manm"),
                               c_MANM_Animation("menu\\g\\pedestal_turns.manm")};
  s_GM_PreviewRec shown;
};

// The choices live in `side`, `class_index`, `equipment` and `group`. A selection in a list writes
// one of them and calls Refresh, which brings the others into line and fills the controls again;
// Confirm sends all four to the server. The timer calls Refresh too, as counts and locks change
// while the page is open.
class c_LimboPage : public c_GMENU_Page {
 public:
  c_LimboPage(c_GMENU_Screen& owner, const c_GMENU_SideProvider* provider, u32 page)
      : c_GMENU_Page(owner, "limbo_page", {}), side_provider(provider) {
    // There must be a client by now; c_GMENU_Limbo::Open checks that before it pushes the page.
    const s_GNT_LocalState& local = GNT_main.client->local;
    const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
    side = FindSmallestSide(own);
    // A side that has just turned him away is shown again in preference to his present one, so
    // that the page can say that it was full.
    if (page != PAGE_FIRST_CHOICE) side = local.full_side.value_or(local.side);
    class_index = local.class_index;  // on the next map the one that he had
    equipment = local.equipment;
    // Needs both `side` and `class_index`, so it follows them.
    if (page == PAGE_FIRST_CHOICE) KeepClass();
    if (page != PAGE_FIRST_CHOICE && own) group = own->wanted_respawn_group;

    c_GUI_Button* const class_tab = AddButton("limbo_class", {24, 62, 128, 24}, TXT_SIDE_AND_CLASS, {}, {});
    c_GUI_Button* const map_tab = AddButton("limbo_map", {156, 62, 128, 24}, TXT_MAP, {}, {});
    status = Add<c_GUI_StaticText>("limbo_status", {292, 62, 324, 24});
    status->SetAlign(GUI_RIGHT);
    tabs.Add(class_tab, BuildClassPanel());
    tabs.Add(map_tab, BuildMapPanel());
    AddBack();
    AddAction(1, "limbo_main", TXT_MAIN_MENU, [this] { screen.Finish(RESULT_MAIN_MENU); });
    confirm_button = AddAction(0, "limbo_confirm", TXT_CONFIRM, [this] { Confirm(); });
    // Fills the controls of both panels and sets the confirm button, so all of them must exist by
    // now.
    Refresh();
    // The map was added second and is tab 1, which is what `true` becomes here.
    tabs.Select(page == PAGE_MAP);
    (page == PAGE_MAP ? groups : sides)->SetFocus();
  }
  // Passing no class hides the pedestal and releases the character, unless that has been done
  // already.
  ~c_LimboPage() override { ShowPreview(GUI_NO_ROW, 0); }

  // The game goes on behind the menu.
  void OnGuiMessage(u32 msg, GUI_PARAM ms, GUI_PARAM) override {
    if (msg != GUI_MSG_TIMER) return;
    pedestal.Advance(static_cast<float>(ms) / 1000);
    age_ms += static_cast<u32>(ms);
    // The pedestal moves with every timer message, but the lists are filled from here at most four
    // times a second.
    if (age_ms >= REFRESH_MS) Refresh();
  }

  void Refresh() {
    age_ms = 0;
    if (!GNT_game.IsRunning()) return;
    // Taken out of the client's state, so that it is reported once; the page's own copy keeps the
    // notice up afterwards.
    if (const auto refused = std::exchange(GNT_main.client->local.full_side, {})) full_side = refused;
    // The order matters from here on: the classes and groups listed depend on the side, and the
    // equipment on the class. ShowRows may return another id than it was asked for, which the
    // following steps must use.
    side = ShowRows(sides, ListSides(), side);
    // After a change of side the old class still belongs to the other one. If KeepClass finds
    // nothing that he may have, ShowRows picks the first open class.
    if (GetClass() && GetClass()->side != side) KeepClass();
    class_index = ShowRows(classes, ListClasses(), class_index);
    // The slots are filled again only for another class, not with every refresh. `equipped_class`
    // is empty at first, which differs from any index, so the first call always fills them.
    if (class_index != equipped_class) ShowEquipment();
    // A group that is gone or belongs to the other side gives way to the default of this side.
    const bool has_group = GM_MP_resp_groups.Find(group) && GM_MP_resp_groups.Find(group)->side == side;
    group = ShowRows(groups, ListGroups(), has_group ? group : GM_MP_resp_groups.GetDefaultForSide(side));
    map->ShowSide(side, group);
    ShowTexts();
    // GNT_SIDE_NONE needs no class; any other side does.
    confirm_button->Enable(side != GUI_NO_ROW && GetObstacle().empty() && (side == GNT_SIDE_NONE || GetClass()));
  }

  // The frame draws the character after the menu, at the origin: the camera brings it into its box.
  void PlacePreview() {
    constexpr float DISTANCE = 8, SHOWN_HEIGHT = 2.5f, MIDDLE = 0.92f;
    const bool shown = Find("limbo_preview") && !root->HasModal() && I3D_driver;
    // Runs with every poll, but ShowPreview does nothing until the class or weapon changes.
    ShowPreview(shown ? class_index : GUI_NO_ROW, GetShownWeapon());
    if (previewed.first == GUI_NO_ROW) return;
    const s_GUI_Rect box = preview->GetCanvasRect(), all = root->GetArea();
    // A box 500 pixels high gives 2.5 / 500 = 0.005 metres a pixel. The lower bound of 1 prevents
    // a division by zero.
    const float metres = SHOWN_HEIGHT / static_cast<float>(std::max(box.h, 1));  // of a pixel
    I3D_CameraProp camera;
    camera.dir = {0, -1, 0};
    // The character stays at the origin and the camera moves instead, by the distance between the
    // middle of the box and that of the screen. At 0.005 metres a pixel, 200 pixels sideways make
    // 1 metre. A box below the middle raises the camera, which lowers the character in the
    // picture.
    camera.pos = {metres * static_cast<float>(box.x + box.w / 2 - all.w / 2), DISTANCE,
                  MIDDLE + metres * static_cast<float>(box.y + box.h / 2 - all.h / 2)};
    const float width = static_cast<float>(all.w), height = static_cast<float>(all.h);
    // The full angle that spans the width at the character's distance, so that the scale in metres
    // holds there. A span of 16 metres at distance 8 gives 2 * atan(1), or 90 degrees.
    camera.fov = 2 * std::atan(metres * I3D_SpannedWidth(width, height) / 2 / DISTANCE);
    camera.aspect = width / height;
    I3D_driver->SetCamera(&camera);
    pedestal.Render();
  }

 private:
  // ---- building ----

  c_GUI_ListBox* AddList(c_GMENU_Panel* panel, const char* list_name, const s_GUI_Rect& grid, u32 heading,
                         u32* choice) {
    constexpr u16 COLUMNS[] = {70, 30};
    auto* const list = panel->Add<c_GUI_ListBox>(list_name, grid, heading);
    list->SetColumns(COLUMNS, std::size(COLUMNS));
    // `choice` points to a member of the page and is written long after AddList has returned, so
    // it must never be the address of a local variable.
    list->On(GUI_APP_LISTSEL, [=, this] {
      *choice = list->GetItemData(list->GetSelectedRow());
      Refresh();
    });
    list->On(GUI_APP_LISTPICK, [this] { Confirm(); });
    return list;
  }

  c_GMENU_Panel* BuildClassPanel() {
    auto* const panel = new c_GMENU_Panel(Place(nullptr, LIMBO_PANEL), window);
    sides = AddList(panel, "limbo_sides", {0, 0, 212, 86}, TXT_SIDE_COLUMNS, &side);
    classes = AddList(panel, "limbo_classes", {0, 94, 212, LIMBO_PANEL.h - 94}, TXT_CLASS_COLUMNS, &class_index);
    panel->Add<GMenuGui::c_Caption>(nullptr, {220, 0, 216, GMENU_ROW}, TXT_EQUIPMENT);
    // The slots stand at 26, 52, 78 and 104, between the caption and the text at 134.
    for (u32 i = 0; i < SLOTS; i++) {
      slots[i] = panel->Add<c_GUI_ComboBox>(FMT_Text("limbo_slot%u", i + 1).c_str(),
                                            {220, 26 * static_cast<i32>(i + 1), 216, GMENU_ROW});
      // Another weapon changes neither sides, classes nor groups, so a full Refresh is not needed.
      // The preview picks it up with the next poll.
      slots[i]->On(GUI_APP_COMBOSEL, [this] {
        ReadEquipment();
        ShowTexts();
      });
    }
    about = panel->Add<GMenuGui::c_TextView>("limbo_about", {220, 134, 216, LIMBO_PANEL.h - 134});
    preview = panel->Add<c_GUI_Background>("limbo_preview", {444, 0, 148, LIMBO_PANEL.h});
    preview->SetColor(GUI_Mix(style.Colour(GUI_ST_FRAME), style.Colour(GUI_ST_NOTE), 70));  // uniforms are dark
    return panel;
  }

  c_GMENU_Panel* BuildMapPanel() {
    // The map is a square as high as the panel; the list and the briefing share the width that is
    // left.
    constexpr i32 LEFT = LIMBO_PANEL.h + GMENU_GAP;
    auto* const panel = new c_GMENU_Panel(Place(nullptr, LIMBO_PANEL), window);
    map = panel->Add<c_GMENU_LimboMap>("limbo_picture", {0, 0, LIMBO_PANEL.h, LIMBO_PANEL.h});
    // Works like a selection in the list, whose row Refresh then marks. A group of another side is
    // replaced by the default there.
    map->on_group_clicked = [this](u32 id) {
      group = id;
      Refresh();
    };
    groups = AddList(panel, "limbo_groups", {LEFT, 0, LIMBO_PANEL.w - LEFT, 106}, TXT_RESPAWN_PLACE, &group);
    briefing =
        panel->Add<GMenuGui::c_TextView>("limbo_briefing", {LEFT, 114, LIMBO_PANEL.w - LEFT, LIMBO_PANEL.h - 114});
    return panel;
  }

  // ---- what there is to choose ----

  static bool IsOwnSide(u32 id) {
    return GNT_players->GetLocalNetPlayer() && GNT_players->GetLocalNetPlayer()->info.side == id;
  }
  // A locked side stays open to a player who is already on it.
  static bool IsBarred(const s_GM_MP_Side& shown) { return shown.locked && !IsOwnSide(shown.id); }
  const s_GM_MP_Class* GetClass() const { return GM_MP_classes.GetClass(class_index); }

  // The same class on the chosen side, if he may have it.
  void KeepClass() {
    // The obstacle is judged for the current `side`, so that must be set before.
    class_index = GM_MP_classes.FindCounterpart(class_index, side);
    if (!GetClassObstacle(class_index).empty()) class_index = GUI_NO_ROW;
  }

  // Empty: the player may have it.
  std::u16string GetClassObstacle(u32 index) const {
    const s_GM_MP_Class* const wanted = GM_MP_classes.GetClass(index);
    const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
    // His present class is never barred to him. He is counted among its players himself, so with a
    // limit of 2 and two players he would otherwise be kept from the class he has.
    if (!wanted || !own || (IsOwnSide(side) && own->info.class_index == index)) return {};
    if (OPT_IsOn("srv.rpg") && !own->score.HasRankFor(index))
      return GMENU_Format(TXT_CLASS_NEEDS_RANK, wanted->required_rank);
    // A class with a limit of 3 is full at three players, and one with a limit of 0 always is.
    return GNT_players->CountClassPlayers(side, index) >= wanted->limit ? WTXT_Get(TXT_CLASS_FULL) : u"";
  }

  std::u16string GetObstacle() const {
    const s_GM_MP_Side* const wanted = GM_MP_classes.FindSide(side);
    // A locked side is reported before anything about the class, since no class would help there.
    return wanted && IsBarred(*wanted) ? WTXT_Get(TXT_SIDE_LOCKED) : GetClassObstacle(class_index);
  }

  // When two sides have as many players, those who join together get one each.
  u32 FindSmallestSide(const c_GNT_player* own) const {
    constexpr u32 FIGHTING_SIDES = 2;
    const auto count = [](u32 of) {  // soldiers of scripts, too, as the server's balance does
      return static_cast<u32>(std::ranges::count(GNT_players->players, of, [](auto* p) { return p->info.side; }));
    };
    u32 smallest = GUI_NO_ROW, fewest = 0;
    for (u32 i = 0; i < side_provider->GetCount(); i++) {
      const s_GM_MP_Side& offered = *side_provider->Get(i);
      // Ids from 2 upwards, such as spectators, are never proposed, nor is a side that is locked
      // to him.
      if (offered.id >= FIGHTING_SIDES || IsBarred(offered)) continue;
      const u32 players = count(offered.id);
      // On a tie an even id moves on to the later side and an odd one keeps the earlier. With 4
      // players on each, ids 6 and 7 are thus sent to different sides.
      const bool smaller = players < fewest || (players == fewest && own && own->id % FIGHTING_SIDES == 0);
      // The first open side is taken whatever its count, as `fewest` starts at 0 and nothing is
      // below that. If no side is open, GUI_NO_ROW is returned and ShowRows has to choose.
      if (smallest == GUI_NO_ROW || smaller) {
        smallest = offered.id;
        fewest = players;
      }
    }
    return smallest;
  }

  std::vector<s_Row> ListSides() const {
    std::vector<s_Row> rows;
    for (u32 i = 0; i < side_provider->GetCount(); i++) {
      const s_GM_MP_Side& shown = *side_provider->Get(i);
      rows.push_back({shown.id,
                      GUI_Format(u"%s\t%u", GMENU_WithIcon(shown.flag_picture, shown.GetName()),
                                 GNT_players->CountSidePlayers(shown.id)),
                      IsBarred(shown)});
    }
    return rows;
  }

  std::vector<s_Row> ListClasses() const {
    constexpr u32 NO_LIMIT = 64;
    std::vector<s_Row> rows;
    for (u32 i = 0; i < GM_MP_classes.classes.size(); i++) {
      const s_GM_MP_Class& shown = GM_MP_classes.classes[i];
      if (shown.side != side) continue;
      // From 64 upwards a limit counts as none, and the row shows "5" instead of "5/64".
      const char16_t* const format = shown.limit < NO_LIMIT ? u"%s\t%u/%u" : u"%s\t%u";
      // The id is the index among the classes of all sides, not the number of the row, because
      // GetClass looks it up there.
      rows.push_back({i,
                      GUI_Format(format, GMENU_WithIcon(shown.icon, shown.GetName()),
                                 GNT_players->CountClassPlayers(side, i), shown.limit),
                      !GetClassObstacle(i).empty()});
    }
    return rows;
  }

  // By the numbers that stand on the map, where those without a centre have none.
  std::vector<s_Row> ListGroups() const {
    std::vector<s_Row> rows;
    for (const auto& shown : GM_MP_resp_groups.groups)
      if (shown->side == side)
        rows.push_back({shown->id, shown->has_centre ? GMENU_Format(TXT_RESPAWN_GROUP, shown->id)
                                                     : std::u16string(WTXT_Get(TXT_CHOSEN_FOR_YOU))});
    return rows;
  }

  // ---- equipment: a weapon for each slot, a byte each ----

  void ShowEquipment() {
    equipped_class = class_index;
    const s_GM_MP_Class* const shown = GetClass();
    for (u32 i = 0; i < SLOTS; i++) {
      slots[i]->Clear();
      // Without a class nothing is added, so the slots end up empty and disabled.
      for (size_t w = 0; shown && w < shown->weapons.size(); w++) {
        const c_tweap* const type = GM_weapons.GetTweap(shown->weapons[w]);
        // Weapons number their slots from 1, the boxes here from 0.
        if (!type || type->slot != i + 1) continue;
        const u32 item = static_cast<u32>(slots[i]->AddItemW(type->GetUserName()));
        slots[i]->SetItemData(item, shown->weapons[w]);
        // What he carried before wins over the class's own weapon in either order. If the default
        // comes first it is selected and then replaced; if it comes second, the check for an empty
        // selection keeps it out.
        if (shown->weapons[w] == InSlot(equipment, i)) slots[i]->Select(item);
        if (shown->weapons[w] == InSlot(shown->GetSlotWeapons(), i) && slots[i]->GetSelected() == GUI_NO_ROW)
          slots[i]->Select(item);
      }
      slots[i]->Enable(slots[i]->GetCount() > 0);
    }
    // What is selected now may differ from the old equipment, so that is read back from the boxes.
    ReadEquipment();
  }

  // The product is formed first, then the shift, then the mask. From 0x0905, slot 0 gives 5 and
  // slot 1 gives 9.
  static u32 InSlot(u32 weapons, u32 slot) { return weapons >> 8 * slot & 255; }

  void ReadEquipment() {
    equipment = 0;
    // The mask keeps a value from spilling into the next slot's byte. 5 and 9 in the first two
    // slots make 0x0905 again.
    for (u32 i = 0; i < SLOTS; i++) equipment |= (slots[i]->GetItemData(slots[i]->GetSelected()) & 255) << 8 * i;
  }

  // The weapon of the second slot is shown in the character's hands, or that of the first if the
  // second is empty; 0 stands for no weapon.
  u32 GetShownWeapon() const { return InSlot(equipment, 1) ? InSlot(equipment, 1) : InSlot(equipment, 0); }

  void ShowPreview(u32 shown_class, u32 weapon) {
    // Without a class the weapon is set to 0, so that repeated calls to hide compare equal.
    const std::pair<u32, u32> wanted{shown_class, shown_class == GUI_NO_ROW ? 0 : weapon};
    // Creating the character anew with each poll would also restart the pedestal, which would
    // never finish growing.
    if (wanted == previewed) return;
    previewed = wanted;
    if (shown_class == GUI_NO_ROW) {
      pedestal.Hide();
      return GAM_PL_ClassPreview_Release();
    }
    pedestal.Restart();
    s_GM_pl_previewpose looks;
    if (GNT_main.client) std::ranges::copy(GNT_main.client->profile.appearance, looks.appearance);
    GAM_PL_ClassPreview_Create(shown_class, 0, &looks, weapon);
  }

  // ---- texts ----

  static void AddParagraph(std::u16string* out, const char16_t* paragraph) {
    // Null and empty paragraphs leave no trace, and a blank line is put only between two that have
    // text.
    if (paragraph && *paragraph) *out += (out->empty() ? u"" : u"\n\n") + std::u16string(paragraph);
  }

  std::u16string DescribeEquipment() const {
    std::u16string out;
    for (u32 i = 0; i < SLOTS; i++) {
      const u32 id = InSlot(equipment, i);
      const c_tweap* const type = id ? GM_weapons.GetTweap(id) : nullptr;
      if (!type || !*type->GetDescription()) continue;
      out += GUI_Format(u"%s%s: %s", out.empty() ? "" : "\n", type->GetUserName(), type->GetDescription());
    }
    return out;
  }

  std::u16string DescribeChoice() const {
    constexpr u32 TEXT_BLIND_SPECTATORS = 1888;
    const s_GM_MP_Side* const shown = GM_MP_classes.FindSide(side);
    const bool blind = side == GNT_SIDE_NONE && OPT_IsOn("srv.blindspectator");
    // The notice lasts while he stays on the side that was full. If it is locked as well,
    // GetObstacle says so instead.
    const bool had_no_place = shown && side == full_side && !IsBarred(*shown);
    std::u16string out = had_no_place ? WTXT_Get(TXT_SIDE_FULL) : GetObstacle();
    if (GetClass()) AddParagraph(&out, GetClass()->GetDescription());
    if (GetClass()) AddParagraph(&out, DescribeEquipment().c_str());
    if (shown) AddParagraph(&out, blind ? WTXT_Get(TEXT_BLIND_SPECTATORS) : shown->GetDescription());
    if (shown && side != GNT_SIDE_NONE) AddParagraph(&out, GMENU_GetSideStats(side).c_str());
    return out;
  }

  // Votes begin on the console, where nobody would look for them.
  static std::u16string DescribeVotes() {
    constexpr u32 TEXT_VOTES = 1198;
    struct s_Vote {
      s_OPT_NameOf<bool> setting;
      const char* command;
    };
    // Pairs the setting that allows a vote with the console command that starts it; only those
    // switched on are listed.
    constexpr s_Vote VOTES[] = {{"srv.voting.nextmap", "mrot.next"},
                                {"srv.voting.restartmap", "mrot.restartmap"},
                                {"srv.voting.changemap", "mrot.changemap MAP MODE"},
                                {"srv.voting.kickplayer", "pl.kick ID"},
                                {"srv.voting.banplayer", "pl.ban ID HOURS"}};
    std::string commands;
    for (const auto& [setting, command] : VOTES)
      if (OPT_IsOn(setting)) commands += (commands.empty() ? "" : ", ") + std::string(command);
    // Nothing is shown where the server itself runs, whatever the settings are.
    return commands.empty() || GNT_game.IsServer() ? u"" : GMENU_Format(TEXT_VOTES, commands);
  }

  static std::u16string DescribeGame() {
    constexpr u32 INFO_LINES = 3;
    std::u16string out, info, objectives, legend;
    const s_GM_MP_Map* const played = GM_MP_running.GetMap();
    const s_GM_MP_MapMode* const mode = GM_MP_running.GetMode();
    if (played && mode) info = GM_MP_maps.GetMapTitle(played->name) + u" - " + GM_MP_maps.GetModeTitle(mode->name);
    for (u32 line = 0; line < INFO_LINES; line++) {
      // Emptied for each line, so that a script which writes nothing adds no line and the text of
      // the line before is not repeated.
      char16_t first[MP_TEXT_LENGTH] = {}, second[MP_TEXT_LENGTH] = {};
      GM_MP_main.mode_script._Call_GetMap_ShortInfo(line, first, second);
      if (*first || *second)
        info += GUI_Format(u"%s%s%s%s", info.empty() ? "" : "\n", first, *first ? " " : "", second);
    }
    // Any status but 0 counts as reached: a status of 2 gives the "x" and picture 1. Each entry
    // begins with a line break, as the heading is put before them below.
    for (const s_GM_MP_MapObjective& objective : GM_MP_map_info.objectives)
      objectives += GUI_Format(u"\n[%s] %s", objective.status ? "x" : " ",
                               GMENU_WithIcon(objective.picture[objective.status != 0], objective.text));
    for (const s_GM_MP_Legend& entry : GM_MP_map_info.legend) legend += (legend.empty() ? u"" : u"\n") + entry.text;
    AddParagraph(&out, info.c_str());
    if (!objectives.empty()) AddParagraph(&out, (WTXT_Get(TXT_OBJECTIVES) + objectives).c_str());
    AddParagraph(&out, legend.c_str());
    AddParagraph(&out, DescribeVotes().c_str());
    return out;
  }

  void ShowTexts() {
    std::u16string title, login;
    GMENU_GetServerTitle(&title, &login);
    header->SetText(title.c_str());
    status->SetText(login.c_str());
    std::u16string vote;  // the page hides the one that the HUD shows
    // The vote goes before both texts, so it can be seen on either tab.
    for (const std::u16string& line : GM_MP_voting.Describe()) vote += line + u"\n";
    if (!vote.empty()) vote += u"\n";
    about->SetText((vote + DescribeChoice()).c_str());
    briefing->SetText((vote + DescribeGame()).c_str());
  }

  // Who stays on his side keeps his class as long as he lives.
  void TellWhenItCounts() const {
    constexpr u32 TEXT_NEXT_LIFE = 3188;
    // Still the state before the request, which is why Confirm calls this before RequestSideClass.
    const s_GNT_LocalState& now = GNT_main.client->local;
    const c_GM_player* const character = GNT_players->local_character;
    if (!character || character->GetPhase() != e_GM_pl_phase::alive || !GetClass()) return;
    // Another class on the same side brings the notice; a change of side does not, nor does
    // keeping the class.
    if (now.side != side || now.class_index == class_index) return;
    GM_notices.AddMessage(HUD_LIST_MESSAGES, GUI_Format(WTXT_Get(TEXT_NEXT_LIFE), GetClass()->GetName()).c_str(), 8,
                          0xFFFFFFFF);
  }

  void Confirm() {
    // A pick in a list leads here too, past the button, so its state has to be checked again.
    if (!confirm_button->IsEnabled() || !GNT_game.IsRunning()) return;
    TellWhenItCounts();
    // GUI_NO_ROW is not sent: without a class or a group, 0 goes out instead.
    GNT_main.client->RequestSideClass(side, GetClass() ? class_index : 0, equipment, group == GUI_NO_ROW ? 0 : group);
    screen.Finish(RESULT_DONE);
  }

  const c_GMENU_SideProvider* side_provider;
  // GUI_NO_ROW stands for no choice yet. The lists hold the addresses of `side`, `class_index` and
  // `group` and write to them directly.
  u32 side = GUI_NO_ROW, class_index = GUI_NO_ROW, equipment = 0, group = GUI_NO_ROW;
  std::optional<u32> full_side;                  // that has just had no place for him
  std::optional<u32> equipped_class;             // whose weapons the slots offer
  std::pair<u32, u32> previewed{GUI_NO_ROW, 0};  // class and weapon
  u32 age_ms = 0;
  c_Pedestal pedestal;

  c_GMENU_Tabs tabs;
  c_GUI_ListBox *sides, *classes, *groups;
  c_GUI_ComboBox* slots[SLOTS];
  GMenuGui::c_TextView *about, *briefing;
  c_GUI_Background* preview;
  c_GMENU_LimboMap* map;
  c_GUI_StaticText* status;
  c_GUI_Button* confirm_button;
};

class c_GMENU_Limbo : public c_GMENU_Screen {
 public:
  explicit c_GMENU_Limbo(c_GMENU_MasterMenu* master) : c_GMENU_Screen(master, GMENU_MAIN_INI, RESULT_DONE) {}
  bool Open(const c_GMENU_SideProvider* sides, u32 first_page) {
    // Without a client no page is made and Open reports failure. UpdateLocks and DoPoll use `page`
    // unchecked, so they may run only after Open has succeeded.
    if (GNT_main.client) page = Push<c_LimboPage>(sides, first_page);
    return page != nullptr;
  }
  void UpdateLocks() { page->Refresh(); }
  void DoPoll() override {
    c_GMENU_Screen::DoPoll();
    page->PlacePreview();
  }

 private:
  c_LimboPage* page = nullptr;
};

}  // namespace

c_GM_CommonMenu* GMENU_OpenLimbo(u32 page) {
  // Static, because the page keeps a pointer to it for as long as it is open.
  static const c_GMENU_SideProvider sides;
  return GMENU_Start(&c_GMENU_Limbo::Open, &sides, page);
}

void GMENU_UpdateLimboLocks(c_GM_CommonMenu* limbo) {
  // The cast gives null for any other menu, and for null itself, so the call then does nothing.
  if (auto* const open = dynamic_cast<c_GMENU_Limbo*>(limbo)) open->UpdateLocks();
}
