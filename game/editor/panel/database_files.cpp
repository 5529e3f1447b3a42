// Finding files for the browsers, and the cache that spares the search.
#include <strings.h>

#include <algorithm>

#include "engine/core/text_helpers.h"
#include "engine/desktop/system.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/scene/model_file.h"
#include "game/editor/panel/database.h"

namespace {

// Writer and reader share this limit: at most 99 <begin> blocks lie inside one another. Deeper
// children are left out on writing, and a file with more is refused.
constexpr size_t MAX_DEPTH = 99;

bool StandsBefore(const s_ED_DbFileNode& a, const s_ED_DbFileNode& b) {
  return a.folder != b.folder ? a.folder : strcasecmp(a.name.c_str(), b.name.c_str()) < 0;
}

// Keeps the list sorted and free of duplicates. If neither node stands before the other, they are
// the same entry: the one already there keeps its name and flags, and only the children are
// merged. "Cars" and "cars" thus become one folder.
void Insert(t_ED_DbFiles* tree, s_ED_DbFileNode node) {
  const auto place = std::lower_bound(tree->begin(), tree->end(), node, StandsBefore);
  if (place == tree->end() || StandsBefore(node, *place))
    tree->insert(place, std::move(node));
  else
    ED_DB_MergeTrees(&place->children, std::move(node.children));
}

// The size is compared first, since a shorter name would put the pointer before its beginning.
bool EndsWith(const std::string& name, const std::string& end) {
  return name.size() >= end.size() && COM_TXT_strings_same(name.c_str() + name.size() - end.size(), end.c_str());
}

// Only .bes files are examined for physics; for others the && stops before the call.
s_ED_DbFileNode File(const std::string& name, const std::string& path) {
  return {name, false, EndsWith(name, ".bes") && COM_BES_HasSomePHSdata(path.c_str()), {}};
}

// The folders of `path` from `start` on, one inside the other, and the file in the last.
s_ED_DbFileNode Chain(const std::string& path, size_t start) {
  // "models\cars\a.bes" from 7 on gives the folder cars with a.bes in it. Each folder made here
  // has one child; Insert joins the chains that share folders.
  const size_t end = path.find('\\', start);
  if (end == std::string::npos) return File(path.substr(start), path);
  return {path.substr(start, end - start), true, false, {Chain(path, end + 1)}};
}

void WriteLines(const t_ED_DbFiles& nodes, size_t depth, std::string* out) {
  const std::string indent(depth * 2, ' ');
  for (const s_ED_DbFileNode& node : nodes) {
    *out += indent + (node.folder ? '+' : node.physics ? '*' : '-') + node.name + '\n';
    // A folder without children gets no block, only its own line.
    if (node.children.empty() || depth == MAX_DEPTH) continue;
    *out += indent + "  <begin>\n";
    WriteLines(node.children, depth + 1, out);
    *out += indent + "  <end>\n";
  }
}

// `levels`: the lists that are being read, the innermost last.
bool ReadLine(const std::string& line, std::vector<t_ED_DbFiles*>* levels) {
  t_ED_DbFiles& nodes = *levels->back();
  if (COM_TXT_strings_same(line.c_str(), "<begin>")) {
    // A block belongs to the node read just before it, so it can't come first in a list. The
    // pointer pushed here stays valid because the outer list doesn't grow until the block's <end>.
    if (nodes.empty() || levels->size() > MAX_DEPTH) return false;
    levels->push_back(&nodes.back().children);
    return true;
  }
  if (COM_TXT_strings_same(line.c_str(), "<end>")) {
    levels->pop_back();
    // One <end> too many removes the outermost list. The file is then refused, as the next line
    // would have no list to go to.
    return !levels->empty();
  }
  // An empty line fails here too, because the search gives npos.
  if (line.find_first_of("+*-") != 0) return false;
  nodes.push_back({line.substr(1), line[0] == '+', line[0] == '*', {}});
  return true;
}

}  // namespace

void ED_DB_MergeTrees(t_ED_DbFiles* tree, t_ED_DbFiles more) {
  for (s_ED_DbFileNode& node : more) Insert(tree, std::move(node));
}

t_ED_DbFiles ED_DB_BuildFileTree(const char* prefix, const char* pattern, bool loose) {
  const std::string folder = *prefix ? std::string(prefix) + '\\' : "";
  const auto find_first = loose ? BF_FindFirstFile : BF_FindFirstFileBF;
  t_ED_DbFiles tree;
  s_BF_FindFile find;
  // The paths found begin with `folder`, so Chain starts after it and the tree's names leave it
  // out.
  for (const char* path = find_first((folder + pattern).c_str(), 1, &find); path; path = BF_FindNextFile(&find))
    Insert(&tree, Chain(path, folder.size()));
  BF_FindFileStop(&find);
  return tree;
}

t_ED_DbFiles ED_DB_ScanFolder(const char* folder, const char* pattern, const char* extension) {
  const std::string start = std::string(folder) + '\\';
  t_ED_DbFiles tree;
  for (const s_FINDDATA& entry : FindFiles((start + pattern).c_str())) {
    // Skips "." and ".." with all other names that begin with a dot. Linked folders are not
    // entered, so a link to a folder above can't make the recursion endless.
    if (entry.name[0] == '.' || entry.attributes & FILE_LINKED_FOLDER) continue;
    const std::string path = start + entry.name;
    if (entry.attributes & FILE_FOLDER) {
      // Folders come from the same search, so `pattern` must match their names too, while
      // `extension` picks the files. Folders without a matching file anywhere below are dropped.
      t_ED_DbFiles inside = ED_DB_ScanFolder(path.c_str(), pattern, extension);
      if (!inside.empty()) Insert(&tree, {entry.name, true, false, std::move(inside)});
    } else if (EndsWith(entry.name, extension)) {
      Insert(&tree, File(entry.name, path));
    }
  }
  return tree;
}

bool ED_DB_SaveTreeState(const char* file, const t_ED_DbFiles& tree) {
  std::string text;
  WriteLines(tree, 0, &text);
  return fwriteall_safe(file, text.data(), text.size());
}

bool ED_DB_LoadTreeState(const char* file, t_ED_DbFiles* out) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(file, &bytes)) return false;
  // Read into a local tree, so that `out` is unchanged when a line is refused.
  t_ED_DbFiles tree;
  std::vector<t_ED_DbFiles*> levels{&tree};
  for (auto start = bytes.begin(); start != bytes.end();) {
    const auto end = std::find(start, bytes.end(), '\n');
    std::string line(start, end);
    // The indent is for human readers; nesting follows from <begin> and <end> alone.
    line.erase(0, line.find_first_not_of(" \t"));
    if (line.ends_with('\r')) line.pop_back();
    if (!ReadLine(line, &levels)) return false;
    start = end == bytes.end() ? end : end + 1;
  }
  *out = std::move(tree);
  return true;
}
