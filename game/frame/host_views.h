// Views that the host's editor menus switch.
#pragma once

extern int GAM_camera_editor_open;
