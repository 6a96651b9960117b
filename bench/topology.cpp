// Bodies of 1,000, 10,000 and 100,000 faces: ten times the faces must not cost more than twelve times the time.
#include <chrono>
#include <cstdio>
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
#include "VyrSmartBodyDuplicator.h"

namespace {
constexpr int kSides[] = {32, 100, 316};  // of square grids
constexpr int kSizes = 3;

struct Line {
  const char* name;
  double seconds[kSizes];  // the best of several runs

  void Note(int size, const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    const double time = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    seconds[size] = seconds[size] == 0 ? time : std::min(seconds[size], time);
  }
  void Print() const {
    std::printf("%-28s", name);
    for (int size = 0; size < kSizes; ++size) {
      std::printf("%10.3f ms", seconds[size] * 1000);
      if (size > 0) std::printf(" x%4.1f", seconds[size] / seconds[size - 1]);
    }
    std::printf("\n");
  }
};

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
void WriteJournal(const std::vector<VyrGeometry*>& points, int shapes) {
  auto* const journal = new VyrKroJournalList;
  for (int step = 0; step + 1 < shapes; ++step) {
    auto* const nested = new VyrKroJournalList(nullptr, journal);
    for (std::size_t i = step; i < points.size(); i += shapes) {
      VyrListPtrVyrGeometry found;
      journal->FindLasts(points[i], found);
      nested->ReportModification({points[i]}, {points[i + 1]});
    }
  }
  journal->Tass();
  journal->Release();
}
}  // namespace

int main() {
  Line duplication{"duplication", {}}, walk{"adjacency walk", {}}, removal{"removal", {}}, journals{"journal", {}};
  for (int size = 0; size < kSizes; ++size) {
    VyrGeoFactory* const factory = VyrCreateKroContainer();
    VyrBody* const body = MakeGridShell(*factory, kSides[size]);
    const int repeats = size == 0 ? 50 : size == 1 ? 15 : 6;
    for (int i = 0; i < repeats; ++i) {
      VyrBody* const copy = factory->CreateBody();
      duplication.Note(size, [&] {
        const VyrKroRunScope run;
        const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copy->CreateSmartDuplicator(body, nullptr));
        duplicator->SetFullDuplication(1);
        duplicator->Run();
      });
      walk.Note(size, [&] { Walk(*copy); });
      removal.Note(size, [&] {
        factory->Remove(copy);
        for (int run = 0; run < 2; ++run) VyrKroRunScope();  // frees the memory
      });
    }
    constexpr int kShapes = 4;
    std::vector<VyrGeometry*> points(kSides[size] * kSides[size] * kShapes);
    for (VyrGeometry*& point : points) point = factory->CreateCartesianPoint(VyrMathPoint());
    for (int i = 0; i < repeats; ++i) journals.Note(size, [&] { WriteJournal(points, kShapes); });
    VyrCloseKroContainer(factory);
  }
  for (const Line& line : {duplication, walk, removal, journals}) line.Print();
}
