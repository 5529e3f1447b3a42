// Measures the frame rate all over a level's ground, and shows it as wedges in the world and as a report.
#include <algorithm>
#include <cmath>

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/core/messages.h"
#include "engine/core/profiler.h"
#include "engine/desktop/system.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/ai/navigation/array.h"
#include "game/characters/camera/camera.h"
#include "game/core/dialog.h"
#include "game/core/level_folder.h"
#include "game/core/spans.h"
#include "game/core/view_modes.h"
#include "game/frame/developer/testers.h"
#include "game/frame/frame.h"

// The settings together with the last finished measurement, from which the report, the wedges and
// the file are made. A run gathers its points in `work`, and they arrive here only in Finish.
s_GAM_FpsTest GAM_fps_test;

namespace {

s_GAM_FpsTest& test = GAM_fps_test;

constexpr u32 FILE_VERSION = 4;
// A stored point is three floats of position and six rates, 9 * 4 = 36 bytes. POINT_SIZE must
// change along with PointLayout.
constexpr size_t COMPUTER_SIZE = 256, POINT_SIZE = 36;
constexpr size_t HEADINGS = 6;
// A sixth of a full turn in radians, so that HEADINGS steps close the circle.
constexpr float HEADING_STEP = 1.0471976f;

// ---- the file ----

std::string FilePath() { return FMT_Text("%s\\fpstester.dat", GAM_GetLevelSubDir()); }

// Writer and reader go through this same template, which keeps the order of the fields equal in
// Save and GAM_FPSTEST_Load. Changing the layout needs a new FILE_VERSION, or older files would be
// read with shifted fields.
template <class IO>
void HeadLayout(IO& io, s_GAM_FpsTest& t) {
  s_W_Time& d = t.date;
  for (u32* const word : {&d.year, &d.month, &d.day, &d.hour, &d.minute, &d.second, &d.ms, &t.duration})
    io.Value(*word);
  io.Text(t.computer, COMPUTER_SIZE);
  for (float* const setting : {&t.step, &t.value, &t.critical, &t.ok, &t.optimal}) io.Value(*setting);
}

template <class IO>
void PointLayout(IO& io, s_GAM_FpsPoint& point) {
  io.Value(point.position);
  for (float& fps : point.fps) io.Value(fps);
}

// Histogram turns each rate into an array index, so a negative or non-finite one from a file must
// not get through.
bool IsSound(const s_GAM_FpsPoint& point) {
  return IsFinite(point.position) &&
         std::ranges::all_of(point.fps, [](float fps) { return IsFinite(fps) && fps >= 0; });
}

void Save() {
  s_ByteWriter out;
  out.U32(FILE_VERSION);
  HeadLayout(out, test);
  out.U32(static_cast<u32>(test.points.size()));
  for (s_GAM_FpsPoint& point : test.points) PointLayout(out, point);
  const std::string path = FilePath();
  COM_CreateDirForFile(path.c_str());
  if (!fwriteall_safe(path.c_str(), out.bytes.data(), out.bytes.size())) COM_message("%s cannot be written", path);
}

// ---- measuring ----

// Eye points over each polygon of the AI's ground.
std::vector<std::vector<c_Vector3>> MakeGrid() {
  constexpr float EYE_HEIGHT = 1.5f;
  // Without an AI array the grid is empty, and so nothing is measured.
  std::vector<std::vector<c_Vector3>> grid(AIGA_StaticArray ? AIGA_StaticArray->GetPolygonCount() : 0);
  for (u32 i = 0; i < grid.size(); i++) {
    const s_GM_AiArrayPoly* const polygon = AIGA_StaticArray->GetPolygon(i);
    s_bound box;
    c_GM_AiArray::GetPolygonBounds(polygon, &box);
    // Starts on a multiple of the step, so that all polygons share one raster: with min_x 12.3 and
    // step 5 the first x is 10. Places in the box but off the polygon are dropped by the height
    // test. The step must be above zero for the loops to end.
    for (float x = box.min_x - std::fmod(box.min_x, test.step); x < box.max_x; x += test.step)
      for (float y = box.min_y - std::fmod(box.min_y, test.step), z = 0; y < box.max_y; y += test.step)
        if (c_GM_AiArray::GetHeightAt({x, y, 0}, polygon, &z)) grid[i].push_back({x, y, z + EYE_HEIGHT});
  }
  return grid;
}

// One stretch for each frame of the program, which goes on meanwhile: its user sees how far it is and may end it.
struct s_Measuring {
  std::vector<s_GAM_FpsPoint> points;  // none: nothing is measured
  // Counts views over both passes, so it runs up to twice the number of points times HEADINGS.
  size_t done = 0;
  u32 start = 0;
  i32 view = GAM_VIEW_FREE;  // of the game before
};
GM_OfLevel<s_Measuring, GM_NotSaved<"for developers">> work;

void RunFrames(int count) {
  while (count--) GAM_DoTick(true, nullptr);
}

// Turns the free camera to one heading and runs 14 whole frames before it returns. The first four
// are not timed, so the change of view stays out of the result. Ten frames in 0.5 seconds give 20;
// the shortest time rules out a division by zero and caps the rate at 10000.
float MeasureView(const c_Vector3& eye, size_t heading) {
  constexpr int SETTLING_FRAMES = 4, TIMED_FRAMES = 10, TIMER = 1;
  constexpr float SHORTEST_TIME = 0.001f;
  GAM_free_camera.position = eye;
  GAM_free_camera.pitch = 0;
  GAM_free_camera.yaw = static_cast<float>(heading) * HEADING_STEP;
  RunFrames(SETTLING_FRAMES);
  COM_TIMING_Begin(TIMER);
  RunFrames(TIMED_FRAMES);
  return TIMED_FRAMES / std::max(COM_TIMING_End(TIMER), SHORTEST_TIME);
}

std::string DescribeComputer() {
  char name[200];
  const char *device = "", *system = "";
  I3D_driver->DeviceTexts(&device, &system);
  // Cut to 255 characters, one less than the size HeadLayout gives the text in the file.
  return FMT_Text("%s (%dx%d %s on %s)", GetComputerNameA(name, sizeof name) ? name : "Error get name",
                  I3D_driver->ScreenWidth(), I3D_driver->ScreenHeight(), device, system)
      .substr(0, COMPUTER_SIZE - 1);
}

void Begin() {
  test.points.clear();
  work.BeginAnew();
  for (const std::vector<c_Vector3>& eyes : MakeGrid())
    for (const c_Vector3& eye : eyes) work.points.push_back({eye});
  work.start = W_GetTime();
  // The old view is noted before the switch, for Finish or GAM_FPSTEST_Stop to restore. With no
  // points the view is left alone, since neither of them would then run to put it back.
  work.view = GAM_options.GetViewMode();
  if (!work.points.empty()) GAM_options.SetViewMode(GAM_VIEW_FREE);
}

void Finish() {
  test.points = std::move(work.points);
  test.duration = W_GetTime() - work.start;
  GAM_options.SetViewMode(work.view);
  // Resets the start time and the view as well, so both have to be used before this. From here on
  // GAM_FPSTEST_IsRunning is false.
  work.BeginAnew();
  W_GetLocalTime(&test.date);
  test.computer = DescribeComputer();
  Save();
}

// ---- dialogs ----

enum : int { BOX_VISIBLE = 1049, BUTTON_MEASURE = 1465, BUTTON_KEEP = 1466, BUTTON_SHOW = 1467, EDIT_REPORT = 1468 };
constexpr std::pair<int, float s_GAM_FpsTest::*> FIELDS[] = {{1122, &s_GAM_FpsTest::step},
                                                             {1126, &s_GAM_FpsTest::value},
                                                             {1123, &s_GAM_FpsTest::critical},
                                                             {1124, &s_GAM_FpsTest::ok},
                                                             {1125, &s_GAM_FpsTest::optimal}};

bool TakeSettings(s_WND* dialog) {
  constexpr float SMALLEST_STEP = 0.1f;
  // Everything is read into a scratch copy first, so refused values leave the current settings
  // untouched.
  s_GAM_FpsTest typed;
  for (const auto& [id, field] : FIELDS) FMT_ReadFloat(GAM_DialogText(dialog, id).c_str(), &(typed.*field));
  if (typed.step < SMALLEST_STEP) typed.step = s_GAM_FpsTest().step;
  if (typed.critical > typed.ok) {
    COM_message("fps values: critical > ok");
    return false;
  }
  if (typed.optimal < typed.ok) {
    COM_message("fps values: ok > optimal");
    return false;
  }
  for (const auto& [id, field] : FIELDS) test.*field = typed.*field;
  test.visible = IsDlgButtonChecked(dialog, BOX_VISIBLE);
  return true;
}

// Ends with its button.
iptr SettingsProc(s_WND* dialog, u32 message, uptr w, iptr) {
  if (message == WM_INITDIALOG) {
    for (const auto& [id, field] : FIELDS) SetDlgItemText(dialog, id, FMT_Text("%2.1f", test.*field).c_str());
    CheckDlgButton(dialog, BOX_VISIBLE, test.visible);
    SetFocus(GetDlgItem(dialog, BUTTON_MEASURE));
  }
  const int button = GAM_Clicked(message, w);
  const bool takes = button == BUTTON_MEASURE || button == BUTTON_KEEP;
  // Measure and keep close the dialog only if the settings are accepted. Show and cancel close it
  // at once, and what was typed is lost.
  if (takes ? TakeSettings(dialog) : button == BUTTON_SHOW || button == IDCANCEL) EndDialog(dialog, button);
  return 0;
}

iptr ReportProc(s_WND* dialog, u32 message, uptr w, iptr) {
  if (message == WM_INITDIALOG) {
    SetDlgItemText(dialog, EDIT_REPORT, GAM_FPSTEST_Report().c_str());
    SetFocus(GetDlgItem(dialog, BUTTON_SHOW));
  }
  if (const int button = GAM_Clicked(message, w); button == BUTTON_SHOW || button == IDCANCEL) EndDialog(dialog, 0);
  return 0;
}

std::string Histogram() {
  constexpr size_t LAST = 14, WIDTH = 10;
  size_t bins[LAST + 1] = {};
  // 37 falls into bin 3, for 30 to 40; everything from 140 up is gathered in bin 14.
  for (const s_GAM_FpsPoint& point : test.points)
    for (const float fps : point.fps) bins[static_cast<size_t>(std::min<float>(fps / WIDTH, LAST))]++;
  // Divides by the number of rates, so there must be points; GAM_FPSTEST_Report returns early when
  // there are none.
  const auto percent = [&](size_t bin) { return bins[bin] * 100 / (test.points.size() * HEADINGS); };
  std::string text;
  for (size_t bin = 0; bin < LAST; bin++) {
    // Whole-number division makes 1 of 600 rates 0 percent, which is shown as "<1" to tell it from
    // an empty bin.
    const std::string share = bins[bin] && !percent(bin) ? "<1" : FMT_Text("%d", percent(bin));
    text += FMT_Text("%d-%dfps: %s%%\n", bin * WIDTH, (bin + 1) * WIDTH, share);
  }
  return text + FMT_Text("%d and more: %d%%\n", LAST * WIDTH, percent(LAST));
}

// Share of the full width: the further a rate is from "ok", the wider its wedge.
float WedgeWidth(float fps) {
  // With critical 20, ok 30 and optimal 60, a rate of 20 or less gives 1, 25 gives 0.75, and just
  // under 30 comes near 0.5. Upwards, 30 gives 0.5, 45 gives 0.75, and 60 or more gives 1.
  if (fps < test.ok) return 1 - std::max(Ratio(fps - test.critical, test.ok - test.critical, 0), 0.0f) / 2;
  return (std::min(Ratio(fps - test.ok, test.optimal - test.ok, 1), 1.0f) + 1) / 2;
}

}  // namespace

