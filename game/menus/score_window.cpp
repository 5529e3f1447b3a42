/*
 * Collects the scores of the running game and paints them as a table per side. Render reads the
 * game at most every 250 ms, compares the result with what was last shown and draws only on a
 * difference; its answer tells the caller whether the pixels are new. Reading sorts the players,
 * splits a single long table in two and then cuts whatever still exceeds the row limit. Drawing
 * builds a temporary tree of controls from the stored content and paints it into the canvas.
 */
#include "game/menus/score_window.h"

#include "game/core/running_game.h"
#include "game/core/system/time.h"
#include "game/menus/multiplayer/server_title.h"
#include "game/menus/page.h"
#include "game/players/classes.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

namespace {

using t_Table = c_GMENU_ScoreWindow::s_Table;

// The lowest screen shows only the middle of the window.
constexpr i32 LIST_TOP = 16, BAR = 24, LINE = 14, GAP = 4;
constexpr size_t MOST_ROWS = 26;

// An insertion sort over indices: each player goes in front of the first one that he is before, or
// at the end. Indices are kept because IsBefore takes them along with the scores.
std::vector<const c_GNT_player*> SortPlayers(u32 side) {
  const std::vector<c_GNT_player*>& all = GNT_players->players;
  std::vector<u32> places;
  for (u32 i = 0; i < all.size(); i++) {
    if (all[i]->info.side != side) continue;
    const auto next =
        std::find_if(places.begin(), places.end(), [&](u32 p) { return all[i]->score.IsBefore(all[p]->score, i, p); });
    places.insert(next, i);
  }
  std::vector<const c_GNT_player*> sorted;
  for (const u32 place : places) sorted.push_back(all[place]);
  return sorted;
}

t_Table ReadSide(const s_GM_MP_Side& side) {
  t_Table table{GMENU_WithIcon(side.flag_picture, side.GetName()),
                GMENU_GetSideStats(side.id),
                GUI_WithAlpha(side.colour, 255),
                {}};
  if (GM_MP_classes.HasTwoTeams()) table.title += GUI_Format(u": %d", side.points);
  for (const c_GNT_player* const player : SortPlayers(side.id)) {
    std::u16string name = player->GetNameW();
    // Tabs separate the columns of a row, so one inside a name would push the scores into the
    // wrong columns.
    std::replace(name.begin(), name.end(), u'\t', u' ');
    // Taken before the row is added, so the current size is the index the row will get.
    if (player == GNT_players->local_player) table.own_row = table.rows.size();
    const s_GNT_Score& score = player->score;
    table.rows.push_back(GUI_Format(u"%s\t%d\t%u\t%u\t%u", name, score.score, score.kills, score.deaths, player->ping));
  }
  return table;
}

// Without teams a long table goes on in a second one.
void Continue(std::vector<t_Table>* tables) {
  if (tables->size() != 1 || tables->front().rows.size() <= MOST_ROWS) return;
  t_Table& first = tables->front();
  t_Table second{{}, {}, first.colour, {first.rows.begin() + MOST_ROWS, first.rows.end()}};
  // With 40 players the tables get 26 and 14 rows, and own row 30 becomes row 4 of the second. The
  // first table keeps 30, which is past its end, so AddTable selects nothing there.
  if (first.own_row >= MOST_ROWS) second.own_row = first.own_row - MOST_ROWS;
  first.rows.resize(MOST_ROWS);
  // Has to come last: growing the vector may move its tables and leave `first` dangling.
  tables->push_back(second);
}

// The player's own row is never among those that are left out.
void Shorten(t_Table* table) {
  constexpr size_t KEPT = MOST_ROWS - 1;
  const size_t count = table->rows.size();
  if (count <= MOST_ROWS) return;
  // Of 30 rows the first 25 stay and a closing line counts the other 5. An own row of 28 is moved
  // to row 24, and the player it replaces is one of those 5.
  if (table->own_row >= KEPT && table->own_row < count) {
    table->rows[KEPT - 1] = table->rows[table->own_row];
    table->own_row = KEPT - 1;
  }
  table->rows.resize(KEPT);
  table->rows.push_back(GMENU_Format(TXT_MORE_PLAYERS, count - KEPT));
}

c_GMENU_ScoreWindow::s_Content ReadGame() {
  c_GMENU_ScoreWindow::s_Content content;
  if (!GNT_game.IsRunning()) return content;
  GMENU_GetServerTitle(&content.title, &content.status);
  for (u32 i = 0; i < GM_MP_classes.side_count; i++) {
    const s_GM_MP_Side& side = GM_MP_classes.sides[i];
    // A side with this id gets no table. Its players are joined into one line, the side's name
    // first and commas between them.
    if (side.id != GNT_SIDE_NONE) {
      content.tables.push_back(ReadSide(side));
      continue;
    }
    for (const c_GNT_player* const player : SortPlayers(side.id))
      content.spectators +=
          (content.spectators.empty() ? side.GetName() + std::u16string(u": ") : u", ") + player->GetNameW();
  }
  Continue(&content.tables);
  for (t_Table& table : content.tables) Shorten(&table);
  return content;
}

c_GUI_StaticText* AddText(c_GUI_BasicObject* parent, const s_GUI_Rect& place, const std::u16string& text, u32 colour,
                          e_GUI_Align align) {
  auto* const shown = new c_GUI_StaticText({.parent = parent, .rect = place.Inset(2 * GAP, 0), .text = text.c_str()});
  shown->SetTextColor(colour);
  shown->SetAlign(align);
  return shown;
}

void AddTable(c_GUI_BasicObject* parent, const s_GUI_Rect& place, const t_Table& table) {
  // Shares of the width that add up to 100, one for each tab-separated field that ReadSide writes:
  // name, score, kills, deaths and ping.
  constexpr u16 COLUMNS[] = {38, 15, 15, 18, 14};
  const c_GUI_Style& style = parent->GetStyle();
  const i32 half = place.w * 2 / 5;
  AddText(parent, {place.x, place.y, half, BAR}, table.title, GUI_Mix(table.colour, style.Colour(GUI_ST_TEXT), 90),
          GUI_LEFT);
  AddText(parent, {place.x + half, place.y, place.w - half, BAR}, table.stats, style.Colour(GUI_ST_NOTE), GUI_RIGHT);
  auto* const list = new c_GUI_ListBox({.parent = parent,
                                        .rect = {place.x, place.y + BAR, place.w, place.h - BAR},
                                        .text = WTXT_Get(TXT_SCORE_COLUMNS)});
  list->SetColumns(COLUMNS, std::size(COLUMNS));
  for (const std::u16string& row : table.rows) list->AddItemW(row.c_str());
  // An own row outside the table means that the local player is not in it, and nothing is
  // selected.
  if (table.own_row < table.rows.size()) list->SetSelected(static_cast<u32>(table.own_row), true);
}

}  // namespace

