// The animation editor's list of animations and their events files.
#include <algorithm>
#include <numeric>
#include <utility>

#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/desktop/controls.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/skeleton/animation_file.h"
#include "game/editor/dialogs/file_dialogs.h"
#include "game/editor_tools/animation_editor/editor.h"
#include "game/editor_tools/tool_windows.h"

namespace {

// Keeps the loaded animations, decides which one is selected, and reads and writes the events file
// beside each. Adding by hand or in bulk and removing end in ED_ANIMED_ChooseAnim, which saves the
// animation being left, selects the new one and refills the window's lists. The state is shared
// through ED_animed: its vector owns the records, while the selected pointer and the list rows
// only point at them. So the selection has to move away before a record is erased, and the list
// has to be filled again afterwards.
constexpr size_t MOST_ANIMS = 1024;
constexpr float EARLIEST_EVENT = 0.001f, TIME_OF_EARLIER_ONES = 0.1f;

std::string EventsFile(const std::string& animation) { return ED_WithExtension(animation, ".sto"); }

// Stored with the events, it shows whether the animation was made anew since.
u32 ByteSum(const std::string& path) {
  std::vector<u8> bytes;
  // An unreadable file counts as 0, as an empty one does. The sum wraps at 32 bits; the bytes 1, 2
  // and 255 give 258.
  return FS_ReadAll(path.c_str(), &bytes) ? std::accumulate(bytes.begin(), bytes.end(), 0u) : 0;
}

// A failure leaves the record as it was.
bool ED_ANIMED_LoadAnim(s_ED_AnimEdAnim* out, const std::string& path) {
  // All is read into a local record and moved out at the end, so the path may belong to the very
  // record that is replaced, as when a listed animation is read again. Such a reading also puts
  // changed back to false and selected_event to 0.
  s_ED_AnimEdAnim anim;
  anim.path = path;
  anim.stream.reset(SKE_LoadAnimData(path.c_str()));
  const s_ske_animdata* const data = anim.stream ? anim.stream->data : nullptr;
  if (!data || !data->frame_count || !(data->frame_rate > 0)) return false;
  // 31 frames at 30 per second give a length of 1.033 seconds, but a last frame at 1.0. Looped
  // playing wraps at the length; the slider, typed times and unlooped playing end at the last
  // frame.
  anim.length = data->frame_count / data->frame_rate;
  anim.last_frame_time = (data->frame_count - 1) / data->frame_rate;

  const std::string file = EventsFile(path);
  const bool fits = anim.table.LoadEvents(file.c_str()) == ByteSum(path);
  // The negated comparison also catches a time that is not a number. A time of 0.0005 becomes 0.1
  // in memory only: changed stays false, so the file keeps its value until something else causes a
  // save.
  for (s_ED_AnmEvent& event : anim.table.events)
    if (!(event.time >= EARLIEST_EVENT)) event.time = TIME_OF_EARLIER_ONES;
  // A star marks an animation without an events file, an exclamation mark one whose stored sum
  // differs from that of the present animation. The text is also the list's sort key.
  anim.text = FMT_Text("%s [%d]%s%s", ED_FileNameOf(path), anim.table.events.size(),
                       BF_FileExist(file.c_str()) ? "" : " *", fits ? "" : " !");
  COM_TXT_ConvertToSmallCaseString(anim.text.data());
  *out = std::move(anim);
  return true;
}

void ShowInformation(const s_ED_AnimEdAnim* anim) {
  s_WND* const list = GetDlgItem(ED_animed.window, ANIMED_ID_INFO);
  LST_Clear(list);
  SetDlgItemText(ED_animed.window, ANIMED_ID_PATH, anim ? anim->path.c_str() : "");
  if (!anim) return;
  LST_Add(list, FMT_Text("length: %2.2f sec", anim->length).c_str());
  LST_Add(list, FMT_Text("frames: %d", anim->stream->data->frame_count).c_str());
  LST_Add(list, FMT_Text("fps: %2.2f", anim->stream->data->frame_rate).c_str());
}

void FillLists() {
  // Sorting moves the owning pointers and not the records, so the selected pointer stays valid.
  std::ranges::stable_sort(ED_animed.anims, {}, &s_ED_AnimEdAnim::text);
  s_WND* const list = GetDlgItem(ED_animed.window, ANIMED_ID_ANIMS);
  LST_Clear(list);
  for (const auto& anim : ED_animed.anims) {
    const int row = LST_Add(list, anim->text.c_str(), reinterpret_cast<iptr>(anim.get()));
    if (anim.get() == ED_animed.selected) LST_SetSel(list, row);
  }
  ShowInformation(ED_animed.selected);
  ED_ANIMED_FillEventList();
}

}  // namespace

s_ED_AnimEdAnim* ED_ANIMED_AddAnim(const std::string& given) {
  std::string path;  // choosers and searches spell the same file differently
  if (ED_animed.anims.size() >= MOST_ANIMS || !FS_Normalize(given.c_str(), FS_READ, &path)) return nullptr;
  for (const auto& anim : ED_animed.anims)
    if (COM_TXT_strings_same(anim->path.c_str(), path.c_str())) return anim.get();
  auto anim = std::make_unique<s_ED_AnimEdAnim>();
  return ED_ANIMED_LoadAnim(anim.get(), path) ? ED_animed.anims.emplace_back(std::move(anim)).get() : nullptr;
}

