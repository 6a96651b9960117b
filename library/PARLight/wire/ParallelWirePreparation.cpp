// The wire that a parallel offsets: cleaned, cut where the distance law breaks, and split into tangent pieces.
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "CleanCurveEdgeMap.h"
#include "SimplifyReport.h"
#include "TrimParallel.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCompositeLaw.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrLawUtilities.h"
#include "VyrMathConstants.h"
#include "VyrScratch.h"
#include "VyrSelectCurveParallelTool.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopCheckType.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopParallelCx2.h"
#include "VyrTopologicalOperator.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWarnIfAsked.h"
#include "VyrWire.h"
#include "VyrWireAnalysis.h"
#include "WireExtremities.h"

namespace {

// In radians. It is the lower bound of the angle at which wires are split, and the limit for
// calling a wire or its closing point smooth.
constexpr double kHalfDegree = 0.0087266463;

// The mapping laws of a wire's edges, which leave the factory unless they are kept.
class Mappings {
public:
  Mappings(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire) : factory_(factory) {
    int count = 0;
    VyrLaw** made = nullptr;
    // The array comes from the C heap and is freed here, while the laws in it belong to this
    // object from now on.
    VyrTopParallelFreeze::GetMappings(factory, topData, wire, count, made);
    if (made) laws_.assign(made, made + count);
    std::free(made);
  }
  ~Mappings() {
    for (VyrLaw* const law : laws_) factory_->Remove(law);
  }
  // A copy would remove the same laws from the factory a second time.
  Mappings(const Mappings&) = delete;
  Mappings& operator=(const Mappings&) = delete;

