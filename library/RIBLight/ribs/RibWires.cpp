/*
 * Turns the tracks that a rib's nuplets carry on their supports into wires and bodies, and finds
 * the nuplet that a cell or vertex touches. The building methods walk from startOfRib_ to
 * endOfRib_, whereas the searches for a contact cover the list from 1 to GetSize(), extras beyond
 * the two ends included. CreateWireUtilities keeps its result in the rib, with two index lists
 * that link nuplets and wire edges; the other builders append to lists that the caller passes in.
 */
#include <algorithm>
#include <vector>

#include "EdgeFollowing.h"
#include "RibDebugDisplay.h"
#include "RibWireUtilities.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrPointOnCurve.h"
#include "VyrRibContact.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

// Simpler views of a rib's tracks: as wires, as bodies, as one chain to measure along, and where a cell touches them.

namespace {

// A parameter of the nuplet's end on another curve of the track.
bool GetEndParamOn(VyrTopRibNuplet& nuplet, int side, int support, const VyrEdgeCurve& curve, VyrCrvParam& param) {
  if (!nuplet.GetEndParam(side, support, param)) return false;
  param = curve.ConvertParam(param, &curve);
  return !param.IsUnset();
}

// How far a place may lie beyond the ends of a nuplet.
double GetEndTolerance(const VyrSoftwareConfiguration* configuration, const VyrGeoFactory* factory) {
  // Below this level the tolerance is zero, so a place must lie within the ends exactly. From it
  // on, the factory's tolerances apply, or the defaults when there is no factory.
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R20SP3)) return 0;
  const VyrTolerance& tolerance = factory ? factory->GetTolerance() : VyrGetDefaultTolerance();
  return VyrIsAtLevel(configuration, VyrKroVersionLevel_HoldCurveChamfer) ? tolerance.GetResolution()
                                                                          : tolerance.GetLengthTolerance();
}

// The null test comes first because a missing end vertex would otherwise count as a match for a
// missing cell.
bool EndsAt(const VyrTopRibNuplet& nuplet, int support, const VyrCell* cell) {
  return cell && (nuplet.GetEndVertex(-1, support) == cell || nuplet.GetEndVertex(1, support) == cell);
}

// Gives the first domain in list order that shares an extremity with start or end; one common
// vertex is enough. A null domain ends the search, even if a later one would fit.
VyrDomain* FindDomainAt(const VyrListPtrVyrDomain& domains, const VyrVertex* start, const VyrVertex* end) {
  for (VyrDomain* const domain : domains) {
    if (VyrIsMissing({domain})) return nullptr;
    VyrVertex *first = nullptr, *last = nullptr;
    domain->GetExtremities(first, last);
    if ((first && (first == start || first == end)) || (last && (last == start || last == end))) return domain;
  }
  return nullptr;
}

}  // namespace

// ---- Wires and bodies

bool VyrTopRib::CreateWireUtilities(int support) {
  // The old result is dropped before anything can fail, so after a false return wireUtilities_ is
  // null, while the two lists may be partly filled.
  wireUtilities_.reset();
  wireEdgeFirstNuplet_.RemoveAll();
  nupletWireEdge_.RemoveAll();
  VyrListPtrVyrEdge edges;
  VyrRawCollint orientations;
  for (int i = startOfRib_; i <= endOfRib_; ++i) {
    int orientation = 1;
    VyrCell* const track = GetNuplet(i)->GetTrack(support, &orientation);
    VyrEdge* const edge = VyrAs<VyrEdge>(track);
    // A point belongs to the edge before it.
    if (edge ? !edge->GetCurve() : !VyrAs<VyrVertex>(track) || !edges.Size()) return false;
    // Consecutive nuplets on the same edge share one wire edge. With startOfRib_ at 3 and tracks
    // A, A, a point and B on nuplets 3 to 6, wireEdgeFirstNuplet_ becomes 1, 4 and nupletWireEdge_
    // becomes 1, 1, 1, 2; the nuplet positions count from 1 at the start of the rib.
    if (edge && (!edges.Size() || edge != edges[edges.Size()])) {
      edges.Append(edge);
      orientations.Append(orientation == 1 ? 1 : -1);
      wireEdgeFirstNuplet_.Append(i - startOfRib_ + 1);
    }
    nupletWireEdge_.Append(edges.Size());
  }
  if (!edges.Size()) return false;
  wireUtilities_ = WireUtilities::CreateWireUtilities(edges, orientations, startOfRib_ - 1, GetFactory(),
                                                      GetSoftwareConfiguration());
  return wireUtilities_ != nullptr;
}

