#pragma once

class VyrGeoFactory;

// An active transaction of a factory. There are none in this system: both counts are 0 and the search finds nothing.
class VyrKroTransaction {
public:
  static inline int _UsedTransactions = 0;
  static inline int _AllKindOfTransactions = 0;
  static VyrKroTransaction* TrueSearch(int, int) { return nullptr; }

  VyrGeoFactory* GetContainer() const { return nullptr; }
  int IsOn() const { return 0; }
  void Switch(int) {}

private:
  VyrKroTransaction() = default;
};
