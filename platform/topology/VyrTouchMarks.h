#pragma once
#include <vector>

#include "VyrAssocTable.h"
#include "VyrForward.h"
#include "VyrHashTable.h"
#include "VyrKroVirtual.h"

// What is touched in one factory: marked objects, and cells that links join. A clean model costs nothing here.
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

  // Cells that lie on others, by active or quiet links: those that the object holds, or that it is.
  void SetGuest(VyrCell* cell, bool isGuest);
  VyrListPtrVyrCell GetGuestsIn(const VyrTopology* holder) const { return FindIn(guests_, holder); }

  // Cells on which an active link lies.
  void SetCarrier(VyrCell* cell, bool carries);
  const VyrCellHashTable& GetCarriers() const { return carriers_; }
  VyrListPtrVyrCell GetCarriersIn(const VyrTopology* holder) const { return FindIn(carriers_, holder); }
  bool HasCarrierIn(const VyrTopology* holder) const;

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
  static VyrListPtrVyrCell FindIn(const VyrCellHashTable& cells, const VyrTopology* holder);

  VyrAssocTable<std::vector<Touch>, VyrTopology> marked_;
  VyrCellHashTable carriers_, guests_;
  int lastRun_ = 0;
};
