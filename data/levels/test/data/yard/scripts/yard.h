// Shared variables in which the yard's scripts show what they have counted.
enum { LEVEL_TICKS = 900, CRATE_TICKS, WATCH_TICKS };
enum { MSG_HELLO = 1, MSG_ANSWER, MSG_OPEN_DOOR };
