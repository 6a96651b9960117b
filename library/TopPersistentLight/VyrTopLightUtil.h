#pragma once
#include "VyrCellHashTableKro.h"
#include "VyrForward.h"
#include "VyrHybExtrapolationMode.h"
#include "VyrHybSelectionMode.h"
#include "VyrTopHealForward.h"

enum VyrBodyFreezeMode : int;

// Runs operators on persistent bodies in one call each. What a runner gives is persistent already: its cells carry on
// the identities of the inputs' cells. A failed run gives null and leaves nothing behind. Null inputs give null too,
// or an input error where a call without them makes no sense. A journal, when the caller wants one, gets a copy of what
// the operator reports; a tolerance that is null stays the operator's own.
class VyrTopLightUtil {
public:
  // ---- Joining and cutting persistent bodies
  // Closed shells become volumes when the volume mode is not 0.
  static VyrPersistentBody* CallAssembleShell(const VyrListPtrVyrPersistentBody& bodies,
                                              VyrqmoPersistentContext& context, unsigned char simplifies,
                                              const double* tolerance, unsigned char volumeMode,
                                              unsigned char allowsNonManifold);
  static VyrPersistentBody* CallAssembleShell(VyrPersistentBody* first, VyrPersistentBody* second,
                                              VyrqmoPersistentContext& context, unsigned char simplifies,
                                              const double* tolerance);
  // Pack n of the result's faces goes into list n; lists that are missing are made, and are the caller's.
  static VyrPersistentBody* CallDisconnect(VyrPersistentBody* shell, VyrPersistentBody* cutter,
                                           VyrqmoPersistentContext& context, VyrKroJournalList* journal,
                                           VyrListPtrListPOfVyrCell* packs, short reportsInternalEdges);
  // The result's faces on either side of the cutter.
  static VyrPersistentBody* CallDisconnect(VyrPersistentBody* shell, VyrPersistentBody* cutter,
                                           VyrqmoPersistentContext& context, VyrListPtrVyrCell* minusSide,
                                           VyrListPtrVyrCell* plusSide);
  // Normal to the support without a direction.
  static VyrPersistentBody* CallHybProject(VyrPersistentBody* projected, VyrPersistentBody* support,
                                           VyrqmoPersistentContext& context, VyrMathDirection* direction,
                                           VyrKroJournalList* journal, const double* tolerance);
  // The cells choose the pieces; null without any.
  static VyrPersistentBody* CallHybSplit(VyrPersistentBody* body, VyrPersistentBody* cutter,
                                         VyrqmoPersistentContext& context, const VyrListPtrVyrCell& cellsToRemove,
                                         const VyrListPtrVyrCell& cellsToKeep, const double* tolerance,
                                         VyrKroJournalList* journal);
  static VyrPersistentBody* CallIntersect(VyrPersistentBody* first, VyrPersistentBody* second,
                                          VyrqmoPersistentContext& context, VyrKroJournalList* journal, unsigned char);
  static unsigned char CallIsIntersecting(VyrPersistentBody* first, VyrPersistentBody* second,
                                          VyrqmoPersistentContext& context);
  static VyrPersistentBody* CallLayDown(VyrPersistentBody* wire, VyrPersistentBody* support,
                                        VyrqmoPersistentContext& context, VyrKroJournalList* journal,
                                        const double* tolerance);
  // Mode 1 keeps what lies inside the volume, any other what lies outside. The volume may be either body, the first one
  // when both hold volumes.
  static VyrPersistentBody* CallRelimitByVolume(VyrPersistentBody* first, VyrPersistentBody* second, int mode,
                                                VyrqmoPersistentContext& context, VyrKroJournalList* journal);
  static VyrPersistentBody* CallSplitShell(VyrPersistentBody* shell, VyrPersistentBody* cutter,
                                           VyrHybSelectionMode selection, VyrqmoPersistentContext& context,
                                           unsigned char, VyrHybExtrapolationMode extrapolation,
                                           const double* tolerance, VyrKroJournalList* journal);
  static VyrPersistentBody* CallTrimShell(VyrPersistentBody* shell, VyrPersistentBody* trimming,
                                          VyrqmoPersistentContext& context, unsigned char simplifies,
                                          VyrHybSelectionMode selection);

  // Sews a skin onto a body of shells along their common borders.
  static VyrPersistentBody* CallSew(VyrPersistentBody* body, VyrPersistentBody* skin, unsigned char,
                                    VyrqmoPersistentContext& context);

