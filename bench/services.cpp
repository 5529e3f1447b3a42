// What the engine's services cost where they are called thousands of times.
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "engine/core/profiler.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"

namespace {

// Processor time, so that other programs do not count.
double Milliseconds(auto work) {
  const auto now = [] {
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    // Seconds and nanoseconds both become milliseconds: 2 s and 500000 ns give 2000.5.
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
  };
  const double start = now();
  work();
  return now() - start;
}

void LookForMissingFiles(const std::string& root) {
  // Makes 1000 empty files in 20 folders, so that each missing name is looked for in a folder that
  // exists and holds 50 others.
  for (int folder = 0; folder < 20; folder++) {
    const std::string path = root + "/data/g/characters/set" + std::to_string(folder);
    std::filesystem::create_directories(path);
    for (int file = 0; file < 50; file++) std::ofstream(path + "/anim" + std::to_string(file) + ".stg");
  }
  // Comes after the files are made, so the whole tree is there when the file system starts.
  FS_Init((root + "/data").c_str(), (root + "/write").c_str());
  std::vector<std::string> missing;
  for (int i = 0; i < 10000; i++)
    missing.push_back("G\\Characters\\Set" + std::to_string(i % 20) + "\\missing" + std::to_string(i) + ".stg");
  int found = 0;
  // The same names are asked for twice, so a cost that is paid only at the first search shows as a
  // difference between the two lines.
  for (const char* round : {"first", "again"}) {
    const double time = Milliseconds([&] {
      for (const std::string& path : missing) found += BF_FileExist(path.c_str());
    });
    // The limit is only printed; exceeding it does not change the exit code.
    printf("10000 files that do not exist, %s: %.2f ms (limit 10)\n", round, time);
  }
  if (found) printf("%d of them were found!\n", found);
}

void MeasureSections() {
  constexpr int sections = 1'000'000;
  for (const int measuring : {0, 1}) {
    PROF3_InitDialog(measuring);
    const double time = Milliseconds([] {
      for (u32 i = 0; i < sections; i++) {
        // Goes round 64 section numbers, 4096 to 4159, rather than opening a single one a million
        // times.
        PROF3_Begin(4096 + i % 64);
        PROF3_End(4096 + i % 64);
      }
    });
    // Milliseconds times 1e6 are nanoseconds: 12 ms for the million sections are 12 ns each.
    printf("profiler section, %s: %.1f ns (limit 50)\n", measuring ? "measuring" : "idle", time * 1e6 / sections);
  }
  PROF3_InitDialog(0);
}

}  // namespace

int main() {
  // mkdtemp writes the final name into this array, so it cannot be a string literal.
  char folder[] = "/tmp/bench_services_XXXXXX";
  const std::string root = mkdtemp(folder);
  LookForMissingFiles(root);
  MeasureSections();
  std::filesystem::remove_all(root);
}
