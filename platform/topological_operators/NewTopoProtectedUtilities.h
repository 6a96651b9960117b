#pragma once
#include "VyrForward.h"
#include "VyrHashTable.h"

// Cleaning, checking and small bodies for the operators that cut and join.
class NewTopoProtectedUtilities {
public:
  // Ends all that a cut has left on a body: active links, barriers, packs, marks, temporary cells.
  static void CleanTemporaryBoolean(VyrBody* body);
  // Not 0 when any cell of the factory is still touched.
  static int CheckResidualTouchedInFactory(VyrGeoFactory* factory);
  // Leaves one link for each carrier and none from the vertex to itself.
  static void EliminateCuttingRedondancies(VyrVertex* vertex);
  // Appends the nearest cells on which a cell lies: an edge or corner, not the faces around it.
  static void RetrieveContainers(VyrCell* cell, VyrListPtrVyrCell& containers);
  static void RetrieveContainersFromCuttingVertex(VyrVertex* vertex, VyrListPtrVyrCell& containers);
  static bool BodyMapping(VyrBody* result, VyrBody* reference, double tolerance, VyrKroOutput& output, bool);
  static bool FacesHaveCommonBorderAndAreCoincident(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                    VyrBody* joined, double tolerance);

  // New bodies with domains of the given cells themselves; null on failure.
  static VyrBody* CallCreateTopDomains(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrCell& cells);
  static VyrBody* CreateBodyFromTopologies(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                           const VyrListPtrVyrTopology& topologies);
  static VyrBody* CreateBodyFromTopology(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         VyrTopology* topology);
  static VyrBody* DuplicateOnlyBody(VyrBody* body, VyrSoftwareConfiguration* configuration,
                                    VyrKroJournalList* journal = nullptr, int type = 40, int = 0);
  // Small bodies that show the cells, and the inputs they come from.
  static void CreateBodiesForError(const VyrListPtrVyrBody& inputs, VyrGeoFactory* factory,
                                   VyrSoftwareConfiguration* configuration, VyrListPtrVyrBody& inputsConcerned,
                                   VyrCellHashTable& faces, VyrListPtrVyrBody& shown, VyrCellHashTable* edges,
                                   VyrListPtrVyrBody* shownEdges);

  static void MergedCurvesSimplification(VyrBody* body, const VyrListPtrVyrEdge& edges, VyrKroJournalList* journal,
                                         VyrSoftwareConfiguration* configuration);
  // Parallel lists in loop order; limits ascend, the orientation tells how the loop runs on the p-curve.
  static void DismantleLoop(VyrLoop* loop, VyrListPtrVyrEdge& edges, VyrListPtrVyrPCurve& pcurves,
                            VyrRawColl<VyrCrvLimits>& limits, VyrRawCollint& orientations);
  static void CreateOrdersFromCuttingBody(VyrSoftwareConfiguration* configuration, VyrBody* a, VyrBody* b,
                                          VyrBody* cutting, VyrKroJournalList* journal, int);
  static void TransferWarning(VyrTopOperator* from, VyrExtTopOperator* to);
  static void HomeMadeDump(VyrBody* body);
};
