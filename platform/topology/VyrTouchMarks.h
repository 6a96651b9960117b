#pragma once
#include <vector>

#include "VyrAssocTable.h"
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// What is touched in one factory: marked objects, and cells that active links reach. A clean model costs nothing here.
class VyrTouchMarks : public VyrKroVirtual {
public:
  // Null when nothing was ever touched, unless `create`.
  static VyrTouchMarks* Get(VyrGeoFactory* factory, bool create = false);

  // Null marks for all bodies. A mark ends with the run in which it is set.
  void Mark(VyrTopology* object, const VyrBody* body);
  bool IsMarked(const VyrTopology* object, const VyrBody* body) const;
  // One of the marked objects is the holder or in it.
  bool HasMarkedIn(const VyrTopology* holder, const VyrBody* body) const;
  // Appends the cells of a body that are marked in it, hold a marked border, or carry an active link.
  void GetTouchedIn(const VyrBody* body, VyrListPtrVyrCell& cells) const;
  // With a body only those that count in it.
  void EndMarksIn(const VyrTopology* holder, const VyrBody* body = nullptr);

  // Cells on which an active link lies.
  void SetCarrier(VyrCell* cell, bool carries);
  const VyrCellHashTable& GetCarriers() const { return carriers_; }
  // Those that the object holds, or that it is.
  VyrListPtrVyrCell GetCarriersIn(const VyrTopology* holder) const;

  // The object has left the model.
  void Forget(const VyrTopology* object);

private:
  struct Touch {
    unsigned int body;  // by tag, 0 for all
    int run;
    bool IsFor(const VyrBody* asking) const;
  };
  static bool Counts(const std::vector<Touch>& touches, const VyrBody* body);
  void DropEnded();

  VyrAssocTable<std::vector<Touch>, VyrTopology> marked_;
  VyrCellHashTable carriers_;
  int lastRun_ = 0;
};
