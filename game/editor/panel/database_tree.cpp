// Files in a tree control, and what is kept of the control between two openings.
#include <algorithm>

#include "base/bytes.h"
#include "base/codepage.h"
#include "base/format.h"
#include "engine/core/text_helpers.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/pictures.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/database.h"

namespace {

constexpr int ICON_SIZE = 16;
// A record's head is four 32-bit numbers: where its name stands, the name's length, the next
// sibling and the first child. The depth limit bounds the recursion of ReadRecords.
constexpr u32 OPEN_STATE_MAGIC = 0x12345678, RECORD_HEAD = 16, DEEPEST_NODE = 99;

std::string Text(s_WND* tree, s_TVITEM* item) {
  char text[260];
  TV_Text(tree, item, text, sizeof text);
  return text;
}

// Looks among direct children only and takes the first match. A null parent stands for the top
// level.
s_TVITEM* FindChild(s_WND* tree, s_TVITEM* parent, const std::string& name) {
  s_TVITEM* item = TV_Child(tree, parent);
  while (item && !COM_TXT_strings_same(Text(tree, item).c_str(), name.c_str())) item = TV_Next(tree, item);
  return item;
}

// Lists each item before its children, closed branches included, which is the order from top to
// bottom in a fully open tree.
void ListItems(s_WND* tree, s_TVITEM* parent, std::vector<s_TVITEM*>* out) {
  for (s_TVITEM* item = TV_Child(tree, parent); item; item = TV_Next(tree, item)) {
    out->push_back(item);
    ListItems(tree, item, out);
  }
}

// The two roots have pictures of their own only at the top; a deeper folder of the same name looks
// like any other.
int FolderImage(const s_ED_DbFileNode& folder, bool top) {
  if (top && folder.name == "Package") return DBI_PACKAGE;
  return top && folder.name == "Progress" ? DBI_PROGRESS : DBI_FOLDER;
}

// A record, its following siblings, then its children. Returns where the record stands, 0 for none.
u32 WriteRecords(const t_ED_DbOpen& nodes, size_t first, s_ByteWriter* out) {
  if (first == nodes.size()) return 0;
  const u32 at = static_cast<u32>(out->bytes.size());
  // The name follows directly behind the head. A first record at 8 has its name at 24; "Package"
  // with its ending zero takes 8 bytes, so the next record begins at 32.
  out->U32(at + RECORD_HEAD);
  out->U32(static_cast<u32>(nodes[first].name.size() + 1));
  // Room for the two links, whose values are known only after the siblings and children have been
  // written.
  out->U64(0);
  out->TextZ(nodes[first].name);
  const u32 next = WriteRecords(nodes, first + 1, out);
  const u32 links[2] = {next, WriteRecords(nodes[first].children, 0, out)};
  // The place is looked up again through `at`, because the writes in between may have moved the
  // buffer.
  memcpy(&out->bytes[at + 2 * sizeof(u32)], links, sizeof links);
  return at;
}

// `room`: how many more records the file can hold; records that share their children must not multiply beyond it.
bool ReadRecords(s_ByteReader& in, u32 at, u32 depth, size_t* room, t_ED_DbOpen* out) {
  // Siblings are followed by the loop and children by recursion; a link of 0 ends either.
  while (at) {
    if (at > in.size || depth > DEEPEST_NODE || !(*room)--) return false;
    in.position = at;
    const u32 name = in.U32(), length = in.U32(), next = in.U32(), child = in.U32();
    // Links must point forward, as WriteRecords lays them out. A record that leads back to itself
    // or to an earlier one would otherwise never end.
    if (in.failed || name > in.size || (next && next <= at) || (child && child <= at)) return false;
    in.position = name;
    in.Text(out->emplace_back().name, length);
    // One bad record fails the whole read, and ED_DB_LoadOpenState then gives an empty state
    // instead of half a tree.
    if (in.failed || !ReadRecords(in, child, depth + 1, room, &out->back().children)) return false;
    at = next;
  }
  return true;
}

}  // namespace

s_IMGLIST* ED_DB_CreateImages(const std::vector<const char*>& pictures) {
  s_IMGLIST* list = ImageList_Create(ICON_SIZE, ICON_SIZE, static_cast<int>(pictures.size()));
  for (const char* name : pictures) {
    int width = 0, height = 0;
    s_BMP* picture = ED_CreateBitmapFromFile(FMT_Text("dev\\editor\\%s", name).c_str(), &width, &height, 32);
    if (!picture) picture = CreateBitmap(ICON_SIZE, ICON_SIZE, 32);  // the later ones keep their places
    ImageList_Add(list, picture, nullptr);
    // The image list has made its own copy, so the bitmap can go.
    DeleteObject(picture);
  }
  return list;
}

// A picture's place in this list is the image number that tree items are given. The order must
// therefore agree with e_ED_DbImage; new pictures shift those behind them.
s_IMGLIST* ED_DB_CreateImages() {
  return ED_DB_CreateImages({"ed_db_folder1.bmp",     "ed_db_na.bmp",        "ed_list_bes.tga",
                             "ed_list_dum.tga",       "ed_list_event.tga",   "ed_list_fauna.tga",
                             "ed_list_sndsw.tga",     "ed_list_player.tga",  "ed_list_light.tga",
                             "ed_list_wp.tga",        "ed_dir_bigfile.tga",  "ed_dir_gecko.tga",
                             "ed_dir_level.tga",      "ed_dir_special.tga",  "ed_list_scripthlp.tga",
                             "ed_list_levelitem.tga", "ed_list_recover.tga", "ed_list_speccam.tga",
                             "ed_list_mphelp.tga",    "ed_list_north.tga",   "ed_list_bes_do.tga"});
}

