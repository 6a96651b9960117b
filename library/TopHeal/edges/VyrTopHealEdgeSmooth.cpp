/*
 * Finds the healed curve of an edge between two surfaces, choosing between point-line, sharp and
 * smooth healing by the smoothness at the two end vertices. The smooth path intersects the
 * surfaces tangentially inside widened face domains, starting from the guide points at the ends
 * and following the input p-curves. The same intersection serves a chain of merged edges, with one
 * more init at the merged vertex. The intersection, its inits, the healed record and the failure
 * count are members shared by the steps, so the steps depend on their order: create the
 * intersection, hold the domain, set the inits, add the guides, run, then take the curve. A
 * failure is counted and then leads to a frozen edge, a retry in flexible mode, or an error.
 */
#include <algorithm>

#include "EdgeHealingTools.h"
#include "HealReasons.h"
#include "VyrBody.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrSetOfSurParams.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"

namespace {
// The code of an edge that is healed as a sharp one, whatever its faces.
constexpr int kSharpOnly = 9;

// A part of a surface that is widened by lengths in space, as far as they reach in the parameters of a place.
class GrowingDomain {
public:
  // The surface is kept by reference and must outlive this object; the limits are only read here.
  GrowingDomain(const VyrSurface& surface, const VyrSurLimits& limits, double tolerance)
      : surface_(surface), tolerance_(tolerance) {
    limits.GetExtremities(lowU_, lowV_, highU_, highV_);
  }
  // The u and v margins are converted separately, since the surface may be stretched differently
  // in each direction.
  void GrowLow(const VyrSurParam& at, double margin) {
    lowU_ -= GetLength(at, margin, true);
    lowV_ -= GetLength(at, margin, false);
  }
  void GrowHigh(const VyrSurParam& at, double margin) {
    highU_ += GetLength(at, margin, true);
    highV_ += GetLength(at, margin, false);
  }
  VyrSurLimits GetLimits() const {
    VyrSurLimits limits;
    limits.SetExtremities(lowU_, lowV_, highU_, highV_, &surface_);
    // Growth takes no notice of where the surface ends, so the limits are cut back to it before
    // they are handed out.
    VyrTopHealCutToSurface(limits, surface_);
    return limits;
  }

private:
  // Divides the length in space by the speed of the surface at this place: a margin of 0.2 where
  // the derivative has norm 4 gives 0.05 in the parameter. Where the speed is within the
  // tolerance, as at a pole, the margin itself is used, which avoids dividing by almost zero.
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

// ---- Choice of the healing

void VyrTopHealEdge::ComputeHealedCurve() {
  // The count goes up on each call, even one that returns early, so repeated healing of the same
  // edge ends in an error.
  if (++trials_.count > kMostAttempts) ThrowInvalidInput();
  // A curve supplied from outside is accepted as it is, unless the input is forced. This must come
  // before the next test, which throws for an edge that is already done.
  if (healed_.curve && HasExternalCurveSpec() && !given_.isForced) {
    healed_.isDone = true;
    return;
  }
  if (healed_.isDone || !IsInitialized() || (IsFreeBorder() && !run_.healFreeBorders)) ThrowBadTopology();
  if (VyrIsMissing({ends_[0].vertex, ends_[1].vertex})) return;
  // The order matters: the free border cases are tried only when the flexible geometry is not
  // kept.
  if (run_.flexibleMode && (KeepsFlexibleGeometry() || (IsFreeBorder() && HealForFreeBorderCases()))) return;
  // Comes before the guide test because it can supply the end that the test would find missing.
  if (isRedrawn_) CompleteRedrawnEnds();
  if ((!guides_[0] || !guides_[1]) && !CanHealWithoutGuide()) return;

  const bool startSmooth = IsLocallySmoothAt(ends_[0].vertex), endSmooth = IsLocallySmoothAt(ends_[1].vertex);
  try {
    if (run_.flexibleMode && HealByPLines(startSmooth, endSmooth)) return;
    // One smooth end is enough for smooth healing; the status code overrides both ends.
    if ((!startSmooth && !endSmooth) || HasStatusCode(kSharpOnly)) {
      HealSharp();
    } else {
      HealSmooth(startSmooth, endSmooth);
    }
    const bool mayFollow = !run_.flexibleMode && run_.simplificationMode == 0 && chain_.Size() == 0;
    if (mayFollow && trials_.nbFailed == 0 && healed_.curve && LeadsRound()) InvalidateSharpCurve(true);
  } catch (const VyrError&) {
    // Older levels pass the error on. From this level it becomes a counted failure, so control
    // goes on to the tests below the catch.
    if (run_.level < VyrKroVersionLevel_Fillet_R19SP4) throw;
    GiveUpHealedCurve();
  }
  // Outside simplification and flexible mode a failure ends here without an error, and the caller
  // has to look at the state of the edge.
  if (trials_.nbFailed == 0) return;
  if (run_.simplificationMode != 0) ThrowBadTopology();
  if (run_.flexibleMode) RetryWithGrownSurfaces();
}

// The other end of a redrawn edge may go along the edge's line with its vertex, or stay.
void VyrTopHealEdge::CompleteRedrawnEnds() {
  // Only one end is completed per call, and the start comes first when both lack a guide.
  VyrTopOpVertex* const other = !guides_[0] ? ends_[0].vertex : !guides_[1] ? ends_[1].vertex : nullptr;
  if (!other) return;
  VyrListPtrVyrTopHealEdge edges;
  if (other->IsComplete()) VyrCastToHealVertex(other)->GetEdges(edges);
  for (VyrTopHealEdge* const edge : edges) {
    VyrTopHealEndRecord* guide = nullptr;
    edge->GetEndSurParams(other, guide);
    if (!guide) continue;
    // The neighbour's parameters belong to its own surfaces, so they are turned into a point in
    // space and located again on both surfaces of this edge. The first neighbour with a record at
    // this vertex decides.
    const VyrMathPoint place = guide->surfaces[0]->EvalPoint(guide->params[0]);
    return SetEndSurParamsOnSurfaces(other, sides_[0].surface, sides_[1].surface, FindOn(sides_[0].surface, place),
                                     FindOn(sides_[1].surface, place));
  }
  SetEndSurParamsFromTopology(other);
}

// An end without guide point belongs to an unsolved or frozen vertex, whose edge stays as it is, or to one that a merge
// of edges has absorbed.
bool VyrTopHealEdge::CanHealWithoutGuide() {
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  // From here on, a non-null start or end means that this end has no guide.
  VyrTopHealVertex* const start = guides_[0] ? nullptr : VyrCastToHealObject(ends_[0].vertex);
  VyrTopHealVertex* const end = guides_[1] ? nullptr : VyrCastToHealObject(ends_[1].vertex);
  if (container->IsSmoothOnly()) {
    if ((start && !start->IsFrozen()) || (end && !end->IsFrozen())) ThrowBadTopology();
    return false;
  }
  if (run_.errorDiagnosisLevel == 3 && ((start && start->IsUnsolved()) || (end && end->IsUnsolved()))) {
    container->AddUnsolvedCell(GetEdge());
    container->Change(this, VyrTopHealUnsolved);
    return false;
  }
  // What remains is healed only for a merged chain with exactly one end lacking a guide, and that
  // end must be a simplified vertex.
  if (chain_.Size() == 0 || (start && end) || !(start ? start : end)->IsSimplified()) {
    ThrowBadTopology(run_.flexibleMode && IsSmooth() ? kSmoothNeighbour : nullptr);
  }
  return true;
}

// Puts the healed record back to its empty state, so that no p-curve or orientation of the failed
// attempt is taken for a result. The raised failure count is what the caller tests afterwards.
void VyrTopHealEdge::GiveUpHealedCurve() {
  ++trials_.nbFailed;
  if (!run_.flexibleMode && run_.level >= VyrKroVersionLevel_TopHeal_R27SP3_SmallFreeze) FreeUnusedGeom();
  // A shared curve is in use elsewhere, so only an own one is removed.
  if (!healed_.isShared) RemoveOwnCurve(healed_.curve);
  healed_.isDone = healed_.isSharp = false;
  ReleaseLater(std::exchange(healed_.curve, nullptr));
  healed_.pcurves[0] = healed_.pcurves[1] = nullptr;
  healed_.poecs[0] = healed_.poecs[1] = nullptr;
  healed_.relativeOrientation = 0;
  healed_.orientation = 1;
  Trace("\nHealSmooth : probleme dans le calcul de courbe (apres X OK) pour l'edge ");
  if (!run_.flexibleMode && run_.simplificationMode == 0) VyrGetHealContainer(this)->Change(this, VyrTopHealFrozen);
}

// The failed run may have left surfaces that reach farther.
void VyrTopHealEdge::RetryWithGrownSurfaces() {
  // Values 1 to 6 allow a retry. The first retry turns 1 into 7, so if the new run fails and comes
  // back here, 7 is out of range and the error ends the recursion.
  if (trials_.grownSurfaces < 1 || trials_.grownSurfaces > 6) {
    VyrKroOutput::GetOut() << "\nIntersection_KO_pour_la_reconstruction_de_l_edge : " << GetEdge()->GetTag() << "\n";
    ThrowBadTopology();
  }
  const bool isFirst = trials_.grownSurfaces == 1;
  if (isFirst) trials_.grownSurfaces = 7;
  // The new run refuses an edge that is marked done, so the old result has to go first.
  ResetHealedGeometry();
  RunComputeHealedCurve();
  if (trials_.nbFailed != 0) ThrowBadTopology();
  if (isFirst) VyrGetHealContainer(this)->GetContext()->SetAutoLightResult(false);
}

// ---- Smooth healing

void VyrTopHealEdge::HealSmooth(bool startSmooth, bool endSmooth) {
  // The chain branches off before the guides are checked, because an edge of a chain may lack the
  // guide at its merged vertex.
  if (chain_.Size() != 0) return HealSmoothChain(startSmooth, endSmooth);
  if (!startSmooth && !endSmooth) ThrowBadTopology();
  if (VyrIsMissing({GetEdge(), sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface, guides_[0].get(),
                    guides_[1].get()})) {
    return;
  }
  if (IsHealSmoothInvalidated()) return;
  if (run_.flexibleMode) {
    if (HealByPLines(startSmooth, endSmooth)) return;
    ++trials_.nbFailed;
    ThrowBadTopology(kSmoothNeighbour);
  }
  if (!IsFreeBorder()) {
    sharpness_.reset();
    MeasureSharpness(nullptr);
    // A measured sharpness of zero is kept as no value at all, so later readers see a value only
    // for a real angle.
    if (sharpness_ && sharpness_->sharpness == 0) sharpness_.reset();
  }

  // The intersection must exist before the next three calls, which all write into it. Init 0 is
  // the start of the edge and init 1 its end.
  CreateTangentIntersection();
  HoldSmoothDomainAroundGuides();
  CreateInits({guides_[0].get(), guides_[1].get()});
  AddGuides(*this, GetGuidePCurveTolerance(), 0, 1);
  if (!RunTangentIntersection()) {
    VyrGetHealContainer(this)->Change(this, VyrTopHealFrozen);
    return;
  }
  TakeTangentCurve(0, 1);
}

void VyrTopHealEdge::CreateTangentIntersection() {
  // Leftovers of an earlier run would mix with the new starting points, so they are refused.
  if (sharpIntersection_ || inits_[0] || inits_[1]) ThrowBadTopology();
  sharpIntersection_.reset(VyrCreateIntersection(GetContainer()->GetFactory(), GetSoftwareConfiguration(),
                                                 sides_[0].surface, sides_[1].surface));
  if (!sharpIntersection_) ThrowBadTopology();
  sharpIntersection_->SetCheckSurfsOverlap(false);
  sharpIntersection_->SetOnlyTangentComputation(true);
}

// Row i holds the same record on both surfaces, so the two sets must stay in step. They are
// members because the intersection is given plain pointers to them and still needs them when it
// runs.
void VyrTopHealEdge::CreateInits(const std::vector<const VyrTopHealEndRecord*>& records) {
  const int count = static_cast<int>(records.size());
  inits_[0] = std::make_unique<VyrSetOfSurParams>(sides_[0].surface, count);
  inits_[1] = std::make_unique<VyrSetOfSurParams>(sides_[1].surface, count);
  for (int i = 0; i < count; ++i) {
    inits_[0]->SetPoint(i, records[i]->params[0]);
    inits_[1]->SetPoint(i, records[i]->params[1]);
  }
  sharpIntersection_->SetStartingPoints(inits_[0].get(), inits_[1].get());
}

// The intersection follows the input p-curves of the edge, which runs from one init to the other.
void VyrTopHealEdge::AddGuides(VyrTopHealEdge& edge, double tolerance, int initAtStart, int initAtEnd) {
  short senses[2] = {1, 1};
  VyrCrvLimits limits[2];
  VyrPCurve* const first = edge.GetPCurveAndLimits(1, &senses[0], &limits[0]);
  VyrPCurve* const second = edge.GetPCurveAndLimits(2, &senses[1], &limits[1]);
  if (VyrIsMissing({first, second})) ThrowBadTopology();
  // The caller gives the inits in the direction of the edge, but the intersection wants them along
  // the first p-curve. With sense -1, inits 0 and 1 become 1 and 0.
  if (senses[0] == -1) std::swap(initAtStart, initAtEnd);
  // The product of the senses tells whether the two p-curves run the same way: 1 and -1 give -1,
  // while -1 and -1 give 1.
  sharpIntersection_->UseGuidePCurves(first, second, limits[0], limits[1], senses[0] * senses[1], tolerance,
                                      initAtStart, initAtEnd);
}

// Exactly one curve is wanted.
bool VyrTopHealEdge::RunTangentIntersection() {
  try {
    sharpIntersection_->Run();
    trials_.nbCurves = sharpIntersection_->GetNumberOfCurves();
  } catch (const VyrError&) {
    // An error counts as no curve, so both kinds of failure take the same path below. Two curves
    // fail as well, since nothing here could choose between them.
    trials_.nbCurves = 0;
  }
  if (trials_.nbCurves == 1) return true;
  ++trials_.nbFailed;
  Trace("\nHealSmooth : pas de courbe trouvee pour l'edge ");
  return false;
}

void VyrTopHealEdge::TakeTangentCurve(int initAtStart, int initAtEnd) {
  // Set before the checks below; if one of them throws and the error is absorbed,
  // GiveUpHealedCurve clears it again.
  healed_.isDone = true;
  sharpIntersection_->BeginningCurve();
  if (!sharpIntersection_->NextCurve()) ThrowBadTopology();
  healed_.curve = GetUpdatedHealedCurve();
  if (trials_.nbFailed != 0 || VyrIsMissing({healed_.curve})) return;

  const bool choosesSides = chain_.Size() != 0 || run_.flexibleMode || run_.level >= VyrKroVersionLevel_Fillet_R17SP5;
  // With one surface on both sides, a lookup by surface cannot tell the two p-curves apart, so
  // they are chosen separately.
  if (sides_[0].surface == sides_[1].surface && choosesSides) {
    ChooseSameSurfacePCurves();
  } else {
    healed_.pcurves[0] = healed_.curve->GetPCurve(sides_[0].surface);
    healed_.pcurves[1] = healed_.curve->GetPCurve(sides_[1].surface);
  }
  if (!healed_.pcurves[0] || !healed_.pcurves[1]) VyrKronull();

  const VyrRawCollint* const exits = sharpIntersection_->GetExitNumero();
  if (!exits || exits->Size() != inits_[0]->GetNumberOfPoints()) ThrowBadTopology();
  // The list counts from 1. Its first entry must be an end of the edge, not a merged vertex, and
  // it gives the orientation: for a start at init 2 and an end at init 0, a first entry of 0 gives
  // -1.
  const int first = (*exits)[1];
  if (first != initAtStart && first != initAtEnd) ThrowBadTopology();
  SetHealedOrientation(first == initAtStart ? 1 : -1);
  healed_.params[0] = sharpIntersection_->GetExitPoint(initAtStart);
  healed_.params[1] = sharpIntersection_->GetExitPoint(initAtEnd);

  const double length =
      healed_.curve->EvalPoint(healed_.params[0]).DistanceTo(healed_.curve->EvalPoint(healed_.params[1]));
  // This is the straight distance between the ends, and a short one is only traced: the curve is
  // still kept.
  if (length < 5 * run_.resolution) Trace("\n dist petite pour HEC de E_");
  Trace("\nHealSmooth : courbe std trouvee pour l'edge ");
}

void VyrTopHealEdge::HoldSmoothDomainAroundGuides() {
  if (VyrIsMissing({sharpIntersection_.get(), sides_[0].face, sides_[1].face, guides_[0].get(), guides_[1].get()}))
    return;
  if (!gaps_.greatestTangent || !gaps_.leastTangent) {
    if (gaps_.distance && run_.edgeTriggerGap >= 1.01 * run_.resolution) {
      // A known gap spares the computation but must stay below the smaller bound. With a
      // resolution of 0.001 and a trigger of 0.1 the bound is 0.01, so 0.004 is taken and 0.01
      // throws.
      if (*gaps_.distance >= std::min(run_.edgeTriggerGap, 10 * run_.resolution)) ThrowBadTopology();
      gaps_.leastTangent = gaps_.distance;
    } else {
      ComputeGaps();
    }
  }
  // The margin is never below ten resolutions. With a resolution of 0.001, a gap of 0.004 gives
  // 0.01 and a gap of 0.008 gives 0.016.
  const double margin = 2 * std::max(gaps_.leastTangent.value_or(0), 5 * run_.resolution);
  const VyrTopHealEndRecord &start = *guides_[0], &end = *guides_[1];
  const auto getDomain = [&](VyrTopOpFace& face, VyrSurface* surface, const VyrSurParam& from, const VyrSurParam& to) {
    VyrSurLimits limits = GetFaceLimits(face);
    // The guide points may lie outside the face, so they are taken in before the margin is added.
    // The low side then uses the surface speed at the start, the high side the one at the end.
    limits.AddInside(from);
    limits.AddInside(to);
    GrowingDomain growing(*surface, limits, run_.lengthTolerance);
    growing.GrowLow(from, margin);
    growing.GrowHigh(to, margin);
    VyrSurLimits domain = growing.GetLimits();
    // The domain has already been cut to the surface, so any reach beyond it has to come from this
    // call.
    if (run_.surfaceExtrapolationLevel > 0) {
      bool domainChanged = false, surfaceGrew = false;
      VyrTopHealExtrapolateSurfaceLimits(GetContainer()->GetFactory(), GetSoftwareConfiguration(), surface, domain,
                                         from, to, domainChanged, surfaceGrew);
    }
    return domain;
  };
  const VyrSurLimits domain1 = getDomain(*sides_[0].face, sides_[0].surface, start.params[0], end.params[0]);
  const VyrSurLimits domain2 = getDomain(*sides_[1].face, sides_[1].surface, start.params[1], end.params[1]);
  sharpIntersection_->HoldDomain(domain1, domain2);
}

// True means that the edge needs no new smooth curve, because the gaps at its vertices stay within
// the trigger. Each early false lets the healing go on.
bool VyrTopHealEdge::IsHealSmoothInvalidated() {
  if (VyrIsMissing({GetEdge()})) return false;
  if (run_.flexibleMode) return KeepsFlexibleGeometry();
  if (run_.simplificationMode != 0 && run_.level >= VyrKroVersionLevel_XSimplif_R28SP1) return false;
  if (VyrIsMissing(
          {sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface, guides_[0].get(), guides_[1].get()}))
    return false;
  VyrTopHealVertex* const vertices[2] = {VyrCastToHealObject(ends_[0].vertex), VyrCastToHealObject(ends_[1].vertex)};
  const VyrTopHealContext* const context = VyrGetHealContainer(this)->GetContext();
  if (VyrIsMissing({vertices[0], vertices[1], context})) return false;
  if (vertices[0]->IsTargetPointFromEdge() || vertices[1]->IsTargetPointFromEdge()) return false;

  if (context->GetLargerGapsMode() != 0) {
    for (VyrTopHealVertex* const vertex : vertices) {
      VyrTopHealEndRecord* record = nullptr;
      GetEndSurParams(vertex, record);
      VyrMathPoint end, guide;
      GetEndPointAt(vertex, end);
      GetEndSurParamsPoint(record, guide);
      // One end that lies farther from its guide point than the trigger is enough to require
      // healing.
      if (end.DistanceTo(guide) > run_.edgeTriggerGap) return false;
    }
  }
  if (IsScar()) return false;
  if (!IsFree()) ThrowBadTopology();
  for (VyrTopHealVertex* const vertex : vertices) {
    // The gap has to be computed afresh before it is compared.
    vertex->ComputeGap(true, false);
    if (vertex->IsGapAboveTrigger()) return false;
  }
  Trace("\n Invalidation du HealSmooth par recup du gap de vertex sur ");
  return true;
}

// ---- A chain of merged edges

void VyrTopHealEdge::HealSmoothChain(bool startSmooth, bool endSmooth) {
  if (VyrIsMissing({GetEdge(), sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface})) return;
  if (!startSmooth && !endSmooth) ThrowBadTopology();
  if (chain_.Size() < 2 || run_.simplificationMode == 0) ThrowInvalidInput();
  CreateTangentIntersection();
  HoldSmoothDomainForChain();

  // Init i is the vertex before the chain's edge i + 1.
  const std::vector<VyrTopHealVertex*> vertices = GetChainVertices();
  const int last = chain_.Size();
  std::vector<const VyrTopHealEndRecord*> records;
  for (int i = 0; i <= last; ++i) {
    // The last vertex has no edge after it, so it is read from the last edge: in a chain of two,
    // vertices 0, 1 and 2 use edges 1, 2 and 2.
    VyrTopHealEdge* const edge = chain_[std::min(i + 1, last)];
    VyrTopHealEndRecord* record = nullptr;
    edge->GetEndSurParams(vertices[i], record);
    if (i > 0 && i < last) {
      // A merged vertex must not have a record yet; one is made from the topology, on the edge
      // that follows it.
      if (record || !vertices[i]->IsSimplified()) ThrowBadTopology();
      edge->SetEndSurParamsFromTopology(vertices[i]);
      edge->GetEndSurParams(vertices[i], record);
    }
    if (!record) ThrowBadTopology();
    records.push_back(record);
  }
  CreateInits(records);
  bool runsAlongChain = true;
  for (int i = 1; i <= last; ++i) {
    // Each edge has one end of the chain: longer chains are not healed.
    if (vertices[i - 1]->IsSimplified() == vertices[i]->IsSimplified()) ThrowBadTopology();
    const bool isForward = chain_[i]->IsStartVertex(vertices[i - 1]);
    if (chain_[i] == this) runsAlongChain = isForward;
    // The inits are given in the edge's own direction: if edge 2 runs backward, it starts at init
    // 2 and ends at init 1.
    AddGuides(*chain_[i], 10 * run_.resolution, isForward ? i - 1 : i, isForward ? i : i - 1);
  }
  // The curve spans the whole chain, but its ends are ordered along this edge. A failed run is
  // only counted here; ComputeHealedCurve then throws, since chains exist only in simplification
  // mode.
  if (RunTangentIntersection()) TakeTangentCurve(runsAlongChain ? 0 : last, runsAlongChain ? last : 0);
}

// From one end of the chain to the other.
std::vector<VyrTopHealVertex*> VyrTopHealEdge::GetChainVertices() {
  const int count = chain_.Size();
  std::vector<VyrTopHealVertex*> vertices;
  for (int i = 1; i < count; ++i) {
    vertices.push_back(VyrCastToHealObject(chain_[i]->GetSharedVertexWith(chain_[i + 1])));
    if (!vertices.back()) ThrowBadTopology();
  }
  vertices.insert(vertices.begin(), VyrCastToHealObject(chain_[1]->GetOtherVertex(vertices.front())));
  vertices.push_back(VyrCastToHealObject(chain_[count]->GetOtherVertex(vertices.back())));
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    // A vertex met twice, as in a closed chain, would give two inits for one place and is refused.
    if (!vertices[i] || std::count(vertices.begin(), vertices.end(), vertices[i]) != 1) ThrowBadTopology();
  }
  return vertices;
}

void VyrTopHealEdge::HoldSmoothDomainForChain() {
  if (chain_.Size() < 2 || !chain_.Locate(this)) ThrowInvalidInput();
  std::vector<const VyrTopHealEndRecord*> records;
  for (VyrTopHealEdge* const edge : chain_) {
    // The records are merged into one domain per side, which makes sense only if the edges have
    // the same faces in the same order.
    if (edge->sides_[0].face != sides_[0].face || edge->sides_[1].face != sides_[1].face) ThrowInvalidInput();
    for (const auto* record : {edge->guides_[0].get(), edge->guides_[1].get()}) {
      if (record) records.push_back(record);
    }
  }
  const double margin = 10 * run_.resolution;
  GrowingDomain domain1(*sides_[0].surface, GetFaceLimits(*sides_[0].face), run_.lengthTolerance);
  GrowingDomain domain2(*sides_[1].surface, GetFaceLimits(*sides_[1].face), run_.lengthTolerance);
  // The growth adds up: two records widen each side by two margins, each converted with the
  // surface speed at its own place.
  for (const VyrTopHealEndRecord* const record : records) {
    domain1.GrowLow(record->params[0], margin);
    domain1.GrowHigh(record->params[0], margin);
    domain2.GrowLow(record->params[1], margin);
    domain2.GrowHigh(record->params[1], margin);
  }
  sharpIntersection_->HoldDomain(domain1.GetLimits(), domain2.GetLimits());
}
