#pragma once
#include "VyrForward.h"

// Helpers of direct modelling.
class VyrGMMorphantUtilities {
public:
  static int IsBorderEdge(VyrEdge* edge, VyrBody* body);
  static void GetCommonVerticeFromEdges(const VyrListPtrVyrEdge& edges, VyrListPtrVyrVertex& vertices);
  static void GetFaces(const VyrListPtrVyrCell& cells, VyrListPtrVyrFace& faces);
  static void GetCells(const VyrListPtrVyrFace& faces, VyrListPtrVyrCell& cells);
  // Two points of the plane with the least and the greatest (u, v) over all corners of the box.
  static void GetPlaneLimits(VyrGeoFactory* factory, const VyrMathPlane& plane, const VyrMathBox& box,
                             VyrMathPoint& low, VyrMathPoint& high);
  // One body with the domains of all, in list order; null when nothing is left.
  static VyrBody* CreateNewBodyByMergingBodyList(const VyrListPtrVyrBody& bodies,
                                                 VyrSoftwareConfiguration* configuration, unsigned char merge,
                                                 const VyrPGMDRepBehavior* behavior);
  // Afterwards the journal of an operator that has worked on a copy of a persistent body names the cells of the body
  // itself.
  static void ChangeJournalInputBodyToCopyInput(VyrKroJournalList& journal, VyrPersistentBody* copied,
                                                VyrPersistentCellInfra& infrastructure);
};

// Follows the cells with these tags through a journal, from the bodies before it to those after it, and reports in the
// second journal what has become of those that changed. E_FAIL for a tag that no cell of the former has.
long VyrGMMorphantManifoldTracker(const VyrListPtrVyrBody& before, const VyrListPtrVyrBody& after,
                                  const VyrKroJournalList& journal, const VyrRawCollVyrULONG32& tags,
                                  VyrSoftwareConfiguration& configuration, VyrKroJournalList& tracked);
