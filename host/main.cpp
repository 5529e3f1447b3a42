// Starts the game from the command line.
#include <cstdio>
#include <cstdlib>

#include "host/options.h"
#include "host/session.h"

int main(int argc, char** argv) {
  s_OPTIONS options;
  std::string error;
  if (!ReadOptions({argv + 1, argv + argc}, &options, &error)) {
    fprintf(stderr, "game: %s\n", error.c_str());
    return EXIT_START;
  }
  // A click on the program starts the game.
  const bool has_display = getenv("DISPLAY") || getenv("WAYLAND_DISPLAY");
  if (argc == 1 && has_display) options.window = true;
  if (options.help || (argc == 1 && !has_display)) {
    printf("%s", OptionsHelp().c_str());
    return EXIT_GOOD;
  }
  c_Session session(options);
  if (options.help_steps) {
    printf("%s", session.StepsHelp().c_str());
    return EXIT_GOOD;
  }
  return session.Run();
}
