// The settings that the game reads: one row each. What the player sees of a setting, its limits and its first value
// stand in the file that defines it.
#pragma once

#include <algorithm>
#include <string_view>
#include <variant>

#include "engine/net/connections.h"
#include "game/core/settings/settings.h"

struct s_OPT_Row {
  std::string_view name;
  // What holds where no file defines it, as for srv.* outside the network game. It has the type that readers get.
  std::variant<bool, i32, float, const char*> otherwise;
};

inline constexpr s_OPT_Row OPT_ROWS[] = {
    {"opt.gfx.resolution", 0},
    {"opt.gfx.fullscreen", false},
    {"opt.gfx.editorletters", 0},
    {"opt.gfx.gamma", 0.5f},
    {"opt.gfx.effects", 0.7f},
    {"opt.gfx.flshells", 0.7f},
    {"opt.gfx.characterdetails", 0.8f},
    {"opt.gfx.shotlight", false},
    {"opt.gfx.ragdoll", 1},
    {"opt.gfx.anisotrop", 0},
    // Of renderers that keep textures in several qualities.
    {"opt.gfx.texmanager", 0},
    {"opt.gfx.texcharactershigh", true},
    {"opt.gfx.texequipmenthigh", true},
    {"opt.gfx.texweaponshigh", true},
    {"opt.gfx.texmachineshigh", true},
    {"opt.gfx.texlightmapshigh", true},
    {"opt.gfx.texscenehigh", true},

    {"opt.gen.subtitles", true},
    {"opt.gen.sphud", true},
    {"opt.gen.crosshaircolor", 0},
    {"opt.gen.gore", false},
    {"opt.gen.explwhistle", 1},
    {"opt.gen.aimswitch", false},
    {"opt.gen.screenshotformat", 0},
    {"opt.gen.mphudkills", 0},
    {"opt.gen.mpcnskills", 2},
    {"opt.gen.mphudchat", true},
    {"opt.gen.mphudpickups", true},
    {"opt.gen.mphudjoin", false},
    {"opt.gen.mphudcheating", false},

    {"srv.name", "Juntrava2 srv"},
    {"srv.ip", ""},
    {"srv.port", i32{NET_USUAL_PORT}},
    {"srv.maxclns", 16},
    {"srv.password", ""},
    {"srv.adminpassword", ""},
    {"srv.remconip", ""},
    {"srv.remconport", 0},
    {"srv.cpufriendly", false},
    {"srv.rpg", false},
    {"srv.rpg.filename", ""},
    {"srv.vietnammode", false},
    {"srv.respinvulner", 0},
    {"srv.autobalance", 0},
    {"srv.mwplimit", 0},
    {"srv.kickidle", 0},
    {"srv.kickteamkill", 0},
    {"srv.banteamkill", 0},
    {"srv.kickhighping", 0},
    {"srv.friendlyfire", 100},
    {"srv.vehiclesdisabled", false},
    {"srv.voting.nextmap", true},
    {"srv.voting.restartmap", true},
    {"srv.voting.changemap", true},
    {"srv.voting.kickplayer", true},
    {"srv.voting.banplayer", true},
    {"srv.voting.clninterval", 0},
    {"srv.chatdead", false},
    {"srv.chatspectator", false},
    {"srv.blindspectator", false},
    {"srv.maprate", 64},
    {"srv.mapratesum", 256},
    {"srv.devmessages", false},

    {"airstriketime.mult", 100},  // of a mutator
};

constexpr const s_OPT_Row* OPT_FindRow(std::string_view name) {
  return std::ranges::find(OPT_ROWS, name, &s_OPT_Row::name);
}

// Names as literals. One without a row, or of another type, doesn't compile.
struct s_OPT_Name {
  const char* text;
  consteval s_OPT_Name(const char* name) : text(OPT_FindRow(name)->name.data()) {}
};
template <class T>
struct s_OPT_NameOf : s_OPT_Name {
  T otherwise;
  consteval s_OPT_NameOf(const char* name) : s_OPT_Name(name), otherwise(std::get<T>(OPT_FindRow(name)->otherwise)) {}
};

// Of the running game.
s_OPT_Setting* OPT_Find(s_OPT_Name setting);  // null: no file defines it
bool OPT_IsOn(s_OPT_NameOf<bool> setting);
i32 OPT_GetInt(s_OPT_NameOf<i32> setting);
float OPT_GetFloat(s_OPT_NameOf<float> setting);
const char* OPT_GetText(s_OPT_NameOf<const char*> setting);

// Empty when the game reads such a setting, or leaves it to the mode or the mutator that defines it.
std::string OPT_WhyRefused(const s_OPT_Setting& setting);
