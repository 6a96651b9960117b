#pragma once
#include <memory>

#include "VyrMathDirection.h"
#include "VyrPolyTopOper.h"

// Parallels of all wires of a body at a constant distance, measured square to a direction and laid on a shell along it.
// Where a parallel would come too near to its own wire it is cut off.
class VyrGMPolyDirectionalParallelTopOper : public VyrPolyTopOper {
public:
  VYR_META_CLASS(VyrGMPolyDirectionalParallelTopOper, VyrPolyTopOper)
  VyrGMPolyDirectionalParallelTopOper(VyrGeoFactory* factory, VyrTopData* data, VyrBody* wires, VyrBody* shell,
                                      const VyrMathDirection& direction);

  // A negative value means the other side.
  void SetOffsetValue(double offset) { offset_ = offset; }
  // 1 left of the wires, -1 right, with the direction up; 2 both.
  void SetParallelSide(int side) { side_ = side; }
  // Corners are arcs made of segments, else sharp.
  void SetRoundedMode(bool on) { isRounded_ = on; }

protected:
  VyrBody* Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) override;

private:
  VyrMathDirection direction_;
  double offset_ = 0;
  int side_ = 1;
  bool isRounded_ = false;
};

// Without a direction the shell is one unbounded plane, and its oriented normal serves; null for another one.
VyrGMPolyDirectionalParallelTopOper* VyrCreatePolyDirectionalParallelTopOper(
    VyrGeoFactory* factory, VyrTopData* data, VyrBody* wires, VyrBody* shell,
    const VyrMathDirection* direction = nullptr);