void VyrTopRib::CreateWiresWithTracks(VyrListPtrVyrDomain& wires, bool skipOutNuplets, int support, bool addToBody) {
  std::vector<VyrWire*> made;  // one for each support that is looked at
  VyrListPtrVyrEdge taken;
  // An empty rib has both bounds at 0, so without the GetSize() test the loop would ask GetNuplet
  // for index 0, which throws.
  for (int i = startOfRib_; i <= endOfRib_ && GetSize(); ++i) {
    const VyrTopRibNuplet* const nuplet = GetNuplet(i);
    VyrTopRibTool* const tool = nuplet->GetTool();
    if (!tool) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
    const int count = support ? 1 : tool->GetNbRollingSupp();
    // Slot j - 1 gathers the tracks of the j-th support looked at, across nuplets. The vector
    // grows but does not shrink, since tools may differ in their number of rolling supports.
    made.resize(std::max<std::size_t>(made.size(), count));
    if (skipOutNuplets && nuplet->GetSolType(0, nullptr) & VyrTopRibSupport::kOutside) continue;
    for (int j = 1; j <= count; ++j) {
      const int s = support ? support : tool->GetPosRolling(j);
      int orientation = 1;
      VyrEdge* const edge = VyrAs<VyrEdge>(nuplet->GetTrack(s, &orientation));
      // Several nuplets can lie on one edge, yet it may enter a wire just once; taken is shared by
      // the supports, so this holds across the wires too.
      if (!edge || taken.Locate(edge) || nuplet->GetSolTypeOnSupport(s) & VyrTopRibSupport::kOutside) continue;
      VyrVertex *start = nullptr, *end = nullptr;
      edge->GetVertices(start, end);
      if (!start || !end || start == end) continue;
      if (!made[j - 1]) made[j - 1] = GetCreationBody()->CreateWire();
      made[j - 1]->AddCell(edge, static_cast<short>(orientation));
      taken.Append(edge);
    }
  }
  for (VyrWire* const wire : made) {
    if (!wire) continue;
    if (addToBody) GetCreationBody()->AddDomain(wire, 3);
    wires.Append(wire);
  }
}

void VyrTopRib::CreateBodiesWithTracksOnSupport(int support, VyrListPtrVyrBody& bodies, bool skipExported) {
  // Both stay 0 when nothing is exported or skipping is off, and the test in the loop then lets
  // every nuplet through.
  const int firstExported = skipExported ? LastExported(-1) : 0, lastExported = skipExported ? LastExported(1) : 0;
  for (int i = startOfRib_; i <= endOfRib_ && GetSize(); ++i) {
    if (firstExported && i >= firstExported && i <= lastExported) continue;
    if (VyrBody* const body = GetNuplet(i)->CreateBodyWithTrackOnSupport(support)) bodies.Append(body);
  }
}

VyrDomain* VyrTopRib::FindGoodWireForEdge(VyrListPtrVyrDomain& domains, VyrEdge* edge) {
  if (VyrIsMissing({edge})) return nullptr;
  VyrVertex *start = nullptr, *end = nullptr;
  edge->GetVertices(start, end);
  return FindDomainAt(domains, start, end);
}

// ---- Places on the rib

std::unique_ptr<VyrRibContact> VyrTopRib::CreateRibContactFromVertexAndTrack(VyrVertex* vertex, VyrEdge* track,
                                                                             int support) {
  VyrCrvParam param;
  if (VyrIsMissing({vertex, track})) return nullptr;
  if (!vertex->GetParamOnEdge(track, param)) {
    VyrKronull();
    return nullptr;
  }
  VyrSupContact contact(vertex);
  contact.SetTrackCell(track);
  return std::make_unique<VyrRibContact>(this, FindNupletFromParam(1, GetSize(), support, track, param), contact,
                                         support);
}

