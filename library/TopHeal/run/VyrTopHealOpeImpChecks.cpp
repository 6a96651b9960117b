/*
 * Compares the healed body with the input by measuring gaps at vertices and edges, and by looking
 * at how faces meet along junctions. Some checks come in two halves: CheckIfLargerGapsInResult_avt
 * stores the original gaps on the healed objects before CheckIfLargerGapsInResult reads them, and
 * CheckPreproForFlexible collects edges with their sharpness before the result exists. Limits are
 * expressed in multiples of the resolution, so they scale with the model. Outcomes are returned as
 * counts and lists, or thrown where a result is missing or a point has not moved as asked.
 */
#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "HealReasons.h"
#include "HealedCrossings.h"
#include "TopoUtilitiesForLight.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

// Whether the result is worse than the input: gaps that have grown or are left, faces that meet in another way.

namespace {
// A container bound to one shell answers with that shell; otherwise the shell is looked up from
// the cell. The cell must belong to the input body here, and to the result body in
// GetResultShellOf.
VyrShell* GetInputShellOf(const VyrTopHealContainer& container, VyrCell* cell) {
  return container.HasShell() ? container.GetShell() : VyrTopTools::GetShell(container.GetBody(), cell);
}

VyrShell* GetResultShellOf(const VyrTopHealContainer& container, VyrCell* cell) {
  return container.HasShell() ? container.GetResultHolder() : VyrTopTools::GetShell(container.GetResultBody(), cell);
}

// Cells by the gap that they had and have. Smaller ones than a healing is asked for do not count.
class GapReport {
public:
  GapReport(double resolution, double smallest) : resolution_(resolution), smallest_(smallest) {}

  // Whether it has grown too much.
  bool Add(double before, double after) {
    // Pairs that are small on both sides leave before Count, so they affect neither the classes
    // nor the sums. Pairs that pass are counted even if they turn out not to have grown.
    if (std::max(before, after) < smallest_) return false;
    Count(before, after);
    const double huge = kHuge * resolution_;
    // With a resolution of 0.001, going from 0.002 to 0.0025 is as before, but 0.002 to 0.004 has
    // grown. From 0.0995 to 0.1002 is less than one resolution, yet it crosses the limit of 100
    // resolutions and therefore counts as grown.
    const bool isAsBefore = after < before + resolution_ && (after < huge || before > huge);
    if (after < smallest_ || isAsBefore) return false;
    ++nbGrown_;
    nbStops_ += MayStopRun(before, after);
    return true;
  }
  int GetNbGrown() const { return nbGrown_; }
  // The sums matter even when no cell has grown: many cells that each gain half a resolution pass
  // one by one but still raise the total.
  bool IsPositive() const { return nbGrown_ == 0 && sumAfter_ <= sumBefore_; }

  void Write(const char* kind, const char* name) const {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << "\n NbLGaps_" << kind << "  = " << nbGrown_ << "\n NbStops_" << kind << "  = " << nbStops_;
    for (std::size_t i = 0; i < std::size(kClasses); ++i) {
      out << "\n Nb" << kind << "GapOld" << kClasses[i] << " = " << before_[i] << "\n Nb" << kind << "GapNew"
          << kClasses[i] << " = " << after_[i];
    }
    out << "\n " << kind << "GapMax = " << maxBefore_ << " -> " << maxAfter_ << "\n EvolHT pour les " << name
        << (IsPositive() ? " positive" : " mitigee");
  }

private:
  static constexpr int kHuge = 100;  // in resolutions
  // Lower bounds in resolutions. The counters before_ and after_ are indexed in parallel, so a new
  // class also needs larger arrays.
  static constexpr int kClasses[] = {kHuge, 10, 2, 1};

