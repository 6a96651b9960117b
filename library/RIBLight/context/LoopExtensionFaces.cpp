// How a loop extension makes its complementary faces in the parameter plane of the initial face's surface.
#include "CreateBorder.h"
#include "FaceChecks.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxedBlendUtilities.h"
#include "VyrComplFace.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLoop.h"
#include "VyrLoopExtension.h"
#include "VyrPLine.h"
#include "VyrRevolutionSurface.h"
#include "VyrRibRegisters.h"
#include "VyrSphere.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrTwistAnalysis.h"
#include "VyrVertex.h"

// ---- The surface

void VyrLoopExtension::SetLoopExtData(VyrBody* body, VyrFace* face, VyrLoop* loop,
                                      VyrSoftwareConfiguration* configuration, bool noMulti, VyrSurLimits* limits,
                                      VyrFace* secondFace, VyrLoop* secondLoop, VyrRawCollPV* oldLoops,
                                      VyrRawCollPV* newLoops) {
  // Leaving here keeps the members as they were, so no complementary face is made.
  if (VyrIsMissing({body, face, loop, configuration})) return;
  body_ = body;
  initialFace_ = face;
  initialLoop_ = loop;
  loopType_ = loop->GetLocation();
  configuration_ = configuration;
  // Empty limits count as none, and GetRectangle then starts from the surface's own box.
  useCallersLimits_ = limits && !limits->IsEmpty();
  if (useCallersLimits_) callersLimits_ = *limits;
  isAtConeLevel_ = VyrIsAtLevel(configuration, VyrKroVersionLevel_Relim_LoopExtensionForCone);
  initialShell_ = VyrTopTools::GetShell(body, face);
  // The loop must bound the very face it is given with; any other pairing is an input error.
  if (loop->GetBoundedCell(nullptr) != face) RIBThrow_BadTopo();
  ReadSurface();
  // Several faces are considered just for a closed surface without a second face. IsTwisted stands
  // last because it may run a whole analysis, and it needs the surface and box set by ReadSurface.
  const bool wantsSeveral =
      VyrComplementairesFixed(configuration) && !noMulti && !secondFace && (closedU_ || closedV_) && !IsTwisted();
  // When the attempt at several faces reports false, control falls through to the single face.
  if (wantsSeveral && CreateMultiCompl(nullptr, secondLoop, oldLoops, newLoops)) return;
  CreateSingleCompl(face, loop, secondFace, secondLoop, oldLoops, newLoops, nullptr, nullptr, nullptr, nullptr);
  CheckDegenerateEdge();  // the rectangle may reach a pole or an apex
}

// Only a turned surface that closes both ways may fold.
bool VyrLoopExtension::IsTwisted() {
  if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_Relim_R28SP2_LoopExt) || !closedU_ || !closedV_ ||
      !surface_->IsATypeOf(VyrRevolutionSurface::kTypeId)) {
    return false;
  }
  const std::unique_ptr<VyrTwistAnalysis> analysis(
      VyrCreateTwistAnalysis(body_->GetFactory(), configuration_, surface_, box_));
  // A failed analysis counts as twisted, which sends SetLoopExtData to the single face instead of
  // several.
  try {
    analysis->Run();
    return analysis->IsTwisted();
  } catch (const VyrError&) {
    return true;
  }
}

void VyrLoopExtension::ReadSurface() {
  // The surface is read once per object; a second call would mix the data of two surfaces.
  if (surface_) throw QuillonInternalError(QuillonFault::Inconsistent);
  if (VyrIsMissing({initialFace_, body_})) return;
  surface_ = initialFace_->GetSurface(&surfaceOrientation_);
  if (VyrIsMissing({surface_})) return;
  // Both closure flags must be set before the box is adjusted, since the choice below and ClampBox
  // depend on them.
  closedU_ = surface_->IsClosedU();
  closedV_ = surface_->IsClosedV();
  isCone_ = surface_->GetBasicSurface()->IsATypeOf(VyrCone::kTypeId);
  box_ = surface_->GetMaxLimits();
  if (closedU_ && ComplementairesFix_2()) {
    FitBoxAlongClosedSurface();
  } else if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_Draft_Junctions_NeutralEqParting)) {
    ClampBox();
  }
}

