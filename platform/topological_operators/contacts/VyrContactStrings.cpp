/*
 * Turns contact pieces into strings of new edges with vertices, linked to the cells of both
 * operands they lie on. MakeStrings chains the pieces, settles the direction of each chain by a
 * vote of its pieces, and has MakeEdge build the edges. MakeEdge takes the end vertices from
 * RequireVertex, so that pieces meeting at a node share one vertex. It also counts the uses of the
 * nodes and keeps the edge in its piece; MakeIsolatedVertices reads those counts and GetRims those
 * edges, so both belong after MakeStrings.
 */
#include "VyrContactStrings.h"

#include <algorithm>
#include <cmath>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFewList.h"
#include "VyrGeoFactory.h"
#include "VyrLyingLinks.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

// Returns 1 if the curve of the piece runs the right way, -1 if it must be turned and 0 if that
// can't be told, judged at the middle of the piece. An operand without faces decides alone, by the
// tangent of its edge; otherwise the cross product of the normals of both operands does.
int VyrContactStrings::GetRunningSense(const Piece& piece) const {
  const VyrCrvParam middle(0.5 * (piece.from + piece.to), piece.curve);
  VyrMathVector along = piece.curve->EvalFirstDerivative(middle), normals[2];
  along.Normalize();
  for (const int k : {0, 1}) {
    if (operands_[k].faces.Size()) continue;
    auto* const edge = static_cast<VyrEdge*>(piece.supports[k]);
    VyrCrvParam at;
    VyrMathVector tangent;
    if (!edge->GetCurve()->GetParam(piece.curve->EvalPoint(middle), at) || !edge->GetTangent(at, tangent)) return 0;
    return tangent * along * operands_[k].senses.at(edge) > 0 ? 1 : -1;
  }
  for (const int k : {0, 1}) {
    // On an edge the normals of the faces around it are added up; a face for which FindSense gives
    // 0 has no say.
    VyrListPtrVyrCell faces{piece.supports[k]};
    if (piece.supports[k]->GetDimension() == 1) {
      faces.RemoveAll();
      piece.supports[k]->GetBoundedCells(nullptr, faces);
    }
    for (VyrCell* const cell : faces) {
      const short sense = operands_.FindSense(k, cell);
      if (!sense) continue;
      auto* const face = static_cast<VyrFace*>(cell);
      VyrSurParam at;
      VyrMathVector normal;
      face->GetSurface()->GetParam(piece.curve->EvalPoint(middle), at);
      if (face->EvalNormal(at, normal)) normals[k] += normal * sense;
    }
    normals[k].Normalize();
  }
  // Nearly parallel normals leave a product too small for its sign to mean anything, so that 0
  // leaves the vote to other pieces.
  const double sense = (normals[1] ^ normals[0]) * along;
  return std::abs(sense) < kTangent ? 0 : sense > 0 ? 1 : -1;
}

// Pieces follow one another through places where two of them meet.
std::vector<std::vector<VyrContactStrings::Step>> VyrContactStrings::ChainPieces() const {
  const std::vector<VyrFewList<int>> around = pieces_.FindAtNodes();
  std::vector<bool> used(pieces_.size(), false);
  for (std::size_t i = 0; i < pieces_.size(); ++i) used[i] = pieces_[i].isDropped;
  // Goes on as long as exactly two pieces meet at the next node. A closed string ends when it
  // comes back to its first piece, which is used by then.
  const auto follow = [&](int piece, int node, std::vector<Step>& chain) {
    while (true) {
      const int sense = pieces_[piece].nodes[0] == node ? 1 : -1;
      chain.push_back({piece, sense});
      used[piece] = true;
      node = pieces_[piece].nodes[sense == 1 ? 1 : 0];
      if (around[node].size() != 2) return;
      const int next = around[node][around[node][0] == piece ? 1 : 0];
      if (used[next]) return;
      piece = next;
    }
  };
  std::vector<std::vector<Step>> chains;
  // Open strings first, then the closed ones that are left.
  for (const bool isOpen : {true, false}) {
    for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
      for (const int end : {0, 1}) {
        const int node = pieces_[i].nodes[end];
        // In the first pass a walk starts where the number of pieces isn't two. Starting elsewhere
        // could cut an open string in its middle.
        if (!used[i] && (!isOpen || around[node].size() != 2)) follow(i, node, chains.emplace_back());
      }
    }
  }
  return chains;
}

