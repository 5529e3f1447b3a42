// The profiler's tree on the screen.
#pragma once

void PROF3_Render();  // over the finished picture; nothing while the view is closed
