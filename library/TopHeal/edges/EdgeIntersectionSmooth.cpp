// Surfaces that run smoothly into each other, along the former curves of the edge.
#include <algorithm>

#include "EdgeIntersection.h"
#include "HealReasons.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrSetOfSurParams.h"
#include "VyrSurface.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"

namespace {
// A part of a surface that is widened by lengths in space, as far as they reach in the parameters of a place.
class GrowingDomain {
public:
  // The surface is held by reference, so it must outlive this object. The tolerance is compared
  // with the speed of the surface in GetLength, not with a distance between points.
  GrowingDomain(const VyrSurface& surface, const VyrSurLimits& limits, double tolerance)
      : surface_(surface), tolerance_(tolerance) {
    limits.GetExtremities(lowU_, lowV_, highU_, highV_);
  }
  // Margins add up: a second call moves the low bounds further, whether or not the place lies near
  // them. GrowHigh does the same for the high bounds.
  void GrowLow(const VyrSurParam& at, double margin) {
    lowU_ -= GetLength(at, margin, true);
    lowV_ -= GetLength(at, margin, false);
  }
  void GrowHigh(const VyrSurParam& at, double margin) {
    highU_ += GetLength(at, margin, true);
    highV_ += GetLength(at, margin, false);
  }
  // Cutting waits until the growth is finished, so the bounds may run past the surface in between.
  VyrSurLimits GetLimits() const {
    VyrSurLimits limits;
    limits.SetExtremities(lowU_, lowV_, highU_, highV_, &surface_);
    VyrTopHealCutToSurface(limits, surface_);
    return limits;
  }

private:
  // A step in one parameter covers about speed times step in space, so the margin is divided by
  // the speed at the place. A margin of 0.01 where the derivative has norm 2 gives a step of
  // 0.005. Where the surface hardly moves with the parameter, as in a pole, the margin itself is
  // the step, which avoids dividing by almost zero.
  double GetLength(const VyrSurParam& at, double margin, bool alongU) const {
    VyrMathVector du, dv;
    surface_.EvalFirstDerivatives(at, du, dv);
    const double speed = (alongU ? du : dv).Norm();
    return speed > tolerance_ ? margin / speed : margin;
  }

  const VyrSurface& surface_;
  double tolerance_, lowU_ = 0, lowV_ = 0, highU_ = 0, highV_ = 0;
};

VyrSurLimits GetFaceLimits(const VyrTopOpFace& face) {
  VyrSurLimits limits;
  face.GetFace()->GetParamLimits(limits);
  return limits;
}
}  // namespace

// One smooth end is enough, but none is an error. Missing input leaves the edge unhealed without
// an exception.
void EdgeIntersection::HealSmooth(bool startSmooth, bool endSmooth) {
  // A chain has more places to pass through than the two end guides, so it takes its own path
  // before the guides are checked.
  if (edge_.chain_.Size() != 0) return HealSmoothChain(startSmooth, endSmooth);
  if (!startSmooth && !endSmooth) edge_.ThrowBadTopology();
  if (VyrIsMissing({edge_.GetEdge(), sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface,
                    guides_[0].get(), guides_[1].get()})) {
    return;
  }
  if (edge_.IsHealSmoothInvalidated()) return;
  // In flexible mode no intersection is run: either HealByPLines succeeds, or the failure is
  // counted and thrown.
  if (run_.flexibleMode) {
    if (edge_.HealByPLines(startSmooth, endSmooth)) return;
    ++trials_.nbFailed;
    edge_.ThrowBadTopology(kSmoothNeighbour);
  }
  // The sharpness is measured afresh. A measured zero is dropped, so that later code finds no
  // value instead of a sharpness of 0.
  if (!edge_.IsFreeBorder()) {
    edge_.sharpness_.reset();
    edge_.MeasureSharpness(nullptr);
    if (edge_.sharpness_ && edge_.sharpness_->sharpness == 0) edge_.sharpness_.reset();
  }

  // The intersection must exist before the next three calls, which all configure it. CreateInits
  // receives the start guide first, so init 0 is the start of the edge and init 1 its end; the
  // numbers passed to AddGuides and TakeTangentCurve rely on this.
  CreateTangentIntersection();
  HoldSmoothDomainAroundGuides();
  CreateInits({guides_[0].get(), guides_[1].get()});
  AddGuides(edge_, edge_.GetGuidePCurveTolerance(), 0, 1);
  // Finding no single curve freezes the edge instead of throwing, and healed_ is left as it was.
  if (!RunTangentIntersection()) {
    VyrGetHealContainer(&edge_)->Change(&edge_, VyrTopHealFrozen);
    return;
  }
  TakeTangentCurve(0, 1);
}