  // ---- Changing persistent bodies
  // Moves the faces while the body follows. The plain faces count only when there is no persistent one.
  static VyrPersistentBody* CallFlexiblePlus(VyrPersistentBody* body, VyrListPtrVyrPersistentFace& faces,
                                             VyrMathTransformation& transformation, VyrqmoPersistentContext& context,
                                             VyrListPtrVyrFace* plainFaces);
  // Simpler geometry of the same shape.
  static VyrPersistentBody* CallGeoSimplify(VyrPersistentBody* body, VyrqmoPersistentContext& context);
  // Where a place is given, it gets the operator, also after a failure; the caller asks and deletes it.
  static VyrPersistentBody* CallHealingTopo(VyrPersistentBody* body, VyrqmoPersistentContext& context,
                                            VyrKroJournalList* journal, VyrTopHealOperator** healing);
  // Without faces to remove the body is its own answer. Errors reach the caller.
  static VyrPersistentBody* CallRemoveFacesInShell(VyrPersistentBody* body, VyrListPtrVyrPersistentFace& faces,
                                                   VyrqmoPersistentContext& context, VyrListPtrVyrFace* plainFaces,
                                                   unsigned char skipsManifoldCheck);
  // Copies of faces as a skin. They have identities of their own, or with `keepsIdentities` those of their originals.
  static VyrPersistentBody* CallTopExtractFace(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                               VyrqmoPersistentContext& context,
                                               const VyrListPtrVyrPersistentBody& inputs, VyrListPtrVyrCell* faces,
                                               unsigned char keepsIdentities, VyrBodyFreezeMode freezeMode);
  static VyrPersistentBody* CallTopExtractFace(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                               VyrqmoPersistentContext& context, VyrPersistentBody* input,
                                               VyrFace* face, unsigned char keepsIdentities,
                                               VyrBodyFreezeMode freezeMode);
  // Moved copies, which carry on the identities unless their cells are to count as created. 0 on success, else no
  // result. Inputs whose body has been removed are left out. Entry i of the journals is for input i, from 1, and null
  // where that was left out; the caller releases them.
  static int CallTransfoManager(const VyrListPtrVyrPersistentBody& inputs, const VyrMathTransformation& transformation,
                                const VyrqmoPersistentContext& context, VyrListPtrVyrPersistentBody& results,
                                unsigned char reportsCreations, VyrKroJournalList** journals);

  // ---- Plain bodies in, plain bodies, distances and answers out
  static VyrBody* CallAssembleShell(const VyrListPtrVyrBody& bodies, VyrqmoPersistentContext& context,
                                    unsigned char simplifies, unsigned char volumeMode, VyrKroJournalList* journal);
  // Contact counts. Errors reach the caller; true without a factory.
  static unsigned char CallClashFound(VyrBody* first, VyrBody* second, VyrqmoPersistentContext& context,
                                      VyrKroJournalList* journal);
  static unsigned char CallClashFound(const VyrPersistentBody* first, const VyrPersistentBody* second,
                                      VyrqmoPersistentContext& context);
  // -1 when there is nothing to measure, -5 after a failure.
  static double CallDistanceMin(const VyrListPtrVyrCell& first, const VyrListPtrVyrCell& second,
                                const VyrqmoContext& context);
  static double CallDistanceMin(VyrBody* first, VyrBody* second, const VyrqmoContext& context);
  static VyrBody* CallHybBoundary(VyrBody* body, VyrqmoContext& context);
  // A failed run makes the question for its result fail, and that error reaches the caller.
  static VyrBody* CallHybProject(VyrBody* projected, VyrBody* support, VyrGeoFactory* factory,
                                 VyrSoftwareConfiguration* configuration, VyrMathDirection* direction,
                                 VyrKroJournalList* journal, const double* tolerance);
  static VyrBody* CallIntersect(VyrBody* first, VyrBody* second, VyrqmoContext* context, VyrGMBaseInfra& infrastructure,
                                VyrKroJournalList* journal, unsigned char);
  static unsigned char CallIsIntersecting(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                          VyrBody* first, VyrBody* second);
  // Without faces to remove the body is its own answer.
  static VyrBody* CallRemoveFacesInShell(VyrBody* body, VyrListPtrVyrFace& faces, VyrGeoFactory* factory,
                                         VyrSoftwareConfiguration* configuration, unsigned char skipsManifoldCheck);
  static VyrBody* CallSplitShell(VyrBody* shell, VyrBody* cutter, VyrGeoFactory* factory,
                                 VyrSoftwareConfiguration* configuration, VyrHybSelectionMode selection,
                                 VyrHybExtrapolationMode extrapolation, const double* tolerance,
                                 VyrKroJournalList* journal);

