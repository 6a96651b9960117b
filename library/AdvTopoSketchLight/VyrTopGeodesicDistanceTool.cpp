/*
 * Finds points at a geodesic distance from a wire on a shell: it sends a geodesic from a point,
 * square to the tangent there, and takes the end of that line. Testing and making an image share
 * FindImage, while the variant with a given tangent follows the same path from face and normal to
 * traced line. The side comes from signs multiplied together, among them the face's orientation
 * and the sign of the distance, and the length traced is the absolute distance. Helper bodies live
 * in scratch objects, so just the images asked for remain in the factory.
 */
#include "VyrTopGeodesicDistanceTool.h"

#include "GeodesicFan.h"
#include "ParallelImages.h"
#include "ParallelJunction.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCompositeLaw.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeodesicDistanceToolOld.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLengthOfEdges.h"
#include "VyrLibraryName.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSearchPointOnFaces.h"
#include "VyrShellGaps.h"
#include "VyrSketchGeodesic.h"
#include "VyrTopGeodesicPtPt.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// A geodesic that leaves the factory with this object.
class TracedLine {
public:
  TracedLine(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* shell, VyrFace* face,
             VyrSurParam place, VyrMathVector direction, double length)
      : body_(factory, nullptr) {
    VyrTopData silent(configuration);
    // The geodesic gets pointers to place and direction. Both are parameters taken by value, so
    // they last until the run below is over and the caller's own values are not exposed to it.
    const std::unique_ptr<VyrSketchGeodesic> geodesic(
        VyrCreateGeodesicPointDir(factory, &silent, shell, face, &place, &direction, length, VyrSkillAdvanced));
    if (VyrIsAtLevel(configuration, VyrKroVersionLevel_ParallelGeodesic_PtDirEnhancement)) {
      geodesic->SetFreezeMode(VyrBodyFreezeOff);
    }
    geodesic->Run();
    VyrBody* result = nullptr;
    geodesic->GetResult(result);
    // From here on the scratch object answers for the body, which therefore has to outlive any use
    // of the vertex from GetEnd.
    body_.Replace(result);
  }

  // Null without a line.
  VyrVertex* GetEnd() const {
    const VyrWire* const wire = GetFirstWire(body_.Get());
    return wire ? wire->GetVertex(wire->GetNbCells()) : nullptr;
  }
  double GetLength() const { return VyrGetLengthOfEdges(body_.Get()); }

private:
  VyrScratch<VyrBody> body_;
};

// Where a vertex lies on a shell; no face when it lies beside. On a fold it is a face that holds the tangent, too.
struct PlaceOnShell {
  PlaceOnShell(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* shell, VyrVertex* vertex,
               const VyrMathVector& tangent = {}) {
    constexpr double kAside = 1e-3;
    VyrTopData silent(configuration);
    VyrListPtrVyrFace faces = VyrCellsOf<VyrFace>(shell);
    // Each pass takes one face at the vertex and strikes it off the list, so the loop ends at a
    // face that holds the tangent or when no face is left.
    while (!isHeld) {
      VyrSurParam place;
      VyrCrvParam onEdge;
      VyrEdge* border = nullptr;
      int found = 0;
      VyrSearchPointOnFaces(factory, &silent, &faces, vertex, place, found, onEdge, border, nullptr);
      VyrFace* const next = faces[found];
      VyrMathVector normal;
      if (!next) break;
      // The tangent counts as lying in the face when its share along the normal is at most a
      // thousandth of its length. The default tangent of zero gives 0 <= 0, so the first face with
      // a normal is taken.
      isHeld = next->EvalNormal(place, normal) && std::abs(normal * tangent) <= kAside * tangent.Norm();
      // The first face found is kept as a fallback, and just one that holds the tangent replaces
      // it. A caller that needs the tangent in the face has to look at isHeld.
      if (!face || isHeld) face = next, at = place, edge = border;
      faces.RemoveValue(next);
    }
    if (face) shell->Owns(face, &orientation);
  }

  VyrFace* face = nullptr;
  bool isHeld = false;  // the tangent lies in the face
  VyrSurParam at;
  short orientation = 1;
  VyrEdge* edge = nullptr;  // on a border
};