void GAM_FPS_Tester() {
  const iptr button = GAM_RunDialog("IDD_GAM_FPSTEST", SettingsProc);
  if (button == BUTTON_MEASURE) Begin();
  // A measurement with points goes on in GAM_FPSTEST_Tick, which shows the report at its end.
  // Without points it is shown right away and says that there is no result.
  if (button == BUTTON_SHOW || (button == BUTTON_MEASURE && work.points.empty()))
    GAM_RunDialog("IDD_GAM_FPSRESULT", ReportProc);
}

bool GAM_FPSTEST_IsRunning() { return !work.points.empty(); }

// The tester goes there and back again and keeps the better value: a hitch of the machine seldom comes twice at one
// place.
void GAM_FPSTEST_Tick() {
  if (!GAM_FPSTEST_IsRunning()) return;
  const size_t views = work.points.size() * HEADINGS;
  // Two points have 12 views: done 0 to 11 takes views 0 to 11, then 12 to 23 takes 11 back down
  // to 0.
  const size_t view = work.done < views ? work.done : 2 * views - 1 - work.done;
  s_GAM_FpsPoint& point = work.points[view / HEADINGS];
  const float fps = MeasureView(point.position, view % HEADINGS);
  // `point` refers into work.points, which is empty in that case, so it must not be touched before
  // this check.
  if (!GAM_FPSTEST_IsRunning()) return;  // the level has ended in one of its frames
  point.fps[view % HEADINGS] = std::max(point.fps[view % HEADINGS], fps);
  OSI_Set("Measuring frame rates: %d%%, Esc ends it", ++work.done * 100 / (2 * views));
  if (work.done < 2 * views) return;
  Finish();
  GAM_RunDialog("IDD_GAM_FPSRESULT", ReportProc);
}

