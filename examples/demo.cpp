// Joins the six sides of a box, given as separate sheets, and tells what became of them.
#include <cstdio>
#include <exception>
#include <memory>

#include "PrimitiveFactories.h"
#include "VyrBody.h"
#include "VyrCreateTopAssemble.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrKroContainer.h"
#include "VyrKroJournalList.h"
#include "VyrMathPlane.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrTopData.h"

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

void JoinBox(VyrGeoFactory& factory) {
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
  const VyrBody* const box = join->GetResult();
  Tell("joined", box);
  std::printf("The shell is %s.\n", static_cast<const VyrShell*>(box->GetDomain(1))->IsClosed() ? "closed" : "open");

  VyrListPtrVyrGeometry images;
  VyrListPtrVyrCell faces;
  sheets[1]->GetAllCells(faces, 2);
  journal->FindLasts(faces[1], images);
  std::printf("Face %u of the first sheet is now face %u.\n", faces[1]->GetTag(), images[1] ? images[1]->GetTag() : 0);
}

}  // namespace

int main() {
  VyrGeoFactory* const factory = VyrCreateKroContainer();
  int status = 0;
  try {
    JoinBox(*factory);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    status = 1;
  }
  VyrCloseKroContainer(factory);
  return status;
}
