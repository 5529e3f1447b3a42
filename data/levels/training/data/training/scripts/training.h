// What the scripts of the training tell the level's script.
enum e_Message { MSG_REPORTED = 1, MSG_CRATE_BROKEN, MSG_BUNKER_BLOWN_UP };
