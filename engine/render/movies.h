// Movies and their subtitles.
#pragma once

struct s_VIDEO;
s_VIDEO* COM_Video_Init(const char* file);  // null when it cannot play
void COM_Video_DoRender(s_VIDEO*);          // fills the screen
bool COM_Video_IsFinished(s_VIDEO*);
void COM_Video_Release(s_VIDEO*);

struct s_BST;
s_BST* COM_VideoBST_Init(const char* file);
void COM_VideoBST_TimeStep(s_BST*, float dt);
void COM_VideoBST_Render(s_BST*);
void COM_VideoBST_Release(s_BST*);
