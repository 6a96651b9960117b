/*
 * Wraps topological operators in single calls that set the operator up, run it and return its
 * result, or null where it could not be made. The three skin makers end in RunSkin, and
 * CreateBodyFromSurfaceAndPCurves also serves FillFirstLoop. The face tests do not work on the
 * given faces directly but build temporary bodies from them, held by VyrScratch for the length of
 * the call. CreateLocalUntrimFromGlobalUntrim is the longest path: it takes the boundary of one
 * body, cuts another with it, picks the faces along chosen edges and returns a simplified
 * duplicate of them.
 */
#include "QlmLightProtectedUtilities.h"

#include "CellHashTableAssocList.h"
#include "NewTopoProtectedUtilities.h"
#include "PBELightLocalUtilities.h"
#include "PrimitiveFactories.h"
#include "SplitFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCreateTopBoundary.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrExtHybDisconnect.h"
#include "VyrFace.h"
#include "VyrHybAssemble.h"
#include "VyrHybBoundary.h"
#include "VyrHybDisconnect.h"
#include "VyrIsMissing.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrScratch.h"
#include "VyrSimplifyOperator.h"
#include "VyrSkinOperatorExt.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"
#include "VyrTBHUtilities.h"
#include "VyrTopData.h"
#include "VyrTopSkin.h"
#include "VyrTopologicalOperator.h"

namespace {

VyrBody* RunSkin(const std::unique_ptr<VyrTopSkin>& skin, bool flag) {
  if (VyrIsMissing({skin.get()})) return nullptr;
  // The check has to be set before Run to have a say in it.
  skin->SetCheck(flag);
  skin->Run();
  return skin->GetResult();
}

VyrExtHybDisconnect& GetExtension(VyrHybDisconnect& disconnection) {
  // The cast is not tested, so it holds only for a disconnection whose extensible really is a
  // VyrExtHybDisconnect.
  return static_cast<VyrExtHybDisconnect&>(*disconnection.GetExtensible());
}

// The face that the first loop bounds by itself. Gaps between its p-curves are closed by straight ones.
VyrBody* FillFirstLoop(VyrFace* face, VyrSoftwareConfiguration* configuration) {
  // Only the first domain of the face is read. Other loops are left out, so the holes they bound
  // are filled in the result.
  auto* const loop = VyrAs<VyrLoop>(face->GetDomain(1));
  VyrSurface* const surface = face->GetSurface();
  if (VyrIsMissing({loop, surface})) return nullptr;
  VyrListPtrVyrEdge edges;
  VyrListPtrVyrPCurve own, pcurves;
  VyrRawColl<VyrCrvLimits> ownLimits, limits;
  VyrRawCollint ownSenses, senses;
  NewTopoProtectedUtilities::DismantleLoop(loop, edges, own, ownLimits, ownSenses);
  // Gives an end of a p-curve as the loop runs through it: side 1 is where the loop leaves it,
  // side -1 where it enters. With sense -1 and side 1 the two differ, so the low limit is taken: a
  // reversed curve ends where its parameters begin.
  const auto getEnd = [&](int i, int side) {
    const VyrCrvParam at = ownSenses[i] == side ? ownLimits[i].GetHigh() : ownLimits[i].GetLow();
    return own[i]->EvalSurParam(at);
  };
  VyrGeoFactory* const factory = face->GetFactory();
  for (int i = 1; i <= own.Size(); ++i) {
    pcurves.Append(own[i]);
    limits.Append(ownLimits[i]);
    senses.Append(ownSenses[i]);
    // After the last p-curve comes the first again, so the closing gap is tested as well. A loop
    // of one p-curve is compared with its own start.
    const VyrSurParam end = getEnd(i, 1), next = getEnd(i == own.Size() ? 1 : i + 1, -1);
    // The gap is measured between points in space. Two places far apart in the parameters of the
    // surface need no bridge if they fall on the same point.
    if (surface->EvalPoint(end).DistanceTo(surface->EvalPoint(next)) <= factory->GetResolution()) continue;
    VyrPLine* const bridge = factory->CreatePLine(surface, end, next);
    pcurves.Append(bridge);
    limits.Append(bridge->GetLimits());
    // The bridge is drawn from the end to the next start, so it already runs with the loop.
    senses.Append(1);
  }
  return QlmLightProtectedUtilities::CreateBodyFromSurfaceAndPCurves(configuration, surface, pcurves, limits, senses,
                                                                     nullptr, true);
}

bool IsRound(const VyrEdge* edge) {
  // The vertices are compared by identity, not by position.
  return edge->GetStartVertex() == edge->GetEndVertex();
}

// A copy whose edges all end elsewhere than they start, as a join wants them; null when they do already.
VyrBody* CopyWithoutRoundEdges(VyrBody* body, VyrSoftwareConfiguration* configuration) {
  const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(body);
  if (std::none_of(edges.begin(), edges.end(), IsRound)) return nullptr;
  // The split is done on a duplicate, so that the given body keeps its edges.
  VyrScratch<VyrBody> copy(body->GetFactory(), NewTopoProtectedUtilities::DuplicateOnlyBody(body, configuration));
  VyrTopData data(configuration);
  VyrTopologicalOperator op(body->GetFactory(), &data, copy.Get());
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(copy.Get())) {
    VyrCrvParam middle;
    // Half way along the limits. For an edge from 2 to 6 that is 4, which gives two edges with
    // different vertices at their ends.
    middle.SetParam(0.5, edge->GetLimits());
    int count = 0;
    // The memory that SplitEdge returns is not needed here but belongs to the caller, who gives it
    // back with free.
    if (IsRound(edge)) std::free(op.SplitEdge(edge, middle, count));
  }
  return copy.Keep();
}

