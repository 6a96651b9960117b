#pragma once
#include "VyrForward.h"

// Puts result faces into an order that does not depend on the run: that of the input faces from which they come.
class VyrFaceOrder {
public:
  explicit VyrFaceOrder(VyrSoftwareConfiguration* configuration);

  void AddInputBody(VyrBody* body);
  // Numbers the input faces; before anything is cut.
  void Run_IndexingOfInputs();
  void SetJournal(VyrKroJournalList* journal);
  void SetOutputBody(VyrBody* body);
  void Run();

  // New shells with the same faces, order and senses; the second rebuilds lumps and volumes around them.
  static VyrShell* DuplicateShell(VyrShell* shell, VyrBody* target);
  static VyrBody* DuplicateAllShells(VyrBody* body);
};
