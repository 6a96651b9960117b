/*
 * Replaces wires whose edge curves have gaps by continuous ones and leaves the others as they are.
 * VyrMakeContinuousWires first finds the isolated wires, then goes through the domains in order
 * and sends each isolated wire to MakeContinuous, which works in a body of its own. The image or
 * the unchanged domain goes into a new body, so the order of the domains is kept. The caller gets
 * that body only if a wire was replaced, and null otherwise.
 */
#include "VyrContinuousWires.h"

#include <memory>

#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrAssocTable.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveQuality.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrRef.h"
#include "VyrScratch.h"
#include "VyrTopMostContinuousGeoInWire.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

std::vector<VyrEdge*> GetEdges(const VyrWire& wire) {
  std::vector<VyrEdge*> edges;
  for (int i = 1; i <= wire.GetNbCells(); ++i) edges.push_back(static_cast<VyrEdge*>(wire.GetCell(i)));
  return edges;
}

bool HasGap(const VyrEdge& edge, VyrSoftwareConfiguration* configuration) {
  VyrEdgeCurve* const curve = edge.GetCurve();
  if (!curve || curve->GetNbCurves() < 2) return false;
  VyrEdgeCurveQuality quality(edge.GetFactory(), configuration, curve, nullptr, nullptr);
  quality.SetLimits(edge.GetLimits());
  // The limit is a tenth of the resolution: with a resolution of 0.001, a gap of 0.0002 counts and
  // one of 0.00005 does not.
  return quality.ComputeGlobalMaxGap() > edge.GetFactory()->GetResolution() / 10;
}

bool ToBeContinuous(const VyrWire& wire, VyrBody* support, VyrSoftwareConfiguration* configuration) {
  const std::vector<VyrEdge*> edges = GetEdges(wire);
  const auto hasGap = [&](const VyrEdge* edge) { return HasGap(*edge, configuration); };
  const auto isOnSupport = [&](VyrEdge* edge) { return edge->IsIn(support) || edge->IsLyingOn(support); };
  // A wire of one edge is left alone, and a single edge in or on the support is enough to keep the
  // whole wire as it is.
  return edges.size() > 1 && std::ranges::any_of(edges, hasGap) && std::ranges::none_of(edges, isOnSupport);
}

// Of all wires those that end where no other one does.
VyrListPtr<VyrWire> FindIsolated(const VyrBody* wires) {
  const VyrListPtr<VyrWire> all = VyrAllDomainsOf<VyrWire>(wires);
  const auto getEnds = [](const VyrWire& wire) {
    VyrListPtr<VyrVertex> ends{wire.GetVertex(0)};
    // A closed wire has the same vertex at both ends. Listed once, it is counted once, so such a
    // wire can still be isolated.
    ends.AppendIfAbsent(wire.GetVertex(wire.GetNbCells()));
    return ends;
  };
  VyrAssocTable<int> uses;
  for (const VyrWire* const wire : all) {
    for (VyrVertex* const end : getEnds(*wire)) ++uses[end];
  }
  VyrListPtr<VyrWire> isolated;
  for (VyrWire* const wire : all) {
    const VyrListPtr<VyrVertex> ends = getEnds(*wire);
    if (std::ranges::all_of(ends, [&](VyrVertex* end) { return uses[end] == 1; })) isolated.Append(wire);
  }
  return isolated;
}

// In a body of its own; null when it stays as it is.
VyrBody* MakeContinuous(VyrWire* wire, VyrBody* support, VyrSoftwareConfiguration* configuration,
                        VyrKroJournalList& journal) {
  try {
    if (!ToBeContinuous(*wire, support, configuration)) return nullptr;
    const VyrScratch<VyrBody> own(wire->GetFactory(), wire->GetFactory()->CreateBody());
    own.Get()->AddDomain(wire);
    const auto told = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
    VyrTopData data(configuration, told.get());
    const std::unique_ptr<VyrTopMostContinuousGeoInWire> op(
        VyrPGMCreateTopMostContinuousGeoInWireOperator(wire->GetFactory(), &data, own.Get()));
    op->SetFreezeMode(0);
    op->Run();
    // Comes after Run, so a run that throws leaves no entries in the caller's journal.
    journal.InsertJournal(told.get());
    return op->GetResult();
  } catch (const VyrError&) {
    return nullptr;
  }
}

}  // namespace

VyrBody* VyrMakeContinuousWires(VyrBody* wires, VyrBody* support, VyrSoftwareConfiguration* configuration,
                                VyrKroJournalList& journal) {
  VyrGeoFactory* const factory = wires->GetFactory();
  const VyrListPtr<VyrWire> isolated = FindIsolated(wires);
  VyrScratch<VyrBody> made(factory, factory->CreateBody());
  bool isChanged = false;
  for (VyrDomain* const domain : VyrDomainsOf(wires)) {
    auto* const wire = VyrAs<VyrWire>(domain);
    const VyrScratch<VyrBody> image(
        factory, isolated.Locate(wire) ? MakeContinuous(wire, support, configuration, journal) : nullptr);
    // Only the first domain of the image is taken over, in the place of the wire.
    made.Get()->AddDomain(image.Get() ? image.Get()->GetDomain(1) : domain);
    isChanged = isChanged || image.Get();
  }
  return isChanged ? made.Keep() : nullptr;
}
