/*
 * Decides whether a cell, domain or body lies on another topology. IsLyingOn sends each cell
 * through one Support, which trusts existing links first and then compares geometry with the faces
 * of the support. A geometric hit is also stored as a lying link, so the query changes the cells
 * it asks about and later queries can be answered from links. Vertices and edges can be found by
 * geometry, cells of higher dimension only by links.
 */
#include "VyrLyingOn.h"

#include <optional>

#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrContactNodes.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrFaceTrimmer.h"
#include "VyrIsMissing.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

// What lies on what, told by links and by the geometry that cells have on each other's surfaces.

namespace {

// True if the cell belongs to the support or one of its links leads to a cell that does.
bool IsKnownOn(VyrCell* cell, const VyrTopology* support) {
  if (cell->IsIn(support)) return true;
  if (!cell->HasLyingLinks()) return false;
  for (int i = 1; const VyrLyingLink* const link = cell->GetLyingLinks().GetLink(i); ++i) {
    if (link->support->IsIn(support)) return true;
  }
  return false;
}

void LayOn(VyrVertex* vertex, VyrFace* face, const VyrFacePlace& place, const VyrSurParam& at) {
  VyrLayVertexOn(vertex, {place.vertex, place.edge, place.onEdge, face, at}, false);
}

bool FindOn(VyrVertex* vertex, VyrFace* face) {
  VyrSurParam at;
  // A vertex without a parameter on this very surface is not projected; it simply does not count
  // as lying there.
  if (!vertex->GetPoint() || !vertex->GetPoint()->GetSurParamOn(face->GetSurface(), at)) return false;
  const VyrFacePlace place = VyrLocateInFace(face, at);
  if (place.position == 1) return false;
  LayOn(vertex, face, place, at);
  return true;
}

// The whole edge runs inside the face, or along one edge of it.
bool FindOn(VyrEdge* edge, VyrFace* face, const VyrTopology* support) {
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrPCurve* const pcurve = curve ? curve->GetPCurve(face->GetSurface()) : nullptr;
  if (!pcurve) return false;
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  start = curve->ConvertParam(start, pcurve);
  end = curve->ConvertParam(end, pcurve);
  const std::vector<VyrFaceTrimmer::Piece> pieces = VyrFaceTrimmer(face).Trim(pcurve, start.GetParam(), end.GetParam());
  // Trimming splits the curve where it changes its relation to the face. More than one piece, or a
  // single one outside, means that the edge does not lie there as a whole.
  if (pieces.size() != 1 || pieces[0].position == 1) return false;
  VyrLyingLink link;
  link.cell = edge;
  link.support = pieces[0].along ? static_cast<VyrCell*>(pieces[0].along) : face;
  // The p-curve belongs to the face, so it is left out when the support is an edge of that face.
  if (!pieces[0].along) link.place = pcurve;
  edge->GetLyingLinks().Add(link);
  const auto layEnd = [&](VyrVertex* vertex, const VyrFacePlace& place, const VyrCrvParam& at) {
    // The ends lie on the face along with their edge, but a vertex already known on the support
    // keeps the links it has.
    if (vertex && !IsKnownOn(vertex, support)) LayOn(vertex, face, place, pcurve->EvalSurParam(at));
  };
  layEnd(edge->GetStartVertex(), pieces[0].start.place, start);
  layEnd(edge->GetEndVertex(), pieces[0].end.place, end);
  return true;
}

// The faces of a support by their surfaces. They are gathered when links first leave a question open, and get boxes
// when a cell has its geometry on their surface. Where a shell knows its faces, only those near the cell are asked.
class Support {
public:
  explicit Support(const VyrTopology* whole) : whole_(whole), known_(VyrFaceTree::Find(*whole)) {}

  bool Carries(VyrCell* cell) {
    if (IsKnownOn(cell, whole_)) return true;
    if (cell->GetDimension() > 1) return false;
    if (known_) return CarriesNearby(cell);
    // The exchange sets the flag and returns its old value, so the faces are gathered once, and
    // not at all if links answer everything.
    if (!std::exchange(isGathered_, true)) Gather();
    for (Group& group : groups_) {
      if (cell->IsOnSurface(group.faces[0]->GetSurface()) && Carries(group, cell)) return true;
    }
    return false;
  }

private:
  struct Group {
    std::vector<VyrFace*> faces;
    std::optional<VyrBoxTree> tree;
  };