bool VyrTopRib::TouchRib(VyrCell* cell, VyrVertex* vertex, int& support, int& index, int& orientation,
                         int throwIfAbsent) {
  const auto isAbsent = [throwIfAbsent] {
    if (throwIfAbsent) throw QuillonInternalError(QuillonFault::BadState);
    return false;
  };
  // The cell as track.
  int first = 0, found = 0;
  for (int i = 1; i <= GetSize() && !first; ++i) {
    const VyrTopRibNuplet* const nuplet = GetNuplet(i);
    for (int s = 1; s <= nuplet->GetDimension() && !first; ++s) {
      if (cell && nuplet->GetTrack(s) == cell) first = i, found = s;
    }
  }
  if (!first) return isAbsent();
  // support and orientation are set from here on, even if the vertex is not found later; index is
  // written only with a true result.
  support = found;
  orientation = GetNuplet(first)->GetOrientation();
  VyrEdge* const edge = VyrAs<VyrEdge>(cell);
  // A track that is not an edge has no stretch to search along, so its first nuplet is the answer
  // and vertex is not used.
  if (!edge) {
    index = first;
    return true;
  }

  // The nuplet on that edge that holds the vertex.
  VyrCrvParam at;
  if (VyrIsMissing({vertex, edge->GetCurve()})) return false;
  if (!vertex->GetParamOnEdge(edge, at)) return isAbsent();
  VyrListPtrVyrCell carriers{vertex};
  VyrTopologicalOperator::GetAllCellSupports(vertex, carriers);
  const double tolerance = GetEndTolerance(GetSoftwareConfiguration(), GetFactory());
  // The walk starts at the first nuplet on the edge and stops as soon as the track changes, so it
  // covers one unbroken run. Where two nuplets share the vertex, the earlier is returned.
  for (int i = first; i <= GetSize() && GetNuplet(i)->GetTrack(found) == cell; ++i) {
    VyrTopRibNuplet* const nuplet = GetNuplet(i);
    bool isHere = std::any_of(carriers.begin(), carriers.end(),
                              [&](const VyrCell* carrier) { return EndsAt(*nuplet, found, carrier); });
    if (!isHere) {
      VyrCrvParam start, end;
      if (!GetEndParamOn(*nuplet, -1, found, *edge->GetCurve(), start) ||
          !GetEndParamOn(*nuplet, 1, found, *edge->GetCurve(), end)) {
        break;
      }
      // A nuplet may run against its edge, so the ends are sorted first: 7 and 3 give the range 3
      // to 7, and with a tolerance of 0.1 a vertex at 7.05 still lies on it.
      const auto [low, high] = std::minmax({start.GetParam(), end.GetParam()});
      isHere = at.GetParam() >= low - tolerance && at.GetParam() <= high + tolerance;
    }
    if (!isHere) continue;
    index = i;
    return true;
  }
  return isAbsent();
}

// ---- To look at

void VyrTopRib::ShowTrack(VyrGeoFactory* factory, VyrKroActivateDebug* debug, VyrTopDbgAttribut* attributes) {
  for (int i = 1; i <= GetSize(); ++i) GetNuplet(i)->ShowTrack(factory, nullptr, attributes, i == 1 ? this : nullptr);
  if (debug) debug->CheckPoint("Entire Ribbon");
}

void VyrTopRib::ShowEndOfRib(int direction, VyrGeoFactory* factory, VyrKroActivateDebug*,
                             VyrTopDbgAttribut* attributes) {
  VyrTopRibNuplet* const nuplet = GetEndNuplet(direction);
  if (!factory) factory = nuplet->GetFactory();
  if (!factory) return;
  const int count = nuplet->IsSingleTrack() ? 1 : nuplet->GetDimension();
  for (int i = 1; i <= count; ++i) {
    VyrSupContact contact;
    nuplet->GetSupContact(direction, VyrTopRibPropagationNormal, i, &contact);
    VyrEdge* const edge = VyrAs<VyrEdge>(contact.GetTrackCell());
    if (!edge || !contact.GetEndVertex()) continue;
    // debugGeometry_ is passed along so that the destructor can clear what was drawn.
    ShowVertexOnEdge(factory, contact.GetEndVertex(), edge, 0, 3, -1, &debugGeometry_, attributes);
  }
}