// All around, and along the surface as far as the face with a margin.
void VyrLoopExtension::FitBoxAlongClosedSurface() {
  const VyrGeoFactory& factory = *surface_->GetFactory();
  const double resolution = factory.GetResolution(), infinite = factory.GetInfinite(), size = factory.GetModelSize();
  double lowU, lowV, highU, highV, faceLowU, faceLowV, faceHighU, faceHighV;
  box_.GetExtremities(lowU, lowV, highU, highV);
  VyrSurLimits face;
  initialFace_->GetParamLimits(face);
  face.GetExtremities(faceLowU, faceLowV, faceHighU, faceHighV);

  // This has to be noted before the infinite ends are replaced, because the last step must then
  // write the box even if nothing else was cut.
  const bool isUnbounded = lowV < resolution - infinite || highV > infinite - resolution;
  if (lowV < resolution - infinite) lowV = -size;
  if (highV > infinite - resolution) highV = size;
  // With a face from 0 to 10 along V and a model size of 10000, the margin is 2 * 10 + 10 = 30. A
  // box from -5000 to 5000 then shrinks to -30 to 40.
  const double height = faceHighV - faceLowV, margin = 2 * height + size / 1000;
  // A surface no longer than about a tenth of the model size gets no margin, and its finite box
  // stays as it is.
  const bool isLong = highV - lowV > resolution + size / 10;
  bool isWholeLength = true;
  if (isLong) {
    isWholeLength = faceLowV - margin <= lowV && faceHighV + margin >= highV;
    // The margin never carries the range past the ends of the box.
    faceLowV = std::max(faceLowV - margin, lowV);
    faceHighV = std::min(faceHighV + margin, highV);
  }
  // U keeps its full range here; V alone is fitted.
  if (isUnbounded || !isWholeLength) box_.SetExtremities(lowU, faceLowV, highU, faceHighV, surface_);
}

void VyrLoopExtension::ClampBox() {
  const VyrGeoFactory& factory = *body_->GetFactory();
  const double infinite = factory.GetInfinite(), size = factory.GetModelSize();
  // From the newer level on, a value within the resolution of infinity already counts as infinite;
  // before it, the value must reach infinity itself.
  const double end = VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_R18SP4) ? infinite - factory.GetResolution()
                                                                                    : std::nextafter(infinite, 0.0);
  double lowU, lowV, highU, highV;
  box_.GetExtremities(lowU, lowV, highU, highV);
  for (double* const low : {&lowU, &lowV}) {
    // The sign follows the end, not the value: an infinite low end becomes -size and an infinite
    // high end +size.
    if (std::abs(*low) > end) *low = -size;
  }
  for (double* const high : {&highU, &highV}) {
    if (std::abs(*high) > end) *high = size;
  }
  if (closedU_ && registers_ && registers_->GetLimitsMode() == 1 &&
      surface_->GetBasicSurface()->IsATypeOf(VyrCylinder::kTypeId)) {
    VyrSurLimits face;
    initialFace_->GetParamLimits(face);
    // In this mode a closed cylinder is not covered all around. With U from 0 to 10 and a face
    // from 4 to 6, the margin is 1 and U becomes 3 to 7.
    const double margin = 0.1 * (highU - lowU);
    lowU = std::max(lowU, face.GetLow().GetU() - margin);
    highU = std::min(highU, face.GetHigh().GetU() + margin);
  }
  box_.SetExtremities(lowU, lowV, highU, highV, surface_);
}

// ---- The faces

