/*
 * Sews a skin to a body by duplicating both into one new body and joining the free borders of
 * their shells. Vertices are merged first, then edges are cut where vertices of the other border
 * lie on them, and last the matching edges are merged; each step relies on the one before. The old
 * shells are then taken apart, the senses of their faces are made to agree across the seams, and
 * VyrTopToolsCreateDomains builds new shells from the faces.
 */
#include "VyrTopSewSkin.h"

#include "VyrAtLeastResolution.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellGroups.h"
#include "VyrCellsOf.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSpatialHashTable.h"
#include "VyrSubstitution.h"
#include "VyrTolerance.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrTopologicalOperator.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"

namespace {

// Joins the free borders of two sets of shells in one open body.
class Seam {
public:
  Seam(VyrBody* body, const VyrTopData& data, double tolerance)
      : body_(body), data_(data), tolerance_(tolerance), op_(body->GetFactory(), &data_, body) {}

  // Answers the border of the skins.
  VyrListPtrVyrCell Run(const VyrListPtrVyrDomain& shells, const VyrListPtrVyrDomain& skins) {
    // The borders are fetched anew for each step, because merging and cutting replace the cells
    // that an earlier list holds.
    MergeVertices(GetBorder(shells), GetBorder(skins));
    CutEdges(GetBorder(shells), GetBorder(skins));
    CutEdges(GetBorder(skins), GetBorder(shells));
    // By now the cuts have given matching pieces the same two vertices, which is what MergeEdges
    // looks for.
    MergeEdges(GetBorder(shells), GetBorder(skins));
    return VyrListPtrVyrCell(GetBorder(skins));
  }

private:
  static VyrListPtrVyrEdge GetBorder(const VyrListPtrVyrDomain& shells) {
    VyrListPtrVyrEdge border;
    for (const VyrDomain* const shell : shells) {
      for (VyrCell* const edge : VyrFaceTree::GetFreeBorder(static_cast<const VyrShell&>(*shell))) {
        border.Append(static_cast<VyrEdge*>(edge));
      }
    }
    return border;
  }

  // Neighbouring border edges share their ends; the table lets each vertex through once.
  static VyrListPtrVyrVertex GetEnds(const VyrListPtrVyrEdge& edges) {
    VyrHashTable<VyrVertex> ends;
    for (const VyrEdge* const edge : edges) ends.Insert(edge->GetStartVertex()), ends.Insert(edge->GetEndVertex());
    VyrListPtrVyrVertex listed;
    for (VyrVertex* const end : ends) listed.Append(end);
    return listed;
  }

  // A vertex of the other border joins at most one vertex of the first. Vertices of the same
  // border are not compared with each other.
  void MergeVertices(const VyrListPtrVyrEdge& border, const VyrListPtrVyrEdge& other) {
    VyrSpatialHashTable<VyrVertex> kept(tolerance_);
    for (VyrVertex* const vertex : GetEnds(border)) kept.Insert(vertex, vertex->GetMathPoint());
    for (VyrVertex* const vertex : GetEnds(other)) {
      VyrListPtrVyrVertex near;
      kept.RetrieveNeighbours(vertex->GetMathPoint(), near);
      if (near.Size()) op_.MergeVertices(near[1], vertex);
    }
  }

  // Box k, from 0, belongs to cell k + 1 of the list; CutEdges depends on this when it turns pairs
  // back into cells.
  static std::vector<VyrMathBox> GetBoxes(const auto& cells) {
    std::vector<VyrMathBox> boxes;
    for (const VyrCell* const cell : cells) cell->GetBoundingBox(boxes.emplace_back());
    return boxes;
  }

  // At the ends of the other border that lie on them.
  void CutEdges(const VyrListPtrVyrEdge& border, const VyrListPtrVyrEdge& other) {
    const VyrListPtrVyrVertex ends = GetEnds(other);
    // For each edge its cuts, sorted from its start to its end by ratio. They are all collected
    // before the first split, since splitting would outdate the boxes and the positions.
    std::vector<std::multimap<double, VyrVertex*>> stops(border.Size());
    for (const auto& [i, j] : VyrBoxTree(GetBoxes(border)).FindPairs(VyrBoxTree(GetBoxes(ends)), tolerance_)) {
      const VyrEdge* const edge = border[i + 1];
      VyrVertex* const vertex = ends[j + 1];
      // Already joined by MergeVertices, so there is nothing to cut.
      if (vertex == edge->GetStartVertex() || vertex == edge->GetEndVertex()) continue;
      const VyrCrvParam foot = VyrFindFootOn(*edge, vertex->GetMathPoint());
      // Near boxes do not mean a near curve, so the true distance decides.
      if (edge->GetCurve()->EvalPoint(foot).DistanceTo(vertex->GetMathPoint()) > tolerance_) continue;
      VyrCrvParam start, end;
      edge->GetEndParams(start, end);
      // Measured along the edge, whichever way its curve runs. From 2 to 6 a foot at 3 gives 0.25;
      // from 6 to 2 it gives 0.75. A foot at or beyond an end makes no cut, as it would leave an
      // empty piece.
      const double ratio = (foot.GetParam() - start.GetParam()) / (end.GetParam() - start.GetParam());
      if (ratio > 0 && ratio < 1) stops[i].emplace(ratio, vertex);
    }
    for (int i = 0; i < border.Size(); ++i) {
      if (!stops[i].empty()) VyrSubstitution(body_, data_.GetJournal()).SplitEdge(border[i + 1], stops[i]);
    }
  }

