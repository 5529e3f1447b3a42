// How far the current camera sees.
#pragma once

// Unlimited when there is no camera, as on a dedicated server.
float GAM_GetViewLimit();