// The direction beyond a fold with a gap, as it goes on from this face once both are laid out flat.
VyrMathVector TurnIntoFace(const VyrMathVector& direction, const VyrFace& face, const VyrMathVector& normal,
                           VyrVertex& beyond, VyrBody* shell) {
  for (const VyrEdge* const edge : VyrFindGapsUnder(&beyond, shell)) {
    VyrCrvParam place;
    VyrMathVector fold;
    // Passes over gaps that do not border this face or have no tangent at the vertex. If none
    // fits, the direction comes back unchanged.
    if (edge->GetSideInFace(&face) == 0 || !beyond.GetParamOnEdge(edge, place) || !edge->GetTangent(place, fold)) {
      continue;
    }
    const VyrMathVector across = normal ^ fold;
    // The share along the fold stays, and the rest is laid into the face at its full length. With
    // fold x, normal z and direction (0.6, 0, 0.8), along is 0.6, rest is sqrt(1 - 0.36) = 0.8 and
    // across is y, so the result is (0.6, 0.8, 0). The max keeps rounding from putting a negative
    // number under the root.
    const double along = direction * fold, rest = std::sqrt(std::max(direction.SquareNorm() - along * along, 0.));
    return fold * along + across * (direction * across < 0 ? -rest : rest);
  }
  return direction;
}

}  // namespace

VyrTopGeodesicDistanceTool::VyrTopGeodesicDistanceTool(VyrGeoFactory* factory, VyrTopData* topData, short orientation,
                                                       VyrLaw* law)
    : VyrTopDistanceTool(factory, topData, orientation, law) {
  // The inner tool needs the configuration, so without topData none is set.
  if (topData) {
    SetInnerTool(
        std::make_unique<VyrGeodesicDistanceToolOld>(factory, topData->GetSoftwareConfiguration(), orientation, law));
  }
}

short VyrTopGeodesicDistanceTool::GetType() const {
  constexpr short kGeodesic = 4;
  const bool tellsComputation =
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_ParallelGeodesic_InputClean);
  // From this level on the computation is added to the type: computation type 1 gives 5. Below it
  // the answer is plain 4, so callers have to expect both forms.
  return tellsComputation ? kGeodesic + GetComputationType() : kGeodesic;
}

void VyrTopGeodesicDistanceTool::DuplicateTool(VyrTopDistanceTool*& copy) {
  // The new tool gets the side and the law as they were given to this one. Options and the number
  // of auto parallels are not among the constructor's arguments and are copied afterwards. When
  // creation fails, copy is null.
  copy = CastToTopDistanceTool(VyrCreateTopGeodesicDistanceTool(GetFactory(), GetTopData(), GetSide(), GetGivenLaw()));
  if (!copy) return;
  CopyOptionsTo(*copy);
  copy->SetNumberOfAutoParallels(GetNumberOfAutoParallels());
}

// False means that no start could be found. True with an empty image means that there was a start
// but the geodesic gave no line; IsParallelImage keeps the two apart.
bool VyrTopGeodesicDistanceTool::FindImage(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* shell,
                                           VyrGeometry* wire, VyrLaw** mappings, VyrGeometry* vertex,
                                           std::optional<VyrMathPoint>& image) {
  auto* const shellBody = VyrAs<VyrBody>(shell);
  if (VyrIsMissing({factory, shellBody})) return false;
  const ImageStart start(factory, topData, GetCompositeLaw(), mappings, wire, vertex);
  if (!start.IsFound()) return false;
  // So short a distance needs no geodesic: the vertex is its own image.
  if (std::abs(start.distance) < factory->GetResolution()) {
    image = start.vertex->GetMathPoint();
    return true;
  }
  VyrSoftwareConfiguration* const configuration = topData->GetSoftwareConfiguration();
  const PlaceOnShell onShell(factory, configuration, shellBody, start.vertex, start.place.GetTangent());
  VyrMathVector normal;
  if (VyrIsMissing({onShell.face}) || !onShell.face->EvalNormal(onShell.at, normal)) return false;
  // Each sign turns the line to the other side of the wire. Orientation -1, side 1 and a distance
  // of -5 give 1, and the line is traced over a length of 5.
  const int side = onShell.orientation * GetSide() * (start.distance < 0 ? -1 : 1);
  const TracedLine line(factory, configuration, shellBody, onShell.face, onShell.at,
                        (normal ^ start.place.GetTangent()) * side, std::abs(start.distance));
  if (line.GetEnd()) image = line.GetEnd()->GetMathPoint();
  return true;
}