  const std::vector<VyrLaw*>& Get() const { return laws_; }
  // Moving leaves the list empty, so the destructor then removes nothing.
  std::vector<VyrLaw*> Keep() { return std::move(laws_); }
  // Those that are among the others stay in the factory.
  void GiveAway(const std::vector<VyrLaw*>& kept) {
    // An edge without cuts keeps its law, which then stands in the old and the new list alike.
    // Dropping it here prevents the destructor from removing a law that is still used; the laws
    // that were cut stay listed and go.
    std::erase_if(laws_, [&](VyrLaw* law) { return std::find(kept.begin(), kept.end(), law) != kept.end(); });
  }

private:
  VyrGeoFactory* factory_;
  std::vector<VyrLaw*> laws_;
};

// Rising parameters, for each edge of a wire, at which its curve is to be cut.
using Cuts = std::vector<std::vector<double>>;

bool IsEmpty(const Cuts& cuts) {
  return std::all_of(cuts.begin(), cuts.end(), [](const std::vector<double>& some) { return some.empty(); });
}

// A copy of the body in which the edges of the first wire are cut. Edges that are not cut stay the same objects unless
// all are to be copied.
VyrBody* CopyWithCuts(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body, const Cuts& cuts,
                      bool copiesAll) {
  VyrDomain* const wire = body->GetDomain(1);
  // It has no journal: callers that want the pieces reported do it themselves with ReportPieces.
  VyrTopData silent(configuration);
  VyrUnfinishedBody copy(factory);
  for (std::size_t i = 0; i < cuts.size(); ++i) {
    // Only the edges to be cut are touched, which makes the duplicator replace them even when it
    // does not copy everything. The splitting below then works on copies, not on edges of the
    // given body.
    if (!cuts[i].empty()) wire->GetCell(static_cast<int>(i) + 1)->Touch(body);
  }
  const std::unique_ptr<VyrSmartBodyDuplicator> copies(copy.Get()->CreateSmartDuplicator(body, &silent));
  copies->SetFullDuplication(copiesAll);
  copies->Run();
  for (std::size_t i = 0; i < cuts.size(); ++i) {
    // What lies above a cut is cut no more.
    auto* rest = static_cast<VyrEdge*>(copies->GetImage(wire->GetCell(static_cast<int>(i) + 1)));
    // Cuts are taken from the highest down, and the lower piece is carried on. For an edge from 0
    // to 10 with cuts at 2 and 5, the split at 5 leaves 0 to 5, which is then split at 2.
    for (auto at = cuts[i].rbegin(); at != cuts[i].rend(); ++at) {
      int count = 0;
      const std::unique_ptr<VyrEdge*, decltype(&std::free)> pieces(
          VyrTopologicalOperator(factory, &silent, copy.Get())
              .SplitEdge(rest, VyrCrvParam(*at, rest->GetCurve()), count),
          &std::free);
      // An edge that did not fall apart stays whole, and the next lower cut is tried on it.
      if (count < 2) {
        VyrKronull();
        continue;
      }
      const VyrCrvLimits first = pieces.get()[0]->GetLimits(), second = pieces.get()[1]->GetLimits();
      // The order in which the two pieces come is not relied on; the lower limit tells which one
      // still holds the remaining cuts.
      rest = pieces.get()[first.GetLow() < second.GetLow() ? 0 : 1];
    }
  }
  return copy.Keep();
}

// Cuts a mapping law where its edge was cut. The new laws come in the order of the wire.
std::vector<VyrLaw*> CutMapping(VyrLawUtilities& utilities, VyrGeoFactory* factory, VyrLaw* mapping,
                                const std::vector<double>& cuts, bool isReversed) {
  const double tolerance = factory->GetTolerance().GetParametricTolerance();
  std::vector<VyrLaw*> pieces;
  // Without cuts the given mapping itself is the only piece. With cuts at 2 and 5 on 0 to 10, the
  // pieces are 0 to 2, 2 to 5 and 5 to 10, and come the other way round if the edge runs against
  // the wire.
  VyrLaw* rest = mapping;
  for (const double at : cuts) {
    VyrLaw *below = nullptr, *above = nullptr;
    utilities.SplitALaw(rest, at, tolerance, below, above);
    // What was left by an earlier cut is ours and no longer needed once split. The given mapping
    // belongs to the caller and is not removed here.
    if (rest != mapping) factory->Remove(rest);
    pieces.push_back(below);
    rest = above;
  }
  pieces.push_back(rest);
  if (isReversed) std::reverse(pieces.begin(), pieces.end());
  return pieces;
}

// The pieces of one edge, in the order of the wire.
void ReportPieces(VyrKroJournalList* journal, VyrCell* edge, const VyrListPtrVyrCell& pieces) {
  if (!journal) return;
  // A single piece is a modification only if it is another object; an edge that was shared with
  // the copy gives no entry.
  if (pieces.Size() == 1) {
    if (pieces[1] != edge) journal->ReportModification({edge}, {pieces[1]});
    return;
  }
  // The info numbers fall along the wire: three pieces get 3, 2 and 1. The edge is reported as
  // deleted only after its pieces have been created from it.
  for (int i = 1; i <= pieces.Size(); ++i)
    journal->ReportCreation({edge}, pieces[i], new VyrKroJournalInfo(pieces.Size() + 1 - i));
  journal->ReportDeletion({edge});
}

// The maps follow the wire after it was cut.
void CutMaps(std::vector<std::unique_ptr<CleanCurveEdgeMap>>& maps, const VyrListPtrVyrCrvParam& cuts, VyrBody* cutWire,
             double tolerance) {
  // Each cut shortens the map that holds it to the lower part and appends one for the upper part,
  // which later cuts can find in turn. A map from 0 to 10 with cuts at 2 and 5 ends as 0 to 2, 2
  // to 5 and 5 to 10.
  for (const VyrCrvParam* const at : cuts) {
    for (std::size_t i = 0; i < maps.size(); ++i) {
      VyrCrvLimits limits;
      VyrEdge* const edge = maps[i]->GetEdge3D(&limits);
      const VyrEdgeCurve* const curve = edge->GetCurve();
      // A cut on a limit of the map would leave a part without length, so such a map is passed
      // over.
      if (!at->IsOnCurve(limits.GetLow().GetCurve()) || !limits.IsContaining(*at, tolerance) ||
          curve->IsEqualForCrvParam(limits.GetLow(), *at) || curve->IsEqualForCrvParam(limits.GetHigh(), *at))
        continue;
      VyrListPtrVyrCell faces;
      const VyrRawCollint orientations = maps[i]->GetFaces(faces);
      maps[i]->SetEdge3D(edge, VyrCrvLimits(limits.GetLow(), *at));
      maps.push_back(std::make_unique<CleanCurveEdgeMap>(edge, VyrCrvLimits(*at, limits.GetHigh()),
                                                         maps[i]->GetEdge2D(), faces, orientations, nullptr));
      break;
    }
  }
  // The maps still name edges of the wire before the cut. Each is moved to the edge whose limits
  // hold its whole range; if there is none, it keeps its edge.
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(cutWire);
  for (const std::unique_ptr<CleanCurveEdgeMap>& map : maps) {
    VyrCrvLimits limits;
    map->GetEdge3D(&limits);
    const auto holds = [&](const VyrEdge* edge) { return edge->GetLimits().IsContaining(limits, tolerance); };
    const auto found = std::find_if(edges.begin(), edges.end(), holds);
    if (found != edges.end()) map->SetEdge3D(*found, limits);
  }
}

// Edges at the free ends that only fill a gap count as others while the wire is cleaned.
class UnmarkedEnds {
public:
  // Changes nothing yet; the marks are set when the scope ends, also when the cleaning throws. The
  // list is held by reference, so it must be declared before this object and outlive it.
  UnmarkedEnds(VyrTopData* topData, const VyrListPtrVyrCell& cells) : topData_(topData), cells_(cells) {}
  ~UnmarkedEnds() {
    for (VyrCell* const cell : cells_) {
      if (cell->GetDimension() == 1) cell->SetClosingMark(topData_, 1);
    }
  }
  UnmarkedEnds(const UnmarkedEnds&) = delete;
  UnmarkedEnds& operator=(const UnmarkedEnds&) = delete;

private:
  VyrTopData* topData_;
  const VyrListPtrVyrCell& cells_;
};

}  // namespace