VyrSurLimits VyrLoopExtension::GetRectangle() const {
  // The caller's limits win over the box, but both are still widened below until they clear the
  // face.
  VyrSurLimits rectangle = useCallersLimits_ ? callersLimits_ : box_, face;
  initialFace_->GetParamLimits(face);
  // The border must stay this far from the face, so that its edges do not touch the loop that is
  // cut out of it.
  const double margin = 100 * body_->GetTolerance().GetResolution();
  double low[2], high[2], faceLow[2], faceHigh[2], mostLow[2], mostHigh[2];
  rectangle.GetExtremities(low[0], low[1], high[0], high[1]);
  face.GetExtremities(faceLow[0], faceLow[1], faceHigh[0], faceHigh[1]);
  for (const int i : {0, 1}) {
    // A direction that already clears the face at both ends is kept unchanged.
    if (low[i] <= faceLow[i] - margin && high[i] >= faceHigh[i] + margin) continue;
    const double period = surface_->GetPeriod(i + 1);
    if (period > 0 && high[i] - low[i] > period - margin) {
      // All the way round, from the far side of the face.
      low[i] = (faceLow[i] + faceHigh[i] - period) / 2;
      high[i] = low[i] + period;
    } else {
      low[i] = std::min(low[i], faceLow[i] - margin);
      high[i] = std::max(high[i], faceHigh[i] + margin);
    }
  }
  rectangle.SetExtremities(low[0], low[1], high[0], high[1], surface_);
  // The surface is asked to grow first and its limits are read again afterwards, because the
  // rectangle may not go beyond what the surface then covers.
  surface_->Extend(rectangle);
  surface_->GetMaxLimits().GetExtremities(mostLow[0], mostLow[1], mostHigh[0], mostHigh[1]);
  for (const int i : {0, 1}) {
    // A periodic direction is not cut, since a rectangle centred on the face may cross the
    // surface's own limits.
    if (surface_->GetPeriod(i + 1) > 0) continue;
    low[i] = std::max(low[i], mostLow[i]);
    high[i] = std::min(high[i], mostHigh[i]);
  }
  rectangle.SetExtremities(low[0], low[1], high[0], high[1], surface_);
  return rectangle;
}

// Nothing lies beyond the poles of a sphere: what is left of it has no border but the face's own.
bool VyrLoopExtension::ReachesPole() const {
  // ReadSurface must have set the surface; other kinds of surface answer false here, even when
  // they end in a point.
  if (!surface_->GetBasicSurface()->IsATypeOf(VyrSphere::kTypeId)) return false;
  VyrSurLimits face;
  initialFace_->GetParamLimits(face);
  const double resolution = body_->GetTolerance().GetResolution();
  // Reaching one of the two poles is enough.
  return face.GetLow().GetV() < surface_->GetMaxLimits().GetLow().GetV() + resolution ||
         face.GetHigh().GetV() > surface_->GetMaxLimits().GetHigh().GetV() - resolution;
}

