// What the game's start, frames and end ask of the editor.
#pragma once

void ED_Init();
void ED_Release();
void ED_BeginFrame();  // of the editor state
void ED_SCN_Clear();
void ED_SCN_RenderEditorView(bool scene_pass);  // false: what lies over the scene
void ED_EditorViewTick(bool before_scene);      // of the animation editor's state
bool ED_PROFILER_Keys(bool open_close, bool change_focus);
void ED_TB_Close();  // an open toolbar comes back with its new settings

void ED_ANIMED_Open();
void ED_ANIMED_Close();
void ED_ANIMED_DoTick(float dt);
void ED_ANIMED_RenderPreview(bool before_scene);  // the character; after the scene, the marks of its events
void CAM_RenderPreviewObjects();                  // what rides on the cameras of the camera editor