  void Count(double before, double after) {
    for (std::size_t i = 0; i < std::size(kClasses); ++i) {
      // The classes overlap: a gap of 50 resolutions counts in those of 10, 2 and 1, but not in
      // that of 100.
      before_[i] += before > kClasses[i] * resolution_;
      after_[i] += after > kClasses[i] * resolution_;
    }
    sumBefore_ += before;
    sumAfter_ += after;
    maxBefore_ = std::max(maxBefore_, before);
    maxAfter_ = std::max(maxAfter_, after);
  }
  bool MayStopRun(double before, double after) const {
    const double r = resolution_, huge = kHuge * r;
    if (after > huge && before < huge) return true;
    // The allowed growth depends on the old gap. From 20 resolutions the limit is 24, from 200 it
    // is 1.05 * 200 + 50 = 260, and from 1000 upwards any gap above the old one counts. In
    // addition, the new gap must exceed 10 resolutions.
    const double factor = before < huge ? 1.2 : before < 10 * huge ? 1.05 : 1.0;
    const double margin = before < huge || before >= 10 * huge ? 0.0 : huge / 2;
    return after > 10 * r && after > factor * before + margin;
  }

  double resolution_, smallest_;
  int before_[4] = {}, after_[4] = {};
  double sumBefore_ = 0.0, sumAfter_ = 0.0, maxBefore_ = 0.0, maxAfter_ = 0.0;
  int nbGrown_ = 0, nbStops_ = 0;
};
}  // namespace

// Cells that were noted as unsolved without stopping the work turn into an error here.
void VyrTopHealOpeImp::ThrowForDelayedErrors() {
  if (container_->GetNbUnsolvedCells() != 0) ThrowBadTopology();
}

// ---- Gaps that have grown

void VyrTopHealOpeImp::CheckIfLargerGapsInResult_avt() {
  if (!options_.globalHealing || options_.sketcherMode) return;
  const bool splitsGaps = debug_.isOn || VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R27SP2_GapR);
  const auto measureVertex = [&](VyrTopHealVertex* vertex) {
    VyrVertex* const cell = vertex->GetVertex();
    VyrShell* const shell = GetInputShellOf(*container_, cell);
    double gap = 0.0;
    ComputeGapOnVertex(configuration_, cell, body_, gap, shell, nullptr);
    vertex->SetOrigGap(gap);
    if (!splitsGaps || gap <= options_.vertexTriggerGap) return;
    double part = 0.0;
    ComputeReductibleGap(factory_, configuration_, body_, shell, cell, part);
    if (part > gap) VyrKroOutput::GetOut() << "\nPb coh gap irr : " << part << " > " << gap;
    // A gap of 0.005 with a part of 0.002 leaves 0.003. The two come from separate computations,
    // so the part may exceed the gap; the maximum then keeps the difference from going negative.
    vertex->SetOrigReducibleGap(std::max(0.0, gap - part));
  };
  for (int i = 1; i <= container_->GetNbScarVertices(); ++i) measureVertex(container_->GetScarVertex(i));
  for (int i = 1; i <= container_->GetNbFreeVertices(); ++i) measureVertex(container_->GetFreeVertex(i));

  const auto measureEdge = [&](VyrTopHealEdge* edge) {
    // Free borders are left without an original gap and so stay out of the comparison.
    if (edge->IsFreeBorder()) return;
    VyrEdge* const cell = edge->GetEdge();
    VyrShell* const shell = GetInputShellOf(*container_, cell);
    double gap = 0.0, whole = -1.0, tangent = -1.0;
    VyrTopHealComputeEdgeGap(factory_, configuration_, shell, body_, cell, gap);
    VyrTopHealEvalEdgeConnection(factory_, configuration_, shell, body_, cell, false, whole, &tangent);
    edge->SetOrigGapECQ(gap);
    edge->SetOrigGapCC(tangent);
    // Two ways of measuring the same gap may differ by up to one resolution before debug mode
    // reports it. The whole gap serves only this comparison; the tangent one is stored.
    if (debug_.isOn && std::abs(whole - gap) > resolution_) {
      VyrKroOutput::GetOut() << "\nHEdg_" << cell->GetTag() << "Gap/ECQ = " << gap << " et Gap/CC = " << whole;
    }
  };
  for (int i = 1; i <= container_->GetNbScarEdges(); ++i) measureEdge(container_->GetScarEdge(i));
  for (int i = 1; i <= container_->GetNbFreeEdges(); ++i) measureEdge(container_->GetFreeEdge(i));
}

