// Loading screen, progress window and download display. Their state is always kept; they draw when a renderer exists.
#pragma once
#include <string>

#include "base/format.h"
#include "base/types.h"

void COM_INFW_Create();  // creating twice or releasing without a window is harmless
void COM_INFW_SetTextV(const char* fmt, const s_FMT_Arg* args, u32 count);
template <class... A>
void COM_INFW_SetText(const char* fmt, const A&... args) {  // without a window it only logs
  const s_FMT_Arg list[sizeof...(A) + 1] = {s_FMT_Arg(args)...};
  COM_INFW_SetTextV(fmt, list, sizeof...(A));
}
void COM_INFW_Release();

void COM_LDR_Begin(float start);                  // active, bar at start; again while active: restarts
void COM_LDR_StartPart(float weight, u32 steps);  // the next part of the bar
void COM_LDR_Update();                            // one step done, redraw
void COM_LDR_TimeStep(float dt);                  // every frame
void COM_LDR_Render();                            // draws and shows it at once
void COM_LDR_End();                               // finished
void COM_LDR_Kill();                              // aborted; both make it inactive at once
bool COM_LDR_IsActive();
void COM_LDR_Complete(float share);  // all is loaded: the bar goes this share of the rest of its way, 1 = to its end
void COM_LDR_SetTitle(const std::u16string& title);  // what is loaded, as a player knows it; until it has ended
void COM_LDR_ShowPicture(const char* file);          // until another one is shown; no file: stays
void COM_LDR_ShowLevelWallpaper(const char* level_data_folder);  // level.tga there

struct s_COM_LDR_Download {
  const char16_t* title = nullptr;
  const char* file = nullptr;
  u32 done = 0;
  u32 size = 0;
  u32 resumed = 0;
};
void COM_LDR_Download_Init();
void COM_LDR_Download_Release();
void COM_LDR_RenderDownload(const s_COM_LDR_Download* download);

struct s_COM_LDR_State {  // for tests and the command line
  bool active = false;
  float fraction = 0;
  float seconds = 0;  // how long it is up
  std::string wallpaper;
  std::u16string title;
  bool window = false;
  std::string window_text;
};
const s_COM_LDR_State& COM_LDR_GetState();
