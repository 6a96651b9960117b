/*
 * Decides which chains of edges, and which groups of faces lying on one surface, can be merged,
 * and leaves the surviving candidates in the container as edge and face simplifiers. Three entry
 * points serve different modes, and a call made in the wrong mode throws. In each, the candidates
 * are checked first and the ones that failed are dropped afterwards, because the loops count by
 * position in the container and a removal would shift what is still to come.
 */
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealEdgeSimplifierMF.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealOpeImp.h"
#include "VyrTopHealVertex.h"

// Which edges and faces a run merges.

namespace {
// Callers may rely on positions 1 and 2 of the result, since these lists count from 1; any other
// number of edges throws.
VyrListPtrVyrTopHealEdge GetTwoEdges(VyrTopHealVertex* vertex) {
  VyrListPtrVyrTopHealEdge edges;
  vertex->GetEdges(edges);
  if (edges.Size() != 2) ThrowBadTopology();
  return edges;
}

// Neighbours come together, so that a chain grows from one end of it or from one place in both directions.
std::vector<VyrTopHealVertex*> OrderByChains(const std::vector<VyrTopHealVertex*>& vertices) {
  const std::unordered_set<const VyrTopOpVertex*> wanted(vertices.begin(), vertices.end());
  std::unordered_set<const VyrTopOpVertex*> met;
  std::vector<VyrTopHealVertex*> ordered;
  for (VyrTopHealVertex* const first : vertices) {
    if (!met.insert(first).second) continue;
    ordered.push_back(first);
    // The tail of the vector serves as a work queue that grows while it is read, so it is indexed:
    // push_back may move the elements and would invalidate iterators. With A, C, B given on a
    // chain A-B-C, A brings in B and B brings in C, which yields A, B, C.
    for (std::size_t i = ordered.size() - 1; i < ordered.size(); ++i) {
      for (VyrTopHealEdge* const edge : GetTwoEdges(ordered[i])) {
        VyrTopOpVertex* const beside = edge->GetOtherVertex(ordered[i]);
        // A neighbour that was not asked for stops the growth on that side, and the met set ends
        // the walk around a closed ring.
        if (wanted.contains(beside) && met.insert(beside).second) ordered.push_back(VyrCastToHealObject(beside));
      }
    }
  }
  return ordered;
}
}  // namespace

// ---- Edges

void VyrTopHealOpeImp::CheckSimplifiableEdges_sim() {
  if (modes_.simplificationMode == 0) ThrowBadTopology();
  // Only a frozen body is copied in part.
  if (!body_->IsFrozen()) body_->Freeze();
  AssociateFacEdgesForFlex();
  std::vector<VyrTopHealVertex*> simplifiable;
  std::unordered_set<const VyrTopHealVertex*> known;
  for (const VyrVertex* const cell : named_.scarVertices) {
    VyrTopHealVertex* const vertex = VyrCastToHealVertex(container_->GetObjectOfCell(cell));
    if (!vertex || !vertex->IsScar() || known.contains(vertex)) ThrowInvalidInput();
    vertex->Order();
    if (!vertex->IsSimplifiable()) continue;
    known.insert(vertex);
    simplifiable.push_back(vertex);
  }
  for (VyrTopHealVertex* const vertex : OrderByChains(simplifiable)) {
    VyrTopHealEdge* const edge = GetTwoEdges(vertex)[1];
    bool wasThere = false;
    VyrTopHealEdgeSimplifier* const simplifier =
        container_->GetOrCreateEdgeSimplifierAtVertex(edge->GetFaceAt(1), edge->GetFaceAt(2), vertex, wasThere);
    if (!simplifier) continue;
    // A new simplifier was already built with both edges of the vertex and lacks only the mode,
    // while a found one still has to receive them.
    if (wasThere) {
      simplifier->AddEdgesOfVertex(vertex);
    } else {
      simplifier->SetXSimplifMode(modes_.simplificationMode);
    }
  }
  for (int i = 1; i <= container_->GetNbEdgeSimplifiers(); ++i) {
    if (container_->GetEdgeSimplifier(i)->AsMultiFace()) ThrowBadTopology();
    container_->GetEdgeSimplifier(i)->CheckSimplifiable();
  }
  container_->RemoveUnsimplifiableEdgeSimplifiers();
}

