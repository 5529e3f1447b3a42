// Lists of the scene's entities: for selecting by name, and for hiding and showing.
#pragma once

void RunSelectWindow();
void RunHideWindow();
