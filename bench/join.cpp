// Joins grids of n by n sheets: ten times the sheets must not cost more than about ten times the time.
#include <chrono>
#include <cstdio>
#include <memory>

#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrTopData.h"

int main() {
  double before = 0;
  for (const int n : {10, 32, 100}) {
    VyrGeoFactory* const factory = VyrCreateKroContainer();
    VyrListPtrVyrBody sheets = MakeGridOfSheets(*factory, n, 10, 0.005);
    const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration);
    VyrTopData data(configuration.get());
    const auto start = std::chrono::steady_clock::now();
    const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(factory, &data, &sheets));
    join->SetTolerance(0.01);
    join->Run();
    const VyrBody* const joined = join->GetResult();
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    std::printf("%6d sheets into %d shell: %8.3f s", n * n, joined->GetNbDomains(), seconds);
    if (before > 0) std::printf("  x%.1f", seconds / before);
    std::printf("\n");
    before = seconds;
    VyrCloseKroContainer(factory);
  }
}
