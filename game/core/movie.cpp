/*
 * Plays one full-screen movie at a time, with subtitles from a .bst file beside it when the option
 * is on. The video pointer is the state that all methods test: while it is set, Tick moves the
 * subtitles on and looks for the end or a skip key, and Render draws the picture first and the
 * subtitles over it. Play silences the sound players and Stop lets them play again, so each movie
 * that opened has to come to Stop; Tick sees to that when it ends.
 */
#include "game/core/movie.h"

#include "base/clock.h"
#include "engine/core/loader.h"
#include "engine/core/text_helpers.h"
#include "engine/input/input.h"
#include "engine/render/movies.h"
#include "engine/sound/players.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"

c_GM_BinkMovie GM_movie;

bool c_GM_BinkMovie::Play(const char* file) {
  COM_LDR_Kill();
  // The movie before it ends first, even if the new one then fails to open; otherwise its video
  // and subtitles would be lost when the pointers are overwritten.
  Stop();
  if (!file || !*file || GNT_game.dedicated) return false;  // nobody sits there
  video = COM_Video_Init(file);
  if (!video) return false;
  // The sound is touched only once the video is open, so the early returns above leave no players
  // silenced. Stop undoes both muting and pausing with the same call.
  GNT_game.IsMultiplayer() ? COM_SndExt_MutePlayers() : COM_SndExt_PausePlayers();
  if (!OPT_IsOn("opt.gen.subtitles")) return true;
  // The extension is cut inside the buffer, which does not change the string's own length. Reading
  // it again through c_str() stops at the new end, so "intro.bik" becomes "intro.bst".
  std::string texts = file;
  COM_TXT_CutFilenameExtension(texts.data());
  subtitles = COM_VideoBST_Init((std::string(texts.c_str()) + ".bst").c_str());
  return true;
}

bool c_GM_BinkMovie::Tick(float real_dt) {
  if (!video) return false;
  if (subtitles) COM_VideoBST_TimeStep(subtitles, real_dt);
  bool ends = COM_Video_IsFinished(video);
  // The loop goes through all three keys even after a hit, so that two pressed in the same frame
  // are both cleared.
  for (const u32 key : {KEY_ESCAPE, KEY_ENTER, KEY_SPACE}) {
    if (!INP_GetKeyJustPressed(key)) continue;
    INP_ClearKey(key);  // it skips the movie and does nothing else
    ends = true;
    skipped_at = clk::Now();
  }
  // Stop runs before the return, so IsPlaying is already false when the caller learns of the end.
  if (ends) Stop();
  return !ends;
}

// Zero means that no movie has been skipped yet. One that ends by itself leaves the time alone, so
// only a key starts this half second.
bool c_GM_BinkMovie::WasJustSkipped() const { return skipped_at && clk::Now() - skipped_at < clk::SECOND / 2; }

bool c_GM_BinkMovie::Render() {
  if (!video) return false;
  COM_Video_DoRender(video);
  if (subtitles) COM_VideoBST_Render(subtitles);
  return true;
}

// Without an open movie this does nothing, so a second call neither releases twice nor starts
// sound players that somebody else has paused.
void c_GM_BinkMovie::Stop() {
  if (!video) return;
  COM_Video_Release(video);
  video = nullptr;
  COM_SndExt_PlayPlayers();
  if (subtitles) COM_VideoBST_Release(subtitles);
  subtitles = nullptr;
}

void GAM_PlayBinkMovie(const char* file) { GM_movie.Play(file); }
bool GAM_BinkMovie_IsPlayed() { return GM_movie.IsPlaying(); }