void VyrLoopExtension::CreateSingleCompl(VyrFace* face, VyrLoop* loop, VyrFace* secondFace, VyrLoop* secondLoop,
                                         VyrRawCollPV* oldLoops, VyrRawCollPV* newLoops, VyrEdge** edge1,
                                         VyrEdge** edge2, VyrEdge** edge3, VyrEdge** edge4) {
  // Face and loop come together or not at all, and a second face needs its loop.
  if (!face != !loop || (secondFace && !secondLoop)) return VyrKronull();
  const short type = loop ? loop->GetLocation() : loopType_;
  // Type 1 is an outer loop and -1 an inner one; the sign arithmetic below relies on there being
  // no third value.
  if (type != 1 && type != -1) throw QuillonInternalError(QuillonFault::BadPlace);
  if (VyrIsMissing({body_, surface_})) return;

  // From here on the record takes the face away again when anything fails.
  VyrFace* const beyond = body_->CreateFace(surface_, surfaceOrientation_);
  // A rectangle is needed just outside an outer loop. The face beyond an inner loop is bounded by
  // that loop, and with a second face the loops of that face supply the rest of the boundary.
  const bool hasBorder = type == 1 && !secondFace && !ReachesPole();
  auto complFace = std::make_unique<VyrComplFace>(body_, face, loop, configuration_, beyond, nullptr, true);
  if (hasBorder) {
    const VyrSurLimits limits = GetRectangle();
    // The border structure keeps the addresses of these two, so they must live until CreateBorder
    // has returned.
    const VyrSurParam low = limits.GetLow(), high = limits.GetHigh();
    VyrFaceRectangle border;
    border.low = &low, border.high = &high;
    CreateBorder(body_, configuration_, beyond, border);
    complFace->SetCreatedLoop(beyond->GetDomain(1));
    VyrEdge** const told[] = {edge1, edge2, edge3, edge4};
    for (int i = 0; i < 4; ++i) {
      // The edges are handed back in the order of the border's sides; a caller may pass null for
      // those it does not want.
      if (told[i]) *told[i] = border.sides[i];
    }
  }
  if (loop) {
    // The shared loop changes its role on the new face. An outer loop (1) becomes a hole (-1) when
    // a rectangle or a second face surrounds it, and an inner loop (-1) becomes the outer one (1).
    // Without any other boundary, as on a sphere at its pole, it is the outer loop too.
    VyrLoop* const shared = body_->CreateLoop(beyond->GetNbDomains() || secondFace ? -type : 1);
    beyond->AddDomain(shared);
    VyrComplFace::CopyLoop(loop, face, shared, beyond, true);
  }
  if (secondFace) CreatePrevLoops(complFace.get(), secondFace, secondLoop, type == 1, oldLoops, newLoops);
  // Faces made beyond other loops are kept in the records but not listed as neighbours of the
  // initial face.
  if (face == initialFace_ && loop == initialLoop_) facesAdjacentToInitial_.Append(beyond);
  complFaces_.push_back(std::move(complFace));
}

void VyrLoopExtension::CreatePrevLoops(VyrComplFace* complFace, VyrFace* face, VyrLoop* loop, bool outerToo,
                                       VyrRawCollPV* oldLoops, VyrRawCollPV* newLoops) {
  VyrFace* const target = complFace->GetComplementaryFace();
  for (VyrLoop* const other : VyrDomainsOf(face)) {
    const short type = other->GetLocation();
    // The loop given by the caller is left out, and the outer loop is copied just when the caller
    // asks for it, which is when the first loop was an outer one.
    if (other == loop || !(type == -1 || (type == 1 && outerToo))) continue;
    VyrLoop* const copy = complFace->GetCreationBody()->CreateLoop(type);
    target->AddDomain(copy);
    VyrComplFace::CopyLoop(other, face, copy, target, false);
    // When both lists are passed, an old loop and its copy stand at the same position in them.
    if (oldLoops) oldLoops->Append(other);
    if (newLoops) newLoops->Append(copy);
  }
}

// ---- Further rectangles

namespace {
// Of a side, numbered as low u, low v, high u, high v.
constexpr int kBorderSides[] = {VyrFaceRectangle::kLeft, VyrFaceRectangle::kBottom, VyrFaceRectangle::kRight,
                                VyrFaceRectangle::kTop};

// The parameter that stays constant along an edge of the face, and its value.
VyrIsoParameter FindIso(const VyrEdge& edge, const VyrFace& face, double& value) {
  const auto* const line = VyrAs<VyrPLine>(edge.GetPCurve(&face));
  // Edges whose parameter curve is not a line are never treated as sides of a rectangle.
  if (!line) return VyrIsoNone;
  const VyrSurParam start = line->GetStart(), end = line->GetEnd();
  const double tolerance = line->GetTolerance().GetLengthTolerance();
  // U is tested first, so a line shorter than the tolerance in both directions counts as constant
  // in U.
  const bool isU = std::abs(end.GetU() - start.GetU()) < tolerance;
  // The value is written even when neither parameter is constant, so callers must look at the
  // result first.
  value = isU ? start.GetU() : start.GetV();
  return isU ? VyrIsoU : std::abs(end.GetV() - start.GetV()) < tolerance ? VyrIsoV : VyrIsoNone;
}

// The side of a rectangular face that looks to the low or high end; null when the face is no rectangle.
VyrEdge* FindSide(const VyrFace& face, int side) {
  const VyrLoop* const loop = face.GetDomain(1);
  // Just the first loop is examined, and it must have exactly four edges.
  if (!loop || loop->GetNbCells() != 4) return nullptr;
  VyrEdge* found = nullptr;
  double best = 0;
  int count[3] = {0, 0, 0};
  for (int i = 1; i <= 4; ++i) {
    auto* const edge = static_cast<VyrEdge*>(loop->GetCell(i));
    double value = 0;
    const VyrIsoParameter iso = FindIso(*edge, face, value);
    // Four edges with at most two of each kind leave exactly two constant in U and two in V.
    if (iso == VyrIsoNone || ++count[iso] > 2) return nullptr;
    // Sides 0 and 2 are the ends in U, sides 1 and 3 the ends in V.
    if (iso != (side % 2 == 0 ? VyrIsoU : VyrIsoV)) continue;
    // Low sides (0 and 1) take the smaller value, high sides the larger: of edges at U = 0 and U =
    // 5, side 0 gets the first and side 2 the second.
    if (!found || (side < 2 ? value < best : value > best)) found = edge, best = value;
  }
  return found;
}
}  // namespace

