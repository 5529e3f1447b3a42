// Small pictures of models, for those who choose one.
#pragma once

struct s_BES_Info;

// Gives a model whose file holds no picture, or only a colour, one of itself. False: it stays as it is.
bool ED_PaintModel(const char* file, s_BES_Info* info);