// Whether the edges part the two faces beside this one all along their common border.
bool IsEnclosed(const VyrCell* edge, const VyrCellHashTable& edges, CellHashTableAssocList& links) {
  const VyrListPtrVyrCell* const faces = links.GetAssociated(edge);
  // An edge with one face lies on the outer border and parts nothing; with three or more there is
  // no single pair to compare.
  if (!faces || faces->Size() != 2) return false;
  VyrListPtrVyrCell common;
  (*faces)[1]->GetCommonCells((*faces)[2], common, 1);
  // If the two faces share e1 and e2 and only e1 is among the edges, they still hang together
  // across e2 and the answer is false.
  return std::all_of(common.begin(), common.end(), [&](const VyrCell* cell) { return edges.Contains(cell); });
}

}  // namespace

VyrBody* QlmLightProtectedUtilities::Boundary(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                              VyrBody* body, VyrKroJournalList* journal) {
  // The journal may be null, as CreateLocalUntrimFromGlobalUntrim passes it.
  VyrTopData data(configuration, journal);
  const std::unique_ptr<VyrHybBoundary> boundary(
      VyrCreateTopBoundary(factory, &data, body, nullptr, nullptr, NO_CONTINUITY));
  if (VyrIsMissing({boundary.get()})) return nullptr;
  boundary->Run();
  return boundary->GetResult();
}

VyrBody* QlmLightProtectedUtilities::DisconnectShell(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                     VyrBody* shell, VyrBody* cuttingBody, VyrKroJournalList* journal,
                                                     VyrListPtrListPOfVyrCell* packs) {
  VyrTopData data(configuration, journal);
  const std::unique_ptr<VyrHybDisconnect> disconnection(
      VyrCreateTopDisconnectShell(factory, &data, shell, cuttingBody));
  if (VyrIsMissing({disconnection.get()})) return nullptr;
  disconnection->Run();
  // The packs are a result of the run, so they can be read only after it, and only if the caller
  // wants them.
  if (packs) GetExtension(*disconnection).GetCellPacks(*packs);
  return disconnection->GetResult();
}

VyrCell* QlmLightProtectedUtilities::GetCellThroughLayDown(VyrBody* point, VyrBody* support, VyrGeoFactory* factory,
                                                           VyrSoftwareConfiguration* configuration) {
  VyrBody* const laidDown = VyrGetCellByLayDown(point, support, factory, configuration);
  if (!laidDown) return nullptr;
  VyrCell* const cell = VyrGetCellWithoutLayDown(laidDown, support);
  // The lay down can return the point body itself, which belongs to the caller. Any other body was
  // made for this call and goes once the cell has been looked up.
  if (laidDown != point) factory->Remove(laidDown);
  return cell;
}

// ---- Skins

VyrBody* QlmLightProtectedUtilities::CreateBodyFromSurfaceAndMaxLimits(VyrGeoFactory* factory,
                                                                       VyrSoftwareConfiguration* configuration,
                                                                       VyrSurface* surface, VyrKroJournalList* journal,
                                                                       bool flag) {
  // The surface has to be tested here already, because its maximum limits are read before the next
  // method gets to its own test.
  if (VyrIsMissing({factory, surface})) return nullptr;
  return CreateBodyFromSurfaceAndSurLimits(factory, configuration, surface, surface->GetMaxLimits(), journal, flag);
}

