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

// Appends the given faces of a body and all that are reached from them across edges at which the faces meet at no more
// than the angle, in radians. S_OK, or E_FAIL when a face is not the body's, and for the last list, which must be null.
long VyrGMMorphantSelectFacesWithAnglePropagationBasic(VyrBody* body, const VyrListPtrVyrFace& faces, double angle,
                                                       VyrListPtrVyrFace& selected,
                                                       VyrSoftwareConfiguration* configuration, unsigned char,
                                                       VyrListPtrVyrFace* unknown);