// Cuts where the law jumps, so that afterwards each jump lies at a vertex. The cuts are looked up
// on wire_, and the argument is replaced only if there is at least one; otherwise it stays as it
// came.
void VyrTopParallelCx2::SplitAtPointDiscontinuities(VyrGeoFactory* factory, VyrTopData* topData, VyrLaw* law,
                                                    VyrBody*& wire) {
  if (VyrIsMissing({factory, law, wire_, distanceTool_})) return;
  const auto* const chain = VyrAs<VyrCompositeLaw>(law);
  const auto* const domain = VyrAs<VyrWire>(wire_->GetDomain(1));
  // The first and last breaks are the ends of the law, so with fewer than three there is nothing
  // in between to cut at.
  if (!distanceTool_->MeasuresInSpace() || !domain || !chain || chain->GetNumberOfBreaks() < 3) return;
  const Mappings mappings(factory, topData, wire_);
  if (mappings.Get().empty()) return VyrKronull();

  const double tolerance = factory->GetTolerance().GetParametricTolerance(), resolution = factory->GetResolution();
  Cuts cuts(mappings.Get().size());
  for (std::size_t i = 0; i < cuts.size(); ++i) {
    const VyrLaw* const mapping = mappings.Get()[i];
    if (!mapping) continue;
    double low, high;
    mapping->GetExtrema(low, high);
    for (int k = 0; k < chain->GetNumberOfBreaks(); ++k) {
      const double at = chain->GetBreakParameter(k);
      // This also drops breaks outside the range of this edge, where one of the differences is
      // negative. With a tolerance of 0.001, a break at 5 is not cut on an edge that maps to 3 up
      // to 5.001.
      if (at - low <= 2 * tolerance || high - at <= 2 * tolerance) continue;  // left to the vertices
      VyrRawColldouble places;
      // The two evaluations give the law on either side of the break. A difference within the
      // resolution is no jump.
      if (std::abs(law->Eval(at, 1) - law->Eval(at, 0)) > resolution && mapping->Solve(at, tolerance, places))
        cuts[i].push_back(places[1]);
    }
    // A mapping may fall along its edge, so breaks in rising order can give falling edge
    // parameters, while CopyWithCuts needs them rising.
    std::sort(cuts[i].begin(), cuts[i].end());
  }
  if (!IsEmpty(cuts))
    wire = CopyWithCuts(factory, topData ? topData->GetSoftwareConfiguration() : nullptr, wire_, cuts, true);
}

