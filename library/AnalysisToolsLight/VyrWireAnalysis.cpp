/*
 * Decides where a wire runs on smoothly from edge to edge and groups its edges into unbroken runs,
 * which can be counted or copied into new wires. Every question about the whole wire goes through
 * FindRuns and GoesOn to CheckJunction, which IsEdgesG1 also calls for two given edges. A junction
 * is judged by tangents and, if a threshold is given, by curvature. Offset laws and gaps in the
 * support decide how much of a break still counts as closed. Mappings for varying laws are made on
 * first use and then kept.
 */
#include "VyrWireAnalysis.h"

#include <algorithm>
#include <cmath>

#include "SaveForDebug.h"
#include "VyrAs.h"
#include "VyrCompositeLaw.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrLocalAnalysis1D.h"
#include "VyrMathCircle.h"
#include "VyrPCurve.h"
#include "VyrPiecewiseConstantLaw.h"
#include "VyrScratch.h"
#include "VyrSelectCurveTool.h"
#include "VyrShellGaps.h"
#include "VyrVariableParallelLaw.h"
#include "VyrVertex.h"

namespace {

bool IsCircle(const VyrEdge& edge) {
  // The curve returned here is owned by the caller.
  const std::unique_ptr<VyrMathCurve> shape(edge.GetCurve()->GetMathCurve());
  return dynamic_cast<const VyrMathCircle*>(shape.get()) != nullptr;
}

void RequireThreshold(double threshold) {
  // Written as a negation so that NaN is refused as well. 0 is excluded because IsCurvatureAlike
  // divides by the threshold.
  if (!(threshold > 0 && threshold <= 1)) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
}

// Of the shell's faces beside an edge there. It may bound others as well, as the rim of a hole does its walls.
std::vector<VyrMathVector> GetNormals(VyrEdge& edge, const VyrCrvParam& at, VyrBody* shell) {
  VyrListPtrVyrCell carriers, faces;
  edge.GetLyingOnCells(shell, carriers);
  for (VyrCell* const carrier : carriers) {
    if (VyrAs<VyrFace>(carrier)) {
      faces.AppendIfAbsent(carrier);
    } else {
      carrier->GetBoundedCells(shell, faces);
    }
  }
  std::vector<VyrMathVector> normals;
  for (const VyrCell* const cell : faces) {
    const auto* const face = static_cast<const VyrFace*>(cell);
    const VyrPCurve* const curve = edge.GetCurve()->GetPCurve(face->GetSurface());
    VyrMathVector normal;
    // A face counts only if the edge has a curve on its surface and a normal exists there, so the
    // result may be empty.
    if (curve && face->EvalNormal(curve->EvalSurParam(edge.GetCurve()->ConvertParam(at, curve)), normal))
      normals.push_back(normal);
  }
  return normals;
}

std::shared_ptr<VyrVariableParallelLaw> MakeMappings(VyrWire* wire, int mode, VyrSoftwareConfiguration* configuration) {
  VyrListPtrVyrEdge edges;
  std::vector<int> orientations;
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    short orientation = 1;
    edges.Append(static_cast<VyrEdge*>(wire->GetCell(i, &orientation)));
    orientations.push_back(orientation);
  }
  const int count = edges.Size(), ends[2] = {0, count - 1}, types[2] = {0, 0};
  // GetMapping uses only the mapping laws of this object, so two points of value 1 at the ends of
  // the wire are enough for its radius law.
  const double places[2] = {0, 1}, values[2] = {1, 1}, derivatives[2] = {0, 0};
  return std::make_shared<VyrVariableParallelLaw>(wire->GetFactory(), configuration, count, edges, orientations.data(),
                                                  wire->IsClosed(), 2, ends, places, values, types, derivatives, mode);
}

}  // namespace

VyrWireAnalysis::VyrWireAnalysis(VyrWire* wire, VyrLaw* law, int mode, VyrSoftwareConfiguration* configuration)
    : wire_(wire), law_(law), configuration_(configuration) {
  if (!wire) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  // Without a law, or with a piecewise constant one, no mappings are made.
  if (!law || law->IsATypeOf(VyrPiecewiseConstantLaw::kTypeId)) return;
  static int told = 0;
  if (!configuration) vyrkroerrordebug(told);
  isMapped_ = true;
  mappingMode_ = mode;
}

