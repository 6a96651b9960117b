#include "VyrContactFinder.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCrossings.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFewList.h"
#include "VyrGeoFactory.h"
#include "VyrJointFollower.h"
#include "VyrKroRunScope.h"
#include "VyrNarrowStrips.h"
#include "VyrNodeLayer.h"
#include "VyrOpenEnds.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPieceCutter.h"
#include "VyrPieceSifter.h"
#include "VyrPieceUniter.h"
#include "VyrRef.h"
#include "VyrShell.h"
#include "VyrSurface.h"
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
  if (!FindBetweenFlatFaces()) {
    FindPieces();
    SettlePieces();
  }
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
}

namespace {

// They have nodes wherever they meet, and run along edges where these are as near.
void CutPieces(VyrContacts& contacts) {
  VyrPieceCutter cutter(contacts);
  // A node may have come to an edge since its pieces were found.
  for (VyrContactPiece& piece : contacts.pieces) contacts.pieces.LayAlongEdges(piece);
  contacts.pieces.SplitClosed();
  VyrThinWedges(contacts).Close();
  cutter.SplitAtNodes();
  // On joints pieces have nodes in common only when they are known to lie there.
  const bool hasFollowed = VyrJointFollower(contacts).FollowEdgesBetweenEnds();
  if (hasFollowed || contacts.operands.HasGaps()) cutter.SplitAtNodes();
  if (VyrNarrowStrips(contacts).Close()) cutter.SplitAtNodes();
  if (cutter.LayAlongTips()) cutter.SplitAtNodes();
}

// What ends apart, beside a gap or a place where others cross, goes on from there.
void LinkPieces(VyrContacts& contacts) {
  VyrPieceSifter sifter(contacts);
  VyrPieceUniter uniter(contacts);
  sifter.DropShort();
  sifter.DropCrumbs();
  uniter.Run();
  VyrJointFollower(contacts).FollowGaps();
  // What leads along a joint may pass where another piece ends on it.
  if (contacts.operands.HasGaps()) VyrPieceCutter(contacts).SplitAtNodes();
  sifter.DropTouchesBeforeCrossings();
  VyrOpenEnds(contacts).Link();
  uniter.Run();
}

// What leads nowhere goes.
void SiftPieces(VyrContacts& contacts, VyrContactFinder::Purpose purpose) {
  VyrPieceSifter sifter(contacts);
  sifter.DropOverlaps();
  sifter.DropDeadEnds();
  if (purpose == VyrContactFinder::Purpose::Section) sifter.DropReturns();
  if (purpose == VyrContactFinder::Purpose::Cut) sifter.DropHangingOnRings();
}

// Each end lies on all cells that meet there.
void LayEnds(VyrContacts& contacts) {
  VyrPieceCutter cutter(contacts);
  VyrThinWedges(contacts).EndAtNodes();
  VyrNodeLayer(contacts).LayBetweenCells();
  // What has come to a joint by that is cut where others end there.
  if (contacts.operands.HasGaps()) cutter.SplitAtNodes();
  VyrOpenEnds(contacts).PartUpToBorders();
  cutter.EndOnAllEdgesAlong();
}

}  // namespace

void VyrContactFinder::SettlePieces() {
  contacts_.pieces.Settle();
  CutPieces(contacts_);
  LinkPieces(contacts_);
  SiftPieces(contacts_, purpose_);
  LayEnds(contacts_);
}

bool VyrContactFinder::FindBetweenFlatFaces() {
  const VyrContactOperands::Operand &a = contacts_.operands[0], &b = contacts_.operands[1];
  if (a.shells.empty() || b.shells.empty() || !a.senses.empty() || !b.senses.empty()) return false;
  if (!a.shells.front()->IsPolyhedral() && !b.shells.front()->IsPolyhedral()) return false;
  VyrFlatContacts flat(contacts_.resolution);
  if (!flat.Run({a.faces, a.faceTree, a.edges}, {b.faces, b.faceTree, b.edges})) return false;
  const VyrFlatNodes& places = flat.GetNodes();
  VyrContactNodes& nodes = contacts_.nodes;
  for (int i = 0; i < places.Size(); ++i) {
    nodes.AddApart(places[i].point, places.GetSide(i, 0), places.GetSide(i, 1));
    nodes[i].main = places.GetMain(i) == i ? -1 : places.GetMain(i);
    for (const int k : {0, 1}) {
      for (VyrVertex* const twin : places.GetTwins(i, k)) nodes[i].passes.emplace_back().vertex = twin;
      for (const VyrContactSide& side : places.GetFurtherSides(i, k)) nodes[i].passes.push_back(side);
    }
  }
  for (const VyrFlatContacts::Piece& piece : flat.GetPieces()) {
    if (!AddFlatPiece(flat, piece) || !piece.isRim) continue;
    VyrFace *const first = flat.GetFace(0, piece), *const second = flat.GetFace(1, piece);
    VyrLayFaceOn(first, second);
    contacts_.pieces.NoteRim(*first, *second, static_cast<int>(contacts_.pieces.size()) - 1);
  }
  return true;
}

bool VyrContactFinder::AddFlatPiece(const VyrFlatContacts& flat, const VyrFlatContacts::Piece& found) {
  VyrGeoFactory* const factory = into_->GetFactory();
  VyrContactPiece piece{nullptr, 0, 0, {found.nodes[0], found.nodes[1]}, {}, {}};
  VyrListPtrVyrCurve curves;
  for (const int k : {0, 1}) {
    const VyrListPtrVyrCell supports = flat.GetSupports(k, found);
    VyrListPtrVyrCell faces;
    piece.supports[k] = supports[1];
    for (VyrCell* const support : supports) {
      support->GetDimension() == 1 ? support->GetBoundedCells(nullptr, faces) : faces.Append(support);
    }
    VyrFewList<const VyrSurface*, 2> known;
    for (VyrCell* const face : faces) {
      VyrSurface* const surface = static_cast<VyrFace*>(face)->GetSurface();
      if (std::ranges::find(known, surface) != known.end()) continue;
      known.push_back(surface);
      VyrSurParam ends[2];
      for (const int end : {0, 1}) surface->GetParam(flat.GetNodes().GetPointOn(found.nodes[end], k), ends[end]);
      VyrPLine* const pcurve = factory->CreatePLine(surface, ends[0], ends[1]);
      if (!pcurve) return false;
      if (!piece.pcurves[k]) piece.pcurves[k] = pcurve;
      curves.Append(pcurve);
    }
    for (int i = 2; i <= supports.Size(); ++i) {
      if (supports[i]->GetDimension() == 1) {
        piece.along[k].push_back(supports[i]);
      } else {
        piece.others[k].push_back({static_cast<VyrFace*>(supports[i]), nullptr, {}});
      }
    }
  }
  piece.curve = factory->CreateEdgeCurve(curves);
  if (!piece.curve) return false;
  const VyrCrvLimits limits = piece.curve->GetLimits();
  piece.from = limits.GetLow().GetParam();
  piece.to = limits.GetHigh().GetParam();
  contacts_.pieces.Append(piece);
  return true;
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