void VyrTopHealOpeImp::CheckSimplifiableEdges_flx() {
  if (!options_.flexibleMode) ThrowBadTopology();
  // An unfrozen body is handled only at isoparametric level 1; otherwise the call ends quietly
  // with the simplifiers as they were.
  if (!body_->IsFrozen() && modes_.isoParametricLevel != 1) return;
  AssociateFacEdgesForFlex();
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container_->GetHealFace(i);
    if (face->IsFlexible()) face->CheckSimplifiableEdges_flx();
  }
  for (int i = 1; i <= container_->GetNbEdgeSimplifiers(); ++i) {
    VyrTopHealEdgeSimplifier* const simplifier = container_->GetEdgeSimplifier(i);
    // Multi-face simplifiers get their check in CheckSimplifiableFaces.
    if (!simplifier->AsMultiFace()) simplifier->CheckSimplifiable();
  }
  container_->RemoveUnsimplifiableEdgeSimplifiers();
}

// ---- Faces

void VyrTopHealOpeImp::CheckSimplifiableFaces() {
  // The two face flags must differ. With simplifiesInputFaces set, only flexible faces are
  // considered below.
  if (!options_.flexibleMode || modes_.simplifiesFaces == modes_.simplifiesInputFaces) ThrowInvalidInput();
  if (!body_->IsFrozen() && modes_.isoParametricLevel != 1) return;
  AssociateFacEdgesForFlex();
  std::unordered_map<const VyrSurface*, VyrTopHealFace*> firstOnSurface;
  for (int i = 1; i <= container_->GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container_->GetHealFace(i);
    if (modes_.simplifiesInputFaces && !face->IsFlexible()) continue;
    if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_TopHeal_R26SP2) && face->IsNotOfKind1()) continue;
    // The first face on a surface is only remembered, as one face alone has nothing to merge with.
    // For A, B and C on one surface, A is stored, B creates the simplifier from A and B, and C
    // finds it and is added.
    const auto [first, isNew] = firstOnSurface.emplace(face->GetSurface(), face);
    if (isNew) continue;
    bool wasThere = false;
    VyrTopHealFaceSimplifier* const simplifier = container_->GetOrCreateFaceSimplifier(first->second, face, wasThere);
    if (simplifier && wasThere) simplifier->AddFace(face);
  }

  const auto forFaceSimplifiers = [this](auto step) {
    for (int i = 1; i <= container_->GetNbFaceSimplifiers(); ++i) step(container_->GetFaceSimplifier(i));
  };
  // Rejected simplifiers are collected and removed after the loop, before PrepareMerge, so that
  // only accepted groups are prepared.
  VyrListPtrVyrTopHealFaceSimplifier apart;
  forFaceSimplifiers([&](VyrTopHealFaceSimplifier* simplifier) {
    bool toRemove = false;
    simplifier->CheckFaces(toRemove);
    if (toRemove) apart.Append(simplifier);
  });
  container_->RemoveFaceSimplifiers(apart);
  forFaceSimplifiers([](VyrTopHealFaceSimplifier* simplifier) { simplifier->PrepareMerge(); });
  for (int i = 1; i <= container_->GetNbEdgeSimplifiers(); ++i) {
    if (!container_->GetEdgeSimplifier(i)->AsMultiFace()) ThrowBadTopology();
    container_->GetEdgeSimplifier(i)->CheckSimplifiable();
  }
  // The reference faces are chosen while the failed edge simplifiers are still in the container.
  forFaceSimplifiers([](VyrTopHealFaceSimplifier* simplifier) { simplifier->ChooseReferenceFace(); });
  container_->RemoveUnsimplifiableEdgeSimplifiers();
}