// Splits workingWire_ wherever the tangent turns too far for a single offset. Returns null, with
// isG1 untouched, if the factory, the distance tool or a proper wire is lacking.
VyrBody* VyrTopParallelCx2::ComputeG1Wires(short level, VyrTopData* topData, int& isG1) {
  VyrGeoFactory* const factory = GetFactory();
  if (VyrIsMissing({factory, distanceTool_})) return nullptr;
  auto* const wire = workingWire_ ? VyrAs<VyrWire>(workingWire_->GetDomain(1)) : nullptr;
  if (!wire) return nullptr;
  double angle = 0;
  const auto* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_);
  const bool hasAngle = tool && tool->GetAngleTolerance(angle) && level >= VyrKroVersionLevel_Parallel_Hermetisation;
  VyrSoftwareConfiguration* const configuration =
      topData && level >= VyrKroVersionLevel_Sweep_DeploySoftwareConfigurationV12 ? topData->GetSoftwareConfiguration()
                                                                                  : nullptr;
  VyrCompositeLaw* const law = distanceTool_->GetLaw();
  // A requested angle can only widen the limit: 0.05 is taken as it is, 0.001 is raised to half a
  // degree.
  angle = hasAngle ? std::max(angle, kHalfDegree) : kHalfDegree;
  // Where a break may have the angle, the gap that it opens must not count.
  const double ends[2] = {-factory->GetInfinite(), factory->GetInfinite()};
  // A break of this angle opens a gap of about distance times angle. With a resolution of 0.001
  // and an angle of 0.05 the constant law is 0.02, and the gap is just the resolution.
  const double offsets[2] = {factory->GetResolution() / angle, factory->GetResolution() / angle};
  const VyrScratch<VyrLaw> least(
      factory, hasAngle ? VyrLawUtilities(factory).CreatePiecewiseConstantLaw(2, ends, offsets) : nullptr);
  VyrWireAnalysis analysis(wire, hasAngle ? least.Get() : law, level >= VyrKroVersionLevel_Parallel_MappingLaw,
                           configuration);
  if (hasAngle) {
    // The analysis runs on the small constant law, so circles have to be given the real one.
    analysis.SetCircleTreatmentOn(law);
    analysis.AcceptSmoothVertices(true);
  } else if (level >= VyrKroVersionLevel_ParallelManagePointDiscontinuity) {
    if (!law) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
    analysis.SetCircleTreatmentOn(law);
  }
  analysis.SetSupport(support_);
  VyrSelectCurveParallelTool selector(factory, topData, workingWire_, support_, distanceTool_);
  if (level >= VyrKroVersionLevel_Parallel_CurveConsistency) analysis.SetSelectTool(&selector);
  VyrBody* const wires = analysis.SplitWireToG1Wires(factory, angle);
  // The wire may have stayed whole thanks to a wide requested angle, so smoothness is tested again
  // at half a degree.
  isG1 = (!wires || wires->GetNbDomains() < 2) && analysis.IsG1(kHalfDegree);
  return wires;
}