void ED_ANIMED_AddChosenAnims() {
  if (ED_animed.anims.size() >= MOST_ANIMS) return COM_message("Stgs limit nr reached");
  s_ED_AnimEdAnim* first = nullptr;
  for (const std::string& path : ED_ANIM_ChooseStgFile())
    if (s_ED_AnimEdAnim* const added = ED_ANIMED_AddAnim(path); !first) first = added;
  if (first) ED_ANIMED_ChooseAnim(first);
}

void ED_ANIMED_AddAllAnims() {
  s_BF_FindFile find;
  for (const char* path = BF_FindFirstFile("g\\anims\\*.stg", 1, &find); path; path = BF_FindNextFile(&find))
    ED_ANIMED_AddAnim(path);
  BF_FindFileStop(&find);
  // New records stand at the end until FillLists sorts them, so the one that will head the list is
  // looked up by its text.
  if (!ED_animed.anims.empty())
    ED_ANIMED_ChooseAnim(std::ranges::min_element(ED_animed.anims, {}, &s_ED_AnimEdAnim::text)->get());
}

void ED_ANIMED_ChooseAnim(s_ED_AnimEdAnim* anim) {
  // Has to come before the exchange, because the saving works on whichever animation is selected.
  ED_ANIMED_SaveEvents();
  s_ED_AnimEdAnim* const previous = std::exchange(ED_animed.selected, anim);
  if (previous != anim) {
    // An animation that is read again shows what was saved; events that could not be saved are kept.
    if (previous && !previous->changed) ED_ANIMED_LoadAnim(previous, previous->path);
    // Renewed only when the selection really changes. Choosing the same animation again keeps the
    // older copy, which ED_ANIMED_RevertEvents writes back.
    ED_animed.sto_copy.clear();
    if (anim) FS_ReadAll(EventsFile(anim->path).c_str(), &ED_animed.sto_copy);
  }
  FillLists();
}

void ED_ANIMED_RemoveAnim() {
  auto& anims = ED_animed.anims;
  const auto place = std::ranges::find(anims, ED_animed.selected, &std::unique_ptr<s_ED_AnimEdAnim>::get);
  if (place == anims.end()) return;
  ED_ANIMED_SaveEvents();
  // Cleared before the erase, or ED_ANIMED_ChooseAnim would take the freed record for the previous
  // animation and read it. Its successor is chosen next, or the new last one if the removed one
  // stood at the end.
  ED_animed.selected = nullptr;
  const auto next = anims.erase(place);
  ED_ANIMED_ChooseAnim(anims.empty() ? nullptr : next == anims.end() ? anims.back().get() : next->get());
}

void ED_ANIMED_RemoveAllAnims() {
  ED_ANIMED_ChooseAnim(nullptr);
  ED_animed.anims.clear();
  // Choosing null has filled the list with rows that point at the records just cleared, so it is
  // filled once more, now empty.
  FillLists();
}

void ED_ANIMED_SaveEvents() {
  s_ED_AnimEdAnim* const anim = ED_animed.selected;
  if (!anim || !anim->changed) return;
  const std::string file = EventsFile(anim->path);
  if (anim->table.events.empty() && !BF_FileExist(file.c_str())) return;
  FS_SetWritable(file.c_str());
  ED_animed.wrote_events = true;
  // A failed write leaves changed set, so the next save tries again and ED_ANIMED_ChooseAnim does
  // not read the old file over the events.
  anim->changed = !anim->table.SaveEvents(file.c_str(), ByteSum(anim->path));
}

void ED_ANIMED_RevertEvents() {
  s_ED_AnimEdAnim* const anim = ED_animed.selected;
  if (!anim || ED_animed.sto_copy.empty()) return;
  const std::string file = EventsFile(anim->path);
  if (!ED_WriteFile(file, ED_animed.sto_copy)) return COM_message("Cannot save %s", file);
  ED_ANIMED_LoadAnim(anim, anim->path);
  FillLists();
}

void ED_ANIMED_RestoreShippedEvents() {
  s_ED_AnimEdAnim* const anim = ED_animed.selected;
  if (!anim) return;
  const std::string file = EventsFile(anim->path);
  if (FS_Find(file.c_str()) != FS_OWN) return COM_message("%s has the game's own events", ED_FileNameOf(anim->path));
  if (!COM_question("Go back to the game's own events of %s? All of yours are lost, also earlier ones.",
                    ED_FileNameOf(anim->path)))
    return;
  FS_SetWritable(file.c_str());
  if (!FS_Delete(file.c_str())) return COM_message("Cannot delete %s", file);
  ED_animed.wrote_events = true;
  ED_ANIMED_LoadAnim(anim, anim->path);
  FillLists();
}

float ED_ANIMED_LastFrameTime() { return ED_animed.selected ? ED_animed.selected->last_frame_time : 1; }
