// Joins the six sides of a box, given as separate sheets, tells what became of them, splits the box by a wavy
// sheet, trims one half with a pipe, and measures how far it is from a ball. Then offsets the hole of a plate.
#include <cstdio>
#include <exception>
#include <memory>

#include "QuillonAnalysis.h"
#include "QuillonConstruction.h"
#include "QuillonCuts.h"
#include "QuillonJoin.h"
#include "QuillonParallel.h"
#include "VyrIPolyMesh.h"
#include "VyrKroFaceTess.h"
#include "VyrKroTessBody.h"
#include "VyrKroTessellateParam.h"

namespace {

// A square sheet from a corner along two directions.
VyrBody* MakeSheet(VyrGeoFactory& factory, const VyrMathPoint& corner, const VyrMathVector& u, const VyrMathVector& v) {
  VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(corner, u, v));
  // The lengths of u and v set the size of the sheet, so callers pass full sides and not unit
  // vectors.
  const VyrSurLimits limits({0, 0, plane}, {u.Norm(), v.Norm(), plane});
  VyrTopData data;
  return VyrCreateSkin(&factory, &data, plane, &limits);
}

void Tell(const char* name, const VyrBody* body) {
  std::printf("%-12s %d shell, %d faces, %d edges, %d vertices\n", name, body->GetNbDomains(), body->GetNbCells(2),
              body->GetNbCells(1), body->GetNbCells(0));
}

// Makes the six sheets, joins them, and follows one face through the journal to its image in the
// box.
VyrBody* JoinBox(VyrGeoFactory& factory) {
  constexpr double kSize = 50;
  const VyrMathPoint near(0, 0, 0), far(kSize, kSize, kSize);
  const VyrMathVector x(kSize, 0, 0), y(0, kSize, 0), z(0, 0, kSize);
  // Three sheets start at the near corner and three at the far one, with reversed directions.
  // Their orientations are mixed: u ^ v of the first points into the box, that of the fourth out
  // of it.
  VyrListPtrVyrBody sheets{MakeSheet(factory, near, x, y),  MakeSheet(factory, near, z, x),
                           MakeSheet(factory, near, y, z),  MakeSheet(factory, far, -x, -y),
                           MakeSheet(factory, far, -x, -z), MakeSheet(factory, far, -y, -z)};
  Tell("one sheet", sheets[1]);

  const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(new VyrSoftwareConfiguration);
  // Journal and data share one configuration. The journal must be handed to the operator through
  // the data, or there is nothing to look up after the run.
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
  // A tag of 0 is printed where the image is null.
  std::printf("Face %u of the first sheet is now face %u.\n", faces[1]->GetTag(), images[1] ? images[1]->GetTag() : 0);
  return box;
}

// Of all faces, from triangles within 0.001.
double MeasureArea(VyrBody* body) {
  const auto tess = VyrRef<VyrKroTessBody>::Adopt(VyrKroCreateTessBody(body, nullptr, VyrKroTessellateParam(0.001)));
  double area = 0;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
    VyrKroFaceTess* faceTess = nullptr;
    // Faces without a tessellation add nothing, so the area comes out too small without any
    // notice.
    if (tess->GetFaceTess(face, faceTess) != 0) continue;
    const auto mesh = VyrRef<VyrIPolyMesh>::Adopt(faceTess->GetMesh());
    // The bound is the last index and not a count, hence the <=.
    for (int i = 0; i <= mesh->GetMaxTriangleIndex(); ++i) {
      int corners[3];
      VyrMathPoint p[3];
      if (mesh->GetTriangleVertices(i, corners) != 0) continue;
      for (int k = 0; k < 3; ++k) mesh->GetVertexPoint(corners[k], p[k]);
      // Half the length of the cross product is the area of a triangle whichever way it turns, so
      // unlike a volume this needs no orientation.
      area += ((p[1] - p[0]) ^ (p[2] - p[0])).Norm() / 2;
    }
  }
  return area;
}

// The operator's result, with what became of a face of the body that it has cut.
VyrBody* RunCut(VyrHybOperator& cut, const char* name, VyrBody* input, VyrKroJournalList& journal) {
  cut.Run();
  VyrBody* const result = cut.GetResult();
  Tell(name, result);
  VyrFace* const face = VyrCellsOf<VyrFace>(input)[1];
  VyrListPtrVyrGeometry images;
  journal.FindLasts(face, images);
  std::printf("Its area is %.1f. Face %u has become", MeasureArea(result), face->GetTag());
  // Prints one tag for each image, so a face that was split shows several and one without images
  // shows none.
  for (VyrGeometry* const image : images) std::printf(" face %u", image->GetTag());
  std::printf(".\n");
  return result;
}