// The vertex is made on the first call and kept in the node, so later calls lay nothing again.
VyrVertex* VyrContactStrings::RequireVertex(int number) {
  VyrContactNode& node = nodes_[number];
  if (node.vertex) return node.vertex;
  node.vertex = into_->CreateVertex(into_->GetFactory()->CreateMacroPoint());
  for (const VyrContactSide& side : node.sides) VyrLayVertexOn(node.vertex, side, true);
  for (const VyrContactSide& side : node.passes) VyrLayVertexOn(node.vertex, side, true);
  if (node.common) {
    VyrLyingLink link;
    link.cell = node.vertex;
    link.support = node.common;
    node.vertex->GetLyingLinks().Add(link);
  }
  return node.vertex;
}

namespace {
// The edge of the face on which the piece lies; null when it runs inside.
const VyrCell* FindBorderAlong(const VyrContactPiece& piece, int operand, const VyrFace& face) {
  if (piece.supports[operand]->IsBounding(&face)) return piece.supports[operand];
  const auto border =
      std::ranges::find_if(piece.along[operand], [&](const VyrCell* edge) { return edge->IsBounding(&face); });
  return border == piece.along[operand].end() ? nullptr : *border;
}
}  // namespace

VyrEdge* VyrContactStrings::MakeEdge(Piece& piece, int sense) {
  VyrGeoFactory* const factory = into_->GetFactory();
  piece.edge = into_->CreateEdge(piece.curve, static_cast<short>(sense));
  for (const int end : {0, 1}) {
    VyrPointOnEdgeCurve* const point =
        factory->CreatePointOnEdgeCurve(piece.curve, piece.curve, {end == 0 ? piece.from : piece.to, piece.curve});
    // The vertex where the edge starts in its own direction gets 1: for sense -1 that is the one
    // at piece.to, and the one at piece.from gets -1.
    piece.edge->AddBoundingCell(RequireVertex(piece.nodes[end]), (end == 0) == (sense == 1) ? 1 : -1, point);
    ++nodes_[piece.nodes[end]].uses;
  }
  for (const int k : {0, 1}) {
    VyrLyingLink link;
    link.cell = piece.edge;
    link.support = piece.supports[k];
    link.active = true;
    if (link.support->GetDimension() == 2) link.place = piece.pcurves[k];
    piece.edge->GetLyingLinks().Add(link);
    for (VyrCell* const edge : piece.along[k]) {
      VyrLyingLink further;
      further.cell = piece.edge;
      further.support = edge;
      further.active = true;
      piece.edge->GetLyingLinks().Add(further);
    }
    for (const VyrWayInFace& way : piece.others[k]) {
      // The support has its link already.
      if (way.face == link.support) continue;
      const VyrCell* const border = FindBorderAlong(piece, k, *way.face);
      if (!border) {
        VyrLayEdgeIn(piece.edge, way, true);
      } else if (VyrGetGapOf(border) > resolution_) {
        VyrGivePCurve(piece.edge, way);  // the sheets end apart
      }
    }
  }
  return piece.edge;
}

std::vector<VyrContactString> VyrContactStrings::MakeStrings() {
  std::vector<VyrContactString> strings;
  for (std::vector<Step>& chain : ChainPieces()) {
    int sense = 0;
    // Steps of sense 1 and -1 over pieces that answer 1 and -1 add up to 2, so the chain stays as
    // it is.
    for (const Step& step : chain) sense += step.sense * GetRunningSense(pieces_[step.piece]);
    if (sense < 0) {
      // Order and senses turn together, or the edges would no longer join end to start.
      std::reverse(chain.begin(), chain.end());
      for (Step& step : chain) step.sense = -step.sense;
    }
    VyrContactString& string = strings.emplace_back();
    for (const Step& step : chain) string.edges.Append(MakeEdge(pieces_[step.piece], step.sense));
    // The list counts from 1.
    string.start = string.edges[1]->GetStartVertex();
    string.end = string.edges[string.edges.Size()]->GetEndVertex();
    string.isClosed = string.start == string.end;
  }
  return strings;
}

VyrListPtrVyrVertex VyrContactStrings::MakeIsolatedVertices() {
  VyrListPtrVyrVertex vertices;
  for (int i = 0; i < nodes_.Size(); ++i) {
    const VyrContactNode& node = nodes_[i];
    if (node.uses == 0 && node.main < 0 && node.isPlace && !nodes_.IsBesideUsedOne(i))
      vertices.Append(RequireVertex(i));
  }
  return vertices;
}

std::vector<VyrListPtrVyrEdge> VyrContactStrings::GetRims() const {
  std::vector<VyrListPtrVyrEdge> rims;
  for (const auto& [faces, pieces] : pieces_.GetRims()) {
    VyrListPtrVyrEdge& rim = rims.emplace_back();
    for (const int piece : pieces) {
      // Pieces left out of the chains have no edge.
      if (pieces_[piece].edge) rim.Append(pieces_[piece].edge);
    }
    rim.RemoveDuplicates();
  }
  return rims;
}
