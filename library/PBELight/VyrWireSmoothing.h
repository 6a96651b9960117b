#pragma once
#include "VyrForward.h"
#include "VyrKroJournalList.h"
#include "VyrRef.h"

class VyrSimplifyParallelTool;

// Smooths wires by a host's tool before and after they are projected on a shell. Both together move a wire by no more
// than the tolerance; one that the tool would move farther stays as it is. The journals tell what the tool has told of
// the wires that it did change.
class VyrWireSmoothing {
public:
  // Mode 1 gives the tool an angle, mode 2 bounds of the curvature too.
  VyrWireSmoothing(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSimplifyParallelTool& tool,
                   int mode, double tolerance);

  // Puts each wire into the body, smoothed where that works. Cells on the support are not moved.
  void CleanInput(const VyrListPtrVyrDomain& wires, VyrBody* support, VyrBody* into);
  // Smooths the wires of the body in place. With a support each one stays on the shell on which it lies.
  void CleanOutput(VyrBody* body, VyrBody* support);

  // Both journals, how far the tool was allowed to go, and how far it went.
  void Dump(VyrKroOutput& out) const;

  VyrKroJournalList* GetInputJournal() const { return inputJournal_.get(); }
  VyrKroJournalList* GetOutputJournal() const { return outputJournal_.get(); }

private:
  double GetInputTolerance() const;
  double GetOutputTolerance() const;
  // The new wire in a body of its own, which the caller removes; null when the old one stays.
  VyrBody* Clean(VyrDomain* wire, VyrBody* support, VyrListPtrVyrCell& fixed, double tolerance, double& deformation,
                 VyrKroJournalList& journal);
  // The same on the shell; the body leaves the factory when it cannot be laid down there.
  VyrBody* LayDown(VyrBody* wire, VyrBody* shell, VyrKroJournalList& journal);

  VyrGeoFactory* factory_;
  VyrSoftwareConfiguration* configuration_;
  VyrSimplifyParallelTool& tool_;
  double angle_ = 0.0, curvatureRatios_[2] = {0.0, 0.0};
  double tolerance_, inputDeformation_ = 0.0, outputDeformation_ = 0.0;
  VyrRef<VyrKroJournalList> inputJournal_, outputJournal_;
};