// ---- One junction

VyrWireAnalysis::End VyrWireAnalysis::GetEnd(VyrEdge* edge, short orientation, short side) {
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  // Side 1 is where the wire enters the edge, -1 where it leaves. An edge run backwards is left at
  // its start: -1 * -1 = 1.
  return side * orientation == 1 ? End{edge, orientation, edge->GetStartVertex(), start}
                                 : End{edge, orientation, edge->GetEndVertex(), end};
}

VyrWireAnalysis::Place VyrWireAnalysis::GetPlace(const End& end) const {
  Place place;
  VyrEdgeCurve* const own = end.edge->GetCurve(&place.sense);
  // The sense becomes the direction of the curve along the wire.
  place.sense *= end.orientation;
  place.curve = own;
  place.at = end.at;
  if (!selectTool_ || !own) return place;
  short orientation = 1;
  selectTool_->GetCurve(end.edge, place.curve, orientation);
  if (!place.curve || place.curve == own) return place;
  // The parameter and the sense belong to the edge's own curve, so both must follow when the tool
  // gives another one. A null curve is passed on for CheckJunction to report.
  place.at = own->ConvertParam(end.at, place.curve);
  place.sense *= own->GetOrientation(place.curve);
  return place;
}

int VyrWireAnalysis::IsEdgesG1(VyrEdge* edge1, short orientation1, int, VyrEdge* edge2, short orientation2,
                               int position2, double tolerance) {
  if (!edge1 || !edge2) return 0;
  // Gives 1 for smooth and 0 for a break, or -1 when a curve is missing. position2 counts from 1
  // and selects the mapping of the second edge.
  return CheckJunction(GetEnd(edge1, orientation1, -1), GetEnd(edge2, orientation2, 1), position2, tolerance, {});
}

// Estimates how much of the break in direction comes from the joint itself, so that CheckJunction
// can forgive that part.
VyrWireAnalysis::TurnInGap VyrWireAnalysis::GetTurnInGap(const End& before, const End& after) const {
  VyrEdgeCurve *const curve = before.edge->GetCurve(), *const next = after.edge->GetCurve();
  if (!curve || !next) return {};
  const double curvature =
      std::min(VyrLocalAnalysis1D(curve, before.at).GetCurvature(), VyrLocalAnalysis1D(next, after.at).GetCurvature());
  // The turn the wire would have made across the joint, at the lesser curvature to forgive no more
  // than both edges support. Curvatures 0.5 and 0.2 with ends 0.1 apart give 0.02 radians.
  TurnInGap turn{curvature * curve->EvalPoint(before.at).DistanceTo(next->EvalPoint(after.at)), 0};

  // Edges in space have none.
  VyrMathVector normal, other, arriving, leaving;
  for (const VyrMathVector& first : GetNormals(*before.edge, before.at, support_)) {
    // Along an edge the wire lies on two faces: it goes on from each on the one that leans least.
    for (const VyrMathVector& second : GetNormals(*after.edge, after.at, support_)) {
      if (std::abs(first * second) > std::abs(normal * other)) normal = first, other = second;
    }
  }
  // Normals may point to opposite sides of the sheet, so the second is turned to agree with the
  // first.
  if (normal * other < 0) other = -other;
  if (normal * other <= 0 || !before.edge->GetTangent(before.at, arriving) ||
      !after.edge->GetTangent(after.at, leaving)) {
    return turn;
  }
  arriving *= before.orientation, leaving *= after.orientation;
  // The second face turned into the first one.
  const VyrMathVector axis = other ^ normal;
  // Rotates leaving by the rotation that takes other onto normal. Its axis has the sine of the
  // angle as length, so no angle is computed, and the positive product of the normals keeps the
  // divisor above 1.
  const VyrMathVector unfolded =
      leaving * (other * normal) + (axis ^ leaving) + axis * ((axis * leaving) / (1 + other * normal));
  // Only the part of the break that vanishes once the faces are level is forgiven. Where unfolding
  // makes it worse, nothing is added.
  turn.angle += std::max(0.0, arriving.GetAngleTo(leaving) - arriving.GetAngleTo(unfolded));
  // Half the squared sine is close to 1 minus the cosine: faces leaning by 0.1 radians give about
  // 0.005.
  turn.parting = axis.SquareNorm() / 2;
  return turn;
}

