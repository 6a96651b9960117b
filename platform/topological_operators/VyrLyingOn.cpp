/*
 * Tells how far a cell, a domain or a whole body lies on a support. Containment and existing links
 * are asked first; after that, vertices and edges are tried against the support's faces by their
 * geometry. What this finds is written back as lying links, so a query can change the cells, and
 * later queries can be answered from the links.
 */
#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceTrimmer.h"
#include "VyrKronull.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

// What lies on what, told by links and by the geometry that cells have on each other's surfaces.

namespace {

// A vertex that belongs to the face or has links already is left alone, so the first support found
// stays.
void LayOn(VyrVertex* vertex, VyrFace* face, const VyrFacePlace& place, const VyrSurParam& at) {
  if (!vertex || vertex->IsIn(face) || vertex->HasLyingLinks()) return;
  VyrLayVertexOn(vertex, {place.vertex, place.edge, place.onEdge, face, at}, false);
}

// Needs a point with parameters on the face's own surface; position 1 means no hit. True is
// returned even where LayOn adds no link.
bool FindOn(VyrVertex* vertex, VyrFace* face) {
  VyrSurParam at;
  if (!vertex->GetPoint() || !vertex->GetPoint()->GetSurParamOn(face->GetSurface(), at)) return false;
  const VyrFacePlace place = VyrLocateInFace(face, at);
  if (place.position == 1) return false;
  LayOn(vertex, face, place, at);
  return true;
}

// The whole edge runs inside the face, or along one edge of it.
bool FindOn(VyrEdge* edge, VyrFace* face) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrPCurve* const pcurve = curve ? curve->GetPCurve(face->GetSurface()) : nullptr;
  if (!pcurve) return false;
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  // The edge's parameters belong to its own curve; trimming and the evaluation of both ends below
  // need them on the p-curve.
  start = curve->ConvertParam(start, pcurve);
  end = curve->ConvertParam(end, pcurve);
  const std::vector<VyrFaceTrimmer::Piece> pieces = VyrFaceTrimmer(face).Trim(pcurve, start.GetParam(), end.GetParam());
  // Several pieces mean that the edge doesn't keep one position along its length, so a partial
  // overlap counts as not lying.
  if (pieces.size() != 1 || pieces[0].position == 1) return false;
  VyrLyingLink link;
  link.cell = edge;
  // An edge of the face is the closer support where the piece runs along it; the p-curve is stored
  // only when the face itself is the support.
  link.support = pieces[0].along ? static_cast<VyrCell*>(pieces[0].along) : face;
  if (!pieces[0].along) link.place = pcurve;
  edge->GetLyingLinks().Add(link);
  LayOn(edge->GetStartVertex(), face, pieces[0].start.place, pcurve->EvalSurParam(start));
  LayOn(edge->GetEndVertex(), face, pieces[0].end.place, pcurve->EvalSurParam(end));
  return true;
}

bool LiesOn(VyrCell* cell, const VyrTopology* support) {
  if (cell->IsIn(support)) return true;
  if (cell->HasLyingLinks()) {
    // Links count from 1, and a null one ends the loop.
    for (int i = 1; const VyrLyingLink* const link = cell->GetLyingLinks().GetLink(i); ++i) {
      if (link->support->IsIn(support)) return true;
    }
  }
  VyrListPtrVyrCell faces;
  // For faces the list stays empty, so they lie on a support only by containment or links.
  if (cell->GetDimension() < 2) support->GetAllCells(faces, 2);
  return std::any_of(faces.begin(), faces.end(), [&](VyrCell* one) {
    auto* const face = static_cast<VyrFace*>(one);
    if (!face->GetSurface()) return false;
    return cell->GetDimension() == 0 ? FindOn(static_cast<VyrVertex*>(cell), face)
                                     : FindOn(static_cast<VyrEdge*>(cell), face);
  });
}

}  // namespace

// For a cell the answer is 0 or 1, and 1 means yes; for a domain or body 1 means only in part.
int VyrTopology::IsLyingOn(VyrTopology* support) {
  if (!support) {
    VyrKronull();
    return 0;
  }
  if (GetRole() == kCell) return LiesOn(static_cast<VyrCell*>(this), support);
  VyrListPtrVyrDomain domains;
  if (GetRole() == kDomain) {
    domains.Append(static_cast<VyrDomain*>(this));
  } else {
    for (int i = 1; i <= GetNbDomains(); ++i) domains.Append(GetDomain(i));
  }
  int count = 0, lying = 0;
  for (const VyrDomain* const domain : domains) {
    count += domain->GetNbCells();
    // No early exit: each cell is asked, and so gets its links, even when the answer is already
    // settled.
    for (int i = 1; i <= domain->GetNbCells(); ++i) lying += LiesOn(domain->GetCell(i), support);
  }
  // Of 5 cells, 3 lying give 1 and 5 give 2; without any cells the answer is 0, not 2.
  return lying == 0 ? 0 : lying < count ? 1 : 2;
}