VyrBody* QlmLightProtectedUtilities::CreateBodyFromSurfaceAndSurLimits(VyrGeoFactory* factory,
                                                                       VyrSoftwareConfiguration* configuration,
                                                                       VyrSurface* surface, const VyrSurLimits& limits,
                                                                       VyrKroJournalList* journal, bool flag) {
  if (VyrIsMissing({factory, surface})) return nullptr;
  VyrTopData data(configuration, journal);
  // The skin is made, run and dropped within this statement, while data and limits are still
  // alive.
  return RunSkin(std::unique_ptr<VyrTopSkin>(VyrCreateTopSkin(factory, &data, surface, &limits)), flag);
}

VyrBody* QlmLightProtectedUtilities::CreateBodyFromSurfaceAndPCurves(
    VyrSoftwareConfiguration* configuration, VyrSurface* surface, const VyrListPtrVyrPCurve& pcurves,
    const VyrRawColl<VyrCrvLimits>& limits, const VyrRawCollint& orientations, VyrKroJournalList* journal, bool flag) {
  if (VyrIsMissing({surface})) return nullptr;
  // Frees the arrays on every way out, exceptions included. It is declared ahead of the skin,
  // which is a temporary of the return statement and so is gone before the arrays are.
  struct Arrays {
    ~Arrays() { VyrSkinOperatorExt::DeleteArraysForSkinOperator(pcurves, limits, orientations); }
    VyrPCurve** pcurves = nullptr;
    VyrCrvLimits* limits = nullptr;
    short* orientations = nullptr;
  } arrays;
  // The three lists must be equally long and in the same order: only the number of p-curves is
  // handed to the skin, and it stands for the limits and orientations too.
  VyrSkinOperatorExt::CreateArraysForSkinOperator(pcurves, limits, orientations, arrays.pcurves, arrays.limits,
                                                  arrays.orientations);
  VyrTopData data(configuration, journal);
  return RunSkin(std::unique_ptr<VyrTopSkin>(VyrCreateTopSkin(surface->GetFactory(), &data, surface, pcurves.Size(),
                                                              arrays.pcurves, arrays.limits, arrays.orientations)),
                 flag);
}

// ---- Faces

bool QlmLightProtectedUtilities::IsAThinFace(VyrCell* cell, VyrGeoFactory* factory,
                                             VyrSoftwareConfiguration* configuration, double tolerance) {
  auto* const face = VyrAs<VyrFace>(cell);
  if (!face) return false;
  // The face is tested in a body of its own, so its neighbours have no influence on the answer.
  const VyrScratch<VyrBody> alone(factory,
                                  NewTopoProtectedUtilities::CreateBodyFromTopology(factory, configuration, face));
  if (!alone.Get()) return false;
  const VyrScratch<VyrBody> copy(factory, CopyWithoutRoundEdges(alone.Get(), configuration));
  VyrListPtrVyrFace thin;
  // The copy is null when no edge is round, and then the body of the single face serves directly.
  VyrTBHUtilities::DetectThinFaces(factory, configuration, copy.Get() ? copy.Get() : alone.Get(), tolerance, thin);
  // The body holds one face, so one entry means that this face is thin.
  return thin.Size() == 1;
}

void QlmLightProtectedUtilities::DetectThinFaces(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                 VyrBody* body, double tolerance, VyrListPtrVyrFace& faces) {
  if (VyrIsMissing({factory, body})) return;
  // Thin faces are appended to what the list already holds. Each face is tested alone, through
  // IsAThinFace.
  for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
    if (IsAThinFace(face, factory, configuration, tolerance)) faces.Append(face);
  }
}

