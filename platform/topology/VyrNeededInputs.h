#pragma once
#include "VyrGeometry.h"
#include "VyrTopOperator.h"

// For operators that declare their inputs. What they need beside these is neither recorded nor checked, but the run is
// refused when it has been removed, as it is for inputs. It may be null.
template <class Operator>
void VyrDeclareNeeded(Operator& op, VyrGeometry* object) {
  if (object && object->IsDeleted()) op.AddInputObject(object, VyrTopCheckJournalInputObject);
}

// An input that may belong to another factory: it is then needed only.
template <class Operator>
void VyrDeclareFromAnyFactory(Operator& op, VyrGeometry* object, VyrTopCheckJournalType type) {
  const bool isOfFactory = object && object->GetFactory() == op.GetFactory();
  isOfFactory ? op.AddInputObject(object, type) : VyrDeclareNeeded(op, object);
}