// Returns the number of vertices and edges whose gap has grown, or -1 when the comparison does not
// apply. Callers must tell -1 from 0, which means that it was made and found nothing.
int VyrTopHealOpeImp::CheckIfLargerGapsInResult(unsigned char& flag) {
  flag = 0;
  if (options_.sketcherMode || !options_.globalHealing) return -1;
  if (!container_->GetResultBodyIfAny()) ThrowBadTopology();
  VyrBody* const body = container_->GetResultBody();
  VyrKroOutput& out = VyrKroOutput::GetOut();
  const auto tell = [&](bool isTrue, const char* text) {
    if (isTrue) out << text;
  };

  GapReport ofVertices(resolution_, options_.vertexTriggerGap);
  for (int i = 1; i <= container_->GetNbHealVertices(); ++i) {
    VyrTopHealVertex* const vertex = container_->GetHealVertex(i);
    // Only scar and free vertices were measured beforehand, so a new macro point on another one
    // would escape the comparison. Debug mode treats that as an error.
    if (debug_.isOn && !vertex->IsScar() && !vertex->IsFree() && vertex->HasNewMacroPoint()) ThrowBadTopology();
    if (!vertex->HasOrigGap()) continue;
    VyrVertex* const result = vertex->GetNewVertex();
    if (!result) ThrowBadTopology();
    double gap = 0.0;
    ComputeGapOnVertex(configuration_, result, body, gap, GetResultShellOf(*container_, result), nullptr);
    // Add has to stay the first operand: it does the counting, and with the debug test in front
    // nothing would be counted in a normal run.
    if (!ofVertices.Add(vertex->GetOrigGap(), gap) || !debug_.isOn) continue;
    out << "\n Agrandissement Gap confirme : " << gap << " > OrigGap = " << vertex->GetOrigGap();
    tell(vertex->IsFrozen(), "  ce sommet est frozen");
    tell(vertex->HasFrozenEdge(), "  ce sommet est borde par une arete frozen");
    tell(vertex->HasFailedIntersectionEdge(), "  ce sommet est borde par une X KO");
    tell(vertex->HasInvalidatedEdge(), "  ce sommet est borde par une arete invalidee");
  }

  GapReport ofEdges(resolution_, options_.edgeTriggerGap);
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    if (!edge->HasOrigGapECQ()) continue;
    if (debug_.isOn && !edge->HasOrigGapCC()) ThrowBadTopology();
    if (edge->IsFreeBorder()) continue;
    VyrEdge* const result = edge->GetResultEdge();
    // An edge that had an original gap must still have a result, otherwise the comparison would
    // silently leave it out.
    if (!result) ThrowBadTopology();
    double gap = 0.0;
    VyrTopHealComputeEdgeGap(factory_, configuration_, GetResultShellOf(*container_, result), body, result, gap);
    if (!ofEdges.Add(edge->GetOrigGapECQ(), gap) || !debug_.isOn) continue;
    out << "\n Agrandissement Gap confirme : " << gap << " > OrigGap = " << edge->GetOrigGapECQ();
    tell(edge->IsFrozen(), "  cette arete est frozen");
    tell(edge->GetNbKO() != 0, "  cette arete a une X KO");
    tell(edge->GetNbInvalidations() != 0, "  cette arete a ete invalidee/GP");
  }

  if (debug_.isLight) {
    if (modes_.gapCreationTolerance > resolution_) out << "\n _GapCreationTol = " << modes_.gapCreationTolerance;
    out << "\n _VtxTriggerGap  = " << options_.vertexTriggerGap << "\n _EdgTriggerGap  = " << options_.edgeTriggerGap;
    ofVertices.Write("V", "sommets");
    ofEdges.Write("E", "aretes");
    out << (ofVertices.IsPositive() && ofEdges.IsPositive() ? "\n Evolution globale positive"
                                                            : "\n EvolHT globale mitigee");
  }
  return ofVertices.GetNbGrown() + ofEdges.GetNbGrown();
}

// Checks both ends of each edge with a failed intersection. A vertex shared by two such edges is
// checked twice, and an end that is not a healed vertex is skipped.
void VyrTopHealOpeImp::CheckHealedCurvesRes() {
  if (largerGapsLevel_ == 0) ThrowInvalidInput();
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    const VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    if (edge->GetNbKO() == 0) continue;
    for (VyrTopOpVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (VyrTopHealVertex* const vertex = VyrCastToHealVertex(end)) vertex->CheckHealedCurves();
    }
  }
}

