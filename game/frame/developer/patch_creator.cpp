// Collects the files of a new version that differ from this game's into a folder of their own.
#include <algorithm>
#include <climits>
#include <filesystem>
#include <fstream>

#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "game/core/dialog.h"

namespace fs = std::filesystem;

namespace {

// Builds a patch folder by comparing the tree of a new version with the files the running game
// has. PatcherProc resolves the two roots and hands them to c_PatchCreator, whose Run first
// collects the files with their sizes, then checks them one by one and copies those that are new
// or changed. The counts of total, checked and copied files feed the progress in the dialog. The
// whole run takes place inside the handling of the button's message.
enum : int { EDIT_PATCH = 1057, TEXT_CURRENT = 1191, TEXT_FILES = 1192, EDIT_NEW = 1193, TEXT_BYTES = 1194 };

// Both roots usually lie beside the game's folder, so all files but the game's own go by their host paths.
class c_PatchCreator {
 public:
  c_PatchCreator(s_WND* progress, fs::path from, fs::path to)
      : dialog(progress), new_root(std::move(from)), patch_root(std::move(to)) {}

  void Run() {
    Collect("");
    // Collecting left shown_at near the total; without the reset, progress would stay silent until
    // the checked bytes had passed it.
    shown_at = 0;
    std::string failures;
    for (const s_File& file : files) {
      checked.Add(file.size);
      ShowNowAndThen(checked.bytes, file.path);
      if (IsUnchanged(file)) continue;
      // Failures are gathered and shown once at the end, so one bad file does not stop the rest.
      if (Copy(file))
        copied.Add(file.size);
      else
        failures += "\n" + file.path.string();
    }
    Show("Process completed");
    if (!failures.empty()) COM_message("The patch is incomplete. Not copied:%s", failures);
  }

 private:
  static constexpr size_t BLOCK = 1 << 20;
  struct s_File {
    fs::path path;  // from the root
    u64 size = 0;
  };
  struct s_Count {
    u64 files = 0, bytes = 0;
    void Add(u64 size) {
      files++;
      bytes += size;
    }
    double Megabytes() const { return static_cast<double>(bytes) / BLOCK; }
  };

  // Recurses with paths relative to new_root, so that one path serves for the new file, the game's
  // own and the patch. Folders whose name starts with a dot are passed over, and so are linked
  // ones, which could lead round in a circle.
  void Collect(const fs::path& folder) {
    std::error_code error;
    for (const fs::directory_entry& entry : fs::directory_iterator(new_root / folder, error)) {
      const fs::path name = entry.path().filename();
      if (entry.is_regular_file(error)) {
        files.push_back({folder / name, entry.file_size(error)});
        total.Add(files.back().size);
        ShowNowAndThen(total.bytes, "Searching files...");
      } else if (entry.is_directory(error) && !entry.is_symlink(error) && name.c_str()[0] != '.') {
        Collect(folder / name);
      }
    }
  }

  bool IsUnchanged(const s_File& file) {
    s_BF_File* const old = BF_FileOpen(file.path.c_str());
    std::ifstream fresh(new_root / file.path, std::ios::binary);
    // Contents are read only if the sizes match, and two empty files are equal without a read. A
    // file of 2.5 MB takes blocks of 1, 1 and 0.5 MB. A failed or short read counts as a
    // difference, so the file is copied.
    bool same = old && static_cast<u64>(BF_FileSize(old)) == file.size;
    for (u64 done = 0; same && done < file.size; done += BLOCK) {
      const u32 size = static_cast<u32>(std::min<u64>(BLOCK, file.size - done));
      same = fresh.read(new_block.data(), size) && BF_FileRead(old, old_block.data(), size) == size &&
             std::equal(new_block.begin(), new_block.begin() + size, old_block.begin());
    }
    BF_FileClose(old);
    return same;
  }

  bool Copy(const s_File& file) const {
    const fs::path target = patch_root / file.path;
    std::error_code error;
    // The result is not looked at: if the folder could not be made, the copy below fails and
    // reports it.
    fs::create_directories(target.parent_path(), error);
    return fs::copy_file(new_root / file.path, target, fs::copy_options::overwrite_existing, error);
  }

  void ShowNowAndThen(u64 bytes, const std::string& current) {
    constexpr u64 STEP = 300000;
    // With files of 100000 bytes the first display comes at 400000, since 300000 is not yet past
    // the step, and the next at 800000.
    if (bytes <= shown_at + STEP) return;
    shown_at = bytes;
    Show(current);
  }

  void Show(const std::string& current) const {
    const auto put = [&](int id, const std::string& text) { SetDlgItemText(dialog, id, text.c_str()); };
    put(TEXT_CURRENT, current);
    // While files are still being collected nothing has been checked, so just the totals are
    // shown.
    if (!checked.bytes) {
      put(TEXT_FILES, FMT_Text("files : %d", total.files));
      put(TEXT_BYTES, FMT_Text("MBs: %2.1f", total.Megabytes()));
      return;
    }
    put(TEXT_FILES,
        FMT_Text("copied / checked / total files :   %d / %d / %d", copied.files, checked.files, total.files));
    put(TEXT_BYTES, FMT_Text("copied / checked / total MB:   %2.1f / %2.1f / %2.1f", copied.Megabytes(),
                             checked.Megabytes(), total.Megabytes()));
  }

  s_WND* const dialog;
  const fs::path new_root, patch_root;
  std::vector<s_File> files;
  std::vector<char> new_block = std::vector<char>(BLOCK), old_block = std::vector<char>(BLOCK);
  s_Count total, checked, copied;
  u64 shown_at = 0;
};

// Writes *out only on success; otherwise the user has been told.
bool ResolveRoot(s_WND* dialog, int edit, u32 how, fs::path* out) {
  const std::string root = GAM_DialogText(dialog, edit);
  char host[PATH_MAX];
  if (!FS_Resolve(root.c_str(), FS_HOST | how, host, sizeof host)) {
    COM_message("The folder '%s' cannot be used", root);
    return false;
  }
  *out = host;
  return true;
}

iptr PatcherProc(s_WND* dialog, u32 message, uptr w, iptr) {
  if (message == WM_INITDIALOG) {
    SetDlgItemText(dialog, EDIT_NEW, "..\\new version");
    SetDlgItemText(dialog, EDIT_PATCH, "..\\patch");
  }
  const int button = GAM_Clicked(message, w);
  fs::path from, to;
  if (button == IDOK && ResolveRoot(dialog, EDIT_NEW, FS_READ, &from) && ResolveRoot(dialog, EDIT_PATCH, FS_WRITE, &to))
    c_PatchCreator(dialog, from, to).Run();
  if (button == IDCANCEL) EndDialog(dialog, 0);
  return 0;
}

}  // namespace

void GAM_PatchDataCreate() { GAM_RunDialog("IDD_PATCHER", PatcherProc); }
