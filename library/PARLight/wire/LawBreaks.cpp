/*
 * Cuts a wire's edges where the law of the distance breaks. Both entry points get one mapping law
 * per edge, which leads from the edge's parameter to that of the law, solve it for the parameter
 * of each break and collect the places as cuts. CopyWithCuts then splits the edges in a copy of
 * the body, so the wire given keeps its edges. SplitAtPointDiscontinuities treats jumps of the
 * value and answers a full copy; CutOnLawDiscontinuity treats breaks of low continuity and also
 * returns the mappings, cut to match the new edges.
 */
#include "LawBreaks.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "ParallelTask.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCompositeLaw.h"
#include "VyrDistanceTool.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalList.h"
#include "VyrLawUtilities.h"
#include "VyrScratch.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopCheckType.h"
#include "VyrTopParallelFreeze.h"
#include "VyrTopologicalOperator.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// The mapping laws of a wire's edges, which leave the factory unless they are kept.
class Mappings {
public:
  Mappings(const ParallelTask& task, VyrBody* wire) : factory_(task.factory) {
    VyrTopData silent(task.configuration);
    int count = 0;
    VyrLaw** made = nullptr;
    VyrTopParallelFreeze::GetMappings(factory_, &silent, wire, count, made);
    if (made) laws_.assign(made, made + count);
    // Only the array is freed; the laws in it live in the factory until the destructor removes
    // them.
    std::free(made);
  }
  ~Mappings() {
    for (VyrLaw* const law : laws_) factory_->Remove(law);
  }
  // A second holder would remove the same laws again.
  Mappings(const Mappings&) = delete;
  Mappings& operator=(const Mappings&) = delete;

  const std::vector<VyrLaw*>& Get() const { return laws_; }
  // The move leaves laws_ empty, so the destructor removes nothing and the laws are the caller's.
  std::vector<VyrLaw*> Keep() { return std::move(laws_); }
  // Those that are among the others stay in the factory.
  void GiveAway(const std::vector<VyrLaw*>& kept) {
    std::erase_if(laws_, [&](VyrLaw* law) { return std::find(kept.begin(), kept.end(), law) != kept.end(); });
  }

private:
  VyrGeoFactory* factory_;
  std::vector<VyrLaw*> laws_;
};

// Rising parameters, for each edge of a wire, at which its curve is to be cut.
using Cuts = std::vector<std::vector<double>>;

bool IsEmpty(const Cuts& cuts) {
  // Also true for a wire without edges, as there is nothing to cut then.
  return std::all_of(cuts.begin(), cuts.end(), [](const std::vector<double>& some) { return some.empty(); });
}

// Lines along the shell part where their distance jumps, but those of a ring would go on over its start.
bool EndsApart(const VyrWire& wire, const VyrCompositeLaw& law, double resolution) {
  const double start = law.GetBreakParameter(0), end = law.GetBreakParameter(law.GetNumberOfBreaks() - 1);
  // With resolution 0.01, a closed wire whose law starts at 2 and ends at 5 has ends apart; an
  // open one does not, whatever its law.
  return wire.IsClosed() && std::abs(law.Eval(end) - law.Eval(start)) > resolution;
}