// Runs once per object: an intersection or inits left from an earlier attempt are an error, not
// something to replace.
void EdgeIntersection::CreateTangentIntersection() {
  if (intersection_ || inits_[0] || inits_[1]) edge_.ThrowBadTopology();
  intersection_.reset(VyrCreateIntersection(edge_.GetContainer()->GetFactory(), edge_.GetSoftwareConfiguration(),
                                            sides_[0].surface, sides_[1].surface));
  if (!intersection_) edge_.ThrowBadTopology();
  intersection_->SetCheckSurfsOverlap(false);
  // Surfaces that meet smoothly touch along the curve instead of crossing, so tangent solutions
  // are the ones wanted.
  intersection_->SetOnlyTangentComputation(true);
}

// Point i of both sets comes from the same record, params[0] for the first surface and params[1]
// for the second, so the sets stay paired by index.
void EdgeIntersection::CreateInits(const std::vector<const VyrTopHealEndRecord*>& records) {
  const int count = static_cast<int>(records.size());
  inits_[0] = std::make_unique<VyrSetOfSurParams>(sides_[0].surface, count);
  inits_[1] = std::make_unique<VyrSetOfSurParams>(sides_[1].surface, count);
  for (int i = 0; i < count; ++i) {
    inits_[0]->SetPoint(i, records[i]->params[0]);
    inits_[1]->SetPoint(i, records[i]->params[1]);
  }
  // The intersection gets plain pointers while inits_ keeps the ownership. The sets must stay in
  // place until TakeTangentCurve has compared their size with the exits.
  intersection_->SetStartingPoints(inits_[0].get(), inits_[1].get());
}

// The intersection follows the input p-curves of the edge, which runs from one init to the other.
void EdgeIntersection::AddGuides(VyrTopHealEdge& edge, double tolerance, int initAtStart, int initAtEnd) {
  short senses[2] = {1, 1};
  VyrCrvLimits limits[2];
  VyrPCurve* const first = edge.GetPCurveAndLimits(1, &senses[0], &limits[0]);
  VyrPCurve* const second = edge.GetPCurveAndLimits(2, &senses[1], &limits[1]);
  if (VyrIsMissing({first, second})) edge_.ThrowBadTopology();
  // The intersection counts from the start of the first p-curve, not of the edge. If that p-curve
  // runs against the edge, inits 0 and 1 are passed as 1 and 0.
  if (senses[0] == -1) std::swap(initAtStart, initAtEnd);
  // The product of the senses tells whether the two p-curves run the same way: -1 and -1 give 1,
  // while 1 and -1 give -1.
  intersection_->UseGuidePCurves(first, second, limits[0], limits[1], senses[0] * senses[1], tolerance, initAtStart,
                                 initAtEnd);
}

// Exactly one curve is wanted.
bool EdgeIntersection::RunTangentIntersection() {
  // An error from the computation counts as zero curves, so the callers have one kind of failure
  // to handle. Two curves fail as well, since nothing here could choose between them.
  try {
    intersection_->Run();
    trials_.nbCurves = intersection_->GetNumberOfCurves();
  } catch (const VyrError&) {
    trials_.nbCurves = 0;
  }
  if (trials_.nbCurves == 1) return true;
  ++trials_.nbFailed;
  edge_.Trace("\nHealSmooth : pas de courbe trouvee pour l'edge ");
  return false;
}

