#pragma once
#include "VyrPolyTopOper.h"

class VyrPolyCuttingBody;

// Splits and trims. Side 1 keeps the pieces to which the other body's normal points (left of a wire), -1 the opposite
// ones, 2 chooses by cells. Shells that the cut does not reach may have no side and stay, unless both bodies are
// closed. One that it reaches without parting it is an error, but where the section of two open shells ends inside:
// then it stays, and a warning shows the section. Common pieces come from the first body, or go.
class VyrPolyCutOper : public VyrPolyTopOper {
public:
  VYR_META_CLASS(VyrPolyCutOper, VyrPolyTopOper)
  // A split cuts the first body only: its second side is 0.
  VyrPolyCutOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* first, VyrBody* second, int side1, int side2,
                 int dimension);
  // The pieces that hold or touch a cell to keep stay; without such cells all but those to remove.
  void SetSelectedCells(const VyrListPtrVyrCell& remove, const VyrListPtrVyrCell& keep);
  // The splitting body is an unbounded plane, and pieces that it does not cut are judged by their side of it too.
  void SetKeepHalfSpaceMode(int on) { halfSpace_ = on != 0; }
  // Without it pieces that lie on the other body go, unless cells choose.
  void SetKeepConfusion(bool on) { keepsCommon_ = on; }
  // Merges the faces or edges that continue each other across the cut, after a trim of shells also their changed
  // neighbours.
  void SetSimplifyMode(bool on) { simplifies_ = on; }
  void SetContactThreshold(double tolerance) { SetTolerance(tolerance); }
  // False makes a closed wire cut at a single vertex an error.
  void AuthorizeStopAtClosure(bool on) { stopAtClosure_ = on; }
  // An error that comes from a body that touches itself shows where.
  int RunOperator() override;

protected:
  VyrBody* Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) override;
  bool NeedsPolyhedralCopy(int input) const override;
  int GetNbCutInputs() const override { return sides_[1] ? 2 : 1; }
  bool MergesFlushFaces() const override;
  VyrListPtrVyrCell GetNamedCells() const override;

private:
  class Pieces;

  // Errors and extensions of what is to cut.
  void PrepareCut(VyrPolyCuttingBody& cutting, const VyrListPtrVyrBody& inputs) const;
  void Simplify(VyrBody* result, const VyrBody* cut, VyrTopData& data) const;

  int sides_[2], dimension_;
  bool halfSpace_ = false, stopAtClosure_ = true, keepsCommon_ = true, simplifies_ = false;
  VyrListPtrVyrCell remove_, keep_;
};

VyrPolyCutOper* VyrCreatePolySplitShellTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* shell,
                                               VyrBody* splitting, int side);
VyrPolyCutOper* VyrCreatePolySplitWireTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wire,
                                              VyrBody* splitting, int side);
VyrPolyCutOper* VyrCreatePolyTrimShellsTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* first,
                                               VyrBody* second, int side1, int side2);
VyrPolyCutOper* VyrCreatePolyTrimWiresTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* first, VyrBody* second,
                                              int side1, int side2);