void GAM_FPSTEST_Stop() {
  if (!GAM_FPSTEST_IsRunning()) return;
  GAM_options.SetViewMode(work.view);
  work.BeginAnew();
  // Begin has cleared the earlier results, so they are fetched from the file again. The settings
  // go back to the stored ones too, or to the defaults if the file cannot be used.
  GAM_FPSTEST_Load();
  OSI_Set("The frame rates were not measured to the end");
}

bool GAM_FPSTEST_Load() {
  // Cleared first, so any failure below leaves defaults and no points. The file is read into
  // `stored` and moved over only once the whole of it has proved sound.
  test = {};
  std::vector<u8> bytes;
  if (!FS_ReadAll(FilePath().c_str(), &bytes)) return false;
  s_ByteReader in(bytes);
  if (in.U32() != FILE_VERSION) return false;
  s_GAM_FpsTest stored;
  HeadLayout(in, stored);
  stored.points.resize(in.Count(POINT_SIZE));
  for (s_GAM_FpsPoint& point : stored.points) PointLayout(in, point);
  if (in.failed || !std::ranges::all_of(stored.points, IsSound)) return false;
  test = std::move(stored);
  test.visible = false;  // until somebody wants to see them in this game
  return true;
}

std::string GAM_FPSTEST_Report() {
  if (test.points.empty()) return "No result calculated";
  struct s_Extreme {
    float fps;
    c_Vector3 at;
    std::string Text() const { return FMT_Text("%2.1f at %2.1f,%2.1f,%2.1f", fps, at.x, at.y, at.z); }
  };
  // Both extremes begin with the first rate; the strict comparisons below keep the earliest place
  // when rates are equal.
  s_Extreme lowest = {test.points[0].fps[0], test.points[0].position}, highest = lowest;
  double sum = 0;
  for (const s_GAM_FpsPoint& point : test.points) {
    for (const float fps : point.fps) {
      sum += fps;
      if (fps < lowest.fps) lowest = {fps, point.position};
      if (fps > highest.fps) highest = {fps, point.position};
    }
  }
  const s_W_Time& d = test.date;
  // The duration is in milliseconds: 3725000 becomes 3725 seconds and is printed as 1:02:05.
  const u32 seconds = test.duration / 1000;
  return FMT_Text(
      "Data generated: %d-%02d-%02d %d:%02d:%02d\nGeneration time: %d:%02d:%02d\nGeneration computer: %s\n\n"
      "Average fps: %2.2f\nLowest fps: %s\nHighest fps: %s\n\nFps curve:\n%s",
      d.year, d.month, d.day, d.hour, d.minute, d.second, seconds / 3600, seconds / 60 % 60, seconds % 60,
      test.computer, sum / static_cast<double>(test.points.size() * HEADINGS), lowest.Text(), highest.Text(),
      Histogram());
}