// Sets isIdentity and result_ if the law is constant and below the resolution. isIdentity is never
// set back to 0, so the caller must start with 0. For a varying law the distance is not written
// either.
void VyrTopParallelCx2::CheckIfIdentity(VyrTopData* topData, VyrKroJournalList* journal, int& isIdentity,
                                        double& distance) {
  if (VyrIsMissing({GetFactory(), distanceTool_, topData})) return;
  const VyrLaw* const law = distanceTool_->GetLaw();
  if (VyrIsMissing({law})) return;
  const double resolution = GetFactory()->GetResolution();
  double least, greatest;
  law->GetExtrema(least, greatest);
  if (greatest - least >= resolution) {
    if (!wire_) throw VyrTopOpInError("TopOpInParallelClosedWire_ERR_6301");
    const auto* const wire = VyrAs<VyrWire>(wire_->GetDomain(1));
    if (!wire) throw VyrTopOpInError("TopOpInNonWireBody_ERR_5009");
    // On a closed wire a varying law may differ between start and end, which is allowed only if
    // laws with jumps are.
    if (wire->IsClosed() && !GetUseG0LawAuthorized()) throw VyrTopOpInError("TopOpInParallelClosedWire_ERR_6301");
    return;
  }
  // From this level on, the size of the mean is taken: a constant law of -5 gives 5 and is not
  // mistaken for an offset of nothing.
  distance = VyrIsAtLevel(topData->GetSoftwareConfiguration(), VyrKroVersionLevel_Parallel_NegativeLawCst)
                 ? std::abs(least + greatest) / 2
                 : least / 2 + greatest;
  if (distance >= resolution || VyrIsMissing({workingWire_})) return;

  isIdentity = 1;
  VyrUnfinishedBody same(GetFactory());
  // In freeze mode the result shares the domains of the working wire. Otherwise it gets copies,
  // and the duplicator is given the journal to report them.
  if (GetFreezeMode() == VyrBodyFreezeOn) {
    for (VyrDomain* const domain : VyrDomainsOf(workingWire_)) same.Get()->AddDomain(domain, 3);
  } else {
    VyrTopData data(topData->GetSoftwareConfiguration(), journal);
    for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(workingWire_)) vertex->Touch(workingWire_);
    if (VyrDomain* const wire = workingWire_->GetDomain(1)) wire->Touch(workingWire_);
    const std::unique_ptr<VyrSmartBodyDuplicator> copies(same.Get()->CreateSmartDuplicator(workingWire_, &data));
    copies->TransferTouch(1);
    copies->Run();
  }
  result_ = same.Keep();
}

// Decides whether the offset of a single closed wire closes smoothly too, by the gap that the
// angle between its end tangents opens at the given distance. With several pieces or an open wire
// the flag stays as the caller set it.
void VyrTopParallelCx2::CheckIfOnlyOneClosedG1Wire(int nbDomains, double distance, VyrLaw** mappings, VyrBody* wire,
                                                   int isG1, int& isClosedG1) {
  const short level = GetKroLevel(GetSoftwareConfiguration(), "VyrTopParallelCx2::CheckIfOnlyOneClosedG1Wire");
  const VyrDomain* const input = wire_ ? wire_->GetDomain(1) : nullptr;
  if (nbDomains != 1 || !input || !input->IsClosed()) return;
  if (level < 3) {
    isClosedG1 = isG1;
    return;
  }
  VyrBody* const body = level < 10 ? wire_ : wire;
  VyrMathVector start, end;
  VyrEdge* edge = nullptr;
  GetMathWireTangent(body, 1, start, edge);
  GetMathWireTangent(body, 2, end, edge);
  // The product is the cosine only for tangents of unit length. The sine is kept squared, which
  // spares a root.
  const double cosine = start * end, squareSine = 1 - cosine * cosine;
  // The sine alone cannot tell a smooth closing from a wire that turns straight back, since it is
  // near zero for both; the sign of the cosine does.
  if (cosine <= 0) isClosedG1 = 0;
  if (cosine <= 0 || squareSine >= kHalfDegree * kHalfDegree) return;

  const double resolution = GetFactory()->GetResolution();
  // No usable constant distance was given, so the law is read at the start of the wire, through
  // the mapping of the first edge. Without mappings there is nothing to read and the wire counts
  // as smoothly closed.
  if (distance <= resolution) {
    if (!mappings) {
      isClosedG1 = 1;
      return;
    }
    const auto* const domain = body ? VyrAs<VyrWire>(body->GetDomain(1)) : nullptr;
    const VyrLaw* const law = distanceTool_ ? distanceTool_->GetLaw() : nullptr;
    if (VyrIsMissing({domain, law, mappings[0]})) return;
    short inWire = 1;
    const auto* const first = static_cast<VyrEdge*>(domain->GetCell(1, &inWire));
    const VyrCrvLimits limits = first->GetLimits();
    // If the edge runs against the wire, the wire starts at its high limit.
    const bool isReversed = inWire * first->GetGeometryOrientation() < 0;
    distance = law->EvalThrough(*mappings[0], (isReversed ? limits.GetHigh() : limits.GetLow()).GetParam());
  }
  // The gap is distance times sine, and squares make the sign of the distance irrelevant. With a
  // resolution of 0.001 and a sine of 0.005, a distance of 0.1 gives 0.0005 and passes, while 1
  // gives 0.005 and fails.
  isClosedG1 = resolution * resolution > distance * distance * squareSine;
}

