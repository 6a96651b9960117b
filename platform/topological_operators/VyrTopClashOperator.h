#pragma once
#include "VyrTopOperator.h"

class VyrMatterLocator;

// Whether two bodies of any dimension touch or overlap within the resolution. A body inside a solid clashes too.
class VyrTopClashOperator : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopClashOperator, VyrTopOperator)
  VyrTopClashOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b);

  // Only the answer. Else the journal names each pair of cells that meet.
  virtual void SetQuickAnswer(bool on) { isQuick_ = on; }
  // Contact counts; on by default. Without it matter must overlap, and a body without matter must reach into it.
  virtual void SetOption(bool on) { countsContact_ = on; }
  virtual bool IsClashing() { return isClashing_; }
  int RunOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;

private:
  bool TouchEachOther();
  bool TouchesPoints(const VyrBody* points, const VyrBody* other);
  // A part of the first body lies inside the matter of the second one.
  bool ReachesInto(VyrBody* body, VyrBody* matter) const;
  bool WiresReachInto(VyrBody* body, const VyrListPtrVyrShell& skins, const VyrMatterLocator& locator) const;
  void Report(const VyrBody* contact);

  VyrBody* bodies_[2];
  bool isQuick_ = false, countsContact_ = true, isClashing_ = false;
};

VyrTopClashOperator* VyrCreateTopClashOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* a, VyrBody* b);