int VyrTopGeodesicDistanceTool::IsParallelImage(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* shell,
                                                VyrGeometry* wire, VyrLaw** mappings, VyrGeometry* candidate,
                                                VyrGeometry* vertex) {
  if (VyrIsMissing({factory})) return 0;
  const AsBody candidateBody(factory, candidate);
  const VyrVertex* const to = GetFirstVertex(candidateBody.Get());
  std::optional<VyrMathPoint> image;
  if (VyrIsMissing({to}) || !FindImage(factory, topData, shell, wire, mappings, vertex, image)) return 0;
  // Gives 1 for a candidate within the resolution of the image, 0 for one further off and -1 when
  // no line was found. Missing input gives 0 as well, through the returns above.
  return image ? image->DistanceTo(to->GetMathPoint()) < factory->GetResolution() : -1;
}

void VyrTopGeodesicDistanceTool::ComputeParallelImage(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* shell,
                                                      VyrGeometry* wire, VyrLaw** mappings, VyrGeometry*& image,
                                                      VyrGeometry* vertex) {
  // Cleared first, so each failure leaves the caller with null.
  image = nullptr;
  std::optional<VyrMathPoint> at;
  if (FindImage(factory, topData, shell, wire, mappings, vertex, at) && at) image = MakeBodyAt(factory, *at, topData);
}

void VyrTopGeodesicDistanceTool::ComputeParallelImageFromTangent(VyrGeoFactory* factory, VyrTopData* topData,
                                                                 VyrGeometry* shell, VyrGeometry* wire,
                                                                 VyrLaw** mappings, VyrGeometry*& image,
                                                                 VyrGeometry* centre, VyrVertex* wireVertex,
                                                                 VyrMathVector& tangent) {
  image = nullptr;
  auto* const shellBody = VyrAs<VyrBody>(shell);
  if (VyrIsMissing({factory, topData, GetCompositeLaw(), shellBody, wire, wireVertex})) return;
  const AsBody wireBody(factory, wire), centreBody(factory, centre);
  // The line starts at the centre and follows the caller's tangent; the vertex on the wire just
  // tells which distance the law gives.
  VyrVertex* const from = GetFirstVertex(centreBody.Get());
  const PlaceOnWire place = FindPlaceOnWire(wireVertex, wireBody.Get());
  if (!place.edge || VyrIsMissing({from})) return;
  const double resolution = factory->GetResolution();
  const double distance = EvalDistance(*GetCompositeLaw(), mappings, place, resolution);
  VyrSoftwareConfiguration* const configuration = topData->GetSoftwareConfiguration();
  const PlaceOnShell start(factory, configuration, shellBody, from, tangent);
  VyrMathVector normal;
  // Unlike in FindImage, a distance below the resolution gives no image here.
  if (std::abs(distance) < resolution || !start.face || !start.face->EvalNormal(start.at, normal)) return;
  const int side = start.orientation * GetSide() * (distance < 0 ? -1 : 1);
  // When no face at the start holds the tangent, it belongs to a face beyond the fold and has to
  // be turned into this one before the product with the normal is taken.
  const VyrMathVector along =
      start.isHeld ? tangent : TurnIntoFace(tangent, *start.face, normal, *wireVertex, shellBody);
  const TracedLine line(factory, configuration, shellBody, start.face, start.at, (normal ^ along) * side,
                        std::abs(distance));
  // The way over a gap belongs to it.
  const double least = std::abs(distance) - resolution - VyrGetGapUnder(wireVertex, shellBody);
  // A line that stopped early is no image. With distance 10, resolution 0.001 and a gap of 0.2, it
  // has to be at least 9.799 long.
  if (!line.GetEnd() || line.GetLength() < least) return;
  VyrTopData silent(configuration);
  image = MakeBodyAt(factory, line.GetEnd()->GetMathPoint(), &silent);
}

std::optional<double> VyrTopGeodesicDistanceTool::FindTurn(VyrBody* shell, const VyrVertex* corner,
                                                           const VyrMathVector& arriving,
                                                           const VyrMathVector& leaving) const {
  double least = 0, greatest = 0;
  GetCompositeLaw()->GetExtrema(least, greatest);
  // The sum of the law's extremes shows on which side it lies as a whole, even where the law
  // varies; together with the tool's side it sets the sense in which the fan is measured.
  const bool isLeft = GetSide() * (least + greatest) > 0;
  // The fan starts from the way back along the arriving line, so going straight on is found at pi
  // and gives a turn of 0, while pi / 2 gives -pi / 2. A negative angle means that the leaving
  // direction was not found.
  const double found = GeodesicFan(GetFactory(), shell, corner, -arriving, isLeft ? -1 : 1).FindAngle(leaving);
  if (found < 0) return std::nullopt;
  return found - VyrPI;
}