// Call this after RunTangentIntersection has returned true. The arguments are the inits at the
// start and at the end of this edge, which in a chain need not be 0 and 1. The edge counts as done
// from the first line on, even if the curve turns out to be missing.
void EdgeIntersection::TakeTangentCurve(int initAtStart, int initAtEnd) {
  healed_.isDone = true;
  intersection_->BeginningCurve();
  if (!intersection_->NextCurve()) edge_.ThrowBadTopology();
  healed_.curve = edge_.GetUpdatedHealedCurve();
  if (trials_.nbFailed != 0 || VyrIsMissing({healed_.curve})) return;

  // With one surface on both sides, asking the curve for its p-curve on that surface would be the
  // same question twice and could not tell the sides apart. ChooseSameSurfacePCurves decides then,
  // except outside chains and flexible mode at older levels.
  const bool choosesSides =
      edge_.chain_.Size() != 0 || run_.flexibleMode || run_.IsAtLevel(VyrKroVersionLevel_Fillet_R17SP5);
  if (sides_[0].surface == sides_[1].surface && choosesSides) {
    edge_.ChooseSameSurfacePCurves();
  } else {
    healed_.pcurves[0] = healed_.curve->GetPCurve(sides_[0].surface);
    healed_.pcurves[1] = healed_.curve->GetPCurve(sides_[1].surface);
  }
  if (!healed_.pcurves[0] || !healed_.pcurves[1]) VyrKronull();

  const VyrRawCollint* const exits = intersection_->GetExitNumero();
  // One exit is expected per init, otherwise the numbers below could not be matched to the inits.
  if (!exits || exits->Size() != inits_[0]->GetNumberOfPoints()) edge_.ThrowBadTopology();
  // The exits tell in which order the curve meets the inits. It has to begin at one of the two
  // ends: in a chain with inits 0, 1 and 2, beginning at 1 is an error.
  const int first = (*exits)[1];
  if (first != initAtStart && first != initAtEnd) edge_.ThrowBadTopology();
  // A curve that begins at the init of the edge's start runs with the edge; one that begins at the
  // other end runs against it.
  edge_.SetHealedOrientation(first == initAtStart ? 1 : -1);
  healed_.params[0] = intersection_->GetExitPoint(initAtStart);
  healed_.params[1] = intersection_->GetExitPoint(initAtEnd);

  // This is the straight distance between the ends. A small one is traced but does not stop the
  // healing.
  const double length =
      healed_.curve->EvalPoint(healed_.params[0]).DistanceTo(healed_.curve->EvalPoint(healed_.params[1]));
  if (length < 5 * run_.resolution) edge_.Trace("\n dist petite pour HEC de E_");
  edge_.Trace("\nHealSmooth : courbe std trouvee pour l'edge ");
}

// The domain of each side is the face's own limits, stretched to contain both guides and then
// widened by a margin. It has to be held before the intersection runs.
void EdgeIntersection::HoldSmoothDomainAroundGuides() {
  if (VyrIsMissing({intersection_.get(), sides_[0].face, sides_[1].face, guides_[0].get(), guides_[1].get()})) return;
  // A distance that is already known stands in for the tangent gap and saves ComputeGaps, provided
  // the trigger gap lies above the resolution. A distance that reaches the trigger gap, or ten
  // times the resolution if that is less, is too wide for this healing.
  if (!edge_.gaps_.greatestTangent || !edge_.gaps_.leastTangent) {
    if (edge_.gaps_.distance && run_.edgeTriggerGap >= 1.01 * run_.resolution) {
      if (*edge_.gaps_.distance >= std::min(run_.edgeTriggerGap, 10 * run_.resolution)) edge_.ThrowBadTopology();
      edge_.gaps_.leastTangent = edge_.gaps_.distance;
    } else {
      edge_.ComputeGaps();
    }
  }
  // The margin is at least ten times the resolution. With a resolution of 0.001, a gap of 0.004
  // gives 2 * 0.005 = 0.01, and a gap of 0.02 gives 0.04.
  const double margin = 2 * std::max(edge_.gaps_.leastTangent.value_or(0), 5 * run_.resolution);
  const VyrTopHealEndRecord &start = *guides_[0], &end = *guides_[1];
  const auto getDomain = [&](VyrTopOpFace& face, VyrSurface* surface, const VyrSurParam& from, const VyrSurParam& to) {
    VyrSurLimits limits = GetFaceLimits(face);
    limits.AddInside(from);
    limits.AddInside(to);
    GrowingDomain growing(*surface, limits, run_.lengthTolerance);
    // The low bounds grow by the speed at the start guide and the high bounds by the speed at the
    // end guide, whichever of the two lies lower.
    growing.GrowLow(from, margin);
    growing.GrowHigh(to, margin);
    VyrSurLimits domain = growing.GetLimits();
    // The two flags are required by the call but not read; the domain is returned as it stands
    // afterwards.
    if (run_.surfaceExtrapolationLevel > 0) {
      bool domainChanged = false, surfaceGrew = false;
      VyrTopHealExtrapolateSurfaceLimits(edge_.GetContainer()->GetFactory(), edge_.GetSoftwareConfiguration(), surface,
                                         domain, from, to, domainChanged, surfaceGrew);
    }
    return domain;
  };
  const VyrSurLimits domain1 = getDomain(*sides_[0].face, sides_[0].surface, start.params[0], end.params[0]);
  const VyrSurLimits domain2 = getDomain(*sides_[1].face, sides_[1].surface, start.params[1], end.params[1]);
  intersection_->HoldDomain(domain1, domain2);
}

// ---- A chain of merged edges