bool VyrLoopExtension::AddSupplementaryFace(const unsigned char* sides, const VyrSurLimits& inner,
                                            const VyrSurLimits& outer, const VyrSurParam& model) {
  if (VyrIsMissing({sides, surface_})) return false;
  // From this level on, closed surfaces are turned down quietly; before it, CreateSquareFace
  // throws for them.
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_Relim_R29SP3_DivSupplFace) && (closedU_ || closedV_)) {
    return false;
  }
  // Exactly one of the four flags may be set, as a single call adds a single face.
  if (std::count(sides, sides + 4, 0) != 3) RIBThrow_InvInput();
  const int side = static_cast<int>(std::find_if(sides, sides + 4, [](int on) { return on != 0; }) - sides);
  if (complFaces_.empty()) RIBThrow_InvInput();
  VyrFace* const first = GetComplementaryFace(1);
  VyrEdge* const edge = FindSide(*first, side);
  if (!edge) return false;

  short orientation = 2;
  if (first->GetSurface(&orientation) != surface_ || orientation != surfaceOrientation_) RIBThrow_InvInput();
  // The cast holds because FindSide accepts an edge only if its curve on this face is such a line.
  const auto* const line = static_cast<VyrPLine*>(edge->GetPCurve(first));
  VyrSurLimits band(line->GetStart(), line->GetEnd());
  double low[2], high[2], innerLow[2], innerHigh[2], outerLow[2], outerHigh[2];
  band.GetExtremities(low[0], low[1], high[0], high[1]);
  inner.GetExtremities(innerLow[0], innerLow[1], innerHigh[0], innerHigh[1]);
  outer.GetExtremities(outerLow[0], outerLow[1], outerHigh[0], outerHigh[1]);
  const int across = side % 2;
  // Along the edge the band keeps the edge's own extent; across it, the band fills the gap between
  // inner and outer. With inner U from 0 to 10 and outer U from -5 to 15, side 2 gives 10 to 15
  // and side 0 gives -5 to 0.
  low[across] = side < 2 ? outerLow[across] : innerHigh[across];
  high[across] = side < 2 ? innerLow[across] : outerHigh[across];
  VyrSurParam corner = model;
  corner.SetParams(low[0], low[1]);
  VyrSurParam opposite = model;
  opposite.SetParams(high[0], high[1]);
  VyrFace* const face = CreateSquareFace(body_, configuration_, surface_, {corner, opposite}, orientation, edge, side);
  if (VyrIsMissing({face})) return false;
  CreateSupplementaryFace(face);
  return true;
}