// Gives the length of a geodesic between two points on the shell. A failure of the computation
// counts as no way, the same as a missing result, so callers need not catch a VyrError from it.
std::optional<double> VyrTopGeodesicDistanceTool::FindWay(VyrBody* shell, const VyrMathPoint& from,
                                                          const VyrMathPoint& to) const {
  VyrGeoFactory* const factory = GetFactory();
  VyrTopData silent(GetSoftwareConfiguration());
  try {
    // Both end points are temporary bodies, and the scratch objects take them away again even when
    // the run throws.
    const VyrScratch<VyrBody> start(factory, MakeBodyAt(factory, from, &silent)),
        end(factory, MakeBodyAt(factory, to, &silent));
    const std::unique_ptr<VyrTopGeodesicPtPt> geodesic(
        VyrCreateTopGeodesicPtPt(factory, &silent, start.Get(), end.Get(), shell));
    geodesic->Run();
    const VyrScratch<VyrBody> way(factory, geodesic->GetResult());
    if (!way.Get()) return std::nullopt;
    return VyrGetLengthOfEdges(way.Get());
  } catch (const VyrError&) {
    return std::nullopt;
  }
}

// Replaces the faces by the one on which a short trial line from an end of the edge arrives. Faces
// and orientations belong together by index, so both are exchanged at once; if no line is found,
// both stay.
void VyrTopGeodesicDistanceTool::SearchInitSupportFromAdjacentFace(VyrEdge* edge, VyrBody* shell,
                                                                   VyrListPtrVyrCell& faces,
                                                                   VyrRawCollint& orientations) {
  if (VyrIsMissing({GetFactory(), GetTopData(), edge, shell, GetCompositeLaw()})) return;
  double start = 0, unused = 0;
  GetCompositeLaw()->GetParameterRange(start, unused);
  // The law is read where its range starts, or at 0 when that start is not finite.
  const double distance = GetCompositeLaw()->Eval(std::isfinite(start) ? start : 0);
  const VyrCrvLimits limits = edge->GetLimits();
  // The high end is tried just when the low end gave no line.
  for (VyrCrvParam at : {limits.GetLow(), limits.GetHigh()}) {
    VyrSurface* surface = nullptr;
    VyrPCurve* pcurve = nullptr;
    VyrCrvParam onPCurve;
    VyrSurParam onSurface;
    if (!ProjectOnOriginalSurface(edge->GetCurve(), at, surface, pcurve, onPCurve, onSurface)) continue;
    for (int i = 1; i <= faces.Size(); ++i) {
      auto* const face = VyrAs<VyrFace>(faces[i]);
      VyrMathVector normal;
      // The normal is evaluated at a parameter of the projected surface, so it holds just for
      // faces that lie on that same surface.
      if (!face || face->GetSurface() != surface || !face->EvalNormal(onSurface, normal)) continue;
      const VyrMathVector direction =
          (normal ^ pcurve->EvalFirstDerivative(onPCurve)) * (orientations[i] * (distance < 0 ? -1 : 1));
      try {
        const TracedLine line(GetFactory(), GetSoftwareConfiguration(), shell, face, onSurface, direction,
                              std::abs(distance));
        if (!line.GetEnd()) continue;
        const PlaceOnShell end(GetFactory(), GetSoftwareConfiguration(), shell, line.GetEnd());
        // An end on a border does not settle on one face, so the lists stay then. The search is
        // over in either case, as the first line with an end decides.
        if (end.face && !end.edge) faces = {end.face}, orientations = {end.orientation};
        return;
      } catch (const VyrError&) {
        // the next face may give a line
      }
    }
  }
}

VyrDistanceTool* VyrCreateTopGeodesicDistanceTool(VyrGeoFactory* factory, VyrTopData* topData, short orientation,
                                                  VyrLaw* law) {
  // All three are needed; without one of them the caller gets null and no tool is made.
  if (VyrIsMissing({factory, topData, law})) return nullptr;
  return new VyrTopGeodesicDistanceTool(factory, topData, orientation, law);
}

// Passes on to the function above, under the name that the entry point below carries.
VyrDistanceTool* CreateTopGeodesicDistanceTool(VyrGeoFactory* factory, VyrTopData* topData, short orientation,
                                               VyrLaw* law) {
  return VyrCreateTopGeodesicDistanceTool(factory, topData, orientation, law);
}

namespace {
const VyrEntryPoint make(kVyrLibraryName, "CreateTopGeodesicDistanceTool", &CreateTopGeodesicDistanceTool);
}