  // ---- Taking cells out of bodies: the given ones, or with `complementary` all others of their dimension. The result
  // shares them. Cells of the priority domains keep their orientation.
  static VyrPersistentBody* CallExtractCells(VyrPersistentBody* body, const VyrCellHashTableKro& cells,
                                             VyrqmoPersistentContext& context, unsigned char complementary,
                                             const VyrListPtrVyrDomain* priority, VyrKroJournalList* journal);
  static VyrPersistentBody* CallExtractCells(VyrPersistentBody* body, const VyrListPtrVyrCell& cells,
                                             VyrqmoPersistentContext& context, unsigned char complementary,
                                             const VyrListPtrVyrDomain* priority, VyrKroJournalList* journal);
  static VyrBody* CallExtractCells(VyrBody* body, const VyrListPtrVyrCell& cells, const VyrqmoContext& context,
                                   unsigned char complementary, const VyrListPtrVyrDomain* priority,
                                   VyrKroJournalList* journal);
  static VyrBody* CallExtractCells(VyrSoftwareConfiguration* configuration, VyrBody* body,
                                   const VyrCellHashTableKro& cells, unsigned char complementary,
                                   const VyrListPtrVyrDomain* priority, VyrKroJournalList* journal);
  // All in one domain.
  static VyrPersistentBody* CallFastExtractCells(VyrPersistentBody* body, const VyrCellHashTable& cells,
                                                 VyrqmoPersistentContext& context, unsigned char,
                                                 unsigned char complementary, VyrKroJournalList* journal);
  // The faces of all bodies in one shell.
  static VyrBody* CallFastAssemble(VyrListPtrVyrBody& bodies, VyrqmoPersistentContext& context);

  // ---- Building bodies, turning them round
  // Answers how many cells are new in the table.
  static int AddToHashTable(const VyrListPtrVyrCell& cells, VyrCellHashTable& table);
  // A body of chosen faces of another one, which it shares; with `complementary`, of all the others. Null without
  // faces.
  static VyrBody* CallFastCreateBody(VyrGeoFactory* factory, VyrBody* body, const VyrCellHashTableKro& faces,
                                     unsigned char completes, unsigned char makesVolume, unsigned char complementary);
  static VyrPersistentBody* CallInvertShellOrientation(VyrPersistentBody* body, VyrqmoPersistentContext& context);
  // The wires around the first domain of a skin.
  static VyrPersistentBody* ComputeBoundingWires(VyrPersistentBody* skin, VyrqmoPersistentContext& context);
  static VyrBody* CreateBodyFromLine(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrLine* line);
  static VyrBody* CreateBodyFromMathPlane(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                          VyrMathPlane& plane);
  // The part of the plane under the box of a body. Enlarged, it goes on by once its span on the low sides and by twice
  // on the high ones.
  static VyrBody* CreateBodyFromMathPlane(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                          VyrMathPlane& plane, VyrBody* covered, unsigned char enlarges);
  // One body with the domains of all; a single body is its own answer.
  static VyrPersistentBody* CreatePersistentBodyByMergingPersistentBodyList(const VyrListPtrVyrPersistentBody& bodies,
                                                                            VyrqmoPersistentContext& context,
                                                                            unsigned char merge,
                                                                            const VyrPGMDRepBehavior* behavior);
  // A shell for each connected set of faces; null when they cannot be joined or oriented.
  static VyrBody* CreateShellsFromFaces(VyrqmoPersistentContext& context, VyrListPtrVyrCell& faces,
                                        VyrRawCollint& orientations, unsigned char);
  // Domains of the body that use the cell, with its orientation in each.
  static void GetBoundedDomains(VyrCell* cell, VyrBody* body, VyrListPtrVyrDomain& domains,
                                VyrRawCollint* orientations);
  // A copy whose faces lie the other way on their surfaces, so that its shells are turned over. Only shells come along.
  static VyrPersistentBody* InvertFaceVsSurfaceOrientation(VyrPersistentBody* body, VyrqmoPersistentContext& context);
  // The direction in which a chain of edges runs through each of them, 1 or -1.
  static void SetOrientationToOrderedEdgeHT(const VyrCellHashTable& chain, VyrHashTableWithIntAssoc& orientations);

  // ---- Checking what an operation has made
  // 1 for a sound body, also when the user has stopped the check; 0 for an unsound one and after a failed check. A list
  // for invalid intersections, which may be null, gets the cells that cross. Missing data throw.

  // The whole body when the one that it was made from is known, else the cells that the journal reports.
  static unsigned char CallBodyChecker(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                                       VyrBody* previous, VyrKroJournalList* journal, VyrListPtrVyrCell* invalid);
  static unsigned char CallBodyChecker_DebugMode(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                 VyrBody* body);
  // These cells of the result.
  static unsigned char CheckResultWithAutoCheck(VyrPersistentBody* result, VyrPersistentBody* input,
                                                VyrqmoPersistentContext& context, VyrListPtrVyrCell& cells,
                                                VyrListPtrVyrCell* invalid);
  // The faces that have changed since the input, by their identities or by a journal. Faces that have kept their
  // geometry are left out, and all but those of `onlyFaces` when it is given. Mode 1 looks for all faults, mode 2
  // checks cylinders only.
  static unsigned char CheckResultWithAutoCheck(VyrPersistentBody* result, VyrPersistentBody* input,
                                                VyrqmoPersistentContext& context, VyrListPtrVyrCell* invalid, int mode,
                                                VyrListPtrVyrFace* onlyFaces);
  static unsigned char CheckResultWithAutoCheck(VyrPersistentBody* result, VyrPersistentBody* input,
                                                VyrKroJournalList* journal, VyrqmoPersistentContext& context,
                                                VyrListPtrVyrCell*& invalid, int mode, VyrListPtrVyrFace* onlyFaces);
};