VyrFace* VyrLoopExtension::CreateSquareFace(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
                                            const VyrSurLimits& limits, short, VyrEdge* edge, int side) {
  if (VyrIsMissing({body, configuration, surface, edge})) return nullptr;
  const bool isInside = surface->GetMaxLimits().IsContaining(limits, body->GetFactory()->GetResolution());
  // The limits must lie within the surface, up to the resolution, because nothing is extended here
  // as it is in GetRectangle.
  if (surface->IsClosedU() || surface->IsClosedV() || !isInside || side < 0 || side > 3 || complFaces_.empty()) {
    RIBThrow_InvInput();
  }
  VyrFace* const face = body->CreateFace(surface, surfaceOrientation_);
  const VyrSurParam low = limits.GetLow(), high = limits.GetHigh();
  VyrFaceRectangle border;
  border.low = &low, border.high = &high;
  border.partialEdges = true;
  // The shared edge lies on the opposite side of the new face: for side 2, the high U end of the
  // first face, (2 + 2) % 4 = 0 makes it the left side here.
  border.sides[kBorderSides[(side + 2) % 4]] = edge;
  CreateBorder(body, configuration, face, border);
  return face;
}

void VyrLoopExtension::CreateSupplementaryFace(VyrFace* face) {
  // The record is tied to the initial face and loop, and the new face's own first loop goes in as
  // well.
  complFaces_.push_back(std::make_unique<VyrComplFace>(body_, initialFace_, initialLoop_, configuration_, face,
                                                       face->GetDomain(1), true));
}

// ---- Closed directions

void VyrLoopExtension::ComputeFarIdealParam(bool skip, double low, double high, double min, double max,
                                            double tolerance, bool cone, double, double& result) {
  // Looks for the parameter half a range away from the middle of low to high, first upwards, then
  // downwards. If neither place is usable the result keeps its old value, so the caller must have
  // set it.
  if (skip) return;
  const double middle = (low + high) / 2, half = (max - min) / 2, margin = 100 * tolerance;
  // On a cone nothing may come nearer than ten degrees to the seam when the interval is wide.
  const double degree = (max - min) / 360, tenDegrees = 10 * degree;
  const double ratio = body_ ? body_->GetTolerance().GetThreshold() : VyrGetDefaultTolerance().GetThreshold();
  const bool keepsOffSeam = isAtConeLevel_ && isCone_ && cone && (high - low) / degree > tenDegrees / ratio;

  // With a range of 0 to 360 and an interval from 40 to 80, the middle is 60 and the result 240.
  double far = middle + half;
  if (far <= max) {
    // A value that falls on the end of the range is moved inwards by the margin, so the cut does
    // not coincide with the seam.
    if (max - far < tolerance) far -= margin;
    if (far - high > margin) {
      result = far;
      // An interval from 150 to 200 gives 355, which is pulled back to 350 on a cone. This is done
      // only where 350 still lies beyond the interval.
      if (keepsOffSeam && max - tenDegrees > high) result = std::min(result, max - tenDegrees);
      return;
    }
  }
  // An interval from 200 to 300 would need 430, which is past 360, so the place below is taken:
  // 250 - 180 = 70.
  far = middle - half;
  if (far < min) return;
  if (far - min < tolerance) far += margin;
  if (low - far <= margin) return;
  result = far;
  if (keepsOffSeam && low > min + tenDegrees) result = std::max(result, min + tenDegrees);
}

// Edges that shrank to a point go, and their ends become one vertex.
void VyrLoopExtension::CheckDegenerateEdge() {
  if (VyrIsMissing({body_})) return;
  VyrTopData data(configuration_);
  VyrTopologicalOperator op(body_->GetFactory(), &data, body_);
  for (int i = 1; i <= GetNbComplFaces(); ++i) {
    VyrFace* const face = GetComplementaryFace(i);
    VyrListPtrVyrEdge degenerate;
    CheckFace(body_, face, &degenerate);
    for (VyrEdge* const edge : degenerate) {
      // The vertices must be read before the edge is destroyed.
      VyrVertex *const start = edge->GetStartVertex(), *const end = edge->GetEndVertex();
      // The face has to let go of the edge before the operator destroys it.
      face->RemoveBoundingCell(edge);
      op.DestroyEdge(edge, 0, nullptr, true);
      // An edge that starts and ends at the same vertex leaves nothing to merge.
      if (start != end) op.MergeVertices(start, end);
    }
  }
}
