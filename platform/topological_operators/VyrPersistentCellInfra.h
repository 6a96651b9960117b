#pragma once
#include "VyrAssocTable.h"
#include "VyrGMBaseInfra.h"

// Tracks the identities of cells through operators. Every persistent body made by a run stays with it. Null where a
// body cannot be made.
class VyrPersistentCellInfra : public VyrGMBaseInfra {
public:
  VYR_META_CLASS(VyrPersistentCellInfra, VyrGMBaseInfra)
  VyrPersistentCellInfra(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration);
  ~VyrPersistentCellInfra() override;

  // From persistent to plain
  VyrBody* GetBodyFromPersistentBody(const VyrPersistentBody* body);
  void GetPersistentFaceRepresentation(VyrPersistentBody* body, VyrPersistentFace* identity, VyrListPtrVyrFace& faces,
                                       void* = nullptr);
  void GetListOfPersistentFacesRepresentation(VyrPersistentBody* body, const VyrListPtrVyrPersistentFace& identities,
                                              VyrListPtrVyrFace& faces);
  void GetListOfPersistentFacesInContainer(const VyrListPtrVyrFace& faces, VyrListPtrVyrPersistentFace& identities,
                                           VyrPersistentBody* body);
  void GetListOfPersistentFacesRepresentationByModificationAncestors(VyrPersistentBody* earlier,
                                                                     const VyrListPtrVyrPersistentFace& identities,
                                                                     VyrListPtrVyrFace& faces);
  void GetExpectedCellsForReporting(VyrPersistentBody* body, VyrListPtrVyrCell& cells);
  int GetExpectedCellsReportingMode() const { return 0; }
  int GetNewPCellsLevel() const { return 0; }
  void* GetThreadContext() { return nullptr; }

  // Running operators on persistent bodies: each result cell is tied to the input cells from which it comes.
  using VyrGMBaseInfra::RunTopOperator;
  VyrPersistentBody* RunTopOperator(VyrTopOperator* op, const VyrListPtrVyrPersistentBody& inputs,
                                    VyrqmoPersistentContext& context, VyrTopJournalSpy* spy, bool, bool, bool);
  int RunTopOperator(VyrTopOperator* op, const VyrListPtrVyrPersistentBody& inputs, VyrPersistentBody*& result,
                     VyrqmoPersistentContext& context, VyrTopJournalSpy* spy, bool, bool, bool, bool);
  int RunTopOperatorRethrowingError(VyrTopOperator* op, const VyrListPtrVyrPersistentBody& inputs,
                                    VyrPersistentBody*& result, VyrqmoPersistentContext& context, VyrTopJournalSpy* spy,
                                    bool, bool);
  void RunTopOperatorWithoutCreatePersistentBody(VyrTopOperator* op, VyrBody*& result, VyrqmoPersistentContext& context,
                                                 bool, bool);
  // For an operator built on this infrastructure, which makes its persistent result itself.
  void RunSameInfraOperator(VyrPersistentOperator* op, VyrPersistentBody*& result, VyrqmoPersistentContext& context,
                            bool);

  // Making persistent bodies
  VyrPersistentBody* CreatePersistentBodyFromJournal(VyrBody* body, const VyrListPtrVyrPersistentBody& inputs,
                                                     const VyrRawCollint& numbers, VyrKroJournalList* journal, bool,
                                                     bool, bool);
  VyrPersistentBody* CreatePersistentBodyFromJournalReportingCreationOrders(const VyrListPtrVyrPersistentBody& inputs,
                                                                            const VyrRawCollint& orders,
                                                                            VyrKroJournalList* journal, VyrBody* body,
                                                                            bool);
  VyrPersistentBody* CreateNewPersistentBodyWithDomainList(const VyrListPtrVyrDomain& domains,
                                                           VyrListPtrVyrPersistentBody* inputs,
                                                           VyrqmoPersistentContext& context, bool, bool);
  // Orientation 2 leaves a cell free.
  VyrPersistentBody* CreateExtractPersistentBody(VyrPersistentBody* input, const VyrListPtrVyrCell& cells,
                                                 VyrRawCollint* orientations, bool);
  // The persistent cells stand input after input, as many as `counts` says.
  VyrPersistentBody* CreatePersistentBodyForFastExtract(VyrBody* body, const VyrListPtrVyrPersistentBody& inputs,
                                                        const VyrListPtrVyrPersistentCell& cells,
                                                        const VyrRawCollint& counts, const VyrRawCollint& numbers,
                                                        VyrKroHashTableWithAssoc& creations,
                                                        const VyrListPtrVyrPersistentCell& boundary,
                                                        const VyrListPtrVyrCell& boundaryCells);

  // Writes from the identities what became of the inputs' cells; one taken over unchanged is not reported.
  void FillKroJournal(VyrPersistentBody* result, VyrKroJournalList* journal, VyrListPtrVyrPersistentBody* inputs, void*,
                      bool);
};