void GAM_FPSTEST_DrawWedges() {
  constexpr u32 RED = 0xFFFF0000, GREEN = 0xFF00FF00;
  constexpr size_t BATCH = 1987;  // vertices
  if (!test.visible || test.points.empty()) return;
  std::vector<s_I3D_VtxW> lines;
  const auto flush = [&] {
    I3D_driver->Draw(lines.data(), static_cast<u32>(lines.size() / 2), I3D_FMT_WORLD, I3D_LINES, 0, I3D_MODE_PLAIN);
    lines.clear();
  };
  I3D_driver->SetWorld(nullptr);
  for (const s_GAM_FpsPoint& point : test.points) {
    // Each point adds 24 vertices, two lines for each of six headings, and is never split between
    // batches. A batch is therefore drawn once it holds 1992.
    if (lines.size() > BATCH) flush();
    for (size_t heading = 0; heading < HEADINGS; heading++) {
      const u32 colour = point.fps[heading] < test.ok ? RED : GREEN;
      for (const float side : {-0.5f, 0.5f}) {
        // The width spreads evenly to both sides of the heading: 1 gives 30 degrees each way, so
        // that full neighbours touch, and 0.5 gives 15.
        const float angle = (static_cast<float>(heading) + side * WedgeWidth(point.fps[heading])) * HEADING_STEP;
        lines.push_back({point.position, colour});
        lines.push_back({point.position + c_Vector3{-std::sin(angle), std::cos(angle), 0}, colour});
      }
    }
  }
  // Draws the rest, which holds at least the last point's lines because the check comes before a
  // point is added.
  flush();
}