// Cuts workingWire_ at the breaks of the law but does not replace it. A null cutWire means that
// nothing was cut, and newMappings is then empty. Otherwise newMappings holds a law per edge of
// cutWire, among them the given ones of uncut edges, so the caller must not remove those.
void VyrTopParallelCx2::CutOnLawDiscontinuity(VyrGeoFactory* factory, VyrCompositeLaw* law,
                                              const std::vector<VyrLaw*>& mappings, std::vector<VyrLaw*>& newMappings,
                                              VyrBody*& cutWire, VyrKroJournalList* journal,
                                              VyrListPtrVyrCrvParam* cutParameters) {
  newMappings.clear();
  cutWire = nullptr;
  if (VyrIsMissing({factory, law, workingWire_})) return;
  VyrTopCheckType::IsBodyOneDimensionValid(workingWire_, 1, 1, 1);
  const auto* const wire = VyrAs<VyrWire>(workingWire_->GetDomain(1));
  if (VyrIsMissing({wire}) || static_cast<int>(mappings.size()) != wire->GetNbCells()) return;

  const double tolerance = factory->GetTolerance().GetParametricTolerance();
  Cuts cuts(mappings.size());
  std::size_t i = 0;
  // Breaks and mappings are walked through together, and i never goes back, so both must rise
  // along the wire. With mappings 0 to 4 and 4 to 9, a break at 4 falls to the first edge and one
  // at 6 to the second.
  for (int k = 0; k < law->GetNumberOfBreaks(); ++k) {
    const int continuity = law->GetContinuityAt(k, factory->GetResolution());
    if (continuity < 0 && !GetUseG0LawAuthorized()) throw VyrTopOpInError("TopOpInNonC0Law_ERR_5008");
    // Only continuity 0 and 1 lead to a cut here. Jumps get this far only when they are
    // authorized, and are passed over.
    if (continuity < 0 || continuity > 1) continue;
    const double at = law->GetBreakParameter(k);
    const auto endsBefore = [at](const VyrLaw* mapping) {
      double low = 0, high = 0;
      if (mapping) mapping->GetExtrema(low, high);
      return !mapping || high < at;
    };
    while (i < mappings.size() && endsBefore(mappings[i])) ++i;
    if (i == mappings.size()) break;
    VyrRawColldouble places;
    if (mappings[i]->Solve(at, tolerance, places) != 1) throw VyrTopOpIntError(48, "TopOpInParallelLoop");
    const auto* const edge = static_cast<VyrEdge*>(wire->GetCell(static_cast<int>(i) + 1));
    const VyrMathPoint point = edge->GetCurve()->EvalPoint(VyrCrvParam(places[1], edge->GetCurve()));
    const auto isNear = [&](const VyrVertex* end) {
      // A break at an end of the edge needs no cut, since there is a vertex already; cutting would
      // leave a piece shorter than the resolution.
      return end && end->GetMathPoint().DistanceTo(point) < factory->GetResolution();
    };
    if (!isNear(edge->GetStartVertex()) && !isNear(edge->GetEndVertex())) cuts[i].push_back(places[1]);
  }
  for (std::vector<double>& some : cuts) std::sort(some.begin(), some.end());
  if (IsEmpty(cuts)) return;

  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  VyrScratch<VyrBody> copy(factory, CopyWithCuts(factory, configuration, workingWire_, cuts, false));
  const VyrDomain* const result = copy.Get()->GetDomain(1);
  VyrLawUtilities utilities(factory, configuration);
  int position = 0;
  for (i = 0; i < cuts.size(); ++i) {
    short inWire = 1;
    VyrCell* const edge = wire->GetCell(static_cast<int>(i) + 1, &inWire);
    VyrListPtrVyrCell pieces;
    // An edge with n cuts takes the next n + 1 cells of the new wire. With 0, 2 and 1 cuts, the
    // three edges take cells 1, 2 to 4, and 5 to 6.
    for (std::size_t k = 0; k <= cuts[i].size(); ++k) pieces.Append(result->GetCell(++position));
    ReportPieces(journal, edge, pieces);
    for (VyrLaw* const piece :
         CutMapping(utilities, factory, mappings[i], cuts[i], inWire * edge->GetGeometryOrientation() < 0))
      newMappings.push_back(piece);
    if (!cutParameters) continue;
    // The parameters lie on the curve of the edge before the cut and are allocated for the caller,
    // who deletes them.
    for (const double at : cuts[i]) cutParameters->Append(new VyrCrvParam(at, static_cast<VyrEdge*>(edge)->GetCurve()));
  }
  cutWire = copy.Keep();
}

