// The looks of particle effects.
#pragma once

void TEF_Load();  // fills `teff`: names and looks of "ini\teff.ini", built-in ones for the rest
void TEF_Release();
