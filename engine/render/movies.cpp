// A movie is a text of lines "seconds picture", its subtitles one of lines "start end text" beside it.
#include "engine/render/movies.h"

#include <string>
#include <vector>

#include "base/clock.h"
#include "base/format.h"
#include "engine/core/log.h"
#include "engine/core/utf8.h"
#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/screen_picture.h"
#include "engine/render/text_lines.h"

// Plays a movie as a row of pictures and draws subtitles over the screen, both read from text
// files through ReadLines and TakeNumber. A movie loads its textures through the driver up front
// and picks its picture by the clock. Subtitles keep a time of their own, which moves only when
// COM_VideoBST_TimeStep is called. Each Init hands out an object that its Release must free, and
// the other calls accept null.
struct s_VIDEO {
  struct s_Scene {
    // Counted from the movie's start, not the scene's: scenes of 2 and 3 seconds end at 2 and 5.
    float end;
    I3D_TEX picture;
  };
  std::vector<s_Scene> scenes;
  u64 started = 0;
  float Time() const { return static_cast<float>(static_cast<double>(clk::Now() - started) * 1e-9); }
};

struct s_BST {
  struct s_Line {
    float start, end;
    std::u16string text;
  };
  std::vector<s_Line> lines;
  float time = 0;
};

namespace {

std::vector<std::string> ReadLines(const char* file) {
  std::vector<u8> bytes;
  std::vector<std::string> lines(1);
  // A file that can't be read gives no lines, just like an empty one.
  if (!file || !FS_ReadAll(file, &bytes)) return {};
  for (u8 byte : bytes) {
    if (byte == '\n')
      lines.emplace_back();
    else if (byte != '\r')
      lines.back() += static_cast<char>(byte);
  }
  std::erase_if(lines, [](const std::string& l) { return l.empty() || l[0] == ';'; });
  return lines;
}

// Takes the number that the line begins with; false when there is none.
bool TakeNumber(std::string* line, float* out) {
  // The number must be followed by a space: "3 a b" gives 3 and leaves "a b", while "3" alone
  // fails.
  const size_t end = line->find(' ');
  if (end == std::string::npos || !FMT_ReadFloat(line->substr(0, end).c_str(), out)) return false;
  line->erase(0, line->find_first_not_of(' ', end));
  return true;
}

}  // namespace

s_VIDEO* COM_Video_Init(const char* file) {
  if (!I3D_driver) return nullptr;
  s_VIDEO movie;
  float end = 0;
  for (std::string& line : ReadLines(file)) {
    float seconds;
    // Written as a negation so that a NaN is refused too.
    if (!TakeNumber(&line, &seconds) || !(seconds > 0 && seconds < 3600)) {
      LG(LOG_ERROR, "Movie '%s': '%s' is no line of seconds and picture", file, line);
      // The scenes hold bare handles, so the textures loaded so far must be given back by hand.
      for (const s_VIDEO::s_Scene& s : movie.scenes) I3D_driver->ReleaseTexture(s.picture);
      return nullptr;
    }
    end += seconds;
    movie.scenes.push_back({end, I3D_driver->LoadTexture(line.c_str())});
  }
  // The other functions rely on there being at least one scene.
  if (movie.scenes.empty()) return nullptr;
  // Taken after loading, which would otherwise eat into the first scene.
  movie.started = clk::Now();
  return new s_VIDEO(std::move(movie));
}

bool COM_Video_IsFinished(s_VIDEO* v) { return !v || v->Time() >= v->scenes.back().end; }

void COM_Video_DoRender(s_VIDEO* v) {
  if (!v || !I3D_driver) return;
  const float time = v->Time();
  // Stops at the last scene, whose picture stays once the time is over.
  size_t now = 0;
  while (now + 1 < v->scenes.size() && time >= v->scenes[now].end) now++;
  REN_DrawFillingPicture(v->scenes[now].picture);
}

void COM_Video_Release(s_VIDEO* v) {
  if (!v) return;
  if (I3D_driver)
    for (const s_VIDEO::s_Scene& s : v->scenes) I3D_driver->ReleaseTexture(s.picture);
  delete v;
}

s_BST* COM_VideoBST_Init(const char* file) {
  s_BST subtitles;
  for (std::string& line : ReadLines(file)) {
    if (line.starts_with("BST")) return nullptr;  // the editor's export of placements has the same extension
    s_BST::s_Line l;
    if (TakeNumber(&line, &l.start) && TakeNumber(&line, &l.end)) {
      l.text = TXT_FromUtf8(line);
      subtitles.lines.push_back(l);
    } else {
      // Only this line is dropped, where a bad one ends a whole movie. If just the end is wrong,
      // the start is already cut from the text logged.
      LG(LOG_ERROR, "Subtitles '%s': '%s' lacks its start or end", file, line);
    }
  }
  return subtitles.lines.empty() ? nullptr : new s_BST(std::move(subtitles));
}

void COM_VideoBST_TimeStep(s_BST* s, float dt) {
  if (s && dt > 0) s->time += dt;
}

void COM_VideoBST_Render(s_BST* s) {
  if (!s || !I3D_driver) return;
  constexpr float ROW_HEIGHT = 23;
  const float w = static_cast<float>(I3D_driver->ScreenWidth()), h = static_cast<float>(I3D_driver->ScreenHeight());
  for (const s_BST::s_Line& l : s->lines) {
    if (s->time < l.start || s->time >= l.end) continue;
    float y = h * 0.88f;
    for (const std::u16string& row : REN_BreakText(l.text, 5, w * 0.95f)) {
      const float x = (w - I3D_driver->TextWidth(5, 1, row.c_str())) * 0.5f;
      // The shifted copy goes first, so that the white text lies over its shadow.
      I3D_driver->Text(x + 1, y + 1, 5, 1, 1, 0xC0000000, row.c_str());
      I3D_driver->Text(x, y, 5, 1, 1, 0xFFFFFFFF, row.c_str());
      y += ROW_HEIGHT;
    }
  }
}

void COM_VideoBST_Release(s_BST* s) { delete s; }