// Gives one mapping per edge of the working wire, which is first cut if the law requires it. For a
// constant law it does nothing, and the mappings stay as they came.
void VyrTopParallelCx2::ComputeMappingsAndCutOnLaw(VyrGeoFactory* factory, VyrTopData* topData,
                                                   VyrKroJournalList* journal, std::vector<VyrLaw*>& mappings) {
  VyrCompositeLaw* const law = distanceTool_ ? distanceTool_->GetLaw() : nullptr;
  if (VyrIsMissing({factory, law, workingWire_})) return;
  double least, greatest;
  law->GetExtrema(least, greatest);
  if (greatest - least <= factory->GetResolution()) return;
  Mappings made(factory, topData, workingWire_);
  std::vector<VyrLaw*> cutMappings;
  VyrBody* cutWire = nullptr;
  CutOnLawDiscontinuity(factory, law, made.Get(), cutMappings, cutWire, journal, nullptr);
  if (cutWire) {
    made.GiveAway(cutMappings);
    // Only now may the former wire go, since the cut was made from it. The input wire is never
    // removed.
    if (workingWire_ != wire_) factory->Remove(workingWire_);
    workingWire_ = cutWire;
  }
  mappings = cutWire ? cutMappings : made.Keep();
  // The argument may be mappings_ itself, as in PrepareWire; the assignment then changes nothing.
  mappings_ = mappings;
}

struct VyrTopParallelCx2::SimplerWire {
  explicit SimplerWire(VyrGeoFactory& factory) : wire(&factory, nullptr), tolerance(factory.GetResolution()) {}

  VyrScratch<VyrBody> wire;  // null when it stays as it is
  // Never below the resolution, and raised to a little more than the deformation that simplifying
  // caused.
  double tolerance;
  VyrListPtrVyrEdge edges;  // what has become of them, and of the vertices
  VyrListPtrVyrVertex vertices, vertexImages;
};

void VyrTopParallelCx2::SimplifyWorkingWire(short level, VyrTopDistanceTool& tool, VyrTopData& topData,
                                            SimplerWire& simpler) {
  int mode = 0;
  double angle = 0;
  tool.GetCleaningMode(mode, &angle);
  // In other modes the holder keeps its first state: no new wire, and the resolution as tolerance.
  if (mode != 1 && mode != 2) return;
  double ratios[2] = {0, 0}, cleaningTolerance = 0, deformation = 0;
  if (mode == 2) tool.GetCurvatureRatio(ratios[0], ratios[1]);
  tool.GetCleanInputWireTolerance(cleaningTolerance);
  if (simplifyTool_) {
    VyrListPtrVyrCell ends;
    if (level >= VyrKroVersionLevel_Parallel_MissingSolTask) ListEndCellsOfOpenWires(workingWire_, ends);
    const UnmarkedEnds unmarked(&topData, ends);
    const SimplifyReport report(*simplifyTool_, topData.GetJournal());
    VyrBody* const made = simplifyTool_->Simplify(workingWire_, nullptr, ends.Size() ? &ends : nullptr,
                                                  cleaningTolerance, angle * VyrRadianToDegree, ratios, deformation,
                                                  &simpler.edges, &simpler.vertices, &simpler.vertexImages);
    // The tool may hand back the wire it was given, which must not end up in the holder as a new
    // one.
    if (made != workingWire_) simpler.wire.Replace(made);
  }
  if (deformation > cleaningTolerance) VyrWarnIfAsked(*this, "TopOpInParallelDeviationDueToGap_WNG_6320");
  if (VyrGetEnv("Parallel_PrintTolOfClean")) VyrKroOutput::GetOut() << "Deformation max=" << deformation << "\n";
  tool.SetToleranceDistribution(1, deformation);
  // The one per cent on top keeps points at the full deformation within the tolerance: 0.02 gives
  // 0.0202.
  simpler.tolerance = std::max(simpler.tolerance, 1.01 * deformation);
}

