/*
 * Keeps one library of object texts open in ED_lib and places its marked items in the scene, one
 * for each call. A library's name leads to its file through FileOf, and NameOf goes the other way.
 * Loading replaces the open library, and saving writes the texts only, so marks and the turn last
 * no longer than the library is open. Placing takes the next marked item, inserts it as a built-in
 * kind or a model, and then moves the selection to the point.
 */
#include "game/editor/panel/object_library.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/codepage.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/desktop/system.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/editor/panel/insertable.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/selection_properties.h"

c_ED_lib ED_lib;

static std::string FileOf(const std::string& name) { return "dev\\libs\\" + name + ".ksl"; }

static std::string NameOf(std::string file) {
  // "dev\libs\Trees.ksl" becomes "trees". Without a backslash npos + 1 is 0, so nothing is cut off
  // the front.
  file.erase(0, file.rfind('\\') + 1);
  return TXT_Lower(file.substr(0, file.rfind('.')));
}

static bool Write(const c_ED_lib& library) {
  const std::string file = FileOf(library.name);
  s_ByteWriter out;
  for (const c_ED_lib::s_Item& item : library.items) out.TextZ(item.text);
  // The order matters: a name that is refused ends this before a folder is made or a file written.
  return FS_IsSafeName(library.name.c_str()) && COM_CreateDirForFile(file.c_str()) &&
         fwriteall_safe(file.c_str(), out.bytes.data(), out.bytes.size());
}

bool c_ED_lib::Save() const {
  const bool is_written = Write(*this);
  if (!is_written) COM_message("c_ED_lib::Save : %s", FileOf(name));
  return is_written;
}

void c_ED_lib::AddItem(const char* path) {
  std::string text = TXT_Lower(path);
  COM_TXT_ReleativeToDir(text.data(), FS_GetCurrent());
  const auto same = [&](const s_Item& item) { return COM_TXT_strings_same(item.text.c_str(), text.c_str()); };
  // The path was edited in place through data(), which leaves the string's size as it was. Going
  // through c_str() copies up to the first zero and so drops any leftover tail.
  if (std::ranges::none_of(items, same)) items.push_back({text.c_str(), true});
}

std::string c_ED_lib::MakeDisplayName(size_t index) const {
  const std::string& text = items[index].text;
  if (text.starts_with('*')) return text;
  // "models\tree" is shown as "tree [ models ]". Without a folder, npos + 1 is 0 and the whole
  // text is the name, with empty brackets after it.
  const size_t cut = text.find_last_of("\\/");
  return text.substr(cut + 1) + " [ " + text.substr(0, cut == std::string::npos ? 0 : cut) + " ]";
}

void c_ED_lib::MarkAll() {
  for (s_Item& item : items) item.marked = true;
}

void c_ED_lib::UnmarkAll() {
  for (s_Item& item : items) item.marked = false;
}

void c_ED_lib::InvertMarks() {
  for (s_Item& item : items) item.marked = !item.marked;
}

const char* c_ED_lib::GetSingleMarked() const {
  if (std::ranges::count(items, true, &s_Item::marked) != 1) return nullptr;
  // The pointer leads into the item's own string, so it must not be kept past a change to the
  // items.
  return std::ranges::find(items, true, &s_Item::marked)->text.c_str();
}

const char* c_ED_lib::TakeNextMarked() {
  // The turn goes on from the last call, and the modulo wraps it. With items 0 and 2 of three
  // marked, the calls give 0, 2, 0, 2. One round without a mark ends in null, and an empty list
  // never reaches the modulo.
  for (size_t tried = 0; tried < items.size(); tried++)
    if (const s_Item& item = items[turn++ % items.size()]; item.marked) return item.text.c_str();
  return nullptr;
}

void c_ED_lib::RemoveMarked() {
  std::erase_if(items, [](const s_Item& item) { return item.marked; });
}

std::vector<std::string> ED_LIB_List() {
  std::vector<std::string> names;
  s_BF_FindFile find;
  for (const char* file = BF_FindFirstFile(FileOf("*").c_str(), 0, &find); file; file = BF_FindNextFile(&find))
    names.push_back(NameOf(file));
  BF_FindFileStop(&find);
  return names;
}

void ED_LIB_Load(const std::string& name) {
  // Cleared before the read, so after a failure no library is open, rather than the former one.
  ED_lib.Clear();
  std::vector<u8> bytes;
  if (!FS_ReadAll(FileOf(name).c_str(), &bytes)) return COM_message("ED_LIB_Load failed : %s", FileOf(name));
  ED_lib.name = name;
  bytes.push_back(0);  // the last item may lack it
  for (s_ByteReader in(bytes); in.Left();)
    if (std::string text = in.TextZ(); !text.empty()) ED_lib.items.push_back({std::move(text)});
}

void ED_LIB_Delete(const std::string& name) {
  FS_SetWritable(FileOf(name).c_str());
  FS_Delete(FileOf(name).c_str());
}

void ED_LIB_SaveDefaultLib() {
  // Built apart from ED_lib, so the library that is open stays untouched.
  c_ED_lib basics{ED_DEFAULT_LIBRARY, {}};
  for (const char* kind : {"*corner", "*dummy", "*effect", "*expect danger", "*fauna", "*hideout", "*interest point",
                           "*level item", "*light", "*mp helper", "*player", "*recovery point", "*scripting helper",
                           "*sound switch", "*sound dummy", "*spectator camera"})
    basics.items.push_back({kind});
  if (!Write(basics)) COM_message("ERROR: ED_LIB_SaveDefaultLib() : Saving '%s' FAILED!", FileOf(basics.name));
}

static void ED_LIB_DeleteFiles() {
  for (const s_FINDDATA& file : FindFiles(FileOf("*").c_str()))
    if (!file.size) ED_LIB_Delete(NameOf(file.name));
}

void ED_LIB_Release() {
  ED_lib.Clear();
  ED_LIB_DeleteFiles();
}

void ED_LIB_PlaceMarked(c_Vector3 point) {
  // This moves the turn on even if the insertion below fails, so the next call tries the following
  // marked item.
  const char* item = ED_lib.TakeNextMarked();
  if (!item) return OSI_Set("Mark what shall be placed on the page \"Place many\" first");
  const s_ED_Insertable* kind = *item == '*' ? ED_FindInsertable(item) : nullptr;
  if (!(kind ? ED_InsertBuiltIn(*kind) : ED_InsertModel(item))) return;
  // The position goes to whatever is selected once the insertion is done, so this relies on the
  // selection it leaves behind.
  ED_ENT_CommandAll(ED_selection.entries, EC_SET_POS, {{}, point});
}