// Gives 1, 0 or -1 as for IsEdgesG1. With a threshold the answer is about curvature alone, which
// is looked at only if the tangents agree.
int VyrWireAnalysis::CheckJunction(const End& before, const End& after, int position, double tolerance,
                                   CurvatureThreshold threshold) const {
  for (const VyrEdge* const edge : {before.edge, after.edge}) {
    if (!edge->GetStartVertex() || !edge->GetEndVertex()) return VyrKronull(), 0;
  }
  // Null when the edges do not share a vertex. The curves alone then decide, and no gap is
  // measured.
  VyrVertex* const common = before.vertex == after.vertex ? before.vertex : nullptr;
  // A break that opens no gap beside the wire.
  double squareSine = 0;
  const double offset = GetOffset(law_, position, after.at);
  const double resolution = wire_->GetTolerance().GetResolution();
  double gap = common && support_ ? VyrGetGapUnder(common, support_) : 0;
  if (gap < resolution / 100) gap = 0;  // rounding opens no joint
  const double slack = std::max(resolution, gap);
  const TurnInGap turn = gap > 0 ? GetTurnInGap(before, after) : TurnInGap();
  // Panels that were joined with a gap lean, too: what opens no wider than the gap is no corner.
  constexpr double kMostLean = 0.05;
  // The angle at which an offset opens by the gap, capped at 0.05. A gap of 0.02 under an offset
  // of 2 allows 0.01; without an offset the ratio is 1 and the cap applies.
  if (gap > 0) tolerance = std::max(tolerance, std::min(kMostLean, gap / std::max(std::abs(offset), gap)));
  tolerance += turn.angle;
  // Reads squareSine by reference, so it has the right value only after one of the tests below has
  // set it.
  const auto getOpening = [&] { return std::max(0.0, std::sqrt(squareSine) - turn.angle) + turn.parting; };
  // The offset times the opening is about the width of the gap that a break leaves beside the
  // wire.
  const auto staysClosed = [&] { return std::abs(offset) * getOpening() < slack; };

  bool isTangent = false, isSmooth = false, isG1 = false;
  if (common && (!selectTool_ || acceptsSmoothVertices_)) {
    double angle = 0;
    // The vertex can settle the matter without the curves. It knows only the edges' own curves, so
    // a select tool rules it out unless smooth vertices are accepted.
    isTangent = common->GetContinuity(before.edge, after.edge, wire_->GetTolerance().GetSharpnessAngle() + turn.angle,
                                      &angle) == 2;
    isG1 = isSmooth = isTangent;
    squareSine = std::pow(std::sin(angle), 2);
  }
  Place places[2];
  const auto findPlaces = [&] {
    places[0] = GetPlace(before), places[1] = GetPlace(after);
    if (places[0].curve && places[1].curve) return true;
    VyrKronull();
    return false;
  };
  // With a shared vertex, no tool and smooth vertices not accepted, the answer of the vertex
  // stands.
  if (!isG1 && (selectTool_ || !common || acceptsSmoothVertices_)) {
    if (!findPlaces()) return -1;
    VyrMathVector tangents[2];
    for (int i : {0, 1}) {
      tangents[i] = places[i].curve->EvalFirstDerivative(places[i].at);
      if (tangents[i].Normalize() == 0) tangents[i] = {1, 0, 0};
      if (places[i].sense == -1) tangents[i] = -tangents[i];
    }
    isTangent = tangents[0].GetAngleTo(tangents[1]) <= tolerance;
    squareSine = (tangents[0] ^ tangents[1]).SquareNorm();
    // The sine is 0 for a wire that turns straight back too, so the product of the tangents must
    // be positive.
    isSmooth = tangents[0] * tangents[1] > 0 && squareSine < tolerance * tolerance;
    isG1 = isSmooth && staysClosed();
  }
  bool isG2 = false;
  if (threshold && (isTangent || isG1)) {
    // The places are still unset if the vertex settled the tangents.
    if (!findPlaces()) return -1;
    isG2 = IsCurvatureAlike(places[0], places[1], *threshold);
  }
  if (!acceptsSmoothVertices_) {
    // Where an offset applies, the width it opens decides, even if the vertex called the edges
    // tangent.
    if (isSmooth && (offset != 0 || isMapped_)) {
      isG1 = staysClosed();
    } else if (common) {
      isG1 = isTangent;
    }
  }
  if (threshold) return isG2;
  return isG1 && (!circleLaw_ || IsSmoothWithCircles(before, after, position, getOpening(), slack));
}