// ---- Gaps that are left

void VyrTopHealOpeImp::ListGaps(const std::vector<EdgeGap>& found, VyrListPtrVyrEdge& edges, VyrListPtrVyrEdge* images,
                                VyrRawColldouble* gaps, VyrRawColldouble* others) {
  edges.RemoveAll();
  if (images) images->RemoveAll();
  if (gaps) gaps->RemoveAll();
  if (others) others->RemoveAll();
  for (const EdgeGap& one : found) {
    edges.Append(one.edge);
    if (images) images->Append(one.input);
    if (gaps) gaps->Append(one.gap);
    if (others) others->Append(one.other);
  }
}

// Computed at the first call and kept for the later ones, so it must not be asked before the
// result is final.
const std::vector<VyrTopHealOpeImp::EdgeGap>& VyrTopHealOpeImp::GetResidualGaps() {
  if (residualGaps_) return *residualGaps_;
  RequireResult();
  VyrListPtrVyrEdge cells = chosen_.scarEdges;
  cells.Append(chosen_.incurableEdges);
  cells.Append(chosen_.kept.edges);
  cells.Append(crossingEdges_);
  // An edge that follows a healed vertex may get a gap that it did not have.
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    if (edge->IsFree() && edge->IsHealed()) cells.Append(edge->GetEdge());
  }
  // The sources overlap, for example when a named scar edge is also a crossing edge. Without this
  // step such an edge would be reported and counted twice.
  cells.RemoveDuplicates();
  std::vector<EdgeGap> found;
  for (VyrEdge* const cell : cells) {
    VyrEdge* measured = cell;
    VyrBody* body = container_->GetResultBody();
    // Edges that were kept, and free ones further down, are reported only above the trigger gap.
    // For the others the resolution is the limit, since they were meant to be closed.
    double least = chosen_.kept.Has(cell) ? options_.edgeTriggerGap : resolution_;
    if (container_->HasObject(cell)) {
      VyrTopHealEdge* const edge = VyrCastToHealEdge(container_->GetObjectOfCell(cell));
      if (edge->IsVanished()) continue;
      // When only smooth places are healed, an edge counts only if both of its ends are fully
      // smooth; a gap elsewhere was not to be closed.
      if (context_->GetSmoothOnly() &&
          !(edge->GetStartVertex()->IsLocallyFullSmooth() && edge->GetEndVertex()->IsLocallyFullSmooth())) {
        continue;
      }
      measured = edge->GetResultEdge();
      if (!measured) continue;
      if (edge->IsFree()) least = options_.edgeTriggerGap;
    } else if (!measured->IsIn(body)) {
      // Nothing has touched it: the copy has the gaps of the input.
      body = body_;
    }
    // Shell and body must belong together, so the shell is taken from the side on which the edge
    // is measured.
    VyrShell* const shell =
        body == body_ ? GetInputShellOf(*container_, measured) : GetResultShellOf(*container_, measured);
    if (VyrIsMissing({shell})) continue;
    double gap = -1.0, tangent = -1.0, normal = -1.0;
    VyrTopHealEvalEdgeConnection(factory_, configuration_, shell, body, measured, false, gap, &tangent, &normal);
    // Further faces there, or those of another shell, may lie farther off than the two that were measured.
    if (chosen_.kept.Has(cell)) gap = std::max(gap, measured->GetCurve()->GetGap());
    if (gap <= least) continue;
    found.push_back({measured, cell, gap, normal});
  }
  return residualGaps_.emplace(std::move(found));
}

void VyrTopHealOpeImp::GetResidualGapEdges(VyrListPtrVyrEdge& edges, VyrListPtrVyrEdge* images, VyrRawColldouble* gaps,
                                           VyrRawColldouble* normalGaps) {
  ListGaps(GetResidualGaps(), edges, images, gaps, normalGaps);
}

