// Voices that speak a text without being understood.
#pragma once

#include "tools/mkdata/synthesiser.h"

// A saw speaks from `at` on for so many seconds. Each sentence sinks as its tone does.
std::vector<s_Layer> SYN_Speak(const s_Layer& voice, float at, float seconds, const std::string& text);

// How far his mouth is open meanwhile, 0 to 1, so many times a second from the start of the recording.
constexpr u32 SYN_LIPS_RATE = 25;
std::vector<float> SYN_MoveLips(float at, float seconds, const std::string& text);
