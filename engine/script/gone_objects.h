// Objects that have gone and are still in memory.
#pragma once

// Makes the object's handles invalid, and gives it no new ones until SCR_Drop says that its memory goes.
void SCR_Refuse(const void* p);