void VyrTopHealOpeImp::GetResidualNormalGapEdges(VyrListPtrVyrEdge& edges, VyrListPtrVyrEdge* images) {
  std::vector<EdgeGap> normal;
  // The normal gap starts at -1, so an edge for which none was computed is filtered out. The limit
  // is the resolution here, even for edges that were selected by the trigger gap.
  std::ranges::copy_if(GetResidualGaps(), std::back_inserter(normal),
                       [this](const EdgeGap& found) { return found.other > resolution_; });
  ListGaps(normal, edges, images, nullptr, nullptr);
}

int VyrTopHealOpeImp::GetNbResidualGapEdges() {
  return static_cast<int>(GetResidualGaps().size());
}

int VyrTopHealOpeImp::GetNbResidualNormalGapEdges() {
  VyrListPtrVyrEdge edges;
  GetResidualNormalGapEdges(edges);
  return edges.Size();
}

// ---- Edges with new curves

void VyrTopHealOpeImp::GetRecomputedEdges(unsigned char& flag, VyrListPtrVyrEdge& edges, VyrListPtrVyrEdge* images,
                                          VyrRawColldouble* oldGaps, VyrRawColldouble* newGaps) {
  RequireResult();
  // Same meaning as in GetModifiedEdges: 0 only after a requested simplification of edges that was
  // done.
  flag = !modes_.simplifiesEdges || !context_->IsEdgeSimplifDone();
  std::vector<EdgeGap> found;
  for (int i = 1; i <= container_->GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container_->GetHealEdge(i);
    if (!edge->IsHealed() || edge->IsVanished()) continue;
    // Nobody has asked for it when the caller named the edges.
    if (!edge->IsGapLoaded()) edge->ComputeGaps();
    found.push_back({edge->GetResultEdge(), edge->GetEdge(), edge->GetImpactedGap(), edge->GetStoredGap()});
  }
  // The gap of each record is the new one and "other" the old one, so the lists are passed in the
  // reverse of their order in the signature.
  ListGaps(found, edges, images, newGaps, oldGaps);
}

// ---- Flexible results

namespace {
// The gaps that decide whether a vertex has come out well.
struct FlexibleGaps {
  double before, after;  // between the supports, in the input and in the result
  double resolution, allowed;

  // An allowed gap of -1 leaves only the first condition. With a resolution of 0.001, results
  // below 0.0011 are never candidates.
  bool IsCandidate() const { return after >= 1.1 * resolution && after >= allowed; }
  // Worse than another gap of the vertex.
  bool IsWorseThan(double gap) const {
    // The second condition covers the limit of 10 resolutions. With 0.001, a gap of 0.010 against
    // a result of 0.0105 differs by less than one resolution, but the result still counts as
    // worse.
    return gap + resolution <= after || (after >= 10 * resolution && gap <= 10.01 * resolution);
  }
};

// The curves of an edge that has a gap meet another face as far apart, farther at a slant, and still farther where they
// run on apart behind their ends.
double GetGapFromEdges(VyrTopHealVertex& vertex) {
  constexpr double kLeastSine = 0.1, kBehindEnds = 1.5;
  const VyrMathPoint place = vertex.GetNewVertex()->GetMathPoint();
  VyrListPtrVyrTopHealEdge edges;
  VyrListPtrVyrTopHealFace faces;
  vertex.GetEdges(edges);
  vertex.GetFaces(faces);
  double widest = 0;
  for (VyrTopHealEdge* const edge : edges) {
    const double gap = edge->GetEdge()->GetCurve()->GetGap();
    const VyrEdge* const result = edge->GetResultEdge();
    VyrCrvParam at;
    VyrMathVector tangent;
    if (!result || !vertex.GetNewVertex()->GetParamOnEdge(result, at) || !result->GetTangent(at, tangent)) {
      continue;
    }
    // The lower bound keeps the division finite when a curve runs almost along a face. It limits
    // the estimate to 1.5 / 0.1 = 15 times the gap of the edge.
    double sine = kLeastSine;
    for (const VyrTopHealFace* const face : faces) {
      const VyrFace* const crossed = face->GetNewFace();
      VyrSurParam there;
      VyrMathVector normal;
      if (!crossed || result->IsBounding(crossed) || !crossed->GetSurface()->GetParam(place, there)) continue;
      // The tangent times the normal is the sine of the angle between curve and face. A gap of
      // 0.002 at 30 degrees gives 1.5 * 0.002 / 0.5 = 0.006. Of several faces, the one crossed
      // most steeply counts.
      if (crossed->EvalNormal(there, normal)) sine = std::max(sine, std::abs(tangent * normal));
    }
    widest = std::max(widest, kBehindEnds * gap / sine);
  }
  return widest;
}
}  // namespace