bool c_GMENU_ScoreWindow::Render() {
  constexpr u32 READ_EVERY_MS = 250;
  // The first call passes whatever the time is, as nothing has been drawn yet.
  if (drawn && W_GetTime() - read_at < READ_EVERY_MS) return false;
  read_at = W_GetTime();
  s_Content now = ReadGame();
  if (drawn && now == shown) return false;
  shown = std::move(now);
  Draw();
  drawn = true;
  return true;
}

void c_GMENU_ScoreWindow::Draw() {
  constexpr size_t FEWEST_ROWS = 8;
  c_GUI_Style style;
  style.Set(GUI_ST_LINEHEIGHT, LINE);
  const i32 width = static_cast<i32>(GetWidth());
  c_GUI_Root root(width, static_cast<i32>(GetHeight()), style);

  size_t rows = FEWEST_ROWS;
  // The longest table sets the height for all, so that they end level; below 8 rows the panel
  // doesn't shrink further.
  for (const s_Table& table : shown.tables) rows = std::max(rows, table.rows.size());
  // The extra line is for the column titles. With 8 rows that makes 24 + 9 * 14 = 150, plus the
  // border at top and bottom.
  const i32 table_height = BAR + static_cast<i32>(rows + 1) * LINE + 2 * style.Stroke();
  auto* const frame = new c_GUI_Background({.parent = &root, .rect = {0, LIST_TOP, width, 2 * BAR + table_height}});
  bottom = LIST_TOP + 2 * BAR + table_height;
  frame->SetColor(GUI_WithAlpha(style.Colour(GUI_ST_BACK), 255));
  new GMenuGui::c_Caption({.parent = frame, .rect = {0, 0, width, BAR}, .text = shown.title.c_str()});
  AddText(frame, {width / 2, 0, width / 2, BAR}, shown.status, style.Colour(GUI_ST_NOTE), GUI_RIGHT);
  for (i32 i = 0, count = static_cast<i32>(shown.tables.size()); i < count; i++) {
    // With a width of 800 and two tables the step is 398: they start at 4 and 402 and are 394
    // wide, which leaves 4 between them and at both edges. Without tables the loop doesn't run, so
    // `count` is never 0 here.
    const i32 step = (width - GAP) / count;
    AddTable(frame, {GAP + i * step, BAR, step - GAP, table_height}, shown.tables[i]);
  }
  AddText(frame, {0, BAR + table_height, width, BAR}, shown.spectators, style.Colour(GUI_ST_NOTE), GUI_LEFT);
  root.Draw(canvas.get());
}