// Keeps what lies below a wavy sheet.
VyrBody* SplitBox(VyrGeoFactory& factory, VyrBody* box) {
  std::vector<VyrMathPoint> poles;
  // Four by four poles, 70 / 3 apart, span -10 to 60 and so overhang the box of 50 by 10 on each
  // side. The cut needs this, as the sheet is not extrapolated. The height depends on the column
  // only: pole 5 lies at x = y = 13.33 with z = 35, and its neighbours in x at 25.
  for (int i = 0; i < 16; ++i) poles.emplace_back(-10 + i % 4 * 70 / 3., -10 + i / 4 * 70 / 3., i % 2 ? 35 : 25);
  // Degree 3 with end knots of multiplicity 4 makes a single cubic patch, which takes exactly four
  // poles each way.
  VyrSurface* const wave = factory.CreateNurbsSurface(3, {0, 70}, {4, 4}, 3, {0, 70}, {4, 4}, poles);
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
  VyrTopData data(nullptr, journal.get());
  const VyrSurLimits limits = wave->GetLimits();
  VyrBody* const sheet = VyrCreateSkin(&factory, &data, wave, &limits);
  const std::unique_ptr<VyrHybSplit> split(
      VyrCreateTopSplitShell(&factory, &data, box, sheet, NEGATIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  return RunCut(*split, "split", box, *journal);
}

// Puts a pipe through the floor.
VyrBody* TrimWithPipe(VyrGeoFactory& factory, VyrBody* half) {
  // The pipe runs from z = -5 to 20. It crosses the floor at 0 but ends below the wave, whose
  // poles are nowhere lower than 25.
  VyrCylinder* const cylinder = factory.CreateCylinder(VyrMathAxis(VyrMathPoint(25, 25, -5)), 10, 0, Vyr2PI, 0, 25);
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
  VyrTopData data(nullptr, journal.get());
  const VyrSurLimits limits = cylinder->GetLimits();
  VyrBody* const pipe = VyrCreateSkin(&factory, &data, cylinder, &limits);
  const std::unique_ptr<VyrHybTrim> trim(
      VyrCreateTopTrimShell(&factory, &data, half, pipe, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  return RunCut(*trim, "trimmed", half, *journal);
}

// Round the hole that a pipe leaves in a plate, 5 away from its border.
void OffsetHole(VyrGeoFactory& factory) {
  VyrBody* const plate = MakeSheet(factory, {0, 0, 0}, {50, 0, 0}, {0, 50, 0});
  VyrCylinder* const cylinder = factory.CreateCylinder(VyrMathAxis(VyrMathPoint(25, 25, -5)), 10, 0, Vyr2PI, 0, 10);
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList);
  VyrTopData data(nullptr, journal.get());
  const VyrSurLimits limits = cylinder->GetLimits();
  VyrBody* const pipe = VyrCreateSkin(&factory, &data, cylinder, &limits);
  const std::unique_ptr<VyrHybSplit> split(
      VyrCreateTopSplitShell(&factory, &data, plate, pipe, POSITIVE_POSITIVE_SIDE, NO_EXTRAPOLATION));
  VyrBody* const holed = RunCut(*split, "holed plate", plate, *journal);

  // The border of the hole is the one that is curved.
  VyrEdge* round = nullptr;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(holed)) {
    VyrMathBox box;
    edge->GetBoundingBox(box);
    // A full circle has its box centred on the hole, and half of one only 5 away, while the
    // straight borders have theirs at a distance of 25. A limit of 12 separates them. The last
    // match is kept, and without a match the edge stays null.
    if (box.GetCenter().DistanceTo(VyrMathPoint(25, 25, 0)) < 12) round = edge;
  }
  const std::unique_ptr<VyrHybBoundary> boundary(
      VyrCreateTopBoundary(&factory, &data, holed, nullptr, round, POINT_CONTINUITY));
  boundary->Run();

  // The same value at both ends makes the law constant.
  const double places[2] = {0, 1}, distances[2] = {5, 5};
  VyrLaw* const law = factory.CreateInterpolatedLaw(2, places, distances);
  const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopEuclidianDistanceTool(&factory, &data, 1, law));
  const std::unique_ptr<VyrTopParallel> parallel(
      VyrCreateTopParallel(&factory, &data, boundary->GetResult(), holed, tool.get()));
  parallel->Run();
  double length = 0;
  // The hole has a radius of 10, so a parallel 5 further out is a circle of about 2 * pi * 15 =
  // 94.248.
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(parallel->GetResult(journal.get()))) length += edge->GetLength();
  std::printf("The parallel of its hole at a distance of 5 is %.3f long.\n", length);
}

void MeasureToBall(VyrGeoFactory& factory, VyrBody* body) {
  VyrTopData data;
  // The ball reaches from x = 80 to 120, and the box ends at x = 50, so a gap of 30 is to be
  // expected.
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
    // Runs from the inside out: join, split, trim, measure. Each step takes the body that the
    // former returned, all in the same factory.
    MeasureToBall(*factory, TrimWithPipe(*factory, SplitBox(*factory, JoinBox(*factory))));
    OffsetHole(*factory);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    status = 1;
  }
  // Reached after a caught exception too, so the container is closed on both paths. The bodies
  // belong to it and must not be used afterwards.
  VyrCloseKroContainer(factory);
  return status;
}