// Returns the number of failed vertices and lists them in pairs with their input, along with the
// faces around them. A face next to two failed vertices appears twice in the face lists.
int VyrTopHealOpeImp::CheckFlexibleResults(VyrListPtrVyrVertex& newVertices, VyrListPtrVyrVertex& inputVertices,
                                           VyrListPtrVyrFace& newFaces, VyrListPtrVyrFace& inputFaces) {
  if (!options_.flexibleMode && modes_.simplificationMode == 0) ThrowInvalidInput();
  newVertices.RemoveAll();
  inputVertices.RemoveAll();
  newFaces.RemoveAll();
  inputFaces.RemoveAll();
  if (!container_->GetResultBodyIfAny()) ThrowBadTopology();
  const double r = resolution_;

  // Last resort for a vertex that looks worse than its input: the gap that the vertex itself
  // reports may justify the result. It is computed on demand, and an incomplete vertex cannot be
  // excused.
  const auto isAccepted = [&](VyrTopHealVertex* vertex, const FlexibleGaps& gaps) {
    if (!vertex->IsComplete()) return false;
    if (!vertex->HasGap()) vertex->ComputeGap(true, false);
    const double own = vertex->GetGap();
    // The vertex's own gap already exceeds that of the input, and the result is not worse than it,
    // so the growth is accounted for.
    if (own > gaps.before && !gaps.IsWorseThan(own)) return true;
    const bool isSmall = gaps.after < 10 * r;
    if (modes_.isoParametricLevel == 2) {
      // With a resolution of 0.001, an own gap of 0.012 excuses results below 0.018.
      if (own > 10.1 * r && 1.5 * own > gaps.after) return true;
      if (own > 1.1 * r && isSmall) return true;
    }
    const bool takesLaydown = modes_.isoParametricLevel != 2 || own <= 1.1 * r;
    if (takesLaydown && isSmall && vertex->HasLaydownEdge()) return true;
    return VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexPlus_R29SP2_ChkRes) && isSmall &&
           vertex->HasEdgeWithFlexData() && vertex->CheckFlexibleResult(gaps.after, own);
  };
  const auto hasFailed = [&](VyrTopHealVertex* vertex) {
    FlexibleGaps gaps{0.0, 0.0, r, modes_.gapCreationTolerance};
    VyrVertex *const input = vertex->GetVertex(), *const result = vertex->GetNewVertex();
    ComputeGapOnVertex(configuration_, result, container_->GetResultBody(), gaps.after,
                       GetResultShellOf(*container_, result), nullptr);
    // The input gap is still 0 at this point. It is measured only for vertices that neither this
    // test nor the reported gap has let through.
    if (!gaps.IsCandidate()) return false;
    const bool isReported = modes_.simplificationMode != 0 && modes_.reportsGaps && vertex->HasRecordedMaxGap();
    // The gap was already recorded during simplification, and the result exceeds it by less than
    // one resolution.
    if (isReported && vertex->GetRecordedMaxGap() + r > gaps.after) return false;
    ComputeGapOnVertex(configuration_, input, body_, gaps.before, GetInputShellOf(*container_, input), nullptr);
    if (gaps.after < GetGapFromEdges(*vertex) + r) return false;
    return gaps.IsWorseThan(gaps.before) && !isAccepted(vertex, gaps);
  };

  int nbFailed = 0;
  const auto check = [&](VyrTopHealVertex* vertex) {
    // A vertex without a result is no success.
    if (!vertex || !vertex->GetNewVertex()) ThrowBadTopology();
    if (!hasFailed(vertex)) return;
    ++nbFailed;
    newVertices.Append(vertex->GetNewVertex());
    inputVertices.Append(vertex->GetVertex());
    VyrListPtrVyrTopHealFace faces;
    vertex->GetFaces(faces);
    for (const VyrTopHealFace* const face : faces) {
      newFaces.Append(face->GetNewFace());
      inputFaces.Append(face->GetFace());
    }
    // From level 2 on each failed vertex is noted as unsolved; at level 1 only the first one is.
    // At lower levels the failures appear only in the lists and the count.
    if (modes_.errorDiagnosisLevel >= 2 || (modes_.errorDiagnosisLevel == 1 && nbFailed == 1)) {
      container_->AddUnsolvedCell(vertex->GetVertex());
    }
  };
  for (int i = 1; i <= container_->GetNbScarVertices(); ++i) check(container_->GetScarVertex(i));
  for (int i = 1; i <= container_->GetNbState5Vertices(); ++i) check(container_->GetState5Vertex(i));
  // Free vertices take part only when simplification was requested.
  if (modes_.simplificationMode != 0) {
    for (int i = 1; i <= container_->GetNbFreeVertices(); ++i) check(container_->GetFreeVertex(i));
  }
  return nbFailed;
}