// A copy of the body in which the edges of the first wire are cut. Edges that are not cut stay the same objects unless
// all are to be copied.
VyrBody* CopyWithCuts(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body, const Cuts& cuts,
                      bool copiesAll) {
  VyrDomain* const wire = body->GetDomain(1);
  VyrTopData silent(configuration);
  VyrUnfinishedBody copy(factory);
  for (std::size_t i = 0; i < cuts.size(); ++i) {
    // Done before the duplicator is made, so that it copies the edges to be cut instead of sharing
    // them with the source.
    if (!cuts[i].empty()) wire->GetCell(static_cast<int>(i) + 1)->Touch(body);
  }
  const std::unique_ptr<VyrSmartBodyDuplicator> copies(copy.Get()->CreateSmartDuplicator(body, &silent));
  copies->SetFullDuplication(copiesAll);
  copies->Run();
  for (std::size_t i = 0; i < cuts.size(); ++i) {
    // What lies above a cut is cut no more.
    auto* rest = static_cast<VyrEdge*>(copies->GetImage(wire->GetCell(static_cast<int>(i) + 1)));
    // Runs from the highest cut down. An edge over 0 to 10 with cuts 2 and 5 is split at 5 first,
    // and the piece from 0 to 5 is then split at 2.
    for (auto at = cuts[i].rbegin(); at != cuts[i].rend(); ++at) {
      int count = 0;
      const std::unique_ptr<VyrEdge*, decltype(&std::free)> pieces(
          VyrTopologicalOperator(factory, &silent, copy.Get())
              .SplitEdge(rest, VyrCrvParam(*at, rest->GetCurve()), count),
          &std::free);
      if (count < 2) {
        VyrKronull();
        continue;
      }
      const VyrCrvLimits first = pieces.get()[0]->GetLimits(), second = pieces.get()[1]->GetLimits();
      // The order of the two pieces is not relied on; the one with the smaller low limit holds the
      // remaining cuts.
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
  VyrLaw* rest = mapping;
  // Works upwards and so needs rising cuts. A mapping over 0 to 10 with cuts 2 and 5 gives 0 to 2,
  // 2 to 5 and 5 to 10.
  for (const double at : cuts) {
    VyrLaw *below = nullptr, *above = nullptr;
    utilities.SplitALaw(rest, at, tolerance, below, above);
    // A remainder made by an earlier split is used up by the next one. The mapping given is left
    // to its holder.
    if (rest != mapping) factory->Remove(rest);
    pieces.push_back(below);
    rest = above;
  }
  // Without cuts this is the mapping itself, which GiveAway later recognises by its pointer.
  pieces.push_back(rest);
  // An edge that runs against the wire meets its highest piece first, so the example above becomes
  // 5 to 10, 2 to 5, 0 to 2.
  if (isReversed) std::reverse(pieces.begin(), pieces.end());
  return pieces;
}

// The pieces of one edge, in the order of the wire.
void ReportPieces(VyrKroJournalList* journal, VyrCell* edge, const VyrListPtrVyrCell& pieces) {
  if (!journal) return;
  if (pieces.Size() == 1) {
    // An uncut edge that is still the same object needs no report.
    if (pieces[1] != edge) journal->ReportModification({edge}, {pieces[1]});
    return;
  }
  // The number in the info counts down along the wire: three pieces get 3, 2 and 1.
  for (int i = 1; i <= pieces.Size(); ++i)
    journal->ReportCreation({edge}, pieces[i], new VyrKroJournalInfo(pieces.Size() + 1 - i));
  journal->ReportDeletion({edge});
}

}  // namespace

// Answers null when nothing is to be cut, otherwise a new body in which every edge is a copy.
VyrBody* SplitAtPointDiscontinuities(const ParallelTask& task, VyrKroJournalList* journal) {
  VyrGeoFactory* const factory = task.factory;
  const VyrCompositeLaw& law = *task.law;
  const auto* const wire = VyrAs<VyrWire>(task.wire->GetDomain(1));
  // The first and last breaks are the ends of the law, so fewer than three leave no inner break.
  if (!wire || law.GetNumberOfBreaks() < 3) return nullptr;
  if (!task.distanceTool->MeasuresInSpace() &&
      !(EndsApart(*wire, law, task.resolution) && task.IsAtLevel(VyrNewestKroLevel)))
    return nullptr;
  // Serves only to find the places; the laws leave the factory on return.
  const Mappings mappings(task, task.wire);
  if (mappings.Get().empty()) {
    VyrKronull();
    return nullptr;
  }

  const double tolerance = factory->GetTolerance().GetParametricTolerance();
  Cuts cuts(mappings.Get().size());
  for (std::size_t i = 0; i < cuts.size(); ++i) {
    const VyrLaw* const mapping = mappings.Get()[i];
    if (!mapping) continue;
    double low, high;
    // The extrema are the stretch of law parameters that the edge covers.
    mapping->GetExtrema(low, high);
    for (int k = 0; k < law.GetNumberOfBreaks(); ++k) {
      const double at = law.GetBreakParameter(k);
      // Also skips breaks outside the edge: for a stretch from 0 to 10 and a break at 12, high -
      // at is -2.
      if (at - low <= 2 * tolerance || high - at <= 2 * tolerance) continue;  // left to the vertices
      VyrRawColldouble places;
      // Compares the law's values on both sides of the break, so a mere kink makes no cut.
      if (std::abs(law.Eval(at, 1) - law.Eval(at, 0)) > task.resolution && mapping->Solve(at, tolerance, places))
        cuts[i].push_back(places[1]);
    }
    // On an edge whose mapping falls, later breaks lie at smaller parameters. If it falls from 10
    // to 0 over 0 to 10, breaks 3 and 7 are found at 7 and 3.
    std::sort(cuts[i].begin(), cuts[i].end());
  }
  if (IsEmpty(cuts)) return nullptr;
  VyrBody* const copy = CopyWithCuts(factory, task.configuration, task.wire, cuts, true);
  // An edge with n cuts takes n + 1 cells in the copy. Edges with 0, 2 and 1 cuts take cell 1,
  // cells 2 to 4 and cells 5 to 6.
  for (int i = 0, position = 0; journal && i < std::ssize(cuts); ++i) {
    VyrCell* const edge = task.wire->GetDomain(1)->GetCell(i + 1);
    for (std::size_t k = 0; k <= cuts[i].size(); ++k)
      journal->ReportCreation({edge}, copy->GetDomain(1)->GetCell(++position));
  }
  return copy;
}

// A law that does not vary gives an empty answer. If no cut is needed, the body is null and the
// whole mappings go to the caller; otherwise the caller gets the cut body, its mappings in wire
// order and the places of the cuts.
MappedWire CutOnLawDiscontinuity(const ParallelTask& task, VyrBody* body, VyrKroJournalList* journal) {
  if (!task.Varies()) return {};
  VyrGeoFactory* const factory = task.factory;
  const VyrCompositeLaw& law = *task.law;
  Mappings whole(task, body);
  const std::vector<VyrLaw*>& mappings = whole.Get();
  VyrTopCheckType::IsBodyOneDimensionValid(body, 1, 1, 1);
  const auto* const wire = VyrAs<VyrWire>(body->GetDomain(1));
  if (VyrIsMissing({wire}) || static_cast<int>(mappings.size()) != wire->GetNbCells()) return {nullptr, whole.Keep()};

  const double tolerance = factory->GetTolerance().GetParametricTolerance();
  Cuts cuts(mappings.size());
  // Kept across the breaks: these rise and the mappings follow the wire, so the search does not go
  // back to earlier edges.
  std::size_t i = 0;
  for (int k = 0; k < law.GetNumberOfBreaks(); ++k) {
    const int continuity = law.GetContinuityAt(k, factory->GetResolution());
    // A negative continuity is a jump. It is an error unless the options allow it, and then it
    // makes no cut here.
    if (continuity < 0 && !task.options.allowsJumps) throw VyrTopOpInError("TopOpInNonC0Law_ERR_5008");
    // Only continuities 0 and 1 lead to a cut.
    if (continuity < 0 || continuity > 1) continue;
    const double at = law.GetBreakParameter(k);
    const auto endsBefore = [at](const VyrLaw* mapping) {
      double low = 0, high = 0;
      if (mapping) mapping->GetExtrema(low, high);
      // A missing mapping counts as ended, so the search passes over its edge.
      return !mapping || high < at;
    };
    while (i < mappings.size() && endsBefore(mappings[i])) ++i;
    if (i == mappings.size()) break;
    VyrRawColldouble places;
    // Exactly one place is expected; none or several end the run with an error.
    if (mappings[i]->Solve(at, tolerance, places) != 1) throw VyrTopOpIntError(48, "TopOpInParallelLoop");
    const auto* const edge = static_cast<VyrEdge*>(wire->GetCell(static_cast<int>(i) + 1));
    const VyrMathPoint point = edge->GetCurve()->EvalPoint(VyrCrvParam(places[1], edge->GetCurve()));
    const auto isNear = [&](const VyrVertex* end) {
      return end && end->GetMathPoint().DistanceTo(point) < factory->GetResolution();
    };
    // At a vertex the wire is already parted, and a cut there would leave a piece of no length. A
    // missing vertex counts as not near.
    if (!isNear(edge->GetStartVertex()) && !isNear(edge->GetEndVertex())) cuts[i].push_back(places[1]);
  }
  for (std::vector<double>& some : cuts) std::sort(some.begin(), some.end());
  if (IsEmpty(cuts)) return {nullptr, whole.Keep()};

  // Held until Keep, so that an error further down does not leave the copy in the factory. Uncut
  // edges stay the same objects in it.
  VyrScratch<VyrBody> copy(factory, CopyWithCuts(factory, task.configuration, body, cuts, false));
  const VyrDomain* const cutWire = copy.Get()->GetDomain(1);
  VyrLawUtilities utilities(factory, task.configuration);
  MappedWire result;
  int position = 0;
  for (i = 0; i < cuts.size(); ++i) {
    short inWire = 1;
    VyrCell* const edge = wire->GetCell(static_cast<int>(i) + 1, &inWire);
    VyrListPtrVyrCell pieces;
    for (std::size_t k = 0; k <= cuts[i].size(); ++k) pieces.Append(cutWire->GetCell(++position));
    ReportPieces(journal, edge, pieces);
    // The edge's direction in the wire and that of its geometry combine: -1 and 1 reverse the
    // pieces, -1 and -1 do not.
    for (VyrLaw* const piece :
         CutMapping(utilities, factory, mappings[i], cuts[i], inWire * edge->GetGeometryOrientation() < 0))
      result.mappings.push_back(piece);
    // The places rise along the source edge's own curve, not in the order of the wire.
    for (const double at : cuts[i]) result.places.emplace_back(at, static_cast<VyrEdge*>(edge)->GetCurve());
  }
  // Those of edges without a cut go on.
  whole.GiveAway(result.mappings);
  // Mappings that were replaced by pieces are still in whole and leave the factory on return.
  result.cut = copy.Keep();
  return result;
}
