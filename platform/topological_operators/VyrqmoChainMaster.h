#pragma once
#include <string>
#include <vector>

#include "VyrKroVirtual.h"
#include "VyrRawColl.h"

class VyrqmoStreamableAlgoElt;

// Named chain of recorded elements. They enter when they are made, are walked in that order, from null to null, and
// numbered from 1. The chain owns them.
class VyrqmoChainMaster : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrqmoChainMaster, VyrKroVirtual)
  VyrqmoChainMaster(int, int, const char* name) : name_(name ? name : "") {}
  ~VyrqmoChainMaster() override;

  VyrqmoStreamableAlgoElt* Next(const VyrqmoStreamableAlgoElt* previous) const {
    return elements_[previous ? GetNumber(previous) + 1 : 1];
  }
  // 0 for one of another chain.
  int GetNumber(const VyrqmoStreamableAlgoElt* element) const;
  const std::string& GetName() const { return name_; }

private:
  friend class VyrqmoStreamableAlgoElt;
  std::string name_;
  VyrListPtr<VyrqmoStreamableAlgoElt> elements_;
};