bool QlmLightProtectedUtilities::AreFacesCoincident(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                    VyrCell* cell1, VyrCell* cell2, double tolerance) {
  if (VyrIsMissing({factory, cell1, cell2})) return false;
  auto *const face1 = VyrAs<VyrFace>(cell1), *const face2 = VyrAs<VyrFace>(cell2);
  if (!face1 || !face2) return false;
  // Both faces are rebuilt from their first loops, so a difference in their holes does not count.
  const VyrScratch<VyrBody> first(factory, FillFirstLoop(face1, configuration));
  const VyrScratch<VyrBody> second(factory, FillFirstLoop(face2, configuration));
  if (!first.Get() || !second.Get()) return false;
  // Join and comparison use the same reach, so that borders accepted by one are not refused by the
  // other. A resolution of 0.001 and a tolerance of 0.1 give 0.101.
  const double reach = factory->GetResolution() + tolerance;
  VyrTopData data(configuration);
  // The join gets the address of this list, so it is a local that outlives the join.
  VyrListPtrVyrBody both{first.Get(), second.Get()};
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateNewTopAssemble(factory, &data, &both));
  if (VyrIsMissing({join.get()})) return false;
  join->SetTolerance(reach);
  join->Run();
  const VyrScratch<VyrBody> joined(factory, join->GetResult());
  // Without a joined body there is no common border to look at, and the faces count as different.
  return joined.Get() &&
         NewTopoProtectedUtilities::FacesHaveCommonBorderAndAreCoincident(factory, configuration, joined.Get(), reach);
}

VyrBody* QlmLightProtectedUtilities::CreateLocalUntrimFromGlobalUntrim(VyrGeoFactory* factory,
                                                                       VyrSoftwareConfiguration* configuration,
                                                                       VyrBody* untrim, VyrBody* toCut,
                                                                       const VyrListPtrVyrCell& cells) {
  // With no cells to start from, no face could be chosen.
  if (VyrIsMissing({factory, untrim, toCut}) || cells.Size() == 0) return nullptr;
  const VyrScratch<VyrBody> border(factory, Boundary(factory, configuration, untrim, nullptr));
  // The edges that the border leaves are tracked through it.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
  VyrTopData data(configuration, journal.get());
  const std::unique_ptr<VyrHybDisconnect> disconnection(
      VyrCreateTopDisconnectShell(factory, &data, toCut, border.Get()));
  if (VyrIsMissing({disconnection.get()})) return nullptr;
  // Has to be set before Run, since getImages later asks the disconnection what became of single
  // cells.
  disconnection->SetTrackDisconnectingCells(1);
  disconnection->Run();
  const VyrScratch<VyrBody> parts(factory, disconnection->GetResult());
  if (VyrIsMissing({parts.Get()})) return nullptr;
  // Lets IsEnclosed find the faces beside an edge of the cut body.
  const std::unique_ptr<CellHashTableAssocList> links(
      CellHashTableAssocList::CreateFromTopology(parts.Get(), false, true, true, false, false));

  const auto getImages = [&](const VyrListPtrVyrCell& of) {
    VyrListPtrVyrCell images;
    // One cell may have been cut into several, so the images are collected in one list.
    for (VyrCell* const cell : of) GetExtension(*disconnection).GetResultCells(cell, images);
    return images;
  };
  VyrCellHashTable chosen;
  chosen.Insert(getImages(cells));
  // A border that parts no face by itself is followed to its end.
  const auto isOpen = [&](const VyrCell* edge) { return !IsEnclosed(edge, chosen, *links); };
  // One edge that is not enclosed is enough to bring in the images of all edges of the untrimmed
  // body. For example, if the chosen edges stop in the middle of a border between two faces, the
  // rest of that border is added.
  if (std::any_of(chosen.begin(), chosen.end(), isOpen))
    chosen.Insert(getImages(VyrListPtrVyrCell(VyrCellsOf<VyrEdge>(untrim))));

  VyrListPtrVyrTopology faces;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(parts.Get())) {
    const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(face);
    const auto isChosen = [&](const VyrEdge* edge) { return chosen.Contains(edge); };
    // One chosen edge suffices, so the faces on both sides of the border are taken.
    if (std::any_of(edges.begin(), edges.end(), isChosen)) faces.Append(face);
  }
  const VyrScratch<VyrBody> around(factory,
                                   NewTopoProtectedUtilities::CreateBodyFromTopologies(factory, configuration, faces));
  if (!around.Get()) return nullptr;
  // The body to cut may go on using some of these cells.
  VyrScratch<VyrBody> local(factory, NewTopoProtectedUtilities::DuplicateOnlyBody(around.Get(), configuration));
  // The merging and the simplification after it both work on the duplicate in place, which is why
  // that same body is returned.
  NewTopoProtectedUtilities::MergedCurvesSimplification(local.Get(), VyrCellsOf<VyrEdge>(local.Get()), nullptr,
                                                        configuration);
  VyrTopData simplifyData(configuration);
  VyrSimplifyOperator(factory, &simplifyData, local.Get()).Run();
  return local.Keep();
}