void EdgeIntersection::HealSmoothChain(bool startSmooth, bool endSmooth) {
  if (VyrIsMissing({edge_.GetEdge(), sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface})) return;
  if (!startSmooth && !endSmooth) edge_.ThrowBadTopology();
  if (edge_.chain_.Size() < 2 || run_.simplificationMode == 0) edge_.ThrowInvalidInput();
  CreateTangentIntersection();
  HoldSmoothDomainForChain();

  // Init i is the vertex before the chain's edge i + 1.
  const std::vector<VyrTopHealVertex*> vertices = GetChainVertices();
  const int last = edge_.chain_.Size();
  std::vector<const VyrTopHealEndRecord*> records;
  for (int i = 0; i <= last; ++i) {
    // The last vertex has no edge after it and is read from the last edge. With two edges,
    // vertices 0, 1 and 2 use edges 1, 2 and 2.
    VyrTopHealEdge* const edge = edge_.chain_[std::min(i + 1, last)];
    VyrTopHealEndRecord* record = nullptr;
    edge->GetEndSurParams(vertices[i], record);
    // An inner vertex must be a simplified one without a record so far. Its record is made from
    // the topology and then read back; the two outer vertices must already have theirs.
    if (i > 0 && i < last) {
      if (record || !vertices[i]->IsSimplified()) edge_.ThrowBadTopology();
      edge->SetEndSurParamsFromTopology(vertices[i]);
      edge->GetEndSurParams(vertices[i], record);
    }
    if (!record) edge_.ThrowBadTopology();
    records.push_back(record);
  }
  CreateInits(records);
  // Tells whether this edge runs the same way as the chain, and so which outer init lies at its
  // start when the curve is taken.
  bool runsAlongChain = true;
  for (int i = 1; i <= last; ++i) {
    // Each edge has one end of the chain: longer chains are not healed.
    if (vertices[i - 1]->IsSimplified() == vertices[i]->IsSimplified()) edge_.ThrowBadTopology();
    const bool isForward = edge_.chain_[i]->IsStartVertex(vertices[i - 1]);
    if (edge_.chain_[i] == &edge_) runsAlongChain = isForward;
    // Guides are given in the edge's own direction. Edge 2 lies between inits 1 and 2: running
    // forward it passes 1 and 2, running backward 2 and 1.
    AddGuides(*edge_.chain_[i], 10 * run_.resolution, isForward ? i - 1 : i, isForward ? i : i - 1);
  }
  if (RunTangentIntersection()) TakeTangentCurve(runsAlongChain ? 0 : last, runsAlongChain ? last : 0);
}

// From one end of the chain to the other.
std::vector<VyrTopHealVertex*> EdgeIntersection::GetChainVertices() {
  const int count = edge_.chain_.Size();
  std::vector<VyrTopHealVertex*> vertices;
  for (int i = 1; i < count; ++i) {
    vertices.push_back(VyrCastToHealObject(edge_.chain_[i]->GetSharedVertexWith(edge_.chain_[i + 1])));
    if (!vertices.back()) edge_.ThrowBadTopology();
  }
  vertices.insert(vertices.begin(), VyrCastToHealObject(edge_.chain_[1]->GetOtherVertex(vertices.front())));
  vertices.push_back(VyrCastToHealObject(edge_.chain_[count]->GetOtherVertex(vertices.back())));
  // A vertex found twice would make inits ambiguous, so a chain that closes on itself is refused
  // too.
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    if (!vertices[i] || std::count(vertices.begin(), vertices.end(), vertices[i]) != 1) edge_.ThrowBadTopology();
  }
  return vertices;
}

void EdgeIntersection::HoldSmoothDomainForChain() {
  if (edge_.chain_.Size() < 2 || !edge_.chain_.Locate(&edge_)) edge_.ThrowInvalidInput();
  std::vector<const VyrTopHealEndRecord*> records;
  for (VyrTopHealEdge* const edge : edge_.chain_) {
    // The held domain is shared by the chain, so its edges must have the same faces, on the same
    // sides.
    if (edge->sides_[0].face != sides_[0].face || edge->sides_[1].face != sides_[1].face) edge_.ThrowInvalidInput();
    for (const auto* record : {edge->guides_[0].get(), edge->guides_[1].get()}) {
      if (record) records.push_back(record);
    }
  }
  // The gaps are not consulted here: the margin is fixed. It is added once per record, so two
  // records at places of speed 1 with a resolution of 0.001 move a bound by 0.02.
  const double margin = 10 * run_.resolution;
  GrowingDomain domain1(*sides_[0].surface, GetFaceLimits(*sides_[0].face), run_.lengthTolerance);
  GrowingDomain domain2(*sides_[1].surface, GetFaceLimits(*sides_[1].face), run_.lengthTolerance);
  for (const VyrTopHealEndRecord* const record : records) {
    domain1.GrowLow(record->params[0], margin);
    domain1.GrowHigh(record->params[0], margin);
    domain2.GrowLow(record->params[1], margin);
    domain2.GrowHigh(record->params[1], margin);
  }
  intersection_->HoldDomain(domain1.GetLimits(), domain2.GetLimits());
}
