// Keys by their meaning, as window messages name them; letters and digits are their own characters.
#pragma once

constexpr int VK_LBUTTON = 1, VK_RBUTTON = 2, VK_MBUTTON = 4;  // of the mouse
constexpr int VK_BACK = 8, VK_RETURN = 13, VK_SHIFT = 0x10, VK_CONTROL = 0x11, VK_MENU = 0x12, VK_ESCAPE = 0x1B;
constexpr int VK_PAGE_UP = 0x21, VK_PAGE_DOWN = 0x22, VK_END = 0x23, VK_HOME = 0x24, VK_DELETE = 0x2E;
constexpr int VK_LEFT = 0x25, VK_UP = 0x26, VK_RIGHT = 0x27, VK_DOWN = 0x28;
constexpr int VK_LSHIFT = 0xA0;
constexpr int VK_F1 = 0x70, VK_F7 = 0x76, VK_F8 = 0x77, VK_F10 = 0x79, VK_F12 = 0x7B;
