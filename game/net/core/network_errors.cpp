/*
 * Turns the code of a network error into a text for logs, a text for the player and the menu to go
 * to. All three questions are answered from one constant table, which Find searches by code. A
 * code without an entry, such as GNT_ERR_LEFT, counts as no refusal and has no text for the
 * player. A new error therefore needs its line in the table as well as its value in the enum.
 */
#include "game/net/core/network_errors.h"

#include "engine/core/texts.h"

namespace {

enum e_Menu { STAYS, REFUSED, LOST, USER_MAP };
// A shown of 0 means that the player is told nothing. An entry that names no menu gets STAYS,
// which leaves the caller's choice untouched.
struct s_Error {
  u32 code;
  const char* text;
  u32 shown;  // text number
  e_Menu menu = STAYS;
};
constexpr s_Error ERRORS[] = {
    {GNT_ERR_NONE, "No error", 0},
    {GNT_ERR_NO_ADDRESS, "Server create failed [get address]", 3300},
    {GNT_ERR_SERVER_INIT, "Server create failed [init]", 3301},
    {GNT_ERR_DATA, "", 3321},
    {GNT_ERR_SERVER_LOST, "Server lost", 3302, LOST},
    {GNT_ERR_SERVER_SHUT_DOWN, "Server shut down", 3303, LOST},
    {GNT_ERR_JOIN_TIMEOUT, "Join failed - timeout", 3304},
    {GNT_ERR_JOIN_NOT_SENT, "Join failed - join_cmd", 3305, LOST},
    {GNT_ERR_JOIN_UNKNOWN, "Join failed - unknown reason", 3210, REFUSED},
    {GNT_ERR_JOIN_VERSION, "Join failed - different game version", 3211, REFUSED},
    {GNT_ERR_JOIN_FULL, "Join failed - server is full", 3213, REFUSED},
    {GNT_ERR_SEND, "Send message failed", 3306},
    {GNT_ERR_NO_MAP, "Map not found", 3307},
    {GNT_ERR_OTHER_SCENE, "Another version of the map", 3322},
    {GNT_ERR_JOIN_PASSWORD, "Join failed - invalid password", 3214, REFUSED},
    {GNT_ERR_JOIN_NO_VIP, "Join failed - no VIP", 3210, REFUSED},
    {GNT_ERR_NO_USER_MAP, "User map not found", 3500, USER_MAP},
    {GNT_ERR_JOIN_BANNED, "Join failed - banned from this server", 3215, REFUSED},
    {GNT_ERR_JOIN_NO_ANSWER, "Join failed - the server does not answer", 3304, REFUSED},
    {GNT_ERR_JOIN_GUESSES, "Join failed - too many wrong passwords", 3216, REFUSED},
    {GNT_ERR_KICKED_ADMIN, "Kicked by admin", 3309},
    {GNT_ERR_KICKED_VOTING, "Kicked by voting", 3311},
    {GNT_ERR_KICKED_IDLE, "Kicked for idle", 3317},
    {GNT_ERR_KICKED_TEAMKILL, "Kicked for teamkill", 3318},
    {GNT_ERR_KICKED_PING, "Kicked for highping", 3319},
    {GNT_ERR_REPLACED, "Replaced by another game of the same installation", 3323},
    {GNT_ERR_BANNED_ADMIN, "Banned by admin", 3313},
    {GNT_ERR_BANNED_VOTING, "Banned by voting", 3314},
    {GNT_ERR_BANNED_TEAMKILL, "Banned for team killing", 3320},
};

// Codes have gaps, so they are compared and not used as an index; the order of the table is free,
// but of two entries with one code the first would win.
const s_Error* Find(u32 code) {
  for (const s_Error& e : ERRORS)
    if (e.code == code) return &e;
  return nullptr;
}

}  // namespace

const char* GNT_GetNetErrorText(u32 code) {
  const s_Error* const e = Find(code);
  return e ? e->text : "";
}

// The menu column decides, not the wording: GNT_ERR_JOIN_NO_ANSWER is a refusal,
// GNT_ERR_JOIN_TIMEOUT is not, though both show text 3304.
bool GNT_IsRefusal(u32 code) {
  const s_Error* const e = Find(code);
  return e && e->menu == REFUSED;
}

// The caller sets *menu to its default beforehand, since it is written for REFUSED, LOST and
// USER_MAP alone, and not at all when the answer is null. Formatted texts share one static buffer,
// which the next formatted error overwrites.
const char16_t* GNT_GetNetErrorUserText(u32 code, u32 detail, u32* menu) {
  static char16_t text[512];
  // Indexed by the detail of GNT_ERR_DATA: 1 gives "player", 3 gives "mutator". A detail of 4 or
  // more fails the size check below and does not reach the array.
  constexpr const char* UNKNOWN_DATA[] = {"vehicle", "player", "", "mutator"};
  const s_Error* const e = Find(code);
  if (!e || !e->shown) return nullptr;
  if (e->menu == REFUSED) *menu = GNT_MENU_REFUSED;
  if (e->menu == LOST) *menu = GNT_MENU_LOST;
  if (e->menu == USER_MAP) *menu = GNT_MENU_NO_USER_MAP;
  if (code == GNT_ERR_DATA)
    WTXT_Format(text, std::size(text), e->shown, detail < std::size(UNKNOWN_DATA) ? UNKNOWN_DATA[detail] : "");
  else if (code == GNT_ERR_NO_USER_MAP)
    WTXT_Format(text, std::size(text), e->shown, FMT_Text("%d", detail));
  else
    return WTXT_Get(e->shown);
  return text;
}
