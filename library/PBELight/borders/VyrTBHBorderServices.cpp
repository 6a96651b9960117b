// The services of VyrTBHUtilities for free borders.
#include "CellHashTableAssocList.h"
#include "NewTopoProtectedUtilities.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCurve.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrHybAssemble.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrPGMTopMakers.h"
#include "VyrSimplifyManager.h"
#include "VyrTBHUtilities.h"
#include "VyrTopData.h"
#include "VyrVertex.h"

namespace {

// An edge is free when exactly one cell of the body is bounded by it; edges shared by two faces
// are passed over.
VyrListPtrVyrEdge GetFreeEdges(const VyrBody* body) {
  VyrListPtrVyrEdge edges;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) {
    if (edge->GetNbBoundedCells(body) == 1) edges.Append(edge);
  }
  return edges;
}

}  // namespace

// Leaves the input body alone and simplifies the image that the copy manager makes of it. If an
// input is missing, the function returns before simplified is assigned.
void VyrTBHUtilities::SimplifyBorderCurves(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                           VyrBody* body, VyrBody*& simplified, VyrKroJournalList* journal) {
  if (VyrIsMissing({factory, body, journal})) return;
  const VyrListPtrVyrEdge freeEdges = GetFreeEdges(body);
  VyrSimplifyManager copies(configuration);
  copies.Add(body);
  // The free edges and their vertices are registered along with the body before Run, because the
  // edge images are looked up afterwards.
  for (VyrEdge* const edge : freeEdges) {
    copies.Add(edge);
    for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(edge)) copies.Add(vertex);
  }
  copies.SetResultStatus(1, 1);
  if (copies.Run()) VyrKronull();
  copies.WriteReport(journal);
  simplified = static_cast<VyrBody*>(copies.ReadImage(body));
  if (VyrIsMissing({simplified})) return;
  VyrListPtrVyrEdge images;
  // The simplification works on the copied body, so the edges passed to it must be the images and
  // not the originals.
  for (const VyrEdge* const edge : freeEdges) images.Append(static_cast<VyrEdge*>(copies.ReadImage(edge)));
  NewTopoProtectedUtilities::MergedCurvesSimplification(simplified, images, journal, configuration);
}

// Runs a curve checker on the free edges of each body and gathers the bodies for which it yields a
// result. nullptr is returned when nothing was found, but also when a checker could not be
// created. A diagnosis is newly allocated and no pointer to it is kept here.
VyrKroDiagnosis* VyrTBHUtilities::CheckBorderCurves(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                    const VyrListPtrVyrBody& bodies) {
  VyrListPtrVyrBody faulty, faultyEdges;
  for (VyrBody* const body : bodies) {
    const VyrListPtrVyrTopology edges(GetFreeEdges(body));
    // A body without free edges has nothing to check and does not count as faulty.
    if (edges.Size() == 0) continue;
    VyrTopData data(configuration);
    const std::unique_ptr<VyrTopOperator> checker(VyrPGMCreateTopCurveChecker(factory, &data, edges));
    if (VyrIsMissing({checker.get()})) return nullptr;
    checker->Run();
    VyrBody* const found = checker->GetResult();
    if (!found) continue;
    // Both lists grow together, so entry i of faultyEdges belongs to entry i of faulty.
    faulty.Append(body);
    faultyEdges.Append(found);
  }
  if (faulty.Size() == 0) return nullptr;
  auto* const diagnosis = new VyrKroDiagnosis("TopObInvalidCurve_ERR_4711", "VyrTopologicalObjects");
  diagnosis->SetLocationWithInputBodies(faultyEdges, faulty, {});
  return diagnosis;
}

// Runs an assembly over a list holding just this one body, with the clean border mode switched on.
// It takes the configuration from topData but records into the journal passed in. A join without a
// result raises an error, so joined is not null on a normal return.
void VyrTBHUtilities::JoinWithCleanBorder(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrBody*& joined,
                                          VyrKroJournalList* journal) {
  VyrTopData data(topData->GetSoftwareConfiguration(), journal);
  VyrListPtrVyrBody bodies{body};
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateNewTopAssemble(factory, &data, &bodies));
  static_cast<VyrExtHybAssemble&>(*join->GetExtensible()).SetCleanBorderMode(1);
  join->SetFreezeMode(0);
  join->Run();
  joined = join->GetResult();
  if (!joined) throw VyrTopOpIntError("TopOpIntInvalidInput");
}

// Both parameters must belong to the given curve, as they are evaluated on it. The limit is
// inclusive: points exactly distance apart count as confused.
bool VyrTBHUtilities::ArePointsConfused(const VyrCrvParam& param1, const VyrCrvParam& param2, VyrCurve* curve,
                                        double distance) {
  return curve->EvalPoint(param1).DistanceTo(curve->EvalPoint(param2)) <= distance;
}

// The table has to hold two levels, vertex to edges and edge to faces. An edge at the vertex
// qualifies if it is not the given one and has a single face; one without an entry is skipped.
// Edges already in the list stay and are not repeated.
void VyrTBHUtilities::GetFreeEdgesAtVertex(VyrEdge* edge, VyrVertex* vertex, VyrListPtrVyrEdge& edges,
                                           HashTableAssocList* links) {
  const VyrRawCollPV* const bounded = links->Find(vertex);
  if (VyrIsMissing({bounded})) return;
  for (void* const other : *bounded) {
    const VyrRawCollPV* const faces = links->Find(other);
    if (other != edge && faces && faces->Size() == 1) edges.AppendIfAbsent(static_cast<VyrEdge*>(other));
  }
}

bool VyrTBHUtilities::HaveCommonBody(VyrCell* a, VyrCell* b, HashTableAssocList* links) {
  const VyrRawCollPV *const ofA = links->Find(a), *const ofB = links->Find(b);
  if (VyrIsMissing({ofA, ofB})) return false;
  // Locate gives 0 for an absent element, so one shared entry is enough: with {X, Y} for a and {Y,
  // Z} for b the answer is true.
  return std::any_of(ofA->begin(), ofA->end(), [&](void* body) { return ofB->Locate(body) != 0; });
}