// Makes sure that border points given with level 1 have really been reached. Older levels skip the
// check.
void VyrTopHealOpeImp::CheckBorderPoints() {
  if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_MovesAreDone)) return;
  // Inner vertices go with their faces, and borders that turn about their own axis are in place without theirs.
  const auto bordersStay = [](VyrTopHealVertex* vertex) {
    VyrListPtrVyrTopHealEdge edges;
    vertex->GetEdges(edges);
    // A vertex without a free border among its edges passes as well, because all_of is true for an
    // empty set of conditions to fail. That is how inner vertices are let through.
    return std::ranges::all_of(
        edges, [vertex](VyrTopHealEdge* edge) { return !edge->IsFreeBorder() || edge->StaysOnItselfWith(*vertex); });
  };
  for (const VyrTopHealBorderPoint& given : inputs_.borderPoints) {
    VyrTopHealVertex* const vertex = VyrCastToHealVertex(container_->GetObjectOfCell(given.vertex));
    // Simplification may have done without it, and one that was to stay may go with its edge.
    const VyrVertex* const result = vertex ? vertex->GetNewVertex() : nullptr;
    if (given.level != 1 || !result || !vertex->IsBorderPointAway()) continue;
    // With a resolution of 0.001 and no creation tolerance, the vertex may end up to 0.01 away
    // from the given point.
    const double allowed = std::max(10 * resolution_, modes_.gapCreationTolerance);
    if (result->GetMathPoint().DistanceTo(given.point) <= allowed || bordersStay(vertex)) continue;
    ThrowBadTopology(kVertexStays);
  }
}

bool VyrTopHealOpeImp::HasCrossedBorder() const {
  // Without a result body there is nothing to cross, so the answer is false and no error is
  // raised. HasCrossedFace does the same.
  return container_->GetResultBodyIfAny() && HealedCrossings(*container_, resolution_).IsAnyBorderCrossed();
}

bool VyrTopHealOpeImp::HasCrossedFace() const {
  return inputs_.faceTransfos.empty() && container_->GetResultBodyIfAny() &&
         HealedCrossings(*container_, resolution_).IsAnyFaceCrossed();
}

