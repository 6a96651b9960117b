/*
 * A set of helpers for work on faces and bodies: finding border edges and common vertices,
 * converting lists, bounding a box on a plane, merging bodies and following tagged cells through a
 * journal. They share no state and pass their results through the arguments or the return value.
 * The list helpers append to the lists they are given without emptying them first.
 */
#include "VyrGMMorphantUtilities.h"

#include "VyrAs.h"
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

int VyrGMMorphantUtilities::IsBorderEdge(VyrEdge* edge, VyrBody* body) {
  // Exactly one face of the body must use the edge; an edge between two faces, a free wire edge
  // and a null edge all give 0.
  return edge && edge->GetNbBoundedCells(body) == 1;
}

void VyrGMMorphantUtilities::GetCommonVerticeFromEdges(const VyrListPtrVyrEdge& edges, VyrListPtrVyrVertex& vertices) {
  if (!edges.Size() || !edges[1]) return;
  // A vertex common to all edges must be an end of the first, so only its two ends are tried. AB
  // and BC give B; a lone edge gives both its ends. A closed edge offers the same vertex twice,
  // and it is appended once.
  for (VyrVertex* const vertex : {edges[1]->GetStartVertex(), edges[1]->GetEndVertex()}) {
    const bool isCommon = std::all_of(edges.begin(), edges.end(), [&](const VyrEdge* edge) {
      return edge && (edge->GetStartVertex() == vertex || edge->GetEndVertex() == vertex);
    });
    if (isCommon) vertices.AppendIfAbsent(vertex);
  }
}

void VyrGMMorphantUtilities::GetFaces(const VyrListPtrVyrCell& cells, VyrListPtrVyrFace& faces) {
  for (VyrCell* const cell : cells) {
    // The dimension test makes the cast valid; null cells and those of other dimensions are left
    // out.
    if (cell && cell->GetDimension() == 2) faces.Append(static_cast<VyrFace*>(cell));
  }
}

void VyrGMMorphantUtilities::GetCells(const VyrListPtrVyrFace& faces, VyrListPtrVyrCell& cells) {
  for (VyrFace* const face : faces) cells.Append(face);
}

void VyrGMMorphantUtilities::GetPlaneLimits(VyrGeoFactory*, const VyrMathPlane& plane, const VyrMathBox& box,
                                            VyrMathPoint& low, VyrMathPoint& high) {
  VyrMathPoint corners[8];
  // A box without extremities leaves low and high unchanged.
  if (!box.GetExtremities(corners)) return;
  double least[2] = {VyrMathInfinite, VyrMathInfinite}, greatest[2] = {-VyrMathInfinite, -VyrMathInfinite};
  // All eight corners are needed because the plane may lie askew to the box. With axes turned by
  // 45 degrees, a unit square spans about -0.71 to 0.71 on the second axis, while its lowest and
  // highest corners both project to 0 there.
  for (const VyrMathPoint& corner : corners) {
    double at[2];
    plane.Project(corner, at[0], at[1]);
    for (const int k : {0, 1}) {
      least[k] = std::min(least[k], at[k]);
      greatest[k] = std::max(greatest[k], at[k]);
    }
  }
  // Both are points on the plane, made from the extreme parameters, and need not be corners of the
  // box.
  low = plane.Eval(least[0], least[1]);
  high = plane.Eval(greatest[0], greatest[1]);
}

VyrBody* VyrGMMorphantUtilities::CreateNewBodyByMergingBodyList(const VyrListPtrVyrBody& bodies,
                                                                VyrSoftwareConfiguration*, unsigned char,
                                                                const VyrPGMDRepBehavior*) {
  VyrBody* merged = nullptr;
  for (const VyrBody* const body : bodies) {
    if (!body || !body->GetNbDomains()) continue;
    // Created at the first body that has domains and in that body's factory. If no body has any,
    // the return value is null.
    if (!merged) merged = body->GetFactory()->CreateBody();
    for (int i = 1; VyrDomain* const domain = body->GetDomain(i); ++i) merged->AddDomain(domain);
  }
  return merged;
}

long VyrGMMorphantManifoldTracker(const VyrListPtrVyrBody& before, const VyrListPtrVyrBody& after,
                                  const VyrKroJournalList& journal, const VyrRawCollVyrULONG32& tags,
                                  VyrSoftwareConfiguration&, VyrKroJournalList& tracked) {
  const auto isInOne = [](const VyrGeometry* object, const VyrListPtrVyrBody& bodies) {
    const auto* const cell = VyrAs<VyrCell>(object);
    return cell && std::any_of(bodies.begin(), bodies.end(), [&](VyrBody* body) { return body && cell->IsIn(body); });
  };
  VyrListPtrVyrGeometry cells;
  // Every tag is resolved before anything is reported, so an unknown tag returns E_FAIL with
  // tracked unchanged.
  for (const unsigned int tag : tags) {
    VyrGeometry* found = nullptr;
    for (VyrBody* const body : before) {
      VyrGeometry* const object = body ? body->GetFactory()->FindObjectFromTag(tag) : nullptr;
      // The factory may know the tag for something outside the body, so the object counts only if
      // it is a cell in that body. When several bodies match, the last one wins.
      if (isInOne(object, {body})) found = object;
    }
    if (!found) return E_FAIL;
    cells.Append(found);
  }
  for (VyrGeometry* const cell : cells) {
    VyrListPtrVyrGeometry lasts, images;
    journal.FindLasts(cell, lasts);
    for (VyrGeometry* const last : lasts) {
      // What the journal ends with may lie outside the bodies in after; such objects are not
      // images.
      if (isInOne(last, after)) images.Append(last);
    }
    // No image means a deletion. A single image that is the cell itself means it came through
    // unchanged, and nothing is reported. Otherwise it is a modification: a face split in two is
    // reported with both parts.
    if (images.Size() == 0) {
      tracked.ReportDeletion({cell});
    } else if (images.Size() > 1 || images[1] != cell) {
      tracked.ReportModification({cell}, images);
    }
  }
  return S_OK;
}

// The journal tells of the copying, too, so that one step from first to last begins at the body.
void VyrGMMorphantUtilities::ChangeJournalInputBodyToCopyInput(VyrKroJournalList& journal, VyrPersistentBody*,
                                                               VyrPersistentCellInfra&) {
  journal.Tass();
}