  // Between the same vertices, and near each other in the middle.
  void MergeEdges(const VyrListPtrVyrEdge& border, const VyrListPtrVyrEdge& other) {
    // The smaller tag comes first, so edges from 7 to 9 and from 9 to 7 share the key (7, 9).
    const auto getKey = [](const VyrEdge* edge) {
      return std::minmax({edge->GetStartVertex()->GetTag(), edge->GetEndVertex()->GetTag()});
    };
    std::map<std::pair<unsigned, unsigned>, std::vector<VyrEdge*>> open;
    for (VyrEdge* const edge : border) open[getKey(edge)].push_back(edge);
    for (VyrEdge* const edge : other) {
      std::vector<VyrEdge*>& alike = open[getKey(edge)];
      const VyrMathPoint middle = edge->GetRepresentativePoint();
      // The key alone is not enough: two half circles between the same vertices share it and
      // differ in their middles.
      const auto found = std::find_if(alike.begin(), alike.end(), [&](const VyrEdge* first) {
        return VyrGetDistanceFrom(*first, middle) <= tolerance_;
      });
      if (found == alike.end()) continue;
      VyrEdge* const first = *found;
      // A border edge is used up by its first partner, so a second candidate cannot be merged into
      // it.
      alike.erase(found);
      // Both edges have the same two vertices, so different start vertices mean that they run in
      // opposite directions.
      const int reversed = first->GetStartVertex() != edge->GetStartVertex();
      // First they get one curve, then they become one.
      if (first->GetCurve() != edge->GetCurve()) op_.MergeEdges(first, edge, reversed);
      op_.MergeEdges(first, edge, reversed);
    }
  }

  VyrBody* body_;
  // Must stay declared before op_, which is constructed with the address of this copy.
  VyrTopData data_;
  double tolerance_;
  VyrTopologicalOperator op_;
};

}  // namespace

VyrTopSewSkin::VyrTopSewSkin(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrBody* skin)
    : VyrTopOperator(factory, data), body_(body), skin_(skin), tolerance_(factory->GetTolerance().GetResolution()) {}

void VyrTopSewSkin::SetTolerance(double tolerance) {
  tolerance_ = VyrAtLeastResolution(*GetFactory(), tolerance);
}

void VyrTopSewSkin::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(body_, VyrTopCheckJournalInputBody);
  AddInputBody(skin_, VyrTopCheckJournalInputBody);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

int VyrTopSewSkin::RunOperator() {
  SetResult(nullptr);
  VyrUnfinishedBody sewn(GetFactory());
  // Free shells of both inputs.
  VyrListPtrVyrDomain shells[2];
  for (const int input : {0, 1}) {
    // The second pass starts behind the domains of the first, so the shells of body and skin stay
    // apart.
    const int before = sewn.Get()->GetNbDomains();
    const std::unique_ptr<VyrSmartBodyDuplicator> copying(
        sewn.Get()->CreateSmartDuplicator(input == 0 ? body_ : skin_, GetTopData()));
    copying->SetFullDuplication(1);
    copying->Run();
    for (int i = before + 1; VyrDomain* const domain = sewn.Get()->GetDomain(i); ++i) {
      // Shells that bound a volume are not domains of dimension 2 and take no part in the sewing.
      if (domain->GetDimension() == 2) shells[input].Append(domain);
    }
    if (!shells[input].Size()) {
      VyrTopOpInError error(7, "TopOpInInvalidDimension");
      error.SetNLSParameters(1, "2");
      throw error;
    }
  }
  const VyrListPtrVyrCell seams = Seam(sewn.Get(), *GetTopData(), tolerance_).Run(shells[0], shells[1]);

  // The faces are listed after the seam is made and before the shells go. Position i in senses
  // belongs to face i, and the faces of the body come first.
  VyrListPtrVyrCell faces;
  VyrRawCollint senses;
  for (const VyrListPtrVyrDomain& old : shells) {
    for (const VyrDomain* const shell : old) {
      for (int i = 1; i <= shell->GetNbCells(); ++i) {
        short sense = 1;
        faces.Append(shell->GetCell(i, &sense));
        senses.Append(sense);
      }
    }
  }
  // The faces are to be used again in new shells, so the old ones must leave the body first.
  for (const VyrListPtrVyrDomain& old : shells) {
    for (VyrDomain* const shell : old) {
      sewn.Get()->RemoveDomain(shell);
      GetFactory()->GiveUp(shell);
    }
  }
  // The first shell of the body stays as it is.
  VyrCellGroups(faces).TurnAcross(seams, senses);
  VyrListPtrVyrDomain made;
  // This adds the new shells to the body itself; the list made is not needed afterwards.
  VyrTopToolsCreateDomains(sewn.Get(), faces, senses, made, GetTopData()).Run();
  sewn.Get()->Completed();
  SetResult(sewn.Keep());
  return 0;
}

VyrTopSewSkin* VyrCreateSewSkin(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body, VyrBody* skin) {
  // The data is required too, since RunOperator dereferences it for the seam.
  return VyrIsMissing({factory, data, body, skin}) ? nullptr : new VyrTopSewSkin(factory, data, body, skin);
}
