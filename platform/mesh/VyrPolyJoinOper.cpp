#include "VyrPolyJoinOper.h"

#include "VyrAssocTable.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrMathSegment.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSpatialHashTable.h"
#include "VyrSubstitution.h"
#include "VyrTopLumpFromShells.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {
// Joins the cells of one body that stand apart by the tolerance at most.
class Joiner {
public:
  Joiner(VyrBody* body, VyrTopData& data, double tolerance)
      : body_(body), tolerance_(tolerance), op_(body->GetFactory(), &data, body), journal_(data.GetJournal()) {}

  void Run() {
    MergeVertices();
    CutEdges();
    MergeEdges();
    RemoveCollapsedFaces();
  }

private:
  template <class T>
  VyrListPtr<T> GetCells(int dimension) const {
    VyrListPtrVyrCell cells;
    body_->GetAllCells(cells, dimension);
    VyrListPtr<T> typed;
    for (VyrCell* cell : cells) typed.Append(static_cast<T*>(cell));
    return typed;
  }

  // The first vertex of a place stays.
  void MergeVertices() {
    VyrSpatialHashTable<VyrVertex> kept(tolerance_);
    for (VyrVertex* vertex : GetCells<VyrVertex>(0)) {
      VyrListPtrVyrVertex near;
      const VyrMathPoint place = vertex->GetMathPoint();
      kept.RetrieveNeighbours(place, near);
      if (near.Size() > 0) {
        op_.MergeVertices(near[1], vertex);
      } else {
        kept.Insert(vertex, place);
      }
    }
    for (VyrEdge* edge : GetCells<VyrEdge>(1)) {
      if (edge->GetStartVertex() == edge->GetEndVertex()) op_.DestroyEdge(edge);
    }
  }

  // At the vertices that lie on them.
  void CutEdges() {
    const VyrListPtrVyrEdge edges = GetCells<VyrEdge>(1);
    const VyrListPtrVyrVertex vertices = GetCells<VyrVertex>(0);
    std::vector<VyrMathBox> edgeBoxes, vertexBoxes;
    for (const VyrEdge* edge : edges) {
      edgeBoxes.emplace_back(edge->GetStartVertex()->GetMathPoint(), edge->GetEndVertex()->GetMathPoint());
    }
    for (const VyrVertex* vertex : vertices) vertexBoxes.emplace_back(vertex->GetMathPoint(), vertex->GetMathPoint());
    std::vector<std::multimap<double, VyrVertex*>> stops(edges.Size());
    for (const auto& [edge, vertex] : VyrBoxTree(edgeBoxes).FindPairs(VyrBoxTree(vertexBoxes), tolerance_)) {
      FindStop(*edges[edge + 1], vertices[vertex + 1], stops[edge]);
    }
    for (int i = 0; i < edges.Size(); ++i) {
      if (!stops[i].empty()) VyrSubstitution(body_, journal_).SplitEdge(edges[i + 1], stops[i]);
    }
  }

  void FindStop(const VyrEdge& edge, VyrVertex* vertex, std::multimap<double, VyrVertex*>& stops) const {
    if (vertex == edge.GetStartVertex() || vertex == edge.GetEndVertex()) return;
    VyrMathPoint nearest;
    double ratio;
    const double distance = DistanceMinToSegment(vertex->GetMathPoint(), edge.GetStartVertex()->GetMathPoint(),
                                                 edge.GetEndVertex()->GetMathPoint(), nearest, ratio);
    if (distance <= tolerance_ && ratio > 0 && ratio < 1) stops.emplace(ratio, vertex);
  }

  // Edges are straight: those between the same vertices run together.
  void MergeEdges() {
    std::map<std::pair<unsigned, unsigned>, VyrEdge*> kept;
    for (VyrEdge* edge : GetCells<VyrEdge>(1)) {
      VyrEdge*& first = kept[std::minmax(edge->GetStartVertex()->GetTag(), edge->GetEndVertex()->GetTag())];
      if (!first) {
        first = edge;
        continue;
      }
      const int reversed = first->GetStartVertex() != edge->GetStartVertex();
      // First they get one curve, then they become one.
      if (first->GetCurve() != edge->GetCurve()) op_.MergeEdges(first, edge, reversed);
      op_.MergeEdges(first, edge, reversed);
    }
  }

