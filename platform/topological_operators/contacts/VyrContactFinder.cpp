// How contacts are found. All of them stand in one value, VyrContacts, which the phases hand on: *nodes*, the places
// that both operands have in common, and *pieces* of curves between them. What holds after a phase holds from then on;
// VyrContactCheck proves it in all tests.
//   FindPieces  crosses edges with faces, then surfaces; or wires with each other. A place is one node, and a way
//               between two nodes one piece, however often they are found.
//   CutPieces   lays pieces on the edges along which they run, and cuts them: none passes a node.
//   LinkPieces  drops what stays in one place, and leads the section on where joined sheets end apart.
//   SiftPieces  drops what parts nothing.
//   LayEnds     lays the nodes on all cells that meet there. A piece along an edge ends on that edge.
// VyrContactStrings makes edges and vertices of them. Between plane faces VyrFlatCrossings finds all at once.
// Each phase has a room beside this file. A repair belongs to that of the first phase after which something is wrong.

#include "VyrContactFinder.h"

#include <initializer_list>

#include "VyrBody.h"
#include "VyrContactCheck.h"
#include "VyrEdge.h"
#include "VyrEdgeCrossings.h"
#include "VyrFlatCrossings.h"
#include "VyrGeoFactory.h"
#include "VyrHostedRun.h"
#include "VyrJointFollower.h"
#include "VyrKroRunScope.h"
#include "VyrNarrowStrips.h"
#include "VyrNodeLayer.h"
#include "VyrOpenEnds.h"
#include "VyrPieceCutter.h"
#include "VyrPieceEnds.h"
#include "VyrPieceSifter.h"
#include "VyrPieceUniter.h"
#include "VyrRef.h"
#include "VyrSmallPieces.h"
#include "VyrSurfaceCrossings.h"
#include "VyrThinWedges.h"
#include "VyrTolerance.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

VyrContactFinder::VyrContactFinder(VyrBody* into, VyrSoftwareConfiguration* configuration, double room)
    : into_(into), contacts_(into->GetFactory(), configuration, room * into->GetTolerance().GetResolution()) {}

void VyrContactFinder::Run() {
  const VyrKroRunScope run;
  std::vector<VyrRef<VyrCell>> kept;
  const VyrUnfinishedBody marker(into_->GetFactory());  // takes away what is not kept by then
  contacts_.operands.FindNearCells();
  const VyrContactCheck check(contacts_);
  if (!VyrFlatCrossings(contacts_).Run()) {
    FindPieces();
    check.Require(VyrContactCheck::kAreFound);
    CutPieces();
    check.Require(VyrContactCheck::kAreCut);
    LinkPieces();
    check.Require(VyrContactCheck::kAreLinked);
    SiftPieces();
    LayEnds();
  }
  check.Require(VyrContactCheck::kAreLaid);
  VyrContactStrings strings(contacts_, into_);
  strings_ = strings.MakeStrings();
  isolated_ = strings.MakeIsolatedVertices();
  rims_ = strings.GetRims();
  for (const String& string : strings_) kept.insert(kept.end(), string.edges.begin(), string.edges.end());
  kept.insert(kept.end(), isolated_.begin(), isolated_.end());
}

void VyrContactFinder::FindPieces() {
  VyrWireCrossings wires(contacts_, wireOptions_);
  contacts_.operands.BuildEdgeTrees();
  if (contacts_.operands.HasFaces()) {
    VyrEdgeCrossings edges(contacts_);
    edges.Run();
    VyrSurfaceCrossings(contacts_, edges).Run();
  } else {
    wires.CrossWires();
    VyrEdgeCrossings(contacts_).UniteWithPlacesBefore();
  }
  wires.CrossWireGaps();
  contacts_.pieces.Settle();
}

namespace {

// Part of a phase. Whether pieces may pass nodes after it: then they are cut there before the next one.
using ContactStep = bool (*)(VyrContacts&);

void RunSteps(VyrContacts& contacts, std::initializer_list<ContactStep> steps) {
  for (const ContactStep step : steps) {
    VyrHostedRun::Ask();
    if (step(contacts)) VyrPieceCutter(contacts).SplitAtNodes();
  }
}

// ---- CutPieces

// A node may have come to an edge since its pieces were found.
bool LayAlongEdges(VyrContacts& contacts) {
  for (VyrContactPiece& piece : contacts.pieces) contacts.pieces.LayAlongEdges(piece);
  contacts.pieces.SplitClosed();
  VyrThinWedges(contacts).Close();
  return true;
}

// On joints pieces have nodes in common only when they are known to lie there.
bool FollowEdgesBetweenEnds(VyrContacts& contacts) {
  const bool hasFollowed = VyrJointFollower(contacts).FollowEdgesBetweenEnds();
  return hasFollowed || contacts.operands.HasGaps();
}

bool CloseStrips(VyrContacts& contacts) {
  return VyrNarrowStrips(contacts).Close();
}

bool LayAlongTips(VyrContacts& contacts) {
  return VyrPieceCutter(contacts).LayAlongTips();
}

// ---- LinkPieces

bool DropSmall(VyrContacts& contacts) {
  VyrSmallPieces small(contacts);
  small.DropShort();
  small.DropCrumbs();
  return false;
}

// What leads along a joint may pass where another piece ends on it.
bool FollowGaps(VyrContacts& contacts) {
  VyrPieceUniter(contacts).Run();
  VyrJointFollower(contacts).FollowGaps();
  return contacts.operands.HasGaps();
}

// What ends apart, beside a gap or a place where others cross, goes on from there.
bool LinkEnds(VyrContacts& contacts) {
  VyrOpenEnds openEnds(contacts);
  openEnds.DropTouchesBeforeCrossings();
  openEnds.Link();
  VyrPieceUniter(contacts).Run();
  return false;
}

// ---- LayEnds

// What has come to a joint by that is cut where others end there.
bool LayNodes(VyrContacts& contacts) {
  VyrThinWedges(contacts).EndAtNodes();
  VyrNodeLayer(contacts).LayBetweenCells();
  return contacts.operands.HasGaps();
}

bool EndOnAllCells(VyrContacts& contacts) {
  VyrPieceEnds ends(contacts);
  ends.PartUpToBorders();
  ends.EndOnAllEdgesAlong();
  return false;
}

}  // namespace

void VyrContactFinder::CutPieces() {
  RunSteps(contacts_, {LayAlongEdges, FollowEdgesBetweenEnds, CloseStrips, LayAlongTips});
}

void VyrContactFinder::LinkPieces() {
  RunSteps(contacts_, {DropSmall, FollowGaps, LinkEnds});
}

void VyrContactFinder::SiftPieces() {
  VyrPieceSifter sifter(contacts_);
  sifter.DropOverlaps();
  sifter.DropDeadEnds();
  if (purpose_ == Purpose::Section) sifter.DropReturns();
  if (purpose_ == Purpose::Cut) sifter.DropHangingOnRings();
}

void VyrContactFinder::LayEnds() {
  RunSteps(contacts_, {LayNodes, EndOnAllCells});
}

bool VyrContactFinder::FillBody() {
  Run();
  AddDomains();
  return !strings_.empty() || isolated_.Size();
}

void VyrContactFinder::AddDomains() {
  for (const String& string : strings_) {
    VyrWire* const wire = into_->CreateWire();
    for (VyrEdge* const edge : string.edges) wire->AddCell(edge);
    into_->AddDomain(wire);
  }
  for (VyrVertex* const vertex : isolated_) {
    VyrVertexInVolume* const domain = into_->CreateVertexDomain();
    domain->AddCell(vertex);
    into_->AddDomain(domain);
  }
}
