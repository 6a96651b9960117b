/*
 * Answers small questions about edges, faces and boxes, merges bodies, and grows a face selection
 * across smooth edges. The functions share no state and do not call each other. Those that fill a
 * list append to what the caller already has in it. Lists and domains are indexed from 1.
 */
#include "VyrGMMorphantUtilities.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrKroJournalList.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrStatus.h"
#include "VyrTopData.h"
#include "VyrVertex.h"

// An edge with two faces in the body, or with none, gives 0, and so does a null edge.
int VyrGMMorphantUtilities::IsBorderEdge(VyrEdge* edge, VyrBody* body) {
  return edge && edge->GetNbBoundedCells(body) == 1;
}

// A vertex common to all edges must be on the first one, so only its two ends are tried: A-B and
// B-C give B. A single edge gives both ends, and a null edge anywhere gives nothing.
void VyrGMMorphantUtilities::GetCommonVerticeFromEdges(const VyrListPtrVyrEdge& edges, VyrListPtrVyrVertex& vertices) {
  if (!edges.Size() || !edges[1]) return;
  for (VyrVertex* const vertex : {edges[1]->GetStartVertex(), edges[1]->GetEndVertex()}) {
    const bool isCommon = std::all_of(edges.begin(), edges.end(), [&](const VyrEdge* edge) {
      return edge && (edge->GetStartVertex() == vertex || edge->GetEndVertex() == vertex);
    });
    // A closed edge offers the same vertex twice; it is added once.
    if (isCommon) vertices.AppendIfAbsent(vertex);
  }
}

void VyrGMMorphantUtilities::GetFaces(const VyrListPtrVyrCell& cells, VyrListPtrVyrFace& faces) {
  for (VyrCell* const cell : cells) {
    // The dimension test is what makes the downcast valid.
    if (cell && cell->GetDimension() == 2) faces.Append(static_cast<VyrFace*>(cell));
  }
}

void VyrGMMorphantUtilities::GetCells(const VyrListPtrVyrFace& faces, VyrListPtrVyrCell& cells) {
  for (VyrFace* const face : faces) cells.Append(face);
}

// The results are opposite corners along the plane's own two axes, so low need not be lower in x,
// y or z. Projections spanning -1 to 3 and 2 to 5 give the points at (-1, 2) and (3, 5). Without
// box corners both outputs stay untouched.
void VyrGMMorphantUtilities::GetPlaneLimits(VyrGeoFactory*, const VyrMathPlane& plane, const VyrMathBox& box,
                                            VyrMathPoint& low, VyrMathPoint& high) {
  VyrMathPoint corners[8];
  if (!box.GetExtremities(corners)) return;
  double least[2] = {VyrMathInfinite, VyrMathInfinite}, greatest[2] = {-VyrMathInfinite, -VyrMathInfinite};
  for (const VyrMathPoint& corner : corners) {
    double at[2];
    plane.Project(corner, at[0], at[1]);
    for (const int k : {0, 1}) {
      least[k] = std::min(least[k], at[k]);
      greatest[k] = std::max(greatest[k], at[k]);
    }
  }
  low = plane.Eval(least[0], least[1]);
  high = plane.Eval(greatest[0], greatest[1]);
}

// The first body with a domain supplies the factory, so null or empty bodies are passed over and a
// list of nothing else gives null.
VyrBody* VyrGMMorphantUtilities::CreateNewBodyByMergingBodyList(const VyrListPtrVyrBody& bodies,
                                                                VyrSoftwareConfiguration*, unsigned char,
                                                                const VyrPGMDRepBehavior*) {
  VyrBody* merged = nullptr;
  for (const VyrBody* const body : bodies) {
    if (!body || !body->GetNbDomains()) continue;
    if (!merged) merged = body->GetFactory()->CreateBody();
    for (int i = 1; VyrDomain* const domain = body->GetDomain(i); ++i) merged->AddDomain(domain);
  }
  return merged;
}

long VyrGMMorphantSelectFacesWithAnglePropagationBasic(VyrBody* body, const VyrListPtrVyrFace& faces, double angle,
                                                       VyrListPtrVyrFace& selected,
                                                       VyrSoftwareConfiguration* configuration, unsigned char,
                                                       VyrListPtrVyrFace* unknown) {
  constexpr short kSmooth = 2;
  if (!body || unknown) return E_FAIL;
  // Faces gather here and reach the caller's list only at the end, so a failure on a foreign face
  // leaves that list as it was.
  VyrListPtrVyrFace reached;
  VyrCellHashTable known;
  const auto reach = [&](VyrFace* face) {
    if (known.Contains(face)) return;
    known.Insert(face);
    reached.Append(face);
  };
  for (VyrFace* const face : faces) {
    if (!face || !face->IsIn(body)) return E_FAIL;
    reach(face);
  }
  VyrTopData data(configuration);
  // The list is also the queue: it grows during the loop, so the size is read anew each time and
  // an index is used instead of iterators. With A-B and B-C smooth but C-D not, A brings in B, B
  // brings in C, and D stays out.
  for (int i = 1; i <= reached.Size(); ++i) {
    VyrFace* const face = reached[i];
    for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) {
      VyrListPtrVyrCell neighbours;
      edge->GetBoundedCells(body, neighbours);
      for (VyrCell* const cell : neighbours) {
        auto* const other = static_cast<VyrFace*>(cell);
        // Testing known faces first spares the sharpness computation, ends the walk on closed
        // bodies and skips the face itself.
        if (known.Contains(other) || edge->GetSharpness(&data, face, other, nullptr, angle).sharpness != kSmooth)
          continue;
        reach(other);
      }
    }
  }
  selected.Append(reached);
  return S_OK;
}

// The journal tells of the copying, too, so that one step from first to last begins at the body.
void VyrGMMorphantUtilities::ChangeJournalInputBodyToCopyInput(VyrKroJournalList& journal, VyrPersistentBody*,
                                                               VyrPersistentCellInfra&) {
  // Works on the caller's journal in place; the other two arguments play no part.
  journal.Tass();
}