  void RemoveCollapsedFaces() {
    for (VyrFace* face : GetCells<VyrFace>(2)) {
      VyrListPtrVyrCell edges;
      face->GetAllCells(edges, 1);
      if (edges.Size() < 2 || (edges.Size() == 2 && face->GetNbDomains() == 1)) op_.RemoveCell(face);
    }
  }

  VyrBody* body_;
  double tolerance_;
  VyrTopologicalOperator op_;
  VyrKroJournalList* journal_;
};

// The cells of all domains, each with its sense where it stands first.
void GetOrientedCells(const VyrBody& body, VyrCellHashTable& cells, std::vector<short>& senses) {
  VyrListPtrVyrDomain domains;
  body.GetAllDomains(domains, 1, 2);
  for (const VyrDomain* domain : domains) {
    for (int i = 1; i <= domain->GetNbCells(); ++i) {
      short sense = 1;
      if (cells.Insert(domain->GetCell(i, &sense))) senses.push_back(sense);
    }
  }
}

// The earliest input cell keeps its sense.
void TurnLikeInput(VyrDomain* domain, const VyrCellHashTable& cells, const std::vector<short>& senses) {
  int first = cells.Size() + 1;
  short turn = 1;
  for (int i = 1; i <= domain->GetNbCells(); ++i) {
    short sense = 1;
    const int position = cells.Locate(domain->GetCell(i, &sense));
    if (position < first) first = position, turn = sense * senses[position - 1];
  }
  if (turn == -1) domain->Reverse();
}
}  // namespace

VyrPolyJoinOper::VyrPolyJoinOper(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrBody& bodies,
                                 int dimension)
    : VyrPolyTopOper(factory, data, bodies), dimension_(dimension) {}

VyrBody* VyrPolyJoinOper::Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) {
  VyrBody* const copies = GetFactory()->CreateBody();
  for (VyrBody* input : inputs) {
    const std::unique_ptr<VyrSmartBodyDuplicator> duplicator(copies->CreateSmartDuplicator(input, &data));
    duplicator->SetFullDuplication(1);
    duplicator->Run();
  }
  Joiner(copies, data, tolerance_).Run();

  VyrCellHashTable cells;
  std::vector<short> senses;
  GetOrientedCells(*copies, cells, senses);
  VyrBody* result = GetFactory()->CreateBody();
  VyrListPtrVyrDomain made;
  VyrListPtrVyrCell given;
  for (VyrCell* cell : cells) given.Append(cell);
  const std::unique_ptr<VyrTopToolsCreateDomains> builder(VyrCreateTopCreateDomains(result, given, {}, made, &data));
  builder->Run();
  for (VyrDomain* domain : made) TurnLikeInput(domain, cells, senses);
  GetFactory()->Remove(copies);
  if (!volumes_ || dimension_ != 2) return result;

  VyrTopLumpFromShells lumps(GetFactory(), &data, result);
  lumps.Run();
  VyrBody* const solid = lumps.GetResult();
  if (!solid) return result;
  GetFactory()->Remove(result);
  return solid;
}

namespace {
VyrPolyJoinOper* MakeJoin(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrBody& bodies, int dimension) {
  if (!factory || bodies.Size() == 0 || bodies.Locate(nullptr)) return nullptr;
  return new VyrPolyJoinOper(factory, data, bodies, dimension);
}
}  // namespace

VyrPolyJoinOper* VyrCreatePolyBodyJoinTopOper(VyrGeoFactory* factory, VyrTopData* data,
                                              const VyrListPtrVyrBody& bodies) {
  return MakeJoin(factory, data, bodies, 2);
}

VyrPolyJoinOper* VyrCreatePolyBodyJoinWiresTopOper(VyrGeoFactory* factory, VyrTopData* data,
                                                   const VyrListPtrVyrBody& bodies) {
  return MakeJoin(factory, data, bodies, 1);
}