// Compares curvature vectors, so equal bends to opposite sides differ. Two flat ends are alike; a
// flat one and a bent one are not.
bool VyrWireAnalysis::IsCurvatureAlike(const Place& before, const Place& after, double threshold) const {
  const VyrTolerance& tolerance = wire_->GetTolerance();
  const double flat = tolerance.GetThreshold() / tolerance.GetScale();
  VyrMathVector curvatures[2];
  const Place* const places[2] = {&before, &after};
  for (int i : {0, 1}) {
    const VyrLocalAnalysis1D shape(places[i]->curve, places[i]->at);
    curvatures[i] = shape.GetMainNormal() * shape.GetCurvature();
  }
  const double least = std::min(curvatures[0].Norm(), curvatures[1].Norm());
  const double greatest = std::max(curvatures[0].Norm(), curvatures[1].Norm());
  if (least <= flat) return greatest <= flat;
  // A threshold of 0.9 with a greatest curvature of 2 allows 2 * 0.1 / 0.9, about 0.22, so 2 and
  // 1.8 pass. At 1 only the flat limit is left.
  return (curvatures[0] - curvatures[1]).Norm() < std::max(flat, greatest * (1 - threshold) / threshold);
}

// The parameter must be one on the edge's own curve, as the mappings are built on it. A constant
// law needs no mapping, and a varying one without a mapping counts as 0.
double VyrWireAnalysis::GetOffset(const VyrLaw* law, int position, const VyrCrvParam& at) const {
  if (!law) return 0;
  double least = 0, greatest = 0;
  law->GetExtrema(least, greatest);
  if (greatest - least < wire_->GetTolerance().GetResolution()) return (least + greatest) / 2;
  const VyrLaw* const mapping = GetMapping(position);
  return mapping ? law->EvalThrough(*mapping, at.GetParam()) : 0;
}

const VyrLaw* VyrWireAnalysis::GetMapping(int position) const {
  if (isMapped_ && !variableLaw_) variableLaw_ = MakeMappings(wire_.get(), mappingMode_, configuration_.get());
  // Positions in the wire count from 1, mapping laws from 0.
  return variableLaw_ ? variableLaw_->GetOneMappingLaw(position - 1) : nullptr;
}

// Called only when there is a circle law.
bool VyrWireAnalysis::IsSmoothWithCircles(const End& before, const End& after, int position, double opening,
                                          double slack) const {
  const double resolution = wire_->GetTolerance().GetResolution();
  double least = 0, greatest = 0;
  circleLaw_->GetExtrema(least, greatest);
  if (greatest - least >= resolution) {
    const VyrLaw* const mapping = GetMapping(position);
    if (!mapping) return true;
    if (VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_ParallelManagePointDiscontinuity)) {
      // The edge before the first one is the last, which matters at the start of a closed wire.
      // The two sides must then have the same offset there.
      const int previous = position > 1 ? position - 1 : wire_->GetNbCells();
      return std::abs(GetOffset(circleLaw_, previous, before.at) - GetOffset(circleLaw_, position, after.at)) <
             resolution;
    }
  }
  const double offset = GetOffset(circleLaw_, position, after.at);
  // A break that opens too wide is refused only beside a circular edge.
  return std::abs(offset) * opening < slack || !(IsCircle(*before.edge) || IsCircle(*after.edge));
}

// ---- The whole wire

bool VyrWireAnalysis::GoesOn(int before, int after, double tolerance, CurvatureThreshold threshold) const {
  short orientations[2] = {1, 1};
  auto* const edge1 = static_cast<VyrEdge*>(wire_->GetCell(before, &orientations[0]));
  auto* const edge2 = static_cast<VyrEdge*>(wire_->GetCell(after, &orientations[1]));
  // What cannot be told is a break.
  return CheckJunction(GetEnd(edge1, orientations[0], -1), GetEnd(edge2, orientations[1], 1), after, tolerance,
                       threshold) == 1;
}

// The junction from the last edge to the first is not looked at, even on a closed wire. An empty
// wire has no runs and passes.
int VyrWireAnalysis::IsG1(double tolerance) {
  return FindRuns(false, tolerance, {}).size() <= 1;
}

