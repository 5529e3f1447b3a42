// How long 64 characters take to be posed, each with the blend list of a busy fight.
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "engine/files/paths.h"
#include "engine/skeleton/animation_file.h"
#include "engine/skeleton/hit_volumes.h"
#include "engine/skeleton/pose.h"

namespace {

// Times two jobs on a row of 64 characters that share one animation: posing them, and testing a
// line against them all. The animation is written to a temporary folder, loaded once and put into
// three phases of each character. Each job runs 2000 times and is handed the number of the round;
// the result is the mean wall-clock time of a round, so other programs can disturb it.
double Measure(int rounds, auto&& work) {
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < rounds; i++) work(i);
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count() / rounds;
}

}  // namespace

int main() {
  const auto folder = std::filesystem::temp_directory_path() / "bench_skeletons";
  std::filesystem::create_directories(folder);
  {
    // The stream lives in a block of its own, so the file is flushed and closed before it is
    // loaded.
    std::ofstream file(folder / "walk.stg");
    file << "stg 1\nframes 31\n";
    for (int bone = 0; bone < 49; bone++) file << "bone " << bone << " 0 -25 0 5\nbone " << bone << " 30 25 0 -5\n";
  }
  FS_Init(folder.c_str(), folder.c_str());
  c_ske_stream* walk = SKE_LoadAnimData("walk.stg");
  c_ISKE* model = PLT_SKE_LoadForModel("none.ske");
  std::vector<c_ISKE*> all;
  for (int i = 0; i < 64; i++) {
    c_ISKE* iske = ISKE_Create();
    iske->skelet = SKE_DuplicateSkeleton(model->skelet);
    COM_MSHDEF_LoadHitSpheres(iske, nullptr);
    ISKE_Init(iske, "");
    iske->phase_count = 3;
    for (int p = 0; p < 3; p++) iske->phase[p] = {0, walk, 0.1f * p, p ? 0.4f : 1, {}, {}};
    for (const u32 bone : {SKE_SPINE1, SKE_NECK, SKE_HEAD}) iske->bone_angles[bone] = {0.1f, 0.2f, 0.3f};
    // One unit apart along x, from 0 to 63, for the line below to pass along the row.
    iske->pos = {static_cast<float>(i), 0, 0};
    all.push_back(iske);
  }
  std::printf("64 characters posed: %.3f ms\n", Measure(2000, [&](int round) {
                for (c_ISKE* iske : all) {
                  // The time climbs from 0 to 0.99 and starts again, so neighbouring rounds never
                  // pose the same moment; round 250 gives 0.5.
                  for (int p = 0; p < 3; p++) iske->phase[p].time = (round % 100) * 0.01f;
                  ISKE_Skelet_Set(iske);
                }
              }));
  // Runs along x from -5 to 75, beyond both ends of the row.
  const c_Vector3 start(-5, 0.02f, 1.2f), seg(80, 0, 0);
  std::printf("a line through 64 characters: %.4f ms\n", Measure(2000, [&](int) {
                s_ISKE_LineQuery query;
                query.start = &start;
                query.seg = &seg;
                for (c_ISKE* iske : all) ISKE_COL_LineCollideThru(iske, &query);
              }));
  // The animation goes last, because the phases of the characters point to it.
  for (c_ISKE* iske : all) ISKE_Release(iske);
  ISKE_Release(model);
  ISKE_ReleaseAnimData(walk);
  std::filesystem::remove_all(folder);
}
