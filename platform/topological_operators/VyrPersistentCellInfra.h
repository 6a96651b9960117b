#pragma once
#include "VyrAssocTable.h"
#include "VyrGMBaseInfra.h"
#include "VyrPersistentBody.h"
#include "VyrPersistentCell.h"

class VyrTopJournalSpy;

// Tracks the identities of cells from body to body. Every persistent body made here stays with it. Where a persistent
// body cannot be made the answer is null; errors of an operator that is run reach the caller.
//
// A new body is tied to the inputs of its step in this order: a cell that an input holds keeps its identity; one that
// the journal reports as modified takes that of its source, or a new one when it merges several; any other cell gets a
// new identity, which knows what it was created from.
class VyrPersistentCellInfra : public VyrGMBaseInfra {
public:
  VYR_META_CLASS(VyrPersistentCellInfra, VyrGMBaseInfra)
  using VyrGMBaseInfra::VyrGMBaseInfra;
  ~VyrPersistentCellInfra() override;

  // ---- From persistent to plain. Null when the body has been removed.
  VyrBody* GetBodyFromPersistentBody(const VyrPersistentBody* body) const;
  // Faces that stand for the identities now; an identity without face adds nothing.
  void GetPersistentFaceRepresentation(VyrPersistentBody* body, VyrPersistentFace* identity, VyrListPtrVyrFace& faces,
                                       void* = nullptr) const;
  void GetListOfPersistentFacesRepresentation(VyrPersistentBody* body, const VyrListPtrVyrPersistentFace& identities,
                                              VyrListPtrVyrFace& faces) const;
  // Identities behind the faces, each once.
  void GetListOfPersistentFacesInContainer(const VyrListPtrVyrFace& faces, VyrListPtrVyrPersistentFace& identities,
                                           VyrPersistentBody* body) const;
  // Faces of an earlier body from which the identities come by modification, over several steps.
  void GetListOfPersistentFacesRepresentationByModificationAncestors(VyrPersistentBody* earlier,
                                                                     const VyrListPtrVyrPersistentFace& identities,
                                                                     VyrListPtrVyrFace& faces) const;
  void GetExpectedCellsForReporting(VyrPersistentBody* body, VyrListPtrVyrCell& cells) const;
  void* GetThreadContext() const { return nullptr; }

  // ---- Running operators on persistent bodies
  using VyrGMBaseInfra::RunTopOperator;
  VyrPersistentBody* RunTopOperator(VyrTopOperator* op, const VyrListPtrVyrPersistentBody& inputs,
                                    VyrqmoPersistentContext& context, VyrTopJournalSpy* spy, bool, bool, bool);
  // The result is null after every failure; 0 with a result.
  int RunTopOperator(VyrTopOperator* op, const VyrListPtrVyrPersistentBody& inputs, VyrPersistentBody*& result,
                     VyrqmoPersistentContext& context, VyrTopJournalSpy* spy, bool, bool, bool, bool);
  void RunTopOperatorRethrowingError(VyrTopOperator* op, const VyrListPtrVyrPersistentBody& inputs,
                                     VyrPersistentBody*& result, VyrqmoPersistentContext& context,
                                     VyrTopJournalSpy* spy, bool, bool);
  // The plain result is the caller's.
  void RunTopOperatorWithoutCreatePersistentBody(VyrTopOperator* op, VyrBody*& result, VyrqmoPersistentContext& context,
                                                 bool, bool);
  // For an operator on this infrastructure, which makes its persistent result itself.
  void RunSameInfraOperator(VyrPersistentOperator* op, VyrPersistentBody*& result, VyrqmoPersistentContext& context,
                            bool);

  // ---- Making persistent bodies. There is one number for each input.
  // A first one: every cell gets a new identity. The same body again gives the same persistent body.
  VyrPersistentBody* CreatePersistentBody(VyrBody* body);
  // The same for a body that stays as it is meanwhile, and of which few cells are asked about: only these take time.
  VyrPersistentBody* CreatePersistentBodyForFewCells(VyrBody* body);
  VyrPersistentBody* CreatePersistentBodyFromJournal(VyrBody* body, const VyrListPtrVyrPersistentBody& inputs,
                                                     const VyrRawCollint& numbers, VyrKroJournalList* journal, bool,
                                                     bool, bool);
  VyrPersistentBody* CreatePersistentBodyFromJournalReportingCreationOrders(const VyrListPtrVyrPersistentBody& inputs,
                                                                            const VyrRawCollint& orders,
                                                                            VyrKroJournalList* journal, VyrBody* body,
                                                                            bool);
  // A body of some cells of the input, which it shares: one domain for each connected set. The orientations stand
  // beside the cells; 2 leaves a cell free, and without the list all are. Throws for a set that cannot be joined.
  VyrPersistentBody* CreateExtractPersistentBody(VyrPersistentBody* input, const VyrListPtrVyrCell& cells,
                                                 const VyrRawCollint* orientations, bool);
  // Takes the persistent body out, and its plain body out of the factory, but no cell that another body shares.
  void RemovePersistentBody(VyrPersistentBody* body);

  // ---- Journal
  // Writes from the identities what became of the inputs' cells: creations, modifications, and deletions of what is
  // left out. A cell taken over unchanged is not reported.
  void FillKroJournal(VyrPersistentBody* result, VyrKroJournalList* journal, VyrListPtrVyrPersistentBody* inputs, void*,
                      bool) const;

private:
  friend class VyrPersistentBody;
  VyrPersistentBody* Tie(VyrBody* body, const VyrListPtrVyrPersistentBody& inputs, VyrKroJournalList* journal);
  // Without cells yet.
  VyrPersistentBody* Add(VyrBody* body);
  VyrPersistentCell* CreateCell(int dimension);

  std::vector<std::unique_ptr<VyrPersistentCell>> cells_;
  std::vector<std::unique_ptr<VyrPersistentBody>> bodies_;
  std::unordered_map<const VyrBody*, VyrPersistentBody*> bodyOfPlain_;
};
