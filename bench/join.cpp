// Joins grids of n by n sheets, flat and wavy, with gaps below the tolerance: ten times the sheets must not cost more
// than twelve times the time. The same holds for strips that end on the long edge of one sheet. The classic join, which
// older models go through, joins flat ones. One kind and one size alone: bench_join flat 100.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <memory>

#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrTopData.h"
#include "WavySheets.h"

namespace {

constexpr double kSide = 10, kGap = 0.005;

// The first one is as long as all others are wide.
VyrListPtrVyrBody MakeStrips(VyrGeoFactory& factory, int count) {
  VyrListPtrVyrBody sheets;
  sheets.Append(MakeSheet(factory, {0, -kSide, 0}, {2 * kSide * count, 0, 0}, {0, kSide, 0}));
  for (int i = 1; i < count; ++i) {
    sheets.Append(MakeSheet(factory, {2 * kSide * i, kGap, 0}, {kSide, 0, 0}, {0, kSide, 0}));
  }
  return sheets;
}

double Run(const char* kind, int n) {
  const bool isClassic = std::strcmp(kind, "classic") == 0;
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  VyrListPtrVyrBody sheets = std::strcmp(kind, "wavy") == 0     ? MakeWavySheets(*factory, n, kSide, kGap)
                             : std::strcmp(kind, "strips") == 0 ? MakeStrips(*factory, n * n)
                                                                : MakeGridOfSheets(*factory, n, kSide, kGap);
  const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration);
  if (isClassic) configuration->SetLevel(VyrKroVersionLevel_TopAssemble_GoodbyeOldJoin - 1);
  VyrTopData data(configuration.get());
  const std::clock_t start = std::clock();
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory, &data, &sheets));
  join->SetTolerance(2 * kGap);
  join->Run();
  const VyrBody* const joined = join->GetResult();
  const double seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
  std::printf("%6d %s sheets into %d shell: %8.3f s", n * n, kind, joined->GetNbDomains(), seconds);
  VyrCloseKroContainer(factory);
  return seconds;
}

}  // namespace

int main(int argc, char** argv) {
  for (const char* const kind : {"flat", "wavy", "strips", "classic"}) {
    if (argc > 1 && std::strcmp(argv[1], kind) != 0) continue;
    double before = 0;
    for (const int n : {10, 32, 100, 316}) {
      if (n > 100 && argc < 3 && std::strcmp(kind, "flat") != 0) break;
      if (argc > 2 && std::atoi(argv[2]) != n) continue;
      const double seconds = Run(kind, n);
      if (before > 0) std::printf("  x%.1f", seconds / before);
      std::printf("\n");
      before = seconds;
    }
  }
}