void VyrTopParallelCx2::ReplaceWorkingWire(VyrBody* wire, VyrBody* entryWire, VyrTopData& topData,
                                           VyrListPtrVyrBody& bodiesToRemove) {
  // The entry wire was given to the distance tool as its 2D body, so it is only listed for later
  // removal. Wires made in between are erased at once, and the input is left alone.
  if (workingWire_ == entryWire && entryWire != wire_) {
    bodiesToRemove.Append(workingWire_);
  } else if (workingWire_ != wire_) {
    VyrTopParallelErase(GetFactory(), &topData, 1, &workingWire_);
  }
  workingWire_ = wire;
}

VyrBody* VyrTopParallelCx2::CleanInputWire(short level, VyrTopData*, VyrKroJournalList* journal,
                                           std::vector<VyrLaw*>& mappings, int& isG1,
                                           VyrListPtrVyrBody& bodiesToRemove) {
  mappings.clear();
  isG1 = 0;
  VyrGeoFactory* const factory = GetFactory();
  VyrTopDistanceTool* const tool = VyrTopDistanceTool::CastToTopDistanceTool(distanceTool_);
  if (VyrIsMissing({factory, tool, workingWire_})) return nullptr;
  VyrBody* const entryWire = workingWire_;
  tool->SetBody2D(entryWire);
  VyrCompositeLaw* const law = tool->GetLaw();
  if (!law) return nullptr;
  VyrTopData data(GetSoftwareConfiguration(), journal);
  SimplerWire simpler(*factory);
  SimplifyWorkingWire(level, *tool, data, simpler);
  std::vector<std::unique_ptr<CleanCurveEdgeMap>> maps;
  // This needs the wire before and after simplifying, so it has to come before the working wire is
  // replaced.
  FillCleanCurveEdgeMaps(workingWire_, simpler.wire.Get(), simpler.edges, simpler.vertices, simpler.vertexImages,
                         simpler.tolerance, maps);
  if (simpler.wire.Get()) ReplaceWorkingWire(simpler.wire.Keep(), entryWire, data, bodiesToRemove);

  double least, greatest;
  law->GetExtrema(least, greatest);
  std::vector<VyrLaw*> made;
  if (greatest - least > factory->GetResolution()) {
    Mappings whole(factory, &data, workingWire_);
    VyrBody* cutWire = nullptr;
    VyrListPtrVyrCrvParam cuts;
    CutOnLawDiscontinuity(factory, law, whole.Get(), made, cutWire, journal, &cuts);
    if (cutWire) {
      whole.GiveAway(made);
      CutMaps(maps, cuts, cutWire, factory->GetTolerance().GetParametricTolerance());
      // CutOnLawDiscontinuity allocated them, and CutMaps was the last to read them.
      for (const VyrCrvParam* const cut : cuts) delete cut;
      // Comes after CutMaps, because this erases a simplified wire whose edges the maps named
      // until then.
      ReplaceWorkingWire(cutWire, entryWire, data, bodiesToRemove);
    } else {
      made = whole.Keep();
    }
  }
  std::vector<CleanCurveEdgeMap*> given;
  // From here on this method no longer deletes the maps; the pointers go to the tool.
  for (std::unique_ptr<CleanCurveEdgeMap>& map : maps) given.push_back(map.release());
  tool->SetEdgeMaps(static_cast<int>(given.size()), given.data());
  tool->SetBody3D(workingWire_, 0);
  try {
    VyrBody* const wires = ComputeG1Wires(level, &data, isG1);
    mappings = std::move(made);
    return wires;
  } catch (...) {
    // The mappings reach the caller only once the split has succeeded, so after a throw nobody
    // else would remove them.
    for (VyrLaw* const mapping : made) factory->Remove(mapping);
    throw;
  }
}
