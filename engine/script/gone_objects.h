// Objects that have gone and are still in memory.
#pragma once

// As SCR_Drop; nor does the object get a new handle, until SCR_Drop says that its memory goes.
void SCR_Refuse(const void* p);
