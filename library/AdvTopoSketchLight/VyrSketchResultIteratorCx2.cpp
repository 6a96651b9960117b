/*
 * Keeps the pieces of a line as a tree and makes one wire of each of its branches. The results are
 * owned by nodes_, while the tree refers to them by raw pointers. ConnectVertices merges the
 * vertices where a piece and its follower meet, and CreateWire marks the pieces it uses with their
 * body and wire. The destructor destroys the edges of pieces without that mark, so CreateWire has
 * to run before it if the edges are to stay.
 */
#include "VyrSketchResultIteratorCx2.h"

#include "SketchTrace.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCX_NKro.h"
#include "VyrCleanUp.h"
#include "VyrDynMassProperties1DOnEdgeKro.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroDebug.h"
#include "VyrPoint.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrSketchResultIteratorCx2::VyrSketchResultIteratorCx2(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                       VyrBody* body, VyrShell* shell)
    : factory_(factory), body_(body), shell_(shell), configuration_(configuration) {}

VyrSketchResultIteratorCx2::~VyrSketchResultIteratorCx2() {
  VyrCleanUp([this] {
    GoToRoot();
    Cleaner();
  });
}

// Throws when the cell is not an edge, before anything is added to the list or the tree.
void VyrSketchResultIteratorCx2::AddChild(VyrCell* cell, VyrFace* face, int endsInside) {
  auto* const edge = VyrAs<VyrEdge>(cell);
  if (!edge)
    throw VyrWembraInputError(VyrWembraInputError::InvalidInput, "VyrSketchResultIteratorCx2::AddChild  iCell");
  VyrListPtrVyrCell ends;
  VyrTopologicalOperator::GetAllCellSupports(edge->GetEndVertex(), ends);
  // The first cell reported for the end vertex serves as the end cell. With none, null goes in and
  // the result keeps just its own end.
  nodes_.push_back(std::make_unique<VyrSketchResultCx2>(
      factory_, configuration_, edge, body_, shell_, face, ends.Size() > 0 ? ends[1] : nullptr, endsInside,
      VyrIsAtLevel(configuration_, VyrKroVersionLevel_ParallelGeodesic_PtDirEnhancement)));
  AddNode(nodes_.back().get());
}

void VyrSketchResultIteratorCx2::ConnectVertices() {
  // Read before the loop, since GetCurrent gives the child once GoToChild has moved.
  const auto* const node = static_cast<VyrSketchResultCx2*>(GetCurrent());
  VyrTopData data(configuration_);
  for (int i = 1; i <= GetNbChildren(); ++i) {
    GoToChild(i);
    VyrVertex* const end = node->GetEdge()->GetEndVertex();
    VyrVertex* const start = static_cast<VyrSketchResultCx2*>(GetCurrent())->GetEdge()->GetStartVertex();
    if (start != end) {
      GetSketchTrace().Print(" --> MergeVertex");
      VyrTopologicalOperator(factory_, &data).MergeVertices(end, start);
    }
    // Goes down from the child, depth first. The GoToParent that follows each descent brings the
    // tree back to this node, so the next GoToChild counts among the right children.
    ConnectVertices();
    GoToParent();
  }
}

void VyrSketchResultIteratorCx2::Cleaner() {
  const SketchTraceScope trace("VyrSketchResultIteratorCx2::Cleaner");
  VyrTopData data(configuration_);
  for (const std::vector<void*>& branch : GetBranches()) {
    for (void* const object : branch) {
      const auto* const node = static_cast<VyrSketchResultCx2*>(object);
      VyrBody* body = nullptr;
      VyrWire* wire = nullptr;
      node->GetBodyAndWire(body, wire);
      // An edge that went into a wire belongs to the result and stays; the others were of use to
      // this tree alone.
      if (!wire) VyrTopologicalOperator(factory_, &data).DestroyEdge(node->GetEdge());
    }
  }
  // The tree is emptied along with nodes_, as its pointers lead to the objects freed here.
  nodes_.clear();
  RemoveAllNodes();
}

void VyrSketchResultIteratorCx2::CreateWire(VyrListPtrVyrDomain& domains, VyrBody*& body) {
  const SketchTraceScope trace("VyrSketchResultIteratorCx2::CreateWire");
  if (GetCurrent() == nullptr) return;
  // A body handed in gets the wires added but is not completed here. With null, a new one is
  // created, handed out through the parameter and completed after its last wire.
  const bool isOwn = !body;
  if (isOwn) body = factory_->CreateBody();
  for (const std::vector<void*>& branch : GetBranches()) {
    VyrWire* const wire = body->CreateWire();
    for (void* const object : branch) {
      auto* const node = static_cast<VyrSketchResultCx2*>(object);
      wire->AddCell(node->GetEdge());
      // This mark keeps Cleaner from destroying the edge.
      node->SetBodyAndWire(body, wire);
    }
    body->AddDomain(wire, 3);
    domains.Append(wire);
  }
  if (isOwn) body->Completed(1, "VyrSketchResultIteratorCx2");
}

// The length is the sum over all nodes, whatever their branch, but the end data comes from the
// node added last. Without nodes the result is 0, with length 0, no ends and endsInside 1.
int VyrSketchResultIteratorCx2::GetPointDirResult(std::vector<VyrGeodesicContinuation>& ends, int& endsInside,
                                                  double& length) {
  length = 0;
  endsInside = 1;
  ends.clear();
  VyrTopData data(configuration_);
  for (const std::unique_ptr<VyrSketchResultCx2>& node : nodes_) {
    // The temporary owner lives to the end of the statement, so the tool is freed after its length
    // has been read.
    length += std::unique_ptr<VyrDynMassProperties1DOnEdge>(CreateMassProperties1DOnEdge(&data, node->GetEdge()))
                  ->GetLength();
  }
  if (VyrCX_NKro* const saver = VyrCX_NKro::GetDebug("PointDir_DebugTraces")) {
    VyrListPtrVyrGeometry edges;
    for (const std::unique_ptr<VyrSketchResultCx2>& node : nodes_) edges.Append(node->GetEdge());
    saver->Save(edges, "SketchResult_PointDirResult");
    PutDebugColors();
  }
  return nodes_.empty() ? 0 : nodes_.back()->GetEndData(ends, endsInside);
}

void VyrSketchResultIteratorCx2::PutDebugColors() {
  constexpr int kGrey = 7, kMagenta = 15;
  for (const std::unique_ptr<VyrSketchResultCx2>& node : nodes_) {
    VyrEdge* const edge = node->GetEdge();
    for (const VyrVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      VyrKroDebug::PutColor(end->GetPoint(), kGrey, kGrey, kGrey);
      VyrKroDebug::Show(end->GetPoint());
    }
    VyrKroDebug::PutColor(edge, kMagenta, 0, kMagenta);
    VyrKroDebug::Show(edge);
  }
}
