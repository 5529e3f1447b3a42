// Starts the game from the command line.
#include <cstdio>

#include "host/options.h"
#include "host/session.h"

int main(int argc, char** argv) {
  s_OPTIONS options;
  std::string error;
  if (!ReadOptions({argv + 1, argv + argc}, &options, &error)) {
    fprintf(stderr, "game: %s\n", error.c_str());
    return EXIT_START;
  }
  if (options.help || argc == 1) {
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
