/*
 * Drives dialogs and menus from lines of text. Add checks each line against the verb table and
 * queues it; RunNext takes the front entry and calls its verb's function, which mostly finds a
 * control through FindTarget and acts on it with a driver call. Lines between "on" and "end" form
 * one entry, run at once if the dialog is open and otherwise when it opens. While such lines run,
 * `inside_of` narrows the search to their dialog. Failures go to the callback given to the
 * constructor and do not stop the steps after them.
 */
#include "engine/desktop/steps.h"

#include <strings.h>

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/format.h"
#include "engine/console/words.h"
#include "engine/core/utf8.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/menus.h"
#include "engine/desktop/window_data.h"
#include "engine/input/input.h"

namespace desk {
namespace {

s_WND* inside_of = nullptr;  // the dialog whose block runs

struct s_Target {
  s_WND* dlg = nullptr;
  int id = 0;
};

// The dialog on top, or a page in it, that has the control.
s_WND* DialogWith(s_WND* dlg, int id) {
  if (!IsWindow(dlg)) return nullptr;
  // The dialog's own controls come before those of its pages, and an earlier page before a later
  // one. Children that are not pages are not searched.
  const std::vector<int> ids = Controls(dlg);
  if (std::find(ids.begin(), ids.end(), id) != ids.end()) return dlg;
  for (s_WND* child : dlg->children)
    if (s_WND* found = child->is_child ? DialogWith(child, id) : nullptr) return found;
  return nullptr;
}

bool ReadNumber(const std::string& word, int* out) { return FMT_ReadInt(word.c_str(), out); }

// Looks in the block's dialog or the top one; outside a block also in the other open dialogs that
// are enabled. If none has the control, the first choice is kept anyway, so success here does not
// prove that the control exists.
bool FindTarget(const s_STEP& step, s_Target* out, std::string* error) {
  s_WND* top = inside_of ? inside_of : Top();
  if (!ReadNumber(step.Word(1), &out->id)) {
    *error = "the control's number is missing";
    return false;
  }
  out->dlg = DialogWith(top, out->id);
  for (s_WND* other : Open())  // the editor's panel stands beside its toolbar
    if (!out->dlg && !inside_of && IsWindowEnabled(other)) out->dlg = DialogWith(other, out->id);
  if (!out->dlg) out->dlg = top;  // toolbar buttons are no controls
  if (!out->dlg) *error = "no dialog is open";
  return out->dlg != nullptr;
}

// Steps that act on one control.
using t_Act = bool (*)(const s_Target&, const s_STEP&);
// Makes a verb's function out of an action: the target is looked up anew at each run, and an
// action that returns false becomes a failed step with the dialog's name in the message.
auto OnControl(t_Act act) {
  return [act](const s_STEP& step, std::string* error) {
    s_Target target;
    if (!FindTarget(step, &target, error)) return e_STEP::failed;
    if (act(target, step)) return e_STEP::done;
    *error = "dialog " + Name(target.dlg) + " does not take that now";
    return e_STEP::failed;
  };
}

// Steps are written in UTF-8; this gives the narrow text that most controls are compared with or
// filled with.
std::string GetTyped(const s_STEP& step, size_t from) { return TXT_NarrowUtf8(step.Rest(from)); }

bool ActType(const s_Target& t, const s_STEP& step) {
  // A number with no control behind it is treated as narrow text and left to Type to refuse or
  // take.
  const s_WND* const edit = GetDlgItem(t.dlg, t.id);
  return Type(t.dlg, t.id, (edit && edit->def.utf8 ? step.Rest(2) : GetTyped(step, 2)).c_str());
}

// A row by its number or by its text.
int RowOf(const s_Target& t, const s_STEP& step) {
  int row = -1;
  // A number wins over a text: "choose 5 3 apples" picks row 3, not the row named "3 apples".
  if (ReadNumber(step.Word(2), &row)) return row;
  s_WND* const list = GetDlgItem(t.dlg, t.id);
  row = LST_Find(list, GetTyped(step, 2).c_str());
  return row >= 0 ? row : LST_Find(list, step.Rest(2).c_str());  // names of things are UTF-8
}

int NumberAt(const s_STEP& step, size_t i, int otherwise) {
  int n = otherwise;
  return ReadNumber(step.Word(i), &n) ? n : otherwise;
}

bool ActTree(const s_Target& t, const s_STEP& step) {
  const std::string& last = step.words.back();
  const int how = last == "dbl" ? TREE_DOUBLE : last == "right" ? TREE_RIGHT : TREE_SELECT;
  std::string path = GetTyped(step, 2);
  // Cuts the last word and the blank before it: "A\B dbl" has 7 characters, less 3 + 1 leaves
  // "A\B". This needs Add's trimming of the line's end. The min covers "dbl" alone, which leaves
  // an empty path.
  if (how != TREE_SELECT) path.resize(path.size() - std::min(path.size(), last.size() + 1));
  return Tree(t.dlg, t.id, path.c_str(), how);
}

bool ActPrint(const s_Target& t, const s_STEP&) {
  const std::vector<std::string> rows = Rows(t.dlg, t.id);
  // A control without rows, or a list that is empty, prints its text instead.
  if (rows.empty()) printf("%s\n", TXT_AsUtf8(Text(t.dlg, t.id)).c_str());
  for (const std::string& row : rows) printf("%s\n", TXT_AsUtf8(row).c_str());
  return true;
}

e_STEP Print(const s_STEP& step, std::string* error) {
  // Any other word is taken for a control's number, and FindTarget reports it if it is none.
  if (step.Word(1) != "all") return OnControl(ActPrint)(step, error);
  s_WND* dlg = inside_of ? inside_of : Top();
  if (!dlg) *error = "no dialog is open";
  // Describe gives an empty text for null, so only the error is left to report then.
  printf("%s", TXT_AsUtf8(Describe(dlg)).c_str());
  return dlg ? e_STEP::done : e_STEP::failed;
}

e_STEP ListDialogs(const s_STEP&, std::string*) {
  for (s_WND* dlg : Open()) printf("%s%s\n", dlg->is_child ? "  " : "", Name(dlg).c_str());
  return e_STEP::done;
}

e_STEP GiveAnswer(const s_STEP& step, std::string* error) {
  static constexpr struct {
    const char* word;
    int id;
  } ANSWERS[] = {{"yes", IDYES}, {"no", IDNO}, {"ok", IDOK}, {"cancel", IDCANCEL}};
  for (const auto& a : ANSWERS)
    if (!strcasecmp(a.word, step.Word(1).c_str())) {
      Answer(a.id);
      return e_STEP::done;
    }
  *error = "the answers are yes, no, ok and cancel";
  return e_STEP::failed;
}

e_STEP GiveFiles(const s_STEP& step, std::string*) {
  PickFile({step.words.begin() + 1, step.words.end()});
  return e_STEP::done;
}

e_STEP GiveColour(const s_STEP& step, std::string* error) {
  unsigned r = 0, g = 0, b = 0;
  // The length is checked as well because sscanf is content with a short last part: "12345" would
  // read as 12, 34 and 5.
  if (step.Word(1).size() != 6 || sscanf(step.Word(1).c_str(), "%2x%2x%2x", &r, &g, &b) != 3) {
    *error = "a colour is RRGGBB";
    return e_STEP::failed;
  }
  // Turns the order round to 0x00BBGGRR: FF8000 becomes 0x0080FF.
  PickColour(b << 16 | g << 8 | r);
  return e_STEP::done;
}

// Finds a menu item by its text, without the shortcut key and the dots; 0: no item has it.
u32 CommandOf(const s_MENU* menu, const std::string& text) {
  if (!menu) return 0;
  for (const s_MENUITEM& item : menu->items) {
    // Sub-menus are searched where they stand, so of two items with the same text the first from
    // the top wins. An item that opens a sub-menu has no command and is never the answer itself.
    if (const u32 below = CommandOf(item.sub, text)) return below;
    // "Open...\tCtrl+O" is compared as "Open". When neither mark is there, both finds give npos
    // and the whole text is kept.
    const std::string name = item.text.substr(0, std::min(item.text.find('\t'), item.text.find("...")));
    if (!item.sub && !strcasecmp(name.c_str(), text.substr(0, text.find("...")).c_str())) return item.id;
  }
  return 0;
}

void PrintMenu(const s_MENU& menu, int depth) {
  for (const s_MENUITEM& item : menu.items) {
    // Items with a sub-menu get no number, since they cannot be picked.
    const std::string id = item.sub ? "" : FMT_Text("%5d %c ", item.id, item.checked ? '*' : ' ');
    printf("%*s%s%s%s\n", depth * 2, "", id.c_str(), TXT_AsUtf8(item.text).c_str(),
           item.enabled ? "" : "  (disabled)");
    if (item.sub) PrintMenu(*item.sub, depth + 1);
  }
}

e_STEP ListMenus(const s_STEP&, std::string*) {
  // Lets the window set its checks and enabled states before they are printed.
  SendMessage(desktop.main, WM_INITMENU, 0, 0);
  if (const s_MENU* bar = GetMenu(desktop.main)) PrintMenu(*bar, 0);
  return e_STEP::done;
}

e_STEP PickMenu(const s_STEP& step, std::string* error) {
  // The text is tried first, in the main window's menu alone; this is why a pop-up's commands need
  // their number. A word that is neither gives 0.
  const u32 named = CommandOf(GetMenu(desktop.main), GetTyped(step, 1));
  if (MenuPick(named ? named : static_cast<u32>(NumberAt(step, 1, 0)))) return e_STEP::done;
  *error = "no menu offers that now";
  return e_STEP::failed;
}

e_STEP PressStep(const s_STEP& step, std::string* error) {
  if (PressKeys(step.Rest(1))) return e_STEP::done;
  *error = "no such key";
  return e_STEP::failed;
}

// The number after a name is how many words must follow it. Verbs without a function are handled
// elsewhere: Add consumes "end", RunNext takes "on", so an "on" inside a block is refused by Run.
// A null usage keeps a verb out of the help. The trailing true marks those that NextIsEarly
// reports.
std::vector<s_VERB> DesktopVerbs() {
  return {
      {"on", 1, "on DIALOG ... end       the lines between wait until it opens", nullptr, true},
      {"end", 0, nullptr, nullptr},
      {"dialogs", 0, "dialogs                 lists the open dialogs", ListDialogs},
      {"print", 1, "print ID | all          a control's text or rows; the whole dialog", Print},
      {"type", 1, "type ID TEXT            into an edit, in place of its text", OnControl(ActType)},
      {"click", 1, "click ID                buttons, boxes, toolbar commands",
       OnControl([](const s_Target& t, const s_STEP&) { return Click(t.dlg, t.id); })},
      {"choose", 2, "choose ID ROW           in a list, by number or text; off again: unchoose",
       OnControl([](const s_Target& t, const s_STEP& s) { return Choose(t.dlg, t.id, RowOf(t, s), true); })},
      {"unchoose", 2, nullptr,
       OnControl([](const s_Target& t, const s_STEP& s) { return Choose(t.dlg, t.id, RowOf(t, s), false); })},
      {"dbl", 2, "dbl ID ROW              double click in a list",
       OnControl([](const s_Target& t, const s_STEP& s) { return DblClick(t.dlg, t.id, RowOf(t, s)); })},
      {"slide", 2, "slide ID POSITION       track bars; arrows: step ID NUMBER",
       OnControl([](const s_Target& t, const s_STEP& s) { return Slide(t.dlg, t.id, NumberAt(s, 2, 0)); })},
      {"step", 2, nullptr,
       OnControl([](const s_Target& t, const s_STEP& s) { return Step(t.dlg, t.id, NumberAt(s, 2, 0)); })},
      {"tab", 2, "tab ID NUMBER [right]", OnControl([](const s_Target& t, const s_STEP& s) {
         return Tab(t.dlg, t.id, NumberAt(s, 2, -1), s.Word(3) == "right");
       })},
      {"tree", 2, "tree ID A\\B [dbl|right]", OnControl(ActTree)},
      {"press", 1, "press KEY               F5, Esc, Ctrl+Z", PressStep},
      {"menus", 0, "menus                   lists the main window's commands", ListMenus},
      {"menu", 1, "menu COMMAND            by number or text; by number also of an open pop-up menu", PickMenu},
      {"answer", 1, "answer yes|no|ok|cancel for the next question", GiveAnswer, true},
      {"file", 0, "file PATH...            for the next file chooser; without a path: cancel", GiveFiles, true},
      {"colour", 1, "colour RRGGBB           for the next colour chooser", GiveColour, true},
  };
}

const char* KindName(e_CTL kind) {
  // In the order of e_CTL, which indexes it unchecked: a new kind needs its name at the same
  // place.
  static constexpr const char* NAMES[] = {"window", "text", "group",     "edit",    "button", "check",
                                          "radio",  "list", "combo",     "picture", "track",  "updown",
                                          "tree",   "tabs", "frame bar", "toolbar", "status", "colour"};
  return NAMES[static_cast<size_t>(kind)];
}

}  // namespace

const std::string& s_STEP::Word(size_t i) const {
  // Static, so that the reference returned for a missing word stays valid; callers may ask for any
  // word without counting first.
  static const std::string none;
  return i < words.size() ? words[i] : none;
}

std::string s_STEP::Rest(size_t i) const {
  const std::vector<s_Word> all = SplitWords(text);
  if (i >= all.size()) return "";
  // Several words come back as they were written, with the blanks between them; a single last word
  // comes as SplitWords reads it.
  return i + 1 == all.size() ? all[i].text : text.substr(all[i].begin);
}

// Makes a step of its own out of the words from i on, so that a verb standing there becomes word
// 0. The line number stays for messages.
s_STEP s_STEP::From(size_t i) const {
  const std::vector<s_Word> all = SplitWords(text);
  if (i >= all.size()) return {line, "", {}};
  return {line, text.substr(all[i].begin), {words.begin() + static_cast<iptr>(i), words.end()}};
}

c_Steps::c_Steps(std::vector<s_VERB> more, std::function<void(const s_STEP&, const std::string&)> on_failed)
    : verbs(DesktopVerbs()), failed(std::move(on_failed)) {
  // Added at the end, and FindVerb takes the first match: a built-in verb cannot be replaced by
  // one of the same name.
  verbs.insert(verbs.end(), more.begin(), more.end());
}

const s_VERB* c_Steps::FindVerb(const std::string& name) const {
  for (const s_VERB& v : verbs)
    if (name == v.name) return &v;
  return nullptr;
}

bool c_Steps::NextIsEarly() const {
  // Word 0 exists in every queued step, as Add drops empty lines.
  const s_VERB* verb = steps.empty() ? nullptr : FindVerb(steps.front().step.words[0]);
  return verb && verb->early;
}

bool c_Steps::Check(const s_STEP& step, std::string* error) const {
  const s_VERB* verb = FindVerb(step.Word(0));
  // The verb counts as a word too: "click" asks for 1, so the step needs at least 2. `inner` is
  // the place where another step begins inside this one; it is checked by the same rules, and 0
  // means there is none.
  if (verb && step.words.size() > verb->words) return !verb->inner || Check(step.From(verb->inner), error);
  *error = verb ? std::string("the form is: ") + (verb->usage ? verb->usage : verb->name)
                : "no such step: " + step.Word(0) + "; --help-steps lists them";
  return false;
}

bool c_Steps::Add(const std::string& text, int line, std::string* error) {
  s_STEP step;
  step.line = line;
  // For a line of nothing but blanks the search gives npos, and adding 1 wraps to 0: the text
  // becomes empty and the line is skipped below.
  step.text = text.substr(0, text.find_last_not_of(" \t\r\n") + 1);
  for (const s_Word& w : SplitWords(step.text)) step.words.push_back(w.text);
  if (step.words.empty() || step.words[0][0] == '#') return true;

  if (!Check(step, error)) return false;
  if (step.words[0] == "end") {
    if (!in_block) *error = "\"end\" without \"on\"";
    // Closes the block and at the same time answers whether one was open, which is just what Add
    // has to return.
    return std::exchange(in_block, false);
  }
  if (in_block) {
    // Lines inside a block are checked like the others but join the last entry instead of the
    // queue.
    steps.back().inside.push_back(step);
    return true;
  }
  in_block = step.words[0] == "on";
  steps.push_back({step, {}});
  return true;
}

// To be asked after the last line: an open block would otherwise never be run when it is the only
// entry left.
bool c_Steps::CheckEnd(std::string* error) const {
  if (in_block) *error = "\"on\" without \"end\"";
  return !in_block;
}

e_STEP c_Steps::Run(const s_STEP& step, std::string* error) const {
  const s_VERB* verb = step.words.empty() ? nullptr : FindVerb(step.words[0]);
  // Verbs without a function end up here as errors, even though Check let them pass.
  if (verb && verb->run && step.words.size() > verb->words) return verb->run(step, error);
  *error = "no such step here";
  return e_STEP::failed;
}

void c_Steps::RunInside(s_WND* dlg, const std::vector<s_STEP>& inside) const {
  for (const s_STEP& step : inside) {
    // Set anew for each step: a step may open another dialog whose block runs within it, and that
    // run leaves null behind.
    inside_of = dlg;
    // The message for a step that returns "later" without a text of its own: inside a block it
    // cannot be put back, so it counts as failed.
    std::string error = "it would wait";
    const e_STEP result = IsWindow(dlg) ? Run(step, &error) : e_STEP::failed;
    // A step that closes the dialog itself and is done is no failure; the ones after it are, each
    // with this message.
    if (!IsWindow(dlg) && result != e_STEP::done) error = "the dialog is closed";
    if (result != e_STEP::done) failed(step, error);
  }
  inside_of = nullptr;
}

bool c_Steps::RunNext() {
  // A block whose "end" has not been read is left alone until it is complete. False means that
  // nothing was done.
  if (steps.empty() || (in_block && steps.size() == 1)) return false;
  if (steps.front().step.words[0] != "on") {
    // The block is taken out first: its step may open a dialog, which then takes the next ones.
    const s_Block now = std::move(steps.front());
    steps.pop_front();
    std::string error;
    const e_STEP result = Run(now.step, &error);
    // Back to the front, so that the same step is tried again at the next call and none overtakes
    // it.
    if (result == e_STEP::later) steps.push_front(now);
    if (result == e_STEP::failed) failed(now.step, error);
    return result != e_STEP::later;
  }
  const s_Block block = std::move(steps.front());
  steps.pop_front();
  const std::string templ = block.step.Word(1);
  if (s_WND* open = Find(templ.c_str())) {
    RunInside(open, block.inside);
    return true;
  }
  // Lists the dialogs that blocks still wait for. A name is in it once for each waiting block.
  awaited.push_back(templ);
  // The block is captured by copy, as this call ends long before the dialog may open; the c_Steps
  // object itself has to live until then.
  OnDialog(templ.c_str(), [this, block, templ](s_WND* dlg) {
    // Removes one entry, so a second block waiting for the same dialog stays listed.
    awaited.erase(std::find(awaited.begin(), awaited.end(), templ));
    RunInside(dlg, block.inside);
  });
  return true;
}

std::string c_Steps::Help() const {
  std::string text;
  for (const s_VERB& v : verbs)
    if (v.usage) text += std::string("  ") + v.usage + "\n";
  return text;
}

// All but the last key are held meanwhile.
bool PressKeys(const std::string& names) {
  // The whole name is tried before it is split at a plus. "Ctrl+Shift+Z" goes down one key at a
  // time: Ctrl and Shift are held, Z is pressed, then Shift and Ctrl are let go.
  if (const u32 scan = INP_ScanFromName(names.c_str())) {
    Press(static_cast<int>(INP_VkFromScan(scan)));
    return true;
  }
  const size_t plus = names.find('+');
  const u32 held = plus == std::string::npos ? 0 : INP_ScanFromName(names.substr(0, plus).c_str());
  if (!held) return false;
  const int vk = static_cast<int>(INP_VkFromScan(held));
  Key(vk, true);
  const bool done = PressKeys(names.substr(plus + 1));
  // Let go even when the rest of the name is unknown, or the key would stay down for all later
  // steps.
  Key(vk, false);
  return done;
}

std::string Describe(s_WND* dlg) {
  if (!IsWindow(dlg)) return "";
  std::string text = Name(dlg) + (dlg->text.empty() ? "" : " \"" + dlg->text + "\"") + "\n";
  for (s_WND* c : dlg->children) {
    if (c->is_dialog) {
      // Pages are described in place, with all their controls; other dialogs below this one are
      // left out.
      if (c->is_child) text += Describe(c);
      continue;
    }
    const bool says_nothing = c->def.kind == e_CTL::text && c->def.purpose.empty() && c->text.empty();
    // Hidden controls and texts with nothing to say are left out of the list, though steps can
    // still name them by number.
    if (!c->shown || says_nothing) continue;
    const int id = c->def.id;
    const std::string purpose = c->def.purpose.empty() ? "" : "[" + std::string(c->def.purpose) + "] ";
    text += FMT_Text("%6d %-9s %4d  %s%s%s\n", id, KindName(c->def.kind), State(dlg, id), purpose, Text(dlg, id),
                     c->enabled ? "" : "  (disabled)");
    for (const s_TOOLBUTTON& b : c->buttons)
      if (b.def.style != TB_SEPARATOR)
        text += FMT_Text("%16d %4d  %s%s\n", b.def.command, b.checked, Text(dlg, b.def.command),
                         b.enabled ? "" : "  (disabled)");
    // Rows are numbered from 0, and these are the numbers that "choose" and "dbl" take.
    int n = 0;
    for (const std::string& row : Rows(dlg, id)) text += FMT_Text("%21d  %s\n", n++, row);
  }
  return text;
}

}  // namespace desk