void ED_DB_InsertTreeItems(const t_ED_DbFiles& nodes, s_WND* tree, s_TVITEM* parent, int file_image) {
  // Each item goes behind the one before it, which keeps the order of the nodes.
  s_TVITEM* before = TV_FIRST;
  for (const s_ED_DbFileNode& node : nodes) {
    const int image = node.folder ? FolderImage(node, !parent) : node.physics ? DBI_PHYSICS_MODEL : file_image;
    before = TV_Insert(tree, parent, before, node.name.c_str(), image);
    ED_DB_InsertTreeItems(node.children, tree, before, file_image);
  }
}

// Climbs from the item to the root and puts each parent in front, so the top row comes first. A
// null item gives an empty list.
std::vector<std::string> ED_DB_ItemNames(s_WND* tree, s_TVITEM* item) {
  std::vector<std::string> names;
  for (; item; item = TV_Parent(tree, item)) names.insert(names.begin(), Text(tree, item));
  return names;
}

std::string ED_DB_ItemPath(s_WND* tree, s_TVITEM* item) {
  std::string path;
  for (const std::string& name : ED_DB_ItemNames(tree, item)) path += (path.empty() ? "" : "\\") + name;
  return path;
}

s_TVITEM* ED_DB_FindItem(s_WND* tree, s_TVITEM* current, const char* text) {
  const std::string wanted = TXT_Lower(text);
  std::vector<s_TVITEM*> items;
  ListItems(tree, nullptr, &items);
  const auto at = std::find(items.begin(), items.end(), current);
  // Moves what follows the current item to the front: with B current, A B C D becomes C D A B, so
  // B itself is tried last. Without a current item the search starts at the top.
  if (at != items.end()) std::rotate(items.begin(), at + 1, items.end());
  for (s_TVITEM* item : items) {
    if (TXT_Lower(Text(tree, item)).find(wanted) != std::string::npos) return item;
  }
  return nullptr;
}

// Goes down only through expanded items, so open branches inside a closed one are not remembered.
t_ED_DbOpen ED_DB_CollectOpenState(s_WND* tree, s_TVITEM* parent) {
  t_ED_DbOpen open;
  for (s_TVITEM* item = TV_Child(tree, parent); item; item = TV_Next(tree, item))
    if (TV_IsExpanded(tree, item)) open.push_back({Text(tree, item), ED_DB_CollectOpenState(tree, item)});
  return open;
}

void ED_DB_ApplyOpenState(s_WND* tree, const t_ED_DbOpen& open, s_TVITEM* parent) {
  for (const s_ED_DbOpenNode& node : open) {
    s_TVITEM* item = FindChild(tree, parent, node.name);
    // A folder that has disappeared since is skipped together with everything below it.
    if (!item) continue;
    TV_Expand(tree, item, true);
    ED_DB_ApplyOpenState(tree, node.children, item);
  }
}

void ED_DB_SaveOpenState(const char* file, const t_ED_DbOpen& open) {
  s_ByteWriter out;
  out.U32(OPEN_STATE_MAGIC);
  // The first record stands right behind these two numbers, at 8. An empty state has 0 here, which
  // ends the reading at once.
  out.U32(open.empty() ? 0 : 2 * sizeof(u32));
  WriteRecords(open, 0, &out);
  fwriteall_safe(file, out.bytes.data(), out.bytes.size());
}

t_ED_DbOpen ED_DB_LoadOpenState(const char* file) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(file, &bytes)) return {};
  s_ByteReader in(bytes);
  if (in.U32() != OPEN_STATE_MAGIC) return {};
  t_ED_DbOpen open;
  // Each record needs at least its head, so a file of 200 bytes can hold no more than 12.
  size_t room = bytes.size() / RECORD_HEAD;
  return ReadRecords(in, in.U32(), 0, &room, &open) ? open : t_ED_DbOpen();
}

// Stores the names joined by backslashes, without an ending zero; no item gives an empty file.
void ED_DB_SaveSelectedItem(const char* file, s_WND* tree, s_TVITEM* item) {
  const std::string path = ED_DB_ItemPath(tree, item);
  fwriteall_safe(file, path.data(), path.size());
}

// Follows the saved path one name at a time. If a name is missing it returns null and leaves the
// selection as it is; an empty file clears the selection.
s_TVITEM* ED_DB_SelectSavedItem(const char* file, s_WND* tree) {
  std::vector<u8> path;
  if (!FS_ReadAll(file, &path)) return nullptr;
  s_TVITEM* item = nullptr;
  for (auto start = path.begin(); start != path.end();) {
    const auto end = std::find(start, path.end(), '\\');
    item = FindChild(tree, item, std::string(start, end));
    if (!item) return nullptr;
    // Steps over the backslash, but not past the end after the last name.
    start = end == path.end() ? end : end + 1;
  }
  TV_SetSel(tree, item);
  return item;
}
