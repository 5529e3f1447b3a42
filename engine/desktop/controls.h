// What the controls of a dialog hold and do. A null or foreign control is harmless: nothing happens, the answer is 0 or
// -1.
#pragma once

#include "engine/desktop/windows.h"

// List boxes and combo boxes. Rows are numbered from 0.
int LST_Add(s_WND* c, const char* text, iptr data = 0);  // the new row's index; sorted lists choose the place
int LST_Insert(s_WND* c, int at, const char* text, iptr data = 0);
int LST_Delete(s_WND* c, int i);  // rows left, -1: no such row
void LST_Clear(s_WND* c);
int LST_Count(s_WND* c);
int LST_Text(s_WND* c, int i, char* out, int size);
iptr LST_Data(s_WND* c, int i);
int LST_Sel(s_WND* c);  // single selection; -1 none
void LST_SetSel(s_WND* c, int i);
bool LST_IsMarked(s_WND* c, int i);  // multiple selection
void LST_Mark(s_WND* c, int i, bool on);
int LST_Caret(s_WND* c);
void LST_SetCaret(s_WND* c, int i);
int LST_Find(s_WND* c, const char* text);  // whole text without regard to case; -1 none
void LST_SetExtent(s_WND* c, int pixels);

void EDIT_Select(s_WND* c, int from, int to);  // 0, -1 = all
bool EDIT_IsDragged();                         // the hand still moves the number that a dialog hears of

// Track bars, up-downs and the frame bar.
void RNG_SetRange(s_WND* c, int lo, int hi);
int RNG_Pos(s_WND* c);
void RNG_SetPos(s_WND* c, int pos);

// The frame bar of the camera editor keeps marks besides; it is spoken to by messages.
struct s_FRAMEBAR_DRAG {
  i32 to = 0, spare = 0, from = 0;
};
struct s_FRAMEBAR_DRAGS {
  s_FRAMEBAR_DRAG** item = nullptr;
  u32 capacity = 0, count = 0;
};

int TAB_Insert(s_WND* c, int at, const char* text);
void TAB_Delete(s_WND* c, int i);
int TAB_Sel(s_WND* c);  // -1 none
void TAB_SetSel(s_WND* c, int i);
int TAB_Hit(s_WND* c, POINT client);      // the tab under the point, -1 none
void TAB_AdjustRect(s_WND* c, RECT* rc);  // from the control's rectangle to its page's

// Trees. A null parent means the top level.
inline s_TVITEM* const TV_FIRST = reinterpret_cast<s_TVITEM*>(iptr{-0xFFFF});
inline s_TVITEM* const TV_LAST = reinterpret_cast<s_TVITEM*>(iptr{-0xFFFE});
inline s_TVITEM* const TV_SORT = reinterpret_cast<s_TVITEM*>(iptr{-0xFFFD});
s_TVITEM* TV_Insert(s_WND* c, s_TVITEM* parent, s_TVITEM* after, const char* text, int image);
void TV_Clear(s_WND* c);
s_TVITEM* TV_Child(s_WND* c, s_TVITEM* parent);
s_TVITEM* TV_Next(s_WND* c, s_TVITEM* item);
s_TVITEM* TV_Parent(s_WND* c, s_TVITEM* item);
int TV_Text(s_WND* c, s_TVITEM* item, char* out, int size);
bool TV_IsExpanded(s_WND* c, s_TVITEM* item);
void TV_Expand(s_WND* c, s_TVITEM* item, bool on);
s_TVITEM* TV_Sel(s_WND* c);
void TV_SetSel(s_WND* c, s_TVITEM* item);
void TV_ShowFirst(s_WND* c, s_TVITEM* item);
s_TVITEM* TV_Hit(s_WND* c, POINT client);

enum e_TB_STYLE : u8 { TB_BUTTON = 0, TB_SEPARATOR = 1, TB_CHECK = 2, TB_CHECKGROUP = 6 };
struct s_TBBUTTON {
  int image = 0, command = 0;
  u8 style = TB_BUTTON;
  iptr data = 0;
};
s_WND* CreateToolbarEx(s_WND* parent, int id, const s_TBBUTTON* buttons, int n, int w, int h);
void TB_InsertSeparator(s_WND* c, int at);
void TB_Enable(s_WND* c, int cmd, bool on);
void TB_Check(s_WND* c, int cmd, bool on);
bool TB_IsChecked(s_WND* c, int cmd);

struct s_IMGLIST;
s_IMGLIST* ImageList_Create(int w, int h, int n);
int ImageList_Add(s_IMGLIST* list, s_BMP* image, s_BMP* mask);  // index of the first new picture; -1 refused
void ImageList_Destroy(s_IMGLIST* list);
void SetImages(s_WND* c, s_IMGLIST* list);  // tree, toolbar
