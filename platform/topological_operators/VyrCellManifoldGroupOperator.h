/*
 * Declares an operator whose edits take either a single element or a whole list, told apart by
 * overloading. Code that holds it as a VyrTopOperator reaches its run through the virtual
 * RunOperator.
 */
#pragma once
#include "VyrTopOperator.h"

class VyrManifoldAttribute;
using VyrListValShort = VyrRawColl<short>;

// Edits named groups of cells. The platform keeps no such names: each operation throws.
class VyrCellManifoldGroupOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrCellManifoldGroupOperator, VyrTopOperator)
  VyrCellManifoldGroupOperator(VyrGeoFactory* factory, VyrTopData* data);

  // The lists are taken by non-const reference, so a temporary list can't be passed here or to the
  // other overloads.
  void AddGroup(VyrListPtrVyrCellManifoldGroup& children);
  void AddGroup(VyrListPtrVyrCellManifold& manifolds, VyrListPtrVyrCellManifoldGroup& children);
  void AddGroup(VyrListPtrVyrCellManifold& manifolds, VyrListValShort*, VyrListPtrVyrCellManifold*, VyrListValShort*,
                VyrManifoldAttribute*);
  void AddGroup(VyrListPtrVyrCellManifold& manifolds, VyrManifoldAttribute* attribute);
  void RemoveGroup(VyrListPtrVyrCellManifoldGroup& groups);
  void RemoveGroup(VyrCellManifoldGroup* group);
  void RemoveGroupWithAllChildren(VyrCellManifoldGroup* group);
  void AddElementToGroup(VyrCellManifoldGroup* group, VyrListPtrVyrCellManifoldGroup& elements);
  // A bare nullptr as the element is ambiguous between this overload and the one for a
  // VyrCellManifold; it needs a cast to one of the pointer types.
  void AddElementToGroup(VyrCellManifoldGroup* group, VyrCellManifoldGroup* element);
  void AddElementToGroup(VyrCellManifoldGroup* group, VyrListPtrVyrCellManifold& elements);
  void AddElementToGroup(VyrCellManifoldGroup* group, VyrCellManifold* element);
  void RemoveElementFromGroup(VyrCellManifoldGroup* group, VyrListPtrVyrCellManifoldGroup& elements);
  void RemoveElementFromGroup(VyrCellManifoldGroup* group, VyrCellManifoldGroup* element);
  void RemoveElementFromGroup(VyrCellManifoldGroup* group, VyrListPtrVyrCellManifold& elements);
  void RemoveElementFromGroup(VyrCellManifoldGroup* group, VyrCellManifold* element);
  void FillCellManifoldGroupJournal(VyrKroJournalList& journal);
  VyrCellManifoldGroup* GetAddedGroup();
  // Overrides the run of the base, so a call through a base pointer throws as well.
  int RunOperator() override;
};

VyrCellManifoldGroupOperator* VyrCreateCellManifoldGroupOperator(VyrGeoFactory* factory, VyrTopData* data,
                                                                 VyrBody* body, VyrCellManifoldGroupLayer* layer);