  static VyrMathBox GetBox(const VyrCell* cell) {
    VyrMathBox box;
    cell->GetBoundingBox(box);
    return box;
  }

  void Gather() {
    VyrListPtrVyrCell faces;
    whole_->GetAllCells(faces, 2);
    std::unordered_map<const VyrGeometry*, std::size_t> places;
    for (VyrCell* const face : faces) {
      if (!face->GetGeometry()) continue;
      // Faces on surfaces S, T, S form the groups {1, 3} and {2}, in order of first appearance;
      // faces without a surface are left out.
      const auto [place, isNew] = places.try_emplace(face->GetGeometry(), groups_.size());
      if (isNew) groups_.emplace_back();
      groups_[place->second].faces.push_back(static_cast<VyrFace*>(face));
    }
  }

  // In the same order as group by group.
  bool CarriesNearby(VyrCell* cell) const {
    const VyrMathBox box = GetBox(cell);
    const double resolution = cell->GetTolerance().GetResolution();
    std::vector<int> near = known_->GetTree().Find(box, resolution);
    // The first face that fits gets the link, so the order decides the result. A stable sort
    // brings faces of one surface together and keeps the tree's order among them.
    std::ranges::stable_sort(near, {}, [&](int i) { return known_->GetFirstOnSurface(i); });
    return std::ranges::any_of(near, [&](int i) {
      VyrFace* const face = known_->GetFace(i);
      return cell->IsOnSurface(face->GetSurface()) && GetBox(face).IsIntersecting(box, resolution) &&
             FindOn(cell, face);
    });
  }

  bool FindOn(VyrCell* cell, VyrFace* face) const {
    return cell->GetDimension() == 0 ? ::FindOn(static_cast<VyrVertex*>(cell), face)
                                     : ::FindOn(static_cast<VyrEdge*>(cell), face, whole_);
  }

  bool Carries(Group& group, VyrCell* cell) const {
    // Boxes are computed at the first cell that has geometry on this surface and then reused for
    // the rest.
    if (!group.tree) {
      std::vector<VyrMathBox> boxes;
      for (const VyrFace* const face : group.faces) boxes.push_back(GetBox(face));
      group.tree.emplace(boxes);
    }
    for (const int i : group.tree->Find(GetBox(cell), cell->GetTolerance().GetResolution())) {
      if (FindOn(cell, group.faces[i])) return true;
    }
    return false;
  }

  const VyrTopology* whole_;
  const std::shared_ptr<const VyrFaceTree> known_;
  bool isGathered_ = false;
  std::vector<Group> groups_;
};

}  // namespace

// For a cell the answer is 1 or 0; for a domain or body it is one of the three VyrLies values, and
// a missing support gives 0.
int VyrTopology::IsLyingOn(VyrTopology* support) {
  if (VyrIsMissing({support})) return 0;
  Support carrier(support);
  if (GetRole() == kCell) return carrier.Carries(static_cast<VyrCell*>(this));
  VyrListPtrVyrDomain domains;
  if (GetRole() == kDomain) {
    domains.Append(static_cast<VyrDomain*>(this));
  } else {
    for (int i = 1; i <= GetNbDomains(); ++i) domains.Append(GetDomain(i));
  }
  int count = 0, lying = 0;
  for (const VyrDomain* const domain : domains) {
    count += domain->GetNbCells();
    // There is no early exit: each cell is asked, so each one that lies on the support also gets
    // its link.
    for (int i = 1; i <= domain->GetNbCells(); ++i) lying += carrier.Carries(domain->GetCell(i));
  }
  // With 3 cells, 0 lying gives VyrLiesElsewhere, 1 or 2 VyrLiesPartly and 3 VyrLiesWholly.
  // Testing zero first makes an empty domain lie elsewhere and not wholly.
  return lying == 0 ? VyrLiesElsewhere : lying < count ? VyrLiesPartly : VyrLiesWholly;
}
