// Characters: models whose parts follow the bones that they are named after.
#pragma once

struct c_Vector3;
struct s_NOD;

void SKN_Clear();  // the frame's list
void SKN_DrawQueued();
void SKN_LeaveOutWhoIsAt(const c_Vector3&);  // in the next picture: a camera that follows somebody can end up in others
void SKN_ForgetNode(const s_NOD*);
