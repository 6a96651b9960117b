/*
 * Turns the contacts of flat faces into the nodes and pieces of the general crossing result, with
 * curves on the surfaces. Run declines with false, before it has added anything, if the operands
 * don't suit or VyrFlatContacts gives up. Otherwise AddNodes has to come before AddPiece, because
 * the pieces refer to nodes by number. A piece for which a curve can't be made is left out, and
 * the rest go on.
 */
#include "VyrFlatCrossings.h"

#include <algorithm>

#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFewList.h"
#include "VyrGeoFactory.h"
#include "VyrPLine.h"
#include "VyrShell.h"
#include "VyrSurface.h"

bool VyrFlatCrossings::Run() {
  const VyrContactOperands::Operand &a = operands_[0], &b = operands_[1];
  if (a.shells.empty() || b.shells.empty() || !a.senses.empty() || !b.senses.empty()) return false;
  if (!a.shells.front()->IsPolyhedral() && !b.shells.front()->IsPolyhedral()) return false;
  VyrFlatContacts flat(resolution_);
  if (!flat.Run({a.faces, a.faceTree, a.edges}, {b.faces, b.faceTree, b.edges})) return false;
  AddNodes(flat.GetNodes());
  for (const VyrFlatContacts::Piece& piece : flat.GetPieces()) {
    if (!AddPiece(flat, piece) || !piece.isRim) continue;
    VyrFace *const first = flat.GetFace(0, piece), *const second = flat.GetFace(1, piece);
    VyrLayFaceOn(first, second);
    // The piece just appended is the last one, hence its number from 0 is the size less one.
    pieces_.NoteRim(*first, *second, static_cast<int>(pieces_.size()) - 1);
  }
  return true;
}

void VyrFlatCrossings::AddNodes(const VyrFlatNodes& places) {
  for (int i = 0; i < places.Size(); ++i) {
    // Node i here has to be place i there: the next lines and the pieces rely on equal numbers.
    nodes_.AddApart(places[i].point, places.GetSide(i, 0), places.GetSide(i, 1));
    // GetMain goes to the end of the chain, so main leads straight to the node that stands for
    // this one.
    nodes_[i].main = places.GetMain(i) == i ? -1 : places.GetMain(i);
    for (const int k : {0, 1}) {
      for (VyrVertex* const twin : places.GetTwins(i, k)) nodes_[i].passes.emplace_back().vertex = twin;
      for (const VyrContactSide& side : places.GetFurtherSides(i, k)) nodes_[i].passes.push_back(side);
    }
  }
}

bool VyrFlatCrossings::AddPiece(const VyrFlatContacts& flat, const VyrFlatContacts::Piece& found) {
  Piece piece{nullptr, 0, 0, {found.nodes[0], found.nodes[1]}, {}, {}};
  VyrListPtrVyrCurve curves;
  for (const int k : {0, 1}) {
    const VyrListPtrVyrCell supports = flat.GetSupports(k, found);
    VyrListPtrVyrCell faces;
    piece.supports[k] = supports[1];
    for (VyrCell* const support : supports) {
      // An edge stands for the faces it bounds, so that the curve lies on the surfaces on both
      // sides of it.
      support->GetDimension() == 1 ? support->GetBoundedCells(nullptr, faces) : faces.Append(support);
    }
    VyrFewList<const VyrSurface*, 2> known;
    for (VyrCell* const face : faces) {
      VyrSurface* const surface = static_cast<VyrFace*>(face)->GetSurface();
      // Faces on one surface share a single pcurve.
      if (std::ranges::find(known, surface) != known.end()) continue;
      known.push_back(surface);
      VyrSurParam ends[2];
      for (const int end : {0, 1}) surface->GetParam(flat.GetNodes().GetPointOn(found.nodes[end], k), ends[end]);
      VyrPLine* const pcurve = factory_->CreatePLine(surface, ends[0], ends[1]);
      if (!pcurve) return false;
      // The first pcurve belongs to the first support; the further ones serve the common curve
      // alone.
      if (!piece.pcurves[k]) piece.pcurves[k] = pcurve;
      curves.Append(pcurve);
    }
    // Lists count from 1 and supports[1] is taken already, so the further supports start at 2.
    for (int i = 2; i <= supports.Size(); ++i) {
      if (supports[i]->GetDimension() == 1) {
        piece.along[k].push_back(supports[i]);
      } else {
        piece.others[k].push_back({static_cast<VyrFace*>(supports[i]), nullptr, {}});
      }
    }
  }
  piece.curve = factory_->CreateEdgeCurve(curves);
  if (!piece.curve) return false;
  const VyrCrvLimits limits = piece.curve->GetLimits();
  piece.from = limits.GetLow().GetParam();
  piece.to = limits.GetHigh().GetParam();
  pieces_.Append(piece);
  return true;
}
