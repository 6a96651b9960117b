// Bodies of 1,000, 10,000 and 100,000 faces: ten times the faces must not cost more than twelve times the time. Each
// size stands in a model of 100,000 faces, since what fits into the caches of the processor would flatter small ones.
// Journals are shown beside them. They read each object many times, so the caches still favour all but the largest.
// A face must take 3 KB at most, also when it was asked for its box and its limits.
#include <malloc.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <fstream>
#include <functional>
#include <memory>

#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrKroRunScope.h"
#include "VyrMathBox.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSurLimits.h"

namespace {
constexpr int kSides[] = {32, 100, 316};  // of square grids
constexpr int kBodies[] = {100, 10, 1};
constexpr int kSizes = 3, kRepeats = 5;

struct Line {
  const char* name;
  double seconds[kSizes];  // for one body, the best of several runs

  void Note(int size, const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    const double one = time.count() / kBodies[size];
    seconds[size] = seconds[size] == 0 ? one : std::min(seconds[size], one);
  }
  void Print() const {
    std::printf("%-16s", name);
    for (int size = 0; size < kSizes; ++size) {
      std::printf("%10.2f ms", seconds[size] * 1000);
      if (size > 0) std::printf(" x%4.1f", seconds[size] / seconds[size - 1]);
    }
    std::printf("\n");
  }
};

double GetMemory() {
  std::ifstream pages("/proc/self/statm");
  double all = 0, resident = 0;
  pages >> all >> resident;
  return resident * static_cast<double>(sysconf(_SC_PAGESIZE));
}

// In a fresh process, since memory of former models is used again, and with many faces, since memory comes in pages of
// 2 MB. A small body comes first, with all that a process
// reads once.
void PrintMemory(int side) {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  const auto makeFaces = [factory](int sides) {
    VyrListPtrVyrCell faces;
    MakeGridShell(*factory, sides)->GetAllCells(faces, 2);
    for (const VyrCell* const face : faces) {
      VyrMathBox box;
      VyrSurLimits limits;
      face->GetBoundingBox(box);
      static_cast<const VyrFace*>(face)->GetParamLimits(limits);
    }
    return faces.Size();
  };
  makeFaces(2);
  const double before = GetMemory();
  const int faces = makeFaces(side);
  malloc_trim(0);  // what only the making needed
  std::printf("%-16s%10.2f KB a face\n", "memory", (GetMemory() - before) / 1024 / faces);
  VyrCloseKroContainer(factory);
}

// The faces beside each face, then the edges at each vertex.
void Walk(const VyrBody& body) {
  VyrListPtrVyrCell faces, vertices;
  body.GetAllCells(faces, 2);
  for (const VyrCell* const face : faces) {
    VyrListPtrVyrFace beside;
    static_cast<const VyrFace*>(face)->GetAdjacentFaces(&body, beside);
  }
  body.GetAllCells(vertices, 0);
  for (const VyrCell* const vertex : vertices) {
    VyrListPtrVyrCell edges;
    vertex->GetBoundedCells(&body, edges);
  }
}

// Each object takes three steps, which nested journals report, with a question before each.
void WriteJournal(const std::vector<VyrGeometry*>& points) {
  constexpr int kShapes = 4;
  auto* const journal = new VyrKroJournalList;
  for (int step = 0; step + 1 < kShapes; ++step) {
    auto* const nested = new VyrKroJournalList(nullptr, journal);
    for (std::size_t i = step; i + 1 < points.size(); i += kShapes) {
      VyrListPtrVyrGeometry found;
      journal->FindLasts(points[i], found);
      nested->ReportModification({points[i]}, {points[i + 1]});
    }
  }
  journal->Tass();
  journal->Release();
}

// A piece after another is split off one object, then the pieces are merged one by one.
void WriteChains(const std::vector<VyrGeometry*>& points) {
  for (const bool isSplit : {true, false}) {
    VyrKroJournalList journal;
    for (std::size_t i = 0; i + 2 < points.size(); i += 2) {
      isSplit ? journal.ReportModification({points[i]}, {points[i + 1], points[i + 2]})
              : journal.ReportModification({points[i], points[i + 1]}, {points[i + 2]});
    }
    journal.Tass();
  }
}
}  // namespace

int main() {
  PrintMemory(kSides[1]);
  Line duplication{"duplication", {}}, walk{"adjacency walk", {}}, removal{"removal", {}}, journals{"journal", {}};
  Line chains{"journal chains", {}};
  for (int size = 0; size < kSizes; ++size) {
    VyrGeoFactory* const factory = VyrCreateKroContainer();
    const int faces = kSides[size] * kSides[size];
    VyrListPtrVyrBody bodies;
    std::vector<std::vector<VyrGeometry*>> points(kBodies[size]);
    for (std::vector<VyrGeometry*>& some : points) {
      bodies.Append(MakeGridShell(*factory, kSides[size]));
      for (int i = 0; i < 4 * faces; ++i) some.push_back(factory->CreateCartesianPoint(VyrMathPoint()));
    }
    for (int i = 0; i < kRepeats; ++i) {
      VyrListPtrVyrBody copies;
      duplication.Note(size, [&] {
        const VyrKroRunScope run;
        for (VyrBody* const body : bodies) {
          copies.Append(factory->CreateBody());
          const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(
              copies[copies.Size()]->CreateSmartDuplicator(body, nullptr));
          duplicator->SetFullDuplication(1);
          duplicator->Run();
        }
      });
      walk.Note(size, [&] {
        for (const VyrBody* const copy : copies) Walk(*copy);
      });
      removal.Note(size, [&] {
        for (VyrBody* const copy : copies) factory->Remove(copy);
        for (int run = 0; run < 2; ++run) VyrKroRunScope();  // frees the memory
      });
      journals.Note(size, [&] {
        for (const std::vector<VyrGeometry*>& some : points) WriteJournal(some);
      });
      chains.Note(size, [&] {
        for (const std::vector<VyrGeometry*>& some : points) WriteChains(some);
      });
    }
    VyrCloseKroContainer(factory);
  }
  for (const Line& line : {duplication, walk, removal, journals, chains}) line.Print();
}
