#pragma once
#include <deque>
#include <memory>
#include <unordered_set>
#include <vector>

#include "VyrTagTable.h"

class VyrFaceTree;

// Puts result faces into an order that does not depend on the run: that of the input faces from which they come, and
// pieces of one face by their place.
class VyrFaceOrder {
public:
  explicit VyrFaceOrder(VyrSoftwareConfiguration*) {}

  void AddInputBody(VyrBody* body) { inputs_.Append(body); }
  // Numbers the input faces; before anything is cut.
  void Run_IndexingOfInputs();
  void SetJournal(VyrKroJournalList* journal) { journal_ = journal; }
  void SetOutputBody(VyrBody* body) { output_ = body; }
  void Run();

  // New shells with the same faces, order and senses; the second rebuilds lumps and volumes around them.
  static VyrShell* DuplicateShell(VyrShell* shell, VyrBody* target);
  static VyrBody* DuplicateAllShells(VyrBody* body);

private:
  using Named = std::unordered_set<const VyrGeometry*>;  // that the journal says to come from others
  void SortShell(VyrShell* shell, const Named& named) const;
  // Of the first input face from which a face comes, from 1; 0 when there is none.
  std::vector<int> FindIndexes(const VyrShell& shell, const Named& named) const;
  // A right guess saves the search.
  int FindIndex(const VyrCell* inputFace, int guess) const;

  // Faces of one input. A frozen shell may know their numbers.
  struct Numbers {
    std::shared_ptr<const VyrFaceTree> known;
    VyrObjectTable<int> made;
    int before = 0;
  };

  VyrListPtrVyrBody inputs_;
  VyrBody* output_ = nullptr;
  VyrKroJournalList* journal_ = nullptr;
  std::deque<Numbers> numbers_;
  int count_ = 0;
};
