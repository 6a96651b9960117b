#pragma once
#include "VyrKroAttribute.h"

// Follows the journal of a simplification for the body that carries it. Most bodies have none.
class VyrBodyInputElementAttribute : public VyrKroAttribute {
public:
  VYR_META_CLASS(VyrBodyInputElementAttribute, VyrKroAttribute)
  ~VyrBodyInputElementAttribute() override;
  static const VyrKroAttrId& GetId();
  const VyrKroAttrId& GetAttrId() const override;
  VyrKroAttributeDef* GetAttributeDef() const override;

  static VyrBodyInputElementAttribute* GetInputElementAttribute(const VyrBody* body);
  void SetJournal(VyrKroJournalList* journal);
  VyrKroJournalList* GetJournal() const { return journal_; }

private:
  VyrKroJournalList* journal_ = nullptr;
};