int VyrWireAnalysis::IsG2(double threshold) {
  // Stays outside the try, so a bad threshold throws while errors from the analysis give 0.
  RequireThreshold(threshold);
  try {
    return FindRuns(false, wire_->GetTolerance().GetSharpnessAngle(), threshold).size() <= 1;
  } catch (const VyrError&) {
    return 0;
  }
}

// Returns positions in the wire, in order. Every edge is in exactly one run.
std::vector<VyrWireAnalysis::Run> VyrWireAnalysis::FindRuns(bool goesOverStart, double tolerance,
                                                            CurvatureThreshold threshold) const {
  const int count = wire_->GetNbCells();
  std::vector<Run> runs;
  for (int i = 1; i <= count; ++i) {
    if (i == 1 || !GoesOn(i - 1, i, tolerance, threshold)) runs.emplace_back();
    runs.back().push_back(i);
  }
  // On a closed wire the last run may go on into the first. Runs 1 2, 3 4 and 5 become 5 1 2 and 3
  // 4. A single run has nothing to join and must be skipped, since front and back would be the
  // same.
  if (goesOverStart && runs.size() > 1 && wire_->IsClosed() && GoesOn(count, 1, tolerance, threshold)) {
    runs.back().insert(runs.back().end(), runs.front().begin(), runs.front().end());
    runs.front() = std::move(runs.back());
    runs.pop_back();
  }
  return runs;
}

// Makes one wire per run out of the edges of wire_, with their orientations. The body stays in its
// VyrScratch until it is complete.
VyrBody* VyrWireAnalysis::MakeBody(VyrGeoFactory* factory, const std::vector<Run>& runs) const {
  VyrScratch<VyrBody> body(factory, factory->CreateBody());
  for (const Run& run : runs) {
    VyrWire* const wire = body.Get()->CreateWire();
    body.Get()->AddDomain(wire);
    for (const int i : run) {
      short orientation = 1;
      VyrCell* const edge = wire_->GetCell(i, &orientation);
      wire->AddCell(edge, orientation);
    }
  }
  return body.Keep();
}

VyrBody* VyrWireAnalysis::SplitToG1Wires(VyrGeoFactory* factory, double tolerance) {
  if (VyrIsMissing({factory})) return nullptr;
  // The result is kept: until it is deleted, later calls return it whatever factory or tolerance
  // they pass.
  if (!split_ || split_->IsDeleted()) split_ = MakeBody(factory, FindRuns(false, tolerance, {}));
  return split_.get();
}

VyrBody* VyrWireAnalysis::SplitWireToG1Wires(VyrGeoFactory* factory, double tolerance) {
  if (VyrIsMissing({factory})) return nullptr;
  // Unlike SplitToG1Wires, this joins runs over the start of a closed wire and makes a new body on
  // every call.
  return MakeBody(factory, FindRuns(true, tolerance, {}));
}

VyrBody* VyrWireAnalysis::Extract(VyrGeoFactory* factory, const VyrEdge* edge, double tolerance,
                                  CurvatureThreshold threshold) const {
  if (VyrIsMissing({factory})) return nullptr;
  try {
    std::vector<Run> runs = FindRuns(true, tolerance, threshold);
    std::erase_if(runs, [&](const Run& run) {
      return std::none_of(run.begin(), run.end(), [&](int i) { return wire_->GetCell(i) == edge; });
    });
    // Gives null if the edge is not in the wire, or if the wire passes it in two separate runs.
    return runs.size() == 1 ? MakeBody(factory, runs) : nullptr;
  } catch (const VyrError&) {
    return nullptr;
  }
}

VyrBody* VyrWireAnalysis::ExtractG1WireFromEdge(VyrGeoFactory* factory, VyrEdge* edge, double tolerance) {
  return Extract(factory, edge, tolerance, {});
}

VyrBody* VyrWireAnalysis::ExtractG2WireFromEdge(VyrGeoFactory* factory, VyrEdge* edge, double threshold) {
  RequireThreshold(threshold);
  VyrBody* const result = Extract(factory, edge, wire_->GetTolerance().GetSharpnessAngle(), threshold);
  // Runs for a null result as well.
  SaveForDebug("ExtractG2_Result", {wire_.get(), result});
  return result;
}
