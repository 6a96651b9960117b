// Joins the six sides of a box, given as separate sheets, tells what became of them, cuts the box in two with a slanted
// sheet, and measures how far one half is from a ball.
#include <cstdio>
#include <exception>
#include <memory>

#include "QuillonAnalysis.h"
#include "QuillonConstruction.h"
#include "QuillonCuts.h"
#include "QuillonJoin.h"

namespace {

// A square sheet from a corner along two directions.
VyrBody* MakeSheet(VyrGeoFactory& factory, const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
  VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(corner, u, v));
  const VyrSurLimits limits({0, 0, plane}, {u.Norm(), v.Norm(), plane});
  VyrTopData data;
  return VyrCreateSkin(&factory, &data, plane, &limits);
}

void Tell(const char* name, const VyrBody* body) {
  std::printf("%-12s %d shell, %d faces, %d edges, %d vertices\n", name, body->GetNbDomains(), body->GetNbCells(2),
              body->GetNbCells(1), body->GetNbCells(0));
}

VyrBody* JoinBox(VyrGeoFactory& factory) {
  constexpr double kSize = 50;
  const VyrMathPoint near(0, 0, 0), far(kSize, kSize, kSize);
  const VyrMathVector x(kSize, 0, 0), y(0, kSize, 0), z(0, 0, kSize);
  VyrListPtrVyrBody sheets{MakeSheet(factory, near, x, y),  MakeSheet(factory, near, z, x),
                           MakeSheet(factory, near, y, z),  MakeSheet(factory, far, -x, -y),
                           MakeSheet(factory, far, -x, -z), MakeSheet(factory, far, -y, -z)};
  Tell("one sheet", sheets[1]);

  const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration);
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration.get()));
  VyrTopData data(configuration.get(), journal.get());
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(&factory, &data, &sheets));
  join->SetTolerance(0.01);
  join->Run();
  VyrBody* const box = join->GetResult();
  Tell("joined", box);
  std::printf("The shell is %s.\n", static_cast<const VyrShell*>(box->GetDomain(1))->IsClosed() ? "closed" : "open");

  VyrListPtrVyrGeometry images;
  VyrListPtrVyrCell faces;
  sheets[1]->GetAllCells(faces, 2);
  journal->FindLasts(faces[1], images);
  std::printf("Face %u of the first sheet is now face %u.\n", faces[1]->GetTag(), images[1] ? images[1]->GetTag() : 0);
  return box;
}

// Keeps what lies below the sheet.
VyrBody* CutBox(VyrGeoFactory& factory, VyrBody* box) {
  VyrTopData data;
  VyrBody* const roof = MakeSheet(factory, {-10, -10, 20}, {70, 0, 30}, {0, 70, 0});
  const std::unique_ptr<VyrHybSplit> split(
      VyrCreateTopSplitShell(&factory, &data, box, roof, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  split->Run();
  VyrBody* const half = split->GetResult();
  Tell("cut", half);
  return half;
}

void MeasureToBall(VyrGeoFactory& factory, VyrBody* body) {
  VyrTopData data;
  VyrSolidSphere ball(&factory, &data, VyrMathPoint(100, 25, 10), 20);
  const std::unique_ptr<VyrDistanceMinBodyBody> distance(
      VyrCreateDistanceMinTopo(&factory, &data, body, ball.GetResult(), VyrSkillAdvanced));
  distance->Run();
  std::printf("It is %.3f away from a ball.\n", distance->GetDistance());
}

}  // namespace

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  int status = 0;
  try {
    MeasureToBall(*factory, CutBox(*factory, JoinBox(*factory)));
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    status = 1;
  }
  VyrCloseKroContainer(factory);
  return status;
}