// Prepares the sharpness check that CheckFlexibleResults makes afterwards, and therefore refuses
// to run once a result body exists. If the light configuration applies, it collects nothing, and
// the later check finds no change.
void VyrTopHealOpeImp::CheckPreproForFlexible() {
  if (!options_.flexibleMode || modes_.wireMode || container_->GetResultBodyIfAny()) ThrowInvalidInput();
  if (shell_ && !VyrTopTools::IsShellAVolume(body_, shell_) &&
      VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexPlus_R31SP2_SocketCfg) && CheckPreproForLightCfg()) {
    return;
  }
  std::unordered_set<const VyrTopHealFace*> visited;
  std::unordered_set<const VyrTopHealEdge*> collected;
  for (int i = 1; i <= container_->GetNbScarEdges(); ++i) {
    VyrTopHealEdge* const scar = container_->GetScarEdge(i);
    if (scar->IsNonManifold() || scar->IsFreeBorder()) continue;
    // Looks for the side of the scar edge that does not change: the first face, or the second if
    // the first is flexible. With two flexible sides there is no such face, and the edge is
    // skipped.
    VyrTopHealFace* face = scar->GetFaceAt(1);
    if (face && face->IsFlexible()) face = scar->GetFaceAt(2);
    if (!face || face->IsFlexible() || !face->IsNotOfKind1() || !visited.insert(face).second) continue;
    VyrListPtrVyrTopOpEdge border;
    face->GetEdges(border);
    for (VyrTopOpEdge* const object : border) {
      VyrTopHealEdge* const edge = VyrCastToHealEdge(object);
      // Of the border of that face, only edges that touch the scar edge at a vertex matter, since
      // a moved scar can alter how the faces meet there.
      if (!edge || edge->HasSpecialFace() || edge->GetNbCommonVertices(scar) == 0) continue;
      if (collected.insert(edge).second) junctionCheckEdges_.Append(edge);
    }
  }
  for (VyrTopHealEdge* const edge : junctionCheckEdges_) {
    // Records the state of the input now; after the run it is what the result is compared with.
    if (!edge->GetSharpness()) edge->ComputeSharpness();
  }
}

// A single face changes and all others lie around it.
bool VyrTopHealOpeImp::CheckPreproForLightCfg() {
  if (!options_.flexibleMode) ThrowInvalidInput();
  VyrTopHealFace* changed = nullptr;
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container_->GetHealFace(i);
    if (!face->IsFlexible()) continue;
    if (changed) return false;
    changed = face;
  }
  if (!changed) return false;
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_FlexPlus_R31SP2_SocketIntLoopCfg) && changed->IsOrdered() &&
      changed->GetNbLoops() > 1) {
    return false;
  }
  VyrListPtrVyrTopOpEdge border;
  changed->GetEdges(border);
  // A set, because a neighbour may share several edges with the changed face but must count once
  // in the comparison below.
  std::unordered_set<const VyrTopOpFace*> adjacent;
  for (VyrTopOpEdge* const edge : border) {
    if (edge->IsFreeBorder()) return false;
    for (const VyrTopOpFace* const face : {edge->GetFace1(), edge->GetFace2()}) {
      if (face && face != changed) adjacent.insert(face);
    }
  }
  return container_->GetNbHealFaces() == static_cast<int>(adjacent.size()) + 1;
}

// Looks for a junction whose sharpness or convexity differs from the one recorded by
// CheckPreproForFlexible. It stops at the first difference, since one is enough to set the flag
// and to withdraw the auto light result.
void VyrTopHealOpeImp::CheckFlexibleResults(unsigned char& changed) {
  if (!options_.flexibleMode) ThrowInvalidInput();
  changed = 0;
  if (!container_->GetResultBodyIfAny()) ThrowBadTopology();
  constexpr double kHalfDegree = 0.0087266463;
  for (VyrTopHealEdge* const edge : junctionCheckEdges_) {
    if (edge->IsVanished()) continue;
    // An edge that was given a new curve is passed over; the comparison is for edges that kept
    // their own.
    if (edge->GetHealedCurve() && edge->GetHealedCurve() != edge->GetEdgeCurve()) continue;
    const VyrTopHealFace *const first = edge->GetFaceAt(1), *const second = edge->GetFaceAt(2);
    const VyrTopSharpness* const before = edge->GetSharpness();
    VyrEdge* const result = edge->GetResultEdge();
    // The comparison needs both faces, the recorded sharpness and a result edge. If one is
    // missing, the result counts as broken, not as unchanged.
    if (VyrIsMissing({first, second, before, result})) ThrowBadTopology();
    VyrShell* const shell =
        edge->IsNonManifold() ? nullptr : VyrTopTools::GetShell(container_->GetResultBody(), first->GetNewFace());
    const VyrTopSharpness after =
        result->GetSharpness(&topData_, first->GetNewFace(), second->GetNewFace(), shell, kHalfDegree);
    if (after.sharpness == before->sharpness && after.convexity == before->convexity) continue;
    changed = 1;
    context_->SetAutoLightResult(false);
    return;
  }
}
